#pragma once

#include <Image/LineCurves.h>

#include <VObj/Base/Object.h>

namespace Image {

/// From the top left corner clockwise.
using CQuad = std::array<VObj::CPoint, 4>;

/// Maps between an image and the one that it was made from, its source. Storable; never changes, except for a chain
/// that somebody appends to.
class ICoordinatesConverter : public virtual VObj::IObject {
public:
    virtual VObj::CPoint ToSource(VObj::CPoint point) const = 0;
    virtual VObj::CPoint FromSource(VObj::CPoint point) const = 0;
    /// The smallest rectangle that holds what becomes of the given one. Edges stay edges: a whole image becomes a whole
    /// image.
    virtual VObj::CRect ToSource(const VObj::CRect& rect) const = 0;
    virtual VObj::CRect FromSource(const VObj::CRect& rect) const = 0;
    /// Whether every point stays where it is.
    virtual bool KeepsCoordinates() const = 0;
    /// The size of the first image of the chain; nothing for an empty chain.
    virtual VObj::COptional<VObj::CSize> GetSourceSize() const = 0;
};

/// "Image.CompoundCoordinatesConverter": a chain of changes, the first one nearest to the source.
class ICompoundCoordinatesConverter : public virtual ICoordinatesConverter {
public:
    /// Adds the change that came after those in the chain. What is appended to the given one later doesn't show here.
    virtual void Append(const ICoordinatesConverter& converter) = 0;
    /// Whether nothing was appended. A change that keeps all coordinates counts.
    virtual bool IsEmpty() const = 0;
};

/// "Image.CoordinatesConvertersCreator"
class ICoordinatesConvertersCreator : public virtual VObj::IObject {
public:
    /// Keeps all coordinates of an image of that size.
    virtual VObj::CPtr<ICoordinatesConverter> CreateIdentity(VObj::CSize sourceSize) = 0;
    /// The change that a 3x3 matrix makes of points of the source. It must be invertible.
    virtual VObj::CPtr<ICoordinatesConverter> CreateProjection(VObj::CSize sourceSize,
                                                               const std::array<double, 9>& fromSource) = 0;
    /// The change that makes bent lines of text straight.
    virtual VObj::CPtr<ICoordinatesConverter> CreateStraightening(const CLineCurves& curves) = 0;
};

}  // namespace Image
