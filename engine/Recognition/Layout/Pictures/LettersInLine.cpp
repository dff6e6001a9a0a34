#include "Recognition/Layout/Pictures/LettersInLine.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>

namespace Recognition {

static int32_t GapBetween(const VObj::CRect& one, const VObj::CRect& other) {
    return std::max(other.left - one.right, one.left - other.right);
}

static bool AreSame(int32_t edge, int32_t otherEdge, int32_t height) {
    return std::abs(edge - otherEdge) <= std::max(height / 20, 2);
}

static bool AreLevel(const VObj::CRect& one, const VObj::CRect& other) {
    return AreSame(one.top, other.top, Height(one)) && AreSame(one.bottom, other.bottom, Height(one));
}

bool MayBeLetter(PIX* shape) {
    const l_int32 height = pixGetHeight(shape);
    const l_int32 thickest = std::max(height * 2 / 5, 1);
    const VObj::CArray<VObj::CRect> strokes =
        FindShapes(Cut(shape, {0, height / 2, pixGetWidth(shape), height / 2 + 1}).get());
    const auto areApart = [=](const VObj::CRect& stroke, const VObj::CRect& next) {
        return next.left - stroke.right > height;
    };
    return GetBlackShare(shape) > 0.1f && GetBlackShare(FindBricks(shape, thickest, thickest).get()) == 0 &&
           std::ranges::adjacent_find(strokes, areApart) == strokes.end();
}

/// Whether a shape is far from a letter, for one of that size.
static bool IsApart(const VObj::CRect& letter, const VObj::CRect& other) {
    const int32_t common = std::min(letter.bottom, other.bottom) - std::max(letter.top, other.top);
    return 3 * common < Height(letter) || GapBetween(letter, other) > Height(letter) / 3;
}

static bool IsEitherApart(const VObj::CRect& one, const VObj::CRect& other) {
    return IsApart(one, other) || IsApart(other, one);
}

/// The letters of a word, which stand close to each other.
static VObj::CArray<VObj::CRect> FindWord(const VObj::CRect& letter, VObj::CArray<VObj::CRect> shapes,
                                          bool (*areApart)(const VObj::CRect&, const VObj::CRect&)) {
    VObj::CArray<VObj::CRect> word{letter};
    std::erase(shapes, letter);
    for (std::size_t i = 0; i < word.size(); ++i) {
        const auto isApart = [&, own = word[i]](const VObj::CRect& other) { return areApart(own, other); };
        const auto beside = std::ranges::stable_partition(shapes, isApart);
        word.insert(word.end(), beside.begin(), beside.end());
        shapes.erase(beside.begin(), beside.end());
    }
    return word;
}

/// Columns of a building are as high as each other, and stand further apart than letters.
static bool AreColumnsApart(const VObj::CRect& one, const VObj::CRect& other) {
    return !AreLevel(one, other) || 2 * GapBetween(one, other) > Height(one);
}

VObj::CArray<VObj::CRect> FindHeavyNames(PIX* binary, const VObj::CArray<VObj::CRect>& shapes, int32_t least) {
    constexpr std::size_t fewest = 3;  // "in" has but thick strokes in bold titles, too
    const auto isHeavy = [&](const VObj::CRect& shape, int32_t height) {
        const int32_t thick = std::max(height * 28 / 100, 1);
        const CPix ink = Cut(binary, shape);
        return 2 * GetBlackShare(FindBricks(ink.get(), thick, thick).get()) > GetBlackShare(ink.get());
    };
    const auto isColumn = [&](const VObj::CRect& shape) {
        return Height(shape) >= least && 2 * Width(shape) < Height(shape) && isHeavy(shape, Height(shape)) &&
               GetBlackShare(Cut(binary, shape).get()) > 0.9f;
    };
    VObj::CArray<VObj::CRect> names;
    VObj::CArray<VObj::CRect> columns;
    std::ranges::copy_if(shapes, std::back_inserter(columns), isColumn);
    std::ranges::copy_if(columns, std::back_inserter(names), [&](const VObj::CRect& column) {
        return FindWord(column, columns, AreColumnsApart).size() >= fewest;
    });
    VObj::CArray<VObj::CRect> others;
    for (const VObj::CRect& letter : shapes) {
        if (Height(letter) < least || !isHeavy(letter, Height(letter)) ||
            std::ranges::find(names, letter) != names.end() || std::ranges::find(others, letter) != others.end()) {
            continue;
        }
        const VObj::CArray<VObj::CRect> word = FindWord(letter, shapes, IsApart);
        const int32_t highest = Height(std::ranges::max(word, {}, Height));
        if (word.size() >= fewest &&
            std::ranges::all_of(word, [&](const VObj::CRect& other) { return isHeavy(other, highest); })) {
            names.insert(names.end(), word.begin(), word.end());
        } else {
            // From these one would find the same word, but not from the letters beside a large sign.
            const VObj::CArray<VObj::CRect> same = FindWord(letter, word, IsEitherApart);
            others.insert(others.end(), same.begin(), same.end());
        }
    }
    return names;
}

/// Whether the letters are holes in a shape, and no ink ends above, below or between them.
static bool IsPlate(PIX* shape) {
    constexpr std::size_t fewest = 3;
    const int32_t rim = std::max(pixGetHeight(shape) / 10, 1);
    const VObj::CRect whole = BoundsOf(shape);
    const auto isFull = [&](int32_t top) {
        return GetBlackShare(Cut(shape, {0, top, whole.right, top + rim}).get()) > 0.8f;
    };
    return isFull(rim) && isFull(whole.bottom - 2 * rim) &&
           FindShapes(Checked(pixHolesByFilling(shape, 4)).get()).size() >= fewest;
}

VObj::CArray<VObj::CRect> FindPlates(PIX* binary, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr int32_t lowest = 16;
    VObj::CArray<VObj::CRect> plates;
    for (const VObj::CRect& shape : shapes) {
        if (Height(shape) >= lowest && 2 * Width(shape) > 3 * Height(shape) && IsPlate(Cut(binary, shape).get())) {
            const VObj::CArray<VObj::CRect> parts = FindWord(shape, shapes, IsApart);
            plates.push_back(std::accumulate(parts.begin(), parts.end(), shape, Joined));
        }
    }
    return plates;
}

/// They have one baseline or height, or the letter reaches a little further both ways, as "f" and "Q" do in some fonts.
static bool StandOnOneLine(const VObj::CRect& letter, const VObj::CRect& other) {
    const int32_t furthest = Height(other) * 5 / 8;
    const int32_t larger = std::max(Height(letter), Height(other));
    const int32_t above = other.top - letter.top;
    const int32_t below = letter.bottom - other.bottom;
    return AreSame(letter.top, other.top, larger) || AreSame(letter.bottom, other.bottom, larger) ||
           (std::min(above, below) > 0 && std::max(above, below) < furthest);
}

/// What stands beside a letter, one after the other, and on its line.
static VObj::CArray<VObj::CRect> FindLine(const VObj::CRect& letter, const VObj::CArray<VObj::CRect>& shapes) {
    VObj::CArray<VObj::CRect> beside;
    std::ranges::copy_if(shapes, std::back_inserter(beside), [&](const VObj::CRect& other) {
        const int32_t common = std::min(letter.bottom, other.bottom) - std::max(letter.top, other.top);
        const auto [lower, higher] = std::minmax({Height(letter), Height(other)});
        return 2 * common > lower && 2 * higher < 5 * lower && other != letter;
    });
    std::ranges::sort(beside, {}, [&](const VObj::CRect& other) { return GapBetween(letter, other); });
    VObj::CRect line = letter;
    std::erase_if(beside, [&](const VObj::CRect& other) {
        const bool isApart = GapBetween(line, other) >= std::max(Height(letter), Height(other));
        line = isApart ? line : Joined(line, other);
        return isApart || !StandOnOneLine(letter, other);
    });
    return beside;
}

/// There are two that are as high as each other. Without a third one they stand as close as the letters of a word.
/// Waves, and the marks of a pattern, are all alike.
bool StandsInLine(PIX* binary, const VObj::CRect& letter, const VObj::CArray<VObj::CRect>& shapes) {
    const CPix ink = Cut(binary, letter);
    if (ink == nullptr || !MayBeLetter(ink.get())) {
        return false;
    }
    VObj::CArray<VObj::CRect> line = FindLine(letter, shapes);
    line.push_back(letter);
    const auto isTwin = [&, share = GetBlackShare(ink.get())](const VObj::CRect& other) {
        return AreLevel(letter, other) && AreSame(Width(letter), Width(other), Height(letter)) &&
               std::abs(GetBlackShare(Cut(binary, other).get()) - share) < 0.03f;
    };
    const auto others = std::ranges::partition(line, isTwin);
    return std::ranges::any_of(others, [&](const VObj::CRect& one) {
        return std::ranges::any_of(line, [&](const VObj::CRect& other) {
            const int32_t gap = GapBetween(one, other);
            return one != other && AreLevel(one, other) && gap * 3 > -std::min(Width(one), Width(other)) &&
                   (line.size() > 2 || gap * 5 < Height(letter));
        });
    });
}

}  // namespace Recognition
