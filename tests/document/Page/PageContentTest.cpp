#include "Document/Page/BatchPage.h"
#include "Document/Page/BatchPageObjectsTracer.h"
#include "Document/Page/OcrLanguagesStorage.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/OtherProcess.h"
#include "support/PageItems.h"
#include "support/PageTexts.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <Kavari/Layout/ITableBlock.h>
#include <Kavari/PropertySet.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextVariantsStorage.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

#include <random>

/// Pages whose loaded layouts and texts are edited, by whom ever.
namespace {

using namespace Kavari;
using Tests::AddBlock;
using Tests::AddTextBlock;
using Tests::BlockOf;
using Tests::IdOf;
using Tests::TextsOf;
using Change = TDocumentPageChange;
using Type = TDocumentPageDataType;

class PageContent : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    VObj::CPtr<CBatchPage> page = Tests::AddPage(*document);

    void TearDown() override {
        if (page && page->IsLockHeld()) {
            Tests::UnlockPages({page});
        }
    }

    void Lock() { Tests::LockPages({page}); }
    void Unlock() { Tests::UnlockPages({page}); }
    TextLayout::ITextStorage& Texts() { return *page->GetTextStorage(); }
    void Write(int number, const char16_t* characters) {
        const auto text = Tests::FindText(Texts(), number);
        text->Replace(0, 0, text->GetParagraphs().front()->GetLength(), characters);
    }
    std::string TextsInNewSession() {
        const auto other = Tests::OpenDocument(folder.Path());
        return TextsOf(*other->Pages().GetPages().front());
    }
    bool Has(TPageFlag flag) const { return page->GetAttributes().flags.Has(flag); }
};

TEST_F(PageContent, EditsInPlaceAreStoredWithTheLastLock) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    AddTextBlock(*page, 2, u"two");
    page->GetItem<IPropertySet>(Type::LayoutProperties)->SetProperty(u"n", VObj::Make<Tests::CStoredNumber>(5));
    page->MarkItemChanged(Type::LayoutProperties);
    page->GetTextVariantsStorage()->SetReadings(IdOf(2), {{{0, u"twa", 50}}, {}});
    EXPECT_EQ(TextsInNewSession(), "no layout");
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "one+two");
    EXPECT_NE(page->GetEditEvent()->GetTime(), VObj::CTime());

    Lock();
    Write(2, u"three");
    BlockOf(*page, 1).SetRegion({{0, 0, 5, 5}});
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "one+three");
    const auto other = Tests::OpenDocument(folder.Path());
    const VObj::CPtr<CBatchPage> same = other->Pages().GetPages().front();
    const auto layout = same->CopyItem<ILayout>(Type::Layout);
    EXPECT_EQ(layout->GetBlockById(CGuidBasedIdentifier(IdOf(1)))->GetRegion().GetBoundingRect(),
              VObj::CRect({0, 0, 5, 5}));
    EXPECT_EQ(layout->GetRegion().GetBoundingRect(), VObj::CRect({0, 0, 1000, 800}));
    EXPECT_TRUE(same->CopyItem<IPropertySet>(Type::LayoutProperties)->HasProperties());
    const auto variants = same->CopyItem<TextLayout::ITextVariantsStorage>(Type::TextVariantsStorage);
    EXPECT_FALSE(variants->GetReadings(IdOf(2)).IsEmpty());
}

TEST_F(PageContent, BlocksThatCameAsTheyWereStoredCountToo) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    const CBufferedPageItems items{{Type::Layout, page->GetItemBuffered(Type::Layout)},
                                   {Type::TextStorage, page->GetItemBuffered(Type::TextStorage)}};
    Unlock();
    Lock();
    page->SetBufferedData(items);
    EXPECT_TRUE(page->HasSignificantBlocks());
    Unlock();
    EXPECT_TRUE(page->HasSignificantBlocks());
}

TEST_F(PageContent, SessionsSeeEachOthersEditsAfterTheNextLock) {
    Lock();
    AddTextBlock(*page, 1, u"mine");
    Unlock();
    Tests::COtherProcess process([&] {
        const auto other = Tests::OpenDocument(folder.Path());
        const VObj::CPtr<CBatchPage> same = other->Pages().GetPages().front();
        Tests::LockPages({same});
        Tests::FindText(*same->GetTextStorage(), 1)->Replace(0, 0, 4, u"yours");
        AddTextBlock(*same, 2, u"more");
        Tests::UnlockPages({same});
        return true;
    });
    ASSERT_TRUE(process.Wait());
    Lock();
    EXPECT_EQ(TextsOf(*page), "yours+more");
    Write(1, u"ours");
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "ours+more");
}

TEST_F(PageContent, OtherContentGoesIntoTheSameObjects) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    const auto layout = page->GetLayout();
    const auto texts = page->GetTextStorage();
    const auto structure = page->GetPageStructure();
    const CBufferedPageItems first{{Type::Layout, page->GetItemBuffered(Type::Layout)},
                                   {Type::TextStorage, page->GetItemBuffered(Type::TextStorage)}};
    page->DeleteLayout();
    EXPECT_EQ(TextsOf(*page), "no layout");
    EXPECT_EQ(layout->GetRootContainer().GetCount(), 0);
    EXPECT_EQ(layout->GetRegion().GetBoundingRect(), VObj::CRect({0, 0, 1000, 800}));
    EXPECT_TRUE(texts->GetElements().empty());
    page->SetBufferedData(first);
    EXPECT_EQ(page->GetLayout(), layout);
    EXPECT_EQ(page->GetTextStorage(), texts);
    EXPECT_EQ(page->GetPageStructure(), structure);
    EXPECT_EQ(Tests::TextOf(*texts, 1), "one");
    AddTextBlock(*page, 2, u"two");  // the page still hears of it
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "one+two");
    EXPECT_EQ(layout->GetRootContainer().GetCount(), 2);

    // Somebody kept them longer than the page.
    Lock();
    EXPECT_NE(page->GetLayout(), layout);
    EXPECT_INTERNAL_ERROR(layout->GetRootContainer().DeleteAll());
    EXPECT_INTERNAL_ERROR(texts->Clear());
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "one+two");
}

/// As older versions left a page when they were killed, or a system that lost its power.
TEST_F(PageContent, BlocksWithoutTheirTextsAreNotRecognised) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    const auto older = page->GetItemBuffered(Type::Layout);
    page->DeleteLayout();
    AddTextBlock(*page, 2, u"two");
    Unlock();
    page->GetDataStorage().SetItemBuffered(Type::Layout, *older);
    for (const CPageDataTypes lost : {CPageDataTypes(), CPageDataTypes{Type::TextStorage}}) {
        page->GetDataStorage().Remove(lost);
        const auto other = Tests::OpenDocument(folder.Path());
        const VObj::CPtr<CBatchPage> same = other->Pages().GetPages().front();
        const auto layout = same->CopyItem<ILayout>(Type::Layout);
        EXPECT_FALSE(layout->GetBlockById(CGuidBasedIdentifier(IdOf(1)))->IsRecognized());
        Tests::LockPages({same});
        EXPECT_FALSE(BlockOf(*same, 1).IsRecognized());
        Tests::UnlockPages({same});
    }
}

/// Recognition would pass over them otherwise.
TEST_F(PageContent, BlocksThatAHostHasForgetADeletedText) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    page->DeleteText();
    EXPECT_FALSE(BlockOf(*page, 1).IsRecognized());
    Unlock();
}

TEST_F(PageContent, CountsTextsThatNobodyHasLoaded) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    Unlock();
    Lock();
    page->UpdateStatistics();
    EXPECT_EQ(page->GetCharCount(), 3);
    Unlock();
}

TEST_F(PageContent, DamagedContentReplacesNothing) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    std::string bytes = Tests::ContentOf(page->GetItemBuffered(Type::Layout));
    bytes.resize(bytes.size() / 2);
    EXPECT_THROW(page->SetBufferedData({{Type::Layout, Tests::MakeItem(Type::Layout, bytes)}}), VObj::CException);
    EXPECT_EQ(TextsOf(*page), "one");
    Unlock();
}

TEST_F(PageContent, DamagedItemsPassForNoNewerOnes) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    page->GetShellData()->SetProperty(u"mine", VObj::Make<Tests::CStoredNumber>(1));
    std::string bytes = Tests::ContentOf(page->GetItemBuffered(Type::Layout));
    Unlock();
    bytes.front() = '\x7F';
    page->GetDataStorage().SetItemBuffered(Type::Layout, *Tests::MakeItem(Type::Layout, bytes));
    const VObj::CUnicodeString shellData = folder / u"0001/shellData.dat";
    Tests::WriteText(shellData, '\x7F' + Tests::ReadText(shellData).substr(1));
    const Tests::CWarnings ignored;
    Lock();
    EXPECT_EQ(page->GetLayout()->GetRootContainer().GetCount(), 0);
    EXPECT_FALSE(page->GetShellData()->HasProperties());
    AddTextBlock(*page, 2, u"two");
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "two");
}

TEST_F(PageContent, DeletedBlocksTakeTheirTextsAlong) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    AddTextBlock(*page, 2, u"two");
    AddTextBlock(*page, 3, u"three");
    page->GetLayout()->GetRootContainer().DeleteRange({0, 2});
    EXPECT_EQ(Texts().GetElements().size(), 1u);
    EXPECT_EQ(TextsOf(*page), "two");
    Unlock();
}

TEST_F(PageContent, ResultsGoWithTheLastBlockThatHasAny) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    page->ApplyRecognitionResult(
        {.blockTypes = {TBlockType::Text}, .isRecognized = true, .firstValue = CPageHash{1}, .secondValue = {}}, true);
    page->UpdateStatistics();
    page->SetMarkEvent(true);
    Unlock();
    EXPECT_EQ(page->GetCharCount(), 3);
    EXPECT_TRUE(page->HasSignificantBlocks());
    EXPECT_FALSE(page->GetAttributes().recognitionEvent.event.IsEmpty());

    Lock();
    CLayoutSupport().SetRecognized(BlockOf(*page, 1), false);
    EXPECT_FALSE(Has(TPageFlag::HasTextStorage));
    EXPECT_TRUE(Has(TPageFlag::HasLayout));
    EXPECT_EQ(page->GetCharCount(), 0);
    EXPECT_TRUE(page->GetAttributes().recognitionEvent.event.IsEmpty());
    EXPECT_TRUE(page->GetAttributes().markEvent.IsEmpty());
    EXPECT_EQ(page->GetRecognizeEvent()->GetRecognitionCount(), 0);
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "none");

    // What was just put in is not taken away.
    Lock();
    Texts().SetBarcodeText(IdOf(9), u"early");
    AddBlock(*page, 9, TBlockType::Barcode);
    EXPECT_EQ(Texts().GetElements().size(), 1u);
    {
        CBatchPageBulkUpdate update(*page);
        page->GetLayout()->GetRootContainer().DeleteAll();
        AddTextBlock(*page, 4, u"four");
        update.Close();
    }
    EXPECT_TRUE(Has(TPageFlag::HasTextStorage));
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "four");
}

/// A host fills a page by hand, in several steps.
TEST_F(PageContent, TypedTextStaysWhereNothingWasRecognised) {
    Lock();
    AddBlock(*page, 1);
    Texts().SetRecognizedText(IdOf(1), Tests::Recognized({{u"typed"}}), Synthesis::TParagraphExtraction::SingleLines);
    Unlock();
    Lock();
    BlockOf(*page, 1).SetRegion({{10, 20, 200, 40}});
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "typed");
}

/// Or nobody would read them again.
TEST_F(PageContent, BlocksWhoseTextsWereDeletedAreNotRecognisedWhenOthersGetText) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    AddTextBlock(*page, 2, u"two");
    Unlock();
    page->DeleteText();
    Lock();
    Texts().SetRecognizedText(IdOf(1), Tests::Recognized({{u"typed"}}), Synthesis::TParagraphExtraction::SingleLines);
    Unlock();
    Lock();
    EXPECT_FALSE(BlockOf(*page, 2).IsRecognized());
    EXPECT_EQ(TextsInNewSession(), "typed+none");
    Unlock();

    // Synthesis gives a page all its texts at once, and be it none.
    page->DeleteText();
    Lock();
    page->SetItem(Type::TextStorage, VObj::DoCreateObject(GetPageItem(Type::TextStorage).className).Get());
    Unlock();
    Lock();
    EXPECT_FALSE(BlockOf(*page, 1).IsRecognized());
}

TEST_F(PageContent, TellsTheLanguagesThatItWasReadIn) {
    Lock();
    EXPECT_TRUE(page->GetOcrLanguageNames().empty());
    const auto block = VObj::CreateObject<DocumentProcessing::ITextBlock>(u"DocumentProcessing.TextBlock");
    for (const char16_t* const name : {u"Japanese", u"English"}) {
        block->recognizerParams.languages.emplace_back().name = name;
    }
    const auto languages = VObj::Make<COcrLanguagesStorage>();
    languages->Fill({block});
    page->SetItem(Type::OcrLanguagesStorage, languages.Get());
    Unlock();
    Lock();
    EXPECT_EQ(page->GetOcrLanguageNames(), (VObj::CArray<VObj::CUnicodeString>{u"English", u"Japanese"}));
}

TEST_F(PageContent, IsUnloadedOnlyWhenNobodyHasAnyOfIt) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    const auto refuses = [&](VObj::CPtr<VObj::IObject> object) {
        const bool isRefused = !page->TrySaveAndUnload();
        object = nullptr;
        return isRefused;
    };
    EXPECT_TRUE(refuses(page->GetLayout()));
    EXPECT_TRUE(refuses(page->GetPageStructure()));
    EXPECT_TRUE(refuses(page->GetTextStorage()));
    EXPECT_TRUE(refuses(Texts().FindElement(IdOf(1))));
    EXPECT_TRUE(page->TrySaveAndUnload());
    EXPECT_EQ(Tests::TextOf(Texts(), 1), "one");
    Unlock();
}

/// The place in this library that noticed it would tell hosts nothing.
TEST_F(PageContent, HostsHearWhatTheyDidWrong) {
    const auto faultOf = [](const auto& call) -> std::string {
        try {
            call();
        } catch (const VObj::CInternalError& error) {
            return error.what();
        }
        return {};
    };
    Lock();
    AddTextBlock(*page, 1, u"one");
    const auto text = Tests::FindText(Texts(), 1);
    const auto layout = page->GetLayout();
    IBlock& block = BlockOf(*page, 1);
    EXPECT_THAT(faultOf([&] { document->Close(); }), testing::HasSubstr("Pages are still locked"));
    EXPECT_THAT(faultOf([&] { BlockOf(*page, 1).AsTableBlock(); }), testing::HasSubstr("another kind"));
    Unlock();
    EXPECT_THAT(faultOf([&] { Unlock(); }), testing::HasSubstr("more often than it was locked"));
    EXPECT_THAT(faultOf([&] { page->GetLayout(); }), testing::HasSubstr("The page isn't locked"));
    EXPECT_THAT(faultOf([&] { text->Replace(0, 0, 1, u"O"); }), testing::HasSubstr("The edit is lost"));
    EXPECT_THAT(faultOf([&] { block.SetRegion({{1, 1, 50, 50}}); }), testing::HasSubstr("The edit is lost"));
    EXPECT_THAT(faultOf([&] { block.SetFlags(5); }), testing::HasSubstr("The edit is lost"));
    EXPECT_THAT(faultOf([&] { layout->GetRootContainer().DeleteAll(); }), testing::HasSubstr("The edit is lost"));
    EXPECT_EQ(layout->GetRootContainer().GetCount(), 1);
}

TEST_F(PageContent, OutlivesItsPage) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    const auto layout = page->GetLayout();
    const auto texts = page->GetTextStorage();
    const auto structure = page->GetPageStructure();
    {
        const Tests::CWarnings warnings;  // the page is still held
        page = nullptr;
        document = nullptr;
    }
    EXPECT_INTERNAL_ERROR(layout->GetRootContainer().DeleteAll());
    EXPECT_INTERNAL_ERROR(texts->Clear());
    structure->SetContent({});
}

/// Edits of every kind, undone and redone: the same bytes come back.
class UndoOfPageContent : public PageContent {
protected:
    const VObj::CPtr<Undo::CUndoManager> undo = VObj::Make<Undo::CUndoManager>();
    std::mt19937 random{20};

    int Random(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

    /// What the page has, and what its record says that belongs to it.
    std::string State() {
        std::string state;
        LayoutDataTypes.ForEach([&](Type type) {
            const std::string content = Tests::ContentOf(page->GetItemBuffered(type));
            state += VObj::ToUtf8(GetPageItem(type).stem) + "=" + std::to_string(content.size()) + "/" +
                     std::to_string(std::hash<std::string>()(content) % 10000) + " ";
        });
        const CBatchPageAttributes& record = page->GetAttributes();
        return state + (record.markEvent.IsEmpty() ? "" : "marked") +
               (record.recognitionEvent.event.IsEmpty() ? "" : "recognised");
    }

    VObj::CArray<int> PresentBlocks() {
        VObj::CArray<int> present;
        for (int number = 1; number < 10; ++number) {
            if (page->GetLayout()->GetBlockById(CGuidBasedIdentifier(IdOf(number))) != nullptr) {
                present.push_back(number);
            }
        }
        return present;
    }

    void EditBlock(int number) {
        switch (Random(4)) {
            case 0:
                BlockOf(*page, number).SetRegion({{Random(50), 1, 60, 9}});
                break;
            case 1:
                CLayoutSupport().SetRecognized(BlockOf(*page, number), Random(2) == 0);
                break;
            case 2:
                BlockOf(*page, number).SetStringProperty(u"n", VObj::UnicodeStr(Random(9)));
                break;
            default: {
                auto& blocks = page->GetLayout()->GetRootContainer();
                blocks.DeleteAt(blocks.IndexOf(CGuidBasedIdentifier(IdOf(number))));
            }
        }
    }

    /// As one step.
    void EditRandomly() {
        const CUndoStackGroup group(undo.Get());
        const VObj::CArray<int> present = PresentBlocks();
        const int number = present.empty() ? 0 : present[static_cast<std::size_t>(Random(std::ssize(present)))];
        switch (Random(12)) {
            case 0:
                page->SetMarkEvent(Random(2) == 0);
                break;
            case 1:
                page->DeleteText();
                break;
            case 2:
                page->DeleteLayout();
                break;
            case 3:
                page->DeletePageStructure(Random(2) == 0);
                break;
            case 4: {
                const auto properties = VObj::CreateObject<IPropertySet>(u"Kavari.CreatablePropertySet");
                properties->SetProperty(u"n", VObj::Make<Tests::CStoredNumber>(Random(9)));
                page->GetLayout()->SetFlags(page->GetLayout()->GetFlags() + 1);  // now there is one
                page->SetItem(Type::LayoutProperties, Random(3) == 0 ? nullptr : properties.Get());
                break;
            }
            case 5:
                page->SetBufferedData(sample);
                break;
            case 6:
                page->Save();
                break;
            case 7:
                page->ApplyRecognitionResult(
                    {.blockTypes = {TBlockType::Text}, .isRecognized = Random(2) == 0, .firstValue = CPageHash{1}},
                    Random(2) == 0);
                break;
            case 8:
            case 9:
                if (number > 0) {
                    EditBlock(number);
                }
                break;
            default:
                if (const int free = 1 + Random(9); std::ranges::find(present, free) == present.end()) {
                    AddTextBlock(*page, free, Random(2) == 0 ? u"some text" : u"other");
                } else if (Tests::FindText(Texts(), free)) {
                    Write(free, Random(2) == 0 ? u"typed" : u"");
                }
        }
    }

    CBufferedPageItems sample;

    void SetUp() override {
        const auto other = Tests::AddPage(*document);
        Tests::LockPages({other});
        AddTextBlock(*other, 3, u"from elsewhere");
        AddTextBlock(*other, 5, u"too");
        other->GetLayout()->SetFlags(77);
        sample = {{Type::Layout, other->GetItemBuffered(Type::Layout)},
                  {Type::TextStorage, other->GetItemBuffered(Type::TextStorage)}};
        Tests::UnlockPages({other});
    }
};

TEST_F(UndoOfPageContent, BringsBackTheSameBytes) {
    for (unsigned run = 0; run < 30; ++run) {
        SCOPED_TRACE(run);
        random.seed(run);
        Lock();
        page->SetUndoManager(undo.Get());
        VObj::CArray<std::string> states{State()};
        for (int i = 0; i < 40; ++i) {
            EditRandomly();
            if (const std::string state = State(); state != states.back()) {
                states.push_back(state);
            }
        }
        // Some steps change nothing that is looked at.
        auto expected = states.rbegin();
        while (undo->CanUndo()) {
            undo->Undo();
            const std::string state = State();
            if (state != *expected) {
                ASSERT_EQ(state, *++expected) << states.rend() - expected;
            }
        }
        EXPECT_EQ(State(), states.front());
        while (undo->CanRedo()) {
            undo->Redo();
        }
        EXPECT_EQ(State(), states.back());
        const std::string texts = TextsOf(*page);
        Unlock();
        const auto other = Tests::OpenDocument(folder.Path());
        EXPECT_EQ(TextsOf(*other->Pages().GetPages().front()), texts);
    }
}

TEST_F(UndoOfPageContent, OneEditIsOneStep) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    page->SetUndoManager(undo.Get());
    page->SetMarkEvent(true);
    const std::string before = State();
    Write(1, u"two");
    EXPECT_TRUE(page->GetAttributes().markEvent.IsEmpty());
    undo->Undo();
    EXPECT_EQ(State(), before);
    page->GetLayout()->GetRootContainer().DeleteAll();
    undo->Undo();
    EXPECT_EQ(State(), before);
    Unlock();
    EXPECT_EQ(TextsInNewSession(), "one");
}

TEST_F(UndoOfPageContent, TakesBackThatThePageNeedsASynthesis) {
    Lock();
    AddTextBlock(*page, 1, u"one");
    page->SetDocumentSynthesisHash(ComputeSynthesisHash(page->GetDocument().GetOptions()));
    page->SetUndoManager(undo.Get());
    AddBlock(*page, 2);
    EXPECT_TRUE(page->IsDocumentSynthesisRequired());
    undo->Undo();
    EXPECT_FALSE(page->IsDocumentSynthesisRequired());
}

/// A table with its text, which has the same cells and columns at half the distance.
class TableOfPage : public UndoOfPageContent {
protected:
    ITableBlock& Table() { return BlockOf(*page, 7).AsTableBlock(); }
    VObj::CPtr<TextLayout::ITextTable> Text() { return VObj::As<TextLayout::ITextTable>(Texts().FindElement(IdOf(7))); }

    /// What cells cover, and the ids of their contents.
    std::vector<std::pair<VObj::CRect, VObj::CGuid>> CellsOfBlock() {
        std::vector<std::pair<VObj::CRect, VObj::CGuid>> cells;
        for (int32_t i = 0; i < Table().GetCells().GetCount(); ++i) {
            const ITableCell& cell = *Table().GetCells().GetAt(i);
            cells.emplace_back(cell.GetGridRect(), cell.GetBlock().GetId().Guid());
        }
        std::ranges::sort(cells);
        return cells;
    }
    std::vector<std::pair<VObj::CRect, VObj::CGuid>> CellsOfText() {
        std::vector<std::pair<VObj::CRect, VObj::CGuid>> cells;
        for (const TextLayout::CTextTableCell& cell : Text()->GetGrid().cells) {
            cells.emplace_back(cell.grid, cell.content);
        }
        std::ranges::sort(cells);
        return cells;
    }

    void SetUp() override {
        UndoOfPageContent::SetUp();
        Lock();
        AddBlock(*page, 7, TBlockType::Table).SetRegion({{0, 0, 400, 400}});
        Table().SetGrid({100, 200, 300}, {100, 200, 300}, nullptr);
        CLayoutSupport().SetRecognized(Table(), true);
        TextLayout::CTextTableGrid grid{{0, 50, 100, 150, 200}, {0, 50, 100, 150, 200}, {}};
        for (const auto& [rect, id] : CellsOfBlock()) {
            grid.cells.push_back({rect, id});
        }
        Texts().SetTable(IdOf(7), grid);
        page->SetUndoManager(undo.Get());
    }

    void EditTable() {
        ITableSeparators& separators =
            Random(2) == 0 ? Table().GetVerticalSeparators() : Table().GetHorizontalSeparators();
        ITableCells& cells = Table().GetCells();
        const int columns = Table().GetVerticalSeparators().GetCount() - 1;
        const int rows = Table().GetHorizontalSeparators().GetCount() - 1;
        const int left = Random(columns);
        const int top = Random(rows);
        const GridRect rect{left, top, std::min(columns, left + 1 + Random(3)), std::min(rows, top + 1 + Random(3))};
        switch (Random(5)) {
            case 0: {
                const int position = 1 + Random(399);
                bool isFree = separators.GetCount() < 8;
                for (int32_t i = 0; i < separators.GetCount(); ++i) {
                    isFree = isFree && separators.GetAt(i)->GetPosition() != position;
                }
                if (isFree) {
                    separators.Add(position);
                }
                break;
            }
            case 1:
                if (separators.GetCount() > 3) {
                    separators.Delete(1 + Random(separators.GetCount() - 2));
                }
                break;
            case 2:
                if (cells.CanMergeCells(rect)) {
                    cells.MergeCells(rect);
                }
                break;
            case 3:
                cells.SplitCells(rect);
                break;
            default:
                cells.GetAt(Random(cells.GetCount()))
                    ->SetBlockType(Random(2) == 0 ? TBlockType::RasterPicture : TBlockType::Text);
        }
    }
};

/// The page looks over all its blocks each time: telling it of each cell would take hours for a large table.
TEST_F(PageContent, HearsTwiceOfAnEditOfATable) {
    struct CCountingPage final : IBatchPageContentChangesNotify {
        int edits = 0;
        void OnTextChanged(bool, bool) override {}
        void OnDocumentDataUsed() override {}
        void OnContentEdited(bool, bool) override { ++edits; }
    } counting;
    Lock();
    AddBlock(*page, 7, TBlockType::Table).SetRegion({{0, 0, 400, 400}});
    CBatchPageObjectsTracer tracer(counting);
    tracer.TraceLayout(page->GetLayout());
    BlockOf(*page, 7).AsTableBlock().SetGrid({100, 200, 300}, {100, 200, 300}, nullptr);
    EXPECT_EQ(counting.edits, 2);
}

TEST_F(TableOfPage, TakesItsTextAlong) {
    const std::string first = State();
    for (unsigned run = 0; run < 10; ++run) {
        SCOPED_TRACE(run);
        random.seed(run);
        for (int i = 0; i < 40; ++i) {
            EditTable();
            ASSERT_EQ(CellsOfText(), CellsOfBlock()) << i;
            ASSERT_EQ(std::ssize(Text()->GetGrid().columns), Table().GetVerticalSeparators().GetCount());
        }
        const std::string last = State();
        for (const bool isLastTime : {false, true}) {
            while (undo->CanUndo()) {
                undo->Undo();
            }
            ASSERT_EQ(State(), first);
            while (!isLastTime && undo->CanRedo()) {
                undo->Redo();
            }
            ASSERT_EQ(State(), isLastTime ? first : last);
        }
    }
}

}  // namespace
