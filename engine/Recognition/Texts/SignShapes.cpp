#include "Recognition/Texts/SignShapes.h"

#include "Recognition/Texts/DrawnLetters.h"

#include <TextLayout/Letters.h>

#include <algorithm>
#include <array>

namespace Recognition {

namespace {

/// Whether a unit is a sign whose place is known: of two beside each other, as in "etc.;", one may have that of both.
bool IsPlacedSign(const TextLayout::CRecognizedText& text, std::size_t position) {
    constexpr VObj::CUnicodeStringView lowSigns = u".,:;";
    constexpr char16_t firstArrow = u'\u2190';  // and bullets, boxes and the like
    const auto isLow = [&](std::size_t i) {
        return i < text.text.size() && lowSigns.find(text.text[i]) != lowSigns.npos;
    };
    const char16_t sign = text.text[position];
    return sign > u' ' && sign < firstArrow && TextLayout::IsMark(sign) &&
           !(isLow(position) && (isLow(position - 1) || isLow(position + 1)));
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
char16_t FindKind(const CDrawnLetter& sign, const VObj::CArray<CDrawnLetter>& examples) {
    constexpr std::size_t asked = 3;
    constexpr float alike = 0.03f;
    constexpr float unlike = 0.04f;
    std::array<std::pair<float, char16_t>, asked> others;
    others.fill({1.0f, sign.Get()});
    float own = 1;
    for (const CDrawnLetter& example : examples) {
        if (example.text == sign.text && example.position == sign.position) {
            continue;
        }
        const std::pair found(GetDistance(sign.look, example.look), example.Get());
        if (AreAlike(found.second, sign.Get())) {
            own = std::min(own, found.first);
        } else if (found < others.back()) {
            others.back() = found;
            std::ranges::sort(others);
        }
    }
    const auto [distance, kind] = others.back();
    const bool areOneKind = std::ranges::all_of(others, [=](const auto& each) { return each.second == kind; });
    return areOneKind && distance < alike && own > std::max(unlike, 2 * distance) ? kind : sign.Get();
}

/// What the word behind a sign begins with; 0 where none does, or no blank is between them.
char16_t GetNextBeginning(const CDrawnLetter& sign) {
    const VObj::CUnicodeString& text = sign.text->text;
    const std::size_t next = text.find_first_not_of(u" \n", sign.position + 1);
    return next != text.npos && next > sign.position + 1 ? text[next] : u'\0';
}

/// Whether a sign ends a word before one that begins with a small letter. No point does, but worn commas may look so.
bool IsBeforeSmallLetter(const CDrawnLetter& sign) {
    return TextLayout::IsSmallLetter(GetNextBeginning(sign));
}

/// Whether a sign ends an abbreviation such as "e.g.", whose last point was lost if it looks like a comma.
bool EndsAbbreviation(const CDrawnLetter& sign) {
    const TextLayout::CRecognizedWord* const word = sign.text->FindWord(static_cast<int32_t>(sign.position));
    return word != nullptr && sign.text->text.find(u'.', static_cast<std::size_t>(word->begin)) < sign.position;
}

/// Whether a comma stands before a capital, so that it may be a misread point. Those between numbers may be worn.
bool MayBePoint(const CDrawnLetter& sign) {
    return sign.Get() == u',' && TextLayout::IsCapital(GetNextBeginning(sign));
}

/// Whether a comma looks like the points of its page, and less like the commas before small letters, which are sure.
/// Others may be misread as well.
bool IsLikePoints(const CDrawnLetter& sign, const VObj::CArray<CDrawnLetter>& examples) {
    constexpr std::size_t asked = 3;
    constexpr float alike = 0.1f;
    std::array<float, asked> points;
    std::array<float, asked> commas;
    points.fill(1);
    commas.fill(1);
    for (const CDrawnLetter& example : examples) {
        const bool isPoint = example.Get() == u'.';
        if (isPoint || (example.Get() == u',' && IsBeforeSmallLetter(example))) {
            std::array<float, asked>& nearest = isPoint ? points : commas;
            nearest.back() = std::min(nearest.back(), GetDistance(sign.look, example.look));
            std::ranges::sort(nearest);
        }
    }
    return commas.back() < 1 && points.back() < alike && points.back() * 3 < commas.back() * 2;
}

/// The commas that are points. Where many would be, the print is too faint to tell the two apart.
VObj::CArray<bool> FindMisreadPoints(const VObj::CArray<CDrawnLetter>& signs,
                                     const VObj::CArray<CDrawnLetter>& examples) {
    VObj::CArray<bool> found;
    std::ranges::transform(signs, std::back_inserter(found),
                           [&](const CDrawnLetter& sign) { return MayBePoint(sign) && IsLikePoints(sign, examples); });
    const auto sure = std::ranges::count_if(
        signs, [](const CDrawnLetter& sign) { return sign.Get() == u',' && IsBeforeSmallLetter(sign); });
    if (std::ranges::count(found, true) * 2 > sure) {
        found.assign(signs.size(), false);
    }
    return found;
}

}  // namespace

void TellSignsByShape(std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage) {
    constexpr int32_t enough = 200;  // of a kind
    const VObj::CArray<CDrawnLetter> signs = DrawLetters(texts, gray, toPage, IsPlacedSign);
    VObj::CArray<CDrawnLetter> examples;
    VObj::CMap<char16_t, int32_t> counts;
    std::ranges::copy_if(signs, std::back_inserter(examples),
                         [&](const CDrawnLetter& sign) { return counts[sign.Get()]++ < enough; });
    VObj::CArray<char16_t> kinds;
    std::ranges::transform(signs, std::back_inserter(kinds),
                           [&](const CDrawnLetter& sign) { return FindKind(sign, examples); });
    const VObj::CArray<bool> arePoints = FindMisreadPoints(signs, examples);
    for (std::size_t i = 0; i < signs.size(); ++i) {
        if (arePoints[i]) {
            kinds[i] = u'.';
        }
        const bool isKept = kinds[i] == u'.'   ? IsBeforeSmallLetter(signs[i])
                            : kinds[i] == u',' ? EndsAbbreviation(signs[i])
                                               : false;
        if (!isKept) {
            signs[i].Get() = kinds[i];
        }
    }
}

}  // namespace Recognition
