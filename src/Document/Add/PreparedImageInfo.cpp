/*
 * Fills the image facts from the attributes of a page, taking the text layer type from the page's
 * create event.
 */
#include "Document/Add/PreparedImageInfo.h"

namespace Kavari {

void CPreparedImageInfo::InitFromAttributes(const CBatchPageAttributes& attributes) {
    imageFormat = attributes.imageFormat;
    auxData = attributes.auxData;
    content = attributes.imageContent;
    modifications = attributes.imageModifications;
    sourceImageInfo = attributes.sourceImageInfo;
    textLayerType = attributes.createEvent.textLayerType;
}

}  // namespace Kavari
