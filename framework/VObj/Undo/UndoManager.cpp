#include <VObj/Undo/UndoManager.h>

#include <VObj/Errors/Exceptions.h>

namespace Undo {

namespace {

/// Applies the events from the last to the first. Those that remain after a failure were not applied.
void ApplyBackwards(std::vector<VObj::CPtr<IUndoEvent>>& events) {
    while (!events.empty()) {
        events.back()->Apply();
        events.pop_back();
    }
}

}  // namespace

void CUndoManager::Clear() noexcept {
    // Events may hold the last references to objects, which may come back here while they go.
    const CHistory oldDone = std::exchange(done, {});
    const CHistory oldUndone = std::exchange(undone, {});
    const CStep oldOpen = std::exchange(open, {});
}

void CUndoManager::AddEvent(VObj::CPtr<IUndoEvent> event) {
    VObj::Verify(static_cast<bool>(event));
    VObj::CPtr<IUndoEvent> merged;
    if (!open.empty() && open.back()->TryMerge(*event, true, merged)) {
        open.back() = std::move(merged);
    } else {
        open.push_back(std::move(event));
    }
    CloseRecordedStep();
}

void CUndoManager::EndGroup() {
    VObj::Verify(openGroups > 0);
    --openGroups;
    CloseRecordedStep();
}

void CUndoManager::CloseStep(CHistory& history) {
    if (!open.empty()) {
        history.push_back(std::exchange(open, {}));
    }
}

void CUndoManager::CloseRecordedStep() {
    if (state == EState::Recording && openGroups == 0 && !open.empty()) {
        CloseStep(done);
        const CHistory outdated = std::exchange(undone, {});
    }
}

void CUndoManager::Replay(EState replaying, CHistory& from, CHistory& to) {
    VObj::Verify(state == EState::Recording && openGroups == 0);
    if (from.empty()) {
        return;
    }
    CStep step = std::move(from.back());
    from.pop_back();
    state = replaying;
    try {
        ApplyBackwards(step);
        CloseStep(to);
    } catch (...) {
        // The open step holds the way back from what was applied. Taking it records the applied events
        // anew, behind those that remain.
        CStep wayBack = std::exchange(open, std::move(step));
        if (!VObj::WarnAndContinue([&] { ApplyBackwards(wayBack); })) {
            Clear();
        }
        CloseStep(from);
        state = EState::Recording;
        throw;
    }
    state = EState::Recording;
}

}  // namespace Undo
