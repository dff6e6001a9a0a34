/// Who may do what in a document's folder, and what is left of it when sessions meet there, end early or find links.

#include "engine/PdfSamples.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/FullDisk.h"
#include "support/KilledProcess.h"
#include "support/OtherProcess.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageOperationData.h>
#include <Kavari/PropertySet.h>

#include <sys/stat.h>
#include <filesystem>
#include <random>

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::CreateDocument;
using Tests::CTestFolder;
using Tests::LabelsOf;
using Tests::MakeDocument;
using Tests::OpenDocument;
using Tests::SetLabel;

class BatchFolder : public testing::Test {
protected:
    /// Beside the folder for documents in memory: a disk like any other, which need not be waited for.
    const CTestFolder folder{VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetVirtualRootDir())};
    const VObj::CUnicodeString path = folder / u"document";

    /// A closed document with a page that has a scan, beside files of the user's.
    void MakeOldDocument() const {
        const VObj::CUnicodeString first = folder / u"first";
        if (!VObj::FileSystem::AccessDir(first)) {
            MakeFirstDocument(first);
        }
        VObj::FileSystem::DelTree(path);
        std::filesystem::copy(VObj::ToUtf8(first), VObj::ToUtf8(path), std::filesystem::copy_options::recursive);
    }
    void MakeFirstDocument(const VObj::CUnicodeString& first) const {
        const auto document = CreateDocument(first);
        Tests::WriteText(folder / u"scan", Tests::MakePdf({{}}));
        const auto page = As(document->GetProcessor().AddImageFiles({folder / u"scan"}, {}).at(0));
        Tests::LockPages({page});
        page->SetLabel(u"old");
        page->GetShellData()->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>(1));  // in the page's folder
        Tests::UnlockPages({page});
        document->Close();
        Tests::WriteText(first + u"/notes.txt", "the user's");
        Tests::WriteText(first + u"/0001/notes.txt", "the user's");
    }
    static VObj::CPtr<CBatchPage> As(const VObj::CPtr<IDocumentPage>& page) { return VObj::As<CBatchPage>(page); }

    /// The labels of all pages when each has its scan, or "none".
    std::string Content() const {
        const Tests::CWarnings expected;
        const auto document = MakeDocument();
        try {
            document->Open(path);
        } catch (const VObj::CFileException& exception) {
            EXPECT_THAT(exception.Cause(),
                        testing::AnyOf(VObj::EFileCause::FileNotFound, VObj::EFileCause::PathNotFound));
            return "none";
        }
        for (const auto& page : document->Pages().GetPages()) {
            const VObj::CGuid& scan = page->GetAttributes().sourceImage.id;
            EXPECT_TRUE(scan.IsNull() || VObj::FileSystem::AccessFile(document->GetSourceImages().GetFilePath(scan)));
        }
        std::string labels = LabelsOf(*document);
        document->Close();
        return labels;
    }
};

TEST_F(BatchFolder, HoldsNoLinks) {
    const VObj::CUnicodeString outside = folder / u"outside";
    VObj::FileSystem::MakeDir(outside);
    Tests::WriteText(outside + u"/restore.dat", "another's");
    for (const char16_t* const name :
         {u"header.copy", u"options.json", u"user.bin", u"PLFolder.loc", u"_TechBatch.loc", u"data", u"0001", u"temp",
          u"_TechBatch", u"data/layout.hdr", u"{00000000-0000-0000-0000-000000000001}.source"}) {
        SCOPED_TRACE(VObj::ToUtf8(name));
        MakeOldDocument();
        const VObj::CUnicodeString entry = path + u"/" + name;
        VObj::FileSystem::MakeDir(VObj::FileSystem::GetDrivePath(entry));
        VObj::FileSystem::AccessDir(entry) ? VObj::FileSystem::DelTree(entry)
                                           : VObj::FileSystem::RemoveIgnoreErrors(entry);
        const bool isFolder = VObj::FileSystem::GetExt(name).empty();
        const VObj::CUnicodeString target = isFolder ? outside : outside + u"/restore.dat";
        std::filesystem::create_symlink(VObj::ToUtf8(target), VObj::ToUtf8(entry));
        EXPECT_RAISES(OpenDocument(path), ERR_KV_BATCH_DAMAGED);
        EXPECT_RAISES(CreateDocument(path), ERR_KV_BATCH_DAMAGED);
        EXPECT_EQ(Tests::ReadText(outside + u"/restore.dat"), "another's");
    }
    MakeOldDocument();
    VObj::FileSystem::Remove(path + u"/options.json");
    ASSERT_EQ(mkfifo(VObj::ToUtf8(path + u"/options.json").c_str(), 0666), 0);
    EXPECT_RAISES(OpenDocument(path), ERR_KV_BATCH_DAMAGED);
}

TEST_F(BatchFolder, CopiesLeaveLinksOutAndDeletingRemovesThemAlone) {
    MakeOldDocument();
    const auto document = OpenDocument(path);
    VObj::FileSystem::MakeDir(path + u"/docdata");
    Tests::WriteText(path + u"/docdata/styles", "styles");
    std::filesystem::create_symlink(VObj::ToUtf8(folder / u"scan"), VObj::ToUtf8(path + u"/docdata/link"));
    {
        const Tests::CWarnings warnings;
        document->SaveCopyAs(folder / u"copy", nullptr, nullptr, nullptr);
        EXPECT_EQ(warnings.texts.size(), 1u);
    }
    EXPECT_EQ(VObj::FileSystem::List(folder / u"copy/docdata").size(), 1u);
    document->Delete();
    EXPECT_FALSE(VObj::FileSystem::AccessDir(path));
    EXPECT_EQ(Tests::ReadText(folder / u"scan"), Tests::MakePdf({{}}));

    // A link that leads to the document is another matter.
    MakeOldDocument();
    std::filesystem::create_directory_symlink(VObj::ToUtf8(path), VObj::ToUtf8(folder / u"link"));
    OpenDocument(folder / u"link")->Delete();
    EXPECT_FALSE(VObj::FileSystem::AccessDir(path));
    CreateDocument(folder / u"link")->Close();
}

TEST_F(BatchFolder, ADeletedDocumentIsGone) {
    Tests::ForEveryKill([this] { MakeOldDocument(); }, [this] { OpenDocument(path)->Delete(); },
                        [this](bool hasSucceeded) {
                            const std::string content = Content();
                            EXPECT_THAT(content, testing::AnyOf("none", hasSucceeded ? "none" : "1:old"));
                            EXPECT_EQ(Content(), content);
                        });
}

/// Whatever of it a host still holds.
TEST_F(BatchFolder, AClosedDocumentHasNoFileOpen) {
    const auto document = CreateDocument(path);
    const VObj::CArray<VObj::CPtr<CBatchPage>> pages{AddPage(*document), AddPage(*document)};
    for (const auto& page : pages) {
        Tests::LockPages({page});
        Tests::AddTextBlock(*page, 1, u"text");
        Tests::UnlockPages({page});
    }
    document->GetPages().DeletePages({pages[0]});
    document->Close();
    VObj::CArray<std::string> open;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        std::error_code gone;
        const std::string file = std::filesystem::read_symlink(entry, gone);
        if (file.starts_with(VObj::ToUtf8(path))) {
            open.push_back(file);
        }
    }
    EXPECT_THAT(open, testing::IsEmpty());
}

TEST_F(BatchFolder, NobodyOpensHalfADocument) {
    std::minstd_rand random;
    for (int round = 0; round < 50 && !HasFailure(); ++round) {
        MakeOldDocument();
        const auto document = OpenDocument(path);
        const auto open = [this, delay = random() % 3000] {
            usleep(delay);
            const std::string content = Content();
            return (content == "none" || content == "1:old") && !HasFailure();
        };
        Tests::COtherProcess first(open);
        Tests::COtherProcess second(open);
        for (bool isDeleted = false; !isDeleted;) {  // not while it is open elsewhere
            isDeleted = VObj::Swallow<VObj::CCheckException>([&] { document->Delete(); });
        }
        EXPECT_TRUE(first.Wait());
        EXPECT_TRUE(second.Wait());
        EXPECT_FALSE(VObj::FileSystem::AccessDir(path));
    }
}

TEST_F(BatchFolder, ADocumentFromMemoryReplacesTheOldOneAsAWhole) {
    const auto moveToDisk = [this] {
        const auto document = MakeDocument();
        document->SetFlushingPolicy(TFlushingPolicy::InMemory);
        document->Create(path);
        SetLabel(AddPage(*document), u"new");
        document->SetFlushingPolicy(TFlushingPolicy::OnDisk);
        document->Close();
    };
    const auto check = [this](bool hasSucceeded) {
        EXPECT_THAT(Content(), testing::AnyOf("1:new", hasSucceeded ? "1:new" : "1:old"));
        EXPECT_EQ(Tests::ReadText(path + u"/notes.txt"), "the user's");
        EXPECT_EQ(Tests::ReadText(path + u"/0001/notes.txt"), "the user's");
        for (const auto& entry : VObj::FileSystem::List(path)) {
            EXPECT_FALSE(entry.name.ends_with(u".coming") || entry.name.ends_with(u".moved"));
        }
    };
    Tests::ForEveryKill([this] { MakeOldDocument(); }, moveToDisk, check);
    Tests::ForEveryFailure([this] { MakeOldDocument(); }, moveToDisk, check);
}

/// A disk that takes no more bytes, though files can be made, renamed and deleted.
class CNoRoom {
public:
    CNoRoom() {
        VObj::SystemCalls::SetFaults([](std::size_t& count) { return std::exchange(count, 0) > 0 ? ENOSPC : 0; });
    }
    CNoRoom(const CNoRoom&) = delete;
    CNoRoom& operator=(const CNoRoom&) = delete;
    ~CNoRoom() { VObj::SystemCalls::SetFaults(nullptr); }
};

TEST_F(BatchFolder, WithoutRoomADocumentCanBeReadAndDeleted) {
    MakeOldDocument();
    // Leaves a stale lock behind.
    Tests::COtherProcess([this] {
        const auto document = OpenDocument(path);
        Tests::LockPages({document->Pages().GetPages().front()});
        return kill(getpid(), SIGKILL) == 0;
    }).Wait();
    const Tests::CWarnings expected;
    const CNoRoom disk;
    const auto document = OpenDocument(path);
    EXPECT_EQ(LabelsOf(*document), "1:old");
    document->Delete();
    EXPECT_FALSE(VObj::FileSystem::AccessDir(path));
}

TEST_F(BatchFolder, DeletedPagesMakeRoomOnAFullDisk) {
    {
        const auto document = CreateDocument(path);
        for (int i = 0; i < 3; ++i) {
            Tests::AddPicturePage(*document, nullptr, Tests::MakePicture({900, 700}));
        }
        document->Close();
    }
    const Tests::CWarnings expected;
    const Tests::CFullDisk disk(path);
    const auto document = OpenDocument(path);
    for (int i = 0; i < 50; ++i) {
        const auto read = document->Pages().GetPages().back();
        Tests::LockPages({read});
        EXPECT_EQ(Tests::GetPictureSize(*read), VObj::CSize(900, 700));
        Tests::UnlockPages({read});
    }
    const auto pictureSize = static_cast<int64_t>(Tests::ReadText(path + u"/0001/Image/image.dat").size());
    document->GetPages().DeletePages({document->GetPages().FindPage(1)});
    EXPECT_GE(disk.GetBytesLeft(), pictureSize);
    document->Close();
    EXPECT_EQ(LabelsOf(*OpenDocument(path)), "2: 3:");
}

TEST_F(BatchFolder, WhatIsStoredCountsThoughThereIsNoRoomToBringItToRest) {
    CreateDocument(path)->Close();
    const auto document = OpenDocument(path);
    AddPage(*document);
    {
        const Tests::CFailingFiles fullDisk(0);
        document->Close();
    }
    EXPECT_EQ(LabelsOf(*OpenDocument(path)), "1:");
}

TEST_F(BatchFolder, PicturesCanBeLookedAtThoughThereIsNoRoomForThem) {
    const auto document = CreateDocument(path);
    const auto page = Tests::AddPicturePage(*document, Tests::MakeSample(Image::EColorType::Color, {900, 700}).Get());
    VObj::SystemCalls::SetFaults([](std::size_t& count) {
        constexpr std::size_t mostOfARecord = 2000;
        return count > mostOfARecord && std::exchange(count, 0) > 0 ? ENOSPC : 0;
    });
    const VObj::CRollback makingRoom([] { VObj::SystemCalls::SetFaults(nullptr); });
    for (int i = 0; i < 2; ++i) {
        Tests::LockPages({page});
        EXPECT_EQ(Tests::GetPictureSize(*page), VObj::CSize(900, 700));
        Tests::UnlockPages({page});
        EXPECT_FALSE(page->IsLocked());
    }
}

TEST_F(BatchFolder, NoScanStaysThatWasPaintedOver) {
    const auto document = CreateDocument(path);
    const auto page = Tests::AddPicturePage(*document, Tests::MakeSample(Image::EColorType::Gray, {90, 70}).Get());
    {
        const CBatchPagesLock lock(*page);
        CEraseImageOperationData area;
        area.rect = {10, 10, 20, 20};
        page->ModifyImage(TImageOperation::Erase, &area);
    }
    EXPECT_EQ(VObj::FileSystem::List(path, u"*.source").size(), 1U);
    document->Close();
    EXPECT_TRUE(VObj::FileSystem::List(path, u"*.source").empty());
}

TEST_F(BatchFolder, AnotherSessionsPolicyIsItsOwn) {
    MakeOldDocument();
    const auto open = [this](TFlushingPolicy policy) {
        const auto document = MakeDocument();
        document->SetFlushingPolicy(policy);
        document->Open(path);
        SetLabel(document->Pages().GetPages().front(), u"edited");
        return document;
    };
    const auto inMemory = open(TFlushingPolicy::InMemory);
    const auto onDisk = open(TFlushingPolicy::OnDisk);
    AddPage(*inMemory);
    EXPECT_TRUE(onDisk->Synchronize());
    EXPECT_EQ(onDisk->GetFlushingPolicy(), TFlushingPolicy::OnDisk);
    EXPECT_EQ(inMemory->GetFlushingPolicy(), TFlushingPolicy::InMemory);
    inMemory->SaveCopyAs(folder / u"copy", nullptr, nullptr, nullptr);
    EXPECT_EQ(LabelsOf(*OpenDocument(folder / u"copy")), "1:edited 2:");
}

TEST_F(BatchFolder, PagesAreLookedAtAgainUnderTheLock) {
    const auto document = CreateDocument(path);
    const auto kept = AddPage(*document);
    const auto otherDocument = CreateDocument(folder / u"other");
    const auto foreign = AddPage(*otherDocument);
    const auto other = OpenDocument(path);
    IDocumentPages& pages = document->GetPages();
    const std::function<void(const VObj::CPtr<CBatchPage>&)> operations[] = {
        [&](const auto& page) {
            document->SavePagesAs(folder / u"copy", {kept, page}, nullptr, nullptr, nullptr);
        },
        [&](const auto& page) { pages.MovePages({page}, kept.Get()); },
        [&](const auto& page) {
            pages.SetPagesMarkEvent({kept, page}, true);
        },
        [&](const auto& page) { pages.LockAndUnlockPages({page}, {}); },
    };
    for (const auto& operation : operations) {
        EXPECT_INTERNAL_ERROR(operation(foreign));
    }
    Tests::LockPages({foreign});
    EXPECT_INTERNAL_ERROR(pages.LockAndUnlockPages({}, {foreign}));
    Tests::UnlockPages({foreign});
    for (const auto& operation : operations) {
        const auto page = AddPage(*document);
        EXPECT_TRUE(other->Synchronize());
        other->GetPages().DeletePages({VObj::CPtr<IDocumentPage>(other->Pages().GetPageById(page->GetId()))});
        EXPECT_FALSE(page->IsDeleted());
        EXPECT_RAISES(operation(page), ERR_KV_SOME_PAGES_ARE_DELETED);
    }
    EXPECT_EQ(LabelsOf(*document), "1:");
    EXPECT_FALSE(VObj::FileSystem::AccessDir(folder / u"copy"));
}

TEST_F(BatchFolder, ForeignExceptionsLeaveNothingLocked) {
    const auto document = CreateDocument(path);
    const auto page = AddPage(*document);
    Tests::LockPages({page});
    page->SetLabel(u"edited");
    VObj::SystemCalls::SetFaults([](std::size_t&) -> int { throw std::runtime_error("foreign"); });
    {
        const Tests::CWarnings expected;
        EXPECT_ANY_THROW(Tests::UnlockPages({page}));
        VObj::Swallow<std::exception>([&] { document->Synchronize(); });
    }
    VObj::SystemCalls::SetFaults(nullptr);
    const auto other = OpenDocument(path);
    EXPECT_TRUE(document->Synchronize());
    EXPECT_TRUE(other->Synchronize());
    EXPECT_FALSE(other->Pages().GetPages().front()->IsLocked());
    document->Close();
    EXPECT_EQ(LabelsOf(*other), "1:edited");
}

}  // namespace
