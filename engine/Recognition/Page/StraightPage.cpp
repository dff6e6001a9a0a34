#include "Recognition/Page/StraightPage.h"

#include "Imaging/Skew.h"
#include "Recognition/Page/EvenColors.h"

#include <cmath>
#include <numbers>

namespace Recognition {

namespace {

/// The rectangle after some quarters clockwise, inside what had the size before.
VObj::CRect TurnRect(VObj::CRect rect, VObj::CSize size, int32_t quarters) {
    for (int32_t i = 0; i < quarters; ++i) {
        rect = {size.height - rect.bottom, rect.left, size.height - rect.top, rect.right};
        std::swap(size.width, size.height);
    }
    return rect;
}

/// In radians.
double GetSkew(PIX* ink) {
    return Image::MeasureSkew(ink).value_or(0) * std::numbers::pi / 180;
}

/// The angle is in radians. The picture grows by its corners.
CPix Rotate(PIX* gray, double angle) {
    return Checked(pixRotate(gray, static_cast<float>(angle), L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, pixGetWidth(gray),
                             pixGetHeight(gray)));
}

/// How much the letters tell for upright and against upside down, and for the left side and against the right one.
struct CSides {
    l_float32 up = 0;
    l_float32 left = 0;
};

CSides MeasureSides(PIX* ink, int32_t resolution) {
    // The lines of a table look like the stems of letters, and outweigh them.
    const int32_t tallest = resolution / 2;
    const CPix letters(pixSelectBySize(ink, tallest, tallest, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LT, nullptr));
    // Letters that lean look like none.
    const double skew = letters ? GetSkew(letters.get()) : 0;
    const CPix level(skew != 0
                         ? pixRotate(letters.get(), static_cast<float>(skew), L_ROTATE_SAMPLING, L_BRING_IN_WHITE, 0, 0)
                         : pixClone(letters.get()));
    CSides sides;
    if (level == nullptr || pixOrientDetect(level.get(), &sides.up, &sides.left, 0, 0) != 0) {
        return {};
    }
    return sides;
}

VObj::COptional<int32_t> FindQuarters(const CSides& sides, float least = 8, float leastRatio = 2.5f) {
    l_int32 side = L_TEXT_ORIENT_UNKNOWN;
    makeOrientDecision(sides.up, sides.left, least, leastRatio, &side, 0);
    switch (side) {
        case L_TEXT_ORIENT_UP:
            return 0;
        case L_TEXT_ORIENT_LEFT:
            return 1;
        case L_TEXT_ORIENT_DOWN:
            return 2;
        case L_TEXT_ORIENT_RIGHT:
            return 3;
        default:
            return std::nullopt;
    }
}

}  // namespace

CPlacement::CPlacement(VObj::CSize pictureSize, int32_t turnedQuarters, double turnedAngle, VObj::CSize straightSize,
                       CPageScale pictureScale)
    : picture(pictureSize), quarters(turnedQuarters), angle(turnedAngle), straight(straightSize), scale(pictureScale) {}

VObj::CSize CPlacement::GetUprightSize() const {
    return quarters % 2 == 0 ? picture : VObj::CSize{picture.height, picture.width};
}

VObj::CRect CPlacement::ToScaledPicture(const VObj::CRect& rect, bool isTable) const {
    VObj::CRect upright = rect;
    const VObj::CSize size = GetUprightSize();
    if (angle != 0) {
        const double cosine = isTable ? 1 : std::cos(angle);
        const double sine = isTable ? 0 : std::sin(std::abs(angle));
        const double width = Width(rect) * cosine + Height(rect) * sine;
        const double height = Height(rect) * cosine + Width(rect) * sine;
        const double x = (rect.left + rect.right - straight.width) / 2.0;
        const double y = (rect.top + rect.bottom - straight.height) / 2.0;
        const double middleX = x * std::cos(angle) + y * std::sin(angle) + size.width / 2.0;
        const double middleY = y * std::cos(angle) - x * std::sin(angle) + size.height / 2.0;
        upright = {static_cast<int32_t>(std::floor(middleX - width / 2)),
                   static_cast<int32_t>(std::floor(middleY - height / 2)),
                   static_cast<int32_t>(std::ceil(middleX + width / 2)),
                   static_cast<int32_t>(std::ceil(middleY + height / 2))};
    }
    return Common(TurnRect(upright, size, (4 - quarters) % 4), {0, 0, picture.width, picture.height});
}

VObj::CRect CPlacement::ToPicture(const VObj::CRect& rect, bool isTable) const {
    return Reduced(Enlarged(ToScaledPicture(rect, isTable), scale.joined), scale.parts);
}

bool CPlacement::IsAtEdge(const VObj::CRect& rect, int32_t width) const {
    return Common(ToScaledPicture(rect, false), {width, width, picture.width - width, picture.height - width})
        .IsEmpty();
}

bool CPlacement::ReachesEdge(const VObj::CRect& rect) const {
    constexpr int32_t near = 2;
    return !VObj::CRect{near, near, picture.width - near, picture.height - near}.IncludesRect(
        ToScaledPicture(rect, false));
}

VObj::CRect CPlacement::ToUpright(const VObj::CRect& rect) const {
    return TurnRect(Reduced(Enlarged(rect, scale.parts), scale.joined), picture, quarters);
}

VObj::CRect CPlacement::FromPicture(const VObj::CRect& cell, const VObj::CRect& table) const {
    const VObj::CPoint from = MiddleOf(ToUpright(table));
    const VObj::CPoint to = MiddleOf(FromPicture(table));
    return Moved(ToUpright(cell), to.x - from.x, to.y - from.y);
}

VObj::CRect CPlacement::FromPicture(const VObj::CRect& rect) const {
    const VObj::CRect upright = ToUpright(rect);
    if (angle == 0) {
        return upright;
    }
    const VObj::CSize size = GetUprightSize();
    const double sine = std::sin(std::abs(angle));
    const double cosine = std::cos(angle);
    // What became wider by its height, and the other way round. A frame that somebody drew may be too narrow for that.
    const double width =
        std::max((Width(upright) * cosine - Height(upright) * sine) / std::cos(2 * angle), Width(upright) / 2.0);
    const double height =
        std::max((Height(upright) * cosine - Width(upright) * sine) / std::cos(2 * angle), Height(upright) / 2.0);
    const double x = (upright.left + upright.right - size.width) / 2.0;
    const double y = (upright.top + upright.bottom - size.height) / 2.0;
    const double middleX = x * cosine - y * std::sin(angle) + straight.width / 2.0;
    const double middleY = x * std::sin(angle) + y * cosine + straight.height / 2.0;
    return {
        static_cast<int32_t>(std::floor(middleX - width / 2)), static_cast<int32_t>(std::floor(middleY - height / 2)),
        static_cast<int32_t>(std::ceil(middleX + width / 2)), static_cast<int32_t>(std::ceil(middleY + height / 2))};
}

double MakeLevel(CPix& gray, PIX* ink) {
    const double skew = GetSkew(ink);
    if (skew != 0) {
        gray = Rotate(gray.get(), skew);
    }
    return skew;
}

VObj::COptional<int32_t> FindQuarters(const CCleanPage& page) {
    // The shapes that are looked for fit letters of about one size, so the page is tried in more than one. The smaller
    // picture comes first, as it takes a quarter of the time.
    PIX* const ink = page.pix.binary.get();
    const bool isFine = page.resolution >= 300 && page.scale.parts == 1;
    VObj::COptional<int32_t> found;
    if (isFine) {
        const CPix small(pixReduceRankBinary2(ink, 2, nullptr));
        found = small ? FindQuarters(MeasureSides(small.get(), page.resolution / 2)) : std::nullopt;
    }
    if (found) {
        return found;
    }
    const CSides sides = MeasureSides(ink, page.resolution);
    found = FindQuarters(sides);
    if (!found && !isFine) {
        // Figures seem to stand sideways in one size, but not in both.
        found = FindQuarters(MeasureSides(Checked(pixExpandReplicate(ink, 2)).get(), page.resolution * 2));
        found = found == FindQuarters(sides, 2, 1) ? found : std::nullopt;
    }
    return found;
}

CStraightPage StraightenPage(CCleanPage& page, int32_t quarters) {
    CStraightPage result;
    result.resolution = page.resolution;
    result.isBlackAndWhite = page.isBlackAndWhite;
    const VObj::CSize size{pixGetWidth(page.pix.gray.get()), pixGetHeight(page.pix.gray.get())};
    result.pix.gray = std::move(page.pix.gray);
    result.pix.normalized = std::move(page.pix.normalized);
    result.pix.binary = CPix(pixClone(page.pix.binary.get()));
    if (quarters != 0) {
        result.pix.gray = Checked(pixRotateOrth(result.pix.gray.get(), quarters));
        result.pix.binary = Checked(pixRotateOrth(result.pix.binary.get(), quarters));
    }
    const double skew = GetSkew(result.pix.binary.get());
    CPagePix even;
    if (skew != 0) {
        // What comes in at the corners is white, which in a shadow would be another ground.
        constexpr int32_t white = 255;
        even.gray = Rotate(EvenGround(result.pix.gray.get(), white, page.resolution).get(), skew);
        result.pix.gray = Rotate(result.pix.gray.get(), skew);
    }
    const VObj::CSize straightSize{pixGetWidth(result.pix.gray.get()), pixGetHeight(result.pix.gray.get())};
    result.placement = CPlacement(size, quarters, skew, straightSize, page.scale);
    const CPlacement fromClean(size, quarters, skew, straightSize);
    const auto straighten = [&](const VObj::CRect& zone) { return fromClean.FromPicture(zone); };
    std::ranges::transform(page.invertedZones, std::back_inserter(result.invertedZones), straighten);
    std::ranges::transform(page.titledPhotos, std::back_inserter(result.titledPhotos), straighten);
    std::ranges::transform(page.codes, std::back_inserter(result.codes), straighten);
    std::ranges::transform(page.grainyGrounds, std::back_inserter(result.grainyGrounds), straighten);
    if (skew != 0) {
        Normalize(even, page.resolution, page.scale.parts, result.invertedZones);
        result.pix.normalized = std::move(even.normalized);
        result.pix.binary = std::move(even.binary);
    } else if (quarters != 0) {
        Normalize(result.pix, page.resolution, page.scale.parts, result.invertedZones);
    }
    return result;
}

}  // namespace Recognition
