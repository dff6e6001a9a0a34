#pragma once

#include <VObj/Errors/Exceptions.h>

#pragma GCC diagnostic ignored "-Wunused-parameter"

namespace Kavari {

/// The body of a function that somebody is still writing, so that everything links meanwhile. This file goes with the
/// last of them.
[[noreturn]] inline void NotBuiltYet(std::source_location where = std::source_location::current()) {
    VObj::GenerateInternalError(where);
}

}  // namespace Kavari
