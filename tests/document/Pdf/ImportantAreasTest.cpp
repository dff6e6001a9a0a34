#include "Document/DocumentSynthesis/PageDataSupplier.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/PageTexts.h"

#include <Kavari/Export/IExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/Layout/ITextBlock.h>

/// What exporters of images are told to keep legible.
namespace {

using namespace Kavari;

TEST(ImportantAreas, AreTheWordsOfTextBlocks) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder.Path());
    const auto page = Tests::AddPage(*document);
    Tests::LockPages({page});
    Tests::AddTextBlock(*page, 1, u"up");
    Tests::BlockOf(*page, 1).AsTextBlock().GetGraphicParams().SetRotation(TRotationType::Clockwise);
    Tests::AddTextBlock(*page, 2, u"two words");
    Tests::AddBlock(*page, 3);
    Tests::UnlockPages({page});

    const auto expectAreas = [](const VObj::CArray<Export::CImportantArea>& areas) {
        ASSERT_EQ(areas.size(), 3u);
        EXPECT_EQ(areas[0].rect, VObj::CRect({10, 40, 40, 60}));
        EXPECT_EQ(areas[1].rect, VObj::CRect({50, 40, 100, 60}));
        EXPECT_TRUE(areas[0].flag && areas[1].flag && !areas[2].flag);
    };
    expectAreas(document->GetProcessor().GetPdfMrcData(*page, nullptr, nullptr));

    const auto ask = [&] {
        const auto supplier = VObj::Make<CPageDataSupplier>(*document, CBatchPagesArray{page}, document->GetOptions());
        supplier->SupplyPage(page->GetId());
        EXPECT_TRUE(supplier->GetPageData(page->GetId())->GetTextStorage()->GetElements().empty());
        auto areas = supplier->GetImportantAreas(page->GetId());
        supplier->ReleasePage(page->GetId());
        return areas;
    };
    EXPECT_TRUE(ask().empty());
    document->GetOptions().GetExportOptions()->GetPdfOptions()->SetAttributes(
        {TPdfExportOptions::CollectPdfExportData});
    expectAreas(ask());
}

}  // namespace
