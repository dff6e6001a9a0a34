#include "OcrExport/Page/Stripes.h"

#include "OcrExport/Page/PageColors.h"

namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

/// Looks at the page in steps, and puts together what has one colour.
class CStripeFinder {
public:
    explicit CStripeFinder(const CPage& ofPage)
        : page(ofPage),
          step(std::max(page.resolution / 50, 1)),
          width(page.size.width / step),
          height(page.size.height / step),
          colors(page),
          paper(colors.GetUsual({0, 0, page.size.width, page.size.height}, 60, 80)),
          places(static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) {
        for (const CBlock& block : page.blocks) {
            if (block.content != EContent::Separator) {  // which a thick one may be taken for
                Take(block.rect);
            }
            if (!block.frame.IsEmpty()) {
                Take(block.frame);
            }
        }
        std::ranges::for_each(page.grounds, [this](const CPageGround& ground) { Take(ground.rect); });
        const bool isFromFile = std::ranges::any_of(page.blocks, &CBlock::hasFileFonts);
        const int32_t leastContrast = isFromFile ? 8 : 40;  // scans have shadows
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                if (At(x, y) != EPlace::Taken && GetDistance(GetColor(x, y), paper) > leastContrast) {
                    At(x, y) = EPlace::Colored;
                }
            }
        }
    }

    VObj::CArray<CPageGround> Find() {
        constexpr std::size_t most = 12;  // more are no design, but what is left of something else
        VObj::CArray<CPageGround> stripes;
        for (int32_t y = 0; y < height; ++y) {
            for (int32_t x = 0; x < width; ++x) {
                if (At(x, y) == EPlace::Colored) {
                    const CPart part = TakePart(x, y);
                    if (IsStripe(part)) {
                        stripes.push_back({FitEdges(part), SeeOnWhite(part.color, paper)});
                    }
                }
            }
        }
        return stripes.size() > most ? VObj::CArray<CPageGround>() : stripes;
    }

private:
    static constexpr int32_t Soft = 1;  // steps at the edge of the paper that scans leave pale
    enum class EPlace : uint8_t { Paper, Colored, Done, Taken };
    /// In steps.
    struct CPart {
        CRect rect;
        int32_t count = 0;
        CBlockColor color;
    };

    const CPage& page;
    const int32_t step;
    const int32_t width;
    const int32_t height;
    const CPageColors colors;
    const CBlockColor paper;
    VObj::CArray<EPlace> places;

    EPlace& At(int32_t x, int32_t y) {
        return places[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x)];
    }
    CBlockColor GetColor(int32_t x, int32_t y) const { return colors.Get(x * step + step / 2, y * step + step / 2); }
    bool IsOfColor(CBlockColor seen, CBlockColor color) const {
        return 4 * GetDistance(seen, color) < GetDistance(color, paper);
    }

    void Take(const CRect& rect) {
        for (int32_t y = std::max(rect.top / step, 0); y < std::min(rect.bottom / step + 1, height); ++y) {
            for (int32_t x = std::max(rect.left / step, 0); x < std::min(rect.right / step + 1, width); ++x) {
                At(x, y) = EPlace::Taken;
            }
        }
    }

    CPart TakePart(int32_t firstX, int32_t firstY) {
        if (firstX + 1 < width && firstY + 1 < height && At(firstX + 1, firstY + 1) == EPlace::Colored) {
            ++firstX;  // the first place may lie on a soft edge
            ++firstY;
        }
        CPart part{{firstX, firstY, firstX + 1, firstY + 1}, 0, GetColor(firstX, firstY)};
        VObj::CArray<VObj::CPoint> open{{firstX, firstY}};
        At(firstX, firstY) = EPlace::Done;
        while (!open.empty()) {
            const VObj::CPoint at = open.back();
            open.pop_back();
            ++part.count;
            Unite(part.rect, {at.x, at.y, at.x + 1, at.y + 1});
            for (const auto& [x, y] : {VObj::CPoint{at.x - 1, at.y}, VObj::CPoint{at.x + 1, at.y},
                                       VObj::CPoint{at.x, at.y - 1}, VObj::CPoint{at.x, at.y + 1}}) {
                if (x >= 0 && y >= 0 && x < width && y < height && At(x, y) == EPlace::Colored &&
                    IsOfColor(GetColor(x, y), part.color)) {
                    At(x, y) = EPlace::Done;
                    open.push_back({x, y});
                }
            }
        }
        return part;
    }

    /// Grey at the edge of the paper is the shadow of a scan.
    bool IsStripe(const CPart& part) {
        constexpr int32_t thinnest = 3;
        constexpr int32_t leastArea = 40;
        constexpr int32_t leastTint = 40;
        constexpr int32_t leastLength = 50;  // shorter ones may be signs before a heading
        const auto& [left, top, right, bottom] = part.rect;
        const bool isAtEdge = left <= Soft || top <= Soft || right >= width - Soft || bottom >= height - Soft;
        const int32_t area = (right - left) * (bottom - top);
        return std::min(right - left, bottom - top) >= thinnest && area >= leastArea && part.count * 20 >= area * 19 &&
               (isAtEdge ? TextLayout::GetTint(part.color) >= leastTint
                         : std::max(right - left, bottom - top) >= leastLength) &&
               3 * area < width * height && IsBare(part.rect) && EndsSharply(part) &&
               IsBesideTexts({left * step, top * step, right * step, bottom * step});
    }

    bool IsBare(const CRect& rect) {
        for (int32_t y = rect.top; y < rect.bottom; ++y) {
            for (int32_t x = rect.left; x < rect.right; ++x) {
                if (At(x, y) == EPlace::Taken) {
                    return false;
                }
            }
        }
        return true;
    }

    /// What stands level with a bar may be a running title.
    bool IsBesideTexts(const CRect& stripe) const {
        CRect texts;
        CRect others;
        for (const CBlock& block : page.blocks) {
            if (block.content == EContent::Separator) {
                continue;
            }
            const bool isLevel = block.rect.top < stripe.bottom && block.rect.bottom > stripe.top;
            Unite(texts, block.rect);
            Unite(others, isLevel || block.isRunningTitle ? CRect() : block.rect);
        }
        return texts.IsEmpty() || stripe.right <= texts.left || stripe.left >= texts.right || others.IsEmpty() ||
               stripe.bottom <= others.top || stripe.top >= others.bottom;
    }

    /// Whether other colours lie all around, and nothing that stands on the page touches it.
    bool EndsSharply(const CPart& part) {
        int32_t sharp = 0;
        int32_t all = 0;
        constexpr int32_t near = 2;  // beyond a soft edge
        const CRect around{part.rect.left - near, part.rect.top - near, part.rect.right + near - 1,
                           part.rect.bottom + near - 1};
        const auto look = [&](int32_t x, int32_t y) {
            if (x >= 0 && y >= 0 && x < width && y < height) {
                ++all;
                sharp += At(x, y) != EPlace::Taken &&
                                 2 * GetDistance(GetColor(x, y), part.color) > GetDistance(part.color, paper)
                             ? 1
                             : 0;
            }
        };
        for (int32_t x = around.left; x <= around.right; ++x) {
            look(x, around.top);
            look(x, around.bottom);
        }
        for (int32_t y = around.top; y <= around.bottom; ++y) {
            look(around.left, y);
            look(around.right, y);
        }
        return sharp * 20 >= all * 19;
    }

    /// In pixels, to where the colour ends or the paper.
    CRect FitEdges(const CPart& part) const {
        const auto& [left, top, right, bottom] = part.rect;
        const int32_t x = (left + right) * step / 2;
        const int32_t y = (top + bottom) * step / 2;
        const auto findEnd = [&](int32_t atX, int32_t atY, int32_t across, int32_t down) {
            atX -= 2 * across * step;
            atY -= 2 * down * step;
            for (int32_t i = 0; i < 4 * step && IsOfColor(colors.Get(atX, atY), part.color); ++i) {
                atX += across;
                atY += down;
            }
            return across != 0 ? atX : atY;
        };
        return {left <= Soft ? 0 : findEnd(left * step, y, -1, 0) + 1,
                top <= Soft ? 0 : findEnd(x, top * step, 0, -1) + 1,
                right >= width - Soft ? page.size.width : findEnd(right * step, y, 1, 0),
                bottom >= height - Soft ? page.size.height : findEnd(x, bottom * step, 0, 1)};
    }
};

}  // namespace

VObj::CArray<CPageGround> FindStripes(const CPage& page) {
    return page.picture != nullptr ? CStripeFinder(page).Find() : VObj::CArray<CPageGround>();
}

}  // namespace OcrExport
