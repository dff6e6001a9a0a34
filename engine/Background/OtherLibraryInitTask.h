#pragma once

#include <Kavari/IOtherLibraryInitTask.h>

#include <VObj/Files/MemoryFile.h>

namespace Kavari {

class COtherLibraryInitTask final : public IOtherLibraryInitTask {
public:
    void SetDelayLoadProfile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView folder, bool preload) override;
    void SetLibraryPath(VObj::CUnicodeStringView path) override { libraryPath = path; }
    void AddResourcePrefix(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView prefix) override;
    void SetFirstTask(const IGenericTask& task) override;
    void Serialize(VObj::CArchive& archive) override;

    /// In the worker.
    void Run(IGenericTaskCallback& callback) const;

private:
    struct CResourcePrefix {
        VObj::CUnicodeString folder;
        VObj::CUnicodeString prefix;
        void Serialize(VObj::CArchive& archive);
    };

    VObj::CUnicodeString profilePath;
    VObj::CUnicodeString modulesFolder;
    bool isPreloaded = false;
    VObj::CUnicodeString libraryPath;
    VObj::CArray<CResourcePrefix> prefixes;
    /// As bytes, since its class exists only once the library is loaded.
    VObj::CBytes firstTask;

    void ApplyProfile() const;
};

}  // namespace Kavari
