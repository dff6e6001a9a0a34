#pragma once

#include "Pdf/OtherFiles.h"
#include "Pdf/PagePicture.h"
#include "Pdf/PageReader.h"

#include <Image/IImageFile.h>

#include <VObj/Files/File.h>

namespace PdfService {

/// The pages of a PDF file as images. One that consists of a picture comes with that picture's own pixels, any other is
/// shown by the page reader.
class CPdfImageFile final : public Image::IPdfImageFile {
public:
    CPdfImageFile(VObj::CUnicodeStringView path, const VObj::CPtr<Image::IImagePasswordCallback>& callback);
    /// A file of another format that was made a PDF file.
    CPdfImageFile(VObj::CUnicodeStringView path, VObj::CBaseFile& asPdf, Image::EFileFormat fileFormat);

    const VObj::CUnicodeString& GetPath() const override { return source.GetFileName(); }
    Image::EFileFormat GetFormat() const override { return format; }
    int32_t GetPageCount() const override { return pdf.GetPageCount(); }
    VObj::CPtr<Image::IImageInfo> GetPageInfo(int32_t page) override;
    VObj::CPtr<Image::IImage> GetPageImage(int32_t page) override;
    VObj::CPtr<Image::IImage> RenderToFit(int32_t page, VObj::CSize size) override;
    VObj::CPtr<Image::IImage> Render(int32_t page, int32_t resolution, bool withoutAnnotations) override;

private:
    /// How a page becomes an image.
    struct CPageView {
        int32_t index = -1;
        VObj::CPtr<Image::IImageInfo> info;
        bool isInColors = true;
        std::optional<CPagePicture> picture;
    };

    VObj::CFile source;  ///< Held open, so that nobody changes it.
    const Image::EFileFormat format;
    CPdfFile pdf;
    CPageReader reader;
    CPageView lastView;

    const CPageView& GetView(int32_t page);
    CPageView MakeView(int32_t page);
    VObj::CPtr<Image::IImage> TakePicture(const CPageView& view);
    VObj::CPtr<Image::IImage> Show(const CPageView& view, const VObj::CPtr<Image::IImageInfo>& info,
                                   bool isSmallFile = false);
    VObj::COptional<VObj::CBytes> AskReader(int32_t page, VObj::CSize size, bool isInColors, bool isSmallFile);
};

/// "Image.PdfFileOpener"
class CPdfFileOpener final : public Image::IImageFileOpener {
public:
    VObj::CPtr<Image::IImageFile> Open(VObj::CUnicodeStringView path,
                                       const VObj::CPtr<Image::IImagePasswordCallback>& callback) override {
        const VObj::CPtr<Image::IImageFile> other = OpenOtherFile(path);
        return other ? other : VObj::Make<CPdfImageFile>(path, callback);
    }
};

}  // namespace PdfService
