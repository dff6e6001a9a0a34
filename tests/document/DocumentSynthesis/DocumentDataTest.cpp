#include "Document/DocumentSynthesis/BatchDocumentData.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "engine/TextSamples.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/Files.h"
#include "support/Warnings.h"

#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/StyleNames.h>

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

TEST_F(DocumentData, NameTheStylesThatHostsAdd) {
    const auto styles = DataOf(first).GetGlobalData()->GetStyles();
    DataOf(first).LockDocumentData(true);
    styles->AddParagraphStyle({Tests::IdOf(1), u"", TextLayout::EStyleRole::Heading, 1, {}});
    DataOf(first).UnlockDocumentData();
    EXPECT_EQ(styles->GetAt(1).name, TextLayout::MakeStyleName(1));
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
    const std::string content = Tests::ReadText(file);
    for (const std::string& damaged : {content.substr(0, content.size() / 2), std::string(content.size(), '\0'),
                                       std::string(content.size(), '\x7F'), std::string(content.size(), '\xFF')}) {
        const Tests::CWarnings warnings;
        Tests::WriteText(file, damaged);
        EXPECT_EQ(ValueOf(Tests::OpenDocument(folder / u"document")), 0);
        EXPECT_THAT(warnings.texts, SizeIs(1));
        Set(second, 6);
    }
    for (std::size_t i = 0; i < content.size(); ++i) {
        SCOPED_TRACE("byte " + std::to_string(i));
        const Tests::CWarnings ignored;
        std::string damaged = content;
        damaged[i] = '\x7F';
        Tests::WriteText(file, damaged);
        EXPECT_NO_THROW(ValueOf(Tests::OpenDocument(folder / u"document")));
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

TEST_F(DocumentData, RememberDeletedStyles) {
    const auto remove = [](const VObj::CPtr<CBatch>& document, const char16_t* name) {
        DataOf(document).LockDocumentData(true);
        DataOf(document).GetDeletedStyles()->AddDeletedStyle(name);
        DataOf(document).UnlockDocumentData();
    };
    EXPECT_FALSE(DataOf(second).GetDeletedStyles()->IsStyleDeleted(u"Mine"));
    remove(first, u"Mine");
    remove(second, u"Yours");
    DataOf(first).LockDocumentData(false);
    const auto deleted = DataOf(first).GetConstDeletedStyles();
    EXPECT_TRUE(deleted->IsStyleDeleted(u"Mine") && deleted->IsStyleDeleted(u"Yours"));
    EXPECT_FALSE(deleted->IsStyleDeleted(u"mine"));
    DataOf(first).UnlockDocumentData();

    for (const std::string& damaged : {std::string("\0\1\0\0\0", 5), std::string("\1\0\0\0\0", 5)}) {
        const Tests::CWarnings warnings;
        Tests::WriteText(folder / u"document/docdata/delStyles.dat", damaged);
        EXPECT_FALSE(DataOf(Tests::OpenDocument(folder / u"document")).GetDeletedStyles()->IsStyleDeleted(u"Mine"));
        EXPECT_THAT(warnings.texts, SizeIs(1));
    }
    const Tests::CWarnings ignored;
    remove(second, u"Ours");
    EXPECT_TRUE(DataOf(Tests::OpenDocument(folder / u"document")).GetDeletedStyles()->IsStyleDeleted(u"Mine"));
}

/// A document that was synthesised by somebody who keeps something of groups of pages.
class SynthesisCache : public DocumentData {
protected:
    struct CGroup {
        int32_t key;
        uint32_t stream;
    };

    void Write(const std::vector<CGroup>& groups, uint32_t nextStream) const {
        VObj::CMemoryFile index;
        VObj::CArchive archive(index, VObj::CArchive::EDirection::Storing);
        archive.SerializeVersion(0);
        archive.Store(static_cast<int32_t>(groups.size()));
        for (const CGroup& group : groups) {
            archive.Store(group.key);
            archive.Store(VObj::CArray<int32_t>{1, 2});
            archive.Store(group.stream);
        }
        archive.Store(nextStream);
        archive.Close();
        VObj::FileSystem::MakeDir(folder / u"document/docdata");
        CMultiFileFile container;
        container.Open(folder / u"document/docdata/synCache.hdr", folder / u"document/docdata/synCache.dat",
                       VObj::EOpen::UpdateOrCreate, VeskTools::CBusyFileAccessSettings(0));
        container.WriteStream(index, 0, true);
        container.Close();
    }
    /// The keys of the groups, and what their properties are.
    static std::string Read(const VObj::CPtr<CBatch>& document) {
        std::string text;
        DataOf(document).LockDocumentData(false);
        CDocumentSynthesisCache& cache = DataOf(document).GetSynthesisCache();
        for (std::size_t i = 0; i < cache.GetGroups().size(); ++i) {
            text += std::to_string(cache.GetGroups()[i].key) + ":";
            for (const auto& name : cache.GetProperties(i).GetPropertyNames()) {
                text += VObj::ToUtf8(name) + " ";
            }
        }
        DataOf(document).UnlockDocumentData();
        return text;
    }
};

TEST_F(SynthesisCache, StaysUntilSynthesisBeginsAnew) {
    EXPECT_EQ(Read(first), "");
    Write({{7, 1}, {8, 3}}, 4);
    EXPECT_EQ(Read(first), "7:8:");
    DataOf(first).LockDocumentData(true);
    DataOf(first).GetSynthesisCache().GetProperties(1).SetProperty(u"found", VObj::Make<CCreatablePropertySet>());
    DataOf(first).UnlockDocumentData();
    EXPECT_EQ(Read(second), "7:8:found ");

    second->Close();
    VObj::CPtr<IDocument> copy;
    first->SaveCopyAs(folder / u"copy", nullptr, nullptr, &copy);
    copy->Close();
    DataOf(first).LockDocumentData(true);
    DataOf(first).ResetGlobalData();
    DataOf(first).UnlockDocumentData();
    EXPECT_EQ(Read(first), "");
    EXPECT_EQ(Read(Tests::OpenDocument(folder / u"copy")), "7:8:found ");
}

TEST_F(SynthesisCache, DamagedNumbersCostTheGroupsOnly) {
    for (const std::vector<CGroup>& groups : {std::vector<CGroup>{{7, 0}}, {{7, 1}, {8, 1}}, {{7, 4}}}) {
        Write(groups, 4);
        const Tests::CWarnings warnings;
        EXPECT_EQ(Read(first), "");
        EXPECT_THAT(warnings.texts, SizeIs(1));
        DataOf(first).LockDocumentData(true);
        DataOf(first).ResetGlobalData();
        DataOf(first).UnlockDocumentData();
        EXPECT_EQ(Read(first), "");
        EXPECT_THAT(warnings.texts, SizeIs(2));
    }
}

TEST_F(DocumentData, GoAlongWithACopy) {
    Set(first, 5);
    DataOf(first).LockDocumentData(true);
    DataOf(first).GetDeletedStyles()->AddDeletedStyle(u"Mine");
    DataOf(first).UnlockDocumentData();
    VObj::CPtr<IDocument> copy;
    second->Close();
    first->SaveCopyAs(folder / u"copy", nullptr, nullptr, &copy);
    EXPECT_EQ(copy->GetEntireDocumentData().GetSynthesisData()->GetGlobalData()->GetLegacyValue(), 5);
    copy->Close();
    const auto opened = Tests::OpenDocument(folder / u"copy");
    EXPECT_EQ(ValueOf(opened), 5);
    EXPECT_TRUE(DataOf(opened).GetDeletedStyles()->IsStyleDeleted(u"Mine"));
}

}  // namespace
