#pragma once

#include <Kavari/IGenericTask.h>

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

/// The frame that every task runs in. A task says how it prepares and what it does, and stores `state` with its fields.
class CGenericTask : public virtual IGenericTask {
public:
    TGenericTaskState GetState() const final { return state; }
    void Run(VObj::CPtr<VObj::IObject> context, IGenericTaskCallback& callback) final {
        VObj::Verify(state == TGenericTaskState::Created);
        state = TGenericTaskState::Started;
        callback.OnTaskStarted();
        try {
            const bool phase = Prepare(std::move(context));
            state = phase ? TGenericTaskState::Processing : TGenericTaskState::Prepared;
            callback.OnTaskPhase(phase);
            Work(callback);
        } catch (...) {
            Finish(callback);
            throw;
        }
        Finish(callback);
    }

protected:
    TGenericTaskState state = TGenericTaskState::Created;

    /// Answers the value for `OnTaskPhase`.
    virtual bool Prepare(VObj::CPtr<VObj::IObject> context) = 0;
    virtual void Work(IGenericTaskCallback& callback) = 0;

private:
    void Finish(IGenericTaskCallback& callback) {
        state = callback.IsCancelled() ? TGenericTaskState::Cancelled : TGenericTaskState::Done;
        callback.OnTaskFinished();
    }
};

}  // namespace Kavari
