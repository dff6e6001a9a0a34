/*
 * Checks small value types against fixed results: the text form of CGuid, the set operations of
 * CEnumSet and the arithmetic of rational. The set tests run once for each of three enumerations,
 * whose 13, 40 and 100 values call for sets of different widths. The rational tests cover exact
 * results first, then fractions that must be rounded to fit 32 bits.
 */
#include "support/Expect.h"

#include <VObj/Base/EnumSet.h>
#include <VObj/Base/Rational.h>
#include <VObj/Base/Values.h>

#include <limits>
#include <random>

namespace VObj {

enum class TSmall { First, Last = 12 };
enum class TMiddle { First, Last = 39 };
enum class TLarge { First, Last = 99 };
// The counts must be known before a CEnumSet of these types is first used, and a specialization
// has to stand in the namespace of its template, not in the unnamed one below.
template <>
struct EnumInfo<TSmall> {
    static constexpr int Count = 13;
};
template <>
struct EnumInfo<TMiddle> {
    static constexpr int Count = 40;
};
template <>
struct EnumInfo<TLarge> {
    static constexpr int Count = 100;
};

namespace {

TEST(Guid, TextShowsTheFieldsAndNamesOneGuid) {
    // The first three fields are shown with their last byte first: 01 02 03 04 becomes 04030201
    // and 05 06 becomes 0605. The last eight bytes keep their order.
    const CGuid guid{{0x01, 0x02, 0x03, 0x04, 0x05, 0x06, 0x07, 0x08, 0x09, 0x0A, 0x0B, 0x0C, 0x0D, 0x0E, 0x0F, 0xFF}};
    EXPECT_EQ(guid.UnicodeStr(), u"{04030201-0605-0807-090A-0B0C0D0E0FFF}");
    EXPECT_EQ(CGuid::Parse(guid.UnicodeStr()), guid);
    EXPECT_EQ(CGuid::Parse(u"{04030201-0605-0807-090a-0b0c0d0e0fff}"), guid);
    for (const CUnicodeStringView text :
         {u"", u"04030201-0605-0807-090A-0B0C0D0E0FFF", u"{04030201-0605-0807-090A-0B0C0D0E0FFF} ",
          u"{04030201-0605-0807-090A-0B0C0D0E0FFG}", u"{04030201+0605-0807-090A-0B0C0D0E0FFF}"}) {
        EXPECT_EQ(CGuid::Parse(text), std::nullopt) << ToUtf8(text);
    }
    EXPECT_NE(CGuid::Create(), CGuid::Create());
}

template <class T>
class EnumSets : public testing::Test {};
using Enumerations = testing::Types<TSmall, TMiddle, TLarge>;
TYPED_TEST_SUITE(EnumSets, Enumerations);

TYPED_TEST(EnumSets, HoldAllValuesInOrder) {
    using Set = CEnumSet<TypeParam>;
    constexpr int count = EnumInfo<TypeParam>::Count;
    EXPECT_EQ(Set::All().Size(), count);
    // Counts the calls as well as the order: a skipped or repeated value would break one of the
    // two checks.
    int next = 0;
    Set::All().ForEach([&](TypeParam value) { EXPECT_EQ(static_cast<int>(value), next++); });
    EXPECT_EQ(next, count);

    const Set ends{TypeParam::Last, TypeParam::First};
    EXPECT_TRUE(ends.Has(TypeParam::First) && ends.Has(TypeParam::Last));
    EXPECT_EQ((Set::All() - ends).Size(), count - 2);
    EXPECT_EQ((Set::All() - ends) | ends, Set::All());
    EXPECT_FALSE((Set::All() - ends).Intersects(ends));
    EXPECT_FALSE(ends.Includes(Set::All()));
    // Remove changes the set it is called on, so it gets a copy of ends.
    EXPECT_EQ(Set(ends).Remove(TypeParam::Last), Set{TypeParam::First});

    // Values without a place are in no set, and do no harm.
    for (const int value : {-1, Set::Places, std::numeric_limits<int>::max()}) {
        EXPECT_FALSE(Set::All().Has(static_cast<TypeParam>(value)));
        EXPECT_TRUE(Set{static_cast<TypeParam>(value)}.IsEmpty());
    }
}

TEST(Rational, ComputesExactly) {
    const rational half(1, 2);
    EXPECT_EQ(half + rational(1, 3), rational(5, 6));
    EXPECT_EQ(half - rational(4, 6), rational(-1, 6));
    EXPECT_EQ(half / rational(-3, 4), rational(-2, 3));
    // The sign moves to the numerator and the fraction is reduced: 10/-4 becomes -5/2.
    EXPECT_EQ(rational(10, -4).Numerator(), -5);
    EXPECT_EQ(rational(10, -4).Denominator(), 2);
    EXPECT_LT(rational(2147483646, 2147483647), 1);
    EXPECT_LT(rational(-1, 2), rational(-1, 3));
    // Integer division would cut -3.5 to -3, so Floor has to go one further down.
    EXPECT_EQ(rational(-7, 2).Floor(), -4);
    EXPECT_EQ(rational(-7, 2).Ceil(), -3);
    EXPECT_EQ(rational(7, 2).Floor(), 3);
    EXPECT_EQ(rational(7, 2).Ceil(), 4);
    EXPECT_EQ(rational(-4).Floor(), -4);
}

TEST(Rational, RoundsToTheNearestFractionThatFits) {
    constexpr int64_t max = std::numeric_limits<int32_t>::max();
    constexpr int64_t min = std::numeric_limits<int32_t>::min();
    // The nearest fraction may be 0: 1/3000000000 is closer to 1/max than to 0, while 1 over 2 to
    // the 40th is closer to 0. In the same way 2147483646.9 becomes max, being 0.1 away from it.
    const struct {
        int64_t numerator, denominator;
        rational nearest;
    } cases[] = {
        {1, 3'000'000'000, {1, max}},
        {-1, 3'000'000'000, {-1, max}},
        {1, int64_t{1} << 40, 0},
        {4'294'967'295, 4'294'967'293, {max, max - 1}},
        {1'000'000'000'000'000'007, 1'000'000'000'000'001, 1000},
        {3'141'592'653'589'793'238, 1'000'000'000'000'000'000, {1'068'966'896, 340'262'731}},
        {21'474'836'469, 10, {max, 1}},
        {min, 1, {min, 1}},
        {std::numeric_limits<int64_t>::min(), int64_t{1} << 33, {-(int64_t{1} << 30), 1}},
    };
    for (const auto& [numerator, denominator, nearest] : cases) {
        EXPECT_EQ(rational(numerator, denominator), nearest) << numerator << '/' << denominator;
    }
    EXPECT_INTERNAL_ERROR(rational(max + 1, 1));
    EXPECT_INTERNAL_ERROR(rational(1, 0));
    EXPECT_INTERNAL_ERROR(rational(1) / 0);
}

TEST(Rational, LongSumsStayAccurate) {
    // The fixed seed gives the same fractions in each run.
    std::mt19937 random(1);
    rational sum;
    double expected = 0;
    for (int i = 0; i < 1000; ++i) {
        // The cast comes before the subtraction, which would wrap around in unsigned numbers.
        // Numerators run from -10000 to 9999, denominators from 1 to 1000.
        const auto numerator = static_cast<int32_t>(random() % 20000) - 10000;
        const auto denominator = static_cast<int32_t>(random() % 1000) + 1;
        sum = sum + rational(numerator, denominator);
        expected += static_cast<double>(numerator) / denominator;
    }
    EXPECT_NEAR(static_cast<double>(sum.Numerator()) / sum.Denominator(), expected, 1e-6);
}

}  // namespace
}  // namespace VObj
