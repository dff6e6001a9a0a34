/*
 * Declares an exporter that keeps its parameters between calls and makes whole files, files in
 * parts, or single prepared pages to be put together later. SetParams has to come before any of
 * these, while an executor may be left out.
 */
#pragma once

#include "OcrExport/Pdf/PdfFileMaker.h"

namespace OcrExport {

class CPdfExporter final : public Export::IPdfExporter {
public:
    void SetParams(VObj::CPtr<VObj::IObject> newParams) override;
    /// Styles have no names in PDF files.
    void SetStyleNameSupport(VObj::CPtr<Export::IStyleNameSupport>) override {}
    // Counts from the next BeginDocument on, the only method that passes it to a maker. A document
    // already begun keeps the one it has.
    void SetTaskExecutor(VObj::CPtr<Export::IExportTaskExecutor> newExecutor) override {
        executor = std::move(newExecutor);
    }

    void ExportImages(Export::IPageDataSupplier& pages, VObj::CUnicodeStringView path,
                      const Export::CExportSources& sources) override;

    // Beginning again without EndDocument drops the earlier document unfinished.
    void BeginDocument(VObj::CUnicodeStringView path) override;
    void AddPages(TextLayout::IDocumentSupplier& pages, const Export::CExportSources& sources) override;
    void AddImagePages(Export::IPageDataSupplier& pages, const Export::CExportSources& sources) override;
    void EndDocument() override;

    VObj::CPtr<Export::IExportPageTask> PreparePage(TextLayout::IPageData& page,
                                                    const TextLayout::IStyleCollection* styles,
                                                    Export::IExporterCallback& callback) override;
    void ExportPreparedPages(VObj::CUnicodeStringView path, Export::IProcessedExportTaskSupplier& pages,
                             const Export::CExportSources& sources) override;
    void MergePreparedFiles(VObj::CUnicodeStringView path, const VObj::CArray<VObj::CUnicodeString>& files,
                            Export::IExporterCallback& callback) override;

private:
    // Null until SetParams, which GetParams checks. The object is shared, not copied, so its
    // values are read as they are at each call.
    VObj::CPtr<Export::IPdfExportParams> params;
    VObj::CPtr<Export::IExportTaskExecutor> executor;
    // Null except between BeginDocument and EndDocument, which GetDocument checks.
    std::unique_ptr<CPdfFileMaker> document;

    const Export::CPdfParams& GetParams() const;
    CPdfFileMaker& GetDocument() const;
};

/// A whole document as one file.
void ExportPdf(const Export::CPdfParams& params, const VObj::CPtr<Export::IExportTaskExecutor>& executor,
               TextLayout::IDocumentSupplier& pages, VObj::CUnicodeStringView path,
               const Export::CExportSources& sources);

}  // namespace OcrExport
