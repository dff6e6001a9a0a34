#include <VObj/Modules/ClassRegistry.h>

#include <VObj/Modules/Module.h>

#include <map>
#include <shared_mutex>
#include <typeindex>

namespace VObj {

namespace {

struct CRegisteredClass {
    CreateFunction create;
    EStoredData storedData;
};

struct CRegistry {
    std::shared_mutex mutex;
    std::map<CUnicodeString, CRegisteredClass, std::less<>> classes;
    std::map<std::type_index, CUnicodeString> names;
    std::map<CUnicodeString, CUnicodeString, std::less<>> delayLoadedModules;
};

/// Never destroyed: modules withdraw their classes while the process ends.
CRegistry& Registry() {
    static auto* const registry = new CRegistry;
    return *registry;
}

/// What a name stands for; nothing for an unknown one.
std::optional<CRegisteredClass> Find(CUnicodeStringView name) {
    CRegistry& registry = Registry();
    const std::shared_lock lock(registry.mutex);
    const auto found = registry.classes.find(name);
    return found != registry.classes.end() ? std::optional(found->second) : std::nullopt;
}

/// The class after the module that provides it, if one is known, was loaded.
std::optional<CRegisteredClass> FindOrLoad(CUnicodeStringView name) {
    if (const auto found = Find(name)) {
        return found;
    }
    CUnicodeString modulePath;
    {
        CRegistry& registry = Registry();
        const std::shared_lock lock(registry.mutex);
        const auto module = registry.delayLoadedModules.find(name);
        if (module == registry.delayLoadedModules.end()) {
            return std::nullopt;
        }
        modulePath = module->second;
    }
    LoadModule(modulePath);
    return Find(name);
}

}  // namespace

void RegisterCreateObjectFunction(CreateFunction create, const std::type_info& type, CUnicodeStringView name,
                                  EStoredData storedData) {
    Verify(create != nullptr && !name.empty());
    CRegistry& registry = Registry();
    const std::unique_lock lock(registry.mutex);
    Verify(!registry.classes.contains(name) && !registry.names.contains(type));
    registry.names.emplace(type, name);
    registry.classes.emplace(name, CRegisteredClass{create, storedData});
}

void UnregisterCreateObjectFunction(const std::type_info& type) noexcept {
    CRegistry& registry = Registry();
    const std::unique_lock lock(registry.mutex);
    if (const auto found = registry.names.find(type); found != registry.names.end()) {
        registry.classes.erase(found->second);
        registry.names.erase(found);
    }
}

bool IsRegisteredClassName(CUnicodeStringView name) {
    return Find(name).has_value();
}

bool IsStorableClassName(CUnicodeStringView name) {
    const auto found = FindOrLoad(name);
    return found && found->storedData == EStoredData::Allowed;
}

bool HasRegisteredClassName(const std::type_info& type) {
    CRegistry& registry = Registry();
    const std::shared_lock lock(registry.mutex);
    return registry.names.contains(type);
}

CUnicodeString GetObjectClassName(const IObject& object) {
    CRegistry& registry = Registry();
    const std::shared_lock lock(registry.mutex);
    const auto found = registry.names.find(typeid(object));
    return found != registry.names.end() ? found->second : CUnicodeString();
}

CreateFunction GetRegisteredCreateFunction(CUnicodeStringView name) {
    const auto found = Find(name);
    return found ? found->create : nullptr;
}

CArray<CUnicodeString> GetRegisteredClassesNames() {
    CRegistry& registry = Registry();
    const std::shared_lock lock(registry.mutex);
    CArray<CUnicodeString> names;
    for (const auto& [name, registeredClass] : registry.classes) {
        names.push_back(name);
    }
    return names;
}

void RegisterDelayLoadedObjectModule(CUnicodeStringView name, CUnicodeStringView modulePath) {
    CRegistry& registry = Registry();
    const std::unique_lock lock(registry.mutex);
    registry.delayLoadedModules.insert_or_assign(CUnicodeString(name), CUnicodeString(modulePath));
}

CPtr<IObject> DoCreateObject(CUnicodeStringView name, std::source_location where) {
    const auto found = FindOrLoad(name);
    Verify(found.has_value(), where);
    return found->create();
}

}  // namespace VObj
