#pragma once

#include <chrono>

/// Comparisons of the library with other ways to do the same work. Each source file of this folder
/// has one subject:
///
///     static Bench::CSubject subject("containers", [] {
///         Bench::Report("Store an item", Bench::Race(rounds, itemsPerRound, storeOurs, storeTheirs), 1.5);
///     });
namespace Bench {

/// Microseconds of an item.
struct CTimes {
    double ours = 0;
    double others = 0;
};

/// Does the same work both ways, in turns, so that whatever disturbs the machine disturbs both. Each
/// function gets the number of the round.
template <class Ours, class Others>
CTimes Race(int rounds, int itemsPerRound, Ours&& ours, Others&& others) {
    const auto time = [&](auto& work, int round) {
        const auto start = std::chrono::steady_clock::now();
        work(round);
        const std::chrono::duration<double, std::micro> passed = std::chrono::steady_clock::now() - start;
        return passed.count() / (double{1} * rounds * itemsPerRound);
    };
    CTimes times;
    for (int round = 0; round < rounds; ++round) {
        times.ours += time(ours, round);
        times.others += time(others, round);
    }
    return times;
}

/// Prints a line: the name, our figure, the other's, their ratio and the largest ratio wanted.
void Report(const char* name, const CTimes& times, double wantedRatio);

/// What `./benchmark` runs, one subject after the other.
class CSubject {
public:
    CSubject(const char* subjectName, void (*compare)());

private:
    const char* name;
    void (*run)();
    CSubject* next;

    friend void RunSubjects(int nameCount, char** names);
};

}  // namespace Bench
