#include "Document/Storage/BatchPageFileDataStorage.h"

#include "Document/Records/BatchPageAttributes.h"
#include "Document/Records/DocumentVersion.h"
#include "Document/Records/PageImage.h"
#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Document/Storage/FolderCopy.h"
#include "Foundation/Messages.h"
#include "Library/CreatablePropertySet.h"
#include "support/Bytes.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/LostPower.h"
#include "support/OtherProcess.h"
#include "support/PicturePages.h"
#include "support/Warnings.h"

#include <sys/stat.h>

#include <filesystem>

namespace {

using namespace Kavari;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Tests::WriteText;
using VObj::CUnicodeString;
using VObj::CUnicodeStringView;
using Type = TDocumentPageDataType;
namespace FileSystem = VObj::FileSystem;

VObj::CPtr<CBufferedObject> MakeItem(Type type, std::string_view text) {
    VObj::CMemoryFile file(VObj::CBytes(text.begin(), text.end()));
    auto item = VObj::Make<CBufferedObject>();
    item->AttachData(file, GetPageItem(type).className);
    return item;
}

class BatchPageDataStorage : public testing::Test {
protected:
    /// In memory, where nothing waits for a disk.
    const Tests::CTestFolder folder{FileSystem::GetVirtualRootDir()};

    VObj::CPtr<CBatchPagesJointDataStorage> MakeJoint(CUnicodeStringView name = u"data") const {
        return VObj::Make<CBatchPagesJointDataStorage>(folder / name, GetJointStorageDataTypes());
    }
    VObj::CPtr<CBatchPageFileDataStorage> MakeStorage(CUnicodeStringView name,
                                                      VObj::CPtr<CBatchPagesJointDataStorage> joint = {},
                                                      uint32_t id = 0) const {
        return VObj::Make<CBatchPageFileDataStorage>(folder / name, CPageId{id}, 0, std::move(joint));
    }
    static void Set(IBatchPageDataStorage& storage, Type type, std::string_view text) {
        storage.SetItemBuffered(type, *MakeItem(type, text));
    }
    /// "-" for a missing item.
    static std::string Get(IBatchPageDataStorage& storage, Type type) {
        const auto item = storage.GetItemBuffered(type);
        if (!item) {
            return "-";
        }
        EXPECT_EQ(item->GetClassName(), GetPageItem(type).className);
        return {item->GetData()->begin(), item->GetData()->end()};
    }
    /// An image as its component will leave it.
    void MakeImage(CUnicodeStringView page, std::string_view pixels) const {
        FileSystem::MakeDir(folder / CUnicodeString(page) + u"/Image/bands");
        WriteText(folder / CUnicodeString(page) + u"/Image/bands/0", pixels);
        WriteText(folder / CUnicodeString(page) + u"/imageConverter.dat", pixels);
    }
    std::string GetImage(CUnicodeStringView page) const {
        const CUnicodeString path = folder / CUnicodeString(page) + u"/Image/bands/0";
        return FileSystem::AccessFile(path) ? Tests::ReadText(path) : "-";
    }
    std::vector<std::string> List(CUnicodeStringView name) const {
        std::vector<std::string> names;
        if (FileSystem::AccessDir(folder / name)) {
            for (const auto& entry : FileSystem::List(folder / name)) {
                names.push_back(VObj::ToUtf8(entry.name));
            }
        }
        return names;
    }
};

TEST_F(BatchPageDataStorage, KeepsItemsWhereTheyBelong) {
    const auto storage = MakeStorage(u"0001", MakeJoint());
    storage->Remove(CPageDataTypes::All());
    for (const Type type : {Type::Layout, Type::ShellData}) {
        EXPECT_EQ(Get(*storage, type), "-");
        Set(*storage, type, "first and long");
        Set(*storage, type, "second");
        EXPECT_EQ(Get(*storage, type), "second");
    }
    CBatchPageAttributesBase attributes;
    attributes.label = u"label";
    EXPECT_THROW(storage->LoadRestoreAttributes(), VObj::CFileException);
    storage->SaveRestoreAttributes(attributes);
    EXPECT_EQ(storage->LoadRestoreAttributes(), attributes);
    EXPECT_THAT(List(u"0001"), ElementsAre("restore.dat", "shellData.dat"));
    EXPECT_THAT(List(u"data"), ElementsAre("layout.dat", "layout.hdr", "layout.hdr.changes"));

    EXPECT_INTERNAL_ERROR(Set(*storage, Type::Image, "pixels"));
    EXPECT_INTERNAL_ERROR(storage->SetItemBuffered(Type::Layout, *VObj::Make<CBufferedObject>()));
    EXPECT_INTERNAL_ERROR(MakeJoint()->Read(TStorageInternalDataType::ShellData, {}));

    storage->Remove({Type::Layout, Type::TextStorage});
    EXPECT_EQ(Get(*storage, Type::Layout), "-");
    EXPECT_EQ(Get(*storage, Type::ShellData), "second");
    storage->Remove(CPageDataTypes::All());
    EXPECT_FALSE(FileSystem::AccessDir(folder / u"0001"));
}

TEST_F(BatchPageDataStorage, MakesItemsLive) {
    const auto storage = MakeStorage(u"0001");
    const auto properties = VObj::Make<CCreatablePropertySet>();
    properties->SetProperty(u"name", VObj::Make<CCreatablePropertySet>());
    storage->SetItem(Type::ShellData, *properties);
    EXPECT_THAT(storage->GetItem<IPropertySet>(Type::ShellData)->GetPropertyNames(), ElementsAre(u"name"));
    EXPECT_RAISES(storage->GetItem<IPropertySet>(Type::LayoutProperties), VObj::ERR_BAD_ARCHIVE);
}

TEST_F(BatchPageDataStorage, TellsNewerPagesFromDamagedOnes) {
    const auto storage = MakeStorage(u"0001");
    Set(*storage, Type::Layout, "layout");
    WriteText(folder / u"0001/layout.dat", std::string(1, static_cast<char>(DocumentVersion + 1)));
    EXPECT_RAISES(storage->GetItemBuffered(Type::Layout), ERR_KV_PAGE_CREATED_BY_NEWER_PL_VERSION);
    EXPECT_RAISES(OpenExistingPageStorage(folder / u"0001", {}, {}), ERR_KV_PAGE_CREATED_BY_NEWER_PL_VERSION);
    WriteText(folder / u"0001/layout.dat", "");
    EXPECT_THROW(storage->GetItemBuffered(Type::Layout), VObj::CFileException);
}

TEST_F(BatchPageDataStorage, FullDiskLeavesOldItemsOrNew) {
    const auto joint = MakeJoint();
    for (const Type type : {Type::Layout, Type::ShellData}) {
        const auto storage = MakeStorage(u"0001", joint);
        const auto expect = [&](const std::string& before, const std::string& after, bool hasSucceeded) {
            const std::string found = Get(*storage, type);
            EXPECT_TRUE(found == after || (!hasSucceeded && found == before)) << found;
            EXPECT_EQ(found, Get(*MakeStorage(u"0001", MakeJoint()), type));
        };
        Tests::ForEveryFailure(
            [&] {
                joint->Close();
                FileSystem::DelTree(folder / u"0001");
                FileSystem::DelTree(folder / u"data");
            },
            [&] { Set(*storage, type, "first"); }, [&](bool hasSucceeded) { expect("-", "first", hasSucceeded); });
        Tests::ForEveryFailure([&] { Set(*storage, type, "old"); }, [&] { Set(*storage, type, "new"); },
                               [&](bool hasSucceeded) { expect("old", "new", hasSucceeded); });
        Tests::ForEveryFailure([&] { Set(*storage, type, "old"); },
                               [&] {
                                   const Tests::CWarnings warnings;
                                   storage->Remove({type});
                                   if (!warnings.texts.empty()) {
                                       throw std::runtime_error(warnings.texts.front());
                                   }
                               },
                               [&](bool hasSucceeded) { expect("old", "-", hasSucceeded); });
    }
}

/// What a full disk has left half replaced counts all the same, until something else comes.
TEST_F(BatchPageDataStorage, HalfReplacedItemsGiveWayToNewerOnesOnly) {
    const auto storage = MakeStorage(u"", MakeJoint());
    const auto replace = [&](Type other, std::string_view text) {
        storage->SetItemsBuffered({{Type::Layout, MakeItem(Type::Layout, text)}, {other, MakeItem(other, text)}});
    };
    for (const bool isSameKind : {false, true}) {
        Tests::ForEveryFailure([&] { replace(Type::TextStorage, "old"); }, [&] { replace(Type::TextStorage, "new"); },
                               [&](bool) {
                                   const std::string text = Get(*storage, Type::TextStorage);
                                   isSameKind ? Set(*storage, Type::TextStorage, "last")
                                              : replace(Type::TextVariantsStorage, "last");
                                   EXPECT_EQ(Get(*storage, Type::TextStorage), isSameKind ? "last" : text);
                               });
    }
}

TEST_F(BatchPageDataStorage, ALossOfPowerLeavesALayoutAndItsTexts) {
    int lasting = 0;
    const Tests::CLostPower power(folder, 1, 5, [&](const Tests::CTestFolder& left) {
        if (lasting > 0) {
            const Tests::CWarnings ignored;
            const auto joint = VObj::Make<CBatchPagesJointDataStorage>(left / u"data", GetJointStorageDataTypes());
            const auto storage = VObj::Make<CBatchPageFileDataStorage>(left.Path(), CPageId(), 0, joint);
            const std::string layout = Get(*storage, Type::Layout);
            EXPECT_GE(layout, std::to_string(lasting));
            EXPECT_EQ(Get(*storage, Type::TextStorage).substr(0, 1), layout);
        }
    });
    const auto joint = MakeJoint();
    const auto storage = MakeStorage(u"", joint);
    for (int number = 1; number < 10; ++number) {
        const std::string text = std::to_string(number);
        storage->SetItemsBuffered({{Type::Layout, MakeItem(Type::Layout, text)},
                                   {Type::TextStorage, MakeItem(Type::TextStorage, text + " as read")}});
        if (number % 2 == 0) {
            Set(*storage, Type::TextStorage, text + " corrected");
        }
        if (number % 3 == 1) {
            joint->Close();
            lasting = number;
        }
    }
}

TEST_F(BatchPageDataStorage, DamagedContainersTakeNewItems) {
    for (const CUnicodeString damaged : {u"layout", u"textStorage"}) {
        const auto joint = MakeJoint(damaged);
        const auto storage = MakeStorage(u"", joint);
        Set(*storage, Type::Layout, "old");
        Set(*storage, Type::TextStorage, "old");
        joint->Close();
        WriteText(folder / damaged + u"/" + damaged + u".hdr", "damaged");
        const Tests::CWarnings ignored;
        storage->SetItemsBuffered({{Type::Layout, MakeItem(Type::Layout, "new")}, {Type::TextStorage, nullptr}});
        EXPECT_EQ(Get(*storage, Type::Layout), "new");
        EXPECT_EQ(Get(*storage, Type::TextStorage), "-");
    }
}

TEST_F(BatchPageDataStorage, ANewContainerHasNothingOfADeletedOne) {
    constexpr auto kind = TStorageInternalDataType::Layout;
    const CUnicodeString log = folder / u"data/layout.hdr.changes";
    MakeJoint()->Write(kind, {0}, *MakeItem(Type::Layout, "old"));
    {
        const auto joint = MakeJoint(u"other");
        joint->Write(kind, {0}, *MakeItem(Type::Layout, "old"));
        FileSystem::Copy(folder / u"other/layout.hdr.changes", log);  // as a killed process leaves it
    }
    FileSystem::Remove(folder / u"data/layout.hdr");
    FileSystem::Remove(folder / u"data/layout.dat");
    const auto joint = MakeJoint();
    joint->Write(kind, {1}, *MakeItem(Type::Layout, "new"));
    EXPECT_THAT(joint->FindPages(kind), ElementsAre(CPageId{1}));
}

TEST_F(BatchPageDataStorage, CopiesAndMoves) {
    const CPageDataTypes types{Type::Layout, Type::TextStorage, Type::Restore, Type::Image, Type::ShellData};
    CBatchPageAttributesBase attributes;
    attributes.label = u"label";
    for (const bool isSourceJoint : {false, true}) {
        for (const bool isTargetJoint : {false, true}) {
            for (const bool mayMove : {false, true}) {
                SCOPED_TRACE(testing::Message() << isSourceJoint << isTargetJoint << mayMove);
                const auto source = MakeStorage(u"0001", isSourceJoint ? MakeJoint() : nullptr);
                const auto target = MakeStorage(u"0002", isTargetJoint ? MakeJoint(u"data2") : nullptr, 1);
                Set(*source, Type::Layout, "layout");
                Set(*source, Type::ShellData, "shell");
                source->SaveRestoreAttributes(attributes);
                MakeImage(u"0001", "pixels");
                Set(*target, Type::TextStorage, "old text");
                MakeImage(u"0002", "old pixels");

                const CPageDataTypes moved = target->CopyFrom(*source, types, mayMove);
                CPageDataTypes expected;
                if (mayMove) {
                    expected = {Type::Restore, Type::Image, Type::ShellData};
                    expected.Set(Type::Layout, !isSourceJoint && !isTargetJoint);
                }
                EXPECT_EQ(moved, expected);
                EXPECT_EQ(Get(*target, Type::Layout), "layout");
                EXPECT_EQ(Get(*target, Type::TextStorage), "-");
                EXPECT_EQ(Get(*target, Type::ShellData), "shell");
                EXPECT_EQ(target->LoadRestoreAttributes(), attributes);
                EXPECT_EQ(GetImage(u"0002"), "pixels");
                EXPECT_EQ(GetImage(u"0001"), mayMove ? "-" : "pixels");
                EXPECT_EQ(Get(*source, Type::Layout), moved.Has(Type::Layout) ? "-" : "layout");

                EXPECT_EQ(target->CopyFrom(*MakeStorage(u"0002"), types, true), CPageDataTypes());
                source->Remove(types - moved);
                EXPECT_THAT(List(u"0001"), IsEmpty());
                target->Remove(types);
                EXPECT_THAT(List(u"0002"), IsEmpty());
            }
        }
    }
}

TEST_F(BatchPageDataStorage, FailedCopyLeavesTheSourceWhole) {
    const CPageDataTypes types{Type::Layout, Type::Image, Type::ShellData};
    const auto source = MakeStorage(u"0001");
    const auto target = MakeStorage(u"0002");
    Tests::ForEveryFailure(
        [&] {
            Set(*source, Type::Layout, "layout");
            Set(*source, Type::ShellData, "shell");
            MakeImage(u"0001", "pixels");
            Set(*target, Type::Layout, "old");
        },
        [&] { target->CopyFrom(*source, types, false); },
        [&](bool hasSucceeded) {
            EXPECT_EQ(Get(*source, Type::Layout) + Get(*source, Type::ShellData) + GetImage(u"0001"),
                      "layoutshellpixels");
            const std::string layout = Get(*target, Type::Layout);
            EXPECT_TRUE(layout == "layout" || (!hasSucceeded && layout == "old")) << layout;
            const std::string image = GetImage(u"0002");
            EXPECT_TRUE(image == "pixels" || (!hasSucceeded && image == "-")) << image;
            target->Remove(types);
            EXPECT_THAT(List(u"0002"), IsEmpty());
        });

    // A failed step takes the moves before it back.
    FileSystem::MakeDir(folder / u"0002/shellData.dat");
    EXPECT_THROW(target->CopyFrom(*source, types, true), VObj::CFileException);
    EXPECT_EQ(Get(*source, Type::Layout) + Get(*source, Type::ShellData) + GetImage(u"0001"), "layoutshellpixels");
    EXPECT_THAT(List(u"0002"), ElementsAre("shellData.dat"));
}

TEST_F(BatchPageDataStorage, FindsWhatIsUsable) {
    const auto joint = MakeJoint();
    const auto find = [&] { return OpenExistingPageStorage(folder / u"0008", CPageId{7}, joint).types; };
    EXPECT_FALSE(OpenExistingPageStorage(folder / u"0008", CPageId{7}, joint).storage);
    FileSystem::MakeDir(folder / u"0008/Image");
    EXPECT_TRUE(find().IsEmpty());
    const auto storage = MakeStorage(u"0008", joint, 7);
    storage->SaveRestoreAttributes({});
    EXPECT_EQ(find(), CPageDataTypes{Type::Restore});

    storage->SetItem(Type::AuxData, *VObj::Make<CBatchPageStorageAuxData>());
    Set(*storage, Type::ShellData, "damaged");
    storage->SetItem(Type::LayoutProperties, *VObj::Make<CCreatablePropertySet>());
    storage->SetItemBuffered(Type::ShellData, *MakeItem(Type::ShellData, "\xFF"));
    const Tests::CWarnings warnings;
    EXPECT_EQ(find(), (CPageDataTypes{Type::Restore, Type::AuxData, Type::LayoutProperties}));
    EXPECT_THAT(warnings.texts, SizeIs(1));
    EXPECT_TRUE(FileSystem::AccessFile(folder / u"0008/shellData.dat"));
}

TEST_F(BatchPageDataStorage, LeavesFoldersOfUsersAlone) {
    FileSystem::MakeDir(folder / u"2019/Image");
    WriteText(folder / u"2019/Image/holiday.jpg", "");
    WriteText(folder / u"2019/notes.txt", "");
    MakeStorage(u"2019")->Remove(CPageDataTypes::All());
    EXPECT_TRUE(FileSystem::AccessFile(folder / u"2019/Image/holiday.jpg"));
}

TEST_F(BatchPageDataStorage, LetsInWhomTheDocumentLetsIn) {
    using std::filesystem::perms;
    std::filesystem::permissions(VObj::ToUtf8(folder.Path()), static_cast<perms>(0770));
    const mode_t mask = umask(0077);
    const auto storage = MakeStorage(u"0001", MakeJoint());
    Set(*storage, Type::Layout, "layout");
    Set(*storage, Type::ShellData, "shell");
    MakeStorage(u"0002")->CopyFrom(*storage, {Type::ShellData}, false);
    const auto picture = Tests::MakePicture();
    MakeStorage(u"0003")->SaveImage({picture->GetImageDocument(), picture->GetBaseConverter(), {}});
    umask(mask);
    int entries = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(VObj::ToUtf8(folder.Path()))) {
        ++entries;
        EXPECT_EQ(entry.status().permissions(), static_cast<perms>(entry.is_directory() ? 0770 : 0660)) << entry;
    }
    EXPECT_EQ(entries, 12);
}

TEST_F(BatchPageDataStorage, SharesTheItemsOfAllPages) {
    constexpr uint32_t pages = 50;
    const auto joint = MakeJoint();
    joint->Write(TStorageInternalDataType::Layout, CPageId{pages}, *MakeItem(Type::Layout, "first"));
    const auto write = [&](uint32_t first) {
        const auto own = MakeJoint();
        for (uint32_t page = first; page < pages; page += 2) {
            own->Write(TStorageInternalDataType::Layout, CPageId{page}, *MakeItem(Type::Layout, std::to_string(page)));
        }
        return true;
    };
    Tests::COtherProcess other([&] { return write(0); });
    write(1);
    EXPECT_TRUE(other.Wait());
    for (uint32_t page = 0; page < pages; ++page) {
        EXPECT_EQ(Get(*MakeStorage(u"", joint, page), Type::Layout), std::to_string(page));
    }

    joint->Close();
    CopyFolder(folder / u"data", folder / u"copy");
    EXPECT_THAT(List(u"copy"), ElementsAre("layout.dat", "layout.hdr"));
    FileSystem::DelTree(folder / u"data");
    EXPECT_EQ(Get(*MakeStorage(u"", joint, 1), Type::Layout), "-");
    EXPECT_EQ(Get(*MakeStorage(u"", MakeJoint(u"copy"), 1), Type::Layout), "1");
}

TEST(PageFolderName, StandsForThePage) {
    for (const auto& [id, name] : {std::pair<uint32_t, CUnicodeStringView>{0, u"0001"},
                                   {9, u"0010"},
                                   {9999, u"10000"},
                                   {4294967294, u"4294967295"}}) {
        EXPECT_EQ(GetPageFolderName(CPageId{id}), name);
        EXPECT_EQ(FindPageOfFolder(name), CPageId{id});
    }
    for (const CUnicodeStringView name : {u"", u"1", u"0000", u"00001", u"0001 ", u"-001", u"data", u"99999999999"}) {
        EXPECT_FALSE(FindPageOfFolder(name)) << VObj::ToUtf8(name);
    }
}

}  // namespace
