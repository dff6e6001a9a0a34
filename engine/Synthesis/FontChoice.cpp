#include "Synthesis/FontChoice.h"

#include "FontSupport/FontNames.h"

#include <TextLayout/Letters.h>

#include <array>

namespace Synthesis {

namespace {

using TextLayout::EFace;

/// In the order of `EScript`, and there of `EFace`.
constexpr std::array<VObj::CUnicodeStringView, 3> UsualFonts[] = {
    {u"Times New Roman", u"Arial", u"Courier New"},
    {u"SimSun", u"SimHei", u"SimSun"},
    {u"MS Mincho", u"MS Gothic", u"MS Mincho"},
    {u"Batang", u"Malgun Gothic", u"Batang"},
    {u"David", u"Arial", u"David"},
    {u"Angsana New", u"Cordia New", u"Angsana New"},
    {u"Sylfaen", u"Sylfaen", u"Sylfaen"},
};

/// Where the letters of a script lie, in their order. What lies between them is European.
struct CLetterRange {
    char16_t first;
    char16_t last;
    EScript script;
};
constexpr CLetterRange LetterRanges[] = {
    {u'\u0530', u'\u058F', EScript::Armenian}, {u'\u0590', u'\u05FF', EScript::Hebrew},
    {u'\u0E00', u'\u0E7F', EScript::Thai},     {u'\u1100', u'\u11FF', EScript::Korean},
    {u'\u3040', u'\u30FF', EScript::Japanese}, {u'\u3130', u'\u318F', EScript::Korean},
    {u'\u3400', u'\u9FFF', EScript::Chinese},  {u'\uAC00', u'\uD7AF', EScript::Korean},
    {u'\uF900', u'\uFAFF', EScript::Chinese},  {u'\uFB13', u'\uFB17', EScript::Armenian},
    {u'\uFB1D', u'\uFB4F', EScript::Hebrew},
};

EScript ScriptOf(char16_t letter) {
    if (letter < LetterRanges[0].first) {
        return EScript::European;
    }
    const auto range = std::ranges::lower_bound(LetterRanges, letter, {}, &CLetterRange::last);
    return range != std::end(LetterRanges) && range->first <= letter ? range->script : EScript::European;
}

}  // namespace

EScript FindScript(VObj::CUnicodeStringView text, VObj::CUnicodeStringView language) {
    std::array<int32_t, std::size(UsualFonts)> counts{};
    const auto countOf = [&](EScript script) -> int32_t& { return counts[static_cast<std::size_t>(script)]; };
    for (const char16_t unit : text) {
        countOf(ScriptOf(unit)) += TextLayout::IsLetter(unit) ? 1 : 0;
    }
    const bool isJapanese = countOf(EScript::Japanese) > 0 || language.starts_with(u"Japanese");
    const bool isKorean = countOf(EScript::Korean) > 0 || language.starts_with(u"Korean");
    if (isJapanese || isKorean) {
        countOf(isJapanese ? EScript::Japanese : EScript::Korean) += std::exchange(countOf(EScript::Chinese), 0);
    }
    return static_cast<EScript>(std::ranges::max_element(counts) - counts.begin());
}

bool CFontChoice::IsAllowed(VObj::CUnicodeStringView name) const {
    return !allowed || std::ranges::any_of(*allowed, [&](const VObj::CUnicodeString& known) {
        return Fonts::IsSameFamily(known, name);
    });
}

VObj::CUnicodeString CFontChoice::Choose(EScript script, EFace face) const {
    const auto& usual = UsualFonts[static_cast<std::size_t>(script)];
    const VObj::CUnicodeStringView wanted = usual[static_cast<std::size_t>(face)];
    if (IsAllowed(wanted)) {
        return VObj::CUnicodeString(wanted);
    }
    const auto other = std::ranges::find_if(usual, [this](auto name) { return IsAllowed(name); });
    return other != usual.end() ? VObj::CUnicodeString(*other)
           : !allowed->empty()  ? allowed->front()
                                : VObj::CUnicodeString(wanted);
}

/// What is wider still has room between its letters, and what is narrower still can be condensed.
const COtherFont* CFontChoice::FindOtherFont(EFace face, double width) const {
    static constexpr std::pair<EFace, COtherFont> fonts[] = {{EFace::Serif, {u"Bookman Old Style", 1.24, 0.94}},
                                                             {EFace::Sans, {u"Verdana", 1.135, 0.97}},
                                                             {EFace::Sans, {u"Arial Narrow", 0.82, 1}}};
    const auto* const found = std::ranges::find_if(fonts, [&](const auto& each) {
        const double own = each.second.width * each.second.size;
        const double nearest = (1 + 2 * own) / 3;
        const bool isAsWide = own > 1 ? width >= nearest && width <= 1.1 * own : width <= nearest && width >= 0.9 * own;
        return each.first == face && isAsWide && IsAllowed(each.second.name);
    });
    return found != std::end(fonts) ? &found->second : nullptr;
}

}  // namespace Synthesis
