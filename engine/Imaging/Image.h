#pragma once

#include "Imaging/Encoded.h"

#include <Image/IImageServices.h>

#include <mutex>

namespace Image {

/// Pixels that were packed by `Pack`, or came from a file and stay as they are there.
struct CPackedPixels {
    /// JPEG, PNG or TIFF.
    EFileFormat format{};
    EColorType type{};
    VObj::CBytes bytes;
    /// A small JPEG of the same picture; may be empty.
    VObj::CBytes thumbnail;
    /// For reports of damage.
    VObj::CUnicodeString name;
};
using CSharedPacked = std::shared_ptr<const CPackedPixels>;

/// An image. Its pixels are unpacked when somebody first asks for them.
class CImage final : public IPackedImage {
public:
    CImage(VObj::CPtr<IImageInfo> imageInfo, CSharedPix pixels);
    /// `wantedType` may be less than that of the packed pixels, never more.
    CImage(VObj::CPtr<IImageInfo> imageInfo, CSharedPacked packedPixels, EColorType wantedType);

    EColorType GetColorType() const override { return type; }
    VObj::CPtr<IImageInfo> GetInfo() const override { return info; }
    VObj::CPtr<IImage> ConvertTo(EColorType wantedType) const override;
    CPixels GetPixels() const override { return Image::GetPixels(GetPix().get()); }
    VObj::CPtr<Kavari::IPropertySet> GetProperties() const override { return nullptr; }
    std::span<const uint8_t> GetJpeg() const override {
        const CSharedPacked own = GetPacked();
        return own && own->format == EFileFormat::Jpeg ? std::span(own->bytes) : std::span<const uint8_t>();
    }

    CSharedPix GetPix() const;
    /// Null unless exactly this image was packed.
    CSharedPacked GetPacked() const { return packed && packed->type == type ? packed : nullptr; }
    /// A small picture of the image; null when there is none.
    CPix GetThumbnail() const;

private:
    const VObj::CPtr<IImageInfo> info;
    const EColorType type;
    const CSharedPacked packed;
    mutable std::mutex guard;
    mutable CSharedPix pix;
};

/// Resolutions that cannot be are replaced by the usual one.
VObj::CPtr<IImageInfo> MakeInfo(VObj::CSize size, int32_t horizontalResolution, int32_t verticalResolution,
                                VObj::CMap<VObj::CUnicodeString, int32_t> metadata = {},
                                ETiffCompression compression = ETiffCompression::Unknown);
/// An image of its own, whose resolution stands in the pixels.
VObj::CPtr<IImage> MakeImage(CPix pix);
/// The same with that resolution in both directions.
VObj::CPtr<IImage> MakeImage(CPix pix, int32_t resolution);
/// The same with the resolution and metadata of the image that it was made from.
VObj::CPtr<IImage> MakeImage(CPix pix, const IImage& source);

/// The same pixels under another description of the same size.
VObj::CPtr<IImage> Redescribe(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImageInfo>& info);

/// The pixels of any image, also of another module's.
CSharedPix GetPix(const IImage& image);
/// As it came, or without a loss: black and white as TIFF, all else as PNG.
CPackedPixels Pack(const IImage& image);
/// A JPEG that fits into 512 x 512 pixels; nothing for an image that does so itself.
VObj::CBytes MakeThumbnail(const PIX* pix);

/// "Image.ImagesCreator"
class CImagesCreator final : public IImagesCreator {
public:
    VObj::CPtr<IImage> CreateImage(EColorType type, VObj::CSize size, int32_t resolution) override;
};

/// "Image.ImageSerializationTools": version 0, the description as an object, the packed pixels.
class CImageSerializationTools final : public IImageSerializationTools {
public:
    void StoreImage(const IImage& image, VObj::CArchive& archive) override;
    VObj::CPtr<IImage> LoadImage(VObj::CArchive& archive) override;
};

/// Stores or loads packed pixels: the format and the type as int32, the sizes of both files as uint32, the files. Their
/// heads must fit the size.
void SerializePacked(VObj::CArchive& archive, CPackedPixels& packed, VObj::CSize size);

}  // namespace Image
