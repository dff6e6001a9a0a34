/// Pages on their way into files, and what the recogniser's own PDF files take.

#include "Bench.h"
#include "ReadDocuments.h"
#include "TextPages.h"

#include <Kavari/IDocumentExporter.h>
#include <Kavari/IDocumentProcessor.h>

#include <tesseract/baseapi.h>
#include <tesseract/renderer.h>

#include <filesystem>

namespace {

using namespace Kavari;

/// A document that was synthesised, so that exports have nothing to do but to write.
class CExported {
public:
    CExported(const VObj::CUnicodeString& folder, int pageCount, const VObj::CPtr<Image::IImage>& image) {
        Bench::MakeReadDocument(folder, pageCount, image);
        document->Open(folder);
        document->GetProcessor().SynthesizePages(document->GetPages().GetAllPages(), nullptr);
    }
    CExported(const CExported&) = delete;
    CExported& operator=(const CExported&) = delete;
    ~CExported() { document->Close(); }

    /// Microseconds a page.
    double Export(TDocumentExportFormat format, const VObj::CUnicodeString& path, bool usesWorkers = false) const {
        const CDocumentPagesArray pages = document->GetPages().GetAllPages();
        const auto start = std::chrono::steady_clock::now();
        const TExportResult result = document->GetExporter().Export(
            pages, format, {}, {path, TExportPagesSplitKind::SingleFile, nullptr}, usesWorkers, nullptr, nullptr);
        VObj::Verify(result == TExportResult::Exported);
        const std::chrono::duration<double, std::micro> passed = std::chrono::steady_clock::now() - start;
        return passed.count() / static_cast<double>(pages.size());
    }

private:
    const VObj::CPtr<CBatch> document = VObj::Make<CBatch>();
};

/// What the recogniser makes of the file of a scan.
double GetSizeOfOthers(const Bench::CFolder& folder, const Image::IImage& image, Image::EColorType type) {
    const bool isColor = type == Image::EColorType::Color;
    Bench::Write(image, isColor ? Image::EFileFormat::Jpeg : Image::EFileFormat::Png, folder / u"scan");
    tesseract::TessBaseAPI api;
    api.Init(nullptr, "eng", tesseract::OEM_LSTM_ONLY);
    {
        tesseract::TessPDFRenderer renderer(folder.Native(u"others").c_str(), api.GetDatapath());
        VObj::Verify(api.ProcessPages(folder.Native(u"scan").c_str(), nullptr, 0, &renderer));
    }
    return static_cast<double>(std::filesystem::file_size(folder.Native(u"others.pdf")));
}

/// A page of everyday text.
void CompareFiles(const char* size, const char* time, Image::EColorType type, double wantedRatio, double mostTime) {
    const Bench::CFolder folder(u"/tmp");
    const Bench::CPix page = Bench::DrawPage(Bench::MakeText());
    Bench::CRows rows(page.get());
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    const auto image = services->FromRows(*services->MakeInfo(Bench::CScan::Size, 300, 300), rows)->ConvertTo(type);
    const CExported document(folder / u"document", 1, image);
    document.Export(TDocumentExportFormat::Pdf, folder / u"first.pdf");  // loads what it takes
    double processor = 0;
    for (int round = 0; round < 3; ++round) {
        Bench::MeasureProcessor(processor, [&] { document.Export(TDocumentExportFormat::Pdf, folder / u"ours.pdf"); });
    }
    Bench::Report(time, {processor, mostTime}, 1);
    Bench::Report(size,
                  {static_cast<double>(std::filesystem::file_size(folder.Native(u"ours.pdf"))),
                   GetSizeOfOthers(folder, *image, type)},
                  wantedRatio);
}

const Bench::CSubject exporting("exporting", [] {
    const Bench::CFolder folder(u"/tmp");
    {
        const CExported texts(folder / u"texts", 1000, Bench::DrawScan(Image::EColorType::BlackAndWhite));
        Bench::Report("Export a page of 1,000 as text / 2 ms",
                      {texts.Export(TDocumentExportFormat::Text, folder / u"a.txt"), 2000}, 1);
    }
    const CExported scans(folder / u"scans", 64, Bench::DrawScan(Image::EColorType::Color));
    scans.Export(TDocumentExportFormat::Pdf, folder / u"a.pdf", true);  // the workers are there now
    const double byWorkers = scans.Export(TDocumentExportFormat::Pdf, folder / u"a.pdf", true);
    Bench::Report("A page of a PDF by 8 workers / by one process",
                  {byWorkers, scans.Export(TDocumentExportFormat::Pdf, folder / u"a.pdf")}, 1.0 / 6);
    CompareFiles("Size of a colour page / the recogniser's own PDF", "Write a colour page as PDF / 0.15 s",
                 Image::EColorType::Color, 0.1, 150'000);
    CompareFiles("Size of a black-and-white page / that PDF", "Write a black-and-white page / 0.05 s",
                 Image::EColorType::BlackAndWhite, 0.67, 50'000);
});

}  // namespace
