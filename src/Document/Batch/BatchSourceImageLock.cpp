#include "Document/Batch/BatchSourceImageLock.h"

#include "Document/Batch/BatchLock.h"

namespace Kavari {

CBatchSourceImageLock::CBatchSourceImageLock(CBatch& imageDocument, const VObj::CGuid& imageId)
    : document(&imageDocument), id(imageId), session(document->GetLocks().GetSessionId()) {
    const CBatchSourceImagesCollection& images = document->GetSourceImages();
    CBatchLock lock;
    if (!images.IsReferenced(id)) {
        lock.Lock(*document);
    }
    images.AddReference(id);
    if (lock.IsHeld()) {
        VObj::CRollback removing([&] { images.RemoveReference(id); });
        lock.Unlock();
        removing.Commit();
    }
}

CBatchSourceImageLock::~CBatchSourceImageLock() {
    if (IsSet()) {
        VObj::WarnAndContinue([this] { Reset(); });
    }
}

void CBatchSourceImageLock::Reset() {
    VObj::Verify(IsSet());
    const VObj::CPtr<CBatch> owner = std::exchange(document, nullptr);
    if (!owner->IsOpen() || owner->GetLocks().GetSessionId() != session) {
        return;
    }
    const CBatchSourceImagesCollection& images = owner->GetSourceImages();
    images.RemoveReference(id);
    if (!images.IsReferenced(id)) {
        CBatchLock(*owner).Unlock();
    }
}

}  // namespace Kavari
