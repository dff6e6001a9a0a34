/*
 * Finds fractions by their shape: a leaning stroke with one small figure at its upper left and one
 * at its lower right, beside other text. The page is made black and white at three levels, and at
 * each one the shapes, sorted by their left edges, are tried as strokes. Tests of geometry come
 * first, and the caller's reader is asked about a figure only once they hold. Results of all
 * levels gather in one list, which also keeps a later level from adding the same fraction again.
 */
#include "Recognition/Texts/Fractions.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

using CShapes = VObj::CArray<VObj::CRect>;

/// Whether a shape is a thin stroke that leans to the right.
bool IsStroke(const VObj::CRect& shape, PIX* ink) {
    // At a height of 40, widths from 8 to 36 pass: narrower shapes are too upright, wider ones too
    // flat.
    const int32_t width = Width(shape);
    const int32_t height = Height(shape);
    if (width * 5 < height || width * 10 > height * 9) {
        return false;
    }
    const CPix own = CutShape(ink, shape);
    // Ink in the top quarter has to begin in the right half, and ink in the bottom quarter has to
    // end in the left half, so a stroke that leans to the left fails.
    const VObj::CRect top = FindInked(own.get(), {0, 0, width, height / 4});
    const VObj::CRect bottom = FindInked(own.get(), {0, height - height / 4, width, height});
    return top.left * 2 >= width && bottom.right * 2 <= width + 1;
}

/// The only small figure above the stroke, at its left, or below it, at its right; none where there are several, as in
/// "11/16".
const VObj::CRect* FindFigure(const VObj::CRect& stroke, bool isAbove, const CShapes& shapes) {
    const int32_t height = Height(stroke);
    const int32_t close = height / 5;
    const VObj::CRect* only = nullptr;
    // The search needs the shapes sorted by their left edges. The result points into them, so they
    // must not change while it is used.
    for (auto shape = std::ranges::lower_bound(shapes, stroke.left - height, {}, &VObj::CRect::left);
         shape != shapes.end() && shape->left < stroke.right + height; ++shape) {
        // With a stroke 40 high, figures from 15 to 29 high count, which also rules out the stroke
        // itself.
        const bool isSmall = Height(*shape) * 20 > height * 7 && Height(*shape) * 4 < height * 3;
        const bool isThere = isAbove ? std::abs(shape->top - stroke.top) <= close && shape->left < stroke.left
                                     : std::abs(shape->bottom - stroke.bottom) <= close && shape->right > stroke.right;
        const int32_t room = isAbove ? stroke.left - shape->right : shape->left - stroke.right;
        if (isSmall && isThere && room < height / 2) {
            // A neighbour that is too far away to belong here still spoils the match, as it hints
            // at a longer number. With a stroke 40 high, a gap of 12 gives nothing, while a shape
            // 25 away is ignored.
            if (only != nullptr || room > close || Width(*shape) > Height(*shape)) {
                return nullptr;
            }
            only = &*shape;
        }
    }
    return only;
}

// "3" above and "4" below arrive as "34" and give "¾". Any other text gives an empty one, for
// which AddFractions adds nothing.
VObj::CUnicodeString GetFraction(const VObj::CUnicodeString& figures) {
    constexpr std::pair<VObj::CUnicodeStringView, VObj::CUnicodeStringView> fractions[] = {
        {u"12", u"\u00BD"}, {u"14", u"\u00BC"}, {u"34", u"\u00BE"}, {u"13", u"\u2153"}, {u"23", u"\u2154"},
        {u"18", u"\u215B"}, {u"38", u"\u215C"}, {u"58", u"\u215D"}, {u"78", u"\u215E"}};
    const auto* const found = std::ranges::find(fractions, figures, [](const auto& each) { return each.first; });
    return VObj::CUnicodeString(found != std::end(fractions) ? found->second : VObj::CUnicodeStringView());
}

/// Whether there is a text in the line, which the fraction can come back into, and whether only behind it.
VObj::COptional<bool> BeginsLine(const VObj::CRect& fraction, const CShapes& shapes) {
    const int32_t height = Height(fraction);
    bool isBefore = false;
    bool isBehind = false;
    for (const VObj::CRect& shape : shapes) {
        const int32_t middle = MiddleOf(shape).y;
        if (Height(shape) * 3 > height && middle > fraction.top && middle < fraction.bottom) {
            // Text before may stand at any distance and overlap by an eighth of the height; text
            // behind has to begin within twice the height.
            isBefore |= shape.right <= fraction.left + height / 8;
            isBehind |= shape.left >= fraction.right && shape.left - fraction.right < 2 * height;
        }
    }
    return isBefore || isBehind ? VObj::COptional<bool>(!isBefore) : std::nullopt;
}

/// A fraction without its stroke, which reaches into the frames of its figures.
CPix TakeFigures(const VObj::CRect& fraction, const VObj::CRect& stroke, PIX* page, PIX* ink) {
    CPix figures = Cut(page, fraction);
    const CPix own = CutShape(ink, stroke);
    // Only the stroke's own pixels turn white, so the ink of a figure stays even where their
    // frames overlap.
    pixPaintThroughMask(figures.get(), own.get(), stroke.left - fraction.left, stroke.top - fraction.top, 255);
    return figures;
}

VObj::CUnicodeString ReadFigure(const VObj::CRect& figure, PIX* figures, const CReadMark& read) {
    constexpr int32_t pale = 192;
    // A figure 5 wide and 15 high is taken for a "1" without asking the reader.
    const bool isOne = Width(figure) * 3 <= Height(figure);
    const CPix ink = Checked(pixConvertTo1(figures, pale));
    return isOne ? VObj::CUnicodeString(u"1") : read(DrawAlone(figure, 0, figures, ink.get()).get());
}

/// At one level of ink.
void AddFractions(PIX* page, PIX* ink, int32_t resolution, const CReadMark& read,
                  VObj::CArray<CShiftedMark>& fractions) {
    const int32_t least = resolution / 20;
    CShapes shapes = FindShapes(ink);
    // At a resolution of 300, shapes less than 5 high are dropped as specks, and strokes must be
    // 15 to 150 high.
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Height(shape) * 3 < least; });
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    for (const VObj::CRect& stroke : shapes) {
        const auto isKnown = [&](const CShiftedMark& other) { return CoversMost(other.rect, stroke); };
        if (Height(stroke) < least || Height(stroke) > resolution / 2 || !IsStroke(stroke, ink) ||
            std::ranges::any_of(fractions, isKnown)) {
            continue;
        }
        const VObj::CRect* const above = FindFigure(stroke, true, shapes);
        const VObj::CRect* const below = above != nullptr ? FindFigure(stroke, false, shapes) : nullptr;
        if (below == nullptr) {
            continue;
        }
        const VObj::CRect all = Joined(Joined(*above, *below), stroke);
        const VObj::COptional<bool> beginsLine = BeginsLine(all, shapes);
        if (!beginsLine) {
            continue;
        }
        const CPix figures = TakeFigures(all, stroke, page, ink);
        const auto readFigure = [&](const VObj::CRect& figure) {
            // The figures' frames are those of the page, but the cut picture begins at the corner
            // of the whole fraction.
            return ReadFigure(Moved(figure, -all.left, -all.top), figures.get(), read);
        };
        VObj::CUnicodeString text = GetFraction(readFigure(*above) + readFigure(*below));
        if (!text.empty()) {
            fractions.push_back({all, std::move(text), *beginsLine, true});
        }
    }
}

}  // namespace

VObj::CArray<CShiftedMark> FindFractions(PIX* page, int32_t resolution, const CReadMark& read) {
    VObj::CArray<CShiftedMark> fractions;
    // The first level that yields a fraction wins, while a stroke that failed is tried again at
    // the next.
    for (const int32_t level : {128, 192, 96}) {  // thin figures may have fallen into pieces, or touch the stroke
        AddFractions(page, Checked(pixConvertTo1(page, level)).get(), resolution, read, fractions);
    }
    return fractions;
}

}  // namespace Recognition
