#include "Recognition/Texts/CutLines.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

/// The frame of the letters that a level line goes through; empty where it hardly touches some. Beside something drawn,
/// its strokes only look like letters.
static VObj::CRect FindCutLetters(PIX* binary, const VObj::CRect& cell, int32_t edge, int32_t resolution) {
    constexpr std::size_t fewest = 3;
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
               Width(letter) > 2 * highest || 5 * std::min(edge - letter.top, letter.bottom - edge) < Height(letter);
    });
    return letters.size() < fewest ? VObj::CRect() : FrameOf(letters);
}

VObj::CRect WithWholeLines(PIX* binary, VObj::CRect cell, const VObj::CRect& table, int32_t resolution) {
    const int32_t unread = resolution / 60;  // along a cell's edge
    const VObj::CRect found = cell;
    if (const VObj::CRect cut = FindCutLetters(binary, found, found.top, resolution); !cut.IsEmpty()) {
        cell.top = found.top <= table.top || MiddleOf(cut).y >= found.top ? cut.top - unread : cut.bottom + 1;
    }
    if (const VObj::CRect cut = FindCutLetters(binary, found, found.bottom, resolution); !cut.IsEmpty()) {
        cell.bottom =
            found.bottom >= table.bottom || MiddleOf(cut).y < found.bottom ? cut.bottom + unread : cut.top - 1;
    }
    return cell.IsEmpty() ? found : cell;
}

}  // namespace Recognition
