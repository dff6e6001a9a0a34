#include "support/AllocationLimit.h"

#include <cstdint>
#include <cstdlib>
#include <new>

namespace {

constexpr std::size_t Unlimited = SIZE_MAX;
constinit thread_local std::size_t bytesLeft = Unlimited;

}  // namespace

Tests::CAllocationLimit::CAllocationLimit(std::size_t bytes) noexcept {
    bytesLeft = bytes;
}

Tests::CAllocationLimit::~CAllocationLimit() {
    bytesLeft = Unlimited;
}

// These stand in for the standard ones in the whole test program, its libraries included.

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    if (size > bytesLeft) {
        return nullptr;
    }
    if (bytesLeft != Unlimited) {
        bytesLeft -= size;
    }
    return std::malloc(size > 0 ? size : 1);
}

void* operator new(std::size_t size) {
    if (void* const memory = operator new(size, std::nothrow)) {
        return memory;
    }
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
