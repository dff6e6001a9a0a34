#pragma once

#include <VObj/Errors/Exceptions.h>

/// Modules: shared libraries whose classes can be created by name while they are loaded. How a
/// module is written stands in ModuleMain.h.
namespace VObj {

/// %0 is the module's file, %1 the reason.
extern VOBJ_API const TError<2> ERR_MODULE_NOT_LOADED;

/// Loads a module, or counts one more use of it. A relative path starts at the host program's
/// folder. Raises ERR_MODULE_NOT_LOADED when the module's start-up fails; nothing of it is left then.
VOBJ_API void LoadModule(CUnicodeStringView path);
/// Gives one use back. With the last one the module drops its singletons, withdraws its classes and
/// leaves memory, so all other objects of its classes must be gone by then.
VOBJ_API void UnloadModule(CUnicodeStringView path);

/// Asks every module, the last one first, to drop the singletons that hold services and settings.
/// They are made afresh when they are next needed. To be called while nobody uses them.
VOBJ_API void ReleaseModules() noexcept;

}  // namespace VObj
