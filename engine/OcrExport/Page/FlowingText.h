#pragma once

#include "OcrExport/Page/PageReading.h"
#include "Text/PlacedText.h"

/// Text that flows: words whole again that a line's end has cut, and addresses found.
namespace OcrExport {

using TextLayout::LineHyphen;

/// Only synthesis finds out how letters look.
inline bool IsSynthesised(const TextLayout::CCharParams& params) {
    return params.size > 0;
}

/// Whether the hyphen before the end of a line, or of the text, is there only because the word goes on.
bool BreaksWord(const TextLayout::CParagraph& paragraph, int32_t lineEnd);

/// How characters of a paragraph are written.
class CLooks {
public:
    /// The size is for characters that have none.
    CLooks(int32_t unknownSize, const CReadingRules& readingRules) : size(unknownSize), rules(readingRules) {}

    TextLayout::CCharParams GetShown(const TextLayout::CCharParams& params, VObj::CUnicodeStringView letters) const;

private:
    const int32_t size;
    const CReadingRules& rules;
};

/// Characters of a paragraph that came in the place of an old text. Either may be missing.
struct CParagraphChange {
    int32_t begin = 0;
    int32_t end = 0;
    VObj::CUnicodeString oldText;
};

/// The changes must be in order.
VObj::CArray<CRun> MakeRuns(const TextLayout::CParagraph& paragraph, const CLooks& looks, const CReadingRules& rules,
                            std::span<const CParagraphChange> changes = {});

}  // namespace OcrExport
