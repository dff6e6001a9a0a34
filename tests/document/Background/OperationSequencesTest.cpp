#include "engine/DrawnPages.h"
#include "support/PicturePages.h"
#include "support/Sequences.h"

#include <Kavari/IBackgroundProcessesManager.h>
#include <Kavari/IDocumentProcessor.h>

#include <VObj/Modules/ClassRegistry.h>

/// Hosts that change operations at work, which are done in this process and by workers. Which page is in work at a
/// moment differs, so what must be alike is what hosts have said, and in the end what became of the pages.
namespace Kavari {
namespace {

using Tests::CChoices;

constexpr int PageCount = 6;

class COperationCopy final : public Tests::CSequenceCopy {
public:
    explicit COperationCopy(bool worksElsewhere) : usesWorkers(worksElsewhere) {
        for (int i = 0; i < PageCount; ++i) {
            Tests::CDrawnPage drawn({600, 200});
            drawn.Write(i % 2 == 0 ? "Text" : "", 100, 100);
            Tests::AddPicturePage(*document, drawn.MakeDocument()->GetImage().Get());
        }
        workers->SetProcessCount(2);
    }
    ~COperationCopy() override { workers->StopAll(); }

    IDocumentOperation& SomeOperation(CChoices& choices) { return *operations[choices.Below(std::size(operations))]; }
    CDocumentPagesArray SomePages(CChoices& choices) { return choices.Some(document->GetPages().GetAllPages()); }
    void Start(IDocumentOperation& operation) { operation.Start({.usesWorkers = usesWorkers}); }
    void LetGo(CChoices& choices) {
        auto& operation = operations[choices.Below(std::size(operations))];
        if (operation->IsStarted()) {
            operation->Stop();
        }
        operation = document->GetProcessor().CreateCheckIsPagesEmptyOperation();
    }
    /// Operations at work would fail.
    void StopWorkers() {
        if (usesWorkers && !document->GetProcessor().HasRunningOperations()) {
            workers->StopAll();
        }
    }

    std::string GetState() override {
        std::string state;
        for (const auto& operation : operations) {
            state += operation->IsStarted() ? "started " : "stopped ";
        }
        for (const auto& page : document->GetPages().GetAllPages()) {
            if (isFinished) {
                state += !page->IsEmptyPage() ? " unknown" : *page->IsEmptyPage() ? " empty" : " full";
                state += std::string(page->IsLocked() ? " locked" : "") + (page->GetErrors().empty() ? "" : " failed");
            }
        }
        return state;
    }
    void Finish() override {
        for (const auto& operation : operations) {
            operation->AddPages(document->GetPages().GetAllPages());
            if (!operation->IsStarted()) {
                Start(*operation);
            }
            if (operation->IsPausedAndIdle() || operation->HasPendingWorkWhilePaused()) {
                operation->Resume();
            }
        }
        const auto waiter = VObj::CreateObject<IDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter");
        for (const auto& operation : operations) {
            waiter->WaitForCompletion(*operation);
            const CDocumentOperationCounts counts = operation->GetCounts();
            operation->Stop();
            if (counts != CDocumentOperationCounts{PageCount, 0}) {
                Tests::Fail(std::to_string(counts.completed) + " pages done, " + std::to_string(counts.remaining) +
                            " left");
            }
        }
        isFinished = true;
    }

private:
    const bool usesWorkers;
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<IBackgroundProcessesManager> workers =
        VObj::CreateObject<IBackgroundProcessesManager>(u"Kavari.BackgroundProcessesManager");
    VObj::CPtr<IDocumentOperation> operations[2]{document->GetProcessor().CreateCheckIsPagesEmptyOperation(),
                                                 document->GetProcessor().CreateCheckIsPagesEmptyOperation()};
    bool isFinished = false;
};

TEST(OperationSequences, EndTheSameHereAndInWorkers) {
    const std::vector<Tests::COperation<COperationCopy>> operations{
        {"add pages",
         [](COperationCopy& copy, CChoices& choices) {
             IDocumentOperation& operation = copy.SomeOperation(choices);
             operation.AddPages(copy.SomePages(choices));
         },
         3},
        {"start",
         [](COperationCopy& copy, CChoices& choices) {
             if (IDocumentOperation& operation = copy.SomeOperation(choices); !operation.IsStarted()) {
                 copy.Start(operation);
             }
         },
         4},
        {"remove pages",
         [](COperationCopy& copy, CChoices& choices) {
             IDocumentOperation& operation = copy.SomeOperation(choices);
             const CDocumentPagesArray pages = copy.SomePages(choices);
             if (operation.IsStarted()) {
                 operation.RemovePages(pages);
             }
         }},
        {"go on", [](COperationCopy& copy, CChoices& choices) { copy.SomeOperation(choices).Process(); }, 6},
        {"prefer a page",
         [](COperationCopy& copy, CChoices& choices) {
             IDocumentOperation& operation = copy.SomeOperation(choices);
             const CDocumentPagesArray pages = copy.SomePages(choices);
             const bool isDedicated = choices.Maybe();
             if (operation.IsStarted() && !pages.empty()) {
                 operation.PrioritizePage(*pages.front(), isDedicated);
             }
         }},
        {"pause or resume",
         [](COperationCopy& copy, CChoices& choices) {
             IDocumentOperation& operation = copy.SomeOperation(choices);
             if (operation.IsStarted()) {
                 const bool isPaused = operation.IsPausedAndIdle() || operation.HasPendingWorkWhilePaused();
                 isPaused ? operation.Resume() : operation.Pause();
             }
         },
         2},
        {"stop",
         [](COperationCopy& copy, CChoices& choices) {
             if (IDocumentOperation& operation = copy.SomeOperation(choices); operation.IsStarted()) {
                 operation.Stop();
             }
         }},
        {"let go", [](COperationCopy& copy, CChoices& choices) { copy.LetGo(choices); }},
        {"stop all workers", [](COperationCopy& copy, CChoices&) { copy.StopWorkers(); }},
    };
    Tests::ExpectSameBothWays<COperationCopy>(operations,
                                              [](bool isSecond) { return std::make_unique<COperationCopy>(isSecond); },
                                              {.count = 2, .steps = 15});
}

}  // namespace
}  // namespace Kavari
