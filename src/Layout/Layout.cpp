/// The stored form of a layout:
///
///     version 20, from 3 on
///     part versions    since 19: their count as a small value, and a version each, see `PartVersions`
///     root             a whole block, see BlockImpl.cpp
///     layout options   see `CLayoutOverride`
///     flags            32 bits
///     colours          32 bits each
///     properties       since 20, as `CLazyPropertySet` stores them
///     a boolean        since 20

#include "Layout/Layout.h"

#include "Layout/BlockFactory.h"
#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/CheckmarkBlocks.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Tables/TableBlock.h"
#include "Layout/Undo/LayoutUndoEvents.h"

#include <Kavari/IDocumentOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

namespace {

constexpr int32_t LayoutVersion = 20;
constexpr int32_t OldestLayoutVersion = 3;

/// Tell a reader at once that a newer program has stored something here. The last three belong to parts that blocks
/// hold in a form of their own.
constexpr int32_t PartVersions[] = {
    CAutoAnalysisBlock::Version,
    CBarcodeBlock::Version,
    CCheckmarkBlock::Version,
    CCheckmarkGroupBlock::Version,
    CContainerBlock::Version,
    CCustomBlock::Version,
    CHandwrittenZoneBlock::Version,
    CRasterPictureBlock::Version,
    CSeparatorBlock::Version,
    CSeparatorGroupBlock::Version,
    CTableBlock::Version,
    CTextBlock::Version,
    CVectorPictureBlock::Version,
    0,
    12,
    9,
};

// Position alone tells the parts apart, so entries must keep their order and new ones go at the
// end. With the 16 entries above, a record with 15 versions is checked against the first 15, while
// one with 17 is refused as too new. The versions read are not used further; only the check in
// SerializeVersion matters.
void SerializePartVersions(VObj::CArchive& archive) {
    int32_t count = std::size(PartVersions);
    archive.SerializeSmallValue(count);
    if (count > static_cast<int32_t>(std::size(PartVersions))) {
        GenerateCheck(VObj::ERR_BAD_ARCHIVE_VERSION, archive.Name());
    }
    for (int32_t i = 0; i < count; ++i) {
        archive.SerializeVersion(PartVersions[i]);
    }
}

}  // namespace

// The root has the layout as its owner but no block above it, hence the null.
CLayout::CLayout() : root(VObj::Make<CContainerBlock>(CGuidBasedIdentifier::Create())) {
    root->SetParent(this, nullptr);
}

CLayout::~CLayout() {
    // Someone may still hold the root, which would otherwise keep pointing to a layout that is
    // gone.
    root->SetParent(nullptr, nullptr);
}

// The layout's own state

template <class Action>
void CLayout::Change(Action&& action) {
    // A listener may drop the last outside reference to the layout, which must live until the
    // group is closed.
    const VObj::CPtr<CLayout> self(this);
    CUndoStackGroup group(GetUndoManager());
    if (Undo::IUndoManager* const history = GetUndoManager()) {
        // Made before the action runs, while the layout still has its old state.
        history->AddEvent(VObj::Make<CLayoutUndoEvent>(*this));
    }
    action();
    Notify(&ILayoutNotification::OnLayoutChanged, *this);
    group.Close();
}

void CLayout::SetFlags(uint32_t flags) {
    if (flags != record.flags) {
        Change([&] { record.flags = flags; });
    }
}

void CLayout::SetColors(CBlockColor one, CBlockColor other) {
    if (!(one == record.firstColor && other == record.secondColor)) {
        Change([&] {
            record.firstColor = one;
            record.secondColor = other;
        });
    }
}

void CLayout::SetProperties(const IPropertySet& properties) {
    // Two empty sets are the only case that counts as no change. Contents are not compared, so
    // setting equal properties again leaves an undo event and a notification.
    if (properties.HasProperties() || record.properties->HasProperties()) {
        // The copy is complete before Change begins. If copying fails, neither the record nor the
        // undo history has been touched.
        const auto copy = VObj::Make<CLazyPropertySet>();
        copy->CopyFrom(properties);
        Change([&] { record.properties = copy; });
    }
}

// Adds no undo event of its own, unlike Change; it groups whatever `change` records and notifies
// once at the end.
void CLayout::ChangeOptions(const std::function<void()>& change) {
    const VObj::CPtr<CLayout> self(this);
    CUndoStackGroup group(GetUndoManager());
    change();
    Notify(&ILayoutNotification::OnLayoutChanged, *this);
    group.Close();
}

COptionsOwnerPlace CLayout::GetOptionsOwnerPlace() const {
    return {VObj::CPtr<IOptionsOwnerLayout>(const_cast<CLayout*>(this)), {}};
}

// A null id stands for the layout itself. Any other id must belong to a block in the index.
COptionsOwner& CLayout::FindOptionsOwner(const CGuidBasedIdentifier& blockId) {
    if (blockId.IsNull()) {
        return *this;
    }
    CBlockImpl* const block = index.Find(blockId);
    Verify(block != nullptr);
    return *block;
}

// Blocks

void CLayout::SetBlockRecognized(IBlock& block, bool isRecognized) {
    GetImpl(block).SetRecognized(isRecognized);
}

void CLayout::SetTextBlockRecognizerText(IBlock& textBlock, const Ocr::IRecognizerText* text) {
    dynamic_cast<CTextBlock&>(textBlock.AsTextBlock()).SetRecognizerText(text);
}

// Frees an id that a block being loaded is about to take. A holder inside a group block is deleted
// from it; elsewhere the holder stays and gets a new id. Nothing is done if the id is free or
// already belongs to the loading block.
void CLayout::MakeRoom(const CGuidBasedIdentifier& id, const CBlockImpl& loading, const VObj::CArchive& archive) {
    CBlockImpl* const holder = index.Find(id);
    if (holder == nullptr || holder == &loading) {
        return;
    }
    // A block around the loading one can neither be deleted nor renamed in the middle of the load,
    // so such a record is refused.
    archive.Check(!holder->Contains(loading));
    if (CBlockImpl& parent = *holder->GetParent(); IsGroupBlockType(parent.GetType())) {
        IBlockCollection& siblings = parent.AsBlockCollection();
        siblings.DeleteAt(siblings.IndexOf(id));
    } else {
        holder->SetId(CGuidBasedIdentifier::Create());
    }
}

void CLayout::SetRootContainerId(VObj::CUnicodeStringView guid) {
    // Text that is no GUID becomes the null GUID instead of an error at this point.
    ReplaceRootContainer(CGuidBasedIdentifier(VObj::CGuid::Parse(guid).value_or(VObj::CGuid())));
}

void CLayout::ReplaceRootContainer(const CGuidBasedIdentifier& id) {
    // The root may keep its own id; otherwise the id must not be in use by any block of the
    // layout.
    Verify(id == root->GetId() || index.Find(id) == nullptr);
    const VObj::CPtr<CLayout> self(this);
    CUndoStackGroup group(GetUndoManager());
    Notify(&ILayoutNotification::OnBeforeRootReplace, *this);
    const auto newRoot = VObj::Make<CContainerBlock>(id);
    newRoot->CopyChildrenOf(*root);
    if (Undo::IUndoManager* const history = GetUndoManager()) {
        history->AddEvent(VObj::Make<CLayoutReplaceBlockUndoEvent>(*this));
    }
    // The old tree leaves before the new one enters, so that ids found in both do not meet. `root`
    // itself still points to the old container, which lets the rollback below put it back if
    // attaching fails.
    root->SetParent(nullptr, nullptr);
    // Those who heard of the copies may have moved a block that was copied already.
    VObj::CRollback restore([&] { root->SetParent(this, nullptr); });
    newRoot->SetParent(this, nullptr);
    restore.Commit();
    root = newRoot;
    Notify(&ILayoutNotification::OnRootReplaced, *this);
    group.Close();
}

bool CLayout::HasNoTopLevelContainers() const {
    for (int32_t i = 0; i < root->GetCount(); ++i) {
        if (root->GetAt(i)->GetType() == TBlockType::Container) {
            return false;
        }
    }
    return true;
}

// Replaces each container directly under the root by the blocks in it, at the same place. Without
// such a container it returns before any group or notification.
void CLayout::FlattenContainers() {
    if (HasNoTopLevelContainers()) {
        return;
    }
    const VObj::CPtr<CLayout> self(this);
    CUndoStackGroup group(GetUndoManager());
    Notify(&ILayoutNotification::OnBeforeFlatten, *this);
    // The index moves on only past other blocks. For A, C(B, D), E it stops at 1, where C gives
    // way to B and D; it then looks at 1 again and passes B, D and E.
    for (int32_t i = 0; i < root->GetCount();) {
        IBlock& child = *root->GetAt(i);
        child.GetType() == TBlockType::Container ? FlattenContainer(child) : void(++i);
    }
    Notify(&ILayoutNotification::OnFlattened, *this);
    group.Close();
}

void CLayout::FlattenContainer(IBlock& container) {
    // Keeps the container alive through the listeners' calls and its own deletion.
    const VObj::CPtr<IBlock> held(&container);
    VObj::CArray<VObj::CPtr<CBlockImpl>> copies;
    // Containers are searched but not returned, so nested ones dissolve in the same pass.
    const auto wanted = GetBlockKindMaskWithoutContainer().Add(TBlockSearchFlags::IntoContainers);
    for (const auto& block : HoldBlocks(container.FindBlocks(wanted))) {
        copies.push_back(CopyBlock(*block));
    }
    // Listeners may have moved the container, some of the blocks elsewhere, and deleted some of the others.
    int32_t place = root->IndexOf(container.GetId());
    // The container is no longer under the root, so nothing is deleted and the copies are dropped;
    // attaching them would double the blocks.
    if (place < 0) {
        return;
    }
    auto next = copies.begin();
    const auto attachNext = [&] {
        // `next` moves on before the attempt, so a block whose attaching throws is not tried again
        // by attachRest.
        const VObj::CPtr<CBlockImpl> copy = *next++;
        // An id still in the index belongs to a block that was moved out of the container and
        // lives on, so its copy is left out.
        if (index.Find(copy->GetId()) == nullptr) {
            // Listeners may have shortened the root meanwhile. With `place` at 5 and 3 children
            // left, the block goes in at 3, the end.
            root->Attach(copy, std::min(place++, root->GetCount()));
        }
    };
    const auto attachRest = [&] {
        while (next != copies.end()) {
            // Guards each block by itself, so one failure does not stop those after it.
            VObj::WarnAndContinue(attachNext);
        }
    };
    // What a listener throws must not cost the other blocks.
    VObj::CRollback keepRest(attachRest);
    // The originals must go first: while they are in the index, attachNext would skip their
    // copies.
    root->DeleteAt(place);
    while (next != copies.end()) {
        attachNext();
    }
    keepRest.Commit();
}

// The stored form

void CLayout::SerializeForUndo(VObj::CArchive& archive) {
    // The layout must outlive the listeners that may run while blocks are loaded.
    const VObj::CPtr<CLayout> self(this);
    CUndoStackGroup group(GetUndoManager());
    const int32_t version = archive.SerializeVersion(LayoutVersion, OldestLayoutVersion);
    if (version >= 19) {
        SerializePartVersions(archive);
    }
    root->SerializeAll(archive, EStoredTexts::Included);
    options->Serialize(archive);
    // Reading goes into a copy, so a failure in the flags, colours or properties leaves `record`
    // as it was.
    CRecord stored = record;
    archive.Serialize(stored.flags, stored.firstColor, stored.secondColor);
    if (archive.IsStoring()) {
        archive.Store(*stored.properties);
        archive.Store(stored.storedBoolean);
    } else {
        // Properties and boolean start out empty and false, so a record before version 20 clears
        // what the layout had instead of leaving it in place.
        const auto properties = VObj::Make<CLazyPropertySet>();
        stored.storedBoolean = false;
        if (version >= 20) {
            archive.Serialize(*properties, stored.storedBoolean);
        }
        stored.properties = properties;
        if (Undo::IUndoManager* const history = GetUndoManager()) {
            // Created while `record` still has the old values; the new ones are assigned only
            // afterwards.
            history->AddEvent(VObj::Make<CLayoutUndoEvent>(*this));
        }
        record = stored;
    }
    group.Close();
}

/// What was read stays as it is: with other options its blocks would count as changed, and the next reading would
/// replace what people have typed since.
void CLayout::CompleteBlockOptions() {
    const auto defaults = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    const auto complete = [](auto& overrides, const auto& prototype) {
        // A complete set is left alone, so only options with gaps are filled from the document
        // defaults.
        if (!overrides.IsComplete()) {
            overrides.SetFromPrototype(prototype);
        }
    };
    const auto isUnread = [](const IBlock& block) { return !block.IsRecognized(); };
    // The blocks are held during the loop because filling in options may set off listeners that
    // change the tree. The mask finds text and barcode blocks only, so the else branch can count
    // on a barcode.
    for (const auto& block : HoldBlocks(root->FindBlocks(GetTextAndBarcodeSearchMask(), isUnread))) {
        if (block->GetType() == TBlockType::Text) {
            ITextBlock& text = block->AsTextBlock();
            complete(text.GetOcrOptions(), *defaults->GetOcrOptions());
            complete(text.GetTextBlockOptions(), *defaults->GetTextBlockOptions());
            complete(text.GetObjectsExtractionOptions(), *defaults->GetObjectsExtractionOptions());
        } else {
            complete(block->AsBarcodeBlock().GetBarcodeBlockOptions(), *defaults->GetBarcodeBlockOptions());
        }
    }
}

// The full form of loading. SerializeForUndo does the same work without filling in options, so a
// state restored through it comes back as it was stored.
void CLayout::Serialize(VObj::CArchive& archive) {
    SerializeForUndo(archive);
    if (archive.IsLoading() &&
        GetLayoutOptions().GetAttributes().Get(TLayoutOptions::TuneNullableBlockOptions) == true) {
        CompleteBlockOptions();
    }
}

}  // namespace Kavari
