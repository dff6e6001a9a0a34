#pragma once

#include "Document/Image/ImageDocument.h"

#include <Kavari/IImageDocumentContainer.h>
#include <Kavari/ListenerList.h>

namespace Kavari {

/// The container as the library sees it: it holds a handle.
class CImageDocumentContainer final : public IImageDocumentContainer {
public:
    CImageDocumentContainer() = default;
    explicit CImageDocumentContainer(VObj::CPtr<CImageDocument> image) : document(std::move(image)) {}

    VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() override;
    VObj::CPtr<Image::ICompoundCoordinatesConverter> GetCoordinatesConverter() override;
    void SetImageDocument(VObj::CPtr<ImageDocument::IImageDocument> image,
                          const Image::ICoordinatesConverter* converter) override;
    VObj::CPtr<ImageDocument::IImageDocument> GetLoadedImageDocument() override;
    void AddListener(IImageDocumentContainerNotification& listener, int32_t priority) override;
    void RemoveListener(IImageDocumentContainerNotification& listener) override;

    /// Null in a new container.
    const VObj::CPtr<CImageDocument>& GetDocument() const noexcept { return document; }
    /// Replaces the handle. Does nothing for the one that is there.
    void SetDocument(VObj::CPtr<CImageDocument> newDocument);

private:
    class CUndoEvent;

    VObj::CPtr<CImageDocument> document;
    CListenerList<IImageDocumentContainerNotification, ESendMode::Snapshot> listeners;

    void Notify(void (IImageDocumentContainerNotification::*notice)());
};

}  // namespace Kavari
