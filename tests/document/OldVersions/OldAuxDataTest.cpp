#include "Document/OldVersions/OldAuxData.h"
#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Foundation/Serialization/MultiFileFile.h"
#include "support/Documents.h"
#include "support/Files.h"
#include "support/RecordWriter.h"
#include "support/Warnings.h"

#include <AuxInfo/IDocumentAuxData.h>

#include <VObj/Modules/ClassRegistry.h>

/// What PDF files say of their texts, as older versions kept it for the whole document.
namespace Kavari {
namespace {

using Tests::CRecordWriter;

class OldAuxData : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"document";
    const VObj::CUnicodeString oldPath = VObj::FileSystem::MergePath(path, u"auxData");
    const CGuidBasedIdentifier fileId = CGuidBasedIdentifier::Create();

    /// Two pages of the file and one of another.
    void SetUp() override {
        const auto document = Tests::CreateDocument(path);
        for (const int32_t pageIndex : {4, 5, -1}) {
            const auto page = Tests::AddPage(*document);
            Tests::LockPages({page});
            page->Edit([&](CBatchPageAttributes& record) {
                record.picture.auxData = pageIndex >= 0 ? CBatchPageAuxData{fileId, pageIndex} : CBatchPageAuxData();
            });
            Tests::UnlockPages({page});
        }
        document->Close();
        VObj::FileSystem::MakeDir(oldPath);
    }

    void WriteOldData(const VObj::CBytes& file) {
        CMultiFileFile container;
        container.Open(VObj::FileSystem::MergePath(oldPath, u"auxInfo.hdr"),
                       VObj::FileSystem::MergePath(oldPath, u"auxInfo.dat"), VObj::EOpen::UpdateOrCreate,
                       VeskTools::CBusyFileAccessSettings(0));
        const VObj::CBytes tables = CRecordWriter().Small(0).Put(1, fileId, 1, 9, 1, fileId, 7).Finish();
        container.WriteStream(VObj::CMemoryFile(tables), 0, true);
        container.WriteStream(VObj::CMemoryFile(file), 7, true);
        container.Close();
    }
    /// Says something of page 4 only.
    VObj::CBytes WriteFile() const {
        CBatchPageOldAuxDataSerializationInfo info;
        info.pageNumber = 4;
        const auto file = VObj::CreateObject<AuxInfo::IDocumentAuxData>(u"Brisca.DocumentAuxData");
        return CRecordWriter()
            .Small(0)
            .Put(1)
            .Object(&info)
            .Put(*file, *file->MakePageAuxData(4, 300, nullptr))
            .Finish();
    }
};

TEST_F(OldAuxData, GoesToItsPages) {
    WriteOldData(WriteFile());
    const Tests::CWarnings warnings;
    const auto document = Tests::OpenDocument(path);
    EXPECT_TRUE(warnings.texts.empty()) << warnings.texts.front();
    EXPECT_FALSE(VObj::FileSystem::AccessDir(oldPath));
    const auto pages = document->Pages().GetPages();
    Tests::LockPages(pages);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const auto stored = pages[i]->CopyItem<CBatchPageStorageAuxData>(TDocumentPageDataType::AuxData);
        ASSERT_EQ(static_cast<bool>(stored), i < 2);
        if (stored) {
            const auto file = stored->LoadAuxData(4);
            ASSERT_TRUE(file);
            EXPECT_EQ(file->HasPage(4), i == 0);
            EXPECT_TRUE(pages[i]->GetStorageAuxData());
        }
    }
    EXPECT_FALSE(pages[2]->GetStorageAuxData());
    Tests::UnlockPages(pages);
}

TEST_F(OldAuxData, StaysWhenItCannotBeRead) {
    WriteOldData({9, 9, 9});
    const Tests::CWarnings warnings;
    const auto document = Tests::OpenDocument(path);
    EXPECT_EQ(document->Pages().GetCount(), 3);
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_TRUE(VObj::FileSystem::AccessDir(oldPath));
}

TEST_F(OldAuxData, StaysWhenItCannotBeStored) {
    WriteOldData(WriteFile());
    VObj::FileSystem::MakeDir(VObj::FileSystem::MergePath(path, u"data/auxData.hdr"));  // where a file has to be
    const Tests::CWarnings warnings;
    const auto document = Tests::OpenDocument(path);
    EXPECT_FALSE(warnings.texts.empty());
    EXPECT_TRUE(VObj::FileSystem::AccessDir(oldPath));
}

}  // namespace
}  // namespace Kavari
