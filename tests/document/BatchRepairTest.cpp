#include "support/Documents.h"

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

}  // namespace
