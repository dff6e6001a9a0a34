/*
 * Tests the translation of a layout into the one that the DocumentProcessing component works on,
 * called the peer here, and back again. A test builds blocks under the root and makes the peer
 * from them; many then edit the peer as analysis would and translate it back into the same layout.
 * What a block keeps on the way back depends on its identifier, its kind and the properties that
 * its peer carries. The last tests cover the search for peers by kind and the objects through
 * which other modules translate.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Layout.h"
#include "Layout/Tables/TableBlock.h"
#include "Layout/Translators/DPLayoutIterator.h"
#include "Layout/Translators/DPToEngineLayoutTranslator.h"
#include "Layout/Translators/EngineToDPLayoutTranslator.h"
#include "Options/Translators/RecognitionValues.h"
#include "support/Expect.h"

#include <Kavari/IBarcodeBlockOptions.h>
#include <Kavari/ILayoutOptions.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/ILayoutTranslators.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using enum TBlockType;
namespace DP = DocumentProcessing;

struct TranslatedBlocks : testing::Test {
    const VObj::CPtr<CLayout> layout = VObj::As<CLayout>(VObj::CreateObject<ILayout>(u"Kavari.Layout"));
    CContainerBlock& root = layout->GetRootContainer();
    const VObj::CPtr<IDocumentOptions> options = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");

    TranslatedBlocks() { root.SetRegion({{0, 0, 100, 100}}); }

    CBlockImpl& Add(TBlockType type, const VObj::CRect& rect = {10, 10, 50, 50}) { return AddTo(root, type, rect); }
    // Attaches the block itself at the end of the group, so the returned reference outlives the
    // local pointer and children have the order of the calls.
    static CBlockImpl& AddTo(CContainerBlock& group, TBlockType type, const VObj::CRect& rect) {
        const auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        block->SetRegion({rect});
        group.Attach(block, group.GetCount());
        return *block;
    }
    // Hands over the fixture's own document options, so a test changes those and then calls this.
    // Send uses default settings without any options.
    CEngineToDPLayoutTranslator::CSettings WithOptions() const {
        return {.documentOptions = options,
                .debugOptions = VObj::CreateObject<IDocumentDebugOptions>(u"Kavari.DocumentDebugOptions")};
    }
    VObj::CPtr<DP::ILayout> Send() { return CEngineToDPLayoutTranslator({}).Run(*layout); }
    // The reference cast throws std::bad_cast if the child is not a text, so a wrong order of
    // children shows at once.
    static DP::ITextBlock& TextAt(const DP::ILayout& peer, std::size_t index) {
        return dynamic_cast<DP::ITextBlock&>(*peer.root->children[index]);
    }
    // Makes a peer look recognized. The text carries the identifier of its block, by which a test
    // can tell later whose text has arrived.
    static void Read(DP::ITextBlock& text) {
        text.text->status = Ocr::ERecognitionStatus::Recognized;
        text.text->textId = text.id;
    }
};

TEST_F(TranslatedBlocks, AreReadWithTheirOwnOptionsOverThoseOfTheDocument) {
    // The first text sets nothing itself and so shows the document's values, 3 and Greek. The
    // second has 7 and Thai, which win over them.
    ITextBlock& plain = Add(Text).AsTextBlock();
    ITextBlock& special = Add(Text).AsTextBlock();
    special.GetOcrOptions().SetCellsCount(7);
    special.SetTextGraphicsType(TTextGraphicsType::Thai);
    CBlockImpl& table = Add(Table);
    CBlockImpl& barcode = Add(Barcode);
    barcode.AsBarcodeBlock().SetBarcodeType(TBarcodeType::Aztec);
    options->GetOcrOptions()->SetCellsCount(3);
    options->GetObjectsExtractionOptions()->SetTextGraphicsType(TTextGraphicsType::Greek);

    CEngineToDPLayoutTranslator translator(WithOptions());
    const auto peer = translator.Run(*layout);
    const DP::ITextBlock& plainPeer = TextAt(*peer, 0);
    const DP::ITextBlock& specialPeer = TextAt(*peer, 1);
    EXPECT_EQ(translator.FindTranslatedBlock(plain), &plainPeer);
    EXPECT_EQ(translator.FindSourceBlock(specialPeer), &special);
    EXPECT_EQ(plainPeer.recognizerParams.cellsCount, 3);
    EXPECT_EQ(specialPeer.recognizerParams.cellsCount, 7);
    EXPECT_EQ(plainPeer.extractionParams.textGraphicsType, ToComponentTextGraphics(TTextGraphicsType::Greek));
    EXPECT_EQ(specialPeer.extractionParams.textGraphicsType, ToComponentTextGraphics(TTextGraphicsType::Thai));
    EXPECT_NE(plainPeer.textParams.skewCorrection, TSkewCorrectionMode::Never);
    // A cell is a text too, but unlike the plain one it has its skew correction switched off.
    const auto* const cell = dynamic_cast<DP::ITextBlock*>(translator.FindTranslatedBlock(table.GetNested(0)));
    EXPECT_EQ(cell->textParams.skewCorrection, TSkewCorrectionMode::Never);
    const auto* const barcodePeer = dynamic_cast<DP::IBarcodeBlock*>(translator.FindTranslatedBlock(barcode));
    EXPECT_TRUE(barcodePeer->params.kinds.Has(Barcodes::TBarcodeKind::Aztec));
    EXPECT_FALSE(barcodePeer->params.kinds.Has(Barcodes::TBarcodeKind::QRCode));

    // Nothing but what is known of the block itself
    CEngineToDPLayoutTranslator::CSettings withoutOptions = WithOptions();
    // Even the 7 set on the block itself is left out now, and the recognizer's defaults remain.
    // The type of text graphics still comes through.
    withoutOptions.translatesTextOptions = false;
    const auto bare = CEngineToDPLayoutTranslator(withoutOptions).Run(*layout);
    EXPECT_EQ(TextAt(*bare, 1).recognizerParams, Recognizer::CRecognizerParams());
    EXPECT_EQ(TextAt(*bare, 1).extractionParams.textGraphicsType, ToComponentTextGraphics(TTextGraphicsType::Thai));
}

TEST_F(TranslatedBlocks, AreNumberedInTheUsersOrder) {
    Add(Separator);
    AddTo(dynamic_cast<CContainerBlock&>(Add(Container)), Text, {10, 10, 50, 50});
    Add(Table);
    Add(Text);
    // Lists the numbers of the root, the separator, the text in the container, the table, its cell
    // and the last text. The container's own number is not looked at.
    const auto numbersOf = [&](const CEngineToDPLayoutTranslator::CSettings& settings) {
        const auto peer = CEngineToDPLayoutTranslator(settings).Run(*layout);
        const auto& blocks = peer->root->children;
        const auto& table = dynamic_cast<DP::ITableBlock&>(*blocks[2]);
        return std::vector{peer->root->order,
                           blocks[0]->order,
                           dynamic_cast<DP::IBlockGroup&>(*blocks[1]).children[0]->order,
                           blocks[2]->order,
                           table.GetCells()[0].content->order,
                           blocks[3]->order};
    };
    // Here -1 means no number. The text inside the container is counted between its outer
    // neighbours as 1, while the root and the table's cell are not counted.
    const std::vector numbered{-1, 0, 1, 2, -1, 3};
    EXPECT_EQ(numbersOf({}), numbered);
    // Options that lack the attribute switch numbering off for all six. Below, the attribute set
    // on the layout itself outweighs them and brings the numbers back.
    options->GetLayoutOptions()->SetAttributes({});
    EXPECT_EQ(numbersOf(WithOptions()), std::vector(6, -1));
    COptionalEnumSet<TLayoutOptions> attributes;
    attributes.Specify(TLayoutOptions::SaveUserBlocksOrder, true);
    layout->GetLayoutOptions().SetAttributes(attributes);
    EXPECT_EQ(numbersOf(WithOptions()), numbered);
}

TEST_F(TranslatedBlocks, StayWhereTheComponentHasNoSuchKind) {
    CBlockImpl& area = Add(AutoAnalysis);
    // Held by a pointer, as the block is asked for its layout after it has been taken out.
    const VObj::CPtr<CBlockImpl> custom(&Add(Custom));
    const CBlockImpl& text = Add(Text);
    CEngineToDPLayoutTranslator translator({});
    const auto peer = translator.Run(*layout);
    ASSERT_EQ(peer->root->children.size(), 1u);
    // The area gets no peer. The translator gives its region separately, as the very object that
    // the block holds.
    EXPECT_EQ(translator.GetAutoAnalysisRegions().at(&area).Get(), &area.GetRegion());
    EXPECT_EQ(translator.FindTranslatedBlock(*custom), nullptr);

    // Blocks without a peer come after the one that has a peer, so the text moves to the front.
    // The custom block stays because it is named here; the next run names none and drops it.
    CDPToEngineLayoutTranslator({.keptBlocks = {custom->GetId()}}).Run(*peer, *layout);
    ASSERT_EQ(root.GetCount(), 3);
    EXPECT_EQ(root.GetAt(0), &text);
    EXPECT_EQ(root.GetAt(1), &area);
    EXPECT_EQ(root.GetAt(2), custom.Get());
    CDPToEngineLayoutTranslator({}).Run(*peer, *layout);
    EXPECT_EQ(custom->GetLayout(), nullptr);

    // One that its host has yet to place doesn't keep the others from being read.
    const CBlockImpl& placeless = Add(Text, {});
    // The new block has an empty region and so gets no peer. Unlike the custom block it survives
    // the way back without being named.
    const auto placed = Send();
    EXPECT_EQ(placed->root->children.size(), 1u);
    CDPToEngineLayoutTranslator({}).Run(*placed, *layout);
    EXPECT_EQ(placeless.GetLayout(), layout.Get());
}

TEST_F(TranslatedBlocks, KeepNumbersThatTheComponentDoesNotKnow) {
    IRasterPictureBlock& picture = Add(RasterPicture).AsRasterPictureBlock();
    picture.SetPictureAttribute2(7);
    picture.SetLayer(static_cast<TBlockLayer>(9));
    IBarcodeBlock& barcode = Add(Barcode).AsBarcodeBlock();
    barcode.SetBarcodeType(static_cast<TBarcodeType>(99));
    ICheckmarkBlock& mark = Add(Checkmark).AsCheckmarkBlock();
    mark.SetCheckmarkState(static_cast<TCheckmarkState>(5));
    Add(Text).AsTextBlock().SetTextGraphicsType(static_cast<TTextGraphicsType>(99));
    const auto peer = CEngineToDPLayoutTranslator(WithOptions()).Run(*layout);
    const auto& blocks = peer->root->children;
    // The peer holds -1 and 3 in place of the numbers 7 and 5. These substitutes must not
    // overwrite the user's numbers on the way back.
    EXPECT_EQ(dynamic_cast<DP::IRasterPictureBlock&>(*blocks[0]).attributeB, -1);
    auto& markPeer = dynamic_cast<DP::ICheckmarkBlock&>(*blocks[2]);
    EXPECT_EQ(markPeer.state, 3);

    // The one value changed in the peer, and so the one that is read back: 3 has become 1, which
    // means checked. The numbers 7, 9 and 99 stay as they were.
    markPeer.state = 1;
    CDPToEngineLayoutTranslator({}).Run(*peer, *layout);
    EXPECT_EQ(picture.GetPictureAttribute2(), 7);
    EXPECT_EQ(picture.GetLayer(), static_cast<TBlockLayer>(9));
    EXPECT_EQ(barcode.GetBarcodeType(), static_cast<TBarcodeType>(99));
    EXPECT_EQ(mark.GetCheckmarkState(), TCheckmarkState::Checked);
}

/// What analysis does: it divides texts, makes other kinds of them and puts them elsewhere.
TEST_F(TranslatedBlocks, KeepTheirSettingsWhateverAnalysisMakesOfThem) {
    const VObj::CPtr<CBlockImpl> divided(&Add(Text));
    const VObj::CPtr<CBlockImpl> moved(&Add(Text));
    const VObj::CPtr<CBlockImpl> changed(&Add(Text));
    divided->AsTextBlock().GetOcrOptions().SetCellsCount(5);
    const auto peer = Send();
    auto& children = peer->root->children;

    // The first gives its place to two parts, one of which has no identifier yet.
    const auto part = VObj::CreateObject<DP::ITextBlock>(u"DocumentProcessing.TextBlock");
    part->region = children[0]->region;
    // Neither part has the identifier of the text it comes from, so the settings of that text have
    // to travel with these properties.
    part->properties = children[0]->properties;
    const auto otherPart = VObj::CreateObject<DP::ITextBlock>(u"DocumentProcessing.TextBlock");
    otherPart->id = VObj::CGuid::Create();
    otherPart->region = children[0]->region;
    otherPart->properties = children[0]->properties;
    const auto group = VObj::CreateObject<DP::IContainerBlock>(u"DocumentProcessing.ContainerBlock");
    group->id = VObj::CGuid::Create();
    group->region = peer->root->region;
    group->children = {children[1]};
    const auto picture = VObj::CreateObject<DP::IRasterPictureBlock>(u"DocumentProcessing.RasterPictureBlock");
    // The same identifier under another kind. The result must be a picture that has the identifier
    // of the former text.
    picture->id = children[2]->id;
    picture->region = children[2]->region;
    children = {part, otherPart, group, picture};

    // The parts draw on two sources. The cell count 5 was set on the divided text and beats the 9
    // given here, while the speed mode was not set there and comes from these options.
    options->GetOcrOptions()->SetCellsCount(9);
    options->GetOcrOptions()->SetSpeedQualityMode(TOcrSpeedQualityMode::Fast);
    CDPToEngineLayoutTranslator translator({.prototypes = options});
    translator.Run(*peer, *layout);
    ASSERT_EQ(root.GetCount(), 4);
    EXPECT_EQ(divided->GetLayout(), nullptr);
    for (const int32_t index : {0, 1}) {
        const INullableOcrOptions& own = root.GetAt(index)->AsTextBlock().GetOcrOptions();
        EXPECT_EQ(own.GetCellsCount(), 5);
        EXPECT_EQ(own.GetSpeedQualityMode(), TOcrSpeedQualityMode::Fast);
    }
    // This part came without an identifier, so it has to be given one on the way back.
    EXPECT_FALSE(root.GetAt(0)->GetId().IsNull());
    EXPECT_EQ(root.GetAt(1)->GetId().Guid(), otherPart->id);
    // The same object as before, not a copy. A new parent alone does not count as a change, so it
    // is missing from the changed identifiers below.
    EXPECT_EQ(root.GetAt(2)->AsBlockCollection().GetAt(0), moved.Get());
    EXPECT_EQ(root.GetAt(3)->GetType(), RasterPicture);
    EXPECT_EQ(root.GetAt(3)->GetId(), changed->GetId());
    EXPECT_FALSE(translator.GetChangedBlockIds().contains(moved->GetId()));
    EXPECT_TRUE(translator.GetChangedBlockIds().contains(root.GetAt(0)->GetId()));
}

TEST_F(TranslatedBlocks, TakeTheirTextsWhereTheyAreNew) {
    CBlockImpl& same = Add(Text);
    CBlockImpl& table = Add(Table, {0, 0, 90, 90});
    table.AsTableBlock().GetVerticalSeparators().Add(30);
    const auto peer = Send();
    auto& peerTable = dynamic_cast<DP::ITableBlock&>(*peer->root->children[1]);
    // One of the cells is another one now.
    peerTable.GetCell(1, 0).content->id = VObj::CGuid::Create();
    // All three texts have results now, so which of them are taken over is decided by the
    // translator's settings and not by the peer.
    Read(TextAt(*peer, 0));
    for (const int32_t column : {0, 1}) {
        Read(dynamic_cast<DP::ITextBlock&>(*peerTable.GetCell(column, 0).content));
    }
    const VObj::CPtr<CBlockImpl> keptCell(&table.GetNested(0));

    // With this setting, texts that the layout knows already are left without results. The second
    // cell has a new identifier, so it gets its text and is listed as changed together with its
    // table.
    CDPToEngineLayoutTranslator translator({.refreshesAllTexts = false});
    translator.Run(*peer, *layout);
    EXPECT_EQ(same.AsTextBlock().GetRecognizerText(), nullptr);
    EXPECT_EQ(&table.GetNested(0), keptCell.Get());
    EXPECT_EQ(table.GetNested(0).AsTextBlock().GetRecognizerText(), nullptr);
    const Ocr::IRecognizerText* const text = table.GetNested(1).AsTextBlock().GetRecognizerText();
    ASSERT_NE(text, nullptr);
    EXPECT_EQ(text->textId, table.GetNested(1).GetId().Guid());
    EXPECT_EQ(translator.GetChangedBlockIds(),
              (CDPToEngineLayoutTranslator::CBlockIds{table.GetId(), table.GetNested(1).GetId()}));

    // The default is to refresh all texts, so the block that was passed over above gets its text
    // now.
    CDPToEngineLayoutTranslator({}).Run(*peer, *layout);
    EXPECT_NE(same.AsTextBlock().GetRecognizerText(), nullptr);
}

TEST_F(TranslatedBlocks, AreFoundByKind) {
    AddTo(dynamic_cast<CContainerBlock&>(Add(Container)), Text, {10, 10, 50, 50});
    Add(Table);
    Add(Barcode);
    const auto peer = Send();
    const auto& blocks = peer->root->children;
    const auto& group = dynamic_cast<DP::IBlockGroup&>(*blocks[0]);
    const auto& cell = dynamic_cast<DP::ITableBlock&>(*blocks[1]).GetCells()[0].content;
    using enum TDPLayoutFlags;
    using CBlocks = CDPLayoutIterator::CBlocks;
    // The flags are of two sorts, kinds to collect and places to enter. A search needs at least
    // one kind: places alone find nothing.
    const auto find = [&](VObj::CEnumSet<TDPLayoutFlags> wanted) {
        return CDPLayoutIterator(wanted).CollectBlocks(*peer->root);
    };
    const VObj::CEnumSet<TDPLayoutFlags> everywhere{IntoContainers, IntoCheckmarkGroups, IntoSeparatorGroups,
                                                    IntoTableCells};
    EXPECT_EQ(find(everywhere), CBlocks());
    // A block comes before what lies inside it, and siblings keep their order: root, container,
    // its text, table, its cell, barcode.
    EXPECT_EQ(find(VObj::CEnumSet<TDPLayoutFlags>::All()),
              (CBlocks{peer->root, blocks[0], group.children[0], blocks[1], cell, blocks[2]}));
    // The flag is written in full because Text is also a name in TBlockType, which the fixture's
    // helpers take.
    EXPECT_EQ(find(VObj::CEnumSet<TDPLayoutFlags>(everywhere).Add(TDPLayoutFlags::Text)),
              (CBlocks{group.children[0], cell}));
    // Without IntoTableCells the search does not enter the table, so the text in its cell is not
    // found.
    EXPECT_EQ(find({TDPLayoutFlags::Text, IntoContainers}), (CBlocks{group.children[0]}));
}

TEST_F(TranslatedBlocks, AreTranslatedForOtherModules) {
    using namespace LayoutTranslate;
    CBlockImpl& text = Add(Text);
    const auto there =
        VObj::CreateObject<IKavariToDocumentProcessing>(u"Kavari.LayoutTranslate.KavariToDocumentProcessing");
    const auto back =
        VObj::CreateObject<IDocumentProcessingToKavari>(u"Kavari.LayoutTranslate.DocumentProcessingToKavari");
    // Both objects answer from their latest translation, so asking before there has been one is
    // refused.
    EXPECT_INTERNAL_ERROR(there->GetResultLayout());
    EXPECT_INTERNAL_ERROR(back->AreAllBlocksNew());

    const auto params = VObj::CreateObject<Recognizer::IRecognizerParams>(u"RecognizerParams");
    params->values.cellsCount = 4;
    there->SetRecognizerParams(params);
    const auto peer = there->Translate(*layout);
    EXPECT_EQ(TextAt(*peer, 0).recognizerParams.cellsCount, 4);
    EXPECT_EQ(there->GetSourceLayout().Get(), layout.Get());
    EXPECT_EQ(there->FindSiblingBlock(text), peer->root->children[0].Get());

    const auto other = VObj::CreateObject<ILayout>(u"Kavari.Layout");
    // The other layout is empty, so all blocks are new there. They take the identifiers of their
    // peers, and the second run into the same layout no longer counts them all as new.
    back->Translate(*peer, *other);
    EXPECT_TRUE(back->AreAllBlocksNew());
    EXPECT_EQ(back->FindOwnBlock(*peer->root->children[0])->GetId(), text.GetId());
    back->Translate(*peer, *other);
    EXPECT_FALSE(back->AreAllBlocksNew());
}

}  // namespace
}  // namespace Kavari
