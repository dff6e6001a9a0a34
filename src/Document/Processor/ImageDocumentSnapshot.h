#pragma once

#include "Document/Image/PreparedImageInfo.h"

#include <Kavari/IImageDocumentSnapshot.h>

namespace Kavari {

class CBatchPage;

class CImageDocumentSnapshot final : public IImageDocumentSnapshot {
public:
    explicit CImageDocumentSnapshot(CBatchPage& page);

    /// Any other page is an internal error.
    void Restore(IDocumentPage& page) override;

private:
    const VObj::CGuid documentId;
    const CPageId pageId;
    const CPreparedImageInfo image;
};

class CImageDocumentSnapshotCreator final : public IImageDocumentSnapshotCreator {
public:
    VObj::CPtr<IImageDocumentSnapshot> CreateSnapshot(IDocumentPage& page) override;
};

}  // namespace Kavari
