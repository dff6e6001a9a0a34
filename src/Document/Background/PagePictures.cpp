/*
 * Puts the pictures that came out of processing into the document, either into the page that they
 * were made from or into new pages behind it.
 */
#include "Document/Background/PagePictures.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Page/PageCreateData.h"
#include "Document/Pages/BatchPages.h"

namespace Kavari {

void ApplyPreparedImage(CBatchPage& page, const CPreparedImageInfo& image, bool wasSplit) {
    if (!image.imageDocument->IsEmpty()) {
        page.ApplyImageChange(image, wasSplit);
        return;
    }
    page.Edit([&](CBatchPageAttributes& record) { record.picture = image.facts; });
}

CBatchPagesArray CreatePagesFromPreparedImages(CBatch& document, const CBatchPage& page,
                                               std::span<const CPreparedImageInfo> images) {
    CBatchPagesArray created;
    CBatchLock lock(document);
    // Declared after the lock, so on an exception the pages are deleted while the lock is still
    // held. `created` is captured by reference and holds those made so far.
    VObj::CRollback removing([&] { document.Pages().DeletePages(MakeDocumentPagesArray(created)); });
    const CBatchPageAttributes& origin = page.GetAttributes();
    CPageCreateData data;
    data.creationKind = origin.createEvent.creationKind;
    data.sourceName = origin.createEvent.sourceFilePath;
    data.indexInSource = origin.createEvent.sourceFileIndex;
    data.sourceGroupId = origin.guid;
    data.sourceImageParams = origin.createEvent.sourceImageParams;
    data.sourceImage = origin.sourceImage;
    // For a page with index 4 and three pictures, 5, 6 and 7 are reserved and given out in the
    // order of the pictures.
    int32_t number = page.GetIndex() + 1;
    document.Pages().ReserveNumbers(number, static_cast<int32_t>(images.size()));
    for (const CPreparedImageInfo& image : images) {
        data.preparedImage = image;
        created.push_back(document.Pages().CreatePage(number++, data));
    }
    // Comes before the commit, so that the new pages are removed even if unlocking throws.
    lock.Unlock();
    removing.Commit();
    return created;
}

}  // namespace Kavari
