#pragma once

#include "Document/Pages/PageArrays.h"

#include <Kavari/IProcessingCallback.h>

namespace Kavari {

class CBatch;

/// "Kavari.TextDocumentBuilder", which belongs to a layer above documents.
class ITextDocumentBuilder : public virtual VObj::IObject {
public:
    /// Makes the structured text of the pages that of the document. One that fails or is cancelled leaves the old one.
    virtual void Build(CBatch& document, const CBatchPagesArray& pages,
                       const VObj::CPtr<IProcessingCallback>& callback) = 0;
};

}  // namespace Kavari
