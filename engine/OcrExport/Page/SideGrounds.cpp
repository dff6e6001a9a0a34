#include "OcrExport/Page/SideGrounds.h"

#include "OcrExport/Page/PageColors.h"
#include "Text/Colors.h"
#include "Text/LineLooks.h"

namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

class CSideGroundFinder {
public:
    explicit CSideGroundFinder(const CPage& ofPage) : page(ofPage), colors(ofPage), paper(FindPaper()) {}

    VObj::CArray<CPageGround> Find() const {
        VObj::CArray<CPageGround> sides;
        CBlockColor last = Kavari::NoColor;
        const int32_t step = std::max(page.resolution / 20, 1);
        for (int32_t x = 0; x < page.size.width; x += step) {
            const CBlockColor own = GetGround({x, 0, std::min(x + step, page.size.width), page.size.height});
            if (own != Kavari::NoColor && last != Kavari::NoColor && IsGround(own, sides.back().color, paper)) {
                sides.back().rect.right = x + step;
            } else if (own != Kavari::NoColor) {
                sides.push_back({{x, 0, x + step, page.size.height}, own});
            }
            last = own;
        }
        std::erase_if(sides, [&](CPageGround& side) {
            return !FitEdges(side) || HoldsPicture(side.rect) || IsBesidePaper(side);
        });
        for (CPageGround& side : sides) {
            side.color = SeeOnWhite(side.color, paper);
        }
        return sides;
    }

private:
    const CPage& page;
    const CPageColors colors;
    const CBlockColor paper;

    /// The lightest that fills some of the page from top to bottom: coloured columns may take more room.
    CBlockColor FindPaper() const {
        constexpr int32_t count = 60;
        CBlockColor lightest = Kavari::BlackColor;
        ForEachSample({0, 0, page.size.width, 1}, count, 1, [&](int32_t x, int32_t) {
            const CBlockColor usual = colors.GetUsual({x, 0, x + 3, page.size.height}, 1, 60);
            lightest = usual.Luminance() > lightest.Luminance() ? usual : lightest;
        });
        return lightest;
    }

    /// What most of a strip shows, and both of its ends.
    CBlockColor GetGround(const CRect& strip) const {
        const int32_t margin = page.resolution / 15;
        const CBlockColor usual = colors.GetUsual(strip, 3, 120);
        const auto isAt = [&](int32_t top) {
            return IsGround(colors.GetUsual({strip.left, top, strip.right, top + margin}, 3, 5), usual, paper);
        };
        return IsOnPaper(usual, paper) && isAt(margin) && isAt(strip.bottom - 2 * margin) ? usual : Kavari::NoColor;
    }

    /// Moves the sides to where the ground ends, or the paper. Shadows end little by little.
    bool FitEdges(CPageGround& side) const {
        const int32_t near = page.resolution / 10;
        const bool isAtLeft = side.rect.left < near;
        const bool isAtRight = side.rect.right > page.size.width - near;
        if ((isAtLeft && isAtRight) || side.rect.right - side.rect.left < near) {
            return false;
        }
        side.rect.left = isAtLeft ? 0 : FindEdge(side.color, side.rect.left + near, -1);
        side.rect.right = isAtRight ? page.size.width : FindEdge(side.color, side.rect.right - near, 1);
        return side.rect.left >= 0 && side.rect.right >= 0;
    }

    /// The usual place where the ground ends beside a place inside it; -1 where it doesn't end sharply.
    int32_t FindEdge(CBlockColor ground, int32_t from, int32_t direction) const {
        constexpr int32_t count = 40;
        const int32_t near = page.resolution / 40;
        VObj::CArray<int32_t> ends;
        for (int32_t row = 0; row < count; ++row) {
            const int32_t y = page.size.height * (2 * row + 1) / (2 * count);
            const auto isInside = [&](int32_t x) {
                return IsGround(colors.GetUsual({x - 1, y - 2, x + 2, y + 3}, 3, 5), ground, paper);
            };
            int32_t x = from;
            while (isInside(x) && std::abs(x - from) < page.resolution / 2) {
                x += direction;
            }
            const CBlockColor outside = colors.Get(x + direction * near, y);
            if (x != from && 2 * GetDistance(outside, ground) > GetDistance(paper, ground)) {
                ends.push_back(x);
            }
        }
        return std::ssize(ends) * 3 > count * 2 ? TextLayout::MedianOf(std::move(ends)) : -1;
    }

    /// Black or grey without any text is what scans have around the paper.
    bool IsBesidePaper(const CPageGround& side) const {
        constexpr int32_t leastTint = 40;
        return TextLayout::GetTint(side.color) < leastTint &&
               (side.rect.left == 0 || side.rect.right == page.size.width) &&
               std::ranges::none_of(page.blocks, [&](const CBlock& block) { return Touches(block.rect, side.rect); });
    }

    /// Whether most of it is one.
    bool HoldsPicture(const CRect& rect) const {
        return std::ranges::any_of(page.blocks, [&](const CBlock& block) {
            return block.content == EContent::Picture && Touches(block.rect, rect) &&
                   (block.rect.bottom - block.rect.top) * 2 > page.size.height;
        });
    }
};

}  // namespace

VObj::CArray<CPageGround> FindSideGrounds(const CPage& page) {
    return page.picture != nullptr ? CSideGroundFinder(page).Find() : VObj::CArray<CPageGround>();
}

}  // namespace OcrExport
