#pragma once

#include "Document/Batch/BatchLocks.h"
#include "Document/Batch/BatchSourceImages.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PreviewCache.h"
#include "Tools/DocumentDebugOptions.h"
#include "support/StoredNumber.h"

#include <functional>

namespace Tests {

/// A document as its pages see it.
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
    Kavari::IDocument& GetDocument() override { VObj::GenerateInternalError(); }
    const Kavari::CBatchLocks& GetLocks() override { return locks; }
    const Kavari::CBatchSourceImagesCollection& GetSourceImages() override { return sourceImages; }
    const Kavari::IDocumentDebugOptions& GetDebugOptions() override { return debugOptions; }
    int32_t GetPageNumberById(Kavari::CPageId) override { return pageNumber; }
    Kavari::CPreviewCache& GetPreviews() override { return previews; }
    void OnPageChanged(Kavari::CBatchPage& page, Kavari::CPageChanges kinds) override { onChanged(page, kinds); }
    int32_t ResolveStorageMode(const VObj::COptional<int32_t>& chosen) override { return chosen.value_or(0); }
    VObj::CPtr<Kavari::IBatchPageDataStorage> CreatePageStorage(Kavari::CPageId, int32_t) override {
        VObj::GenerateInternalError();
    }
    VObj::CPtr<VObj::IObject> HoldSourceImage(const VObj::CGuid& id) override {
        heldImages.push_back(id);
        return VObj::Make<CUnstorable>();
    }
};

}  // namespace Tests
