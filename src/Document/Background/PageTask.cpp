/*
 * Carries one page through a task, apart from the document. SetPage copies what is needed while
 * the page is held, Prepare turns that into processing data, and Work has the derived class use it
 * and then lets go of it. Between processes SerializePage moves the page's part, while SendPicture
 * and ReceivePicture are the two ends of the way that a large result takes through the disk.
 */
#include "Document/Background/PageTask.h"

#include "Foundation/Serialization/ArchiveTools.h"

#include <Kavari/IDocument.h>

#include <VObj/Files/FileSystem.h>

namespace Kavari {

using VObj::Verify;

/// Pages of less than some 70 megapixels don't count.
static int64_t EstimateMemory(const CBatchPage& page) {
    constexpr int64_t bytesOfPixel = 7;
    constexpr int64_t large = 500'000'000;
    const auto& format = page.GetAttributes().picture.format;
    // A page of 10000 x 8000 pixels gives 560,000,000 and is reported; one of 5000 x 7000 gives
    // 245,000,000 and counts as 0, as does a page without a known format. The 64-bit factor stands
    // first, so that the product isn't formed in 32 bits.
    const int64_t needed = format ? bytesOfPixel * format->size.width * format->size.height : 0;
    return needed >= large ? needed : 0;
}

void CPageTask::SetPage(CBatchPage& page, bool goesToWorker, CPageDataTypes takenItems) {
    Verify(state == TGenericTaskState::Created && page.IsLockHeld());
    // Done before anything is read from the page, so that the values below describe its saved
    // state.
    if (goesToWorker && page.GetModifiedDataTypes().Has(TDocumentPageDataType::Image)) {
        page.Save();
    }
    pageId = page.GetId();
    storedPageId = page.GetAttributes().storedId;
    image = CImageLoadData(page, goesToWorker);
    temporaryFolder = page.GetDocument().GetTempFolder();
    storageMode = page.GetStorageMode();
    isForWorker = goesToWorker;
    neededMemory = EstimateMemory(page);
    // A second call must not keep objects that the first one took.
    items.clear();
    takenItems.ForEach([&](TDocumentPageDataType type) { items[type] = page.GetItemBuffered(type); });
}

bool CPageTask::Prepare(VObj::CPtr<VObj::IObject> taskContext) {
    context = VObj::As<CPageProcessingTaskContext>(taskContext);
    Verify(static_cast<bool>(context));
    // Has to be asked before `image` is moved into the data below.
    const bool isOnItsOwn =
        image.GetSourceImagePath().empty() && context->GetSessions().GetPdfDocumentsCache().IsEmpty();
    CPageItemObjects objects;
    // Empties the member, so the stored forms are freed once the objects exist. A missing or empty
    // item becomes null.
    for (const auto& [type, item] : std::exchange(items, {})) {
        objects[type] = item && item->HasObject() ? item->CreateObject() : nullptr;
    }
    data = VObj::Make<CDataBasedProcessingData>(
        CDataBasedProcessingData::CValues{.options = context->GetOptions(),
                                          .debugOptions = context->GetDebugOptions(),
                                          .pageId = pageId,
                                          .storedPageId = storedPageId,
                                          .image = std::move(image),
                                          .items = std::move(objects),
                                          .processingValue = {}});
    return isOnItsOwn;
}

void CPageTask::Work(IGenericTaskCallback& callback) {
    // Nothing commits this, so it runs when WorkOnPage returns and also when it throws. The
    // context goes last because its sessions are still told that the page is done. What the task
    // serializes afterwards no longer includes the picture that it came with.
    const VObj::CRollback ending([this] {
        data = nullptr;
        image = {};
        context->GetSessions().OnPageProcessed();
        context = nullptr;
    });
    WorkOnPage(callback);
}

void CPageTask::SendPicture(CPreparedImageInfo& picture, VObj::CUnicodeStringView name) const {
    if (isForWorker) {
        Verify(picture.facts.format.has_value());
        if (ShouldWriteImageToDisk(picture.facts.format->size)) {
            picture.imageDocument = picture.imageDocument->KeepInFolder(storageMode, temporaryFolder, name);
            // The folder has to last until ReceivePicture has taken the picture out of it in the
            // other process.
            picture.imageDocument->MakeFolderPermanent();
        }
    }
}

void CPageTask::ReceivePicture(CPreparedImageInfo& picture) const {
    const VObj::CUnicodeString folder = picture.imageDocument->GetFolder();
    // Without a folder the picture didn't go through the disk, and there is nothing to take over.
    if (!isForWorker || folder.empty()) {
        return;
    }
    picture.imageDocument->AcceptFolder(temporaryFolder);
    const auto document = picture.imageDocument->GetImageDocument();
    ReleaseImageDocumentStorage(document);
    picture.imageDocument = VObj::Make<CImageDocument>(document, picture.imageDocument->GetBaseConverter().Get());
    // Comes last, when the picture has been detached from its files. `folder` is a copy, since the
    // object that it came from has been replaced. A failure to delete doesn't cost the result.
    VObj::WarnAndContinue([&] { VObj::FileSystem::DelTree(folder); });
}

// The needed memory isn't stored; a task newly made for loading reports 0.
void CPageTask::SerializePage(VObj::CArchive& archive) {
    SerializeSmallEnum(archive, state);
    archive.Serialize(pageId, storedPageId, image);
    SerializePageItems(archive, items);
    archive.Serialize(temporaryFolder, storageMode, isForWorker);
}

// Goes by the fixed list of types and not by the entries of the map, so both sides agree on the
// order without storing it. Types outside that list are not carried over.
void SerializePageItems(VObj::CArchive& archive, CBufferedPageItems& items) {
    LayoutDataTypes.ForEach([&](TDocumentPageDataType type) {
        VObj::CPtr<CBufferedObject>& item = items[type];
        if (!item) {
            item = VObj::Make<CBufferedObject>();
        }
        item->Serialize(archive);
    });
}

}  // namespace Kavari
