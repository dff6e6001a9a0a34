#pragma once

#include "Pdf/PagePicture.h"
#include "Pdf/PageReader.h"

#include <Image/IImageFile.h>

#include <VObj/Files/File.h>

namespace PdfService {

/// A PDF file with the reader that shows its pages.
struct CShownPdf {
    CShownPdf(VObj::CBaseFile& file, const CPasswordSource& askForPassword)
        : pdf(file, askForPassword), reader(pdf.GetContent()) {}

    CPdfFile pdf;
    CPageReader reader;
};

/// The pages of a PDF file as images. One that consists of a picture comes with that picture's own pixels, any other is
/// shown by the page reader.
class CPdfImageFile final : public Image::IPdfImageFile {
public:
    CPdfImageFile(VObj::CUnicodeStringView path, const VObj::CPtr<Image::IImagePasswordCallback>& callback);
    /// A file of another format that was made a PDF file.
    CPdfImageFile(VObj::CUnicodeStringView path, VObj::CBaseFile& asPdf, Image::EFileFormat fileFormat);
    CPdfImageFile(const CPdfImageFile&) = delete;
    CPdfImageFile& operator=(const CPdfImageFile&) = delete;
    ~CPdfImageFile() override;

    const VObj::CUnicodeString& GetPath() const override { return source.GetFileName(); }
    Image::EFileFormat GetFormat() const override { return format; }
    int32_t GetPageCount() const override { return content->pdf.GetPageCount(); }
    VObj::CPtr<Image::IImageInfo> GetPageInfo(int32_t page) override;
    VObj::CPtr<Image::IImage> GetPageImage(int32_t page) override;
    void SetWithoutAnnotations(bool areLeftOut) override;
    VObj::CPtr<Image::IImage> RenderToFit(int32_t page, VObj::CSize size) override;
    VObj::CSize GetSizeToFit(int32_t page, VObj::CSize size) override;
    VObj::CPtr<Image::IImage> Render(int32_t page, int32_t resolution) override;

private:
    /// How a page becomes an image.
    struct CPageView {
        int32_t index = -1;
        VObj::CPtr<Image::IImageInfo> info;
        bool isInColors = true;
        /// Whether the reader gets a small file with this page instead of the whole one.
        bool isAlone = false;
        std::optional<CPagePicture> picture;
    };

    VObj::CFile source;  ///< Held open, so that nobody changes it.
    const Image::EFileFormat format;
    std::unique_ptr<CShownPdf> content;
    EMarks marks = EMarks::All;
    CPageView lastView;

    const CPageView& GetView(int32_t page);
    CPageView MakeView(int32_t page);
    VObj::CPtr<Image::IImage> TakePicture(const CPageView& view);
    VObj::CPtr<Image::IImage> Show(const CPageView& view, const VObj::CPtr<Image::IImageInfo>& info);
    VObj::COptional<VObj::CBytes> AskReader(int32_t page, VObj::CSize size, bool isInColors,
                                            const std::shared_ptr<Buffer>& smallFile);
};

/// "Image.PdfFileOpener"
class CPdfFileOpener final : public Image::IImageFileOpener {
public:
    VObj::CPtr<Image::IImageFile> Open(VObj::CUnicodeStringView path,
                                       const VObj::CPtr<Image::IImagePasswordCallback>& callback) override;
    void ReleaseMemory() override;
};

}  // namespace PdfService
