#pragma once

#include <Kavari/IBackgroundExecutor.h>

namespace Kavari {

class IDocumentDebugOptions;
class IDocumentOptions;

/// "Kavari.BackgroundProcessesManager": the worker processes of this process, for all documents. They start with the
/// first operation that uses them. What says so must be called before.
class IBackgroundProcessesManager : public virtual VObj::IObject {
public:
    // Before the workers are started

    /// At least 1. The debug options may say otherwise.
    virtual void SetProcessCount(int32_t count) = 0;
    virtual void SetWorkerStartInfo(const CWorkerStartInfo& info) = 0;
    virtual const CWorkerStartInfo& GetWorkerStartInfo() const = 0;
    /// Starts the first one. With options, which may be null, each worker reads a small page before anything else, so
    /// that it is ready for the languages of these options.
    virtual void StartExecutor(IDocumentOptions* options, const IDocumentDebugOptions* debugOptions) = 0;

    /// Starts the first worker if need be.
    virtual VObj::CPtr<IBackgroundExecutor> GetExecutor() = 0;
    /// One for each processor, at least 2.
    virtual int32_t GetDefaultProcessCount() const = 0;
    /// How many documents bring the workers up to.
    virtual int32_t GetRequestedProcessCount() const = 0;
    virtual void SetRequestedProcessCount(int32_t count) = 0;

    // While there are workers

    /// 1 when they have nothing to do, else 0.
    virtual int32_t QueryExecutorState() const = 0;
    virtual int32_t GetLiveProcessCount() const = 0;
    /// Starts so many more, or stops some.
    virtual void ChangeProcessCount(int32_t difference) = 0;

    /// Ends them all, whatever they do. The next user starts others.
    virtual void StopAll() = 0;
};

/// A document's share of the workers.
class IDocumentProcessesAdjuster : public virtual VObj::IObject {
public:
    // As in `IProcessController`

    virtual void SetProcessCount(int32_t count) = 0;
    virtual int32_t GetProcessCount() const = 0;
    virtual bool ReleaseProcesses(int32_t count, bool wait) = 0;
    virtual int32_t GetRunningTaskCount() const = 0;
    /// Operations that are at work in workers stop with their next step.
    virtual void LetGo() = 0;
    virtual void SetNiceness(int32_t niceness) = 0;
};

}  // namespace Kavari
