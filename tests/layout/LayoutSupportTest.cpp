/*
 * Checks block replacement, removal, recognition state and files through ILayoutSupport, the
 * search for a large rectangle in a region, and the signatures of blocks. The LayoutSupport
 * fixture gives each test a new layout, which Add fills with blocks. BlockSignatures builds on it
 * and compares signatures calculated before and after a change. It works on the default document
 * options, which outlive a test, so they are reset when the fixture is built and again at the end
 * of its tests.
 */
#include "Foundation/Messages.h"
#include "Layout/BlockFactory.h"
#include "Layout/BlockSignatureCalculator.h"
#include "Layout/Layout.h"
#include "Layout/LayoutSupport.h"
#include "Layout/MaxInscribedRectFinder.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/Files.h"

#include <Kavari/IOcrLanguage.h>
#include <Kavari/IOcrOptions.h>
#include <Kavari/ITextLanguage.h>
#include <Kavari/Layout/ITextBlock.h>
#include <TextLayout/ITextStorage.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

#include <random>

namespace Kavari {
namespace {

using enum TBlockType;

class LayoutSupport : public testing::Test {
protected:
    const VObj::CPtr<ILayoutSupport> support = VObj::CreateObject<ILayoutSupport>(u"Kavari.LayoutSupport");
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    // Refers into layout and is initialized from it, so it has to be declared after it.
    CContainerBlock& root = layout->GetRootContainer();

    // The region is set before the block joins its parent. The returned reference is the one the
    // parent gives back, which lets calls be nested to fill a group.
    static IBlock& Add(IBlockCollection& parent, TBlockType type, VObj::CRect rect = {0, 0, 10, 10}) {
        const auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        block->SetRegion({rect});
        return parent.Add(*block);
    }
};

TEST_F(LayoutSupport, PutsOtherBlocksInTheirPlace) {
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    Add(root, Text);
    IBlock& picture = Add(root, RasterPicture, {1, 1, 5, 5});
    Add(root, Text);
    // Taken after the three blocks are in, so the single Undo below has to take back the whole
    // conversion and nothing of the set-up.
    const VObj::CBytes before = VObj::StoredBytes(*layout);
    const IBlock& barcode = support->ConvertBlock(picture, Barcode);
    EXPECT_EQ(barcode.GetType(), Barcode);
    EXPECT_EQ(root.GetAt(1), &barcode);
    EXPECT_EQ(root.GetCount(), 3);
    EXPECT_EQ(barcode.GetRegion().GetBoundingRect(), (VObj::CRect{1, 1, 5, 5}));
    // The block at index 0 spans x from 0 to 10, and this one reaches 11. Its area is far smaller,
    // 11 against 100, yet ReplaceBlock has to refuse it; the root can't be replaced either. The
    // refused calls must leave nothing to undo, or the one Undo wouldn't restore the earlier
    // bytes.
    const auto large = CreateBlockImpl(Text, CGuidBasedIdentifier::Create());
    large->SetRegion({{0, 0, 11, 1}});
    EXPECT_INTERNAL_ERROR(support->ReplaceBlock(*root.GetAt(0), *large));
    EXPECT_INTERNAL_ERROR(support->ReplaceBlock(root, *large));
    history->Undo();
    EXPECT_EQ(VObj::StoredBytes(*layout), before);
    // The layout is a member of the fixture and outlives the local history, so it is detached
    // here.
    layout->ResetUndoManager();
}

TEST_F(LayoutSupport, RemovesBlocksAndEmptyGroups) {
    IBlockCollection& container = Add(root, Container).AsBlockCollection();
    Add(Add(container, SeparatorGroup).AsBlockCollection(), Separator);
    Add(container, Text);
    Add(root, Separator);
    // Takes the separator at the top and the one in the group. The SeparatorGroup is then empty
    // and has to go too, while the Container stays because it still holds a Text; removing that
    // empties the Container and then the root.
    support->RemoveBlocksOfType(*layout, Separator);
    EXPECT_EQ(GetLayoutBlockTypes(*layout), (VObj::CEnumSet<TBlockType>{Container, Text}));
    EXPECT_EQ(root.GetCount(), 1);
    support->RemoveBlocksOfType(*layout, Text);
    EXPECT_EQ(root.GetCount(), 0);
}

TEST_F(LayoutSupport, KnowsWhatRecognitionDid) {
    EXPECT_FALSE(support->HasSignificantBlocks(*layout));
    IBlock& text = Add(root, Text);
    EXPECT_TRUE(support->HasSignificantBlocks(*layout));
    // Sets a flag and a signature whose first byte is 1, so that the reset has something to clear
    // and the comparison with a default signature means something.
    support->SetRecognized(text, true);
    support->SetSignature(text, {{1}});
    EXPECT_EQ(ResetLayoutRecognition(*layout).size(), 2u);
    EXPECT_FALSE(text.IsRecognized());
    EXPECT_EQ(support->GetSignature(text), CBlockSignature());

    const auto storage = VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
    EXPECT_TRUE(support->GetBlockTexts(text.GetId(), *storage).empty());
}

TEST_F(LayoutSupport, KeepsLayoutsInFiles) {
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"blocks";
    Add(root, Text);
    support->SaveLayout(*layout, path);
    EXPECT_EQ(VObj::StoredBytes(*support->LoadLayout(path)), VObj::StoredBytes(*layout));
    // The CFile is a temporary that ends with this statement, before LoadLayout opens the path
    // again. One written byte has to be enough for the file to be rejected.
    VObj::CFile(path, VObj::EOpen::Update).Write("X", 1);
    EXPECT_RAISES(support->LoadLayout(path), ERR_KV_BAD_BLOCKS_FILE);
}

TEST(MaxInscribedRectFinder, FindsLargeRectangles) {
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    CMaxInscribedRectFinder finder;
    EXPECT_EQ(finder.GetInscribedRect(*region), VObj::CRect());
    // An L shape with a tie: the bar on top has 10 * 2 = 20, and the column through both parts, 2
    // wide and 10 high, has 20 as well. The bar is expected.
    region->SetRects({{0, 0, 10, 2}, {0, 2, 2, 10}});
    EXPECT_EQ(finder.GetInscribedRect(*region), (VObj::CRect{0, 0, 10, 2}));
    // One unit wider, the column has 3 * 10 = 30 and wins over 20. It crosses both rectangles, so
    // looking at them one by one, with 20 and 3 * 8 = 24, wouldn't find it.
    region->SetRects({{0, 0, 10, 2}, {0, 2, 3, 10}});
    EXPECT_EQ(finder.GetInscribedRect(*region), (VObj::CRect{0, 0, 3, 10}));
    // The area of the square is 10,000,000,000, more than 32 bits hold, so areas have to be
    // counted in 64 bits to beat the thin strip.
    region->SetRects({{0, 0, 100'000, 100'000}, {0, 0, 1, 100'001}});
    EXPECT_EQ(finder.GetInscribedRect(*region), (VObj::CRect{0, 0, 100'000, 100'000}));

    // Without a seed of its own the generator gives the same numbers in each run, so a failing
    // round can be repeated.
    std::mt19937 random;
    for (int round = 0; round < 300; ++round) {
        VObj::CArray<VObj::CRect> rects(1 + random() % 6);
        int64_t largest = 0;
        for (VObj::CRect& rect : rects) {
            // Left and top are 0 to 19, right and bottom 20 to 39. No rectangle is empty, and all
            // of them share the unit square from 19 to 20, so the region is in one piece.
            rect = {int(random() % 20), int(random() % 20), 20 + int(random() % 20), 20 + int(random() % 20)};
        }
        region->SetRects(rects);
        // The second factor is int64_t, which makes the whole product 64 bits wide.
        const auto areaOf = [](const VObj::CRect& rect) {
            return (rect.right - rect.left) * int64_t{rect.bottom - rect.top};
        };
        // Takes the region's own rectangles, each of which lies within it. The largest is only a
        // lower bound: the result may span several of them, so it is compared with "at least".
        for (const VObj::CRect& rect : region->GetRects()) {
            largest = std::max(largest, areaOf(rect));
        }
        const VObj::CRect found = finder.GetInscribedRect(*region);
        EXPECT_TRUE(region->IncludesRect(found));
        EXPECT_GE(areaOf(found), largest);
    }
}

class BlockSignatures : public LayoutSupport {
protected:
    IDocumentOptions& options = Tests::ResetDefaultDocumentOptions();

    // A new calculator for each call, so nothing it might hold from before a change can reach the
    // result after it.
    CBlockSignature Calculate(IBlock& block, EBlockSignature signature) {
        return CBlockSignatureCalculator(*layout, &options).Calculate(block, signature);
    }
    /// Which of the two signatures the change makes another one.
    std::pair<bool, bool> Changes(IBlock& block, const std::function<void()>& change) {
        const CBlockSignature primary = Calculate(block, EBlockSignature::Primary);
        const CBlockSignature secondary = Calculate(block, EBlockSignature::Secondary);
        // A second calculation without a change has to agree, or a difference found below would
        // prove nothing.
        EXPECT_EQ(Calculate(block, EBlockSignature::Primary), primary);
        change();
        return {Calculate(block, EBlockSignature::Primary) != primary,
                Calculate(block, EBlockSignature::Secondary) != secondary};
    }
};

TEST_F(BlockSignatures, ChangeWithWhatRecognitionDependsOn) {
    using Pair = std::pair<bool, bool>;
    ITextBlock& text = Add(root, Text).AsTextBlock();
    IBlock& barcode = Add(root, Barcode, {0, 0, 5, 5});
    // Changes add up from here on, and each call measures against the state just before it. The
    // text stays 9 by 9 for the lines that follow.
    EXPECT_EQ(Changes(text, [&] { text.SetRegion({{0, 0, 9, 9}}); }), Pair(true, false));
    EXPECT_EQ(Changes(text, [&] { text.SetColor(BlackColor); }), Pair(false, true));
    EXPECT_EQ(Changes(text, [&] { text.SetFlags(7); }), Pair(false, false));
    EXPECT_EQ(Changes(text, [&] { text.GetOcrOptions().SetCellsCount(9); }), Pair(false, true));
    EXPECT_EQ(Changes(text, [&] { text.GetGraphicParams().SetMirrored(true); }), Pair(false, true));
    // The text has its own count of 9 by now, and the document's options still have to make its
    // secondary signature another one. For the barcode they must not.
    EXPECT_EQ(Changes(text, [&] { options.GetOcrOptions()->SetCellsCount(5); }), Pair(false, true));
    EXPECT_EQ(Changes(barcode, [&] { options.GetOcrOptions()->SetCellsCount(6); }), Pair(false, false));
    EXPECT_EQ(Changes(barcode, [&] { Add(root, RasterPicture, {1, 1, 3, 3}); }), Pair(false, false));
    // The picture lies within the 9 by 9 text. Other blocks thus count for a text's primary
    // signature, while the barcode's stayed the same with a picture on top of it.
    EXPECT_EQ(Changes(text, [&] { Add(root, RasterPicture, {3, 3, 6, 6}); }), Pair(true, false));

    // Replaces the document's language by one with a single dictionary. The calls below show that
    // the kind of the dictionary counts, and that its path, /one or /other, doesn't.
    const auto setDictionary = [&](TLanguageDictionaryKind kind, VObj::CUnicodeStringView path) {
        const auto language = VObj::CreateObject<ITextLanguage>(u"TextLanguage");
        language->SetLanguages({{u"English", 0x0409, u"abc", {{kind, VObj::CUnicodeString(path)}}}});
        const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
        options.GetOcrOptions()->SetLanguage(*creator->CreateFromTextLanguage(language));
    };
    using enum TLanguageDictionaryKind;
    EXPECT_EQ(Changes(text, [&] { setDictionary(User, u"/one"); }), Pair(false, true));
    EXPECT_EQ(Changes(text, [&] { setDictionary(User, u"/other"); }), Pair(false, false));
    EXPECT_EQ(Changes(text, [&] { setDictionary(WordList, u"/one"); }), Pair(false, true));
    EXPECT_EQ(Changes(text, [&] { setDictionary(WordList, u"/other"); }), Pair(false, false));
    EXPECT_EQ(Changes(text, [&] { setDictionary(Standard, u""); }), Pair(false, true));
    Tests::ResetDefaultDocumentOptions();
}

/// They are stored with the blocks. With others, pages that people have corrected would be read again.
TEST_F(BlockSignatures, StayAsTheyWereWhenRecordsGetNewVersions) {
    const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
    const auto language = VObj::CreateObject<ITextLanguage>(u"TextLanguage");
    language->SetLanguages({{u"English", 0x0409, u"abc", {{TLanguageDictionaryKind::User, u"/one"}}}});
    // Packs the first three bytes into one number, the first one highest: b0, 88 and 1e give
    // 0xb0881e. That is enough to notice another hash.
    const auto startOf = [&](IBlock& block) {
        const auto hash = Calculate(block, EBlockSignature::Secondary).bytes;
        return hash[0] << 16 | hash[1] << 8 | hash[2];
    };
    ITextBlock& text = Add(root, Text).AsTextBlock();
    EXPECT_EQ(startOf(text), 0xb0881e);
    options.GetOcrOptions()->SetLanguage(*creator->CreateFromTextLanguage(language));
    EXPECT_EQ(startOf(text), 0xe741cd);
    // These three settings are checked by one value, on top of the language set before. The
    // expected numbers hold only for this order of steps.
    text.GetOcrOptions().SetCellsCount(9);
    text.GetObjectsExtractionOptions().SetXInfoMode(TObjectsExtractionXInfoMode::OnlyXInfo);
    text.GetTextBlockOptions().SetSkewCorrectionMode(TSkewCorrectionMode::Never);
    EXPECT_EQ(startOf(text), 0xfa7fdf);
    EXPECT_EQ(startOf(Add(root, Barcode)), 0xfa0e82);
    EXPECT_EQ(startOf(Add(root, Checkmark)), 0xd5e7d1);
    Tests::ResetDefaultDocumentOptions();
}

}  // namespace
}  // namespace Kavari
