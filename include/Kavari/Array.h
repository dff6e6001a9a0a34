#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

/// An ordered collection of objects, which belong to it.
template <class T>
class IArray : public virtual VObj::IObject {
public:
    virtual int32_t GetCount() const = 0;
    /// An index outside the collection is an internal error.
    virtual T* GetAt(int32_t index) const = 0;
};

}  // namespace Kavari
