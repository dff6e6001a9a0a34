#include <VObj/Modules/ClassRegistry.h>

#include <VObj/Modules/Module.h>

#include <map>
#include <mutex>
#include <shared_mutex>
#include <typeindex>

namespace VObj {

namespace {

struct CRegistry {
    std::shared_mutex mutex;
    std::map<CUnicodeStringView, const CClassEntry*> byName;
    std::map<std::type_index, const CClassEntry*> byType;
    /// Names and the files of the modules that provide them.
    std::map<CUnicodeString, CUnicodeString, std::less<>> delayLoaded;
};

/// Never destroyed: modules withdraw their classes while the process ends.
CRegistry& Registry() {
    static auto* const registry = new CRegistry;
    return *registry;
}

/// Null for an unknown key.
template <class Key>
const CClassEntry* Find(const std::map<Key, const CClassEntry*>& classes, const Key& key) {
    const std::shared_lock lock(Registry().mutex);
    const auto found = classes.find(key);
    return found != classes.end() ? found->second : nullptr;
}

CUnicodeString FindProvider(CUnicodeStringView name) {
    const std::shared_lock lock(Registry().mutex);
    const auto found = Registry().delayLoaded.find(name);
    return found != Registry().delayLoaded.end() ? found->second : CUnicodeString();
}

/// Loads the module that provides the name if need be.
const CClassEntry* FindOrLoad(CUnicodeStringView name) {
    const CClassEntry* const loaded = Find(Registry().byName, name);
    if (loaded != nullptr) {
        return loaded;
    }
    const CUnicodeString modulePath = FindProvider(name);
    if (modulePath.empty()) {
        return nullptr;
    }
    LoadModule(modulePath);
    return Find(Registry().byName, name);
}

}  // namespace

void RegisterCreateObjectFunction(const CClassEntry& entry) {
    CRegistry& registry = Registry();
    const std::unique_lock lock(registry.mutex);
    Verify(!registry.byName.contains(entry.name) && !registry.byType.contains(*entry.type));
    registry.byName.emplace(entry.name, &entry);
    registry.byType.emplace(*entry.type, &entry);
}

void UnregisterCreateObjectFunction(const CClassEntry& entry) noexcept {
    CRegistry& registry = Registry();
    const std::unique_lock lock(registry.mutex);
    const auto isEntry = [&entry](const auto& registered) { return registered.second == &entry; };
    std::erase_if(registry.byName, isEntry);
    std::erase_if(registry.byType, isEntry);
}

void RegisterDelayLoadedObjectModule(CUnicodeStringView name, CUnicodeStringView modulePath) {
    const std::unique_lock lock(Registry().mutex);
    Registry().delayLoaded.insert_or_assign(CUnicodeString(name), CUnicodeString(modulePath));
}

bool IsRegisteredClassName(CUnicodeStringView name) {
    return Find(Registry().byName, name) != nullptr || !FindProvider(name).empty();
}

bool IsStorableClassName(CUnicodeStringView name) {
    const CClassEntry* entry = nullptr;
    WarnAndContinue([&] { entry = FindOrLoad(name); });
    return entry != nullptr && entry->storedData == EStoredData::Allowed;
}

bool HasRegisteredClassName(const std::type_info& type) {
    return Find(Registry().byType, std::type_index(type)) != nullptr;
}

CUnicodeString GetObjectClassName(const IObject& object) {
    const CClassEntry* const entry = Find(Registry().byType, std::type_index(typeid(object)));
    return entry != nullptr ? entry->name : CUnicodeString();
}

CreateFunction GetRegisteredCreateFunction(CUnicodeStringView name) {
    const CClassEntry* const entry = FindOrLoad(name);
    return entry != nullptr ? entry->create : nullptr;
}

CArray<CUnicodeString> GetRegisteredClassesNames() {
    const std::shared_lock lock(Registry().mutex);
    CArray<CUnicodeString> names;
    for (const auto& [name, entry] : Registry().byName) {
        names.emplace_back(name);
    }
    return names;
}

CPtr<IObject> DoCreateObject(CUnicodeStringView name, std::source_location where) {
    const CreateFunction create = GetRegisteredCreateFunction(name);
    if (create == nullptr) {
        GenerateInternalError(where, u"There is no class \"" + CUnicodeString(name) + u"\".");  // most often misspelt
    }
    return create();
}

}  // namespace VObj
