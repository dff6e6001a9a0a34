#include "OcrExport/Files/DrawnBackdrop.h"

#include "OcrExport/Page/Backdrops.h"

namespace OcrExport {

namespace {

using Image::CPix;
using Kavari::CBlockColor;
using TextLayout::GetDistance;
using VObj::CRect;

/// What lies around a hole, the more of it the nearer it is.
class CMixture {
public:
    void Add(uint32_t pixel, int32_t distance) {
        const double weight = 1.0 / distance;
        for (std::size_t i = 0; i < levels.size(); ++i) {
            levels[i] += weight * (pixel >> (24 - 8 * i) & 0xFF);
        }
        sum += weight;
    }
    uint32_t Get(uint32_t ofNothing) const {
        uint32_t pixel = 0;
        for (const double level : levels) {
            pixel = pixel << 8 | static_cast<uint32_t>(level / std::max(sum, 1e-9) + 0.5);
        }
        return sum > 0 ? pixel << 8 : ofNothing;
    }

private:
    std::array<double, 3> levels{};
    double sum = 0;
};

/// Fills holes in a picture with the colours beside, above and below them.
class CHoleFiller {
public:
    CHoleFiller(PIX* filledPicture, PIX* itsHoles)
        : picture(filledPicture),
          holes(itsHoles),
          width(pixGetWidth(picture)),
          height(pixGetHeight(picture)),
          columns(static_cast<std::size_t>(width)) {}

    void Fill(uint32_t paper) {
        for (int32_t y = 0; y < height; ++y) {
            CEnds row;
            for (int32_t x = 0; x < width; ++x) {
                CEnds& column = columns[static_cast<std::size_t>(x)];
                if (!IsHole(x, y)) {
                    row = {x, x};
                    column = {y, y};
                    continue;
                }
                row.after = row.after < x ? FindEnd(x, y, 1, 0) : row.after;
                column.after = column.after < y ? FindEnd(x, y, 0, 1) : column.after;
                CMixture mixture;
                const auto add = [&](int32_t fromX, int32_t fromY) {
                    if (fromX >= 0 && fromY >= 0 && fromX < width && fromY < height) {
                        mixture.Add(GetRow(fromY)[fromX], std::abs(fromX - x) + std::abs(fromY - y));
                    }
                };
                add(row.before, y);
                add(row.after, y);
                add(x, column.before);
                add(x, column.after);
                GetRow(y)[x] = mixture.Get(paper);
            }
        }
    }

private:
    /// Between which a hole lies.
    struct CEnds {
        int32_t before = -1;
        int32_t after = -1;
    };
    PIX* const picture;
    PIX* const holes;
    const int32_t width;
    const int32_t height;
    VObj::CArray<CEnds> columns;

    uint32_t* GetRow(int32_t y) const {
        return pixGetData(picture) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(picture);
    }
    bool IsHole(int32_t x, int32_t y) const {
        return GET_DATA_BIT(pixGetData(holes) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(holes), x) != 0;
    }
    int32_t FindEnd(int32_t x, int32_t y, int32_t right, int32_t down) const {
        while (x < width && y < height && IsHole(x, y)) {
            x += right;
            y += down;
        }
        return right != 0 ? x : y;
    }
};

/// Whether the colour around a word changes at once, as where a watermark or a photo goes on behind it.
bool IsCrossed(PIX* gray) {
    constexpr int32_t step = 4;
    constexpr int32_t leastContrast = 10;
    const int32_t width = pixGetWidth(gray);
    const int32_t height = pixGetHeight(gray);
    const auto differs = [&](int32_t x, int32_t y, int32_t nextX, int32_t nextY) {
        return GetDistance(GetColor(gray, x, y), GetColor(gray, nextX, nextY)) > leastContrast;
    };
    bool isCrossed = false;
    for (int32_t x = step; x < width; x += step) {
        isCrossed = isCrossed || differs(x - step, 0, x, 0) || differs(x - step, height - 1, x, height - 1);
    }
    for (int32_t y = step; y < height; y += step) {
        isCrossed = isCrossed || differs(0, y - step, 0, y) || differs(width - 1, y - step, width - 1, y);
    }
    return isCrossed;
}

/// The strokes of a word: what is darker than all around it, or lighter, as its ink is.
CPix FindStrokes(PIX* gray, CBlockColor ink) {
    constexpr int32_t leastContrast = 20;
    const CRect whole{0, 0, pixGetWidth(gray), pixGetHeight(gray)};
    TextLayout::CColorCounts levels;
    ForEachSample(whole, 40, 10, [&](int32_t x, int32_t y) { levels.Add(GetColor(gray, x, y)); });
    const bool isDark = ink == Kavari::NoColor || ink.Luminance() < levels.Get().Luminance();
    const int32_t widest = whole.bottom / 2 | 1;
    const CPix ground = Checked(isDark ? pixCloseGray(gray, widest, widest) : pixOpenGray(gray, widest, widest));
    const CPix contrast = Checked(pixAbsDifference(gray, ground.get()));
    const CPix none = Checked(pixThresholdToBinary(contrast.get(), leastContrast));
    const CPix strokes = Checked(pixInvert(nullptr, none.get()));
    return Checked(pixDilateBrick(nullptr, strokes.get(), 5, 5));  // with their soft edges
}

/// Takes the letters out of a picture that begins at a place of the page: what lies behind them goes on.
void EraseTexts(const CPage& page, VObj::CPoint begin, CBlockColor paper, PIX* picture) {
    const CPix holes = Checked(pixCreate(pixGetWidth(picture), pixGetHeight(picture), 1));
    const int32_t edge = std::max(page.resolution / 60, 1);  // letters may have shadows
    ForEachWrittenPlace(page, [&](const CRect& rect, const std::optional<CBlockColor>& ink) {
        const auto& [left, top, right, bottom] =
            ClipTo(picture, {rect.left - edge - begin.x, rect.top - edge - begin.y, rect.right + edge - begin.x,
                             rect.bottom + edge - begin.y});
        BOX place{left, top, right - left, bottom - top, 1};
        if (place.w <= 0 || place.h <= 0) {
            return;
        }
        const CPix word = Checked(pixClipRectangle(picture, &place, nullptr));
        const CPix gray = Checked(pixConvertRGBToLuminance(word.get()));
        const CPix strokes = ink && IsCrossed(gray.get()) ? FindStrokes(gray.get(), *ink) : nullptr;
        pixRasterop(holes.get(), left, top, place.w, place.h, strokes != nullptr ? PIX_SRC | PIX_DST : PIX_SET,
                    strokes.get(), 0, 0);
    });
    CHoleFiller(picture, holes.get()).Fill(MakePixel(picture, paper));
}

}  // namespace

CPackedPicture PackBackdrop(const CPage& page, const CBackdrop& backdrop, const Export::CPictureParams& params) {
    const auto image = page.picture->GetImage(Image::EColorType::Color);
    const Image::CPixView whole(image->GetPixels());
    const VObj::CPoint begin{page.pictureRect.left, page.pictureRect.top};
    const CRect inside = ClipTo(whole, {backdrop.rect.left - begin.x, backdrop.rect.top - begin.y,
                                        backdrop.rect.right - begin.x, backdrop.rect.bottom - begin.y});
    const CPix seen = CutPicture(whole, inside, 1);
    const VObj::CPoint place{inside.left + begin.x, inside.top + begin.y};
    const VObj::CSize size = Image::GetPixels(seen.get()).size;
    const CBlockColor paper = page.ground != Kavari::NoColor ? page.ground : Kavari::WhiteColor;
    EraseTexts(page, place, paper, seen.get());

    const CPix drawing = Checked(pixCreate(size.width, size.height, 32));
    pixSetAllArbitrary(drawing.get(), MakePixel(drawing.get(), paper));
    for (const CRect& part : backdrop.parts) {
        const int32_t left = part.left - place.x;
        const int32_t top = part.top - place.y;
        pixRasterop(drawing.get(), left, top, part.right - part.left, part.bottom - part.top, PIX_SRC, seen.get(), left,
                    top);
    }
    const double scale = ChooseResolution(params.resolution, page.resolution) / static_cast<double>(page.resolution);
    return PackPicture(drawing.get(), {0, 0, size.width, size.height}, scale, params);
}

}  // namespace OcrExport
