#include "Document/Background/BatchOperation.h"
#include "Document/Background/BatchOperations.h"
#include "Document/Background/DocumentOperationWaiter.h"
#include "Document/Pages/BatchPages.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/OperationListener.h"

#include <Kavari/GenericTask.h>

namespace Kavari {
namespace {

using Flag = TDocumentOperationFlag;
using Flags = CDocumentOperationFlags;
using testing::ElementsAre;
using testing::IsEmpty;

/// What becomes of a page says its label.
class CFakeOperation final : public CBatchOperation {
public:
    explicit CFakeOperation(CBatch& processed)
        : CBatchOperation(processed, dynamic_cast<CBatchOperations&>(processed.GetProcessor()),
                          EDocumentData::NotNeeded) {}

    std::function<void()> duringTask;

protected:
    class CTask final : public CGenericTask {
    public:
        CTask(VObj::CUnicodeString pageLabel, std::function<void()> taskWork)
            : label(std::move(pageLabel)), work(std::move(taskWork)) {}

    protected:
        bool Prepare(VObj::CPtr<VObj::IObject>) override { return true; }
        void Work(IGenericTaskCallback& callback) override {
            if (work) {
                work();
            }
            callback.ProcessMessages();
            FailAt(u"task");
        }
        void FailAt(VObj::CUnicodeStringView place) const {
            if (label == place) {
                VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, label);
            }
        }

    private:
        const VObj::CUnicodeString label;
        const std::function<void()> work;
    };

    bool NeedsProcessing(CBatchPage& page) override { return page.GetLabel() != u"done"; }
    VObj::CPtr<IGenericTask> CreatePageTask(CBatchPage& page) override {
        FailAt(page, u"preparation");
        return VObj::Make<CTask>(page.GetLabel(), duringTask);
    }
    void ApplyTaskResult(IGenericTask&, CBatchPage& page, CPagesMessages&) override {
        FailAt(page, u"result");
        SetFlag(Flag::NothingChanged, false);
        if (page.GetLabel() == u"split") {
            AddCreatedPage(*Tests::AddPage(GetDocument()));
        }
        page.SetLabel(u"done");
    }

private:
    static void FailAt(const CBatchPage& page, VObj::CUnicodeStringView place) {
        if (page.GetLabel() == place) {
            VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, page.GetLabel());
        }
    }
};

struct BackgroundOperation : testing::Test {
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<CFakeOperation> operation = VObj::Make<CFakeOperation>(*document);
    const VObj::CPtr<Tests::COperationListener> listener = VObj::Make<Tests::COperationListener>();
    const VObj::CPtr<Tests::CCancellingCallback> callback = VObj::Make<Tests::CCancellingCallback>();

    void AddPages(const std::vector<VObj::CUnicodeString>& labels) {
        for (const auto& label : labels) {
            const auto page = Tests::AddPage(*document);
            const CBatchPagesLock lock(*page);
            page->SetLabel(label);
        }
        operation->AddPages(document->GetPages().GetAllPages());
        operation->AddPages(document->GetPages().GetAllPages());
    }
    void Run() {
        operation->Start({.callback = callback, .listener = listener});
        VObj::Make<CDocumentOperationWaiter>()->WaitForCompletion(*operation);
        operation->Stop();
    }
    std::vector<VObj::CString> GetLabels() {
        std::vector<VObj::CString> labels;
        for (const auto& page : document->GetPages().GetAllPages()) {
            labels.push_back(VObj::ToUtf8(page->GetLabel()));
            EXPECT_FALSE(page->IsLocked());
        }
        return labels;
    }
};

/// What goes wrong with a page, wherever, stays with the page.
TEST_F(BackgroundOperation, TakesEachPageOnceAndKeepsItsErrors) {
    AddPages({u"done", u"preparation", u"", u"task", u"result", u"split"});
    Run();
    EXPECT_THAT(listener->said, ElementsAre("2: preparation", "2: finished", "3: finished", "4: task", "4: finished",
                                            "5: result", "5: finished", "6: finished", "7: finished"));
    EXPECT_THAT(GetLabels(), ElementsAre("done", "preparation", "done", "task", "result", "done", ""));
    for (const auto& page : document->GetPages().GetAllPages()) {
        const bool hasFailed = page->GetIndex() == 2 || page->GetIndex() == 4 || page->GetIndex() == 5;
        EXPECT_EQ(page->GetErrors().size(), hasFailed ? 1U : 0U) << page->GetIndex();
    }
    EXPECT_TRUE(operation->IsCompleted());
    EXPECT_EQ(operation->GetCompletedPages().size(), 7U);
    EXPECT_EQ(operation->GetOperationFlags(), (Flags{Flag::PagesSkipped}));
    EXPECT_EQ(callback->progress.back(), 100);
    EXPECT_EQ(callback->openStages, 0);
}

TEST_F(BackgroundOperation, SaysThatItsOnlyPageFailed) {
    AddPages({u"task"});
    Run();
    EXPECT_EQ(operation->GetOperationFlags(), (Flags{Flag::PagesSkipped, Flag::NothingChanged}));
}

TEST_F(BackgroundOperation, EndsWithTheFirstErrorWhenNobodyListens) {
    AddPages({u"", u"task", u""});
    EXPECT_RAISES(
        {
            operation->Start({});
            VObj::Make<CDocumentOperationWaiter>()->WaitForCompletion(*operation);
        },
        ERR_KV_UNHANDLED_ERROR_WITHOUT_CALLBACK);
    EXPECT_FALSE(operation->IsStarted());
    EXPECT_THAT(GetLabels(), ElementsAre("done", "task", ""));
}

/// Also when the callback throws. The pages left are as new, and the next run takes them.
TEST_F(BackgroundOperation, LeavesTheRestForTheNextRunWhenItIsStopped) {
    AddPages({u"", u"", u""});
    int32_t tasks = 0;
    operation->duringTask = [&] { ++tasks; };
    callback->isCancelled = [&] { return tasks == 2; };
    Run();
    EXPECT_EQ(operation->GetOperationFlags(), (Flags{Flag::Cancelled}));
    EXPECT_EQ(operation->GetCounts(), (CDocumentOperationCounts{1, 2}));
    EXPECT_THAT(GetLabels(), ElementsAre("done", "", ""));
    callback->isCancelled = [&]() -> bool { return tasks == 3 ? throw std::runtime_error("window closed") : false; };
    EXPECT_RAISES(Run(), ERR_KV_GENERIC_TEXT_ERROR);
    EXPECT_FALSE(operation->IsStarted());
    EXPECT_THAT(GetLabels(), ElementsAre("done", "", ""));
    callback->isCancelled = [] { return false; };
    Run();
    EXPECT_EQ(operation->GetOperationFlags(), Flags());
    EXPECT_THAT(GetLabels(), ElementsAre("done", "done", "done"));
}

TEST_F(BackgroundOperation, FollowsTheHostWhileItRuns) {
    AddPages({u"", u"", u"", u""});
    const auto pages = document->GetPages().GetAllPages();
    listener->onStarted = [&](IDocumentPage& page) {
        EXPECT_TRUE(document->GetProcessor().IsPageInProgress(page));
        if (page.GetIndex() == 1) {
            document->GetProcessor().PrioritizePage(*pages[2], true);
            operation->Pause();
        }
        EXPECT_FALSE(operation->Process());
    };
    operation->Start({.listener = listener});
    EXPECT_TRUE(document->GetProcessor().HasRunningOperations());
    EXPECT_TRUE(operation->Process());
    EXPECT_TRUE(operation->IsPausedAndIdle());
    EXPECT_INTERNAL_ERROR(document->Delete());
    EXPECT_THAT(listener->said, ElementsAre("1: finished"));
    operation->Resume();
    operation->Process();
    operation->RemovePages({pages[1]});
    VObj::Make<CDocumentOperationWaiter>()->WaitForCompletion(*operation);
    operation->Stop();
    EXPECT_THAT(listener->said, ElementsAre("1: finished", "3: finished", "4: finished"));
    EXPECT_THAT(GetLabels(), ElementsAre("done", "", "done", "done"));
}

/// Whether their turn was yet to come or they were done.
TEST_F(BackgroundOperation, TakesRemovedPagesAgain) {
    AddPages({u"", u"", u""});
    const auto pages = document->GetPages().GetAllPages();
    operation->Start({.callback = callback, .listener = listener});
    operation->RemovePages({pages[0], pages[2]});
    operation->AddPages(pages);
    EXPECT_EQ(operation->GetCounts(), (CDocumentOperationCounts{0, 3}));
    VObj::Make<CDocumentOperationWaiter>()->WaitForCompletion(*operation);
    operation->Stop();
    EXPECT_THAT(GetLabels(), ElementsAre("done", "done", "done"));
    EXPECT_EQ(callback->progress.back(), 100);
}

TEST_F(BackgroundOperation, TakesTheLatestUrgentPageFirst) {
    AddPages({u"", u"", u"", u""});
    const auto pages = document->GetPages().GetAllPages();
    operation->Start({.listener = listener});
    operation->PrioritizePage(*pages[3], false);
    operation->PrioritizePage(*pages[2], false);
    VObj::Make<CDocumentOperationWaiter>()->WaitForCompletion(*operation);
    operation->Stop();
    EXPECT_THAT(listener->said, ElementsAre("1: finished", "3: finished", "4: finished", "2: finished"));
}

/// A task lets the host go on, who may click on anything.
TEST_F(BackgroundOperation, MayBeChangedWhileATaskRuns) {
    AddPages({u"", u"", u"", u"", u""});
    const auto pages = document->GetPages().GetAllPages();
    listener->onStarted = [&](IDocumentPage& page) {
        if (page.GetIndex() == 1) {
            operation->PrioritizePage(*pages[2], false);
            operation->PrioritizePage(*pages[3], false);
        }
    };
    listener->onProgress = [&] {
        operation->Pause();
        operation->Resume();
        operation->RemovePages({pages[0], pages[1]});
    };
    Run();
    EXPECT_THAT(GetLabels(), ElementsAre("done", "", "done", "done", "done"));
}

/// The step of one may run the task of another. Whatever ends either leaves the other one alone.
TEST_F(BackgroundOperation, SharesTheThreadWithOthers) {
    AddPages({u"", u"", u""});
    const auto other = VObj::Make<CFakeOperation>(*document);
    operation->duringTask = [&] {
        if (!other->IsStarted()) {
            other->Start({.listener = listener});
        }
    };
    other->AddPages({Tests::AddPage(*document)});
    bool hasRun = false;
    other->duringTask = [&] { hasRun = true; };
    callback->isCancelled = [&] { return hasRun; };
    Run();
    EXPECT_TRUE(hasRun);
    VObj::Make<CDocumentOperationWaiter>()->WaitForCompletion(*other);
    other->Stop();
    EXPECT_THAT(GetLabels(), ElementsAre("done", "", "", "done"));

    other->AddPages({Tests::AddPage(*document)});
    other->duringTask = [&] { other->Stop(); };
    callback->isCancelled = [] { return false; };
    Run();
    other->Stop();
    EXPECT_THAT(GetLabels(), ElementsAre("done", "done", "done", "done", ""));
}

/// Whoever has a page keeps it; deleted ones are gone.
TEST_F(BackgroundOperation, PassesOverPagesThatOthersHold) {
    AddPages({u"", u"", u""});
    const auto other = Tests::OpenDocument(folder.Path());
    const auto held = other->Pages().GetPages()[0];
    CBatchPagesLock lock(*held);
    other->GetPages().DeletePages({other->GetPages().GetAllPages()[1]});
    document->Synchronize();
    Run();
    EXPECT_THAT(listener->said, ElementsAre(testing::StartsWith("1: Some of the pages are in use"), "3: finished"));
    EXPECT_EQ(operation->GetOperationFlags(), (Flags{Flag::PagesSkipped}));
    lock.Release();
}

}  // namespace
}  // namespace Kavari
