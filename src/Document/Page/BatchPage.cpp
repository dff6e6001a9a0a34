#include "Document/Page/BatchPage.h"
#include "Document/Add/PageCreateData.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

CBatchPage::CBatchPage(IBatchPageOwner& pageOwner, const CBatchPageAttributes& record,
                       VObj::CPtr<IBatchPageDataStorage> pageStorage) {
    NotBuiltYet();
}

CBatchPage::~CBatchPage() {
    NotBuiltYet();
}

VObj::CPtr<CBatchPage> CBatchPage::CreateNew(IBatchPageOwner& pageOwner, CPageId id, const CPageCreateData& data,
                                             VObj::CPtr<IBatchPageDataStorage> pageStorage, CPageDataTypes items) {
    NotBuiltYet();
}

VObj::CPtr<CBatchPage> CBatchPage::CreateFromAttributes(IBatchPageOwner& pageOwner, const CBatchPageAttributes& record,
                                                        VObj::CPtr<IBatchPageDataStorage> pageStorage,
                                                        CPageDataTypes items) {
    NotBuiltYet();
}

VObj::CPtr<CBatchPage> CBatchPage::CreateFromStorage(IBatchPageOwner& pageOwner, CPageId id,
                                                     VObj::CPtr<IBatchPageDataStorage> pageStorage) {
    NotBuiltYet();
}

IDocument& CBatchPage::GetDocument() const {
    NotBuiltYet();
}

int32_t CBatchPage::GetIndex() const {
    NotBuiltYet();
}

bool CBatchPage::IsLocked() const {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetLockInfo() {
    NotBuiltYet();
}

VObj::CPtr<ICreatePageEvent> CBatchPage::GetCreateEvent() {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetImageChangeEvent() {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetEditEvent() {
    NotBuiltYet();
}

VObj::CPtr<IRecognizePageEvent> CBatchPage::GetRecognizeEvent() {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetLayoutChangeEvent() {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetSynthesisEvent() {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetExportEvent() {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageEvent> CBatchPage::GetMarkEvent() {
    NotBuiltYet();
}

void CBatchPage::RemoveError(int32_t index) {
    NotBuiltYet();
}

VObj::CPtr<IDocumentPageWarnings> CBatchPage::GetWarnings() {
    NotBuiltYet();
}

void CBatchPage::SetLabel(VObj::CUnicodeStringView label) {
    NotBuiltYet();
}

bool CBatchPage::HasSignificantBlocks() const {
    NotBuiltYet();
}

bool CBatchPage::IsDocumentSynthesisRequired() const {
    NotBuiltYet();
}

VObj::COptional<bool> CBatchPage::GetImageContentFlag() const {
    NotBuiltYet();
}

bool CBatchPage::HasSourceImage() const {
    NotBuiltYet();
}

VObj::CPtr<IPropertySet> CBatchPage::GetShellData() {
    NotBuiltYet();
}

void CBatchPage::SetUndoManager(Undo::IUndoManager* manager) {
    NotBuiltYet();
}

void CBatchPage::SetAttributes(CBatchPageAttributes record) {
    NotBuiltYet();
}

void CBatchPage::SetAttributesUnlocked(const CBatchPageAttributes& record) {
    NotBuiltYet();
}

void CBatchPage::SetIdAndDataId(CPageId id, CStoredPageId storedId) {
    NotBuiltYet();
}

void CBatchPage::ClearErrors() {
    NotBuiltYet();
}

void CBatchPage::SetMarkEvent(bool isMarked) {
    NotBuiltYet();
}

void CBatchPage::SetExportEvent(bool isExported) {
    NotBuiltYet();
}

void CBatchPage::SetSourceImageRef(CBatchPageSourceImageRef reference) {
    NotBuiltYet();
}

void CBatchPage::AddLock() {
    NotBuiltYet();
}

void CBatchPage::ReleaseLock(int32_t count) {
    NotBuiltYet();
}

void CBatchPage::DropLocks() {
    NotBuiltYet();
}

void CBatchPage::Detach() {
    NotBuiltYet();
}

void CBatchPage::NotifyChanged(CPageChanges kinds) {
    NotBuiltYet();
}

void CBatchPage::InvalidatePreview() {
    NotBuiltYet();
}

void CBatchPage::SetDataStorage(VObj::CPtr<IBatchPageDataStorage> newStorage) {
    NotBuiltYet();
}

int32_t CBatchPage::GetStorageMode() const {
    NotBuiltYet();
}

CPageDataTypes CBatchPage::GetStoredDataTypes() const {
    NotBuiltYet();
}

void CBatchPage::MoveToNewStorage() {
    NotBuiltYet();
}

CBatchPageAttributes CBatchPage::CopyTo(IBatchPageDataStorage& target) {
    NotBuiltYet();
}

VObj::CPtr<CBufferedObject> CBatchPage::GetItemBuffered(TDocumentPageDataType type) const {
    NotBuiltYet();
}

void CBatchPage::SetItem(TDocumentPageDataType type, const VObj::IObject* item) {
    NotBuiltYet();
}

void CBatchPage::SetBufferedData(const CBufferedPageItems& items) {
    NotBuiltYet();
}

void CBatchPage::SetAuxData(VObj::CPtr<CBufferedObject> documentPart, VObj::CPtr<CBufferedObject> pagePart) {
    NotBuiltYet();
}

void CBatchPage::DeleteLayout() {
    NotBuiltYet();
}

void CBatchPage::DeleteText() {
    NotBuiltYet();
}

void CBatchPage::DeletePageStructure(bool resetText) {
    NotBuiltYet();
}

void CBatchPage::Save() {
    NotBuiltYet();
}

bool CBatchPage::TrySaveAndUnload() {
    NotBuiltYet();
}

CBatchPage::CBulkUpdate::CBulkUpdate(CBatchPage& updatedPage) {
    NotBuiltYet();
}

CBatchPage::CBulkUpdate::~CBulkUpdate() {
    NotBuiltYet();
}

VObj::CPtr<VObj::IObject> CBatchPage::LoadItem(TDocumentPageDataType type) {
    NotBuiltYet();
}

}  // namespace Kavari
