#pragma once

#include "Layout/BlockIndex.h"
#include "Layout/Tables/TableBlockModifier.h"

namespace Kavari {

/// Writes a table's grid and the contents of its cells, or edits the table until it is like the stored one. Cells and
/// blocks that the two have in common stay the same objects.
class CTableStoredForm {
public:
    CTableStoredForm(CTableBlock& storedTable, VObj::CArchive& usedArchive, int32_t storedVersion, EStoredTexts texts)
        : table(storedTable), archive(usedArchive), version(storedVersion), storedTexts(texts) {}

    void SerializeTable();
    /// The cells and borders in a rectangle that cuts through no cell.
    void SerializePart(const GridRect& rect);

private:
    /// Of the separators, by axis.
    using CPositions = std::array<VObj::CArray<int32_t>, 2>;

    CTableBlock& table;
    VObj::CArchive& archive;
    const int32_t version;
    const EStoredTexts storedTexts;

    void StoreCells(const GridRect& rect);
    void LoadCells(const GridRect& rect, const CPositions& positions);
    void LoadBorders(const CTableGridPart& part);
    CBlockImpl& LoadCell(CTableCell& cell, CTableBlockModifier& modifier);
    void MakeRoom(const CBlockImpl& loaded, const CBlockImpl& replaced);
};

}  // namespace Kavari
