#include "Document/Image/PageProcessingData.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Read/PageSessionHolder.h"
#include "engine/PdfSamples.h"
#include "support/AddedFiles.h"
#include "support/BlindRecognizer.h"
#include "support/PicturePages.h"
#include "support/RegisteredClass.h"
#include "support/Warnings.h"

#include <Kavari/IImageDocumentContainer.h>
#include <Kavari/ImageOperations.h>

/// What is kept from page to page.
namespace Kavari {
namespace {

/// Writes down when one is made, and what it is told.
class CToldRecognizer final : public Tests::CBlindRecognizer {
public:
    static inline std::string told;

    CToldRecognizer() { told += "new "; }

    void AddWordForms(uint32_t, Morphology::IEnumWordForms& words) override {
        VObj::CUnicodeString word;
        int32_t weight = 0;
        for (words.Reset(); words.Next(word, weight);) {
            told += VObj::ToUtf8(word) + std::to_string(weight) + " ";
        }
    }
};

TEST(RecognizerSessionHolder, TellsEveryRecognizerTheWordsOfTheUser) {
    using enum TRecognizerSessionMemoryPolicy;
    const Tests::CRegisteredClass registered(VObj::Creatable<CToldRecognizer>(u"Test.Recognizer"));
    const auto options = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    const auto image = Tests::MakePicture()->GetImageDocument();
    const auto make = [] {
        return VObj::Make<CRecognizerSessionHolder>(CRecognizerSessionParams{.sessionClassName = u"Test.Recognizer"});
    };
    const auto holder = make();
    const auto tell = [](auto&& work) {
        CToldRecognizer::told.clear();
        work();
        return CToldRecognizer::told;
    };
    const auto open = [&](uint32_t page) {
        return tell([&] { holder->CreatePageSession(CStoredPageId{page}, {}, image); });
    };
    const VObj::CArray<VObj::CUnicodeString> words{u"cog", u"cam"};
    EXPECT_EQ(tell([&] {
                  holder->RegisterWordForms(*options, true, words, VObj::CArray<int32_t>{50, 60});
              }),
              "new cog50 cam60 ");
    EXPECT_EQ(open(1), "");
    EXPECT_EQ(open(2), "");
    holder->SetMemoryPolicy(ReleaseOnKeyChange);
    EXPECT_EQ(open(2), "new cog50 cam60 ");
    EXPECT_EQ(open(2), "");
    EXPECT_EQ(open(3), "new cog50 cam60 ");
    holder->SetMemoryPolicy(ReleaseEachPage);
    EXPECT_EQ(open(3), "new cog50 cam60 ");
    EXPECT_EQ(open(3), "new cog50 cam60 ");

    const auto other = make();
    EXPECT_EQ(tell([&] { other->ImportDictionaryData(holder->GetDictionaryData()); }), "new cog50 cam60 ");
    holder->UnregisterWordForms(*options, true);
    EXPECT_EQ(open(3), "new ");
    EXPECT_EQ(other->GetDictionaryData().size(), 1u);
    other->ReleaseSession();
    EXPECT_TRUE(other->GetDictionaryData().empty());
}

class PageSessions : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<IDocumentDebugOptions> debugOptions =
        VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions");
    const VObj::CPtr<CPageSessionHolder> sessions = VObj::Make<CPageSessionHolder>(CRecognizerSessionParams());

    VObj::CPtr<CDocumentProcessingSession> Open(CBatchPage& page) {
        const CBatchPagesLock lock(page);
        return sessions->GetPageSession(*VObj::Make<CDataBasedProcessingData>(
            CDataBasedProcessingData::CValues{.options = VObj::CPtr<IDocumentOptions>(&document->GetOptions()),
                                              .debugOptions = debugOptions,
                                              .pageId = page.GetId(),
                                              .storedPageId = page.GetAttributes().storedId,
                                              .image = CImageLoadData(page, false),
                                              .items = {},
                                              .processingValue = {}}));
    }
};

TEST_F(PageSessions, LastAsLongAsThePicture) {
    const auto page = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture());
    const auto other = Tests::AddPicturePage(*document, nullptr, Tests::MakePicture());
    const auto first = Open(*page);
    sessions->ReleasePageSession(other->GetId());
    EXPECT_EQ(Open(*page), first);
    CBatchPagesLock lock(*page);
    page->ModifyImage(TImageOperation::Invert, nullptr);
    lock.Release();
    const auto second = Open(*page);
    EXPECT_NE(second, first);
    EXPECT_NE(Open(*other), second);
    EXPECT_NE(Open(*page), second);

    debugOptions->SetAttributes({TDocumentDebugOptions::DontCachePageSessions});
    EXPECT_NE(Open(*page), Open(*page));
}

TEST_F(PageSessions, PassWordsOnToAnotherRecognizer) {
    const VObj::CArray<VObj::CUnicodeString> words{u"cog"};
    document->GetRecognizerSessionHolder().RegisterWordForms(document->GetOptions(), true, words,
                                                             VObj::CArray<int32_t>{50});
    auto& options = document->GetOptions();
    options.SetAttributes(options.GetAttributes() |
                          VObj::CEnumSet<TDocumentOptions>{TDocumentOptions::UseMultithreadRecognizer});
    const CPageSessionHolder& changed = document->GetPageSessionHolder();
    EXPECT_EQ(changed.GetParams().sessionClassName, u"MultithreadRecognizerSessionCreator");
    EXPECT_EQ(document->GetPageSessionHolder().GetRecognizerSessionHolder().GetDictionaryData().size(), 1u);

    VObj::CPtr<IDocument> copy;
    document->SaveCopyAs(folder / u"copy", nullptr, nullptr, &copy);
    auto& sessionsOfCopy = dynamic_cast<CBatch&>(*copy).GetPageSessionHolder();
    EXPECT_EQ(sessionsOfCopy.GetRecognizerSessionHolder().GetDictionaryData().size(), 1u);
}

TEST_F(PageSessions, KnowThePdfFile) {
    Tests::WriteText(folder / u"a.pdf", Tests::MakePdf({{"0 0 9 9 re f"}}));
    const auto pages = document->GetProcessor().AddImageFiles({folder / u"a.pdf"}, {});
    auto& page = dynamic_cast<CBatchPage&>(*pages.at(0));
    CBatchPagesLock lock(page);
    page.GetImageDocument();
    lock.Release();
    debugOptions->SetAttributes({TDocumentDebugOptions::DontUsePDFAuxInfo});
    Open(page);
    EXPECT_TRUE(sessions->GetPdfDocumentsCache().IsEmpty());
    sessions->ReleaseAllSessions();
    debugOptions->SetAttributes({});
    Open(page);
    EXPECT_FALSE(sessions->GetPdfDocumentsCache().IsEmpty());

    // A page whose file is gone is read without it.
    VObj::FileSystem::Remove(page.GetSourceImagePath());
    sessions->ReleaseAllSessions();
    const Tests::CWarnings warnings;
    EXPECT_TRUE(Open(page));
    EXPECT_TRUE(warnings.texts.empty());
}

}  // namespace
}  // namespace Kavari
