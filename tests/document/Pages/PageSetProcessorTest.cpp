#include "Document/Pages/PageSetProcessor.h"

#include "Document/Pages/BatchPageProcessor.h"
#include "Document/Pages/PageLocks.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <functional>

namespace {

using namespace Kavari;
using Result = TPageSetResult;
using State = TPageProcessingState;
using testing::ElementsAre;
using testing::SizeIs;
using Tests::AddPage;
using Tests::OpenDocument;
using Tests::SetLabel;

/// Does what the test says, and remembers the pages' labels.
class CTestProcessor final : public CBatchPageProcessor {
public:
    using CBatchPageProcessor::CBatchPageProcessor;
    using CBatchPageProcessor::GetCallback;
    using CBatchPageProcessor::GetPage;
    using CBatchPageProcessor::SetState;

    std::string processed;
    std::function<void()> work = [] {};
    bool isNeeded = true;

protected:
    bool NeedsProcessing() override { return isNeeded; }
    void ProcessPage() override {
        processed += VObj::ToUtf8(GetPage().GetLabel());
        work();
    }
};

class CTestCallback final : public IProcessingCallback {
public:
    bool isCancelled = false;
    std::vector<int32_t> progress;
    int openStages = 0;

    void ProcessMessages() override {}
    bool IsCancelled() override { return isCancelled; }
    void SetProgress(int32_t percent) override { progress.push_back(percent); }
    void ReportMessage(const CProcessingMessage&) override {}
    void BeginStage() override { ++openStages; }
    void EndStage() override { --openStages; }
};

class CPageSetListener final : public IPageProcessingListener {
public:
    std::string heard;

    void OnProgress(int32_t pagesDone, int32_t pagesLeft) override {
        heard += std::to_string(pagesDone) + "/" + std::to_string(pagesLeft) + " ";
    }
    void OnPageStarted(IDocumentPage&) override { heard += "( "; }
    void OnPageFinished(IDocumentPage&) override { heard += ") "; }
    void OnPageMessage(IDocumentPage&, const CProcessingMessage&) override { heard += "! "; }
};

class PageSetProcessor : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    CTestProcessor processor{*document};
    const VObj::CPtr<CTestCallback> callback = VObj::Make<CTestCallback>();
    const VObj::CPtr<CPageSetListener> listener = VObj::Make<CPageSetListener>();
    CBatchPagesArray pages;

    /// The pages "c", "a" and "b" have the numbers 3, 1 and 2.
    void SetUp() override {
        for (const char16_t* const label : {u"c", u"a", u"b"}) {
            pages.push_back(AddPage(*document));
            SetLabel(pages.back(), label);
        }
        document->GetPages().RenumberPages({{pages[0], 3}, {pages[1], 1}, {pages[2], 2}});
    }
    ~PageSetProcessor() override { EXPECT_EQ(callback->openStages, 0); }

    CPageSetResult Run(const CBatchPagesArray& some) {
        CPageSetProcessor run(*document, processor, callback.Get(), listener.Get());
        run.SetPages(some);
        return run.Process();
    }
};

TEST_F(PageSetProcessor, GoesByNumbers) {
    processor.work = [&] {
        EXPECT_EQ(document->GetLockCount(), 0);
        EXPECT_TRUE(processor.GetPage().IsLockHeld());
        processor.GetCallback().SetProgress(50);
    };
    EXPECT_EQ(Run(pages), CPageSetResult());
    EXPECT_EQ(processor.processed, "abc");
    EXPECT_THAT(callback->progress, ElementsAre(16, 49, 83));
    EXPECT_EQ(listener->heard, "0/3 ( ) 1/2 ( ) 2/1 ( ) 3/0 ");
    EXPECT_FALSE(document->Pages().HasLockedPages());
    EXPECT_EQ(Run({}), CPageSetResult{Result::NothingProcessed});
}

TEST_F(PageSetProcessor, LeavesPagesOfOthers) {
    const auto other = OpenDocument(folder.Path());
    const CBatchPagesLock lock(*other->Pages().GetPages()[1]);
    EXPECT_EQ(Run({pages[1]}), (CPageSetResult{Result::PagesLeft, Result::NothingProcessed}));
    EXPECT_EQ(Run(pages), CPageSetResult{Result::PagesLeft});
    EXPECT_EQ(processor.processed, "bc");
}

TEST_F(PageSetProcessor, PassesOverDeletedPages) {
    document->GetPages().DeletePages({pages[1]});
    processor.work = [&] {
        if (!pages[0]->IsDeleted()) {
            document->GetPages().DeletePages({pages[0]});
        }
    };
    EXPECT_EQ(Run(pages), CPageSetResult());
    EXPECT_EQ(processor.processed, "b");
}

TEST_F(PageSetProcessor, CanBeCancelledAndStopped) {
    callback->isCancelled = true;
    EXPECT_EQ(Run(pages), (CPageSetResult{Result::Cancelled, Result::NothingProcessed}));
    callback->isCancelled = false;
    processor.work = [&] { processor.SetState(State::NotProcessable); };
    EXPECT_EQ(Run(pages), CPageSetResult{Result::PagesLeft});
    processor.work = [&] { callback->isCancelled = true; };
    EXPECT_EQ(Run(pages), (CPageSetResult{Result::Cancelled, Result::PagesLeft, Result::NothingProcessed}));
    EXPECT_EQ(processor.processed, "aa");
}

TEST_F(PageSetProcessor, KeepsWhatWentWrongWithThePage) {
    {
        CBatchPagesLock lock(*pages[1]);
        pages[1]->Edit([](CBatchPageAttributes& record) {
            record.errors.emplace_back().text = u"old";
            record.warnings = {VObj::Make<CBatchPageWarning>(), VObj::Make<CBatchPageWarning>(u"old")};
        });
    }
    processor.isNeeded = false;
    EXPECT_EQ(Run(pages), CPageSetResult{Result::NothingProcessed});
    EXPECT_EQ(pages[1]->GetErrors().at(0).text, u"old");

    processor.isNeeded = true;
    processor.work = [&] {
        if (processor.GetPage().GetLabel() == u"a") {
            VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, u"new");
        }
    };
    listener->heard.clear();
    EXPECT_EQ(Run(pages), CPageSetResult());
    EXPECT_EQ(processor.processed, "abc");
    EXPECT_THAT(pages[1]->GetErrors(), SizeIs(1));
    EXPECT_EQ(pages[1]->GetErrors().at(0).text, u"new");
    EXPECT_THAT(pages[1]->GetAttributes().warnings, SizeIs(1));
    EXPECT_EQ(listener->heard, "0/3 ( ! ) 1/2 ( ) 2/1 ( ) 3/0 ");
}

}  // namespace
