#pragma once

#include <Kavari/IImageFormatsInfo.h>

namespace Kavari {

/// Lists what the engine had when this was made.
class CImageFormatsInfo final : public IImageFormatsInfo {
public:
    CImageFormatsInfo();

    int32_t GetOpenFormatCount() const override { return static_cast<int32_t>(openFormats.size()); }
    Image::EFileFormat GetOpenFormat(int32_t index) const override;
    CImageFormatInfo GetOpenFormatInfo(int32_t index) const override;
    bool IsOpenFormat(Image::EFileFormat kind) const override;
    int32_t GetSaveFormatCount() const override { return static_cast<int32_t>(saveFormats.size()); }
    TImageSaveFormat GetSaveFormat(int32_t index) const override;
    CImageFormatInfo GetSaveFormatInfo(int32_t index) const override;
    int32_t FindSaveFormat(TImageSaveFormat saveFormat) const override;
    bool CanSaveSeveralPages(TImageSaveFormat saveFormat) const override;
    VObj::CPtr<Image::IImageFileFormat> GetFormatDescriptor(TImageSaveFormat saveFormat) const override;
    VObj::CPtr<Image::IImageSaveParams> GetSaveFormatFor(TImageSaveFormat saveFormat,
                                                         const IExportOptions* options) const override;
    VObj::CPtr<Image::IImage> ConvertImageFor(TImageSaveFormat saveFormat, const Image::IImage& image) const override;
    Image::EColorType GetSaveFormatColorType(TImageSaveFormat saveFormat) const override;

private:
    const VObj::CPtr<Image::IFormatsRegistry> registry;
    VObj::CArray<Image::EFileFormat> openFormats;
    VObj::CArray<TImageSaveFormat> saveFormats;
};

}  // namespace Kavari
