#include "engine/ReadPages.h"
#include "support/BlindRecognizer.h"

#include <Ocr/ILanguageModels.h>

#include <array>
#include <functional>
#include <span>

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

/// The edges of the ground touch letters, and are no ink. Between lines that are marked one by one there may be gaps.
TEST(RecognizedWords, ReadsTextsOfWhichAPartIsMarkedInGrey) {
    const std::array<VObj::CString, 5> lines{
        "The old clock on the wall had stopped", "long ago, and nobody in the village",
        "knew how to mend it before the winter", "came, so that the children learned to",
        "read the time from the tower's shadow"};
    for (const auto& [height, gap] : {std::pair(60, 0), {42, 2}}) {
        Tests::CDrawnPage page({1500, 900});
        page.Fill({0, 0, 1500, 900}, 245);
        VObj::CString text;
        for (int i = 0; i < 5; ++i) {
            const int top = 262 + height * i;
            page.Fill({i == 0 ? 403 : 146, top, i == 4 ? 507 : 1003, top + height - gap}, 165);
        }
        for (int i = 0; i < 5; ++i) {
            const VObj::CString& line = lines[static_cast<std::size_t>(i)];
            page.Write(line, 150, 240 + height + height * i - (60 - height) / 2);
            text += (text.empty() ? "" : "\n") + line;
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), text) << gap;
    }
}

TEST(RecognizedWords, ReadsTheLargeFirstLetterOfAChapter) {
    for (const auto& [initial, rest, whole] : {std::tuple("T", "he old clock on the wall had stopped", "The old clock"),
                                               {"A", "clock on the wall had stopped today", "A clock on"}}) {
        SCOPED_TRACE(whole);
        Tests::CDrawnPage letter({100, 100});
        letter.WriteHeading(initial, 10, 75, 0, 20);
        letter.Scale(1.7f);
        Tests::CDrawnPage page({1500, 800});
        pixRasterop(page.Get(), 133, 83, 170, 170, PIX_SRC, letter.Get(), 0, 0);
        page.Write(VObj::CString(rest) + "\nlong ago. Nobody in the village knew", 270, 150);
        page.Write("how to mend it, and so the children learned to\nread the time from the shadow of the tower.", 150,
                   270);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::StartsWith(whole));
        EXPECT_THAT(work.GetText(), testing::HasSubstr("\nlong ago. Nobody in the village knew\nhow to mend it"));
    }
}

/// Leaves white gaps between rows and columns of points, as printers with needles do.
void DivideIntoPoints(PIX* page, int distance, int gap) {
    for (l_int32 y = 0; y < pixGetHeight(page); ++y) {
        for (l_int32 x = 0; x < pixGetWidth(page); ++x) {
            if (y % distance < gap || x % distance < gap) {
                pixSetPixel(page, x, y, 255);
            }
        }
    }
}

/// The network of letters that comes with the recogniser takes many of them for others.
TEST(RecognizedWords, ReadsPrintOfNeedles) {
    Tests::CDrawnPage page({1500, 700});
    page.Write(Story, 151, 150);
    DivideIntoPoints(page.Get(), 5, 2);
    PIX* blurred = pixBlockconv(page.Get(), 2, 2);
    pixCopy(page.Get(), blurred);
    pixDestroy(&blurred);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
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

/// It leans a little where the paper lay askew, and so lies inside the cells of a table.
TEST(RecognizedWords, TakesNoLineBetweenColumnsForLetters) {
    Tests::CDrawnPage page({1500, 900});
    VObj::CString rows;
    int y = 300;
    for (const char* const years : {"1 - 2", "3 - 5", "6 - 11", "12 - 19", "20 - 29"}) {
        page.Write(VObj::CString(years) + " years", 150, y);
        page.Write("0.0156", 600, y);
        page.Write("3,533,692", 900, y);
        rows += VObj::CString(rows.empty() ? "" : "\n") + years + " years 0.0156 3,533,692";
        y += 60;
    }
    for (const int line : {240, 570}) {
        page.Fill({140, line, 1150, line + 5}, 0);
    }
    for (y = 240; y < 570; ++y) {
        page.Fill({385 + y / 40, y, 391 + y / 40, y + 1}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetRows(), rows);
}

/// A picture may show only a part of a page, and end within its lines.
TEST(RecognizedWords, ReadsLettersAtTheEdgeOfThePicture) {
    Tests::CDrawnPage page({1500, 700});
    page.WriteBefore("Nobody in the village knew it, nor did I", 1498, 200);
    page.WriteBefore("and if they had asked me, so would I", 1498, 260);
    page.Write("and we never saw our own ox at all", 800, 699);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "Nobody in the village knew it, nor did I\nand if they had asked me, so would I\n"
              "and we never saw our own ox at all");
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

/// By a network, which compares the words of a page.
TEST(RecognizedWords, TellsBoldWords) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    for (const int x : {151, 152, 153}) {
        page.Write("The old clock", x, 250);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto text = work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
    VObj::CUnicodeString bold;
    for (const TextLayout::CRecognizedWord& word : text->words) {
        EXPECT_GT(word.look.seen.bold, 0);
        EXPECT_LT(word.look.seen.italic, 50);
        bold += word.look.seen.bold > 50 ? text->text.substr(static_cast<std::size_t>(word.begin),
                                                             static_cast<std::size_t>(word.end - word.begin))
                                         : u"";
    }
    EXPECT_EQ(bold, u"Theoldclock");
}

TEST(RecognizedWords, LettersWithSlantingStrokesMakeNoWordLean) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("Wendy will always wait in Vienna with Walter", 150, 250);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto text = work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
    for (const TextLayout::CRecognizedWord& word : text->words) {
        EXPECT_LT(word.look.slant, 5) << work.GetText();
    }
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
        for (const int x : {150, 200, 250}) {  // "HHH"
            page.Fill({x, 612, x + 28, 615}, 0);
            for (const int stem : {x, x + 22}) {
                page.Fill({stem - serif, 635, stem + 6 + serif, 638}, 0);
                page.Fill({stem, 600, stem + 6, 638}, 0);
            }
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
    EXPECT_EQ(text->lines.size(), 4u);  // the words that are underlined end no text
    VObj::CUnicodeString underlined;
    for (const TextLayout::CRecognizedWord& word : text->words) {
        const auto begin = static_cast<std::size_t>(word.begin);
        underlined +=
            word.look.isUnderlined ? text->text.substr(begin, static_cast<std::size_t>(word.end) - begin) + u" " : u"";
    }
    EXPECT_EQ(underlined, u"clock on the wall ");
}

/// The lines below them are no frame around the lower ones.
TEST(RecognizedWords, TellsUnderlinedWordsBelowEachOther) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int y = 510;
    for (const auto& [before, words, behind] : {std::array{"They saw ", "half a small hill", " of sand and stone"},
                                                std::array{"There is ", "had a mean mill", " as old as the tower"}}) {
        const int left = 150 + page.Measure(before);
        page.Write(VObj::CString(before) + words + behind, 150, y);
        page.Fill({left, y, left + page.Measure(words), y + 3}, 0);
        y += 56;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto text = work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
    VObj::CUnicodeString underlined;
    for (const TextLayout::CRecognizedWord& word : text->words) {
        const auto begin = static_cast<std::size_t>(word.begin);
        underlined +=
            word.look.isUnderlined ? text->text.substr(begin, static_cast<std::size_t>(word.end) - begin) + u" " : u"";
    }
    EXPECT_TRUE(underlined.ends_with(u"had a mean mill "));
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

TEST(RecognizedWords, ReadsBulletsOfItemsBesideEachOther) {
    Tests::CDrawnPage page({1500, 400});
    const char* const items[][2] = {{"Apples", "Pears"}, {"Cherries", "Plums"}, {"Berries", "Grapes"}};
    for (int line = 0; line < 3; ++line) {
        const int y = 130 + 60 * line;
        for (const int item : {0, 1}) {
            const int x = 200 + 330 * item;
            page.Write(items[line][item], x, y);
            page.Fill({x - 37, y - 20, x - 25, y - 4}, 0);
            page.Fill({x - 39, y - 18, x - 23, y - 6}, 0);
        }
    }
    CWork work(page);
    const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {140, 80, 1400, 300});
    block->recognizerParams = English();
    work.layout->root->children = {block};
    work.Recognize();
    EXPECT_EQ(work.GetText(), "\u2022 Apples \u2022 Pears\n\u2022 Cherries \u2022 Plums\n\u2022 Berries \u2022 Grapes");
}

/// The engine takes them for letters and signs, or leaves them out.
TEST(RecognizedWords, ReadsRingsTrianglesAndDiamondsAsBullets) {
    const auto drawRing = [](Tests::CDrawnPage& page, int y) { page.DrawRing({142, y - 17, 160, y + 1}, 3); };
    const auto drawTinyRing = [](Tests::CDrawnPage& page, int y) { page.DrawRing({179, y - 17, 189, y - 7}, 3); };
    const auto drawDiamonds = [](Tests::CDrawnPage& page, int y) {
        for (const auto& [x, middle] : {std::pair(150, y - 18), {150, y - 4}, {143, y - 11}, {157, y - 11}}) {
            for (int row = -5; row <= 5; ++row) {
                const int reach = 5 - std::abs(row);
                page.Fill({x - reach, middle + row, x + reach + 1, middle + row + 1}, 0);
            }
        }
    };
    const auto drawTriangle = [](Tests::CDrawnPage& page, int y) {
        for (int row = 0; row < 20; ++row) {
            const int end = 142 + 20 - 2 * std::abs(row - 10);
            page.Fill({142, y - 20 + row, end, y - 19 + row}, 0);
            page.Fill({145, y - 20 + row, end - 5, y - 19 + row}, 255);
        }
    };
    const auto drawSquare = [](Tests::CDrawnPage& page, int y) { page.Fill({160, y - 20, 180, y}, 0); };
    const std::pair<std::string, std::function<void(Tests::CDrawnPage&, int)>> bullets[] = {{"\u25E6 ", drawRing},
                                                                                            {"\u25E6 ", drawTinyRing},
                                                                                            {"\u2022 ", drawTriangle},
                                                                                            {"\u2022 ", drawDiamonds},
                                                                                            {"\u2022 ", drawSquare}};
    for (const auto& [bullet, draw] : bullets) {
        Tests::CDrawnPage page({1500, 1000});
        for (int line = 0; line < 3; ++line) {
            const char* const texts[] = {"The old clock", "had stopped long ago", "and nobody knew why"};
            page.Write(texts[line], 200, 250 + 60 * line);
            draw(page, 250 + 60 * line);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(),
                  bullet + "The old clock\n" + bullet + "had stopped long ago\n" + bullet + "and nobody knew why");
    }
}

/// As signatures, or letters of fonts and scripts that the engine hasn't learned. A name that it doesn't know stays,
/// but not one in their midst.
TEST(RecognizedWords, KeepsLinesThatCannotBeReadAsPictures) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("The keeper of the lighthouse had\ngone fishing with his Grzwlk boat", 200, 150);
    page.Write("another storm began at midnight\nbegan at midnight another boat", 200, 450);
    page.Write("whose brass wheels the children\nthe children whose brass wheels    clock", 212, 450);
    page.Write("and came back late in the evening", 200, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "The keeper of the lighthouse had\ngone fishing with his Grzwlk boat\n\uFFFC\n"
              "and came back late in the evening");
}

/// Other names stay, however strange they are.
TEST(RecognizedWords, KeepsFormulasAsPicturesInTheirLines) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("The wheels of GRZWLK are brass\nThere are n", 150, 600);
    const int sign = 150 + page.Measure("There are n ");  // that of a set's members
    page.DrawRing({sign, 637, sign + 24, 661}, 3);
    page.Fill({sign + 14, 637, sign + 24, 661}, 255);
    page.Fill({sign, 648, sign + 14, 651}, 0);
    page.Write("N wheels in the clock", sign + 30, 660);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(),
                testing::EndsWith("The wheels of GRZWLK are brass\nThere are \uFFFC wheels in the clock"));
}

/// There, somebody would rather correct a letter than get a scrap of the scan.
TEST(RecognizedWords, KeepsUnsureWordsAmongWornOnes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("There are n", 150, 660);
    const int sign = 150 + page.Measure("There are n ");
    page.DrawRing({sign, 637, sign + 24, 661}, 3);
    page.Fill({sign + 14, 637, sign + 24, 661}, 255);
    page.Fill({sign, 648, sign + 14, 651}, 0);
    page.Write("N wheels in the clock", sign + 30, 660);
    page.Write("The storm began and another whistle began", 150, 750);
    page.Fill({150 + page.Measure("The "), 742, 1400, 753}, 255);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("N wheels in the clock"));
}

/// The engine seems sure of such large letters, whatever it takes them for. Names with a "Q" are written in one line.
TEST(RecognizedWords, KeepsNamesOfHeadingsWithLettersAtSeveralHeightsAsPictures) {
    constexpr int size = 16;
    Tests::CDrawnPage page({1500, 400});
    page.WriteHeading("L", 150, 150, 0, size);
    page.Write("A", 174, 137);
    page.WriteHeading("T", 199, 150, 0, size);
    page.WriteHeading("E", 231, 163, 0, size);
    page.WriteHeading("X", 261, 150, 0, size);
    page.WriteHeading("wheels of the clock", 323, 150, 0, size);
    page.WriteHeading("wheels of the clock BRQLK", 150, 300, 0, 20);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "\uFFFC wheels of the clock\nwheels of the clock BRQLK");
}

/// The engine takes small letters below their line for commas, or for others. What ends with a comma stays, though old
/// prints have large ones behind their numbers.
TEST(RecognizedWords, KeepsSymbolsOfFormulasAsPictures) {
    for (const auto& [word, found] : {std::pair("n", "\uFFFC"), std::pair("26", "26,")}) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 150);
        const VObj::CString begin = VObj::CString("The wheels at a, b, or ") + word;
        page.Write(begin.c_str(), 150, 660);
        const int end = 150 + page.Measure(begin.c_str());
        page.Fill({end + 3, 655, end + 8, 675}, 0);
        page.Write("in the old clock", end + 36, 660);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(),
                    testing::EndsWith(VObj::CString("The wheels at a, b, or ") + found + " in the old clock"));
    }
}

/// Their last letters reach below the line, too, more than usual where most others beside them are tall.
TEST(RecognizedWords, KeepsShortWordsOfHeadings) {
    Tests::CDrawnPage page({1500, 500});
    page.Write("My BIG BELL IN THE TOWER", 150, 150);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "My BIG BELL IN THE TOWER");
}

/// The engine takes them for others, which don't reach below their line.
TEST(RecognizedWords, KeepsLettersOfOtherScriptsAsPictures) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("The wheels at", 150, 660);
    const int letter = 154 + page.Measure("The wheels at ");
    page.Write("n", letter, 660);
    page.Fill({letter + 16, 645, letter + 20, 672}, 0);
    page.Write("in the old clock", letter + 44, 660);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("The wheels at \uFFFC in the old clock"));
}

/// The engine takes them for dashes and other signs.
TEST(RecognizedWords, ReadsArrows) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Open the clock", 150, 660);
    const int arrow = 150 + page.Measure("Open the clock ");
    page.Fill({arrow, 647, arrow + 40, 650}, 0);
    for (int i = 0; i < 10; ++i) {
        page.Fill({arrow + 39 - i, 648 - i, arrow + 43 - i, 649 + i}, 0);
    }
    page.Write("Wheels", arrow + 58, 660);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Open the clock \u2192 Wheels"));
}

/// The engine takes them for letters, too.
TEST(RecognizedWords, ReadsTrianglesWithinLines) {
    Tests::CDrawnPage page({1500, 1000});
    const auto draw = [&](int x, int y, int size, uint8_t light) {
        for (int i = 0; i < size; ++i) {
            page.Fill({x, y + i, x + std::max(size - std::abs(2 * i + 1 - size), 1), y + i + 1}, light);
        }
    };
    page.Write(Story, 150, 150);
    page.Write("Open the clock here", 150, 660);
    const int triangle = 150 + page.Measure("Open the clock here ");
    draw(triangle, 636, 24, 0);
    page.Write("Wheels", triangle + 44, 660);
    const int empty = triangle + 44 + page.Measure("Wheels ");
    draw(empty, 636, 24, 0);
    draw(empty + 3, 641, 14, 255);
    page.Write("Brass", empty + 44, 660);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Open the clock here \u25B6 Wheels \u25B7 Brass"));
}

/// The engine takes them for letters, and the numbers of telephones become longer then.
TEST(RecognizedWords, KeepsSmallPicturesBeforeTheirWords) {
    const auto drawEnvelope = [](Tests::CDrawnPage& page, int x, int y) {
        page.Fill({x, y - 28, x + 42, y}, 0);
        page.Fill({x + 3, y - 25, x + 39, y - 3}, 255);
        for (int i = 0; i < 18; ++i) {
            page.Fill({x + 3 + i, y - 25 + i * 3 / 4, x + 5 + i, y - 21 + i * 3 / 4}, 0);
            page.Fill({x + 37 - i, y - 25 + i * 3 / 4, x + 39 - i, y - 21 + i * 3 / 4}, 0);
        }
    };
    Tests::CDrawnPage page({1500, 600});
    page.Write("The harbour office\nharbour at example dot com\n03131 465488\n12\nHarbour street", 260, 150);
    page.Write("8", 210, 150);
    for (const int y : {210, 270, 330}) {
        drawEnvelope(page, 200, y);
    }
    page.DrawRing({208, 358, 234, 384}, 8);  // a pin, which looks a little like a letter
    page.Fill({218, 382, 224, 394}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "8 The harbour office\n\uFFFC harbour at example dot com\n\uFFFC 03131 465488\n\uFFFC 12\n\uFFFC Harbour "
              "street");
}

/// Half a "v" that stands apart looks like a sign, but others stand within words.
TEST(RecognizedWords, KeepsWornLettersAsTexts) {
    Tests::CDrawnPage page({1500, 400});
    const auto write = [&](const VObj::CString& text, int x, int y) {
        for (const char letter : text) {
            for (int i = 0; letter == 'v' && i < 20; ++i) {
                page.Fill({x + 1 + i / 2, y - 20 + i, x + 6 + i / 2, y - 19 + i}, 0);
            }
            if (letter != 'v') {
                page.Write(VObj::CString(1, letter), x, y);
            }
            x += page.Measure(VObj::CString(1, letter)) + 2;
        }
    };
    write("they    v ane as no ocean ran over us", 150, 150);
    write("seven doves have given every lover gloves", 150, 210);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(" have given every lover gloves"));
}

/// Ink fills the upper half of each "a", which looks like a sign then, and typewriters leave much room between letters.
TEST(RecognizedWords, KeepsTypedLettersFullOfInkAsTexts) {
    constexpr int room = 14;
    Tests::CDrawnPage page({1900, 500});
    const auto write = [&](const VObj::CString& text, int x, int y) {
        for (const char letter : text) {
            const int width = page.Measure(VObj::CString(1, letter));
            page.Write(VObj::CString(1, letter), x, y);
            if (letter == 'a') {
                page.Fill({x + 3, y - 19, x + width - 3, y - 9}, 0);
            }
            x += width + room;
        }
    };
    write("there is a man who has a large boat and a small car", 120, 150);
    write("a lady ran past a garden and saw a cat and a bat", 120, 210);
    write("that all came back again as a storm began at sea", 120, 270);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("who has a large boat and a small car"));
}

/// They are no lines between texts, nor signs.
TEST(RecognizedWords, KeepsThickBarsBeforeHeadings) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("Education\nSchool of pilots\nHarbour office\nWork\nMaster of the harbour", 500, 150);
    for (const int y : {150, 330}) {
        page.Fill({180, y - 20, 440, y - 8}, 90);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "\uFFFC Education\nSchool of pilots\nHarbour office\n\uFFFC Work\nMaster of the harbour");
}

/// They stand higher.
TEST(RecognizedWords, TakesNoStarsBeforeNotesForBullets) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 200, 250);
    page.Fill({165, 401, 175, 411}, 0);
    page.Fill({163, 403, 177, 409}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("the shadow of the church"));
    EXPECT_THAT(work.GetText(), testing::Not(testing::HasSubstr("\u2022")));
}

/// As the "I" of italics does.
TEST(RecognizedWords, TellsLettersThatLeanLikeStrokes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    page.Write("/mportant letters are in /home", 150, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nImportant letters are in /home"));
}

TEST(RecognizedWords, ReadsDashesBeforeTheItemsOfLists) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 200, 250);
    page.Fill({142, 358, 182, 361}, 0);
    page.Fill({174, 418, 189, 421}, 0);  // as that of "-v"
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("\n\u2014 so the children"));
    EXPECT_THAT(work.GetText(), testing::Not(testing::HasSubstr("\u2013 the shadow")));
}

TEST(RecognizedWords, FindsThePointsOfSmallNumbers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 200, 250);
    for (const int y : {800, 860, 920}) {  // close to their figures
        page.Write(y == 860 ? "7" : "1", 200, y);
        page.Fill({220, y - 4, 224, y}, 0);
        page.Write("1", 225, y);
        page.Write("Clocks and bells", 300, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(),
                testing::EndsWith("\n1.1 Clocks and bells\n7.1 Clocks and bells\n1.1 Clocks and bells"));
}

/// The points are paler than all else, and typewriters leave much room around them.
TEST(RecognizedWords, FindsThePalePointsOfTypewrittenNumbers) {
    constexpr int pitch = 22;
    constexpr std::string_view line = "He paid 88.17 at the old mill";
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (const int y : {700, 770, 840}) {
        for (std::size_t i = 0; i < line.size(); ++i) {
            const VObj::CString letter(1, line[i]);
            const int left = 150 + static_cast<int>(i) * pitch;
            if (line[i] == '.') {
                page.Fill({left + 8, y - 5, left + 13, y}, 150);
            } else {
                page.Write(letter, left + (pitch - page.Measure(letter)) / 2, y);
            }
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nHe paid 88.17 at the old mill\nHe paid 88.17 at the old mill"));
}

TEST(RecognizedWords, TellsSmallCommasFromPoints) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 200, 250);
    int y = 700;
    for (const int tail : {5, 5, 5, 0}) {
        page.Write("0", 200, y);
        page.Fill({221, y - 3, 225, y + tail}, 0);
        page.Write("3057", 230, y);
        y += 70;
    }
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::EndsWith("\n0,3057\n0,3057\n0,3057\n0.3057"));
}

/// Poor print leaves little of them, but no sentence ends before a small letter.
TEST(RecognizedWords, TellsWornCommasFromPoints) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 200, 250);
    const int end = 200 + page.Measure("He was in the garden");
    int y = 700;
    for (const int tail : {3, 0}) {
        page.Write("He was in the garden", 200, y);
        page.Fill({end + 2, y - 4, end + 5, y}, 0);
        page.Fill({end + 3, y, end + 5, y + tail}, 0);
        page.Write("and they were at home", end + 20, y);
        y += 70;
    }
    page.Write("He was in the garden", 200, y);
    page.Fill({end + 2, y - 4, end + 6, y + 3}, 0);
    page.Write("Anna was at home", end + 20, y);
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nHe was in the garden, and they were at home\n"
                                                  "He was in the garden. and they were at home\n"
                                                  "He was in the garden, Anna was at home"));
}

/// Worn commas look like points, but before a small letter there is none. One before a capital letter looks like these.
TEST(RecognizedWords, TellsSignsByOthersOfTheirPage) {
    Tests::CDrawnPage page({1500, 1000});
    VObj::CString text =
        "Nobody in the village knew how to mend it and\n"
        "so the children learned to read the time from\n"
        "the shadow of the church tower in the square";
    page.Write(text, 200, 250);
    const int end = 200 + page.Measure("He was in the garden");
    int y = 500;
    for (const VObj::CString next :
         {"and they were at home", "and so was the clock", "then at home", "Anna was at home"}) {
        page.Write("He was in the garden", 200, y);
        page.Fill({end + 2, y - 4, end + 5, y}, 0);
        page.Fill({end + 3, y, end + 5, y + 3}, 0);
        page.Write(next, end + 20, y);
        text += "\nHe was in the garden, " + next;
        y += 70;
    }
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), text);
}

/// Takes some letters for others, and isn't sure of them but for the last one.
class CMisreader final : public Tests::CBlindRecognizer {
public:
    Ocr::CDictionary GetDictionary(uint32_t, int32_t script) override {
        return reader->GetDictionary(reader->GetParamsId(English()), script);
    }
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels& page,
                                                      const VObj::CArray<VObj::CRect>& lines, uint32_t, bool isCell,
                                                      const Ocr::CProgress& progress) override {
        constexpr std::array<VObj::CUnicodeStringView, 2> misread[] = {
            {u"hot", u"hor"}, {u"1930", u"193O"}, {u"1932", u"1952"}, {u"litres", u"litnes"}, {u"garden.", u"garden,"}};
        auto text = reader->Read(page, lines, reader->GetParamsId(English()), isCell, progress);
        for (const auto& [right, wrong] : misread) {
            const std::size_t place = text->text.find(right);
            std::erase(text->knownWords, static_cast<int32_t>(place));
            for (std::size_t i = 0; place != text->text.npos && i < right.size(); ++i) {
                text->text[place + i] = wrong[i];
                text->chars[place + i].isDoubtful = right[i] != wrong[i] && right != u"litres";
            }
        }
        return text;
    }

private:
    const VObj::CPtr<Ocr::IRecognizerSession> reader =
        VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
};

TEST(RecognizedWords, TellsLettersAndFiguresByOthersOfTheirPage) {
    Tests::CDrawnPage page({1500, 900});
    const VObj::CString text =
        "The summer was so hot that nobody went out before\n"
        "the sun was over the roofs of the other houses. Our\n"
        "Only neighbour, Otto, rested. Of all years of his own\n"
        "he remembered 1930, 1931, 1932, 1933 and 1935 best,\n"
        "with 503 litres of rain in 1935 and 305 in 1933.";
    page.Write(text, 200, 250);
    CWork work(page, VObj::Make<CMisreader>());
    work.layout->root->children.push_back(
        MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {150, 150, 1450, 700}));
    work.Recognize();
    EXPECT_EQ(work.GetText(), text);
}

TEST(RecognizedWords, TellsPointsByOthersOfTheirPage) {
    Tests::CDrawnPage page({1500, 900});
    const VObj::CString text =
        "The children were tired, hungry, and cold, but they\n"
        "went on to the old mill. Nobody was there. They saw\n"
        "the garden. Anna was the first, as ever, to find it.";
    page.Write(text, 200, 250);
    CWork work(page, VObj::Make<CMisreader>());
    work.layout->root->children.push_back(
        MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {150, 150, 1450, 700}));
    work.Recognize();
    EXPECT_EQ(work.GetText(), text);
}

/// The second block begins in the last line of the first one.
TEST(RecognizedWords, ReadsLinesOfTwoBlocksOnce) {
    Tests::CDrawnPage page({1500, 900});
    const VObj::CString text = "Nobody went out before\nthe sun was over the roofs\nof the other houses.";
    page.Write(text, 200, 250);
    CWork work(page, VObj::Make<CMisreader>());
    for (const VObj::CRect& place : {VObj::CRect{150, 200, 1450, 325}, VObj::CRect{150, 280, 1450, 400}}) {
        work.layout->root->children.push_back(MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", place));
    }
    work.Recognize();
    EXPECT_EQ(work.GetText(), text);
}

TEST(RecognizedWords, ReadsSmallSignsOnceAndWhole) {
    const auto read = [](float scale) {
        Tests::CDrawnPage page({1500, 1400});
        page.Write(Story, 150, 150);
        int y = 600;
        for (const int stem : {5, 7}) {
            page.Write("Found: 20 ug/kg of salt", 150, y);
            const int left = 153 + page.Measure("Found: 20 ");
            page.Fill({left, y - 18, left + stem, y + 8}, 0);
            y += 70;
        }
        const VObj::CString end = "were seen as we went on.";
        page.Write(end, 150, y);
        L_BMF* small = bmfCreate(nullptr, 6);
        pixSetTextline(page.Get(), small, "11", 0, 153 + page.Measure(end), y - 13, nullptr, nullptr);
        bmfDestroy(&small);
        page.Scale(scale);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        return work.GetText();
    };
    EXPECT_THAT(read(0.35f), testing::HasSubstr("\nFound: 20 \u00B5g/kg of salt\nFound: 20 \u00B5g/kg of salt\n"));
    EXPECT_THAT(read(0.45f), testing::EndsWith("went on.11"));
}

/// A fraction of small figures, which a stroke divides. Answers where it ends.
int DrawFraction(Tests::CDrawnPage& page, const char* above, const char* below, int x, int y) {
    L_BMF* small = bmfCreate(nullptr, 6);
    pixSetTextline(page.Get(), small, above, 0, x, y - 11, nullptr, nullptr);
    l_int32 width = 0;
    bmfGetStringWidth(small, above, &width);
    const int left = x + width;
    for (int i = 0; i < 27; ++i) {
        page.Fill({left + i / 2, y - i, left + 3 + i / 2, y - i + 1}, 0);
    }
    pixSetTextline(page.Get(), small, below, 0, left + 11, y, nullptr, nullptr);
    bmfDestroy(&small);
    return left + 30;
}

TEST(RecognizedWords, ReadsFractions) {
    Tests::CDrawnPage page({1500, 1100});
    page.Write(Story, 150, 150);
    VObj::CString rows;
    int y = 700;
    for (const auto& [above, below, fraction] :
         {std::tuple("1", "2", "\u00BD"), {"1", "4", "\u00BC"}, {"3", "4", "\u00BE"}}) {
        page.Write("It takes 3", 150, y);
        page.Write("inch disks", DrawFraction(page, above, below, 153 + page.Measure("It takes 3"), y) + 12, y);
        page.Write("cup of flour", DrawFraction(page, above, below, 150, y + 60) + 12, y + 60);
        rows += VObj::CString("\nIt takes 3") + fraction + " inch disks\n" + fraction + " cup of flour";
        y += 120;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(rows));
}

/// It is no "4", though only the stroke is there at its foot.
TEST(RecognizedWords, ReadsHalvesWithLongStrokes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("It takes 3", 150, 700);
    const int left = 153 + page.Measure("It takes 3");
    const int right = DrawFraction(page, "1", "2", left, 700);
    for (int i = 0; i < 12; ++i) {
        page.Fill({right - 30 - i / 2, 700 + i, right - 27 - i / 2, 701 + i}, 0);
    }
    page.Write("inch disks", right + 16, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nIt takes 3\u00BD inch disks"));
}

/// As some typewriters have them. The engine takes them for halves.
TEST(RecognizedWords, ReadsFoursOfTwoStrokes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (int i = 0; i < 21; ++i) {
        page.Fill({163 - i / 7, 770 + i, 167 - i / 7, 771 + i}, 0);
    }
    page.Fill({160, 790, 169, 793}, 0);
    page.Fill({170, 778, 174, 800}, 0);
    page.Fill({170, 790, 176, 793}, 0);
    page.Write("11", 800, 800);
    page.Scale(0.8f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\n4\n11"));
}

/// At low resolutions, the engine takes them for others that look alike.
TEST(RecognizedWords, TellsFiguresByTheirShapes) {
    Tests::CDrawnPage page({1500, 1100});
    page.Write(Story, 200, 250);
    for (const int y : {700, 770, 840}) {
        page.Write("3,89", 200, y);
        for (const int middle : {y - 20, y - 9}) {  // serifs, which nearly make the "3" an "8"
            page.Fill({200, middle - 7, 202, middle - 3}, 0);
            page.Fill({200, middle + 4, 202, middle + 6}, 0);
        }
        page.Write("3", 400, y);
        page.Fill({423, y - 27, 429, y - 20}, 0);
        page.Write("949.75", 434, y);
    }
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::EndsWith("\n3,89 3'949.75\n3,89 3'949.75\n3,89 3'949.75"));
}

/// What is drawn with the bits of each row.
void DrawRows(Tests::CDrawnPage& page, std::span<const uint64_t> rows, int x, int y, int size) {
    constexpr int width = 57;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const int top = y + static_cast<int>(row) * size;
        for (int bit = 0; bit < width; ++bit) {
            if ((rows[row] >> (width - 1 - bit) & 1) != 0) {
                page.Fill({x + bit * size, top, x + (bit + 1) * size, top + size}, 0);
            }
        }
    }
}

/// Writes quotations whose marks have such strokes, with round ends if these are wider.
void WriteQuotations(Tests::CDrawnPage& page, int width, int end, int gap) {
    const auto draw = [&](int x, int y) {
        for (const int stroke : {x, x + std::max(width, end) + gap}) {
            page.Fill({stroke, y - 30, stroke + width, y - 17}, 0);
            if (end > width) {
                page.DrawRing({stroke, y - 17 - end, stroke + end, y - 17}, end / 2.0);
            }
        }
        return x + 2 * std::max(width, end) + gap + 3;
    };
    int y = 640;
    for (const VObj::CString text : {"I see the wheels,", "Even if it is,", "There are wheels."}) {
        const int begin = draw(150, y);
        page.Write(text, begin, y);
        page.Write("he said", draw(begin + page.Measure(text) + 3, y) + 10, y);
        y += 70;
    }
}

/// The engine takes their strokes for marks of their own.
TEST(RecognizedWords, CountsTheStrokesOfQuotationMarks) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    WriteQuotations(page, 7, 0, 8);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\n\"I see the wheels,\" he said\n"
                                                  "\"Even if it is,\" he said\n\"There are wheels.\" he said"));
}

/// Of small ones, some seem to be straight.
TEST(RecognizedWords, BothMarksOfAQuotationAreAlike) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    WriteQuotations(page, 3, 8, 3);
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(),
                testing::EndsWith("\n\u201CI see the wheels,\u201D he said\n\u201CEven if it is,\u201D he said\n"
                                  "\u201CThere are wheels.\u201D he said"));
}

/// As scanned at a low resolution: the strokes of the quotation mark touch each other, like those of a small figure.
TEST(RecognizedWords, TakesNoQuotationMarkForANote) {
    constexpr uint64_t end[] = {0x420,
                                0xEE0,
                                0xEF0,
                                0x630,
                                0x620,
                                0x8000460,
                                0x18000CC0,
                                0xE1C0FC7F0F8000,
                                0x60C18E7F188000,
                                0x70E30638180000,
                                0x60E30038180000,
                                0x70C700381E0000,
                                0x70C700380F0000,
                                0x60C3003803C000,
                                0x60C3003001C000,
                                0x70C3803820C000,
                                0x3FE1C63931C000,
                                0x3EE0FC1F1F0000};
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("There by two aqued", 150, 700);
    const int left = 153 + page.Measure("There by two aqued");
    DrawRows(page, end, left, 700 - 2 * 19, 2);
    page.Write("and more", left + 130, 700);
    page.Scale(0.5f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("ucts\u201D and more"));
}

/// Scanned at a low resolution, where the letter nearly touches the brackets.
TEST(RecognizedWords, ReadsTheLetterInBracketsBeforeAClause) {
    constexpr uint64_t number[] = {0x1930, 0x3998, 0x301C, 0x600C, 0x610E, 0xE186, 0xC186, 0xC186, 0xC186, 0xC187,
                                   0xC187, 0xC187, 0xC186, 0xC186, 0xE186, 0x600E, 0x600C, 0x301C, 0x1818, 0x1810};
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    DrawRows(page, number, 76, 606, 2);
    page.Write("the clock on the wall had stopped long ago\nthe shadow of the church tower in the square.", 300, 640);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("\n(i)\nthe clock"));
}

TEST(RecognizedWords, TakesNoLowQuotationMarkForTwoCommas) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(VObj::CString(Story) + "\nHe said ,,the old clock\" and went", 150, 150);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nHe said \u201Ethe old clock\u201C and went"));
}

/// The engine may cut them, so that what is left looks like a dot.
TEST(RecognizedWords, TakesNoHyphensBetweenWordsForDots) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    VObj::CString text = Story;
    int y = 600;
    for (const VObj::CString name : {"EYES", "LEGS", "CHIN", "PAWS"}) {
        const int x = 164 + page.Measure(name);
        page.Write(name, 150, y);
        page.Fill({x, y - 12, x + 12, y - 8}, 0);
        page.Write("large and round, with the width of an eye", x + 26, y);
        text += "\n" + name + " - large and round, with the width of an eye";
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), text);
}

/// Their upper points stand alone before the lines, too.
TEST(RecognizedWords, TakesNoColonsBeforeLinesForBullets) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    VObj::CString text = Story;
    int y = 600;
    for (const char* const value :
         {"Brass and iron wheels", "Two towers in the village", "Small ones of brass", "Oak doors with iron"}) {
        for (const int top : {y - 20, y - 7}) {
            page.Fill({150, top + 1, 157, top + 6}, 0);
            page.Fill({151, top, 156, top + 7}, 0);
        }
        page.Write(value, 200, y);
        text += VObj::CString("\n: ") + value;
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), text);
}

TEST(RecognizedWords, TakesNoLoneSignOfACurrencyForDirt) {
    Tests::CDrawnPage page({1700, 1000});
    page.Write(Story, 150, 150);
    page.Write("Clocks", 150, 640);
    page.Write("$", 700, 640);
    page.Write("104.58", 1300, 640);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::HasSubstr("$"));
}

/// What is at the ends of their strokes tells an "I" from an "l", a "j" from an "i", and a curved apostrophe.
TEST(RecognizedWords, TellsStrokesByTheirEnds) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const auto writeAround = [&](const char* before, std::initializer_list<VObj::CRect> strokes, const char* behind,
                                 int y) {
        page.Write(before, 150, y);
        const int left = 153 + page.Measure(before);
        int right = 0;
        for (const VObj::CRect& stroke : strokes) {
            page.Fill({left + stroke.left, y + stroke.top, left + stroke.right, y + stroke.bottom}, 0);
            right = std::max(right, stroke.right);
        }
        page.Write(behind, left + right + 3, y);
    };
    writeAround("Nobody saw ", {{0, -34, 10, -31}, {2, -31, 7, -3}, {0, -3, 10, 0}}, "an come home", 600);
    writeAround("See www.", {{1, -28, 5, -24}, {1, -20, 5, 4}, {0, 4, 4, 5}, {0, 5, 3, 6}}, "verein.de for more", 660);
    writeAround("Nobody knew if you", {{0, -29, 6, -25}, {4, -25, 6, -22}, {3, -22, 5, -20}, {2, -20, 4, -18}},
                "d come", 720);
    writeAround("Nobody knew what ", {{0, -31, 9, -23}, {2, -23, 7, 0}}, "s in the box", 780);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nNobody saw Ian come home\nSee www.jverein.de for more\n"
                                                  "Nobody knew if you\u2019d come\nNobody knew what is in the box"));
}

/// As printed in italics and scanned: the 1 has a short stroke at its top, where a 7 has a bar.
/// Only what stands around them, or elsewhere on the page, tells them apart.
TEST(RecognizedWords, TellsLettersThatLookAlikeByTheirSurroundings) {
    Tests::CDrawnPage page({1500, 1600});
    page.Write(Story, 150, 150);
    int y = 700;
    for (const char* const line :
         {"I. Wash the apples", "2. Can 1 help you with 1 of them. 1 agree", "He wrote refleq and refleq,",
          "and then refleg", "The Garden ................... 12", "The House ................... IS",
          "The Street ................... 17", "The *garden\" is in Figure l(b)",
          "As far as | know, it was at 25 -C, or in room 7-C", "Copyright @ 2009 Smith", "The law $ 5-2",
          "The book >Brass Wheels< and xOld Clocks< were sold"}) {
        page.Write(line, 150, y);
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(
        work.GetText(),
        testing::EndsWith(
            "\n1. Wash the apples\n2. Can I help you with 1 of them. I agree\n"
            "He wrote refleq and refleq,\nand then refleq\nThe Garden ................... 12\n"
            "The House ................... 15\nThe Street ................... 17\n"
            "The \"garden\" is in Figure 1(b)\n"
            "As far as I know, it was at 25 \u00B0C, or in room 7-C\nCopyright \u00A9 2009 Smith\nThe law \u00A7 5-2\n"
            "The book \u00BBBrass Wheels\u00AB and \u00BBOld Clocks\u00AB were sold"));
}

TEST(RecognizedWords, TellsOnesOfItalicsFromSevens) {
    constexpr uint64_t twelve[] = {0x18001FE0,   0x1F8003FF0,  0x3F800C0F8, 0x70008078,  0x70010038,   0x7000003C,
                                   0xF000003C,   0xE0000038,   0xE0000078,  0x1E0000078, 0x1C0000070,  0x1C00000E0,
                                   0x1C00001C0,  0x3800003C0,  0x380000300, 0x780000E00, 0x700001C00,  0x700003800,
                                   0x700006000,  0xF0000C000,  0xE00038000, 0xE00060000, 0x1E000C00C0, 0x1C003C01C0,
                                   0x3E007FFF80, 0x1FF80FFFF80};
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (const int y : {700, 760}) {
        page.Write("They saw it (", 150, y);
        const int begin = 152 + page.Measure("They saw it (");
        DrawRows(page, twelve, begin - 15, y - 26, 1);
        page.Write(").", begin + 38, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nThey saw it (12).\nThey saw it (12)."));
}

/// As printed in italics and scanned, where the last figure touches the bracket. Among upright words, the engine
/// loses the ones, or takes them for strokes.
TEST(RecognizedWords, ReadsRangesInItalics) {
    constexpr uint64_t begin[] = {
        0x3000000000000,   0x6000000000000,   0xC000000000400,   0x180000E0001FC0,  0x18000FE00070E0,
        0x300007C000E0E0,  0x700003C001C070,  0x600003C0038070,  0xE0000380078070,  0xE00003800F0070,
        0xE00003800F0070,  0x1C00007800E0070, 0x1C00007001E00F0, 0x1C00007003C00F0, 0x1C0000E003C00F0,
        0x1C0000E003C01E0, 0x1C0000E003801E0, 0x1C0000E007801E0, 0x1C0001C007801C0, 0x1C0001C007803C0,
        0x1C0001C0070039F, 0x1C000380070079F, 0x1C0003800700780, 0xC0003800700F00,  0xE0007000700E00,
        0xE0007000701E00,  0x6000F000381800,  0x6001F800387000,  0x7007FE001FE000,  0x30000000028000,
        0x18000000000000,  0x18000000000000,  0xC000000000000,   0x6000000000000,   0x2000000000000};
    constexpr uint64_t middle[] = {0x0,
                                   0x0,
                                   0x1,
                                   0x1800003,
                                   0xF000007,
                                   0x3F00000E,
                                   0xF00001C,
                                   0xE000038,
                                   0xE000060,
                                   0xE0000C0,
                                   0x1E00018E,
                                   0x1C00031E,
                                   0x1C00061C,
                                   0x3C000C1C,
                                   0x3800181C,
                                   0x38003038,
                                   0x38006038,
                                   0x7000C078,
                                   0x70018070,
                                   0x70030070,
                                   0x1FFFE00E007FFFE,
                                   0x1FFFE00E001FFFE,
                                   0xE00000E0,
                                   0x1E00000E0,
                                   0x1C00000C0,
                                   0x1C00001C0,
                                   0x3C00001C0,
                                   0x3C00001C0,
                                   0x1FF8000FE0,
                                   0xEB0001FF0};
    constexpr uint64_t end[] = {
        0xC0000000000000, 0x1C0000000000000, 0x1E0000000000000, 0x130000000000000, 0x18000000000000, 0x18000000000000,
        0xC000000000000,  0xE000000000000,   0x6000000000000,   0x6000000000000,   0x7000000000000,  0x7000000000000,
        0x3000000000000,  0x3800000000000,   0x3800000000000,   0x3800000000000,   0x3800000000000,  0x3800000000000,
        0x3800000000000,  0x3800000000000,   0x3800000000000,   0x3800000000000,   0x3800000000000,  0x3000000000000,
        0x7000000000000,  0x7000000000000,   0x7000000000000,   0x6000000000000,   0xE000000000000,  0xC000000000000,
        0x1C000000000000, 0x18000000000000,  0x30000000000000,  0x30000000000000,  0x60000000000000, 0xC0000000000000};
    for (const float scale : {0.8f, 0.9f, 1.0f, 1.1f}) {
        SCOPED_TRACE(scale);
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 150);
        page.Write("They saw it", 150, 760);
        const int x = 164 + page.Measure("They saw it");
        DrawRows(page, begin, x, 730, 1);
        DrawRows(page, middle, x + 57, 730, 1);
        DrawRows(page, end, x + 114, 730, 1);
        page.Write(". Nobody knew", x + 130, 760);
        page.Scale(scale);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::EndsWith("They saw it (10\u201314). Nobody knew"));
    }
}

/// Typewriters leave much room behind a comma, and other letters beside a "1".
TEST(RecognizedWords, SeesNoBlanksInNumbers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (const int y : {700, 760, 820}) {
        page.Write("They saw 2,", 150, y);
        page.Write("860,647 and 1,1", 150 + page.Measure("They saw 2,") + 12, y);
        page.Write("16.9 clocks", 150 + page.Measure("They saw 2,860,647 and 1,1") + 21, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nThey saw 2,860,647 and 1,116.9 clocks"));
}

/// Old figures look like letters, and a zero like an "O".
TEST(RecognizedWords, ReadsNoLettersInNumbers) {
    Tests::CDrawnPage page({1500, 1300});
    page.Write(Story, 150, 150);
    int y = 700;
    for (const char* const line :
         {"She paid $25 and he paid $s,", "or $6,ooo for 8OO apples", "Phone o2 55 o1 6O or 555-O119",
          "Account GBOO ABCD 0012 3456", "or part DEMO01987", "One of CO2 in all", "Paid 7.977.82 and 12.50 and 3.20",
          "The Old Mill, Ely, EP2 INN"}) {
        page.Write(line, 150, y);
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(),
                testing::EndsWith("She paid $25 and he paid $5,\nor $6,000 for 800 apples\n"
                                  "Phone 02 55 01 60 or 555-0119\nAccount GB00 ABCD 0012 3456\n"
                                  "or part DEMO01987\nOne of CO2 in all\nPaid 7,977.82 and 12.50 and 3.20\n"
                                  "The Old Mill, Ely, EP2 1NN"));
}

/// The sign between measures stands above the line, unlike an "x", and old figures
/// reach below the line, unlike an "s".
TEST(RecognizedWords, TellsSignsOfNumbersByTheirPlaces) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int end = 150;
    const auto write = [&](const char* text, int y) {
        page.Write(text, end, y);
        end += page.Measure(text);
    };
    write("The box is 40 ", 640);
    write("x", 635);
    write(" 60 inches", 640);
    end = 150;
    write("Come on ", 780);
    Tests::CDrawnPage figure({60, 60});
    figure.Write("2", 10, 50);
    figure.Scale(0.75f);
    pixRasterop(page.Get(), end + 4, 780 - 37, 30, 40, PIX_SRC, figure.Get(), 4, 0);
    end += 24;
    write("5", 787);
    write(" May to the old mill", 780);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nThe box is 40 \u00D7 60 inches\n"
                                                  "Come on 25 May to the old mill"));
}

/// Some of them are made of underscores that don't touch, and are no longer than a dash.
TEST(RecognizedWords, ShortLinesToWriteOnStay) {
    constexpr int length = 20;
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int end = 150;
    for (const char* const text : {"The child comes on ", " and goes on "}) {
        page.Write(text, end, 700);
        end += page.Measure(text);
        for (const int i : {0, 1, 2, 3}) {
            page.Fill({end, 703, end + length, 705}, 0);
            end += length + 4 * (i < 3);
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::ContainsRegex("comes on _+ and goes on _+"));
}

/// As printed and scanned: the 4 is open at its top, the 5 is small, and the B leans.
TEST(RecognizedWords, TellsFiguresFromLettersThatLookAlike) {
    constexpr uint64_t number[] = {0x8001C060003,
                                   0x18001FFC0003,
                                   0x38001FF80007,
                                   0x78003FC00007,
                                   0x1F00020000006,
                                   0xE70002000000E,
                                   0x70002000000E,
                                   0x60006000000C,
                                   0xE0004000001C,
                                   0xE0004000001C,
                                   0xE0004F800018,
                                   0xE000E0C00038,
                                   0x1C000C0600030,
                                   0x1C00080600060,
                                   0x1C00000700060,
                                   0x18000007000C0,
                                   0x38000007000C0,
                                   0x3800000700180,
                                   0x380000070031C,
                                   0x3000600F0061C,
                                   0x7000F00E0061C,
                                   0x7000E01E00C18,
                                   0x7000801C01838,
                                   0xE000803C03038,
                                   0xE000803807030,
                                   0x1E000C0701FF30,
                                   0x1FFE0061C0183F0,
                                   0x3F00000FF,
                                   0x70,
                                   0x60,
                                   0xE0,
                                   0xE0,
                                   0xC0,
                                   0x1C0,
                                   0x180,
                                   0x80};
    constexpr uint64_t small[] = {0x63E, 0xE3E, 0x1E60, 0x1620, 0x363C, 0x660E, 0x6603, 0x7F03, 0x602, 0x67E};
    constexpr uint64_t initial[] = {0xE00,  0x3FC0, 0x39E0, 0x7060,  0x7070,  0x6070,  0x6060,  0x60C0,  0xFF80, 0xFF00,
                                    0xE380, 0xC1C0, 0xC0C0, 0x1C0E0, 0x1C0C0, 0x181C0, 0x181C6, 0x1DF87, 0x1FE07};
    for (const auto& [scale, rows] :
         {std::pair(0.5f, "\nItaly 45\nItaly 45\nThey saw B.\nThey saw B."), {0.8f, "\nExam 154\nExam 154\n"}}) {
        SCOPED_TRACE(scale);
        Tests::CDrawnPage page({1500, 1300});
        page.Write(Story, 150, 150);
        for (int i = 0; i < 2; ++i) {
            const int y = 700 + 71 * i;
            page.Write("Exam", 150, y);
            DrawRows(page, number, 900, y - 28, 1);
            page.Write("Italy", 150, y + 142);
            DrawRows(page, small, 900, y + 120, 2);
            page.Write("They saw", 150, y + 284);
            DrawRows(page, initial, 900, y + 244, 2);
        }
        page.Scale(scale);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetRows(), testing::HasSubstr(rows));
    }
}

/// In small print the engine leaves some out.
TEST(RecognizedWords, LosesNoDashesBetweenNumbers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (const int y : {700, 760, 820}) {
        int x = 150;
        for (const auto& [first, second] : {std::pair("(1.7", "2.6)"), {"0.8", "1.9"}, {"(9.3", "9.9)"}}) {
            page.Write(first, x, y);
            const int begin = x + page.Measure(first) + 3;
            page.Fill({begin, y - 11, begin + 26, y - 8}, 0);
            page.Write(second, begin + 29, y);
            x += 300;
        }
    }
    page.Scale(0.45f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::EndsWith(" 0.8\u20131.9 (9.3\u20139.9)"));
}

/// Wide pluses and steep strokes look like other signs.
TEST(RecognizedWords, TellsPlusesAndStrokesByTheirShapes) {
    Tests::CDrawnPage page({1500, 1300});
    page.Write(Story, 150, 150);
    VObj::CString rows;
    for (const int size : {32, 36, 40}) {
        const int y = 20 * size + 60;
        page.Fill({150, y - 12, 150 + size, y - 8}, 0);
        page.Fill({148 + size / 2, y - 10 - size / 2, 152 + size / 2, y - 10 + size / 2}, 0);
        page.Write("49 171 334455", 153 + size, y);
        page.Write("June", 1000, y);
        const int end = 1030 + page.Measure("June");
        for (int i = 0; i < 24; ++i) {
            page.Fill({end - i / 2, y - 20 + i, end - i / 2 + 4, y - 19 + i}, 0);
        }
        page.Write("May", end + 15, y);
        rows += "\n+49 171 334455 June / May";
    }
    page.Scale(0.5f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::EndsWith(rows));
}

/// The engine takes a wide plus between letters for dashes, and the last sign for a "2".
TEST(RecognizedWords, ReadsTimesAndTheirZones) {
    Tests::CDrawnPage page({1500, 1300});
    page.Write(Story, 150, 150);
    VObj::CString rows;
    for (const int plus : {18, 22, 26, 30}) {
        const int y = 700 + 70 * (plus - 18) / 4;
        int x = 150;
        for (const char* const part : {"Day (offset", "2) at UTC", "00:00, so 14:45:00"}) {
            page.Write(part, x, y);
            x += page.Measure(part) + 2;
            if (part[0] != '0') {
                page.Fill({x, y - 12, x + plus, y - 10}, 0);
                page.Fill({x + plus / 2 - 1, y - 11 - plus / 2, x + plus / 2 + 1, y - 11 + plus / 2}, 0);
                x += plus + 1;
            }
        }
        page.Fill({x, y - 25, x + 20, y - 23}, 0);  // a "Z"
        page.Fill({x, y - 2, x + 20, y}, 0);
        for (int i = 0; i < 25; ++i) {
            page.Fill({x + 17 - i * 17 / 25, y - 25 + i, x + 21 - i * 17 / 25, y - 24 + i}, 0);
        }
        rows += "\nDay (offset+2) at UTC+00:00, so 14:45:00Z";
    }
    page.Scale(0.5f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::EndsWith(rows));
}

/// The engine takes them for brackets and figures.
TEST(RecognizedWords, ReadsPilcrowsBeforeNotes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int y = 700;
    for (const char* const note : {"The first muse", "Oreb in the beginning"}) {
        const int x = 180 + page.Measure("He was here.");
        page.Write("He was here.", 150, y);
        for (int i = 0; i < 20; ++i) {
            const auto half = static_cast<int>(1.1 * std::sqrt(100 - (i - 9.5) * (i - 9.5)));
            page.Fill({x + 12 - half, y - 27 + i, x + 13, y - 26 + i}, 0);
        }
        page.Fill({x + 11, y - 27, x + 13, y + 9}, 0);
        page.Fill({x + 16, y - 27, x + 18, y + 9}, 0);
        page.Fill({x + 11, y - 27, x + 20, y - 25}, 0);
        page.Write(note, x + 32, y);
        y += 70;
    }
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("He was here. \u00B6 The first muse\n"
                                                  "He was here. \u00B6 Oreb in the beginning"));
}

/// Letters in it stand further apart than those of the text around it.
TEST(RecognizedWords, FindsNoBlanksInAddresses) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int y = 700;
    for (const std::array<const char*, 3>& parts : {std::array{"anna", "@", "smith-hall.org"},
                                                    {"www.", "smith-hall.", "org"},
                                                    {"https:", "//smith-hall.", "org"},
                                                    {"all-songs.", "txt", ""}}) {
        int x = 150;
        for (const char* const part : parts) {
            page.Write(part, x, y);
            x += page.Measure(part) + 11;
        }
        y += 70;
    }
    page.Write("We have 12 apples @ 3.50 each", 150, y);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(),
                testing::EndsWith("\nanna@smith-hall.org\nwww.smith-hall.org\nhttps://smith-hall.org\nall-songs.txt\n"
                                  "We have 12 apples @ 3.50 each"));
}

/// In print, a little room may be there.
TEST(RecognizedWords, FindsNoBlanksBehindSlashes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteHeading("Plaintiff/", 150, 700);
    page.WriteHeading("Respondent", 389, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nPlaintiff/Respondent"));
}

/// No dictionary helps there.
TEST(RecognizedWords, ReadsAddressesAsTheyAreSpelt) {
    for (const float scale : {0.4f, 0.7f}) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 150);
        page.Write("www.cdc.gov/scrccn-1.pdf", 150, 700);
        page.Write("(see sample-1.pdf#zoom=200)", 150, 770);
        page.Scale(scale);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::EndsWith("/scrccn-1.pdf\n(see sample-1.pdf#zoom=200)")) << scale;
    }
}

TEST(RecognizedWords, ReadsTheStrokesBetweenNumbers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (const int y : {700, 770, 840}) {
        page.Write("2012", 150, y);
        const int end = 150 + page.Measure("2012");
        page.Fill({end, y + 5, end + 20, y + 7}, 0);
        page.Write("2 was seen", end + 21, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\n2012_2 was seen\n2012_2 was seen\n2012_2 was seen"));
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

/// Coarse print makes letters of figures and of the sign behind the rate of a tax.
TEST(RecognizedWords, RestoresTheAmountsOfReceipts) {
    const char* const rows[][2] = {{"Bread, brown", "RM2.40"},   {"Apples", "RM1.OO"},
                                   {"Total with GST", "RM3.40"}, {"Including GST @ 6X", "(0.19"},
                                   {"GST (6X) on 3X", "3.21"},   {"Read the NO.", "NO.54"}};
    Tests::CDrawnPage page({1500, 1000});
    for (int row = 0; row < 6; ++row) {
        page.Write(rows[row][0], 150, 200 + 65 * row);
        page.WriteBefore(rows[row][1], 1200, 200 + 65 * row);
    }
    page.Write("Change RM0.", 150, 650);
    page.Write("05", 150 + page.Measure("Change RM0.") + 12, 650);
    page.Write("All 6% supplies", 150, 715);
    page.Write("All @X supplies: not @X", 150, 780);
    page.Write("Paid 40.00", 150, 845);
    page.Write("90.00", 500, 845);
    page.Fill({470, 830, 479, 837}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CString text = work.GetRows();
    std::ranges::replace(text, '\n', ' ');
    EXPECT_EQ(text,
              "Bread, brown RM2.40 Apples RM1.00 Total with GST RM3.40 Including GST @ 6% 0.19 GST (6%) on 3X 3.21 "
              "Read the NO. NO.54 Change RM0.05 All 6% supplies All 0% supplies: not @X Paid 40.00 90.00");
}

TEST(RecognizedWords, KeepsTypewrittenWordsWhole) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int y = 700;
    for (const std::string_view line : {"Paid in 2026: 469,26 and 31.12,", "to the old mill again"}) {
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
    EXPECT_THAT(work.GetText(), testing::EndsWith("Paid in 2026: 469,26 and 31.12,\nto the old mill again"));
}

TEST(RecognizedWords, TellsDashesByTheirLength) {
    struct CDash {
        const char* before;
        int length;
        int gap;  // beside it; there is none if it touches the letters
        const char* behind;
    };
    Tests::CDrawnPage page({1500, 1300});
    page.Write(Story, 150, 150);
    int y = 640;
    for (const CDash& dash :
         {CDash{"From 2014", 10, 2, "2026 nobody"}, CDash{"From 2014", 21, 2, "2026 nobody"},
          CDash{"From 2014", 21, -2, "2026 nobody"}, CDash{"The wheel", 44, 2, "nobody knew"},
          CDash{"In 2010-2012,2014", 21, 2, "2026 nobody"}, CDash{"The wheel", 44, -2, "nobody knew"},
          CDash{"It took a 30", 21, 2, "second walk"}, CDash{"It took the vil", 24, 2, ""}}) {
        page.Write(dash.before, 150, y);
        const int begin = 150 + page.Measure(dash.before) + dash.gap;
        page.Write(dash.behind, begin + dash.length + dash.gap, y);
        page.Fill({begin, y - 13, begin + dash.length, y - 10}, 0);
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(
        work.GetText(),
        testing::EndsWith("From 2014-2026 nobody\nFrom 2014\u20132026 nobody\n"
                          "From 2014\u20132026 nobody\nThe wheel\u2014nobody knew\nIn 2010-2012,2014\u20132026 nobody\n"
                          "The wheel\u2014nobody knew\nIt took a 30-second walk\nIt took the vil-"));
}

TEST(RecognizedWords, LosesNoLongDashBesideAHyphen) {
    Tests::CDrawnPage page({1500, 1100});
    page.Write(Story, 150, 150);
    page.Write("The settings", 150, 680);
    const int begin = 147 + page.Measure("The settings");  // it touches the letters
    page.Fill({begin, 667, begin + 44, 670}, 0);
    page.Write("well-known wheels", begin + 41, 680);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("The settings\u2014well-known wheels"));
}

TEST(RecognizedWords, TellsWhatStandsBetweenWordsByItsShape) {
    struct CSign {
        int width;
        int height;
        const char* text;
    };
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    VObj::CString text;
    int y = 640;
    for (const CSign& sign :
         {CSign{6, 6, "\u00B7"}, CSign{12, 12, "\u2022"}, CSign{10, 3, "-"}, CSign{22, 3, "\u2013"}}) {
        page.Write("The old mill", 150, y);
        const int begin = 164 + page.Measure("The old mill");
        const VObj::CRect place{begin, y - 11 - sign.height / 2, begin + sign.width, y - 11 + (sign.height + 1) / 2};
        if (sign.width == sign.height) {
            page.DrawRing(place, sign.width / 2.0);
        } else {
            page.Fill(place, 0);
        }
        page.Write("nobody knew", begin + sign.width + 14, y);
        text += VObj::CString("\nThe old mill ") + sign.text + " nobody knew";
        y += 70;
    }
    page.Write("Open Mo", 150, y);
    const int begin = 152 + page.Measure("Open Mo");
    page.Fill({begin, y - 13, begin + 22, y - 10}, 0);
    page.Write("Fr from 9 to 5", begin + 24, y);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(text + "\nOpen Mo\u2013Fr from 9 to 5"));
}

/// Without feet, they stand further from the dash than other figures.
TEST(RecognizedWords, TellsDashesBesideSlimOnes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("From 20", 150, 760);
    int x = 152 + page.Measure("From 20");
    const auto drawOne = [&] {
        page.Fill({x, 739, x + 5, 742}, 0);
        page.Fill({x + 3, 736, x + 7, 739}, 0);
        page.Fill({x + 5, 734, x + 9, 760}, 0);
        x += 16;
    };
    drawOne();
    drawOne();
    page.Fill({x + 2, 747, x + 23, 750}, 0);
    x += 32;
    drawOne();
    drawOne();
    page.Write("nobody", x + 12, 760);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("From 2011\u201311 nobody"));
}

TEST(RecognizedWords, ReadsWhatIsRaisedBehindWords) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    L_BMF* small = bmfCreate(nullptr, 6);
    int y = 700;
    for (const auto& [word, mark, width, behind] :
         {std::tuple("On the 24", "th", 27, "was gone"), std::tuple("the clock", "2", 13, "was gone"),
          std::tuple("the clock", "4", 3, ", too")}) {
        const int end = 151 + page.Measure(word);
        page.Write(word, 150, y);
        pixSetTextline(page.Get(), small, mark, 0, end, y - 13, nullptr, nullptr);
        page.Write(behind, end + width + 14, y);
        y += 70;
    }
    bmfDestroy(&small);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("On the 24th was gone\nthe clock2 was gone\nthe clock4, too"));
}

TEST(RecognizedWords, TellsStarsFromQuotationMarks) {
    for (const float scale : {0.5f, 0.6f}) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 150);
        page.Write("The Corporation", 150, 700);
        page.Write("*", 151 + page.Measure("The Corporation"), 690);
        page.Scale(scale);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::EndsWith("The Corporation*")) << scale;
    }
}

TEST(RecognizedWords, LosesNoApostropheBeforeALastLetter) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Smith's and JOHN'S, too", 150, 700);
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Smith's and JOHN'S, too"));
}

/// As encyclopedias name their sources. Such marks may reach down to the next line, which has its own words there.
TEST(RecognizedWords, ReadsRaisedNumbersInBrackets) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const int end = 154 + page.Measure("When it was the clock");
    page.Write("When it was the clock", 150, 700);
    for (const int x : {end, end + 24}) {
        page.Fill({x, 662, x + 3, 690}, 0);
        page.Fill({x == end ? x : x - 4, 662, x == end ? x + 7 : x + 3, 664}, 0);
        page.Fill({x == end ? x : x - 4, 688, x == end ? x + 7 : x + 3, 690}, 0);
    }
    L_BMF* small = bmfCreate(nullptr, 6);
    pixSetTextline(page.Get(), small, "2", 0, end + 8, 684, nullptr, nullptr);
    bmfDestroy(&small);
    page.Write("When it was somebody who was there", 150, 742);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("When it was the clock[2]\nWhen it was somebody who was there"));
}

/// The engine takes one that stands apart for dust, or leaves it out.
TEST(RecognizedWords, ReadsCommasBehindWhatIsRaised) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    L_BMF* small = bmfCreate(nullptr, 6);
    int y = 700;
    for (const char* const mark : {"4", "2"}) {
        const int end = 151 + page.Measure("When it was the clock");
        page.Write("When it was the clock", 150, y);
        pixSetTextline(page.Get(), small, mark, 0, end, y - 13, nullptr, nullptr);
        page.Write(",", end + 19, y);
        y += 60;
    }
    bmfDestroy(&small);
    page.Scale(0.35f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("When it was the clock4,\nWhen it was the clock2,"));
}

/// Only their upper parts may be left in worn print.
TEST(RecognizedWords, FiguresOfNumbersStandOnTheirLine) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("It cost 287 pounds and 41.7 pence.", 150, 700);
    for (const char* const before : {"It cost 28", "It cost 287 pounds and 41."}) {
        const int x = 150 + page.Measure(before);
        page.Fill({x - 1, 690, x + 22, 705}, 255);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto text = work.data->texts->GetRecognizedText(work.layout->root->children.back()->id);
    const std::size_t begin = text->text.find(u"It cost 287 pounds and 41.7 pence.");
    ASSERT_NE(begin, text->text.npos) << work.GetText();
    for (const std::size_t figure : {8, 9, 10, 23, 24, 26}) {
        EXPECT_NEAR(text->chars[begin + figure].rect.bottom, 700, 3) << figure;
    }
}

/// The engine may lose the point between them, and takes them for two lines then.
TEST(RecognizedWords, ReadsWornNumbersOfCellsInOneLine) {
    constexpr std::string_view number[] = {
        "                #########             ###########", "    ##         ##########            ############",
        "   ####       ###########            ############", "  #####        ##                    ###       ##",
        "   ####        ##                             ###", "    ###        ##                             ##",
        "    ###        ##                            ##",   "    ###        ##                            ##",
        "    ###        ##                            ##",   "    ###        ##   #                        ##",
        "    ###        #### ####                    ##",    "    ###               ####                  ##",
        "    ###                ####                ##",     "    ###                ####                ##",
        "    ###                ####               ##",      "    ###                 ###              ###",
        "    ###                 ###              ##",       "    ###        #        ###             ###",
        "    ###       ###      ###              ###",       "    ####      ###     ###     ####      ##",
        "  ########     #########      ####      #",         "   ######       #######        ##"};
    Tests::CDrawnPage page({500, 200});
    for (int y = 0; y < static_cast<int>(std::size(number)); ++y) {
        const std::string_view row = number[y];
        for (int x = 0; x < static_cast<int>(row.size()); ++x) {
            if (row[static_cast<std::size_t>(x)] == '#') {
                page.Fill({238 + x, 80 + y, 239 + x, 81 + y}, 0);
            }
        }
    }
    const auto session = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
    const auto image = page.MakeDocument()->GetImage(Image::EColorType::Gray);
    const auto text =
        session->Read({image->GetPixels(), 200}, {{43, 71, 443, 109}}, session->GetParamsId(English()), true, {});
    EXPECT_EQ(VObj::ToUtf8(text->text), "15.7");
}

TEST(RecognizedWords, TakesNoDustBesideLinesForSigns) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int y = 700;
    const int end = 195 + page.Measure("Nobody asked where he was from.");
    for (const int high : {5, 10, 18}) {
        page.Write("Nobody asked where he was from.", 180, y);
        page.Fill({155, y - high, 158, y - high + 3}, 0);
        page.Fill({end, y - high, end + 5, y - high + 5}, 0);
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Nobody asked where he was from.\nNobody asked where he was from.\n"
                                                  "Nobody asked where he was from."));
}

TEST(RecognizedWords, ReadsTheFiguresOfFormulas) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    L_BMF* small = bmfCreate(nullptr, 6);
    int x = 150;
    const auto write = [&](const VObj::CString& text) {
        page.Write(text, x, 700);
        x += page.Measure(text) + 1;
    };
    const auto writeSmall = [&](const char* figure, int higher) {
        pixSetTextline(page.Get(), small, figure, 0, x, 700 - higher, nullptr, nullptr);
        x += 15;
    };
    write("Neither H");
    writeSmall("2", -10);
    page.Fill({x - 15, 702, x, 706}, 255);  // worn
    write("O nor Fe");
    writeSmall("2", -10);
    write("O");
    writeSmall("3", -10);
    write(" had more than 10");
    page.Fill({x + 1, 680, x + 11, 682}, 0);
    x += 14;
    writeSmall("6", 13);
    write(" of them.");
    bmfDestroy(&small);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Neither H2O nor Fe2O3 had more than 10\u22126 of them."));
}

/// A thin figure may have fallen into pieces, or be pale.
TEST(RecognizedWords, ReadsTheRaisedNumbersBeforeNotes) {
    for (const char* const kind : {"whole", "broken", "pale"}) {
        SCOPED_TRACE(kind);
        const bool isPale = kind[0] == 'p';
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 150);
        page.Write("The stranger never told anybody where he was from.", 180, 800);
        L_BMF* small = bmfCreate(nullptr, 6);
        pixSetTextline(page.Get(), small, isPale ? "27" : "7", 0, isPale ? 137 : 150, 787, nullptr, nullptr);
        bmfDestroy(&small);
        if (kind[0] == 'b') {
            page.Fill({145, 779, 175, 780}, 255);
        }
        for (int pixel = 0; isPale && pixel < 7 * 30; ++pixel) {  // the left half of the first figure
            const l_uint32 x = 137 + pixel % 7;
            const l_uint32 y = 765 + pixel / 7;
            l_uint32 value = 0;
            pixGetPixel(page.Get(), x, y, &value);
            pixSetPixel(page.Get(), x, y, std::max(value, l_uint32{150}));
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::EndsWith(VObj::CString(isPale ? "27" : "7") +
                                                      " The stranger never told anybody where he was from."));
    }
}

/// As in many fonts without serifs.
TEST(RecognizedWords, ReadsAnIThatIsOnlyAStroke) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const auto write = [&](const char* before, const char* behind, int y) {
        const int stroke = 165 + page.Measure(before);
        page.Write(before, 150, y);
        page.Fill({stroke, y - 28, stroke + 4, y}, 0);
        page.Write(behind, stroke + 17, y);
    };
    write("The clock that", "should mend has stopped", 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("The clock that I should mend"));
}

/// "At least" stands between two texts.
void WriteLeast(const char* before, const char* behind, int y, Tests::CDrawnPage& page) {
    page.Write(before, 150, y);
    const int begin = 165 + page.Measure(before);
    page.Write(">", begin, y - 4);
    page.Fill({begin + 2, y - 2, begin + page.Measure(">") - 2, y + 1}, 0);
    page.Write(behind, begin + page.Measure(">") + 2, y);
}

TEST(RecognizedWords, ReadsSignsThatTheModelDoesNotKnow) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    WriteLeast("Children aged", "18 years", 700, page);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Children aged \u226518 years"));
}

/// With six ends, 16 pixels wide and high.
void DrawStar(int x, int y, Tests::CDrawnPage& page) {
    const int ends[][2] = {{8, 0}, {8, 16}, {0, 4}, {16, 12}, {16, 4}, {0, 12}};
    for (int i = 0; i < 6; i += 2) {
        pixRenderLine(page.Get(), x + ends[i][0], y + ends[i][1], x + ends[i + 1][0], y + ends[i + 1][1], 3,
                      L_CLEAR_PIXELS);
    }
}

TEST(RecognizedWords, ReadsTheStarsBetweenThePartsOfAText) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (int x = 600; x < 700; x += 40) {
        DrawStar(x, 640, page);
    }
    page.Write("Nobody in the village went to the tower", 150, 800);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("\n* * *\nNobody"));
}

TEST(RecognizedWords, TellsTheWordIFromBars) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Where do    ring at night?", 150, 700);
    page.Fill({357, 669, 362, 700}, 0);
    page.Write("Home    Clocks    Contact", 150, 850);
    page.Fill({280, 816, 284, 860}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Where do I ring at night?"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Home | Clocks"));
}

/// Only the hook of an "f" tells it from a "t" that is as high, and only its point a "!" from an "l".
TEST(RecognizedWords, TellsSlimLettersByTheirShapes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Nobody in the village went", 150, 700);
    const int left = 168 + page.Measure("Nobody in the village went");
    page.Fill({left + 4, 670, left + 8, 700}, 0);
    page.Fill({left, 679, left + 12, 682}, 0);
    page.Write("o the tower. Oh", left + 14, 700);
    const int end = left + 17 + page.Measure("o the tower. Oh");
    page.Fill({end, 672, end + 4, 692}, 0);
    page.Fill({end, 696, end + 4, 700}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Nobody in the village went to the tower. Oh!"));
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

/// The engine finds no line there.
TEST(RecognizedWords, ReadsTitlesWhoseBlackLettersTouchEachOther) {
    Tests::CDrawnPage page({1200, 700});
    page.WriteHeading("REFERENCES", 400, 120, 0, 10);
    PIX* black = pixErodeGray(page.Get(), 5, 7);
    pixCopy(page.Get(), black);
    pixDestroy(&black);
    page.Write(Story, 100, 300);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("REFERENCES\n") + Story);
}

/// Tills print rules so close to the texts that letters touch them, and bad print leaves strokes and dots of them.
TEST(RecognizedWords, ReadsTextsAtBrokenRules) {
    Tests::CDrawnPage page({900, 700});
    const auto drawRule = [&](int y) {
        for (int x = 60, i = 0; x < 840; ++i) {
            const int length = 3 + i * 7 % 29;
            const int top = y + i % 5 / 4;
            page.Fill({x, top, std::min(x + length, 840), top + 3}, 0);
            x += length + 3 + i % 4 * 2;
        }
    };
    page.Write("Receipt 4711\nCashier Miller", 80, 100);
    page.Write("Item", 80, 250);
    page.Write("Price", 680, 250);
    page.Write("Flower pot", 80, 310);
    page.Write("16.50", 680, 310);
    page.Write("Total", 80, 370);
    page.Write("16.50", 680, 370);
    for (const int y : {135, 280, 342, 402}) {
        drawRule(y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetRows(), "Receipt 4711\nCashier Miller\nItem\nPrice\nFlower pot 16.50\nTotal 16.50");
}

TEST(RecognizedWords, ReadsUnderlinedTextsOnPagesThatLieAskew) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const VObj::CString sender = "Quality Young, George Way 9, Gypsy Grange";
    page.Write(sender, 150, 700);
    page.Fill({150, 706, 150 + page.Measure(sender), 709}, 0);
    page.Skew(0.4f);
    CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), 200);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\n" + sender);
}

/// Its edge is rough on a scan, and stays where the rule itself is taken off.
TEST(RecognizedWords, MeasuresLettersWithoutTheRuleThatTheyTouch) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("The children of the village,", 150, 650);
    const VObj::CString caption = "Houses of the Group";
    const int32_t right = 150 + page.Measure(caption);
    page.Write(caption, 150, 700);
    page.Fill({140, 709, right + 10, 719}, 0);
    for (int32_t x = 142; x < right; x += 9) {
        page.Fill({x, 708, x + 3, 709}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    ASSERT_THAT(work.GetText(), testing::EndsWith(caption));
    const auto text = work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
    for (const char16_t letter : {u'G', u'r', u'o'}) {
        EXPECT_NEAR(text->chars[text->text.rfind(letter)].rect.bottom, 700, 2);
    }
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

/// Three cells of a table with lines, which have `draw(page, y)` in them, below the head of their column.
static std::string ReadCells(const char* head, const std::function<void(Tests::CDrawnPage&, int)>& draw,
                             float scale = 1) {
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
    page.Scale(scale);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    return Describe(work);
}

TEST(RecognizedWords, ReadsSmallSignsThatStandAlone) {
    const auto drawDash = [](Tests::CDrawnPage& page, int y) {  // a little askew
        page.Fill({510, y - 10, 519, y - 8}, 0);
        page.Fill({519, y - 11, 528, y - 9}, 0);
    };
    EXPECT_EQ(ReadCells("Done", drawDash), "Work|Done / Walls|\u2013 / Floors|\u2013 / Doors|\u2013");
    const auto drawSmallDash = [](Tests::CDrawnPage& page, int y) { page.Fill({510, y - 11, 515, y - 9}, 0); };
    EXPECT_EQ(ReadCells("Done", drawSmallDash), "Work|Done / Walls|- / Floors|- / Doors|-");
    const auto drawBullet = [](Tests::CDrawnPage& page, int y) { page.DrawRing({510, y - 20, 524, y - 6}, 7); };
    EXPECT_EQ(ReadCells("Done", drawBullet), "Work|Done / Walls|\u2022 / Floors|\u2022 / Doors|\u2022");
    const auto drawSquare = [](Tests::CDrawnPage& page, int y) { page.Fill({510, y - 22, 530, y - 2}, 0); };
    EXPECT_EQ(ReadCells("Done", drawSquare), "Work|Done / Walls|\u25A0 / Floors|\u25A0 / Doors|\u25A0");
    const auto drawColon = [](Tests::CDrawnPage& page, int y) {
        page.Fill({510, y - 20, 514, y - 16}, 0);
        page.Fill({510, y - 4, 514, y}, 0);
    };
    EXPECT_EQ(ReadCells("Done", drawColon), "Work|Done / Walls|: / Floors|: / Doors|:");
}

/// The engine takes them for parts of the figures beside them, or for letters.
TEST(RecognizedWords, ReadsSignsThatAreEasilyLostInCells) {
    const auto drawCode = [](Tests::CDrawnPage& page, int y) {
        page.Write("2145", 510, y);
        const int end = 510 + page.Measure("2145");
        page.Fill({end, y + 5, end + 20, y + 7}, 0);
        page.Write("1", end + 21, y);
    };
    EXPECT_EQ(ReadCells("Code", drawCode, 0.5f), "Work|Code / Walls|2145_1 / Floors|2145_1 / Doors|2145_1");
    const auto drawDebt = [](Tests::CDrawnPage& page, int y) {
        page.Fill({500, y - 12, 526, y - 10}, 0);
        page.Fill({537, y - 24, 540, y}, 0);  // a "1" with a foot
        page.Fill({533, y - 23, 537, y - 20}, 0);
        page.Fill({532, y - 3, 545, y}, 0);
        page.Write("8,60", 549, y);
    };
    EXPECT_EQ(ReadCells("Paid", drawDebt), "Work|Paid / Walls|-18,60 / Floors|-18,60 / Doors|-18,60");
    const auto drawDagger = [](Tests::CDrawnPage& page, int y) {
        page.Fill({516, y - 26, 519, y + 7}, 0);
        page.Fill({509, y - 17, 526, y - 14}, 0);
    };
    EXPECT_EQ(ReadCells("Done", drawDagger, 0.6f), "Work|Done / Walls|\u2020 / Floors|\u2020 / Doors|\u2020");
    const auto drawBrokenDagger = [](Tests::CDrawnPage& page, int y) {  // its strokes are pale where they cross
        page.Fill({516, y - 26, 520, y + 7}, 0);
        page.Fill({509, y - 17, 527, y - 14}, 0);
        page.Fill({516, y - 19, 520, y - 17}, 150);
        page.Fill({516, y - 14, 520, y - 12}, 150);
    };
    EXPECT_EQ(ReadCells("Done", drawBrokenDagger), "Work|Done / Walls|\u2020 / Floors|\u2020 / Doors|\u2020");
    const auto drawHash = [](Tests::CDrawnPage& page, int y) {
        for (const int stroke : {0, 7}) {
            page.Fill({513 + stroke, y - 26, 515 + stroke, y}, 0);
            page.Fill({510, y - 17 + stroke, 529, y - 15 + stroke}, 0);
        }
    };
    EXPECT_EQ(ReadCells("Done", drawHash), "Work|Done / Walls|# / Floors|# / Doors|#");
}

/// The engine takes them for parts of the figures behind them.
TEST(RecognizedWords, ReadsThePointsThatBeginNumbers) {
    const auto drawNumber = [](Tests::CDrawnPage& page, int y) {
        page.Fill({510, y - 3, 513, y}, 0);
        for (int i = 0; i < 4; ++i) {
            page.Write(VObj::CString(1, "4371"[i]), 520 + 26 * i, y);
        }
    };
    for (const float scale : {1.0f, 0.8f}) {
        EXPECT_EQ(ReadCells("Size", drawNumber, scale), "Work|Size / Walls|.4371 / Floors|.4371 / Doors|.4371");
    }
}

/// Of two signs beside each other, the engine leaves out one.
TEST(RecognizedWords, ReadsCommasBehindAbbreviations) {
    constexpr const char* line = "Wheels (e.g., small ones) turn";
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write(line, 150, 680);
    page.Scale(0.7f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(line));
}

TEST(RecognizedWords, ReadsThePointsBetweenCapitals) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Theft of G.L", 150, 680);
    const int end = 150 + page.Measure("Theft of G.L");
    page.Fill({end + 1, 676, end + 5, 680}, 0);
    page.Write("A. is here", end + 7, 680);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Theft of G.L.A. is here"));
}

/// No dictionary has them, and the engine leaves out their points.
TEST(RecognizedWords, ReadsNamesOfFiles) {
    constexpr const char* names = "The files trans.inp and thermo.lib are here";
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write(names, 150, 600);
    page.Scale(0.8f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(names));
}

/// The engine takes the last letter for the sign of a currency.
TEST(RecognizedWords, ReadsNamesThatEndWithSingleLetters) {
    constexpr const char* names = "Names as Species-Y and Model-Y are known";
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write(names, 150, 600);
    page.Scale(0.7f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(names));
}

/// The "2" of some fonts is as low as small letters, and looks like a sign of comparison then.
TEST(RecognizedWords, ReadsLowFiguresWithinNames) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Start", 150, 660);
    page.Write("e", 300, 660);
    const int begin = 303 + page.Measure("e");
    L_BMF* small = bmfCreate(nullptr, 6);
    l_int32 width = 0;
    bmfGetStringWidth(small, "2", &width);
    pixSetTextline(page.Get(), small, "2", 0, begin, 660, nullptr, nullptr);
    bmfDestroy(&small);
    page.Write("fsck", begin + width + 2, 660);
    page.Write("when you are done", 700, 660);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("\ne2fsck\n"));
}

/// It looks like a figure that stands low.
TEST(RecognizedWords, TellsLettersThatStandAloneInTheirCells) {
    const auto drawLow = [](Tests::CDrawnPage& page, int y) { page.Write("8", 510, y + 7); };
    EXPECT_EQ(ReadCells("Phase", drawLow), "Work|Phase / Walls|g / Floors|g / Doors|g");
    const auto drawFigure = [](Tests::CDrawnPage& page, int y) { page.Write("8", 510, y); };
    EXPECT_EQ(ReadCells("Phase", drawFigure), "Work|Phase / Walls|8 / Floors|8 / Doors|8");
}

/// The engine takes them for dirt.
TEST(RecognizedWords, ReadsLinesOfSigns) {
    Tests::CDrawnPage page({1500, 1200});
    page.Write(Story, 150, 150);
    page.Write("while (clock.stands) {\n\n    wait for the tower\n}\nsleep until the morning", 150, 600);
    for (int point = 0; point < 3; ++point) {
        page.Fill({200 + point * 14, 656, 204 + point * 14, 660}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("{\n...\nwait for the tower\n}\nsleep until the morning"));
}

/// In thick print, they nearly touch each other.
TEST(RecognizedWords, CountsThePointsThatEndLines) {
    Tests::CDrawnPage page({1500, 1200});
    page.Write(Story, 150, 150);
    for (const VObj::CString line : {"Then they went on and on", "The clock stood still again"}) {
        const int y = line[4] == ' ' ? 660 : 600;
        page.Write(line, 150, y);
        for (int point = 0; point < 3; ++point) {
            const int left = 154 + page.Measure(line) + point * 8;
            page.Fill({left, y - 7, left + 7, y}, 0);
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("and on..."));
}

/// Nothing but them says that the text goes on there.
TEST(RecognizedWords, ReadsLinesOfPointsAboveAndBelowATextBetweenRules) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("The clock maker\n12 Church Street", 150, 150);
    page.Write("(there was more before)", 150, 480);
    for (const int y : {380, 430, 530, 580, 630}) {
        for (int x = 152; x < 194; x += 14) {
            page.Fill({x, y - 4, x + 4, y}, 0);
        }
    }
    page.Fill({150, 320, 1350, 322}, 0);
    page.Fill({150, 680, 1350, 682}, 0);
    page.Write("Balance: 21.90", 1000, 730);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("\n...\n...\n(there was more before)\n...\n...\n...\nBalance"));
}

/// The letters before it are in pieces.
TEST(RecognizedWords, ReadsHyphensAtTheEndOfWornLines) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const std::string line = "Put them into boiling wa";
    page.Write(line, 150, 600);
    const int end = 150 + page.Measure(line);
    for (const int x : {end - 40, end - 32}) {
        page.Fill({x, 570, x + 2, 602}, 255);
    }
    page.Fill({end + 4, 589, end + 22, 593}, 0);
    page.Write("ter and let them stand there", 150, 660);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("boiling wa-\nter and"));
}

/// The engine sees blanks there.
TEST(RecognizedWords, ReadsKnownWordsWholeWhoseLettersAreSpread) {
    constexpr int room = 11;
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    int x = 150;
    for (const VObj::CString part : {"The Uns", "atisfactory weather, cumul", "ative in W", "ASHINGTON door"}) {
        page.Write(part, x, 600);
        x += page.Measure(part) + room;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nThe Unsatisfactory weather, cumulative in WASHINGTON door"));
}

/// It is taken for a quotation mark.
TEST(RecognizedWords, ReadsTheSignOfInchesBehindItsNumber) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("It takes a 3", 150, 600);
    const int begin = 164 + page.Measure("It takes a 3");
    for (const int stroke : {begin, begin + 9}) {
        for (int i = 0; i < 12; ++i) {
            page.Fill({stroke + 3 - i / 3, 570 + i, stroke + 7 - i / 3, 571 + i}, 0);
        }
    }
    page.Write("disk of plastic and metal", begin + 32, 600);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nIt takes a 3\u2033 disk of plastic and metal"));
}

/// They are so thin that little of them is as dark as ink.
TEST(RecognizedWords, ReadsPaleDashesBetweenWords) {
    constexpr int room = 18;
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const std::tuple<VObj::CString, int, VObj::CString, int> lines[] = {{"Library", 44, "The books are gone", 600},
                                                                        {"Library", 44, "The books are gone", 660},
                                                                        {"from 1600", 22, "2160 there is none", 720}};
    for (const auto& [before, length, behind, y] : lines) {
        page.Write(before, 150, y);
        const int end = 150 + page.Measure(before) + room;
        page.Fill({end, y - 12, end + length, y - 11}, 0);
        page.Write(behind, end + length + room, y);
    }
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(),
                testing::EndsWith("Library \u2014 The books are gone\nLibrary \u2014 The books are gone\n"
                                  "from 1600 \u2013 2160 there is none"));
}

/// The engine takes the dashes for points, or loses them with the number.
TEST(RecognizedWords, ReadsNumbersOfPagesBetweenDashes) {
    for (const VObj::CString number : {"8", "4", "12"}) {
        Tests::CDrawnPage page({1500, 1100});
        const int x = 700;
        page.Write(number, x, 120);
        const int end = x + page.Measure(number);
        page.Fill({x - 26, 108, x - 12, 111}, 0);
        page.Fill({end + 12, 108, end + 26, 111}, 0);
        page.Write(Story, 150, 250);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::StartsWith("- " + number + " -\n"));
    }
}

/// As a blank between sentences is wider than others, and lines are stretched to the margin.
TEST(RecognizedWords, KeepsLinesWholeWithMuchRoomBeforeAnEqualsSign) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const VObj::CString before = "The last day is 11 Jan 17000 CE Greg.";
    page.Write(before, 150, 600);
    const int sign = 150 + page.Measure(before) + 42;
    page.Fill({sign, 580, sign + 24, 583}, 0);
    page.Fill({sign, 589, sign + 24, 592}, 0);
    page.Write("JD", sign + 42, 600);
    page.Write("7930192.5", 150, 645);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Greg. = JD\n7930192.5"));
}

/// The engine takes a lone "0" for an "@", and a cross for two.
TEST(RecognizedWords, ReadsLoneSignsInHighCells) {
    Tests::CDrawnPage page({1500, 900});
    int y = 100;
    for (const char* const name : {"Work", "Walls", "Floors", "Doors", "Roofs"}) {
        page.Fill({130, y, 780, y + 2}, 0);
        page.Write(name, 150, y + 60);
        if (y == 100) {
            page.Write("Done", 500, y + 60);
        } else if (y < 400) {
            page.DrawRing({650, y + 25, 675, y + 61}, 4);
        } else {
            for (int i = 0; i < 24; ++i) {
                const int left = i * 19 / 24;
                page.Fill({650 + left, y + 40 + i, 655 + left, y + 41 + i}, 0);
                page.Fill({669 - left, y + 40 + i, 674 - left, y + 41 + i}, 0);
            }
        }
        y += 130;
    }
    page.Fill({130, y, 780, y + 2}, 0);
    for (const int x : {130, 480, 780}) {
        page.Fill({x, 100, x + 2, y + 2}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Work|Done / Walls|0 / Floors|0 / Doors|X / Roofs|X");
}

TEST(RecognizedWords, ReadsTheStarsOfUnknownValues) {
    const auto drawStars = [](Tests::CDrawnPage& page, int y) {
        DrawStar(510, y - 30, page);
        DrawStar(532, y - 30, page);
        page.Fill({552, y - 4, 556, y}, 0);
        DrawStar(560, y - 30, page);
    };
    EXPECT_EQ(ReadCells("Done", drawStars), "Work|Done / Walls|**.* / Floors|**.* / Doors|**.*");
}

TEST(RecognizedWords, ReadsForeignNamesInEnglishTexts) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("The Kohler family came", 150, 660);
    const int middle = 150 + page.Measure("The K") + page.Measure("o") / 2;
    for (const int dot : {middle - 6, middle + 3}) {
        page.Fill({dot, 634, dot + 4, 638}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nThe K\u00F6hler family came"));
}

TEST(RecognizedWords, TellsAngstromsFromAmperes) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("It was seen at 2.8-A resolution\nwith a current of 0.5 A there.", 150, 660);
    const int middle = 150 + page.Measure("It was seen at 2.8-") + page.Measure("A") / 2;
    page.DrawRing({middle - 6, 622, middle + 6, 634}, 3);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(),
                testing::EndsWith("\nIt was seen at 2.8-\u00C5 resolution\nwith a current of 0.5 A there."));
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

TEST(RecognizedWords, ReadsSignsThatTheModelOfTheLanguageDoesNotKnow) {
    if (!VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels")->IsInstalled({"pol", "tesseract-ocr-pol"})) {
        GTEST_SKIP() << "There is no model for Polish.";
    }
    for (const float scale : {0.35f, 0.5f}) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 150);
        page.Write("Poczta: anna@dom.org\nmail@domain.no\ninfo@demo.org", 150, 700);
        page.Scale(scale);
        CWork work(page);
        work.params.recognizer.languages = {{u"Polish", 0x0415, u"a\u0105", {}}};
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::EndsWith("Poczta: anna@dom.org\nmail@domain.no\ninfo@demo.org")) << scale;
    }
}

TEST(RecognizedWords, ReadsSignsOfComparisonInLanguagesWhoseModelsLackThem) {
    if (!VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels")->IsInstalled({"fra", "tesseract-ocr-fra"})) {
        GTEST_SKIP() << "There is no model for French.";
    }
    Tests::CDrawnPage page({1200, 400});
    page.Write("Les enfants sont dans la cour", 150, 160);
    WriteLeast("Enfants de", "  12 ans", 260, page);
    CWork work(page);
    work.params.recognizer.languages = {{u"French", 0x040C, u"a\u00E9", {}}};
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Enfants de \u2265 12 ans"));
}

class COneWord final : public Morphology::IEnumWordForms {
public:
    void Reset() override { isRead = false; }
    bool Next(VObj::CUnicodeString& word, int32_t& weight) override {
        word = u"Tolber";
        weight = 100;
        return !std::exchange(isRead, true);
    }

private:
    bool isRead = false;
};

TEST(RecognizedWords, KeepsTheWordsThatWereAddedForOneOfSeveralLanguages) {
    Tests::CDrawnPage page({600, 300});
    page.Write("Tolber", 150, 150);
    const auto image = page.MakeDocument()->GetImage()->ConvertTo(Image::EColorType::Gray);
    const auto session = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
    Recognizer::CRecognizerParams params;
    params.languages = {{u"English", 0x0409, u"a", {}}};
    const uint32_t english = session->GetParamsId(params);
    COneWord word;
    session->AddWordForms(english, word);
    params.languages.push_back({u"German", 0x0407, u"a\u00FC", {}});
    const uint32_t changed = session->ChangeLanguages(session->GetParamsId(params), {params.languages.front()});
    const auto countKnown = [&](uint32_t id) {
        return session->Read({image->GetPixels()}, {{140, 100, 400, 200}}, id, false, {})->knownWords.size();
    };
    EXPECT_EQ(countKnown(english), 1u);
    EXPECT_EQ(countKnown(changed), 0u);
}

/// Reads the languages that it has for a text, and a long word in that of the page's part.
class CPolyglot final : public Tests::CBlindRecognizer {
public:
    uint32_t GetParamsId(const Recognizer::CRecognizerParams& params) override { return Add(params.languages); }
    uint32_t ChangeLanguages(uint32_t, VObj::CArray<Kavari::CRecognitionLanguage> languages) override {
        return Add(std::move(languages));
    }
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels&,
                                                      const VObj::CArray<VObj::CRect>& lines, uint32_t id, bool,
                                                      const Ocr::CProgress&) override {
        const VObj::CUnicodeStringView own = lines.front().top < 500 ? u"French" : u"German";
        TextLayout::CRecognizedText text;
        text.AddLine(lines.front());
        const auto write = [&](VObj::CUnicodeStringView word) {
            text.AddWord(u"");
            std::ranges::for_each(word, [&](char16_t letter) {
                text.AddChar({&letter, 1}, {lines.front(), 99, false});
            });
        };
        for (const Kavari::CRecognitionLanguage& language : known[id]) {
            write(language.name);
        }
        write(VObj::CUnicodeString(60, u'o'));
        if (std::ranges::find(known[id], own, &Kavari::CRecognitionLanguage::name) != known[id].end()) {
            text.knownWords.push_back(text.words.back().begin);
        }
        return text;
    }

private:
    VObj::CArray<VObj::CArray<Kavari::CRecognitionLanguage>> known;

    uint32_t Add(VObj::CArray<Kavari::CRecognitionLanguage> languages) {
        const auto found = std::ranges::find(known, languages);
        const auto id = static_cast<uint32_t>(found - known.begin());
        if (found == known.end()) {
            known.push_back(std::move(languages));
        }
        return id;
    }
};

/// The languages that some texts are read in, of three.
static VObj::CArray<VObj::CString> ReadInSomeOf(const VObj::CArray<VObj::CRect>& places) {
    Tests::CDrawnPage page({1000, 1000});
    page.Write("Text", 100, 160);
    CWork work(page, VObj::Make<CPolyglot>());
    for (const VObj::CRect& place : places) {
        const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", place);
        block->recognizerParams.languages = {
            {u"French", 0x040C, u"a\u00E9", {}}, {u"English", 0x0409, u"a", {}}, {u"German", 0x0407, u"a\u00FC", {}}};
        work.layout->root->children.push_back(block);
    }
    work.Recognize();
    VObj::CArray<VObj::CString> read;
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        const VObj::CString text = work.TextOf(*block);
        read.push_back(text.substr(0, text.find(" oo")));
    }
    return read;
}

TEST(RecognizedWords, ReadsEachTextInItsLanguage) {
    constexpr VObj::CRect large{100, 100, 900, 200};
    constexpr VObj::CRect next{100, 210, 900, 310};
    constexpr VObj::CRect last{100, 320, 900, 420};
    EXPECT_THAT(ReadInSomeOf({large, next, last, {100, 700, 500, 740}}),
                testing::ElementsAre("French English", "French English", "French English", "German French English"));
    // Parts in different ones may also stand in one text.
    EXPECT_THAT(ReadInSomeOf({large, {100, 700, 900, 800}}),
                testing::ElementsAre("French English German", "French English German"));
}

TEST(RecognizedWords, ReadsDamagedWordsAsTheDictionaryHasThem) {
    Tests::CDrawnPage page({900, 300});
    page.Write("Carry the shoes and turned", 100, 160);
    page.Fill({350, 130, 355, 165}, 255);  // of the "o", a "c" is left
    page.Write("snow-shoes", 100, 230);
    const int shoes = 100 + page.Measure("snow-") - 100 - page.Measure("Carry the ");
    page.Fill({350 + shoes, 200, 355 + shoes, 235}, 255);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Carry the shoes and turned\nsnow-shoes");
}

/// Their points have as much room as figures.
TEST(RecognizedWords, ReadsUnknownWordsByThemselves) {
    Tests::CDrawnPage page({1000, 300});
    page.Write("Minimum of Zelgrun", 100, 160);
    page.Fill({100 + page.Measure("Minimu"), 138, 100 + page.Measure("Minimum"), 147}, 255);  // "in" is left of the "m"
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Minimum of Zelgrun");
}

/// Among others, a scratched one is read as another word.
TEST(RecognizedWords, ReadsUnsureWordsByThemselves) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("They saw the Summer of nobody", 150, 760);
    const int scratch = 150 + page.Measure("They saw the ") + page.Measure("Summer") * 2 / 3;
    page.Fill({scratch, 720, scratch + 4, 775}, 255);
    page.Scale(0.7f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("They saw the Summer of nobody"));
}

TEST(RecognizedWords, KeepsNumbersWholeAmongChineseLetters) {
    if (!VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels")
             ->IsInstalled({"chi_sim", "tesseract-ocr-chi-sim"})) {
        GTEST_SKIP() << "There is no model for Chinese.";
    }
    Tests::CDrawnPage page({1500, 900});
    int y = 200;
    for (const auto& [whole, part] : {std::pair("0.", "25"), std::pair("0.", "30"), std::pair("0.", "24")}) {
        page.Write(whole, 200, y);
        page.Write(part, 245, y);
        y += 60;
    }
    CWork work(page);
    work.params.recognizer.languages = {{u"ChinesePRC", 0x0804, u"\u4E00", {}}};
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "0.25\n0.30\n0.24");
}

/// Draws Korean syllables, each letter of them with straight strokes: consonants, and "a" behind them.
static void WriteKorean(Tests::CDrawnPage& page, std::string_view text, int x, int y) {
    static const std::map<char, VObj::CArray<VObj::CRect>> letters = {
        {'n', {{2, 6, 6, 34}, {2, 30, 22, 34}}},
        {'d', {{2, 6, 21, 10}, {2, 6, 6, 34}, {2, 30, 22, 34}}},
        {'r', {{2, 6, 21, 10}, {17, 6, 21, 21}, {2, 17, 21, 21}, {2, 17, 6, 34}, {2, 30, 22, 34}}},
        {'b', {{2, 6, 6, 34}, {16, 6, 20, 34}, {2, 17, 20, 21}, {2, 30, 20, 34}}},
    };
    for (const char letter : text) {
        if (letter == ' ') {
            x += 24;
            continue;
        }
        VObj::CArray<VObj::CRect> strokes = letters.at(letter);
        strokes.insert(strokes.end(), {{30, 0, 34, 44}, {34, 18, 42, 22}});
        for (const VObj::CRect& stroke : strokes) {
            page.Fill({x + stroke.left, y + stroke.top, x + stroke.right, y + stroke.bottom}, 0);
        }
        x += 46;
    }
}

TEST(RecognizedWords, KeepsKoreanSyllablesTogether) {
    Tests::CDrawnPage page({1500, 900});
    WriteKorean(page, "nr bd dr", 200, 200);
    WriteKorean(page, "bd nr rd", 200, 280);
    WriteKorean(page, "drd bd nr", 200, 360);
    WriteKorean(page, "nr drd bd", 200, 440);
    CWork work(page);
    work.params.recognizer.languages = {{u"Korean", 0x0412, u"\uAC00", {}}};
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "\uB098\uB77C \uBC14\uB2E4 \uB2E4\uB77C\n\uBC14\uB2E4 \uB098\uB77C \uB77C\uB2E4\n"
              "\uB2E4\uB77C\uB2E4 \uBC14\uB2E4 \uB098\uB77C\n\uB098\uB77C \uB2E4\uB77C\uB2E4 \uBC14\uB2E4");
}

}  // namespace
}  // namespace DocumentProcessing
