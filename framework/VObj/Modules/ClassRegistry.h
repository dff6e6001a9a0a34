#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Errors/Exceptions.h>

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

/// How long a singleton's instance stays unless it is asked for again.
enum class EInstanceLife { UntilModuleRelease, UntilUnload };

/// One class, as `Creatable` and `Singleton` describe it.
struct CClassEntry {
    const char16_t* name;
    const std::type_info* type;
    CreateFunction create;
    EStoredData storedData;
    /// Null unless the class is a singleton.
    void (*releaseInstance)() noexcept;
    EInstanceLife instanceLife;
};

/// The entry must stay until it is withdrawn. A name or a type that is registered already is an
/// internal error.
VOBJ_API void RegisterCreateObjectFunction(const CClassEntry& entry);
/// Does nothing for an entry that is not registered.
VOBJ_API void UnregisterCreateObjectFunction(const CClassEntry& entry) noexcept;
/// Says which module file provides a name; the module is loaded when the name is first needed.
VOBJ_API void RegisterDelayLoadedObjectModule(CUnicodeStringView name, CUnicodeStringView modulePath);

/// Whether the name can be created; loads nothing.
VOBJ_API bool IsRegisteredClassName(CUnicodeStringView name);
/// Whether stored data may name the class. A refused name is treated like an unknown one, and so is,
/// after a warning, one whose module cannot be loaded.
VOBJ_API bool IsStorableClassName(CUnicodeStringView name);
VOBJ_API bool HasRegisteredClassName(const std::type_info& type);
/// The registered name of the object's class; empty when it has none.
VOBJ_API CUnicodeString GetObjectClassName(const IObject& object);
/// Null for an unknown name.
VOBJ_API CreateFunction GetRegisteredCreateFunction(CUnicodeStringView name);
/// The names of all loaded classes, in order.
VOBJ_API CArray<CUnicodeString> GetRegisteredClassesNames();

/// Creates an object by its class's name. A name that nobody provides is an internal error, with
/// the caller's place.
VOBJ_API CPtr<IObject> DoCreateObject(CUnicodeStringView name,
                                      std::source_location where = std::source_location::current());

/// Creates an object and sees it through an interface that it must have.
template <class Interface>
CPtr<Interface> CreateObject(CUnicodeStringView name, std::source_location where = std::source_location::current()) {
    CPtr<Interface> result = As<Interface>(DoCreateObject(name, where));
    Verify(static_cast<bool>(result), u"The class has no such interface.", where);
    return result;
}

}  // namespace VObj
