#include "support/Documents.h"

#include "support/Expect.h"
#include "support/Files.h"
#include "support/Warnings.h"

namespace {

using namespace Kavari;
using Tests::CTestFolder;
using Tests::OpenDocument;
namespace FileSystem = VObj::FileSystem;

/// Leaves a closed document with one page; answers the path of the page's scan.
VObj::CUnicodeString MakeDocumentWithScan(const CTestFolder& folder) {
    Tests::WriteText(folder / u"scan.tif", "pixels");
    const auto document = Tests::CreateDocument(folder / u"document");
    CBatchLock lock(*document);
    CPageCreateData data;
    data.sourceImage.id =
        document->ChangeSourceImages().AddFileCopy(folder / u"scan.tif", {}, false, ESourceFile::Copy);
    data.sourceImage.pageIndex = 0;
    document->Pages().CreatePage({}, data);
    lock.Unlock();
    const VObj::CUnicodeString path = document->GetSourceImages().GetFilePath(data.sourceImage.id);
    document->Close();
    return path;
}

/// The scan is all that is left of a page that only the header knew.
TEST(BatchRepair, NeverCostsAScan) {
    const CTestFolder folder;
    const VObj::CUnicodeString scan = MakeDocumentWithScan(folder);
    const std::string header = Tests::ReadText(folder / u"document/header.bin");
    Tests::WriteText(folder / u"document/header.bin", header.substr(0, header.size() - 1));
    FileSystem::Remove(folder / u"document/header.copy");
    const Tests::CWarnings expected;
    for (int i = 0; i < 2; ++i) {
        const auto document = OpenDocument(folder / u"document");
        document->GetPages().DeletePages(document->GetPages().GetAllPages());
        document->Close();
        EXPECT_TRUE(FileSystem::AccessFile(scan)) << i;
    }
    EXPECT_FALSE(expected.texts.empty());
}

/// Whatever goes wrong then.
TEST(BatchFlushing, LeavesADocumentAloneThatOthersHaveOpen) {
    const CTestFolder folder;
    const auto other = Tests::CreateDocument(folder / u"document");
    Tests::SetLabel(Tests::AddPage(*other), u"theirs");
    const auto document = Tests::MakeDocument();
    document->SetFlushingPolicy(TFlushingPolicy::InMemory);
    document->Create(folder / u"document");
    EXPECT_RAISES(document->SetFlushingPolicy(TFlushingPolicy::OnDisk), ERR_KV_BATCH_FOLDER_CONCURENTLY_ACCESSED);
    EXPECT_EQ(Tests::LabelsOf(*OpenDocument(folder / u"document")), "1:theirs");
}

}  // namespace
