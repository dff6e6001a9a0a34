#pragma once

#include <Synthesis/ITextSynthezer.h>

namespace Synthesis {

/// Goes over the pages twice: first it gathers facts of all, and then it writes what follows from them.
class CTextSynthezer final : public ITextSynthezer {
public:
    void Synthesize(TextLayout::IDocumentSupplier& document, const CSynthesisParams& params,
                    const ISynthesisFontFactories& fonts, const Ocr::CProgress& progress) override;
};

}  // namespace Synthesis
