#pragma once

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>

namespace Kavari {

/// A folder in memory that nobody else uses. Its path is there from the start; whoever writes the first file makes the
/// folder itself, which costs more than most of its owners need. It goes with this object.
class CPrivateFolder {
public:
    explicit CPrivateFolder(VObj::CUnicodeStringView prefix)
        : path(VObj::FileSystem::MergePath(VObj::FileSystem::GetVirtualRootDir(),
                                           VObj::CUnicodeString(prefix) + VObj::CGuid::Create().UnicodeStr())) {}
    CPrivateFolder(const CPrivateFolder&) = delete;
    CPrivateFolder& operator=(const CPrivateFolder&) = delete;
    ~CPrivateFolder() {
        VObj::WarnAndContinue([this] { VObj::FileSystem::DelTree(path); });
    }

    const VObj::CUnicodeString& Path() const noexcept { return path; }

private:
    const VObj::CUnicodeString path;
};

}  // namespace Kavari
