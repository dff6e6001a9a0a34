#pragma once

#include "Document/Batch/Batch.h"

#include <set>

namespace Kavari {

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

    /// Data in the document's folder that its header does not name.
    struct CUnnamedData {
        /// The header gives ids above all that it ever knew. So pages with such ids are of changes that it lacks,
        std::set<CPageId> lostPages;
        /// unless a killed process had only begun to make them,
        std::set<CPageId> unfinishedPages;
        /// and the others were deleted.
        std::set<CPageId> deletedPages;
        VObj::CArray<VObj::CUnicodeString> scans;
        /// Folders of pages of which nothing was ever finished.
        VObj::CArray<VObj::CUnicodeString> abandonedFolders;
    };
    CUnnamedData FindUnnamedData() const;
    /// No new page gets the id of a lost or unfinished one.
    void SkipIds(const CUnnamedData& unnamed);
    /// The same, and has the lost pages come last in the list, with a warning.
    void RestorePages(const CUnnamedData& unnamed);
    /// Has the data go once no crash can bring back a header that names them.
    void Remove(const CUnnamedData& unnamed);
    /// The same for what killed processes had begun to store for pages that are there, now.
    void RemoveLeftoversOfPages();

    /// Completes the list of pages of a locked document, whose header is lost or lacks changes, from the data in its
    /// folder: lost pages come last, in the order of their ids, and all get the items that are theirs.
    ///
    /// What cannot become a page moves to the folder "restore": what is damaged as a whole, with a warning, and scans
    /// that no page refers to. Nothing else moves, so that this can begin anew after it was interrupted. Damaged items
    /// of a page only count as missing.
    void RestoreFromFolders();

private:
    CBatch& document;

    void SetDamagedContainersAside();
    void AdoptItems();
    void RestorePage(CPageId id);
    void SetScansAside();
    void SetAside(VObj::CUnicodeStringView path) const;
};

}  // namespace Kavari
