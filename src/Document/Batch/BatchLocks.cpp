#include "Document/Batch/BatchLocks.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

void CBatchLocks::OpenSession() {
    NotBuiltYet();
}

void CBatchLocks::CloseSession() {
    NotBuiltYet();
}

const VObj::CUnicodeString& CBatchLocks::GetSessionId() const {
    NotBuiltYet();
}

void CBatchLocks::UpdateSessionLockFile() {
    NotBuiltYet();
}

bool CBatchLocks::IsSessionLockFileValid() const {
    NotBuiltYet();
}

CBatchEvent CBatchLocks::MakeEvent() const {
    NotBuiltYet();
}

bool CBatchLocks::IsLocked(const CBatchLockKey& key) const {
    NotBuiltYet();
}

bool CBatchLocks::IsLockedBySession(const CBatchLockKey& key) const {
    NotBuiltYet();
}

CBatchEvent CBatchLocks::GetLockRecord(const CBatchLockKey& key) const {
    NotBuiltYet();
}

void CBatchLocks::AddLock(const CBatchLockKey& key) {
    NotBuiltYet();
}

void CBatchLocks::RemoveLock(const CBatchLockKey& key) {
    NotBuiltYet();
}

void CBatchLocks::RemoveStaleLocks() {
    NotBuiltYet();
}

VObj::CArray<CPageId> CBatchLocks::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void CBatchLocks::ForgetFile() {
    NotBuiltYet();
}

}  // namespace Kavari
