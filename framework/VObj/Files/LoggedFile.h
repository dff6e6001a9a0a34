#pragma once

#include <VObj/Files/ChangeLog.h>
#include <VObj/Files/PatchedContent.h>

#include <sys/types.h>

#include <functional>

namespace VObj {

/// A file that many processes change in place, a little at a time.
///
/// Between `Lock` and `Unlock` the object is a file like any other: reads see what everybody
/// committed, writes stay in memory until `Commit`. Commits go to a log beside the file, NAME.changes.
/// A checkpoint brings them to the file itself, each time the log has grown by 16 MB and in `Close`.
/// At rest there is no log, and the file alone is the whole.
///
/// Each commit is whole or it never was. What lasts, whatever stops a writer:
///
/// - When a process is killed: every commit. Others go on at once.
/// - When a call fails, on a full disk say: every commit before. A commit that fails leaves the old
///   content, or the new if even its traces cannot be removed.
/// - When the system crashes or loses power: every commit before the last checkpoint, whoever made it.
///   Of the later ones the newest may be missing. So what other files hold for the content of the last
///   checkpoint must stay there until the next. What they hold for a later commit may be missing though the commit is
///   there. A note that comes with it lets its readers find out, and then the log ends before it.
/// - When the log is damaged: every commit before the damage, with a warning. The next commit makes that final, and
///   keeps the log as `DamagedLogPath`, for the file's owner to see that something may be missing. So whoever finds the
///   damage can make up for what is lost in the same commit, and when he is killed before, the next one finds it again.
///
/// The file and its log belong to the folder that they lie in (`EBelongs::ToFolder`).
///
/// A process that is forked while the file is locked has no part in that: what was to be committed, and the next
/// checkpoint, are its parent's.
///
/// Whoever changes the file must do so through this class. A log that meets another content than it
/// was made for, as after a backup was restored, is dropped with a warning. Used by one thread at a
/// time.
class VOBJ_API CLoggedFile final : public CBaseFile {
public:
    /// What the note of a commit tells.
    enum class ENote {
        /// Other files hold what the commit relies on.
        Whole,
        /// They have lost some of it.
        Lost,
        /// They lose nothing as long as the system runs that it was made on. Whoever made it went on from those before.
        Recent,
    };

    /// The function is called at the start of each checkpoint that this object makes, while the file
    /// can be read: to bring other files that it relies on to the disk, or to keep a copy. When it
    /// raises, the checkpoint fails.
    ///
    /// The other function reads notes. `Lock` asks it about commits that others made.
    explicit CLoggedFile(CUnicodeStringView filePath, std::function<void()> atCheckpoint = {},
                         std::function<ENote(const CBytes& note)> noteReader = {});
    /// Closes; failures are warnings.
    ~CLoggedFile() override;

    /// Takes the file, in a single attempt; one that somebody else holds raises the sharing violation.
    /// With `EOpen::Read` readers share it and nothing on disk changes. With `EOpen::Create` it is
    /// empty, but the old content stays until the first commit. The position is 0.
    void Lock(EOpen mode);
    /// Gives the file back. What was not committed is forgotten.
    void Unlock();
    bool IsLocked() const noexcept { return isLocked; }
    /// Makes all writes since the last commit permanent together; without any it only ends a damaged log. After a
    /// failure it may be called again. The note is kept until the next checkpoint.
    void Commit(std::span<const uint8_t> note = {});
    /// Brings all commits to the disk, whoever made them: a loss of power can no longer take them. The file must be
    /// locked, if only for reading.
    void Flush();
    /// Brings the file itself up to date now and removes the log. It must be locked for writing, which it stays, with
    /// nothing left to commit. After a failure nothing committed is lost.
    void BringToRest();
    /// Brings the file itself up to date and removes the log, if this object ever locked the file for
    /// writing; waits up to a second for others who hold it. After a failure nothing committed is
    /// lost, the file is unlocked, and `Close` may be called again. A log that turns out
    /// damaged only now stays for whoever writes next.
    void Close();
    /// Closes the files of an unlocked object as they are, which spares a checkpoint until the log has 64 KB: whoever
    /// locks the file next has to read it. `Close` still brings all to rest.
    void LetGo();

    /// To be compared after `Lock`: while this stays the same, all that changed since the last time
    /// are commits. When it differs, whoever remembers parts of the content must read them again: the
    /// path names another file, somebody else made a checkpoint, or writes were forgotten here.
    int64_t Identity() const noexcept { return identity; }
    /// The same for changes of any kind: this differs after each commit, whoever made it.
    int64_t Revision() const noexcept { return revision; }
    /// Whether the log ends with part of a commit, until the next one. Its writer was killed, or the log was cut short.
    bool HasPartOfCommit() const { return log.HasRemains(); }
    /// Whether the log is damaged and commits are lost, until the next one.
    bool HasLostCommits() const noexcept { return log.IsDamaged(); }
    /// Whether the file itself holds the content, as after a checkpoint.
    bool IsAtRest() const noexcept { return log.IsEmpty(); }

    const CUnicodeString& GetFileName() const override { return path; }
    int64_t GetPosition() const override { return position; }
    void Seek(int64_t newPosition) override;
    int64_t GetLength() const override;
    void SetLength(int64_t length) override;
    std::size_t Read(void* buffer, std::size_t count) override;
    void Write(const void* bytes, std::size_t count) override;

    static CUnicodeString DamagedLogPath(CUnicodeStringView path);
    /// Deletes the file and its logs; one that somebody holds raises the sharing violation.
    static void Remove(CUnicodeStringView path);

private:
    using CRecord = CChangeLog::CRecord;

    const CUnicodeString path;
    const std::function<void()> onCheckpoint;
    const std::function<ENote(const CBytes&)> readNote;
    const CUnicodeString logPath;
    CFile file;
    CChangeLog log;
    int64_t position = 0;
    bool isLocked = false;
    bool isWritable = false;
    bool wasWritable = false;

    /// What all commits made of the file, and the writes since the last.
    CPatchedContent content{file};
    CArray<CChangeLog::CChange> changes;
    int64_t identity = 0;
    int64_t revision = 0;
    /// When the file itself was changed, as this object last saw it.
    CTime lastChange;
    pid_t process = 0;

    void LeaveToParent();
    bool TakeFile(EOpen mode);
    bool LockToClose();
    void Refresh();
    void Forget();
    void ReadLog();
    void EndBeforeLoss(CArray<CRecord>& records);
    void DropLog();
    void Apply(const CRecord& record);
    std::span<const uint8_t> FindChanged(std::span<const uint8_t> bytes);
    void Checkpoint();
};

}  // namespace VObj
