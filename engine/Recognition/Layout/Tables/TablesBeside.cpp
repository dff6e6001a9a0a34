#include "Recognition/Layout/Tables/TablesBeside.h"

#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Where nothing stands from the top of a place to its bottom, between parts where lines or grounds are drawn.
VObj::CArray<VObj::CInterval> FindGapsOfLines(PIX* gray, const VObj::CRect& place, int32_t resolution) {
    const CPix region = Cut(gray, place);
    const int32_t left = std::max(place.left, 0);  // of the region
    if (region == nullptr) {
        return {};
    }
    const CPix all = Checked(pixThresholdToBinary(region.get(), MeasurePaper(gray) * 9 / 10));
    const CPix lines = FindBricks(all.get(), resolution / 4, 1);  // leaves no letters
    const CPix withoutGrain = FindBricks(all.get(), 2, 2);
    const CNumbers inked(pixCountPixelsByColumn(lines.get()));
    VObj::CArray<VObj::CInterval> gaps;
    int32_t end = 0;  // of what is drawn
    for (l_int32 x = 0; inked != nullptr && x < numaGetCount(inked.get()); ++x) {
        l_float32 count = 0;
        if (numaGetFValue(inked.get(), x, &count) == 0 && count > 0) {
            if (end > 0 && x - end > resolution / 40 &&
                GetBlackShare(Cut(withoutGrain.get(), {end, 0, x, Height(place)}).get()) < 0.001f) {
                gaps.push_back({left + end, left + x});
            }
            end = x + 1;
        }
    }
    return gaps;
}

/// The columns from one line to another.
CTableGrid CutColumns(const CTableGrid& grid, std::ptrdiff_t first, std::ptrdiff_t last) {
    CTableGrid part = grid;
    part.columns.assign(grid.columns.begin() + first, grid.columns.begin() + last + 1);
    std::erase_if(part.spans, [=](const VObj::CRect& span) { return span.left < first || span.right > last; });
    std::ranges::transform(part.spans, part.spans.begin(),
                           [=](const VObj::CRect& span) { return Moved(span, -static_cast<int32_t>(first), 0); });
    return part;
}

}  // namespace

VObj::CArray<CTableGrid> DivideBesideEachOther(CTableGrid grid, PIX* gray, int32_t resolution) {
    constexpr std::ptrdiff_t fewest = 2;  // columns
    if (grid.hasLines || std::ssize(grid.columns) <= 2 * fewest) {
        return {std::move(grid)};
    }
    const VObj::CArray<VObj::CInterval> gaps = FindGapsOfLines(gray, grid.GetRect(), resolution);
    if (gaps.size() != 1) {  // cells with grounds of their own have more
        return {std::move(grid)};
    }
    const auto [begin, end] = gaps.front();
    const auto line =
        std::ranges::min_element(grid.columns, {}, [=](int32_t column) { return std::abs(2 * column - begin - end); });
    const auto index = static_cast<int32_t>(line - grid.columns.begin());
    const auto isAcross = [=](const VObj::CRect& span) { return span.left < index && span.right > index; };
    if (index < fewest || std::ssize(grid.columns) - index <= fewest || *(line - 1) >= begin || *(line + 1) <= end ||
        std::ranges::any_of(grid.spans, isAcross)) {
        return {std::move(grid)};
    }
    VObj::CArray<CTableGrid> tables = {CutColumns(grid, 0, index),
                                       CutColumns(grid, index, std::ssize(grid.columns) - 1)};
    tables[0].columns.back() = begin;
    tables[1].columns.front() = end;
    return tables;
}

}  // namespace Recognition
