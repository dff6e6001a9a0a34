#include "Document/Processor/BlocksLoader.h"

#include "Document/Page/BatchPage.h"
#include "Layout/LayoutSupport.h"
#include "Layout/Regions.h"

#include <Kavari/IImageDocumentContainer.h>

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

CBlocksLoader::CBlocksLoader(const ILayout& layout) {
    const auto copy = VObj::As<ILayout>(VObj::DuplicateObject(layout));
    VObj::Verify(static_cast<bool>(copy));
    ResetLayoutRecognition(*copy);  // their texts stay behind
    blocks = VObj::StoredBytes(*copy);
}

bool CBlocksLoader::LoadInto(CBatchPage& page) const {
    if (!page.GetAttributes().picture.format) {
        page.GetImageDocument();  // makes it known
    }
    const auto layout = VObj::CreateObject<ILayout>(u"Kavari.Layout");
    VObj::LoadStoredBytes(*layout, blocks, u"blocks");
    const bool isClipped = ClipBlocksToPage(*layout, page.GetAttributes().picture.format->size);
    CBatchPageBulkUpdate update(page);
    page.DeleteLayout();
    VObj::CopyObject(*layout, *page.GetLayout());
    update.Close();
    return isClipped;
}

/// Every block lies in the root, so cutting the root cuts them all.
bool ClipBlocksToPage(ILayout& layout, VObj::CSize pageSize) {
    const VObj::CRect page{0, 0, pageSize.width, pageSize.height};
    IContainerBlock& root = layout.GetRootContainer();
    if (page.IncludesRect(root.GetRegion().GetBoundingRect())) {
        return false;
    }
    const auto whole = CreateRegion(page);
    const auto inside = root.GetRegion().Copy();
    inside->Intersect(*whole);
    root.SetRegionObject(inside->IsEmpty() ? *whole : *inside);
    return true;
}

}  // namespace Kavari
