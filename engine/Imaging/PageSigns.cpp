#include "Imaging/PageSigns.h"

#include "Imaging/Geometry.h"

#include <Image/IImageTransformationServices.h>

#include <algorithm>
#include <cmath>

namespace Image {

namespace {

constexpr int32_t SheetScale = 8;

struct CLightArea {
    CPix light;  ///< all that is light, with the holes that letters make
    CPix sheet;  ///< the largest solid part of it
};

CLightArea FindLightArea(const PIX* gray) {
    const CPixView view(gray);
    const CPix small = Checked(pixScaleAreaMap(view, 1.F / SheetScale, 1.F / SheetScale));
    l_int32 level = 0;
    pixSplitDistributionFgBg(small.get(), 0.5F, 1, &level, nullptr, nullptr, nullptr);
    CPix light = Checked(pixThresholdToBinary(small.get(), level));
    pixInvert(light.get(), light.get());
    constexpr int32_t letters = 15;
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, light.get(), letters, letters));
    const CPix solid = Checked(pixOpenBrick(nullptr, closed.get(), letters, letters));
    return {std::move(light), CPix(pixFilterComponentBySize(solid.get(), 0, L_SELECT_BY_AREA, 8, nullptr))};
}

/// A sheet fills the quadrangle of its corners, and not the whole image.
class CSheetMeasure {
public:
    explicit CSheetMeasure(const CLightArea& area) : size(GetSize(area.sheet.get())) {
        furthest.fill(-size.width - size.height);
        const CPixels sheet = GetPixels(area.sheet.get());
        const CPixels light = GetPixels(area.light.get());
        for (int32_t y = 0; y < size.height; ++y) {
            for (int32_t x = 0; x < size.width; ++x) {
                if (GET_DATA_BIT(sheet.Row(y), x) != 0) {
                    Add(x, y);
                    lightPoints += static_cast<int64_t>(GET_DATA_BIT(light.Row(y), x));
                }
            }
        }
    }

    VObj::COptional<CQuad> GetQuad() const {
        double twiceTheArea = 0;
        int32_t cornersOfImage = 0;
        for (std::size_t i = 0; i < 4; ++i) {
            const VObj::CPoint corner = corners[i];
            const VObj::CPoint next = corners[(i + 1) % 4];
            twiceTheArea += double(corner.x) * next.y - double(next.x) * corner.y;
            const int32_t right = i == 1 || i == 2 ? size.width : 0;
            const int32_t bottom = i > 1 ? size.height : 0;
            cornersOfImage +=
                std::abs(corner.x - right) * 60 < size.width && std::abs(corner.y - bottom) * 60 < size.height;
        }
        const double fill = static_cast<double>(points) / (std::abs(twiceTheArea) / 2);
        const bool isSheet = points * 5 > int64_t{size.width} * size.height && fill > 0.95 && fill < 1.05 &&
                             cornersOfImage < 4 && static_cast<double>(lightPoints) > 0.6 * static_cast<double>(points);
        if (!isSheet) {
            return std::nullopt;
        }
        CQuad quad = corners;
        for (VObj::CPoint& corner : quad) {
            corner = {corner.x * SheetScale + SheetScale / 2, corner.y * SheetScale + SheetScale / 2};
        }
        return quad;
    }

private:
    VObj::CSize size;
    CQuad corners{};
    std::array<int32_t, 4> furthest{};
    int64_t points = 0;
    int64_t lightPoints = 0;

    void Add(int32_t x, int32_t y) {
        constexpr VObj::CPoint towards[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
        ++points;
        for (std::size_t i = 0; i < 4; ++i) {
            const int32_t distance = towards[i].x * x + towards[i].y * y;
            if (distance > furthest[i]) {
                furthest[i] = distance;
                corners[i] = {x, y};
            }
        }
    }
};

/// Whether the image gets darker at once beyond the sides of a quadrangle, as it does where a sheet ends, and not
/// gradually, as it does in a shadow. Sides along the image's border don't count.
bool HasEdges(const PIX* gray, const CQuad& quad) {
    constexpr int32_t samples = 60;
    constexpr double across = 0.007;  // of the image's longer side, to both sides of the edge
    constexpr double leastChange = 0.15;
    const CPixels pixels = GetPixels(gray);
    const double distance = across * std::max(pixels.size.width, pixels.size.height);
    const auto levelAt = [&](double x, double y) -> VObj::COptional<int32_t> {
        const bool isInside = x >= 0 && y >= 0 && x < pixels.size.width && y < pixels.size.height;
        return isInside ? VObj::COptional<int32_t>(
                              GET_DATA_BYTE(pixels.Row(static_cast<int32_t>(y)), static_cast<int32_t>(x)))
                        : std::nullopt;
    };
    int32_t seen = 0;
    int32_t sharp = 0;
    for (std::size_t side = 0; side < quad.size(); ++side) {
        const VObj::CPoint from = quad[side];
        const VObj::CPoint to = quad[(side + 1) % quad.size()];
        const double length = std::hypot(to.x - from.x, to.y - from.y);
        const double outX = (to.y - from.y) / length * distance;  // the corners go round clockwise
        const double outY = (from.x - to.x) / length * distance;
        for (int32_t i = 1; i < samples; ++i) {
            const double x = from.x + (to.x - from.x) * double(i) / samples;
            const double y = from.y + (to.y - from.y) * double(i) / samples;
            const auto inner = levelAt(x - outX, y - outY);
            const auto outer = levelAt(x + outX, y + outY);
            if (inner && outer) {
                ++seen;
                sharp += *outer < *inner * (1 - leastChange);
            }
        }
    }
    return sharp * 3 > seen;
}

}  // namespace

VObj::COptional<CQuad> FindSheet(const PIX* gray) {
    const VObj::CSize size = GetSize(gray);
    if (std::min(size.width, size.height) < 40 * SheetScale) {
        return std::nullopt;
    }
    const CLightArea area = FindLightArea(gray);
    const auto quad = area.sheet ? CSheetMeasure(area).GetQuad() : std::nullopt;
    return quad && HasEdges(gray, *quad) ? quad : std::nullopt;
}

VObj::CArray<VObj::CRect> FindBlackSquares(const PIX* blackAndWhite, int32_t resolution) {
    const CPixView view(blackAndWhite);
    const int32_t least = std::max(resolution / 10, 8);  // 2.5 mm
    const int32_t most = resolution / 2;
    const CPix solid = Checked(pixOpenBrick(nullptr, view, least * 3 / 4, least * 3 / 4));
    const CBoxes found(pixConnCompBB(solid.get(), 8));
    VObj::CArray<VObj::CRect> squares;
    for (int32_t i = 0; found && i < boxaGetCount(found.get()); ++i) {
        int32_t x = 0;
        int32_t y = 0;
        int32_t width = 0;
        int32_t height = 0;
        boxaGetBoxGeometry(found.get(), i, &x, &y, &width, &height);
        const CPix part = Cut(solid.get(), {x, y, x + width, y + height}, Kavari::WhiteColor).pix;
        l_float32 fill = 0;
        pixForegroundFraction(part.get(), &fill);
        if (std::min(width, height) >= least && std::max(width, height) <= most &&
            std::abs(width - height) * 8 <= std::max(width, height) && fill > 0.9F) {
            squares.push_back({x, y, x + width, y + height});
        }
    }
    return squares;
}

EColorType GetNeededType(const PIX* pix) {
    const CPixels pixels = GetPixels(pix);
    EColorType needed = EColorType::BlackAndWhite;
    if (pixels.type == EColorType::BlackAndWhite) {
        return needed;
    }
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        const uint32_t* const row = pixels.Row(y);
        for (int32_t x = 0; x < pixels.size.width; ++x) {
            if (pixels.type == EColorType::Gray) {
                const uint32_t level = GET_DATA_BYTE(row, x);
                if (level != 0 && level != 255) {
                    return EColorType::Gray;
                }
                continue;
            }
            const uint32_t red = row[x] >> 24;
            if (row[x] >> 8 != red * 0x010101) {
                return EColorType::Color;
            }
            if (red != 0 && red != 255) {
                needed = EColorType::Gray;
            }
        }
    }
    return needed;
}

EColorType GetGrade(const PIX* pix) {
    const CPixView view(pix);
    const EColorType type = GetType(pix);
    if (type == EColorType::BlackAndWhite) {
        return type;
    }
    // Seen from some distance, noise is gone.
    const CPix small = Shrink(pix, FitSize(GetSize(pix), {800, 800}));
    if (type == EColorType::Color) {
        constexpr int32_t darkest = 20;
        constexpr int32_t lightest = 248;
        constexpr int32_t leastDifference = 24;
        l_float32 visible = 0;
        l_float32 colored = 0;
        pixColorFraction(small.get(), darkest, lightest, leastDifference, 1, &visible, &colored);
        if (visible * colored > 0.001F) {
            return EColorType::Color;
        }
    }
    const CPix gray = Convert(small.get(), EColorType::Gray);
    const CNumbers levels(pixGetGrayHistogram(gray.get(), 1));
    l_float32 paper = 255;
    numaHistogramGetValFromRank(levels.get(), 0.8F, &paper);
    // Tones between ink and paper that fill more than a letter's edge.
    const CPix belowPaper = Checked(pixThresholdToBinary(gray.get(), static_cast<int32_t>(paper * 0.85F)));
    const CPix solid = Checked(pixOpenBrick(nullptr, belowPaper.get(), 7, 7));
    l_float32 share = 0;
    pixForegroundFraction(solid.get(), &share);
    return share > 0.005F ? EColorType::Gray : EColorType::BlackAndWhite;
}

}  // namespace Image
