#include "Foundation/Serialization/ArchiveTools.h"
#include "Foundation/Serialization/ArchivedFolder.h"
#include "Foundation/Serialization/MemoryArchiveReplacement.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/StoredNumber.h"

#include <unistd.h>

namespace Kavari {
namespace {

namespace FileSystem = VObj::FileSystem;
using namespace std::string_view_literals;
using Tests::CStoredNumber;
using Tests::ReadText;
using Tests::WriteText;
using VObj::CArchive;
using VObj::CBytes;
using VObj::CMemoryFile;
using VObj::CPtr;
using VObj::CString;
using VObj::CUnicodeString;
using VObj::IObject;

template <class Write>
CBytes Written(Write&& write) {
    CMemoryFile file;
    CArchive archive(file, CArchive::EDirection::Storing);
    write(archive);
    archive.Close();
    return file.Detach();
}

/// Reads bytes and expects the reader to stop right behind them.
template <class Read>
void ReadWhole(const CBytes& bytes, Read&& read) {
    CMemoryFile file(bytes, u"file");
    CArchive archive(file, CArchive::EDirection::Loading);
    read(archive);
    EXPECT_EQ(archive.Remaining(), 0);
}

TEST(ArchiveTools, FixedTextHasNoLength) {
    CString text = "KVHDR16 and more";
    const CBytes bytes = Written([&](CArchive& archive) { SerializeFixedNarrowString(archive, text, 7); });
    EXPECT_EQ(bytes, (CBytes{'K', 'V', 'H', 'D', 'R', '1', '6'}));
    ReadWhole(bytes, [&](CArchive& archive) { SerializeFixedNarrowString(archive, text, 7); });
    EXPECT_EQ(text, "KVHDR16");
}

TEST(ArchiveTools, VersionsRefuseWhatIsNewer) {
    const auto read = [](const CBytes& bytes) {
        ReadWhole(bytes, [](CArchive& archive) { SerializeVersions(archive, std::array{20, 54}); });
    };
    EXPECT_EQ(Written([](CArchive& archive) { SerializeVersions(archive, std::array{20, 54}); }), (CBytes{2, 20, 54}));
    read({2, 20, 54});
    read({1, 3});
    EXPECT_RAISES(read({3, 20, 54, 0}), VObj::ERR_BAD_ARCHIVE_VERSION);
    EXPECT_RAISES(read({2, 20, 55}), VObj::ERR_BAD_ARCHIVE_VERSION);
}

CBytes SkippableNumber(int32_t number) {
    return Written([&](CArchive& archive) {
        CPtr<IObject> object = VObj::Make<CStoredNumber>(number);
        SerializeSkippableObject(archive, object);
    });
}

TEST(ArchiveTools, NamedVersionsRefuseWhatIsNewer) {
    for (const auto serialize : {SerializeNamedVersions, SerializeNamedVersionsText}) {
        CNamedValue stored;
        CArchiveNode writer = CArchiveNode::Storing(stored);
        serialize(u"versions", std::array{3, 0, 12}, writer);
        const auto read = [&](std::span<const int32_t> currentVersions) {
            CArchiveNode reader = CArchiveNode::Loading(stored);
            serialize(u"versions", currentVersions, reader);
        };
        read(std::array{3, 1, 12, 5});
        EXPECT_RAISES(read(std::array{3, 0}), VObj::ERR_BAD_ARCHIVE_VERSION);
        EXPECT_RAISES(read(std::array{3, 0, 11}), VObj::ERR_BAD_ARCHIVE_VERSION);
        if (stored.items[0].kind == EValueKind::Text) {
            EXPECT_EQ(stored.items[0].text, u"3,0,12");
            stored.items[0].text = u"3,x";
            EXPECT_RAISES(read(std::array{3, 0, 12}), VObj::ERR_BAD_ARCHIVE_VERSION);
        }
        stored.items.clear();
        read({});
    }
}

TEST(ArchiveTools, SkippableObjectIsLoadedOrPassedOver) {
    const CBytes bytes = SkippableNumber(7);
    EXPECT_EQ(bytes, (CBytes{0, 11, 'T', 'e', 's', 't', '.', 'N', 'u', 'm', 'b', 'e', 'r', 4, 0, 0, 0, 7, 0, 0, 0}));

    CPtr<IObject> object;
    ReadWhole(bytes,
              [&](CArchive& archive) { SerializeSkippableObject(archive, object, std::array{u"Test.Number"sv}); });
    EXPECT_EQ(object, nullptr);
    ReadWhole(bytes, [&](CArchive& archive) { SerializeSkippableObject(archive, object); });
    EXPECT_EQ(VObj::As<CStoredNumber>(object)->number, 7);

    // The same object again, but not one of another class.
    const auto first = object;
    ReadWhole(SkippableNumber(8), [&](CArchive& archive) { SerializeSkippableObject(archive, object); });
    EXPECT_EQ(object, first);
    EXPECT_EQ(VObj::As<CStoredNumber>(first)->number, 8);
    object = VObj::Make<Tests::CUnstorable>();
    EXPECT_RAISES(ReadWhole(bytes, [&](CArchive& archive) { SerializeSkippableObject(archive, object); }),
                  VObj::ERR_BAD_ARCHIVE);

    CBytes tooLong = bytes;
    tooLong[13] = 5;
    tooLong.push_back(0);
    object = nullptr;
    EXPECT_RAISES(ReadWhole(tooLong, [&](CArchive& archive) { SerializeSkippableObject(archive, object); }),
                  VObj::ERR_BAD_ARCHIVE);
    EXPECT_EQ(object, nullptr);
}

TEST(ArchiveTools, SkippableArrayHoldsWhatWasNotSkipped) {
    CBytes bytes{2, 0, 0, 0};
    for (const int32_t number : {1, 2}) {
        const CBytes object = SkippableNumber(number);
        bytes.insert(bytes.end(), object.begin(), object.end());
    }
    ReadWhole(bytes, [](CArchive& archive) {
        const auto objects = LoadSkippableObjectArray<CStoredNumber>(archive);
        ASSERT_EQ(objects.size(), 2);
        EXPECT_EQ(objects[1]->number, 2);
    });
    ReadWhole(bytes, [](CArchive& archive) {
        EXPECT_TRUE(LoadSkippableObjectArray<CStoredNumber>(archive, std::array{u"Test.Number"sv}).empty());
    });
    Tests::ExpectSurvivesDamage(bytes, [](CArchive& archive) { LoadSkippableObjectArray<CStoredNumber>(archive); });
}

TEST(ArchiveTools, NestedBlockIsReadAsAWhole) {
    const auto write = [](int count) {
        return Written([&](CArchive& archive) {
            CMemoryArchiveReplacement block(archive);
            for (int i = 0; i < count; ++i) {
                block.Archive().Store(uint8_t{7});
            }
            block.Close();
        });
    };
    EXPECT_EQ(write(2), (CBytes{2, 0, 0, 0, 7, 7}));
    EXPECT_EQ(write(0), (CBytes{0, 0, 0, 0}));
    for (const int count : {0, 2}) {
        ReadWhole(write(count), [&](CArchive& archive) {
            CMemoryArchiveReplacement block(archive);
            EXPECT_EQ(block.Archive().Remaining(), count);
            EXPECT_THROW(block.Archive().Load<int32_t>(), VObj::CFileException);
        });
    }
    EXPECT_EQ(Written([](CArchive& archive) { CMemoryArchiveReplacement(archive).Archive().Store(true); }), CBytes());
}

class ArchivedFolder : public testing::Test {
protected:
    const Tests::CTestFolder root{FileSystem::GetVirtualRootDir()};
    const CUnicodeString source = root / u"source";
    const CUnicodeString target = root / u"target";

    ArchivedFolder() { FileSystem::MakeDir(source + u"/sub"); }

    CBytes Store(VObj::CUnicodeStringView mask) const {
        return Written([&](CArchive& archive) { SerializeFolder(source, archive, mask); });
    }
    void Load(const CBytes& bytes) const {
        ReadWhole(bytes, [&](CArchive& archive) { SerializeFolder(target, archive, u"*"); });
    }
};

TEST_F(ArchivedFolder, TravelsWithItsSubfolders) {
    EXPECT_EQ(Store(u"*"), (CBytes{0, 0}));
    const CString large((1 << 20) + 1, 'x');
    WriteText(source + u"/a.dic", "a");
    WriteText(source + u"/b.txt", "b");
    WriteText(source + u"/sub/\u0416.dic", large);
    EXPECT_EQ(Store(u"b*"), (CBytes{0, 1, 5, 'b', '.', 't', 'x', 't', 1, 0, 0, 0, 0, 0, 0, 0, 'b'}));

    FileSystem::MakeDir(target);
    WriteText(target + u"/a.dic", "longer");
    Load(Store(u"*.dic"));
    EXPECT_EQ(ReadText(target + u"/a.dic"), "a");
    EXPECT_EQ(ReadText(target + u"/sub/\u0416.dic"), large);
    EXPECT_FALSE(FileSystem::AccessFile(target + u"/b.txt"));
}

TEST_F(ArchivedFolder, StaysInItsFolder) {
    FileSystem::MakeDir(target);
    ASSERT_EQ(symlink("..", VObj::ToUtf8(target + u"/link").c_str()), 0);
    ASSERT_EQ(symlink("../new", VObj::ToUtf8(target + u"/dangling").c_str()), 0);
    for (const CString path : {"../new", "sub\\..\\..\\new", "/tmp/new", "link/new", "dangling", "", "sub//new", "."}) {
        SCOPED_TRACE(path);
        const CBytes bytes = Written([&](CArchive& archive) {
            archive.Store(uint8_t{0});
            archive.Store(uint8_t{2});
            for (const CString& name : {CString("fine"), path}) {
                archive.Store(name);
                archive.Store(int64_t{0});
            }
        });
        EXPECT_RAISES(Load(bytes), VObj::ERR_BAD_ARCHIVE);
    }
    EXPECT_EQ(FileSystem::List(target).size(), 2);
    EXPECT_FALSE(FileSystem::AccessFile(root / u"new"));
}

TEST_F(ArchivedFolder, SurvivesDamage) {
    WriteText(source + u"/a", "ab");
    WriteText(source + u"/sub/b", "c");
    Tests::ExpectSurvivesDamage(Store(u"*"), [&](CArchive& archive) {
        FileSystem::DelTree(target);
        SerializeFolder(target, archive, u"*");
    });
    EXPECT_EQ(FileSystem::List(root.Path()).size(), 2);
}

}  // namespace
}  // namespace Kavari
