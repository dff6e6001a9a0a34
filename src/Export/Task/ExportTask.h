#pragma once

#include "Document/Background/PageTask.h"

#include <Export/IExporter.h>

namespace Kavari {

/// "Kavari.ExportTask": an exporter's work on one page, which may be done in another process.
class CExportTask final : public CPageTask {
public:
    /// To be loaded.
    CExportTask() = default;
    explicit CExportTask(VObj::CPtr<Export::IExportPageTask> exporterTask) : pageTask(std::move(exporterTask)) {}

    /// See `SetPage`. Takes along what the exporter's task asks for.
    void PrepareFromPage(CBatchPage& page);
    /// As the run has left it.
    const VObj::CPtr<Export::IExportPageTask>& GetPageTask() const noexcept { return pageTask; }

    /// The page, and the exporter's task as an object.
    void Serialize(VObj::CArchive& archive) override;

protected:
    void WorkOnPage(IGenericTaskCallback& callback) override;

private:
    VObj::CPtr<Export::IExportPageTask> pageTask;
};

}  // namespace Kavari
