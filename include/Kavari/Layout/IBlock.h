#pragma once

#include <Image/IRegion.h>
#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/Layout/BlockTypes.h>
#include <Kavari/Layout/NotifySource.h>
#include <Kavari/Options.h>

#include <functional>

namespace Kavari {

class IAutoAnalysisBlock;
class IBarcodeBlock;
class IBlock;
class IBlockCollection;
class ICheckmarkBlock;
class ICheckmarkGroupBlock;
class IContainerBlock;
class IHandwrittenZoneBlock;
class ILayout;
class IRasterPictureBlock;
class ISeparatorBlock;
class ISeparatorGroupBlock;
class ITableBlock;
class ITextBlock;
class IVectorPictureBlock;

/// Hears of a block's changes. An operation that changes the same thing several times is heard of once, when it is
/// done.
///
/// Any notice may be answered by further changes, which are undone together with the first one. While the layout's undo
/// manager undoes or redoes, it brings them back by itself: a listener must not answer then.
class IBlockNotification {
public:
    virtual ~IBlockNotification() = default;

    virtual void OnRegionChanged(IBlock&, const Image::IRegion& /*previous*/) {}
    virtual void OnBeforeChange(IBlock&, CBlockChangeKinds) {}
    virtual void OnChanged(IBlock&, CBlockChangeKinds) {}
    virtual void OnBeforeStructureChange(IBlock&) {}
    virtual void OnStructureChanged(IBlock&) {}
};

using CBlockPredicate = std::function<bool(IBlock&)>;

/// A part of a page: some text, a picture, a table. Blocks are made by "Kavari.BlockFactory" and form a tree, the
/// layout. What kind a block is says `GetType`; the casts below give the interface of that kind, and are internal
/// errors for any other.
///
/// A block belongs to its layout, which may let go of it in any change: whoever keeps a block holds a `CPtr` or its
/// identifier. One thread at a time uses a layout and its blocks. Each operation is one step for the layout's undo
/// manager. What is set to its current value is not changed: nobody hears of it, and nothing is recorded.
class IBlock : public virtual INotifySource<IBlockNotification> {
public:
    virtual TBlockType GetType() const = 0;
    /// No two blocks of a layout have the same.
    virtual CGuidBasedIdentifier GetId() const = 0;
    /// Null for a block that is in no layout.
    virtual ILayout* GetLayout() const = 0;
    /// Null for the root of a layout and for a block that is in none. The block of a table's cell has the table.
    virtual IBlock* GetParentBlock() const = 0;

    /// The region never changes: the block gets another one.
    virtual const Image::IRegion& GetRegion() const = 0;
    /// The blocks above grow with the region, those below are cut to it, and deleted when nothing is left of them.
    virtual void SetRegionObject(const Image::IRegion& region) = 0;
    /// The same for an area made of rectangles, which may overlap.
    virtual void SetRegion(const VObj::CArray<VObj::CRect>& rects) = 0;
    /// Advice for whoever lets users draw regions; `SetRegionObject` accepts any.
    virtual bool IsRegionAcceptable(const Image::IRegion& region) const = 0;

    virtual bool IsRecognized() const = 0;
    virtual bool IsOutOfDate() const = 0;
    KAVARI_OPTION(TBlockLayer, Layer);
    KAVARI_OPTION(CBlockColor, Color);

    // What the flags, the attribute and the properties mean is their users' affair.

    KAVARI_OPTION(uint32_t, Flags);
    /// Leaves the other flags alone.
    virtual void SetFlag(uint32_t bits, bool isOn) = 0;
    /// Whether any of the bits is set.
    bool HasFlag(uint32_t bits) const { return (GetFlags() & bits) != 0; }
    KAVARI_OPTION(bool, BoolAttribute);
    virtual VObj::COptional<VObj::CUnicodeString> GetStringProperty(VObj::CUnicodeStringView name) const = 0;
    virtual void SetStringProperty(VObj::CUnicodeStringView name, VObj::CUnicodeStringView value) = 0;
    /// As one change. Each name has the value at the same place.
    virtual void SetStringProperties(const VObj::CArray<VObj::CUnicodeString>& names,
                                     const VObj::CArray<VObj::CUnicodeString>& values) = 0;
    virtual void RemoveStringProperty(VObj::CUnicodeStringView name) = 0;

    /// The blocks of the wanted kinds among this one and those below it, in the order of the layout. It looks only into
    /// blocks that the mask names: `GetBlockSearchFlags().Add(TBlockSearchFlags::Table)` finds all tables, and without
    /// the first part none.
    virtual VObj::CArray<IBlock*> FindBlocks(CBlockSearchMask wanted, const CBlockPredicate& isWanted = {}) = 0;

    virtual IAutoAnalysisBlock& AsAutoAnalysisBlock() = 0;
    virtual IBarcodeBlock& AsBarcodeBlock() = 0;
    virtual ICheckmarkBlock& AsCheckmarkBlock() = 0;
    virtual ICheckmarkGroupBlock& AsCheckmarkGroupBlock() = 0;
    virtual IContainerBlock& AsContainerBlock() = 0;
    virtual IRasterPictureBlock& AsRasterPictureBlock() = 0;
    virtual IVectorPictureBlock& AsVectorPictureBlock() = 0;
    virtual ISeparatorBlock& AsSeparatorBlock() = 0;
    virtual ISeparatorGroupBlock& AsSeparatorGroupBlock() = 0;
    virtual ITableBlock& AsTableBlock() = 0;
    virtual ITextBlock& AsTextBlock() = 0;
    virtual IHandwrittenZoneBlock& AsHandwrittenZoneBlock() = 0;
    virtual IBlock& AsCustomBlock() = 0;
    /// The children of a block of a group kind.
    virtual IBlockCollection& AsBlockCollection() = 0;
};

}  // namespace Kavari
