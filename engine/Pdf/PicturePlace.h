#pragma once

#include "Pdf/PageBox.h"

#include <qpdf/QPDFMatrix.hh>

#include <optional>

namespace PdfService {

/// A picture that is all one sees of a page.
struct CPagePicture {
    QPDFObjectHandle image;
    /// How to turn it to be seen as on the page, as cameras count (1 to 8).
    int32_t exifOrientation = 1;
    /// What the page shows of it, in its own pixels.
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
    /// Pixels per inch along its own rows and columns.
    double horizontalResolution = 0;
    double verticalResolution = 0;
};

/// Finds what a page shows of a picture that the matrix puts there, when it is turned by some quarters. Nothing when
/// the picture is slanted.
std::optional<CPagePicture> FindPicturePlace(QPDFObjectHandle image, const QPDFMatrix& matrix, const CBox& page,
                                             int32_t turns);

}  // namespace PdfService
