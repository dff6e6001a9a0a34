/*
 * Keeps a table's cells twice: as a list in the order of IsBefore, which holds references to them,
 * and as a map of plain pointers from each place to its cell. Requests to merge, split or refill
 * cells go through EditGrid, whose modifier makes the change. Replace and Renumber are the
 * low-level steps and alter list and map together. A cell taken out loses its table pointer but
 * may live on in other hands, so its setters test that pointer first.
 */
#include "Layout/Tables/TableCells.h"

#include "Layout/BlockFactory.h"
#include "Layout/Tables/TableBlockModifier.h"
#include "Layout/Tables/TableUndoEvents.h"

#include <Kavari/Layout/ITextBlock.h>

#include <algorithm>

namespace Kavari {

using VObj::Verify;

namespace {

GridRect GetRectOf(const VObj::CPtr<CTableCell>& cell) {
    return cell->GetGridRect();
}

bool IsSingle(const CTableCell& cell) {
    const GridRect rect = cell.GetGridRect();
    return rect.right - rect.left == 1 && rect.bottom - rect.top == 1;
}

void GiveNewIds(CBlockImpl& block) {
    block.SetId(CGuidBasedIdentifier::Create());
    for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
        GiveNewIds(block.GetNested(i));
    }
}

}  // namespace

VObj::CPtr<CBlockImpl> CreateCellBlock(TBlockType type) {
    auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
    if (type == TBlockType::Text) {
        block->AsTextBlock().GetGraphicParams().SetRotation(TRotationType::NoRotation);
    }
    return block;
}

VObj::CPtr<CBlockImpl> CopyCellBlock(const IBlock& block) {
    auto copy = CopyBlock(block);
    GiveNewIds(*copy);
    return copy;
}

// One cell

ITableBlock* CTableCell::GetTable() const {
    return table;
}

void CTableCell::SetBlock(const IBlock& newBlock) {
    Verify(IsCellBlockType(newBlock.GetType()));
    PutBlock(CopyBlock(newBlock));
}

void CTableCell::SetBlockType(TBlockType type) {
    Verify(IsCellBlockType(type));
    PutBlock(CreateCellBlock(type));
}

void CTableCell::PutBlock(const VObj::CPtr<CBlockImpl>& newBlock) {
    Verify(table != nullptr);
    // Listeners may edit the table when EditGrid opens its scope and so replace this cell. The
    // extra reference keeps it alive, and the second run of the check finds table null.
    const VObj::CPtr<CTableCell> self(this);
    EditGrid(
        *table, [&] { Verify(table != nullptr && table->CanEnter(*newBlock, *block)); },
        [&](CTableBlockModifier& modifier) { modifier.ReplaceBlock(*this, newBlock); });
}

// Accepts a type and parameter that don't go together yet: SetSegmentationType(1) on a new cell
// gives {1, -1} until the parameter follows. An equal value makes no notice and no undo step.
void CTableCell::SetSegmentation(const CSegmentation& value) {
    Verify(table != nullptr && value.IsValid());
    if (value == segmentation) {
        return;
    }
    const VObj::CPtr<CTableCell> self(this);
    CBlockNotifyHelper scope(table, TBlockChangeKind::Data);
    Verify(table != nullptr);
    // Recorded before the assignment, while the cell still holds the old value.
    table->Record<CTableCellSegmentationTypeUndoEvent>(rect, *this);
    segmentation = value;
    scope.Close();
}

// Gives up the parameter, and type 1 with it, when the two don't go together: {1, -1} becomes {0,
// -1} and {2, 5} becomes {2, -1}.
void CTableCell::MakeSegmentationFit() {
    if (!segmentation.DoFit()) {
        SetSegmentation({segmentation.type == 1 ? 0 : segmentation.type, -1});
    }
}

void CTableCell::Replace(VObj::CPtr<CBlockImpl> newBlock) {
    // The old block is detached before it is let go, as others may still hold it. The cell must
    // still be in its table.
    block->SetParent(nullptr, nullptr);
    block = std::move(newBlock);
    block->SetParent(table->GetOwnLayout(), table);
}

void CTableCell::Leave() noexcept {
    table = nullptr;
    block->SetParent(nullptr, nullptr);
}

// All cells

CTableCells::CTableCells(CTableBlock& owner, VObj::CPtr<CBlockImpl> contents) : table(&owner) {
    cells.push_back(VObj::Make<CTableCell>(owner, GridRect{0, 0, 1, 1}, std::move(contents)));
    places.push_back({cells.front().Get()});
}

void CTableCells::Leave() noexcept {
    table = nullptr;
    places.clear();
    for (const auto& cell : cells) {
        cell->Leave();
    }
}

CTableBlock& CTableCells::GetOwner() const {
    Verify(table != nullptr);
    return *table;
}

ITableBlock* CTableCells::GetTable() const {
    return table;
}

CTableCell* CTableCells::GetAt(int32_t index) const {
    Verify(index >= 0 && index < GetCount());
    return cells[static_cast<std::size_t>(index)].Get();
}

CTableCell& CTableCells::At(GridPosition position) const {
    // Leave empties places but not the counts, so the table must be tested along with the
    // position.
    Verify(table != nullptr && position.x >= 0 && position.x < columnCount && position.y >= 0 && position.y < rowCount);
    return *places[static_cast<std::size_t>(position.y)][static_cast<std::size_t>(position.x)];
}

// Searches by the corner only and doesn't compare what it finds, so the cell must be in the list.
int32_t CTableCells::IndexOf(const CTableCell& cell) const {
    const auto found = std::ranges::lower_bound(cells, cell.GetGridRect(), IsBefore, GetRectOf);
    return static_cast<int32_t>(found - cells.begin());
}

bool CTableCells::IsWhole(const GridRect& rect) const {
    const CTableBlock& owner = GetOwner();
    // No cell is cut if borders run along the full length of all four sides. Empty and outlying
    // rectangles are refused before separators are looked up by their numbers.
    return !rect.IsEmpty() && GetGridRect().IncludesRect(rect) && std::ranges::all_of(Axes, [&](EAxis axis) {
        const VObj::CInterval edge = SpanOn(Across(axis), rect);
        const CTableSeparators& separators = owner.GetSeparators(axis);
        return separators.IsBorder(rect.*BeginOn(axis), edge) && separators.IsBorder(rect.*EndOn(axis), edge);
    });
}

CTableGridPart CTableCells::Describe(const GridRect& rect) const {
    CTableGridPart part{rect, {}, {}};
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        for (int32_t x = rect.left; x < rect.right;) {
            const GridRect cell = At({x, y}).GetGridRect();
            // Taking a cell only in its top row gives the order that CTableGridPart::IsWhole
            // demands. With a cell two rows high beside two single ones, row 0 gives the tall and
            // the upper one, row 1 just the lower.
            if (cell.top == y) {
                part.cells.push_back(cell);
            }
            x = cell.right;
        }
    }
    for (const EAxis axis : Axes) {
        const VObj::CInterval across = SpanOn(Across(axis), rect);
        // Both edges count: 2 columns by 3 rows give 3 vertical separators of 3 segments and 4
        // horizontal ones of 2.
        for (int32_t i = rect.*BeginOn(axis); i <= rect.*EndOn(axis); ++i) {
            const auto& segments = GetOwner().GetSeparators(axis).GetAt(i)->GetSegments();
            auto& described = part.segments[static_cast<std::size_t>(axis)];
            described.insert(described.end(), segments.begin() + across.begin, segments.begin() + across.end);
        }
    }
    return part;
}

// Edits

void CTableCells::MergeCells(const GridRect& rect) {
    if (At({rect.left, rect.top}).GetGridRect() != rect) {
        EditGrid(
            GetOwner(), [&] { Verify(IsWhole(rect)); },
            [&](CTableBlockModifier& modifier) { modifier.MergeRange(rect, CTableBlockModifier::EKept::First); });
    }
}

bool CTableCells::CanMergeCells(const GridRect& rect) const {
    return table != nullptr && IsWhole(rect) && At({rect.left, rect.top}).GetGridRect() != rect;
}

VObj::CArray<VObj::CPtr<CTableCell>> CTableCells::GetLargeCells(const GridRect& rect) const {
    VObj::CArray<VObj::CPtr<CTableCell>> large;
    for (int32_t x = rect.left; x < rect.right; ++x) {
        for (int32_t y = rect.top; y < rect.bottom;) {
            CTableCell& cell = At({x, y});
            const GridRect place = cell.GetGridRect();
            // A wide cell is met in several columns but taken only in the first one inside the
            // rectangle: one over columns 0 to 2 is taken at x = 1 if rect.left is 1.
            if (!IsSingle(cell) && x == std::max(place.left, rect.left)) {
                large.emplace_back(&cell);
            }
            y = place.bottom;
        }
    }
    return large;
}

// The rectangle needn't be whole: a cell that only reaches into it is split entirely.
void CTableCells::SplitCells(const GridRect& rect) {
    Verify(GetGridRect().IncludesRect(rect));
    if (!GetLargeCells(rect).empty()) {
        EditGrid(
            GetOwner(), [&] { Verify(GetGridRect().IncludesRect(rect)); },
            [&](CTableBlockModifier& modifier) {
                // Asked for anew, as listeners may have changed the cells since the test above.
                // The array's references keep each cell alive while it is being replaced.
                for (const auto& cell : GetLargeCells(rect)) {
                    modifier.SplitToUnitCells(*cell);
                }
            });
    }
}

const CTableCell* CTableCells::GetJoined(const CTableCell& cell, EAxis axis, int32_t first, int32_t last) const {
    const GridRect rect = cell.GetGridRect();
    const int32_t border = rect.*EndOn(axis);
    // The separators first and last stay: with 0 and 3, cells can join at 1 and 2 only. The last
    // test keeps At inside the grid when last lies beyond it.
    if (border <= first || border >= last || border >= GetGridRect().*EndOn(axis)) {
        return nullptr;
    }
    const CTableCell& next = At(PositionOn(axis, border, rect.*BeginOn(Across(axis))));
    return SpanOn(Across(axis), next.GetGridRect()) == SpanOn(Across(axis), rect) ? &next : nullptr;
}

VObj::CArray<GridRect> CTableCells::GetMergedRuns(EAxis axis, int32_t first, int32_t last) const {
    VObj::CArray<GridRect> runs;
    for (const auto& cell : cells) {
        GridRect run = cell->GetGridRect();
        const int32_t begin = run.*BeginOn(axis);
        if (begin > 0) {
            const CTableCell& previous = At(PositionOn(axis, begin - 1, run.*BeginOn(Across(axis))));
            // An earlier run covers this cell already. Of single cells in columns 0 to 2, with 0
            // and 3 given, only the first gets past here and grows to {0, 0, 3, 1}.
            if (GetJoined(previous, axis, first, last) == cell.Get()) {
                continue;
            }
        }
        const CTableCell* end = cell.Get();
        while (const CTableCell* const next = GetJoined(*end, axis, first, last)) {
            end = next;
        }
        if (end != cell.Get()) {
            run.*EndOn(axis) = end->GetGridRect().*EndOn(axis);
            runs.push_back(run);
        }
    }
    return runs;
}

bool CTableCells::CanMergeAlong(EAxis axis, int32_t first, int32_t last) const {
    return table != nullptr && !GetMergedRuns(axis, first, last).empty();
}

void CTableCells::MergeAlong(EAxis axis, int32_t first, int32_t last) {
    CTableBlock& owner = GetOwner();
    if (!CanMergeAlong(axis, first, last)) {
        return;
    }
    EditGrid(
        owner, [] {},
        [&](CTableBlockModifier& modifier) {
            // Has to come first, since RemoveSeparator below renumbers cells.
            modifier.KeepTable();
            for (const GridRect& run : GetMergedRuns(axis, first, last)) {
                modifier.MergeRange(run, CTableBlockModifier::EKept::First);
            }
            const CTableSeparators& separators = owner.GetSeparators(axis);
            // Goes downwards because a removal lowers the numbers of the separators behind it. The
            // bounds leave out the outer ones: with 4 columns, 0 and 9 give 3, 2, 1.
            for (int32_t i = std::min(last, separators.GetIntervalCount()) - 1; i > std::max(first, 0); --i) {
                if (separators.IsBorderless(i)) {
                    modifier.RemoveSeparator(axis, i);
                }
            }
        });
}

// The steps of edits

void CTableCells::Mark(CTableCell& cell) {
    for (int32_t y = cell.rect.top; y < cell.rect.bottom; ++y) {
        const auto row = places[static_cast<std::size_t>(y)].begin();
        std::fill(row + cell.rect.left, row + cell.rect.right, &cell);
    }
}

void CTableCells::Replace(const GridRect& rect, std::initializer_list<VObj::CPtr<CTableCell>> newCells) {
    // The range runs from the rectangle's corner to the first cell that begins in row rect.bottom
    // or below. Cells beside the rectangle can be in it too and must stay.
    const auto first = std::ranges::lower_bound(cells, rect, IsBefore, GetRectOf);
    const auto last = std::ranges::lower_bound(first, cells.end(), GridRect{0, rect.bottom, 0, 0}, IsBefore, GetRectOf);
    // Leave is called in the predicate because remove_if moves later elements over the removed
    // ones. It asks once for each element, so no cell leaves twice.
    const auto end = std::remove_if(first, last, [&](const auto& cell) {
        const bool isReplaced = rect.IncludesRect(cell->rect);
        isReplaced ? cell->Leave() : void();
        return isReplaced;
    });
    cells.erase(end, last);
    // The new cells must fill the whole rectangle, as places that none of them covers would still
    // point to cells that have left.
    for (const auto& cell : newCells) {
        cells.insert(std::ranges::lower_bound(cells, cell->rect, IsBefore, GetRectOf), cell);
        Mark(*cell);
    }
}

void CTableCells::Renumber(EAxis axis, int32_t separator, int32_t shift) {
    // A new column or row has the cells of the one that it was cut from.
    const auto change = [&](auto& intervals) {
        // Adding copies the interval in front, so the separator must be above 0. Removing drops
        // the interval behind, which is right only if the separator borders no cell.
        const auto place = intervals.begin() + separator;
        shift > 0 ? intervals.insert(place, *std::prev(place)) : intervals.erase(place);
    };
    if (axis == EAxis::X) {
        std::ranges::for_each(places, change);
    } else {
        change(places);
    }
    (axis == EAxis::X ? columnCount : rowCount) += shift;
    for (const auto& cell : cells) {
        // An edge on the separator moves too. After adding 2, a cell over 0 to 2 ends at 3 and so
        // takes the new column, and its neighbour over 2 to 4 becomes 3 to 5.
        for (int32_t* const edge : {&(cell->rect.*BeginOn(axis)), &(cell->rect.*EndOn(axis))}) {
            *edge += *edge >= separator ? shift : 0;
        }
        cell->segmentation = {};
    }
}

}  // namespace Kavari
