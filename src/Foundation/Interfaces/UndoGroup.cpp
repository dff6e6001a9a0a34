#include "Foundation/Interfaces/UndoGroup.h"

#include <VObj/Errors/Exceptions.h>

namespace Kavari {

namespace {

Undo::IUndoManager* ManagerOf(const VObj::IObject& object) {
    const auto* const undoable = dynamic_cast<const Undo::IUndoable*>(&object);
    VObj::Verify(undoable != nullptr);
    return undoable->GetUndoManager();
}

}  // namespace

CUndoStackGroup::CUndoStackGroup(Undo::IUndoManager* undoManager) : manager(undoManager) {
    if (manager) {
        manager->BeginGroup();
    }
}

CUndoStackGroup::CUndoStackGroup(const VObj::IObject& undoable) : CUndoStackGroup(ManagerOf(undoable)) {}

CUndoStackGroup::~CUndoStackGroup() {
    VObj::WarnAndContinue([this] { Close(); });
}

void CUndoStackGroup::Close() {
    if (const auto opened = std::exchange(manager, nullptr)) {
        opened->EndGroup();
    }
}

CMultiUndoStackGroup::~CMultiUndoStackGroup() {
    while (!groups.empty()) {
        groups.pop_back();
    }
}

void CMultiUndoStackGroup::Add(Undo::IUndoManager* manager) {
    if (manager != nullptr) {
        groups.emplace_back(manager);
    }
}

void CMultiUndoStackGroup::Close() {
    while (!groups.empty()) {
        CUndoStackGroup last = std::move(groups.back());
        groups.pop_back();
        last.Close();
    }
}

}  // namespace Kavari
