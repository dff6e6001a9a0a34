#include "Document/Batch/BatchSynchronizer.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

bool CBatchSynchronizer::IsSynchronized() const {
    NotBuiltYet();
}

void CBatchSynchronizer::SynchronizeStorages() {
    NotBuiltYet();
}

void CBatchSynchronizer::RestoreFromFolders() {
    NotBuiltYet();
}

}  // namespace Kavari
