#pragma once

#include "Document/DocumentSynthesis/ITextDocumentBuilder.h"

namespace Kavari {

class CTextDocumentBuilder final : public ITextDocumentBuilder {
public:
    void Build(CBatch& document, const CBatchPagesArray& pages,
               const VObj::CPtr<IProcessingCallback>& callback) override;
};

}  // namespace Kavari
