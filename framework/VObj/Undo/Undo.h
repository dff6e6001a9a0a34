#pragma once

#include <VObj/Base/Object.h>

/// Undo: what editable objects and the manager of their history ask of each other.
///
/// An object records an event before each change, while a manager is attached to it. Applying the
/// event restores the old state through the object's public operations, which record the way back:
/// undo and redo are the same.
namespace Undo {

/// One recorded change.
class VOBJ_API IUndoEvent : public virtual VObj::IObject {
public:
    /// Restores the state before the change. The event stays as it is.
    virtual void Apply() = 0;
    /// Asked about the event recorded right after this one. Answers true, with the event that stands
    /// for both, when the two may be undone as one and merging is allowed: this one, since it holds
    /// the earlier state.
    virtual bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) = 0;
};

/// The history of the objects that it is attached to.
class VOBJ_API IUndoManager : public virtual VObj::IObject {
public:
    /// An object leaves, or has changed for good: what was recorded can no longer be undone.
    virtual void OnUndoableDetached() = 0;

    virtual void AddEvent(VObj::CPtr<IUndoEvent> event) = 0;
    /// The event recorded last in the open group; null when there is none. An object whose whole state
    /// it holds need not record that state again.
    virtual IUndoEvent* GetLastEventInGroup() const = 0;

    /// The events of a group are undone together. Groups nest; the outermost one counts.
    virtual void BeginGroup() = 0;
    virtual void EndGroup() = 0;

    /// Whether an event is being applied. Objects then leave alone what the events restore anyway.
    virtual bool IsUndoing() const = 0;
    virtual bool IsRedoing() const = 0;
};

/// An object whose changes can be undone. It is attached to one manager at most.
class VOBJ_API IUndoable : public virtual VObj::IObject {
public:
    /// Attaches to a manager, or detaches with null. Attaching twice is an internal error.
    virtual void SetUndoManager(IUndoManager* manager) = 0;
    void ResetUndoManager() { SetUndoManager(nullptr); }
    virtual IUndoManager* GetUndoManager() const = 0;
};

class VOBJ_API CUndoableImpl : public IUndoable {
public:
    void SetUndoManager(IUndoManager* manager) override;
    IUndoManager* GetUndoManager() const override { return attachedManager.Get(); }

private:
    VObj::CPtr<IUndoManager> attachedManager;
};

}  // namespace Undo
