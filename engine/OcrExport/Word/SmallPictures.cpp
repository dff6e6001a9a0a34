#include "OcrExport/Word/SmallPictures.h"

#include <TextLayout/Letters.h>

namespace OcrExport {

struct CPlaceOfPicture {
    VObj::CRect rect;
    int32_t depth = 0;
};

/// How far a picture reaches below its line, as letters do; those that stand otherwise, or alone, stand on it.
static int32_t FindDepth(const CLine& line, std::size_t character) {
    const auto own =
        std::ranges::find_if(line.words, [=](const CWord& word) { return word.end > static_cast<int32_t>(character); });
    const VObj::CRect& rect = line.chars[character].rect;
    const int32_t depth = own != line.words.end() && line.words.size() > 1 ? rect.bottom - own->baseline : 0;
    return depth * 5 < 3 * (rect.bottom - rect.top) ? std::max(depth, 0) : 0;
}

/// In the order of the text.
static VObj::CArray<CPlaceOfPicture> FindPlaces(const CParagraph& paragraph) {
    VObj::CArray<CPlaceOfPicture> places;
    for (const CLine& line : paragraph.lines) {
        for (std::size_t i = 0; i < line.text.size(); ++i) {
            if (line.text[i] == TextLayout::SmallPicture) {
                places.push_back({line.chars[i].rect, FindDepth(line, i)});
            }
        }
    }
    return places;
}

static std::shared_ptr<const CSmallPicture> Pack(const CPage& page, const CPlaceOfPicture& place,
                                                 const Export::CPictureParams& params) {
    const auto& [left, top, right, bottom] = page.pictureRect;
    const VObj::CRect& rect = place.rect;
    return std::make_shared<const CSmallPicture>(
        PackPicture(page, {rect.left - left, rect.top - top, rect.right - left, rect.bottom - top}, params),
        VObj::CSize{page.ToTwips(rect.right - rect.left), page.ToTwips(rect.bottom - rect.top)},
        page.ToTwips(place.depth));
}

/// Notes lose theirs: no format has pictures there.
static void TakeSmallPictures(const CPage& page, const Export::CPictureParams& params, CParagraph& paragraph) {
    const VObj::CArray<CPlaceOfPicture> places = FindPlaces(paragraph);
    if (places.empty()) {
        return;
    }
    const bool canHaveThem = page.picture != nullptr && paragraph.role != TextLayout::EStyleRole::Footnote;
    VObj::CArray<CRun> runs;
    auto place = places.begin();
    for (const CRun& run : paragraph.runs) {
        for (std::size_t begin = 0, end = 0; begin < run.text.size(); begin = end) {
            end = std::min(run.text.find(TextLayout::SmallPicture, begin), run.text.size());
            const bool isPicture = end == begin;
            end += isPicture ? 1 : 0;
            if (!isPicture || (canHaveThem && place != places.end())) {
                CRun& part = runs.emplace_back(run);
                part.text = run.text.substr(begin, end - begin);
                part.picture = isPicture ? Pack(page, *place++, params) : nullptr;
            }
        }
    }
    paragraph.runs = std::move(runs);
}

bool HasSmallPictures(const CPage& page) {
    bool hasAny = false;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        hasAny = hasAny || line.text.find(TextLayout::SmallPicture) != line.text.npos;
    });
    return hasAny;
}

void TakeSmallPictures(CPage& page, const Export::CPictureParams& params) {
    const auto take = [&](CBlock& block) {
        std::ranges::for_each(block.paragraphs,
                              [&](CParagraph& paragraph) { TakeSmallPictures(page, params, paragraph); });
    };
    VObj::CArray<CBlock> blocks = std::move(page.blocks);  // their own lines would be taken out of them
    page.blocks.clear();
    for (CBlock& block : blocks) {
        take(block);
        std::ranges::for_each(block.cells, [&](CTableCell& cell) { take(cell.content); });
    }
    page.blocks = std::move(blocks);
}

}  // namespace OcrExport
