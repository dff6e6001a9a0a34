#pragma once

#include <Kavari/INullableBlockOptions.h>
#include <Kavari/Layout/IPlainBlocks.h>

#include <VObj/Undo/Undo.h>

namespace Kavari {

/// Hears of what happens to a layout as a whole.
class ILayoutNotification {
public:
    virtual ~ILayoutNotification() = default;

    /// Its flags, colours, properties or options are other ones.
    virtual void OnLayoutChanged(ILayout&) {}
    virtual void OnBeforeFlatten(ILayout&) {}
    virtual void OnFlattened(ILayout&) {}
    virtual void OnBeforeRootReplace(ILayout&) {}
    /// All blocks are other objects now.
    virtual void OnRootReplaced(ILayout&) {}
};

/// "Kavari.Layout": the blocks of a page, as a tree with a container at its root. Changes of the layout and of all its
/// blocks are recorded by the undo manager that it is attached to.
class ILayout : public Undo::CUndoableImpl, public virtual INotifySource<ILayoutNotification> {
public:
    virtual IContainerBlock& GetRootContainer() const = 0;
    /// Null when no block of the layout has the identifier.
    virtual IBlock* GetBlockById(const CGuidBasedIdentifier& id) const = 0;
    const Image::IRegion& GetRegion() const { return GetRootContainer().GetRegion(); }

    /// Whether no child of the root is a container.
    virtual bool HasNoTopLevelContainers() const = 0;
    /// Replaces each container below the root by copies of the blocks in it.
    virtual void FlattenContainers() = 0;

    /// How the blocks are kept in order, over the options of the document.
    virtual INullableLayoutOptions& GetLayoutOptions() = 0;

    /// Their meaning is their users' affair.
    KAVARI_OPTION(uint32_t, Flags);
    void SetFlag(uint32_t bits, bool isOn) { SetFlags(isOn ? GetFlags() | bits : GetFlags() & ~bits); }
    /// Whether any of the bits is set.
    bool HasFlag(uint32_t bits) const { return (GetFlags() & bits) != 0; }

    /// The stored form, taken as it is: loading it otherwise may complete the options of blocks.
    virtual void SerializeForUndo(VObj::CArchive& archive) = 0;
};

}  // namespace Kavari
