#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

#include <algorithm>

namespace Image {

/// "Image.Region": an exact area of an image, of any shape. It is held as rectangles in one canonical form, so equal
/// areas have equal rectangles and store equal bytes.
class IRegion : public virtual VObj::IObject {
public:
    /// Disjoint, from top to bottom and from left to right; none for an empty region.
    virtual const VObj::CArray<VObj::CRect>& GetRects() const = 0;
    /// All zeros for an empty region.
    virtual VObj::CRect GetBoundingRect() const = 0;
    bool IsEmpty() const { return GetRects().empty(); }
    bool IsRectangle() const { return GetRects().size() == 1; }
    bool IsEqual(const IRegion& other) const { return GetRects() == other.GetRects(); }
    virtual bool IncludesRect(const VObj::CRect& rect) const = 0;
    /// How many of the rectangle's pixels it has.
    int64_t GetCommonArea(const VObj::CRect& rect) const {
        int64_t area = 0;
        for (const VObj::CRect& part : GetRects()) {
            const int64_t width = int64_t{std::min(rect.right, part.right)} - std::max(rect.left, part.left);
            const int64_t height = int64_t{std::min(rect.bottom, part.bottom)} - std::max(rect.top, part.top);
            area += width > 0 && height > 0 ? width * height : 0;
        }
        return area;
    }
    /// An empty region lies in every other.
    virtual bool Includes(const IRegion& other) const = 0;

    virtual VObj::CPtr<IRegion> Copy() const = 0;
    /// The rectangles may overlap and be empty.
    virtual void SetRects(const VObj::CArray<VObj::CRect>& rects) = 0;
    void SetRect(const VObj::CRect& rect) { SetRects({rect}); }
    virtual void Translate(const VObj::CPoint& offset) = 0;
    virtual void Unite(const IRegion& other) = 0;
    virtual void Intersect(const IRegion& other) = 0;
    virtual void Subtract(const IRegion& other) = 0;
};

}  // namespace Image
