#include "OcrExport/Page/Measures.h"

#include <cmath>

namespace OcrExport {

CMeasures Measure(const CPage& page, const CParagraph& paragraph) {
    CMeasures measures;
    for (const CLine& line : paragraph.lines) {
        Unite(measures.rect, line.rect);
    }
    int32_t size = 0;  // of the largest letters
    for (const CRun& run : paragraph.runs) {
        size = std::max(size, run.params.size);
    }
    // Office programs put the depth of a font below the baseline, and all that is left of a line above it.
    constexpr double usualDistance = 1.2;
    constexpr double depth = 0.22;
    measures.lineDistance = static_cast<int32_t>(std::lround(size * usualDistance));
    const int32_t first = paragraph.lines.front().words.front().baseline;
    const int32_t last = paragraph.lines.back().words.front().baseline;
    if (const auto steps = static_cast<int32_t>(paragraph.lines.size()) - 1; steps > 0 && last > first) {
        measures.lineDistance = std::max(page.ToTwips(last - first) / steps, size);
    }
    measures.top = std::max(page.ToTwips(first) + static_cast<int32_t>(size * depth) - measures.lineDistance, 0);
    return measures;
}

void Widen(VObj::CRect& place, const CParagraph& paragraph) {
    using TextLayout::EAlignment;
    const int32_t width = place.right - place.left;
    const bool isStretched = paragraph.format.justification != TextLayout::EJustification::None;
    const int32_t room = isStretched ? width / 50 : width / 20 + 100;
    const int32_t atLeft = paragraph.format.alignment == EAlignment::Left     ? 0
                           : paragraph.format.alignment == EAlignment::Center ? room / 2
                                                                              : room;
    place.left -= atLeft;
    place.right += room - atLeft;
}

/// Roughly, in parts of the font's size.
static double GetUsualWidth(char16_t letter) {
    constexpr VObj::CUnicodeStringView narrow = u" ijlftI.,:;!'|()-";
    return narrow.find(letter) != narrow.npos ? 0.3 : letter >= u'A' && letter <= u'Z' ? 0.68 : 0.47;
}

CTextFitter::CWidth CTextFitter::Measure(const CLine& line) {
    CWidth all;
    for (const auto& run : line.params.GetRuns()) {
        const TextLayout::CCharParams& looks = run.value;
        const VObj::CUnicodeStringView text = VObj::CUnicodeStringView(line.text).substr(
            static_cast<std::size_t>(run.begin), static_cast<std::size_t>(run.end - run.begin));
        const Fonts::CFontStyle style{looks.isBold, looks.isItalic};
        const auto [font, isNew] = fonts.try_emplace({looks.fontName, style}, nullptr);
        if (isNew && factory != nullptr) {
            font->second = factory->FindFont(looks.fontName, style);
        }
        double width = 0;
        if (font->second != nullptr) {
            for (const Fonts::CGlyph& glyph : font->second->Shape(text)) {
                width += glyph.advance / 1000;
            }
        } else {
            std::ranges::for_each(text, [&](char16_t letter) { width += GetUsualWidth(letter); });
            all.isGuessed = true;
        }
        all.width += width * looks.size;
    }
    return all;
}

double CTextFitter::FindScale(const CPage& page, const CParagraph& paragraph) {
    constexpr std::size_t fewLetters = 6;  // their size is uncertain, and they need no other line
    VObj::CRect rect;
    CWidth widest;
    std::size_t letterCount = 0;
    for (const CLine& line : paragraph.lines) {
        const CWidth width = Measure(line);
        widest = width.width > widest.width ? width : widest;
        letterCount += line.text.size();
        Unite(rect, line.rect);
    }
    const double room = page.ToTwips(rect.right - rect.left);
    const bool isJustified = paragraph.format.justification != TextLayout::EJustification::None;
    // What is a little too wide finds room, see above. Guesses may be quite wrong, but not for a title in narrow
    // letters.
    const double tolerated = widest.isGuessed ? 1.3 : isJustified ? 1.02 : 1.04;
    const bool isKnown = letterCount >= fewLetters && (!widest.isGuessed || paragraph.lines.size() == 1);
    return isKnown && room > 0 && widest.width > tolerated * room ? room / widest.width : 1;
}

}  // namespace OcrExport
