#include "Export/RegionPainter.h"

#include "Document/Edits/ImageTools.h"

#include <Image/IImageModification.h>
#include <Image/TransformationParams.h>

#include <VObj/Errors/ExportErrors.h>

namespace Kavari {

/// The colour as an image of that type shows it.
static CBlockColor GetShownColor(CBlockColor color, Image::EColorType type) {
    switch (type) {
        case Image::EColorType::BlackAndWhite:
            return color.IsLight() ? WhiteColor : BlackColor;
        case Image::EColorType::Gray:
            return CBlockColor::FromGray(color.Luminance());
        default:
            return color;
    }
}

VObj::CPtr<Image::IImage> PaintRegions(const VObj::CPtr<Image::IImage>& image,
                                       Export::IPaintedOverRegionsCallback* callback, int32_t index,
                                       int32_t pageNumber) {
    const auto regions = callback != nullptr ? callback->GetRegions(index) : VObj::CArray<VObj::CPtr<Image::IRegion>>();
    if (regions.empty()) {
        return image;
    }
    const CBlockColor color = GetShownColor(callback->GetColor(index), image->GetColorType());
    const VObj::CSize size = image->GetSize();
    const VObj::CRect whole{0, 0, size.width, size.height};
    Image::CPaintRegions painted;
    for (const auto& region : regions) {
        if (!region->IsEmpty() && !whole.IncludesRect(region->GetBoundingRect())) {
            VObj::GenerateCheck(VObj::ERR_EXPORT_HIDDEN_OUTSIDE_PAGE, VObj::UnicodeStr(pageNumber));
        }
        painted.fills.push_back({region, color});
    }
    const auto params = MakeParams<Image::IPaintingParams>(
        u"Image.PaintingParams",
        Image::CPaintingParams{MakeParams<Image::IPaintRegions>(u"Image.PaintRegions", std::move(painted))});
    auto changed = TransformImage(image, u"Image.PaintingTransformer", params.Get()).image;
    VObj::Verify(static_cast<bool>(changed));
    return changed;
}

}  // namespace Kavari
