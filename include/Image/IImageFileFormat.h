#pragma once

#include <Image/IImage.h>

/// The formats of image files, and writing them.
namespace Image {

/// Hosts know the numbers.
enum class EFileFormat : int32_t {
    Unknown = 0,
    Bmp = 1,
    Dcx = 2,
    DjVu = 3,
    Gif = 4,
    Jpeg = 5,
    Jpeg2000 = 6,
    Pcx = 7,
    Pdf = 8,
    Png = 9,
    Tiff = 10,
    Jbig2 = 11,
    Wdp = 12,
    Xps = 13,
    WebP = 14,
    Pnm = 15,
    /// Becomes a PDF file before it is opened.
    Svg = 18,
};

/// How an image is written, from `IImageFileFormat::CreateSaveParams`.
class IImageSaveParams : public virtual VObj::IObject {
public:
    /// What the format was asked for.
    virtual int32_t GetVariant() const = 0;
    /// 1 to 100, for compressions that lose something.
    virtual int32_t GetQuality() const = 0;
    virtual void SetQuality(int32_t quality) = 0;
};

/// Writes a file page by page. The file takes its place whole, in `Close`; without that nothing has changed.
class IImageFileWriter : public virtual VObj::IObject {
public:
    /// Null parameters choose a lossless form that suits the image. A further page in a format of single pages is an
    /// internal error.
    virtual void AddPage(const IImage& image, const IImageSaveParams* params) = 0;
    virtual void Close() = 0;
};

class IImageFileFormat : public virtual VObj::IObject {
public:
    virtual EFileFormat GetKind() const = 0;
    /// The extensions of such files without their points, the usual one first.
    virtual const VObj::CArray<VObj::CUnicodeString>& GetExtensions() const = 0;
    virtual bool CanOpen() const = 0;
    virtual bool CanSave() const = 0;
    virtual bool CanSaveSeveralPages() const = 0;
    /// The variants of a format are numbers of its own, known to hosts; for TIFF an `ETiffCompression`.
    virtual bool IsVariantSupported(int32_t variant) const = 0;
    virtual VObj::CPtr<IImageSaveParams> CreateSaveParams(int32_t variant) = 0;
    /// The format must be one that can be saved.
    virtual VObj::CPtr<IImageFileWriter> OpenWriter(VObj::CUnicodeStringView path) = 0;
};

/// What a PDF file says of itself.
struct CPdfImageMetadata {
    VObj::CUnicodeString author;
    VObj::CUnicodeString title;
    VObj::CUnicodeString subject;
    VObj::CUnicodeString keywords;
    VObj::CUnicodeString creator;
    VObj::CUnicodeString programName;
};

/// "Image.PdfFileWriter": what the format makes its writers of.
class IPdfFileWriter : public IImageFileWriter {
public:
    /// Comes first, and once.
    virtual void Open(VObj::CUnicodeStringView path, const CPdfImageMetadata& metadata) = 0;
};

class IPdfImageFileFormat : public IImageFileFormat {
public:
    /// How far damaged and unusual files are put up with.
    virtual uint32_t GetCompatibilityFlags() const = 0;
    virtual void SetCompatibilityFlags(uint32_t flags) = 0;
    virtual VObj::CPtr<IImageFileWriter> OpenWriter(VObj::CUnicodeStringView path,
                                                    const CPdfImageMetadata& metadata) = 0;
    using IImageFileFormat::OpenWriter;
};

class IFormatsRegistry : public virtual VObj::IObject {
public:
    /// Null for a format that the engine does not know.
    virtual VObj::CPtr<IImageFileFormat> FindFormat(EFileFormat kind) = 0;
};

}  // namespace Image
