#include "Recognition/Layout/Tables/CellGrounds.h"

#include "Recognition/Layout/Pictures/Pictures.h"
#include "Recognition/Layout/Tables/TableLines.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

namespace Recognition {

namespace {

/// Each row is the mean of some, in which the grain of paper and scans vanishes.
CPix JoinRows(PIX* gray, int32_t count) {
    const int32_t width = pixGetWidth(gray);
    const int32_t height = pixGetHeight(gray) / count;
    CPix joined = Checked(pixCreate(width, std::max(height, 1), 8));
    VObj::CArray<int32_t> sums(static_cast<std::size_t>(width));
    for (int32_t row = 0; row < height; ++row) {
        std::ranges::fill(sums, 0);
        for (int32_t y = row * count; y < (row + 1) * count; ++y) {
            const l_uint32* const pixels = GetRow(gray, y);
            for (int32_t x = 0; x < width; ++x) {
                sums[static_cast<std::size_t>(x)] += GET_DATA_BYTE(pixels, x);
            }
        }
        l_uint32* const means = GetRow(joined.get(), row);
        for (int32_t x = 0; x < width; ++x) {
            SET_DATA_BYTE(means, x, sums[static_cast<std::size_t>(x)] / count);
        }
    }
    return joined;
}

CPix Halved(PIX* gray) {
    return Checked(pixScaleGrayMinMax2(gray, L_CHOOSE_MAX));
}

/// Whether more than some spots of a page are darker than its paper where no letters are.
bool HasGrounds(PIX* half) {
    constexpr l_uint32 faintest = 4;
    constexpr l_float32 smallest = 0.003f;
    const CPix eighth = Halved(Halved(half).get());
    const CPix withoutLetters = CloseGray(eighth.get(), 3, 3);
    l_uint32 dark = 0;
    l_uint32 light = 0;
    pixGetRankValue(withoutLetters.get(), 1, smallest, &dark);
    pixGetRankValue(withoutLetters.get(), 1, 1 - smallest, &light);
    return dark + faintest < light;
}

/// Whether many pixels are not as light as the next one, as on scans, also on those that were smoothed or packed
/// tightly.
bool HasGrain(PIX* gray) {
    constexpr int32_t apart = 16;
    int32_t same = 0;
    int32_t all = 1;
    for (int32_t y = 0; y < pixGetHeight(gray); y += apart) {
        const l_uint32* const row = GetRow(gray, y);
        for (int32_t x = 1; x < pixGetWidth(gray); x += apart) {
            same += GET_DATA_BYTE(row, x) == GET_DATA_BYTE(row, x - 1) ? 1 : 0;
            ++all;
        }
    }
    return 5 * same < 4 * all;
}

/// Tells lines by the grounds at both sides, on a page of half the size that has no letters.
class CGroundFinder {
public:
    CGroundFinder(const CStraightPage& page, PIX* half)
        : inch(std::max(page.resolution / 2, 50)),
          widest((inch / 12) | 1),
          isGrainy(HasGrain(half)),
          grounds(FindGrounds(page, half)),
          upright(FindSmoothGrounds(page, half, EWay::Down)),
          level(FindSmoothGrounds(page, half, EWay::Across)) {}

    CLinesOfGrounds Find() const {
        const CPix turned = Checked(pixRotateOrth(grounds.get(), 1));
        const CGaps down = FindGapsDown(grounds.get(), upright.get());
        const CGaps beside = FindGapsDown(turned.get(), Checked(pixRotateOrth(level.get(), 1)).get());
        const CGaps across{Checked(pixRotateOrth(beside.joined.get(), 3)),
                           Checked(pixRotateOrth(beside.seen.get(), 3))};
        const CPix edges = Checked(pixRotateOrth(FindEdgesDown(turned.get()).get(), 3));
        return {Checked(pixExpandReplicate(FindTables(down, across).get(), 2)),
                Checked(pixExpandReplicate(edges.get(), 2))};
    }

private:
    const int32_t inch;
    /// What is thinner is a gap if it is light, and a letter if it is dark.
    const int32_t widest;
    const bool isGrainy;
    const CPix grounds;
    /// The same without grain, along upright lines and along level ones.
    const CPix upright;
    const CPix level;

    CPix FindSmoothGrounds(const CStraightPage& page, PIX* half, EWay way) const {
        constexpr float mostInk = 0.3f;  // in a line of text
        if (!isGrainy) {
            return CPix(pixClone(grounds.get()));
        }
        const int32_t length = (inch / 5) | 1;
        const bool isDown = way == EWay::Down;
        const CPix smooth = Checked(pixRankFilterGray(half, isDown ? 1 : length, isDown ? length : 1, 1 - mostInk));
        return FindGrounds(page, smooth.get());
    }

    /// Those that are dark have become light for the sake of their letters.
    CPix FindGrounds(const CStraightPage& page, PIX* half) const {
        CPix found = CloseGray(half, widest, widest);
        for (const VObj::CRect& zone : page.invertedZones) {
            BOX box{zone.left / 2, zone.top / 2, Width(zone) / 2, Height(zone) / 2, 0};
            pixSetInRectArbitrary(found.get(), &box, 0);
        }
        return found;
    }

    int32_t GetStripHeight() const { return std::max(inch / 15, 1); }

    /// The upright lines where rows that were joined are light, in the size of a picture.
    CPix FindLightLines(PIX* joined, int32_t count, int32_t least, PIX* picture) const {
        const CPix light = Checked(pixThresholdToBinary(joined, least));
        pixInvert(light.get(), light.get());
        const CPix higher = Checked(pixScaleBySampling(light.get(), 1, static_cast<float>(count)));
        const CPix lines = Checked(pixResizeToMatch(higher.get(), picture, 0, 0));
        return FindBricks(lines.get(), 1, inch / 5);
    }

    struct CGaps {
        /// As if they went on behind headings that stand on a ground from side to side.
        CPix joined;
        CPix seen;
    };
    /// Narrow upright strips that are lighter than what is on both sides.
    CPix FindLightStrips(PIX* picture, int32_t joined, int32_t faintest) const {
        const CPix lighter = JoinRows(picture, joined);
        const CPix sides = Checked(pixOpenGray(lighter.get(), widest, 1));
        pixSubtractGray(lighter.get(), lighter.get(), sides.get());
        return FindLightLines(lighter.get(), joined, faintest, picture);
    }

    /// Long ones are seen even if they are fainter than the grain.
    CPix FindLongStrips(PIX* smooth) const {
        constexpr int32_t joined = 3;
        constexpr int32_t faintest = 3;
        CPix strips = FindLightStrips(smooth, joined, faintest);
        const CPix whole = Checked(pixCloseSafeBrick(nullptr, strips.get(), 1, inch / 7));
        pixAnd(strips.get(), strips.get(), FindBricks(whole.get(), 1, inch * 2 / 5).get());
        return strips;
    }

    /// The strips between cells.
    CGaps FindGapsDown(PIX* picture, PIX* smooth) const {
        constexpr int32_t faintest = 5;
        CPix gaps = FindLightStrips(picture, GetStripHeight(), faintest);
        if (isGrainy) {
            pixOr(gaps.get(), gaps.get(), FindLongStrips(smooth).get());
        }
        CPix hidden = Checked(pixThresholdToBinary(picture, std::max(MeasurePaper(picture) - faintest, 0)));
        pixSubtract(hidden.get(), hidden.get(), gaps.get());
        const CPix behind = Checked(pixCloseSafeBrick(nullptr, gaps.get(), 1, inch / 2));
        pixAnd(behind.get(), behind.get(), hidden.get());
        pixOr(gaps.get(), gaps.get(), behind.get());
        pixCloseSafeBrick(gaps.get(), gaps.get(), 1, widest + 2 * GetStripHeight());  // where others cross them
        pixSubtract(hidden.get(), gaps.get(), hidden.get());
        return {std::move(gaps), std::move(hidden)};
    }

    /// Where one ground or the paper ends beside another one.
    CPix FindEdgesDown(PIX* picture) const {
        constexpr int32_t faintest = 12;
        const CPix joined = JoinRows(picture, GetStripHeight());
        const CPix darker = Checked(pixErodeGray(joined.get(), 3, 1));
        const CPix steps = Checked(pixDilateGray(joined.get(), 3, 1));
        pixSubtractGray(steps.get(), steps.get(), darker.get());
        return FindLightLines(steps.get(), GetStripHeight(), faintest, picture);
    }

    /// Where the grounds beyond the first upright gap and the last one end.
    VObj::CInterval FindEnds(PIX* strip, const VObj::CInterval& gaps) const {
        constexpr int32_t faintest = 2;
        const CPix means = JoinRows(strip, pixGetHeight(strip));
        const auto at = [&](int32_t x) { return static_cast<int32_t>(GET_DATA_BYTE(GetRow(means.get(), 0), x)); };
        const auto find = [&](int32_t gap, int32_t step) {
            const auto isInside = [&](int32_t x) { return x >= 0 && x < pixGetWidth(strip); };
            const auto isLight = [&, light = at(gap) - faintest](int32_t x) { return at(x) >= light; };
            int32_t x = gap;
            while (isInside(x) && isLight(x) && std::abs(x - gap) < widest) {
                x += step;
            }
            while (isInside(x) && !isLight(x)) {
                x += step;
            }
            return x;
        };
        return {find(gaps.begin, -1), find(gaps.end, 1)};
    }

    /// All that has grounds around gaps that cross each other.
    VObj::CRect FindTable(const VObj::CRect& gaps) const {
        constexpr int32_t soft = 2;  // edges are, and would be letters inside the cells
        const VObj::CRect page = BoundsOf(grounds.get());
        const CPix beside = Cut(upright.get(), {page.left, gaps.top, page.right, gaps.bottom});
        const VObj::CInterval columns = FindEnds(beside.get(), {gaps.left, gaps.right});
        const VObj::CInterval inside = gaps.left < gaps.right ? VObj::CInterval{gaps.left, gaps.right} : columns;
        const CPix above = Cut(level.get(), {inside.begin, page.top, inside.end, page.bottom});
        const VObj::CInterval rows = FindEnds(Checked(pixRotateOrth(above.get(), 3)).get(), {gaps.top, gaps.bottom});
        return Widened({columns.begin, rows.begin, columns.end, rows.end}, -soft, -soft);
    }

    /// The upright gaps that begin at a height, or go on there.
    VObj::CArray<VObj::CRect> FindColumnsAt(const VObj::CRect& place, int32_t top, PIX* down) const {
        const int32_t height = inch / 10;
        const CPix strip = Cut(down, {place.left, top, place.right, top + height});
        if (strip == nullptr) {  // beyond the edge of the page
            return {};
        }
        VObj::CArray<VObj::CRect> columns = FindShapes(strip.get());
        std::erase_if(columns, [=](const VObj::CRect& column) { return 2 * Height(column) < height; });
        return columns;
    }

    /// Tables right below each other share the gap between them, but none of their columns goes on.
    VObj::CArray<VObj::CRect> DivideIntoTables(VObj::CRect place, PIX* down, PIX* across) const {
        VObj::CArray<VObj::CRect> tables;
        const int32_t top = place.top;
        for (const int32_t row : FindLines(Cut(across, place).get(), EWay::Across)) {
            const int32_t gap = top + row;
            if (gap - 2 * widest < place.top || gap + 2 * widest > place.bottom) {
                continue;
            }
            const VObj::CArray<VObj::CRect> above = FindColumnsAt(place, gap - widest - inch / 10, down);
            const VObj::CArray<VObj::CRect> below = FindColumnsAt(place, gap + widest, down);
            const auto goesOn = [&](const VObj::CRect& column) {
                return std::ranges::any_of(below, [&](const VObj::CRect& other) {
                    return column.left < other.right && other.left < column.right;
                });
            };
            if (!above.empty() && !below.empty() && std::ranges::none_of(above, goesOn)) {
                tables.push_back({place.left, place.top, place.right, gap - widest / 2});
                place.top = gap + widest / 2;
            }
        }
        tables.push_back(place);
        return tables;
    }

    static CPix Join(const CPix& one, const CPix& other) {
        CPix gaps = Checked(pixOr(nullptr, one.get(), other.get()));
        pixCloseSafeBrick(gaps.get(), gaps.get(), 5, 5);
        return gaps;
    }

    /// Empty without one. Few gaps are between texts on grounds of their own. A table of two columns has many rows; in
    /// files, words tell it better.
    VObj::CRect FindTableIn(const VObj::CRect& place, PIX* down, PIX* across) const {
        constexpr std::size_t fewest = 2;
        constexpr std::size_t manyRows = 4;
        const VObj::CArray<int32_t> columns = FindLines(Cut(down, place).get(), EWay::Down);
        VObj::CArray<int32_t> rows = FindLines(Cut(across, place).get(), EWay::Across);
        if (columns.size() < (isGrainy ? 1 : fewest)) {
            return {};
        }
        if (columns.size() == 1) {  // what its gap doesn't cross lies beside the table
            const int32_t x = place.left + columns[0];
            const VObj::CRect gap{x - widest, place.top, x + widest, place.bottom};
            std::erase_if(rows, [&](int32_t row) {
                return FindColumnsAt(gap, place.top + row - widest - inch / 10, down).empty() ||
                       FindColumnsAt(gap, place.top + row + widest, down).empty();
            });
        }
        if (rows.size() < (columns.size() == 1 ? manyRows : fewest)) {
            return {};
        }
        return FindTable(Moved({columns.front(), rows.front(), columns.back(), rows.back()}, place.left, place.top));
    }

    /// The gaps of tables, with a line around each.
    CPix FindTables(const CGaps& down, const CGaps& across) const {
        VObj::CArray<VObj::CRect> tables;
        for (const VObj::CRect& shape : FindShapes(Join(down.joined, across.joined).get())) {
            for (const VObj::CRect& place : DivideIntoTables(shape, down.joined.get(), across.joined.get())) {
                tables.push_back(FindTableIn(place, down.joined.get(), across.joined.get()));
            }
        }
        std::erase_if(tables, [&](const VObj::CRect& table) {  // photos side by side have gaps, but no grounds
            constexpr float leastUsualColors = 0.5f;
            return table.IsEmpty() || (isGrainy && MeasureUsualColors(grounds.get(), table) < leastUsualColors);
        });
        const CPix seen = Join(down.seen, across.seen);
        CPix lines = Checked(pixCreateTemplate(seen.get()));
        for (const VObj::CRect& table : tables) {
            const auto isAround = [&](const VObj::CRect& other) {
                return Area(other) > Area(table) && CoversMost(other, table);
            };
            if (std::ranges::any_of(tables, isAround)) {  // cells whose gaps end before those of the others
                continue;
            }
            pixRasterop(lines.get(), table.left, table.top, Width(table), Height(table), PIX_SRC | PIX_DST, seen.get(),
                        table.left, table.top);
            BOX box{table.left, table.top, Width(table), Height(table), 0};
            pixRenderBox(lines.get(), &box, 2, L_SET_PIXELS);
        }
        return lines;
    }
};

}  // namespace

CLinesOfGrounds FindLinesOfGrounds(const CStraightPage& page) {
    const CPix half = Halved(page.pix.gray.get());
    if (page.invertedZones.empty() && !HasGrounds(half.get())) {
        return {Checked(pixCreateTemplate(page.pix.binary.get())), Checked(pixCreateTemplate(page.pix.binary.get()))};
    }
    return CGroundFinder(page, half.get()).Find();
}

}  // namespace Recognition
