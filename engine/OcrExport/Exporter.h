#pragma once

#include <Export/IExporter.h>

namespace OcrExport {

class CExporter final : public Export::IExporter {
public:
    void SetParams(VObj::CPtr<VObj::IObject> newParams) override { params = std::move(newParams); }
    void SetStyleNameSupport(VObj::CPtr<Export::IStyleNameSupport> names) override { styleNames = std::move(names); }
    /// Only for PDF: a page takes the other formats a millisecond or two, which is not worth a task.
    void SetTaskExecutor(VObj::CPtr<Export::IExportTaskExecutor> newExecutor) override {
        executor = std::move(newExecutor);
    }

    void Export(Export::EFormat format, TextLayout::IDocumentSupplier& document, VObj::CUnicodeStringView path,
                const Export::CExportSources& sources) override;
    void ExportToClipboard(Export::EClipboardFormat format, VObj::CUnicodeStringView path,
                           DocumentProcessing::ILayout& layout, Kavari::IProcessingCallback& callback,
                           const VObj::CArray<Export::CClipboardItem>& items, uint32_t flags) override;

private:
    VObj::CPtr<VObj::IObject> params;
    VObj::CPtr<Export::IStyleNameSupport> styleNames;
    VObj::CPtr<Export::IExportTaskExecutor> executor;
};

}  // namespace OcrExport
