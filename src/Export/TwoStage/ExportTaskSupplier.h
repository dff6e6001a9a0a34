#pragma once

#include "Document/Pages/PageArrays.h"

#include <Export/IExporter.h>
#include <Kavari/IDocumentExporter.h>

namespace Kavari {

/// The prepared pages of a host, as the exporter asks for them: one at a time, and none is kept.
class CExportTaskSupplier final : public Export::IProcessedExportTaskSupplier {
public:
    /// No pages, or one of them twice, are an internal error. The source must outlive this.
    explicit CExportTaskSupplier(IPreprocessedPageSource& pageSource);

    VObj::CArray<CPageId> GetPageIds() override;
    bool HasPage(CPageId id) override { return static_cast<bool>(FindPage(id)); }
    /// A page that wasn't prepared raises ERR_BAD_ARCHIVE. One that was changed since, which must be held, is prepared
    /// anew: what was painted over must not come out.
    VObj::CPtr<Export::IExportPageTask> GetPageTask(CPageId id) override;

    const CBatchPagesArray& GetPages() const noexcept { return pages; }

private:
    IPreprocessedPageSource& source;
    const CBatchPagesArray pages;

    VObj::CPtr<CBatchPage> FindPage(CPageId id) const;
};

}  // namespace Kavari
