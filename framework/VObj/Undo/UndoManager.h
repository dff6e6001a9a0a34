#pragma once

#include <VObj/Undo/Undo.h>

#include <vector>

namespace Undo {

/// The engine's undo manager. A step is what one `Undo` takes back: the events of an outermost group,
/// or a single event recorded outside any group. A manager belongs to one thread at a time.
class VOBJ_API CUndoManager final : public IUndoManager {
public:
    bool CanUndo() const noexcept { return !done.empty(); }
    bool CanRedo() const noexcept { return !undone.empty(); }
    // Both do nothing when there is no such step. When an event fails, those already applied are taken
    // back and the exception goes on to the caller. Within a group they are internal errors.
    void Undo() { Replay(EState::Undoing, done, undone); }
    void Redo() { Replay(EState::Redoing, undone, done); }
    /// Forgets all steps and releases the objects that they hold.
    void Clear() noexcept;

    void OnUndoableDetached() override { Clear(); }
    void AddEvent(VObj::CPtr<IUndoEvent> event) override;
    IUndoEvent* GetLastEventInGroup() const override { return open.empty() ? nullptr : open.back().Get(); }
    void BeginGroup() override { ++openGroups; }
    void EndGroup() override;
    bool IsUndoing() const override { return state == EState::Undoing; }
    bool IsRedoing() const override { return state == EState::Redoing; }

private:
    /// Events in the order recorded; never empty once it is in the history.
    using CStep = std::vector<VObj::CPtr<IUndoEvent>>;
    using CHistory = std::vector<CStep>;
    enum class EState { Recording, Undoing, Redoing };

    CHistory done;
    CHistory undone;
    CStep open;
    int openGroups = 0;
    EState state = EState::Recording;

    void CloseStep(CHistory& history);
    void CloseRecordedStep();
    void Replay(EState replaying, CHistory& from, CHistory& to);
};

}  // namespace Undo
