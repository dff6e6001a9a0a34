#include <VObj/Modules/Module.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Modules/ModuleMain.h>

#include <dlfcn.h>
#include <link.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <ranges>

namespace VObj {

constinit const TError<2> ERR_MODULE_NOT_LOADED{u"ERR_MODULE_NOT_LOADED", u"The module \"%0\" cannot be loaded: %1"};

namespace {

struct CLoadedFile {
    CUnicodeString path;
    void* library;
};

/// The lock is never held while a module runs: the system's loader has a lock of its own, which is
/// held then.
struct CModules {
    std::mutex mutex;
    std::vector<ModuleHandle> started;
    std::vector<CLoadedFile> files;
};

/// Never destroyed: modules stop while the process ends.
CModules& Modules() {
    static auto* const modules = new CModules;
    return *modules;
}

/// The reason why a start-up failed, for the `LoadModule` that this thread is in.
constinit thread_local std::optional<CUnicodeString>* startupError = nullptr;

bool HasStartupError() noexcept {
    return startupError != nullptr && startupError->has_value();
}

/// The modules that have started, the last one first.
std::vector<ModuleHandle> StartedModules() {
    const std::lock_guard lock(Modules().mutex);
    return {Modules().started.rbegin(), Modules().started.rend()};
}

/// Whether the library is a module that has started.
bool HasStarted(void* library) {
    const auto isInLibrary = [library](ModuleHandle module) {
        Dl_info unused;
        void* owner = nullptr;
        return dladdr1(module, &unused, &owner, RTLD_DL_LINKMAP) != 0 && owner == library;
    };
    return std::ranges::any_of(StartedModules(), isInLibrary);
}

template <class Action>
void ForEachClassBackwards(const CModule& module, Action&& action) noexcept {
    for (const CClassTable& table : std::span(module.firstTable, module.endTable) | std::views::reverse) {
        std::ranges::for_each(table | std::views::reverse, action);
    }
}

void ReleaseSingletons(const CModule& module, EInstanceLife life) noexcept {
    ForEachClassBackwards(module, [life](const CClassEntry& entry) {
        if (entry.releaseInstance != nullptr && entry.instanceLife == life) {
            entry.releaseInstance();
        }
    });
}

/// While the process ends, singletons go as long as the libraries they use still work. The names
/// stay, since others may have something to clear away that needs them.
void OnProcessExit() {
    for (const ModuleHandle module : StartedModules()) {
        ReleaseSingletons(*module, EInstanceLife::UntilModuleRelease);
        ReleaseSingletons(*module, EInstanceLife::UntilUnload);
    }
}

void Start(const CModule& module) {
    Verify(module.requiredVersion == GetVeskObjectsVersion());
    for (const CClassTable& table : std::span(module.firstTable, module.endTable)) {
        std::ranges::for_each(table, RegisterCreateObjectFunction);
    }
    {
        const std::lock_guard lock(Modules().mutex);
        Modules().started.push_back(&module);
    }
    if (module.initialise != nullptr) {
        module.initialise();
    }
    std::atexit(OnProcessExit);
}

}  // namespace

int32_t GetVeskObjectsVersion() noexcept {
    return 12014;
}

void StartModule(const CModule& module) noexcept {
    if (HasStartupError()) {
        return;  // a module that this one needs has failed
    }
    try {
        Start(module);
    } catch (const std::exception& exception) {
        StopModule(module);
        if (startupError != nullptr) {
            *startupError = FromUtf8(exception.what());
        } else {
            Warning(exception);
        }
    }
}

void StopModule(const CModule& module) noexcept {
    // First those whose end still needs the others.
    ReleaseSingletons(module, EInstanceLife::UntilModuleRelease);
    {
        const std::lock_guard lock(Modules().mutex);
        std::erase(Modules().started, &module);
    }
    ForEachClassBackwards(module, [](const CClassEntry& entry) {
        if (entry.releaseInstance != nullptr) {
            entry.releaseInstance();
        }
        UnregisterCreateObjectFunction(entry);
    });
}

void LoadModule(CUnicodeStringView path) {
    CUnicodeString file = FileSystem::MergePath(FileSystem::GetBinariesDir(), path);
    std::optional<CUnicodeString> error;
    auto* const outerError = std::exchange(startupError, &error);
    void* const library = dlopen(SystemCalls::NativePath(file).c_str(), RTLD_NOW | RTLD_LOCAL);
    startupError = outerError;
    if (library == nullptr) {
        GenerateCheck(ERR_MODULE_NOT_LOADED, file, FromUtf8(dlerror()));
    }
    if (!HasStarted(library)) {
        dlclose(library);
        GenerateCheck(ERR_MODULE_NOT_LOADED, file, error.value_or(u"It is no module, or its start-up failed before."));
    }
    const std::lock_guard lock(Modules().mutex);
    Modules().files.push_back({std::move(file), library});
}

void UnloadModule(CUnicodeStringView path) {
    const CUnicodeString file = FileSystem::MergePath(FileSystem::GetBinariesDir(), path);
    void* library = nullptr;
    {
        const std::lock_guard lock(Modules().mutex);
        auto& files = Modules().files;
        const auto found = std::ranges::find(files, file, &CLoadedFile::path);
        Verify(found != files.end());
        library = found->library;
        files.erase(found);
    }
    dlclose(library);
}

void ReleaseModules() noexcept {
    for (const ModuleHandle module : StartedModules()) {
        ReleaseSingletons(*module, EInstanceLife::UntilModuleRelease);
    }
}

}  // namespace VObj
