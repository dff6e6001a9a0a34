#pragma once

#include <VObj/Errors/Exceptions.h>

/// Modules: shared libraries that register classes by name while they are loaded.
///
/// A module's start-up (ModuleMain.h) runs inside the system's loader, where no exception may
/// escape. It therefore opens a static part, in which failures are recorded, and closes it when it
/// is done; `LoadModule` then unloads a module whose start-up failed and raises what it recorded.
namespace VObj {

/// An address inside the module; it identifies the module while it is loaded.
using ModuleHandle = const void*;
using ModuleCallback = void (*)();

/// A module that cannot be loaded; %0 is its path, %1 the reason.
extern VOBJ_API const TError<2> ERR_MODULE_NOT_LOADED;

/// The version that modules check when they are loaded.
VOBJ_API int32_t GetVeskObjectsVersion() noexcept;

/// Loads a module, or counts one more use of it. Raises ERR_MODULE_NOT_LOADED when its start-up failed,
/// after which nothing of the module is left.
VOBJ_API void LoadModule(CUnicodeStringView path);
/// Gives one use back. With the last one the module releases its singletons, withdraws its classes
/// and leaves memory. Objects of its classes must be gone by then.
VOBJ_API void UnloadModule(CUnicodeStringView path);

/// Calls between the two belong to a module's start-up or shut-down.
VOBJ_API void BeginStaticPart() noexcept;
VOBJ_API void EndStaticPart() noexcept;
/// Keeps the text of a failed start-up step for `LoadModule`; the first one counts.
VOBJ_API void SetStaticPartError(const std::exception& exception) noexcept;
VOBJ_API bool HasStaticPartError() noexcept;

/// Adds a loaded module. `initialise` is called at once; `release` is called by `ReleaseModules`
/// and when the module is unregistered.
VOBJ_API void RegisterModule(ModuleHandle module, ModuleCallback initialise, ModuleCallback release);
VOBJ_API void UnregisterModule(ModuleHandle module) noexcept;
/// Asks every module, last loaded first, to drop its process-wide objects; they are made afresh
/// when they are next needed. Also called when the process ends.
VOBJ_API void ReleaseModules() noexcept;

/// Folders in which named resources are looked up, in the order added. Adding one twice does nothing.
VOBJ_API void AddResourcePrefix(CUnicodeStringView folder, CUnicodeStringView name);
VOBJ_API CArray<CUnicodeString> GetResourcePrefixes();
/// Modules that carry resources of their own.
VOBJ_API void AddNotUnloadingResourceModule(ModuleHandle module);
VOBJ_API void RemoveResourceModule(ModuleHandle module) noexcept;

}  // namespace VObj
