#pragma once

#include <Synthesis/Params.h>
#include <TextLayout/Paragraph.h>

namespace TextLayout {

/// Makes paragraphs of a recognised text: one of each line, with as many blanks as its gaps are wide or without, or
/// those that begin with these lines. They are in the default style; doubtful characters are suspicious.
CParagraphs ExtractParagraphs(std::shared_ptr<const CRecognizedText> text, const VObj::CArray<bool>& starts,
                              Synthesis::TParagraphExtraction extraction);

}  // namespace TextLayout
