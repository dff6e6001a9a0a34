#include "support/Expect.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include "Document/Pages/PageLocks.h"
#include "Document/Read/DocumentPageTechDataAccess.h"
#include "Document/Read/RecognitionStatus.h"

namespace Kavari {
namespace {

TEST(PageTechData, ComesBackAsItWasGiven) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder / u"document");
    const auto page = Tests::AddPage(*document);
    {
        const CBatchPagesLock lock(*page);
        Tests::AddTextBlock(*page, 1, u"one");
        Tests::AddTextBlock(*page, 2, u"two");
    }
    const auto access = VObj::CreateObject<IDocumentPageTechDataAccess>(u"Kavari.DocumentPageTechDataAccess");
    CPageTechData data = access->GetTechData(*page);
    EXPECT_EQ(data.layout->root->children.size(), 2u);
    EXPECT_EQ(Tests::TextOf(*data.texts, 2), "two");
    data.layout->root->children.pop_back();
    EXPECT_EQ(Tests::TextsOf(*page), "one+two");
    access->SetTechData(*page, data);
    EXPECT_EQ(Tests::TextsOf(*page), "one");
    EXPECT_FALSE(page->IsLocked());
    {
        const CBatchPagesLock lock(*page);
        CBlocksRecognitionStatusExpert::CBlocks blocks{&Tests::BlockOf(*page, 1)};
        CBlocksRecognitionStatusExpert::FilterBlocksToRecognize(blocks, &document->GetOptions());
        EXPECT_THAT(blocks, testing::IsEmpty());  // what somebody has corrected is not read over
    }

    CTextVariantsStorageSupplier supplier(page);
    {
        const CBatchPagesLock lock(*page);
        EXPECT_TRUE(supplier.GetTextVariantsStorage());
    }
    document->GetPages().DeletePages({page});
    EXPECT_INTERNAL_ERROR(supplier.GetTextVariantsStorage());
}

}  // namespace
}  // namespace Kavari
