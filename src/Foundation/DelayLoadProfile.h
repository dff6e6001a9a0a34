#pragma once

#include <VObj/Archive/Archive.h>

/// A host's list of module files and the classes that each provides, so that modules can be loaded
/// when their classes are first needed, or all at once.
namespace VObj::DelayLoad {

struct CModuleInfo {
    /// Used only when the file exists.
    static constexpr int32_t Optional = 1;
    /// Loaded as soon as the profile is applied.
    static constexpr int32_t Preload = 2;
    static constexpr int32_t Disabled = 4;

    /// The module's file, relative to the folder that the profile is applied to.
    CUnicodeString name{};
    int32_t flags = 0;
    CArray<CUnicodeString> objectNames{};
    /// Kept for whoever wrote it.
    CArray<CUnicodeString> otherNames{};

    void Serialize(CArchive& archive);
};

struct CProfile {
    /// Kept for whoever wrote it.
    int32_t value = 0;
    CArray<CModuleInfo> modules;

    void Serialize(CArchive& archive);
};

}  // namespace VObj::DelayLoad

namespace Kavari {

VObj::DelayLoad::CProfile LoadDelayLoadProfile(VObj::CUnicodeStringView path);

/// Registers the names of all modules, then loads those to be preloaded, or all of them. The files
/// lie in the library's own folder or in the given one below it. A module that cannot be loaded is
/// a warning.
void ApplyDelayLoadProfile(const VObj::DelayLoad::CProfile& profile, bool preloadAll,
                           VObj::CUnicodeStringView subfolder = {});

}  // namespace Kavari
