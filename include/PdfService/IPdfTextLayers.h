#pragma once

#include <PdfService/IPdfDocument.h>

#include <functional>

namespace PdfService {

struct CTextLayerRules {
    /// The first page of the texts gets onto the page with the first index, and so on. Each is there once.
    VObj::CArray<int32_t> pages;
    /// Each page of the texts covers the whole page. Otherwise it keeps its size, and its upper left corner lies in the
    /// page's.
    bool fitsPages = true;
    /// Texts that were there and can't be seen stay on these pages, and go from the others.
    VObj::CArray<int32_t> pagesKeepingTexts;
    bool deletesOtherPages = false;
};

/// "PdfService.TextLayers": puts texts into a PDF file that is there already.
class IPdfTextLayers : public virtual VObj::IObject {
public:
    /// From 0 to 100; may throw to cancel.
    using CProgress = std::function<void(int32_t percent)>;

    /// Writes the source with the texts into the target, which is empty, and without use after an exception. All else
    /// stays as it is, the passwords and permissions, too. What is seen of the texts' pages covers the source's. In a
    /// tagged file each page's texts are a paragraph before all else of the page. Both documents are of no use
    /// afterwards.
    virtual void Inject(IPdfDocument& source, IPdfDocument& texts, const CTextLayerRules& rules,
                        VObj::CBaseFile& target, const CProgress& progress) = 0;
};

}  // namespace PdfService
