#include <VObj/Base/Text.h>

#include <iconv.h>

#include <cerrno>
#include <charconv>
#include <cmath>
#include <memory>
#include <system_error>

namespace VObj {

namespace {

constexpr char32_t Replacement = 0xFFFD;
constexpr uint32_t Utf16LittleEndian = 1200;
constexpr uint32_t Utf16BigEndian = 1201;
constexpr uint32_t Utf8 = 65001;

bool IsHighSurrogate(char32_t unit) {
    return unit >= 0xD800 && unit < 0xDC00;
}
bool IsLowSurrogate(char32_t unit) {
    return unit >= 0xDC00 && unit < 0xE000;
}

/// Most texts are, and have the same units in every encoding.
template <class Unit>
bool IsAscii(std::basic_string_view<Unit> text) {
    std::make_unsigned_t<Unit> all = 0;
    for (const Unit unit : text) {
        all |= static_cast<std::make_unsigned_t<Unit>>(unit);
    }
    return all < 0x80;
}

void AppendUtf8(CString& out, char32_t c) {
    const auto tail = [&](int shift) { out += static_cast<char>(0x80 | ((c >> shift) & 0x3F)); };
    if (c < 0x80) {
        out += static_cast<char>(c);
    } else if (c < 0x800) {
        out += static_cast<char>(0xC0 | (c >> 6));
        tail(0);
    } else if (c < 0x10000) {
        out += static_cast<char>(0xE0 | (c >> 12));
        tail(6);
        tail(0);
    } else {
        out += static_cast<char>(0xF0 | (c >> 18));
        tail(12);
        tail(6);
        tail(0);
    }
}

void AppendUtf16(CUnicodeString& out, char32_t c) {
    if (c < 0x10000) {
        out += static_cast<char16_t>(c);
    } else {
        out += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
        out += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
    }
}

/// Takes one character off the front; nothing, and one byte taken, where the bytes are no UTF-8.
std::optional<char32_t> TakeUtf8(std::string_view& bytes) {
    const auto first = static_cast<uint8_t>(bytes[0]);
    const std::size_t length = first < 0x80   ? 1
                               : first < 0xC2 ? 0
                               : first < 0xE0 ? 2
                               : first < 0xF0 ? 3
                               : first < 0xF5 ? 4
                                              : 0;
    if (length == 0 || length > bytes.size()) {
        bytes.remove_prefix(1);
        return std::nullopt;
    }
    char32_t c = length == 1 ? first : first & (0x7F >> length);
    for (std::size_t i = 1; i < length; ++i) {
        const auto next = static_cast<uint8_t>(bytes[i]);
        if ((next & 0xC0) != 0x80) {
            bytes.remove_prefix(1);
            return std::nullopt;
        }
        c = (c << 6) | (next & 0x3F);
    }
    constexpr char32_t least[] = {0, 0, 0x80, 0x800, 0x10000};
    if (c < least[length] || c > 0x10FFFF) {
        bytes.remove_prefix(1);
        return std::nullopt;
    }
    bytes.remove_prefix(length);
    return c;
}

CUnicodeString DecodeUtf8(std::string_view bytes, bool& isValid) {
    isValid = true;
    if (IsAscii(bytes)) {
        return {bytes.begin(), bytes.end()};
    }
    CUnicodeString text;
    text.reserve(bytes.size());
    while (!bytes.empty()) {
        const std::optional<char32_t> c = TakeUtf8(bytes);
        isValid = isValid && c.has_value();
        AppendUtf16(text, c.value_or(Replacement));
    }
    return text;
}

CString SwapBytePairs(std::string_view bytes) {
    CString swapped(bytes);
    for (std::size_t i = 0; i + 1 < swapped.size(); i += 2) {
        std::swap(swapped[i], swapped[i + 1]);
    }
    return swapped;
}

/// Converts between two encodings of the C library; nothing when a character has no counterpart.
std::optional<CString> Convert(std::string_view source, const CString& from, const CString& to) {
    const iconv_t converter = iconv_open(to.c_str(), from.c_str());
    if (converter == reinterpret_cast<iconv_t>(-1)) {
        return std::nullopt;
    }
    const auto close = [](void* open) { iconv_close(open); };
    const std::unique_ptr<void, decltype(close)> closer(converter, close);
    CString result(source.size() * 4 + 16, '\0');
    char* in = const_cast<char*>(source.data());
    char* out = result.data();
    std::size_t inLeft = source.size();
    std::size_t outLeft = result.size();
    if (iconv(converter, &in, &inLeft, &out, &outLeft) != 0 || inLeft != 0) {
        return std::nullopt;
    }
    // A character that a following accent could change is held back until the end is announced.
    if (iconv(converter, nullptr, nullptr, &out, &outLeft) != 0) {
        return std::nullopt;
    }
    result.resize(result.size() - outLeft);
    return result;
}

/// The name under which the C library knows a code page.
CString EncodingName(uint32_t codePage) {
    switch (codePage) {
        case 10000:
            return "MACINTOSH";
        case 20127:
            return "ASCII";
        case 20866:
            return "KOI8-R";
        case 21866:
            return "KOI8-U";
        case 51932:
            return "EUC-JP";
        case 51949:
            return "EUC-KR";
        case 54936:
            return "GB18030";
        default:
            return codePage > 28590 && codePage <= 28606 ? "ISO-8859-" + std::to_string(codePage - 28590)
                                                         : "CP" + std::to_string(codePage);
    }
}

std::string_view AsBytes(CUnicodeStringView text) {
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

CUnicodeString FromUtf16Bytes(std::string_view bytes) {
    CUnicodeString text(bytes.size() / sizeof(char16_t), u'\0');
    bytes.copy(reinterpret_cast<char*>(text.data()), text.size() * sizeof(char16_t));
    return text;
}

template <class T>
std::optional<T> ParseNumber(CUnicodeStringView text) {
    const CString narrow = ToUtf8(text);
    T value{};
    const char* end = narrow.data() + narrow.size();
    const auto [stopped, error] = std::from_chars(narrow.data(), end, value);
    if (error != std::errc{} || stopped != end) {
        return std::nullopt;
    }
    return value;
}

char16_t LowerLatin(char16_t c) {
    return c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c + 32) : c;
}

}  // namespace

CString ToUtf8(CUnicodeStringView text) {
    if (IsAscii(text)) {
        return {text.begin(), text.end()};
    }
    CString bytes;
    bytes.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        char32_t c = text[i];
        if (IsHighSurrogate(c) && i + 1 < text.size() && IsLowSurrogate(text[i + 1])) {
            c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00);
        }
        AppendUtf8(bytes, c);
    }
    return bytes;
}

CUnicodeString FromUtf8(std::string_view bytes) {
    bool isValid = false;
    return DecodeUtf8(bytes, isValid);
}

std::optional<CUnicodeString> TryFromUtf8(std::string_view bytes) {
    bool isValid = false;
    CUnicodeString text = DecodeUtf8(bytes, isValid);
    return isValid ? std::optional(std::move(text)) : std::nullopt;
}

std::optional<CString> ToCodePage(CUnicodeStringView text, uint32_t codePage) {
    switch (codePage) {
        case 0:
        case Utf8:
            return ToUtf8(text);
        case Utf16LittleEndian:
            return CString(AsBytes(text));
        case Utf16BigEndian:
            return SwapBytePairs(AsBytes(text));
        default:
            return Convert(AsBytes(text), "UTF-16LE", EncodingName(codePage));
    }
}

std::optional<CUnicodeString> FromCodePage(std::string_view bytes, uint32_t codePage) {
    switch (codePage) {
        case 0:
        case Utf8:
            return TryFromUtf8(bytes);
        case Utf16LittleEndian:
            return FromUtf16Bytes(bytes);
        case Utf16BigEndian:
            return FromUtf16Bytes(SwapBytePairs(bytes));
        default:
            if (const auto converted = Convert(bytes, EncodingName(codePage), "UTF-16LE")) {
                return FromUtf16Bytes(*converted);
            }
            return std::nullopt;
    }
}

CUnicodeString UnicodeStr(double value) {
    char digits[32];
    const auto [end, error] = std::to_chars(std::begin(digits), std::end(digits), value);
    return FromUtf8({digits, static_cast<std::size_t>(end - digits)});
}

template <>
std::optional<int32_t> Value(CUnicodeStringView text) {
    return ParseNumber<int32_t>(text);
}

template <>
std::optional<int64_t> Value(CUnicodeStringView text) {
    return ParseNumber<int64_t>(text);
}

template <>
std::optional<uint32_t> Value(CUnicodeStringView text) {
    return ParseNumber<uint32_t>(text);
}

template <>
std::optional<uint16_t> Value(CUnicodeStringView text) {
    return ParseNumber<uint16_t>(text);
}

template <>
std::optional<double> Value(CUnicodeStringView text) {
    const auto value = ParseNumber<double>(text);
    return value && std::isfinite(*value) ? value : std::nullopt;
}

template <>
std::optional<bool> Value(CUnicodeStringView text) {
    if (text == u"1" || EqualsNoCase(text, u"true")) {
        return true;
    }
    if (text == u"0" || EqualsNoCase(text, u"false")) {
        return false;
    }
    return std::nullopt;
}

CUnicodeStringView Trim(CUnicodeStringView text) {
    const std::size_t start = std::min(text.find_first_not_of(WhiteSpace), text.size());
    return text.substr(start, text.find_last_not_of(WhiteSpace) + 1 - start);
}

CArray<CUnicodeString> SplitString(CUnicodeStringView text, CUnicodeStringView separator, EEmptyParts emptyParts) {
    CArray<CUnicodeString> parts;
    const auto add = [&](CUnicodeStringView part) {
        if (!part.empty() || emptyParts == EEmptyParts::Keep) {
            parts.emplace_back(part);
        }
    };
    for (std::size_t end = text.find(separator); !separator.empty() && end != CUnicodeStringView::npos;
         end = text.find(separator)) {
        add(text.substr(0, end));
        text.remove_prefix(end + separator.size());
    }
    add(text);
    return parts;
}

bool EqualsNoCase(CUnicodeStringView a, CUnicodeStringView b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char16_t x, char16_t y) { return LowerLatin(x) == LowerLatin(y); });
}

CUnicodeString SubstParam(CUnicodeStringView text, std::span<const CUnicodeString> parameters) {
    CUnicodeString result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::size_t place =
            text[i] == u'%' && i + 1 < text.size() ? text[i + 1] - std::size_t{u'0'} : parameters.size();
        if (place < parameters.size()) {
            result += parameters[place];
            ++i;
        } else {
            result += text[i];
        }
    }
    return result;
}

}  // namespace VObj
