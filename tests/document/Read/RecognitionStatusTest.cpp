#include "Document/Read/RecognitionStatus.h"

#include "Document/Records/BatchPageAttributes.h"
#include "Layout/BlockFactory.h"
#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Layout.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <Kavari/IOcrOptions.h>
#include <Kavari/Layout/ITableBlock.h>
#include <Ocr/IRecognizerText.h>

#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Undo/UndoManager.h>

namespace Kavari {
namespace {

using testing::ElementsAre;
using CExpert = CBlocksRecognitionStatusExpert;

class RecognitionStatus : public testing::Test {
protected:
    RecognitionStatus() {
        Tests::ResetDefaultDocumentOptions();
        document = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    }

    VObj::CPtr<IDocumentOptions> document;
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();

    IBlock& Add(TBlockType type, VObj::CRect rect = {0, 0, 100, 50}) {
        const auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        block->SetRegion({rect});
        return layout->GetRootContainer().Add(*block);
    }
    static void SetText(IBlock& block, Ocr::ERecognitionStatus status) {
        const auto text = VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText");
        text->status = status;
        dynamic_cast<CTextBlock&>(block.AsTextBlock()).SetRecognizerText(text.Get());
    }
    /// Recognised, out of date.
    static std::pair<bool, bool> FlagsOf(const IBlock& block) { return {block.IsRecognized(), block.IsOutOfDate()}; }
};

constexpr std::pair Done(true, false);
constexpr std::pair Open(false, true);

TEST_F(RecognitionStatus, FollowsFromTheParts) {
    IBlock& read = Add(TBlockType::Text);
    SetText(read, Ocr::ERecognitionStatus::Recognized);
    IBlock& unread = Add(TBlockType::Text);
    IBlock& picture = Add(TBlockType::RasterPicture);
    IBlock& barcode = Add(TBlockType::Barcode);
    IBlock& group = Add(TBlockType::CheckmarkGroup);
    CExpert::UpdateRecognitionFlags({&read, &unread, &picture, &barcode, &group});
    EXPECT_EQ(FlagsOf(read), Done);
    EXPECT_EQ(FlagsOf(unread), Open);
    EXPECT_EQ(FlagsOf(picture), Done);
    EXPECT_EQ(FlagsOf(barcode), Open);
    EXPECT_EQ(FlagsOf(group), std::pair(false, false));
    barcode.AsBarcodeBlock().GetBarcodeText().AddNew();
    CExpert::UpdateRecognitionFlags({&barcode});
    EXPECT_EQ(FlagsOf(barcode), Done);

    EXPECT_INTERNAL_ERROR(CExpert::UpdateRecognitionFlags({}));
    const auto loose = CreateBlockImpl(TBlockType::Text, CGuidBasedIdentifier::Create());
    EXPECT_INTERNAL_ERROR(CExpert::UpdateRecognitionFlags({&read, loose.Get()}));
}

TEST_F(RecognitionStatus, ReachesWhatIsNested) {
    IBlock& text = Add(TBlockType::Text);
    const auto zone = CreateBlockImpl(TBlockType::HandwrittenZone, CGuidBasedIdentifier::Create());
    zone->SetRegion({{0, 0, 10, 10}});
    const IBlock& added = text.AsBlockCollection().Add(*zone);
    SetText(text, Ocr::ERecognitionStatus::Recognized);
    CExpert::UpdateRecognitionFlags({&text});
    EXPECT_EQ(FlagsOf(added), Done);
}

TEST_F(RecognitionStatus, SparesBlocksThatAreAsTheyWere) {
    IBlock& text = Add(TBlockType::Text);
    IBlock& separator = Add(TBlockType::Separator);
    const auto left = [&] {
        CExpert::CBlocks blocks{&text, &separator};
        CExpert::FilterBlocksToRecognize(blocks, document.Get());
        return blocks;
    };
    EXPECT_THAT(left(), ElementsAre(&text));
    SetText(text, Ocr::ERecognitionStatus::Recognized);
    CExpert::UpdateRecognitionFlags({&text});
    EXPECT_THAT(left(), ElementsAre(&text));

    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    CExpert::UpdateSignatures({&text}, document.Get());
    EXPECT_THAT(left(), ElementsAre());
    history->Undo();
    EXPECT_FALSE(history->CanUndo());
    EXPECT_THAT(left(), ElementsAre(&text));
    history->Redo();
    layout->ResetUndoManager();

    document->GetOcrOptions()->SetTextTypes({TTextType::Fax});
    EXPECT_THAT(left(), ElementsAre(&text));
    CExpert::CBlocks withoutOptions{&text};
    CExpert::FilterBlocksToRecognize(withoutOptions, nullptr);
    EXPECT_THAT(withoutOptions, ElementsAre());
    CExpert::UpdateSignatures({&text}, document.Get());
    EXPECT_THAT(left(), ElementsAre());
    text.SetRegion({{0, 0, 90, 50}});
    EXPECT_THAT(left(), ElementsAre(&text));
}

TEST_F(RecognitionStatus, LeavesTablesWholeWhereOnlyPicturesAreDone) {
    IBlock& table = Add(TBlockType::Table);
    table.AsTableBlock().GetVerticalSeparators().Add(50);
    table.AsTableBlock().GetCells().GetAt(0)->SetBlockType(TBlockType::RasterPicture);
    CExpert::UpdateRecognitionFlags({&table});
    CExpert::UpdateSignatures({&table}, document.Get());
    CExpert::CBlocks open{&table};
    CExpert::FilterBlocksToRecognize(open, document.Get());
    EXPECT_THAT(open, ElementsAre(&table));
}

TEST_F(RecognitionStatus, OfAPageEndsWithAnyChange) {
    const auto user = std::make_shared<const CBatchUser>(CBatchUser{u"user", u"computer", u"session"});
    const auto event = [&](int64_t time) { return CBatchEvent(user, VObj::CTime{time}); };
    const auto fingerprint = MakeRecognitionFingerprint(document);
    CBatchPageAttributes page;
    page.editEvent = event(1);
    page.recognitionEvent.event = event(2);
    page.recognitionEvent.firstValue = fingerprint.ocrOptions;
    page.recognitionEvent.secondValue = fingerprint.synthesisOptions;
    page.recognitionEvent.editEvent = page.editEvent;
    EXPECT_TRUE(IsPageRecognitionCurrent(fingerprint, page, u"session"));
    EXPECT_FALSE(IsPageRecognitionCurrent(fingerprint, page, u"another"));
    auto edited = page;
    edited.editEvent = event(3);
    EXPECT_FALSE(IsPageRecognitionCurrent(fingerprint, edited, u"session"));
    document->GetOcrOptions()->SetCellsCount(5);
    EXPECT_FALSE(IsPageRecognitionCurrent(MakeRecognitionFingerprint(document), page, u"session"));
    EXPECT_EQ(MakeRecognitionFingerprint(nullptr).ocrOptions, CPageHash{});
}

}  // namespace
}  // namespace Kavari
