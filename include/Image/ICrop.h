#pragma once

#include <Image/ICoordinatesConverter.h>
#include <Image/IImage.h>

/// What can be found on an image.
namespace Image {

/// "Image.Crop"
class ICrop : public virtual VObj::IObject {
public:
    /// The corners of a sheet that was photographed or scanned with what lies around it; nothing when none is seen.
    virtual VObj::COptional<CQuad> FindSheet(const IImage& image) = 0;
    /// Columns and rows that lie in the shadow of a scanner's lid, or of the fold of a book.
    virtual VObj::CArray<VObj::CRect> FindShadows(const IImage& image) = 0;
};

/// "Image.BlackSquaresFinder"
class IBlackSquaresFinder : public virtual VObj::IObject {
public:
    /// The marks in the corners of forms.
    virtual VObj::CArray<VObj::CRect> FindSquares(const IImage& blackAndWhite) = 0;
};

}  // namespace Image
