#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Finds the grounds that reach from the top of the paper to its bottom, as behind the side column of a CV, but not one
/// that fills the page.
VObj::CArray<CPageGround> FindSideGrounds(const CPage& page);

}  // namespace OcrExport
