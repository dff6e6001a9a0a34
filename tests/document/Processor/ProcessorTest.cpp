#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/SourcePdfs.h"
#include "Document/Processor/DetectedTextLanguages.h"
#include "Document/Read/PageSessionHolder.h"
#include "engine/DrawnPages.h"
#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"
#include "support/Expect.h"
#include "support/OperationListener.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include <DocumentProcessing/IProcessingSession.h>
#include <Kavari/IDocumentCharRecognizer.h>
#include <Kavari/IEmptyPageDetectionOptions.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/Layout/ICheckmarkBlock.h>

#include <VObj/Archive/StoredObjects.h>

namespace {

using namespace Kavari;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Result = TPageSetResult;
using Results = CPageSetResult;
using Type = TBlockType;

class CProcessorListener final : public IPageProcessingListener {
public:
    std::vector<std::string> messages;
    std::function<void()> onPageStarted = [] {};

    void OnProgress(int32_t, int32_t) override {}
    void OnPageStarted(IDocumentPage&) override { onPageStarted(); }
    void OnPageFinished(IDocumentPage&) override {}
    void OnPageMessage(IDocumentPage&, const CProcessingMessage& message) override {
        messages.push_back(VObj::ToUtf8(message.text));
    }
};

class Processor : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    IDocumentProcessor& processor = document->GetProcessor();
    const VObj::CPtr<Tests::CCancellingCallback> callback = VObj::Make<Tests::CCancellingCallback>();
    const VObj::CPtr<CProcessorListener> listener = VObj::Make<CProcessorListener>();

    ~Processor() override { EXPECT_EQ(callback->openStages, 0); }

    VObj::CPtr<CBatchPage> AddDrawn(const Tests::CDrawnPage& drawn) {
        return Tests::AddPicturePage(*document, nullptr, VObj::Make<CImageDocument>(drawn.MakeDocument(), nullptr));
    }
    /// With a text, a page of 1000 x 800 that was recognised.
    VObj::CPtr<CBatchPage> AddTextPage(const char16_t* text) {
        auto page = Tests::AddPage(*document);
        const CBatchPagesLock lock(*page);
        Tests::AddTextBlock(*page, 1, text);
        return page;
    }
    VObj::CPtr<ILayout> MakeLayout(const std::vector<VObj::CRect>& blocks) {
        const auto source = Tests::AddPage(*document);
        const CBatchPagesLock lock(*source);
        for (std::size_t i = 0; i < blocks.size(); ++i) {
            Tests::AddBlock(*source, static_cast<int>(i) + 1).SetRegion({blocks[i]});
        }
        return VObj::As<ILayout>(VObj::DuplicateObject(*source->GetLayout()));
    }
    static VObj::CArray<VObj::CRect> BlocksOf(CBatchPage& page) {
        const CBatchPagesLock lock(page);
        VObj::CArray<VObj::CRect> places;
        const VObj::CPtr<ILayout> layout = page.GetLayout();
        for (const IBlock* const block :
             layout->GetRootContainer().FindBlocks(GetBlockKindMaskWithoutContainer() | GetBlockSearchFlags())) {
            places.push_back(block->GetRegion().GetBoundingRect());
        }
        return places;
    }
};

/// Blocks from elsewhere replace all that was on a page, and end where its picture does.
TEST_F(Processor, LoadsBlocks) {
    const auto page = AddTextPage(u"old text");
    const auto layout = MakeLayout({{10, 10, 500, 100}, {900, 700, 1200, 900}, {2000, 0, 2100, 50}});
    CLayoutSupport().SetRecognized(*layout->GetBlockById(CGuidBasedIdentifier(Tests::IdOf(1))), true);
    EXPECT_EQ(processor.LoadBlocks({page}, *layout, nullptr, listener.Get()), Results());
    EXPECT_THAT(BlocksOf(*page), ElementsAre(VObj::CRect{10, 10, 500, 100}, VObj::CRect{900, 700, 1000, 800}));
    EXPECT_THAT(listener->messages, ElementsAre(VObj::ToUtf8(MSG_KV_BLOCKS_OUT_OF_LAYOUT.UnicodeStr())));
    EXPECT_EQ(Tests::TextsOf(*page), "none+none");
    EXPECT_TRUE(page->GetWarnings() == nullptr || page->GetErrors().empty());
    {
        const CBatchPagesLock lock(*page);
        EXPECT_FALSE(Tests::BlockOf(*page, 1).IsRecognized());
    }

    const auto other = AddTextPage(u"other");
    processor.SaveLayoutToFile(*page, folder / u"blocks");
    EXPECT_EQ(processor.LoadBlocksFromFile({other}, folder / u"blocks", nullptr, listener.Get()), Results());
    EXPECT_EQ(BlocksOf(*other), BlocksOf(*page));
    EXPECT_THAT(listener->messages, SizeIs(1));
    Tests::WriteText(folder / u"blocks", "PL4L");
    EXPECT_RAISES(processor.LoadBlocksFromFile({other}, folder / u"blocks", nullptr, nullptr), ERR_KV_BAD_BLOCKS_FILE);
}

TEST_F(Processor, DeletesTextsAndLayouts) {
    const CDocumentPagesArray pages{AddTextPage(u"one"), AddTextPage(u"two")};
    EXPECT_EQ(processor.DeleteText({pages[0]}, nullptr, nullptr), Results());
    EXPECT_EQ(Tests::TextsOf(*VObj::As<CBatchPage>(pages[0])), "none");
    EXPECT_EQ(Tests::TextsOf(*VObj::As<CBatchPage>(pages[1])), "two");
    EXPECT_INTERNAL_ERROR(processor.DeleteLayout({pages[0], nullptr}, nullptr, nullptr));
    EXPECT_EQ(processor.DeleteLayout(pages, nullptr, nullptr), Results());
    EXPECT_THAT(BlocksOf(*VObj::As<CBatchPage>(pages[0])), IsEmpty());
    EXPECT_EQ(Tests::TextsOf(*VObj::As<CBatchPage>(pages[1])), "no layout");
}

/// A listener that throws ends the run; pages that were not reached keep what they have.
TEST_F(Processor, StopsWithItsHost) {
    const CDocumentPagesArray pages{AddTextPage(u"one"), AddTextPage(u"two")};
    const auto TextsOf = [&](std::size_t i) { return Tests::TextsOf(*VObj::As<CBatchPage>(pages[i])); };
    listener->onPageStarted = [] { throw std::runtime_error("host"); };
    EXPECT_RAISES(processor.DeleteText(pages, callback.Get(), listener.Get()), ERR_KV_GENERIC_TEXT_ERROR);
    EXPECT_EQ(TextsOf(0) + TextsOf(1), "onetwo");
    EXPECT_FALSE(document->Pages().HasLockedPages());

    listener->onPageStarted = [this] { callback->isCancelled = [] { return true; }; };
    EXPECT_EQ(processor.DeleteText(pages, callback.Get(), listener.Get()),
              (Results{Result::Cancelled, Result::PagesLeft, Result::NothingProcessed}));
    EXPECT_EQ(TextsOf(0) + TextsOf(1), "nonetwo");
    EXPECT_EQ(processor.CheckPageEmpty(*pages[0], callback.Get(), nullptr), std::nullopt);
}

TEST_F(Processor, ReplacesStylesOfSynthesisedPages) {
    const CDocumentPagesArray pages{AddTextPage(u"one"), AddTextPage(u"two")};
    const auto page = VObj::As<CBatchPage>(pages[0]);
    const auto styles = document->EntireDocumentData().SynthesisData().GetGlobalData()->GetStyles();
    const VObj::CGuid before = styles->GetDefaultStyleId();
    const VObj::CGuid after = Tests::IdOf(7);
    const auto replace = [&] { return processor.ReplaceStyles(pages, {{before, after}}, nullptr, nullptr); };
    EXPECT_INTERNAL_ERROR(replace());
    {
        CEntireDocumentDataLock lock(document->GetEntireDocumentData(), true, {TEntireDocumentDataPart::SynthesisData});
        styles->AddParagraphStyle({.id = after, .name = u"New", .params = {}});
        lock.Unlock();
    }
    EXPECT_EQ(replace(), Results{Result::NothingProcessed});

    const CBatchPagesLock lock(*page);
    page->Edit([&](CBatchPageAttributes& record) {
        record.recognitionEvent.event = document->GetLocks().MakeEvent();
        record.synthesisEvent.event = document->GetLocks().MakeEvent();
    });
    EXPECT_EQ(replace(), Results());
    const auto paragraphs = Tests::FindText(*page->GetTextStorage(), 1)->GetParagraphs();
    EXPECT_EQ(paragraphs.at(0)->params.At(0).style, after);
}

TEST_F(Processor, AsksWhatAPageLooksLike) {
    Tests::CDrawnPage drawn({1500, 900});
    drawn.Write("The old clock on the wall had\nstopped long ago and nobody\nknew how to mend it again.", 150, 150);
    const auto page = AddDrawn(drawn);
    const auto blank = AddDrawn(Tests::CDrawnPage({1500, 900}));
    EXPECT_EQ(processor.CheckPageEmpty(*page, callback.Get(), nullptr), false);
    EXPECT_EQ(processor.CheckPageEmpty(*blank, callback.Get(), nullptr), true);
    EXPECT_EQ(processor.DetectTextGraphics(*page, nullptr, nullptr), TTextGraphicsType::Latin);
    EXPECT_FALSE(processor.DetectShadowRegion(*page, nullptr)->IsEmpty());
    const auto [result, turns] = processor.CorrectOrientation({blank, page}, nullptr, nullptr);
    EXPECT_EQ(result, Results());
    ASSERT_THAT(turns, SizeIs(2));
    EXPECT_EQ(turns[0].page, page);
    EXPECT_EQ(turns[0].turn, DocumentProcessing::ETurn::None);

    EXPECT_EQ(processor.DetectDoublePage(*page, {}, nullptr), std::nullopt);
    EXPECT_THAT(processor.FindSplitRectangles(*page, TPageSplitSearch::DoublePage, nullptr), IsEmpty());
    EXPECT_EQ(processor.DetectPerspectiveQuad(*page), (CQuadrangle{{0, 0}, {1500, 0}, {1500, 900}, {0, 900}}));
    EXPECT_THAT(processor.FindBlackSquares(*page), IsEmpty());
    const auto area = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    area->SetRect({100, 100, 900, 400});
    VObj::FileSystem::MakeDir(folder / u"part");
    processor.SaveRegionAsDocument(*page, *area, folder / u"part");
    EXPECT_FALSE(VObj::FileSystem::List(folder / u"part", u"*").empty());
    EXPECT_EQ(processor.SplitColorLayers(*page, {}, callback.Get()), nullptr);
    EXPECT_FALSE(page->IsLockHeld());
}

/// What fails is kept with the page, and is no answer.
TEST_F(Processor, HasNoAnswerWhereThereIsNone) {
    const auto lost = Tests::AddPage(*document);
    EXPECT_EQ(processor.CheckPageEmpty(*lost, nullptr, listener.Get()), std::nullopt);
    EXPECT_THAT(lost->GetErrors(), SizeIs(1));
    EXPECT_THAT(listener->messages, SizeIs(1));

    const auto other = Tests::OpenDocument(folder / u"document");
    const CBatchPagesLock lock(*other->Pages().GetPages()[0]);
    EXPECT_RAISES(processor.DetectShadowRegion(*lost, nullptr), ERR_KV_SOME_PAGES_ARE_LOCKED);
    EXPECT_FALSE(processor.ResetDocumentSynthesisIfIdle());
}

TEST_F(Processor, LearnsCheckmarksAndKeepsTheOtherBlocks) {
    const auto page = AddDrawn(Tests::CDrawnPage({400, 400}));
    const CBatchPagesLock lock(*page);
    for (const auto& [number, type] : {std::pair(1, Type::Checkmark), {2, Type::Text}, {3, Type::Custom}}) {
        Tests::AddBlock(*page, number, type);
    }
    Tests::BlockOf(*page, 1).AsCheckmarkBlock().SetCheckmarkType(0);
    EXPECT_EQ(processor.LearnCheckmarks(*page, nullptr, nullptr), Results());
    EXPECT_THAT(page->GetErrors(), IsEmpty());
    EXPECT_THAT(BlocksOf(*page), SizeIs(3));
    EXPECT_EQ(Tests::BlockOf(*page, 1).AsCheckmarkBlock().GetTrainingData().GetValue0(), 0);  // it is empty
}

TEST_F(Processor, LooksIntoPdfFiles) {
    const std::string form = "/AcroForm << /Fields [3 0 R] >>";
    const std::string field = "<< /FT /Sig /T (s) /V << /Type /Sig >> /Subtype /Widget /Rect [0 0 9 9] >>";
    Tests::WriteText(folder / u"a.pdf",
                     Tests::MakePdf({{"BT /F 12 Tf (text) Tj ET"}, {"0 0 9 9 re f"}}, form, {field}));
    const auto pages = processor.AddImageFiles({folder / u"a.pdf"}, {});
    const auto check = [&](const CDocumentPagesArray& asked, TTextLayerCheck kind) {
        return processor.CheckTextLayer(asked, kind, nullptr, nullptr).answer;
    };
    EXPECT_FALSE(check({}, TTextLayerCheck::AnyPage));
    EXPECT_TRUE(check(pages, TTextLayerCheck::AnyPage));
    EXPECT_EQ(pages[0]->GetTextLayerType(), 1);
    EXPECT_EQ(pages[1]->GetTextLayerType(), 4);  // nobody had to look
    EXPECT_TRUE(check({}, TTextLayerCheck::EveryPage));
    EXPECT_FALSE(check(pages, TTextLayerCheck::EveryPage));
    EXPECT_EQ(document->GetSourcePdfs().openFile->GetDocument(), nullptr);

    EXPECT_EQ(processor.CheckPdfDigitalSignature(*pages[1], nullptr, nullptr), true);
    EXPECT_EQ(processor.CheckPdfDigitalSignature(*Tests::AddPage(*document), nullptr, nullptr), false);
}

/// Neither recognition nor other documents get it from there.
TEST_F(Processor, TakesNothingFromPdfFilesThatWasPaintedOver) {
    Tests::WriteText(folder / u"a.pdf", Tests::MakePdf({{"BT /F 12 Tf 9 9 Td (one two) Tj ET"}}));
    const auto page = processor.AddImageFiles({folder / u"a.pdf"}, {}).at(0);
    const CDocumentPageLock lock(page);
    const auto getLetters = [&] {
        const auto forRecognition = document->GetPageSessionHolder().FindSourceAuxData(
            CImageLoadData(AsBatchPage(*page), false), document->GetOptions());
        const auto text = page->GetSourceAuxData()->GetTextLayer();
        const auto letters = text ? text->GetShownLetters() : VObj::CArray<VObj::CRect>();
        EXPECT_EQ(forRecognition->GetTextLayer() ? forRecognition->GetTextLayer()->GetShownLetters().size() : 0u,
                  letters.size());
        return letters;
    };
    ASSERT_THAT(getLetters(), SizeIs(6));
    CEraseImageOperationData bar;
    bar.rect = getLetters()[0];
    page->ModifyImage(TImageOperation::Erase, &bar);
    EXPECT_THAT(getLetters(), SizeIs(3));
    page->ModifyImage(TImageOperation::RotateClockwise, nullptr);  // nobody knows where the bar is now
    EXPECT_THAT(getLetters(), IsEmpty());
}

TEST_F(Processor, AddsPicturesWithWhatTheirPdfFilesSay) {
    const auto file = VObj::CreateObject<AuxInfo::IDocumentAuxData>(u"Brisca.DocumentAuxData");
    const auto picture = Tests::MakePicture()->GetImageDocument();
    const auto page = processor.AddImageWithAuxData({.document = picture, .auxData = file, .auxPageIndex = 2}, {});
    const auto plain = processor.AddImageWithAuxData({.document = picture}, {});
    const CDocumentPageLock lock({page, plain});
    EXPECT_EQ(page->GetSourceAuxData()->GetPageIndex(), 2);
    EXPECT_EQ(plain->GetSourceAuxData(), nullptr);
    EXPECT_INTERNAL_ERROR(processor.AddImageWithAuxData({}, {}));
}

/// The pages tell which part of a file counts.
TEST_F(Processor, FindsLanguagesOfPdfFiles) {
    const auto text = [](const std::string& line) {
        return Tests::CSamplePage{"BT /F 6 Tf 5 40 Td (" + line + ") Tj ET", "/MediaBox [0 0 900 72]",
                                  "/Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding"};
    };
    Tests::WriteText(
        folder / u"a.pdf",
        Tests::MakePdf({text("The old clock on the wall had stopped long ago and nobody knew how to mend it"),
                        text("Die alte Uhr an der Wand war schon lange stehen geblieben und niemand kam"),
                        {"0 0 9 9 re f"}}));
    const auto pages = processor.AddImageFiles({folder / u"a.pdf"}, {});
    EXPECT_INTERNAL_ERROR(processor.DetectLanguages(pages, nullptr));
    const CDocumentPageLock lock(pages);
    const auto find = [&](const CDocumentPagesArray& asked) {
        return processor.DetectLanguages(asked, callback.Get());
    };
    EXPECT_THAT(find({pages[0]}), ElementsAre(u"English"));
    EXPECT_THAT(find({pages[2]}), IsEmpty());
    EXPECT_THAT(callback->progress, ElementsAre(0, 100, 0, 100));
    EXPECT_THAT(find(pages), SizeIs(2));
    callback->isCancelled = [] { return true; };
    EXPECT_THAT(find(pages), IsEmpty());
}

TEST_F(Processor, CountsWordsByLanguages) {
    const CDocumentPagesArray pages{AddTextPage(u"one 22 three"), AddTextPage(u"four five six")};
    auto counted = processor.CalculateLanguagesStatistics(pages, false, nullptr, nullptr);
    ASSERT_EQ(counted.answer->GetCount(), 1);
    EXPECT_EQ(counted.answer->GetAt(0)->GetLanguageName(), u"English");
    EXPECT_EQ(counted.answer->GetAt(0)->GetScore(), 5);
    document->GetOptions().GetOcrOptions()->SetLanguageDetectionMode(TOcrLanguageDetectionMode::DoNotDetect);
    counted = processor.CalculateLanguagesStatistics(pages, true, nullptr, nullptr);
    EXPECT_EQ(counted.answer->GetCount(), 0);
}

/// Though the page forgets what was said of it before.
TEST_F(Processor, LeavesUndoAndRedoAsTheyAreWhenItIsAsked) {
    const auto page = AddTextPage(u"one");
    const CBatchPagesLock lock(*page);
    page->Edit([](CBatchPageAttributes& record) { AddMessageWarning(record.warnings, u"Said before"); });
    const auto undo = VObj::Make<Undo::CUndoManager>();
    page->SetUndoManager(undo.Get());
    page->SetMarkEvent(true);
    undo->Undo();
    processor.CalculateLanguagesStatistics({page}, false, nullptr, nullptr);
    EXPECT_FALSE(undo->CanUndo());
    EXPECT_TRUE(undo->CanRedo());
    page->ResetUndoManager();
}

TEST(DetectedTextLanguages, AreAddedInTheirOrder) {
    const auto say = [](const IDetectedTextLanguagesStatistics& languages) {
        std::string text;
        for (int32_t i = 0; i < languages.GetCount(); ++i) {
            text +=
                VObj::ToUtf8(languages.GetAt(i)->GetLanguageName()) + std::to_string(languages.GetAt(i)->GetScore());
        }
        return text;
    };
    const auto languages =
        VObj::CreateObject<IDetectedTextLanguagesStatistics>(u"Kavari.DetectedTextLanguagesStatistics");
    for (const auto& [name, score] : {std::pair(u"French", 4), {u"English", 7}, {u"German", 4}}) {
        languages->AddLanguage(name, score);
    }
    EXPECT_EQ(say(*languages), "English7French4German4");
    CDetectedTextLanguagesStatistics others({{u"Czech", 4}, {u"German", 7}});
    others.AddStatistics(*languages);
    EXPECT_EQ(say(others), "English7German7French4German4Czech4");
    languages->AddLanguage(u"French", 10);
    EXPECT_EQ(say(*languages), "English7French14German4");
    const auto copy = VObj::As<IDetectedTextLanguagesStatistics>(VObj::DuplicateObject(*languages));
    EXPECT_EQ(say(*copy), say(*languages));
    EXPECT_INTERNAL_ERROR(copy->GetAt(-1));
}

TEST_F(Processor, FindsSignatures) {
    const auto page = AddTextPage(u"name");
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    const auto isSigned = [&](const VObj::CRect& rect) {
        region->SetRect(rect);
        return processor.DetectSignature(*page, *region);
    };
    EXPECT_FALSE(isSigned({10, 20, 16, 40}));
    const CBatchPagesLock lock(*page);
    Tests::FindText(*page->GetTextStorage(), 1)->SetTextKind(TextLayout::ETextKind::Signature);
    EXPECT_TRUE(isSigned({10, 20, 16, 40}));
    EXPECT_FALSE(isSigned({10, 20, 15, 40}));  // half a letter
    EXPECT_FALSE(isSigned({}));
}

TEST_F(Processor, ReadsCharacters) {
    Tests::CDrawnPage drawn({40, 60});
    drawn.Write("B", 8, 45);
    IDocumentCharRecognizer& recognizer = document->GetCharRecognizer();
    const auto read = [&](bool onlyLikely) {
        return recognizer.RecognizeCharacters(*drawn.MakeDocument()->GetImage(), {u"English"}, 300, onlyLikely);
    };
    ASSERT_FALSE(read(false).empty());
    EXPECT_EQ(read(false).front(), u"B");
    EXPECT_LE(read(true).size(), read(false).size());
    EXPECT_THROW(recognizer.RecognizeCharacters(*drawn.MakeDocument()->GetImage(), {u"Nowhere"}, 300, false),
                 VObj::CException);
}

}  // namespace
