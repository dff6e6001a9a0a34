#pragma once

#include <VObj/Modules/ClassRegistry.h>

#include <span>

/// A module's class tables. Each source folder has one, in its Registry.cpp:
///
///     static constinit const VObj::CClassEntry classes[] = {
///         VObj::Creatable<CLayout>(u"Kavari.Layout"),
///         VObj::Singleton<CLayoutSupport>(u"Kavari.LayoutSupport"),
///     };
///     VOBJ_MODULE_CLASSES(classes);
///
/// The module's start-up registers the tables in the order of the folders' names, each from its
/// first row to its last, and withdraws them backwards.
namespace VObj {

struct CClassEntry {
    const char16_t* name;
    const std::type_info* type;
    CreateFunction create;
    EStoredData storedData;
    /// Singletons only.
    void (*releaseInstance)() noexcept;
    /// Whether the instance goes already when the framework releases the module, before it unloads.
    bool releasedWithModule;
};

template <class C>
constexpr CClassEntry Creatable(const char16_t* name, EStoredData storedData = EStoredData::Allowed) {
    return {name, &typeid(C), [] { return CPtr<IObject>(Make<C>()); }, storedData, nullptr, false};
}

enum class EInstanceLife { UntilUnload, UntilModuleRelease };

template <class C>
constexpr CClassEntry Singleton(const char16_t* name, EInstanceLife life = EInstanceLife::UntilUnload) {
    return {name,
            &typeid(C),
            &TSingleton<C>::Get,
            EStoredData::Refused,
            &TSingleton<C>::ReleaseInstance,
            life == EInstanceLife::UntilModuleRelease};
}

using CClassTable = std::span<const CClassEntry>;

}  // namespace VObj

/// The linker gathers the tables of all source files in one section, in link order.
#define VOBJ_MODULE_CLASSES(table)                                               \
    [[gnu::section("vobj_module_classes"), gnu::used,                            \
      gnu::retain]] static constinit const VObj::CClassTable vobjModuleClasses { \
        table                                                                    \
    }
