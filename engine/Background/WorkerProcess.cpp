#include "Background/WorkerProcess.h"

#include "Background/Messages.h"

#include <VObj/Files/FileSystem.h>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstring>
#include <fstream>

extern "C" {  // which the system's header forgets
#include <sys/pidfd.h>
}

namespace Kavari {

namespace {

constexpr int LinkInWorker = 3;

/// The program, after what the environment variable KAVARI_WORKER names: "valgrind -q", say.
VObj::CArray<VObj::CString> CommandLine(const VObj::CString& program) {
    VObj::CArray<VObj::CString> words;
    const char* const wrapper = secure_getenv("KAVARI_WORKER");
    for (const VObj::CUnicodeString& word :
         VObj::SplitString(VObj::FromUtf8(wrapper != nullptr ? wrapper : ""), u" ")) {
        words.push_back(VObj::ToUtf8(word));
    }
    words.push_back(program);
    words.push_back(std::to_string(getpid()));
    return words;
}

/// Answers whether something happened within the limit. A process that was stopped for a while begins anew.
bool WaitFor(std::span<pollfd> events, CWorkerProcess::CTime limit) {
    int count = -1;
    while (count < 0) {
        count = poll(events.data(), events.size(), static_cast<int>(limit.count()));
    }
    return count > 0;
}

/// Whether a debugger has the process, or it waits for one. Any other that was stopped is silent like one that hangs.
bool IsDebugged(pid_t id) {
    const bool mayWait = secure_getenv("KAVARI_WORKER_STOP") != nullptr;
    std::ifstream status("/proc/" + std::to_string(id) + "/status");
    for (VObj::CString line; std::getline(status, line);) {
        if (mayWait && line.starts_with("State:\tT")) {
            return true;
        }
        if (line.starts_with("TracerPid:")) {
            return line != "TracerPid:\t0";
        }
    }
    return false;
}

}  // namespace

VObj::CString CWorkerProcess::FindProgram() {
    static constexpr char place = 0;
    return VObj::ToUtf8(VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetModuleFileName(&place)) + u"kavari-worker");
}

CWorkerProcess::CWorkerProcess(const VObj::CString& program) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) {
        reason.text = VObj::FromUtf8(std::strerror(errno));
        return;
    }
    link = ends[0];
    // For a worker that stops in the middle of a frame.
    constexpr timeval patience{60, 0};
    setsockopt(link, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof(patience));
    setsockopt(link, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof(patience));
    Spawn(program, ends[1]);
    close(ends[1]);
}

void CWorkerProcess::Spawn(const VObj::CString& program, int workersEnd) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, workersEnd, LinkInWorker);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);

    // A group of its own, since Ctrl-C reaches the whole group in front, and only the host may answer that.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none;
    sigset_t all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    posix_spawnattr_setpgroup(&attributes, 0);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETPGROUP);

    VObj::CArray<VObj::CString> words = CommandLine(program);
    VObj::CArray<char*> arguments;
    for (VObj::CString& word : words) {
        arguments.push_back(word.data());
    }
    arguments.push_back(nullptr);
    int error = posix_spawnp(&id, arguments.front(), &files, &attributes, arguments.data(), environ);
    if (error == 0) {
        process = pidfd_open(id, 0);
        if (process < 0) {
            error = errno;
            kill(id, SIGKILL);
            waitpid(id, nullptr, 0);
        }
    }
    if (error != 0) {
        reason.text = VObj::FromUtf8(std::strerror(error));
    }
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&attributes);
}

bool CWorkerProcess::HasEnded(CTime limit) const {
    pollfd end{process, POLLIN, 0};
    return WaitFor({&end, 1}, limit);
}

bool CWorkerProcess::IsAlive() const {
    return process >= 0 && !HasEnded(CTime(0));
}

bool CWorkerProcess::Send(EFrame kind, int32_t value, std::span<const uint8_t> bytes) {
    return SendFrame(link, kind, value, bytes);
}

bool CWorkerProcess::Receive(CTime silenceLimit, CFrame& frame) {
    pollfd events[] = {{link, POLLIN, 0}, {process, POLLIN, 0}};
    do {
        isSilent = !WaitFor(events, silenceLimit);
    } while (isSilent && IsDebugged(id));
    return (events[0].revents & POLLIN) != 0 && ReceiveFrame(link, frame);
}

bool CWorkerProcess::SetNiceness(int32_t newNiceness) {
    if (newNiceness == niceness) {
        return true;
    }
    const int own = getpriority(PRIO_PROCESS, 0);
    const bool isSet = setpriority(PRIO_PGRP, static_cast<id_t>(id), own + newNiceness) == 0;  // of all its threads
    const bool isNew = niceness == 0;
    niceness = isSet ? newNiceness : niceness;
    return isSet || isNew;
}

void CWorkerProcess::Kill() {
    pidfd_send_signal(process, SIGKILL, nullptr, 0);
}

CErrorText CWorkerProcess::End() {
    constexpr CTime patience(2000);
    if (process >= 0) {
        shutdown(link, SHUT_RDWR);
        if (isSilent || !HasEnded(patience)) {
            Kill();
        }
        siginfo_t end{};
        const bool isKnown =
            waitid(P_PIDFD, static_cast<id_t>(process), &end, WEXITED) == 0;  // the host may wait itself
        reason = isSilent                                ? MakeMessage(ERR_WORKER_SILENT)
                 : !isKnown || end.si_code == CLD_EXITED ? MakeMessage(ERR_WORKER_ENDED)
                 : end.si_status == SIGKILL              ? MakeMessage(ERR_WORKER_KILLED)
                                            : MakeMessage(ERR_WORKER_CRASHED, VObj::UnicodeStr(end.si_status));
        close(std::exchange(process, -1));
    }
    if (link >= 0) {
        close(std::exchange(link, -1));
    }
    return reason;
}

}  // namespace Kavari
