#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

namespace VObj {

constexpr uint64_t FirstChecksum = 1;

/// Tells damaged bytes from whole ones. Files have these sums, so it stays as it is. It may continue that of the bytes
/// before, a multiple of 8.
inline uint64_t Checksum(std::span<const uint8_t> bytes, uint64_t sum = FirstChecksum) {
    const auto add = [&sum](const uint8_t* from, std::size_t count) {
        uint64_t word = 0;
        std::memcpy(&word, from, count);
        sum = (sum ^ word) * 0x9E3779B97F4A7C15;
        sum ^= sum >> 32;
    };
    const std::size_t rest = bytes.size() % sizeof(sum);
    const uint8_t* const end = bytes.data() + bytes.size() - rest;
    for (const uint8_t* next = bytes.data(); next != end; next += sizeof(sum)) {
        add(next, sizeof(sum));
    }
    if (rest > 0) {
        add(end, rest);
    }
    return sum;
}

}  // namespace VObj
