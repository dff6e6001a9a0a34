#include "Portable/PortableProcessingData.h"

#include "Document/Image/PreparedImageInfo.h"
#include "Portable/PortableImages.h"
#include "Portable/PortablePageAttributes.h"
#include "Portable/PortablePageContent.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

VObj::CPtr<IPageProcessingData> MakeProcessingData(const CExportPageParts& parts) {
    const auto picture = OpenPart<CPortableImageDocument>(parts.imageDocument)->MakePicture();
    CBatchPageAttributes record;
    if (parts.attributes) {
        OpenPart<CPortablePageAttributes>(parts.attributes)->ApplyTo(record);
    }
    if (!record.picture.format) {  // nobody has looked at the page yet
        record.picture.format = GetImageFormat(*picture->GetImageDocument());
    }
    CPreparedImageInfo image;
    image.InitFromAttributes(picture, record);
    const auto ocrData = OpenPart<CPortablePageOcrData>(parts.ocrData);
    CPageItemObjects items;
    LayoutDataTypes.ForEach([&](auto type) { items[type] = ocrData->FindObject(type); });
    return VObj::Make<CDataBasedProcessingData>(CDataBasedProcessingData::CValues{
        .options = OpenPart<IDocumentOptions>(parts.options, u"Kavari.DocumentOptions"),
        .debugOptions = VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions"),
        .pageId = {},
        .storedPageId = {},
        .image = CImageLoadData(CImageLoadData(), image),
        .items = std::move(items),
        .processingValue = {}});
}

}  // namespace Kavari
