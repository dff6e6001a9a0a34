#include "Imaging/PageFrame.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Image {

namespace {

using CVector = std::array<double, 3>;

CVector Cross(const CVector& a, const CVector& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

double Dot(const CVector& a, const CVector& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

/// What a line takes of the width of its page.
struct CSpan {
    double begin = 0;
    double end = 0;
    /// Whether its beginning lies at the picture's edge.
    bool isCut = false;
};

/// A page as it is on paper, behind the picture of it.
class CPlane {
public:
    CPlane(const CPencil& upright, const CPencil& level, VObj::CSize pictureSize)
        : size(pictureSize),
          horizon{upright.convergence * level.slope - level.convergence,
                  upright.slope * level.convergence - upright.convergence, 1 - upright.slope * level.slope},
          toRight{1, -upright.slope, 0},
          down{-level.slope, 1, 0} {}

    /// Of the place, from the eye, where the middle of the picture is 1 away.
    double GetDistance(VObj::CPoint place) const { return Dot(horizon, ToVector(place)); }
    double GetX(VObj::CPoint place) const { return Dot(toRight, ToVector(place)) / GetDistance(place); }
    double GetY(VObj::CPoint place) const { return Dot(down, ToVector(place)) / GetDistance(place); }
    VObj::CPoint ToPicture(double x, double y) const {
        const CVector place = Cross({toRight[0] - x * horizon[0], toRight[1] - x * horizon[1], -x * horizon[2]},
                                    {down[0] - y * horizon[0], down[1] - y * horizon[1], -y * horizon[2]});
        return {static_cast<int32_t>(std::lround((place[0] / place[2] + 1) * size.width / 2.0)),
                static_cast<int32_t>(std::lround((place[1] / place[2] * size.width + size.height) / 2.0))};
    }

private:
    VObj::CSize size;
    CVector horizon;
    CVector toRight;
    CVector down;

    CVector ToVector(VObj::CPoint place) const {
        return {2.0 * place.x / size.width - 1, (2.0 * place.y - size.height) / size.width, 1};
    }
};

struct CRange {
    double begin = 0;
    double end = 0;
};

/// The margins between a page and the neighbouring one of a book, of which the picture shows a strip along its left
/// edge: most lines of that are cut off there, and none reaches over the fold.
VObj::COptional<CRange> FindFold(VObj::CArray<CSpan> lines, double letter, double width) {
    constexpr std::ptrdiff_t fewest = 5;
    constexpr double widest = 0.3;
    std::ranges::sort(lines, {}, &CSpan::begin);
    double end = -INFINITY;
    std::ptrdiff_t cut = 0;
    for (std::ptrdiff_t i = 0; i < std::ssize(lines); ++i) {
        const CSpan& line = lines[static_cast<std::size_t>(i)];
        if (i > 0 && line.begin > end + 1.5 * letter) {
            const bool isStrip = end - lines.front().begin < widest * width && cut >= fewest && cut * 3 >= i * 2;
            return isStrip ? VObj::COptional<CRange>({end, line.begin}) : std::nullopt;
        }
        end = std::max(end, line.end);
        cut += line.isCut ? 1 : 0;
    }
    return std::nullopt;
}

/// What of a picture is the page.
class CPageFrame {
public:
    CPageFrame(const CPlane& pagePlane, const PIX* gray, CLetterLines pageText)
        : plane(pagePlane), pixels(GetPixels(gray)), text(std::move(pageText)) {
        const CPix inverted = Checked(pixInvert(nullptr, CPixView(gray)));
        light = FindLetterLines(Convert(inverted.get(), EColorType::BlackAndWhite).get(), FewestLetters).lines;
    }

    VObj::COptional<CQuad> Find() {
        constexpr double nearest = 0.4;
        const auto [width, height] = pixels.size;
        const CQuad corners{{{0, 0}, {width, 0}, {width, height}, {0, height}}};
        if (std::ranges::any_of(corners, [&](VObj::CPoint corner) { return plane.GetDistance(corner) < nearest; })) {
            return std::nullopt;
        }
        CRange across = GetInside(plane.GetX(corners[0]), plane.GetX(corners[3]), plane.GetX(corners[1]),
                                  plane.GetX(corners[2]), FindText(2, &CPlane::GetX));
        CRange down = GetInside(plane.GetY(corners[0]), plane.GetY(corners[1]), plane.GetY(corners[3]),
                                plane.GetY(corners[2]), FindText(2, &CPlane::GetY));
        const CRange textAcross = FindText(FewestLetters, &CPlane::GetX);
        const CRange textDown = FindText(FewestLetters, &CPlane::GetY);
        if (textAcross.begin >= textAcross.end || textDown.begin >= textDown.end) {
            return std::nullopt;
        }
        CutNeighbour(across, textDown);
        across = {FindEdge(std::max(textAcross.begin, across.begin), across.begin, textDown, true),
                  FindEdge(std::min(textAcross.end, across.end), across.end, textDown, true)};
        down = {FindEdge(std::max(textDown.begin, down.begin), down.begin, textAcross, false),
                FindEdge(std::min(textDown.end, down.end), down.end, textAcross, false)};
        return CQuad{{plane.ToPicture(across.begin, down.begin), plane.ToPicture(across.end, down.begin),
                      plane.ToPicture(across.end, down.end), plane.ToPicture(across.begin, down.end)}};
    }

private:
    const CPlane& plane;
    const CPixels pixels;
    const CLetterLines text;
    VObj::CArray<CLetterLine> light;

    /// Where letters stand in lines of so many at least. On wood and cloth there seem to be lines, too, but hardly any
    /// that run as those of the page.
    CRange FindText(std::size_t letters, double (CPlane::*get)(VObj::CPoint) const) const {
        constexpr double steepest = 0.02;
        CRange range{INFINITY, -INFINITY};
        const auto add = [&](const CLetterLine& line) {
            const double width = plane.GetX(line.back()) - plane.GetX(line.front());
            const double height = plane.GetY(line.back()) - plane.GetY(line.front());
            if (line.size() >= letters && std::abs(height) < steepest * width) {
                for (const VObj::CPoint place : {line.front(), line.back()}) {
                    range.begin = std::min(range.begin, (plane.*get)(place));
                    range.end = std::max(range.end, (plane.*get)(place));
                }
            }
        };
        std::ranges::for_each(text.lines, add);
        std::ranges::for_each(light, add);
        return range;
    }
    /// What of the picture has straight sides, and all of the text: the corners that stick out are no page.
    CRange GetInside(double begin, double otherBegin, double end, double otherEnd, const CRange& letters) const {
        const double margin = 6.0 * text.height / pixels.size.width;
        const auto [outerBegin, innerBegin] = std::minmax(begin, otherBegin);
        const auto [innerEnd, outerEnd] = std::minmax(end, otherEnd);
        return {std::clamp(letters.begin - margin, outerBegin, innerBegin),
                std::clamp(letters.end + margin, innerEnd, outerEnd)};
    }
    void CutNeighbour(CRange& across, const CRange& down) const {
        const int32_t edge = 2 * text.height;
        VObj::CArray<CSpan> lines;
        VObj::CArray<CSpan> mirrored;
        for (const CLetterLine& line : text.lines) {
            const double begin = plane.GetX(line.front());
            const double end = plane.GetX(line.back());
            lines.push_back({begin, end, line.front().x < edge});
            mirrored.push_back({-end, -begin, line.back().x > pixels.size.width - edge});
        }
        const double letter = 2.0 * text.height / pixels.size.width;
        const double width = across.end - across.begin;
        if (const auto fold = FindFold(std::move(lines), letter, width); fold && IsShaded(*fold, down)) {
            across.begin = (fold->begin + fold->end) / 2;
        }
        if (const auto fold = FindFold(std::move(mirrored), letter, width);
            fold && IsShaded({-fold->end, -fold->begin}, down)) {
            across.end = -(fold->begin + fold->end) / 2;
        }
    }
    /// Whether a gap lies in the shadow of a fold. Between the columns of a table there is a thin line at most.
    bool IsShaded(const CRange& gap, const CRange& down) const {
        constexpr double darker = 0.93;
        constexpr int32_t samples = 50;
        std::array<double, 20> levels{};
        for (std::size_t i = 0; i < levels.size(); ++i) {
            const double x = gap.begin + (gap.end - gap.begin) * (double(i) + 0.5) / double(levels.size());
            for (int32_t k = 0; k < samples; ++k) {
                levels[i] += GetLevel(x, down.begin + (down.end - down.begin) * (k + 0.5) / samples).value_or(0);
            }
        }
        const double lightest = std::ranges::max(levels);
        return std::ranges::count_if(levels, [=](double level) { return level < lightest * darker; }) * 3 >
               std::ssize(levels);
    }
    VObj::COptional<int32_t> GetLevel(double x, double y) const {
        const VObj::CPoint place = plane.ToPicture(x, y);
        const bool isInside =
            place.x >= 0 && place.y >= 0 && place.x < pixels.size.width && place.y < pixels.size.height;
        return isInside ? VObj::COptional<int32_t>(GET_DATA_BYTE(pixels.Row(place.y), place.x)) : std::nullopt;
    }
    /// The first place outwards where the picture gets darker at once, nearly all along the text; the end when there is
    /// none. Bent sheets have bent edges. Beyond a line that is drawn on the page the paper goes on.
    double FindEdge(double from, double end, const CRange& along, bool isUpright) const {
        constexpr double step = 0.004;
        constexpr double bend = 0.015;
        constexpr double thickestLine = 3 * bend;
        constexpr int32_t samples = 50;
        const double way = end < from ? -1 : 1;
        const auto getLevel = [&](double place, int32_t i) {
            const double other = along.begin + (along.end - along.begin) * i / samples;
            return isUpright ? GetLevel(place, other) : GetLevel(other, place);
        };
        for (double place = from; (end - place) * way > bend; place += way * step) {
            int32_t edges = 0;
            int32_t others = 0;
            for (int32_t i = 0; i <= samples; ++i) {
                const double inner = getLevel(place - way * bend, i).value_or(0);
                edges += getLevel(place + way * bend, i).value_or(255) < inner * 0.85;
                others += std::abs(getLevel(place + way * thickestLine, i).value_or(0) - inner) > inner * 0.06;
            }
            if (edges * 10 > samples * 8 && others * 10 > samples * 6) {
                return place;
            }
        }
        return end;
    }
};

}  // namespace

VObj::COptional<CQuad> FindPageFrame(const CPencil& upright, const CPencil& level, const PIX* gray, CLetterLines text) {
    const CPlane plane(upright, level, GetSize(gray));
    return CPageFrame(plane, gray, std::move(text)).Find();
}

}  // namespace Image
