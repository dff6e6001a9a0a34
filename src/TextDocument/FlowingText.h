#pragma once

#include <VObj/Base/Text.h>

namespace Kavari {

/// A character of a paragraph whose lines flow.
struct CFlowingChar {
    char16_t letter = 0;
    /// Which character of the paragraph it was. A blank between two lines was the line's end.
    int32_t source = 0;
    /// Whether a line of the page ended behind it.
    bool endsLine = false;

    friend bool operator==(const CFlowingChar&, const CFlowingChar&) = default;
};

/// Makes one line of the lines of paragraphs. Words that a line's end has cut are joined again: a hyphen that was only
/// there for it stands as U+00AC, and goes; the blank behind such a word becomes a U+2028. Other hyphens stay.
class CFlowingText {
public:
    /// Paragraphs come in their order: a word may go on in the next one.
    VObj::CArray<CFlowingChar> Join(VObj::CUnicodeStringView paragraph);

private:
    /// A word was cut, and its other half is not over.
    bool isCut = false;

    void Take(VObj::CUnicodeStringView paragraph, int32_t index, VObj::CArray<CFlowingChar>& made);
};

}  // namespace Kavari
