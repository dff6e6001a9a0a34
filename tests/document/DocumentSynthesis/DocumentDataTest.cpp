#include "Document/DocumentSynthesis/BatchDocumentData.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/Warnings.h"

#include <TextLayout/IDocumentGlobalData.h>

/// What the texts of all pages share.
namespace {

using namespace Kavari;
using testing::SizeIs;

class CChangeListener final : public IDocumentSynthesisDataNotification {
public:
    int count = 0;

    void OnGlobalDataChanged(IDocumentSynthesisData&) override { ++count; }
};

class DocumentData : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> first = Tests::CreateDocument(folder / u"document");
    const VObj::CPtr<CBatch> second = Tests::OpenDocument(folder / u"document");
    const VObj::CUnicodeString file = folder / u"document/docdata/docGDS.dat";

    static CBatchDocumentData& DataOf(const VObj::CPtr<CBatch>& document) {
        return document->EntireDocumentData().SynthesisData();
    }
    static int64_t ValueOf(const VObj::CPtr<CBatch>& document) {
        return DataOf(document).GetGlobalData()->GetLegacyValue();
    }
    static void Set(const VObj::CPtr<CBatch>& document, int64_t value) {
        DataOf(document).LockDocumentData(true);
        DataOf(document).GetGlobalData()->SetLegacyValue(value);
        DataOf(document).UnlockDocumentData();
    }
};

TEST_F(DocumentData, GoFromSessionToSessionWithTheLock) {
    CChangeListener listener;
    const auto object = DataOf(second).GetGlobalData();
    DataOf(second).AddListener(listener, 0);
    Set(first, 5);
    EXPECT_EQ(ValueOf(second), 0);
    DataOf(second).LockDocumentData(false);
    EXPECT_EQ(ValueOf(second), 5);
    EXPECT_EQ(DataOf(second).GetConstGlobalData(), object);
    EXPECT_EQ(DataOf(second).GetGlobalDataVersion(), DataOf(first).GetGlobalDataVersion());
    EXPECT_EQ(listener.count, 1);
    EXPECT_TRUE(first->Synchronize());
    EXPECT_TRUE(DataOf(first).IsDocumentDataLocked());
    EXPECT_FALSE(DataOf(first).TryLockDocumentDataForWrite());
    DataOf(second).UnlockDocumentData();
    EXPECT_EQ(listener.count, 1);
    EXPECT_INTERNAL_ERROR(DataOf(second).GetConstGlobalData());

    Set(second, 6);
    EXPECT_EQ(listener.count, 2);
    DataOf(first).Refresh();
    EXPECT_EQ(ValueOf(first), 6);
    DataOf(second).RemoveListener(listener);
}

TEST_F(DocumentData, HaveAVersionForEachTimeThatTheyAreWritten) {
    CBatchDocumentData& data = DataOf(first);
    EXPECT_EQ(data.GetGlobalDataVersion(), 0);
    CEntireDocumentData& entire = first->EntireDocumentData();
    entire.Lock(false, {});
    EXPECT_EQ(data.GetGlobalDataVersion(), 0);
    entire.Lock(true, {});
    entire.Lock(true, {});
    EXPECT_EQ(data.GetGlobalDataVersion(), 1);
    entire.Unlock();
    entire.Unlock();
    EXPECT_FALSE(VObj::FileSystem::AccessFile(file));
    entire.Unlock();
    EXPECT_TRUE(VObj::FileSystem::AccessFile(file));
    Set(first, 1);
    EXPECT_EQ(data.GetGlobalDataVersion(), 2);
}

TEST_F(DocumentData, KnowThePagesThatTheyWereMadeFor) {
    CBatchDocumentData& data = DataOf(first);
    EXPECT_TRUE(data.AreGlobalDataPagesCurrent());
    Tests::AddPage(*first);
    const auto last = Tests::AddPage(*first);
    EXPECT_FALSE(data.AreGlobalDataPagesCurrent());
    data.LockDocumentData(true);
    data.UpdateGlobalDataPages();
    data.GetGlobalData()->SetLegacyValue(7);
    data.ResetGlobalData();
    EXPECT_EQ(ValueOf(first), 0);
    data.UnlockDocumentData();
    second->Synchronize();
    DataOf(second).Refresh();
    EXPECT_TRUE(DataOf(second).AreGlobalDataPagesCurrent());
    first->GetPages().MovePages({last}, nullptr);
    EXPECT_FALSE(data.AreGlobalDataPagesCurrent());
    EXPECT_FALSE(first->IsDocumentSynthesisCurrent());
}

TEST_F(DocumentData, AFailureCostsNobodyHisData) {
    Set(first, 5);
    DataOf(second).Refresh();
    {
        const Tests::CWarnings warnings;
        const std::string content = Tests::ReadText(file);
        Tests::WriteText(file, content.substr(0, content.size() / 2));
        EXPECT_EQ(ValueOf(Tests::OpenDocument(folder / u"document")), 0);
        EXPECT_THAT(warnings.texts, SizeIs(1));
        Set(second, 6);
    }
    // What could not be stored stays here until the next time, unless others have stored theirs.
    const auto store = [&] { Set(first, 7); };
    const auto check = [&](bool) {
        const int64_t stored = ValueOf(Tests::OpenDocument(folder / u"document"));
        EXPECT_TRUE(stored == 6 || stored == 7) << stored;
        DataOf(first).LockDocumentData(true);
        DataOf(first).UnlockDocumentData();
        EXPECT_EQ(ValueOf(Tests::OpenDocument(folder / u"document")), ValueOf(first));
    };
    Tests::ForEveryFailure([&] { Set(first, 6); }, store, check);
}

TEST_F(DocumentData, GoAlongWithACopy) {
    Set(first, 5);
    VObj::CPtr<IDocument> copy;
    second->Close();
    first->SaveCopyAs(folder / u"copy", nullptr, nullptr, &copy);
    EXPECT_EQ(copy->GetEntireDocumentData().GetSynthesisData()->GetGlobalData()->GetLegacyValue(), 5);
    copy->Close();
    EXPECT_EQ(ValueOf(Tests::OpenDocument(folder / u"copy")), 5);
}

}  // namespace
