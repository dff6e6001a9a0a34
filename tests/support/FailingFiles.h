#pragma once

#include "support/Warnings.h"

#include <VObj/Files/SystemCalls.h>

#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>

namespace Tests {

/// A disk that is full after a number of changes: while this lives, every later write, flush,
/// rename and so on fails in this process. The first write that fails has written half its bytes.
class CFailingFiles {
public:
    explicit CFailingFiles(int changesThatSucceed) {
        changesLeft = changesThatSucceed;
        VObj::SystemCalls::SetFaults([](std::size_t& count) {
            const int left = changesLeft--;
            count = left > 0 ? count : left == 0 ? count / 2 : 0;
            return left > 0 ? 0 : ENOSPC;
        });
    }
    CFailingFiles(const CFailingFiles&) = delete;
    CFailingFiles& operator=(const CFailingFiles&) = delete;
    ~CFailingFiles() { VObj::SystemCalls::SetFaults(nullptr); }

    bool HasFailed() const noexcept { return changesLeft < 0; }

private:
    inline static std::atomic<int> changesLeft = 0;

    CWarnings expected;
};

/// Tries an operation on a disk that is full from the first change on, then from the second, and so
/// on until it gets through. `prepare` makes the old state before each attempt; afterwards
/// `check(succeeded)` looks at what a new reader finds.
template <class Prepare, class Operation, class Check>
void ForEveryFailure(Prepare&& prepare, Operation&& operation, Check&& check) {
    for (int changes = 0; !testing::Test::HasFailure(); ++changes) {
        SCOPED_TRACE("full after " + std::to_string(changes) + " changes");
        prepare();
        bool hasSucceeded = false;
        bool hasFailed = false;
        {
            const CFailingFiles disk(changes);
            hasSucceeded = VObj::Swallow<std::exception>(operation);
            hasFailed = disk.HasFailed();
        }
        check(hasSucceeded);
        if (!hasFailed) {
            EXPECT_TRUE(hasSucceeded);
            EXPECT_GT(changes, 0) << "the operation changed nothing";
            return;
        }
    }
}

}  // namespace Tests
