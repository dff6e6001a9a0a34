#include "Options/OldVersions/OldVersions.h"

#include <gtest/gtest.h>

namespace Kavari::OldVersions {
namespace {

template <class Old>
auto ConvertAll() {
    return Convert(VObj::CEnumSet<Old>::FromWords({~0u})).GetWords()[0];
}

TEST(OldVersionsTest, KeepsTheNumbersOfWhatIsStillKnown) {
    EXPECT_EQ(ConvertAll<TTextBlockOptionsV1>(), 1u << 2);
    // All but what was never in use, 13 and 21.
    EXPECT_EQ(ConvertAll<TOcrOptionsV7>(), ((1u << 30) - 1) & ~(1u << 1 | 1u << 2 | 1u << 13 | 1u << 17 | 1u << 21));
    EXPECT_EQ(ConvertAll<TPageAnalysisOptionsV0>(), ((1u << 21) - 1) & ~(1u << 7 | 1u << 9 | 1u << 10));
    EXPECT_EQ(ConvertAll<TSynthesisOptionsV2>(), ((1u << 24) - 1) & ~(1u << 22));
    EXPECT_EQ(ConvertAll<TImageContentTypeV5>(), (1u << 10) - 1);
    // Both kinds of checkmarks for the one there was.
    EXPECT_EQ(ConvertAll<TExtractedObjectTypeV1>(), (((1u << 12) - 1) & ~(1u << 9)) | 1u << 12 | 1u << 13);

    const COptionalEnumSet<TOcrOptionsV7> old{{TOcrOptionsV7::OneWordPerLine, TOcrOptionsV7::ProhibitItalic},
                                              {TOcrOptionsV7::OneWordPerLine, TOcrOptionsV7::PullAndRecognize}};
    COptionalEnumSet<TOcrOptions> current;
    current.Specify(TOcrOptions::OneWordPerLine, true).Specify(TOcrOptions::PullAndRecognize, false);
    EXPECT_EQ(Convert(old), current);
}

TEST(OldVersionsTest, TextTypesChooseTheHandwritingRecognizer) {
    using enum THandwritingRecognizer;
    constexpr auto Index = static_cast<TTextTypeV1>(5);
    constexpr auto Old = TTextTypeV1::LegacyHandWritten;
    constexpr auto New = TTextTypeV1::HandWritten;
    const struct {
        VObj::CEnumSet<TTextTypeV1> old;
        VObj::CEnumSet<TTextType> textTypes;
        VObj::COptional<THandwritingRecognizer> recognizer;
    } cases[] = {
        {{Index, Old}, {TTextType::Index, TTextType::HandWritten}, Legacy},
        {{Old, New}, {TTextType::HandWritten}, Auto},
        {{New}, {TTextType::HandWritten}, Modern},
        {{Index}, {TTextType::Index}, std::nullopt},
    };
    for (const auto& [old, textTypes, recognizer] : cases) {
        EXPECT_EQ(Convert(old).textTypes, textTypes);
        EXPECT_EQ(Convert(old).handwritingRecognizer, recognizer);
    }
}

}  // namespace
}  // namespace Kavari::OldVersions
