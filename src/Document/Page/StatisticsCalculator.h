#pragma once

#include <Kavari/Layout/ILayout.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

/// Counts the characters of the texts that stand in a layout's blocks, without line ends.
class CStatisticsCalculator {
public:
    CStatisticsCalculator(ILayout& countedLayout, TextLayout::ITextStorage& countedTexts) noexcept
        : layout(countedLayout), texts(countedTexts) {}

    /// Counts anew.
    void Calculate();
    int32_t GetCharCount() const noexcept { return charCount; }
    /// Those that recognition was not sure of.
    int32_t GetSuspiciousCharCount() const noexcept { return suspiciousCharCount; }

private:
    ILayout& layout;
    TextLayout::ITextStorage& texts;
    int32_t charCount = 0;
    int32_t suspiciousCharCount = 0;

    void Count(const TextLayout::CParagraph& paragraph);
};

}  // namespace Kavari
