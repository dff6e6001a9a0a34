#include "Foundation/Tools/Base64Coder.h"
#include "support/Expect.h"

namespace VeskTools {
namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

VObj::CBytes ToBytes(std::string_view text) {
    return {text.begin(), text.end()};
}

TEST(Base64Coder, WritesAndReadsEveryEnd) {
    const CBase64Coder padded = CBase64Coder::Standard();
    const CBase64Coder open(alphabet);
    const struct {
        std::string_view bytes, text, openText;
    } cases[] = {
        {"", "", ""},
        {"f", "Zg==", "Zg"},
        {"fo", "Zm8=", "Zm8"},
        {"foo", "Zm9v", "Zm9v"},
        {"foob", "Zm9vYg==", "Zm9vYg"},
        {"\xFB\xFF\xFF", "+///", "-___"},
    };
    for (const auto& [bytes, text, openText] : cases) {
        VObj::CMemoryFile file(ToBytes(bytes));
        EXPECT_EQ(padded.Encode(file), text);
        EXPECT_EQ(open.Encode(ToBytes(bytes)), openText);
        EXPECT_EQ(padded.Decode(text), ToBytes(bytes));
        EXPECT_EQ(open.Decode(openText), ToBytes(bytes));
    }
}

TEST(Base64Coder, RefusesOtherTexts) {
    const CBase64Coder padded = CBase64Coder::Standard();
    VObj::CMemoryFile file;
    for (const std::string_view text : {"Zg", "Zm8", "Z===", "====", "Zg=g", "Zg==Zg==", "Zm9vZ-9v", "Zm9v\nZg="}) {
        EXPECT_FALSE(padded.Decode(text, file)) << text;
    }
    EXPECT_EQ(file.GetLength(), 0);
    EXPECT_EQ(CBase64Coder(alphabet).Decode("Zm9vZ"), std::nullopt);

    EXPECT_INTERNAL_ERROR(CBase64Coder(alphabet.substr(1)));
    EXPECT_INTERNAL_ERROR(CBase64Coder(VObj::CString(64, 'A')));
    EXPECT_INTERNAL_ERROR(CBase64Coder(alphabet, 'A'));
}

}  // namespace
}  // namespace VeskTools
