#include "Image/CoordinatesConverters.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Image {

namespace {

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

CPlace MapBy(const CMatrix& m, CPlace place) {
    const double depth = m[6] * place.x + m[7] * place.y + m[8];
    return {(m[0] * place.x + m[1] * place.y + m[2]) / depth, (m[3] * place.x + m[4] * place.y + m[5]) / depth};
}

CPlace Bend(const CLineCurves& curves, CPlace place) {
    return {place.x, place.y + curves.GetShift(place.x, place.y)};
}

/// Lines bend by little from one to the next, so a few steps come to the end.
CPlace Straighten(const CLineCurves& curves, CPlace place) {
    constexpr int32_t steps = 8;
    double y = place.y;
    for (int32_t i = 0; i < steps; ++i) {
        y = place.y - curves.GetShift(place.x, y);
    }
    return {place.x, y};
}

/// What lies beyond all coordinates, or nowhere, comes to their end.
int32_t ToCoordinate(double value) {
    constexpr double limit = std::numeric_limits<int32_t>::max();
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value, -limit, limit));
}

// A pixel is mapped by its middle, a rectangle by its edges: then both turn and shrink as they should. What the
// arithmetic lacks to a whole number does not count.
constexpr double Tolerance = 1e-5;

template <class Mapping>
VObj::CPoint MapPoint(VObj::CPoint point, Mapping&& map) {
    const CPlace place = map({point.x + 0.5, point.y + 0.5});
    return {ToCoordinate(std::floor(place.x + Tolerance)), ToCoordinate(std::floor(place.y + Tolerance))};
}

/// The sides of a rectangle may become bent: then more of their points count than the corners.
template <class Mapping>
VObj::CRect MapRect(const VObj::CRect& rect, int32_t parts, Mapping&& map) {
    VObj::CArray<CPlace> places;
    for (int32_t i = 0; i <= parts; ++i) {
        const double x = rect.left + (double(rect.right) - rect.left) * i / parts;
        const double y = rect.top + (double(rect.bottom) - rect.top) * i / parts;
        places.insert(places.end(), {map({x, double(rect.top)}), map({x, double(rect.bottom)}),
                                     map({double(rect.left), y}), map({double(rect.right), y})});
    }
    const auto [least, most] = std::ranges::minmax(places, {}, &CPlace::x);
    const auto [highest, lowest] = std::ranges::minmax(places, {}, &CPlace::y);
    return {ToCoordinate(std::floor(least.x + Tolerance)), ToCoordinate(std::floor(highest.y + Tolerance)),
            ToCoordinate(std::ceil(most.x - Tolerance)), ToCoordinate(std::ceil(lowest.y - Tolerance))};
}

}  // namespace

CCompoundCoordinatesConverter::CCompoundCoordinatesConverter(VObj::CSize size, const CMatrix& fromSource) {
    const auto toSource = Invert(fromSource);
    VObj::Verify(toSource.has_value());
    Add({size, fromSource, *toSource});
}

CCompoundCoordinatesConverter::CCompoundCoordinatesConverter(const CLineCurves& curves) {
    Add({curves.size, Identity, Identity, curves});
}

CPlace CCompoundCoordinatesConverter::Map(CPlace place) const {
    if (!hasCurves) {
        return MapBy(all, place);
    }
    for (const CLink& link : links) {
        place = link.curves ? Straighten(*link.curves, place) : MapBy(link.fromSource, place);
    }
    return place;
}

CPlace CCompoundCoordinatesConverter::MapBack(CPlace place) const {
    if (!hasCurves) {
        return MapBy(allBack, place);
    }
    for (auto link = links.rbegin(); link != links.rend(); ++link) {
        place = link->curves ? Bend(*link->curves, place) : MapBy(link->toSource, place);
    }
    return place;
}

VObj::CPoint CCompoundCoordinatesConverter::ToSource(VObj::CPoint point) const {
    return MapPoint(point, [this](CPlace place) { return MapBack(place); });
}

VObj::CPoint CCompoundCoordinatesConverter::FromSource(VObj::CPoint point) const {
    return MapPoint(point, [this](CPlace place) { return Map(place); });
}

VObj::CRect CCompoundCoordinatesConverter::ToSource(const VObj::CRect& rect) const {
    return MapRect(rect, hasCurves ? 8 : 1, [this](CPlace place) { return MapBack(place); });
}

VObj::CRect CCompoundCoordinatesConverter::FromSource(const VObj::CRect& rect) const {
    return MapRect(rect, hasCurves ? 8 : 1, [this](CPlace place) { return Map(place); });
}

bool CCompoundCoordinatesConverter::KeepsCoordinates() const {
    return !hasCurves && std::ranges::all_of(links, [](const CLink& link) { return link.fromSource == Identity; });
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
    hasCurves = hasCurves || link.curves.has_value();
}

void CCompoundCoordinatesConverter::CLink::Serialize(VObj::CArchive& archive) {
    archive.Serialize(sourceSize);
    for (double& value : fromSource) {
        archive.Serialize(value);
    }
}

void CCompoundCoordinatesConverter::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(1);
    VObj::CArray<CLink> stored = links;
    archive.Serialize(stored);
    for (CLink& link : stored) {
        if (version >= 1) {
            archive.Serialize(link.curves);
        }
    }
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

VObj::CPtr<ICoordinatesConverter> CCoordinatesConvertersCreator::CreateStraightening(const CLineCurves& curves) {
    return VObj::Make<CCompoundCoordinatesConverter>(curves);
}

}  // namespace Image
