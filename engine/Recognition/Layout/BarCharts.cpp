#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Layout/Pictures.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/SmallShapes.h"

#include <algorithm>
#include <iterator>
#include <numeric>

/// What belongs to charts, though it isn't drawn in one piece: all that stands close around them and is no line of the
/// text.
namespace Recognition {

static bool IsMostlyOfDigits(VObj::CUnicodeStringView text) {
    const auto isSign = [](char16_t unit) { return unit > u' '; };
    return std::ranges::count_if(text, IsFigure) * 2 >=
           std::max<std::ptrdiff_t>(std::ranges::count_if(text, isSign), 1);
}

static int32_t SumUp(const VObj::CArray<VObj::CRect>& texts, int32_t (*measure)(const VObj::CRect&)) {
    return std::accumulate(texts.begin(), texts.end(), 0,
                           [=](int32_t sum, const VObj::CRect& text) { return sum + measure(text); });
}

/// The names and numbers of an axis stand apart, in one line under the chart or below each other on its left.
static bool IsOfAxis(const VObj::CRect& name, const VObj::CRect& chart, const VObj::CArray<VObj::CRect>& texts) {
    constexpr std::size_t fewest = 3;
    VObj::CArray<VObj::CRect> line = texts;
    if (name.top >= chart.bottom - Height(name)) {
        std::erase_if(line,
                      [&](const VObj::CRect& text) { return text.top >= name.bottom || text.bottom <= name.top; });
        const VObj::CRect whole = FrameOf(line);
        const int32_t edge = Width(chart) / 8;
        return line.size() >= fewest && SumUp(line, Width) * 4 < Width(whole) * 3 && whole.left > chart.left - edge &&
               whole.right < chart.right + edge;
    }
    const int32_t edge = Height(chart) / 5;
    std::erase_if(line, [&](const VObj::CRect& text) {
        return text.left >= name.right || text.right <= name.left || text.top < chart.top - edge ||
               text.bottom > chart.bottom + edge;
    });
    return name.right <= chart.left && line.size() >= fewest && SumUp(line, Height) * 2 < Height(FrameOf(line)) &&
           FrameOf(line).right <= chart.left;
}

/// The bars of a chart come back as so many pictures, which begin on one line and are as long as their values. With
/// the lines, numbers and names around them they are one.
void CLayoutFinder::JoinBars() {
    constexpr std::size_t fewest = 3;
    const auto isPicture = [](const CSolid& solid) { return solid.kind == CSolid::EKind::Picture; };
    for (std::size_t i = 0; i < solids.size(); ++i) {
        VObj::CArray<VObj::CRect> bars;
        for (const CSolid& solid : solids) {
            if (isPicture(solid) && isPicture(solids[i]) &&
                AreBarsAlike(solid.place, solids[i].place, straight.resolution)) {
                bars.push_back(solid.place);
            }
        }
        if (bars.size() < fewest) {
            continue;
        }
        const auto [smallest, largest] = std::ranges::minmax(bars, {}, Area);
        if (Area(largest) * 20 >= Area(smallest) * 21) {
            const VObj::CRect chart = WithLabels(FrameOf(bars));
            std::erase_if(solids, [&](const CSolid& solid) {
                return solid.kind != CSolid::EKind::Excluded && CoversMost(chart, solid.place);
            });
            solids.push_back({chart, CSolid::EKind::Picture});
            i = 0;
        }
    }
}

/// The rows of all shapes that may be letters.
static VObj::CArray<VObj::CRect> FindLettersInRows(VObj::CArray<VObj::CRect> shapes, int32_t resolution) {
    std::erase_if(shapes, [=](const VObj::CRect& shape) {
        const int32_t larger = std::max(Width(shape), Height(shape));
        return larger > resolution / 4 || larger < LeastLetterHeight(resolution);
    });
    VObj::CArray<VObj::CRect> texts;
    std::ranges::transform(FindRows(std::move(shapes)), std::back_inserter(texts), &CShapeRow::rect);
    return texts;
}

/// The chart with its axes, and with the numbers and names around it.
VObj::CRect CLayoutFinder::WithLabels(VObj::CRect chart) const {
    const int32_t close = straight.resolution / 5;
    const int32_t farthest = straight.resolution * 3 / 4;
    const VObj::CRect room = Widened(chart, farthest, farthest);
    const VObj::CArray<VObj::CRect> texts = FindLettersInRows(shapes, straight.resolution);
    VObj::CArray<VObj::CRect> lines = shapes;
    std::erase_if(lines, [&](const VObj::CRect& line) {
        return std::max(Width(line), Height(line)) <= straight.resolution / 4 || !room.IncludesRect(line);
    });
    VObj::CArray<VObj::CRect> parts = texts;
    std::erase_if(parts, [&](const VObj::CRect& part) {
        return !Widened(room, farthest, 0).IncludesRect(part) || Width(part) > 2 * farthest;
    });
    parts.insert(parts.end(), lines.begin(), lines.end());
    VObj::CArray<VObj::CRect> names;  // what was read, and isn't read again when the chart has grown
    const auto isNumber = [&](const VObj::CRect& part) {
        if (std::ranges::find(names, part) != names.end()) {
            return false;
        }
        const bool isOfDigits = IsMostlyOfDigits(reader.Read({part}).text);
        if (!isOfDigits) {
            names.push_back(part);
        }
        return isOfDigits;
    };
    const auto isPart = [&](const VObj::CRect& part) {
        const bool isClose = !Common(Widened(chart, close, close), part).IsEmpty();
        if (std::ranges::find(lines, part) != lines.end() || CoversMost(chart, part)) {
            return isClose;
        }
        const bool isOfAxis = IsOfAxis(part, chart, texts);
        if (isOfAxis && part.bottom > chart.top) {
            return true;
        }
        return part.top < chart.bottom && (isClose || isOfAxis) && Width(part) < farthest &&
               (Height(part) > 2 * Width(part) || isNumber(part));
    };
    for (auto part = std::ranges::find_if(parts, isPart); part != parts.end();) {
        const VObj::CRect whole = Joined(chart, *part);
        const bool hasGrown = whole != chart;
        const auto next = parts.erase(part);
        chart = whole;
        part = std::find_if(hasGrown ? parts.begin() : next, parts.end(), isPart);
    }
    return chart;
}

/// The squares that tell the colours of a chart. Unlike the marks of a list they differ.
static VObj::CArray<VObj::CRect> FindKeys(PIX* gray, const VObj::CRect& chart, int32_t resolution) {
    const int32_t least = std::max(resolution / 16, 2);
    const int32_t same = resolution / 50;
    const VObj::CRect room = Common(Widened(chart, resolution, resolution / 3), BoundsOf(gray));
    const CPix around = Cut(gray, room);
    const CPix tinted = Checked(pixThresholdToBinary(around.get(), MeasurePaper(gray) * 9 / 10));
    VObj::CArray<VObj::CRect> keys = FindShapes(Checked(pixOpenBrick(nullptr, tinted.get(), least, least)).get());
    std::ranges::transform(keys, keys.begin(), [&](const VObj::CRect& key) { return Moved(key, room.left, room.top); });
    std::erase_if(keys, [&](const VObj::CRect& key) {
        const auto [smaller, larger] = std::minmax({Width(key), Height(key)});
        return larger > resolution / 4 || larger > 2 * smaller || !Common(chart, key).IsEmpty();
    });
    VObj::CArray<l_float32> levels;  // of the keys
    std::ranges::transform(keys, std::back_inserter(levels), [&](const VObj::CRect& key) {
        l_float32 level = 0;
        const CPix inside = Cut(gray, Widened(key, -Width(key) / 4, -Height(key) / 4));
        return inside && pixGetAverageMasked(inside.get(), nullptr, 0, 0, 1, L_MEAN_ABSVAL, &level) == 0 ? level : 0;
    });
    const auto levelOf = [&](const VObj::CRect& key) { return levels[static_cast<std::size_t>(&key - keys.data())]; };
    VObj::CArray<VObj::CRect> found;
    std::ranges::copy_if(keys, std::back_inserter(found), [&](const VObj::CRect& key) {
        return std::ranges::any_of(keys, [&](const VObj::CRect& other) {
            return std::abs(Width(key) - Width(other)) < same && std::abs(Height(key) - Height(other)) < same &&
                   (std::abs(key.left - other.left) < same || std::abs(key.top - other.top) < same) &&
                   std::abs(levelOf(key) - levelOf(other)) > 5;
        });
    });
    return found;
}

/// The chart with the squares that tell its colours, and with what they mean.
VObj::CRect CLayoutFinder::WithLegend(const VObj::CRect& chart) const {
    const int32_t resolution = straight.resolution;
    const VObj::CArray<VObj::CRect> keys = FindKeys(straight.pix.gray.get(), chart, resolution);
    if (keys.empty()) {
        return chart;
    }
    VObj::CArray<VObj::CRect> letters = shapes;
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return Height(letter) < LeastLetterHeight(resolution) || Height(letter) > resolution / 4 ||
               !Common(chart, letter).IsEmpty();
    });
    const VObj::CArray<CShapeRow> rows = FindRows(letters);
    VObj::CRect legend;
    for (const VObj::CRect& key : keys) {
        const auto isName = [&](const CShapeRow& row) {
            return !Common(row.rect, {key.left, key.top, key.right + resolution / 5, key.bottom}).IsEmpty() &&
                   Width(row.rect) < 2 * resolution;
        };
        const auto name = std::ranges::find_if(rows, isName);
        if (name != rows.end()) {
            legend = Joined(legend.IsEmpty() ? key : legend, Joined(key, name->rect));
        }
    }
    if (legend.IsEmpty()) {
        return chart;
    }
    const VObj::CRect whole = Joined(chart, legend);
    const auto isBetween = [&](const VObj::CRect& letter) {
        return CoversMost(whole, letter) && !CoversMost(legend, letter);
    };
    return std::ranges::any_of(letters, isBetween) ? chart : whole;
}

/// Whether a drawing is a chart whose axis holds its bars together.
static bool HasBars(PIX* tinted, int32_t resolution) {
    constexpr std::size_t fewest = 3;
    const int32_t least = std::max(resolution / 16, 2);
    const VObj::CArray<VObj::CRect> bars = FindShapes(Checked(pixOpenBrick(nullptr, tinted, least, least)).get());
    const bool isLogo = std::max(pixGetWidth(tinted), pixGetHeight(tinted)) * 2 < resolution * 3;
    return !isLogo && bars.size() >= fewest && std::ranges::all_of(bars, [&](const VObj::CRect& bar) {
        return AreBarsAlike(bar, bars.front(), resolution);
    });
}

/// What was drawn on the paper itself gets all that belongs to it. Photos have no paper at their edges.
void CLayoutFinder::CompleteCharts(const VObj::CRect& part) {
    JoinBars();
    if (std::ranges::find(solids, CSolid::EKind::Picture, &CSolid::kind) == solids.end()) {
        return;
    }
    PIX* const gray = straight.pix.gray.get();
    const int32_t paper = MeasurePaper(gray) * 9 / 10;
    for (std::size_t i = 0; i < solids.size(); ++i) {
        const VObj::CRect place = solids[i].place;
        const CPix picture = solids[i].kind == CSolid::EKind::Picture ? Cut(gray, place) : nullptr;
        if (picture == nullptr || std::min(Width(place), Height(place)) < straight.resolution / 2) {
            continue;
        }
        const CPix tinted = Checked(pixThresholdToBinary(picture.get(), paper));
        const int32_t corner = std::min(Width(place), Height(place)) / 20;
        int32_t paperCorners = 0;
        for (const int32_t x : {0, Width(place) - corner}) {
            for (const int32_t y : {0, Height(place) - corner}) {
                const CPix cut = Cut(tinted.get(), {x, y, x + corner, y + corner});
                paperCorners += GetBlackShare(cut.get()) < 0.5f ? 1 : 0;
            }
        }
        if (paperCorners >= 3) {                            // a bar may fill one
            const int32_t edge = straight.resolution / 60;  // soft edges would be cut
            const VObj::CRect chart = HasBars(tinted.get(), straight.resolution) ? WithLabels(place) : place;
            const VObj::CRect whole = Common(Widened(WithLegend(chart), edge, edge), part);
            std::erase_if(solids, [&](const CSolid& solid) {
                return solid.place != place && solid.kind != CSolid::EKind::Excluded && CoversMost(whole, solid.place);
            });
            std::ranges::find(solids, place, &CSolid::place)->place = whole;
        }
    }
}

}  // namespace Recognition
