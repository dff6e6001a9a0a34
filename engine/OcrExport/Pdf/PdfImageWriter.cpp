#include "OcrExport/Pdf/PdfImageWriter.h"

#include <VObj/Modules/ClassRegistry.h>

#include <chrono>

namespace OcrExport {

namespace {

Export::CPdfParams MakeParams(const Image::CPdfImageMetadata& metadata) {
    Export::CPdfParams params;
    params.mode = Kavari::TPdfExportMode::ImageOnly;
    params.information.author = metadata.author;
    params.information.title = metadata.title;
    params.information.subject = metadata.subject;
    params.information.keywords = metadata.keywords;
    params.information.creator = metadata.creator;
    params.information.producer = metadata.programName;
    return params;
}

}  // namespace

CPdfImageWriter::CFile::CFile(VObj::CUnicodeStringView path, const Image::CPdfImageMetadata& metadata)
    : rules(MakeParams(metadata)),
      target(path),
      writer(target.Content(), rules, {}, std::chrono::system_clock::to_time_t(std::chrono::system_clock::now())) {}

void CPdfImageWriter::Open(VObj::CUnicodeStringView path, const Image::CPdfImageMetadata& metadata) {
    VObj::Verify(file == nullptr);
    file = std::make_unique<CFile>(path, metadata);
}

void CPdfImageWriter::AddPage(const Image::IImage& image, const Image::IImageSaveParams* params) {
    class CNoCallback final : public Export::IExporterCallback {
        void OnProgress(uint32_t) override {}
        void OnEvent(Export::EExportEvent, VObj::CUnicodeStringView) override {}
    } callback;
    VObj::Verify(file != nullptr);
    CPage page;
    page.size = image.GetSize();
    page.resolution = image.GetInfo()->GetHorizontalResolution();
    page.picture = VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
                       ->Create(VObj::CPtr<Image::IImage>(const_cast<Image::IImage*>(&image)), nullptr)
                       .front();
    CPdfPageRules rules = file->rules.pages;
    rules.pictures.useMrc = false;
    Export::CPictureParams& packing = rules.pictures.pictures;
    packing.resolution = {};
    packing.processing = {};
    if (params != nullptr) {
        packing.jpegQuality = params->GetQuality();
    } else {
        packing.attributes.Remove(Kavari::TExportPictureOptions::AllowLossQuality);
    }
    CPdfPage made = PreparePage(page, rules);
    const CPdfPlacement placement{made.width, made.height};
    file->writer.Add(std::move(made), placement, callback);
}

void CPdfImageWriter::Close() {
    VObj::Verify(file != nullptr);
    const auto closed = std::move(file);
    closed->writer.Finish();
    closed->target.Commit();
}

}  // namespace OcrExport
