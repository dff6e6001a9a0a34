#pragma once

#include <VObj/Modules/ModuleMain.h>

/// The library's own file and what lies beside it.
namespace Kavari {

VObj::ModuleHandle GetOwnModuleHandle() noexcept;
VObj::CUnicodeString GetOwnModuleFileName();
/// Has the engine's resources looked up beside the host program.
void AddModuleResources();
/// The folder of that name beside the library; the default folder when there is none.
VObj::CUnicodeString GetModuleSharedFilesFolder(VObj::CUnicodeStringView name,
                                                VObj::CUnicodeStringView defaultFolder = {});

}  // namespace Kavari
