#pragma once

#include "OcrExport/Files/Markup.h"
#include "OcrExport/Page/PageModel.h"

#include <Kavari/ExportEnums.h>
#include <TextLayout/Paragraph.h>

#include <chrono>
#include <ctime>

/// What several office formats write alike.
namespace OcrExport {

constexpr std::string_view XmlHead = "<?xml version='1.0' encoding='UTF-8' standalone='yes'?>\n";

/// As in "FF8000".
inline std::string MakeColor(Kavari::CBlockColor color) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string hex;
    for (const uint8_t channel : {color.Red(), color.Green(), color.Blue()}) {
        hex += digits[channel >> 4];
        hex += digits[channel & 15];
    }
    return hex;
}

/// Leaves a text the ground that is to be written behind it, and the colour that can be seen on it.
inline void ApplyMode(Kavari::TBackgroundColorMode mode, TextLayout::CCharParams& params) {
    using Kavari::TBackgroundColorMode;
    if (params.backgroundColor == Kavari::NoColor) {
        return;
    }
    const bool hasLightText = params.textColor != Kavari::NoColor && params.textColor.IsLight();
    if (mode == TBackgroundColorMode::DontSave || (mode == TBackgroundColorMode::ColorForInverted && !hasLightText)) {
        params.backgroundColor = Kavari::NoColor;
        params.textColor = hasLightText ? Kavari::NoColor : params.textColor;
    } else if (mode == TBackgroundColorMode::BlackWhite) {
        params.backgroundColor =
            params.backgroundColor.IsLight() && !hasLightText ? Kavari::WhiteColor : Kavari::BlackColor;
    }
}

/// Which way a text is written: that of its first letter.
inline bool IsRightToLeft(VObj::CUnicodeStringView text) {
    const auto isBetween = [](char16_t unit, char16_t first, char16_t last) { return unit >= first && unit <= last; };
    for (const char16_t unit : text) {
        if (isBetween(unit, 0x590, 0x8FF) || isBetween(unit, 0xFB1D, 0xFDFF) || isBetween(unit, 0xFE70, 0xFEFE)) {
            return true;
        }
        if (isBetween(unit, u'A', u'Z') || isBetween(unit, u'a', u'z') || isBetween(unit, 0xC0, 0x58F) ||
            isBetween(unit, 0x900, 0x1FFF) || isBetween(unit, 0x2E80, 0xD7FF)) {
            return false;
        }
    }
    return false;
}

inline bool IsRightToLeft(const CParagraph& paragraph) {
    return IsRightToLeft(paragraph.GetText());
}

/// `Left` where lines begin, whichever side that is.
inline TextLayout::EAlignment GetAlignmentByText(const CParagraph& paragraph) {
    using TextLayout::EAlignment;
    const EAlignment seen = paragraph.format.alignment;
    return seen == EAlignment::Center || !IsRightToLeft(paragraph) ? seen
           : seen == EAlignment::Left                              ? EAlignment::Right
                                                                   : EAlignment::Left;
}

/// An element with a text; nothing for an empty one.
inline std::string MakeOptional(std::string_view element, VObj::CUnicodeStringView text) {
    return text.empty() ? std::string() : Markup("<", element, ">", text, "</", element, ">");
}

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
