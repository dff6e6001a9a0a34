#pragma once

#include "Recognition/Report.h"
#include "Recognition/SessionPage.h"

#include <DocumentProcessing/Blocks.h>

namespace Recognition {

using CReadTexts = VObj::CArray<const TextLayout::CRecognizedText*>;

/// Says why a page was read badly, as far as its letters and words show that, and nothing of one that was read well.
/// The texts are those that were recognised; the block stands for all that they were read from.
void GiveTips(CPage& page, DocumentProcessing::ITextBlock& block, const CReadTexts& texts, CReport& report);

}  // namespace Recognition
