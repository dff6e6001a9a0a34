#pragma once

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

/// Raises the foreign exception that is being handled as one of the engine's: out of memory, or
/// ERR_KV_GENERIC_TEXT_ERROR with its text.
[[noreturn]] void RaiseForeignException();

/// Calls what a host or a foreign library has written, a listener say, which may throw anything.
template <class Call>
decltype(auto) CallForeign(Call&& call) {
    try {
        return std::forward<Call>(call)();
    } catch (const VObj::CException&) {
        throw;
    } catch (...) {
        RaiseForeignException();
    }
}

}  // namespace Kavari
