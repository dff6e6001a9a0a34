#include "Document/Batch/BatchFolderExclusiveLock.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CBatchFolderExclusiveLock::Enter() {
    NotBuiltYet();
}

bool CBatchFolderExclusiveLock::TryEnter() {
    NotBuiltYet();
}

void CBatchFolderExclusiveLock::Leave() {
    NotBuiltYet();
}

bool CBatchFolderExclusiveLock::IsNotConcurrentlyAccessed() const {
    NotBuiltYet();
}

void CBatchFolderExclusiveLock::CheckNotConcurrentlyAccessed() const {
    NotBuiltYet();
}

}  // namespace Kavari
