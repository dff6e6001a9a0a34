#pragma once

#include <VObj/Undo/Undo.h>

#include <vector>

namespace Kavari {

/// Makes the changes of a scope one undo step. Does nothing where there is no undo manager.
class CUndoStackGroup {
public:
    explicit CUndoStackGroup(Undo::IUndoManager* undoManager);
    /// A group on the object's manager; the object must be an `Undo::IUndoable`.
    explicit CUndoStackGroup(const VObj::IObject& undoable);
    CUndoStackGroup(CUndoStackGroup&&) noexcept = default;
    CUndoStackGroup& operator=(CUndoStackGroup&&) = delete;
    ~CUndoStackGroup();

    /// Ends the group now.
    void Close();

private:
    VObj::CPtr<Undo::IUndoManager> manager;
};

/// Makes the changes of a scope one undo step on each of several managers. The groups end in the
/// reverse order.
class CMultiUndoStackGroup {
public:
    CMultiUndoStackGroup() = default;
    CMultiUndoStackGroup(const CMultiUndoStackGroup&) = delete;
    CMultiUndoStackGroup& operator=(const CMultiUndoStackGroup&) = delete;
    ~CMultiUndoStackGroup();

    /// Opens a group on one more manager; null is passed over.
    void Add(Undo::IUndoManager* manager);
    /// Ends the groups now.
    void Close();

private:
    std::vector<CUndoStackGroup> groups;
};

}  // namespace Kavari
