#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <random>
#include <string>
#include <vector>

/// Random sequences of calls. Two copies of one thing go through the same operations in two ways that must give the
/// same: held in memory and closed after each step, say. They are compared after each step. What fails is told with the
/// shortest sequence that still does. How to run many: docs/developing.md.
namespace Tests {

/// The choices of one step. They are the same in both copies as long as these are alike, and don't change when other
/// steps are left out.
class CChoices {
public:
    explicit CChoices(uint32_t seed) : random(seed) {}

    /// From 0 to `count` - 1; 0 when there is nothing to choose from.
    int Below(std::size_t count);
    bool Maybe() { return Below(2) == 1; }
    template <class T>
    const T& Of(const std::vector<T>& items) {
        return items[static_cast<std::size_t>(Below(items.size()))];
    }
    /// Any of them, perhaps none, in their order.
    template <class T>
    std::vector<T> Some(const std::vector<T>& items) {
        std::vector<T> some;
        for (const T& item : items) {
            if (Maybe()) {
                some.push_back(item);
            }
        }
        return some;
    }
    /// What was chosen, "(3, 0)".
    std::string GetText() const { return "(" + chosen + ")"; }

private:
    std::minstd_rand random;
    std::string chosen;
};

/// One of the two copies. Operations may raise checked errors, if they do so in both. All else that is raised is a
/// fault, as is an operation that leaves something else in one copy than in the other.
class CSequenceCopy {
public:
    virtual ~CSequenceCopy() = default;

    /// All that must be alike, one thing a line: without times, and with ids told by the order in which they appear.
    virtual std::string GetState() = 0;
    /// What this copy goes through after each step and the other one doesn't.
    virtual void AfterStep() {}
    /// Checks at the end what must always hold, and raises what doesn't (`Fail`). The state is compared once more.
    virtual void Finish() {}
};

/// Tells what doesn't hold.
[[noreturn]] void Fail(const std::string& what);

template <class TCopy>
struct COperation {
    const char* name;
    std::function<void(TCopy&, CChoices&)> perform;
    /// Of all operations' shares, how many this one has of the steps.
    int share = 1;
};

struct CSequenceSizes {
    /// How many sequences a run in `./test` has: together they should take a second or two.
    int count = 20;
    int steps = 20;
};

/// The sequences without their types.
struct CSequencePlan {
    struct CAnyOperation {
        const char* name;
        std::function<void(CSequenceCopy&, CChoices&)> perform;
        int share;
    };
    std::vector<CAnyOperation> operations;
    /// Makes a new copy that goes the first way or the second.
    std::function<std::unique_ptr<CSequenceCopy>(bool isSecond)> make;
    CSequenceSizes sizes;
};

/// Adds a failure to the test for the first sequence that goes wrong.
void ExpectSameBothWays(const CSequencePlan& plan);

template <class TCopy>
void ExpectSameBothWays(const std::vector<COperation<TCopy>>& operations,
                        std::function<std::unique_ptr<TCopy>(bool isSecond)> make, CSequenceSizes sizes = {}) {
    CSequencePlan plan{{}, make, sizes};
    for (const COperation<TCopy>& operation : operations) {
        plan.operations.push_back({operation.name,
                                   [&operation](CSequenceCopy& copy, CChoices& choices) {
                                       operation.perform(static_cast<TCopy&>(copy), choices);
                                   },
                                   operation.share});
    }
    ExpectSameBothWays(plan);
}

}  // namespace Tests
