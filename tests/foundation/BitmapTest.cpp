#include "Foundation/Core/BitmapResolution.h"
#include "Foundation/Image/RLEImageData.h"
#include "support/Expect.h"

#include <bit>
#include <random>

namespace Kavari {
namespace {

using Bytes = VObj::CBytes;

Bytes MakeDib(int32_t horizontal, int32_t vertical) {
    const Ravik::CDibHeader header{40, 17, 9, 1, 24, 0, 0, horizontal, vertical, 0, 0};
    const auto bytes = std::bit_cast<std::array<uint8_t, sizeof(header)>>(header);
    return {bytes.begin(), bytes.end()};
}

TEST(BitmapResolution, IsRoundedUpToWholeDots) {
    const std::pair<int32_t, int32_t> cases[] = {
        {0, 0}, {3780, 97}, {11811, 300}, {11812, 301}, {2147483647, 54546194}};
    for (const auto& [pixelsPerMetre, dotsPerInch] : cases) {
        EXPECT_EQ(Ravik::GetDibHorizontalResolution(MakeDib(pixelsPerMetre, 0)), dotsPerInch);
        EXPECT_EQ(Ravik::GetDibVerticalResolution(MakeDib(0, pixelsPerMetre)), dotsPerInch);
    }
    EXPECT_INTERNAL_ERROR(Ravik::GetDibVerticalResolution(MakeDib(0, -1)));
    EXPECT_RAISES(Ravik::GetDibVerticalResolution(Bytes(39)), VObj::ERR_NO_GDI_RESOURCE);
}

TEST(BitmapResolution, OfAnObjectComesFromItsHeader) {
    Bytes object(32);
    object[4] = 17;
    object[18] = 8;
    EXPECT_EQ(Ravik::GetBitmapHeader(object).width, 17);
    EXPECT_EQ(Ravik::GetBitmapHeader(object).bitCount, 8);
    EXPECT_EQ(Ravik::GetBitmapHorizontalResolution(object), 0);

    const Bytes header = MakeDib(11811, 3780);
    object.insert(object.end(), header.begin(), header.end());
    EXPECT_RAISES(Ravik::GetBitmapHeader(object), VObj::ERR_NO_GDI_RESOURCE);
    object.resize(104);
    EXPECT_EQ(Ravik::GetBitmapHorizontalResolution(object), 300);
    EXPECT_EQ(Ravik::GetBitmapVerticalResolution(object), 97);
    object[32] = 12;
    EXPECT_EQ(Ravik::GetBitmapHorizontalResolution(object), 0);
}

CRunRows Convert(const Bytes& bits, int32_t width, bool onesAreBlack, int32_t alignment = 1, int32_t rowCount = 1) {
    CRunRows rows;
    ConvertBitsToRuns(bits, width, rows, onesAreBlack, alignment, rowCount);
    return rows;
}

TEST(RunRows, HoldTheBlackPixelsOfBits) {
    EXPECT_EQ(Convert({0xFF, 0xF0}, 10, true), (CRunRows{0, 10, 32767, 65535}));
    EXPECT_EQ(Convert({0x0F}, 8, false), (CRunRows{0, 4, 32767, 65535}));
    EXPECT_EQ(Convert({0x00, 0x3F}, 10, true), (CRunRows{32767, 65535}));
    EXPECT_EQ(Convert({0x80, 0xFF, 0x01}, 8, true, 2, 2), (CRunRows{0, 1, 32767, 65535, 7, 8, 32767, 65535}));
    EXPECT_INTERNAL_ERROR(Convert(Bytes(4096), 32767, true));
    EXPECT_INTERNAL_ERROR(Convert(Bytes(2), 17, true));
}

/// Pixel by pixel, as the row format says.
CRunRows ConvertSlowly(const Bytes& bits, int32_t width, bool onesAreBlack) {
    CRunRows row;
    bool wasBlack = false;
    for (int32_t x = 0; x <= width; ++x) {
        const bool isSet = x < width && (bits[static_cast<std::size_t>(x / 8)] >> (7 - x % 8) & 1) != 0;
        const bool isBlack = x < width && isSet == onesAreBlack;
        if (isBlack != wasBlack) {
            row.push_back(static_cast<uint16_t>(x));
        }
        wasBlack = isBlack;
    }
    row.insert(row.end(), {32767, 65535});
    return row;
}

TEST(RunRows, AreRightAtEveryWidthAndCombineExclusively) {
    std::mt19937 random(1);
    for (int32_t width = 1; width < 200; ++width) {
        Bytes a(static_cast<std::size_t>(width + 7) / 8);
        Bytes b = a;
        Bytes different = a;
        for (std::size_t i = 0; i < a.size(); ++i) {
            a[i] = static_cast<uint8_t>(random() & random());
            b[i] = static_cast<uint8_t>(random() | random());
            different[i] = a[i] ^ b[i];
        }
        EXPECT_EQ(Convert(a, width, true), ConvertSlowly(a, width, true));
        EXPECT_EQ(Convert(a, width, false), ConvertSlowly(a, width, false));
        const CRLEImageData first(width, 1, Convert(a, width, true));
        const CRLEImageData second(width, 1, Convert(b, width, true));
        EXPECT_EQ(MakeExclusiveOrOfSameSize(&first, &second)->GetRows(), Convert(different, width, true));
    }
}

TEST(RLEImageData, TakesTheLargerSizeOfTwo) {
    const CRLEImageData small(20, 1, {0, 10, 32767, 65535});
    const CRLEImageData large(15, 2, {5, 15, 32767, 65535, 1, 2, 32767, 65535});
    const auto both = MakeExclusiveOr(&small, &large);
    EXPECT_EQ(both->GetRows(), (CRunRows{0, 5, 10, 15, 32767, 65535, 1, 2, 32767, 65535}));
    EXPECT_EQ(both->GetWidth(), 20);
    EXPECT_EQ(both->GetHeight(), 2);
    EXPECT_EQ(MakeExclusiveOr(nullptr, &large)->GetRows(), large.GetRows());
    EXPECT_EQ(MakeExclusiveOr(nullptr, nullptr), nullptr);
    EXPECT_INTERNAL_ERROR(MakeExclusiveOrOfSameSize(&small, &large));
    EXPECT_INTERNAL_ERROR(MakeExclusiveOrOfSameSize(&small, nullptr));
}

TEST(RLEImageData, RefusesRowsOfAnotherShape) {
    for (const CRunRows& rows : {CRunRows{},
                                 {32767, 65535, 32767, 65535},
                                 {1, 32767, 65535},
                                 {4, 2, 32767, 65535},
                                 {1, 11, 32767, 65535},
                                 {1, 2, 32767},
                                 {1, 2}}) {
        EXPECT_INTERNAL_ERROR(CRLEImageData(10, 1, rows));
    }
}

}  // namespace
}  // namespace Kavari
