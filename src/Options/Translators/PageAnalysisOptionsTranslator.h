#pragma once

#include <Kavari/IDocumentOptions.h>
#include <Kavari/IPageAnalysisOptions.h>
#include <Lorvane/Params.h>

namespace Kavari {

/// From the page analysis options to the analysis of pages and of tables.
class CPageAnalysisOptionsTranslator {
public:
    explicit CPageAnalysisOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions);

    /// The size is in points, and 0 when it is not known.
    Lorvane::CPageAnalysisParams CreatePageAnalysisParams(VObj::CSize pageSize) const;
    Lorvane::CTableAnalysisParams CreateTableAnalysisParams() const;

private:
    VObj::CPtr<IPageAnalysisOptions> options;
};

}  // namespace Kavari
