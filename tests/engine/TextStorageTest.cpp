#include "TextSamples.h"

#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <Image/IRegion.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/ITextVariantsStorage.h>
#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

#include <random>

namespace TextLayout {
namespace {

using Synthesis::TParagraphExtraction;
using Tests::IdOf;
using Tests::Recognized;
using Tests::TextOf;
using EKind = CTextStorageChange::EKind;
using ::testing::ElementsAre;

/// Writes down what it hears.
class CTextListener final : public ITextStorageListener {
public:
    explicit CTextListener(ITextStorage& heard) : storage(heard) { storage.AddListener(*this, 0); }
    ~CTextListener() override { storage.RemoveListener(*this); }

    void OnTextStorageChanged(ITextStorage&, const CTextStorageChange& change) override { changes.push_back(change); }

    VObj::CArray<CTextStorageChange> Take() { return std::exchange(changes, {}); }
    VObj::CArray<EKind> TakeKinds() {
        VObj::CArray<EKind> kinds;
        for (const CTextStorageChange& change : Take()) {
            kinds.push_back(change.kind);
        }
        return kinds;
    }

private:
    ITextStorage& storage;
    VObj::CArray<CTextStorageChange> changes;
};

class TextStorage : public ::testing::Test {
protected:
    const VObj::CPtr<ITextStorage> storage = Tests::MakeTextStorage();

    void Read(int id, const std::vector<Tests::CSampleLine>& lines) {
        storage->SetRecognizedText(IdOf(id), Recognized(lines), TParagraphExtraction::SingleLines);
    }
    VObj::CPtr<IText> Text(int id) { return Tests::FindText(*storage, id); }
};

TEST_F(TextStorage, TellsWhereCharactersWereReadAndWhatElseTheyMayBe) {
    struct CSupplier final : ITextVariantsSupplier {
        const VObj::CPtr<ITextVariantsStorage> variants =
            VObj::CreateObject<ITextVariantsStorage>(u"Text.TextVariantsStorageClass");
        VObj::CPtr<ITextVariantsStorage> GetTextVariantsStorage() override { return variants; }
    };
    CRecognizedText recognized = Recognized({{u"to b?"}});
    recognized.AddCharReading(4, u"e", 60);
    recognized.AddWordReading(u"be", 70);
    const auto supplier = VObj::Make<CSupplier>();
    supplier->variants->SetReadings(IdOf(1), recognized.readings);
    storage->SetVariantsSupplier(supplier);
    storage->SetRecognizedText(IdOf(1), std::move(recognized), TParagraphExtraction::Normal);

    const auto text = Text(1);
    const CRecognizedCharInfo start = text->GetRecognized(0, 3);
    EXPECT_TRUE(start.isWordStart);
    EXPECT_EQ(start.language, u"English");
    EXPECT_EQ(start.wordReadings, (VObj::CArray<CReading>{{3, u"b?", 90}, {3, u"be", 70}}));
    const CRecognizedCharInfo inside = text->GetRecognized(0, 4);
    EXPECT_FALSE(inside.isWordStart);
    EXPECT_EQ(inside.rect, (VObj::CRect{40, 0, 50, 20}));
    EXPECT_EQ(inside.charReadings, (VObj::CArray<CReading>{{4, u"e", 60}}));
    EXPECT_EQ(text->GetRecognized(0, 2).language, u"");

    const CParagraph& paragraph = *text->GetParagraphs()[0];
    EXPECT_EQ(paragraph.FindRunEnd(0, {ECharParam::Suspicious}), 4);
    EXPECT_EQ(paragraph.FindRunEnd(0, {ECharParam::Style}), 5);
}

TEST_F(TextStorage, CorrectedWordsStayWhereTheyWereRead) {
    Read(1, {{u"a b?n c"}});
    const auto text = Text(1);
    CCharParams bold;
    bold.isBold = true;
    text->SetCharParams(0, 2, 5, bold, {ECharParam::Bold});
    text->Replace(0, 3, 4, u"ea");
    EXPECT_EQ(TextOf(*storage, 1), "a bean c");
    const CParagraph& paragraph = *text->GetParagraphs()[0];
    const auto positionOf = [&](int32_t index) { return paragraph.places.At(index).position; };
    EXPECT_THAT((std::array{positionOf(2), positionOf(3), positionOf(4), positionOf(5), positionOf(6)}),
                ElementsAre(2, 3, -1, 4, 5));
    EXPECT_TRUE(paragraph.params.At(4).isBold);
    EXPECT_FALSE(paragraph.params.At(4).isSuspicious);
    EXPECT_FALSE(paragraph.params.At(6).isBold);

    text->Replace(0, 0, 8, u"");
    text->Replace(0, 0, 0, u"new");
    EXPECT_EQ(TextOf(*storage, 1), "new");
    EXPECT_EQ(storage->GetRecognizedText(IdOf(1)), nullptr);
}

TEST_F(TextStorage, RefusesWhatIsNotThereAndChangesNothing) {
    Read(1, {{u"word"}});
    const auto text = Text(1);
    const VObj::CBytes before = VObj::StoredBytes(*storage);
    EXPECT_INTERNAL_ERROR(text->Replace(0, 2, 5, u"x"));
    EXPECT_INTERNAL_ERROR(text->Replace(1, 0, 0, u"x"));
    EXPECT_INTERNAL_ERROR(text->RemoveParagraphs(0, 2));
    EXPECT_INTERNAL_ERROR(text->InsertParagraph(2, {}));
    EXPECT_INTERNAL_ERROR(text->InsertParagraph(0, {u"without parameters", {}, {}, {}}));
    EXPECT_INTERNAL_ERROR(storage->SetBarcodeText({}, u"without an id"));
    CRecognizedText beyond = Recognized({{u"word"}});
    beyond.chars[0].rect.left = INT32_MIN;
    EXPECT_INTERNAL_ERROR(storage->SetRecognizedText(IdOf(2), beyond, TParagraphExtraction::Normal));
    EXPECT_EQ(VObj::StoredBytes(*storage), before);

    storage->RemoveElement(IdOf(9));
    storage->RemoveElement(IdOf(1));
    EXPECT_TRUE(text->IsDeleted());
    EXPECT_INTERNAL_ERROR(text->GetParagraphs());
}

TEST_F(TextStorage, TellsOfEachChangeOnce) {
    CTextListener listener(*storage);
    Read(1, {{u"one"}, {u"two"}, {u"three"}});
    EXPECT_THAT(listener.TakeKinds(), ElementsAre(EKind::ElementAdded));
    Read(1, {{u"one"}, {u"two"}, {u"three"}});
    EXPECT_THAT(listener.TakeKinds(), ElementsAre());

    const auto text = Text(1);
    text->RemoveParagraphs(1, 2);
    const auto removed = listener.Take();
    ASSERT_EQ(removed.size(), 1u);
    EXPECT_EQ(removed[0].kind, EKind::Paragraphs);
    EXPECT_THAT((std::array{removed[0].firstParagraph, removed[0].removedParagraphs, removed[0].insertedParagraphs}),
                ElementsAre(1, 1, 0));
    EXPECT_FALSE(removed[0].isRunningTitle);

    const auto data = VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData");
    data->GetStyles()->AddParagraphStyle({IdOf(7), u"Title", EStyleRole::RunningTitle, -1, {}});
    storage->SetPage({3}, data->GetStyles());
    CCharParams title;
    title.style = IdOf(7);
    text->SetCharParams(0, 0, 3, title, {ECharParam::Style});
    text->Replace(1, 0, 5, u"3");
    const auto edited = listener.Take();
    ASSERT_EQ(edited.size(), 2u);
    EXPECT_TRUE(edited[0].isRunningTitle);
    EXPECT_FALSE(edited[1].isRunningTitle);

    text->SetTextKind(ETextKind::RunningTitle);
    text->Replace(1, 0, 1, u"4");
    EXPECT_TRUE(listener.Take().back().isRunningTitle);
    storage->Clear();
    EXPECT_THAT(listener.TakeKinds(), ElementsAre(EKind::Content));
    EXPECT_EQ(storage->GetPage(), Kavari::CStoredPageId{3});
}

VObj::CPtr<ITextStorage> MakeSample() {
    const auto storage = Tests::MakeTextStorage();
    storage->SetRecognizedText(IdOf(3), Recognized({{u"One line"}, {u"and ?n\u00F6t", 5, 30}}),
                               TParagraphExtraction::Normal);
    storage->SetTable(IdOf(2), {{0, 50, 100}, {0, 50}, {{{0, 0, 1, 1}, IdOf(4)}, {{1, 0, 2, 1}, IdOf(5)}}});
    storage->SetRecognizedText(IdOf(5), Recognized({{u"cell", -7, 9}}), TParagraphExtraction::SingleLines);
    storage->SetBarcodeText(IdOf(1), u"\xD800 12");
    const auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRect({1, 2, 3, 4});
    storage->GetPicture(IdOf(6))->SetRegion(*region);

    CRecognizedText measured = Recognized({{u"bold"}});
    measured.words[0].look = {230, 14, {{0x2010C0}, Kavari::WhiteColor}, true, 0, false, {97, 2, 100, 1}};
    storage->SetRecognizedText(IdOf(7), std::move(measured), TParagraphExtraction::Normal);
    const auto text = Tests::FindText(*storage, 7);
    text->SetHasFileFonts(true);
    CCharParams params;
    params.isBold = true;
    text->SetCharParams(0, 0, 2, params, {ECharParam::Bold});
    CParagraphFormat format;
    format.spaceBefore = 600;
    text->SetParagraphFormat(0, format);
    return storage;
}

TEST_F(TextStorage, StoresEverything) {
    const auto sample = MakeSample();
    sample->SetLexicalTokens({{IdOf(7), 4, {{0, {{0, 0, 20, 20}}, {10, 10}}, {2, {}, {}}}}});
    VObj::CopyObject(*sample, *storage);
    EXPECT_EQ(VObj::StoredBytes(*storage), VObj::StoredBytes(*sample));
    EXPECT_EQ(TextOf(*storage, 3), "One line/and ?n\u00F6t");
    EXPECT_EQ(*storage->GetRecognizedText(IdOf(3)), *sample->GetRecognizedText(IdOf(3)));
    EXPECT_EQ(Text(3)->GetRecognized(0, 9).rect, (VObj::CRect{5, 30, 15, 50}));
    EXPECT_EQ(VObj::As<ITextBarcode>(storage->FindElement(IdOf(1)))->GetText(), u"\xD800 12");
    EXPECT_EQ(storage->GetPicture(IdOf(6))->GetRegion()->GetBoundingRect(), (VObj::CRect{1, 2, 3, 4}));
    EXPECT_EQ(storage->GetElements().size(), 7u);
    EXPECT_EQ(storage->GetRecognizedText(IdOf(7))->words[0].look,
              (CWordLook{230, 14, {{0x2010C0}, Kavari::WhiteColor}, true, 0, false, {97, 2, 100, 1}}));
    EXPECT_TRUE(Text(7)->HasFileFonts());
    EXPECT_EQ(storage->GetLexicalTokens(), sample->GetLexicalTokens());
    storage->SetRecognizedText(IdOf(7), Recognized({{u"anew"}}), TParagraphExtraction::Normal);
    EXPECT_TRUE(storage->GetLexicalTokens().empty());
}

TEST_F(TextStorage, LoadsTheFirstForm) {
    const VObj::CBytes stored = Tests::Bytes(
        "000300000003AA9A4F10CEE47643A4DE5A1AD40CBFC8000000000000000000E803000000000000000000FFFFFFFEFFFFFFFE"
        "00AA9A4F10CEE47643A4DE5A1AD40CBFC8000000000000000000E803000000000000000000FFFFFFFEFFFFFFFE01AA9A4F10"
        "CEE47643A4DE5A1AD40CBFC8000000000000000000E803000001000000000000FFFFFFFEFFFFFFFE00010000000000000000"
        "B00400000001FFFFFFFE0000020000000101000000000000000000000000000000020000000745006E0067006C0069007300"
        "6800064700650072006D0061006E000461622063010400002828020002030100002814B400000014B514000014B401010000"
        "00000000000000000000000000000001046162206300030102010102000104010000");
    VObj::LoadStoredBytes(*storage, stored, u"old");
    EXPECT_EQ(TextOf(*storage, 1), "ab c");
    const CParagraph& paragraph = *Text(1)->GetParagraphs()[0];
    EXPECT_EQ(paragraph.format.firstLineIndent, 1200);
    EXPECT_FALSE(paragraph.format.isByHand);
    EXPECT_TRUE(paragraph.params.At(0).isBold && paragraph.params.At(0).byHand.IsEmpty());
    EXPECT_TRUE(paragraph.params.At(1).isSuspicious);
    EXPECT_EQ(storage->GetRecognizedText(IdOf(1))->words[1].look, CWordLook());
}

TEST_F(TextStorage, LoadsTextsWithoutColors) {
    const VObj::CBytes stored = Tests::Bytes(
        "010000000001AA9A4F10CEE47643A4DE5A1AD40CBFC8000000000000000000E803000000000000000000FFFFFFFEFFFFFFFE"
        "00000400000000010000000000000000000000000001FFFFFFFE000100000000000000000000010100000000000000000000"
        "0000000000010000000745006E0067006C006900730068000461622063010400005028020002E60E0101000000002814B400"
        "000014B414000014B4010100000000000000000000000000000000000001046162206300010400010401000000000000");
    VObj::LoadStoredBytes(*storage, stored, u"old");
    EXPECT_EQ(TextOf(*storage, 1), "ab c");
    EXPECT_EQ(storage->GetRecognizedText(IdOf(1))->words[0].look, (CWordLook{230, 14}));
}

TEST_F(TextStorage, TakesBackOnlyWhatSynthesisHasSet) {
    Read(1, {{u"exam-"}});
    const auto text = Text(1);
    CCharParams italic;
    italic.isItalic = true;
    text->SetCharParams(0, 0, 1, italic, {ECharParam::Italic, ECharParam::Suspicious});
    text->InsertParagraph(1, *text->GetParagraphs()[0]);
    CParagraphFormat centered;
    centered.alignment = EAlignment::Center;
    text->SetParagraphFormat(1, centered);
    text->Replace(1, 4, 5, u"\u00AC");
    const VObj::CBytes edited = VObj::StoredBytes(*storage);

    // As synthesis does.
    CParagraphs paragraphs = text->GetParagraphs();
    for (auto& shared : paragraphs) {
        CParagraph paragraph = *shared;
        paragraph.text.back() = u'\u00AC';
        paragraph.params = {};
        for (const auto& run : shared->params.GetRuns()) {
            CCharParams params = run.value;
            params.style = IdOf(8);
            params.size = 240;
            params.fontName = u"Arial";
            paragraph.params.Append(run.end - run.begin, params);
        }
        if (!paragraph.format.isByHand) {
            paragraph.format.indent = 300;
        }
        shared = std::make_shared<const CParagraph>(std::move(paragraph));
    }
    text->SetParagraphs(paragraphs);
    text->SetTextKind(ETextKind::RunningTitle);
    EXPECT_NE(VObj::StoredBytes(*storage), edited);

    text->SetHasFileFonts(true);
    storage->ResetFormatting();
    EXPECT_EQ(text->GetParagraphs()[0]->params.At(1).size, 240);
    text->SetHasFileFonts(false);
    storage->ResetFormatting();
    text->Replace(1, 4, 5, u"\u00AC");
    EXPECT_EQ(VObj::StoredBytes(*storage), edited);
}

TEST_F(TextStorage, SurvivesDamagedTexts) {
    const VObj::CPtr<VObj::IObject> damaged = MakeSample();
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*damaged), [&](VObj::CArchive& archive) {
        damaged->Serialize(archive);
        VObj::StoredBytes(*damaged);
        for (const auto& element : VObj::As<ITextStorage>(damaged)->GetElements()) {
            if (const auto text = VObj::As<IText>(element)) {
                for (int32_t i = 0; i < std::ssize(text->GetParagraphs()); ++i) {
                    for (int32_t index = 0; index < text->GetParagraphs()[static_cast<std::size_t>(i)]->GetLength();
                         ++index) {
                        text->GetRecognized(i, index);
                    }
                }
            }
        }
    });
}

/// They are what a damaged disk leaves of some files.
TEST_F(TextStorage, ZerosAreNoTexts) {
    EXPECT_RAISES(VObj::LoadStoredBytes(*storage, VObj::CBytes(1000), u"zeros"), VObj::ERR_BAD_ARCHIVE);
}

/// Texts as plain lists of paragraphs, edited beside the storage.
using CTextModel = std::map<int, std::vector<VObj::CUnicodeString>>;

class CRandomEdits {
public:
    CRandomEdits(ITextStorage& edited, unsigned seed) : storage(edited), random(seed) {}

    void Edit() {
        const int id = 1 + Random(4);
        const auto text = Tests::FindText(storage, id);
        const int action = Random(9);
        if (!text || action == 0) {
            Read(id);
        } else if (action == 1) {
            storage.RemoveElement(IdOf(id));
            model.erase(id);
        } else if (action == 2 && Random(4) == 0) {
            storage.Clear();
            model.clear();
        } else {
            EditText(*text, model[id], action);
        }
    }

    CTextModel model;

    int Random(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }

private:
    ITextStorage& storage;
    std::mt19937 random;

    void Read(int id) {
        static const Tests::CSampleLine lines[] = {{u"first li?e"}, {u"sec?nd", 3, 30}, {u"a third one", 0, 60}};
        const std::vector<Tests::CSampleLine> read(lines, lines + Random(4));
        storage.SetRecognizedText(IdOf(id), Recognized(read), TParagraphExtraction::SingleLines);
        model[id].clear();
        std::ranges::transform(read, std::back_inserter(model[id]), &Tests::CSampleLine::text);
    }
    void EditText(IText& text, std::vector<VObj::CUnicodeString>& paragraphs, int action) {
        const int count = static_cast<int>(paragraphs.size());
        const int place = Random(count + 1);
        if (action < 4 || place == count) {
            CParagraph added;
            added.Append(u"typed", {});
            text.InsertParagraph(place, added);
            paragraphs.insert(paragraphs.begin() + place, u"typed");
            return;
        }
        VObj::CUnicodeString& paragraph = paragraphs[static_cast<std::size_t>(place)];
        const int length = static_cast<int>(paragraph.size());
        const int from = Random(length + 1);
        const int to = from + Random(length - from + 1);
        if (action == 4) {
            text.RemoveParagraphs(place, place + 1);
            paragraphs.erase(paragraphs.begin() + place);
        } else if (action == 5) {
            CCharParams params;
            params.size = Random(3);
            params.isItalic = Random(2) == 0;
            text.SetCharParams(place, from, to, params, {ECharParam::Size, ECharParam::Italic});
        } else if (action == 6) {
            CParagraphFormat format;
            format.listLevel = Random(3);
            text.SetParagraphFormat(place, format);
        } else {
            const VObj::CUnicodeString typed(static_cast<std::size_t>(Random(4)), u'x');
            text.Replace(place, from, to, typed);
            paragraph.replace(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from), typed);
        }
    }
};

CTextModel ModelOf(ITextStorage& storage) {
    CTextModel model;
    for (const auto& element : storage.GetElements()) {
        auto& paragraphs = model[element->GetId().bytes[0]];
        for (const auto& paragraph : VObj::As<IText>(element)->GetParagraphs()) {
            paragraphs.push_back(paragraph->text);
        }
    }
    return model;
}

TEST_F(TextStorage, UndoesAndRedoesEverything) {
    for (unsigned seed = 0; seed < 10; ++seed) {
        const auto edited = Tests::MakeTextStorage();
        const auto manager = VObj::Make<Undo::CUndoManager>();
        edited->SetUndoManager(manager.Get());
        CRandomEdits edits(*edited, seed);
        // The states before each step, and the one now.
        std::vector<VObj::CBytes> states{VObj::StoredBytes(*edited)};
        for (int step = 0; step < 40; ++step) {
            manager->BeginGroup();
            for (int left = edits.Random(4); left >= 0; --left) {
                edits.Edit();
                ASSERT_EQ(ModelOf(*edited), edits.model) << "seed " << seed;
            }
            manager->EndGroup();
            VObj::CBytes state = VObj::StoredBytes(*edited);
            const auto loaded = VObj::DuplicateObject(*edited);
            ASSERT_EQ(VObj::StoredBytes(*loaded), state);
            if (state != states.back()) {
                states.push_back(std::move(state));
            }
            // Steps that came to nothing in the end may have left events behind.
            for (int left = edits.Random(3); left > 0 && manager->CanUndo(); --left) {
                manager->Undo();
                manager->Redo();
                ASSERT_EQ(VObj::StoredBytes(*edited), states.back());
            }
        }
        std::vector<VObj::CBytes> undone{states.back()};
        const auto follow = [&](auto can, auto act) {
            undone = {VObj::StoredBytes(*edited)};
            while ((*manager.*can)()) {
                (*manager.*act)();
                VObj::CBytes state = VObj::StoredBytes(*edited);
                if (state != undone.back()) {
                    undone.push_back(std::move(state));
                }
            }
        };
        follow(&Undo::CUndoManager::CanUndo, &Undo::CUndoManager::Undo);
        std::ranges::reverse(undone);
        ASSERT_EQ(undone, states) << "seed " << seed;
        follow(&Undo::CUndoManager::CanRedo, &Undo::CUndoManager::Redo);
        ASSERT_EQ(undone, states) << "seed " << seed;
        edited->ResetUndoManager();
    }
}

TEST_F(TextStorage, UndoesLoadingAndDeletedBlocks) {
    Read(1, {{u"old"}});
    const VObj::CBytes before = VObj::StoredBytes(*storage);
    const auto manager = VObj::Make<Undo::CUndoManager>();
    storage->SetUndoManager(manager.Get());
    const auto text = Text(1);
    storage->RemoveElement(IdOf(1));
    VObj::CopyObject(*MakeSample(), *storage);
    EXPECT_TRUE(text->IsDeleted());
    manager->Undo();
    manager->Undo();
    EXPECT_EQ(VObj::StoredBytes(*storage), before);
    EXPECT_FALSE(text->IsDeleted());
    EXPECT_NE(storage->GetRecognizedText(IdOf(1)), nullptr);
    storage->ResetUndoManager();
    EXPECT_FALSE(manager->CanRedo());
}

}  // namespace
}  // namespace TextLayout
