/*
 * Finds letters that stand lower than the text around them, as an index behind a letter does, and
 * letters in a gap of a line. The constructor sorts the shapes by their left edges, and FindIn
 * relies on that order. The three public searches first ask FindLineBeside for the baseline and
 * letter height of the text beside a place, then measure in shares of that height; without such a
 * line they find nothing. Heights on the page grow downwards, so a larger bottom is a lower one.
 */
#include "Recognition/Texts/Symbols.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

/// In pixels; what is smaller is dirt.
static constexpr int32_t SmallestLetter = 8;

// The argument is moved from by the time the letters are measured, so this reads the member, which
// has to be declared before usual.
CSymbolFinder::CSymbolFinder(VObj::CArray<VObj::CRect> textShapes)
    : shapes(std::move(textShapes)), usual(MeasureUsualLetters(shapes, SmallestLetter)) {
    std::erase_if(shapes, [this](const VObj::CRect& shape) { return Area(shape) < 4 || Width(shape) > 8 * usual; });
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
}

/// All that meets a place.
CSymbolFinder::CShapes CSymbolFinder::FindIn(const VObj::CRect& place) const {
    CShapes found;
    // The constructor has dropped whatever is wider than 8 * usual, so a shape that begins further
    // left can't reach the place. Results stay sorted from left to right.
    for (auto shape = std::ranges::lower_bound(shapes, place.left - 8 * usual, {}, &VObj::CRect::left);
         shape != shapes.end() && shape->left < place.right; ++shape) {
        if (!Common(*shape, place).IsEmpty()) {
            found.push_back(*shape);
        }
    }
    return found;
}

/// Told by the letters at both sides of a word; nothing where these are few, or stand at several heights.
VObj::COptional<CSymbolFinder::CLineBeside> CSymbolFinder::FindLineBeside(const VObj::CRect& word) const {
    constexpr std::size_t fewest = 6;
    CShapes beside = FindIn(Widened(word, 12 * usual, 0));
    std::erase_if(beside, [&](const VObj::CRect& shape) {
        const bool isInWord = shape.left < word.right && shape.right > word.left;
        return isInWord || Height(shape) * 10 < 6 * usual || Height(shape) > 2 * usual ||
               MiddleOf(shape).y < word.top || MiddleOf(shape).y > word.bottom;
    });
    if (beside.size() < fewest) {
        return std::nullopt;
    }
    std::ranges::sort(beside, {}, &VObj::CRect::bottom);
    // Slightly above the median, the fifth highest of 10 bottoms, so that letters reaching below
    // the line hardly pull it down.
    const int32_t baseline = beside[beside.size() * 2 / 5].bottom;
    const std::size_t all = beside.size();
    std::erase_if(beside, [&](const VObj::CRect& shape) { return std::abs(shape.bottom - baseline) * 6 > usual; });
    if (beside.size() * 2 < all) {
        return std::nullopt;
    }
    std::ranges::sort(beside, {}, Height);
    // The lower third favours small letters over capitals. The height is at least 0.6 * usual,
    // hence never 0, and Find can divide by it.
    return CLineBeside{baseline, Height(beside[beside.size() / 3])};
}

VObj::COptional<CSymbolFinder::CSymbol> CSymbolFinder::Find(const VObj::CRect& word) const {
    const VObj::COptional<CLineBeside> line = usual > 0 ? FindLineBeside(word) : std::nullopt;
    if (!line) {
        return std::nullopt;
    }
    const auto& [baseline, height] = *line;
    const VObj::CRect place{word.left, baseline - 2 * height, word.right + height / 4, baseline + height};
    CShapes own = FindIn(place);
    // Commas are smaller, and letters that reach below the line are larger, and begin higher.
    const auto isLowered = [&](const VObj::CRect& shape) {
        const int32_t above = (baseline - shape.top) * 100 / height;
        const int32_t below = (shape.bottom - baseline) * 100 / height;
        const bool isLetter = Height(shape) * 10 > 7 * height && Height(shape) * 10 < 12 * std::min(height, usual);
        // With a height and usual size of 20 and a baseline at 100, a shape from 90 to 106 is 50
        // percent above and 30 below, and counts as lowered. Standing on the line, from 80 to 100,
        // it would not.
        return isLetter && above > 5 && above < 75 && (below > 55 || (above > 42 && below > 27));
    };
    // Without its dot, an "i" is hardly larger than a comma, but begins higher.
    const auto isDotted = [&](const VObj::CRect& shape) {
        const int32_t above = (baseline - shape.top) * 100 / height;
        const int32_t below = (shape.bottom - baseline) * 100 / height;
        const auto isDot = [&](const VObj::CRect& dot) {
            return dot.bottom <= shape.top && Height(dot) * 2 < Height(shape) &&
                   (baseline - dot.top) * 10 < 9 * height && (shape.top - dot.bottom) * 3 < height &&
                   std::abs(MiddleOf(dot).x - MiddleOf(shape).x) * 3 < height;
        };
        return above > 35 && above < 75 && below > 15 && below < 70 && std::ranges::any_of(own, isDot);
    };
    const auto isBefore = [&](const VObj::CRect& letter, const VObj::CRect& lowered) {
        // The gap to the lowered letter, or the overlap with it, has to stay under 0.6 of the
        // height.
        return letter.left < lowered.left && std::abs(lowered.left - letter.right) * 5 < 3 * height &&
               Height(letter) * 10 > 8 * height && letter.top < baseline - height * 3 / 4 &&
               letter.bottom - baseline < height / 2;
    };
    // Takes the leftmost one, as the shapes are still sorted here.
    const auto found = std::ranges::find_if(own, [&](const VObj::CRect& lowered) {
        return (isLowered(lowered) || isDotted(lowered)) &&
               std::ranges::any_of(own, [&](const VObj::CRect& letter) { return isBefore(letter, lowered); });
    });
    if (found == own.end()) {
        return std::nullopt;
    }
    // Has to come before the partition, which moves the shapes that found points into.
    CSymbol symbol{{}, *found};
    // Splits off what has its middle above the place or begins below the baseline, as neighbouring
    // lines do. The lowered letter begins above the baseline, so the first group is never empty.
    const auto others = std::ranges::partition(own, [&, line = baseline](const VObj::CRect& shape) {
        return MiddleOf(shape).y > place.top && shape.top <= line;
    });
    symbol.rect = Widened(FrameOf(std::span(own.begin(), others.begin())), height / 8, 0);
    symbol.rect.top = std::max(symbol.rect.top, place.top);
    symbol.rect.bottom = std::min(symbol.rect.bottom, place.bottom);
    for (const VObj::CRect& other : others) {
        // Ends the frame where the line below begins, even if the letters of the symbol reach
        // further down.
        if (other.top > baseline) {
            symbol.rect.bottom = std::min(symbol.rect.bottom, other.top);
        }
    }
    return symbol;
}

VObj::COptional<VObj::CRect> CSymbolFinder::FindLowLetter(const VObj::CRect& word) const {
    const VObj::COptional<CLineBeside> line = usual > 0 ? FindLineBeside(word) : std::nullopt;
    if (!line) {
        return std::nullopt;
    }
    const auto& [baseline, height] = *line;
    CShapes letters = FindIn(word);
    // Leaves only shapes at least half a letter high that cross the middle of the small letters,
    // so dots and neighbouring lines don't count against the single letter wanted.
    std::erase_if(letters, [&, base = baseline, half = height / 2](const VObj::CRect& shape) {
        return Height(shape) < half || shape.top > base - half || shape.bottom < base - half;
    });
    // With a height of 20, its bottom has to be 6 to 19 below the baseline.
    const bool isLow = letters.size() == 1 && (letters.front().bottom - baseline) * 4 > height &&
                       letters.front().bottom - baseline < height && Width(letters.front()) < 2 * height;
    return isLow ? VObj::COptional(letters.front()) : std::nullopt;
}

VObj::COptional<VObj::CRect> CSymbolFinder::FindBetween(const VObj::CRect& gap) const {
    const VObj::COptional<CLineBeside> line = usual > 0 ? FindLineBeside(gap) : std::nullopt;
    if (!line) {
        return std::nullopt;
    }
    const auto& [baseline, height] = *line;
    const VObj::CRect place{gap.left, baseline - 2 * height, gap.right, baseline + height / 2};
    const CShapes letters = FindIn(place);
    const auto isLetter = [&, base = baseline, small = height](const VObj::CRect& shape) {
        return Height(shape) * 10 > 8 * small && Height(shape) * 2 < 5 * small && Width(shape) * 2 > small &&
               Width(shape) < 3 * small && shape.top < base - small / 2 && shape.bottom > base - small / 4 &&
               shape.bottom < base + small;
    };
    // One shape of a letter's size on the line is enough; smaller ones, such as dots, only add to
    // the frame.
    if (std::ranges::none_of(letters, isLetter)) {
        return std::nullopt;
    }
    // The recogniser may tell wrong places of letters that it has read.
    const VObj::CRect found = FrameOf(letters);
    // Looks half a letter further to both sides: any additional shape there makes the lists
    // differ. They can be compared directly, as FindIn keeps one order.
    const bool isApart =
        FindIn({found.left - height / 2, place.top, found.right + height / 2, place.bottom}) == letters;
    // A shape that crosses an edge of the gap makes the frame stick out, and is probably part of a
    // letter already read.
    return isApart && place.left <= found.left && found.right <= place.right ? VObj::COptional(found) : std::nullopt;
}

}  // namespace Recognition
