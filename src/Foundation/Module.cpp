#include "Foundation/Module.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/Resources.h>

namespace {

void InitModuleResources() {
    const VObj::CUnicodeString folder = VObj::FileSystem::GetResourcesDir();
    VObj::AddResourcePrefix(folder, u"TechResources");
    VObj::AddResourcePrefix(folder, u"MorphoRes");
}

}  // namespace

VOBJ_MODULE(.initialise = InitModuleResources);

namespace Kavari {

VObj::ModuleHandle GetOwnModuleHandle() noexcept {
    return &thisModule;
}

VObj::CUnicodeString GetOwnModuleFileName() {
    return VObj::FileSystem::GetModuleFileName(GetOwnModuleHandle());
}

VObj::CUnicodeString GetModuleSharedFilesFolder(VObj::CUnicodeStringView name, VObj::CUnicodeStringView defaultFolder) {
    return VObj::GetSharedFilesFolder(VObj::FileSystem::GetDrivePath(GetOwnModuleFileName()), name, defaultFolder);
}

}  // namespace Kavari
