#include "Imaging/Geometry.h"

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Image {

using ImageDocument::EPageTurn;

namespace {

/// Matrices of points (x, y): the image's width or height is added where an axis is reversed.
CMatrix TurnMatrix(EPageTurn turn, double width, double height) {
    switch (turn) {
        case EPageTurn::Clockwise:
            return {0, -1, height, 1, 0, 0, 0, 0, 1};
        case EPageTurn::CounterClockwise:
            return {0, 1, 0, -1, 0, width, 0, 0, 1};
        case EPageTurn::UpsideDown:
            return {-1, 0, width, 0, -1, height, 0, 0, 1};
        case EPageTurn::MirrorLeftRight:
            return {-1, 0, width, 0, 1, 0, 0, 0, 1};
        case EPageTurn::MirrorTopBottom:
            return {1, 0, 0, 0, -1, height, 0, 0, 1};
        case EPageTurn::ClockwiseThenLeftRight:
            return {0, 1, 0, 1, 0, 0, 0, 0, 1};
        case EPageTurn::CounterClockwiseThenLeftRight:
            return {0, -1, height, -1, 0, width, 0, 0, 1};
        default:
            return Identity;
    }
}

/// Around a point, without a change of size. The angle is in radians.
CPix RotateInPlace(PIX* pix, VObj::CPoint center, double angle, Kavari::CBlockColor fill) {
    const EColorType type = GetType(pix);
    const auto radians = static_cast<l_float32>(angle);
    if (type == EColorType::BlackAndWhite) {
        return Checked(pixRotateBySampling(pix, center.x, center.y, radians,
                                           fill.IsLight() ? L_BRING_IN_WHITE : L_BRING_IN_BLACK));
    }
    return Checked(type == EColorType::Gray ? pixRotateAMGray(pix, radians, static_cast<l_uint8>(ToPixel(fill, type)))
                                            : pixRotateAMColor(pix, radians, ToPixel(fill, type)));
}

int32_t CountQuarters(EPageTurn turn) {
    switch (turn) {
        case EPageTurn::Clockwise:
        case EPageTurn::ClockwiseThenLeftRight:
            return 1;
        case EPageTurn::UpsideDown:
            return 2;
        case EPageTurn::CounterClockwise:
        case EPageTurn::CounterClockwiseThenLeftRight:
            return 3;
        default:
            return 0;
    }
}

void Fill(PIX* pix, Kavari::CBlockColor color) {
    pixSetAllArbitrary(pix, ToPixel(color, GetType(pix)));
}

/// The change that maps four points to four others, as coefficients of the library: it asks for the places in the
/// source of each point of the result.
CMatrix ToMatrix(const l_float32* coefficients) {
    CMatrix matrix{};
    std::copy_n(coefficients, 8, matrix.begin());
    matrix[8] = 1;
    return matrix;
}

CPoints MakePoints(const CQuad& quad) {
    CPoints points(ptaCreate(4));
    for (const VObj::CPoint corner : quad) {
        ptaAddPt(points.get(), static_cast<l_float32>(corner.x), static_cast<l_float32>(corner.y));
    }
    return points;
}

double MeasureSide(VObj::CPoint from, VObj::CPoint to) {
    return std::hypot(double(to.x) - from.x, double(to.y) - from.y);
}

/// Without a loss of detail: as wide and as high as the longer of the opposite sides.
VObj::CSize MeasureQuad(const CQuad& quad) {
    const double width = std::max(MeasureSide(quad[0], quad[1]), MeasureSide(quad[3], quad[2]));
    const double height = std::max(MeasureSide(quad[0], quad[3]), MeasureSide(quad[1], quad[2]));
    VObj::Verify(width >= 1 && height >= 1 && width * height * 4 < 0x1p31);
    return {static_cast<int32_t>(std::lround(width)), static_cast<int32_t>(std::lround(height))};
}

}  // namespace

uint32_t ToPixel(Kavari::CBlockColor color, EColorType type) {
    switch (type) {
        case EColorType::BlackAndWhite:
            return color.IsLight() ? 0 : 1;
        case EColorType::Gray:
            return color.Luminance();
        default:
            return uint32_t{color.Red()} << 24 | uint32_t{color.Green()} << 16 | uint32_t{color.Blue()} << 8;
    }
}

EPageTurn GetTurnOfExif(int32_t orientation) {
    constexpr EPageTurn turns[] = {EPageTurn::None,
                                   EPageTurn::None,
                                   EPageTurn::MirrorLeftRight,
                                   EPageTurn::UpsideDown,
                                   EPageTurn::MirrorTopBottom,
                                   EPageTurn::ClockwiseThenLeftRight,
                                   EPageTurn::Clockwise,
                                   EPageTurn::CounterClockwiseThenLeftRight,
                                   EPageTurn::CounterClockwise};
    return orientation >= 0 && orientation < std::ssize(turns) ? turns[orientation] : EPageTurn::None;
}

CMoved Turn(const PIX* pix, EPageTurn turn) {
    const CPixView view(pix);
    const VObj::CSize size = GetSize(pix);
    const int32_t quarters = CountQuarters(turn);
    CPix turned = quarters != 0 ? Checked(pixRotateOrth(view, quarters)) : nullptr;
    PIX* const source = turned ? turned.get() : static_cast<PIX*>(view);
    if (turn == EPageTurn::MirrorTopBottom) {
        turned = Checked(pixFlipTB(nullptr, source));
    } else if (turn != EPageTurn::None && turn != EPageTurn::Clockwise && turn != EPageTurn::CounterClockwise &&
               turn != EPageTurn::UpsideDown) {
        turned = Checked(pixFlipLR(nullptr, source));
    }
    if (turned == nullptr) {
        turned = Copy(pix);
    }
    if (quarters % 2 != 0) {
        pixSetResolution(turned.get(), pixGetYRes(view), pixGetXRes(view));
    }
    return {std::move(turned), TurnMatrix(turn, size.width, size.height)};
}

CMoved Rotate(const PIX* pix, double degrees, Kavari::CBlockColor fill) {
    degrees = std::remainder(degrees, 360.0);
    if (std::fmod(degrees, 90.0) == 0) {
        constexpr EPageTurn turns[] = {EPageTurn::None, EPageTurn::Clockwise, EPageTurn::UpsideDown,
                                       EPageTurn::CounterClockwise};
        return Turn(pix, turns[(static_cast<int32_t>(degrees / 90) + 4) % 4]);
    }
    const VObj::CSize size = GetSize(pix);
    const double angle = degrees * std::numbers::pi / 180;
    const double cosine = std::cos(angle);
    const double sine = std::sin(angle);
    // The image lies in the middle of a larger one, which is then turned in place.
    const auto width = static_cast<int32_t>(std::ceil(std::abs(size.width * cosine) + std::abs(size.height * sine)));
    const auto height = static_cast<int32_t>(std::ceil(std::abs(size.width * sine) + std::abs(size.height * cosine)));
    const VObj::CSize outer{std::max(width, size.width), std::max(height, size.height)};
    const VObj::CPoint margin{(outer.width - size.width) / 2, (outer.height - size.height) / 2};
    const CMoved large = Cut(pix, {-margin.x, -margin.y, outer.width - margin.x, outer.height - margin.y}, fill);
    const VObj::CPoint center{outer.width / 2, outer.height / 2};  // as the library counts
    CPix turned = RotateInPlace(large.pix.get(), center, angle, fill);
    pixCopyResolution(turned.get(), const_cast<PIX*>(pix));
    const double x = margin.x - center.x;
    const double y = margin.y - center.y;
    CMoved moved{
        std::move(turned),
        {cosine, -sine, cosine * x - sine * y + center.x, sine, cosine, sine * x + cosine * y + center.y, 0, 0, 1}};
    // Only as much as the turned image needs.
    const VObj::CPoint spare{(outer.width - width) / 2, (outer.height - height) / 2};
    if (spare.x == 0 && spare.y == 0) {
        return moved;
    }
    CMoved cut = Cut(moved.pix.get(), {spare.x, spare.y, spare.x + width, spare.y + height}, fill);
    moved.fromSource[2] -= spare.x;
    moved.fromSource[5] -= spare.y;
    return {std::move(cut.pix), moved.fromSource};
}

CMoved Cut(const PIX* pix, const VObj::CRect& rect, Kavari::CBlockColor fill) {
    VObj::Verify(!rect.IsEmpty());
    const CPixView view(pix);
    const VObj::CSize size{rect.right - rect.left, rect.bottom - rect.top};
    CheckSize(GetType(pix), size.width, size.height, {});
    CPix cut = CreatePix(GetType(pix), size);
    if (rect.left < 0 || rect.top < 0 || rect.right > pixGetWidth(view) || rect.bottom > pixGetHeight(view)) {
        Fill(cut.get(), fill);
    }
    pixRasterop(cut.get(), 0, 0, size.width, size.height, PIX_SRC, view, rect.left, rect.top);
    pixCopyResolution(cut.get(), view);
    return {std::move(cut), {1, 0, -double(rect.left), 0, 1, -double(rect.top), 0, 0, 1}};
}

CMoved Stretch(const PIX* pix, VObj::CSize size) {
    const CPixView view(pix);
    CheckSize(GetType(pix), size.width, size.height, {});
    const VObj::CSize old = GetSize(pix);
    const double scaleX = double(size.width) / old.width;
    const double scaleY = double(size.height) / old.height;
    const auto factorX = static_cast<l_float32>(scaleX);
    const auto factorY = static_cast<l_float32>(scaleY);
    PIX* stretched = nullptr;
    if (GetType(pix) == EColorType::BlackAndWhite) {
        stretched = pixScaleBinary(view, factorX, factorY);
    } else if (std::max(scaleX, scaleY) < 0.7) {
        stretched = pixScaleAreaMap(view, factorX, factorY);
    } else {
        stretched = GetType(pix) == EColorType::Gray ? pixScaleGrayLI(view, factorX, factorY)
                                                     : pixScaleColorLI(view, factorX, factorY);
    }
    CPix result = view.Own(stretched);
    if (GetSize(result.get()) != size) {  // off by one where the factor was rounded
        result = Cut(result.get(), {0, 0, size.width, size.height}, Kavari::WhiteColor).pix;
    }
    pixSetResolution(result.get(), static_cast<int32_t>(std::lround(pixGetXRes(view) * scaleX)),
                     static_cast<int32_t>(std::lround(pixGetYRes(view) * scaleY)));
    return {std::move(result), {scaleX, 0, 0, 0, scaleY, 0, 0, 0, 1}};
}

CPix Shrink(const PIX* pix, VObj::CSize size) {
    if (GetType(pix) != EColorType::BlackAndWhite) {
        return Stretch(pix, size).pix;
    }
    // A few whole pixels become one; what remains to be done is little.
    const CPixView view(pix);
    constexpr int32_t narrow = 16;  // the library drops columns that don't fill a few bytes
    const int32_t factor =
        size.width < narrow ? 1 : std::min(GetSize(pix).width / size.width, GetSize(pix).height / size.height);
    const CPix gray = factor >= 8   ? Checked(pixScaleToGray8(view))
                      : factor >= 4 ? Checked(pixScaleToGray4(view))
                      : factor >= 2 ? Checked(pixScaleToGray2(view))
                                    : view.Own(pixConvertTo8(view, 0));
    return Stretch(gray.get(), size).pix;
}

CMoved Project(const PIX* pix, const CQuad& quad) {
    const VObj::CSize size = MeasureQuad(quad);
    const CQuad corners{{{0, 0}, {size.width, 0}, {size.width, size.height}, {0, size.height}}};
    const CPoints from = MakePoints(quad);
    const CPoints to = MakePoints(corners);
    l_float32* coefficients = nullptr;
    const bool isArea = getProjectiveXformCoeffs(from.get(), to.get(), &coefficients) == 0;
    const std::unique_ptr<l_float32, decltype(&std::free)> forward(coefficients, &std::free);
    VObj::Verify(isArea);
    const CMatrix fromSource = ToMatrix(forward.get());
    // The result is as large as the source, so the source gets room for it.
    const VObj::CSize old = GetSize(pix);
    const VObj::CRect room{0, 0, std::max(old.width, size.width), std::max(old.height, size.height)};
    const CMoved large = Cut(pix, room, Kavari::WhiteColor);
    const CPix projected = Checked(pixProjectivePta(large.pix.get(), to.get(), from.get(), L_BRING_IN_WHITE));
    CMoved result = Cut(projected.get(), {0, 0, size.width, size.height}, Kavari::WhiteColor);
    pixCopyResolution(result.pix.get(), const_cast<PIX*>(pix));
    return {std::move(result.pix), fromSource};
}

VObj::CRect Clip(const VObj::CRect& rect, VObj::CSize size) {
    return {std::clamp(rect.left, 0, size.width), std::clamp(rect.top, 0, size.height),
            std::clamp(rect.right, 0, size.width), std::clamp(rect.bottom, 0, size.height)};
}

VObj::CPtr<ICoordinatesConverter> MakeConverter(VObj::CSize sourceSize, const CMatrix& fromSource) {
    return VObj::CreateObject<ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator")
        ->CreateProjection(sourceSize, fromSource);
}

}  // namespace Image
