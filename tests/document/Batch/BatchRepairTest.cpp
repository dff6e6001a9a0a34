/// What a document makes of damaged files, and of what killed processes have left.

#include "Document/Pages/PageLocks.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "Document/Storage/FolderCopy.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/KilledProcess.h"
#include "support/PageItems.h"
#include "support/PicturePages.h"
#include "support/StoredNumber.h"

#include <Kavari/IDocumentMetadata.h>
#include <Kavari/PropertySet.h>

#include <filesystem>

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::CTestFolder;
using Tests::OpenDocument;
namespace FileSystem = VObj::FileSystem;

class BatchRepair : public testing::Test {
protected:
    const CTestFolder folder{FileSystem::GetVirtualRootDir()};  // there is much to open
    const VObj::CUnicodeString path = folder / u"document";

    /// A page that has its id for data.
    static void AddFullPage(CBatch& document) {
        const auto page = AddPage(document);
        CBatchPagesLock lock(*page);
        Tests::SetPageContent(*page, std::to_string(page->GetId().value));
        lock.Release();
    }
    /// Adds a page that has nothing but its source. Answers that.
    static VObj::CUnicodeString AddScan(CBatch& document, const VObj::CUnicodeString& scan) {
        CBatchLock lock(document);
        CPageCreateData data;
        data.sourceImage.id = document.ChangeSourceImages().AddFileCopy(scan, {}, false, ESourceFile::Copy);
        data.sourceImage.pageIndex = 0;
        lock.Unlock();
        lock.Lock(document);
        document.Pages().CreatePage({}, data);
        lock.Unlock();
        return document.GetSourceImages().GetFilePath(data.sourceImage.id);
    }
    void Make(int pageCount) const {
        const auto document = Tests::CreateDocument(path);
        for (int i = 0; i < pageCount; ++i) {
            AddFullPage(*document);
        }
        document->Close();
    }
    /// What the pages have for data, which must be their own.
    static std::string PagesOf(CBatch& document) {
        std::string ids;
        for (const auto& page : document.Pages().GetPages()) {
            const std::string content = Tests::GetPageContent(*page);
            EXPECT_THAT(content, testing::AnyOf(std::to_string(page->GetId().value), "none"));
            ids += content + " ";
        }
        return ids;
    }
    /// The list gets damaged behind a page that a killed process has added.
    static void LosePage(const VObj::CUnicodeString& document) {
        Tests::COtherProcess([&] {
            const auto killed = OpenDocument(document);
            AddFullPage(*killed);
            return kill(getpid(), SIGKILL) == 0;
        }).Wait();
        DamageLog(document);
    }
    static void DamageLog(const VObj::CUnicodeString& document, double place = 0.5) {
        std::string log = Tests::ReadText(document + u"/header.bin.changes");
        log[static_cast<std::size_t>(place * static_cast<double>(log.size()))] ^= 1;
        Tests::WriteText(document + u"/header.bin.changes", log);
    }
    static std::string StoredPages(const VObj::CUnicodeString& document) {
        const auto opened = OpenDocument(document);
        std::string pages = PagesOf(*opened);
        opened->Close();
        return pages;
    }
};

TEST_F(BatchRepair, NoChangedByteOfTheLogCostsAPage) {
    Tests::COtherProcess([this] {
        const auto killed = Tests::CreateDocument(path);
        for (int i = 0; i < 6; ++i) {
            AddFullPage(*killed);
        }
        Tests::SetLabel(killed->Pages().GetPages().front(), u"last");
        return kill(getpid(), SIGKILL) == 0;
    }).Wait();
    const std::string log = Tests::ReadText(path + u"/header.bin.changes");
    for (std::size_t i = 0; i < log.size() && !HasFailure(); i += log.size() / 150) {
        SCOPED_TRACE("byte " + std::to_string(i));
        const VObj::CUnicodeString copy = folder / u"copy";
        FileSystem::DelTree(copy);
        CopyFolder(path, copy);
        std::string damaged = log;
        damaged[i] = static_cast<char>(damaged[i] ^ 0x10);
        Tests::WriteText(copy + u"/header.bin.changes", damaged);
        Tests::CWarnings warnings;
        EXPECT_EQ(StoredPages(copy), "0 1 2 3 4 5 ");  // with data that the rest of the log may not name
        EXPECT_FALSE(warnings.texts.empty());
        EXPECT_EQ(Tests::ReadText(copy + u"/restore/header.bin.changes.damaged"), damaged);
        warnings.texts.clear();
        EXPECT_EQ(StoredPages(copy), "0 1 2 3 4 5 ");
        EXPECT_TRUE(warnings.texts.empty());
    }
}

TEST_F(BatchRepair, ALostPageComesBackThoughOthersHaveTheDocumentOpen) {
    const CTestFolder shared(FileSystem::GetDrivePath(FileSystem::GetVirtualRootDir()));  // so sessions have lock files
    Make(2);
    for (const bool isFoundByOpening : {true, false}) {
        const VObj::CUnicodeString document = shared / (isFoundByOpening ? u"opened" : u"open");
        CopyFolder(path, document);
        const auto other = OpenDocument(document);
        LosePage(document);
        const Tests::CWarnings expected;
        const auto finder = isFoundByOpening ? OpenDocument(document) : other;
        AddFullPage(*finder);
        const std::string pages = PagesOf(*finder);
        EXPECT_THAT(pages, testing::MatchesRegex("0 1 2 [0-9]+ "));
        finder->Close();
        if (isFoundByOpening) {
            other->Close();
        }
        EXPECT_EQ(StoredPages(document), pages);
    }
}

TEST_F(BatchRepair, ALostPageComesBackThoughItsFinderIsKilled) {
    const CTestFolder shared(FileSystem::GetDrivePath(FileSystem::GetVirtualRootDir()));  // so sessions have lock files
    const VObj::CUnicodeString document = shared / u"copy";
    VObj::CPtr<CBatch> other;
    const auto prepare = [&] {
        FileSystem::DelTree(document);
        CopyFolder(path, document);
        other = OpenDocument(document);
        LosePage(document);
    };
    const auto find = [&] {
        const auto finder = OpenDocument(document);
        AddFullPage(*finder);
    };
    Make(2);
    Tests::ForEveryKill(prepare, find, [&](bool) {
        const Tests::CWarnings expected;
        AddFullPage(*other);
        EXPECT_THAT(PagesOf(*other), testing::StartsWith("0 1 2 "));
        other->Close();
    });
}

/// Nobody else gets its id, though nothing but the list told of it.
TEST_F(BatchRepair, ALostPageStaysWithWhoeverHoldsIt) {
    const CTestFolder shared(FileSystem::GetDrivePath(FileSystem::GetVirtualRootDir()));  // so sessions have lock files
    const VObj::CUnicodeString document = shared / u"copy";
    Make(1);
    CopyFolder(path, document);
    const auto holder = OpenDocument(document);
    const auto finder = OpenDocument(document);
    const auto page = AddPage(*holder);
    CBatchPagesLock lock(*page);
    DamageLog(document);
    const Tests::CWarnings expected;
    AddFullPage(*finder);
    Tests::SetPageContent(*page, std::to_string(page->GetId().value));
    lock.Release();
    holder->Close();
    finder->Close();
    EXPECT_THAT(StoredPages(document), testing::MatchesRegex("0 1 [0-9]+ "));
}

/// After the damage nothing tells who holds which page: each session has to look first.
TEST_F(BatchRepair, NobodyTakesAPageFromItsHolder) {
    const CTestFolder shared(FileSystem::GetDrivePath(FileSystem::GetVirtualRootDir()));  // so sessions have lock files
    const VObj::CUnicodeString document = shared / u"copy";
    Make(2);
    CopyFolder(path, document);
    const auto holder = OpenDocument(document);
    const std::vector others{OpenDocument(document), OpenDocument(document)};
    const auto page = holder->Pages().GetPages().front();
    CBatchPagesLock lock(*page);
    DamageLog(document);
    const Tests::CWarnings expected;
    for (const auto& other : others) {
        EXPECT_TRUE(other->Synchronize());
        EXPECT_RAISES(Tests::LockPages({other->Pages().GetPages().front()}), ERR_KV_SOME_PAGES_ARE_LOCKED);
    }
    page->SetLabel(u"mine");
    lock.Release();
    for (int i = 0; i < 4; ++i) {
        EXPECT_TRUE(holder->Synchronize() && others[0]->Synchronize() && others[1]->Synchronize());
    }
    Tests::SetLabel(others[0]->Pages().GetPages().back(), u"theirs");
    EXPECT_TRUE(holder->Synchronize());
    EXPECT_EQ(Tests::LabelsOf(*holder), "1:mine 2:theirs");
}

/// Only the list told of the page, and its scan is registered already.
TEST_F(BatchRepair, ALostPagesScanIsKeptThoughOthersHaveTheDocumentOpen) {
    const CTestFolder shared(FileSystem::GetDrivePath(FileSystem::GetVirtualRootDir()));  // so sessions have lock files
    const VObj::CUnicodeString document = shared / u"copy";
    Tests::WriteText(folder / u"scan.tif", "pixels");
    Make(1);
    CopyFolder(path, document);
    const auto other = OpenDocument(document);
    Tests::COtherProcess([&] {
        const auto killed = OpenDocument(document);
        AddScan(*killed, folder / u"scan.tif");
        return kill(getpid(), SIGKILL) == 0;
    }).Wait();
    DamageLog(document, 0.9);
    const Tests::CWarnings expected;
    OpenDocument(document)->Close();
    other->Close();
    EXPECT_EQ(StoredPages(document), "0 ");
    const auto kept = FileSystem::List(document + u"/restore", u"*.source");
    ASSERT_EQ(kept.size(), 1u);
    EXPECT_EQ(Tests::ReadText(document + u"/restore/" + kept.front().name), "pixels");
}

TEST_F(BatchRepair, NothingStaysOfWhatAKilledSessionReplaced) {
    const auto store = [this](std::string_view content) {
        const auto document = OpenDocument(path);
        const auto page = document->Pages().GetPages().front();
        CBatchPagesLock lock(*page);
        Tests::SetPageContent(*page, content);
        lock.Release();
        return document;
    };
    const auto hasSecret = [this] {
        return std::ranges::any_of(FileSystem::List(path + u"/data"), [this](const auto& entry) {
            return Tests::ReadText(path + u"/data/" + entry.name).find("secret") != std::string::npos;
        });
    };
    Make(1);
    store("a secret")->Close();
    Tests::COtherProcess([&] {
        const auto killed = store("nothing");
        return kill(getpid(), SIGKILL) == 0;
    }).Wait();
    EXPECT_TRUE(hasSecret());
    const Tests::CWarnings warnings;
    OpenDocument(path)->Close();
    EXPECT_FALSE(hasSecret());
    EXPECT_TRUE(warnings.texts.empty());
}

/// The ids of all pages of which there are data.
std::string DataIn(const VObj::CUnicodeString& document) {
    std::set<uint32_t> ids;
    CBatchPagesJointDataStorage joint(document + u"/data", GetJointStorageDataTypes());
    for (const CPageId id : joint.FindPages(TStorageInternalDataType::AuxData)) {
        ids.insert(id.value);
    }
    for (const auto& [name, isFolder] : FileSystem::List(document)) {
        if (const auto id = FindPageOfFolder(name)) {
            ids.insert(id->value);
        }
    }
    std::string text;
    for (const uint32_t id : ids) {
        text += std::to_string(id) + " ";
    }
    return text;
}

TEST_F(BatchRepair, NothingStaysOfKilledChanges) {
    const VObj::CUnicodeString document = folder / u"copy";
    const auto prepare = [&] {
        FileSystem::DelTree(document);
        CopyFolder(path, document);
    };
    const auto change = [&] {
        const auto opened = OpenDocument(document);
        opened->GetPages().DeletePages({opened->GetPages().FindPage(1), opened->GetPages().FindPage(2)});
        AddFullPage(*opened);
        CBatchLock lock(*opened);
        opened->ChangeSourceImages().AddFileCopy(path + u"/header.bin", {}, false, ESourceFile::Copy);
        lock.Unlock();
        opened->Close();
    };
    Make(3);
    Tests::ForEveryKill(prepare, change, [&](bool) {
        const std::string pages = StoredPages(document);
        EXPECT_THAT(pages, testing::AnyOf("0 1 2 ", "2 ", "2 none ", "2 3 "));
        const bool isStoring = pages == "2 none ";  // the header learns of a page's data when they are there
        EXPECT_THAT(DataIn(document), testing::AnyOf(isStoring ? "2 " : pages, isStoring ? "2 3 " : pages));
        for (const auto& [name, isFolder] : FileSystem::List(document)) {
            EXPECT_FALSE(name.ends_with(u".source") || name.ends_with(u".new")) << VObj::ToUtf8(name);
        }
        const auto opened = OpenDocument(document);
        EXPECT_EQ(Tests::GetPageContent(*AddPage(*opened)), "none");
    });
}

TEST_F(BatchRepair, NothingStaysOfAnUnfinishedPicture) {
    const CTestFolder shared(FileSystem::GetDrivePath(FileSystem::GetVirtualRootDir()));  // so sessions have lock files
    const VObj::CUnicodeString document = shared / u"copy";
    const auto prepare = [&] {
        FileSystem::DelTree(document);
        CopyFolder(path, document);
    };
    const auto change = [&] {
        const auto opened = OpenDocument(document);
        const auto page = opened->Pages().GetPages().front();
        CBatchPagesLock lock(*page);
        page->GetShellData()->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(1));
        lock.Release();
        Tests::AddPicturePage(*opened, nullptr, Tests::MakePicture());
        opened->Close();
    };
    Make(1);
    Tests::ForEveryKill(prepare, change, [&](bool) {
        const Tests::CWarnings expected;  // a page that was not in the list yet may come back
        const bool hasPage = StoredPages(document) != "0 ";
        const std::filesystem::path place = VObj::ToUtf8(document);
        EXPECT_FALSE(std::filesystem::exists(place / "restore"));
        const std::filesystem::path next = place / "0002";  // an empty one is there for the next page
        EXPECT_TRUE(hasPage || !std::filesystem::exists(next) || std::filesystem::is_empty(next));
        for (const auto& entry : std::filesystem::recursive_directory_iterator(place)) {
            EXPECT_TRUE(entry.is_directory() || entry.path().string().find(".new") == std::string::npos) << entry;
        }
    });
}

/// The scan is all that is left of a page that only the header knew.
TEST_F(BatchRepair, NeverCostsAScan) {
    Tests::WriteText(folder / u"scan.tif", "pixels");
    const auto document = Tests::CreateDocument(path);
    const VObj::CUnicodeString scan = AddScan(*document, folder / u"scan.tif");
    document->Close();
    const std::string header = Tests::ReadText(path + u"/header.bin");
    Tests::WriteText(path + u"/header.bin", header.substr(0, header.size() - 1));
    FileSystem::Remove(path + u"/header.copy");
    const Tests::CWarnings expected;
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(StoredPages(path), "");
        EXPECT_EQ(Tests::ReadText(path + u"/restore/" + FileSystem::GetNameExt(scan)), "pixels") << i;
    }
    EXPECT_FALSE(expected.texts.empty());
}

/// The picture has in it what that file says.
TEST_F(BatchRepair, ADamagedFileBesideAPictureCostsNothing) {
    const auto document = Tests::CreateDocument(path);
    Tests::AddPicturePage(*document, nullptr, Tests::MakePicture());
    document->Close();
    FileSystem::Remove(path + u"/header.bin");
    FileSystem::Remove(path + u"/header.copy");
    Tests::WriteText(path + u"/0001/imageConverter.dat", "damaged");
    const Tests::CWarnings expected;
    const auto repaired = OpenDocument(path);
    const auto page = repaired->Pages().GetPages().at(0);
    CBatchPagesLock lock(*page);
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{70, 40}));
    lock.Release();
    repaired->Close();
}

TEST_F(BatchRepair, ADamagedContainerMakesNoPages) {
    Make(1);
    const auto document = OpenDocument(path);
    const auto layout = VObj::DoCreateObject(u"Kavari.Layout");
    document->Pages().GetJointStorage()->Write(TStorageInternalDataType::Layout, CPageId{9},
                                               *VObj::Make<CBufferedObject>(layout.Get()));
    document->Close();
    const Tests::CWarnings expected;
    EXPECT_EQ(StoredPages(path), "0 ");
}

/// Whoever puts an old header in the place of the document's gets back the pages that it doesn't know.
TEST_F(BatchRepair, ARestoredHeaderCostsNoPage) {
    Make(2);
    const std::string backup = Tests::ReadText(path + u"/header.bin");
    const auto document = OpenDocument(path);
    AddFullPage(*document);
    document->Close();
    Tests::WriteText(path + u"/header.bin", backup);
    const Tests::CWarnings warnings;
    EXPECT_EQ(StoredPages(path), "0 1 2 ");
    EXPECT_EQ(warnings.texts.size(), 1u);
}

TEST_F(BatchRepair, ALongHeaderIsCutToWhatItHolds) {
    Make(1);
    std::filesystem::resize_file(VObj::ToUtf8(path + u"/header.bin"), 100 << 20);
    EXPECT_EQ(StoredPages(path), "0 ");
    EXPECT_LT(FileSystem::GetStatus(path + u"/header.copy").length, 1 << 20);
    EXPECT_LT(FileSystem::GetStatus(path + u"/header.bin").length, 1 << 20);
}

/// Export.PdfPicturesParams, which has no stored form.
TEST_F(BatchRepair, OptionsMayNameAnyClass) {
    Make(1);
    const auto document = OpenDocument(path);
    document->SaveOptions();
    document->Close();
    std::string options = Tests::ReadText(path + u"/options.json");
    const std::string none = "\"property\": \"AA==\"";
    options.replace(options.find(none), none.size(), "\"property\": \"GEV4cG9ydC5QZGZQaWN0dXJlc1BhcmFtcw==\"");
    Tests::WriteText(path + u"/options.json", options);
    const Tests::CWarnings warnings;
    EXPECT_EQ(StoredPages(path), "0 ");
    EXPECT_EQ(warnings.texts.size(), 1u);
}

TEST_F(BatchRepair, OptionsWithATypingErrorAreKeptWhenOthersTakeTheirPlace) {
    Make(1);
    for (const char* const name : {"options.json.damaged", "options.json.damaged2"}) {
        const std::string typed = std::string("{\"title\": ") + name;
        Tests::WriteText(path + u"/options.json", typed);
        const Tests::CWarnings warnings;
        const auto document = OpenDocument(path);
        document->GetOptions().GetDocumentMetadata()->SetTitle(VObj::FromUtf8(name));
        document->Close();
        EXPECT_EQ(Tests::ReadText(FileSystem::MergePath(path, VObj::FromUtf8(name))), typed);
        EXPECT_THAT(warnings.texts, testing::Contains(testing::HasSubstr(name)));
        EXPECT_EQ(OpenDocument(path)->GetOptions().GetDocumentMetadata()->GetTitle(), VObj::FromUtf8(name));
    }
}

TEST_F(BatchRepair, AUsersFolderIsNoDocument) {
    for (const char16_t* const name : {u"data/a.csv", u"data/layout.hdr", u"options.txt", u"options.json",
                                       u"program.source", u"2019/notes.txt", u"docdata/a"}) {
        const CTestFolder users(folder.Path());
        FileSystem::MakeDir(FileSystem::GetDrivePath(users / name));
        Tests::WriteText(users / name, "the user's");
        EXPECT_THROW(OpenDocument(users.Path()), VObj::CFileException) << VObj::ToUtf8(name);
        EXPECT_EQ(FileSystem::List(users.Path()).size(), 1u);
        EXPECT_EQ(Tests::ReadText(users / name), "the user's");
    }
}

}  // namespace
