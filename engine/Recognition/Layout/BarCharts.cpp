#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Layout/Pictures.h"

#include <algorithm>
#include <set>

/// What the layout finder does with charts whose bars came back as pictures.
namespace Recognition {

static bool IsMostlyOfDigits(VObj::CUnicodeStringView text) {
    const auto isDigit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
    const auto isSign = [](char16_t unit) { return unit > u' '; };
    return std::ranges::count_if(text, isDigit) * 2 >= std::max<std::ptrdiff_t>(std::ranges::count_if(text, isSign), 1);
}

/// The bars of a chart come back as so many pictures, which begin on one line and are as long as their values. With
/// the lines and numbers around them they are one.
void CLayoutFinder::JoinBars() {
    constexpr std::size_t fewest = 3;
    VObj::CArray<VObj::CRect> pictures;
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        if (block->GetKind() == DocumentProcessing::EBlockKind::RasterPicture) {
            pictures.push_back(straight.placement.FromPicture(block->region->GetBoundingRect()));
        }
    }
    for (const VObj::CRect& first : pictures) {
        VObj::CArray<VObj::CRect> bars = pictures;
        std::erase_if(bars, [&](const VObj::CRect& bar) { return !AreBarsAlike(bar, first, straight.resolution); });
        const auto [smallest, largest] = std::ranges::minmax(bars, {}, Area);
        if (bars.size() < fewest || Area(largest) * 20 < Area(smallest) * 21) {
            continue;
        }
        AddChart(FrameOf(bars));
        return JoinBars();  // of the next chart
    }
}

/// Takes the place of its bars, lines and numbers.
void CLayoutFinder::AddChart(VObj::CRect chart) {
    using DocumentProcessing::EBlockKind;
    const int32_t close = straight.resolution / 5;
    const int32_t farthest = straight.resolution * 3 / 4;
    const VObj::CRect room = Widened(chart, farthest, farthest);
    const auto placeOf = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return straight.placement.FromPicture(block->region->GetBoundingRect());
    };
    std::set<VObj::CGuid> others;  // were read
    const auto isPart = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        const VObj::CRect place = placeOf(block);
        if (CoversMost(chart, place)) {
            return true;
        }
        if (!room.IncludesRect(place) || Common(Widened(chart, close, close), place).IsEmpty() ||
            others.contains(block->id)) {
            return false;
        }
        const bool isLabel = block->GetKind() == EBlockKind::Text &&
                             (Height(place) > 2 * Width(place) || IsMostlyOfDigits(reader.Read({place}).text));
        if (!isLabel) {
            others.insert(block->id);
        }
        return isLabel || block->GetKind() == EBlockKind::Separator;
    };
    auto next = blocks.end();
    for (auto part = std::ranges::find_if(blocks, isPart); part != blocks.end();
         part = std::ranges::find_if(blocks, isPart)) {
        chart = Joined(chart, placeOf(*part));
        next = blocks.erase(part);
    }
    blocks.insert(next, maker.MakePicture(chart));
}

}  // namespace Recognition
