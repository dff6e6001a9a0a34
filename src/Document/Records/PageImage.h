#pragma once

#include "Document/Records/BatchPageAttributes.h"
#include "Foundation/Damage.h"

#include <ImageDocument/IImageDocument.h>

namespace Kavari {

/// What a page's record says of the picture that the page has now. It is kept with the picture too: the picture and the
/// document's header are stored one after the other, and a killed process must not leave a page with the layout of
/// another picture.
struct CPageImageDescription {
    VObj::COptional<CBatchPageImageFormat> format;
    CBatchPageImageModifications history;

    static CPageImageDescription Of(const CBatchPageAttributesBase& record) {
        return {record.picture.format, record.picture.history};
    }
    void ApplyTo(CBatchPageAttributesBase& record) const {
        record.picture.format = format;
        record.picture.history = history;
    }
    friend bool operator==(const CPageImageDescription&, const CPageImageDescription&) = default;
};

/// A page's picture on its way to and from a storage.
struct CPageImage {
    /// Its pixels need not be unpacked on the way.
    VObj::CPtr<ImageDocument::IImageDocument> document;
    /// From the page's source image to where the document's own converter begins; null where that is one and the same.
    VObj::CPtr<Image::ICoordinatesConverter> baseConverter;
    CPageImageDescription description;
};

/// Whether a storage raised this because it has no picture that could be used, now or later. A version that seems to be
/// newer than that of the document is damage.
inline bool IsPictureLost(const VObj::CException& exception) {
    const auto* const check = dynamic_cast<const VObj::CCheckException*>(&exception);
    const auto* const file = dynamic_cast<const VObj::CFileException*>(&exception);
    return IsDamage(exception) || (check != nullptr && check->Is(VObj::ERR_BAD_ARCHIVE_VERSION)) ||
           (file != nullptr &&
            (file->Cause() == VObj::EFileCause::FileNotFound || file->Cause() == VObj::EFileCause::PathNotFound));
}

}  // namespace Kavari
