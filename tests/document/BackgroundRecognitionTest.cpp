#include "Document/Pages/PageLocks.h"
#include "engine/DrawnPages.h"
#include "support/Expect.h"
#include "support/PicturePages.h"
#include "support/Warnings.h"

#include <Kavari/IBackgroundProcessesManager.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/Layout/IBlock.h>
#include <Kavari/Layout/ILayout.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {
namespace {

/// Writes down what an operation says.
class CListener final : public IDocumentOperationListener {
public:
    VObj::CArray<VObj::CString> said;

    void OnCountsChanged(const CDocumentOperationCounts&) override {}
    void OnPageStarted(IDocumentPage& page) override { Say(page, "started"); }
    void OnPageFinished(IDocumentPage& page) override { Say(page, "finished"); }
    void OnPageMessage(IDocumentPage& page, const CProcessingMessage& message, int32_t) override {
        Say(page, VObj::ToUtf8(message.text));
    }
    void OnPageProcessRect(IDocumentPage&, int32_t, const VObj::CRect&) override {}
    void OnPageProgress(IDocumentPage&, int32_t) override {}

private:
    void Say(IDocumentPage& page, const VObj::CString& what) {
        said.push_back(std::to_string(page.GetId().value) + " " + what);
    }
};

VObj::CPtr<CBatchPage> AddDrawnPage(CBatch& document, const VObj::CString& text) {
    Tests::CDrawnPage drawn({1200, 400});
    drawn.Write(text, 100, 100);
    return Tests::AddPicturePage(document, drawn.MakeDocument()->GetImage().Get());
}

VObj::CString GetText(IDocumentPage& page) {
    const CDocumentPageLock lock((VObj::CPtr<IDocumentPage>(&page)));
    VObj::CString text;
    const auto texts = page.GetTextStorage();
    for (const IBlock* const block :
         page.GetLayout()->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        if (const auto found = VObj::As<TextLayout::IText>(texts->FindElement(block->GetId().Guid()))) {
            for (const auto& paragraph : found->GetParagraphs()) {
                text += VObj::ToUtf8(paragraph->text) + "|";
            }
        }
    }
    return text;
}

struct BackgroundRecognition : testing::TestWithParam<bool> {
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<CListener> listener = VObj::Make<CListener>();

    ~BackgroundRecognition() override {
        VObj::CreateObject<IBackgroundProcessesManager>(u"Kavari.BackgroundProcessesManager")->StopAll();
    }

    CDocumentOperationFlags Run(IDocumentOperation& operation) {
        listener->said.clear();
        operation.AddPages(document->GetPages().GetAllPages());
        operation.Start({.listener = listener, .usesWorkers = GetParam()});
        VObj::CreateObject<IDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter")->WaitForCompletion(operation);
        operation.Stop();
        return operation.GetOperationFlags();
    }
};

TEST_P(BackgroundRecognition, ReadsPages) {
    const auto first = AddDrawnPage(*document, "The first page");
    const auto second = AddDrawnPage(*document, "Another one");
    const auto flags = Run(*document->GetProcessor().CreateRecognizeAnalyzeOperation({}, nullptr));
    EXPECT_EQ(flags, (CDocumentOperationFlags{TDocumentOperationFlag::SynthesisRequired}));
    EXPECT_THAT(listener->said, testing::ElementsAre("x"));
    EXPECT_EQ(GetText(*first), "The first page|");
    EXPECT_EQ(GetText(*second), "Another one|");
}

INSTANTIATE_TEST_SUITE_P(HereAndInWorkers, BackgroundRecognition, testing::Bool());

}  // namespace
}  // namespace Kavari
