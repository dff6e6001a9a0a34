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
#include "Tools/KavariOptions.h"

#include <VObj/Files/FileSystem.h>

#include <ranges>

namespace Kavari {

using VObj::Verify;

namespace {

constexpr std::initializer_list<VObj::CUnicodeString CBatchUser::*> HolderTexts = {
    &CBatchUser::sessionId, &CBatchUser::userName, &CBatchUser::workstationName};

void StoreHolder(VObj::CArchive& archive, const CBatchEvent& holder) {
    for (const auto text : HolderTexts) {
        archive.Store(VObj::ToUtf8(holder.User().*text));
    }
    archive.Store(holder.Time());
}

/// The user is that of the last holder.
CBatchEvent LoadHolder(VObj::CArchive& archive, std::shared_ptr<const CBatchUser>& user) {
    LoadBatchUser(archive, user, HolderTexts);
    return {user, archive.Load<VObj::CTime>()};
}

bool IsPage(const CBatchLockKey& key) {
    return key.Kind() == TBatchLockKind::Page;
}

template <class Records>
VObj::CArray<CPageId> FindChangedPages(const Records& before, const Records& after) {
    VObj::CArray<CPageId> pages;
    for (const auto& [key, holder] : after) {
        const auto known = before.find(key);
        if (IsPage(key) && (known == before.end() || known->second != holder)) {
            pages.push_back({key.Id()});
        }
    }
    for (const auto& [key, holder] : before) {
        if (IsPage(key) && !after.contains(key)) {
            pages.push_back({key.Id()});
        }
    }
    return pages;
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
    return records.contains(key);
}

bool CBatchLocks::IsLockedBySession(const CBatchLockKey& key) const {
    return FindOwn(key) != records.end();
}

CBatchLocks::CRecords::const_iterator CBatchLocks::FindOwn(const CBatchLockKey& key) const {
    const auto [first, last] = records.equal_range(key);
    const auto own =
        std::find_if(first, last, [this](const auto& lock) { return lock.second.User().sessionId == GetSessionId(); });
    return own != last ? own : records.end();
}

CBatchEvent CBatchLocks::GetLockRecord(const CBatchLockKey& key) const {
    Verify(key.Kind() != TBatchLockKind::SourceImage);
    const auto lock = records.find(key);
    return lock != records.end() ? lock->second : CBatchEvent();
}

void CBatchLocks::AddLock(const CBatchLockKey& key) {
    Verify(key.Kind() == TBatchLockKind::SourceImage ? !IsLockedBySession(key) : !IsLocked(key));
    records.emplace(key, MakeEvent());
    record.MarkChanged();
}

void CBatchLocks::RemoveLock(const CBatchLockKey& key) {
    const auto own = FindOwn(key);
    Verify(own != records.end());
    records.erase(own);
    record.MarkChanged();
}

void CBatchLocks::RemoveStaleLocks() {
    std::map<VObj::CUnicodeString, bool> hasEnded{{GetSessionId(), false}};
    const auto isStale = [&](const auto& lock) {
        const auto [session, isNew] = hasEnded.try_emplace(lock.second.User().sessionId);
        if (isNew) {
            session->second = HasEnded(session->first);
        }
        return session->second;
    };
    if (std::erase_if(records, isStale) > 0) {
        record.MarkChanged();
    }
}

bool CBatchLocks::HasEnded(const VObj::CUnicodeString& sessionId) const {
    return !place.IsShared() || !IsSessionId(sessionId) || CLockFile::RemoveIfFree(GetLockFilePath(sessionId));
}

// The table

VObj::CArray<CPageId> CBatchLocks::Serialize(VObj::CArchive& archive) {
    VObj::CArray<CPageId> changedPages;
    record.Serialize(archive, CFastSerializeHelper::EGrowth::Doubling, [&](auto) {
        if (archive.IsStoring()) {
            Store(archive);
        } else {
            changedPages = TakeOver(Load(archive));
        }
    });
    return changedPages;
}

void CBatchLocks::Store(VObj::CArchive& archive) const {
    const auto [data, images] = records.equal_range(CBatchLockKey::EntireDocumentData());
    for (const auto& locks : {std::ranges::subrange(records.begin(), data), {images, records.end()}}) {
        archive.SerializeCount(static_cast<std::size_t>(std::ranges::distance(locks)));
        for (const auto& [key, holder] : locks) {
            archive.Store(key.Id());
            StoreHolder(archive, holder);
        }
    }
    StoreHolder(archive, data != images ? data->second : CBatchEvent());
}

CBatchLocks::CRecords CBatchLocks::Load(VObj::CArchive& archive) {
    CRecords locks;
    std::shared_ptr<const CBatchUser> last;
    const auto load = [&](auto makeKey) {
        constexpr std::size_t leastSize = 15;
        for (std::size_t left = archive.SerializeCount(0, leastSize); left > 0; --left) {
            const CBatchLockKey key = makeKey(archive.Load<uint32_t>());
            archive.Check(!IsPage(key) || !locks.contains(key));
            const auto lock = locks.emplace(key, LoadHolder(archive, last));
            archive.Check(!lock->second.Time().IsNull());
        }
    };
    load([](uint32_t id) { return CBatchLockKey(CPageId{id}); });
    load([](uint32_t number) { return CBatchLockKey::SourceImage(static_cast<int32_t>(number)); });
    const CBatchEvent dataHolder = LoadHolder(archive, last);
    if (!dataHolder.Time().IsNull()) {
        locks.emplace(CBatchLockKey::EntireDocumentData(), dataHolder);
    }
    return locks;
}

/// Replaces the locks of others by those that are stored. Answers the pages whose locks differ.
VObj::CArray<CPageId> CBatchLocks::TakeOver(CRecords stored) {
    const CRecords storedOwn = TakeOwn(stored);
    CRecords own = TakeOwn(records);
    std::erase_if(own, [&](const auto& lock) {
        return lock.first.Kind() != TBatchLockKind::SourceImage && stored.contains(lock.first);
    });
    if (own != storedOwn) {
        record.MarkChanged();
    }
    if (!std::exchange(isFirstReading, false)) {
        for (const auto& [key, holder] : stored) {
            if (IsPage(key)) {
                foreignSessions.insert(holder.User().sessionId);
            }
        }
    }
    VObj::CArray<CPageId> changedPages = FindChangedPages(records, stored);
    records = std::move(stored);
    records.merge(own);
    return changedPages;
}

/// Moves the locks of this session out of the records.
CBatchLocks::CRecords CBatchLocks::TakeOwn(CRecords& from) const {
    CRecords own;
    for (auto lock = from.begin(); lock != from.end();) {
        const auto next = std::next(lock);
        if (lock->second.User().sessionId == GetSessionId()) {
            own.insert(own.end(), from.extract(lock));
        }
        lock = next;
    }
    return own;
}

}  // namespace Kavari
