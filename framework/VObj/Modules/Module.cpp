#include <VObj/Modules/Module.h>

#include <VObj/Errors/Exceptions.h>

#include <dlfcn.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>
#include <ranges>

namespace VObj {

constinit const TError<2> ERR_MODULE_NOT_LOADED{u"ERR_MODULE_NOT_LOADED", u"The module \"%0\" cannot be loaded: %1"};

namespace {

struct CLoadedModule {
    ModuleHandle handle;
    ModuleCallback release;
};

struct CModules {
    /// Held while modules load and unload; a module may load others from its start-up.
    std::recursive_mutex mutex;
    std::vector<CLoadedModule> modules;
    std::map<CUnicodeString, std::vector<void*>, std::less<>> libraries;
    std::vector<CUnicodeString> resourcePrefixes;
    std::vector<ModuleHandle> resourceModules;
    std::optional<CUnicodeString> startupError;
};

/// Never destroyed: modules unload while the process ends.
CModules& Modules() {
    static auto* const modules = new CModules;
    return *modules;
}

[[noreturn]] void RaiseNotLoaded(CUnicodeStringView path) {
    const char* const reason = dlerror();
    GenerateCheck(ERR_MODULE_NOT_LOADED, path, FromUtf8(reason != nullptr ? reason : ""));
}

}  // namespace

int32_t GetVeskObjectsVersion() noexcept {
    return 12014;
}

void LoadModule(CUnicodeStringView path) {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    all.startupError.reset();
    void* const library = dlopen(ToUtf8(path).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (library == nullptr) {
        RaiseNotLoaded(path);
    }
    if (const auto error = std::exchange(all.startupError, std::nullopt)) {
        dlclose(library);
        GenerateCheck(ERR_MODULE_NOT_LOADED, path, *error);
    }
    all.libraries[CUnicodeString(path)].push_back(library);
    // Registered after the module's own exit handlers, so that it runs before them.
    std::atexit([] { ReleaseModules(); });
}

void UnloadModule(CUnicodeStringView path) {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    const auto found = all.libraries.find(path);
    Verify(found != all.libraries.end());
    void* const library = found->second.back();
    found->second.pop_back();
    if (found->second.empty()) {
        all.libraries.erase(found);
    }
    dlclose(library);
}

void BeginStaticPart() noexcept {
    Modules().mutex.lock();
}

void EndStaticPart() noexcept {
    Modules().mutex.unlock();
}

void SetStaticPartError(const std::exception& exception) noexcept {
    CModules& all = Modules();
    if (!all.startupError) {
        all.startupError = FromUtf8(exception.what());
    }
}

bool HasStaticPartError() noexcept {
    return Modules().startupError.has_value();
}

void RegisterModule(ModuleHandle module, ModuleCallback initialise, ModuleCallback release) {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    Verify(std::ranges::find(all.modules, module, &CLoadedModule::handle) == all.modules.end());
    initialise();
    all.modules.push_back({module, release});
}

void UnregisterModule(ModuleHandle module) noexcept {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    const auto found = std::ranges::find(all.modules, module, &CLoadedModule::handle);
    if (found != all.modules.end()) {
        found->release();
        all.modules.erase(found);
    }
}

void ReleaseModules() noexcept {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    for (const CLoadedModule& module : all.modules | std::views::reverse) {
        module.release();
    }
}

void AddResourcePrefix(CUnicodeStringView folder, CUnicodeStringView name) {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    CUnicodeString prefix = CUnicodeString(folder) + u"/" + CUnicodeString(name);
    if (std::ranges::find(all.resourcePrefixes, prefix) == all.resourcePrefixes.end()) {
        all.resourcePrefixes.push_back(std::move(prefix));
    }
}

CArray<CUnicodeString> GetResourcePrefixes() {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    return all.resourcePrefixes;
}

void AddNotUnloadingResourceModule(ModuleHandle module) {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    all.resourceModules.push_back(module);
}

void RemoveResourceModule(ModuleHandle module) noexcept {
    CModules& all = Modules();
    const std::lock_guard lock(all.mutex);
    std::erase(all.resourceModules, module);
}

}  // namespace VObj
