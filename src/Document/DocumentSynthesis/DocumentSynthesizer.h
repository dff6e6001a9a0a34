#pragma once

#include "Document/DocumentSynthesis/SynthesisStage.h"
#include "Document/Pages/PageArrays.h"

namespace Kavari {

class CBatch;

/// Whether the texts of a page that is held have styles of another document, or such as this one has lost.
bool LacksStyles(CBatchPage& page);
/// Of pages that are held, those that have to be synthesised before somebody exports them.
CBatchPagesArray FindPagesToSynthesize(CBatch& document, const CBatchPagesArray& pages);

/// Synthesises pages of a document, and brings what their texts share up to date: see `Synthesis::ITextSynthezer`.
class CDocumentSynthesizer {
public:
    explicit CDocumentSynthesizer(CBatch& synthesizedDocument) noexcept : document(synthesizedDocument) {}

    /// Deleted pages are passed over. Pages that others hold are left out, and the callback hears of them. With a
    /// callback it also hears of errors, which are raised otherwise. A cancelled run leaves each page as it was or
    /// done.
    void Synthesize(const CDocumentPagesArray& pages, IProcessingCallback* callback);

private:
    CBatch& document;

    /// The pages are held, and the document-wide data locked for writing. `moved` are all that need it for their place.
    void Run(const CBatchPagesArray& pages, const CBatchPagesArray& moved, CSynthesisStage& stage);
};

}  // namespace Kavari
