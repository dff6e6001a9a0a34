#include "engine/ReadPages.h"

#include <cmath>

namespace DocumentProcessing {
namespace {

TEST(RecognizedColumns, KeepsSideColumnsApartFromTheTextBesideThem) {
    const VObj::CString side = "CONTACT\nThe old clock\nNobody knew\nSKILLS\nSummer\nChildren";
    for (const uint8_t ground : {70, 225}) {
        SCOPED_TRACE(int(ground));
        Tests::CDrawnPage page({2000, 1500});
        page.Fill({50, 50, 600, 1450}, ground);
        for (int i = 0; i < 40; ++i) {  // with round corners
            const int cut = 40 - static_cast<int>(std::sqrt(i * (80 - i)));
            for (const int y : {50 + i, 1449 - i}) {
                page.Fill({50, y, 50 + cut, y + 1}, 255);
                page.Fill({600 - cut, y, 600, y + 1}, 255);
            }
        }
        int y = 250;
        for (const char* const line : {"CONTACT", "The old clock", "Nobody knew", "SKILLS", "Summer", "Children"}) {
            y += VObj::CString(line) == "SKILLS" ? 120 : 0;
            page.Write(line, 100, y, ground < 128 ? 255 : 0);
            y += VObj::CString(line) == "CONTACT" ? 90 : 60;
        }
        page.Write(Story, 760, 250);
        page.Write("When the summer came", 760, 620);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), side + "\n" + Story + "\nWhen the summer came");
    }
}

TEST(RecognizedColumns, KeepsTheNumbersOfChaptersBeforeTheirNames) {
    const char* const names[] = {"Small wheels, a new bell and ropes", "Ladders", "Stopped clocks",
                                 "Other clocks, too"};
    Tests::CDrawnPage page({1800, 1300});
    VObj::CString wanted;
    int y = 200;
    for (const char* const name : names) {
        const VObj::CString number = "1." + std::to_string(y / 60 - 2);
        page.Write(number, 200, y);
        page.Write(name, 200 + page.Measure(number) + 50, y);
        for (int x = 1500; x > 300 + page.Measure(number) + page.Measure(name); x -= 24) {
            page.Fill({x, y - 5, x + 5, y}, 0);
        }
        page.Write("7", 1530, y);
        wanted += number + " " + name + " 7\n";
        y += 60;
    }
    page.Write(Story, 200, 600);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CString text = work.GetText();
    for (VObj::CString* const each : {&text, &wanted}) {
        std::erase(*each, '.');
        std::erase(*each, ' ');
    }
    EXPECT_THAT(text, testing::StartsWith(wanted));
}

TEST(RecognizedColumns, KeepsTheMarksOfListsInTheirLines) {
    const char* const items[] = {"Close the windows", "Stop the clock", "Carry the box out", "Lock the door"};
    Tests::CDrawnPage page({1800, 1300});
    page.Write("Whoever leaves the village last in the evening does all this and signs:", 150, 200);
    VObj::CString list;
    VObj::CString other;
    for (int i = 0; i < 4; ++i) {
        const VObj::CString mark = std::to_string(i + 1) + ".";
        page.Write(mark, 200, 300 + 80 * i);
        page.Write(items[i], 280, 300 + 80 * i);
        for (const int x : {200, 950}) {  // and two lists beside each other
            page.Write(mark, x, 800 + 80 * i);
            page.Write(items[x == 200 ? i : 3 - i], x + 80, 800 + 80 * i);
        }
        list += "\n" + mark + " " + items[i];
        other += "\n" + mark + " " + items[3 - i];
    }
    page.Write("The children learned to read the time from the shadow of the tower.", 150, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CString text = work.GetText();
    for (VObj::CString* const each : {&text, &list, &other}) {
        std::erase(*each, '.');  // not all are read in this font
    }
    EXPECT_THAT(text, testing::HasSubstr("signs:" + list + "\n"));
    EXPECT_THAT(text, testing::EndsWith(list + other));
}

TEST(RecognizedColumns, KnowsItemsWhosePointStandsFarBehindTheirNumber) {
    Tests::CDrawnPage page({1800, 900});
    const char* const items[] = {"Close the windows and stop the clock", "Carry the box out of the house",
                                 "Lock the door and bring the key"};
    for (int i = 0; i < 3; ++i) {
        page.Write(std::to_string(i + 1), 200, 300 + 80 * i);
        page.Write(".", i == 0 ? 234 : 222, 300 + 80 * i);
        page.Write(items[i], 290, 300 + 80 * i);
    }
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(work.Find<ITableBlock>(), nullptr);
}

TEST(RecognizedColumns, ReadsListsInColumnsWhoseItemsHaveSeveralLines) {
    const char* const items[] = {"Which river flows\nthrough the town", "Who stopped the clock",
                                 "How high is the tower", "What did the old men\ncarry to the church",
                                 "Where is the bridge"};
    Tests::CDrawnPage page({1500, 1300});
    page.Write("The children ask each other all of this on the way", 150, 200);
    const VObj::CArray<VObj::CString> orders = {"01234", "12340"};
    VObj::CString all;
    for (const VObj::CString& order : orders) {
        const int x = &order == orders.data() ? 150 : 850;
        int y = 350;
        for (std::size_t i = 0; i < order.size(); ++i) {
            const VObj::CString item = items[order[i] - '0'];
            page.Write(std::to_string(i + 1), x, y);
            page.Write(item, x + 80, y);
            all += "\n" + std::to_string(i + 1) + " " + item;
            y += item.find('\n') == VObj::CString::npos ? 76 : 136;
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(all));
}

TEST(RecognizedColumns, KeepsSentencesOfItemsTogetherAfterWiderBlanks) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("The children ask each other all of this on the way", 150, 200);
    page.Write("1", 180, 300);
    page.Write("The old clock on the wall stopped.", 245, 300);
    page.Write("2", 180, 390);
    page.Write("John has more bread than all of us.  Mary and Ann\ncan eat all of it in a week.", 245, 390);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(
        work.GetText(),
        testing::EndsWith("\n1 The old clock on the wall stopped.\n2 John has more bread than all of us. Mary and "
                          "Ann\ncan eat all of it in a week."));
}

TEST(RecognizedColumns, ReadsListsBelowHeadingsInColumns) {
    const VObj::CString left = "Old Peter\nMary and Ann\nJohn from the mill\nthe Millers";
    const VObj::CString right = "Grandmother\nSarah and Tom\nthe other Peter\nMrs Brown";
    Tests::CDrawnPage page({1500, 1300});
    page.Write("The children ask each other all of this on the way", 150, 200);
    page.WriteHeading("Bread", 150, 350);
    page.Write(left, 150, 420);
    page.WriteHeading("Apples", 850, 350);
    page.Write(right, 850, 420);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Bread\n" + left + "\nApples\n" + right));
}

TEST(RecognizedColumns, GoOnRoundALegendBetweenThem) {
    const VObj::CArray<VObj::CString> left = {
        "The old clock on the wall stopped\nlong ago and nobody in the village\nmends it, as it is said to be",
        "older than the tower and\nthe church, and whoever\ncarries the key to its",
        "box has never been seen since the\nsummer when the river was\nas high as the bridge."};
    const VObj::CArray<VObj::CString> right = {
        "It has rained for many days, and\nnow the children learn to read the\ntime from the shadow of the trees",
        "behind the mill, where\nJohn has more bread than\nall of us can eat in the",
        "whole week, and gives some of it to\nthe old men who sit there in the\nevening."};
    Tests::CDrawnPage page({1700, 1100});
    VObj::CString text;
    for (const auto* const column : {&left, &right}) {
        for (int part = 0; part < 3; ++part) {
            page.Write((*column)[part], column == &left ? 150 : part == 1 ? 1080 : 900, 200 + 180 * part);
            text += (*column)[part] + "\n";
        }
    }
    page.Write("The old tower\nin the winter", 720, 380);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), text + "The old tower\nin the winter");
}

TEST(RecognizedColumns, ReadsShortArticlesInColumns) {
    const VObj::CString left =
        "Clock\nThe old clock on the wall stopped\nlong ago and nobody in the village\nmends it.\n"
        "Bread\nJohn from the mill has more of it\nthan all of us can eat in a whole\nweek.";
    const VObj::CString right =
        "River\nIt has rained for many days, and\nnow the river is as high as the\nbridge.\n"
        "Apples\nThe trees behind the church are\nfull, and the children may take\nsome.";
    for (const int ground : {0, 980}) {  // a mark behind the page, which ends inside the lines
        SCOPED_TRACE(ground);
        Tests::CDrawnPage page({1500, 1300});
        page.Fill({60, 300, std::max(ground, 61), 900}, 215);
        page.Write(left, 150, 350);
        page.Write(right, 850, 350);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), left + "\n" + right);
    }
}

TEST(RecognizedColumns, KeepsPaleLinesBetweenTheLinesOfALetterhead) {
    Tests::CDrawnPage page({1700, 1100});
    page.Write("Harbour Office of Ashford\n12 Old Quay Street\nYour letter of 4 May", 800, 150);
    for (const int line : {177, 237}) {
        page.Fill({800, line, 1550, line + 2}, 215);
    }
    page.Write(Story, 150, 600);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::StartsWith("Harbour Office of Ashford; (picture); 12 Old Quay Street; "
                                                    "(picture); Your letter of 4 May; The old clock"));
}

TEST(RecognizedColumns, KeepsPaleLinesBetweenATableAndTheFoot) {
    Tests::CDrawnPage page({1700, 1100});
    page.Write(Story, 150, 200);
    for (int row = 0; row < 4; ++row) {
        page.Write("Clocks", 150, 750 + 50 * row);
        page.Write("12", 900, 750 + 50 * row);
        page.Write("240", 1460, 750 + 50 * row);
    }
    page.Fill({150, 1020, 1530, 1022}, 215);
    page.Write("Harbour Office of Ashford", 150, 1060);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::EndsWith("Clocks|12|240; (picture); Harbour Office of Ashford"));
}

/// They are closer to each other than the words of some lines.
TEST(RecognizedColumns, ReadsColumnsBetweenPaleLines) {
    Tests::CDrawnPage page({1700, 1000});
    const auto write = [&](const VObj::CString& text, int left, int top) {
        int y = top;
        for (std::size_t begin = 0, end = 0; begin < text.size(); begin = end + 1, y += 60) {
            end = std::min(text.find('\n', begin), text.size());
            const VObj::CString line = text.substr(begin, end - begin);
            const auto blanks = static_cast<int>(std::ranges::count(line, ' '));
            const int widest = end < text.size() ? 630 - page.Measure(line) : 0;
            int x = left;
            for (std::size_t word = 0, next = 0; word < line.size(); word = next + 1) {
                next = std::min(line.find(' ', word), line.size());
                page.Write(line.substr(word, next - word), x, y);
                x += page.Measure(line.substr(word, next + 1 - word)) + widest / std::max(blanks, 1);
            }
        }
    };
    const VObj::CString left =
        "The old clock on the wall stopped\nlong ago and nobody mends it\nnow. When it is seven\n"
        "we ask the grandmother\nwho lives beside the church.";
    const VObj::CString right =
        "It has rained for many days and\nthe river has grown high.\nThe children stay at home\n"
        "because the bridge between the\nschool and the village is closed.";
    write(left, 150, 300);
    write(right, 830, 312);
    page.Fill({803, 290, 806, 800}, 170);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), left + "\n" + right);
}

TEST(RecognizedColumns, ReadsStretchedLinesOfFewWords) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("The old clock on the wall had stopped", 150, 300);
    const int right = 150 + page.Measure("The old clock on the wall had stopped");
    int y = 360;
    for (const auto& [first, second, third] :
         {std::tuple("Grandmother", "always", "asked"), std::tuple("grandfather", "whether", "it")}) {
        page.Write(first, 150, y);
        const int room = right - 150 - page.Measure(first) - page.Measure(second) - page.Measure(third);
        page.Write(second, 150 + page.Measure(first) + room / 2, y);
        page.WriteBefore(third, right, y);
        y += 60;
    }
    page.Write("could be mended before winter came.", 150, y);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "The old clock on the wall had stopped\nGrandmother always asked\ngrandfather whether it\n"
              "could be mended before winter came.");
}

/// Behind a sentence they have more room than between its words, and a dash has it at both sides.
TEST(RecognizedColumns, ReadsStretchedLinesWithUnevenBlanks) {
    Tests::CDrawnPage page({1500, 1000});
    const VObj::CString longest = "The old clock on the wall had stopped";
    page.Write(longest, 150, 300);
    const int right = 150 + page.Measure(longest);
    const auto stretch = [&](std::initializer_list<const char*> words, int wide, int y) {
        int room = right - 150;
        for (const char* const word : words) {
            room -= page.Measure(word);
        }
        const int blank = room / static_cast<int>(words.size());  // one is twice as wide
        int x = 150;
        for (const char* const word : words) {
            word == *(words.end() - 1) ? page.WriteBefore(word, right, y) : page.Write(word, x, y);
            x += page.Measure(word) + blank * (--wide == 0 ? 2 : 1);
        }
    };
    stretch({"long", "ago", "in", "summer.", "It", "seemed"}, 4, 360);
    stretch({"older", "-", "even", "older", "than", "he"}, 0, 420);
    page.Write("who had mended it before winter came.", 150, 480);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), longest +
                                  "\nlong ago in summer. It seemed\nolder - even older than he\n"
                                  "who had mended it before winter came.");
}

/// Its words fill the room up to `right`.
static void WriteStretched(Tests::CDrawnPage& page, const VObj::CString& line, int x, int right, int y) {
    VObj::CArray<VObj::CString> words = {""};
    for (const char c : line) {
        c == ' ' ? words.emplace_back() : words.back() += c;
    }
    int room = right - x;
    std::ranges::for_each(words, [&](const VObj::CString& word) { room -= page.Measure(word); });
    for (std::size_t i = 0; i < words.size(); ++i) {
        page.Write(words[i], x, y);
        const int blanks = static_cast<int>(words.size() - 1 - i);
        x += page.Measure(words[i]) + (blanks > 0 ? room / blanks : 0);
        room -= blanks > 0 ? room / blanks : 0;
    }
}

/// Their lines stand at other heights but for the last ones, and hardly further apart than stretched words.
TEST(RecognizedColumns, ReadsColumnsOfStretchedLinesBelowARunningTitle) {
    constexpr int width = 620;
    constexpr int gap = 55;
    Tests::CDrawnPage page({1600, 1200});
    const char* const left[] = {"The old clock on the wall", "had stopped long ago and",  "nobody in the village knew",
                                "how to mend it before the", "winter came with its snow", "In the summer all of us",
                                "went to the mill in it",    "where the old men waited"};
    const char* const right[] = {
        "Whoever leaves the house",  "last in the evening closes",      "all of the windows and",
        "brings the key to the man", "who lives behind the church",     "so that he can look at",
        "the box in the morning",    "and tell all of the others what", "time it was there in the night"};
    page.Write("Part 2", 150, 180);
    page.WriteBefore("Summer 1907", 150 + 2 * width + gap, 180);
    VObj::CString text = "Part 2\nSummer 1907";
    for (int i = 0; i < 8; ++i) {
        WriteStretched(page, left[i], 150, 150 + width, i < 5 ? 325 + 60 * i : 660 + 60 * (i - 5));
        text += VObj::CString("\n") + left[i];
    }
    for (int i = 0; i < 9; ++i) {
        WriteStretched(page, right[i], 150 + width + gap, 150 + 2 * width + gap, 300 + 60 * i);
        text += VObj::CString("\n") + right[i];
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), text);
}

/// Between the columns there is hardly more room than between some stretched words, and one begins further in.
TEST(RecognizedColumns, ReadsColumnsOfStretchedLinesThatBeginWithAParagraph) {
    constexpr int width = 700;
    constexpr int gap = 48;
    Tests::CDrawnPage page({1800, 1000});
    const auto write = [&](const VObj::CString& words, int left, int indent) {
        VObj::CString text;
        VObj::CString line;
        int y = 300;
        for (std::size_t begin = 0; begin < words.size();) {
            const std::size_t end = std::min(words.find(' ', begin), words.size());
            const VObj::CString longer = line + (line.empty() ? "" : " ") + words.substr(begin, end - begin);
            if (page.Measure(longer) > width - indent) {
                WriteStretched(page, line, left + indent, left + width, y);
                text += line + "\n";
                line.clear();
                indent = 0;
                y += 55;
            } else {
                line = longer;
                begin = end + 1;
            }
        }
        page.Write(line, left, y);
        return text + line;
    };
    const VObj::CString left = write(
        "The old clock on the wall had stopped long ago and nobody in the village knew how to mend it before the "
        "winter came with its snow and all of the cold wind from the north that went through every house",
        150, 0);
    const VObj::CString right = write(
        "Whoever leaves the house last in the evening closes all of the windows and brings the key to the man who "
        "lives behind the church so that he can look at the box in the morning and tell all of the others",
        150 + width + gap, 70);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), left + "\n" + right);
}

/// Before them there is hardly more room than between some stretched words.
TEST(RecognizedColumns, ReadsStretchedTextsBesideTheirDates) {
    Tests::CDrawnPage page({1800, 1000});
    struct CEntry {
        const char* date;
        const char* line;
        const char* last;
    };
    const CEntry entries[] = {
        {"10/1992-09/1994", "The old clock on the wall had stopped long ago and", "nobody in the village knew"},
        {"10/1994-04/1997", "Whoever leaves the house last in the evening brings", "the key to the man"},
        {"05/1997-02/2001", "In the summer all of us went to the mill where the", "old men waited"}};
    const int begin = 150 + page.Measure("10/1994-04/1997") + 36;
    const int end = begin + page.Measure(entries[1].line) + 110;
    int y = 300;
    for (const CEntry& entry : entries) {
        page.Write(entry.date, 150, y);
        WriteStretched(page, entry.line, begin, end, y);
        page.Write(entry.last, begin, y + 50);
        y += 140;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto table = work.Find<DocumentProcessing::ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(std::ssize(table->GetCells()), 6);
}

/// It has more room behind a sentence, below the room between two lists.
TEST(RecognizedColumns, KeepsALineWholeBelowTwoLists) {
    Tests::CDrawnPage page({1800, 1100});
    const char* const left[] = {"Love and Rockets", "Pink Flowers", "Green Garden", "Jesus Jones", "The Old Mill"};
    const char* const right[] = {"Under the Table", "Automatic", "Never Mind", "The Doubt", "Summer and Snow"};
    for (int i = 0; i < 5; ++i) {
        page.Write(left[i], 250, 200 + 85 * i);
        page.Write(right[i], 950, 203 + 85 * i);
    }
    const VObj::CString sentence = "Here is another list of things.";
    page.Write(sentence, 210, 680);
    page.Write("But this time we will make it shorter,", 210 + page.Measure(sentence) + 40, 680);
    page.Write("because all of us know what they should do with it.", 150, 735);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_TRUE(work.GetText().find("of things. But this time") != VObj::CString::npos) << work.GetText();
}

TEST(RecognizedColumns, KeepsTextsWholeBesideALongUprightLine) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Tests::Story, 150, 300);
    page.Fill({1350, 318, 1353, 900}, 0);
    page.Write("A page of a book", 150, 850);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CString story = Tests::Story;
    std::ranges::replace(story, '\n', ' ');
    EXPECT_EQ(Describe(work), story + "; A page of a book; (picture)");
}

/// Headings as large as their texts, as those of tables are.
TEST(RecognizedColumns, ReadsShortTextsSideBySide) {
    const VObj::CString texts[] = {"Price\nTwo pounds a day for all children\nwho eat at the school",
                                   "Bread\nJohn from the mill makes it, and\nwe eat all of it",
                                   "Changes\nAsk the kitchen when there is a\nthing that you cannot eat"};
    Tests::CDrawnPage page({2500, 1000});
    page.Write("The children eat in the old house beside the church", 150, 200);
    for (int i = 0; i < 3; ++i) {
        page.Write(texts[i], 150 + 780 * i, 400);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(texts[0] + "\n" + texts[1] + "\n" + texts[2]));
}

/// The first line has as much room behind the name of each task as there is between them.
TEST(RecognizedColumns, ReadsTasksSideBySide) {
    constexpr int room = 42;
    const VObj::CString right =
        "who lives beside the church, and\ntell her when the bridge will be\nmended and the river has gone\n"
        "back to where it was before it\nrained";
    Tests::CDrawnPage page({1700, 1000});
    int x = 150;
    int second = 0;
    for (const VObj::CString text : {"Task one:", "Read of the old clock", "Task two:", "Ask the woman"}) {
        second = text == "Task two:" ? x : second;
        page.Write(text, x, 300);
        x += page.Measure(text) + room;
    }
    page.Write("that nobody mends", 150, 360);
    page.Write(right, second, 360);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Task one: Read of the old clock\nthat nobody mends\nTask two: Ask the woman\n" + right);
}

/// They stand as close to the text as its words may stand to each other.
TEST(RecognizedColumns, KeepsNotesInTheMarginApartFromTheLineBeside) {
    const VObj::CString line = "The old clock on the wall had stopped long ago";
    Tests::CDrawnPage page({1700, 1000});
    const VObj::CString text = line + "\n" + line + "\n" + line + "\n" + line + "\n" + line;
    page.Write(text, 150, 300);
    page.Write("Clocks", 150 + page.Measure(line) + 32, 300);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), text + "\nClocks");
}

TEST(RecognizedColumns, KeepsTheNumbersOfLinesApartFromTheirSentences) {
    const VObj::CString line = "The old clock on the wall had stopped long ago";
    for (const int every : {1, 5}) {
        SCOPED_TRACE(every);
        Tests::CDrawnPage page({1700, 1400});
        VObj::CString text;
        VObj::CString numbers;
        for (int i = 1; i <= 16; ++i) {
            const int y = 200 + 60 * i;
            page.Write(line, 250, y);
            text += (i > 1 ? "\n" : "") + line;
            if (i % every == 0) {
                page.WriteHeading(std::to_string(i), 170, y, 0, 8);
                numbers += "\n" + std::to_string(i);
            }
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), text + numbers);
    }
}

/// Items begin further in than their heading, and their lines beside those of the other text.
TEST(RecognizedColumns, ReadsListsBesideTextsWithHeadings) {
    const VObj::CString text = "Bread\nJohn from the mill makes it, and\nwe eat all of it before the bell\nhas rung";
    Tests::CDrawnPage page({1700, 1000});
    page.Write("Changes", 150, 300);
    page.Write("1", 180, 360);
    page.Write("Ask the kitchen when there is a\nthing you cannot eat", 245, 360);
    page.Write("2", 180, 480);
    page.Write("Do not run on the stairs", 245, 480);
    page.Write(text, 980, 300);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "Changes\n1 Ask the kitchen when there is a\nthing you cannot eat\n"
              "2 Do not run on the stairs\n" +
                  text);
}

/// Most lines of the right column stand further apart than those of a text, and as its rows would.
TEST(RecognizedColumns, ReadsColumnsThatBeginWithListsAndHeadings) {
    const VObj::CString left =
        "The old clock on the wall stopped\nlong ago and nobody in the village\nmends it.\n"
        "Bread\nJohn from the mill has more of it\nthan all of us can eat in a whole\nweek.";
    const VObj::CString text = "The trees behind the church are\nfull, and the children may take\nsome.";
    Tests::CDrawnPage page({1500, 1300});
    page.Write(left, 150, 350);
    page.Write("The mill opens at seven", 850, 340);
    page.Write("The school opens at eight", 850, 425);
    page.Write("Apples", 850, 530);
    page.Write(text, 850, 620);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), left + "\nThe mill opens at seven\nThe school opens at eight\nApples\n" + text);
}

TEST(RecognizedColumns, KeepsLinesWholeWithWideBlanksAroundAColon) {
    Tests::CDrawnPage page({1700, 700});
    const char* const names[] = {"The old church tower", "The bridge of the town"};
    for (int i = 0; i < 2; ++i) {
        const int x = 150 + page.Measure(names[i]);
        page.Write(names[i], 150, 200 + 80 * i);
        page.Write(":", x + 22, 200 + 80 * i);
        page.Write("stands beside the river", x + 56, 200 + 80 * i);
    }
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(work.layout->root->children.size(), 1u);
}

TEST(RecognizedColumns, ReadsTextsBesideSmallTables) {
    const VObj::CString text =
        "This house was built on the hill by the\nsame family that lives there today. The\n"
        "kitchen looks over the river, and from\nthe garden one can see the old bridge.";
    Tests::CDrawnPage page({1500, 1300});
    page.Write(text, 150, 350);
    int y = 365;
    for (const auto& [room, length] : {std::pair{"Kitchen", "Five"}, {"Garden", "Twelve"}, {"Stairs", "Seven"}}) {
        page.Write(room, 950, y);
        page.Write(length, 1200, y);
        y += 85;
    }
    const VObj::CString below = "The mill and the church stand in the middle of it, beside the school";
    page.WriteHeading("The village", 150, 660);
    page.Write(below, 150, 740);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetRows(), text + "\nKitchen Five\nGarden Twelve\nStairs Seven\nThe village\n" + below);
}

TEST(RecognizedColumns, ReadsLinesBesideLargeInitials) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({150, 215, 240, 232}, 0);  // a T over two lines
    page.Fill({187, 215, 203, 314}, 0);
    page.Write("he old clock on the wall had stopped long\nago. Nobody in the village knew how to mend", 262, 250);
    page.Write("it, and so the children learned to read the time", 150, 370);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("old clock on the wall had stopped long"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Nobody in the village knew how to mend"));
}

TEST(RecognizedColumns, KeepsAddressesApartFromWhatStandsBeside) {
    const VObj::CString address = "Mr Peter Brown\n14 Harbour Lane\nMarsh End";
    const VObj::CString reference = "Our number is 4417\nYour letter of May\nAsk for Anna Berg\nPhone 555 0172";
    Tests::CDrawnPage page({1500, 1000});
    page.Write(address, 150, 250);
    page.Write(reference, 900, 250);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), address + "\n" + reference);
}

TEST(RecognizedColumns, KeepsAddressesApartFromNotesInSmallLetters) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("Mr Peter Brown\n14 Harbour Lane\nHill farm by the old mill\nMarsh End\nNorwich in Norfolk", 150, 250);
    page.WriteHeading("Keep this bill and", 900, 370, 0, 6);
    page.WriteHeading("the box of the lamp", 900, 430, 0, 6);
    page.WriteHeading("for two years", 900, 490, 0, 6);
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(work.Find<ITableBlock>(), nullptr);
    EXPECT_EQ(work.layout->root->children.size(), 2u);
}

TEST(RecognizedColumns, ReadsWhatStandsAboveAllElseFirst) {
    const VObj::CString column =
        "The old clock\non the wall had\nstopped long ago\nand nobody in the\nvillage knew how\nto mend it.";
    Tests::CDrawnPage page({1500, 1000});
    page.Write("17 June", 1100, 150);
    page.Write(column, 150, 250);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "17 June\n" + column);
}

TEST(RecognizedColumns, FindsTheTextsOfLargeNewspapers) {
    constexpr std::ptrdiff_t columns = 10;
    Tests::CDrawnPage page({columns * 1200, 4000});
    for (int column = 0; column < columns; ++column) {
        for (int y = 100; y < 3700; y += 360) {
            page.Write(Story, 100 + column * 1200, y);
        }
    }
    page.Scale(0.6f);
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(std::ranges::count(work.layout->root->children, EBlockKind::Text, &IBlock::GetKind), columns);
    EXPECT_EQ(std::ssize(work.layout->root->children), columns);
}

TEST(RecognizedColumns, KeepsParagraphsBesideAPictureWhole) {
    Tests::CDrawnPage page({1500, 1200});
    page.Write(Story, 150, 150);
    page.Write("The shadow of the\ntower was as long\nas the summer.", 150, 650);
    page.Fill({620, 600, 1350, 800}, 210);
    page.Fill({620, 800, 1350, 1000}, 150);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CArray<VObj::CString> paragraphs;
    for (const VObj::CPtr<TextLayout::IPageElement>& element : work.data->texts->GetElements()) {
        if (const auto text = VObj::As<TextLayout::IText>(element)) {
            std::ranges::transform(text->GetParagraphs(), std::back_inserter(paragraphs),
                                   [](const auto& paragraph) { return VObj::ToUtf8(paragraph->text); });
        }
    }
    EXPECT_THAT(paragraphs, testing::Contains("The shadow of the\ntower was as long\nas the summer."));
}

/// No line at the left stands at the height of one at the right, only the logo does.
TEST(RecognizedColumns, KeepsLetterheadsApartFromWhatStandsBesideTheirLogo) {
    const VObj::CString reference = "Our number is 4417\nYour letter of May\nAsk for Anna Berg\nPhone 555 0172";
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({150, 120, 310, 200}, 210);
    page.Fill({150, 200, 310, 260}, 150);
    page.Write("Harbour House", 330, 190);
    page.Write("Mr Peter Brown", 150, 350);
    int y = 150;
    for (const char* const line : {"Our number is 4417", "Your letter of May", "Ask for Anna Berg", "Phone 555 0172"}) {
        page.Write(line, 900, y);
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Harbour House\nMr Peter Brown\n" + reference);
}

/// It reaches out at the sides of the picture, nearly to the text.
TEST(RecognizedColumns, KeepsLastLinesBesideTheLegendOfAPicture) {
    const VObj::CString beside =
        "The shadow of the\ntower was as long\nas the summer, and\nnobody knew why the\nclock stopped.";
    const VObj::CString legend = "Figure 4: The tower and its long shadow";
    Tests::CDrawnPage page({1500, 1200});
    const int end = 150 + page.Measure("nobody knew why the");
    page.Write(beside, 150, 200);
    page.Fill({end + 90, 160, end + 700, 270}, 210);
    page.Fill({end + 90, 270, end + 700, 370}, 150);
    page.Write(legend, end + 16, 408);
    page.Write(Story, 150, 560);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::StartsWith(beside + "\n" + legend + "\nThe old clock"));
}

/// Rows of a table stand at one height, but these drift apart.
TEST(RecognizedColumns, KeepsAddressesApartFromNumbersBesideThem) {
    Tests::CDrawnPage page({1500, 800});
    const char* const rows[][3] = {{"Mr Peter Brown", "Invoice", "2026 / 4417"},
                                   {"14 Harbour Lane", "Date", "9 February"},
                                   {"Marsh End", "Your order", "by telephone"},
                                   {"Norwich", "Engineer", "Anna Berg"}};
    int y = 200;
    int lower = 0;
    for (const auto& [line, name, value] : rows) {
        page.Write(line, 150, y);
        page.Write(name, 800, y + lower);
        page.Write(value, 1050, y + lower);
        y += 60;
        lower += 6;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "Mr Peter Brown 14 Harbour Lane Marsh End Norwich; "
              "Invoice|2026 / 4417 / Date|9 February / Your order|by telephone / Engineer|Anna Berg");
}

/// They are no head of a table that would reach over both.
TEST(RecognizedColumns, KeepsHeadingsOfAPictureAndATableBesideEachOther) {
    Tests::CDrawnPage page({1700, 1000});
    page.WriteHeading("Picture", 150, 150);
    page.WriteHeading("Rooms", 900, 150);
    page.Fill({150, 190, 750, 600}, 90);
    page.Fill({330, 250, 570, 480}, 255);
    int y = 225;
    for (const char* const name : {"Kitchen", "Hall", "Living room", "Bedroom", "Garden"}) {
        page.Write(name, 900, y);
        page.WriteBefore("12", 1500, y);
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "Picture; (picture); Rooms; Kitchen|12 / Hall|12 / Living room|12 / Bedroom|12 / Garden|12");
}

/// Their rows stand at the same heights, as those of one table do.
TEST(RecognizedColumns, TellsRecipesBesideEachOtherApart) {
    Tests::CDrawnPage page({1700, 1000});
    page.Write("All children like both of them, and they are made in an hour from what\nis in the house.", 150, 150);
    const auto write = [&](const char* name, std::initializer_list<const char*> things, const char* text, int x) {
        page.WriteHeading(name, x, 320);
        VObj::CString all;
        int y = 410;
        for (const char* const thing : things) {
            page.Write("a pound", x, y);
            page.Write(thing, x + 300, y);
            all += VObj::CString(all.empty() ? "" : " / ") + "a pound|" + thing;
            y += 70;
        }
        page.Write(text, x, y + 40);
        VObj::CString line = text;
        std::ranges::replace(line, '\n', ' ');
        return VObj::CString(name) + "; " + all + "; " + line;
    };
    const VObj::CString left = write("Bread", {"eggs", "apples", "pears"},
                                     "Put it all on the table and\nwait until the morning. Then\nit is ready.", 150);
    const VObj::CString right =
        write("Butter", {"lemons", "plums", "grapes"},
              "Take the milk of one day and\nstir it for an hour. Give the\nrest to the cat.", 950);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work),
              "All children like both of them, and they are made in an hour from what is in the house.; " + left +
                  "; " + right);
}

/// Between its paragraphs there is more room than between the lines of the list.
TEST(RecognizedColumns, TellsAListFromTheTextBesideIt) {
    Tests::CDrawnPage page({1700, 900});
    page.Write("bread\nbutter\nsugar\nmilk\neggs\nplums\nsalt\nhoney", 150, 200);
    page.Write("Put it all on the table and wait\nuntil the morning.", 650, 200);
    page.Write("Stir it for an hour, but never ask\nwhy. The cat may help you.", 650, 345);
    page.Write("Then it is ready, and the children\ncan have it.", 650, 490);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(
        Describe(work),
        "bread butter sugar milk eggs plums salt honey; Put it all on the table and wait until the morning. Stir "
        "it for an hour, but never ask why. The cat may help you. Then it is ready, and the children can have it.");
}

/// They look like lists beside each other, but begin together in each row.
TEST(RecognizedColumns, KeepsNumberedTextsOfOneRowTogether) {
    Tests::CDrawnPage page({1900, 1300});
    int y = 200;
    VObj::CString table;
    for (const auto& row : {std::array{"Lot", "Seller", "Head", "What"},
                            std::array{"1", "Old Peter and his\nchildren", "12", "Bread from the old oven"},
                            std::array{"2", "Mary and Ann", "10", "Apples from the trees\nin the garden"},
                            std::array{"3", "John and his father", "25", "Bread for all children"},
                            std::array{"4", "The children of the\nMillers", "14", "Butter and milk"},
                            std::array{"5", "Mary and Ann", "12", "Apples for the horses"},
                            std::array{"6", "The old man", "11", "Bread and honey"}}) {
        bool isLong = false;
        for (std::size_t i = 0; i < row.size(); ++i) {
            constexpr int places[] = {150, 270, 1000, 1140};
            page.Write(row[i], places[i], y);
            table += (i > 0 ? "|" : table.empty() ? "" : " / ") + VObj::CString(row[i]);
            isLong = isLong || VObj::CString(row[i]).find('\n') != VObj::CString::npos;
        }
        y += isLong ? 128 : 70;
    }
    std::ranges::replace(table, '\n', ' ');
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), table);
}

/// As on the part of a bill that is cut off: no line of one side stands in a row with those of the other.
TEST(RecognizedColumns, KeepAddressesApartFromTheListBesideThem) {
    Tests::CDrawnPage page({1700, 1000});
    const char* const address[] = {"Orange Garden", "23 Main Street", "Central City", "Maryville", "Ireland"};
    const char* const names[] = {"Customer", "Number", "Amount", "Last day", "Paid"};
    const char* const values[] = {"Bay Traders", "4471", "273.13", "3 June", "120.00"};
    constexpr int offsets[] = {0, -4, -7, -24, 20};
    for (std::size_t i = 0; i < 5; ++i) {
        const int y = 200 + 80 * static_cast<int>(i);
        page.Write(address[i], 150, y + offsets[i]);
        page.Write(names[i], 900, y);
        page.Write(values[i], 1200, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Orange Garden\n23 Main Street\nCentral City\nMaryville\nIreland");
    const auto list = work.Find<ITableBlock>();
    ASSERT_TRUE(list);
    EXPECT_EQ(list->GetCells().size(), 10u);
}

/// The label of the right one stands before its lines, where it touches the left one.
TEST(RecognizedColumns, KeepsCaptionsApartWhoseLabelsStandBetweenThem) {
    const char* const captions[][4] = {
        {"Children play at the old", "clock, and nobody in the", "village knows who it is", "that has made it."},
        {"The river flows", "through the town", "and then to the", "sea."}};
    Tests::CDrawnPage page({1700, 800});
    page.Write("(a)", 150, 200);
    for (int i = 0; i < 4; ++i) {
        const int y = 200 + 50 * i;
        (i < 3 ? page.WriteBefore(captions[0][i], 800, y) : page.Write(captions[0][i], 220, y));
        page.Write(captions[1][i], 870, y);
    }
    page.Write("(b)", 803, 200);
    page.Write(Story, 150, 500);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(Describe(work), testing::HasSubstr("; (b) The river flows through the town and then to the sea.; "));
}

}  // namespace
}  // namespace DocumentProcessing
