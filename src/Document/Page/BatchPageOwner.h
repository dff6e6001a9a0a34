#pragma once

#include "Document/Storage/BatchPageDataStorage.h"

#include <Kavari/IDocumentPage.h>

namespace Kavari {

class CBatchDocumentData;
class CBatchLocks;
class CBatchPage;
class CBatchSourceImagesCollection;
class CPreviewCache;
class IDocumentDebugOptions;

/// What a page asks of the document that it belongs to. The page collection answers.
class IBatchPageOwner {
public:
    virtual IDocument& GetDocument() = 0;
    /// The document's tables, to look things up.
    virtual const CBatchLocks& GetLocks() = 0;
    virtual const CBatchSourceImagesCollection& GetSourceImages() = 0;
    virtual const IDocumentDebugOptions& GetDebugOptions() = 0;
    /// The styles that the texts of all pages share, with their version and their lock.
    virtual CBatchDocumentData& GetDocumentData() = 0;
    /// Whether the document's header is out of reach or damaged: what fails then need not be told again.
    virtual bool HasHeaderError() = 0;

    virtual int32_t GetPageNumberById(CPageId id) = 0;
    virtual CPreviewCache& GetPreviews() = 0;
    /// Told of every change, also when listeners have yet to hear of the last one of its kind.
    virtual void OnPageChanged(CBatchPage& page, CPageChanges kinds) = 0;
    /// Lets go of what recognition keeps of the page's picture. The page has another one, or nobody works on it now.
    virtual void ReleasePageSession(CPageId id) = 0;

    /// The mode that a page is stored in when its creator may have chosen one.
    virtual int32_t ResolveStorageMode(const VObj::COptional<int32_t>& chosen) = 0;
    /// A storage in the page's folder, as the document is kept now.
    virtual VObj::CPtr<IBatchPageDataStorage> CreatePageStorage(CPageId id, int32_t storageMode) = 0;

    /// Keeps a source image in the document as long as the answer lives.
    virtual VObj::CPtr<VObj::IObject> HoldSourceImage(const VObj::CGuid& id) = 0;
    /// Makes the document's own copy of a source image that is a file outside it.
    virtual void CopyReferencedSourceImage(const VObj::CGuid& id) = 0;

protected:
    ~IBatchPageOwner() = default;
};

}  // namespace Kavari
