#include "Imaging/Image.h"

#include "Image/ImageInfo.h"
#include "Imaging/Geometry.h"
#include "Imaging/TiffFile.h"

#include <Image/IImageTransformationServices.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cmath>

namespace Image {

namespace {

CPix Unpack(const CPackedPixels& packed, EColorType type) {
    if (packed.format == EFileFormat::Jpeg && type == EColorType::Gray) {
        return DecodeJpegGray(packed.bytes, packed.name);
    }
    CPix pix =
        packed.format == EFileFormat::Tiff ? DecodeTiff(packed.bytes, packed.name) : Decode(packed.bytes, packed.name);
    return GetType(pix.get()) == type ? std::move(pix) : Convert(pix.get(), type);
}

}  // namespace

CPackedPixels Pack(const IImage& image) {
    const auto* const own = dynamic_cast<const CImage*>(&image);
    if (const CSharedPacked packed = own != nullptr ? own->GetPacked() : nullptr) {
        return *packed;
    }
    const CSharedPix pix = GetPix(image);
    const CPixView view(pix.get());
    pixSetResolution(view, image.GetInfo()->GetHorizontalResolution(), image.GetInfo()->GetVerticalResolution());
    const bool isPlain = image.GetColorType() == EColorType::BlackAndWhite;
    return {isPlain ? EFileFormat::Tiff : EFileFormat::Png,
            image.GetColorType(),
            isPlain ? EncodeTiff(view) : EncodePng(view),
            MakeThumbnail(view),
            {}};
}

VObj::CBytes MakeThumbnail(const PIX* pix) {
    constexpr VObj::CSize limit{512, 512};
    constexpr int32_t quality = 75;
    const VObj::CSize size = GetSize(pix);
    if (size.width <= limit.width && size.height <= limit.height) {
        return {};
    }
    return Encode(Shrink(pix, FitSize(size, limit)).get(), EFileFormat::Jpeg, quality);
}

CImage::CImage(VObj::CPtr<IImageInfo> imageInfo, CSharedPix pixels)
    : info(std::move(imageInfo)), type(GetType(pixels.get())), pix(std::move(pixels)) {}

CImage::CImage(VObj::CPtr<IImageInfo> imageInfo, CSharedPacked packedPixels, EColorType wantedType)
    : info(std::move(imageInfo)), type(wantedType), packed(std::move(packedPixels)) {
    VObj::Verify(type <= packed->type);
}

CSharedPix CImage::GetPix() const {
    const std::lock_guard lock(guard);
    if (pix == nullptr) {
        CPix unpacked = Unpack(*packed, type);
        if (Image::GetSize(unpacked.get()) != info->GetSize()) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, packed->name);
        }
        pix = std::move(unpacked);
    }
    return pix;
}

CPix CImage::GetThumbnail() const {
    return packed && !packed->thumbnail.empty() ? Decode(packed->thumbnail, packed->name) : nullptr;
}

VObj::CPtr<IImage> CImage::ConvertTo(EColorType wantedType) const {
    if (wantedType == type) {
        return VObj::CPtr<IImage>(const_cast<CImage*>(this));
    }
    if (wantedType == EColorType::Gray && packed && packed->format == EFileFormat::Jpeg) {
        return VObj::Make<CImage>(info, packed, wantedType);
    }
    if (wantedType == EColorType::BlackAndWhite && type == EColorType::Color) {
        return ConvertTo(EColorType::Gray)->ConvertTo(wantedType);
    }
    return VObj::Make<CImage>(info, Convert(GetPix().get(), wantedType));
}

/// For a picture that tells none: that of a sheet of paper if it has the shape of one, but too few pixels for the usual
/// resolution.
static int32_t GuessResolution(VObj::CSize size) {
    constexpr int32_t usual = 300;
    constexpr int32_t ofScreens = 72;
    const int32_t longer = std::max(size.width, size.height);
    const double shape = static_cast<double>(longer) / std::max(std::min(size.width, size.height), 1);
    const double inches = shape < 1.35 ? 11 : 11.69;
    const bool isSheet = shape > 1.28 && shape < 1.45;
    return isSheet ? std::clamp(static_cast<int32_t>(std::lround(longer / inches)), ofScreens, usual) : usual;
}

/// What is believed of two resolutions. The pixels of faxes are up to four times as long as wide; where they would be
/// much longer, only a resolution that scanners have counts.
static std::pair<int32_t, int32_t> ChooseResolutions(VObj::CSize size, int32_t horizontal, int32_t vertical) {
    constexpr int32_t mostDifference = 10;
    const int32_t lower = std::min(horizontal, vertical);
    const bool areContradicting = lower >= 1 && std::max(horizontal, vertical) / mostDifference > lower;
    const int32_t least = areContradicting ? 50 : 1;
    const int32_t most = areContradicting ? 2400 : 100'000;
    const bool hasHorizontal = horizontal >= least && horizontal <= most;
    const bool hasVertical = vertical >= least && vertical <= most;
    const int32_t other = hasHorizontal ? horizontal : hasVertical ? vertical : GuessResolution(size);
    return {hasHorizontal ? horizontal : other, hasVertical ? vertical : other};
}

VObj::CPtr<IImageInfo> MakeInfo(VObj::CSize size, int32_t horizontalResolution, int32_t verticalResolution,
                                VObj::CMap<VObj::CUnicodeString, int32_t> metadata, ETiffCompression compression) {
    const auto [horizontal, vertical] = ChooseResolutions(size, horizontalResolution, verticalResolution);
    const auto info = VObj::CreateObject<IImageInfoData>(u"Image.ImageInfo");
    info->SetData({size, horizontal, vertical, std::move(metadata), compression});
    return info;
}

VObj::CPtr<IImage> MakeImage(CPix pix) {
    const auto info = MakeInfo(GetSize(pix.get()), pixGetXRes(pix.get()), pixGetYRes(pix.get()));
    return VObj::Make<CImage>(info, std::move(pix));
}

VObj::CPtr<IImage> MakeImage(CPix pix, int32_t resolution) {
    const auto info = MakeInfo(GetSize(pix.get()), resolution, resolution);
    return VObj::Make<CImage>(info, std::move(pix));
}

VObj::CPtr<IImage> MakeImage(CPix pix, const IImage& source) {
    const VObj::CPtr<IImageInfo> old = source.GetInfo();
    const VObj::CSize size = GetSize(pix.get());
    const auto info = size == old->GetSize() ? old
                                             : MakeInfo(size, old->GetHorizontalResolution(),
                                                        old->GetVerticalResolution(), old->GetAllMetadata());
    return VObj::Make<CImage>(info, std::move(pix));
}

VObj::CPtr<IImage> Redescribe(const VObj::CPtr<IImage>& image, const VObj::CPtr<IImageInfo>& info) {
    VObj::Verify(info->GetSize() == image->GetSize());
    const auto own = VObj::As<CImage>(image);
    if (own && own->GetPacked()) {
        return VObj::Make<CImage>(info, own->GetPacked(), own->GetColorType());
    }
    return VObj::Make<CImage>(info, GetPix(*image));
}

CSharedPix GetPix(const IImage& image) {
    if (const auto* const own = dynamic_cast<const CImage*>(&image)) {
        return own->GetPix();
    }
    const CPixels pixels = image.GetPixels();
    CPix copy = CreatePix(pixels.type, pixels.size);
    const auto words = static_cast<std::size_t>(std::min(pixels.wordsPerRow, pixGetWpl(copy.get())));
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        std::copy_n(pixels.Row(y), words, pixGetData(copy.get()) + std::ptrdiff_t{y} * pixGetWpl(copy.get()));
    }
    return copy;
}

VObj::CPtr<IImage> CImagesCreator::CreateImage(EColorType type, VObj::CSize size, int32_t resolution) {
    VObj::Verify(size.width > 0 && size.height > 0 && resolution > 0);
    CheckSize(type, size.width, size.height, {});
    CPix pix = CreatePix(type, size);
    if (type != EColorType::BlackAndWhite) {
        pixSetAll(pix.get());
    }
    return MakeImage(std::move(pix), resolution);
}

void SerializePacked(VObj::CArchive& archive, CPackedPixels& packed, VObj::CSize size) {
    auto format = static_cast<int32_t>(packed.format);
    auto pixelBytes = static_cast<uint32_t>(packed.bytes.size());
    auto thumbnailBytes = static_cast<uint32_t>(packed.thumbnail.size());
    archive.Serialize(format, packed.type, thumbnailBytes, pixelBytes);
    if (archive.IsStoring()) {
        archive.Write(packed.thumbnail.data(), packed.thumbnail.size());
        archive.Write(packed.bytes.data(), packed.bytes.size());
        return;
    }
    packed.format = static_cast<EFileFormat>(format);
    packed.name = archive.Name();
    packed.thumbnail = archive.ReadBytes(thumbnailBytes);
    packed.bytes = archive.ReadBytes(pixelBytes);
    const bool isTiff = packed.format == EFileFormat::Tiff;
    archive.Check(isTiff || packed.format == EFileFormat::Png || packed.format == EFileFormat::Jpeg);
    const VObj::CSize found =
        isTiff ? ReadTiffSize(packed.bytes, packed.name) : ReadHeader(packed.bytes, packed.name).size;
    archive.Check(found == size);
}

void CImageSerializationTools::StoreImage(const IImage& image, VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.WriteObject(image.GetInfo().Get());
    CPackedPixels packed = Pack(image);
    SerializePacked(archive, packed, image.GetSize());
}

VObj::CPtr<IImage> CImageSerializationTools::LoadImage(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    const auto info = VObj::As<IImageInfo>(archive.ReadObject(VObj::IsKindOf<IImageInfo>));
    archive.Check(static_cast<bool>(info));
    const auto packed = std::make_shared<CPackedPixels>();
    SerializePacked(archive, *packed, info->GetSize());
    return VObj::Make<CImage>(info, packed, packed->type);
}

}  // namespace Image
