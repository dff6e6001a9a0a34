#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"

#include <set>

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::CTestFolder;
using Tests::LabelsOf;
using Tests::MakeDocument;
using Tests::OpenDocument;
using Tests::SetLabel;

/// A document that begins in memory.
VObj::CPtr<CBatch> CreateInMemory(VObj::CUnicodeStringView folder, TFlushingPolicy policy) {
    auto document = MakeDocument();
    document->SetFlushingPolicy(policy);
    document->Create(folder);
    return document;
}

TEST(BatchFlushing, LeavesNothingOfADocumentInMemory) {
    const CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"document";
    const auto document = CreateInMemory(path, TFlushingPolicy::InMemory);
    const VObj::CUnicodeString memory = document->GetFolder();
    EXPECT_TRUE(VObj::FileSystem::IsVirtualObject(memory));
    EXPECT_RAISES(CreateInMemory(path, TFlushingPolicy::InMemory), ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED);
    SetLabel(AddPage(*document), u"one");
    document->SaveOptions();
    document->Close();
    EXPECT_FALSE(VObj::FileSystem::AccessDir(memory) || VObj::FileSystem::AccessDir(path));
}

TEST(BatchFlushing, TakesALargeDocumentToDisk) {
    const CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"document";
    Tests::CreateDocument(path)->Close();  // it is replaced
    const auto document = CreateInMemory(path, TFlushingPolicy::Automatic);
    const VObj::CUnicodeString memory = document->GetFolder();
    Tests::WriteText(document->GetTempFolder() + u"/notes", "the host's");
    const auto held = AddPage(*document);
    Tests::LockPages({held});
    held->SetLabel(u"held");
    for (int i = 1; i < 30; ++i) {
        AddPage(*document);
    }
    EXPECT_EQ(document->GetFolder(), memory);
    AddPage(*document);
    EXPECT_EQ(document->GetFolder(), path);
    EXPECT_FALSE(VObj::FileSystem::AccessDir(memory));
    EXPECT_EQ(Tests::ReadText(document->GetTempFolder() + u"/notes"), "the host's");

    const auto other = OpenDocument(path);
    EXPECT_EQ(other->GetPages().GetCount(), 31);
    EXPECT_TRUE(other->GetPages().GetAt(0)->IsLocked());
    Tests::UnlockPages({held});
    EXPECT_TRUE(other->Synchronize());
    EXPECT_EQ(other->GetPages().GetAt(0)->GetLabel(), u"held");
    document->GetPages().DeletePages({document->Pages().GetPages()[5]});
    document->SetFlushingPolicy(TFlushingPolicy::InMemory);
    EXPECT_EQ(document->GetFolder(), path);
}

TEST(BatchFlushing, AFullDiskKeepsTheDocumentInMemory) {
    const CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"document";
    VObj::CPtr<CBatch> document;
    Tests::ForEveryFailure(
        [&] {
            if (document) {
                document->Delete();
            }
            document = CreateInMemory(path, TFlushingPolicy::InMemory);
            SetLabel(AddPage(*document), u"one");
        },
        [&] { document->SetFlushingPolicy(TFlushingPolicy::OnDisk); },
        [&](bool hasSucceeded) {
            EXPECT_EQ(document->GetFolder() == path, hasSucceeded);
            EXPECT_EQ(LabelsOf(*document), "1:one");
            SetLabel(document->Pages().GetPages().front(), u"two");
        });
    EXPECT_EQ(LabelsOf(*OpenDocument(path)), "1:two");
}

/// Power may be lost as soon as the document counts as being there.
TEST(BatchFlushing, TheDocumentIsOnTheDiskBeforeItTakesItsPlace) {
    static std::set<VObj::CUnicodeString> unsynced;
    static int arrivals = 0;
    unsynced.clear();
    arrivals = 0;
    const CTestFolder folder;
    const auto document = CreateInMemory(folder / u"document", TFlushingPolicy::InMemory);
    SetLabel(AddPage(*document), u"one");
    VObj::SystemCalls::SetWitness([](const VObj::SystemCalls::CChange& change) {
        using enum VObj::SystemCalls::CChange::EKind;
        if (change.kind == Write && change.path.find(u"/header.coming/new/") != change.path.npos) {
            unsynced.emplace(change.path);
        } else if (change.kind == Sync) {
            unsynced.erase(VObj::CUnicodeString(change.path));
        } else if (change.kind == SyncAll) {
            unsynced.clear();
        } else if (change.kind == Rename && change.newPath.ends_with(u"/header.moved")) {
            EXPECT_THAT(unsynced, testing::IsEmpty());
            ++arrivals;
        }
    });
    const VObj::CRollback ending([] { VObj::SystemCalls::SetWitness(nullptr); });
    document->SetFlushingPolicy(TFlushingPolicy::OnDisk);
    EXPECT_GT(arrivals, 0);
}

TEST(BatchFlushing, LeavesADocumentAloneThatOthersHaveOpen) {
    const CTestFolder folder;
    const auto other = Tests::CreateDocument(folder / u"document");
    SetLabel(AddPage(*other), u"theirs");
    const auto document = CreateInMemory(folder / u"document", TFlushingPolicy::InMemory);
    EXPECT_RAISES(document->SetFlushingPolicy(TFlushingPolicy::OnDisk), ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED);
    EXPECT_EQ(LabelsOf(*OpenDocument(folder / u"document")), "1:theirs");
}

TEST(BatchFlushing, APageThatDoesNotFitAnywhereIsNotAdded) {
    const CTestFolder folder;
    const auto document = CreateInMemory(folder / u"document", TFlushingPolicy::Automatic);
    for (int i = 0; i < 30; ++i) {
        AddPage(*document);
    }
    {
        const Tests::CFailingFiles fullDisk(3);
        EXPECT_THROW(AddPage(*document), VObj::CFileException);
    }
    EXPECT_EQ(document->GetPages().GetCount(), 30);
    AddPage(*document);
    EXPECT_EQ(document->GetPages().GetCount(), 31);
}

}  // namespace
