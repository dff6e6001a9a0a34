#include "Document/Batch/PageLockTable.h"

namespace Kavari {

using VObj::Verify;

namespace {

constexpr std::initializer_list<VObj::CUnicodeString CBatchUser::*> HolderTexts = {
    &CBatchUser::sessionId, &CBatchUser::userName, &CBatchUser::workstationName};

}  // namespace

void StoreHolder(VObj::CArchive& archive, const CBatchEvent& holder) {
    for (const auto text : HolderTexts) {
        archive.Store(VObj::ToUtf8(holder.User().*text));
    }
    archive.Store(holder.Time());
}

CBatchEvent LoadHolder(VObj::CArchive& archive, std::shared_ptr<const CBatchUser>& lastUser) {
    LoadBatchUser(archive, lastUser, HolderTexts);
    return {lastUser, archive.Load<VObj::CTime>()};
}

bool IsSameHolder(const CBatchEvent& a, const CBatchEvent& b) {
    return a == b && (&a.User() == &b.User() || a.User().sessionId == b.User().sessionId);
}

const CBatchEvent* CPageLockTable::Find(CPageId page) const {
    const auto place = places.find(page.value);
    return place != places.end() ? &locks[place->second].holder : nullptr;
}

void CPageLockTable::Add(CPageId page, const CBatchEvent& holder) {
    Verify(places.emplace(page.value, locks.size()).second);
    firstMoved = std::min(firstMoved, locks.size());
    locks.push_back({page, holder});
}

/// The last lock of the same size moves into the gap, and those behind it move up.
void CPageLockTable::Remove(CPageId page) {
    const auto place = places.find(page.value);
    Verify(place != places.end());
    const std::size_t gap = place->second;
    std::size_t moved = locks.size() - 1;
    while (moved > gap && locks[moved].size != locks[gap].size) {
        --moved;
    }
    places.erase(place);
    if (moved > gap) {
        locks[gap] = std::move(locks[moved]);
        places[locks[gap].page.value] = gap;
        changedPlaces.insert(gap);
    }
    locks.erase(locks.begin() + static_cast<std::ptrdiff_t>(moved));
    for (std::size_t next = moved; next < locks.size(); ++next) {
        places[locks[next].page.value] = next;
    }
    firstMoved = std::min(firstMoved, moved);
}

void CPageLockTable::Clear() {
    *this = CPageLockTable();
}

void CPageLockTable::Store(VObj::CArchive& archive, bool isWhole) {
    archive.SerializeCount(locks.size());
    int64_t position = archive.Position();
    const auto goToPosition = [&] {
        if (archive.Position() != position) {
            archive.Seek(position);
        }
    };
    for (std::size_t place = 0; place < locks.size(); ++place) {
        CLock& lock = locks[place];
        if (isWhole || place >= firstMoved || changedPlaces.contains(place)) {
            goToPosition();
            archive.Store(lock.page);
            StoreHolder(archive, lock.holder);
            lock.size = archive.Position() - position;
        }
        position += lock.size;
    }
    goToPosition();
    changedPlaces.clear();
    firstMoved = locks.size();
}

CPageLockTable::CDifference CPageLockTable::Load(VObj::CArchive& archive, std::shared_ptr<const CBatchUser>& lastUser) {
    constexpr std::size_t leastSize = 15;
    VObj::CArray<CLock> stored(archive.SerializeCount(0, leastSize));
    CDifference difference;
    for (std::size_t place = 0; place < stored.size(); ++place) {
        CLock& lock = stored[place];
        const int64_t start = archive.Position();
        archive.Serialize(lock.page);
        lock.holder = LoadHolder(archive, lastUser);
        archive.Check(!lock.holder.Time().IsNull());
        lock.size = archive.Position() - start;
        const bool isKnown =
            place < locks.size() && locks[place].page == lock.page && IsSameHolder(locks[place].holder, lock.holder);
        if (!isKnown) {
            difference.after.emplace(lock.page, lock.holder);
            if (place < locks.size()) {
                difference.before.emplace(locks[place].page, locks[place].holder);
            }
        }
    }
    for (std::size_t place = stored.size(); place < locks.size(); ++place) {
        difference.before.emplace(locks[place].page, locks[place].holder);
    }
    if (!difference.before.empty() || !difference.after.empty()) {
        FindPlaces(archive, stored);
    }
    locks = std::move(stored);
    changedPlaces.clear();
    firstMoved = locks.size();
    // Some have only moved.
    for (auto lock = difference.before.begin(); lock != difference.before.end();) {
        const auto same = difference.after.find(lock->first);
        if (same != difference.after.end() && IsSameHolder(lock->second, same->second)) {
            difference.after.erase(same);
            lock = difference.before.erase(lock);
        } else {
            ++lock;
        }
    }
    return difference;
}

void CPageLockTable::FindPlaces(const VObj::CArchive& archive, const VObj::CArray<CLock>& newLocks) {
    std::unordered_map<uint32_t, std::size_t> newPlaces;
    newPlaces.reserve(newLocks.size());
    for (std::size_t place = 0; place < newLocks.size(); ++place) {
        archive.Check(newPlaces.emplace(newLocks[place].page.value, place).second);
    }
    places = std::move(newPlaces);
}

}  // namespace Kavari
