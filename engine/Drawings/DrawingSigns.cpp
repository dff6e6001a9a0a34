#include "Drawings/DrawingSigns.h"

#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <tuple>
#include <utility>

namespace Drawings {

namespace {

using EKind = CDrawnShape::EKind;

constexpr double Exact = 1.5;

bool IsLevel(const CPlace& line) {
    return Width(line) > Height(line);
}
bool IsThin(const CPlace& place) {
    return std::min(Width(place), Height(place)) < 3;
}

/// How many rows these stand in, or columns; none when some of them touch, or nearly do.
std::size_t CountRows(std::vector<CPlace> boxes, double CPlace::*top, double CPlace::*left, double CPlace::*right) {
    std::ranges::sort(boxes, {}, [&](const CPlace& box) { return std::pair(std::round(box.*top), box.*left); });
    std::size_t rows = 1;
    for (std::size_t i = 1; i < boxes.size(); ++i) {
        const CPlace& last = boxes[i - 1];
        if (std::round(boxes[i].*top) != std::round(last.*top)) {
            ++rows;
        } else if (boxes[i].*left < last.*right + std::min(Width(last), Height(last)) / 5) {
            return 0;
        }
    }
    return rows;
}

/// Upright bars with one foot. No more than one of them may be missing in between: else the next chart begins.
std::vector<CPlace> FindUprightBars(std::vector<CPlace> bars, double leastRoom) {
    constexpr std::ptrdiff_t fewest = 3;
    std::vector<CPlace> found;
    std::ranges::sort(bars, {}, [](const CPlace& bar) { return std::pair(std::round(bar.bottom), bar.left); });
    for (auto begin = bars.begin(), end = begin; begin != bars.end(); begin = end) {
        CPlace whole = *begin;
        double lowest = Height(whole);
        double widestRoom = 3 * Width(whole);
        for (end = begin + 1; end != bars.end(); ++end) {
            const CPlace& last = *(end - 1);
            if (std::abs(end->bottom - last.bottom) > 1 || std::abs(Width(*end) - Width(last)) > 1 ||
                end->left < last.right + leastRoom || end->left > last.right + widestRoom) {
                break;
            }
            widestRoom = std::min(widestRoom, 2 * std::max(end->left - last.right, 0.0) + Width(last) + 1);
            whole = Joined(whole, *end);
            lowest = std::min(lowest, Height(*end));
        }
        if (end - begin >= fewest && lowest < 0.95 * Height(whole)) {
            found.push_back(whole);
        }
    }
    return found;
}

/// Whether most have a neighbour on their right. Boxes to tick stand further apart.
bool StandClose(const std::vector<CPlace>& boxes) {
    constexpr std::size_t most = 1000;
    const auto hasNeighbour = [&](const CPlace& box) {
        return std::ranges::any_of(boxes, [&](const CPlace& other) {
            const double room = other.left - box.right;
            const bool isInRow = std::abs(other.top - box.top) * 2 < Height(box);
            const bool isAtCorner = std::min(std::abs(other.top - box.bottom), std::abs(other.bottom - box.top)) < 2;
            return isInRow ? room > 0 && 4 * room < 3 * Width(box) : isAtCorner && std::abs(room) < 2;
        });
    };
    return boxes.size() < most && std::ranges::count_if(boxes, hasNeighbour) * 2 > std::ssize(boxes);
}

/// Whether boxes touch each other across and down, and most rows and columns have gaps: the words of a crossword.
bool AreCrossing(const std::vector<CPlace>& boxes) {
    constexpr std::size_t most = 1000;
    if (boxes.size() > most) {
        return false;
    }
    const auto countTouching = [&](double CPlace::*begin, double CPlace::*end, double CPlace::*side) {
        return std::ranges::count_if(boxes, [&](const CPlace& box) {
            return std::ranges::any_of(boxes, [&](const CPlace& next) {
                return std::abs(next.*begin - box.*end) < Exact && std::abs(next.*side - box.*side) < Exact;
            });
        });
    };
    const auto areBroken = [&](double CPlace::*side, double CPlace::*other) {
        std::map<double, std::ptrdiff_t> rows;
        std::map<double, std::ptrdiff_t> columns;
        for (const CPlace& box : boxes) {
            ++rows[std::round(box.*side)];
            ++columns[std::round(box.*other)];
        }
        const auto isWhole = [&](const auto& row) { return row.second >= std::ssize(columns); };
        return 2 * std::ranges::count_if(rows, isWhole) < std::ssize(rows);
    };
    return 4 * countTouching(&CPlace::left, &CPlace::right, &CPlace::top) > std::ssize(boxes) &&
           4 * countTouching(&CPlace::top, &CPlace::bottom, &CPlace::left) > std::ssize(boxes) &&
           areBroken(&CPlace::top, &CPlace::left) && areBroken(&CPlace::left, &CPlace::top);
}

/// The widest one between a box and the one next to it in its row.
double RoomBetweenNeighbours(std::vector<CPlace> boxes) {
    std::ranges::sort(boxes, {}, [](const CPlace& box) { return std::pair(std::round(box.top), box.left); });
    double widest = 0;
    for (std::size_t i = 1; i < boxes.size(); ++i) {
        if (std::abs(boxes[i].top - boxes[i - 1].top) < 1) {
            widest = std::max(widest, RoomBetween(boxes[i - 1], boxes[i]));
        }
    }
    return widest;
}

/// Whether some line, or edges of boxes in one line, leads from the left side to the right one.
bool HaveThroughLine(const std::vector<CDrawnShape>& shapes, const CPlace& whole) {
    std::vector<CPlace> edges;
    for (const CDrawnShape& shape : shapes) {
        const CPlace& place = shape.place;
        if (shape.kind != EKind::Drawing) {
            edges.push_back({place.left, place.top, place.right, place.top});
            edges.push_back({place.left, place.bottom, place.right, place.bottom});
        }
    }
    std::ranges::sort(edges, {}, [](const CPlace& edge) { return edge.top; });
    for (auto begin = edges.begin(); begin != edges.end();) {
        const auto end =
            std::find_if(begin, edges.end(), [&](const CPlace& edge) { return edge.top > begin->top + Exact; });
        std::sort(begin, end, [](const CPlace& one, const CPlace& other) { return one.left < other.left; });
        double reached = whole.left;
        for (; begin != end; ++begin) {
            if (begin->left < reached + 2 * Exact) {
                reached = std::max(reached, begin->right);
            }
        }
        if (reached > whole.right - 2 * Exact) {
            return true;
        }
    }
    return false;
}

/// Whether lines end inside, where nothing else is.
bool EndInTheOpen(const std::vector<CDrawnShape>& shapes, const CPlace& whole, CEffort& effort) {
    constexpr int32_t fewest = 2;
    constexpr double dashes = 4;  // between two of one line
    constexpr std::size_t most = 1000;
    const CPlace inner = Widened(whole, -2 * Exact);
    const auto isOpen = [&](const CDrawnShape& line, double x, double y) {
        const bool isInside =
            IsLevel(line.place) ? inner.left < x && x < inner.right : inner.top < y && y < inner.bottom;
        const CPlace end{x, y, x, y};
        return isInside && std::ranges::none_of(shapes, [&](const CDrawnShape& other) {
                   return &other != &line && Touch(Widened(other.place, dashes), end) &&
                          (other.kind != EKind::Outline || !Holds(Widened(other.place, -dashes), end));
               });
    };
    if (shapes.size() > most) {
        return false;
    }
    int32_t count = 0;
    for (const CDrawnShape& line : shapes) {
        const auto& [left, top, right, bottom] = line.place;
        if (line.kind == EKind::Line && IsThin(line.place)) {
            effort.Add(shapes.size());
            const double x = (left + right) / 2;
            const double y = (top + bottom) / 2;
            count += IsLevel(line.place) ? isOpen(line, left, y) + isOpen(line, right, y)
                                         : isOpen(line, x, top) + isOpen(line, x, bottom);
        }
        if (count >= fewest) {
            return true;
        }
    }
    return false;
}

/// Whether there are boxes too thin for a line of text, or too narrow for a word, as boards and pipes are.
bool HaveBoards(const std::vector<CDrawnShape>& shapes) {
    constexpr std::ptrdiff_t fewest = 3;
    constexpr double lowest = 10;
    constexpr double narrowest = 18;
    return std::ranges::count_if(shapes, [](const CDrawnShape& shape) {
               const double width = Width(shape.place);
               const double height = Height(shape.place);
               return shape.kind == EKind::Outline &&
                      ((height < lowest && width > 4 * height) || (width < narrowest && height > 4 * width));
           }) >= fewest;
}

/// Boxes that stand together, without those further away: a page may have two chess boards.
std::vector<std::vector<CPlace>> DivideByRoom(std::vector<CPlace> boxes) {
    constexpr double widest = 3;  // times a box, as an aisle between seats
    std::vector<std::vector<CPlace>> groups;
    while (!boxes.empty()) {
        std::vector<CPlace> group{boxes.back()};
        boxes.pop_back();
        for (std::size_t i = 0; i < group.size(); ++i) {
            const auto others = std::partition(boxes.begin(), boxes.end(), [box = group[i]](const CPlace& other) {
                return RoomBetween(box, other) > widest * std::max(Width(box), Height(box));
            });
            group.insert(group.end(), others, boxes.end());
            boxes.erase(others, boxes.end());
        }
        groups.push_back(std::move(group));
    }
    return groups;
}

/// Boxes of one size that stand together.
std::vector<std::vector<CPlace>> FindAlikeBoxes(const std::vector<CDrawnShape>& shapes) {
    constexpr double smallest = 7;
    constexpr double same = 1.5;       // scans are not exact
    constexpr std::size_t most = 400;  // maps have more of anything
    std::vector<std::vector<CPlace>> sizes;
    for (const CDrawnShape& shape : shapes) {
        const CPlace& place = shape.place;
        if (!IsBox(shape) || std::min(Width(place), Height(place)) <= smallest) {
            continue;
        }
        const auto alike = std::ranges::find_if(sizes, [&](const std::vector<CPlace>& boxes) {
            return std::abs(Width(boxes.front()) - Width(place)) < same &&
                   std::abs(Height(boxes.front()) - Height(place)) < same;
        });
        if (alike == sizes.end()) {
            if (sizes.size() == most) {
                return {};
            }
            sizes.push_back({place});
        } else if (alike->size() < most && std::ranges::none_of(*alike, [&](const CPlace& other) {
                       return Touch(Widened(other, -same), place);
                   })) {
            alike->push_back(place);  // a ground and its frame are one
        }
    }
    std::vector<std::vector<CPlace>> groups;
    for (std::vector<CPlace>& boxes : sizes) {
        std::ranges::move(DivideByRoom(std::move(boxes)), std::back_inserter(groups));
    }
    return groups;
}

}  // namespace

/// Makes one line of the dashes of each, and answers where these end. Those up to a length run across, whatever their
/// shape.
static std::vector<CDrawnShape>::iterator JoinDashes(std::vector<CDrawnShape>::iterator begin,
                                                     std::vector<CDrawnShape>::iterator end, double longestDot) {
    constexpr double widestGap = 4;
    const auto runsAcross = [&](const CPlace& place) {
        return IsLevel(place) || std::max(Width(place), Height(place)) < longestDot;
    };
    std::sort(begin, end, [&](const CDrawnShape& one, const CDrawnShape& other) {
        const auto asTuple = [&](const CPlace& place) {
            const bool isLevel = runsAcross(place);
            return std::tuple(isLevel, std::round(4 * (isLevel ? place.top : place.left)),
                              isLevel ? place.left : place.top);
        };
        return asTuple(one.place) < asTuple(other.place);
    });
    auto last = begin;
    for (auto dash = begin + 1; dash != end; ++dash) {
        const CPlace joined = Joined(last->place, dash->place);
        const bool goesOn = runsAcross(last->place) == runsAcross(dash->place) && IsThin(joined) &&
                            RoomBetween(last->place, dash->place) < widestGap;
        if (goesOn) {
            last->place = joined;
        } else {
            *++last = *dash;
        }
    }
    return last + 1;
}

void JoinDashes(std::vector<CDrawnShape>& shapes) {
    constexpr double longest = 12;
    constexpr double longestDot = 2;
    const auto isDash = [](const CDrawnShape& shape) {
        return shape.kind == EKind::Line && std::max(Width(shape.place), Height(shape.place)) < longest;
    };
    const auto dashes = std::partition(shapes.begin(), shapes.end(), std::not_fn(isDash));
    if (dashes != shapes.end()) {
        const auto lines = JoinDashes(dashes, shapes.end(), longestDot);
        shapes.erase(JoinDashes(dashes, lines, 0), shapes.end());
    }
}

bool AreNoTable(const std::vector<CDrawnShape>& shapes, const CPlace& whole, CEffort& effort) {
    constexpr std::size_t fewest = 3;
    return shapes.size() >= fewest &&
           (!HaveThroughLine(shapes, whole) || HaveBoards(shapes) || EndInTheOpen(shapes, whole, effort));
}

/// Whether other shapes touch a line at both ends, as the edge of a cell between two lines.
static bool EndsAtOthers(const CPlace& line, const std::vector<CDrawnShape>& shapes) {
    const bool isLevel = IsLevel(line);
    const CPlace first{line.left, line.top, isLevel ? line.left : line.right, isLevel ? line.bottom : line.top};
    const CPlace last{isLevel ? line.right : line.left, isLevel ? line.top : line.bottom, line.right, line.bottom};
    const auto isTouched = [&](const CPlace& end) {
        return std::ranges::any_of(shapes, [&](const CDrawnShape& other) {
            return Touch(Widened(other.place, Exact), end) && !Holds(Widened(other.place, Exact), line) &&
                   !Holds(Widened(line, Exact), other.place);
        });
    };
    return isTouched(first) && isTouched(last);
}

/// The marks of scales: short lines in a row, apart from each other.
static std::vector<CPlace> FindScaleMarks(const std::vector<CDrawnShape>& shapes, CEffort& effort) {
    constexpr std::ptrdiff_t fewest = 3;
    constexpr double shortest = 2;  // dots lead from a name to its price
    constexpr double longest = 11;
    std::vector<CPlace> marks;
    for (const CDrawnShape& shape : shapes) {
        const double length = std::max(Width(shape.place), Height(shape.place));
        if (shape.kind == EKind::Line && length > shortest && length < longest) {
            effort.Add(shapes.size());
            if (!EndsAtOthers(shape.place, shapes)) {
                marks.push_back(shape.place);
            }
        }
    }
    effort.Add(marks.size() * marks.size());
    std::vector<CPlace> inRows;
    std::ranges::copy_if(marks, std::back_inserter(inRows), [&](const CPlace& mark) {
        const auto begin = IsLevel(mark) ? &CPlace::left : &CPlace::top;
        const auto end = IsLevel(mark) ? &CPlace::right : &CPlace::bottom;
        const auto isInRow = [&](const CPlace& other) {
            return std::abs(other.*begin - mark.*begin) < 1 && std::abs(other.*end - mark.*end) < 1 &&
                   RoomBetween(mark, other) > mark.*end - mark.*begin;
        };
        return std::ranges::count_if(marks, isInRow) >= fewest - 1;
    });
    return inRows;
}

bool HoldScale(const std::vector<CDrawnShape>& shapes, CEffort& effort) {
    return !FindScaleMarks(shapes, effort).empty();
}

bool HoldTwoScales(const std::vector<CDrawnShape>& shapes, CEffort& effort) {
    const std::vector<CPlace> marks = FindScaleMarks(shapes, effort);
    return std::ranges::any_of(marks, IsLevel) && !std::ranges::all_of(marks, IsLevel);
}

bool HaveAxes(const std::vector<CDrawnShape>& shapes, const CPlace& place) {
    const auto hasLine = [&](const CPlace& side) {
        return std::ranges::any_of(shapes, [&](const CDrawnShape& shape) {
            return shape.kind == EKind::Line && Holds(Widened(side, 2 * Exact), shape.place) &&
                   std::max(Width(shape.place), Height(shape.place)) > 0.9 * std::max(Width(side), Height(side));
        });
    };
    const auto& [left, top, right, bottom] = place;
    return hasLine({left, top, left, bottom}) && hasLine({left, bottom, right, bottom}) &&
           !hasLine({left, top, right, top}) && !hasLine({right, top, right, bottom});
}

bool HoldLinesOfLogo(const std::vector<CDrawnShape>& shapes, const CPlace& whole) {
    constexpr double edge = 4;
    return IsSmall(whole) && std::ranges::any_of(shapes, [inner = Widened(whole, -edge)](const CDrawnShape& shape) {
               return shape.kind == EKind::Line && HoldsMiddle(inner, shape.place);
           });
}

std::vector<CPlace> FindBarCharts(const std::vector<CPlace>& bars, double leastRoom) {
    std::vector<CPlace> found = FindUprightBars(bars, leastRoom);
    std::vector<CPlace> turned;
    std::ranges::transform(bars, std::back_inserter(turned), [](const CPlace& bar) {
        return CPlace{bar.top, -bar.right, bar.bottom, -bar.left};
    });
    std::ranges::transform(FindUprightBars(std::move(turned), leastRoom), std::back_inserter(found),
                           [](const CPlace& chart) {
                               return CPlace{-chart.bottom, chart.left, -chart.top, chart.right};
                           });
    return found;
}

std::vector<CDrawing> FindRowsOfBoxes(const std::vector<CDrawnShape>& shapes, const std::vector<CPlace>& words) {
    constexpr std::size_t fewestRows = 3;
    std::vector<CDrawing> found;
    for (const std::vector<CPlace>& boxes : FindAlikeBoxes(shapes)) {
        if (boxes.size() < fewestRows * fewestRows) {
            continue;
        }
        const CPlace whole = std::accumulate(boxes.begin(), boxes.end(), boxes.front(), Joined);
        const auto inside = std::ranges::count_if(words, [&](const CPlace& word) { return HoldsMiddle(whole, word); });
        const bool areApart = CountRows(boxes, &CPlace::top, &CPlace::left, &CPlace::right) >= fewestRows &&
                              CountRows(boxes, &CPlace::left, &CPlace::top, &CPlace::bottom) >= fewestRows;
        if (areApart ? StandClose(boxes) && inside <= std::ssize(boxes) * 3 / 2
                     : 2 * inside < std::ssize(boxes) && AreCrossing(boxes)) {
            found.push_back({.place = whole, .room = RoomBetweenNeighbours(boxes)});
        }
    }
    return found;
}

}  // namespace Drawings
