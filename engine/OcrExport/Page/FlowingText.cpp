#include "OcrExport/Page/FlowingText.h"

#include "OcrExport/Page/Addresses.h"
#include "OcrExport/Page/OfficeFonts.h"

#include <TextLayout/Letters.h>

namespace OcrExport {

namespace {

using TextLayout::CCharParams;
using TextLayout::ECharParam;
using TextLayout::IsSmallLetter;

constexpr char16_t SoftHyphen = u'\u00AD';
constexpr char16_t Dash = u'\u2014';

/// What stands between two lines when they become one: a hyphen that goes, or a blank that comes.
struct CJoint {
    bool dropsHyphen = false;
    bool needsBlank = true;
};

CJoint JoinAt(VObj::CUnicodeStringView text, std::size_t lineEnd, bool isSynthesised) {
    const char16_t last = lineEnd > 0 ? text[lineEnd - 1] : u' ';
    const char16_t beforeLast = lineEnd > 1 ? text[lineEnd - 2] : u' ';
    const char16_t next = lineEnd + 1 < text.size() ? text[lineEnd + 1] : u' ';
    if (last == u'-' && next != u' ' && TextLayout::BeginsWithConjunction(text.substr(lineEnd + 1))) {
        return {false, true};
    }
    if (last == SoftHyphen || last == LineHyphen ||
        (last == u'-' && !isSynthesised && IsSmallLetter(beforeLast) && IsSmallLetter(next))) {
        return {true, false};
    }
    const bool isInNumber = last == u'\u2013' && TextLayout::IsDigit(beforeLast) && TextLayout::IsDigit(next);
    const bool isBehindSlash = last == u'/' && beforeLast != u' ';  // as in "and/or"
    const char16_t behindNext = lineEnd + 2 < text.size() ? text[lineEnd + 2] : u' ';
    const bool isBesideDash = (last == Dash && TextLayout::IsLetter(beforeLast)) ||  // as in "once—twice"
                              (next == Dash && TextLayout::IsLetter(last) && TextLayout::IsLetter(behindNext));
    const bool areJoined = isInNumber || isBehindSlash || isBesideDash ||
                           (TextLayout::IsWithoutBlanks(last) && TextLayout::IsWithoutBlanks(next));
    return {false, last != u'-' && last != u' ' && next != u' ' && !areJoined};
}

class CRunMaker {
public:
    CRunMaker(const CLooks& paragraphLooks, const CReadingRules& readingRules)
        : looks(paragraphLooks), rules(readingRules) {}

    void Add(VObj::CUnicodeStringView text, const CCharParams& params, EChange change = EChange::None) {
        VObj::CUnicodeString written(text);
        if (!rules.keepsSoftHyphens) {
            std::erase(written, SoftHyphen);
        }
        if (written.empty()) {
            return;
        }
        CCharParams shown = looks.GetShown(params, text);
        if (runs.empty() || runs.back().params != shown || runs.back().change != change) {
            runs.push_back({.text = {}, .params = std::move(shown), .change = change});
        }
        runs.back().text += written;
    }
    VObj::CArray<CRun> Take() { return std::move(runs); }

private:
    const CLooks& looks;
    const CReadingRules& rules;
    VObj::CArray<CRun> runs;
};

/// Walks through the changes of a paragraph with its text.
class CChangeReader {
public:
    explicit CChangeReader(std::span<const CParagraphChange> paragraphChanges) : changes(paragraphChanges) {}

    /// The old text that goes before a place; nothing when there is no more.
    const VObj::CUnicodeString* TakeOldText(int32_t place) {
        if (next == changes.size() || changes[next].begin > place) {
            return nullptr;
        }
        insertedEnd = std::max(insertedEnd, changes[next].end);
        return &changes[next++].oldText;
    }
    EChange GetChange(int32_t place) const { return place < insertedEnd ? EChange::Inserted : EChange::None; }
    /// Up to where characters from there on are of one kind.
    int32_t GetEnd(int32_t place, int32_t end) const {
        const int32_t nextBegin = next < changes.size() ? changes[next].begin : end;
        return std::min({end, nextBegin, place < insertedEnd ? insertedEnd : end});
    }

private:
    const std::span<const CParagraphChange> changes;
    std::size_t next = 0;
    int32_t insertedEnd = 0;
};

/// Cuts runs where an address begins or ends. One whose letters change their looks inside is passed over.
VObj::CArray<CRun> MarkLinks(const VObj::CArray<CRun>& runs, Kavari::CBlockColor color) {
    VObj::CArray<CRun> marked;
    for (const CRun& run : runs) {
        const VObj::CUnicodeStringView text = run.text;
        std::size_t done = 0;
        const auto take = [&](std::size_t end, VObj::CUnicodeString link) {
            if (end > done) {
                CRun& part = marked.emplace_back(CRun{.text = VObj::CUnicodeString(text.substr(done, end - done)),
                                                      .params = run.params,
                                                      .link = std::move(link),
                                                      .change = run.change});
                if (!part.link.empty() && color != Kavari::NoColor) {
                    part.params.textColor = color;
                    part.params.isUnderlined = true;
                }
                done = end;
            }
        };
        for (std::size_t at = 0; at < text.size();) {
            const std::size_t end = std::min(text.find_first_of(u" \n", at), text.size());
            if (auto address = FindAddress(text.substr(at, end - at))) {
                take(at + address->begin, {});
                take(at + address->begin + address->length, std::move(address->target));
            }
            at = end + 1;
        }
        take(text.size(), {});
    }
    return marked;
}

/// Leaves a text the ground that is to be written behind it, and the colour that can be seen on it.
void ApplyMode(Kavari::TBackgroundColorMode mode, TextLayout::CCharParams& params) {
    using Kavari::TBackgroundColorMode;
    if (params.backgroundColor == Kavari::NoColor) {
        return;
    }
    const bool hasLightText = params.textColor != Kavari::NoColor && params.textColor.IsLight();
    if (mode == TBackgroundColorMode::DontSave || (mode == TBackgroundColorMode::ColorForInverted && !hasLightText)) {
        params.backgroundColor = Kavari::NoColor;
        params.textColor = hasLightText ? Kavari::NoColor : params.textColor;
    } else if (mode == TBackgroundColorMode::BlackWhite) {
        params.backgroundColor =
            params.backgroundColor.IsLight() && !hasLightText ? Kavari::WhiteColor : Kavari::BlackColor;
    }
}

/// Whether it has letters that no European language is written in. Programs find fonts with them by themselves.
bool HasOtherScript(VObj::CUnicodeStringView text) {
    return std::ranges::any_of(text, [](char16_t unit) {
        return (unit >= u'\u0590' && unit < u'\u1E00') || (unit >= u'\u2E80' && unit < u'\uE000');
    });
}

/// Whether a font has none of these letters but other signs in their places. A file may write a "x" with it that looks
/// like the sign between two measures, and tell which sign that is.
bool ShowsOtherSigns(VObj::CUnicodeStringView font, VObj::CUnicodeStringView text) {
    constexpr VObj::CUnicodeStringView fontsOfSigns[] = {u"Symbol", u"Webdings", u"Wingdings", u"ZapfDingbats"};
    return std::ranges::any_of(fontsOfSigns, [&](VObj::CUnicodeStringView each) { return font.starts_with(each); }) &&
           std::ranges::none_of(text, [](char16_t unit) { return unit >= u'\uF000' && unit < u'\uF100'; });
}

}  // namespace

CCharParams CLooks::GetShown(const CCharParams& params, VObj::CUnicodeStringView letters) const {
    CCharParams shown;
    shown.Take(params, rules.params);
    shown.size = shown.size > 0 ? shown.size : size;
    const bool isChosen = params.byHand.Has(ECharParam::FontName) || params.byHand.Has(ECharParam::Style);
    if (shown.fontName.empty() || (!isChosen && ShowsOtherSigns(shown.fontName, letters))) {
        shown.fontName = rules.defaultFont;
    }
    if (!isChosen && !HasOtherScript(letters)) {
        UseOfficeFont(shown, rules.allowedFonts);
    }
    if (!rules.keepsColors) {
        shown.textColor = shown.backgroundColor = Kavari::NoColor;
    }
    ApplyMode(rules.backgroundColors, shown);
    if (params.isSuspicious) {
        shown.textColor = rules.doubtfulText != Kavari::NoColor ? rules.doubtfulText : shown.textColor;
        shown.backgroundColor =
            rules.doubtfulBackground != Kavari::NoColor ? rules.doubtfulBackground : shown.backgroundColor;
    }
    shown.isSuspicious = false;
    return shown;
}

bool BreaksWord(const TextLayout::CParagraph& paragraph, int32_t lineEnd) {
    return lineEnd > 0 && JoinAt(paragraph.text, static_cast<std::size_t>(lineEnd),
                                 IsSynthesised(paragraph.params.GetRun(lineEnd - 1).value))
                              .dropsHyphen;
}

VObj::CArray<CRun> MakeRuns(const TextLayout::CParagraph& paragraph, const CLooks& looks, const CReadingRules& rules,
                            std::span<const CParagraphChange> changes) {
    const VObj::CUnicodeStringView text = paragraph.text;
    CRunMaker maker(looks, rules);
    CChangeReader reader(changes);
    std::size_t from = 0;
    const auto addOldTexts = [&](std::size_t place) {
        while (const VObj::CUnicodeString* const oldText = reader.TakeOldText(static_cast<int32_t>(place))) {
            const int32_t last = std::min(static_cast<int32_t>(place), paragraph.GetLength() - 1);
            maker.Add(*oldText, last >= 0 ? paragraph.params.At(last) : CCharParams(), EChange::Deleted);
        }
    };
    const auto addUpTo = [&](std::size_t end) {
        while (from < end) {
            addOldTexts(from);
            const auto place = static_cast<int32_t>(from);
            const auto& run = paragraph.params.GetRun(place);
            const auto runEnd =
                static_cast<std::size_t>(reader.GetEnd(place, std::min(run.end, static_cast<int32_t>(end))));
            maker.Add(text.substr(from, runEnd - from), run.value, reader.GetChange(place));
            from = runEnd;
        }
    };
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!TextLayout::IsLineEnd(text[at])) {
            continue;
        }
        const CCharParams& params = paragraph.params.GetRun(static_cast<int32_t>(at)).value;
        const CJoint joint = JoinAt(text, at, IsSynthesised(params));
        const VObj::CUnicodeStringView hyphen = rules.keepsLines ? u"-" : rules.keepsSoftHyphens ? u"\u00AD" : u"";
        addUpTo(at - (joint.dropsHyphen ? 1 : 0));
        maker.Add(joint.dropsHyphen ? hyphen : u"", params);
        maker.Add(rules.keepsLines ? u"\n" : joint.needsBlank ? u" " : u"", params);
        from = at + 1;
    }
    const bool breaksWord = text.ends_with(LineHyphen);
    addUpTo(text.size() - (breaksWord ? 1 : 0));
    addOldTexts(text.size());
    maker.Add(breaksWord ? u"-" : u"", text.empty() ? CCharParams() : paragraph.params.At(paragraph.GetLength() - 1));
    VObj::CArray<CRun> runs = maker.Take();
    return rules.findsLinks ? MarkLinks(runs, rules.linkColor) : runs;
}

}  // namespace OcrExport
