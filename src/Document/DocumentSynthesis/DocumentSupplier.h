#pragma once

#include "Document/DocumentSynthesis/DataSupplierHelper.h"

#include <TextLayout/IDocumentSupplier.h>

namespace Kavari {

/// A document for synthesis and export (IDocumentSupplier.h).
class CDocumentSupplier final : public TextLayout::IDocumentSupplier {
public:
    /// Which data the pages' texts are given.
    enum class EAccess {
        /// Texts, structure and styles are to be changed: the document-wide data must be locked for writing until the
        /// supplier is gone.
        Write,
        Read,
        /// Pictures with nothing on them, and styles of their own.
        ReadFresh,
    };

    CDocumentSupplier(CBatch& suppliedDocument, CBatchPagesArray suppliedPages, EAccess supplierAccess,
                      bool keepsPagesInMemory);

    bool IsReadOnly() const override { return access != EAccess::Write; }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalDataForWrite() override;
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() override;
    VObj::CArray<CPageId> GetAllPageIds() override { return pages.GetAllPageIds(); }
    std::set<CPageId> GetPageIds() override { return pages.GetPageIds(); }
    void SupplyPage(CPageId id) override;
    VObj::CPtr<TextLayout::IPageData> GetSuppliedPageData(CPageId id) override { return pages.GetSuppliedPageData(id); }
    VObj::CPtr<TextLayout::IPageData> GetPageData(CPageId id) override { return pages.GetPageData(id); }
    void WriteBackPage(CPageId id) override;
    void CommitGlobalData() override;
    void ReleasePage(CPageId id) override { pages.ReleasePage(id); }

    /// Pages that are written back from now on were synthesised with the options of this hash.
    void SetDocumentSynthesisHash(const CPageHash& hash) noexcept { synthesisHash = hash; }

private:
    CBatch& document;
    const EAccess access;
    CDataSupplierHelper pages;
    /// Null unless the styles are fresh ones.
    VObj::CPtr<TextLayout::IDocumentGlobalData> freshData;
    CPageHash synthesisHash{};
};

}  // namespace Kavari
