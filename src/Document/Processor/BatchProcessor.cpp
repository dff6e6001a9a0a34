/*
 * Adds pages to the processor's document from image files, from bitmaps in memory and from
 * pictures prepared beforehand. Each method makes a new `CBatchImageAdder` for the document and
 * the given parameters and hands it the picture as paths, as an image or as an image document.
 * Auxiliary data of a prepared picture is first brought into the form that pages store.
 */
#include "Document/Processor/BatchProcessor.h"

#include "Document/Add/BatchImageAdder.h"
#include "Document/Add/BitmapBits.h"
#include "Document/Batch/Batch.h"
#include "Document/Page/BatchPage.h"

#include <Image/IImageServices.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

/// As pages store it.
VObj::CPtr<CBatchPageStorageAuxData> StoreAuxData(const CPreparedPicture& picture) {
    // Used in both directions when the picture brings no image info, so the check for equal
    // resolutions then holds by itself.
    constexpr int32_t usualResolution = 300;
    VObj::CSize resolution{usualResolution, usualResolution};
    if (picture.sourceImageInfo) {
        resolution = picture.sourceImageInfo->GetResolution();
    }
    // The page data takes a single resolution, the width's. A picture with 300 by 200 can't be
    // described by it and must not get further.
    VObj::Verify(resolution.width == resolution.height);
    const auto page = picture.auxData->MakePageAuxData(picture.auxPageIndex, resolution.width, nullptr);
    auto stored = VObj::Make<CBatchPageStorageAuxData>();
    stored->SetAuxData(StoreDocumentAuxData(picture.auxData), VObj::Make<CBufferedObject>(page.Get()));
    return stored;
}

}  // namespace

CDocumentPagesArray CBatchProcessor::AddImageFiles(const VObj::CArray<VObj::CUnicodeString>& paths,
                                                   const CAddImagesParams& params) {
    return CBatchImageAdder(document, params).AddImageFiles(paths);
}

CDocumentPagesArray CBatchProcessor::AddImageFilesWithSource(const VObj::CArray<VObj::CUnicodeString>& paths,
                                                             VObj::CUnicodeStringView sourceName,
                                                             const VObj::CGuid& sourceId,
                                                             const CAddImagesParams& params) {
    // The adder gets only the address of this source, so it has to live until the files are added.
    // The adder is a temporary of the next statement and is gone before it.
    const CNamedSource source{VObj::CUnicodeString(sourceName), sourceId};
    return CBatchImageAdder(document, params, &source).AddImageFiles(paths);
}

VObj::CPtr<IDocumentPage> CBatchProcessor::AddImageFromDib(std::span<const uint8_t> dib, int32_t horizontalResolution,
                                                           int32_t verticalResolution, const CAddImagesParams& params) {
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    return CBatchImageAdder(document, params)
        .AddBitmap(*services->FromDib(dib, horizontalResolution, verticalResolution));
}

VObj::CPtr<IDocumentPage> CBatchProcessor::AddImageFromBuffer(const CBitmapBits& bits, const CAddImagesParams& params) {
    return CBatchImageAdder(document, params).AddBitmap(*CreateImageFromBits(bits));
}

VObj::CPtr<IDocumentPage> CBatchProcessor::AddImageWithAuxData(const CPreparedPicture& picture,
                                                               const CAddImagesParams& params) {
    // The image document is a must, while the auxiliary data may be missing: null is then passed
    // on in its place.
    VObj::Verify(static_cast<bool>(picture.document));
    return CBatchImageAdder(document, params)
        .AddImageDocument({.document = picture.document,
                           .auxData = picture.auxData ? StoreAuxData(picture) : nullptr,
                           .auxPageIndex = picture.auxPageIndex,
                           .createEvent = picture.createEvent,
                           .sourceImageInfo = picture.sourceImageInfo});
}

}  // namespace Kavari
