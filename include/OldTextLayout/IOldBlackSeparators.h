#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace OldTextLayout {

/// A line on a page, as the older desktop product kept it.
class IOldBlackSeparator : public virtual VObj::IObject {
public:
    /// 0 vertical, 1 horizontal.
    virtual int32_t GetDirection() const = 0;
    /// 0 or 1.
    virtual int32_t GetKind() const = 0;
    virtual VObj::CRect GetRect() const = 0;
    virtual int32_t GetThickness() const = 0;
};

/// "BlackSeparators": a list of them that reads itself. Only hosts that have that product's class can provide it.
class IOldBlackSeparators : public virtual VObj::IObject {
public:
    virtual int32_t GetCount() const = 0;
    virtual VObj::CPtr<IOldBlackSeparator> GetAt(int32_t index) const = 0;
};

}  // namespace OldTextLayout
