#include "Text/Formatting.h"

#include <TextLayout/StyleNames.h>

namespace TextLayout {

namespace {

CCharParams WithoutFormatting(const CCharParams& params, CCharParamSet kept) {
    CCharParams plain;
    plain.style = DefaultStyleId;
    plain.Take(params, kept | params.byHand);
    plain.byHand = params.byHand;
    return plain;
}

/// A hyphen at a line's end that was read as one and is marked as asked for by the line's end alone.
bool IsMarkedHyphen(const CParagraph& paragraph, int32_t index) {
    if (paragraph.text[static_cast<std::size_t>(index)] != u'\u00AC' ||
        (index + 1 < paragraph.GetLength() && !IsLineEnd(paragraph.text[static_cast<std::size_t>(index) + 1]))) {
        return false;
    }
    const CRecognizedPlace place = paragraph.places.At(index);
    return place.text != nullptr && place.text->text[static_cast<std::size_t>(place.position)] == u'-';
}

CParagraph WithoutFormatting(const CParagraph& paragraph, CCharParamSet kept) {
    CParagraph plain{paragraph.text, {}, paragraph.places, {}};
    for (const auto& run : paragraph.params.GetRuns()) {
        plain.params.Append(run.end - run.begin, WithoutFormatting(run.value, kept));
    }
    for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
        if (IsMarkedHyphen(paragraph, i)) {
            plain.text[static_cast<std::size_t>(i)] = u'-';
        }
    }
    if (paragraph.format.isByHand) {
        plain.format = paragraph.format;
    }
    return plain;
}

}  // namespace

CTextElement WithoutFormatting(const CTextElement& text) {
    using enum ECharParam;
    const CCharParamSet kept =
        text.hasFileFonts ? CCharParamSet{Suspicious, FontName, Size, Bold, Italic} : CCharParamSet{Suspicious};
    CTextElement plain;
    plain.kind = text.kind == ETextKind::RunningTitle ? ETextKind::Body : text.kind;
    plain.hasFileFonts = text.hasFileFonts;
    for (const auto& paragraph : text.paragraphs) {
        plain.paragraphs.push_back(Share(WithoutFormatting(*paragraph, kept)));
    }
    return plain;
}

}  // namespace TextLayout
