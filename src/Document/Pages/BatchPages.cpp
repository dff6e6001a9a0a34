#include "Document/Pages/BatchPages.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Batch/BatchSourceImageLock.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Page/PageCreateData.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pages/PageRenumbering.h"
#include "Document/Pdf/SourcePdfs.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "Foundation/Damage.h"
#include "Library/KavariOptions.h"

#include <Kavari/IDocumentProcessor.h>

#include <VObj/Files/FileSystem.h>

namespace Kavari {

using VObj::Verify;

namespace {

CPageId IdOf(const VObj::CPtr<CBatchPage>& page) {
    return page->GetId();
}

VObj::CPtr<CBatchPagesJointDataStorage> MakeJointStorage(const VObj::CUnicodeString& documentFolder) {
    return VObj::Make<CBatchPagesJointDataStorage>(VObj::FileSystem::MergePath(documentFolder, u"data"),
                                                   GetJointStorageDataTypes());
}

/// A reference to a source image, for whoever doesn't know documents.
class CHeldSourceImage final : public virtual VObj::IObject {
public:
    CHeldSourceImage(CBatch& document, const VObj::CGuid& id) : lock(document, id) {}

private:
    CBatchSourceImageLock lock;
};

}  // namespace

CBatchPages::CBatchPages(CBatch& owningDocument)
    : document(owningDocument),
      jointStorage(MakeJointStorage(document.GetPlace().workingFolder)),
      locker(owningDocument) {}

CBatchPages::~CBatchPages() = default;

// What hosts see

IDocumentPage* CBatchPages::GetAt(int32_t index) const {
    Verify(index >= 0 && index < GetCount());
    return pages[static_cast<std::size_t>(index)].Get();
}

void CBatchPages::LockAndUnlockPages(const CDocumentPagesArray& toLock, const CDocumentPagesArray& toUnlock) {
    LockAndUnlockPages(MakeBatchPagesArray(toLock), MakeBatchPagesArray(toUnlock));
}

CDocumentPagesArray CBatchPages::GetAllPages() const {
    return MakeDocumentPagesArray(pages);
}

VObj::CPtr<IDocumentPage> CBatchPages::FindPage(int32_t number) const {
    const VObj::COptional<CPageId> id = numbers.FindPage(number);
    return id ? VObj::CPtr<IDocumentPage>(GetPageById(*id)) : nullptr;
}

void CBatchPages::DeletePages(const CDocumentPagesArray& deletedPages) {
    CBatchPagesArray going = MakeBatchPagesArray(deletedPages);
    CBatchLock lock(document);
    RemoveDeletedPages(going);
    RemoveDuplicatePages(going);
    CheckPagesNotLockedByOthers(going);
    if (std::ranges::any_of(going, [this](const auto& page) { return locker.IsHeldOnPurpose(*page); })) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_LOCKED, GetKavariOptions()->GetProgramName());
    }
    for (const auto& page : going) {
        // What the record does not name goes too: a lost header must not bring the page back.
        document.CleanUpLater([storage = VObj::CPtr<IBatchPageDataStorage>(&page->GetDataStorage())] {
            storage->Remove(CPageDataTypes::All());
        });
    }
    const auto hasNoStyles = [](const auto& page) { return page->HasNoSynthesisEvent(); };
    const bool haveStyles = !std::ranges::all_of(going, hasNoStyles);
    std::set<CPageId> goingIds;
    std::ranges::transform(going, std::inserter(goingIds, goingIds.end()), IdOf);
    Remove(going);
    document.ChangeSourcePdfs().RemovePages(goingIds);
    document.RemoveUnusedSourceImages();
    const bool areLastWithStyles = haveStyles && std::ranges::all_of(pages, hasNoStyles);
    const VObj::CPtr<CBatch> kept(&document);  // a listener may let go of it, and of this
    lock.Unlock();
    if (areLastWithStyles && kept->IsOpen() && kept->GetLockCount() == 0) {
        VObj::WarnAndContinue([&kept] { kept->GetProcessor().ResetDocumentSynthesisIfIdle(); });
    }
}

void CBatchPages::RenumberPages(const VObj::CArray<CPageNewNumber>& newNumbers) {
    CBatchLock lock(document);
    VObj::CArray<std::pair<CPageId, int32_t>> wanted;
    for (const CPageNewNumber& newNumber : newNumbers) {
        wanted.emplace_back(IdOfOwnPage(*newNumber.page), newNumber.number);
    }
    SetNumbers(PlanRenumbering(numbers, wanted));
    lock.Unlock();
}

void CBatchPages::MovePages(const CDocumentPagesArray& movedPages, const IDocumentPage* behind) {
    CBatchLock lock(document);
    std::set<CPageId> moved;
    for (const auto& page : movedPages) {
        moved.insert(IdOfOwnPage(*page));
    }
    const auto place = behind != nullptr ? VObj::COptional<CPageId>(IdOfOwnPage(*behind)) : std::nullopt;
    SetNumbers(PlanMove(numbers, moved, place));
    lock.Unlock();
}

void CBatchPages::RenumberSequentially() {
    CBatchLock lock(document);
    std::set<CPageId> all;
    std::ranges::transform(pages, std::inserter(all, all.end()), IdOf);
    SetNumbers(PlanMove(numbers, all, {}));
    lock.Unlock();
}

void CBatchPages::ReserveNumbers(int32_t first, int32_t count) {
    CBatchLock lock(document);
    SetNumbers(PlanReservation(numbers, first, count));
    lock.Unlock();
}

void CBatchPages::CheckOwnPage(const IDocumentPage& page) const {
    if (page.IsDeleted()) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_DELETED);
    }
    Verify(&page.GetDocument() == &document, u"The page is of another document.");
}

CPageId CBatchPages::IdOfOwnPage(const IDocumentPage& page) const {
    CheckOwnPage(page);
    return page.GetId();
}

void CBatchPages::SetNumbers(const CPageNumbers& newNumbers) {
    numbers.SetNumbers(newNumbers);
    for (const auto& [id, number] : newNumbers) {
        GetPageById(id)->NotifyChanged({TDocumentPageChange::Number});
    }
}

template <class Edit>
void CBatchPages::EditPages(const CDocumentPagesArray& editedPages, Edit&& edit) {
    const CBatchPagesArray edited = MakeBatchPagesArray(editedPages);
    CheckOwnPages(edited);  // and the lock looks again
    CBatchPagesLock lock(edited);
    std::ranges::for_each(edited, [&](const auto& page) { edit(*page); });
    lock.Release();
}

void CBatchPages::ClearPagesErrors(const CDocumentPagesArray& editedPages) {
    EditPages(editedPages, [](CBatchPage& page) { page.ClearErrors(); });
}

void CBatchPages::SetPagesMarkEvent(const CDocumentPagesArray& editedPages, bool isMarked) {
    EditPages(editedPages, [=](CBatchPage& page) { page.SetMarkEvent(isMarked); });
}

void CBatchPages::SetPagesExportEvent(const CDocumentPagesArray& editedPages, bool isExported) {
    EditPages(editedPages, [=](CBatchPage& page) { page.SetExportEvent(isExported); });
}

// What pages ask

IDocument& CBatchPages::GetDocument() {
    return document;
}

const CBatchLocks& CBatchPages::GetLocks() {
    return document.GetLocks();
}

const CBatchSourceImagesCollection& CBatchPages::GetSourceImages() {
    return document.GetSourceImages();
}

const IDocumentDebugOptions& CBatchPages::GetDebugOptions() {
    return document.GetDocumentDebugOptions();
}

CBatchDocumentData& CBatchPages::GetDocumentData() {
    return document.EntireDocumentData().SynthesisData();
}

bool CBatchPages::HasHeaderError() {
    return document.HasHeaderError();
}

void CBatchPages::OnPageChanged(CBatchPage& page, CPageChanges kinds) {
    if (!page.IsLockRequired()) {
        return;  // it is in no list
    }
    const bool isRecordConcerned = kinds.Intersects({TDocumentPageChange::Attributes, TDocumentPageChange::Lock});
    if (isRecordConcerned && !document.IsReadingHeader()) {
        records.MarkPageChanged(page);
    }
    notifications.OnChanged(page);
    if (document.GetLockCount() == 0) {
        VObj::WarnAndContinue([this] { notifications.Flush(); });  // the edit is made, whatever a listener throws
    }
}

int32_t CBatchPages::ResolveStorageMode(const VObj::COptional<int32_t>& chosen) {
    const CDocumentSettings& settings = document.GetSettings();
    const bool isFirstWanted = settings.flags.Has(TDocumentSettingsFlag::UseFirstStorageMode);
    return chosen.value_or(isFirstWanted ? 1 : settings.pageStorageMode);
}

VObj::CPtr<IBatchPageDataStorage> CBatchPages::CreatePageStorage(CPageId id, int32_t storageMode) {
    VObj::CUnicodeString folder = VObj::FileSystem::MergePath(document.GetPlace().workingFolder, GetPageFolderName(id));
    return VObj::Make<CBatchPageFileDataStorage>(std::move(folder), id, storageMode, jointStorage);
}

VObj::CPtr<VObj::IObject> CBatchPages::HoldSourceImage(const VObj::CGuid& id) {
    return VObj::Make<CHeldSourceImage>(document, id);
}

void CBatchPages::ReleasePageSession(CPageId id) {
    document.ReleasePageSession(id);
}

void CBatchPages::CopyReferencedSourceImage(const VObj::CGuid& id) {
    CBatchLock lock(document);
    if (document.GetSourceImages().IsReference(id)) {
        document.ChangeSourceImages().MakeCopy(id);
    }
    lock.Unlock();
}

// Pages

CBatchPage* CBatchPages::GetPageById(CPageId id) const {
    const auto page = std::ranges::lower_bound(pages, id, {}, IdOf);
    return page != pages.end() && IdOf(*page) == id ? page->Get() : nullptr;
}

CBatchPage* CBatchPages::FindPageById(CStoredPageId id) const {
    const auto hasId = [id](const auto& page) { return page->GetAttributes().storedId == id; };
    const VObj::CPtr<CBatchPage> likely(GetPageById({id.value}));
    if (likely && hasId(likely)) {
        return likely.Get();
    }
    const auto page = std::ranges::find_if(pages, hasId);
    return page != pages.end() ? page->Get() : nullptr;
}

VObj::CPtr<CBatchPage> CBatchPages::CreatePage(const VObj::COptional<int32_t>& number, const CPageCreateData& data) {
    Verify(document.GetLockCount() > 0 && !(number && numbers.FindPage(*number)));
    const CPageId id = data.id.value_or(numbers.GetNextId());
    const auto storage = CreatePageStorage(id, ResolveStorageMode(data.storageMode));
    VObj::CRollback removing([&] { storage->Remove(CPageDataTypes::All()); });
    CPageDataTypes items;
    if (data.auxData) {
        storage->SetItem(TDocumentPageDataType::AuxData, *data.auxData);
        items.Add(TDocumentPageDataType::AuxData);
    }
    VObj::CPtr<CBatchPage> page = CBatchPage::CreateNew(*this, id, data, storage, items);
    Insert(*page, number);
    const bool staysLocked = document.GetSettings().flags.Has(TDocumentSettingsFlag::KeepNewPagesLocked);
    StoreNewPage(*page, data.fill, staysLocked);
    removing.Commit();
    return page;
}

/// Adds the page to the list and the header.
void CBatchPages::Insert(CBatchPage& page, const VObj::COptional<int32_t>& number) {
    const int32_t newNumber = number.value_or(GetLastPageNumber() + 1);
    CheckPageNumber(newNumber);
    numbers.AddPage(page.GetId(), newNumber);
    records.AddPage(page);
    const CBatchPagesArray only{VObj::CPtr<CBatchPage>(&page)};
    Attach(only);
    VObj::CRollback removing([&] { Remove(only); });
    document.FlushIfNeeded();
    removing.Commit();
}

/// Stores what a page of the list has in memory. One that can't be stored leaves the list.
void CBatchPages::StoreNewPage(CBatchPage& page, const std::function<void(CBatchPage&)>& fill, bool staysLocked) {
    const CBatchPagesArray only{VObj::CPtr<CBatchPage>(&page)};
    VObj::CRollback removing([&] { Remove(only); });
    LockAndUnlockPages(only, CBatchPagesArray());
    if (fill) {
        fill(page);
    }
    if (!staysLocked) {
        LockAndUnlockPages(CBatchPagesArray(), only);
    }
    removing.Commit();
}

/// Removes pages from the header and the list. They may be held for no more than what is owed.
void CBatchPages::Remove(const CBatchPagesArray& goingPages) {
    for (const auto& page : goingPages) {
        locker.ForgetOwed(*page);
        numbers.RemovePage(page->GetId());
        records.RemovePage(*page);
    }
    Detach(goingPages);
}

void CBatchPages::Attach(const CBatchPagesArray& newPages) {
    // Nearly always they are in order and come behind those that are there.
    const bool isLast = pages.empty() || newPages.empty() || IdOf(pages.back()) < IdOf(newPages.front());
    pages.insert(pages.end(), newPages.begin(), newPages.end());
    if (!isLast || !std::ranges::is_sorted(newPages, {}, IdOf)) {
        std::ranges::sort(pages, {}, IdOf);
    }
    for (const auto& page : newPages) {
        page->SetLockRequired(true);
        notifications.OnAdded(*page);
    }
}

void CBatchPages::Detach(CBatchPage& page) {
    page.SetLockRequired(false);
    page.Detach();
    notifications.OnRemoved(page);
}

void CBatchPages::Detach(const CBatchPagesArray& goingPages) {
    for (const auto& page : goingPages) {
        Detach(*page);
    }
    CBatchPagesArray going = goingPages;
    SortPagesByIdentity(going);
    std::erase_if(pages, [&](const auto& page) { return IsPageInSet(going, *page); });
}

// Locks

bool CBatchPages::HasLockedPages() const {
    return std::ranges::any_of(pages, [](const auto& page) { return page->IsLocked(); });
}

bool CBatchPages::HasHeldLocks() const {
    return std::ranges::any_of(pages, [this](const auto& page) { return locker.IsHeldOnPurpose(*page); });
}

void CBatchPages::OnForeignLock(CBatchPage& page) {
    if (page.IsLockHeld() && !document.GetLocks().IsLockedBySession(page.GetId())) {
        locker.OnLockLost(page);
    }
    page.NotifyChanged({TDocumentPageChange::Lock});
}

// Pages from elsewhere

void CBatchPages::AddCopiedPages(const VObj::CArray<CBatchPageAttributes>& attributes, const CBatchPages& source) {
    CBatchLock lock(document);
    Verify(pages.empty());
    numbers.Reset();
    for (const CBatchPageAttributes& record : attributes) {
        Insert(*MakePage(record), source.numbers.GetPageNumber(record.pageId));
    }
    lock.Unlock();
}

void CBatchPages::RestorePage(CPageId id, CPageDataTypes items) {
    const auto page = CBatchPage::CreateFromStorage(*this, id, CreatePageStorage(id, ResolveStorageMode({})), items);
    page->ResetDataStorage();  // the next one stores pictures as the page's record says
    const CBatchPageSourceImageRef& sourceImage = page->GetAttributes().sourceImage;
    if (!sourceImage.IsEmpty() && !document.ChangeSourceImages().RegisterFromPage(sourceImage)) {
        page->SetSourceImageRef({});
    }
    Insert(*page, {});
}

void CBatchPages::AdoptItems(CBatchPage& page, CPageDataTypes items) {
    CBatchPageAttributes record = page.GetAttributes();
    record.flags = record.flags | PageFlagsOf(WithoutUseless(PageDataTypesOf(record.flags) | items));
    CBatchPage::FollowStoredPicture(record, page.GetDataStorage());
    page.SetAttributesUnlocked(record);
}

void CBatchPages::FollowStoredItems(CBatchPage& page) {
    CBatchPageAttributes record = page.GetAttributes();
    CPageDataTypes items = PageDataTypesOf(record.flags);
    (items & GetJointStorageDataTypes()).ForEach([&](TDocumentPageDataType type) {
        ReadUnlessDamaged([&] { items.Set(type, jointStorage->Has(GetPageItem(type).storedAs, page.GetId())); });
    });
    record.flags = record.flags - PageFlagsOf(PageDataTypesOf(record.flags) - WithoutUseless(items));
    record.synthesisEvent.hash = {};  // its texts may have been read anew
    page.SetAttributesUnlocked(record);
}

void CBatchPages::RemapPageIds(const std::map<CPageId, CPageId>& newIds) {
    Verify(document.GetLockCount() > 0 && !HasLockedPages());
    numbers.ChangeIds(newIds);
    VObj::CArray<std::pair<VObj::CPtr<CBatchPage>, CPageId>> changed;
    for (const auto& page : pages) {
        const auto newId = newIds.find(page->GetId());
        const CPageId id = newId != newIds.end() ? newId->second : page->GetId();
        if (page->GetId() != id || page->GetAttributes().storedId.value != id.value) {
            records.RemovePage(*page);
            changed.emplace_back(page, id);
        }
    }
    for (const auto& [page, id] : changed) {
        page->SetIdAndDataId(id, {id.value});
        page->ResetDataStorage();
        records.AddPage(*page);
    }
    if (!std::ranges::is_sorted(pages, {}, IdOf)) {
        std::ranges::sort(pages, {}, IdOf);
    }
}

void CBatchPages::MakeStoredIdsUnique() {
    std::set<CStoredPageId> seen;
    CBatchPagesArray repeated;
    for (const auto& page : pages) {
        if (!seen.insert(page->GetAttributes().storedId).second) {
            repeated.push_back(page);
        }
    }
    CBatchPagesLock lock(repeated);
    for (const auto& page : repeated) {
        const CStoredPageId id{seen.rbegin()->value + 1};
        page->Edit([id](CBatchPageAttributes& record) { record.storedId = id; });
        seen.insert(id);
    }
    lock.Release();
}

// The header and the folder

VObj::CPtr<CBatchPage> CBatchPages::MakePage(const CBatchPageAttributes& record) {
    return VObj::Make<CBatchPage>(*this, record, nullptr);
}

void CBatchPages::SerializePages(VObj::CArchive& archive, int32_t documentVersion) {
    const VObj::CArray<CPageId> renumbered = numbers.Serialize(archive);
    if (archive.IsStoring()) {
        records.Store(archive);
        return;
    }
    firstUnknownId = numbers.GetNextId();
    auto difference = records.Load(archive, documentVersion);
    SortPagesByIdentity(difference.removed);
    CheckNumbers(archive, difference);
    std::erase_if(difference.removed, [this](const auto& page) {
        if (!page->IsLockHeld()) {
            return false;
        }
        // Nobody deletes a page that is held here. A damaged list has lost it, and takes it back.
        const bool isLost = document.HasLostChanges();
        if (isLost) {
            numbers.AddPage(page->GetId(), GetLastPageNumber() + 1);
            records.AddPage(*page);
            page->NotifyChanged({TDocumentPageChange::Number});
            returned.push_back(page);
        } else {
            locker.OnLockLost(*page);
        }
        return isLost;
    });
    if (!difference.removed.empty()) {
        Detach(difference.removed);
    }
    if (!difference.added.empty()) {
        Attach(difference.added);
    }
    for (const auto& [page, attributes] : difference.changed) {
        page->SetAttributesUnlocked(attributes);
    }
    for (const CPageId id : renumbered) {
        GetPageById(id)->NotifyChanged({TDocumentPageChange::Number});
    }
}

/// Each page of the header has a number, and each number a page. In a damaged header one of the tables may seem to have
/// lost some, which must not cost the others.
void CBatchPages::CheckNumbers(VObj::CArchive& archive,
                               const CBatchPagesPersistentData::CDifference& difference) const {
    archive.Check(numbers.GetCount() == records.GetPageCount());
    if (!difference.added.empty() || !difference.removed.empty()) {
        const auto hasNumber = [this](const auto& page) { return numbers.HasPage(page->GetId()); };
        archive.Check(std::ranges::all_of(difference.added, hasNumber) &&
                      std::ranges::all_of(pages, [&](const auto& page) {
                          return hasNumber(page) != IsPageInSet(difference.removed, *page);
                      }));
    }
}

void CBatchPages::ForgetFile() {
    numbers.ForgetFile();
    records.Restart(pages);
}

void CBatchPages::DetachAllPages() {
    for (const auto& page : pages) {
        if (page->IsLockHeld()) {
            locker.OnLockLost(*page);
        }
    }
    for (const auto& page : std::exchange(pages, {})) {
        Detach(*page);
    }
    numbers.Reset();
    firstUnknownId = {};
    records.Restart({});
}

CPageId CBatchPages::ReserveIds(int32_t count) {
    const CPageId first = numbers.GetNextId();
    SkipIds({first.value + static_cast<uint32_t>(count) - 1});
    return first;
}

void CBatchPages::SkipIds(CPageId last) {
    if (numbers.GetNextId() <= last) {
        numbers.AddPage(last, GetLastPageNumber() + 1);
        numbers.RemovePage(last);
    }
}

std::set<VObj::CGuid> CBatchPages::GetUsedSourceImages() const {
    std::set<VObj::CGuid> used;
    for (const auto& page : pages) {
        used.insert(page->GetAttributes().sourceImage.id);
        used.insert(page->GetPersistedAttributes().sourceImage.id);
    }
    return used;
}

void CBatchPages::CloseJointStorage() {
    jointStorage->Close();
}

void CBatchPages::ReopenStorages() {
    jointStorage = MakeJointStorage(document.GetPlace().workingFolder);
    for (const auto& page : pages) {
        page->ResetDataStorage();
    }
}

}  // namespace Kavari
