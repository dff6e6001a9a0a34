/// A process that runs tasks for a host: kavari-worker HOST, with the socket to that process as descriptor 3.

#include <Kavari/IBackgroundWorker.h>

#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr int HostSocket = 3;

/// Memory that a task asks for in vain costs the task; memory that the system doesn't have costs a process, which had
/// better be this one than the host.
void LimitMemory() {
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they take address space without end
    const auto half = static_cast<rlim_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<rlim_t>(sysconf(_SC_PAGESIZE)) / 2;
    const rlimit limit{half, half};
    setrlimit(RLIMIT_DATA, &limit);
#endif
    if (std::FILE* const file = std::fopen("/proc/self/oom_score_adj", "we")) {
        std::fputs("500", file);
        std::fclose(file);
    }
}

}  // namespace

int main(int argumentCount, char** arguments) {
    // A host that has ended by now would never be missed.
    if (argumentCount != 2 || prctl(PR_SET_PDEATHSIG, SIGKILL) != 0 || getppid() != std::atoi(arguments[1])) {
        return EXIT_FAILURE;
    }
    close_range(HostSocket + 1, ~0U, 0);
    LimitMemory();
    if (std::getenv("KAVARI_WORKER_STOP") != nullptr) {
        std::raise(SIGSTOP);  // until a debugger comes
    }
    try {
        VObj::LoadModule(u"libKavariEngine.so");
        VObj::CreateObject<Kavari::IBackgroundWorker>(u"Kavari.BackgroundWorker")->Run(HostSocket);
        return EXIT_SUCCESS;
    } catch (const std::exception& exception) {
        std::fprintf(stderr, "kavari-worker: %s\n", exception.what());
        return EXIT_FAILURE;
    }
}
