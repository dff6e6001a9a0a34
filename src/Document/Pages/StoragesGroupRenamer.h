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

/// Gives pages other ids, and their data the places of these. Each page is stored with its new id before the next one's
/// turn comes: whatever stops a run leaves all pages with their own data, some under their old ids. The document must
/// be locked once, and nobody may use the pages meanwhile.
class CStoragesGroupRenamer {
public:
    explicit CStoragesGroupRenamer(CBatch& renamedDocument) noexcept : document(renamedDocument) {}
    CStoragesGroupRenamer(const CStoragesGroupRenamer&) = delete;
    CStoragesGroupRenamer& operator=(const CStoragesGroupRenamer&) = delete;

    /// Raises the user exception when one of the two has a move already.
    void Add(CPageId from, CPageId to);
    void Run();

private:
    CBatch& document;
    std::map<CPageId, CPageId> moves;
    std::set<CPageId> targets;

    void Move(const CStorageMove& move);
    void ChangeId(const CStorageMove& move);
};

}  // namespace Kavari
