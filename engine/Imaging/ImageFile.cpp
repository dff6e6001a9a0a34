#include "Imaging/ImageFile.h"

#include "Imaging/Geometry.h"
#include "Imaging/Image.h"
#include "Imaging/Pcx.h"

#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/File.h>
#include <VObj/Files/ReplacedFile.h>

namespace Image {

namespace {

/// Files that know no resolution tell none, or 1.
VObj::CMap<VObj::CUnicodeString, int32_t> DescribeResolution(int32_t horizontal, int32_t vertical) {
    return std::max(horizontal, vertical) > 1 ? VObj::CMap<VObj::CUnicodeString, int32_t>()
                                              : VObj::CMap<VObj::CUnicodeString, int32_t>{{u"hasNoResolution", 1}};
}

VObj::CPtr<IImageInfo> Describe(const CEncodedHeader& header) {
    auto metadata = DescribeResolution(header.horizontalResolution, header.verticalResolution);
    if (header.exifOrientation > 1) {
        metadata.emplace(u"exifOrientation", header.exifOrientation);
    }
    return MakeInfo(header.size, header.horizontalResolution, header.verticalResolution, std::move(metadata));
}

/// The pixels are read later, perhaps never all of them. A small picture tells whether the file is whole.
CSharedPacked KeepJpeg(const CEncodedHeader& header, VObj::CBytes bytes, const VObj::CUnicodeString& name,
                       bool& isDamaged) {
    constexpr int32_t enough = 400;
    const int32_t longest = std::max(header.size.width, header.size.height);
    int32_t reduction = 8;
    while (reduction > 1 && longest / reduction < enough) {
        reduction /= 2;
    }
    constexpr int32_t quality = 75;
    const CPix small = DecodeJpegReduced(bytes, reduction, name, &isDamaged);
    VObj::CBytes thumbnail = MakeThumbnail(small.get());
    if (thumbnail.empty() && reduction > 1) {
        thumbnail = Encode(small.get(), EFileFormat::Jpeg, quality);
    }
    return std::make_shared<CPackedPixels>(
        CPackedPixels{header.format, header.type, std::move(bytes), std::move(thumbnail), name});
}

VObj::CPtr<IImage> MakePage(const CEncodedHeader& header, VObj::CBytes bytes, const VObj::CUnicodeString& name) {
    const VObj::CPtr<IImageInfo> info = Describe(header);
    bool isDamaged = false;
    VObj::CPtr<IImage> image;
    if (header.canStay) {
        image = VObj::Make<CImage>(info, KeepJpeg(header, std::move(bytes), name, isDamaged), header.type);
    } else {
        CPix pix = Decode(bytes, name, &isDamaged);
        if (GetSize(pix.get()) != info->GetSize()) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
        }
        image = VObj::Make<CImage>(info, std::move(pix));
    }
    if (isDamaged) {
        VObj::Warning(VObj::CCheckException(VObj::ERR_IMAGE_PARTLY_DAMAGED, name, {}, {}));
    }
    return image;
}

/// A picture that is a file, or a part of one. Its pixels are read when they are asked for.
class CSinglePageFile final : public IImageFile {
public:
    explicit CSinglePageFile(std::shared_ptr<VObj::CBaseFile> pictureFile)
        : CSinglePageFile(pictureFile, {0, pictureFile->GetLength()}) {}
    CSinglePageFile(std::shared_ptr<VObj::CBaseFile> pictureFile, CFilePart picturePart)
        : file(std::move(pictureFile)), part(picturePart), header(FindHeader()) {}

    const VObj::CUnicodeString& GetPath() const override { return file->GetFileName(); }
    EFileFormat GetFormat() const override { return header.format; }
    int32_t GetPageCount() const override { return 1; }

    VObj::CPtr<IImageInfo> GetPageInfo(int32_t page) override {
        VObj::Verify(page == 0);
        return Describe(header);
    }
    VObj::CPtr<IImage> GetPageImage(int32_t page) override {
        VObj::Verify(page == 0);
        return MakePage(header, Read(part.size), GetPath());
    }

private:
    const std::shared_ptr<VObj::CBaseFile> file;
    const CFilePart part;
    const CEncodedHeader header;

    VObj::CBytes Read(int64_t count) const {
        constexpr int64_t mostBytes = int64_t{1} << 31;
        if (count >= mostBytes) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_TOO_LARGE, GetPath());
        }
        VObj::CBytes bytes(static_cast<std::size_t>(count));
        file->Seek(part.begin);
        file->ReadExactly(bytes.data(), bytes.size());
        return bytes;
    }

    /// The beginning tells nearly always, also that a file is no image, however long it is.
    CEncodedHeader FindHeader() const {
        constexpr int64_t usualSize = 1 << 16;
        const VObj::CBytes beginning = Read(std::min(part.size, usualSize));
        try {
            return ReadHeader(beginning, GetPath());
        } catch (const VObj::CCheckException& failure) {
            if (!failure.Is(VObj::ERR_IMAGE_NOT_READABLE) || part.size <= usualSize ||
                RecognizeFormat(beginning) == EFileFormat::Unknown) {
                throw;
            }
        }
        return ReadHeader(Read(part.size), GetPath());
    }
};

/// A file with a PCX picture for each page.
class CDcxImageFile final : public IImageFile {
public:
    CDcxImageFile(std::shared_ptr<VObj::CBaseFile> dcxFile, VObj::CArray<CFilePart> dcxPages)
        : file(std::move(dcxFile)), pages(std::move(dcxPages)) {}

    const VObj::CUnicodeString& GetPath() const override { return file->GetFileName(); }
    EFileFormat GetFormat() const override { return EFileFormat::Dcx; }
    int32_t GetPageCount() const override { return static_cast<int32_t>(pages.size()); }
    VObj::CPtr<IImageInfo> GetPageInfo(int32_t page) override { return OpenPage(page)->GetPageInfo(0); }
    VObj::CPtr<IImage> GetPageImage(int32_t page) override { return OpenPage(page)->GetPageImage(0); }

private:
    const std::shared_ptr<VObj::CBaseFile> file;
    const VObj::CArray<CFilePart> pages;

    VObj::CPtr<IImageFile> OpenPage(int32_t page) const {
        VObj::Verify(page >= 0 && page < GetPageCount());
        return VObj::Make<CSinglePageFile>(file, pages[static_cast<std::size_t>(page)]);
    }
};

class CTiffImageFile final : public ITiffImageFile {
public:
    explicit CTiffImageFile(std::shared_ptr<VObj::CBaseFile> tiffFile)
        : file(std::move(tiffFile)), tiff(*file, CTiffFile::EMode::Read), pageCount(tiff.GetPageCount()) {}

    const VObj::CUnicodeString& GetPath() const override { return file->GetFileName(); }
    EFileFormat GetFormat() const override { return EFileFormat::Tiff; }
    int32_t GetPageCount() const override { return pageCount; }
    bool IsSinglePage() const override { return false; }
    void SetToleratedLines(int32_t count) override { toleratedLines = count; }

    VObj::CPtr<IImageInfo> GetPageInfo(int32_t page) override {
        VObj::Verify(page >= 0 && page < pageCount);
        const CTiffPage description = tiff.GetPage(page);
        return MakeInfo(description.size, description.horizontalResolution, description.verticalResolution,
                        DescribeResolution(description.horizontalResolution, description.verticalResolution),
                        description.compression);
    }
    VObj::CPtr<IImage> GetPageImage(int32_t page) override {
        const VObj::CPtr<IImageInfo> info = GetPageInfo(page);
        return VObj::Make<CImage>(info, tiff.ReadPage(page, toleratedLines));
    }

private:
    const std::shared_ptr<VObj::CBaseFile> file;
    CTiffFile tiff;
    const int32_t pageCount;
    int32_t toleratedLines = 0;
};

/// What hosts' numbers for the variants of a format stand for.
EColorType GetVariantType(EFileFormat format, int32_t variant) {
    switch (format) {
        case EFileFormat::Tiff:
            return variant < 8 ? EColorType::BlackAndWhite : variant < 14 ? EColorType::Gray : EColorType::Color;
        case EFileFormat::Bmp:
            return variant == 1 ? EColorType::BlackAndWhite : variant == 3 ? EColorType::Gray : EColorType::Color;
        case EFileFormat::Png:
            return variant == 5 ? EColorType::BlackAndWhite : variant == 8 ? EColorType::Gray : EColorType::Color;
        case EFileFormat::Gif:
            return variant == 1 ? EColorType::BlackAndWhite : EColorType::Color;
        case EFileFormat::Pcx:
        case EFileFormat::Dcx:
            return variant == 1 ? EColorType::BlackAndWhite : variant == 4 ? EColorType::Gray : EColorType::Color;
        case EFileFormat::DjVu:
            return variant == 1 ? EColorType::BlackAndWhite : variant == 2 ? EColorType::Gray : EColorType::Color;
        case EFileFormat::Jbig2:
            return EColorType::BlackAndWhite;
        default:
            return variant == 1 ? EColorType::Gray : EColorType::Color;
    }
}

/// Some formats count pixels in two bytes, and the library for one of them takes a few less.
void CheckSides(VObj::CSize size, EFileFormat format, VObj::CUnicodeStringView path) {
    constexpr int32_t longest = 65'500;
    const bool isLimited = format == EFileFormat::Jpeg || format == EFileFormat::Gif || format == EFileFormat::Pcx ||
                           format == EFileFormat::Dcx || format == EFileFormat::DjVu;
    if (isLimited && std::max(size.width, size.height) > longest) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_TOO_LARGE, path);
    }
}

/// The pixels to be written, with the image's resolution.
CPix PreparePixels(const IImage& image, EFileFormat format, const IImageSaveParams* params) {
    const EColorType own = image.GetColorType();
    EColorType type = params != nullptr              ? GetVariantType(format, params->GetVariant())
                      : format == EFileFormat::Jbig2 ? EColorType::BlackAndWhite
                                                     : own;
    if (format == EFileFormat::Gif && own == EColorType::Gray && type == EColorType::Color) {
        type = own;  // one variant for both
    }
    CPix prepared = Copy(GetPix(*image.ConvertTo(type)).get());
    pixSetResolution(prepared.get(), image.GetInfo()->GetHorizontalResolution(),
                     image.GetInfo()->GetVerticalResolution());
    return prepared;
}

class CSinglePageWriter final : public IImageFileWriter {
public:
    CSinglePageWriter(EFileFormat fileFormat, VObj::CUnicodeStringView filePath)
        : format(fileFormat), path(filePath), file(path) {}

    void AddPage(const IImage& image, const IImageSaveParams* params) override {
        VObj::Verify(!hasPage);
        CheckSides(image.GetSize(), format, path);
        constexpr int32_t fine = 90;
        const CPix pix = PreparePixels(image, format, params);
        const VObj::CBytes bytes = Encode(pix.get(), format, params != nullptr ? params->GetQuality() : fine);
        file.Content().Write(bytes.data(), bytes.size());
        hasPage = true;
    }
    void Close() override {
        VObj::Verify(hasPage);
        file.Commit();
    }

private:
    const EFileFormat format;
    const VObj::CUnicodeString path;
    VObj::CReplacedFile file;
    bool hasPage = false;
};

class CDcxWriter final : public IImageFileWriter {
public:
    explicit CDcxWriter(VObj::CUnicodeStringView filePath) : path(filePath), file(path) {}

    void AddPage(const IImage& image, const IImageSaveParams* params) override {
        CheckSides(image.GetSize(), EFileFormat::Dcx, path);
        pages.push_back(EncodePcx(PreparePixels(image, EFileFormat::Dcx, params).get()));
        size += pages.back().size();
        if (pages.size() > MostDcxPages || size > UINT32_MAX - DcxHeadSize) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_TOO_LARGE, path);  // readers would find only a part of it
        }
    }
    void Close() override {
        VObj::Verify(!pages.empty());
        const VObj::CBytes bytes = JoinDcxPages(pages);
        file.Content().Write(bytes.data(), bytes.size());
        file.Commit();
    }

private:
    const VObj::CUnicodeString path;
    VObj::CReplacedFile file;
    VObj::CArray<VObj::CBytes> pages;
    std::size_t size = 0;
};

class CTiffWriter final : public IImageFileWriter {
public:
    explicit CTiffWriter(VObj::CUnicodeStringView path)
        : file(path), tiff(std::make_unique<CTiffFile>(file.Content(), CTiffFile::EMode::Write)) {}

    void AddPage(const IImage& image, const IImageSaveParams* params) override {
        constexpr ETiffCompression lossless[] = {ETiffCompression::BlackAndWhiteCcitt4, ETiffCompression::GrayLzw,
                                                 ETiffCompression::ColorLzw};
        const CPix pix = PreparePixels(image, EFileFormat::Tiff, params);
        const auto compression = params != nullptr ? static_cast<ETiffCompression>(params->GetVariant())
                                                   : lossless[static_cast<std::size_t>(GetType(pix.get()))];
        tiff->AddPage(pix.get(), compression, params != nullptr ? params->GetQuality() : 0);
        hasPage = true;
    }
    void Close() override {
        VObj::Verify(hasPage);
        tiff.reset();
        file.Commit();
    }

private:
    VObj::CReplacedFile file;
    std::unique_ptr<CTiffFile> tiff;
    bool hasPage = false;
};

bool IsTiff(std::span<const uint8_t> bytes) {
    constexpr std::string_view marks[] = {{"II*\0", 4}, {"MM\0*", 4}, {"II+\0", 4}, {"MM\0+", 4}};
    return std::ranges::any_of(marks, [&](std::string_view mark) {
        return std::ranges::equal(bytes.first(std::min(bytes.size(), mark.size())), mark,
                                  [](uint8_t byte, char letter) { return byte == static_cast<uint8_t>(letter); });
    });
}

}  // namespace

VObj::CPtr<IImageFile> CFileOpener::Open(VObj::CUnicodeStringView path, const VObj::CPtr<IImagePasswordCallback>&) {
    auto file = std::make_shared<VObj::CFile>(path, VObj::EOpen::Read);
    VObj::CBytes head(DcxHeadSize);
    head.resize(file->Read(head.data(), head.size()));
    if (IsTiff(head)) {
        return VObj::Make<CTiffImageFile>(std::move(file));
    }
    if (VObj::CArray<CFilePart> pages = FindDcxPages(head, file->GetLength()); !pages.empty()) {
        return VObj::Make<CDcxImageFile>(std::move(file), std::move(pages));
    }
    return VObj::Make<CSinglePageFile>(std::move(file));
}

VObj::CPtr<IImage> ReadImage(VObj::CBytes bytes, VObj::CUnicodeStringView name) {
    if (IsTiff(bytes)) {
        return MakeImage(DecodeTiff(bytes, name));
    }
    const CEncodedHeader header = ReadHeader(bytes, name);
    return MakePage(header, std::move(bytes), VObj::CUnicodeString(name));
}

VObj::CPtr<IImageFileWriter> OpenImageFileWriter(EFileFormat format, VObj::CUnicodeStringView path) {
    if (format == EFileFormat::Tiff) {
        return VObj::Make<CTiffWriter>(path);
    }
    if (format == EFileFormat::Dcx) {
        return VObj::Make<CDcxWriter>(path);
    }
    return VObj::Make<CSinglePageWriter>(format, path);
}

}  // namespace Image
