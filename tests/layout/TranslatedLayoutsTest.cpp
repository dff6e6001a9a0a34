/*
 * Makes pseudo-random layouts, sends them through the translator to the component and through the
 * one back, and compares the results as stored bytes. The seed of CRandom is the test parameter,
 * and the same object draws both the blocks and the later edits, so each draw depends on those
 * before it. One test brings a layout back into itself and into an empty one. The other edits two
 * copies of a layout separately, then makes one follow the other and checks that a single undo
 * step covers the change. The undo manager is attached only once a layout is ready, so that making
 * it leaves no history.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/Tables/TableBlock.h"
#include "Layout/Translators/DPToEngineLayoutTranslator.h"
#include "Layout/Translators/EngineToDPLayoutTranslator.h"
#include "layout/BlockFields.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

#include <random>

/// Layouts with every kind of block, made at random, go to the document-processing component and back.
namespace Kavari {
namespace {

using enum TBlockType;
namespace DP = DocumentProcessing;
using CLayoutPtr = VObj::CPtr<CLayout>;

constexpr VObj::CRect Page{0, 0, 10000, 10000};

class CRandom {
public:
    explicit CRandom(unsigned seed) : random(seed) {}

    // Gives 0 to limit - 1. The limit must be above zero, since it is the divisor.
    int Below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }
    // Gives a non-empty interval inside [begin, end), which must itself not be empty. For 10 and
    // 13, a first draw of 1 gives the start 11, and the end is then 12 or 13.
    VObj::CInterval Within(int begin, int end) {
        const int first = begin + Below(end - begin);
        return {first, first + 1 + Below(end - first)};
    }
    VObj::CRect Within(const VObj::CRect& area) {
        const VObj::CInterval x = Within(area.left, area.right);
        const VObj::CInterval y = Within(area.top, area.bottom);
        return {x.begin, y.begin, x.end, y.end};
    }

    // Sets about half of the fields that the type of the block has and leaves the others as they
    // are, so on a block that is already filled it works as a partial edit.
    void Fill(CBlockImpl& block) {
        for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
            // The component knows no more than three values of some.
            if (field.IsIn(block.GetType()) && Below(2) == 0) {
                // A field with five values gets 0, 1 or 2, one with two values gets 0 or 1.
                field.set(block, Below(std::min(field.valueCount, 3)));
            }
        }
        if (block.GetType() == Checkmark) {
            block.AsCheckmarkBlock().SetCheckmarkType(Below(4));
        }
    }

    // Lays a new grid over the region of the table, then merges cells and fills them. The region
    // must be set before, because the separators are placed within its bounding rectangle.
    void Fill(CTableBlock& table) {
        VObj::CArray<int32_t> positions[2];
        for (const EAxis axis : Axes) {
            const VObj::CRect area = table.GetRegion().GetBoundingRect();
            // Up to four separators for an axis. Each step is at least 1, so the positions ascend
            // without duplicates, and those at or past the far edge are dropped: from 100 to 700,
            // steps of 300 and 400 give 400, while 800 is left out.
            for (int32_t position = area.*BeginOn(axis), i = Below(5); i > 0; --i) {
                position += 1 + Below(500);
                if (position < area.*EndOn(axis)) {
                    positions[static_cast<std::size_t>(axis)].push_back(position);
                }
            }
        }
        table.SetGrid(positions[1], positions[0], nullptr);
        CTableCells& cells = table.GetCells();
        for (int i = 0; i < 3; ++i) {
            // The rectangle is drawn from the grid as the merges before it left it, and may be one
            // that cannot be merged. Such a draw is skipped.
            const GridRect rect = Within(cells.GetGridRect());
            cells.CanMergeCells(rect) ? cells.MergeCells(rect) : void();
        }
        for (int32_t i = 0; i < cells.GetCount(); ++i) {
            // Text stands here twice, so two draws in five leave the type of the cell alone.
            constexpr TBlockType types[] = {Text, Text, Barcode, RasterPicture, VectorPicture};
            if (const TBlockType type = types[Below(5)]; type != Text) {
                cells.GetAt(i)->SetBlockType(type);
            }
            // Comes after the change of type, because the type decides which fields are filled.
            Fill(cells.GetAt(i)->GetBlock());
            const int32_t segmentation = Below(4);
            // The second number is drawn, from 0 to 8, only for segmentation 1. The others take
            // -1.
            cells.GetAt(i)->SetSegmentation({segmentation, segmentation == 1 ? Below(9) : -1});
        }
        for (const EAxis axis : Axes) {
            const CTableSeparators& separators = table.GetSeparators(axis);
            // The present segments are read only for their number. Each value is then replaced by
            // 2, 3 or 4.
            VObj::CArray<int32_t> kinds = separators.GetAt(0)->GetSegments();
            std::ranges::generate(kinds, [&] { return 2 + Below(3); });
            separators.GetAt(0)->SetSegments(kinds);
        }
    }

    // The region is set before anything else is filled in: a table places its separators in it,
    // and a group places its children in its first rectangle.
    VObj::CPtr<CBlockImpl> MakeBlock(TBlockType type, const VObj::CRect& area, int depth) {
        auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        const VObj::CRect rect = Within(area);
        // A table gets a single rectangle. Other blocks get a second one that lies within the
        // first, so the bounds stay those of the first.
        block->SetRegion(type == Table ? VObj::CArray<VObj::CRect>{rect}
                                       : VObj::CArray<VObj::CRect>{rect, Within(rect)});
        Fill(*block);
        if (type == Table) {
            Fill(dynamic_cast<CTableBlock&>(*block));
        } else if (IsGroupBlockType(type)) {
            AddChildren(dynamic_cast<CBlockCollectionImpl&>(*block), depth);
        }
        // The counts depend on the children, so they are set after these are attached. The minimum
        // is drawn from 0 up to the number of children and cannot exceed the maximum.
        if (type == CheckmarkGroup) {
            block->AsCheckmarkGroupBlock().SetMaxMarkedCount(block->AsBlockCollection().GetCount());
            block->AsCheckmarkGroupBlock().SetMinMarkedCount(Below(block->AsBlockCollection().GetCount() + 1));
        }
        return block;
    }

    // Three kinds of group accept one kind of child here, and the rest draw from the list.
    // Container is the last of the ten types, so a draw below 9 cannot give it. Starting with 2 at
    // the root, a container there passes on 1, a container inside that one passes on 0, and no
    // further container is made.
    void AddChild(CBlockCollectionImpl& group, int depth) {
        constexpr TBlockType types[] = {Text,      RasterPicture,  VectorPicture, Table,          Barcode,
                                        Checkmark, CheckmarkGroup, Separator,     SeparatorGroup, Container};
        const TBlockType type = group.GetType() == Text             ? HandwrittenZone
                                : group.GetType() == CheckmarkGroup ? Checkmark
                                : group.GetType() == SeparatorGroup ? Separator
                                                                    : types[Below(depth > 0 ? 10 : 9)];
        // The place may be any from the front to just past the last child, hence the + 1, which
        // also makes an empty group work.
        group.Attach(MakeBlock(type, group.GetRegion().GetRects().front(), depth - 1), Below(group.GetCount() + 1));
    }
    void AddChildren(CBlockCollectionImpl& group, int depth) {
        for (int i = Below(6); i > 0; --i) {
            AddChild(group, depth);
        }
    }

    CLayoutPtr MakeLayout() {
        auto layout = VObj::Make<CLayout>();
        // Must come before the children, which take their area from the first rectangle of the
        // root.
        layout->GetRootContainer().SetRegion({Page});
        for (int i = 0; i < 12; ++i) {
            AddChild(layout->GetRootContainer(), 2);
        }
        layout->SetColors({static_cast<uint32_t>(Below(3))}, {static_cast<uint32_t>(Below(3))});
        layout->SetStoredBoolean(Below(2) != 0);
        const auto properties = VObj::Make<CLazyPropertySet>();
        if (Below(2) != 0) {
            properties->SetProperty(u"Host", VObj::Make<Tests::CStoredNumber>(Below(3)));
        }
        layout->SetProperties(*properties);
        return layout;
    }

    /// One edit of the kinds that users and analysis make.
    void Edit(CLayout& layout) {
        VObj::CArray<IBlock*> blocks = layout.GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags());
        CBlockImpl& block = GetImpl(*blocks[static_cast<std::size_t>(Below(static_cast<int>(blocks.size())))]);
        CBlockImpl* const parent = block.GetParent();
        // Blocks without a parent and blocks in table cells keep their place and region. Only the
        // other ones are moved, resized or deleted below.
        const bool isChild = parent != nullptr && parent->GetType() != Table;
        // A draw that does not suit the chosen block changes nothing, so the number of calls is
        // only an upper bound for the number of edits.
        switch (Below(6)) {
            case 0:
                return Fill(block);
            case 1:
                // Drawn from the whole page, not from the area of the parent, so a child can end
                // up outside of its group.
                return isChild ? block.SetRegion({Within(Page)}) : void();
            case 2:
                return isChild
                           ? parent->AsBlockCollection().DeleteAt(parent->AsBlockCollection().IndexOf(block.GetId()))
                           : void();
            case 3:
                return block.GetType() == Table ? Fill(dynamic_cast<CTableBlock&>(block)) : void();
            case 4:
                // Depth 0 keeps Container out of the draw.
                return IsGroupBlockType(block.GetType()) ? AddChild(dynamic_cast<CBlockCollectionImpl&>(block), 0)
                                                         : void();
            default:
                return isChild && block.GetType() != HandwrittenZone ? Move(layout, block) : void();
        }
    }
    // The block needs a parent that is a collection, and the reference must not be used after the
    // call.
    static void Delete(CBlockImpl& block) {
        IBlockCollection& siblings = block.GetParent()->AsBlockCollection();
        siblings.DeleteAt(siblings.IndexOf(block.GetId()));
    }
    /// To the root.
    void Move(CLayout& layout, CBlockImpl& block) {
        // The copy is made first, because the original may be gone after Delete. The count is read
        // after the deletion, so a block taken from a root of 12 gets a place from 0 to 11.
        const VObj::CPtr<CBlockImpl> moved = CopyBlock(block);
        Delete(block);
        layout.GetRootContainer().Attach(moved, Below(layout.GetRootContainer().GetCount() + 1));
    }

    /// Edits may leave behind what no new block can have: numbers above that of a group's marks, and zones outside of
    /// their text.
    void Clean(CBlockImpl& block) {
        if (block.GetType() == CheckmarkGroup) {
            block.AsCheckmarkGroupBlock().SetMinMarkedCount(0);
            block.AsCheckmarkGroupBlock().SetMaxMarkedCount(-1);
        }
        // Runs backwards, because Delete takes out the block at i and shifts those behind it. The
        // smaller indexes still to come stay valid.
        for (std::size_t i = block.GetNestedCount(); i-- > 0;) {
            CBlockImpl& nested = block.GetNested(i);
            // Nested blocks are cleaned before the check, since a deleted one can no longer be
            // visited.
            Clean(nested);
            if (nested.GetType() == HandwrittenZone && !block.GetRegion().Includes(nested.GetRegion())) {
                Delete(nested);
            }
        }
    }

private:
    std::mt19937 random;
};

VObj::CPtr<DP::ILayout> Send(CLayout& layout) {
    return CEngineToDPLayoutTranslator({}).Run(layout);
}

/// Something of all that the component does not know.
auto GetOwnPart(CBlockImpl& block) {
    // The type stands first, where the test below reads it. OCR options are asked for only on text
    // blocks, and the rest get empty bytes, so that the tuples of all blocks have the same shape.
    return std::tuple(
        block.GetType(), block.GetFlags(), block.GetStringProperty(u"name"), block.GetSignature(),
        block.GetType() == Text ? VObj::StoredBytes(block.AsTextBlock().GetOcrOptions()) : VObj::CBytes());
}

class TranslatedLayouts : public testing::TestWithParam<unsigned> {};
INSTANTIATE_TEST_SUITE_P(, TranslatedLayouts, testing::Range(0u, 40u));

TEST_P(TranslatedLayouts, ComeBackAsTheyWere) {
    const CLayoutPtr layout = CRandom(GetParam()).MakeLayout();
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    const VObj::CBytes before = VObj::StoredBytes(*layout);
    CDPToEngineLayoutTranslator back({});
    // The layout is both source and target, so nothing should differ: the bytes, the history and
    // the list of changed blocks must all show that no edit took place.
    back.Run(*Send(*layout), *layout);
    EXPECT_EQ(VObj::StoredBytes(*layout), before);
    EXPECT_FALSE(history->CanUndo());
    EXPECT_TRUE(back.GetChangedBlockIds().empty());
    EXPECT_FALSE(back.IsWhollyNew());

    const auto empty = VObj::Make<CLayout>();
    back.Run(*Send(*layout), *empty);
    // Compared in the form of the component, because what it does not know cannot reach the empty
    // layout.
    EXPECT_EQ(VObj::StoredBytes(*Send(*empty)), VObj::StoredBytes(*Send(*layout)));
    EXPECT_TRUE(back.IsWhollyNew());
    // The history was declared later and goes out of scope before the layout, so it is detached
    // first.
    layout->ResetUndoManager();
}

/// One layout becomes another with which it has blocks in common.
TEST_P(TranslatedLayouts, FollowInOneStep) {
    CRandom random(GetParam());
    const CLayoutPtr wanted = random.MakeLayout();
    const auto layout = VObj::Make<CLayout>();
    VObj::CopyObject(*wanted, *layout);
    // Up to 29 rounds. Each layout gets its own draw, so the two drift apart while blocks that
    // neither edit touched stay common.
    for (int i = random.Below(30); i > 0; --i) {
        random.Edit(*wanted);
        random.Edit(*layout);
    }
    // Only the wanted layout is cleaned. The one that follows may still hold such leftovers and
    // has to cope with them.
    random.Clean(wanted->GetRootContainer());
    // Noted before the translation and keyed by identifier, to tell afterwards whether blocks that
    // lived on kept what the component never saw.
    std::map<CGuidBasedIdentifier, decltype(GetOwnPart(layout->GetRootContainer()))> ownParts;
    for (IBlock* const block : layout->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        ownParts.emplace(block->GetId(), GetOwnPart(GetImpl(*block)));
    }
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    const VObj::CBytes before = VObj::StoredBytes(*layout);

    CDPToEngineLayoutTranslator({}).Run(*Send(*wanted), *layout);
    EXPECT_EQ(VObj::StoredBytes(*Send(*layout)), VObj::StoredBytes(*Send(*wanted)));
    for (IBlock* const block : layout->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        const auto part = ownParts.find(block->GetId());
        // Blocks that are new or have changed their type have no earlier part to keep and are
        // passed over.
        if (part != ownParts.end() && std::get<0>(part->second) == block->GetType()) {
            EXPECT_EQ(GetOwnPart(GetImpl(*block)), part->second);
        }
    }

    const VObj::CBytes after = VObj::StoredBytes(*layout);
    history->Undo();
    // An empty history after one Undo proves that the whole translation was a single step.
    EXPECT_FALSE(history->CanUndo());
    EXPECT_EQ(VObj::StoredBytes(*layout), before);
    history->Redo();
    EXPECT_EQ(VObj::StoredBytes(*layout), after);
    layout->ResetUndoManager();
}

}  // namespace
}  // namespace Kavari
