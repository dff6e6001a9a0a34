#include "Recognition/Layout/BlockMaker.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/Turns.h"

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Recognition {

using DocumentProcessing::ITableBlock;
using DocumentProcessing::ITextBlock;

template <class Block>
VObj::CPtr<Block> CBlockMaker::Make(const char16_t* className, const VObj::CArray<VObj::CRect>& rects) const {
    const VObj::CPtr<Block> block = VObj::CreateObject<Block>(className);
    block->id = VObj::CGuid::Create();
    VObj::CArray<VObj::CRect> places;
    std::ranges::transform(rects, std::back_inserter(places),
                           [&](const VObj::CRect& rect) { return straight.placement.ToPicture(rect); });
    block->region->SetRects(places);
    return block;
}

VObj::CPtr<ITextBlock> CBlockMaker::MakeText(const VObj::CArray<VObj::CRect>& rects) const {
    const auto text = Make<ITextBlock>(u"DocumentProcessing.TextBlock", rects);
    Describe(*text);
    return text;
}

void CBlockMaker::Describe(ITextBlock& text) const {
    text.recognizerParams = params.recognizer;
    text.extractionParams = params.extractions.objects;
    text.graphic.turn = ToTurn(straight.placement.GetQuarters());
    text.direction = 0;
}

CBlockMaker::CBlock CBlockMaker::MakePicture(const VObj::CRect& place) const {
    return Make<DocumentProcessing::IRasterPictureBlock>(u"DocumentProcessing.RasterPictureBlock", {place});
}

CBlockMaker::CBlock CBlockMaker::MakeCheckmark(const VObj::CRect& place) const {
    constexpr int32_t square = 1;
    const auto mark = Make<DocumentProcessing::ICheckmarkBlock>(u"DocumentProcessing.CheckmarkBlock", {place});
    mark->type = square;
    return mark;
}

CBlockMaker::CBlock CBlockMaker::MakeSeparator(const VObj::CRect& place) const {
    const auto separator = Make<DocumentProcessing::ISeparatorBlock>(u"DocumentProcessing.SeparatorBlock", {place});
    const VObj::CRect rect = separator->region->GetBoundingRect();
    const bool isAcross = Width(rect) > Height(rect);
    const VObj::CPoint middle{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    separator->start = isAcross ? VObj::CPoint{rect.left, middle.y} : VObj::CPoint{middle.x, rect.top};
    separator->end = isAcross ? VObj::CPoint{rect.right, middle.y} : VObj::CPoint{middle.x, rect.bottom};
    separator->thickness = std::min(Width(place), Height(place));
    separator->kind = 0;
    return separator;
}

CBlockMaker::CBlock CBlockMaker::MakeTable(const CTableGrid& grid) const {
    const auto table = Make<ITableBlock>(u"DocumentProcessing.TableBlock", {});
    table->region->SetRects({straight.placement.ToPicture(grid.GetRect(), true)});
    SetGrid(*table, grid);
    return table;
}

/// Lines of the page as lines of a table, whose edges they must not reach.
VObj::CArray<int32_t> Between(VObj::CArray<int32_t> lines, int32_t begin, int32_t end) {
    std::ranges::sort(lines);
    std::erase_if(lines, [=](int32_t line) { return line <= begin || line >= end; });
    const auto equal = std::ranges::unique(lines);
    lines.erase(equal.begin(), equal.end());
    return lines;
}

/// The grid of the upright page becomes that of the picture, where columns may be rows.
void CBlockMaker::SetGrid(ITableBlock& table, const CTableGrid& grid) const {
    const CPlacement& placement = straight.placement;
    const bool isSideways = placement.GetQuarters() % 2 != 0;
    const VObj::CRect edges = grid.GetRect();
    VObj::CArray<int32_t> columns;
    VObj::CArray<int32_t> rows;
    const auto add = [&](const VObj::CRect& line, bool isColumn) {
        const VObj::CRect rect = placement.ToPicture(line);
        if (isColumn != isSideways) {
            columns.push_back((rect.left + rect.right) / 2);
        } else {
            rows.push_back((rect.top + rect.bottom) / 2);
        }
    };
    for (std::size_t i = 1; i + 1 < grid.columns.size(); ++i) {
        add({grid.columns[i], edges.top, grid.columns[i], edges.bottom}, true);
    }
    for (std::size_t i = 1; i + 1 < grid.rows.size(); ++i) {
        add({edges.left, grid.rows[i], edges.right, grid.rows[i]}, false);
    }
    const VObj::CRect bounds = table.region->GetBoundingRect();
    columns = Between(std::move(columns), bounds.left, bounds.right);
    rows = Between(std::move(rows), bounds.top, bounds.bottom);
    table.SetGrid(columns, rows);
    MergeSpans(table, grid);
    if (!grid.fields.empty()) {
        KeepLinesOfFields(table, grid);
    } else if (!grid.hasLines) {
        MarkUnseenLines(table, grid.isToSign);
    } else {
        MarkOpenSides(table);
        MarkGaps(table);
    }
    if (grid.hasLines && grid.openHeadCount + grid.openSumCount > 0) {
        HideLinesOutside(table, {grid.rows[grid.openHeadCount], grid.rows[grid.rows.size() - 1 - grid.openSumCount]});
    }
    for (const DocumentProcessing::CTableCell& cell : table.GetCells()) {
        auto& text = dynamic_cast<ITextBlock&>(*cell.content);
        Describe(text);
        if (params.tables.detectCellsOrientation) {
            const int32_t quarters = FindCellQuarters(placement.FromPicture(table.GetCellRect(cell)));
            text.graphic.turn = ToTurn(placement.GetQuarters() + quarters);
        }
    }
}

/// Where only boxes to fill in have lines, their names have none.
void CBlockMaker::KeepLinesOfFields(ITableBlock& table, const CTableGrid& grid) const {
    constexpr int32_t unseen = -1;
    constexpr int32_t usual = 0;
    const auto mark = [&](const VObj::CRect& cells, int32_t kind) {
        for (int32_t column = cells.left; column < cells.right; ++column) {
            table.SetRowLineKind(cells.top, column, kind);
            table.SetRowLineKind(cells.bottom, column, kind);
        }
        for (int32_t row = cells.top; row < cells.bottom; ++row) {
            table.SetColumnLineKind(cells.left, row, kind);
            table.SetColumnLineKind(cells.right, row, kind);
        }
    };
    const auto isField = [&](const DocumentProcessing::CTableCell& cell) {
        const VObj::CPoint middle = MiddleOf(straight.placement.FromPicture(table.GetCellRect(cell)));
        return std::ranges::any_of(grid.fields, [&](const VObj::CRect& field) {
            return grid.GetPlace(field).IncludesRect({middle.x, middle.y, middle.x + 1, middle.y + 1});
        });
    };
    const VObj::CArray<DocumentProcessing::CTableCell> cells = table.GetCells();
    std::ranges::for_each(cells, [&](const auto& cell) { mark(cell.place, unseen); });
    for (const DocumentProcessing::CTableCell& cell : cells) {
        if (isField(cell)) {
            mark(cell.place, usual);
        }
    }
}

/// The names of columns above a table's first line have no lines round them, nor have the sums below its last one.
void CBlockMaker::HideLinesOutside(ITableBlock& table, const VObj::CInterval& drawn) const {
    constexpr int32_t unseen = -1;
    const auto isOutside = [&](const VObj::CRect& line) {
        const VObj::CRect rect = straight.placement.FromPicture(line);
        const int32_t middle = (rect.top + rect.bottom) / 2;
        const int32_t edge = straight.resolution / 50;
        return middle < drawn.begin - edge || middle > drawn.end + edge;
    };
    for (int32_t row = 0; row <= table.GetRowCount(); ++row) {
        for (int32_t column = 0; column <= table.GetColumnCount(); ++column) {
            const int32_t x = table.GetColumnLine(column);
            const int32_t y = table.GetRowLine(row);
            if (column < table.GetColumnCount() && isOutside({x, y, table.GetColumnLine(column + 1), y})) {
                table.SetRowLineKind(row, column, unseen);
            }
            if (row < table.GetRowCount() && isOutside({x, y, x, table.GetRowLine(row + 1)})) {
                table.SetColumnLineKind(column, row, unseen);
            }
        }
    }
}

/// From the middle of the cells before a line of a table to the middle of those behind it, or its edge.
static VObj::CInterval FindPlaceAround(const ITableBlock& table, int32_t (ITableBlock::*lineAt)(int32_t) const,
                                       int32_t index, int32_t count, int32_t edge) {
    const int32_t line = (table.*lineAt)(index);
    return {index > 0 ? (line + (table.*lineAt)(index - 1)) / 2 : line - edge,
            index < count ? (line + (table.*lineAt)(index + 1)) / 2 : line + edge};
}

bool CBlockMaker::HasColumnRule(const ITableBlock& table, int32_t line, int32_t top, int32_t bottom,
                                int32_t farthest) const {
    const int32_t corner = straight.resolution / 12;  // round ones end the level lines so far before the upright ones
    const VObj::CInterval x = FindPlaceAround(table, &ITableBlock::GetColumnLine, line, table.GetColumnCount(), corner);
    const int32_t middle = table.GetColumnLine(line);
    return HasRule({std::max(x.begin, middle - farthest), top, std::min(x.end, middle + farthest), bottom}, false);
}

/// Upright lines of a table go on from row to row. Boxes to tick have sides, too, and letters strokes.
int32_t CBlockMaker::CountRowsWithRule(const ITableBlock& table, int32_t line) const {
    const int32_t margin = straight.resolution / 20;
    const int32_t length = straight.resolution / 4;  // longer than the strokes of letters below each other
    int32_t count = 0;
    for (int32_t i = 1; i < table.GetRowCount(); ++i) {
        const int32_t y = table.GetRowLine(i);
        count += HasColumnRule(table, line, y - margin, y + margin) &&
                         HasColumnRule(table, line, std::max(table.GetRowLine(i - 1), y - length),
                                       std::min(table.GetRowLine(i + 1), y + length))
                     ? 1
                     : 0;
    }
    return count;
}

/// A table may have lines between its cells, but none at its left and right.
void CBlockMaker::MarkOpenSides(ITableBlock& table) const {
    constexpr int32_t unseen = -1;
    constexpr int32_t fewestRows = 3;  // fewer don't tell it
    const int32_t last = table.GetColumnCount();
    if (table.GetRowCount() >= fewestRows && CountRowsWithRule(table, 0) + CountRowsWithRule(table, last) == 0) {
        for (int32_t i = 0; i < table.GetRowCount(); ++i) {
            table.SetColumnLineKind(0, i, unseen);
            table.SetColumnLineKind(last, i, unseen);
        }
    }
}

/// Whether nothing is drawn in a place of the picture: lines may be lighter than what lies beside them, too.
bool CBlockMaker::IsEven(const VObj::CRect& place) const {
    constexpr l_uint32 grain = 32;
    const CPix part = Cut(straight.pix.gray.get(), straight.placement.FromPicture(place));
    l_uint32 dark = 0;
    l_uint32 light = 0;
    return part != nullptr && pixGetRankValue(part.get(), 1, 0.05f, &dark) == 0 &&
           pixGetRankValue(part.get(), 1, 0.95f, &light) == 0 && light < dark + grain;
}

/// Boxes to fill in that touch each other stand beside their names, which have no lines of their own. A line that is
/// seen nowhere may only be too pale.
void CBlockMaker::MarkGaps(ITableBlock& table) const {
    constexpr int32_t unseen = -1;
    const auto isGap = [&](const VObj::CRect& line, bool isLevel) {
        const auto widened = [&](int32_t beside) {
            const int32_t end = std::max(Width(line), Height(line)) / 6;  // others cross it there
            return isLevel ? Widened(line, -end, beside) : Widened(line, beside, -end);
        };
        return !HasRule(widened(straight.resolution / 12), isLevel) && IsEven(widened(straight.resolution / 50));
    };
    const auto mark = [&](int32_t count, const auto& getPart, bool isLevel, const auto& hide) {
        VObj::CArray<int32_t> gaps;
        for (int32_t i = 0; i < count; ++i) {
            if (isGap(getPart(i), isLevel)) {
                gaps.push_back(i);
            }
        }
        if (std::ssize(gaps) < count) {
            std::ranges::for_each(gaps, hide);
        }
    };
    for (int32_t line = 0; line <= table.GetRowCount(); ++line) {
        const int32_t y = table.GetRowLine(line);
        mark(
            table.GetColumnCount(),
            [&](int32_t i) {
                return VObj::CRect{table.GetColumnLine(i), y, table.GetColumnLine(i + 1), y};
            },
            true, [&](int32_t i) { table.SetRowLineKind(line, i, unseen); });
    }
    for (int32_t line = 0; line <= table.GetColumnCount(); ++line) {
        const int32_t x = table.GetColumnLine(line);
        mark(
            table.GetRowCount(),
            [&](int32_t i) {
                return VObj::CRect{x, table.GetRowLine(i), x, table.GetRowLine(i + 1)};
            },
            false, [&](int32_t i) { table.SetColumnLineKind(line, i, unseen); });
    }
}

/// The rows in which an upright line runs from one level line to the next, as between the cells of a head. Those across
/// have been looked for. At the ends of dark bars there are no lines, though they look like some.
VObj::CArray<bool> CBlockMaker::FindRowsWithRule(const ITableBlock& table, int32_t line) const {
    const int32_t end = straight.resolution / 12;
    const int32_t thickest = straight.resolution / 30;  // of the level lines that it meets, which may be double
    const auto isAcross = [&](int32_t row) {
        return (line > 0 && table.GetRowLineKind(row, line - 1) >= 0) ||
               (line < table.GetColumnCount() && table.GetRowLineKind(row, line) >= 0);
    };
    const auto isJoined = [&](int32_t top, int32_t bottom) {
        const int32_t x = table.GetColumnLine(line);
        const VObj::CRect place = straight.placement.FromPicture({x - end, top + end, x + end, bottom - end});
        const auto hasRule = [&](int32_t from, int32_t to) {  // other rows may have theirs elsewhere
            return HasColumnRule(table, line, from, to, straight.resolution / 4);
        };
        return hasRule(top, bottom) && hasRule(top + thickest, top + thickest + end) &&
               hasRule(bottom - thickest - end, bottom - thickest) &&
               std::ranges::none_of(straight.invertedZones,
                                    [&](const VObj::CRect& zone) { return !Common(zone, place).IsEmpty(); });
    };
    VObj::CArray<bool> rows(static_cast<std::size_t>(table.GetRowCount()), false);
    int32_t first = -1;
    for (int32_t row = 0; row <= table.GetRowCount(); ++row) {
        if (isAcross(row)) {
            if (first >= 0 && isJoined(table.GetRowLine(first), table.GetRowLine(row))) {
                std::fill(rows.begin() + first, rows.begin() + row, true);
            }
            first = row;
        }
    }
    return rows;
}

/// Where texts alone tell the cells, there may still be a line below the head or between rows.
void CBlockMaker::MarkUnseenLines(ITableBlock& table, bool isToSign) const {
    constexpr int32_t unseen = -1;
    const int32_t margin = straight.resolution / 20;
    const int32_t columnCount = table.GetColumnCount();
    const int32_t rowCount = table.GetRowCount();
    for (int32_t line = 0; line <= rowCount; ++line) {
        const VObj::CInterval y = FindPlaceAround(table, &ITableBlock::GetRowLine, line, rowCount, margin);
        for (int32_t i = 0; i < columnCount; ++i) {
            if ((line == 0 && isToSign) ||
                !HasRule({table.GetColumnLine(i), y.begin, table.GetColumnLine(i + 1), y.end}, true)) {
                table.SetRowLineKind(line, i, unseen);
            }
        }
    }
    const auto countRows = [&](int32_t line) { return CountRowsWithRule(table, line); };
    // A frame has two sides, though one of them may be too pale here and there.
    const bool isFramed = rowCount > 1 && std::max(countRows(0), countRows(columnCount)) * 2 >= rowCount;
    for (int32_t line = 0; line <= columnCount; ++line) {
        const bool isSide = isFramed && (line == 0 || line == columnCount);
        const bool isSeen =
            rowCount > 1 ? countRows(line) * 2 >= (isSide ? rowCount - 1 : rowCount)
                         : HasColumnRule(table, line, table.GetRowLine(0) - margin, table.GetRowLine(1) + margin);
        const VObj::CArray<bool> rows = isSeen ? VObj::CArray<bool>() : FindRowsWithRule(table, line);
        for (int32_t i = 0; i < std::ssize(rows); ++i) {
            if (!rows[static_cast<std::size_t>(i)]) {
                table.SetColumnLineKind(line, i, unseen);
            }
        }
    }
}

/// Whether a thin line, darker than what lies beside it, runs through a place of the picture.
bool CBlockMaker::HasRule(const VObj::CRect& place, bool isLevel) const {
    constexpr int32_t leastContrast = 12;
    const int32_t beside = std::max(straight.resolution / 40, 2);
    const VObj::CRect rect = straight.placement.FromPicture(place);
    const bool isAcross = isLevel == (straight.placement.GetQuarters() % 2 == 0);
    const CPix part = Cut(straight.pix.gray.get(), rect);
    if (part == nullptr) {
        return false;
    }
    const CPix strip = isAcross ? CPix(pixClone(part.get())) : Checked(pixRotateOrth(part.get(), 1));
    const l_int32 width = pixGetWidth(strip.get());
    const l_int32 step = width / 100 + 1;  // that many places tell enough
    const auto levelAt = [&](l_int32 x, l_int32 y) { return GET_DATA_BYTE(GetRow(strip.get(), y), x); };
    const l_int32 height = pixGetHeight(strip.get());
    const auto standsOut = [&](l_int32 x, l_int32 y, l_int32 from) {
        return y >= from && y + from < height &&
               levelAt(x, y) + leastContrast < std::min(levelAt(x, y - from), levelAt(x, y + from));
    };
    const auto isLineAt = [&](l_int32 x, l_int32 y) {
        // Thick ones are dark all through, as no letters are.
        return standsOut(x, y, beside) ||
               (standsOut(x, y, 2 * beside) &&
                std::max(levelAt(x, y - beside / 2), levelAt(x, y + beside / 2)) < levelAt(x, y) + leastContrast);
    };
    for (l_int32 y = beside; y + beside + 1 < pixGetHeight(strip.get()); ++y) {
        l_int32 count = 0;
        for (l_int32 x = 0; x < width; x += step) {
            count += isLineAt(x, y) || isLineAt(x, y + 1) ? 1 : 0;  // one that slopes goes on in the next row
        }
        if (count * step * 6 > width * (isLevel ? 4 : 5)) {  // letters below each other leave gaps
            return true;
        }
    }
    return false;
}

/// A span covers the cells whose middles it covers. One that would cut through a merged cell is none: spans are found
/// apart from each other, and on dots or damaged lines they may overlap.
void CBlockMaker::MergeSpans(ITableBlock& table, const CTableGrid& grid) const {
    for (const VObj::CRect& span : grid.spans) {
        const auto line = [](const VObj::CArray<int32_t>& lines, int32_t index) {
            return lines[static_cast<std::size_t>(index)];
        };
        const VObj::CRect rect =
            straight.placement.ToPicture({line(grid.columns, span.left), line(grid.rows, span.top),
                                          line(grid.columns, span.right), line(grid.rows, span.bottom)});
        VObj::COptional<VObj::CRect> cells;
        for (const DocumentProcessing::CTableCell& cell : table.GetCells()) {
            const VObj::CRect place = table.GetCellRect(cell);
            const VObj::CPoint middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
            if (rect.IncludesRect({middle.x, middle.y, middle.x + 1, middle.y + 1})) {
                cells = cells ? Joined(*cells, cell.place) : cell.place;
            }
        }
        const auto isCut = [&](const DocumentProcessing::CTableCell& cell) {
            return !Common(*cells, cell.place).IsEmpty() && !cells->IncludesRect(cell.place);
        };
        if (cells && std::ranges::none_of(table.GetCells(), isCut)) {
            table.MergeCells(*cells);
        }
    }
}

/// Whether the letters of a text stand closer to each other across than down.
static bool AreLinesLevel(PIX* text) {
    const int32_t room = std::max(MeasureLetters(FindShapes(text)) / 2, 2);
    const auto countJoined = [=](int32_t across, int32_t down) {
        return FindShapes(Checked(pixCloseSafeBrick(nullptr, text, across, down)).get()).size();
    };
    return countJoined(room, 1) < countJoined(1, room);
}

/// The headings of narrow columns often stand on their side. Figures below each other don't, though the recogniser may
/// be surer of them then.
int32_t CBlockMaker::FindCellQuarters(const VObj::CRect& cell) const {
    const int32_t line = straight.resolution / 60;
    const VObj::CRect inside = Widened(cell, -line, -line);
    if (Height(inside) < 2 * Width(inside)) {
        return 0;
    }
    const VObj::CRect text = FindInked(straight.pix.binary.get(), inside);
    const bool isTall = !text.IsEmpty() && Height(text) >= 2 * Width(text);
    return isTall && !AreLinesLevel(Cut(straight.pix.binary.get(), text).get()) ? reader.FindQuarters(inside) : 0;
}

}  // namespace Recognition
