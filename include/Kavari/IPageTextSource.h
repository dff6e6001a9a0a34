#pragma once

#include <Ocr/IRecognizerText.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

/// A host that brings the texts of a page, in the place of recognition.
class IPageTextSource : public virtual VObj::IObject {
public:
    /// What the PDF file says that the page comes from, but for what was painted over. Not called for a page without
    /// such a text.
    virtual void SetPageText(TextLayout::ITextStorage& text) = 0;
    /// For each text block of the page: fills `text`, or leaves it empty. Places are those of the page's image.
    virtual void FillBlockText(VObj::CUnicodeStringView blockId, Ocr::IRecognizerText& text) = 0;
};

}  // namespace Kavari
