/*
 * Tests the layout and its tree of blocks: searching, refused edits, nesting depth, storing and
 * loading, undo, and the notices of the block factory. The fixture gives each layout test a fresh
 * layout with an undo manager, and blocks made by New go below its root. Whole states are compared
 * as stored bytes, which shows that an edit was refused, undone or loaded without a look at each
 * property. Steps within a test build on each other, as the number of undo calls has to match the
 * changes made before them.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Layout.h"
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <Kavari/IOcrOptions.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

namespace Kavari {
namespace {

using enum TBlockType;
using testing::ElementsAre;

// The fresh id matters because a layout refuses an id that it already has, and the region because
// that of the root is made up from the regions of its blocks.
VObj::CPtr<CBlockImpl> New(TBlockType type, VObj::CRect rect = {0, 0, 10, 10}) {
    const auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
    block->SetRegion({rect});
    return block;
}

// Members go in reverse order, the history before the layout, so the destructor detaches the undo
// manager while both still exist. The root is a reference into the layout and must stay declared
// after it.
class Layouts : public testing::Test {
protected:
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    const VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
    CContainerBlock& root = layout->GetRootContainer();

    Layouts() { layout->SetUndoManager(history.Get()); }
    ~Layouts() override { layout->ResetUndoManager(); }

    // Numbers keep the expected lists short: 0 is Text, 2 VectorPicture, 5 AutoAnalysis, 6
    // Container and 11 HandwrittenZone.
    static std::vector<int> TypesOf(const VObj::CArray<IBlock*>& blocks) {
        std::vector<int> types;
        for (const IBlock* const block : blocks) {
            types.push_back(static_cast<int>(block->GetType()));
        }
        return types;
    }
    static VObj::CArray<IBlock*> ChildrenOf(const IBlockCollection& collection) {
        VObj::CArray<IBlock*> children;
        for (int32_t i = 0; i < collection.GetCount(); ++i) {
            children.push_back(collection.GetAt(i));
        }
        return children;
    }
};

// The tree is root(container(text(zone)), picture, area). The first mask lists parents before
// their children, starting with the root itself: 6, 6, 0, 11, 2, 5. The second lists children
// before their parents, so the zone comes first and the root last.
TEST_F(Layouts, SearchInOrder) {
    IBlockCollection& container = root.Add(*New(Container)).AsBlockCollection();
    container.Add(*New(Text)).AsBlockCollection().Add(*New(HandwrittenZone));
    root.Add(*New(VectorPicture)).SetFlags(1);
    root.Add(*New(AutoAnalysis));
    EXPECT_THAT(TypesOf(root.FindBlocks(GetAllBlockTypesAndSearchFlags())), ElementsAre(6, 6, 0, 11, 2, 5));
    EXPECT_THAT(TypesOf(root.FindBlocks(CBlockSearchMask::All())), ElementsAre(11, 0, 6, 2, 5, 6));
    // The text lies in a container, not directly below the root, so it is found only with
    // IntoContainers. The container passed on the way isn't listed, as its type wasn't asked for.
    EXPECT_THAT(TypesOf(root.FindBlocks({TBlockSearchFlags::Text})), ElementsAre());
    EXPECT_THAT(TypesOf(root.FindBlocks({TBlockSearchFlags::Text, TBlockSearchFlags::IntoContainers})), ElementsAre(0));
    const auto isFlagged = [](IBlock& block) { return block.HasFlag(1); };
    EXPECT_THAT(TypesOf(root.FindBlocks(GetAllBlockTypesAndSearchFlags(), isFlagged)), ElementsAre(2));
}

// Each refused call must leave no trace: neither in the stored bytes, nor in the undo history, nor
// in the lookup by id. A check that comes after the first change to the tree would break this.
TEST_F(Layouts, RefuseEditsThatCannotBe) {
    IBlock& text = root.Add(*New(Text));
    IBlockCollection& group = root.Add(*New(SeparatorGroup)).AsBlockCollection();
    const auto twins = New(Container);
    // Both inner containers hold the same text block. Blocks outside a layout accept that, so the
    // duplicate has to be found when the whole branch is added to the root.
    for (int i = 0; i < 2; ++i) {
        const auto inner = New(Container);
        inner->AsBlockCollection().Add(text);
        twins->AsBlockCollection().Add(*inner);
    }
    const auto other = New(Container);
    other->AsBlockCollection().Add(text);
    const VObj::CBytes before = VObj::StoredBytes(*layout);
    // Setting up has left undo steps. Without them, CanUndo at the end tells of the refused edits
    // alone.
    history->Clear();

    EXPECT_INTERNAL_ERROR(root.Add(text));
    EXPECT_INTERNAL_ERROR(root.Add(*other));
    EXPECT_INTERNAL_ERROR(root.Add(*twins));
    EXPECT_INTERNAL_ERROR(root.Add(*New(HandwrittenZone)));
    EXPECT_INTERNAL_ERROR(group.Add(*New(Text)));
    EXPECT_INTERNAL_ERROR(text.AsBlockCollection().Add(*New(Text)));
    // The root has two blocks, at 0 and 1. Inserting at 3 would leave a gap, and 2 is already past
    // the end for GetAt, DeleteRange and Swap.
    EXPECT_INTERNAL_ERROR(root.InsertAt(*New(Text), 3));
    EXPECT_INTERNAL_ERROR(root.GetAt(2));
    // A range to delete must not be empty, nor name an index twice. An order must name each index
    // once: {0} is too short for two blocks, and {1, 1} leaves out 0.
    EXPECT_INTERNAL_ERROR(root.DeleteRange({}));
    EXPECT_INTERNAL_ERROR(root.DeleteRange({0, 2}));
    EXPECT_INTERNAL_ERROR(root.DeleteRange({0, 0}));
    EXPECT_INTERNAL_ERROR(root.Reorder({0}));
    EXPECT_INTERNAL_ERROR(root.Reorder({1, 1}));
    EXPECT_INTERNAL_ERROR(root.Swap(0, 2));
    // The id of the root is taken, and a text block can't become the root, even though its id is
    // known to the layout.
    EXPECT_INTERNAL_ERROR(GetImpl(text).SetId(root.GetId()));
    EXPECT_INTERNAL_ERROR(layout->ReplaceRootContainer(text.GetId()));

    EXPECT_EQ(VObj::StoredBytes(*layout), before);
    EXPECT_FALSE(history->CanUndo());
    EXPECT_EQ(layout->GetBlockById(text.GetId()), &text);
}

TEST_F(Layouts, NestBlocksNoDeeperThanTheyCanBeLoaded) {
    IBlockCollection* deepest = &root;
    int levels = 0;
    // The loop ends when Add throws, and deepest is assigned only after a successful Add, so
    // levels counts the containers that were accepted below the root.
    while (VObj::Swallow<VObj::CInternalError>([&] { deepest = &deepest->Add(*New(Container)).AsBlockCollection(); })) {
        ++levels;
    }
    EXPECT_EQ(levels, 100);
    const auto copy = VObj::Make<CLayout>();
    VObj::CopyObject(*layout, *copy);
    EXPECT_EQ(VObj::StoredBytes(*copy), VObj::StoredBytes(*layout));

    // A chain that is one level longer, put together by hand: each container holds the next.
    VObj::CBytes chain = VObj::StoredBytes(*New(Container));
    // The copy leaves out the first byte of the stored container. In each pass the last byte,
    // which ends an empty container, becomes 1, and the appended bytes are then read as its one
    // child. After 101 passes there are 101 containers below the outermost, one more than the 100
    // that are allowed.
    const VObj::CBytes child(chain.begin() + 1, chain.end());
    for (int i = 0; i < 101; ++i) {
        chain.back() = 1;
        chain.insert(chain.end(), child.begin(), child.end());
    }
    EXPECT_RAISES(VObj::LoadStoredBytes(*New(Container), chain, u"chain"), VObj::ERR_BAD_ARCHIVE);
}

// Loading into a layout that already has blocks must reuse the objects whose ids the record names,
// so that pointers to them stay good, and must still give exactly the recorded state.
TEST_F(Layouts, KeepTheObjectsOfBlocksThatARecordNames) {
    for (const TBlockType type : {Text, Container, Barcode, Text}) {
        root.Add(*New(type));
    }
    root.GetAt(1)->AsBlockCollection().Add(*New(Text));
    const VObj::CBytes first = VObj::StoredBytes(*layout);
    const VObj::CArray<IBlock*> blocks = ChildrenOf(root);

    // Another order, a block that moved into a container, one with another kind, and a new one.
    root.Reorder({3, 2, 1, 0});
    // The pointer keeps the block alive between its removal from the root and its arrival in the
    // container.
    const VObj::CPtr<IBlock> moved(root.GetAt(0));
    root.DeleteAt(0);
    root.GetAt(1)->AsBlockCollection().Add(*moved);
    // After the text has moved, the barcode is first. A separator takes over its id, so one id
    // stands for a Barcode in the first record and a Separator in the second; here the old object
    // can't be reused.
    const CGuidBasedIdentifier barcodeId = root.GetAt(0)->GetId();
    root.DeleteAt(0);
    root.Add(*CreateBlockImpl(Separator, barcodeId));
    root.Add(*New(RasterPicture));
    const VObj::CBytes second = VObj::StoredBytes(*layout);
    // Everything is undone down to the empty layout, so the first load has to make its blocks
    // anew, while later loads find some of them present.
    while (history->CanUndo()) {
        history->Undo();
    }
    for (const VObj::CBytes& bytes : {first, second, first, second}) {
        VObj::LoadStoredBytes(*layout, bytes, u"layout");
        EXPECT_EQ(VObj::StoredBytes(*layout), bytes);
        EXPECT_EQ(layout->GetBlockById(barcodeId)->GetType(), bytes == first ? Barcode : Separator);
    }
    // In the second record the container is at 0, in the first at 1. The same address after
    // loading shows that the object was moved, not replaced.
    const IBlock* const kept = root.GetAt(0);
    VObj::LoadStoredBytes(*layout, first, u"layout");
    EXPECT_EQ(root.GetAt(1), kept);
    while (history->CanUndo()) {
        history->Undo();
    }
    EXPECT_EQ(root.GetCount(), 0);
}

TEST_F(Layouts, SurviveDamage) {
    IBlockCollection& container = root.Add(*New(Container)).AsBlockCollection();
    container.Add(*New(Separator)).SetStringProperty(u"name", u"value");
    container.Add(*New(CheckmarkGroup)).AsBlockCollection().Add(*New(Checkmark));
    root.Add(*New(RasterPicture));
    layout->ResetUndoManager();
    const VObj::CBytes stored = VObj::StoredBytes(*layout);
    const auto reload = [&](VObj::CArchive& archive) {
        // Storing the layout and loading the result again shows that it is still whole. This is
        // done after a refused record too, as a failed load must not leave a layout that can't be
        // stored. The refusal is then passed on to the caller.
        const auto check = [&] { VObj::CopyObject(*layout, *VObj::Make<CLayout>()); };
        try {
            layout->Serialize(archive);
        } catch (...) {
            check();
            throw;
        }
        check();
    };
    Tests::ExpectSurvivesDamage(stored, reload);
}

TEST_F(Layouts, StoreTheVersionsOfTheirParts) {
    EXPECT_TRUE(layout->GetColors().first == WhiteColor && layout->GetColors().second == BlackColor);
    layout->SetColors(BlackColor, WhiteColor);
    layout->SetFlags(5);
    layout->SetStoredBoolean(true);
    VObj::CBytes bytes = VObj::StoredBytes(*layout);
    // Byte 0 is the layout's own version, 0x14 or 20. Byte 13 holds 8, the version of one of the
    // parts, and raising it to 9 must be refused.
    const VObj::CBytes versions(bytes.begin(), bytes.begin() + 18);
    EXPECT_EQ(versions, Tests::Bytes("14 10 00 01 01 00 03 00 01 02 01 00 03 08 00 00 0C 09"));

    const auto loaded = VObj::Make<CLayout>();
    VObj::LoadStoredBytes(*loaded, bytes, u"layout");
    EXPECT_EQ(loaded->GetFlags(), 5u);
    EXPECT_TRUE(loaded->GetColors() == std::pair(BlackColor, WhiteColor) && loaded->GetStoredBoolean());
    bytes[13] = 9;
    EXPECT_RAISES(VObj::LoadStoredBytes(*loaded, bytes, u"layout"), VObj::ERR_BAD_ARCHIVE_VERSION);
    bytes[13] = 8;
    bytes[0] = 19;
    // Set beforehand, so that false can only come from the load: a record of version 19 has no
    // such value, and the old one must not stay.
    loaded->SetStoredBoolean(true);
    VObj::LoadStoredBytes(*loaded, bytes, u"layout");
    EXPECT_FALSE(loaded->GetStoredBoolean());
    // A record of version 3 doesn't have the 17 bytes after the first, so they are cut out.
    // Version 3 is the oldest accepted, and 2 is refused.
    bytes.erase(bytes.begin() + 1, bytes.begin() + 18);
    bytes[0] = 3;
    VObj::LoadStoredBytes(*loaded, bytes, u"layout");
    bytes[0] = 2;
    EXPECT_RAISES(VObj::LoadStoredBytes(*loaded, bytes, u"layout"), VObj::ERR_BAD_ARCHIVE_VERSION);
}

TEST_F(Layouts, CompleteTheOptionsOfTheirBlocks) {
    const IDocumentOptions& defaults = Tests::ResetDefaultDocumentOptions();
    auto& text = root.Add(*New(Text)).AsTextBlock();
    auto& barcode = root.Add(*New(Barcode)).AsBarcodeBlock();
    text.GetOcrOptions().SetCellsCount(77);
    // Stores the layout into a new one and returns the writing style found there. The explicit 77
    // must survive in every case, and the options of both blocks must be complete or incomplete
    // together.
    const auto load = [&] {
        const auto loaded = VObj::Make<CLayout>();
        VObj::CopyObject(*layout, *loaded);
        auto& loadedText = loaded->GetBlockById(text.GetId())->AsTextBlock();
        EXPECT_EQ(loadedText.GetOcrOptions().GetCellsCount(), 77);
        const bool isComplete = loadedText.GetOcrOptions().IsComplete();
        EXPECT_EQ(loadedText.GetTextBlockOptions().IsComplete(), isComplete);
        EXPECT_EQ(loaded->GetBlockById(barcode.GetId())->AsBarcodeBlock().GetBarcodeBlockOptions().IsComplete(),
                  isComplete);
        return loadedText.GetOcrOptions().GetWritingStyle();
    };
    EXPECT_EQ(load(), std::nullopt);
    using Options = COptionalEnumSet<TLayoutOptions>;
    layout->GetLayoutOptions().SetAttributes(Options().Specify(TLayoutOptions::TuneNullableBlockOptions, true));
    EXPECT_EQ(load(), defaults.GetOcrOptions()->GetWritingStyle());
    for (IBlock* const block : root.FindBlocks(GetTextAndBarcodeSearchMask())) {
        layout->SetBlockRecognized(*block, true);
    }
    EXPECT_EQ(load(), std::nullopt) << "what was read doesn't count as changed";
    // Three steps: one for each of the two blocks marked as recognized, then one for the layout
    // options.
    history->Undo();
    history->Undo();
    history->Undo();
    EXPECT_TRUE(layout->GetLayoutOptions().IsEmpty());
}

TEST_F(Layouts, UndoWhatConcernsThemselves) {
    const VObj::CBytes before = VObj::StoredBytes(*layout);
    const auto properties = VObj::Make<CLazyPropertySet>();
    properties->SetProperty(u"name", CreateBlockImpl(Text, {})->GetRegion().Copy());
    layout->SetFlag(4, true);
    // Setting the flag to the value it has makes no undo step, so three undo calls are enough for
    // the four calls to setters.
    layout->SetFlag(4, true);
    layout->SetColors(BlackColor, BlackColor);
    layout->SetProperties(*properties);
    EXPECT_TRUE(layout->GetProperties().HasProperties());
    history->Undo();
    EXPECT_FALSE(layout->GetProperties().HasProperties());
    history->Undo();
    EXPECT_EQ(layout->GetColors().first, WhiteColor);
    history->Undo();
    EXPECT_FALSE(history->CanUndo());
    EXPECT_EQ(VObj::StoredBytes(*layout), before);
    // A text that is no GUID gives the null id instead of an error, and this can be undone as
    // well.
    layout->SetRootContainerId(u"no guid");
    EXPECT_TRUE(layout->GetRootContainer().GetId().IsNull());
    history->Undo();
    EXPECT_EQ(VObj::StoredBytes(*layout), before);

    const auto other = VObj::Make<CLayout>();
    VObj::CopyObject(*layout, *other);
    other->SetStoredBoolean(true);
    // Loading over the layout is a single step for undo and redo.
    VObj::CopyObject(*other, *layout);
    history->Undo();
    EXPECT_FALSE(layout->GetStoredBoolean());
    history->Redo();
    EXPECT_TRUE(layout->GetStoredBoolean());
}

/// The region of the root has as many parts as there are blocks: what looks at all parts for each block takes minutes.
TEST_F(Layouts, UndoManyBlocksInReasonableTime) {
    // The group makes one step of a thousand additions. The blocks stand in 40 columns and 25 rows
    // with gaps of 10 between them, e.g. number 41 at (20, 20), so their rectangles can't merge
    // and the region keeps all 1000.
    history->BeginGroup();
    for (int i = 0; i < 1000; ++i) {
        const int x = i % 40 * 20;
        const int y = i / 40 * 20;
        root.Add(*New(Text, {x, y, x + 10, y + 10}));
    }
    history->EndGroup();
    history->Undo();
    EXPECT_EQ(root.GetCount(), 0);
    EXPECT_TRUE(root.GetRegion().IsEmpty());
    history->Redo();
    EXPECT_EQ(root.GetRegion().GetRects().size(), 1000u);
}

/// Notes the blocks it hears of, and may go while it is told.
struct CCreations final : IBlockFactoryNotification {
    // Called after the type is noted, so a listener that changes the registrations here has
    // already recorded the current block.
    std::function<void()> answer = [] {};
    std::vector<TBlockType> types;

    void OnBlockCreated(IBlock& block) override {
        types.push_back(block.GetType());
        answer();
    }
};

TEST(BlockFactory, TellsOfEveryBlock) {
    const auto factory = VObj::CreateObject<IBlockFactory>(u"Kavari.BlockFactory");
    CCreations first;
    CCreations second;
    // The listener first has the higher number and is told before second. When it removes second
    // during the notice of the separator, second must not hear of that block any more.
    factory->AddListener(second, 0);
    factory->AddListener(first, 1);
    EXPECT_INTERNAL_ERROR(factory->AddListener(first, 0));
    const auto block = factory->CreateNewBlock(Text);
    EXPECT_NE(block->GetId(), factory->CreateNewBlock(Container)->GetId());
    first.answer = [&] { factory->RemoveListener(second); };
    factory->CreateNewBlock(Separator);
    // Both are unregistered by now, so the last block is noted by neither.
    factory->RemoveListener(first);
    factory->CreateNewBlock(Custom);
    EXPECT_THAT(first.types, ElementsAre(Text, Container, Separator));
    EXPECT_THAT(second.types, ElementsAre(Text, Container));
}

}  // namespace
}  // namespace Kavari
