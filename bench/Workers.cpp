/// Empty tasks through eight worker processes, against bytes that eight plain processes send back.

#include "Bench.h"
#include "module/samples/Workload/ITroubledTask.h"

#include <Kavari/IBackgroundExecutor.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>

#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

namespace {

constexpr int32_t ProcessCount = 8;
constexpr int32_t TaskCount = 10'000;

class CWorkers {
public:
    CWorkers() {
        VObj::LoadModule(u"Workload.so");
        const auto startTask = VObj::CreateObject<Kavari::IOtherLibraryInitTask>(u"Kavari.OtherLibraryInitTask");
        startTask->SetLibraryPath(VObj::FileSystem::MergePath(VObj::FileSystem::GetBinariesDir(), u"Workload.so"));
        executor = VObj::CreateObject<Kavari::IBackgroundExecutor>(u"Kavari.BackgroundExecutor");
        executor->Initialize(ProcessCount, {});
        VObj::CArray<Kavari::CProcessingMessage> errors;
        VObj::Verify(executor->StartProcesses(*startTask, errors, nullptr));
        channel = executor->CreateQueueChannel(ProcessCount);
        session = channel->GetSession(channel->OpenSession(nullptr, *startTask));
    }

    void RunTasks() {
        for (int32_t i = 0; i < TaskCount; ++i) {
            session->AddTasks({{VObj::CreateObject<Kavari::IGenericTask>(u"Workload.Task"), nextId++}});
        }
        for (int32_t left = TaskCount; left > 0; std::this_thread::sleep_for(std::chrono::microseconds(100))) {
            left -= static_cast<int32_t>(session->TakeCompletedTasks().size());
            VObj::Verify(session->TakeFinishedTasks().empty());
        }
    }

private:
    VObj::CPtr<Kavari::IBackgroundExecutor> executor;
    VObj::CPtr<Kavari::IBackgroundChannel> channel;
    VObj::CPtr<Kavari::IBackgroundSession> session;
    uint32_t nextId = 0;
};

/// A process that sends back what it gets, and a thread that talks to it.
void Echo(int32_t count) {
    int ends[2];
    VObj::Verify(socketpair(AF_UNIX, SOCK_STREAM, 0, ends) == 0);
    char bytes[48] = {};
    const pid_t process = fork();
    if (process == 0) {
        close(ends[0]);
        while (recv(ends[1], bytes, sizeof(bytes), 0) > 0) {
            send(ends[1], bytes, sizeof(bytes), MSG_NOSIGNAL);
        }
        _exit(0);
    }
    close(ends[1]);
    for (; count > 0; --count) {
        VObj::Verify(send(ends[0], bytes, sizeof(bytes), MSG_NOSIGNAL) > 0 &&
                     recv(ends[0], bytes, sizeof(bytes), 0) > 0);
    }
    shutdown(ends[0], SHUT_RDWR);  // the others' processes hold it as well
    close(ends[0]);
    waitpid(process, nullptr, 0);
}

void EchoInAll() {
    std::vector<std::jthread> threads;
    for (int32_t i = 0; i < ProcessCount; ++i) {
        threads.emplace_back(Echo, TaskCount / ProcessCount);
    }
}

const Bench::CSubject subject("workers", [] {
    CWorkers workers;
    workers.RunTasks();
    const Bench::CTimes times = Bench::Race(
        5, TaskCount, [&](int) { workers.RunTasks(); }, [](int) { EchoInAll(); });
    Bench::Report("An empty task through 8 workers, against bytes there and back", times, 2);
});

}  // namespace
