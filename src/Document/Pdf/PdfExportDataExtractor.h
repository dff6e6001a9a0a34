#pragma once

#include <Export/IExporter.h>
#include <Kavari/Layout/ILayout.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

/// Finds out which parts of a page's image must stay legible in a PDF file, however the rest is packed: the words that
/// were read in its text blocks.
class CPdfExportDataExtractor {
public:
    /// Both are of the same page, and must outlive this object.
    CPdfExportDataExtractor(ILayout& pageLayout, const TextLayout::ITextStorage& pageTexts)
        : layout(pageLayout), texts(pageTexts) {}

    /// Those with the flag come first: they lie in lines across the page, the others in texts that were turned by a
    /// quarter.
    VObj::CArray<Export::CImportantArea> GetImportantAreas() const;

private:
    ILayout& layout;
    const TextLayout::ITextStorage& texts;
};

}  // namespace Kavari
