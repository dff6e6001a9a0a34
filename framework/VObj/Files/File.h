#pragma once

#include <VObj/Base/Values.h>
#include <VObj/Files/BaseFile.h>

namespace VObj {

/// How a file is opened. Whoever may write has the file alone: another opening, in this process or
/// any other, fails with `EFileCause::SharingViolation`, and so does deleting it.
enum class EOpen {
    /// An existing file, shared with other readers.
    Read,
    /// An existing file, to read and write.
    Update,
    /// The same; a missing file is made.
    UpdateOrCreate,
    /// An empty file, whatever was there before.
    Create,
    /// A file that must not exist yet; otherwise access is denied with `OsError::FileExists`.
    CreateNew,
};

/// Whose a file is.
enum class EBelongs {
    /// Whoever makes it. A link to it stands for the file.
    ToUser,
    /// The folder that it lies in, as all that makes up a document. Who may use the folder may use the file, from the
    /// moment it can be found: it gets its name after its rights. A link in its place is refused.
    ToFolder,
};

/// A file on disk, locked for as long as it is open. A process started meanwhile inherits neither
/// the file nor its lock. Nothing is buffered. What is no file, such as a pipe, is refused.
class VOBJ_API CFile final : public CBaseFile {
public:
    CFile() = default;
    CFile(CUnicodeStringView path, EOpen mode, EBelongs belongs = EBelongs::ToUser) { Open(path, mode, belongs); }
    /// Closes; a failure is only a warning.
    ~CFile() override;

    /// The file must be closed. A path in a missing folder raises `EFileCause::PathNotFound`.
    void Open(CUnicodeStringView path, EOpen mode, EBelongs belongs = EBelongs::ToUser);
    void Close();

    /// Makes a file that is to have that path, but has a name of its own until `TakeName`. A process that is killed
    /// in between leaves it behind (`FileSystem::RemoveLeftovers`).
    void OpenUnnamed(CUnicodeStringView path, EBelongs belongs);
    /// False when something has that name already and may not be replaced.
    bool TakeName(CUnicodeStringView path, bool mayReplace);

    bool IsOpen() const noexcept { return descriptor >= 0; }
    /// Returns when all that was written has reached the disk.
    void Flush();
    /// Has it begin its way there, so that a later `Flush` takes less time.
    void StartFlush() const noexcept;
    /// Deletes the file while nobody else can get hold of it, and closes.
    void Delete();
    /// Gives the file the access rights of another.
    void CopyRightsOf(const CFile& other);
    /// Gives the file the access rights of the folder that the path lies in.
    void TakeRightsOfFolder(CUnicodeStringView path);
    /// For a process that was forked while the file was open: lets go of it, and the other keeps the lock, also where
    /// the two share it.
    void Abandon() noexcept;

    /// Gives the lock back but keeps the file open, so that `TryLockAgain` costs little. Between
    /// the two the file is read and written only by whoever holds another lock that guards it.
    void Unlock();
    /// False when the path names another file by now, or none: the file must then be opened anew.
    /// A file that somebody else holds raises the sharing violation.
    bool TryLockAgain();
    /// The same with the lock of another mode, so that a file opened for writing can be shared with
    /// readers for a while. False also when a file opened for reading is to be written.
    bool TryLockAgain(EOpen mode);
    /// Whether it could be locked now. Less is to be done for the answer than for a lock.
    bool CanBeLocked(EOpen mode) const;
    /// Nothing when the file was deleted since it was opened.
    COptional<int64_t> FindLength() const;
    /// Whether this is still the file that others find at its path.
    bool IsInPlace() const;
    bool IsWritable() const noexcept { return isWritable; }
    /// When the file was last changed in any way; to be compared, not shown.
    CTime GetChangeTime() const;
    /// The same as it was when the lock was taken last, which need not be looked up.
    CTime GetChangeTimeWhenLocked() const noexcept { return changeTimeWhenLocked; }

    const CUnicodeString& GetFileName() const override { return name; }
    int64_t GetPosition() const override { return position; }
    void Seek(int64_t newPosition) override;
    int64_t GetLength() const override;
    void SetLength(int64_t length) override;
    std::size_t Read(void* buffer, std::size_t count) override;
    void Write(const void* bytes, std::size_t count) override;

private:
    int descriptor = -1;
    bool isWritable = false;
    bool isExclusive = false;
    int64_t position = 0;
    CUnicodeString name;
    CString nativeName;
    /// Tell one file from another as long as it is open.
    std::pair<uint64_t, uint64_t> deviceAndNumber;
    CTime changeTimeWhenLocked;

    bool OpenNamed(CUnicodeStringView path, EOpen mode, EBelongs belongs);
    bool MakeInFolder(CUnicodeStringView path);
    bool OpenNew(CUnicodeStringView newPath, CUnicodeStringView path, EBelongs belongs);
    bool TakeLock();
    bool IsStillNamed();
    void SetName(CUnicodeStringView path);
    void CloseDescriptor() noexcept;
};

}  // namespace VObj
