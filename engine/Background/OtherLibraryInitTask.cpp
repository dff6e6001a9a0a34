#include "Background/OtherLibraryInitTask.h"

#include "Background/Frames.h"
#include "Kw/TaskOptionsImpl.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>
#include <VObj/Modules/Resources.h>

namespace Kavari {

void COtherLibraryInitTask::SetDelayLoadProfile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView folder,
                                                bool preload) {
    profilePath = path;
    modulesFolder = folder;
    isPreloaded = preload;
}

void COtherLibraryInitTask::AddResourcePrefix(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView prefix) {
    prefixes.push_back({VObj::CUnicodeString(folder), VObj::CUnicodeString(prefix)});
}

void COtherLibraryInitTask::SetFirstTask(const IGenericTask& task) {
    firstTask = PackObject(&task);
}

void COtherLibraryInitTask::CResourcePrefix::Serialize(VObj::CArchive& archive) {
    archive.Serialize(folder, prefix);
}

void COtherLibraryInitTask::Serialize(VObj::CArchive& archive) {
    archive.Serialize(profilePath, modulesFolder, isPreloaded, libraryPath, prefixes, firstTask);
}

void COtherLibraryInitTask::Run(IGenericTaskCallback& callback) const {
    ApplyProfile();
    if (!libraryPath.empty()) {
        VObj::LoadModule(libraryPath);
    }
    for (const CResourcePrefix& resources : prefixes) {
        VObj::AddResourcePrefix(resources.folder, resources.prefix);
    }
    if (!firstTask.empty()) {
        UnpackObject<IGenericTask>(firstTask, u"the first task of a background process")->Run(nullptr, callback);
    }
}

void COtherLibraryInitTask::ApplyProfile() const {
    if (profilePath.empty() || !VObj::FileSystem::AccessFile(profilePath)) {
        return;
    }
    VObj::CFile file(profilePath, VObj::EOpen::Read);
    VObj::CString text(static_cast<std::size_t>(file.GetLength()), '\0');
    file.ReadExactly(text.data(), text.size());
    Kw::CTaskOptionsImpl modules;
    modules.SetText(VObj::FromUtf8(text));
    for (const VObj::CUnicodeString& className : modules.GetKeys()) {
        const VObj::CUnicodeString path = VObj::FileSystem::MergePath(modulesFolder, modules.GetValue(className));
        VObj::RegisterDelayLoadedObjectModule(className, path);
        if (isPreloaded) {
            VObj::GetRegisteredCreateFunction(className);
        }
    }
}

}  // namespace Kavari
