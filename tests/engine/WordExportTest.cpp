#include "engine/DrawnPages.h"
#include "engine/WrittenFiles.h"

#include <gmock/gmock.h>

#include <set>

namespace OcrExport {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Tests::CExportedDocument;
using Tests::CExportHost;
using Tests::ChangeLooks;
using Tests::CTestFolder;
using Tests::CXmlElement;
using Tests::EFormat;
using Tests::GetSystemFonts;
using Tests::GetTexts;
using Tests::MakeBook;
using Tests::MakeBookParams;
using Tests::MakeChapters;
using Tests::MakeParams;
using Tests::MakePicture;
using Tests::MakeWordParams;
using Tests::SetStyle;
using Tests::WithLooks;
using Tests::Word;
using Tests::Write;
using Tests::WriteDocx;

TEST(WordExport, PaperIsAsWanted) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage({2480, 3508}).AddParagraph(1, {{u"upright", 200, 200}});
    document->AddPage({3508, 2480}).AddParagraph(1, {{u"wide", 200, 200}});
    using Mode = Kavari::TPaperSizeExportMode;
    using Orientation = Kavari::TExportPageOrientation;
    const struct {
        Export::CPaper paper;
        std::vector<std::string> expected;
    } cases[] = {
        {{Mode::ImageSize}, {"11909x16834", "16834x11909"}},
        {{Mode::AutoFlexible}, {"11909x16834", "16834x11909"}},
        {{Mode::UserDefined, {10000, 12000}}, {"10000x12000", "12000x10000"}},
        {{Mode::UserDefined, {10000, 12000}, {}, Orientation::Portrait}, {"10000x12000", "10000x12000"}},
        {{Mode::MaxImageSize}, {"16838x16838", "16838x16838"}},
        {{Mode::ImageSize, {}, {15000, 15000}}, {"15000x16834", "16834x15000"}},
        {{Mode::UserDefined, {20000, 40000}}, {"15840x31680", "31680x15840"}},
    };
    for (const auto& [paper, expected] : cases) {
        const auto params = MakeParams<Export::CWordParams>([&](auto& own) { own.paper = paper; });
        const CXmlElement docx = WriteDocx(*document, params);
        std::vector<std::string> sizes;
        for (const CXmlElement* const size : docx.FindAll("w:pgSz")) {
            sizes.push_back(size->Get("w:w") + "x" + size->Get("w:h"));
        }
        EXPECT_EQ(sizes, expected);
        // All that has a place is still on its paper.
        for (const CXmlElement* const frame : docx.FindAll("w:framePr")) {
            EXPECT_LT(std::stoi(frame->Get("w:x")), 10000);
        }
    }
}

/// Lines that need a little more room don't push the last one to a page of its own.
TEST(WordExport, ClippingsHavePaperBelowTheirLastLine) {
    const struct {
        VObj::CSize size;
        int bottom;
        bool isLonger;
    } cases[] = {{{900, 1500}, 1460, true}, {{900, 1500}, 1000, false}, {{2480, 3508}, 3480, false}};
    for (const auto& [size, bottom, isLonger] : cases) {
        const auto document = VObj::Make<CExportedDocument>();
        document->AddPage(size).AddParagraph(1, {{u"Thank you", 200, bottom}});
        const int height = std::stoi(WriteDocx(*document).FindAll("w:pgSz").at(0)->Get("w:h"));
        EXPECT_EQ(height > size.height * 1440 / 300 + 300, isLonger) << bottom;
    }
}

TEST(WordExport, BlankPagesStayPages) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage({1200, 1600}).AddParagraph(1, {{u"text", 100, 100}});
    document->AddPage({1600, 1200});
    const auto params = [] { return MakeWordParams(Word::PageLayout); };
    EXPECT_EQ(Tests::ReadXml(Write(EFormat::Docx, params(), *document)["word/document.xml"]).FindAll("w:pgSz").size(),
              2u);
    EXPECT_THAT(Write(EFormat::Odt, params(), *document)["content.xml"], HasSubstr("master-page-name='Page2'"));
}

TEST(WordExport, MarginsAreThoseOfTheOwnPaper) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage();  // blank
    document->AddPage().AddParagraph(1, {{u"a line that is longer than any on the next page", 200, 200}});
    document->AddPage({1200, 1600}).AddParagraph(1, {{u"a short line", 400, 200}});
    const auto params = MakeWordParams(Word::Columns);
    const CXmlElement docx = WriteDocx(*document, params);
    std::vector<std::string> margins;
    for (const CXmlElement* const margin : docx.FindAll("w:pgMar")) {
        margins.push_back(margin->Get("w:left"));
    }
    EXPECT_THAT(margins, ElementsAre("0", "960", "1920"));
}

TEST(WordExport, LongNamesThatRunOverTheEdgeOfATextMoveNoMargin) {
    const auto findMargin = [](const char16_t* longest) {
        const auto document = VObj::Make<CExportedDocument>();
        Tests::CExportedPage& page = document->AddPage();
        for (int i = 1; i <= 12; ++i) {
            const char16_t* const line = i == 7 ? longest : u"a line that fills the room for its text";
            page.AddParagraph(i, {{line, 200, 100 * i}, {u"and one that ends", 200, 100 * i + 50}});
        }
        return std::stoi(WriteDocx(*document, MakeWordParams(Word::Columns)).FindAll("w:pgMar").at(0)->Get("w:right"));
    };
    EXPECT_NEAR(findMargin(u"a line with /usr/share/doc/guides/of/all/kinds/and/more"),
                findMargin(u"a line like the others"), 100);
}

TEST(WordExport, WhatBeginsAPageStandsBehindItsBreak) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"above", 200, 200}});
    auto& page = document->AddPage();
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 1, {200, 300, 900, 303});
    page.AddParagraph(2, {{u"below", 200, 400}});
    const auto params = [] { return MakeWordParams(Word::FormattedStream); };
    const auto order = [](const std::string& text, std::initializer_list<const char*> parts) {
        std::size_t last = 0;
        for (const char* const part : parts) {
            last = text.find(part, last);
            EXPECT_NE(last, text.npos) << part;
        }
    };
    // The border of a paragraph is drawn above a break in it.
    order(Write(EFormat::Docx, params(), *document)["word/document.xml"],
          {"above<", "w:type='page'/></w:r></w:p>", "<w:pBdr>", "below<"});
    order(Write(EFormat::Rtf, params(), *document)["file"], {"above}", "\\page\\par", "\\brdrt", "below}"});
    const auto hasBreak = [&](const char* border) {
        const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, params(), *document)["content.xml"]);
        return std::ranges::any_of(odt.FindAll("style:paragraph-properties"), [&](const CXmlElement* properties) {
            return properties->Get("fo:break-before") == "page" && properties->Get("fo:border-top") == border;
        });
    };
    EXPECT_TRUE(hasBreak("0.75pt solid #000000"));
    EXPECT_FALSE(hasBreak(""));
}

TEST(WordExport, PagesWithColumnsAreAsLongAsTheyWere) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    constexpr int count = 30;
    for (int i = 0; i < count; ++i) {
        page.AddParagraph(i + 1, {{u"no letter hangs down so", 200, 300 + 90 * i}, {u"no line is", 200, 342 + 90 * i}});
    }
    page.AddParagraph(count + 1, {{u"an address, say", 1500, 3100}});
    const CXmlElement docx = WriteDocx(*document);
    int bottom = std::stoi(docx.FindAll("w:pgMar").at(0)->Get("w:top"));
    const auto distances = docx.FindAll("w:spacing");
    ASSERT_EQ(distances.size(), count + 1u);
    for (const CXmlElement* const distance : distances) {
        const int lines = distance != distances.back() ? 2 : 1;
        bottom += std::stoi(distance->Get("w:before")) + lines * std::stoi(distance->Get("w:line"));
    }
    const int baseline = (3100 + 20) * 1440 / 300;
    EXPECT_NEAR(bottom, baseline, 100);
    EXPECT_NEAR(std::stoi(docx.FindAll("w:ind").back()->Get("w:left")), (1500 - 200) * 1440 / 300, 57);
}

TEST(WordExport, TextsBelowManyTablesStandAsHighAsTheyDid) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    constexpr int count = 12;
    for (int i = 0; i < count; ++i) {
        const int top = 300 + 220 * i;
        page.AddTable(10 * i + 1, {200, 900}, {top, top + 60}, {{{0, 0, 1, 1}, u"cell"}});
        page.AddParagraph(10 * i + 5, {{u"a text below", 200, top + 150}});
    }
    const CXmlElement docx = WriteDocx(*document);
    int bottom = std::stoi(docx.FindAll("w:pgMar").at(0)->Get("w:top"));
    for (const CXmlElement* const row : docx.FindAll("w:trHeight")) {
        bottom += std::stoi(row->Get("w:val"));
    }
    const auto addTexts = [&](const CXmlElement& element, int sign) {
        for (const CXmlElement* const distance : element.FindAll("w:spacing")) {
            bottom += sign * (std::stoi(distance->Get("w:before")) + std::stoi(distance->Get("w:line")));
        }
    };
    addTexts(docx, 1);
    for (const CXmlElement* const cell : docx.FindAll("w:tc")) {
        addTexts(*cell, -1);
    }
    EXPECT_NEAR(bottom, (300 + 220 * (count - 1) + 150 + 20) * 1440 / 300, 100);
}

TEST(WordExport, NotesBesideATextMoveItNotDown) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"a note", 200, 600}, {u"goes on", 200, 650}});
    page.AddParagraph(2, {{u"the text", 600, 300}, {u"goes on", 600, 600}, {u"and ends", 600, 900}});
    const CXmlElement docx = WriteDocx(*document);
    for (const CXmlElement* const distance : docx.FindAll("w:spacing")) {
        // Some programs apply the room above a section's first column to all of them.
        EXPECT_LT(std::stoi(distance->Get("w:before")), 100);
    }
    // Others end the page below a blank line of its own.
    EXPECT_EQ(docx.FindAll("w:keepNext").size(), 1u);
}

TEST(WordExport, ColumnsStandAsFarBelowOthersWhicheverOfThoseIsLongest) {
    const auto findGap = [](const std::vector<Tests::CSampleLine>& left) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddParagraph(1, left);
        page.AddParagraph(2, {{u"Invoice", 1500, 300}});
        page.AddParagraph(3, {{u"an address", 200, 700}, {u"goes on", 200, 750}});
        page.AddParagraph(4, {{u"a date", 900, 700}, {u"and more", 900, 750}});
        const CXmlElement docx = WriteDocx(*document);
        int gap = 0;
        for (const CXmlElement* const distance : docx.FindAll("w:spacing")) {
            gap = std::max(gap, distance->Get("w:lineRule") == "exact" ? std::stoi(distance->Get("w:line")) : 0);
        }
        return gap;
    };
    const int gap = findGap({{u"a name", 200, 300}, {u"a town", 200, 350}});
    EXPECT_NEAR(gap, (700 - 350) * 1440 / 300, 60);
    EXPECT_EQ(findGap({{u"a name", 200, 300}, {u"a street", 200, 350}, {u"a town", 200, 400}}), gap);
}

/// A heading may run over some columns only. What stands behind these is a box with a place of its own; where something
/// stands before them, all texts have one.
TEST(WordExport, TextsThatAreNoColumnsKeepTheirPlaces) {
    for (const int left : {1400, 50}) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        const auto makeColumn = [](const char16_t* text, int x) {
            return std::vector<Tests::CSampleLine>{
                {text, x, 300}, {u"goes on", x, 350}, {u"and on", x, 400}, {u"and on", x, 450}, {u"and ends", x, 550}};
        };
        page.AddParagraph(1, makeColumn(u"left column", 300));
        page.AddParagraph(2, makeColumn(u"next column", 550));
        const auto count = [&](const char* tag) { return WriteDocx(*document).FindAll(tag).size(); };
        EXPECT_EQ(count("w:framePr"), 0u);
        page.AddParagraph(3, {{u"a heading as wide as two of the columns", 300, 600}});
        page.AddParagraph(4, {{u"a column", left, 300}, {u"that reaches", left, 500}, {u"below it", left, 700}});
        const bool isBehind = left > 300;
        EXPECT_EQ(count("w:framePr"), isBehind ? 0u : 4u);
        EXPECT_EQ(count("w:tblpPr"), isBehind ? 1u : 0u);
    }
}

/// Below each other they would push all that follows down.
TEST(WordExport, ShortTextsSideBySideStandInCells) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    int id = 0;
    const auto add = [&](const std::vector<Tests::CSampleLine>& lines) { page.AddParagraph(++id, lines); };
    // Above a table, some names of columns may stand, with lines below some of them.
    for (const auto& [name, left] : {std::pair{u"Women", 600}, {u"Men", 1000}, {u"Girls", 1400}, {u"Boys", 1800}}) {
        add({{name, left, 400}});
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", ++id, {left - 50, 423, left + 250, 426});
    }
    add({{u"Age", 200, 410}, {u"group", 200, 440}});
    add({{u"In a column of its own there is a long text", 200, 600},
         {u"that goes on", 200, 650},
         {u"and on", 200, 700}});
    add({{u"and ends here", 200, 750}});
    add({{u"Beside that column", 1200, 600}, {u"there is another one", 1200, 650}, {u"that ends", 1200, 1200}});
    // Nor do these stand below each other: no column is divided by two short texts.
    add({{u"A place", 200, 900}, {u"and a date", 200, 930}});
    add({{u"A name", 600, 905}, {u"and a town", 600, 935}});
    const CXmlElement docx = WriteDocx(*document);
    const auto tables = docx.FindAll("w:tbl");
    ASSERT_EQ(tables.size(), 2u);
    EXPECT_THAT(GetTexts(tables[0]->FindAll("w:tc")),
                ElementsAre("Age group", "Women", "Men", "Girls", "Boys", "", "", "", "", ""));
    EXPECT_EQ(tables[0]->FindAll("w:tcBorders").size(), 4u);
    EXPECT_THAT(GetTexts(tables[1]->FindAll("w:tc")), ElementsAre("A place and a date", "A name and a town"));
    EXPECT_EQ(docx.FindAll("w:col").size(), 2u);
    EXPECT_EQ(docx.FindAll("w:pBdr").size(), 0u);
}

/// As in a CV: a line more in one column would part all that follow from their names.
TEST(WordExport, NamesWithTextsBesideThemAreRowsOfATable) {
    const auto addTo = [](Tests::CExportedPage& page, int id, const std::vector<Tests::CSampleLine>& lines,
                          auto alignment) {
        const auto text = page.AddText(id, lines);
        auto paragraphs = text->GetParagraphs();
        VObj::CArray<std::shared_ptr<const TextLayout::CParagraph>> changed;
        for (const auto& paragraph : paragraphs) {
            auto copy = std::make_shared<TextLayout::CParagraph>(*paragraph);
            copy->format.alignment = alignment;
            changed.push_back(std::move(copy));
        }
        text->SetParagraphs(std::move(changed));
    };
    using TextLayout::EAlignment;
    for (const bool areNames : {true, false}) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        addTo(page, 1,
              {{u"Gender", 480, 400},
               {u"Work", 520, 500},
               {u"Dates", 500, 600},
               {u"Place", 500, 700},
               {u"Employer", 440, 800}},
              areNames ? EAlignment::Right : EAlignment::Left);
        addTo(page, 2,
              {{u"Female", 800, 400}, {u"Since the summer", 800, 600}, {u"London", 800, 700}, {u"A shop", 800, 800}},
              EAlignment::Left);
        const CXmlElement docx = WriteDocx(*document);
        const auto tables = docx.FindAll("w:tbl");
        ASSERT_EQ(tables.size(), areNames ? 1u : 0u);
        if (areNames) {
            EXPECT_THAT(GetTexts(tables[0]->FindAll("w:tc")),
                        ElementsAre("Gender", "Female", "Work", "", "Dates", "Since the summer", "Place", "London",
                                    "Employer", "A shop"));
        }
    }
}

/// So do years that stand alone in their column, each beside what happened then.
TEST(WordExport, YearsWithTextsBesideThemAreRowsOfTables) {
    const char16_t* const story = u"what was done there in all these months, told at some length";
    for (const int shift : {0, 25}) {  // no years begin between the lines of a text
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddText(1, {{u"1996", 300, 400, 40},
                         {u"(6 months)", 300, 450, 40},
                         {u"1997", 300, 500 + shift},
                         {u"1998", 300, 600},
                         {u"Abroad", 280, 800},
                         {u"1999", 300, 900}});
        page.AddText(2, {{u"A shop", 600, 400},
                         {story, 600, 450},
                         {u"A mill", 600, 500},
                         {story, 600, 550},
                         {u"A farm", 600, 600}});
        page.AddText(3, {{u"A ship", 600, 900}, {story, 600, 950}});
        const auto tables = WriteDocx(*document).FindAll("w:tbl");
        ASSERT_EQ(tables.size(), shift == 0 ? 2u : 0u);
        if (shift == 0) {
            EXPECT_EQ(tables[0]->FindAll("w:tr").size(), 3u);
            EXPECT_EQ(GetTexts(tables[1]->FindAll("w:tc")).front(), "1999");
        }
    }
}

static std::vector<Tests::CSampleLine> RepeatLine(const char16_t* line, int left, int top, int count) {
    std::vector<Tests::CSampleLine> lines;
    for (int i = 0; i < count; ++i) {
        lines.push_back({line, left, top + 50 * i});
    }
    return lines;
}

TEST(WordExport, LongCaptionsSideBySideInAColumnStandInCells) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    int id = 0;
    const auto add = [&](const char16_t* line, int left, int top, int count) {
        page.AddParagraph(++id, RepeatLine(line, left, top, count));
    };
    add(u"The first column is a long text", 200, 300, 20);
    page.AddPicture(++id, {1200, 300, 2000, 600});
    add(u"A house", 1200, 640, 6);
    add(u"A garden", 1600, 640, 5);
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:tbl").size(), 1u);
    EXPECT_THAT(GetTexts(docx.FindAll("w:tc")), ElementsAre("A house A house A house A house A house A house",
                                                            "A garden A garden A garden A garden A garden"));
}

TEST(WordExport, TextsSideBySideAreNotPushedDownByALogoBesideThem) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.picture = MakePicture(page.size);
    int id = 0;
    const auto add = [&](const char16_t* line, int left, int top, int count) {
        page.AddParagraph(++id, RepeatLine(line, left, top, count));
    };
    add(u"The first column is a long text", 200, 300, 20);
    add(u"And so is the second column of this long page", 1200, 300, 8);
    add(u"Ask us", 1200, 900, 2);
    add(u"The mill", 1600, 900, 3);
    page.AddPicture(++id, {1900, 890, 2000, 1040});
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:tbl").size(), 1u);
    EXPECT_THAT(GetTexts(docx.FindAll("w:tc")), ElementsAre("Ask us Ask us", "The mill The mill The mill"));
    EXPECT_EQ(docx.FindAll("wp:wrapNone").size(), 1u);
}

/// What an item is may stand above its price. Names and dates beside each other are no such rows.
TEST(WordExport, AmountsBelowEachOtherStandInCells) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    std::vector<Tests::CSampleLine> lines;
    for (const char16_t* const line :
         {u"Cashier: Ann       12.03.2026", u"Till: 7            17:45", u"White bread", u"        2 x       2.80",
          u"Tea", u"        1 x       5.25", u"Total with tax 6% 8.05", u"Thank you"}) {
        lines.push_back({line, 200, 300 + 40 * static_cast<int>(lines.size())});
    }
    page.AddText(1, lines);
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:tbl").size(), 1u);
    EXPECT_THAT(GetTexts(docx.FindAll("w:tc")),
                ElementsAre("White bread", "", "2 x", "2.80", "Tea", "", "1 x", "5.25", "Total with tax 6%", "8.05"));
    EXPECT_THAT(docx.text, HasSubstr("Thank you"));
}

/// However its words stand below the figures of others.
TEST(WordExport, TheNameOfASumIsOneCell) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddText(1,
                                {{u"Buns      0.84 10     8.40", 200, 300}, {u"Total tax of all:     8.40", 200, 340}});
    EXPECT_THAT(GetTexts(WriteDocx(*document).FindAll("w:tc")),
                ElementsAre("Buns", "0.84 10", "8.40", "Total tax of all:", "8.40"));
}

/// They stand no further from each other than words do, but below each other.
TEST(WordExport, FiguresInNarrowColumnsStandInCells) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddText(1, {{u"White rolls 2.13  3 0 10      6.39", 200, 300},
                                    {u"Bread       2.97  4 0  1     11.88", 200, 340},
                                    {u"Buns        0.72 20 0  4     14.40", 200, 380}});
    EXPECT_THAT(GetTexts(WriteDocx(*document).FindAll("w:tc")),
                ElementsAre("White rolls", "2.13", "3", "0", "10", "6.39", "Bread", "2.97", "4", "0", "1", "11.88",
                            "Buns", "0.72", "20", "0", "4", "14.40"));
}

/// A part of a paragraph can't begin lower than its column does.
TEST(WordExport, NotesAboveAColumnMoveNoOtherOne) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto text = page.AddParagraph(1, {{u"a note below a table", 200, 300}});
    page.AddParagraph(2, {{u"The first column", 200, 500}, {u"goes on", 200, 550}});
    page.AddParagraph(3, {{u"in the next one", 1200, 500}, {u"and ends", 1200, 550}},
                      [](auto& paragraph) { paragraph.format.goesOn = true; });
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_LT(docx.find("a table"), docx.find("<w:sectPr"));
    EXPECT_GT(docx.find("The first"), docx.find("<w:sectPr"));
}

TEST(WordExport, LongColumnsComeWholeBeforeShorterOnes) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"The first column", 200, 300}, {u"goes on", 200, 350}});
    page.AddParagraph(2, {{u"below the second one.", 200, 410}, {u"It is long", 200, 460}});
    page.AddParagraph(3, {{u"The second column", 1200, 300}, {u"is short", 1200, 350}});
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_LT(docx.find("It is long"), docx.find("The second"));
}

/// As on a fold of the paper.
TEST(WordExport, LinesThatWereReadAcrossColumnsBelongToTheirTexts) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto addText = [&](int number, int left, int top, const char16_t* first) {
        std::vector<Tests::CSampleLine> lines{{first, left, top}};
        for (int y = top + 30; y < top + 300; y += 30) {
            lines.push_back({u"a line that is as long as its column is wide", left, y});
        }
        page.AddParagraph(number, lines);
    };
    addText(1, 200, 600, u"The first column begins here, as all others do");
    addText(2, 200, 930, u"and goes on below the fold");
    addText(3, 700, 600, u"The second column begins here, and runs on");
    addText(4, 700, 930, u"and ends");
    page.AddParagraph(
        5, {{u"a line on a fold is as long as others here        and its neighbour in the other column", 200, 900}});
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_LT(docx.find("a line on a fold"), docx.find("and goes on"));
    EXPECT_LT(docx.find("and goes on"), docx.find("The second column"));
    EXPECT_LT(docx.find("The second column"), docx.find("and its neighbour"));
}

/// Two columns, each with a text that runs around what stands between the heights.
static void AddCutColumns(Tests::CExportedPage& page, int top, int bottom) {
    for (const int column : {0, 1}) {
        std::vector<Tests::CSampleLine> lines;
        for (int y = 600; y < 2000; y += 50) {
            const bool isCut = y > top && y < bottom;
            lines.push_back({isCut ? u"a shorter line that runs on beside it"
                                   : u"a line that is as long as its column is wide, which runs on and",
                             column == 1 ? (isCut ? 1160 : 900) : 200, y});
        }
        page.AddParagraph(column + 1, lines);
    }
}

/// A quotation with its author, or a photo.
TEST(WordExport, TextsOfColumnsRunAroundWhatCutsIntoThem) {
    for (const bool isPicture : {false, true}) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        AddCutColumns(page, 1000, 1400);
        if (isPicture) {
            page.picture = MakePicture(page.size);
            page.AddPicture(3, {600, 1010, 1130, 1390});
        } else {
            page.AddText(
                3, {{u"A quotation that stands in both of the two columns", 610, 1100}, {u"Its author", 800, 1300}});
        }
        const CXmlElement docx = WriteDocx(*document);
        EXPECT_EQ(docx.FindAll("w:col").size(), 2u);
        const auto frames = docx.FindAll("w:framePr");
        EXPECT_EQ(frames.size(), isPicture ? 0u : 2u);
        EXPECT_EQ(docx.FindAll("wp:wrapSquare").size(), isPicture ? 1u : 0u);
        for (const CXmlElement* const frame : frames) {  // one for both paragraphs
            EXPECT_EQ(frame->Get("w:y"), frames.front()->Get("w:y"));
        }
        if (!isPicture) {
            const std::string odt = Write(EFormat::Odt, MakeWordParams(Word::Columns), *document)["content.xml"];
            EXPECT_EQ(Tests::ReadXml(odt).FindAll("draw:frame").size(), 1u);
        }
    }
}

/// They are narrower than what a scan may add to a text.
TEST(WordExport, SingleFiguresBelowEachOtherAreOneColumn) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"1", 200, 300}});
    page.AddParagraph(2, {{u"2", 200, 450}});
    page.AddParagraph(3, {{u"a candle", 600, 290}, {u"a box of matches", 600, 500}});
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(docx.FindAll("w:col").size(), 2u);
}

TEST(WordExport, PicturesSideBySideAreFollowedByTheirOwnTexts) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    int id = 0;
    for (const auto& [text, left, top] :
         {std::tuple{u"Step 1", 200, 200}, {u"Step 2", 1200, 200}, {u"Step 3", 200, 900}, {u"Step 4", 1200, 900}}) {
        page.AddPicture(++id, {left, top, left + 800, top + 500});
        page.AddParagraph(++id, {{text, left, top + 540}});
    }
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_LT(docx.find("Step 2"), docx.find("Step 3"));
}

TEST(WordExport, TitlesBesideALogoStayAboveColumns) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Logo", 200, 300}});
    page.AddParagraph(2, {{u"A title that reaches over both of the columns below", 500, 300}});
    page.AddParagraph(3, {{u"The first column", 200, 500}, {u"is as wide as it can be", 200, 550}});
    page.AddParagraph(4, {{u"The second column", 1000, 500}, {u"is as wide as the first", 1000, 550}});
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_LT(docx.find("A title"), docx.find("The first"));
}

TEST(WordExport, TextsThatGoOnAtTheTopOfAColumnHaveNoPictureAboveThem) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"A title", 200, 300}});
    page.AddPicture(2, {1200, 200, 1500, 380});
    page.AddParagraph(3, {{u"The first column", 200, 500}, {u"goes on", 200, 550}});
    page.AddParagraph(4, {{u"in the second", 1200, 500}, {u"and ends.", 1200, 550}},
                      [](auto& paragraph) { paragraph.format.goesOn = true; });
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    const std::string cut = docx.substr(docx.find("goes on"), docx.find("in the second") - docx.find("goes on"));
    EXPECT_THAT(cut, HasSubstr("'column'"));
    EXPECT_EQ(cut.find("<w:drawing>"), cut.npos) << cut;
}

/// The first line is indented, and as far from the others as these are from each other.
TEST(WordExport, TextsWhoseFirstLineIsABlockOfItsOwnAreOneParagraph) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"The first line of a text", 260, 300}});
    page.AddParagraph(2, {{u"goes on far below it and", 200, 370}, {u"ends here.", 200, 440}},
                      [](auto& paragraph) { paragraph.format.goesOn = true; });
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("The first line of a text goes on far below it and ends here."));
}

/// Behind a break in a paragraph, some programs forget how it looks.
TEST(WordExport, TextsThatGoOnInTheNextColumnKeepTheirLooks) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"The first column", 200, 300}, {u"goes on", 200, 350}});
    page.AddParagraph(3, {{u"in the second", 1200, 300}, {u"which is stretched", 1200, 350}, {u"and ends.", 1200, 400}},
                      [](auto& paragraph) {
                          paragraph.format.goesOn = true;
                          paragraph.format.justification = TextLayout::EJustification::LastLineLeft;
                      });
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    const std::string cut = docx.substr(docx.find("goes on"), docx.find("in the second") - docx.find("goes on"));
    EXPECT_THAT(cut, testing::ContainsRegex("<w:jc w:val='both'/>.*'column'"));
    const std::string rtf = Write(EFormat::Rtf, MakeWordParams(Word::Columns), *document)["file"];
    const std::string rtfCut = rtf.substr(rtf.find("goes on"), rtf.find("in the second") - rtf.find("goes on"));
    EXPECT_LT(rtfCut.find("\\column"), rtfCut.find("\\qj")) << rtfCut;
    EXPECT_NE(rtfCut.find("\\qj"), rtfCut.npos) << rtfCut;
}

/// Some programs forget how a paragraph looks that begins with a break and ends a section.
TEST(WordExport, NoParagraphBeginsAColumnAndEndsItsSection) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Print and Copy", 200, 300}, {u"of Exeter", 200, 350}});
    page.AddParagraph(2, {{u"Invoice", 1200, 300}});
    page.AddParagraph(3, {{u"a text that is as wide as the page, with a great many letters that nobody counts, or even "
                           u"reads if it can be helped",
                           200, 500}});
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(docx.FindAll("w:cols").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:br").size(), 1u);
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        EXPECT_TRUE(paragraph->FindAll("w:sectPr").empty() || paragraph->FindAll("w:br").empty());
    }
}

/// Some programs forget an empty paragraph that ends a section, and so the line that it draws.
TEST(WordExport, NoLineEndsItsSection) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"a text that is as wide as the page, with a great many letters that nobody counts, or even "
                           u"reads if it can be helped",
                           200, 300}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {200, 400, 1400, 403});
    page.AddParagraph(3, {{u"Print and Copy", 200, 500}, {u"of Exeter", 200, 550}});
    page.AddParagraph(4, {{u"Invoice", 1200, 500}});
    const CXmlElement docx = WriteDocx(*document);
    int lines = 0;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        const bool isLine = !paragraph->FindAll("w:pBdr").empty();
        lines += isLine ? 1 : 0;
        EXPECT_FALSE(isLine && !paragraph->FindAll("w:sectPr").empty());
    }
    EXPECT_EQ(lines, 1);
    EXPECT_EQ(docx.FindAll("w:sectPr").size(), 2u);
}

TEST(WordExport, TitlesInNarrowLettersStayOneLine) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"GRAMOPHONE", 200, 300}});
    page.AddParagraph(2, {{u"a text of", 200, 400}, {u"two lines", 200, 440}});
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
    });
    const CXmlElement docx = WriteDocx(*document, params);
    EXPECT_NEAR(std::stoi(docx.FindAll("w:w").at(0)->Get("w:val")), 35, 5);
}

/// Their words stand far apart, too, but with one blank between them.
TEST(WordExport, LettersThatADesignerHasSetApartStayWords) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"CEDAR COUNTY", 200, 300, 10}}, [](TextLayout::CParagraph& paragraph) {
        TextLayout::CRecognizedText text = *paragraph.places.At(0).text;
        for (TextLayout::CRecognizedChar& letter : text.chars) {
            letter.rect.right -= letter.rect.IsEmpty() ? 0 : 8;
        }
        paragraph.places = {};
        paragraph.places.Append(paragraph.GetLength(),
                                {std::make_shared<const TextLayout::CRecognizedText>(std::move(text)), 0});
    });
    page.AddParagraph(2, {{u"Rescue Society", 200, 360}});
    const auto params = MakeParams<Export::CWordParams>(
        [](auto& changed) { changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true); });
    const CXmlElement docx = WriteDocx(*document, params);
    EXPECT_THAT(GetTexts(docx.FindAll("w:t")), ElementsAre("CEDAR COUNTY", "Rescue Society"));
    std::vector<std::size_t> spacings;
    for (const CXmlElement* const looks : docx.FindAll("w:rPr")) {
        spacings.push_back(looks->FindAll("w:spacing").size());
    }
    EXPECT_THAT(spacings, ElementsAre(1, 0));
}

/// The last line would have room for wider ones.
TEST(WordExport, LettersOfOneLookAreEquallyWide) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const char16_t* const line = u"the letters of this page are a little narrow";
    page.AddParagraph(1, {{line, 200, 300}, {line, 200, 340}, {line, 200, 380}});
    page.AddParagraph(2, {{line, 200, 450}, {line, 200, 490}, {u"and end here", 200, 530}});
    page.AddParagraph(3, {{u"so are those", 200, 600}});
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    std::set<std::string> widths;
    for (const CXmlElement* const run : docx.FindAll("w:r")) {
        const auto width = run->FindAll("w:w");
        widths.insert(width.empty() ? "100" : width.front()->Get("w:val"));
    }
    EXPECT_EQ(widths.size(), 1u);
    EXPECT_NE(*widths.begin(), "100");
}

TEST(WordExport, LinesNeedNoMoreRoomThanOnThePage) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"the letters of this page", 200, 300}, {u"are narrow ones", 200, 350}});
    const auto fonts = GetSystemFonts();
    const auto word = MakeParams<Export::CWordParams>([&](auto& changed) {
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
        changed.fonts = fonts;
    });
    const CXmlElement docx = WriteDocx(*document, word);
    EXPECT_LT(std::stoi(docx.FindAll("w:w").at(0)->Get("w:val")), 90);
    const auto findSize = [&](const VObj::CPtr<Fonts::IFontFactory>& own) {
        const auto slides = MakeParams<Export::CSlideParams>([&](auto& changed) { changed.fonts = own; });
        const CXmlElement slide = Tests::ReadXml(Write(EFormat::Pptx, slides, *document)["ppt/slides/slide1.xml"]);
        return std::stoi(slide.FindAll("a:rPr").at(0)->Get("sz"));
    };
    EXPECT_LT(findSize(fonts), findSize(nullptr));
}

/// Programs take another one for it, which is as wide as what was measured.
TEST(WordExport, LinesInFontsThatAreMissingNeedNoMoreRoomEither) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"the letters of this page", 200, 300}, {u"are narrow ones", 200, 350}},
                                     WithLooks([](auto& looks) { looks.fontName = u"Bookman Old Style"; }));
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
        changed.fonts = GetSystemFonts();
    });
    const auto widths = WriteDocx(*document, params).FindAll("w:w");
    ASSERT_FALSE(widths.empty());
    EXPECT_LT(std::stoi(widths.front()->Get("w:val")), 90);
}

/// Theirs look otherwise in those places.
TEST(WordExport, UsualSignsAreNotWrittenInFontsOfSigns) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"19 \u00D7 38", 200, 300}},
                                     WithLooks([](auto& looks) { looks.fontName = u"Symbol"; }));
    for (const auto& fonts : WriteDocx(*document, MakeParams<Export::CWordParams>()).FindAll("w:rFonts")) {
        EXPECT_NE(fonts->Get("w:ascii"), "Symbol");
    }
}

/// Or the end of a receipt would come onto another page.
TEST(WordExport, CloseLinesNeedNoMoreRoomThanOnThePage) {
    constexpr int lineCount = 10;
    constexpr int distance = 28;
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    for (int line = 0; line < lineCount; ++line) {
        page.AddParagraph(line + 1, {{u"White bread and rolls    2.50", 200, 300 + distance * line}},
                          WithLooks([](auto& looks) { looks.size = 140; }));
    }
    const auto params = MakeParams<Export::CWordParams>([&](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    double height = 0;
    for (const CXmlElement* const spacing : docx.FindAll("w:spacing")) {
        const double line = std::stoi(spacing->Get("w:line"));
        height += std::stoi(spacing->Get("w:before")) +
                  (spacing->Get("w:lineRule") == "exact" ? line : line / 240 * 1.15 * 140);
    }
    EXPECT_LT(height, (lineCount + 0.5) * distance * 1440 / 300);
}

/// Columns are a little wider than their texts, which must not bring up a short word from the next line.
TEST(WordExport, LinesBreakWhereTheyDoOnThePage) {
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.fonts = GetSystemFonts();
    });
    const auto findIndent = [&](const char16_t* nextLine, TextLayout::EJustification justification) {
        const auto document = VObj::Make<CExportedDocument>();
        document->AddPage().AddParagraph(
            1, {{u"a line that fills the whole width of its page", 200, 300}, {nextLine, 200, 350}},
            [&](TextLayout::CParagraph& paragraph) {
                ChangeLooks(paragraph, [](auto& looks) { looks.size = 110; });
                paragraph.format.justification = justification;
            });
        const CXmlElement docx = WriteDocx(*document, params);
        const auto indents = docx.FindAll("w:ind");
        return indents.empty() ? 0 : std::stoi(indents[0]->Get("w:right"));
    };
    using TextLayout::EJustification;
    EXPECT_GT(findIndent(u"I see", EJustification::None), 0);
    EXPECT_EQ(findIndent(u"wonderfully", EJustification::None), 0);
    EXPECT_GT(findIndent(u"wonderfully", EJustification::LastLineLeft), 0);
}

TEST(WordExport, JustifiedParagraphsEndTogether) {
    const auto document = VObj::Make<CExportedDocument>();
    Tests::CExportedPage& page = document->AddPage();
    int32_t top = 300;
    for (const char16_t* const line :
         {u"a line that fills the whole width of its page", u"as narrow letters will, all in all, it fills it"}) {
        page.AddParagraph(top / 300, {{line, 200, top}, {u"I see", 200, top + 50}},
                          [&](TextLayout::CParagraph& paragraph) {
                              ChangeLooks(paragraph, [](auto& looks) { looks.size = 110; });
                              paragraph.format.justification = TextLayout::EJustification::LastLineLeft;
                          });
        top += 300;
    }
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    std::set<std::string> ends;
    for (const CXmlElement* const indent : docx.FindAll("w:ind")) {
        ends.insert(indent->Get("w:right"));
    }
    EXPECT_EQ(docx.FindAll("w:ind").size(), 2u);
    EXPECT_EQ(ends.size(), 1u);
}

TEST(WordExport, MarksOfItemsMayHaveALineForThemselves) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"\u2022", 200, 300}, {u"a long word", 200, 350}},
                                     [](TextLayout::CParagraph& paragraph) { paragraph.format.listLevel = 0; });
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:numPr>"));
    EXPECT_THAT(docx, HasSubstr("a long word"));
}

TEST(WordExport, NumbersOfItemsHaveTheirOwnLooksAndStandOnTheLineBesideRaisedOnes) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"(2) 1The club has no seat.", 200, 300}},
                                     [](TextLayout::CParagraph& paragraph) {
                                         constexpr int32_t number = 4;
                                         const TextLayout::CCharParams looks = paragraph.params.At(0);
                                         TextLayout::CCharParams bold = looks;
                                         bold.isBold = true;
                                         TextLayout::CCharParams raised = looks;
                                         raised.isSuperscript = true;
                                         paragraph.params = {};
                                         paragraph.params.Append(number, bold);
                                         paragraph.params.Append(1, raised);
                                         paragraph.params.Append(paragraph.GetLength() - number - 1, looks);
                                         paragraph.format.listLevel = 0;
                                     });
    const CXmlElement docx = WriteDocx(*document, MakeWordParams(Word::Columns));
    EXPECT_EQ(docx.FindAll("w:numPr").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:vertAlign").size(), 1u);  // not of the item's own number
    EXPECT_EQ(docx.FindAll("w:b").size(), 1u);          // only of that
}

/// The first letters of a paragraph, on the page.
static void MoveDown(TextLayout::CParagraph& paragraph, std::size_t count, int32_t distance) {
    const auto text = std::make_shared<TextLayout::CRecognizedText>(*paragraph.places.At(0).text);
    for (std::size_t i = 0; i < count; ++i) {
        text->chars[i].rect.top += distance;
        text->chars[i].rect.bottom += distance;
    }
    TextLayout::TRuns<TextLayout::CRecognizedPlace> places;
    for (const auto& run : paragraph.places.GetRuns()) {
        places.Append(run.end - run.begin, {run.value.text ? text : nullptr, run.value.position});
    }
    paragraph.places = places;
}

/// The first line of a note stands no higher than its other words.
TEST(WordExport, RaisedMarksDontPartTheLinesOfTheirNotes) {
    const auto findDistance = [](int32_t raised) {
        const auto document = VObj::Make<CExportedDocument>();
        const auto raise = [=](TextLayout::CParagraph& paragraph) { MoveDown(paragraph, 1, -raised); };
        document->AddPage().AddParagraph(1, {{u"3 See the books of", 200, 300}, {u"the old town", 200, 350}}, raise);
        const auto params = MakeParams<Export::CWordParams>([&](auto& changed) {
            changed.layout = Word::Columns;
            changed.fonts = GetSystemFonts();
        });
        return WriteDocx(*document, params).FindAll("w:spacing").at(0)->Get("w:line");
    };
    EXPECT_EQ(findDistance(12), findDistance(0));
}

TEST(WordExport, LinesMakeRoomWhenSomebodyEnlargesTheirLetters) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"some letters of", 200, 300}, {u"two lines", 200, 350}});
    page.AddParagraph(2, {{u"a line alone", 200, 500}});
    page.AddParagraph(3, {{u"wide lines that", 200, 600}, {u"follow it", 200, 700}});
    const auto params = MakeParams<Export::CWordParams>([&](auto& changed) {
        changed.layout = Word::Columns;
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    const CXmlElement& spacing = *docx.FindAll("w:spacing").at(0);
    EXPECT_EQ(spacing.Get("w:lineRule"), "auto");
    const double size = std::stoi(docx.FindAll("w:sz").at(0)->Get("w:val")) * 10;  // in twentieths of a point
    constexpr double natural = 1.15;                                               // of the usual fonts
    EXPECT_NEAR(std::stoi(spacing.Get("w:line")) / 240. * natural * size, 50 * 1440 / 300, 5);
    // The end of a paragraph decides on the height of its line, too.
    EXPECT_EQ(docx.FindAll("w:pPr").at(0)->FindAll("w:sz").size(), 1u);
    // Their room is below the letters, so it doesn't part them from what stands above.
    EXPECT_NEAR(std::stoi(docx.FindAll("w:spacing").at(2)->Get("w:before")) + natural * size, 100 * 1440 / 300, 5);
}

/// Or it would become two, and the end of a full page come onto another one. The same goes for one whose paragraph runs
/// on overleaf.
TEST(WordExport, LinesAloneStayOneLineWhereTheirFontIsALittleWider) {
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Add(Kavari::TRtfExportOptions::KeepCharacterSpacing);
        changed.fonts = GetSystemFonts();
    });
    const VObj::CUnicodeString line =
        u"a line that fills the whole width of its page, as a text on most papers does, "
        u"and ends where the letters of another font may need a little more room "
        u"than those that were printed there had";
    const auto looks = WithLooks([](auto& own) { own.size = 115; });
    for (const bool goesOn : {false, true}) {
        int width = 0;  // of the letters, in hundredths, where the line first has too little room
        for (std::size_t wide = 0; width == 0 && wide < line.size(); wide += 2) {
            const auto document = VObj::Make<CExportedDocument>();
            auto& page = document->AddPage({2480, 3508});
            page.AddParagraph(1, {{line.c_str(), 200, 300}, {line.c_str(), 200, 340}, {line.c_str(), 200, 380}}, looks);
            const VObj::CUnicodeString wider = VObj::CUnicodeString(wide, u'w') + line.substr(wide);
            page.AddParagraph(2, {{wider.c_str(), 200, 500}}, looks);
            if (goesOn) {
                document->AddPage().AddParagraph(1, {{u"on the page before.", 200, 300}}, looks);
            }
            const CXmlElement docx = WriteDocx(*document, params);
            const auto widths = docx.FindAll("w:w");
            width = widths.empty() ? 0 : std::stoi(widths.front()->Get("w:val"));
        }
        EXPECT_GE(width, 97) << goesOn;
    }
}

TEST(WordExport, AWordAloneInANarrowColumnIsWrittenWhole) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"some letters of", 200, 300}, {u"two lines", 200, 350}});
    // Narrow letters seem larger than they are.
    page.AddParagraph(2, {{u"CITY", 1900, 300}}, WithLooks([](auto& looks) { looks.size = 900; }));
    const auto params = MakeParams<Export::CWordParams>([&](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Add(Kavari::TRtfExportOptions::KeepCharacterSpacing);
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    EXPECT_LT(std::stoi(docx.FindAll("w:w").back()->Get("w:val")), 60);
}

/// A number at the right edge of a bar would else have its last figure in the next line.
TEST(WordExport, NumbersInBarsAreWrittenWhole) {
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill({300, 400, 2200, 500}, 190);
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"183", 2155, 440}}, WithLooks([](auto& looks) {
                          looks.size = 240;
                          looks.backgroundColor = Kavari::CBlockColor::FromChannels(190, 190, 190);
                      }));
    page.AddParagraph(2, {{u"a text below the bar", 300, 600}});
    page.picture = drawn.MakeDocument();
    const auto params = MakeParams<Export::CWordParams>([&](auto& changed) {
        changed.layout = Word::Columns;
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    const auto get = [&](const char* element, const char* attribute) {
        return std::stoi(docx.FindAll(element).front()->Get(attribute));
    };
    const int32_t column = get("w:pgSz", "w:w") - get("w:pgMar", "w:left") - get("w:pgMar", "w:right");
    constexpr int32_t wide = 3 * 240 / 2;
    EXPECT_GE(column - get("w:ind", "w:left") - get("w:ind", "w:firstLine") - get("w:ind", "w:right"), wide);
}

TEST(WordExport, PlacedTextsRunAroundPictures) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"a text as wide as the page is, above the picture that", 200, 300},
                          {u"www.it.runs", 200, 350},
                          {u"around", 200, 400}});
    page.AddPicture(2, {400, 340, 670, 600});
    const CXmlElement docx = WriteDocx(*document, MakeWordParams(Word::PageLayout));
    const auto frames = docx.FindAll("w:framePr");
    ASSERT_EQ(frames.size(), 2u);
    EXPECT_LT(std::stoi(frames[1]->Get("w:w")), 1000);
    EXPECT_THAT(docx.text, HasSubstr("thatwww.it.runsaround"));
    EXPECT_EQ(docx.FindAll("w:hyperlink").size(), 1u);
    const auto params = MakeParams<Export::CSlideParams>();
    EXPECT_EQ(Tests::ReadXml(Write(EFormat::Pptx, params, *document)["ppt/slides/slide1.xml"]).FindAll("p:sp").size(),
              2u);
}

TEST(WordExport, PageNumbersBelowTheTextAreFooters) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"text", 200, 300}});
    page.AddText(2, {{u"41", 1200, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const auto params = [] { return MakeWordParams(Word::Columns); };
    EXPECT_EQ(Tests::ReadXml(Write(EFormat::Docx, params(), *document)["word/footer1.xml"]).text, "41");
    EXPECT_EQ(
        Tests::ReadXml(Write(EFormat::Odt, params(), *document)["styles.xml"]).FindAll("style:footer").at(0)->text,
        "41");
}

TEST(WordExport, TablesBelowEachPageAreItsFooter) {
    const auto document = VObj::Make<CExportedDocument>();
    for (const char16_t* const number : {u"Page 1 of 2", u"Page 2 of 2"}) {
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"a text that is as wide as the page", 200, 300}});
        page.AddTable(2, {200, 1200, 2200}, {3200, 3280}, {{{0, 0, 1, 1}, u"Form 7"}, {{1, 0, 2, 1}, number}});
        for (const int cell : {3, 4}) {
            VObj::As<TextLayout::IText>(page.texts->FindElement(Tests::IdOf(cell)))
                ->SetTextKind(TextLayout::ETextKind::RunningTitle);
        }
    }
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement body = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_TRUE(body.FindAll("w:tbl").empty());
    EXPECT_EQ(body.FindAll("w:footerReference").size(), 1u);
    const CXmlElement footer = Tests::ReadXml(docx["word/footer1.xml"]);
    EXPECT_THAT(GetTexts(footer.FindAll("w:tc")), ElementsAre("Form 7", "Page 1 of 2"));
    EXPECT_EQ(footer.FindAll("w:fldSimple").size(), 2u);
    document->AddPage();  // blank, a section of its own
    EXPECT_EQ(WriteDocx(*document).FindAll("w:sectPr").size(), 2u);
}

TEST(WordExport, TablesToFillInStandInTheText) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {200, 1200, 2200}, {300, 380}, {{{0, 0, 1, 1}, u""}, {{1, 0, 2, 1}, u""}});
    page.AddParagraph(8, {{u"a text that is as wide as the page", 200, 600}});
    EXPECT_EQ(WriteDocx(*document).FindAll("w:tbl").size(), 1u);
}

TEST(WordExport, PagesOfChaptersAreCountedBehindTheirSign) {
    for (const auto& [first, next] : {std::pair{u"5-15", u"5-16"}, {u"ES-6", u"ES-7"}}) {
        const auto document = VObj::Make<CExportedDocument>();
        for (const char16_t* const number : {first, next}) {
            auto& page = document->AddPage();
            page.AddParagraph(1, {{u"a text that is as wide as the page", 200, 300}});
            page.AddText(2, {{number, 1200, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
        }
        const CXmlElement body = WriteDocx(*document);
        EXPECT_EQ(body.FindAll("w:footerReference").size(), 1u);
        EXPECT_EQ(body.FindAll("w:pgNumType").at(0)->Get("w:start"), first == std::u16string(u"ES-6") ? "6" : "15");
    }
}

/// The text can then become longer without moving the line onto a page of its own.
TEST(WordExport, ALineAboveTheFooterBelongsToIt) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"text that is as wide as the page", 200, 300}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {200, 400, 700, 403});  // to sign on
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 3, {200, 3150, 900, 3153});
    page.AddText(4, {{u"Depot, 1 High Street", 200, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    for (const Word layout : {Word::Columns, Word::FormattedStream}) {
        const auto write = [&](EFormat format) { return Write(format, MakeWordParams(layout), *document); };
        auto docx = write(EFormat::Docx);
        const CXmlElement footer = Tests::ReadXml(docx["word/footer1.xml"]);
        EXPECT_EQ(footer.FindAll("w:pBdr").size(), 1u);
        EXPECT_TRUE(footer.FindAll("w:fldSimple").empty()) << "the number of a house";
        EXPECT_EQ(Tests::ReadXml(docx["word/document.xml"]).FindAll("w:pBdr").size(), 1u);
        EXPECT_THAT(write(EFormat::Odt)["styles.xml"], HasSubstr("fo:border-top"));
    }
}

/// Otherwise word processors put them onto a page of their own.
TEST(WordExport, LinesBelowTheFooterBelongToItToo) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"text that is as wide as the page", 200, 300}});
    page.AddText(2, {{u"Depot, 1 High Street", 200, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 3, {200, 3223, 900, 3226});
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    EXPECT_EQ(Tests::ReadXml(docx["word/footer1.xml"]).FindAll("w:pBdr").size(), 1u);
    EXPECT_TRUE(Tests::ReadXml(docx["word/document.xml"]).FindAll("w:pBdr").empty());
}

TEST(WordExport, CloseLinesOfFootersTakeNoRoomFromTheText) {
    for (const int distance : {34, 70}) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"text", 200, 300}});
        page.AddText(2, {{u"Depot, High Street", 200, 3200}, {u"Bank of the harbour", 200, 3200 + distance}})
            ->SetTextKind(TextLayout::ETextKind::RunningTitle);
        const std::string footer = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/footer1.xml"];
        EXPECT_EQ(Tests::ReadXml(footer).FindAll("w:spacing").at(0)->Get("w:lineRule"), distance == 34 ? "exact" : "");
    }
}

/// As on a square in the corner of the paper.
TEST(WordExport, HighNumbersOfPagesStandBesideTheLinesOfFooters) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"a text that is as wide as the page", 200, 300}});
    page.AddText(2, {{u"Depot", 200, 3200}, {u"High Street", 200, 3225}})
        ->SetTextKind(TextLayout::ETextKind::RunningTitle);
    page.AddText(3, {{u"1", 100, 3195, 60}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const CXmlElement footer =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/footer1.xml"]);
    const auto lines = footer.FindAll("w:p");
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[0]->text, "1");
    EXPECT_EQ(lines[0]->FindAll("w:framePr").size(), 1u);
    EXPECT_EQ(lines[1]->text, "Depot");
    EXPECT_EQ(lines[2]->text, "High Street");
    EXPECT_EQ(footer.FindAll("w:framePr").size(), 1u);
    const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, MakeWordParams(Word::Columns), *document)["styles.xml"]);
    EXPECT_EQ(odt.FindAll("style:footer").at(0)->FindAll("draw:frame").size(), 1u);
}

TEST(WordExport, TextsAtTheFootOfThePaperHaveRoomToGoDown) {
    const auto findRoom = [](int top) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"text", 200, 300}});
        page.AddParagraph(2, {{u"a bank", 200, top}});
        return std::stoi(WriteDocx(*document).FindAll("w:spacing").at(1)->Get("w:before"));
    };
    EXPECT_NEAR(findRoom(3200) - findRoom(2000), 1200 * 1440 / 300 - 160, 10);
}

TEST(WordExport, TextsRightAboveTheFooterMayBecomeLonger) {
    const auto findFooter = [](int bottom) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"text", 200, 300}, {u"goes on", 200, bottom}});
        page.AddText(2, {{u"41", 1200, 3160}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
        return std::stoi(WriteDocx(*document).FindAll("w:pgMar").at(0)->Get("w:footer"));
    };
    EXPECT_NEAR(findFooter(2800) - findFooter(3130), 190, 10);
}

TEST(WordExport, ALineBelowTheHeaderBelongsToItWhateverTheFooterHas) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddText(1, {{u"Minutes", 200, 100}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {200, 130, 900, 133});
    page.AddParagraph(3, {{u"text that is as wide as the page", 200, 400}});
    page.AddText(4, {{u"Depot, 1 High Street", 200, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    EXPECT_EQ(Tests::ReadXml(docx["word/header1.xml"]).FindAll("w:pBdr").size(), 1u);
    EXPECT_TRUE(Tests::ReadXml(docx["word/document.xml"]).FindAll("w:pBdr").empty());
}

/// Word processors would begin the text below them, and so the logo, too.
TEST(WordExport, TitlesBelowALogoStandInTheText) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddPicture(1, {200, 100, 600, 400});
    page.AddText(2, {{u"Harbour Supplies Ltd", 200, 450}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    page.AddParagraph(3, {{u"an invoice that is as wide as the page", 200, 800}});
    for (const Word layout : {Word::Columns, Word::FormattedStream}) {
        auto docx = Write(EFormat::Docx, MakeWordParams(layout), *document);
        EXPECT_FALSE(docx.contains("word/header1.xml"));
        EXPECT_THAT(docx["word/document.xml"], HasSubstr("Harbour"));
    }
}

/// One change of the letterhead is one of all pages then.
TEST(WordExport, LogosBesideTitlesArePartsOfTheHeader) {
    const auto document = VObj::Make<CExportedDocument>();
    for (int32_t i = 0; i < 2; ++i) {
        auto& page = document->AddPage();
        Tests::CDrawnPage drawn(page.size);
        const VObj::CRect logo{200, 100, 600, 250};
        drawn.Fill(logo, 60);
        page.picture = drawn.MakeDocument();
        page.AddPicture(1, logo);
        page.AddText(2, {{u"Harbour Supplies Ltd", 1400, 150}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
        page.AddParagraph(3, {{u"a letter that is as wide as the page", 200, 500}, {u"and goes on", 200, 3200}});
    }
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement header = Tests::ReadXml(docx["word/header1.xml"]);
    EXPECT_THAT(header.text, HasSubstr("Harbour Supplies Ltd"));
    ASSERT_EQ(header.FindAll("a:blip").size(), 1u);
    const std::string id = header.FindAll("a:blip").front()->Get("r:embed");
    EXPECT_THAT(docx["word/_rels/header1.xml.rels"], HasSubstr("Id='" + id + "'"));
    EXPECT_EQ(std::ranges::count_if(docx, [](const auto& part) { return part.first.starts_with("word/media/"); }), 1);
    const CXmlElement body = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_TRUE(body.FindAll("a:blip").empty());
    EXPECT_EQ(body.FindAll("w:headerReference").size(), 1u);
}

TEST(WordExport, TitlesBesideTheLastLinesStandInTheText) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"a text that ends", 200, 300}, {u"at the foot of the page", 200, 3250}});
    page.AddText(2, {{u"Call us", 1500, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    EXPECT_FALSE(docx.contains("word/footer1.xml"));
    EXPECT_THAT(docx["word/document.xml"], HasSubstr("Call us"));
    // What stands beside a title below the text is one, too.
    auto& next = document->AddPage();
    next.AddParagraph(1, {{u"a short text", 200, 300}});
    next.AddText(2, {{u"Call us", 1500, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    next.AddParagraph(3, {{u"14", 200, 3202}});
    next.structure = VObj::CreateObject<TextLayout::IPageStructure>(u"Text::PageStructure");
    next.structure->SetContent({{{{{{Tests::IdOf(3), {}}}}}}, {}, {}});
    EXPECT_EQ(Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/footer1.xml"]).text,
              "14Call us");
}

/// The scans of one paper differ a little in size and place, and in how they were read.
TEST(WordExport, PagesOfOnePaperShareItsTitles) {
    const auto document = VObj::Make<CExportedDocument>();
    constexpr const char16_t* headers[] = {u"A short history of Munster", u"A short history of Minster",
                                           u"A short history of Munster"};
    constexpr const char16_t* footers[] = {u"Page 1 of 3", u"Page 2 0f 3", u"Page 3of 3"};
    for (int32_t i = 0; i < 3; ++i) {
        auto& page = document->AddPage({2480 + 10 * i, 3508 + 8 * i});
        page.AddParagraph(1, {{u"a text that is as wide as the page", 200 + 5 * i, 300}});
        page.AddText(2, {{headers[i], 200 + 5 * i, 100}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
        page.AddText(3, {{footers[i], 1200 + 5 * i, 3200}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    }
    const auto params = [] {
        return MakeParams<Export::CWordParams>([](auto& changed) {
            changed.layout = Word::Columns;
            changed.paper.mode = Kavari::TPaperSizeExportMode::SynthesisSize;
        });
    };
    auto docx = Write(EFormat::Docx, params(), *document);
    const CXmlElement body = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_EQ(body.FindAll("w:headerReference").size(), 1u);
    EXPECT_EQ(body.FindAll("w:footerReference").size(), 1u);
    EXPECT_TRUE(body.FindAll("w:pgNumType").empty());
    for (const CXmlElement* const paper : body.FindAll("w:pgSz")) {
        EXPECT_EQ(paper->Get("w:w") + " " + paper->Get("w:h"), "11909 16834");
    }
    const CXmlElement footer = Tests::ReadXml(docx["word/footer2.xml"]);
    EXPECT_EQ(footer.text, "Page 1 of 3");
    const auto fields = footer.FindAll("w:fldSimple");
    ASSERT_EQ(fields.size(), 2u);
    EXPECT_EQ(fields[0]->Get("w:instr") + fields[1]->Get("w:instr"), " PAGE  NUMPAGES ");
    const std::string odt = Write(EFormat::Odt, params(), *document)["styles.xml"];
    EXPECT_THAT(odt, HasSubstr("<text:page-count>3<"));
    EXPECT_THAT(Write(EFormat::Rtf, params(), *document)["file"], HasSubstr("NUMPAGES"));
}

/// Some programs take the titles of all pages from the first section on the first of them, as that of a letterhead is.
TEST(WordExport, PagesBehindColumnsHaveTheirTitles) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Print and Copy", 200, 300}, {u"of Exeter", 200, 350}});
    page.AddParagraph(2, {{u"Invoice", 1200, 300}});
    VObj::CUnicodeString line;  // as wide as the page
    for (int i = 0; i < 34; ++i) {
        line += u"words ";
    }
    line += u"wide";
    std::vector<Tests::CSampleLine> text;
    for (int32_t top = 500; top <= 3200; top += 90) {
        text.push_back({line.c_str(), 200, top});
    }
    page.AddParagraph(3, text);
    auto& next = document->AddPage();
    next.AddParagraph(4, {{u"be helped, which it seldom can.", 200, 300}});
    next.AddText(5, {{u"Page 2 of 2", 1200, 3300}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const std::string docx = Write(EFormat::Docx, MakeParams<Export::CWordParams>([](auto& params) {
                                       params.layout = Word::Columns;
                                       params.keepsPageBreaks = false;
                                   }),
                                   *document)["word/document.xml"];
    const std::size_t begin = docx.find("<w:sectPr>");
    EXPECT_THAT(docx.substr(begin, docx.find("</w:sectPr>") - begin),
                AllOf(HasSubstr("<w:footerReference w:type='default'"), HasSubstr("<w:titlePg/>")))
        << docx;
}

/// They don't tell how wide the page is.
TEST(WordExport, AFewShortLinesOverleafBelongToTheirText) {
    const auto document = VObj::Make<CExportedDocument>();
    std::vector<Tests::CSampleLine> text;
    for (int32_t top = 300; top <= 3200; top += 50) {
        text.push_back(
            {u"These lines end much nearer to the left edge of their paper than others do, and the", 200, top});
    }
    document->AddPage().AddParagraph(1, text);
    document->AddPage().AddParagraph(2, {{u"last one is short.", 200, 300}});
    EXPECT_EQ(WriteDocx(*document).FindAll("w:sectPr").size(), 1u);
}

TEST(WordExport, ListsBelowColumnsGoOnOverleaf) {
    for (const bool isList : {false, true}) {
        const auto document = VObj::Make<CExportedDocument>();
        const auto makeItem = [=](auto& paragraph) { paragraph.format.listLevel = isList ? 0 : -1; };
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"Print and Copy", 200, 300}, {u"of Exeter", 200, 350}});
        page.AddParagraph(2, {{u"Invoice", 1200, 300}});
        for (int32_t top = 500; top <= 3200; top += 90) {
            page.AddParagraph(top, {{u"• This line is as long as the page is wide, and ends there.", 200, top}},
                              makeItem);
        }
        document->AddPage().AddParagraph(
            3, {{u"• This line is as long as the page is wide, and ends there.", 200, 300}}, makeItem);
        EXPECT_EQ(WriteDocx(*document).FindAll("w:sectPr").size(), isList ? 2u : 3u);
    }
}

/// Some programs end all pages where the first section does.
TEST(WordExport, SectionsOfAPageEndWhereTheNextOneDoes) {
    const auto document = VObj::Make<CExportedDocument>();
    const auto addItems = [](auto& page, int32_t first) {
        for (int32_t top = first; top <= first + 2700; top += 90) {
            page.AddParagraph(top, {{u"• This line is as long as the page is wide, and ends there.", 200, top}},
                              [](auto& paragraph) { paragraph.format.listLevel = 0; });
        }
    };
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Print and Copy", 200, 300}, {u"of Exeter", 200, 350}});
    page.AddParagraph(2, {{u"Invoice", 1200, 300}});
    addItems(page, 500);
    addItems(document->AddPage(), 525);
    const CXmlElement docx = WriteDocx(*document);
    const auto margins = docx.FindAll("w:pgMar");
    ASSERT_EQ(margins.size(), 2u);
    EXPECT_EQ(margins[0]->Get("w:bottom"), margins[1]->Get("w:bottom"));
}

/// A text that people add to may move pages to the other side, but no section may end with each page.
TEST(WordExport, LeftAndRightPagesHaveTheirOwnTitles) {
    const auto document = VObj::Make<CExportedDocument>();
    for (int32_t i = 0; i < 4; ++i) {
        const bool isLeft = i % 2 != 0;
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"a text that is as wide as the page, and has", 200, 300}, {u"two lines", 200, 350}});
        page.AddText(2, {{isLeft ? u"My book" : u"The chapter", isLeft ? 200 : 1200, 100}})
            ->SetTextKind(TextLayout::ETextKind::RunningTitle);
        page.AddText(3, {{std::u16string(1, static_cast<char16_t>(u'1' + i)).c_str(), isLeft ? 200 : 1300, 3200}})
            ->SetTextKind(TextLayout::ETextKind::RunningTitle);
    }
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement body = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_EQ(body.FindAll("w:sectPr").size(), 1u);
    EXPECT_EQ(Tests::ReadXml(docx["word/settings.xml"]).FindAll("w:evenAndOddHeaders").size(), 1u);
    std::map<std::string, std::string> headers;
    const std::string relations = docx["word/_rels/document.xml.rels"];
    for (const CXmlElement* const reference : body.FindAll("w:headerReference")) {
        const std::size_t id = relations.find("'" + reference->Get("r:id") + "'");
        const std::size_t name = relations.find("header", relations.find("Target", id));
        headers[reference->Get("w:type")] =
            Tests::ReadXml(docx["word/" + relations.substr(name, relations.find('\'', name) - name)]).text;
    }
    EXPECT_EQ(headers, (std::map<std::string, std::string>{{"default", "The chapter"}, {"even", "My book"}}));
    const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, MakeWordParams(Word::Columns), *document)["styles.xml"]);
    EXPECT_EQ(odt.FindAll("style:header").at(0)->text, "The chapter");
    EXPECT_EQ(odt.FindAll("style:header-left").at(0)->text, "My book");
    const std::string rtf = Write(EFormat::Rtf, MakeWordParams(Word::Columns), *document)["file"];
    EXPECT_THAT(rtf, AllOf(HasSubstr("\\facingp"), HasSubstr("{\\headerl "), HasSubstr("{\\headerr ")));
}

/// People expect that a line more on the first page moves the others on, and never leaves a page half empty.
TEST(WordExport, TextsRunOnOverFullPages) {
    const auto document = VObj::Make<CExportedDocument>();
    const auto addPage = [&](int32_t bottom, const char16_t* end, const char16_t* begin) {
        auto& page = document->AddPage();
        page.AddParagraph(1, {{begin, 200, 300}, {u"as wide as the page is", 200, 350}});
        page.AddParagraph(2, {{u"another paragraph that", 200, bottom - 50}, {end, 200, bottom}});
    };
    addPage(3200, u"the end of a page cuts", u"A text");
    addPage(1500, u"ends above.", u"goes on");
    addPage(1500, u"ends there.", u"A new chapter");
    for (const bool keepsPageBreaks : {false, true}) {
        const auto write = [&](EFormat format) {
            return Write(format, MakeParams<Export::CWordParams>([&](auto& params) {
                             params.layout = Word::Columns;
                             params.keepsPageBreaks = keepsPageBreaks;
                         }),
                         *document);
        };
        const CXmlElement docx = Tests::ReadXml(write(EFormat::Docx)["word/document.xml"]);
        EXPECT_EQ(docx.FindAll("w:sectPr").size(), 1u);
        EXPECT_EQ(docx.FindAll("w:br").size(), keepsPageBreaks ? 2u : 1u);
        const auto paragraphs = docx.FindAll("w:p");
        EXPECT_EQ(std::ranges::any_of(paragraphs,
                                      [](const CXmlElement* paragraph) {
                                          return paragraph->text.find("page cuts goes on") != std::string::npos;
                                      }),
                  !keepsPageBreaks);
        const std::string odt = write(EFormat::Odt)["content.xml"];
        EXPECT_EQ(Tests::ReadXml(odt).FindAll("text:p").size(), keepsPageBreaks ? 6u : 5u);
        const std::string rtf = write(EFormat::Rtf)["file"];
        const std::size_t cut = rtf.find("page cuts");
        EXPECT_EQ(rtf.substr(cut, rtf.find("goes on") - cut).find("\\par\n") != std::string::npos, keepsPageBreaks);
        EXPECT_EQ(rtf.find("\\sect\\"), std::string::npos);
    }
}

/// Its paragraph goes on there, in lines that stand further out and further apart than it could tell.
TEST(WordExport, ALineAloneBeforeTheNextPageStandsLikeOthers) {
    for (const char16_t* const overleaf :
         {u"long as the page is wide, and all of the", u"Driffield is long and wide, and all of the"}) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"A paragraph whose lines are far apart and", 300, 2800},
                              {u"that begins further in than the others do", 200, 2900},
                              {u"of which it has three.", 200, 3000}});
        page.AddParagraph(2, {{u"The next one has but one line that is as", 300, 3100}});
        document->AddPage().AddParagraph(1, {{overleaf, 200, 300}, {u"others stand overleaf.", 200, 400}});
        const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, MakeParams<Export::CWordParams>([](auto& params) {
                                                          params.layout = Word::Columns;
                                                          params.keepsPageBreaks = false;
                                                      }),
                                                      *document)["word/document.xml"]);
        const auto paragraphs = docx.FindAll("w:p");
        ASSERT_EQ(paragraphs.size(), 2u);
        for (const char* const attribute : {"w:left", "w:firstLine"}) {
            EXPECT_EQ(paragraphs[1]->FindAll("w:ind").at(0)->Get(attribute),
                      paragraphs[0]->FindAll("w:ind").at(0)->Get(attribute));
        }
        EXPECT_EQ(paragraphs[1]->FindAll("w:spacing").at(0)->Get("w:line"),
                  paragraphs[0]->FindAll("w:spacing").at(0)->Get("w:line"));
    }
}

/// A chapter begins lower than the pages around it, and these have closer lines or wider ones.
TEST(WordExport, PagesThatRunOnBeginAndEndWhereTheyDid) {
    const auto write = [](CExportedDocument& document) {
        return Tests::ReadXml(Write(EFormat::Docx, MakeParams<Export::CWordParams>([](auto& params) {
                                        params.layout = Word::Columns;
                                        params.keepsPageBreaks = false;
                                    }),
                                    document)["word/document.xml"]);
    };
    const auto chapters = VObj::Make<CExportedDocument>();
    for (const int32_t top : {300, 1000, 300}) {
        chapters->AddPage().AddParagraph(
            1, {{u"a text that is as wide as the page", 200, top}, {u"ends.", 200, top + 50}});
    }
    const CXmlElement lower = write(*chapters);
    ASSERT_EQ(lower.FindAll("w:pgMar").size(), 1u);
    EXPECT_NEAR(std::stoi(lower.FindAll("w:pgMar").front()->Get("w:top")), 300 * 1440 / 300, 150);
    EXPECT_EQ(lower.FindAll("w:br").size(), 2u);

    const auto pages = VObj::Make<CExportedDocument>();
    for (const int32_t bottom : {3050, 3100}) {
        auto& page = pages->AddPage();
        page.AddParagraph(1, {{u"goes on with lines that", 200, 300}, {u"are as wide as the page is.", 200, 370}});
        page.AddParagraph(2, {{u"another paragraph that is wide", 200, bottom - 70},
                              {u"and whose last line goes on in", 200, bottom}});
    }
    const CXmlElement closer = write(*pages);
    const int32_t end = std::stoi(closer.FindAll("w:pgSz").front()->Get("w:h")) -
                        std::stoi(closer.FindAll("w:pgMar").front()->Get("w:bottom"));
    EXPECT_GT(end, 3100 * 1440 / 300);
    EXPECT_LT(end, (3050 + 40 + 70) * 1440 / 300);
}

/// Some programs begin footers right where the text ends.
TEST(WordExport, FootersStayBelowTextsThatEndHigh) {
    const auto document = VObj::Make<CExportedDocument>();
    for (const char16_t* const number : {u"1", u"2"}) {
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"goes on with lines that", 200, 300}, {u"as wide as the page is", 200, 350}});
        page.AddParagraph(3, {{u"another paragraph that", 200, 2850}, {u"the end of the page cuts", 200, 2900}});
        page.AddText(2, {{number, 1200, 3300}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    }
    const std::string styles = Write(EFormat::Odt, MakeParams<Export::CWordParams>([](auto& params) {
                                         params.layout = Word::Columns;
                                         params.keepsPageBreaks = false;
                                     }),
                                     *document)["styles.xml"];
    const CXmlElement looks = Tests::ReadXml(styles);
    EXPECT_GT(std::stoi(looks.FindAll("style:header-footer-properties").at(0)->Get("fo:margin-top")), 30);
}

/// Pages of a section have one margin, so blank titles make up for more room on the first one.
TEST(WordExport, FirstPagesBeginWhereTheirTextDoes) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"A title", 200, 600}});
    page.AddParagraph(2, {{u"a paragraph that", 200, 3150}, {u"the end of a page cuts", 200, 3200}});
    document->AddPage().AddParagraph(1, {{u"goes on", 200, 300}, {u"as wide as the page is", 200, 350}});
    auto docx = Write(EFormat::Docx, MakeParams<Export::CWordParams>([](auto& params) {
                          params.layout = Word::Columns;
                          params.keepsPageBreaks = false;
                      }),
                      *document);
    const CXmlElement header = Tests::ReadXml(docx["word/header1.xml"]);
    EXPECT_NEAR(std::stoi(header.FindAll("w:spacing").at(0)->Get("w:line")), 600 * 1440 / 300, 150);
}

TEST(WordExport, NotesAtItsFootMakeNoPageFull) {
    const auto document = MakeBook();
    document->AddPage().AddParagraph(11, {{u"A new chapter", 200, 300}});
    const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, MakeParams<Export::CWordParams>([](auto& params) {
                                                      params.layout = Word::Columns;
                                                      params.keepsPageBreaks = false;
                                                  }),
                                                  *document)["word/document.xml"]);
    EXPECT_EQ(docx.FindAll("w:sectPr").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:br").size(), 1u);
}

TEST(WordExport, TablesThatGoOnOverleafAreOneWithTheirHead) {
    const auto makeDocument = [](int32_t bottom) {
        const auto document = VObj::Make<CExportedDocument>();
        for (const char16_t* const item : {u"spade", u"hose", u"rake"}) {
            document->AddPage().AddTable(
                1, {200, 500, 800}, {300, 400, bottom},
                {{{0, 0, 1, 1}, u"name"}, {{1, 0, 2, 1}, u"price"}, {{0, 1, 1, 2}, item}, {{1, 1, 2, 2}, u"7"}});
        }
        return document;
    };
    const auto write = [&](EFormat format, int32_t bottom = 3200) {
        return Write(format, MakeParams<Export::CWordParams>([](auto& params) {
                         params.layout = Word::Columns;
                         params.keepsPageBreaks = false;
                     }),
                     *makeDocument(bottom));
    };
    const auto countTables = [&](int32_t bottom) {
        const std::string html = Write(EFormat::Html, MakeParams<Export::CHtmlParams>(), *makeDocument(bottom))["file"];
        return Tests::ReadXml(html).FindAll("table").size();
    };
    const CXmlElement docx = Tests::ReadXml(write(EFormat::Docx)["word/document.xml"]);
    ASSERT_EQ(docx.FindAll("w:tbl").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:tbl")[0]->text, "namepricespade7hose7rake7");
    EXPECT_EQ(docx.FindAll("w:tblHeader").size(), 1u);
    EXPECT_EQ(Tests::ReadXml(write(EFormat::Odt)["content.xml"]).FindAll("table:table-header-rows").at(0)->text,
              "nameprice");
    EXPECT_THAT(write(EFormat::Rtf)["file"], HasSubstr("\\trhdr"));
    EXPECT_EQ(countTables(3200), 1u);
    // Forms that don't fill their pages stay apart.
    EXPECT_EQ(countTables(1500), 3u);
    EXPECT_EQ(Tests::ReadXml(write(EFormat::Docx, 1500)["word/document.xml"]).FindAll("w:tbl").size(), 3u);
}

/// Some programs put no more than some forty rows onto a page otherwise.
TEST(WordExport, RowsOfLongTablesStayTogetherInPairs) {
    const auto countKept = [](int32_t rowCount) {
        const auto document = VObj::Make<CExportedDocument>();
        VObj::CArray<int32_t> rows{300};
        std::vector<std::pair<VObj::CRect, const char16_t*>> cells;
        for (int32_t row = 0; row < rowCount; ++row) {
            rows.push_back(rows.back() + 30);
            cells.push_back({{0, row, 1, row + 1}, u"a state"});
            cells.push_back({{1, row, 2, row + 1}, u"7"});
        }
        document->AddPage().AddTable(1, {200, 800, 1400}, rows, cells);
        return WriteDocx(*document).FindAll("w:keepNext").size();
    };
    EXPECT_EQ(countKept(20), 0u);
    EXPECT_EQ(countKept(50), 24u);
}

/// Where few rows are left, a column may seem to begin far before its texts.
TEST(WordExport, RowsOverleafStandInTheColumnsOfTheirTable) {
    const auto document = VObj::Make<CExportedDocument>();
    for (const auto& [column, item] : {std::pair(600, u"rake"), {300, u"hose"}}) {
        auto& page = document->AddPage();
        page.AddTable(1, {200, column, 800}, {300, 400, 3200},
                      {{{0, 0, 1, 1}, u"name"}, {{1, 0, 2, 1}, u"price"}, {{0, 1, 1, 2}, item}, {{1, 1, 2, 2}, u""}});
        page.texts->SetRecognizedText(Tests::IdOf(5), Tests::Recognized({{u"7.50", 640, 405}}),
                                      Synthesis::TParagraphExtraction::SingleLines);
    }
    const CXmlElement docx = Tests::ReadXml(Write(EFormat::Docx, MakeParams<Export::CWordParams>([](auto& params) {
                                                      params.layout = Word::Columns;
                                                      params.keepsPageBreaks = false;
                                                  }),
                                                  *document)["word/document.xml"]);
    EXPECT_EQ(docx.FindAll("w:tr").size(), 3u);
    std::vector<std::string> indents;  // of prices
    for (const auto& row : docx.FindAll("w:tr")) {
        const auto indent = row->FindAll("w:tc").at(1)->FindAll("w:ind");
        indents.push_back(indent.empty() ? "" : indent.front()->Get("w:left"));
    }
    EXPECT_EQ(indents.at(1), indents.at(2));
}

TEST(WordExport, TitlesAtTheRightMayBeginLeftOfTheMiddle) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({960, 1400});
    page.AddParagraph(1, {{u"a text that is as wide as the page, with its title above", 200, 300}});
    page.AddText(2, {{u"the title of a long chapter", 490, 100}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const std::string header = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/header1.xml"];
    EXPECT_THAT(header, HasSubstr("<w:tabs><w:tab w:val='right' w:pos="));
}

TEST(WordExport, RunningTitlesInTheBlockOfTheTextAreHeadersAndFooters) {
    const auto document = VObj::Make<CExportedDocument>();
    TextLayout::CParagraphStyle title;
    title.id = Tests::IdOf(99);
    title.role = TextLayout::EStyleRole::RunningTitle;
    document->global->GetStyles()->AddParagraphStyle(title);
    auto& page = document->AddPage();
    const auto text = page.AddText(1, {{u"My book", 200, 100}, {u"text", 200, 300}, {u"41", 1200, 3200}});
    TextLayout::CParagraphs paragraphs = text->GetParagraphs();
    for (const std::size_t i : {0, 2}) {
        TextLayout::CParagraph changed = *paragraphs[i];
        SetStyle(changed, title.id);
        paragraphs[i] = std::make_shared<const TextLayout::CParagraph>(std::move(changed));
    }
    text->SetParagraphs(paragraphs);
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    EXPECT_EQ(Tests::ReadXml(docx["word/document.xml"]).text, "text");
    EXPECT_EQ(Tests::ReadXml(docx["word/header1.xml"]).text, "My book");
    EXPECT_EQ(Tests::ReadXml(docx["word/footer2.xml"]).text, "41");
}

TEST(WordExport, SizesAreWholeAndHalfPoints) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"letters of 10.9 points", 200, 300}}, WithLooks([](auto& looks) { looks.size = 218; }));
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:sz w:val='22'/>"));
}

TEST(WordExport, LinesRunAroundALargeInitial) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(
        1, {{u"The old clock on the wall had", 200, 300}, {u"stopped long ago, and", 300, 340}, {u"nobody", 200, 380}},
        [](TextLayout::CParagraph& paragraph) {
            TextLayout::CCharParams large = paragraph.params.At(0);
            const auto others = paragraph.params.Part(1, paragraph.GetLength());
            large.size = 500;
            paragraph.params = {};
            paragraph.params.Append(1, large);
            paragraph.params.Append(others);
            auto read = std::make_shared<TextLayout::CRecognizedText>(*paragraph.places.At(0).text);
            read->chars[0].rect.bottom = 360;  // it reaches the second line
            paragraph.places = {};
            paragraph.places.Append(paragraph.GetLength(), {read, 0});
        });
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:framePr").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:framePr").front()->Get("w:dropCap"), "drop");
    EXPECT_EQ(docx.FindAll("w:framePr").front()->Get("w:lines"), "2");
    const std::string odt = Write(EFormat::Odt, MakeWordParams(Word::Columns), *document)["content.xml"];
    EXPECT_THAT(odt, HasSubstr("<style:drop-cap style:lines='2' style:length='1'/>"));
}

TEST(WordExport, FontsThatOfficesLackBecomeTheNearestOnes) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    int number = 0;
    for (const char16_t* const name : {u"CMR10", u"Nimbus San L", u"Arial Rounded", u"CMTT10", u"Lato", u"Georgia",
                                       u"Bookman Old Style", u"Great Vibes"}) {
        ++number;
        const auto setFont = WithLooks([&](auto& looks) {
            looks.fontName = name;
            looks.size = 200;
        });
        page.AddParagraph(number, {{u"text", 200, 300 + 40 * number}}, setFont);
    }
    const CXmlElement docx = WriteDocx(*document);
    std::vector<std::string> fonts;
    for (const auto& font : docx.FindAll("w:rFonts")) {
        fonts.push_back(font->Get("w:ascii"));
    }
    // Programs that lack a font learn which is as wide.
    EXPECT_THAT(fonts, ElementsAre("Times New Roman", "Arial", "Arial", "Courier New", "Calibri", "Arial", "Georgia",
                                   "Times New Roman", "Bookman Old Style", "DejaVu Serif", "Monotype Corsiva",
                                   "Times New Roman"));
    EXPECT_THAT(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/fontTable.xml"],
                HasSubstr("<w:font w:name='Monotype Corsiva'><w:family w:val='script'/>"));
    EXPECT_EQ(docx.FindAll("mc:Fallback").size(), 6u);
    ASSERT_EQ(docx.FindAll("w:w").size(), 2u);
    EXPECT_EQ(docx.FindAll("w:w")[0]->Get("w:val"), "92");
    EXPECT_EQ(docx.FindAll("w:w")[1]->Get("w:val"), "97");
    std::vector<std::string> sizes;
    for (const auto& size : docx.FindAll("w:sz")) {
        sizes.push_back(size->Get("w:val"));
    }
    EXPECT_THAT(sizes, ElementsAre("20", "20", "20", "20", "21", "20", "20", "17"));
    const std::string odt = Write(EFormat::Odt, MakeWordParams(Word::Columns), *document)["content.xml"];
    EXPECT_THAT(odt, HasSubstr("fo:font-family='&#39;Calibri&#39;, &#39;Times New Roman&#39;'"));
    EXPECT_THAT(odt, Not(HasSubstr("Georgia")));
    EXPECT_THAT(Write(EFormat::Rtf, MakeWordParams(Word::Columns), *document)["file"],
                HasSubstr(" Georgia{\\*\\falt Times New Roman};"));
}

TEST(WordExport, TextsStandInTheirCellsAsOnThePage) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {200, 500, 800}, {300, 420, 460},
                  {{{0, 0, 1, 1}, u"name"}, {{1, 0, 2, 1}, u""}, {{0, 1, 1, 2}, u""}, {{1, 1, 2, 2}, u"7"}});
    page.texts->SetRecognizedText(Tests::IdOf(2), Tests::Recognized({{u"name", 205, 360}}),
                                  Synthesis::TParagraphExtraction::SingleLines);
    const std::string written = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    const CXmlElement table = *Tests::ReadXml(written).FindAll("w:tbl").at(0);
    EXPECT_EQ(table.FindAll("w:tblCellMar").at(0)->FindAll("w:left").at(0)->Get("w:w"), "57");
    const auto distances = table.FindAll("w:spacing");
    ASSERT_EQ(distances.size(), 4u);
    const int baseline = (360 + 20 - 300) * 1440 / 300;
    EXPECT_NEAR(std::stoi(distances[0]->Get("w:before")) + std::stoi(distances[0]->Get("w:line")), baseline, 60);
    EXPECT_LE(std::stoi(distances[2]->Get("w:line")), 40 * 1440 / 300);
    // The paragraph behind a table at the end of a column must not be the section's last one.
    const std::string below = written.substr(written.find("</w:tbl>"));
    EXPECT_LT(below.find("</w:p>"), below.rfind("<w:p>"));
}

/// Letters that touch the line above them are hard to read, and are cut when somebody makes them larger.
TEST(WordExport, TextsHaveRoomAboveThemAndStayBesideEachOther) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {200, 500, 800}, {300, 370, 440},
                  {{{0, 0, 1, 1}, u"Due"}, {{1, 0, 2, 1}, u"7"}, {{0, 1, 1, 2}, u"Paid"}, {{1, 1, 2, 2}, u"5"}});
    for (const auto& [number, top] : {std::pair(2, 301), {3, 305}, {4, 372}, {5, 380}}) {
        page.texts->SetRecognizedText(Tests::IdOf(number), Tests::Recognized({{u"text", 240, top}}),
                                      Synthesis::TParagraphExtraction::SingleLines);
    }
    const CXmlElement docx = WriteDocx(*document);
    const auto lines = docx.FindAll("w:tbl").at(0)->FindAll("w:spacing");
    ASSERT_EQ(lines.size(), 4u);
    std::vector<int> tops;
    for (const auto& line : lines) {
        EXPECT_EQ(line->Get("w:line"), "240");  // as ever
        tops.push_back(std::stoi(line->Get("w:before")));
    }
    EXPECT_NEAR(tops[1] - tops[0], 4 * 1440 / 300, 2);
    EXPECT_NEAR(tops[3] - tops[2], 8 * 1440 / 300, 2);
}

/// Other fonts than the page's may be taken, which are a little wider.
TEST(WordExport, WordsInNarrowCellsAreWrittenWhole) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddTable(1, {200, 310, 800}, {300, 370},
                                 {{{0, 0, 1, 1}, u"illicitly"}, {{1, 0, 2, 1}, u"with room"}});
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
    });
    const CXmlElement docx = WriteDocx(*document, params);
    ASSERT_EQ(docx.FindAll("w:w").size(), 1u);
    EXPECT_NEAR(std::stoi(docx.FindAll("w:w").at(0)->Get("w:val")), 88, 6);
}

/// Else a page that is full would run over.
TEST(WordExport, RowsGiveBackWhatThoseAboveThemTakeMore) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddTable(1, {200, 800}, {300, 330, 400},
                                 {{{0, 0, 1, 1}, u"too high"}, {{0, 1, 1, 2}, u"with room"}});
    const CXmlElement docx = WriteDocx(*document);
    const auto rows = docx.FindAll("w:trHeight");
    const int first = std::stoi(rows.at(0)->Get("w:val"));
    EXPECT_GT(first, 30 * 1440 / 300);
    EXPECT_NEAR(first + std::stoi(rows.at(1)->Get("w:val")), 100 * 1440 / 300, 5);
}

TEST(WordExport, ManyRowsThatAreTooLowGrowAllAlike) {
    const auto document = VObj::Make<CExportedDocument>();
    VObj::CArray<int32_t> edges{300};
    std::vector<std::pair<VObj::CRect, const char16_t*>> cells;
    for (int32_t row = 0; row < 12; ++row) {
        edges.push_back(edges.back() + 30);
        cells.push_back({{0, row, 1, row + 1}, u"text"});
    }
    document->AddPage().AddTable(1, {200, 800}, edges, cells);
    const CXmlElement docx = WriteDocx(*document);
    const auto rows = docx.FindAll("w:trHeight");
    ASSERT_EQ(rows.size(), 12u);
    EXPECT_NEAR(std::stoi(rows.back()->Get("w:val")), std::stoi(rows[1]->Get("w:val")), 20);
}

TEST(WordExport, TextsOfATablesColumnBeginBelowEachOther) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {200, 800}, {300, 360, 420, 480},
                  {{{0, 0, 1, 1}, u"one"}, {{0, 1, 1, 2}, u"two"}, {{0, 2, 1, 3}, u"three"}});
    for (const auto& [number, left] : {std::pair(2, 240), {3, 247}, {4, 241}}) {
        page.texts->SetRecognizedText(Tests::IdOf(number), Tests::Recognized({{u"text", left, 240 + 60 * number}}),
                                      Synthesis::TParagraphExtraction::SingleLines);
    }
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_TRUE(docx.FindAll("w:ind").empty());
}

/// Names below that of their group stand a little further in, in small letters by less than a millimetre.
TEST(WordExport, SmallTextsKeepTheirIndents) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto setSmall = [](TextLayout::CParagraph& paragraph) {
        TextLayout::CCharParams small;
        small.size = 120;
        paragraph.params = {};
        paragraph.params.Append(paragraph.GetLength(), small);
    };
    page.AddParagraph(1, {{u"all", 200, 300, 20}}, setSmall);
    page.AddParagraph(2, {{u"some", 211, 330, 20}}, setSmall);
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, testing::ContainsRegex("all<.*<w:ind w:left='52'.*some<"));
}

/// Where no line shows their edges, columns end where the next text begins, and the last one with the page's text.
TEST(WordExport, TextsInColumnsWithoutLinesCanBecomeLonger) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {200, 420, 900}, {300, 360, 420},
                  {{{0, 0, 1, 1}, u"Date"}, {{1, 0, 2, 1}, u""}, {{0, 1, 1, 2}, u"Due"}, {{1, 1, 2, 2}, u""}});
    for (const auto& [number, text] : {std::pair(3, u"21 April"), {5, u"5 May"}}) {
        page.texts->SetRecognizedText(Tests::IdOf(number), Tests::Recognized({{text, 700, 210 + 30 * number}}),
                                      Synthesis::TParagraphExtraction::SingleLines);
    }
    page.AddText(10, {{u"a text that is much wider than the table above it, as most texts of a page are, and so tells "
                       u"where lines end there",
                       200, 600}});
    auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.front());
    table.AddColumnLine(420);
    table.AddRowLine(360);
    for (int32_t line = 0; line < 3; ++line) {
        for (int32_t beside = 0; beside < 2; ++beside) {
            table.SetColumnLineKind(line, beside, -1);
            table.SetRowLineKind(line, beside, -1);
        }
    }
    const auto findWidths = [&] {
        const CXmlElement docx = WriteDocx(*document);
        std::vector<int> widths;
        for (const CXmlElement* const column : docx.FindAll("w:gridCol")) {
            widths.push_back(std::stoi(column->Get("w:w")) * 300 / 1440);
        }
        return widths;
    };
    const std::vector<int> widths = findWidths();
    EXPECT_NEAR(widths.at(0), 700 - 200, 10);  // with the room before its text and the next one
    EXPECT_GT(widths.at(1), 600);
    table.SetColumnLineKind(1, 0, 0);
    EXPECT_NEAR(findWidths().at(0), 220, 1);
}

TEST(WordExport, LongerNamesHaveRoomInAddressesBesideOtherTexts) {
    const auto findWidth = [](const std::vector<Tests::CSampleLine>& second) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddParagraph(1, {{u"Ida Low", 200, 300}});
        page.AddParagraph(2, second);
        page.AddParagraph(3, {{u"a date", 1400, 320}, {u"a number", 1400, 470}});
        const CXmlElement docx = WriteDocx(*document);
        return std::stoi(docx.FindAll("w:col").at(0)->Get("w:w"));
    };
    EXPECT_GT(findWidth({{u"a town", 200, 400}}), (1400 - 200) / 2 * 1440 / 300);
    EXPECT_LT(findWidth({{u"a text", 200, 400}, {u"goes on", 200, 450}}), (1400 - 200) / 2 * 1440 / 300);
}

TEST(WordExport, LinesThatEndBeforeALongWordHaveTheWholeColumn) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"the whole width of this page has letters of one line", 100, 100}});
    page.AddParagraph(2,
                      {{u"a line that leaves room for some letters", 100, 200}, {u"unquestionably too few", 100, 230}});
    page.AddParagraph(3, {{u"a line that leaves room for some letters", 100, 300}, {u"of a narrow text", 100, 330}});
    const CXmlElement docx = WriteDocx(*document);
    const auto paragraphs = docx.FindAll("w:p");
    ASSERT_EQ(paragraphs.size(), 3u);
    EXPECT_TRUE(paragraphs[1]->FindAll("w:ind").empty());
    ASSERT_EQ(paragraphs[2]->FindAll("w:ind").size(), 1u);
    EXPECT_GT(std::stoi(paragraphs[2]->FindAll("w:ind")[0]->Get("w:right")), 400);
}

TEST(WordExport, LinesOfAnAddressBeginTogether) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"a text above them", 200, 200}});
    const int lefts[] = {218, 215, 213, 217};  // about a third of a line's height inside
    for (int i = 0; i < 4; ++i) {
        page.AddParagraph(2 + i, {{u"a line", lefts[i], 300 + 50 * i}});
    }
    const CXmlElement docx = WriteDocx(*document);
    const auto indents = docx.FindAll("w:ind");
    ASSERT_EQ(indents.size(), 4u);
    for (const CXmlElement* const indent : indents) {
        EXPECT_EQ(indent->Get("w:left"), "57");
    }
}

TEST(WordExport, TextsInTheMiddleOfNarrowCellsStayOneLine) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddTable(1, {200, 360}, {300, 360}, {{{0, 0, 1, 1}, u"Copies"}});
    page.texts->SetRecognizedText(Tests::IdOf(2), Tests::Recognized({{u"Copies", 205, 310}}),
                                  Synthesis::TParagraphExtraction::SingleLines);
    const auto text = VObj::As<TextLayout::IText>(page.texts->FindElement(Tests::IdOf(2)));
    TextLayout::CParagraph paragraph = *text->GetParagraphs()[0];
    paragraph.format.alignment = TextLayout::EAlignment::Center;
    const auto findIndent = [&](int32_t size) {
        ChangeLooks(paragraph, [&](auto& looks) { looks.size = size; });
        text->SetParagraphs({std::make_shared<const TextLayout::CParagraph>(paragraph)});
        const CXmlElement docx = WriteDocx(*document);
        const auto indents = docx.FindAll("w:ind");
        return indents.empty() ? 0 : std::stoi(indents[0]->Get("w:right"));
    };
    EXPECT_GT(findIndent(100), 50);
    EXPECT_LT(findIndent(240), 50);
}

TEST(WordExport, NumbersOfListsHaveRoomBeforeTheirTexts) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto makeItem = [](TextLayout::CParagraph& paragraph) { paragraph.format.listLevel = 0; };
    page.AddParagraph(1, {{u"a text in letters that are narrower", 200, 300}});
    page.AddParagraph(2, {{u"1. one", 300, 400}}, makeItem);
    page.AddParagraph(3, {{u"2. two, which goes on", 300, 450}, {u"below its number", 300, 500}}, makeItem);
    const CXmlElement docx = WriteDocx(*document);
    const auto indents = docx.FindAll("w:ind");
    ASSERT_EQ(indents.size(), 2u);
    EXPECT_GT(std::stoi(indents[0]->Get("w:hanging")), 200);  // of letters as high as that
    EXPECT_EQ(indents[1]->Get("w:firstLine"), "0");
    EXPECT_EQ(docx.FindAll("w:tab").at(0)->Get("w:pos"), indents[0]->Get("w:left"));
}

TEST(WordExport, TheGroundOfAllLettersIsThatOfTheParagraph) {
    const auto document = VObj::Make<CExportedDocument>();
    const auto fill =
        WithLooks([](auto& looks) { looks.backgroundColor = Kavari::CBlockColor::FromChannels(0x8C, 0x2F, 0x39); });
    document->AddPage().AddParagraph(1, {{u"Friday", 200, 300}}, fill);
    const auto write = [&](EFormat format, const char* part) {
        return Write(format, MakeWordParams(Word::FormattedStream), *document)[part];
    };
    EXPECT_THAT(write(EFormat::Docx, "word/document.xml"), HasSubstr("<w:pPr><w:shd "));
    EXPECT_EQ(Tests::ReadXml(write(EFormat::Odt, "content.xml"))
                  .FindAll("style:paragraph-properties")
                  .front()
                  ->Get("fo:background-color"),
              "#8C2F39");
    EXPECT_THAT(write(EFormat::Rtf, "file"), HasSubstr("\\cbpat"));
    // In a column one sees how far it goes; here nobody knows.
    EXPECT_THAT(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"],
                Not(HasSubstr("<w:pPr><w:shd ")));
}

TEST(WordExport, DotsThatLeadToPricesAreTabs) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddText(1, {{u"Soup........6.50", 200, 300}, {u"Trout . . . . 9.20", 200, 340}});
    const auto write = [&](EFormat format, const char* part) {
        return Write(format, MakeWordParams(Word::Columns), *document)[part];
    };
    const CXmlElement docx = Tests::ReadXml(write(EFormat::Docx, "word/document.xml"));
    EXPECT_THAT(docx.text, HasSubstr("Soup6.50"));
    EXPECT_THAT(docx.text, HasSubstr("Trout9.20"));
    EXPECT_EQ(docx.FindAll("w:tabs").size(), 2u);
    EXPECT_EQ(docx.FindAll("w:tab").at(0)->Get("w:leader"), "dot");
    EXPECT_THAT(write(EFormat::Odt, "content.xml"), HasSubstr("style:leader-text='.'"));
}

TEST(WordExport, DotsAtTheEndOfACellLeadToItsEdge) {
    const auto document = VObj::Make<CExportedDocument>();
    const char16_t* const name =
        u"Harbour. . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . .";
    document->AddPage().AddTable(1, {200, 700, 900}, {300, 360}, {{{0, 0, 1, 1}, name}, {{1, 0, 2, 1}, u"14.6"}});
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::KeepCharacterSpacing, true);
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    EXPECT_THAT(docx.text, HasSubstr("Harbour14.6"));
    EXPECT_TRUE(docx.FindAll("w:w").empty());  // however wide the dots are, the name needs no narrow letters
    EXPECT_EQ(docx.FindAll("w:tab").at(0)->Get("w:leader"), "dot");
}

/// Their lines are those of letters, which move with the text and can be written over.
TEST(WordExport, PlacesToFillInAreTabsWithLines) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    auto draw = [&, number = 100](int left, int top, int right) mutable {
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", ++number, {left, top, right, top + 3});
    };
    page.AddParagraph(1, {{u"Name:", 200, 300}});
    draw(270, 322, 900);
    page.AddParagraph(2, {{u"Born on                              in", 200, 400}});
    draw(290, 422, 540);
    draw(600, 422, 900);
    draw(200, 700, 500);  // to sign on
    draw(700, 700, 1000);
    page.AddParagraph(3, {{u"place and date                                    signature", 200, 710}},
                      [](auto& paragraph) { paragraph.format.goesOn = true; });
    // None of these is to be filled in.
    page.AddParagraph(4, {{u"an underlined word", 200, 900}});
    draw(230, 922, 340);
    page.AddTable(10, {200, 600}, {1000, 1050}, {{{0, 0, 1, 1}, u"cell"}});
    page.AddParagraph(7, {{u"the name of a column", 200, 1400}});
    page.AddParagraph(8, {{u"and of another one", 700, 1400}});
    draw(180, 1424, 520);
    draw(660, 1424, 1000);
    draw(200, 1048, 600);
    page.AddParagraph(5, {{u"a title", 200, 1200}});
    draw(200, 1240, 580);  // in pieces
    draw(600, 1240, 1000);
    page.AddParagraph(6, {{u"and its text", 200, 1270}});
    page.AddParagraph(9, {{u"Town: Ashford      Street: Mill Lane", 200, 1500}});
    // Filled in: lines that are longer than what stands on them.
    draw(255, 1522, 385);
    page.AddParagraph(21, {{u"Age: 47                  Born in: Ashford", 200, 1600}});
    draw(245, 1622, 420);
    page.AddParagraph(22, {{u"Signed:            Jane Miller", 200, 1700}});
    draw(280, 1722, 900);
    TextLayout::CParagraphStyle heading;
    heading.id = Tests::IdOf(99);
    heading.role = TextLayout::EStyleRole::Heading;
    heading.level = 1;
    document->global->GetStyles()->AddParagraphStyle(heading);
    page.AddParagraph(23, {{u"Table: the first line is close", 200, 1800}},
                      WithLooks([](auto& looks) { looks.style = Tests::IdOf(99); }));
    draw(275, 1822, 1000);
    page.AddParagraph(24, {{u"______________________________", 200, 1900}});  // seen as a line, too
    draw(200, 1922, 500);
    page.AddParagraph(25, {{u"..............................", 200, 2000}});
    draw(200, 2022, 500);
    page.AddParagraph(26, {{u"1. The other part is called the                          .", 200, 2100}},
                      [](auto& paragraph) { paragraph.format.listLevel = 0; });
    draw(530, 2122, 770);
    page.AddParagraph(27, {{u"What is said of the weather in the last part of the story", 200, 2200},
                           {u"and of the harbour?", 200, 2230}});
    draw(410, 2252, 770);
    page.AddParagraph(28, {{u"2.                    is what it is called.", 200, 2300}},
                      [](auto& paragraph) { paragraph.format.listLevel = 0; });
    draw(240, 2322, 400);
    const auto write = [&](EFormat format, const char* part) {
        const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
            changed.layout = Word::Columns;
            changed.attributes.Set(Kavari::TRtfExportOptions::FilterSeparators, true);
        });
        return Write(format, params, *document)[part];
    };
    const CXmlElement docx = Tests::ReadXml(write(EFormat::Docx, "word/document.xml"));
    const auto findUnderlined = [](const CXmlElement& paragraph) {
        std::string found;
        for (const CXmlElement* const run : paragraph.FindAll("w:r")) {
            if (!run->FindAll("w:u").empty()) {
                found += run->text + (run->FindAll("w:tab").empty() ? "" : "_");
            }
        }
        return found;
    };
    std::vector<std::string> filledIn;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        if (const std::string found = findUnderlined(*paragraph); !found.empty()) {
            filledIn.push_back(paragraph->text + "|" + found);
        }
    }
    EXPECT_THAT(filledIn,
                ElementsAre("Name: |_", "Born on  in |__", "|__", "Town: Ashford Street: Mill Lane|Ashford_",
                            "Age: 47Born in: Ashford|47_", "Signed: Jane Miller|_Jane Miller_",
                            "The other part is called the .|_",
                            "What is said of the weather in the last part of the story and of the harbour? |_",
                            "is what it is called.|_"));
    EXPECT_LT(std::stoi(docx.FindAll("w:ind").back()->Get("w:hanging")), 400);  // the line begins behind the number
    EXPECT_EQ(docx.FindAll("w:pBdr").size(), 4u);                               // those below the titles and the names
}

TEST(WordExport, BoxesKeepTheLineBetweenANameAndItsPlace) {
    constexpr int thick = 4;
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddText(1, {{u"Name of the harbour:", 220, 420}});
    for (const int y : {400, 480}) {
        drawn.Fill({200, y, 2000, y + thick}, 0);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", y, {200, y, 2000, y + thick});
    }
    for (const int x : {200, 800, 2000 - thick}) {
        drawn.Fill({x, 400, x + thick, 480}, 0);
    }
    page.picture = drawn.MakeDocument();
    std::vector<std::string> cells;
    const CXmlElement docx = WriteDocx(*document);
    for (const CXmlElement* const cell : docx.FindAll("w:tc")) {
        cells.push_back(cell->text);
    }
    EXPECT_THAT(cells, ElementsAre("Name of the harbour:", ""));
}

/// So they stay side by side when somebody types. A name and its value may be one line of text.
TEST(WordExport, FieldsOfFormsStandInRowsWithTheirNames) {
    constexpr int thick = 4;
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddText(1, {{u"Name:", 200, 420}, {u"Town:", 200, 620}});
    page.AddParagraph(2, {{u"Colour:            Red", 200, 820}});
    for (const int top : {400, 600, 800}) {
        for (const int y : {top, top + 60}) {
            drawn.Fill({360, y, 1000, y + thick}, 0);
            page.AddBlock(u"DocumentProcessing.SeparatorBlock", y, {360, y, 1000, y + thick});
        }
        drawn.Fill({360, top, 360 + thick, top + 60}, 0);
        drawn.Fill({1000 - thick, top, 1000, top + 60}, 0);
    }
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::vector<std::string> rows;
    for (const CXmlElement* const row : docx.FindAll("w:tr")) {
        for (const CXmlElement* const cell : row->FindAll("w:tc")) {
            const auto borders = cell->FindAll("w:tcBorders");
            if (!borders.empty() && borders.front()->children.size() == 4) {
                rows.push_back(row->text + "|" + cell->text);
            }
        }
    }
    EXPECT_THAT(rows, ElementsAre("Name:|", "Town:|", "Colour:Red|Red"));
}

TEST(WordExport, LinesBelowTheWordsOfCellsAreNoBorders) {
    enum class EText { Plain, ToFillIn, ToFillInBesideRoom, Underlined };  // a border is wider than a short blank
    for (const EText text : {EText::Plain, EText::ToFillIn, EText::ToFillInBesideRoom, EText::Underlined}) {
        const bool isToFillIn = text == EText::ToFillIn || text == EText::ToFillInBesideRoom;
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage();
        page.AddTable(1, {200, 600, text == EText::ToFillIn ? 720 : 1000}, {300, 360, 420},
                      {{{0, 0, 1, 1}, u"yes"},
                       {{1, 0, 2, 1}, isToFillIn ? u"what?_____" : u"what"},
                       {{0, 1, 1, 2}, u"no"},
                       {{1, 1, 2, 2}, u"why"}});
        const auto what = VObj::As<TextLayout::IText>(page.texts->FindElement(Tests::IdOf(3)));
        TextLayout::CParagraph paragraph = *what->GetParagraphs().front();
        ChangeLooks(paragraph, [&](auto& looks) { looks.isUnderlined = text == EText::Underlined; });
        what->SetParagraphs({std::make_shared<TextLayout::CParagraph>(paragraph)});
        auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.back());
        table.SetGrid({600}, {360});
        for (const int line : {0, 1, 2}) {
            for (const int part : {0, 1}) {
                table.SetColumnLineKind(line, part, -1);
                table.SetRowLineKind(line, part, line == 1 && part == 1 ? 0 : -1);  // seen where the words end
            }
        }
        const CXmlElement docx = WriteDocx(*document);
        int lines = 0;
        for (const CXmlElement* const borders : docx.FindAll("w:tcBorders")) {
            lines += static_cast<int>(std::ranges::count_if(
                borders->children, [](const CXmlElement& border) { return border.Get("w:val") == "single"; }));
        }
        EXPECT_EQ(lines == 0, text == EText::ToFillIn || text == EText::Underlined);
    }
}

TEST(WordExport, UnderlinedContentsHaveNoOtherLines) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    for (const int i : {0, 1, 2}) {  // as long as each other, as the lower and the upper ones of boxes are
        page.AddParagraph(i + 1, {{u"Old houses ......................... 4", 200, 300 + 40 * i}},
                          WithLooks([](auto& looks) { looks.isUnderlined = true; }));
        const VObj::CRect text = page.layout->root->children.back()->region->GetBoundingRect();
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", 100 + i,
                      {text.left, 322 + 40 * i, text.right, 325 + 40 * i});
    }
    const auto params = MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Set(Kavari::TRtfExportOptions::FilterSeparators, true);
    });
    EXPECT_TRUE(WriteDocx(*document, params).FindAll("w:pBdr").empty());
}

/// How light the largest picture is near its right edge, so far below its upper one.
static int ReadEdgeOfPicture(CExportedDocument& document, uint32_t top) {
    std::string bytes;
    for (const auto& [name, file] : Write(EFormat::Docx, MakeWordParams(Word::Columns), document)) {
        bytes = name.starts_with("word/media/") && file.size() > bytes.size() ? file : bytes;
    }
    PIX* pix = pixReadMem(reinterpret_cast<const l_uint8*>(bytes.data()), bytes.size());
    l_uint32 pixel = 0;
    pixGetPixel(pix, pixGetWidth(pix) - 20, top, &pixel);
    const uint32_t found = pixGetDepth(pix) == 32 ? pixel >> 24 : pixel;
    pixDestroy(&pix);
    return static_cast<int>(found);
}

TEST(WordExport, DrawingsStandOnWhitePaper) {
    Tests::CDrawnPage drawn({1200, 1600});
    drawn.Fill({0, 0, 1200, 1600}, 245);  // as a scanner sees it
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddBlock(u"DocumentProcessing.RasterPictureBlock", 1, {200, 300, 600, 700});
    const auto findCorner = [&](uint8_t light) {
        drawn.Fill({200, 300, 600, 700}, light);
        drawn.Fill({200, 300, 400, 700}, 0);
        page.picture = drawn.MakeDocument();
        return ReadEdgeOfPicture(*document, 20);
    };
    EXPECT_GE(findCorner(245), 254);
    EXPECT_NEAR(findCorner(200), 200, 3);  // has a ground of its own
    drawn.Color({200, 300, 400, 700}, Kavari::BlackColor);
    drawn.Color({200, 300, 600, 700}, Kavari::CBlockColor::FromChannels(210, 240, 240));
    EXPECT_NEAR(findCorner(0), 210, 4);  // pale as in charts, and no grey
}

/// As the red part of a sign that is grey.
TEST(WordExport, PicturesKeepTheirOnlyColor) {
    constexpr VObj::CRect mark{574, 314, 586, 326};
    Tests::CDrawnPage drawn({1200, 1600});
    drawn.Fill({200, 300, 600, 700}, 200);
    drawn.Fill(mark, 0);
    drawn.Color(mark, Kavari::CBlockColor::FromChannels(220, 20, 20));
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddBlock(u"DocumentProcessing.RasterPictureBlock", 1, {200, 300, 600, 700});
    page.picture = drawn.MakeDocument();
    EXPECT_GT(ReadEdgeOfPicture(*document, 20), 160);
}

/// A file whose first word stands at the right edge of what is drawn.
static auto WriteOnDrawing(Tests::CDrawnPage& drawn) {
    auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"Open", 2440, 300}},
                      WithLooks([](auto& looks) { looks.backgroundColor = Kavari::CBlockColor::FromGray(135); }))
        ->SetHasFileFonts(true);
    page.AddParagraph(2, {{u"Closed in winter", 300, 1500}});
    page.picture = drawn.MakeDocument();
    return document;
}

/// What runs into other colours behind the texts of a file is a picture without their letters.
TEST(WordExport, DrawingsBehindTextsHaveNoLetters) {
    Tests::CDrawnPage drawn({2480, 3508});
    for (int y = 0; y < 600; ++y) {
        drawn.Fill({0, y, 2480, y + 1}, static_cast<uint8_t>(60 + y / 4));
    }
    drawn.Fill({2445, 303, 2475, 317}, 0);
    drawn.Fill({300, 2000, 2200, 2005}, 0);  // only a line
    const auto document = WriteOnDrawing(drawn);
    EXPECT_NEAR(ReadEdgeOfPicture(*document, 310), 60 + 310 / 4, 4);
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(docx.FindAll("w:shd").size(), 0u);
}

TEST(WordExport, DrawingsGoOnBetweenTheLettersOnThem) {
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill({0, 0, 2480, 600}, 180);
    drawn.Fill({0, 0, 2450, 600}, 90);  // ends within a word
    drawn.Fill({2466, 303, 2469, 317}, 0);
    const auto document = WriteOnDrawing(drawn);
    EXPECT_NEAR(ReadEdgeOfPicture(*document, 310), 180, 4);
}

TEST(WordExport, DrawingsGoOnWithTheGroundBehindThem) {
    Tests::CDrawnPage drawn({1200, 1600});
    drawn.Fill({0, 0, 1200, 1600}, 240);  // as a scanner sees it
    drawn.Fill({560, 0, 1200, 1600}, 220);
    drawn.Fill({700, 200, 1100, 500}, 40);
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({1200, 1600});
    page.AddParagraph(1, {{u"the songs", 100, 200}});
    page.AddPicture(2, {690, 190, 1110, 700});  // with the ground below a photo
    page.AddParagraph(3, {{u"the singers of our choir", 900, 690}});
    drawn.Fill({1085, 692, 1095, 700}, 40);  // a letter of theirs
    page.picture = drawn.MakeDocument();
    EXPECT_NEAR(ReadEdgeOfPicture(*document, 450), 220 * 255 / 240, 2);
    EXPECT_NEAR(ReadEdgeOfPicture(*document, 505), 220 * 255 / 240, 2);
}

TEST(WordExport, LinesLookAsTheyWereDrawn) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    auto draw = [&, number = 100](const VObj::CRect& rect, bool isDashed = false) mutable {
        for (int x = rect.left; x < rect.right; x += 34) {
            drawn.Fill({x, rect.top, isDashed ? x + 20 : std::min(x + 34, rect.right), rect.bottom}, 0);
        }
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", ++number, rect);
    };
    page.AddParagraph(1, {{u"a text as wide as the page, with lines below it", 200, 200}});
    draw({200, 300, 680, 304});
    draw({200, 400, 680, 404}, true);
    draw({200, 500, 680, 512});
    drawn.Color({200, 500, 680, 512}, Kavari::CBlockColor::FromChannels(0, 0, 200));
    // Scans leave parts of a dark bar's edge.
    drawn.Fill({200, 600, 680, 640}, 0);
    draw({500, 600, 680, 603});
    // Lines around texts are a frame, but not above and below them alone.
    for (const int top : {700, 1200}) {
        draw({200, top, 680, top + 4});
        page.AddParagraph(top, {{u"a notice", 240, top + 50}});
        page.AddParagraph(top + 1, {{u"and what it says", 240, top + 150}});
        draw({200, top + 250, 680, top + 254});
    }
    drawn.Fill({200, 700, 204, 954}, 0);
    drawn.Fill({676, 700, 680, 954}, 0);
    page.picture = drawn.MakeDocument();
    const auto write = [&](EFormat format, const char* part) {
        return Write(format, MakeWordParams(Word::Columns), *document)[part];
    };
    const CXmlElement docx = Tests::ReadXml(write(EFormat::Docx, "word/document.xml"));
    std::vector<std::string> looks;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        for (const CXmlElement* const lines : paragraph->FindAll("w:pBdr")) {
            const CXmlElement& line = lines->children.at(0);
            looks.push_back(std::to_string(lines->children.size()) + " " + line.Get("w:val") + " " + line.Get("w:sz") +
                            " " + line.Get("w:color") + " " + paragraph->text);
        }
    }
    EXPECT_THAT(looks, ElementsAre("1 single 7 auto ", "1 dashed 7 auto ", "1 single 22 0000C8 ",
                                   "4 single 7 auto a notice", "4 single 7 auto and what it says", "4 single 7 auto  ",
                                   "1 single 7 auto ", "1 single 7 auto "));
    const std::string odt = write(EFormat::Odt, "content.xml");
    EXPECT_THAT(odt, HasSubstr("fo:border-top='0.95pt dashed #000000'"));
    const CXmlElement content = Tests::ReadXml(odt);
    int boxes = 0;
    for (const CXmlElement* const properties : content.FindAll("style:paragraph-properties")) {
        if (!properties->Get("fo:border").empty()) {
            ++boxes;
            EXPECT_NEAR(std::stod(properties->Get("fo:margin-left")), 0, 1.5);  // the lines, not the text in them
        }
    }
    EXPECT_GT(boxes, 0);
    const std::string rtf = write(EFormat::Rtf, "file");
    EXPECT_THAT(rtf, HasSubstr("\\brdrt\\brdrdash\\brdrw19"));
    EXPECT_THAT(rtf, Not(HasSubstr("\\header ")));  // lines around a page would have that inside, too
}

TEST(WordExport, FramedPagesBeginWithBoxes) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    auto draw = [&, number = 100](const VObj::CRect& frame) mutable {
        constexpr int thick = 4;
        for (const int top : {frame.top, frame.bottom - thick}) {
            drawn.Fill({frame.left, top, frame.right, top + thick}, 0);
            page.AddBlock(u"DocumentProcessing.SeparatorBlock", ++number, {frame.left, top, frame.right, top + thick});
        }
        drawn.Fill({frame.left, frame.top, frame.left + thick, frame.bottom}, 0);
        drawn.Fill({frame.right - thick, frame.top, frame.right, frame.bottom}, 0);
    };
    draw({100, 100, 2380, 3408});
    draw({114, 114, 2366, 3394});  // a second line
    draw({300, 200, 1500, 400});
    page.AddParagraph(1, {{u"a notice", 340, 280}});
    draw({300, 600, 1500, 700});  // to fill in
    draw({300, 716, 1500, 816});  // close below
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:pgBorders").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:pgBorders")[0]->FindAll("w:top").at(0)->Get("w:val"), "double");
    ASSERT_EQ(docx.FindAll("w:pBdr").size(), 3u);
    for (const CXmlElement* const box : docx.FindAll("w:pBdr")) {
        EXPECT_EQ(box->children.size(), 4u);
    }
    // Programs would draw the lines around running titles, too.
    page.AddParagraph(2, {{u"Form 7", 2100, 3480}});
    auto files = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement titled = Tests::ReadXml(files["word/document.xml"]);
    EXPECT_THAT(GetTexts(titled.FindAll("w:t")), Not(testing::Contains("Form 7")));  // else it would begin another page
    EXPECT_TRUE(titled.FindAll("w:pgBorders").empty());
    const CXmlElement header = Tests::ReadXml(files["word/header1.xml"]);
    const auto lines = header.FindAll("v:rect");
    ASSERT_EQ(lines.size(), 8u);
    EXPECT_THAT(lines[0]->Get("style"), HasSubstr("margin-left:24pt;margin-top:24pt;width:547.2pt;"));
}

TEST(WordExport, BoxesKeepPaleGroundsWithinTheirLines) {
    constexpr int thick = 10;
    constexpr VObj::CRect frame{300, 600, 1500, 800};
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill(frame, 235);
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    for (const int y : {frame.top, frame.bottom - thick}) {
        drawn.Fill({frame.left, y, frame.right, y + thick}, 0);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", y, {frame.left, y, frame.right, y + thick});
    }
    drawn.Fill({frame.left, frame.top, frame.left + thick, frame.bottom}, 0);
    drawn.Fill({frame.right - thick, frame.top, frame.right, frame.bottom}, 0);
    page.AddParagraph(1, {{u"a notice", 340, 680}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:shd").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:shd")[0]->Get("w:fill"), "EBEBEB");
}

TEST(WordExport, FramesAroundTextsSideBySideAreWhole) {
    for (const bool isTable : {true, false}) {
        constexpr int thick = 4;
        const VObj::CRect frame{200, 300, 1400, 500};
        Tests::CDrawnPage drawn({2480, 3508});
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage({2480, 3508});
        if (isTable) {
            page.AddTable(1, {220, 600, 1000}, {320, 400, 480},
                          {{{0, 0, 1, 1}, u"Open:"},
                           {{1, 0, 2, 1}, u"Sundays"},
                           {{0, 1, 1, 2}, u"Room:"},
                           {{1, 1, 2, 2}, u"the last one"}});
            auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.back());
            table.SetGrid({600}, {400});
            for (const int line : {0, 1, 2}) {
                for (const int part : {0, 1}) {
                    table.SetColumnLineKind(line, part, -1);
                    table.SetRowLineKind(line, part, -1);
                }
            }
        } else {
            page.AddText(1, {{u"Open:", 220, 330}, {u"Room:", 220, 410}});
            page.AddText(2, {{u"Sundays", 620, 330}, {u"the last one", 620, 410}});
        }
        for (const int y : {frame.top, frame.bottom - thick}) {
            drawn.Fill({frame.left, y, frame.right, y + thick}, 0);
            page.AddBlock(u"DocumentProcessing.SeparatorBlock", y, {frame.left, y, frame.right, y + thick});
        }
        drawn.Fill({frame.left, frame.top, frame.left + thick, frame.bottom}, 0);
        drawn.Fill({frame.right - thick, frame.top, frame.right, frame.bottom}, 0);
        page.picture = drawn.MakeDocument();
        const CXmlElement docx = WriteDocx(*document);
        std::map<std::string, std::string> textsAt;
        for (const CXmlElement* const cell : docx.FindAll("w:tc")) {
            for (const CXmlElement* const borders : cell->FindAll("w:tcBorders")) {
                for (const CXmlElement& border : borders->children) {
                    textsAt[border.name] += border.Get("w:val") == "single" ? cell->text + "|" : "";
                }
            }
        }
        const std::string left = isTable ? "Open:|Room:|" : "Open:Room:|";
        const std::string right = isTable ? "Sundays|the last one|" : "Sundaysthe last one|";
        EXPECT_EQ(textsAt["w:left"], left);
        EXPECT_EQ(textsAt["w:right"], right);
        EXPECT_EQ(textsAt["w:top"], isTable ? "Open:|Sundays|" : left + right);
        EXPECT_EQ(textsAt["w:bottom"], isTable ? "Room:|the last one|" : left + right);
        EXPECT_TRUE(docx.FindAll("w:pBdr").empty());
    }
}

/// As the sums at the top of a statement, which are a table for whoever only sees their words.
TEST(WordExport, TextsInBoxesSideBySideStayInThem) {
    constexpr int thick = 4;
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddTable(1, {220, 620, 730}, {320, 380, 440},
                  {{{0, 0, 1, 1}, u"Before"}, {{1, 0, 2, 1}, u"Paid"}, {{0, 1, 1, 2}, u"7"}, {{1, 1, 2, 2}, u"5"}});
    auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.back());
    table.SetGrid({620}, {380});
    for (const int line : {0, 1, 2}) {
        for (const int part : {0, 1}) {
            table.SetColumnLineKind(line, part, -1);
            table.SetRowLineKind(line, part, -1);
        }
    }
    for (const int left : {200, 600}) {
        for (const int y : {300, 460}) {
            drawn.Fill({left, y, left + 360, y + thick}, 0);
            page.AddBlock(u"DocumentProcessing.SeparatorBlock", left + y, {left, y, left + 360, y + thick});
        }
        drawn.Fill({left, 300, left + thick, 460}, 0);
        drawn.Fill({left + 360 - thick, 300, left + 360, 460}, 0);
    }
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::vector<std::string> boxes;
    for (const CXmlElement* const cell : docx.FindAll("w:tc")) {
        if (const auto borders = cell->FindAll("w:tcBorders");
            !borders.empty() && borders.front()->children.size() == 4) {
            boxes.push_back(cell->text);
        }
    }
    EXPECT_THAT(boxes, ElementsAre("Before7", "Paid5"));
}

/// As where to buy something, with a title above two addresses.
TEST(WordExport, FramesAroundTablesWithTextsAboveAndBelowAreWhole) {
    constexpr int thick = 4;
    const VObj::CRect frame{200, 300, 1400, 700};
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"Where to ask", 500, 330}});
    page.AddTable(
        2, {220, 600, 1000}, {420, 500, 580},
        {{{0, 0, 1, 1}, u"Anna"}, {{1, 0, 2, 1}, u"Peter"}, {{0, 1, 1, 2}, u"Oslo"}, {{1, 1, 2, 2}, u"Rome"}});
    auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.back());
    table.SetGrid({600}, {500});
    for (const int line : {0, 1, 2}) {
        for (const int part : {0, 1}) {
            table.SetColumnLineKind(line, part, -1);
            table.SetRowLineKind(line, part, -1);
        }
    }
    page.AddParagraph(9, {{u"or write to us", 500, 640}});
    for (const int y : {frame.top, frame.bottom - thick}) {
        drawn.Fill({frame.left, y, frame.right, y + thick}, 0);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", y, {frame.left, y, frame.right, y + thick});
    }
    drawn.Fill({frame.left, frame.top, frame.left + thick, frame.bottom}, 0);
    drawn.Fill({frame.right - thick, frame.top, frame.right, frame.bottom}, 0);
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::map<std::string, std::string> textsAt;
    for (const CXmlElement* const cell : docx.FindAll("w:tc")) {
        for (const CXmlElement* const borders : cell->FindAll("w:tcBorders")) {
            for (const CXmlElement& border : borders->children) {
                textsAt[border.name] += border.Get("w:val") == "single" ? cell->text + "|" : "";
            }
        }
    }
    EXPECT_EQ(textsAt["w:left"], "Where to ask|Anna|Oslo|or write to us|");
    EXPECT_EQ(textsAt["w:right"], "Where to ask|Peter|Rome|or write to us|");
    EXPECT_EQ(textsAt["w:top"], "Where to ask|");
    EXPECT_EQ(textsAt["w:bottom"], "or write to us|");
    EXPECT_TRUE(docx.FindAll("w:pBdr").empty());
}

/// They move with what stands in them, and so does a ground behind anything but texts.
TEST(WordExport, BoxesAroundPicturesAndTextsAreWhole) {
    constexpr int thick = 4;
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    const auto fill = [&](int top) {
        drawn.Fill({340, top + 30, 440, top + 120}, 0);
        page.AddPicture(top, {340, top + 30, 440, top + 120});
        page.AddParagraph(top + 1, {{u"Parts: two", 340, top + 150}});
        page.AddParagraph(top + 2, {{u"Tools: none", 340, top + 200}});
    };
    for (const int y : {300, 600 - thick}) {
        drawn.Fill({300, y, 1500, y + thick}, 0);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", y + 10, {300, y, 1500, y + thick});
    }
    drawn.Fill({300, 300, 300 + thick, 600}, 0);
    drawn.Fill({1500 - thick, 300, 1500, 600}, 0);
    fill(300);
    drawn.Fill({300, 800, 1500, 1100}, 0);
    drawn.Color({300, 800, 1500, 1100}, Kavari::CBlockColor::FromChannels(240, 220, 180));
    fill(800);
    page.picture = drawn.MakeDocument();
    const auto write = [&](EFormat format, const char* part) {
        return Write(format, MakeWordParams(Word::Columns), *document)[part];
    };
    const CXmlElement docx = Tests::ReadXml(write(EFormat::Docx, "word/document.xml"));
    std::vector<std::string> boxes;
    for (const CXmlElement* const box : docx.FindAll("v:rect")) {
        boxes.push_back(box->Get("filled") + box->Get("fillcolor") + " " + box->Get("stroked") +
                        box->Get("strokecolor"));
    }
    EXPECT_THAT(boxes, ElementsAre("f #000000", "#F0DCB4 f"));
    EXPECT_TRUE(docx.FindAll("w:pBdr").empty());
    EXPECT_THAT(write(EFormat::Odt, "content.xml"), HasSubstr("fo:background-color='#F0DCB4'"));
    EXPECT_THAT(write(EFormat::Rtf, "file"), HasSubstr("{\\sp{\\sn fillColor}{\\sv 11853040}}"));
}

TEST(WordExport, PlacesToFillInKeepTheirBoxesInsideAnotherOne) {
    constexpr int thick = 4;
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    for (const VObj::CRect& box : {VObj::CRect{300, 300, 1900, 520}, {360, 420, 1400, 474}}) {
        for (const int y : {box.top, box.bottom - thick}) {
            drawn.Fill({box.left, y, box.right, y + thick}, 0);
            page.AddBlock(u"DocumentProcessing.SeparatorBlock", y, {box.left, y, box.right, y + thick});
        }
        drawn.Fill({box.left, box.top, box.left + thick, box.bottom}, 0);
        drawn.Fill({box.right - thick, box.top, box.right, box.bottom}, 0);
    }
    page.AddParagraph(1, {{u"Name of your office", 340, 340}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_TRUE(docx.FindAll("w:tbl").empty());
    EXPECT_EQ(docx.FindAll("w:pBdr").size(), 1u);
    EXPECT_EQ(docx.FindAll("v:rect").size(), 1u);
}

TEST(WordExport, BoxesThatLinesDivideAreTables) {
    constexpr int thick = 4;
    const VObj::CRect frame{300, 300, 700, 620};
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"Notice", 340, 340}});
    page.AddParagraph(2, {{u"The hall is closed", 340, 570}});  // right above the line that ends the box
    int number = 100;
    const auto draw = [&](const VObj::CRect& line) {
        drawn.Fill(line, 0);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", ++number, line);
    };
    drawn.Fill({frame.left, frame.top, frame.right, 420}, 200);
    for (const int y : {frame.top, 420, frame.bottom - thick, frame.bottom + 28}) {  // the last one isn't the box's
        draw({frame.left, y, frame.right, y + thick});
    }
    draw({frame.left, frame.top, frame.left + thick, frame.bottom});
    draw({frame.right - thick, frame.top, frame.right, frame.bottom});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::vector<std::string> cells;
    for (const CXmlElement* const cell : docx.FindAll("w:tc")) {
        const auto grounds = cell->FindAll("w:shd");
        cells.push_back(cell->text + (grounds.empty() ? "" : " " + grounds.front()->Get("w:fill")));
    }
    EXPECT_THAT(cells, ElementsAre("Notice C8C8C8", "The hall is closed"));
    EXPECT_EQ(docx.FindAll("w:pBdr").size(), 1U);  // the line below
}

TEST(WordExport, BoxesWithRoundCornersAreBoxes) {
    constexpr int thick = 4;
    constexpr int round = 30;
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    for (const int top : {400, 600 - thick}) {
        drawn.Fill({300 + round, top, 1500 - round, top + thick}, 0);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", top, {300 + round, top, 1500 - round, top + thick});
    }
    drawn.Fill({300, 400 + round, 300 + thick, 600 - round}, 0);
    drawn.Fill({1500 - thick, 400 + round, 1500, 600 - round}, 0);
    page.AddParagraph(1, {{u"a notice", 340, 480}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    ASSERT_EQ(docx.FindAll("w:pBdr").size(), 1u);
    EXPECT_EQ(docx.FindAll("w:pBdr")[0]->children.size(), 4u);
}

TEST(WordExport, ThickPaleBoxesBesideTextsAreWhole) {
    constexpr int thick = 8;
    constexpr uint8_t pale = 170;
    const VObj::CRect frame{1000, 400, 1700, 700};
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddText(1, {{u"Place and date", 300, 420}, {u"Signature", 300, 620}});
    for (const int top : {frame.top, frame.bottom - thick}) {
        drawn.Fill({frame.left, top, frame.right, top + thick}, pale);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", top,
                      {frame.left + thick, top, frame.right - thick, top + thick});
    }
    drawn.Fill({frame.left, frame.top, frame.left + thick, frame.bottom}, pale);
    drawn.Fill({frame.right - thick, frame.top, frame.right, frame.bottom}, pale);
    page.AddParagraph(2, {{u"Stamp", 1200, 520}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    const auto cells = docx.FindAll("w:tcBorders");
    ASSERT_FALSE(cells.empty());
    ASSERT_EQ(cells[0]->children.size(), 4u);
    for (const CXmlElement& border : cells[0]->children) {
        EXPECT_EQ(border.Get("w:color"), "AAAAAA");
    }
}

TEST(WordExport, ShortWordsInFilledBoxesHaveRoomBesideThem) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    for (const int top : {400, 600}) {
        constexpr int thick = 4;
        const VObj::CRect frame{300, top, 800, top + 120};
        drawn.Fill(frame, 0);
        drawn.Fill({frame.left + thick, frame.top + thick, frame.right - thick, frame.bottom - thick}, 220);
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", top + 1, {300, top, 800, top + thick});
        page.AddBlock(u"DocumentProcessing.SeparatorBlock", top + 2, {300, top + 120 - thick, 800, top + 120});
        page.AddParagraph(top, {{u"Amina", 525, top + 45}});
    }
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::set<std::string> ends;
    std::set<std::string> grounds;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        for (const CXmlElement* const lines : paragraph->FindAll("w:pBdr")) {
            EXPECT_EQ(lines->children.size(), 4u);
            EXPECT_LT(std::stoi(lines->children.at(1).Get("w:space")), 15);
            EXPECT_EQ(paragraph->FindAll("w:jc").at(0)->Get("w:val"), "center");
            ends.insert(paragraph->FindAll("w:ind").at(0)->Get("w:right"));
            grounds.insert(paragraph->FindAll("w:shd").at(0)->Get("w:fill"));
        }
    }
    // Programs would join equal ones.
    EXPECT_EQ(ends.size(), 2u);
    EXPECT_EQ(grounds.size(), 2u);
}

/// Letters of another font may be wider than those on the page.
TEST(WordExport, HeadingsThatFillTheirBoxStayOneLine) {
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill({196, 395, 353, 450}, 190);
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    const auto fill =
        WithLooks([](auto& looks) { looks.backgroundColor = Kavari::CBlockColor::FromChannels(190, 190, 190); });
    page.AddParagraph(1, {{u"1. Introduction", 200, 400}}, fill);
    page.AddParagraph(2, {{u"a text that is as wide as its column, and wider than the heading", 200, 500}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    const auto get = [&](const char* element, const char* attribute) {
        return std::stoi(docx.FindAll(element).front()->Get(attribute));
    };
    const int32_t end = get("w:pgSz", "w:w") - get("w:pgMar", "w:right") - get("w:ind", "w:right");
    EXPECT_GT(end, 360 * 1440 / 300);
}

TEST(WordExport, LinesInBoxesKeepTheirIndents) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    const VObj::CRect box{300, 400, 1500, 700};
    drawn.Fill(box, 0);
    drawn.Fill({304, 404, 1496, 696}, 255);
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 1, {300, 400, 1500, 404});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {300, 696, 1500, 700});
    page.AddParagraph(3, {{u"while open", 400, 450}});
    page.AddParagraph(4, {{u"ring the bell", 500, 500}});
    page.AddParagraph(5, {{u"end", 400, 550}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::string indents;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        if (!paragraph->FindAll("w:pBdr").empty() && paragraph->text.size() > 1) {
            const CXmlElement& indent = *paragraph->FindAll("w:ind").at(0);
            indents += indent.Get("w:left") + "+" + indent.Get("w:firstLine") + ";";
        }
    }
    EXPECT_EQ(indents, "480+0;480+432;480+0;");
}

TEST(WordExport, GroundsAreWholeBehindTextsWithLinesAndBesideEachOther) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    drawn.Fill({300, 300, 2200, 500}, 60);  // a bar with texts side by side
    page.AddParagraph(1, {{u"Cinema", 400, 390}});
    page.AddParagraph(2, {{u"from Monday", 1700, 360}});
    page.AddParagraph(6, {{u"to Friday", 1690, 420}});
    page.AddPicture(8, {1980, 330, 2170, 470});  // its logo
    drawn.Fill({300, 540, 1500, 740}, 60);       // with a box for a number
    drawn.Fill({320, 560, 490, 720}, 220);
    page.AddParagraph(7, {{u"46 Harbour", 370, 660}});
    drawn.Fill({1700, 700, 2480, 3508}, 60);  // a side column that ends with the page
    page.AddParagraph(3, {{u"Contact", 1850, 900}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 4, {1850, 925, 2300, 930});
    page.AddParagraph(5, {{u"Mill Lane", 1850, 1000}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::vector<std::string> filled;
    for (const CXmlElement* const cell : docx.FindAll("w:tc")) {
        ASSERT_EQ(cell->FindAll("w:shd").size(), 1u);
        EXPECT_EQ(cell->FindAll("w:tcBorders").empty(), filled.empty());  // no gap is seen before the others
        filled.push_back(cell->text);
    }
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        if (!paragraph->FindAll("w:pBdr").empty() && !paragraph->text.empty()) {
            filled.push_back(paragraph->text);
        }
    }
    EXPECT_THAT(filled, testing::ElementsAre("Cinema", "from Mondayto Friday", " ", "46 Harbour", " ", "Contact",
                                             "Mill Lane", " "));
    EXPECT_EQ(docx.FindAll("w:u").size(), 1u);
}

/// Also on pages where all texts keep their places.
TEST(WordExport, BarsBehindPlacedTextsAreWhole) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    int id = 0;
    const auto add = [&](const std::vector<Tests::CSampleLine>& lines) { page.AddParagraph(++id, lines); };
    for (const int x : {300, 550}) {
        add({{u"a column", x, 700},
             {u"goes on", x, 750},
             {u"and on", x, 800},
             {u"and on", x, 850},
             {u"and ends", x, 950}});
    }
    add({{u"a heading as wide as two of the columns", 300, 1000}});
    add({{u"a column", 50, 700}, {u"that reaches", 50, 900}, {u"below it", 50, 1100}});
    drawn.Fill({0, 300, 2480, 420}, 200);  // two titles with a sign
    add({{u"Income", 300, 370}});
    add({{u"Equity", 1500, 370}});
    page.AddPicture(++id, {1380, 330, 1450, 390});
    drawn.Fill({300, 1300, 2200, 1400}, 60);
    add({{u"2021", 1200, 1360}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_GT(docx.FindAll("w:framePr").size(), 3u);
    const auto pictures = docx.FindAll("wp:anchor");
    ASSERT_EQ(pictures.size(), 2u);  // the bar of the titles, and the sign on it
    EXPECT_EQ(pictures[0]->Get("behindDoc"), "1");
    EXPECT_EQ(pictures[1]->Get("behindDoc"), "0");
    const auto cells = docx.FindAll("w:tc");
    ASSERT_EQ(cells.size(), 1u);
    EXPECT_EQ(cells[0]->text, "2021");
    EXPECT_EQ(cells[0]->FindAll("w:shd").size(), 1u);
}

TEST(WordExport, BarsAreWholeAmongTheLinesOfTexts) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    const auto text = page.AddText(1, {{u"Savings", 300, 400}, {u"Cash", 300, 450}, {u"Loans", 300, 500}});
    const TextLayout::CParagraph& second = *text->GetParagraphs()[1];
    const VObj::CRect line = TextLayout::FindFirstRect(second).value();
    drawn.Fill({290, line.top + 2, 2200, line.bottom - 2}, 150);  // no higher than its line
    drawn.Fill({300, line.top + 8, 330, line.bottom - 8}, 255);   // with a light letter
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    std::vector<std::string> filled;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        if (!paragraph->FindAll("w:pBdr").empty()) {
            filled.push_back(paragraph->text);
            EXPECT_EQ(paragraph->FindAll("w:color").at(0)->Get("w:val"), "FFFFFF");
        }
    }
    EXPECT_EQ(filled, (std::vector<std::string>{"Cash"}));
}

TEST(WordExport, LinesAboveGroundsStay) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"a text that is as wide as the page", 200, 300}});
    const VObj::CRect line{200, 488, 2200, 494};
    drawn.Fill({200, 494, 2200, 580}, 215);
    drawn.Fill(line, 0);
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, line);
    page.AddParagraph(3, {{u"Sampling", 220, 550}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    const auto borders = docx.FindAll("w:top");
    EXPECT_EQ(std::ranges::count_if(borders, [](const CXmlElement* top) { return top->Get("w:color") == "auto"; }), 1);
}

TEST(WordExport, PaleGroundsAreWholeBehindSeveralLines) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    drawn.Fill({300, 300, 2200, 760}, 240);
    for (int line = 0; line < 4; ++line) {
        const int y = 400 + 80 * line;
        drawn.Fill({360, y - 32, 2100, y}, 30);  // its letters
        page.AddParagraph(line + 1, {{u"All llamas will still fill all the little halls", 360, y}});
    }
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(docx.FindAll("w:shd").size(), 5u);  // the last one is the room below them, which only one box has
}

TEST(WordExport, GroundsOfPagesStayOverleaf) {
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill({0, 0, 2480, 500}, 60);
    const auto document = VObj::Make<CExportedDocument>();
    for (int i = 0; i < 2; ++i) {
        auto& page = document->AddPage({2480, 3508});
        page.AddPicture(1, {300, 80, 600, 250});
        page.AddParagraph(2, {{u"Corner Slice", 300, 400}});
        page.AddParagraph(3, {{u"Open from Tuesday to Sunday", 300, 900}});
        page.picture = drawn.MakeDocument();
    }
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(std::ranges::count(docx.FindAll("wp:anchor"), "1",
                                 [](const CXmlElement* anchor) { return anchor->Get("behindDoc"); }),
              2);
}

TEST(WordExport, StripesAroundTextsStandOnAllPages) {
    const auto document = VObj::Make<CExportedDocument>();
    for (int i = 0; i < 2; ++i) {
        Tests::CDrawnPage drawn({2480, 3508});
        const std::pair<VObj::CRect, Kavari::CBlockColor> stripes[] = {
            {{0, 0, 80, 1700}, Kavari::CBlockColor::FromChannels(200, 60, 20)},
            {{0, 1700, 80, 3508}, Kavari::CBlockColor::FromChannels(20, 60, 200)}};
        for (const auto& [place, color] : stripes) {
            drawn.Fill(place, 0);
            drawn.Color(place, color);
        }
        drawn.Fill({2440, 0, 2480, 3508}, 60);        // the shadow of a scan
        drawn.Fill({300 + i, 3300, 1500, 3340}, 40);  // beside a title
        drawn.Fill({300, 1480, 1500, 1540}, 40);      // what belongs to the text
        auto& page = document->AddPage({2480, 3508});
        page.AddParagraph(1, {{u"Open from Tuesday to Sunday", 300, 400}});
        page.AddParagraph(2, {{u"Closed in winter", 300, 3000}});
        page.AddText(3, {{u"Mill Lane", 1700, 3330}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
        page.picture = drawn.MakeDocument();
    }
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement header = Tests::ReadXml(docx["word/header1.xml"]);
    const auto stripes = header.FindAll("v:rect");
    ASSERT_EQ(stripes.size(), 3u);
    EXPECT_EQ(stripes[0]->Get("fillcolor"), "#C83C14");
    EXPECT_EQ(stripes[1]->Get("fillcolor"), "#143CC8");
    EXPECT_THAT(stripes[2]->Get("style"), HasSubstr("margin-left:72pt;margin-top:792pt;width:288pt;height:9.6pt"));
    EXPECT_FALSE(docx.contains("word/header2.xml"));
    const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, MakeWordParams(Word::Columns), *document)["styles.xml"]);
    EXPECT_EQ(odt.FindAll("style:header").at(0)->FindAll("draw:frame").size(), 3u);
    EXPECT_THAT(Write(EFormat::Rtf, MakeWordParams(Word::Columns), *document)["file"], HasSubstr("{\\header "));
}

TEST(WordExport, PaleStripesOfFilesStay) {
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill({300, 3000, 2200, 3300}, 245);
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"Open from Tuesday to Sunday", 300, 400}})->SetHasFileFonts(true);
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {300, 2996, 2200, 3001});  // along its edge
    page.picture = drawn.MakeDocument();
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement header = Tests::ReadXml(docx["word/header1.xml"]);
    ASSERT_EQ(header.FindAll("v:rect").size(), 1u);
    EXPECT_EQ(header.FindAll("v:rect")[0]->Get("fillcolor"), "#F5F5F5");
    EXPECT_THAT(docx["word/document.xml"], HasSubstr("w:pBdr"));
}

TEST(WordExport, ColoredPaperStaysBehindItsTextButNoneOfAScan) {
    constexpr VObj::CRect whole{0, 0, 2480, 3508};
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill(whole, 0);
    drawn.Color(whole, Kavari::CBlockColor::FromChannels(255, 248, 231));
    const auto document = VObj::Make<CExportedDocument>();
    for (const bool isFromFile : {true, false}) {
        auto& page = document->AddPage({2480, 3508});
        page.AddText(1, {{u"Open from Tuesday to Sunday", 300, 400}})->SetHasFileFonts(isFromFile);
        page.picture = drawn.MakeDocument();
    }
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement header = Tests::ReadXml(docx["word/header1.xml"]);
    ASSERT_EQ(header.FindAll("v:rect").size(), 1u);
    EXPECT_EQ(header.FindAll("v:rect")[0]->Get("fillcolor"), "#FFF8E7");
    EXPECT_FALSE(docx.contains("word/header2.xml"));
    const CXmlElement text = Tests::ReadXml(docx["word/document.xml"]);
    ASSERT_EQ(text.FindAll("w:headerReference").size(), 1u);
    EXPECT_EQ(text.FindAll("w:headerReference")[0]->Get("w:type"), "first");
}

TEST(WordExport, LongUprightLinesStayBetweenThePartsOfAPage) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"Mill Lane 9", 300, 400}});
    page.AddParagraph(2, {{u"Closed in winter", 1500, 900}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 3, {1200, 300, 1206, 3000});
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    ASSERT_TRUE(docx.contains("word/header1.xml"));
    const CXmlElement header = Tests::ReadXml(docx["word/header1.xml"]);
    const auto lines = header.FindAll("v:rect");
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_THAT(lines[0]->Get("style"), HasSubstr("margin-left:288"));
    EXPECT_THAT(lines[0]->Get("style"), HasSubstr("height:648pt"));
}

TEST(WordExport, LongUprightLinesStayWholeWhereTablesLieOnThem) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"Personal details", 300, 400}});
    page.AddTable(
        2, {300, 1200, 2100}, {1000, 1080, 1160},
        {{{0, 0, 1, 1}, u"Name"}, {{1, 0, 2, 1}, u"Ida Low"}, {{0, 1, 1, 2}, u"Town"}, {{1, 1, 2, 2}, u"Hull"}});
    auto& table = dynamic_cast<DocumentProcessing::ITableBlock&>(*page.layout->root->children.back());
    table.SetGrid({1200}, {1080});
    for (const int line : {0, 1, 2}) {
        for (const int part : {0, 1}) {
            table.SetColumnLineKind(line, part, line == 1 ? 0 : -1);
            table.SetRowLineKind(line, part, -1);
        }
    }
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 9, {1210, 300, 1216, 3000});
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    ASSERT_TRUE(docx.contains("word/header1.xml"));
    EXPECT_EQ(Tests::ReadXml(docx["word/header1.xml"]).FindAll("v:rect").size(), 1u);
    const CXmlElement text = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_EQ(text.FindAll("w:tc").size(), 4u);
    for (const CXmlElement* const borders : text.FindAll("w:tcBorders")) {
        EXPECT_TRUE(std::ranges::none_of(borders->children,
                                         [](const CXmlElement& border) { return border.Get("w:val") == "single"; }));
    }
}

TEST(WordExport, SidesOfTablesMoveWithThese) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddTable(1, {300, 1200, 2100}, {1000, 1400, 1800}, {{{0, 0, 2, 1}, u"Name"}, {{0, 1, 2, 2}, u"Ida Low"}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {300, 1000, 304, 1850});
    EXPECT_FALSE(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document).contains("word/header1.xml"));
}

TEST(WordExport, BracketsStandBehindTheirText) {
    Tests::CDrawnPage drawn({2480, 3508});
    const VObj::CRect bracket{1400, 300, 1480, 700};
    drawn.Fill({1400, 300, 1410, 700}, 0);
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddPicture(1, bracket);
    page.AddText(2, {{u"The gates close at eight.", 1440, 400}, {u"Nobody can leave then.", 1440, 460}});
    page.AddParagraph(3, {{u"Open from Tuesday to Sunday", 300, 900}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    const auto anchors = docx.FindAll("wp:anchor");
    ASSERT_EQ(anchors.size(), 1u);
    EXPECT_EQ(anchors.front()->Get("behindDoc"), "1");
}

TEST(WordExport, TextsRunRoundPicturesWhoseCornersTheyReach) {
    const VObj::CRect picture{300, 300, 540, 500};
    Tests::CDrawnPage drawn({2480, 3508});
    drawn.Fill({300, 300, 480, 500}, 0);
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddPicture(1, picture);
    page.AddText(2, {{u"The gates close at eight, and nobody can leave then.", 500, 380},
                     {u"They open again at six, when the bakers come to town.", 500, 440},
                     {u"All the others have to wait until the bells ring at seven.", 300, 540}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"]);
    EXPECT_EQ(docx.FindAll("wp:wrapSquare").size(), 1u);
    EXPECT_EQ(docx.FindAll("wp:positionV").front()->Get("relativeFrom"), "paragraph");  // they move with the text
}

TEST(WordExport, LogosOverTheEdgesOfBarsStayWhole) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddParagraph(1, {{u"Your order is on its way.", 300, 500}});
    drawn.Fill({0, 3200, 2480, 3508}, 60);
    page.AddParagraph(2, {{u"Mill Lane", 300, 3350}});
    const VObj::CRect logo{2000, 3040, 2480, 3508};
    drawn.Fill(logo, 200);
    page.AddPicture(3, logo);
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    const auto cells = docx.FindAll("w:tc");
    ASSERT_EQ(cells.size(), 1u);
    EXPECT_EQ(cells.front()->text, "Mill Lane");
    const auto anchors = docx.FindAll("wp:anchor");
    ASSERT_EQ(anchors.size(), 2u);
    EXPECT_EQ(anchors.front()->Get("behindDoc"), "1");  // the bar stays at the foot
    EXPECT_EQ(anchors.back()->Get("behindDoc"), "0");   // or the bar would cover it
    const auto holdsPicture = [](const CXmlElement* paragraph) { return !paragraph->FindAll("wp:anchor").empty(); };
    EXPECT_EQ(std::ranges::count_if(docx.FindAll("w:p"), holdsPicture), 1);  // each more would push the text down
    EXPECT_EQ(anchors.back()->FindAll("wp:extent").front()->Get("cy"), std::to_string(468 * 914400 / 300 / 635 * 635));
}

TEST(WordExport, BarsBesideLetterheadsStayThere) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    const VObj::CRect bar{300, 270, 340, 420};
    drawn.Fill(bar, 60);
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 1, bar);
    page.AddParagraph(2, {{u"Town Council of Ashford", 400, 330}});
    page.AddParagraph(3, {{u"Office for parks", 400, 395}});
    page.AddParagraph(4, {{u"The gates close at eight.", 300, 700}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    VObj::CString sides;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        for (const CXmlElement* const border : paragraph->FindAll("w:pBdr")) {
            EXPECT_EQ(border->FindAll("w:left").size(), 1u);
            EXPECT_TRUE(border->FindAll("w:right").empty());
            sides += paragraph->text + ";";
        }
    }
    EXPECT_EQ(sides, "Town Council of Ashford;Office for parks;");
}

TEST(WordExport, BarsAcrossThePaperLeaveTheOthersTheirMargins) {
    Tests::CDrawnPage drawn({2480, 3508});
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    drawn.Fill({0, 0, 2480, 400}, 60);
    page.AddParagraph(1, {{u"Cinema", 300, 200}});
    page.AddParagraph(2, {{u"All films begin at eight.", 300, 700}});
    drawn.Fill({0, 3200, 2480, 3508}, 60);
    page.AddParagraph(3, {{u"Mill Lane", 300, 3350}});
    page.picture = drawn.MakeDocument();
    const CXmlElement docx = WriteDocx(*document);
    const CXmlElement& margins = *docx.FindAll("w:pgMar").front();
    EXPECT_NEAR(std::stoi(margins.attributes.at("w:left")), 300 * 1440 / 300, 30);
    const auto bars = docx.FindAll("w:tbl");
    ASSERT_EQ(bars.size(), 2u);
    for (const CXmlElement* const bar : bars) {
        EXPECT_EQ(bar->FindAll("w:tblInd").front()->attributes.at("w:w"), "-" + margins.attributes.at("w:left"));
        EXPECT_GE(std::stoi(bar->FindAll("w:gridCol").front()->attributes.at("w:w")), 2480 * 1440 / 300);
    }
}

TEST(WordExport, WhatStandsInTheMarginsLeavesTextsTheirWidth) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"The gates of the park close", 300, 600}, {u"at eight", 300, 640}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {0, 400, 2480, 404});
    page.AddPicture(3, {2300, 600, 2400, 900});
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_TRUE(docx.FindAll("w:cols").empty());
    EXPECT_EQ(docx.FindAll("w:pgMar").at(0)->Get("w:left"), "1440");
    EXPECT_EQ(docx.FindAll("wp:anchor").size(), 1u);

    // A large one that the edge of the paper cuts keeps its place, too, below a text.
    const auto cut = VObj::Make<CExportedDocument>();
    auto& wide = cut->AddPage({2480, 3508});
    wide.picture = MakePicture(wide.size);
    wide.AddParagraph(1, {{u"A quotation", 200, 600}});
    wide.AddParagraph(2, {{u"The gates of the park close", 1000, 600}, {u"at eight", 1000, 1800}});
    wide.AddPicture(3, {0, 1500, 600, 2100});
    EXPECT_EQ(WriteDocx(*cut).FindAll("wp:anchor").size(), 1u);
}

TEST(WordExport, ParagraphsAreWholeWhereTheyGoOnInTheNextBlock) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"a text that ends with the", 200, 300}});
    page.AddParagraph(2, {{u"next block", 200, 325}}, [](auto& paragraph) { paragraph.format.goesOn = true; });
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(docx.FindAll("w:p").size(), 1u);
    EXPECT_EQ(docx.text, "a text that ends with the next block");

    // As in essays with room between the lines for remarks.
    const auto essay = VObj::Make<CExportedDocument>();
    auto& wide = essay->AddPage();
    wide.AddParagraph(1, {{u"a text whose lines are", 200, 300}, {u"so far apart that the", 200, 360}});
    wide.AddParagraph(2, {{u"next block", 200, 420}}, [](auto& paragraph) { paragraph.format.goesOn = true; });
    EXPECT_EQ(WriteDocx(*essay).FindAll("w:p").size(), 1u);

    // A line alone may end before the edge, where the next word had no room.
    const auto ragged = VObj::Make<CExportedDocument>();
    auto& narrow = ragged->AddPage();
    narrow.AddParagraph(1, {{u"a text that ends with", 200, 300}});
    narrow.AddParagraph(2, {{u"following words, which are", 200, 325}, {u"a little wider than that", 200, 350}},
                        [](auto& paragraph) { paragraph.format.goesOn = true; });
    EXPECT_EQ(WriteDocx(*ragged).FindAll("w:p").size(), 1u);

    // Lines may stand far apart, and those of headings end within a word.
    const auto chapters = MakeChapters();
    auto& last = chapters->AddPage();
    last.AddParagraph(1, {{u"On Clocks and their Sum-", 200, 300}},
                      [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(99)); });
    last.AddParagraph(2, {{u"mer Repairs", 200, 340}}, [](auto& paragraph) {
        SetStyle(paragraph, Tests::IdOf(99));
        paragraph.format.goesOn = true;
    });
    EXPECT_THAT(Write(EFormat::Docx, MakeWordParams(Word::Columns), *chapters)["word/document.xml"],
                HasSubstr("On Clocks and their Summer Repairs"));
}

TEST(WordExport, TypedTextAloneHasTheUsualSize) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto text = page.AddText(1, {{u"x", 200, 300}});
    TextLayout::CParagraph typed;
    typed.Append(u"typed", {});
    text->SetParagraphs({std::make_shared<const TextLayout::CParagraph>(std::move(typed))});
    page.layout->root->children.front()->region->SetRect({200, 300, 2000, 1500});
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:sz w:val='22'/>"));
}

TEST(WordExport, BarcodesLookAsOnThePaperWherePicturesDo) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.picture = MakePicture(page.size);
    page.AddBlock(u"DocumentProcessing.BarcodeBlock", 1, {400, 340, 670, 600});
    page.texts->SetBarcodeText(Tests::IdOf(1), u"4711");
    for (const bool hasPictures : {false, true}) {
        const auto params = Tests::MakeParams<Export::CWordParams>([&](auto& own) {
            if (!hasPictures) {
                own.pictures.reset();
            }
        });
        const CXmlElement docx = WriteDocx(*document, params);
        EXPECT_EQ(docx.FindAll("pic:pic").size(), hasPictures ? 1u : 0u);
        EXPECT_EQ(docx.text.find("4711") == std::string::npos, hasPictures);
    }
}

TEST(WordExport, TextRunsAroundPicturesBesideIt) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"a text as wide as the page is, with a last line", 200, 300}, {u"beside it", 200, 350}});
    page.AddPicture(2, {400, 340, 670, 600});
    page.AddParagraph(3, {{u"two lines that", 200, 400}, {u"are short", 200, 450}});
    page.AddPicture(4, {200, 700, 670, 900});
    for (const EFormat format : {EFormat::Docx, EFormat::Odt}) {
        auto parts = Write(format, MakeWordParams(Word::Columns), *document);
        const CXmlElement content =
            Tests::ReadXml(parts[format == EFormat::Docx ? "word/document.xml" : "content.xml"]);
        const bool isDocx = format == EFormat::Docx;
        EXPECT_EQ(content.FindAll(isDocx ? "wp:wrapSquare" : "draw:frame").size(), isDocx ? 1u : 2u);
        EXPECT_EQ(content.FindAll(isDocx ? "wp:inline" : "style:graphic-properties").size(), 1u);
        // What a picture holds on to finds no room beside it with an indent.
        const std::string& docx = parts["word/document.xml"];
        EXPECT_THAT(docx.substr(0, docx.find("<wp:anchor")), Not(HasSubstr("<w:ind ")));
    }
}

TEST(WordExport, TextThatGoesOnBelowAPictureBesideItIsWhole) {
    for (const bool isAtLeft : {false, true}) {
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage({2480, 3508});
        page.picture = MakePicture(page.size);
        const int32_t left = isAtLeft ? 700 : 200;
        page.AddParagraph(1, {{u"the first lines of the text stand beside", left, 300},
                              {u"a picture that is a little lower than it", left, 325}});
        page.AddPicture(2, isAtLeft ? VObj::CRect{250, 280, 670, 350} : VObj::CRect{630, 280, 1000, 350});
        page.AddParagraph(
            3, {{u"and the last line is wider than the text and the picture beside it, which has room here", 200, 350}},
            [](auto& paragraph) { paragraph.format.goesOn = true; });
        const std::string written = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
        const CXmlElement docx = Tests::ReadXml(written);
        EXPECT_THAT(docx.text, HasSubstr("a little lower than it and the last line"));
        EXPECT_EQ(docx.FindAll("wp:wrapSquare").size(), 1u);
        EXPECT_EQ(docx.FindAll("w:cols").size(), 0u);
        EXPECT_THAT(written, Not(HasSubstr("<w:ind ")));  // the picture makes the room
    }
}

TEST(WordExport, SmallPicturesStandInTheirLines) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    Tests::CDrawnPage drawn(page.size);
    drawn.Fill({0, 0, page.size.width, page.size.height / 2}, 60);
    page.picture = drawn.MakeDocument();
    page.AddParagraph(1, {{u"\uFFFC 03131 465488", 200, 300}});
    page.AddParagraph(2, {{u"\uFFFC          03131 465489", 200, 600}});
    const auto word = MakeWordParams(Word::Columns);
    auto docx = Write(EFormat::Docx, word, *document);
    const CXmlElement body = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_THAT(GetTexts(body.FindAll("w:t")), ElementsAre(" 03131 465488", "03131 465489"));
    EXPECT_THAT(docx["word/document.xml"], HasSubstr("<w:tab/><w:t"));  // between the picture and the text
    ASSERT_EQ(body.FindAll("wp:inline").size(), 2u);
    EXPECT_THAT(docx["word/_rels/document.xml.rels"],
                HasSubstr("Id='" + body.FindAll("a:blip").front()->Get("r:embed") + "'"));
    EXPECT_THAT(Write(EFormat::Odt, word, *document)["content.xml"], HasSubstr("text:anchor-type='as-char'"));
    EXPECT_THAT(Write(EFormat::Rtf, word, *document)["file"], HasSubstr("{\\pict"));
    // Other formats only have the text.
    EXPECT_THAT(Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"],
                HasSubstr("<a:t>03131 465488</a:t>"));
}

TEST(WordExport, SmallPicturesStandInFooters) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"text", 200, 300}});
    page.AddText(2, {{u"Depot \uFFFC 03131 465488 \uFFFC depot.example", 200, 3200}})
        ->SetTextKind(TextLayout::ETextKind::RunningTitle);
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement footer = Tests::ReadXml(docx["word/footer1.xml"]);
    EXPECT_EQ(footer.text, "Depot  03131 465488  depot.example");
    EXPECT_EQ(footer.FindAll("wp:inline").size(), 2u);
}

TEST(WordExport, SmallPicturesReachBelowTheirLinesAsFarAsOnThePage) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.picture = MakePicture(page.size);
    page.AddText(1, {{u"The clocks \uFFFC had stopped", 200, 300}});
    TextLayout::CRecognizedText text = *page.texts->GetRecognizedText(Tests::IdOf(1));
    text.chars[11].rect.bottom += 5;
    page.texts->SetRecognizedText(Tests::IdOf(1), std::move(text), Synthesis::TParagraphExtraction::SingleLines);
    EXPECT_THAT(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"],
                HasSubstr("<w:r><w:rPr><w:position w:val='-2'/></w:rPr><w:drawing>"));
}

TEST(WordExport, PicturesOfSeveralLinesStandRightBelowTheTextAboveThem) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"These words can be read, but those below can't", 200, 300}});
    page.AddParagraph(2, {{u"\uFFFC", 200, 340, 400}});
    const auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    const CXmlElement body = Tests::ReadXml(docx);
    ASSERT_EQ(body.FindAll("wp:inline").size(), 1u);
    EXPECT_LT(std::stoi(body.FindAll("w:spacing").back()->Get("w:before")), 200);
}

TEST(WordExport, WordsFarApartHaveTabsBetweenThem) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"White bread                    2.50", 200, 300}});
    page.AddParagraph(2, {{u"17:00      Opening", 200, 340}});
    page.AddParagraph(3, {{u"Yours    faithfully", 200, 380}},
                      WithLooks([](auto& looks) { looks.fontName = u"Courier New"; }));
    page.AddParagraph(4, {{u"Apples    Pears", 200, 420, 60}}, WithLooks([](auto& looks) {
                          looks.fontName = u"Courier New";
                          looks.size = 80;  // as wide as the letters are, which are higher
                      }));
    const std::string position = std::to_string(35 * 10 * 1440 / 300);  // where the price ends
    const auto word = MakeWordParams(Word::Columns);
    const std::string docx = Write(EFormat::Docx, word, *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:tabs><w:tab w:val='right' w:pos='" + position + "'/></w:tabs>"));
    EXPECT_THAT(docx, HasSubstr("White bread</w:t><w:tab/>"));
    EXPECT_THAT(docx, HasSubstr("Yours  faithfully"));  // as many blanks as there is room for
    EXPECT_THAT(docx, HasSubstr("Apples    Pears"));
    EXPECT_THAT(docx, HasSubstr("<w:tab w:val='left' w:pos='" + std::to_string(11 * 10 * 1440 / 300) + "'/>"));
    EXPECT_THAT(Write(EFormat::Odt, word, *document)["content.xml"], HasSubstr("style:position='84pt'"));
    EXPECT_THAT(Write(EFormat::Rtf, word, *document)["file"], HasSubstr("\\tqr\\tx" + position + " "));
    EXPECT_THAT(Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"],
                HasSubstr("<a:tabLst><a:tab pos='1066800' algn='r'/></a:tabLst>"));
}

TEST(WordExport, OnlyWordsOnAGroundHaveItAndNotTheRoomBehindThem) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"14          Thornbury", 200, 300}});
    const auto text = Tests::FindText(*page.texts, 1);
    TextLayout::CParagraph paragraph = *text->GetParagraphs().front();
    TextLayout::CCharParams looks = paragraph.params.At(0);
    const TextLayout::CCharParams others = looks;
    looks.backgroundColor = {0x800000};
    paragraph.params = {};
    paragraph.params.Append(3, looks);
    paragraph.params.Append(paragraph.GetLength() - 3, others);
    text->SetParagraphs({std::make_shared<TextLayout::CParagraph>(std::move(paragraph))});
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, testing::ContainsRegex("<w:shd [^>]*/></w:rPr><w:t[^>]*>14</w:t></w:r><w:r>"));
    EXPECT_THAT(docx, HasSubstr("<w:tab/></w:r>"));
}

/// Though a number often ends below others.
TEST(WordExport, ValuesThatBeginBelowEachOtherDoSoBehindTheirTabs) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Customer           7003 4418", 200, 300}});
    page.AddParagraph(2, {{u"Bill number        2026-09-551207", 200, 360}});
    const VObj::CString docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:tab w:val='left' w:pos='" + std::to_string(19 * 10 * 1440 / 300) + "'/>"));
    EXPECT_THAT(docx, Not(HasSubstr("w:val='right' w:pos")));
}

TEST(WordExport, ColumnsOfProgramTextAreMadeOfBlanks) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"These are the instructions of the card reader", 200, 300}});
    page.AddParagraph(2, {{u"RCSF          skip if ready", 200, 340}},
                      WithLooks([](auto& looks) { looks.fontName = u"Courier New"; }));
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("RCSF          skip if ready"));
}

TEST(WordExport, TitlesHangBehindTheirNumbers) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(
        1, {{u"Table 1.     Letters from all towns of the north", 200, 300}, {u"and what they cost", 330, 340}});
    page.AddParagraph(2, {{u"Table 2 has letters from the south, but", 200, 500}, {u"not from all towns", 280, 540}});
    const std::string docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("Table 1.</w:t><w:tab/>"));
    EXPECT_THAT(docx, HasSubstr("Table 2 has letters"));
}

TEST(WordExport, TextsAloneInOneLineAreThatLine) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.resolution = 150;
    page.AddParagraph(1, {{u"The bill has two parts.", 200, 300}});
    page.AddParagraph(2, {{u"Total", 200, 600}});
    page.AddParagraph(3, {{u"29.99", 1800, 600}});
    page.AddParagraph(4, {{u"Yours faithfully", 200, 900}});
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_TRUE(docx.FindAll("w:cols").empty());
    std::string lines;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        lines += paragraph->text + (paragraph->FindAll("w:tabs").empty() ? ";" : " with a tab;");
    }
    EXPECT_EQ(lines, "The bill has two parts.;Total29.99 with a tab;Yours faithfully;");
}

TEST(WordExport, YearsAtTheEndsOfLinesAreInTheseLines) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.AddText(1, {{u"Gardener", 200, 600},
                     {u"who cares for all flowers and trees in the parks of this town, and for those in its streets, "
                      u"and sells what is left of them in the market hall",
                      200, 700},
                     {u"Postman", 200, 800},
                     {u"in the same town", 200, 900}});
    page.AddText(2, {{u"1994", 1300, 600}, {u"1987", 1300, 800}});
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_TRUE(docx.FindAll("w:framePr").empty());
    std::string lines;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        lines += paragraph->FindAll("w:tabs").empty() ? "" : paragraph->text + ";";
    }
    EXPECT_EQ(lines, "Gardener1994;Postman1987;");
}

TEST(WordExport, TextsFlowBelowSmallPicturesThatLieOnThem) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.picture = MakePicture(page.size);
    page.AddText(1,
                 RepeatLine(u"a long line of the text, which runs from one edge of the paper nearly to the other one "
                            u"and has stickers on it",
                            200, 300, 10));
    page.AddPicture(2, {400, 350, 500, 450});
    page.AddPicture(3, {800, 350, 900, 450});
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_TRUE(docx.FindAll("w:framePr").empty());
    EXPECT_EQ(docx.FindAll("wp:anchor").size(), 2u);
}

TEST(WordExport, PicturesAtTheEndOfAPageStayOnIt) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage({2480, 3508});
    page.picture = MakePicture(page.size);
    page.AddParagraph(1, {{u"a text", 200, 300}});
    page.AddPicture(2, {200, 2000, 1200, 3500});
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_EQ(docx.FindAll("wp:anchor").size(), 1u);
    EXPECT_EQ(docx.FindAll("wp:wrapSquare").size(), 0u);  // it would leave no room for the paragraph that holds it
}

TEST(WordExport, SidewaysTextsAreNoColumns) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"an upright text", 200, 300}});
    TextLayout::CRecognizedText label;
    const VObj::CUnicodeStringView letters = u"from-below";
    label.AddLine({50, 300, 70, 400});
    label.AddWord(u"English");
    for (int i = 0; i < 10; ++i) {
        label.AddChar(letters.substr(static_cast<std::size_t>(i), 1),
                      {{50, 390 - 10 * i, 70, 400 - 10 * i}, 90, false});
    }
    page.AddBlock(u"DocumentProcessing.TextBlock", 2, {50, 300, 70, 400});
    page.texts->SetRecognizedText(Tests::IdOf(2), label, Synthesis::TParagraphExtraction::SingleLines);
    const auto params = [] { return MakeWordParams(Word::Columns); };
    const std::string docx = Write(EFormat::Docx, params(), *document)["word/document.xml"];
    EXPECT_THAT(docx, HasSubstr("<w:textDirection w:val='btLr'/></w:tcPr>"));
    EXPECT_TRUE(Tests::ReadXml(docx).FindAll("w:cols").empty());
    EXPECT_THAT(Write(EFormat::Odt, params(), *document)["content.xml"], HasSubstr("writing-mode='bt-lr'"));
    EXPECT_THAT(Write(EFormat::Rtf, params(), *document)["file"], HasSubstr("\\cltxbtlr\\cellx"));
    EXPECT_THAT(Write(EFormat::Pptx, MakeParams<Export::CSlideParams>(), *document)["ppt/slides/slide1.xml"],
                HasSubstr("vert='vert270'"));
}

/// There is hardly more room than their letters need, and what stands beside them mustn't move.
TEST(WordExport, SidewaysTextsInTheMarginStayInIt) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"the whole width of this page has letters of one line", 100, 100}});
    TextLayout::CRecognizedText label;
    label.AddLine({2400, 300, 2420, 400});
    label.AddWord(u"English");
    for (int i = 0; i < 10; ++i) {
        label.AddChar(u"a", {{2400, 390 - 10 * i, 2420, 400 - 10 * i}, 90, false});
    }
    page.AddBlock(u"DocumentProcessing.TextBlock", 2, {2400, 300, 2420, 400});
    page.texts->SetRecognizedText(Tests::IdOf(2), label, Synthesis::TParagraphExtraction::SingleLines);
    const CXmlElement docx =
        Tests::ReadXml(Write(EFormat::Docx, MakeWordParams(Word::Columns), *document)["word/document.xml"]);
    ASSERT_EQ(docx.FindAll("w:textDirection").size(), 1u);
    const CXmlElement& margins = *docx.FindAll("w:tblCellMar").front();
    EXPECT_EQ(margins.FindAll("w:left").front()->Get("w:w"), "0");
}

TEST(WordExport, TextsAtTheRightEndWhereTheOthersDo) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto alignRight = [](TextLayout::CParagraph& paragraph) {
        paragraph.format.alignment = TextLayout::EAlignment::Right;
    };
    page.AddParagraph(1, {{u"the whole width of this page has letters of one line", 100, 100}});
    page.AddParagraph(2, {{u"Net pay", 550, 200}}, alignRight);
    const CXmlElement docx = WriteDocx(*document);
    const auto twips = [&](const char* element, const char* name) {
        return std::stoi(docx.FindAll(element).back()->Get(name));
    };
    EXPECT_EQ(twips("w:pgSz", "w:w") - twips("w:pgMar", "w:right") - twips("w:ind", "w:right"), 620 * 1440 / 300);
}

/// As those of an address in a letterhead, whose font may be another one.
TEST(WordExport, LinesAtTheRightEndTogetherInLettersOfOneWidth) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto looks = WithLooks([](auto& own) { own.size = 115; });
    const auto addAtRight = [&](int id, VObj::CUnicodeStringView line, int top) {
        const int left = 2200 - 10 * static_cast<int>(line.size());
        page.AddParagraph(id, {{VObj::CUnicodeString(line).c_str(), left, top}}, [&](auto& paragraph) {
            looks(paragraph);
            paragraph.format.alignment = TextLayout::EAlignment::Right;
        });
    };
    page.AddParagraph(1, {{u"The name of a shop", 200, 200}, {u"and what it sells", 200, 250}}, looks);
    addAtRight(2, u"Unit 4, Old Tannery Yard, Kelbridge KB3 7QT", 200);
    addAtRight(3, u"till filled", 250);
    const CXmlElement docx = WriteDocx(*document, MakeParams<Export::CWordParams>([](auto& changed) {
        changed.layout = Word::Columns;
        changed.attributes.Add(Kavari::TRtfExportOptions::KeepCharacterSpacing);
        changed.fonts = GetSystemFonts();
    }));
    std::set<std::string> looksAtRight;
    int count = 0;
    for (const CXmlElement* const paragraph : docx.FindAll("w:p")) {
        if (!paragraph->FindAll("w:jc").empty()) {
            const auto indent = paragraph->FindAll("w:ind");
            const auto width = paragraph->FindAll("w:w");
            looksAtRight.insert((indent.empty() ? "0" : indent.front()->Get("w:right")) + " " +
                                (width.empty() ? "100" : width.front()->Get("w:val")));
            ++count;
        }
    }
    EXPECT_EQ(count, 2);
    EXPECT_EQ(looksAtRight.size(), 1u) << testing::PrintToString(looksAtRight);
}

TEST(WordExport, TextsFromTheRightBeginThere) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    const auto alignRight = [](TextLayout::CParagraph& paragraph) {
        paragraph.format.alignment = TextLayout::EAlignment::Right;
    };
    page.AddParagraph(1, {{u"\u05E9\u05DC\u05D5\u05DD \u05E9\u05DC\u05D5\u05DD", 1110, 100}}, alignRight);
    page.AddParagraph(2, {{u"\u05E9\u05DC\u05D5\u05DD", 1110, 200}}, alignRight);
    const auto params = [] { return MakeWordParams(Word::Columns); };
    const CXmlElement docx = WriteDocx(*document, params());
    // Word processors count from where lines begin.
    EXPECT_TRUE(docx.FindAll("w:jc").empty());
    EXPECT_NEAR(std::stoi(docx.FindAll("w:ind").back()->Get("w:left")), 50 * 1440 / 300, 70);
    const CXmlElement odt = Tests::ReadXml(Write(EFormat::Odt, params(), *document)["content.xml"]);
    EXPECT_EQ(odt.FindAll("style:paragraph-properties").back()->Get("fo:text-align"), "right");
}

TEST(WordExport, StylesHaveTheOrderOfTheTextAndTheColorsOfHeadings) {
    const auto document = MakeChapters();
    auto& page = document->AddPage();
    const auto add = [&](int32_t id, const char16_t* text, int32_t style, Kavari::CBlockColor color) {
        const auto setLooks = WithLooks([&](auto& looks) {
            looks.style = Tests::IdOf(style);
            looks.textColor = color;
        });
        page.AddParagraph(id, {{text, 100, 100 * id}}, setLooks);
    };
    for (const int32_t id : {50, 51, 52}) {
        TextLayout::CParagraphStyle style;
        style.id = Tests::IdOf(id);
        style.name = u"Own " + VObj::UnicodeStr(id);
        style.role = id == 50 ? TextLayout::EStyleRole::Heading : TextLayout::EStyleRole::Text;
        style.level = 2;
        document->global->GetStyles()->AddParagraphStyle(style);
    }
    constexpr auto blue = Kavari::CBlockColor::FromChannels(0, 0, 200);
    add(1, u"Blue", 50, blue);
    add(2, u"later id", 52, Kavari::NoColor);
    add(3, u"Also blue", 50, blue);
    add(4, u"earlier id", 51, Kavari::NoColor);
    add(5, u"Plain", 50, Kavari::NoColor);
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::FormattedStream), *document);
    EXPECT_THAT(docx["word/styles.xml"],
                testing::ContainsRegex("'Heading2'>[^I]*<w:color w:val='0000C8'/>.*Own 52.*Own 51"));
    EXPECT_THAT(docx["word/document.xml"], testing::Not(HasSubstr("0000C8")));
    EXPECT_THAT(docx["word/document.xml"], testing::ContainsRegex("<w:color w:val='auto'/>.{0,90}>Plain<"));
}

TEST(WordExport, HeadingsBelowAColumnBelongToTheTextBelow) {
    const auto document = MakeChapters();
    auto& page = document->AddPage();
    const auto column = page.AddText(1, {{u"left column", 200, 300}, {u"Heading", 200, 400}});
    TextLayout::CParagraph heading = *column->GetParagraphs()[1];
    SetStyle(heading, Tests::IdOf(99));
    column->SetParagraphs({column->GetParagraphs()[0], std::make_shared<TextLayout::CParagraph>(heading)});
    page.AddParagraph(2, {{u"right column", 600, 300}, {u"goes on", 600, 350}});
    page.AddParagraph(3, {{u"a text that is as wide as both of the columns", 200, 500}});
    EXPECT_THAT(Write(EFormat::Text, MakeParams<Export::CTextParams>(), *document)["file"],
                testing::ContainsRegex("left column\nright column.goes on\nHeading\na text"));
}

/// Programs would move it to the next column, and all that follows to the next page.
TEST(WordExport, OnlyHeadingsThatEndAColumnAreNotKeptWithTheNext) {
    const auto document = MakeChapters();  // three headings above their texts
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Print and Copy", 200, 300}, {u"of Exeter", 200, 350}},
                      [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(99)); });
    page.AddParagraph(2, {{u"Invoice", 1200, 300}});
    const auto count = [&](EFormat format, const char* part, std::string_view sign) {
        const std::string file = Write(format, MakeWordParams(Word::Columns), *document)[part];
        int found = 0;
        for (std::size_t at = file.find(sign); at != file.npos; at = file.find(sign, at + 1)) {
            ++found;
        }
        return found;
    };
    EXPECT_EQ(count(EFormat::Docx, "word/document.xml", "<w:keepNext w:val='0'/>"), 1);
    EXPECT_EQ(count(EFormat::Odt, "content.xml", "fo:keep-with-next='auto'"), 1);
    EXPECT_EQ(count(EFormat::Rtf, "file", "\\outlinelevel0\\keepn"), 3);
}

TEST(WordExport, HeadingsAreKeptWithTheTableFarBelowThem) {
    const auto document = MakeChapters();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"Points", 200, 300}}, [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(99)); });
    page.AddTable(10, {200, 600, 1000}, {500, 560}, {{{0, 0, 1, 1}, u"Head"}, {{1, 0, 2, 1}, u"15"}});
    page.AddTable(20, {200, 600, 1000}, {800, 860}, {{{0, 0, 1, 1}, u"Ears"}, {{1, 0, 2, 1}, u"25"}});
    EXPECT_EQ(WriteDocx(*document).FindAll("w:keepNext").size(), 1u);
}

/// The same frame around the same text, with one line and with two.
TEST(WordExport, BoxesOfDoubleLinesAreNoHigher) {
    std::vector<int> heights;
    for (const bool isDouble : {false, true}) {
        Tests::CDrawnPage drawn({2480, 3508});
        const auto document = VObj::Make<CExportedDocument>();
        auto& page = document->AddPage({2480, 3508});
        int number = 100;
        constexpr int thick = 6;
        for (const int inset : {0, 2 * thick}) {
            const VObj::CRect frame{300 + inset, 600 + inset, 1500 - inset, 720 - inset};
            for (const int top : {frame.top, frame.bottom - thick}) {
                page.AddBlock(u"DocumentProcessing.SeparatorBlock", ++number,
                              {frame.left, top, frame.right, top + thick});
                drawn.Fill({frame.left, top, frame.right, top + thick}, 0);
            }
            drawn.Fill({frame.left, frame.top, frame.left + thick, frame.bottom}, 0);
            drawn.Fill({frame.right - thick, frame.top, frame.right, frame.bottom}, 0);
            if (!isDouble) {
                break;
            }
        }
        page.AddParagraph(1, {{u"SCALE OF POINTS", 700, 640}});
        page.picture = drawn.MakeDocument();
        const CXmlElement docx = WriteDocx(*document);
        int height = 0;
        for (const char* const side : {"w:top", "w:bottom"}) {
            const CXmlElement* const line = docx.FindAll("w:pBdr").at(0)->FindAll(side).at(0);
            EXPECT_EQ(line->Get("w:val"), isDouble ? "double" : "single");
            const int width = std::stoi(line->Get("w:sz"));  // in eighths of a point
            height += (isDouble ? 3 * width : width) + 8 * std::stoi(line->Get("w:space"));
        }
        heights.push_back(height);
    }
    EXPECT_LE(heights[1], heights[0] + 8);  // a point, as distances are whole ones
}

TEST(WordExport, ListsNotesAndTitlesAreWhatWordProcessorsKnow) {
    const auto document = MakeBook();
    const auto params = [] { return MakeWordParams(Word::FormattedStream); };

    auto docx = Write(EFormat::Docx, params(), *document);
    const CXmlElement docxBody = Tests::ReadXml(docx["word/document.xml"]);
    EXPECT_EQ(docxBody.text, "threefourknown facts");
    EXPECT_EQ(docxBody.FindAll("w:numId").size(), 2u);
    EXPECT_EQ(docxBody.FindAll("w:footnoteReference").size(), 1u);
    EXPECT_EQ(Tests::ReadXml(docx["word/footnotes.xml"]).text, " to few");
    EXPECT_THAT(docx["word/footnotes.xml"], HasSubstr("<w:rStyle w:val='FootnoteReference'/>"));
    EXPECT_THAT(docx["word/styles.xml"], HasSubstr("w:styleId='FootnoteReference'"));
    EXPECT_EQ(docxBody.FindAll("w:numStart").at(0)->Get("w:val"), "7");
    EXPECT_EQ(Tests::ReadXml(docx["word/header1.xml"]).text, "OneMy book41");
    const CXmlElement numbering = Tests::ReadXml(docx["word/numbering.xml"]);
    EXPECT_EQ(numbering.FindAll("w:start").at(0)->Get("w:val"), "3");
    EXPECT_EQ(numbering.FindAll("w:lvlText").at(0)->Get("w:val"), "%1.");

    auto odt = Write(EFormat::Odt, params(), *document);
    const CXmlElement odtBody = Tests::ReadXml(odt["content.xml"]);
    EXPECT_EQ(odtBody.text, "threefourknown7to fewfacts");
    EXPECT_EQ(odtBody.FindAll("text:list-level-style-number").at(0)->Get("text:start-value"), "3");
    EXPECT_EQ(odtBody.FindAll("text:note-body").at(0)->text, "to few");
    EXPECT_EQ(Tests::ReadXml(odt["styles.xml"]).FindAll("style:header").at(0)->text, "OneMy book41");

    const std::string rtf = Write(EFormat::Rtf, params(), *document)["file"];
    for (const char* const part :
         {"{\\header ", "\\chpgn", "\\levelstartat3", "{\\listtext 4.\\tab}", "{\\footnote", "\\ftnstart7"}) {
        EXPECT_THAT(rtf, HasSubstr(part));
    }

    const CXmlElement html = Tests::ReadXml(Write(EFormat::Html, MakeParams<Export::CHtmlParams>(), *document)["file"]);
    EXPECT_EQ(html.FindAll("ol").at(0)->Get("start"), "3");
    EXPECT_THAT(GetTexts(html.FindAll("li")), ElementsAre("three\n", "four\n"));
    auto epub = Write(EFormat::Epub, MakeBookParams(), *document);
    const CXmlElement chapter = Tests::ReadXml(epub["chapter1.xhtml"]);
    EXPECT_EQ("#" + chapter.FindAll("aside").at(0)->Get("id"), chapter.FindAll("a").at(0)->Get("href"));
    const CXmlElement fb2 = Tests::ReadXml(Write(EFormat::FictionBook, MakeBookParams(), *document)["file"]);
    EXPECT_EQ(fb2.FindAll("body").at(1)->text, "\n\n7\nto few\n\n");

    // Where everything has its place, the page looks as it did.
    const CXmlElement copy = WriteDocx(*document, MakeWordParams(Word::PageLayout));
    EXPECT_THAT(copy.text, HasSubstr("My book413. three4. fourknown7 facts7 to few"));

    // They draw a line above notes, too, which may have stood far above them.
    document->pages[0]->AddBlock(u"DocumentProcessing.SeparatorBlock", 7, {200, 2850, 900, 2853});
    EXPECT_THAT(Write(EFormat::Docx, params(), *document)["word/document.xml"], Not(HasSubstr("<w:pBdr>")));
}

/// A line may begin with the number of a page, and stand apart from the one above.
TEST(WordExport, NotesKeepAllOfTheirLines) {
    const auto document = MakeBook();
    auto& page = *document->pages[0];
    const auto note = [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(90)); };
    page.AddParagraph(7, {{u"as one reads on p.", 200, 3030}}, note);
    page.AddParagraph(8, {{u"11. of that book", 200, 3060}}, note);
    page.structure->SetContent({{{{{{Tests::IdOf(6), {}}, {Tests::IdOf(7), {}}, {Tests::IdOf(8), {}}}}}}, {}, {}});
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement notes = Tests::ReadXml(docx["word/footnotes.xml"]);
    EXPECT_EQ(notes.FindAll("w:p").back()->text, " to few as one reads on p. 11. of that book");
}

/// Its font would else be unknown to programs, and its lines couldn't grow with their letters.
TEST(WordExport, ItemsAreMeasuredWithoutTheFontsOfTheirBullets) {
    const auto document = VObj::Make<CExportedDocument>();
    document->AddPage().AddParagraph(1, {{u"- bread and", 200, 300}, {u"  butter", 200, 350}},
                                     [](TextLayout::CParagraph& paragraph) {
                                         paragraph.format.listLevel = 0;
                                         const TextLayout::CCharParams looks = paragraph.params.At(0);
                                         TextLayout::CCharParams signs = looks;
                                         signs.fontName = u"Signs";
                                         paragraph.params = {};
                                         paragraph.params.Append(2, signs);
                                         paragraph.params.Append(paragraph.GetLength() - 2, looks);
                                     });
    const auto params = MakeParams<Export::CWordParams>([&](auto& changed) {
        changed.layout = Word::Columns;
        changed.fonts = GetSystemFonts();
    });
    const CXmlElement docx = WriteDocx(*document, params);
    EXPECT_EQ(docx.FindAll("w:spacing").back()->Get("w:lineRule"), "auto");
}

/// Programs put notes below all else.
TEST(WordExport, NotesAboveAnAddressKeepTheirPlace) {
    for (const bool hasAddress : {false, true}) {
        const auto document = MakeBook();
        if (hasAddress) {
            document->pages[0]->AddParagraph(
                20, {{u"Anna Brown", 200, 3180}, {u"Brass Lane 46", 200, 3230}, {u"Oldtown", 200, 3280}});
        }
        auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
        EXPECT_EQ(docx["word/document.xml"].find("to few") != std::string::npos, hasAddress);
        EXPECT_EQ(docx["word/footnotes.xml"].find("to few") == std::string::npos, hasAddress);
    }
}

/// Those of steps may be as high as two lines, and stand lower than the first one.
TEST(WordExport, LargeNumbersDontPartTheLinesOfTheirItems) {
    const auto findDistance = [](int32_t size, int32_t lower) {
        const auto document = VObj::Make<CExportedDocument>();
        document->AddPage().AddParagraph(1, {{u"1. Heat the oven", 200, 300}, {u"for an hour", 200, 350}},
                                         [&](TextLayout::CParagraph& paragraph) {
                                             paragraph.format.listLevel = 0;
                                             TextLayout::CCharParams looks = paragraph.params.At(0);
                                             looks.size = 200;
                                             TextLayout::CCharParams number = looks;
                                             number.size = size;
                                             paragraph.params = {};
                                             paragraph.params.Append(2, number);
                                             paragraph.params.Append(paragraph.GetLength() - 2, looks);
                                             MoveDown(paragraph, 2, lower);
                                         });
        const auto params = MakeParams<Export::CWordParams>([&](auto& changed) {
            changed.layout = Word::Columns;
            changed.fonts = GetSystemFonts();
        });
        return WriteDocx(*document, params).FindAll("w:spacing").back()->Get("w:line");
    };
    EXPECT_EQ(findDistance(400, 20), findDistance(200, 0));
}

TEST(WordExport, NotesDontTouchTheTitlesBelowThem) {
    const auto document = MakeBook();
    auto& page = *document->pages[0];
    page.AddParagraph(7, {{u"right above the notes", 200, 2900}});
    page.AddText(8, {{u"Chapter One", 200, 3150}})->SetTextKind(TextLayout::ETextKind::RunningTitle);
    const CXmlElement docx = WriteDocx(*document);
    EXPECT_GT(std::stoi(docx.FindAll("w:pgMar").at(0)->Get("w:bottom")), (page.size.height - 3150) * 1440 / 300);
}

static void RaiseLastLetter(TextLayout::CParagraph& paragraph) {
    TextLayout::CCharParams looks = paragraph.params.At(0);
    paragraph.params = {};
    paragraph.params.Append(paragraph.GetLength() - 1, looks);
    looks.isSuperscript = true;
    paragraph.params.Append(1, looks);
}

TEST(WordExport, MarksThatStandApartBelongToTheirNotes) {
    const auto document = MakeBook();
    auto& page = *document->pages[0];
    page.AddParagraph(20, {{u"more facts8", 200, 700}}, RaiseLastLetter);
    page.AddParagraph(21, {{u"8", 200, 3095}});
    page.AddParagraph(22, {{u"to many", 225, 3100}}, [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(90)); });
    page.structure->SetContent({{{{{{Tests::IdOf(6), {}}}, {{Tests::IdOf(22), {}}}}}}, {}, {}});
    const auto expectNote = [&] {
        auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
        const CXmlElement notes = Tests::ReadXml(docx["word/footnotes.xml"]);
        EXPECT_EQ(notes.FindAll("w:p").back()->text, " to many");
        EXPECT_EQ(Tests::ReadXml(docx["word/document.xml"]).FindAll("w:footnoteReference").size(), 2u);
    };
    expectNote();
    // Its number was misread.
    page.texts->SetRecognizedText(Tests::IdOf(21), Tests::Recognized({{u"3", 200, 3095}}),
                                  Synthesis::TParagraphExtraction::SingleLines);
    expectNote();
}

/// Programs that write the sign of a note by themselves leave out a symbol there, but no text.
TEST(WordExport, SignsOfNotesAreShownOnce) {
    const auto document = MakeBook();
    auto& page = *document->pages[0];
    page.AddParagraph(20, {{u"more facts*", 200, 700}}, RaiseLastLetter);
    page.AddParagraph(22, {{u"* to many", 200, 3100}}, [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(90)); });
    page.structure->SetContent({{{{{{Tests::IdOf(6), {}}}, {{Tests::IdOf(22), {}}}}}}, {}, {}});
    auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
    const CXmlElement notes = Tests::ReadXml(docx["word/footnotes.xml"]);
    EXPECT_EQ(notes.FindAll("w:p").back()->text, " to many");
    EXPECT_EQ(notes.FindAll("w:sym").at(0)->Get("w:char"), "002A");
}

/// A scan may have read its raised number as another sign, or lost one of its figures.
TEST(WordExport, NotesWhoseNumberIsSpoiledInTheTextAreNotes) {
    const struct {
        const char16_t* text;
        const char16_t* note;
        bool isRaised;
    } cases[] = {{u"more facts\u2122 follow", u"8 to many", false},
                 {u"more facts.? Others follow", u"8 to many", false},
                 {u"more facts1", u"18 to many", true}};
    for (const auto& [text, note, isRaised] : cases) {
        const auto document = MakeBook();
        auto& page = *document->pages[0];
        page.AddParagraph(20, {{text, 200, 700}}, [&](TextLayout::CParagraph& paragraph) {
            if (isRaised) {
                RaiseLastLetter(paragraph);
            }
        });
        page.AddParagraph(22, {{note, 200, 3100}}, [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(90)); });
        page.structure->SetContent({{{{{{Tests::IdOf(6), {}}}, {{Tests::IdOf(22), {}}}}}}, {}, {}});
        auto docx = Write(EFormat::Docx, MakeWordParams(Word::Columns), *document);
        EXPECT_THAT(Tests::ReadXml(docx["word/footnotes.xml"]).FindAll("w:p").back()->text,
                    testing::EndsWith(" to many"));
        const CXmlElement body = Tests::ReadXml(docx["word/document.xml"]);
        EXPECT_EQ(body.FindAll("w:footnoteReference").size(), 2u);
        EXPECT_THAT(body.text, HasSubstr("more facts"));
        EXPECT_THAT(body.text, Not(HasSubstr("?")));
        EXPECT_THAT(body.text, Not(HasSubstr("\u2122")));
    }
}

/// A scan may have read the small number before it as a star.
TEST(WordExport, NotesWhoseOwnNumberIsSpoiledAreNotes) {
    const auto document = MakeBook();
    auto& page = *document->pages[0];
    page.AddParagraph(20, {{u"more facts8", 200, 700}}, RaiseLastLetter);
    page.AddParagraph(22, {{u"* to many", 200, 3100}}, [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(90)); });
    page.structure->SetContent({{{{{{Tests::IdOf(6), {}}}, {{Tests::IdOf(22), {}}}}}}, {}, {}});
    EXPECT_EQ(WriteDocx(*document).FindAll("w:footnoteReference").size(), 2u);
}

TEST(WordExport, NumbersOfPagesAreNoSpoiledMarksOfNotes) {
    const auto document = MakeBook();
    auto& page = *document->pages[0];
    page.AddParagraph(20, {{u"more facts8", 200, 700}}, RaiseLastLetter);
    page.AddParagraph(22, {{u"210 Journal", 200, 3100}}, [](auto& paragraph) { SetStyle(paragraph, Tests::IdOf(90)); });
    page.structure->SetContent({{{{{{Tests::IdOf(6), {}}}, {{Tests::IdOf(22), {}}}}}}, {}, {}});
    const CXmlElement body = WriteDocx(*document);
    EXPECT_EQ(body.FindAll("w:footnoteReference").size(), 1u);
    EXPECT_THAT(body.text, HasSubstr("210 Journal"));
}

/// "A new word" came in the place of "An old word", on the first page.
TEST(WordExport, WordProcessorsShowWhatWasChanged) {
    class CChanges final : public Export::ITrackedChanges {
    public:
        VObj::CArray<Export::CTrackedChange> GetTrackedChanges(const Export::CTextPosition& from,
                                                               const Export::CTextPosition& to) override {
            asked.emplace_back(from, to);
            const auto at = [&](int32_t character) {
                Export::CTextPosition position = from;
                position.character = character;
                return position;
            };
            return asked.size() > 1
                       ? VObj::CArray<Export::CTrackedChange>{}
                       : VObj::CArray<Export::CTrackedChange>{{at(2), at(5), u"old"}, {at(10), at(10), u"s"}};
        }
        std::vector<std::pair<Export::CTextPosition, Export::CTextPosition>> asked;
    };
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"A new word", 100, 100}});
    page.AddTable(10, {100, 500, 900}, {600, 650}, {{{0, 0, 1, 1}, u"a"}, {{1, 0, 2, 1}, u"b"}});
    for (const EFormat format : {EFormat::Docx, EFormat::Odt}) {
        const CTestFolder folder;
        CExportHost host;
        CChanges changes;
        const auto exporter = VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter");
        exporter->SetParams(MakeParams<Export::CWordParams>([](auto& params) {
            params.layout = Word::FormattedStream;
            params.introPage = {{{u"What was changed", 9, u"Arial", 24, true}}, {}};
        }));
        exporter->Export(format, *document, folder / u"file", {host, nullptr, nullptr, &changes});
        auto parts = Tests::ReadZip(folder / u"file");
        if (format == EFormat::Odt) {
            EXPECT_TRUE(changes.asked.empty());
            EXPECT_THAT(Tests::ReadXml(parts["content.xml"]).text, HasSubstr("A new word"));
            continue;
        }
        const CXmlElement docx = Tests::ReadXml(parts["word/document.xml"]);
        EXPECT_EQ(docx.FindAll("w:p").at(0)->text, "What was changed");
        EXPECT_EQ(docx.FindAll("w:lang").at(0)->Get("w:val"), "en");
        EXPECT_EQ(docx.FindAll("w:p").at(2)->text, "A oldnew words");
        EXPECT_THAT(GetTexts(docx.FindAll("w:ins")), ElementsAre("new"));
        EXPECT_THAT(GetTexts(docx.FindAll("w:delText")), ElementsAre("old", "s"));
        ASSERT_EQ(changes.asked.size(), 3u);
        EXPECT_EQ(changes.asked[0].first, (Export::CTextPosition{{1}, 0, -1, 0, 0}));
        EXPECT_EQ(changes.asked[0].second.character, 10);
        EXPECT_EQ(changes.asked[2].first, (Export::CTextPosition{{1}, 1, 1, 0, 0}));
    }
}

TEST(WordExport, SeparatorsThatBelongToOthersAreLeftOut) {
    const auto document = VObj::Make<CExportedDocument>();
    auto& page = document->AddPage();
    page.AddParagraph(1, {{u"underlined", 100, 100}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 2, {100, 123, 200, 125});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 3, {100, 400, 900, 403});
    page.AddParagraph(5, {{u"Portuguese", 100, 200}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 6, {100, 223, 190, 236});  // a bar, as for how well
    page.AddTable(10, {100, 500}, {600, 650}, {{{0, 0, 1, 1}, u"cell"}});
    page.AddBlock(u"DocumentProcessing.SeparatorBlock", 4, {100, 620, 500, 623});
    using enum Kavari::TRtfExportOptions;
    struct CCase {
        VObj::CEnumSet<Kavari::TRtfExportOptions> attributes;
        std::size_t lines;
    };
    for (const CCase& own :
         {CCase{{}, 0}, {{FilterSeparators}, 2}, {{KeepSeparators}, 4}, {{KeepSeparators, FilterSeparators}, 2}}) {
        const auto params = MakeParams<Export::CWordParams>([&](auto& all) { all.attributes = own.attributes; });
        const CXmlElement docx = WriteDocx(*document, params);
        EXPECT_EQ(docx.FindAll("w:pBdr").size(), own.lines);
    }
}

}  // namespace
}  // namespace OcrExport
