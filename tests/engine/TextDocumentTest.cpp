#include "support/Damage.h"
#include "support/Expect.h"

#include <NlpTokenizer/IAnalyser.h>
#include <Text/ITextDocument.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Text {
namespace {

using testing::ElementsAre;

/// A heading, a table with one cell and a list, with all that may stand beside the characters.
CTextDocumentContent MakeSample() {
    CTextDocumentContent content;
    content.text = u"Title\u2029cell\u2029item\u2029";
    content.elements = {
        {EElement::Part, -1, 0, 16, -1}, {EElement::Paragraph, 0, 0, 6, 0},   {EElement::Table, 0, 6, 11, -1},
        {EElement::Row, 2, 6, 11, -1},   {EElement::Cell, 3, 6, 11, 0},       {EElement::Paragraph, 4, 6, 11, 1},
        {EElement::List, 0, 11, 16, -1}, {EElement::ListItem, 6, 11, 16, -1}, {EElement::Paragraph, 7, 11, 16, 1}};
    content.formats.resize(2);
    content.formats[0].alignment = TextLayout::EAlignment::Center;
    content.formats[1].listLevel = 0;
    content.cells = {{{0, 0, 1, 1}, 120}};
    TextLayout::CCharParams params;
    params.size = 200;
    content.params.Append(5, params);
    params.isBold = true;
    content.params.Append(11, params);
    content.numbers[u"Page"].Append(16, 1);
    content.numbers[u"Language"].Append(5, 0x409);
    content.variants[u"WordVariant"] = {{6, 7, u"call"}};
    content.geometry = {{0, 5, {{20, 13}, {{0, 0, 10, 10}, {20, 0, 30, 30}}}}};
    content.rects.resize(16);
    content.properties[u"ocrversion"] = u"1.0.0.0";
    return content;
}

TEST(TextDocument, ComesBackAsItWasStored) {
    const auto document = VObj::CreateObject<ITextDocument>(u"QMT.Text.TextDocument");
    EXPECT_EQ(document->GetContent(), CTextDocumentContent());
    document->SetContent(MakeSample());
    const auto copy = VObj::As<ITextDocument>(VObj::DuplicateObject(*document));
    EXPECT_EQ(copy->GetContent(), MakeSample());
    EXPECT_EQ(copy->GetContent().GetNumber(u"Language", 4), 0x409);
    EXPECT_EQ(copy->GetContent().GetNumber(u"Language", 5), 0);

    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*document), [](VObj::CArchive& archive) {
        const auto loaded = VObj::CreateObject<ITextDocument>(u"QMT.Text.TextDocument");
        loaded->Serialize(archive);
        VObj::StoredBytes(*loaded);
    });
}

TEST(TextDocument, ElementsThatDoNotFitAreDamage) {
    const std::function<void(CTextDocumentContent&)> faults[] = {
        [](auto& content) { content.elements[1].parent = 1; },   // in itself
        [](auto& content) { content.elements[3].parent = 0; },   // a row outside a table
        [](auto& content) { content.elements[5].end = 12; },     // longer than its cell
        [](auto& content) { content.elements[8].details = 2; },  // a format that isn't there
        [](auto& content) { content.numbers[u"Page"].Append(1, 2); },
        [](auto& content) { content.geometry[0].end = 17; },
        [](auto& content) { content.rects.pop_back(); },
    };
    for (const auto& spoil : faults) {
        CTextDocumentContent content = MakeSample();
        spoil(content);
        const auto document = VObj::CreateObject<ITextDocument>(u"QMT.Text.TextDocument");
        document->SetContent(content);
        EXPECT_RAISES(VObj::DuplicateObject(*document), VObj::ERR_BAD_ARCHIVE);
    }
}

TEST(TextDocument, WordsOfAllLanguages) {
    const auto analyser = VObj::CreateObject<NlpTokenizer::IAnalyser>(u"NLPTokenizer.Analyser");
    const auto split = [&](VObj::CUnicodeStringView text) {
        VObj::CArray<VObj::CString> words;
        int32_t end = 0;
        for (const NlpTokenizer::CToken& token : analyser->Analyse(text)) {
            EXPECT_EQ(token.begin, std::exchange(end, token.end));
            if (token.kind != NlpTokenizer::EToken::Other) {
                const auto word = text.substr(static_cast<std::size_t>(token.begin),
                                              static_cast<std::size_t>(token.end - token.begin));
                words.push_back(VObj::ToUtf8(word) + (token.kind == NlpTokenizer::EToken::Number ? "#" : ""));
            }
        }
        EXPECT_EQ(end, static_cast<int32_t>(text.size()));
        return words;
    };
    EXPECT_THAT(split(u""), ElementsAre());
    EXPECT_THAT(split(u"Don't pay 3.14 (or more)!"), ElementsAre("Don't", "pay", "3.14#", "or", "more"));
    EXPECT_THAT(split(u"Ёлка, \u05E9\u05DC\u05D5\u05DD"), ElementsAre("Ёлка", "\u05E9\u05DC\u05D5\u05DD"));
    EXPECT_THAT(split(u"我们喜欢音乐"), ElementsAre("我们", "喜欢", "音乐"));
}

}  // namespace
}  // namespace Text
