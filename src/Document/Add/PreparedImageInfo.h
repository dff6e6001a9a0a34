#pragma once

#include "Document/Page/BatchPageAttributes.h"

namespace Kavari {

/// An image made for a page, with all that changes in the page's record when the image does. So far without the image
/// itself, and so without a stored form.
struct CPreparedImageInfo {
    VObj::COptional<CBatchPageImageFormat> imageFormat;
    CBatchPageAuxData auxData;
    VObj::COptional<CImageContent> content;
    std::shared_ptr<const CBatchPageImageModifications> modifications;
    VObj::COptional<CBatchPageSourceImageInfo> sourceImageInfo;
    int32_t textLayerType = 0;

    void InitFromAttributes(const CBatchPageAttributes& attributes);
};

}  // namespace Kavari
