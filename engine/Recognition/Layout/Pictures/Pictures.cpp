#include "Recognition/Layout/Pictures/Pictures.h"

#include "Recognition/Layout/Pictures/DrawnAreas.h"
#include "Recognition/Layout/Pictures/SeenDrawings.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <numeric>

namespace Recognition {

/// Where a picture is nearly as light as the paper, its edges stand out against the paper beside them.
static VObj::CRect WithLightEdges(PIX* gray, int32_t paper, VObj::CRect picture) {
    constexpr int32_t step = 4;
    const CPix tinted = Checked(pixThresholdToBinary(gray, paper * 39 / 40));
    const auto isIn = [&](const VObj::CRect& strip, bool isWanted) {
        const CPix part = Cut(tinted.get(), strip);
        return part != nullptr && (isWanted ? GetBlackShare(part.get()) > 0.95f : GetBlackShare(part.get()) < 0.05f);
    };
    const auto grow = [&](int32_t VObj::CRect::*edge, int32_t way) {
        const bool isAcross = edge == &VObj::CRect::top || edge == &VObj::CRect::bottom;
        const int32_t most = isAcross ? Height(picture) : Width(picture);
        for (int32_t grown = 0; grown < most; grown += step) {
            const int32_t begin = picture.*edge + (way < 0 ? -step : 0);
            const VObj::CRect strip = isAcross ? VObj::CRect{picture.left, begin, picture.right, begin + step}
                                               : VObj::CRect{begin, picture.top, begin + step, picture.bottom};
            const int32_t beside = (isAcross ? Width(strip) : Height(strip)) + 4 * step;
            const int32_t x = isAcross ? beside : 0;
            const int32_t y = isAcross ? 0 : beside;
            const VObj::CRect inner = isAcross ? Widened(strip, -2 * step, 0) : Widened(strip, 0, -2 * step);
            if (!isIn(inner, true) || !isIn(Moved(strip, -x, -y), false) || !isIn(Moved(strip, x, y), false)) {
                return;
            }
            picture.*edge += way * step;
        }
    };
    grow(&VObj::CRect::top, -1);
    grow(&VObj::CRect::bottom, 1);
    grow(&VObj::CRect::left, -1);
    grow(&VObj::CRect::right, 1);
    return picture;
}

bool MayBePhoto(const CStraightPage& page) {
    PIX* const gray = page.pix.gray.get();
    const CPix dark = Checked(pixThresholdToBinary(gray, MeasurePaper(gray) * 17 / 20));
    return GetBlackShare(dark.get()) > 1.0f / 3;
}

namespace {

/// The page many times smaller, without its letters. The ground of text is even, also where it is tinted or lies in a
/// shadow; that of pictures is not.
struct CGround {
    static constexpr int32_t Scale = 4;
    CPix levels;
    /// Where it changes by more than a twelfth.
    CPix steps;
    /// The same where the thick strokes of titles are gone, too.
    CPix stepsWithoutTitles;
};

CPix FindSteps(PIX* levels, int32_t inch) {
    const int32_t step = std::max(inch / 15, 3) | 1;
    const CPix lightest = Checked(pixDilateGray(levels, step, step));
    const CPix darkest = Checked(pixErodeGray(levels, step, step));
    const CPix contrast = Checked(pixSubtractGray(nullptr, lightest.get(), darkest.get()));
    pixMultConstantGray(lightest.get(), 1.0f / 12);
    pixSubtractGray(contrast.get(), contrast.get(), lightest.get());
    CPix steps = Checked(pixThresholdToBinary(contrast.get(), 1));
    pixInvert(steps.get(), steps.get());
    return steps;
}

/// How large a letter is at most on the ground.
int32_t MeasureLetter(int32_t resolution) {
    return std::max(resolution / CGround::Scale / 10, 5) | 1;
}

/// Null for too small a picture.
CPix FindLevels(PIX* gray, int32_t resolution) {
    const int32_t letter = MeasureLetter(resolution);
    const CPix small(pixScaleAreaMap(gray, 1.0f / CGround::Scale, 1.0f / CGround::Scale));
    return small ? CloseGray(small.get(), letter, letter) : nullptr;
}

CGround FindGround(PIX* gray, int32_t resolution) {
    CGround ground{FindLevels(gray, resolution), nullptr, nullptr};
    if (ground.levels != nullptr) {
        const int32_t title = 2 * MeasureLetter(resolution) + 1;
        ground.steps = FindSteps(ground.levels.get(), resolution / CGround::Scale);
        const CPix even = CloseGray(ground.levels.get(), title, title);
        ground.stepsWithoutTitles = FindSteps(even.get(), resolution / CGround::Scale);
    }
    return ground;
}

/// How many letters stand in lines on even ground. Much in pictures looks like letters, but not so.
int32_t CountTextLetters(const CStraightPage& page, const CGround& ground, const VObj::CRect& place) {
    constexpr int32_t shortestLine = 3;
    VObj::CArray<VObj::CRect> letters = FindShapes(Cut(page.pix.binary.get(), place).get());
    std::erase_if(letters, [&](const VObj::CRect& shape) {
        const VObj::CRect found = Moved(shape, place.left, place.top);
        const VObj::CRect below{found.left / CGround::Scale, found.top / CGround::Scale,
                                found.right / CGround::Scale + 1, found.bottom / CGround::Scale + 1};
        return Height(shape) < LeastLetterHeight(page.resolution) || Height(shape) > page.resolution / 2 ||
               Width(shape) > page.resolution ||
               GetBlackShare(Cut(ground.steps.get(), Widened(below, 1, 1)).get()) > 0.15f;
    });
    int32_t count = 0;
    for (const CShapeRow& row : FindRows(std::move(letters))) {
        count += row.count >= shortestLine ? row.count : 0;
    }
    return count;
}

/// What is darker than the paper, in the scale of the ground.
struct CDarkAreas {
    /// Nothing in them is thinner.
    int32_t thinnest = 0;
    CPix solid;
    /// With the light parts of pictures.
    CPix filled;
};

CDarkAreas FindDarkAreas(const CGround& ground, int32_t lightest, int32_t resolution) {
    const int32_t thinnest = std::max(resolution / CGround::Scale / 8, 1);
    const CPix dark = Checked(pixThresholdToBinary(ground.levels.get(), lightest));
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, dark.get(), 3, 3));
    CPix solid = FindBricks(joined.get(), thinnest, thinnest);
    pixDilateBrick(solid.get(), solid.get(), 2 * thinnest + 1, 2 * thinnest + 1);  // with its corners
    pixAnd(solid.get(), solid.get(), joined.get());
    CPix filled = Checked(pixHolesByFilling(solid.get(), 4));
    pixOr(filled.get(), filled.get(), solid.get());
    return {thinnest, std::move(solid), std::move(filled)};
}

bool HasFewColors(PIX* gray, const VObj::CRect& place) {
    return MeasureUsualColors(gray, place) > 0.6f;
}

/// Whether a dark area is a picture by itself. Its shape is that on the ground, its place that on the page.
bool IsPicture(const CStraightPage& page, const CGround& ground, const CDarkAreas& areas, const VObj::CRect& shape,
               const VObj::CRect& place) {
    const int32_t resolution = page.resolution;
    if (std::min(Width(place), Height(place)) < resolution * 2 / 5 ||
        GetBlackShare(Cut(areas.solid.get(), shape).get()) < 0.6f ||
        GetBlackShare(Cut(areas.filled.get(), shape).get()) < 0.7f) {
        return false;
    }
    const int32_t letters = CountTextLetters(page, ground, place);
    const CPix inside = Cut(ground.stepsWithoutTitles.get(), Widened(shape, -areas.thinnest, -areas.thinnest));
    const float uneven = inside != nullptr ? GetBlackShare(inside.get()) : 0;
    const float letterPlaces = static_cast<float>(Area(place)) * 64 / static_cast<float>(resolution * resolution);
    // On a sky there may be a title, but a ground of one colour is that of its text, and on a small one it is a label.
    constexpr float longestTitle = 40;
    const bool mayHaveTitle =
        std::min(Width(place), Height(place)) >= resolution && !HasFewColors(page.pix.gray.get(), place);
    const float title = mayHaveTitle ? std::min(letterPlaces / 10, longestTitle) : 0;
    return letters == 0 || static_cast<float>(letters) < std::max(uneven * letterPlaces, title);
}

/// Adds pictures that lie on a tinted ground, and seem to be one with it: a banner across a coloured column. They are
/// darker, and have clear edges, as shadows don't, many colours, and no text.
void AddPhotosOnGrounds(const CStraightPage& page, const CGround& ground, int32_t paper, CKnownPlaces& known) {
    const CDarkAreas areas = FindDarkAreas(ground, paper * 8 / 10, page.resolution);
    const int32_t stains = MeasureStains(ground.levels.get());
    const VObj::CArray<VObj::CRect> others = known.uneven;
    for (const VObj::CRect& shape : FindShapes(areas.solid.get())) {
        const VObj::CRect place = Common(Enlarged(shape, CGround::Scale), BoundsOf(page.pix.gray.get()));
        const auto isKnown = [&](const VObj::CRect& other) { return !Common(other, place).IsEmpty(); };
        if (std::ranges::none_of(others, isKnown) && Area(place) * 2 < Area(BoundsOf(page.pix.gray.get())) &&
            IsPicture(page, ground, areas, shape, place) && CountTextLetters(page, ground, place) == 0 &&
            !HasFewColors(page.pix.gray.get(), place) &&
            HasClearEdge(ground.levels.get(), areas.solid.get(), shape, 0.85f, stains)) {
            known.photos.push_back(place);
            known.wordless.push_back(place);
            known.uneven.push_back(place);
            known.onGrounds.push_back(place);
        }
    }
}

}  // namespace

float MeasureUsualColors(PIX* gray, const VObj::CRect& place) {
    constexpr int32_t fewest = 6;  // scans are not quite even
    const CPix inside = Cut(gray, Widened(place, -Width(place) / 16, -Height(place) / 16));
    const CPix small(inside ? pixScaleAreaMap(inside.get(), 1.0f / CGround::Scale, 1.0f / CGround::Scale) : nullptr);
    const CNumbers counts(small ? pixGetGrayHistogram(small.get(), 1) : nullptr);
    l_uint32 lightest = 0;
    if (counts == nullptr || pixGetRankValue(small.get(), 1, 0.98f, &lightest) != 0) {
        return 0;
    }
    numaSort(counts.get(), counts.get(), L_SORT_DECREASING);
    l_float32 usual = 0;
    numaGetSumOnInterval(counts.get(), 0, std::max(static_cast<int32_t>(lightest) / 16, fewest) - 1, &usual);
    return usual / static_cast<float>(pixGetWidth(small.get()) * pixGetHeight(small.get()));
}

CKnownPlaces FindPhotos(const CStraightPage& page) {
    const int32_t resolution = page.resolution;
    const int32_t edge = resolution / 75;
    PIX* const gray = page.pix.gray.get();
    const int32_t paper = MeasurePaper(gray);
    const CGround ground = FindGround(gray, resolution);
    CKnownPlaces known;
    if (ground.levels == nullptr) {
        return known;
    }
    known.photos = page.titledPhotos;
    const CDarkAreas areas = FindDarkAreas(ground, paper * 9 / 10, resolution);
    for (const VObj::CRect& shape : FindShapes(areas.solid.get())) {
        const VObj::CRect place = Common(Enlarged(shape, CGround::Scale), BoundsOf(gray));
        // What reaches around the whole page is a photo, or the table that a sheet lies on: its words tell.
        const bool isAround = Widened(place, resolution / 10, resolution / 10).IncludesRect(BoundsOf(gray));
        if (!isAround && IsPicture(page, ground, areas, shape, place) && !IsMarkedField(page, place)) {
            const VObj::CRect found = WithLightEdges(gray, paper, place);
            const bool isFull = GetBlackShare(Cut(areas.solid.get(), shape).get()) > 0.85f;
            const bool isAtEdge = !Widened(BoundsOf(gray), -edge, -edge).IncludesRect(found);  // as no chart
            const bool isPhoto = isFull && (isAtEdge || !HasFewColors(gray, found));
            (isPhoto ? known.photos : known.drawn).push_back(found);
            known.uneven.push_back(found);
            if (isPhoto && CountTextLetters(page, ground, place) == 0) {
                known.wordless.push_back(found);
            }
        }
    }
    AddPhotosOnGrounds(page, ground, paper, known);
    known.AddWordless(page.codes);
    return known;
}

VObj::CArray<VObj::CRect> FindPictures(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                                       CKnownPlaces& known) {
    const CPix levels = FindLevels(page.pix.gray.get(), page.resolution);
    return levels != nullptr ? FindSeenDrawings(page, shapes, known, levels.get(), CGround::Scale)
                             : VObj::CArray<VObj::CRect>();
}

bool HasSidesOf(const VObj::CRect& name, const VObj::CRect& sign) {
    return std::max(std::abs(sign.left - name.left), std::abs(sign.right - name.right)) * 4 < Height(name) &&
           !Common(Widened(sign, 0, Height(name) / 3), name).IsEmpty();
}

void AddNames(VObj::CArray<VObj::CRect>& signs, VObj::CArray<VObj::CRect> titles) {
    constexpr int32_t longest = 8;  // times the size of its letters
    constexpr int32_t largestSign = 4;
    const auto takeName = [&](const VObj::CRect& title) {
        const int32_t size = Height(title);
        const auto isOver = [&](const VObj::CRect& sign) { return CoversMost(sign, title); };
        const bool isInside = std::ranges::any_of(signs, isOver);
        const auto isApart = [&](const VObj::CRect& sign) {
            return std::min(Width(sign), Height(sign)) >= largestSign * size ||
                   (isInside ? !isOver(sign)
                             : Common(Widened(sign, size / 3, size / 8), title).IsEmpty() && !HasSidesOf(title, sign));
        };
        const auto own = std::ranges::stable_partition(signs, isApart);
        if (own.empty() || Width(title) >= longest * size) {
            return false;
        }
        const VObj::CRect logo = std::accumulate(own.begin(), own.end(), title, Joined);
        signs.erase(own.begin(), own.end());
        signs.push_back(logo);
        return true;
    };
    while (std::erase_if(titles, takeName) > 0) {  // one may be close to another that was taken
    }
}

void AddSmallPrint(VObj::CArray<VObj::CRect>& signs, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr int32_t fewest = 4;
    const int32_t largest = resolution / 28;
    VObj::CArray<VObj::CRect> print = shapes;
    std::erase_if(print, [=](const VObj::CRect& shape) {  // specks, letters and lines
        return 2 * Height(shape) < largest || Height(shape) > largest || Width(shape) > 6 * largest;
    });
    std::ranges::sort(print, {}, &VObj::CRect::left);
    VObj::CArray<VObj::CRect> fromRight = print;
    std::ranges::sort(fromRight, std::greater(), &VObj::CRect::right);
    for (VObj::CRect& sign : signs) {
        VObj::CRect whole = sign;
        int32_t count = 0;
        const auto grow = [&](const VObj::CRect& letter) {
            if (letter.top >= sign.top && letter.bottom <= sign.bottom && !whole.IncludesRect(letter) &&
                !Common(Widened(whole, largest / 2, 0), letter).IsEmpty()) {
                whole = Joined(whole, letter);
                ++count;
            }
        };
        std::ranges::for_each(fromRight, grow);
        std::ranges::for_each(print, grow);
        const auto isText = [&](const VObj::CRect& shape) {  // above or below the small print
            return Height(shape) > largest && CoversMost(whole, shape) && !CoversMost(sign, shape);
        };
        if (count >= fewest && std::ranges::none_of(shapes, isText)) {
            sign = whole;
        }
    }
}

VObj::CInterval FindGutter(PIX* binary) {
    constexpr int32_t scale = 8;
    if (pixGetWidth(binary) * 10 < pixGetHeight(binary) * 11) {
        return {};
    }
    const CPix small(pixReduceRankBinaryCascade(binary, 1, 1, 1, 0));
    const CNumbers columns(small ? pixCountPixelsByColumn(small.get()) : nullptr);
    if (columns == nullptr) {
        return {};
    }
    const int32_t width = numaGetCount(columns.get());
    VObj::CArray<l_float32> black(static_cast<std::size_t>(width));
    for (int32_t i = 0; i < width; ++i) {
        numaGetFValue(columns.get(), i, &black[static_cast<std::size_t>(i)]);
    }
    VObj::CInterval gutter;
    int32_t begin = width * 2 / 5;
    for (int32_t i = begin; i <= width * 3 / 5; ++i) {
        if (black[static_cast<std::size_t>(i)] >= 2) {
            begin = i + 1;
        } else if (i + 1 - begin > gutter.end - gutter.begin) {
            gutter = {begin, i + 1};
        }
    }
    double left = 0;
    double right = 0;
    for (int32_t i = 0; i < width; ++i) {
        (i < gutter.begin ? left : right) += black[static_cast<std::size_t>(i)];
    }
    const bool areTwo = (gutter.end - gutter.begin) * 50 > width && std::min(left, right) > 0.15 * (left + right);
    return areTwo ? VObj::CInterval{gutter.begin * scale, gutter.end * scale} : VObj::CInterval();
}

}  // namespace Recognition
