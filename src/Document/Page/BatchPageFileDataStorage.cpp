#include "Document/Page/BatchPageFileDataStorage.h"
#include "Document/NotBuiltYet.h"
#include "Document/Page/BatchPageAttributes.h"

namespace Kavari {

VObj::CPtr<CBufferedObject> CBatchPageFileDataStorage::GetItemBuffered(TDocumentPageDataType type) {
    NotBuiltYet();
}

void CBatchPageFileDataStorage::SetItemBuffered(TDocumentPageDataType type, const CBufferedObject& item) {
    NotBuiltYet();
}

CBatchPageAttributesBase CBatchPageFileDataStorage::LoadRestoreAttributes() {
    NotBuiltYet();
}

void CBatchPageFileDataStorage::SaveRestoreAttributes(const CBatchPageAttributesBase& attributes) {
    NotBuiltYet();
}

VObj::CUnicodeString CBatchPageFileDataStorage::GetImageFolderPath() const {
    NotBuiltYet();
}

CPageDataTypes CBatchPageFileDataStorage::CopyFrom(IBatchPageDataStorage& source, CPageDataTypes types, bool mayMove) {
    NotBuiltYet();
}

void CBatchPageFileDataStorage::Remove(CPageDataTypes types) {
    NotBuiltYet();
}

CExistingPageStorage OpenExistingPageStorage(VObj::CUnicodeStringView folder, CPageId page,
                                             VObj::CPtr<CBatchPagesJointDataStorage> joint) {
    NotBuiltYet();
}

VObj::CUnicodeString GetPageFolderName(CPageId page) {
    NotBuiltYet();
}

VObj::COptional<CPageId> FindPageOfFolder(VObj::CUnicodeStringView name) {
    NotBuiltYet();
}

}  // namespace Kavari
