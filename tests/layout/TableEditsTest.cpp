/*
 * Each step draws an edit, an undo or a redo from a seeded generator, carries it out on a real
 * table and, if it is an edit, on a plain grid of cell numbers as well, and then compares the two.
 * A listener fed by the table's notifications must arrive at the same cells, and snapshots taken
 * before each edit say what undo and redo have to bring back. Edits that the table must refuse are
 * tried too, and these may change neither side. Table and grid have to agree before an edit
 * starts, because edits pick a cell on the table and look up its contents in the grid by position.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/Tables/TableBlock.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

#include <map>
#include <random>
#include <set>

/// Random edits of a table against a model that only knows which cell each place belongs to.
namespace Kavari {
namespace {

using CNumbers = VObj::CArray<int32_t>;

// What the model and a snapshot both know of a cell, so that their lists can be compared directly.
// Block ids are left out because the model has no blocks; CState keeps them apart.
struct CContents {
    TBlockType type = TBlockType::Text;
    /// The flags of the block; copies have the same.
    uint32_t flags = 0;
    int32_t segmentationType = 0;
    int32_t segmentationParameter = -1;

    // A cell made from another takes over type and flags but starts again with the default
    // segmentation.
    CContents Copy() const { return {type, flags, 0, -1}; }
    auto operator<=>(const CContents&) const = default;
};

// A cell is a number repeated at every place it covers, and that number is its index in cells. The
// places of one cell must form a rectangle, since GetRect gives only the bounds and does not
// notice holes.
struct CModel {
    /// Of all separators, by axis.
    CNumbers positions[2];
    /// The cell at each place, row by row.
    std::vector<std::vector<int>> places;
    // May hold cells that no place names any more, until DropUnusedCells runs. Add only appends,
    // so numbers stay valid in the meantime, but references into the vector may not.
    std::vector<CContents> cells;

    int Add(const CContents& contents) {
        cells.push_back(contents);
        return static_cast<int>(cells.size()) - 1;
    }
    /// Has columns and rows change places, so that what is written for columns does for rows.
    void Turn() {
        // Two rows of three columns become three rows of two. A second turn restores the grid,
        // which On relies on.
        std::vector<std::vector<int>> turned(places[0].size(), std::vector<int>(places.size()));
        for (std::size_t y = 0; y < places.size(); ++y) {
            for (std::size_t x = 0; x < places[0].size(); ++x) {
                turned[x][y] = places[y][x];
            }
        }
        places = turned;
        std::swap(positions[0], positions[1]);
    }
    // The edit runs on the turned grid when the axis is Y, so it must use positions[0] and column
    // numbers whatever the axis is. Turning back afterwards leaves the caller's view unchanged.
    template <class Edit>
    void On(EAxis axis, Edit&& edit) {
        axis == EAxis::Y ? Turn() : void();
        edit();
        axis == EAxis::Y ? Turn() : void();
    }
    GridRect GetRect(int cell) const {
        // The start is inside out, so the first place found sets all four edges. A number that is
        // nowhere in the grid returns this start value.
        GridRect rect{INT32_MAX, INT32_MAX, 0, 0};
        for (int32_t y = 0; y < static_cast<int32_t>(places.size()); ++y) {
            for (int32_t x = 0; x < static_cast<int32_t>(places[0].size()); ++x) {
                if (At(x, y) == cell) {
                    rect = {std::min(rect.left, x), std::min(rect.top, y), std::max(rect.right, x + 1),
                            std::max(rect.bottom, y + 1)};
                }
            }
        }
        return rect;
    }
    int& At(int32_t x, int32_t y) { return places[static_cast<std::size_t>(y)][static_cast<std::size_t>(x)]; }
    int At(int32_t x, int32_t y) const { return const_cast<CModel*>(this)->At(x, y); }
    void Fill(const GridRect& rect, int cell) {
        for (int32_t y = rect.top; y < rect.bottom; ++y) {
            std::fill_n(&At(rect.left, y), rect.right - rect.left, cell);
        }
    }
    // Renumbers the cells in the order in which they first appear, so that those left behind by
    // merges and splits do not pile up over thousands of steps. Places 5, 5, 2 become 0, 0, 1.
    void DropUnusedCells() {
        std::vector<CContents> used;
        std::map<int, int> numbers;
        for (auto& row : places) {
            for (int& cell : row) {
                // A cell met before keeps the number it got then, so its contents go into the new
                // list once, however many places it covers.
                const auto [number, isNew] = numbers.try_emplace(cell, static_cast<int>(used.size()));
                isNew ? used.push_back(cells[static_cast<std::size_t>(cell)]) : void();
                cell = number->second;
            }
        }
        cells = used;
    }
    // Adding or removing a separator resets the segmentation of the whole table, not just of the
    // cells it touches.
    void ForgetSegmentation() {
        for (CContents& contents : cells) {
            contents = contents.Copy();
        }
    }

    // The merged cell is a new one with the type and flags of the top left cell. The rectangle
    // must not cut through a cell, or the rest of that cell would keep the old number in a shape
    // that is no rectangle.
    void Merge(const GridRect& rect) {
        Fill(rect, Add(cells[static_cast<std::size_t>(At(rect.left, rect.top))].Copy()));
    }
    // Breaks up every larger cell that the rectangle touches into one cell per place, including
    // the places outside the rectangle. The separators stay as they are.
    void Split(const GridRect& rect) {
        for (int32_t i = 0; i < (rect.right - rect.left) * (rect.bottom - rect.top); ++i) {
            // Walks the rectangle row by row: with a width of 3, i = 5 is the third column of the
            // second row.
            const int cell = At(rect.left + i % (rect.right - rect.left), rect.top + i / (rect.right - rect.left));
            const GridRect place = GetRect(cell);
            // This also passes over the places of a cell that an earlier round has already broken
            // up.
            if (place.right - place.left == 1 && place.bottom - place.top == 1) {
                continue;
            }
            for (int32_t y = place.top; y < place.bottom; ++y) {
                for (int32_t x = place.left; x < place.right; ++x) {
                    At(x, y) = Add(cells[static_cast<std::size_t>(cell)].Copy());
                }
            }
        }
    }
    // Cuts each cell that the position runs through in two; the left part keeps its number and the
    // right part is a new cell. The position must lie strictly between the outer separators,
    // otherwise there is no column to its left to cut. With positions 0, 500, 1000, adding 200
    // turns a row 0, 0 into 0, 1, 1.
    void AddColumn(int32_t position) {
        const auto next = std::ranges::upper_bound(positions[0], position);
        const auto index = next - positions[0].begin();
        positions[0].insert(next, position);
        // From the cut cell to its right half, so that a cell of several rows gets one new half
        // and not one for each row.
        std::map<int, int> halves;
        for (auto& row : places) {
            const int left = row[static_cast<std::size_t>(index) - 1];
            const auto [half, isNew] = halves.try_emplace(left);
            half->second = isNew ? Add(cells[static_cast<std::size_t>(left)].Copy()) : half->second;
            // The columns behind the new one belong to the second half as well.
            std::replace(row.begin() + index, row.end(), left, half->second);
            // Has to come after the replacement, as index still means the old column behind the
            // cut there.
            row.insert(row.begin() + index, half->second);
        }
        ForgetSegmentation();
    }
    // Erases the separator and the column to its right, so the column to its left grows over the
    // space. A cell that lay only in the erased column is gone; a wider one keeps its other
    // columns.
    void RemoveColumn(int32_t separator) {
        positions[0].erase(positions[0].begin() + separator);
        for (auto& row : places) {
            row.erase(row.begin() + separator);
        }
        ForgetSegmentation();
    }
    /// Joins two neighbours of the same height.
    bool Join(int32_t separator, int32_t y) {
        const GridRect left = GetRect(At(separator - 1, y));
        const GridRect right = GetRect(At(separator, y));
        // Both sides may already be one cell, for instance when an earlier row has joined them;
        // that counts as no join, which keeps MergeColumns from taking it for a change.
        const bool areAlike = left != right && left.top == right.top && left.bottom == right.bottom;
        if (areAlike) {
            Fill(right, At(separator - 1, y));
        }
        return areAlike;
    }
    // Neighbours of equal height become one cell with the contents of the left one. Where heights
    // differ, nothing is joined and RemoveColumn lets the left cells take over the column. With
    // positions 0, 400, 1000 and a row 0, 1, deleting separator 1 leaves 0, 1000 and the row 0.
    void DeleteColumn(int32_t separator) {
        for (int32_t y = 0; y < static_cast<int32_t>(places.size()); ++y) {
            Join(separator, y);
        }
        RemoveColumn(separator);
    }
    // Joins what can be joined among the columns from first up to but not including last, then
    // drops the separators in between that no longer part any cells. A range of one column or none
    // has no inner separator and changes nothing.
    void MergeColumns(int32_t first, int32_t last) {
        bool isMerged = false;
        for (int32_t separator = first + 1; separator < last; ++separator) {
            for (int32_t y = 0; y < static_cast<int32_t>(places.size()); ++y) {
                if (Join(separator, y)) {
                    // The joined cell has the number of the left one, so only its segmentation has
                    // to be reset.
                    CContents& contents = cells[static_cast<std::size_t>(At(separator, y))];
                    contents = contents.Copy();
                    isMerged = true;
                }
            }
        }
        // Goes backwards because removing a column shifts the ones behind it. Without a join
        // nothing is removed, even if an earlier merge had left a separator that parts no cells.
        for (int32_t separator = last - 1; isMerged && separator > first; --separator) {
            const auto isInCell = [&](const auto& row) {
                return row[static_cast<std::size_t>(separator)] == row[static_cast<std::size_t>(separator) - 1];
            };
            if (std::ranges::all_of(places, isInCell)) {
                RemoveColumn(separator);
            }
        }
    }

    /// The cells in order, as the table should have them.
    std::vector<std::pair<GridRect, CContents>> GetCells() const {
        std::vector<std::pair<GridRect, CContents>> found;
        for (int32_t y = 0; y < static_cast<int32_t>(places.size()); ++y) {
            for (int32_t x = 0; x < static_cast<int32_t>(places[0].size()); ++x) {
                const GridRect rect = GetRect(At(x, y));
                // Only the top left place of a cell counts, so each cell is listed once, ordered
                // by its top row and then by its left column. The table's own cells are compared
                // in this order.
                if (rect.left == x && rect.top == y) {
                    found.emplace_back(rect, cells[static_cast<std::size_t>(At(x, y))]);
                }
            }
        }
        return found;
    }
};

/// Keeps up with a table by what it hears alone, as the texts of a page do.
class CTableMirror final : public ITableBlockNotification, public IBlockNotification {
public:
    using CCells = std::map<std::pair<int32_t, int32_t>, std::pair<GridRect, CGuidBasedIdentifier>>;

    // The table has to consist of a single cell at this point, since only cell 0 is read from it;
    // later cells are learnt from notifications. The casts choose between the two listener
    // interfaces, both of which this class implements.
    explicit CTableMirror(CTableBlock& mirrored) : table(mirrored) {
        table.AddListener(static_cast<ITableBlockNotification&>(*this), 0);
        table.AddListener(static_cast<IBlockNotification&>(*this), 0);
        Listen();
        Put(0);
    }

    void OnCellBlockChanged(ITableBlock&, int32_t cell, IBlock& previous) override {
        const GridRect rect = table.GetCells().GetAt(cell)->GetGridRect();
        // The mirror must still hold the block that is being replaced, which shows that no earlier
        // change went unheard.
        EXPECT_EQ(cells[(Corner(rect))].second, previous.GetId());
        Put(cell);
    }
    void OnVerticalSeparatorInserted(ITableBlock&, int32_t separator) override { Renumber(EAxis::X, separator, 1); }
    void OnHorizontalSeparatorInserted(ITableBlock&, int32_t separator) override { Renumber(EAxis::Y, separator, 1); }
    void OnVerticalSeparatorRemoved(ITableBlock&, int32_t separator) override { Renumber(EAxis::X, separator, -1); }
    void OnHorizontalSeparatorRemoved(ITableBlock&, int32_t separator) override { Renumber(EAxis::Y, separator, -1); }
    void OnCellsMerged(ITableBlock&, int32_t cell) override {
        const GridRect rect = table.GetCells().GetAt(cell)->GetGridRect();
        // Whatever lies within the merged cell is dropped before it is put in. At least one entry
        // must go, or the mirror had lost track of that area.
        EXPECT_GE(std::erase_if(cells, [&](const auto& present) { return rect.IncludesRect(present.second.first); }),
                  1u);
        Put(cell);
    }
    void OnCellSplitVertically(ITableBlock&, int32_t first, int32_t second, int32_t separator) override {
        Split(EAxis::X, first, second, separator);
    }
    void OnCellSplitHorizontally(ITableBlock&, int32_t first, int32_t second, int32_t separator) override {
        Split(EAxis::Y, first, second, separator);
    }

    void OnBeforeStructureChange(IBlock&) override {
        // Structure changes must not be nested: the flag has to be false here and true in
        // OnStructureChanged.
        EXPECT_FALSE(std::exchange(isChanging, true));
        // The nested blocks may be others after the change, so listening stops on the old ones
        // here and starts afresh on those present afterwards.
        for (std::size_t i = 0; i < table.GetNestedCount(); ++i) {
            table.GetNested(i).RemoveListener(*this);
        }
    }
    void OnStructureChanged(IBlock&) override {
        EXPECT_TRUE(std::exchange(isChanging, false));
        Listen();
    }
    void OnRegionChanged(IBlock& block, const Image::IRegion& previous) override {
        // The mirror also listens to the table itself, whose own region is not kept in regions.
        if (&block != &table) {
            // The previous region that is reported must be the one last seen, so a change that was
            // skipped shows up at the next one.
            EXPECT_EQ(regions[&block], previous.GetBoundingRect());
            regions[&block] = block.GetRegion().GetBoundingRect();
        }
    }

    // The comparison covers the whole map, so a cell that has gone but is still mirrored fails as
    // well as one that is missing. A block that was never listened to gets an empty rectangle from
    // regions and differs from its real one.
    void ExpectIsLikeTable() {
        EXPECT_FALSE(isChanging);
        CCells expected;
        for (int32_t i = 0; i < table.GetCells().GetCount(); ++i) {
            const CTableCell& cell = *table.GetCells().GetAt(i);
            const GridRect rect = cell.GetGridRect();
            expected[Corner(rect)] = {rect, cell.GetBlock().GetId()};
            ASSERT_TRUE(table.GetCellRegion(rect)->IsEqual(cell.GetBlock().GetRegion()));
            ASSERT_EQ(regions[&cell.GetBlock()], cell.GetBlock().GetRegion().GetBoundingRect());
        }
        ASSERT_TRUE(cells == expected);
    }

private:
    CTableBlock& table;
    CCells cells;
    // Keyed by address, which is why Listen clears it: blocks that are gone must not leave entries
    // behind.
    std::map<const IBlock*, VObj::CRect> regions;
    bool isChanging = false;

    // The row comes first, so the map is ordered by row and then by column.
    static std::pair<int32_t, int32_t> Corner(const GridRect& rect) { return {rect.top, rect.left}; }
    void Put(int32_t index) {
        const CTableCell& cell = *table.GetCells().GetAt(index);
        cells[Corner(cell.GetGridRect())] = {cell.GetGridRect(), cell.GetBlock().GetId()};
    }
    void Listen() {
        regions.clear();
        for (std::size_t i = 0; i < table.GetNestedCount(); ++i) {
            table.GetNested(i).AddListener(*this, 0);
            regions[&table.GetNested(i)] = table.GetNested(i).GetRegion().GetBoundingRect();
        }
    }
    // Shifts the edges at or behind the separator. When separator 1 is inserted into a single
    // column, the cell's right edge goes from 1 to 2, so it spans both columns until the split is
    // reported.
    void Renumber(EAxis axis, int32_t separator, int32_t shift) {
        // Even while a notification is being delivered, the grid must have no gaps.
        EXPECT_TRUE(table.GetCells().Describe(table.GetCells().GetGridRect()).IsWhole());
        CCells renumbered;
        // Takes copies and fills a new map, because the corner is the key and changes along with
        // the edges.
        for (auto [corner, cell] : cells) {
            for (const auto edge : {BeginOn(axis), EndOn(axis)}) {
                cell.first.*edge += cell.first.*edge >= separator ? shift : 0;
            }
            renumbered[Corner(cell.first)] = cell;
        }
        cells = renumbered;
    }
    // Puts the two halves together again and expects the mirror to hold exactly that cell. The
    // first half lies at the same corner, so putting it in overwrites the old entry.
    void Split(EAxis axis, int32_t first, int32_t second, int32_t separator) {
        EXPECT_TRUE(table.GetCells().Describe(table.GetCells().GetGridRect()).IsWhole());
        GridRect whole = table.GetCells().GetAt(first)->GetGridRect();
        EXPECT_EQ(whole.*EndOn(axis), separator);
        whole.*EndOn(axis) = table.GetCells().GetAt(second)->GetGridRect().*EndOn(axis);
        EXPECT_EQ(cells[Corner(whole)].first, whole);
        Put(first);
        Put(second);
    }
};

/// All that can be seen of a table.
struct CState {
    CNumbers positions[2];
    std::vector<std::pair<GridRect, CContents>> cells;
    CNumbers segments[2];
    // Compared only between snapshots: undo and redo have to bring back blocks with the same ids,
    // not just equal contents. The same goes for segments, which the model does not know either.
    std::vector<CGuidBasedIdentifier> ids;

    explicit CState(CTableBlock& table) {
        for (const EAxis axis : Axes) {
            positions[static_cast<int>(axis)] = table.GetSeparators(axis).GetPositions();
        }
        const CTableGridPart part = table.GetCells().Describe(table.GetCells().GetGridRect());
        std::ranges::copy(part.segments, segments);
        for (int32_t i = 0; i < table.GetCells().GetCount(); ++i) {
            const CTableCell& cell = *table.GetCells().GetAt(i);
            cells.emplace_back(cell.GetGridRect(),
                               CContents{cell.GetBlock().GetType(), cell.GetBlock().GetFlags(),
                                         cell.GetSegmentationType(), cell.GetSegmentationParameter()});
            ids.push_back(cell.GetBlock().GetId());
        }
    }
    bool operator==(const CState&) const = default;
};

class TableEdits : public testing::TestWithParam<uint32_t> {
protected:
    using CStep = std::pair<CModel, CState>;

    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    const VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
    VObj::CPtr<CTableBlock> table;
    // Has to match the table that the constructor builds: one cell of type VectorPicture, from 0
    // to 1000 on both axes.
    CModel model{{{0, 1000}, {0, 1000}}, {{0}}, {{TBlockType::VectorPicture}}};
    // One entry for each step the history can undo, the latest at the back; undone is the same for
    // redo.
    std::vector<CStep> done;
    std::vector<CStep> undone;
    // The standard fixes the sequence of this generator for a given seed, so a failing seed and
    // step can be repeated.
    std::mt19937 random{GetParam()};

    TableEdits() {
        const auto made = CreateBlockImpl(TBlockType::Table, CGuidBasedIdentifier::Create());
        made->SetRegion({{0, 0, 1000, 1000}});
        made->AsTableBlock().GetCells().GetAt(0)->SetBlockType(TBlockType::VectorPicture);
        table = VObj::As<CTableBlock>(VObj::CPtr<IBlock>(&layout->GetRootContainer().Add(*made)));
        // Attached last, so that building the table is no step and the history starts out empty,
        // like done.
        layout->SetUndoManager(history.Get());
    }
    // The history is declared after the layout and so is let go of first; the layout has to be
    // detached from it before that.
    ~TableEdits() override { layout->ResetUndoManager(); }

    // From 0 to limit - 1. The limit must be above zero.
    int32_t Random(int32_t limit) { return static_cast<int32_t>(random() % static_cast<uint32_t>(limit)); }
    EAxis RandomAxis() { return Axes[Random(2)]; }
    CTableCells& Cells() { return table->GetCells(); }
    CTableCell& RandomCell() { return *Cells().GetAt(Random(Cells().GetCount())); }
    // Found by the cell's top left place. The reference is good only until the model adds a cell
    // or is replaced.
    CContents& ContentsOf(const CTableCell& cell) {
        return model.cells[static_cast<std::size_t>(model.At(cell.GetGridRect().left, cell.GetGridRect().top))];
    }
    // Lies within the grid and covers one to three columns and rows. With five columns and left at
    // 3, the width is 1 or 2.
    GridRect RandomRect() {
        const GridRect whole = Cells().GetGridRect();
        const int32_t left = Random(whole.right);
        const int32_t top = Random(whole.bottom);
        return {left, top, left + 1 + Random(std::min(3, whole.right - left)),
                top + 1 + Random(std::min(3, whole.bottom - top))};
    }

    // Each edit changes the table and the model

    void AddSeparator() {
        const EAxis axis = RandomAxis();
        CTableSeparators& separators = table->GetSeparators(axis);
        const CNumbers positions = separators.GetPositions();
        // Reaches a little past both ends: for 0 to 1000 it gives -2 to 1001, so the outer
        // separators and positions beyond them are tried too.
        const int32_t position = positions.front() - 2 + Random(positions.back() - positions.front() + 4);
        // Keeps an axis to five separators at most, since the model scans the whole grid for each
        // lookup.
        if (separators.GetCount() > 4) {
            return;
        }
        if (position <= positions.front() || position >= positions.back() ||
            std::ranges::count(positions, position) > 0) {
            EXPECT_INTERNAL_ERROR(separators.Add(position));
            return;
        }
        EXPECT_EQ(separators.GetPosition(separators.Add(position)), position);
        model.On(axis, [&] { model.AddColumn(position); });
    }
    void DeleteSeparator() {
        const EAxis axis = RandomAxis();
        CTableSeparators& separators = table->GetSeparators(axis);
        const int32_t index = Random(separators.GetCount());
        if (!separators.IsInner(index)) {
            EXPECT_INTERNAL_ERROR(separators.Delete(index));
            return;
        }
        separators.Delete(index);
        model.On(axis, [&] { model.DeleteColumn(index); });
    }
    void MoveSeparator() {
        const EAxis axis = RandomAxis();
        CTableSeparators& separators = table->GetSeparators(axis);
        const int32_t index = Random(separators.GetCount());
        CTableSeparator& separator = *separators.GetAt(index);
        const int32_t position = separator.GetPosition() - 100 + Random(200);
        CNumbers& positions = model.positions[static_cast<int>(axis)];
        const auto place = positions.begin() + index;
        if (position == *place) {
            return;
        }
        // The check for an inner separator comes first because an outer one lacks a neighbour on
        // one side, which must not be read. Moving onto a neighbour is refused just like moving
        // past it.
        if (!separators.IsInner(index) || position <= *(place - 1) || position >= *(place + 1)) {
            EXPECT_INTERNAL_ERROR(separator.SetPosition(position));
            return;
        }
        separator.SetPosition(position);
        *place = position;
    }
    void MergeCells() {
        const GridRect rect = RandomRect();
        // Overlaps the rectangle without lying wholly inside it. A cell in columns 0 to 2 is cut
        // by a rectangle from 1 to 3, since they share column 1.
        const auto isCut = [&](const auto& cell) {
            const GridRect& place = cell.first;
            return !rect.IncludesRect(place) && std::max(rect.left, place.left) < std::min(rect.right, place.right) &&
                   std::max(rect.top, place.top) < std::min(rect.bottom, place.bottom);
        };
        // A rectangle that is exactly one cell cannot be merged according to CanMergeCells, yet
        // MergeCells must accept it and change nothing.
        const bool isOne = model.GetRect(model.At(rect.left, rect.top)) == rect;
        if (std::ranges::any_of(model.GetCells(), isCut)) {
            EXPECT_FALSE(Cells().CanMergeCells(rect));
            EXPECT_INTERNAL_ERROR(Cells().MergeCells(rect));
            return;
        }
        EXPECT_EQ(Cells().CanMergeCells(rect), !isOne);
        Cells().MergeCells(rect);
        isOne ? void() : model.Merge(rect);
    }
    void SplitCells() {
        const GridRect rect = RandomRect();
        Cells().SplitCells(rect);
        model.Split(rect);
    }
    void MergeAlong() {
        const EAxis axis = RandomAxis();
        const int32_t first = Random(table->GetSeparators(axis).GetCount());
        // May equal first or be just one more, so ranges with nothing to merge are tried as well
        // and must be accepted.
        const int32_t last = std::min(first + Random(4), table->GetSeparators(axis).GetIntervalCount());
        axis == EAxis::X ? Cells().MergeColumns(first, last) : Cells().MergeRows(first, last);
        model.On(axis, [&] { model.MergeColumns(first, last); });
    }
    void SetSegments() {
        const EAxis axis = RandomAxis();
        const int32_t index = Random(table->GetSeparators(axis).GetCount());
        CTableSeparator& separator = *table->GetSeparators(axis).GetAt(index);
        const int32_t begin = Random(static_cast<int32_t>(separator.GetSegments().size()));
        const int32_t end = begin + 1 + Random(static_cast<int32_t>(separator.GetSegments().size()) - begin);
        const int32_t kind = Random(5);
        CNumbers expected = separator.GetSegments();
        const std::span changed(expected.begin() + begin, expected.begin() + end);
        // Type 1 and the other types cannot be exchanged for one another. With segments 0, 1, 2,
        // setting type 3 on the first two is refused because of the second, while the third alone
        // can be set.
        const auto isOther = [&](int32_t present) { return (present == 1) != (kind == 1); };
        if (std::ranges::any_of(changed, isOther)) {
            EXPECT_INTERNAL_ERROR(separator.SetSegmentType(kind, {begin, end}));
        } else {
            separator.SetSegmentType(kind, {begin, end});
            std::ranges::fill(changed, kind);
        }
        // The model has no segments, so they are checked here. After a refusal the whole range
        // must be as before, including the segments that would have allowed the change.
        EXPECT_EQ(separator.GetSegments(), expected);
    }
    void SetSegmentation() {
        CTableCell& cell = RandomCell();
        CContents& contents = ContentsOf(cell);
        if (Random(2) == 0) {
            // May be the value the cell already has; Edit then sees equal snapshots and expects no
            // step in the history.
            contents.segmentationType = Random(4);
            cell.SetSegmentationType(contents.segmentationType);
        } else {
            contents.segmentationParameter = Random(4) - 1;
            cell.SetSegmentationParameter(contents.segmentationParameter);
        }
    }
    void SetBlock() {
        CTableCell& cell = RandomCell();
        CContents& contents = ContentsOf(cell);
        const auto type = static_cast<TBlockType>(Random(5));
        const auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        if (type == TBlockType::Table) {
            CTableCell& other = RandomCell();
            // Both kinds of block must be refused: a new table, and a block that already belongs
            // to another cell of this table.
            EXPECT_INTERNAL_ERROR(cell.SetBlock(&other == &cell ? *block : other.GetBlock()));
            return;
        }
        contents.type = type;
        contents.flags = static_cast<uint32_t>(Random(1000));
        if (Random(2) == 0) {
            // SetBlockType puts in a block without flags, even if the type is the one the cell
            // had. The segmentation stays in both branches.
            contents.flags = 0;
            cell.SetBlockType(type);
        } else {
            block->SetFlags(contents.flags);
            cell.SetBlock(*block);
            EXPECT_EQ(cell.GetBlock().GetId(), block->GetId());
        }
    }
    void SetFlags() {
        CTableCell& cell = RandomCell();
        ContentsOf(cell).flags = static_cast<uint32_t>(Random(1000));
        cell.GetBlock().SetFlags(ContentsOf(cell).flags);
    }
    void SetGrid() {
        CNumbers inner[2];
        for (const EAxis axis : Axes) {
            const CNumbers positions = table->GetSeparators(axis).GetPositions();
            for (int32_t i = Random(3); i > 0; --i) {
                // Strictly between the outer separators: from 0 to 1000 it gives 1 to 999. The
                // positions may come in any order, as AddColumn finds the place for each.
                inner[static_cast<int>(axis)].push_back(positions.front() + 1 +
                                                        Random(positions.back() - positions.front() - 1));
            }
        }
        auto& [vertical, horizontal] = inner;
        // The same position twice on one axis is refused. A set drops duplicates, so it is smaller
        // than the list if there are any.
        if (std::set(vertical.begin(), vertical.end()).size() < vertical.size() ||
            std::set(horizontal.begin(), horizontal.end()).size() < horizontal.size()) {
            EXPECT_INTERNAL_ERROR(table->SetGrid(horizontal, vertical, nullptr));
            return;
        }
        // One that the edit removes may come back as a copy.
        const VObj::CPtr<IBlock> source(Cells().GetCount() > 1 && Random(2) == 0 ? &RandomCell().GetBlock() : nullptr);
        const bool isOneCell = horizontal.empty() && vertical.empty();
        // Without a source the type comes from the bottom right cell. Its flags survive only if
        // the new grid is a single cell; with more cells they become 0.
        CContents contents = model.cells[static_cast<std::size_t>(model.places.back().back())].Copy();
        if (source) {
            contents = {source->GetType(), source->GetFlags(), 0, -1};
        } else if (!isOneCell) {
            contents.flags = 0;
        }
        table->SetGrid(horizontal, vertical, source.Get());
        // Starts again from a single cell within the old bounds and cuts it at each position, so
        // that every new cell inherits the same contents.
        model = {{{model.positions[0].front(), model.positions[0].back()},
                  {model.positions[1].front(), model.positions[1].back()}},
                 {{0}},
                 {contents}};
        for (const EAxis axis : Axes) {
            for (const int32_t position : inner[static_cast<int>(axis)]) {
                model.On(axis, [&] { model.AddColumn(position); });
            }
        }
    }
    void SetRegion() {
        const VObj::CRect old = table->GetRegion().GetBoundingRect();
        VObj::CRect rect = old;
        if (Random(2) == 0) {
            const int32_t x = Random(100) - 50;
            const int32_t y = Random(100) - 50;
            rect = {old.left + x, old.top + y, old.right + x, old.bottom + y};
        } else {
            rect = {old.left + Random(200) - 100, old.top + Random(200) - 100, old.right + Random(200) - 100,
                    old.bottom + Random(200) - 100};
        }
        // Keeps the table from shrinking bit by bit until no room is left for separators.
        if (rect.right - rect.left < 300 || rect.bottom - rect.top < 300) {
            rect = {0, 0, 1000, 1000};
        }
        // Judged by size alone. If the size is the same, the inner separators move along with the
        // table; otherwise they stay where they are and those no longer inside are deleted.
        const bool isMoved =
            rect.right - rect.left == old.right - old.left && rect.bottom - rect.top == old.bottom - old.top;
        table->SetRegion({rect});
        // The order matters when separators go on both axes, because whether two cells join
        // depends on the rows already removed.
        for (const EAxis axis : {EAxis::Y, EAxis::X}) {
            model.On(axis, [&] {
                CNumbers& positions = model.positions[0];
                const int32_t begin = rect.*BeginOn(axis);
                // From the last inner separator to the first, so that a deletion does not shift
                // those still to be looked at. With 0, 100, 1000 and a new start at 150, separator
                // 1 goes and the left cell's contents survive.
                for (int32_t i = static_cast<int32_t>(positions.size()) - 2; i > 0; --i) {
                    int32_t& position = positions[static_cast<std::size_t>(i)];
                    position += isMoved ? begin - old.*BeginOn(axis) : 0;
                    if (position <= begin || position >= rect.*EndOn(axis)) {
                        model.DeleteColumn(i);
                    }
                }
                positions.front() = begin;
                positions.back() = rect.*EndOn(axis);
            });
        }
    }

    void Edit() {
        using CEdit = void (TableEdits::*)();
        // Edits listed twice come up twice as often. The choice below relies on the first entry
        // adding a separator and on number 14 being SetGrid, so the order must be kept.
        static constexpr CEdit edits[] = {
            &TableEdits::AddSeparator,  &TableEdits::AddSeparator,    &TableEdits::DeleteSeparator,
            &TableEdits::MoveSeparator, &TableEdits::MergeCells,      &TableEdits::MergeCells,
            &TableEdits::SplitCells,    &TableEdits::MergeAlong,      &TableEdits::SetSegments,
            &TableEdits::SetFlags,      &TableEdits::SetSegmentation, &TableEdits::SetSegmentation,
            &TableEdits::SetBlock,      &TableEdits::SetRegion,       &TableEdits::SetGrid,
        };
        const CStep before{model, CState(*table)};
        // That of a new grid is too strong to come as often as the others.
        const int32_t kind = Random(static_cast<int32_t>(std::size(edits)));
        (this->*edits[kind == 14 && Random(4) != 0 ? 0 : kind])();
        model.DropUnusedCells();
        // Only an edit that changed something visible counts as a step, and it makes everything
        // undone unreachable. If the history recorded an edit without effect, the next undo would
        // not match its snapshot.
        if (!(CState(*table) == before.second)) {
            done.push_back(before);
            undone.clear();
        }
    }
    // Undo goes from done to undone and redo the other way round. With nothing to travel to, the
    // step is still taken and must leave the table as it is.
    void Travel(std::vector<CStep>& from, std::vector<CStep>& to, void (Undo::CUndoManager::*step)()) {
        if (from.empty()) {
            (*history.*step)();
            return;
        }
        // The present state has to be saved before the step, as it is what the opposite step must
        // return to.
        to.emplace_back(model, CState(*table));
        (*history.*step)();
        model = from.back().first;
        ASSERT_TRUE(CState(*table) == from.back().second);
        from.pop_back();
    }
    void UndoAll() {
        while (history->CanUndo()) {
            Travel(done, undone, &Undo::CUndoManager::Undo);
        }
    }
};

TEST_P(TableEdits, AreHeardOfAndUndoneOneByOne) {
    // Taken before the first edit, to be compared once all has been undone.
    const VObj::CBytes first = VObj::StoredBytes(*layout);
    CTableMirror mirror(*table);
    // An ASSERT in a helper leaves only that helper, so the loop has to ask for failures itself to
    // stop at the first one.
    for (int step = 0; step < 12'500 && !HasFailure(); ++step) {
        SCOPED_TRACE("step " + std::to_string(step));
        const int32_t kind = Random(10);
        // Out of ten steps, about seven are edits, two are undone and one is redone, so the
        // history grows in the long run.
        if (kind < 7) {
            Edit();
        } else if (kind < 9) {
            Travel(done, undone, &Undo::CUndoManager::Undo);
        } else {
            Travel(undone, done, &Undo::CUndoManager::Redo);
        }
        const CState state(*table);
        ASSERT_TRUE(std::ranges::equal(state.positions, model.positions));
        ASSERT_TRUE(state.cells == model.GetCells());
        ASSERT_EQ(history->CanUndo(), !done.empty());
        mirror.ExpectIsLikeTable();
        // Now and then the whole history is undone. The stored layout must then equal the first
        // one byte for byte, which also covers what CState does not look at.
        if (done.size() > 300) {
            UndoAll();
            ASSERT_EQ(VObj::StoredBytes(*layout), first);
        }
    }
}
// Under the sanitizers they take minutes. Several tests can run side by side.
INSTANTIATE_TEST_SUITE_P(Seeds, TableEdits, testing::Range(0u, 8u));

}  // namespace
}  // namespace Kavari
