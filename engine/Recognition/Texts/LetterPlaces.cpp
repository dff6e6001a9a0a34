#include "Recognition/Texts/LetterPlaces.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Recognition {

VObj::CArray<VObj::CRect> FindLetterShapes(PIX* ink, const VObj::CRect& place) {
    const CPix pixels = Cut(ink, place);
    VObj::CArray<VObj::CRect> shapes = pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>();
    std::erase_if(shapes, [](const VObj::CRect& shape) { return Area(shape) <= 3; });
    std::ranges::sort(shapes);
    VObj::CArray<VObj::CRect> joined;
    for (const VObj::CRect& shape : shapes) {
        const VObj::CRect next = Moved(shape, std::max(place.left, 0), std::max(place.top, 0));
        if (!joined.empty()) {
            VObj::CRect& last = joined.back();
            const int32_t common = std::min(last.right, next.right) - next.left;
            if (common * 2 > std::min(Width(last), Width(next))) {
                last = Joined(last, next);
                continue;
            }
        }
        joined.push_back(next);
    }
    return joined;
}

/// The frame of a word may cut a strip off the letter beside it, and hold the next word, too, as in "100 %".
static void DropOtherWords(CReadWord& word) {
    std::erase_if(word.shapes, [&](const VObj::CRect& shape) {
        const bool isStrip = Width(shape) == 1 && Width(word.rect) > 1 &&
                             (shape.left == word.rect.left || shape.right == word.rect.right);
        return isStrip || (word.nextBegin && word.rect.left < *word.nextBegin && MiddleOf(shape).x > *word.nextBegin);
    });
}

/// The two strokes of a quotation mark are one letter's.
static void JoinQuotationMarks(CReadWord& word) {
    const auto isMark = [](const CReadLetter& letter) { return letter.IsOneOf(u"\"\u201C\u201D"); };
    const auto isHigh = [&](const VObj::CRect& shape) {
        return static_cast<float>(word.baseline - shape.bottom) * 2 > word.smallLetterHeight;
    };
    for (std::size_t i = 1; i < word.shapes.size() && std::ranges::any_of(word.letters, isMark); ++i) {
        VObj::CRect& first = word.shapes[i - 1];
        const VObj::CRect& second = word.shapes[i];
        if (isHigh(first) && isHigh(second) && second.left - first.right < Height(first)) {
            first = Joined(first, second);
            word.shapes.erase(word.shapes.begin() + static_cast<std::ptrdiff_t>(i));
        }
    }
}

namespace {

/// Where each letter of a word ends, and what that costs.
struct CCuts {
    VObj::CArray<int32_t> ends;
    double cost = HUGE_VAL;
};

/// Cuts go through as little ink as possible, and leave letters about as wide as they should be. Ink is counted by
/// columns, against the height of small letters.
CCuts FindCuts(const VObj::CArray<double>& ink, const VObj::CArray<double>& widths) {
    constexpr double freelyWider = 0.15;
    const std::size_t end = ink.size();
    const double size = static_cast<double>(end) / std::accumulate(widths.begin(), widths.end(), 0.0);
    VObj::CArray<double> costs(end + 1, HUGE_VAL);  // of the letters up to a column
    costs[0] = 0;
    VObj::CArray<VObj::CArray<std::size_t>> begins;
    for (const double usual : widths) {
        VObj::CArray<double> next(end + 1, HUGE_VAL);
        begins.emplace_back(end + 1);
        const auto widest = static_cast<std::size_t>((usual + 0.6) * size) + 1;
        for (std::size_t x = 1; x <= end; ++x) {
            for (std::size_t from = x - std::min(x, widest); from < x; ++from) {
                const double wider = (static_cast<double>(x - from) / size - usual) / freelyWider;
                const double cost = costs[from] + wider * wider + (x < end ? 4 * ink[x] : 0);
                if (cost < next[x]) {
                    next[x] = cost;
                    begins.back()[x] = from;
                }
            }
        }
        costs = std::move(next);
    }
    CCuts cuts{VObj::CArray<int32_t>(widths.size(), static_cast<int32_t>(end)), costs[end]};
    for (std::size_t i = widths.size(); i-- > 1;) {
        cuts.ends[i - 1] = static_cast<int32_t>(begins[i][static_cast<std::size_t>(cuts.ends[i])]);
    }
    return cuts;
}

/// The letters of typewriters all have the same room.
CCuts FindCuts(const CReadWord& word, const VObj::CArray<double>& ink) {
    VObj::CArray<double> widths;
    for (const CReadLetter& letter : word.letters) {
        widths.push_back(TextLayout::GetUsualWidth(letter.text));
    }
    CCuts usual = FindCuts(ink, widths);
    CCuts typewritten = FindCuts(ink, VObj::CArray<double>(widths.size(), 0.6));
    return typewritten.cost < usual.cost ? std::move(typewritten) : std::move(usual);
}

/// A word's ink without lines above, below and through it.
CPix TakeLetters(const CReadWord& word, const VObj::CRect& frame) {
    constexpr float widestArm = 1.6f;
    constexpr float widestDash = 3;
    CPix pixels = Cut(word.ink, frame);
    const auto length = static_cast<int32_t>(
        word.smallLetterHeight *
        std::clamp(0.9f * static_cast<float>(Width(frame)) / word.smallLetterHeight, widestArm, widestDash));
    if (pixels != nullptr) {
        const CPix lines = FindBricks(pixels.get(), length, 1);
        if (GetBlackShare(lines.get()) > 0) {
            pixSubtract(pixels.get(), pixels.get(), lines.get());
            const int32_t leastDot = 1 + static_cast<int32_t>(word.smallLetterHeight / 8);  // less is a line's edge
            return Checked(pixSelectBySize(pixels.get(), 0, leastDot, 8, L_SELECT_HEIGHT, L_SELECT_IF_GTE, nullptr));
        }
    }
    return pixels;
}

}  // namespace

void PlaceLetters(CReadWord& word) {
    word.shapes = FindLetterShapes(word.ink, word.rect);
    DropOtherWords(word);
    JoinQuotationMarks(word);
    if (word.shapes.size() != word.letters.size()) {
        return;
    }
    VObj::CUnicodeString text;
    std::ranges::for_each(word.letters, [&](const CReadLetter& letter) { text += letter.text; });
    const bool runsToLeft = TextLayout::IsMostlyRightToLeft(text);
    for (std::size_t i = 0; i < word.shapes.size(); ++i) {
        word.letters[runsToLeft ? word.shapes.size() - 1 - i : i].found.rect = word.shapes[i];
    }
}

void DivideInk(CReadWord& word) {
    const auto isKnown = [](const CReadLetter& letter) {  // with dashes and quotation marks
        return letter.text[0] < u'\u0590' || (letter.text[0] >= u'\u2010' && letter.text[0] < u'\u2030');
    };
    if (word.shapes.empty() || word.shapes.size() == word.letters.size() ||
        !std::ranges::all_of(word.letters, isKnown)) {
        return;
    }
    const VObj::CRect frame = Common(FrameOf(word.shapes), BoundsOf(word.ink));
    const CPix pixels = word.smallLetterHeight >= 1 ? TakeLetters(word, frame) : nullptr;
    if (pixels == nullptr || Width(frame) < std::ssize(word.letters)) {
        return;
    }
    const CNumbers columns(pixCountPixelsByColumn(pixels.get()));
    VObj::CArray<double> ink;
    for (int32_t x = 0; x < Width(frame); ++x) {
        l_int32 black = 0;
        numaGetIValue(columns.get(), x, &black);
        ink.push_back(black / static_cast<double>(word.smallLetterHeight));
    }
    int32_t begin = 0;
    std::size_t letter = 0;
    for (const int32_t end : FindCuts(word, ink).ends) {
        const VObj::CRect place{begin, 0, end, Height(frame)};
        const VObj::CRect inked = FindInked(pixels.get(), place);
        word.letters[letter++].found.rect = Moved(inked.IsEmpty() ? place : inked, frame.left, frame.top);
        begin = end;
    }
}

void StandOnLine(CReadWord& word) {
    constexpr float highest = 0.2f;
    const auto standsOnLine = [](const CReadLetter& letter) {
        const char16_t first = letter.text[0];
        return TextLayout::IsDigit(first) ||
               (TextLayout::IsLetter(first) && first < u'\u0590' && !letter.IsOneOf(u"gjpqyJQ\u00E7"));
    };
    int32_t lowest = INT32_MIN;
    for (const CReadLetter& letter : word.letters) {
        lowest = standsOnLine(letter) ? std::max(lowest, letter.found.rect.bottom) : lowest;
    }
    lowest = std::min(lowest, word.baseline);  // which may be that of a rule below the word
    for (CReadLetter& letter : word.letters) {
        int32_t& bottom = letter.found.rect.bottom;
        if (standsOnLine(letter) && IsLonger(lowest - bottom, word, highest)) {
            bottom = lowest;
        }
    }
}

VObj::CArray<VObj::CRect>::const_iterator FindShapeOf(const CReadWord& word, const CReadLetter& letter) {
    const VObj::CRect& place = letter.found.rect;
    const auto isThere = [&](const VObj::CRect& shape) {
        return MiddleOf(shape).x >= place.left && MiddleOf(shape).x < place.right;
    };
    const auto own = std::ranges::find_if(word.shapes, isThere);
    const bool isOnly = own != word.shapes.end() && std::none_of(own + 1, word.shapes.end(), isThere);
    return isOnly && Width(*own) <= Width(place) + 2 ? own : word.shapes.end();
}

}  // namespace Recognition
