#pragma once

#include "Layout/BlockFields.h"

namespace Kavari {

class CLayout;

/// What goes into the stored form of blocks: all, or all but the recognised texts.
enum class EStoredTexts { Included, LeftOut };

/// The fields that blocks of all kinds have.
struct CCommonBlockFields {
    TBlockLayer layer = TBlockLayer::Foreground;
    CBlockColor color = NoColor;
    uint32_t flags = 0;
    VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString> properties;
    bool isRecognized = false;
    bool isOutOfDate = true;
    CBlockSignature signature;
    CBlockSignature secondarySignature;
    bool boolAttribute = false;

    static constexpr auto GetTable() {
        using F = CCommonBlockFields;
        using enum TBlockChangeKind;
        return std::tuple(TBlockField{&F::layer}, TBlockField{&F::color}, TBlockField{&F::flags, FlagsOrProperties},
                          TBlockField{&F::properties, FlagsOrProperties}, TBlockField{&F::isRecognized},
                          TBlockField{&F::isOutOfDate}, TBlockField{&F::signature}, TBlockField{&F::secondarySignature},
                          TBlockField{&F::boolAttribute, Data, 1});
    }
    static constexpr bool IsToldAsOneWhenUndone = true;
};

/// The base of all blocks: what they have in common, their place in the tree, and the frame of their stored form.
///
/// A kind of block is a class derived from this one, or from `CBlockCollectionImpl` if it has children, and from its
/// interface. It answers its cast, and has a `TBlockFields` of its own fields and a `SerializeKind`.
///
/// Blocks that are nested in a block are its children, or the contents of a table's cells. They are in the same layout,
/// and are reached through `GetNested`.
class CBlockImpl : public virtual IBlock, public COptionsOwner {
public:
    CBlockImpl(TBlockType blockType, const CGuidBasedIdentifier& blockId);
    ~CBlockImpl() override;

    void AddListener(IBlockNotification& sink, int32_t priority) final { sender.AddListener(sink, priority); }
    void RemoveListener(IBlockNotification& sink) final { sender.RemoveListener(sink); }

    TBlockType GetType() const final { return ownType; }
    CGuidBasedIdentifier GetId() const final { return ownId; }
    ILayout* GetLayout() const final;
    IBlock* GetParentBlock() const final { return parentBlock; }
    const Image::IRegion& GetRegion() const final { return *ownRegion; }
    void SetRegionObject(const Image::IRegion& newRegion) final { ChangeRegion(newRegion.Copy()); }
    void SetRegion(const VObj::CArray<VObj::CRect>& rects) final;
    bool IsRegionAcceptable(const Image::IRegion& newRegion) const final;

    bool IsRecognized() const final { return common->isRecognized; }
    bool IsOutOfDate() const final { return common->isOutOfDate; }
    TBlockLayer GetLayer() const final { return common->layer; }
    void SetLayer(TBlockLayer layer) final { common.Set(&CCommonBlockFields::layer, layer); }
    CBlockColor GetColor() const final { return common->color; }
    void SetColor(CBlockColor color) final { common.Set(&CCommonBlockFields::color, color); }
    uint32_t GetFlags() const final { return common->flags; }
    void SetFlags(uint32_t flags) final { common.Set(&CCommonBlockFields::flags, flags); }
    void SetFlag(uint32_t bits, bool isOn) final {
        common.Edit(&CCommonBlockFields::flags, [=](uint32_t& flags) { flags = isOn ? flags | bits : flags & ~bits; });
    }
    bool GetBoolAttribute() const final { return common->boolAttribute; }
    void SetBoolAttribute(bool value) final { common.Set(&CCommonBlockFields::boolAttribute, value); }
    VObj::COptional<VObj::CUnicodeString> GetStringProperty(VObj::CUnicodeStringView name) const final;
    void SetStringProperty(VObj::CUnicodeStringView name, VObj::CUnicodeStringView value) final;
    void SetStringProperties(const VObj::CArray<VObj::CUnicodeString>& names,
                             const VObj::CArray<VObj::CUnicodeString>& values) final;
    void RemoveStringProperty(VObj::CUnicodeStringView name) final;

    VObj::CArray<IBlock*> FindBlocks(CBlockSearchMask wanted, const CBlockPredicate& isWanted = {}) final;

    // A kind overrides its own cast
    IAutoAnalysisBlock& AsAutoAnalysisBlock() override { RaiseOtherKind(); }
    IBarcodeBlock& AsBarcodeBlock() override { RaiseOtherKind(); }
    ICheckmarkBlock& AsCheckmarkBlock() override { RaiseOtherKind(); }
    ICheckmarkGroupBlock& AsCheckmarkGroupBlock() override { RaiseOtherKind(); }
    IContainerBlock& AsContainerBlock() override { RaiseOtherKind(); }
    IRasterPictureBlock& AsRasterPictureBlock() override { RaiseOtherKind(); }
    IVectorPictureBlock& AsVectorPictureBlock() override { RaiseOtherKind(); }
    ISeparatorBlock& AsSeparatorBlock() override { RaiseOtherKind(); }
    ISeparatorGroupBlock& AsSeparatorGroupBlock() override { RaiseOtherKind(); }
    ITableBlock& AsTableBlock() override { RaiseOtherKind(); }
    ITextBlock& AsTextBlock() override { RaiseOtherKind(); }
    IHandwrittenZoneBlock& AsHandwrittenZoneBlock() override { RaiseOtherKind(); }
    IBlock& AsCustomBlock() override { RaiseOtherKind(); }
    IBlockCollection& AsBlockCollection() override { RaiseOtherKind(); }

    // What only the library may change. Blocks without anything to recognise are recognised and up to date for good.
    void SetId(const CGuidBasedIdentifier& newId);
    void SetRecognized(bool isRecognized);
    void SetOutOfDate(bool isOutOfDate);
    const CBlockSignature& GetSignature() const { return common->signature; }
    void SetSignature(const CBlockSignature& value) { common.Set(&CCommonBlockFields::signature, value); }
    const CBlockSignature& GetSecondarySignature() const { return common->secondarySignature; }
    void SetSecondarySignature(const CBlockSignature& value) {
        common.Set(&CCommonBlockFields::secondarySignature, value);
    }
    void ResetSignatures();

    // The tree
    CLayout* GetOwnLayout() const noexcept { return ownLayout; }
    CBlockImpl* GetParent() const noexcept { return parentBlock; }
    /// Whether the block is the contents of a table's cell.
    bool IsInCell() const noexcept { return parentBlock != nullptr && parentBlock->ownType == TBlockType::Table; }
    /// Whether the other block is this one or nested in it, at whatever depth.
    bool Contains(const CBlockImpl& other) const noexcept;
    /// Puts the block and all that is nested in it into the parent's layout, or takes it out of its layout. An
    /// identifier that the layout has already is an internal error, and leaves the block in no layout. Whoever owns the
    /// block calls this; neither listeners nor the undo manager hear of it.
    void SetParent(CLayout* newLayout, CBlockImpl* newParent);
    virtual std::size_t GetNestedCount() const noexcept { return 0; }
    virtual CBlockImpl& GetNested(std::size_t) const { VObj::GenerateInternalError(); }

    // The region

    /// What setting a region does. Takes a region that nobody changes any more.
    virtual void ChangeRegion(VObj::CPtr<const Image::IRegion> newRegion);
    /// Has the blocks above grow with the region and takes it, but tells no listener of this block. Gives the previous
    /// region, or null when it is equal.
    VObj::CPtr<const Image::IRegion> ReplaceRegion(VObj::CPtr<const Image::IRegion> newRegion, bool isRecorded);
    /// What comes after `ReplaceRegion`. Those who heard of the blocks above growing may have taken that back, when
    /// this block had its previous region: then they hear of it again, and can have this one cut.
    void TellOfRegion(const Image::IRegion& previous);
    /// Grows, if necessary, to have the region inside; the blocks above do so too. Undo brings back regions by
    /// themselves: then nothing grows.
    void ExtendRegion(const Image::IRegion& included);

    // The stored form

    /// The record of a block on its own: version 0, the header, the kind's part.
    void SerializeAll(VObj::CArchive& archive, EStoredTexts texts);
    void Serialize(VObj::CArchive& archive) final { SerializeAll(archive, EStoredTexts::Included); }
    /// The part that each kind has for itself. It begins with its version and `SerializeCommon`.
    virtual void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) = 0;

    // What scopes, and objects that belong to the block, need
    CBlockNotificationSender& GetNotificationSender() noexcept { return sender; }
    void ChangeOptions(const std::function<void()>& change) final;
    Undo::IUndoManager* GetUndoStack() const final;
    /// Whether the undo manager is at work on the layout.
    bool IsReplaying() const;
    COptionsOwnerPlace GetOptionsOwnerPlace() const final;

protected:
    void SerializeCommon(VObj::CArchive& archive);
    /// The block while it is loaded, for a scope; null while it is stored, which is no change.
    CBlockImpl* GetIfLoading(const VObj::CArchive& archive) { return archive.IsLoading() ? this : nullptr; }

private:
    const TBlockType ownType;
    CGuidBasedIdentifier ownId;
    CLayout* ownLayout = nullptr;
    CBlockImpl* parentBlock = nullptr;
    VObj::CPtr<const Image::IRegion> ownRegion;
    CBlockNotificationSender sender{*this};
    TBlockFields<CCommonBlockFields> common;

    [[noreturn]] static void RaiseOtherKind();
    void VerifyIsFree(const CGuidBasedIdentifier& newId) const;
    void EnterLayout(CLayout& entered);
    void LeaveLayout() noexcept;
    void Collect(CBlockSearchMask wanted, const CBlockPredicate& isWanted, VObj::CArray<IBlock*>& found);
};

/// A block as the library sees it.
CBlockImpl& GetImpl(IBlock& block);

/// What a search has found, for whoever edits it: a listener may delete some of the blocks meanwhile.
inline VObj::CArray<VObj::CPtr<IBlock>> HoldBlocks(const VObj::CArray<IBlock*>& blocks) {
    return VObj::CArray<VObj::CPtr<IBlock>>(blocks.begin(), blocks.end());
}

/// Keeps a block alive while it is edited, and makes the edit one step of undo.
class CBlockEdit {
public:
    explicit CBlockEdit(CBlockImpl& edited) : block(&edited), undoGroup(edited.GetUndoStack()) {}

    void Close() { undoGroup.Close(); }

private:
    const VObj::CPtr<CBlockImpl> block;
    CUndoStackGroup undoGroup;
};

/// What stands before a nested block's own part: version 0, the kind as int32, the identifier.
struct CBlockHeader {
    TBlockType type = TBlockType::Custom;
    CGuidBasedIdentifier id;

    static constexpr std::size_t Size = 22;
    static CBlockHeader Of(const CBlockImpl& block) { return {block.GetType(), block.GetId()}; }
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(type, id);
    }
};

}  // namespace Kavari
