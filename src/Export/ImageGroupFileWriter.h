#pragma once

#include "Document/Batch/Batch.h"
#include "Export/ExportPlan.h"
#include "Library/StepCallback.h"

#include <Export/IExporter.h>
#include <Kavari/IDocumentExporter.h>
#include <Kavari/IImageFormatsInfo.h>

namespace Kavari {

/// Writes pages as image files: one export, for its time. Callbacks may be null.
class CImageGroupFileWriter {
public:
    /// The format is one of `IImageFormatsInfo`.
    CImageGroupFileWriter(CBatch& pagesDocument, TImageSaveFormat format, IProcessingCallback* processingCallback,
                          Export::IPaintedOverRegionsCallback* paintedOverRegions);

    /// The pages as `SortPagesForExport` gives them. Each is held while it is written.
    VObj::CEnumSet<TImageExportResult> Write(const CBatchPagesArray& pages, IExportPagesSplit& split,
                                             VObj::CUnicodeStringView path);

private:
    using CCovers = Export::IPaintedOverRegionsCallback;

    CBatch& document;
    const TImageSaveFormat saveFormat;
    const VObj::CPtr<CStepCallback> callback;
    Export::IPaintedOverRegionsCallback* const paintedOver;
    const VObj::CPtr<IImageFormatsInfo> formats;
    std::size_t doneSteps = 0;

    void CheckFormat(const CExportPlan& plan) const;
    bool IsCancelled() const;
    /// False when the user wants to stop.
    bool WriteFile(const CExportFile& file, const CFilesInWork& work, std::size_t stepCount);
    VObj::CPtr<Image::IImageFileWriter> OpenWriter(VObj::CUnicodeStringView path, const CBatchPagesArray& pages,
                                                   CCovers* covers) const;
    /// Whether PDF files go another way, with pictures packed as those of documents are.
    bool UsesPdfExporter() const;
    bool WritePdfFile(const CExportFile& file, const CFilesInWork& work, std::size_t stepCount);
    void WritePage(CBatchPage& page, int32_t index, CCovers* covers, Image::IImageFileWriter& writer) const;
};

}  // namespace Kavari
