#pragma once

#include <cstddef>

namespace Tests {

/// Lets this thread take at most so many bytes of memory, all pieces together, while it lives; what
/// goes beyond fails as if memory had run out.
class CAllocationLimit {
public:
    explicit CAllocationLimit(std::size_t bytes) noexcept;
    CAllocationLimit(const CAllocationLimit&) = delete;
    CAllocationLimit& operator=(const CAllocationLimit&) = delete;
    ~CAllocationLimit();
};

}  // namespace Tests
