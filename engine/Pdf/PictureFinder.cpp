#include "Pdf/PictureFinder.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

namespace PdfService {

namespace {

using EKind = CDrawnShape::EKind;

double Width(const CPlace& place) {
    return place.right - place.left;
}
double Height(const CPlace& place) {
    return place.bottom - place.top;
}
double Area(const CPlace& place) {
    return std::max(0.0, Width(place)) * std::max(0.0, Height(place));
}
CPlace Widened(const CPlace& place, double by) {
    return {place.left - by, place.top - by, place.right + by, place.bottom + by};
}
CPlace Common(const CPlace& one, const CPlace& other) {
    return {std::max(one.left, other.left), std::max(one.top, other.top), std::min(one.right, other.right),
            std::min(one.bottom, other.bottom)};
}
bool Touch(const CPlace& one, const CPlace& other) {
    return one.left <= other.right && other.left <= one.right && one.top <= other.bottom && other.top <= one.bottom;
}
bool Holds(const CPlace& outer, const CPlace& inner) {
    return outer.left <= inner.left && inner.right <= outer.right && outer.top <= inner.top &&
           inner.bottom <= outer.bottom;
}
bool HoldsMiddle(const CPlace& outer, const CPlace& inner) {
    const double x = (inner.left + inner.right) / 2;
    const double y = (inner.top + inner.bottom) / 2;
    return outer.left <= x && x <= outer.right && outer.top <= y && y <= outer.bottom;
}

double RoomBetween(const CPlace& one, const CPlace& other) {
    const double across = std::max(one.left - other.right, other.left - one.right);
    const double down = std::max(one.top - other.bottom, other.top - one.bottom);
    return std::max({across, down, 0.0});
}

bool HaveCommonSide(const CPlace& one, const CPlace& other) {
    const auto areSame = [](double edge, double otherEdge) { return std::abs(edge - otherEdge) < 1; };
    return (areSame(one.left, other.left) && areSame(one.right, other.right)) ||
           (areSame(one.top, other.top) && areSame(one.bottom, other.bottom));
}

bool IsBox(const CDrawnShape& shape) {
    return shape.kind == EKind::Outline || shape.kind == EKind::Area;
}

/// Counts the steps of all that grows with the square of what a page holds, and throws when a page takes too long.
class CEffort {
public:
    void Add(std::size_t more) {
        constexpr std::size_t most = 100'000'000;  // part of a second
        steps += more;
        if (steps > most) {
            throw CTooLong();
        }
    }
    struct CTooLong {};

private:
    std::size_t steps = 0;
};

/// Words beside each other.
std::vector<CPlace> FindLines(std::vector<CPlace> words, CEffort& effort) {
    std::ranges::sort(words, {}, [](const CPlace& word) { return word.left; });
    std::vector<CPlace> lines;
    for (const CPlace& word : words) {
        const auto line = std::ranges::find_if(lines, [&](const CPlace& each) {
            const double common = std::min(each.bottom, word.bottom) - std::max(each.top, word.top);
            const double height = std::min(Height(each), Height(word));
            return common * 2 > height && word.left - each.right < height;
        });
        effort.Add(static_cast<std::size_t>(line - lines.begin()));
        if (line != lines.end()) {
            *line = Joined(*line, word);
        } else {
            lines.push_back(word);
        }
    }
    return lines;
}

/// Whether some of these are the marks of a scale: short lines in a row, apart from each other. A frame may have two at
/// its corners.
bool HoldScale(std::vector<CDrawnShape> shapes, CEffort& effort) {
    constexpr std::ptrdiff_t fewest = 3;
    constexpr double shortest = 2;  // dots lead from a name to its price
    constexpr double longest = 6;
    std::erase_if(shapes, [](const CDrawnShape& shape) {
        const double length = std::max(Width(shape.place), Height(shape.place));
        return shape.kind != EKind::Line || length <= shortest || length >= longest;
    });
    effort.Add(shapes.size() * shapes.size());
    return std::ranges::any_of(shapes, [&](const CDrawnShape& shape) {
        const CPlace& mark = shape.place;
        const bool isLevel = Width(mark) > Height(mark);
        const auto begin = isLevel ? &CPlace::left : &CPlace::top;
        const auto end = isLevel ? &CPlace::right : &CPlace::bottom;
        const auto isInRow = [&](const CPlace& other) {
            return std::abs(other.*begin - mark.*begin) < 1 && std::abs(other.*end - mark.*end) < 1 &&
                   RoomBetween(mark, other) > mark.*end - mark.*begin;
        };
        return std::ranges::count_if(shapes, isInRow, &CDrawnShape::place) >= fewest - 1;
    });
}

/// Whether lines cross inside a place that is too small for a table, as in a logo. Boxes to tick have nothing inside.
bool HoldLinesOfLogo(const std::vector<CDrawnShape>& shapes, const CPlace& whole) {
    constexpr double largest = 44;
    constexpr double edge = 4;
    return std::max(Width(whole), Height(whole)) < largest &&
           std::ranges::any_of(shapes, [inner = Widened(whole, -edge)](const CDrawnShape& shape) {
               return shape.kind == EKind::Line && HoldsMiddle(inner, shape.place);
           });
}

class CPictureFinder {
public:
    CPictureFinder(const std::vector<CDrawnShape>& drawnShapes, const std::vector<CPlace>& textWords, double width,
                   double height)
        : words(textWords), lines(FindLines(words, effort)), page{0, 0, width, height} {
        for (const CDrawnShape& shape : drawnShapes) {
            Add(shape);
        }
    }

    std::vector<CFoundPicture> Find() {
        JoinShapes();
        FindDrawings();
        FindBars();
        FindBarcodes();
        JoinFlatOnes();
        GrowToGrounds();
        AddLabels();
        return Take();
    }

private:
    /// Points between parts of one drawing.
    static constexpr double Near = 6;

    struct CPicture {
        CPlace place;
        bool isRaster = false;
        bool isFramed = false;
    };

    CEffort effort;
    const std::vector<CPlace>& words;
    const std::vector<CPlace> lines;
    const CPlace page;
    std::vector<CDrawnShape> shapes;
    std::vector<CDrawnShape> grounds;
    std::vector<std::size_t> groups;
    std::vector<CPicture> pictures;
    std::vector<CPlace> flatOnes;
    /// Boxes without text, which may be those of a chart.
    std::vector<CPlace> bars;

    void Add(const CDrawnShape& shape);
    /// Marks beside a line are.
    static bool IsFlat(const CPlace& place) { return std::min(Width(place), Height(place)) < 14; }
    bool IsAsPage(const CPlace& place) const { return Area(Common(place, page)) > 0.8 * Area(page); }
    std::vector<CPlace> GetWords(const CPlace& place);
    bool HoldsText(const CPlace& place);
    bool IsBehindText(const CPicture& picture);
    std::size_t GroupOf(std::size_t shape);
    void JoinShapes();
    static bool AreJoined(const CDrawnShape& one, const CDrawnShape& other);
    void FindDrawings();
    void AddDrawing(const std::vector<CDrawnShape>& group);
    bool AreLinked(const std::vector<CDrawnShape>& group);
    void FindBars();
    void FindBarcodes();
    void JoinFlatOnes();
    bool HasScale(const CPlace& ground);
    std::ptrdiff_t CountRows(const CPlace& place);
    bool HoldsTextBeside(const CPlace& ground, const CPlace& drawing, bool isFramed);
    bool IsGroundOf(const CDrawnShape& ground, const std::vector<CPicture>& inside);
    void GrowToGrounds();
    void AddLabels();
    std::vector<CFoundPicture> Take();
};

void CPictureFinder::Add(const CDrawnShape& shape) {
    constexpr std::size_t longestTitle = 15;
    const bool isCover = shape.kind == EKind::Picture && words.size() <= longestTitle;
    if (IsAsPage(shape.place) && !isCover) {
        return;
    }
    const bool isSeen = shape.kind != EKind::Ground && shape.kind != EKind::Form;
    if (!isSeen || IsBox(shape)) {
        grounds.push_back(shape);
    }
    if (isSeen) {
        shapes.push_back(shape);
    }
}

std::vector<CPlace> CPictureFinder::GetWords(const CPlace& place) {
    std::vector<CPlace> inside;
    effort.Add(words.size());
    std::ranges::copy_if(words, std::back_inserter(inside),
                         [&](const CPlace& word) { return HoldsMiddle(place, word); });
    return inside;
}

/// Two long lines below each other. Labels are shorter, or stand alone.
bool CPictureFinder::HoldsText(const CPlace& place) {
    constexpr double longLine = 14;  // times its height
    std::vector<CPlace> inside = FindLines(GetWords(place), effort);
    std::erase_if(inside, [](const CPlace& line) { return Width(line) < longLine * Height(line); });
    effort.Add(inside.size() * inside.size());
    return std::ranges::any_of(inside, [&](const CPlace& line) {
        return std::ranges::any_of(inside, [&](const CPlace& next) {
            return next.top > line.top && next.top - line.bottom < Height(line) && next.left < line.right &&
                   line.left < next.right && std::abs(Height(next) - Height(line)) < 0.2 * Height(line);
        });
    });
}

/// Texts run over the edges of what is drawn behind them, and titles stand on bands that are hardly higher.
bool CPictureFinder::IsBehindText(const CPicture& picture) {
    constexpr std::size_t mostLabels = 25;  // on a drawing as large as its page, which may also be a decorated text
    const CPlace& place = picture.place;
    effort.Add(lines.size());
    const bool isBand = 2 * Width(place) > Width(page);
    const auto isTitle = [&](const CPlace& line) {
        return HoldsMiddle(place, line) && 3 * Height(line) > Height(place) && Width(line) > Height(line);
    };
    return (isBand && std::ranges::any_of(lines, isTitle)) || HoldsText(place) ||
           (Area(place) > 0.7 * Area(page) && GetWords(place).size() > mostLabels) ||
           (!picture.isRaster && std::ranges::any_of(lines, [&](const CPlace& line) {
               const double height = Height(line);
               const double middle = (line.top + line.bottom) / 2;
               const auto runsOver = [&](double edge) {
                   return line.left < edge - height && line.right > edge + height;
               };
               return middle > place.top && middle < place.bottom && (runsOver(place.left) || runsOver(place.right));
           }));
}

std::size_t CPictureFinder::GroupOf(std::size_t shape) {
    while (groups[shape] != shape) {
        shape = groups[shape] = groups[groups[shape]];
    }
    return shape;
}

bool CPictureFinder::AreJoined(const CDrawnShape& one, const CDrawnShape& other) {
    const auto isDrawn = [](const CDrawnShape& shape) { return shape.kind == EKind::Drawing; };
    if ((IsBox(one) && Holds(Widened(one.place, -1), other.place)) ||
        (IsBox(other) && Holds(Widened(other.place, -1), one.place))) {
        return false;  // that is for later
    }
    if (one.kind == EKind::Picture || other.kind == EKind::Picture) {
        // One photo may come in strips; frames and boxes beside it may be those of texts.
        return Touch(Widened(one.place, 1), other.place) &&
               (one.kind == other.kind ? HaveCommonSide(one.place, other.place) : isDrawn(one) || isDrawn(other));
    }
    return Touch(Widened(one.place, isDrawn(one) && isDrawn(other) ? Near : 1), other.place);
}

void CPictureFinder::JoinShapes() {
    std::ranges::sort(shapes, {}, [](const CDrawnShape& shape) { return shape.place.top; });
    groups.resize(shapes.size());
    std::iota(groups.begin(), groups.end(), 0);
    std::vector<std::size_t> open;
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        std::erase_if(open, [&](std::size_t other) { return shapes[other].place.bottom + Near < shapes[i].place.top; });
        effort.Add(open.size());
        for (const std::size_t other : open) {
            if (GroupOf(other) != GroupOf(i) && AreJoined(shapes[other], shapes[i])) {
                groups[GroupOf(other)] = GroupOf(i);
            }
        }
        open.push_back(i);
    }
}

void CPictureFinder::FindDrawings() {
    std::vector<std::vector<CDrawnShape>> members(shapes.size());
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        members[GroupOf(i)].push_back(shapes[i]);
    }
    for (const std::vector<CDrawnShape>& group : members) {
        if (!group.empty()) {
            AddDrawing(group);
        }
    }
}

/// Whether boxes or drawings stand apart from each other and lines lead from one to the other. Those of tables touch,
/// or lines run along several.
bool CPictureFinder::AreLinked(const std::vector<CDrawnShape>& group) {
    constexpr std::size_t fewest = 3;
    std::vector<CPlace> boxes;
    for (const CDrawnShape& shape : group) {
        if (IsBox(shape) || shape.kind == EKind::Drawing) {
            boxes.push_back(Widened(shape.place, 1));
        }
    }
    effort.Add(boxes.size() * group.size());
    const auto runsAlongSeveral = [&](const CDrawnShape& line) {
        constexpr double thin = 3;  // others have several parts
        const CPlace& place = line.place;
        return line.kind == EKind::Line && std::min(Width(place), Height(place)) < thin &&
               std::ranges::count_if(boxes, [&](const CPlace& box) {
                   const CPlace common = Common(place, box);
                   return Touch(place, box) && std::max(Width(common), Height(common)) > Near;
               }) > 1;
    };
    return boxes.size() >= fewest && std::ranges::none_of(group, runsAlongSeveral) &&
           std::ranges::none_of(boxes, [&](const CPlace& box) {
               return std::ranges::any_of(boxes,
                                          [&](const CPlace& other) { return &other != &box && Touch(box, other); });
           });
}

/// Texts have lines and coloured boxes around them, too, but nothing that is slanted or round, nor boxes without text.
void CPictureFinder::AddDrawing(const std::vector<CDrawnShape>& group) {
    constexpr std::size_t fewestBars = 3;
    CPlace whole = group.front().place;
    std::optional<CPlace> sure;
    const std::size_t firstBar = bars.size();
    bool isRaster = false;
    const auto join = [&](const CPlace& place) { sure = sure ? Joined(*sure, place) : place; };
    for (const CDrawnShape& shape : group) {
        whole = Joined(whole, shape.place);
        isRaster |= shape.kind == EKind::Picture;
        if (shape.kind == EKind::Picture || shape.kind == EKind::Drawing) {
            join(shape.place);
        } else if (shape.kind == EKind::Area && GetWords(shape.place).empty()) {
            bars.push_back(shape.place);
        }
    }
    if (bars.size() >= firstBar + fewestBars) {
        std::ranges::for_each(std::span(bars).subspan(firstBar), join);
    }
    if (AreLinked(group) || HoldScale(group, effort) || (HoldLinesOfLogo(group, whole) && GetWords(whole).empty())) {
        sure = whole;
    }
    if (sure && IsFlat(whole)) {
        flatOnes.push_back(whole);
    }
    constexpr std::size_t mostWords = 4;  // for a shape; a ground has more
    const CPlace place = !sure || Area(*sure) * 3 > Area(whole) ? whole : *sure;
    if (sure && (isRaster || GetWords(place).size() <= mostWords * group.size())) {
        pictures.push_back({place, isRaster});
    }
}

/// Bars of different heights that stand side by side on one level, as thick as each other, are a chart.
void CPictureFinder::FindBars() {
    constexpr std::size_t fewest = 3;
    std::ranges::sort(bars, {}, [](const CPlace& bar) { return std::pair(std::round(bar.bottom), bar.left); });
    for (std::size_t begin = 0, end = 0; begin < bars.size(); begin = end) {
        CPlace whole = bars[begin];
        double lowest = Height(whole);
        for (end = begin + 1; end < bars.size(); ++end) {
            const CPlace& last = bars[end - 1];
            const CPlace& next = bars[end];
            if (std::abs(next.bottom - last.bottom) > 1 || std::abs(Width(next) - Width(last)) > 1 ||
                next.left < last.right - 1 || next.left > last.right + 3 * Width(last)) {
                break;
            }
            whole = Joined(whole, next);
            lowest = std::min(lowest, Height(next));
        }
        effort.Add(pictures.size());
        const auto isKnown = [&](const CPicture& picture) { return Holds(Widened(picture.place, 1), whole); };
        if (end - begin >= fewest && lowest < 0.95 * Height(whole) && std::ranges::none_of(pictures, isKnown)) {
            pictures.push_back({whole});
        }
    }
}

/// Upright lines that begin on one level and stand closer together than words could are a barcode.
void CPictureFinder::FindBarcodes() {
    constexpr std::size_t fewest = 15;
    std::vector<CPlace> strokes;
    for (const CDrawnShape& shape : shapes) {
        if ((shape.kind == EKind::Line || shape.kind == EKind::Area) && Height(shape.place) > 3 * Width(shape.place)) {
            strokes.push_back(shape.place);
        }
    }
    std::ranges::sort(strokes, {}, [](const CPlace& stroke) { return std::pair(std::round(stroke.top), stroke.left); });
    for (std::size_t begin = 0, end = 0; begin < strokes.size(); begin = end) {
        CPlace whole = strokes[begin];
        for (end = begin + 1; end < strokes.size(); ++end) {
            const CPlace& next = strokes[end];
            if (std::abs(next.top - whole.top) > 1 || next.left > whole.right + Near) {
                break;
            }
            whole = Joined(whole, next);
        }
        if (end - begin >= fewest) {
            effort.Add(pictures.size());
            std::erase_if(pictures, [&](const CPicture& part) { return Holds(Widened(whole, 1), part.place); });
            pictures.push_back({whole});
        }
    }
}

/// What is too flat to be a drawing of its own, as a line that tells a length, belongs to the one beside it.
void CPictureFinder::JoinFlatOnes() {
    constexpr double near = 3 * Near;
    effort.Add(pictures.size() * flatOnes.size());
    for (CPicture& drawing : pictures) {
        for (const CPlace& flat : flatOnes) {
            const CPlace reach = Widened(drawing.place, near);
            const bool isBeside = Touch(reach, flat) && ((reach.left < flat.left && flat.right < reach.right) ||
                                                         (reach.top < flat.top && flat.bottom < reach.bottom));
            if (isBeside && !drawing.isRaster && !IsFlat(drawing.place)) {
                drawing.place = Joined(drawing.place, flat);
            }
        }
    }
}

/// Whether a scale is drawn inside, as a photo has none.
bool CPictureFinder::HasScale(const CPlace& ground) {
    std::vector<CDrawnShape> inside;
    effort.Add(shapes.size());
    std::ranges::copy_if(shapes, std::back_inserter(inside),
                         [&](const CDrawnShape& shape) { return Holds(ground, shape.place); });
    return HoldScale(std::move(inside), effort);
}

/// How often several texts stand side by side.
std::ptrdiff_t CPictureFinder::CountRows(const CPlace& place) {
    const std::vector<CPlace> texts = FindLines(GetWords(place), effort);
    effort.Add(texts.size() * texts.size());
    return std::ranges::count_if(texts, [&](const CPlace& text) {
        const auto hasNeighbour = [&](auto isOnSide) {
            return std::ranges::any_of(texts, [&](const CPlace& other) {
                const double shift = std::abs(other.top - text.top) + std::abs(other.bottom - text.bottom);
                return 2 * shift < Height(text) && isOnSide(other);
            });
        };
        return hasNeighbour([&](const CPlace& other) { return other.left > text.right; }) &&
               !hasNeighbour([&](const CPlace& other) { return other.right < text.left; });
    });
}

/// Whether texts around a drawing are no labels. Several rows on one side are a table. What has a ground of its own may
/// have labels outside, beside it or in a row below: all else there is a heading or a text.
bool CPictureFinder::HoldsTextBeside(const CPlace& ground, const CPlace& drawing, bool isFramed) {
    constexpr std::ptrdiff_t fewestRows = 3;
    const CPlace above{ground.left, ground.top, ground.right, drawing.top};
    const CPlace below{ground.left, drawing.bottom, ground.right, ground.bottom};
    const CPlace left{ground.left, drawing.top, drawing.left, drawing.bottom};
    const CPlace right{drawing.right, drawing.top, ground.right, drawing.bottom};
    const std::ptrdiff_t rowsBelow = CountRows(below);
    if (std::max({CountRows(above), rowsBelow, CountRows(left), CountRows(right)}) >= fewestRows) {
        return true;
    }
    const bool hasLabels = rowsBelow > 0 || !GetWords(left).empty() || !GetWords(right).empty();
    return isFramed && !hasLabels && !(GetWords(above).empty() && GetWords(below).empty());
}

/// Whether what was found on a ground is one drawing with all else that lies there. A ground may also be that of a text
/// or of several drawings, but not when there are no words at all.
bool CPictureFinder::IsGroundOf(const CDrawnShape& ground, const std::vector<CPicture>& inside) {
    if (inside.empty()) {
        return false;
    }
    CPlace whole = inside.front().place;
    for (const CPicture& picture : inside) {
        whole = Joined(whole, picture.place);
    }
    const auto framed = std::ranges::count_if(inside, &CPicture::isFramed);
    const bool isLarge = 2 * Width(whole) > Width(ground.place) || 2 * Height(whole) > Height(ground.place);
    const bool isOne = framed == 0 || inside.size() == 1 || ground.kind == EKind::Form;
    return ((isLarge && isOne) || GetWords(ground.place).empty()) &&
           (std::ranges::none_of(inside, &CPicture::isRaster) || HasScale(ground.place)) && !HoldsText(ground.place) &&
           !HoldsTextBeside(ground.place, whole, framed != 0);
}

void CPictureFinder::GrowToGrounds() {
    const auto asTuple = [](const CDrawnShape& ground) {
        const CPlace& place = ground.place;
        return std::tuple(Area(place), place.left, place.top, place.right, place.bottom, ground.kind);
    };
    std::ranges::sort(grounds, {}, asTuple);  // the smallest come first
    const auto [first, last] = std::ranges::unique(grounds, {}, asTuple);
    grounds.erase(first, last);
    for (const CDrawnShape& ground : grounds) {
        const auto isInside = [place = Widened(ground.place, 2)](const CPicture& picture) {
            return Holds(place, picture.place);
        };
        effort.Add(pictures.size());
        std::vector<CPicture> inside;
        std::ranges::copy_if(pictures, std::back_inserter(inside), isInside);
        if (!IsGroundOf(ground, inside)) {
            continue;
        }
        CPicture joined{inside.front().place, false, true};
        const auto join = [&](const CPlace& place) {
            const bool isBehind = Holds(place, Widened(ground.place, 1));
            if (HoldsMiddle(ground.place, place) && !isBehind) {
                joined.place = Joined(joined.place, Common(ground.place, place));
            }
        };
        effort.Add(shapes.size() + words.size());
        std::ranges::for_each(shapes, join, &CDrawnShape::place);
        std::ranges::for_each(words, join);
        std::erase_if(pictures, isInside);
        pictures.push_back(joined);
    }
}

/// A short text belongs to what it stands closest to: the drawing, or another text.
void CPictureFinder::AddLabels() {
    constexpr double longest = 14;  // times its height
    for (CPicture& picture : pictures) {
        const auto isCloserToText = [&](const CPlace& line, double room) {
            effort.Add(lines.size());
            return std::ranges::any_of(lines, [&](const CPlace& other) {
                return &other != &line && !HoldsMiddle(picture.place, other) && RoomBetween(line, other) < room;
            });
        };
        const auto isLabel = [&](const CPlace& line) {
            const double room = RoomBetween(line, picture.place);
            return room < 0.8 * Height(line) && Width(line) < longest * Height(line) &&
                   4 * Height(line) < std::min(Width(picture.place), Height(picture.place)) &&
                   !isCloserToText(line, room);
        };
        if (picture.isRaster || picture.isFramed) {
            continue;
        }
        for (bool isChanged = true; std::exchange(isChanged, false);) {
            effort.Add(lines.size());
            for (const CPlace& line : lines) {
                if (!Holds(picture.place, line) && isLabel(line)) {
                    picture.place = Joined(picture.place, line);
                    isChanged = true;
                }
            }
        }
    }
}

std::vector<CFoundPicture> CPictureFinder::Take() {
    std::vector<CFoundPicture> found;
    for (const CPicture& picture : pictures) {
        const CPlace place = Common(picture.place, page);
        if (!IsFlat(place) && !IsBehindText({place, picture.isRaster})) {
            found.push_back({place, picture.isRaster});
        }
    }
    return found;
}

}  // namespace

std::optional<std::vector<CFoundPicture>> FindPictures(const std::vector<CDrawnShape>& shapes,
                                                       const std::vector<CPlace>& words, double width, double height) {
    try {
        return CPictureFinder(shapes, words, width, height).Find();
    } catch (const CEffort::CTooLong&) {
        return std::nullopt;
    }
}

}  // namespace PdfService
