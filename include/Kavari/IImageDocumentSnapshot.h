#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

class IDocumentPage;

/// A page's picture at one moment, with all that the page knew of it. It takes no memory, and lasts until the document
/// is closed.
class IImageDocumentSnapshot : public virtual VObj::IObject {
public:
    /// Gives the picture back to the page that it was taken of, which must be held. That can be undone.
    virtual void Restore(IDocumentPage& page) = 0;
};

/// "Kavari.ImageDocumentSnapshotCreator"
class IImageDocumentSnapshotCreator : public virtual VObj::IObject {
public:
    /// The page must be held.
    virtual VObj::CPtr<IImageDocumentSnapshot> CreateSnapshot(IDocumentPage& page) = 0;
};

}  // namespace Kavari
