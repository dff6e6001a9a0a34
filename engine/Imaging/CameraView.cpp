#include "Imaging/CameraView.h"

#include "Imaging/PageFrame.h"
#include "Imaging/PageSigns.h"
#include "Imaging/Ranks.h"

#include <cmath>
#include <numeric>
#include <ranges>

namespace Image {

namespace {

/// How a line runs at a place. Places are counted from the middle of the picture, in halves of its width.
struct CCourse {
    /// Sideways for each step along the line.
    double slope = 0;
    /// Of the place, in the line's direction and across.
    double along = 0;
    double across = 0;
    /// How much is seen of it.
    double weight = 0;
};

/// The straight line that fits points best.
class CStraightFit {
public:
    void Add(double x, double y, double weight) {
        sum += weight;
        sumX += weight * x;
        sumY += weight * y;
        sumXX += weight * x * x;
        sumXY += weight * x * y;
    }
    double GetWeight() const { return sum; }
    /// 0 when all points lie below each other.
    double GetSpread() const { return sumXX * sum - sumX * sumX; }
    // Of what is spread.
    double GetSlope() const { return (sumXY * sum - sumX * sumY) / GetSpread(); }
    double GetStart() const { return (sumY - GetSlope() * sumX) / sum; }
    double GetMiddle() const { return sumX / sum; }

private:
    double sum = 0;
    double sumX = 0;
    double sumY = 0;
    double sumXX = 0;
    double sumXY = 0;
};

/// The pencil that most courses belong to; nothing when they don't agree.
VObj::COptional<CPencil> FitPencil(const VObj::CArray<CCourse>& courses) {
    constexpr std::size_t fewest = 5;
    constexpr double exact = 0.012;
    constexpr int32_t rounds = 10;
    if (courses.size() < fewest) {
        return std::nullopt;
    }
    CPencil pencil;
    double limit = 1;
    const auto getRest = [&](const CCourse& course) {
        return std::abs(course.slope - pencil.slope -
                        pencil.convergence * (course.slope * course.along - course.across));
    };
    VObj::CArray<double> rests(courses.size());
    for (int32_t round = 0; round < rounds; ++round) {
        CStraightFit fit;
        for (const CCourse& course : courses) {
            if (getRest(course) <= limit) {
                fit.Add(course.slope * course.along - course.across, course.slope, course.weight);
            }
        }
        if (fit.GetSpread() <= 1e-3 * fit.GetWeight() * fit.GetWeight()) {
            return std::nullopt;  // they lie on one line
        }
        pencil = {fit.GetStart(), fit.GetSlope()};
        std::ranges::transform(courses, rests.begin(), getRest);
        limit = std::max(exact, 2 * GetRank(rests, 0.5));
    }
    return GetRank(rests, 0.5) <= exact ? VObj::COptional<CPencil>(pencil) : std::nullopt;
}

/// Whether the slopes differ from one edge of the text to the other by more than they do on scans. In a narrow column
/// they only differ as its letters do.
bool Converge(const CPencil& pencil, const VObj::CArray<CCourse>& courses) {
    constexpr double leastChange = 0.015;
    constexpr double narrow = 0.3;
    const auto [first, last] = std::ranges::minmax(courses | std::views::transform(&CCourse::across));
    return last - first > narrow && std::abs(pencil.convergence) * (last - first) >= leastChange;
}

/// Where the stems of letters lean to, in each part of a page: the edges of thin dark strokes, wherever they are more
/// upright than level.
class CStems {
public:
    explicit CStems(const PIX* gray) : pixels(GetPixels(gray)) {
        constexpr int32_t step = 3;
        for (int32_t y = 1; y + 1 < pixels.size.height; y += step) {
            AddRow(y);
        }
    }

    VObj::CArray<CCourse> GetCourses() {
        constexpr std::size_t fewest = 500;
        if (edges.size() < fewest) {
            return {};
        }
        VObj::CArray<float> strengths;
        std::ranges::transform(edges, std::back_inserter(strengths), &CEdge::strength);
        const float least = GetRank(std::move(strengths), 0.9) / 10;
        std::erase_if(edges, [=](const CEdge& edge) { return edge.strength < least; });
        FindPlace();
        VObj::CArray<std::array<float, Bins>> parts(static_cast<std::size_t>(columns * rows));
        for (const CEdge& edge : edges) {
            const int32_t column = (edge.x - place.left) * columns / (place.right - place.left);
            const int32_t row = (edge.y - place.top) * rows / (place.bottom - place.top);
            if (edge.x >= place.left && column < columns && edge.y >= place.top && row < rows) {
                parts[static_cast<std::size_t>(row * columns + column)][edge.bin] += edge.strength;
            }
        }
        VObj::CArray<CCourse> courses;
        for (std::size_t i = 0; i < parts.size(); ++i) {
            AddCourse(parts[i], static_cast<int32_t>(i), courses);
        }
        LimitWeights(courses);
        return courses;
    }

private:
    static constexpr int32_t Bins = 160;
    static constexpr double Steepest = 0.4;

    struct CEdge {
        float strength;
        int32_t x;
        int32_t y;
        uint16_t bin;
    };
    CPixels pixels;
    /// Of the text, which may be a small part of the picture.
    VObj::CRect place;
    int32_t columns = 0;
    int32_t rows = 0;
    VObj::CArray<CEdge> edges;

    void AddRow(int32_t y) {
        constexpr int32_t leastChange = 60;  // of four pixels together
        constexpr int32_t widest = 12;       // of a stroke
        const uint32_t* const near[] = {pixels.Row(y - 1), pixels.Row(y), pixels.Row(y + 1)};
        const auto level = [&](std::size_t row, int32_t x) {
            return static_cast<int32_t>(GET_DATA_BYTE(near[row], x));
        };
        const auto sum = [&](int32_t x) { return level(0, x) + 2 * level(1, x) + level(2, x); };
        int32_t begun = -widest - 1;  // where the paper ended
        std::size_t first = edges.size();
        for (int32_t x = 1; x + 1 < pixels.size.width; ++x) {
            const int32_t right = sum(x + 1) - sum(x - 1);
            if (std::abs(right) < leastChange) {
                continue;
            }
            if (right < 0) {
                if (x - begun > 2) {
                    first = edges.size();
                }
                begun = x;
            } else if (x - begun > widest) {
                edges.resize(std::min(first, edges.size()));  // that was no stroke
                continue;
            }
            const int32_t down = level(2, x - 1) + 2 * level(2, x) + level(2, x + 1) - level(0, x - 1) -
                                 2 * level(0, x) - level(0, x + 1);
            const double slope = -double(down) / right;
            if (std::abs(slope) < Steepest) {
                edges.push_back({static_cast<float>(right * right + down * down), x, y,
                                 static_cast<uint16_t>((slope + Steepest) / (2 * Steepest) * Bins)});
            }
        }
    }
    void FindPlace() {
        constexpr double few = 0.02;
        VObj::CArray<int32_t> x;
        VObj::CArray<int32_t> y;
        std::ranges::transform(edges, std::back_inserter(x), &CEdge::x);
        std::ranges::transform(edges, std::back_inserter(y), &CEdge::y);
        place = {GetRank(x, few), GetRank(y, few), GetRank(x, 1 - few) + 1, GetRank(y, 1 - few) + 1};
        // Parts of a few letters tell nothing.
        columns = std::clamp((place.right - place.left) / 90, 2, 12);
        rows = std::clamp((place.bottom - place.top) / 90, 2, 16);
    }
    /// The slope that most edges of a part have, if they have one.
    void AddCourse(const std::array<float, Bins>& part, int32_t index, VObj::CArray<CCourse>& courses) const {
        constexpr int32_t near = 12;
        constexpr double leastShare = 0.4;
        const auto sumAround = [&](int32_t middle) {
            const auto begin = part.begin() + std::max(middle - near, 0);
            return std::accumulate(begin, part.begin() + std::min(middle + near + 1, Bins), 0.0);
        };
        int32_t best = 0;
        double most = 0;
        for (int32_t bin = 0; bin < Bins; ++bin) {
            if (const double sum = sumAround(bin); sum > most) {
                most = sum;
                best = bin;
            }
        }
        if (most <= leastShare * std::accumulate(part.begin(), part.end(), 0.0)) {
            return;
        }
        double mean = best;
        for (int32_t round = 0; round < 3; ++round) {
            double moment = 0;
            const auto middle = static_cast<int32_t>(std::lround(mean));
            for (int32_t bin = std::max(middle - near, 0); bin < std::min(middle + near + 1, Bins); ++bin) {
                moment += bin * part[static_cast<std::size_t>(bin)];
            }
            mean = moment / std::max(sumAround(middle), 1.0);
        }
        const double unit = pixels.size.width / 2.0;
        const double x = place.left + (index % columns + 0.5) / columns * (place.right - place.left);
        const double y = place.top + (index / columns + 0.5) / rows * (place.bottom - place.top);
        courses.push_back(
            {(mean + 0.5) / Bins * 2 * Steepest - Steepest, (y - pixels.size.height / 2.0) / unit, x / unit - 1, most});
    }
    /// A picture or a table's line tells no more than a text.
    static void LimitWeights(VObj::CArray<CCourse>& courses) {
        if (!courses.empty()) {
            VObj::CArray<double> weights;
            std::ranges::transform(courses, std::back_inserter(weights), &CCourse::weight);
            const double usual = GetRank(std::move(weights), 0.5);
            std::erase_if(courses, [=](const CCourse& course) { return course.weight < usual / 10; });
            for (CCourse& course : courses) {
                course.weight = std::min(course.weight, 3 * usual);
            }
        }
    }
};

/// That of a line of letters; some of them reach below it.
CCourse MeasureLine(const CLetterLine& line, double height, VObj::CSize size) {
    double slope = 0;
    double foot = 0;
    double limit = size.height;
    double middle = 0;
    for (int32_t round = 0; round < 4; ++round) {
        CStraightFit fit;
        for (const VObj::CPoint& point : line) {
            if (std::abs(point.y - foot - slope * point.x) <= limit) {
                fit.Add(point.x, point.y, 1);
            }
        }
        if (fit.GetWeight() < 3 || fit.GetSpread() <= 0) {
            break;
        }
        slope = fit.GetSlope();
        foot = fit.GetStart();
        middle = fit.GetMiddle();
        limit = round == 0 ? height / 2 : height / 5;
    }
    const double unit = size.width / 2.0;
    return {slope, middle / unit - 1, (foot + slope * middle - size.height / 2.0) / unit,
            double(line.back().x) - line.front().x};
}

}  // namespace

VObj::COptional<CQuad> FindCameraView(const PIX* gray) {
    constexpr int32_t leastSize = 200;
    const VObj::CSize size = GetSize(gray);
    if (std::min(size.width, size.height) < leastSize) {
        return std::nullopt;
    }
    const CPixView view(gray);
    const CPix half = std::max(size.width, size.height) > 2000 ? Checked(pixScaleAreaMap2(view)) : nullptr;
    const PIX* const sample = half ? half.get() : gray;
    const VObj::CArray<CCourse> stems = CStems(sample).GetCourses();
    const auto upright = FitPencil(stems);
    // Where only the lines of text converge, one sees what the sheet lies on. To look for the lines takes longer.
    const bool isAslant = upright && Converge(*upright, stems);
    if (!upright || (!isAslant && !FindSheet(gray))) {
        return std::nullopt;
    }
    const CPix ink = Convert(sample, EColorType::BlackAndWhite);
    CLetterLines text = FindLetterLines(ink.get(), 2);
    VObj::CArray<CCourse> courses;
    for (const CLetterLine& line : text.lines) {
        if (line.size() >= FewestLetters) {
            courses.push_back(MeasureLine(line, text.height, GetSize(sample)));
        }
    }
    const auto level = FitPencil(courses);
    if (!level || (!isAslant && !Converge(*level, courses))) {
        return std::nullopt;
    }
    auto quad = FindPageFrame(*upright, *level, sample, std::move(text));
    if (quad && half) {
        for (VObj::CPoint& corner : *quad) {
            corner = {2 * corner.x, 2 * corner.y};
        }
    }
    return quad;
}

}  // namespace Image
