#pragma once

#include "Document/Page/BatchPage.h"

#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

namespace Kavari {

/// Leads a page's text storage to the page's other readings. The storage lets go of it before the page does of the
/// storage.
class CTextVariantsSupplier final : public TextLayout::ITextVariantsSupplier {
public:
    explicit CTextVariantsSupplier(CBatchPage& suppliedPage) noexcept : page(suppliedPage) {}

    VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override {
        return page.GetAttributes().flags.Has(TPageFlag::HasTextVariantsStorage) ? page.GetTextVariantsStorage()
                                                                                 : nullptr;
    }

private:
    CBatchPage& page;
};

}  // namespace Kavari
