#include "Recognition/Layout/Pictures/ExactShapes.h"

#include <cmath>
#include <functional>
#include <span>
#include <utility>

namespace Recognition {

namespace {

using Drawings::CDrawnShape;
using Drawings::CPlace;

/// The sides of places along lines of one direction.
struct CDirection {
    double CPlace::*begin;
    double CPlace::*end;
    double CPlace::*top;
    double CPlace::*bottom;

    double GetLength(const CPlace& place) const { return place.*end - place.*begin; }
    double GetMiddle(const CPlace& place) const { return (place.*top + place.*bottom) / 2; }
    bool IsLine(const CDrawnShape& shape) const {
        return shape.kind == CDrawnShape::EKind::Line &&
               GetLength(shape.place) > shape.place.*bottom - shape.place.*top;
    }
};
constexpr CDirection Level{&CPlace::left, &CPlace::right, &CPlace::top, &CPlace::bottom};
constexpr CDirection Upright{&CPlace::top, &CPlace::bottom, &CPlace::left, &CPlace::right};

/// How far one gets from the end of a line over what hides it: that neither lies along it nor behind all of it, as the
/// border of a page does.
double GetHiddenEnd(const CPlace& line, double middle, const std::vector<CPlace>& areas, const CDirection& way) {
    constexpr double room = 2.5;
    double reached = line.*way.end;
    for (bool grows = true; std::exchange(grows, false);) {
        for (const CPlace& area : areas) {
            if (area.*way.top < middle - 2 && middle + 2 < area.*way.bottom &&
                area.*way.begin > line.*way.begin - room && area.*way.begin < reached + room &&
                area.*way.end > reached) {
                reached = area.*way.end;
                grows = true;
            }
        }
    }
    return reached + room;
}

/// Whether a line ends where another one begins that goes across, as the edges of a box do.
bool IsCorner(double end, double middle, std::span<const CDrawnShape> shapes, const CDirection& way) {
    constexpr double near = 2;
    return std::ranges::any_of(shapes, [&](const CDrawnShape& shape) {
        const CPlace& place = shape.place;
        return shape.kind == CDrawnShape::EKind::Line && place.*way.begin - near < end && end < place.*way.end + near &&
               std::min(std::abs(place.*way.top - middle), std::abs(place.*way.bottom - middle)) < near;
    });
}

void JoinLines(std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& areas, const CDirection& way) {
    constexpr double widestGap = 12;
    const auto first =
        std::partition(shapes.begin(), shapes.end(), [&](const CDrawnShape& shape) { return !way.IsLine(shape); });
    const std::span across(shapes.begin(), first);
    std::sort(first, shapes.end(), [&](const CDrawnShape& one, const CDrawnShape& other) {
        return one.place.*way.begin < other.place.*way.begin;
    });
    std::vector<CDrawnShape> lines;
    for (auto line = first; line != shapes.end(); ++line) {
        const double begin = line->place.*way.begin;
        const auto goesOn = [&](const CDrawnShape& last) {
            const double end = last.place.*way.end;
            const double middle = way.GetMiddle(line->place);
            const double longer = std::max(way.GetLength(last.place), way.GetLength(line->place));
            const double apart = std::abs(middle - way.GetMiddle(last.place));
            const bool isSame = apart < 0.75 && begin < end;  // was found twice
            return apart <= 1.5 && (begin >= end - 1 || isSame) &&
                   (begin - end < std::min(longer / 4, widestGap) ||
                    GetHiddenEnd(last.place, middle, areas, way) >= begin) &&
                   !(begin - end > 2 && IsCorner(end, middle, across, way) && IsCorner(begin, middle, across, way));
        };
        const auto last = std::ranges::find_if(lines, goesOn);
        if (last != lines.end()) {
            last->place = Joined(last->place, line->place);
        } else {
            lines.push_back(*line);
        }
    }
    shapes.erase(first, shapes.end());
    std::ranges::copy(lines, std::back_inserter(shapes));
}

/// Slanted strokes may end anywhere.
void Align(std::vector<CDrawnShape>& shapes, const CDirection& way) {
    constexpr double same = 2;
    std::vector<double*> edges;
    for (CDrawnShape& shape : shapes) {
        if (shape.kind != CDrawnShape::EKind::Drawing && way.GetLength(shape.place) > 2 * same) {
            edges.push_back(&(shape.place.*way.begin));
            edges.push_back(&(shape.place.*way.end));
        }
    }
    std::ranges::sort(edges, {}, [](const double* edge) { return *edge; });
    for (std::size_t first = 0, end = 0; first < edges.size(); first = end) {
        const double least = *edges[first];
        while (end < edges.size() && *edges[end] < least + same) {
            ++end;
        }
        const double middle = *edges[(first + end) / 2];
        std::for_each(edges.begin() + static_cast<std::ptrdiff_t>(first),
                      edges.begin() + static_cast<std::ptrdiff_t>(end), [=](double* edge) { *edge = middle; });
    }
}

}  // namespace

void MakeExact(std::vector<CDrawnShape>& shapes) {
    constexpr std::size_t most = 2000;  // more are no drawing that one could make out
    if (shapes.size() > most) {
        return;
    }
    std::vector<CPlace> areas;
    for (const CDrawnShape& shape : shapes) {
        if (shape.kind != CDrawnShape::EKind::Line && shape.kind != CDrawnShape::EKind::Outline) {
            areas.push_back(shape.place);
        }
    }
    for (const CDirection& way : {Level, Upright}) {
        JoinLines(shapes, areas, way);
    }
    for (const CDirection& way : {Level, Upright}) {
        Align(shapes, way);
    }
}

}  // namespace Recognition
