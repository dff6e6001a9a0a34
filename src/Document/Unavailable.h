#pragma once

#include "Foundation/Messages.h"

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

/// Answers whoever asks for objects of a part of the library that this build lacks, "page layouts" say.
[[noreturn]] inline void RaiseUnavailable(VObj::CUnicodeStringView objects) {
    VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR,
                        u"This build of the library has no " + VObj::CUnicodeString(objects) + u".");
}

}  // namespace Kavari
