#include "Image/CoordinatesConverters.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Image {

namespace {

struct CPlace {
    double x;
    double y;
};

CMatrix Multiply(const CMatrix& a, const CMatrix& b) {
    CMatrix product{};
    for (std::size_t row = 0; row < 3; ++row) {
        for (std::size_t column = 0; column < 3; ++column) {
            for (std::size_t i = 0; i < 3; ++i) {
                product[3 * row + column] += a[3 * row + i] * b[3 * i + column];
            }
        }
    }
    return product;
}

/// Nothing when the matrix maps an area to a line, or holds what is no number.
VObj::COptional<CMatrix> Invert(const CMatrix& m) {
    const CMatrix adjugate{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                           m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                           m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]};
    const double determinant = m[0] * adjugate[0] + m[1] * adjugate[3] + m[2] * adjugate[6];
    CMatrix inverse = adjugate;
    for (double& value : inverse) {
        value /= determinant;
        if (!std::isfinite(value)) {
            return std::nullopt;
        }
    }
    return inverse;
}

CPlace Map(const CMatrix& m, CPlace place) {
    const double depth = m[6] * place.x + m[7] * place.y + m[8];
    return {(m[0] * place.x + m[1] * place.y + m[2]) / depth, (m[3] * place.x + m[4] * place.y + m[5]) / depth};
}

/// What lies beyond all coordinates, or nowhere, comes to their end.
int32_t ToCoordinate(double value) {
    constexpr double limit = std::numeric_limits<int32_t>::max();
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value, -limit, limit));
}

// A pixel is mapped by its middle, a rectangle by its edges: then both turn and shrink as they should. What the
// arithmetic lacks to a whole number does not count.
constexpr double Tolerance = 1e-5;

VObj::CPoint MapPoint(const CMatrix& matrix, VObj::CPoint point) {
    const CPlace place = Map(matrix, {point.x + 0.5, point.y + 0.5});
    return {ToCoordinate(std::floor(place.x + Tolerance)), ToCoordinate(std::floor(place.y + Tolerance))};
}

VObj::CRect MapRect(const CMatrix& matrix, const VObj::CRect& rect) {
    const double left = rect.left;
    const double top = rect.top;
    const double right = rect.right;
    const double bottom = rect.bottom;
    const CPlace corners[] = {Map(matrix, {left, top}), Map(matrix, {right, top}), Map(matrix, {right, bottom}),
                              Map(matrix, {left, bottom})};
    const auto [least, most] = std::ranges::minmax(corners, {}, &CPlace::x);
    const auto [highest, lowest] = std::ranges::minmax(corners, {}, &CPlace::y);
    return {ToCoordinate(std::floor(least.x + Tolerance)), ToCoordinate(std::floor(highest.y + Tolerance)),
            ToCoordinate(std::ceil(most.x - Tolerance)), ToCoordinate(std::ceil(lowest.y - Tolerance))};
}

}  // namespace

CCompoundCoordinatesConverter::CCompoundCoordinatesConverter(VObj::CSize size, const CMatrix& fromSource) {
    const auto toSource = Invert(fromSource);
    VObj::Verify(toSource.has_value());
    Add({size, fromSource, *toSource});
}

VObj::CPoint CCompoundCoordinatesConverter::ToSource(VObj::CPoint point) const {
    return MapPoint(allBack, point);
}

VObj::CPoint CCompoundCoordinatesConverter::FromSource(VObj::CPoint point) const {
    return MapPoint(all, point);
}

VObj::CRect CCompoundCoordinatesConverter::ToSource(const VObj::CRect& rect) const {
    return MapRect(allBack, rect);
}

VObj::CRect CCompoundCoordinatesConverter::FromSource(const VObj::CRect& rect) const {
    return MapRect(all, rect);
}

bool CCompoundCoordinatesConverter::KeepsCoordinates() const {
    return std::ranges::all_of(links, [](const CLink& link) { return link.fromSource == Identity; });
}

VObj::COptional<VObj::CSize> CCompoundCoordinatesConverter::GetSourceSize() const {
    return links.empty() ? std::nullopt : VObj::COptional<VObj::CSize>(links.front().sourceSize);
}

void CCompoundCoordinatesConverter::Append(const ICoordinatesConverter& converter) {
    const auto* const other = dynamic_cast<const CCompoundCoordinatesConverter*>(&converter);
    VObj::Verify(other != nullptr);
    for (const CLink& link : VObj::CArray<CLink>(other->links)) {
        Add(link);
    }
}

void CCompoundCoordinatesConverter::Add(const CLink& link) {
    links.push_back(link);
    all = Multiply(link.fromSource, all);
    allBack = Multiply(allBack, link.toSource);
}

void CCompoundCoordinatesConverter::CLink::Serialize(VObj::CArchive& archive) {
    archive.Serialize(sourceSize);
    for (double& value : fromSource) {
        archive.Serialize(value);
    }
}

void CCompoundCoordinatesConverter::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    VObj::CArray<CLink> stored = links;
    archive.Serialize(stored);
    if (archive.IsLoading()) {
        CCompoundCoordinatesConverter loaded;
        for (CLink& link : stored) {
            const auto toSource = Invert(link.fromSource);
            archive.Check(toSource.has_value());
            link.toSource = *toSource;
            loaded.Add(link);
        }
        *this = loaded;
    }
}

VObj::CPtr<ICoordinatesConverter> CCoordinatesConvertersCreator::CreateIdentity(VObj::CSize sourceSize) {
    return CreateProjection(sourceSize, Identity);
}

VObj::CPtr<ICoordinatesConverter> CCoordinatesConvertersCreator::CreateProjection(VObj::CSize sourceSize,
                                                                                  const CMatrix& fromSource) {
    return VObj::Make<CCompoundCoordinatesConverter>(sourceSize, fromSource);
}

}  // namespace Image
