#pragma once

#include "Document/Batch/BatchSourceImageLock.h"
#include "Portable/PortablePart.h"

namespace Kavari {

class CPortablePageAttributes;

/// The file that pages were made from, on its way into a document. The document gets it with the first of them.
class CPortableSourceFile {
public:
    /// Without a file for null.
    explicit CPortableSourceFile(CPortablePart sourceImage) : part(std::move(sourceImage)) {}

    /// Called under the document's lock.
    CBatchPageSourceImageRef GetReference(CBatch& document, const CPortablePageAttributes& page);

private:
    CPortablePart part;
    /// From the first page on; it keeps the file until a page refers to it.
    VObj::COptional<CBatchSourceImageLock> lock;
    VObj::CGuid id;
    VObj::CUnicodeString password;

    void Register(CBatch& document, const VObj::COptional<VObj::CUnicodeString>& pagePassword);
};

/// Adds a page before another one or, with null, at the end: the whole page or, when it raises, nothing. The document
/// aux data are null when the page has none. A page whose styles didn't come along is synthesised again before its next
/// export.
VObj::CPtr<CBatchPage> AddPortablePage(CBatch& document, const CPortableDocumentPage& parts,
                                       const CPortablePart& documentAuxData, CPortableSourceFile& sourceFile,
                                       const IDocumentPage* nextPage, bool haveStylesCome);

/// To be called once after pages were added.
void MakeStoredIdsUnique(CBatch& document);

/// Replaces what the parts say of a page that is held, and leaves the rest.
void ApplyPortableParts(CBatchPage& page, const CPortableDocumentPage& parts, const CPortablePart& documentAuxData);

}  // namespace Kavari
