#pragma once

#include "OcrExport/Page/PageColors.h"

#include <Export/PictureParams.h>

#include <VObj/Files/MemoryFile.h>

namespace OcrExport {

/// A picture as the bytes of a file.
struct CPackedPicture {
    VObj::CBytes bytes;
    /// "jpeg" or "png", also the file's extension.
    std::string type;
    VObj::CSize size;
    Image::EColorType color = Image::EColorType::Color;
    /// In dots per inch, as the bytes say; 0 when they say nothing.
    int32_t resolution = 0;

    std::string_view GetText() const { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }
};

/// A part of the page's picture, which the page must have; what lies outside of it is left out. Without a loss where
/// the parameters ask for it, and always in black and white.
CPackedPicture PackPicture(const CPage& page, const VObj::CRect& part, const Export::CPictureParams& params);
/// The same of another picture, at a scale.
CPackedPicture PackPicture(const PIX* picture, const VObj::CRect& part, double scale,
                           const Export::CPictureParams& params);

CPackedPicture PackJpeg(PIX* pix, int32_t quality);
CPackedPicture PackPng(PIX* pix);

/// Takes what a function of the library made. It answers null when there is no memory.
inline Image::CPix Checked(PIX* made) {
    if (made == nullptr) {
        throw VObj::CMemoryException();
    }
    return Image::CPix(made);
}

/// What of a rectangle lies in a picture.
inline VObj::CRect ClipTo(const PIX* picture, const VObj::CRect& rect) {
    const VObj::CSize size = Image::GetPixels(picture).size;
    return {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, size.width),
            std::min(rect.bottom, size.height)};
}

/// What of a resolution is wanted, in dots per inch.
int32_t ChooseResolution(const Export::CResolution& wanted, int32_t own);

/// The page's picture with as many colours as are wanted and of use.
VObj::CPtr<Image::IImage> ChooseColors(const ImageDocument::IImageDocument& picture,
                                       Kavari::TPictureColourControlType colors);

/// A new picture of another one's part, at a scale.
Image::CPix CutPicture(const PIX* picture, const VObj::CRect& part, double scale);

}  // namespace OcrExport
