#pragma once

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageArrays.h"

#include <unordered_map>

namespace Kavari {

/// A page of an operation.
///
///     Waiting     its turn is yet to come
///     Submitted   in work: its task is in the queue, or the operation has just made the page
///     Completed   done, or it needed nothing
///     Removed     it has left the operation
enum class TOperationPageState { Waiting, Submitted, Completed, Removed };

/// Which pages an operation has, and how far each is. A step takes no longer for many pages than for few. Pages are
/// told by their places, which never change.
class COperationPages {
public:
    using EState = TOperationPageState;
    static constexpr std::size_t None = SIZE_MAX;

    std::size_t GetCount() const noexcept { return records.size(); }
    int32_t GetCount(EState state) const noexcept { return counts[static_cast<std::size_t>(state)]; }
    CBatchPage& GetPage(std::size_t place) const { return *records[place].page; }
    EState GetState(std::size_t place) const { return records[place].state; }

    /// Passes over a page that is there already.
    void Add(CBatchPage& page, EState state);
    std::size_t Find(const CBatchPage& page) const;
    /// The first waiting page from the place on.
    std::size_t FindWaiting(std::size_t from);
    VObj::CArray<std::size_t> FindAll(EState state) const;
    /// A page that is removed may be added again, which gives it another place.
    void SetState(std::size_t place, EState state);

    /// The task was made of what the page is like now.
    void SetTask(std::size_t place, uint32_t taskId);
    /// Whether somebody has edited the page since its task was made: whoever has this document open may lock it, too.
    bool WasEdited(std::size_t place) const;
    /// A task that belongs to no page in work is an internal error.
    std::size_t FindTask(uint32_t taskId) const;
    VObj::COptional<uint32_t> GetTask(std::size_t place) const { return records[place].taskId; }
    void RemoveTask(std::size_t place);

    /// The page comes before those that nobody asked for. The queue has the latest one go first.
    void Prioritize(std::size_t place, bool dedicate);
    const VObj::CArray<std::size_t>& GetPriorities() const noexcept { return priorities; }
    bool IsDedicated(std::size_t place) const { return records[place].isDedicated; }

private:
    /// What tells of edits: those of the picture, the layout and the texts, and whether texts wait to be stored.
    using CEdits = std::tuple<CBatchEvent, CBatchEvent, CBatchEvent, bool>;

    struct CRecord {
        VObj::CPtr<CBatchPage> page;
        EState state;
        VObj::COptional<uint32_t> taskId;
        CEdits editsBefore;
        bool isDedicated = false;
    };

    VObj::CArray<CRecord> records;
    std::array<int32_t, 4> counts{};
    std::unordered_map<const CBatchPage*, std::size_t> places;
    std::unordered_map<uint32_t, std::size_t> tasks;
    VObj::CArray<std::size_t> priorities;
    /// No page before this one is waiting.
    std::size_t firstWaiting = 0;

    static CEdits GetEdits(const CBatchPage& page);
};

}  // namespace Kavari
