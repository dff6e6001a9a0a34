#include "Document/Page/BatchPage.h"

#include "Document/Page/PageCreateData.h"
#include "Document/Page/PageViews.h"
#include "Document/Records/PageImage.h"
#include "Library/CreatablePropertySet.h"
#include "support/Damage.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/PageItems.h"
#include "support/PageTexts.h"
#include "support/PagesOwner.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

namespace {

using namespace Kavari;
using testing::AnyOf;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Tests::ContentOf;
using Tests::MakeItem;
using Change = TDocumentPageChange;
using Type = TDocumentPageDataType;

/// Keeps items in memory, and can be full.
class CMemoryStorage final : public IBatchPageDataStorage {
public:
    CBufferedPageItems items;
    VObj::COptional<CPageImage> image;
    VObj::COptional<CBatchPageAttributesBase> restoreData;
    CPageDataTypes refused;
    CPageDataTypes damaged;
    const VObj::TError<1>* damage = &VObj::ERR_BAD_ARCHIVE;
    int writes = 0;

    VObj::CPtr<CBufferedObject> GetItemBuffered(Type type) override {
        if (damaged.Has(type)) {
            VObj::GenerateCheck(*damage, u"item");
        }
        return items.contains(type) ? items[type] : nullptr;
    }
    void SetItemBuffered(Type type, const CBufferedObject& item) override {
        if (refused.Has(type)) {
            throw VObj::CFileException(VObj::EFileCause::DiskFull, 0, u"item");
        }
        ++writes;
        damaged.Remove(type);
        items[type] = VObj::As<CBufferedObject>(VObj::DuplicateObject(item));
    }
    void SetItemsBuffered(const CBufferedPageItems& newItems) override {
        for (const auto& [type, item] : newItems) {
            if (item && refused.Has(type)) {
                SetItemBuffered(type, *item);  // raises before anything has changed
            }
        }
        for (const auto& [type, item] : newItems) {
            item ? SetItemBuffered(type, *item) : Remove({type});
        }
    }
    CBatchPageAttributesBase LoadRestoreAttributes() override { return restoreData.value(); }
    void SaveRestoreAttributes(const CBatchPageAttributesBase& attributes) override {
        ++writes;
        restoreData = attributes;
    }
    CPageImage LoadImage() override { return image.value(); }
    void SaveImage(const CPageImage& newImage) override { image = newImage; }
    VObj::COptional<CPageImageDescription> LoadImageDescription() override {
        return image ? VObj::COptional(image->description) : std::nullopt;
    }
    VObj::CUnicodeString GetImageFolderPath() const override { return {}; }
    CPageDataTypes CopyFrom(IBatchPageDataStorage& source, CPageDataTypes types, bool) override {
        types.ForEach([&](Type type) {
            if (const auto item = source.GetItemBuffered(type)) {
                items[type] = item;
            }
        });
        return {};
    }
    void Remove(CPageDataTypes types) override {
        damaged = damaged - types;
        types.ForEach([this](Type type) { items.erase(type); });
    }
};

class BatchPage : public testing::Test {
protected:
    Tests::CPagesOwner owner;
    VObj::CPtr<CMemoryStorage> storage = VObj::Make<CMemoryStorage>();
    VObj::CPtr<CBatchPage> page = VObj::Make<CBatchPage>(owner, CBatchPageAttributes(CPageId{3}), storage);

    void SetUp() override {
        owner.locks.AddLock(page->GetId());
        page->SetLockRequired(true);
        page->AddLock();
        page->Edit([](CBatchPageAttributes& record) {
            record.picture.format = CBatchPageImageFormat{.size = {1000, 800}, .resolution = 300};
        });
    }

    std::string ItemOf(Type type) const { return ContentOf(page->GetItemBuffered(type)); }
    std::string StoredItem(Type type) const { return ContentOf(storage->GetItemBuffered(type)); }
    void SetRecognised(std::string_view layout, std::string_view text) {
        page->SetBufferedData(
            {{Type::Layout, MakeItem(Type::Layout, layout)}, {Type::TextStorage, MakeItem(Type::TextStorage, text)}});
        page->Edit([this](CBatchPageAttributes& record) {
            record.recognitionEvent.event = owner.locks.MakeEvent();
            ++record.charCount;
        });
    }
};

TEST_F(BatchPage, IsMadeFromWhatItsCreatorKnows) {
    CPageCreateData data;
    data.creationKind = TPageCreationKind::File;
    data.sourceName = u"/scans/a.tif";
    data.indexInSource = 2;
    data.sourceGroupId = VObj::CGuid::Create();
    data.preparedImage.textLayerType = 4;
    data.preparedImage.facts.content = CImageContent{.form = TImageContentForm::Photo};
    const auto made = CBatchPage::CreateNew(owner, {5}, data, storage, {Type::AuxData});
    EXPECT_EQ(made->GetId(), CPageId{5});
    EXPECT_EQ(made->GetGuid(), data.sourceGroupId);
    EXPECT_EQ(made->GetAttributes().flags, CPageFlags{TPageFlag::HasAuxData});
    EXPECT_EQ(made->GetImageContentFlag(), true);
    EXPECT_EQ(made->GetChanges(), CPageChanges{Change::New});

    const auto event = made->GetCreateEvent();
    EXPECT_EQ(event->GetCreationKind(), TPageCreationKind::File);
    EXPECT_EQ(event->GetSourceFilePath(), u"/scans/a.tif");
    EXPECT_EQ(event->GetSourceFileIndex(), 2);
    EXPECT_EQ(event->GetTextLayerType(), 4);
    EXPECT_EQ(event->GetSessionId(), owner.locks.GetSessionId());
    EXPECT_NE(event->GetTime(), VObj::CTime());
    const auto copy = VObj::As<ICreatePageEvent>(VObj::DuplicateObject(*event));
    EXPECT_EQ(copy->GetSourceFilePath(), event->GetSourceFilePath());
    Tests::ExpectSurvivesDamage(dynamic_cast<const CBatchPageCreateEventImpl&>(*event));
}

TEST_F(BatchPage, AnnouncesWhatHasChanged) {
    VObj::CArray<CPageChanges> notices;
    owner.onChanged = [&](CBatchPage&, CPageChanges kinds) { notices.push_back(kinds); };
    page->SetLabel(u"cover");
    page->SetLabel(u"cover");
    page->RemoveError(-1);
    page->GetWarnings()->Add(u"too dark");
    const CPageChanges messages{Change::Attributes, Change::Messages};
    EXPECT_THAT(notices, ElementsAre(CPageChanges{Change::Attributes}, messages));
    EXPECT_EQ(page->GetChanges(), messages | CPageChanges({Change::New, Change::Lock}));

    EXPECT_EQ(page->GetIndex(), 7);
    owner.pageNumber = 8;
    EXPECT_EQ(page->GetIndex(), 7);
    page->NotifyChanged({Change::Number});
    EXPECT_EQ(page->GetIndex(), 8);
}

TEST_F(BatchPage, AnnouncesNewResults) {
    const CPageChanges text{Change::Attributes, Change::Text, Change::Statistics};
    page->ResetChanges();
    SetRecognised("layout 1", "text 1");
    EXPECT_EQ(page->GetChanges(), text | CPageChanges{Change::Content});
    page->ResetChanges();
    page->Edit([](CBatchPageAttributes& record) { record.ResetResults(false); });
    EXPECT_EQ(page->GetChanges(), text);
    page->ResetChanges();
    page->SetMarkEvent(true);
    EXPECT_EQ(page->GetChanges(), CPageChanges{Change::Attributes});
}

TEST_F(BatchPage, MayBeEditedByWhoHearsOfAChange) {
    owner.onChanged = [](CBatchPage& changed, CPageChanges) { changed.SetLabel(u"marked"); };
    page->SetMarkEvent(true);
    EXPECT_EQ(page->GetLabel(), u"marked");
    EXPECT_NE(page->GetMarkEvent()->GetTime(), VObj::CTime());
    EXPECT_EQ(page->GetPersistedAttributes(), page->GetAttributes());
}

TEST_F(BatchPage, ViewsFollowTheRecord) {
    const auto mark = page->GetMarkEvent();
    const auto warnings = page->GetWarnings();
    EXPECT_EQ(mark->GetUserName(), u"");
    EXPECT_EQ(mark->GetTime(), VObj::CTime());
    page->SetMarkEvent(true);
    EXPECT_EQ(mark->GetSessionId(), owner.locks.GetSessionId());
    EXPECT_EQ(page->GetLockInfo()->GetSessionId(), owner.locks.GetSessionId());

    warnings->Add(u"first");
    warnings->Add(u"second");
    EXPECT_INTERNAL_ERROR(warnings->Add(u""));
    EXPECT_INTERNAL_ERROR(warnings->GetAt(2));
    EXPECT_INTERNAL_ERROR(warnings->RemoveAt(-1));
    warnings->RemoveAt(0);
    EXPECT_EQ(warnings->GetCount(), 1);
    EXPECT_EQ(warnings->GetAt(0)->GetText(), u"second");
    page->ClearErrors();
    EXPECT_EQ(warnings->GetCount(), 0);
}

TEST_F(BatchPage, IsChangedUnderItsLockAlone) {
    page->AddLock();
    page->ReleaseLock(1);
    EXPECT_TRUE(page->IsLockHeld());
    page->ReleaseLock(1);
    EXPECT_FALSE(page->IsLockHeld());
    const CBatchPageAttributes before = page->GetAttributes();
    EXPECT_INTERNAL_ERROR(page->SetLabel(u"x"));
    EXPECT_INTERNAL_ERROR(page->SetMarkEvent(true));
    EXPECT_INTERNAL_ERROR(page->GetShellData());
    EXPECT_INTERNAL_ERROR(page->Save());
    EXPECT_EQ(page->GetAttributes(), before);

    CBatchPageAttributes others = before;
    others.label = u"of others";
    page->SetAttributesUnlocked(others);
    EXPECT_EQ(page->GetLabel(), u"of others");
}

TEST_F(BatchPage, OthersSeeOnlyWhatIsStored) {
    SetRecognised("layout 1", "text 1");
    page->Save();
    const CBatchPageAttributes saved = page->GetAttributes();
    EXPECT_EQ(page->GetPersistedAttributes(), saved);

    page->Edit([](CBatchPageAttributes& record) { record.ResetResults(true); });
    page->SetLabel(u"new");
    EXPECT_EQ(StoredItem(Type::TextStorage), "text 1");
    const CBatchPageAttributes& persisted = page->GetPersistedAttributes();
    EXPECT_EQ(persisted.flags, saved.flags);
    EXPECT_EQ(persisted.recognitionEvent, saved.recognitionEvent);
    EXPECT_EQ(persisted.charCount, 1);
    EXPECT_EQ(persisted.label, u"new");

    page->ReleaseLock(1);
    EXPECT_EQ(page->GetPersistedAttributes(), page->GetAttributes());
    EXPECT_EQ(page->GetCharCount(), 0);
    EXPECT_THAT(storage->items, IsEmpty());
}

TEST_F(BatchPage, WhatIsToBeDoneToAnItemEndsWithIt) {
    constexpr CPageFlags toBeDone{TPageFlag::EmptyLayout, TPageFlag::ResetText};
    SetRecognised("layout 1", "text 1");
    page->Edit([&](CBatchPageAttributes& record) { record.flags = record.flags | toBeDone; });
    page->Save();
    SetRecognised("layout 2", "text 2");
    EXPECT_FALSE(page->GetAttributes().flags.Intersects(toBeDone));
    EXPECT_EQ(page->GetPersistedAttributes().flags & toBeDone, toBeDone);
    page->Save();
    EXPECT_FALSE(page->GetPersistedAttributes().flags.Intersects(toBeDone));
    EXPECT_EQ(ItemOf(Type::TextStorage), "text 2");
}

TEST_F(BatchPage, ADamagedLayoutCostsOnlyWhatNeedsIt) {
    const auto found = CBatchPage::CreateFromStorage(
        owner, {9}, storage, CPageDataTypes::All() - CPageDataTypes({Type::Restore, Type::Layout}));
    EXPECT_EQ(PageDataTypesOf(found->GetAttributes().flags),
              CPageDataTypes({Type::Image, Type::ShellData, Type::PageObjects, Type::OcrLanguagesStorage,
                              Type::PageStoredData, Type::AuxData}));
}

TEST_F(BatchPage, LeavesNoPreviewToWhoGetsItsId) {
    page->ReleaseLock(1);
    owner.previews.Put({3}, {});
    page->SetIdAndDataId({4}, {4});
    EXPECT_FALSE(owner.previews.Get({3}).has_value());
}

TEST_F(BatchPage, KeepsInMemoryWhatCannotBeStored) {
    SetRecognised("layout 1", "text 1");
    page->Save();
    SetRecognised("layout 2", "text 2");
    page->SetAuxData(nullptr, MakeItem(Type::AuxData, "aux"));
    storage->refused = {Type::TextStorage};
    EXPECT_THROW(page->ReleaseLock(1), VObj::CFileException);
    EXPECT_EQ(page->GetLockCount(), 1);
    EXPECT_EQ(page->GetModifiedDataTypes(), CPageDataTypes({Type::Layout, Type::TextStorage, Type::AuxData}));
    EXPECT_EQ(StoredItem(Type::Layout) + ItemOf(Type::TextStorage) + StoredItem(Type::TextStorage),
              "layout 1text 2text 1");
    EXPECT_FALSE(page->GetPersistedAttributes().flags.Has(TPageFlag::HasAuxData));
    {
        const Tests::CWarnings warnings;
        EXPECT_FALSE(page->TrySaveAndUnload());
        EXPECT_THAT(warnings.texts, SizeIs(1));
    }
    storage->refused = {};
    page->ReleaseLock(1);
    EXPECT_EQ(StoredItem(Type::TextStorage), "text 2");
    EXPECT_TRUE(page->GetPersistedAttributes().flags.Has(TPageFlag::HasAuxData));
}

TEST_F(BatchPage, AnItemNeedsTheOneThatItDescribes) {
    const CCreatablePropertySet properties;
    EXPECT_INTERNAL_ERROR(page->SetItem(Type::LayoutProperties, &properties));
    EXPECT_INTERNAL_ERROR(page->SetBufferedData({{Type::TextStorage, MakeItem(Type::TextStorage, "text")}}));
    EXPECT_INTERNAL_ERROR(page->SetBufferedData({{Type::ShellData, nullptr}}));
    EXPECT_INTERNAL_ERROR(page->SetBufferedData({{Type::Layout, MakeItem(Type::TextStorage, "text")}}));
    EXPECT_INTERNAL_ERROR(page->SetItem(Type::ShellData, VObj::Make<Tests::CStoredNumber>().Get()));
    EXPECT_INTERNAL_ERROR(page->GetItemBuffered(Type::Image));
    EXPECT_TRUE(page->GetModifiedDataTypes().IsEmpty());
}

TEST_F(BatchPage, FindsShellDataThatWereChangedInPlace) {
    page->GetShellData()->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(1));
    page->Save();
    EXPECT_EQ(storage->writes, 2);  // with the restore data
    page->Save();
    page->GetShellData()->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(2));
    page->ReleaseLock(1);
    EXPECT_EQ(storage->writes, 3);

    page->AddLock();
    const auto number = VObj::As<Tests::CStoredNumber>(page->GetShellData()->GetProperty(u"number"));
    EXPECT_EQ(number->number, 2);
    page->ReleaseLock(1);
    EXPECT_EQ(storage->writes, 3);
}

TEST_F(BatchPage, UnloadsOnlyWhatNobodyUses) {
    auto shellData = page->GetShellData();
    EXPECT_FALSE(page->TrySaveAndUnload());
    EXPECT_EQ(page->GetShellData(), shellData);
    shellData = nullptr;
    EXPECT_TRUE(page->TrySaveAndUnload());
}

TEST_F(BatchPage, ReportsItemsThatTheStorageHasLost) {
    SetRecognised("layout", "text");
    page->ReleaseLock(1);
    storage->items.erase(Type::Layout);
    Tests::CWarnings warnings;
    EXPECT_EQ(ItemOf(Type::Layout), "none");
    EXPECT_THAT(warnings.texts, SizeIs(1));
    EXPECT_EQ(ItemOf(Type::TextStorage), "text");
    EXPECT_EQ(ItemOf(Type::PageObjects), "none");
    EXPECT_THAT(warnings.texts, SizeIs(1));
}

TEST_F(BatchPage, ADamagedItemCostsOnlyItself) {
    SetRecognised("layout", "text");
    page->GetShellData()->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(1));
    page->ReleaseLock(1);
    page->AddLock();
    storage->damaged = {Type::Layout};
    Tests::CWarnings warnings;
    const auto target = VObj::Make<CMemoryStorage>();
    page->CopyTo(*target);
    storage->damaged.Add(Type::ShellData);
    EXPECT_EQ(ContentOf(target->GetItemBuffered(Type::TextStorage)), "text");
    EXPECT_FALSE(page->GetShellData()->HasProperties());
    page->GetShellData()->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(2));

    EXPECT_FALSE(warnings.texts.empty());
    page->ReleaseLock(1);
    page->AddLock();
    EXPECT_TRUE(page->GetShellData()->HasProperties());

    storage->damaged = {Type::TextStorage};
    storage->damage = &VObj::ERR_BAD_ARCHIVE_VERSION;
    EXPECT_RAISES(page->CopyTo(*target), VObj::ERR_BAD_ARCHIVE_VERSION);
}

TEST_F(BatchPage, DropsItsDataWithALostLock) {
    SetRecognised("layout 1", "text 1");
    page->Save();
    SetRecognised("layout 2", "text 2");
    Tests::CWarnings warnings;
    page->DropLocks();
    EXPECT_THAT(warnings.texts, SizeIs(1));
    EXPECT_FALSE(page->IsLockHeld());
    EXPECT_EQ(ItemOf(Type::Layout), "layout 1");
}

TEST_F(BatchPage, CopiesWithWhatIsNotStoredYet) {
    SetRecognised("layout 1", "text 1");
    page->Save();
    page->SetAuxData(nullptr, nullptr);
    const auto target = VObj::Make<CMemoryStorage>();
    const CBatchPageAttributes record = page->CopyTo(*target);
    EXPECT_EQ(record, page->GetAttributes());
    EXPECT_THAT(target->items, SizeIs(3));
    EXPECT_EQ(target->restoreData, record);
    const auto found = CBatchPage::CreateFromStorage(owner, {9}, target, CPageDataTypes::All());
    EXPECT_EQ(found->GetId(), CPageId{9});
    EXPECT_EQ(ContentOf(found->GetItemBuffered(Type::TextStorage)), "text 1");
}

class UndoOfPages : public BatchPage {
protected:
    VObj::CPtr<Undo::CUndoManager> undo = VObj::Make<Undo::CUndoManager>();

    void SetUp() override {
        BatchPage::SetUp();
        Tests::AddTextBlock(*page, 1, u"text");
        page->ApplyRecognitionResult(
            {.blockTypes = {TBlockType::Text}, .isRecognized = true, .firstValue = CPageHash{1}}, true);
        page->UpdateStatistics();
        page->Save();
        page->SetUndoManager(undo.Get());
    }
    /// The page and its history hold each other.
    void TearDown() override { undo->Clear(); }
    /// The page's texts, and how many characters it has.
    std::string State() const { return Tests::TextsOf(*page) + " " + std::to_string(page->GetCharCount()); }
};

TEST_F(UndoOfPages, BringsBackTheRecordAndItsItems) {
    page->SetMarkEvent(true);
    page->SetLabel(u"kept");
    page->Edit([](CBatchPageAttributes& record) { record.ResetResults(true); });
    EXPECT_TRUE(page->GetMarkEvent()->GetTime() == VObj::CTime());
    page->Save();  // does not take anything away from the user
    EXPECT_EQ(State(), "no layout 0");
    Tests::AddTextBlock(*page, 2, u"other");
    page->UpdateStatistics();

    while (page->GetAttributes().flags.Has(TPageFlag::HasLayout)) {
        undo->Undo();
    }
    EXPECT_EQ(State(), "no layout 0");
    undo->Undo();
    EXPECT_EQ(State(), "text 4");
    EXPECT_NE(page->GetRecognizeEvent()->GetTime(), VObj::CTime());
    EXPECT_NE(page->GetMarkEvent()->GetTime(), VObj::CTime());
    undo->Undo();
    EXPECT_EQ(page->GetMarkEvent()->GetTime(), VObj::CTime());
    EXPECT_FALSE(undo->CanUndo());
    EXPECT_EQ(page->GetLabel(), u"kept");

    while (undo->CanRedo()) {
        undo->Redo();
    }
    EXPECT_EQ(Tests::TextsOf(*page), "other");
    page->ReleaseLock(1);
    EXPECT_FALSE(undo->CanUndo());
    EXPECT_EQ(page->GetUndoManager(), nullptr);
    EXPECT_THAT(storage->items, SizeIs(2));
}

TEST_F(UndoOfPages, ALostItemComesBackEmpty) {
    constexpr auto variants = Type::TextVariantsStorage;
    page->SetItem(variants, VObj::DoCreateObject(GetPageItem(variants).className).Get());
    page->ResetUndoManager();
    page->ReleaseLock(1);
    page->AddLock();
    storage->damaged = {variants};
    const Tests::CWarnings warnings;
    page->SetUndoManager(undo.Get());
    page->Edit([](CBatchPageAttributes& record) { record.ResetResults(true); });
    undo->Undo();
    EXPECT_EQ(State(), "text 4");
    EXPECT_NE(ItemOf(variants), "none");
    EXPECT_FALSE(warnings.texts.empty());
}

TEST_F(UndoOfPages, AStepOfSeveralEditsReturnsToWhatWasBeforeTheFirst) {
    constexpr auto variants = Type::TextVariantsStorage;
    undo->BeginGroup();
    for (int edit = 0; edit < 2; ++edit) {
        page->SetItem(variants, VObj::DoCreateObject(GetPageItem(variants).className).Get());
    }
    undo->EndGroup();
    undo->Undo();
    EXPECT_EQ(ItemOf(variants), "none");
}

TEST_F(UndoOfPages, KeepsTheSourceImageThatItReturnsTo) {
    const VObj::CGuid first = VObj::CGuid::Create();
    undo->BeginGroup();
    page->SetSourceImageRef({first, 0, {}});
    page->SetMarkEvent(true);
    page->SetSourceImageRef({VObj::CGuid::Create(), 0, {}});
    undo->EndGroup();
    EXPECT_THAT(owner.heldImages, ElementsAre(first));
    undo->Undo();
    EXPECT_TRUE(page->GetAttributes().sourceImage.IsEmpty());
    EXPECT_FALSE(undo->CanUndo());
}

TEST_F(UndoOfPages, LeavesShellDataAlone) {
    page->SetMarkEvent(true);
    page->GetShellData()->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(1));
    page->Save();
    undo->Undo();
    EXPECT_TRUE(page->GetShellData()->HasProperties());
    page->ReleaseLock(1);
    EXPECT_TRUE(storage->items.contains(Type::ShellData));
}

TEST_F(UndoOfPages, LookingAtAnAbsentItemChangesNothing) {
    page->Edit([](CBatchPageAttributes& record) { record.ResetResults(true); });
    EXPECT_FALSE(page->GetItem<IPropertySet>(Type::LayoutProperties)->HasProperties());
    EXPECT_EQ(page->GetLayout()->GetRootContainer().GetCount(), 0);
    EXPECT_EQ(ItemOf(Type::LayoutProperties) + ItemOf(Type::Layout), "nonenone");
    undo->Undo();
    EXPECT_EQ(State(), "text 4");
}

class PageOfDocument : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<CBatchPage> page = Tests::AddPage(*document);

    static CPageDataTypes ItemsOf(const CBatchPage& shown) { return PageDataTypesOf(shown.GetAttributes().flags); }
};

TEST_F(PageOfDocument, DeletesItsTextAndItsLayout) {
    CBufferedPageItems items;
    LayoutDataTypes.ForEach([&](Type type) {
        const VObj::CUnicodeStringView name = GetPageItem(type).className;
        items[type] = VObj::IsRegisteredClassName(name) ? VObj::Make<CBufferedObject>(VObj::DoCreateObject(name).Get())
                                                        : MakeItem(type, "content");
    });
    const auto texts = Tests::MakeTextStorage();
    texts->SetRecognizedText(Tests::IdOf(1), Tests::Recognized({{u"title"}}), Synthesis::TParagraphExtraction::Normal);
    Tests::FindText(*texts, 1)->SetTextKind(TextLayout::ETextKind::RunningTitle);
    items[Type::TextStorage] = VObj::Make<CBufferedObject>(texts.Get());
    Tests::LockPages({page});
    page->SetBufferedData(items);
    Tests::UnlockPages({page});

    page->DeletePageStructure(true);
    EXPECT_EQ(ItemsOf(*page), LayoutDataTypes - CPageDataTypes({Type::PageStructure, Type::DocumentSynthesisData}));
    const auto plain = page->CopyItem<TextLayout::ITextStorage>(Type::TextStorage);
    EXPECT_EQ(Tests::TextOf(*plain, 1), "title");
    EXPECT_EQ(Tests::FindText(*plain, 1)->GetTextKind(), TextLayout::ETextKind::Body);
    EXPECT_FALSE(page->GetItemBuffered(Type::TextStorage)->IsEqual(*items[Type::TextStorage]));
    page->DeleteText();
    EXPECT_EQ(ItemsOf(*page), LayoutDataTypes - TextDataTypes);
    const auto other = Tests::OpenDocument(folder.Path());
    const VObj::CPtr<CBatchPage> same = other->Pages().GetPages().front();
    EXPECT_EQ(ItemsOf(*same), ItemsOf(*page));
    EXPECT_TRUE(same->GetItemBuffered(Type::Layout)->IsEqual(*items[Type::Layout]));

    page->DeleteLayout();
    EXPECT_TRUE(other->Synchronize());
    EXPECT_TRUE(ItemsOf(*same).IsEmpty());
    EXPECT_FALSE(page->GetDataStorage().GetItemBuffered(Type::Layout));
}

TEST_F(PageOfDocument, AFullDiskCostsNoItem) {
    const auto store = [this](std::string_view content) {
        Tests::LockPages({page});
        page->SetBufferedData({{Type::Layout, MakeItem(Type::Layout, content)},
                               {Type::TextStorage, MakeItem(Type::TextStorage, content)}});
        Tests::UnlockPages({page});
    };
    const auto stored = [this](Type type) {
        const auto other = Tests::OpenDocument(folder.Path());
        return ContentOf(other->Pages().GetPages().front()->GetItemBuffered(type));
    };
    const auto check = [&](bool hasSucceeded) {
        EXPECT_THAT(stored(Type::Layout), AnyOf("old", "new"));
        EXPECT_THAT(stored(Type::TextStorage), AnyOf("old", "new"));
        document->GetPages().LockAndUnlockPages({}, {});  // stores what could not be
        EXPECT_FALSE(page->IsLockHeld());
        EXPECT_EQ(stored(Type::Layout), stored(Type::TextStorage));
        EXPECT_TRUE(stored(Type::Layout) == "new" || !hasSucceeded);
    };
    Tests::ForEveryFailure([&] { store("old"); }, [&] { store("new"); }, check);
}

TEST_F(PageOfDocument, KnowsWhetherItsSynthesisIsCurrent) {
    EXPECT_TRUE(page->IsDocumentSynthesisRequired());
    Tests::LockPages({page});
    page->Edit([this](CBatchPageAttributes& record) {
        record.synthesisEvent.hash = ComputeSynthesisHash(document->GetOptions());
    });
    EXPECT_FALSE(page->IsDocumentSynthesisRequired());
    Tests::UnlockPages({page});
    document->GetPages().DeletePages({page});
    EXPECT_TRUE(page->IsDeleted());
    EXPECT_FALSE(page->IsLocked());
    EXPECT_EQ(page->GetCreateEvent()->GetSourceFilePath(), u"scan.tif");
    EXPECT_INTERNAL_ERROR(page->GetIndex());
    EXPECT_INTERNAL_ERROR(page->GetLockInfo()->GetTime());
}

}  // namespace
