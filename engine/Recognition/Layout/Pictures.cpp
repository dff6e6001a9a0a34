#include "Recognition/Layout/Findings.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>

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

/// What is darker than paper that one writes on.
static CPix FindDark(PIX* gray, int32_t paper) {
    return Checked(pixThresholdToBinary(gray, paper * 17 / 20));
}

bool MayBePhoto(const CStraightPage& page) {
    PIX* const gray = page.pix.gray.get();
    return GetBlackShare(FindDark(gray, MeasurePaper(gray)).get()) > 1.0f / 3;
}

VObj::CArray<VObj::CRect> FindPictures(const CStraightPage& page) {
    constexpr int32_t scale = 8;
    const int32_t resolution = page.resolution;
    PIX* const gray = page.pix.gray.get();
    const int32_t paper = MeasurePaper(gray);
    const CPix dark = FindDark(gray, paper);
    const CPix small(pixReduceRankBinaryCascade(dark.get(), 2, 3, 4, 0));  // what is solid stays, letters go
    if (small == nullptr) {
        return {};
    }
    const CPix solid = Checked(pixOpenBrick(nullptr, small.get(), 3, 3));
    const CPix whole = Checked(pixCloseSafeBrick(nullptr, solid.get(), 9, 9));
    // Light parts of pictures.
    const CPix filled = Checked(pixHolesByFilling(whole.get(), 4));
    pixOr(filled.get(), filled.get(), whole.get());
    VObj::CArray<VObj::CRect> pictures;
    for (const VObj::CRect& shape : FindShapes(whole.get())) {
        const VObj::CRect place = Enlarged(shape, scale);
        if (std::min(Width(place), Height(place)) < resolution / 4 || Width(place) + 2 * scale > pixGetWidth(gray)) {
            continue;
        }
        const CPix ink = Cut(page.pix.binary.get(), place);
        const int64_t letterPlaces = Area(place) * 64 / (int64_t{resolution} * resolution);
        if (ink != nullptr && GetBlackShare(Cut(whole.get(), shape).get()) > 0.6f &&
            GetBlackShare(Cut(filled.get(), shape).get()) > 0.8f &&
            CountLetters(ink.get(), resolution) * 8 < letterPlaces) {
            pictures.push_back(WithLightEdges(gray, paper, Common(place, BoundsOf(gray))));
        }
    }
    return pictures;
}

VObj::CArray<VObj::CRect> FindScribbles(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr std::size_t most = 4;  // more are a text written by hand
    const int32_t resolution = page.resolution;
    PIX* const binary = page.pix.binary.get();
    const auto count = [](PIX* pix) {
        l_int32 pixels = 0;
        pixCountPixels(pix, &pixels, nullptr);
        return pixels;
    };
    const auto isScribble = [&](const VObj::CRect& shape) {
        if (Width(shape) < resolution / 2 || Width(shape) > 4 * resolution || Height(shape) < resolution / 8 ||
            Height(shape) > std::min(Width(shape), resolution * 4 / 5)) {
            return false;
        }
        const auto isHidden = [&](const VObj::CRect& other) {
            return Height(other) > resolution / 30 && other != shape && !Common(shape, other).IsEmpty();
        };
        const CPix ink = Cut(binary, shape);
        if (GetBlackShare(ink.get()) > 0.2f || std::ranges::count_if(shapes, isHidden) > 3) {
            return false;
        }
        const CPix lines = Checked(pixOpenCompBrick(nullptr, ink.get(), resolution / 5, 1));
        const CPix down = Checked(pixOpenCompBrick(nullptr, ink.get(), 1, resolution / 5));
        pixOr(lines.get(), lines.get(), down.get());
        return count(lines.get()) * 2 < count(ink.get());
    };
    VObj::CArray<VObj::CRect> scribbles;
    std::ranges::copy_if(shapes, std::back_inserter(scribbles), isScribble);
    return scribbles.size() <= most ? scribbles : VObj::CArray<VObj::CRect>();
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
