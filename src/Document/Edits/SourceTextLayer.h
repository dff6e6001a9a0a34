#pragma once

#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include <Kavari/IProcessingCallback.h>

namespace Kavari {

class IPageProcessingData;

/// What the source file says of a page's text.
struct CSourceTextLayer {
    ETextLayerType type = ETextLayerType::None;
    /// The turn that sets the text upright; known for text alone.
    TRotationType rotation = TRotationType::Unknown;
    /// Whether the PDF file is only a wrapper around others.
    bool isPortfolio = false;
};

/// Looks into the PDF file when nobody has done so for this page. The page's type is then never `Unknown`; one without
/// anything on it is `None`. The callback may be null.
CSourceTextLayer DetectSourceTextLayer(IPageProcessingData& page, const VObj::CPtr<IProcessingCallback>& callback);

}  // namespace Kavari
