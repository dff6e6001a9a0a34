/*
 * Checks that an edit of a layout ends with the right blocks, values and regions when a listener
 * edits the same layout in the middle of it. A test arms a member of the fixture's `answers` with
 * a lambda and then makes an edit; a notice sent during that edit runs the lambda, and the outer
 * edit has to go on with what the lambda left. The fixture registers `answers` with the root's
 * collection and the factory, and its `Add` does so with each block it adds. Answers are armed
 * after the blocks are set up, or the set-up could use them up.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "support/Expect.h"

#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/ILayoutSupport.h>
#include <Kavari/Layout/ITableBlock.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Undo/UndoManager.h>

/// Hosts that answer what they hear of a block by edits of their own.
namespace Kavari {
namespace {

using enum TBlockType;
using testing::ElementsAre;

VObj::CPtr<CBlockImpl> New(TBlockType type, VObj::CRect rect = {0, 0, 10, 10}) {
    const auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
    block->SetRegion({rect});
    return block;
}

/// Each answer is given once.
struct CAnswers final : IBlockNotification, IBlockCollectionNotification, IBlockFactoryNotification {
    using CAnswer = std::function<void()>;
    CAnswer toRegion;
    CAnswer beforeChange;
    CAnswer toInsertion;
    CAnswer beforeDeletion;
    CAnswer beforeStructure;
    /// Of any block, also of the copies that edits make.
    CAnswer toCreation;

    void OnRegionChanged(IBlock&, const Image::IRegion&) override { Give(toRegion); }
    void OnBeforeChange(IBlock&, CBlockChangeKinds) override { Give(beforeChange); }
    void OnInserted(IBlockCollection&, const VObj::CArray<int32_t>&) override { Give(toInsertion); }
    void OnBeforeDelete(IBlockCollection&, const VObj::CArray<int32_t>&) override { Give(beforeDeletion); }
    void OnBeforeStructureChange(IBlock&) override { Give(beforeStructure); }
    void OnBlockCreated(IBlock&) override { Give(toCreation); }

private:
    // The answer is taken out before it runs, so the notices its own edits cause find nothing to
    // run and cannot recurse. The local copy also keeps the function alive while it arms the same
    // member again.
    static void Give(CAnswer& answer) {
        if (const CAnswer given = std::exchange(answer, nullptr)) {
            given();
        }
    }
};

class BlockListeners : public testing::Test {
protected:
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    CContainerBlock& root = layout->GetRootContainer();
    const VObj::CPtr<IBlockFactory> factory = VObj::CreateObject<IBlockFactory>(u"Kavari.BlockFactory");
    CAnswers answers;

    BlockListeners() {
        root.AsBlockCollection().AddListener(answers, 0);
        factory->AddListener(answers, 0);
    }
    // `answers` is declared after `factory` and so destroyed before it; it has to leave the
    // factory's list while both still live.
    ~BlockListeners() override { factory->RemoveListener(answers); }

    // The listener is registered after the insertion, so the block's own notices are heard from
    // the next edit on. For a group this does not cover its collection; a test that needs that
    // adds the listener itself.
    IBlock& Add(IBlockCollection& parent, TBlockType type, VObj::CRect rect = {0, 0, 10, 10}) {
        IBlock& block = parent.Add(*New(type, rect));
        block.AddListener(answers, 0);
        return block;
    }
    std::vector<TBlockType> GetTypes() const {
        std::vector<TBlockType> types;
        for (int32_t i = 0; i < root.GetCount(); ++i) {
            types.push_back(root.GetAt(i)->GetType());
        }
        return types;
    }
};

TEST_F(BlockListeners, KeepWhatTheyChangeBeforeAChange) {
    ICheckmarkBlock& mark = Add(root, Checkmark).AsCheckmarkBlock();
    // The answer sets mask 2 while the outer call is about to set mask 1. The result is 1 | 2 = 3
    // only if the outer call reads the flags after the notice; flags read before it would give 1.
    answers.beforeChange = [&] { mark.SetFlag(2, true); };
    mark.SetFlag(1, true);
    EXPECT_EQ(mark.GetFlags(), 3u);
    answers.beforeChange = [&] { mark.SetStringProperty(u"theirs", u"b"); };
    mark.SetStringProperty(u"ours", u"a");
    EXPECT_EQ(mark.GetStringProperty(u"theirs"), u"b");
    EXPECT_EQ(mark.GetStringProperty(u"ours"), u"a");
    answers.beforeChange = [&] { mark.SetProbability(TCheckmarkState::Checked, 0.25); };
    mark.SetProbability(TCheckmarkState::NotChecked, 0.5);
    EXPECT_EQ(mark.GetProbability(TCheckmarkState::Checked), 0.25);
    answers.beforeChange = [&] { mark.GetTrainingData().SetValue0(7); };
    mark.GetTrainingData().SetValue1(8);
    EXPECT_EQ(mark.GetTrainingData().GetValue0(), 7);

    IBarcodeText& text = Add(root, Barcode).AsBarcodeBlock().GetBarcodeText();
    IBarcodeSymbol& symbol = text.AddNew();
    // The symbol about to be written is deleted by the notice. The write must then neither fail
    // nor bring the symbol back.
    answers.beforeChange = [&] { text.DeleteAll(); };
    symbol.SetCharacter(u'a');
    EXPECT_EQ(text.GetCount(), 0);
}

TEST_F(BlockListeners, MayEditTheChildrenOfABlockThatIsCut) {
    Add(root, Text);
    Add(root, Separator, {50, 0, 60, 10});
    Add(root, RasterPicture, {0, 0, 60, 10});
    Add(root, Barcode);
    // The new region ends at x = 20, so the separator at 50 to 60 goes and the picture is cut to
    // 20. The first notice of this deletes the text at index 0, which shifts the blocks still to
    // be cut, and adds a checkmark at 70 to 80. That one came after the cut was asked for: it
    // stays, and the root grows to 80 again.
    answers.toRegion = [&] {
        root.DeleteAt(0);
        Add(root, Checkmark, {70, 0, 80, 10});
    };
    root.SetRegion({{0, 0, 20, 20}});
    EXPECT_THAT(GetTypes(), ElementsAre(RasterPicture, Barcode, Checkmark));
    EXPECT_EQ(root.GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 80, 20}));
}

/// Then a block that was inserted, or has become larger, is cut like the others.
TEST_F(BlockListeners, MayTakeBackTheRegionOfAGroupThatGrows) {
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    IBlock& group = Add(root, Container, {0, 0, 20, 20});
    const CAnswers::CAnswer takeBack = [&] {
        group.SetRegion({{0, 0, 20, 20}});
        // Armed again only after `SetRegion` has returned; armed before it, the notice of that
        // very call would start the answer anew without end.
        answers.toRegion = takeBack;
    };
    answers.toRegion = takeBack;
    IBlock& text = Add(group.AsBlockCollection(), Text, {10, 10, 40, 40});
    const VObj::CRect cut{10, 10, 20, 20};
    EXPECT_EQ(text.GetRegion().GetBoundingRect(), cut);
    text.SetRegion({{5, 5, 15, 50}});
    EXPECT_EQ(text.GetRegion().GetBoundingRect(), (VObj::CRect{5, 5, 15, 20}));
    // One undo takes back the new region of the text along with what the listener did to the
    // group, and the next one the insertion with its own cut.
    history->Undo();
    EXPECT_EQ(text.GetRegion().GetBoundingRect(), cut);
    history->Undo();
    EXPECT_EQ(group.AsBlockCollection().GetCount(), 0);
    history->Redo();
    EXPECT_EQ(group.AsBlockCollection().GetAt(0)->GetRegion().GetBoundingRect(), cut);
    layout->ResetUndoManager();
}

TEST_F(BlockListeners, MayAddOthersWhileTheBlocksAroundGrow) {
    IBlockCollection& group = Add(root, Container).AsBlockCollection();
    // The cast picks one overload, as the root takes listeners both as a block and as a
    // collection. With it the root's own growth is heard too.
    root.AddListener(static_cast<IBlockNotification&>(answers), 0);
    // The text widens the group to x = 60, and the barcode added meanwhile makes it reach y = 60.
    // Neither growth may overwrite the other.
    answers.toRegion = [&] { Add(group, Barcode, {0, 50, 10, 60}); };
    Add(group, Text, {50, 0, 60, 10});
    EXPECT_EQ(root.GetAt(0)->GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 60, 60}));
}

TEST_F(BlockListeners, MayEditBlocksWhileTheyAreCopied) {
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    ITableBlock& table = Add(root, Table).AsTableBlock();
    // A separator at 5 parts the table, 10 wide, into two cells, which the merge below joins and
    // the undo must restore.
    table.GetVerticalSeparators().Add(5);
    answers.toCreation = [&] { table.GetCells().GetAt(1)->GetBlock().SetFlags(1); };
    table.GetCells().MergeCells({0, 0, 2, 1});
    history->Undo();
    EXPECT_EQ(table.GetCells().GetCount(), 2);

    Add(Add(root, Container).AsBlockCollection(), Text);
    // The swap comes while the text is copied out of its container and moves that container from
    // index 1 to 0. The text has to land where the container is by then, hence before the table.
    answers.toCreation = [&] { root.Swap(0, 1); };
    layout->FlattenContainers();
    EXPECT_THAT(GetTypes(), ElementsAre(Text, Table));
    layout->ResetUndoManager();
}

TEST_F(BlockListeners, MayDeleteATableWhoseCellGetsAnotherBlock) {
    ITableBlock& table = Add(root, Table).AsTableBlock();
    // The table goes, and with it the cell whose block is being converted, before the conversion
    // has replaced anything.
    answers.beforeStructure = [&] { root.DeleteAll(); };
    const auto support = VObj::CreateObject<ILayoutSupport>(u"Kavari.LayoutSupport");
    support->ConvertBlock(table.GetCells().GetAt(0)->GetBlock(), RasterPicture);
    EXPECT_EQ(root.GetCount(), 0);
}

TEST_F(BlockListeners, MayDeleteWhatAnEditWouldDeleteNext) {
    Add(Add(root, SeparatorGroup).AsBlockCollection(), Separator);
    IBlockCollection& group = Add(root, SeparatorGroup).AsBlockCollection();
    Add(group, Separator);
    group.AddListener(answers, 0);
    // The root holds just the two groups, so whichever block this deletes is one the removal
    // itself deals with. Groups that lose their last separator are expected to go as well.
    answers.beforeDeletion = [&] { root.DeleteAt(0); };
    VObj::CreateObject<ILayoutSupport>(u"Kavari.LayoutSupport")->RemoveBlocksOfType(*layout, Separator);
    EXPECT_THAT(GetTypes(), ElementsAre());
}

TEST_F(BlockListeners, MaySaveBlocksFromAContainerThatGoes) {
    IBlockCollection& container = Add(root, Container).AsBlockCollection();
    Add(container, Text);
    Add(container, Barcode);
    // The text is moved to the end of the root just before the container is deleted. Only the
    // barcode may then take the container's place; a list of children made earlier would bring the
    // text twice.
    answers.beforeDeletion = [&] {
        const auto saved = CopyBlock(*container.GetAt(0));
        container.DeleteAt(0);
        root.Add(*saved);
    };
    layout->FlattenContainers();
    EXPECT_THAT(GetTypes(), ElementsAre(Barcode, Text));
}

TEST_F(BlockListeners, LoseNoBlocksOfAContainerByAnError) {
    IBlockCollection& container = Add(root, Container).AsBlockCollection();
    Add(container, Text);
    Add(container, Barcode);
    answers.toInsertion = [] { throw std::runtime_error("no"); };
    // The listener's `std::runtime_error` reaches the caller as a `VObj::CException`, yet the
    // flattening is complete by then, with both blocks in the root.
    EXPECT_THROW(layout->FlattenContainers(), VObj::CException);
    EXPECT_THAT(GetTypes(), ElementsAre(Text, Barcode));
}

TEST_F(BlockListeners, MayRefuseBlocksThatAreLoaded) {
    const auto stored = VObj::Make<CLayout>();
    for (const TBlockType type : {Separator, Text, Barcode}) {
        stored->GetRootContainer().Add(*New(type));
    }
    layout->GetRootContainer().SetId(stored->GetRootContainer().GetId());
    // Deletes the separator, the first of the three, as soon as an insertion is heard. The loading
    // must neither put it back nor lose the two after it.
    answers.toInsertion = [&] { root.DeleteAt(0); };
    VObj::CopyObject(*stored, *layout);
    EXPECT_THAT(GetTypes(), ElementsAre(Text, Barcode));
}

}  // namespace
}  // namespace Kavari
