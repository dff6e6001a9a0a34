/// The file:
///
///     char[4]         "DLPF"
///     version         1
///     int32           value, since version 1
///     CArray          the modules:
///         version         0
///         CUnicodeString  name
///         int32           flags
///         CArray          object names, each a CUnicodeString
///         CArray          other names, each a CUnicodeString

#include "Foundation/DelayLoadProfile.h"

#include "Foundation/Module.h"

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/Module.h>

namespace VObj::DelayLoad {

void CModuleInfo::Serialize(CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(name, flags, objectNames, otherNames);
}

void CProfile::Serialize(CArchive& archive) {
    constexpr int32_t magic = 0x46504C44;
    int32_t stored = magic;
    archive.Serialize(stored);
    archive.Check(stored == magic);
    if (archive.SerializeVersion(1) >= 1) {
        archive.Serialize(value);
    } else {
        value = 0;
    }
    archive.Serialize(modules);
}

}  // namespace VObj::DelayLoad

namespace Kavari {

using namespace VObj;
using DelayLoad::CModuleInfo;

DelayLoad::CProfile LoadDelayLoadProfile(CUnicodeStringView path) {
    CFile file(path, EOpen::Read);
    CArchive archive(file, CArchive::EDirection::Loading);
    return archive.Load<DelayLoad::CProfile>();
}

void ApplyDelayLoadProfile(const DelayLoad::CProfile& profile, bool preloadAll, CUnicodeStringView subfolder) {
    const CUnicodeString folder = FileSystem::MergePath(FileSystem::GetDrivePath(GetOwnModuleFileName()), subfolder);
    CArray<CUnicodeString> preloaded;
    for (const CModuleInfo& module : profile.modules) {
        const CUnicodeString path = FileSystem::CanonicalizePath(FileSystem::MergePath(folder, module.name));
        const bool isMissing = (module.flags & CModuleInfo::Optional) != 0 && !FileSystem::AccessFile(path);
        if ((module.flags & CModuleInfo::Disabled) != 0 || isMissing) {
            continue;
        }
        for (const CUnicodeString& name : module.objectNames) {
            RegisterDelayLoadedObjectModule(name, path);
        }
        if (preloadAll || (module.flags & CModuleInfo::Preload) != 0) {
            preloaded.push_back(path);
        }
    }
    for (const CUnicodeString& path : preloaded) {
        WarnAndContinue([&path] { LoadModule(path); });
    }
}

}  // namespace Kavari
