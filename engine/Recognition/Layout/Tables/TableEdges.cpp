#include "Recognition/Layout/Tables/TableEdges.h"

#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

namespace {

/// A level line, or the end of a ground.
struct CDrawnEdge {
    int32_t y = 0;
    VObj::CInterval x;
};

class CEdgeFinder {
public:
    explicit CEdgeFinder(const CStraightPage& page)
        : gray(page.pix.gray.get()),
          binary(page.pix.binary.get()),
          resolution(page.resolution),
          darkGrounds(page.invertedZones) {}

    /// The one closest to a height that runs through nearly all of a place.
    VObj::COptional<CDrawnEdge> Find(const VObj::CInterval& across, const VObj::CInterval& heights, int32_t y) const {
        for (int32_t distance = 0; y - distance >= heights.begin || y + distance < heights.end; ++distance) {
            for (const int32_t at : {y - distance, y + distance}) {
                if (at < heights.begin || at >= heights.end || !IsEdge(across, at)) {
                    continue;
                }
                const int32_t beside = std::max(resolution / 75, Reach + 1);
                const int32_t middle = FindLineBeside(across, FindMiddle(across, at));
                if (middle >= heights.begin && middle < heights.end && IsEven(across, middle - beside) &&
                    IsEven(across, middle + beside)) {
                    return CDrawnEdge{middle, {FindEnd(across.begin, middle, -1), FindEnd(across.end - 1, middle, 1)}};
                }
            }
        }
        return std::nullopt;
    }

    /// Whether upright lines lead away from both ends of one, but not back: it is the side of another box. Dark bars
    /// seem to have such lines at their ends.
    bool IsOfNext(const CDrawnEdge& edge, bool isBelow) const {
        const int32_t away = isBelow ? 1 : -1;
        const int32_t beyond = edge.y + away * resolution / 20;
        const auto isOnBar = [&](const VObj::CRect& bar) {
            return beyond > bar.top && beyond < bar.bottom && bar.left < edge.x.end && bar.right > edge.x.begin;
        };
        if (std::ranges::any_of(darkGrounds, isOnBar)) {
            return false;
        }
        return HasSides(edge, away) && !HasSides(edge, -away);
    }

    /// Whether upright lines lead up or down from both ends of one.
    bool HasSides(const CDrawnEdge& edge, int32_t step) const {
        const int32_t end = resolution / 40 - Beside;
        return IsUpright(edge.x.begin - end, edge.y, step) && IsUpright(edge.x.end + end, edge.y, step);
    }

private:
    /// Half of what is looked at to see a change: lines are never quite level.
    static constexpr int32_t Reach = 2;
    /// Half of what is taken together: scans have grain.
    static constexpr int32_t Beside = 4;

    PIX* const gray;
    PIX* const binary;
    const int32_t resolution;
    const VObj::CArray<VObj::CRect>& darkGrounds;

    /// Whether the light changes there from above to below.
    bool Changes(int32_t x, int32_t y) const {
        constexpr int32_t leastContrast = 8;
        if (x < Beside || x + Beside >= pixGetWidth(gray) || y < Reach || y + Reach >= pixGetHeight(gray)) {
            return false;
        }
        int32_t darkest = INT32_MAX;
        int32_t lightest = 0;
        for (int32_t at = y - Reach; at <= y + Reach; ++at) {
            int32_t level = 0;
            for (int32_t near = x - Beside; near <= x + Beside; ++near) {
                level += GET_DATA_BYTE(GetRow(gray, at), near);
            }
            darkest = std::min(darkest, level);
            lightest = std::max(lightest, level);
        }
        return lightest - darkest >= leastContrast * (2 * Beside + 1);
    }

    /// Whether a thin line runs up or down from there. A text may begin right behind it.
    bool IsUpright(int32_t x, int32_t y, int32_t step) const {
        constexpr int32_t leastContrast = 24;
        const int32_t near = resolution / 60;
        const int32_t beside = 2 * Beside;
        const int32_t length = resolution / 10;
        const VObj::CRect around{x - near - beside, y - length, x + near + beside + 1, y + length + 1};
        if (!BoundsOf(gray).IncludesRect(around)) {
            return false;
        }
        const auto isLineAt = [&](int32_t at, int32_t height) {
            const l_uint32* const row = GetRow(gray, height);
            const auto standsOut = [&](int32_t distance) {
                return GET_DATA_BYTE(row, at) + leastContrast <
                       std::min(GET_DATA_BYTE(row, at - distance), GET_DATA_BYTE(row, at + distance));
            };
            return standsOut(beside) || standsOut(Beside);
        };
        int32_t found = 0;
        for (int32_t i = Reach + 1; i < length; ++i) {
            bool isLine = false;
            for (int32_t at = x - near; at <= x + near; ++at) {
                isLine = isLine || isLineAt(at, y + step * i);
            }
            found += isLine ? 1 : 0;
        }
        return found * 10 > (length - Reach - 1) * 9;
    }

    /// Whether most of a line of pixels is black, or hardly anything: not so where it cuts letters.
    bool IsEven(const VObj::CInterval& across, int32_t y) const {
        if (y < 0 || y >= pixGetHeight(binary)) {
            return true;
        }
        int32_t black = 0;
        for (int32_t x = std::max(across.begin, 0); x < std::min(across.end, pixGetWidth(binary)); ++x) {
            black += GET_DATA_BIT(GetRow(binary, y), x) != 0 ? 1 : 0;
        }
        const int32_t width = across.end - across.begin;
        return std::min(black, width - black) * 12 < width;
    }

    bool IsEdge(const VObj::CInterval& across, int32_t y) const {
        constexpr int32_t count = 100;
        int32_t changed = 0;
        for (int32_t i = 0; i < count; ++i) {
            changed += Changes(across.begin + (across.end - across.begin) * (2 * i + 1) / (2 * count), y) ? 1 : 0;
        }
        return changed * 5 >= count * 4;
    }

    bool IsLine(const VObj::CInterval& across, int32_t y) const {
        constexpr int32_t count = 100;
        constexpr int32_t leastContrast = 24;
        const int32_t beside = resolution / 40;
        if (y < beside || y + beside >= pixGetHeight(gray)) {
            return false;
        }
        int32_t found = 0;
        for (int32_t i = 0; i < count; ++i) {
            const int32_t x = across.begin + (across.end - across.begin) * (2 * i + 1) / (2 * count);
            const auto levelAt = [&](int32_t height) { return GET_DATA_BYTE(GetRow(gray, height), x); };
            found += levelAt(y) + leastContrast < std::min(levelAt(y - beside), levelAt(y + beside)) ? 1 : 0;
        }
        return found * 5 >= count * 4;
    }

    /// The grounds of rows may end a little before the line that is drawn there.
    int32_t FindLineBeside(const VObj::CInterval& across, int32_t y) const {
        for (int32_t distance = 0; distance < resolution / 20; ++distance) {
            for (const int32_t at : {y - distance, y + distance}) {
                if (IsLine(across, at)) {
                    return distance > Reach ? FindMiddle(across, at) : y;
                }
            }
        }
        return y;
    }

    int32_t FindMiddle(const VObj::CInterval& across, int32_t y) const {
        int32_t top = y;
        int32_t bottom = y;
        for (; IsEdge(across, top - 1); --top) {
        }
        for (; IsEdge(across, bottom + 1); ++bottom) {
        }
        return (top + bottom + 1) / 2;
    }

    /// Before the upright line there, if the table has one: it would be read with a cell's text.
    int32_t FindEnd(int32_t x, int32_t y, int32_t step) const {
        const int32_t gap = resolution / 60;
        int32_t end = x;
        for (; x >= 0 && x < pixGetWidth(gray) && std::abs(x - end) <= gap; x += step) {
            end = Changes(x, y) ? x : end;
        }
        return end - step * resolution / 40;
    }
};

}  // namespace

void FitToDrawnEdges(const CStraightPage& page, const VObj::CArray<VObj::CRect>& others, CTableGrid& grid) {
    // So narrow a last column may be the upright line there, and would be read if it had more of that.
    if (grid.columns.back() - *(grid.columns.end() - 2) < page.resolution / 6) {
        return;
    }
    const CEdgeFinder finder(page);
    const int32_t nearly = page.resolution / 20;
    const VObj::CInterval across{grid.columns.front(), grid.columns.back()};
    const VObj::CArray<int32_t> rows = grid.rows;
    VObj::CArray<int32_t> begins;
    VObj::CArray<int32_t> ends;
    const auto take = [&](const CDrawnEdge& edge) {
        begins.push_back(edge.x.begin);
        ends.push_back(edge.x.end + 1);
    };
    for (std::size_t i = 1; i + 1 < rows.size(); ++i) {
        if (const auto edge =
                finder.Find(across, {(rows[i - 1] + rows[i]) / 2, (rows[i] + rows[i + 1]) / 2}, rows[i])) {
            grid.rows[i] = edge->y;
            take(*edge);
        }
    }
    const auto isFree = [&](const VObj::CRect& place) {
        return std::ranges::none_of(others, [&](const VObj::CRect& other) { return !Common(other, place).IsEmpty(); });
    };
    // Those around the table are as long as those between its rows, or else as its texts.
    const auto fitOuter = [&](int32_t& row, const VObj::CInterval& heights) {
        const bool isBelow = &row == &grid.rows.back();
        const auto edge = finder.Find(across, heights, row);
        if (!edge || finder.IsOfNext(*edge, isBelow) ||
            !isFree({across.begin, std::min(edge->y, row), across.end, std::max(edge->y, row)})) {
            return;
        }
        const int32_t begin = begins.empty() ? across.begin : TextLayout::MedianOf(begins);
        const int32_t end = ends.empty() ? across.end : TextLayout::MedianOf(ends);
        const int32_t furthest = finder.HasSides(*edge, isBelow ? -1 : 1) ? page.resolution : page.resolution / 4;
        const int32_t most = begins.empty() ? furthest : nearly;
        const int32_t inside = begins.empty() ? INT32_MAX : page.resolution / 10;  // else it is that of another table
        const int32_t before = begin - edge->x.begin;
        const int32_t behind = edge->x.end - end;
        if (std::max(before, behind) < most && std::min(before, behind) > -inside) {
            row = edge->y;
            take(*edge);
        }
    };
    const int32_t first = rows[1] - rows.front();
    const int32_t last = rows.back() - *(rows.end() - 2);
    fitOuter(grid.rows.front(), {rows.front() - first, rows.front() + first / 4});
    fitOuter(grid.rows.back(), {rows.back() - last / 4, rows.back() + last});
    if (begins.empty()) {
        return;
    }
    const int32_t begin = std::min(TextLayout::MedianOf(std::move(begins)), across.begin);
    const int32_t end = std::max(TextLayout::MedianOf(std::move(ends)), across.end);
    if (isFree({begin, grid.rows.front(), across.begin, grid.rows.back()})) {
        grid.columns.front() = begin;
    }
    if (isFree({across.end, grid.rows.front(), end, grid.rows.back()})) {
        grid.columns.back() = end;
    }
}

}  // namespace Recognition
