#pragma once

#include <VObj/Modules/Module.h>
#include <VObj/Modules/ModuleClasses.h>

/// A module's start-up and shut-down. One source file of each module says
///
///     VOBJ_MODULE(InitModuleResources);
///
/// with the callback that runs once the module's classes are registered. A module keeps no static
/// objects with destructors: what they guard may be needed after they are gone.
namespace VObj {

constexpr int32_t RequiredVeskObjectsVersion = 12014;

struct CModuleDescription {
    ModuleHandle handle;
    std::span<const CClassTable> classTables;
    ModuleCallback initialise;
    ModuleCallback release;
    int32_t requiredVersion = RequiredVeskObjectsVersion;
};

/// Registers the module's classes and the module. What fails is recorded for `LoadModule`.
VOBJ_API void StartModule(const CModuleDescription& module) noexcept;
/// Releases the module's singletons and withdraws all that its start-up registered, backwards.
VOBJ_API void StopModule(const CModuleDescription& module) noexcept;
/// Drops the singletons that go when the framework releases the module, last registered first.
VOBJ_API void ReleaseModuleSingletons(std::span<const CClassTable> classTables) noexcept;

}  // namespace VObj

extern "C" {
/// The module's only exported symbol; nothing reads it.
extern VOBJ_API const int32_t __VeskObjUsed;
// Set by the linker around the tables of VOBJ_MODULE_CLASSES; null in a module without any.
[[gnu::weak, gnu::visibility("hidden")]] extern const VObj::CClassTable __start_vobj_module_classes[];
[[gnu::weak, gnu::visibility("hidden")]] extern const VObj::CClassTable __stop_vobj_module_classes[];
}

#define VOBJ_MODULE(initialise)                                              \
    extern "C" const int32_t __VeskObjUsed = 0;                              \
    static std::span<const VObj::CClassTable> ModuleClassTables() {          \
        return {__start_vobj_module_classes, __stop_vobj_module_classes};    \
    }                                                                        \
    static VObj::CModuleDescription ThisModule() {                           \
        return {&__VeskObjUsed, ModuleClassTables(), initialise,             \
                [] { VObj::ReleaseModuleSingletons(ModuleClassTables()); }}; \
    }                                                                        \
    [[gnu::constructor]] static void OnModuleLoaded() {                      \
        VObj::StartModule(ThisModule());                                     \
    }                                                                        \
    [[gnu::destructor]] static void OnModuleUnloading() {                    \
        VObj::StopModule(ThisModule());                                      \
    }                                                                        \
    static_assert(true)
