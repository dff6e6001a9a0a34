#include "Export/PdfDateTimeHelper.h"

#include <algorithm>
#include <chrono>

namespace Export {

namespace {

/// Takes a number of exactly that many digits from the start of the text; false when there is none up to `greatest`.
bool TakeNumber(VObj::CUnicodeStringView& text, std::size_t digits, int greatest, int& number) {
    const VObj::CUnicodeStringView taken = text.substr(0, digits);
    const bool isNumber =
        taken.size() == digits && std::ranges::all_of(taken, [](char16_t c) { return c >= u'0' && c <= u'9'; });
    if (isNumber) {
        number = VObj::Value<int32_t>(taken).value_or(0);
        text.remove_prefix(digits);
    }
    return isNumber && number <= greatest;
}

bool IsValidDay(int year, int month, int day) {
    return std::chrono::year_month_day(std::chrono::year(year), std::chrono::month(static_cast<unsigned>(month)),
                                       std::chrono::day(static_cast<unsigned>(day)))
        .ok();
}

/// "Z", or the distance from universal time as in "+01'00'", of which the minutes and the marks may be missing.
bool IsTimeZone(VObj::CUnicodeStringView text) {
    const bool isUniversal = text.starts_with(u'Z');
    if (!isUniversal && !text.starts_with(u'+') && !text.starts_with(u'-')) {
        return false;
    }
    text.remove_prefix(1);
    int number = 0;
    bool isValid = (isUniversal && text.empty()) || TakeNumber(text, 2, 23, number);
    if (text.starts_with(u'\'')) {
        text.remove_prefix(1);
        isValid = isValid && (text.empty() || TakeNumber(text, 2, 59, number));
    }
    return isValid && (text.empty() || text == u"'");
}

}  // namespace

bool CPdfDateTimeHelper::IsDate(VObj::CUnicodeStringView text) const {
    if (text.starts_with(u"D:")) {
        text.remove_prefix(2);
    }
    int year = 0;
    int month = 1;
    int day = 1;
    int time = 0;
    if (!TakeNumber(text, 4, 9999, year)) {
        return false;
    }
    const std::pair<int*, int> parts[] = {{&month, 12}, {&day, 31}, {&time, 23}, {&time, 59}, {&time, 59}};
    for (const auto& [part, greatest] : parts) {
        if (text.empty()) {
            break;
        }
        if (!TakeNumber(text, 2, greatest, *part)) {
            return false;
        }
    }
    return IsValidDay(year, month, day) && (text.empty() || IsTimeZone(text));
}

}  // namespace Export
