#pragma once

#include <Kavari/IGenericTask.h>

namespace Tests {

/// What a task does.
VOBJ_ENUM(ETrouble, 10,
          None,  // nothing
          Fill,  // brings so many bytes back
          Work,  // takes so many milliseconds, unless it is cancelled
          Crash, Exit, Hang, Stop, EatMemory,
          Raise,        // ERR_BAD_ARCHIVE
          Unreadable);  // its results cannot be read

/// A task of the module Workload.so, "Workload.Task". As the context of a session it lends its amount to tasks that
/// have none.
class ITroubledTask : public virtual Kavari::IGenericTask {
public:
    virtual void SetTrouble(ETrouble trouble, int32_t amount) = 0;
    virtual void SetNeededMemory(int64_t bytes) = 0;
    virtual int32_t GetAmount() const = 0;
    virtual std::size_t GetFilledSize() const = 0;
    /// The process that ran it.
    virtual int32_t GetProcess() const = 0;
};

}  // namespace Tests
