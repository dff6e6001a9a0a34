#pragma once

#include <VObj/Archive/Archive.h>

#include <functional>

namespace Kavari {

/// The files of one kind in a folder, by their names without the extension. Every operation looks at the disk. The
/// folder is made when the first file needs it.
///
/// A name that could not be that of a file, or could lead out of the folder, raises `EFileCause::PathNotFound`.
class CFileSet {
public:
    using CNames = VObj::CArray<VObj::CUnicodeString>;
    using CFill = std::function<void(const VObj::CUnicodeString& path)>;

    /// The extension begins with its point.
    CFileSet(VObj::CUnicodeString filesFolder, VObj::CUnicodeString filesExtension)
        : folder(std::move(filesFolder)), extension(std::move(filesExtension)) {}

    const VObj::CUnicodeString& GetFolder() const noexcept { return folder; }
    CNames GetNames() const;
    /// Where the file of that name is, or would be. A set without a folder has no paths, which is an internal error.
    VObj::CUnicodeString GetPath(VObj::CUnicodeStringView name) const;

    enum class EWhenTaken {
        /// Access is denied with `OsError::FileExists`.
        Refuse,
        /// The name gets the first of "#1", "#2" and so on that is free.
        AddNumber,
    };
    /// Makes an empty file, which nobody else can have made, and has it filled; a failure leaves none. Answers the
    /// file's name.
    VObj::CUnicodeString Add(VObj::CUnicodeStringView requestedName, EWhenTaken whenTaken, const CFill& fill) const;
    /// Replaces all files by those that `read` makes in another folder, which it makes too if there are any. Whatever
    /// else it leaves there raises ERR_BAD_ARCHIVE. After a failure the set is as it was.
    void Load(VObj::CArchive& archive, const CFill& read) const;
    void RemoveAll() const;
    /// Does to these files, name by name, what made `after` out of `before`.
    void Repeat(const CFileSet& before, const CFileSet& after) const;

private:
    VObj::CUnicodeString folder;
    VObj::CUnicodeString extension;

    bool Reserve(VObj::CUnicodeStringView name, EWhenTaken whenTaken) const;
    void Replace(const CFill& fill) const;
};

}  // namespace Kavari
