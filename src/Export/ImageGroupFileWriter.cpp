#include "Export/ImageGroupFileWriter.h"

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Export/FileExporter.h"
#include "Export/RegionPainter.h"
#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"
#include "Options/DocumentMetadata.h"
#include "Options/Translators/SynthesisOptionsTranslator.h"

#include <ImageDocument/IImageDocument.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IDocumentMetadata.h>
#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImageDocumentContainer.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

CImageGroupFileWriter::CImageGroupFileWriter(CBatch& pagesDocument, TImageSaveFormat format,
                                             IProcessingCallback* processingCallback,
                                             Export::IPaintedOverRegionsCallback* paintedOverRegions)
    : document(pagesDocument),
      saveFormat(format),
      callback(VObj::Make<CStepCallback>(VObj::CPtr(processingCallback), 0, 100)),
      paintedOver(paintedOverRegions),
      formats(VObj::CreateObject<IImageFormatsInfo>(u"Kavari.ImageFormatsInfo")) {}

VObj::CEnumSet<TImageExportResult> CImageGroupFileWriter::Write(const CBatchPagesArray& pages, IExportPagesSplit& split,
                                                                VObj::CUnicodeStringView path) {
    if (pages.empty()) {
        VObj::GenerateCheck(ERR_KV_NO_VALID_PAGES_SELECTED);
    }
    const CExportPlan plan = PlanExport(document, split, pages, path);
    CheckFormat(plan);
    std::ranges::for_each(plan.warnings, [this](const auto& warning) { callback->ReportMessage(warning); });
    callback->SetProgress(0);
    CFilesInWork work(document, plan.files);
    const std::size_t stepCount = plan.GetPageCount();
    bool isStopped = false;
    for (const CExportFile& file : plan.files) {
        isStopped = !WriteFile(file, work, stepCount);
        if (isStopped) {
            break;
        }
        work.SetReady(file);
    }
    const bool isCancelled = isStopped || IsCancelled();
    callback->SetProgress(100);  // the last call to the host: what it throws leaves the old files
    if (!isCancelled || document.GetDocumentDebugOptions().GetAttributes().Has(
                            TDocumentDebugOptions::DontDeleteExportResultsOnCancel)) {
        work.MoveIntoPlace();
    }
    return VObj::CEnumSet<TImageExportResult>()
        .Set(TImageExportResult::Cancelled, isCancelled)
        .Set(TImageExportResult::Interrupted, isStopped);
}

void CImageGroupFileWriter::CheckFormat(const CExportPlan& plan) const {
    if (formats->FindSaveFormat(saveFormat) < 0) {
        VObj::GenerateCheck(ERR_KV_FILE_FORMAT_IS_NOT_AVAILABLE);
    }
    const auto hasSeveralPages = [](const CExportFile& file) { return file.pages.size() > 1; };
    if (!formats->CanSaveSeveralPages(saveFormat) && std::ranges::any_of(plan.files, hasSeveralPages)) {
        VObj::GenerateCheck(ERR_KV_FILE_FORMAT_HOLDS_ONE_PAGE);
    }
}

bool CImageGroupFileWriter::IsCancelled() const {
    callback->ProcessMessages();
    return callback->IsCancelled();
}

bool CImageGroupFileWriter::UsesPdfExporter() const {
    return VObj::As<Image::IPdfImageFileFormat>(formats->GetFormatDescriptor(saveFormat)) != nullptr &&
           document.GetOptions().GetExportOptions()->GetAttributes().Has(
               TExportOptions::WriteToFilePdfImagesUsingExporter);
}

bool CImageGroupFileWriter::WritePdfFile(const CExportFile& file, const CFilesInWork& work, std::size_t stepCount) {
    const CBatchPagesLock held(file.pages);
    CExportRequest request{.format = TDocumentExportFormat::Pdf,
                           .options = VObj::CPtr<IDocumentOptions>(&document.GetOptions()),
                           .callback = callback.Get()};
    request.paintedOver = paintedOver;
    request.isOfPictures = true;
    CExporterCallbackImpl exporterCallback(callback, 0);
    const auto percent = [&](std::size_t steps) { return static_cast<int32_t>(steps * 100 / stepCount); };
    exporterCallback.BeginFile({}, percent(doneSteps), percent(doneSteps + file.pages.size()));
    doneSteps += file.pages.size();
    const VObj::CRollback releasingFonts(ReleaseCachedFonts);
    try {
        ExportToFile(document, file.pages, work.GetWorkPath(file), request, exporterCallback);
    } catch (const VObj::CUserException&) {
        return false;
    }
    return true;
}

bool CImageGroupFileWriter::WriteFile(const CExportFile& file, const CFilesInWork& work, std::size_t stepCount) {
    if (UsesPdfExporter()) {
        return WritePdfFile(file, work, stepCount);
    }
    const auto covers =
        paintedOver != nullptr ? VObj::Make<CPaintedOverRegionsCallbackTranslator>(*paintedOver) : nullptr;
    const auto writer = OpenWriter(work.GetWorkPath(file), file.pages, covers.Get());
    int32_t index = 0;
    for (const auto& page : file.pages) {
        if (IsCancelled()) {
            return false;
        }
        WritePage(*page, index++, covers.Get(), *writer);
        callback->SetProgress(static_cast<int32_t>(++doneSteps * 100 / stepCount));
    }
    writer->Close();
    return true;
}

VObj::CPtr<Image::IImageFileWriter> CImageGroupFileWriter::OpenWriter(VObj::CUnicodeStringView path,
                                                                      const CBatchPagesArray& pages,
                                                                      CCovers* covers) const {
    const auto format = formats->GetFormatDescriptor(saveFormat);
    const auto pdfFormat = VObj::As<Image::IPdfImageFileFormat>(format);
    if (!pdfFormat) {
        return format->OpenWriter(path);
    }
    const auto options = WithoutErasedNames(document.GetOptions(), pages, covers);
    const IDocumentMetadata& metadata = *options->GetDocumentMetadata();
    Image::CPdfImageMetadata written;
    written.author = CDocumentMetadata::GetAuthorText(metadata);
    written.title = metadata.GetTitle();
    written.subject = metadata.GetSubject();
    written.keywords = metadata.GetKeywords();
    written.creator = metadata.GetCreator();
    written.programName = GetKavariOptions()->GetProgramName();
    return pdfFormat->OpenWriter(path, written);
}

void CImageGroupFileWriter::WritePage(CBatchPage& page, int32_t index, CCovers* covers,
                                      Image::IImageFileWriter& writer) const {
    const CBatchPagesLock lock(page);
    const auto picture = page.GetImageDocument()->GetImageDocument();
    if (!picture) {
        VObj::GenerateCheck(ERR_KV_SOURCE_IMAGE_DOC_NOT_EXIST);
    }
    const auto image =
        PaintRegions(formats->ConvertImageFor(saveFormat, *picture->GetImage()), covers, index, page.GetIndex());
    const auto params = formats->GetSaveFormatFor(saveFormat, document.GetOptions().GetExportOptions());
    writer.AddPage(*image, params.Get());
}

}  // namespace Kavari
