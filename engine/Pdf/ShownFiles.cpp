#include "Pdf/ShownFiles.h"

#include "Image/IImaging.h"
#include "Image/ShownFormats.h"
#include "Pdf/ImageFile.h"
#include "Pdf/Jbig2.h"

#include <Image/IImageServices.h>
#include <Image/IImageTransformationServices.h>

#include <VObj/Modules/ClassRegistry.h>

namespace PdfService {

namespace {

using Image::EFileFormat;

/// Pages that the reader gives as pictures of their own size.
class CShownFile : public Image::IImageFile {
public:
    CShownFile(VObj::CUnicodeStringView path, EFileFormat fileFormat)
        : source(path, VObj::EOpen::Read), format(fileFormat), content(OpenContent(source)), reader(content) {}

    const VObj::CUnicodeString& GetPath() const override { return source.GetFileName(); }
    EFileFormat GetFormat() const override { return format; }
    int32_t GetPageCount() const override { return static_cast<int32_t>(sizes.size()); }
    VObj::CPtr<Image::IImageInfo> GetPageInfo(int32_t page) override {
        const PdfReader::CPictureSize& size = GetSize(page);
        return VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")
            ->MakeInfo({size.width, size.height}, size.resolution, size.resolution);
    }
    VObj::CPtr<Image::IImage> GetPageImage(int32_t page) override {
        const VObj::CSize size{GetSize(page).width, GetSize(page).height};
        VObj::COptional<VObj::CBytes> bytes = Show(page);
        if (!bytes || bytes->empty()) {
            RaiseNotReadable();
        }
        return VObj::CreateObject<Image::IImaging>(u"Image.Imaging")
            ->FromPlacedPicture(
                {std::move(*bytes), GetPath(), size, {0, 0, size.width, size.height}, 1, GetPageInfo(page)});
    }

protected:
    VObj::CFile source;  ///< Held open, so that nobody changes it.
    const EFileFormat format;
    const CDescriptor content;
    CPageReader reader;
    VObj::CArray<PdfReader::CPictureSize> sizes;

    [[noreturn]] void RaiseNotReadable() const { VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, GetPath()); }
    const PdfReader::CPictureSize& GetSize(int32_t page) const {
        VObj::Verify(page >= 0 && page < GetPageCount());
        return sizes[static_cast<std::size_t>(page)];
    }
    virtual VObj::COptional<VObj::CBytes> Show(int32_t page) = 0;
};

/// DjVu or HD Photo
class CPictureFile final : public CShownFile {
public:
    CPictureFile(VObj::CUnicodeStringView path, EFileFormat fileFormat) : CShownFile(path, fileFormat) {
        const VObj::CBytes measured = Ask(PdfReader::ETask::MeasurePictures, 0).value_or(VObj::CBytes());
        sizes.resize(measured.size() / sizeof(PdfReader::CPictureSize));
        std::copy_n(measured.begin(), sizes.size() * sizeof(PdfReader::CPictureSize),
                    reinterpret_cast<uint8_t*>(sizes.data()));
        const auto isArea = [](const PdfReader::CPictureSize& size) { return size.width > 0 && size.height > 0; };
        if (sizes.empty() || !std::ranges::all_of(sizes, isArea)) {
            RaiseNotReadable();
        }
    }

    /// The reader gives all but black and white in colours.
    VObj::CPtr<Image::IImage> GetPageImage(int32_t page) override {
        const VObj::CPtr<Image::IImage> image = CShownFile::GetPageImage(page);
        const auto services =
            VObj::CreateObject<Image::IImageTransformationServices>(u"Image.ImageTransformationServices");
        const bool isGray = image->GetColorType() == Image::EColorType::Color &&
                            services->GetNeededColorType(*image, nullptr) < Image::EColorType::Color;
        return isGray ? image->ConvertTo(Image::EColorType::Gray) : image;
    }

private:
    VObj::COptional<VObj::CBytes> Ask(PdfReader::ETask task, int32_t page) {
        PdfReader::CRequest request{};
        request.task = task;
        request.page = page;
        return reader.Ask(request);
    }
    VObj::COptional<VObj::CBytes> Show(int32_t page) override { return Ask(PdfReader::ETask::ShowPicture, page); }
};

/// Each page is shown as the only one of a PDF file, which may hold such pictures.
class CJbig2ImageFile final : public CShownFile {
public:
    explicit CJbig2ImageFile(VObj::CUnicodeStringView path)
        : CShownFile(path, EFileFormat::Jbig2), file(ReadJbig2(source.ReadToEnd<VObj::CBytes>(), path)) {
        for (const CJbig2File::CPage& page : file.pages) {
            sizes.push_back({page.size.width, page.size.height, page.resolution});
        }
    }

    VObj::CPtr<Image::IImage> GetPageImage(int32_t page) override {
        return CShownFile::GetPageImage(page)->ConvertTo(Image::EColorType::BlackAndWhite);
    }

private:
    const CJbig2File file;

    VObj::COptional<VObj::CBytes> Show(int32_t number) override {
        const CJbig2File::CPage& page = file.pages[static_cast<std::size_t>(number)];
        const auto toText = [](const VObj::CBytes& bytes) { return std::string(bytes.begin(), bytes.end()); };
        QPDF holder;
        holder.emptyPDF();
        QPDFObjectHandle picture = holder.newStream(toText(page.stream));
        picture.replaceDict(QPDFObjectHandle::parse(
            "<< /Type /XObject /Subtype /Image /ColorSpace /DeviceGray /BitsPerComponent 1 /Filter /JBIG2Decode "
            "/Width " +
            std::to_string(page.size.width) + " /Height " + std::to_string(page.size.height) + " >>"));
        if (!file.common.empty()) {
            QPDFObjectHandle parameters = QPDFObjectHandle::newDictionary();
            parameters.replaceKey("/JBIG2Globals", holder.newStream(toText(file.common)));
            picture.getDict().replaceKey("/DecodeParms", parameters);
        }
        const auto smallFile = PutPictureOnPage(picture);
        reader.SetSmallFile(smallFile->getBuffer(), smallFile->getSize());
        PdfReader::CRequest request{};
        request.task = PdfReader::ETask::ShowPage;
        request.isSmallFile = true;
        request.width = page.size.width;
        request.height = page.size.height;
        return reader.Ask(request);
    }
};

VObj::CPtr<Image::IImageFile> OpenXps(VObj::CFile& file) {
    const CDescriptor content = OpenContent(file);
    PdfReader::CRequest request{};
    request.task = PdfReader::ETask::ConvertXps;
    const VObj::COptional<VObj::CBytes> converted = CPageReader(content).Ask(request);
    if (!converted) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, file.GetFileName());
    }
    VObj::CMemoryFile asPdf(*converted, VObj::CUnicodeString(file.GetFileName()));
    return VObj::Make<CPdfImageFile>(file.GetFileName(), asPdf, EFileFormat::Xps);
}

}  // namespace

VObj::CPtr<Image::IImageFile> OpenShownFile(VObj::CUnicodeStringView path) {
    VObj::CFile file(path, VObj::EOpen::Read);
    switch (const EFileFormat format = Image::RecognizeShownFormat(file)) {
        case EFileFormat::DjVu:
        case EFileFormat::Wdp:
            return VObj::Make<CPictureFile>(path, format);
        case EFileFormat::Jbig2:
            return VObj::Make<CJbig2ImageFile>(path);
        case EFileFormat::Xps:
            return OpenXps(file);
        default:
            return nullptr;
    }
}

}  // namespace PdfService
