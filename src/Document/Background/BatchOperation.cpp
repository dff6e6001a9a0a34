#include "Document/Background/BatchOperation.h"

#include "Document/Background/BackgroundProcessesManager.h"
#include "Document/Background/BatchOperations.h"
#include "Document/Background/PageProcessingTaskContext.h"
#include "Foundation/ForeignCalls.h"

namespace Kavari {

using Flag = TDocumentOperationFlag;
using VObj::Verify;

namespace {

/// Keeps with the page what was said of it this time, and the remark on a corrected resolution. Of a page that was left
/// as it is, what was said when it was read still holds.
void StoreMessages(CBatchPage& page, const CBatchPageMessages& messages) {
    const CBatchPageErrorTranslator translator = page.GetErrorTranslator();
    page.Edit([&](CBatchPageAttributes& record) {
        record.errors.clear();
        std::erase_if(record.warnings,
                      [&](const auto& warning) { return !messages.isUnchanged && !warning->IsResolutionCorrected(); });
        AddProcessingTipWarnings(record.warnings, messages.tips);
        for (const auto& [message, code] : messages.messages) {
            if (message.kind == EMessageKind::Error) {
                record.errors.push_back(translator.Translate(message));
                continue;
            }
            const VObj::CUnicodeString text = translator.TranslateText(message.text);
            if (std::ranges::none_of(record.warnings, [&](const auto& known) { return known->GetText() == text; })) {
                AddMessageWarning(record.warnings, text);
            }
        }
    });
}

}  // namespace

CBatchOperation::CBatchOperation(CBatch& processedDocument, CBatchOperations& ownOperations, EDocumentData documentData)
    : document(&processedDocument), operations(&ownOperations), neededData(documentData) {
    operations->RegisterOperation(*this);
}

CBatchOperation::~CBatchOperation() {
    if (failure) {  // it ended while the host waited for another one, and was never asked again
        VObj::WarnAndContinue([this] { std::rethrow_exception(failure); });
    }
    VObj::WarnAndContinue([this] {
        operations->UnregisterOperation(*this);
        if (IsStarted()) {
            queue->CloseSession(session);
            Verify(false, u"An operation ended without IDocumentOperation::Stop.");
        }
    });
}

// Calls of the host

template <class Step>
void CBatchOperation::Try(Step&& step) {
    try {
        step();
    } catch (...) {
        if (failure) {
            VObj::WarnOfCaught();
        } else {
            failure = std::current_exception();
        }
    }
}

template <class Call>
void CBatchOperation::Tell(Call&& call) {
    Try([&] { CallForeign(call); });
}

template <class Work>
void CBatchOperation::RunCall(Work&& work) {
    ++callDepth;
    Try(work);
    if (callDepth == 1 && !leaving.empty()) {
        Try([this] { RemoveLeavingPages(); });
    }
    if (callDepth == 1 && IsStarted() && (failure || isStopWanted)) {
        StopWork();
    }
    if (--callDepth == 0) {
        isStopWanted = false;
        if (failure) {
            std::rethrow_exception(std::exchange(failure, nullptr));
        }
    }
}

void CBatchOperation::AddPages(const CDocumentPagesArray& newPages) {
    for (const auto& page : MakeBatchPagesArray(newPages)) {
        pages.Add(*page, EState::Waiting);
    }
}

void CBatchOperation::Start(const CDocumentOperationSettings& newSettings) {
    Verify(!IsStarted() && callDepth == 0, u"The operation is running already.");
    const VObj::CPtr<IBatchPagesProcessQueue> newQueue = document->GetProcessQueue(newSettings.usesWorkers);
    const auto context = VObj::Make<CPageProcessingTaskContext>(*document, neededData == EDocumentData::Needed);
    session = newQueue->OpenSession(context, false);
    queue = newQueue;
    settings = newSettings;
    queueLimit = settings.usesWorkers ? 2 * GetBackgroundProcessesManager()->GetDefaultProcessCount() : 1;
    flags.Remove(Flag::Cancelled);
    RunCall([this] {
        OnStart();
        stage.emplace(settings.callback);
    });
    Process();
}

void CBatchOperation::Stop() {
    if (callDepth > 0) {
        isStopWanted = true;
    } else if (IsStarted() || failure) {
        RunCall([this] { StopWork(); });
    }
}

void CBatchOperation::StopWork() {
    if (HasSession()) {
        Try([this] { TakeBack(queue->WithdrawQueuedTasks(session, settings.waitCallback), EState::Waiting); });
        Try([this] {
            while (ApplyNextResults()) {
            }
        });
        if (HasSession()) {
            Try([this] { queue->CloseSession(session); });
        }
    }
    queue = nullptr;
    session = NoSession;
    TakeBackPages(pages.FindAll(EState::Submitted), EState::Waiting);  // whatever has become of their tasks
    if (settings.callback && !failure) {
        Tell([this] { flags.Set(Flag::Cancelled, settings.callback->IsCancelled()); });
    }
    stage.reset();
    settings = {};
}

bool CBatchOperation::Process() {
    if (callDepth > 0) {
        return false;
    }
    bool isIdle = true;
    RunCall([&] {
        if (IsStarted() && (IsCancelled() || !HasSession())) {
            StopWork();
        }
        isIdle = !IsStarted() || RunStep();
    });
    return isIdle;
}

void CBatchOperation::GoOnForOthers() {
    if (IsStarted()) {
        try {
            Process();
        } catch (...) {
            failure = std::current_exception();
        }
    }
}

void CBatchOperation::PrioritizePage(IDocumentPage& page, bool dedicate) {
    const std::size_t place = pages.Find(AsBatchPage(page));
    if (!IsStarted() || place == COperationPages::None) {
        return;
    }
    pages.Prioritize(place, dedicate);
    if (const auto task = pages.GetTask(place)) {
        queue->PrioritizeTask(*task, dedicate && UsesWorkers());
    }
}

void CBatchOperation::RemovePages(const CDocumentPagesArray& removedPages) {
    Verify(IsStarted());
    for (const auto& page : MakeBatchPagesArray(removedPages)) {
        const std::size_t place = pages.Find(*page);
        if (place != COperationPages::None) {
            leaving.push_back(place);
        }
    }
    // A page that is yet to be begun must not be, whatever call this one came from.
    for (const std::size_t place : leaving) {
        if (pages.GetState(place) == EState::Waiting) {
            pages.SetState(place, EState::Removed);
        }
    }
    RunCall([] {});
}

void CBatchOperation::RemoveLeavingPages() {
    const VObj::CArray<std::size_t> places = std::exchange(leaving, {});
    if (HasSession()) {
        VObj::CArray<uint32_t> tasks;
        for (const std::size_t place : places) {
            if (const auto task = pages.GetTask(place)) {
                tasks.push_back(*task);
            }
        }
        TakeBack(queue->RemoveQueuedTasks(session, tasks), EState::Removed);
        while (ApplyNextResults()) {
        }
    }
    for (const std::size_t place : places) {
        if (pages.GetState(place) != EState::Submitted) {
            pages.SetState(place, EState::Removed);
        }
    }
}

void CBatchOperation::Pause() {
    Verify(!isPaused);
    isPaused = true;
    if (HasSession()) {
        RunCall([this] { TakeBack(queue->GetQueuedTasks(session), EState::Waiting); });
    }
}

void CBatchOperation::Resume() {
    Verify(isPaused);
    isPaused = false;
}

bool CBatchOperation::ContainsPage(const IDocumentPage& page) const {
    return inWork.Contains(AsBatchPage(page));
}

CDocumentOperationCounts CBatchOperation::GetCounts() const {
    return {pages.GetCount(EState::Completed), pages.GetCount(EState::Waiting) + pages.GetCount(EState::Submitted)};
}

CDocumentPagesArray CBatchOperation::GetCompletedPages() const {
    CDocumentPagesArray completed;
    for (std::size_t place = 0; place < pages.GetCount(); ++place) {
        if (pages.GetState(place) == EState::Completed) {
            completed.emplace_back(&pages.GetPage(place));
        }
    }
    return completed;
}

// Pages go into the queue

bool CBatchOperation::RunStep() {
    TakeBack(queue->TakeCancelledTasks(session), EState::Waiting);  // while they ran in another operation's step
    if (!isPaused) {
        SubmitPages();
    }
    queue->RunNextTask(this);
    constexpr std::chrono::milliseconds longest(500);
    const auto end = std::chrono::steady_clock::now() + longest;
    bool isIdle = false;
    while (!isIdle && !failure && std::chrono::steady_clock::now() < end) {
        isIdle = !ApplyNextResults();
    }
    ReportProgress();
    ReportProcessRects();
    if (settings.listener) {
        Tell([this] { settings.listener->OnCountsChanged(GetCounts()); });
    }
    ReportQueueMessages();
    return isIdle;
}

/// In process there is one page at a time, so that the host hears of each. Workers must not run out of tasks: whenever
/// that happens, more are put into the queue from then on.
void CBatchOperation::SubmitPages() {
    int32_t left = queueLimit;
    for (const std::size_t place : VObj::CArray<std::size_t>(pages.GetPriorities())) {
        if (pages.GetState(place) == EState::Waiting && SubmitPage(place)) {
            --left;
            if (const auto task = pages.GetTask(place)) {
                queue->PrioritizeTask(*task, pages.IsDedicated(place) && UsesWorkers());
            }
        }
    }
    if (UsesWorkers() && HasSession()) {
        constexpr int32_t most = 0x1FFFFFFF;
        const int32_t queued = queue->GetQueuedTaskCount(session);
        if (queued > queueLimit) {
            return;
        }
        if (queued == 0 && pages.GetCount(EState::Waiting) > 0) {
            queueLimit = std::min(2 * queueLimit, most);
        }
    }
    const auto goesOn = [&] { return left > 0 && !failure && !isStopWanted && !isPaused && HasSession(); };
    for (std::size_t place = pages.FindWaiting(0); place != COperationPages::None && goesOn();
         place = pages.FindWaiting(place + 1)) {
        left -= SubmitPage(place) ? 1 : 0;
    }
}

/// False for a page whose turn comes later: another operation works on it.
bool CBatchOperation::SubmitPage(std::size_t place) {
    CBatchPage& page = pages.GetPage(place);
    if (page.IsDeleted()) {
        pages.SetState(place, EState::Removed);
        return true;
    }
    if (queue->IsTaskRunning(page.GetId())) {
        return false;
    }
    if (!NeedsProcessing(page)) {
        Skip(place);
        return true;
    }
    if (!HoldPage(place)) {
        return true;
    }
    if (settings.listener) {
        Tell([&] { settings.listener->OnPageStarted(page); });
    }
    if (!HasSession()) {
        return false;
    }
    CPagesMessages messages;
    if (!SubmitTask(place, messages)) {
        Skip(place);
        FinishPages({VObj::CPtr<CBatchPage>(&page)}, messages);
    }
    return true;
}

void CBatchOperation::Skip(std::size_t place) {
    pages.SetState(place, EState::Completed);
    flags.Add(Flag::PagesSkipped);
}

/// A page that somebody else works on is left to him, which is an error that only the listener hears of.
bool CBatchOperation::HoldPage(std::size_t place) {
    CBatchPage& page = pages.GetPage(place);
    try {
        inWork.AddPages({VObj::CPtr<CBatchPage>(&page)});
        pages.SetState(place, EState::Submitted);
        return true;
    } catch (const VObj::CCheckException& exception) {
        if (exception.Is(ERR_KV_SOME_PAGES_ARE_DELETED)) {
            pages.SetState(place, EState::Removed);
        } else if (exception.Is(ERR_KV_SOME_PAGES_ARE_LOCKED)) {
            Skip(place);
            TellMessage(page, MakeErrorText(exception), 0);
        } else {
            throw;
        }
        return false;
    }
}

/// False for a page that needs no work after all, or can't have any.
bool CBatchOperation::SubmitTask(std::size_t place, CPagesMessages& messages) {
    CBatchPage& page = pages.GetPage(place);
    try {
        VObj::CPtr<IGenericTask> task = CreatePageTask(page);
        if (task) {
            pages.SetTask(place, queue->AddTask(session, std::move(task), page.GetId()));
        }
        return pages.GetTask(place).has_value();
    } catch (const std::exception& exception) {
        messages[page.GetId()].messages.push_back({MakeErrorText(exception)});
        return false;
    }
}

// Pages come back

/// Answers whether there were any.
bool CBatchOperation::ApplyNextResults() {
    if (!HasSession()) {
        return false;
    }
    const CQueuedPageTasks completed = queue->TakeCompletedTasks(session, 1);
    const VObj::CArray<CFailedPageTask> failed = queue->TakeFinishedTasks(session, 1);
    for (const CQueuedPageTask& task : completed) {
        Try([&] { ApplyResult(task); });
    }
    for (const CFailedPageTask& task : failed) {
        Try([&] { ApplyFailure(task); });
    }
    return !completed.empty() || !failed.empty();
}

void CBatchOperation::ApplyResult(const CQueuedPageTask& task) {
    const std::size_t place = pages.FindTask(task.taskId);
    if (pages.WasEdited(place)) {  // the results would not fit, so the page gets another turn
        TakeBackPages({place}, EState::Waiting);
        return;
    }
    const VObj::CPtr<CBatchPage> page(&pages.GetPage(place));
    CPagesMessages messages;
    // A page that gets a picture of its own may lose the file that is spoken of.
    const CBatchPageErrorTranslator translator = page->GetErrorTranslator();
    CUndoStackGroup step(*page);
    try {
        ApplyTaskResult(*task.task, *page, messages);
    } catch (const std::exception& exception) {
        messages[page->GetId()].messages.push_back({MakeErrorText(exception)});
        flags.Add(Flag::PagesSkipped);
    }
    if (const auto said = messages.find(page->GetId()); said != messages.end()) {
        for (auto& [message, code] : said->second.messages) {
            message = translator.Translate(message);
        }
    }
    CBatchPagesArray finished = std::exchange(createdPages, {});
    for (const auto& created : finished) {
        pages.SetState(pages.Find(*created), EState::Completed);
    }
    finished.insert(finished.begin(), page);
    pages.RemoveTask(place);
    pages.SetState(place, EState::Completed);
    FinishPages(finished, messages, std::move(step));
}

void CBatchOperation::AddCreatedPage(CBatchPage& page) {
    const VObj::CPtr<CBatchPage> created(&page);
    inWork.AddPages({created});
    pages.Add(page, EState::Submitted);
    createdPages.push_back(created);
    if (settings.listener) {
        Tell([&] { settings.listener->OnPageStarted(page); });
    }
}

void CBatchOperation::ApplyFailure(const CFailedPageTask& task) {
    const std::size_t place = pages.FindTask(task.task.taskId);
    const VObj::CPtr<CBatchPage> page(&pages.GetPage(place));
    pages.RemoveTask(place);
    Skip(place);
    FinishPages({page}, {{page->GetId(), {.messages = {{task.error}}, .tips = {}}}});
}

void CBatchOperation::TakeBack(const CQueuedPageTasks& tasks, EState newState) {
    VObj::CArray<std::size_t> places;
    std::ranges::transform(tasks, std::back_inserter(places),
                           [this](const CQueuedPageTask& task) { return pages.FindTask(task.taskId); });
    TakeBackPages(places, newState);
}

void CBatchOperation::TakeBackPages(const VObj::CArray<std::size_t>& places, EState newState) {
    CBatchPagesArray taken;
    for (const std::size_t place : places) {
        taken.emplace_back(&pages.GetPage(place));
        pages.RemoveTask(place);
        pages.SetState(place, newState);
    }
    FinishPages(taken, {});
}

/// Stores the pages, too. One that cannot be stored stays in memory, and is stored at the next opportunity.
void CBatchOperation::FinishPages(const CBatchPagesArray& finished, const CPagesMessages& messages,
                                  CUndoStackGroup step) {
    const auto find = [&](const CBatchPage& page) {
        const auto found = messages.find(page.GetId());
        return found != messages.end() ? &found->second : nullptr;
    };
    for (const auto& page : finished) {
        if (const CBatchPageMessages* const said = find(*page)) {
            Try([&] { StoreMessages(*page, *said); });
        }
    }
    Try([&] { step.Close(); });
    for (const auto& page : finished) {
        Try([&] { FinishPage(*page, find(*page)); });
    }
    Try([&] { inWork.ReleasePages(finished); });
}

void CBatchOperation::FinishPage(CBatchPage& page, const CBatchPageMessages* said) {
    if (said != nullptr) {
        const CBatchPageErrorTranslator translator = page.GetErrorTranslator();
        for (const auto& [message, code] : said->messages) {
            TellMessage(page, translator.Translate(message), code);
        }
        for (const CDocumentProcessingTip& tip : said->tips) {
            CProcessingMessage message;
            message.text = tip.GetMessageText();
            message.kind = static_cast<EMessageKind>(tip.GetLevel());
            TellMessage(page, message, tip.GetWarningType());
        }
    }
    if (settings.listener) {
        Tell([&] { settings.listener->OnPageFinished(page); });
    }
}

void CBatchOperation::TellMessage(CBatchPage& page, const CProcessingMessage& message, int32_t code) {
    if (settings.listener) {
        Tell([&] { settings.listener->OnPageMessage(page, message, code); });
    } else if (message.kind == EMessageKind::Error) {
        Try([&] { VObj::GenerateCheck(ERR_KV_UNHANDLED_ERROR_WITHOUT_CALLBACK, message.text); });
    }
}

// The host hears of it

/// A task that has ended is not quite done: its results are still to be put into the page.
void CBatchOperation::ReportProgress() {
    if (!HasSession()) {
        return;
    }
    constexpr int64_t ended = 95;
    const CRunningTaskInfo info = queue->GetRunningTaskInfo(session);
    Verify(pages.GetCount(EState::Submitted) == info.queuedCount + info.doneCount + std::ssize(info.running));
    int64_t progress = ended * info.doneCount + int64_t{100} * pages.GetCount(EState::Completed);
    for (const auto& [task, percent] : info.running) {
        CBatchPage& page = pages.GetPage(pages.FindTask(task));
        progress += percent;
        if (settings.listener) {
            Tell([&, shown = percent] { settings.listener->OnPageProgress(page, shown); });
        }
    }
    if (settings.callback) {
        const int64_t count = static_cast<int64_t>(pages.GetCount()) - pages.GetCount(EState::Removed);
        Tell([&] { settings.callback->SetProgress(count > 0 ? static_cast<int32_t>(progress / count) : 0); });
    }
}

void CBatchOperation::ReportProcessRects() {
    if (!settings.listener || !HasSession()) {
        return;
    }
    for (const auto& [task, rects] : queue->GetRunningTaskProgress(session)) {
        CBatchPage& page = pages.GetPage(pages.FindTask(task));
        for (const CProcessRect& place : rects) {
            Tell([&] { settings.listener->OnPageProcessRect(page, place.kind, place.rect); });
        }
    }
}

void CBatchOperation::ReportQueueMessages() {
    for (const CProcessingMessage& message : queue->CollectMessages()) {
        if (settings.callback) {
            Tell([&] { settings.callback->ReportMessage(message); });
        } else if (message.kind == EMessageKind::Error) {
            Try([&] { VObj::GenerateCheck(ERR_KV_UNHANDLED_ERROR_WITHOUT_CALLBACK, message.text); });
        }
    }
}

/// A task that runs on this thread lets the host go on with its own work.
void CBatchOperation::ProcessMessages() {
    if (settings.callback) {
        Tell([this] { settings.callback->ProcessMessages(); });
    }
    Try([this] {
        ReportProgress();
        ReportProcessRects();
    });
}

bool CBatchOperation::IsCancelled() {
    bool isCancelled = failure || isStopWanted;
    if (!isCancelled && settings.callback) {
        Tell([&] { isCancelled = settings.callback->IsCancelled(); });
    }
    return isCancelled || failure;
}

}  // namespace Kavari
