#pragma once

#include <Kavari/IDocumentPages.h>

namespace Kavari {

/// "Kavari.DocumentPagesArray": a list of pages that can be stored, and found again in the same document.
class IDocumentPagesArray : public virtual VObj::IObject {
public:
    /// Adds the pages to those that are there.
    virtual void SetPages(const CDocumentPagesArray& pages) = 0;
    /// A page that the document no longer has is an internal error.
    virtual CDocumentPagesArray GetPages(IDocument& document) const = 0;
};

}  // namespace Kavari
