#pragma once

#include <Kavari/IDocumentPages.h>
#include <Kavari/IProcessingCallback.h>

namespace Kavari {

/// Does work on the pages of a document, which it belongs to. So far it only adds pages.
class IDocumentProcessor : public virtual VObj::IObject {
public:
    /// Makes a page from each file, before the given page or, when that is null, at the end. The file becomes the
    /// page's source image: the document takes a copy or refers to the file, as its settings say. A missing file
    /// raises before anything is done. Pages that were made before the work failed, or was cancelled, stay. The
    /// callback may be null.
    virtual CDocumentPagesArray AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths,
                                              VObj::CPtr<IProcessingCallback> callback,
                                              const IDocumentPage* before) = 0;
};

}  // namespace Kavari
