#pragma once

#include "Document/Image/PreparedImageInfo.h"
#include "Document/Records/ImageModifications.h"

#include <Kavari/IProcessingCallback.h>

/// Edits of a page's picture.
///
/// Most of them are data: what makes the new picture, and what the page's history says of it then. `CImageEditor` does
/// what they have in common. They stand in ToneEdits.h, AreaEdits.h and GeometryEdits.h; those that may make several
/// pages of one in PageSplits.h. RunImageOperation.cpp lists which operation is which edit.
namespace Kavari {

class IPageProcessingData;

using CImageDocumentPtr = VObj::CPtr<ImageDocument::IImageDocument>;
/// What became of a page: one picture, or several; none when the host has cancelled the work.
using CImageResults = VObj::CArray<CPreparedImageInfo>;

struct CEditedImage {
    bool isChanged = false;
    /// The old picture when nothing has changed.
    const ImageDocument::IImageDocument& document;
};

/// One edit, to be run while the parameters that it was made from exist.
struct CImageEdit {
    using CRecorder = std::function<void(CBatchPageImageModifications& history, const CEditedImage& edited)>;

    /// Gives the new picture: the old one when there was nothing to do, null when the engine can't do it.
    std::function<CImageDocumentPtr(const CImageDocumentPtr& document)> make;
    CRecorder record;
    /// A picture with fewer colours is left as it is.
    Image::EColorType neededColors = Image::EColorType::BlackAndWhite;
};

// Recorders of steps without parameters, which are active when they have changed the picture

CImageEdit::CRecorder Recolored(TImageModificationKind kind);
/// The layout no longer fits.
CImageEdit::CRecorder Moved(TImageModificationKind kind);

/// For what the engine was to find on the picture, and hasn't.
CImageEdit NothingFound(CImageModificationRecorder record);

class CImageEditor {
public:
    /// The page must outlive the editor, and stays as it is. The callback may be null.
    CImageEditor(IPageProcessingData& editedPage, IProcessingCallback* hostCallback)
        : page(editedPage), callback(hostCallback) {}

    IPageProcessingData& GetPage() const noexcept { return page; }
    const VObj::CPtr<IProcessingCallback>& GetCallback() const noexcept { return callback; }
    /// The page's picture.
    CImageDocumentPtr GetDocument() const;

    /// Tells the host when the edit can't be done; the history then says that it had no effect.
    CImageResults Run(const CImageEdit& edit) const;
    /// What a page with that picture is to become. The page's own one, and null, leave the picture as it is.
    CPreparedImageInfo Prepare(const CImageDocumentPtr& document, const CImageModificationRecorder& record) const;

private:
    IPageProcessingData& page;
    const VObj::CPtr<IProcessingCallback> callback;

    CImageDocumentPtr Make(const CImageEdit& edit, const CImageDocumentPtr& document) const;
    void Tell(const VObj::CMessage& message) const;
};

/// Without an image unless the options want previews to be made together with pictures.
CPagePreview CreateWantedPreview(const IDocumentOptions& options, const ImageDocument::IImageDocument& document);

}  // namespace Kavari
