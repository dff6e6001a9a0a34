#include "Document/Image/PreviewCache.h"

#include "support/StoredNumber.h"

#include <gtest/gtest.h>

namespace {

using namespace Kavari;

TEST(PreviewCache, KeepsWhatWasUsedLast) {
    CPreviewCache cache(3);
    const auto put = [&](uint32_t page, int32_t width) { cache.Put({page}, {nullptr, nullptr, {width, 1}}); };
    /// Answers those that had one.
    const auto remove = [&](std::initializer_list<uint32_t> pages) {
        std::string found;
        for (const uint32_t page : pages) {
            found += cache.Remove({page}) ? std::to_string(page) : "";
        }
        return found;
    };
    for (const uint32_t page : {1, 2, 3}) {
        put(page, 10);
    }
    EXPECT_EQ(cache.Get({1})->size.width, 10);
    put(4, 10);  // instead of 2
    put(3, 20);
    EXPECT_EQ(cache.Get({3})->size.width, 20);
    EXPECT_FALSE(cache.Get({2}));
    put(5, 10);  // instead of 1
    EXPECT_EQ(remove({1, 2, 3, 4, 5}), "345");
    EXPECT_EQ(remove({1, 2, 3, 4, 5}), "");
}

}  // namespace
