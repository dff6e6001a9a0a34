#include "Recognition/Page/Margins.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// What reaches into the page, and all that stands as close to that as letters and lines do.
CPix FindInkOfPage(PIX* ink, int32_t resolution) {
    const int32_t apart = std::max(resolution / 12, 2) | 1;
    const CPix joined = Checked(pixDilateBrick(nullptr, ink, apart, apart));
    const CPix inside = Checked(pixCopy(nullptr, joined.get()));
    const int32_t across = pixGetWidth(ink) / 8;
    const int32_t down = pixGetHeight(ink) / 12;
    pixSetOrClearBorder(inside.get(), across, across, down, down, PIX_CLR);
    const CPix found = Checked(pixSeedfillBinary(nullptr, inside.get(), joined.get(), 8));
    return Checked(pixAnd(nullptr, found.get(), ink));
}

/// Another tone than that of the paper beside it would be a ground of its own.
void PaintAsAround(PIX* gray, PIX* area) {
    constexpr float scale = 1.0f / 8;
    constexpr int32_t reach = 9;
    const CPix small(pixScaleAreaMap(gray, scale, scale));
    if (small == nullptr) {
        return;  // too small a picture to have any margin
    }
    const CPix ground = CloseGray(small.get(), reach, reach);  // without letters
    const CPix wider = Checked(pixDilateBrick(nullptr, area, 25, 25));
    const CPix unknown = Checked(pixScaleToSize(wider.get(), pixGetWidth(small.get()), pixGetHeight(small.get())));
    pixSetMasked(ground.get(), unknown.get(), 0);
    pixFillMapHoles(ground.get(), pixGetWidth(ground.get()), pixGetHeight(ground.get()), L_FILL_BLACK);
    const CPix paper = Checked(pixScaleToSize(ground.get(), pixGetWidth(gray), pixGetHeight(gray)));
    pixCombineMasked(gray, paper.get(), area);
}

class CMargins {
public:
    explicit CMargins(CStraightPage& straightPage)
        : page(straightPage),
          ink(page.pix.binary.get()),
          resolution(page.resolution),
          edge(resolution / 4),
          own(FindInkOfPage(ink, resolution)),
          frame(FindInked(own.get(), BoundsOf(ink))),
          beside(Checked(pixSubtract(nullptr, ink, own.get()))) {}

    VObj::CArray<VObj::CRect> ClearNextPage() {
        VObj::CArray<VObj::CRect> around = FindAroundPage();
        if (!HasNextPage(around)) {
            return {};
        }
        const CPix area = Checked(pixCreateTemplate(ink));
        std::ranges::for_each(around, [&](const VObj::CRect& shape) { Fill(area.get(), shape, PIX_SET); });
        pixAnd(area.get(), area.get(), beside.get());
        pixSubtract(ink, ink, area.get());
        pixSubtract(beside.get(), beside.get(), area.get());
        const int32_t blurred = resolution / 30 | 1;
        const CPix wider = Checked(pixDilateBrick(nullptr, area.get(), blurred, blurred));
        PaintAsAround(page.pix.gray.get(), wider.get());
        pixSetMasked(page.pix.normalized.get(), wider.get(), 255);
        return around;
    }

    VObj::CArray<VObj::CRect> ClearScraps() {
        if (frame.IsEmpty()) {
            return {};
        }
        const int32_t apart = std::max(resolution / 10, 2) | 1;
        const CPix joined = Checked(pixCloseSafeBrick(nullptr, beside.get(), apart, apart));
        // The edges above and below a sheet go on at its sides.
        pixSetOrClearBorder(joined.get(), 0, 0, resolution / 8, resolution / 8, PIX_CLR);
        VObj::CArray<VObj::CRect> found = FindShapes(joined.get());
        std::erase_if(found, [&](const VObj::CRect& thing) {
            return thing.right + apart >= frame.left && thing.left - apart <= frame.right;
        });
        if (found.empty()) {
            return {};
        }
        MeasureUsual();
        const VObj::CArray<VObj::CRect> all = found;
        const auto others =
            std::ranges::partition(found, [&](const VObj::CRect& thing) { return IsScrap(thing, all); });
        // A wider strip of the next page stays whole: it has words, and what is left of them would be worse.
        constexpr std::ptrdiff_t fewest = 4;
        const auto isCut = [this](const VObj::CRect& thing) { return !IsDust(thing) && BeginsAtEdge(thing); };
        if (std::ranges::count_if(others, isCut) >= fewest) {
            return {};
        }
        found.erase(others.begin(), others.end());
        if (found.empty()) {
            return {};
        }
        const CPix scraps = Checked(pixCreateTemplate(ink));
        std::ranges::for_each(found, [&](const VObj::CRect& scrap) { Fill(scraps.get(), scrap, PIX_SET); });
        pixSubtract(ink, ink, scraps.get());
        const int32_t hole = resolution / 4;  // what is seen of one may be half of its edge
        const CPix around = Checked(pixDilateBrick(nullptr, scraps.get(), 2 * hole + 1, 2 * hole + 1));
        pixSubtract(around.get(), around.get(), Checked(pixDilateBrick(nullptr, ink, apart, apart)).get());
        Fill(around.get(), Widened(frame, apart, resolution), PIX_CLR);
        PaintAsAround(page.pix.gray.get(), around.get());
        pixSetMasked(page.pix.normalized.get(), around.get(), 255);
        return found;
    }

private:
    CStraightPage& page;
    PIX* ink;
    int32_t resolution;
    /// No printer writes that close to the edge of the paper.
    int32_t edge;
    CPix own;
    VObj::CRect frame;
    CPix beside;
    /// How high most letters are; measured only where something stands beside the page.
    int32_t usual = 0;

    void MeasureUsual() { usual = MeasureUsualLetters(FindShapes(own.get()), LeastLetterHeight(resolution)); }

    bool IsDust(const VObj::CRect& shape) const { return std::max(Width(shape), Height(shape)) * 2 < usual; }

    /// Holes are punched above each other, far apart. Bullets and numbers are smaller.
    bool IsHole(const VObj::CRect& thing, const VObj::CArray<VObj::CRect>& all) const {
        const auto isAnother = [&](const VObj::CRect& other) {
            return std::abs(MiddleOf(other).x - MiddleOf(thing).x) * 8 < resolution && Height(other) > 2 * usual &&
                   std::abs(MiddleOf(other).y - MiddleOf(thing).y) * 2 > 3 * resolution;
        };
        return std::max(Width(thing), Height(thing)) * 3 < resolution && Height(thing) > 2 * usual &&
               std::ranges::any_of(all, isAnother);
    }

    /// Whether there is nothing as tall beside it that it may belong to, as the last figure of a number.
    bool IsAlone(const VObj::CRect& thing) const {
        const int32_t height = std::max(Height(thing), usual);
        const VObj::CRect around = Common(Widened(thing, height, usual / 2), BoundsOf(ink));
        return std::ranges::all_of(FindShapes(Cut(ink, around).get()), [&](const VObj::CRect& shape) {
            return IsDust(shape) || Height(shape) == Height(around) ||
                   thing.IncludesRect(Moved(shape, around.left, around.top));
        });
    }

    bool BeginsAtEdge(const VObj::CRect& thing) const {
        const auto isAtEdge = [this](const VObj::CRect& side) {
            return page.placement.IsAtEdge(side, resolution / 12);
        };
        return isAtEdge({thing.left, thing.top, thing.left + 1, thing.bottom}) ||
               isAtEdge({thing.right - 1, thing.top, thing.right, thing.bottom}) || page.placement.ReachesEdge(thing);
    }

    /// Whether a thing stands beside the lines of the page, further from them than their words are apart. Running
    /// titles stand above or below.
    bool IsBesideLines(const VObj::CRect& thing) const {
        const VObj::CRect around = Common(Widened(thing, edge, 0), BoundsOf(ink));
        return thing.top >= frame.top && thing.bottom <= frame.bottom && CountBlack(own.get(), around) == 0;
    }

    /// What a copy from a book may have around its page: the dark beyond the paper, the fold, and a strip of the next
    /// page, which is narrower than any margin.
    VObj::CArray<VObj::CRect> FindAroundPage() const {
        VObj::CArray<VObj::CRect> around = FindShapes(beside.get());
        std::erase_if(around, [this](const VObj::CRect& shape) {
            const bool isLong = std::max(Width(shape), Height(shape)) > resolution;
            return !page.placement.ReachesEdge(shape) &&
                   !(page.placement.IsAtEdge(shape, 2 * edge) && (isLong || IsBesideLines(shape)));
        });
        return around;
    }

    /// Whether there are first or last letters of lines that the edge of the picture cuts, or that stand along a fold
    /// or the dark beyond the paper.
    bool HasNextPage(const VObj::CArray<VObj::CRect>& around) {
        constexpr std::ptrdiff_t fewest = 8;
        if (std::ssize(around) < fewest) {
            return false;
        }
        MeasureUsual();
        const auto isCut = [&](const VObj::CRect& letter) {
            const auto isFold = [&](const VObj::CRect& other) {
                return Height(other) > resolution && other.top < letter.bottom && other.bottom > letter.top;
            };
            return !IsDust(letter) && Height(letter) < 2 * usual && page.placement.IsAtEdge(letter, edge) &&
                   IsBesideLines(letter) && (page.placement.ReachesEdge(letter) || std::ranges::any_of(around, isFold));
        };
        return std::ranges::count_if(around, isCut) >= fewest;
    }

    /// What scans show of the edge of a sheet, or of a fold: many small pieces. Numbers of lines have letters.
    bool IsRaggedLine(const VObj::CRect& thing, const VObj::CArray<VObj::CRect>& shapes) const {
        const auto isWide = [this](const VObj::CRect& shape) { return !IsDust(shape) && 3 * Width(shape) > usual; };
        return Width(thing) * 8 < resolution + Height(thing) / 4 && Height(thing) * 2 > resolution &&
               Height(thing) * 12 < std::ssize(shapes) * resolution &&
               std::ranges::count_if(shapes, isWide) * 4 < std::ssize(shapes);
    }

    /// A short level line that tells where a letter is to be folded or punched. Dashes are closer to their text.
    bool IsFoldMark(const VObj::CRect& thing) const {
        const VObj::CRect around = Widened(thing, resolution / 4, resolution / 12);
        return Width(thing) * 25 > resolution && Width(thing) * 2 < resolution && Height(thing) * 40 < resolution &&
               Width(thing) > 4 * Height(thing) && page.placement.IsAtEdge(thing, resolution / 2) &&
               CountBlack(ink, around) == CountBlack(ink, thing);
    }

    /// Whether a thing apart from the page, near the edge of the picture, can't be a word, a number or a picture.
    bool IsScrap(const VObj::CRect& thing, const VObj::CArray<VObj::CRect>& all) const {
        return page.placement.IsAtEdge(thing, resolution * 3 / 4) &&
               (IsFoldMark(thing) || IsRaggedLine(thing, FindShapes(Cut(beside.get(), thing).get())) ||
                (IsHole(thing, all) && !BeginsAtEdge(thing) && IsAlone(thing)));
    }
};

}  // namespace

VObj::CArray<VObj::CRect> ClearMargins(CStraightPage& page) {
    CMargins margins(page);
    VObj::CArray<VObj::CRect> cleared = margins.ClearNextPage();
    std::ranges::copy(margins.ClearScraps(), std::back_inserter(cleared));
    return cleared;
}

}  // namespace Recognition
