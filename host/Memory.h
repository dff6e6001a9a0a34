#pragma once

#include <malloc.h>

namespace Host {

/// Keeps freed memory for the next page, as any process does after its first large picture. Until then it would go back
/// to the system each time, and getting it again takes longer than most of the work.
inline void KeepFreedMemory() noexcept {
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
}

}  // namespace Host
