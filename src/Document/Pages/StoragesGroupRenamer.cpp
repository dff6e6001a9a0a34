#include "Document/Pages/StoragesGroupRenamer.h"

#include "Document/Batch/Batch.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pdf/SourcePdfs.h"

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

void CStoragesGroupRenamer::Run() {
    CBatchPages& pages = document.Pages();
    const CPageId temporaryId = pages.GetNextId();
    const VObj::CArray<CStorageMove> ordered = OrderStorageMoves(moves, temporaryId);
    if (std::ranges::any_of(ordered, [&](const CStorageMove& move) { return move.to == temporaryId; })) {
        pages.SkipIds(temporaryId);  // what a killed process leaves there is no lost page
        document.Store();
    }
    std::ranges::for_each(ordered, [this](const CStorageMove& move) { Move(move); });
}

/// Until the header names the new place, the data are in the old one as well.
void CStoragesGroupRenamer::Move(const CStorageMove& move) {
    const auto source = document.Pages().CreatePageStorage(move.from, 0);
    const auto target = document.Pages().CreatePageStorage(move.to, 0);
    VObj::CRollback removing([&] { target->Remove(CPageDataTypes::All()); });
    target->CopyFrom(*source, CPageDataTypes::All(), false);
    ChangeId(move);
    VObj::CRollback returning([&] { ChangeId({move.to, move.from}); });
    document.Store();
    returning.Commit();
    removing.Commit();
    source->Remove(CPageDataTypes::All());
}

void CStoragesGroupRenamer::ChangeId(const CStorageMove& move) {
    const std::map<CPageId, CPageId> newIds{{move.from, move.to}};
    document.Pages().RemapPageIds(newIds);
    document.ChangeSourcePdfs().ChangeIds(newIds);
}

}  // namespace Kavari
