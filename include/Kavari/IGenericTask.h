#pragma once

#include <VObj/Base/Enum.h>
#include <VObj/Base/Object.h>

namespace Kavari {

/// Stored with tasks. `Prepared` and `Processing` are one step with the two values of `OnTaskPhase`.
VOBJ_ENUM(TGenericTaskState, 6, Created, Started, Prepared, Processing, Done, Cancelled);

/// What a running task asks and tells whoever runs it, on the thread that runs it. Each call is also a sign of life: a
/// worker process without any for ten minutes is taken for hung.
class IGenericTaskCallback {
public:
    /// A chance for the host to handle the events of a user interface.
    virtual void ProcessMessages() = 0;
    /// Cheap enough to be asked at every step.
    virtual bool IsCancelled() = 0;
    /// From 0 to 100.
    virtual void SetProgress(int32_t percent) = 0;
    /// Describes what the task is at. From a worker process the host gets a copy.
    virtual void SetExtraData(VObj::CPtr<VObj::IObject> data) = 0;
    virtual void OnTaskStarted() = 0;
    virtual void OnTaskPhase(bool phase) = 0;
    virtual void OnTaskFinished() = 0;

protected:
    ~IGenericTaskCallback() = default;
};

/// A piece of work that can travel: a host fills it, stores it, a worker process loads and runs it, and its stored form
/// brings the results back. Its class must be one that stored data may name. `CGenericTask` is the frame to write one.
class IGenericTask : public virtual VObj::IObject {
public:
    virtual TGenericTaskState GetState() const = 0;
    /// Does the whole work; only for a task that was just created. The task ends as `Done` or `Cancelled`, also when
    /// this throws. The context is the one that its session was opened with, or null.
    virtual void Run(VObj::CPtr<VObj::IObject> context, IGenericTaskCallback& callback) = 0;
    /// About how many bytes the work takes, if that is so much that few such tasks fit into memory; 0 otherwise.
    virtual int64_t GetNeededMemory() const { return 0; }
};

}  // namespace Kavari
