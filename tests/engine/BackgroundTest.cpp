#include "Background/Frames.h"
#include "module/samples/Workload/ITroubledTask.h"
#include "support/Expect.h"
#include "support/OtherProcess.h"

#include <Kavari/IBackgroundExecutor.h>
#include <Kavari/IBackgroundWorker.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>

#include <sys/resource.h>
#include <sys/socket.h>

#include <chrono>
#include <random>
#include <set>
#include <thread>

namespace Tests {

namespace {

using namespace Kavari;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using CTime = std::chrono::steady_clock;

constexpr auto Patience = 5min;  // on a busy machine, too

VObj::CPtr<ITroubledTask> MakeTask(ETrouble trouble = ETrouble::None, int32_t amount = 0) {
    auto task = VObj::CreateObject<ITroubledTask>(u"Workload.Task");
    task->SetTrouble(trouble, amount);
    return task;
}

VObj::CPtr<IOtherLibraryInitTask> MakeStartTask(VObj::CUnicodeStringView library = u"Workload.so") {
    auto task = VObj::CreateObject<IOtherLibraryInitTask>(u"Kavari.OtherLibraryInitTask");
    task->SetDelayLoadProfile(u"/there/is/none.dlp", u"/there/is", true);
    task->SetLibraryPath(VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), library));
    return task;
}

/// What a session gave back, by id: the process that ran a completed task, or the error of a finished one.
struct COutcome {
    std::map<uint32_t, int32_t> completed;
    std::map<uint32_t, std::string> errors;

    void Take(IBackgroundSession& session) {
        for (const auto& [task, id] : session.TakeCompletedTasks()) {
            EXPECT_EQ(task->GetState(), TGenericTaskState::Done);
            EXPECT_TRUE(completed.emplace(id, VObj::As<ITroubledTask>(task)->GetProcess()).second);
        }
        for (const auto& [task, error] : session.TakeFinishedTasks()) {
            EXPECT_EQ(task.task->GetState(), TGenericTaskState::Created);
            EXPECT_EQ(error.kind, EMessageKind::Error);
            EXPECT_TRUE(errors.emplace(task.id, VObj::ToUtf8(error.text)).second);
        }
    }
    /// Until so many tasks are back.
    template <class Meanwhile>
    void Await(IBackgroundSession& session, std::size_t count, Meanwhile&& meanwhile) {
        const auto limit = CTime::now() + Patience;
        for (; completed.size() + errors.size() < count && CTime::now() < limit; std::this_thread::sleep_for(1ms)) {
            Take(session);
            meanwhile();
        }
        EXPECT_EQ(completed.size() + errors.size(), count);
    }
    void Await(IBackgroundSession& session, std::size_t count) {
        Await(session, count, [] {});
    }
};

template <class Condition>
bool IsSoon(Condition&& condition) {
    for (const auto limit = CTime::now() + Patience; CTime::now() < limit; std::this_thread::sleep_for(1ms)) {
        if (condition()) {
            return true;
        }
    }
    return false;
}

class Background : public testing::Test {
protected:
    static void SetUpTestSuite() { VObj::LoadModule(u"Workload.so"); }
    static void TearDownTestSuite() { VObj::UnloadModule(u"Workload.so"); }

    void Start(int32_t count) {
        executor = VObj::CreateObject<IBackgroundExecutor>(u"Kavari.BackgroundExecutor");
        executor->Initialize(count, {});
        VObj::CArray<CProcessingMessage> errors;
        ASSERT_TRUE(executor->StartProcesses(*MakeStartTask(), errors, nullptr)) << VObj::ToUtf8(errors[0].text);
        channel = executor->CreateQueueChannel(count);
        session = OpenSession();
    }
    VObj::CPtr<IBackgroundSession> OpenSession(const VObj::IObject* context = nullptr) {
        lastSession = channel->OpenSession(context, *MakeStartTask());
        return channel->GetSession(lastSession);
    }
    void Add(ETrouble trouble, int32_t amount = 0) { session->AddTasks({{MakeTask(trouble, amount), nextId++}}); }

    VObj::CPtr<IBackgroundExecutor> executor;
    VObj::CPtr<IBackgroundChannel> channel;
    VObj::CPtr<IBackgroundSession> session;
    int32_t lastSession = 0;
    uint32_t nextId = 0;
};

VObj::CArray<uint32_t> IdsOf(const VObj::CArray<CNumberedTask>& tasks) {
    VObj::CArray<uint32_t> ids;
    std::ranges::transform(tasks, std::back_inserter(ids), &CNumberedTask::id);
    return ids;
}

TEST_F(Background, AWorkerAnswersOverItsSocket) {
    int ends[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    std::jthread worker([&] { VObj::CreateObject<IBackgroundWorker>(u"Kavari.BackgroundWorker")->Run(ends[1]); });
    const auto ask = [&](EFrame kind, int32_t value, const VObj::CBytes& bytes) {
        CFrame answer;
        EXPECT_TRUE(SendFrame(ends[0], kind, value, bytes) && ReceiveFrame(ends[0], answer));
        return answer;
    };
    const auto start = VObj::CreateObject<IOtherLibraryInitTask>(u"Kavari.OtherLibraryInitTask");
    EXPECT_EQ(ask(EFrame::Start, 0, VObj::StoredBytes(*start)).kind, EFrame::Ready);
    start->SetFirstTask(*MakeTask(ETrouble::Raise));
    EXPECT_EQ(ask(EFrame::Start, 0, VObj::StoredBytes(*start)).kind, EFrame::Failed);

    // A session that cannot be opened fails its tasks, no other's.
    const auto open = [&](int32_t id) {
        SendFrame(ends[0], EFrame::OpenSession, id, StoredBy([&](VObj::CArchive& archive) {
                      archive.Store(VObj::StoredBytes(*start));
                      archive.WriteObject(MakeTask(ETrouble::None, 5).Get());
                  }));
    };
    open(1);
    start->SetFirstTask(*MakeTask());
    open(2);
    EXPECT_EQ(ask(EFrame::Task, 1, PackObject(MakeTask().Get())).kind, EFrame::Failed);
    CFrame answer = ask(EFrame::Task, 2, PackObject(MakeTask().Get()));
    EXPECT_EQ(answer.kind, EFrame::Done);
    EXPECT_EQ(UnpackObject<ITroubledTask>(answer.bytes, u"answer")->GetAmount(), 5);
    answer.bytes.resize(answer.bytes.size() / 2);
    EXPECT_EQ(ask(EFrame::Task, 2, answer.bytes).kind, EFrame::Failed);
    EXPECT_EQ(ask(EFrame::CloseSession, 2, {}).kind, EFrame::Closed);

    // One wish to cancel that comes too late, and one that doesn't.
    SendFrame(ends[0], EFrame::Cancel);
    EXPECT_EQ(ask(EFrame::Task, 3, PackObject(MakeTask(ETrouble::Work, 100'000).Get())).kind, EFrame::Progress);
    SendFrame(ends[0], EFrame::Cancel);
    answer = {};
    while (answer.kind != EFrame::Done && ReceiveFrame(ends[0], answer)) {
    }
    EXPECT_EQ(answer.value, static_cast<int32_t>(TGenericTaskState::Cancelled));
    close(ends[0]);
    worker.join();
    close(ends[1]);
}

TEST_F(Background, TasksRunInWorkersAndComeBackWithTheirResults) {
    Start(2);
    session = OpenSession(MakeTask(ETrouble::None, 300'000).Get());
    session->AddTasks({{MakeTask(ETrouble::Fill), 0}, {MakeTask(ETrouble::Fill, 10), 1}, {MakeTask(), 2}});
    EXPECT_INTERNAL_ERROR(session->AddTasks({{MakeTask(), 3}, {MakeTask(), 0}}));
    EXPECT_INTERNAL_ERROR(session->AddTasks({{MakeTask(), 3}, {MakeTask(), 3}}));
    ASSERT_TRUE(IsSoon([&] { return session->GetRunningTaskInfo().doneCount == 3; }));
    EXPECT_EQ(executor->QueryState(), 1);
    std::map<uint32_t, std::size_t> sizes;
    for (int i = 0; i < 3; ++i) {
        for (const auto& [task, id] : session->TakeCompletedTasks(1)) {
            EXPECT_NE(VObj::As<ITroubledTask>(task)->GetProcess(), getpid());
            sizes[id] = VObj::As<ITroubledTask>(task)->GetFilledSize();
        }
    }
    EXPECT_EQ(sizes, (std::map<uint32_t, std::size_t>{{0, 300'000}, {1, 10}, {2, 0}}));

    nextId = 3;
    Add(ETrouble::None);
    COutcome().Await(*session, 1);
    nextId = 10;
    Add(ETrouble::Work, 100'000);
    ASSERT_TRUE(IsSoon([&] {
        const CRunningTaskInfo info = session->GetRunningTaskInfo();
        return info.running.size() == 1 && info.running[0].percent == 50;
    }));
    EXPECT_EQ(executor->QueryState(), 0);
    VObj::CPtr<VObj::IObject> note;
    ASSERT_TRUE(IsSoon([&] {
        const auto data = session->GetExtraData();
        note = data.empty() ? nullptr : data.at(10).at(0);
        return static_cast<bool>(note);
    }));
    EXPECT_EQ(VObj::As<ITroubledTask>(note)->GetAmount(), 7);
    EXPECT_TRUE(session->GetExtraData().empty());
    channel->CloseSession(lastSession);
    EXPECT_EQ(executor->QueryState(), 1);
    EXPECT_INTERNAL_ERROR(channel->GetSession(lastSession));
}

TEST_F(Background, ATroubledTaskEndsWithItsReasonAndAllOthersComplete) {
    struct {
        ETrouble trouble;
        const char* reason;
    } const cases[] = {
        {ETrouble::Crash, "crashed"},
        {ETrouble::Exit, "ended too early"},
        {ETrouble::Hang, "no sign of life"},
        {ETrouble::Stop, "no sign of life"},
        {ETrouble::Raise, "\"the page\""},
        {ETrouble::Unreadable, "damaged"},
#ifndef __SANITIZE_ADDRESS__
        {ETrouble::EatMemory, "not enough memory"},
#endif
    };
    Start(1);
    COutcome outcome;
    const auto run = [&](ETrouble trouble, int32_t silenceLimit) {
        executor->SetSilenceLimit(silenceLimit);
        Add(trouble);
        outcome.Await(*session, nextId);
        return nextId - 1;
    };
    constexpr int32_t longEnough = 60'000;  // on a busy machine, too
    for (const auto& [trouble, reason] : cases) {
        const bool isSilent = trouble == ETrouble::Hang || trouble == ETrouble::Stop;
        EXPECT_THAT(outcome.errors[run(trouble, isSilent ? 300 : longEnough)], HasSubstr(reason));
        EXPECT_TRUE(outcome.completed.contains(run(ETrouble::None, longEnough)));
    }
    EXPECT_EQ(executor->GetProcessCount(), 1);
}

TEST_F(Background, TasksAreTakenBack) {
    Start(2);
    Add(ETrouble::Work, 100'000);
    Add(ETrouble::Hang);
    ASSERT_TRUE(IsSoon([&] { return session->GetRunningTaskInfo().running.size() == 2; }));
    for (int i = 0; i < 4; ++i) {
        Add(ETrouble::None);
    }
    EXPECT_EQ(session->GetQueuedTaskCount(), 4);
    EXPECT_TRUE(session->RemoveQueuedTask(3));
    EXPECT_FALSE(session->RemoveQueuedTask(3));
    EXPECT_FALSE(session->RemoveQueuedTask(0));
    EXPECT_THAT(IdsOf(session->TakeQueuedTasks()), ElementsAre(2, 4, 5));
    Add(ETrouble::None);

    // One ends when it is asked to, the other is killed as soon as the callback is tired.
    class CTired final : public IWaitCallback {
        bool OnWait(int32_t) override { return false; }
    };
    EXPECT_THAT(IdsOf(session->WithdrawQueuedTasks(VObj::Make<CTired>())), testing::UnorderedElementsAre(0, 1, 6));
    EXPECT_FALSE(session->IsRunning());
    Add(ETrouble::None);
    COutcome().Await(*session, 1);
}

TEST_F(Background, ADocumentKeepsToItsShareAndUrgentTasksGoFirst) {
    Start(3);
    const auto controller = channel->GetProcessController();
    controller->SetProcessCount(1);
    const auto isRunning = [&](std::size_t count) {
        return IsSoon([&] { return session->GetRunningTaskInfo().running.size() == count; });
    };
    for (int i = 0; i < 4; ++i) {
        Add(ETrouble::Work, 100'000);
    }
    ASSERT_TRUE(isRunning(1));
    controller->DedicateProcess(3);
    ASSERT_TRUE(isRunning(2));
    std::set<uint32_t> running;
    for (const auto& task : session->GetRunningTaskInfo().running) {
        running.insert(task.id);
    }
    EXPECT_THAT(running, ElementsAre(0, 3));
    channel->PrioritizeTask(2);
    channel->PrioritizeTask(77);
    EXPECT_TRUE(controller->ReleaseDedicatedProcess(3));
    EXPECT_FALSE(controller->ReleaseDedicatedProcess(3));
    EXPECT_FALSE(controller->ReleaseProcesses(2, false));
    EXPECT_THAT(IdsOf(session->TakeQueuedTasks()), ElementsAre(2, 1));

    // Another document has a share of its own.
    const auto other = executor->CreateQueueChannel(1);
    const auto otherSession = other->GetSession(other->OpenSession(nullptr, *MakeStartTask()));
    otherSession->AddTasks({{MakeTask(), 0}});
    COutcome().Await(*otherSession, 1);
    controller->LetGo();
    controller->LetGo();
    EXPECT_EQ(controller->GetRunningTaskCount(), 0);
}

/// Whichever operation they are of. Others run beside them.
TEST_F(Background, TasksThatFillTheMemoryRunOneAtATime) {
    Start(3);
    const auto other = OpenSession();
    const auto add = [this](IBackgroundSession& to, int32_t time) {
        const auto task = MakeTask(ETrouble::Work, time);
        task->SetNeededMemory(int64_t{1} << 60);
        to.AddTasks({{task, nextId++}});
    };
    add(*session, 20);
    add(*other, 20);
    add(*session, 20);
    const auto controller = channel->GetProcessController();
    COutcome outcome;
    outcome.Await(*session, 2, [&] { EXPECT_LE(controller->GetRunningTaskCount(), 1); });
    outcome.Await(*other, 3);
    add(*other, 100'000);
    ASSERT_TRUE(IsSoon([&] { return other->IsRunning(); }));
    Add(ETrouble::None);
    outcome.Await(*session, 4);
    EXPECT_EQ(outcome.completed.size(), 4u);
}

TEST_F(Background, WorkersYieldAsMuchAsTheirDocumentWants) {
    Start(1);
    for (const int32_t niceness : {0, 5, 5, 0}) {
        channel->GetProcessController()->SetNiceness(niceness);
        Add(ETrouble::None);
        COutcome outcome;
        outcome.Await(*session, 1);
        const auto process = static_cast<id_t>(outcome.completed.begin()->second);
        constexpr int most = 19;
        EXPECT_EQ(getpriority(PRIO_PROCESS, process), std::min(getpriority(PRIO_PROCESS, 0) + niceness, most));
    }
}

TEST_F(Background, WorkersThatCannotStartFailTheirTasks) {
    executor = VObj::CreateObject<IBackgroundExecutor>(u"Kavari.BackgroundExecutor");
    executor->Initialize(1, {});
    VObj::CArray<CProcessingMessage> errors;
    EXPECT_FALSE(executor->StartProcesses(*MakeStartTask(u"Missing.so"), errors, nullptr));
    ASSERT_EQ(errors.size(), 1U);
    EXPECT_THAT(VObj::ToUtf8(errors[0].text), HasSubstr("Missing.so"));
    channel = executor->CreateQueueChannel(1);
    session = OpenSession();
    Add(ETrouble::None);
    Add(ETrouble::None);
    COutcome outcome;
    outcome.Await(*session, 2);
    EXPECT_THAT(outcome.errors[1], HasSubstr("Missing.so"));
}

TEST_F(Background, AChannelMayOutliveTheExecutor) {
    Start(2);
    Add(ETrouble::Work, 100'000);
    Add(ETrouble::Hang);
    ASSERT_TRUE(IsSoon([&] { return session->GetRunningTaskInfo().running.size() == 2; }));
    Add(ETrouble::None);
    executor = nullptr;
    Add(ETrouble::None);
    COutcome outcome;
    outcome.Take(*session);
    EXPECT_EQ(outcome.errors.size(), 4U);
    EXPECT_TRUE(session->WithdrawQueuedTasks(nullptr).empty());
    channel->GetProcessController()->LetGo();
}

TEST_F(Background, EveryTaskComesBackOnceWhateverHappensToItsWorker) {
    constexpr int count = 400;
    Start(4);
    executor->SetSilenceLimit(200);
    std::mt19937 random(1);
    for (int i = 0; i < count; ++i) {
        constexpr ETrouble troubles[] = {ETrouble::Crash, ETrouble::Exit, ETrouble::Hang, ETrouble::Raise};
        const auto chance = random() % 100;
        Add(chance < std::size(troubles) ? troubles[chance] : ETrouble::Work, 2);
    }
    COutcome outcome;
    int kills = 0;
    outcome.Await(*session, count, [&] {
        if (random() % 20 == 0 && !outcome.completed.empty()) {
            const int32_t process = std::next(outcome.completed.begin(), random() % outcome.completed.size())->second;
            kills += kill(process, SIGKILL) == 0 ? 1 : 0;
        }
    });
    EXPECT_GT(kills, 0);
    EXPECT_EQ(executor->GetProcessCount(), 4);
}

TEST_F(Background, NoWorkerIsLeftWhenTheHostIsKilled) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    COtherProcess host([&] {
        Start(2);
        Add(ETrouble::None);
        COutcome outcome;
        outcome.Await(*session, 1);
        const int32_t process = outcome.completed.begin()->second;
        Add(ETrouble::Hang);
        Add(ETrouble::Hang);
        IsSoon([&] { return session->GetRunningTaskInfo().running.size() == 2; });
        return write(ends[1], &process, sizeof(process)) > 0 && kill(getpid(), SIGKILL) != 0;
    });
    int32_t worker = 0;
    ASSERT_EQ(read(ends[0], &worker, sizeof(worker)), static_cast<ssize_t>(sizeof(worker)));
    host.Wait();
    const VObj::CUnicodeString entry = u"/proc/" + VObj::UnicodeStr(worker) + u"/exe";
    EXPECT_TRUE(IsSoon([&] { return access(VObj::ToUtf8(entry).c_str(), F_OK) != 0; }));
    close(ends[0]);
    close(ends[1]);
}

TEST_F(Background, AForkedHostLeavesTheWorkersAlone) {
    Start(1);
    Add(ETrouble::Work, 300);
    ASSERT_TRUE(IsSoon([&] { return session->GetRunningTaskInfo().queuedCount == 0; }));
    EXPECT_TRUE(COtherProcess([&] {
                    Add(ETrouble::None);
                    const bool hasFailed = session->TakeFinishedTasks().size() == 1;
                    session->WithdrawQueuedTasks(nullptr);
                    channel->GetProcessController()->ReleaseProcesses(1, true);
                    channel->GetProcessController()->LetGo();
                    executor = nullptr;
                    channel = nullptr;
                    session = nullptr;
                    return hasFailed;
                }).Wait());
    Add(ETrouble::None);
    COutcome().Await(*session, 2);
}

}  // namespace

}  // namespace Tests
