#pragma once

#include <VObj/Base/Text.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <ctime>

namespace OcrExport {

/// The time of a date as PDF files write it, "D:20240131120000+01'00'"; an empty one stands for now.
inline std::time_t GetTime(VObj::CUnicodeStringView pdfDate) {
    std::string date = VObj::ToUtf8(pdfDate);
    date.erase(0, date.starts_with("D:") ? 2 : 0);
    const std::size_t digits = std::min(date.find_first_not_of("0123456789"), date.size());
    const std::string zone = date.substr(digits);
    if (digits < 4) {
        return std::chrono::system_clock::to_time_t(std::chrono::system_clock::now());
    }
    // What is missing from the end is the first of its kind.
    constexpr std::string_view least = "00000101000000";
    date = date.substr(0, std::min(digits, least.size()));
    date += least.substr(date.size());
    const auto number = [](std::string_view text, std::size_t at, std::size_t length) {
        int value = 0;
        std::from_chars(text.data() + std::min(at, text.size()), text.data() + std::min(at + length, text.size()),
                        value);
        return value;
    };
    std::tm time{};
    time.tm_year = number(date, 0, 4) - 1900;
    time.tm_mon = number(date, 4, 2) - 1;
    time.tm_mday = number(date, 6, 2);
    time.tm_hour = number(date, 8, 2);
    time.tm_min = number(date, 10, 2);
    time.tm_sec = number(date, 12, 2);
    const int offset = (number(zone, 1, 2) * 60 + number(zone, 4, 2)) * 60;
    return timegm(&time) - (zone.starts_with('+') ? offset : zone.starts_with('-') ? -offset : 0);
}

/// The same as "2024-01-31T11:00:00Z".
inline std::string MakeIsoDate(VObj::CUnicodeStringView pdfDate) {
    const std::time_t time = GetTime(pdfDate);
    std::tm parts{};
    gmtime_r(&time, &parts);
    char text[32];
    return {text, std::strftime(text, sizeof(text), "%Y-%m-%dT%H:%M:%SZ", &parts)};
}

}  // namespace OcrExport
