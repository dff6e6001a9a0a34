#include "Document/Batch/BatchSynchronizer.h"

#include "Document/Pages/PageLocks.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/KilledProcess.h"
#include "support/PageItems.h"
#include "support/PassingFault.h"

namespace {

using namespace Kavari;
using Tests::AddPage;
using Tests::LabelsOf;
using Tests::OpenDocument;

class BatchSynchronizer : public testing::Test {
protected:
    const Tests::CTestFolder folder{
        VObj::FileSystem::GetDrivePath(VObj::FileSystem::GetVirtualRootDir())};  // much is tried
    const VObj::CUnicodeString path = folder / u"document";
    VObj::CPtr<CBatch> document;

    /// Pages that have their label for data, and restore data.
    void Make(std::initializer_list<const char16_t*> labels) {
        document = nullptr;
        document = Tests::CreateDocument(path);
        for (const char16_t* const label : labels) {
            const auto page = AddPage(*document);
            CBatchPagesLock lock(*page);
            page->SetLabel(label);
            Tests::SetPageContent(*page, VObj::ToUtf8(label));
            page->GetDataStorage().SaveRestoreAttributes(page->GetAttributes());
            lock.Release();
        }
    }
    void Delete(std::initializer_list<int32_t> numbers) {
        for (const int32_t number : numbers) {
            document->GetPages().DeletePages({document->GetPages().FindPage(number)});
        }
    }
    void LoseHeader() {
        document->Close();
        VObj::FileSystem::Remove(path + u"/header.bin");
        VObj::FileSystem::Remove(path + u"/header.copy");
    }

    /// The ids, labels and data of all pages.
    static std::string Content(CBatch& some) {
        std::string text;
        for (const auto& page : some.Pages().GetPages()) {
            text += (text.empty() ? "" : " ") + std::to_string(page->GetId().value) + ":" +
                    VObj::ToUtf8(page->GetLabel()) + "=" + Tests::GetPageContent(*page);
        }
        return text;
    }
};

TEST_F(BatchSynchronizer, GivesPagesTheIdsOfTheirPlaces) {
    Make({u"a", u"b", u"c", u"d"});
    Delete({2});
    document->RunSynchronizer();
    EXPECT_EQ(Content(*document), "0:a=a 1:c=c 2:d=d");
    AddPage(*document);
    document->Close();
    document = OpenDocument(path);
    EXPECT_EQ(Content(*document), "0:a=a 1:c=c 2:d=d 4:=none");
    EXPECT_TRUE(VObj::FileSystem::AccessFile(path + u"/0003/restore.dat"));
    EXPECT_FALSE(VObj::FileSystem::AccessDir(path + u"/0004"));

    const CBatchPagesLock lock(*document->Pages().GetPages()[1]);
    EXPECT_RAISES(document->RunSynchronizer(), ERR_KV_SOME_PAGES_ARE_LOCKED);
}

TEST_F(BatchSynchronizer, LeavesEachPageItsDataWhateverStopsIt) {
    const auto prepare = [this] {
        Make({u"a", u"b", u"c"});
        Delete({1});
    };
    const auto check = [this](bool) {
        const Tests::CWarnings ignored;
        document = nullptr;
        document = OpenDocument(path);
        EXPECT_THAT(Content(*document), testing::MatchesRegex("[01]:b=b [12]:c=c"));
    };
    Tests::ForEveryPassingFault(
        prepare, [this] { document->RunSynchronizer(); }, check);
    Tests::ForEveryKill(
        [&] {
            prepare();
            document->Close();
        },
        [this] {
            document = OpenDocument(path);
            document->RunSynchronizer();
        },
        check);
}

TEST_F(BatchSynchronizer, FindsAllPagesOfADocumentWithoutAHeader) {
    Make({u"a", u"b", u"c"});
    Delete({2});
    VObj::FileSystem::MakeDir(path + u"/2019");
    Tests::WriteText(path + u"/2019/notes.txt", "the user's");
    LoseHeader();
    const Tests::CWarnings warnings;
    document = OpenDocument(path);
    EXPECT_EQ(Content(*document), "0:a=a 2:c=c");
    EXPECT_EQ(LabelsOf(*document), "1:a 2:c");
    EXPECT_EQ(warnings.texts.size(), 2);
    EXPECT_FALSE(VObj::FileSystem::AccessDir(path + u"/restore"));
    EXPECT_EQ(Tests::ReadText(path + u"/2019/notes.txt"), "the user's");
    document->Close();
    EXPECT_EQ(Content(*OpenDocument(path)), "0:a=a 2:c=c");
}

TEST_F(BatchSynchronizer, BeginsAnewAfterItWasInterrupted) {
    const auto prepare = [this] {
        Make({u"a", u"b", u"c"});
        LoseHeader();
        const std::string table = Tests::ReadText(path + u"/data/auxData.hdr");
        Tests::WriteText(path + u"/data/textStorage.hdr", table.substr(0, 20));
        Tests::WriteText(path + u"/data/textStorage.dat", "");
    };
    Tests::ForEveryPassingFault(
        prepare, [this] { OpenDocument(path)->Close(); },
        [this](bool) { EXPECT_EQ(Content(*OpenDocument(path)), "0:a=a 1:b=b 2:c=c"); });
}

TEST_F(BatchSynchronizer, LosesOnlyWhatIsDamaged) {
    Make({u"a", u"b"});
    const auto page = AddPage(*document);
    page->GetDataStorage().SaveRestoreAttributes(page->GetAttributes());
    LoseHeader();
    VObj::FileSystem::DelTree(path + u"/0001");
    Tests::WriteText(path + u"/0002/restore.dat", "");
    Tests::WriteText(path + u"/0003/restore.dat", "");
    {
        const Tests::CWarnings expected;
        document = OpenDocument(path);
        EXPECT_EQ(Content(*document), "0:=a 1:=b");
        EXPECT_EQ(Tests::ReadText(path + u"/restore/0003/restore.dat"), "");
        const auto& first = document->Pages().GetPages()[0];
        first->GetDataStorage().SaveRestoreAttributes(first->GetAttributes());
    }
    LoseHeader();
    const std::string table = Tests::ReadText(path + u"/data/auxData.hdr");
    Tests::WriteText(path + u"/data/auxData.hdr", table.substr(0, 20));
    const Tests::CWarnings expected;
    document = OpenDocument(path);
    EXPECT_EQ(Content(*document), "0:=none");
    EXPECT_EQ(Tests::ReadText(path + u"/restore/auxData.hdr"), table.substr(0, 20));
    const auto& first = document->Pages().GetPages()[0];
    const CBatchPagesLock lock(*first);
    Tests::SetPageContent(*first, "new");
    first->Save();
}

}  // namespace
