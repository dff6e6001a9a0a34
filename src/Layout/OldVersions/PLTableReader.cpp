/// A table:
///
///     version                 4
///     a byte                  up to version 1
///     common record           see PLBlockReader.cpp
///     three counts            small values: horizontal and vertical separators, the outer ones included, and cells
///     horizontal separators   version 0, 4 bytes, the position as int32, the kind of each segment as a byte
///     vertical separators     the same
///     cells                   see `ReadCell`
///     4 bytes
///     a byte                  version 0

#include "Layout/Blocks/TextBlock.h"
#include "Layout/OldVersions/OldObjects.h"
#include "Layout/OldVersions/PLBlockReader.h"
#include "Layout/Regions.h"
#include "Layout/Tables/TableBlock.h"

namespace Kavari::OldVersions::PL {

namespace {

/// More than a page has room for. Each place is a block for a moment, however few cells there are.
constexpr int64_t MostPlaces = 20000;

constexpr std::pair<int32_t, int32_t> OldSegmentTypes[] = {{0, 2}, {1, 2}, {2, 3}, {3, 2}};
constexpr std::pair<int32_t, TBlockType> CellTypes[] = {{0, TBlockType::Text}, {1, TBlockType::RasterPicture}};

struct COldSeparator {
    int32_t position = 0;
    VObj::CArray<int32_t> segments;
};

VObj::CArray<COldSeparator> ReadSeparators(VObj::CArchive& archive, int32_t count, int32_t segmentCount) {
    VObj::CArray<COldSeparator> separators;
    for (int32_t i = 0; i < count; ++i) {
        archive.SerializeVersion(0);
        SkipBytes(archive, 4);
        COldSeparator& separator = separators.emplace_back();
        archive.Serialize(separator.position);
        for (const uint8_t kind : archive.ReadBytes(segmentCount)) {
            separator.segments.push_back(Translate(archive, OldSegmentTypes, kind));
        }
    }
    return separators;
}

/// The region gives the outer ones.
VObj::CArray<int32_t> GetInnerPositions(const VObj::CArray<COldSeparator>& separators) {
    VObj::CArray<int32_t> positions;
    for (std::size_t i = 1; i + 1 < separators.size(); ++i) {
        positions.push_back(separators[i].position);
    }
    return positions;
}

void SetGrid(CTableBlock& table, const std::array<VObj::CArray<COldSeparator>, 2>& separators,
             const VObj::CArchive& archive) {
    const std::array positions{GetInnerPositions(separators[0]), GetInnerPositions(separators[1])};
    const auto doFit = [&] {
        return std::ranges::all_of(Axes, [&](EAxis axis) {
            return table.GetSeparators(axis).CanHaveInner(positions[static_cast<std::size_t>(axis)]);
        });
    };
    if (!doFit()) {
        // The largest rectangle in a region of an odd shape may be too small.
        const auto bounds = CreateRegion();
        bounds->SetRect(table.GetRegion().GetBoundingRect());
        table.ChangeRegion(bounds);
        archive.Check(doFit());
    }
    table.SetGrid(positions[1], positions[0], nullptr);
    for (const EAxis axis : Axes) {
        int32_t index = 0;
        for (const COldSeparator& separator : separators[static_cast<std::size_t>(axis)]) {
            table.GetSeparators(axis).GetAt(index++)->SetSegments(separator.segments);
        }
    }
}

}  // namespace

void CBlockReader::ReadTable(CTableBlock& table) {
    const int32_t version = archive.SerializeVersion(4);
    SkipBytes(archive, version <= 1 ? 1 : 0);
    ReadCommonRecord(table);
    const int32_t rowLines = archive.ReadSmallValue();
    const int32_t columnLines = archive.ReadSmallValue();
    const int32_t cellCount = archive.ReadSmallValue();
    archive.Check(rowLines >= 2 && columnLines >= 2 && int64_t{rowLines - 1} * (columnLines - 1) <= MostPlaces);
    const auto horizontal = ReadSeparators(archive, rowLines, columnLines - 1);
    const auto vertical = ReadSeparators(archive, columnLines, rowLines - 1);
    SetGrid(table, {vertical, horizontal}, archive);
    for (int32_t i = 0; i < cellCount; ++i) {
        ReadCell(table, version);
    }
    archive.Check(table.GetCells().GetCount() == cellCount);
    SkipBytes(archive, version == 0 ? 5 : 4);
}

/// A cell:
///
///     version           9
///     5 bytes           in tables up to version 1
///     its place         4 int32, in columns and rows
///     kind of block     byte, since version 6
///     text              up to version 5, see `ReadCellText`
///     4 bytes, block    since version 6
void CBlockReader::ReadCell(CTableBlock& table, int32_t tableVersion) {
    const int32_t version = archive.SerializeVersion(9);
    SkipBytes(archive, tableVersion <= 1 ? 5 : 0);
    const auto place = archive.Load<GridRect>();
    CTableCells& cells = table.GetCells();
    archive.Check(!place.IsEmpty() && cells.GetGridRect().IncludesRect(place));
    if (cells.At({place.left, place.top}).GetGridRect() != place) {
        archive.Check(cells.CanMergeCells(place));
        cells.MergeCells(place);
    }
    const VObj::CPtr<CTableCell> cell(&cells.At({place.left, place.top}));
    const TBlockType type = version >= 6 ? Translate(archive, CellTypes, archive.Load<uint8_t>()) : TBlockType::Text;
    if (cell->GetBlock().GetType() != type) {
        cell->SetBlockType(type);
    }
    if (version <= 5) {
        ReadCellText(cell->GetBlock().AsTextBlock(), version);
        return;
    }
    SkipBytes(archive, 4);
    type == TBlockType::Text ? ReadText(dynamic_cast<CTextBlock&>(cell->GetBlock()))
                             : ReadRasterPicture(cell->GetBlock());
}

/// Language, text type, rotation, 4 bytes, a text (since version 1), orientation (version 5), a "Text", false (version
/// 3), an object (versions 4 and 5).
void CBlockReader::ReadCellText(ITextBlock& block, int32_t version) {
    ReadLanguage(block);
    ReadTextType(block, version);
    ReadRotation(block);
    SkipBytes(archive, 4);
    if (version >= 1) {
        archive.Load<VObj::CUnicodeString>();
    }
    if (version == 5) {
        ReadOrientation(block);
    }
    ReadObjectOf(archive, u"Text");
    if (version == 3) {
        archive.Check(!archive.Load<bool>());
    } else if (version >= 4) {
        SkipObject(archive);
    }
}

}  // namespace Kavari::OldVersions::PL
