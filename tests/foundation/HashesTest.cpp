#include "Foundation/Tools/HashStream.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"

#include <VObj/Archive/StoredObjects.h>

namespace VeskTools {
namespace {

VObj::CString Hex(std::span<const uint8_t> hash) {
    VObj::CString text;
    for (const uint8_t byte : hash) {
        text += "0123456789abcdef"[byte >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

TEST(Hashes, AgreeWithOthersAtEveryBlockBorder) {
    // Computed by Python's hashlib and zlib over the bytes 0, 7, 14, ...
    const struct {
        std::size_t count;
        const char* md5;
        const char* crc;
    } cases[] = {
        {0, "d41d8cd98f00b204e9800998ecf8427e", "00000000"},   {55, "8d24280288a696559fd8d5aa1b6d8c6e", "d551cbc6"},
        {56, "ef2c72b7254c92459e498eddd4ace573", "3a6f6a75"},  {64, "a2fcb39a253b9b785b1f97518fa37683", "d324a7d4"},
        {119, "1640deea49ebb258ec6ede18d4b2d2d7", "638e720e"}, {200, "d96c89b9da43f6903ceaa14a7166a22e", "b2dc5f40"},
    };
    VObj::CBytes bytes;
    for (int i = 0; i < 200; ++i) {
        bytes.push_back(static_cast<uint8_t>(i * 7));
    }
    for (const auto& [count, md5, crc] : cases) {
        for (const std::size_t step : {std::size_t{1}, std::size_t{13}, std::size_t{200}}) {
            CMD5Context md5Context;
            CCRC32Context crcContext;
            for (std::size_t i = 0; i < count; i += step) {
                md5Context.Update(&bytes[i], std::min(step, count - i));
                crcContext.Update(&bytes[i], std::min(step, count - i));
            }
            EXPECT_EQ(Hex(md5Context.GetHash()), md5) << count << " by " << step;
            EXPECT_EQ(Hex(md5Context.GetHash()), md5) << "asked again";
            EXPECT_EQ(Hex(crcContext.GetHash()), crc) << count << " by " << step;
            EXPECT_INTERNAL_ERROR(md5Context.Update("", 0));
        }
    }
}

TEST(Hashes, OfAnObjectIsThatOfItsStoredBytes) {
    Tests::CStoredNumber number(42);
    CMD5Context expected;
    const VObj::CBytes stored = VObj::StoredBytes(number);
    VObj::CBytes large(10000, 'x');
    expected.Update(stored.data(), stored.size());
    expected.Update(large.data(), large.size());

    CHashStream<CMD5Context> stream;
    number.Serialize(stream.Archive());
    stream.Archive().Write(large.data(), large.size());
    EXPECT_EQ(stream.GetHash(), expected.GetHash());
    EXPECT_INTERNAL_ERROR(stream.Archive().Seek(0); number.Serialize(stream.Archive()); stream.GetHash());
}

}  // namespace
}  // namespace VeskTools
