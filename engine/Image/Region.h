#pragma once

#include <Image/IRegion.h>

#include <VObj/Archive/Archive.h>

namespace Image {

class CRegion final : public IRegion {
public:
    const VObj::CArray<VObj::CRect>& GetRects() const override { return rects; }
    VObj::CRect GetBoundingRect() const override;
    bool IncludesRect(const VObj::CRect& rect) const override;
    bool Includes(const IRegion& other) const override;

    VObj::CPtr<IRegion> Copy() const override { return VObj::Make<CRegion>(*this); }
    void SetRects(const VObj::CArray<VObj::CRect>& newRects) override;
    /// A region that would leave the range of coordinates is an internal error.
    void Translate(const VObj::CPoint& offset) override;
    void Unite(const IRegion& other) override;
    void Intersect(const IRegion& other) override;
    void Subtract(const IRegion& other) override;

    /// Version 0, the rectangles.
    void Serialize(VObj::CArchive& archive) override;

private:
    /// In bands from top to bottom, none of which could be joined with the next. The rectangles of a band have the same
    /// top and bottom, go from left to right and don't touch.
    VObj::CArray<VObj::CRect> rects;
};

}  // namespace Image
