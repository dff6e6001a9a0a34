#pragma once

#include "Imaging/Encoded.h"

#include <Image/IImageFile.h>

#include <VObj/Files/BaseFile.h>

#include <tiffio.h>

/// TIFF files, page by page. Damaged rows are noticed, which the image library passes over.
namespace Image {

struct CTiffPage {
    VObj::CSize size;
    int32_t horizontalResolution = 0;
    int32_t verticalResolution = 0;
    ETiffCompression compression = ETiffCompression::Unknown;
};

/// A file open for reading or writing. The file must outlive it.
class CTiffFile {
public:
    enum class EMode { Read, Write };
    /// Raises ERR_IMAGE_NOT_READABLE for what is no TIFF file.
    CTiffFile(VObj::CBaseFile& file, EMode mode);
    CTiffFile(const CTiffFile&) = delete;
    CTiffFile& operator=(const CTiffFile&) = delete;
    ~CTiffFile();

    /// Reduced copies and masks are no pages, unless there is nothing else.
    int32_t GetPageCount();
    /// Turned upright, as the page is given out.
    CTiffPage GetPage(int32_t page);
    /// The last rows may be damaged or missing, up to `toleratedLines`; they become white.
    CPix ReadPage(int32_t page, int32_t toleratedLines);
    void AddPage(const PIX* pix, ETiffCompression compression, int32_t quality);
    /// The first rows of a page as they are packed: all of them in a black-and-white file that was written here.
    VObj::CBytes ReadPacked(int32_t page);

private:
    struct CFileCalls;
    struct CLayout;
    class CRows;

    VObj::CBaseFile& file;
    /// Why the last bytes could not be written; null mostly.
    std::exception_ptr writeFailure;
    std::unique_ptr<TIFF, void (*)(TIFF*)> tiff;
    /// Counts what the library complains of while it goes on.
    int32_t errors = 0;
    /// Where their directories lie; none before somebody asks.
    VObj::CArray<uint64_t> pages;
    /// Whether the library has the first directory from opening the file, and nobody has used it yet.
    bool isFirstRead = true;

    void FindPages();
    void Select(int32_t page);
    CLayout GetLayout() const;
    /// Null when the page's form needs the general way.
    CPix ReadRows(const CLayout& layout, int32_t toleratedLines);
    CPix ReadInColors(const CLayout& layout);
    void SetTags(const PIX* pix, uint16_t compression, int32_t quality);
    [[noreturn]] void RaiseNotReadable() const;
    [[noreturn]] void RaiseNotWritten() const;

    static int OnError(TIFF* source, void* self, const char* module, const char* format, va_list arguments);
};

CPix DecodeTiff(const VObj::CBytes& bytes, VObj::CUnicodeStringView name);
VObj::CSize ReadTiffSize(const VObj::CBytes& bytes, VObj::CUnicodeStringView name);
/// Black-and-white pixels in the form that packs text best.
VObj::CBytes EncodeTiff(const PIX* pix);
/// The same pixels in the code of fax machines (CCITT group 4), without a file around it.
VObj::CBytes EncodeGroup4(const PIX* pix);

}  // namespace Image
