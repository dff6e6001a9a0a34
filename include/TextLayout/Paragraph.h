#pragma once

#include <Kavari/BlockColor.h>
#include <TextLayout/RecognizedText.h>
#include <TextLayout/Runs.h>

#include <VObj/Base/Enum.h>

#include <memory>
#include <tuple>

/// Paragraphs: plain values, which never change once they stand in a text.
namespace TextLayout {

/// Names the fields of `CCharParams`, in their order.
VOBJ_ENUM(ECharParam, 15, Style, FontName, Size, Spacing, Scaling, Bold, Italic, Underlined, StruckOut, SmallCapitals,
          Subscript, Superscript, TextColor, BackgroundColor, Suspicious);
using CCharParamSet = VObj::CEnumSet<ECharParam>;

/// How a character looks, and what is known of it.
struct CCharParams {
    /// A character style. The plain one has the id of its paragraph style.
    VObj::CGuid style;
    /// Empty while nobody has found out the font, as a size of 0.
    VObj::CUnicodeString fontName;
    /// In 1/20 pt, as is the spacing.
    int32_t size = 0;
    int32_t spacing = 0;
    /// In 1/10 per cent.
    int32_t scaling = 1000;
    bool isBold = false;
    bool isItalic = false;
    bool isUnderlined = false;
    bool isStruckOut = false;
    bool isSmallCapitals = false;
    bool isSubscript = false;
    bool isSuperscript = false;
    Kavari::CBlockColor textColor = Kavari::NoColor;
    Kavari::CBlockColor backgroundColor = Kavari::NoColor;
    /// Recognised, but not for certain, and seen by nobody since.
    bool isSuspicious = false;
    /// The fields that somebody has set: synthesis leaves them alone. Never `Suspicious`.
    CCharParamSet byHand;

    /// In the order of `ECharParam`.
    static auto FieldsOf(auto& params) {
        return std::tie(params.style, params.fontName, params.size, params.spacing, params.scaling, params.isBold,
                        params.isItalic, params.isUnderlined, params.isStruckOut, params.isSmallCapitals,
                        params.isSubscript, params.isSuperscript, params.textColor, params.backgroundColor,
                        params.isSuspicious);
    }

    /// Takes over the named fields.
    void Take(const CCharParams& other, CCharParamSet fields) {
        int32_t index = 0;
        const auto take = [&](auto& field, const auto& source) {
            if (fields.Has(static_cast<ECharParam>(index++))) {
                field = source;
            }
        };
        std::apply(
            [&](auto&... field) {
                std::apply([&](const auto&... source) { (take(field, source), ...); }, FieldsOf(other));
            },
            FieldsOf(*this));
    }
    bool IsEqual(const CCharParams& other, CCharParamSet fields) const {
        CCharParams changed = *this;
        changed.Take(other, fields);
        return changed == *this;
    }

    /// The fields; since form 1 also which are set by hand.
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive, int32_t form = CurrentTextForm) {
        std::apply([&](auto&... field) { archive.Serialize(field...); }, FieldsOf(*this));
        if (form >= 1) {
            archive.Serialize(byHand);
        }
    }
    friend bool operator==(const CCharParams&, const CCharParams&) = default;
    friend auto operator<=>(const CCharParams& a, const CCharParams& b) {
        return std::pair(FieldsOf(a), a.byHand.GetWords()) <=> std::pair(FieldsOf(b), b.byHand.GetWords());
    }
};

VOBJ_ENUM(EAlignment, 3, Left, Center, Right);
/// Whether lines are stretched to both edges, and what becomes of the last one.
VOBJ_ENUM(EJustification, 5, None, LastLineLeft, LastLineCentered, LastLineRight, LastLineToo);

struct CParagraphFormat {
    EAlignment alignment = EAlignment::Left;
    EJustification justification = EJustification::None;
    /// Of the first line from the others; in 1/100 pt, as is the distance between lines.
    int32_t firstLineIndent = 0;
    VObj::COptional<int32_t> lineSpacing;
    Kavari::CBlockColor backgroundColor = Kavari::NoColor;
    /// From 0 to 100, or -1 for what goes on behind a list; nothing where there is no list.
    VObj::COptional<int32_t> listLevel;
    /// Of all lines but the first, from the edge of their column; in 1/100 pt, as is the room above.
    int32_t indent = 0;
    int32_t spaceBefore = 0;
    /// Continues the paragraph before it in the main text, across the end of a block, a column or a page.
    bool goesOn = false;
    /// Somebody has set the format: synthesis leaves it alone.
    bool isByHand = false;

    /// The fields; the last four since form 1.
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive, int32_t form = CurrentTextForm) {
        archive.Serialize(alignment, justification, firstLineIndent, lineSpacing, backgroundColor, listLevel);
        archive.Check(!listLevel || (*listLevel >= -1 && *listLevel <= 100));
        if (form >= 1) {
            archive.Serialize(indent, spaceBefore, goesOn, isByHand);
        }
    }
    friend auto operator<=>(const CParagraphFormat&, const CParagraphFormat&) = default;
};

/// Where on a page a character was read. Those of one recognised text that follow each other there make one run.
struct CRecognizedPlace {
    /// Null for a character that somebody has typed.
    std::shared_ptr<const CRecognizedText> text;
    int32_t position = -1;

    friend CRecognizedPlace Advance(const CRecognizedPlace& place, int32_t count) {
        return place.text != nullptr ? CRecognizedPlace{place.text, place.position + count} : place;
    }
    friend bool operator==(const CRecognizedPlace& a, const CRecognizedPlace& b) {
        return a.position == b.position &&
               (a.text == b.text || (a.text != nullptr && b.text != nullptr && *a.text == *b.text));
    }
};

constexpr bool IsLineEnd(char16_t unit) {
    return unit == u'\n' || unit == u'\u2028';
}

struct CParagraph {
    /// A U+000A or U+2028 ends each line but the last one.
    VObj::CUnicodeString text;
    /// Both have a value for each unit of the text.
    TRuns<CCharParams> params;
    TRuns<CRecognizedPlace> places;
    CParagraphFormat format;

    int32_t GetLength() const noexcept { return static_cast<int32_t>(text.size()); }
    /// An empty paragraph has one line.
    int32_t GetLineCount() const { return static_cast<int32_t>(std::ranges::count_if(text, IsLineEnd)) + 1; }
    /// Up to where these fields are as at the given character.
    int32_t FindRunEnd(int32_t from, CCharParamSet fields) const {
        const auto& runs = params.GetRuns();
        const auto first = std::ranges::upper_bound(runs, from, {}, &TRuns<CCharParams>::CRun::end);
        const auto end = std::find_if_not(first, runs.end(),
                                          [&](const auto& run) { return run.value.IsEqual(first->value, fields); });
        return end != runs.end() ? end->begin : GetLength();
    }

    void Append(VObj::CUnicodeStringView characters, const CCharParams& charParams,
                const CRecognizedPlace& place = {}) {
        const auto length = static_cast<int32_t>(characters.size());
        text += characters;
        params.Append(length, charParams);
        places.Append(length, place);
    }
    void Append(const CParagraph& other) {
        text += other.text;
        params.Append(other.params);
        places.Append(other.places);
    }
    /// From one character up to another, with the paragraph's format.
    CParagraph Part(int32_t from, int32_t to) const {
        return {text.substr(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from)), params.Part(from, to),
                places.Part(from, to), format};
    }

    friend bool operator==(const CParagraph&, const CParagraph&) = default;
};

using CParagraphs = VObj::CArray<std::shared_ptr<const CParagraph>>;

/// Where the first letter stands that was read on the page; nothing without one.
inline VObj::COptional<VObj::CRect> FindFirstRect(const CParagraph& paragraph) {
    for (const auto& run : paragraph.places.GetRuns()) {
        for (int32_t i = 0; run.value.text != nullptr && i < run.end - run.begin; ++i) {
            const VObj::CRect& rect = run.value.text->chars[static_cast<std::size_t>(run.value.position + i)].rect;
            if (!rect.IsEmpty()) {
                return rect;
            }
        }
    }
    return std::nullopt;
}

}  // namespace TextLayout
