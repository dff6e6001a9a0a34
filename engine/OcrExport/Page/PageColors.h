#pragma once

#include "Imaging/PixView.h"
#include "OcrExport/Page/PageModel.h"
#include "Text/Colors.h"

#include <optional>

namespace OcrExport {

/// Looks at some places of a part, spread evenly.
template <class Visit>
void ForEachSample(const VObj::CRect& part, int32_t columns, int32_t rows, const Visit& visit) {
    for (int32_t row = 0; row < rows; ++row) {
        for (int32_t column = 0; column < columns; ++column) {
            visit(part.left + (part.right - part.left) * (2 * column + 1) / (2 * columns),
                  part.top + (part.bottom - part.top) * (2 * row + 1) / (2 * rows));
        }
    }
}

/// White outside of the picture.
inline Kavari::CBlockColor GetColor(PIX* picture, int32_t x, int32_t y) {
    l_uint32 pixel = 0;
    if (pixGetPixel(picture, x, y, &pixel) != 0) {
        return Kavari::WhiteColor;
    }
    switch (pixGetDepth(picture)) {
        case 32:
            return Kavari::CBlockColor::FromChannels(pixel >> 24, pixel >> 16 & 0xFF, pixel >> 8 & 0xFF);
        case 8:
            return Kavari::CBlockColor::FromGray(static_cast<uint8_t>(pixel));
        default:
            return pixel != 0 ? Kavari::BlackColor : Kavari::WhiteColor;
    }
}

/// A colour as a pixel of a picture has it.
inline uint32_t MakePixel(const PIX* picture, Kavari::CBlockColor color) {
    switch (Image::GetPixels(picture).type) {
        case Image::EColorType::BlackAndWhite:
            return color.IsLight() ? 0 : 1;
        case Image::EColorType::Gray:
            return color.Luminance();
        default:
            return uint32_t{color.Red()} << 24 | uint32_t{color.Green()} << 16 | uint32_t{color.Blue()} << 8;
    }
}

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
        const auto toPicture = [](int32_t at, int32_t begin, int32_t end, int32_t length) {
            return end > begin ? static_cast<int32_t>(int64_t{at - begin} * length / (end - begin)) : at;
        };
        return view ? GetColor(*view, toPicture(x, place.left, place.right, pixGetWidth(*view)),
                               toPicture(y, place.top, place.bottom, pixGetHeight(*view)))
                    : Kavari::WhiteColor;
    }

    /// That of most places in a part, of which so many are looked at.
    Kavari::CBlockColor GetUsual(const VObj::CRect& part, int32_t columns, int32_t rows) const {
        return Count(part, columns, rows).Get();
    }
    /// What letters stand on, also where these fill much of the part.
    Kavari::CBlockColor GetGround(const VObj::CRect& part, int32_t columns, int32_t rows) const {
        return Count(part, columns, rows).GetGround();
    }

private:
    TextLayout::CColorCounts Count(const VObj::CRect& part, int32_t columns, int32_t rows) const {
        TextLayout::CColorCounts counts;
        ForEachSample(part, columns, rows, [&](int32_t x, int32_t y) { counts.Add(Get(x, y)); });
        return counts;
    }

    VObj::CPtr<Image::IImage> image;
    std::optional<Image::CPixView> view;
    VObj::CRect place;
};

/// Whether what is seen is no paper, but printed on it.
inline bool IsOnPaper(Kavari::CBlockColor seen, Kavari::CBlockColor paper) {
    constexpr int32_t leastContrast = 9;
    return TextLayout::GetDistance(seen, paper) >= leastContrast && seen.Luminance() < paper.Luminance();
}

/// Whether what is seen is a ground rather than the paper beside it, which are both never quite even on a scan.
inline bool IsGround(Kavari::CBlockColor seen, Kavari::CBlockColor ground, Kavari::CBlockColor paper) {
    return TextLayout::GetDistance(seen, ground) <= TextLayout::GetDistance(ground, paper) / 3;
}

/// What a colour would be on white paper.
inline Kavari::CBlockColor SeeOnWhite(Kavari::CBlockColor seen, Kavari::CBlockColor paper) {
    const auto correct = [](int32_t level, int32_t white) {
        return static_cast<uint8_t>(std::min(level * 255 / std::max(white, 1), 255));
    };
    return Kavari::CBlockColor::FromChannels(correct(seen.Red(), paper.Red()), correct(seen.Green(), paper.Green()),
                                             correct(seen.Blue(), paper.Blue()));
}

}  // namespace OcrExport
