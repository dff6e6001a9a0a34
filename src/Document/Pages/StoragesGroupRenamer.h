#pragma once

#include <Kavari/PageIds.h>

#include <map>
#include <set>

namespace Kavari {

class CBatch;

struct CStorageMove {
    CPageId from;
    CPageId to;

    friend bool operator==(const CStorageMove&, const CStorageMove&) = default;
};

/// Brings moves into an order in which each one ends at an id that is free by then. A ring of them begins with a move
/// to the temporary id, which must be neither in use nor an end of any move.
VObj::CArray<CStorageMove> OrderStorageMoves(const std::map<CPageId, CPageId>& moves, CPageId temporaryId);

/// Gives the data of many pages the places of other ids, all at once. The pages keep their ids: those are the caller's
/// affair (`CBatchPages::RemapPageIds`). Nobody may use the pages meanwhile.
class CStoragesGroupRenamer {
public:
    explicit CStoragesGroupRenamer(CBatch& renamedDocument) noexcept : document(renamedDocument) {}
    CStoragesGroupRenamer(const CStoragesGroupRenamer&) = delete;
    CStoragesGroupRenamer& operator=(const CStoragesGroupRenamer&) = delete;

    /// Raises the user exception when one of the two has a move already.
    void Add(CPageId from, CPageId to);
    const std::map<CPageId, CPageId>& GetMoves() const noexcept { return moves; }

    /// When a move fails, those before it are taken back.
    void Run();
    /// Takes all back.
    void Revert();

private:
    CBatch& document;
    std::map<CPageId, CPageId> moves;
    std::set<CPageId> targets;
    VObj::CArray<CStorageMove> finished;

    CPageId FindTemporaryId() const;
    void Move(const CStorageMove& move);
};

}  // namespace Kavari
