#include "Recognition/Layout/Tables/FieldTables.h"

#include <algorithm>
#include <functional>
#include <span>

namespace Recognition {

namespace {

/// Boxes that stand beside each other, at least in part.
struct CFieldRow {
    VObj::CRect place;
    VObj::CArray<VObj::CRect> boxes;
    /// Beside and above the boxes.
    VObj::CArray<VObj::CRect> names = {};
    /// The lines of text above the boxes, the lowest first.
    VObj::CArray<VObj::CRect> linesAbove = {};
    /// Whether there is nothing else between it and the row before.
    bool goesOn = false;
};
using CFieldRows = VObj::CArray<CFieldRow>;

bool AreBesideEachOther(const VObj::CRect& one, const VObj::CRect& other, int32_t tolerance) {
    return std::min(one.bottom, other.bottom) - std::max(one.top, other.top) > tolerance;
}

CFieldRows FindFieldRows(VObj::CArray<VObj::CRect> boxes, int32_t resolution) {
    std::ranges::sort(boxes, {}, &VObj::CRect::top);
    CFieldRows rows;
    for (const VObj::CRect& box : boxes) {
        if (rows.empty() || !AreBesideEachOther(rows.back().place, box, resolution / 30)) {
            rows.push_back({box, {box}});
        } else {
            rows.back().place = Joined(rows.back().place, box);
            rows.back().boxes.push_back(box);
        }
    }
    return rows;
}

/// Texts around some boxes, each with all of its lines. Those beside two rows are no single one, however close.
VObj::CArray<VObj::CRect> FindNames(const CPieces& words, const VObj::CArray<VObj::CRect>& boxes,
                                    const CFieldRows& rows, const VObj::CRect& around) {
    constexpr double mostRoom = 0.4;  // between the lines of a name
    struct CName {
        VObj::CRect rect;
        double size;
    };
    const auto isOverBox = [&](const VObj::CRect& rect) {
        return std::ranges::any_of(boxes, [&](const VObj::CRect& box) { return !Common(box, rect).IsEmpty(); });
    };
    const auto findRow = [&](const VObj::CRect& rect) {
        const int32_t middle = MiddleOf(rect).y;
        return std::ranges::find_if(
            rows, [=](const CFieldRow& row) { return middle > row.place.top && middle < row.place.bottom; });
    };
    const auto areOneText = [&](const CName& one, const CName& other) {
        const double size = std::max(one.size, other.size);
        const VObj::CRect near =
            Widened(one.rect, static_cast<int32_t>(WideBlank * size), static_cast<int32_t>(mostRoom * size));
        const bool isBelow = AreAboveEachOther(one.rect, other.rect);
        return !Common(near, other.rect).IsEmpty() &&
               (isBelow || AreBesideEachOther(one.rect, other.rect, static_cast<int32_t>(size / 2))) &&
               findRow(one.rect) == findRow(other.rect) && !isOverBox(Joined(one.rect, other.rect));
    };
    VObj::CArray<CName> names;
    for (const CPiece& word : words) {
        if (!IsText(word) || Common(around, word.rect).IsEmpty() || isOverBox(word.rect)) {
            continue;
        }
        CName name{word.rect, word.size};
        const auto isPart = [&](const CName& other) { return areOneText(name, other); };
        for (auto part = std::ranges::find_if(names, isPart); part != names.end();
             part = std::ranges::find_if(names, isPart)) {
            name = {Joined(name.rect, part->rect), std::max(name.size, part->size)};
            names.erase(part);
        }
        names.push_back(name);
    }
    VObj::CArray<VObj::CRect> places;
    std::ranges::transform(names, std::back_inserter(places), &CName::rect);
    return places;
}

/// Those that lie close together are one, as no two boxes are drawn exactly below each other.
VObj::CArray<int32_t> JoinEdges(VObj::CArray<int32_t> edges, int32_t nearest) {
    std::ranges::sort(edges);
    const auto second = std::ranges::unique(edges, [=](int32_t a, int32_t b) { return b - a < nearest; });
    edges.erase(second.begin(), second.end());
    return edges;
}

int32_t FindNearestEdge(const VObj::CArray<int32_t>& edges, int32_t place) {
    return static_cast<int32_t>(
        std::ranges::min_element(edges, {}, [=](int32_t edge) { return std::abs(edge - place); }) - edges.begin());
}

/// Makes one table of rows that follow each other.
class CFieldTable {
public:
    CFieldTable(std::span<const CFieldRow> fieldRows, int32_t pageResolution)
        : rows(fieldRows), resolution(pageResolution) {
        const int32_t margin = resolution / 40;
        VObj::CRect whole = rows.front().place;
        for (const CFieldRow& row : rows) {
            for (const VObj::CRect& name : row.names) {
                whole = Joined(whole, Widened(name, resolution / 12, 0));  // texts don't touch the edge of a cell
            }
            for (const VObj::CRect& line : row.linesAbove) {
                grid.rows.push_back(line.bottom + margin);
            }
            if (!row.linesAbove.empty()) {
                grid.rows.push_back(row.linesAbove.back().top - margin);
            }
            for (const VObj::CRect& box : row.boxes) {
                grid.columns.insert(grid.columns.end(), {box.left, box.right});
                grid.rows.insert(grid.rows.end(), {box.top, box.bottom});
            }
        }
        grid.columns.insert(grid.columns.end(), {whole.left, whole.right});
        grid.columns = JoinEdges(std::move(grid.columns), resolution / 40);
        grid.rows = JoinEdges(std::move(grid.rows), resolution / 50);
        grid.rows.back() = std::max(grid.rows.back(), whole.bottom);
        for (const CFieldRow& row : rows) {
            for (const VObj::CRect& name : row.names) {
                DivideBefore(name, row.names);
            }
        }
    }

    VObj::COptional<CTableGrid> Make() {
        for (const CFieldRow& row : rows) {
            std::ranges::transform(row.boxes, std::back_inserter(grid.fields),
                                   [this](const VObj::CRect& box) { return FindCell(box); });
        }
        grid.spans = grid.fields;
        VObj::CArray<VObj::CRect> names;
        for (const CFieldRow& row : rows) {
            std::ranges::transform(row.names, std::back_inserter(names),
                                   [this](const VObj::CRect& name) { return FindCellsOfName(name); });
        }
        for (const VObj::CRect& name : names) {
            if (IsField(name) || !AddName(name, names)) {
                return std::nullopt;
            }
        }
        JoinEmptyCells();
        return std::move(grid);
    }

private:
    const std::span<const CFieldRow> rows;
    const int32_t resolution;
    CTableGrid grid;

    /// Names of several lines that stand side by side have a cell each.
    void DivideBefore(const VObj::CRect& name, const VObj::CArray<VObj::CRect>& names) {
        const int32_t lineHeight = resolution / 5;
        for (const VObj::CRect& other : names) {
            const auto isBetween = [&](int32_t edge) { return edge > MiddleOf(other).x && edge < MiddleOf(name).x; };
            if (other.right <= name.left && AreBesideEachOther(other, name, 0) &&
                std::max(Height(other), Height(name)) > lineHeight && std::ranges::none_of(grid.columns, isBetween)) {
                grid.columns.push_back(std::max(name.left - resolution / 40, (other.right + name.left) / 2));
                std::ranges::sort(grid.columns);
            }
        }
    }
    VObj::CRect FindCell(const VObj::CRect& box) const {
        const VObj::CRect cell{FindNearestEdge(grid.columns, box.left), FindNearestEdge(grid.rows, box.top),
                               FindNearestEdge(grid.columns, box.right), FindNearestEdge(grid.rows, box.bottom)};
        return {cell.left, cell.top, std::max(cell.right, cell.left + 1), std::max(cell.bottom, cell.top + 1)};
    }
    bool IsField(const VObj::CRect& cell) const {
        return std::ranges::any_of(grid.fields,
                                   [&](const VObj::CRect& field) { return !Common(field, cell).IsEmpty(); });
    }
    VObj::CRect FindCellsOfName(const VObj::CRect& name) const {
        const int32_t edge = std::min({resolution / 20, Width(name) / 3, Height(name) / 3});
        const auto find = [](const VObj::CArray<int32_t>& lines, int32_t place) {
            const auto next = std::ranges::upper_bound(lines, place) - lines.begin();
            return std::clamp(static_cast<int32_t>(next) - 1, 0, static_cast<int32_t>(lines.size()) - 2);
        };
        return {find(grid.columns, name.left + edge), find(grid.rows, name.top + edge),
                find(grid.columns, name.right - edge) + 1, find(grid.rows, name.bottom - edge) + 1};
    }
    /// A name has all that is free beside it, and is as high as the box that it stands before.
    bool AddName(VObj::CRect cell, const VObj::CArray<VObj::CRect>& names) {
        const auto isFree = [&](const VObj::CRect& part) {
            return !IsField(part) &&
                   std::ranges::none_of(names, [&](const VObj::CRect& name) { return !Common(name, part).IsEmpty(); });
        };
        while (cell.left > 0 && isFree({cell.left - 1, cell.top, cell.left, cell.bottom})) {
            --cell.left;
        }
        while (cell.right + 1 < std::ssize(grid.columns) &&
               isFree({cell.right, cell.top, cell.right + 1, cell.bottom})) {
            ++cell.right;
        }
        for (const VObj::CRect& field : grid.fields) {
            const VObj::CRect high{cell.left, std::min(cell.top, field.top), cell.right,
                                   std::max(cell.bottom, field.bottom)};
            if (field.left == cell.right && AreBesideEachOther(field, cell, 0) && !IsField(high)) {
                cell = high;
            }
        }
        const auto isOver = [&](const VObj::CRect& span) { return !Common(span, cell).IsEmpty(); };
        for (auto other = std::ranges::find_if(grid.spans, isOver); other != grid.spans.end();
             other = std::ranges::find_if(grid.spans, isOver)) {
            cell = Joined(cell, *other);
            grid.spans.erase(other);
            if (IsField(cell)) {
                return false;
            }
        }
        grid.spans.push_back(cell);
        return true;
    }
    /// Of a row, where there are no boxes above or below, or the same ones.
    void JoinEmptyCells() {
        const VObj::CArray<VObj::CRect> taken = grid.spans;
        const auto findSpan = [&](int32_t column, int32_t row) {
            return std::ranges::find_if(taken, [=](const VObj::CRect& span) {
                return span.IncludesRect({column, row, column + 1, row + 1});
            });
        };
        for (int32_t row = 0; row + 1 < std::ssize(grid.rows); ++row) {
            int32_t first = 0;
            for (int32_t column = 0; column + 1 < std::ssize(grid.columns); ++column) {
                if (findSpan(column, row) != taken.end()) {
                    first = column + 1;
                    continue;
                }
                const bool goesOn = column + 2 < std::ssize(grid.columns) && findSpan(column + 1, row) == taken.end() &&
                                    findSpan(column, row - 1) == findSpan(column + 1, row - 1) &&
                                    findSpan(column, row + 1) == findSpan(column + 1, row + 1);
                if (!goesOn) {
                    grid.spans.push_back({first, row, column + 1, row + 1});
                    first = column + 1;
                }
            }
        }
        std::erase_if(grid.spans, [](const VObj::CRect& span) { return Area(span) == 1; });
    }
};

/// Whether a text is the name of a low box right below it.
bool IsNameAbove(const VObj::CRect& name, const VObj::CRect& box, int32_t resolution) {
    const int32_t near = resolution / 8;
    return Height(box) < resolution / 3 && std::abs(box.left - name.left) < near && name.right < box.right + near &&
           std::abs(box.top - name.bottom) < near;
}

/// Whether the first box of a row has a name.
bool BeginsWithName(const CFieldRow& row, int32_t resolution) {
    const VObj::CRect first = std::ranges::min(row.boxes, {}, &VObj::CRect::left);
    return std::ranges::any_of(row.names, [&](const VObj::CRect& name) {
        return (name.right <= first.left && AreBesideEachOther(name, row.place, 0)) ||
               IsNameAbove(name, first, resolution);
    });
}

/// Gives a row the names beside its boxes, and those above them, up to the row before. Other texts have longer
/// paragraphs, or stand further away.
void TakeNames(VObj::CArray<VObj::CRect>& names, const CFieldRow* before, int32_t resolution, CFieldRow& row) {
    const auto take = [&](const auto& isOwn) {
        const auto taken = std::ranges::stable_partition(names, std::not_fn(isOwn));
        row.names.insert(row.names.end(), taken.begin(), taken.end());
        names.erase(taken.begin(), taken.end());
    };
    take([&](const VObj::CRect& name) { return AreBesideEachOther(row.place, name, Height(name) / 2); });
    const int32_t lineHeight = resolution / 5;
    const int32_t end = before != nullptr ? before->place.bottom : INT32_MIN / 2;
    int32_t top = row.place.top;
    while (top - end > resolution / 4) {
        const int32_t farthest = resolution / (before != nullptr ? 4 : 8);
        VObj::CRect line;
        for (const VObj::CRect& name : names) {
            if (MiddleOf(name).y < top && MiddleOf(name).y > end &&
                name.bottom > std::max(top - farthest, line.bottom)) {
                line = name;
            }
        }
        const auto isInLine = [&](const VObj::CRect& name) { return AreBesideEachOther(name, line, 0); };
        if (line.IsEmpty() || std::ranges::any_of(names, [&](const VObj::CRect& name) {
                return isInLine(name) && Height(name) > lineHeight;
            })) {
            break;
        }
        for (const VObj::CRect& name : names) {
            line = isInLine(name) ? Joined(line, name) : line;
        }
        take(isInLine);
        row.linesAbove.push_back(line);
        top = line.top;
        if (before == nullptr) {
            break;
        }
    }
    row.goesOn = top - end <= resolution / 4;
}

}  // namespace

VObj::CArray<CTableGrid> FindTablesOfFields(const VObj::CArray<VObj::CRect>& boxes, const CPieces& words,
                                            int32_t resolution) {
    constexpr std::size_t fewest = 3;
    if (boxes.size() < fewest) {
        return {};
    }
    CFieldRows rows = FindFieldRows(boxes, resolution);
    VObj::CRect around{INT32_MIN / 2, rows.front().place.top, INT32_MAX / 2, rows.back().place.bottom};
    VObj::CArray<VObj::CRect> others = FindNames(words, boxes, rows, Widened(around, 0, resolution / 4));
    for (auto row = rows.begin(); row != rows.end(); ++row) {
        TakeNames(others, row != rows.begin() ? &*(row - 1) : nullptr, resolution, *row);
    }
    std::erase_if(rows, [=](const CFieldRow& row) { return !BeginsWithName(row, resolution); });
    VObj::CArray<CTableGrid> tables;
    for (auto first = rows.begin(); first != rows.end();) {
        auto end = first + 1;
        while (end != rows.end() && end->goesOn) {
            ++end;
        }
        if (VObj::COptional<CTableGrid> table = CFieldTable({first, end}, resolution).Make()) {
            tables.push_back(std::move(*table));
        }
        first = end;
    }
    return tables;
}

}  // namespace Recognition
