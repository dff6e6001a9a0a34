#include "engine/ReadPages.h"

#include <Ocr/ILanguageModels.h>

#include <functional>

namespace DocumentProcessing {
namespace {

TEST(RecognizedWords, WritesAllLettersInTheWantedCase) {
    Tests::CDrawnPage page({1500, 700});
    page.Write("The box is 35 x 50, and the show was on", 150, 150);
    for (const auto& [wanted, text] :
         {std::pair(Kavari::TCaseRecognitionMode::SmallCase, "the box is 35 x 50, and the show was on"),
          std::pair(Kavari::TCaseRecognitionMode::CapitalCase, "THE BOX IS 35 X 50, AND THE SHOW WAS ON")}) {
        CWork work(page);
        work.params.recognizer.caseRecognitionMode = wanted;
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), text);
    }
}

TEST(RecognizedWords, TakesNoBarBesideTheirLinesForALetter) {
    for (const int width : {12, 48}) {
        SCOPED_TRACE(width);
        Tests::CDrawnPage page({1500, 900});
        page.Fill({150, 110, 150 + width, 290}, 60);
        const VObj::CString sender = "Town Council of Ashford\nOffice for parks and trees";
        page.Write(sender, 250, 160);
        page.Write(Story, 150, 400);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), sender + "\n" + Story);
        const auto countLines = [](const ILayout& layout) {
            return std::ranges::count(layout.root->children, EBlockKind::Separator,
                                      [](const VObj::CPtr<IBlock>& block) { return block->GetKind(); });
        };
        EXPECT_EQ(countLines(*work.layout), 1);
        const auto below = MakeBlock<IBlock>(u"DocumentProcessing.ContainerBlock", {0, 300, 1500, 900});
        const auto part = VObj::CreateObject<ILayout>(u"DocumentProcessing.Layout");
        work.session->AnalyzeRegion(*below, work.params, *part, nullptr);
        EXPECT_EQ(countLines(*part), 0);
    }
}

TEST(RecognizedWords, TellsWhatWordsLookLike) {
    const auto measure = [](const std::function<void(Tests::CDrawnPage&)>& change) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 250);
        change(page);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
        TextLayout::CWordLook sum;
        const auto text = work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
        for (const TextLayout::CRecognizedWord& word : text->words) {
            sum.stem += word.look.stem;
            sum.slant += word.look.slant;
        }
        const auto count = static_cast<int32_t>(text->words.size());
        return TextLayout::CWordLook{sum.stem / count, sum.slant / count};
    };
    const TextLayout::CWordLook plain = measure([](auto&) {});
    const TextLayout::CWordLook bold = measure([](auto& page) { page.Write(Story, 152, 250); });
    const TextLayout::CWordLook italic = measure([](auto& page) { page.Lean(12); });
    EXPECT_GT(bold.stem, plain.stem * 13 / 10);
    EXPECT_LT(plain.slant, 4);
    EXPECT_GT(italic.slant, 8);
}

TEST(RecognizedWords, LettersInLightInkLoseLittleOfTheirStrokes) {
    const auto measure = [](uint8_t light) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 250);
        page.Write("Letters from the village", 150, 610, light);
        page.Scale(0.6f);  // blurs the edges
        page.Scale(1.6f);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        const auto text = work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
        const std::size_t begin = text->text.find(u"Letters");
        int32_t stem = 0;
        for (const TextLayout::CRecognizedWord& word : text->words) {
            stem = word.begin == static_cast<int32_t>(begin) ? word.look.stem : stem;
        }
        return stem;
    };
    const int32_t black = measure(0);
    EXPECT_GT(black, 0);
    EXPECT_GT(measure(80), black * 3 / 4);
}

TEST(RecognizedWords, LettersWithSerifsStandOnWideFeet) {
    const auto measure = [](int serif) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 250);
        for (const int x : {150, 178, 206}) {  // "III"
            page.Fill({x - serif, 635, x + 6 + serif, 638}, 0);
            page.Fill({x, 600, x + 6, 638}, 0);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        return work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id)->words.back().look.feet;
    };
    EXPECT_NEAR(measure(0), 100, 10);
    EXPECT_GT(measure(5), 150);
}

TEST(RecognizedWords, TellsUnderlinedWords) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    const auto read = [&] {
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
        return work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
    };
    const auto plain = read();
    const auto drawBelow = [&](VObj::CUnicodeStringView words, int32_t wider) {
        const std::size_t begin = plain->text.find(words);
        const VObj::CRect& first = plain->chars[begin].rect;
        const VObj::CRect& last = plain->chars[begin + words.size() - 1].rect;
        page.Fill({first.left - wider, first.bottom + 5, last.right + wider, first.bottom + 8}, 0);
    };
    drawBelow(u"clock on the wall", 0);
    drawBelow(u"the shadow of the church tower in the square.", 60);  // as a letterhead has it
    const auto text = read();
    VObj::CUnicodeString underlined;
    for (const TextLayout::CRecognizedWord& word : text->words) {
        const auto begin = static_cast<std::size_t>(word.begin);
        underlined +=
            word.look.isUnderlined ? text->text.substr(begin, static_cast<std::size_t>(word.end) - begin) + u" " : u"";
    }
    EXPECT_EQ(underlined, u"clock on the wall ");
}

TEST(RecognizedWords, TellsTheColorsOfWords) {
    constexpr Kavari::CBlockColor red{0x2010C0};
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    page.Fill({100, 50, 1400, 200}, 60);  // near enough to the text to grow together with it
    page.Write("Letters", 150, 130, 255);
    page.Color({0, 268, 1500, 328}, red);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    std::map<VObj::CString, TextLayout::CWordColors> colors;
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        const auto text = work.data->texts->GetRecognizedText(block->id);
        for (const TextLayout::CRecognizedWord& word :
             text ? text->words : VObj::CArray<TextLayout::CRecognizedWord>()) {
            colors[VObj::ToUtf8(text->text.substr(static_cast<std::size_t>(word.begin),
                                                  static_cast<std::size_t>(word.end - word.begin)))] = word.look.colors;
        }
    }
    EXPECT_EQ(colors["village"], (TextLayout::CWordColors{red, Kavari::WhiteColor}));
    EXPECT_EQ(colors["children"], (TextLayout::CWordColors{Kavari::BlackColor, Kavari::WhiteColor}));
    EXPECT_EQ(colors["Letters"], (TextLayout::CWordColors{Kavari::WhiteColor, Kavari::CBlockColor::FromGray(60)}));
}

TEST(RecognizedWords, ReadsBullets) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 200, 250);
    for (const int y : {230, 410}) {
        page.Fill({163, y, 175, y + 16}, 0);  // round enough for a dot
        page.Fill({161, y + 2, 177, y + 14}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::StartsWith("\u2022 The old clock"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("\n\u2022 the shadow"));
}

TEST(RecognizedWords, KnowsSmallShapesByTheirPlaces) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 200, 250);
    for (const int y : {230, 410}) {  // rings before two lines
        page.Fill({163, y, 175, y + 16}, 0);
        page.Fill({161, y + 2, 177, y + 14}, 0);
        page.Fill({164, y + 3, 174, y + 13}, 255);
    }
    Tests::CDrawnPage raised({40, 60});
    raised.Write("2", 8, 50);
    raised.Scale(0.6f);
    page.Write("Rooms 1, 2, 3 and 23 have 32 m", 200, 700);
    pixRasterop(page.Get(), 792, 651, 24, 36, PIX_SRC, raised.Get(), 0, 0);
    for (const int y : {800, 860, 920}) {  // small points close to their figures
        page.Write(y == 860 ? "7" : "1", 200, y);
        page.Fill({220, y - 4, 224, y}, 0);
        page.Write("1", 225, y);
        page.Write("Clocks and bells", 300, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const VObj::CString text = work.GetRows();
    EXPECT_THAT(text, testing::StartsWith("\u25E6 The old clock"));
    for (const char* const part : {"\n\u25E6 the shadow", "32 m\u00B2", "\n1.1 Clocks", "\n7.1 Clocks"}) {
        EXPECT_THAT(text, testing::HasSubstr(part));
    }
}

TEST(RecognizedWords, LosesNoFiguresOfPrices) {
    const char* const names[] = {"Milk", "Bread, brown", "Apples", "Butter", "Tea", "Total", "Cash", "Change"};
    const char* const prices[] = {"1.15", "2.40", "1.97", "2.25", "3.10", "10.87", "20.00", "9.13"};
    Tests::CDrawnPage page({1500, 1000});
    VObj::CString rows;
    for (int row = 0; row < 8; ++row) {
        page.Write(names[row], 150, 200 + 65 * row);
        const VObj::CString price = prices[row];
        for (std::size_t i = 0; i < price.size(); ++i) {  // as a till prints them
            page.Write(price.substr(i, 1), 1200 - 22 * static_cast<int>(price.size() - i), 200 + 65 * row);
        }
        rows += (row > 0 ? "\n" : "") + VObj::CString(names[row]) + price;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CString text = work.GetRows();
    std::erase(text, ' ');  // behind a point there may seem to be one
    std::erase(rows, ' ');
    EXPECT_EQ(text, rows);
}

TEST(RecognizedWords, TellsFivesFromNines) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("5,585.46  5,524.58  5,542.15  5,948.94  5,989.99", 150, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("5,585.46 5,524.58 5,542.15 5,948.94 5,989.99"));
}

TEST(RecognizedWords, TellsZerosOfCodesByTheLettersBesideThem) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Account W002, B003, NW0A11, OK2003 and LO3", 150, 700);
    page.Scale(1.28f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("W002, B003, NW0A11, OK2003"));
}

TEST(RecognizedWords, ReadsNumbersOfAccountsAndOldStyleFigures) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Please pay to DEOO 1234 5678", 150, 700);  // zeros look so in many fonts
    page.WriteBefore("Take", 250, 780);
    page.Write("s", 266, 789);  // goes on below the line
    page.Write("o", 266 + page.Measure("s") + 2, 780);
    page.Write("g of butter", 325, 780);
    page.WriteBefore("All of the birds [2", 700, 860);
    page.Fill({707, 828, 710, 868}, 0);  // a bracket that has lost its foot
    page.Fill({704, 828, 707, 830}, 0);
    page.Write("and the bees", 735, 860);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Please pay to DE00 1234 5678\nTake 50 g of butter\n"
                                                  "All of the birds [2] and the bees"));
}

TEST(RecognizedWords, ReadsStrokesBetweenCapitals) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("All is N", 400, 700);
    for (int row = 0; row < 29; ++row) {
        const int left = 402 + (28 - row) / 5;
        page.Fill({left, 671 + row, left + 5, 672 + row}, 0);
    }
    page.Write("A here", 415, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("All is N/A here"));
}

TEST(RecognizedWords, ReadsAmountsBelowZero) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall", 150, 150);
    page.Fill({408, 289, 432, 291}, 0);
    page.Write("3,7", 433, 300);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "The old clock on the wall\n\u22123,7");
}

TEST(RecognizedWords, FindsTheRaisedFiguresOfUnits) {
    for (const auto& [small, left, count] : {std::tuple(0.5f, 399, "49 m"), std::tuple(0.6f, 402, "13 m")}) {
        Tests::CDrawnPage raised({40, 60});
        raised.Write("3", 8, 50);
        raised.Scale(small);
        Tests::CDrawnPage page({1500, 600});
        page.Write("The old clock on the wall", 150, 150);
        page.WriteBefore(count, 400, 300);
        pixRasterop(page.Get(), left, 256, 24, 34, PIX_SRC & PIX_DST, raised.Get(), 0, 0);
        page.Scale(0.65f);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), VObj::CString("The old clock on the wall\n") + count + "\u00B3");
    }
}

TEST(RecognizedWords, TakesMarksOfNotesForNoPowers) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall", 150, 150);
    page.WriteBefore("All of them", 400, 300);
    page.Write("1", 407, 306);
    page.Fill({399, 290, 430, 310}, 255);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::Not(testing::HasSubstr("\u00B3")));
}

TEST(RecognizedWords, TakesNoLettersBelowTheirLineForFigures) {
    for (const char* const word : {"SOLD", "SOS", "LOSS"}) {
        Tests::CDrawnPage page({1500, 600});
        page.Write("The old clock on the wall", 150, 150);
        page.WriteBefore("The old clock was", 600, 300);
        page.Write(word, 615, 310);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::Not(testing::ContainsRegex("[0-9]"))) << word;
    }
}

TEST(RecognizedWords, TellsColonsAndPointsBetweenWords) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("Name", 250, 700);
    page.Fill({254, 680, 259, 685}, 0);
    page.Fill({254, 695, 259, 700}, 0);
    page.Write("Ann", 280, 700);
    page.WriteBefore("Tea", 210, 770);
    page.Fill({224, 750, 230, 756}, 0);
    page.Write("Ale", 240, 770);
    page.Scale(0.68f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Name: Ann\nTea \u00B7 Ale"));
}

TEST(RecognizedWords, KeepsNarrowBlanksBesideStrokesAndCommas) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("5 / 9", 150, 700);
    page.WriteBefore("Rooms 2,", 250, 800);
    page.Write("3", 266, 800);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("5 / 9\nRooms 2, 3"));
}

TEST(RecognizedWords, KnowsRomanNumbers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Class Ill won", 150, 700);  // such strokes look the same in many fonts
    for (const int x : {250, 279, 308}) {
        page.Write("X", x, 800);
    }
    page.Write("IV", 340, 800);
    page.Write("was a man", 400, 800);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Class III won\nXXXIV was a man"));
}

TEST(RecognizedWords, TellsSignsAndUnitsFromLettersThatLookAlike) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    Tests::CDrawnPage raised({40, 60});
    raised.Write("a", 8, 50);
    raised.Scale(0.85f);
    page.WriteBefore("The 47", 300, 700);
    pixRasterop(page.Get(), 300, 649, 27, 36, PIX_SRC & PIX_DST, raised.Get(), 0, 0);
    page.Write("Fair", 350, 700);
    page.WriteBefore("Lamp", 280, 770);
    page.DrawRing({300, 740, 330, 770}, 4);
    for (int step = -2; step < 33; ++step) {
        page.Fill({299 + step, 769 - step, 302 + step, 770 - step}, 0);
    }
    page.Write("12 mm", 350, 770);
    page.Write("Milk 20 mI", 150, 840);  // such strokes look the same in many fonts
    page.Scale(0.68f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("The 47\u00AA Fair\nLamp \u00D8 12 mm\nMilk 20 ml"));
}

/// Writes parts of a line so near to each other that the engine takes them for one word.
void WriteNarrowly(Tests::CDrawnPage& page, std::initializer_list<const char*> parts, int blank, int y) {
    L_BMF* font = bmfCreate(nullptr, 10);
    int x = 150;
    for (const char* const part : parts) {
        l_int32 width = 0;
        bmfGetStringWidth(font, part, &width);
        page.Write(part, x, y);
        x += width + blank;
    }
    bmfDestroy(&font);
}

TEST(RecognizedWords, JoinsAddressesWithMuchRoomAroundTheirSign) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    WriteNarrowly(page, {"Write to all: ringers", "@", "bells.example and wait"}, 14, 700);
    page.Write("Six bells @ 30 pounds each", 150, 770);
    page.Scale(0.8f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("ringers@bells.example and wait\nSix bells @ 30 pounds each"));
}

TEST(RecognizedWords, KeepsTypewrittenWordsWhole) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int y = 700;
    for (const std::string_view line : {"Paid in 2026: 469,26 and 31.12,", "to j.hill@bells.test again"}) {
        constexpr int pitch = 34;
        for (std::size_t i = 0; i < line.size(); ++i) {
            const VObj::CString letter(1, line[i]);
            page.Write(letter, 150 + static_cast<int>(i) * pitch + (pitch - page.Measure(letter)) / 2, y);
        }
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Paid in 2026: 469,26 and 31.12,\nto j.hill@bells.test again"));
}

TEST(RecognizedWords, KeepsNarrowBlanksBeforeSigns) {
    for (const int blank : {12, 13}) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 150);
        WriteNarrowly(page, {"Mars", ": le", "3"}, blank, 700);
        WriteNarrowly(page, {"All", "100", "% of it", "5", "%"}, blank, 770);
        WriteNarrowly(page, {"Page", "1", "of", "1"}, blank, 840);
        page.Scale(0.8f);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::EndsWith("Mars : le 3\nAll 100 % of it 5 %\nPage 1 of 1")) << blank;
    }
}

TEST(RecognizedWords, KeepsNarrowBlanksBetweenDays) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    WriteNarrowly(page, {"Days 4.", "17.", "and 21.", "30."}, 12, 700);
    page.Scale(0.8f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Days 4. 17. and 21. 30."));
}

/// As some fonts have them, at half their size.
TEST(RecognizedWords, ReadsSmallWordsWhoseLettersLookLikeOthers) {
    struct CPicture {
        const char* text;
        int width;
        const char* pixels;
    };
    const CPicture pictures[] = {
        {"(g)", 25,
         "000000018006018001008000c0c1ec60c1fe3061871820c30c30c1861860c30c3061861860830c70c187f860c1ec6060"
         "0620300230080330007f10001f0000000000"},
        {"2 \u00BD", 31,
         "00000000000060603c01c180fc0383039c030c0618063000300c6000e03d800180037007000df01c00326070006081c0"
         "018207f8061f0ff00c3e00000000"},
        {"bol\u00E9e", 42,
         "0000000000060000c0c001800030600040000c00001f07821e1e0663308cccc30984263630c3619985843090667f7f08"
         "2411901002190c440401cc661199986e0f0c3c3c00000000000"},
        {"\u00B5g/l", 35,
         "0000000000000003e0000000dc00000011800000023000000cc61e783f90c1c71ce21818e39cc3031c7390606386620c"
         "0c70f8c181fe3810307de7fa1f8c007f8001801860003003f8000000000000"},
        {"227 *", 49,
         "00000000000001e01e1ff00403b83b80180a018c18c00803c18318300c01c00300300c01500180180600200180180600"
         "0001c01c03000001c01c03000001c01c03000001c01c01800001c01c01800001c01c00c00000ff8ff8c0000000000000"
         "0000"},
        {"3.\u00BA a 6.\u00BA", 69,
         "0000000000000000001e0070000000c00e03b806c000000c00d81840220000004004418203100000060062003009801e"
         "0060013003007803b007e00f00700000318073800000c000030c030c0000030000186030600000180000830183000060"
         "c0000c380c1800030c000031c06180000ee18001b401dc60003c0c000720078300000000000000000000"},
        {"5 + 3", 43,
         "000000000001f8000003e060003000ee0c00060010618000c00008200018000307e0030001c08e07fe001c00c00c0000"
         "c0080180001803003001830060060030e3b8000003b83e0000003e000000000000"},
        {"2 \u00BE", 36,
         "0000000000f801e0301fc01302010600106000600304000600f0c000600118000600191800c02333801801e638030000"
         "458060000cd80c00008981800019fc3ff0030183ff002018000000000"},
        {"ni\u00F1o", 42,
         "00000000000000c00000000030fe000000007f000000000000000cf0ccf03e03fe33ee1de0e18ce18e1838633863030c"
         "18cc18c0c30633063030c18cc18c0c30633063030c18cc18e1830633061de0c18cc183e000000000000"},
        {"2,5", 30,
         "000000003e007f839c01fc0c38040030601000c180400006010000380fe000c018c00700018018000600e0001c070000"
         "703800c180c0030606000c183ff638c0ffdc3e000030000000c00000060000001000000000000"},
    };
    for (const CPicture& picture : pictures) {
        Tests::CDrawnPage page({300, 140});
        page.Paint(picture.pixels, picture.width, 60, 50);
        page.Scale(2);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), picture.text);
    }
}

TEST(RecognizedWords, KeepsRangesWithNarrowBlanks) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("It is 4", 300, 700);
    page.Fill({312, 687, 332, 690}, 0);
    page.Write("11 here", 340, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("It is 4 - 11 here"));
}

TEST(RecognizedWords, TellsTheSignOfAddressesFromAnO) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Write to old.ringersObells.example now", 150, 700);
    const int middle = 150 + page.Measure("Write to old.ringers") + 18;
    page.Fill({middle - 3, 681, middle + 4, 688}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Write to old.ringers@bells.example now"));
}

TEST(RecognizedWords, KeepsTheAccentsOfForeignNames) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("Mr Aydo", 290, 700);
    page.DrawRing({293, 666, 307, 676}, 2);
    page.Fill({290, 664, 310, 670}, 255);
    page.Write("gan is here", 291, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Mr Aydo\u011Fan is here"));
}

TEST(RecognizedWords, ReadsTouchingLettersByOthersThatLookTheSame) {
    const char* const amounts[] = {"34", "98", "750"};
    Tests::CDrawnPage page({1500, 1500});
    page.Write(Story, 150, 150);
    page.Write("Prices were $26, $30, $75 and $98 in the year 1846.", 150, 500);
    int y = 600;
    for (const char* const amount : amounts) {
        page.Write("Clock", 150, y);
        page.WriteBefore("$", 1005, y);
        page.Write(amount, 1000, y);
        y += 60;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::EndsWith("Clock $34\nClock $98\nClock $750"));
}

TEST(RecognizedWords, TellsTheWordIFromBars) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Where do    ring at night?", 150, 700);
    page.Fill({357, 669, 362, 700}, 0);
    page.WriteBefore("TCP/IP is no mg/", 560, 750);
    page.Write("in blue", 590, 750);
    page.Fill({565, 719, 570, 750}, 0);
    page.Write("Home    Clocks    Contact", 150, 850);
    page.Fill({280, 816, 284, 860}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Where do I ring at night?"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Home | Clocks"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("mg/l in"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("TCP/IP"));
}

TEST(RecognizedWords, TellsTheUnitAndTheNameFromAnI) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Ask lan for 20  I", 150, 700);  // such strokes look the same in many fonts
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Ask Ian for 20 l"));
}

TEST(RecognizedWords, KeepsArticlesThatAreLowerThanOtherLetters) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped long ago.", 150, 150);
    page.WriteBefore("All had voted with ", 700, 230);
    page.Write("l'unanimite that day", 700, 230);
    page.Fill({699, 190, 712, 205}, 255);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("with l"));
}

TEST(RecognizedWords, FindsTheWordIBetweenOthers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("so   filled the clock", 150, 700);
    page.Fill({206, 669, 209, 700}, 0);  // too near to the word before it for the engine
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("so I filled the clock"));
}

TEST(RecognizedWords, TellsPointsBetweenWordsFromStrokes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("Summer", 400, 700);
    page.Fill({414, 686, 421, 693}, 0);
    page.Write("Village", 435, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Summer \u00B7 Village"));
}

TEST(RecognizedWords, ReadsWhereLeadersLead) {
    const std::pair<const char*, const char*> titles[] = {{"The old clock", "7"},       {"A stranger", "12"},
                                                          {"Clocks 3 and 4", "26"},     {"The church tower", "41"},
                                                          {"Small brass wheels", "58"}, {"Summer", "73"}};
    struct CDots {
        const char* name;
        int size;
        int step;
        int depth;    // below the letters' feet
        bool isPale;  // so that some aren't seen
    };
    for (const CDots& dots :
         {CDots{"far apart", 5, 24, 0, false}, CDots{"more than there are letters", 3, 6, 9, false},
          CDots{"narrow, as typewritten ones are", 4, 12, 0, false}, CDots{"partly too pale", 4, 9, 0, true}}) {
        SCOPED_TRACE(dots.name);
        Tests::CDrawnPage page({1500, 1000});
        VObj::CString wanted;
        int y = 200;
        for (const auto& [title, number] : titles) {
            page.Write(title, 150, y);
            page.Write(number, 1250, y);
            const int begin = 190 + 21 * static_cast<int>(VObj::CString(title).size());
            const int bottom = y + dots.depth;
            for (int x = 1225, i = 1; x > begin; x -= dots.step, ++i) {
                if (!dots.isPale || (i % 16 != 0 && i % 16 != 4)) {
                    page.Fill({x, bottom - dots.size, x + dots.size, bottom}, 0);
                }
            }
            wanted += (wanted.empty() ? "" : "\n") + VObj::CString(title) + " . " + number;
            y += 70;
        }
        page.Write(Story, 150, 640);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        VObj::CString text = work.GetText();
        const auto repeated = std::ranges::unique(text, [](char a, char b) { return a == '.' && b == '.'; });
        text.erase(repeated.begin(), repeated.end());
        EXPECT_THAT(text, testing::StartsWith(wanted));
    }
}

TEST(RecognizedWords, ReadsLinksWhoseLineTouchesTheLetters) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("village-people", 900, 700);
    page.Fill({580, 706, 900, 709}, 0);
    page.Color({500, 640, 920, 730}, Kavari::CBlockColor::FromChannels(20, 90, 200));
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nvillage-people");
}

TEST(RecognizedWords, ReadsColouredWordsBesideOthers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("Turn to", 500, 700);
    page.Write("g y n", 512, 700);
    page.Scale(1.5f);
    page.Color({760, 960, 1200, 1100}, Kavari::CBlockColor::FromChannels(20, 90, 200));
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nTurn to g y n");
}

/// A "1" alone looks like an "I" in some fonts. But the name of a column may look like one of its cells by chance.
TEST(RecognizedWords, ReadsOnesInColumnsOfNumbers) {
    Tests::CDrawnPage page({1700, 700});
    const char* const rows[][4] = {{"Team", "Won", "Notes", "NI"},
                                   {"Bell", "12", "old", "Q7"},
                                   {"Swan", "I", "I", "elm"},
                                   {"Plough", "7", "new", "25"}};
    int y = 200;
    for (const auto& [team, won, note, code] : rows) {
        page.Write(team, 150, y);
        page.Write(won, 600, y);
        page.Write(note, 1000, y);
        page.Write(code, 1400, y);
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Team|Won|Notes|NI / Bell|12|old|Q7 / Swan|1|I|elm / Plough|7|new|25");
}

TEST(RecognizedWords, ReadsCodesAndUnits) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("Hill Farm, SA46 OBX, has 24 m", 700, 700);  // an "O" looks like a zero in many fonts
    page.Write("of glass", 740, 700);
    page.Write("The children saw TWO OBX cars in HU1 SBX.", 150, 800);
    page.Write("Codes are B003 F002 HO08 K001 and C09 here", 150, 900);
    for (const VObj::CRect& part : {VObj::CRect(704, 666, 714, 669),
                                    {712, 668, 716, 675},
                                    {708, 674, 714, 678},
                                    {704, 677, 709, 682},
                                    {703, 681, 716, 684}}) {
        page.Fill(part, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("SA46 0BX, has 24 m\u00B2 of glass"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("HU1 5BX"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("TWO OBX"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("B003 F002"));
}

TEST(RecognizedWords, TellsLettersThatLookTheSameAndFindsLostBlanks) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    // So small, the engine reads "Ox", "l am", "12kV" and "5s".
    page.Write("wax, ox, vex, Sox, Xu, xs, oz, cv, vs. zoo, so, we, was, who", 150, 650);
    page.Write("12 kV 5 mV 3 cV, I am C. B. Low of 5 s", 150, 730);
    page.Scale(0.65f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("ax, ox, vex, Sox"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("12 kV 5 mV 3 cV, I am C. B. Low of 5 s"));
}

TEST(RecognizedWords, ReadsUnitsThatStandAlone) {
    Tests::CDrawnPage raised({40, 60});
    raised.Write("3", 8, 50);
    raised.Scale(0.6f);
    Tests::CDrawnPage page({1600, 700});
    int y = 150;
    for (const char* const name : {"Work", "Walls", "Floors", "Doors"}) {
        page.Write(name, 150, y);
        page.Write(y == 150 ? "Unit" : "m", 500, y);
        page.Write(y == 150 ? "Count" : "23", 850, y);
        if (y > 150) {
            pixRasterop(page.Get(), 535, y - 44, 24, 34, PIX_SRC & PIX_DST, raised.Get(), 0, 0);
        }
        y += 80;
    }
    for (int line = 0; line < 5; ++line) {
        page.Fill({130, 100 + 80 * line, 1180, 102 + 80 * line}, 0);
        page.Fill({130 + 350 * std::min(line, 3), 100, 132 + 350 * std::min(line, 3), 422}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Work|Unit|Count / Walls|m\u00B3|23 / Floors|m\u00B3|23 / Doors|m\u00B3|23");
}

TEST(RecognizedWords, ReadsTheRingOfOrdinals) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped at 10 in 2030 or 2040.", 150, 150);
    int y = 230;
    for (const char* const begin : {"The house n.", "The class 3.", "The class 12."}) {
        page.WriteBefore(begin, 700, y);
        page.DrawRing({703, y - 29, 715, y - 14}, 2.5);
        page.Write("12 is old", 731, y);
        y += 80;
    }
    page.Fill({703, 298, 715, 300}, 0);             // below that of many fonts is a line
    page.WriteBefore("The owls are old.", 700, y);  // with the mark of a note
    page.DrawRing({703, y - 29, 715, y - 14}, 2.5);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("The house n.\u00BA 12 is old\nThe class 3.\u00BA 12 is old\n"
                                                   "The class 12.\u00BA 12 is old\nThe owls are old."));
    EXPECT_THAT(work.GetText(), testing::Not(testing::HasSubstr("old.\u00BA")));
}

/// Three cells of a table with lines, which have `draw(page, y)` in them, below the head of their column.
static std::string ReadCells(const char* head, const std::function<void(Tests::CDrawnPage&, int)>& draw) {
    Tests::CDrawnPage page({1700, 1000});
    int y = 150;
    for (const char* const name : {"Work", "Walls", "Floors", "Doors"}) {
        page.Write(name, 150, y);
        if (y == 150) {
            page.Write(head, 500, y);
        } else {
            draw(page, y);
        }
        y += 80;
    }
    for (int line = 0; line < 5; ++line) {
        page.Fill({130, 100 + 80 * line, 832, 102 + 80 * line}, 0);
        page.Fill({130 + 350 * std::min(line, 2), 100, 132 + 350 * std::min(line, 2), 422}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    return Describe(work);
}

TEST(RecognizedWords, ReadsZerosThatStandAlone) {
    const auto drawZero = [](Tests::CDrawnPage& page, int y) { page.DrawRing({510, y - 25, 528, y}, 2.6); };
    EXPECT_EQ(ReadCells("Rest", drawZero), "Work|Rest / Walls|0 / Floors|0 / Doors|0");
}

TEST(RecognizedWords, ReadsBulletsAndDashesThatStandAlone) {
    const auto drawDash = [](Tests::CDrawnPage& page, int y) {  // a little askew
        page.Fill({510, y - 10, 519, y - 8}, 0);
        page.Fill({519, y - 11, 528, y - 9}, 0);
    };
    EXPECT_EQ(ReadCells("Done", drawDash), "Work|Done / Walls|\u2013 / Floors|\u2013 / Doors|\u2013");
    const auto drawBullet = [](Tests::CDrawnPage& page, int y) { page.DrawRing({510, y - 20, 524, y - 6}, 7); };
    EXPECT_EQ(ReadCells("Done", drawBullet), "Work|Done / Walls|\u2022 / Floors|\u2022 / Doors|\u2022");
}

TEST(RecognizedWords, ReadsCrossesThatStandAlone) {
    Tests::CDrawnPage cross({90, 70});
    cross.WriteHeading("X", 25, 55);
    cross.Lean(8);
    const auto drawCross = [&](Tests::CDrawnPage& page, int y) {
        pixRasterop(page.Get(), 510, y - 55, 80, 68, PIX_SRC & PIX_DST, cross.Get(), 0, 0);
    };
    EXPECT_EQ(ReadCells("Done", drawCross), "Work|Done / Walls|X / Floors|X / Doors|X");
}

TEST(RecognizedWords, ReadsCommasWhoseTailIsThin) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped long ago.", 150, 150);
    page.WriteBefore("Lewis had the rooms", 700, 230);
    page.Write("and the gardens", 725, 230);
    page.Fill({703, 225, 708, 230}, 0);
    for (const VObj::CRect& part : {VObj::CRect(705, 230, 708, 234), {704, 234, 707, 236}, {702, 236, 706, 239}}) {
        page.Fill(part, 150);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("rooms, and the gardens"));
}

TEST(RecognizedWords, TellsLitresFromFigures) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped long ago.", 150, 150);
    page.WriteBefore("Water in glass 0,7", 700, 230);
    page.Fill({711, 202, 715, 230}, 0);
    page.Write("and more", 731, 230);
    page.WriteBefore("Room number", 700, 310);
    for (const int x : {715, 731}) {  // a narrow "11"
        page.Fill({x, 283, x + 3, 310}, 0);
        page.Fill({x - 2, 286, x, 288}, 0);
    }
    page.Write("is free", 755, 310);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("0,7 l and more\nRoom number 11 is free"));
}

TEST(RecognizedWords, TellsPoundsFromDollars) {
    constexpr std::string_view pound[] = {".....#####.....", "....########...", "...##.....###..", "..##.......##..",
                                          "..##........##.", "..##...........", "..##...........", "..##...........",
                                          ".##########....", "############...", "....##.........", ".....##........",
                                          "......##.....##", "......##.....##", "......##.....##", "......##....###",
                                          ".....##....###.", "..###########..", ".###########..."};
    Tests::CDrawnPage page({1500, 600});
    int y = 150;
    for (const char* const price : {"15", "12"}) {
        page.Write("A day at the wheel", 150, y);
        page.WriteHeading(price, 1032, y);
        for (int row = 0; row < 19; ++row) {
            for (int column = 0; column < 15; ++column) {
                const int left = 1000 + 2 * column;
                const int top = y - 38 + 2 * row;
                if (pound[row][column] == '#') {
                    page.Fill({left, top, left + 2, top + 2}, 0);
                }
            }
        }
        y += 90;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "A day at the wheel|\u00A315 / A day at the wheel|\u00A312");
}

TEST(RecognizedWords, TellsGramsFromNines) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped long ago.", 150, 150);
    page.WriteBefore("Butter 350", 700, 230);
    page.DrawRing({713, 209, 735, 230}, 2);
    for (const VObj::CRect& part :
         {VObj::CRect(733, 209, 735, 238), {716, 240, 732, 242}, {730, 237, 734, 241}, {714, 237, 717, 241}}) {
        page.Fill(part, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("350 g"));
}

TEST(RecognizedWords, KeepsAddressesInFacesOfTypewriters) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped long ago.", 150, 150);
    page.WriteBefore("Write to schrod", 700, 230);
    page.DrawRing({703, 207, 720, 230}, 2);
    page.DrawRing({712, 213, 719, 225}, 2);
    page.Fill({718, 224, 720, 227}, 255);
    page.Write("itin today", 724, 230);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("schrod@itin"));
}

/// It may stand so close to a figure that they seem to be one word, and is higher in some faces than in others.
TEST(RecognizedWords, ReadsTheSignBetweenTwoMeasures) {
    constexpr int rowCount = 4;
    Tests::CDrawnPage page({1500, 600});
    for (int row = 0; row < rowCount; ++row) {
        const int y = 150 + 80 * row;
        page.WriteBefore("The room has 3.7", 700, y);
        page.Write("2.9 m and a window.", 735 + row, y);
        const int size = row % 2 == 0 ? 13 : 15;
        const int bottom = row % 2 == 0 ? y - 3 : y - 6;
        for (int i = 0; i < size; ++i) {
            page.Fill({709 + i, bottom - 2 - size + i, 712 + i, bottom - size + i}, 0);
            page.Fill({709 + i, bottom - 2 - i, 712 + i, bottom - i}, 0);
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(std::ranges::count(VObj::FromUtf8(work.GetText()), u'\u00D7'), rowCount) << work.GetText();
}

TEST(RecognizedWords, ReadsTicksInCells) {
    Tests::CDrawnPage page({1500, 700});
    int y = 200;
    for (const char* const name : {"Trap", "Kitchen sink", "Garden door", "Cellar stairs"}) {
        page.Write(name, 150, y);
        page.Write(y == 200 ? "Seen" : "x", 600, y);
        page.Write(y == 200 ? "Done" : "", 1000, y);
        for (int32_t step = 0; y > 200 && step < 20; ++step) {
            const int32_t bottom = step < 5 ? y - 6 + step : y - 1 - (step - 5) * 3 / 2;
            page.Fill({1000 + step, bottom - 6, 1003 + step, bottom}, 0);
        }
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Trap|Seen|Done / Kitchen sink|x|\u2713 / Garden door|x|\u2713 / Cellar stairs|x|\u2713");
}

TEST(RecognizedWords, ReadsAccentsOfShortTextsInAnyOfTheLanguages) {
    if (!VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels")->IsInstalled({"deu", "tesseract-ocr-deu"})) {
        GTEST_SKIP() << "There is no model for German.";
    }
    Tests::CDrawnPage page({500, 300});
    page.Write("Stuck", 200, 160);
    page.Fill({246, 126, 250, 130}, 0);
    page.Fill({255, 126, 259, 130}, 0);
    CWork work(page);
    work.params.recognizer.languages.push_back({u"German", 0x0407, u"a\u00FC", {}});
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "St\u00FCck");
}

TEST(RecognizedWords, NamesKeepAccentsInTextsOfAnotherLanguage) {
    struct CCase {
        const char* text;
        VObj::CArray<VObj::CRect> accent;
    };
    const CCase cases[] = {
        {"St\u00FCck", {{246, 126, 250, 130}, {255, 126, 259, 130}}},
        {"St\u00FAck", {{250, 130, 254, 133}, {252, 127, 256, 130}, {254, 124, 258, 127}}},
        {"St\u00F9ck", {{254, 130, 258, 133}, {252, 127, 256, 130}, {250, 124, 254, 127}}},
        {"St\u00FBck", {{247, 128, 251, 132}, {250, 125, 256, 128}, {255, 128, 259, 132}}},
        {"Stu\u00E7k", {{272, 158, 276, 163}, {274, 163, 279, 167}, {270, 167, 276, 170}}},
        {"St\u00FCck", {{246, 126, 250, 130}, {255, 126, 259, 130}, {214, 156, 232, 159}}},  // "S" and "t" touch
        {"Stuck", {}},
        {"Stuck", {{250, 130, 254, 132}}},  // dirt
    };
    for (const CCase& each : cases) {
        Tests::CDrawnPage page({500, 300});
        page.Write("Stuck", 200, 160);
        for (const VObj::CRect& part : each.accent) {
            page.Fill(part, 0);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), each.text);
    }
}

TEST(RecognizedWords, ReadsDamagedWordsAsTheDictionaryHasThem) {
    Tests::CDrawnPage page({900, 300});
    page.Write("Carry the shoes and turned", 100, 160);
    page.Fill({350, 130, 355, 165}, 255);  // of the "o", a "c" is left
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Carry the shoes and turned");
}

/// They look like others that it knows, but for a stroke or their place.
TEST(RecognizedWords, ReadsLettersAndSignsThatTheModelDoesNotKnow) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Pawel 4+2 rooms, 23 of 2 days", 200, 700);
    for (const VObj::CRect& part :
         {VObj::CRect(301, 689, 305, 692), {305, 686, 310, 689}, {310, 683, 314, 686}, {349, 703, 370, 706}}) {
        page.Fill(part, 0);
    }
    page.Fill({200, 773, 205, 800}, 0);  // lower than a "b"
    page.Write("estyn Bowen had 32 bottles of CO", 211, 800);
    Tests::CDrawnPage lowered({40, 60});
    lowered.Write("2", 8, 50);
    lowered.Scale(0.6f);
    pixRasterop(page.Get(), 849, 778, 24, 36, PIX_SRC, lowered.Get(), 0, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Pawe\u0142 4\u00B12 rooms"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Iestyn Bowen had 32 bottles of CO\u2082"));
}

TEST(RecognizedWords, ReadsFractions) {
    const VObj::CArray<VObj::CRect> two = {
        {325, 145, 333, 148}, {331, 147, 334, 152}, {328, 151, 332, 154}, {325, 153, 329, 158}, {324, 157, 334, 160}};
    const VObj::CArray<VObj::CRect> four = {
        {330, 144, 333, 160}, {327, 146, 331, 149}, {325, 148, 328, 155}, {324, 153, 336, 156}};
    const VObj::CArray<VObj::CRect> one = {{309, 128, 312, 144}, {306, 130, 310, 133}};
    const VObj::CArray<VObj::CRect> three = {{305, 128, 312, 131}, {311, 130, 314, 136}, {308, 134, 313, 137},
                                             {311, 136, 314, 142}, {305, 141, 312, 144}, {304, 129, 307, 132},
                                             {304, 140, 307, 143}};
    for (const auto& [text, upper, lower] :
         {std::tuple("Add \u00BD cup", one, two), {"Add \u00BC cup", one, four}, {"Add \u00BE cup", three, four}}) {
        Tests::CDrawnPage page({600, 300});
        page.Write("Add", 200, 160);
        page.Write("cup", 362, 160);
        for (int32_t step = 0; step < 16; ++step) {
            page.Fill({310 + step, 158 - 2 * step, 313 + step, 160 - 2 * step}, 0);
        }
        for (const VObj::CRect& part : upper) {
            page.Fill(part, 0);
        }
        for (const VObj::CRect& part : lower) {
            page.Fill(part, 0);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), text);
    }
}

}  // namespace
}  // namespace DocumentProcessing
