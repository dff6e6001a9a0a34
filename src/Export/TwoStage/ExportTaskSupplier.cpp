#include "Export/TwoStage/ExportTaskSupplier.h"

#include "Document/Page/BatchPage.h"
#include "Export/TwoStage/ExportPagePreprocessor.h"
#include "Foundation/ForeignCalls.h"
#include "Portable/PortableDocumentManager.h"
#include "Portable/PortablePageMaker.h"

#include <set>

namespace Kavari {

using VObj::Verify;

CExportTaskSupplier::CExportTaskSupplier(IPreprocessedPageSource& pageSource)
    : source(pageSource), pages(MakeBatchPagesArray(CallForeign([&] { return source.GetPages(); }))) {
    std::set<CPageId> ids;
    Verify(!pages.empty() &&
           std::ranges::all_of(pages, [&](const auto& page) { return ids.insert(page->GetId()).second; }));
}

VObj::CArray<CPageId> CExportTaskSupplier::GetPageIds() {
    VObj::CArray<CPageId> ids;
    std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return page->GetId(); });
    return ids;
}

VObj::CPtr<CBatchPage> CExportTaskSupplier::FindPage(CPageId id) const {
    const auto page = std::ranges::find(pages, id, [](const auto& other) { return other->GetId(); });
    return page != pages.end() ? *page : nullptr;
}

VObj::CPtr<Export::IExportPageTask> CExportTaskSupplier::GetPageTask(CPageId id) {
    const VObj::CPtr<CBatchPage> page = FindPage(id);
    Verify(static_cast<bool>(page));
    const CPortablePart data = CallForeign([&] { return source.GetPreprocessedData(*page); });
    const auto prepared = OpenPart<CExportPagePreprocessedData>(data);
    if (!prepared->GetTask()) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"<CExportPagePreprocessedData>");
    }
    if (prepared->GetContentHash() == ComputeContentHash(MakeAttributesPart(*page, false), MakeOcrDataPart(*page))) {
        return prepared->GetTask();
    }
    const auto parts = VObj::Make<CPortableDocumentManager>()->CreateExportPageParts(*page, TPortableImageMode::Stream);
    return OpenPart<CExportPagePreprocessedData>(CExportPagePreprocessor().PreprocessPage(parts, nullptr))->GetTask();
}

}  // namespace Kavari
