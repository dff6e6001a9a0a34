/*
 * Holds the handle of a page's current picture and replaces it on request. Replacements go through
 * `SetDocument`, which notifies the listeners, records the old handle for undo, swaps, and
 * notifies again. Undoing takes the same path, so listeners hear of it like of any other change.
 */
#include "Document/Image/ImageDocumentContainer.h"

#include "Foundation/ForeignCalls.h"

namespace Kavari {

/// The handle before a replacement. Handles never change, so keeping it is enough.
class CImageDocumentContainer::CUndoEvent final : public Undo::IUndoEvent {
public:
    explicit CUndoEvent(CImageDocumentContainer& changed) : container(&changed), document(changed.document) {}

    // With an undo manager present, this records the handle being replaced in turn, which makes
    // the way back possible.
    void Apply() override { container->SetDocument(document); }
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override {
        const auto* const other = dynamic_cast<const CUndoEvent*>(&following);
        if (!isAllowed || other == nullptr || other->container != container) {
            return false;
        }
        // The earlier event is enough for both. After changes from A to B to C this one holds A
        // and the following one B; applying this one leads straight back to A.
        merged = VObj::CPtr<IUndoEvent>(this);
        return true;
    }

private:
    const VObj::CPtr<CImageDocumentContainer> container;
    const VObj::CPtr<CImageDocument> document;
};

VObj::CPtr<ImageDocument::IImageDocument> CImageDocumentContainer::GetImageDocument() {
    return document ? document->GetImageDocument() : nullptr;
}

VObj::CPtr<Image::ICompoundCoordinatesConverter> CImageDocumentContainer::GetCoordinatesConverter() {
    return document ? document->GetCoordinatesConverter() : nullptr;
}

void CImageDocumentContainer::SetImageDocument(VObj::CPtr<ImageDocument::IImageDocument> image,
                                               const Image::ICoordinatesConverter* converter) {
    // A new handle is made even for the same image, so this counts as a change. A null image gives
    // an empty handle, not a null one.
    SetDocument(VObj::Make<CImageDocument>(std::move(image), converter));
}

VObj::CPtr<ImageDocument::IImageDocument> CImageDocumentContainer::GetLoadedImageDocument() {
    VObj::CPtr<ImageDocument::IImageDocument> image = document->GetImageDocument();
    ReleaseImageDocumentStorage(image);
    return image;
}

void CImageDocumentContainer::AddListener(IImageDocumentContainerNotification& listener, int32_t priority) {
    listeners.Add(listener, priority);
}

void CImageDocumentContainer::RemoveListener(IImageDocumentContainerNotification& listener) {
    listeners.Remove(listener);
}

void CImageDocumentContainer::SetDocument(VObj::CPtr<CImageDocument> newDocument) {
    // Setting the same handle again sends no notices and leaves no undo step.
    if (newDocument == document) {
        return;
    }
    const VObj::CPtr<CImageDocumentContainer> self(this);  // a listener may let go of it
    Notify(&IImageDocumentContainerNotification::OnBeforeImageDocumentChange);
    if (Undo::IUndoManager* const manager = GetUndoManager()) {
        // Must come before the swap, because the event copies the handle that the container has at
        // this moment.
        manager->AddEvent(VObj::Make<CUndoEvent>(*this));
    }
    document = std::move(newDocument);
    Notify(&IImageDocumentContainerNotification::OnAfterImageDocumentChange);
}

void CImageDocumentContainer::Notify(void (IImageDocumentContainerNotification::*notice)()) {
    CallForeign([&] { listeners.Send([notice](auto& listener) { (listener.*notice)(); }); });
}

}  // namespace Kavari
