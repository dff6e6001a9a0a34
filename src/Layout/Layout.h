#pragma once

#include "Foundation/Serialization/LazyPropertySet.h"
#include "Layout/BlockIndex.h"
#include "Layout/Blocks/PlainBlocks.h"
#include "Options/Nullable/NullableBlockOptions.h"

#include <Kavari/Layout/ILayout.h>
#include <Kavari/Layout/ILayoutDataSetter.h>

namespace Kavari {

class CLayout final : public ILayout,
                      public CNotifySourceImpl<ILayoutNotification>,
                      public COptionsOwner,
                      public IOptionsOwnerLayout,
                      public ZAZariruz::ILayoutDataSetter {
public:
    CLayout();
    ~CLayout() override;

    CContainerBlock& GetRootContainer() const override { return *root; }
    IBlock* GetBlockById(const CGuidBasedIdentifier& id) const override { return index.Find(id); }
    bool HasNoTopLevelContainers() const override;
    void FlattenContainers() override;
    INullableLayoutOptions& GetLayoutOptions() override { return *options; }
    uint32_t GetFlags() const override { return record.flags; }
    void SetFlags(uint32_t flags) override;
    void SerializeForUndo(VObj::CArchive& archive) override;
    void Serialize(VObj::CArchive& archive) override;

    void SetColors(CBlockColor one, CBlockColor other) override;
    void SetRootContainerId(VObj::CUnicodeStringView guid) override;
    void SetTextBlockRecognizerText(IBlock& textBlock, const Ocr::IRecognizerText* text) override;
    void SetBlockRecognized(IBlock& block, bool isRecognized) override;

    std::pair<CBlockColor, CBlockColor> GetColors() const { return {record.firstColor, record.secondColor}; }
    const IPropertySet& GetProperties() const { return *record.properties; }
    /// Means something to the component that analyses pages. Nobody hears of changes, and none is recorded.
    bool GetStoredBoolean() const { return record.storedBoolean; }
    void SetStoredBoolean(bool value) { record.storedBoolean = value; }
    /// Takes a copy.
    void SetProperties(const IPropertySet& properties);

    /// Replaces the root by a new container with copies of its children. An identifier that another block has is an
    /// internal error.
    void ReplaceRootContainer(const CGuidBasedIdentifier& id);

    /// Every block of the layout.
    CBlockIndex& GetIndex() noexcept { return index; }
    /// Takes the identifier from whatever block has it, for one that is being loaded in or below the given block. A
    /// block among others is deleted, the contents of a table's cell get another identifier.
    void MakeRoom(const CGuidBasedIdentifier& id, const CBlockImpl& loading, const VObj::CArchive& archive);

    void ChangeOptions(const std::function<void()>& change) override;
    Undo::IUndoManager* GetUndoStack() const override { return GetUndoManager(); }
    COptionsOwnerPlace GetOptionsOwnerPlace() const override;
    COptionsOwner& FindOptionsOwner(const CGuidBasedIdentifier& blockId) override;

    /// What belongs to the layout itself, besides its options.
    struct CRecord {
        uint32_t flags = 0;
        CBlockColor firstColor = WhiteColor;
        CBlockColor secondColor = BlackColor;
        /// Never changed, only replaced.
        VObj::CPtr<const IPropertySet> properties = VObj::Make<CLazyPropertySet>();
        bool storedBoolean = false;
    };
    const CRecord& GetRecord() const noexcept { return record; }

private:
    CBlockIndex index;
    CRecord record;
    VObj::CPtr<CLayoutOptionsCombination> options = VObj::Make<CLayoutOptionsCombination>(this);
    VObj::CPtr<CContainerBlock> root;

    template <class Action>
    void Change(Action&& action);
    void FlattenContainer(IBlock& container);
    void CompleteBlockOptions();
};

}  // namespace Kavari
