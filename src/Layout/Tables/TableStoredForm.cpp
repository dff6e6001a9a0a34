/// The kind's part of a table's stored form:
///
///     version 3
///     common part, see BlockImpl.cpp
///     positions of the vertical separators, of the horizontal ones    the count and the numbers, int32 each
///     grid rectangles of the cells, kinds of the borders              see `CTableGridPart`
///     for each cell
///         segmentation type         small value, since version 3
///         segmentation parameter    int32, since version 3
///         header of its block       see BlockImpl.cpp
///         the block's kind's part

#include "Layout/Tables/TableStoredForm.h"

#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"

#include <algorithm>

namespace Kavari {

// The table as a block

void CTableBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts texts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    CTableStoredForm(*this, archive, version, texts).SerializeTable();
    if (archive.IsLoading()) {
        // Waits until all cells have their blocks, and comes before the validity check, which
        // judges the fitted result.
        for (int32_t i = 0; i < cells->GetCount(); ++i) {
            cells->GetAt(i)->MakeSegmentationFit();
        }
        archive.Check(IsValid());
    }
    scope.Close();
}

void CTableBlock::SerializeForUndo(VObj::CArchive& archive, const VObj::COptional<GridRect>& part) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    // No version is written here, so these bytes can be read only as the current one.
    CTableStoredForm form(*this, archive, Version, EStoredTexts::Included);
    if (part) {
        // A part holds just cells and borders, so the common part is left out.
        form.SerializePart(*part);
    } else {
        SerializeCommon(archive);
        form.SerializeTable();
    }
    scope.Close();
}

// The grid

void CTableStoredForm::SerializeTable() {
    // When storing, these are written as they are; when loading, the stored ones replace them.
    CPositions positions{table.GetSeparators(EAxis::X).GetPositions(), table.GetSeparators(EAxis::Y).GetPositions()};
    for (const EAxis axis : Axes) {
        auto& stored = positions[static_cast<std::size_t>(axis)];
        archive.Serialize(stored);
        // The outer separators must already lie where the stored ones do, since CanBecome does not
        // let them move.
        archive.Check(table.GetSeparators(axis).CanBecome(stored));
    }
    // There is one interval fewer than separators: 4 vertical and 3 horizontal positions give the
    // rectangle 0, 0, 3, 2.
    const GridRect rect{0, 0, static_cast<int32_t>(positions[0].size()) - 1,
                        static_cast<int32_t>(positions[1].size()) - 1};
    archive.IsStoring() ? StoreCells(rect) : LoadCells(rect, positions);
}

void CTableStoredForm::SerializePart(const GridRect& rect) {
    // Positions are not stored with a part. The present ones are passed on, so loading moves no
    // separator and needs the grid lines that the part was stored with.
    archive.IsStoring()
        ? StoreCells(rect)
        : LoadCells(rect, {table.GetSeparators(EAxis::X).GetPositions(), table.GetSeparators(EAxis::Y).GetPositions()});
}

void CTableStoredForm::StoreCells(const GridRect& rect) {
    const CTableCells& cells = table.GetCells();
    const CTableGridPart part = cells.Describe(rect);
    // The grid goes first, because loading must rebuild the cells before it can fill them. Both
    // directions then walk the cells in the order of this list.
    archive.Store(part);
    for (const GridRect& place : part.cells) {
        const CTableCell& cell = cells.At({place.left, place.top});
        archive.WriteSmallValue(cell.GetSegmentationType());
        archive.Store(cell.GetSegmentationParameter());
        // The header precedes the contents so that loading can choose between the present block
        // and a new one.
        archive.Store(CBlockHeader::Of(cell.GetBlock()));
        cell.GetBlock().SerializeKind(archive, storedTexts);
    }
}

void CTableStoredForm::LoadCells(const GridRect& rect, const CPositions& positions) {
    CTableGridPart part{rect, {}, {}};
    archive.Serialize(part);
    archive.Check(part.IsWhole());

    CTableCells& cells = table.GetCells();
    const auto isGridKept = [&] {
        return std::ranges::all_of(Axes,
                                   [&](EAxis axis) {
                                       return table.GetSeparators(axis).GetPositions() ==
                                              positions[static_cast<std::size_t>(axis)];
                                   }) &&
               cells.Describe(rect).cells == part.cells;
    };
    // With the same grid no structural change is announced here; LoadCell opens its own scope if
    // it replaces a block.
    CBlockStructureChangeScope scope(isGridKept() ? nullptr : &table);
    {
        CTableBlockModifier modifier(table);
        // The order matters: cells are rectangles between separators, so these come first.
        // LoadBorders comes after SyncCells because CTableSeparator::SetSegments refuses to make
        // or remove borders, which must therefore already be in place.
        for (const EAxis axis : Axes) {
            modifier.SyncSeparators(axis, positions[static_cast<std::size_t>(axis)]);
        }
        modifier.SyncCells(part.cells);
        LoadBorders(part);
        CBlockIndex loaded;
        for (const GridRect& place : part.cells) {
            // All blocks go into one index, and loading fails if it refuses one of them.
            archive.Check(loaded.Add(LoadCell(cells.At({place.left, place.top}), modifier)));
        }
    }
    scope.Close();
}

void CTableStoredForm::LoadBorders(const CTableGridPart& part) {
    for (const EAxis axis : Axes) {
        const int32_t first = part.rect.*BeginOn(Across(axis));
        // The end is included, as 2 columns have 3 separators.
        for (int32_t i = part.rect.*BeginOn(axis); i <= part.rect.*EndOn(axis); ++i) {
            CTableSeparator& separator = *table.GetSeparators(axis).GetAt(i);
            VObj::CArray<int32_t> segments = separator.GetSegments();
            // Segments outside the part keep their kinds. A part that begins at row 2 overwrites
            // the segments of vertical separators from 2 on.
            std::ranges::copy(part.GetSegments(axis, i), segments.begin() + first);
            separator.SetSegments(segments);
        }
    }
}

CBlockImpl& CTableStoredForm::LoadCell(CTableCell& cell, CTableBlockModifier& modifier) {
    // Older forms have no segmentation, so the cell keeps the one it has.
    if (version >= 3) {
        const int32_t type = archive.ReadSmallValue();
        const CTableCell::CSegmentation segmentation{type, archive.Load<int32_t>()};
        archive.Check(segmentation.IsValid());
        cell.SetSegmentation(segmentation);
    }
    const auto header = archive.Load<CBlockHeader>();
    CBlockImpl& present = cell.GetBlock();
    // The same block is loaded in place, so that references to it stay good.
    if (header.id == present.GetId() && header.type == present.GetType()) {
        present.SerializeKind(archive, storedTexts);
        return present;
    }
    archive.Check(IsCellBlockType(header.type) && header.id != table.GetId());
    const VObj::CPtr<CBlockImpl> block = CreateBlockImpl(header.type, header.id);
    block->SerializeKind(archive, storedTexts);
    // Runs when the new block has read its contents, so that its nested blocks are known, and
    // before it joins the table.
    MakeRoom(*block, present);
    CBlockStructureChangeScope scope(&table);
    modifier.ReplaceBlock(cell, block);
    scope.Close();
    return *block;
}

void CTableStoredForm::MakeRoom(const CBlockImpl& loaded, const CBlockImpl& replaced) {
    // A table without a layout has nothing to make room in. Otherwise the layout is asked for the
    // block and, by recursion, for everything nested in it.
    if (CLayout* const layout = table.GetOwnLayout()) {
        layout->MakeRoom(loaded.GetId(), replaced, archive);
        for (std::size_t i = 0; i < loaded.GetNestedCount(); ++i) {
            MakeRoom(loaded.GetNested(i), replaced);
        }
    }
}

}  // namespace Kavari
