#include "Document/Pages/BatchPages.h"
#include "Document/Add/PageCreateData.h"
#include "Document/Batch/BatchLock.h"
#include "Document/NotBuiltYet.h"
#include "Document/Page/BatchPagesJointDataStorage.h"
#include "Document/Pages/BatchPagesPersistentData.h"

namespace Kavari {

CBatchPages::CBatchPages(CBatch& owningDocument) : document(owningDocument) {
    NotBuiltYet();
}

CBatchPages::~CBatchPages() {
    NotBuiltYet();
}

IDocumentPage* CBatchPages::GetAt(int32_t index) const {
    NotBuiltYet();
}

void CBatchPages::LockAndUnlockPages(const CDocumentPagesArray& toLock, const CDocumentPagesArray& toUnlock) {
    NotBuiltYet();
}

CDocumentPagesArray CBatchPages::GetAllPages() const {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPage> CBatchPages::FindPage(int32_t number) const {
    NotBuiltYet();
}

void CBatchPages::DeletePages(const CDocumentPagesArray& deletedPages) {
    NotBuiltYet();
}

void CBatchPages::RenumberPages(const VObj::CArray<CPageNewNumber>& newNumbers) {
    NotBuiltYet();
}

void CBatchPages::MovePages(const CDocumentPagesArray& movedPages, const IDocumentPage* behind) {
    NotBuiltYet();
}

void CBatchPages::RenumberSequentially() {
    NotBuiltYet();
}

void CBatchPages::ReserveNumbers(int32_t first, int32_t count) {
    NotBuiltYet();
}

void CBatchPages::ClearPagesErrors(const CDocumentPagesArray& editedPages) {
    NotBuiltYet();
}

void CBatchPages::SetPagesMarkEvent(const CDocumentPagesArray& editedPages, bool isMarked) {
    NotBuiltYet();
}

void CBatchPages::SetPagesExportEvent(const CDocumentPagesArray& editedPages, bool isExported) {
    NotBuiltYet();
}

IDocument& CBatchPages::GetDocument() {
    NotBuiltYet();
}

const CBatchLocks& CBatchPages::GetLocks() {
    NotBuiltYet();
}

const CBatchSourceImagesCollection& CBatchPages::GetSourceImages() {
    NotBuiltYet();
}

const IDocumentDebugOptions& CBatchPages::GetDebugOptions() {
    NotBuiltYet();
}

void CBatchPages::OnPageChanged(CBatchPage& page, CPageChanges kinds) {
    NotBuiltYet();
}

int32_t CBatchPages::ResolveStorageMode(const VObj::COptional<int32_t>& chosen) {
    NotBuiltYet();
}

VObj::CPtr<IBatchPageDataStorage> CBatchPages::CreatePageStorage(CPageId id, int32_t storageMode) {
    NotBuiltYet();
}

VObj::CPtr<VObj::IObject> CBatchPages::HoldSourceImage(const VObj::CGuid& id) {
    NotBuiltYet();
}

CBatchPage* CBatchPages::GetPageById(CPageId id) const {
    NotBuiltYet();
}

CBatchPage* CBatchPages::FindPageById(CStoredPageId id) const {
    NotBuiltYet();
}

VObj::CPtr<CBatchPage> CBatchPages::CreatePage(const VObj::COptional<int32_t>& number, const CPageCreateData& data) {
    NotBuiltYet();
}

void CBatchPages::LockAndUnlockPages(const CBatchPagesArray& toLock, const CBatchPagesArray& toUnlock) {
    NotBuiltYet();
}

void CBatchPages::CheckPagesNotLockedByOthers(const CBatchPagesArray& checkedPages) {
    NotBuiltYet();
}

bool CBatchPages::HasLockedPages() const {
    NotBuiltYet();
}

bool CBatchPages::HasHeldLocks() const {
    NotBuiltYet();
}

void CBatchPages::AddCopiedPages(const VObj::CArray<CBatchPageAttributes>& records, const CBatchPages& source) {
    NotBuiltYet();
}

VObj::CPtr<CBatchPage> CBatchPages::RestorePageFromStorage(CPageId id, VObj::CPtr<IBatchPageDataStorage> storage) {
    NotBuiltYet();
}

VObj::CPtr<CBatchPage> CBatchPages::RebuildPageFromStorage(CPageId id, VObj::CPtr<IBatchPageDataStorage> storage,
                                                           CPageDataTypes items) {
    NotBuiltYet();
}

void CBatchPages::RemapPageIds(const std::map<CPageId, CPageId>& newIds) {
    NotBuiltYet();
}

void CBatchPages::MakeStoredIdsUnique() {
    NotBuiltYet();
}

void CBatchPages::SerializePages(VObj::CArchive& archive, int32_t documentVersion) {
    NotBuiltYet();
}

void CBatchPages::ForgetFile() {
    NotBuiltYet();
}

void CBatchPages::DetachAllPages() {
    NotBuiltYet();
}

void CBatchPages::MoveJointStorage() {
    NotBuiltYet();
}

void CBatchPages::CloseJointStorage() {
    NotBuiltYet();
}

}  // namespace Kavari
