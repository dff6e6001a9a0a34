#pragma once

#include "Background/Frames.h"

#include <Kavari/IProcessingCallback.h>

#include <sys/types.h>

#include <chrono>

namespace Kavari {

/// A worker as its host sees it. The thread that makes it must live as long, since the system ends the worker with that
/// thread. It alone may use it, but for `Cancel` and `Kill`, which others may call until `End`.
class CWorkerProcess {
public:
    using CTime = std::chrono::milliseconds;

    /// The program beside this module. To be asked before there are threads for workers: whoever unloads the module
    /// waits for them, while the system keeps them from asking.
    static VObj::CString FindProgram();

    /// One that cannot be started is not alive.
    explicit CWorkerProcess(const VObj::CString& program);
    CWorkerProcess(const CWorkerProcess&) = delete;
    CWorkerProcess& operator=(const CWorkerProcess&) = delete;
    ~CWorkerProcess() { End(); }

    bool IsAlive() const;
    bool Send(EFrame kind, int32_t value, std::span<const uint8_t> bytes);
    /// False when the worker has ended, or says nothing for as long as the limit, unless somebody is debugging it.
    bool Receive(CTime silenceLimit, CFrame& frame);
    /// By how much more than the host it yields to others. False when it has yielded and may not take that back; a new
    /// worker can.
    bool SetNiceness(int32_t newNiceness);

    /// Only while nothing is being sent.
    void Cancel() { TrySendCancelFrame(link); }
    void Kill();

    /// Lets it end in order, or else kills it, and answers what it died of.
    CErrorText End();

private:
    pid_t id = 0;
    int process = -1;
    int link = -1;
    int32_t niceness = 0;
    bool isSilent = false;
    CErrorText reason;

    void Spawn(const VObj::CString& program, int workersEnd);
    bool HasEnded(CTime limit) const;
};

}  // namespace Kavari
