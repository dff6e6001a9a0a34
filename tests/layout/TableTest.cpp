/*
 * Tests how a table block keeps its grid, cells and contents in step while it is edited, undone,
 * stored and loaded. Edits go through the cells and the two sets of separators, which share the
 * table's grid, so an edit of one is often checked on the others. A journal turns the table's
 * notices into short strings whose order is compared; it hears nothing until Listen is called, so
 * set-up edits come before that call. Undo is checked by stepping the history back, and storing by
 * comparing bytes or loading them again.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/Tables/TableUndoEvents.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <Kavari/Layout/ITextBlock.h>
#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

namespace Kavari {
namespace {

using enum TBlockType;
using testing::ElementsAre;

/// Notes what it hears of a table, and may answer.
class CTableJournal final : public ITableBlockNotification, public IBlockNotification {
public:
    std::vector<std::string> entries;
    // Note calls this after storing an entry. It starts as a function that does nothing, because
    // calling an empty std::function would throw.
    std::function<void(const std::string&)> answer = [](const std::string&) {};

    std::vector<std::string> Take() { return std::exchange(entries, {}); }

    void OnCellBlockChanged(ITableBlock&, int32_t cell, IBlock&) override { Note("block", cell); }
    void OnVerticalSeparatorInserted(ITableBlock&, int32_t separator) override { Note("insert x", separator); }
    void OnHorizontalSeparatorInserted(ITableBlock&, int32_t separator) override { Note("insert y", separator); }
    void OnVerticalSeparatorRemoved(ITableBlock&, int32_t separator) override { Note("remove x", separator); }
    void OnHorizontalSeparatorRemoved(ITableBlock&, int32_t separator) override { Note("remove y", separator); }
    void OnCellsMerged(ITableBlock&, int32_t cell) override { Note("merge", cell); }
    void OnCellSplitVertically(ITableBlock&, int32_t left, int32_t right, int32_t separator) override {
        Note("split x", left, right, separator);
    }
    void OnCellSplitHorizontally(ITableBlock&, int32_t upper, int32_t lower, int32_t separator) override {
        Note("split y", upper, lower, separator);
    }
    void OnBeforeChange(IBlock&, CBlockChangeKinds) override { Note("before"); }
    void OnChanged(IBlock&, CBlockChangeKinds) override { Note("after"); }
    void OnRegionChanged(IBlock&, const Image::IRegion&) override { Note("region"); }
    void OnBeforeStructureChange(IBlock&) override { Note("before structure"); }
    void OnStructureChanged(IBlock&) override { Note("after structure"); }

private:
    // Appends the numbers in the order given, each after a space, so "split y" with 0, 2 and 1
    // becomes "split y 0 2 1": upper cell, lower cell, separator.
    template <class... Numbers>
    void Note(std::string entry, Numbers... numbers) {
        ((entry += " " + std::to_string(numbers)), ...);
        // Stored before the answer runs, so that notices caused by an edit in the answer follow
        // this one in the list.
        entries.push_back(entry);
        answer(entry);
    }
};

class Tables : public testing::Test {
protected:
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    const VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
    CTableBlock& table = AddTable(*layout);
    CTableCells& cells = table.GetCells();
    CTableSeparators& columns = table.GetVerticalSeparators();
    CTableSeparators& rows = table.GetHorizontalSeparators();
    CTableJournal journal;

    // Runs after the members are made, so the adding of the table is not in the history, and
    // undoing everything ends with a table of one cell instead of an empty layout.
    Tables() { layout->SetUndoManager(history.Get()); }
    ~Tables() override { layout->ResetUndoManager(); }

    // The region is set first, as a table without one has no grid. Callers get the block that Add
    // returns, which is the one in the layout.
    static CTableBlock& AddTable(CLayout& layout) {
        const auto block = CreateBlockImpl(Table, CGuidBasedIdentifier::Create());
        block->SetRegion({{0, 0, 100, 100}});
        return static_cast<CTableBlock&>(GetImpl(layout.GetRootContainer().Add(*block)));
    }
    void Listen() {
        table.AddListener(static_cast<ITableBlockNotification&>(journal), 0);
        table.AddListener(static_cast<IBlockNotification&>(journal), 0);
    }
    std::vector<VObj::CRect> GetCellRects() const {
        std::vector<VObj::CRect> rects;
        for (int32_t i = 0; i < cells.GetCount(); ++i) {
            rects.push_back(cells.GetAt(i)->GetGridRect());
        }
        return rects;
    }
    std::vector<uint32_t> GetFlags() const {
        std::vector<uint32_t> flags;
        for (int32_t i = 0; i < cells.GetCount(); ++i) {
            flags.push_back(cells.GetAt(i)->GetBlock().GetFlags());
        }
        return flags;
    }
    // Marks the blocks so that GetFlags can tell which of them survived an edit. Numbers start at
    // 1 because a block without a mark has 0.
    void NumberCells() {
        for (int32_t i = 0; i < cells.GetCount(); ++i) {
            cells.GetAt(i)->GetBlock().SetFlags(static_cast<uint32_t>(i + 1));
        }
    }
};

TEST_F(Tables, BeginWithOneCell) {
    const auto block = CreateBlockImpl(Table, CGuidBasedIdentifier::Create());
    auto& created = static_cast<CTableBlock&>(*block);
    EXPECT_TRUE(created.IsValid());
    EXPECT_EQ(created.GetCells().GetAt(0)->GetBlock().GetType(), Text);
    EXPECT_INTERNAL_ERROR(created.GetVerticalSeparators().Add(0));
    EXPECT_INTERNAL_ERROR(created.GetCellPosition({0, 0}));
    VObj::CopyObject(created, *CreateBlockImpl(Table, CGuidBasedIdentifier::Create()));
    // Its region makes the grid, and taking it away leaves none.
    created.SetRegion({{10, 0, 20, 30}, {0, 10, 40, 20}});
    // The grid follows the second rectangle alone; the bounding box of both would have given the
    // rows 0 and 30.
    EXPECT_EQ(created.GetVerticalSeparators().GetPositions(), (VObj::CArray<int32_t>{0, 40}));
    EXPECT_EQ(created.GetHorizontalSeparators().GetPositions(), (VObj::CArray<int32_t>{10, 20}));
    created.GetVerticalSeparators().Add(15);
    created.SetRegion({});
    EXPECT_TRUE(created.IsValid());
}

TEST_F(Tables, TellOfEachStepOfAnEdit) {
    columns.Add(50);
    Listen();
    // Both cells are cut. Cells are counted row by row, so the upper halves stay 0 and 1 and the
    // lower ones become 2 and 3.
    rows.Add(50);
    EXPECT_THAT(journal.Take(),
                ElementsAre("before structure", "insert y 1", "split y 0 2 1", "split y 1 3 1", "after structure"));
    cells.MergeCells({0, 0, 2, 1});
    cells.MergeCells({0, 0, 2, 1});
    EXPECT_THAT(journal.Take(), ElementsAre("before structure", "merge 0", "after structure"));
    // The second of these calls finds the line at 60 already and sends no notice, like the
    // repeated merge above.
    columns.GetAt(1)->SetPosition(60);
    columns.GetAt(1)->SetPosition(60);
    EXPECT_THAT(journal.Take(), ElementsAre("before", "after"));
    // Moving the region by 10 carries the line from 60 to 70. No line is added or lost, so no
    // structure notice is sent.
    table.SetRegion({{10, 10, 110, 110}});
    EXPECT_THAT(journal.Take(), ElementsAre("before", "after", "region"));
    EXPECT_EQ(columns.GetPositions(), (VObj::CArray<int32_t>{10, 70, 110}));
    cells.GetAt(1)->SetBlockType(Barcode);
    EXPECT_THAT(journal.Take(), ElementsAre("before structure", "block 1", "after structure"));
    cells.GetAt(1)->SetSegmentationType(1);
    EXPECT_THAT(journal.Take(), ElementsAre("before", "after"));
    // The right edge is now 60, so the line at 70 falls outside and goes. The lower cells 1 and 2
    // are joined first; the upper cell spans the line already and needs no merge.
    table.SetRegion({{10, 10, 60, 110}});
    EXPECT_THAT(journal.Take(), ElementsAre("before structure", "merge 1", "remove x 1", "after structure", "region"));
    history->Undo();
    EXPECT_EQ(columns.GetPositions(), (VObj::CArray<int32_t>{10, 70, 110}));
    EXPECT_EQ(cells.GetAt(1)->GetBlock().GetType(), Barcode);
}

TEST_F(Tables, CutTallCellsWhenASeparatorGoes) {
    // Three cells above one that is two rows high and as wide as all of them.
    table.SetGrid({30, 60}, {30, 60}, nullptr);
    cells.MergeCells({0, 1, 3, 3});
    NumberCells();
    // Takes away the line at 30. The three upper cells cannot join the wide one, so they grow down
    // to the line at 60, and the wide cell gives up its upper row but keeps its block.
    rows.Delete(1);
    EXPECT_THAT(GetCellRects(),
                ElementsAre(GridRect{0, 0, 1, 1}, GridRect{1, 0, 2, 1}, GridRect{2, 0, 3, 1}, GridRect{0, 1, 3, 2}));
    EXPECT_THAT(GetFlags(), ElementsAre(1, 2, 3, 4));
}

TEST_F(Tables, ContinueTheNearestBorder) {
    columns.Add(50);
    rows.Add(50);
    columns.GetAt(0)->SetSegmentType(3, {0, 2});
    columns.GetAt(1)->SetSegmentType(4, {1, 2});
    // This stretch divides two cells, so it cannot be None. After the merge the upper stretch lies
    // inside a cell, and then no type can be set across it.
    EXPECT_INTERNAL_ERROR(columns.GetAt(1)->SetSegmentType(SegmentType::None, {0, 1}));
    cells.MergeCells({0, 0, 2, 1});
    EXPECT_INTERNAL_ERROR(columns.GetAt(1)->SetSegmentType(2, {0, 2}));
    // The range names just the left half of the merged cell, yet the whole cell is split. The
    // stretch that comes back takes type 4 from the one below it.
    cells.SplitCells({0, 0, 1, 1});
    EXPECT_EQ(columns.GetAt(1)->GetSegments(), (VObj::CArray<int32_t>{4, 4}));
    // 25 is equally far from the border at 0 and the line at 50; the new line takes type 3 from
    // the border.
    columns.Add(25);
    EXPECT_EQ(columns.GetAt(1)->GetSegments(), (VObj::CArray<int32_t>{3, 3}));
}

TEST_F(Tables, JoinNeighboursOfTheSameHeight) {
    // The first list divides the rows and the second the columns: two rows of four, numbered 1 to
    // 4 and 5 to 8.
    table.SetGrid({50}, {20, 40, 60}, nullptr);
    NumberCells();
    // The end is exclusive, so 1 to 2 is a single column with nothing to join, while 1 to 3 means
    // columns 1 and 2.
    EXPECT_FALSE(cells.CanMergeColumns(1, 2));
    EXPECT_TRUE(cells.CanMergeColumns(1, 3));
    cells.MergeCells({2, 0, 3, 2});
    cells.MergeColumns(1, 3);
    // Not all of the cells between the two could be joined, so the separator stays.
    EXPECT_EQ(columns.GetCount(), 5);
    cells.SplitCells({2, 0, 3, 2});
    // Now each row joins its own pair and the line at 40 goes. The left block of a pair stays: 2
    // and 6 remain, 3 and 7 are gone.
    cells.MergeColumns(1, 3);
    EXPECT_EQ(columns.GetPositions(), (VObj::CArray<int32_t>{0, 20, 60, 100}));
    EXPECT_THAT(GetFlags(), ElementsAre(1, 2, 4, 5, 6, 8));
}

TEST_F(Tables, GiveCopiesOfTextsTheirOwnZones) {
    const auto zone = CreateBlockImpl(HandwrittenZone, CGuidBasedIdentifier::Create());
    zone->SetRegion({{10, 10, 90, 90}});
    cells.GetAt(0)->GetBlock().AsBlockCollection().Add(*zone);
    columns.Add(50);
    const auto count = [&] { return table.FindBlocks(GetAllBlockTypesAndSearchFlags()).size(); };
    // The table, two cells and a zone in each, as the line at 50 cuts through the zone. With one
    // cell and one zone it is 3.
    EXPECT_EQ(count(), 5u);
    const auto copy = VObj::Make<CLayout>();
    VObj::CopyObject(*layout, *copy);
    EXPECT_EQ(VObj::StoredBytes(*copy), VObj::StoredBytes(*layout));
    history->Undo();
    EXPECT_EQ(count(), 3u);
    EXPECT_NE(layout->GetBlockById(zone->GetId()), nullptr);
}

TEST_F(Tables, GiveTheContentsOfCellsTheirRegions) {
    columns.Add(50);
    IBlock& block = cells.GetAt(1)->GetBlock();
    const auto zone = CreateBlockImpl(HandwrittenZone, CGuidBasedIdentifier::Create());
    zone->SetRegion({{80, 80, 90, 90}});
    block.AsBlockCollection().Add(*zone);
    // The grid decides the region of a cell, so a smaller rectangle does not shrink it, and the
    // zone at 80 stays although it lies outside that rectangle.
    block.SetRegion({{60, 0, 70, 10}});
    EXPECT_EQ(block.GetRegion().GetBoundingRect(), (VObj::CRect{50, 0, 100, 100}));
    EXPECT_EQ(block.AsBlockCollection().GetCount(), 1);
    // The right edge of the table gives way and the root grows with it. On the left the line at 50
    // holds, since another cell lies beyond it.
    block.SetRegion({{0, 0, 200, 100}});
    EXPECT_EQ(block.GetRegion().GetBoundingRect(), (VObj::CRect{50, 0, 200, 100}));
    EXPECT_EQ(layout->GetRootContainer().GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 200, 100}));
    history->Undo();
    EXPECT_EQ(table.GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 100, 100}));
}

TEST_F(Tables, StayAsTheyAreWhenAZoneBesideThemComesBack) {
    const auto zone = CreateBlockImpl(HandwrittenZone, CGuidBasedIdentifier::Create());
    zone->SetRegion({{80, 80, 90, 90}});
    IBlockCollection& zones = cells.GetAt(0)->GetBlock().AsBlockCollection();
    zones.Add(*zone);
    table.SetRegion({{0, 0, 60, 60}});
    zones.DeleteAll();
    // The zone lies outside the smaller table. Bringing it back must not stretch the table to 90,
    // or undo would change more than the deletion did.
    history->Undo();
    EXPECT_EQ(zones.GetCount(), 1);
    EXPECT_EQ(table.GetRegion().GetBoundingRect(), (VObj::CRect{0, 0, 60, 60}));
}

TEST_F(Tables, KeepForUndoOnlyWhatEditsReplace) {
    table.SetGrid({50}, {30, 60}, nullptr);
    history->BeginGroup();
    const auto last = [&] { return dynamic_cast<const CTableBlockUndoEvent*>(history->GetLastEventInGroup()); };
    cells.MergeCells({0, 0, 2, 1});
    EXPECT_TRUE(last()->Includes(GridRect{0, 0, 2, 1}));
    EXPECT_FALSE(last()->Includes(GridRect{0, 0, 3, 1}));
    columns.Delete(1);
    // Kept for comparison: while later edits add no event of their own, last() returns this same
    // pointer, so this event has to be enough to undo them too.
    const auto* const whole = last();
    EXPECT_TRUE(whole->Includes({}));
    // What comes after is kept already.
    cells.SplitCells({0, 0, 2, 1});
    cells.GetAt(0)->SetSegmentationType(2);
    columns.GetAt(1)->SetPosition(70);
    EXPECT_EQ(last(), whole);
    history->EndGroup();
    history->Undo();
    EXPECT_EQ(columns.GetPositions(), (VObj::CArray<int32_t>{0, 30, 60, 100}));
    EXPECT_EQ(cells.GetCount(), 6);
}

TEST_F(Tables, LetListenersEditThemBeforehandOnly) {
    columns.Add(50);
    Listen();
    // The cell that was to be changed is no longer there.
    const VObj::CPtr<CTableCell> cell(cells.GetAt(0));
    bool hasAnswered = false;
    // Answers the first notice alone. The merge sends notices that come back here, and without the
    // flag it would be started again from within itself.
    journal.answer = [&](const std::string&) {
        if (!std::exchange(hasAnswered, true)) {
            cells.MergeCells({0, 0, 2, 1});
        }
    };
    // The merge happens in the notice before the change, so the change then finds its cell without
    // a table and is refused.
    EXPECT_INTERNAL_ERROR(cell->SetBlockType(Barcode));
    EXPECT_EQ(cells.GetCount(), 1);
    EXPECT_EQ(cell->GetTable(), nullptr);
    EXPECT_INTERNAL_ERROR(cell->SetSegmentationType(2));

    // This notice comes in the middle of an edit, when the new line is in but the edit has not
    // ended, so a second edit is refused.
    journal.answer = [&](const std::string& entry) {
        if (entry == "insert y 1") {
            columns.Delete(1);
        }
    };
    EXPECT_INTERNAL_ERROR(rows.Add(50));
    EXPECT_TRUE(table.IsValid());
    journal.answer = [](const std::string&) {};
    while (history->CanUndo()) {
        history->Undo();
    }
    EXPECT_THAT(GetCellRects(), ElementsAre(GridRect{0, 0, 1, 1}));
    EXPECT_EQ(rows.GetCount(), 2);
}

TEST_F(Tables, AreHeldByNothingThatBelongedToThem) {
    columns.Add(50);
    // The pointers keep these objects alive after the table is deleted. Each edit through them
    // must then be refused, as there is no table left to apply it to.
    const VObj::CPtr<CTableCells> heldCells(&cells);
    const VObj::CPtr<CTableCell> heldCell(cells.GetAt(0));
    const VObj::CPtr<CTableSeparators> heldColumns(&columns);
    const VObj::CPtr<CTableSeparator> heldColumn(columns.GetAt(1));
    const VObj::CPtr<IBlock> heldBlock(&heldCell->GetBlock());
    layout->GetRootContainer().DeleteAll();
    EXPECT_EQ(heldCells->GetTable(), nullptr);
    EXPECT_EQ(heldCell->GetTable(), nullptr);
    EXPECT_EQ(heldBlock->GetParentBlock(), nullptr);
    EXPECT_INTERNAL_ERROR(heldCells->MergeCells({0, 0, 2, 1}));
    EXPECT_INTERNAL_ERROR(heldCell->SetBlockType(Text));
    EXPECT_INTERNAL_ERROR(heldColumns->Add(70));
    EXPECT_INTERNAL_ERROR(heldColumn->SetPosition(70));
    while (history->CanUndo()) {
        history->Undo();
    }
    EXPECT_EQ(layout->GetRootContainer().GetAt(0)->AsTableBlock().GetCells().GetCount(), 1);
}

TEST_F(Tables, KeepTheObjectsThatARecordNames) {
    table.SetGrid({50}, {50}, nullptr);
    const VObj::CBytes bytes = VObj::StoredBytes(table);
    const VObj::CPtr<CTableCell> cell(cells.GetAt(3));
    const VObj::CPtr<IBlock> block(&cell->GetBlock());
    // Cell 0 now has another block than the one the record names, so loading exchanges it. In cell
    // 3 just the flags differ, so loading keeps both objects and sets the flags back to 0.
    cells.GetAt(0)->SetBlockType(Barcode);
    block->SetFlags(7);
    Listen();
    VObj::LoadStoredBytes(table, bytes, u"table");
    EXPECT_THAT(journal.Take(), ElementsAre("before structure", "block 0", "after structure"));
    EXPECT_EQ(cells.GetAt(3), cell.Get());
    EXPECT_EQ(&cell->GetBlock(), block.Get());
    EXPECT_EQ(block->GetFlags(), 0u);
    VObj::LoadStoredBytes(table, bytes, u"table");
    EXPECT_THAT(journal.Take(), ElementsAre());
}

/// Large tables of merged cells would otherwise take the time and memory of all their places.
TEST_F(Tables, LoadLargeCellsWithoutDividingThem) {
    // Stores a grid of nine places with the given merges, brings the table back to one cell and
    // loads the record into it. The journal listens to the loading alone, so it is removed before
    // the next grid is built.
    const auto load = [&](const std::vector<GridRect>& merged) {
        table.SetGrid({30, 60}, {30, 60}, nullptr);
        std::ranges::for_each(merged, [&](const GridRect& rect) { cells.MergeCells(rect); });
        const VObj::CBytes bytes = VObj::StoredBytes(table);
        const auto rects = GetCellRects();
        table.SetGrid({}, {}, nullptr);
        Listen();
        VObj::LoadStoredBytes(table, bytes, u"table");
        table.RemoveListener(static_cast<ITableBlockNotification&>(journal));
        table.RemoveListener(static_cast<IBlockNotification&>(journal));
        EXPECT_EQ(GetCellRects(), rects);
    };
    // Four lines go in without a split or merge notice, though they make nine places: the one cell
    // simply covers them all.
    load({{0, 0, 3, 3}});
    EXPECT_THAT(journal.Take(), ElementsAre("before structure", "insert x 1", "insert x 2", "insert y 1", "insert y 2",
                                            "block 0", "after structure"));
    load({{0, 0, 2, 1}, {2, 0, 3, 2}, {1, 2, 3, 3}, {0, 1, 1, 3}});  // no line goes through
}

TEST_F(Tables, MendSegmentationsThatDoNotFit) {
    columns.Add(50);
    // The setters check the range of a value, not whether type and parameter fit each other. So
    // these two calls pass and leave the table invalid, while 4 and -2 are refused at once.
    // Copying puts back the defaults, 0 and -1.
    cells.GetAt(0)->SetSegmentationType(1);
    cells.GetAt(1)->SetSegmentationParameter(5);
    EXPECT_FALSE(table.IsValid());
    EXPECT_INTERNAL_ERROR(cells.GetAt(0)->SetSegmentationType(4));
    EXPECT_INTERNAL_ERROR(cells.GetAt(0)->SetSegmentationParameter(-2));
    const auto copy = VObj::Make<CLayout>();
    VObj::CopyObject(*layout, *copy);
    const ITableCells& copies = copy->GetBlockById(table.GetId())->AsTableBlock().GetCells();
    EXPECT_EQ(copies.GetAt(0)->GetSegmentationType(), 0);
    EXPECT_EQ(copies.GetAt(1)->GetSegmentationParameter(), -1);
}

TEST_F(Tables, TakeIdentifiersThatARecordNames) {
    columns.Add(50);
    const VObj::CBytes stored = VObj::StoredBytes(table);
    // Now contents of another table have the identifier, and another cell here.
    const VObj::CPtr<IBlock> block(&cells.GetAt(0)->GetBlock());
    const VObj::CPtr<IBlock> other(&cells.GetAt(1)->GetBlock());
    CTableBlock& otherTable = AddTable(*layout);
    // Changing the kind releases the text block, which the pointer keeps for the other table. The
    // second block is moved likewise and ends up in cell 0, while the record has it in cell 1.
    cells.GetAt(0)->SetBlockType(Barcode);
    otherTable.GetCells().GetAt(0)->SetBlock(*block);
    cells.GetAt(1)->SetBlockType(Barcode);
    cells.GetAt(0)->SetBlock(*other);
    const VObj::CBytes before = VObj::StoredBytes(*layout);
    VObj::LoadStoredBytes(table, stored, u"table");
    EXPECT_EQ(VObj::StoredBytes(table), stored);
    const VObj::CBytes after = VObj::StoredBytes(*layout);
    // Done twice, since a redo must also leave a state that can be undone. Whole layouts are
    // compared because the load takes a block's identifier from the other table as well.
    for (int i = 0; i < 2; ++i) {
        history->Undo();
        EXPECT_EQ(VObj::StoredBytes(*layout), before);
        history->Redo();
        EXPECT_EQ(VObj::StoredBytes(*layout), after);
    }

    const auto expectDamaged = [&](const CGuidBasedIdentifier& replaced, const CGuidBasedIdentifier& replacement) {
        // Writes one identifier over another of the same length, so the record differs in nothing
        // else and has one identifier twice.
        VObj::CBytes damaged = stored;
        const auto id = std::ranges::search(damaged, replaced.Guid().bytes);
        std::ranges::copy(replacement.Guid().bytes, id.begin());
        EXPECT_RAISES(VObj::LoadStoredBytes(table, damaged, u"table"), VObj::ERR_BAD_ARCHIVE);
        EXPECT_RAISES(VObj::LoadStoredBytes(*CreateBlockImpl(Table, table.GetId()), damaged, u"table"),
                      VObj::ERR_BAD_ARCHIVE);
    };
    expectDamaged(other->GetId(), block->GetId());
    expectDamaged(other->GetId(), table.GetId());
    EXPECT_TRUE(table.IsValid());
}

TEST_F(Tables, SurviveDamage) {
    table.SetGrid({}, {30, 60}, CreateBlockImpl(VectorPicture, CGuidBasedIdentifier::Create()).Get());
    cells.MergeCells({0, 0, 2, 1});
    cells.GetAt(0)->SetBlockType(RasterPicture);
    history->Clear();
    const VObj::CBytes stored = VObj::StoredBytes(table);
    const VObj::CBytes before = VObj::StoredBytes(*layout);
    Tests::ExpectSurvivesDamage(stored, [&](VObj::CArchive& archive) {
        // Whatever came of it, the table can be stored and loaded, and the step undone.
        const auto check = [&] {
            VObj::CopyObject(*layout, *VObj::Make<CLayout>());
            while (history->CanUndo()) {
                history->Undo();
            }
            VObj::Verify(VObj::StoredBytes(*layout) == before);
        };
        // The state is checked whether loading succeeds or throws, and the exception is passed on
        // so that the caller still learns of it.
        try {
            table.Serialize(archive);
        } catch (...) {
            check();
            throw;
        }
        check();
    });
    // The same for a table that has no layout while it loads. It joins one afterwards, unless
    // loading threw.
    Tests::ExpectSurvivesDamage(stored, [&](VObj::CArchive& archive) {
        const auto loaded = CreateBlockImpl(Table, CGuidBasedIdentifier::Create());
        loaded->Serialize(archive);
        VObj::Make<CLayout>()->GetRootContainer().Add(*loaded);
    });
}

}  // namespace
}  // namespace Kavari
