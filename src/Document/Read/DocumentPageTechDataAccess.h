#pragma once

#include "Document/Page/BatchPage.h"

#include <Kavari/IDocumentPageTechDataAccess.h>
#include <TextLayout/ITextVariantsStorageSupplier.h>

namespace Kavari {

class CDocumentPageTechDataAccess final : public IDocumentPageTechDataAccess {
public:
    CPageTechData GetTechData(IDocumentPage& page) override;
    void SetTechData(IDocumentPage& page, const CPageTechData& data) override;
};

/// Those of a page, which must be held and not be deleted.
class CTextVariantsStorageSupplier final : public TextLayout::ITextVariantsStorageSupplier {
public:
    explicit CTextVariantsStorageSupplier(VObj::CPtr<CBatchPage> suppliedPage) : page(std::move(suppliedPage)) {}

    VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override {
        VObj::Verify(page && !page->IsDeleted());
        return page->GetTextVariantsStorage();
    }

private:
    const VObj::CPtr<CBatchPage> page;
};

}  // namespace Kavari
