#include "OcrExport/Page/TableLines.h"

#include "OcrExport/Page/PageColors.h"

namespace OcrExport {

namespace {

using Kavari::CBlockColor;

/// What one sees when one crosses a line.
struct CSeenLine {
    CBlockColor color;
    int32_t contrast = 0;
    /// That of all pixels: scans make thin lines wider and pale, but leave them their ink.
    int32_t ink = 0;
};

/// Looks for what lies between a cell and the next one, other than both. Letters close to it are no part of it.
CSeenLine CrossEdge(const CPageColors& colors, int32_t place, int32_t begin, int32_t end, bool isUpright) {
    constexpr int32_t leastContrast = 12;
    const auto get = [&](int32_t at) { return isUpright ? colors.Get(at, place) : colors.Get(place, at); };
    const CBlockColor above = get(begin);
    const CBlockColor below = get(end);
    CSeenLine darkest;
    CSeenLine crossing;
    for (int32_t at = begin; at < end; ++at) {
        const CBlockColor seen = get(at);
        const int32_t contrast = std::min(TextLayout::GetDistance(seen, above), TextLayout::GetDistance(seen, below));
        if (contrast <= leastContrast) {
            crossing = {};
            continue;
        }
        crossing.ink += contrast;
        if (contrast > crossing.contrast) {
            crossing.contrast = contrast;
            crossing.color = seen;
        }
        darkest = crossing.contrast >= darkest.contrast ? crossing : darkest;
    }
    return darkest;
}

using CSeenLines = VObj::CArray<CSeenLine>;

CSeenLine GetMiddle(CSeenLines& crossings) {
    const auto middle = crossings.begin() + std::ssize(crossings) / 2;
    std::ranges::nth_element(crossings, middle, {}, &CSeenLine::ink);
    return *middle;
}

/// Black where it is nearly so, and as wide as people choose lines to be.
CStroke ChooseStroke(const CSeenLine& line, const CSeenLines& crossings, int32_t resolution) {
    constexpr int32_t darkest = 50;
    constexpr int32_t leastTint = 30;
    constexpr std::array widths{5, 10, 15, 20, 30, 45, 60, 90, 120};
    TextLayout::CColorCounts colors;
    for (const CSeenLine& crossing : crossings) {
        colors.Add(crossing.color, crossing.ink > 0 ? 1 : 0);
    }
    const CBlockColor color = colors.Get();
    // A gap between grounds takes room from full rows, and is as good if it is narrower.
    constexpr int32_t lightest = 250;
    constexpr int32_t widestGap = 30;
    const int32_t seen = line.ink * 1440 / line.contrast / resolution;
    const int32_t width = color.Luminance() >= lightest ? std::min(seen, widestGap) : seen;
    return {*std::ranges::min_element(widths, {}, [&](int32_t usual) { return std::abs(usual - width); }),
            color.Luminance() > darkest || TextLayout::GetTint(color) >= leastTint ? color : Kavari::BlackColor};
}

/// Whether the only lines are those around some cells, as boxes among texts side by side.
bool HasBoxesOnly(const CBlock& table) {
    const auto countLines = [](const CTableCell& cell) { return std::ranges::count(cell.borders, true); };
    return !table.hasLines &&
           std::ranges::any_of(table.cells, [&](const auto& cell) { return countLines(cell) == 4; }) &&
           std::ranges::all_of(table.cells, [&](const auto& cell) { return countLines(cell) % 4 == 0; });
}

}  // namespace

CTableLines FindTableLines(const CPage& page, const CBlock& table) {
    const CPageColors colors(page);
    CSeenLines all;
    std::map<int32_t, CSeenLines> byEdge;
    std::map<int32_t, CSeenLines> uprightsByEdge;
    const int32_t reach = page.resolution / 30;
    // In tables of several rows, a low one with a ground would look like a thick line.
    const bool isOneRow = std::ranges::all_of(
        table.cells, [](const CTableCell& cell) { return cell.grid.top == 0 && cell.grid.bottom == 1; });
    const bool hasBoxes = HasBoxesOnly(table);
    const int32_t thickness = isOneRow ? FindFrameThickness(page, table.rect) : 0;
    const auto cross = [&](int32_t x, int32_t begin, int32_t end, int32_t edge) {
        const CSeenLine crossing = CrossEdge(colors, x, begin - reach, end + reach, false);
        byEdge[edge].push_back(crossing);
        if (crossing.ink > 0) {
            all.push_back(crossing);
        }
    };
    for (const CTableCell& cell : table.cells) {
        const VObj::CRect& rect = cell.content.rect;
        const int32_t inside = (rect.right - rect.left) / 8;
        const auto hasLine = [&](std::size_t side) { return !hasBoxes || cell.borders[side]; };
        for (const int32_t x : {rect.left + inside, rect.right - inside}) {
            if (hasLine(BottomSide)) {
                cross(x, rect.bottom - thickness, rect.bottom, cell.grid.bottom);
            }
            if (cell.grid.top == 0 && hasLine(TopSide)) {
                cross(x, rect.top, rect.top + thickness, 0);
            }
        }
        const int32_t below = (rect.bottom - rect.top) / 4;
        for (const int32_t y : {rect.top + below, rect.bottom - below}) {
            const auto crossUpright = [&](int32_t x, std::size_t side, int32_t edge) {
                if (table.hasLines || cell.borders[side]) {
                    uprightsByEdge[edge].push_back(CrossEdge(colors, y, x - reach, x + reach, true));
                }
            };
            crossUpright(rect.left, LeftSide, cell.grid.left);
            crossUpright(rect.right, RightSide, cell.grid.right);
        }
    }
    CTableLines lines;
    if (all.empty()) {
        return lines;
    }
    constexpr int32_t leastDistance = 60;
    const int32_t leastInk = page.resolution / 4;  // lines with less of it run beside the edge
    const CSeenLine usual = GetMiddle(all);
    lines.usual = ChooseStroke(usual, all, page.resolution);
    for (auto& [edge, crossings] : byEdge) {
        const CSeenLine own = GetMiddle(crossings);
        if (own.ink >= leastInk) {
            const CStroke stroke = ChooseStroke(own, crossings, page.resolution);
            if (own.ink >= 2 * usual.ink || TextLayout::GetDistance(stroke.color, lines.usual.color) >= leastDistance) {
                lines.others.emplace(edge, stroke);
            }
        }
    }
    for (auto& [edge, crossings] : uprightsByEdge) {
        const CSeenLine own = GetMiddle(crossings);
        if (own.ink >= leastInk && (own.ink >= 2 * usual.ink || 2 * own.ink <= usual.ink)) {
            lines.otherUprights.emplace(edge, ChooseStroke(own, crossings, page.resolution));
        }
    }
    return lines;
}

}  // namespace OcrExport
