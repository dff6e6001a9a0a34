/*
 * Checks options of a block that may leave values open and take those from the options of the
 * document. A fake layout owns fake blocks, and a block owns one options object of each kind under
 * test. The options report their changes to the block and reach the undo history of the layout
 * through it; undo in turn finds the block again by its id. General rules are run over all kinds
 * by ForEachKind, and the later tests cover what only the OCR options have, such as the combined
 * detection mode and records of older versions. Whole objects are compared by the bytes they
 * store.
 */
#include "Options/Merge/OptionsMerge.h"
#include "Options/Merge/OptionsSignature.h"
#include "Options/Nullable/NullableBlockOptions.h"
#include "Options/Nullable/NullableOcrOptions.h"
#include "Options/OcrLanguage.h"
#include "Options/OldVersions/OldVersions.h"
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/Warnings.h"

#include <Kavari/IOcrOptionsChecker.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Undo/UndoManager.h>

#include <list>

namespace Kavari {
namespace {

using testing::ElementsAre;
using ECombined = TCombinedLanguageDetectionMode;

// The setter folds this value into HandWritten, and picks the Legacy recognizer unless HandWritten
// was given beside it; see FoldOldValues.
constexpr auto OldHandwriting = static_cast<TTextType>(4);

// Values that differ from all defaults

void ChangeAll(IOcrOptions& options) {
    // Other tests repeat these values, such as the language "German", the name "pattern" and the
    // bytes in the test of signatures, so a change here must be followed there.
    options.SetAttributes({TOcrOptions::OneLinePerBlock, TOcrOptions::DisableSecondPassOverPage});
    options.SetLanguage(*VObj::Make<CLanguageDatabaseOcrLanguage>(IOcrLanguage::Names{u"German"}));
    options.SetTextTypes({TTextType::Fax});
    options.SetSuspiciousHighlightLevel(TSuspiciousHighlightLevel::Scanty);
    options.SetCaseRecognitionMode(TCaseRecognitionMode::SmallCase);
    options.SetFieldMarkingType(TFieldMarkingType::GrayBoxes);
    options.SetPatternName(u"pattern");
    options.SetPatternMode(TUserPatternMode::ReadWithTraining);
    options.SetWritingStyle(0x0407);
    options.SetCellsCount(7);
    options.SetSpeedQualityMode(TOcrSpeedQualityMode::Fast);
    options.SetLanguageDetectionMode(TOcrLanguageDetectionMode::DoNotDetect);
    options.SetRecognizerParamsScript(u"script");
    options.SetHandwritingRecognizer(THandwritingRecognizer::Modern);
}
// ForEachKind picks the overload by the kind of options. Each overload has to set whatever
// completeness asks for, because CanBeUsedAsCompleteOptions fills empty options through it and
// then expects IsComplete.
void ChangeAll(IBarcodeBlockOptions& options) {
    options.SetAttributes({TBarcodeBlockOptions::EncodeBinaryDataAsText});
    options.SetAllowedOrientation({TBarcodeOrientation::DownToTop});
    options.SetTextCodePage(1251);
    options.SetAllowedTypes({TBarcodeType::Aztec});
    options.SetAllowedSupplementTypes({TBarcodeSupplementType::FiveDigit});
}
void ChangeAll(IObjectsExtractionOptions& options) {
    options.SetAttributes({TObjectsExtractionOptions::FastMode});
    options.SetTextGraphicsType(TTextGraphicsType::Greek);
    options.SetXInfoMode(TObjectsExtractionXInfoMode::OnlyXInfo);
}
void ChangeAll(ITextBlockOptions& options) {
    options.SetAttributes({TTextBlockOptions::ForceDetectInversion});
    options.SetSkewCorrectionMode(TSkewCorrectionMode::Never);
    options.SetAllowedParagraphTypes({TAllowedParagraphType::Toc});
}
void ChangeAll(ILayoutOptions& options) {
    options.SetAttributes({TLayoutOptions::SaveUserBlocksOrder});
}

// Declared ahead because a block refers to its layout, while the layout holds its blocks by value
// and needs their full type.
class CFakeLayout;

/// Owns options of each kind, as no real block does.
class CFakeBlock final : public COptionsOwner {
public:
    explicit CFakeBlock(CFakeLayout& itsLayout) : layout(itsLayout) {}

    // Applies the change at once and counts it. The count lets a test tell a real change from a
    // call that sets what is already there.
    void ChangeOptions(const std::function<void()>& change) override {
        change();
        ++changeCount;
    }
    Undo::IUndoManager* GetUndoStack() const override;
    COptionsOwnerPlace GetOptionsOwnerPlace() const override;

    // Can be changed, so that a test can give a new block the id of a removed one.
    CGuidBasedIdentifier id = CGuidBasedIdentifier::Create();
    int changeCount = 0;
    // The options get the block as their owner but are shared by pointer, so a caller can still
    // hold them after the block has gone, as AreFoundAgainByUndo does.
    const VObj::CPtr<INullableOcrOptions> ocr = VObj::Make<COcrOptionsCombination>(this);
    const VObj::CPtr<INullableBarcodeBlockOptions> barcode = VObj::Make<CBarcodeBlockOptionsCombination>(this);
    const VObj::CPtr<INullableObjectsExtractionOptions> objects =
        VObj::Make<CObjectsExtractionOptionsCombination>(this);
    const VObj::CPtr<INullableTextBlockOptions> text = VObj::Make<CTextBlockOptionsCombination>(this);
    const VObj::CPtr<INullableLayoutOptions> order = VObj::Make<CLayoutOptionsCombination>(this);

private:
    CFakeLayout& layout;
};

class CFakeLayout final : public IOptionsOwnerLayout {
public:
    COptionsOwner& FindOptionsOwner(const CGuidBasedIdentifier& blockId) override {
        const auto found = std::ranges::find(blocks, blockId, &CFakeBlock::id);
        // Undo of a change to a removed block ends here with an internal error, which a test
        // counts on.
        VObj::Verify(found != blocks.end());
        return *found;
    }

    const VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
    // A list keeps its elements in place when others are added or removed. The fixture and the
    // tests hold references to blocks, and the options were given the address of theirs.
    std::list<CFakeBlock> blocks;
};

// Defined only here because it needs the members of CFakeLayout.
Undo::IUndoManager* CFakeBlock::GetUndoStack() const {
    return layout.history.Get();
}
COptionsOwnerPlace CFakeBlock::GetOptionsOwnerPlace() const {
    // Names the block by layout and id, not by address, so that a block made anew with the same id
    // can take the place of the old one.
    return {VObj::CPtr<IOptionsOwnerLayout>(&layout), id};
}

class NullableOptions : public testing::Test {
protected:
    // Undo steps may hold the layout through the places of their owners, and the layout holds the
    // history. Clearing the history breaks such a ring, which would otherwise keep the layout
    // alive.
    ~NullableOptions() override { history.Clear(); }

    // Reset for each test, because tests change the document's options through this reference
    // although it is const.
    const IDocumentOptions& document = Tests::ResetDefaultDocumentOptions();
    const VObj::CPtr<CFakeLayout> layout = VObj::Make<CFakeLayout>();
    // This reference and the next one point into the layout, so the layout must stay declared
    // before them.
    Undo::CUndoManager& history = *layout->history;
    CFakeBlock& block = layout->blocks.emplace_back(*layout);

    /// Calls the test with the document's options, such options with other values, and the block's own.
    template <class Test>
    void ForEachKind(Test&& test) {
        const auto testKind = [&](const auto* documentOptions, const auto& options) {
            // Merging gives a new complete object. As long as the block's options are empty it
            // equals the document's, so this serves as a copy that ChangeAll can alter without
            // touching the document.
            const auto changed = MergeOptions(*documentOptions, *options);
            ChangeAll(*changed);
            test(*documentOptions, *changed, *options);
        };
        testKind(document.GetOcrOptions(), block.ocr);
        testKind(document.GetBarcodeBlockOptions(), block.barcode);
        testKind(document.GetObjectsExtractionOptions(), block.objects);
        testKind(document.GetTextBlockOptions(), block.text);
        testKind(document.GetLayoutOptions(), block.order);
    }
};

void ExpectSameStored(const VObj::IObject& a, const VObj::IObject& b) {
    // Stored bytes cover every value that is stored, whatever the kind, so one comparison does for
    // all.
    EXPECT_EQ(VObj::StoredBytes(a), VObj::StoredBytes(b));
}

TEST_F(NullableOptions, TakeTheRestFromTheDocument) {
    ForEachKind([](const auto& documentOptions, const auto& changed, auto& options) {
        EXPECT_TRUE(options.IsEmpty());
        ExpectSameStored(*MergeOptions(documentOptions, options), documentOptions);
        options.SetFrom(changed);
        EXPECT_TRUE(options.IsComplete());
        ExpectSameStored(*MergeOptions(documentOptions, options), changed);
        // A prototype fills only what is still open. The options are complete here and keep their
        // values; after Clear they take everything from the prototype.
        options.SetFromPrototype(documentOptions);
        ExpectSameStored(*MergeOptions(documentOptions, options), changed);
        options.Clear();
        options.SetFromPrototype(changed);
        ExpectSameStored(*MergeOptions(documentOptions, options), changed);
    });
}

TEST_F(NullableOptions, CanBeUsedAsCompleteOptions) {
    ForEachKind([](const auto& documentOptions, const auto& changed, auto& options) {
        // This is another view of the same object, not a copy: what is set through it makes the
        // nullable options complete. Switches that are still open read as not set.
        auto& complete = *options.GetNotNullable();
        EXPECT_TRUE(complete.GetAttributes().IsEmpty());
        ChangeAll(complete);
        EXPECT_TRUE(options.IsComplete());
        const auto copy = MergeOptions(documentOptions, options);
        // Resets the copy first, so that its later equality with the changed options can only come
        // from CopyFrom.
        copy->ResetToDefaults();
        copy->CopyFrom(complete);
        ExpectSameStored(*copy, changed);

        options.Clear();
        complete.ResetToDefaults();
        copy->CopyFrom(complete);
        ExpectSameStored(*copy, documentOptions);
    });
    // Made by class name and so without a block. Reading a value that is open as if it were
    // complete is an internal error here.
    const auto free = VObj::CreateObject<INullableTextBlockOptions>(u"Kavari.NullableTextBlockOptions");
    EXPECT_INTERNAL_ERROR(free->GetNotNullable()->GetSkewCorrectionMode());
}

TEST_F(NullableOptions, ChangeInStepsThatCanBeUndone) {
    ForEachKind([&](const auto&, const auto& changed, auto& options) {
        const VObj::CBytes empty = VObj::StoredBytes(options);
        block.changeCount = 0;
        options.SetFrom(changed);
        // Setting the same again is no change. Of the four calls to SetFrom and Clear only the
        // first of each kind counts, which gives two calls to the owner and two undo steps.
        options.SetFrom(changed);
        const VObj::CBytes full = VObj::StoredBytes(options);
        options.Clear();
        options.Clear();
        EXPECT_EQ(block.changeCount, 2);
        history.Undo();
        EXPECT_EQ(VObj::StoredBytes(options), full);
        history.Undo();
        EXPECT_EQ(VObj::StoredBytes(options), empty);
        // The two steps led from empty to full and back to empty, so after two undos nothing may
        // be left.
        EXPECT_FALSE(history.CanUndo());
        history.Redo();
        EXPECT_EQ(VObj::StoredBytes(options), full);
        // Undoes what Redo has just done. The history is shared by all kinds, and the next one
        // must again start with nothing to undo.
        history.Undo();
    });
}

TEST_F(NullableOptions, AreFoundAgainByUndo) {
    using enum TSkewCorrectionMode;
    CFakeBlock& other = layout->blocks.emplace_back(*layout);
    // The group joins four changes to three objects in two blocks, so a single Undo has to take
    // all of them back.
    history.BeginGroup();
    block.text->SetSkewCorrectionMode(Always);
    block.text->SetSkewCorrectionMode(Never);
    block.ocr->SetCellsCount(3);
    other.text->SetSkewCorrectionMode(Always);
    history.EndGroup();
    history.Undo();
    EXPECT_TRUE(block.text->IsEmpty() && block.ocr->IsEmpty() && other.text->IsEmpty());

    // Makes two steps, from open to Always and from Always to Never. The first Undo below takes
    // back the second step, and the last Undo meets the first.
    other.text->SetSkewCorrectionMode(Always);
    other.text->SetSkewCorrectionMode(Never);
    const VObj::CPtr<INullableTextBlockOptions> held = other.text;
    const CGuidBasedIdentifier id = other.id;
    layout->blocks.pop_back();
    // The options have outlived their block. The change must still work but leave no step in the
    // history, or the next Undo would not be the one that brings Always back.
    held->SetSkewCorrectionMode(AccordingToPage);
    CFakeBlock& madeAnew = layout->blocks.emplace_back(*layout);
    // With the old id this block is the one that Undo finds, and it gets Always although its own
    // options were empty.
    madeAnew.id = id;
    history.Undo();
    EXPECT_EQ(madeAnew.text->GetSkewCorrectionMode(), Always);
    layout->blocks.pop_back();
    // The first step is left, but no block has its id any more, so the search in the layout fails.
    EXPECT_INTERNAL_ERROR(history.Undo());
}

TEST_F(NullableOptions, SurviveStorageAndDamage) {
    const Tests::CWarnings ignored;
    ForEachKind([&](const auto&, const auto& changed, auto& options) {
        options.SetFrom(changed);
        block.changeCount = 0;
        const VObj::CBytes stored = VObj::StoredBytes(options);
        // Storing uses the same Serialize as loading, yet it must not be reported to the owner as
        // a change.
        EXPECT_EQ(block.changeCount, 0);
        options.Clear();
        // Storing again after loading makes use of whatever values the damaged bytes have left in
        // the options.
        const auto load = [&](VObj::CArchive& archive) {
            options.Serialize(archive);
            return VObj::StoredBytes(options);
        };
        Tests::ExpectSurvivesDamage(stored, load);
        // The options still hold what the last damaged record left behind; loading the intact one
        // must replace all of it.
        VObj::LoadStoredBytes(options, stored, u"stored");
        EXPECT_EQ(VObj::StoredBytes(options), stored);
    });
}

TEST_F(NullableOptions, MergeEachSwitchByItself) {
    using enum TOcrOptions;
    using Set = VObj::CEnumSet<TOcrOptions>;
    document.GetOcrOptions()->SetAttributes({SaveWordRecognitionVariants, ProhibitItalic});
    // The values come first, then the switches that are specified. OneWordPerLine is thus on and
    // SaveWordRecognitionVariants off, against the document. ProhibitSmallCaps is not specified,
    // so its value doesn't count, and ProhibitItalic comes from the document.
    block.ocr->SetAttributes({{OneWordPerLine, ProhibitSmallCaps}, {SaveWordRecognitionVariants, OneWordPerLine}});
    EXPECT_EQ(MergeOptions(*document.GetOcrOptions(), *block.ocr)->GetAttributes(),
              (Set{OneWordPerLine, ProhibitItalic}));

    // As complete options they have only the switches of blocks.
    IOcrOptions& complete = *block.ocr->GetNotNullable();
    EXPECT_EQ(complete.GetAttributes(), Set{OneWordPerLine});
    // UseBadEncodingDetector is not among the switches of blocks and is dropped. The other
    // switches of blocks are now all specified, since a complete set also says which ones are off.
    complete.SetAttributes({AutodetectFax, UseBadEncodingDetector});
    EXPECT_EQ(complete.GetAttributes(), Set{AutodetectFax});
    EXPECT_EQ(block.ocr->GetAttributes().specified, GetNullableOcrOptionsAttributes());
}

TEST_F(NullableOptions, RefuseWhatCannotBeRight) {
    // -1 and 0 are accepted although their neighbours below, such as -2, or other odd numbers are
    // not. They also serve as the values that the refused calls must leave in place.
    block.ocr->SetCellsCount(-1);
    block.barcode->SetTextCodePage(0);
    EXPECT_INTERNAL_ERROR(block.ocr->SetCellsCount(-2));
    EXPECT_INTERNAL_ERROR(block.ocr->SetWritingStyle(0xFFFF));
    EXPECT_INTERNAL_ERROR(block.ocr->SetLanguageDetectionMode(TOcrLanguageDetectionMode{2}));
    EXPECT_INTERNAL_ERROR(block.ocr->SetCombinedLanguageDetectionMode(ECombined{4}));
    EXPECT_INTERNAL_ERROR(block.barcode->SetTextCodePage(7));
    EXPECT_EQ(block.ocr->GetCellsCount(), -1);
    EXPECT_EQ(block.barcode->GetTextCodePage(), 0u);
}

/// What the function writes.
VObj::CBytes Written(const std::function<void(VObj::CArchive&)>& write) {
    VObj::CMemoryFile file(u"written");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    write(archive);
    // The archive has to be closed before the file gives up its bytes, so that they are complete.
    archive.Close();
    return file.Detach();
}

/// A layout must stay readable where the language library knows less than the one that it was written with.
TEST_F(NullableOptions, ForgetAnUnknownCodePage) {
    // Written value by value because the setter refuses code page 7, so no options object could
    // store it. The order and types must match those that loading expects.
    const VObj::CBytes stored = Written([](VObj::CArchive& archive) {
        archive.SerializeVersion(1);
        archive.Store(COptionalEnumSet<TBarcodeBlockOptions>());
        archive.Store(VObj::COptional(VObj::CEnumSet<TBarcodeOrientation>{TBarcodeOrientation::DownToTop}));
        archive.Store(VObj::COptional<uint32_t>(7));
        archive.Store(VObj::COptional<VObj::CEnumSet<TBarcodeType>>());
        archive.Store(VObj::COptional<VObj::CEnumSet<TBarcodeSupplementType>>());
    });
    const Tests::CWarnings warnings;
    VObj::LoadStoredBytes(*block.barcode, stored, u"stored");
    // Only the code page is given up, with one warning; the orientation in the same record is
    // kept.
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_EQ(block.barcode->GetTextCodePage(), std::nullopt);
    EXPECT_TRUE(block.barcode->GetAllowedOrientation().has_value());
}

TEST_F(NullableOptions, AreSignedWithWhatTheResultDependsOn) {
    ForEachKind([](const auto& documentOptions, const auto& changed, auto&) {
        // The const comes only from the parameters of the generic function. The objects belong to
        // the document, which lets them be changed, and from here on it has the values of
        // ChangeAll.
        const_cast<std::remove_cvref_t<decltype(documentOptions)>&>(documentOptions).CopyFrom(changed);
    });
    document.GetBarcodeBlockOptions()->SetTextCodePage(0);
    // The block's value must win over the 0 of the document. It shows in the signature as
    // E3040000, which is 1251 or 0x04E3 with the lowest byte first.
    block.barcode->SetTextCodePage(1251);
    const auto sign = [](const auto&... merged) {
        return Written([&](VObj::CArchive& archive) { WriteSignature(archive, merged...); });
    };
    EXPECT_EQ(sign(*MergeOptions(*document.GetBarcodeBlockOptions(), *block.barcode)),
              Tests::Bytes("00 04 04000000  00 04 04000000  E3040000  00 04 00000100  00 04 04000000"));
    EXPECT_EQ(sign(*document.GetObjectsExtractionOptions()), Tests::Bytes("00 04 01000000  02000000  02000000"));
    EXPECT_EQ(sign(*document.GetTextBlockOptions()), Tests::Bytes("00 04 08000000  00 04 04000000  02000000"));

    const IOcrOptions& ocr = *document.GetOcrOptions();
    // The bytes follow the values of ChangeAll with the lowest byte first: the writing style
    // 0x0407 gives 0704 and the 7 cells give 07000000. The language would come right after them,
    // so the expected bytes are split at that point.
    const VObj::CBytes beforeLanguage = Tests::Bytes(
        "00 08 80000000 01000000  00 04 04000000  01000000  01000000  03000000"
        "07 'p'00'a'00't'00't'00'e'00'r'00'n'00  01000000  0704  07000000");
    const VObj::CBytes afterLanguage = Tests::Bytes("02000000  03000000");
    const auto join = [](VObj::CBytes bytes, const auto&... more) {
        (bytes.insert(bytes.end(), more.begin(), more.end()), ...);
        return bytes;
    };
    // A language that is left out leaves no mark: the two parts follow each other directly.
    EXPECT_EQ(sign(ocr, ESignedLanguage::LeftOut), join(beforeLanguage, afterLanguage));
    EXPECT_EQ(sign(ocr, ESignedLanguage::Included),
              join(beforeLanguage, VObj::StoredBytes(ocr.GetLanguage()), afterLanguage));
}

class NullableOcrOptions : public NullableOptions {
protected:
    INullableOcrOptions& options = *block.ocr;
};

TEST_F(NullableOcrOptions, FoldOldValues) {
    using Types = VObj::CEnumSet<TTextType>;
    // HandWritten stands beside the old value, which just disappears, and the recognizer stays
    // open. Below, the old value comes without it, so HandWritten is put in and the Legacy
    // recognizer is chosen.
    options.SetTextTypes(Types{OldHandwriting, TTextType::HandWritten});
    EXPECT_EQ(options.GetTextTypes(), Types{TTextType::HandWritten});
    EXPECT_EQ(options.GetHandwritingRecognizer(), std::nullopt);
    options.SetTextTypes(Types{TTextType::Normal, OldHandwriting});
    EXPECT_EQ(options.GetTextTypes(), (Types{TTextType::Normal, TTextType::HandWritten}));
    EXPECT_EQ(options.GetHandwritingRecognizer(), THandwritingRecognizer::Legacy);
    // Balanced is not kept as a value of its own either and reads back as Normal.
    options.SetSpeedQualityMode(TOcrSpeedQualityMode::Balanced);
    EXPECT_EQ(options.GetSpeedQualityMode(), TOcrSpeedQualityMode::Normal);
}

TEST_F(NullableOcrOptions, SeeTheDetectionModeAsOneChoice) {
    constexpr auto Fast = TOcrOptions::UseFastLanguageDetectionMode;
    for (const ECombined mode : {ECombined::Auto, ECombined::Detect, ECombined::DetectFast, ECombined::DoNotDetect}) {
        // The combined mode is not stored by itself but spread over the detection mode and one
        // switch among the attributes. The setter turns that switch off for Detect and on for the
        // other three modes.
        options.SetCombinedLanguageDetectionMode(mode);
        EXPECT_EQ(options.GetCombinedLanguageDetectionMode(), mode);
        EXPECT_EQ(options.GetAttributes().Get(Fast), mode != ECombined::Detect);
    }
    options.SetCombinedLanguageDetectionMode(ECombined::DetectFast);
    // With the switch open, the detection mode alone decides, and it says Detect.
    options.SetAttributes(options.GetAttributes().Unspecify(Fast));
    EXPECT_EQ(options.GetCombinedLanguageDetectionMode(), ECombined::Detect);
    // Opening the combined mode must open both the detection mode and the switch, or the options
    // would not be empty.
    options.SetCombinedLanguageDetectionMode(std::nullopt);
    EXPECT_TRUE(options.IsEmpty());
}

TEST_F(NullableOcrOptions, KeepTheirOwnLanguage) {
    CLanguageDatabaseOcrLanguage language({u"German"});
    options.SetLanguageAndDetectionMode(&language, TOcrLanguageDetectionMode::Detect);
    // The same language again is no change, so the owner has been called once for both setters.
    options.SetLanguage(&language);
    EXPECT_EQ(block.changeCount, 1);
    // Alters the caller's object after it was handed over. The options have a copy of their own
    // and must not see the dictionary.
    language.GetDictionariesRef() = {u"Chemistry"};
    EXPECT_THAT(options.GetLanguage()->GetDictionaries(), ElementsAre());
    options.SetLanguage(nullptr);
    EXPECT_EQ(options.GetLanguage(), nullptr);
    history.Undo();
    EXPECT_THAT(options.GetLanguage()->GetLanguageNames(), ElementsAre(u"German"));
}

TEST_F(NullableOcrOptions, MayLeaveTheHandwritingRecognizerToTheDocument) {
    options.SetFrom(*document.GetOcrOptions());
    options.SetHandwritingRecognizer(std::nullopt);
    // An open recognizer doesn't stand in the way of completeness and reads as Auto, while an open
    // pattern mode below does.
    EXPECT_TRUE(options.IsComplete());
    EXPECT_EQ(options.GetNotNullable()->GetHandwritingRecognizer(), THandwritingRecognizer::Auto);
    EXPECT_TRUE(options.GetNotNullable()->IsEqual(*document.GetOcrOptions()));
    options.SetPatternMode(std::nullopt);
    EXPECT_FALSE(options.IsComplete());
}

TEST_F(NullableOcrOptions, TakeRecordsOfOlderVersions) {
    using enum TOcrOptions;
    using Types = VObj::CEnumSet<TTextType>;
    using Switches = VObj::CEnumSet<OldVersions::TOcrOptionsV7>;
    const auto loadOld = [&](int32_t version, Types types, VObj::COptional<ECombined> mode) {
        // Both switches are stored as specified and on. Only OneLinePerBlock is expected after
        // loading; the other one has to be dropped.
        const Switches switches{OldVersions::TOcrOptionsV7::OneLinePerBlock,
                                OldVersions::TOcrOptionsV7::PreciseNormalizedWeights};
        const VObj::CBytes stored = Written([&](VObj::CArchive& archive) {
            archive.SerializeVersion(version);
            archive.Store(COptionalEnumSet<OldVersions::TOcrOptionsV7>{switches, switches});
            archive.Store(VObj::COptional(TCaseRecognitionMode::SmallCase));
            archive.Store(VObj::COptional<TFieldMarkingType>());
            archive.Store(VObj::COptional<TSuspiciousHighlightLevel>());
            archive.Store(VObj::COptional<VObj::CUnicodeString>());
            archive.Store(VObj::COptional<TUserPatternMode>());
            // The setter refuses this number too. In a record it costs one warning and leaves the
            // writing style open, while the cells count after it is still read.
            archive.Store(VObj::COptional<uint16_t>(0xFFFF));
            archive.Store(VObj::COptional<int32_t>(12));
            archive.Store(true);  // no language
            archive.Store(VObj::COptional(types));
            archive.Store(VObj::COptional<TOcrSpeedQualityMode>());
            archive.Store(mode);
            archive.Store(VObj::COptional<VObj::CUnicodeString>());
            // Records before version 2 have no recognizer, so loading has to derive it from the
            // text types.
            if (version >= 2) {
                archive.Store(VObj::COptional(THandwritingRecognizer::Auto));
            }
        });
        // Legacy is none of the results expected below, so a recognizer that loading failed to
        // replace would be noticed.
        options.SetHandwritingRecognizer(THandwritingRecognizer::Legacy);
        const Tests::CWarnings warnings;
        VObj::LoadStoredBytes(options, stored, u"stored");
        EXPECT_EQ(warnings.texts.size(), 1u);
        EXPECT_EQ(options.GetWritingStyle(), std::nullopt);
        EXPECT_EQ(options.GetCellsCount(), 12);
        return options.GetHandwritingRecognizer();
    };
    // HandWritten in a record of version 1 gives Modern. The stored mode DetectFast is split into
    // the detection mode Detect and the switch for the fast mode.
    EXPECT_EQ(loadOld(1, {TTextType::HandWritten}, ECombined::DetectFast), THandwritingRecognizer::Modern);
    EXPECT_EQ(
        options.GetAttributes(),
        COptionalEnumSet<TOcrOptions>().Specify(OneLinePerBlock, true).Specify(UseFastLanguageDetectionMode, true));
    EXPECT_EQ(options.GetLanguageDetectionMode(), TOcrLanguageDetectionMode::Detect);
    // With both handwriting types in a record of version 0, the recognizer becomes open. No mode
    // was stored, so the switch for the fast mode stays open as well.
    EXPECT_EQ(loadOld(0, {OldHandwriting, TTextType::HandWritten}, std::nullopt), std::nullopt);
    EXPECT_EQ(options.GetAttributes(), COptionalEnumSet<TOcrOptions>().Specify(OneLinePerBlock, true));
    EXPECT_EQ(options.GetLanguageDetectionMode(), std::nullopt);
    // A record of version 4 brings its own recognizer, and that one is taken. After loading,
    // DoNotDetect goes with a switch that is off, whereas the setter for the combined mode turns
    // it on.
    EXPECT_EQ(loadOld(4, {TTextType::Fax}, ECombined::DoNotDetect), THandwritingRecognizer::Auto);
    EXPECT_EQ(options.GetAttributes().Get(UseFastLanguageDetectionMode), false);
    EXPECT_EQ(options.GetTextTypes(), Types{TTextType::Fax});
}

TEST_F(NullableOcrOptions, AreStoredInParts) {
    ChangeAll(*options.GetNotNullable());
    const COcrOptionsParts parts{TOcrOptionsPart::PatternName, TOcrOptionsPart::Language};
    const VObj::CBytes stored =
        Written([&](VObj::CArchive& archive) { options.GetNotNullable()->SerializeBinary(parts, archive); });
    options.Clear();
    // Not among the stored parts, so loading must leave it alone.
    options.SetCellsCount(5);
    VObj::CMemoryFile file(stored, u"stored");
    VObj::CArchive reader(file, VObj::CArchive::EDirection::Loading);
    options.GetNotNullable()->SerializeBinary(parts, reader);
    // Reading must use up the record exactly, or whatever follows it in an archive would be read
    // from the wrong place.
    EXPECT_EQ(reader.Remaining(), 0);
    EXPECT_EQ(options.GetPatternName(), u"pattern");
    EXPECT_THAT(options.GetLanguage()->GetLanguageNames(), ElementsAre(u"German"));
    EXPECT_EQ(options.GetCellsCount(), 5);
    // Was set when the parts were written but is not one of them, so it stays open after Clear.
    EXPECT_EQ(options.GetPatternMode(), std::nullopt);
}

TEST_F(NullableOcrOptions, AreCheckedTogetherWithTheDocument) {
    const auto checker = VObj::CreateObject<IOcrOptionsChecker>(u"Kavari.OcrOptionsChecker");
    const auto isRight = [&] { return checker->CheckBlockOptions(*document.GetOcrOptions(), options); };
    EXPECT_TRUE(isRight());
    // SimpleComb alone is wrong here and becomes right once the document has OneLinePerBlock. The
    // checker must therefore judge the merged options; the same goes for training, which needs the
    // document's pattern name.
    options.SetFieldMarkingType(TFieldMarkingType::SimpleComb);
    EXPECT_FALSE(isRight());
    document.GetOcrOptions()->SetAttributes({TOcrOptions::OneLinePerBlock});
    EXPECT_TRUE(isRight());
    options.SetPatternMode(TUserPatternMode::ReadWithTraining);
    EXPECT_FALSE(isRight());
    document.GetOcrOptions()->SetPatternName(u"pattern");
    EXPECT_TRUE(isRight());
}

}  // namespace
}  // namespace Kavari
