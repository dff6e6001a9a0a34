#pragma once

#include "support/OtherProcess.h"
#include "support/Warnings.h"

#include <VObj/Files/SystemCalls.h>

#include <gtest/gtest.h>

#include <atomic>

namespace Tests {

/// Tries an operation in a process that is killed at one change of the disk, first at the first one, then at the
/// second, and so on until it gets through. `prepare` makes the old state before each attempt; afterwards
/// `check(hasSucceeded)` looks at what is there.
template <class Prepare, class Operation, class Check>
void ForEveryKill(Prepare&& prepare, Operation&& operation, Check&& check) {
    static std::atomic<int> changesLeft;
    bool isThrough = false;
    for (int changes = 0; !isThrough && !testing::Test::HasFailure(); ++changes) {
        SCOPED_TRACE("killed after " + std::to_string(changes) + " changes");
        prepare();
        COtherProcess process([&] {
            const CWarnings ignored;
            changesLeft = changes;
            VObj::SystemCalls::SetFaults([](std::size_t&) { return changesLeft-- == 0 ? kill(getpid(), SIGKILL) : 0; });
            operation();
            return true;
        });
        isThrough = process.Wait();
        EXPECT_TRUE(isThrough || process.WasKilled()) << "the operation failed";
        check(isThrough);
        EXPECT_TRUE(!isThrough || changes > 0) << "the operation changed nothing";
    }
}

}  // namespace Tests
