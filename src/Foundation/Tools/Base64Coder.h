#pragma once

#include <VObj/Files/MemoryFile.h>

#include <array>
#include <span>

namespace VeskTools {

/// Bytes as text in an alphabet of 64 characters, six bits in each.
class CBase64Coder {
public:
    /// 64 different characters, and the one that fills the text up to a multiple of four, which is
    /// none of them; without one the text just ends.
    explicit CBase64Coder(std::string_view alphabet, char padding = '\0');
    /// RFC 4648: A to Z, a to z, 0 to 9, "+" and "/", filled up with "=".
    static CBase64Coder Standard();

    VObj::CString Encode(std::span<const uint8_t> bytes) const;
    /// Encodes what follows the file's position.
    VObj::CString Encode(VObj::CBaseFile& input) const;

    /// Nothing when the text has other characters, or a length or an end that `Encode` never writes.
    std::optional<VObj::CBytes> Decode(std::string_view text) const;
    /// Writes the decoded bytes, all or none. Answers false for a text that cannot be decoded, and
    /// when writing ends in the user's wish to stop.
    bool Decode(std::string_view text, VObj::CBaseFile& output) const;

private:
    static constexpr int8_t NoValue = -1;

    std::array<char, 64> characters;
    std::array<int8_t, 256> values;
    char padding;
};

}  // namespace VeskTools
