#include "Document/Pages/StoragesGroupRenamer.h"

#include "Document/Batch/Batch.h"
#include "Document/Pages/BatchPages.h"

#include <ranges>

namespace Kavari {

VObj::CArray<CStorageMove> OrderStorageMoves(const std::map<CPageId, CPageId>& moves, CPageId temporaryId) {
    VObj::CArray<CStorageMove> ordered;
    std::set<CPageId> done;
    for (const auto& [first, target] : moves) {
        if (first == target || done.contains(first)) {
            continue;
        }
        // Whatever is where a move ends must go first.
        VObj::CArray<CStorageMove> chain;
        auto next = moves.find(first);
        while (next != moves.end() && done.insert(next->first).second) {
            chain.push_back({next->first, next->second});
            next = moves.find(next->second);
        }
        if (chain.back().to == first) {
            ordered.push_back({first, temporaryId});
            chain.front().from = temporaryId;
        }
        ordered.insert(ordered.end(), chain.rbegin(), chain.rend());
    }
    return ordered;
}

void CStoragesGroupRenamer::Add(CPageId from, CPageId to) {
    if (moves.contains(from) || targets.contains(to)) {
        VObj::ThrowUserException();
    }
    moves.emplace(from, to);
    targets.insert(to);
}

CPageId CStoragesGroupRenamer::FindTemporaryId() const {
    CPageId id{0xFFFFFFFE};
    while (document.Pages().GetPageById(id) != nullptr || moves.contains(id) || targets.contains(id)) {
        --id.value;
    }
    return id;
}

void CStoragesGroupRenamer::Run() {
    VObj::CRollback reverting([this] { Revert(); });
    for (const CStorageMove& move : OrderStorageMoves(moves, FindTemporaryId())) {
        Move(move);
    }
    reverting.Commit();
}

/// Stops at the first move that fails: going on would put data where others still are.
void CStoragesGroupRenamer::Revert() {
    for (const CStorageMove& move : std::exchange(finished, {}) | std::views::reverse) {
        Move({move.to, move.from});
    }
    finished.clear();
}

void CStoragesGroupRenamer::Move(const CStorageMove& move) {
    const auto source = document.Pages().CreatePageStorage(move.from, 0);
    const auto target = document.Pages().CreatePageStorage(move.to, 0);
    const CPageDataTypes all = CPageDataTypes::All();
    VObj::CRollback removing([&] { target->Remove(GetJointStorageDataTypes()); });
    const CPageDataTypes moved = target->CopyFrom(*source, all, true);
    removing.Commit();
    finished.push_back(move);
    source->Remove(all - moved);
}

}  // namespace Kavari
