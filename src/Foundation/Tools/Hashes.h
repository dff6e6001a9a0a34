#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

/// Hashes of byte sequences that are given piece by piece.
namespace VeskTools {

/// MD5 (RFC 1321).
class CMD5Context {
public:
    using Hash = std::array<uint8_t, 16>;

    /// Must not follow `GetHash`.
    void Update(const void* bytes, std::size_t count);
    /// Ends the sequence; every call gives the same hash.
    Hash GetHash();

private:
    static constexpr std::size_t BlockSize = 64;

    std::array<uint32_t, 4> state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    uint64_t byteCount = 0;
    std::array<uint8_t, BlockSize> block;
    bool finished = false;

    void Add(const void* bytes, std::size_t count);
    void AddBlock(const uint8_t* bytes);
};

/// CRC-32 (IEEE 802.3), the same values as zlib's.
class CCRC32Context {
public:
    using Hash = std::array<uint8_t, 4>;

    void Update(const void* bytes, std::size_t count);
    uint32_t Value() const noexcept { return state; }
    /// The value, most significant byte first.
    Hash GetHash() const;

private:
    uint32_t state = 0;
};

}  // namespace VeskTools
