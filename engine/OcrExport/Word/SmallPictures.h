#pragma once

#include "OcrExport/Files/PackedPicture.h"

namespace OcrExport {

/// A telephone before its number, and the like.
struct CSmallPicture {
    CPackedPicture packed;
    /// In twentieths of a point.
    VObj::CSize size;
    /// How far it reaches below what the letters beside it stand on, in the same.
    int32_t depth = 0;
};

bool HasSmallPictures(const CPage& page);
/// Gives each of them in the texts of a page a run of its own (`CRun::picture`).
void TakeSmallPictures(CPage& page, const Export::CPictureParams& params);

}  // namespace OcrExport
