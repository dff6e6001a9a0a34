#include "OcrExport/Page/Tabs.h"

#include "OcrExport/Page/Directions.h"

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

VObj::CArray<CTabStop> AddTabs(const CPage& page, CParagraph& paragraph, int32_t left) {
    const CLine& line = paragraph.lines.front();
    const bool isPlain = paragraph.lines.size() == 1 && !paragraph.format.listLevel && !IsRightToLeft(paragraph) &&
                         VObj::JoinStrings(paragraph.runs, u"", [](const CRun& run) { return run.text; }) == line.text;
    VObj::CArray<CTabStop> tabs;
    for (std::size_t i = 1; isPlain && i < line.words.size(); ++i) {
        const CWord& last = line.words[i - 1];
        const int32_t begin = line.words[i].rect.left;
        constexpr int32_t farApart = 3;  // in letters as wide as they are high
        if (page.ToTwips(begin - last.rect.right) > farApart * line.size) {
            PutTab(paragraph.runs, last.end);
            tabs.push_back({"left", page.ToTwips(begin - left)});
        }
    }
    if (!tabs.empty()) {
        tabs.back() = {"right", page.ToTwips(line.rect.right - left)};  // in any font it ends there
        paragraph.format.alignment = TextLayout::EAlignment::Left;
        paragraph.format.justification = TextLayout::EJustification::None;
    }
    return tabs;
}

}  // namespace OcrExport
