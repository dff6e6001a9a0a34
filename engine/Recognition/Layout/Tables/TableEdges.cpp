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
        : gray(page.pix.gray.get()), binary(page.pix.binary.get()), resolution(page.resolution) {}

    /// The one closest to a height that runs through nearly all of a place.
    VObj::COptional<CDrawnEdge> Find(const VObj::CInterval& across, const VObj::CInterval& heights, int32_t y) const {
        for (int32_t distance = 0; y - distance >= heights.begin || y + distance < heights.end; ++distance) {
            for (const int32_t at : {y - distance, y + distance}) {
                if (at < heights.begin || at >= heights.end || !IsEdge(across, at)) {
                    continue;
                }
                const int32_t beside = std::max(resolution / 75, Reach + 1);
                const int32_t middle = FindMiddle(across, at);
                if (middle >= heights.begin && middle < heights.end && IsEven(across, middle - beside) &&
                    IsEven(across, middle + beside)) {
                    return CDrawnEdge{middle, {FindEnd(across.begin, middle, -1), FindEnd(across.end - 1, middle, 1)}};
                }
            }
        }
        return std::nullopt;
    }

    /// Where an upright line runs through all of a place; nothing without one.
    VObj::COptional<int32_t> FindUpright(const VObj::CRect& place) const {
        for (int32_t x = std::max(place.left, Beyond); x < std::min(place.right, pixGetWidth(gray) - Beyond); ++x) {
            constexpr int32_t count = 60;
            int32_t seen = 0;
            for (int32_t i = 0; i < count; ++i) {
                seen += IsDarker(x, place.top + Height(place) * (2 * i + 1) / (2 * count)) ? 1 : 0;
            }
            if (seen * 10 >= count * 7) {  // not beside grounds
                return x;
            }
        }
        return std::nullopt;
    }

private:
    /// Half of what is looked at to see a change: lines are never quite level.
    static constexpr int32_t Reach = 2;
    /// Half of what is taken together: scans have grain.
    static constexpr int32_t Beside = 4;
    /// How far beside an upright line there is none of it.
    static constexpr int32_t Beyond = 6;

    PIX* const gray;
    PIX* const binary;
    const int32_t resolution;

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

    /// Than on both sides.
    bool IsDarker(int32_t x, int32_t y) const {
        constexpr int32_t leastContrast = 8;
        int32_t before = 0;
        int32_t own = 0;
        int32_t behind = 0;
        for (int32_t at = std::max(y - Beside, 0); at <= std::min(y + Beside, pixGetHeight(gray) - 1); ++at) {
            const l_uint32* const row = GetRow(gray, at);
            before += GET_DATA_BYTE(row, x - Beyond);
            own += GET_DATA_BYTE(row, x);
            behind += GET_DATA_BYTE(row, x + Beyond);
        }
        return own + leastContrast * (2 * Beside + 1) < std::min(before, behind);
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

/// On scans the upright line at a table's end may have looked like a last column.
void LeaveOutLastLine(const CEdgeFinder& finder, int32_t resolution, CTableGrid& grid) {
    const int32_t left = *(grid.columns.end() - 2);
    const int32_t right = grid.columns.back();
    if (grid.columns.size() <= 3 || right - left > resolution / 6) {
        return;
    }
    if (const auto line = finder.FindUpright({left, grid.rows.front(), right, grid.rows.back()})) {
        grid.columns.pop_back();
        grid.columns.back() = std::max(left, *line - resolution / 40);
        const auto last = static_cast<int32_t>(grid.columns.size()) - 1;
        std::ranges::for_each(grid.spans, [=](VObj::CRect& span) { span.right = std::min(span.right, last); });
        std::erase_if(grid.spans,
                      [](const VObj::CRect& span) { return span.IsEmpty() || Width(span) * Height(span) == 1; });
    }
}

}  // namespace

void FitToDrawnEdges(const CStraightPage& page, const VObj::CArray<VObj::CRect>& others, CTableGrid& grid) {
    const CEdgeFinder finder(page);
    LeaveOutLastLine(finder, page.resolution, grid);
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
        const auto edge = finder.Find(across, heights, row);
        if (!edge || !isFree({across.begin, std::min(edge->y, row), across.end, std::max(edge->y, row)})) {
            return;
        }
        const int32_t begin = begins.empty() ? across.begin : TextLayout::MedianOf(begins);
        const int32_t end = ends.empty() ? across.end : TextLayout::MedianOf(ends);
        const int32_t most = begins.empty() ? page.resolution / 4 : nearly;
        if (begin - edge->x.begin < most && edge->x.end - end < most) {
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
