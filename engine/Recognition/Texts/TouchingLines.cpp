#include "Recognition/Texts/TouchingLines.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

/// Between the two lines that the letters around a shape stand in; empty if these are no lines, as where rough print
/// leaves only halves of some letters.
static VObj::CInterval FindRoomBetweenLines(const VObj::CRect& shape, const VObj::CArray<VObj::CRect>& shapes,
                                            int32_t height) {
    constexpr std::size_t fewest = 3;
    constexpr int32_t reach = 12;
    const VObj::CRect around = Widened(shape, reach * height, 0);
    VObj::CArray<VObj::CRect> letters;
    std::ranges::copy_if(shapes, std::back_inserter(letters), [&](const VObj::CRect& letter) {
        return Height(letter) * 2 > height && !Common(around, letter).IsEmpty();
    });
    VObj::CArray<int32_t> bottoms;
    VObj::CArray<int32_t> tops;
    for (const VObj::CRect& letter : letters) {
        const bool isAbove = MiddleOf(letter).y < MiddleOf(shape).y;
        (isAbove ? bottoms : tops).push_back(isAbove ? letter.bottom : letter.top);
    }
    const std::size_t count = std::min(bottoms.size(), tops.size());
    const VObj::CInterval room{TextLayout::MedianOf(std::move(bottoms)), TextLayout::MedianOf(std::move(tops))};
    const auto crossing = std::ranges::count_if(letters, [&](const VObj::CRect& letter) {
        return letter.top < room.begin - height / 4 && letter.bottom > room.end + height / 4;
    });
    return count >= fewest && crossing * 4 <= static_cast<std::ptrdiff_t>(count) ? room : VObj::CInterval();
}

/// Where the least of a shape is black, and of such rows the lowest: what reaches down belongs to the line above.
static int32_t FindNeck(PIX* ink, const VObj::CRect& shape, const VObj::CInterval& room, int32_t widest) {
    int32_t neck = -1;
    int32_t least = widest;
    for (int32_t y = room.begin; y < room.end; ++y) {
        int32_t count = 0;
        for (int32_t x = shape.left; x < shape.right; ++x) {
            count += GET_DATA_BIT(GetRow(ink, y), x) != 0 ? 1 : 0;
        }
        if (count <= least) {
            least = count;
            neck = y;
        }
    }
    return neck;
}

void PartTouchingLines(PIX* page) {
    constexpr int32_t smallest = 8;
    constexpr std::size_t most = 5'000;  // more are a pattern
    constexpr int32_t pale = 192;        // the engine sees letters touch sooner than their black parts do
    const CPix ink = Checked(pixConvertTo1(page, pale));
    const VObj::CArray<VObj::CRect> shapes = FindShapes(ink.get());
    const int32_t height = MeasureUsualLetters(shapes, smallest);
    VObj::CArray<VObj::CRect> touching;
    std::ranges::copy_if(shapes, std::back_inserter(touching), [=](const VObj::CRect& shape) {
        return Height(shape) * 5 >= 8 * height && Height(shape) <= 4 * height && Width(shape) * 4 >= height;
    });
    if (touching.size() > most) {
        return;
    }
    for (const VObj::CRect& shape : touching) {
        const int32_t neck = FindNeck(ink.get(), shape, FindRoomBetweenLines(shape, shapes, height), height / 2);
        if (neck >= 0) {
            Clear(page, {shape.left - 1, neck - 1, shape.right + 1, neck + 1});
        }
    }
}

}  // namespace Recognition
