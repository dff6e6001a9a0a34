#pragma once

#include <ImageDocument/IImageDocument.h>

#include <VObj/Undo/Undo.h>

namespace Kavari {

/// Hears that the picture in a container is replaced. What the first notice raises leaves the old one in place.
class IImageDocumentContainerNotification {
public:
    virtual ~IImageDocumentContainerNotification() = default;

    virtual void OnBeforeImageDocumentChange() = 0;
    virtual void OnAfterImageDocumentChange() = 0;
};

/// "Kavari.ImageDocumentContainer": the place of a page's picture. Whoever asks for the picture has it loaded.
///
/// With an undo manager attached each replacement can be undone. A page records that by itself, and has none attached
/// here. Only its own operations change a page's picture for good: another one that is put here is forgotten with the
/// page's last lock.
class IImageDocumentContainer : public Undo::CUndoableImpl {
public:
    /// Null without a picture.
    virtual VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() = 0;
    /// From the page's source image to the picture; null without one.
    virtual VObj::CPtr<Image::ICompoundCoordinatesConverter> GetCoordinatesConverter() = 0;
    /// `converter` leads from the page's source image to where the document's own converter begins. With null, that is
    /// one and the same. A null document leaves the container without a picture.
    virtual void SetImageDocument(VObj::CPtr<ImageDocument::IImageDocument> document,
                                  const Image::ICoordinatesConverter* converter) = 0;
    /// The same as `GetImageDocument`, made independent of where it is stored. The container must have been given a
    /// picture.
    virtual VObj::CPtr<ImageDocument::IImageDocument> GetLoadedImageDocument() = 0;

    /// Listeners are called from the highest priority to the lowest, equal ones in the order added. They are not owned.
    /// Adding one twice is an internal error.
    virtual void AddListener(IImageDocumentContainerNotification& listener, int32_t priority) = 0;
    /// Does nothing for a listener that is not there.
    virtual void RemoveListener(IImageDocumentContainerNotification& listener) = 0;
};

}  // namespace Kavari
