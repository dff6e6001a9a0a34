#include "Foundation/Tools/Hashes.h"

#include <VObj/Errors/Exceptions.h>

#include <algorithm>
#include <bit>
#include <cstring>

namespace VeskTools {

namespace {

/// 2^32 times the sine of 1 to 64, without sign and fraction.
constexpr uint32_t Sines[64] = {
    0xD76AA478, 0xE8C7B756, 0x242070DB, 0xC1BDCEEE, 0xF57C0FAF, 0x4787C62A, 0xA8304613, 0xFD469501,
    0x698098D8, 0x8B44F7AF, 0xFFFF5BB1, 0x895CD7BE, 0x6B901122, 0xFD987193, 0xA679438E, 0x49B40821,
    0xF61E2562, 0xC040B340, 0x265E5A51, 0xE9B6C7AA, 0xD62F105D, 0x02441453, 0xD8A1E681, 0xE7D3FBC8,
    0x21E1CDE6, 0xC33707D6, 0xF4D50D87, 0x455A14ED, 0xA9E3E905, 0xFCEFA3F8, 0x676F02D9, 0x8D2A4C8A,
    0xFFFA3942, 0x8771F681, 0x6D9D6122, 0xFDE5380C, 0xA4BEEA44, 0x4BDECFA9, 0xF6BB4B60, 0xBEBFBC70,
    0x289B7EC6, 0xEAA127FA, 0xD4EF3085, 0x04881D05, 0xD9D4D039, 0xE6DB99E5, 0x1FA27CF8, 0xC4AC5665,
    0xF4292244, 0x432AFF97, 0xAB9423A7, 0xFC93A039, 0x655B59C3, 0x8F0CCC92, 0xFFEFF47D, 0x85845DD1,
    0x6FA87E4F, 0xFE2CE6E0, 0xA3014314, 0x4E0811A1, 0xF7537E82, 0xBD3AF235, 0x2AD7D2BB, 0xEB86D391,
};

/// CrcTables[k][n] is the CRC of byte n followed by k zero bytes, so that eight bytes take one step.
constexpr auto CrcTables = [] {
    std::array<std::array<uint32_t, 256>, 8> tables{};
    for (uint32_t n = 0; n < 256; ++n) {
        uint32_t crc = n;
        for (int bit = 0; bit < 8; ++bit) {
            crc = (crc >> 1) ^ ((crc & 1) != 0 ? 0xEDB88320 : 0);
        }
        tables[0][n] = crc;
    }
    for (std::size_t k = 1; k < tables.size(); ++k) {
        for (std::size_t n = 0; n < 256; ++n) {
            const uint32_t crc = tables[k - 1][n];
            tables[k][n] = (crc >> 8) ^ tables[0][crc & 0xFF];
        }
    }
    return tables;
}();

}  // namespace

void CMD5Context::AddBlock(const uint8_t* bytes) {
    uint32_t words[16];
    std::memcpy(words, bytes, BlockSize);
    auto [a, b, c, d] = state;
    const auto round = [&](int number, std::size_t start, std::size_t step, const int(&shifts)[4], auto mix) {
        for (std::size_t i = 0; i < 16; ++i) {
            const uint32_t sum = a + mix(b, c, d) + words[(start + step * i) % 16] + Sines[number * 16 + i];
            a = std::exchange(d, std::exchange(c, std::exchange(b, b + std::rotl(sum, shifts[i % 4]))));
        }
    };
    round(0, 0, 1, {7, 12, 17, 22}, [](uint32_t x, uint32_t y, uint32_t z) { return (x & y) | (~x & z); });
    round(1, 1, 5, {5, 9, 14, 20}, [](uint32_t x, uint32_t y, uint32_t z) { return (x & z) | (y & ~z); });
    round(2, 5, 3, {4, 11, 16, 23}, [](uint32_t x, uint32_t y, uint32_t z) { return x ^ y ^ z; });
    round(3, 0, 7, {6, 10, 15, 21}, [](uint32_t x, uint32_t y, uint32_t z) { return y ^ (x | ~z); });
    state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

void CMD5Context::Add(const void* added, std::size_t count) {
    const auto* bytes = static_cast<const uint8_t*>(added);
    const std::size_t held = byteCount % BlockSize;
    byteCount += count;
    if (held > 0) {
        const std::size_t taken = std::min(count, BlockSize - held);
        std::copy_n(bytes, taken, block.data() + held);
        bytes += taken;
        count -= taken;
        if (held + taken < BlockSize) {
            return;
        }
        AddBlock(block.data());
    }
    for (; count >= BlockSize; bytes += BlockSize, count -= BlockSize) {
        AddBlock(bytes);
    }
    std::copy_n(bytes, count, block.data());
}

void CMD5Context::Update(const void* bytes, std::size_t count) {
    VObj::Verify(!finished);
    Add(bytes, count);
}

CMD5Context::Hash CMD5Context::GetHash() {
    if (!finished) {
        // The end: a single bit, zeros, and the length in bits in the last 8 bytes of a block.
        static constexpr uint8_t padding[BlockSize] = {0x80};
        const uint64_t bitCount = byteCount * 8;
        Add(padding, BlockSize - (byteCount + sizeof(bitCount)) % BlockSize);
        Add(&bitCount, sizeof(bitCount));
        finished = true;
    }
    return std::bit_cast<Hash>(state);
}

void CCRC32Context::Update(const void* added, std::size_t count) {
    const auto* bytes = static_cast<const uint8_t*>(added);
    uint32_t crc = ~state;
    for (; count >= 8; bytes += 8, count -= 8) {
        uint64_t next = 0;
        std::memcpy(&next, bytes, 8);
        next ^= crc;
        crc = 0;
        for (std::size_t i = 0; i < 8; ++i) {
            crc ^= CrcTables[7 - i][(next >> (8 * i)) & 0xFF];
        }
    }
    for (; count > 0; ++bytes, --count) {
        crc = (crc >> 8) ^ CrcTables[0][(crc ^ *bytes) & 0xFF];
    }
    state = ~crc;
}

CCRC32Context::Hash CCRC32Context::GetHash() const {
    return {static_cast<uint8_t>(state >> 24), static_cast<uint8_t>(state >> 16), static_cast<uint8_t>(state >> 8),
            static_cast<uint8_t>(state)};
}

}  // namespace VeskTools
