/*
 * Draws chosen characters of a page as small pictures of one size, and measures how much two of
 * them differ. For each line, CLineFinder learns the height of small letters and the baseline near
 * a character. FindWhole then gathers the character's ink from the black and white page, and Draw
 * copies that place from the gray one into a frame set by the baseline. DrawLetters leads through
 * these steps and leaves out what fails at one of them; GetDistance compares the results.
 */
#include "Recognition/Texts/DrawnLetters.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Where the letters around a sign stand.
struct CLinePlace {
    int32_t baseline = 0;
    /// Of letters such as "x".
    double height = 0;
};

/// Finds it for all signs of a line.
class CLineFinder {
public:
    CLineFinder(const TextLayout::CRecognizedText& text, const TextLayout::CRecognizedLine& line,
                const CToPage& toPage) {
        constexpr VObj::CUnicodeStringView smallLetters = u"acemnorsuvwxz";
        constexpr VObj::CUnicodeStringView tallLetters = u"bdfhklABCDEFGHIKLMNOPRSTUVWXYZ0123456789";
        constexpr double tall = 1.45;  // times as high as small ones
        VObj::CArray<double> heights;
        for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
            const bool isSmall = smallLetters.find(text.text[i]) != smallLetters.npos;
            // Letters that may reach below the line, as "g", "p" or "Q", are in neither list,
            // since their lower edges would spoil the baseline.
            if (isSmall || tallLetters.find(text.text[i]) != tallLetters.npos) {
                letters.push_back(toPage(text.chars[i].rect));
                // Brings tall letters to the measure of small ones: a capital that is 29 high
                // counts as 20.
                heights.push_back(Height(letters.back()) / (isSmall ? 1 : tall));
            }
        }
        height = TextLayout::MedianOf(std::move(heights));
    }

    // Takes the baseline from the seven nearest letters, so that it follows a line that slopes.
    // The height is that of the whole line, as it doesn't change along it.
    CLinePlace Find(const VObj::CRect& sign) const {
        constexpr std::size_t near = 7;
        VObj::CArray<VObj::CRect> nearest = letters;
        std::ranges::sort(nearest, {}, [&](const VObj::CRect& letter) { return std::abs(letter.left - sign.left); });
        nearest.resize(std::min(nearest.size(), near));
        VObj::CArray<int32_t> bottoms;
        std::ranges::transform(nearest, std::back_inserter(bottoms), &VObj::CRect::bottom);
        return {TextLayout::MedianOf(std::move(bottoms)), height};
    }

private:
    VObj::CArray<VObj::CRect> letters;
    double height = 0;
};

/// All ink of a sign, whose frame may have lost the upper point of a colon, and what reaches below the word. Empty
/// where a letter touches it.
VObj::CRect FindWhole(const VObj::CRect& frame, const CLinePlace& line, PIX* ink) {
    // With small letters 20 high, it looks up to 35 above the baseline, and 13 below it and to
    // either side. A frame that reaches farther up or down extends this.
    const auto above = static_cast<int32_t>(line.height * 1.75);
    const auto around = static_cast<int32_t>(line.height * 0.65);
    const VObj::CRect place = Common({frame.left - around, std::min(frame.top, line.baseline - above),
                                      frame.right + around, std::max(frame.bottom, line.baseline + around)},
                                     BoundsOf(ink));
    const CPix pixels = Cut(ink, place);
    VObj::CRect whole;
    for (const VObj::CRect& each : pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>()) {
        // The shapes are found in the cutting, so they are moved back to where they lie on the
        // page.
        const VObj::CRect shape = Moved(each, place.left, place.top);
        const int32_t common = std::min(shape.right, frame.right) - std::max(shape.left, frame.left);
        // More than two thirds of a shape's width within the frame make it a part of the sign. A
        // shape 30 wide that covers a frame of 10 has only a third there, but hides more than half
        // the frame: it is a letter grown together with the sign, and nothing is answered.
        if (common * 3 > Width(shape) * 2) {
            whole = whole.IsEmpty() ? shape : Joined(whole, shape);
        } else if (common * 2 > Width(frame)) {
            return {};
        }
    }
    return whole;
}

VObj::COptional<CLook> Draw(const VObj::CRect& sign, const CLinePlace& line, PIX* gray) {
    constexpr double above = 2.2;  // times the height of small letters
    constexpr double below = 0.8;
    const auto height = static_cast<int32_t>(line.height * (above + below));
    // Keeps the proportions of a look. Small letters 20 high give a frame 60 high and 48 wide,
    // which begins 44 above the baseline and is then halved to 24 by 30.
    const int32_t width = height * LookWidth / LookHeight;
    const int32_t left = MiddleOf(sign).x - width / 2;
    const int32_t top = line.baseline - static_cast<int32_t>(line.height * above);
    const VObj::CRect inside = Common(Common(sign, {left, top, left + width, top + height}), BoundsOf(gray));
    if (inside.IsEmpty()) {
        return std::nullopt;
    }
    // Inverted, ink is bright and paper nearly 0, as the empty frame around it is. So only ink
    // adds to the weight and to what two looks have in common.
    const CPix ink = Checked(pixInvert(nullptr, Cut(gray, inside).get()));
    const CPix frame = Checked(pixCreate(width, height, 8));
    pixRasterop(frame.get(), inside.left - left, inside.top - top, Width(inside), Height(inside), PIX_SRC, ink.get(), 0,
                0);
    // Each pixel becomes the mean of the 3 by 3 around it, so that a shift by one pixel doesn't
    // make two equal letters strangers.
    const CPix soft = Checked(pixBlockconv(Checked(pixScaleToSize(frame.get(), LookWidth, LookHeight)).get(), 1, 1));
    CLook look;
    for (int32_t y = 0; y < LookHeight; ++y) {
        for (int32_t x = 0; x < LookWidth; ++x) {
            const auto pixel = static_cast<uint8_t>(GET_DATA_BYTE(GetRow(soft.get(), y), x));
            look.pixels[static_cast<std::size_t>(y * LookWidth + x)] = pixel;
            // At most 720 * 255 * 255, about 47 million, so the sums in GetDistance fit into 32
            // bits, too.
            look.weight += int32_t{pixel} * pixel;
        }
    }
    return look;
}

}  // namespace

// The sum of the squared differences, divided by both weights. Weights of 100 and 100 with 80 in
// common give 40 / 200 = 0.2. Two empty looks get 1, which also avoids a division by zero.
float GetDistance(const CLook& one, const CLook& other) {
    int32_t common = 0;
    for (std::size_t i = 0; i < one.pixels.size(); ++i) {
        common += int32_t{one.pixels[i]} * other.pixels[i];
    }
    const int32_t all = one.weight + other.weight;
    return all > 0 ? static_cast<float>(all - 2 * common) / static_cast<float>(all) : 1;
}

VObj::CArray<CDrawnLetter> DrawLetters(
    std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage,
    const std::function<bool(const TextLayout::CRecognizedText& text, std::size_t position)>& isWanted) {
    constexpr double tooSmallToTell = 5;
    constexpr int32_t dark = 160;
    const CPix ink = Checked(pixConvertTo1(gray, dark));
    VObj::CArray<CDrawnLetter> letters;
    for (TextLayout::CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            const CLineFinder finder(*text, line, toPage);
            for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
                // Units without a frame, such as blanks, are passed over before the caller is
                // asked.
                if (text->chars[i].rect.IsEmpty() || !isWanted(*text, i)) {
                    continue;
                }
                const VObj::CRect frame = toPage(text->chars[i].rect);
                const CLinePlace place = finder.Find(frame);
                const VObj::CRect whole =
                    place.height > tooSmallToTell ? FindWhole(frame, place, ink.get()) : VObj::CRect();
                // One pixel more on each side takes in the gray rim that was too pale to count as
                // ink.
                if (const auto look = !whole.IsEmpty() ? Draw(Widened(whole, 1, 1), place, gray) : std::nullopt) {
                    // Keeps a pointer and a position, so the texts must outlive the answer, and
                    // nothing may be inserted before that position meanwhile.
                    letters.push_back({text, i, *look});
                }
            }
        }
    }
    return letters;
}

}  // namespace Recognition
