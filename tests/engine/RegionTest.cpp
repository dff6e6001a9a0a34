#include "support/Damage.h"
#include "support/Expect.h"

#include <Image/IRegion.h>
#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <bitset>
#include <random>

namespace Image {
namespace {

constexpr int Side = 12;
/// The same area, point by point.
using CPoints = std::bitset<Side * Side>;

std::mt19937 random;

int Random(int limit) {
    return static_cast<int>(random() % static_cast<unsigned>(limit));
}

VObj::CRect RandomRect() {
    const int left = Random(Side);
    const int top = Random(Side);
    return {left, top, left + Random(Side - left + 1), top + Random(Side - top + 1)};
}

CPoints PointsOf(const VObj::CArray<VObj::CRect>& rects) {
    CPoints points;
    for (const VObj::CRect& rect : rects) {
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (int x = rect.left; x < rect.right; ++x) {
                points.set(static_cast<std::size_t>(y * Side + x));
            }
        }
    }
    return points;
}

VObj::CPtr<IRegion> RegionOf(const VObj::CArray<VObj::CRect>& rects) {
    const auto region = VObj::CreateObject<IRegion>(u"Image.Region");
    region->SetRects(rects);
    return region;
}

/// Made of single points, in any order.
VObj::CPtr<IRegion> RegionOf(const CPoints& points) {
    VObj::CArray<VObj::CRect> rects;
    for (int i = 0; i < Side * Side; ++i) {
        if (points.test(static_cast<std::size_t>(i))) {
            rects.push_back({i % Side, i / Side, i % Side + 1, i / Side + 1});
        }
    }
    std::ranges::shuffle(rects, random);
    return RegionOf(rects);
}

TEST(Region, EqualAreasStoreEqualBytesHoweverTheyWereMade) {
    for (int round = 0; round < 300; ++round) {
        VObj::CArray<VObj::CRect> rects(static_cast<std::size_t>(Random(6)));
        std::ranges::generate(rects, RandomRect);
        const auto a = RegionOf(rects);
        const CPoints pointsOfA = PointsOf(rects);
        ASSERT_EQ(Tests::Stored(*a), Tests::Stored(*RegionOf(pointsOfA)));

        std::ranges::generate(rects, RandomRect);
        const auto b = RegionOf(rects);
        const CPoints pointsOfB = PointsOf(rects);

        const auto combine = [&](void (IRegion::*operation)(const IRegion&)) {
            const auto result = a->Copy();
            (*result.*operation)(*b);
            return result->GetRects();
        };
        ASSERT_EQ(combine(&IRegion::Unite), RegionOf(pointsOfA | pointsOfB)->GetRects());
        ASSERT_EQ(combine(&IRegion::Intersect), RegionOf(pointsOfA & pointsOfB)->GetRects());
        ASSERT_EQ(combine(&IRegion::Subtract), RegionOf(pointsOfA & ~pointsOfB)->GetRects());
        ASSERT_EQ(a->Includes(*b), (pointsOfB & ~pointsOfA).none());
        const VObj::CRect rect = RandomRect();
        ASSERT_EQ(a->IncludesRect(rect), (PointsOf({rect}) & ~pointsOfA).none());
    }
}

TEST(Region, ReachesToTheEndsOfTheCoordinates) {
    constexpr int32_t min = std::numeric_limits<int32_t>::min();
    constexpr int32_t max = std::numeric_limits<int32_t>::max();
    const auto region = RegionOf({{min, min, 0, max}, {0, min, max, max}});
    EXPECT_TRUE(region->IsRectangle());
    EXPECT_EQ(region->GetBoundingRect(), (VObj::CRect{min, min, max, max}));
    EXPECT_INTERNAL_ERROR(region->Translate({0, 1}));
    region->SetRects({{0, 0, 10, 10}, {20, 5, 30, 30}});
    region->Translate({-5, 5});
    EXPECT_EQ(region->GetBoundingRect(), (VObj::CRect{-5, 5, 25, 35}));
}

TEST(Region, LoadsOnlyWhatItWouldStore) {
    using CRects = VObj::CArray<VObj::CRect>;
    const auto region = RegionOf({{0, 0, 2, 2}, {4, 0, 6, 2}, {0, 2, 6, 4}});
    Tests::ExpectSurvivesDamage(Tests::Stored(*region), [&](VObj::CArchive& archive) { region->Serialize(archive); });
    const std::pair<const char*, CRects> damaged[] = {
        {"empty", {{0, 0, 0, 2}}},
        {"touch", {{0, 0, 2, 2}, {2, 0, 4, 2}}},
        {"from right to left", {{4, 0, 6, 2}, {0, 0, 2, 2}}},
        {"of different height", {{0, 0, 2, 2}, {4, 0, 6, 3}}},
        {"overlap", {{0, 0, 2, 2}, {0, 1, 3, 4}}},
        {"are one", {{0, 0, 2, 2}, {0, 2, 2, 4}}},
        {"from bottom to top", {{0, 4, 2, 6}, {0, 0, 2, 2}}},
    };
    region->SetRect({1, 2, 3, 4});
    for (const auto& [fault, rects] : damaged) {
        VObj::CBytes bytes = Tests::Stored(rects);
        bytes.insert(bytes.begin(), 0);
        EXPECT_RAISES(VObj::LoadStoredBytes(*region, bytes, u"region"), VObj::ERR_BAD_ARCHIVE) << fault;
        EXPECT_EQ(region->GetBoundingRect(), (VObj::CRect{1, 2, 3, 4}));
    }
}

}  // namespace
}  // namespace Image
