/*
 * Reads objects stored inside old records and translates their class names to those of today. The
 * name is either read from the archive or given by the caller; then the object is created and
 * loads itself. A class that is not available raises an error naming it, since its data cannot be
 * interpreted.
 */
#include "Layout/OldVersions/OldObjects.h"

#include "Foundation/Messages.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari::OldVersions {

namespace {

// Names without an entry pass unchanged, the empty one included unless it is listed.
VObj::CUnicodeString GetNameOfToday(VObj::CUnicodeString storedName, CClassRenamings renamings) {
    const auto found = std::ranges::find(renamings, storedName, &CClassRenaming::storedName);
    return found != renamings.end() ? VObj::CUnicodeString(found->name) : std::move(storedName);
}

VObj::CUnicodeString GetUnreadableText(const VObj::CArchive& archive, VObj::CUnicodeStringView what) {
    return u"\"" + archive.Name() + u"\" was saved by an older program and contains \"" + VObj::CUnicodeString(what) +
           u"\", which only that program can read.";
}

}  // namespace

void RaiseUnreadable(const VObj::CArchive& archive, VObj::CUnicodeStringView className) {
    VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, GetUnreadableText(archive, className));
}

VObj::CPtr<VObj::IObject> ReadObject(VObj::CArchive& archive, VObj::ObjectTest isWanted, CClassRenamings renamings) {
    const VObj::CUnicodeString className = GetNameOfToday(VObj::FromUtf8(archive.Load<VObj::CString>()), renamings);
    if (className.empty()) {
        return nullptr;
    }
    if (!VObj::IsStorableClassName(className)) {
        RaiseUnreadable(archive, className);
    }
    const VObj::CNestingScope nesting(archive);
    const auto object = VObj::CreateStoredObject(className, archive.Name());
    // Tested before loading, so an object of the wrong kind reads nothing from the archive.
    archive.Check(isWanted(*object));
    archive.Serialize(*object);
    return object;
}

// The archive has no class name here, so nothing is renamed: the caller gives the name of today.
VObj::CPtr<VObj::IObject> ReadObjectOf(VObj::CArchive& archive, VObj::CUnicodeStringView className) {
    if (!VObj::IsRegisteredClassName(className)) {
        RaiseUnreadable(archive, className);
    }
    const auto object = VObj::DoCreateObject(className);
    archive.Serialize(*object);
    return object;
}

VObj::CUnicodeString CSwitchObjectPropertySet::ReadValueClassName(VObj::CArchive& archive, int32_t version) {
    return GetNameOfToday(CPropertySetImpl::ReadValueClassName(archive, version), renamings);
}

void WarnOfProperties(const IPropertySet& properties, const VObj::CArchive& archive) {
    for (const VObj::CUnicodeString& name : properties.GetPropertyNames()) {
        // RaiseUnreadable does not return; WarnAndContinue turns its error into a warning, and the
        // loop goes on to the next name.
        VObj::WarnAndContinue([&] { RaiseUnreadable(archive, name); });
    }
}

}  // namespace Kavari::OldVersions
