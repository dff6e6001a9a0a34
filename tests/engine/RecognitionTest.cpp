#include "engine/ReadPages.h"
#include "support/BlindRecognizer.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/UserFolders.h"

#include <DocumentProcessing/IParamsScriptInterpreter.h>
#include <ImageDocument/Params.h>
#include <Ocr/ILanguageModels.h>
#include <VObj/Errors/RecognitionErrors.h>

#include <cmath>
#include <filesystem>
#include <functional>

namespace DocumentProcessing {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// How much of the page's ink lies where letters were found.
double CoveredInk(const Tests::CDrawnPage& page, const CWork& work) {
    PIX* ink = pixThresholdToBinary(page.Get(), 100);
    l_int32 all = 0;
    l_int32 rest = 0;
    pixCountPixels(ink, &all, nullptr);
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        const auto text = work.data->texts->GetRecognizedText(block->id);
        for (const TextLayout::CRecognizedChar& letter :
             text ? text->chars : VObj::CArray<TextLayout::CRecognizedChar>()) {
            const VObj::CRect& rect = letter.rect;
            pixRasterop(ink, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, PIX_CLR, nullptr, 0,
                        0);
        }
    }
    pixCountPixels(ink, &rest, nullptr);
    pixDestroy(&ink);
    return 1.0 - static_cast<double>(rest) / all;
}

TEST(Recognition, ReadsPagesHoweverTheyLie) {
    const struct {
        const char* name;
        std::function<void(Tests::CDrawnPage&)> spoil;
        ETurn turn = ETurn::None;
        bool isInkDark = true;
    } cases[] = {
        {"as it is", [](auto&) {}},
        {"askew", [](auto& page) { page.Skew(2.3f); }},
        {"laid on by hand", [](auto& page) { page.Skew(-14); }},
        {"on its side", [](auto& page) { page.Turn(1); }, ETurn::CounterClockwise},
        {"upside down and askew",
         [](auto& page) {
             page.Turn(2);
             page.Skew(-1.5f);
         },
         ETurn::UpsideDown},
        {"in uneven light", [](auto& page) { page.Shade(0.4); }, ETurn::None, false},
        {"in a deep shadow", [](auto& page) { page.Shade(0.12); }, ETurn::None, false},
        {"inverted", [](auto& page) { page.Invert(); }, ETurn::None, false},
    };
    for (const auto& [name, spoil, turn, isInkDark] : cases) {
        SCOPED_TRACE(name);
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 250);
        spoil(page);
        CWork work(page);
        EXPECT_EQ(work.session->DetectOrientation({}, {}, work.params.recognizer, nullptr), turn);
        EXPECT_EQ(work.session->EvaluateImage({}, nullptr), VObj::CString(name) == "inverted");
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
        if (isInkDark) {
            EXPECT_GT(CoveredInk(page, work), 0.95);
        }
    }
}

TEST(Recognition, LosesNoTextOfSpeckedPages) {
    // What layout analysis takes for words may turn out to be dust, so that blocks end elsewhere once they were read.
    for (const uint32_t seed : {1, 4}) {
        SCOPED_TRACE(seed);
        uint32_t random = seed;
        const auto next = [&](uint32_t end) {
            random = random * 1664525 + 1013904223;
            return static_cast<int>((random >> 8) % end);
        };
        Tests::CDrawnPage page({1500, 600});
        page.Write(Story, 150, 130);
        for (int i = 0; i < 100; ++i) {
            const int x = next(1490);
            const int y = next(590);
            const int size = 1 + next(4);
            page.Fill({x, y, x + size, y + size}, 0);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        for (const char* const word : {"clock", "village", "children", "shadow", "summer", "brass"}) {
            EXPECT_THAT(work.GetText(), testing::HasSubstr(word));
        }
    }
}

TEST(Recognition, KeepsPointsOnPagesFullOfDust) {
    Tests::CDrawnPage page({1500, 600});
    page.Write(Story, 150, 130);
    uint32_t random = 7;
    const auto next = [&](uint32_t end) {
        random = random * 1664525 + 1013904223;
        return static_cast<int>((random >> 8) % end);
    };
    for (int i = 0; i < 1500; ++i) {
        const int x = next(1490);
        const int y = next(590);
        page.Fill({x, y, x + 2, y + 2}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    for (const char* const end : {"square.", "door."}) {
        EXPECT_THAT(work.GetText(), testing::HasSubstr(end));
    }
}

TEST(Recognition, ReadsLightTextAtThePagesEdge) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({0, 0, 1500, 120}, 40);
    page.Write("Letters from the village", 150, 80, 255);
    page.Write(Story, 150, 350);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("Letters from the village\n") + Story);
}

/// Headings in coloured bars may have no margin.
TEST(Recognition, ReadsLightLettersThatTouchTheEdgeOfTheirBar) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 350);
    for (const auto& [heading, y] : {std::pair{"Things to bring", 160}, {"Zebras and the harbour", 820}}) {
        page.Fill({150, y - 42, 1400, y + 20}, 110);
        page.Write(heading, 148, y, 255);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("Things to bring\n") + Story + "\nZebras and the harbour");
}

TEST(Recognition, ReadsLightTextOnEachOfTheGroundsThatTouch) {
    Tests::CDrawnPage page({1500, 1400});
    page.Fill({100, 100, 1400, 260}, 20);
    page.Write("Letters from the village", 150, 190, 150);
    page.Fill({100, 260, 1400, 420}, 110);
    page.Write("Seen from the church tower", 150, 350, 255);
    page.Write(Story, 150, 620);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("Letters from the village\nSeen from the church tower\n") + Story);
}

TEST(Recognition, ReadsLinesBesideTheLargeTitleOfABanner) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({0, 0, 1500, 230}, 20);
    page.WriteHeading("LIGHTHOUSE", 100, 140, 255, 20);
    page.Write("a new moon seen\nover our sea now", 1000, 100, 255);
    page.Write(Story, 150, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::StartsWith("LIGHTHOUSE\na new moon seen\nover our sea "));
}

TEST(Recognition, ReadsTheNumberInALightBoxOnADarkBar) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({100, 100, 1400, 300}, 70);
    page.Fill({120, 120, 330, 280}, 200);
    page.WriteHeading("46", 180, 235, 0, 20);
    page.Write("Harbour and church tower", 400, 215, 255);
    page.Write(Story, 150, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::AllOf(testing::HasSubstr("46"), testing::HasSubstr("Harbour and church")));
    EXPECT_EQ(work.Find<IRasterPictureBlock>(), nullptr);
}

TEST(Recognition, ReadsThePagesNumberAtTheEdgeOfADarkBox) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 100);
    page.Fill({1290, 780, 1440, 920}, 130);
    page.WriteHeading("46", 1330, 917, 255, 20);
    page.Write("Papers of the harbour\nFebruary 2011", 850, 850);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\nPapers of the harbour\nFebruary 2011\n46"));
}

TEST(Recognition, ReadsLightTextOnABarThatFadesAway) {
    Tests::CDrawnPage page({1500, 1000});
    for (int32_t x = 100; x < 1400; x += 5) {
        page.Fill({x, 100, x + 5, 190}, 30 + (x - 100) * 225 / 1300);
    }
    page.Write("Letters from the village church", 130, 158, 255);
    page.Write(Story, 150, 350);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::StartsWith("Letters from the village church\n"));
}

TEST(Recognition, ReadsTextsInFramesOfThickLines) {
    for (const int thickness : {14, 17, 30}) {
        Tests::CDrawnPage page({1500, 1200});
        page.Write(Story, 150, 100);
        page.Fill({100, 600, 1400, 900}, 60);
        page.Fill({100 + thickness, 600 + thickness, 1400 - thickness, 900 - thickness}, 255);
        page.Write("Whoever has seen the stranger\nmay ring the bell of the tower", 400, 740);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.Find<IRasterPictureBlock>(), nullptr) << thickness;
        EXPECT_THAT(work.GetText(), testing::HasSubstr("ring the bell of the tower")) << thickness;
    }
}

TEST(Recognition, ReadsLightTextBelowADrawingOnItsBand) {
    Tests::CDrawnPage page({1500, 1400});
    page.Fill({0, 0, 1500, 500}, 100);
    for (const int x : {660, 750}) {  // the halves of a leaf, with their stalks
        page.Fill({x, 130, x + 85, 300}, 200);
        page.Fill({x + 20, 70, x + 50, 124}, 220);
    }
    page.Write("Letters from the village", 450, 400, 255);
    page.Write(Story, 150, 650);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("Letters from the village\n") + Story);
    EXPECT_NE(work.Find<IRasterPictureBlock>(), nullptr);
}

TEST(Recognition, ReadsLightTextBelowAPhotoOnADarkSide) {
    Tests::CDrawnPage page({2000, 1500});
    page.Fill({0, 0, 650, 1500}, 70);
    page.Fill({100, 100, 500, 600}, 170);
    page.Fill({220, 200, 380, 500}, 110);
    page.Write("The old clock\nNobody knew\nThe summer", 100, 750, 255);
    page.Write(Story, 760, 250);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("The old clock\nNobody knew\nThe summer\n") + Story);
    const auto photo = work.Find<IRasterPictureBlock>();
    ASSERT_NE(photo, nullptr);
    EXPECT_LT(photo->region->GetBoundingRect().bottom, 650);
}

TEST(Recognition, ReadsLightColors) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({152, 800, 288, 856}, 90);
    for (const int bold : {0, 1, 2, 3}) {
        page.Write("Letters from the village", 150 + bold, 130, 150);
        page.Write("SALE", 162 + bold / 2, 842, 255);
    }
    page.Write(Story, 150, 250);
    page.Write("Seen from the church tower", 150, 680, 127);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              VObj::CString("Letters from the village\n") + Story + "\nSeen from the church tower\nSALE");
}

TEST(Recognition, ReadsPalePrintBesideNotesByPen) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 400, 190);
    page.DrawRing({650, 100, 1150, 320}, 9);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr(Story));
}

TEST(Recognition, ReadsPaleLinksInSmallPrint) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    page.Write("Seen from the church tower", 150, 680, 165);
    page.Scale(0.5f);
    page.Skew(2);
    CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), 150);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Seen from the church tower"));
}

/// Nearly nothing of them is ink, but they are as tall as all of the lines.
TEST(Recognition, ReadsAllLinesBetweenLargeBrackets) {
    const VObj::CString text =
        "Name: Greta Lind\nStreet: Bridge Road 5\nTown: Old Bridge by the Sea\nTelephone: 555 0142";
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    page.Write(text, 150, 680);
    for (const auto& [side, arm] : {std::pair(122, 122), {1367, 1340}}) {
        page.Fill({side, 600, side + 3, 895}, 0);
        page.Fill({arm, 600, arm + 30, 603}, 0);
        page.Fill({arm, 892, arm + 30, 895}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr(text));
}

TEST(Recognition, ReadsLettersThatTouchTheNextLine) {
    constexpr int32_t lineHeight = 40;
    const VObj::CString lines[] = {"Telephone: 03-5550142", "GST Number 001234560078", "Heron Loyalty Group Agency",
                                   "6012340056780765 HEH 8304"};
    Tests::CDrawnPage page({1500, 1000});
    VObj::CString all;
    for (int32_t y = 400; const VObj::CString& line : lines) {
        page.Write(line, 150, y);
        y += lineHeight;
        all += (all.empty() ? "" : "\n") + line;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), all);
}

TEST(Recognition, ReadsBothOfTwoCloseLinesAmongOthersThatStandFurtherApart) {
    constexpr int32_t close = 34;
    constexpr int32_t apart = 80;
    const std::pair<VObj::CString, int32_t> lines[] = {{"Nobody in the village knew how to mend it, and", close},
                                                       {"so the children learned to read the time from it.", apart},
                                                       {"1 - The old clock on the wall.", apart},
                                                       {"2 - The shadow of the church tower.", apart},
                                                       {"3 - A box of small brass wheels.", apart}};
    Tests::CDrawnPage page({1500, 1000});
    for (int32_t y = 200; const auto& [line, step] : lines) {
        page.Write(line, 150, y);
        y += step;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(),
                testing::StartsWith("Nobody in the village knew how to mend it, and\nso the children "));
}

TEST(Recognition, TellsFadedLettersFromThoseThatShowThrough) {
    constexpr uint8_t light = 170;
    Tests::CDrawnPage page({1500, 1000});
    page.Write("wheel clock village", 150, 800, light);
    PIX* blurred = pixBlockconv(page.Get(), 2, 2);
    pixCopy(page.Get(), blurred);
    pixDestroy(&blurred);
    page.Write(Story, 350, 250);
    page.Invert();
    page.Shade(0);
    page.Invert();
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
}

/// A scan with few pixels is enlarged, which spreads all edges.
TEST(Recognition, ReadsPaleHeadingsOfSmallScans) {
    Tests::CDrawnPage page({1500, 1000});
    page.WriteHeading("The Village Clock", 150, 150, 195, 20);
    page.Write(Story, 150, 350);
    page.Scale(0.5f);
    PIX* soft = pixBlockconv(page.Get(), 1, 1);
    pixCopy(page.Get(), soft);
    pixDestroy(&soft);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::StartsWith("The Village Clock\nThe old clock"));
}

/// Covers a page with soft grains of several levels, from the darkest on.
static void DrawGrain(Tests::CDrawnPage& page, int size, uint32_t darkest, uint32_t levelCount, int softness) {
    uint32_t random = 1;
    for (int y = 0; y < pixGetHeight(page.Get()); y += size) {
        for (int x = 0; x < pixGetWidth(page.Get()); x += size) {
            random = random * 1664525 + 1013904223;
            page.Fill({x, y, x + size, y + size}, static_cast<uint8_t>(darkest + (random >> 8) % levelCount));
        }
    }
    PIX* soft = pixBlockconv(page.Get(), softness, softness);
    pixCopy(page.Get(), soft);
    pixDestroy(&soft);
}

TEST(Recognition, TakesNoTextOnRoughPaperForAPicture) {
    Tests::CDrawnPage page({1500, 1000});
    DrawGrain(page, 8, 150, 70, 3);
    page.Write(Story, 150, 250, 40);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
}

TEST(Recognition, ReadsNothingInTheGrainOfEmptyPaper) {
    for (const VObj::CString text : {"", "27"}) {
        SCOPED_TRACE(text);
        Tests::CDrawnPage page({1500, 1500});
        DrawGrain(page, 1, 220, 35, 1);
        page.Write(text, 730, 1350, 40);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), text);
        EXPECT_EQ(work.layout->root->children.size(), text.empty() ? 0u : 1u);
    }
}

/// On black-and-white scans a pale ground is grains, many more than the page has letters.
TEST(Recognition, ReadsBlackLettersAmongTheGrainsOfPaleGrounds) {
    Tests::CDrawnPage page({1500, 1000});
    uint32_t random = 1;
    for (int y = 0; y < 1000; ++y) {
        for (int x = 0; x < 1500; ++x) {
            random = random * 1664525 + 1013904223;
            if ((random >> 16) % 100 < 23) {
                page.Fill({x, y, x + 1, y + 1}, 0);
            }
        }
    }
    page.Write(Story, 150, 250);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Nobody in the village knew how to mend it, and"));
}

TEST(Recognition, DashesInLightInkStayBetweenTheirWords) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    page.Write("wheel - clock", 150, 700, 165);
    page.Scale(0.5f);  // blurs the edges
    page.Scale(2);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("wheel - clock"));
}

TEST(Recognition, FindsNothingOnPagesThatAreNearlyBlack) {
    Tests::CDrawnPage page({600, 600});
    page.Fill({0, 0, 330, 600}, 20);
    page.Fill({330, 0, 600, 600}, 40);
    for (int i = 0; i < 25; ++i) {
        const int x = 12 + 120 * (i % 5);
        const int y = 12 + 120 * (i / 5);
        page.Fill({x, y, x + 12, y + 12}, 0);
        page.Fill({x + 12, y, x + 24, y + 12}, 20);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "");
}

TEST(Recognition, ReadsBoldHeadings) {
    Tests::CDrawnPage page({500, 330});
    for (const int bold : {0, 1, 2, 3}) {
        for (const int tall : {0, 1, 2, 3}) {
            page.Write("BREAD", 50 + bold, 60 + tall);
        }
    }
    page.Scale(3);
    page.Write(Story, 150, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("BREAD\n") + Story);
}

TEST(Recognition, ReadsTitlesMuchLargerThanTheirText) {
    Tests::CDrawnPage page({375, 375});
    page.Write("NO WATER", 60, 67);
    page.Scale(4);
    page.Write(Story, 150, 348);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("NO WATER\n") + Story);
}

TEST(Recognition, ReadsTextsUnderStamps) {
    constexpr Kavari::CBlockColor blue{0xC04020};
    constexpr Kavari::CBlockColor gray{0x808080};
    for (const Kavari::CBlockColor ink : {blue, gray}) {
        SCOPED_TRACE(ink.value);
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 250);
        for (const int y : {215, 335, 455}) {
            page.Stamp({300, y, 900, y + 8}, ink);
        }
        for (const int x : {300, 500, 700, 892}) {
            page.Stamp({x, 223, x + 8, 455}, ink);
        }
        page.Write("Paid", 150, 800);
        if (ink == blue) {
            page.Color({150, 700, 400, 900}, ink);  // over nothing, so it is a text
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nPaid");
    }
}

TEST(Recognition, ReadsColoredWordsBelowMarkedOnes) {
    constexpr Kavari::CBlockColor yellow{0x00FFFF};
    constexpr Kavari::CBlockColor blue{0xC04020};
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("The summer came to an end", 150, 600);
    page.Write("A stranger knocked", 150, 645);
    page.Write("at the old door", 150, 690);
    page.Write("in the village", 150, 735);
    page.Scale(0.5f);  // blurs the edges
    page.Scale(2);
    page.Stamp({140, 560, 800, 612}, yellow);
    page.Color({140, 612, 900, 800}, blue);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("A stranger knocked\nat the old door\nin the village"));
}

TEST(Recognition, TakesThinPartsOfSoftLettersForNoStamp) {
    constexpr int32_t resolution = 240;
    constexpr int32_t blur = 2;
    Tests::CDrawnPage page({1500, 1000});
    for (const int bold : {0, 2, 4, 6}) {
        page.Write("Letters from the village", 150 + bold, 130);
        page.Write("Letters from the village", 150 + bold, 132);
    }
    page.Write(Story, 150, 250);
    PIX* blurred = pixBlockconv(page.Get(), blur, blur);
    pixCopy(page.Get(), blurred);
    pixDestroy(&blurred);
    CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), resolution);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("Letters from the village\n") + Story);
}

TEST(Recognition, KeepsThePaleLinesOfFormsWhoseLettersAreSoft) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (int y = 500; y <= 820; y += 80) {
        page.Fill({150, y, 754, y + 4}, 110);
        for (const int rim : {4, 0}) {
            if (y < 820) {
                page.Write("Water", 170 + rim, y + 55, rim > 0 ? 130 : 0);
            }
        }
    }
    for (const int x : {150, 500, 750}) {
        page.Fill({x, 500, x + 4, 824}, 110);
    }
    CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), 200);
    work.Analyze();
    work.Recognize();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    EXPECT_EQ(std::ssize(table->GetCells()), 8);
    EXPECT_EQ(work.GetText(), Story);
}

TEST(Recognition, ReadsHeadlinesWhoseInkSeemsColoredInPartsOnly) {
    constexpr Kavari::CBlockColor colored{0x0A0A5E};
    constexpr Kavari::CBlockColor lessColored{0x0A0A56};
    Tests::CDrawnPage page({350, 200});
    page.Write("HOUSE", 30, 50);
    page.Scale(2);
    page.Write("Four bedrooms\nand a long garden", 60, 200, 30);
    constexpr int size = 4;
    for (int y = 76; y < 104; y += size) {
        for (int x = 60 + y % (2 * size); x < 320; x += 2 * size) {
            page.Color({x, y, x + size, y + size}, lessColored);
        }
    }
    page.Color({0, 0, 700, 120}, colored);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "HOUSE\nFour bedrooms\nand a long garden");
}

TEST(Recognition, ReadsSigns) {
    for (const float times : {1.0f, 6.0f}) {
        SCOPED_TRACE(times);
        Tests::CDrawnPage page({500, 300});
        page.Write("EXIT", 200, 160);
        page.Scale(times);
        CWork work(page);
        EXPECT_FALSE(work.session->IsPageEmpty({}, {}, nullptr));
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), "EXIT");
    }
}

TEST(Recognition, ReadsLabelsThatStandSideways) {
    const VObj::CString label = "Printed for the old library of the village";
    // The text stands above the label, or right beside it.
    for (const auto& [turn, textPlace] : {std::pair(ETurn::Clockwise, VObj::CPoint{150, 150}),
                                          {ETurn::CounterClockwise, {150, 150}},
                                          {ETurn::Clockwise, {86, 800}}}) {
        SCOPED_TRACE(VObj::CString(turn == ETurn::Clockwise ? "upwards " : "downwards ") + std::to_string(textPlace.y));
        Tests::CDrawnPage page({1900, 1500});
        page.Write(label, 400, 60);
        page.Turn(turn == ETurn::Clockwise ? 3 : 1);
        page.Write(Story, textPlace.x, textPlace.y);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        const auto& blocks = work.layout->root->children;
        const auto sideways = std::ranges::find_if(blocks, [&](const VObj::CPtr<IBlock>& block) {
            const auto text = VObj::As<ITextBlock>(block);
            return text != nullptr && text->graphic.turn == turn;
        });
        ASSERT_NE(sideways, blocks.end());
        EXPECT_EQ(work.TextOf(**sideways), label);
        const auto chars = work.data->texts->GetRecognizedText((*sideways)->id)->chars;
        const int32_t length = chars.front().rect.top - chars.back().rect.top;
        EXPECT_GT(turn == ETurn::Clockwise ? length : -length, 500);
    }
}

/// As one tears off a notice.
TEST(Recognition, KeepsStripsWithNumbersOnTheirSide) {
    Tests::CDrawnPage page({1300, 1500});
    for (int i = 0; i < 10; ++i) {
        page.Write("02 99 47 13 85", 200, 150 + 110 * i);
        page.Fill({190, 190 + 110 * i, 640, 194 + 110 * i}, 0);
    }
    page.Turn(3);
    page.Write(Story, 150, 150);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CString text = work.GetText();
    EXPECT_TRUE(text.starts_with(Story)) << text;
    text.erase(0, VObj::CString(Story).size());
    for (const char* const number : {"\n", "02 99 47 13 85"}) {
        for (std::size_t at = text.find(number); at != VObj::CString::npos; at = text.find(number)) {
            text.erase(at, VObj::CString(number).size());
        }
    }
    EXPECT_EQ(text, "");  // each is read right, or a part of a picture
    EXPECT_GT(work.layout->root->children.size(), 1u);
}

TEST(Recognition, ReadsShortTextsOnTheirSide) {
    for (const int quarters : {1, 3}) {
        SCOPED_TRACE(quarters);
        Tests::CDrawnPage page({1000, 700});
        page.Write("Old tower\nMill Lane", 300, 300);
        page.Turn(quarters);
        CWork analysis(page);
        analysis.Analyze();
        CWork reading(page);  // as when somebody looks at the blocks first
        reading.layout = analysis.layout;
        reading.Recognize();
        EXPECT_EQ(reading.GetText(), "Old tower\nMill Lane");
    }
}

TEST(Recognition, ReadsPagesThatAreMostlyCovered) {
    Tests::CDrawnPage page({1500, 1900});
    page.Write(Story, 150, 150);
    page.Fill({100, 600, 1400, 1850}, 90);
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<IRasterPictureBlock>());
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);

    const auto excluded = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    excluded->SetRect({0, 560, 1499, 1900});
    const auto rest = VObj::CreateObject<ILayout>(u"DocumentProcessing.Layout");
    work.session->AnalyzePageLayout(excluded.Get(), work.params, *rest, nullptr);
    ASSERT_EQ(rest->root->children.size(), 1u);
    EXPECT_EQ(rest->root->children[0]->GetKind(), EBlockKind::Text);
}

TEST(Recognition, ReadsAPartThatIsAsWideAsThePage) {
    Tests::CDrawnPage page({1200, 900});
    page.Write("Above", 100, 100);
    page.Write("Between", 100, 450);
    CWork work(page);
    const auto part = VObj::CreateObject<IBlock>(u"DocumentProcessing.ContainerBlock");
    part->region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    part->region->SetRect({0, 300, 1200, 600});
    work.session->AnalyzeRegion(*part, work.params, *work.layout, nullptr);
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Between");
}

TEST(Recognition, ReadsWhatStandsBelowSignedLines) {
    Tests::CDrawnPage page({1200, 700});
    page.Write(Story, 150, 150);
    page.Fill({150, 550, 900, 553}, 0);
    page.Write("Signature of the owner", 150, 590);
    const auto getTop = [](int left) {  // of the stroke, which goes down into the letters
        return 522 + static_cast<int>(50 * std::sin((left - 200) / 12.0));
    };
    for (int left = 200; left < 550; left += 6) {
        const auto [top, bottom] = std::minmax({getTop(left), getTop(left + 6)});
        page.Stamp({left, top, left + 6, bottom + 6}, Kavari::CBlockColor{0xC04020});
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nSignature of the owner");
}

TEST(Recognition, TellsWhichWayUpPagesWithFewLettersStand) {
    const VObj::CString shortText = VObj::CString(Story).substr(0, 142);
    Tests::CDrawnPage letter({1500, 1000});
    letter.Write(shortText, 150, 250);
    // The lines of a large table outweigh its letters.
    Tests::CDrawnPage table({1500, 2000});
    table.Write(shortText, 100, 150);
    for (int y = 400; y <= 1900; y += 75) {
        table.Fill({100, y, 1404, y + 4}, 0);
        if (y < 1900) {
            table.Write("Apples       Green       Twelve", 120, y + 60);
        }
    }
    for (const int x : {100, 425, 750, 1075, 1400}) {
        table.Fill({x, 400, x + 4, 1904}, 0);
    }
    // A frame must not pass for the largest letter of a small text.
    Tests::CDrawnPage framed({1500, 1000});
    framed.Fill({50, 100, 1450, 900}, 0);
    framed.Fill({55, 105, 1445, 895}, 255);
    framed.Write(Story, 150, 250);
    framed.Scale(0.3f);
    for (const ETurn turn : {ETurn::None, ETurn::CounterClockwise, ETurn::UpsideDown, ETurn::Clockwise}) {
        for (Tests::CDrawnPage* const page : {&letter, &table, &framed}) {
            EXPECT_EQ(CWork(*page).session->DetectOrientation({}, {}, English(), nullptr), turn);
            page->Turn(1);
        }
    }
}

TEST(Recognition, TurnsNoPagesOfFigures) {
    for (const auto& [figures, resolution] : {std::pair("Paper 00000 00000 00000 00000", 240),
                                              {"Paper  00,000.00  00,000.00  00,000.00  00,000.00", 300}}) {
        SCOPED_TRACE(figures);
        Tests::CDrawnPage page({1500, 1600});
        uint32_t random = 1;
        for (int row = 0; row < 20; ++row) {
            VObj::CString line = figures;
            for (char& figure : line) {
                random = random * 1664525 + 1013904223;
                figure = figure == '0' ? static_cast<char>('0' + (random >> 8) % 10) : figure;
            }
            page.Write(line, 150, 150 + 65 * row);
        }
        CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), resolution);
        EXPECT_EQ(work.session->DetectOrientation({}, {}, English(), nullptr), ETurn::None);
    }
}

/// Reads, and takes all pages for ones that stand on their head, or whatever else it is told.
class CMistakenRecognizer final : public Tests::CBlindRecognizer {
public:
    explicit CMistakenRecognizer(const Ocr::COrientation& seen = {2, 0}, bool isInDoubt = false)
        : orientation(seen), isDoubtful(isInDoubt) {}
    uint32_t GetParamsId(const Recognizer::CRecognizerParams& params) override { return reader->GetParamsId(params); }
    VObj::COptional<Ocr::COrientation> DetectOrientation(const Ocr::CPreparedPixels&) override { return orientation; }
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels& page,
                                                      const VObj::CArray<VObj::CRect>& lines, uint32_t id, bool isCell,
                                                      const Ocr::CProgress& progress) override {
        auto text = reader->Read(page, lines, id, isCell, progress);
        for (TextLayout::CRecognizedChar& letter : text->chars) {
            letter.isDoubtful |= isDoubtful && letter.confidence > 0;  // no blank
        }
        return text;
    }

private:
    const Ocr::COrientation orientation;
    const bool isDoubtful;
    VObj::CPtr<Ocr::IRecognizerSession> reader = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
};

/// Finds a bullet of some size in each text.
class CBulletRecognizer final : public Tests::CBlindRecognizer {
public:
    explicit CBulletRecognizer(int32_t bulletSize) : size(bulletSize) {}
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels&,
                                                      const VObj::CArray<VObj::CRect>& lines, uint32_t, bool,
                                                      const Ocr::CProgress&) override {
        const VObj::CRect place{lines[0].left, lines[0].top, lines[0].left + size, lines[0].top + size};
        TextLayout::CRecognizedText text;
        text.AddLine(place);
        text.AddWord(u"English");
        text.AddChar(u"\u2022", {place, 90});
        return text;
    }

private:
    const int32_t size;
};

TEST(Recognition, TakesNoDustForTexts) {
    for (const auto& [size, text] : {std::pair{5, ""}, {12, "\u2022"}}) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 250);
        CWork work(page, VObj::Make<CBulletRecognizer>(size));
        const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {150, 250, 1200, 700});
        block->recognizerParams = English();
        work.layout->root->children = {block};
        work.Recognize();
        EXPECT_EQ(work.GetText(), text);
    }
}

TEST(Recognition, TurnsPagesOnlyIfTheyAreReadSo) {
    Tests::CDrawnPage receipt({600, 800});
    for (int row = 0; row < 8; ++row) {
        receipt.Write("TOTAL RM 18.06", 60, 100 + 80 * row);
    }
    for (const ETurn turn : {ETurn::None, ETurn::CounterClockwise, ETurn::UpsideDown, ETurn::Clockwise}) {
        for (const int32_t mistaken : {1, 2}) {
            CWork work(receipt, VObj::Make<CMistakenRecognizer>(Ocr::COrientation{mistaken, 0}));
            EXPECT_EQ(work.session->DetectOrientation({}, {}, English(), nullptr), turn);
        }
        receipt.Turn(1);
    }

    // Nobody looks at one whose source tells it, unless asked to after the page was analysed.
    ImageDocument::IDocumentCreationParams known;
    known.values.sourceTurn.Add({}, {}, ImageDocument::EPageTurn::None);
    const auto creator =
        VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator");
    CWork work(receipt);
    work.session = VObj::CreateObject<IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
                       ->CreateProcessingSession(creator->Create(receipt.MakeDocument()->GetImage(), &known).front(), 0,
                                                 nullptr, VObj::Make<CMistakenRecognizer>());
    work.Analyze();
    EXPECT_EQ(work.session->DetectOrientation({}, {}, English(), nullptr), ETurn::None);
}

TEST(Recognition, GuessesTheResolution) {
    const struct {
        VObj::CSize size;
        float scale;
        VObj::CInterval allowed;
        int32_t resolution;
    } cases[] = {
        {{2480, 3508}, 1, {40, 1200}, 300},  // A4
        {{2480, 3508}, 0.5, {40, 1200}, 150}, {{2480, 3508}, 1, {40, 200}, -1},
        {{1500, 900}, 1, {40, 1200}, 240},  // a cut: as if its letters were of 11 points
        {{1500, 900}, 2, {40, 1200}, 600},
    };
    for (const auto& [size, scale, allowed, resolution] : cases) {
        Tests::CDrawnPage page(size);
        page.Write(Story, 150, 250);
        page.Scale(scale);
        CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), 72);
        EXPECT_EQ(work.session->EvaluateImageOperation({}, {{}, true, allowed}, nullptr), resolution)
            << size.width << " x " << scale;
    }
}

TEST(Recognition, ReadsPagesOfAnySize) {
    // The recogniser takes no longer sides than 32767, so it gets half of this one.
    Tests::CDrawnPage wide({33000, 600});
    wide.Write(Story, 30000, 120);
    CWork work(wide);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
    EXPECT_GT(CoveredInk(wide, work), 0.9);

    // By the resolution that is told, this page is an inch wide and its letters are dust.
    Tests::CDrawnPage page({1500, 600});
    page.Write(Story, 150, 120);
    CWork mislabelled(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), 1500);
    mislabelled.Analyze();
    mislabelled.Recognize();
    EXPECT_EQ(mislabelled.GetText(), Story);

    // Letters as small as those on a screen are enlarged, and their places are still those of the page.
    page.Scale(0.3f);
    page.Turn(2);
    CWork screen(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), 96);
    EXPECT_EQ(screen.session->DetectOrientation({}, {}, English(), nullptr), ETurn::UpsideDown);
    screen.Analyze();
    screen.Recognize();
    EXPECT_EQ(screen.GetText(), Story);
    EXPECT_GT(CoveredInk(page, screen), 0.9);
}

TEST(Recognition, ReadsSheetsThatLieOnAWoodenTable) {
    Tests::CDrawnPage page({2400, 1800});
    for (int y = 0; y < 1800; y += 5) {
        for (int x = 0; x < 2400; x += 100) {
            const double grain = std::sin(y * 0.05 + x * 0.001) * std::sin(y * 0.017 + x * 0.002);
            page.Fill({x, y, x + 100, y + 5}, static_cast<uint8_t>(130 + 70 * grain));
        }
    }
    page.Fill({500, 400, 1750, 1250}, 240);
    page.Write(Story + VObj::CString("\n14.03.52 12:41"), 600, 550);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story + VObj::CString("\n14.03.52 12:41"));
}

/// Where a hole was punched, a scan has half of its edge, and that of the sheet is a row of small pieces. Letters have
/// marks that tell where to fold them.
TEST(Recognition, ReadsNothingInMarginsButNumbers) {
    Tests::CDrawnPage page({1900, 1500});
    page.Write(Story, 350, 400);
    page.Write("7", 250, 900);
    page.Write(Story, 350, 900);
    for (const int hole : {400, 1100}) {
        page.DrawRing({80, hole, 160, hole + 80}, 6);
        page.Fill({80, hole + 45, 160, hole + 80}, 255);
    }
    page.Fill({60, 625, 100, 628}, 0);
    page.Fill({60, 1005, 100, 1008}, 0);
    for (int y = 100; y < 1400; y += 14) {
        page.Fill({1820 + y % 3, y, 1826 + y % 3, y + 9}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\n7 " + Story);
}

/// A copy from a book shows the fold, the dark around the paper, and where the lines of the next page begin.
TEST(Recognition, ReadsNothingOfTheNextPage) {
    Tests::CDrawnPage page({1500, 1500});
    page.Write(Story, 150, 400);
    page.Write(Story, 150, 900);
    page.Write("7", 100, 1420);
    page.Fill({1420, 0, 1425, 1500}, 0);
    page.Fill({700, 20, 1400, 34}, 0);
    for (int y = 400; y < 1100; y += 60) {
        page.Write("t", 1485, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\n" + Story + "\n7");
    EXPECT_EQ(work.layout->root->children.size(), 3U);
}

TEST(Recognition, TellsTextsTablesAndPicturesApart) {
    Tests::CDrawnPage page({1500, 1900});
    page.Write(Story, 150, 150);
    // A table of three columns and three rows; the first row has only two cells.
    for (const int y : {600, 700, 800, 900}) {
        page.Fill({150, y, 1200, y + 4}, 0);
    }
    page.Fill({150, 600, 154, 904}, 0);
    page.Fill({500, 700, 504, 904}, 0);
    page.Fill({850, 600, 854, 904}, 0);
    page.Fill({1196, 600, 1200, 904}, 0);
    page.Write("Wide heading", 200, 665);
    page.Write("Price", 900, 665);
    page.Write("Apples", 180, 765);
    page.Write("Green", 530, 765);
    page.Write("Twelve", 900, 765);
    page.Write("Pears", 180, 865);
    page.Write("Yellow", 530, 865);
    page.Write("Seven", 900, 865);
    page.Fill({200, 1000, 800, 1300}, 90);
    page.Fill({380, 1060, 620, 1240}, 255);
    page.Write("Logo", 440, 1165);
    page.Write("Below the picture there is one more line.", 150, 1450);
    page.Write("It is the last one on the whole page.", 150, 1510);

    CWork work(page);
    work.Analyze();
    VObj::CArray<EBlockKind> kinds;
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        kinds.push_back(block->GetKind());
        EXPECT_FALSE(block->id.IsNull());
    }
    EXPECT_THAT(kinds, ElementsAre(EBlockKind::Text, EBlockKind::Table, EBlockKind::RasterPicture, EBlockKind::Text));

    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) +
                                  "\nBelow the picture there is one more line.\n"
                                  "It is the last one on the whole page.");
    const auto table = work.Find<ITableBlock>();
    VObj::CArray<VObj::CString> cells;
    for (const CTableCell& cell : table->GetCells()) {
        cells.push_back(work.TextOf(*cell.content));
    }
    EXPECT_THAT(cells, ElementsAre("Wide heading", "Price", "Apples", "Green", "Twelve", "Pears", "Yellow", "Seven"));
    EXPECT_EQ(VObj::As<TextLayout::ITextTable>(work.data->texts->FindElement(table->id))->GetGrid().cells.size(), 8u);

    // The same table again, now with its place known.
    work.session->AnalyzeTable(work.params, *table, nullptr);
    EXPECT_EQ(table->GetCells().size(), 8u);
    EXPECT_NEAR(table->GetColumnLine(1), 502, 3);

    // An excluded place has no blocks.
    const auto excluded = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    excluded->SetRect({100, 550, 1300, 1350});
    const auto rest = VObj::CreateObject<ILayout>(u"DocumentProcessing.Layout");
    work.session->AnalyzePageLayout(excluded.Get(), work.params, *rest, nullptr);
    EXPECT_EQ(rest->root->children.size(), 2u);
}

TEST(Recognition, KeepsPaleBoxesToTickOnTheirLine) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What do you want to order?", 150, 250);
    const auto writeBoxes = [&](std::initializer_list<const char*> names, int x, int y) {
        for (const char* const name : names) {
            page.Fill({x, y - 30, x + 36, y + 6}, 150);
            page.Fill({x + 3, y - 27, x + 33, y + 3}, 255);
            page.Write(name, x + 55, y);
            x += 200;
        }
    };
    writeBoxes({"Pears", "Bread", "Apples"}, 150, 450);
    page.WriteBefore("Who will carry it home?", 620, 650);  // two lines with boxes are no table either
    writeBoxes({"Brother", "Sister"}, 660, 650);
    page.WriteBefore("Is there a dog?", 460, 730);
    writeBoxes({"Never", "Often", "Always"}, 500, 730);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\u2610 Pears \u2610 Bread \u2610 Apples\n"
                                                  "Who will carry it home? \u2610 Brother \u2610 Sister\n"
                                                  "Is there a dog? \u2610 Never \u2610 Often \u2610 Always"));
}

TEST(Recognition, KeepsLargeBoxesWithThinFramesAndWornCorners) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What do you want to order?", 150, 250);
    int x = 150;
    for (const char* const name : {"Pears", "Bread", "Other"}) {
        page.Fill({x, 408, x + 48, 456}, 150);
        page.Fill({x + 2, 410, x + 46, 454}, 255);
        page.Fill({x, 408, x + 2, 410}, 255);
        page.Fill({x + 46, 454, x + 48, 456}, 255);
        page.Write(name, x + 67, 450);
        x += 240;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\u2610 Pears \u2610 Bread \u2610 Other"));
}

TEST(Recognition, KeepsBoxesThatLieAskew) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What do you want to order?", 150, 250);
    int y = 400;
    for (const char* const name : {"Pears", "Bread", "Other"}) {
        page.Fill({150, y - 40, 194, y + 2}, 0);
        page.Fill({153, y - 37, 191, y + 2}, 255);
        page.Fill({150, y, 172, y + 2}, 0);  // the lower side is one step deeper at the right
        page.Fill({172, y + 2, 194, y + 4}, 0);
        page.Write(name, 215, y);
        y += 80;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\u2610 Pears\n\u2610 Bread\n\u2610 Other"));
}

TEST(Recognition, KeepsBoxesThatTouchThoseBelow) {
    Tests::CDrawnPage page({1500, 1000});
    int y = 400;
    for (const char* const question : {"Do they like the pears?", "Do they like the bread?"}) {
        page.Write(question, 150, y);
        int x = y == 400 ? 700 : 703;  // they seldom stand exactly below each other
        for (const char* const answer : {"Yes", "Never"}) {
            page.Fill({x, y - 38, x + 48, y + 10}, 0);
            page.Fill({x + 3, y - 35, x + 45, y + 7}, 255);
            page.Write(answer, x + 68, y);
            x += 220;
        }
        y += 48;
    }
    CWork work(page);
    const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {140, 340, 1300, 470});
    block->recognizerParams = English();
    work.layout->root->children = {block};
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "Do they like the pears? \u2610 Yes \u2610 Never\n"
              "Do they like the bread? \u2610 Yes \u2610 Never");
}

/// The engine spreads the first letters of a text over the place of the box.
TEST(Recognition, KeepsAllLettersFarBehindBoxesWithWornCorners) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What do you want to order?", 150, 250);
    int y = 400;
    for (const char* const name : {"Screening", "Attempted", "Transportation", "Planned", "Other"}) {
        page.Fill({150, y - 32, 188, y + 6}, 0);
        page.Fill({153, y - 29, 185, y + 3}, 255);
        page.Fill({150, y - 32, 153, y - 29}, 255);
        page.Write(name, 260, y);
        y += 60;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\u2610 Screening\n\u2610 Attempted\n\u2610 Transportation\n"
                                                  "\u2610 Planned\n\u2610 Other"));
}

TEST(Recognition, KeepsBoxesWithShadowsOrThickSidesEmpty) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What do you want to order?", 150, 250);
    int y = 400;
    for (const char* const name : {"Screening", "Attempted", "Planned"}) {
        page.Fill({150, y - 32, 186, y + 4}, 0);
        page.Fill({152, y - 30, 188, y + 6}, 0);
        page.Fill({152, y - 30, 180, y - 2}, 255);
        page.Write(name, 220, y);
        y += 60;
    }
    page.Fill({150, y - 32, 188, y + 6}, 0);
    page.Fill({158, y - 24, 180, y - 2}, 255);
    page.Write("Other", 220, y);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("\u2610 Screening\n\u2610 Attempted\n\u2610 Planned\n\u2610 Other"));
}

/// Letters stay what they are, also where they stand alone.
TEST(Recognition, ReadsThinCirclesBeforeAnswers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What do you want to order?", 150, 250);
    int x = 150;
    for (const char* const name : {"Pears", "Bread", "Other"}) {
        page.DrawRing({x, 419, x + 36, 455}, 3);
        page.Write(name, x + 55, 450);
        x += 240;
    }
    page.DrawRing({400, 429, 416, 445}, 8);
    page.Write("O Romeo is a line of the play", 150, 700);
    page.WriteHeading("The story ends here, and it is encl", 150, 850);
    page.DrawRing({999, 824, 1027, 852}, 3);
    page.WriteHeading("sed", 1037, 850);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "What do you want to order?\n\u25EF Pears\n\u25C9 Bread\n\u25EF Other\nO Romeo is a line of the play\n"
              "The story ends here, and it is enclosed");
}

/// Those before other answers tell what they are.
TEST(Recognition, ReadsThinCirclesBehindAnswers) {
    Tests::CDrawnPage page({1500, 1000});
    page.DrawRing({150, 219, 186, 255}, 3);
    page.Write("Pears and apples", 205, 250);
    page.Write("Nothing at all", 150, 400);
    const int x = 150 + page.Measure("Nothing at all") + 20;
    page.DrawRing({x, 369, x + 36, 405}, 4);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "\u25EF Pears and apples\nNothing at all \u25EF");
}

/// The "V" for "vero" in an Italian one looks like a tick.
TEST(Recognition, KeepsTheLettersOfAnswersBesideEachOther) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What is the capital of Egypt?", 150, 250);
    page.Write("Is it true that Cairo is?", 150, 400);
    int x = 150 + page.Measure("Is it true that Cairo is?") + 40;
    for (const char* const letter : {"V", "F"}) {
        page.Fill({x, 360, x + 50, 410}, 0);
        page.Fill({x + 2, 362, x + 48, 408}, 255);
        page.Write(letter, x + 12, 400);
        x += 64;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Is it true that Cairo is? V F"));
}

/// As in tests that machines mark.
TEST(Recognition, KeepsFilledBoxesAndTheLettersInOthers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("What is the capital of Egypt?", 150, 250);
    int y = 350;
    const auto drawBox = [&](int light) {
        page.Fill({150, y - 40, 200, y + 10}, 0);
        page.Fill({152, y - 38, 198, y + 8}, light);
    };
    for (const char* const name : {"Caracas", "Cairo", "Conakry"}) {
        drawBox(y == 450 ? 0 : 255);
        page.Write(name, 220, y);
        y += 100;
    }
    page.Write("What is the capital of Ghana?", 150, y);
    for (const auto& [letter, name] : {std::pair("A", "Ankara"), std::pair("B", "Accra"), std::pair("5", "Kumasi")}) {
        y += 100;
        drawBox(255);
        page.Write(letter, 162, y);
        page.Write(name, 220, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("\u2610 Caracas\n\u2612 Cairo\n\u2610 Conakry"));
    EXPECT_THAT(work.GetText(), testing::EndsWith("A Ankara\nB Accra\n5 Kumasi"));
}

/// As links are in some prints, and what somebody has changed.
TEST(Recognition, ReadsWordsInFramesAndStruckOutOnes) {
    Tests::CDrawnPage page({1500, 1000});
    const auto write = [&](const std::string& before, const std::string& marked, const std::string& behind, int y) {
        const int left = 150 + page.Measure(before);
        const int right = left + page.Measure(marked);
        page.Write(before + marked + behind, 150, y);
        return std::pair(left, right);
    };
    page.Write("The clock on the church tower had stopped long ago.", 150, 200);
    int y = 260;
    for (const char* const number : {"four", "nine"}) {  // one frame touches the next
        const auto [left, right] =
            write("What the others say of it ", std::string("chapter ") + number, " tells at length.", y);
        for (const int line : {y - 42, y + 15}) {
            page.Fill({left - 4, line, right + 4, line + 3}, 60);
        }
        page.Fill({left - 4, y - 42, left - 1, y + 18}, 60);
        page.Fill({right + 1, y - 42, right + 4, y + 18}, 60);
        y += 60;
    }
    const auto [left, right] = write("Nobody in the village ", "still knew how", " to mend it, and so", y);
    page.Fill({left, y - 14, (left + right) / 2, y - 11}, 60);
    page.Fill({(left + right) / 2, y - 14, right, y - 11}, 170);  // paler than ink
    page.Write("the children learned to wait for the sun instead.", 150, y + 60);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "The clock on the church tower had stopped long ago.\n"
              "What the others say of it chapter four tells at length.\n"
              "What the others say of it chapter nine tells at length.\n"
              "Nobody in the village still knew how to mend it, and so\n"
              "the children learned to wait for the sun instead.");
    VObj::CUnicodeString struckOut;
    const auto text = work.data->texts->GetRecognizedText(work.Find<ITextBlock>()->id);
    for (const TextLayout::CRecognizedWord& word : text->words) {
        struckOut += word.look.isStruckOut ? text->text.substr(static_cast<std::size_t>(word.begin),
                                                               static_cast<std::size_t>(word.end - word.begin))
                                           : u"";
    }
    EXPECT_EQ(struckOut, u"stillknewhow");
}

TEST(Recognition, ReadsContentsWithFramesAroundTheirEntries) {
    Tests::CDrawnPage page({1500, 1100});
    page.Write(Story, 150, 150);
    int y = 600;
    for (const VObj::CString entry : {"1 The clock", "1.1 Wheels", "1.2 Chains", "1.3 Weights", "2 The tower"}) {
        const bool isChapter = entry[1] == ' ';
        const int left = isChapter ? 150 : 200;
        const int right = left + page.Measure(entry) + 6;
        DrawFrame(page, {left - 6, y - 36, right, y + 6});
        page.Write(entry, left, y);
        for (int x = right + 20; x < 1300 && !isChapter; x += 30) {
            page.Fill({x, y - 4, x + 4, y}, 0);
        }
        page.Write(std::to_string(y / 50), 1330, y);
        y += 60;
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
    EXPECT_FALSE(work.Find<ITableBlock>());
    for (const char* const entry : {"The clock", "Wheels", "Chains", "Weights", "The tower"}) {
        EXPECT_THAT(work.GetText(), testing::HasSubstr(entry));
    }
}

/// A scan leaves only pieces of thin lines, which stand as close to the letters as their own strokes.
TEST(Recognition, ReadsWordsInBrokenFrames) {
    Tests::CDrawnPage page({1500, 1300});
    page.Write(Story, 150, 150);
    VObj::CString expected;
    for (int number = 11; number < 23; ++number) {
        const int y = 50 * number + 50;
        const VObj::CString entry = "Link to page " + std::to_string(number);
        const int right = 203 + page.Measure(entry);
        const bool isFaint = number % 3 == 0;
        page.Fill({198, y - 38, 290, y - 36}, 0);
        page.Fill({isFaint ? 340 : 290, y - 38, right, y - 36}, 0);
        for (const int x : {198, right}) {
            page.Fill({x, y - 36, x + 2, isFaint ? y - 4 : y + 12}, 0);
        }
        page.Write(entry + ".", 204, y);
        expected += entry + ".\n";
    }
    page.Fill({198, 1162, 490, 1164}, 0);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText() + "\n", testing::HasSubstr(expected));
}

/// They touch each other, some of them only here and there, and nothing stands beside them.
TEST(Recognition, ReadsLinksInColoredBoxes) {
    constexpr Kavari::CBlockColor cyan{0xFFFF00};
    for (const int32_t step : {60, 72}) {
        SCOPED_TRACE(step);
        Tests::CDrawnPage page({1500, 1000});
        page.Write(Story, 150, 200);
        int32_t y = 700;
        for (const char* const link : {"Where the wheels were made", "Who wound the clock", "What it cost"}) {
            page.Write(link, 150, y);
            const int32_t right = 150 + page.Measure(link) + 8;
            for (const VObj::CRect& line :
                 {VObj::CRect{142, y - 44, right, y - 40}, VObj::CRect{142, y + 14, right, y + 18},
                  VObj::CRect{142, y - 40, 146, y + 14}, VObj::CRect{right - 4, y - 40, right, y + 14}}) {
                page.Stamp(line, cyan);
            }
            for (int32_t x = 160; x < right; x += 45) {
                page.Stamp({x, y + 18, x + 6, y + 20}, cyan);
            }
            y += step;
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(),
                  VObj::CString(Story) + "\nWhere the wheels were made\nWho wound the clock\nWhat it cost");
    }
}

/// The frame of each reaches over the one before it.
TEST(Recognition, ReadsAllLinesThatSlope) {
    Tests::CDrawnPage page({1500, 700});
    page.Write(Story, 150, 200);
    page.Skew(6);
    const auto image = page.MakeDocument()->GetImage(Image::EColorType::Gray);
    const auto recognizer = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
    const auto text =
        recognizer->Read({image->GetPixels()}, {{0, 0, 1500, 700}}, recognizer->GetParamsId(English()), false, {});
    ASSERT_TRUE(text);
    EXPECT_THAT(VObj::ToUtf8(text->text), testing::AllOf(testing::HasSubstr("had stopped long ago.\n"),
                                                         testing::HasSubstr("the church tower in the ")));
}

/// Where one is to cut, a row of dashes goes over free paper. Leaders, borders of tables and dirt are none.
TEST(Recognition, FindsDashedLinesToCutAlong) {
    for (const int begin : {150, 115}) {  // there may be a dash before the scissors
        Tests::CDrawnPage page({1500, 1700});
        const auto drawDashes = [&](int left, int right, int y, int width, int step) {
            for (int x = left; x < right; x += step) {
                page.Fill({x, y, x + width, y + 4}, 0);
            }
        };
        page.Write("Nobody in the village knew how to mend it, and\nso the children learned to wait for it", 150, 200);
        drawDashes(begin, 150, 400, 20, 35);
        drawDashes(220, 700, 400, 20, 34);
        drawDashes(764, 1350, 400, 20, 34);  // one is lost
        page.Fill({150, 388, 185, 416}, 0);  // scissors
        page.Write("Your name", 150, 600);
        drawDashes(420, 1350, 598, 5, 17);  // to write on
        page.Write("Bread", 150, 800);
        drawDashes(300, 940, 806, 5, 16);  // some are too pale, and all below the letters' feet
        drawDashes(1000, 1180, 806, 5, 16);
        page.Write("6.50", 1220, 800);
        for (int i = 0; i < 60; ++i) {  // dust in a fold
            const int x = 150 + i * 20 + i * i * 31 % 17;
            const int size = 3 + i * 7 % 9;
            page.Fill({x, 1000 + i * 13 % 7, x + size, 1003 + i * 13 % 7}, 0);
        }
        page.Write("The old clock on the wall had stopped long ago.", 150, 1200);
        page.Fill({0, 1690, 1500, 1696}, 0);  // the shadow of the paper's edge
        CWork work(page);
        work.Analyze();
        VObj::CArray<VObj::CRect> lines;
        for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
            if (block->GetKind() == EBlockKind::Separator) {
                lines.push_back(block->region->GetBoundingRect());
            }
        }
        ASSERT_EQ(lines.size(), 1u);
        EXPECT_NEAR(lines[0].top, 400, 5);
        EXPECT_NEAR(lines[0].left, begin, 5);
        EXPECT_NEAR(lines[0].right, 1340, 25);
    }
}

/// A line of dots may part two texts side by side: none of it is a letter.
TEST(Recognition, FindsDottedLinesBetweenTexts) {
    Tests::CDrawnPage page({1500, 1700});
    page.Write("Nobody in the village knew\nhow to mend it, and so the\nchildren learned to wait.", 100, 300);
    page.Write("The old clock on the wall\nhad stopped long ago, but\nthe bells rang at noon.", 850, 300);
    for (int y = 200; y < 1500; y += 9) {
        page.Fill({750, y, 754, y + (y % 90 < 45 ? 9 : 4)}, 0);  // some dots touch each other
    }
    CWork work(page);
    work.Analyze();
    int32_t textCount = 0;
    VObj::CArray<VObj::CRect> lines;
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        textCount += block->GetKind() == EBlockKind::Text ? 1 : 0;
        if (block->GetKind() == EBlockKind::Separator) {
            lines.push_back(block->region->GetBoundingRect());
        }
    }
    EXPECT_EQ(textCount, 2);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_NEAR(lines[0].top, 200, 5);
    EXPECT_NEAR(lines[0].bottom, 1500, 15);
}

/// Where all lines of a list have the same word, its slim letters stand below each other as dots do.
TEST(Recognition, TakesNoSlimLettersBelowEachOtherForLines) {
    Tests::CDrawnPage page({1500, 1700});
    const int begin = 100 + page.Measure("Wa");
    for (int y = 200; y < 1500; y += 60) {
        page.Write("Wa", 100, y);
        page.Fill({begin + 4, y - 28, begin + 8, y}, 0);
        page.Fill({begin + 14, y - 28, begin + 18, y}, 0);
        page.Write("s of brick or wood", begin + 22, y);
    }
    CWork work(page);
    work.Analyze();
    ASSERT_EQ(work.layout->root->children.size(), 1u);
    EXPECT_EQ(work.layout->root->children.front()->GetKind(), EBlockKind::Text);
}

/// Tills part receipts with dashes, which come close to the texts. Worn ones are broken, lost, or touch each other.
TEST(Recognition, FindsWornDashesOfReceipts) {
    Tests::CDrawnPage page({700, 900});
    page.Write("Bread and butter", 60, 200);
    for (int i = 0; i < 36; ++i) {
        const int x = 60 + i * 16;
        if (i % 9 != 4) {
            page.Fill({x, 216 + i / 18, x + (i % 5 == 1 ? 16 : i % 7 == 3 ? 4 : 11), 220 + i / 18}, 0);
        }
    }
    page.Write("Thank you and come again", 60, 252);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Bread and butter\nThank you and come again");
    EXPECT_EQ(std::ranges::count(work.layout->root->children, EBlockKind::Separator,
                                 [](const VObj::CPtr<IBlock>& block) { return block->GetKind(); }),
              1);
}

/// Whether there is a single line, as long as those of the tests below.
void ExpectOneLine(const Tests::CDrawnPage& page) {
    CWork work(page);
    work.Analyze();
    VObj::CArray<VObj::CRect> lines;
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        if (block->GetKind() == EBlockKind::Separator) {
            lines.push_back(block->region->GetBoundingRect());
        }
    }
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_LT(lines[0].left, 70);
    EXPECT_GT(lines[0].right, 600);
}

/// Of a worn line, one part looks drawn, and all of it dashed.
TEST(Recognition, FindsWornLinesOfReceiptsOnce) {
    Tests::CDrawnPage page({700, 900});
    page.Write("Bread and butter", 60, 200);
    page.Fill({60, 229, 380, 234}, 215);
    page.Fill({200, 230, 260, 233}, 0);
    for (int x = 60; x < 620; x += 16) {
        page.Fill({x, 230, x + 11, 233}, 0);
    }
    page.Write("Thank you and come again", 60, 290);
    ExpectOneLine(page);
}

/// They are thicker there.
TEST(Recognition, FindsWholeLinesBelowLettersThatTouchThem) {
    Tests::CDrawnPage page({1500, 900});
    page.Write("HALL MILL", 620, 200);
    page.Fill({60, 199, 1400, 202}, 215);
    for (int x = 60; x < 1400; x += 64) {
        page.Fill({x, 199, x + 62, 202}, 0);
    }
    page.Write("Thank you and come again", 60, 260);
    ExpectOneLine(page);
}

/// The tails of letters may reach into them, and those above a sum are short.
TEST(Recognition, FindsDashesOfReceiptsBesideLettersAndAboveSums) {
    Tests::CDrawnPage page({700, 900});
    const auto drawDashes = [&](int left, int y, int width, int step) {
        for (int x = left; x < 620; x += step) {
            page.Fill({x, y, x + width, y + 3}, 0);
        }
    };
    page.Write("The village shop", 60, 200);
    drawDashes(60, 205, 6, 10);
    page.Write("Bread and butter", 60, 246);
    drawDashes(400, 262, 14, 26);
    page.Write("Thank you and come again", 60, 300);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "The village shop\nBread and butter\nThank you and come again");
    EXPECT_EQ(std::ranges::count(work.layout->root->children, EBlockKind::Separator,
                                 [](const VObj::CPtr<IBlock>& block) { return block->GetKind(); }),
              2);
}

/// Somebody ticked the corner of a box, whose side is then as wide as a letter.
TEST(Recognition, ReadsTextsInTickedBoxesOnce) {
    Tests::CDrawnPage page({700, 900});
    page.Write("Bread and butter", 60, 200);
    page.Write("Thank you and come again", 60, 250);
    page.Fill({50, 300, 642, 303}, 0);
    page.Fill({50, 300, 53, 540}, 0);
    page.Fill({647, 300, 650, 560}, 0);
    page.Fill({50, 530, 642, 533}, 0);
    for (int i = 0; i < 30; ++i) {
        page.Fill({647 + i, 560 - i, 651 + i, 564 - i}, 0);
    }
    page.Write("The old clock on the wall", 80, 350);
    page.Write("had stopped long ago, but", 80, 410);
    page.Write("the bells rang at noon.", 80, 470);
    page.Write("Nobody knew how to mend it", 60, 610);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "Bread and butter\nThank you and come again\nThe old clock on the wall\nhad stopped long ago, "
              "but\nthe bells rang at noon.\nNobody knew how to mend it");
}

TEST(Recognition, ReadsTextsInDashedBoxes) {
    Tests::CDrawnPage page({1500, 1000});
    for (int x = 700; x < 1350; x += 12) {
        page.Fill({x, 150, x + 8, 153}, 0);
        page.Fill({x, 222, x + 8, 225}, 0);
    }
    for (int y = 162; y < 220; y += 12) {
        page.Fill({700, y, 703, y + 8}, 0);
        page.Fill({1349, y, 1352, y + 8}, 0);
    }
    page.Write("The clock had stopped", 730, 200);
    page.Write("Nobody in the village knew how to mend it, and\nso the children learned to wait for it", 150, 280);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "The clock had stopped\nNobody in the village knew how to mend it, and\nso the children learned to wait "
              "for it");
    EXPECT_EQ(std::ranges::count(work.layout->root->children, EBlockKind::Separator,
                                 [](const VObj::CPtr<IBlock>& block) { return block->GetKind(); }),
              2);
}

TEST(Recognition, KeepsTheBarBeforeAHeading) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({150, 140, 163, 206}, 0);
    page.Write("The old clock", 210, 185);
    page.Write("Nobody in the village knew how to mend it, and\nso the children learned to wait for it", 150, 255);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              "The old clock\nNobody in the village knew how to mend it, and\nso the children learned to wait for it");
    EXPECT_TRUE(work.Find<ISeparatorBlock>());
}

TEST(Recognition, FindsLinesOfFineDots) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("Why had the old clock on the wall stopped?", 150, 200);
    for (const int y : {300, 380, 460}) {
        for (int x = 150; x < 1350; x += 6) {
            page.Fill({x, y + x / 500, x + 1 + x / 6 % 2, y + x / 500 + 2}, 60);
        }
    }
    page.Write("Who in the village knew how to mend it?", 150, 560);
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(std::ranges::count(work.layout->root->children, EBlockKind::Separator,
                                 [](const VObj::CPtr<IBlock>& block) { return block->GetKind(); }),
              3);
}

/// As those around addresses, where the middle one has hardly any room beside it.
TEST(Recognition, FindsTheLinesOfThreeBoxesSideBySide) {
    Tests::CDrawnPage page({1700, 1000});
    for (const int x : {100, 600, 1100}) {
        page.Write("Nobody in the\nvillage knew", x + 30, 330);
        for (const int y : {250, 500}) {
            page.Fill({x, y, x + 490, y + 4}, 0);
        }
        page.Fill({x, 250, x + 4, 504}, 0);
        page.Fill({x + 486, 250, x + 490, 504}, 0);
    }
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(std::ranges::count_if(work.layout->root->children,
                                    [](const VObj::CPtr<IBlock>& block) {
                                        const VObj::CRect place = block->region->GetBoundingRect();
                                        return block->GetKind() == EBlockKind::Separator &&
                                               place.right - place.left > 400;
                                    }),
              6);
}

/// Black-and-white scans have thin lines in steps, from one row of pixels to the next and back when they were turned.
TEST(Recognition, FindsThinLinesWhole) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("The old clock on the wall had stopped long ago.", 150, 200);
    for (int x = 150; x < 1350; ++x) {
        page.Fill({x, 300 + x / 110 % 2, x + 1, 301 + x / 110 % 2}, 0);
    }
    page.Write("Nobody in the village knew how to mend it.", 150, 400);
    CWork work(page);
    work.Analyze();
    const auto line = work.Find<ISeparatorBlock>();
    ASSERT_TRUE(line);
    EXPECT_LT(line->region->GetBoundingRect().left, 160);
    EXPECT_GT(line->region->GetBoundingRect().right, 1340);
}

/// On grainy scans a part of a thin line may be nothing but dashes.
TEST(Recognition, FindsBrokenLinesOnce) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("The old clock on the wall had stopped long ago.", 150, 200);
    page.Fill({150, 300, 1350, 303}, 180);
    for (int x = 150; x < 1350; x += 20) {
        page.Fill({x, 300, x + (x < 400 ? 20 : 14), 303}, 60);
    }
    CWork work(page);
    work.Analyze();
    EXPECT_EQ(std::ranges::count(work.layout->root->children, EBlockKind::Separator,
                                 [](const VObj::CPtr<IBlock>& block) { return block->GetKind(); }),
              1);
}

TEST(Recognition, FindsNoLinesInHugeTitles) {
    Tests::CDrawnPage page({2400, 1000});
    constexpr int pen = 16;
    for (int x = 200; x < 2000; x += 250) {  // "EFEFEFEF"
        page.Fill({x, 300, x + pen, 500}, 0);
        page.Fill({x, 300, x + 170, 300 + pen}, 0);
        page.Fill({x, 390, x + 150, 390 + pen}, 0);
        if (x % 500 == 200) {
            page.Fill({x, 500 - pen, x + 170, 500}, 0);
        }
    }
    CWork work(page);
    work.Analyze();
    EXPECT_FALSE(work.Find<ISeparatorBlock>());
}

TEST(Recognition, LeavesLinesToSignToThemselves) {
    Tests::CDrawnPage page({1500, 1200});
    page.Write("The old clock on the wall had stopped long ago.\nNobody in the village knew how to mend it.", 150, 200);
    for (const int x : {150, 850}) {
        page.Fill({x, 600, x + 450, 603}, 0);
    }
    page.Write("George Baker\nEmployer", 150, 650);
    page.Write("Jane Summer\nGardener", 850, 650);
    CWork work(page);
    work.Analyze();
    const auto isLine = [](const VObj::CPtr<IBlock>& block) { return block->GetKind() == EBlockKind::Separator; };
    EXPECT_EQ(std::ranges::count_if(work.layout->root->children, isLine), 2);
    const auto names = work.Find<ITableBlock>();
    ASSERT_NE(names, nullptr);
    EXPECT_LT(names->GetRowLineKind(0, 0), 0);
    EXPECT_LT(names->GetRowLineKind(0, 1), 0);
}

TEST(Recognition, FindsWhatTheOptionsAskFor) {
    const auto writeBill = [](Tests::CDrawnPage& page) {
        page.Write("Milk\nBread\nApples\nButter", 150, 200);
        page.Write("1.15\n2.40\n1.97\n2.25", 650, 200);
        page.Write("Nobody in the village knew how to mend it, and so the\nchildren learned to wait for it", 150, 600);
        for (int i = 0; i < 4 * 13; ++i) {  // points that lead from one to the other
            const int x = 300 + 24 * (i % 13);
            const int y = 195 + 60 * (i / 13);
            page.Fill({x, y, x + 5, y + 5}, 0);
        }
    };
    const VObj::CString wordsInRows =
        "boat|wheel / harbour|clock / rope|village / lighthouse|tower / basket|summer / rain|door";
    const VObj::CString wordsInLines = "boat wheel harbour clock rope village lighthouse tower basket summer rain door";
    const auto writeWords = [](Tests::CDrawnPage& page) {
        page.Write("boat\nharbour\nrope\nlighthouse\nbasket\nrain", 150, 250);
        page.Write("wheel\nclock\nvillage\ntower\nsummer\ndoor", 900, 250);
    };
    const auto drawTable = [](Tests::CDrawnPage& page) {
        for (const VObj::CRect& cell :
             {VObj::CRect{150, 200, 503, 353}, {500, 200, 1003, 353}, {150, 350, 503, 503}, {500, 350, 1003, 503}}) {
            DrawFrame(page, cell);
        }
        page.Write("Fruit\nRoots", 180, 260);
        page.Write("Green\nYellow", 530, 260);
        page.Write("Milk", 180, 430);
        page.Write("White", 530, 430);
    };
    const auto drawPicture = [](Tests::CDrawnPage& page) {
        page.Fill({150, 500, 900, 900}, 170);
        for (int i = 0; i < 3000; ++i) {  // its grain
            const int x = 150 + i * 7919 % 740;
            const int y = 500 + i * 104729 % 390;
            page.Fill({x, y, x + 10, y + 10}, static_cast<uint8_t>(120 + i % 40));
        }
        page.Write("The old church tower", 250, 750);
        page.Write("Nobody in the village knew how to mend it", 150, 200);
    };
    const struct {
        std::function<void(Tests::CDrawnPage&)> draw;
        std::function<void(CAnalysisParams&)> choose;
        VObj::CString usual;
        VObj::CString chosen;
    } cases[] = {
        {writeWords, [](auto& params) { params.page.singleColumn = true; }, wordsInRows, wordsInLines},
        {writeWords, [](auto& params) { params.page.suppressTables = true; }, wordsInRows, wordsInLines},
        {writeWords, [](auto& params) { params.recognizer.textTypes = {Recognizer::TRecognizerTextType::Receipt}; },
         wordsInRows, wordsInLines},
        {writeBill, [](auto& params) { params.page.aggressiveTableDetection = true; },
         "Milk ............. 1.15 Bread ............. 2.40 Apples ............. 1.97 Butter ............. 2.25; Nobody "
         "in the village knew how to mend it, and so the children learned to wait for it",
         "Milk .......|1.15 / Bread .......|2.40 / Apples .......|1.97 / Butter .......|2.25; Nobody in the village "
         "knew how to mend it, and so the children learned to wait for it"},
        {writeWords, [](auto& params) { params.page.skipMainAnalysis = true; }, wordsInRows, ""},
        {drawTable, [](auto& params) { params.tables.singleLineTables = true; },
         "Fruit Roots|Green Yellow / Milk|White", "Fruit|Green / Roots|Yellow / Milk|White"},
        {[](auto& page) {
             page.Write("Number of pears", 820, 565);
             page.Turn(3);
             for (const VObj::CRect& cell :
                  {VObj::CRect{150, 200, 503, 703}, {500, 200, 603, 703}, {150, 700, 503, 903}, {500, 700, 603, 903}}) {
                 page.Fill({cell.left, cell.top, cell.right, cell.top + 3}, 0);
                 page.Fill({cell.left, cell.bottom - 3, cell.right, cell.bottom}, 0);
                 page.Fill({cell.left, cell.top, cell.left + 3, cell.bottom}, 0);
                 page.Fill({cell.right - 3, cell.top, cell.right, cell.bottom}, 0);
             }
             page.Write("Village", 180, 450);
             page.Write("Ashford", 180, 800);
             page.Write("12", 530, 800);
         },
         [](auto& params) { params.tables.detectCellsOrientation = true; }, "", "Village|Number of pears / Ashford|12"},
        {drawPicture, [](auto& params) { params.page.suppressTextOnPictures = false; },
         "Nobody in the village knew how to mend it; (picture)",
         "Nobody in the village knew how to mend it; (picture); The old church tower"},
        {drawPicture, [](auto& params) { params.page.mode = Lorvane::TPageAnalysisMode::TextExtraction; },
         "Nobody in the village knew how to mend it; (picture)",
         "Nobody in the village knew how to mend it; The old church tower"},
        {[](auto& page) { page.Write("48125\n70936\n22650", 230, 300); },
         [](auto& params) { params.page.mode = Lorvane::TPageAnalysisMode::TextExtraction; }, "48125 70936 22650",
         "48125 70936 22650"},
        {[](auto& page) {
             page.Write("Please send the bill by mail to my home\nPlease send the bill to the office", 230, 300);
             DrawFrame(page, {150, 270, 186, 306});
             DrawFrame(page, {150, 330, 186, 366});
             for (int i = 0; i < 20; ++i) {
                 page.Fill({158 + i, 275 + i, 162 + i, 279 + i}, 0);
                 page.Fill({178 - i, 275 + i, 182 - i, 279 + i}, 0);
             }
         },
         [](auto& params) { params.page.suppressCheckmarks = false; },
         "☒ Please send the bill by mail to my home ☐ Please send the bill to the office",
         "[x]; [ ]; Please send the bill by mail to my home Please send the bill to the office"},
        {[](auto& page) {  // two pages, the second with a number above and beside its text
             page.Write("Nobody in the village knew\nhow to mend it, and so the\nchildren learned to wait for", 100,
                        300);
             page.Write("When the summer came to an\nend, a stranger with a box\nknocked at the old door once", 800,
                        300);
             page.Write("13", 1350, 150);
         },
         [](auto& params) { params.page.suppressDoublePageModel = false; },
         "13; Nobody in the village knew how to mend it, and so the children learned to wait for; When the summer came "
         "to an end, a stranger with a box knocked at the old door once",
         "Nobody in the village knew how to mend it, and so the children learned to wait for; 13; When the summer came "
         "to an end, a stranger with a box knocked at the old door once"},
    };
    for (const auto& [draw, choose, usual, chosen] : cases) {
        SCOPED_TRACE(chosen);
        Tests::CDrawnPage page({1500, 1000});
        draw(page);
        for (const bool isChosen : {false, true}) {
            CWork work(page);
            if (isChosen) {
                choose(work.params);
            }
            work.Analyze();
            work.Recognize();
            if (isChosen || !usual.empty()) {  // what is misread may be misread in another way
                EXPECT_EQ(Describe(work), isChosen ? chosen : usual);
            }
        }
    }
}

TEST(Recognition, ReadsBlocksAsTheOptionsSay) {
    using enum Recognizer::TRecognizerFieldMarking;
    const auto fillIn = [](Tests::CDrawnPage& page) {
        int x = 175;
        for (const char letter : VObj::CString("OLD TOWER")) {
            page.Write(VObj::CString(1, letter), x, 250);
            x += 80;
        }
    };
    const VObj::CRect field{140, 180, 960, 280};
    const struct {
        const char* text;
        std::function<void(Tests::CDrawnPage&)> draw;
        VObj::CRect place;
        std::function<void(ITextBlock&)> choose;
        /// Whether one sees it without the options, too.
        bool isSeen = false;
    } cases[] = {
        {"Printed for the old library",
         [](auto& page) {
             page.Write("Printed for the old library", 300, 230);
             page.Turn(3);
             page.Write("The old clock on the\nwall had stopped long\nago. Nobody knew how\nto mend it.", 350, 250);
         },
         {180, 500, 260, 1250},
         [](auto& block) { block.textParams.detectOrientation = true; }},
        {"Printed for the old library of the small village school",
         [](auto& page) {
             page.Write("Printed for the old library\nof the small village school", 200, 430);
             page.Skew(8);
             page.Write(Story, 150, 800);
         },
         {100, 300, 1200, 650},
         [](auto& block) { block.textParams.skewCorrection = Kavari::TSkewCorrectionMode::Always; }},
        {"OLD TOWER",
         [&](auto& page) {
             DrawFrame(page, {150, 190, 953, 270});
             for (int x = 150; x <= 950; x += 80) {
                 page.Fill({x, 190, x + 3, 270}, 0);
             }
             fillIn(page);
         },
         field,
         [](auto& block) {
             block.recognizerParams.fieldMarking = PartitionedFrame;
             block.recognizerParams.cellsCount = 10;
         },
         true},
        {"OLD TOWER",
         [&](auto& page) {
             for (int x = 150; x < 950; x += 80) {
                 DrawFrame(page, {x, 190, x + 70, 270});
             }
             fillIn(page);
         },
         field, [](auto& block) { block.recognizerParams.fieldMarking = CharBoxSeries; }},
        {"OLD TOWER",
         [&](auto& page) {
             for (int x = 150; x <= 950; x += 80) {
                 page.Fill({x, 250, x + 3, 270}, 0);
             }
             page.Fill({150, 267, 953, 270}, 0);
             fillIn(page);
         },
         field, [](auto& block) { block.recognizerParams.fieldMarking = SimpleComb; }},
        {"80158", [](auto& page) { page.Write("8O158 SB", 200, 250); }, field,
         [](auto& block) { block.recognizerParams.textTypes = {Recognizer::TRecognizerTextType::Index}; }},
    };
    for (const auto& [text, draw, place, choose, isSeen] : cases) {
        Tests::CDrawnPage page({1500, 1000});
        draw(page);
        for (const bool isChosen : {false, true}) {
            CWork work(page);
            const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", place);
            block->recognizerParams = English();
            if (isChosen) {
                choose(*block);
            }
            work.layout->root->children = {block};
            work.Recognize();
            EXPECT_EQ(Describe(work) == text, isChosen || isSeen) << Describe(work);
            const VObj::CRect last = work.data->texts->GetRecognizedText(block->id)->chars.back().rect;
            EXPECT_TRUE(place.IncludesRect(last) || !isChosen);
        }
    }
}

TEST(Recognition, ReadsSheetsThatWereScannedAskew) {
    Tests::CDrawnPage page({2400, 1200});
    page.Write("The list of the baskets", 150, 240);
    const int rowHeight = 62;
    page.Fill({150, 258, 2250, 258 + rowHeight}, 215);
    VObj::CString wanted;
    for (int row = 0; row < 9; ++row) {
        const int y = 258 + row * rowHeight;
        page.Fill({150, y, 2252, y + 2}, 150);
        int x = 150;
        for (const char* const word : {"Basket", "Green", "Heavy", "Price"}) {
            page.Write(word, x + 8, y + 48);
            wanted += word + VObj::CString(x > 1600 ? "\n" : " ");
            x += 525;
        }
    }
    page.Fill({150, 258 + 9 * rowHeight, 2252, 260 + 9 * rowHeight}, 150);
    for (int x = 150; x <= 2250; x += 525) {
        page.Fill({x, 258, x + 2, 258 + 9 * rowHeight}, 150);
    }
    page.Write("Please bring them back", 150, 320 + 9 * rowHeight);
    page.Skew(1.5f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto table = work.Find<ITableBlock>();
    ASSERT_NE(table, nullptr);
    VObj::CString cells;
    for (const CTableCell& cell : table->GetCells()) {
        cells += work.TextOf(*cell.content) + (cell.place.right == 4 ? "\n" : " ");
    }
    EXPECT_EQ(cells, wanted);
}

/// However many lines it has, and however far apart these are.
TEST(Recognition, ReadsPagesInDoubleFrames) {
    Tests::CDrawnPage page({1500, 1300});
    for (const int32_t edge : {30, 50, 80}) {
        DrawFrame(page, {edge, edge, 1500 - edge, 1300 - edge});
    }
    page.WriteHeading("Harvest", 600, 250);
    page.Write(Story, 150, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_FALSE(work.Find<ITableBlock>());
    EXPECT_THAT(work.GetText(), testing::HasSubstr(Story));
}

TEST(Recognition, KeepsLinesToWriteOn) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped long ago.", 150, 150);
    page.Write("Name", 150, 240);
    page.Fill({280, 240, 980, 244}, 0);
    page.Write("Class", 1010, 240);
    page.Write("Nobody", 150, 330);
    page.Fill({315, 332, 535, 335}, 0);
    page.Write("in the village knew", 555, 330);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::ContainsRegex("\nName _{20,45} [^_]*\nNobody _{6,14} in the village knew$"));
}

/// They touch the letters, and a dark edge may lie around the whole sheet.
TEST(Recognition, ReadsWhatIsWrittenOnLinesWithinTheEdgeOfASheet) {
    Tests::CDrawnPage page({1700, 1300});
    DrawFrame(page, {3, 3, 1697, 1297});
    DrawFrame(page, {23, 23, 1677, 1277});
    page.Write(Story, 150, 200);
    page.Write("Expert told", 150, 800);
    page.Fill({400, 799, 1200, 802}, 0);
    page.Write("Jane Miller, Ashford", 430, 800);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Jane Miller, Ashford"));
}

TEST(Recognition, ReadsBlocksOneByOneAsWell) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    const auto creator =
        VObj::CreateObject<Ocr::IMultithreadRecognizerSessionCreator>(u"MultithreadRecognizerSessionCreator");
    for (const int threads : {1, 3}) {
        CWork work(page, creator->CreateSession(threads, false));
        const VObj::CRect places[] = {{100, 200, 1400, 325}, {100, 325, 1400, 445}, {100, 445, 1400, 580}};
        for (const VObj::CRect& place : places) {
            const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", place);
            block->recognizerParams = English();
            block->recognizerParams.languages.push_back({u"Also English", 0x0409, u"abc", {}});
            block->recognizerParams.flags.Add(Recognizer::TRecognizerFlag::SaveWordVariants);
            work.layout->root->children.push_back(block);
        }
        CCallback callback([](int) { return true; });
        work.Recognize(&callback);
        EXPECT_EQ(work.GetText(), Story);
        EXPECT_EQ(callback.last, 100);
        EXPECT_THAT(callback.tips, ElementsAre(ETip::TooManyBaseLanguages));
        EXPECT_EQ(work.Find<ITextBlock>()->text->status, Ocr::ERecognitionStatus::Recognized);
    }
}

/// Files may tell lower frames than their letters have, of one line or several.
TEST(Recognition, KeepsTheDotsAboveABlock) {
    for (const int32_t bottom : {262, 382}) {
        Tests::CDrawnPage page({1500, 500});
        page.Write(
            "His visit is in civil spirit with six pilgrims\nand a widow of the old miller who will be missed\n"
            "by all of his family in the hills",
            150, 250);
        CWork work(page);
        const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {140, 227, 1400, bottom});
        block->recognizerParams = English();
        work.layout->root->children.push_back(block);
        work.Recognize();
        const auto text = work.data->texts->GetRecognizedText(block->id);
        ASSERT_GT(text->chars.size(), 1U);
        EXPECT_LT(text->chars[1].rect.top, block->region->GetBoundingRect().top);
    }
}

/// To a model of lines that run downwards, English ones on their side are such.
TEST(Recognition, ReadsTextsThatRunDownwards) {
    const VObj::CString english =
        VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels")->GetFolder() + "/eng.traineddata";
    const Tests::CTestFolder folder;
    for (const char16_t* const name : {u"jpn.traineddata", u"jpn_vert.traineddata"}) {
        std::filesystem::create_symlink(english, VObj::ToUtf8(folder / name));
    }
    const Tests::CVariable models("TESSDATA_PREFIX", folder.Path());
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    page.Turn(1);
    CWork work(page);
    const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {350, 100, 850, 1450});
    block->recognizerParams.languages = {{u"Japanese", 0x0411, u"\u3042", {}}};
    block->direction = 1;
    block->textParams.detectOrientation = false;
    work.layout->root->children.push_back(block);
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
    EXPECT_GT(CoveredInk(page, work), 0.95);
}

TEST(Recognition, TellsWhenALanguageIsWrong) {
    constexpr const char* german =
        "Die alte Uhr an der Wand war seit langem stehen\n"
        "geblieben. Niemand im Dorf wusste sie zu heilen,\n"
        "und so lernten die Kinder, die Zeit vom Schatten\n"
        "des Kirchturms auf dem Platz abzulesen. Erst als\n"
        "der Sommer zu Ende ging, klopfte ein Fremder mit\n"
        "einem Kasten voll kleiner Messingteile an die Pforte,\n"
        "der sich wortlos auf einen Stuhl setzte und den\n"
        "ganzen Abend zwischen seinen Werkzeugen suchte.";
    const auto getTips = [](const char* text, const Recognizer::CRecognizerParams& languages) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write(text, 150, 250);
        page.Scale(0.3f);  // what is in no doubt needs no tip
        CWork work(page);
        work.params.recognizer = languages;
        work.Analyze();
        CCallback callback([](int) { return true; });
        work.Recognize(&callback);
        return callback.tips;
    };
    EXPECT_THAT(getTips(Story, English()), IsEmpty());
    EXPECT_THAT(getTips(german, English()), ElementsAre(ETip::WrongLanguage));
    Recognizer::CRecognizerParams detected = English();
    detected.languages.push_back({u"Also English", 0x0409, u"abc", {}});
    detected.flags.Add(Recognizer::TRecognizerFlag::DetectLanguage);
    EXPECT_THAT(getTips(german, detected),
                ElementsAre(ETip::TooManyBaseLanguagesForDetection, ETip::LanguageUncertain));
}

/// Which may leave more English words than signs, as Chinese manuals do.
TEST(Recognition, TellsWhenAScriptIsWrong) {
    using enum Kavari::TTextGraphicsType;
    const struct {
        Kavari::TTextGraphicsType script;
        VObj::COptional<int32_t> quarters;  // unknown where bad scans look like anything
        bool isDoubtful = true;
        VObj::CArray<ETip> tips;
    } cases[] = {{Chinese, 0, true, {ETip::WrongLanguage}},
                 {Chinese, {}, true, {}},
                 {Chinese, 0, false, {}},
                 {Latin, 0, true, {}}};
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    for (const auto& [script, quarters, isDoubtful, tips] : cases) {
        CWork work(page, VObj::Make<CMistakenRecognizer>(Ocr::COrientation{quarters, -1, static_cast<int32_t>(script)},
                                                         isDoubtful));
        work.Analyze();
        CCallback callback([](int) { return true; });
        work.Recognize(&callback);
        EXPECT_EQ(callback.tips, tips);
    }
}

TEST(Recognition, TellsWhenLettersAreTooSmall) {
    for (const auto& [scale, tips] : {std::pair{0.5f, VObj::CArray<ETip>{}}, {0.17f, {ETip::ResolutionTooLow}}}) {
        Tests::CDrawnPage small({1500, 1000});
        small.Write(Story, 150, 250);
        small.Scale(scale);
        CWork work(small);
        work.Analyze();
        CCallback callback([](int) { return true; });
        work.Recognize(&callback);
        EXPECT_EQ(callback.tips, tips);
    }
}

/// As when somebody makes a table a text.
TEST(Recognition, ReadsABlockWithLinesThatCross) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    for (int y = 202; y < 600; y += 60) {
        page.Fill({110, y, 1390, y + 3}, 0);
    }
    for (const int x : {110, 1387}) {
        page.Fill({x, 202, x + 3, 565}, 0);
    }
    CWork work(page);
    const auto block = MakeBlock<ITextBlock>(u"DocumentProcessing.TextBlock", {100, 190, 1400, 580});
    block->recognizerParams = English();
    work.layout->root->children.push_back(block);
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
}

TEST(Recognition, StopsWhenAsked) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 250);
    CWork work(page);
    CCallback refusing([](int) { return false; });
    work.Analyze(&refusing);
    EXPECT_TRUE(work.layout->root->children.empty());
    work.Analyze();
    ASSERT_FALSE(work.layout->root->children.empty());

    struct CHostError {};
    CCallback throwing([](int call) { return call < 4 ? true : throw CHostError(); });
    EXPECT_THROW(work.Recognize(&throwing), CHostError);
    CCallback stopping([](int call) { return call < 4; });
    work.Recognize(&stopping);
    EXPECT_EQ(stopping.calls, 4);  // it is not asked again
    EXPECT_TRUE(work.data->texts->GetElements().empty());
    EXPECT_EQ(work.Find<ITextBlock>()->text->status, Ocr::ERecognitionStatus::NotRecognized);

    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
}

TEST(Recognition, FindsBarcodes) {
    Tests::CDrawnPage page({1500, 1300});
    page.Write(Story, 150, 150);
    page.DrawCode39("*KV7A*", 300, 700);
    CWork work(page);
    Barcodes::CBarcodeParameters params;
    work.session->DetectBarcodes(nullptr, {}, params, *work.layout, work.data.Get(), nullptr);
    const auto barcode = work.Find<IBarcodeBlock>();
    ASSERT_TRUE(barcode);
    EXPECT_EQ(work.layout->root->children.size(), 1u);
    EXPECT_EQ(barcode->kind, Barcodes::TBarcodeKind::Code39);
    EXPECT_EQ(VObj::As<TextLayout::ITextBarcode>(work.data->texts->FindElement(barcode->id))->GetText(), u"KV7A");

    page.Scale(2);
    CWork large(page);
    large.session->DetectBarcodes(nullptr, {}, params, *large.layout, nullptr, nullptr);
    EXPECT_TRUE(large.Find<IBarcodeBlock>());

    // The bytes 00, 9F and FF as a Data Matrix code, close to a text.
    constexpr uint32_t rows[] = {0xAAA, 0xE29, 0xD98, 0xB01, 0x908, 0xE63, 0x9F0, 0xC3F, 0x90A, 0x98D, 0xCE2, 0xFFF};
    Tests::CDrawnPage matrix({500, 500});
    for (int y = 0; y < 12; ++y) {
        for (int x = 0; x < 12; ++x) {
            matrix.Fill({100 + 15 * x, 100 + 15 * y, 115 + 15 * x, 115 + 15 * y}, rows[y] >> (11 - x) & 1U ? 0 : 255);
        }
    }
    matrix.Write("12 Mill Lane", 290, 180);
    CWork bytes(matrix);
    params.encodeBinaryDataAsText = true;
    bytes.session->DetectBarcodes(nullptr, {}, params, *bytes.layout, bytes.data.Get(), nullptr);
    ASSERT_TRUE(bytes.Find<IBarcodeBlock>());
    EXPECT_LE(bytes.Find<IBarcodeBlock>()->region->GetBoundingRect().right, 290);
    EXPECT_EQ(VObj::As<TextLayout::ITextBarcode>(bytes.data->texts->GetElements().front())->GetText(), u"009FFF");

    params.kinds = {Barcodes::TBarcodeKind::QRCode};
    const auto others = VObj::CreateObject<ILayout>(u"DocumentProcessing.Layout");
    work.session->DetectBarcodes(nullptr, {}, params, *others, nullptr, nullptr);
    EXPECT_TRUE(others->root->children.empty());
}

TEST(Recognition, KnowsEmptyAndDoublePages) {
    const Tests::CDrawnPage tiny({1, 900});
    CWork speck(tiny);
    EXPECT_TRUE(speck.session->IsPageEmpty({}, {}, nullptr));
    speck.Analyze();
    EXPECT_TRUE(speck.layout->root->children.empty());

    const Tests::CDrawnPage empty({1200, 900});
    CWork nothing(empty);
    EXPECT_TRUE(nothing.session->IsPageEmpty({}, {}, nullptr));
    EXPECT_FALSE(nothing.session->DetectOrientation({}, {}, English(), nullptr));
    CCallback callback([](int) { return true; });
    nothing.Analyze(&callback);
    EXPECT_THAT(callback.tips, ElementsAre(ETip::NoBlocksToRecognize));
    nothing.Recognize();

    Tests::CDrawnPage page({2800, 1100});
    page.Write(Story, 150, 250);
    page.Write(Story, 1550, 250);
    for (const int quarters : {0, 1}) {
        CWork work(page);
        EXPECT_FALSE(work.session->IsPageEmpty({}, {}, nullptr));
        Lorvane::CEmptyPageDetectionParams limits;
        limits.maxBlackPercentage = 50;
        EXPECT_TRUE(work.session->IsPageEmpty({}, limits, nullptr));
        limits.maxAlphabetLetters = 20;
        EXPECT_FALSE(work.session->IsPageEmpty({}, limits, nullptr));

        const auto split = work.session->DetectDoublePageSplit({}, {}, std::nullopt, nullptr);
        ASSERT_TRUE(split);
        const auto [first, second] = work.session->SplitDoublePageImage(*split, nullptr);
        const int border = quarters == 0 ? first.right : first.bottom;
        EXPECT_GT(border, 1200);
        EXPECT_LT(border, 1550);
        EXPECT_EQ(work.session->IsSplitOrderCorrect(std::nullopt, {}, split->direction, nullptr), true);
        EXPECT_EQ(quarters == 0 ? second.left : second.top, border);
        page.Turn(1);
    }
}

TEST(Recognition, KnowsParametersAgain) {
    const auto session = VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession");
    Recognizer::CRecognizerParams params = English();
    const uint32_t id = session->GetParamsId(params);
    params.languages.push_back({u"Klingon", 0x0200, u"abc", {}});
    EXPECT_NE(session->GetParamsId(params), id);
    EXPECT_EQ(session->GetParamsId(English()), id);

    Tests::CDrawnPage page({60, 60});
    page.Write("B", 10, 45);
    const auto image = page.MakeDocument()->GetImage();
    const auto candidates = session->ReadCharacter(*image, 300, id);
    const auto best = std::ranges::max_element(candidates, {}, &Ocr::CCharacterCandidate::weight);
    ASSERT_NE(best, candidates.end());
    EXPECT_EQ(best->code, U'B');

    EXPECT_RAISES(session->ReadCharacter(*image, 300, session->GetParamsId(params)),
                  VObj::ERR_RECOGNIZER_UNKNOWN_LANGUAGE);
    params.languages = {{u"Tibetan", 0x0451, u"abc", {}}};
    EXPECT_RAISES(session->ReadCharacter(*image, 300, session->GetParamsId(params)), VObj::ERR_RECOGNIZER_NO_MODEL);
    params.languages = {};
    EXPECT_RAISES(session->ReadCharacter(*image, 300, session->GetParamsId(params)), VObj::ERR_RECOGNIZER_NO_LANGUAGE);
}

TEST(Recognition, FollowsScripts) {
    const auto scripts = VObj::CreateObject<IParamsScriptInterpreter>(u"DocumentProcessing.ParamsScriptInterpreter");
    Tests::CDrawnPage page({500, 300});
    page.Write("BOSSY", 200, 160);
    CWork work(page);
    scripts->Run(u"\r\n tessedit_char_whitelist \t BIOS\r\nlanguage_model_penalty_case 0.2", work.params.recognizer);
    const Recognizer::CRecognizerParams followed = work.params.recognizer;
    EXPECT_EQ(followed.variables.size(), 2u);

    for (const auto& [script, number] : {std::pair{u"invert_threshold 0\n\nspeed 1", "Line 3"},
                                         {u"invert_threshold high", "Line 1"},
                                         {u"tessedit_write_params_to_file /tmp/variables", "Line 1"},
                                         {u"textord_show_blobs 1", "Line 1"}}) {
        EXPECT_RAISES(scripts->Run(script, work.params.recognizer), VObj::ERR_PARAMS_SCRIPT_LINE);
        try {
            scripts->Run(script, work.params.recognizer);
        } catch (const VObj::CException& raised) {
            EXPECT_THAT(raised.what(), testing::StartsWith(number));
        }
    }
    EXPECT_EQ(work.params.recognizer, followed);

    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::MatchesRegex("[BIOS]+"));
    scripts->Run(u"", work.params.recognizer);
    EXPECT_EQ(work.params.recognizer, English());
}

}  // namespace
}  // namespace DocumentProcessing
