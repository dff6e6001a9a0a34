#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Gives all of a page the places that it has on the scan, before that was straightened or cropped.
void MoveToScan(CPage& page, const Image::ICoordinatesConverter& converter);

}  // namespace OcrExport
