#pragma once

#include <VObj/Files/File.h>

namespace Kavari {

/// A file that says, by being held, that somebody is there, and by its text, who. It goes when it is released.
/// Each call makes one attempt.
class CLockFile {
public:
    CLockFile() = default;
    CLockFile(const CLockFile&) = delete;
    CLockFile& operator=(const CLockFile&) = delete;
    ~CLockFile() { Release(); }

    /// Whether nobody holds the file. A missing one is free; nothing is made or changed.
    static bool IsFree(VObj::CUnicodeStringView path);

    /// False when somebody holds the file. Nothing must be held yet.
    bool Create(VObj::CUnicodeStringView path);
    /// Deletes the file. A failure is a warning.
    void Release() noexcept;
    bool IsHeld() const noexcept { return file.IsOpen(); }
    /// Whether the held file is still the one that others find at its path.
    bool IsInPlace() const;

private:
    VObj::CFile file;
};

}  // namespace Kavari
