#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Errors/Exceptions.h>

#include <mutex>
#include <typeinfo>

/// Classes by name. A module registers its classes when it is loaded (see ModuleClasses.h) and
/// withdraws them when it goes. The functions may be called from any thread.
namespace VObj {

using CreateFunction = CPtr<IObject> (*)();

enum class EStoredData {
    /// Stored data may name the class to have an object of it created and loaded.
    Allowed,
    /// The class is for callers only: creating or loading it changes more than the object itself.
    Refused,
};

/// A name or a type that is registered already is an internal error.
VOBJ_API void RegisterCreateObjectFunction(CreateFunction create, const std::type_info& type, CUnicodeStringView name,
                                           EStoredData storedData);
/// Does nothing for a type that is not registered.
VOBJ_API void UnregisterCreateObjectFunction(const std::type_info& type) noexcept;

VOBJ_API bool IsRegisteredClassName(CUnicodeStringView name);
/// Whether stored data may name the class. A refused name is treated like an unknown one.
VOBJ_API bool IsStorableClassName(CUnicodeStringView name);
VOBJ_API bool HasRegisteredClassName(const std::type_info& type);
/// The registered name of the object's class; empty when it has none.
VOBJ_API CUnicodeString GetObjectClassName(const IObject& object);
/// Null for an unknown name.
VOBJ_API CreateFunction GetRegisteredCreateFunction(CUnicodeStringView name);
VOBJ_API CArray<CUnicodeString> GetRegisteredClassesNames();

/// Says which module file provides a name; the module is loaded when the name is first created.
VOBJ_API void RegisterDelayLoadedObjectModule(CUnicodeStringView name, CUnicodeStringView modulePath);

/// Creates an object by its class's name. A name that nobody provides is an internal error, with
/// the caller's place.
VOBJ_API CPtr<IObject> DoCreateObject(CUnicodeStringView name,
                                      std::source_location where = std::source_location::current());

/// Creates an object and sees it through an interface that it must have.
template <class Interface>
CPtr<Interface> CreateObject(CUnicodeStringView name, std::source_location where = std::source_location::current()) {
    CPtr<Interface> result = As<Interface>(DoCreateObject(name, where));
    Verify(static_cast<bool>(result), where);
    return result;
}

/// The process-wide object of a class, made on first need under a lock of its own. A constructor
/// that throws leaves nothing; the next call tries again. The lock outlives every instance.
template <class C>
class TSingleton {
public:
    static CPtr<IObject> Get() {
        const std::lock_guard lock(guard);
        if (instance == nullptr) {
            instance = Make<C>().Detach();
        }
        return CPtr<C>(instance);
    }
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

}  // namespace VObj
