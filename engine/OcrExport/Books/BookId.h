#pragma once

#include "OcrExport/Files/Markup.h"

#include <bit>

namespace OcrExport {

/// Names a book by what is in it, so that libraries know the same book again: "urn:uuid:...".
class CBookId {
public:
    void Add(std::string_view content) {
        constexpr uint64_t prime = 0x100000001B3;
        for (const char unit : content) {
            const auto byte = static_cast<uint8_t>(unit);
            first = (first ^ byte) * prime;
            second = std::rotl(second, 13) * prime + byte;
        }
    }
    std::string Get() const {
        constexpr std::string_view digits = "0123456789abcdef";
        std::string id = "urn:uuid:";
        for (int i = 0; i < 32; ++i) {
            uint64_t digit = ((i < 16 ? first : second) >> (60 - i % 16 * 4)) & 15;
            digit = i == 12 ? 8 : i == 16 ? 8 | (digit & 3) : digit;  // an id that is made in a way of its own
            id += i == 8 || i == 12 || i == 16 || i == 20 ? "-" : "";
            id += digits[digit];
        }
        return id;
    }

private:
    uint64_t first = 0xCBF29CE484222325;
    uint64_t second = 0x9E3779B97F4A7C15;
};

}  // namespace OcrExport
