#include "ComposedPages.h"
#include "Text/Colors.h"
#include "support/Expect.h"

#include <Synthesis/ITextSynthezer.h>
#include <Text/LineLooks.h>
#include <VObj/Archive/StoredObjects.h>

namespace Synthesis {
namespace {

using namespace TextLayout;
using Tests::IdOf;
using enum TSynthesisFlag;

constexpr VObj::CUnicodeStringView Body =
    u"The quick brown fox jumps over the lazy dog while every other\n"
    u"animal of the forest looks on and wonders what it may be that\n"
    u"makes him run like this on a warm day in the middle of a long\n"
    u"and quiet summer.";

/// From "a" to "z".
constexpr std::array WidthsOfSerif{444, 500, 444, 500, 444, 333, 500, 500, 278, 278, 500, 278, 778,
                                   500, 500, 500, 500, 333, 389, 278, 500, 500, 722, 500, 500, 444};

/// In letters of the usual size.
double WidthOf(VObj::CUnicodeStringView line) {
    double width = 0;
    std::ranges::for_each(line, [&](char16_t letter) { width += Tests::WidthOf(letter) * Tests::CSetting().size; });
    return width;
}

class Synthesis : public ::testing::Test {
protected:
    const VObj::CPtr<Tests::CComposedDocument> document = VObj::Make<Tests::CComposedDocument>();
    CSynthesisParams params;
    const VObj::CPtr<ISynthesisFontFactories> fonts = VObj::Make<ISynthesisFontFactories>();

    Synthesis() {
        params.flags = {DetectLogicalStructure, DetectRunningTitles, DetectFootnotes, DetectCaptions,
                        DetectTableOfContent,   DetectLists,         DetectHeadlines};
    }

    void Run(const Ocr::CProgress& progress = [](int32_t) { return true; }) {
        VObj::CreateObject<ITextSynthezer>(u"Synthesis.TextSynthezer")->Synthesize(*document, params, *fonts, progress);
    }

    /// A title above, a heading, a list and a page number, and between them text.
    void AddChapter(VObj::CUnicodeStringView heading) {
        constexpr const char16_t* notes[] = {u"1 White ones are said to live in the north.",
                                             u"1 See the chapter on mice.", u"1 Hunters tell it otherwise.",
                                             u"1 Owls watch by night."};
        Tests::CComposedPage& page = document->AddPage();
        const auto number = VObj::UnicodeStr(document->pages.size());
        page.MoveTo(40);
        page.AddBlock(1, u"The Book of Foxes", {.size = 9, .alignment = EAlignment::Center});
        page.MoveTo(100);
        page.AddBlock(2, heading, {.size = 20, .isBold = true});
        page.MoveTo(140);
        page.BeginBlock(3);
        page.AddParagraph(Body);
        page.AddParagraph(u"Of their habits", {.size = 14, .isBold = true});
        page.AddParagraph(
            u"The *strong fox* runs _faster than others_ and never looks^1^\nback at the *hunters* who follow.");
        page.AddParagraph(u"1. They run.", {.left = 90});
        page.AddParagraph(u"a) They run fast.", {.left = 110});
        page.AddParagraph(u"2. They sleep.", {.left = 90});
        page.AddParagraph(Body);
        page.AddParagraph(Body);
        page.EndBlock();
        page.MoveTo(700);
        page.AddBlock(4, notes[document->pages.size() - 1], {.size = 8});
        page.MoveTo(800);
        page.AddBlock(5, number, {.size = 9, .alignment = EAlignment::Center});
    }
    /// As on a digital page, whose file tells the font of a block.
    static void SetFileFont(Tests::CComposedPage& page, int block, double size, bool isBold = false) {
        const auto text = Tests::FindText(*page.texts, block);
        CParagraph paragraph = *text->GetParagraphs().at(0);
        CCharParams font;
        font.fontName = u"Times New Roman";
        font.size = static_cast<int32_t>(20 * size);
        font.isBold = isBold;
        paragraph.params = {};
        paragraph.params.Append(paragraph.GetLength(), font);
        text->SetParagraphs({std::make_shared<const CParagraph>(std::move(paragraph))});
        text->SetHasFileFonts(true);
    }
    Tests::CComposedPage& Page(uint32_t id) { return *document->pages.at({id}); }
    CParagraph Paragraph(uint32_t page, int block, std::size_t index = 0) {
        return *Tests::FindText(*Page(page).texts, block)->GetParagraphs().at(index);
    }
    CParagraphStyle StyleAt(const CParagraph& paragraph, int32_t index = 0) {
        const auto style = document->data->GetStyles()->FindCharacterStyle(paragraph.params.At(index).style);
        return *document->data->GetStyles()->FindParagraphStyle(style->paragraphStyle);
    }
    /// All that is stored.
    VObj::CArray<VObj::CBytes> GetStored() {
        VObj::CArray<VObj::CBytes> stored{VObj::StoredBytes(*document->data)};
        for (const auto& [id, page] : document->pages) {
            stored.push_back(VObj::StoredBytes(*page->texts));
            stored.push_back(VObj::StoredBytes(*page->structure));
        }
        return stored;
    }
};

TEST_F(Synthesis, FindsOutWhatParagraphsAre) {
    AddChapter(u"Chapter 1");
    AddChapter(u"Chapter 2");
    AddChapter(u"Chapter 3");
    Run();
    const struct {
        int block;
        std::size_t paragraph;
        EStyleRole role;
        int32_t level;
        int32_t size;
        EAlignment alignment;
        VObj::COptional<int32_t> listLevel;
    } expected[] = {
        {1, 0, EStyleRole::RunningTitle, -1, 180, EAlignment::Center, {}},
        {2, 0, EStyleRole::Heading, 1, 400, EAlignment::Left, {}},
        {3, 0, EStyleRole::Text, -1, 220, EAlignment::Left, {}},
        {3, 1, EStyleRole::Heading, 2, 280, EAlignment::Left, {}},
        {3, 3, EStyleRole::Text, -1, 220, EAlignment::Left, 0},
        {3, 4, EStyleRole::Text, -1, 220, EAlignment::Left, 1},
        {3, 5, EStyleRole::Text, -1, 220, EAlignment::Left, 0},
        {3, 6, EStyleRole::Text, -1, 220, EAlignment::Left, -1},
        {3, 7, EStyleRole::Text, -1, 220, EAlignment::Left, {}},
        {4, 0, EStyleRole::Footnote, -1, 160, EAlignment::Left, {}},
        {5, 0, EStyleRole::RunningTitle, -1, 180, EAlignment::Center, {}},
    };
    for (uint32_t page = 1; page <= 3; ++page) {
        for (const auto& [block, index, role, level, size, alignment, listLevel] : expected) {
            const CParagraph paragraph = Paragraph(page, block, index);
            SCOPED_TRACE(VObj::ToUtf8(paragraph.text));
            EXPECT_EQ(StyleAt(paragraph).role, role);
            EXPECT_EQ(StyleAt(paragraph).level, level);
            EXPECT_NEAR(paragraph.params.At(0).size, size, 10);
            EXPECT_EQ(paragraph.params.At(0).fontName, u"Times New Roman");
            EXPECT_EQ(paragraph.params.At(0).isBold, role == EStyleRole::Heading);
            EXPECT_EQ(paragraph.format.alignment, alignment);
            EXPECT_EQ(paragraph.format.listLevel, listLevel);
        }
        const CPageStructureContent& structure = [&] {
            Page(page).structure->Bind(Page(page).texts, document->data);
            return Page(page).structure->GetContent();
        }();
        ASSERT_EQ(structure.leading.size(), 1u);
        EXPECT_EQ(structure.leading[0].text, IdOf(1));
        ASSERT_EQ(structure.trailing.size(), 1u);
        EXPECT_EQ(structure.trailing[0].text, IdOf(5));
        EXPECT_EQ(structure.elements.at(0).items.at(0).at(0).text, IdOf(4));
        EXPECT_EQ(Tests::FindText(*Page(page).texts, 1)->GetTextKind(), ETextKind::RunningTitle);
        EXPECT_EQ(Tests::FindText(*Page(page).texts, 3)->GetTextKind(), ETextKind::Body);
    }
    const CParagraph body = Paragraph(1, 3);
    EXPECT_EQ(StyleAt(body).id, DefaultStyleId);
    EXPECT_EQ(body.format.justification, EJustification::LastLineLeft);
    EXPECT_EQ(body.format.lineSpacing, 1300);
}

TEST_F(Synthesis, GivesHeadingsOfOnePageTheirLevels) {
    Tests::CComposedPage& title = document->AddPage();
    title.AddBlock(1, u"The Wool Trade", {.size = 40});
    title.AddBlock(2, u"Oxford", {.size = 11});
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Foxes", {.size = 20, .isBold = true});
    page.AddBlock(2, u"Their habits", {.size = 14, .isBold = true});
    page.AddBlock(3, Body);
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 1)).level, 1);
    EXPECT_EQ(StyleAt(Paragraph(2, 1)).level, 1);
    EXPECT_EQ(StyleAt(Paragraph(2, 2)).level, 2);
}

TEST_F(Synthesis, GivesHeadingsOfFormsTheirLevels) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Application for a place in the club", {.size = 16, .isBold = true});
    for (int block = 2; block <= 6; block += 2) {
        page.AddBlock(block, u"Parents", {.size = 13, .isBold = true});
        page.AddBlock(block + 1, u"Name, street and telephone.", {.size = 10});
    }
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 1)).level, 1);
    EXPECT_EQ(StyleAt(Paragraph(1, 2)).level, 2);
}

TEST_F(Synthesis, FindsHeadingsOfFilesRightBelowOthers) {
    Tests::CComposedPage& page = document->AddPage();
    double top = 60;
    auto add = [&, block = 0](VObj::CUnicodeStringView words, double size, double above) mutable {
        top += above;
        page.MoveTo(top);
        page.AddBlock(++block, words, {.size = size});
        top += 1.2 * size * static_cast<double>(std::ranges::count(words, u'\n') + 1);
        SetFileFont(page, block, size);
    };
    for (const char16_t* const day : {u"Monday", u"Tuesday"}) {
        add(day, 14, 12);
        add(u"Morning", 12, 0);
        add(Body, 11, 0);
        for (const char16_t* const time : {u"Noon", u"Afternoon"}) {
            add(time, 12, 10);
            add(Body, 11, 0);
        }
        add(u"Evening", 12, 10);
        add(u"Songs by the fire", 11, 0);
    }
    Run();
    for (const int block : {2, 4, 6, 8, 11, 13, 15, 17}) {
        EXPECT_EQ(StyleAt(Paragraph(1, block)).level, 2) << block;
    }
}

TEST_F(Synthesis, GivesHeadingsNumberedAlikeOneLevel) {
    Tests::CComposedPage& page = document->AddPage();
    const struct {
        const char16_t* text;
        double size;
        int32_t level;
    } headings[] = {{u"1 Foxes", 24, 1},
                    {u"1.1 Their habits", 16, 2},
                    {u"1.2 Their dens", 12.5, 2},
                    {u"1.2.1 Doors", 16, 3},
                    {u"1.3 Their food", 16, 2}};
    int block = 0;
    for (const auto& [text, size, level] : headings) {
        page.AddBlock(++block, text, {.size = size, .isBold = true});
        page.AddBlock(++block, Body);
    }
    Run();
    block = 1;
    for (const auto& [text, size, level] : headings) {
        EXPECT_EQ(StyleAt(Paragraph(1, block)).level, level) << VObj::ToUtf8(text);
        block += 2;
    }
}

/// As a scan has them, some of whose letters came out larger.
TEST_F(Synthesis, HeadingsAboveTextsAreSetAlikeAndKeepTheirLevel) {
    const struct {
        const char16_t* text;
        double size;
        int32_t level;
    } headings[] = {{u"REPORT OF THE CLUB", 12, 1},
                    {u"Foxes and their habits", 12, 2},
                    {u"Geese and their habits", 12, 2},
                    {u"Hens", 13.3, 2},
                    {u"REPORT OF THE OWLS", 12, 1},
                    {u"4. Money", 12, 2},
                    {u"5. Dates", 12, 2},
                    {u"6. Next meeting", 13.3, 2}};
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const auto& heading : headings) {
        page.AddBlock(++block, heading.text, {.size = heading.size, .isBold = true});
        page.AddBlock(++block, Body);
    }
    Run();
    block = 1;
    for (const auto& heading : headings) {
        const CParagraph found = Paragraph(1, block);
        EXPECT_EQ(StyleAt(found).level, heading.level) << VObj::ToUtf8(heading.text);
        EXPECT_NEAR(found.params.At(0).size, 240, 10) << VObj::ToUtf8(heading.text);
        block += 2;
    }
}

/// Printers make some plain lines a little thicker.
TEST_F(Synthesis, LinesAboveTextsAreNotBoldForOtherOnes) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const char16_t* const heading : {u"Foxes in March", u"Geese in March", u"Owls in March"}) {
        page.AddBlock(++block, heading, {.isBold = true});
        page.AddBlock(++block, Body);
    }
    page.AddBlock(++block, u"Paid in March", {.weight = 1.13});
    page.AddBlock(block + 1, Body);
    Run();
    EXPECT_TRUE(Paragraph(1, 1).params.At(0).isBold);
    EXPECT_FALSE(Paragraph(1, block).params.At(0).isBold);
}

/// Each "f" of theirs reaches below the line.
TEST_F(Synthesis, SlantedHeadingsAreSetAlike) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const char16_t* const heading : {u"_Rents_", u"_Offers for effort_", u"_Chairs_", u"_Off for fun_"}) {
        page.AddBlock(++block, heading, {.isBold = true, .hasSerifs = false});
        page.AddBlock(++block, Body);
    }
    Run();
    for (const int heading : {3, 5, 7}) {
        EXPECT_EQ(StyleAt(Paragraph(1, heading)).id, StyleAt(Paragraph(1, 1)).id) << heading;
    }
}

TEST_F(Synthesis, TakesNoNamesAndTotalsForHeadings) {
    const struct {
        VObj::CUnicodeStringView text;
        double size;
        bool isBold;
        bool isHeading;
    } lines[] = {
        {u"Green Garden Limited", 14, true, false},
        {u"12 Mill Lane, Oxford", 11, false, false},
        {u"Your new fence", 24, true, true},
        {Body, 11, false, false},
        {u"Anna Miller", 11, true, false},
        {u"has taken the measures in your garden.", 11, false, false},
        {u"Present: Ann, Bert and Carl", 11, false, false},
        {u"Apologies: Dora", 11, true, false},
        {u"What we do", 14, true, true},
        {Body, 11, false, false},
        {u"All in all \u00A31,204.50", 14, true, false},
        {u"2019 to today            Senior gardener", 14, true, false},
        {u"Leek soup with bread            6.20", 19, true, false},
        {u"What is new in Python 3.12", 14, true, true},
        {Body, 11, false, false},
        {u"What to do if ...", 14, true, true},
        {Body, 11, false, false},
        {u"Thomas Brown", 17, true, false},
        {u"Green Cottage", 17, true, false},
        {u"Oxford", 17, true, false},
        {Body, 11, false, false},
        {u"A\ntitle\nin five\nshort\nlines", 28, true, true},
        {Body, 11, false, false},
        {u"Payment", 20, true, true},
        {Body, 11, false, false},
        {u"To be paid today: \u00A31,204.50", 20, true, false},
        {u"(2 payments)", 14, true, false},
        {u"Please remember:", 14, true, true},
        {u"1. Leave the gate open", 11, false, false},
        {u"2. Let no dog out", 11, true, false},
        {u"3. Ring the bell", 11, false, false},
        {u"Thank you for your order!", 14, true, false},
    };
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const auto& line : lines) {
        page.AddBlock(++block, line.text, {.size = line.size, .isBold = line.isBold});
    }
    Run();
    block = 0;
    for (const auto& [text, size, isBold, isHeading] : lines) {
        EXPECT_EQ(StyleAt(Paragraph(1, ++block)).role == EStyleRole::Heading, isHeading) << VObj::ToUtf8(text);
    }
}

TEST_F(Synthesis, TakesNoAuthorsAndDatesForHeadings) {
    const struct {
        VObj::CUnicodeStringView text;
        double size;
        bool isHeading;
    } lines[] = {
        {u"foxes \u2013 a short guide", 24, true},
        {u"Anna Miller", 14, false},
        {u"12 May 2019", 14, false},
        {Body, 11, false},
        {u"Their habits", 18, true},
        {Body, 11, false},
    };
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const auto& line : lines) {
        page.AddBlock(++block, line.text, {.size = line.size});
    }
    Run();
    block = 0;
    for (const auto& [text, size, isHeading] : lines) {
        EXPECT_EQ(StyleAt(Paragraph(1, ++block)).role == EStyleRole::Heading, isHeading) << VObj::ToUtf8(text);
    }
}

TEST_F(Synthesis, TakesNoLargeNameAboveAnAddressForTheTitle) {
    for (const char16_t* const address :
         {u"12 Mill Lane, Oxford OX1 2JD", u"Telephone 0180 555", u"Since 12 May 1987"}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, u"Green", {.size = 20, .isBold = true});
        page.AddBlock(2, u"Garden", {.size = 20, .isBold = true});
        page.AddBlock(3, address);
        page.AddBlock(4, u"Your new fence", {.size = 14, .isBold = true});
        page.AddBlock(5, Body);
        Run();
        const bool isTitle = VObj::CUnicodeStringView(address).starts_with(u"Since");
        EXPECT_EQ(StyleAt(Paragraph(1, 2)).role == EStyleRole::Heading, isTitle) << VObj::ToUtf8(address);
        EXPECT_EQ(StyleAt(Paragraph(1, 4)).level, isTitle ? 2 : 1) << VObj::ToUtf8(address);
        document->pages.clear();
    }
}

/// As in a service sheet, where people say what is bold.
TEST_F(Synthesis, FindsHeadingsByTheirColor) {
    const CWordColors red{Kavari::CBlockColor::FromChannels(150, 28, 30), Kavari::WhiteColor};
    Tests::CComposedPage& page = document->AddPage();
    for (int block = 1; block <= 10; block += 5) {
        page.AddBlock(block, u"Prayers", {.isBold = true, .colors = red});
        page.AddBlock(block + 1, Body, {.colors = {Kavari::BlackColor, Kavari::WhiteColor}});
        page.AddBlock(block + 2, u"Hear us when we call upon you this morning", {.isBold = true});
        page.AddBlock(block + 3, u"We give thanks for this day and for all days.", {.isBold = true});
        page.AddBlock(block + 4, u"Let all the people of this land give thanks.", {.isBold = true});
    }
    Run();
    for (int block = 1; block <= 10; ++block) {
        EXPECT_EQ(StyleAt(Paragraph(1, block)).role == EStyleRole::Heading, block % 5 == 1) << block;
    }
}

TEST_F(Synthesis, FindsHeadingsInLettersThatAlsoMakeTexts) {
    Tests::CComposedPage& page = document->AddPage();
    page.MoveTo(80);
    page.AddBlock(1, Body, {.isBold = true});
    for (int block = 2; block <= 6; block += 2) {
        page.MoveTo(60 + 45 * block);
        page.AddBlock(block, u"Of their habits", {.isBold = true});
        page.MoveTo(76 + 45 * block);
        page.AddBlock(block + 1, Body);
    }
    Run();
    for (int block = 1; block <= 7; ++block) {
        EXPECT_EQ(StyleAt(Paragraph(1, block)).role == EStyleRole::Heading, block % 2 == 0) << block;
    }
}

/// Bold ones as at the side of a CV, and capitals as in a menu.
TEST_F(Synthesis, FindsHeadingsAboveShortLines) {
    for (const bool isBold : {true, false}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body);
        double top = 100;
        for (int block = 2; block <= 7; ++block) {
            const bool isHeading = block % 3 == 2;
            top += isHeading ? 20 : 0;
            page.MoveTo(top);
            page.AddBlock(block,
                          !isHeading ? u"Leek soup with bread"
                          : isBold   ? u"Soups"
                                     : u"OUR SOUPS",
                          {.isBold = isHeading && isBold});
            top += isHeading ? 19 : 14;
        }
    }
    Run();
    for (const uint32_t page : {1u, 2u}) {
        for (int block = 1; block <= 7; ++block) {
            EXPECT_EQ(StyleAt(Paragraph(page, block)).role == EStyleRole::Heading, block % 3 == 2) << page << block;
        }
    }
}

TEST_F(Synthesis, WhatWasFilledInBehindALabelIsNoHeading) {
    const CWordColors black{Kavari::BlackColor, Kavari::WhiteColor};
    const CWordColors blue{Kavari::CBlockColor::FromChannels(20, 50, 130), Kavari::WhiteColor};
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Job card", {.size = 16, .colors = black});
    page.AddBlock(2, Body, {.colors = black});
    page.AddBlock(3, u"Date in _14 April_", {.size = 16, .colors = black, .slantedColors = blue});
    page.AddBlock(4, Body, {.colors = black});
    for (int block = 1; block <= 4; ++block) {
        SetFileFont(page, block, block % 2 == 1 ? 16 : 11);
    }
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 1)).role, EStyleRole::Heading);
    EXPECT_EQ(StyleAt(Paragraph(1, 3)).role, EStyleRole::Text);
}

/// As where a line stands between them and their texts.
TEST_F(Synthesis, HeadingsMayStandNearerToWhatIsAbove) {
    Tests::CComposedPage& page = document->AddPage();
    for (const int i : {0, 1, 2}) {
        page.MoveTo(100 + 60 * i);
        page.AddBlock(2 * i + 1, i == 0 ? u"PROFILE" : i == 1 ? u"INTERESTS" : u"REFERENCES", {.isBold = true});
        page.MoveTo(128 + 60 * i);
        page.AddBlock(
            2 * i + 2,
            u"Rowing, repairing old clocks, and singing second\nalto in a choir that is kinder than it is good.");
    }
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 1)).role, EStyleRole::Heading);
    EXPECT_EQ(StyleAt(Paragraph(1, 3)).role, EStyleRole::Heading);
}

TEST_F(Synthesis, ThreeLettersMayBeAHeading) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"How far springs stretch", {.size = 20, .isBold = true});
    page.AddBlock(2, u"Aim", {.isBold = true});
    page.AddBlock(3, Body);
    page.AddBlock(4, u"Method", {.isBold = true});
    page.AddBlock(5, Body);
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 2)).role, EStyleRole::Heading);
    EXPECT_EQ(StyleAt(Paragraph(1, 4)).id, StyleAt(Paragraph(1, 2)).id);
}

TEST_F(Synthesis, FindsHeadingsByTheWhiteAroundThem) {
    Tests::CComposedPage& page = document->AddPage();
    auto add = [&, block = 0](double top, VObj::CUnicodeStringView text) mutable {
        page.MoveTo(top);
        page.AddBlock(++block, text);
    };
    add(60, Body);
    add(150, u"Of their habits");
    add(166, Body);
    add(250, u"Neither above nor below");
    add(282, Body);
    add(372, u"Of their food");
    add(388, Body);
    add(478, u"The quick brown fox jumps over the lazy dog while every other animal of the forest");
    add(494, Body);
    Run();
    for (int block = 1; block <= 9; ++block) {
        EXPECT_EQ(StyleAt(Paragraph(1, block)).role == EStyleRole::Heading, block == 2 || block == 6) << block;
    }
}

TEST_F(Synthesis, FindsTitlesThatMayPassForOtherLines) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Green Kiosk: January to June", {.size = 18});
    page.AddBlock(2, u"To: Anna Miller");
    page.AddBlock(3, u"From: Thomas Brown");
    page.AddBlock(4, Body);
    page.MoveTo(212);
    page.AddBlock(5, u"WORK EXPERIENCE", {.size = 9, .isBold = true});  // in small capitals
    page.AddBlock(6, Body);
    page.MoveTo(290);
    page.AddBlock(7, u"Ground floor", {.size = 14, .isBold = true});
    page.AddPicture(72, 310, 250, 410);
    page.MoveTo(290);
    page.AddBlock(8, u"The rooms", {.size = 14, .isBold = true, .left = 300});
    page.AddBlock(9, u"Kitchen", {.left = 300});
    page.MoveTo(420);
    page.AddBlock(10, Body);
    page.AddBlock(11, u"Visitors in each year", {.isBold = true});
    page.AddPicture(72, 490, 250, 600);
    page.MoveTo(620);
    page.AddBlock(12, Body);
    Run();
    for (int block = 1; block <= 12; ++block) {
        EXPECT_EQ(StyleAt(Paragraph(1, block)).role == EStyleRole::Heading,
                  block == 1 || block == 5 || block == 7 || block == 8 || block == 11)
            << block;
    }
}

TEST_F(Synthesis, FindsHeadingsWhereLettersOfFilesAreHigherThanLines) {
    Tests::CComposedPage& page = document->AddPage();
    const double bodyHeight =
        1.2 * 11 * static_cast<double>(std::ranges::count(VObj::CUnicodeStringView(Body), u'\n') + 1);
    double top = 60;
    for (int block = 1; block <= 5; ++block) {
        const bool isHeading = block % 2 == 0;
        page.MoveTo(top);
        page.AddBlock(block, isHeading ? u"Tickets" : Body, {.isBold = isHeading, .isFontHigh = true});
        top += isHeading ? 1.2 * 11 : bodyHeight + 5;
        SetFileFont(page, block, 11, isHeading);
    }
    Run();
    for (int block = 1; block <= 5; ++block) {
        EXPECT_EQ(StyleAt(Paragraph(1, block)).role == EStyleRole::Heading, block % 2 == 0) << block;
    }
}

TEST_F(Synthesis, KnowsPageNumbersAndNotesAboveThem) {
    // A chapter begins with a number below and goes on with numbers above; a report counts its pages beside the notes.
    for (const bool isBook : {true, false}) {
        document->pages.clear();
        document->served.clear();
        for (int i = 1; i <= 2; ++i) {
            Tests::CComposedPage& page = document->AddPage();
            const auto number = VObj::UnicodeStr(isBook ? i + 40 : i);
            if (isBook && i == 2) {
                page.MoveTo(40);
                page.AddBlock(5, number, {.right = 90});
                page.MoveTo(40);
                page.AddBlock(6, u"The Salt Road", {.left = 400});
                page.MoveTo(100);
            }
            page.AddBlock(1, Body);
            page.AddBlock(2, u"He runs faster^1^ than all others.");
            page.MoveTo(700);
            page.BeginBlock(3);
            page.AddParagraph(i == 1 ? u"1 Hunters tell it otherwise." : u"1 Owls watch by night.", {.size = 8});
            if (!isBook) {
                page.AddParagraph(u"Page " + number + u" of 2", {.size = 8, .left = 400});
            }
            page.EndBlock();
            if (isBook && i == 1) {
                page.AddBlock(5, number, {.left = 290});
            }
        }
        Run();
        for (uint32_t i = 1; i <= 2; ++i) {
            EXPECT_EQ(StyleAt(Paragraph(i, 3)).role, EStyleRole::Footnote);
            EXPECT_EQ(StyleAt(isBook ? Paragraph(i, 5) : Paragraph(i, 3, 1)).role, EStyleRole::RunningTitle);
        }
        EXPECT_TRUE(!isBook || StyleAt(Paragraph(2, 6)).role == EStyleRole::RunningTitle);
    }
}

TEST_F(Synthesis, KnowsLargePageNumbersRightBelowNotes) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.AddBlock(2, u"He runs faster^1^ than all others.");
    page.MoveTo(770);
    page.AddBlock(3, u"1 Hunters tell it otherwise.", {.size = 7});
    page.MoveTo(782);
    page.AddBlock(4, u"A-10", {.size = 13});
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 3)).role, EStyleRole::Footnote);
    EXPECT_EQ(StyleAt(Paragraph(1, 4)).role, EStyleRole::RunningTitle);
}

/// What was read as one text on a page may be two on others, which lie a little higher or lower.
TEST_F(Synthesis, FindsBothTitlesInALine) {
    for (int i = 0; i < 3; ++i) {
        Tests::CComposedPage& page = document->AddPage();
        page.MoveTo(40 + 4 * i);
        page.AddBlock(2, i == 2 ? u"Thornbeck Village Hall Minutes in May" : u"Thornbeck Village Hall");
        page.MoveTo(40 + 4 * i);
        if (i < 2) {
            page.AddBlock(3, u"Minutes in May", {.left = 400});
        }
        page.MoveTo(100);
        page.AddBlock(1, Body);
    }
    Run();
    for (const uint32_t page : {1, 2}) {
        EXPECT_EQ(StyleAt(Paragraph(page, 3)).role, EStyleRole::RunningTitle);
    }
}

TEST_F(Synthesis, KnowsTheNumberOfASinglePage) {
    for (const auto& [last, top, isTitle] : {std::tuple(u"Page 1 of 1", 790, true),
                                             {u"Page 3 of 1", 790, false},
                                             {u"Room 1", 400, false},
                                             {u"xiv", 790, true},
                                             {u"- 207 -", 790, true},
                                             {u"A-11", 790, true},
                                             {u"ES-2", 790, true},
                                             {u"xiv", 40, true},
                                             {u"Chapter 1", 40, false},
                                             {u"3 - 1", 790, true},
                                             {u"Page 51", 790, true},
                                             {u"2021", 790, false}}) {
        document->pages.clear();
        document->served.clear();
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body);
        page.MoveTo(735);  // what stands far below all text is a title, whatever it says
        page.AddBlock(3, u"The fox lives here.");
        page.MoveTo(top);
        page.AddBlock(2, last, {.size = VObj::CUnicodeStringView(last) == u"A-11" ? 16. : 11.});
        Run();
        EXPECT_EQ(StyleAt(Paragraph(1, 2)).role == EStyleRole::RunningTitle, isTitle) << top;
    }
}

/// The pages of a form begin alike, too, but with the text itself.
TEST_F(Synthesis, TitlesOfManyLinesAreWhole) {
    for (const bool isForm : {false, true}) {
        document->pages.clear();
        document->served.clear();
        for (const char16_t* const text : {u"The fox runs.", u"Owls watch by night, and bats do so, too."}) {
            Tests::CComposedPage& page = document->AddPage();
            page.MoveTo(40);
            const char16_t* const lines[] = {u"Harbour Supplies Ltd", u"Mill Lane", u"Ashford", u"Call us by day"};
            for (int32_t i = 0; i < 4; ++i) {
                page.AddBlock(i + 1, lines[i]);
            }
            if (!isForm) {
                page.MoveTo(130);
            }
            page.AddBlock(5, Body);
            page.AddBlock(6, text);
        }
        Run();
        for (const uint32_t page : {1, 2}) {
            for (int32_t i = 1; i <= 4; ++i) {
                EXPECT_EQ(StyleAt(Paragraph(page, i)).role == EStyleRole::RunningTitle, !isForm) << i;
            }
        }
    }
}

/// Though only its last lines stand where titles do.
TEST_F(Synthesis, NoTextIsPartlyATitle) {
    for (const char16_t* const text : {u"The fox runs.", u"Owls watch by night, and bats do so, too."}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body);
        page.AddBlock(4, text);
        page.MoveTo(690);
        page.BeginBlock(2);
        for (const char16_t* const line : {u"Harbour Supplies Ltd", u"Mill Lane", u"Ashford", u"Call us by day"}) {
            page.AddParagraph(line, {.size = 8});
        }
        page.EndBlock();
        page.MoveTo(740);  // large, and no title by itself
        page.AddBlock(3, u"Ask at the desk", {.size = 20});
    }
    Run();
    for (std::size_t i = 0; i < 4; ++i) {
        EXPECT_NE(StyleAt(Paragraph(1, 2, i)).role, EStyleRole::RunningTitle) << i;
    }
}

/// Names below a line to sign on are none, and the last lines of a text far above the page's number. In the margin it
/// may stand closer, and what is as large as the text has to stand further away.
TEST_F(Synthesis, SmallPrintStandsAtTheFootOfThePage) {
    struct CCase {
        double textTop;
        double top;
        double size;
        bool hasNumber;
        bool isTitle;
    };
    for (const CCase& each : {CCase{0, 790, 8, false, true},
                              {0, 690, 8, false, false},
                              {0, 690, 8, true, false},
                              {0, 790, 11, false, true},
                              {735, 790, 11, false, false},
                              {770, 806, 8, false, true}}) {
        document->pages.clear();
        document->served.clear();
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body);
        if (each.textTop > 0) {
            page.MoveTo(each.textTop);
            page.AddBlock(4, u"The fox lives here.");
        }
        page.MoveTo(each.top);
        page.AddBlock(2, u"Place and date", {.size = each.size});
        if (each.hasNumber) {
            page.MoveTo(790);
            page.AddBlock(3, u"2", {.size = 8});
        }
        Run();
        EXPECT_EQ(StyleAt(Paragraph(1, 2)).role == EStyleRole::RunningTitle, each.isTitle)
            << each.textTop << ' ' << each.top << ' ' << each.size;
    }
}

/// Whatever a scan makes of the sign that refers to them.
TEST_F(Synthesis, NotesThatAreCountedFromPageToPageAreNoSmallPrint) {
    for (const VObj::CUnicodeStringView note : {u"5 Owls watch by night.", u"6 Hunters tell it otherwise."}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body);
        page.MoveTo(700);
        page.AddBlock(2, note, {.size = 8});
        page.MoveTo(790);
        page.AddBlock(3, u"The Salt Road", {.size = 8});
    }
    Run();
    for (const uint32_t page : {1, 2}) {
        EXPECT_EQ(StyleAt(Paragraph(page, 2)).role, EStyleRole::Footnote);
        EXPECT_EQ(StyleAt(Paragraph(page, 3)).role, EStyleRole::RunningTitle);
    }
}

TEST_F(Synthesis, SentencesGoOnBehindWordsInQuotationMarks) {
    for (const auto& [end, goesOn] : {std::pair(u"the fox has chosen the entry \u201Cdefault\u201D", true),
                                      {u"the fox has said that he \u201Cwants it.\u201D", false}}) {
        Tests::CComposedPage& page = document->AddPage();
        page.MoveTo(100);
        page.AddBlock(1, Body);
        page.AddBlock(3, end);
        page.AddBlock(2, u"notwithstanding the list, which says more of him than any\nother one in the forest.");
        Run();
        EXPECT_EQ(Paragraph(static_cast<uint32_t>(document->pages.size()), 2).format.goesOn, goesOn);
    }
}

TEST_F(Synthesis, StretchesNoShortLines) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.MoveTo(200);
    page.AddBlock(2, u"Miller and\nSons", {.right = 150});
    Run();
    EXPECT_EQ(Paragraph(1, 1).format.justification, EJustification::LastLineLeft);
    EXPECT_EQ(Paragraph(1, 2).format.justification, EJustification::None);
}

TEST_F(Synthesis, LinesMayEndBelowEachOtherByChance) {
    for (const std::array<double, 3>& rights : {std::array<double, 3>{470, 490, 450}, {511, 512, 530}}) {
        Tests::CComposedPage& page = document->AddPage();
        page.BeginBlock(1);
        page.AddParagraph(u"These are three lines that end\nat the same place, and nobody\nmeant them to.",
                          {.right = 510});
        for (const double right : rights) {
            page.AddParagraph(u"Most others of the page end where\ntheir words do.", {.right = right});
        }
        page.EndBlock();
    }
    Run();
    for (const int32_t page : {1, 2}) {
        for (std::size_t i = 0; i < 4; ++i) {
            EXPECT_EQ(Paragraph(page, 1, i).format.justification, EJustification::None) << page << ", " << i;
        }
    }
}

TEST_F(Synthesis, TellsNotesFromRunningTitles) {
    constexpr const char16_t* titles[] = {u"Foxes and Dogs 7", u"Foxes and Dogs 8", u"Foxes and Dogs 9",
                                          u"Foxes and Dogs 10"};
    constexpr const char16_t* notes[] = {u"1 Ibid., p. 23.", u"1 Ibid., p. 27.", u"1 Ibid., p. 27.",
                                         u"1 Ibid., p. 40."};
    for (std::size_t i = 0; i < std::size(notes); ++i) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body);
        page.AddBlock(2, u"He runs faster^1^ than all others.");
        page.MoveTo(700);
        page.AddBlock(3, notes[i], {.size = 8});
        page.MoveTo(780);
        page.AddBlock(4, titles[i], {.size = 8});
        page.AddBlock(5, u"2 Where foxes live", {.size = 8});
    }
    Run();
    for (uint32_t page = 1; page <= 4; ++page) {
        EXPECT_EQ(StyleAt(Paragraph(page, 3)).role, EStyleRole::Footnote);
        EXPECT_EQ(StyleAt(Paragraph(page, 4)).role, EStyleRole::RunningTitle);
        EXPECT_EQ(StyleAt(Paragraph(page, 5)).role, EStyleRole::RunningTitle);
    }
}

TEST_F(Synthesis, KnowsTitlesWhoseNumbersStandAtTheOuterEdges) {
    for (const char16_t* const title : {u"Annual report 2011 15", u"16 Annual report 2011", u"Annual report 2011 17"}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body);
        page.MoveTo(780);
        page.AddBlock(2, title);
    }
    Run();
    for (uint32_t page = 1; page <= 3; ++page) {
        EXPECT_EQ(StyleAt(Paragraph(page, 2)).role, EStyleRole::RunningTitle);
    }
}

/// Few pages of a book have two titles, and each of them only every other page.
TEST_F(Synthesis, KnowsTheTitlesOfLeftAndRightPages) {
    for (const char16_t* const title : {u"Healthy Students", u"Findings", u"Healthy Students"}) {
        Tests::CComposedPage& page = document->AddPage();
        page.MoveTo(40);
        page.AddBlock(1, title);
        page.MoveTo(100);
        page.AddBlock(2, Body);
    }
    Run();
    for (uint32_t page = 1; page <= 3; ++page) {
        EXPECT_EQ(StyleAt(Paragraph(page, 1)).role, EStyleRole::RunningTitle);
        EXPECT_NE(StyleAt(Paragraph(page, 2)).role, EStyleRole::RunningTitle);
    }
}

/// Tables on one page after the other have nearly the same names and notes.
TEST_F(Synthesis, TellsNamesAndNotesOfTablesFromRunningTitles) {
    for (const char16_t* const name :
         {u"TABLE 1. Householders in inadequate housing in 2009", u"TABLE 2. Householders in unhealthy housing in 2009",
          u"TABLE B3. Householders in other housing in 2009"}) {
        Tests::CComposedPage& page = document->AddPage();
        page.MoveTo(40);
        page.AddBlock(1, name);
        page.MoveTo(100);
        page.AddBlock(2, Body);
        page.MoveTo(780);
        page.AddBlock(3, u"\u00A7 The category of several races was excluded.", {.size = 8});
    }
    Run();
    for (uint32_t page = 1; page <= 3; ++page) {
        EXPECT_EQ(StyleAt(Paragraph(page, 1)).role, EStyleRole::TableCaption);
        EXPECT_NE(StyleAt(Paragraph(page, 3)).role, EStyleRole::RunningTitle);
    }
}

/// Scans spoil the signs in the text, and the dashes beside the numbers of pages.
TEST_F(Synthesis, TellsNotesFromRunningTitlesOnShortPages) {
    constexpr struct {
        const char16_t* number;
        const char16_t* notes[2];
    } pages[] = {{u"_2-", {u"1 White ones are said to live in the north.", u"2 See the chapter on mice."}},
                 {u"\u2014~3-", {u"1 Hunters tell it otherwise.", u"2 Owls watch by night, and so do bats."}}};
    document->AddPage().AddBlock(1, Body);
    for (const auto& [number, notes] : pages) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, number);
        page.AddBlock(2, Body);
        page.MoveTo(700);
        page.AddBlock(3, notes[0], {.size = 8});
        page.AddBlock(4, notes[1], {.size = 8});
    }
    Run();
    for (uint32_t page = 2; page <= 3; ++page) {
        EXPECT_EQ(StyleAt(Paragraph(page, 1)).role, EStyleRole::RunningTitle);
        EXPECT_EQ(StyleAt(Paragraph(page, 3)).role, EStyleRole::Footnote);
        EXPECT_EQ(StyleAt(Paragraph(page, 4)).role, EStyleRole::Footnote);
    }
}

TEST_F(Synthesis, TellsListsAndAmountsFromNotes) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(4, u"Discussion", {.size = 13, .isBold = true});
    page.AddBlock(1, Body);
    page.MoveTo(500);
    page.AddBlock(2, u"References", {.size = 13, .isBold = true});
    page.BeginBlock(3);
    page.AddParagraph(u"1. Baker, T. (2011). The hedgehog in retreat.", {.size = 8});
    page.AddParagraph(u"2. Summer, D. (2017). Foxes on roads at night.", {.size = 8});
    page.EndBlock();
    page.AddBlock(5, u"14 hedgehogs in all", {.size = 8});
    Run();
    EXPECT_NE(StyleAt(Paragraph(1, 5)).role, EStyleRole::Footnote);
    EXPECT_EQ(StyleAt(Paragraph(1, 2)).role, EStyleRole::Heading);
    for (const std::size_t i : {0u, 1u}) {
        EXPECT_EQ(Paragraph(1, 3, i).format.listLevel, 0);
        EXPECT_NE(StyleAt(Paragraph(1, 3, i)).role, EStyleRole::Footnote);
    }
}

TEST_F(Synthesis, KnowsContentsAndItemsByTheirSigns) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Contents", {.size = 16, .isBold = true});
    page.BeginBlock(2);
    for (const char16_t* const line : {u"Foxes 1", u"Their habits ..... 2", u"Their friends ..... 5", u"Dogs ..... 7",
                                       u"Their habits ..... 8", u"Mice ..... 11"}) {
        page.AddParagraph(line);
    }
    page.EndBlock();
    page.BeginBlock(3);
    page.AddParagraph(Body);
    page.AddParagraph(u"a) Foxes that stand in the middle.", {.alignment = EAlignment::Center});
    page.AddParagraph(Body);
    page.EndBlock();
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 1)).role, EStyleRole::Heading);
    EXPECT_EQ(StyleAt(Paragraph(1, 2, 0)).role, EStyleRole::TableOfContents);
    EXPECT_EQ(StyleAt(Paragraph(1, 2, 5)).role, EStyleRole::TableOfContents);
    EXPECT_EQ(Paragraph(1, 3, 1).format.alignment, EAlignment::Left);
}

TEST_F(Synthesis, TakesNoDatesPricesAndInitialsForLists) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    for (const char16_t* const line : {u"14. September: market", u"6. October: harvest", u"11. November: lanterns",
                                       u"Soup ..... 6.50", u"Trout ..... 9.20", u"Beetroot ..... 8.40",
                                       u"Lamb ..... 21.50", u"Plaice ..... 19.90", u"J. Whitlock (chair)"}) {
        page.AddParagraph(line);
    }
    page.EndBlock();
    Run();
    for (std::size_t i = 0; i < 9; ++i) {
        EXPECT_EQ(StyleAt(Paragraph(1, 1, i)).role, EStyleRole::Text);
        EXPECT_LT(Paragraph(1, 1, i).format.listLevel.value_or(-1), 0);
    }
}

TEST_F(Synthesis, TakesNoneOfSeveralNumberedHeadingsForAnItem) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const char16_t* const heading : {u"1. Opening", u"2. Comments of the public", u"3. Reports"}) {
        page.AddBlock(++block, heading, {.size = 14, .isBold = true});
        page.AddBlock(++block,
                      u"The quick brown fox jumps over the lazy dog while every other animal of the forest\nlooks on "
                      u"and nobody knows what it sometimes is that makes him run like this.");
    }
    page.AddBlock(++block, u"4. End", {.size = 14, .isBold = true});
    Run();
    EXPECT_LT(Paragraph(1, block).format.listLevel.value_or(-1), 0);
}

TEST_F(Synthesis, TakesNoListThatGoesOnAtTheFootOfThePageForNotes) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1,
                  u"The quick brown fox jumps over the lazy dog while every other animal of the forest\nlooks on and "
                  u"nobody knows what it sometimes is that makes him run like this.");
    for (int part = 0; part < 2; ++part) {
        page.MoveTo(part == 0 ? 300 : 600);
        page.BeginBlock(2 + part);
        for (int item = 1; item <= 2; ++item) {
            page.AddParagraph(VObj::UnicodeStr(2 * part + item) + u". Foxes and their journeys, London", {.size = 9});
        }
        page.EndBlock();
    }
    Run();
    for (int part = 0; part < 2; ++part) {
        EXPECT_EQ(Paragraph(1, 2 + part, 1).format.listLevel, 0) << part;
    }
}

TEST_F(Synthesis, EndsListsAboveNumberedOffices) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    for (const char16_t* const line : {u"1. Welcome", u"2. Accounts", u"Anna Miller", u"1. Chairwoman"}) {
        page.AddParagraph(line);
    }
    page.EndBlock();
    Run();
    EXPECT_EQ(Paragraph(1, 1, 1).format.listLevel, 0);
    EXPECT_LT(Paragraph(1, 1, 3).format.listLevel.value_or(-1), 0);
}

TEST_F(Synthesis, KnowsTheClausesOfContracts) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    page.AddParagraph(Body);
    for (const char16_t* const line : {u"1.1 The laptop is lent.", u"1.2 It is returned.", u"2.1 Papers stay here.",
                                       u"2.2 So do keys.", u"3.5 tonnes are allowed."}) {
        page.AddParagraph(line);
    }
    page.EndBlock();
    Run();
    for (std::size_t i = 1; i <= 5; ++i) {
        EXPECT_EQ(Paragraph(1, 1, i).format.listLevel, i < 5 ? 0 : -1);
    }
}

/// All blocks behind those of earlier tables, from left to right and from above to below.
static void PutIntoTable(Tests::CComposedPage& page, int32_t columnCount, std::ptrdiff_t earlierCount = 0) {
    const auto table = VObj::CreateObject<DocumentProcessing::ITableBlock>(u"DocumentProcessing.TableBlock");
    table->region->SetRect({300, 400, 300 + 250 * columnCount, 600});
    auto& children = page.layout->root->children;
    const std::span blocks(children.begin() + earlierCount, children.end());
    for (int32_t column = 1; column < columnCount; ++column) {
        table->AddColumnLine(300 + 250 * column);
    }
    const auto rowCount = static_cast<int32_t>(blocks.size()) / columnCount;
    for (int32_t row = 1; row < rowCount; ++row) {
        table->AddRowLine(400 + 50 * row);
    }
    for (int32_t i = 0; i < rowCount * columnCount; ++i) {
        table->GetCell(i % columnCount, i / columnCount).content = blocks[static_cast<std::size_t>(i)];
    }
    for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
        cell.content->region->SetRect(table->GetCellRect(cell));
    }
    children.erase(children.begin() + earlierCount, children.end());
    children.push_back(table);
}

TEST_F(Synthesis, ShortWordsAboveColumnsLookLikeTheOthersThere) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const auto* const text : {u"No", u"Treatment", u"\u00A3", u"1", u"Blood test and kidneys", u"96.50"}) {
        page.MoveTo(block < 3 ? 400 : 450);
        page.AddBlock(++block, text, {.isBold = block <= 3});
    }
    PutIntoTable(page, 3);
    Run();
    for (const int number : {1, 2, 3}) {
        EXPECT_EQ(StyleAt(Paragraph(1, number)).role, EStyleRole::TableHeading);
        EXPECT_TRUE(Paragraph(1, number).params.At(0).isBold);
    }
    EXPECT_FALSE(Paragraph(1, 4).params.At(0).isBold);
}

TEST_F(Synthesis, TablesAboveEachPageAreRunningTitles) {
    for (const char16_t* const name : {u"Thornbeck", u"Thornbeck", u"Minutes"}) {
        Tests::CComposedPage& page = document->AddPage();
        page.MoveTo(105);
        page.AddBlock(1, name);
        PutIntoTable(page, 1);
        page.MoveTo(200);
        page.AddBlock(2, Body);
    }
    Run();
    for (const uint32_t page : {1, 2, 3}) {
        EXPECT_EQ(Tests::FindText(*Page(page).texts, 1)->GetTextKind() == ETextKind::RunningTitle, page < 3);
        EXPECT_EQ(StyleAt(Paragraph(page, 1)).role, EStyleRole::TableText);
    }
}

/// However the page's other texts are set.
TEST_F(Synthesis, CellsAreNotStretchedForTheTextAroundTheirTable) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Lines of a cell may\nend at one edge, as\nthese do", {.right = 180});
    page.AddBlock(2, u"but those beside it\ndo\nnot", {});
    PutIntoTable(page, 2);
    page.MoveTo(300);
    page.AddBlock(4, Body);
    Run();
    EXPECT_EQ(Paragraph(1, 1).format.justification, EJustification::None);
    EXPECT_EQ(Paragraph(1, 4).format.justification, EJustification::LastLineLeft);
}

/// The last letters of "Hilary" may be one shape, which reaches down as far as its "y".
TEST(LetterHeights, AreNotThoseOfJoinedLetters) {
    TextLayout::CRecognizedText text;
    text.text = u"Hilary";
    for (int32_t i = 0; i < 6; ++i) {
        text.chars.push_back({.rect = i < 3 ? VObj::CRect{20 * i, 0, 20 * i + 15, 72} : VObj::CRect{60, 18, 120, 94}});
    }
    text.words.push_back({.begin = 0, .end = 6});
    TextLayout::CLook look;
    look.Add(text, 0, 6);
    EXPECT_EQ(look.GetHeights().small, 0);
    EXPECT_EQ(look.GetHeights().tall, 72);
}

/// Capitals with much room between them stand nearly as evenly as those of a typewriter.
TEST(LetterFaces, AreNoTypewritersForTheirRoom) {
    const auto findFace = [](int32_t step) {
        TextLayout::CRecognizedText text;
        text.text = u"ALLINTHECLUB";
        for (std::size_t i = 0; i < text.text.size(); ++i) {
            const int32_t left = static_cast<int32_t>(i) * step;
            text.chars.push_back({.rect = {left, 0, left + (text.text[i] == u'I' ? 16 : 24), 40}});
        }
        text.words.push_back({.begin = 0, .end = static_cast<int32_t>(text.text.size())});
        TextLayout::CLook look;
        look.Add(text, 0, text.words[0].end);
        return look.FindFace();
    };
    EXPECT_EQ(findFace(36), TextLayout::EFace::Monospaced);
    EXPECT_NE(findFace(50), TextLayout::EFace::Monospaced);
}

/// They are narrower than other letters that all take the same room, but a whole receipt shows that these do. Its ink
/// may be darker in some lines.
TEST_F(Synthesis, KnowsTheLettersOfTills) {
    for (const double pitch : {0.4, 0.0}) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        int block = 0;
        for (const auto* const line : {u"The old mill bakery", u"Two white rolls 1.60", u"Milk and butter 4.85",
                                       u"Total amount 6.45", u"Paid in cash 10.00", u"Thank you, come again"}) {
            const double weight = pitch != 0 && block % 3 == 2 ? 1.4 : 1;
            page.AddBlock(++block, line, {.hasSerifs = false, .pitch = pitch, .weight = weight, .hasFeet = true});
        }
        Run();
        for (int number = 1; number <= block; ++number) {
            EXPECT_EQ(Paragraph(1, number).params.At(0).fontName == u"Courier New", pitch != 0) << number;
            EXPECT_FALSE(Paragraph(1, number).params.At(0).isBold) << number;
        }
    }
}

/// Worn print makes lines look higher or lower than others, some seem to have serifs, and some are faint.
TEST_F(Synthesis, LinesOfReceiptsLookAlike) {
    constexpr auto gray = Kavari::CBlockColor::FromGray;
    Tests::CComposedPage& page = document->AddPage();
    const auto add = [&](int number, double size, bool hasSerifs) {
        const TextLayout::CWordColors colors{gray(number % 6 == 0 ? 150 : 10), gray(250)};
        page.AddBlock(number, u"Milk and rolls 4.85",
                      {.size = size, .colors = colors, .hasSerifs = hasSerifs, .hasFeet = true});
    };
    constexpr int lineCount = 18;
    add(1, 16, false);
    for (int number = 2; number <= lineCount; ++number) {
        add(number, number % 4 == 0 ? 11 : number % 4 == 1 ? 9 : 10, number % 5 == 0);
    }
    Run();
    const TextLayout::CCharParams usual = Paragraph(1, 2).params.At(0);
    EXPECT_GT(Paragraph(1, 1).params.At(0).size, usual.size);
    for (int number = 3; number <= lineCount; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).size, usual.size) << number;
        EXPECT_EQ(Paragraph(1, number).params.At(0).fontName, usual.fontName) << number;
        EXPECT_EQ(Paragraph(1, number).params.At(0).textColor, usual.textColor) << number;
    }
}

/// As in a name beside the address of a letter, or in long titles of capitals, which take nearly the same room.
TEST_F(Synthesis, AFewWideLettersAreNoTypewriters) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Paul Hall of Ely", {.isBold = true, .hasSerifs = false, .hasBows = true, .hasFeet = true});
    page.AddBlock(2, Body, {.hasSerifs = false, .hasFeet = true});
    page.AddBlock(3, u"THE MINISTER OF CLOCKS AND THE CHILDREN OF THE OLD VILLAGE OF ELY",
                  {.hasSerifs = false, .pitch = 0.5, .hasFeet = true});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, Paragraph(1, 2).params.At(0).fontName);
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, Paragraph(1, 2).params.At(0).fontName);
}

/// As beside a large first letter, where words fill what is left of their line.
TEST_F(Synthesis, EvenLinesOfPrintAreNoTypewriters) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Our basic ideas about", {.pitch = 0.5, .hasFeet = true});
    page.AddBlock(2, u"clocks went through", {.pitch = 0.5, .hasFeet = true});
    page.AddBlock(3, Body, {.hasFeet = true});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, Paragraph(1, 3).params.At(0).fontName);
    EXPECT_EQ(Paragraph(1, 2).params.At(0).fontName, Paragraph(1, 3).params.At(0).fontName);
}

/// A short letter has one longer text, which shows what the few letters above it don't.
TEST_F(Synthesis, ShortTypedLettersHaveOneFace) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    const VObj::CUnicodeStringView texts[] = {u"Working group", u"26 August", Body};
    for (const VObj::CUnicodeStringView text : texts) {
        page.AddBlock(++block, text, {.pitch = 0.45, .hasFeet = true});
    }
    Run();
    for (int number = 1; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).fontName, u"Courier New") << number;
    }
}

/// The lines of a program may be as many as those of the text that explains it.
TEST_F(Synthesis, TellsTitlesFromTheTypedLinesBelow) {
    Tests::CComposedPage& page = document->AddPage();
    const Tests::CSetting text{.hasSerifs = false, .hasFeet = true};
    page.AddBlock(1, u"How foxes are filed in winter", {.size = 16, .hasSerifs = false, .hasFeet = true});
    page.AddBlock(2, Body, text);
    int block = 2;
    for (const auto* const line : {u"open the file", u"find the name of it", u"print all lines", u"until it ends",
                                   u"close the file", u"tell the result"}) {
        page.AddBlock(++block, line, {.hasSerifs = false, .pitch = 0.48, .hasFeet = true});
    }
    page.AddBlock(++block, Body, text);
    Run();
    for (int number = 1; number <= block; ++number) {
        const bool isTyped = number > 2 && number < block;
        EXPECT_EQ(Paragraph(1, number).params.At(0).fontName == u"Courier New", isTyped) << number;
    }
}

/// Letters that are as high may stand above and below them, as in headings and at the foot of the page. Short lines
/// don't tell that all letters take the same room.
TEST_F(Synthesis, LinesOfProgramsHaveOneFace) {
    Tests::CComposedPage& page = document->AddPage();
    const Tests::CSetting text{.hasFeet = true};
    const Tests::CSetting typed{.pitch = 0.6, .hasFeet = true};
    const std::pair<VObj::CUnicodeStringView, bool> lines[] = {{Body, false},
                                                               {u"Notes on the command", false},
                                                               {u"open the file of all wheels", true},
                                                               {u"sleep 2", true},
                                                               {u"print the names of all wheels", true},
                                                               {u"}", true},
                                                               {u"close it, and open the next one", true},
                                                               {u"On the old clocks", false},
                                                               {u"sleep 3", true}};
    for (int block = 0; const auto& [line, isTyped] : lines) {
        page.AddBlock(++block, line, isTyped ? typed : text);
    }
    Run();
    for (int block = 0; const auto& [line, isTyped] : lines) {
        EXPECT_EQ(Paragraph(1, ++block).params.At(0).fontName == u"Courier New", isTyped) << block;
    }
}

/// On average, the letters of a text may take as much room as typed ones.
TEST_F(Synthesis, CommandsStandBesideWhatTheyDo) {
    Tests::CComposedPage& page = document->AddPage();
    const Tests::CSetting typed{.pitch = 0.6, .hasFeet = true};
    const Tests::CSetting text{.width = 1.15, .hasFeet = true};
    const VObj::CUnicodeStringView commands[] = {u"open the file of all wheels", u"print the names of wheels"};
    for (int block = 0; const VObj::CUnicodeStringView command : commands) {
        page.AddBlock(++block, command, typed);
        page.AddBlock(++block, u"Opens what has the names of wheels", text);
    }
    PutIntoTable(page, 2);
    Run();
    for (int block = 1; block <= 4; ++block) {
        EXPECT_EQ(Paragraph(1, block).params.At(0).fontName == u"Courier New", block % 2 == 1) << block;
    }
}

/// A few letters tell it, as those of a command among the text that explains it. Slashes lean more than any letter.
TEST_F(Synthesis, ShortTypedLinesHaveTheirOwnFace) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body, {.hasFeet = true});
    page.AddBlock(2, u"list till _/little/files_", {.slant = 20, .pitch = 0.6, .hasFeet = true});
    page.AddBlock(3, Body, {.hasFeet = true});
    Run();
    EXPECT_NE(Paragraph(1, 1).params.At(0).fontName, u"Courier New");
    EXPECT_EQ(Paragraph(1, 2).params.At(0).fontName, u"Courier New");
    EXPECT_EQ(Paragraph(1, 2).params.GetRuns().size(), 1);
    EXPECT_FALSE(Paragraph(1, 2).params.At(0).isItalic);
}

/// Slanted strokes take more room than upright ones, but not that of a typewriter's wide "i".
TEST(LetterFaces, AreNoTypewritersForTheirSlant) {
    const auto findFace = [](int32_t slant) {
        TextLayout::CRecognizedText text;
        text.text = u"illicit";
        for (int32_t left = 0; const char16_t letter : text.text) {
            text.chars.push_back({.rect = {left, letter == u'c' ? 12 : 0, left + (letter == u'c' ? 24 : 14), 40}});
            left += letter == u'c' ? 26 : 12;
        }
        text.words.push_back({.begin = 0, .end = 7, .look = {.stem = 130, .slant = slant, .feet = 60}});
        TextLayout::CLook look;
        look.Add(text, 0, 7);
        return look.FindFace();
    };
    EXPECT_EQ(findFace(0), TextLayout::EFace::Monospaced);
    EXPECT_NE(findFace(12), TextLayout::EFace::Monospaced);
}

/// No small letter is higher than the tall ones.
TEST(LetterHeights, AreNotThoseOfOtherLetters) {
    TextLayout::CRecognizedText text;
    text.text = u"Tricks";
    for (const int32_t height : {32, 39, 32, 39, 32, 23}) {
        const auto left = static_cast<int32_t>(text.chars.size()) * 25;
        text.chars.push_back({.rect = {left, 40 - height, left + 20, 40}});
    }
    text.words.push_back({.begin = 0, .end = 6});
    TextLayout::CLook look;
    look.Add(text, 0, 6);
    EXPECT_EQ(look.GetHeights().small, 23);
    EXPECT_EQ(look.GetHeights().tall, 32);
}

/// "CASH" touches the dashes below it.
TEST(LetterHeights, AreThoseOfDigitsWhereWordsTouchOthers) {
    TextLayout::CRecognizedText text;
    text.text = u"CASH 4035";
    for (int32_t i = 0; i < 9; ++i) {
        text.chars.push_back({.rect = i == 4 ? VObj::CRect() : VObj::CRect{20 * i, 0, 20 * i + 15, i < 4 ? 42 : 28}});
    }
    text.words = {{.begin = 0, .end = 4}, {.begin = 5, .end = 9}};
    TextLayout::CLook look;
    look.Add(text, 0, 9);
    EXPECT_EQ(look.GetHeights().tall, 28);
}

/// Printers of receipts have higher letters than any font, against the distance of their lines.
TEST_F(Synthesis, MakesLettersNoLargerThanTheirLinesAreApart) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    for (int line = 0; line < 8; ++line) {
        const double size = line % 2 == 0 ? 12 : 12.9;
        page.MoveTo(100 + 10 * line - size);
        page.AddParagraph(u"White bread and rolls", {.size = size});
    }
    page.EndBlock();
    Run();
    for (std::size_t line = 0; line < 8; ++line) {
        EXPECT_NEAR(Paragraph(1, 1, line).params.At(0).size, 200, 10) << line;
    }
}

/// All of them are read as capitals. The second line of a heading may have no taller one.
TEST_F(Synthesis, SmallCapitalsAreAsLargeAsTheirTextAndCanBeEdited) {
    Tests::CComposedPage& page = document->AddPage();
    const Tests::CSetting small{.hasSmallCapitals = true};
    page.AddBlock(1, u"1. Professors who Prefer\nto teach", small);
    page.AddBlock(2, Body);
    page.AddBlock(3, u"ALL OF THEM ARE CAPITALS", {.size = 9});
    page.AddBlock(4, u"Foxes", small);
    for (int run = 0; run < 2; ++run) {  // done again, it stays so
        Run();
        const CParagraph heading = Paragraph(1, 1);
        EXPECT_EQ(heading.text, u"1. Professors who Prefer\nto teach");
        EXPECT_TRUE(heading.params.At(0).isSmallCapitals);
        EXPECT_TRUE(heading.params.At(heading.GetLength() - 1).isSmallCapitals);
        EXPECT_EQ(heading.params.At(0).size, Paragraph(1, 2).params.At(0).size);
        EXPECT_EQ(Paragraph(1, 3).text, u"ALL OF THEM ARE CAPITALS");
        EXPECT_FALSE(Paragraph(1, 3).params.At(0).isSmallCapitals);
        EXPECT_EQ(Paragraph(1, 4).text, u"Foxes");
    }
    // Who wants none found gets the capitals that were read.
    params.fontFormatting.Remove(TFontFormatting::SmallCaps);
    Tests::CComposedPage& other = document->AddPage();
    other.AddBlock(5, u"Professors", small);
    Run();
    EXPECT_EQ(Paragraph(2, 5).text, u"PROFESSORS");
    EXPECT_FALSE(Paragraph(2, 5).params.At(0).isSmallCapitals);
}

/// In some words all of them look alike, or no taller one stands.
TEST_F(Synthesis, SmallCapitalsAreKnownAmongMisreadOnes) {
    Tests::CComposedPage& page = document->AddPage();
    const VObj::CUnicodeStringView texts[] = {u"How can I change it", u"Documentation", u"Example Uses"};
    const VObj::CUnicodeStringView misread[] = {u"w", u"ocu", u"s"};
    for (const int i : {0, 1, 2}) {
        page.AddBlock(i + 1, VObj::CUnicodeString(texts[i]), {.hasSmallCapitals = true, .readAsSmall = misread[i]});
    }
    page.AddBlock(4, Body);
    page.AddBlock(5, u"NASA, ESA and IBM saw us", {.size = 9});
    Run();
    for (const int i : {0, 1, 2}) {
        EXPECT_EQ(Paragraph(1, i + 1).text, texts[i]);
        EXPECT_EQ(Paragraph(1, i + 1).params.GetRuns().size(), 1u);
        EXPECT_TRUE(Paragraph(1, i + 1).params.At(0).isSmallCapitals);
    }
    EXPECT_FALSE(Paragraph(1, 5).params.At(0).isSmallCapitals);
}

/// The figures of some fonts are higher than their letters, and headings hardly larger than the bold sums.
TEST_F(Synthesis, CellsOfATableAreOfOneSize) {
    Tests::CComposedPage& heading = document->AddPage();
    heading.AddBlock(1, u"What the repair of the old roof has cost", {.size = 11.6, .isBold = true});
    heading.AddBlock(2, Body);
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Scaffolding and ladders");
    page.AddBlock(2, u"8.60", {.size = 13});
    page.AddBlock(3, u"Total", {.isBold = true});
    page.AddBlock(4, u"8.60", {.size = 13, .isBold = true});
    page.AddBlock(5, u"Missing tiles", {.size = 9.1, .width = 1.2, .smallHeight = 0.55});  // as high as its dots
    page.AddBlock(6, u"40 g", {.size = 14.5});  // as if the figures reached down as far as the letter
    page.AddBlock(7, u"n=", {.size = 14});      // which a pixel more makes a tenth higher
    page.AddBlock(8, u"2009", {.size = 15.5, .width = 11 / 15.5});  // with the line below them
    PutIntoTable(page, 2);
    Run();
    for (int number = 1; number <= 8; ++number) {
        EXPECT_EQ(Paragraph(2, number).params.At(0).size, Paragraph(1, 2).params.At(0).size) << number;
    }
}

/// Where a pixel more or less would make some of them smaller than the others.
TEST_F(Synthesis, CellsOfARowAreOfOneSize) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const double size : {11.0, 11.0, 11.0, 11.0, 11.0, 11.0, 10.2, 9.7, 9.7}) {
        page.MoveTo(400 + 50 * (block / 3));
        page.AddBlock(++block, u"Foxes and dogs", {.size = size});
    }
    PutIntoTable(page, 3);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 2; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).size, Paragraph(1, 1).params.At(0).size) << number;
    }
}

/// Some fonts have figures that are as low as small letters.
TEST_F(Synthesis, PricesAreAsLargeAsWhatTheyStandBeside) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.MoveTo(400);
    page.AddBlock(2, u"Rillettes of pike", {.right = 300});
    page.MoveTo(400 + 11 - 7.6);
    page.AddBlock(3, u"11,00", {.size = 7.6, .left = 400});
    Run();
    EXPECT_EQ(Paragraph(1, 3).params.At(0).size, Paragraph(1, 2).params.At(0).size);
}

/// As on bills, whose sums are larger than what they are made up of.
TEST_F(Synthesis, FiguresAreAsLargeAsSmallerRowsOfTheirTable) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const double size : {12, 9, 12, 9}) {
        page.AddBlock(++block, u"Sand and cement", {.size = size});
        page.AddBlock(++block, u"8.60", {.size = size});
    }
    PutIntoTable(page, 2);
    page.AddBlock(++block, Body);
    Run();
    for (const int number : {2, 4, 6, 8}) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).size, Paragraph(1, number - 1).params.At(0).size) << number;
    }
    EXPECT_LT(Paragraph(1, 4).params.At(0).size, Paragraph(1, 2).params.At(0).size);
}

TEST_F(Synthesis, AlignsTheNumbersOfAColumnAlike) {
    for (const double right : {132, 122}) {  // at the edge of their cells, and with more room there than at the left
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        const Tests::CSetting setting{.alignment = EAlignment::Right, .left = 72, .right = right};
        page.AddBlock(1, u"1,234,567", setting);
        page.AddBlock(2, u"12", setting);
        page.AddBlock(3, u"999", setting);
        // The head begins where the longest one does.
        const int32_t begin = page.texts->GetRecognizedText(IdOf(1))->chars.front().rect.left;
        page.AddBlock(4, u"No.", {.left = begin * 72.0 / page.resolution});
        PutIntoTable(page, 1);
        Run();
        for (int number = 1; number <= 3; ++number) {
            EXPECT_EQ(Paragraph(1, number).format.alignment, EAlignment::Right) << right;
        }
        EXPECT_EQ(Paragraph(1, 4).format.alignment, EAlignment::Left) << right;
    }
}

TEST_F(Synthesis, AlignsNamesAtTheLeftWhateverDotsAreBehindThem) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Harbour . . . . . . . . . . . . .", {.alignment = EAlignment::Right, .left = 72, .right = 232});
    page.AddBlock(2, u"Old Town . . . . . . . . . . . .", {.alignment = EAlignment::Right, .left = 72, .right = 232});
    page.AddBlock(3, u"Lighthouses and their keepers", {.alignment = EAlignment::Right, .left = 72, .right = 232});
    PutIntoTable(page, 1);
    Run();
    EXPECT_EQ(Paragraph(1, 3).format.alignment, EAlignment::Left);
}

/// Where the edges of a cell leave more room at one side, their middles are not that of the cell.
TEST_F(Synthesis, AlignsLinesOfCellsThatOnlyHaveTheirMiddlesTogether) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Open all days\nfrom May until\nJune",
                  {.size = 6, .alignment = EAlignment::Center, .left = 72, .right = 122});
    for (const int number : {2, 3, 4}) {
        page.AddBlock(number, u"Open all days\nfrom May until\nJune", {.size = 6, .left = 74});
    }
    PutIntoTable(page, 1);
    Run();
    EXPECT_EQ(Paragraph(1, 1).format.alignment, EAlignment::Center);
    EXPECT_EQ(Paragraph(1, 2).format.alignment, EAlignment::Left);
}

/// The longest of them reaches further than a line that stands alone at the right.
TEST_F(Synthesis, AlignsLinesThatEndBelowEachOther) {
    Tests::CComposedPage& page = document->AddPage();
    const Tests::CSetting setting{.alignment = EAlignment::Right, .left = 72, .right = 523};
    page.BeginBlock(1);
    page.AddParagraph(u"Open in the afternoon, also on Sundays and in the holidays of schools.", setting);
    page.AddParagraph(u"Closed on Mondays.", setting);
    page.EndBlock();
    Run();
    for (const int place : {0, 1}) {
        EXPECT_EQ(Paragraph(1, 1, place).format.alignment, EAlignment::Right);
    }
}

TEST_F(Synthesis, AlignsTextsThatOnlyEndTogether) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"The harbour is open\nfrom the first of May until the end of September\nfor all boats.",
                  {.alignment = EAlignment::Right, .right = 523});
    Run();
    EXPECT_EQ(Paragraph(1, 1).format.alignment, EAlignment::Right);
}

TEST_F(Synthesis, NotesWhoseSignsHangAreNotSetFromTheRight) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"\u2020We go out at six\nWe go out at six\nWe go out at six",
                  {.alignment = EAlignment::Right, .right = 523});
    Run();
    EXPECT_EQ(Paragraph(1, 1).format.alignment, EAlignment::Left);
    EXPECT_LT(Paragraph(1, 1).format.firstLineIndent, 0);
}

/// Their column is narrower than that of the page, where a picture stands beside them.
TEST_F(Synthesis, TellsRunningTextsFromThoseThatOnlyEndTogether) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1,
                  u"The harbour is open from the first of May until the end of September for all boats that come in "
                  u"from the sea, and for those of the town. Nobody has to pay for the first night, but all others "
                  u"cost as much as a meal in the inn, which is open then, too, as long as boats come in there.");
    const Tests::CSetting beside{.alignment = EAlignment::Right, .left = 300};
    page.AddBlock(2, u"We go out at six\nWe go out at six\nWe go out at six\nWe go out at six", beside);
    page.AddBlock(3, u"All boats go out with the first light, the lit-\ntle ones a bit later", beside);
    page.AddBlock(4, u"All boats go out with the first light\nthe small ones later\nand we stay", beside);
    Run();
    EXPECT_EQ(Paragraph(1, 2).format.alignment, EAlignment::Left);
    EXPECT_EQ(Paragraph(1, 3).format.alignment, EAlignment::Left);
    EXPECT_EQ(Paragraph(1, 4).format.alignment, EAlignment::Right);
}

/// Of which the longer one begins near the edge of its column.
TEST_F(Synthesis, AlignsLabelsOfTwoLinesAsThoseAround) {
    Tests::CComposedPage& page = document->AddPage();
    const Tests::CSetting setting{.alignment = EAlignment::Right, .left = 72, .right = 222};
    page.BeginBlock(1);
    page.AddParagraph(u"Date", setting);
    page.AddParagraph(u"Name and town of the\nschool", setting);
    page.AddParagraph(u"Subjects", setting);
    page.EndBlock();
    page.AddBlock(2, u"From the first of May until the end of September, every day.\nThe harbour is open then.",
                  {.left = 240});
    Run();
    EXPECT_EQ(Paragraph(1, 1, 1).format.alignment, EAlignment::Right);
    EXPECT_EQ(Paragraph(1, 2).format.alignment, EAlignment::Left);
}

/// Its middle is below them, too.
TEST_F(Synthesis, AlignsColumnsWhateverStandsInThoseFurtherToTheLeft) {
    constexpr VObj::CUnicodeStringView lines =
        u"The harbour is open every day\nfrom the first of May until\nthe end of "
        u"September for all\nboats that come here.";
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, lines, {.left = 200, .right = 360});
    page.AddBlock(2, lines, {.left = 200, .right = 360});
    page.AddBlock(3, lines, {.left = 270, .right = 430});
    Run();
    EXPECT_EQ(Paragraph(1, 3).format.alignment, EAlignment::Left);
}

TEST_F(Synthesis, AlignsSingleLinesBetweenTheMargins) {
    Tests::CComposedPage& page = document->AddPage();
    const auto add = [&](int number, VObj::CUnicodeStringView text, EAlignment alignment) {
        page.AddBlock(number, text, {.alignment = alignment, .left = 72, .right = 523});
    };
    add(1, u"The Copper Fox", EAlignment::Center);
    add(2, u"9 Hillcrest Avenue\nExeter", EAlignment::Right);
    add(3, u"Dear Mrs Fox, we thank you for the long letter that came today.", EAlignment::Left);
    add(4, u"Exeter, 30 June", EAlignment::Right);
    page.AddBlock(5, u"Telephone", {.left = 300});
    Run();
    const EAlignment expected[] = {EAlignment::Center, EAlignment::Right, EAlignment::Left, EAlignment::Right,
                                   EAlignment::Left};
    for (int number = 1; number <= 5; ++number) {
        EXPECT_EQ(Paragraph(1, number).format.alignment, expected[number - 1]) << number;
    }
}

TEST_F(Synthesis, AlignsLinesThatBeginBelowEachOtherWhereverTheyEnd) {
    constexpr VObj::CUnicodeStringView longest = u"Institute for Birds";
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, VObj::CUnicodeString(longest) + u"\nHaarlem", {.left = 523 - WidthOf(longest), .right = 523});
    page.AddBlock(2, u"Dear Mrs Fox, we thank you for the long letter that came today.", {.left = 72, .right = 523});
    Run();
    EXPECT_EQ(Paragraph(1, 1).format.alignment, EAlignment::Left);
}

/// Also where they stand in the middle of their column by chance.
TEST_F(Synthesis, AlignsLinesBelowTheTextOfAnItemWithIt) {
    constexpr VObj::CUnicodeStringView line = u"All boats go out then, also the little ones.";
    const double left = (72 + 523 - WidthOf(line)) / 2;
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    page.AddParagraph(Body, {.right = 523});
    page.AddParagraph(u"1. Open the harbour.", {.left = left - WidthOf(u"1. ")});
    page.AddParagraph(line, {.left = left});
    page.EndBlock();
    Run();
    EXPECT_EQ(Paragraph(1, 1, 2).format.alignment, EAlignment::Left);
}

TEST_F(Synthesis, MakesLettersNoLargerThanTheirWordsAreWide) {
    const auto sizeOf = [&](double width) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        for (int block = 1; block <= 4; ++block) {
            page.AddBlock(block, Body, {.width = width});
        }
        Run();
        return Paragraph(1, 1).params.At(0).size;
    };
    EXPECT_EQ(sizeOf(1), 220);
    EXPECT_EQ(sizeOf(0.92), 210);
    EXPECT_EQ(sizeOf(0.7), 220);  // another font
}

/// Letters are wider and bolder than these are high where their line touches what is drawn beside it.
TEST_F(Synthesis, LinesAreAsLargeAsTheirSistersWhereverTheySeemHigher) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    for (const double seen : {1.0, 1.0, 1.7, 1.0, 1.0}) {
        page.AddParagraph(u"Link to a page about foxes", {.size = 11 * seen, .width = 1 / seen, .weight = 1 / seen});
    }
    page.AddParagraph(u"Of their friends", {.size = 18});
    page.EndBlock();
    Run();
    EXPECT_EQ(Paragraph(1, 1, 2).params.At(0).size, 220);
    EXPECT_EQ(Paragraph(1, 1, 5).params.At(0).size, 360);
}

/// As in the small print of an address, where a pixel is a tenth of a letter.
TEST_F(Synthesis, ShortLinesOfATextAreEquallyLargeWherePixelsDontTell) {
    for (const auto& [size, isSame] : {std::pair(4.6, true), std::pair(4.0, false)}) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        page.BeginBlock(1);
        page.AddParagraph(u"The foxes of the town of Haarlem", {.size = 5});
        page.AddParagraph(u"Long Lane, near the lake", {.size = size});
        page.EndBlock();
        page.AddBlock(2, Body);
        Run();
        EXPECT_EQ(Paragraph(1, 1, 0).params.At(0).size == Paragraph(1, 1, 1).params.At(0).size, isSame) << size;
    }
}

TEST_F(Synthesis, LettersOfWhichPartsAreWornAwayAreAsLargeAsTheirCapitals) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"The Hens Have Counted It", {.size = 11, .smallHeight = 0.1});
    Run();
    EXPECT_NEAR(Paragraph(1, 1).params.At(0).size, 220, 20);
}

TEST_F(Synthesis, ShortLinesStayAsLargeAsALongerOneOfTheirText) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    page.AddParagraph(Body, {.size = 5.3});
    page.AddParagraph(u"The foxes of the town of Haarlem and all their friends", {.size = 5.8});
    page.AddParagraph(u"Long Lane, near the lake", {.size = 5.8});
    page.EndBlock();
    Run();
    EXPECT_EQ(Paragraph(1, 1, 1).params.At(0).size, Paragraph(1, 1, 2).params.At(0).size);
}

TEST_F(Synthesis, HeadingsAsWideAsOthersAreAsLarge) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const double seen : {1.0, 1.17, 1.0}) {
        page.AddBlock(++block, u"Where the foxes of the town live",
                      {.size = 14 * seen, .isBold = true, .width = 1 / seen});
        page.AddBlock(++block, Body);
    }
    Run();
    EXPECT_EQ(Paragraph(1, 3).params.At(0).size, Paragraph(1, 1).params.At(0).size);
}

TEST_F(Synthesis, BoldLettersAreAsLargeAsOthersThatAreNearlySo) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Where foxes live", {.size = 11.3, .isBold = true});
    page.AddBlock(2, Body);
    page.AddBlock(3, u"Of their friends", {.size = 12.5, .isBold = true});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).size, Paragraph(1, 2).params.At(0).size);
    EXPECT_GT(Paragraph(1, 3).params.At(0).size, Paragraph(1, 2).params.At(0).size);
}

/// Each row has the weights of its cells, and whether they are bold.
TEST_F(Synthesis, FiguresInTablesAreAsBoldAsTheirRow) {
    Tests::CComposedPage& page = document->AddPage();
    constexpr std::pair<std::array<double, 4>, bool> rows[] = {
        {{1.7, 1.2, 1.6, 1.6}, true}, {{1, 1, 1, 1.2}, false}, {{1, 1, 1.6, 1}, false}, {{1, 1, 1, 1}, false}};
    int block = 0;
    for (const auto& [weights, isBold] : rows) {
        for (const double weight : weights) {
            const bool isName = block % 4 == 0;
            page.MoveTo(400 + 50 * (block / 4));
            page.AddBlock(++block, isName ? u"Foxes and dogs" : u"2007", {.weight = weight});
        }
    }
    PutIntoTable(page, 4);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 1; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, rows[(number - 1) / 4].second) << number;
    }
}

/// Though most of them are bold, and hardly thicker than figures of some faces are where all are plain.
TEST_F(Synthesis, FiguresOfBoldRowsAreBold) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const double weight : {1.45, 1.0, 1.45, 1.45}) {
        page.MoveTo(400 + 50 * (block / 4));
        page.AddBlock(++block, u"Foxes and dogs", {.weight = weight});
        for (int i = 0; i < 3; ++i) {
            page.AddBlock(++block, u"62,567,000", {.weight = weight});
        }
    }
    PutIntoTable(page, 4);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 1; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, (number - 1) / 4 != 1) << number;
    }
}

/// Two digits don't tell whether they are bold, nor do the name and the sum of their column.
TEST_F(Synthesis, ShortFiguresInTablesLookLikeMostOthers) {
    Tests::CComposedPage& page = document->AddPage();
    constexpr std::array<const char16_t*, 4> rows[] = {{u"Foxes", u"2016", u"2017", u"2018"},
                                                       {u"87", u"76", u"76", u"81"},
                                                       {u"79", u"94", u"79", u"77"},
                                                       {u"Total", u"2340", u"2312", u"1892"}};
    const auto isBold = [&](int row) { return row == 0 || row + 1 == std::ssize(rows); };
    int block = 0;
    for (int row = 0; row < std::ssize(rows); ++row) {
        page.MoveTo(400 + 50 * row);
        for (const char16_t* const text : rows[row]) {
            page.AddBlock(++block, text, {.weight = isBold(row) ? 2.2 : 1.0});
        }
    }
    PutIntoTable(page, 4);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 1; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, isBold((number - 1) / 4)) << number;
    }
}

TEST_F(Synthesis, ABoldTextDoesNotMakeTheFiguresOfItsRowBold) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const double weight : {1.0, 1.0, 2.2}) {
        page.MoveTo(400 + 50 * (block / 4));
        page.AddBlock(++block, u"5");
        page.AddBlock(++block, u"Transport and mounting", {.weight = weight});
        page.AddBlock(++block, u"650.00");
        page.AddBlock(++block, u"650.00");
    }
    PutIntoTable(page, 4);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 9; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, number == 10) << number;
    }
}

/// As on scans where some of them are hardly bolder than the cells below, whatever a table above them has.
TEST_F(Synthesis, NamesOfColumnsAreBoldTogether) {
    Tests::CComposedPage& page = document->AddPage();
    page.MoveTo(300);
    page.AddBlock(20, u"Foxes and dogs");
    PutIntoTable(page, 1);
    int block = 0;
    for (const double weight : {1.6, 1.25, 1.3, 1.0, 1.0, 1.0, 1.0, 1.0, 1.0, 1.0, 1.0, 1.0}) {
        page.MoveTo(400 + 50 * (block / 3));
        page.AddBlock(++block, u"Foxes and dogs", {.weight = weight});
    }
    PutIntoTable(page, 3, 1);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 1; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, number <= 3) << number;
    }
}

TEST_F(Synthesis, NamesOfColumnsAreBoldAboveFewOtherCells) {
    for (const auto* const below : {u"Foxes and dogs", u"1"}) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        int block = 0;
        for (const double weight : {1.45, 1.45, 1.45, 1.0, 1.0, 1.0}) {
            page.MoveTo(400 + 50 * (block / 3));
            page.AddBlock(block + 1, block < 3 ? u"Foxes and dogs" : below, {.weight = weight});
            ++block;
        }
        PutIntoTable(page, 3);
        page.AddBlock(block + 1, Body);
        Run();
        for (int number = 1; number <= block; ++number) {
            EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, number <= 3) << number;
        }
    }
}

/// Also of a single word, and whatever the strokes seem to be.
TEST_F(Synthesis, WordsLookAsANetworkHasToldIt) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"*Keywords* foxes that _jump_ over *dogs* and run", {.isTold = true});
    page.AddBlock(2, u"A heading of foxes", {.isBold = true, .hasSerifs = false, .isTold = true});
    page.AddBlock(3, u"foxes typed by dogs", {.pitch = 0.6, .isTold = true});
    page.AddBlock(4, Body, {.isTold = true});
    Run();
    const auto getMarked = [&](int block, bool CCharParams::*look) {
        VObj::CUnicodeString marked;
        const TextLayout::CParagraph& paragraph = Paragraph(1, block);
        for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
            marked += paragraph.params.At(i).*look ? paragraph.text[static_cast<std::size_t>(i)] : u'.';
        }
        return marked;
    };
    EXPECT_EQ(getMarked(1, &CCharParams::isBold), u"Keywords......................dogs........");
    EXPECT_EQ(getMarked(1, &CCharParams::isItalic), u"....................jump..................");
    EXPECT_EQ(getMarked(2, &CCharParams::isBold), u"A heading of foxes");
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, u"Times New Roman");
    EXPECT_EQ(Paragraph(1, 2).params.At(0).fontName, u"Arial");
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, u"Courier New");
}

/// As the last of several sums that stand side by side with their names.
TEST_F(Synthesis, FiguresAreBoldBesideTheirBoldName) {
    constexpr std::array texts{u"Days of holiday left", u"100,570.39", u"Net pay", u"1,570.39"};
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const double weight : {1.0, 1.0, 1.5}) {
        for (std::size_t i = 0; i < texts.size(); ++i) {
            page.MoveTo(400 + 50 * (block / 4));
            page.AddBlock(++block, texts[i], {.weight = i < 2 ? 1 : weight});
        }
    }
    PutIntoTable(page, 4);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 1; number <= block; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, number > 10) << number;
    }
}

/// A sign stands higher than the figures of its row, and two letters don't tell whether they are bold.
TEST_F(Synthesis, SignsAndShortWordsInTablesLookLikeOthers) {
    struct CRow {
        std::array<const char16_t*, 4> texts;
        std::array<double, 4> weights;
    };
    constexpr CRow rows[] = {{{u"Did you eat well?", u"yes", u"no", u"what was it"}, {1, 1.7, 1.7, 1}},
                             {{u"Did you sleep well?", u"yes", u"no", u"7"}, {1, 1.7, 1.7, 1}},
                             {{u"Did you read a book?", u"yes", u"no", u"1"}, {1, 1.7, 1.7, 1}},
                             {{u"Foxes and dogs", u"-", u"700", u"%"}, {1, 1, 1, 1}}};
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const CRow& row : rows) {
        const double top = 400 + 50 * (block / 4);
        for (std::size_t i = 0; i < 4; ++i) {
            page.MoveTo(VObj::CUnicodeStringView(row.texts[i]) == u"-" ? top - 4 : top);
            page.AddBlock(++block, row.texts[i], {.size = 9, .weight = row.weights[i]});
        }
    }
    PutIntoTable(page, 4);
    page.AddBlock(block + 1, Body);
    Run();
    for (int number = 1; number <= block; ++number) {
        const bool canBeEither = number == 8 || number == 12;
        const bool isBold = number < 13 && (number % 4 == 2 || number % 4 == 3);
        EXPECT_TRUE(canBeEither || Paragraph(1, number).params.At(0).isBold == isBold) << number;
        EXPECT_EQ(Paragraph(1, number).params.At(0).size, Paragraph(1, 1).params.At(0).size) << number;
    }
}

/// As where the lines of a table touch some of its words.
TEST_F(Synthesis, WordsInTablesLookLikeThoseBesideThem) {
    struct CRow {
        std::array<double, 4> weights;
        bool isBold;
    };
    constexpr CRow rows[] = {
        {{1.3, 1.4, 1.55, 1.4}, true}, {{1, 1, 1.25, 1}, false}, {{1, 1, 1, 1}, false}, {{1, 1, 1, 1}, false}};
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const CRow& row : rows) {
        const double top = 400 + 50 * (block / 4);
        for (const double weight : row.weights) {
            page.MoveTo(top);
            const bool hasSerifs = block == 9;  // too few letters to tell another face than that of the page
            page.AddBlock(++block, hasSerifs ? u"still ill lilt" : u"Waken",
                          {.hasSerifs = hasSerifs, .weight = weight, .hasFeet = true});
        }
    }
    PutIntoTable(page, 4);
    page.AddBlock(block + 1, Body, {.hasSerifs = false});
    Run();
    for (int number = 1; number <= block; ++number) {
        const CCharParams look = Paragraph(1, number).params.At(0);
        EXPECT_EQ(look.isBold, rows[(number - 1) / 4].isBold) << number;
        EXPECT_EQ(look.fontName, Paragraph(1, block + 1).params.At(0).fontName) << number;
    }
}

/// As those of an address above a letter: their strokes are thicker than those of letters with serifs.
TEST_F(Synthesis, LettersWithoutSerifsAreNotBoldForTheirFace) {
    for (const auto& [weight, isBold] : {std::pair(1.25, false), std::pair(1.7, true)}) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, u"The foxes, Long Lane, Haarlem",
                      {.hasSerifs = false, .smallHeight = 0.5, .weight = weight, .hasFeet = true});
        page.AddBlock(2, Body, {.hasFeet = true});
        page.AddBlock(3, Body, {.hasFeet = true});
        Run();
        EXPECT_EQ(Paragraph(1, 1).params.At(0).isBold, isBold) << weight;
    }
}

/// In a light face, whose bold letters are hardly thicker than the plain ones of others.
TEST_F(Synthesis, MostLettersMayBeBold) {
    Tests::CComposedPage& page = document->AddPage();
    for (int number = 1; number <= 4; ++number) {
        page.AddBlock(number, Body, {.isBold = number < 4, .weight = 0.8});
    }
    Run();
    for (int number = 1; number <= 4; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, number < 4) << number;
    }
}

/// As on scans of printed reports: plain letters are as thick there as bold ones elsewhere.
TEST_F(Synthesis, TextsWithMuchInkAreNotBold) {
    Tests::CComposedPage& page = document->AddPage();
    for (int number = 1; number <= 4; ++number) {
        page.AddBlock(number, number == 1 ? u"Of their habits" : Body, {.isBold = number == 1, .weight = 1.5});
    }
    Run();
    for (int number = 1; number <= 4; ++number) {
        EXPECT_EQ(Paragraph(1, number).params.At(0).isBold, number == 1) << number;
    }
}

/// As on scans of faces whose bold letters are hardly thicker than the plain ones of others.
TEST_F(Synthesis, HeadingsMayBeHardlyBold) {
    for (const auto& [size, weight] : {std::pair(11.0, 1.25), std::pair(14.0, 1.13)}) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        int block = 0;
        for (const char16_t* const heading : {u"Where foxes live", u"Of their friends"}) {
            page.AddBlock(++block, heading, {.size = size, .weight = weight});
            page.AddBlock(++block, Body);
        }
        page.AddBlock(++block, u"Written by a friend of theirs", {.size = size, .weight = 1.05});
        page.AddBlock(++block, Body);
        Run();
        for (int number = 1; number <= block; ++number) {
            const CParagraph paragraph = Paragraph(1, number);
            EXPECT_EQ(paragraph.params.At(0).isBold, number == 1 || number == 3) << size << ' ' << number;
            EXPECT_EQ(paragraph.params.GetRuns().size(), 1) << size << ' ' << number;
        }
    }
}

/// The strokes of one title may have lost ink, and a few letters of another may pass for those of other titles.
TEST_F(Synthesis, TitlesLookLikeOthersOfTheirFace) {
    constexpr struct {
        const char16_t* text;
        bool hasSerifs;
        double weight;
    } titles[] = {{u"Where our friends have met in the last summer", true, 1},
                  {u"Where our friends have met in the last winter", false, 1.4},
                  {u"Where our friends will meet in the next autumn", false, 1.4},
                  {u"Notes of our friends", true, 1},
                  {u"Where our friends have met in the last autumn", true, 0.66}};
    Tests::CComposedPage& page = document->AddPage();
    int block = 0;
    for (const auto& [text, hasSerifs, weight] : titles) {
        page.AddBlock(++block, text,
                      {.isBold = true,
                       .hasSerifs = hasSerifs,
                       .width = hasSerifs ? 0.8 : 0.9,
                       .weight = weight,
                       .boldWeight = 0.24,
                       .hasFeet = true});
        page.AddBlock(++block, Body, {.hasFeet = true});
    }
    Run();
    block = 1;
    for (const auto& [text, hasSerifs, weight] : titles) {
        const CCharParams look = Paragraph(1, block).params.At(0);
        EXPECT_EQ(look.fontName, hasSerifs ? u"Times New Roman" : u"Arial") << block;
        EXPECT_TRUE(look.isBold) << block;
        block += 2;
    }
}

/// As in forms, whose labels have thinner strokes than the headings.
TEST_F(Synthesis, LabelsMayBeBoldAgainstTextsOfTheirSize) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.BeginBlock(2);
    for (const auto* const label : {u"To be paid to", u"To be paid by", u"Further words"}) {
        page.AddParagraph(label, {.size = 8, .weight = 1.28});
        page.AddParagraph(u"Anna Miller", {.size = 8, .weight = 0.98});
        page.AddParagraph(u"12 Mill Lane", {.size = 8});
    }
    page.EndBlock();
    Run();
    for (std::size_t line = 0; line < 9; ++line) {
        EXPECT_EQ(Paragraph(1, 2, line).params.At(0).isBold, line % 3 == 0) << line;
    }
}

/// Bold letters are wider than plain ones.
TEST_F(Synthesis, KeepsPapersBoldThatHaveNoOtherLetters) {
    document->AddPage().AddBlock(1, Body, {.isBold = true, .width = 1.08});
    Run();
    EXPECT_TRUE(Paragraph(1, 1).params.At(0).isBold);
}

/// Ink that copies add makes letters thicker and wider, but doesn't change their widths against each other.
TEST_F(Synthesis, CopiesWithMuchInkAreNotBold) {
    document->AddPage().AddBlock(1, Body, {.isBold = true, .width = 1.08, .widths = WidthsOfSerif, .hasFeet = true});
    Run();
    EXPECT_FALSE(Paragraph(1, 1).params.At(0).isBold);
}

/// Copying thickens large strokes by no more ink than small ones.
TEST_F(Synthesis, TitlesOfCopiesWithMuchInkStayBold) {
    for (const bool isBold : {true, false}) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, u"Where foxes live",
                      {.size = 24, .isBold = isBold, .weight = isBold ? 1.165 : 1.23, .boldWeight = 0.18});
        page.AddBlock(2, Body, {.weight = 1.5});
        page.AddBlock(3, Body, {.weight = 1.5});
        Run();
        EXPECT_EQ(Paragraph(1, 1).params.At(0).isBold, isBold);
        EXPECT_FALSE(Paragraph(1, 2).params.At(0).isBold);
    }
}

TEST_F(Synthesis, WordsOfWornPapersAreNotBoldAtRandom) {
    for (const Tests::CSetting& setting : {Tests::CSetting{.wear = 0.35}, Tests::CSetting{.pitch = 0.6, .wear = 0.6}}) {
        document->pages.clear();
        document->AddPage().AddBlock(1, Body, setting);
        Run();
        const CParagraph paragraph = Paragraph(1, 1);
        for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
            EXPECT_FALSE(paragraph.params.At(i).isBold) << i;
        }
    }
}

/// A pixel more makes the strokes of one or two letters much thicker.
TEST_F(Synthesis, TheShortestWordsInASentenceAreNotBoldAtRandom) {
    document->AddPage().AddBlock(1, u"They were told *as a* test that foxes live behind the village hall.",
                                 {.boldWeight = 0.23});
    Run();
    EXPECT_FALSE(Paragraph(1, 1).params.At(15).isBold);
}

/// Though only some of them stand above longer texts, against which one sees it.
TEST_F(Synthesis, HeadingsNumberedAlikeAreBoldTogether) {
    Tests::CComposedPage& page = document->AddPage();
    int block = 1;
    for (const VObj::CUnicodeStringView heading :
         {u"1. Purpose of the club", u"2. Members of the club", u"3. Friends of the club", u"4. Foxes and the club"}) {
        page.AddBlock(block, heading, {.isBold = true, .boldWeight = 0.157});
        page.AddBlock(block + 1, block == 3 ? u"All who live in the village." : Body);
        block += 2;
    }
    Run();
    for (const int heading : {1, 3, 5, 7}) {
        EXPECT_TRUE(Paragraph(1, heading).params.At(4).isBold) << heading;
        EXPECT_FALSE(Paragraph(1, heading + 1).params.At(4).isBold) << heading;
    }
}

TEST_F(Synthesis, KeepsShortNamesBeforeColonsBold) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.AddBlock(2, u"*FBI:* all of the foxes that live behind the village hall were fed.", {.boldWeight = 0.187});
    Run();
    const CParagraph paragraph = Paragraph(1, 2);
    EXPECT_TRUE(paragraph.params.At(0).isBold);
    EXPECT_FALSE(paragraph.params.At(8).isBold);
}

TEST_F(Synthesis, ALetterBehindTheColonOfABoldNameIsNotBold) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.AddBlock(2, u"*Present: B.* Smart and all of the foxes that live behind the village hall");
    Run();
    const CParagraph paragraph = Paragraph(1, 2);
    EXPECT_TRUE(paragraph.params.At(0).isBold);
    EXPECT_FALSE(paragraph.params.At(9).isBold);
}

TEST_F(Synthesis, CapitalsInASentenceAreNotBoldForTheirThickerStrokes) {
    const Tests::CSetting setting{.boldWeight = 0.17, .hasFeet = true};
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body, setting);
    page.AddBlock(2, u"*Tempo* may be given as beats for each minute that a bar of the song takes.", setting);
    page.AddBlock(3, u"*TEMPO* may be given as beats for each minute that a bar of the song takes.", setting);
    Run();
    EXPECT_TRUE(Paragraph(1, 2).params.At(0).isBold);
    EXPECT_FALSE(Paragraph(1, 3).params.At(0).isBold);
}

TEST_F(Synthesis, BeginningsOfWornTextsStayBoldWhereAllTheirWordsStandOut) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.AddBlock(2, u"*Anything wrong?* Call the foxes that live behind the village hall on any day but Sunday",
                  {.wear = 0.25});
    Run();
    EXPECT_TRUE(Paragraph(1, 2).params.At(0).isBold);
    EXPECT_FALSE(Paragraph(1, 2).params.At(18).isBold);
}

TEST_F(Synthesis, FindsAShortBoldWordInASentence) {
    document->AddPage().AddBlock(1, u"Please do *not* feed the foxes that live behind the village hall.");
    Run();
    const CParagraph paragraph = Paragraph(1, 1);
    for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
        EXPECT_EQ(paragraph.params.At(i).isBold, i >= 10 && i < 13) << i;
    }
}

TEST_F(Synthesis, ShortWordsAreBoldWhereTheTextBeforeBeginsSo) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    page.AddParagraph(u"*Where?* In the hall behind the old church");
    page.AddParagraph(u"*By?* The third of March, when we order the cake");
    page.AddParagraph(u"By the way, there will be music and dancing");
    page.EndBlock();
    Run();
    EXPECT_TRUE(Paragraph(1, 1, 1).params.At(0).isBold);
    EXPECT_FALSE(Paragraph(1, 1, 1).params.At(4).isBold);
    EXPECT_FALSE(Paragraph(1, 1, 2).params.At(0).isBold);
}

TEST_F(Synthesis, LabelsBeforeTextsMayBeHardlyBold) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.AddBlock(2, u"*Keywords* clocks, towers, bells, and whoever mends them in the village", {.boldWeight = 0.17});
    Run();
    EXPECT_TRUE(Paragraph(1, 2).params.At(7).isBold);
    EXPECT_FALSE(Paragraph(1, 2).params.At(9).isBold);
}

TEST_F(Synthesis, FindsBoldAndItalicWords) {
    AddChapter(u"Where foxes live");
    Run();
    const CParagraph paragraph = Paragraph(1, 3, 2);
    VObj::CUnicodeString looks;
    for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
        const CCharParams letter = paragraph.params.At(i);
        looks += letter.isBold ? u'b' : letter.isItalic ? u'i' : u' ';
        const auto style = document->data->GetStyles()->FindCharacterStyle(letter.style);
        EXPECT_EQ(style->params.isBold, letter.isBold);
        EXPECT_EQ(style->params.isItalic, letter.isItalic);
        EXPECT_EQ(style->paragraphStyle, DefaultStyleId);
    }
    const auto lookOf = [&](VObj::CUnicodeStringView word) {
        const std::size_t begin = paragraph.text.find(word);
        return looks.substr(begin, word.size() + 1);
    };
    EXPECT_EQ(lookOf(u"strong fox"), u"bbbbbbbbbb ");
    EXPECT_EQ(lookOf(u"faster than others"), u"iiiiiiiiiiiiiiiiii ");
    EXPECT_EQ(lookOf(u"hunters"), u"bbbbbbb ");
    EXPECT_EQ(std::ranges::count(looks, u' '), paragraph.GetLength() - 35);
    const auto note = static_cast<int32_t>(paragraph.text.find(u'1'));
    EXPECT_TRUE(paragraph.params.At(note).isSuperscript);
    EXPECT_EQ(paragraph.params.At(note).size, paragraph.params.At(note - 1).size);
    EXPECT_FALSE(paragraph.params.At(note - 1).isSuperscript || paragraph.params.At(note + 1).isSuperscript);

    for (const auto& block : Page(1).layout->root->children) {
        VObj::As<DocumentProcessing::ITextBlock>(block)->recognizerParams.flags = {
            Recognizer::TRecognizerFlag::ProhibitItalic, Recognizer::TRecognizerFlag::ProhibitSuperscript};
    }
    Run();
    const CParagraph plain = Paragraph(1, 3, 2);
    EXPECT_FALSE(plain.params.At(note).isSuperscript);
    EXPECT_FALSE(plain.params.At(static_cast<int32_t>(plain.text.find(u"faster"))).isItalic);
}

TEST_F(Synthesis, TellsTheMarkOfANoteFromTheYearBeforeIt) {
    document->AddPage().AddBlock(1, u"Foxes were counted in the fall of 2002^37^ and again in the spring.");
    Run();
    const CParagraph paragraph = Paragraph(1, 1);
    const auto year = static_cast<int32_t>(paragraph.text.find(u"2002"));
    for (int32_t i = 0; i < 6; ++i) {
        EXPECT_EQ(paragraph.params.At(year + i).isSuperscript, i >= 4) << i;
    }
}

TEST_F(Synthesis, ContentsArentTypedForTheirLeaders) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    for (const VObj::CUnicodeStringView title :
         {u"Links", u"Outlines", u"Contents", u"Floats", u"Images", u"Colours"}) {
        page.AddParagraph(VObj::CUnicodeString(title) + VObj::CUnicodeString(60, u'.') + u" 4");
    }
    page.EndBlock();
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, u"Times New Roman");
}

/// Letters of some italics lean further than the others do, and those of some only a little.
TEST_F(Synthesis, ItalicsMayLeanLittleOrFar) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.AddBlock(2, u"_The health sector will account for almost half of it_", {.slant = 18});
    page.AddBlock(3, u"Each _norm_ sender waits until another _norm_ sender is ready", {.slant = 6});
    page.AddBlock(4, u"Each _norm_ sender waits until another norm sender is ready", {.slant = 6});
    Run();
    const auto isItalic = [&](int32_t block, VObj::CUnicodeStringView word) {
        const CParagraph paragraph = Paragraph(1, block);
        return paragraph.params.At(static_cast<int32_t>(paragraph.text.find(word))).isItalic;
    };
    EXPECT_TRUE(isItalic(2, u"health"));
    EXPECT_TRUE(isItalic(3, u"norm"));
    EXPECT_FALSE(isItalic(3, u"sender"));
    EXPECT_FALSE(isItalic(4, u"norm"));
}

/// Many lean a little there, so that some do further by chance.
TEST_F(Synthesis, LettersOfWornPapersAreNotItalicAtRandom) {
    for (const int32_t usualSlant : {0, 4}) {
        document->pages.clear();
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, u"Then _all of the foxes that live behind the village hall_ were fed.", {.slant = usualSlant});
        page.AddBlock(2, u"They all know the _British_ law, which says what is told to others.", {.slant = 8});
        page.AddBlock(3, u"_Notes of our friends_", {.slant = 8});
        page.AddBlock(4, u"_Notes of our friends_", {.slant = 12});
        Run();
        const CParagraph mixed = Paragraph(1, 2);
        EXPECT_EQ(mixed.params.At(static_cast<int32_t>(mixed.text.find(u"British"))).isItalic, usualSlant == 0);
        EXPECT_EQ(Paragraph(1, 3).params.At(0).isItalic, usualSlant == 0);
        EXPECT_TRUE(Paragraph(1, 4).params.At(0).isItalic);
    }
}

/// Two or three letters that agree are enough, as in a name alone among others.
TEST_F(Synthesis, ShortNamesAloneMayBeItalic) {
    for (const int32_t slant : {10, 4}) {
        document->pages.clear();
        document->AddPage().AddBlock(1, u"They all know the _Clery_ law, which says what is told to others.",
                                     {.slant = slant});
        Run();
        const CParagraph paragraph = Paragraph(1, 1);
        EXPECT_EQ(paragraph.params.At(static_cast<int32_t>(paragraph.text.find(u"Clery"))).isItalic, slant > 4);
        EXPECT_FALSE(paragraph.params.At(static_cast<int32_t>(paragraph.text.find(u"law"))).isItalic);
    }
}

TEST_F(Synthesis, ItalicsEndWhereLettersStandUpright) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"This is what they asked in the same way: _Have you and your partner heard_ of it?");
    page.AddBlock(2, u"They counted eagles _(Haliaeetus leucocephalus),_ herons _(Ardea cinerea)_ and loons.");
    Run();
    const auto isItalic = [&](int32_t block, VObj::CUnicodeStringView word) {
        const CParagraph paragraph = Paragraph(1, block);
        return paragraph.params.At(static_cast<int32_t>(paragraph.text.find(word))).isItalic;
    };
    EXPECT_FALSE(isItalic(1, u"way:"));
    EXPECT_TRUE(isItalic(1, u"Have"));
    EXPECT_TRUE(isItalic(2, u"leucocephalus"));
    EXPECT_FALSE(isItalic(2, u"herons"));
    EXPECT_TRUE(isItalic(2, u"cinerea"));
}

/// As the marks of notes do beside a word, and the strokes of a "W" in it.
TEST_F(Synthesis, WordsThatOnlySeemToLeanAreNotItalic) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"The foxes of the north showed few differences_^35^_ between\nthe years that we have looked at.");
    page.AddBlock(2, u"Ask our friend _Wendy_ about the old power house and its _Water_");
    Run();
    for (const auto& [block, word] : {std::pair(1, u"differences"), std::pair(2, u"Wendy"), std::pair(2, u"Water")}) {
        const CParagraph paragraph = Paragraph(1, block);
        EXPECT_FALSE(paragraph.params.At(static_cast<int32_t>(paragraph.text.find(word))).isItalic) << block;
    }
}

TEST_F(Synthesis, UnderlinesWordsAndWhatIsBetween) {
    document->AddPage().AddBlock(1, u"Bring `your own` gloves");
    const auto findUnderlined = [&] {
        Run();
        const CParagraph paragraph = Paragraph(1, 1);
        VObj::CUnicodeString found;
        for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
            found += paragraph.params.At(i).isUnderlined ? paragraph.text.substr(static_cast<std::size_t>(i), 1) : u"";
        }
        return found;
    };
    EXPECT_EQ(findUnderlined(), u"your own");
    params.fontFormatting.Remove(TFontFormatting::UnderlineStrikeout);
    EXPECT_EQ(findUnderlined(), u"");
}

TEST_F(Synthesis, RaisesSmallLettersOfFiles) {
    auto& page = document->AddPage();
    page.AddBlock(1, u"The 3^rd^ of them, and what else is told about foxes here.");
    page.AddBlock(2, u"The red ones^[1][2][3]^ of them, and what else is told about foxes here.");
    const auto getRaised = [&](int32_t block, VObj::CUnicodeStringView letters, int32_t size) {
        const auto text = Tests::FindText(*Page(1).texts, block);
        CParagraph paragraph = *text->GetParagraphs().at(0);
        CCharParams font;
        font.fontName = u"Times New Roman";
        font.size = 240;
        CCharParams small = font;
        small.size = size;
        const auto begin = static_cast<int32_t>(paragraph.text.find(letters));
        const auto length = static_cast<int32_t>(letters.size());
        paragraph.params = {};
        paragraph.params.Append(begin, font);
        paragraph.params.Append(length, small);
        paragraph.params.Append(paragraph.GetLength() - begin - length, font);
        text->SetParagraphs({std::make_shared<const CParagraph>(std::move(paragraph))});
        text->SetHasFileFonts(true);
        Run();
        VObj::CUnicodeString found;
        const CParagraph written = Paragraph(1, block);
        for (int32_t i = 0; i < written.GetLength(); ++i) {
            found += written.params.At(i).isSuperscript ? written.text.substr(static_cast<std::size_t>(i), 1) : u"";
        }
        return found;
    };
    EXPECT_EQ(getRaised(1, u"rd", 140), u"rd");
    EXPECT_EQ(getRaised(1, u"rd", 240), u"");
    EXPECT_EQ(getRaised(2, u"[1][2][3]", 140), u"[1][2][3]");
}

/// The font of the small ones claims to reach no lower than the line.
TEST_F(Synthesis, LowersSmallLettersOfFiles) {
    document->AddPage().AddBlock(1, u"The weight xF. XI of them, and what else is told about foxes here.");
    const auto text = Tests::FindText(*Page(1).texts, 1);
    const CParagraph old = *text->GetParagraphs().at(0);
    const auto begin = static_cast<int32_t>(old.text.find(u'F'));
    constexpr int32_t length = 5;
    for (const int32_t shift : {7, 0}) {
        const auto read = std::make_shared<CRecognizedText>(*old.places.At(0).text);
        for (int32_t i = 0; i < old.GetLength(); ++i) {
            const bool isSmall = i >= begin && i < begin + length;
            VObj::CRect& rect = read->chars[static_cast<std::size_t>(i)].rect;
            if (!rect.IsEmpty()) {
                rect.top = isSmall ? 177 + shift : 160;
                rect.bottom = isSmall ? 200 + shift : 210;
            }
        }
        CParagraph paragraph = old;
        paragraph.places = {};
        paragraph.places.Append(old.GetLength(), {read, 0});
        CCharParams font;
        font.fontName = u"Times New Roman";
        font.size = 240;
        CCharParams small = font;
        small.size = 160;
        paragraph.params = {};
        paragraph.params.Append(begin, font);
        paragraph.params.Append(length, small);
        paragraph.params.Append(old.GetLength() - begin - length, font);
        text->SetParagraphs({std::make_shared<const CParagraph>(std::move(paragraph))});
        text->SetHasFileFonts(true);
        Run();
        const CParagraph written = Paragraph(1, 1);
        for (int32_t i = 0; i < written.GetLength(); ++i) {
            EXPECT_EQ(written.params.At(i).isSubscript, shift > 0 && i >= begin && i < begin + length) << i;
        }
    }
}

TEST_F(Synthesis, RaisesTheSignsBehindNames) {
    document->AddPage().AddBlock(1, u"Written by Tilda Fenn^#^, Rufus Marl^+^ and Wren Osk^+#^ in the village");
    Run();
    const CParagraph paragraph = Paragraph(1, 1);
    for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
        const char16_t letter = paragraph.text[static_cast<std::size_t>(i)];
        EXPECT_EQ(paragraph.params.At(i).isSuperscript, letter == u'#' || letter == u'+') << i;
    }
}

TEST_F(Synthesis, RaisesOnlyNumbersThatAreMarks) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"^762 28 445^ JB");          // beside a table somebody has signed
    page.AddBlock(2, u"We open on ^7^ November");  // only a part of the digit was found
    page.AddBlock(3, u"Butter^1^70 g");            // an old form of the digit
    // A rule touches the first words from below.
    page.AddBlock(4, u"BY AGE GROUP, ^FALL 2006^", {.width = 0.4});
    Run();
    EXPECT_FALSE(Paragraph(1, 1).params.At(0).isSuperscript);
    EXPECT_FALSE(Paragraph(1, 2).params.At(11).isSuperscript);
    EXPECT_FALSE(Paragraph(1, 3).params.At(6).isSuperscript);
    EXPECT_FALSE(Paragraph(1, 4).params.At(19).isSuperscript);
}

TEST_F(Synthesis, LowersNumbersAndJoinsWordsOfBlocksWhereItMay) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Pure water is H~2~O, and there\nis much of it behind the vil-\n", {.right = 280});
    page.MoveTo(100);
    page.AddBlock(2, u"lage, where the river comes\nfrom the hills.", {.left = 310, .right = 518});
    for (const bool isForbidden : {false, true}) {
        if (isForbidden) {
            VObj::As<DocumentProcessing::ITextBlock>(Page(1).layout->root->children[0])->recognizerParams.flags = {
                Recognizer::TRecognizerFlag::ProhibitSubscript,
                Recognizer::TRecognizerFlag::ProhibitInterblockHyphenation};
        }
        Run();
        const CParagraph paragraph = Paragraph(1, 1);
        const auto number = static_cast<int32_t>(paragraph.text.find(u'2'));
        EXPECT_EQ(paragraph.params.At(number).isSubscript, !isForbidden);
        EXPECT_FALSE(paragraph.params.At(number - 1).isSubscript || paragraph.params.At(number + 1).isSubscript);
        EXPECT_EQ(paragraph.text.back(), isForbidden ? u'-' : u'\u00AC');
    }
}

TEST_F(Synthesis, LowersTheBasesOfNumbers) {
    document->AddPage().AddBlock(1, u"The tape has 578~10~ (1102~8~) blocks of words.");
    Run();
    const CParagraph paragraph = Paragraph(1, 1);
    VObj::CUnicodeString found;
    for (int32_t i = 0; i < paragraph.GetLength(); ++i) {
        found += paragraph.params.At(i).isSubscript ? paragraph.text.substr(static_cast<std::size_t>(i), 1) : u"";
    }
    EXPECT_EQ(found, u"108");
}

TEST_F(Synthesis, ChangesNothingWhenNothingHasChanged) {
    AddChapter(u"Where foxes live");
    AddChapter(u"What foxes eat");
    AddChapter(u"How foxes hunt");
    Run();
    const auto stored = GetStored();
    Run();
    EXPECT_EQ(GetStored(), stored);

    AddChapter(u"Why foxes sleep");
    document->served = {{4}};
    Run();
    EXPECT_EQ(StyleAt(Paragraph(4, 1)).role, EStyleRole::RunningTitle);
    EXPECT_EQ(StyleAt(Paragraph(4, 2)).level, 1);
    EXPECT_EQ(StyleAt(Paragraph(4, 3, 1)).level, 2);
    EXPECT_EQ(GetStored()[0], stored[0]);
}

TEST_F(Synthesis, KeepsWhatPeopleHaveDone) {
    AddChapter(u"Where foxes live");
    AddChapter(u"What foxes eat");
    Run();
    const auto styles = document->data->GetStyles();
    for (int32_t i = 0; i < styles->GetCount(); ++i) {
        if (styles->GetAt(i).role == EStyleRole::Heading && styles->GetAt(i).level == 1) {
            styles->SetStyleName(i, u"Chapter");
        }
    }
    const auto text = Tests::FindText(*Page(1).texts, 3);
    text->Replace(0, 4, 9, u"swift");
    CCharParams byHand;
    byHand.isBold = true;
    byHand.style = StyleAt(Paragraph(1, 2)).id;
    text->SetCharParams(0, 4, 9, byHand, {ECharParam::Bold});
    text->SetCharParams(6, 0, 3, byHand, {ECharParam::Style});
    CParagraphFormat centered;
    centered.alignment = EAlignment::Center;
    text->SetParagraphFormat(0, centered);

    params.fontFormatting.Remove(TFontFormatting::Bold).Remove(TFontFormatting::FontSize);
    params.flags.Remove(DetectHeadlines);
    Run();
    const CParagraph edited = Paragraph(1, 3);
    EXPECT_TRUE(edited.text.starts_with(u"The swift brown"));
    EXPECT_TRUE(edited.params.At(4).isBold);
    EXPECT_FALSE(edited.params.At(9).isBold);
    EXPECT_EQ(edited.format.alignment, EAlignment::Center);
    EXPECT_EQ(StyleAt(Paragraph(1, 3, 6)).name, u"Chapter");
    EXPECT_EQ(StyleAt(Paragraph(1, 2)).role, EStyleRole::Text);
    EXPECT_EQ(Paragraph(1, 2).params.At(0).size, 220);
    EXPECT_EQ(StyleAt(Paragraph(1, 3, 1)).role, EStyleRole::Text);
}

/// People make styles for themselves, say what a paragraph is, and change their minds.
TEST_F(Synthesis, LeavesStylesToWhoeverMadeThem) {
    AddChapter(u"Where foxes live");
    AddChapter(u"What foxes eat");
    document->AddPage().AddBlock(1, Body, {.size = 16});
    const auto styles = document->data->GetStyles();
    CParagraphStyle quote{IdOf(100), u"Quote", EStyleRole::Text, -1, {}};
    quote.params.size = 260;
    quote.params.isItalic = true;
    styles->AddParagraphStyle(quote);
    CParagraphStyle warning{IdOf(101), u"Warning", EStyleRole::Heading, 1, {}};
    warning.params.size = 600;
    styles->AddParagraphStyle(warning);
    const auto choose = [&](int32_t paragraph, const CParagraphStyle& style) {
        CCharParams looks;
        looks.style = style.id;
        Tests::FindText(*Page(1).texts, 3)->SetCharParams(paragraph, 0, 60, looks, {ECharParam::Style});
    };
    choose(0, quote);
    Run();
    EXPECT_TRUE(styles->FindParagraphStyle(quote.id) == quote);
    EXPECT_TRUE(styles->FindParagraphStyle(warning.id) == warning);
    EXPECT_TRUE(Paragraph(1, 3).params.At(0).isItalic);
    EXPECT_NE(StyleAt(Paragraph(3, 1)).id, quote.id);

    const CParagraphStyle heading = StyleAt(Paragraph(1, 2));
    choose(7, heading);
    Run();
    EXPECT_TRUE(StyleAt(Paragraph(1, 2)) == heading);
    EXPECT_EQ(Paragraph(1, 3, 7).params.At(0).size, heading.params.size);

    styles->SetStyles({styles->GetAt(0)}, {});
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 3)).id, DefaultStyleId);
    EXPECT_FALSE(Paragraph(1, 3).params.At(0).isItalic);
}

/// Nothing is known of typed paragraphs, so they keep their looks, if they have any.
TEST_F(Synthesis, KeepsTheStylesOfTypedParagraphs) {
    AddChapter(u"Where foxes live");
    CParagraph plain;
    plain.Append(u"Typed before anybody knew the fonts", {});
    Tests::FindText(*Page(1).texts, 3)->InsertParagraph(0, plain);
    Page(1).texts->SetRecognizedText(IdOf(2), {}, TParagraphExtraction::SingleLines);
    Tests::FindText(*Page(1).texts, 2)->SetParagraphs({std::make_shared<const CParagraph>(plain)});
    Run();
    EXPECT_EQ(Paragraph(1, 2).params.At(0).size, 220);
    EXPECT_EQ(StyleAt(Paragraph(1, 3)).id, DefaultStyleId);
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, u"Times New Roman");
    Tests::FindText(*Page(1).texts, 3)->RemoveParagraphs(0, 1);
    const auto text = Tests::FindText(*Page(1).texts, 3);
    CParagraph typed;
    typed.Append(u"Of their friends", Paragraph(1, 3, 1).params.At(0));
    text->InsertParagraph(2, typed);
    text->RemoveParagraphs(1, 2);
    params.flags.Remove(DetectHeadlines);
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 3, 1)).role, EStyleRole::Heading);

    const auto styles = document->data->GetStyles();
    styles->SetStyles({styles->GetAt(0)}, {});
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 3, 1)).id, DefaultStyleId);
    EXPECT_EQ(Paragraph(1, 3, 1).params.At(0).size, 280);
}

TEST_F(Synthesis, TellsHyphensOfWordsFromThoseOfLines) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    page.AddParagraph(
        u"You have to compile what is type-unstable before it can com-\npile on machines whose loader is "
        u"type-\nunstable.");
    page.AddParagraph(u"Nobody will ever know the reason why it is so hard to under-\nstand.");
    page.AddParagraph(u"They wrote all that in a hundred and twenty-four very long e-\nmails.");
    page.AddParagraph(u"A half-year later they did it once more in the half-\nterm.");
    page.AddParagraph(u"His mother-in-law has never seen the house of her own mother-in-\nlaw.");
    page.AddParagraph(u"THEY SAY THAT MACHINES COM-\nPILE WHATEVER THE FAA-\nSACO WRITES");
    page.EndBlock();
    Run();
    EXPECT_NE(Paragraph(1, 1).text.find(u"com\u00AC\npile"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1).text.find(u"type-\nunstable"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 1).text.find(u"under\u00AC\nstand"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 2).text.find(u"e-\nmails"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 3).text.find(u"half-\nterm"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 4).text.find(u"in-\nlaw"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 5).text.find(u"COM\u00AC\nPILE"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 5).text.find(u"FAA-\nSACO"), VObj::CUnicodeString::npos);
    const auto stored = GetStored();
    Run();
    EXPECT_EQ(GetStored(), stored);
}

TEST_F(Synthesis, KeepsHyphensBesideWordsThatLinkOthers) {
    Tests::CComposedPage& page = document->AddPage();
    page.BeginBlock(1);
    page.AddParagraph(u"Les bureaux des deux asso-\nciations se trouvent au rez-de-\nchauss\u00E9e du b\u00E2timent.");
    page.AddParagraph(u"Geschlossen ist an allen Sonn-\nund Feiertagen sowie an je-\ndem ersten Montag.");
    page.EndBlock();
    Run();
    EXPECT_NE(Paragraph(1, 1).text.find(u"rez-de-\nchauss"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 1).text.find(u"Sonn-\nund"), VObj::CUnicodeString::npos);
    EXPECT_NE(Paragraph(1, 1, 1).text.find(u"je\u00AC\ndem"), VObj::CUnicodeString::npos);
}

TEST_F(Synthesis, KeepsHyphensBeforeWordsThatEnglishLinks) {
    document->AddPage().AddBlock(1,
                                 u"The report counts all school-\nrelated accidents of the year. Un-\nrelated ones are "
                                 u"left out, and in-\ndepth answers follow in the ap-\npendix.");
    Run();
    EXPECT_EQ(Paragraph(1, 1).text,
              u"The report counts all school-\nrelated accidents of the year. Un\u00AC\nrelated "
              u"ones are left out, and in-\ndepth answers follow in the ap\u00AC\npendix.");
}

TEST_F(Synthesis, KeepsTheOnlyHyphenAtALineEnd) {
    document->AddPage().AddBlock(
        1,
        u"We have looked at your roof and\nat all your bills of last year.\nThe new panels will give you a\nfifth more "
        u"than you need: 4,200 kilowatt-\nhours in a year like the last one,\nand you can sell what is left to\nthose "
        u"who live next door to you.");
    Run();
    EXPECT_NE(Paragraph(1, 1).text.find(u"kilowatt-\nhours"), VObj::CUnicodeString::npos);
}

TEST_F(Synthesis, DropsTheOnlyHyphenBeforeWhatIsNoWord) {
    document->AddPage().AddBlock(1,
                                 u"We have looked at your roof and\nat all your bills of last year.\nThe new panels "
                                 u"will give you a\nfifth more than you need, and breath-\ning will be easier than it "
                                 u"was,\nand you can sell what is left to\nthose who live next door to you.");
    Run();
    EXPECT_NE(Paragraph(1, 1).text.find(u"breath\u00AC\ning"), VObj::CUnicodeString::npos);
}

TEST_F(Synthesis, DropsTheOnlyHyphenOfAWordThatThePageHas) {
    document->AddPage().AddBlock(1,
                                 u"We have looked at your roof and\nat all your bills of last year.\nNeutrality is "
                                 u"what you want, but\nthe new panels will never be neu-\ntral, as you have to buy "
                                 u"them first,\nand you can sell what is left to\nthose who live next door to you.");
    Run();
    EXPECT_NE(Paragraph(1, 1).text.find(u"neu\u00AC\ntral"), VObj::CUnicodeString::npos);
}

TEST_F(Synthesis, JoinsWordsThatBeginASentenceElsewhere) {
    document->AddPage().AddBlock(
        1,
        u"\u00DCberall lag Schnee, als wir am\nMorgen aus dem Haus kamen und\nden Weg ins Dorf suchten. Die\nKinder "
        u"fanden ihn zuerst, denn\nsie kannten jeden Baum und \u00FCber-\nall die Spuren der Tiere, die\nnachts an den "
        u"Bach gehen.");
    Run();
    EXPECT_NE(Paragraph(1, 1).text.find(u"\u00FCber\u00AC\nall"), VObj::CUnicodeString::npos);
}

TEST_F(Synthesis, JoinsParagraphsOverColumnsAndPages) {
    const VObj::CUnicodeString half =
        u"The quick brown fox jumps over\nthe lazy dog while every other\nanimal of the forest looks on\nand nobody ";
    const struct {
        const char16_t* end;
        const char16_t* next;
        bool goesOn;
        Tests::CSetting setting = {.left = 310, .right = 518};
    } columns[] = {{u"knows what it\n", u"sometimes is that makes him run", true},
                   {u"knows what it\n",  // the same letters, but for their serifs
                    u"sometimes is that makes him run",
                    true,
                    {.left = 310, .right = 518, .hasSerifs = false}},
                   {u"knows what it\n", u"Reynardine says that makes him", true},  // a name
                   {u"knows it yet.\n", u"Be that as it may, he does run", false}};
    for (const auto& [end, next, goesOn, setting] : columns) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, half + end, {.right = 280});
        page.MoveTo(100);
        page.AddBlock(2, next + VObj::CUnicodeString(u"\nthis on such a warm day in the\nmiddle of a long summer."),
                      setting);
    }
    Run();
    for (uint32_t page = 1; page <= std::size(columns); ++page) {
        EXPECT_EQ(Paragraph(page, 2).format.goesOn, columns[page - 1].goesOn) << page;
        EXPECT_FALSE(Paragraph(page, 1).format.goesOn) << page;
    }
}

TEST_F(Synthesis, HeadingsGoOnWithinAWord) {
    const VObj::CUnicodeString text =
        u"The quick brown fox jumps over\nthe lazy dog while every other\nanimal of the forest looks on.";
    for (const char16_t* const end : {u"On Foxes and their Sum-", u"On Foxes and their Summer"}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, end, {.size = 17, .isBold = true});
        page.AddBlock(2, u"mer Journeys over Dogs", {.size = 17, .isBold = true});
        page.AddBlock(3, text);
    }
    Tests::CComposedPage& withSigns = document->AddPage();
    withSigns.AddBlock(1, u"On Foxes and their Sum-", {.size = 17, .isBold = true});
    withSigns.AddBlock(2, u"+ + +");
    withSigns.AddBlock(3, text);
    Run();
    EXPECT_TRUE(Paragraph(1, 2).format.goesOn);
    EXPECT_FALSE(Paragraph(1, 3).format.goesOn);
    EXPECT_FALSE(Paragraph(2, 2).format.goesOn);
    EXPECT_FALSE(Paragraph(3, 2).format.goesOn);
}

TEST_F(Synthesis, NoSentenceGoesOnBelowLinesToFillIn) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Driffield, in the month of May\n", {.right = 280});
    page.AddBlock(2, u"..............................", {.right = 280});
    page.AddBlock(3, u"for the bakery\n", {.right = 280});
    Run();
    EXPECT_FALSE(Paragraph(1, 3).format.goesOn);
}

TEST_F(Synthesis, JoinsOnlyPagesThatFollowEachOther) {
    params.flags.Add(DetectOverflowingParagraphs);
    for (int i = 0; i < 3; ++i) {
        Tests::CComposedPage& page = document->AddPage();
        page.MoveTo(400);
        page.AddBlock(
            1, u"be that makes him run like this\non such a warm day, which is in\nthe middle of a long summer that\n");
    }
    Run();
    EXPECT_TRUE(Paragraph(3, 1).format.goesOn);
    document->served = {{1}, {3}};
    Run();
    EXPECT_FALSE(Paragraph(3, 1).format.goesOn);
}

TEST_F(Synthesis, SetsShortTextsLikeTheOthers) {
    for (const bool haveHeadingsSerifs : {false, true}) {
        Tests::CComposedPage& page = document->AddPage();
        const Tests::CSetting heading{.size = 14, .isBold = true, .hasSerifs = haveHeadingsSerifs};
        page.AddBlock(1, u"Staff News", heading);  // no letter of these tells their face
        page.AddBlock(2, Body, {.hasSerifs = false, .width = 0.9});
        page.AddBlock(3, u"Opening hours in spring",
                      {.size = 14, .isBold = true, .hasSerifs = haveHeadingsSerifs, .hasFeet = true});
        page.AddBlock(4, Body, {.hasSerifs = false, .width = 0.9});
        page.AddBlock(5, u"Counter: 6.00 to 14.00", {.hasSerifs = false, .width = 0.9});
        page.AddBlock(6,
                      u"_All visitors will still find their little islands_");  // slanted strokes seem to have serifs
        Run();
        const auto fontOf = [&](int block) { return Paragraph(1, block).params.At(0).fontName; };
        EXPECT_EQ(fontOf(1), haveHeadingsSerifs ? u"Times New Roman" : u"Arial");
        EXPECT_TRUE(Paragraph(1, 3).params.At(0).isBold);
        EXPECT_EQ(fontOf(5), u"Arial");
        EXPECT_EQ(fontOf(6), u"Arial");
        document->pages.clear();
    }
}

/// A pen has cut the feet off the letters of one paragraph; those of another face are wider.
TEST_F(Synthesis, TextsAsHighAndWideAsOthersHaveTheirFace) {
    Tests::CComposedPage& page = document->AddPage();
    for (int block = 1; block <= 6; ++block) {
        page.AddBlock(block, Body, {.hasSerifs = block != 3, .hasFeet = true});
    }
    page.AddBlock(7, Body, {.hasSerifs = false, .width = 1.2, .hasFeet = true});
    Run();
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, Paragraph(1, 1).params.At(0).fontName);
    EXPECT_NE(Paragraph(1, 7).params.At(0).fontName, Paragraph(1, 1).params.At(0).fontName);
}

/// A page has few faces, and worn or touched letters of a closing line or a cell can't prove another one.
TEST_F(Synthesis, FewLettersHaveTheFaceOfTheirPage) {
    for (const bool hasSerifs : {true, false}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body, {.hasSerifs = hasSerifs, .hasFeet = true});
        page.AddBlock(2, Body, {.hasSerifs = hasSerifs, .hasFeet = true});
        page.AddBlock(3, u"Yours sincerely, Anna Miller", {.hasSerifs = !hasSerifs, .hasFeet = true});
        Run();
        EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, Paragraph(1, 1).params.At(0).fontName);
        document->pages.clear();
        document->served.clear();
    }
}

/// Copies of copies have no serifs left, but letters that are as wide against each other as those of their font.
TEST_F(Synthesis, WidthsOfWordsTellTheFaceOfWornLetters) {
    constexpr std::array without{556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833,
                                 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500};
    for (const bool hadSerifs : {true, false}) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body, {.hasSerifs = false, .widths = hadSerifs ? WidthsOfSerif : without, .hasFeet = true});
        Run();
        EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, hadSerifs ? u"Times New Roman" : u"Arial");
        document->pages.clear();
        document->served.clear();
    }
}

/// On scans, small bold letters lose their feet in one paragraph and keep them in the next.
TEST_F(Synthesis, ParagraphsThatLookAlikeHaveTheSerifsOfTheirDocument) {
    Tests::CComposedPage& page = document->AddPage();
    for (int block = 1; block <= 4; ++block) {
        page.AddBlock(block, Body, {.hasFeet = true});
    }
    page.BeginBlock(5);
    page.AddParagraph(Body, {.size = 8, .isBold = true, .hasSerifs = false, .hasFeet = true});
    page.AddParagraph(Body, {.size = 8, .isBold = true, .hasFeet = true});
    page.AddParagraph(Body, {.size = 8, .isBold = true, .hasFeet = true});
    page.EndBlock();
    Run();
    EXPECT_EQ(Paragraph(1, 5).params.At(0).fontName, u"Times New Roman");
}

TEST_F(Synthesis, FeetTellTheFaceOfShortTexts) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body, {.hasSerifs = false, .width = 0.9, .hasFeet = true});
    page.AddBlock(2, u"Starters from here", {.size = 14, .hasFeet = true});
    page.AddBlock(3, u"T", {.hasSerifs = false, .hasFeet = true});
    Run();
    EXPECT_EQ(Paragraph(1, 2).params.At(0).fontName, u"Times New Roman");
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, u"Arial");
}

/// As running titles are seldom set in the face of the text, though a few letters hardly tell it.
TEST_F(Synthesis, ShortTextsOfAnotherShapeHaveAFaceOfTheirOwn) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Supplement for families", {.size = 8, .hasSerifs = false, .hasFeet = true});
    page.AddBlock(2, Body, {.smallHeight = 0.4, .hasFeet = true});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, u"Arial");
    EXPECT_EQ(Paragraph(1, 2).params.At(0).fontName, u"Times New Roman");
}

/// Italics show no feet, and what seems to be feet of a few letters may be dirt.
TEST_F(Synthesis, SmallLettersThatAreHighHaveNoSerifs) {
    constexpr double ofSans = 0.52;
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"_Where we have found our figures_",
                  {.size = 16, .isBold = true, .hasSerifs = false, .smallHeight = ofSans});
    page.AddBlock(2, Body, {.hasFeet = true});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, u"Arial");
    EXPECT_EQ(Paragraph(1, 2).params.At(0).fontName, u"Times New Roman");

    document->pages.clear();
    document->served.clear();
    Tests::CComposedPage& bill = document->AddPage();
    bill.AddBlock(1, u"Sold by our men", {.size = 14, .smallHeight = ofSans, .hasFeet = true});
    bill.AddBlock(2, Body, {.hasSerifs = false, .width = 0.9, .hasFeet = true});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, u"Arial");
}

/// A few figures tell neither their face nor their size.
TEST_F(Synthesis, NumbersOfPagesLookLikeTheTextBesideThem) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.MoveTo(800);
    page.AddBlock(2, u"Foxes in winter", {.size = 9, .hasSerifs = false, .width = 0.9, .hasFeet = true});
    page.MoveTo(799);
    page.AddBlock(3, u"83", {.size = 10, .left = 500});
    Run();
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, u"Arial");
    EXPECT_EQ(Paragraph(1, 3).params.At(0).size, Paragraph(1, 2).params.At(0).size);

    document->pages.clear();
    document->served.clear();
    Tests::CComposedPage& typed = document->AddPage();
    for (int block = 1; block <= 6; ++block) {
        typed.AddBlock(block, u"foxes were seen again", {.hasSerifs = false, .pitch = 0.48, .hasFeet = true});
    }
    typed.MoveTo(800);
    typed.AddBlock(7, u"42", {.size = 10});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, u"Courier New");
    EXPECT_EQ(Paragraph(1, 7).params.At(0).fontName, u"Courier New");
    EXPECT_EQ(Paragraph(1, 7).params.At(0).size, Paragraph(1, 1).params.At(0).size);
}

TEST_F(Synthesis, BowsOfLettersAreNoSerifs) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"The hall will still sell all small\nlilies until the bells call us in",
                  {.hasSerifs = false, .width = 0.9, .hasBows = true});
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, u"Arial");
}

TEST_F(Synthesis, LettersMuchWiderOrNarrowerThanUsualHaveAnotherFont) {
    const struct {
        Tests::CSetting setting;
        const char16_t* font;
    } cases[] = {
        {{.hasSerifs = false, .width = 0.9}, u"Arial"},
        {{.hasSerifs = false, .width = 0.98}, u"Verdana"},
        {{.hasSerifs = false, .width = 0.72}, u"Arial Narrow"},
        {{.width = 1}, u"Times New Roman"},
        {{.width = 1.1}, u"Bookman Old Style"},
    };
    for (const auto& [setting, font] : cases) {
        Tests::CComposedPage& page = document->AddPage();
        page.AddBlock(1, Body, setting);
        page.AddBlock(2, Body, setting);
        Run();
        EXPECT_EQ(Paragraph(1, 1).params.At(0).fontName, font);
        document->pages.clear();
    }
}

TEST_F(Synthesis, SetsTextsInAllowedFonts) {
    struct CFactory final : Fonts::IFontFactory {
        std::optional<VObj::CArray<VObj::CUnicodeString>> GetFamilies() override { return {{u"Georgia"}}; }
        VObj::CPtr<Fonts::IFont> FindFont(VObj::CUnicodeStringView, Fonts::CFontStyle) override { return nullptr; }
        VObj::CPtr<Fonts::IFont> FindFontFor(char32_t, Fonts::CFontStyle) override { return nullptr; }
        void CloseFonts() override {}
    };
    fonts->documentFonts = VObj::Make<CFactory>();
    AddChapter(u"Where foxes live");
    Run();
    for (const int block : {1, 2, 3, 4, 5}) {
        EXPECT_EQ(Paragraph(1, block).params.At(0).fontName, u"Georgia");
    }

    // Texts of files keep theirs, unless others are asked for.
    const auto text = Tests::FindText(*Page(1).texts, 3);
    CParagraphs paragraphs = text->GetParagraphs();
    for (auto& paragraph : paragraphs) {
        CCharParams look;
        look.fontName = u"ABCDEF+GillSans";
        look.size = 220;
        look.isSmallCapitals = true;
        CParagraph changed = *paragraph;
        changed.params = {};
        changed.params.Append(changed.GetLength(), look);
        paragraph = std::make_shared<const CParagraph>(std::move(changed));
    }
    text->SetParagraphs(std::move(paragraphs));
    text->SetHasFileFonts(true);
    Run();
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, u"Gill Sans");
    EXPECT_TRUE(Paragraph(1, 3).params.At(0).isSmallCapitals);
    EXPECT_EQ(StyleAt(Paragraph(1, 3)).params.fontName, u"Gill Sans");
    EXPECT_EQ(Paragraph(1, 2).params.At(0).fontName, u"Georgia");
    const auto stored = GetStored();
    Run();
    EXPECT_EQ(GetStored(), stored);
    params.fontSearch = TFontSearch::Full;
    Run();
    EXPECT_EQ(Paragraph(1, 3).params.At(0).fontName, u"Georgia");
}

TEST_F(Synthesis, CanBeStoppedAndDoneAgain) {
    AddChapter(u"Where foxes live");
    AddChapter(u"What foxes eat");
    AddChapter(u"How foxes hunt");
    Run([&](int32_t) { return document->writtenBack.empty(); });
    EXPECT_EQ(document->writtenBack, (VObj::CArray<Kavari::CPageId>{{1}}));
    EXPECT_TRUE(document->supplied.empty());
    EXPECT_EQ(StyleAt(Paragraph(1, 2)).role, EStyleRole::Heading);
    EXPECT_FALSE(StyleAt(Paragraph(1, 2)).name.empty());
    EXPECT_EQ(Paragraph(2, 2).params.At(0).size, 0);
    Run();
    EXPECT_EQ(StyleAt(Paragraph(1, 2)).id, StyleAt(Paragraph(3, 2)).id);
}

/// As "text on ground", with a "-" for none.
std::string ColorsOf(const CCharParams& params) {
    const auto name = [](Kavari::CBlockColor color) {
        if (color == Kavari::NoColor) {
            return std::string("-");
        }
        const char* const names[] = {"black", "red", "green", "yellow", "blue", "purple", "cyan", "white"};
        return std::string(names[(color.Red() > 127) + 2 * (color.Green() > 127) + 4 * (color.Blue() > 80)]);
    };
    return name(params.textColor) + " on " + name(params.backgroundColor);
}

TEST_F(Synthesis, GivesTextsTheColorsThatReadersSee) {
    constexpr auto color = Kavari::CBlockColor::FromChannels;
    const CWordColors plain{color(52, 46, 40), color(236, 227, 202)};  // old paper
    const struct {
        const char16_t* text;
        CWordColors seen;
        const char* colors;
        const char* withoutGrounds;
    } cases[] = {
        {u"in a shadow", {color(42, 38, 34), color(150, 143, 128)}, "- on -", "- on -"},
        {u"on a stain", {color(50, 40, 24), color(222, 200, 150)}, "- on -", "- on -"},
        {u"a red heading", {color(180, 36, 34), color(236, 227, 202)}, "red on -", "red on -"},
        {u"and one more", {color(188, 46, 30), color(230, 220, 198)}, "red on -", "red on -"},
        {u"head of a table", {color(230, 224, 204), color(46, 58, 106)}, "white on blue", "- on -"},
        {u"a dark green name", {color(64, 100, 52), color(236, 227, 202)}, "black on -", "black on -"},
        {u"a dark blue name", {color(44, 54, 84), color(236, 227, 202)}, "black on -", "blue on -"},
        {u"a grey remark", {color(110, 103, 90), color(236, 227, 202)}, "black on -", "- on -"},
        {u"marked by hand", {color(54, 50, 20), color(234, 226, 20)}, "- on yellow", "- on -"},
    };
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body, {.colors = plain});
    for (int i = 0; i < std::ssize(cases); ++i) {
        page.AddBlock(i + 2, cases[i].text, {.colors = cases[i].seen});
    }
    const auto paramsOf = [&](int block) {
        return VObj::As<IText>(page.texts->FindElement(IdOf(block)))->GetParagraphs()[0]->params;
    };
    Run();
    EXPECT_EQ(ColorsOf(paramsOf(1).At(0)), "- on -");
    for (int i = 0; i < std::ssize(cases); ++i) {
        EXPECT_EQ(ColorsOf(paramsOf(i + 2).At(0)), cases[i].colors) << i;
        EXPECT_EQ(paramsOf(i + 2).GetRuns().size(), 1u) << i;
    }
    EXPECT_EQ(paramsOf(4).At(0).textColor, paramsOf(5).At(0).textColor);
    VObj::As<IText>(page.texts->FindElement(IdOf(5)))->SetHasFileFonts(true);
    Run();
    EXPECT_EQ(paramsOf(5).At(0).textColor, cases[3].seen.ink);

    params.colors[2] = {.textColor = true};
    Run();
    for (int i = 0; i < std::ssize(cases); ++i) {
        EXPECT_EQ(ColorsOf(paramsOf(i + 2).At(0)), cases[i].withoutGrounds) << i;
    }
}

TEST_F(Synthesis, MakesTextsOnDarkPagesBlackUnlessTheyAreDrawn) {
    constexpr auto color = Kavari::CBlockColor::FromChannels;
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body, {.colors = {color(240, 240, 236), color(34, 42, 50)}});
    page.AddBlock(2, u"Campanula", {.colors = {color(250, 205, 60), color(34, 42, 50)}});
    Run();
    for (const int block : {1, 2}) {
        const auto text = VObj::As<IText>(page.texts->FindElement(IdOf(block)));
        EXPECT_EQ(ColorsOf(text->GetParagraphs()[0]->params.At(0)), "- on -") << block;
        text->SetHasFileFonts(true);
    }
    page.AddBlock(3, u"Fuchsia", {.colors = {Kavari::WhiteColor, color(160, 160, 160)}});
    VObj::As<IText>(page.texts->FindElement(IdOf(3)))->SetHasFileFonts(true);
    Run();
    const char* const drawn[] = {"white on black", "yellow on black", "white on white"};
    for (const int block : {1, 2, 3}) {
        const auto text = VObj::As<IText>(page.texts->FindElement(IdOf(block)));
        EXPECT_EQ(ColorsOf(text->GetParagraphs()[0]->params.At(0)), drawn[block - 1]) << block;
    }
}

TEST_F(Synthesis, GivesGroundsTheColorsOfThePage) {
    constexpr auto color = Kavari::CBlockColor::FromChannels;
    constexpr auto yellow = color(251, 211, 35);
    constexpr auto red = color(206, 32, 31);
    constexpr auto brown = color(135, 72, 57);
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Most of a poster stands on a printed ground", {.colors = {color(71, 71, 68), yellow}});
    page.AddBlock(2, u"an alarm", {.colors = {color(250, 250, 250), red}});
    page.AddBlock(3, u"a title", {.colors = {color(250, 250, 250), brown}});
    Run();
    const Kavari::CBlockColor grounds[] = {yellow, red, brown};
    for (int i = 0; i < std::ssize(grounds); ++i) {
        const auto letters = VObj::As<IText>(page.texts->FindElement(IdOf(i + 1)))->GetParagraphs()[0]->params.At(0);
        EXPECT_LT(TextLayout::GetDistance(letters.backgroundColor, grounds[i]), 12) << i;
    }
}

TEST_F(Synthesis, LightLettersOnADarkGroundAreAsBoldAsTheyLook) {
    constexpr auto white = Kavari::CBlockColor::FromChannels(250, 250, 250);
    constexpr auto blue = Kavari::CBlockColor::FromChannels(30, 50, 90);
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    page.AddBlock(2, u"English and some Polish", {.colors = {white, blue}});
    page.AddBlock(3, u"Other languages", {.isBold = true, .colors = {white, blue}, .boldWeight = 0.18});
    Run();
    EXPECT_FALSE(Paragraph(1, 2).params.At(0).isBold);
    EXPECT_TRUE(Paragraph(1, 3).params.At(0).isBold);
}

TEST_F(Synthesis, GivesWordsOfOneInkOneColor) {
    constexpr auto color = Kavari::CBlockColor::FromChannels;
    constexpr Kavari::CBlockColor paper = Kavari::WhiteColor;
    const CWordColors purple{color(102, 38, 142), paper};
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"How _we_ worked it out", {.colors = purple, .slantedColors = {color(138, 73, 170), paper}});
    page.AddBlock(2, u"How _red_ words stay red", {.colors = purple, .slantedColors = {color(200, 30, 30), paper}});
    Run();
    const auto colorsDiffer = [&](int block) {
        const auto letters = VObj::As<IText>(page.texts->FindElement(IdOf(block)))->GetParagraphs()[0]->params;
        return letters.At(0).textColor != letters.At(4).textColor;
    };
    EXPECT_FALSE(colorsDiffer(1));
    EXPECT_TRUE(colorsDiffer(2));
}

/// Scans spread the colour of letters, and a marker has one of its own.
TEST_F(Synthesis, SeesNoGroundsBetweenColoredLetters) {
    constexpr auto color = Kavari::CBlockColor::FromChannels;
    const CWordColors blue{color(32, 96, 184), Kavari::WhiteColor};
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"What _our_ clock has cost", {.colors = blue, .slantedColors = {blue.ink, color(182, 208, 235)}});
    page.AddBlock(2, u"What _our_ clock has cost", {.colors = blue, .slantedColors = {blue.ink, color(250, 240, 90)}});
    const CWordColors stronger{color(0, 75, 142), Kavari::WhiteColor};
    page.AddBlock(3, u"What _our_ clock has cost",
                  {.colors = stronger, .slantedColors = {stronger.ink, color(196, 232, 252)}});
    Run();
    const auto groundOf = [&](int block) {
        return VObj::As<IText>(page.texts->FindElement(IdOf(block)))->GetParagraphs()[0]->params.At(5).backgroundColor;
    };
    EXPECT_EQ(groundOf(1), Kavari::NoColor);
    EXPECT_NE(groundOf(2), Kavari::NoColor);
    EXPECT_EQ(groundOf(3), Kavari::NoColor);
}

/// But a remark of its own may be grey.
TEST_F(Synthesis, NoWordWithinABlackTextIsGray) {
    constexpr auto gray = Kavari::CBlockColor::FromGray;
    Tests::CComposedPage& page = document->AddPage();
    const Tests::CSetting setting{.colors = {gray(10), gray(250)}, .slantedColors = {gray(130), gray(250)}};
    page.AddBlock(1, u"The brown fox _jumps_ over the lazy dog while every other\nanimal of the forest looks on.",
                  setting);
    page.AddBlock(2, u"_What was said of them_", setting);
    Run();
    const auto inkOf = [&](int32_t block, int32_t letter) { return Paragraph(1, block).params.At(letter).textColor; };
    EXPECT_EQ(inkOf(1, 15), Kavari::NoColor);
    EXPECT_NE(inkOf(2, 0), Kavari::NoColor);
}

/// Paper shines through thin strokes, and so does a coloured ground.
TEST_F(Synthesis, ThinLettersKeepTheirColors) {
    constexpr auto color = Kavari::CBlockColor::FromChannels;
    constexpr auto gray = Kavari::CBlockColor::FromGray;
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body, {.colors = {gray(46), gray(245)}});
    page.AddBlock(2, Body, {.colors = {gray(130), gray(245)}});
    page.AddBlock(3, Body, {.colors = {gray(130), gray(245)}});
    page.AddBlock(4, u"Timetable", {.colors = {color(170, 196, 220), color(21, 71, 115)}});
    page.AddBlock(5, u"Fifty", {.size = 40, .colors = {color(107, 12, 75), gray(245)}});
    Run();
    const auto inkOf = [&](int32_t block) { return Paragraph(1, block).params.At(0).textColor; };
    EXPECT_EQ(inkOf(1), Kavari::NoColor);
    EXPECT_NE(inkOf(2), Kavari::NoColor);
    EXPECT_EQ(inkOf(4), Kavari::WhiteColor);
    EXPECT_LT(TextLayout::GetDistance(inkOf(5), color(104, 0, 69)), 16);
}

/// Nobody knows what was grey on a pale grey scan.
TEST_F(Synthesis, GrayLettersOfFilesStayGrayOnPagesWithoutOtherColors) {
    constexpr auto gray = Kavari::CBlockColor::FromGray;
    params.colors[1] = {.textColor = true, .backgroundColor = true};
    params.colors[2] = {.textColor = true, .backgroundColor = true, .grayTextColor = true};
    Tests::CComposedPage& page = document->AddPage();
    page.colorType = 1;
    for (int block = 1; block <= 2; ++block) {
        page.AddBlock(block, u"Education", {.colors = {gray(128), Kavari::WhiteColor}});
    }
    // But a thin dash of a black text only looks grey.
    page.AddBlock(
        3, u"From 1600 _\u2013_ 2160",
        {.colors = {Kavari::BlackColor, Kavari::WhiteColor}, .slantedColors = {gray(128), Kavari::WhiteColor}});
    SetFileFont(page, 1, 11);
    SetFileFont(page, 3, 11);
    Run();
    EXPECT_EQ(Paragraph(1, 1).params.At(0).textColor, gray(128));
    EXPECT_EQ(Paragraph(1, 2).params.At(0).textColor, Kavari::NoColor);
    EXPECT_EQ(Paragraph(1, 3).params.At(10).textColor, Kavari::NoColor);
}

TEST_F(Synthesis, TellsDarkGrayFromBlackInk) {
    constexpr auto gray = Kavari::CBlockColor::FromGray;
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, u"Some letters of the text are black", {.colors = {gray(4), gray(248)}});
    page.AddBlock(2, u"a title", {.colors = {gray(68), gray(248)}});
    page.AddBlock(3, u"a head", {.colors = {gray(248), gray(68)}});
    // Fine dots are paler than the ink of the page.
    page.AddBlock(4, VObj::CUnicodeString(60, u'.'), {.colors = {gray(70), gray(248)}});
    Run();
    const auto paramsOf = [&](int block) {
        return VObj::As<IText>(page.texts->FindElement(IdOf(block)))->GetParagraphs()[0]->params.At(0);
    };
    EXPECT_EQ(paramsOf(1).textColor, Kavari::NoColor);
    EXPECT_NEAR(paramsOf(2).textColor.Luminance(), 68, 5);
    EXPECT_NEAR(paramsOf(3).backgroundColor.Luminance(), 68, 5);
}

TEST_F(Synthesis, LeavesPagesWithoutLettersAlone) {
    const Tests::CComposedPage& page = document->AddPage();
    const auto stored = GetStored();
    Run();
    EXPECT_FALSE(page.isMeasured);  // its picture may have to be read for that
    EXPECT_EQ(GetStored(), stored);
    EXPECT_EQ(document->writtenBack.size(), 1u);
    document->served.clear();
    Run();
    EXPECT_EQ(document->writtenBack.size(), 1u);
}

TEST_F(Synthesis, MeasuresTurnedTextsUpright) {
    Tests::CComposedPage& page = document->AddPage();
    page.AddBlock(1, Body);
    CRecognizedText turned = *page.texts->GetRecognizedText(IdOf(1));
    const int32_t height = page.GetImageSize().height;
    for (CRecognizedChar& letter : turned.chars) {
        const VObj::CRect rect = letter.rect;
        if (!rect.IsEmpty()) {
            letter.rect = {rect.top, height - rect.right, rect.bottom, height - rect.left};
        }
    }
    page.texts->SetRecognizedText(IdOf(1), turned, TParagraphExtraction::SingleLines);
    VObj::As<DocumentProcessing::ITextBlock>(page.layout->root->children[0])->graphic.turn =
        DocumentProcessing::ETurn::Clockwise;
    Run();
    EXPECT_NEAR(Paragraph(1, 1).params.At(0).size, 220, 10);
    EXPECT_FALSE(Paragraph(1, 1).params.At(0).isBold);
}

TEST_F(Synthesis, GuessesTheSizeOfPagesWithoutAResolution) {
    AddChapter(u"Where foxes live");
    AddChapter(u"What foxes eat");
    Page(2).resolution = -1;
    Run();
    EXPECT_EQ(StyleAt(Paragraph(2, 2)).id, StyleAt(Paragraph(1, 2)).id);
    EXPECT_EQ(Paragraph(2, 3).params.At(0).size, 220);
}

}  // namespace
}  // namespace Synthesis
