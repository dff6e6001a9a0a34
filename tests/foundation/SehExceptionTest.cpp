/*
 * Checks the exact text made from a processor fault and the guard that calls a function on behalf
 * of others. Each record of code, address, parameters and floating-point state is turned into an
 * exception whose message is compared in full.
 */
#include "Foundation/Core/SehException.h"
#include "support/Expect.h"

namespace Ravik {
namespace {

TEST(SehException, DescribesTheFault) {
    // For memory faults the first parameter tells the kind of access: 0 is a read, and the
    // unfamiliar 5 falls back to "used". The second is the address, and a failed load from disk
    // adds its cause as the third.
    const struct {
        CExceptionRecord record;
        const char* text;
    } cases[] = {
        {{0xC0000005, 0x401000, {0, 0}, {}},
         "Access to forbidden memory at 0x0000000000401000: the address 0x0000000000000000 cannot be read."},
        {{0xC0000005, 0x401000, {5, 16}, {}},
         "Access to forbidden memory at 0x0000000000401000: the address 0x0000000000000010 cannot be used."},
        {{0xC0000006, 1, {0, 2, 0xC000009C}, {}},
         "Memory could not be loaded from the disk at 0x0000000000000001: the address 0x0000000000000002 failed with "
         "the code 0xC000009C."},
        {{0xC0000094, 0xABC, {}, {}}, "Division by zero.\r\nAddress: 0x0000000000000ABC"},
        {{0xC0000409, 1, {7}, {}},
         "Processor fault 0xC0000409.\r\nAddress: 0x0000000000000001\r\nParameters:\r\n\t0x0000000000000007"},
        // Invalid operation and overflow are raised, the first is masked.
        {{0xC00002B5, 1, {0, 0}, (1 << 0) | (1 << 3) | (1 << 7)},
         "Floating-point result too large.\r\nAddress: 0x0000000000000001"},
        {{0xC00002B4, 1, {}, {}}, "Several floating-point faults.\r\nAddress: 0x0000000000000001"},
    };
    for (const auto& [record, text] : cases) {
        EXPECT_STREQ(CSehException(record).what(), text);
    }
    // Here a floating-point state is given but has no fault raised, which contradicts the code.
    // The last case above has no state at all and gets the general text.
    EXPECT_INTERNAL_ERROR(CSehException({0xC00002B4, 1, {}, 0}));
}

TEST(SehException, GuardPassesResultsAndExceptions) {
    EXPECT_EQ(CallGuarded([] { return 42; }), 42);
    // An exception thrown in C++ must keep its type on the way through the guard.
    EXPECT_THROW(CallGuarded([] { VObj::ThrowUserException(); }), VObj::CUserException);
}

}  // namespace
}  // namespace Ravik
