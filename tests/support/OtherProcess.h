#pragma once

#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include <exception>

namespace Tests {

/// A process forked from the test that runs a step and ends. It is killed when the test is done
/// with it first.
class COtherProcess {
public:
    template <class Step>
    explicit COtherProcess(Step&& step) : id(fork()) {
        if (id == 0) {
            try {
                _exit(step() ? EXIT_SUCCESS : EXIT_FAILURE);
            } catch (const std::exception& exception) {
                std::fprintf(stderr, "%s\n", exception.what());
                _exit(EXIT_FAILURE);
            }
        }
    }
    COtherProcess(const COtherProcess&) = delete;
    COtherProcess& operator=(const COtherProcess&) = delete;
    ~COtherProcess() {
        if (id > 0) {
            kill(id, SIGKILL);
            Wait();
        }
    }

    /// Waits for the end; answers whether the step answered true.
    bool Wait() {
        int status = 0;
        waitpid(id, &status, 0);
        id = -1;
        wasKilled = WIFSIGNALED(status);
        return WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS;
    }

    /// Doesn't wait.
    bool IsRunning() const {
        siginfo_t ended{};
        return waitid(P_PID, static_cast<id_t>(id), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid == 0;
    }
    /// After `Wait`.
    bool WasKilled() const noexcept { return wasKilled; }

private:
    pid_t id;
    bool wasKilled = false;
};

}  // namespace Tests
