#pragma once

#include "Document/Image/PageProcessingData.h"
#include "Portable/PortablePart.h"

namespace Kavari {

/// A portable page as those see it who work on live ones. The source image isn't needed.
VObj::CPtr<IPageProcessingData> MakeProcessingData(const CExportPageParts& parts);

}  // namespace Kavari
