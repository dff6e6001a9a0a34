#pragma once

#include <VObj/Modules/ModuleClasses.h>

/// A module's start-up and shut-down. One source file of each module says
///
///     VOBJ_MODULE(.initialise = InitModuleResources);
///
/// with a function that runs once the module's classes are registered, or with nothing. A module
/// keeps no static objects with destructors: what they guard may be needed after they are gone.
///
/// The start-up runs inside the system's loader, where no exception may escape. What fails there is
/// kept for `LoadModule`, which raises it, or is a warning when nobody called that: the module was
/// linked to the program.
namespace VObj {

constexpr int32_t RequiredVeskObjectsVersion = 12014;
/// The framework's own version. Modules that require another one are refused.
VOBJ_API int32_t GetVeskObjectsVersion() noexcept;

struct CModule {
    const CClassTable* firstTable;
    const CClassTable* endTable;
    int32_t requiredVersion = RequiredVeskObjectsVersion;
    void (*initialise)() = nullptr;
};
/// Identifies a module while it is loaded; an address inside its file.
using ModuleHandle = const CModule*;

VOBJ_API void StartModule(const CModule& module) noexcept;
VOBJ_API void StopModule(const CModule& module) noexcept;

}  // namespace VObj

extern "C" {
/// Marks a module's file; its only exported symbol. Nothing reads it. It has a section of its own to
/// keep the address sanitizer away, which allows one such variable in a process.
[[gnu::section("vobj_module_mark")]] extern VOBJ_API const int32_t __VeskObjUsed;
// Set by the linker around the tables of VOBJ_MODULE_CLASSES; null in a module without any.
[[gnu::weak, gnu::visibility("hidden")]] extern const VObj::CClassTable __start_vobj_module_classes[];
[[gnu::weak, gnu::visibility("hidden")]] extern const VObj::CClassTable __stop_vobj_module_classes[];
}

#define VOBJ_MODULE(...)                                                                                               \
    extern "C" const int32_t __VeskObjUsed = 0;                                                                        \
    static constinit const VObj::CModule thisModule{                                                                   \
        .firstTable = __start_vobj_module_classes, .endTable = __stop_vobj_module_classes __VA_OPT__(, ) __VA_ARGS__}; \
    [[gnu::constructor]] static void OnLoad() {                                                                        \
        VObj::StartModule(thisModule);                                                                                 \
    }                                                                                                                  \
    [[gnu::destructor]] static void OnUnload() {                                                                       \
        VObj::StopModule(thisModule);                                                                                  \
    }                                                                                                                  \
    static_assert(true)
