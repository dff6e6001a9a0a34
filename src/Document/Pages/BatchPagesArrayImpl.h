#pragma once

#include <Kavari/IDocumentPagesArray.h>

namespace Kavari {

class CBatchPagesArrayImpl final : public IDocumentPagesArray {
public:
    void SetPages(const CDocumentPagesArray& pages) override;
    CDocumentPagesArray GetPages(IDocument& document) const override;

    /// The count and the page ids.
    void Serialize(VObj::CArchive& archive) override { archive.Serialize(ids); }

private:
    VObj::CArray<CPageId> ids;
};

}  // namespace Kavari
