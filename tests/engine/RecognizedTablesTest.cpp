#include "engine/ReadPages.h"

namespace DocumentProcessing {
namespace {

using testing::ElementsAre;

/// Black lines between all columns and rows, from the first to the last.
void DrawGrid(Tests::CDrawnPage& page, const std::vector<int>& columns, const std::vector<int>& rows) {
    for (const int x : columns) {
        page.Fill({x, rows.front(), x + 3, rows.back() + 3}, 0);
    }
    for (const int y : rows) {
        page.Fill({columns.front(), y, columns.back() + 3, y + 3}, 0);
    }
}

TEST(RecognizedTables, ReadsReceiptsRowByRow) {
    const char* const rows[][2] = {{"Table 7", "14.03.52 12:41"},
                                   {"", ""},
                                   {"2 x Coffee", "4.20"},
                                   {"1 x Fish soup", "6.80"},
                                   {"1 x Bread and butter", "1.50"},
                                   {"3 x Lemonade", "5.40"},
                                   {"", ""},
                                   {"Total", "17.90"},
                                   {"Cash", "20.00"},
                                   {"Change", "2.10"}};
    Tests::CDrawnPage page({900, 1100});
    VObj::CString text;
    int y = 250;
    for (const auto& [name, price] : rows) {
        for (int x = 150; *name == 0 && x < 700; x += 20) {
            page.Fill({x, y - 15, x + 13, y - 12}, 0);
        }
        page.Write(name, 150, y);
        constexpr int lower = 8;  // as letters in pieces seem to stand
        page.Write(price, *price == '1' && price[2] == '.' && price[5] == '.' ? 430 : 620, y + lower);
        text += *name != 0 ? VObj::CString(name) + " " + price + "\n" : "";
        y += 50;
    }
    page.Skew(4);
    page.Shade(0.6);
    for (int x = 300; x < 500; ++x) {  // the paper is torn there
        page.Fill({x, 1100 - (x * 7 % 23) - std::min(x - 300, 500 - x) / 2, x + 1, 1100}, 0);
    }
    page.Fill({880, 0, 886, 130}, 0);
    CWork work(page);
    work.params.recognizer.textTypes = {Recognizer::TRecognizerTextType::Receipt};
    work.Analyze();
    work.Recognize();
    VObj::CString found = work.GetRows() + "\n";
    std::erase(found, ' ');  // letters of this font stand close
    std::erase(text, ' ');
    EXPECT_EQ(found, text);
}

TEST(RecognizedTables, ReadsBalancesWhoseNamesHaveTwoLines) {
    // Numbers stand beside the middle of such names, and lines are drawn above and below some rows only.
    const char* const rows[][5] = {{"Sales of grain", "", "4,120", "3,000", "1,120"},
                                   {"Gains from sold", "mills and boats", "2,810", "2,210", "6,003"},
                                   {"Rents", "", "7,530", "4,210", "3,320"},
                                   {"Interest on the", "loans to farmers", "1,904", "1,803", "1,014"},
                                   {"Harbour", "", "5,265", "4,055", "1,210"},
                                   {"Costs of all the", "summer houses", "8,431", "5,220", "3,211"}};
    Tests::CDrawnPage page({1800, 1200});
    page.Fill({140, 170, 1500, 174}, 0);
    int y = 210;
    for (const auto& [name, rest, first, second, third] : rows) {
        const int middle = *rest != 0 ? 19 : 0;
        page.Write(name, 150, y);
        page.Write(rest, 150, y + 2 * middle);
        page.Write(first, 750, y + middle);
        page.Write(second, 1050, y + middle);
        page.Write(third, 1350, y + middle);
        y += 85 + 2 * middle;
    }
    page.Fill({140, y, 1500, y + 4}, 0);
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 4);
    EXPECT_EQ(table->GetRowCount(), 6);
}

TEST(RecognizedTables, KeepsTheHeadsOfColumnsWithFigures) {
    const char* const rows[][4] = {{"", "Budget", "Actual", "Rest"},
                                   {"Heating", "14,200", "15,870", "1,670"},
                                   {"Power", "8,900", "8,415", "485"},
                                   {"Cleaning", "21,000", "21,000", "1,200"},
                                   {"Repairs", "6,500", "11,320", "4,820"}};
    Tests::CDrawnPage page({1800, 1000});
    for (int row = 0; row < 5; ++row) {
        for (int column = 0; column < 4; ++column) {
            page.Write(rows[row][column], 150 + 400 * column, 200 + 80 * row);
        }
    }
    CWork work(page);
    work.params.page.suppressTables = true;
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::StartsWith("Budget Actual Rest\nHeating 14,200 15,870 1,670\n"));
}

TEST(RecognizedTables, GivesDecimalsThePointThatAllOthersHave) {
    for (const char* const other : {".", ","}) {  // where commas are usual, one is right
        SCOPED_TRACE(other);
        Tests::CDrawnPage page({1800, 1200});
        for (int i = 0; i < 10; ++i) {
            page.Fill({140, 150 + 80 * i, 1643, 153 + 80 * i}, 0);
            for (int column = 0; column < 5 && i < 9; ++column) {
                const VObj::CString mark = i == 4 && column == 2 ? "," : other;
                page.Write(std::to_string(31 + 6 * i + column) + mark + "8", 180 + 300 * column, 205 + 80 * i);
            }
        }
        for (int column = 0; column < 6; ++column) {
            page.Fill({140 + 300 * column, 150, 143 + 300 * column, 873}, 0);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetRows(), testing::HasSubstr(VObj::CString("57") + other + "8"));
    }
}

/// Their marks and a lone letter are misread so in small print.
TEST(RecognizedTables, TellsNumbersByThoseAroundThem) {
    Tests::CDrawnPage page({1800, 1200});
    for (int i = 0; i < 10; ++i) {
        page.Fill({140, 150 + 80 * i, 1643, 153 + 80 * i}, 0);
        for (int column = 0; column < 5 && i < 9; ++column) {
            const VObj::CString text = i == 4 && column == 2   ? "O"
                                       : i == 6 && column == 2 ? "2.870.000"
                                                               : std::to_string(31 + 6 * i + column) + ".8";
            page.Write(text, 180 + 300 * column, 205 + 80 * i);
        }
    }
    for (int column = 0; column < 6; ++column) {
        page.Fill({140 + 300 * column, 150, 143 + 300 * column, 873}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(), testing::HasSubstr("\n55.8 56.8 0 58.8 59.8\n"));
    EXPECT_THAT(work.GetRows(), testing::HasSubstr("\n67.8 68.8 2,870,000 70.8 71.8\n"));
}

TEST(RecognizedTables, KeepsTablesOnTintedGround) {
    Tests::CDrawnPage page({1500, 1300});
    page.Write(Story, 150, 150);
    page.Fill({150, 600, 1350, 1200}, 200);
    for (int i = 0; i < 4; ++i) {
        page.Fill({150, 600 + 198 * i, 1350, 604 + 198 * i}, 0);
        page.Fill({150 + 398 * i, 600, 154 + 398 * i, 1200}, 0);
    }
    page.Write("Monday", 200, 710);
    page.Write("Ann", 600, 710);
    page.Write("Tom", 1000, 710);
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ITableBlock>());
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedTables, FindsTablesWhoseCellsOnlyHaveGrounds) {
    for (const auto& [gap, hasPlainNames] : {std::pair(4, false), {13, false}, {13, true}}) {
        Tests::CDrawnPage page({1600, 1000});
        page.Write(Story, 150, 150);
        VObj::CString expected = Story;
        for (int row = 0; row < 4; ++row) {
            for (int column = 0; column < 4; ++column) {
                const bool isWide = row == 2 && column == 1;  // over two columns
                if (row == 2 && column == 2) {
                    continue;
                }
                const int x = 150 + 300 * column;
                const int y = 500 + 90 * row;
                const bool isName = row == 0 || column == 0;
                page.Fill({x, y, x + (isWide ? 600 : 300) - gap, y + 90 - gap}, hasPlainNames && column == 0 ? 255
                                                                                : isName                     ? 200
                                                                                                             : 235);
                const VObj::CString name = std::array{"Monday", "Swimming", "Closed", "Lessons"}[(row + column) % 4];
                page.Write(name, x + 60, y + 58);
                expected += (column > 0 ? " " : "\n") + name;
            }
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetRows(), expected) << gap;
        const auto table = work.Find<ITableBlock>();
        ASSERT_NE(table, nullptr);
        EXPECT_EQ(std::ssize(table->GetCells()), 15);
    }
}

/// What is packed tightly has the same grain in some pixels beside each other.
TEST(RecognizedTables, FindsCellsOnGroundsThatAreFainterThanTheGrainOfTheScan) {
    struct CCase {
        int width;
        int columns;
        int rows;
        int top = 200;
    };
    for (const auto& [width, columns, rows, top] : {CCase{1, 4, 4}, CCase{5, 2, 6}, CCase{5, 2, 6, 4}}) {
        SCOPED_TRACE(width);
        Tests::CDrawnPage page({1600, 1000});
        uint32_t state = 1;
        const auto next = [&] {
            state = state * 1664525 + 1013904223;
            return static_cast<int>(state >> 24) % 31;
        };
        const auto fill = [&](const VObj::CRect& rect, int light) {
            for (int y = rect.top; y < rect.bottom; ++y) {
                for (int x = rect.left; x < rect.right; x += width) {
                    const int grain = (next() + next() - 30) / width;
                    page.Fill({x, y, std::min(x + width, rect.right), y + 1},
                              static_cast<uint8_t>(std::min(light + grain, 255)));
                }
            }
        };
        fill({0, 0, 1600, 1000}, 245);
        for (int cell = 0; cell < columns * rows; ++cell) {
            const int x = 150 + 320 * (cell % columns);
            const int y = top + 120 * (cell / columns);
            fill({x, y, x + 316, y + 116}, cell < columns ? 190 : 225);
            if (cell % columns == 0 || width > 1) {  // whose lines all stand equally far from each other
                page.Write("Water\nPower", x + 70, y + 45);
            } else {
                page.Write("Seven", x + 70, y + 75);
            }
        }
        CWork work(page);
        work.Analyze();
        const auto table = work.Find<ITableBlock>();
        ASSERT_NE(table, nullptr);
        EXPECT_EQ(table->GetRowCount(), rows);
        EXPECT_EQ(table->GetCells().size(), static_cast<std::size_t>(columns * rows));
    }
}

TEST(RecognizedTables, KeepsHeadsApartWhoseGroundIsAsDarkAsTheLineBelow) {
    Tests::CDrawnPage page({1600, 900});
    page.Write(Story, 150, 150);
    page.Fill({150, 500, 1050, 560}, 190);
    for (int y = 500; y <= 740; y += 60) {
        page.Fill({150, y, 1053, y + 3}, 190);
    }
    for (const int x : {150, 450, 750, 1050}) {
        page.Fill({x, 500, x + 3, 743}, 100);
    }
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column) {
            page.Write(row == 0 ? "Price" : "Water", 180 + 300 * column, 540 + 60 * row);
        }
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    EXPECT_EQ(std::ssize(table->GetCells()), 12);
}

TEST(RecognizedTables, FindsTablesWithFaintLinesAndADarkHead) {
    for (const uint8_t ground : {40, 120}) {
        SCOPED_TRACE(int{ground});
        Tests::CDrawnPage page({1500, 1200});
        page.Write(Story, 150, 150);
        page.Fill({150, 600, 1300, 680}, ground);
        for (int x = 160; x < 1240; x += 54) {  // the edge shows in pieces
            page.Fill({x, 674, x + 50, 675}, 255);
        }
        for (int y = 600; y <= 1000; y += 80) {
            page.Fill({150, y, 1302, y + 2}, 190);
            page.Write(y == 600 ? "Item" : "Basket", 170, y + 55, y == 600 ? 255 : 0);
            page.Write(y == 600 ? "Colour" : "Green", 620, y + 55, y == 600 ? 255 : 0);
            page.Write(y == 600 ? "Price" : "12.50", 1000, y + 55, y == 600 ? 255 : 0);
        }
        for (const int x : {150, 600, 980, 1300}) {
            page.Fill({x, 600, x + 2, 1080}, 190);
        }
        page.Fill({150, 1080, 1302, 1082}, 190);
        for (const int x : {600, 980}) {  // so do the lines between its cells
            const int gap = ground == 40 ? 2 : 14;
            page.Fill({x, 602, x + 2, 680}, ground);
            for (int y = 604; y < 670; y += 3 + gap) {
                page.Fill({x, y, x + 2, y + 3}, 255);
            }
        }
        page.Skew(0.4f);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        const auto table = work.Find<ITableBlock>();
        ASSERT_NE(table, nullptr);
        VObj::CString cells;
        for (const CTableCell& cell : table->GetCells()) {
            cells += work.TextOf(*cell.content) + (cell.place.right == 3 ? "\n" : " ");
        }
        const VObj::CString row = "Basket Green 12.50\n";
        EXPECT_EQ(cells, "Item Colour Price\n" + row + row + row + row + row);
        EXPECT_EQ(work.GetText(), Story);
    }
}

/// It only marks some columns of a timetable.
TEST(RecognizedTables, KeepsCornersOfPaleLinesThatAreInPieces) {
    Tests::CDrawnPage page({1500, 900});
    page.Write(Story, 150, 150);
    for (int y = 550; y <= 790; y += 80) {
        page.Fill({150, y, 1300, y + 2}, 210);
        page.Fill({150, y, 250, y + 2}, 60);
        page.Fill({150, std::max(y - 20, 550), 152, std::min(y + 50, 792)}, 60);
    }
    page.Fill({900, 550, 902, 792}, 210);
    page.Fill({1300, 550, 1302, 792}, 210);
    for (const auto& [y, item, price] :
         {std::tuple(600, "Brake pads", "94.00"), {680, "Two blades", "21.50"}, {760, "Total", "115.50"}}) {
        page.Write(item, 180, y);
        page.Write(price, 1100, y);
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    EXPECT_EQ(table->GetCells().size(), 6u);
    EXPECT_NEAR(table->region->GetBoundingRect().left, 150, 10);
}

TEST(RecognizedTables, ReadsDarkHeadsWithFewLetters) {
    Tests::CDrawnPage page({1500, 900});
    page.Fill({100, 200, 1400, 270}, 90);
    page.Write("S", 620, 250, 255);
    page.Write("F", 1180, 250, 255);
    int y = 330;
    for (const char* const name : {"Village hall", "Old bridge", "Station"}) {
        page.Write(name, 120, y);
        for (const int x : {600, 880, 1160}) {
            page.Write("0728", x, y);
        }
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "|S||F / Village hall|0728|0728|0728 / Old bridge|0728|0728|0728 / Station|0728|0728|0728");
}

/// As below a letterhead. No border is that thick.
TEST(RecognizedTables, KeepsBarsRightAboveTablesWithoutLines) {
    Tests::CDrawnPage page({1500, 1500});
    page.Write("Baker and Son", 150, 150);
    const char* const rows[][2] = {{"Patient", "Gordon Peel"},
                                   {"Born", "in February"},
                                   {"Number", "408 7713"},
                                   {"Admitted", "6 October"},
                                   {"Left", "9 October"}};
    int y = 330;
    for (const auto& [name, value] : rows) {
        page.Write(name, 150, y);
        page.Write(value, 700, y);
        y += 70;
    }
    page.Fill({150, 250, 1350, 265}, 0);
    page.Write("Nobody in the village knew how to mend it", 150, 900);
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ITableBlock>());
    EXPECT_TRUE(work.Find<DocumentProcessing::ISeparatorBlock>());
}

TEST(RecognizedTables, FindsTheCellsOfTablesWithoutLines) {
    Tests::CDrawnPage page({1500, 900});
    const char* const rows[] = {"Apples\tGreen\tTwelve", "Pears\tYellow\tSeven", "Plums\tBlue\tForty"};
    int y = 250;
    for (const VObj::CString row : rows) {
        int x = 150;
        for (const VObj::CUnicodeString& cell : VObj::SplitString(VObj::FromUtf8(row), u"\t")) {
            page.Write(VObj::ToUtf8(cell), x, y);
            x += 400;
        }
        y += 90;
    }
    CWork work(page);
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {100, 180, 1300, 480});
    work.session->AnalyzeTable(work.params, *table, nullptr);
    work.layout->root->children = {table};
    work.Recognize();
    VObj::CArray<VObj::CString> cells;
    for (const CTableCell& cell : table->GetCells()) {
        cells.push_back(work.TextOf(*cell.content));
    }
    EXPECT_THAT(cells, ElementsAre("Apples", "Green", "Twelve", "Pears", "Yellow", "Seven", "Plums", "Blue", "Forty"));

    work.params.tables.splitBySeparators = true;
    CCallback callback([](int) { return true; });
    work.session->AnalyzeTable(work.params, *table, &callback);
    EXPECT_EQ(table->GetCells().size(), 1u);
    EXPECT_THAT(callback.tips, ElementsAre(ETip::TableNotAnalyzed));
}

TEST(RecognizedTables, KeepsBothSidesOfFramesWhereOneIsWorn) {
    Tests::CDrawnPage page({1500, 900});
    for (int row = 0; row < 5; ++row) {
        page.Write("Apples", 150, 250 + 90 * row);
        page.Write("Green", 550, 250 + 90 * row);
        page.Write("Twelve", 950, 250 + 90 * row);
    }
    page.Fill({110, 180, 112, 660}, 225);
    page.Fill({1200, 180, 1202, 430}, 225);
    CWork work(page);
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {110, 180, 1200, 660});
    work.session->AnalyzeTable(work.params, *table, nullptr);
    ASSERT_EQ(table->GetRowCount(), 5);
    ASSERT_EQ(table->GetColumnCount(), 3);
    const auto isSeen = [&](int line) { return table->GetColumnLineKind(line, 0) >= 0; };
    EXPECT_TRUE(isSeen(0));
    EXPECT_FALSE(isSeen(1));
    EXPECT_FALSE(isSeen(2));
    EXPECT_TRUE(isSeen(3));
}

TEST(RecognizedTables, KeepsUprightLinesOfSingleRows) {
    Tests::CDrawnPage page({1500, 900});
    for (int row = 0; row < 5; ++row) {
        page.Write("Apples", 150, 250 + 90 * row);
        page.Write("Green", 550, 250 + 90 * row);
        page.Write("Twelve", 950, 250 + 90 * row);
    }
    for (const int y : {182, 285}) {
        page.Fill({112, y, 1200, y + 2}, 225);
    }
    for (const int x : {112, 440, 840, 1198}) {
        page.Fill({x, 182, x + 2, 287}, 225);
    }
    CWork work(page);
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {110, 180, 1200, 660});
    work.session->AnalyzeTable(work.params, *table, nullptr);
    ASSERT_EQ(table->GetRowCount(), 5);
    ASSERT_EQ(table->GetColumnCount(), 3);
    for (int line = 0; line < 4; ++line) {
        EXPECT_GE(table->GetColumnLineKind(line, 0), 0) << line;
        EXPECT_LT(table->GetColumnLineKind(line, 1), 0) << line;
    }
}

TEST(RecognizedTables, TakesNoStrokesOfLettersForUprightLines) {
    Tests::CDrawnPage page({1500, 1200});
    int y = 250;
    for (const char* const name : {"acre", "hill", "acre", "hill", "acre"}) {  // close below each other
        page.Write(name, 150, y);
        page.Write("12.50", 620, y);
        page.Write("17.25", 1000, y);
        y += 30;
    }
    page.Write(Story, 150, 600);
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    for (int32_t line = 0; line <= table->GetColumnCount(); ++line) {
        EXPECT_LT(table->GetColumnLineKind(line, 0), 0) << line;
    }
}

TEST(RecognizedTables, ReadsCellsWithoutTheLinesThatCrossThem) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("Apples", 150, 250);
    page.WriteBefore("21", 800, 250);
    page.Write("Pears", 150, 350);
    page.Fill({770, 335, 800, 339}, 0);  // there are none
    for (int x = 160; x < 540; x += 100) {
        page.Fill({x, 295, x + 70, 297}, 0);  // what is left of a line between the rows
    }
    for (const int x : {560, 830}) {
        page.Fill({x, 180, x + 3, 400}, 150);
    }
    for (const int y : {195, 295}) {  // what is left of the round corners of tinted cells
        page.Fill({100, y, 113, y + 36}, 0);
        page.Fill({100, y, 130, y + 13}, 0);
        page.Fill({438, y, 450, y + 60}, 0);
    }
    CWork work(page);
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {100, 190, 1100, 390});
    table->SetGrid({450}, {290});
    for (const CTableCell& cell : table->GetCells()) {
        dynamic_cast<ITextBlock&>(*cell.content).recognizerParams = English();
    }
    work.layout->root->children = {table};
    work.Recognize();
    EXPECT_EQ(work.GetRows(), "Apples 21\nPears \u2013");
}

/// The edge of a row may go through the lines of a column that stands lower or higher than the others.
TEST(RecognizedTables, ReadsLinesWholeThatTheEdgeOfACellGoesThrough) {
    Tests::CDrawnPage page({1300, 600});
    for (const auto& [x, lower] : {std::pair(150, 0), {500, 20}, {850, -20}}) {
        page.Write("Harbour", x, 270 + lower);
        page.Write("Village", x, 320 + lower);
    }
    CWork work(page);
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {100, 200, 1200, 400});
    table->SetGrid({450, 800}, {284});
    for (const CTableCell& cell : table->GetCells()) {
        dynamic_cast<ITextBlock&>(*cell.content).recognizerParams = English();
    }
    work.layout->root->children = {table};
    work.Recognize();
    EXPECT_EQ(work.GetRows(), "Harbour Harbour Harbour\nVillage Village Village");
}

/// Lines of which only the ends of some letters are cut, as that of a "g", and boxes to tick.
TEST(RecognizedTables, ReadsWholeWhatReachesOverTheEdgeOfACell) {
    Tests::CDrawnPage page({1300, 600});
    page.Fill({200, 264, 236, 300}, 0);
    page.Fill({203, 267, 233, 297}, 255);
    page.Write("Harbour", 500, 295);
    CWork work(page);
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {100, 200, 1200, 295});
    table->SetGrid({450}, {});
    for (const CTableCell& cell : table->GetCells()) {
        dynamic_cast<ITextBlock&>(*cell.content).recognizerParams = English();
    }
    work.layout->root->children = {table};
    work.Recognize();
    EXPECT_EQ(work.GetRows(), "\u2610 Harbour");
}

TEST(RecognizedTables, ReadsCellsBetweenThickUnevenLines) {
    Tests::CDrawnPage page({1500, 900});
    constexpr int thick = 20;
    for (int row = 0; row < 4; ++row) {
        const int y = 200 + 90 * row;
        page.Fill({150, y, 1250 + thick, y + thick}, 0);
        for (int x = 150; x < 1250; x += 23) {
            page.Fill({x, y - 2, x + 9, y + thick + 2}, 0);
        }
        if (row < 3) {
            page.Write(std::array{"Water", "Power", "Total"}[static_cast<std::size_t>(row)], 190, y + 65);
            page.Write("38.900", 900, y + 65);
        }
    }
    for (const int x : {150, 700, 1250}) {
        page.Fill({x, 200, x + thick, 470 + thick}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Water|38.900 / Power|38.900 / Total|38.900");
}

/// A cut through the middle of such a mark looks like one through the corner of a code of small squares.
TEST(RecognizedTables, SeesNoCodesInMarksBetweenLines) {
    constexpr int module = 5;
    constexpr int height = 46;
    Tests::CDrawnPage page({1500, 1000});
    DrawGrid(page, {150, 450, 750, 1050}, {200, 200 + 10 * height});
    for (int y = 200; y <= 200 + 10 * height; y += height) {
        page.Fill({150, y, 1053, y + 8}, 0);
        if (y < 200 + 10 * height) {
            page.Write("Meadow Hill", 180, y + 35);
            page.Write("Orchard Road", 480, y + 35);
            page.Write("Harvest Home", 780, y + 35);
        }
    }
    for (const auto& [x, row] : {std::pair(430, 0), {430 + 6 * height, 0}, {430, 6}}) {
        const int y = 200 + row * height + 27;
        page.Fill({x - 18, y - 18, x + 18, y + 17}, 255);
        page.Fill({x - 7, y - 7, x + 8, y + 8}, 0);
        for (const auto& [left, top] : {std::pair(0, -3), {-3, 0}, {3, 0}, {0, 3}}) {
            page.Fill({x + left * module - 2, y + top * module - 2, x + left * module + 3, y + top * module + 3}, 0);
        }
    }
    CWork work(page);
    work.Analyze();
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

/// As a shade leaves them on a black-and-white scan.
TEST(RecognizedTables, ReadsWideCellsAmongSpecks) {
    Tests::CDrawnPage page({2400, 700});
    DrawGrid(page, {150, 500, 2250}, {200, 270, 340, 410});
    for (const int y : {200, 270, 340}) {
        page.Write("Findings", 170, y + 48);
        page.Write("Remedies", 1400, y + 48);
        for (int x = 560; x < 2230; x += 61) {
            page.Fill({x, y + 10 + x % 50, x + 3, y + 13 + x % 50}, 0);
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Findings|Remedies / Findings|Remedies / Findings|Remedies");
}

TEST(RecognizedTables, KeepsLettersThatTouchALineAcrossTheirCell) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("Happy people pay for paper", 150, 250);
    page.Write("Every day", 150, 350);
    page.Fill({100, 256, 1000, 259}, 0);
    CWork work(page);
    const auto table = MakeBlock<ITableBlock>(u"DocumentProcessing.TableBlock", {100, 200, 1000, 390});
    table->SetGrid({}, {300});
    for (const CTableCell& cell : table->GetCells()) {
        dynamic_cast<ITextBlock&>(*cell.content).recognizerParams = English();
    }
    work.layout->root->children = {table};
    work.Recognize();
    EXPECT_EQ(work.GetRows(), "Happy people pay for paper\nEvery day");
}

TEST(RecognizedTables, FindsTablesOfNumbersWithoutUprightLines) {
    Tests::CDrawnPage page({1500, 1900});
    page.Write("Baker and Son\n14 Quay Street", 150, 150);
    page.Write("Bill for March\nNumber 318", 1000, 150);
    const char* const rows[][3] = {{"Article", "Pieces", "Price"},
                                   {"Basket of willow\nwith a green lid", "12", "118.50"},
                                   {"Rope", "3", "7.25"},
                                   {"Lamp, small", "10", "46.00"},
                                   {"", "Total", "171.75"}};
    page.Write("Your letter\nMonday", 150, 400);
    page.Write("Our number\nSeven", 600, 400);
    page.Write("Telephone\nEleven", 1050, 400);
    int y = 700;
    for (const auto& [article, pieces, price] : rows) {
        page.Write(article, 150, y);
        page.WriteBefore(pieces, 950, y);
        page.WriteBefore(price, 1300, y);
        y += VObj::CString(article).find('\n') != VObj::CString::npos ? 150 : 90;
    }
    page.Fill({150, 720, 1300, 723}, 0);
    page.Write("Nobody in the village knew how to mend it", 150, 1350);
    page.Write("Baker and Son\nQuay Street\nHarbour", 150, 1650);  // as at the foot of a letter
    page.Write("Telephone\nEleven\nat noon", 600, 1650);
    page.Write("Village bank\nSeven\nMonday", 1050, 1650);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work),
                testing::HasSubstr("Your letter|Our number|Telephone / Monday|Seven|Eleven; Article|Pieces|Price / "
                                   "Basket of willow with a green lid|12|118.50 / "
                                   "Rope|3|7.25 / Lamp, small|10|46.00 / |Total|171.75; Nobody"));
    EXPECT_THAT(Describe(work), testing::EndsWith("Baker and Son|Telephone|Village bank / Quay Street|Eleven|Seven / "
                                                  "Harbour|at noon|Monday"));
}

TEST(RecognizedTables, KeepsRowsWholeWhereFiguresReachBelowTheirLine) {
    Tests::CDrawnPage page({1500, 800});
    const char* const rows[][3] = {
        {"Article", "Pieces", "Price"}, {"Basket", "12", "118.50"}, {"Rope", "34", "7.25"}, {"Lamp", "10", "46.00"}};
    int y = 200;
    for (const auto& [article, pieces, price] : rows) {
        page.Write(article, 150, y);
        page.WriteBefore(pieces, 800, y + (VObj::CString(pieces) == "34" ? 8 : 0));
        page.WriteBefore(price, 1300, y);
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Article|Pieces|Price / Basket|12|118.50 / Rope|34|7.25 / Lamp|10|46.00");
}

/// Where all of them do, they are as low as small letters.
TEST(RecognizedTables, KeepsTheRowsOfTimesInOldFigures) {
    Tests::CDrawnPage page({1500, 800});
    const char* const rows[][2] = {
        {"one", "Fanfare by the band"}, {"six", "Prizes for the sixth form"}, {"ten", "Thanks by both heads"}};
    int y = 200;
    for (const auto& [time, what] : rows) {
        page.Write(time, 150, y + (y == 270 ? 8 : 0));
        page.Write(what, 600, y);
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "one|Fanfare by the band / six|Prizes for the sixth form / ten|Thanks by both heads");
}

/// Signs of degrees hang beside the upper half of digits, and may be nearly as large as small letters.
TEST(RecognizedTables, KeepsTheRowsOfDegrees) {
    Tests::CDrawnPage page({1500, 800});
    const std::array<const char*, 3> names = {"To the front", "To the side", "At night"};
    int y = 200;
    for (const char* const name : names) {
        page.Write(name, 150, y);
        page.Write("80", 700, y);
        page.Fill({748, y - 31, 764, y - 15}, 0);
        page.Fill({752, y - 27, 760, y - 19}, 255);
        page.Write("165", 1100, y);
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 3 * names.size());
}

/// The 2 of square metres stands at the height of the line beside it, and the first ring of a "%" above its own.
TEST(RecognizedTables, KeepsTheRowsOfUnits) {
    Tests::CDrawnPage page({1700, 800});
    const std::array<const char*, 3> names = {"Kitchen", "Hall", "Garden"};
    int y = 200;
    for (const char* const name : names) {
        page.Write("Ask for Mrs Hall", 100, y - 14);
        page.Write(name, 700, y);
        page.Write("24 m", 1000, y);
        page.Fill({1098, y - 31, 1109, y - 14}, 0);
        page.Write("%", 1300, y);
        page.Write("165", 1500, y);
        y += 94;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 5 * names.size());
}

/// A table's first line is often drawn below the names of its columns.
TEST(RecognizedTables, FindsHeadsAboveTheLinesOfTables) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("Prices from the first of May", 150, 150);
    page.Write("Ticket", 170, 290);
    page.Write("Adult", 620, 290);
    page.Write("Child", 1000, 290);
    DrawGrid(page, {150, 600, 980, 1299}, {310, 390, 470, 550});
    for (int y = 365; y < 550; y += 80) {
        page.Write("Evening", 170, y);
        page.Write("12.50", 620, y);
        page.Write("7.25", 1000, y);
    }
    page.Write("Together", 620, 605);
    page.Write("59.25", 1000, 605);
    page.Write("The house opens at seven.", 150, 750);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const VObj::CString row = " / Evening|12.50|7.25";
    EXPECT_EQ(Describe(work), "Prices from the first of May; Ticket|Adult|Child" + row + row + row +
                                  " / |Together|59.25; The house opens at seven.");
    // The head and the sum have no lines of their own.
    const auto table = work.Find<ITableBlock>();
    EXPECT_LT(table->GetRowLineKind(0, 0), 0);
    EXPECT_LT(table->GetColumnLineKind(1, 0), 0);
    EXPECT_GE(table->GetRowLineKind(1, 0), 0);
    EXPECT_GE(table->GetColumnLineKind(1, 1), 0);
    EXPECT_GE(table->GetRowLineKind(4, 0), 0);
    EXPECT_LT(table->GetRowLineKind(5, 0), 0);
}

/// The name of what is carried over goes over several columns. Sums with more room above them are a table of their own.
TEST(RecognizedTables, KeepsCarriedSumsInTheirTable) {
    Tests::CDrawnPage page({1700, 1100});
    page.Write("Day", 150, 200);
    page.Write("What", 350, 200);
    page.WriteBefore("Sum", 1300, 200);
    page.Write("Left over from the month of May", 150, 290);
    page.WriteBefore("20.50", 1300, 290);
    int y = 370;
    for (const char* const day : {"12", "14", "19"}) {
        page.Write(day, 150, y);
        page.Write("Flowers", 350, y);
        page.WriteBefore("14.00", 1300, y);
        y += 80;
    }
    y += 40;
    for (const char* const name : {"Flowers", "Taxes", "All together"}) {
        page.Write(name, 800, y);
        page.WriteBefore("62.50", 1300, y);
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const VObj::CString row = "|Flowers|14.00";
    EXPECT_EQ(Describe(work), "Day|What|Sum / Left over from the month of May|20.50 / 12" + row + " / 14" + row +
                                  " / 19" + row + "; Flowers|62.50 / Taxes|62.50 / All together|62.50");
}

/// They have hardly a high letter, and so seem to be smaller than the head.
TEST(RecognizedTables, KeepsHeadingsOfRowsBelowTheHead) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("Ref. number", 150, 200);
    page.Write("Article", 450, 200);
    page.WriteBefore("Day", 1000, 200);
    page.WriteBefore("Month", 1300, 200);
    int y = 280;
    for (const char* const heading : {"we move over an acre or more", "and remove moss"}) {
        page.Write(heading, 150, y);
        page.Write("10103", 150, y + 80);
        page.Write("Machine", 450, y + 80);
        page.WriteBefore("45", 1000, y + 80);
        page.WriteBefore("600", 1300, y + 80);
        y += 160;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 5);
}

/// Its words may stand a little further apart than others, as a "1" is narrow.
TEST(RecognizedTables, KeepsADateAboveItsProgramme) {
    Tests::CDrawnPage page({1500, 900});
    page.WriteBefore("Thursday", 340, 200);
    page.Write("14", 364, 200);
    int y = 280;
    for (const char* const what : {"A word from the balcony", "Supper in the old square", "Music until midnight"}) {
        page.Write("20.30", 150, y);
        page.Write(what, 410, y);
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 3);
}

/// All cells of a row may have a second line, which stands closer to the first one than the next row.
TEST(RecognizedTables, KeepsRowsTogetherWhoseCellsAllGoOn) {
    Tests::CDrawnPage page({1500, 900});
    int y = 200;
    for (int i = 0; i < 3; ++i) {
        page.Write("The light does\nnot come on", 150, y);
        page.Write("Look whether the jug\nstands on its base", 500, y);
        y += 160;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 6);
}

/// A line may part the head from all else, and others the columns, but none the rows. The last one may be shorter.
TEST(RecognizedTables, FindsRowsBetweenTheLinesOfTables) {
    const char* const rows[][4] = {{"Subject", "Effort", "Result", "Remarks"},
                                   {"English", "good", "fair", "Reads more than anybody"},
                                   {"History", "fair", "good", "Writes too little"},
                                   {"Biology", "good", "good", "Excellent work"},
                                   {"French", "poor", "", ""}};
    for (const bool hasLines : {true, false}) {
        Tests::CDrawnPage page({1500, 800});
        const int places[] = {150, 450, 650, 850, 1398};
        int y = 200;
        for (const auto& row : rows) {
            for (std::size_t i = 0; i < 4; ++i) {
                page.Write(row[i], places[i] + 20, y);
            }
            y += 80;
        }
        for (const int line : {145, 225, 550}) {
            page.Fill({150, line, 1402, line + 3}, hasLines ? 0 : 255);
        }
        for (const int x : places) {
            page.Fill({x, 145, x + 3, 550}, hasLines ? 0 : 255);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(Describe(work),
                  "Subject|Effort|Result|Remarks / English|good|fair|Reads more than anybody / "
                  "History|fair|good|Writes too little / Biology|good|good|Excellent work / French|poor||");
    }
}

/// Where each column has short texts below each other, these are rows. Lines that are full go on, unless the others
/// beside them all end early.
TEST(RecognizedTables, DividesRowsOfShortTextsBetweenLines) {
    Tests::CDrawnPage page({1500, 1000});
    for (const int y : {145, 225, 420, 620, 820}) {
        page.Fill({150, y, 1402, y + 3}, 0);
    }
    for (const int x : {150, 600, 900, 1400}) {
        page.Fill({x, 145, x + 3, 820}, 0);
    }
    page.Write("Pupils", 170, 200);
    page.Write("Share", 620, 200);
    page.Write("Remarks", 920, 200);
    page.Write("Boys\nGirls\nAll", 170, 280);
    page.Write("48 %\n52 %\n100 %", 620, 280);
    page.Write("fewer\nmore\nas before", 920, 280);
    page.Write("Staff", 170, 480);
    page.Write("none", 620, 480);
    page.Write("only those who teach\nthree days or more", 920, 480);
    page.Write("On Monday\nAt noon\nOn Friday", 170, 680);
    page.Write("no sport\nno tea\nno choir", 620, 680);
    page.Write("games for all families\nstories for the small\nmusic in the old hall", 920, 680);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "Pupils|Share|Remarks / Boys|48 %|fewer / Girls|52 %|more / All|100 %|as before / "
              "Staff|none|only those who teach three days or more / "
              "On Monday|no sport|games for all families / At noon|no tea|stories for the small / "
              "On Friday|no choir|music in the old hall");
}

/// Times at equal distances look like the words of a stretched line, but stand below each other.
TEST(RecognizedTables, KeepsTimetablesAboveNotesInColumns) {
    Tests::CDrawnPage page({2400, 1100});
    const char* const stops[] = {"Market Cross", "Leisure Centre", "The old Plough", "Main entrance",
                                 "Retail Park",  "Rail Station",   "Bus Station",    "Harbour"};
    const int step = page.Measure("0000") + 45;
    constexpr int columnCount = 12;
    VObj::CString expected;
    int y = 200;
    for (const char* const stop : stops) {
        page.Write(stop, 100, y);
        expected += VObj::CString(expected.empty() ? "" : " / ") + stop;
        for (int column = 0; column < columnCount; ++column) {
            const VObj::CString time = std::to_string(1000 + 100 * (column % 9) + y / 10);
            page.Write(time, 560 + column * step, y);
            expected += "|" + time;
        }
        y += 52;
    }
    page.Write("S not on Saturdays\nF on Fridays only\nH in the holidays", 100, y + 40);
    page.Write("Fares\nTwo pounds for a single way, and four for a ticket\nthat you can use all day", 560, y + 40);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::StartsWith(expected));
}

/// Those of prices hang a little below their lines, as dots of an upright line would.
TEST(RecognizedTables, TakesNoCommasBelowEachOtherForLines) {
    Tests::CDrawnPage page({1500, 1100});
    const char* const names[] = {"Table of oak", "Chair", "Lamp, small", "Shelf of pine", "Stool", "Bench"};
    page.Write("Article", 150, 200);
    page.WriteBefore("Each", 1000, 200);
    page.WriteBefore("Price", 1350, 200);
    VObj::CString expected = "Article|Each|Price";
    int y = 300;
    for (const char* const name : names) {
        page.Write(name, 150, y);
        for (const int right : {1000, 1350}) {
            page.WriteBefore("240", right - 60, y);
            page.Fill({right - 54, y - 4, right - 50, y + 9}, 0);
            page.WriteBefore("00", right, y);
        }
        page.Fill({150, y + 30, 1350, y + 33}, 0);
        expected += VObj::CString(" / ") + name + "|240,00|240,00";
        y += 100;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), expected);
}

/// Blackens so many percent of the pixels of a place, as tints are on black-and-white scans.
void AddBlackGrains(Tests::CDrawnPage& page, const VObj::CRect& place, uint32_t share) {
    uint32_t random = 1;
    for (int y = place.top; y < place.bottom; ++y) {
        for (int x = place.left; x < place.right; ++x) {
            random = random * 1664525 + 1013904223;
            if ((random >> 16) % 100 < share) {
                page.Fill({x, y, x + 1, y + 1}, 0);
            }
        }
    }
}

/// These tell nothing of the columns.
TEST(RecognizedTables, FindsColumnsThatOnlyTextsDivideBetweenATitleAndNotes) {
    Tests::CDrawnPage page({1500, 1100});
    const std::vector<int> columns{150, 350, 950, 1350};
    DrawGrid(page, {150, 1350}, {200, 270, 340, 410, 480, 550, 620, 950});
    for (const int x : {350, 950}) {
        page.Fill({x, 270, x + 3, 620}, 0);
    }
    page.Write("What the villages of the valley have", 400, 248);
    VObj::CString expected = "What the villages of the valley have";
    for (int row = 0; row < 5; ++row) {
        const int y = 318 + 70 * row;
        page.Write("Oak", 180, y);
        page.Write(row % 2 == 0 ? "Yes" : "No", 430, y);
        page.Write(row % 2 == 0 ? "No" : "Yes", 730, y);
        page.Write("None", 1050, y);
        expected += row % 2 == 0 ? " / Oak|Yes|No|None" : " / Oak|No|Yes|None";
    }
    page.Write(
        "The old clock on the wall had stopped long ago.\nNobody in the village knew how to mend it, and\n"
        "so the children learned to read the time from\nthe shadow of the church tower in the square.",
        170, 680);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::StartsWith(expected));
}

/// What is left of worn lines stands beside the letters of narrow columns, and is as high as several rows.
TEST(RecognizedTables, DividesRowsBesideWornUprightLines) {
    constexpr int height = 42;
    constexpr int rowCount = 9;
    const std::vector<int> columns{150, 450, 600, 750, 900, 1050, 1200};
    const char* const names[] = {"Meadow", "Orchard", "Harvest"};
    const char* const numbers[] = {"17", "4", "23", "8", "0", "51", "9"};
    Tests::CDrawnPage page({1500, 900});
    VObj::CString expected;
    for (int row = 0; row <= rowCount; ++row) {
        const int y = 200 + height * row;
        if (row % 3 == 0) {
            page.Fill({columns.front(), y, columns.back() + 3, y + 3}, 0);
        }
        if (row == rowCount) {
            break;
        }
        page.Write(names[row % 3], 170, y + 33);
        expected += VObj::CString(row > 0 ? " / " : "") + names[row % 3];
        for (std::size_t column = 2; column < columns.size(); ++column) {
            const char* const number = numbers[(static_cast<std::size_t>(row) + column) % std::size(numbers)];
            page.WriteBefore(number, columns[column] - 12, y + 33);
            expected += VObj::CString("|") + number;
        }
    }
    for (const int x : columns) {
        page.Fill({x, 200, x + 3, 200 + 6 * height}, 0);
        for (int y = 200 + 6 * height; y < 200 + height * rowCount; y += 29) {
            page.Fill({x, y, x + 3, y + 21}, 0);
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), expected);
}

TEST(RecognizedTables, KeepsEmptyTablesWithAGrainyHead) {
    Tests::CDrawnPage page({1800, 1800});
    page.Write("www.post", 1420, 190);
    AddBlackGrains(page, {150, 145, 1402, 205}, 1);
    for (int y = 1000; y < 1600; y += 60) {  // there are more letters than grains
        page.Write("Whatever was not paid in time costs more than before", 150, y);
    }
    page.Write("Day", 250, 190);
    page.Write("Text", 700, 190);
    page.Write("Sum", 1200, 190);
    for (const int y : {145, 205, 900}) {
        page.Fill({150, y, 1402, y + 3}, 0);
    }
    for (const int x : {150, 500, 1100, 1400}) {
        page.Fill({x, 145, x + 3, 903}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_TRUE(Describe(work).starts_with("Day|Text|Sum / ||")) << Describe(work);
}

TEST(RecognizedTables, KeepsTablesWithNothingButLines) {
    Tests::CDrawnPage page({1800, 1300});
    for (int i = 0; i <= 3; ++i) {
        page.Fill({150, 150 + 100 * i, 1353, 153 + 100 * i}, 0);
        page.Fill({150 + 400 * i, 150, 153 + 400 * i, 453}, 0);
    }
    page.Write("Whatever was not paid in time costs more than before", 150, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_TRUE(Describe(work).starts_with("|| / || / ||")) << Describe(work);
}

/// A tint is grains, and a black ground has some light ones. Where these have eaten into the letters of a head, it
/// stays as it looks.
TEST(RecognizedTables, ReadsLightLettersAmongGrains) {
    constexpr VObj::CRect head{150, 500, 950, 580};
    for (const auto& [share, eaten] : {std::pair(50u, 0u), {88u, 0u}, {50u, 45u}}) {
        SCOPED_TRACE(testing::Message() << share << " " << eaten);
        Tests::CDrawnPage page({1500, 900});
        AddBlackGrains(page, head, share);
        DrawGrid(page, {150, 550, 950}, {500, 580, 660, 740});
        for (const auto& [x, texts] :
             {std::pair(180, std::array{"Animal", "Horse", "Goose"}), {580, {"Sound", "neighs", "honks"}}}) {
            page.WriteHeading(texts[0], x, 560, 255, 20);
            page.Write(texts[1], x, 630);
            page.Write(texts[2], x, 710);
        }
        AddBlackGrains(page, head, eaten);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(Describe(work), (eaten == 0 ? VObj::CString("Animal|Sound") : "|") + " / Horse|neighs / Goose|honks");
    }
}

/// Colours that are scanned have grains as well, and the paper may show between the cells of one colour.
TEST(RecognizedTables, ReadsLightLettersOnCellsWithTheGrainOfAScan) {
    Tests::CDrawnPage page({1500, 1300});
    uint32_t state = 1;
    const auto fill = [&](const VObj::CRect& rect, int light) {
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (int x = rect.left; x < rect.right; ++x) {
                int grain = -400;
                for (int i = 0; i < 8; ++i) {
                    state = state * 1664525 + 1013904223;
                    grain += static_cast<int>(state >> 16) % 101;
                }
                page.Fill({x, y, x + 1, y + 1}, static_cast<uint8_t>(std::clamp(light + grain / 6, 0, 255)));
            }
        }
    };
    fill({0, 0, 1500, 1300}, 236);
    page.Write(Story, 150, 150);
    const std::array names{"Animals of the village", "Horses and donkeys", "Geese that keep watch",
                           "Sheep on the hills", "Mice in the old barn"};
    const std::array sounds{"Sound", "neighs", "honks", "bleats", "squeaks"};
    for (int row = 0; row < 5; ++row) {
        const int y = 560 + 104 * row;
        fill({150, y, 1080, y + 97}, 130);
        fill({1088, y, 1300, y + 97}, row % 2 == 0 ? 215 : 184);
        page.WriteHeading(names[static_cast<std::size_t>(row)], 180, y + 65, 240);
        page.Write(sounds[static_cast<std::size_t>(row)], 1110, y + 50, 30);
    }
    fill({700, 1180, 1300, 1225}, 63);  // a bar of the page's foot
    page.Write("Page 46", 150, 1215, 90);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const VObj::CString found = Describe(work);
    for (const auto& texts : {names, sounds}) {
        for (const char* const text : texts) {
            EXPECT_THAT(found, testing::HasSubstr(text));
        }
    }
    EXPECT_THAT(found, testing::EndsWith("; Page 46"));
}

TEST(RecognizedTables, SeesNoLineInTheDotsOfATint) {
    Tests::CDrawnPage page({1500, 900});
    for (int row = 0; row < 6; ++row) {
        page.Fill({150, 300 + 60 * row, 1350, 303 + 60 * row}, 0);
    }
    for (const int x : {150, 550, 950, 1347}) {
        page.Fill({x, 300, x + 3, 603}, 0);
    }
    for (int row = 0; row < 5; ++row) {
        page.Write("Water", 200, 345 + 60 * row);
    }
    for (int dot = 0; dot < 87; ++dot) {
        const int x = 560 + 9 * dot;
        const int y = 436 + dot * 7 % 20;
        page.Fill({x, y, x + 2, y + 2}, 0);
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    EXPECT_EQ(table->GetRowCount(), 5);
}

TEST(RecognizedTables, FindsFormsWithPaleLinesAroundAGrainyHead) {
    Tests::CDrawnPage page({1500, 900});
    page.Write(Story, 150, 150);
    uint32_t random = 1;
    for (int y = 500; y < 560; ++y) {
        for (int x = 150; x < 1300; ++x) {
            random = random * 1664525 + 1013904223;
            page.Fill({x, y, x + 1, y + 1}, static_cast<uint8_t>(165 + (random >> 16) % 50));
        }
    }
    for (const int y : {500, 560, 780}) {
        page.Fill({150, y, 1302, y + 2}, 130);
    }
    for (const int x : {150, 500, 900, 1300}) {
        page.Fill({x, 500, x + 2, 782}, 130);
    }
    page.Write("Date", 200, 540);
    page.Write("Reason", 600, 540);
    page.Write("Amount", 1000, 540);
    page.Skew(0.3f);
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    EXPECT_EQ(table->GetCells().size(), 6u);
}

/// Black-and-white scans leave dots of pale lines.
TEST(RecognizedTables, FindsFormsWhoseLinesAreDots) {
    for (const int paper : {255, 235}) {  // a scan in black and white, or a worn copy
        SCOPED_TRACE(paper);
        Tests::CDrawnPage page({1500, 1200});
        page.Fill({0, 0, 1500, 1200}, static_cast<uint8_t>(paper));
        page.Write(Story, 150, 150);
        for (const int y : {500, 560, 1000}) {
            for (int x = 150; x < 1300; x += y == 560 ? 5 : 17) {
                page.Fill({x, y, x + 2, y + 1}, 0);
            }
        }
        for (const int x : {150, 500, 900, 1300}) {
            for (int y = 500; y < 1000; y += y % 90 < 40 ? 7 : 40) {
                page.Fill({x, y, x + 1, y + 2}, 0);
            }
        }
        page.Write("Date", 200, 540);
        page.Write("Reason", 600, 540);
        page.Write("Amount", 1000, 540);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(Describe(work), testing::EndsWith("; Date|Reason|Amount / ||"));
    }
}

/// The scan has lost a piece of all upright lines at the same height, with half of the row's line each, and one line
/// within a column.
TEST(RecognizedTables, KeepsTablesWholeWhosePaleLinesAreBroken) {
    Tests::CDrawnPage page({1500, 1100});
    page.Write(Story, 150, 150);
    VObj::CString expected;
    for (int row = 0; row <= 8; ++row) {
        const int y = 500 + 70 * row;
        page.Fill({150, y, row == 4 ? 600 : row == 2 ? 900 : 1302, y + 2}, 190);
        if (row < 8) {
            page.Write("Top", 180, y + 48);
            page.Write("Relay", 540, y + 48);
            page.Write("Supply of power", 930, y + 48);
            expected += VObj::CString(row > 0 ? " / " : "") + "Top|Relay|Supply of power";
        }
    }
    page.Fill({640, 786, 1302, 788}, 190);
    for (const int x : {150, 500, 900, 1300}) {
        page.Fill({x, 500, x + 2, x < 600 ? 780 : 764}, 190);
        page.Fill({x, x < 600 ? 802 : 786, x + 2, 1062}, 190);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::EndsWith("; " + expected));
}

/// The figures of a column may stand so far from the middle of its head that texts alone would part the two.
TEST(RecognizedTables, KeepsColumnsThatOnlyTheHeadHasLinesBetween) {
    Tests::CDrawnPage page({1500, 900});
    DrawGrid(page, {150, 1350}, {200, 280, 620});
    for (const int x : {700, 900, 1120}) {
        page.Fill({x, 200, x + 3, 283}, 0);
    }
    for (const auto& [x, texts] : {std::pair(300, std::array{"Item", "Rope", "Lamp", "Basket"}),
                                   {760, {"Pieces", "", "", ""}},
                                   {960, {"Price", "", "", ""}},
                                   {1180, {"Sum", "30.00", "21.50", "94.00"}},
                                   {710, {"", "4", "1", "2"}},
                                   {1020, {"", "7.50", "21.50", "47.00"}}}) {
        for (std::size_t i = 0; i < texts.size(); ++i) {
            page.Write(texts[i], x, 255 + static_cast<int>(i) * 100);
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Item|Pieces|Price|Sum / Rope|4|7.50|30.00 / Lamp|1|21.50|21.50 / Basket|2|47.00|94.00");
}

/// Only the head has a line below the names, which would else be one high cell.
TEST(RecognizedTables, KeepsRowsWhoseNamesStandBesideTheLines) {
    Tests::CDrawnPage page({1500, 900});
    const char* const rows[][3] = {{"Costs", "Total", "Share"}, {"Salaries", "1,314", "62"}, {"Travel", "94", "5"},
                                   {"Bad debts", "10", "1"},    {"Office rent", "170", "8"}, {"Insurance", "42", "2"}};
    int y = 145;
    for (const auto& [name, total, share] : rows) {
        page.Fill({y == 225 ? 150 : 700, y, 1303, y + 3}, 0);
        page.Write(name, 170, y + 50);
        page.Write(total, 800, y + 55);
        page.Write(share, 1100, y + 55);
        y += 80;
    }
    page.Fill({700, y, 1303, y + 3}, 0);
    for (const int x : {700, 1000, 1300}) {
        page.Fill({x, 145, x + 3, y + 3}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "Costs|Total|Share / Salaries|1,314|62 / Travel|94|5 / Bad debts|10|1 / Office rent|170|8 / "
              "Insurance|42|2");
}

/// Where a page lay askew, its lines go from one row of pixels to the next.
TEST(RecognizedTables, FindsLinesThatGoInSteps) {
    Tests::CDrawnPage page({1500, 800});
    for (const int y : {145, 225, 420}) {
        for (int x = 150; x < 1400; x += 50) {
            page.Fill({x, y + x / 50 % 2, x + 50, y + x / 50 % 2 + 1}, 0);
        }
    }
    for (const int x : {150, 600, 900, 1400}) {
        page.Fill({x, 145, x + 3, 421}, 0);
    }
    for (const auto& [x, texts] : {std::pair(170, std::array{"Group", "Boys", "Girls"}),
                                   {620, {"Share", "48 %", "52 %"}},
                                   {920, {"Remarks", "fewer", "more"}}}) {
        page.Write(texts[0], x, 200);
        page.Write(texts[1], x, 290);
        page.Write(texts[2], x, 370);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Group|Share|Remarks / Boys|48 %|fewer / Girls|52 %|more");
    EXPECT_NEAR(work.Find<ITableBlock>()->region->GetBoundingRect().right, 1401, 5);
}

/// The others have a single cell each.
TEST(RecognizedTables, FindsColumnsThatOnlyOneRowHas) {
    Tests::CDrawnPage page({1600, 1000});
    for (const int y : {150, 220, 290, 360, 800}) {
        page.Fill({150, y, 1453, y + 3}, 0);
    }
    for (const int x : {150, 1450}) {
        page.Fill({x, 150, x + 3, 803}, 0);
    }
    for (const int x : {400, 600, 850}) {
        page.Fill({x, 220, x + 3, 293}, 0);
    }
    page.Write("All clocks of the village of Brook End", 400, 195);
    page.Write("Number", 170, 265);
    page.Write("318", 420, 265);
    page.Write("Name", 620, 265);
    page.Write("The old tower", 870, 265);
    page.Write("What was done with it in spring:", 170, 335);
    page.Write(Story, 170, 420);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::StartsWith("All clocks of the village of Brook End / Number|318|Name|The old "
                                                    "tower / What was done with it in spring: / "));
}

/// Their names stand between them, without lines of their own.
TEST(RecognizedTables, FindsBoxesToFillInThatTouchEachOther) {
    Tests::CDrawnPage page({1600, 1000});
    for (const VObj::CRect& box :
         {VObj::CRect{400, 150, 900, 220}, VObj::CRect{1100, 150, 1450, 220}, VObj::CRect{400, 220, 900, 290},
          VObj::CRect{400, 290, 650, 360}, VObj::CRect{850, 290, 1450, 360}}) {
        for (const int y : {box.top, box.bottom}) {
            page.Fill({box.left, y, box.right + 3, y + 3}, 0);
        }
        for (const int x : {box.left, box.right}) {
            page.Fill({x, box.top, x + 3, box.bottom + 3}, 0);
        }
    }
    page.Write("Number:", 920, 195);
    page.Write("Town:", 700, 335);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "|Number:| / | / |Town:|");
    const auto table = work.Find<ITableBlock>();
    const auto getSides = [&](int32_t x, int32_t y) {
        for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
            if (const VObj::CRect rect = table->GetCellRect(cell); rect.IncludesRect({x, y, x + 1, y + 1})) {
                const VObj::CRect& place = cell.place;
                return std::array{table->GetColumnLineKind(place.left, place.top) >= 0,
                                  table->GetRowLineKind(place.top, place.left) >= 0,
                                  table->GetColumnLineKind(place.right, place.top) >= 0,
                                  table->GetRowLineKind(place.bottom, place.left) >= 0};
            }
        }
        return std::array<bool, 4>();
    };
    EXPECT_THAT(getSides(500, 180), testing::Each(true));
    EXPECT_THAT(getSides(1200, 180), testing::Each(true));
    EXPECT_THAT(getSides(1000, 180), testing::ElementsAre(true, false, true, false));
    EXPECT_THAT(getSides(1300, 250), testing::ElementsAre(true, false, false, true));
}

/// One box after the other with a letter in each, from the left; blanks are free boxes.
void WriteInBoxes(Tests::CDrawnPage& page, const VObj::CString& letters, int x, int y, bool isWorn) {
    constexpr int width = 64;
    constexpr int height = 84;
    const int right = x + width * static_cast<int>(letters.size());
    for (const int line : {y, y + height}) {
        page.Fill({x, line, right + 3, line + 3}, 0);
    }
    for (int side = x; side <= right; side += width) {
        page.Fill({side, y, side + 3, y + height}, 0);
    }
    for (int gap = 17; isWorn && gap < height; gap += 23) {
        page.Fill({x, y + gap, right + 3, y + gap + 7}, 255);
    }
    for (int gap = 29; isWorn && x + gap < right; gap += 41) {
        page.Fill({x + gap, y, x + gap + 9, y + height + 3}, 255);
    }
    for (const char letter : letters) {
        page.Write(VObj::CString(1, letter), x + (width - page.Measure(VObj::CString(1, letter))) / 2, y + 56);
        x += width;
    }
}

TEST(RecognizedTables, ReadsTheLettersInBoxesOfFormsAsOneText) {
    Tests::CDrawnPage page({1900, 900});
    page.Write("Please write in capital letters.", 150, 100);
    page.Write("Surname:", 150, 206);
    WriteInBoxes(page, "MILLER          ", 500, 150, false);
    page.Write("Street:", 150, 326);
    WriteInBoxes(page, "OLD MILL LANE   ", 500, 270, true);
    page.Write("Number:", 150, 446);
    WriteInBoxes(page, "4418826", 500, 390, false);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "Please write in capital letters.\nSurname:\nMILLER\nStreet:\nOLD MILL LANE\nNumber:\n4418826");
    EXPECT_EQ(work.Find<IRasterPictureBlock>(), nullptr);
    EXPECT_EQ(work.Find<ITableBlock>(), nullptr);
}

TEST(RecognizedTables, ShowsFreeBoxesForLettersBesideTheirName) {
    Tests::CDrawnPage page({1900, 900});
    page.Write("Please write in capital letters.", 150, 100);
    page.Write("Card no.", 150, 206);
    WriteInBoxes(page, "    ", 500, 150, false);
    WriteInBoxes(page, "    ", 780, 150, false);
    page.Write("Expires", 1150, 206);
    WriteInBoxes(page, "  ", 1400, 150, false);
    page.Write("Signature", 150, 326);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Please write in capital letters.; Card no.; (picture); Expires; (picture); Signature");
    const auto boxes = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(boxes);
    EXPECT_TRUE(boxes->region->GetBoundingRect().IncludesRect({500, 150, 1036, 234}));
    EXPECT_EQ(work.Find<ITableBlock>(), nullptr);
}

/// They are no letters of one word.
TEST(RecognizedTables, KeepsNumbersInARowOfBoxesApart) {
    Tests::CDrawnPage page({1900, 900});
    page.Write("What the mill ground in the first days of May, in sacks:", 150, 100);
    DrawGrid(page, {200, 300, 400, 500, 600, 700}, {150, 240});
    const char* const sacks[] = {"12", "17", "21", "34", "45"};
    for (int i = 0; i < 5; ++i) {
        page.Write(sacks[i], 225 + 100 * i, 210);
    }
    page.Write("How did you like the bread?", 150, 446);
    WriteInBoxes(page, "123456", 800, 390, false);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetRows(),
                testing::AllOf(testing::ContainsRegex("12[ |]+17[ |]+21"), testing::HasSubstr("1 2 3 4 5 6")));
}

/// Scans of receipts have black edges, which the lines across them meet.
TEST(RecognizedTables, TakesNoPaperForATable) {
    Tests::CDrawnPage page({1000, 1500});
    for (const int x : {0, 997}) {
        page.Fill({x, 0, x + 3, 1500}, 0);
    }
    for (const int y : {0, 250, 800, 900, 1497}) {
        page.Fill({0, y, 1000, y + 3}, 0);
    }
    for (const int x : {100, 600}) {
        page.Fill({x, 800, x + 3, 903}, 0);
    }
    page.Write("The village shop", 300, 150);
    page.Write("Bread and butter\nMilk and honey\nThank you and come again", 100, 350);
    page.Write("Rate 6%", 150, 860);
    page.Write("Tax 0.19", 650, 860);
    CWork work(page);
    work.Analyze();
    EXPECT_FALSE(work.Find<ITableBlock>());
}

/// The black edge around a scanned sheet is no frame of what stands within it, even if it isn't seen all around.
TEST(RecognizedTables, TakesNoEdgeOfPaperForTheFrameOfATable) {
    Tests::CDrawnPage page({1000, 1500});
    page.Fill({20, 20, 980, 24}, 0);
    page.Fill({20, 20, 24, 1480}, 0);
    page.Fill({976, 20, 980, 1480}, 0);
    page.Write("The village shop", 300, 150);
    page.Write("Bread and butter\nMilk and honey\nThank you and come again", 100, 350);
    DrawFrame(page, {100, 700, 900, 1300});
    page.Write("Rate 6%", 150, 800);
    page.Write("Tax 0.19", 650, 800);
    CWork work(page);
    work.Analyze();
    EXPECT_FALSE(work.Find<ITableBlock>());
}

/// Lines across and one between the columns may be all that is drawn, and of some a scan only leaves pieces.
TEST(RecognizedTables, FindsTablesWithASingleUprightLine) {
    Tests::CDrawnPage page({1500, 900});
    const char* const rows[][2] = {
        {"Weights", "2006"}, {"Training", ""}, {"Work", "40"}, {"Studies", "15"}, {"Exams", "11"}};
    int y = 200;
    for (const auto& [name, number] : rows) {
        page.Write(name, y == 280 ? 170 : 210, y);
        page.Write(number, 1150, y);
        y += 80;
    }
    for (y = 145; y < 600; y += 80) {
        page.Fill({150, y, 1402, y + 3}, 0);
    }
    page.Fill({900, 145, 903, 545}, 0);
    for (int x = 350; x < 1400; x += 170) {
        page.Fill({x, 380, x + 8, 395}, 255);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Weights|2006 / Training| / Work|40 / Studies|15 / Exams|11");
}

/// Only some rows have a value in each column, and a minus stands apart from its number.
TEST(RecognizedTables, FindsAllColumnsBesideASingleUprightLine) {
    Tests::CDrawnPage page({1500, 1100});
    const char* const rows[][5] = {
        {"Matter", "Phase", "Heat", "Steam", "Weight"}, {"Acetone", "L", "192.35", "", "0.79"},
        {"Benzene", "S", "- 45.94", "2.042", ""},       {"", "L", "- 71.55", "", "0.68"},
        {"Chlorine", "S", "228.20", "4.187", ""},       {"", "L", "207.59", "", "0.72"},
        {"Ethane", "S", "- 83.85", "5.267", ""},        {"", "L", "- 98.81", "", "0.54"},
        {"Fluorine", "S", "- 13.09", "6.353", ""},      {"", "L", "- 24.35", "", "1.50"},
        {"Hydrogen", "S", "- 52.63", "8.043", ""},      {"", "L", "- 78.84", "", "0.88"}};
    VObj::CString expected;
    int y = 200;
    for (const auto& row : rows) {
        for (int column = 0; column < 5; ++column) {
            page.Write(row[column], 170 + 250 * column, y);
            expected += (column > 0 ? "|" : y > 200 ? " / " : "") + VObj::CString(row[column]);
        }
        y += y == 200 ? 80 : 50;
    }
    for (const int line : {145, 225, 810}) {
        page.Fill({150, line, 1402, line + 3}, 0);
    }
    page.Fill({390, 145, 393, 810}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), expected);
}

/// As on a card of commands, whose last row ends without a line. Letters that touch each other are no drawing.
TEST(RecognizedTables, FindsTablesWithASingleUprightLineAndHighRows) {
    Tests::CDrawnPage page({1500, 1100});
    for (const int y : {145, 425, 645}) {
        page.Fill({150, y, 1402, y + 3}, 0);
    }
    page.Fill({600, 145, 603, 865}, 0);
    page.Write("man page", 170, 280);
    page.Write("Shows the help for\neach command and for\nmany of the files that\nhave settings.", 620, 200);
    page.Write("bash\nfile", 170, 520);
    page.Write("Reads all commands\nfrom a file, and\nruns them.", 620, 490);
    page.Write("apropos", 170, 760);
    page.Write("Finds commands\nby a word in their\ndescription.", 620, 710);
    for (const int y : {200, 490, 710}) {
        page.Fill({636, y - 3, 712, y}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "man page|Shows the help for each command and for many of the files that have settings. / "
              "bash file|Reads all commands from a file, and runs them. / "
              "apropos|Finds commands by a word in their description.");
}

/// A head with two names, and a list of others with their meanings, between which no lines are drawn.
void WriteMeanings(Tests::CDrawnPage& page, const std::vector<std::pair<const char*, const char*>>& rows, int room) {
    constexpr int step = 60;
    page.Write("Letters", 340, 200);
    page.Write("Unit", 800, 200);
    int y = 280;
    for (const auto& [name, meaning] : rows) {
        page.Write(name, 400, y);
        page.Write(meaning, 620, y);
        y += room + step * static_cast<int>(1 + std::ranges::count(std::string_view(meaning), '\n'));
    }
    const int bottom = y - step / 2;
    for (const int line : {145, 225, bottom}) {
        page.Fill({300, line, 1202, line + 3}, 0);
    }
    page.Fill({600, 145, 603, bottom}, 0);
}

/// However close the rows stand.
TEST(RecognizedTables, HasARowForEachNameBesideItsMeaning) {
    for (const int room : {30, 0}) {
        Tests::CDrawnPage page({1500, 1000});
        WriteMeanings(page,
                      {{"bar", "Bars"},
                       {"psi", "Pounds per square inch\n(where no other unit\nis given)"},
                       {"atm", "Atmospheres"},
                       {"mmh", "Millimeters of mercury"}},
                      room);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(Describe(work),
                  "Letters|Unit / bar|Bars / psi|Pounds per square inch (where no other unit is given) / "
                  "atm|Atmospheres / mmh|Millimeters of mercury");
    }
}

/// A value may stand beside the end of its name.
TEST(RecognizedTables, KeepsNamesOfTwoLinesInTheRowOfTheirValue) {
    Tests::CDrawnPage page({1500, 800});
    DrawGrid(page, {150, 900, 1200}, {145, 225, 385, 465});
    page.Write("Program", 170, 200);
    page.Write("Budget", 920, 200);
    page.Write("Risk and authorization\nmanagement", 170, 280);
    page.Write("300", 920, 340);
    page.Write("Data", 170, 440);
    page.Write("900", 920, 440);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Program|Budget / Risk and authorization management|300 / Data|900");
}

/// The names of rows may stand further in than the heading above them, and an empty line before that.
TEST(RecognizedTables, KeepsHeadingsAboveIndentedRows) {
    Tests::CDrawnPage page({1500, 1100});
    int y = 200;
    for (const char* const name :
         {"Pupils", "Boys", "Girls", "Schools", "Small", "Large", "Subjects", "Music", "Law"}) {
        const bool isHeading = name[0] == 'S' && name[1] != 'm';
        y += isHeading ? 105 : 60;
        page.Write(name, isHeading || y == 260 ? 150 : 185, y);
        for (const int x : {700, 950, 1200}) {
            page.Write(isHeading ? "" : "41.5", x, y);
        }
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 9);
}

TEST(RecognizedTables, HasARowForEachNameBelowHeadingsOfSeveralLevels) {
    Tests::CDrawnPage page({1500, 1400});
    int y = 200;
    for (const auto& [name, level] : std::initializer_list<std::pair<const char*, int>>{{"Status", 1},
                                                                                        {"Spouse", 2},
                                                                                        {"Children", 1},
                                                                                        {"History", 0},
                                                                                        {"Nothing", -1},
                                                                                        {"Needs", 0},
                                                                                        {"Worry", 2},
                                                                                        {"Strain", 1},
                                                                                        {"Contacts", 0},
                                                                                        {"Friends", -1},
                                                                                        {"By phone", 2},
                                                                                        {"In clubs", 2},
                                                                                        {"Partner", 1}}) {
        page.Write(name, 150 + 60 * std::abs(level), y);
        page.Write(level > 0 ? "Unknown" : "", 800, y);
        y += 60;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 13);
}

/// Sums below them may have lines, so that they are the smaller part of their table.
TEST(RecognizedTables, FindsRowsBetweenTheLinesOfHeadsAndSums) {
    Tests::CDrawnPage page({1500, 900});
    int y = 200;
    for (const char* const name : {"Work", "Door", "Frame", "Montage", "Net", "Tax", "Sum"}) {
        page.Write(name, 170, y);
        page.Write("Piece", 670, y);
        page.Write("Price", 920, y);
        if (y != 280 && y != 360) {
            page.Fill({150, y + 25, 1252, y + 28}, 0);
        }
        y += 80;
    }
    page.Fill({150, 145, 1252, 148}, 0);
    for (const int x : {150, 650, 900, 1250}) {
        page.Fill({x, 145, x + 3, 705}, 0);
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 21);
}

/// As the summary of a bill, which ends with a sum on a ground.
TEST(RecognizedTables, FindsTheColumnsOfFewRowsThatOnlyHaveLinesBetweenThem) {
    Tests::CDrawnPage page({1500, 900});
    page.Fill({150, 465, 1402, 530}, 190);
    int y = 200;
    for (const char* const name : {"Services", "Charges", "Credits", "Taxes", "Total"}) {
        page.Write(name, 170, y);
        page.Write("40.25", 1250, y);
        page.Fill({150, y - 55, 1402, y - 52}, 0);
        y += 80;
    }
    for (const int x : {150, 1400}) {
        page.Fill({x, 145, x + 3, 465}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Services|40.25 / Charges|40.25 / Credits|40.25 / Taxes|40.25 / Total|40.25");
}

TEST(RecognizedTables, FindsARowThatGoesOnOverleaf) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("Address", 170, 250);
    page.Write("The place where the", 770, 250);
    page.Write("letters are sent to", 770, 310);
    page.Fill({150, 195, 1402, 198}, 0);
    for (const int x : {150, 750, 1400}) {
        page.Fill({x, 195, x + 3, 340}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Address|The place where the letters are sent to");
}

/// The ground of a pale head may hide the line above it, too.
TEST(RecognizedTables, FindsARowAboveTheFirstOfTwoLines) {
    Tests::CDrawnPage page({1500, 900});
    for (const int y : {300, 400}) {
        page.Fill({150, y, 1402, y + 3}, 0);
    }
    for (const int x : {150, 600, 1000, 1400}) {
        page.Fill({x, 200, x + 3, 403}, 0);
    }
    page.Write("Brake pads", 170, 265);
    page.WriteBefore("22", 980, 265);
    page.WriteBefore("94.00", 1380, 265);
    page.Write("Blade", 170, 365);
    page.WriteBefore("14", 980, 365);
    page.WriteBefore("7.50", 1380, 365);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Brake pads|22|94.00 / Blade|14|7.50");
}

/// The other rows only have lines between them, and too few texts to tell the columns.
TEST(RecognizedTables, FindsColumnsThatOnlyTheHeadDivides) {
    Tests::CDrawnPage page({1500, 900});
    constexpr int bottom = 505;
    int y = 200;
    for (const char* const name : {"City", "Oslo", "Bergen", "Total"}) {
        page.Write(name, 170, y);
        page.Write(y == 200 ? "Number" : "415", 670, y);
        page.Write(y == 200 ? "Share" : "0.7", 1020, y);
        page.Fill({150, y - 55, 1352, y - 52}, 0);
        y += 90;
    }
    page.Fill({150, bottom, 1352, bottom + 3}, 0);
    page.Fill({950, 145, 953, 235}, 0);
    for (const int x : {150, 600, 1350}) {
        page.Fill({x, 145, x + 3, bottom}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "City|Number|Share / Oslo|415|0.7 / Bergen|415|0.7 / Total|415|0.7");
    const auto table = work.Find<ITableBlock>();
    EXPECT_LT(table->GetColumnLineKind(2, 2), 0);
}

/// These are told by the lines that begin below them, or by the texts there.
TEST(RecognizedTables, FindsNamesOverSeveralColumns) {
    for (const bool hasShortLines : {true, false}) {
        Tests::CDrawnPage page({1500, 900});
        const int places[] = {150, 400, 650, 900, 1150, 1400};
        for (const int x : places) {
            const bool isShort = hasShortLines && (x == 650 || x == 1150);
            const bool isOpen = !hasShortLines && (x == 650 || x == 1150);
            page.Fill({x, isShort ? 215 : 145, x + 3, 625}, isOpen ? 255 : 0);
        }
        for (const int y : {145, 305, 622}) {
            page.Fill({150, y, 1403, y + 3}, 0);
        }
        page.Write("Age", 170, 200);
        page.Write(hasShortLines ? "City" : "In the city", hasShortLines ? 610 : 540, 200);
        page.Write(hasShortLines ? "Land" : "In the country", hasShortLines ? 1100 : 1010, 200);
        VObj::CString table =
            hasShortLines ? "Age|City|Land|Men|Women|Men|Women" : "Age|In the city|In the country|Men|Women|Men|Women";
        for (const int i : {1, 2, 3, 4}) {
            page.Write(i % 2 == 1 ? "Men" : "Women", places[i] + 40, 280);
        }
        int y = 360;
        for (const char* const age : {"2", "14", "35", "60"}) {
            page.Write(age, 170, y);
            table += VObj::CString(" / ") + age;
            for (const int i : {1, 2, 3, 4}) {
                page.Write("4,812", places[i] + 60, y);
                table += "|4,812";
            }
            y += 70;
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(Describe(work), table);
    }
}

/// What stands on a dark band across the whole table is no cell of it.
TEST(RecognizedTables, ReadsTitlesOnDarkBandsAboveTheirTables) {
    Tests::CDrawnPage page({1500, 800});
    page.Fill({150, 145, 1253, 222}, 60);
    page.Write("Readings", 170, 200, 255);
    DrawGrid(page, {150, 700, 1250}, {222, 302, 382, 462});
    for (const int y : {280, 360, 440}) {
        page.Write("Water", 170, y);
        page.Write("Seven", 720, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Readings; Water|Seven / Water|Seven / Water|Seven");
}

/// The grid has one of the two.
TEST(RecognizedTables, FindsTablesWhoseLettersTouchTheSecondOfTwoLines) {
    Tests::CDrawnPage page({1500, 900});
    page.Fill({150, 190, 1253, 193}, 0);
    DrawGrid(page, {150, 700, 1250}, {200, 260, 320, 380});
    for (const int y : {226, 300, 360}) {
        page.Write("Holland", 170, y);
        page.Write("Hill farm", 720, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Holland|Hill farm / Holland|Hill farm / Holland|Hill farm");
}

TEST(RecognizedTables, ReadsLettersThatTouchTheLineAboveThem) {
    const char* const rows[][2] = {{"Fees", "Pears"}, {"Food", "Eggs"}, {"Beds", "Bread"}};
    Tests::CDrawnPage page({1500, 900});
    VObj::CString text;
    for (int i = 0; i < 3; ++i) {
        const int y = 200 + 60 * i;
        page.Write(rows[i][0], 170, y + 28);
        page.Write(rows[i][1], 720, y + 28);
        text += VObj::CString(i > 0 ? " / " : "") + rows[i][0] + "|" + rows[i][1];
    }
    DrawGrid(page, {150, 700, 1250}, {200, 260, 320, 380});
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), text);
}

TEST(RecognizedTables, ReadsTextsThatTouchTheLineAboveThem) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 200);
    page.Fill({150, 700, 1253, 703}, 0);
    page.Write("Houses and gardens", 170, 726);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Houses and gardens"));
}

/// Chinese letters are dense, and would be the bars of a chart.
TEST(RecognizedTables, FindsTablesWhoseSquareLettersTouchTheirLines) {
    Tests::CDrawnPage page({1500, 700});
    DrawGrid(page, {150, 700, 1250}, {200, 260, 320, 380, 440});
    for (int row = 0; row < 4; ++row) {
        for (int letter = 0; letter < 12; ++letter) {
            const int x = 170 + letter % 6 * 48 + letter / 6 * 550;
            const int y = 200 + row * 60 + (letter % 3 == 0 ? 2 : 10);
            for (int stroke = 0; stroke < 7; ++stroke) {
                page.Fill({x, y + stroke * 6, x + 38, y + stroke * 6 + 3}, 0);
            }
            page.Fill({x + 16, y, x + 20, y + 38}, 0);
        }
    }
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ITableBlock>());
}

/// The head is as dark as the names below it, and there are light lines between them.
TEST(RecognizedTables, ReadsLightNamesOfRowsBesideTintedCells) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("The old clock on the wall had stopped long ago.", 150, 150);
    const std::pair<const char*, const char*> rows[] = {
        {"Name", "Count"}, {"Old clocks", "$152"}, {"Bells in the tower", "$718"}, {"Brass wheels", "$205"}};
    for (int row = 0; row < 4; ++row) {
        const int y = 250 + 90 * row;
        page.Fill({150, y, 997, y + 87}, 125);
        page.Fill({1003, y, 1250, y + 87}, row == 0 ? 125 : row % 2 == 0 ? 220 : 190);
        page.Write(rows[row].first, 170, y + 50, 255);
        page.Write(rows[row].second, 1015, y + 50, row == 0 ? 255 : 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "The old clock on the wall had stopped long ago.; "
              "Name|Count / Old clocks|$152 / Bells in the tower|$718 / Brass wheels|$205");
}

/// Lines end between them, which those of one table don't.
TEST(RecognizedTables, TellsTablesSideBySideFromOneTable) {
    for (const bool areTwo : {true, false}) {
        Tests::CDrawnPage page({1500, 700});
        for (int y = 200; y <= 440; y += 80) {
            page.Write(y == 200 ? "Team" : "Plough", 150, y);
            page.Write(y == 200 ? "Trainer" : "Helen", 450, y);
            page.Write(y == 200 ? "Team" : "Old Swan", 850, y);
            page.Write(y == 200 ? "Trainer" : "Peter", 1150, y);
            page.Fill({140, y + 25, 1350, y + 28}, 190);
            page.Fill({areTwo ? 700 : 1350, y + 25, areTwo ? 830 : 1350, y + 28}, 255);
            for (int x = 700; areTwo && x < 830; x += 10) {
                page.Fill({x, y, x + 1, y + 1}, 200);  // the grain of the paper
            }
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        const VObj::CString left = "Plough|Helen";
        const VObj::CString right = "Old Swan|Peter";
        EXPECT_EQ(Describe(work), areTwo ? "Team|Trainer / " + left + " / " + left + " / " + left +
                                               "; Team|Trainer / " + right + " / " + right + " / " + right
                                         : "Team|Trainer|Team|Trainer / " + left + "|" + right + " / " + left + "|" +
                                               right + " / " + left + "|" + right);
    }
}

TEST(RecognizedTables, ReadsHeadsOverSeveralColumnsOfLinedTables) {
    Tests::CDrawnPage page({1500, 700});
    const int places[] = {150, 500, 750, 1000, 1250};
    for (const int x : places) {
        page.Fill({x, x == 750 || x == 1000 ? 225 : 145, x + 3, 465}, 0);
    }
    for (int y = 145; y <= 465; y += 80) {
        page.Fill({y == 225 ? 500 : 150, y, y == 225 ? 1003 : 1253, y + 3}, 0);
    }
    page.Write("Place", 170, 200);
    page.Write("In", 690, 200);  // as far apart as a typewriter writes words
    page.Write("order", 765, 200);
    page.Write("Result", 1020, 200);
    page.Write("Seal", 520, 280);
    page.Write("Hose", 770, 280);
    for (const int y : {360, 440}) {
        page.Write("Kitchen", 170, y);
        page.Write("yes", 520, y);
        page.Write("yes", 770, y);
        page.Write("passed", 1020, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Place|In order|Result|Seal|Hose / Kitchen|yes|yes|passed / Kitchen|yes|yes|passed");
}

TEST(RecognizedTables, KeepsLargeTitlesWholeOverTheirColumns) {
    Tests::CDrawnPage page({1200, 900});
    page.WriteHeading("some", 300, 190, 0, 20);
    page.WriteHeading("rooms", 520, 190, 0, 20);  // a column ends between both
    int y = 290;
    for (const auto& [name, number] : {std::pair("Red", "14"), {"Green", "25"}, {"Blue", "36"}}) {
        page.Write(name, 220, y);
        page.Write(number, 600, y);
        y += 80;
    }
    for (int line = 0; line < 5; ++line) {
        page.Fill({200, 120 + 80 * line + (line == 0 ? 0 : 30), 800, 122 + 80 * line + (line == 0 ? 0 : 30)}, 0);
    }
    page.Fill({200, 120, 202, 472}, 0);
    page.Fill({502, 230, 504, 472}, 0);
    page.Fill({798, 120, 800, 472}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "some rooms / Red|14 / Green|25 / Blue|36");
}

TEST(RecognizedTables, KeepsTheLinesOfCellsBesideNumbersTogether) {
    Tests::CDrawnPage page({1500, 900});
    int y = 200;
    for (const char* const number : {"11", "12", "13"}) {
        page.Write(number, 150, y);
        page.Write("Muscadet\nDomaine", 300, y);
        page.Write("Pale, with a smell\nof green apples\nand wet stone", 650, y);
        page.Write("14", 1250, y);
        y += 210;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const VObj::CString row = "|Muscadet Domaine|Pale, with a smell of green apples and wet stone|14";
    EXPECT_EQ(Describe(work), "11" + row + " / 12" + row + " / 13" + row);
}

/// Names of one line stand beside the second lines of others.
TEST(RecognizedTables, KeepsHeadsTogetherThatEndAtOneHeight) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("Name", 150, 250);
    page.Write("First\nheat", 600, 190);
    page.Write("Second\nheat", 900, 190);
    page.Write("Best", 1200, 250);
    int y = 340;
    for (const char* const name : {"Paula", "Henry", "Peter"}) {
        page.Write(name, 150, y);
        page.Write("41.2", 600, y);
        page.Write("44.5", 900, y);
        page.Write("41.2", 1200, y);
        y += 90;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 16);
}

/// These tell how large the others are, which would fit smaller lines.
TEST(RecognizedTables, KeepsHeadingsOfRowsThatHaveFewTallLetters) {
    Tests::CDrawnPage page({1700, 1300});
    for (const int y : {200, 300, 500, 600}) {
        page.WriteHeading("Measures", 150, y);
        page.WriteHeading("45", 1100, y);
        page.WriteHeading("600", 1350, y);
    }
    page.WriteHeading("Here we can save on rooms or a sauna before noon", 150, 400);
    page.Write(Story, 150, 900);
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetRowCount(), 5);
}

/// Longer texts begin above the others of their row, and end below them.
TEST(RecognizedTables, KeepsRowsWhoseShorterTextsStandBesideTheMiddle) {
    const char* const rows[][3] = {{"Early", "Bread without\nmuch yeast", "Paula"},
                                   {"Later", "Soup for thirty\npeople from what\nothers have left", "Henry"},
                                   {"Night", "Songs", "Peter"}};
    Tests::CDrawnPage page({1500, 900});
    int y = 200;
    for (const auto& [time, what, who] : rows) {
        const auto height = static_cast<int>(60 * std::ranges::count(std::string_view(what), '\n'));
        page.Write(time, 150, y + height / 2);
        page.Write(what, 500, y);
        page.Write(who, 1100, y + height / 2);
        y += height + 100;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "Early|Bread without much yeast|Paula / "
              "Later|Soup for thirty people from what others have left|Henry / Night|Songs|Peter");
}

/// The second lines end where the first ones do. They may be as close as rows if nothing stands above the first column.
TEST(RecognizedTables, KeepsHeadsOfTwoLinesInOneRow) {
    for (const auto& [head, step, rowStep] : {std::tuple("Insurance", 50, 85), std::tuple("", 60, 60)}) {
        Tests::CDrawnPage page({1500, 900});
        page.Write(head, 150, 200);
        for (const int right : {900, 1300}) {
            page.WriteBefore("Price in", right, 200);
            page.WriteBefore("Euros", right, 200 + step);
        }
        int y = 200 + step;
        for (const char* const name : {"House", "Garden", "Travel"}) {
            y += rowStep;
            page.Write(name, 150, y);
            page.WriteBefore("118.50", 900, y);
            page.WriteBefore("124.00", 1300, y);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(Describe(work), VObj::CString(head) +
                                      "|Price in Euros|Price in Euros / House|118.50|124.00 / "
                                      "Garden|118.50|124.00 / Travel|118.50|124.00");
    }
}

/// Signs like the 2 of square metres make a cell seem to stand higher than its row.
TEST(RecognizedTables, KeepsCellsThatStandALittleHigherInTheirRow) {
    Tests::CDrawnPage page({1500, 900});
    int y = 200;
    VObj::CArray<VObj::CString> rows;
    for (const char* const place : {"Kitchen", "Garden", "Stairs"}) {
        page.Write(place, 150, y);
        page.Write("stone", 600, y - 14);
        page.Write("Seven", 900, y);
        page.Write("Twelve", 1200, y);
        rows.push_back(place + VObj::CString("|stone|Seven|Twelve"));
        y += 100;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), rows[0] + " / " + rows[1] + " / " + rows[2]);
}

/// It isn't the curve of a chart, nor is what follows its names.
TEST(RecognizedTables, KeepsLinedTablesThatHaveLittleInThem) {
    Tests::CDrawnPage page({2100, 1300});
    for (int i = 0; i <= 5; ++i) {
        page.Fill({150, 150 + 100 * i, 1903, 153 + 100 * i}, 0);
        page.Fill({150 + 350 * i, 150, 153 + 350 * i, 653}, 0);
    }
    const char* const places[] = {"Kirkby", "Hutton", "Scarth", "Lythe", "Sandhaven"};
    VObj::CString table;
    for (int i = 0; i < 5; ++i) {
        page.Write(places[i], 170 + 350 * i, 215 + 100 * i);
        table += (i > 0 ? " / " : "") + VObj::CString(static_cast<std::size_t>(i), '|') + places[i] +
                 VObj::CString(static_cast<std::size_t>(4 - i), '|');
    }
    for (int i = 0; i < 5; ++i) {
        page.Write("Beds", 170 + 350 * i, 760);
    }
    for (const bool hasUnevenLines : {false, true}) {
        for (int x = 150; hasUnevenLines && x < 1900; x += 30) {
            for (int i = 0; i <= 5; ++i) {
                page.Fill({x, 148 + 100 * i, x + 15, 155 + 100 * i}, 0);
            }
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(Describe(work), testing::StartsWith(table));
    }
}

TEST(RecognizedTables, KeepsPointsRightAboveTheLinesBelowThem) {
    Tests::CDrawnPage page({1500, 900});
    DrawGrid(page, {150, 600, 900}, {200, 250, 300, 350});
    page.Write("North", 170, 242);
    page.Write("77.1", 700, 242);
    page.Write("East", 170, 292);
    page.Write("41.7", 700, 292);
    page.Write("South", 170, 342);
    page.Write("64.2", 700, 342);
    page.Write(Story, 150, 450);
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::StartsWith("North|77.1 / East|41.7 / South|64.2; "));
}

TEST(RecognizedTables, KeepsTablesWhoseWordsAreMarked) {
    Tests::CDrawnPage page({1500, 700});
    DrawGrid(page, {150, 550, 950, 1350}, {200, 300, 400, 500});
    for (int i = 0; i < 9; ++i) {
        const VObj::CPoint place{200 + i % 3 * 400, 265 + i / 3 * 100};
        page.Fill({place.x - 15, place.y - 40, place.x + 200, place.y + 15}, 180);
        page.Write("Kirkby", place.x, place.y);
    }
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ITableBlock>());
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

/// On a form some rows have more fields than others, and lines to write on.
TEST(RecognizedTables, KeepsFormsWhoseRowsHaveFieldsOfTheirOwn) {
    Tests::CDrawnPage page({1500, 700});
    for (int i = 0; i <= 3; ++i) {
        page.Fill({150, 200 + 100 * i, 1353, 203 + 100 * i}, 0);
    }
    for (const int x : {150, 750, 1350}) {
        page.Fill({x, 200, x + 3, 503}, 0);
    }
    page.Fill({1050, 300, 1053, 403}, 0);
    page.Fill({450, 400, 453, 503}, 0);
    page.Fill({350, 370, 600, 373}, 0);
    page.Fill({1000, 470, 1200, 473}, 0);
    for (const VObj::CPoint place : {VObj::CPoint{170, 245},
                                     {770, 245},
                                     {170, 345},
                                     {770, 345},
                                     {1070, 345},
                                     {170, 445},
                                     {470, 445},
                                     {770, 445}}) {
        page.Write("Kirkby", place.x, place.y);
    }
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ITableBlock>());
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

/// On a form each value has a line to write on, as long as there is room.
TEST(RecognizedTables, TakesNoValuesOnLinesOfTheirOwnForCells) {
    for (const bool areEqual : {true, false}) {
        Tests::CDrawnPage page({1700, 800});
        const char* const rows[][2] = {{"Name", "Jane Miller"}, {"Town", "Ashford"}, {"Trade", "Baker"}};
        int y = 200;
        for (const auto& [name, value] : rows) {
            page.Write(name, 150, y);
            page.Write(value, 420, y);
            page.Fill({400, y + 12, areEqual ? 800 : 1500 - 2 * y, y + 15}, 0);
            y += 90;
        }
        CWork work(page);
        work.Analyze();
        EXPECT_EQ(work.Find<ITableBlock>() != nullptr, areEqual);
    }
}

TEST(RecognizedTables, KeepsLinesToWriteOnBehindTheirLastColumn) {
    const char* const rows[][2] = {{"Did you eat anything before bed", "what?"},
                                   {"Did you drink any water", "how much?"},
                                   {"Did you listen to soothing music", ""},
                                   {"Did you watch any pictures", "what?"},
                                   {"Did you take a warm bath", ""},
                                   {"Did you read before you slept", ""}};
    Tests::CDrawnPage page({1700, 800});
    int y = 200;
    for (const auto& [question, detail] : rows) {
        page.Write(question, 100, y);
        page.Write("yes", 900, y);
        page.Write("no", 1020, y);
        page.Write(detail, 1130, y);
        if (*detail != 0) {
            page.Fill({1135 + page.Measure(detail), y + 2, 1600, y + 4}, 0);
        }
        y += 42;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    ASSERT_NE(work.Find<ITableBlock>(), nullptr);
    const VObj::CString text = work.GetRows();
    for (const char* const answer : {"what? __________", "how much? __________"}) {
        EXPECT_NE(text.find(answer), text.npos) << text;
    }
}

TEST(RecognizedTables, EndsTablesWhereLinesOfTextFollow) {
    Tests::CDrawnPage page({1500, 700});
    const char* const rows[][2] = {
        {"Monday to Friday", "8 to 18 in summer"}, {"Saturday", "8 to 14"}, {"Sunday", "closed"}};
    int y = 200;
    for (const auto& [day, time] : rows) {
        page.Write(day, 150, y);
        page.Write(time, 600, y);
        y += 70;
    }
    page.Write("Orders are taken by telephone on any day of the week", 150, y);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "Monday to Friday|8 to 18 in summer / Saturday|8 to 14 / Sunday|closed; "
              "Orders are taken by telephone on any day of the week");
}

/// Each has rows of its own, which stand between those of the other.
TEST(RecognizedTables, ReadsTextsRightBelowTheirMarginOnce) {
    Tests::CDrawnPage page({2000, 900});
    const char* const address[] = {"Orange Demo Inc.", "23 Main Street", "Central City", "Marineville", "Ashford"};
    for (int i = 0; i < 5; ++i) {
        page.Write(address[i], 150, 200 + 54 * i);
    }
    const char* const rows[][2] = {{"Amount due", "273.13"}, {"Due date", "June 3"}, {"Amount enclosed", ""}};
    const int baselines[] = {204, 261, 333};
    for (int i = 0; i < 3; ++i) {
        page.Write(rows[i][0], 1000, baselines[i]);
        page.Write(rows[i][1], 1400, baselines[i]);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetRows(),
              "Orange Demo Inc. Amount due 273.13\n23 Main Street Due date June 3\nCentral City Amount enclosed\n"
              "Marineville\nAshford");
}

TEST(RecognizedTables, TellsListsOfPricesBesideEachOtherApart) {
    Tests::CDrawnPage page({1500, 900});
    const auto write = [&](std::initializer_list<const char*> names, int x, int y) {
        VObj::CString table;
        for (const char* const name : names) {
            page.Write(name, x, y);
            page.Write("12", x + 400, y);
            table += (table.empty() ? "" : " / ") + VObj::CString(name) + "|12";
            y += 80;
        }
        return table;
    };
    const VObj::CString left = write({"Bread", "Butter", "Milk", "Eggs", "Honey"}, 150, 200);
    const VObj::CString right = write({"Apples", "Pears", "Plums", "Grapes"}, 850, 226);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), left + "; " + right);
}

/// With more room above it, a heading like the first one or the same head once more begins another table.
TEST(RecognizedTables, TellsTablesBelowEachOtherApart) {
    for (const bool hasHead : {false, true}) {
        Tests::CDrawnPage page({1500, 1100});
        int y = 200;
        VObj::CString tables;
        for (const auto& names :
             {std::array{"Bread", "Butter", "Milk", "Honey"}, std::array{"Fruit", "Apples", "Pears", "Plums"}}) {
            for (const char* const name : names) {
                const bool isFirst = name == names.front();
                page.Write(name, 150, y);
                tables += (isFirst ? tables.empty() ? "" : "; " : !hasHead && name == names[1] ? "; " : " / ");
                tables += name;
                if (hasHead || !isFirst) {
                    page.WriteBefore(isFirst ? "2026" : "12", 900, y);
                    tables += isFirst ? "|2026" : "|12";
                }
                y += 70;
            }
            y += 50;
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(Describe(work), tables);
    }
}

TEST(RecognizedTables, KeepsTheOnlyNameOfAColumnInItsTable) {
    Tests::CDrawnPage page({1500, 900});
    page.WriteHeading("Gentlemen", 150, 200);
    page.WriteBefore("Price", 900, 290);
    int y = 360;
    VObj::CString table = "|Price";
    for (const char* const name : {"Butter", "Honey", "Apples and pears", "Milk"}) {
        page.Write(name, 150, y);
        page.WriteBefore("12", 900, y);
        table += VObj::CString(" / ") + name + "|12";
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Gentlemen; " + table);
}

/// A sign may stand above any column of a timetable.
TEST(RecognizedTables, KeepsASignAboveAColumnInItsTable) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("S", 722, 200);
    int y = 280;
    for (const char* const stop : {"Harbour", "Market", "Hospital"}) {
        page.Write(stop, 150, y);
        for (const int x : {500, 700, 900, 1100, 1300}) {
            page.Write("645", x, y);
        }
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    const auto found = work.Find<ITableBlock>();
    ASSERT_TRUE(found);
    EXPECT_EQ(found->GetRowCount(), 4);
}

TEST(RecognizedTables, KeepsRowsWholeBetweenLinesOfOneLength) {
    Tests::CDrawnPage page({1600, 1100});
    page.WriteHeading("Our year in Brook End", 150, 120);
    const char* const rows[][3] = {{"Sunday 6 May\nfirst in May", "Ten with songs", "Reverend\nMiller"},
                                   {"Sunday 13 May", "Five with candles\nand a supper", "Brother\nBenedict"},
                                   {"Sunday 20 May\nthird in May", "Ten with children", "Reverend\nMiller"}};
    page.Write("Day", 150, 470);
    page.Write("Brook End\nchapel", 650, 440);
    page.Write("Led by", 1150, 470);
    int y = 510;
    for (const auto& row : rows) {
        page.Fill({140, y, 1450, y + 3}, 150);
        for (int column = 0; column < 3; ++column) {
            page.Write(row[column], 150 + 500 * column, y + 50);
        }
        y += 160;
    }
    page.Fill({140, y, 1450, y + 3}, 150);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "Our year in Brook End; Day|Brook End chapel|Led by / Sunday 6 May first in May|Ten with songs|Reverend "
              "Miller / Sunday 13 May|Five with candles and a supper|Brother Benedict / Sunday 20 May third in May|Ten "
              "with children|Reverend Miller");
}

/// Only the line tells that the first row doesn't go on with them.
TEST(RecognizedTables, ReadsHeadsThatEndAtOneHeightAboveALine) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("Place", 150, 320);
    page.Write("Schools\nasked", 500, 260);
    page.Write("Schools\nthat took\npart", 800, 200);
    page.Write("Pupils", 1150, 320);
    page.Fill({140, 336, 1350, 339}, 0);
    VObj::CString expected = "Place|Schools asked|Schools that took part|Pupils";
    for (int y = 380; y <= 560; y += 60) {
        int x = 150;
        for (const char* const text : {"Barton", "290", "284", "6,709"}) {
            page.Write(text, x, y);
            expected += (x > 150 ? "|" : " / ") + VObj::CString(text);
            x = x == 150 ? 500 : x == 500 ? 800 : 1150;
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), expected);
}

/// Where a ground ends it seems darker than it is.
TEST(RecognizedTables, ReadsCellsOnGroundsWithPaperBetweenThem) {
    Tests::CDrawnPage page({1500, 1300});
    VObj::CString table;
    for (const int y : {350, 450, 550, 650}) {
        int x = 150;
        for (const char* const text : {"Water", "Seven", "Eight"}) {
            page.Fill({x, y, x + 340, y + 90}, 200);
            page.Write(text, x + 70, y + 70);
            table += (x > 150 ? "|" : table.empty() ? "" : " / ") + VObj::CString(text);
            x += 350;
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), table);
}

TEST(RecognizedTables, TellsTablesOnGroundsRightBelowEachOtherApart) {
    Tests::CDrawnPage page({1800, 1300});
    const auto write = [&](int x, int y, int width, int columnCount, int rowCount) {
        for (int cell = 0; cell < columnCount * rowCount; ++cell) {
            const int left = x + width * (cell % columnCount);
            const int top = y + 90 * (cell / columnCount);
            page.Fill({left, top, left + width - 8, top + 82}, 200);
            page.Write("Water", left + 40, top + 60);
        }
    };
    write(150, 200, 300, 5, 4);
    page.Write("Beside the second table", 150, 640);
    page.Write("stands what one has to", 150, 690);
    page.Write("know of the first one.", 150, 740);
    write(900, 574, 250, 3, 4);
    CWork work(page);
    work.Analyze();
    const VObj::CArray<VObj::CPtr<IBlock>>& blocks = work.layout->root->children;
    EXPECT_EQ(std::ranges::count_if(blocks, [](const auto& each) { return VObj::As<ITableBlock>(each) != nullptr; }),
              2);
    EXPECT_EQ(blocks.size(), 3u);
}

TEST(RecognizedTables, KeepsFiguresUprightThatNoLinesDivide) {
    Tests::CDrawnPage page({1500, 1500});
    page.Write(Story, 150, 1200);
    DrawFrame(page, {150, 150, 750, 1010});
    page.Fill({150, 230, 750, 233}, 0);
    page.Fill({450, 150, 453, 1010}, 0);
    for (const int x : {165, 465}) {
        page.Write("High", x, 205);
        for (int y = 285; y < 1000; y += 52) {
            page.Write("07 18  1.6", x, y);
        }
    }
    CWork work(page);
    work.params.tables.detectCellsOrientation = true;
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    for (const CTableCell& cell : table->GetCells()) {
        EXPECT_EQ(VObj::As<ITextBlock>(cell.content)->graphic.turn, ETurn::None);
    }
}

/// Old books fill their lines with blanks of any width, some of which lie below each other.
TEST(RecognizedTables, TakesNoStripesOfLogosForRows) {
    Tests::CDrawnPage page({1500, 1000});
    for (int y = 100; y < 260; y += 20) {
        page.Fill({150, y, 390, y + 12}, 0);
    }
    page.Write(Story, 150, 500);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_FALSE(work.Find<ITableBlock>());
    EXPECT_THAT(work.GetRows(), testing::HasSubstr(Story));
}

TEST(RecognizedTables, TakesNoLinesWithWideBlanksForRows) {
    Tests::CDrawnPage page({1500, 700});
    page.Write(
        "to mend the old clock  that  had  stopped  long\n"
        "ago,  and so they learned to read  the  time  from\n"
        "the  shadow of the church tower  in  the  square\n"
        "when  the summer came to an end,  and  a  man",
        150, 200);
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(work.Find<ITableBlock>(), nullptr);
}

/// They fill their lines nearly as a text does, but all begin at one place.
TEST(RecognizedTables, KeepsPostsBesideTheirYearsInOneTable) {
    const char* const posts[][2] = {{"1998-2000", "teacher of the old clock makers at the school in the square"},
                                    {"2000-2002", "keeper of the church tower and its four large clocks"},
                                    {"2001-", "friend of the library behind the water mill"},
                                    {"2002-2005", "writer of letters about the shadow of the church tower"},
                                    {"2007-", "writer of a long story about the clock that had stopped"}};
    Tests::CDrawnPage page({1700, 800});
    int y = 200;
    VObj::CString table;
    for (const auto& [years, post] : posts) {
        page.Write(years, 150, y);
        page.Write(post, 150 + page.Measure("1998-2000") + 95, y);
        table += (table.empty() ? "" : " / ") + VObj::CString(years) + "|" + post;
        y += 50;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), table);
}

/// They reach below the line of the numbers.
TEST(RecognizedTables, KeepsDaggersInTheirRow) {
    Tests::CDrawnPage page({1500, 900});
    int y = 200;
    for (const char* const name : {"Transit", "Housing", "Larceny", "Total", "Robbery", "Burglary"}) {
        const bool hasNone = name == VObj::CString("Larceny");
        page.Write(name, 150, y);
        page.Write("24.9", 800, y);
        for (const int x : {600, 1000}) {
            page.Write(hasNone ? "" : "32.6", x, y);
            page.Fill({x + 30, y - 28, x + 35, hasNone ? y + 9 : y - 28}, 0);
            page.Fill({x + 23, y - 20, x + 42, hasNone ? y - 16 : y - 20}, 0);
        }
        y += 52;
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 4);
    EXPECT_EQ(table->GetRowCount(), 6);
}

TEST(RecognizedTables, HasARowForEachItemOfABillBelowTwoAddresses) {
    Tests::CDrawnPage page({1800, 1700});
    page.Write("Water Mill\nBrook End\nBarton\nfor the old clock\nand its hands", 150, 150);
    page.Write("Miller and Brothers\nRiver Road\nHutton\nin the square\nby the church", 1150, 175);
    VObj::CString table = "Article|Pieces|Price|Sum";
    int x = 150;
    for (const char* const name : {"Article", "Pieces", "Price", "Sum"}) {
        page.Write(name, x, 600);
        x = x == 150 ? 1000 : x + 220;
    }
    for (int y = 690; y < 1200; y += 170) {
        x = 150;
        for (const char* const text : {"Clocks with large hands\nfor the kitchen", "7", "290", "2030"}) {
            page.Write(text, x, y);
            x = x == 150 ? 1000 : x + 220;
        }
        table += " / Clocks with large hands for the kitchen|7|290|2030";
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::EndsWith(table));
}

TEST(RecognizedTables, KeepsTheBoxAroundShortTexts) {
    Tests::CDrawnPage page({1700, 900});
    const VObj::CRect box{150, 200, 1550, 380};
    DrawFrame(page, box);
    int x = 260;
    for (const auto& [name, value] :
         {std::pair("Country", "Brazil"), {"Carrier", "Railway"}, {"Packages", "12"}, {"Weight", "320"}}) {
        page.Write(name, x, 270);
        page.Write(value, x, 340);
        x += 320;
    }
    page.Write(Story, 150, 600);
    CWork work(page);
    work.Analyze();
    const auto& blocks = work.layout->root->children;
    const auto table = std::ranges::find(blocks, EBlockKind::Table, &IBlock::GetKind);
    ASSERT_NE(table, blocks.end());
    const VObj::CRect found = (*table)->region->GetBoundingRect();
    EXPECT_NEAR(found.left, box.left, 10);
    EXPECT_NEAR(found.right, box.right, 10);
}

/// They may seem to be the letters of one word that stand apart.
TEST(RecognizedTables, TellsNarrowColumnsOfNumbersApart) {
    Tests::CDrawnPage page({1500, 700});
    int y = 200;
    VObj::CString table;
    for (const char* const team : {"Ansdell", "Thornton", "Kirkham", "Hutton"}) {
        page.Write(team, 150, y);
        page.Write("8", 600, y);
        page.Write("6", 682, y);
        page.Write("2", 764, y);
        table += (table.empty() ? "" : " / ") + VObj::CString(team) + "|8|6|2";
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), table);
}

TEST(RecognizedTables, TellsNumbersApartThatStandAsCloseAsWords) {
    Tests::CDrawnPage page({1500, 900});
    const int end = 714 + page.Measure("84720");
    int y = 200;
    VObj::CString table;
    for (const char* const name : {"Transit", "Housing", "Larceny", "Total", "Robbery", "Burglary"}) {
        const bool isTotal = name == VObj::CString("Total");
        page.Write(name, 150, y);
        page.WriteBefore(isTotal ? "19260" : "62", 700, y);
        page.WriteBefore(isTotal ? "84720" : "47", end, y);
        page.WriteBefore("26", 1200, y);
        table += (table.empty() ? "" : " / ") + VObj::CString(name) + (isTotal ? "|19260|84720|26" : "|62|47|26");
        y += 70;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), table);
}

TEST(RecognizedTables, KeepsRowsWithoutAValueBetweenOthers) {
    Tests::CDrawnPage page({1500, 1300});
    int y = 200;
    VObj::CString table;
    for (const char* const name : {"Smoking status", "Alcohol use", "Drug use", "Physical activity*", "Days per week",
                                   "Minutes", "Social connections*", "Talks on phone", "Gets together"}) {
        const VObj::CString text(name);
        const bool isHeading = text.back() == '*';
        page.Write(isHeading ? text.substr(0, text.size() - 1) : text, 150, y);
        page.Write(isHeading ? "" : "Not on file", 750, y);
        table +=
            (table.empty() ? "" : " / ") + (isHeading ? text.substr(0, text.size() - 1) + "|" : text + "|Not on file");
        y += 55;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), table);
}

TEST(RecognizedTables, TellsCloseRowsApartWhereAColumnIsEmpty) {
    Tests::CDrawnPage page({1700, 1100});
    VObj::CString table = "County|Month|North|South|East|West|Total";
    const auto write = [&](const std::vector<const char*>& row, int y) {
        for (std::size_t i = 0; i < row.size(); ++i) {
            page.WriteBefore(row[i], 330 + 200 * static_cast<int>(i), y);
        }
    };
    write({"County", "Month", "North", "South", "East", "West", "Total"}, 150);
    int y = 230;
    for (const char* const county : {"Ashford", "Kirkham", "Thornton", "Hutton"}) {
        write({county, "July", "7462", "", "4225", "1529", "3808"}, y);
        write({"", "June", "7145", "", "4231", "1597", "3735"}, y + 42);
        write({"", "May", "6830", "2715", "4229", "1526", "3720"}, y + 84);
        table += " / " + VObj::CString(county) +
                 "|July|7462||4225|1529|3808 / |June|7145||4231|1597|3735 / |May|6830|2715|4229|1526|3720";
        y += 170;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), table);
}

TEST(RecognizedTables, TakesNoContentsAndNoNumberedHeadingsForRows) {
    Tests::CDrawnPage contents({1500, 1000});
    int y = 200;
    for (const char* const entry : {"1 Clocks", "2 Wheels", "3 Hands", "4 Towers", "5 Squares"}) {
        contents.Write(VObj::CString(entry, 1), 150, y);
        contents.Write(entry + 2, 210, y);
        contents.Write("7", 1300, y);
        for (int x = 500; y > 300 && x < 1250; x += 24) {
            contents.Fill({x, y - 5, x + 5, y}, 0);
        }
        y += 70;
    }
    Tests::CDrawnPage headings({1500, 1100});
    headings.WriteHeading("32", 150, 200, 0, 16);
    headings.WriteHeading("The old clock in the tower", 310, 200, 0, 16);
    headings.WriteHeading("3.2.1", 150, 320, 0, 12);
    headings.WriteHeading("Small wheels", 330, 320, 0, 12);
    headings.Write(Story, 150, 450);
    Tests::CDrawnPage items({1500, 1100});
    for (int item = 1; item < 6; ++item) {
        items.Write(std::to_string(item) + ".", 170, 220 + item * 80);
        items.Write(item % 2 == 0 ? "Hands of brass" : "Wheels for the clock in the tower", 260, 220 + item * 80);
    }
    items.Fill({196, 535, 202, 541}, 0);  // a speck
    const std::pair<const char*, const Tests::CDrawnPage*> pages[] = {
        {"contents", &contents}, {"headings", &headings}, {"items", &items}};
    for (const auto& [name, page] : pages) {
        CWork work(*page);
        work.Analyze();
        EXPECT_EQ(work.Find<ITableBlock>(), nullptr) << name;
    }
}

TEST(RecognizedTables, KeepsRowsOfLongTextsBetweenTheLinesOfAHead) {
    const char* const rows[][2] = {{"Variable", "Assumption"},
                                   {"People", ""},
                                   {"Children up to 12 years", "The office expects a growth of 0.1 a year"},
                                   {"Students up to 24 years", "The number remains between 10.8 and 15.6"},
                                   {"Workers up to 44 years", "Their number grows by 1.3 a year until 2021"},
                                   {"Workers of all other ages", "It grows as long as rents remain low"},
                                   {"Others", "No change is expected before 2021"}};
    Tests::CDrawnPage page({2100, 900});
    int y = 200;
    for (const auto& [name, text] : rows) {
        page.Write(name, 150, y);
        page.WriteBefore(text, 1950, y);
        y += y == 200 ? 90 : 55;
    }
    for (const int line : {180, 265, y + 10}) {
        page.Fill({140, line, 1960, line + 4}, 0);
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 2);
    EXPECT_GE(table->GetRowCount(), 5);  // a text may seem to go on in the next line
}

TEST(RecognizedTables, KeepsNamesOfColumnsWholeWhoseWordsStandFarApart) {
    constexpr int blank = 21;  // half the size of the letters, as in bold ones
    const char* const names[] = {"Ann", "Thomas", "Edward", "Jane"};
    Tests::CDrawnPage page({1700, 1100});
    page.Write(Story, 150, 150);
    page.Write("Name", 150, 600);
    for (int column = 0; column < 3; ++column) {
        const int right = 800 + 330 * column;
        const VObj::CString number = std::to_string(column + 1);
        page.WriteBefore(number, right, 600);
        page.WriteBefore("Exercise", right - page.Measure(number) - blank, 600);
        for (int row = 0; row < 4; ++row) {
            page.WriteBefore(std::to_string(31 + 17 * row + 5 * column), right, 660 + 60 * row);
        }
    }
    for (int row = 0; row < 4; ++row) {
        page.Write(names[row], 150, 660 + 60 * row);
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetColumnCount(), 4);
    EXPECT_EQ(table->GetRowCount(), 5);
}

/// As the stroke of a "q" does.
TEST(RecognizedTables, KeepsHeadingsWholeWhoseLettersMeetTheLineBelow) {
    Tests::CDrawnPage page({1500, 900});
    DrawGrid(page, {150, 450, 750, 1050}, {190, 250, 310, 370, 430});
    page.Fill({453, 193, 1050, 250}, 255);
    page.WriteBefore("Freq", 748, 232);
    page.Write("uency of use", 757, 232);
    page.Fill({750, 212, 753, 250}, 0);
    for (int i = 0; i < 9; ++i) {
        page.Write(std::to_string(17 + 12 * i), 200 + 300 * (i % 3), 292 + 60 * (i / 3));
    }
    CWork work(page);
    work.Analyze();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(table->GetCells().size(), 11u);
}

/// There the engine loses points, and takes a comma for a stroke.
TEST(RecognizedTables, ReadsSmallNumbers) {
    const char* const numbers[] = {"1.7",   "1,133", "15,198", "1.2",    "2,171", "11.7",
                                   "7,111", "1.1",   "4.17",   "17,141", "0.17",  "71.4"};
    Tests::CDrawnPage page({1500, 900});
    DrawGrid(page, {150, 450, 750, 1050}, {190, 250, 310, 370, 430});
    for (int i = 0; i < 12; ++i) {
        page.Write(numbers[i], 200 + 300 * (i % 3), 230 + 60 * (i / 3));
    }
    page.Scale(0.65f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "1.7|1,133|15,198 / 1.2|2,171|11.7 / 7,111|1.1|4.17 / 17,141|0.17|71.4");
}

}  // namespace
}  // namespace DocumentProcessing
