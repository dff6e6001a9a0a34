#include "Foundation/Module.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/Resources.h>

VOBJ_MODULE(.initialise = Kavari::AddModuleResources);

namespace Kavari {

VObj::ModuleHandle GetOwnModuleHandle() noexcept {
    return &thisModule;
}

VObj::CUnicodeString GetOwnModuleFileName() {
    return VObj::FileSystem::GetModuleFileName(GetOwnModuleHandle());
}

void AddModuleResources() {
    const VObj::CUnicodeString folder = VObj::FileSystem::GetResourcesDir();
    VObj::AddResourcePrefix(folder, u"TechResources");
    VObj::AddResourcePrefix(folder, u"MorphoRes");
}

VObj::CUnicodeString GetModuleSharedFilesFolder(VObj::CUnicodeStringView name, VObj::CUnicodeStringView defaultFolder) {
    return VObj::GetSharedFilesFolder(VObj::FileSystem::GetDrivePath(GetOwnModuleFileName()), name, defaultFolder);
}

}  // namespace Kavari
