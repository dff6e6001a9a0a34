#pragma once

#include <sys/resource.h>

#include <cstdint>

namespace Tests {

/// The most bytes that this process has had in memory so far.
inline int64_t GetPeakMemory() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return int64_t{usage.ru_maxrss} << 10;
}

}  // namespace Tests
