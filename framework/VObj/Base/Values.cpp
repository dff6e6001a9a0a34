#include <VObj/Base/Values.h>

#include <VObj/Errors/Exceptions.h>

#include <sys/random.h>

#include <algorithm>
#include <cerrno>
#include <chrono>

namespace VObj {

namespace {

constexpr CUnicodeStringView GuidPattern = u"{xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}";
/// The text shows the first three fields as numbers, most significant byte first.
constexpr std::size_t ByteOrder[16] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};

int HexDigit(char16_t c) {
    return c >= u'0' && c <= u'9'   ? c - u'0'
           : c >= u'A' && c <= u'F' ? c - u'A' + 10
           : c >= u'a' && c <= u'f' ? c - u'a' + 10
                                    : -1;
}

}  // namespace

CTime CTime::GetTickCount() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return {std::chrono::duration_cast<std::chrono::nanoseconds>(now).count()};
}

CGuid CGuid::Create() {
    CGuid guid;
    if (getrandom(guid.bytes.data(), guid.bytes.size(), 0) != static_cast<ssize_t>(guid.bytes.size())) {
        throw CCOMException(errno);
    }
    guid.bytes[7] = static_cast<uint8_t>((guid.bytes[7] & 0x0F) | 0x40);  // version 4: random
    guid.bytes[8] = static_cast<uint8_t>((guid.bytes[8] & 0x3F) | 0x80);
    return guid;
}

std::optional<CGuid> CGuid::Parse(CUnicodeStringView text) {
    if (text.size() != GuidPattern.size()) {
        return std::nullopt;
    }
    CGuid guid;
    std::size_t digits = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (GuidPattern[i] != u'x') {
            if (text[i] != GuidPattern[i]) {
                return std::nullopt;
            }
            continue;
        }
        const int digit = HexDigit(text[i]);
        if (digit < 0) {
            return std::nullopt;
        }
        uint8_t& byte = guid.bytes[ByteOrder[digits++ / 2]];
        byte = static_cast<uint8_t>(byte << 4 | digit);
    }
    return guid;
}

CUnicodeString CGuid::UnicodeStr() const {
    CUnicodeString text(GuidPattern);
    std::size_t digits = 0;
    for (char16_t& c : text) {
        if (c == u'x') {
            const uint8_t byte = bytes[ByteOrder[digits / 2]];
            c = u"0123456789ABCDEF"[digits % 2 == 0 ? byte >> 4 : byte & 0x0F];
            ++digits;
        }
    }
    return text;
}

CUnicodeString NumbersToText(std::span<const int32_t> numbers) {
    CUnicodeString text = u"[";
    for (const int32_t number : numbers) {
        text += text.size() > 1 ? u", " : u"";
        text += VObj::UnicodeStr(number);
    }
    return text + u"]";
}

bool TextToNumbers(CUnicodeStringView text, std::span<int32_t> numbers) {
    const auto trim = [](CUnicodeStringView part) {
        const std::size_t start = std::min(part.find_first_not_of(u' '), part.size());
        return part.substr(start, part.find_last_not_of(u' ') + 1 - start);
    };
    text = trim(text);
    if (text.size() < 2 || text.front() != u'[' || text.back() != u']') {
        return false;
    }
    const auto parts = SplitString(text.substr(1, text.size() - 2), u",", EEmptyParts::Keep);
    if (parts.size() != numbers.size()) {
        return false;
    }
    std::vector<int32_t> read;
    for (const CUnicodeString& part : parts) {
        const auto number = Value<int32_t>(trim(part));
        if (!number) {
            return false;
        }
        read.push_back(*number);
    }
    std::ranges::copy(read, numbers.begin());
    return true;
}

}  // namespace VObj
