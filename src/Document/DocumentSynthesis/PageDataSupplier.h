#pragma once

#include "Document/DocumentSynthesis/DataSupplierHelper.h"

#include <Export/IExporter.h>

namespace Kavari {

/// The pages of a file that shows their images only (Export/IExporter.h).
class CPageDataSupplier final : public Export::IPageDataSupplier {
public:
    /// Raises ERR_KV_SOME_PAGES_ARE_DELETED. The pages are held as long as this exists.
    CPageDataSupplier(CBatch& suppliedDocument, CBatchPagesArray suppliedPages, const IDocumentOptions& options);

    VObj::CArray<CPageId> GetAllPageIds() override { return pages.GetAllPageIds(); }
    std::set<CPageId> GetPageIds() override { return pages.GetPageIds(); }
    void SupplyPage(CPageId id) override;
    VObj::CPtr<TextLayout::IPageData> GetPageData(CPageId id) override { return pages.GetPageData(id); }
    /// None unless the options ask for them.
    VObj::CArray<Export::CImportantArea> GetImportantAreas(CPageId id) override;
    void ReleasePage(CPageId id) override { pages.ReleasePage(id); }

private:
    CBatch& document;
    CDataSupplierHelper pages;
    const bool collectsImportantAreas;
};

}  // namespace Kavari
