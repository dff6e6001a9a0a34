#include "OcrExport/Page/PageGround.h"

#include "OcrExport/Page/PageColors.h"
#include "Text/Colors.h"

namespace OcrExport {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

namespace {

/// What is seen at many places beside pictures.
class CSeenPaper {
public:
    explicit CSeenPaper(const CPage& ofPage) : page(ofPage), colors(ofPage) {}

    void Look(const CRect& part, int32_t columns, int32_t rows) {
        ForEachSample(part, columns, rows, [&](int32_t x, int32_t y) {
            const auto isThere = [&](const CBlock& block) {
                return block.content == EContent::Picture && Touches(block.rect, {x, y, x + 1, y + 1});
            };
            if (std::ranges::none_of(page.blocks, isThere)) {
                seen.push_back(colors.Get(x, y));
                counts.Add(seen.back());
            }
        });
    }
    CBlockColor GetMost() const { return counts.GetMost(); }
    bool IsMostly(CBlockColor color, int32_t percent, int32_t tolerated) const {
        const auto count =
            std::ranges::count_if(seen, [&](CBlockColor each) { return GetDistance(each, color) <= tolerated; });
        return !seen.empty() && count * 100 >= std::ssize(seen) * percent;
    }

private:
    const CPage& page;
    const CPageColors colors;
    VObj::CArray<CBlockColor> seen;
    TextLayout::CColorCounts counts;
};

/// Whether it is what a photographed sheet lies on: nearly all of the place with the texts is of another colour.
bool IsDesk(CBlockColor ground, const CPage& page, int32_t tolerated) {
    CRect texts;
    ForEachText(page.blocks, [&](const CBlock& text) { Unite(texts, text.rect); });
    CSeenPaper sheet(page);
    sheet.Look(texts, 60, 80);
    return !texts.IsEmpty() && !sheet.IsMostly(ground, 15, tolerated);
}

bool IsFromFile(const CPage& page) {
    bool isFromFile = false;
    ForEachText(page.blocks, [&](const CBlock& text) { isFromFile = isFromFile || text.hasFileFonts; });
    return isFromFile;
}

}  // namespace

CBlockColor FindPageGround(const CPage& page) {
    if (page.picture == nullptr) {
        return Kavari::NoColor;
    }
    CSeenPaper edges(page);
    const int32_t near = page.resolution / 12;
    const auto& [width, height] = page.size;
    edges.Look({0, near, width, near + 1}, 60, 1);
    edges.Look({0, height - near, width, height - near + 1}, 60, 1);
    edges.Look({near, 0, near + 1, height}, 1, 80);
    edges.Look({width - near, 0, width - near + 1, height}, 1, 80);
    const CBlockColor ground = edges.GetMost();
    // Scanned paper is never white, and may be yellow. Only what no paper has is printed there.
    constexpr int32_t strongTint = 64;
    constexpr int32_t grain = 24;
    const bool isStrong = TextLayout::GetTint(ground) >= strongTint || !ground.IsLight();
    const int32_t tolerated = isStrong ? grain : 1;
    if ((!isStrong && !IsFromFile(page)) || GetDistance(ground, Kavari::WhiteColor) <= 2 * tolerated ||
        !edges.IsMostly(ground, 90, tolerated)) {
        return Kavari::NoColor;
    }
    CSeenPaper all(page);
    all.Look({0, 0, width, height}, 60, 80);
    return all.IsMostly(ground, 50, tolerated) && !IsDesk(ground, page, tolerated) ? ground : Kavari::NoColor;
}

}  // namespace OcrExport
