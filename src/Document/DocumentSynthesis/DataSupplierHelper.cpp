#include "Document/DocumentSynthesis/DataSupplierHelper.h"

#include "Document/Batch/Batch.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Read/PageForParams.h"

namespace Kavari {

using VObj::Verify;

CDataSupplierHelper::CDataSupplierHelper(CBatch& suppliedDocument, CBatchPagesArray suppliedPages,
                                         bool keepsPagesInMemory)
    : document(suppliedDocument), isKept(keepsPagesInMemory) {
    RemoveDuplicatePages(suppliedPages);
    lock.AddPages(suppliedPages);
    std::ranges::transform(suppliedPages, std::inserter(ids, ids.end()),
                           [](const auto& page) { return page->GetId(); });
}

VObj::CArray<CPageId> CDataSupplierHelper::GetAllPageIds() const {
    CBatchPagesArray pages = document.Pages().GetPages();
    SortPagesByNumber(pages);
    VObj::CArray<CPageId> all;
    std::ranges::transform(pages, std::back_inserter(all), [](const auto& page) { return page->GetId(); });
    return all;
}

CBatchPage& CDataSupplierHelper::GetPage(CPageId id) const {
    CBatchPage* const page = document.Pages().GetPageById(id);
    Verify(page != nullptr);
    return *page;
}

CDataSupplierHelper::CEntry& CDataSupplierHelper::FindEntry(CPageId id) {
    auto found = entries.find(id);
    if (found == entries.end()) {
        CEntry entry;
        entry.data = VObj::Make<CPageDataImpl>(GetPage(id), ids.contains(id));
        found = entries.emplace(id, std::move(entry)).first;
    }
    return found->second;
}

CDataSupplierHelper::CEntry& CDataSupplierHelper::FindSupplied(CPageId id) {
    CEntry& entry = FindEntry(id);
    Verify(entry.translator != nullptr);
    return entry;
}

VObj::CPtr<CPageDataImpl> CDataSupplierHelper::GetPageData(CPageId id) {
    return FindEntry(id).data;
}

VObj::CPtr<CPageDataImpl> CDataSupplierHelper::GetSuppliedPageData(CPageId id) {
    return FindSupplied(id).data;
}

CBatchPageDataTranslator& CDataSupplierHelper::GetTranslator(CPageId id) {
    return *FindSupplied(id).translator;
}

void CDataSupplierHelper::SupplyPage(CPageId id, CPageDataTypes taken,
                                     VObj::CPtr<TextLayout::IDocumentGlobalData> documentData) {
    CEntry& entry = FindEntry(id);
    Verify(ids.contains(id) && entry.translator == nullptr);
    const auto source = VObj::Make<CPageBasedProcessingData>(GetPage(id));
    const auto page = VObj::Make<CPageForParams>(source, document.GetPageSessionHolder());
    entry.translator = std::make_unique<CBatchPageDataTranslator>(source, page, taken, std::move(documentData));
    entry.data->Attach(*entry.translator);
}

void CDataSupplierHelper::ReleasePage(CPageId id) {
    CEntry& entry = FindSupplied(id);
    entry.data->Detach();
    entry.translator.reset();
    if (!isKept) {
        GetPage(id).TrySaveAndUnload();
    }
}

}  // namespace Kavari
