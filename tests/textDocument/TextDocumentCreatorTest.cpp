#include "TextDocument/TextDocumentCreator.h"
#include "engine/FakePageData.h"
#include "engine/TextSamples.h"
#include "support/Expect.h"

#include <DocumentProcessing/Blocks.h>
#include <Text/ITextDocument.h>
#include <TextLayout/IDocumentGlobalData.h>

#include <VObj/Archive/StoredObjects.h>

/// The structured text of some pages.
namespace {

using namespace Kavari;
using testing::ElementsAre;
using Text::EElement;
using VObj::CreateObject;

class CTextPage final : public Tests::CFakePageData {
public:
    const VObj::CPtr<TextLayout::IPageStructure> structure =
        CreateObject<TextLayout::IPageStructure>(u"Text::PageStructure");

    VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() override { return structure; }
    VObj::CPtr<Image::ICoordinatesConverter> GetCoordinatesConverter() override {
        return CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator")
            ->CreateProjection({1000, 1000}, {2, 0, 0, 0, 2, 0, 0, 0, 1});
    }

    /// One paragraph, however the lines lie.
    void Add(int id, const std::vector<Tests::CSampleLine>& lines) {
        const auto block = CreateObject<DocumentProcessing::ITextBlock>(u"DocumentProcessing.TextBlock");
        block->id = Tests::IdOf(id);
        layout->root->children.push_back(block);
        texts->SetRecognizedText(block->id, Tests::Recognized(lines), {});
        TextLayout::CParagraph all;
        for (const auto& paragraph : Tests::FindText(*texts, id)->GetParagraphs()) {
            all.Append(all.text.empty() ? u"" : u"\n", {});
            all.Append(*paragraph);
        }
        Tests::FindText(*texts, id)->SetParagraphs({std::make_shared<const TextLayout::CParagraph>(all)});
    }
    /// Paragraphs that somebody has typed, each with its list level.
    void AddParagraphs(int id, const std::vector<std::pair<VObj::CUnicodeString, int>>& paragraphs) {
        Add(id, {{u"x"}});
        TextLayout::CParagraphs made;
        for (const auto& [text, level] : paragraphs) {
            TextLayout::CParagraph paragraph;
            paragraph.Append(text, {});
            paragraph.format.listLevel = level;
            made.push_back(std::make_shared<const TextLayout::CParagraph>(std::move(paragraph)));
        }
        Tests::FindText(*texts, id)->SetParagraphs(std::move(made));
    }
};

class CPages final : public TextLayout::IDocumentSupplier {
public:
    /// In the order of their numbers.
    VObj::CArray<std::pair<uint32_t, VObj::CPtr<CTextPage>>> pages;
    int supplied = 0;
    int written = 0;

    CTextPage& Add(uint32_t id) {
        pages.emplace_back(id, VObj::Make<CTextPage>());
        return *pages.back().second;
    }

    bool IsReadOnly() const override { return false; }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalDataForWrite() override { return GetGlobalData(); }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() override {
        return CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    }
    VObj::CArray<CPageId> GetAllPageIds() override {
        VObj::CArray<CPageId> ids{{99}};
        std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return CPageId{page.first}; });
        return ids;
    }
    std::set<CPageId> GetPageIds() override {
        const VObj::CArray<CPageId> all = GetAllPageIds();
        return {all.begin() + 1, all.end()};
    }
    void SupplyPage(CPageId) override { ++supplied; }
    VObj::CPtr<TextLayout::IPageData> GetSuppliedPageData(CPageId id) override { return GetPageData(id); }
    VObj::CPtr<TextLayout::IPageData> GetPageData(CPageId id) override {
        return std::ranges::find(pages, id.value, &decltype(pages)::value_type::first)->second;
    }
    void WriteBackPage(CPageId) override { ++written; }
    void CommitGlobalData() override {}
    void ReleasePage(CPageId) override { --supplied; }
};

class TextDocumentCreator : public testing::Test {
protected:
    CPages document;

    Text::CTextDocumentContent Create(VObj::CEnumSet<TTextDocumentOptions> attributes = {}) {
        const auto languages = CreateObject<ILanguageDatabase>(u"LanguageDatabase");
        Text::CTextDocumentContent content =
            CTextDocumentCreator(document, {attributes, 50}, *languages, nullptr).Create();
        EXPECT_EQ(document.supplied, 0);
        return content;
    }
    static VObj::CString Show(VObj::CUnicodeString text) {
        std::ranges::replace(text, u'\u2029', u'|');
        std::ranges::replace(text, u'\u2028', u'/');
        return VObj::ToUtf8(text);
    }
    static VObj::CArray<VObj::CString> WordsOf(const Text::CTextDocumentContent& content) {
        VObj::CArray<VObj::CString> words;
        for (const auto& run : content.numbers.at(u"LexicalWord").GetRuns()) {
            if (run.value != 0) {
                EXPECT_EQ(run.value, std::ssize(words) + 1);
                words.push_back(Show(content.text.substr(static_cast<std::size_t>(run.begin),
                                                         static_cast<std::size_t>(run.end - run.begin))));
            }
        }
        return words;
    }
};

TEST(FlowingText, JoinsLinesAndWords) {
    const struct {
        const char16_t* paragraph;
        const char* flowing;
    } cases[] = {
        {u"exam-\nple", "exam-ple"},
        {u"word\nnext", "word next"},
        {u"\u76F8\u5BF9\n\u5F85 PDF\n\u3002", "\u76F8\u5BF9\u5F85 PDF \u3002"},
        {u"exam\u00AC\nple word on", "example/word on"},
        {u"5 -\nten", "5 - ten"},
        {u"poem\u2028line", "poem/line"},
        {u"cut-\u2028ting it", "cut-ting/it"},
        {u"a\tb\uFFFC"
         u"c\n",
         "a    b c"},
    };
    for (const auto& [paragraph, flowing] : cases) {
        VObj::CUnicodeString text;
        for (const CFlowingChar& letter : CFlowingText().Join(paragraph)) {
            text += letter.letter == u'\u2028' ? u'/' : letter.letter;
        }
        EXPECT_EQ(VObj::ToUtf8(text), flowing);
    }
}

TEST_F(TextDocumentCreator, PagesStandInTheOrderOfTheirNumbers) {
    document.Add(7).Add(1, {{u"first page"}, {u"goes on", 0, 30}});
    document.Add(2).Add(1, {{u"second"}});
    document.Add(5).Add(1, {{u"third"}});
    const Text::CTextDocumentContent content = Create();
    EXPECT_EQ(Show(content.text), "first page goes on|second|third|");
    EXPECT_EQ(content.GetNumber(u"Page", 0), 1);
    EXPECT_EQ(content.GetNumber(u"Page", 19), 2);
    EXPECT_EQ(content.GetNumber(u"Page", 26), 3);
    EXPECT_EQ(content.GetNumber(u"Language", 0), 0x0409);
    EXPECT_EQ(content.GetNumber(u"LineBreak", 9), 1);
    EXPECT_EQ(content.GetNumber(u"LineBreak", 10), 0);
    EXPECT_EQ(content.properties.count(u"ocrversion"), 1U);
    EXPECT_TRUE(content.rects.empty());
    // It fits together, or it could not be loaded again.
    const auto stored = CreateObject<Text::ITextDocument>(u"QMT.Text.TextDocument");
    stored->SetContent(content);
    EXPECT_EQ(VObj::As<Text::ITextDocument>(VObj::DuplicateObject(*stored))->GetContent(), content);
}

TEST_F(TextDocumentCreator, ListsAndTablesAreElements) {
    CTextPage& page = document.Add(1);
    page.AddParagraphs(1, {{u"one", 0}, {u"deeper", 1}, {u"again", 0}, {u"after", -1}});
    const auto table = CreateObject<DocumentProcessing::ITableBlock>(u"DocumentProcessing.TableBlock");
    table->id = Tests::IdOf(2);
    page.layout->root->children.push_back(table);
    page.texts->SetTable(table->id,
                         {{0, 50, 120}, {0, 30}, {{{0, 0, 1, 1}, Tests::IdOf(3)}, {{1, 0, 2, 1}, Tests::IdOf(4)}}});
    page.texts->SetRecognizedText(Tests::IdOf(4), Tests::Recognized({{u"cell"}}), {});
    const Text::CTextDocumentContent content = Create();
    VObj::CArray<VObj::CString> paths;
    for (const Text::CElement& element : content.elements) {
        if (element.kind == EElement::Paragraph) {
            VObj::CString path = Show(content.text.substr(static_cast<std::size_t>(element.begin),
                                                          static_cast<std::size_t>(element.end - element.begin)));
            for (int32_t i = element.parent; i >= 0; i = content.elements[static_cast<std::size_t>(i)].parent) {
                path += std::to_string(i);
            }
            paths.push_back(path);
        }
    }
    // The second item has the list of the deeper one, and what comes after it.
    EXPECT_THAT(paths, ElementsAre("one|210", "deeper|65410", "again|410", "after|0", "cell|1311100"));
    EXPECT_EQ(content.cells.back(), (Text::CCell{{1, 0, 2, 1}, 70}));
}

TEST_F(TextDocumentCreator, WhatStandsOutsideIsAPartOfItsOwn) {
    for (const uint32_t id : {1U, 2U}) {
        CTextPage& page = document.Add(id);
        page.Add(1, {{u"Header"}});
        page.Add(2, {{u"main text"}});
        page.Add(3, {{u"a note"}});
        page.structure->Bind(page.texts, document.GetGlobalData());
        page.structure->SetContent(
            {.elements = {{{{{Tests::IdOf(3), {}}}}}}, .leading = {{Tests::IdOf(1), {}}}, .trailing = {}});
        page.structure->Detach();
    }
    const Text::CTextDocumentContent content = Create();
    EXPECT_EQ(Show(content.text), "main text|main text|a note|a note|Header|Header|");
    EXPECT_EQ(std::ranges::count(content.elements, EElement::Part, &Text::CElement::kind), 5);
}

TEST_F(TextDocumentCreator, WordsGoOnOverPagesAndKnowTheirPlaces) {
    using enum TTextDocumentOptions;
    CTextPage& first = document.Add(1);
    first.Add(1, {{u"an exam-"}, {u"ple", 0, 30}});
    const auto text = Tests::FindText(*first.texts, 1);
    text->Replace(0, 7, 8, u"\u00AC");
    document.Add(2).Add(1, {{u"on"}});
    for (int round = 0; round < 2; ++round) {
        const Text::CTextDocumentContent content =
            Create({RunLexicalAnalysis, CreateGeometricDataForLexicalTokens, SaveSourceSymbolRects});
        EXPECT_EQ(Show(content.text), "an example|on|");
        EXPECT_THAT(WordsOf(content), ElementsAre("an", "example", "on"));
        ASSERT_EQ(content.geometry.size(), 4U);
        EXPECT_EQ(content.geometry[1].begin, 3);
        EXPECT_EQ(content.geometry[2].end, 10);
        EXPECT_EQ(content.geometry[2].value, (Text::CWordGeometry{{15, 40}, {{0, 30, 30, 50}}}));
        EXPECT_EQ(content.sourceRects[0], (VObj::CRect{0, 0, 5, 10}));
        const auto tokens = first.texts->GetLexicalTokens();
        ASSERT_EQ(tokens.size(), 2U);  // also after a second build
        EXPECT_EQ(tokens[1].parts.size(), 2U);
        EXPECT_EQ(tokens[1].end, 12);
    }
    EXPECT_EQ(document.written, 4);
    EXPECT_THAT(WordsOf(Create({CreateLexicalTokensByRecognizeWords})), ElementsAre("an", "exam", "ple", "on"));

    // Somebody has emptied the last paragraph of a page: the next one's text takes its place.
    text->Replace(0, 0, text->GetParagraphs().front()->GetLength(), u"");
    EXPECT_THAT(WordsOf(Create({RunLexicalAnalysis})), ElementsAre("on"));
}

TEST_F(TextDocumentCreator, WordsThatSomebodyHasTypedAreWhole) {
    using enum TTextDocumentOptions;
    CTextPage& page = document.Add(1);
    page.Add(1, {{u"he dog barks"}});
    const auto text = Tests::FindText(*page.texts, 1);
    text->Replace(0, 3, 6, u"hound");
    text->Replace(0, 0, 0, u"T");
    TextLayout::CParagraph typed;
    typed.Append(u"by hand", {});
    text->InsertParagraph(1, typed);
    EXPECT_THAT(WordsOf(Create({RunLexicalAnalysis})), ElementsAre("The", "hound", "barks", "by", "hand"));
}

}  // namespace
