#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "support/Expect.h"

#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/ILayoutSupport.h>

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
struct CAnswers final : IBlockNotification, IBlockCollectionNotification {
    using CAnswer = std::function<void()>;
    CAnswer toRegion;
    CAnswer beforeChange;
    CAnswer toInsertion;
    CAnswer beforeDeletion;

    void OnRegionChanged(IBlock&, const Image::IRegion&) override { Give(toRegion); }
    void OnBeforeChange(IBlock&, CBlockChangeKinds) override { Give(beforeChange); }
    void OnInserted(IBlockCollection&, const VObj::CArray<int32_t>&) override { Give(toInsertion); }
    void OnBeforeDelete(IBlockCollection&, const VObj::CArray<int32_t>&) override { Give(beforeDeletion); }

private:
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
    CAnswers answers;

    BlockListeners() { root.AsBlockCollection().AddListener(answers, 0); }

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
    answers.beforeChange = [&] { text.DeleteAll(); };
    symbol.SetCharacter(u'a');
    EXPECT_EQ(text.GetCount(), 0);
}

TEST_F(BlockListeners, MayEditTheChildrenOfABlockThatIsCut) {
    Add(root, Text);
    Add(root, Separator, {50, 0, 60, 10});
    Add(root, RasterPicture, {0, 0, 60, 10});
    Add(root, Barcode);
    answers.toRegion = [&] {
        root.DeleteAt(0);
        Add(root, Checkmark, {70, 0, 80, 10});
    };
    root.SetRegion({{0, 0, 20, 20}});
    EXPECT_THAT(GetTypes(), ElementsAre(RasterPicture, Barcode, Checkmark));
    EXPECT_EQ(root.GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 80, 20}));
}

/// Then a block that was inserted is cut like the others.
TEST_F(BlockListeners, MayTakeBackTheRegionOfAGroupThatGrows) {
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    IBlock& group = Add(root, Container, {0, 0, 20, 20});
    answers.toRegion = [&] { group.SetRegion({{0, 0, 20, 20}}); };
    const IBlock& text = Add(group.AsBlockCollection(), Text, {10, 10, 40, 40});
    const VObj::CRect cut{10, 10, 20, 20};
    EXPECT_EQ(text.GetRegion().GetBoundingRect(), cut);
    history->Undo();
    EXPECT_EQ(group.AsBlockCollection().GetCount(), 0);
    history->Redo();
    EXPECT_EQ(group.AsBlockCollection().GetAt(0)->GetRegion().GetBoundingRect(), cut);
    layout->ResetUndoManager();
}

TEST_F(BlockListeners, MayDeleteWhatAnEditWouldDeleteNext) {
    Add(Add(root, SeparatorGroup).AsBlockCollection(), Separator);
    IBlockCollection& group = Add(root, SeparatorGroup).AsBlockCollection();
    Add(group, Separator);
    group.AddListener(answers, 0);
    answers.beforeDeletion = [&] { root.DeleteAt(0); };
    VObj::CreateObject<ILayoutSupport>(u"Kavari.LayoutSupport")->RemoveBlocksOfType(*layout, Separator);
    EXPECT_THAT(GetTypes(), ElementsAre());
}

TEST_F(BlockListeners, MaySaveBlocksFromAContainerThatGoes) {
    IBlockCollection& container = Add(root, Container).AsBlockCollection();
    Add(container, Text);
    Add(container, Barcode);
    answers.beforeDeletion = [&] {
        const auto saved = CopyBlock(*container.GetAt(0));
        container.DeleteAt(0);
        root.Add(*saved);
    };
    layout->FlattenContainers();
    EXPECT_THAT(GetTypes(), ElementsAre(Barcode, Text));
}

TEST_F(BlockListeners, MayRefuseBlocksThatAreLoaded) {
    const auto stored = VObj::Make<CLayout>();
    for (const TBlockType type : {Separator, Text, Barcode}) {
        stored->GetRootContainer().Add(*New(type));
    }
    layout->GetRootContainer().SetId(stored->GetRootContainer().GetId());
    answers.toInsertion = [&] { root.DeleteAt(0); };
    VObj::CopyObject(*stored, *layout);
    EXPECT_THAT(GetTypes(), ElementsAre(Text, Barcode));
}

}  // namespace
}  // namespace Kavari
