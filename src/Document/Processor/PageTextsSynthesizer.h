#pragma once

#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/SynthesisStage.h"

#include <Kavari/IPageTextSource.h>

namespace Kavari {

/// Puts texts that a host brings into a page and synthesises them. All of it happens beside the page, which gets the
/// result at the end.
class CPageTextsSynthesizer {
public:
    /// The document-wide data are locked for writing.
    explicit CPageTextsSynthesizer(CBatchPage& synthesizedPage);

    void Run(IPageTextSource& source, IProcessingCallback* callback);

private:
    CBatchPage& page;
    CBatch& document;
    const VObj::CPtr<CDocumentSupplier> supplier;

    void FillTexts(IPageTextSource& source, TextLayout::IPageData& data,
                   Synthesis::TParagraphExtraction extraction) const;
};

}  // namespace Kavari
