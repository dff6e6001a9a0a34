#include "OcrExport/Page/TextColumns.h"

#include <numeric>

namespace OcrExport {

using VObj::CInterval;
using CIntervals = VObj::CArray<CInterval>;

/// Where the lines of running text begin and end.
static CIntervals FindLineEnds(const CPage& page) {
    CIntervals ends;
    for (const CBlock& block : page.blocks) {
        if (IsRunningText(block)) {
            ForEachLine(std::span(&block, 1), [&](const CLine& line, const CBlock&) {
                ends.push_back(
                    {std::clamp(line.rect.left, 0, page.size.width), std::clamp(line.rect.right, 0, page.size.width)});
            });
        }
    }
    return ends;
}

/// The places from left to right at which many lines stand above each other.
static CIntervals FindFullPlaces(const CPage& page, const CIntervals& lines, int32_t fewest) {
    VObj::CArray<int32_t> counts(static_cast<std::size_t>(page.size.width) + 1);
    for (const CInterval& line : lines) {
        ++counts[static_cast<std::size_t>(line.begin)];
        --counts[static_cast<std::size_t>(line.end)];
    }
    std::partial_sum(counts.begin(), counts.end(), counts.begin());
    const int32_t least = std::max(std::ranges::max(counts) / 4, fewest);
    CIntervals places;
    bool isInside = false;
    for (int32_t x = 0; x <= page.size.width; ++x) {
        const bool isFull = counts[static_cast<std::size_t>(x)] >= least;
        if (isFull && !isInside) {
            places.push_back({x, x});
        } else if (isInside && !isFull) {
            places.back().end = x;
        }
        isInside = isFull;
    }
    return places;
}

/// Where most lines that stand in a place begin and end. Empty if few of them fill it.
static CInterval FitToLines(const CPage& page, const CIntervals& lines, const CInterval& place, int32_t fewest) {
    const int32_t near = 2 * GetTolerance(page);
    VObj::CArray<int32_t> begins;
    VObj::CArray<int32_t> ends;
    for (const CInterval& line : lines) {
        if (line.begin > place.begin - near && line.end < place.end + near) {
            begins.push_back(line.begin);
            ends.push_back(line.end);
        }
    }
    if (begins.empty()) {
        return {};
    }
    std::ranges::sort(begins);
    std::ranges::sort(ends, std::greater());
    const CInterval fitting{begins[begins.size() / 10], ends[ends.size() / 10]};
    const auto fills = [&](const CInterval& line) {
        return line.begin > place.begin - near && line.end < place.end + near &&
               10 * (line.end - line.begin) > 9 * (fitting.end - fitting.begin);
    };
    return std::ranges::count_if(lines, fills) >= fewest ? fitting : CInterval();
}

CIntervals FindTextColumns(const CPage& page) {
    constexpr int32_t fewestLines = 8;
    const CIntervals lines = FindLineEnds(page);
    CIntervals columns = FindFullPlaces(page, lines, fewestLines);
    int32_t narrowest = page.size.width;
    int32_t widest = 0;
    for (CInterval& column : columns) {
        column = FitToLines(page, lines, column, fewestLines);
        narrowest = std::min(narrowest, column.end - column.begin);
        widest = std::max(widest, column.end - column.begin);
    }
    return columns.size() > 1 && 5 * narrowest > 4 * widest ? columns : CIntervals();
}

const VObj::CInterval* FindTextColumn(const CPage& page, std::span<const VObj::CInterval> columns,
                                      const CBlock& block) {
    const int32_t near = 2 * GetTolerance(page);
    const VObj::CRect& rect = block.rect;
    const VObj::CInterval* found = nullptr;
    for (const VObj::CInterval& column : columns) {
        if (rect.left >= column.end - near || rect.right <= column.begin + near) {
            continue;
        }
        const bool isInside = rect.left > column.begin - near && rect.right < column.end + near;
        const bool isFull = rect.left < column.begin + near && rect.right > column.end - near;
        if (found != nullptr || (!isInside && !isFull && block.content != EContent::Text)) {
            return nullptr;
        }
        found = &column;
    }
    return found;
}

}  // namespace OcrExport
