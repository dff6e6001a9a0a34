#include "Portable/PortableDocumentManager.h"

#include "Document/Pages/BatchPages.h"
#include "Document/Pages/PageLocks.h"
#include "Export/FileExporter.h"
#include "Foundation/Messages.h"
#include "Portable/PortableDocumentData.h"
#include "Portable/PortableImport.h"
#include "Portable/PortablePageAdder.h"
#include "Portable/PortablePageData.h"
#include "Portable/PortablePageMaker.h"

#include <Kavari/IDocumentOptions.h>

namespace Kavari {

using VObj::Verify;

namespace {

CBatch& AsOpenDocument(IDocument& document) {
    auto* const batch = dynamic_cast<CBatch*>(&document);
    Verify(batch != nullptr && batch->IsOpen());
    return *batch;
}

CBatchPage& AsHeldPage(IDocumentPage& page) {
    Verify(page.IsLockHeld());
    return AsBatchPage(page);
}

/// Rounds down what the pages take, all together.
void CheckBudget(int64_t byteCount, int32_t budget) {
    constexpr int64_t megabyte = 1 << 20;
    if (budget - byteCount / megabyte < 1) {
        VObj::GenerateCheck(ERR_KV_PORTABLE_DOCUMENT_REACHED_LIMIT, VObj::UnicodeStr(budget));
    }
}

}  // namespace

// From a document

CPortableDocument CPortableDocumentManager::CreatePortablePages(IDocument& document, TPortableImageMode imageMode,
                                                                CPortableDataFlags flags,
                                                                VObj::COptional<int32_t> budget) {
    CBatch& batch = AsOpenDocument(document);
    CBatchPagesArray pages = batch.Pages().GetPages();
    SortPagesByNumber(pages);
    CPortableDocument result;
    CPortablePageMaker maker(pages, imageMode, flags);
    for (const auto& page : pages) {
        CBatchPagesLock lock(*page);
        result.pages.push_back(maker.MakePage(*page));
        lock.Release();
        if (budget) {
            CheckBudget(maker.GetByteCount(), *budget);
        }
    }
    result.ocrData = CreatePortableDocumentOcrData(document);
    result.documentAuxData = maker.GetDocumentAuxData();
    result.sourceImages = maker.GetSourceImages();
    result.options = CreatePortableDocumentOptions(document);
    return result;
}

CSinglePortablePage CPortableDocumentManager::CreatePortablePageParts(IDocumentPage& page, TPortableImageMode imageMode,
                                                                      CPortableDataFlags flags) {
    CBatchPage& moved = AsHeldPage(page);
    CPortablePageMaker maker({VObj::CPtr<CBatchPage>(&moved)}, imageMode, flags);
    const CPortableDocumentPage parts = maker.MakePage(moved);
    const auto findFirst = [](const VObj::CArray<CPortablePart>& list) {
        return list.empty() ? nullptr : list.front();
    };
    return {parts, {findFirst(maker.GetDocumentAuxData()), findFirst(maker.GetSourceImages())}};
}

void CPortableDocumentManager::CreatePortablePage(IDocumentPage& page, VObj::CArchive& archive,
                                                  CPortableDataFlags flags) {
    const CSinglePortablePage parts = CreatePortablePageParts(page, TPortableImageMode::Folder, flags);
    CPortablePageSource source;
    source.image = parts.sources.sourceImage;
    if (parts.sources.documentAuxData) {
        const auto auxData = OpenPart<CPortableDocumentAuxData>(parts.sources.documentAuxData);
        source.auxData = auxData->GetStored();
        source.auxDataId = auxData->GetDocumentId();
    }
    StorePortablePageData(archive, parts.page, source);
}

CPortablePart CPortableDocumentManager::CreatePortableDocumentOcrData(IDocument& document) {
    CEntireDocumentData& data = AsOpenDocument(document).EntireDocumentData();
    const CEntireDocumentDataLock lock(data, false, CEntireDocumentDataParts::All());
    return StorePart(VObj::Make<CPortableDocumentOcrData>(data).Get());
}

CPortablePart CPortableDocumentManager::CreatePortableDocumentOptions(IDocument& document) {
    CBatch& opened = AsOpenDocument(document);
    // Wherever the pages arrive, nobody knows what was painted over.
    return StorePart(WithoutErasedNames(opened.GetOptions(), opened.Pages().GetPages()).Get());
}

CExportPageParts CPortableDocumentManager::CreateExportPageParts(IDocumentPage& page, TPortableImageMode imageMode) {
    CBatchPage& exported = AsHeldPage(page);
    CBatchDocumentData& data = AsOpenDocument(page.GetDocument()).EntireDocumentData().SynthesisData();
    return {.imageDocument = MakeImageDocumentPart(exported, imageMode),
            .ocrData = MakeOcrDataPart(exported),
            .options = StorePart(&page.GetDocument().GetOptions()),
            .attributes = MakeAttributesPart(exported, false),
            .sourceImage = MakeSourceImagePart(exported, true),
            .documentData = StorePart(data.GetGlobalData().Get())};
}

// Into a document

void CPortableDocumentManager::ImportDocument(IDocument& document, const CPortableDocument& source,
                                              IPortableDocumentPartsProvider* provider) {
    CBatch& batch = AsOpenDocument(document);
    Verify(batch.Pages().GetCount() == 0);
    CPortableImport(batch, source, provider).Run();
}

void CPortableDocumentManager::ApplyPortablePageData(IDocumentPage& page, const CPortableDocumentPage& parts,
                                                     const CPortablePart& documentAuxData) {
    ApplyPortableParts(AsHeldPage(page), parts, documentAuxData);
}

VObj::CPtr<IDocumentPage> CPortableDocumentManager::InsertPortablePage(IDocument& document,
                                                                       const CPortableDocumentPage& page,
                                                                       const CPortablePageSources& sources,
                                                                       int32_t insertIndex) {
    CBatch& batch = AsOpenDocument(document);
    CBatchPagesArray pages = batch.Pages().GetPages();
    SortPagesByNumber(pages);
    Verify(insertIndex >= -1 && insertIndex <= std::ssize(pages));
    const bool isLast = insertIndex < 0 || insertIndex == std::ssize(pages);
    const CBatchPage* const next = isLast ? nullptr : pages[static_cast<std::size_t>(insertIndex)].Get();
    CPortableSourceFile file(sources.sourceImage);
    CPortablePageAdder adder(batch, next, false);
    adder.Add(page, sources.documentAuxData, sources.sourceImage ? &file : nullptr);
    VObj::CPtr<CBatchPage> added = adder.Flush();
    MakeStoredIdsUnique(batch);
    VObj::WarnAndContinue([&] { LookIntoPdfFiles(batch, {added}); });
    return added;
}

VObj::CPtr<IDocumentPage> CPortableDocumentManager::InsertStoredPortablePage(IDocument& document,
                                                                             VObj::CArchive& archive,
                                                                             int32_t insertIndex) {
    CPortableDocumentPage page;
    CPortablePageSource source;
    if (!LoadPortablePageData(archive, page, source)) {
        return nullptr;
    }
    CPortablePageSources sources{nullptr, source.image};
    if (source.auxData) {
        const auto auxData = VObj::As<CBufferedObject>(source.auxData);
        CheckPart(auxData, u"Kavari.SerializableDocumentAuxData");
        sources.documentAuxData = StorePart(VObj::Make<CPortableDocumentAuxData>(auxData, source.auxDataId).Get());
    }
    return InsertPortablePage(document, page, sources, insertIndex);
}

}  // namespace Kavari
