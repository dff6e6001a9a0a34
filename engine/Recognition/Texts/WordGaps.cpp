/*
 * Judges from measured distances whether neighbouring letters belong to one word. A line is first
 * tested for a fixed pitch, where a single pair off the grid weighs more than several on it. The
 * pitch then decides which test can answer yes: above 0 only the one that joins typewritten words,
 * at 0 only the one that finds lost blanks. Nothing is kept between calls.
 */
#include "Recognition/Texts/WordGaps.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <cmath>

namespace Recognition {

/// From the middle of one letter to that of the next.
static float GetStep(const VObj::CRect& letter, const VObj::CRect& next) {
    return static_cast<float>(next.left + next.right - letter.left - letter.right) / 2;
}

/// One of the letters that make up a shape: those that touch each other are as wide as all their places.
static int32_t GetLetterWidth(const VObj::CRect& shape, float widest) {
    // A shape counts as two letters from 1.7 times the widest on: at 20, one of 38 gives two of
    // 19, but one of 33 stays whole.
    return Width(shape) / std::max(static_cast<int32_t>(static_cast<float>(Width(shape)) / widest + 0.3f), 1);
}

float MeasurePitch(PIX* ink, const VObj::CRect& line) {
    constexpr std::size_t fewest = 5;
    const VObj::CArray<VObj::CRect> shapes = FindLetterShapes(ink, line);
    if (shapes.size() < fewest) {
        return 0;
    }
    VObj::CArray<float> steps;
    for (std::size_t i = 1; i < shapes.size(); ++i) {
        steps.push_back(GetStep(shapes[i - 1], shapes[i]));
    }
    const float pitch = TextLayout::MedianOf(steps);
    if (pitch > TextLayout::LeastSpread * Height(*std::ranges::max_element(shapes, {}, Height))) {
        return 0;  // as between the signs of "x + y = z"
    }
    constexpr std::size_t enoughToTell = 25;  // a few letters may touch each other by chance
    // With no limit to the width, each shape of a short line counts as one letter.
    const float widest = shapes.size() < enoughToTell ? HUGE_VALF : pitch;
    int32_t count = 0;
    int32_t narrowCount = 0;
    for (std::size_t i = 1; i < shapes.size(); ++i) {
        const int32_t before = GetLetterWidth(shapes[i - 1], widest);
        const int32_t behind = GetLetterWidth(shapes[i], widest);
        const auto [narrower, wider] = std::minmax({before, behind});
        const auto room = static_cast<float>(shapes[i].left - shapes[i - 1].right);
        // The distance between the middles of the two letters that face each other, in pitches: at
        // a pitch of 20, letters 8 wide with 12 between them are 1 apart, and with 32 between them
        // 2.
        const float places = (room + static_cast<float>(before + behind) / 2) / pitch;
        const bool isOnGrid = static_cast<float>(wider) < 1.05f * pitch && places > 0.5f &&
                              std::abs(places - std::round(places)) <= 0.15f;
        count += isOnGrid ? 1 : 0;
        // Only pairs with a narrow letter count here, and one off the grid outweighs seven on it.
        // Without such a pair the sum stays 0, and so does the pitch.
        narrowCount += static_cast<float>(narrower) > 0.4f * pitch ? 0 : isOnGrid ? 1 : -7;
    }
    // Of 40 steps, at least 36 must be on the grid.
    return narrowCount > 0 && count * 8 > std::ssize(steps) * 7 ? pitch : 0;
}

bool IsInTypewrittenWord(const CReadWord& word, const VObj::CRect& last, const CSpacing& spacing) {
    // A blank between them would make the step about two pitches.
    return spacing.pitch > 0 && GetStep(last, word.letters[0].found.rect) < 1.25f * spacing.pitch;
}

/// Figures and marks may have as much room as a blank has.
bool IsBlankLost(const CReadWord& word, std::size_t next, const CSpacing& spacing) {
    const CReadLetter& before = word.letters[next - 1];
    const CReadLetter& behind = word.letters[next];
    const auto gap = static_cast<float>(behind.found.rect.left - before.found.rect.right);
    const bool areFigures = TextLayout::IsDigit(before.text[0]) && TextLayout::IsDigit(behind.text[0]);
    // The gap must pass both limits: with blanks of 20 and small letters 25 high, 14 is enough for
    // the first, but the second asks for 15.
    return spacing.pitch == 0 && spacing.blank > 0 && word.shapes.size() == word.letters.size() && !areFigures &&
           !TextLayout::IsMark(before.text[0]) && !TextLayout::IsMark(behind.text[0]) &&
           !TextLayout::IsWithoutBlanks(behind.text[0]) && gap >= 0.7f * spacing.blank &&
           gap >= 0.6f * word.smallLetterHeight;
}

float MeasureRoomBefore(const CReadWord& word, const VObj::CRect& last) {
    const int32_t top = word.baseline - static_cast<int32_t>(1.6f * word.smallLetterHeight);
    // Ends at the baseline, so that tails and lines below it don't narrow the gap.
    const VObj::CInterval room =
        FindWidestGap(word.ink, {MiddleOf(last).x, top, MiddleOf(word.letters[0].found.rect).x, word.baseline});
    return static_cast<float>(room.end - room.begin);
}

}  // namespace Recognition
