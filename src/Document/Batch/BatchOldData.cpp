/// How a document is filled with what an older program kept beside its pages.

#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/SourcePdfs.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

void CBatch::SetDocumentGlobalData(const TextLayout::IDocumentGlobalData& data, bool areCurrent) {
    SetDocumentGlobalData(data, areCurrent, data.GetLegacyValue());
}

void CBatch::SetDocumentGlobalData(const TextLayout::IDocumentGlobalData& data, bool areCurrent, int64_t legacyValue) {
    CBatchLock lock(*this);
    CEntireDocumentDataLock dataLock(EntireDocumentData(), true, {TEntireDocumentDataPart::SynthesisData});
    CBatchDocumentData& synthesisData = EntireDocumentData().SynthesisData();
    if (areCurrent) {
        synthesisData.UpdateGlobalDataPages();
    }
    VObj::CopyObject(data, *synthesisData.GetGlobalData());
    synthesisData.GetGlobalData()->SetLegacyValue(legacyValue);
    dataLock.Unlock();
    lock.Unlock();
}

void CBatch::SetSourceImages(const VObj::CArray<COldSourceImage>& images) {
    CBatchLock lock(*this);
    VObj::CMap<VObj::CUnicodeString, VObj::CGuid> ids;
    for (const COldSourceImage& image : images) {
        const VObj::CPtr<IDocumentPage> page = Pages().FindPage(image.pageNumber);
        VObj::Verify(static_cast<bool>(page));
        const auto [id, isNew] = ids.try_emplace(image.path);
        if (isNew && (id->second = GetSourceImages().FindExisting(image.path)).IsNull()) {
            const bool isPdf = IsPdfFile(image.path);
            CBatchSourceImagesCollection& sources = ChangeSourceImages();
            id->second = image.isReference ? sources.AddFileReference(image.path, image.password, isPdf)
                                           : sources.AddFileCopy(image.path, image.password, isPdf, ESourceFile::Copy);
        }
        const CDocumentPageLock pageLock(page);
        AsBatchPage(*page).SetSourceImageRef({id->second, image.indexInFile, image.password});
    }
    lock.Unlock();
}

void CBatch::SetPdfFontNames(const VObj::CMap<CPageId, VObj::CArray<VObj::CUnicodeString>>& names) {
    CBatchLock lock(*this);
    for (const auto& [page, fonts] : names) {
        if (Pages().GetPageById(page) != nullptr) {
            ChangeSourcePdfs().fontNames.AddPageFontNames(page, fonts);
        }
    }
    lock.Unlock();
}

}  // namespace Kavari
