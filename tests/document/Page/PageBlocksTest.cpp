#include "Document/Page/OutOfDateBlocksChecker.h"
#include "Document/Page/StatisticsCalculator.h"
#include "Document/Read/RecognitionStatus.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/PageTexts.h"

#include <Kavari/IBlockTextAccess.h>

/// The blocks of a page with what was found in them.
namespace {

using namespace Kavari;
using Tests::AddBlock;
using Tests::AddTextBlock;
using Tests::BlockOf;
using Tests::IdOf;

class PageBlocks : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder.Path());
    const VObj::CPtr<CBatchPage> page = Tests::AddPage(*document);

    void SetUp() override {
        Tests::LockPages({page});
        AddTextBlock(*page, 1, u"th?ee w?rds here");
        AddBlock(*page, 2);
    }
    void TearDown() override {
        if (page->IsLockHeld()) {
            Tests::UnlockPages({page});
        }
    }
};

TEST_F(PageBlocks, AreCountedByTheCharactersOfTheirTexts) {
    page->GetTextStorage()->SetRecognizedText(IdOf(2), Tests::Recognized({{u"two"}, {u"lines", 0, 30}}),
                                              Synthesis::TParagraphExtraction::Normal);
    page->GetTextStorage()->SetRecognizedText(IdOf(3), Tests::Recognized({{u"in no block"}}),
                                              Synthesis::TParagraphExtraction::Normal);
    CStatisticsCalculator calculator(*page->GetLayout(), *page->GetTextStorage());
    calculator.Calculate();
    calculator.Calculate();
    const auto text = Tests::FindText(*page->GetTextStorage(), 2)->GetParagraphs();
    int32_t lineEnds = 0;
    int32_t length = 0;
    for (const auto& paragraph : text) {
        length += paragraph->GetLength();
        lineEnds += paragraph->GetLineCount() - 1;
    }
    EXPECT_EQ(calculator.GetCharCount(), 16 + length - lineEnds);
    EXPECT_EQ(calculator.GetSuspiciousCharCount(), 2);
    page->UpdateStatistics();
    EXPECT_EQ(page->GetCharCount(), calculator.GetCharCount());
}

TEST_F(PageBlocks, AreOutOfDateWhenTheyOrTheOptionsHaveChanged) {
    const auto isOutOfDate = [&](int number) { return BlockOf(*page, number).IsOutOfDate(); };
    page->UpdateOutOfDateBlocks();
    EXPECT_TRUE(isOutOfDate(1));  // without signatures nobody can tell
    EXPECT_TRUE(isOutOfDate(2));
    CLayoutSupport().SetOutOfDate(BlockOf(*page, 1), false);
    CBlocksRecognitionStatusExpert::UpdateSignatures({&BlockOf(*page, 1)}, &document->GetOptions());
    page->UpdateOutOfDateBlocks();
    EXPECT_FALSE(isOutOfDate(1));
    EXPECT_TRUE(isOutOfDate(2));

    BlockOf(*page, 1).SetRegion({{1, 1, 50, 50}});
    page->UpdateOutOfDateBlocks();
    EXPECT_TRUE(isOutOfDate(1));
    BlockOf(*page, 1).SetRegion({{10, 20, 300, 40}});
    page->UpdateOutOfDateBlocks();
    EXPECT_FALSE(isOutOfDate(1));
    MarkAllBlocksOutOfDate(*page->GetLayout());
    EXPECT_TRUE(isOutOfDate(1));

    page->UpdateOutOfDateBlocks();
    BlockOf(*page, 1).SetRegion({{1, 1, 50, 50}});
    Tests::UnlockPages({page});
    Tests::LockPages({page});
    page->UpdateOutOfDateBlocks();  // also when nobody has asked for the layout yet
    EXPECT_TRUE(isOutOfDate(1));
}

TEST_F(PageBlocks, GiveTheirTextsToWhoKnowsNoPages) {
    const auto access = VObj::CreateObject<IBlockTextAccess>(u"Kavari.BlockTextAccess");
    EXPECT_INTERNAL_ERROR(access->GetBlock());
    const VObj::CPtr<IBlock> text(&BlockOf(*page, 1));
    const VObj::CPtr<IBlock> barcode(&AddBlock(*page, 3, TBlockType::Barcode));
    page->GetTextStorage()->SetBarcodeText(IdOf(3), u"4711");
    Tests::UnlockPages({page});

    access->Attach(text, page, EPageLocking::ByEachCall);
    const auto found = access->GetText();
    EXPECT_FALSE(page->IsLockHeld());
    EXPECT_EQ(found->GetParagraphs().front()->text, u"th?ee w?rds here");
    EXPECT_FALSE(access->GetStructureElement());
    EXPECT_INTERNAL_ERROR(access->GetBarcodeText());
    access->Attach(barcode, page, EPageLocking::ByEachCall);
    EXPECT_EQ(access->GetBarcodeText()->GetText(), u"4711");
    EXPECT_INTERNAL_ERROR(access->GetText());
    access->Attach(barcode, page, EPageLocking::ByCaller);
    EXPECT_INTERNAL_ERROR(access->GetBarcodeText());
}

}  // namespace
