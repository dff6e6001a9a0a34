#pragma once

#include "Pdf/PageContent.h"

namespace PdfService {

/// Takes away the text that a page has but doesn't show: that of an earlier recognition, mostly. Texts of another kind
/// than are left go, too. All else that is seen stays as it was, and so do other pages. A page whose content can't be
/// understood keeps its text.
void RemoveHiddenText(QPDFPageObjectHelper page, ETexts left = ETexts::AllSeen);

}  // namespace PdfService
