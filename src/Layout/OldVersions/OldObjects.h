#pragma once

#include "Foundation/Interfaces/PropertySetImpl.h"

/// Objects within the records of older programs. Some of their classes have other names today; others came with those
/// programs and are there only if a host has registered them.
namespace Kavari::OldVersions {

struct CClassRenaming {
    VObj::CUnicodeStringView storedName;
    VObj::CUnicodeStringView name;
};
using CClassRenamings = std::span<const CClassRenaming>;

/// Raises an error for users that names the class.
[[noreturn]] void RaiseUnreadable(const VObj::CArchive& archive, VObj::CUnicodeStringView className);

/// Reads an object that follows the name of its class; null for none. `isWanted` is asked before it is loaded.
VObj::CPtr<VObj::IObject> ReadObject(VObj::CArchive& archive, VObj::ObjectTest isWanted,
                                     CClassRenamings renamings = {});
template <class Interface>
VObj::CPtr<Interface> ReadObjectAs(VObj::CArchive& archive, CClassRenamings renamings = {}) {
    return VObj::As<Interface>(ReadObject(archive, VObj::IsKindOf<Interface>, renamings));
}
/// Reads an object whose class follows from its place.
VObj::CPtr<VObj::IObject> ReadObjectOf(VObj::CArchive& archive, VObj::CUnicodeStringView className);

inline void SkipObject(VObj::CArchive& archive) {
    ReadObject(archive, VObj::IsKindOf<VObj::IObject>);
}
inline void SkipBytes(VObj::CArchive& archive, int64_t count) {
    archive.Seek(count, VObj::CArchive::EOrigin::Current);
}

/// Loads values whose classes had other names. The names must outlive it.
class CSwitchObjectPropertySet final : public CPropertySetImpl {
public:
    explicit CSwitchObjectPropertySet(CClassRenamings classRenamings) : renamings(classRenamings) {}

protected:
    VObj::CUnicodeString ReadValueClassName(VObj::CArchive& archive, int32_t version) override;

private:
    const CClassRenamings renamings;
};

/// Drops properties that have no place today, with a warning for each.
void WarnOfProperties(const IPropertySet& properties, const VObj::CArchive& archive);

}  // namespace Kavari::OldVersions
