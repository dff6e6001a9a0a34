/// The stored form, which FastSerializeHelper.cpp describes the start of:
///
///     page locks           count int32, for each: page id uint32, holder
///     source image locks   count int32, for each: the image's number int32, holder
///     data lock            a holder without texts and time when nobody has it
///
/// and of a holder:
///
///     session, user, workstation   UTF-8 strings
///     time

#include "Document/Batch/BatchLocks.h"

#include "Foundation/Tools/BusyFiles.h"
#include "Library/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

#include <ranges>

namespace Kavari {

using VObj::Verify;

namespace {

bool IsPage(const CBatchLockKey& key) {
    return key.Kind() == TBatchLockKind::Page;
}

/// Whether the lock was left to a session that may have it (`LeaveToOthers`), and doesn't count for whoever has it.
bool IsGuess(const CBatchEvent& holder) {
    return holder.User().userName.empty() && holder.User().workstationName.empty();
}

}  // namespace

bool IsSessionId(VObj::CUnicodeStringView text) {
    const auto id = VObj::CGuid::Parse(text);
    return id && id->UnicodeStr() == text;
}

// The session

void CBatchLocks::OpenSession() {
    Verify(!HasSession());
    const auto opened = std::make_shared<CBatchUser>();
    opened->sessionId = VObj::CGuid::Create().UnicodeStr();
    user = opened;
    VObj::CRollback closing([this] { CloseSession(); });
    UpdateSessionLockFile();
    closing.Commit();
}

void CBatchLocks::CloseSession() {
    Verify(HasSession());
    lockFile.Release();
    pages.Clear();
    records.clear();
    record.Reset();
    isFirstReading = true;
    foreignSessions.clear();
    user = nullptr;
}

const VObj::CUnicodeString& CBatchLocks::GetSessionId() const {
    Verify(HasSession());
    return user->sessionId;
}

VObj::CUnicodeString CBatchLocks::GetLockFilePath(VObj::CUnicodeStringView sessionId) const {
    return VObj::FileSystem::MergePath(place.folder, VObj::CUnicodeString(sessionId) + u".loc");
}

void CBatchLocks::UpdateSessionLockFile() {
    if (!place.IsShared()) {
        lockFile.Release();
        return;
    }
    // Somebody who cleans up the folder may have hold of the file just as it is made.
    VeskTools::CBusyFileAccessSettings settings(1000, nullptr, 1, 16);
    VeskTools::AccessBusyFile(settings, [&] {
        const VObj::CUnicodeString path = GetLockFilePath(GetSessionId());
        if (!lockFile.IsHeld() && !lockFile.Create(path)) {
            throw VObj::CFileException(VObj::EFileCause::SharingViolation, VObj::OsError::SharingViolation, path);
        }
    });
}

bool CBatchLocks::IsSessionLockFileValid() const {
    return !place.IsShared() || lockFile.IsInPlace();
}

CBatchEvent CBatchLocks::MakeEvent() const {
    Verify(HasSession());
    const auto options = GetKavariOptions();
    if (user->userName != options->GetUserName() || user->workstationName != options->GetWorkstationName()) {
        user = std::make_shared<CBatchUser>(
            CBatchUser{options->GetUserName(), options->GetWorkstationName(), user->sessionId});
    }
    return {user, VObj::CTime::GetTickCount()};
}

// Locks

bool CBatchLocks::IsLocked(const CBatchLockKey& key) const {
    return IsPage(key) ? pages.Find({key.Id()}) != nullptr : records.contains(key);
}

bool CBatchLocks::IsLockedBySession(const CBatchLockKey& key) const {
    if (IsPage(key)) {
        const CBatchEvent* const holder = pages.Find({key.Id()});
        return holder != nullptr && IsOwn(*holder);
    }
    return FindOwn(key) != records.end();
}

CBatchLocks::CRecords::const_iterator CBatchLocks::FindOwn(const CBatchLockKey& key) const {
    const auto [first, last] = records.equal_range(key);
    const auto own = std::find_if(first, last, [this](const auto& lock) { return IsOwn(lock.second); });
    return own != last ? own : records.end();
}

CBatchEvent CBatchLocks::GetLockRecord(const CBatchLockKey& key) const {
    Verify(key.Kind() != TBatchLockKind::SourceImage);
    if (IsPage(key)) {
        const CBatchEvent* const holder = pages.Find({key.Id()});
        return holder != nullptr ? *holder : CBatchEvent();
    }
    const auto lock = records.find(key);
    return lock != records.end() ? lock->second : CBatchEvent();
}

void CBatchLocks::AddLock(const CBatchLockKey& key) {
    Verify(key.Kind() == TBatchLockKind::SourceImage ? !IsLockedBySession(key) : !IsLocked(key));
    if (IsPage(key)) {
        pages.Add({key.Id()}, MakeEvent());
    } else {
        records.emplace(key, MakeEvent());
    }
    record.MarkChanged();
}

void CBatchLocks::RemoveLock(const CBatchLockKey& key) {
    Verify(IsLockedBySession(key));
    if (IsPage(key)) {
        pages.Remove({key.Id()});
    } else {
        records.erase(FindOwn(key));
    }
    record.MarkChanged();
}

VObj::CArray<CPageId> CBatchLocks::RemoveStaleLocks() {
    std::map<VObj::CUnicodeString, bool> hasEnded{{GetSessionId(), false}};
    const auto isStale = [&](const CBatchEvent& holder) {
        const auto [session, isNew] = hasEnded.try_emplace(holder.User().sessionId);
        if (isNew) {
            session->second = HasEnded(session->first);
        }
        return session->second;
    };
    VObj::CArray<CPageId> free;
    for (const CPageLockTable::CLock& lock : pages.GetLocks()) {
        if (isStale(lock.holder)) {
            free.push_back(lock.page);
        }
    }
    std::ranges::for_each(free, [this](CPageId page) { pages.Remove(page); });
    if (std::erase_if(records, [&](const auto& lock) { return isStale(lock.second); }) > 0 || !free.empty()) {
        record.MarkChanged();
    }
    return free;
}

bool CBatchLocks::HasEnded(const VObj::CUnicodeString& sessionId) const {
    return !place.IsShared() || !IsSessionId(sessionId) || CLockFile::RemoveIfFree(GetLockFilePath(sessionId));
}

void CBatchLocks::LeaveToOthers(VObj::CArray<CPageId> unsurePages) {
    std::erase_if(unsurePages, [this](CPageId page) { return IsLockedBySession(page); });
    for (const CPageId page : unsurePages) {
        if (IsLocked(page)) {
            pages.Remove(page);
            record.MarkChanged();
        }
    }
    PassOn(unsurePages, {});
}

/// Gives pages to the living session whose id comes next. There is none behind the last one.
void CBatchLocks::PassOn(const VObj::CArray<CPageId>& freePages, VObj::CUnicodeStringView lastSession) {
    if (freePages.empty() || !place.IsShared()) {
        return;
    }
    std::set<VObj::CUnicodeString> sessions;
    for (const auto& [name, isFolder] : VObj::FileSystem::List(place.folder, u"*.loc")) {
        sessions.insert(VObj::FileSystem::GetName(name));
    }
    sessions.erase(GetSessionId());
    const auto next = std::find_if(sessions.upper_bound(VObj::CUnicodeString(lastSession)), sessions.end(),
                                   [this](const auto& session) { return !HasEnded(session); });
    if (next != sessions.end()) {
        const CBatchEvent holder(
            std::make_shared<CBatchUser>(CBatchUser{.userName = {}, .workstationName = {}, .sessionId = *next}),
            VObj::CTime::GetTickCount());
        std::ranges::for_each(freePages, [&](CPageId page) { pages.Add(page, holder); });
        record.MarkChanged();
    }
}

// The table

VObj::CArray<CPageId> CBatchLocks::Serialize(VObj::CArchive& archive) {
    VObj::CArray<CPageId> changedPages;
    record.Serialize(archive, CFastSerializeHelper::EGrowth::Doubling, [&](auto content) {
        if (archive.IsStoring()) {
            Store(archive, content == CFastSerializeHelper::EContent::Moved);
        } else {
            changedPages = Load(archive);
        }
    });
    return changedPages;
}

void CBatchLocks::Store(VObj::CArchive& archive, bool isWhole) {
    pages.Store(archive, isWhole);
    const auto [data, images] = records.equal_range(CBatchLockKey::EntireDocumentData());
    archive.SerializeCount(static_cast<std::size_t>(std::distance(images, records.end())));
    for (const auto& [key, holder] : std::ranges::subrange(images, records.end())) {
        archive.Store(key.Id());
        StoreHolder(archive, holder);
    }
    StoreHolder(archive, data != images ? data->second : CBatchEvent());
}

/// Answers the pages whose locks differ, but for those of this session.
VObj::CArray<CPageId> CBatchLocks::Load(VObj::CArchive& archive) {
    const CPageLockTable::CDifference difference = pages.Load(archive, lastLoadedUser);
    CRecords stored;
    constexpr std::size_t leastSize = 15;
    for (std::size_t left = archive.SerializeCount(0, leastSize); left > 0; --left) {
        const auto number = archive.Load<int32_t>();
        const auto lock = stored.emplace(CBatchLockKey::SourceImage(number), LoadHolder(archive, lastLoadedUser));
        archive.Check(!lock->second.Time().IsNull());
    }
    const CBatchEvent dataHolder = LoadHolder(archive, lastLoadedUser);
    if (!dataHolder.Time().IsNull()) {
        stored.emplace(CBatchLockKey::EntireDocumentData(), dataHolder);
    }
    TakeOver(std::move(stored));
    if (!std::exchange(isFirstReading, false)) {
        FindForeignSessions();
    }
    return TakeOver(difference);
}

void CBatchLocks::FindForeignSessions() {
    const CBatchUser* last = nullptr;
    for (const CPageLockTable::CLock& lock : pages.GetLocks()) {
        if (&lock.holder.User() != std::exchange(last, &lock.holder.User()) && !IsOwn(lock.holder)) {
            foreignSessions.insert(last->sessionId);
        }
    }
}

/// Brings the locks of this session back to what they were, unless somebody else has them now.
VObj::CArray<CPageId> CBatchLocks::TakeOver(const CPageLockTable::CDifference& difference) {
    const auto& [before, after] = difference;
    const auto wasOwn = [this, &locks = before](CPageId page) {
        const auto known = locks.find(page);
        return known != locks.end() && IsOwn(known->second);
    };
    VObj::CArray<CPageId> changedPages;
    VObj::CArray<CPageId> freePages;
    for (const auto& [page, holder] : after) {
        if (!IsOwn(holder) && !(IsGuess(holder) && wasOwn(page))) {
            changedPages.push_back(page);
            continue;
        }
        pages.Remove(page);
        record.MarkChanged();
        if (IsGuess(holder) && !wasOwn(page)) {
            freePages.push_back(page);
        }
    }
    for (const auto& [page, holder] : before) {
        if (IsLocked(page)) {
            continue;
        }
        if (IsOwn(holder)) {
            pages.Add(page, holder);
            record.MarkChanged();
        } else {
            changedPages.push_back(page);
        }
    }
    PassOn(freePages, GetSessionId());
    return changedPages;
}

/// The same for the others.
void CBatchLocks::TakeOver(CRecords stored) {
    const CRecords storedOwn = TakeOwn(stored);
    CRecords own = TakeOwn(records);
    std::erase_if(own, [&](const auto& lock) {
        return lock.first.Kind() != TBatchLockKind::SourceImage && stored.contains(lock.first);
    });
    if (own != storedOwn) {
        record.MarkChanged();
    }
    records = std::move(stored);
    records.merge(own);
}

/// Moves the locks of this session out of the records.
CBatchLocks::CRecords CBatchLocks::TakeOwn(CRecords& from) const {
    CRecords own;
    for (auto lock = from.begin(); lock != from.end();) {
        const auto next = std::next(lock);
        if (IsOwn(lock->second)) {
            own.insert(own.end(), from.extract(lock));
        }
        lock = next;
    }
    return own;
}

}  // namespace Kavari
