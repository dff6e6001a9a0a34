#pragma once

#include "Document/Batch/BatchLocks.h"
#include "Document/Batch/BatchSourceImages.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Image/PreviewCache.h"
#include "Document/Page/BatchPage.h"
#include "Library/DocumentDebugOptions.h"
#include "support/Documents.h"
#include "support/Files.h"
#include "support/StoredNumber.h"

#include <functional>

namespace Tests {

/// A document as its pages see it. What they ask of the document itself a real one answers, which is made when it is
/// first needed.
class CPagesOwner final : public Kavari::IBatchPageOwner {
public:
    Kavari::CBatchPlace place;
    Kavari::CBatchLocks locks{place};
    Kavari::CBatchSourceImagesCollection sourceImages{place, locks};
    Kavari::CDocumentDebugOptions debugOptions;
    Kavari::CPreviewCache previews{1};
    int32_t pageNumber = 7;
    VObj::CArray<VObj::CGuid> heldImages;
    std::function<void(Kavari::CBatchPage&, Kavari::CPageChanges)> onChanged = [](auto&&...) {};

    CPagesOwner() {
        place.settings.flags = {Kavari::TDocumentSettingsFlag::SingleUser};
        locks.OpenSession();
    }
    Kavari::CBatch& GetDocument() override {
        if (!document) {
            document = CreateDocument(folder.Path());
        }
        return *document;
    }
    const Kavari::CBatchLocks& GetLocks() override { return locks; }
    const Kavari::CBatchSourceImagesCollection& GetSourceImages() override { return sourceImages; }
    const Kavari::IDocumentDebugOptions& GetDebugOptions() override { return debugOptions; }
    Kavari::CBatchDocumentData& GetDocumentData() override {
        return GetDocument().EntireDocumentData().SynthesisData();
    }
    bool HasHeaderError() override { return false; }
    int32_t GetPageNumberById(Kavari::CPageId) override { return pageNumber; }
    Kavari::CPreviewCache& GetPreviews() override { return previews; }
    void OnPageChanged(Kavari::CBatchPage& page, Kavari::CPageChanges kinds) override { onChanged(page, kinds); }
    void ReleasePageSession(Kavari::CPageId) override {}
    int32_t ResolveStorageMode(const VObj::COptional<int32_t>& chosen) override { return chosen.value_or(0); }
    VObj::CPtr<Kavari::IBatchPageDataStorage> CreatePageStorage(Kavari::CPageId, int32_t) override {
        VObj::GenerateInternalError();
    }
    VObj::CPtr<VObj::IObject> HoldSourceImage(const VObj::CGuid& id) override {
        heldImages.push_back(id);
        return VObj::Make<CUnstorable>();
    }
    void CopyReferencedSourceImage(const VObj::CGuid&) override {}

private:
    const CTestFolder folder;
    VObj::CPtr<Kavari::CBatch> document;
};

}  // namespace Tests
