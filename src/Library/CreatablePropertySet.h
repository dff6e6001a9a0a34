#pragma once

#include "Foundation/Interfaces/PropertySetImpl.h"

namespace Kavari {

/// A property set that stored data can name ("Kavari.CreatablePropertySet").
class CCreatablePropertySet final : public CPropertySetImpl {
public:
    CCreatablePropertySet() = default;
    /// A copy of the source's properties, without those that could not be stored.
    explicit CCreatablePropertySet(const IPropertySet& source) { CopyFrom(source); }
};

}  // namespace Kavari
