#include "Document/Page/BatchPagesJointDataStorage.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

bool CBatchPagesJointDataStorage::Has(TStorageInternalDataType type, CPageId page) {
    NotBuiltYet();
}

VObj::CPtr<CBufferedObject> CBatchPagesJointDataStorage::Read(TStorageInternalDataType type, CPageId page) {
    NotBuiltYet();
}

void CBatchPagesJointDataStorage::Write(TStorageInternalDataType type, CPageId page, const CBufferedObject& item) {
    NotBuiltYet();
}

void CBatchPagesJointDataStorage::Delete(CPageId page, CStorageInternalDataTypes types) {
    NotBuiltYet();
}

void CBatchPagesJointDataStorage::Close() {
    NotBuiltYet();
}

void CBatchPagesJointDataStorage::CopyTo(VObj::CUnicodeStringView otherFolder) {
    NotBuiltYet();
}

}  // namespace Kavari
