/*
 * Checks what can be asked of an enum declared through the two macros: its names in declared
 * order, the way from a name to its value and back, and sets of its values. The enums used here
 * have values out of order, two names for one value, or no values at all.
 */
#include <VObj/Base/Enum.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace VObj {
namespace {

// Values count on from the one before, as in a plain enum, so Square is 0 and Line is 6. Round
// repeats the 5 of Circle: reading accepts both names, writing gives Circle, and a set holds the
// two as one.
VOBJ_ENUM(TShape, 9, Square, Circle = 5, Line, Round = 5, Point = 2);
VOBJ_ENUM(TNothing, 0);
enum class TSpeed : int32_t { Fast, Thorough };
VOBJ_ENUM_NAMES(TSpeed, 2, "Fast, Thorough ");

TEST(Enum, ListsItsNamesAsDeclared) {
    std::vector<std::pair<int, CUnicodeStringView>> names;
    for (const auto& entry : EnumInfo<TShape>::Names) {
        names.emplace_back(static_cast<int>(entry.value), entry.name);
    }
    EXPECT_THAT(names, testing::ElementsAre(std::pair(0, u"Square"), std::pair(5, u"Circle"), std::pair(6, u"Line"),
                                            std::pair(5, u"Round"), std::pair(2, u"Point")));
    EXPECT_EQ(EnumInfo<TShape>::TypeName, u"TShape");
    EXPECT_EQ(NamedValues<TShape>(), (CEnumSet{TShape::Square, TShape::Point, TShape::Circle, TShape::Line}));
}

TEST(Enum, ReadsEveryNameAndWritesTheFirst) {
    EXPECT_EQ(EnumNameToValue<TShape>(u"rOUND"), TShape::Circle);
    EXPECT_EQ(EnumValueToName(TShape::Round), u"Circle");
    EXPECT_EQ(EnumValueToName(static_cast<TShape>(8)), u"");
    EXPECT_EQ(EnumNameToValue<TShape>(u""), std::nullopt);
    EXPECT_EQ(EnumNameToValue<TShape>(u"5"), std::nullopt);
}

TEST(Enum, WritesTheLastBlankOfANameAndReadsItWithoutOne) {
    EXPECT_EQ(EnumValueToName(TSpeed::Thorough), u"Thorough ");
    EXPECT_EQ(EnumNameToValue<TSpeed>(u"Thorough "), TSpeed::Thorough);
    EXPECT_EQ(EnumNameToValue<TSpeed>(u"thorough"), TSpeed::Thorough);
}

TEST(Enum, WithoutValuesStillHasSets) {
    EXPECT_EQ(EnumNameToValue<TNothing>(u""), std::nullopt);
    EXPECT_TRUE(CEnumSet<TNothing>().Add(static_cast<TNothing>(31)).Has(static_cast<TNothing>(31)));
}

}  // namespace
}  // namespace VObj
