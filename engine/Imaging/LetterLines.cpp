#include "Imaging/LetterLines.h"

#include "Imaging/Ranks.h"

#include <algorithm>
#include <cmath>

namespace Image {

namespace {

/// The frames of what has about the size of most letters, from left to right.
VObj::CArray<VObj::CRect> FindLetters(PIX* ink, int32_t& height) {
    const CBoxes found(pixConnCompBB(ink, 8));
    VObj::CArray<VObj::CRect> letters;
    VObj::CArray<int32_t> heights;
    for (int32_t i = 0; found && i < boxaGetCount(found.get()); ++i) {
        BOX box{};
        boxaGetBoxGeometry(found.get(), i, &box.x, &box.y, &box.w, &box.h);
        if (box.h >= 6 && box.w >= 2 && box.w < 8 * box.h && box.h < 8 * box.w) {
            letters.push_back({box.x, box.y, box.x + box.w, box.y + box.h});
            heights.push_back(box.h);
        }
    }
    if (letters.empty()) {
        return letters;
    }
    height = GetRank(std::move(heights), 0.5);
    std::erase_if(letters, [=](const VObj::CRect& letter) {
        const int32_t own = letter.bottom - letter.top;
        return own * 2 < height || own > height * 3;
    });
    std::ranges::sort(letters, {}, &VObj::CRect::left);
    return letters;
}

/// Links the letters of each line, from left to right.
class CLineFinder {
public:
    CLineFinder(const VObj::CArray<VObj::CRect>& pageLetters, int32_t letterHeight)
        : letters(pageLetters), height(letterHeight), isUsed(letters.size()) {}

    VObj::CArray<CLetterLine> Find(std::size_t fewestLetters) {
        VObj::CArray<CLetterLine> lines;
        for (std::size_t first = 0; first < letters.size(); ++first) {
            CLetterLine line;
            for (std::size_t i = first; i < letters.size() && !isUsed[i]; i = FindNext(i)) {
                isUsed[i] = true;
                line.push_back({(letters[i].left + letters[i].right) / 2, letters[i].bottom});
            }
            if (line.size() >= fewestLetters) {
                lines.push_back(std::move(line));
            }
        }
        return lines;
    }

private:
    const VObj::CArray<VObj::CRect>& letters;
    const int32_t height;
    VObj::CArray<bool> isUsed;

    /// The nearest one that stands beside a letter; the number of letters when there is none.
    std::size_t FindNext(std::size_t at) const {
        const VObj::CRect& letter = letters[at];
        std::size_t next = letters.size();
        int32_t nearest = 3 * height;
        for (std::size_t i = at + 1; i < letters.size() && letters[i].left < letter.right + 3 * height; ++i) {
            const VObj::CRect& other = letters[i];
            const int32_t common = std::min(other.bottom, letter.bottom) - std::max(other.top, letter.top);
            const int32_t distance = std::max(other.left - letter.right, 0) + std::abs(other.bottom - letter.bottom);
            if (!isUsed[i] && common * 2 > height && distance < nearest) {
                nearest = distance;
                next = i;
            }
        }
        return next;
    }
};

}  // namespace

CLetterLines FindLetterLines(PIX* ink, std::size_t fewestLetters) {
    CLetterLines found;
    const VObj::CArray<VObj::CRect> letters = FindLetters(ink, found.height);
    found.lines = CLineFinder(letters, found.height).Find(fewestLetters);
    return found;
}

}  // namespace Image
