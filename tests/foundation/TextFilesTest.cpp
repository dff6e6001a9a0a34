/*
 * Checks how text files are decoded, written and copied, using files in memory. Reading lets a
 * mark at the start decide the encoding and falls back to the given code page; writing puts that
 * mark only into an empty file. Reading and copying both start at the beginning, wherever the file
 * stands.
 */
#include "Foundation/Core/TextFiles.h"
#include "support/Expect.h"

namespace Ravik {
namespace {

using namespace std::string_literals;

TEST(TextFiles, TellTheirEncodingByTheMark) {
    // A mark outweighs the code page. A zero character becomes a space and an odd byte at the end
    // of UTF-16 is dropped, as the "z" shows. Without a mark, code page 0 means UTF-8, and invalid
    // bytes give no text at all.
    struct {
        std::string bytes;
        uint32_t codePage;
        std::optional<VObj::CUnicodeString> text;
    } const cases[] = {
        {"\xFF\xFE\x61\0\x3A\x26\0\0z"s, 65001, u"a\u263A "},
        {"\xFE\xFF\0\x61\x26\x3A"s, 1200, u"a\u263A"},
        {"\xEF\xBB\xBF\xC3\xA4\0b"s, 1252, u"\u00E4 b"},
        {"\xC3\xA4"s, 0, u"\u00E4"},
        {"\xE4\x80"s, 1252, u"\u00E4\u20AC"},
        {"\x61\0"s, 1200, u"a"},
        {"\xE4 no UTF-8"s, 0, std::nullopt},
        {"", 0, u""},
    };
    for (const auto& expected : cases) {
        VObj::CMemoryFile file(VObj::CBytes(expected.bytes.begin(), expected.bytes.end()));
        file.Seek(1);
        EXPECT_EQ(ReadTextFile(file, expected.codePage), expected.text) << expected.bytes;
    }
}

TEST(TextFiles, AreMarkedOnlyAtTheirStart) {
    struct {
        uint32_t codePage;
        std::string bytes;
    } const cases[] = {
        {1200, "\xFF\xFE\xE4\0\xE4\0"s},
        {1201, "\xFE\xFF\0\xE4\0\xE4"s},
        {65001, "\xEF\xBB\xBF\xC3\xA4\xC3\xA4"},
        {1252, "\xE4\xE4"},
    };
    for (const auto& expected : cases) {
        VObj::CMemoryFile file;
        WriteTextFile(file, u"\u00E4", expected.codePage);
        // The second call appends to a file that already has content, so no further mark may
        // appear.
        WriteTextFile(file, u"\u00E4", expected.codePage);
        EXPECT_EQ(std::string(file.Bytes().begin(), file.Bytes().end()), expected.bytes);
    }
    VObj::CMemoryFile file;
    // The character does not exist in this code page. The error must come before anything is
    // written.
    EXPECT_INTERNAL_ERROR(WriteTextFile(file, u"\u263A", 1252));
    EXPECT_EQ(file.GetLength(), 0);
}

TEST(TextFiles, ACopyIsAsLongAsItsSource) {
    VObj::CMemoryFile source(VObj::CBytes(100'000, 1));
    // Longer than the source, so that the copy has to cut the destination down to 100,000 bytes.
    VObj::CMemoryFile destination(VObj::CBytes(200'000, 2));
    source.Seek(5);
    CopyFileContent(source, destination);
    EXPECT_EQ(destination.Bytes(), source.Bytes());
}

}  // namespace
}  // namespace Ravik
