#include "Recognition/Texts/SignShapes.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <array>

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
            if (isSmall || tallLetters.find(text.text[i]) != tallLetters.npos) {
                letters.push_back(toPage(text.chars[i].rect));
                heights.push_back(Height(letters.back()) / (isSmall ? 1 : tall));
            }
        }
        height = TextLayout::MedianOf(std::move(heights));
    }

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

/// A sign as it stands in its line, drawn at one size: so its height above the line is a part of its look.
constexpr int32_t Columns = 24;
constexpr int32_t Rows = 30;
using CLook = std::array<uint8_t, std::size_t{Columns} * Rows>;

/// 0 for two that are the same, 1 for those that have nothing in common.
float GetDistance(const CLook& one, const CLook& other) {
    int32_t apart = 0;
    int32_t all = 0;
    for (std::size_t i = 0; i < one.size(); ++i) {
        const int32_t a = one[i];
        const int32_t b = other[i];
        apart += (a - b) * (a - b);
        all += a * a + b * b;
    }
    return all > 0 ? static_cast<float>(apart) / static_cast<float>(all) : 1;
}

/// All ink of a sign, whose frame may have lost the upper point of a colon, and what reaches below the word. Empty
/// where a letter touches it.
VObj::CRect FindWhole(const VObj::CRect& frame, const CLinePlace& line, PIX* ink) {
    const auto above = static_cast<int32_t>(line.height * 1.75);
    const auto around = static_cast<int32_t>(line.height * 0.65);
    const VObj::CRect place = Common({frame.left - around, std::min(frame.top, line.baseline - above),
                                      frame.right + around, std::max(frame.bottom, line.baseline + around)},
                                     BoundsOf(ink));
    const CPix pixels = Cut(ink, place);
    VObj::CRect whole;
    for (const VObj::CRect& each : pixels != nullptr ? FindShapes(pixels.get()) : VObj::CArray<VObj::CRect>()) {
        const VObj::CRect shape = Moved(each, place.left, place.top);
        const int32_t common = std::min(shape.right, frame.right) - std::max(shape.left, frame.left);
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
    const int32_t width = height * Columns / Rows;
    const int32_t left = MiddleOf(sign).x - width / 2;
    const int32_t top = line.baseline - static_cast<int32_t>(line.height * above);
    const VObj::CRect inside = Common(Common(sign, {left, top, left + width, top + height}), BoundsOf(gray));
    if (inside.IsEmpty()) {
        return std::nullopt;
    }
    const CPix ink = Checked(pixInvert(nullptr, Cut(gray, inside).get()));
    const CPix frame = Checked(pixCreate(width, height, 8));
    pixRasterop(frame.get(), inside.left - left, inside.top - top, Width(inside), Height(inside), PIX_SRC, ink.get(), 0,
                0);
    const CPix soft = Checked(pixBlockconv(Checked(pixScaleToSize(frame.get(), Columns, Rows)).get(), 1, 1));
    CLook look;
    for (int32_t y = 0; y < Rows; ++y) {
        for (int32_t x = 0; x < Columns; ++x) {
            look[static_cast<std::size_t>(y * Columns + x)] =
                static_cast<uint8_t>(GET_DATA_BYTE(GetRow(soft.get(), y), x));
        }
    }
    return look;
}

struct CSign {
    TextLayout::CRecognizedText* text = nullptr;
    std::size_t position = 0;
    CLook look = {};

    char16_t& GetLetter() const { return text->text[position]; }
};

/// Whether a unit is a sign whose place is known: of two beside each other, as in "etc.;", one may have that of both.
bool IsPlacedSign(const TextLayout::CRecognizedText& text, std::size_t position) {
    constexpr VObj::CUnicodeStringView lowSigns = u".,:;";
    constexpr char16_t firstArrow = u'\u2190';  // and bullets, boxes and the like
    const auto isLow = [&](std::size_t i) {
        return i < text.text.size() && lowSigns.find(text.text[i]) != lowSigns.npos;
    };
    const char16_t sign = text.text[position];
    return sign > u' ' && sign < firstArrow && TextLayout::IsMark(sign) && !text.chars[position].rect.IsEmpty() &&
           !(isLow(position) && (isLow(position - 1) || isLow(position + 1)));
}

VObj::CArray<CSign> FindSigns(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage) {
    constexpr double tooSmallToTell = 5;
    constexpr int32_t dark = 160;
    const CPix ink = Checked(pixConvertTo1(gray, dark));
    VObj::CArray<CSign> signs;
    for (TextLayout::CRecognizedText* const text : texts) {
        for (const TextLayout::CRecognizedLine& line : text->lines) {
            const CLineFinder finder(*text, line, toPage);
            for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
                if (!IsPlacedSign(*text, i)) {
                    continue;
                }
                const VObj::CRect frame = toPage(text->chars[i].rect);
                const CLinePlace place = finder.Find(frame);
                const VObj::CRect whole =
                    place.height > tooSmallToTell ? FindWhole(frame, place, ink.get()) : VObj::CRect();
                if (const auto look = !whole.IsEmpty() ? Draw(Widened(whole, 1, 1), place, gray) : std::nullopt) {
                    signs.push_back({text, i, *look});
                }
            }
        }
    }
    return signs;
}

/// Whether two signs may look the same, so that only their use tells them apart, or the upper point of one may be lost.
bool AreAlike(char16_t one, char16_t other) {
    constexpr VObj::CUnicodeStringView groups[] = {u"-\u2010\u2013\u2014_", u"'\"`\u00B4\u2018\u2019\u201C\u201D",
                                                   u".:", u",;"};
    return one == other || std::ranges::any_of(groups, [=](VObj::CUnicodeStringView group) {
               return group.find(one) != group.npos && group.find(other) != group.npos;
           });
}

/// What a sign is: that of those most like it, if these are all of one kind, and none of its own is like it.
char16_t FindKind(const CSign& sign, const VObj::CArray<CSign>& examples) {
    constexpr std::size_t asked = 3;
    constexpr float alike = 0.03f;
    constexpr float unlike = 0.04f;
    std::array<std::pair<float, char16_t>, asked> others;
    others.fill({1.0f, sign.GetLetter()});
    float own = 1;
    for (const CSign& example : examples) {
        if (example.text == sign.text && example.position == sign.position) {
            continue;
        }
        const std::pair found(GetDistance(sign.look, example.look), example.GetLetter());
        if (AreAlike(found.second, sign.GetLetter())) {
            own = std::min(own, found.first);
        } else if (found < others.back()) {
            others.back() = found;
            std::ranges::sort(others);
        }
    }
    const auto [distance, kind] = others.back();
    const bool areOneKind = std::ranges::all_of(others, [=](const auto& each) { return each.second == kind; });
    return areOneKind && distance < alike && own > std::max(unlike, 2 * distance) ? kind : sign.GetLetter();
}

/// Whether a sign ends a word before one that begins with a small letter. No point does, but worn commas may look so.
bool IsBeforeSmallLetter(const CSign& sign) {
    const VObj::CUnicodeString& text = sign.text->text;
    const std::size_t next = text.find_first_not_of(u" \n", sign.position + 1);
    return next != text.npos && next > sign.position + 1 && TextLayout::IsSmallLetter(text[next]);
}

/// Whether a sign ends an abbreviation such as "e.g.", whose last point was lost if it looks like a comma.
bool EndsAbbreviation(const CSign& sign) {
    const TextLayout::CRecognizedWord* const word = sign.text->FindWord(static_cast<int32_t>(sign.position));
    return word != nullptr && sign.text->text.find(u'.', static_cast<std::size_t>(word->begin)) < sign.position;
}

}  // namespace

void TellSignsByShape(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage) {
    constexpr int32_t enough = 200;  // of a kind
    const VObj::CArray<CSign> signs = FindSigns(texts, gray, toPage);
    VObj::CArray<CSign> examples;
    VObj::CMap<char16_t, int32_t> counts;
    std::ranges::copy_if(signs, std::back_inserter(examples),
                         [&](const CSign& sign) { return counts[sign.GetLetter()]++ < enough; });
    VObj::CArray<char16_t> kinds;
    std::ranges::transform(signs, std::back_inserter(kinds),
                           [&](const CSign& sign) { return FindKind(sign, examples); });
    for (std::size_t i = 0; i < signs.size(); ++i) {
        const bool isKept = kinds[i] == u'.'   ? IsBeforeSmallLetter(signs[i])
                            : kinds[i] == u',' ? EndsAbbreviation(signs[i])
                                               : false;
        if (!isKept) {
            signs[i].GetLetter() = kinds[i];
        }
    }
}

}  // namespace Recognition
