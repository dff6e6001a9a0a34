/// The stored form, which FastSerializeHelper.cpp describes the start of:
///
///     next id   uint32, above all ids, up to 2147483647
///     pages     count int32, for each: id uint32, number int32, from 1 to 99999999

#include "Document/Pages/PageNumbersManager.h"

namespace Kavari {

using VObj::Verify;

namespace {

// Ids stay below this, so that the id after the highest one still fits.
constexpr uint32_t HighestNextId = std::numeric_limits<int32_t>::max();

}  // namespace

int32_t CPageNumbersManager::GetPageNumber(CPageId page) const {
    const auto place = places.find(page.value);
    Verify(place != places.end());
    return pairs[place->second].number;
}

VObj::COptional<CPageId> CPageNumbersManager::FindPage(int32_t number) const {
    const auto page = ids.find(number);
    return page != ids.end() ? VObj::COptional<CPageId>(page->second) : std::nullopt;
}

void CPageNumbersManager::AddPage(CPageId page, int32_t number) {
    Verify(page.value < HighestNextId && number > 0 && !HasPage(page) && !ids.contains(number));
    const std::size_t place = pairs.size();
    pairs.push_back({page, number});
    places.emplace(page.value, place);
    ids.emplace(number, page);
    MarkChanged(place);
    // An id above the next one may be added too, and the next id then jumps past it: with 5 as the
    // next, adding 9 makes it 10.
    nextId = std::max(nextId, CPageId{page.value + 1});
}

/// The last pair moves into the gap.
void CPageNumbersManager::RemovePage(CPageId page) {
    const auto place = places.find(page.value);
    Verify(place != places.end());
    const std::size_t gap = place->second;
    MarkChanged(gap);
    ids.erase(pairs[gap].number);
    // The last pair's page is pointed to the gap before the removed page is erased. When both are
    // the same page, the other order would find no entry here.
    places.at(pairs.back().page.value) = gap;
    places.erase(place);
    pairs[gap] = pairs.back();
    pairs.pop_back();
    // The last place is gone, and a mark left on it would make Store read past the end. With five
    // pairs, removing the one at place 1 brings the pair from place 4 there: 1 stays marked, 4
    // does not.
    changedPlaces.erase(pairs.size());
}

void CPageNumbersManager::SetNumbers(const CPageNumbers& numbers) {
    // The numbers are set in a copy, because only the final state must be free of duplicates.
    VObj::CArray<CPair> newPairs = pairs;
    for (const auto& [page, number] : numbers) {
        Verify(HasPage(page) && number > 0);
        const std::size_t place = places.at(page.value);
        newPairs[place].number = number;
        MarkChanged(place);
    }
    Verify(TryReplacePairs(std::move(newPairs)));
}

void CPageNumbersManager::ChangeIds(const std::map<CPageId, CPageId>& newIds) {
    VObj::CArray<CPair> newPairs = pairs;
    CPageId newNextId = nextId;
    for (const auto& [oldId, newId] : newIds) {
        Verify(HasPage(oldId) && newId.value < HighestNextId);
        // The index still has the old ids here, whatever the copy already says, so pages can also
        // swap their ids.
        const std::size_t place = places.at(oldId.value);
        newPairs[place].page = newId;
        newNextId = std::max(newNextId, CPageId{newId.value + 1});
        MarkChanged(place);
    }
    Verify(TryReplacePairs(std::move(newPairs)));
    nextId = newNextId;
}

void CPageNumbersManager::Reset() {
    nextId = {};
    pairs.clear();
    places.clear();
    ids.clear();
    changedPlaces.clear();
    ForgetFile();
}

void CPageNumbersManager::MarkChanged(std::size_t place) {
    changedPlaces.insert(place);
    record.MarkChanged();
}

/// Does nothing and answers false when two pages would have the same id or number.
bool CPageNumbersManager::TryReplacePairs(VObj::CArray<CPair> newPairs) {
    // The pairs are untouched until the end, so both indexes can be built again from them, after a
    // duplicate as well as after an exception.
    VObj::CRollback restoring([this] {
        places.clear();
        ids.clear();
        for (std::size_t place = 0; place < pairs.size(); ++place) {
            places.emplace(pairs[place].page.value, place);
            ids.emplace(pairs[place].number, pairs[place].page);
        }
    });
    // Most of a large table stays as it is.
    const std::size_t common = std::min(pairs.size(), newPairs.size());
    const auto stays = [&](std::size_t place) { return place < common && pairs[place] == newPairs[place]; };
    // All old entries go before the first new one comes. If two pages swap numbers 1 and 2, adding
    // 2 for the first would otherwise hit the entry of the second.
    for (std::size_t place = 0; place < pairs.size(); ++place) {
        if (!stays(place)) {
            places.erase(pairs[place].page.value);
            ids.erase(pairs[place].number);
        }
    }
    for (std::size_t place = 0; place < newPairs.size(); ++place) {
        const auto [page, number] = newPairs[place];
        if (!stays(place) && !(places.emplace(page.value, place).second && ids.emplace(number, page).second)) {
            return false;
        }
    }
    pairs = std::move(newPairs);
    restoring.Commit();
    return true;
}

VObj::CArray<CPageId> CPageNumbersManager::Serialize(VObj::CArchive& archive) {
    using EContent = CFastSerializeHelper::EContent;
    VObj::CArray<CPageId> renumbered;
    record.Serialize(archive, CFastSerializeHelper::EGrowth::Doubling, [&](EContent content) {
        if (archive.IsStoring()) {
            Store(archive, content == EContent::Moved);
        } else {
            renumbered = Load(archive);
        }
        // Memory and file agree now. When writing or reading throws, this is not reached and the
        // marks stay.
        changedPlaces.clear();
    });
    return renumbered;
}

void CPageNumbersManager::Store(VObj::CArchive& archive, bool isWhole) {
    archive.Serialize(nextId);
    archive.SerializeCount(pairs.size());
    const int64_t start = archive.Position();
    const auto goTo = [&](std::size_t place) {
        // A stored pair takes 8 bytes, and the size in memory must agree with that: place 3 is at
        // start + 24.
        const int64_t position = start + static_cast<int64_t>(place * sizeof(CPair));
        if (archive.Position() != position) {
            archive.Seek(position);
        }
    };
    if (isWhole) {
        for (CPair& pair : pairs) {
            archive.Serialize(pair);
        }
    } else {
        for (const std::size_t place : changedPlaces) {
            goTo(place);
            archive.Serialize(pairs[place]);
        }
    }
    // Leaves the archive behind the whole table, also when the last pair written was not the last
    // one there is.
    goTo(pairs.size());
}

VObj::CArray<CPageId> CPageNumbersManager::Load(VObj::CArchive& archive) {
    const auto storedNextId = archive.Load<CPageId>();
    archive.Check(storedNextId.value <= HighestNextId);
    VObj::CArray<CPair> stored(archive.SerializeCount(0, sizeof(CPair)));
    VObj::CArray<CPageId> renumbered;
    for (CPair& pair : stored) {
        archive.Serialize(pair);
        archive.Check(pair.page < storedNextId && pair.number > 0 && pair.number <= HighestNumber);
        // This compares with the table as it was, which is replaced after the loop. A page with
        // number 5 here and 7 in the archive is reported; a page that is new here is not.
        if (HasPage(pair.page) && GetPageNumber(pair.page) != pair.number) {
            renumbered.push_back(pair.page);
        }
    }
    // This also refuses an id or a number that occurs twice. The next id is set after it, so that
    // it changes together with the pairs.
    archive.Check(TryReplacePairs(std::move(stored)));
    nextId = storedNextId;
    return renumbered;
}

}  // namespace Kavari
