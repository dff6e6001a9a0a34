/*
 * Holds the limits for empty page detection to their ranges in two ways: a setter refuses a value
 * outside them, while loading pulls a stored one back to the nearest bound.
 */
#include "Options/EmptyPageDetectionOptions.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {
namespace {

TEST(EmptyPageDetectionOptions, KeepToTheirRanges) {
    Tests::ResetDefaultDocumentOptions();
    const auto options = VObj::Make<CEmptyPageDetectionOptions>();
    options->SetMaxTextObjects(100);
    EXPECT_INTERNAL_ERROR(options->SetMaxTextObjects(101));
    EXPECT_INTERNAL_ERROR(options->SetMaxTextObjects(-1));
    options->SetBottomMargin(300);
    EXPECT_INTERNAL_ERROR(options->SetBottomMargin(301));

    // What is stored beyond them must not make the options refuse to be copied.
    VObj::CBytes stored = VObj::StoredBytes(*options);
    constexpr std::size_t maxTextObjectsAt = 1 + 6 + 2 * 4;
    // Confirms that the offset really points at the limit set above before that byte is changed.
    EXPECT_EQ(stored[maxTextObjectsAt], 100);
    stored[maxTextObjectsAt] = 101;
    // The top bit of the last byte makes the stored bottom margin negative, so it is loaded as 0,
    // just as 101 becomes 100.
    stored.back() = 0x80;
    const auto loaded = VObj::Make<CEmptyPageDetectionOptions>();
    VObj::LoadStoredBytes(*loaded, stored, u"stored");
    const auto copy = VObj::Make<CEmptyPageDetectionOptions>();
    copy->CopyFrom(*loaded);
    EXPECT_EQ(copy->GetMaxTextObjects(), 100);
    EXPECT_EQ(copy->GetBottomMargin(), 0);
}

}  // namespace
}  // namespace Kavari
