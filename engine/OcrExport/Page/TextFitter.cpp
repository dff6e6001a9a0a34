#include "OcrExport/Page/TextFitter.h"

#include "OcrExport/Page/OfficeFonts.h"
#include "OcrExport/Page/SmallCapitals.h"

#include <TextLayout/Letters.h>

#include <cmath>

namespace OcrExport {

Fonts::IFont* CTextFitter::FindFont(const TextLayout::CCharParams& looks) {
    const Fonts::CFontStyle style{looks.isBold, looks.isItalic};
    const auto [font, isNew] = fonts.try_emplace({looks.fontName, style}, nullptr);
    if (isNew && factory != nullptr) {
        font->second = factory->FindFont(looks.fontName, style);
    }
    return font->second.Get();
}

/// Any one of the system will do: none is named for it.
std::pair<const Fonts::IFont*, double> CTextFitter::FindFontInstead(const TextLayout::CCharParams& looks) {
    const CStretchedFont other = GetStretchedFont(looks.fontName);
    const Fonts::CFontStyle style{looks.isBold, looks.isItalic};
    const auto [font, isNew] = otherFonts.try_emplace({VObj::CUnicodeString(other.name), style}, nullptr);
    if (isNew && factory != nullptr && !other.name.empty()) {
        font->second = VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices")
                           ->GetFactory(Fonts::EBuiltInFonts::OfSystem)
                           ->FindFont(other.name, style);
    }
    return {font->second.Get(), (looks.isBold ? other.boldWidth : other.width) / 100.0};
}

CTextFitter::CWidth CTextFitter::MeasureSmallCapitals(VObj::CUnicodeStringView text, TextLayout::CCharParams looks) {
    const int32_t spacing = std::exchange(looks.spacing, 0);
    looks.isSmallCapitals = false;
    CWidth all{static_cast<double>(text.size()) * spacing, false};
    while (!text.empty()) {
        const CShownCapitals shown = ShowSmallCapitals(text);
        const CWidth width = Measure(shown.text, looks);
        all = {all.width + shown.scale * width.width, all.isGuessed || width.isGuessed};
        text.remove_prefix(shown.text.size());
    }
    return all;
}

CTextFitter::CWidth CTextFitter::Measure(VObj::CUnicodeStringView text, const TextLayout::CCharParams& looks) {
    if (looks.isSmallCapitals) {
        return MeasureSmallCapitals(text, looks);
    }
    const Fonts::IFont* font = FindFont(looks);
    double share = 1;
    if (font == nullptr) {
        std::tie(font, share) = FindFontInstead(looks);
    }
    double width = 0;
    if (font != nullptr) {
        for (const Fonts::CGlyph& glyph : font->Shape(text)) {
            width += share * font->GetWidth(glyph.number) / 1000;  // programs don't move pairs of letters together
        }
    } else {
        width = TextLayout::GetUsualWidth(text);
    }
    return {width * looks.size + static_cast<double>(text.size()) * looks.spacing, font == nullptr};
}

int32_t CTextFitter::FindLineHeight(const TextLayout::CCharParams& looks) {
    const Fonts::IFont* const font = FindFont(looks);
    const Fonts::CFontMetrics metrics = font != nullptr ? font->GetMetrics() : Fonts::CFontMetrics();
    return static_cast<int32_t>(std::lround((metrics.ascent - metrics.descent + metrics.lineGap) / 1000 * looks.size));
}

/// From a letter on, and up to another.
CTextFitter::CWidth CTextFitter::Measure(const CLine& line, int32_t from, int32_t to) {
    CWidth all;
    for (const auto& run : line.params.GetRuns()) {
        const int32_t begin = std::clamp(from, run.begin, run.end);
        const int32_t end = std::clamp(to, begin, run.end);
        const CWidth part = Measure(VObj::CUnicodeStringView(line.text).substr(static_cast<std::size_t>(begin),
                                                                               static_cast<std::size_t>(end - begin)),
                                    run.value);
        all = {all.width + part.width, all.isGuessed || part.isGuessed};
    }
    return all;
}

int32_t CTextFitter::FindWidth(VObj::CUnicodeStringView text, const TextLayout::CCharParams& looks) {
    return static_cast<int32_t>(std::lround(Measure(text, looks).width));
}

int32_t CTextFitter::FindWidth(const CParagraph& paragraph) {
    double widest = 0;
    for (const CLine& line : paragraph.lines) {
        widest = std::max(widest, Measure(line).width);
    }
    return static_cast<int32_t>(std::lround(widest));
}

/// Where a line can end for the first time: before a blank, or behind a hyphen before a letter.
static std::size_t FindBreak(VObj::CUnicodeStringView text) {
    const std::size_t blank = std::min(text.find(u' '), text.size());
    const std::size_t behind = std::min(text.find(u'-', 1), blank) + 1;
    return behind < blank && !TextLayout::IsDigit(text[behind]) ? behind : blank;
}

int32_t CTextFitter::FindWidestWord(const CParagraph& paragraph) {
    double widest = 0;
    for (const CLine& line : paragraph.lines) {
        const VObj::CUnicodeStringView text = line.text;
        for (std::size_t begin = 0, end = 0; begin < text.size(); begin = std::max(end, begin + 1)) {
            end = begin + FindBreak(text.substr(begin));
            const CWidth word = Measure(line, static_cast<int32_t>(begin), static_cast<int32_t>(end));
            if (word.isGuessed) {
                return 0;
            }
            widest = std::max(widest, word.width);
        }
    }
    return static_cast<int32_t>(std::ceil(widest * paragraph.runs.front().params.scaling / 1000));
}

VObj::COptional<std::pair<int32_t, int32_t>> CTextFitter::FindRoom(const CParagraph& paragraph, int32_t firstLineIndent,
                                                                   int32_t markerLength) {
    const double scale = paragraph.runs.front().params.scaling / 1000.0;
    double least = 0;
    double most = INT32_MAX;
    for (std::size_t i = 0; i < paragraph.lines.size(); ++i) {
        const CLine& line = paragraph.lines[i];
        CWidth width = Measure(line, i == 0 ? markerLength : 0);
        width.width = width.width * scale + (i == 0 ? firstLineIndent : 0);
        least = std::max(least, width.width);
        if (i + 1 < paragraph.lines.size()) {
            const CLine& next = paragraph.lines[i + 1];
            const std::size_t wordEnd = FindBreak(next.text);
            const CWidth word = Measure(next, 0, static_cast<int32_t>(wordEnd));
            const CWidth blank = Measure(u" ", next.params.GetRuns().front().value);
            most = std::min(most, width.width + (word.width + (line.text.ends_with(u'-') ? 0 : blank.width)) * scale);
        }
        if (width.isGuessed || line.breaksWord) {
            return std::nullopt;
        }
    }
    const int32_t fewest = static_cast<int32_t>(least) + 1;
    return std::pair(fewest, std::max(static_cast<int32_t>(most), fewest));
}

std::size_t CTextFitter::CountLines(const CParagraph& paragraph, double width, int32_t firstLineIndent,
                                    int32_t markerLength) {
    const double scale = paragraph.runs.front().params.scaling / 1000.0;
    std::size_t count = 1;
    double end = firstLineIndent;
    double word = 0;
    bool goesOn = false;  // the last word, in the next line
    for (const CLine& line : paragraph.lines) {
        const CWidth blank = Measure(u" ", line.params.GetRuns().front().value);
        for (const CWord& each : line.words) {
            const int32_t begin = &line == &paragraph.lines.front() ? std::max(each.begin, markerLength) : each.begin;
            const bool isBroken = line.breaksWord && &each == &line.words.back();
            const CWidth part = Measure(line, begin, each.end - (isBroken ? 1 : 0));
            if (part.isGuessed) {
                return 0;
            }
            word = (goesOn ? word : 0) + part.width * scale;
            goesOn = isBroken;
            if (!isBroken && begin < each.end) {
                const bool isNext = end + word > width;
                count += isNext ? 1 : 0;
                end = (isNext ? 0 : end) + word + blank.width * scale;
            }
        }
    }
    return count;
}

CTextFitter::CLook CTextFitter::LookOf(const CParagraph& paragraph) {
    const TextLayout::CCharParams& looks = paragraph.runs.front().params;
    return {looks.fontName, looks.size, looks.isBold, looks.isItalic};
}

/// As guessed widths may be, but not for a title in narrow letters.
static constexpr double QuiteWrong = 1.3;

/// Where a line leads to a number or a cell with dots, these take what room the letters leave.
CTextFitter::CFit CTextFitter::Fit(const CPage& page, const CParagraph& paragraph, bool hasOwnRoom) {
    CFit fit;
    VObj::CRect rect;
    for (const CLine& line : paragraph.lines) {
        const auto leader = TextLayout::FindLeaderToCell(line.text);
        if (hasOwnRoom || !leader) {
            CWidth width = Measure(line);
            width.width -=
                leader ? Measure(line, static_cast<int32_t>(leader->first), static_cast<int32_t>(leader->second)).width
                       : 0;
            // Its font is mostly that of the page, and those that programs take instead are a little wider.
            const double own = 1.05 * page.ToTwips(line.rect.right - line.rect.left);
            width.width = hasOwnRoom && width.isGuessed && width.width < QuiteWrong * own ? own : width.width;
            fit.widest = width.width > fit.widest.width ? width : fit.widest;
            fit.letterCount += line.text.size();
            Unite(rect, line.rect);
        }
    }
    fit.room = page.ToTwips(rect.right - rect.left);
    return fit;
}

void CTextFitter::LearnWidths(const CPage& page) {
    constexpr std::size_t enough = 100;
    constexpr std::size_t fewLetters = 20;
    constexpr double nearlyAsWide = 0.99;
    std::map<CLook, VObj::CArray<std::pair<double, std::size_t>>> found;
    ForEachText(page.blocks, [&](const CBlock& block) {
        for (const CParagraph& paragraph : block.paragraphs) {
            if (paragraph.runs.empty() || paragraph.lines.empty() || block.IsSideways()) {
                continue;
            }
            const CFit fit = Fit(page, paragraph, false);
            if (fit.letterCount >= fewLetters && !fit.widest.isGuessed) {
                found[LookOf(paragraph)].emplace_back(fit.GetScale(), fit.letterCount);
            }
        }
    });
    usualScales.clear();
    for (auto& [look, scales] : found) {
        std::ranges::sort(scales);
        std::size_t all = 0;
        std::ranges::for_each(scales, [&](const auto& each) { all += each.second; });
        std::size_t count = 0;
        const auto middle =
            std::ranges::find_if(scales, [&](const auto& each) { return 2 * (count += each.second) >= all; });
        if (all >= enough) {
            usualScales[look] = middle->first < nearlyAsWide ? middle->first : 1;
        }
    }
}

double CTextFitter::FindUsualScale(const CParagraph& paragraph) const {
    const auto usual = paragraph.runs.empty() ? usualScales.end() : usualScales.find(LookOf(paragraph));
    return usual != usualScales.end() ? usual->second : 1;
}

double CTextFitter::FindScale(const CPage& page, const CParagraph& paragraph, VObj::COptional<int32_t> cell) {
    constexpr std::size_t fewLetters = 6;  // their size is uncertain, and they need no other line
    const CFit fit = Fit(page, paragraph, cell.has_value());
    const double scale = cell ? *cell / std::max(fit.widest.width, 1.0) : fit.GetScale();
    const bool isJustified = paragraph.format.justification != TextLayout::EJustification::None;
    // What is a little too wide finds room, less where lines fill a column.
    const double tolerated = cell ? 1 : fit.widest.isGuessed ? QuiteWrong : isJustified ? 1.01 : 1.04;
    const bool isKnown =
        cell || (fit.letterCount >= fewLetters && (!fit.widest.isGuessed || paragraph.lines.size() == 1));
    const double own = isKnown && scale > 0 && scale * tolerated < 1 ? scale : 1;
    const double usual = FindUsualScale(paragraph);
    constexpr double nearly = 0.97;
    return own > (cell ? 1 : nearly) * usual ? usual : own;
}

double CTextFitter::FindScaleBeforeGaps(const CPage& page, const CParagraph& paragraph) {
    constexpr double gap = 0.8;  // in letters as wide as they are high
    constexpr double blank = 0.25;
    double scale = 1;
    if (paragraph.lines.size() != 1) {
        return scale;
    }
    const CLine& line = paragraph.lines.front();
    for (std::size_t begin = 0, i = 1; i < line.words.size(); ++i) {
        const CWord& last = line.words[i - 1];
        if (page.ToTwips(line.words[i].rect.left - last.rect.right) > gap * line.size) {
            const CWidth width = Measure(line, line.words[begin].begin, last.end);
            const double room = page.ToTwips(line.words[i].rect.left - line.words[begin].rect.left) - blank * line.size;
            scale = !width.isGuessed && width.width > room ? std::min(scale, room / width.width) : scale;
            begin = i;
        }
    }
    return scale;
}

}  // namespace OcrExport
