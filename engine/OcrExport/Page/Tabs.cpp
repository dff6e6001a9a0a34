#include "OcrExport/Page/Tabs.h"

#include "OcrExport/Page/Directions.h"

#include <TextLayout/Letters.h>

namespace OcrExport {

static void PutTab(VObj::CArray<CRun>& runs, int32_t place) {
    auto left = static_cast<std::size_t>(place);
    for (CRun& run : runs) {
        if (left < run.text.size()) {
            run.text[left] = u'\t';
            return;
        }
        left -= run.text.size();
    }
}

static bool IsLetter(char16_t unit) {
    return (unit >= u'A' && unit <= u'z') || (unit >= u'\u00C0' && (unit < u'\u2000' || unit >= u'\u2E80'));
}

VObj::CArray<CTabStop> AddTabs(const CPage& page, CParagraph& paragraph, int32_t left, int32_t right) {
    const CLine& line = paragraph.lines.front();
    const bool isPlain = paragraph.lines.size() == 1 && paragraph.format.listLevel.value_or(-1) < 0 &&
                         !IsRightToLeft(paragraph) &&
                         VObj::JoinStrings(paragraph.runs, u"", [](const CRun& run) { return run.text; }) == line.text;
    VObj::CArray<CTabStop> tabs;
    std::size_t lastPiece = 0;
    for (std::size_t i = 1; isPlain && i < line.words.size(); ++i) {
        const CWord& last = line.words[i - 1];
        const int32_t begin = line.words[i].rect.left;
        constexpr double farApart = 0.8;  // in letters as wide as they are high
        if (page.ToTwips(begin - last.rect.right) > farApart * line.size) {
            PutTab(paragraph.runs, last.end);
            lastPiece = static_cast<std::size_t>(line.words[i].begin);
            tabs.push_back({"left", page.ToTwips(begin - left)});
        }
    }
    if (!tabs.empty()) {
        // Words begin below each other. Numbers, and what stands at the edge, end there in any font. The room of a
        // paragraph reaches a little further than its letters.
        const bool isNumber = std::ranges::none_of(line.text.substr(lastPiece), IsLetter);
        if (isNumber || page.ToTwips(right - line.rect.right) * 2 < line.size * 3) {
            tabs.back() = {"right", page.ToTwips(line.rect.right - left)};
        }
        paragraph.format.alignment = TextLayout::EAlignment::Left;
        paragraph.format.justification = TextLayout::EJustification::None;
    }
    return tabs;
}

VObj::COptional<CTabStop> ReplaceDots(const CPage& page, CParagraph& paragraph, int32_t left) {
    if (paragraph.lines.size() != 1 || IsRightToLeft(paragraph)) {
        return std::nullopt;
    }
    for (CRun& run : paragraph.runs) {
        if (const auto leader = TextLayout::FindLeader(run.text)) {
            run.text.replace(leader->first, leader->second - leader->first, u"\t");
            paragraph.format.alignment = TextLayout::EAlignment::Left;
            paragraph.format.justification = TextLayout::EJustification::None;
            return CTabStop{"right", page.ToTwips(paragraph.lines.front().rect.right - left), true};
        }
    }
    return std::nullopt;
}

}  // namespace OcrExport
