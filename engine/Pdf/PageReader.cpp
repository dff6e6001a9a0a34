#include "Pdf/PageReader.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <array>
#include <chrono>

namespace PdfService {

using PdfReader::CAnswer;
using PdfReader::CRequest;

/// Lies beside this module.
static VObj::CUnicodeString GetProgramPath() {
    return VObj::FileSystem::GetDrivePath(
               VObj::FileSystem::GetModuleFileName(reinterpret_cast<const void*>(&GetProgramPath))) +
           u"kavari-pdf";
}

/// How long a page may take. KAVARI_PDF_SECONDS is for machines that are much slower, and for tests.
static int GetTimeLimit() {
    constexpr int usual = 60;
    const char* const given = std::getenv("KAVARI_PDF_SECONDS");
    const int seconds = given != nullptr ? std::atoi(given) : usual;
    return 1000 * std::clamp(seconds, 1, 3600);
}

/// What a process is started with: the descriptors in their order from `PdfReader::DocumentDescriptor` on, nothing on
/// the standard ones, and a process group of its own, so that Ctrl-C reaches only whoever started the engine.
class CStartPlan {
public:
    explicit CStartPlan(const std::array<int, 4>& descriptors) {
        constexpr int free = 16;  // copies from here on aren't overwritten before they are given
        posix_spawn_file_actions_init(&actions);
        for (int standard = 0; standard < PdfReader::DocumentDescriptor; ++standard) {
            posix_spawn_file_actions_addopen(&actions, standard, "/dev/null", O_RDWR, 0);
        }
        for (std::size_t i = 0; i < descriptors.size(); ++i) {
            copies[i] = CDescriptor(fcntl(descriptors[i], F_DUPFD_CLOEXEC, free));
            posix_spawn_file_actions_adddup2(&actions, copies[i].Get(),
                                             PdfReader::DocumentDescriptor + static_cast<int>(i));
        }
        posix_spawnattr_init(&attributes);
        sigset_t signals;
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes, &signals);
        sigfillset(&signals);
        posix_spawnattr_setsigdefault(&attributes, &signals);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    }
    CStartPlan(const CStartPlan&) = delete;
    CStartPlan& operator=(const CStartPlan&) = delete;
    ~CStartPlan() {
        posix_spawnattr_destroy(&attributes);
        posix_spawn_file_actions_destroy(&actions);
    }

    pid_t Start(const VObj::CUnicodeString& program) const {
        VObj::CString path = VObj::SystemCalls::NativePath(program);
        std::array<char*, 2> arguments{path.data(), nullptr};
        std::array<char*, 1> environment{nullptr};
        pid_t process = -1;
        const int error =
            posix_spawn(&process, path.c_str(), &actions, &attributes, arguments.data(), environment.data());
        if (error != 0) {
            VObj::SystemCalls::Raise(error, program);
        }
        return process;
    }

private:
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
    std::array<CDescriptor, 4> copies;
};

void CPageReader::LeaveOthers() noexcept {
    if (std::exchange(owner, getpid()) != getpid()) {
        for (CDescriptor* const own : {&process, &socket, &result, &smallFile}) {
            *own = CDescriptor();
        }
    }
}

void CPageReader::Start() {
    if (smallFile.Get() < 0) {
        smallFile = CreateSharedMemory();
    }
    result = CreateSharedMemory();
    std::array<int, 2> ends{};
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends.data()) != 0) {
        VObj::SystemCalls::Raise(errno, GetProgramPath());
    }
    CDescriptor own(ends[0]);
    const CDescriptor others(ends[1]);
    const pid_t started =
        CStartPlan({document.Get(), smallFile.Get(), others.Get(), result.Get()}).Start(GetProgramPath());
    process = CDescriptor(static_cast<int>(syscall(SYS_pidfd_open, started, 0)));
    socket = std::move(own);
}

void CPageReader::Stop() noexcept {
    LeaveOthers();
    if (process.Get() >= 0) {
        syscall(SYS_pidfd_send_signal, process.Get(), SIGKILL, nullptr, 0);
        siginfo_t ignored{};
        waitid(P_PIDFD, static_cast<id_t>(process.Get()), &ignored, WEXITED);
    }
    process = CDescriptor();
    socket = CDescriptor();
}

void CPageReader::SetSmallFile(const void* bytes, std::size_t count) {
    LeaveOthers();
    if (smallFile.Get() < 0) {
        smallFile = CreateSharedMemory();
    }
    FillSharedMemory(smallFile, bytes, count);
}

VObj::COptional<VObj::CBytes> CPageReader::Ask(const CRequest& request) {
    LeaveOthers();
    if (socket.Get() < 0) {
        Start();
    }
    CAnswer answer;
    if (!Exchange(request, answer)) {
        Stop();
        return std::nullopt;
    }
    return answer.size >= 0 ? VObj::COptional<VObj::CBytes>(TakeResult(answer.size)) : std::nullopt;
}

/// False when the reader died or took too long.
bool CPageReader::Exchange(const CRequest& request, CAnswer& answer) const {
    if (send(socket.Get(), &request, sizeof(request), MSG_NOSIGNAL) != sizeof(request)) {
        return false;
    }
    using Clock = std::chrono::steady_clock;
    const Clock::time_point end = Clock::now() + std::chrono::milliseconds(GetTimeLimit());
    for (;;) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        pollfd state{socket.Get(), POLLIN, 0};
        const int count = left > 0 ? poll(&state, 1, static_cast<int>(left)) : 0;
        if (count > 0) {
            return PdfReader::Receive(socket.Get(), answer);
        }
        if (count == 0 || errno != EINTR) {
            return false;
        }
    }
}

/// Read, not mapped: a reader that a file has taken over could make the memory shorter meanwhile, which ends a process
/// that has mapped it.
VObj::CBytes CPageReader::TakeResult(int64_t size) const {
    constexpr int64_t mostBytes = int64_t{1} << 30;
    VObj::CBytes bytes(static_cast<std::size_t>(std::min(size, mostBytes)));
    std::size_t done = 0;
    while (done < bytes.size()) {
        const ssize_t count = pread(result.Get(), bytes.data() + done, bytes.size() - done, static_cast<off_t>(done));
        if (count <= 0) {
            break;
        }
        done += static_cast<std::size_t>(count);
    }
    bytes.resize(done);
    return bytes;
}

}  // namespace PdfService
