#include "TextSamples.h"

#include "support/Damage.h"
#include "support/Expect.h"

#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextVariantsStorage.h>
#include <VObj/Archive/StoredObjects.h>

namespace TextLayout {
namespace {

using Synthesis::TParagraphExtraction;
using Tests::IdOf;

TEST(TextParagraphs, AreFoundByThePlacesOfLines) {
    using CLines = std::vector<Tests::CSampleLine>;
    const struct {
        const char* lines;
        CLines text;
        const char* paragraphs;
    } cases[] = {
        {"none", {}, ""},
        {"full", {{u"aaaa bbbb", 0, 0}, {u"cccc dddd", 0, 30}, {u"eeee", 0, 60}}, "aaaa bbbb/cccc dddd/eeee"},
        {"with room for the next word",
         {{u"aaaa", 0, 0}, {u"cccc dddd", 0, 30}, {u"eeee", 0, 60}},
         "aaaa|cccc dddd/eeee"},
        {"indented",
         {{u"aaaa bbbbb", 0, 0}, {u"cccc dddd", 20, 30}, {u"eeeeeee eee", 0, 60}},
         "aaaa bbbbb|cccc dddd/eeeeeee eee"},
        {"apart",
         {{u"aaaa bbbb", 0, 0}, {u"cccc dddd", 0, 30}, {u"eeee ffff", 0, 90}, {u"gggg", 0, 120}},
         "aaaa bbbb/cccc dddd|eeee ffff/gggg"},
    };
    const auto storage = Tests::MakeTextStorage();
    for (const auto& [lines, text, paragraphs] : cases) {
        storage->SetRecognizedText(IdOf(1), Tests::Recognized(text), TParagraphExtraction::Normal);
        EXPECT_EQ(Tests::TextOf(*storage, 1), paragraphs) << "lines " << lines;
    }
}

TEST(TextParagraphs, CanKeepTheGapsOfLinesAsBlanks) {
    const auto storage = Tests::MakeTextStorage();
    storage->SetRecognizedText(IdOf(1), Tests::Recognized({{u"a   b?", 20, 0}, {u"cc dd", 0, 30}}),
                               TParagraphExtraction::SpaceFormatted);
    EXPECT_EQ(Tests::TextOf(*storage, 1), "  a   b?|cc dd");
    const auto text = Tests::FindText(*storage, 1);
    EXPECT_EQ(text->GetRecognized(0, 6).rect, (VObj::CRect{60, 0, 70, 20}));
    EXPECT_TRUE(text->GetParagraphs()[0]->params.At(7).isSuspicious);
}

TEST(TextStyles, AreThereFromTheStartAndSurviveDamage) {
    const auto data = VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData");
    const VObj::CPtr<IStyleCollection> styles = data->GetStyles();
    const auto plain = styles->FindCharacterStyle(styles->GetDefaultStyleId());
    ASSERT_TRUE(plain);
    EXPECT_TRUE(plain->IsPlain());
    EXPECT_NE(styles->GetAt(0).name, u"");
    EXPECT_INTERNAL_ERROR(styles->AddParagraphStyle(styles->GetAt(0)));
    EXPECT_INTERNAL_ERROR(styles->AddCharacterStyle({IdOf(2), IdOf(1), {}, {}}));

    CParagraphStyle heading{IdOf(1), u"Mine", EStyleRole::Heading, 2, {}};
    heading.params.size = 280;
    styles->AddParagraphStyle(heading);
    styles->AddCharacterStyle({IdOf(2), IdOf(1), heading.params, {ECharParam::Size}});
    data->SetLegacyValue(-5);
    const auto loaded = VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData");
    const VObj::CPtr<IStyleCollection> loadedStyles = loaded->GetStyles();
    VObj::CopyObject(*data, *loaded);
    EXPECT_EQ(loadedStyles, loaded->GetStyles());
    EXPECT_EQ(loadedStyles->FindParagraphStyle(IdOf(1)), heading);
    EXPECT_EQ(loadedStyles->FindCharacterStyle(IdOf(2))->paragraphStyle, IdOf(1));
    EXPECT_EQ(loaded->GetLegacyValue(), -5);
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*data), [&](VObj::CArchive& archive) {
        loaded->Serialize(archive);
        ASSERT_TRUE(loadedStyles->FindParagraphStyle(loadedStyles->GetDefaultStyleId()));
    });
}

TEST(PageStructure, LeavesOutTextsThatAreGone) {
    const auto storage = Tests::MakeTextStorage();
    storage->SetBarcodeText(IdOf(1), u"1");
    storage->SetBarcodeText(IdOf(2), u"2");
    const auto structure = VObj::CreateObject<IPageStructure>(u"Text::PageStructure");
    structure->SetPage({4});
    structure->SetContent({{{{{{IdOf(1), {{0, 0, 1, 1}}}}, {{IdOf(2), {}}}}}}, {}, {{IdOf(1), {}}}});
    EXPECT_INTERNAL_ERROR(structure->Find(IdOf(1)));

    const auto copy = VObj::As<IPageStructure>(VObj::DuplicateObject(*structure));
    EXPECT_EQ(copy->GetPage(), Kavari::CStoredPageId{4});
    const int32_t references = storage->GetReferenceCount();
    copy->Bind(storage, VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData"));
    EXPECT_EQ(storage->GetReferenceCount(), references + 1);
    EXPECT_EQ(copy->Find(IdOf(2)), (CStructurePlace{0, 1, 0}));
    storage->RemoveElement(IdOf(1));
    EXPECT_EQ(copy->Find(IdOf(1)), std::nullopt);
    EXPECT_TRUE(copy->GetContent().trailing.empty());
    copy->Detach();
    EXPECT_FALSE(copy->IsReady());
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*structure),
                                [&](VObj::CArchive& archive) { copy->Serialize(archive); });
}

TEST(TextVariants, SurviveDamage) {
    const auto variants = VObj::CreateObject<ITextVariantsStorage>(u"Text.TextVariantsStorageClass");
    variants->SetReadings(IdOf(1), {{{0, u"a", 50}}, {{0, u"ab", 40}}});
    variants->SetReadings(IdOf(2), {{{0, u"a", 50}}, {}});
    variants->SetReadings(IdOf(2), {});
    const auto copy = VObj::As<ITextVariantsStorage>(VObj::DuplicateObject(*variants));
    EXPECT_EQ(copy->GetReadings(IdOf(1)), variants->GetReadings(IdOf(1)));
    EXPECT_TRUE(copy->GetReadings(IdOf(2)).IsEmpty());
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*variants),
                                [&](VObj::CArchive& archive) { copy->Serialize(archive); });
}

}  // namespace
}  // namespace TextLayout
