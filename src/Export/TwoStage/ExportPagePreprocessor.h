#pragma once

#include <Export/IExporter.h>
#include <Kavari/IExportPagePreprocessor.h>

/// PDF files in two stages:
///
///     ExportPagePreprocessor.h    prepares one page, without its document
///     ExportTaskSupplier.h        gives the prepared pages to the exporter
///     ExportPdfFileMerger.h       makes one file of several
namespace Kavari {

/// A prepared page. Hosts keep such pages.
class CExportPagePreprocessedData final : public VObj::IObject {
public:
    static constexpr const char16_t* ClassName = u"Kavari.ExportPagePreprocessedData";

    CExportPagePreprocessedData() = default;
    explicit CExportPagePreprocessedData(VObj::CPtr<Export::IExportPageTask> preparedPage)
        : task(std::move(preparedPage)) {
        VObj::Verify(static_cast<bool>(task));
    }

    /// Null in an empty one.
    const VObj::CPtr<Export::IExportPageTask>& GetTask() const noexcept { return task; }
    /// The task, an object.
    void Serialize(VObj::CArchive& archive) override { archive.Serialize(task); }

private:
    VObj::CPtr<Export::IExportPageTask> task;
};

class CExportPagePreprocessor final : public IExportPagePreprocessor {
public:
    CPortablePart PreprocessPage(const CExportPageParts& parts, IProcessingCallback* callback) override;
};

/// For files that are not written from the pages of a document. The options are used at once.
VObj::CPtr<Export::IPdfExporter> MakePdfExporter(const IDocumentOptions& options, IProcessingCallback* callback);

}  // namespace Kavari
