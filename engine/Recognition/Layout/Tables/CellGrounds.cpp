#include "Recognition/Layout/Tables/CellGrounds.h"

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

/// Tells lines by the grounds at both sides, on a page of half the size that has no letters.
class CGroundFinder {
public:
    CGroundFinder(const CStraightPage& page, PIX* half)
        : inch(std::max(page.resolution / 2, 50)), widest((inch / 12) | 1), grounds(FindGrounds(page, half)) {}

    CLinesOfGrounds Find() const {
        const CPix turned = Checked(pixRotateOrth(grounds.get(), 1));
        const CGaps down = FindGapsDown(grounds.get());
        const CGaps beside = FindGapsDown(turned.get());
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
    const CPix grounds;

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
    CPix FindLightLines(PIX* joined, int32_t least, PIX* picture) const {
        const CPix light = Checked(pixThresholdToBinary(joined, least));
        pixInvert(light.get(), light.get());
        const CPix higher = Checked(pixScaleBySampling(light.get(), 1, static_cast<float>(GetStripHeight())));
        const CPix lines = Checked(pixResizeToMatch(higher.get(), picture, 0, 0));
        return FindBricks(lines.get(), 1, inch / 5);
    }

    struct CGaps {
        /// As if they went on behind headings that stand on a ground from side to side.
        CPix joined;
        CPix seen;
    };
    /// Narrow upright strips that are lighter than what is on both sides.
    CGaps FindGapsDown(PIX* picture) const {
        constexpr int32_t faintest = 5;
        const CPix lighter = JoinRows(picture, GetStripHeight());
        const CPix sides = Checked(pixOpenGray(lighter.get(), widest, 1));
        pixSubtractGray(lighter.get(), lighter.get(), sides.get());
        CPix gaps = FindLightLines(lighter.get(), faintest, picture);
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
        return FindLightLines(steps.get(), faintest, picture);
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
        const CPix level = Cut(grounds.get(), {page.left, gaps.top, page.right, gaps.bottom});
        const CPix upright = Cut(grounds.get(), {gaps.left, page.top, gaps.right, page.bottom});
        const VObj::CInterval columns = FindEnds(level.get(), {gaps.left, gaps.right});
        const VObj::CInterval rows = FindEnds(Checked(pixRotateOrth(upright.get(), 3)).get(), {gaps.top, gaps.bottom});
        return Widened({columns.begin, rows.begin, columns.end, rows.end}, -soft, -soft);
    }

    /// The upright gaps that begin at a height, or go on there.
    VObj::CArray<VObj::CRect> FindColumnsAt(const VObj::CRect& place, int32_t top, PIX* down) const {
        const int32_t height = inch / 10;
        VObj::CArray<VObj::CRect> columns =
            FindShapes(Cut(down, Common({place.left, top, place.right, top + height}, BoundsOf(down))).get());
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

    /// The gaps of tables, with a line around each.
    CPix FindTables(const CGaps& down, const CGaps& across) const {
        constexpr std::size_t fewest = 2;  // less are between texts on grounds of their own
        const auto join = [](const CPix& one, const CPix& other) {
            CPix gaps = Checked(pixOr(nullptr, one.get(), other.get()));
            pixCloseSafeBrick(gaps.get(), gaps.get(), 5, 5);
            return gaps;
        };
        const CPix seen = join(down.seen, across.seen);
        CPix lines = Checked(pixCreateTemplate(seen.get()));
        for (const VObj::CRect& shape : FindShapes(join(down.joined, across.joined).get())) {
            for (const VObj::CRect& place : DivideIntoTables(shape, down.joined.get(), across.joined.get())) {
                const VObj::CArray<int32_t> columns = FindLines(Cut(down.joined.get(), place).get(), EWay::Down);
                const VObj::CArray<int32_t> rows = FindLines(Cut(across.joined.get(), place).get(), EWay::Across);
                if (columns.size() < fewest || rows.size() < fewest) {
                    continue;
                }
                const VObj::CRect table = FindTable(
                    Moved({columns.front(), rows.front(), columns.back(), rows.back()}, place.left, place.top));
                pixRasterop(lines.get(), table.left, table.top, Width(table), Height(table), PIX_SRC | PIX_DST,
                            seen.get(), table.left, table.top);
                BOX box{table.left, table.top, Width(table), Height(table), 0};
                pixRenderBox(lines.get(), &box, 2, L_SET_PIXELS);
            }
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
