#include "Recognition/Texts/CutLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

/// The letters that a level line goes through. Beside something drawn, its strokes only look like letters.
static VObj::CArray<VObj::CRect> FindCutLetters(PIX* binary, const VObj::CRect& cell, int32_t edge,
                                                int32_t resolution) {
    const int32_t highest = resolution / 5;
    const VObj::CRect band = Common({cell.left, edge - highest, cell.right, edge + highest}, BoundsOf(binary));
    const CPix ink = Cut(binary, band);
    VObj::CArray<VObj::CRect> letters = ink ? FindShapes(ink.get()) : VObj::CArray<VObj::CRect>();
    const auto isDrawn = [=](const VObj::CRect& shape) {
        const auto [smaller, larger] = std::minmax({Width(shape), Height(shape)});
        return larger > highest && 2 * smaller > highest;
    };
    if (std::ranges::any_of(letters, isDrawn)) {
        return {};
    }
    std::erase_if(letters, [&](VObj::CRect& letter) {
        letter = Moved(letter, band.left, band.top);
        return Height(letter) < LeastLetterHeight(resolution) || Height(letter) > highest ||
               Width(letter) > 2 * highest || letter.top >= edge || letter.bottom <= edge;
    });
    return letters;
}

/// Their frame, if the line that they stand in is cut; empty where it hardly touches some.
static VObj::CRect FindCutLine(VObj::CArray<VObj::CRect> letters, int32_t edge) {
    constexpr std::size_t fewest = 3;
    std::erase_if(letters, [=](const VObj::CRect& letter) {
        return 5 * std::min(edge - letter.top, letter.bottom - edge) < Height(letter);
    });
    return letters.size() < fewest ? VObj::CRect() : FrameOf(letters);
}

/// Whether all of them stand in the cell and only reach over its edge, as "g" and "J" do, and boxes to tick.
static bool ReachOut(const VObj::CArray<VObj::CRect>& letters, const VObj::CRect& cell) {
    return !letters.empty() && std::ranges::all_of(letters, [&](const VObj::CRect& letter) {
        return MiddleOf(letter).y >= cell.top && MiddleOf(letter).y < cell.bottom;
    });
}

VObj::CRect WithWholeLines(PIX* binary, VObj::CRect cell, const VObj::CRect& table, int32_t resolution) {
    const int32_t unread = resolution / 60;  // along a cell's edge
    const VObj::CRect found = cell;
    const VObj::CArray<VObj::CRect> above = FindCutLetters(binary, found, found.top, resolution);
    if (const VObj::CRect cut = FindCutLine(above, found.top); !cut.IsEmpty()) {
        cell.top = found.top <= table.top || MiddleOf(cut).y >= found.top ? cut.top - unread : cut.bottom + 1;
    } else if (ReachOut(above, found)) {
        cell.top = FrameOf(above).top - unread;
    }
    const VObj::CArray<VObj::CRect> below = FindCutLetters(binary, found, found.bottom, resolution);
    if (const VObj::CRect cut = FindCutLine(below, found.bottom); !cut.IsEmpty()) {
        cell.bottom =
            found.bottom >= table.bottom || MiddleOf(cut).y < found.bottom ? cut.bottom + unread : cut.top - 1;
    } else if (ReachOut(below, found)) {
        cell.bottom = FrameOf(below).bottom + unread;
    }
    return cell.IsEmpty() ? found : cell;
}

}  // namespace Recognition
