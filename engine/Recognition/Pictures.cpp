#include "Recognition/Findings.h"
#include "Recognition/Shapes.h"

#include <algorithm>

namespace Recognition {

VObj::CArray<VObj::CRect> FindPictures(const CStraightPage& page) {
    constexpr int32_t scale = 8;
    const int32_t resolution = page.resolution;
    PIX* const gray = page.pix.gray.get();
    const CPix dark = Checked(pixThresholdToBinary(gray, MeasurePaper(gray) * 17 / 20));
    const CPix small(pixReduceRankBinaryCascade(dark.get(), 2, 3, 4, 0));  // what is solid stays, letters go
    if (small == nullptr) {
        return {};
    }
    const CPix solid = Checked(pixOpenBrick(nullptr, small.get(), 3, 3));
    const CPix whole = Checked(pixCloseSafeBrick(nullptr, solid.get(), 9, 9));
    VObj::CArray<VObj::CRect> pictures;
    for (const VObj::CRect& shape : FindShapes(whole.get())) {
        const VObj::CRect place = Enlarged(shape, scale);
        if (std::min(Width(place), Height(place)) < resolution / 4 || Width(place) + 2 * scale > pixGetWidth(gray)) {
            continue;
        }
        const CPix ink = Cut(page.pix.binary.get(), place);
        const int64_t letterPlaces = Area(place) * 64 / (int64_t{resolution} * resolution);
        if (ink != nullptr && GetBlackShare(Cut(whole.get(), shape).get()) > 0.8f &&
            CountLetters(ink.get(), resolution) * 8 < letterPlaces) {
            pictures.push_back(Common(place, BoundsOf(gray)));
        }
    }
    return pictures;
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
