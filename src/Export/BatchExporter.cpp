#include "Export/BatchExporter.h"

#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/PdfOutlineExtractor.h"
#include "Export/DocumentExport.h"
#include "Export/ImageGroupFileWriter.h"
#include "Export/IncrementalPdfExporter.h"
#include "Export/InjectTextLayerProcessor.h"
#include "Export/TwoStage/ExportTaskSupplier.h"
#include "Foundation/Messages.h"
#include "Library/DefaultOptions.h"

#include <Image/IImage.h>
#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IDocumentOptions.h>
#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

static VObj::CPtr<IExportPagesSplit> MakeSplit(const CExportTarget& target) {
    constexpr const char16_t* names[] = {u"Kavari.SingleFileSplit", u"Kavari.FilePerPageSplit",
                                         u"Kavari.FileOnBlankPageSplit", u"Kavari.WithImageFileNamesSplit"};
    if (target.splitKind == TExportPagesSplitKind::Custom) {
        VObj::Verify(static_cast<bool>(target.customSplit));
        return target.customSplit;
    }
    const auto kind = static_cast<std::size_t>(target.splitKind);
    VObj::Verify(kind < std::size(names));
    return VObj::CreateObject<IExportPagesSplit>(names[kind]);
}

VObj::CEnumSet<TImageExportResult> CBatchExporter::ExportPagesAsImages(
    const CDocumentPagesArray& pages, TImageSaveFormat saveFormat, const CExportTarget& target,
    IProcessingCallback* callback, Export::IPaintedOverRegionsCallback* paintedOver) {
    CBatch& batch = GetDocument();
    return CImageGroupFileWriter(batch, saveFormat, callback, paintedOver)
        .Write(SortPagesForExport(batch, pages), *MakeSplit(target), target.path);
}

VObj::CArray<VObj::CUnicodeString> CBatchExporter::GetImageExportFileNames(const CDocumentPagesArray& pages,
                                                                           const CExportTarget& target) {
    VObj::CArray<VObj::CUnicodeString> names;
    for (CExportFile& file : Plan(pages, target).files) {
        names.push_back(std::move(file.path));
    }
    return names;
}

VObj::CArray<CExportFileName> CBatchExporter::GetExportFileNames(const CDocumentPagesArray& pages,
                                                                 TDocumentExportFormat format,
                                                                 const CExportTarget& target) {
    VObj::CArray<CExportFileName> names;
    for (const CExportFile& file : Plan(pages, target).files) {
        names.push_back(
            {file.path, format == TDocumentExportFormat::Html ? GetSideFolder(file.path) : VObj::CUnicodeString()});
    }
    return names;
}

void CBatchExporter::WritePreview(IDocumentPage& page, const VObj::CSize& size, TImageSaveFormat saveFormat,
                                  VObj::CUnicodeStringView path) {
    GetDocument();
    const CDocumentPageLock lock{VObj::CPtr(&page)};
    const auto preview = page.GetPreview(size, false);
    const auto image = preview ? VObj::As<Image::IImage>(preview->image) : nullptr;
    if (!image) {
        VObj::GenerateCheck(ERR_KV_SOURCE_IMAGE_DOC_NOT_EXIST);
    }
    const auto formats = VObj::CreateObject<IImageFormatsInfo>(u"Kavari.ImageFormatsInfo");
    if (formats->FindSaveFormat(saveFormat) < 0) {
        VObj::GenerateCheck(ERR_KV_FILE_FORMAT_IS_NOT_AVAILABLE);
    }
    const auto writer = formats->GetFormatDescriptor(saveFormat)->OpenWriter(path);
    writer->AddPage(*formats->ConvertImageFor(saveFormat, *image),
                    formats->GetSaveFormatFor(saveFormat, document->GetOptions().GetExportOptions()).Get());
    writer->Close();
}

TExportResult CBatchExporter::Export(const CDocumentPagesArray& pages, TDocumentExportFormat format,
                                     VObj::CUnicodeStringView optionsText, const CExportTarget& target,
                                     bool usesWorkers, IProcessingCallback* callback,
                                     Export::IPaintedOverRegionsCallback* paintedOver) {
    CBatch& batch = GetDocument();
    CExportRequest request{.format = format, .options = {}, .usesWorkers = usesWorkers, .callback = callback};
    request.paintedOver = paintedOver;
    return CDocumentExport(batch, std::move(request), optionsText)
        .Run(SortPagesForExport(batch, pages), *MakeSplit(target), target.path);
}

TExportResult CBatchExporter::ExportWithTrackedChanges(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                                       IProcessingCallback* callback, ITrackedChangesSource& changes,
                                                       ITrackChangesIntroPage* introPage) {
    CBatch& batch = GetDocument();
    CExportRequest request{.format = TDocumentExportFormat::Rtf_C, .options = {}, .callback = callback};
    request.changes = &changes;
    request.introPage = introPage;
    return CDocumentExport(batch, std::move(request), {}).Run(SortPagesForExport(batch, pages), *MakeSplit({}), path);
}

bool CBatchExporter::IsImageOnlyPdfExport(TDocumentExportFormat format, VObj::CUnicodeStringView optionsText,
                                          const IExportOptions* options) {
    VObj::CPtr<IDocumentOptions> used(&GetDocument().GetOptions());
    if (options != nullptr) {
        used = MakeEmptyDocumentOptions();
        VObj::CopyObject(*options, *used->GetExportOptions());
    }
    used = GetOptionsForExport(*used, optionsText);
    const IPdfExportOptions& pdf = *used->GetExportOptions()->GetPdfOptions();
    return format == TDocumentExportFormat::Pdf && pdf.GetExportMode() == TPdfExportMode::ImageOnly &&
           pdf.GetMrcMode() != TPdfExportMrcMode::Always;
}

IIncrementalPdfExporter& CBatchExporter::GetIncrementalPdfExporter() {
    if (!incrementalExporter) {
        incrementalExporter = VObj::Make<CIncrementalPdfExporter>(GetDocument());
    }
    return *incrementalExporter;
}

void CBatchExporter::ExportPreprocessedPdf(VObj::CUnicodeStringView path, IPreprocessedPageSource& source,
                                           IProcessingCallback* callback) {
    CBatch& batch = GetDocument();
    CExportTaskSupplier supplier(source);
    const VObj::CArray<CExportFile> files{{FindExportTarget(path), supplier.GetPages()}};
    const CExportFile& file = files.front();
    const CBatchPagesLock held(file.pages);  // for what is copied from their PDF files
    CFilesInWork work(batch, files);
    CExporterCallbackImpl exporterCallback(VObj::CPtr<IProcessingCallback>(callback), 0);
    exporterCallback.CheckCancel();
    const auto outline = VObj::Make<CPdfOutlineExtractor>(file.pages, batch.GetPdfAttachments(callback));
    MakePdfExporter(batch, file.pages, file.path, callback)
        ->ExportPreparedPages(work.GetWorkPath(file), supplier, {exporterCallback, outline.Get()});
    work.SetReady(file);
    work.MoveIntoPlace();
}

TExportResult CBatchExporter::InjectTextLayer(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path,
                                              const CInjectTextLayerSettings& settings, IProcessingCallback* callback) {
    return CInjectTextLayerProcessor(GetDocument(), settings, callback).InjectTextLayer(pages, path);
}

TExportResult CBatchExporter::InjectTextLayerToFile(const CDocumentPagesArray& pages,
                                                    const VObj::CArray<int32_t>& sourceIndexes,
                                                    VObj::CUnicodeStringView sourcePath, VObj::CUnicodeStringView path,
                                                    const CInjectTextLayerSettings& settings,
                                                    IProcessingCallback* callback) {
    return CInjectTextLayerProcessor(GetDocument(), settings, callback)
        .InjectTextLayerToFile(pages, sourceIndexes, sourcePath, path);
}

void CBatchExporter::SetDocument(IDocument& exportedDocument) {
    VObj::Verify(document == nullptr);
    document = dynamic_cast<CBatch*>(&exportedDocument);
    VObj::Verify(document != nullptr);
}

CBatch& CBatchExporter::GetDocument() const {
    VObj::Verify(document != nullptr && document->IsOpen());
    return *document;
}

CExportPlan CBatchExporter::Plan(const CDocumentPagesArray& pages, const CExportTarget& target) const {
    CBatch& batch = GetDocument();
    return PlanExport(batch, *MakeSplit(target), SortPagesForExport(batch, pages), target.path);
}

}  // namespace Kavari
