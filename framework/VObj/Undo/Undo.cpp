#include <VObj/Undo/Undo.h>

#include <VObj/Errors/Exceptions.h>

namespace Undo {

void CUndoableImpl::SetUndoManager(IUndoManager* manager) {
    VObj::Verify(manager == nullptr || !attachedManager);
    // The manager's events may hold the last references to this object.
    const VObj::CPtr<VObj::IObject> self(this);
    if (attachedManager) {
        attachedManager->OnUndoableDetached();
    }
    attachedManager = VObj::CPtr<IUndoManager>(manager);
}

}  // namespace Undo
