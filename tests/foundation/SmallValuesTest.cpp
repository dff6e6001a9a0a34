/*
 * Checks small value types for their arithmetic, their text and the exact bytes they are stored
 * as. Two helpers carry a value through an archive in memory and back, so most tests can compare
 * both the bytes and the value that returns. The flag table is the exception: it is only computed
 * with, never stored.
 */
#include "Foundation/Document/RotationAngle.h"
#include "Foundation/Tools/FlagTranslationTable.h"
#include "Foundation/Tools/ValuePairs.h"
#include "support/Expect.h"

#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/Quadrangle.h>

namespace Kavari {
namespace {

using VObj::CArchive;
using VObj::CBytes;
using VObj::rational;

template <class T>
CBytes Stored(const T& value) {
    VObj::CMemoryFile file;
    CArchive archive(file, CArchive::EDirection::Storing);
    archive.Store(value);
    // Must come before Detach, because an archive that is not closed drops what it still holds.
    archive.Close();
    return file.Detach();
}

template <class T>
T Loaded(const CBytes& bytes) {
    VObj::CMemoryFile file(bytes);
    CArchive archive(file, CArchive::EDirection::Loading);
    return archive.Load<T>();
}

TEST(RotationAngle, StaysWithinOneTurn) {
    // Angles are kept above -180 and up to 180 inclusive, so -180 turns into 180 and 270 into 270
    // - 360 = -90. The largest number is 5965232 whole turns and 127 degrees.
    const struct {
        rational given, kept;
    } cases[] = {
        {270, -90},
        {-180, 180},
        {540, 180},
        {181, -179},
        {-181, 179},
        {{90, 7}, {90, 7}},
        // Exact also where a whole turn more would not fit into the fraction.
        {{-1, 2147483647}, {-1, 2147483647}},
        {2147483647, 127},
    };
    for (const auto& [given, kept] : cases) {
        EXPECT_EQ(CRotationAngle(given).Degrees(), kept);
        EXPECT_EQ(Loaded<CRotationAngle>(Stored(given)).Degrees(), kept);
    }
    // 135 + 90 = 225 lies beyond the half turn and wraps to 225 - 360 = -135.
    CRotationAngle angle(rational(135));
    angle.AddOrientationCorrection(TOrientationCorrection::RotateClockwise);
    EXPECT_EQ(angle.Degrees(), -135);
    EXPECT_INTERNAL_ERROR(angle.AddOrientationCorrection(static_cast<TOrientationCorrection>(4)));
}

TEST(RotationAngle, FindsTheNearestQuarterTurn) {
    using enum TOrientationCorrection;
    // Fixes which side the halfway angles fall on: 45 and 135 both belong to the clockwise turn
    // and -135 to the counterclockwise one, while -45 needs none. The neighbours a hundredth of a
    // degree away show that the limits are exact.
    const struct {
        rational degrees;
        TOrientationCorrection nearest;
    } cases[] = {
        {0, NoCorrection},
        {-45, NoCorrection},
        {{4499, 100}, NoCorrection},
        {45, RotateClockwise},
        {135, RotateClockwise},
        {{13501, 100}, RotateUpsideDown},
        {180, RotateUpsideDown},
        {{-13501, 100}, RotateUpsideDown},
        {-135, RotateCounterClockwise},
        {{-4501, 100}, RotateCounterClockwise},
    };
    for (const auto& [degrees, nearest] : cases) {
        EXPECT_EQ(CRotationAngle(degrees).GetOrientationCorrection(), nearest) << degrees.Numerator();
    }
}

TEST(Quadrangle, StoresAndShowsTheFourthPointBeforeTheThird) {
    const CQuadrangle quadrangle{{1, 2}, {3, 4}, {5, 6}, {7, 8}};
    EXPECT_EQ(quadrangle.UnicodeStr(), u"[[1, 2], [3, 4], [7, 8], [5, 6]]");
    const CBytes stored = Stored(quadrangle);
    // After a leading zero byte each coordinate takes four bytes. Point (7, 8) comes before (5,
    // 6), and loading has to swap them back.
    EXPECT_EQ(stored, (CBytes{0, 1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0, 4, 0, 0, 0,
                              7, 0, 0, 0, 8, 0, 0, 0, 5, 0, 0, 0, 6, 0, 0, 0}));
    EXPECT_EQ(Loaded<CQuadrangle>(stored), quadrangle);
}

TEST(ValuePairs, StoreTheSecondValueFirst) {
    const CNumberPair pair{-1, 7};
    // After the leading zero, 7 fits into one byte, while -1 needs the mark 255 and four bytes.
    EXPECT_EQ(Stored(pair), (CBytes{0, 7, 255, 255, 255, 255, 255}));
    EXPECT_EQ(Loaded<CNumberPair>(Stored(pair)), pair);

    const COptionalNumberPair half{3, std::nullopt};
    // The missing second value is the pair 0, 1. The first value follows as 0, 0 and the number in
    // four bytes.
    EXPECT_EQ(Stored(half), (CBytes{0, 0, 1, 0, 0, 3, 0, 0, 0}));
    EXPECT_EQ(Loaded<COptionalNumberPair>(Stored(half)), half);
}

TEST(GuidBasedIdentifier, StoresItsGuidAndNoneAsZeros) {
    // One leading byte and 16 bytes of GUID, all zero.
    EXPECT_EQ(Stored(CGuidBasedIdentifier()), CBytes(17));
    const CGuidBasedIdentifier identifier = CGuidBasedIdentifier::Create();
    EXPECT_FALSE(identifier.IsNull());
    EXPECT_EQ(Loaded<CGuidBasedIdentifier>(Stored(identifier)), identifier);
}

TEST(FlagTranslationTable, JoinsWhatAnySourceFlagMeans) {
    static constexpr CFlagTranslationTable::CPair pairs[] = {{0x3, 0x10}, {0x4, 0x20}, {0x8, 0x10}};
    // One shared bit is enough for a pair to apply: 0x6 meets both 0x3 and 0x4, which gives 0x10 |
    // 0x20.
    EXPECT_EQ((CFlagTranslationTable{pairs}.Translate(0x6)), 0x30u);
    EXPECT_EQ((CFlagTranslationTable{pairs}.Translate(0x10)), 0u);
    // The second member flips source bits before the lookup. 0 becomes 0x4, and 0x5 becomes 0x1,
    // which only the first pair matches.
    EXPECT_EQ((CFlagTranslationTable{pairs, 0x4}.Translate(0)), 0x20u);
    EXPECT_EQ((CFlagTranslationTable{pairs, 0x4}.Translate(0x5)), 0x10u);
    EXPECT_EQ(CFlagTranslationTable{}.Translate(0xFF), 0u);
}

}  // namespace
}  // namespace Kavari
