/// The file is in whatever form its user gives it. All commits since the last checkpoint lie in the log
/// beside it (ChangeLog.cpp), NAME.changes. Each of their changes lies in one block of 4096 bytes.
///
/// The first record of a log has the state that the file was in, and each checkpoint adds a record with
/// the state that the file is about to be in, before it touches the file. So the file with the changes
/// up to the last such record is in that state, wherever a checkpoint was cut short; if not, the log was
/// made for another content.

#include <VObj/Files/LoggedFile.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>

namespace VObj {

namespace {

constexpr int64_t CheckpointSize = 16 << 20;
constexpr int64_t LongestLeftLog = 64 << 10;
constexpr int SlowestTick = 2000;  // in milliseconds

constinit const TError<1> ForeignLog{
    u"ERR_FOREIGN_LOG", u"The changes in \"%0\" were made to another content of the file and are dropped."};

constinit const TError<1> DamagedLog{u"ERR_DAMAGED_LOG",
                                     u"The changes in \"%0\" are damaged. What was changed since is lost."};

bool IsThere(CUnicodeStringView path) {
    return FileSystem::GetEntryType(path) != FileSystem::EEntryType::None;
}

void RemoveIfThere(CUnicodeStringView path) {
    if (IsThere(path)) {
        FileSystem::Remove(path);
    }
}

bool HasState(const CChangeLog::CRecord& record) {
    return record.state.has_value();
}

}  // namespace

CLoggedFile::CLoggedFile(CUnicodeStringView filePath, std::function<void()> atCheckpoint,
                         std::function<ENote(const CBytes& note)> noteReader)
    : path(filePath),
      onCheckpoint(std::move(atCheckpoint)),
      readNote(std::move(noteReader)),
      logPath(path + u".changes") {}

CLoggedFile::~CLoggedFile() {
    WarnAndContinue([this] { Close(); });
}

/// Lets go of what a process had locked that this one was forked from since.
void CLoggedFile::LeaveToParent() {
    if (const pid_t last = std::exchange(process, getpid()); last != process) {
        Forget();
        isLocked = wasWritable = false;
    }
}

void CLoggedFile::Lock(EOpen mode) {
    LeaveToParent();
    Verify(!isLocked);
    const bool isNew = TakeFile(mode);
    isLocked = true;
    isWritable = mode != EOpen::Read;
    wasWritable |= isWritable;
    CRollback unlocking([this] {
        Forget();
        Unlock();
    });
    if (isNew) {
        RemoveIfThere(logPath);  // of a file that was deleted without it
    }
    Refresh();
    position = 0;
    if (mode == EOpen::Create) {
        SetLength(0);
    }
    unlocking.Commit();
}

/// Answers whether the file was made.
bool CLoggedFile::TakeFile(EOpen mode) {
    if (file.IsOpen()) {
        if (mode != EOpen::CreateNew && file.TryLockAgain(mode)) {
            return false;
        }
        Forget();
        file.Close();
    }
    const bool mayCreate = mode == EOpen::UpdateOrCreate || mode == EOpen::Create;
    while (true) {
        const bool isThere = IsThere(path);
        const EOpen attempt = !mayCreate ? mode : isThere ? EOpen::Update : EOpen::CreateNew;
        try {
            file.Open(path, attempt, EBelongs::ToFolder);
            return attempt == EOpen::CreateNew;
        } catch (const CFileException&) {
            if (!mayCreate || isThere == IsThere(path)) {
                throw;
            }
            // Somebody made or deleted it meanwhile.
        }
    }
}

void CLoggedFile::Unlock() {
    Verify(isLocked);
    if (!changes.empty()) {
        Forget();
    }
    isLocked = false;
    file.Unlock();
}

void CLoggedFile::Close() {
    LeaveToParent();
    if (isLocked && (!isWritable || !changes.empty())) {
        Unlock();
    }
    const bool isLossKnown = isLocked;
    if (isLocked || (wasWritable && LockToClose())) {
        const CRollback unlocking([this] { Unlock(); });
        if (log.IsOpen() && (isLossKnown || !log.IsDamaged())) {
            Checkpoint();
        }
    }
    Forget();
    wasWritable = false;
    if (file.IsOpen()) {
        file.Close();
    }
}

void CLoggedFile::LetGo() {
    Verify(!isLocked);
    if (log.IsOpen() && log.GetEnd() > LongestLeftLog) {
        Close();
        return;
    }
    Forget();
    if (file.IsOpen()) {
        file.Close();
    }
}

void CLoggedFile::Flush() {
    Verify(isLocked);
    if (log.IsOpen()) {
        log.Flush();
        SystemCalls::SyncFolderOf(logPath);
    }
}

void CLoggedFile::BringToRest() {
    Verify(isLocked && isWritable && changes.empty());
    if (log.IsOpen()) {
        Checkpoint();
    }
}

/// False when there is no file any more.
bool CLoggedFile::LockToClose() {
    for (int attempt = 1;; ++attempt) {
        try {
            Lock(EOpen::Update);
            return true;
        } catch (const CFileException& exception) {
            if (!FileSystem::AccessFile(path)) {
                return false;
            }
            if (exception.Cause() != EFileCause::SharingViolation || attempt == 1000) {
                throw;
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

/// Brings what is in memory up to date.
void CLoggedFile::Refresh() {
    const EOpen mode = isWritable ? EOpen::Update : EOpen::Read;
    const CTime change = file.GetChangeTimeWhenLocked();
    if (change != lastChange || !log.CanGoOn(mode)) {
        Forget();
        content.Restart(file.GetLength());
        lastChange = change;
    }
    if (!log.IsOpen() && FileSystem::AccessFile(logPath)) {
        log.Open(logPath, mode);
    }
    if (log.IsOpen()) {
        ReadLog();
    }
}

void CLoggedFile::Forget() {
    ++identity;
    ++revision;
    changes.clear();
    lastChange = {};
    WarnAndContinue([this] { log.Close(); });
}

/// Applies what the log has gained since the last time.
void CLoggedFile::ReadLog() {
    const bool isFirstTime = log.IsEmpty();
    const bool isDamageKnown = log.IsDamaged();
    CArray<CRecord> records = log.ReadNew();
    if (readNote) {
        EndBeforeLoss(records);
    }
    if (log.IsDamaged() && !isDamageKnown) {
        Warning(CCheckException(DamagedLog, logPath, {}, {}));
    }
    auto next = records.begin();
    if (isFirstTime) {
        if (records.empty()) {
            if (!log.IsDamaged()) {
                DropLog();  // its writer was killed before the first record was whole
            }
            return;
        }
        const auto last = std::find_if(records.rbegin(), records.rend(), HasState).base() - 1;
        if (next != last) {
            content.Restart(next->state->length);  // a checkpoint may have changed the file's own
        }
        for (; next != last; ++next) {
            Apply(*next);
        }
        if (CChangeLog::CState::Of(*this) != last->state) {
            Warning(CCheckException(ForeignLog, logPath, {}, {}));
            DropLog();
            return;
        }
    }
    for (; next != records.end(); ++next) {
        Apply(*next);
    }
}

/// Takes the log for damaged from the first commit on of which other files have lost something, unless somebody has
/// gone on since. What those before a checkpoint rely on was on the disk by then, and may have been given up since.
void CLoggedFile::EndBeforeLoss(CArray<CRecord>& records) {
    auto lost = records.end();
    for (auto next = records.end(); next != records.begin();) {
        const CBytes note = (--next)->FindNote();
        const ENote told = note.empty() ? ENote::Whole : readNote(note);
        lost = told == ENote::Lost ? next : lost;
        if (told == ENote::Recent || HasState(*next)) {
            break;
        }
    }
    if (lost != records.end()) {
        log.Refuse(records, lost);
    }
}

/// Goes on without the log.
void CLoggedFile::DropLog() {
    if (isWritable) {
        log.Delete();
    } else {
        log.SkipAll();
    }
    content.Restart(file.GetLength());
}

void CLoggedFile::Apply(const CRecord& record) {
    ++revision;
    for (const auto& [start, bytes] : record.changes) {
        const int64_t size = std::ssize(bytes);
        const bool isInOneBlock = start % CPatchedContent::BlockSize + size <= CPatchedContent::BlockSize;
        if (start < 0 || !isInOneBlock || (size > 0 && start > content.GetLength() - size)) {
            GenerateCheck(ERR_BAD_ARCHIVE, logPath);
        }
        if (size == 0) {
            content.SetLength(start);
        } else {
            content.Write(start, bytes);
        }
    }
}

void CLoggedFile::Commit(std::span<const uint8_t> note) {
    LeaveToParent();
    Verify(isLocked && isWritable);
    if (changes.empty() && !log.IsDamaged()) {
        return;
    }
    CRecord record;
    if (log.IsEmpty()) {
        record.state = CChangeLog::CState::Of(file);
        log.Begin(logPath, file);
    }
    const int64_t lastEnd = log.GetEnd();
    const std::size_t count = changes.size();
    record.changes.swap(changes);
    CRollback keeping([&] {
        record.changes.resize(count);
        record.changes.swap(changes);
    });
    if (!note.empty()) {
        record.AddNote(note, content.GetLength());
    }
    log.Append(record, DamagedLogPath(path));
    keeping.Commit();
    ++revision;
    if (lastEnd / CheckpointSize != log.GetEnd() / CheckpointSize) {
        // Nothing is lost when this fails; the next 16 MB or `Close` try again.
        WarnAndContinue([this] { Checkpoint(); });
    }
}

/// Brings all commits to the file itself. Wherever this stops, the log still has them.
void CLoggedFile::Checkpoint() {
    const int64_t lastPosition = position;
    if (onCheckpoint) {
        onCheckpoint();
    }
    CRecord record{CChangeLog::CState::Of(*this), {}};
    position = lastPosition;
    log.Append(record, DamagedLogPath(path));
    Flush();
    content.Store();
    // Others see by this time that they must read anew, and some clocks tick slowly.
    for (int tick = 0; tick < SlowestTick && file.GetChangeTime() == lastChange; ++tick) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        file.SetLength(content.GetLength());
    }
    file.Flush();
    log.Delete();
    content.Restart(file.GetLength());
    lastChange = file.GetChangeTime();
}

void CLoggedFile::Seek(int64_t newPosition) {
    Verify(newPosition >= 0);
    position = newPosition;
}

int64_t CLoggedFile::GetLength() const {
    Verify(isLocked);
    return content.GetLength();
}

void CLoggedFile::SetLength(int64_t length) {
    Verify(isLocked && isWritable && length >= 0);
    if (length != content.GetLength()) {
        content.SetLength(length);
        changes.push_back({length, {}});
    }
}

std::size_t CLoggedFile::Read(void* buffer, std::size_t count) {
    Verify(isLocked);
    const std::size_t read = content.Read(position, buffer, count);
    position += static_cast<int64_t>(read);
    return read;
}

/// Of bytes to be written, those between the first and the last that make a difference.
std::span<const uint8_t> CLoggedFile::FindChanged(std::span<const uint8_t> bytes) {
    CBytes old(bytes.size());
    content.Read(position, old.data(), old.size());
    const auto first = std::mismatch(bytes.begin(), bytes.end(), old.begin()).first;
    if (first == bytes.end()) {
        return {};
    }
    return {first, std::mismatch(bytes.rbegin(), bytes.rend(), old.rbegin()).first.base()};
}

void CLoggedFile::Write(const void* bytes, std::size_t count) {
    Verify(isLocked && isWritable);
    std::span rest(static_cast<const uint8_t*>(bytes), count);
    if (!rest.empty()) {
        SetLength(std::max(content.GetLength(), position + static_cast<int64_t>(count)));
    }
    while (!rest.empty()) {
        const int64_t room = CPatchedContent::BlockSize - position % CPatchedContent::BlockSize;
        const auto part = rest.first(std::min(rest.size(), static_cast<std::size_t>(room)));
        if (const auto changed = FindChanged(part); !changed.empty()) {
            const int64_t start = position + (changed.data() - part.data());
            content.Write(start, changed);
            changes.push_back({start, {changed.begin(), changed.end()}});
        }
        position += static_cast<int64_t>(part.size());
        rest = rest.subspan(part.size());
    }
}

CUnicodeString CLoggedFile::DamagedLogPath(CUnicodeStringView path) {
    return CUnicodeString(path) + u".changes.damaged";
}

void CLoggedFile::Remove(CUnicodeStringView path) {
    CFile file(path, EOpen::Update, EBelongs::ToFolder);
    RemoveIfThere(CUnicodeString(path) + u".changes");
    RemoveIfThere(DamagedLogPath(path));
    file.Delete();
}

}  // namespace VObj
