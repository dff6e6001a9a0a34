#include <VObj/Modules/ModuleMain.h>

#include <ranges>

namespace VObj {

namespace {

template <class Action>
void ForEachClassBackwards(std::span<const CClassTable> tables, Action&& action) noexcept {
    for (const CClassTable& table : tables | std::views::reverse) {
        for (const CClassEntry& entry : table | std::views::reverse) {
            action(entry);
        }
    }
}

void RegisterAll(const CModuleDescription& module) {
    Verify(GetVeskObjectsVersion() == module.requiredVersion);
    for (const CClassTable& table : module.classTables) {
        for (const CClassEntry& entry : table) {
            RegisterCreateObjectFunction(entry.create, *entry.type, entry.name, entry.storedData);
        }
    }
    AddNotUnloadingResourceModule(module.handle);
    RegisterModule(module.handle, module.initialise, module.release);
}

}  // namespace

void StartModule(const CModuleDescription& module) noexcept {
    BeginStaticPart();
    try {
        RegisterAll(module);
    } catch (const std::exception& exception) {
        SetStaticPartError(exception);
    }
    EndStaticPart();
}

void StopModule(const CModuleDescription& module) noexcept {
    BeginStaticPart();
    UnregisterModule(module.handle);
    RemoveResourceModule(module.handle);
    ForEachClassBackwards(module.classTables, [](const CClassEntry& entry) {
        if (entry.releaseInstance != nullptr) {
            entry.releaseInstance();
        }
    });
    ForEachClassBackwards(module.classTables,
                          [](const CClassEntry& entry) { UnregisterCreateObjectFunction(*entry.type); });
    EndStaticPart();
}

void ReleaseModuleSingletons(std::span<const CClassTable> classTables) noexcept {
    ForEachClassBackwards(classTables, [](const CClassEntry& entry) {
        if (entry.releasedWithModule) {
            entry.releaseInstance();
        }
    });
}

}  // namespace VObj
