#pragma once

#include "Document/Batch/BatchPlace.h"
#include "Document/Batch/LockFile.h"
#include "Document/Batch/PageLockTable.h"
#include "Document/Records/BatchEvent.h"
#include "Foundation/Serialization/FastSerializeHelper.h"

#include <map>
#include <set>

namespace Kavari {

enum class TBatchLockKind : int32_t { Page, EntireDocumentData, SourceImage };

/// Something that can be locked.
class CBatchLockKey {
public:
    CBatchLockKey(CPageId page) noexcept : kind(TBatchLockKind::Page), id(page.value) {}
    static CBatchLockKey EntireDocumentData() noexcept { return {TBatchLockKind::EntireDocumentData, 0}; }
    /// Source images have numbers of their own.
    static CBatchLockKey SourceImage(int32_t number) noexcept {
        return {TBatchLockKind::SourceImage, static_cast<uint32_t>(number)};
    }

    TBatchLockKind Kind() const noexcept { return kind; }
    uint32_t Id() const noexcept { return id; }
    friend auto operator<=>(const CBatchLockKey&, const CBatchLockKey&) = default;

private:
    TBatchLockKind kind;
    uint32_t id;

    CBatchLockKey(TBatchLockKind lockKind, uint32_t lockedId) noexcept : kind(lockKind), id(lockedId) {}
};

/// Whether the text can be the id of a session. No other may become the name of a file.
bool IsSessionId(VObj::CUnicodeStringView text);

/// The table of locks in the document's header, by which all who have the document open know of each other.
///
/// Each opening of a document is a session, known by a GUID. For as long as it lasts it holds a lock file of that
/// name in the document's folder: a lock whose session has none is stale, and anybody may remove it. A source image
/// may be locked by several sessions, everything else by one. The table records who holds a lock, not how often.
///
/// What this session holds is decided here and not by the file: whenever the table is read, its own locks are put
/// back and those that it no longer has are dropped, to be stored next time. A lock that somebody else stored first
/// is lost.
///
/// The document hands the table out to be changed only while its own lock is held (`CBatch::ChangeLocks`).
class CBatchLocks {
public:
    explicit CBatchLocks(const CBatchPlace& documentPlace) : place(documentPlace) {}
    CBatchLocks(const CBatchLocks&) = delete;
    CBatchLocks& operator=(const CBatchLocks&) = delete;

    /// Starts the session, with a new id.
    void OpenSession();
    /// Ends it and forgets all locks. Those that are still stored are stale from now on.
    void CloseSession();
    bool HasSession() const noexcept { return user != nullptr; }
    const VObj::CUnicodeString& GetSessionId() const;
    /// To be called when the document has moved between disk and memory: makes the lock file, or lets go of it.
    void UpdateSessionLockFile();
    /// Whether the others can see that this session is there. Once they can't, its locks mean nothing.
    bool IsSessionLockFileValid() const;

    /// What this session does now, by the user and on the computer of the engine options.
    CBatchEvent MakeEvent() const;

    bool IsLocked(const CBatchLockKey& key) const;
    bool IsLockedBySession(const CBatchLockKey& key) const;
    /// Who holds a page or the document's data, and since when; nothing when nobody does.
    CBatchEvent GetLockRecord(const CBatchLockKey& key) const;
    /// How many other sessions have held pages since this one began.
    int32_t GetForeignSessionCount() const noexcept { return static_cast<int32_t>(foreignSessions.size()); }

    /// Nobody must hold it, or, for a source image, not this session.
    void AddLock(const CBatchLockKey& key);
    /// This session must hold it.
    void RemoveLock(const CBatchLockKey& key);
    /// Removes the locks of all sessions that have ended, and answers the pages among them. Each session is looked for
    /// once.
    VObj::CArray<CPageId> RemoveStaleLocks();
    /// For a table that has lost changes: leaves the pages to the other sessions, but for those that this one holds.
    /// Each of them in turn gives back what it doesn't hold when it next reads the table.
    void LeaveToOthers(VObj::CArray<CPageId> unsurePages);

    /// Reads or writes the table; answers the pages whose lock others took, gave back or passed on since.
    VObj::CArray<CPageId> Serialize(VObj::CArchive& archive);
    /// The header's content is not what it was here: the table is read or written as a whole next time.
    void ForgetFile() noexcept { record.Reset(); }

private:
    using CRecords = std::multimap<CBatchLockKey, CBatchEvent>;

    const CBatchPlace& place;
    /// Null without a session. Another one of the same session when the engine options name somebody else.
    mutable std::shared_ptr<const CBatchUser> user;
    CLockFile lockFile;
    /// With room for the locks of many pages, so that the first of them does not move the whole header.
    CFastSerializeHelper record{64 * 1024};
    std::shared_ptr<const CBatchUser> lastLoadedUser;
    CPageLockTable pages;
    /// Of all else.
    CRecords records;
    bool isFirstReading = true;
    std::set<VObj::CUnicodeString> foreignSessions;

    VObj::CUnicodeString GetLockFilePath(VObj::CUnicodeStringView sessionId) const;
    bool HasEnded(const VObj::CUnicodeString& sessionId) const;
    bool IsOwn(const CBatchEvent& holder) const { return holder.User().sessionId == GetSessionId(); }
    CRecords::const_iterator FindOwn(const CBatchLockKey& key) const;
    CRecords TakeOwn(CRecords& from) const;
    void PassOn(const VObj::CArray<CPageId>& freePages, VObj::CUnicodeStringView lastSession);
    VObj::CArray<CPageId> TakeOver(const CPageLockTable::CDifference& difference);
    void TakeOver(CRecords stored);
    void FindForeignSessions();
    void Store(VObj::CArchive& archive, bool isWhole);
    VObj::CArray<CPageId> Load(VObj::CArchive& archive);
};

}  // namespace Kavari
