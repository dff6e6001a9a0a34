#pragma once

#include <Image/IRegion.h>
#include <Kavari/GuidBasedIdentifier.h>

#include <VObj/Base/Enum.h>

#include <set>

namespace Kavari {

/// What is wanted of a page. Hosts know the numbers.
///
///     Recognize            analyses first where that is needed
///     Analyze
///     AnalyzeWithTables    also tables that have their cells already
///     DetectBarcodes
VOBJ_ENUM(TPageReadMode, 4, Recognize, Analyze, AnalyzeWithTables, DetectBarcodes);

struct CPageReadRequest {
    using CBlockIds = std::set<CGuidBasedIdentifier>;

    TPageReadMode mode = TPageReadMode::Recognize;
    /// Drops the blocks that the page has. Not for single blocks.
    bool analyzesAnew = false;
    /// Also what was recognised with the same options, over all that was corrected in it.
    bool recognizesAnew = false;
    /// The blocks that are meant; none for the whole page. What is in a table is read with the table.
    CBlockIds blockIds = {};
    /// Where nothing is looked for; may be null.
    VObj::CPtr<const Image::IRegion> excludedArea = {};
};

}  // namespace Kavari
