#pragma once

#include "Document/Pages/BatchPageProcessor.h"

#include <TextLayout/ITextStorage.h>

namespace Kavari {

/// Gives the texts of synthesised pages other styles of their document.
class CReplaceStylesProcessor final : public CBatchPageProcessor {
public:
    /// The new styles by the old ones. One that the document lacks is an internal error.
    CReplaceStylesProcessor(CBatch& processedDocument, const VObj::CMap<VObj::CGuid, VObj::CGuid>& styleReplacements);

protected:
    bool NeedsProcessing() override;
    void ProcessPage() override;

private:
    const VObj::CMap<VObj::CGuid, VObj::CGuid>& replacements;

    void ReplaceIn(TextLayout::IText& text) const;
};

}  // namespace Kavari
