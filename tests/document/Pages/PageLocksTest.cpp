#include "Document/Pages/PageLocks.h"

#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::CFailingFiles;
using Tests::CreateDocument;
using Tests::CTestFolder;
using Tests::LabelsOf;
using Tests::OpenDocument;

class PageLocks : public testing::Test {
protected:
    const CTestFolder folder;
    const VObj::CPtr<CBatch> document = CreateDocument(folder.Path());
    const VObj::CPtr<CBatchPage> page = AddPage(*document);

    /// What another opening of the document has to say.
    static bool IsLockedFor(CBatch& other) {
        EXPECT_TRUE(other.Synchronize());
        return other.Pages().GetPages().front()->IsLocked();
    }
    static std::string LabelsFor(CBatch& other) {
        EXPECT_TRUE(other.Synchronize());
        return LabelsOf(other);
    }
};

TEST_F(PageLocks, KeepOthersOut) {
    const auto other = OpenDocument(folder.Path());
    const VObj::CPtr<CBatchPage> same = other->Pages().GetPages().front();
    {
        CBatchPagesLock lock(*page);
        lock.AddPages({page});
        EXPECT_EQ(page->GetLockCount(), 2);
        EXPECT_RAISES(Tests::LockPages({same}), ERR_KV_SOME_PAGES_ARE_LOCKED);
        EXPECT_RAISES(other->GetPages().DeletePages({same}), ERR_KV_SOME_PAGES_ARE_LOCKED);
        lock.ReleasePages({page});
        EXPECT_TRUE(IsLockedFor(*other));
        EXPECT_RAISES(document->GetPages().DeletePages({page}), ERR_KV_SOME_PAGES_ARE_LOCKED);
    }
    EXPECT_FALSE(IsLockedFor(*other));
    const CBatchPagesLock lock(*same);
    EXPECT_TRUE(same->IsLockHeld());
}

TEST_F(PageLocks, ARefusedCallChangesNothing) {
    const auto other = OpenDocument(folder.Path());
    const auto second = AddPage(*document);
    const auto third = AddPage(*document);
    EXPECT_TRUE(other->Synchronize());
    const CBatchPagesLock taken(*other->Pages().GetPages()[1]);
    CBatchPagesLock held(*third);
    EXPECT_RAISES(document->GetPages().LockAndUnlockPages({page, second}, {third}), ERR_KV_SOME_PAGES_ARE_LOCKED);
    EXPECT_FALSE(page->IsLockHeld());
    EXPECT_TRUE(third->IsLockHeld());
    document->GetPages().DeletePages({page});
    EXPECT_RAISES(held.AddPages({page}), ERR_KV_SOME_PAGES_ARE_DELETED);
    EXPECT_INTERNAL_ERROR(Tests::UnlockPages({second}));
}

TEST_F(PageLocks, CountOnlyWhenTheyAreStored) {
    const auto other = OpenDocument(folder.Path());
    {
        const CFailingFiles fullDisk(0);
        EXPECT_THROW(Tests::LockPages({page}), VObj::CFileException);
        EXPECT_FALSE(page->IsLockHeld());
    }
    EXPECT_FALSE(IsLockedFor(*other));
    Tests::LockPages({page});
    page->SetLabel(u"edited");
    {
        const CFailingFiles fullDisk(0);
        EXPECT_THROW(Tests::UnlockPages({page}), VObj::CFileException);
        EXPECT_THROW(Tests::UnlockPages({page}), VObj::CFileException) << "tried again";
        EXPECT_TRUE(page->IsLockHeld());
        EXPECT_FALSE(document->Pages().HasHeldLocks());
        EXPECT_THROW(document->Close(), VObj::CFileException);
    }
    EXPECT_TRUE(IsLockedFor(*other));
    EXPECT_EQ(LabelsFor(*other), "1:");
    // The next change of any kind gives the lock back.
    AddPage(*document);
    EXPECT_FALSE(page->IsLockHeld());
    EXPECT_FALSE(IsLockedFor(*other));
    EXPECT_EQ(LabelsFor(*other), "1:edited 2:");
}

/// Two attempts while the disk is full, and then somebody else works on the page.
TEST_F(PageLocks, ThatFailedHarmNobodyElse) {
    const auto second = AddPage(*document);
    const auto other = OpenDocument(folder.Path());
    {
        const CFailingFiles fullDisk(0);
        EXPECT_THROW(Tests::LockPages({page}), VObj::CFileException);
        EXPECT_THROW(Tests::LockPages({second}), VObj::CFileException);
    }
    EXPECT_FALSE(page->IsLockHeld());
    Tests::SetLabel(other->Pages().GetPages().front(), u"theirs");
    EXPECT_EQ(LabelsFor(*document), "1:theirs 2:");
    EXPECT_EQ(LabelsFor(*other), "1:theirs 2:");
}

/// An older list takes the place of the one that told of the lock.
TEST_F(PageLocks, ThatSomebodyElseHasGotCannotBeGivenBack) {
    const auto other = OpenDocument(folder.Path());
    const VObj::CUnicodeString list = folder / u"header.bin.changes";
    const std::string older = Tests::ReadText(list);
    Tests::LockPages({page});
    VObj::FileSystem::Remove(list);
    Tests::WriteText(list, older);
    const CBatchPagesLock theirs(*other->Pages().GetPages().front());
    page->SetLabel(u"mine");
    const Tests::CWarnings expected;
    EXPECT_RAISES(Tests::UnlockPages({page}), ERR_KV_SOME_PAGES_ARE_LOCKED);
    EXPECT_FALSE(page->IsLockHeld());
}

TEST_F(PageLocks, OfHostsReachSeveralDocuments) {
    const CTestFolder otherFolder;
    const auto other = CreateDocument(otherFolder.Path());
    const auto foreign = AddPage(*other);
    {
        const CDocumentPageLock lock({page, foreign, page});
        EXPECT_EQ(page->GetLockCount(), 1);
        EXPECT_TRUE(foreign->IsLockHeld());
    }
    EXPECT_FALSE(page->IsLockHeld() || foreign->IsLockHeld());

    const auto sameDocument = OpenDocument(otherFolder.Path());
    const CBatchPagesLock taken(*sameDocument->Pages().GetPages().front());
    EXPECT_RAISES(CDocumentPageLock({page, foreign}), ERR_KV_SOME_PAGES_ARE_LOCKED);
    EXPECT_FALSE(page->IsLockHeld());
}

}  // namespace
