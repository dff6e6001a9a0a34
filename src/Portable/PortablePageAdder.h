#pragma once

#include "Document/Batch/BatchSourceImageLock.h"
#include "Portable/PortablePart.h"

#include <future>

namespace Kavari {

class CBatchPageCreator;
class CPortablePageAttributes;
class CPortablePageOcrData;

/// The file that pages were made from, on its way into a document. The document gets it with the first of them.
class CPortableSourceFile {
public:
    /// Without a file for null.
    explicit CPortableSourceFile(CPortablePart sourceImage) : part(std::move(sourceImage)) {}

    /// What is in memory until the document gets it.
    int64_t GetWaitingBytes() const;

    /// Called under the document's lock.
    CBatchPageSourceImageRef GetReference(CBatch& document, const CPortablePageAttributes& page);

private:
    /// Until the document has the file.
    CPortablePart part;
    /// From the first page on; it keeps the file until a page refers to it.
    VObj::COptional<CBatchSourceImageLock> lock;
    VObj::CGuid id;
    VObj::CUnicodeString password;

    void Register(CBatch& document, const VObj::COptional<VObj::CUnicodeString>& pagePassword);
};

/// Adds pages before another one or, with null, at the end. Those that come one after the other are checked first and
/// then stored together: that way the disk is waited for and the document's header is written once for many.
class CPortablePageAdder {
public:
    /// A page whose styles don't come along is synthesised again before its next export.
    CPortablePageAdder(CBatch& targetDocument, const IDocumentPage* followingPage, bool doStylesCome);
    ~CPortablePageAdder();

    /// Opens the page's parts; its items are checked meanwhile, and `Flush` raises what is wrong with them before it
    /// stores anything. The document aux data are null when the page has none, and the source file may be null;
    /// it must outlive `Flush`.
    void Add(const CPortableDocumentPage& parts, const CPortablePart& documentAuxData, CPortableSourceFile* sourceFile);
    /// Stores the pages that still wait: all of them or, when it raises, none. Answers the last one.
    VObj::CPtr<CBatchPage> Flush();

    /// For the source file.
    struct CPage;

private:
    CBatch& document;
    const VObj::CPtr<const IDocumentPage> nextPage;
    const bool haveStylesCome;
    VObj::CArray<CPage> waiting;
    int64_t waitingBytes = 0;
    /// Of those that wait.
    VObj::CArray<VObj::CPtr<CPortablePageOcrData>> unchecked;
    VObj::CArray<std::future<void>> checks;

    VObj::CPtr<CBatchPage> CreatePage(CBatchPageCreator& creator, const CPage& content, CPageId id);
};

/// To be called once after pages were added.
void MakeStoredIdsUnique(CBatch& document);
/// The same for what the document's options want to know of the pages' PDF files: their fonts and attachments.
void LookIntoPdfFiles(CBatch& document, const CBatchPagesArray& pages);

/// Replaces what the parts say of a page that is held, and leaves the rest.
void ApplyPortableParts(CBatchPage& page, const CPortableDocumentPage& parts, const CPortablePart& documentAuxData);

}  // namespace Kavari
