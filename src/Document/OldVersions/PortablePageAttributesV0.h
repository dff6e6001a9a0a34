#pragma once

#include "Document/Records/BatchPageAttributes.h"

namespace Kavari {

/// Reads the first form that portable documents had for a page's record. False, and the archive and the record as they
/// were, when the rest of the archive isn't just that.
bool ReadPortablePageAttributesV0(VObj::CArchive& archive, CBatchPageAttributes& record);

}  // namespace Kavari
