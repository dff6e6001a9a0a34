#include "Bench.h"
#include "Memory.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

namespace Bench {

static constinit CSubject* subjects = nullptr;

CSubject::CSubject(const char* subjectName, void (*compare)()) : name(subjectName), run(compare), next(subjects) {
    subjects = this;
}

void Report(const char* name, const CTimes& times, double wantedRatio) {
    std::printf("%-61s %12.3f us %12.3f us %7.2f  wanted %.2f\n", name, times.ours, times.others,
                times.ours / times.others, wantedRatio);
    std::fflush(stdout);
}

/// Runs the named subjects, or all when none is named.
void RunSubjects(int nameCount, char** names) {
    for (const CSubject* subject = subjects; subject != nullptr; subject = subject->next) {
        const auto isNamed = [&](std::string_view name) { return name == subject->name; };
        if (nameCount == 0 || std::any_of(names, names + nameCount, isNamed)) {
            subject->run();
        }
    }
}

}  // namespace Bench

int main(int argumentCount, char** arguments) {
    Host::KeepFreedMemory();
    Bench::RunSubjects(argumentCount - 1, arguments + 1);
    return 0;
}
