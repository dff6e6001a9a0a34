#include "Portable/PortablePageMaker.h"

#include "Document/Batch/Batch.h"
#include "Document/Image/PageProcessingData.h"
#include "Document/Image/PreparedImageInfo.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pdf/ErasedNames.h"
#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Foundation/Messages.h"
#include "Foundation/Tools/PageRanges.h"
#include "Portable/PortableDocumentData.h"
#include "Portable/PortableImages.h"
#include "Portable/PortablePageAttributes.h"
#include "Portable/PortablePageContent.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

using Item = TDocumentPageDataType;

CPortablePart MakeImageDocumentPart(CBatchPage& page, TPortableImageMode mode) {
    if (!VObj::Make<CPageBasedProcessingData>(page)->GetImageLoadData().HasImage()) {
        return nullptr;
    }
    const VObj::CPtr<CImageDocument> picture = page.PrepareImage().imageDocument;
    return StorePart(VObj::Make<CPortableImageDocument>(*picture, mode).Get());
}

CPortablePart MakeOcrDataPart(CBatchPage& page) {
    return StorePart(VObj::Make<CPortablePageOcrData>(page).Get());
}

CPortablePart MakeAttributesPart(const CBatchPage& page, bool keepsSourcePassword) {
    return StorePart(VObj::Make<CPortablePageAttributes>(page.GetAttributes(), keepsSourcePassword).Get());
}

CPortablePart MakeSourceImagePart(const CBatchPage& page, bool keepsPassword) {
    const CBatchPageAttributes& record = page.GetAttributes();
    CPortablePart part;
    if (!record.sourceImage.IsEmpty()) {
        VObj::WarnAndContinue([&] {
            const auto image = VObj::Make<CPortableSourceImage>();
            const VObj::CUnicodeString password = keepsPassword ? record.sourceImage.password : VObj::CUnicodeString();
            if (image->LoadFromFile(page.GetSourceImagePath(), record.sourceImage.pageIndex,
                                    record.createEvent.textLayerType, record.createEvent.creationKind, password)) {
                part = StorePart(image.Get());
            }
        });
    }
    return part;
}

CPortablePart CPortablePageMaker::Count(CPortablePart part) {
    if (part) {
        byteCount += VObj::As<CBufferedObject>(part)->GetDataSize();
    }
    return part;
}

CPortableDocumentPage CPortablePageMaker::MakePage(CBatchPage& page) {
    CPortableDocumentPage parts;
    if (imageMode != TPortableImageMode::None) {
        parts.imageDocument = Count(MakeImageDocumentPart(page, imageMode));
    }
    parts.attributes = Count(MakeAttributesPart(page, flags.Has(TPortableDataFlag::SourcePassword)));
    AddAuxData(page, parts);
    if (flags.Has(TPortableDataFlag::SourceImages)) {
        parts.sourceImageIndex = FindSourceImage(page);
    }
    parts.ocrData = Count(MakeOcrDataPart(page));
    if (const auto shellData = page.GetItemBuffered(Item::ShellData); shellData && shellData->HasObject()) {
        const auto properties = VObj::As<IPropertySet>(shellData->CreateObject());
        parts.propertySet = Count(StorePart(VObj::Make<CPortablePropertySet>(*properties).Get()));
    }
    return parts;
}

/// Wherever the pages arrive, nobody knows what was painted over.
VObj::CPtr<CBufferedObject> CPortablePageMaker::StoreBookmarks(CBatchPage& page) const {
    const auto file = VObj::As<AuxInfo::IDocumentAuxData>(VObj::DuplicateObject(*page.GetStorageAuxData()));
    HideErasedNames(pages, nullptr, [&](const auto& function) { file->EditTitles(function); });
    return StoreDocumentAuxData(file);
}

/// What the page hasn't stored itself comes from its PDF file, if that can be read.
void CPortablePageMaker::AddAuxData(CBatchPage& page, CPortableDocumentPage& parts) {
    if (!page.HasAuxData()) {
        return;
    }
    const CBatchPageAuxData place = page.GetAttributes().picture.auxData;  // loading the picture may replace the record
    VObj::WarnAndContinue([&] {
        const VObj::CGuid& id = place.documentId.Guid();
        if (!auxDataIndexes.contains(id)) {
            documentAuxData.push_back(
                Count(StorePart(VObj::Make<CPortableDocumentAuxData>(StoreBookmarks(page), place.documentId).Get())));
            auxDataIndexes.emplace(id, static_cast<int32_t>(documentAuxData.size()) - 1);
        }
        const auto pagePart = VObj::Make<CBufferedObject>(page.GetSourceAuxData().Get());  // without it, too
        parts.pageAuxData = Count(StorePart(VObj::Make<CPortablePageAuxData>(pagePart, place.pageIndex).Get()));
        parts.documentAuxDataIndex = auxDataIndexes.at(id);
    });
}

/// Whoever painted over a name mostly doesn't think of the file below.
static void WarnOfErased(const CBatchPage& page) {
    VObj::CArray<int32_t> numbers;
    for (const auto& other : dynamic_cast<CBatch&>(page.GetDocument()).Pages().GetPages()) {
        if (other->GetGuid() == page.GetGuid() &&
            !FindErasedPlaces(other->GetAttributes().picture.history)->IsEmpty()) {
            numbers.push_back(other->GetIndex());
        }
    }
    if (!numbers.empty()) {
        VObj::Warning(
            VObj::CCheckException(ERR_KV_PORTABLE_DOCUMENT_SHOWS_ERASED, FormatPageRanges(std::move(numbers)), {}, {}));
    }
}

int32_t CPortablePageMaker::FindSourceImage(const CBatchPage& page) {
    const VObj::CGuid& id = page.GetAttributes().sourceImage.id;
    const auto [index, isNew] = sourceImageIndexes.emplace(id, -1);
    if (isNew) {
        if (CPortablePart image = MakeSourceImagePart(page, flags.Has(TPortableDataFlag::SourcePassword))) {
            index->second = static_cast<int32_t>(sourceImages.size());
            sourceImages.push_back(Count(std::move(image)));
            WarnOfErased(page);
        }
    }
    return index->second;
}

}  // namespace Kavari
