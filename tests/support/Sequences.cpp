#include "support/Sequences.h"

#include <VObj/Errors/Exceptions.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <utility>

namespace Tests {

namespace {

/// Looking for a shorter sequence ends after that time.
constexpr std::chrono::seconds LongestSearch{60};

struct CStep {
    const CSequencePlan::CAnyOperation* operation;
    uint32_t seed;
};
using CSteps = std::vector<CStep>;

struct CResult {
    /// What went wrong; empty if nothing did.
    std::string fault;
    /// The steps with what they chose, as far as they were made.
    std::string steps;
};

CSteps MakeSteps(const CSequencePlan& plan, uint32_t seed) {
    std::vector<const CSequencePlan::CAnyOperation*> shares;
    for (const auto& operation : plan.operations) {
        shares.insert(shares.end(), static_cast<std::size_t>(operation.share), &operation);
    }
    std::mt19937 random(seed);
    CSteps steps(static_cast<std::size_t>(plan.sizes.steps));
    for (CStep& step : steps) {
        step.operation = shares[random() % shares.size()];
        step.seed = static_cast<uint32_t>(random());
    }
    return steps;
}

/// The error that the call raises, if that is one that callers have to expect.
template <class Call>
std::string ErrorOf(Call&& call) {
    try {
        call();
    } catch (const VObj::CInternalError&) {
        throw;
    } catch (const VObj::CCheckException& error) {
        return std::string("raises ") + error.what() + "\n";
    }
    return {};
}

/// The first line that differs, as both copies have it.
std::string DifferenceOf(const std::string& first, const std::string& second) {
    if (first == second) {
        return {};
    }
    const std::size_t common = static_cast<std::size_t>(
        std::mismatch(first.begin(), first.end(), second.begin(), second.end()).first - first.begin());
    const std::size_t start = common == 0 ? 0 : first.rfind('\n', common - 1) + 1;
    const auto line = [&](const std::string& text) { return text.substr(start, text.find('\n', common) - start); };
    return "the first way:  " + line(first) + "\nthe second way: " + line(second);
}

CResult Run(const CSequencePlan& plan, const CSteps& steps) {
    CResult result;
    try {
        const auto first = plan.make(false);
        const auto second = plan.make(true);
        const auto compare = [&](const auto& perform) {
            std::string states[2];
            for (const bool isSecond : {false, true}) {
                CSequenceCopy& copy = isSecond ? *second : *first;
                states[isSecond] = ErrorOf([&] { perform(copy, isSecond); });
                copy.AfterStep();
                states[isSecond] += copy.GetState();
            }
            result.fault = DifferenceOf(states[0], states[1]);
        };
        for (const CStep& step : steps) {
            result.steps += std::string("\n    ") + step.operation->name;
            compare([&](CSequenceCopy& copy, bool isSecond) {
                CChoices choices(step.seed);
                const VObj::CRollback noting([&] { result.steps += isSecond ? "" : choices.GetText(); });
                step.operation->perform(copy, choices);
            });
            if (!result.fault.empty()) {
                return result;
            }
        }
        result.steps += "\n    at the end";
        compare([](CSequenceCopy& copy, bool) { copy.Finish(); });
    } catch (const std::exception& error) {
        result.fault = error.what();
    }
    return result;
}

/// Leaves out steps, many at a time and then one by one, as long as something still goes wrong.
CResult FindShortest(const CSequencePlan& plan, CSteps steps, CResult result) {
    const auto end = std::chrono::steady_clock::now() + LongestSearch;
    for (std::size_t length = steps.size(); length > 0; length = length == 1 ? 0 : (length + 1) / 2) {
        for (std::size_t start = 0; start < steps.size() && std::chrono::steady_clock::now() < end;) {
            CSteps fewer = steps;
            const auto from = fewer.begin() + static_cast<std::ptrdiff_t>(start);
            fewer.erase(from, from + static_cast<std::ptrdiff_t>(std::min(length, steps.size() - start)));
            CResult without = Run(plan, fewer);
            if (without.fault.empty()) {
                start += length;
            } else {
                steps = std::move(fewer);
                result = std::move(without);
            }
        }
    }
    return result;
}

/// KAVARI_SEQUENCES has a number of sequences, or the first and the last one: "17-17" runs that one again.
std::pair<uint32_t, uint32_t> GetSeeds(const CSequencePlan& plan) {
    const char* const wanted = std::getenv("KAVARI_SEQUENCES");
    uint32_t first = 1;
    auto last = static_cast<uint32_t>(plan.sizes.count);
    if (wanted != nullptr && std::sscanf(wanted, "%u-%u", &first, &last) == 1) {
        last = std::exchange(first, 1);
    }
    return {first, last};
}

}  // namespace

int CChoices::Below(std::size_t count) {
    const std::size_t choice = count == 0 ? 0 : random() / 7 % count;
    chosen += (chosen.empty() ? "" : ", ") + std::to_string(choice);
    return static_cast<int>(choice);
}

void Fail(const std::string& what) {
    throw std::logic_error(what);
}

void ExpectSameBothWays(const CSequencePlan& plan) {
    const auto [first, last] = GetSeeds(plan);
    for (uint32_t seed = first; seed <= last; ++seed) {
        if (std::getenv("KAVARI_SEQUENCES") != nullptr) {
            std::fprintf(stderr, "sequence %u\n", seed);  // which one it was, should the program crash
        }
        const CSteps steps = MakeSteps(plan, seed);
        CResult result = Run(plan, steps);
        if (!result.fault.empty()) {
            result = FindShortest(plan, steps, std::move(result));
            ADD_FAILURE() << "Sequence " << seed << result.steps << "\n" << result.fault;
            return;
        }
    }
}

}  // namespace Tests
