/*
 * Tests the kinds of blocks, mostly by walking through the table of fields in BlockFields.h. The
 * fixture joins a layout to an undo manager, Add puts a new block into that layout, and
 * ForEachKind repeats a test for the kinds it covers. The first tests ask of each field that a
 * change is announced once, can be undone and redone, and survives storing. The later ones look at
 * single kinds: older records, recognized texts, casts, limits, checkmarks and barcodes.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "layout/BlockFields.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/Warnings.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

namespace Kavari {
namespace {

using enum TBlockType;

class BlockKinds : public testing::Test {
protected:
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    // Declared after the layout and therefore destroyed before it, which is why the destructor
    // first detaches the layout.
    const VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();

    BlockKinds() { layout->SetUndoManager(history.Get()); }
    ~BlockKinds() override { layout->ResetUndoManager(); }

    /// One in the layout, in front of all others.
    CBlockImpl& Add(TBlockType type) {
        // Each block gets an id of its own, by which tests find it again after an undo or a copy.
        const auto made = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        // Done before the block enters the layout, so that the region comes with the insertion.
        made->SetRegion({{0, 0, 9, 9}});
        // A zone lives inside a text block, so a new one is added to hold it. The inner call takes
        // the other path, which ends the recursion.
        if (type == HandwrittenZone) {
            return GetImpl(Add(Text).AsBlockCollection().Add(*made));
        }
        return GetImpl(layout->GetRootContainer().InsertAt(*made, 0));
    }
    template <class Test>
    static void ForEachKind(Test&& test) {
        // All() returns a temporary set, so Remove affects this walk alone. Tables are not covered
        // by tests that use it.
        VObj::CEnumSet<TBlockType>::All().Remove(Table).ForEach([&](TBlockType type) {
            SCOPED_TRACE(static_cast<int>(type));
            test(type);
        });
    }
    // Gives each field its highest number, which differs from the 0 of a new block. A value that
    // is lost or left over afterwards can then be told from a default.
    static void SetAllFields(CBlockImpl& block) {
        for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
            if (field.IsIn(block.GetType())) {
                field.set(block, field.valueCount - 1);
            }
        }
    }
};

// Counts the calls before and after a change separately, so a change announced but not completed
// would show.
struct CCounter final : IBlockNotification {
    int before = 0;
    int after = 0;

    void OnBeforeChange(IBlock&, CBlockChangeKinds) override { ++before; }
    void OnChanged(IBlock&, CBlockChangeKinds) override { ++after; }
};

TEST_F(BlockKinds, AnnounceAndUndoEachChangeOfAField) {
    ForEachKind([&](TBlockType type) {
        CBlockImpl& block = Add(type);
        CCounter counter;
        block.AddListener(counter, 0);
        for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
            if (!field.IsIn(type)) {
                continue;
            }
            SCOPED_TRACE(field.name);
            EXPECT_EQ(field.get(block), 0);
            // Taken from the whole layout and anew for each field, since the fields before this
            // one stay at 1 after their Redo.
            const VObj::CBytes before = VObj::StoredBytes(*layout);
            counter = {};
            field.set(block, 1);
            // The same value again must neither be announced nor recorded: the counters stay at 1,
            // and the single Undo below reaches 0.
            field.set(block, 1);
            EXPECT_EQ(field.get(block), 1);
            EXPECT_EQ(counter.before, 1);
            EXPECT_EQ(counter.after, 1);
            history->Undo();
            EXPECT_EQ(field.get(block), 0);
            EXPECT_EQ(VObj::StoredBytes(*layout), before);
            history->Redo();
            EXPECT_EQ(field.get(block), 1);
        }
        // The counter ends with this round while the block lives on in the layout, so it must not
        // stay registered.
        block.RemoveListener(counter);
    });
}

TEST_F(BlockKinds, AreStoredWhole) {
    const Tests::CWarnings ignored;
    ForEachKind([&](TBlockType type) {
        CBlockImpl& block = Add(type);
        SetAllFields(block);
        // Made with an empty id, so the comparison of ids below shows that the id is stored too.
        const auto loaded = CreateBlockImpl(type, {});
        VObj::CopyObject(block, *loaded);
        for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
            EXPECT_TRUE(!field.IsIn(type) || field.get(*loaded) == field.valueCount - 1) << field.name;
        }
        EXPECT_EQ(VObj::StoredBytes(*loaded), VObj::StoredBytes(block));
        EXPECT_EQ(loaded->GetId(), block.GetId());

        // Loads from damaged bytes. A block that was accepted all the same must still be fit to be
        // stored and loaded again, which the copy tries out.
        Tests::ExpectSurvivesDamage(VObj::StoredBytes(block), [&](VObj::CArchive& archive) {
            const auto damaged = CreateBlockImpl(type, {});
            damaged->Serialize(archive);
            VObj::CopyObject(*damaged, *CreateBlockImpl(type, {}));
        });
    });
}

/// The place of the kind's version in the record of a block.
constexpr std::size_t VersionPlace = 1 + CBlockHeader::Size;

TEST_F(BlockKinds, TakeRecordsOfOlderVersions) {
    /// Takes an older record, made from a new one by cutting bytes off its end, into a block with other values.
    const auto loadOlder = [&](TBlockType type, uint8_t version, std::size_t cut) {
        // The record is taken while the block still has its default values, apart from the region
        // and id.
        CBlockImpl& block = Add(type);
        VObj::CBytes bytes = VObj::StoredBytes(block);
        // Makes sure that the version asked for really is older than the one now written.
        EXPECT_GT(bytes[VersionPlace], version);
        bytes[VersionPlace] = version;
        bytes.resize(bytes.size() - cut);
        // Fills the block after its record was taken. Whatever loading does not set back then
        // keeps its highest number and appears in the result.
        SetAllFields(block);
        VObj::LoadStoredBytes(block, bytes, u"older");
        std::map<std::string, int> values;
        for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
            // Fields at 0 are left out, so an empty map means that loading brought each field back
            // to its default.
            if (field.IsIn(type) && field.get(block) != 0) {
                values[field.name] = field.get(block);
            }
        }
        return values;
    };
    using Values = std::map<std::string, int>;
    EXPECT_EQ(loadOlder(Separator, 0, 4), Values());
    // The older record has no value for PictureAttribute3, and loading leaves the field as it was:
    // 3, the highest of its four numbers.
    EXPECT_EQ(loadOlder(RasterPicture, 0, 4), (Values{{"PictureAttribute3", 3}}));
    // Here two fields keep what the block had before loading, both with the number 3.
    EXPECT_EQ(loadOlder(Barcode, 0, 9), (Values{{"ReportedValue", 3}, {"ReportedRegion", 3}}));
    EXPECT_EQ(loadOlder(Checkmark, 0, 24), Values());
    EXPECT_EQ(loadOlder(Text, 7, 4), Values());
    EXPECT_EQ(loadOlder(Text, 5, 8), Values());

    CBlockImpl& mark = Add(Checkmark);
    mark.AsCheckmarkBlock().SetCheckmarkState(TCheckmarkState::Checked);
    VObj::CBytes bytes = VObj::StoredBytes(mark);
    // The same cut as for Checkmark above, but from a block whose state is Checked. With its
    // probabilities cut off, the record must yield 1 for that state.
    bytes[VersionPlace] = 0;
    bytes.resize(bytes.size() - 24);
    VObj::LoadStoredBytes(mark, bytes, u"older");
    EXPECT_EQ(mark.AsCheckmarkBlock().GetProbability(TCheckmarkState::Checked), 1);
}

TEST_F(BlockKinds, KeepRecognizedTextsInStoredForm) {
    auto& text = static_cast<CTextBlock&>(Add(Text));
    EXPECT_EQ(text.GetRecognizerText(), nullptr);
    const auto given = VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText");
    given->textId.bytes[0] = 5;
    text.SetRecognizerText(given.Get());
    const VObj::CPtr<Ocr::IRecognizerText> held(text.GetRecognizerText());
    // The block hands out an object of its own, not the one it was given, but the same one on each
    // call.
    EXPECT_NE(held, given);
    EXPECT_EQ(held, text.GetRecognizerText());
    EXPECT_EQ(held->textId, given->textId);

    // An object that was changed and is set again must not be lost.
    held->textId.bytes[0] = 6;
    text.SetRecognizerText(held.Get());
    EXPECT_EQ(text.GetRecognizerText()->textId.bytes[0], 6);
    // The object was changed in place, so going back to 5 works only because the block kept the
    // earlier content apart from it.
    history->Undo();
    EXPECT_EQ(text.GetRecognizerText()->textId.bytes[0], 5);

    const auto store = [&](EStoredTexts texts) {
        VObj::CMemoryFile file;
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        text.SerializeAll(archive, texts);
        // Closed before the bytes are taken from the file, so that nothing is left behind in the
        // archive.
        archive.Close();
        return file.Detach();
    };
    const auto loaded = VObj::Make<CTextBlock>(CGuidBasedIdentifier());
    VObj::LoadStoredBytes(*loaded, store(EStoredTexts::Included), u"stored");
    EXPECT_EQ(loaded->GetRecognizerText()->textId.bytes[0], 5);
    // Loads into the block that just received a text, to show that a record without one removes
    // it.
    VObj::LoadStoredBytes(*loaded, store(EStoredTexts::LeftOut), u"stored");
    EXPECT_EQ(loaded->GetRecognizerText(), nullptr);

    // That of a zone is heard of, but not recorded.
    auto& zone = static_cast<CHandwrittenZoneBlock&>(Add(HandwrittenZone));
    CCounter counter;
    zone.AddListener(counter, 0);
    // Empties the history, so that CanUndo below speaks of the two calls that follow. The second
    // of them sets what is already there and must not be announced.
    history->Clear();
    zone.SetRecognizerText(given.Get());
    zone.SetRecognizerText(zone.GetRecognizerText());
    EXPECT_EQ(zone.GetRecognizerText()->textId, given->textId);
    EXPECT_EQ(counter.after, 1);
    EXPECT_FALSE(history->CanUndo());
    zone.RemoveListener(counter);
}

TEST_F(BlockKinds, AnswerTheirOwnCastOnly) {
    ForEachKind([&](TBlockType type) {
        IBlock& block = Add(type);
        int answers = 0;
        // Swallow gives true when the call went through without an internal error, so the sum is
        // the number of casts that answered.
        const auto count = [&](const auto& cast) { answers += VObj::Swallow<VObj::CInternalError>(cast); };
        count([&] { block.AsAutoAnalysisBlock(); });
        count([&] { block.AsBarcodeBlock(); });
        count([&] { block.AsCheckmarkBlock(); });
        count([&] { block.AsCheckmarkGroupBlock(); });
        count([&] { block.AsContainerBlock(); });
        count([&] { block.AsRasterPictureBlock(); });
        count([&] { block.AsVectorPictureBlock(); });
        count([&] { block.AsSeparatorBlock(); });
        count([&] { block.AsSeparatorGroupBlock(); });
        count([&] { block.AsTableBlock(); });
        count([&] { block.AsTextBlock(); });
        count([&] { block.AsHandwrittenZoneBlock(); });
        count([&] { block.AsCustomBlock(); });
        EXPECT_EQ(answers, 1);
        EXPECT_EQ(VObj::Swallow<VObj::CInternalError>([&] { block.AsBlockCollection(); }), IsGroupBlockType(type));
    });
    // The kinds are numbered 0 to 12, so 13 is the first that does not exist.
    EXPECT_INTERNAL_ERROR(CreateBlockImpl(static_cast<TBlockType>(13), {}));
}

TEST_F(BlockKinds, RefuseValuesOutOfRange) {
    EXPECT_INTERNAL_ERROR(Add(Separator).AsSeparatorBlock().SetSeparatorAttribute2(-1));
    // A separator is not recognizable, so the call is refused whatever the value is.
    EXPECT_INTERNAL_ERROR(Add(Separator).SetRecognized(false));
    EXPECT_INTERNAL_ERROR(Add(Container).SetOutOfDate(true));
    // One name without a value: the two lists must be equally long.
    EXPECT_INTERNAL_ERROR(Add(Container).SetStringProperties({u"name"}, {}));
    ICheckmarkBlock& mark = Add(Checkmark).AsCheckmarkBlock();
    EXPECT_INTERNAL_ERROR(mark.SetProbability(TCheckmarkState::NotRecognized, 1));
    EXPECT_INTERNAL_ERROR(mark.GetTrainingData().SetValue0(101));
    // -1 is allowed and stands for no value, which makes -2 the first number refused on this side.
    EXPECT_INTERNAL_ERROR(mark.GetTrainingData().SetValue1(-2));
    IBarcodeText& text = Add(Barcode).AsBarcodeBlock().GetBarcodeText();
    EXPECT_INTERNAL_ERROR(text.AddNew().SetConfidence(101));
    // AddNew above took effect although the confidence was refused, so there is one symbol and
    // index 1 lies just past it.
    EXPECT_INTERNAL_ERROR(text.GetAt(1));
    EXPECT_INTERNAL_ERROR(text.DeleteAt(-1));
}

TEST_F(BlockKinds, CheckmarksForgetTheirTrainingWithTheAutomaticType) {
    ICheckmarkBlock& mark = Add(Checkmark).AsCheckmarkBlock();
    mark.SetCheckmarkType(0);
    mark.GetTrainingData().SetValue0(7);
    // Leaving type 0 clears the training data to -1. Both belong to one step, as the single Undo
    // brings back the type and the 7.
    mark.SetCheckmarkType(1);
    EXPECT_EQ(mark.GetTrainingData().GetValue0(), -1);
    history->Undo();
    EXPECT_EQ(mark.GetCheckmarkType(), 0);
    EXPECT_EQ(mark.GetTrainingData().GetValue0(), 7);

    // Undoing a change to the automatic type forgets nothing.
    ICheckmarkBlock& other = Add(Checkmark).AsCheckmarkBlock();
    other.SetTrainingData(mark.GetTrainingData());
    other.SetCheckmarkType(0);
    // Goes from type 0 back to 2, which would clear the data if it were an ordinary change.
    history->Undo();
    EXPECT_EQ(other.GetCheckmarkType(), 2);
    EXPECT_EQ(other.GetTrainingData().GetValue0(), 7);
}

TEST_F(BlockKinds, CheckmarkGroupsOutliveTheirNumbers) {
    ICheckmarkGroupBlock& group = Add(CheckmarkGroup).AsCheckmarkGroupBlock();
    for (int i = 0; i < 3; ++i) {
        group.Add(*CreateBlockImpl(Checkmark, CGuidBasedIdentifier::Create()));
    }
    // The group has three marks, so 4 is too many. Once the minimum is 2, a maximum of 1 is
    // refused as well.
    EXPECT_INTERNAL_ERROR(group.SetMaxMarkedCount(4));
    group.SetMaxMarkedCount(3);
    group.SetMinMarkedCount(2);
    EXPECT_INTERNAL_ERROR(group.SetMaxMarkedCount(1));
    group.DeleteRange({0, 1});
    // Copied, because the group is removed from the layout below and has to be looked up again.
    const CGuidBasedIdentifier id = group.GetId();

    // It has fewer children than may be marked, and can be loaded all the same.
    const auto copy = VObj::Make<CLayout>();
    VObj::CopyObject(*layout, *copy);
    EXPECT_EQ(copy->GetBlockById(id)->AsCheckmarkGroupBlock().GetMaxMarkedCount(), 3);
    layout->GetRootContainer().DeleteAll();
    // The first Undo brings back the group, the second the marks deleted from it. The limits 3 and
    // 2 fit the three marks again.
    history->Undo();
    history->Undo();
    EXPECT_EQ(layout->GetBlockById(id)->AsCheckmarkGroupBlock().GetCount(), 3);
    EXPECT_EQ(layout->GetBlockById(id)->AsCheckmarkGroupBlock().GetMinMarkedCount(), 2);
}

TEST_F(BlockKinds, BarcodesTellTheEndOfTheirText) {
    IBarcodeBlock& barcode = Add(Barcode).AsBarcodeBlock();
    // Holds the text beyond the life of its barcode, for the last call of this test.
    const VObj::CPtr<IBarcodeText> text(&barcode.GetBarcodeText());
    for (const char16_t character : VObj::CUnicodeStringView(u"1234567")) {
        text->AddNew().SetCharacter(character);
    }
    EXPECT_EQ(barcode.GetText(), u"1234567");
    EXPECT_EQ(barcode.GetSupplementText(), u"");
    // The supplement is cut from the end of the text: the last two characters give 67, the last
    // five 34567.
    barcode.SetSupplementType(TBarcodeSupplementType::TwoDigit);
    EXPECT_EQ(barcode.GetSupplementText(), u"67");
    barcode.SetSupplementType(TBarcodeSupplementType::FiveDigit);
    EXPECT_EQ(barcode.GetSupplementText(), u"34567");
    const VObj::CPtr<IBarcodeSymbol> deleted(text->GetAt(0));
    text->DeleteAt(0);
    // Changes a symbol that has left the text. Neither the text nor the undone deletion may show
    // it: the first character comes back as 1, not as x.
    deleted->SetCharacter(u'x');
    EXPECT_EQ(barcode.GetText(), u"234567");
    history->Undo();
    EXPECT_EQ(barcode.GetText(), u"1234567");
    // Without a history no undo step holds on to the barcode once it is deleted. The text, kept by
    // the pointer above, must then take a new symbol without its owner.
    layout->ResetUndoManager();
    layout->GetRootContainer().DeleteAll();
    text->AddNew();
    layout->SetUndoManager(history.Get());
}

}  // namespace
}  // namespace Kavari
