/*
 * Answers questions about a picture with engine objects that are created by name for each call,
 * and saves a cut-out part of it to a folder. The functions don't depend on one another and keep
 * no state between calls.
 */
#include "Document/Edits/ImageQueries.h"

#include "Document/Edits/ImageTools.h"
#include "Document/Storage/FolderDocumentStorage.h"
#include "Layout/Regions.h"

#include <Image/ICrop.h>

namespace Kavari {

CQuadrangle DetectPerspectiveQuad(const ImageDocument::IImageDocument& document) {
    if (const auto sheet = VObj::CreateObject<Image::ICrop>(u"Image.Crop")->FindSheet(*document.GetImage())) {
        return {(*sheet)[0], (*sheet)[1], (*sheet)[2], (*sheet)[3]};
    }
    // Without a sheet, a picture of 800 by 600 gives (0, 0), (800, 0), (800, 600), (0, 600).
    const auto [width, height] = document.GetSize();
    return {{0, 0}, {width, 0}, {width, height}, {0, height}};
}

VObj::CArray<VObj::CPtr<Image::IRegion>> FindBlackSquares(const ImageDocument::IImageDocument& document) {
    const auto finder = VObj::CreateObject<Image::IBlackSquaresFinder>(u"Image.BlackSquaresFinder");
    VObj::CArray<VObj::CPtr<Image::IRegion>> squares;
    // The finder gets the black and white image, whatever colour type the picture has.
    for (const VObj::CRect& rect : finder->FindSquares(*document.GetImage(Image::EColorType::BlackAndWhite))) {
        squares.push_back(CreateRegion(rect));
    }
    return squares;
}

void SaveRegionAsDocument(const VObj::CPtr<ImageDocument::IImageDocument>& document, const Image::IRegion& region,
                          VObj::CUnicodeStringView folder, int32_t storageMode) {
    // Stands before the cut and the opening of the storage, which need a real area and a folder
    // name.
    VObj::Verify(!region.IsEmpty() && !folder.empty());
    const CImageDocumentPtr part = GetDocumentEditor()->Cut(document, region, BlackColor);
    SaveImageDocumentToFolder(*part, storageMode, OpenFolderDocumentStorage(folder));
}

}  // namespace Kavari
