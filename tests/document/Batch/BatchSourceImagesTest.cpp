#include "Document/Batch/BatchSourceImageLock.h"

#include "Document/Records/BatchPageAttributes.h"
#include "support/Damage.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"

namespace {

using namespace Kavari;
using Tests::WriteText;
using VObj::CArchive;
using VObj::CGuid;
namespace FileSystem = VObj::FileSystem;

class BatchSourceImages : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const Tests::CTestFolder documentFolder;
    const CBatchPlace place{documentFolder.Path(), documentFolder.Path(), {}};
    CBatchLocks locks{place};
    CBatchSourceImagesCollection images{place, locks};
    const VObj::CUnicodeString scan = folder / u"scan.tif";

    void SetUp() override {
        locks.OpenSession();
        WriteText(scan, "pixels");
    }
    CGuid AddCopy() { return images.AddFileCopy(scan, {}, false, ESourceFile::Copy); }
    VObj::CBytes Stored() {
        VObj::CMemoryFile file;
        CArchive archive(file, CArchive::EDirection::Storing);
        images.Serialize(archive);
        archive.Close();
        return file.Detach();
    }
    static void Load(CBatchSourceImagesCollection& loaded, const VObj::CBytes& stored) {
        VObj::CMemoryFile file(stored);
        CArchive archive(file, CArchive::EDirection::Loading);
        loaded.Serialize(archive);
    }
};

TEST_F(BatchSourceImages, AreCopiedOnce) {
    const CGuid id = AddCopy();
    EXPECT_EQ(Tests::ReadText(images.GetFilePath(id)), "pixels");
    EXPECT_EQ(images.FindExisting(scan), id);
    EXPECT_EQ(images.FindExisting(images.GetFilePath(id)), id);
    WriteText(scan, "Pixels");
    EXPECT_TRUE(images.FindExisting(scan).IsNull());
    WriteText(scan, "pixels");
    FileSystem::Remove(images.GetFilePath(id));
    EXPECT_TRUE(images.FindExisting(scan).IsNull());
}

TEST_F(BatchSourceImages, PdfFilesThatDifferInTheMiddleAreTwo) {
    const std::string end(5000, ' ');
    const VObj::CBytes identity{1, 2, 3};
    WriteText(scan, end + "first" + end);
    const CGuid first = images.AddNewCopy(images.MakeNewCopy(scan, {}, true, identity));
    EXPECT_EQ(images.FindExisting(scan, identity), first);
    WriteText(scan, end + "other" + end);
    EXPECT_TRUE(images.FindExisting(scan, identity).IsNull());
}

TEST_F(BatchSourceImages, MayBeTemporaryOrElsewhere) {
    const CGuid moved = images.AddFileCopy(scan, u"secret", true, ESourceFile::Move);
    EXPECT_FALSE(FileSystem::AccessFile(scan));
    EXPECT_EQ(images.GetPassword(moved), u"secret");
    EXPECT_TRUE(images.IsPdfSource(moved));
    EXPECT_FALSE(images.IsReference(moved));
    EXPECT_THROW(images.AddFileReference(scan, {}, false), VObj::CFileException);

    WriteText(scan, "pixels");
    const CGuid kept = images.AddFileReference(scan, {}, false);
    const CGuid lost = images.AddFileReference(scan, {}, false);
    EXPECT_EQ(images.GetFilePath(kept), scan);
    EXPECT_TRUE(images.FindExisting(scan).IsNull());
    images.MakeCopy(kept);
    EXPECT_FALSE(images.IsReference(kept));
    EXPECT_EQ(Tests::ReadText(images.GetFilePath(kept)), "pixels");
    FileSystem::Remove(scan);
    const Tests::CWarnings warnings;
    images.MakeCopiesOfReferences();
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_TRUE(images.IsReference(lost));
}

TEST_F(BatchSourceImages, AreFoundByTheirPages) {
    const CGuid id = CGuid::Create();
    EXPECT_FALSE(images.RegisterFromPage({id, 0, {}}));
    WriteText(documentFolder / (id.UnicodeStr() + u".source"), "junk %PDF-1.7");
    EXPECT_TRUE(images.RegisterFromPage({id, 0, u"secret"}));
    EXPECT_TRUE(images.RegisterFromPage({id, 1, {}}));
    EXPECT_TRUE(images.IsPdfSource(id));
    EXPECT_EQ(images.GetPassword(id), u"secret");
    WriteText(scan, "junk %PDF-1.7");
    EXPECT_EQ(images.FindExisting(scan), id);
}

TEST_F(BatchSourceImages, GoWhenNobodyNeedsThem) {
    const CGuid used = AddCopy();
    const CGuid held = AddCopy();
    const CGuid unused = AddCopy();
    const CGuid elsewhere = images.AddFileReference(scan, {}, false);
    images.AddReference(held);
    const VObj::CUnicodeString copy = images.GetFilePath(unused);
    EXPECT_THAT(images.RemoveUnreferenced({used}), testing::ElementsAre(copy));
    EXPECT_TRUE(images.Has(used) && images.Has(held));
    EXPECT_FALSE(images.Has(unused) || images.Has(elsewhere));
    images.RemoveReference(held);
    EXPECT_INTERNAL_ERROR(images.RemoveReference(held));
    EXPECT_EQ(images.RemoveUnreferenced({used}).size(), 1u);
}

TEST_F(BatchSourceImages, ComeAlongToACopyOfTheDocument) {
    const CGuid used = AddCopy();
    const CGuid lost = AddCopy();
    AddCopy();
    FileSystem::Remove(images.GetFilePath(lost));
    const Tests::CTestFolder copyFolder;
    const CBatchPlace copyPlace{copyFolder.Path(), copyFolder.Path(), {}};
    CBatchLocks copyLocks(copyPlace);
    CBatchSourceImagesCollection copy(copyPlace, copyLocks);
    const Tests::CWarnings warnings;
    copy.CopyFrom(images, {used, lost});
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_TRUE(copy.Has(lost));
    EXPECT_EQ(Tests::ReadText(copy.GetFilePath(used)), "pixels");
    EXPECT_EQ(FileSystem::List(copyFolder.Path()).size(), 1u);
}

TEST_F(BatchSourceImages, AreStored) {
    const CGuid copied = images.AddFileCopy(scan, u"secret", false, ESourceFile::Copy);
    const CGuid elsewhere = images.AddFileReference(scan, u"secret", true);
    const VObj::CBytes stored = Stored();
    CBatchSourceImagesCollection loaded(place, locks);
    Load(loaded, stored);
    EXPECT_EQ(loaded.FindExisting(scan), copied);
    EXPECT_EQ(loaded.GetFilePath(elsewhere), scan);
    EXPECT_TRUE(loaded.IsPdfSource(elsewhere));
    EXPECT_EQ(loaded.GetPassword(copied), u"");
    loaded.ForgetFile();
    EXPECT_EQ(loaded.FindExisting(scan), copied);
    // Its own are known here as long as they stay.
    images.ForgetFile();
    Load(images, stored);
    EXPECT_EQ(images.GetPassword(copied), u"secret");

    const auto load = [this](CArchive& archive) {
        CBatchSourceImagesCollection damaged(place, locks);
        damaged.Serialize(archive);
    };
    Tests::ExpectSurvivesDamage(stored, load);
}

TEST_F(BatchSourceImages, AreRegisteredWithTheirFileOrNotAtAll) {
    Tests::ForEveryFailure([this] { images.RemoveUnreferenced({}); }, [this] { AddCopy(); },
                           [this](bool succeeded) { EXPECT_NE(images.FindExisting(scan).IsNull(), succeeded); });
}

TEST_F(BatchSourceImages, AFailureDoesNotCostTheFileThatWasHandedOver) {
    static std::atomic<int> changesLeft;
    const Tests::CWarnings expected;
    bool hasSucceeded = false;
    for (int changes = 0; !hasSucceeded; ++changes) {
        changesLeft = changes;
        VObj::SystemCalls::SetFaults([](std::size_t&) { return changesLeft-- == 0 ? EIO : 0; });
        hasSucceeded =
            VObj::Swallow<VObj::CFileException>([&] { images.AddFileCopy(scan, {}, false, ESourceFile::Move); });
        VObj::SystemCalls::SetFaults(nullptr);
        ASSERT_NE(FileSystem::AccessFile(scan), hasSucceeded) << changes;
    }
}

TEST(BatchSourceImageLock, KeepsAnImageForAllSessions) {
    const Tests::CTestFolder folder;
    WriteText(folder / u"scan.tif", "pixels");
    const auto document = Tests::CreateDocument(folder / u"document");
    const auto other = Tests::OpenDocument(folder / u"document");
    CBatchLock lock(*document);
    const CGuid id = document->ChangeSourceImages().AddFileCopy(folder / u"scan.tif", {}, false, ESourceFile::Copy);
    CBatchSourceImageLock first(*document, id);
    lock.Unlock();
    const VObj::CUnicodeString copy = document->GetSourceImages().GetFilePath(id);
    const auto removeUnused = [&] {
        CBatchLock changing(*other);
        other->RemoveUnusedSourceImages();
        changing.Unlock();
        return !other->GetSourceImages().Has(id);
    };

    std::optional<CBatchSourceImageLock> second(std::in_place, *document, id);
    first.Reset();
    EXPECT_FALSE(removeUnused());
    {
        const Tests::CFailingFiles fullDisk(0);
        second.reset();
        EXPECT_THROW(CBatchSourceImageLock(*document, id), VObj::CFileException);
    }
    EXPECT_FALSE(removeUnused());
    EXPECT_TRUE(document->Synchronize());
    EXPECT_TRUE(removeUnused());
    other->Close();
    EXPECT_FALSE(FileSystem::AccessFile(copy));

    // One that outlives its session is of no interest.
    document->Close();
}

}  // namespace
