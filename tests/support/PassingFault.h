#pragma once

#include "support/Warnings.h"

#include <VObj/Files/SystemCalls.h>

#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>

namespace Tests {

/// Tries an operation with one change of the disk failing, first the first one, then the second, and so on until it
/// gets through without; all later changes succeed. So what an operation takes back must be back. `prepare` makes the
/// old state before each attempt; afterwards `check(succeeded)` looks at what is there.
template <class Prepare, class Operation, class Check>
void ForEveryPassingFault(Prepare&& prepare, Operation&& operation, Check&& check) {
    static std::atomic<int> changesLeft;
    for (int changes = 0; !testing::Test::HasFailure(); ++changes) {
        SCOPED_TRACE("fault after " + std::to_string(changes) + " changes");
        prepare();
        const CWarnings expected;
        changesLeft = changes;
        VObj::SystemCalls::SetFaults([](std::size_t&) { return changesLeft-- == 0 ? EIO : 0; });
        const bool hasSucceeded = VObj::Swallow<std::exception>(operation);
        VObj::SystemCalls::SetFaults(nullptr);
        const bool hasFailed = changesLeft < 0;
        check(hasSucceeded);
        if (!hasFailed) {
            EXPECT_TRUE(hasSucceeded);
            EXPECT_GT(changes, 0) << "the operation changed nothing";
            return;
        }
    }
}

}  // namespace Tests
