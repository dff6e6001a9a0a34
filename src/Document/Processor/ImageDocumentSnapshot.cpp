#include "Document/Processor/ImageDocumentSnapshot.h"

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageArrays.h"

#include <Kavari/IDocument.h>

namespace Kavari {

CImageDocumentSnapshot::CImageDocumentSnapshot(CBatchPage& page)
    : documentId(page.GetDocument().GetIdentifier().Guid()), pageId(page.GetId()), image(page.KeepImage({})) {}

void CImageDocumentSnapshot::Restore(IDocumentPage& page) {
    CBatchPage& restored = AsBatchPage(page);
    VObj::Verify(restored.IsLockHeld() && restored.GetId() == pageId &&
                 restored.GetDocument().GetIdentifier().Guid() == documentId);
    restored.ApplyImageChange(image, false);
}

VObj::CPtr<IImageDocumentSnapshot> CImageDocumentSnapshotCreator::CreateSnapshot(IDocumentPage& page) {
    return VObj::Make<CImageDocumentSnapshot>(AsBatchPage(page));
}

}  // namespace Kavari
