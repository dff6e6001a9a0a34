#pragma once

#include "Foundation/Serialization/FastSerializeHelper.h"

#include <Kavari/PageIds.h>

#include <map>
#include <set>
#include <unordered_map>

namespace Kavari {

using CPageNumbers = std::map<CPageId, int32_t>;

/// Hands out page ids and keeps the number of every page: a table of the document's header, changed under the
/// document's lock. Every page has one number, and no two have the same.
///
/// Adding and removing cost the same however many pages there are. A change writes only the pairs that it concerns: in
/// memory and in the file they keep their places.
class CPageNumbersManager {
public:
    static constexpr int32_t HighestNumber = 99'999'999;

    int32_t GetCount() const noexcept { return static_cast<int32_t>(pairs.size()); }
    bool HasPage(CPageId page) const { return places.contains(page.value); }
    /// The page must be there.
    int32_t GetPageNumber(CPageId page) const;
    /// Nothing when no page has the number.
    VObj::COptional<CPageId> FindPage(int32_t number) const;
    /// 0 without pages.
    int32_t GetLastPageNumber() const noexcept { return ids.empty() ? 0 : ids.rbegin()->first; }
    /// In the order of the numbers.
    const std::map<int32_t, CPageId>& GetPagesByNumber() const noexcept { return ids; }

    /// For the next page. It is used up when the page is added.
    CPageId GetNextId() const noexcept { return nextId; }
    /// Neither the page nor the number must be there.
    void AddPage(CPageId page, int32_t number);
    void RemovePage(CPageId page);
    /// Gives pages other numbers, all at once. None may belong to another page afterwards.
    void SetNumbers(const CPageNumbers& numbers);
    /// Gives pages other ids, all at once; they keep their numbers.
    void ChangeIds(const std::map<CPageId, CPageId>& newIds);
    /// Forgets all pages; ids start at 0 again.
    void Reset();

    /// Reads or writes the table. Answers the pages that were there before and have got another number.
    VObj::CArray<CPageId> Serialize(VObj::CArchive& archive);
    /// The header's content is not what it was here: the table is read or written as a whole next time.
    void ForgetFile() noexcept {
        record.ForgetPlace();
        record.MarkChanged();
    }

private:
    struct CPair {
        CPageId page;
        int32_t number = 0;

        void Serialize(VObj::CArchive& archive) { archive.Serialize(page, number); }
        friend bool operator==(const CPair&, const CPair&) = default;
    };

    CFastSerializeHelper record;
    CPageId nextId;
    /// As they stand in the file.
    VObj::CArray<CPair> pairs;
    /// Where the pair of each page is.
    std::unordered_map<uint32_t, std::size_t> places;
    /// By number.
    std::map<int32_t, CPageId> ids;
    /// Of the pairs that the file does not have yet.
    std::set<std::size_t> changedPlaces;

    void MarkChanged(std::size_t place);
    bool TryReplacePairs(VObj::CArray<CPair> newPairs);
    void Store(VObj::CArchive& archive, bool isWhole);
    VObj::CArray<CPageId> Load(VObj::CArchive& archive);
};

}  // namespace Kavari
