#pragma once

#include <VObj/Errors/Exceptions.h>

#include <optional>
#include <vector>

/// Processor faults (a forbidden access, a division by zero, ...) as exceptions with readable texts.
namespace Ravik {

/// A fault in the numbers that hosts know from their reports.
struct CExceptionRecord {
    uint32_t code = 0;
    /// The instruction's.
    uint64_t address = 0;
    /// Of a forbidden access: what was tried (0 read, 1 write, 8 execute) and the address of the
    /// memory. A page error adds the system's error code.
    std::vector<uint64_t> parameters;
    /// The status word of the floating-point unit, where it was saved. It tells which of several
    /// floating-point faults came first.
    std::optional<uint32_t> floatingPointStatus;
};

class CSehException : public VObj::CException {
public:
    explicit CSehException(const CExceptionRecord& record);
};

/// Calls a step that runs code of others. A fault in it ends the process: here it cannot be turned
/// into an exception without leaving the program in an unknown state. Exceptions pass unchanged.
template <class Step>
decltype(auto) CallGuarded(Step&& step) {
    return std::forward<Step>(step)();
}

}  // namespace Ravik
