#pragma once

#include "Document/Image/PreparedImageInfo.h"
#include "Document/Page/BatchPage.h"

namespace Kavari {

/// A page's picture before another one took its place. It lies in a folder for temporary files until the page's history
/// lets go of it.
class CBatchPageImageUndoEvent final : public Undo::IUndoEvent {
public:
    /// The page must be held and have a picture.
    explicit CBatchPageImageUndoEvent(CBatchPage& changedPage) : page(&changedPage), image(page->KeepImage(u"Undo")) {}

    void Apply() override { page->ApplyImageChange(image, false); }
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override;

private:
    const VObj::CPtr<CBatchPage> page;
    const CPreparedImageInfo image;
};

}  // namespace Kavari
