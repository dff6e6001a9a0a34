#include "Pdf/PictureFinder.h"

#include <algorithm>
#include <cmath>
#include <numeric>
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
CPlace Joined(const CPlace& one, const CPlace& other) {
    return {std::min(one.left, other.left), std::min(one.top, other.top), std::max(one.right, other.right),
            std::max(one.bottom, other.bottom)};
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

/// Words beside each other.
std::vector<CPlace> FindLines(std::vector<CPlace> words) {
    std::ranges::sort(words, {}, [](const CPlace& word) { return word.left; });
    std::vector<CPlace> lines;
    for (const CPlace& word : words) {
        const auto line = std::ranges::find_if(lines, [&](const CPlace& each) {
            const double common = std::min(each.bottom, word.bottom) - std::max(each.top, word.top);
            const double height = std::min(Height(each), Height(word));
            return common * 2 > height && word.left - each.right < height;
        });
        if (line != lines.end()) {
            *line = Joined(*line, word);
        } else {
            lines.push_back(word);
        }
    }
    return lines;
}

class CPictureFinder {
public:
    CPictureFinder(const std::vector<CDrawnShape>& drawnShapes, const std::vector<CPlace>& textWords, double width,
                   double height)
        : words(textWords), lines(FindLines(words)), page{0, 0, width, height} {
        for (const CDrawnShape& shape : drawnShapes) {
            Add(shape);
        }
    }

    std::vector<CFoundPicture> Find() {
        JoinShapes();
        FindDrawings();
        GrowToGrounds();
        AddLabels();
        return Take();
    }
    bool IsTooLong() const { return effort > MostEffort; }

private:
    /// A second.
    static constexpr std::size_t MostEffort = 100'000'000;
    /// Points between parts of one drawing.
    static constexpr double Near = 6;

    struct CPicture {
        CPlace place;
        bool isRaster = false;
        bool isFramed = false;
    };

    const std::vector<CPlace>& words;
    const std::vector<CPlace> lines;
    const CPlace page;
    std::vector<CDrawnShape> shapes;
    std::vector<CPlace> grounds;
    std::vector<std::size_t> groups;
    std::vector<CPicture> pictures;
    std::size_t effort = 0;

    void Add(const CDrawnShape& shape);
    bool IsAsPage(const CPlace& place) const { return Area(Common(place, page)) > 0.8 * Area(page); }
    std::vector<CPlace> GetWords(const CPlace& place);
    bool HoldsText(const CPlace& place);
    bool IsBehindText(const CPicture& picture);
    std::size_t GroupOf(std::size_t shape);
    void JoinShapes();
    static bool AreJoined(const CDrawnShape& one, const CDrawnShape& other);
    void FindDrawings();
    void AddDrawing(const std::vector<std::size_t>& group);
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
    if (shape.kind == EKind::Ground || shape.kind == EKind::Outline || shape.kind == EKind::Area) {
        grounds.push_back(shape.place);
    }
    if (shape.kind != EKind::Ground) {
        shapes.push_back(shape);
    }
}

std::vector<CPlace> CPictureFinder::GetWords(const CPlace& place) {
    std::vector<CPlace> inside;
    effort += words.size();
    std::ranges::copy_if(words, std::back_inserter(inside),
                         [&](const CPlace& word) { return HoldsMiddle(place, word); });
    return inside;
}

/// Two long lines below each other. Labels are shorter, or stand alone.
bool CPictureFinder::HoldsText(const CPlace& place) {
    constexpr double longLine = 14;  // times its height
    std::vector<CPlace> lines = FindLines(GetWords(place));
    effort += lines.size() * lines.size();
    std::erase_if(lines, [](const CPlace& line) { return Width(line) < longLine * Height(line); });
    return std::ranges::any_of(lines, [&](const CPlace& line) {
        return std::ranges::any_of(lines, [&](const CPlace& next) {
            return next.top > line.top && next.top - line.bottom < Height(line) && next.left < line.right &&
                   line.left < next.right && std::abs(Height(next) - Height(line)) < 0.2 * Height(line);
        });
    });
}

/// Texts run over the edges of what is drawn behind them.
bool CPictureFinder::IsBehindText(const CPicture& picture) {
    const CPlace& place = picture.place;
    effort += lines.size();
    return HoldsText(place) || (!picture.isRaster && std::ranges::any_of(lines, [&](const CPlace& line) {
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
    const auto isGround = [](const CDrawnShape& shape) {
        return shape.kind == EKind::Outline || shape.kind == EKind::Area;
    };
    if ((isGround(one) && Holds(Widened(one.place, -1), other.place)) ||
        (isGround(other) && Holds(Widened(other.place, -1), one.place))) {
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
    for (std::size_t i = 0; i < shapes.size() && !IsTooLong(); ++i) {
        std::erase_if(open, [&](std::size_t other) { return shapes[other].place.bottom + Near < shapes[i].place.top; });
        effort += open.size();
        for (const std::size_t other : open) {
            if (GroupOf(other) != GroupOf(i) && AreJoined(shapes[other], shapes[i])) {
                groups[GroupOf(other)] = GroupOf(i);
            }
        }
        open.push_back(i);
    }
}

void CPictureFinder::FindDrawings() {
    std::vector<std::vector<std::size_t>> members(shapes.size());
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        members[GroupOf(i)].push_back(i);
    }
    for (const std::vector<std::size_t>& group : members) {
        if (!group.empty() && !IsTooLong()) {
            AddDrawing(group);
        }
    }
}

/// Texts have lines and coloured boxes around them, too, but nothing that is slanted or round, nor boxes without text.
void CPictureFinder::AddDrawing(const std::vector<std::size_t>& group) {
    constexpr std::size_t fewestBars = 3;
    CPlace whole = shapes[group.front()].place;
    std::optional<CPlace> sure;
    std::optional<CPlace> bars;
    std::size_t barCount = 0;
    bool isRaster = false;
    const auto join = [](std::optional<CPlace>& known, const CPlace& place) {
        known = known ? Joined(*known, place) : place;
    };
    for (const std::size_t index : group) {
        const CDrawnShape& shape = shapes[index];
        whole = Joined(whole, shape.place);
        isRaster |= shape.kind == EKind::Picture;
        if (shape.kind == EKind::Picture || shape.kind == EKind::Drawing) {
            join(sure, shape.place);
        } else if (shape.kind == EKind::Area && GetWords(shape.place).empty()) {
            join(bars, shape.place);
            ++barCount;
        }
    }
    if (barCount >= fewestBars) {
        join(sure, *bars);
    }
    if (sure) {
        const bool isAll = Area(*sure) * 3 > Area(whole);
        pictures.push_back({isAll ? whole : *sure, isRaster});
    }
}

/// A drawing has all that lies on its ground: the smallest first, as a ground may hold several drawings.
void CPictureFinder::GrowToGrounds() {
    const auto asTuple = [](const CPlace& place) {
        return std::tuple(Area(place), place.left, place.top, place.right, place.bottom);
    };
    std::ranges::sort(grounds, {}, asTuple);
    const auto [first, last] = std::ranges::unique(grounds, {}, asTuple);
    grounds.erase(first, last);
    for (const CPlace& ground : grounds) {
        effort += pictures.size();
        std::vector<CPicture*> inside;
        bool isFilled = false;
        for (CPicture& picture : pictures) {
            if (Holds(Widened(ground, 2), picture.place)) {
                inside.push_back(&picture);
                isFilled |= 2 * Width(picture.place) > Width(ground) || 2 * Height(picture.place) > Height(ground);
            }
        }
        const auto framed = std::ranges::count_if(inside, &CPicture::isFramed);
        const bool isRaster = std::ranges::any_of(inside, &CPicture::isRaster);
        if (IsTooLong() || inside.empty() || isRaster || (framed > 0 && inside.size() > 1) || !isFilled ||
            HoldsText(ground)) {
            continue;
        }
        CPicture joined{inside.front()->place, false, true};
        const auto join = [&](const CPlace& place) {
            if (HoldsMiddle(ground, place)) {
                joined.place = Joined(joined.place, Common(ground, place));
            }
        };
        effort += shapes.size() + words.size();
        std::ranges::for_each(shapes, join, &CDrawnShape::place);
        std::ranges::for_each(words, join);
        std::erase_if(pictures, [&](const CPicture& picture) { return Holds(Widened(ground, 2), picture.place); });
        pictures.push_back(joined);
    }
}

/// A short text belongs to what it stands closest to: the drawing, or another text.
void CPictureFinder::AddLabels() {
    constexpr double longest = 14;  // times its height
    for (CPicture& picture : pictures) {
        const auto isLabel = [&](const CPlace& line) {
            const double room = RoomBetween(line, picture.place);
            effort += lines.size();
            return room < 0.8 * Height(line) && Width(line) < longest * Height(line) &&
                   4 * Height(line) < std::min(Width(picture.place), Height(picture.place)) &&
                   std::ranges::none_of(lines, [&](const CPlace& other) {
                       return &other != &line && !HoldsMiddle(picture.place, other) && RoomBetween(line, other) < room;
                   });
        };
        if (picture.isRaster || picture.isFramed) {
            continue;
        }
        for (bool isChanged = true; std::exchange(isChanged, false) && !IsTooLong();) {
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
    constexpr double smallest = 14;  // smaller ones are marks beside a line
    std::vector<CFoundPicture> found;
    for (const CPicture& picture : pictures) {
        const CPlace place = Common(picture.place, page);
        if (std::min(Width(place), Height(place)) >= smallest && !IsBehindText({place, picture.isRaster})) {
            found.push_back({place, picture.isRaster});
        }
    }
    return found;
}

}  // namespace

std::optional<std::vector<CFoundPicture>> FindPictures(const std::vector<CDrawnShape>& shapes,
                                                       const std::vector<CPlace>& words, double width, double height) {
    constexpr std::size_t mostWords = 20'000;
    if (words.size() > mostWords) {
        return std::nullopt;
    }
    CPictureFinder finder(shapes, words, width, height);
    std::vector<CFoundPicture> pictures = finder.Find();
    return finder.IsTooLong() ? std::nullopt : std::optional(std::move(pictures));
}

}  // namespace PdfService
