#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/ModuleMain.h>

/// The classes of the modules beside this one. They stand on large libraries, so each is opened when one of its classes
/// is first made, and stays. The build makes the list from the modules' registries.
static constexpr struct {
    const char16_t* name;
    const char16_t* module;
} LateClasses[] = {
#include "LateClasses.inc"
};

static void RegisterNeighbours() {
    const VObj::CUnicodeString folder =
        VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetModuleFileName(&LateClasses));
    for (const auto& [name, module] : LateClasses) {
        VObj::RegisterDelayLoadedObjectModule(name, folder + module);
    }
}

VOBJ_MODULE(.initialise = RegisterNeighbours);
