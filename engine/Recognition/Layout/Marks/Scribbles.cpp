#include "Recognition/Layout/Marks/Scribbles.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <iterator>

namespace Recognition {

namespace {

/// How far a scribble may reach into the lines of text above and below it.
int32_t GetReach(const VObj::CRect& scribble, int32_t resolution) {
    return std::min(Height(scribble) / 3, resolution / 8);
}

/// Whether a pen went back and forth: most lines across a curve of a chart or an arrow meet it only once.
bool GoesBackAndForth(PIX* ink) {
    constexpr float fewest = 1.5f;
    const auto countStrokes = [&](int32_t right, int32_t down) {  // on such a line, on average
        const CPix moved = Checked(pixTranslate(nullptr, ink, right, down, L_BRING_IN_WHITE));
        return GetBlackShare(Checked(pixSubtract(nullptr, ink, moved.get())).get()) *
               static_cast<float>(right != 0 ? pixGetWidth(ink) : pixGetHeight(ink));
    };
    return std::max(countStrokes(1, 0), countStrokes(0, 1)) > fewest;
}

bool IsScribble(PIX* binary, const VObj::CRect& shape, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::ptrdiff_t mostHidden = 3;
    if (Width(shape) < resolution / 2 || Width(shape) > 4 * resolution || Height(shape) < resolution / 8 ||
        Height(shape) > std::min(Width(shape), resolution * 4 / 5)) {
        return false;
    }
    const VObj::CRect middle = Widened(shape, 0, -GetReach(shape, resolution));
    const auto isHidden = [&](const VObj::CRect& other) {
        return Height(other) > LeastLetterHeight(resolution) && other != shape && !Common(middle, other).IsEmpty();
    };
    const CPix ink = Cut(binary, shape);
    const float black = GetBlackShare(ink.get());
    if (black > 0.2f || std::ranges::count_if(shapes, isHidden) > mostHidden) {
        return false;
    }
    const CPix lines = FindBricks(ink.get(), resolution / 5, 1);
    const CPix down = FindBricks(ink.get(), 1, resolution / 5);
    pixOr(lines.get(), lines.get(), down.get());
    return GetBlackShare(lines.get()) * 2 < black && GoesBackAndForth(ink.get());
}

}  // namespace

VObj::CArray<VObj::CRect> FindScribbles(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr std::size_t most = 4;  // more are a text written by hand
    VObj::CArray<VObj::CRect> scribbles;
    std::ranges::copy_if(shapes, std::back_inserter(scribbles), [&](const VObj::CRect& shape) {
        return IsScribble(page.pix.binary.get(), shape, shapes, page.resolution);
    });
    return scribbles.size() <= most ? scribbles : VObj::CArray<VObj::CRect>();
}

VObj::CArray<VObj::CRect> FindTouchedLetters(const CStraightPage& page, const VObj::CRect& scribble,
                                             const VObj::CArray<VObj::CRect>& letters) {
    constexpr int32_t fewest = 3;
    const VObj::CRect middle = Widened(scribble, 0, -GetReach(scribble, page.resolution));
    VObj::CArray<VObj::CRect> near;
    std::ranges::copy_if(letters, std::back_inserter(near), [&](const VObj::CRect& letter) {
        const int32_t y = MiddleOf(letter).y;
        return letter.top < scribble.bottom && scribble.top < letter.bottom && (y < middle.top || middle.bottom < y);
    });
    VObj::CArray<VObj::CRect> touched;
    for (auto& [line, count] : FindRows(std::move(near))) {
        const VObj::CRect place = Common({scribble.left, line.top, scribble.right, line.bottom}, scribble);
        const CPix ink = count < fewest || place.IsEmpty() ? nullptr : Cut(page.pix.binary.get(), place);
        VObj::CArray<VObj::CRect> found = ink != nullptr ? FindShapes(ink.get()) : VObj::CArray<VObj::CRect>();
        std::ranges::sort(found, {}, &VObj::CRect::left);
        for (const VObj::CRect& shape : found) {
            const VObj::CRect letter = Moved(shape, place.left, place.top);
            const int32_t height = Height(line);
            if (letter.right > line.right && letter.left - line.right < height / 3 && Width(letter) < height &&
                2 * Height(letter) > height) {
                touched.push_back(letter);
                line.right = letter.right;
            }
        }
    }
    return touched;
}

}  // namespace Recognition
