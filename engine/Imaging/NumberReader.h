#pragma once

#include <cstdint>
#include <span>

namespace Image {

/// Numbers behind a file's head, in either byte order; 0 beyond the end.
class CNumberReader {
public:
    CNumberReader(std::span<const uint8_t> all, bool isBigEndian) : bytes(all), bigEndian(isBigEndian) {}

    uint32_t At(std::size_t position, std::size_t size) const {
        uint32_t value = 0;
        for (std::size_t i = 0; i < size && position + size <= bytes.size(); ++i) {
            value |= uint32_t{bytes[position + i]} << 8 * (bigEndian ? size - 1 - i : i);
        }
        return value;
    }

private:
    std::span<const uint8_t> bytes;
    bool bigEndian;
};

}  // namespace Image
