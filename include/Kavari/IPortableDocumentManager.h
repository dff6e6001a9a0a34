#pragma once

#include <Kavari/IDocument.h>
#include <Kavari/PortableParts.h>

/// Documents taken apart into pieces that can be stored, sent and put together again elsewhere, with all that was
/// recognised.
namespace Kavari {

/// An object in stored form, "Kavari.BufferedObject". Null for a part that isn't there.
using CPortablePart = VObj::CPtr<VObj::IObject>;

/// The parts as `IPortableDocumentPartsProvider` knows them.
VOBJ_ENUM(TPortablePagePartKind, 7, Attributes, ImageDocument, OcrData, PageAuxData, DocumentAuxData, SourceImage,
          PropertySet);

/// Each part holds the object of PortableParts.h with that name.
struct CPortableDocumentPage {
    CPortablePart attributes;
    CPortablePart imageDocument;
    CPortablePart ocrData;
    CPortablePart pageAuxData;
    // In the lists of the document; -1 for none.
    int32_t documentAuxDataIndex = -1;
    int32_t sourceImageIndex = -1;
    CPortablePart propertySet;
};

struct CPortableDocument {
    VObj::CArray<CPortableDocumentPage> pages;
    /// "Kavari.DocumentOptions"
    CPortablePart options;
    CPortablePart ocrData;
    // Shared by the pages that come from one file.
    VObj::CArray<CPortablePart> documentAuxData;
    VObj::CArray<CPortablePart> sourceImages;
};

/// What a single page has of those lists.
struct CPortablePageSources {
    CPortablePart documentAuxData;
    CPortablePart sourceImage;
};

struct CSinglePortablePage {
    CPortableDocumentPage page;
    CPortablePageSources sources;
};

/// The file that pages were made from is left behind unless it is asked for, as is the password that opens it. It still
/// shows what was painted over, of which there is a warning.
VOBJ_ENUM(TPortableDataFlag, 3, SourcePassword = 1, SourceImages);
using CPortableDataFlags = VObj::CEnumSet<TPortableDataFlag>;

/// A page on its way into a PDF file that is written in two stages (IExportPagePreprocessor.h).
struct CExportPageParts {
    CPortablePart imageDocument;
    CPortablePart ocrData;
    CPortablePart options;
    CPortablePart attributes;
    /// Null when the page has none.
    CPortablePart sourceImage;
    /// What the texts of all pages share, by which headings are known. Without it, pages have none.
    CPortablePart documentData = nullptr;
};

/// The host's: gives the parts that a portable document leaves out, so that they need not be in memory all at once.
class IPortableDocumentPartsProvider : public virtual VObj::IObject {
public:
    /// The index is that of the page in its portable document. Null for a part that isn't there.
    virtual CPortablePart GetPortablePart(int32_t pageIndex, TPortablePagePartKind kind) = 0;
};

/// "Kavari.PortableDocumentManager". Documents must be open. It works on the caller's thread.
///
/// What is put into a document may come from anybody: data that are damaged, or made to do harm, raise ERR_BAD_ARCHIVE,
/// and the page that they belong to isn't added. No file is opened that they only name.
class IPortableDocumentManager : public virtual VObj::IObject {
public:
    // From a document. Single pages must be held.

    /// Holds one page at a time. The budget is in MB; pages and files that take more raise
    /// ERR_KV_PORTABLE_DOCUMENT_REACHED_LIMIT.
    virtual CPortableDocument CreatePortablePages(IDocument& document, TPortableImageMode imageMode,
                                                  CPortableDataFlags flags, VObj::COptional<int32_t> budget) = 0;
    /// Writes the page into one stream. With `SourceImages` that holds the whole source file, for every page again.
    virtual void CreatePortablePage(IDocumentPage& page, VObj::CArchive& archive, CPortableDataFlags flags) = 0;
    virtual CSinglePortablePage CreatePortablePageParts(IDocumentPage& page, TPortableImageMode imageMode,
                                                        CPortableDataFlags flags) = 0;
    virtual CPortablePart CreatePortableDocumentOcrData(IDocument& document) = 0;
    virtual CPortablePart CreatePortableDocumentOptions(IDocument& document) = 0;
    virtual CExportPageParts CreateExportPageParts(IDocumentPage& page, TPortableImageMode imageMode) = 0;

    // Into a document

    /// Fills a document that has no pages. Without a provider, which may be null, all parts must be there. A failure
    /// leaves the document as it was.
    virtual void ImportDocument(IDocument& document, const CPortableDocument& source,
                                IPortableDocumentPartsProvider* provider) = 0;
    /// Gives a page that is held what the parts say. Its source image stays.
    virtual void ApplyPortablePageData(IDocumentPage& page, const CPortableDocumentPage& parts,
                                       const CPortablePart& documentAuxData) = 0;
    /// Adds a page. The index, from 0, is that among the document's pages; -1 stands for the end.
    virtual VObj::CPtr<IDocumentPage> InsertPortablePage(IDocument& document, const CPortableDocumentPage& page,
                                                         const CPortablePageSources& sources, int32_t insertIndex) = 0;
    /// The same from what `CreatePortablePage` wrote; null for a version that isn't known.
    virtual VObj::CPtr<IDocumentPage> InsertStoredPortablePage(IDocument& document, VObj::CArchive& archive,
                                                               int32_t insertIndex) = 0;
};

}  // namespace Kavari
