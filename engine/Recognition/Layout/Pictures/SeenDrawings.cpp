#include "Recognition/Layout/Pictures/SeenDrawings.h"

#include "Drawings/PictureFinder.h"
#include "Recognition/Layout/Pictures/DrawnAreas.h"
#include "Recognition/Layout/Pictures/DrawnLines.h"
#include "Recognition/Layout/Pictures/ExactShapes.h"
#include "Recognition/Layout/Pictures/LettersInLine.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Layout/Words/TurnedLines.h"
#include "Recognition/Page/DashedRules.h"
#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>
#include <set>
#include <span>
#include <utility>

namespace Recognition {

namespace {

using Drawings::CDrawnShape;
using Drawings::CPlace;
using EKind = CDrawnShape::EKind;

class CDrawingSeeker {
public:
    CDrawingSeeker(const CStraightPage& straightPage, const VObj::CArray<VObj::CRect>& pageShapes,
                   CKnownPlaces& knownPlaces)
        : page(straightPage), shapes(pageShapes), known(knownPlaces), resolution(page.resolution) {}

    VObj::CArray<VObj::CRect> Find(PIX* ground, int32_t scale);

private:
    static constexpr int32_t Soft = 2;  // the edges of letters
    const CStraightPage& page;
    const VObj::CArray<VObj::CRect>& shapes;
    CKnownPlaces& known;
    const int32_t resolution;
    VObj::CArray<VObj::CRect> letters;
    /// Too low for a letter, unless its text runs upwards or downwards.
    VObj::CArray<VObj::CRect> flat;
    /// Nothing but the letters.
    CPix letterInk;
    /// Their words, but for those that run upwards or downwards.
    CPieces pieces;
    std::vector<CDrawnShape> seen;
    std::vector<CPlace> words;
    /// Grounds of charts that go from light to dark: what stands on them are labels.
    std::vector<CPlace> faded;

    int32_t FromPoints(double points) const { return static_cast<int32_t>(points * resolution / 72); }
    CPlace ToPoints(const VObj::CRect& rect) const {
        const double unit = 72.0 / resolution;
        return {rect.left * unit, rect.top * unit, rect.right * unit, rect.bottom * unit};
    }
    bool IsKey(const VObj::CRect& shape) const;
    CPix WithoutTableLines() const;
    void FindLetters();
    CPix FindLongLines(PIX* ink) const;
    CPix FindInk(PIX* ground, int32_t scale) const;
    bool RunsOverEdge(EKind kind, const VObj::CRect& place) const;
    void Add(EKind kind, const VObj::CRect& place);
    void Add(EKind kind, const VObj::CArray<VObj::CRect>& places);
    bool IsSign(const CDrawnArea& area) const;
    void FindShapesOfDrawings(PIX* ground, int32_t scale);
    void FindSides();
    void FindTexts();
    bool HasBars(const CTableGrid& table) const;
    bool AreNumbered(const VObj::CArray<int32_t>& lines, bool areLevel, const VObj::CRect& place) const;
    bool HasScale(const VObj::CRect& picture) const;
    VObj::CRect BetweenLines(const VObj::CRect& chart) const;
    void RemoveIn(const VObj::CRect& place);
    bool IsGroundOfChart(const CPlace& photo) const;
    void RemoveLeadingTo(const VObj::CRect& place);
    void AddPhoto(const VObj::CRect& photo);
    void AddKnown();
    double MeasureLetters(VObj::CRect line) const;
    void AddWords(std::span<const CPiece> ofLine);
    void FindWords();
    void TakeNamesOfLogos(double usualHeight);
    void RemoveNamesOfBanners();
    bool IsSigned(const CPlace& place) const;
    CPlace LineOf(const CPlace& word) const;
    CPlace WithCutLabels(CPlace picture) const;
    VObj::CRect WithCutLines(VObj::CRect picture) const;
};

/// Solid, and as large as the squares and points that tell the colours of a chart.
bool CDrawingSeeker::IsKey(const VObj::CRect& shape) const {
    const auto [smaller, larger] = std::minmax({Width(shape), Height(shape)});
    if (smaller <= FromPoints(4) || larger >= FromPoints(14)) {
        return false;
    }
    constexpr float disc = 0.785f;  // of its square
    PIX* const ink = page.pix.binary.get();
    const auto isFilled = [&] {  // bold letters are as black, but have holes
        const int32_t corner = smaller / 6;
        return GetBlackShare(Cut(ink, Widened(shape, -corner, -corner)).get()) > 0.98f;
    };
    const float share = GetBlackShare(Cut(ink, shape).get());
    return share > 0.9f || (larger - smaller < FromPoints(1) && std::abs(share - disc) < 0.03f &&
                            smaller > FromPoints(6) && isFilled());
}

/// The ink of the page without the lines of tables, which letters may touch.
CPix CDrawingSeeker::WithoutTableLines() const {
    const int32_t edge = resolution / 40;
    CPix ink = Checked(pixCopy(nullptr, page.pix.binary.get()));
    for (const CTableGrid& table : known.tables) {
        const VObj::CRect place = Common(Widened(table.GetRect(), edge, edge), BoundsOf(ink.get()));
        const CPix lines = FindLongLines(Cut(ink.get(), place).get());
        pixRasterop(ink.get(), place.left, place.top, Width(place), Height(place), PIX_DST & PIX_NOT(PIX_SRC),
                    lines.get(), 0, 0);
    }
    return ink;
}

void CDrawingSeeker::FindLetters() {
    const CPix ink = WithoutTableLines();
    const VObj::CArray<VObj::CRect> found = known.tables.empty() ? shapes : FindShapes(ink.get());
    const int32_t least = LeastLetterHeight(resolution);
    const int32_t large = resolution / 4;
    const int32_t usual = MeasureUsualLetters(found, least);
    const CPix small = Checked(pixSelectBySize(ink.get(), large, large, 8, L_SELECT_IF_BOTH, L_SELECT_IF_LT, nullptr));
    letterInk = Checked(pixSelectBySize(small.get(), 0, least, 8, L_SELECT_HEIGHT, L_SELECT_IF_GTE, nullptr));
    const VObj::CArray<VObj::CRect> names = FindHeavyNames(ink.get(), found, 2 * usual);
    for (const VObj::CRect& shape : found) {
        if (Height(shape) < least) {
            if (Width(shape) >= least && Width(shape) < large) {
                flat.push_back(shape);
            }
            continue;
        }
        const bool isLarge = std::max(Width(shape), Height(shape)) >= large;
        const auto isSolid = [&] {  // as the parts of a logo are
            return 2 * Height(shape) > 3 * usual && !MayBeLetter(Cut(ink.get(), shape).get());
        };
        bool isLetter = isLarge ? Height(shape) < resolution && StandsInLine(ink.get(), shape, found) : !IsKey(shape);
        if (std::ranges::find(names, shape) != names.end() || (!isLarge && isSolid())) {
            isLetter = false;
            known.solid.push_back(shape);
        }
        if (isLetter) {
            letters.push_back(shape);
        }
        if (isLetter == isLarge) {  // else the ink is right already
            Fill(letterInk.get(), shape, isLetter ? PIX_SET : PIX_CLR);
        }
    }
    // No text stands so close above or below one of them.
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        const bool isPart = std::ranges::any_of(known.solid, [&](const VObj::CRect& other) {
            return !Common(Widened(letter, 0, usual / 4), other).IsEmpty() &&
                   2 * (std::min(letter.bottom, other.bottom) - std::max(letter.top, other.top)) < Height(letter);
        });
        if (isPart) {
            Fill(letterInk.get(), letter, PIX_CLR);
        }
        return isPart;
    });
}

/// Lines that are longer than the strokes of any letters but those of headings, which have soft edges.
CPix CDrawingSeeker::FindLongLines(PIX* ink) const {
    const int32_t shortest = resolution / 3;
    CPix lines = FindBricks(ink, shortest, 1);
    pixOr(lines.get(), lines.get(), FindBricks(ink, 1, shortest).get());
    for (const VObj::CRect& letter : letters) {
        if (std::max(Width(letter), Height(letter)) >= shortest) {
            Fill(lines.get(), Widened(letter, Soft, Soft), PIX_CLR);
        }
    }
    return lines;
}

/// All that is thin and darker than what lies behind it, but for letters. Pieces of pale lines look like some. On old
/// paper only what is as black as letters was drawn: all else is its grain, or shows through.
CPix CDrawingSeeker::FindInk(PIX* ground, int32_t scale) const {
    const int32_t smallest = std::max(FromPoints(4), 1);
    PIX* const gray = page.pix.gray.get();
    const CPix darkest = Checked(pixCopy(nullptr, ground));
    pixAddConstantGray(darkest.get(), -MeasurePaper(gray) * 6 / 100);
    const CPix behind = Checked(pixResizeToMatch(Checked(pixExpandReplicate(darkest.get(), scale)).get(), gray, 0, 0));
    const CPix ink = Checked(MeasureStains(ground) > 2 ? pixCopy(nullptr, page.pix.binary.get())
                                                       : pixVarThresholdToBinary(gray, behind.get()));
    const CPix lines = FindLongLines(ink.get());
    pixSubtract(ink.get(), ink.get(),
                Checked(pixDilateBrick(nullptr, letterInk.get(), 2 * Soft + 1, 2 * Soft + 1)).get());
    pixOr(ink.get(), ink.get(), lines.get());
    return Checked(pixSelectBySize(ink.get(), smallest, smallest, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GTE, nullptr));
}

/// Whether a drawing that reaches the edge of the paper runs over it. Shadows, and what lies around the sheet, are
/// narrow, straight, or run along most of a side.
bool CDrawingSeeker::RunsOverEdge(EKind kind, const VObj::CRect& place) const {
    const VObj::CRect whole = BoundsOf(page.pix.binary.get());
    return kind == EKind::Drawing && std::min(Width(place), Height(place)) > resolution &&
           10 * Width(place) < 7 * Width(whole) && 10 * Height(place) < 7 * Height(whole);
}

/// What reaches the edge of the page is a shadow, or lies around the sheet, unless a drawing runs over it. Signatures
/// are no drawings.
void CDrawingSeeker::Add(EKind kind, const VObj::CRect& place) {
    const int32_t edge = resolution / 75;
    const auto isScribble = [&](const VObj::CRect& scribble) { return CoversMost(scribble, place); };
    if ((Widened(BoundsOf(page.pix.binary.get()), -edge, -edge).IncludesRect(place) || RunsOverEdge(kind, place)) &&
        std::ranges::none_of(known.scribbles, isScribble)) {
        seen.push_back({kind, ToPoints(place)});
    }
}

void CDrawingSeeker::Add(EKind kind, const VObj::CArray<VObj::CRect>& places) {
    std::ranges::for_each(places, [&](const VObj::CRect& place) { Add(kind, place); });
}

/// Whether something small has many colours, as the sign behind the name of a logo, however pale it is. The ground of a
/// text has one.
bool CDrawingSeeker::IsSign(const CDrawnArea& area) const {
    const auto [smaller, larger] = std::minmax({Width(area.place), Height(area.place)});
    return 5 * smaller >= 2 * resolution && larger < 5 * resolution / 2 && smaller < 3 * resolution / 2 &&
           MeasureUsualColors(page.pix.gray.get(), area.place) < 0.6f;
}

void CDrawingSeeker::FindShapesOfDrawings(PIX* ground, int32_t scale) {
    VObj::CArray<VObj::CRect> rows;
    std::ranges::transform(FindRows(letters), std::back_inserter(rows), &CShapeRow::rect);
    const VObj::CArray<CDrawnArea> areas = FindDrawnAreas(page, shapes, rows, ground, scale);
    for (const CDrawnArea& area : areas) {
        Add(area.kind, area.place);
        if (area.kind == EKind::Area) {
            known.boxes.push_back(area.place);
        } else if (area.kind == EKind::Picture) {
            known.uneven.push_back(area.place);
            faded.push_back(ToPoints(area.place));
        }
        if (IsSign(area)) {
            known.uneven.push_back(area.place);
        }
    }
    Add(EKind::Area, page.invertedZones);
    std::ranges::copy(page.invertedZones, std::back_inserter(known.boxes));
    CDrawnLines drawn = FindDrawnLines(FindInk(ground, scale), rows, resolution);
    std::erase_if(drawn.lines, [&](const VObj::CRect& line) {  // the dashes of a text, and strokes of its letters
        return std::ranges::any_of(
            rows, [&](const VObj::CRect& row) { return Width(line) < 2 * Height(row) && CoversMost(row, line); });
    });
    Add(EKind::Area, drawn.marks);
    Add(EKind::Outline, drawn.frames);
    Add(EKind::Line, drawn.lines);
    Add(EKind::Drawing, drawn.strokes);
    Add(EKind::Line, FindDashedRules(shapes, resolution).lines);
    for (const CDrawnArea& area : areas) {
        if (area.isMarkedField) {  // the edges of the marker are no strokes
            RemoveIn(area.place);
        }
    }
    MakeExact(seen);
}

/// Coloured bars may have texts. What a scan leaves of their own edges is none.
void CDrawingSeeker::FindSides() {
    constexpr std::ptrdiff_t fewestLetters = 3;
    const int32_t rim = resolution / 15;
    const double pixels = resolution / 72.0;
    for (const auto& [kind, place, isCircle] : seen) {
        const VObj::CRect side{static_cast<int32_t>(place.left * pixels), static_cast<int32_t>(place.top * pixels),
                               static_cast<int32_t>(place.right * pixels) + 1,
                               static_cast<int32_t>(place.bottom * pixels) + 1};
        const auto isInside = [inner = Widened(side, -rim, 0)](const VObj::CRect& letter) {
            return inner.IncludesRect(letter);
        };
        if ((kind == EKind::Line || kind == EKind::Area) && 2 * Width(side) < resolution &&
            2 * Height(side) > pixGetHeight(page.pix.gray.get()) &&
            std::ranges::count_if(letters, isInside) < fewestLetters) {
            known.sides.push_back(side);
        }
    }
}

/// The strokes of letters whose text runs upwards or downwards may seem to be drawn.
void CDrawingSeeker::FindTexts() {
    VObj::CArray<VObj::CRect> level = letters;
    std::ranges::copy(flat, std::back_inserter(level));
    std::erase_if(level, [this](const VObj::CRect& shape) {  // else the words beside a code make one line with it
        return std::ranges::any_of(page.codes, [&](const VObj::CRect& code) { return CoversMost(code, shape); });
    });
    for (const VObj::CRect& line : TakeTurnedLines(level, resolution)) {
        const CPlace place = ToPoints(line);
        std::erase_if(seen, [&](const CDrawnShape& stroke) {
            return Drawings::Holds(Drawings::Widened(place, 1), stroke.place) &&
                   Drawings::Height(stroke.place) < 2 * Drawings::Width(place);
        });
        words.push_back(place);
    }
    std::erase_if(level, [this](const VObj::CRect& shape) { return Height(shape) < LeastLetterHeight(resolution); });
    pieces = FindSeenWords(std::move(level), resolution);
}

/// The bars of a chart end between the lines of its grid, and the highest ones cross some. Tinted cells are so as a
/// whole, and what shows between bold letters that touch each other lies in one cell. So do the tinted fields of forms,
/// but for the few whose cells weren't told apart.
bool CDrawingSeeker::HasBars(const CTableGrid& table) const {
    constexpr std::ptrdiff_t fewestBars = 3;
    constexpr double smallest = 7;
    constexpr double near = 4;  // wide gaps lie between cells
    const auto isOn = [&](double edge, const VObj::CArray<int32_t>& lines) {
        return std::ranges::any_of(lines,
                                   [&](int32_t line) { return std::abs(line * 72.0 / resolution - edge) < near; });
    };
    const auto isBar = [&, whole = ToPoints(table.GetRect())](const CDrawnShape& shape) {
        const CPlace& place = shape.place;
        return shape.kind == EKind::Area && Drawings::Holds(whole, place) &&
               std::min(Drawings::Width(place), Drawings::Height(place)) > smallest &&
               !(isOn(place.left, table.columns) && isOn(place.right, table.columns) && isOn(place.top, table.rows) &&
                 isOn(place.bottom, table.rows));
    };
    const VObj::CArray<VObj::CRect> cells = table.GetCells();
    const auto crossesLine = [&](const CDrawnShape& shape) {
        return isBar(shape) && std::ranges::none_of(cells, [&](const VObj::CRect& cell) {
                   return Drawings::Holds(Drawings::Widened(ToPoints(table.GetPlace(cell)), near), shape.place);
               });
    };
    const std::ptrdiff_t barCount = std::ranges::count_if(seen, isBar);
    return barCount >= fewestBars && std::ranges::count_if(seen, crossesLine) * 10 >= barCount;
}

/// Whether words in one column have their middles where nearly all level lines are, or words in a row below a place
/// theirs at its upright ones, as the numbers of a scale do. The texts of a table stand between its lines.
bool CDrawingSeeker::AreNumbered(const VObj::CArray<int32_t>& lines, bool areLevel, const VObj::CRect& place) const {
    constexpr std::size_t fewest = 4;
    struct CNumber {
        int32_t line = 0;
        VObj::CInterval side;
    };
    const VObj::CRect around = Widened(place, resolution / 3, resolution / 3);
    VObj::CArray<CNumber> numbers;
    for (const VObj::CRect& word : pieces | std::views::transform(&CPiece::rect)) {
        const int32_t middle = areLevel ? MiddleOf(word).y : MiddleOf(word).x;
        const auto line =
            std::ranges::find_if(lines, [&](int32_t each) { return 4 * std::abs(middle - each) < Height(word); });
        if (line != lines.end() && around.IncludesRect(word) && (areLevel || MiddleOf(word).y > place.bottom)) {
            numbers.push_back(
                {*line, areLevel ? VObj::CInterval{word.left, word.right} : VObj::CInterval{word.top, word.bottom}});
        }
    }
    return std::ranges::any_of(numbers, [&](const CNumber& first) {
        std::set<int32_t> numbered;
        for (const auto& [line, side] : numbers) {
            if (side.begin < first.side.end && first.side.begin < side.end) {
                numbered.insert(line);
            }
        }
        return numbered.size() >= std::max(fewest, lines.size() * 2 / 3);
    });
}

/// Whether most of the long lines in a picture have numbers.
bool CDrawingSeeker::HasScale(const VObj::CRect& picture) const {
    VObj::CArray<int32_t> rows;
    for (const CDrawnShape& shape : seen) {
        if (shape.kind == EKind::Line && Drawings::HoldsMiddle(ToPoints(picture), shape.place) &&
            2 * FromPoints(Drawings::Width(shape.place)) > Width(picture)) {
            rows.push_back(FromPoints((shape.place.top + shape.place.bottom) / 2));
        }
    }
    std::ranges::sort(rows);
    const auto second = std::ranges::unique(rows, [&](int32_t a, int32_t b) { return b - a < FromPoints(4); });
    rows.erase(second.begin(), second.end());
    return AreNumbered(rows, true, picture);
}

/// A chart from its first long line to its last. Strokes of a text below its frame may seem to be lines that go on.
VObj::CRect CDrawingSeeker::BetweenLines(const VObj::CRect& chart) const {
    const CPlace place = ToPoints(chart);
    CPlace lined{place.left, place.bottom, place.right, place.top};
    for (const CDrawnShape& shape : seen) {
        if (shape.kind == EKind::Line && 5 * Drawings::Width(shape.place) > 4 * Drawings::Width(place) &&
            Drawings::HoldsMiddle(place, shape.place)) {
            lined.top = std::min(lined.top, shape.place.top);
            lined.bottom = std::max(lined.bottom, shape.place.bottom);
        }
    }
    return 2 * Drawings::Height(lined) > Drawings::Height(place)
               ? VObj::CRect{chart.left, FromPoints(lined.top), chart.right, FromPoints(lined.bottom) + 1}
               : chart;
}

/// There may be two lines around it.
void CDrawingSeeker::RemoveIn(const VObj::CRect& place) {
    constexpr double edge = 4;
    std::erase_if(seen, [around = Drawings::Widened(ToPoints(place), edge)](const CDrawnShape& shape) {
        return Drawings::Holds(around, shape.place);
    });
}

/// The edges of a ground seem to be strokes of what lies on it.
void CDrawingSeeker::RemoveLeadingTo(const VObj::CRect& place) {
    constexpr double edge = 4;
    std::erase_if(seen, [&, around = Drawings::Widened(ToPoints(place), edge)](const CDrawnShape& shape) {
        return std::min(Drawings::Width(shape.place), Drawings::Height(shape.place)) < edge &&
               Touch(around, shape.place);
    });
}

/// The ground of a chart may have as many colours as a photo, but labels stand around it in its frame.
bool CDrawingSeeker::IsGroundOfChart(const CPlace& photo) const {
    return std::ranges::any_of(seen, [&](const CDrawnShape& shape) {
        return shape.kind == EKind::Outline && Drawings::Holds(shape.place, photo) &&
               3 * Drawings::Area(photo) > Drawings::Area(shape.place);
    });
}

/// In place of what was seen there. It may reach the edge of the page.
void CDrawingSeeker::AddPhoto(const VObj::CRect& photo) {
    const CPlace place = ToPoints(photo);
    RemoveIn(photo);
    seen.push_back({IsGroundOfChart(place) ? EKind::Drawing : EKind::Picture, place});
}

void CDrawingSeeker::AddKnown() {
    const auto isInPhoto = [this](const VObj::CRect& place) {
        return std::ranges::any_of(known.wordless, [&](const VObj::CRect& photo) { return CoversMost(photo, place); });
    };
    std::erase_if(known.tables, [&](const CTableGrid& table) { return isInPhoto(table.GetRect()); });
    std::erase_if(known.drawn, isInPhoto);
    for (const VObj::CRect& photo : known.onGrounds) {
        RemoveLeadingTo(photo);
    }
    std::ranges::for_each(known.photos, [this](const VObj::CRect& photo) { AddPhoto(photo); });
    std::erase_if(known.tables, [this](const CTableGrid& table) {  // of several charts, perhaps
        return AreNumbered(table.rows, true, table.GetRect());
    });
    const auto charts = std::ranges::stable_partition(known.tables, [this](const CTableGrid& table) {
        return !HasBars(table) && !AreNumbered(table.columns, false, table.GetRect());
    });
    for (const CTableGrid& chart : charts) {
        known.drawn.push_back(BetweenLines(chart.GetRect()));
    }
    known.tables.erase(charts.begin(), charts.end());
    std::erase_if(known.drawn, [this](const VObj::CRect& drawn) {  // the strokes of a large letter look like a frame
        return std::ranges::any_of(
            letters, [&](const VObj::CRect& letter) { return Widened(letter, Soft, Soft).IncludesRect(drawn); });
    });
    Add(EKind::Drawing, known.drawn);
    for (const CTableGrid& table : known.tables) {
        const VObj::CRect place = table.GetRect();
        RemoveIn(place);
        for (const int32_t x : table.columns) {
            Add(EKind::Line, {x - 1, place.top, x + 1, place.bottom});
        }
        for (const int32_t y : table.rows) {
            Add(EKind::Line, {place.left, y - 1, place.right, y + 1});
        }
    }
    std::ranges::for_each(known.wordless, [this](const VObj::CRect& photo) { AddPhoto(photo); });  // in a cell, perhaps
}

/// How large the letters of a line are, from its highest one to its baseline.
double CDrawingSeeker::MeasureLetters(VObj::CRect line) const {
    constexpr double capital = 0.72;  // of the size
    line = Common(line, BoundsOf(letterInk.get()));
    const CPix ink = Cut(letterInk.get(), line);
    const VObj::CArray<VObj::CRect> found = ink != nullptr ? FindShapes(ink.get()) : VObj::CArray<VObj::CRect>();
    const int32_t top = found.empty() ? 0 : std::ranges::min(found, {}, &VObj::CRect::top).top;
    return (Height(line) - top) / capital;
}

/// They are as high as their font. What is huge and lies on something drawn is none, nor is a large sign that stands
/// alone there, also in two parts among strokes, nor a part of an upright line or of the shaded edge of a picture.
void CDrawingSeeker::AddWords(std::span<const CPiece> ofLine) {
    constexpr double largest = 40;
    constexpr double largestAlone = 20;
    VObj::CRect line = ofLine.front().rect;
    std::ranges::for_each(ofLine, [&](const CPiece& word) { line = Joined(line, word.rect); });
    line.bottom = static_cast<int32_t>(ofLine.front().baseline) + 1;
    const double size = MeasureLetters(line);
    const bool isLarge = size > FromPoints(largest);
    for (const CPiece& word : ofLine) {
        const CPlace place = ToPoints({word.rect.left, static_cast<int32_t>(word.baseline - 0.9 * size),
                                       word.rect.right, static_cast<int32_t>(word.baseline + 0.22 * size)});
        const bool isAlone = size > FromPoints(largestAlone) && word.letterCount <= 2;
        const auto isOver = [&](const CDrawnShape& shape) {
            const bool isEdge = shape.kind == EKind::Area && Drawings::Width(shape.place) < 2 * Drawings::Width(place);
            const bool isUpright = (shape.kind == EKind::Line || isEdge) &&
                                   Drawings::Height(shape.place) > 3 * Drawings::Width(shape.place);
            const bool isPart = isAlone && (word.letterCount == 1 || shape.kind == EKind::Drawing);
            return (isLarge || isPart || (isUpright && word.letterCount == 1)) &&
                   Touch(Drawings::Widened(shape.place, 1), place);
        };
        if ((!isLarge && !isAlone && word.letterCount > 1) || std::ranges::none_of(seen, isOver)) {
            words.push_back(place);
        }
    }
}

void CDrawingSeeker::FindWords() {
    VObj::CArray<double> sizes;
    std::ranges::transform(pieces, std::back_inserter(sizes), &CPiece::size);
    const double usual = TextLayout::MedianOf(std::move(sizes));
    const auto endsLine = [](const CPiece& word, const CPiece& next) {
        return next.baseline != word.baseline || next.rect.left - word.rect.right >= std::min(word.size, next.size);
    };
    for (auto begin = pieces.begin(); begin != pieces.end();) {
        const auto last = std::adjacent_find(begin, pieces.end(), endsLine);
        const auto end = last == pieces.end() ? last : last + 1;
        AddWords({begin, end});
        VObj::CRect line = begin->rect;
        std::for_each(begin, end, [&](const CPiece& word) { line = Joined(line, word.rect); });
        if (Height(line) > 1.4 * usual) {
            known.titles.push_back(line);
        }
        begin = end;
    }
    VObj::CArray<CPlace> withoutText = faded;
    std::ranges::transform(known.captions, std::back_inserter(withoutText),
                           [this](const VObj::CRect& caption) { return ToPoints(caption); });
    std::ranges::transform(known.wordless, std::back_inserter(withoutText),
                           [this](const VObj::CRect& photo) { return ToPoints(photo); });
    std::erase_if(words, [&](const CPlace& word) {
        return std::ranges::any_of(withoutText,
                                   [&](const CPlace& ground) { return Drawings::HoldsMiddle(ground, word); });
    });
    TakeNamesOfLogos(0.9 * usual * 72 / resolution);
    RemoveNamesOfBanners();
}

/// Large words with strokes among their letters that are none, as the wheels of a cart, are drawn as a whole. Words
/// have no such strokes on them unless somebody wrote there.
void CDrawingSeeker::TakeNamesOfLogos(double usualHeight) {
    const double pixels = resolution / 72.0;
    const auto isDrawn = [&](const CPlace& word) {
        return Drawings::Height(word) > 1.8 * usualHeight && Drawings::Width(word) > 2 * Drawings::Height(word) &&
               std::ranges::any_of(seen, [&](const CDrawnShape& stroke) {
                   return stroke.kind == EKind::Drawing && Drawings::HoldsMiddle(word, stroke.place) &&
                          2 * Drawings::Width(stroke.place) < Drawings::Width(word) &&
                          Drawings::Height(stroke.place) < Drawings::Height(word);
               });
    };
    const auto names = std::ranges::stable_partition(words, std::not_fn(isDrawn));
    for (const CPlace& name : names) {
        seen.push_back({EKind::Drawing, name});
        known.uneven.push_back({static_cast<int32_t>(name.left * pixels), static_cast<int32_t>(name.top * pixels),
                                static_cast<int32_t>(name.right * pixels), static_cast<int32_t>(name.bottom * pixels)});
    }
    words.erase(names.begin(), names.end());
}

/// The name on a banner is a part of it, though it may be as high.
void CDrawingSeeker::RemoveNamesOfBanners() {
    constexpr std::ptrdiff_t longest = 3;
    for (const VObj::CRect& picture : known.uneven) {
        const CPlace place = ToPoints(picture);
        const auto isOn = [&](const CPlace& word) { return Drawings::HoldsMiddle(place, word); };
        if (std::ranges::count_if(words, isOn) <= longest) {
            std::erase_if(words, [&](const CPlace& word) {
                return isOn(word) && 3 * Drawings::Height(word) > Drawings::Height(place);
            });
        }
    }
}

/// Whether there are but slanted strokes and a few words: a pen has gone over or between these, or they are pale.
bool CDrawingSeeker::IsSigned(const CPlace& place) const {
    constexpr double highest = 72;
    const auto isInside = [&](const CPlace& other) { return Drawings::HoldsMiddle(place, other); };
    const auto isDrawn = [&](const CDrawnShape& shape) {
        const bool isLong = shape.kind == EKind::Line && 3 * Drawings::Width(shape.place) > Drawings::Width(place);
        return isInside(shape.place) && (shape.kind == EKind::Area || shape.kind == EKind::Outline || isLong);
    };
    return Drawings::Height(place) < highest && 2 * Drawings::Width(place) > 3 * Drawings::Height(place) &&
           std::ranges::any_of(words, isInside) && std::ranges::none_of(seen, isDrawn);
}

/// A word with those that stand before and behind it.
CPlace CDrawingSeeker::LineOf(const CPlace& word) const {
    CPlace line = word;
    const auto join = [&](const CPlace& other) {
        if (std::abs(other.bottom - word.bottom) < 1 && Drawings::RoomBetween(line, other) < Drawings::Height(word)) {
            line = Drawings::Joined(line, other);
        }
    };
    std::ranges::for_each(words, join);
    std::for_each(words.rbegin(), words.rend(), join);
    return line;
}

/// What is written over the edge of a ground that fades away is a label, too.
CPlace CDrawingSeeker::WithCutLabels(CPlace picture) const {
    constexpr double accent = 1.0 / 6;  // free above most letters
    const auto isGround = [whole = Drawings::Widened(picture, 1)](const CPlace& ground) {
        return Drawings::Holds(whole, ground);
    };
    if (std::ranges::any_of(faded, isGround)) {
        const CPlace found = picture;
        for (const CPlace& word : words) {
            const double top = word.top + accent * Drawings::Height(word);
            if (Touch(found, {word.left, top, word.right, word.bottom})) {
                picture = Drawings::Joined(picture, LineOf(word));
            }
        }
    }
    return picture;
}

/// A picture with the rest of what lies on its edge, as a frame that slopes a little, and a little paper beside that:
/// lines on the very edge are cut when somebody turns or scales it. Letters reach further.
VObj::CRect CDrawingSeeker::WithCutLines(VObj::CRect picture) const {
    constexpr float specks = 0.002f;
    const int32_t furthest = FromPoints(3);
    PIX* const ink = page.pix.binary.get();
    const VObj::CRect found = picture;
    const auto grow = [&](int32_t VObj::CRect::*edge, int32_t way, auto getStrip) {
        for (int32_t grown = 0; grown <= furthest; ++grown) {
            const CPix strip = Cut(ink, getStrip(found.*edge + way * grown));
            if (strip == nullptr || GetBlackShare(strip.get()) < specks) {
                picture.*edge = found.*edge + way * (grown + Soft);
                return;
            }
        }
    };
    const auto level = [&](int32_t y) { return VObj::CRect{found.left, y, found.right, y + 1}; };
    const auto upright = [&](int32_t x) { return VObj::CRect{x, found.top, x + 1, found.bottom}; };
    grow(&VObj::CRect::top, -1, [&](int32_t edge) { return level(edge - 1); });
    grow(&VObj::CRect::bottom, 1, level);
    grow(&VObj::CRect::left, -1, [&](int32_t edge) { return upright(edge - 1); });
    grow(&VObj::CRect::right, 1, upright);
    return Common(picture, BoundsOf(ink));
}

VObj::CArray<VObj::CRect> CDrawingSeeker::Find(PIX* ground, int32_t scale) {
    FindLetters();
    FindShapesOfDrawings(ground, scale);
    FindSides();
    FindTexts();
    AddKnown();
    FindWords();
    const double pixels = resolution / 72.0;
    PIX* const gray = page.pix.gray.get();
    const auto found = Drawings::FindPictures(seen, words, pixGetWidth(gray) / pixels, pixGetHeight(gray) / pixels);
    if (!found) {
        return known.photos;
    }
    VObj::CArray<VObj::CRect> pictures;
    for (const auto& [drawn, isRaster] : *found) {
        const CPlace place = WithCutLabels(drawn);
        const VObj::CRect picture =
            Common({static_cast<int32_t>(place.left * pixels), static_cast<int32_t>(place.top * pixels),
                    static_cast<int32_t>(place.right * pixels) + 1, static_cast<int32_t>(place.bottom * pixels) + 1},
                   BoundsOf(gray));
        if (isRaster || !IsSigned(place)) {
            pictures.push_back(WithCutLines(picture));
            if (HasScale(picture)) {
                known.uneven.push_back(pictures.back());
            }
        }
    }
    return pictures;
}

}  // namespace

VObj::CArray<VObj::CRect> FindSeenDrawings(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                           CKnownPlaces& known, PIX* ground, int32_t scale) {
    return CDrawingSeeker(page, shapes, known).Find(ground, scale);
}

}  // namespace Recognition
