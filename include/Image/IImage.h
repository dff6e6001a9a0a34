#pragma once

#include <Kavari/PropertySet.h>

#include <VObj/Base/Enum.h>

#include <span>

namespace Image {

/// What a pixel can be. The order is that of how much it can show.
VOBJ_ENUM(EColorType, 3, BlackAndWhite, Gray, Color);

/// What is told of an image without its pixels. Storable; never changes once it is made.
class IImageInfo : public virtual VObj::IObject {
public:
    /// In pixels.
    virtual VObj::CSize GetSize() const = 0;
    /// In dots per inch, at least 1. A file that tells none counts as 300.
    virtual int32_t GetHorizontalResolution() const = 0;
    virtual int32_t GetVerticalResolution() const = 0;
    /// What the file says besides, as numbers by name: "isPhoto", "isScan" and the like. Nothing for an absent name.
    virtual VObj::COptional<int32_t> GetMetadata(VObj::CUnicodeStringView name) const = 0;
    virtual const VObj::CMap<VObj::CUnicodeString, int32_t>& GetAllMetadata() const = 0;
};

/// The compressions of TIFF pages, by what the pixels are. Hosts' save formats use the numbers up to `ColorLossless`.
enum class ETiffCompression : int32_t {
    Unknown = 0,
    BlackAndWhiteNone = 1,
    BlackAndWhiteHuffman = 2,
    BlackAndWhiteCcitt3 = 3,
    BlackAndWhiteCcitt4 = 4,
    BlackAndWhiteLzw = 5,
    BlackAndWhiteZip = 6,
    BlackAndWhitePackBits = 7,
    GrayNone = 8,
    GrayLzw = 9,
    GrayJpeg = 10,
    GrayLossless = 11,  ///< A wavelet format that this engine doesn't have, as `ColorLossless`.
    GrayZip = 12,
    GrayPackBits = 13,
    ColorNone = 14,
    ColorLzw = 15,
    ColorJpeg = 16,
    ColorZip = 17,
    ColorPackBits = 18,
    ColorLossless = 22,
};

class ITiffImageInfo : public virtual IImageInfo {
public:
    virtual ETiffCompression GetCompression() const = 0;
};

/// The pixels of an image as they lie in memory, from top to bottom. A row is a number of 32-bit words; its leftmost
/// pixel lies in the highest bits of the first one. Valid as long as the image.
///
///     black and white  1 bit, 1 is black
///     grey             8 bits, 255 is white
///     colours          32 bits: red, green, blue and an unused byte, red highest
struct CPixels {
    EColorType type{};
    VObj::CSize size;
    int32_t wordsPerRow = 0;
    const uint32_t* words = nullptr;

    const uint32_t* Row(int32_t y) const { return words + static_cast<std::ptrdiff_t>(y) * wordsPerRow; }
};

/// An image. It never changes, so any number of threads may share it; whatever works on one gives a new image, or the
/// same one when there was nothing to do.
class IImage : public virtual VObj::IObject {
public:
    virtual EColorType GetColorType() const = 0;
    virtual VObj::CPtr<IImageInfo> GetInfo() const = 0;
    VObj::CSize GetSize() const { return GetInfo()->GetSize(); }
    /// The image itself when it has the type already. Grey and colours become black and white at a level that suits the
    /// image.
    virtual VObj::CPtr<IImage> ConvertTo(EColorType type) const = 0;
    /// May decode the image, which can take a tenth of a second once.
    virtual CPixels GetPixels() const = 0;
    /// The host's values; only images from older documents have any. Null otherwise.
    virtual VObj::CPtr<Kavari::IPropertySet> GetProperties() const = 0;
};

/// An image that may still have the bytes of the file that it came from.
class IPackedImage : public virtual IImage {
public:
    /// A JPEG file of exactly these pixels, valid as long as the image; empty when there is none.
    virtual std::span<const uint8_t> GetJpeg() const = 0;
};

/// "Image.ImagesCreator"
class IImagesCreator : public virtual VObj::IObject {
public:
    /// A white image.
    virtual VObj::CPtr<IImage> CreateImage(EColorType type, VObj::CSize size, int32_t resolution) = 0;
};

/// "Image.ImageSerializationTools"
class IImageSerializationTools : public virtual VObj::IObject {
public:
    virtual void StoreImage(const IImage& image, VObj::CArchive& archive) = 0;
    virtual VObj::CPtr<IImage> LoadImage(VObj::CArchive& archive) = 0;
};

}  // namespace Image
