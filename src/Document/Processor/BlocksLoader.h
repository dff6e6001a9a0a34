#pragma once

#include <Kavari/Layout/ILayout.h>

namespace Kavari {

class CBatchPage;

/// Gives pages the blocks of one layout, as they are when this is made. Nothing counts as recognised in them.
class CBlocksLoader {
public:
    explicit CBlocksLoader(const ILayout& layout);

    /// Replaces all that was found on the page, which must be held. Answers whether something was cut off.
    bool LoadInto(CBatchPage& page) const;

private:
    VObj::CBytes blocks;
};

/// Cuts the blocks to the page, and deletes those that lie outside. False when there was nothing to do.
bool ClipBlocksToPage(ILayout& layout, VObj::CSize pageSize);

}  // namespace Kavari
