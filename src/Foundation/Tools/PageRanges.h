#pragma once

#include <VObj/Base/Text.h>

namespace Kavari {

/// Page numbers for users: "1-4, 6, 7". Runs of three and more are ranges. Order and repetitions don't matter.
VObj::CUnicodeString FormatPageRanges(VObj::CArray<int32_t> pageNumbers);

}  // namespace Kavari
