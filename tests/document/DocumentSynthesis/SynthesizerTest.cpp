#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/DocumentSynthesis/TextStyleNameTool.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Storage/FolderCopy.h"
#include "engine/ComposedPages.h"
#include "engine/PdfSamples.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/KilledProcess.h"
#include "support/OperationListener.h"
#include "support/PageTexts.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IDocumentExporter.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IIncrementalPdfExporter.h>
#include <Kavari/IPageTextSource.h>
#include <Kavari/ISynthesisOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

namespace {

using namespace Kavari;
using TextLayout::CParagraphStyle;
using TextLayout::EStyleRole;
using Type = TDocumentPageDataType;

class CMessages final : public IProcessingCallback {
public:
    std::vector<std::string> texts;
    std::function<bool()> isCancelled = [] { return false; };

    std::function<void()> onMessages = [] {};

    void ProcessMessages() override { onMessages(); }
    bool IsCancelled() override { return isCancelled(); }
    void SetProgress(int32_t) override {}
    void ReportMessage(const CProcessingMessage& message) override { texts.push_back(VObj::ToUtf8(message.text)); }
    void BeginStage() override {}
    void EndStage() override {}
};

class Synthesizer : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<CMessages> callback = VObj::Make<CMessages>();

    /// A page as recognition would leave it, with a heading in block 1 and text in block 2.
    VObj::CPtr<CBatchPage> AddRead(VObj::CUnicodeStringView heading) {
        const auto composed = VObj::Make<Tests::CComposedPage>();
        composed->AddBlock(1, heading, {.size = 20, .isBold = true});
        composed->AddBlock(2,
                           u"The quick brown fox jumps over the lazy dog while every other\nanimal looks on and "
                           u"wonders what it may be that makes him run\nlike this.");
        CPageCreateData data;
        data.sourceName = u"scan.tif";
        data.preparedImage.facts.format =
            CBatchPageImageFormat{.size = composed->GetImageSize(), .resolution = composed->resolution};
        CBatchLock lock(*document);
        auto page = document->Pages().CreatePage({}, data);
        lock.Unlock();
        Tests::LockPages({page});
        CLayoutSupport().SetRecognized(Tests::AddBlock(*page, 1), true);
        CLayoutSupport().SetRecognized(Tests::AddBlock(*page, 2), true);
        page->SetItem(Type::TextStorage, composed->texts.Get());
        Tests::UnlockPages({page});
        return page;
    }
    void Synthesize(const CBatchPagesArray& pages) {
        document->GetProcessor().SynthesizePages(MakeDocumentPagesArray(pages), callback.Get());
    }
    static VObj::CPtr<TextLayout::ITextStorage> TextsOf(CBatch& opened, int32_t number) {
        return AsBatchPage(*opened.GetPages().FindPage(number)).CopyItem<TextLayout::ITextStorage>(Type::TextStorage);
    }
    /// The role of a block's style, found out as another session does; nothing while it looks like all new texts.
    VObj::COptional<EStyleRole> RoleOf(int32_t page, int block) {
        const auto other = Tests::OpenDocument(folder / u"document");
        const auto paragraph = Tests::FindText(*TextsOf(*other, page), block)->GetParagraphs().at(0);
        const auto styles = other->GetEntireDocumentData().GetSynthesisData()->GetGlobalData()->GetStyles();
        const auto style = styles->FindCharacterStyle(paragraph->params.At(0).style);
        return paragraph->params.At(0).size != 0 ? styles->FindParagraphStyle(style->paragraphStyle)->role
                                                 : VObj::COptional<EStyleRole>();
    }
};

TEST_F(Synthesizer, GivesPagesStylesThatOthersSee) {
    const auto first = AddRead(u"Foxes");
    const auto second = AddRead(u"Dogs");
    const auto other = Tests::OpenDocument(folder / u"document");
    other->GetEntireDocumentData().GetSynthesisData()->GetGlobalData();
    EXPECT_TRUE(first->IsDocumentSynthesisRequired());
    Synthesize({first, second});
    EXPECT_TRUE(callback->texts.empty()) << callback->texts.front();
    EXPECT_FALSE(first->IsDocumentSynthesisRequired());
    EXPECT_TRUE(document->IsDocumentSynthesisCurrent());
    EXPECT_TRUE(other->IsDocumentSynthesisCurrent());
    EXPECT_FALSE(first->IsLocked());
    EXPECT_EQ(RoleOf(1, 1), EStyleRole::Heading);
    EXPECT_EQ(RoleOf(2, 2), EStyleRole::Text);

    const VObj::CBytes texts = VObj::StoredBytes(*TextsOf(*document, 1));
    const auto layout = first->GetItemBuffered(Type::Layout);
    Synthesize({first, second});
    EXPECT_EQ(VObj::StoredBytes(*TextsOf(*document, 1)), texts);
    EXPECT_TRUE(first->GetItemBuffered(Type::Layout)->IsEqual(*layout));
}

TEST_F(Synthesizer, LeavesOutWhatOthersHold) {
    const CBatchPagesArray pages{AddRead(u"Foxes"), AddRead(u"Dogs"), AddRead(u"Owls")};
    const auto other = Tests::OpenDocument(folder / u"document");
    const CBatchPagesArray held{VObj::CPtr<CBatchPage>(&AsBatchPage(*other->GetPages().FindPage(2)))};
    Tests::LockPages(held);
    Synthesize(pages);
    ASSERT_EQ(callback->texts.size(), 1u);
    EXPECT_NE(callback->texts[0].find(": 2."), std::string::npos) << callback->texts[0];
    Tests::UnlockPages(held);
    EXPECT_EQ(RoleOf(1, 1), EStyleRole::Heading);
    EXPECT_EQ(RoleOf(2, 1), std::nullopt);
    EXPECT_EQ(RoleOf(3, 1), EStyleRole::Heading);
}

/// A page that follows another one than before may have gone on with its text.
TEST_F(Synthesizer, ComesBackToMovedPagesThatOthersHeld) {
    const CBatchPagesArray pages{AddRead(u"Foxes"), AddRead(u"Dogs"), AddRead(u"Owls")};
    ISynthesisOptions& options = *document->GetOptions().GetSynthesisOptions();
    options.SetAttributes(options.GetAttributes().Add(TSynthesisOptions::DetectOverflowingParagraphs));
    Synthesize(pages);
    EXPECT_TRUE(document->IsDocumentSynthesisCurrent());
    document->GetPages().MovePages({pages[2]}, nullptr);
    const auto other = Tests::OpenDocument(folder / u"document");
    const CBatchPagesArray held{VObj::CPtr<CBatchPage>(&AsBatchPage(*other->GetPages().FindPage(2)))};
    Tests::LockPages(held);
    Synthesize({});
    EXPECT_FALSE(document->IsDocumentSynthesisCurrent());
    Tests::UnlockPages(held);
    Synthesize({});
    EXPECT_TRUE(document->IsDocumentSynthesisCurrent());
}

TEST_F(Synthesizer, WaitsForWhoeverHasTheStyles) {
    const auto page = AddRead(u"Foxes");
    const auto other = Tests::OpenDocument(folder / u"document");
    VObj::COptional<CEntireDocumentDataLock> held;
    held.emplace(other->GetEntireDocumentData(), true, CEntireDocumentDataParts{});
    callback->onMessages = [&] {
        EXPECT_FALSE(held && page->IsLocked());  // who waits keeps nobody else waiting
        held.reset();
    };
    Synthesize({page});
    EXPECT_TRUE(callback->texts.empty());
    EXPECT_EQ(RoleOf(1, 1), EStyleRole::Heading);
}

TEST_F(Synthesizer, CanBeStoppedAndDoneAgain) {
    const CBatchPagesArray pages{AddRead(u"Foxes"), AddRead(u"Dogs"), AddRead(u"Owls")};
    callback->isCancelled = [&] { return !pages[0]->IsDocumentSynthesisRequired(); };
    Synthesize(pages);
    EXPECT_EQ(RoleOf(1, 1), EStyleRole::Heading);
    EXPECT_EQ(RoleOf(2, 1), std::nullopt);
    EXPECT_FALSE(document->Pages().HasLockedPages());
    EXPECT_FALSE(document->EntireDocumentData().SynthesisData().IsDocumentDataLocked());
    callback->isCancelled = [] { return false; };
    Synthesize(pages);
    EXPECT_EQ(RoleOf(3, 1), EStyleRole::Heading);
}

TEST_F(Synthesizer, CostsOthersNoEdit) {
    const auto first = AddRead(u"Foxes");
    AddRead(u"Dogs");
    const auto other = Tests::OpenDocument(folder / u"document");
    const VObj::CPtr<CBatchPage> edited(&AsBatchPage(*other->GetPages().FindPage(2)));
    CBatchDocumentData& otherData = other->EntireDocumentData().SynthesisData();
    const auto addStyle = [&](int id) {
        otherData.GetGlobalData()->GetStyles()->AddParagraphStyle({Tests::IdOf(id), u"Mine", EStyleRole::Text, -1, {}});
        otherData.UnlockDocumentData();
    };
    otherData.LockDocumentData(true);
    addStyle(1);
    callback->isCancelled = [&] {
        if (otherData.TryLockDocumentDataForWrite()) {
            addStyle(2);
        }
        Tests::LockPages({edited});
        Tests::FindText(*edited->GetTextStorage(), 1)->Replace(0, 0, 1, u"H");
        Tests::UnlockPages({edited});
        return false;
    };
    Synthesize({first});
    EXPECT_EQ(RoleOf(1, 1), EStyleRole::Heading);
    EXPECT_EQ(Tests::TextOf(*TextsOf(*other, 2), 1), "Hogs");
    const auto styles = document->EntireDocumentData().SynthesisData().GetGlobalData()->GetStyles();
    EXPECT_TRUE(styles->FindParagraphStyle(Tests::IdOf(1)));
    EXPECT_FALSE(styles->FindParagraphStyle(Tests::IdOf(2)));
}

/// Whatever stops a run: the document opens, its texts are there, and the next run completes.
class StoppedSynthesis : public Synthesizer {
protected:
    std::unique_ptr<Tests::CTestFolder> copy;

    void SetUp() override {
        AddRead(u"Foxes");
        AddRead(u"Dogs");
        document->Close();
    }
    void Prepare() {
        copy = std::make_unique<Tests::CTestFolder>(VObj::FileSystem::GetVirtualRootDir());
        CopyFolder(folder / u"document", copy->Path());
    }
    VObj::CPtr<CBatch> Run() const {
        auto opened = Tests::OpenDocument(copy->Path());
        opened->GetProcessor().SynthesizePages(MakeDocumentPagesArray(opened->Pages().GetPages()), nullptr);
        return opened;
    }
    void Check() const {
        const VObj::CPtr<CBatch> opened = Run();
        EXPECT_TRUE(opened->IsDocumentSynthesisCurrent());
        EXPECT_EQ(Tests::TextOf(*TextsOf(*opened, 1), 1), "Foxes");
        EXPECT_EQ(Tests::TextOf(*TextsOf(*opened, 2), 1), "Dogs");
        const auto styles = opened->EntireDocumentData().SynthesisData().GetGlobalData()->GetStyles();
        for (const auto& page : opened->Pages().GetPages()) {
            EXPECT_FALSE(page->IsDocumentSynthesisRequired());
            const auto look = Tests::FindText(*TextsOf(*opened, page->GetIndex()), 1)->GetParagraphs()[0]->params.At(0);
            EXPECT_TRUE(styles->FindCharacterStyle(look.style));
            EXPECT_NE(look.size, 0);
        }
    }
};

TEST_F(StoppedSynthesis, GoesOnAfterAKill) {
    Tests::ForEveryKill([this] { Prepare(); }, [this] { Run()->Close(); }, [this](bool) { Check(); });
}

TEST_F(StoppedSynthesis, GoesOnAfterAFullDisk) {
    Tests::ForEveryFailure([this] { Prepare(); }, [this] { Run()->Close(); }, [this](bool) { Check(); });
}

TEST_F(Synthesizer, ExportsFindLostStylesAgain) {
    Synthesize({AddRead(u"Foxes")});
    document->GetOptions().GetExportOptions()->GetPdfOptions()->SetExportMode(TPdfExportMode::TextAndPictures);
    const auto exportAtOnce = [&] {
        const CExportTarget target{folder / u"foxes.txt", TExportPagesSplitKind::SingleFile, nullptr};
        document->GetExporter().Export(document->GetPages().GetAllPages(), TDocumentExportFormat::Text, u"", target,
                                       false, nullptr, nullptr);
    };
    const auto exportInStages = [&] {
        IIncrementalPdfExporter& exporter = document->GetExporter().GetIncrementalPdfExporter();
        exporter.Start(folder / u"foxes.pdf");
        exporter.AddPages(document->GetPages().GetAllPages(), nullptr);
        exporter.Finish();
    };
    for (const std::function<void()>& run : {std::function<void()>(exportAtOnce), {exportInStages}}) {
        document->Close();
        VObj::FileSystem::Remove(folder / u"document/docdata/docGDS.dat");
        document->Open(folder / u"document");
        run();
        const auto look = Tests::FindText(*TextsOf(*document, 1), 1)->GetParagraphs()[0]->params.At(0);
        const auto styles = document->EntireDocumentData().SynthesisData().GetGlobalData()->GetStyles();
        ASSERT_TRUE(styles->FindParagraphStyle(look.style));
        EXPECT_EQ(styles->FindParagraphStyle(look.style)->role, EStyleRole::Heading);
    }
}

TEST_F(Synthesizer, DeletedTextsTakeNoOthersWithThem) {
    const CBatchPagesArray pages{AddRead(u"Foxes"), AddRead(u"Dogs")};
    IDocumentProcessor& processor = document->GetProcessor();
    processor.DeleteText(MakeDocumentPagesArray({pages[0]}), nullptr, nullptr);
    EXPECT_EQ(Tests::TextOf(*TextsOf(*document, 2), 1), "Dogs");

    Synthesize({pages[1]});
    const auto count = [&] {
        return document->GetEntireDocumentData().GetSynthesisData()->GetGlobalData()->GetStyles()->GetCount();
    };
    EXPECT_EQ(count(), 2);
    EXPECT_FALSE(processor.ResetDocumentSynthesisIfIdle());
    processor.ResetDocumentText();
    EXPECT_EQ(count(), 1);
    EXPECT_EQ(Tests::TextOf(*TextsOf(*document, 2), 1), "Dogs");
    EXPECT_EQ(RoleOf(2, 1), std::nullopt);
    EXPECT_TRUE(processor.ResetDocumentSynthesisIfIdle());

    // The last page with styles takes them along.
    Synthesize({pages[1]});
    EXPECT_EQ(count(), 2);
    document->GetPages().DeletePages({pages[1]});
    EXPECT_EQ(count(), 1);
}

TEST_F(Synthesizer, KeepsFoundStylesThatSomebodyHasChosen) {
    const auto page = AddRead(u"Foxes");
    Synthesize({page});
    Tests::LockPages({page});
    const auto heading = Tests::FindText(*page->GetTextStorage(), 1)->GetParagraphs()[0]->params.At(0);
    Tests::FindText(*page->GetTextStorage(), 2)->SetCharParams(0, 0, 9, heading, {TextLayout::ECharParam::Style});
    Tests::UnlockPages({page});
    document->GetProcessor().ResetDocumentText();
    Synthesize({page});
    EXPECT_EQ(RoleOf(1, 2), EStyleRole::Heading);
}

TEST_F(Synthesizer, LeavesUnreadPagesToBeRead) {
    const auto unread = Tests::AddPage(*document);
    Synthesize({unread, AddRead(u"Foxes")});
    EXPECT_TRUE(callback->texts.empty()) << callback->texts.front();
    EXPECT_EQ(RoleOf(2, 1), EStyleRole::Heading);
    EXPECT_FALSE(unread->GetItemBuffered(Type::Layout));
    EXPECT_TRUE(document->IsDocumentSynthesisCurrent());
}

TEST_F(Synthesizer, IsUndonePageByPage) {
    const auto page = AddRead(u"Foxes");
    Tests::LockPages({page});
    const auto undo = VObj::Make<Undo::CUndoManager>();
    page->SetUndoManager(undo.Get());
    Synthesize({page});
    EXPECT_EQ(page->GetTextStorage()->GetElements().size(), 2u);
    EXPECT_FALSE(page->IsDocumentSynthesisRequired());
    undo->Undo();
    EXPECT_TRUE(page->IsDocumentSynthesisRequired());
    EXPECT_FALSE(undo->CanUndo());
    page->ResetUndoManager();
    Tests::UnlockPages({page});
}

TEST_F(Synthesizer, KeepsStylesThatUndoMayBringBack) {
    const auto page = AddRead(u"Foxes");
    Synthesize({page});
    Tests::LockPages({page});
    const auto undo = VObj::Make<Undo::CUndoManager>();
    page->SetUndoManager(undo.Get());
    auto& blocks = page->GetLayout()->GetRootContainer();
    blocks.DeleteAt(0);
    Synthesize({page});
    undo->Undo();
    undo->Undo();
    EXPECT_FALSE(page->GetTextStorage()->NeedsStyles());
    page->ResetUndoManager();
    Tests::UnlockPages({page});
    EXPECT_EQ(RoleOf(1, 1), EStyleRole::Heading);
}

TEST_F(Synthesizer, TakesTextsThatHostsBring) {
    class CSource final : public IPageTextSource {
    public:
        void SetPageText(TextLayout::ITextStorage&) override { ADD_FAILURE(); }
        void FillBlockText(VObj::CUnicodeStringView blockId, Ocr::IRecognizerText& text) override {
            text.text = Tests::Recognized({{blockId == Tests::IdOf(1).UnicodeStr() ? u"brought" : u"other"}});
        }
    };
    const auto page = AddRead(u"Foxes");
    const auto source = VObj::Make<CSource>();
    callback->isCancelled = [] { return true; };
    document->GetProcessor().RecognizeAndSynthesizePage(*page, *source, callback.Get());
    EXPECT_EQ(Tests::TextOf(*TextsOf(*document, 1), 1), "Foxes");
    document->GetProcessor().RecognizeAndSynthesizePage(*page, *source, nullptr);
    EXPECT_EQ(Tests::TextOf(*TextsOf(*document, 1), 1), "brought");
    EXPECT_EQ(Tests::TextOf(*TextsOf(*document, 1), 2), "other");
    EXPECT_FALSE(page->IsDocumentSynthesisRequired());
}

TEST_F(Synthesizer, TellsHostsNothingThatWasPaintedOver) {
    class CSource final : public IPageTextSource {
    public:
        VObj::CUnicodeString said;

        void SetPageText(TextLayout::ITextStorage& text) override {
            said = VObj::As<TextLayout::IText>(text.GetElements().at(0))->GetParagraphs().at(0)->text;
        }
        void FillBlockText(VObj::CUnicodeStringView, Ocr::IRecognizerText&) override {}
    };
    Tests::WriteText(folder / u"a.pdf", Tests::MakePdf({{"BT /F 12 Tf 9 30 Td (Rent paid) Tj ET"}}));
    const auto pages = document->GetProcessor().AddImageFiles({folder / u"a.pdf"}, {});
    {
        const CDocumentPageLock lock(pages);
        CEraseImageOperationData bar;
        bar.rect = pages[0]->GetSourceAuxData()->GetTextLayer()->GetShownLetters().back();
        pages[0]->ModifyImage(TImageOperation::Erase, &bar);
    }
    const auto source = VObj::Make<CSource>();
    document->GetProcessor().RecognizeAndSynthesizePage(*pages[0], *source, nullptr);
    EXPECT_EQ(source->said, u"Rent");
}

TEST_F(Synthesizer, SuppliesOnePageAfterTheOther) {
    const auto first = AddRead(u"Foxes");
    const auto second = AddRead(u"Dogs");
    const auto supplier =
        VObj::Make<CDocumentSupplier>(*document, CBatchPagesArray{first}, CDocumentSupplier::EAccess::Read, false);
    EXPECT_EQ(supplier->GetAllPageIds(), (VObj::CArray<CPageId>{first->GetId(), second->GetId()}));
    EXPECT_INTERNAL_ERROR(supplier->SupplyPage(second->GetId()));
    EXPECT_INTERNAL_ERROR(supplier->GetSuppliedPageData(first->GetId()));
    EXPECT_FALSE(supplier->GetPageData(second->GetId())->IsSuppliedPage());
    EXPECT_TRUE(supplier->GetPageData(second->GetId())->GetPageStructureForRead());
    supplier->SupplyPage(first->GetId());
    EXPECT_INTERNAL_ERROR(supplier->SupplyPage(first->GetId()));
    EXPECT_INTERNAL_ERROR(supplier->WriteBackPage(first->GetId()));
    EXPECT_EQ(Tests::TextOf(*supplier->GetSuppliedPageData(first->GetId())->GetTextStorage(), 1), "Foxes");
    supplier->ReleasePage(first->GetId());
    EXPECT_FALSE(supplier->GetPageData(first->GetId())->HasPage());
}

TEST(StyleNames, CountTheStylesOfOneKind) {
    const auto data = VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    const auto styles = data->GetStyles();
    const auto add = [&](int id, VObj::CUnicodeStringView name, int32_t level, EStyleRole role = EStyleRole::Heading) {
        styles->AddParagraphStyle({Tests::IdOf(id), VObj::CUnicodeString(name), role, level, {}});
    };
    const VObj::CUnicodeString marker = TextLayout::DefaultStyleId.UnicodeStr();
    add(1, marker + u"|3", 1);
    add(2, u"", 1);
    add(3, u"", 1);
    add(4, u"", -1);
    add(5, marker + u"||7", 2);
    add(6, marker + u"|7|8", 2);
    add(7, u"Mine", 1);
    NameStyles(*styles);
    const auto tool = VObj::Make<CTextStyleNameTool>();
    EXPECT_INTERNAL_ERROR(tool->GetStyleNameById(Tests::IdOf(1)));
    const CTextStyleNameToolStyles held(tool, styles);
    const std::pair<int, VObj::CUnicodeString> names[] = {
        {1, u"Heading 1 (3)"}, {2, u"Heading 1 (4)"}, {3, u"Heading 1 (5)"}, {4, u"Heading"},
        {5, u"Heading 2 (7)"}, {6, marker + u"|7|8"}, {7, u"Mine"},          {9, Tests::IdOf(9).UnicodeStr()}};
    for (const auto& [id, name] : names) {
        EXPECT_EQ(tool->GetStyleNameById(Tests::IdOf(id)), name);
    }
    EXPECT_EQ(tool->GetStyleNameById(TextLayout::DefaultStyleId), u"Body text");
    EXPECT_FALSE(tool->IsCustomStyle(styles->GetAt(0)));
    EXPECT_TRUE(tool->IsCustomStyle(*styles->FindParagraphStyle(Tests::IdOf(7))));

    using enum TextLayout::ECharParam;
    TextLayout::CCharParams params;
    params.size = 242;
    params.isItalic = true;
    params.spacing = -10;
    params.scaling = 1005;
    styles->AddCharacterStyle({Tests::IdOf(8), Tests::IdOf(7), params, {Size, Bold, Italic, Spacing, Scaling}});
    EXPECT_EQ(tool->GetGeneratedStyleNameById(Tests::IdOf(8)), u"Mine + 12.1 pt,italic,spacing -1 pt,width 100%");
}

}  // namespace
