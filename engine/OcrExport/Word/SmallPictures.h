#pragma once

#include "OcrExport/Files/PackedPicture.h"

namespace OcrExport {

/// A telephone before its number, and the like.
struct CSmallPicture {
    CPackedPicture packed;
    /// In twentieths of a point.
    VObj::CSize size;
};

bool HasSmallPictures(const CPage& page);
/// Gives each of them in the texts of a page a run of its own (`CRun::picture`).
void TakeSmallPictures(CPage& page, const Export::CPictureParams& params);

}  // namespace OcrExport
