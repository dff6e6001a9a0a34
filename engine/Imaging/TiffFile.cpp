#include "Imaging/TiffFile.h"

#include "Imaging/Geometry.h"

#include <VObj/Errors/ImageErrors.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <set>

namespace Image {

struct CTiffFile::CLayout {
    uint32_t width = 0;
    uint32_t height = 0;
    uint16_t bits = 1;
    uint16_t samples = 1;
    uint16_t photometric = PHOTOMETRIC_MINISWHITE;
    uint16_t compression = COMPRESSION_NONE;
    uint16_t planes = PLANARCONFIG_CONTIG;
    uint16_t sampleFormat = SAMPLEFORMAT_UINT;
    uint16_t orientation = 1;
    uint16_t resolutionUnit = RESUNIT_INCH;
    float horizontalResolution = 0;
    float verticalResolution = 0;
    /// None where the page isn't cut into tiles.
    uint32_t tileWidth = 0;
    uint32_t tileHeight = 0;

    bool IsOneTone() const {
        return samples == 1 && (photometric == PHOTOMETRIC_MINISWHITE || photometric == PHOTOMETRIC_MINISBLACK);
    }
    EColorType GetType() const {
        return !IsOneTone() ? EColorType::Color : bits == 1 ? EColorType::BlackAndWhite : EColorType::Gray;
    }
    bool IsOnItsSide() const { return orientation >= 5; }
    bool IsJpegColor() const { return compression == COMPRESSION_JPEG && photometric == PHOTOMETRIC_YCBCR; }
    bool IsTiled() const { return tileHeight > 0; }
    /// Whether its rows can be taken as the library gives them, or put together from those of tiles.
    bool HasPlainRows() const {
        constexpr int64_t largestTile = 1 << 28;
        const bool isColor = samples == 3 && (photometric == PHOTOMETRIC_RGB || IsJpegColor());
        return ((IsOneTone() && bits == 1) || ((IsOneTone() || isColor) && bits == 8)) &&
               planes == PLANARCONFIG_CONTIG && sampleFormat == SAMPLEFORMAT_UINT && tileWidth % 8 == 0 &&
               int64_t{tileWidth} * tileHeight <= largestTile;
    }
};

/// What the library calls for the bytes of a file. No exception may pass through it: it hears of a failure as its own
/// kind of error.
struct CTiffFile::CFileCalls {
    static tmsize_t Read(thandle_t handle, void* buffer, tmsize_t size) {
        tmsize_t taken = 0;
        VObj::WarnAndContinue([&] {
            taken = static_cast<tmsize_t>(
                static_cast<CTiffFile*>(handle)->file.Read(buffer, static_cast<std::size_t>(size)));
        });
        return taken;
    }
    static tmsize_t Write(thandle_t handle, void* bytes, tmsize_t size) {
        auto& own = *static_cast<CTiffFile*>(handle);
        try {
            own.file.Write(bytes, static_cast<std::size_t>(size));
            return size;
        } catch (...) {
            own.writeFailure = std::current_exception();
            return 0;
        }
    }
    static toff_t Seek(thandle_t handle, toff_t offset, int origin) {
        VObj::CBaseFile& file = static_cast<CTiffFile*>(handle)->file;
        toff_t position = static_cast<toff_t>(-1);
        VObj::WarnAndContinue([&] {
            const int64_t start = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? file.GetPosition() : file.GetLength();
            const auto target = static_cast<int64_t>(static_cast<uint64_t>(start) + offset);
            if (target >= 0) {
                file.Seek(target);
                position = static_cast<toff_t>(target);
            }
        });
        return position;
    }
    static int Close(thandle_t) { return 0; }
    static toff_t GetSize(thandle_t handle) {
        toff_t size = 0;
        VObj::WarnAndContinue([&] { size = static_cast<toff_t>(static_cast<CTiffFile*>(handle)->file.GetLength()); });
        return size;
    }
};

namespace {

struct CCompressionRow {
    uint16_t tag;
    ETiffCompression blackAndWhite;
    ETiffCompression gray;
    ETiffCompression color;
};
using enum ETiffCompression;
constexpr CCompressionRow Compressions[] = {
    {COMPRESSION_NONE, BlackAndWhiteNone, GrayNone, ColorNone},
    {COMPRESSION_CCITTRLE, BlackAndWhiteHuffman, Unknown, Unknown},
    {COMPRESSION_CCITTFAX3, BlackAndWhiteCcitt3, Unknown, Unknown},
    {COMPRESSION_CCITTFAX4, BlackAndWhiteCcitt4, Unknown, Unknown},
    {COMPRESSION_LZW, BlackAndWhiteLzw, GrayLzw, ColorLzw},
    {COMPRESSION_ADOBE_DEFLATE, BlackAndWhiteZip, GrayZip, ColorZip},
    {COMPRESSION_DEFLATE, BlackAndWhiteZip, GrayZip, ColorZip},
    {COMPRESSION_PACKBITS, BlackAndWhitePackBits, GrayPackBits, ColorPackBits},
    {COMPRESSION_JPEG, Unknown, GrayJpeg, ColorJpeg},
    {COMPRESSION_OJPEG, Unknown, GrayJpeg, ColorJpeg},
};

/// Null for one that has no name here.
const CCompressionRow* FindCompression(uint16_t tag) {
    const auto* const row = std::ranges::find(Compressions, tag, &CCompressionRow::tag);
    return row != std::end(Compressions) ? row : nullptr;
}

ETiffCompression CCompressionRow::*GetColumn(EColorType type) {
    return type == EColorType::BlackAndWhite ? &CCompressionRow::blackAndWhite
           : type == EColorType::Gray        ? &CCompressionRow::gray
                                             : &CCompressionRow::color;
}

/// Words hold their leftmost pixel highest, bytes in a file come first.
void SwapRow(uint32_t* words, std::size_t count) {
    std::transform(words, words + count, words, [](uint32_t word) { return __builtin_bswap32(word); });
}

void InvertRow(uint32_t* words, std::size_t count) {
    std::transform(words, words + count, words, std::bit_not());
}

}  // namespace

/// The rows of a page, to be read from the first to the last.
class CTiffFile::CRows {
public:
    CRows(TIFF* source, const CLayout& pageLayout)
        : tiff(source),
          layout(pageLayout),
          size(TIFFScanlineSize(source)),
          rows(GetSize() * (layout.IsTiled() ? std::min(layout.tileHeight, layout.height) : 1)) {}

    std::size_t GetSize() const { return static_cast<std::size_t>(size); }
    /// Null for a row that cannot be read.
    const uint8_t* Read(uint32_t y) {
        if (!layout.IsTiled()) {
            return TIFFReadScanline(tiff, rows.data(), y) >= 0 ? rows.data() : nullptr;
        }
        const uint32_t row = y % layout.tileHeight;
        return row > 0 || ReadTiles(y) ? rows.data() + row * GetSize() : nullptr;
    }

private:
    TIFF* const tiff;
    const CLayout& layout;
    const tmsize_t size;
    /// Those of the tiles beside each other, or one.
    VObj::CBytes rows;

    bool ReadTiles(uint32_t top) {
        const tmsize_t tileRow = TIFFTileRowSize(tiff);
        VObj::CBytes tile(static_cast<std::size_t>(TIFFTileSize(tiff)));
        uint32_t x = 0;
        for (tmsize_t left = 0; left < size; left += tileRow, x += layout.tileWidth) {
            if (tileRow == 0 || TIFFReadTile(tiff, tile.data(), x, top, 0, 0) < 0) {
                return false;
            }
            // Tiles at the right and the lower edge reach beyond the page.
            const tmsize_t count = std::min(layout.tileHeight, layout.height - top);
            for (tmsize_t y = 0; y < count; ++y) {
                std::copy_n(tile.begin() + y * tileRow, std::min(tileRow, size - left), rows.begin() + y * size + left);
            }
        }
        return true;
    }
};

int CTiffFile::OnError(TIFF*, void* self, const char*, const char*, va_list) {
    ++static_cast<CTiffFile*>(self)->errors;
    return 1;  // silent
}

CTiffFile::CTiffFile(VObj::CBaseFile& tiffFile, EMode mode) : file(tiffFile), tiff(nullptr, &TIFFClose) {
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                   &TIFFOpenOptionsFree);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), tmsize_t{1} << 30);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), &CTiffFile::OnError, this);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), &CTiffFile::OnError, this);
    file.Seek(0);
    tiff.reset(TIFFClientOpenExt("", mode == EMode::Read ? "rm" : "w", this, &CFileCalls::Read, &CFileCalls::Write,
                                 &CFileCalls::Seek, &CFileCalls::Close, &CFileCalls::GetSize, nullptr, nullptr,
                                 options.get()));
    if (tiff == nullptr) {
        mode == EMode::Read ? RaiseNotReadable() : RaiseNotWritten();
    }
}

CTiffFile::~CTiffFile() = default;

void CTiffFile::RaiseNotReadable() const {
    VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, file.GetFileName());
}

int32_t CTiffFile::GetPageCount() {
    FindPages();
    return static_cast<int32_t>(pages.size());
}

/// A damaged directory is a page, too, which then cannot be read.
void CTiffFile::FindPages() {
    if (!pages.empty()) {
        return;
    }
    TIFF* const source = tiff.get();
    VObj::CArray<uint64_t> others;
    std::set<uint64_t> known;
    bool isRead = true;
    for (uint64_t place = TIFFCurrentDirOffset(source); known.insert(place).second;) {
        uint32_t kind = 0;
        TIFFGetFieldDefaulted(source, TIFFTAG_SUBFILETYPE, &kind);
        const bool isPage = !isRead || (kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) == 0;
        (isPage ? pages : others).push_back(place);
        if (TIFFLastDirectory(source) != 0) {
            break;
        }
        isFirstRead = false;
        isRead = TIFFReadDirectory(source) != 0;
        place = TIFFCurrentDirOffset(source);
        if (!isRead && place >= static_cast<uint64_t>(file.GetLength())) {
            break;  // some programs write anything behind the last one
        }
    }
    if (pages.empty()) {
        pages = std::move(others);
    }
}

void CTiffFile::Select(int32_t page) {
    FindPages();
    VObj::Verify(page >= 0 && page < std::ssize(pages));
    if (!std::exchange(isFirstRead, false) &&
        TIFFSetSubDirectory(tiff.get(), pages[static_cast<std::size_t>(page)]) == 0) {
        RaiseNotReadable();
    }
}

CTiffFile::CLayout CTiffFile::GetLayout() const {
    CLayout layout;
    TIFF* const source = tiff.get();
    TIFFGetField(source, TIFFTAG_IMAGEWIDTH, &layout.width);
    TIFFGetField(source, TIFFTAG_IMAGELENGTH, &layout.height);
    TIFFGetFieldDefaulted(source, TIFFTAG_BITSPERSAMPLE, &layout.bits);
    TIFFGetFieldDefaulted(source, TIFFTAG_SAMPLESPERPIXEL, &layout.samples);
    TIFFGetField(source, TIFFTAG_PHOTOMETRIC, &layout.photometric);
    TIFFGetFieldDefaulted(source, TIFFTAG_COMPRESSION, &layout.compression);
    TIFFGetFieldDefaulted(source, TIFFTAG_PLANARCONFIG, &layout.planes);
    TIFFGetFieldDefaulted(source, TIFFTAG_SAMPLEFORMAT, &layout.sampleFormat);
    TIFFGetFieldDefaulted(source, TIFFTAG_ORIENTATION, &layout.orientation);
    TIFFGetFieldDefaulted(source, TIFFTAG_RESOLUTIONUNIT, &layout.resolutionUnit);
    TIFFGetField(source, TIFFTAG_XRESOLUTION, &layout.horizontalResolution);
    TIFFGetField(source, TIFFTAG_YRESOLUTION, &layout.verticalResolution);
    if (TIFFIsTiled(source) != 0) {
        TIFFGetField(source, TIFFTAG_TILEWIDTH, &layout.tileWidth);
        TIFFGetField(source, TIFFTAG_TILELENGTH, &layout.tileHeight);
    }
    constexpr uint32_t most = INT32_MAX;
    CheckSize(layout.HasPlainRows() ? layout.GetType() : EColorType::Color, std::min(layout.width, most),
              std::min(layout.height, most), file.GetFileName());
    // Before memory is taken for pixels that are not there: none of these forms makes more of a byte.
    const int64_t mostPixelsPerByte = layout.compression == COMPRESSION_NONE ? 8 : 1 << 14;
    const auto* const known = FindCompression(layout.compression);
    if (layout.GetType() != EColorType::BlackAndWhite && known != nullptr && known->gray != Unknown &&
        int64_t{layout.width} * layout.height / mostPixelsPerByte > file.GetLength()) {
        RaiseNotReadable();
    }
    return layout;
}

CTiffPage CTiffFile::GetPage(int32_t page) {
    Select(page);
    const CLayout layout = GetLayout();
    const auto toInches = [&](float resolution) {
        const double perInch = layout.resolutionUnit == RESUNIT_CENTIMETER ? resolution * 2.54 : resolution;
        return perInch >= 1 && perInch < 1e6 ? static_cast<int32_t>(std::lround(perInch)) : 0;
    };
    const CCompressionRow* const row = FindCompression(layout.compression);
    CTiffPage result{{static_cast<int32_t>(layout.width), static_cast<int32_t>(layout.height)},
                     toInches(layout.horizontalResolution),
                     toInches(layout.verticalResolution),
                     row != nullptr ? row->*GetColumn(layout.GetType()) : ETiffCompression::Unknown};
    if (layout.IsOnItsSide()) {
        std::swap(result.size.width, result.size.height);
        std::swap(result.horizontalResolution, result.verticalResolution);
    }
    return result;
}

CPix CTiffFile::ReadPage(int32_t page, int32_t toleratedLines) {
    const CTiffPage description = GetPage(page);
    const CLayout layout = GetLayout();
    CPix pix = ReadRows(layout, toleratedLines);
    if (pix == nullptr) {
        pix = ReadInColors(layout);
    }
    if (layout.orientation > 1) {
        pix = Turn(pix.get(), GetTurnOfExif(layout.orientation)).pix;
    }
    pixSetResolution(pix.get(), description.horizontalResolution, description.verticalResolution);
    return pix;
}

CPix CTiffFile::ReadRows(const CLayout& layout, int32_t toleratedLines) {
    if (!layout.HasPlainRows()) {
        return nullptr;
    }
    if (layout.IsJpegColor()) {
        TIFFSetField(tiff.get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    }
    const int64_t mostBytes = layout.compression == COMPRESSION_NONE ? file.GetLength() : INT64_MAX;
    const int64_t leastRows = int64_t{layout.height} - std::max(toleratedLines, 0);
    if (leastRows > 0 && TIFFScanlineSize(tiff.get()) > mostBytes / leastRows) {
        RaiseNotReadable();  // before memory is taken for rows that are not there
    }
    CPix pix = CreatePix(layout.GetType(), {static_cast<int32_t>(layout.width), static_cast<int32_t>(layout.height)});
    const auto words = static_cast<std::size_t>(pixGetWpl(pix.get()));
    CRows rows(tiff.get(), layout);
    if (rows.GetSize() > words * 4) {
        RaiseNotReadable();
    }
    // Each row of these stands on the one before, so that all is lost behind a fault. Elsewhere only a row that cannot
    // be read at all counts.
    const bool isChained = layout.compression == COMPRESSION_CCITTFAX4;
    for (uint32_t y = 0; y < layout.height; ++y) {
        uint32_t* const target = pixGetData(pix.get()) + y * words;
        const int32_t errorsBefore = errors;
        const uint8_t* const row = rows.Read(y);
        if (row == nullptr || (isChained && errors != errorsBefore)) {
            if (layout.height - y > static_cast<uint32_t>(std::max(toleratedLines, 0))) {
                RaiseNotReadable();
            }
            const bool isBitmap = layout.GetType() == EColorType::BlackAndWhite;
            std::fill_n(target, (layout.height - y) * words, isBitmap ? 0 : ~0U);
            break;
        }
        if (!layout.IsOneTone()) {
            PackColors(row, static_cast<int32_t>(layout.width), target);
            continue;
        }
        std::memcpy(target, row, rows.GetSize());
        SwapRow(target, words);
        const bool isLowBlack = layout.photometric == PHOTOMETRIC_MINISBLACK;
        if (isLowBlack == (layout.bits == 1)) {
            InvertRow(target, words);
        }
    }
    return pix;
}

CPix CTiffFile::ReadInColors(const CLayout& layout) {
    CPix pix = CreatePix(EColorType::Color, {static_cast<int32_t>(layout.width), static_cast<int32_t>(layout.height)});
    uint32_t* const pixels = pixGetData(pix.get());
    // The page is turned afterwards, as those are that are read by rows.
    TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    const bool isDone =
        TIFFReadRGBAImageOriented(tiff.get(), layout.width, layout.height, pixels, ORIENTATION_TOPLEFT, 1) != 0;
    TIFFSetField(tiff.get(), TIFFTAG_ORIENTATION, layout.orientation);
    if (!isDone) {
        RaiseNotReadable();
    }
    const std::size_t count = std::size_t{layout.width} * layout.height;
    std::transform(pixels, pixels + count, pixels, [](uint32_t pixel) {  // what shines through is white
        const uint32_t light = 255 - TIFFGetA(pixel);
        return std::min(TIFFGetR(pixel) + light, 255U) << 24 | std::min(TIFFGetG(pixel) + light, 255U) << 16 |
               std::min(TIFFGetB(pixel) + light, 255U) << 8;
    });
    return layout.GetType() == EColorType::Color  ? std::move(pix)
           : layout.GetType() == EColorType::Gray ? Convert(pix.get(), EColorType::Gray)
                                                  : Binarize(pix.get(), 128);
}

void CTiffFile::SetTags(const PIX* pix, uint16_t compression, int32_t quality) {
    const CPixels pixels = GetPixels(pix);
    const bool isBitmap = pixels.type == EColorType::BlackAndWhite;
    const bool isColor = pixels.type == EColorType::Color;
    const bool isJpeg = compression == COMPRESSION_JPEG;
    TIFF* const target = tiff.get();
    TIFFSetField(target, TIFFTAG_IMAGEWIDTH, static_cast<uint32_t>(pixels.size.width));
    TIFFSetField(target, TIFFTAG_IMAGELENGTH, static_cast<uint32_t>(pixels.size.height));
    TIFFSetField(target, TIFFTAG_BITSPERSAMPLE, isBitmap ? 1 : 8);
    TIFFSetField(target, TIFFTAG_SAMPLESPERPIXEL, isColor ? 3 : 1);
    TIFFSetField(target, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(target, TIFFTAG_COMPRESSION, compression);
    TIFFSetField(target, TIFFTAG_PHOTOMETRIC,
                 isBitmap   ? PHOTOMETRIC_MINISWHITE
                 : !isColor ? PHOTOMETRIC_MINISBLACK
                 : isJpeg   ? PHOTOMETRIC_YCBCR
                            : PHOTOMETRIC_RGB);
    TIFFSetField(target, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(target, TIFFTAG_XRESOLUTION, static_cast<float>(pixGetXRes(const_cast<PIX*>(pix))));
    TIFFSetField(target, TIFFTAG_YRESOLUTION, static_cast<float>(pixGetYRes(const_cast<PIX*>(pix))));
    if (isJpeg) {
        TIFFSetField(target, TIFFTAG_JPEGQUALITY, quality);
        TIFFSetField(target, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    } else if (!isBitmap && (compression == COMPRESSION_LZW || compression == COMPRESSION_ADOBE_DEFLATE)) {
        TIFFSetField(target, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
    }
    TIFFSetField(target, TIFFTAG_ROWSPERSTRIP,
                 isBitmap ? static_cast<uint32_t>(pixels.size.height) : (TIFFDefaultStripSize(target, 0) + 15) & ~15U);
}

void CTiffFile::AddPage(const PIX* pix, ETiffCompression compression, int32_t quality) {
    const CPixels pixels = GetPixels(pix);
    const auto entry = std::ranges::find(Compressions, compression, GetColumn(pixels.type));
    VObj::Verify(compression != ETiffCompression::Unknown && entry != std::end(Compressions));
    SetTags(pix, entry->tag, quality);
    VObj::CArray<uint32_t> row(static_cast<std::size_t>(pixels.wordsPerRow));
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        const uint32_t* const source = pixels.Row(y);
        if (pixels.type == EColorType::Color) {
            UnpackColors(source, pixels.size.width, reinterpret_cast<uint8_t*>(row.data()));
        } else {
            std::copy_n(source, row.size(), row.begin());
            SwapRow(row.data(), row.size());
        }
        if (TIFFWriteScanline(tiff.get(), row.data(), static_cast<uint32_t>(y)) < 0) {
            RaiseNotWritten();
        }
    }
    if (TIFFWriteDirectory(tiff.get()) == 0) {
        RaiseNotWritten();
    }
}

void CTiffFile::RaiseNotWritten() const {
    if (writeFailure != nullptr) {
        std::rethrow_exception(writeFailure);
    }
    throw VObj::CFileException(VObj::EFileCause::Generic, 0, file.GetFileName());
}

VObj::CBytes CTiffFile::ReadPacked(int32_t page) {
    Select(page);
    VObj::CBytes packed(static_cast<std::size_t>(TIFFRawStripSize64(tiff.get(), 0)));
    if (TIFFReadRawStrip(tiff.get(), 0, packed.data(), std::ssize(packed)) != std::ssize(packed)) {
        RaiseNotReadable();
    }
    return packed;
}

CPix DecodeTiff(const VObj::CBytes& bytes, VObj::CUnicodeStringView name) {
    VObj::CMemoryFile file(bytes, VObj::CUnicodeString(name));
    return CTiffFile(file, CTiffFile::EMode::Read).ReadPage(0, 0);
}

VObj::CSize ReadTiffSize(const VObj::CBytes& bytes, VObj::CUnicodeStringView name) {
    VObj::CMemoryFile file(bytes, VObj::CUnicodeString(name));
    return CTiffFile(file, CTiffFile::EMode::Read).GetPage(0).size;
}

VObj::CBytes EncodeTiff(const PIX* pix) {
    VObj::CMemoryFile file;
    CTiffFile(file, CTiffFile::EMode::Write).AddPage(pix, ETiffCompression::BlackAndWhiteCcitt4, 0);
    return file.Detach();
}

VObj::CBytes EncodeGroup4(const PIX* pix) {
    VObj::CMemoryFile file(EncodeTiff(pix));
    return CTiffFile(file, CTiffFile::EMode::Read).ReadPacked(0);
}

}  // namespace Image
