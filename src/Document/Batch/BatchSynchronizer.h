#pragma once

#include "Document/Batch/Batch.h"

namespace Kavari {

/// Keeps the pages of a document and what lies in its folder in step. Used for one operation, under the document's
/// lock.
class CBatchSynchronizer {
public:
    explicit CBatchSynchronizer(CBatch& synchronizedDocument) noexcept : document(synchronizedDocument) {}

    /// Whether every page has the id of its place in the list, from 0 up, and its data the folder of that name.
    bool IsSynchronized() const;
    /// Makes it so. After a failure the data are where they were.
    void SynchronizeStorages();

    /// Fills the pages of a document without a header from what is in its folder, in the order of the ids. A page that
    /// cannot be restored is a warning, and what is left of it stays in the folder "restore".
    void RestoreFromFolders();

private:
    CBatch& document;
};

}  // namespace Kavari
