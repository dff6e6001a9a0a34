#include "Document/Page/BatchPage.h"
#include "Document/Page/OcrLanguagesStorage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Read/LayoutProcessor.h"
#include "Layout/LayoutSupport.h"
#include "engine/DrawnPages.h"
#include "engine/PdfSamples.h"
#include "support/Expect.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include <Brisca/IPdfDocumentsCache.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/ILanguageDatabase.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/IPageAnalysisOptions.h>
#include <Kavari/IPageObjects.h>
#include <Kavari/ITextLanguage.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/ITableBlock.h>

/// One page's analysis and recognition, with the engine itself.
namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using Tests::BlockOf;
using Tests::IdOf;
using Type = TBlockType;
using Mode = TPageReadMode;

/// Listens to the work on a page, and can stop it.
class CReader final : public IDPLayoutProcessorCallback {
public:
    int32_t progress = 0;
    /// From there on it wants the work to stop.
    int32_t lastProgress = 100;
    bool isCancelled = false;

    void ProcessMessages() override {}
    bool IsCancelled() override { return isCancelled; }
    void SetProgress(int32_t percent) override {
        EXPECT_GE(percent, progress);
        progress = percent;
        isCancelled = isCancelled || percent > lastProgress;
    }
    void AddTip(CDocumentProcessingTip) override {}
    void AddText(VObj::CUnicodeStringView) override {}
    void OnProcessRect(int32_t, const VObj::CRect&) override {}
    void OnUserPatternChanged() override {}
};

constexpr VObj::CRect StoryPlace{80, 70, 1000, 260};
constexpr VObj::CRect TablePlace{100, 400, 1000, 604};
constexpr VObj::CRect BarcodePlace{280, 780, 900, 920};

/// A text, a table of two rows and columns, and a barcode.
VObj::CPtr<CImageDocument> DrawPage() {
    Tests::CDrawnPage drawn({1200, 1100});
    drawn.Write("The old clock on the wall had\nstopped long ago and nobody\nknew how to mend it again.", 100, 120);
    for (const int y : {400, 500, 600}) {
        drawn.Fill({100, y, 1000, y + 4}, 0);
    }
    for (const int x : {100, 550, 996}) {
        drawn.Fill({x, 400, x + 4, 604}, 0);
    }
    drawn.Write("Apples", 150, 465);
    drawn.Write("Twelve", 600, 465);
    drawn.Write("Pears", 150, 565);
    drawn.Write("Seven", 600, 565);
    drawn.DrawCode39("*KV7A*", 300, 790);
    return VObj::Make<CImageDocument>(drawn.MakeDocument(), nullptr);
}

struct ReadPages : testing::Test {
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    VObj::CPtr<CBatchPage> page = Tests::AddPicturePage(*document, nullptr, DrawPage());
    const VObj::CPtr<CPageSessionHolder> sessions =
        VObj::Make<CPageSessionHolder>(GetRecognizerSessionParams(document->GetOptions()));
    CBatchPagesLock lock{*page};
    CReader reader;

    CDPLayoutProcessor Process(CPageReadRequest request) {
        return {VObj::Make<CPageBasedProcessingData>(*page), *sessions, std::move(request)};
    }
    void Store(CDPLayoutProcessor& processor, bool isRecognition) {
        CBufferedPageItems items;
        for (const auto& [type, item] : processor.TakeResults()) {
            items[type] = VObj::Make<CBufferedObject>(item.Get());
        }
        page->SetBufferedData(items);
        CPageRecognitionResult result{.blockTypes = GetLayoutBlockTypes(*page->GetLayout())};
        result.isRecognized = isRecognition || !page->GetTextStorage()->GetElements().empty();
        result.firstValue[0] = result.isRecognized;
        page->ApplyRecognitionResult(result, false);
    }
    /// Each answers whether there was anything to do.
    bool Analyze(CPageReadRequest request = {}) {
        CDPLayoutProcessor processor = Process(request);
        if (!processor.PrepareAnalysis()) {
            return false;
        }
        reader.progress = 0;
        processor.Analyze(reader);
        EXPECT_FALSE(processor.IsCancelled());
        Store(processor, false);
        return true;
    }
    bool Recognize(CPageReadRequest request = {}) {
        CDPLayoutProcessor processor = Process(request);
        if (!processor.PrepareRecognition({})) {
            return false;
        }
        reader.progress = 0;
        processor.Recognize(reader);
        EXPECT_FALSE(processor.IsCancelled());
        Store(processor, true);
        return true;
    }

    IBlock& Draw(int number, Type type, const VObj::CRect& place) {
        IBlock& block = Tests::AddBlock(*page, number, type);
        block.SetRegion({place});
        return block;
    }
    VObj::CArray<IBlock*> GetBlocks() {
        return page->GetLayout()->GetRootContainer().FindBlocks(GetBlockKindMaskWithoutContainer() |
                                                                CBlockSearchMask{TBlockSearchFlags::IntoContainers});
    }
    VObj::CArray<Type> GetTypes() {
        VObj::CArray<Type> types;
        std::ranges::transform(GetBlocks(), std::back_inserter(types), &IBlock::GetType);
        return types;
    }
    std::string TextOf(const IBlock& block) {
        const auto text = VObj::As<TextLayout::IText>(page->GetTextStorage()->FindElement(block.GetId().Guid()));
        std::string all;
        for (const auto& paragraph : text ? text->GetParagraphs() : TextLayout::CParagraphs()) {
            all += VObj::ToUtf8(paragraph->text);
        }
        return all;
    }
    VObj::CArray<std::string> CellsOf(ITableBlock& table) {
        VObj::CArray<std::string> texts;
        for (int32_t i = 0; i < table.GetCells().GetCount(); ++i) {
            texts.push_back(TextOf(table.GetCells().GetAt(i)->GetBlock()));
        }
        return texts;
    }
    /// As somebody who corrects a text.
    void Correct(const IBlock& block, const char16_t* text) {
        page->GetTextStorage()->SetRecognizedText(block.GetId().Guid(), Tests::Recognized({{text}}),
                                                  Synthesis::TParagraphExtraction::SingleLines);
    }
};

TEST_F(ReadPages, TakeWhatTheyKeepOfTheirPdfFile) {
    const VObj::CUnicodeString path = folder / u"a.pdf";
    Tests::WriteText(path,
                     Tests::MakePdf({{.content = "BT /F 24 Tf 20 30 Td (M\374ller) Tj ET",
                                      .font = "/Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding"}}));
    const auto picture = MakeImageDocument(Tests::GetImageServices()->Open(path, nullptr)->GetPageImage(0));
    const auto file =
        VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache")->GetDocumentAuxData(path, {});
    lock.Release();
    page = VObj::As<CBatchPage>(document->GetProcessor().AddImageWithAuxData(
        {.document = picture->GetImageDocument(), .auxData = file, .auxPageIndex = 0}, {}));
    VObj::FileSystem::Remove(path);
    const CBatchPagesLock ownLock(*page);
    ASSERT_TRUE(Analyze());
    ASSERT_TRUE(Recognize());
    ASSERT_THAT(GetBlocks(), SizeIs(1));
    EXPECT_EQ(TextOf(*GetBlocks()[0]), "M\u00FCller");
}

TEST_F(ReadPages, FindBlocksAndReadThemOnce) {
    ASSERT_TRUE(Analyze());
    EXPECT_EQ(reader.progress, 100);
    EXPECT_TRUE(page->HasSignificantBlocks());
    ASSERT_THAT(GetTypes(), ElementsAre(Type::Text, Type::Table, Type::Barcode));
    EXPECT_EQ(TextOf(*GetBlocks()[0]), "");

    ASSERT_TRUE(Recognize());
    EXPECT_EQ(reader.progress, 100);
    EXPECT_THAT(TextOf(*GetBlocks()[0]), HasSubstr("stopped long ago and nobody"));
    EXPECT_THAT(CellsOf(GetBlocks()[1]->AsTableBlock()), ElementsAre("Apples", "Twelve", "Pears", "Seven"));

    EXPECT_FALSE(Analyze());
    EXPECT_FALSE(Recognize());

    // Only what has changed is read again.
    Correct(*GetBlocks()[0], u"corrected");
    Correct(GetBlocks()[1]->AsTableBlock().GetCells().GetAt(0)->GetBlock(), u"corrected");
    GetBlocks()[1]->SetRegion({TablePlace});
    ASSERT_TRUE(Recognize());
    EXPECT_EQ(TextOf(*GetBlocks()[0]), "corrected");
    EXPECT_THAT(CellsOf(GetBlocks()[1]->AsTableBlock())[0], HasSubstr("Apples"));

    EXPECT_TRUE(Recognize({.recognizesAnew = true}));
    EXPECT_THAT(TextOf(*GetBlocks()[0]), HasSubstr("old clock"));
    EXPECT_TRUE(Analyze({.analyzesAnew = true}));
    EXPECT_EQ(TextOf(*GetBlocks()[0]), "");
}

TEST_F(ReadPages, ReadSingleBlocks) {
    const IBlock& story = Draw(1, Type::Text, StoryPlace);
    Draw(2, Type::Text, {100, 400, 550, 500});
    const CPageReadRequest first{.blockIds = {story.GetId()}};
    EXPECT_TRUE(Recognize(first));
    EXPECT_THAT(TextOf(BlockOf(*page, 1)), HasSubstr("nobody"));
    EXPECT_EQ(TextOf(BlockOf(*page, 2)), "");
    EXPECT_FALSE(Recognize(first));
    EXPECT_TRUE(Recognize());
    EXPECT_THAT(TextOf(BlockOf(*page, 2)), HasSubstr("Apples"));
}

TEST_F(ReadPages, DivideTablesOnce) {
    Draw(1, Type::Table, TablePlace);
    Draw(2, Type::Table, StoryPlace);
    const CPageReadRequest onlyStory{.blockIds = {CGuidBasedIdentifier(IdOf(2))}};
    EXPECT_TRUE(Recognize(onlyStory));
    Correct(BlockOf(*page, 2).AsTableBlock().GetCells().GetAt(0)->GetBlock(), u"corrected");

    // A table that was read as one cell is meant to be one.
    ASSERT_TRUE(Analyze());
    EXPECT_EQ(reader.progress, 100);
    EXPECT_THAT(CellsOf(BlockOf(*page, 1).AsTableBlock()), ElementsAre("", "", "", ""));
    EXPECT_THAT(CellsOf(BlockOf(*page, 2).AsTableBlock()), ElementsAre("corrected"));
    EXPECT_FALSE(Analyze());

    ASSERT_TRUE(Recognize());
    EXPECT_THAT(CellsOf(BlockOf(*page, 1).AsTableBlock()), ElementsAre("Apples", "Twelve", "Pears", "Seven"));
    EXPECT_TRUE(Analyze({.mode = Mode::AnalyzeWithTables}));
    EXPECT_THAT(CellsOf(BlockOf(*page, 1).AsTableBlock()), ElementsAre("", "", "", ""));
    EXPECT_THAT(GetTypes(), SizeIs(2));
}

TEST_F(ReadPages, AnalyseMarkedAreas) {
    Draw(1, Type::AutoAnalysis, StoryPlace);
    Draw(2, Type::AutoAnalysis, TablePlace);
    Draw(3, Type::Custom, BarcodePlace);
    ASSERT_TRUE(Analyze({.blockIds = {CGuidBasedIdentifier(IdOf(1))}}));
    EXPECT_THAT(GetTypes(), testing::UnorderedElementsAre(Type::Text, Type::AutoAnalysis, Type::Custom));

    // One in which nothing may be looked for waits for another time.
    const auto excluded = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    excluded->SetRect({0, 300, 1200, 700});
    EXPECT_FALSE(Analyze({.excludedArea = excluded}));
    EXPECT_TRUE(Recognize());
    EXPECT_THAT(GetTypes(), testing::UnorderedElementsAre(Type::Text, Type::AutoAnalysis, Type::Custom));
    EXPECT_TRUE(Analyze());
    EXPECT_THAT(GetTypes(), testing::UnorderedElementsAre(Type::Text, Type::Table, Type::Custom));
    EXPECT_THAT(TextOf(*GetBlocks()[0]), HasSubstr("nobody"));

    // Texts that are there stay when no new ones are wanted.
    const auto options = document->GetOptions().GetPageAnalysisOptions();
    options->SetAttributes(options->GetAttributes().Remove(TPageAnalysisOptions::DetectText));
    Draw(4, Type::AutoAnalysis, BarcodePlace);
    EXPECT_TRUE(Analyze());
    EXPECT_THAT(TextOf(*GetBlocks()[0]), HasSubstr("nobody"));
}

TEST_F(ReadPages, LeaveExcludedAreasOut) {
    const auto excluded = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    excluded->SetRect({50, 350, 1100, 950});
    ASSERT_TRUE(Analyze({.excludedArea = excluded}));
    EXPECT_THAT(GetTypes(), ElementsAre(Type::Text));
}

TEST_F(ReadPages, FindBarcodesAlone) {
    const CPageReadRequest barcodes{.mode = Mode::DetectBarcodes};
    ASSERT_TRUE(Analyze(barcodes));
    EXPECT_THAT(GetTypes(), ElementsAre(Type::Barcode));
    Draw(1, Type::Text, StoryPlace);
    ASSERT_TRUE(Analyze(barcodes));
    EXPECT_THAT(GetTypes(), ElementsAre(Type::Barcode, Type::Text));

    // What is still to be read stays so.
    ASSERT_TRUE(Recognize());
    document->GetOptions().GetOcrOptions()->SetSpeedQualityMode(TOcrSpeedQualityMode::Fast);
    ASSERT_TRUE(Analyze(barcodes));
    EXPECT_TRUE(Recognize());
}

TEST_F(ReadPages, KeepWhatTheyDontLookFor) {
    using enum TPageAnalysisOptions;
    const auto options = document->GetOptions().GetPageAnalysisOptions();
    const auto usual = options->GetAttributes().Add(RecognizeBarcodes).Add(SavePageObjects);
    const auto getCode = [&] {
        const IBlock* const last = GetBlocks().back();
        const auto code = VObj::As<TextLayout::ITextBarcode>(page->GetTextStorage()->FindElement(last->GetId().Guid()));
        return code ? VObj::ToUtf8(code->GetText()) : "";
    };
    options->SetAttributes(usual);
    ASSERT_TRUE(Analyze());
    ASSERT_TRUE(Recognize());
    EXPECT_EQ(getCode(), "KV7A");
    ASSERT_TRUE(Recognize({.recognizesAnew = true}));
    EXPECT_TRUE(page->GetPageObjects()->HasObjects());

    const CPageReadRequest again{.mode = Mode::Analyze, .blockIds = {}};
    GetBlocks()[1]->GetParentBlock()->AsBlockCollection().DeleteAt(1);  // a table alone would be looked into
    options->SetAttributes(
        {DetectBarcodes, RecognizeBarcodes, ProhibitSeparatorDetection, ProhibitSolidLayerDetection});
    ASSERT_TRUE(Analyze(again));
    EXPECT_THAT(GetTypes(), ElementsAre(Type::Text, Type::Barcode));
    EXPECT_THAT(TextOf(*GetBlocks()[0]), HasSubstr("nobody"));

    options->SetAttributes(VObj::CEnumSet<TPageAnalysisOptions>(usual).Remove(DetectBarcodes));
    ASSERT_TRUE(Analyze(again));
    EXPECT_THAT(GetTypes(), ElementsAre(Type::Text, Type::Table, Type::Barcode));
    EXPECT_EQ(TextOf(*GetBlocks()[0]), "");
    EXPECT_EQ(getCode(), "KV7A");
}

TEST_F(ReadPages, ReadEveryKindOfCell) {
    const auto options = document->GetOptions().GetPageAnalysisOptions();
    options->SetAttributes(options->GetAttributes().Add(TPageAnalysisOptions::RecognizeBarcodes));
    ITableBlock& table = Draw(1, Type::Table, {80, 70, 1150, 1000}).AsTableBlock();
    table.SetGrid({300, 700}, {}, nullptr);
    table.GetCells().GetAt(1)->SetBlockType(Type::Barcode);  // there is none
    table.GetCells().GetAt(2)->SetBlockType(Type::Barcode);
    ASSERT_TRUE(Recognize());
    ITableCells& cells = BlockOf(*page, 1).AsTableBlock().GetCells();
    EXPECT_THAT(TextOf(cells.GetAt(0)->GetBlock()), HasSubstr("nobody"));
    const VObj::CGuid code = cells.GetAt(2)->GetBlock().GetId().Guid();
    EXPECT_EQ(VObj::As<TextLayout::ITextBarcode>(page->GetTextStorage()->FindElement(code))->GetText(), u"KV7A");

    Correct(cells.GetAt(0)->GetBlock(), u"corrected");
    EXPECT_FALSE(Recognize());
    EXPECT_EQ(TextOf(cells.GetAt(0)->GetBlock()), "corrected");

    // One that is new is read by itself.
    cells.GetAt(1)->SetBlockType(Type::Text);
    ASSERT_TRUE(Recognize());
    EXPECT_EQ(TextOf(cells.GetAt(0)->GetBlock()), "corrected");
    Correct(cells.GetAt(1)->GetBlock(), u"corrected");
    cells.GetAt(0)->SetBlockType(Type::RasterPicture);
    cells.GetAt(0)->SetBlockType(Type::Text);
    ASSERT_TRUE(Recognize());
    EXPECT_THAT(TextOf(cells.GetAt(0)->GetBlock()), HasSubstr("nobody"));
    EXPECT_EQ(TextOf(cells.GetAt(1)->GetBlock()), "corrected");
    EXPECT_FALSE(Recognize());
}

TEST_F(ReadPages, ReadOnlyTheCellsThatHaveChanged) {
    ITableBlock& drawn = Draw(1, Type::Table, TablePlace).AsTableBlock();
    drawn.SetGrid({502}, {552}, nullptr);
    ASSERT_TRUE(Recognize());
    ITableBlock& table = BlockOf(*page, 1).AsTableBlock();
    ASSERT_THAT(CellsOf(table), ElementsAre("Apples", "Twelve", "Pears", "Seven"));
    Correct(table.GetCells().GetAt(0)->GetBlock(), u"corrected");
    Correct(table.GetCells().GetAt(3)->GetBlock(), u"corrected");

    table.GetVerticalSeparators().Add(850);  // through the cells on the right
    ASSERT_TRUE(Recognize());
    EXPECT_THAT(CellsOf(BlockOf(*page, 1).AsTableBlock()),
                ElementsAre("corrected", "Twelve", "", "Pears", "Seven", ""));
    EXPECT_FALSE(Recognize());
    BlockOf(*page, 1).AsTableBlock().GetCells().GetAt(2)->SetBlockType(Type::RasterPicture);
    ASSERT_TRUE(Recognize());  // there is nothing to read, but the table is up to date again
    EXPECT_THAT(CellsOf(BlockOf(*page, 1).AsTableBlock()),
                ElementsAre("corrected", "Twelve", "", "Pears", "Seven", ""));
    EXPECT_FALSE(Recognize());
}

TEST_F(ReadPages, LeaveMarksThatWereCorrected) {
    IBlock& group = Draw(1, Type::CheckmarkGroup, {80, 60, 1000, 300});
    for (const int number : {2, 3}) {
        const auto factory = VObj::CreateObject<IBlockFactory>(u"Kavari.BlockFactory");
        const auto mark = factory->CreateBlock(Type::Checkmark, CGuidBasedIdentifier(IdOf(number)));
        mark->SetRegion({{100 * number, 100, 100 * number + 40, 140}});
        group.AsBlockCollection().Add(*mark);
    }
    ASSERT_TRUE(Recognize());
    BlockOf(*page, 2).AsCheckmarkBlock().SetCheckmarkState(TCheckmarkState::Corrected);
    EXPECT_FALSE(Recognize());
    BlockOf(*page, 3).SetRegion({{350, 100, 390, 140}});
    EXPECT_TRUE(Recognize());
    EXPECT_EQ(BlockOf(*page, 2).AsCheckmarkBlock().GetCheckmarkState(), TCheckmarkState::Corrected);
}

TEST_F(ReadPages, PutNewTextsInThePlaceOfOldOnes) {
    ASSERT_TRUE(Analyze());
    ASSERT_TRUE(Recognize());
    const VObj::CGuid old = GetBlocks()[0]->GetId().Guid();
    Draw(1, Type::RasterPicture, {900, 100, 950, 200});
    Draw(2, Type::Text, {80, 960, 1000, 1060});  // there is nothing
    Draw(3, Type::AutoAnalysis, {60, 50, 1100, 300});
    Draw(4, Type::AutoAnalysis, {60, 950, 1100, 1080});
    ASSERT_TRUE(Analyze());
    ASSERT_TRUE(Recognize());
    EXPECT_THAT(GetTypes(),
                testing::UnorderedElementsAre(Type::Text, Type::Text, Type::Table, Type::Barcode, Type::RasterPicture));
    EXPECT_EQ(page->GetLayout()->GetBlockById(CGuidBasedIdentifier(old)), nullptr);
    EXPECT_FALSE(page->GetTextStorage()->FindElement(old));
    EXPECT_THAT(TextOf(*GetBlocks().back()), HasSubstr("nobody"));
}

TEST_F(ReadPages, LeaveOutBlocksWithoutAnArea) {
    Tests::AddBlock(*page, 1).SetRegion({});
    ASSERT_TRUE(Analyze());
    ASSERT_TRUE(Recognize());
    EXPECT_THAT(GetTypes(), testing::UnorderedElementsAre(Type::Text, Type::Text, Type::Table, Type::Barcode));
    EXPECT_TRUE(BlockOf(*page, 1).GetRegion().IsEmpty());
    EXPECT_FALSE(Analyze());
    EXPECT_FALSE(Recognize());
}

TEST_F(ReadPages, KnowAllLanguagesThatTheyWereReadIn) {
    const auto ocr = document->GetOptions().GetOcrOptions();
    ocr->SetAttributes(ocr->GetAttributes().Add(TOcrOptions::CollectOcrLanguagesStatistics));
    const auto getNames = [this] {
        return page->CopyItem<COcrLanguagesStorage>(TDocumentPageDataType::OcrLanguagesStorage)->GetNames();
    };
    Draw(1, Type::Text, StoryPlace);
    ASSERT_TRUE(Recognize());
    EXPECT_THAT(getNames(), ElementsAre(u"English"));
    const auto own = document->GetOptions().GetLanguageDatabase()->CreateTextLanguage({u"English"}, false);
    auto parts = own->GetLanguages();
    parts.at(0).name = u"Our own";
    own->SetLanguages(parts);
    ocr->SetLanguage(
        *VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator")->CreateFromTextLanguage(own));
    Draw(2, Type::Text, {100, 400, 550, 500});
    ASSERT_TRUE(Recognize({.blockIds = {CGuidBasedIdentifier(IdOf(2))}}));
    EXPECT_THAT(getNames(), ElementsAre(u"English", u"Our own"));
    ASSERT_TRUE(Recognize());
    ASSERT_TRUE(Recognize({.recognizesAnew = true}));
    EXPECT_THAT(getNames(), ElementsAre(u"Our own"));
}

TEST_F(ReadPages, StopWhenTheyAreTold) {
    reader.lastProgress = 10;
    CDPLayoutProcessor analysis = Process({});
    ASSERT_TRUE(analysis.PrepareAnalysis());
    analysis.Analyze(reader);
    EXPECT_TRUE(analysis.IsCancelled());
    EXPECT_LT(reader.progress, 100);
    EXPECT_THAT(GetBlocks(), IsEmpty());
    EXPECT_INTERNAL_ERROR(Process({.analyzesAnew = true, .blockIds = {CGuidBasedIdentifier(IdOf(1))}}));
}

}  // namespace
}  // namespace Kavari
