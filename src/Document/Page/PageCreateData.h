#pragma once

#include "Document/Image/PreparedImageInfo.h"
#include "Document/Storage/BatchPageStorageAuxData.h"

#include <functional>
#include <memory>

namespace Kavari {

class CBatchPage;

/// What a new page is made from.
struct CPageCreateData {
    TPageCreationKind creationKind = TPageCreationKind::Unknown;
    /// The user's file, or the name that stands for it.
    VObj::CUnicodeString sourceName;
    int32_t indexInSource = -1;
    /// Shared by the pages that are made from one source.
    VObj::CGuid sourceGroupId;
    CSourceImageParams sourceImageParams;
    /// The document's copy of that file, or where it is; empty for a page without one.
    CBatchPageSourceImageRef sourceImage;
    CPreparedImageInfo preparedImage;
    VObj::COptional<int32_t> storageMode;
    /// Null unless the page brings such data.
    VObj::CPtr<CBatchPageStorageAuxData> auxData;
    /// Of a page that was made before, in another document; it then stands for what is said above.
    VObj::COptional<CBatchPageCreateEvent> createEvent;
    /// From `CBatchPages::ReserveIds`; otherwise the page gets the next one.
    VObj::COptional<CPageId> id;
    /// Gives the page, which is held meanwhile, what else it begins with, so that all is stored at once. May be empty.
    std::function<void(CBatchPage&)> fill;
};

}  // namespace Kavari
