#include "Imaging/Encoded.h"

#include "Imaging/FaxCoded.h"
#include "Imaging/Jpeg.h"
#include "Imaging/Jpeg2000.h"
#include "Imaging/NumberReader.h"
#include "Imaging/Pcx.h"

#include <VObj/Errors/ImageErrors.h>

#include <zlib.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace Image {

namespace {

[[noreturn]] void RaiseNotReadable(VObj::CUnicodeStringView name) {
    VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
}

/// The orientation among the tags of a camera.
int32_t ReadExifOrientation(std::span<const uint8_t> exif) {
    if (exif.size() < 8) {
        return 0;
    }
    const CNumberReader numbers(exif, exif[0] == 'M');
    const std::size_t directory = numbers.At(4, 4);
    const std::size_t count = numbers.At(directory, 2);
    constexpr uint32_t orientationTag = 0x112;
    for (std::size_t i = 0; i < count && directory + 12 * i < exif.size(); ++i) {
        const std::size_t entry = directory + 2 + 12 * i;
        if (numbers.At(entry, 2) == orientationTag) {
            const uint32_t orientation = numbers.At(entry + 8, 2);
            return orientation <= 8 ? static_cast<int32_t>(orientation) : 0;
        }
    }
    return 0;
}

int32_t FindJpegOrientation(std::span<const uint8_t> jpeg) {
    const CNumberReader numbers(jpeg, true);
    constexpr uint32_t applicationData = 0xFFE1;
    constexpr uint32_t startOfScan = 0xFFDA;
    for (std::size_t at = 2; at + 4 <= jpeg.size();) {
        const uint32_t marker = numbers.At(at, 2);
        const std::size_t length = numbers.At(at + 2, 2);
        if (marker < 0xFF00 || marker == startOfScan || length < 2 || length > jpeg.size() - at - 2) {
            break;
        }
        if (marker == applicationData && length >= 8 && std::memcmp(&jpeg[at + 4], "Exif\0", 6) == 0) {
            return ReadExifOrientation(jpeg.subspan(at + 10, length - 8));
        }
        at += 2 + length;
    }
    return 0;
}

/// The first picture of a GIF file and where it ends. The library would unpack all of them, whatever they take.
struct CFirstGifPicture {
    VObj::CSize size;
    std::size_t end = 0;
};

CFirstGifPicture FindFirstGifPicture(std::span<const uint8_t> gif, VObj::CUnicodeStringView name) {
    const CNumberReader numbers(gif, false);
    const auto paletteSize = [](uint32_t flags) -> std::size_t {
        return (flags & 0x80) != 0 ? std::size_t{3} << ((flags & 7) + 1) : 0;
    };
    const auto skipBlocks = [&](std::size_t at) {
        while (numbers.At(at, 1) != 0) {
            at += 1 + numbers.At(at, 1);
        }
        return at + 1;
    };
    std::size_t at = 13 + paletteSize(numbers.At(10, 1));
    while (numbers.At(at, 1) == '!') {
        at = skipBlocks(at + 2);
    }
    if (numbers.At(at, 1) != ',') {
        RaiseNotReadable(name);
    }
    CFirstGifPicture picture;
    picture.size = {static_cast<int32_t>(numbers.At(at + 5, 2)), static_cast<int32_t>(numbers.At(at + 7, 2))};
    picture.end = std::min(skipBlocks(at + 11 + paletteSize(numbers.At(at + 9, 1))), gif.size());
    return picture;
}

constexpr std::size_t BmpFileHeaderSize = 14;

std::span<const uint8_t> GetDib(std::span<const uint8_t> bmp, VObj::CUnicodeStringView name) {
    if (bmp.size() < BmpFileHeaderSize + 12) {
        RaiseNotReadable(name);
    }
    return bmp.subspan(BmpFileHeaderSize);
}

void ReadBmpHeader(std::span<const uint8_t> bmp, VObj::CUnicodeStringView name, CEncodedHeader& header) {
    const CNumberReader numbers(GetDib(bmp, name), false);
    const bool isOldest = numbers.At(0, 4) == 12;
    const int64_t height = isOldest ? numbers.At(6, 2) : static_cast<int32_t>(numbers.At(8, 4));
    header.size = {static_cast<int32_t>(isOldest ? numbers.At(4, 2) : numbers.At(4, 4)),
                   static_cast<int32_t>(std::min<int64_t>(std::abs(height), INT32_MAX))};
    header.type = numbers.At(isOldest ? 10 : 14, 2) > 8 ? EColorType::Color : EColorType::BlackAndWhite;
    if (!isOldest) {
        const auto perInch = [&](std::size_t at) { return static_cast<int32_t>(numbers.At(at, 4) * 0.0254 + 0.5); };
        header.horizontalResolution = perInch(24);
        header.verticalResolution = perInch(28);
    }
}

void ReadPngResolution(std::span<const uint8_t> png, VObj::CUnicodeStringView name, CEncodedHeader& header) {
    const CNumberReader numbers(png, true);
    constexpr uint32_t pixelSize = 0x70485973;    // "pHYs"
    constexpr uint32_t firstPixels = 0x49444154;  // "IDAT"
    for (std::size_t at = 8; numbers.At(at + 4, 4) != firstPixels; at += 12 + numbers.At(at, 4)) {
        if (at + 12 > png.size()) {
            RaiseNotReadable(name);
        }
        if (numbers.At(at + 4, 4) == pixelSize && numbers.At(at + 16, 1) == 1) {
            header.horizontalResolution = static_cast<int32_t>(numbers.At(at + 8, 4) * 0.0254 + 0.5);
            header.verticalResolution = static_cast<int32_t>(numbers.At(at + 12, 4) * 0.0254 + 0.5);
        }
    }
}

/// Asked before the library reads the file, which would complain to the standard error stream. Parts that can be done
/// without begin with a small letter.
bool IsWholePng(std::span<const uint8_t> png) {
    const CNumberReader numbers(png, true);
    constexpr uint32_t end = 0x49454E44;  // "IEND"
    for (std::size_t at = 8; at + 12 <= png.size();) {
        const std::size_t length = numbers.At(at, 4);
        const uint32_t type = numbers.At(at + 4, 4);
        const bool isNeeded = (type & 0x20000000) == 0;
        if (length > png.size() - at - 12 ||
            (isNeeded && crc32_z(0, &png[at + 4], length + 4) != numbers.At(at + 8 + length, 4))) {
            return false;
        }
        if (type == end) {
            return true;
        }
        at += 12 + length;
    }
    return false;
}

/// A whole grey file without what it says of a transparent level, which is nearly always white: the library would take
/// all of the picture for transparent. Empty for any other file.
VObj::CBytes TakeOpaqueGray(std::span<const uint8_t> png) {
    constexpr uint32_t transparency = 0x74524E53;  // "tRNS"
    constexpr uint32_t end = 0x49454E44;           // "IEND"
    const CNumberReader numbers(png, true);
    const bool isGray = numbers.At(25, 1) == 0;
    std::size_t at = 8;
    while (isGray && numbers.At(at + 4, 4) != transparency && numbers.At(at + 4, 4) != end) {
        at += 12 + numbers.At(at, 4);
    }
    VObj::CBytes opaque;
    if (isGray && numbers.At(at + 4, 4) == transparency) {
        opaque.assign(png.begin(), png.end());
        const auto chunk = opaque.begin() + static_cast<std::ptrdiff_t>(at);
        opaque.erase(chunk, chunk + 12 + numbers.At(at, 4));
    }
    return opaque;
}

void TakeJpegHeader(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name, CEncodedHeader& header) {
    const std::optional<CJpegHeader> jpeg = ReadJpegHeader(bytes);
    if (!jpeg) {
        RaiseNotReadable(name);
    }
    header.type = jpeg->colorCount == 1 ? EColorType::Gray : EColorType::Color;
    header.size = jpeg->size;
    header.horizontalResolution = jpeg->horizontalResolution;
    header.verticalResolution = jpeg->verticalResolution;
    header.exifOrientation = FindJpegOrientation(bytes);
    header.canStay = jpeg->colorCount == 1 || jpeg->colorCount == 3;
}

/// For a picture that the library knows by its head.
void ReadOtherHeader(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name, CEncodedHeader& header) {
    int32_t format = 0;
    int32_t bits = 0;
    int32_t samples = 0;
    int32_t hasPalette = 0;
    if (pixReadHeaderMem(bytes.data(), bytes.size(), &format, &header.size.width, &header.size.height, &bits, &samples,
                         &hasPalette) != 0) {
        RaiseNotReadable(name);
    }
    header.type = samples > 1 ? EColorType::Color : bits > 1 ? EColorType::Gray : EColorType::BlackAndWhite;
    if (header.format == EFileFormat::Png) {
        ReadPngResolution(bytes, name, header);
    }
}

void TakeJpeg2000Header(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name, CEncodedHeader& header) {
    const CJpeg2000Header read = ReadJpeg2000Header(bytes);
    if (read.colorCount == 0) {
        RaiseNotReadable(name);
    }
    header.type = read.colorCount > 1 ? EColorType::Color : EColorType::Gray;
    header.size = read.size;
    header.horizontalResolution = read.horizontalResolution;
    header.verticalResolution = read.verticalResolution;
}

/// Before memory is taken for pixels that are not there: as many as a byte of each format may stand for at most. A JPEG
/// may lack its end, but not nearly all.
void CheckLength(const CEncodedHeader& header, std::span<const uint8_t> bytes, VObj::CUnicodeStringView name) {
    const int64_t mostPixelsPerByte = header.format == EFileFormat::Pnm    ? 8
                                      : header.format == EFileFormat::Gif  ? 4096
                                      : header.format == EFileFormat::Jpeg ? 8192
                                      : header.format == EFileFormat::Png  ? 8 * 1032
                                                                           : INT32_MAX;
    if (int64_t{header.size.width} * header.size.height / mostPixelsPerByte > std::ssize(bytes)) {
        RaiseNotReadable(name);
    }
}

/// The picture in one of the three types.
CPix CheckDecoded(PIX* decoded, const CEncodedHeader& header, VObj::CUnicodeStringView name) {
    CPix pix(decoded);
    if (pix == nullptr) {
        RaiseNotDecoded(header.type, header.size, name);
    }
    int32_t hasColors = 0;
    if (pixGetColormap(pix.get()) != nullptr) {
        pixcmapHasColor(pixGetColormap(pix.get()), &hasColors);
    }
    if (hasColors != 0) {
        CheckSize(EColorType::Color, header.size.width, header.size.height, name);
    }
    return Simplify(std::move(pix));
}

CPix DecodeJpeg(std::span<const uint8_t> bytes, const CEncodedHeader& header, EColorType type, int32_t reduction,
                VObj::CUnicodeStringView name, bool* isDamaged) {
    CheckLength(header, bytes, name);
    CJpegPicture picture = ReadJpeg(bytes, type, reduction);
    if (picture.pix == nullptr) {
        RaiseNotReadable(name);
    }
    if (isDamaged != nullptr) {
        *isDamaged = picture.isDamaged;
    }
    return std::move(picture.pix);
}

}  // namespace

EFileFormat RecognizeFormat(std::span<const uint8_t> bytes) {
    int32_t format = IFF_UNKNOWN;
    if (bytes.size() < 16 || findFileFormatBuffer(bytes.data(), &format) != 0) {
        return IsPcx(bytes) ? EFileFormat::Pcx : EFileFormat::Unknown;
    }
    switch (format) {
        case IFF_BMP:
            return EFileFormat::Bmp;
        case IFF_JFIF_JPEG:
            return EFileFormat::Jpeg;
        case IFF_PNG:
            return EFileFormat::Png;
        case IFF_PNM:
            return EFileFormat::Pnm;
        case IFF_JP2:
            return EFileFormat::Jpeg2000;
        case IFF_WEBP:
            return EFileFormat::WebP;
        case IFF_GIF:
            return EFileFormat::Gif;
        default:
            return IsPcx(bytes) ? EFileFormat::Pcx : EFileFormat::Unknown;
    }
}

CEncodedHeader ReadHeader(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name) {
    CEncodedHeader header;
    header.format = RecognizeFormat(bytes);
    if (header.format == EFileFormat::Unknown) {
        RaiseNotReadable(name);
    } else if (header.format == EFileFormat::Gif) {
        header.size = FindFirstGifPicture(bytes, name).size;
    } else if (header.format == EFileFormat::Bmp) {
        ReadBmpHeader(bytes, name, header);
    } else if (header.format == EFileFormat::Pcx) {
        const CPcxHeader read = ReadPcxHeader(bytes, name);
        header.type = read.type;
        header.size = read.size;
        header.horizontalResolution = read.horizontalResolution;
        header.verticalResolution = read.verticalResolution;
    } else if (header.format == EFileFormat::Jpeg) {
        TakeJpegHeader(bytes, name, header);
    } else if (header.format == EFileFormat::Jpeg2000) {
        TakeJpeg2000Header(bytes, name, header);
    } else {
        ReadOtherHeader(bytes, name, header);
    }
    CheckSize(header.type, header.size.width, header.size.height, name);
    return header;
}

/// Packed bits, and grey and colours with 8 bits, as other programs hand over whole pages. The library makes a call for
/// each pixel; this takes a tenth of the time. Null for all other forms.
static CPix DecodePlainPnm(std::span<const uint8_t> pnm, VObj::CSize size) {
    const std::string head(pnm.begin(),
                           pnm.begin() + static_cast<std::ptrdiff_t>(std::min<std::size_t>(pnm.size(), 64)));
    int kind = 0;
    int highest = 0;
    int headSize = 0;
    if (head.starts_with("P4")) {
        kind = 4;
        std::sscanf(head.c_str(), "P4 %*d %*d%n", &headSize);
    } else if (std::sscanf(head.c_str(), "P%1d %*d %*d %d%n", &kind, &highest, &headSize) != 2 || highest != 255) {
        return nullptr;
    }
    if (kind < 4 || kind > 6 || headSize == 0) {
        return nullptr;
    }
    const auto width = static_cast<std::size_t>(size.width);
    const std::size_t stride = kind == 4 ? (width + 7) / 8 : kind == 5 ? width : 3 * width;
    const std::size_t start = static_cast<std::size_t>(headSize) + 1;
    if (pnm.size() < start + stride * static_cast<std::size_t>(size.height)) {
        return nullptr;
    }
    constexpr EColorType types[] = {EColorType::BlackAndWhite, EColorType::Gray, EColorType::Color};
    CPix pix = CreatePix(types[kind - 4], size);
    const uint8_t* from = pnm.data() + start;
    uint32_t* row = pixGetData(pix.get());
    for (int32_t y = 0; y < size.height; ++y, from += stride, row += pixGetWpl(pix.get())) {
        if (kind == 6) {
            PackColors(from, size.width, row);
        } else {
            std::memcpy(row, from, stride);
        }
    }
    if (kind != 6) {
        pixEndianByteSwap(pix.get());
        pixSetPadBits(pix.get(), 0);
    }
    return pix;
}

CPix Decode(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name, bool* isDamaged) {
    const CEncodedHeader header = ReadHeader(bytes, name);
    CheckLength(header, bytes, name);
    switch (header.format) {
        case EFileFormat::Bmp:
            return DecodeDib(GetDib(bytes, name), int64_t{CNumberReader(bytes, false).At(10, 4)} - BmpFileHeaderSize,
                             name);
        case EFileFormat::Gif: {
            const auto end = static_cast<std::ptrdiff_t>(FindFirstGifPicture(bytes, name).end);
            VObj::CBytes first(bytes.begin(), bytes.begin() + end);
            first.push_back(';');
            return CheckDecoded(pixReadMemGif(first.data(), first.size()), header, name);
        }
        case EFileFormat::Jpeg:
            return DecodeJpeg(bytes, header, header.type, 1, name, isDamaged);
        case EFileFormat::Jpeg2000:
            return CheckDecoded(DecodeJpeg2000(bytes).release(), header, name);
        case EFileFormat::Pcx:
            return DecodePcx(bytes, name);
        case EFileFormat::Pnm:
            if (CPix plain = DecodePlainPnm(bytes, header.size)) {
                return plain;
            }
            break;
        default:
            break;
    }
    if (header.format == EFileFormat::Png && !IsWholePng(bytes)) {
        RaiseNotReadable(name);
    }
    const VObj::CBytes opaque = header.format == EFileFormat::Png ? TakeOpaqueGray(bytes) : VObj::CBytes();
    bytes = opaque.empty() ? bytes : std::span(opaque);
    if (CPix plain = header.format == EFileFormat::Png ? DecodePlainPng(bytes, header.size) : nullptr) {
        pixSetResolution(plain.get(), header.horizontalResolution, header.verticalResolution);
        return plain;
    }
    return CheckDecoded(pixReadMem(bytes.data(), bytes.size()), header, name);
}

CPix DecodeJpegGray(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name) {
    return DecodeJpeg(bytes, ReadHeader(bytes, name), EColorType::Gray, 1, name, nullptr);
}

CPix DecodeJpegReduced(std::span<const uint8_t> bytes, int32_t reduction, VObj::CUnicodeStringView name,
                       bool* isDamaged) {
    const CEncodedHeader header = ReadHeader(bytes, name);
    return DecodeJpeg(bytes, header, header.type, reduction, name, isDamaged);
}

VObj::CBytes Encode(const PIX* pix, EFileFormat format, int32_t quality) {
    switch (format) {
        case EFileFormat::Png:
            return EncodePng(pix);
        case EFileFormat::Pcx:
        case EFileFormat::Dcx:
            return EncodePcx(pix);
        case EFileFormat::DjVu:
            return EncodeDjVu(pix, quality);
        case EFileFormat::Jbig2:
            return EncodeJbig2(pix);
        default:
            break;
    }
    const CPixView view(pix);
    uint8_t* data = nullptr;
    std::size_t size = 0;
    constexpr int32_t levels = 5;
    const int32_t noise = 20 + quality / 4;  // the signal's distance to it in decibels
    const bool isDone = (format == EFileFormat::Jpeg  ? pixWriteMemJpeg(&data, &size, view, quality, 0)
                         : format == EFileFormat::Bmp ? pixWriteMemBmp(&data, &size, view)
                         : format == EFileFormat::Gif ? pixWriteMemGif(&data, &size, view)
                                                      : pixWriteMemJp2k(&data, &size, view, noise, levels, 0, 0)) == 0;
    const std::unique_ptr<uint8_t, decltype(&std::free)> owned(data, &std::free);
    if (!isDone) {
        throw VObj::CMemoryException();
    }
    VObj::CBytes bytes(data, data + size);
    if (format == EFileFormat::Jpeg2000) {
        AddResolution(bytes, pixGetXRes(view), pixGetYRes(view));
    }
    return bytes;
}

}  // namespace Image
