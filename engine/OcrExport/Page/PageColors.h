#pragma once

#include "Imaging/PixView.h"
#include "OcrExport/Page/PageModel.h"

#include <optional>

namespace OcrExport {

/// The colours of a page's picture, at places of the page; white outside of it, and where there is none.
class CPageColors {
public:
    explicit CPageColors(const CPage& page) {
        if (page.picture != nullptr) {
            image = page.picture->GetImage();
            view.emplace(image->GetPixels());
            place = page.pictureRect;
        }
    }

    Kavari::CBlockColor Get(int32_t x, int32_t y) const {
        l_uint32 pixel = 0;
        const auto toPicture = [](int32_t at, int32_t begin, int32_t end, int32_t length) {
            return end > begin ? static_cast<int32_t>(int64_t{at - begin} * length / (end - begin)) : at;
        };
        if (!view || pixGetPixel(*view, toPicture(x, place.left, place.right, pixGetWidth(*view)),
                                 toPicture(y, place.top, place.bottom, pixGetHeight(*view)), &pixel) != 0) {
            return Kavari::WhiteColor;
        }
        switch (pixGetDepth(*view)) {
            case 32:
                return Kavari::CBlockColor::FromChannels(pixel >> 24, pixel >> 16 & 0xFF, pixel >> 8 & 0xFF);
            case 8:
                return Kavari::CBlockColor::FromGray(static_cast<uint8_t>(pixel));
            default:
                return pixel != 0 ? Kavari::BlackColor : Kavari::WhiteColor;
        }
    }

private:
    VObj::CPtr<Image::IImage> image;
    std::optional<Image::CPixView> view;
    VObj::CRect place;
};

}  // namespace OcrExport
