#include "Foundation/Tools/Base64Coder.h"

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace VeskTools {

CBase64Coder::CBase64Coder(std::string_view alphabet, char paddingCharacter) : padding(paddingCharacter) {
    VObj::Verify(alphabet.size() == characters.size());
    std::ranges::copy(alphabet, characters.begin());
    values.fill(NoValue);
    for (std::size_t i = 0; i < characters.size(); ++i) {
        int8_t& value = values[static_cast<uint8_t>(characters[i])];
        VObj::Verify(value == NoValue);
        value = static_cast<int8_t>(i);
    }
    VObj::Verify(padding == '\0' || values[static_cast<uint8_t>(padding)] == NoValue);
}

CBase64Coder CBase64Coder::Standard() {
    return CBase64Coder("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/", '=');
}

VObj::CString CBase64Coder::Encode(std::span<const uint8_t> bytes) const {
    VObj::CString text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (; !bytes.empty(); bytes = bytes.subspan(std::min<std::size_t>(bytes.size(), 3))) {
        uint32_t group = bytes[0] << 16;
        group |= bytes.size() > 1 ? bytes[1] << 8 : 0;
        group |= bytes.size() > 2 ? bytes[2] : 0;
        for (std::size_t i = 0; i < 4; ++i) {
            if (i <= bytes.size()) {
                text += characters[(group >> (18 - 6 * i)) & 0x3F];
            } else if (padding != '\0') {
                text += padding;
            }
        }
    }
    return text;
}

VObj::CString CBase64Coder::Encode(VObj::CBaseFile& input) const {
    return Encode(input.ReadToEnd<VObj::CBytes>());
}

std::optional<VObj::CBytes> CBase64Coder::Decode(std::string_view text) const {
    if (padding != '\0') {
        if (text.size() % 4 != 0) {
            return std::nullopt;
        }
        for (int i = 0; i < 2 && text.ends_with(padding); ++i) {
            text.remove_suffix(1);
        }
    }
    if (text.size() % 4 == 1) {
        return std::nullopt;
    }
    VObj::CBytes bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    uint32_t bits = 0;
    int bitCount = 0;
    for (const char c : text) {
        const int8_t value = values[static_cast<uint8_t>(c)];
        if (value == NoValue) {
            return std::nullopt;
        }
        bits = bits << 6 | static_cast<uint32_t>(value);
        bitCount += 6;
        if (bitCount >= 8) {
            bitCount -= 8;
            bytes.push_back(static_cast<uint8_t>(bits >> bitCount));
        }
    }
    return bytes;
}

bool CBase64Coder::Decode(std::string_view text, VObj::CBaseFile& output) const {
    const std::optional<VObj::CBytes> bytes = Decode(text);
    return bytes && VObj::Swallow<VObj::CUserException>([&] { output.Write(bytes->data(), bytes->size()); });
}

}  // namespace VeskTools
