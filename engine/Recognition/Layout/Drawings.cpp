#include "Recognition/Layout/Drawings.h"

#include "Recognition/Layout/DrawnBoxes.h"
#include "Recognition/Layout/DrawnParts.h"
#include "Recognition/Layout/TurnedLines.h"

#include <algorithm>
#include <utility>

namespace Recognition {

namespace {

using CParts = VObj::CArray<CDrawnPart>;

VObj::CRect FrameOf(const CParts& parts) {
    return std::accumulate(parts.begin(), parts.end(), parts.front().place,
                           [](const VObj::CRect& frame, const CDrawnPart& part) { return Joined(frame, part.place); });
}

CParts::const_iterator FindLargest(const CParts& parts) {
    return std::ranges::max_element(parts, {}, [](const CDrawnPart& part) { return Area(part.place); });
}

int32_t RoomBetween(const VObj::CRect& one, const VObj::CRect& other) {
    return std::max(
        {one.left - other.right, other.left - one.right, one.top - other.bottom, other.top - one.bottom, 0});
}

/// Labels are shorter.
bool IsLongLine(const VObj::CRect& row) {
    return Width(row) > 14 * Height(row);
}

/// Text runs on over the edges of what shows through the paper, but keeps within those of tinted grounds. Long lines do
/// so even where it lies between them.
bool ShowsThrough(const CParts& parts, const VObj::CArray<VObj::CRect>& rows) {
    return std::ranges::any_of(parts, [&](const CDrawnPart& part) {
        return part.isArea && std::ranges::any_of(rows, [&](const VObj::CRect& row) {
                   const VObj::CRect both = Common(part.place, row);
                   return Height(both) * (IsLongLine(row) ? 4 : 2) > Height(row) && Width(both) > Height(row) &&
                          Width(row) - Width(both) > Height(row);
               });
    });
}

bool AreNear(int32_t one, int32_t other, int32_t most) {
    return std::abs(one - other) <= most;
}

/// Lines that stand close below each other are one text.
VObj::CArray<VObj::CRect> JoinLines(const VObj::CArray<VObj::CRect>& rows) {
    VObj::CArray<VObj::CRect> texts;
    for (const VObj::CRect& row : rows) {  // from the top
        const auto text = std::ranges::find_if(texts, [&](const VObj::CRect& above) {
            return row.top - above.bottom < Height(row) / 2 && row.left < above.right && above.left < row.right;
        });
        if (text == texts.end()) {
            texts.push_back(row);
        } else {
            *text = Joined(*text, row);
        }
    }
    return texts;
}

/// A drawing is what lies close together or within one frame, has something that is drawn, and holds no texts but short
/// labels.
class CDrawingFinder {
public:
    CDrawingFinder(CParts allParts, const VObj::CArray<VObj::CRect>& allPhotos, VObj::CArray<VObj::CRect> letterRows,
                   VObj::CArray<VObj::CRect> turnedLines, const VObj::CRect& wholePage, int32_t pageResolution)
        : resolution(pageResolution),
          page(wholePage),
          rows(std::move(letterRows)),
          texts(JoinLines(rows)),
          turned(std::move(turnedLines)),
          photos(allPhotos),
          parts(std::move(allParts)) {}

    VObj::CArray<VObj::CRect> Find();

private:
    const int32_t resolution;
    const VObj::CRect page;
    const VObj::CArray<VObj::CRect> rows;
    const VObj::CArray<VObj::CRect> texts;
    const VObj::CArray<VObj::CRect> turned;
    const VObj::CArray<VObj::CRect>& photos;
    const CParts parts;
    VObj::CArray<VObj::CRect> drawings;

    VObj::CArray<CParts> Group(const CParts& all) const;
    void AddDrawings(CParts group);
    bool IsDrawing(const CParts& group) const;
    bool HoldsText(const VObj::CRect& place) const;
    bool IsLabel(const VObj::CRect& row, const VObj::CRect& drawing) const;
    bool HasLabels(const VObj::CRect& drawing) const;
    bool IsHeading(const VObj::CRect& row, const VObj::CRect& drawing) const;
    bool ReachesText(const VObj::CRect& place, const VObj::CRect& drawing) const;
    bool IsNextPart(const CDrawnPart& part, const VObj::CRect& drawing) const;
    VObj::CRect WithLabelsInRow(const VObj::CRect& drawing, bool areAbove) const;
    VObj::CRect WithTitlesOfAxes(const VObj::CRect& drawing) const;
    bool RunsAlong(const VObj::CRect& line, const VObj::CRect& drawing) const;
    bool IsLineOfChart(const VObj::CRect& line, const VObj::CRect& drawing) const;
    VObj::CRect WithAllBeside(VObj::CRect drawing) const;
    void AddOthersInRow(const VObj::CRect& drawing);
    void JoinOverlapping();
};

VObj::CArray<CParts> CDrawingFinder::Group(const CParts& all) const {
    const int32_t near = resolution / 12;
    VObj::CArray<CParts> groups;
    VObj::CArray<VObj::CRect> places;
    for (const CDrawnPart& part : all) {
        CParts group = {part};
        VObj::CRect place = part.place;
        const int32_t thickness = std::min(Width(place), Height(place));
        const bool isBar = part.isArea && part.isDrawn && thickness < resolution / 4;
        const int32_t reach = isBar ? std::max(near, thickness) : near;
        for (std::size_t i = groups.size(); i-- > 0;) {
            if (!Common(Widened(place, reach, reach), places[i]).IsEmpty()) {
                place = Joined(place, places[i]);
                std::ranges::move(groups[i], std::back_inserter(group));
                groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(i));
                places.erase(places.begin() + static_cast<std::ptrdiff_t>(i));
                i = groups.size();  // it may have come close to others
            }
        }
        groups.push_back(std::move(group));
        places.push_back(place);
    }
    return groups;
}

/// Two long lines below each other. Labels are shorter, or stand alone.
bool CDrawingFinder::HoldsText(const VObj::CRect& place) const {
    VObj::CArray<VObj::CRect> lines = rows;
    std::erase_if(lines, [&](const VObj::CRect& row) { return !IsLongLine(row) || !CoversMost(place, row); });
    return std::ranges::any_of(lines, [&](const VObj::CRect& line) {
        return std::ranges::any_of(lines, [&](const VObj::CRect& next) {
            return next.top > line.top && next.top - line.bottom < Height(line) && next.left < line.right &&
                   line.left < next.right && std::abs(Height(next) - Height(line)) * 3 < Height(line);
        });
    });
}

bool CDrawingFinder::IsDrawing(const CParts& group) const {
    CParts drawn = group;
    std::erase_if(drawn, [](const CDrawnPart& part) { return !part.isDrawn; });
    if (drawn.empty()) {
        return false;
    }
    const VObj::CRect whole = FrameOf(group);
    const VObj::CRect sure = FrameOf(drawn);
    int64_t written = 0;
    bool isGroundOfLine = false;
    for (const VObj::CRect& row : rows) {
        written += Area(Common(row, whole));
        isGroundOfLine |= CoversMost(whole, row) && ((3 * Height(row) > Height(whole) && Width(row) > Height(row)) ||
                                                     (group.size() == 1 && 2 * Width(row) > Width(whole)));
    }
    const CDrawnPart& largest = *FindLargest(group);
    const bool isTable = largest.isTable && !largest.isDrawn && written * 12 > Area(whole);
    return !isGroundOfLine && !isTable && Area(whole) * 10 < Area(page) * 7 && written * 5 < Area(whole) &&
           !HoldsText(whole) && (3 * Width(sure) > Width(whole) || 3 * Height(sure) > Height(whole));
}

/// What is no drawing as a whole may have one inside: without its largest part, which is a frame, a ground or a table.
void CDrawingFinder::AddDrawings(CParts group) {
    if (IsDrawing(group)) {
        const VObj::CRect whole = FrameOf(group);
        const auto [shorter, longer] = std::minmax({Width(whole), Height(whole)});
        if (shorter <= resolution / 4 && longer < resolution) {
            return;  // a mark, or a dark word in the head of a table
        }
        const bool isPhoto = std::ranges::any_of(photos, [&](const VObj::CRect& photo) {
            return CoversMost(whole, photo) && Area(photo) * 10 > Area(whole) * 9;
        });
        const bool isAlone = isPhoto && WithLabelsInRow(WithLabelsInRow(whole, true), false) == whole;
        const VObj::CRect drawing = isAlone ? whole : WithAllBeside(whole);  // captions of photos are texts
        const bool isInLine = longer < resolution && Width(drawing) > 6 * Height(drawing);  // of a text
        if (!isInLine && std::min(Width(drawing), Height(drawing)) > resolution / 4) {
            drawings.push_back(drawing);
        }
    } else if (group.size() > 1) {
        group.erase(FindLargest(group));
        std::ranges::for_each(Group(group), [this](const CParts& inner) { AddDrawings(inner); });
    }
}

/// Charts and maps do, logos don't.
bool CDrawingFinder::HasLabels(const VObj::CRect& drawing) const {
    constexpr std::ptrdiff_t fewest = 4;
    return std::ranges::count_if(rows, [&](const VObj::CRect& row) { return drawing.IncludesRect(row); }) >= fewest;
}

/// Headings above a drawing begin where texts do.
bool CDrawingFinder::IsHeading(const VObj::CRect& row, const VObj::CRect& drawing) const {
    return row.bottom < drawing.top + Height(row) / 2 && Width(row) > 3 * Height(row) &&
           std::ranges::any_of(rows, [&](const VObj::CRect& line) {
               return &line != &row && IsLongLine(line) && AreNear(line.left, row.left, resolution / 50);
           });
}

/// A short text belongs to what it stands closest to: the drawing, or another text. Names below signatures, which are
/// low, are texts. Titles stand farther away, in the middle above the drawing; those of charts may be long.
bool CDrawingFinder::IsLabel(const VObj::CRect& row, const VObj::CRect& drawing) const {
    const bool isBeside = row.top >= drawing.top && row.bottom <= drawing.bottom;
    const bool isTitle = row.bottom <= drawing.top && Width(row) < Width(drawing) &&
                         AreNear(row.left + row.right, drawing.left + drawing.right, Width(drawing) / 4);
    const int32_t room = RoomBetween(row, drawing);
    return room < Height(row) * (isBeside || isTitle ? 2 : 1) &&
           (!IsLongLine(row) || (isTitle && HasLabels(drawing))) &&
           (isBeside || 3 * Height(drawing) > 2 * resolution) &&
           4 * Height(row) < std::min(Width(drawing), Height(drawing)) && !IsHeading(row, drawing) &&
           std::ranges::none_of(rows, [&](const VObj::CRect& other) {
               return !CoversMost(row, other) && !CoversMost(drawing, other) && RoomBetween(row, other) < room;
           });
}

/// Lines that tell a length, or those of a scale, are no longer than the drawing.
bool CDrawingFinder::RunsAlong(const VObj::CRect& line, const VObj::CRect& drawing) const {
    const VObj::CRect reach = Widened(drawing, resolution / 12, resolution / 12);
    return std::min(Width(line), Height(line)) < resolution / 6 && RoomBetween(line, drawing) < resolution / 4 &&
           ((reach.left < line.left && line.right < reach.right) ||
            (reach.top < line.top && line.bottom < reach.bottom));
}

/// They lie below each other, also where they don't meet.
bool CDrawingFinder::IsLineOfChart(const VObj::CRect& line, const VObj::CRect& drawing) const {
    const VObj::CRect reach = Widened(drawing, resolution / 12, 0);
    return reach.left < line.left && line.right < reach.right && 12 * RoomBetween(line, drawing) < Width(line) &&
           std::ranges::none_of(rows, [&](const VObj::CRect& row) { return CoversMost(line, row); });
}

/// Labels side by side, as those of the bars of a chart, may stand farther away than others, but closer to the drawing
/// than to other texts. Words stand closer to each other.
VObj::CRect CDrawingFinder::WithLabelsInRow(const VObj::CRect& drawing, bool areAbove) const {
    const auto roomTo = [&](const VObj::CRect& text) {
        return areAbove ? drawing.top - text.bottom : text.top - drawing.bottom;
    };
    const int32_t edge = std::max(resolution, Width(drawing)) / 4;  // the last label may stand beside the drawing
    VObj::CArray<VObj::CRect> outer = texts;
    std::erase_if(outer, [&](const VObj::CRect& text) {
        return roomTo(text) < -Height(text) / 2 || text.right < drawing.left - edge || text.left > drawing.right + edge;
    });
    const auto nearest = std::ranges::min_element(outer, {}, roomTo);
    if (nearest == outer.end() || roomTo(*nearest) >= resolution / 4) {
        return drawing;
    }
    const VObj::CRect first = *nearest;
    const int32_t room = std::max(roomTo(first), 0);
    const auto others = std::ranges::partition(
        outer, [&](const VObj::CRect& text) { return text.top < first.bottom && first.top < text.bottom; });
    const VObj::CArray<VObj::CRect> labels(outer.begin(), others.begin());
    const VObj::CRect row = std::accumulate(labels.begin(), labels.end(), first, Joined);
    const auto isLabel = [&](const VObj::CRect& text) {
        return !IsLongLine(text) && std::ranges::none_of(labels, [&](const VObj::CRect& next) {
            return next.left >= text.right && next.left - text.right < Height(first);
        });
    };
    const bool areLabels =
        labels.size() > 1 && std::ranges::all_of(labels, isLabel) && drawing.left - edge < row.left &&
        row.right < drawing.right + edge && !ReachesText(row, drawing) &&
        std::ranges::none_of(others, [&](const VObj::CRect& text) { return RoomBetween(text, row) <= room; });
    return areLabels ? Joined(drawing, row) : drawing;
}

/// Where the upright axis of a chart has a title, which is turned, the level one has one, too.
VObj::CRect CDrawingFinder::WithTitlesOfAxes(const VObj::CRect& drawing) const {
    const auto upright = std::ranges::find_if(turned, [&](const VObj::CRect& line) {
        return line.right <= drawing.left + Width(line) && drawing.top < line.bottom && line.top < drawing.bottom &&
               Height(line) < Height(drawing) && RoomBetween(line, drawing) < 3 * Width(line);
    });
    if (upright == turned.end()) {
        return drawing;
    }
    const VObj::CRect whole = Joined(drawing, *upright);
    const auto level = std::ranges::find_if(rows, [&](const VObj::CRect& row) {
        return row.top >= drawing.bottom && row.top - drawing.bottom < 2 * Height(row) &&
               2 * Width(row) < Width(drawing) && Height(row) < 2 * Width(*upright) &&
               AreNear(row.left + row.right, drawing.left + drawing.right, Width(drawing) / 4);
    });
    return level == rows.end() ? whole : Joined(whole, *level);
}

/// Whether a drawing would come over lines of text if something belonged to it. What is small may be a part of them.
bool CDrawingFinder::ReachesText(const VObj::CRect& place, const VObj::CRect& drawing) const {
    const VObj::CRect whole = Joined(drawing, place);
    return std::max(Width(drawing), Height(drawing)) >= resolution &&
           std::ranges::any_of(rows, [&](const VObj::CRect& row) {
               return IsLongLine(row) && row != place && !Common(whole, row).IsEmpty() &&
                      Common(drawing, row).IsEmpty();
           });
}

/// What is drawn right above or below a drawing goes on with it.
bool CDrawingFinder::IsNextPart(const CDrawnPart& part, const VObj::CRect& drawing) const {
    return part.isDrawn && part.place.left < drawing.right && drawing.left < part.place.right &&
           RoomBetween(part.place, drawing) < resolution / 5;
}

VObj::CRect CDrawingFinder::WithAllBeside(VObj::CRect drawing) const {
    const auto join = [&](const VObj::CRect& place) {
        drawing = ReachesText(place, drawing) ? drawing : Joined(drawing, place);
    };
    for (VObj::CRect before; before != drawing;) {
        before = drawing;
        drawing = WithLabelsInRow(WithLabelsInRow(drawing, true), false);
        for (const VObj::CRect& row : rows) {
            if (!drawing.IncludesRect(row) && IsLabel(row, drawing)) {
                join(row);
            }
        }
        for (const CDrawnPart& part : parts) {
            if (!drawing.IncludesRect(part.place) && (RunsAlong(part.place, drawing) || IsNextPart(part, drawing) ||
                                                      (!part.isArea && IsLineOfChart(part.place, drawing)))) {
                join(part.place);
            }
        }
    }
    return WithTitlesOfAxes(drawing);
}

/// Two may have grown over the same labels.
void CDrawingFinder::JoinOverlapping() {
    VObj::CArray<VObj::CRect> joined;
    for (VObj::CRect drawing : drawings) {
        const auto isOver = [&](const VObj::CRect& other) { return !Common(drawing, other).IsEmpty(); };
        for (auto other = std::ranges::find_if(joined, isOver); other != joined.end();
             other = std::ranges::find_if(joined, isOver)) {  // it may have come over others
            drawing = Joined(drawing, *other);
            joined.erase(other);
        }
        joined.push_back(drawing);
    }
    drawings = std::move(joined);
}

/// What is as tall as a drawing and stands in a row with it is drawn, too, however plain.
void CDrawingFinder::AddOthersInRow(const VObj::CRect& drawing) {
    const int32_t same = resolution / 50;
    VObj::CRect left;
    VObj::CRect right;
    for (const CDrawnPart& part : parts) {
        const auto isNear = [&](const VObj::CRect& other) { return !Common(part.place, other).IsEmpty(); };
        if (AreNear(part.place.top, drawing.top, same) && AreNear(part.place.bottom, drawing.bottom, same) &&
            RoomBetween(part.place, drawing) < 3 * Height(drawing) && std::ranges::none_of(drawings, isNear) &&
            std::ranges::none_of(rows, isNear)) {
            VObj::CRect& side = part.place.left < drawing.left ? left : right;
            side = side.IsEmpty() ? part.place : Joined(side, part.place);
        }
    }
    for (const VObj::CRect& side : {left, right}) {
        if (!side.IsEmpty()) {
            drawings.push_back(side);
        }
    }
}

VObj::CArray<VObj::CRect> CDrawingFinder::Find() {
    std::ranges::for_each(Group(parts), [this](const CParts& group) { AddDrawings(group); });
    for (const VObj::CRect& drawing : VObj::CArray<VObj::CRect>(drawings)) {
        if (Height(drawing) > resolution / 2) {
            AddOthersInRow(drawing);
        }
    }
    JoinOverlapping();
    // They may have grown over a text, which would be lost.
    std::erase_if(drawings, [this](const VObj::CRect& drawing) { return HoldsText(drawing); });
    return std::move(drawings);
}

}  // namespace

VObj::CArray<VObj::CRect> FindDrawings(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                       const VObj::CArray<VObj::CRect>& photos, const VObj::CArray<VObj::CRect>& grids,
                                       PIX* ground, int32_t scale) {
    constexpr std::size_t most = 200;  // the largest hold the others
    VObj::CArray<VObj::CRect> rows = FindLetterRows(shapes, page.resolution);
    CParts parts = FindDrawnParts(page, shapes, rows, ground, scale);
    std::ranges::transform(photos, std::back_inserter(parts), [](const VObj::CRect& photo) {
        return CDrawnPart{photo, true, true};
    });
    std::ranges::transform(grids, std::back_inserter(parts), [](const VObj::CRect& grid) {
        return CDrawnPart{grid, true};
    });
    std::ranges::transform(FindRowsOfBoxes(parts, rows, page.resolution), std::back_inserter(parts),
                           [](const VObj::CRect& boxes) {
                               return CDrawnPart{boxes, true};
                           });
    if (ShowsThrough(parts, rows)) {
        std::ranges::for_each(parts, [](CDrawnPart& part) { part.isDrawn &= !part.isArea; });
    }
    std::ranges::stable_sort(parts, std::greater(), [](const CDrawnPart& part) { return Area(part.place); });
    parts.resize(std::min(parts.size(), most));
    VObj::CArray<VObj::CRect> letters = shapes;
    std::erase_if(
        letters, [&](const VObj::CRect& shape) { return std::max(Width(shape), Height(shape)) > page.resolution / 4; });
    VObj::CArray<VObj::CRect> drawings =
        CDrawingFinder(std::move(parts), photos, std::move(rows), TakeTurnedLines(letters, page.resolution),
                       BoundsOf(page.pix.gray.get()), page.resolution)
            .Find();
    std::ranges::copy_if(photos, std::back_inserter(drawings), [&](const VObj::CRect& photo) {
        return std::ranges::none_of(drawings, [&](const VObj::CRect& drawing) { return CoversMost(drawing, photo); });
    });
    return drawings;
}

}  // namespace Recognition
