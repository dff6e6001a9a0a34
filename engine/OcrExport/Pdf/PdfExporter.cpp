/*
 * Turns the calls of the export interface into work for CPdfFileMaker. Images and prepared pages
 * each get a maker of their own that lives for one call, whereas a document in parts keeps its
 * maker from BeginDocument to EndDocument, with calls that add pages in between. Merging needs no
 * maker, since the finishing service joins the files itself.
 */
#include "OcrExport/Pdf/PdfExporter.h"

#include <PdfService/IPdfFinishing.h>

#include <VObj/Modules/ClassRegistry.h>

namespace OcrExport {

void CPdfExporter::SetParams(VObj::CPtr<VObj::IObject> newParams) {
    params = VObj::As<Export::IPdfExportParams>(newParams);
    VObj::Verify(params != nullptr);
}

const Export::CPdfParams& CPdfExporter::GetParams() const {
    VObj::Verify(params != nullptr);
    return params->values;
}

void CPdfExporter::ExportImages(Export::IPageDataSupplier& pages, VObj::CUnicodeStringView path,
                                const Export::CExportSources& sources) {
    // No executor is passed, since AddImagePages prepares its pages on threads alone.
    CPdfFileMaker file(path, GetParams(), nullptr);
    file.AddImagePages(pages, sources);
    file.Finish(&sources.callback);
}

void CPdfExporter::BeginDocument(VObj::CUnicodeStringView path) {
    // A maker left from before is destroyed first, otherwise it would still exist while the new
    // one is made. If the new one cannot be made, `document` stays null.
    document = nullptr;
    document = std::make_unique<CPdfFileMaker>(path, GetParams(), executor, true);
}

CPdfFileMaker& CPdfExporter::GetDocument() const {
    VObj::Verify(document != nullptr);
    return *document;
}

void CPdfExporter::AddPages(TextLayout::IDocumentSupplier& pages, const Export::CExportSources& sources) {
    GetDocument().AddPages(pages, sources);
}

void CPdfExporter::AddImagePages(Export::IPageDataSupplier& pages, const Export::CExportSources& sources) {
    GetDocument().AddImagePages(pages, sources);
}

/// Whether or not it succeeds, the next document may begin.
void CPdfExporter::EndDocument() {
    VObj::Verify(document != nullptr);
    const std::unique_ptr<CPdfFileMaker> ended = std::move(document);
    // Parameters may have been set anew since BeginDocument, so the information and the bookmarks
    // are read again here.
    ended->Describe(GetParams());
    ended->Finish(nullptr);
}

VObj::CPtr<Export::IExportPageTask> CPdfExporter::PreparePage(TextLayout::IPageData& page,
                                                              const TextLayout::IStyleCollection* styles,
                                                              Export::IExporterCallback& callback) {
    class CNeverCancelled final : public Export::IExportPageTaskCallback {
        bool IsCancelled() override { return false; }
    } running;
    callback.OnProgress(0);
    const auto task =
        VObj::Make<CPdfPageTask>(Kavari::CPageId(), 0, CPdfRules(GetParams()).pages, CHiddenParts(), styles);
    // The page is processed right here on the calling thread, so the task returned is already
    // done. AddPreparedPages later casts it back to CPdfPageTask to get the page.
    task->ProcessPage(page, running);
    callback.OnProgress(100);
    return task;
}

void CPdfExporter::ExportPreparedPages(VObj::CUnicodeStringView path, Export::IProcessedExportTaskSupplier& pages,
                                       const Export::CExportSources& sources) {
    CPdfFileMaker file(path, GetParams(), nullptr);
    file.AddPreparedPages(pages, sources);
    file.Finish(&sources.callback);
}

void CPdfExporter::MergePreparedFiles(VObj::CUnicodeStringView path, const VObj::CArray<VObj::CUnicodeString>& files,
                                      Export::IExporterCallback& callback) {
    const CPdfRules rules(GetParams());
    callback.OnProgress(0);
    VObj::CReplacedFile target(path);
    VObj::CreateObject<PdfService::IPdfFinishing>(u"PdfService.Finishing")
        ->Merge(files, target.Content(), MakeFinish(rules),
                [&](int32_t percent) { callback.OnProgress(static_cast<uint32_t>(percent)); });
    // Comes after Merge has returned, so a merge that throws never gets its target committed.
    target.Commit();
}

void ExportPdf(const Export::CPdfParams& params, const VObj::CPtr<Export::IExportTaskExecutor>& executor,
               TextLayout::IDocumentSupplier& pages, VObj::CUnicodeStringView path,
               const Export::CExportSources& sources) {
    CPdfFileMaker file(path, params, executor);
    file.AddPages(pages, sources);
    file.Finish(&sources.callback);
}

}  // namespace OcrExport
