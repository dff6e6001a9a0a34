#pragma once

#include <Image/IImageFileFormat.h>
#include <Kavari/FileFormats.h>

namespace Kavari {

class IExportOptions;

/// A format for a file dialog.
struct CImageFormatInfo {
    /// For users.
    VObj::CUnicodeString description;
    /// Without their points, the usual one first.
    VObj::CArray<VObj::CUnicodeString> extensions;
};

/// "Kavari.ImageFormatsInfo": which image files the engine opens, and how it saves pages. An index is a place in one of
/// the two lists; others are internal errors.
class IImageFormatsInfo : public virtual VObj::IObject {
public:
    virtual int32_t GetOpenFormatCount() const = 0;
    virtual Image::EFileFormat GetOpenFormat(int32_t index) const = 0;
    virtual CImageFormatInfo GetOpenFormatInfo(int32_t index) const = 0;
    virtual bool IsOpenFormat(Image::EFileFormat kind) const = 0;

    virtual int32_t GetSaveFormatCount() const = 0;
    virtual TImageSaveFormat GetSaveFormat(int32_t index) const = 0;
    virtual CImageFormatInfo GetSaveFormatInfo(int32_t index) const = 0;
    /// Its index; -1 for one that is not in the list.
    virtual int32_t FindSaveFormat(TImageSaveFormat saveFormat) const = 0;

    // These take any format.

    /// Whether one file holds several pages.
    virtual bool CanSaveSeveralPages(TImageSaveFormat saveFormat) const = 0;
    /// Null for a format that nobody knows, or that the engine lacks.
    virtual VObj::CPtr<Image::IImageFileFormat> GetFormatDescriptor(TImageSaveFormat saveFormat) const = 0;
    /// The parameters to write a file with, null where there is nothing to choose. The options, which may be null, tell
    /// the quality of JPEG files.
    virtual VObj::CPtr<Image::IImageSaveParams> GetSaveFormatFor(TImageSaveFormat saveFormat,
                                                                 const IExportOptions* options) const = 0;
    /// The image with the colours that the format saves. PDF files save all.
    virtual VObj::CPtr<Image::IImage> ConvertImageFor(TImageSaveFormat saveFormat,
                                                      const Image::IImage& image) const = 0;
    /// An internal error for PDF files.
    virtual Image::EColorType GetSaveFormatColorType(TImageSaveFormat saveFormat) const = 0;
};

}  // namespace Kavari
