#pragma once

#include "Imaging/PixView.h"
#include "OcrExport/Page/PageModel.h"

#include <optional>

namespace OcrExport {

/// The colours of a page's picture; white outside of it, and where there is none.
class CPageColors {
public:
    explicit CPageColors(const CPage& page) {
        if (page.picture != nullptr) {
            image = page.picture->GetImage();
            view.emplace(image->GetPixels());
        }
    }

    Kavari::CBlockColor Get(int32_t x, int32_t y) const {
        l_uint32 pixel = 0;
        if (!view || pixGetPixel(*view, x, y, &pixel) != 0) {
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
};

}  // namespace OcrExport
