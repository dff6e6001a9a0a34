#include "Document/Background/BatchOperation.h"
#include "Document/Background/ProcessQueue.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Pages/PageLocks.h"
#include "Options/OcrLanguage.h"
#include "engine/DrawnPages.h"
#include "engine/PdfSamples.h"
#include "support/Expect.h"
#include "support/OperationListener.h"
#include "support/OtherProcess.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/Warnings.h"

#include <Kavari/IBackgroundProcessesManager.h>
#include <Kavari/IDocumentPageWarnings.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/IUserDictionaries.h>
#include <Kavari/Layout/ILayout.h>
#include <TextLayout/ITextStorage.h>

#include <VObj/Files/SystemCalls.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Undo/UndoManager.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>

namespace Kavari {
namespace {

using Flag = TDocumentOperationFlag;
using Flags = CDocumentOperationFlags;
using testing::ElementsAre;

void AddDrawnPages(CBatch& document, const std::vector<std::string>& texts) {
    for (const std::string& text : texts) {
        Tests::CDrawnPage drawn({1200, 400});
        drawn.Write(text, 100, 100);
        Tests::AddPicturePage(document, drawn.MakeDocument()->GetImage().Get());
    }
}

/// The paragraphs of all texts, each with a line end.
std::string GetText(const VObj::CPtr<IDocumentPage>& page) {
    const CDocumentPageLock lock(page);
    std::string text;
    if (!page->HasSignificantBlocks()) {
        return text;  // perhaps it has no picture either
    }
    const auto texts = page->GetTextStorage();
    const auto blocks = page->GetLayout()->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags());
    for (const IBlock* const block : blocks) {
        if (const auto found = VObj::As<TextLayout::IText>(texts->FindElement(block->GetId().Guid()))) {
            for (const auto& paragraph : found->GetParagraphs()) {
                text += VObj::ToUtf8(paragraph->text) + "\n";
            }
        }
    }
    return text;
}

std::vector<std::string> GetTexts(CBatch& document) {
    std::vector<std::string> texts;
    std::ranges::transform(document.GetPages().GetAllPages(), std::back_inserter(texts), GetText);
    return texts;
}

struct Recognition : testing::TestWithParam<bool> {
    const Tests::CTestFolder folder;
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<Tests::COperationListener> listener = VObj::Make<Tests::COperationListener>();
    const VObj::CPtr<IBackgroundProcessesManager> workers =
        VObj::CreateObject<IBackgroundProcessesManager>(u"Kavari.BackgroundProcessesManager");

    Recognition() { workers->SetProcessCount(2); }
    ~Recognition() override { workers->StopAll(); }

    Flags Run(const VObj::CPtr<IDocumentOperation>& operation) {
        operation->AddPages(document->GetPages().GetAllPages());
        operation->Start({.listener = listener, .usesWorkers = GetParam()});
        return Finish(*operation);
    }
    static Flags Finish(IDocumentOperation& operation) {
        VObj::CreateObject<IDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter")->WaitForCompletion(operation);
        operation.Stop();
        return operation.GetOperationFlags();
    }
    Flags Read(const CPageReadRequest& request = {}) {
        return Run(document->GetProcessor().CreateRecognizeAnalyzeOperation(request, nullptr));
    }
};

/// What was read stays: in this session such pages get no task, after a reopen one that finds nothing to do.
TEST_P(Recognition, ReadsEachPageOnce) {
    AddDrawnPages(*document, {"The first page", "Another one"});
    EXPECT_EQ(Read(), (Flags{Flag::SynthesisRequired}));
    EXPECT_THAT(listener->said, testing::UnorderedElementsAre("1: finished", "2: finished"));
    EXPECT_THAT(GetTexts(*document), ElementsAre("The first page\n", "Another one\n"));
    EXPECT_EQ(Read(), (Flags{Flag::PagesSkipped, Flag::NothingChanged, Flag::SynthesisRequired}));
    document->Close();
    document = Tests::OpenDocument(folder.Path());
    EXPECT_THAT(GetTexts(*document), ElementsAre("The first page\n", "Another one\n"));
    EXPECT_EQ(Read(), (Flags{Flag::NothingChanged, Flag::SynthesisRequired}));
    EXPECT_EQ(Read({.recognizesAnew = true}), (Flags{Flag::SynthesisRequired}));
    EXPECT_THAT(GetTexts(*document), ElementsAre("The first page\n", "Another one\n"));
}

/// A dictionary that has gone since, or is none, doesn't keep pages from being read.
TEST_P(Recognition, SaysOnceWhatItDoesWithout) {
    AddDrawnPages(*document, {"The first page"});
    IOcrOptions& options = *document->GetOptions().GetOcrOptions();
    const auto language = VObj::Make<CLanguageDatabaseOcrLanguage>(IOcrLanguage::Names{u"English"});
    language->GetDictionariesRef() = {u"chemistry"};
    options.SetLanguage(*language);
    options.SetPatternMode(TUserPatternMode::ReadWithUserPattern);
    options.SetPatternName(u"typewriter");
    Read();
    EXPECT_THAT(listener->said, ElementsAre("1: The file \"chemistry\" does not exist.",
                                            "1: The user pattern \"typewriter\" has not been trained.", "1: finished"));
    EXPECT_THAT(GetTexts(*document), ElementsAre("The first page\n"));

    Tests::WriteText(folder / u"words.txt", "no compiled dictionary");
    document->GetOptions().GetUserDictionaries()->ImportDictionary(u"chemistry", folder / u"words.txt");
    listener->said.clear();
    Read({.recognizesAnew = true});
    EXPECT_THAT(listener->said, testing::Contains(testing::HasSubstr("chemistry.ukd\" is damaged")));
    EXPECT_THAT(GetTexts(*document), ElementsAre("The first page\n"));
}

/// Whoever asks for the same block twice still gets the others.
TEST_P(Recognition, ReadsTheBlocksThatAreLeft) {
    Tests::CDrawnPage drawn({1200, 800});
    drawn.Write("A title", 100, 100);
    drawn.Write("Some text", 100, 600);
    Tests::AddPicturePage(*document, drawn.MakeDocument()->GetImage().Get());
    Read({.mode = TPageReadMode::Analyze});
    CPageReadRequest request;
    {
        const auto page = document->GetPages().FindPage(1);
        const CDocumentPageLock lock(page);
        request.blockIds = {page->GetLayout()->GetRootContainer().GetAt(0)->GetId()};
    }
    Read(request);
    EXPECT_EQ(Read(request), (Flags{Flag::NothingChanged, Flag::SynthesisRequired}));
    EXPECT_THAT(GetTexts(*document), ElementsAre("A title\n"));
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("A title\nSome text\n"));

    // Also when what was read of them is old.
    {
        const auto page = document->GetPages().FindPage(1);
        const CDocumentPageLock lock(page);
        page->GetLayout()->GetRootContainer().GetAt(1)->SetRegion({{0, 500, 200, 700}});
    }
    request.recognizesAnew = true;
    Read(request);
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre(testing::Not(testing::HasSubstr("text"))));
}

TEST_P(Recognition, ReadsWhatItFindsInAMarkedArea) {
    Tests::CDrawnPage drawn({1200, 800});
    drawn.Write("A title", 100, 100);
    drawn.Write("Some text", 100, 600);
    Tests::AddPicturePage(*document, drawn.MakeDocument()->GetImage().Get());
    CPageReadRequest request;
    {
        const auto page = document->GetPages().FindPage(1);
        const CDocumentPageLock lock(page);
        IBlock& area = Tests::AddBlock(*page, 1, TBlockType::AutoAnalysis);
        area.SetRegion({{0, 0, 1200, 400}});
        request.blockIds = {area.GetId()};
    }
    Read(request);
    EXPECT_THAT(GetTexts(*document), ElementsAre("A title\n"));

    // What is found there a second time takes the place of the first, and gives it back.
    const auto page = document->Pages().GetPages().front();
    const CBatchPagesLock lock(*page);
    Tests::AddBlock(*page, 2, TBlockType::AutoAnalysis).SetRegion({{0, 0, 1200, 400}});
    const CGuidBasedIdentifier first = page->GetLayout()->GetRootContainer().GetAt(0)->GetId();
    const auto undo = VObj::Make<Undo::CUndoManager>();
    page->SetUndoManager(undo.Get());
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("A title\n"));
    EXPECT_EQ(page->GetLayout()->GetBlockById(first), nullptr);
    undo->Undo();
    EXPECT_FALSE(undo->CanUndo());
    EXPECT_THAT(GetTexts(*document), ElementsAre("A title\n"));
    EXPECT_NE(page->GetLayout()->GetBlockById(first), nullptr);
    page->ResetUndoManager();
}

TEST_P(Recognition, LeavesPagesOfPdfFilesAsTheyLieUnderDrawnBlocks) {
    const VObj::CUnicodeString path = folder / u"a.pdf";
    Tests::WriteText(path,
                     Tests::MakePdf({{"BT /F 24 Tf 20 30 Td (Some text) Tj ET", "/MediaBox [0 0 144 72] /Rotate 90"}}));
    const auto page = VObj::As<CBatchPage>(document->GetProcessor().AddImageFiles({path}, {}).at(0));
    const auto getSize = [&] {
        const CBatchPagesLock lock(*page);
        return Tests::GetPictureSize(*page);
    };
    const VObj::CSize size = getSize();
    {
        const CBatchPagesLock lock(*page);
        Tests::AddBlock(*page, 1, TBlockType::Text).SetRegion({{0, 0, size.width, size.height}});
    }
    Read();
    EXPECT_EQ(getSize(), size);
    const CBatchPagesLock lock(*page);
    EXPECT_EQ(page->GetLayout()->GetRootContainer().GetAt(0)->GetId().Guid(), Tests::IdOf(1));
}

TEST_P(Recognition, KeepsWhatWasSaidOfAPageThatNeedsNothing) {
    AddDrawnPages(*document, {"Some text"});
    Read();
    {
        const auto page = document->GetPages().FindPage(1);
        const CDocumentPageLock lock(page);
        Tests::AddBlock(*page, 1, TBlockType::AutoAnalysis).SetRegion({{0, 300, 1200, 400}});
    }
    Read();
    EXPECT_EQ(document->GetPages().FindPage(1)->GetWarnings()->GetCount(), 1);
    document->Close();
    document = Tests::OpenDocument(folder.Path());
    EXPECT_TRUE(Read().Has(Flag::NothingChanged));
    EXPECT_EQ(document->GetPages().FindPage(1)->GetWarnings()->GetCount(), 1);
}

/// The resized text was read before, but not as it is now.
TEST_P(Recognition, ReadsWhatWasEditedBesideAMarkedArea) {
    Tests::CDrawnPage drawn({1200, 800});
    drawn.Write("A title", 100, 100);
    drawn.Write("Some text", 100, 600);
    Tests::AddPicturePage(*document, drawn.MakeDocument()->GetImage().Get());
    {
        const auto page = document->GetPages().FindPage(1);
        const CDocumentPageLock lock(page);
        Tests::AddBlock(*page, 1).SetRegion({{0, 0, 180, 200}});
    }
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre(testing::Not(testing::HasSubstr("title"))));
    {
        const auto page = document->GetPages().FindPage(1);
        const CDocumentPageLock lock(page);
        Tests::BlockOf(*page, 1).SetRegion({{0, 0, 1200, 200}});
        Tests::AddBlock(*page, 2, TBlockType::AutoAnalysis).SetRegion({{0, 400, 1200, 800}});
    }
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("A title\nSome text\n"));
}

/// Another session looks at the page again.
TEST_P(Recognition, IsNoStepOfUndoWhereNothingIsLeftToRead) {
    AddDrawnPages(*document, {"Some text"});
    Read();
    document->Close();
    document = Tests::OpenDocument(folder.Path());
    const auto page = document->GetPages().FindPage(1);
    const CDocumentPageLock lock(page);
    const auto undo = VObj::Make<Undo::CUndoManager>();
    page->SetUndoManager(undo.Get());
    Read();
    EXPECT_FALSE(undo->CanUndo());
    page->ResetUndoManager();
}

/// What was found on a page doesn't fit any more once the host has turned it, and would undo that.
TEST_P(Recognition, KeepsWhatIsEditedMeanwhile) {
    AddDrawnPages(*document, {"Some text"});
    Read();
    const auto page = document->GetPages().FindPage(1);
    bool isTurned = false;
    listener->onProgress = [&] {
        if (!std::exchange(isTurned, true)) {
            const CDocumentPageLock lock(page);
            page->ModifyImage(TImageOperation::RotateClockwise, nullptr);
        }
    };
    Read({.analyzesAnew = true});
    EXPECT_TRUE(isTurned);
    EXPECT_EQ(page->GetImageInfo()->GetImageSize(), (VObj::CSize{400, 1200}));
    EXPECT_THAT(GetTexts(*document), ElementsAre("Some text\n"));
}

TEST_P(Recognition, GoesOnWhileOthersHaveWhatPagesShare) {
    AddDrawnPages(*document, {"Read"});
    const auto other = Tests::OpenDocument(folder.Path());
    const CEntireDocumentDataLock lock(other->GetEntireDocumentData(), true, CEntireDocumentDataParts::All());
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("Read\n"));
}

/// Analysis alone finds blocks without texts, in which a later recognition reads.
TEST_P(Recognition, AnalysesAndLooksForEmptyPages) {
    AddDrawnPages(*document, {"Some text", ""});
    Run(document->GetProcessor().CreateCheckIsPagesEmptyOperation());
    const auto pages = document->GetPages().GetAllPages();
    EXPECT_EQ(pages[0]->IsEmptyPage(), false);
    EXPECT_EQ(pages[1]->IsEmptyPage(), true);
    Read({.mode = TPageReadMode::Analyze});
    EXPECT_TRUE(pages[0]->HasSignificantBlocks());
    EXPECT_FALSE(pages[1]->HasSignificantBlocks());
    EXPECT_THAT(GetTexts(*document), ElementsAre("", ""));
    listener->said.clear();
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("Some text\n", ""));
    EXPECT_THAT(listener->said, testing::UnorderedElementsAre(
                                    "1: finished", "2: Nothing to recognise was found on the page.", "2: finished"));
}

/// The picture is prepared all the same.
TEST_P(Recognition, SaysWhatItCannotRead) {
    AddDrawnPages(*document, {"Some text"});
    const auto ocr = document->GetOptions().GetOcrOptions();
    ocr->SetLanguage(*VObj::Make<CLanguageDatabaseOcrLanguage>(IOcrLanguage::Names{u"Tibetan"}));
    EXPECT_EQ(Read(), (Flags{Flag::PagesSkipped}));
    EXPECT_THAT(listener->said, ElementsAre(testing::HasSubstr("Tibetan cannot be recognised"), "1: finished"));
    EXPECT_EQ(document->GetPages().FindPage(1)->GetErrors().size(), 1U);
}

/// Splits the first page, and no other.
class CHalves final : public IImageOperationDataProvider {
    bool FillParameters(IDocumentPage& page, IImageOperationData& parameters) override {
        auto& split = dynamic_cast<CSplitImageOperationData&>(parameters);
        split = {};
        split.rects = {{0, 0, 600, 400}, {600, 0, 1200, 400}};
        split.newPagePerRect = false;
        return page.GetIndex() == 1;
    }
};

TEST_P(Recognition, EditsPicturesAndSplitsPages) {
    AddDrawnPages(*document, {"Left        right", "Whole"});
    Run(document->GetProcessor().CreateProcessImageOperation(TImageOperation::Split, VObj::Make<CHalves>()));
    ASSERT_EQ(document->GetPages().GetCount(), 3);
    EXPECT_EQ(document->GetPages().FindPage(2)->GetImageInfo()->GetImageSize(), (VObj::CSize{600, 400}));
    EXPECT_EQ(listener->said.size(), 3U);
    Run(document->GetProcessor().CreateProcessImageOperation(TImageOperation::RotateClockwise, nullptr));
    EXPECT_EQ(document->GetPages().FindPage(2)->GetImageInfo()->GetImageSize(), (VObj::CSize{400, 600}));
}

/// Also for workers, who see the folder too.
TEST_P(Recognition, WorksOnDocumentsInMemory) {
    document->Close();
    document =
        Tests::CreateDocument(VObj::TempFile::NewDirInDir(VObj::FileSystem::GetVirtualRootDir(), u"recognition"));
    AddDrawnPages(*document, {"In memory"});
    EXPECT_EQ(Read(), (Flags{Flag::SynthesisRequired}));
    EXPECT_THAT(listener->said, ElementsAre("1: finished"));
    EXPECT_THAT(GetTexts(*document), ElementsAre("In memory\n"));
}

/// A page that can't be read has an error, and the others are read. When nothing can be stored any more, the run ends;
/// what was read until then stays, and the next run does the rest.
TEST_P(Recognition, SurvivesDamagedPicturesAndAFullDisk) {
    AddDrawnPages(*document, {"First", "Second", "Third"});
    const auto pages = document->GetPages().GetAllPages();
    Tests::WriteText(document->Pages().GetPages()[1]->GetSourceImagePath(), "no picture");
    Read();
    EXPECT_EQ(pages[1]->GetErrors().size(), 1U);
    EXPECT_THAT(GetTexts(*document), ElementsAre("First\n", "", "Third\n"));

    AddDrawnPages(*document, {"Fourth", "Fifth"});
    listener->onStarted = [](IDocumentPage& page) {
        if (page.GetIndex() == 5) {
            VObj::SystemCalls::SetFaults([](std::size_t&) { return ENOSPC; });
        }
    };
    EXPECT_THROW(Read(), VObj::CFileException);
    VObj::SystemCalls::SetFaults(nullptr);
    listener->onStarted = nullptr;
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("First\n", "", "Third\n", "Fourth\n", "Fifth\n"));
}

TEST_P(Recognition, ReadsWhatIsLeftOfADamagedPicture) {
    Tests::CDrawnPage drawn({1200, 400});
    drawn.Write("What is left", 100, 100);
    const auto image = drawn.MakeDocument()->GetImage();
    const auto page = Tests::AddPicturePage(*document, image.Get());
    const VObj::CUnicodeString path = page->GetSourceImagePath();
    const auto writer = Tests::GetImageServices()->GetFormats()->FindFormat(Image::EFileFormat::Jpeg)->OpenWriter(path);
    writer->AddPage(*image, nullptr);
    writer->Close();
    std::filesystem::resize_file(VObj::ToUtf8(path), std::filesystem::file_size(VObj::ToUtf8(path)) * 9 / 10);
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("What is left\n"));
    EXPECT_TRUE(page->GetErrors().empty());
    EXPECT_THAT(listener->said, testing::Contains(testing::HasSubstr("/home/user/scan.png\" is damaged")));
}

/// A page whose second half can't be stored keeps the whole picture.
TEST_P(Recognition, LosesNoPartOfAPageThatIsSplit) {
    AddDrawnPages(*document, {"Left        right"});
    const auto page = document->GetPages().FindPage(1);
    const auto split = [&] {
        Run(document->GetProcessor().CreateProcessImageOperation(TImageOperation::Split, VObj::Make<CHalves>()));
    };
    const auto size = page->GetImageInfo()->GetImageSize();
    listener->onStarted = [](IDocumentPage&) {
        VObj::SystemCalls::SetFaults([](std::size_t& count) { return count > 0 ? ENOSPC : 0; });
    };
    EXPECT_THROW(split(), VObj::CFileException);
    VObj::SystemCalls::SetFaults(nullptr);
    listener->onStarted = nullptr;
    EXPECT_EQ(document->GetPages().GetCount(), 1);
    EXPECT_EQ(page->GetImageInfo()->GetImageSize(), size);
    split();
    EXPECT_EQ(document->GetPages().GetCount(), 2);
    EXPECT_EQ(page->GetImageInfo()->GetImageSize(), (VObj::CSize{600, 400}));
}

INSTANTIATE_TEST_SUITE_P(HereAndInWorkers, Recognition, testing::Bool());

std::vector<pid_t> FindWorkers() {
    std::vector<pid_t> found;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::ifstream file(thread.path() / "children");
        for (pid_t child = 0; file >> child;) {
            std::string program;
            std::ifstream("/proc/" + std::to_string(child) + "/comm") >> program;
            if (program == "kavari-worker") {  // others show PDF files
                found.push_back(child);
            }
        }
    }
    return found;
}

struct RecognitionInWorkers : Recognition {};

/// A page whose worker dies has an error and keeps what it had; the next run takes it again.
TEST_P(RecognitionInWorkers, SurvivesTheirDeath) {
    std::vector<std::string> texts(24, "One of many");
    AddDrawnPages(*document, texts);
    std::mt19937 random(1);
    int32_t kills = 0;
    listener->onStarted = [&](IDocumentPage& page) {
        const std::vector<pid_t> found = FindWorkers();
        if (page.GetIndex() % 6 == 0 && !found.empty()) {
            kill(found[random() % found.size()], SIGKILL);
            ++kills;
        }
    };
    Read();
    EXPECT_GT(kills, 0);
    std::ranges::fill(texts, "One of many\n");
    int32_t failed = 0;
    for (const auto& page : document->GetPages().GetAllPages()) {
        const bool hasFailed = !page->GetErrors().empty();
        EXPECT_EQ(GetText(page), hasFailed ? "" : "One of many\n");
        failed += hasFailed ? 1 : 0;
    }
    EXPECT_LE(failed, kills);
    listener->onStarted = nullptr;
    Read();
    EXPECT_EQ(GetTexts(*document), texts);
}

TEST_P(RecognitionInWorkers, LeavesAWholeDocumentWhenTheHostDies) {
    const std::vector<std::string> texts(8, "One of many");
    AddDrawnPages(*document, texts);
    document->Close();
    EXPECT_FALSE(Tests::COtherProcess([&] {
                     document = Tests::OpenDocument(folder.Path());
                     listener->onStarted = [](IDocumentPage& page) {
                         return page.GetIndex() == 8 ? static_cast<void>(kill(getpid(), SIGKILL)) : void();
                     };
                     Read();
                     return true;
                 }).Wait());
    document = Tests::OpenDocument(folder.Path());
    Read();
    EXPECT_EQ(GetTexts(*document), std::vector<std::string>(8, "One of many\n"));
}

TEST_P(RecognitionInWorkers, TakesOthersWhenTheOldOnesAreGone) {
    AddDrawnPages(*document, {"Read"});
    Read();
    EXPECT_TRUE(Tests::COtherProcess([&] {  // forked processes share no workers
                    const Tests::CTestFolder other;
                    document.Detach();
                    document = Tests::CreateDocument(other.Path());
                    AddDrawnPages(*document, {"Elsewhere"});
                    Read();
                    const std::vector<std::string> read = GetTexts(*document);
                    document->Close();
                    return read == std::vector<std::string>{"Elsewhere\n"};
                })
                    .Wait());
    workers->StopAll();
    EXPECT_THAT(FindWorkers(), testing::IsEmpty());
    Read({.recognizesAnew = true});
    EXPECT_THAT(GetTexts(*document), ElementsAre("Read\n"));
    EXPECT_TRUE(document->GetPages().FindPage(1)->GetErrors().empty());
}

TEST_P(RecognitionInWorkers, LeavesNoPageInWorkWhenTheyAreLetGo) {
    AddDrawnPages(*document, {"One", "Two", "Three"});
    const auto operation = document->GetProcessor().CreateRecognizeAnalyzeOperation({}, nullptr);
    operation->AddPages(document->GetPages().GetAllPages());
    operation->Start({.listener = listener, .usesWorkers = true});
    document->GetProcessesAdjuster().LetGo();
    operation->Process();
    EXPECT_FALSE(operation->IsStarted());
    for (const auto& page : document->GetPages().GetAllPages()) {
        EXPECT_FALSE(page->IsLocked());
    }
    listener->onProgress = [this] { document->GetProcessesAdjuster().LetGo(); };
    Run(operation);
    EXPECT_FALSE(operation->IsCompleted());
    listener->onProgress = nullptr;
    Run(operation);
    EXPECT_THAT(GetTexts(*document), ElementsAre("One\n", "Two\n", "Three\n"));
}

TEST_P(RecognitionInWorkers, TakesOneAtATimeOfPagesThatFillTheMemory) {
    AddDrawnPages(*document, {"One", "Two", "Three"});
    for (const auto& page : document->Pages().GetPages()) {
        const CBatchPagesLock lock(*page);
        page->Edit([](CBatchPageAttributes& record) {
            record.picture.format = CBatchPageImageFormat{.size = {1'000'000, 1'000'000}, .resolution = 300};
        });
    }
    const auto queue = VObj::As<IDocumentProcessesAdjuster>(document->GetProcessQueue(true));
    listener->onProgress = [&] { EXPECT_LE(queue->GetRunningTaskCount(), 1); };
    Read();
    EXPECT_EQ(listener->said.size(), 3u);
}

TEST_P(RecognitionInWorkers, AddsOneForAnUrgentPageHoweverOftenItIsPaused) {
    workers->SetRequestedProcessCount(1);
    AddDrawnPages(*document, {"First", "Urgent"});
    const auto operation = document->GetProcessor().CreateRecognizeAnalyzeOperation({}, nullptr);
    operation->AddPages(document->GetPages().GetAllPages());
    operation->Start({.listener = listener, .usesWorkers = true});
    operation->PrioritizePage(*document->GetPages().FindPage(2), true);
    for (int i = 0; i < 5; ++i) {
        operation->Pause();
        operation->Resume();
        operation->Process();
    }
    EXPECT_LE(workers->GetLiveProcessCount(), 2);
    Finish(*operation);
    EXPECT_THAT(GetTexts(*document), ElementsAre("First\n", "Urgent\n"));
}

/// Whoever waits for one has others go on, but what ends these is for those to hear who started them.
TEST_P(RecognitionInWorkers, RaisesErrorsWhereTheyBelong) {
    AddDrawnPages(*document, {"Read", "Damaged"});
    const auto pages = document->GetPages().GetAllPages();
    Tests::WriteText(document->Pages().GetPages()[1]->GetSourceImagePath(), "no picture");
    const auto start = [&] {
        auto failing = document->GetProcessor().CreateRecognizeAnalyzeOperation({}, nullptr);
        failing->AddPages({pages[1]});
        failing->Pause();
        failing->Start({.usesWorkers = true});
        failing->Resume();
        dynamic_cast<CBatchOperation&>(*failing).GoOnForOthers();  // the first step would raise what is damaged already
        return failing;
    };
    const auto waitedFor = start();
    Read();
    EXPECT_THAT(GetTexts(*document), ElementsAre("Read\n", ""));
    EXPECT_RAISES(Finish(*waitedFor), ERR_KV_UNHANDLED_ERROR_WITHOUT_CALLBACK);
    const auto stopped = start();
    Read();
    EXPECT_RAISES(stopped->Stop(), ERR_KV_UNHANDLED_ERROR_WITHOUT_CALLBACK);
    stopped->Stop();
    const Tests::CWarnings warnings;
    auto dropped = start();
    Read();
    dropped = nullptr;
    EXPECT_EQ(warnings.texts.size(), 1u);
}

INSTANTIATE_TEST_SUITE_P(Always, RecognitionInWorkers, testing::Values(true));

}  // namespace
}  // namespace Kavari
