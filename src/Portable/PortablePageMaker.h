#pragma once

#include "Document/Pages/PageArrays.h"
#include "Portable/PortablePart.h"

#include <map>

namespace Kavari {

class CBatchPage;

// Single parts. The page must be held.

/// Null for a page without a picture.
CPortablePart MakeImageDocumentPart(CBatchPage& page, TPortableImageMode mode);
CPortablePart MakeOcrDataPart(CBatchPage& page);
CPortablePart MakeAttributesPart(const CBatchPage& page, bool keepsSourcePassword);
/// The file that the page was made from. Null when the page has none, when it is too large, and, with a warning, when
/// it can't be read.
CPortablePart MakeSourceImagePart(const CBatchPage& page, bool keepsPassword);

/// Takes pages apart. What several of them share is made once.
class CPortablePageMaker {
public:
    /// All pages that will be made.
    CPortablePageMaker(CBatchPagesArray movedPages, TPortableImageMode wantedImageMode, CPortableDataFlags wantedData)
        : pages(std::move(movedPages)), imageMode(wantedImageMode), flags(wantedData) {}

    /// The page must be held.
    CPortableDocumentPage MakePage(CBatchPage& page);

    /// What the pages refer to by index.
    const VObj::CArray<CPortablePart>& GetDocumentAuxData() const noexcept { return documentAuxData; }
    const VObj::CArray<CPortablePart>& GetSourceImages() const noexcept { return sourceImages; }
    /// Of all that was made.
    int64_t GetByteCount() const noexcept { return byteCount; }

private:
    const CBatchPagesArray pages;
    const TPortableImageMode imageMode;
    const CPortableDataFlags flags;
    VObj::CArray<CPortablePart> documentAuxData;
    VObj::CArray<CPortablePart> sourceImages;
    // Where what is known by an id lies; -1 for a file that doesn't come along.
    std::map<VObj::CGuid, int32_t> auxDataIndexes;
    std::map<VObj::CGuid, int32_t> sourceImageIndexes;
    int64_t byteCount = 0;

    VObj::CPtr<CBufferedObject> StoreBookmarks(CBatchPage& page) const;
    void AddAuxData(CBatchPage& page, CPortableDocumentPage& parts);
    int32_t FindSourceImage(const CBatchPage& page);
    CPortablePart Count(CPortablePart part);
};

}  // namespace Kavari
