#pragma once

#include <VObj/Modules/ClassRegistry.h>

#include <mutex>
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

/// The process-wide object of a class, made on first need under a lock of its own. A constructor
/// that throws leaves nothing; the next call tries again. The lock outlives every instance.
template <class C>
class TSingleton {
public:
    static CPtr<C> GetInstance() {
        const std::lock_guard lock(guard);
        if (instance == nullptr) {
            instance = Make<C>().Detach();
        }
        return CPtr<C>(instance);
    }
    /// The same for the class tables.
    static CPtr<IObject> Get() { return GetInstance(); }
    /// Drops the process-wide reference; the next `Get` makes a new object.
    static void ReleaseInstance() noexcept {
        CPtr<C> last;
        const std::lock_guard lock(guard);
        last = CPtr<C>::Adopt(std::exchange(instance, nullptr));
    }

private:
    static inline constinit std::recursive_mutex guard;
    static inline constinit C* instance = nullptr;
};

/// Whether the class keeps `IObject::Serialize`.
template <class C>
concept HasNoStoredForm = requires {
    requires std::is_same_v<decltype(&C::Serialize), void (IObject::*)(CArchive&)>;
};

/// Stored data may never name a class without a stored form.
template <class C>
constexpr CClassEntry Creatable(const char16_t* name, EStoredData storedData = EStoredData::Allowed) {
    return {name,
            &typeid(C),
            [] { return CPtr<IObject>(Make<C>()); },
            HasNoStoredForm<C> ? EStoredData::Refused : storedData,
            nullptr,
            EInstanceLife::UntilUnload};
}
/// The same for a class that knows its name.
template <class C>
requires requires { C::ClassName; }
constexpr CClassEntry Creatable(EStoredData storedData = EStoredData::Allowed) {
    return Creatable<C>(C::ClassName, storedData);
}

/// Stored data may not name a singleton: loading it would change what the whole process uses.
template <class C>
constexpr CClassEntry Singleton(const char16_t* name, EInstanceLife life = EInstanceLife::UntilUnload) {
    return {name, &typeid(C), &TSingleton<C>::Get, EStoredData::Refused, &TSingleton<C>::ReleaseInstance, life};
}

using CClassTable = std::span<const CClassEntry>;

}  // namespace VObj

/// The linker gathers the tables of all source files in one section, in link order.
#define VOBJ_MODULE_CLASSES(table)                                               \
    [[gnu::section("vobj_module_classes"), gnu::used,                            \
      gnu::retain]] static constinit const VObj::CClassTable vobjModuleClasses { \
        table                                                                    \
    }
