#pragma once

#include "Document/Batch/Batch.h"

namespace Kavari {

class CBatchPagesJointDataStorage;

/// Keeps the pages of a document and what lies in its folder in step. Used for one operation, with the folder held
/// exclusively.
class CBatchSynchronizer {
public:
    explicit CBatchSynchronizer(CBatch& synchronizedDocument) noexcept : document(synchronizedDocument) {}

    /// Whether every page has the id of its place in the list, from 0 up, and its data the folder of that name.
    bool IsSynchronized() const;
    /// Makes it so. Takes the document's lock, which must be free, to store the new ids: when that or a move fails, the
    /// data return to where they were. A page that is in use raises ERR_KV_SOME_PAGES_ARE_LOCKED first.
    void SynchronizeStorages();

    /// Fills the empty list of pages of a locked document, whose header is lost, from the data in its folder, in the
    /// order of the ids. Nothing is moved but what is damaged as a whole, with a warning, to the folder "restore"; so
    /// it can begin anew after it was interrupted. Damaged items of a page only count as missing.
    void RestoreFromFolders();

private:
    CBatch& document;

    std::set<CPageId> FindJointPages(CBatchPagesJointDataStorage& joint) const;
    void SetAside(VObj::CUnicodeStringView path) const;
};

}  // namespace Kavari
