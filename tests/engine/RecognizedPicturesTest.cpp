#include "engine/ReadPages.h"
#include "support/BlindRecognizer.h"

#include <cmath>
#include <functional>
#include <numbers>

namespace DocumentProcessing {
namespace {

/// Whether a page is read as some texts and a picture that covers a place.
void ExpectPicture(const Tests::CDrawnPage& page, const VObj::CString& texts, const VObj::CRect& place) {
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), texts);
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    EXPECT_TRUE(picture->region->GetBoundingRect().IncludesRect(place));
}

TEST(RecognizedPictures, TakesNothingThatShowsThroughForADrawing) {
    constexpr uint8_t light = 120;
    Tests::CDrawnPage page({1700, 1000});
    page.Write(Story, 400, 290, light);
    PIX* blurred = pixBlockconv(page.Get(), 4, 4);
    pixCopy(page.Get(), blurred);
    pixDestroy(&blurred);
    page.Write(Story, 150, 250);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
    EXPECT_THAT(work.GetText(), testing::HasSubstr("The old clock on the wall had stopped long ago."));
}

TEST(RecognizedPictures, ReadsTitlesInsideDrawings) {
    for (const VObj::CString title : {"", "GARDEN TREES"}) {
        SCOPED_TRACE(title);
        Tests::CDrawnPage page({900, 700});
        page.Write(title, 300, 350);
        for (int i = 0; i < 2000; ++i) {  // an oval
            const double angle = i / 1000.0 * std::numbers::pi;
            const int x = 430 + static_cast<int>(220 * std::cos(angle));
            const int y = 340 + static_cast<int>(110 * std::sin(angle));
            page.Fill({x, y, x + 6, y + 6}, 0);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), title);
    }
}

TEST(RecognizedPictures, TakesDrawingsOfAFewStrokesForNoLetters) {
    using CDraw = std::function<void(Tests::CDrawnPage&)>;
    const std::pair<const char*, CDraw> drawings[] = {
        {"waves",
         [](Tests::CDrawnPage& page) {
             for (int x = 300; x < 1240; ++x) {
                 const int y = 250 + static_cast<int>(30 * std::sin(x / 15.0));
                 page.Fill({x, y, x + 6, y + 6}, 0);
             }
         }},
        {"a way with its stops", [](Tests::CDrawnPage& page) {
             page.Fill({310, 225, 1190, 233}, 0);
             int x = 300;
             for (const char* const stop : {"Mill", "Weir", "Abbey", "Locks"}) {
                 page.Fill({x, 215, x + 28, 243}, 255);
                 page.DrawRing({x, 215, x + 28, 243}, 5);
                 page.Write(stop, x - 25, 290);
                 x += 290;
             }
         }}};
    for (const auto& [name, drawing] : drawings) {
        SCOPED_TRACE(name);
        Tests::CDrawnPage page({1500, 1000});
        drawing(page);
        page.Write(Story, 150, 450);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
        EXPECT_TRUE(work.Find<IRasterPictureBlock>());
    }
}

TEST(RecognizedPictures, KeepsTheSignOfALogoApartFromItsName) {
    Tests::CDrawnPage page({1500, 1000});
    page.WriteHeading("Garden Trees", 275, 225);
    page.DrawRing({150, 150, 250, 250}, 12);
    for (int i = 0; i < 60; ++i) {  // a tick
        const int y = i < 20 ? 195 + i : 235 - i;
        page.Fill({170 + i, y, 182 + i, y + 12}, 0);
    }
    page.Write(Story, 150, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("Garden Trees\n") + Story);
    const auto sign = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(sign);
    EXPECT_LT(sign->region->GetBoundingRect().right, 275);
}

TEST(RecognizedPictures, KeepsASignWhoseLineRunsBetweenTheTextsBesideIt) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({150, 130, 290, 270}, 160);
    page.DrawRing({170, 150, 270, 250}, 12);
    page.Fill({290, 198, 900, 201}, 90);
    page.Write("Publication of all public notices", 320, 180);
    page.Write("Notices and formalities for everyone", 320, 240);
    page.Write(Story, 150, 450);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(),
              VObj::CString("Publication of all public notices\nNotices and formalities for everyone\n") + Story);
    const auto sign = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(sign);
    EXPECT_TRUE(sign->region->GetBoundingRect().IncludesRect({155, 135, 285, 265}));
    EXPECT_LT(sign->region->GetBoundingRect().right, 320);
}

TEST(RecognizedPictures, KeepsWhatIsWrittenInASealOutOfTheLinesBesideIt) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("The old clock on the wall had stopped, and nobody in\nthe village knew how to mend it.", 150, 150);
    page.DrawRing({600, 500, 860, 760}, 130);
    page.Write("TOWN", 685, 620, 255);
    page.Write("HALL", 690, 670, 255);
    page.Write("Anna Brown", 200, 620);
    page.Write("Mayor", 230, 670);
    page.Write("Certificate no. 17", 1000, 620);
    page.Write("Valid until April", 1010, 670);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto text = work.GetText();
    EXPECT_TRUE(work.Find<IRasterPictureBlock>());
    EXPECT_EQ(text.find("HALL"), text.npos) << text;
    EXPECT_NE(text.find("Certificate no. 17"), text.npos) << text;
}

TEST(RecognizedPictures, KeepsSealsWithTheSmallPrintBesideThem) {
    Tests::CDrawnPage page({1500, 1000});
    page.DrawRing({400, 130, 540, 270}, 12);
    page.DrawRing({440, 170, 500, 230}, 12);
    for (int x = 250; x < 396; x += 12) {
        for (const int y : {180, 200}) {
            page.Fill({x, y, x + 2, y + 9}, 0);
            page.Fill({x, y, x + 8, y + 2}, 0);
        }
    }
    page.Write(Story, 150, 450);
    CWork work(page);
    work.Analyze();
    const auto seal = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(seal);
    EXPECT_TRUE(seal->region->GetBoundingRect().IncludesRect({250, 135, 535, 265}));
}

TEST(RecognizedPictures, KeepsSolidSignsWithTheLettersDrawnCloseToThem) {
    Tests::CDrawnPage page({1500, 1000});
    for (const VObj::CPoint& corner : {VObj::CPoint{150, 130}, {208, 130}, {150, 210}, {208, 210}}) {
        for (int i = 0; i < 50; ++i) {  // a side of a box that one sees from above
            page.Fill({corner.x + i, corner.y + i / 4, corner.x + i + 1, corner.y + i / 4 + 60}, 0);
        }
    }
    page.WriteHeading("Boxes", 268, 225, 0, 20);
    page.WriteHeading("Best", 290, 162, 0, 20);  // close to the other word alone
    page.Write(Story, 150, 450);
    ExpectPicture(page, Story, {152, 110, 430, 270});
}

TEST(RecognizedPictures, KeepsSignsWithTheNamesThatWereMadeForThem) {
    const std::pair<const char*, std::function<VObj::CRect(Tests::CDrawnPage&)>> logos[] = {
        {"alone and as close as a letter",
         [](Tests::CDrawnPage& page) {
             page.Fill({150, 130, 290, 270}, 160);
             page.DrawRing({170, 150, 270, 250}, 12);
             page.Write("TREES", 296, 212);
             return VObj::CRect{155, 135, 296 + page.Measure("TREE"), 265};
         }},
        {"printed in colour",
         [](Tests::CDrawnPage& page) {
             page.DrawRing({300, 130, 400, 230}, 16);
             page.Write("Garden Trees", 230, 272);
             const VObj::CRect logo{230, 130, 230 + page.Measure("Garden Trees"), 275};
             page.Color(logo, Kavari::CBlockColor::FromChannels(40, 60, 200));
             return VObj::CRect{235, 135, logo.right - 10, 270};
         }},
    };
    for (const auto& [name, draw] : logos) {
        SCOPED_TRACE(name);
        Tests::CDrawnPage page({1500, 1000});
        const VObj::CRect logo = draw(page);
        page.Write(Story, 150, 450);
        ExpectPicture(page, Story, logo);
    }
}

TEST(RecognizedPictures, KeepsThePalePointsAroundSigns) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({400, 170, 540, 250}, 110);
    page.Fill({430, 190, 510, 230}, 230);
    for (const VObj::CPoint& point :
         {VObj::CPoint{500, 135}, {540, 145}, {565, 175}, {574, 210}, {560, 250}, {530, 275}}) {
        page.Fill({point.x, point.y, point.x + 12, point.y + 12}, 190);
    }
    page.Write(Story, 150, 450);
    ExpectPicture(page, Story, {402, 140, 580, 282});
}

TEST(RecognizedPictures, KeepsPaleSignsBehindTheNameOfALogo) {
    Tests::CDrawnPage page({1500, 1000});
    for (int x = 300; x < 540; ++x) {
        const int height = 20 + std::abs(x % 120 - 60);
        page.Fill({x, 220 - height, x + 1, 220 + height}, 160 + x % 60);
    }
    page.Write("Harbour", 340, 230);
    page.Write(Story, 150, 450);
    ExpectPicture(page, Story, {310, 150, 530, 290});
}

TEST(RecognizedPictures, KeepsSmallDarkSigns) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 200);
    page.Fill({150, 700, 350, 745}, 40);
    for (int x = 165; x < 330; x += 34) {
        page.Fill({x, 710, x + 26, 736}, 230);  // a box in a box
        page.Fill({x + 4, 714, x + 22, 732}, 40);
        page.Fill({x + 8, 718, x + 18, 728}, 230);
    }
    ExpectPicture(page, Story, {160, 710, 340, 735});
}

TEST(RecognizedPictures, KeepsStampsWholeBesideTheSumsOfATable) {
    Tests::CDrawnPage page({1500, 1000});
    int y = 200;
    for (const char* const name : {"Work", "Door", "Frame"}) {
        page.Write(name, 170, y);
        page.Write("Piece", 670, y);
        page.Write("40.25", 920, y);
        page.Fill({150, y + 25, 1252, y + 28}, 0);
        y += 80;
    }
    page.Fill({150, 145, 1252, 148}, 0);
    for (const int x : {150, 650, 900, 1250}) {
        page.Fill({x, 145, x + 3, 388}, 0);
    }
    page.Write("Net", 670, 430);
    page.Write("120.75", 920, 430);
    page.DrawRing({200, 405, 500, 530}, 8);
    page.DrawRing({240, 430, 460, 505}, 8);
    ExpectPicture(page, "Net 120.75", {200, 405, 500, 530});
}

TEST(RecognizedPictures, KeepsSignsThatLookLikeLetters) {
    using CDraw = std::function<void(Tests::CDrawnPage&)>;
    const std::pair<const char*, CDraw> signs[] = {{"a temple",
                                                    [](Tests::CDrawnPage& page) {
                                                        for (int i = 0; i < 40; ++i) {
                                                            page.Fill({200 - 2 * i, 120 + i, 200 + 2 * i, 121 + i}, 0);
                                                        }
                                                        for (const int x : {130, 165, 215, 250}) {
                                                            page.Fill({x, 175, x + 24, 245}, 0);
                                                        }
                                                        page.Fill({120, 255, 280, 275}, 0);
                                                    }},
                                                   {"two gates on a square", [](Tests::CDrawnPage& page) {
                                                        page.Fill({120, 120, 280, 280}, 60);
                                                        for (const int x : {145, 210}) {
                                                            page.Fill({x, 160, x + 45, 240}, 250);
                                                            page.Fill({x + 10, 170, x + 35, 240}, 60);
                                                        }
                                                    }}};
    for (const auto& [name, sign] : signs) {
        SCOPED_TRACE(name);
        Tests::CDrawnPage page({1500, 1000});
        sign(page);
        page.Write("Garden\nTrees", 310, 180);
        page.Write(Story, 150, 500);
        CWork work(page);
        work.Analyze();
        const auto picture = work.Find<IRasterPictureBlock>();
        ASSERT_TRUE(picture);
        EXPECT_TRUE(picture->region->GetBoundingRect().IncludesRect({130, 125, 270, 270}));
    }
}

TEST(RecognizedPictures, KeepsBadgesTooSmallForATextOnThem) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({150, 90, 230, 132}, 40);
    for (int x = 162; x < 215; x += 20) {
        page.Fill({x, 100, x + 14, 122}, 230);
        page.Fill({x + 5, 105, x + 14, 109}, 40);
        page.Fill({x + 5, 113, x + 14, 117}, 40);
    }
    page.Fill({238, 90, 246, 132}, 40);
    page.Write(Story, 150, 300);
    ExpectPicture(page, Story, {152, 92, 244, 130});

    Tests::CDrawnPage legible({1500, 1000});
    legible.Fill({150, 90, 390, 132}, 40);
    legible.WriteHeading("GARDEN TREES", 180, 116, 230, 4);
    legible.Write(Story, 150, 300);
    ExpectPicture(legible, Story, {152, 92, 388, 130});
}

/// Darkens and lightens each pixel by up to so much, as scans do.
void AddGrain(const Tests::CDrawnPage& page, const VObj::CRect& place, int32_t most) {
    uint32_t random = 1;
    for (int32_t y = place.top; y < place.bottom; ++y) {
        for (int32_t x = place.left; x < place.right; ++x) {
            random = random * 1'664'525 + 1'013'904'223;
            l_uint32 light = 0;
            pixGetPixel(page.Get(), x, y, &light);
            const int32_t grain = static_cast<int32_t>(random >> 16) % (2 * most + 1) - most;
            pixSetPixel(page.Get(), x, y,
                        static_cast<l_uint32>(std::clamp(static_cast<int32_t>(light) + grain, 0, 255)));
        }
    }
}

TEST(RecognizedPictures, KeepsSignsAtTheEdgesOfAPageWhole) {
    struct CSign {
        const char* name;
        std::function<void(Tests::CDrawnPage&)> draw;
        VObj::CRect place;
    };
    const CSign signs[] = {{"a box with dark and light words",
                            [](Tests::CDrawnPage& page) {
                                page.Fill({1000, 80, 1300, 330}, 165);
                                page.Write("Place\nyour", 1080, 150);
                                page.WriteHeading("LOGO", 1060, 290, 255, 18);
                            },
                            {1005, 85, 1295, 325}},
                           {"a number that its box cuts",
                            [](Tests::CDrawnPage& page) {
                                page.Fill({60, 900, 160, 1000}, 150);
                                page.Fill({75, 940, 83, 1000}, 245);
                                page.Fill({100, 940, 108, 985}, 245);
                                page.Fill({100, 977, 135, 985}, 245);
                                page.Fill({122, 955, 130, 1000}, 245);
                                page.Write("Working Papers", 180, 960);
                            },
                            {65, 905, 155, 995}},
                           {"a sign with its name right below it",
                            [](Tests::CDrawnPage& page) {
                                page.Fill({200, 129, 300, 209}, 120);
                                page.Fill({220, 149, 280, 189}, 200);
                                page.Write("Garden Trees", 190, 240);
                            },
                            {195, 135, 435, 245}},
                           {"a sign whose coloured parts go through its black ones",
                            [](Tests::CDrawnPage& page) {
                                constexpr Kavari::CBlockColor yellow{0x40C0F0};
                                page.DrawRing({170, 140, 220, 190}, 9);
                                page.DrawRing({204, 154, 254, 204}, 9);
                                page.DrawRing({238, 140, 288, 190}, 9);
                                for (int i = 0; i < 180; ++i) {
                                    page.Stamp({180 + i / 2, 80 + i, 192 + i / 2, 81 + i}, yellow);
                                }
                                page.Stamp({235, 180, 480, 192}, yellow);
                                for (const int x : {300, 350, 400, 450, 500}) {
                                    page.Stamp({x, 150, x + 12, 225}, yellow);
                                }
                            },
                            {175, 85, 510, 255}},
                           {"rows of dots",
                            [](Tests::CDrawnPage& page) {
                                for (int i = 0; i < 20; ++i) {
                                    const int x = 1200 + 20 * (i % 4) + 20 * std::min(i / 4, 4 - i / 4);
                                    page.DrawRing({x, 80 + 20 * (i / 4), x + 13, 93 + 20 * (i / 4)}, 6.4);
                                }
                            },
                            {1202, 82, 1310, 170}},
                           {"rows of triangles",
                            [](Tests::CDrawnPage& page) {
                                for (int i = 0; i < 15 * 18; ++i) {
                                    const int x = 1210 + 14 * (i / 18 % 5);
                                    const int y = 80 + 22 * (i / 90) + i % 18;
                                    const int half = (i / 18 % 2 == 0 ? i % 18 : 17 - i % 18) * 9 / 17 + 1;
                                    page.Fill({x - half, y, x + half, y + 1}, 0);
                                }
                            },
                            {1205, 82, 1270, 140}}};
    for (const CSign& sign : signs) {
        SCOPED_TRACE(sign.name);
        Tests::CDrawnPage page({1500, 1050});
        sign.draw(page);
        page.Write(Story, 150, 450);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::StartsWith(Story));
        const auto picture = work.Find<IRasterPictureBlock>();
        ASSERT_TRUE(picture);
        EXPECT_TRUE(picture->region->GetBoundingRect().IncludesRect(sign.place));
    }
}

TEST(RecognizedPictures, TakesTheGrainOfColoredBarsForNoLetters) {
    Tests::CDrawnPage page({1700, 1200});
    page.Fill({700, 1050, 1500, 1095}, 60);
    AddGrain(page, {700, 1050, 1500, 1095}, 25);
    page.Write(Story, 150, 200);
    page.Write("Annual report", 150, 1080);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story + VObj::CString("\nAnnual report"));
}

TEST(RecognizedPictures, TakesTheGrainOfStripesInTwoColorsForNoLetters) {
    for (const auto& [upper, lower] : {std::pair{120, 60}, {140, 90}}) {
        SCOPED_TRACE(upper);
        Tests::CDrawnPage page({1700, 2200});
        page.Fill({100, 0, 200, 1000}, static_cast<uint8_t>(upper));
        page.Fill({100, 1000, 200, 2200}, static_cast<uint8_t>(lower));
        AddGrain(page, {100, 0, 200, 2200}, 24);
        page.Write(Story, 260, 200);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
    }
}

TEST(RecognizedPictures, ReadsDarkLettersNearTheEdgesOfColoredBoxes) {
    const VObj::CRect box{146, 1046, 1500, 1170};
    Tests::CDrawnPage page({1700, 1300});
    page.Fill(box, 145);
    page.Write("Urgent\nFor review\nPlease reply", 150, 1080, 40);
    AddGrain(page, box, 45);
    page.Write(Story, 150, 200);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story + VObj::CString("\nUrgent\nFor review\nPlease reply"));
}

TEST(RecognizedPictures, ReadsNumbersAtTheEdgesOfTheirBoxes) {
    Tests::CDrawnPage page({1700, 1300});
    page.Fill({1395, 1090, 1489, 1184}, 140);
    page.WriteHeading("15", 1420, 1165, 250, 20);
    page.Write(Story, 150, 200);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story + VObj::CString("\n15"));
}

TEST(RecognizedPictures, KeepsBannersAcrossTintedColumnsWhole) {
    Tests::CDrawnPage page({1700, 1700});
    page.Fill({80, 60, 1000, 1600}, 220);
    page.Write(Story, 150, 200);
    for (int y = 1000; y < 1200; ++y) {  // fades from both edges to its middle
        page.Fill({30, y, 1670, y + 1}, static_cast<uint8_t>(150 - std::abs(y - 1100)));
    }
    page.DrawRing({200, 980, 440, 1220}, 60);
    ExpectPicture(page, Story, {35, 1005, 1665, 1195});
}

TEST(RecognizedPictures, KeepsPaleLinesOfWhichOnlyDotsAreLeft) {
    const VObj::CRect place{150, 110, 850, 150};
    for (const bool isTint : {false, true}) {
        SCOPED_TRACE(isTint);
        Tests::CDrawnPage page({1500, 1000});
        if (isTint) {
            page.Fill(place, 0);
        } else {
            page.WriteHeading("Notes on clocks and their makers", place.left, 140);
        }
        for (int y = 90; y < 160; ++y) {
            for (int x = 150; x < 1000; ++x) {
                if ((5 * x + 7 * y) % (isTint ? 37 : 17) != 0) {
                    page.Fill({x, y, x + 1, y + 1}, 255);
                }
            }
        }
        page.Write(Story, 150, 300);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
        const auto picture = work.Find<IRasterPictureBlock>();
        ASSERT_EQ(picture != nullptr, !isTint);
        EXPECT_TRUE(isTint || picture->region->GetBoundingRect().IncludesRect({160, 110, 950, 135}));
    }
}

TEST(RecognizedPictures, KeepsNamesInStrokesTooThickForAFont) {
    Tests::CDrawnPage page({1500, 1000});
    page.DrawRing({150, 120, 230, 200}, 25);
    page.Fill({240, 120, 265, 200}, 0);
    page.Fill({240, 175, 300, 200}, 0);
    page.DrawRing({310, 120, 390, 200}, 25);
    page.Write("Receipt", 450, 170);
    page.Write(Story, 150, 400);
    ExpectPicture(page, VObj::CString("Receipt\n") + Story, {152, 122, 388, 198});
}

/// Their ends are solid enough for a sign, and what is between them for no letter.
TEST(RecognizedPictures, KeepsHatchedNamesWholeBetweenTheirEnds) {
    Tests::CDrawnPage page({1700, 1000});
    page.Fill({150, 120, 250, 220}, 0);
    for (int x = 280; x < 760; x += 10) {
        for (int y = 120; y < 220 && x % 80 < 60; y += 10) {
            page.Fill({x, y, x + 6, y + 6}, 0);
        }
    }
    page.Fill({780, 120, 880, 220}, 0);
    page.Write(Story, 150, 400);
    ExpectPicture(page, Story, {152, 122, 878, 218});
}

TEST(RecognizedPictures, KeepsNamesWithTheSignsInTheirLines) {
    Tests::CDrawnPage page({1500, 1000});
    page.WriteHeading("Oasis", 150, 225, 0, 20);
    constexpr int end = 350;
    page.Fill({end + 20, 170, end + 30, 225}, 0);  // a hook around a point
    page.Fill({end + 20, 170, end + 70, 180}, 0);
    page.Fill({end + 60, 170, end + 70, 225}, 0);
    page.Fill({end + 42, 205, end + 52, 215}, 0);
    page.Write(Story, 150, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
}

TEST(RecognizedPictures, KeepsBarcodesThatNobodyCanRead) {
    Tests::CDrawnPage page({1500, 1000});
    for (int x = 200, i = 0; x < 600; ++i) {
        const int width = 3 + i * i % 7;
        page.Fill({x, 150, x + width, 230}, 0);
        x += width + 4 + i * 5 % 9;
    }
    page.Write("3620011", 300, 270);
    page.Write(Story, 150, 450);
    ExpectPicture(page, VObj::CString("3620011\n") + Story, {205, 155, 590, 225});
}

/// A code of small squares, whose content means nothing.
void DrawSquareCode(Tests::CDrawnPage& page, VObj::CPoint at, int module) {
    constexpr int size = 29;
    constexpr int corner = 7;
    uint32_t random = 1;
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            random = random * 1'664'525 + 1'013'904'223;
            const bool isAtEnd = x > size - corner - 2;
            const bool isLow = y > size - corner - 2;
            const int fromMiddle = std::max(std::abs((isAtEnd ? size - 1 - x : x) - corner / 2),
                                            std::abs((isLow ? size - 1 - y : y) - corner / 2));
            const bool isOfCorner = fromMiddle <= corner / 2 + 1 && !(isAtEnd && isLow);
            if (isOfCorner ? fromMiddle == 3 || fromMiddle < 2 : (random >> 16) % 2 == 0) {
                page.Fill({at.x + x * module, at.y + y * module, at.x + (x + 1) * module, at.y + (y + 1) * module}, 0);
            }
        }
    }
}

TEST(RecognizedPictures, KeepsCodesOfSmallSquaresWholeBesideTheirText) {
    constexpr int size = 29 * 4;
    for (const bool isBoxed : {false, true}) {
        SCOPED_TRACE(isBoxed);
        Tests::CDrawnPage page({1500, 1000});
        if (isBoxed) {
            page.Fill({130, 130, 150 + size + 20, 150 + size + 20}, 120);
            page.Fill({133, 133, 150 + size + 17, 150 + size + 17}, 255);
        }
        DrawSquareCode(page, {150, 150}, 4);
        page.Write("Pay this bill within two weeks\nor call the number on the back.", 150 + size + (isBoxed ? 28 : 12),
                   190);
        page.Write(Story, 150, 450);
        ExpectPicture(page, VObj::CString("Pay this bill within two weeks\nor call the number on the back.\n") + Story,
                      {152, 152, 148 + size, 148 + size});
    }
}

TEST(RecognizedPictures, TakesSpacedLettersOfTitlesForNoDrawings) {
    Tests::CDrawnPage page({1500, 1000});
    int x = 150;
    for (const char* const letter : {"m", "a", "r", "i", "g", "o", "l", "d"}) {
        page.WriteHeading(letter, x, 225, 0, 20);
        x += 2 * page.Measure(letter) + 30;
    }
    page.Write(Story, 150, 400);
    page.Scale(1.5f);
    CWork work(page);
    work.Analyze();
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, KeepsPlansOfBoxesWhole) {
    Tests::CDrawnPage page({1500, 1700});
    page.Write(Story, 150, 150);
    page.Fill({200, 600, 1300, 1100}, 240);
    for (const auto& [name, box] :
         {std::pair("Hall", VObj::CRect{260, 660, 560, 860}), std::pair("School", VObj::CRect{700, 660, 1000, 860})}) {
        page.Fill(box, 0);
        page.Fill({box.left + 4, box.top + 4, box.right - 4, box.bottom - 4}, 255);
        page.Write(name, box.left + 30, box.top + 70);
    }
    page.DrawRing({590, 920, 638, 968}, 24);  // a point
    page.Write("here", 660, 960);
    page.Write(Story, 150, 1200);
    ExpectPicture(page, VObj::CString(Story) + "\n" + Story, {210, 610, 1290, 1090});
}

TEST(RecognizedPictures, ReadsTitlesWithDashesBesideASignOnTheirBand) {
    Tests::CDrawnPage page({1500, 1000});
    page.Fill({150, 100, 1000, 300}, 215);
    page.DrawRing({190, 130, 330, 270}, 20);
    page.WriteHeading("Mill", 420, 215);
    page.Fill({525, 195, 560, 201}, 0);
    page.WriteHeading("Weir", 580, 215);
    page.Fill({705, 195, 740, 201}, 0);
    page.WriteHeading("Quay", 760, 215);
    page.Write(Story, 150, 450);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Quay"));
    EXPECT_TRUE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, TellsDrawingsWithCrossingLinesFromTables) {
    constexpr int cell = 120;
    const auto draw = [](Tests::CDrawnPage& page, int columns, int rows) {
        for (int i = 0; i <= columns; ++i) {
            page.Fill({300 + cell * i, 200, 303 + cell * i, 203 + cell * rows}, 0);
        }
        for (int i = 0; i <= rows; ++i) {
            page.Fill({300, 200 + cell * i, 303 + cell * columns, 203 + cell * i}, 0);
        }
    };
    for (const VObj::CString sign : {"o", ""}) {
        SCOPED_TRACE(sign);
        Tests::CDrawnPage chart({1500, 1000});
        draw(chart, 7, 5);
        for (int i = 0; i < 12; ++i) {
            chart.Write(sign, 335 + cell * (i * 3 % 7), 250 + cell * (i % 5));
        }
        CWork work(chart);
        work.Analyze();
        EXPECT_TRUE(work.Find<IRasterPictureBlock>());
        EXPECT_FALSE(work.Find<ITableBlock>());
    }

    Tests::CDrawnPage toFillIn({1500, 1000});
    draw(toFillIn, 5, 5);
    for (int i = 0; i < 5; ++i) {
        toFillIn.Write(VObj::CArray<VObj::CString>{"Day", "Who", "From", "To", "Paid"}[static_cast<std::size_t>(i)],
                       310 + cell * i, 250);
    }
    CWork other(toFillIn);
    other.Analyze();
    EXPECT_TRUE(other.Find<ITableBlock>());
    EXPECT_FALSE(other.Find<IRasterPictureBlock>());
}

/// Its labels are no texts of the page, also where that has no others.
TEST(RecognizedPictures, KeepsGraphPaperWhole) {
    Tests::CDrawnPage page({1700, 1300});
    for (int x = 150; x <= 1550; x += 20) {
        page.Fill({x, 100, x + 1, 901}, 150);
    }
    for (int y = 100; y <= 900; y += 40) {
        page.Fill({150, y, 1551, y + 1}, 150);
    }
    for (int i = 0; i < 800; ++i) {  // a curve
        page.Fill({300 + i, 800 - i * i / 1000, 306 + i, 810 - i * i / 1000}, 0);
    }
    for (int i = 0; i < 10; ++i) {
        const VObj::CPoint label{190 + i % 5 * 270, i < 5 ? 205 : 365};
        page.Fill({label.x, label.y, label.x + 230, label.y + 50}, 255);
        page.Write("Small wheels", label.x + 10, label.y + 35);
    }
    ExpectPicture(page, "", {160, 110, 1540, 890});
}

/// Its numbers stand at the lines, not between them.
TEST(RecognizedPictures, TellsChartsFromTablesByTheirScales) {
    Tests::CDrawnPage curves({1700, 1700});  // two frames that touch
    curves.Write(Story, 150, 150);
    for (const int x : {150, 800}) {
        DrawFrame(curves, {x, 560, x + 653, 1203});
        curves.Write("Ships and boats", x + 190, 620);
        curves.Fill({x + 110, 660, x + 113, 1103}, 0);
        for (int i = 0; i < 6; ++i) {
            curves.Fill({x + 110, 660 + 88 * i, x + 650, 663 + 88 * i}, 0);
            curves.WriteBefore(std::to_string(500 - 100 * i), x + 95, 674 + 88 * i);
        }
        for (int i = 0; i < 540; ++i) {
            const int y = 900 + static_cast<int>(60 * std::sin(i / 37.0));
            curves.Fill({x + 110 + i, y, x + 112 + i, y + 4}, 0);
        }
    }
    curves.Write("Their numbers, year by year", 400, 1300);
    // With all of the frame and some paper beside it.
    ExpectPicture(curves, Story + VObj::CString("\nTheir numbers, year by year"), {148, 558, 1454, 1204});

    Tests::CDrawnPage bars({1700, 1700});
    bars.Write(Story, 150, 150);
    DrawFrame(bars, {500, 500, 1463, 1103});
    for (int i = 0; i < 6; ++i) {  // that end before the lines
        bars.Fill({500, 540 + 90 * i, 1190 - 70 * i, 593 + 90 * i}, 0);
        bars.Fill({503, 543 + 90 * i, 1187 - 70 * i, 590 + 90 * i}, 200);
        bars.Write(std::to_string(70 - 9 * i), 530 + 10 * i, 580 + 90 * i);
    }
    for (const int i : {0, 6, 7, 8}) {
        const VObj::CString number = std::to_string(10 * i);
        bars.Fill({500 + 120 * i, 500, 503 + 120 * i, 1100}, 0);
        bars.Write(number, 501 + 120 * i - bars.Measure(number) / 2, 1150);
    }
    ExpectPicture(bars, Story, {505, 505, 1455, 1140});
}

/// Lines divide them as they do the cells of a row, each elsewhere.
TEST(RecognizedPictures, FindsChartsWhoseBarsHaveParts) {
    Tests::CDrawnPage page({1700, 1700});
    page.Write(Story, 150, 150);
    const VObj::CRect chart{400, 540, 1403, 1003};
    for (int x = chart.left; x < chart.right; x += 250) {
        const VObj::CString number = std::to_string((x - chart.left) / 10);
        page.Fill({x, chart.top, x + 1, chart.bottom}, 100);
        page.Write(number, x - page.Measure(number) / 2, chart.bottom + 50);
    }
    for (int i = 0; i < 5; ++i) {
        const int top = chart.top + 30 + 90 * i;
        int left = chart.left;
        for (const auto& [right, tint] : {std::pair(700 - 10 * i, 250), {1200 - 30 * i, 180}, {chart.right, 155}}) {
            page.Fill({left, top, right, top + 43}, 0);
            page.Fill({left + 3, top + 3, right - 3, top + 40}, static_cast<uint8_t>(tint));
            if (right < chart.right) {
                page.Write(std::to_string(40 + 3 * i), (left + right) / 2 - 20, top + 34);
            }
            left = right - 3;
        }
    }
    ExpectPicture(page, Story, {405, 575, 1395, 965});
}

TEST(RecognizedPictures, TellsFormsWithTintedFieldsFromCharts) {
    constexpr int rows = 8;
    Tests::CDrawnPage page({1700, 1200});
    for (int i = 0; i < rows; ++i) {
        const int y = 200 + 90 * i;
        const bool isWide = i == 3;  // across a line
        page.Fill({520, y + 20, isWide ? 1180 : 830, y + 70}, 205);
        page.Fill({1220, y + 20, 1530, y + 70}, 205);
        page.Write("Name of town", 170, y + 55);
        page.Write(isWide ? "" : "Its harbour", 870, y + 55);
    }
    for (const int x : {150, 500, 850, 1200, 1550}) {
        page.Fill({x, 200, x + 3, 203 + 90 * rows}, 0);
    }
    for (int i = 0; i <= rows; ++i) {
        page.Fill({150, 200 + 90 * i, 1553, 203 + 90 * i}, 0);
    }
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ITableBlock>());
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, TakesBoxesThatStandApartInRowsForDrawings) {
    const auto drawBox = [](Tests::CDrawnPage& page, const VObj::CRect& box) {
        page.Fill(box, 0);
        page.Fill({box.left + 4, box.top + 4, box.right - 4, box.bottom - 4}, 255);
    };
    const auto drawSeats = [&](Tests::CDrawnPage& page, int rows) {
        for (int i = 0; i < 4 * rows; ++i) {
            const int x = 200 + 280 * (i % 4);
            const int y = 600 + 180 * (i / 4);
            drawBox(page, {x, y, x + 200, y + 110});
            page.Write("Anna", x + 50, y + 65);
        }
    };
    Tests::CDrawnPage seats({1500, 1500});
    seats.Write(Story, 150, 150);
    drawSeats(seats, 4);
    CWork drawn(seats);
    drawn.Analyze();
    drawn.Recognize();
    EXPECT_TRUE(drawn.Find<IRasterPictureBlock>());
    EXPECT_EQ(drawn.GetText(), Story);
    Tests::CDrawnPage fields({1500, 1500});  // of a form
    drawSeats(fields, 1);
    CWork work(fields);
    work.Analyze();
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, FindsTitlesAndLabelsOfChartsThatStandApart) {
    Tests::CDrawnPage page({1500, 1500});
    page.Write(Story, 150, 150);
    page.Write("Ships", 660, 565);
    int x = 400;
    for (const auto& [label, height] : {std::pair("North", 240), std::pair("South", 180), std::pair("West", 90)}) {
        page.Fill({x, 840 - height, x + 100, 840}, 90);
        page.Write(label, x, 900);
        x += 250;
    }
    page.Fill({380, 840, 1020, 844}, 0);
    page.Write(Story, 150, 1050);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\n" + Story);
    const auto chart = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(chart);
    EXPECT_TRUE(chart->region->GetBoundingRect().IncludesRect({400, 545, 1000, 898}));
    EXPECT_EQ(work.TextOf(*chart), "Ships\nNorth South West");  // for whoever searches or copies it
}

/// The prices stand as close to the numbers of its scale as these to the bars.
TEST(RecognizedPictures, KeepsChartsBesideColumnsOfPrices) {
    Tests::CDrawnPage page({1700, 1500});
    page.Write(Story, 150, 150);
    int y = 560;
    for (const char* const name : {"Bread and butter", "Harbour dues", "Church tower", "Brass wheels", "Old clocks"}) {
        page.Write(name, 150, y);
        page.WriteBefore("1,114.87", 760, y);
        y += 75;
    }
    for (int i = 0; i < 4; ++i) {
        page.WriteBefore(std::to_string(900 - 300 * i), 900, 555 + 100 * i);
    }
    int x = 950;
    for (const int height : {240, 180, 290, 90}) {
        page.Fill({x, 840 - height, x + 70, 840}, 90);
        page.Write("May", x, 890);
        x += 140;
    }
    page.Fill({930, 840, 1460, 844}, 0);
    page.Write(Story, 150, 1050);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto chart = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(chart);
    EXPECT_TRUE(chart->region->GetBoundingRect().IncludesRect({850, 550, 1435, 885}));
    EXPECT_GT(chart->region->GetBoundingRect().left, 760);
}

/// The note right below the frame is a text.
TEST(RecognizedPictures, KeepsFramedChartsWithTheirTitles) {
    Tests::CDrawnPage page({1700, 1700});
    page.Write(Story, 150, 150);
    DrawFrame(page, {150, 500, 1550, 1250});
    page.Write("How many people came to see the old church tower", 310, 580);
    page.Write("in the years since it was mended by a stranger", 370, 630);
    page.Fill({400, 720, 1300, 1150}, 190);
    for (int i = 0; i < 5; ++i) {
        page.Fill({400, 720 + 86 * i, 1300, 723 + 86 * i}, 0);
        page.Fill({480 + 170 * i, 1100 - 70 * i, 560 + 170 * i, 1150}, 90);
        page.Write(std::to_string(1990 + i), 485 + 170 * i, 1200);
        page.Write(std::to_string(50 - 10 * i), 340, 730 + 86 * i);
    }
    page.Write(Story, 150, 1290);
    ExpectPicture(page, VObj::CString(Story) + "\n" + Story, {310, 540, 1310, 1200});
}

/// The labels beside it would be a text by themselves.
TEST(RecognizedPictures, KeepsBarChartsOnUnevenGroundWhole) {
    Tests::CDrawnPage page({1700, 1700});
    page.Write(Story, 150, 150);
    DrawFrame(page, {150, 500, 1550, 1150});
    for (int x = 700; x < 1500; ++x) {
        page.Fill({x, 540, x + 1, 1060}, static_cast<uint8_t>(220 - (x - 700) / 8));
    }
    int y = 560;
    for (const char* const label : {"Harbour and church tower", "Villages by the sea", "Gardens", "Schools and mills",
                                    "Boats of strangers", "Clocks and brass wheels"}) {
        page.WriteBefore(label, 680, y + 32);
        page.Fill({700, y, 1460 - (y - 560), y + 40}, 70);
        y += 80;
    }
    for (int x = 700; x < 1500; x += 200) {
        page.Write(std::to_string(x - 700), x, 1110);
    }
    page.Write(Story, 150, 1290);
    ExpectPicture(page, VObj::CString(Story) + "\n" + Story, {180, 550, 1490, 1110});
}

TEST(RecognizedPictures, KeepsNotesOverTheEdgeOfAGroundThatFadesAway) {
    Tests::CDrawnPage page({1700, 2300});
    page.Write(Story, 150, 150);
    for (int x = 200; x < 1200; ++x) {
        page.Fill({x, 600, x + 1, 1750}, static_cast<uint8_t>(60 + (x - 200) * 17 / 100));
    }
    page.Write("Old keys of the harbour", 500, 800);
    page.Write("Clocks without a guard", 400, 1100);
    page.Write("Strangers at the gate", 1000, 950);
    page.Write(Story, 150, 1950);
    ExpectPicture(page, VObj::CString(Story) + "\n" + Story, {210, 610, 1290, 1740});
}

TEST(RecognizedPictures, KeepsBannersWithTheNameOnThem) {
    Tests::CDrawnPage page({1700, 1200});
    for (int x = 150; x < 1550; ++x) {
        const auto wave = static_cast<int>(40 * std::sin(x / 150.0));
        page.Fill({x, 140, x + 1, 320}, 170);
        page.Fill({x, 220 + wave, x + 1, 250 + wave}, 240);
    }
    page.WriteHeading("Foxglove", 200, 190, 0, 20);
    page.Write(Story, 150, 500);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto banner = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(banner);
    EXPECT_TRUE(banner->region->GetBoundingRect().IncludesRect({160, 150, 1540, 310}));
    EXPECT_THAT(work.GetText(), testing::EndsWith(Story));
}

/// It marks a chapter, so that one finds that in the closed book.
TEST(RecognizedPictures, TakesNoBarAtTheEdgeOfThePaperForALetter) {
    Tests::CDrawnPage page({1700, 1200});
    page.Fill({0, 130, 200, 200}, 0);
    page.Write("3. Clocks", 260, 180);
    page.Write(Story, 300, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("3. Clocks\n") + Story);
}

/// On the ground of a title, it stays as it looks.
TEST(RecognizedPictures, KeepsWhatRunsOverTheEdgeOnTheBarOfATitle) {
    Tests::CDrawnPage page({1700, 1200});
    page.Fill({0, 110, 1700, 220}, 215);
    page.Fill({0, 130, 180, 200}, 60);
    page.Fill({0, 135, 125, 195}, 150);
    page.Fill({132, 138, 172, 192}, 235);
    page.WriteHeading("Clocks of the harbour", 230, 180);
    page.Write(Story, 300, 400);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString("Clocks of the harbour\n") + Story);
    const auto sign = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(sign);
    EXPECT_TRUE(sign->region->GetBoundingRect().IncludesRect({5, 135, 175, 195}));
}

TEST(RecognizedPictures, KeepsDrawingsThatRunOverTheEdge) {
    Tests::CDrawnPage page({1700, 1800});
    for (int i = -250; i < 250; ++i) {  // a triangle
        page.Fill({0, 1050 + i, 405 - 8 * std::abs(i) / 5, 1051 + i}, 130);
    }
    page.Write(Story, 400, 300);
    ExpectPicture(page, Story, {5, 810, 390, 1290});
}

TEST(RecognizedPictures, TakesPiecesOfAPaleLineAlongThePageForNoLetters) {
    Tests::CDrawnPage page({1700, 2000});
    page.Write(Story, 150, 150);
    page.Fill({80, 100, 84, 1900}, 234);
    for (int y = 180; y < 1900; y += 300) {
        page.Fill({80, y, 84, y + 36}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
}

TEST(RecognizedPictures, KeepsStripesCloserThanLinesOfText) {
    Tests::CDrawnPage page({1700, 1200});
    for (int y = 100; y < 280; y += 16) {
        page.Fill({1000 + y % 50, y, 1550, y + 6}, 60);
    }
    page.Write(Story, 150, 500);
    CWork work(page);
    work.Analyze();
    const auto stripes = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(stripes);
    EXPECT_TRUE(stripes->region->GetBoundingRect().IncludesRect({1050, 105, 1545, 270}));
}

/// Reads only lines that run from above to below.
class CDownwardReader final : public Tests::CBlindRecognizer {
public:
    uint32_t GetParamsId(const Recognizer::CRecognizerParams& params) override {
        return params.variables.empty() ? 1 : 2;
    }
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels&,
                                                      const VObj::CArray<VObj::CRect>& lines, uint32_t id, bool,
                                                      const Ocr::CProgress&) override {
        TextLayout::CRecognizedText text;
        if (id == 2) {
            text.AddLine(lines.front());
            text.AddWord(u"Japanese");
            text.AddChar(u"\u3042", {lines.front(), 99, false});
        }
        return text;
    }
};

TEST(RecognizedPictures, TakesColumnsOfSquareLettersForNone) {
    Tests::CDrawnPage page({900, 1300});
    for (int y = 200; y < 1000; y += 50) {
        for (int stroke = 0; stroke < 7; ++stroke) {
            page.Fill({400, y + stroke * 6, 438, y + stroke * 6 + 3}, 0);
        }
        page.Fill({416, y, 420, y + 50}, 0);
    }
    for (const char16_t letter : {u'a', u'\u3042'}) {
        CWork work(page, VObj::Make<CDownwardReader>());
        work.params.recognizer.languages.front().alphabet = letter;
        work.Analyze();
        EXPECT_EQ(work.Find<IRasterPictureBlock>() != nullptr, letter == u'a');
    }
}

TEST(RecognizedPictures, TakesSignaturesForPictures) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Yours sincerely,", 150, 560);  // the signature touches its letters
    page.Write("John Berg", 150, 750);
    for (int i = 0; i < 2000; ++i) {
        const double x = i / 2000.0;
        const int left = 160 + static_cast<int>(420 * x);
        const int top = 610 + static_cast<int>(55 * std::sin(38 * x) * std::cos(5 * x));
        page.Fill({left, top, left + 5, top + 5}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::MatchesRegex(VObj::CString(Story) + "\nYours sin[^\n]*\nJohn Berg"));
    const auto signature = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(signature);
    EXPECT_TRUE(signature->region->IncludesRect({170, 570, 560, 650}));
}

TEST(RecognizedPictures, KeepsSignaturesWithTheirSmallLetters) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    for (int i = 0; i < 2000; ++i) {
        const double x = i / 2000.0;
        const int left = 160 + static_cast<int>(420 * x);
        const int top = 650 + static_cast<int>(55 * std::sin(38 * x) * std::cos(5 * x));
        page.Fill({left, top, left + 5, top + 5}, 0);
    }
    for (const int left : {610, 640, 670}) {  // they rise
        const int top = 660 - (left - 610) / 2;
        page.DrawRing({left, top, left + 22, top + 18}, 4);
    }
    page.Color({150, 580, 730, 720}, Kavari::CBlockColor{0xA04020});
    ExpectPicture(page, Story, {170, 610, 690, 690});
}

/// The leaves of a twig stand on both sides of it, and one of them by itself above its highest point.
TEST(RecognizedPictures, KeepsTwigsWithAllOfTheirLeaves) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 450);
    for (int i = 0; i < 2000; ++i) {
        const double x = i / 2000.0;
        const int left = 500 + static_cast<int>(420 * x);
        const int top = 220 + static_cast<int>(55 * std::sin(38 * x) * std::cos(5 * x));
        page.Fill({left, top, left + 5, top + 5}, 0);
    }
    for (int i = 0; i < 40; ++i) {
        const int half = static_cast<int>(std::sqrt(400 - (i - 20) * (i - 20)));
        page.Fill({700 - half, 140 + i, 700 + half, 141 + i}, 0);
    }
    ExpectPicture(page, Story, {505, 141, 915, 270});
}

/// A quarter of a circle, as the round corner of a frame.
void DrawCorner(Tests::CDrawnPage& page, VObj::CPoint middle, int radius, double begin) {
    for (int i = 0; i <= 200; ++i) {
        const double angle = (begin + i / 200.0) * std::numbers::pi / 2;
        const int x = middle.x + static_cast<int>(std::lround(radius * std::cos(angle)));
        const int y = middle.y + static_cast<int>(std::lround(radius * std::sin(angle)));
        page.Fill({x - 4, y - 4, x + 4, y + 4}, 0);
    }
}

void DrawRoundFrame(Tests::CDrawnPage& page, const VObj::CRect& frame) {
    constexpr int radius = 50;
    for (const int y : {frame.top, frame.bottom}) {
        page.Fill({frame.left + radius, y - 4, frame.right - radius, y + 4}, 0);
    }
    for (const int x : {frame.left, frame.right}) {
        page.Fill({x - 4, frame.top + radius, x + 4, frame.bottom - radius}, 0);
    }
    DrawCorner(page, {frame.right - radius, frame.bottom - radius}, radius, 0);
    DrawCorner(page, {frame.left + radius, frame.bottom - radius}, radius, 1);
    DrawCorner(page, {frame.left + radius, frame.top + radius}, radius, 2);
    DrawCorner(page, {frame.right - radius, frame.top + radius}, radius, 3);
}

TEST(RecognizedPictures, ReadsTextsInFramesWithRoundCorners) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    DrawRoundFrame(page, {200, 600, 900, 800});
    page.Write("Invoice\nwithin a month", 260, 690);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nInvoice\nwithin a month");
}

TEST(RecognizedPictures, ReadsTextsInFramesSideBySideOneAfterTheOther) {
    Tests::CDrawnPage page({1700, 1000});
    page.Write(Story, 150, 150);
    DrawRoundFrame(page, {150, 600, 800, 800});
    DrawRoundFrame(page, {850, 600, 1500, 800});
    page.Write("Last bill\n164.10", 210, 690);
    page.Write("This month\n171.86", 910, 690);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nLast bill\n164.10\nThis month\n171.86");
}

TEST(RecognizedPictures, KeepsSlantedStampsAsPictures) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    const auto stamp = [&](int across, int down) {  // rises to the right
        const int x = 800 + across;
        const int y = 800 + down - across / 3;
        page.Fill({x, y, x + 9, y + 9}, 90);
    };
    for (int i = 0; i < 400; ++i) {
        stamp(i, 0);
        stamp(i, 120);
    }
    for (int i = 0; i < 120; ++i) {
        stamp(400, i);
        for (int x = 0; x < 400; x += 50) {
            stamp(x, i);
        }
    }
    page.Color({700, 600, 1300, 980}, Kavari::CBlockColor::FromChannels(200, 40, 50));
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    EXPECT_TRUE(picture->region->IncludesRect({810, 680, 1190, 900}));
}

/// Alone they have no word, and stand close together.
TEST(RecognizedPictures, ReadsTheColoredPageNumbersOfContents) {
    Tests::CDrawnPage page({1500, 1000});
    const std::pair<const char*, const char*> entries[] = {
        {"The clock on the wall", "10"}, {"Wheels of brass", "10"}, {"A stranger with a box", "12"}};
    for (int y = 200; const auto& [title, number] : entries) {
        page.Write(title, 150, y);
        page.Write(number, 1200, y);
        y += 45;
    }
    page.Color({1150, 150, 1400, 400}, Kavari::CBlockColor::FromChannels(220, 30, 40));
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, ReadsShortTitlesOnBandsAcrossThePage) {
    const VObj::CRect band{0, 0, 1600, 480};
    for (const bool isDark : {false, true}) {
        SCOPED_TRACE(isDark);
        Tests::CDrawnPage page({1600, 1000});
        page.Fill(band, isDark ? 50 : 190);
        page.WriteHeading("Open garden", 150, 190, isDark ? 255 : 0, 20);
        page.Write("Sunday from noon", 150, 290, isDark ? 255 : 0);
        page.Write(Story, 150, 600);
        page.Skew(1.2f);
        page.Fill({0, 0, 1600, 24}, 255);  // the edges of the scan
        page.Fill({0, 0, 24, 1000}, 255);
        page.Fill({1576, 0, 1600, 1000}, 255);
        if (!isDark) {
            page.Stamp(band, Kavari::CBlockColor::FromChannels(250, 210, 60));
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), VObj::CString("Open garden\nSunday from noon\n") + Story);
        EXPECT_FALSE(work.Find<IRasterPictureBlock>());
    }
}

TEST(RecognizedPictures, ReadsTextsInFramesWithPaleSides) {
    Tests::CDrawnPage page({1600, 1000});
    page.Fill({150, 100, 1400, 105}, 0);
    page.Fill({150, 150, 1400, 155}, 0);
    page.Fill({150, 360, 1400, 365}, 0);
    page.Fill({150, 150, 155, 360}, 0);
    page.Fill({1397, 150, 1400, 360}, 200);
    page.Fill({1397, 190, 1400, 240}, 60);  // as much as a letter, which it isn't
    page.Write("Name: Ann Palmer\nRoom: 12", 190, 240);
    page.Write("Number: 4471\nTaken: in May", 800, 240);
    page.Write(Story, 150, 550);
    CWork work(page);
    work.Analyze();
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

/// A piece of the frame goes around the text, and is neither a signature nor a bracket; the side at its other end is no
/// letter.
TEST(RecognizedPictures, ReadsAnswersInFieldsWhoseLinesAreBroken) {
    for (const auto& [resolution, slope] : {std::pair(300, 0.f), {200, -0.3f}}) {
        Tests::CDrawnPage page({1500, 1000});
        page.Write("What else is there to be told of the old house?", 150, 250);
        for (int x = 150; x < 1300; x += 40) {
            const int y = 300 + x / 40 % 2;
            page.Fill({x, y, x + 40, y + 1}, 0);
            page.Fill({x, y + 66, x + 40, y + 67}, 0);
        }
        page.Fill({150, 300, 152, 367}, 0);
        page.Fill({1308, 300, 1310, 367}, 0);
        page.Fill({373, 290, 379, 370}, 255);
        page.Write("N/A", 175, 347);
        page.Skew(slope);
        page.Scale(static_cast<float>(resolution) / 300);
        CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), resolution);
        work.Analyze();
        work.Recognize();
        EXPECT_FALSE(work.Find<IRasterPictureBlock>());
        EXPECT_EQ(work.GetText(), "What else is there to be told of the old house?\nN/A") << resolution;
    }
}

TEST(RecognizedPictures, FindsTheWholeOfAPictureWithALightSky) {
    Tests::CDrawnPage page({1500, 1200});
    page.Write(Story, 150, 150);
    page.Fill({200, 600, 800, 800}, 240);
    page.Fill({200, 800, 800, 1000}, 150);
    CWork work(page);
    work.Analyze();
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    EXPECT_NEAR(picture->region->GetBoundingRect().top, 600, 8);
}

TEST(RecognizedPictures, TellsDarkPhotosFromTheLidOfAScanner) {
    for (const bool isPhoto : {true, false}) {
        SCOPED_TRACE(isPhoto);
        Tests::CDrawnPage page({1500, 1500});
        page.Fill({0, 0, 1500, 600}, 40);
        for (int i = 0; isPhoto && i < 60; ++i) {
            const int x = i * 677 % 1400;
            const int y = i * 293 % 500;
            page.Fill({x, y, x + 100, y + 90}, static_cast<uint8_t>(10 + i * 37 % 70));
        }
        page.Write(Story, 150, 850);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
        const auto picture = work.Find<IRasterPictureBlock>();
        ASSERT_EQ(picture != nullptr, isPhoto);
        EXPECT_TRUE(!picture || picture->region->IncludesRect({20, 20, 1480, 580}));
    }
}

/// A light title on a dark ground of one colour is a text, and its ground none that has to be kept.
TEST(RecognizedPictures, KeepsDarkPhotosBehindLightTitles) {
    Tests::CDrawnPage page({1700, 1500});
    for (int x = 200; x < 1500; x += 50) {
        for (int y = 100; y < 800; y += 50) {
            page.Fill({x, y, x + 50, y + 50}, static_cast<uint8_t>(10 + (x * 3 + y * 7) / 50 * 37 % 80));
        }
    }
    page.Write("The old clock", 600, 450, 255);
    page.Write(Story, 150, 950);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    EXPECT_TRUE(picture->region->IncludesRect({220, 120, 1480, 780}));
}

/// Cameras say 72 dpi, whatever the size of their pictures.
TEST(RecognizedPictures, FindsPhotosOfLowResolution) {
    Tests::CDrawnPage page({900, 600});
    page.Fill({0, 0, 900, 600}, 40);
    for (int i = 0; i < 60; ++i) {
        const int x = i * 677 % 800;
        const int y = i * 293 % 500;
        page.Fill({x, y, x + 100, y + 90}, static_cast<uint8_t>(10 + i * 37 % 150));
    }
    CWork work(page, VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"), 72);
    work.Analyze();
    EXPECT_TRUE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, KeepsPicturesWithManySmallEdgesAndTextsOnTintedGround) {
    Tests::CDrawnPage page({1800, 1900});
    page.Write(Story, 150, 150);
    // A circuit board: parts, lines between them that look like tables, and labels.
    page.Fill({150, 600, 1650, 1400}, 110);
    uint32_t random = 7;
    const auto next = [&](uint32_t end) {
        random = random * 1664525 + 1013904223;
        return static_cast<int>((random >> 8) % end);
    };
    for (int i = 0; i < 700; ++i) {
        const int x = 150 + next(1400);
        const int y = 600 + next(740);
        page.Fill({x, y, x + 10 + next(90), y + 10 + next(50)}, static_cast<uint8_t>(next(256)));
    }
    for (int i = 0; i < 6; ++i) {
        page.Fill({300, 800 + 60 * i, 900, 804 + 60 * i}, 0);
        page.Fill({300 + 120 * i, 800, 304 + 120 * i, 1100}, 0);
    }
    page.Write("Discovery", 1100, 1000);
    page.Fill({150, 1500, 850, 1640}, 200);
    page.Write("Room 4", 200, 1590);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nRoom 4");
    ASSERT_EQ(work.layout->root->children.size(), 3u);
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    const VObj::CRect found = picture->region->GetBoundingRect();
    EXPECT_NEAR(found.left, 150, 12);
    EXPECT_NEAR(found.top, 600, 12);
    EXPECT_NEAR(found.right, 1650, 12);
    EXPECT_NEAR(found.bottom, 1400, 12);
}

TEST(RecognizedPictures, KeepsChartsWhole) {
    for (const bool hasBars : {true, false}) {
        SCOPED_TRACE(hasBars);
        Tests::CDrawnPage page({1700, 1500});
        page.Write(Story, 150, 150);
        for (int i = 0; i < 5; ++i) {
            const int x = 300 + 220 * i;
            if (hasBars) {
                page.Fill({x, 900 - 70 * i, x + 85, 1200}, 110);
                page.Fill({x + 85, 930 - 70 * i, x + 170, 1200}, 180);
            }
            page.Write(std::to_string(2018 + i), x + 30, 1260);
            page.Write(std::to_string(20 * i), 160, 1200 - 140 * i);
        }
        for (int x = 260; x < 1380 && !hasBars; ++x) {
            const int y = 900 - x / 6 + (x / 200 % 2 == 0 ? x % 200 : 200 - x % 200);
            page.Fill({x, y, x + 5, y + 5}, 0);
        }
        page.Fill({250, 580, 254, 1204}, 0);
        page.Fill({250, 1200, 1400, 1204}, 0);
        const VObj::CString caption = "How many people came";
        if (hasBars) {  // with a legend, all in a frame
            page.Fill({1470, 700, 1500, 730}, 110);
            page.Write("Men", 1520, 728);
            page.Fill({1470, 780, 1500, 810}, 180);
            page.Write("All", 1520, 808);
            for (const VObj::CRect& line : {VObj::CRect{130, 550, 1640, 553},
                                            {130, 1300, 1640, 1303},
                                            {130, 550, 133, 1303},
                                            {1637, 550, 1640, 1303}}) {
                page.Fill(line, 0);
            }
            page.Write(caption, 885 - page.Measure(caption) / 2, 1340);
        } else {
            page.Write(caption, 150, 1380);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story + VObj::CString("\n") + caption);
        const auto isPicture = [](const auto& block) { return block->GetKind() == EBlockKind::RasterPicture; };
        EXPECT_EQ(std::ranges::count_if(work.layout->root->children, isPicture), 1);
    }
}

TEST(RecognizedPictures, TellsTreesOfBoxesFromTables) {
    Tests::CDrawnPage page({1500, 1400});
    const auto frame = [&](const VObj::CRect& box) {
        page.Fill(box, 0);
        page.Fill({box.left + 3, box.top + 3, box.right - 3, box.bottom - 3}, 255);
    };
    page.Write(Story, 150, 150);
    frame({550, 600, 950, 700});
    page.Write("Head", 680, 660);
    page.Fill({750, 700, 753, 750}, 0);
    page.Fill({350, 750, 1153, 753}, 0);
    for (const int x : {150, 550, 950}) {
        page.Fill({x + 200, 750, x + 203, 800}, 0);
        frame({x, 800, x + 360, 900});
        page.Write("Gardeners", x + 60, 860);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
    EXPECT_TRUE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, TellsDiagramsFromFramedTexts) {
    Tests::CDrawnPage page({1500, 1300});
    const auto frame = [&](const VObj::CRect& box) {
        page.Fill(box, 0);
        page.Fill({box.left + 3, box.top + 3, box.right - 3, box.bottom - 3}, 255);
    };
    page.Write("The grey machine sends your pages to a folder.", 150, 100);
    frame({150, 300, 450, 400});
    frame({600, 300, 900, 400});
    frame({1050, 300, 1350, 400});
    page.Fill({450, 348, 600, 351}, 0);  // what joins the boxes
    page.Fill({900, 348, 1050, 351}, 0);
    page.Write("Scanner", 200, 360);
    page.Write("Server", 660, 360);
    page.Write("Folder", 1110, 360);
    frame({150, 700, 1350, 900});
    page.Write("Take your pages out again when it beeps.\nPeople forget this all the time.", 180, 780);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto isPicture = [](const auto& block) { return block->GetKind() == EBlockKind::RasterPicture; };
    ASSERT_EQ(std::ranges::count_if(work.layout->root->children, isPicture), 1);
    const VObj::CRect found = work.Find<IRasterPictureBlock>()->region->GetBoundingRect();
    EXPECT_TRUE(found.IncludesRect({150, 300, 1350, 400}));
    EXPECT_LT(found.bottom - found.top, 140);
    EXPECT_THAT(work.GetText(),
                testing::AllOf(testing::HasSubstr("People forget this"), testing::Not(testing::HasSubstr("Server"))));
}

/// Its ground is no photo, which would have no labels, and its curve is no signature.
TEST(RecognizedPictures, KeepsNumbersOfChartsWithTintedGroundsOrThinCurves) {
    for (const bool isTinted : {true, false}) {
        SCOPED_TRACE(isTinted);
        Tests::CDrawnPage page({1700, 1500});
        page.Write(Story, 150, 150);
        if (isTinted) {
            page.Fill({400, 700, 1200, 1100}, 205);
        }
        for (int x = 400; x < 1200; ++x) {
            const int y = 1065 - (x - 700) * (x - 700) / 700;
            page.Fill({x, y - 2, x + 3, y + 2}, 0);
        }
        page.Fill({400, 1100, 1200, 1103}, 0);
        for (int i = 0; i < 5; ++i) {
            page.Fill({400 + 199 * i, 1100, 403 + 199 * i, 1115}, 0);
            page.Write(std::to_string(10 + i), 385 + 199 * i, 1150);
            page.Write(std::to_string(20 * i + 10), 330, 1100 - 90 * i);
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story);
        const auto chart = work.Find<IRasterPictureBlock>();
        ASSERT_TRUE(chart);
        EXPECT_TRUE(chart->region->GetBoundingRect().IncludesRect({340, 720, 1190, 1145}));
    }
}

/// Nothing else is drawn, and each could be a signature.
TEST(RecognizedPictures, KeepsFlatCurvesWithTheNumbersAboveAndBelowThem) {
    Tests::CDrawnPage page({1700, 1500});
    page.Write(Story, 150, 150);
    for (const int left : {250, 1000}) {
        for (int x = 0; x < 500; ++x) {
            for (const int shift : {0, 30}) {
                const int way = (x + shift) % 100;
                const int y = 850 + std::min(way, 100 - way);
                page.Fill({left + x, y - 2, left + x + 3, y + 2}, 0);
            }
        }
        for (int i = 0; i < 8; ++i) {
            page.Write(std::to_string(20 + 10 * i), left - 55, 960 - 45 * i);
        }
        for (int i = 0; i < 4; ++i) {
            page.Write(std::to_string(2006 + i), left + 140 * i, 1000);
        }
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
    const auto isPicture = [](const auto& block) { return block->GetKind() == EBlockKind::RasterPicture; };
    EXPECT_EQ(std::ranges::count_if(work.layout->root->children, isPicture), 2);
}

/// A line of text that runs upwards.
void WriteUpwards(Tests::CDrawnPage& page, const VObj::CString& text, int x, int y) {
    Tests::CDrawnPage line({page.Measure(text) + 10, 50});
    line.Write(text, 5, 35);
    line.Turn(3);
    pixRasterop(page.Get(), x, y, pixGetWidth(line.Get()), pixGetHeight(line.Get()), PIX_SRC, line.Get(), 0, 0);
}

/// Marks of one side don't go on at the other, as the lines of a table would, and a long legend is no text of its own.
TEST(RecognizedPictures, KeepsFramedChartsWithAScaleOnEachSide) {
    Tests::CDrawnPage page({2000, 1700});
    page.Write(Story, 150, 150);
    for (const int left : {300, 1250}) {
        DrawFrame(page, {left, 600, left + 500, 1100});
        for (int i = 0; i < 6; ++i) {
            const int y = 600 + 99 * i;
            page.Fill({left - 12, y, left, y + 3}, 0);
            page.Fill({left + 500, y, left + 512, y + 3}, 0);
            page.WriteBefore(std::to_string(90 - 10 * i), left - 20, y + 12);
            page.Write(std::to_string(20 + 10 * i), left + 525, y + 12);
            page.Fill({left + 99 * i, 1100, left + 99 * i + 3, 1112}, 0);
            page.Write(std::to_string(11 + i), left + 99 * i - 14, 1150);
        }
        for (int x = left + 20; x < left + 480; ++x) {
            const int y = 900 + static_cast<int>(120 * std::sin((x - left) / 70.0));
            page.Fill({x, y - 3, x + 4, y + 3}, 0);
        }
        page.Fill({left + 15, 640, left + 60, 646}, 0);
        page.Write("people who came to see\nthe old church tower", left + 75, 655);
        WriteUpwards(page, "Strangers by year", left - 130, 680);
        WriteUpwards(page, "Villages by the sea", left + 590, 680);
    }
    page.Write(Story, 150, 1250);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\n" + Story);
    VObj::CArray<VObj::CRect> charts;
    for (const auto& block : work.layout->root->children) {
        if (block->GetKind() == EBlockKind::RasterPicture) {
            charts.push_back(block->region->GetBoundingRect());
        }
    }
    std::ranges::sort(charts, {}, &VObj::CRect::left);
    ASSERT_EQ(charts.size(), 2u);
    EXPECT_TRUE(charts[0].IncludesRect({180, 600, 920, 1150}));
    EXPECT_TRUE(charts[1].IncludesRect({1130, 600, 1870, 1150}));
}

TEST(RecognizedPictures, KeepsLegendsInAFrameBelowTheirChart) {
    Tests::CDrawnPage page({1700, 1500});
    page.Write(Story, 150, 150);
    for (int x = 300; x < 1400; ++x) {
        const int y = 900 - (x - 300) * (x - 300) / 4000;
        page.Fill({x, y, x + 3, y + 4}, 0);
    }
    page.Fill({300, 560, 303, 1000}, 0);
    page.Fill({300, 1000, 1400, 1003}, 0);
    for (int i = 0; i < 6; ++i) {
        page.Write(std::to_string(10 + i), 290 + 210 * i, 1045);
        page.Write(std::to_string(20 * i + 10), 240, 1000 - 85 * i);
    }
    DrawFrame(page, {310, 1090, 1390, 1193});
    page.Fill({330, 1105, 430, 1135}, 170);
    page.Write("most of the people", 445, 1130);
    page.Fill({840, 1118, 940, 1122}, 0);
    page.Write("all of the children", 955, 1130);
    page.Write("none of the others", 445, 1175);
    ExpectPicture(page, Story, {312, 600, 1387, 1190});
}

TEST(RecognizedPictures, KeepsSolidShapesWithTheArrowsAroundThem) {
    Tests::CDrawnPage page({1700, 1500});
    page.Write(Story, 150, 150);
    page.Fill({400, 700, 403, 1100}, 0);
    page.Fill({400, 1100, 1000, 1103}, 0);
    for (int i = 0; i < 12; ++i) {  // the heads
        page.Fill({401 - i / 2, 690 + i, 402 + i / 2, 691 + i}, 0);
        page.Fill({1010 - i, 1101 - i / 2, 1011 - i, 1102 + i / 2}, 0);
    }
    for (const int x : {600, 720}) {
        for (int y = -50; y < 50; ++y) {
            const int half = static_cast<int>(std::sqrt(2500 - y * y));
            page.Fill({x - half, 900 + y, x + half, 901 + y}, 0);
        }
    }
    ExpectPicture(page, Story, {402, 702, 998, 1098});
}

TEST(RecognizedPictures, KeepsATowerWithWhatIsJoinedToBothOfItsSides) {
    Tests::CDrawnPage page({1600, 1300});
    uint32_t random = 7;
    const auto next = [&](uint32_t end) {
        random = random * 1664525 + 1013904223;
        return static_cast<int32_t>((random >> 8) % end);
    };
    page.Fill({654, 100, 935, 701}, 60);
    for (int i = 0; i < 2000; ++i) {  // a photo
        const int32_t left = 654 + next(260);
        const int32_t top = 100 + next(580);
        page.Fill({left, top, left + 21, top + 6 + next(15)}, static_cast<uint8_t>(20 + next(120)));
    }
    for (const int32_t x : {254, 1214}) {
        page.Fill({x, 360, x + 121, 561}, 215);
        page.Fill({x + 30, 460, x + 91, 541}, 110);
        for (const int32_t y : {410, 490}) {
            page.Fill({x < 654 ? 374 : 938, y, x < 654 ? 651 : 1215, y + 11}, 190);
        }
    }
    page.Fill({254, 562, 1335, 567}, 0);
    page.Write(Story, 250, 880);
    ExpectPicture(page, Story, {260, 105, 1325, 695});
}

TEST(RecognizedPictures, KeepsChartsWithThinBars) {
    Tests::CDrawnPage page({1700, 1000});
    page.Write("How many people came", 150, 150);
    for (int i = 0; i < 4; ++i) {
        page.Fill({400, 300 + 100 * i, 1300 - 200 * i, 360 + 100 * i}, 110);
    }
    CWork work(page);
    work.Analyze();
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    EXPECT_GE(picture->region->GetBoundingRect().bottom, 650);
    EXPECT_EQ(work.layout->root->children.size(), 2u);
}

TEST(RecognizedPictures, KeepsThickBarsAndTouchingLettersOfTitles) {
    Tests::CDrawnPage page({1700, 800});
    page.Fill({150, 160, 1550, 186}, 90);
    page.Write("St Mary and her friends", 150, 300);
    page.Fill({160, 285, 195, 289}, 0);
    page.Color({140, 240, 900, 320}, Kavari::CBlockColor::FromChannels(110, 50, 140));
    page.Write(Story, 150, 450);
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ISeparatorBlock>());
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

TEST(RecognizedPictures, ReadsNothingInPhotos) {
    for (const VObj::CString text : {"", "The old church tower"}) {
        SCOPED_TRACE(text);
        Tests::CDrawnPage page({1500, 1000});
        page.Fill({0, 300, 1500, 1000}, 130);
        uint32_t random = 1;
        const auto next = [&](uint32_t end) {
            random = random * 1664525 + 1013904223;
            return static_cast<int>((random >> 8) % end);
        };
        for (int i = 0; i < 900; ++i) {  // branches before the sky, and leaves
            const int x = next(1480);
            const int y = next(980);
            const int length = 8 + next(24);
            const bool isAcross = next(2) == 0;
            page.Fill({x, y, x + (isAcross ? length : 5), y + (isAcross ? 5 : length)}, 20);
        }
        page.Fill({400, 40, 1100, 140}, 255);
        page.Write(text, 450, 110);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        if (text.empty()) {
            EXPECT_EQ(work.GetText(), "");
            ASSERT_EQ(work.layout->root->children.size(), 1u);
            EXPECT_EQ(work.layout->root->children[0]->GetKind(), EBlockKind::RasterPicture);
        } else {
            EXPECT_THAT(work.GetText(), testing::HasSubstr(text));
        }
    }
}

TEST(RecognizedPictures, KeepsPhotosInTheCellsOfTables) {
    Tests::CDrawnPage page({1900, 1100});
    for (const int y : {100, 550, 1000}) {
        page.Fill({100, y, 1804, y + 4}, 0);
    }
    for (const int x : {100, 950, 1800}) {
        page.Fill({x, 100, x + 4, 1000}, 0);
    }
    for (const int y : {100, 550}) {
        page.Write("A small clock\nfrom the village", 150, y + 150);
        page.Fill({1100, y + 60, 1500, y + 380}, 110);
        uint32_t random = 3;
        const auto next = [&](uint32_t end) {
            random = random * 1664525 + 1013904223;
            return static_cast<int32_t>((random >> 8) % end);
        };
        for (int i = 0; i < 2500; ++i) {  // a carpet, whose pattern looks like letters
            const int32_t left = 1100 + next(360);
            const int32_t top = y + 60 + next(280);
            const int32_t width = 5 + next(35);
            const int32_t height = 5 + next(35);
            page.Fill({left, top, left + width, top + height}, static_cast<uint8_t>(next(200)));
        }
        page.Fill({1100, y + 150, 1500, y + 155}, 0);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto table = work.Find<ITableBlock>();
    ASSERT_TRUE(table);
    EXPECT_EQ(std::ranges::count_if(
                  table->GetCells(),
                  [](const CTableCell& cell) { return cell.content->GetKind() == EBlockKind::RasterPicture; }),
              2);
    EXPECT_EQ(work.GetRows(), "A small clock\nfrom the village\nA small clock\nfrom the village");
}

/// On forms they begin next to the lines, in diagrams they stand in the middle.
TEST(RecognizedPictures, TellsASingleRowOfCellsFromADiagram) {
    for (const bool isForm : {true, false}) {
        Tests::CDrawnPage page({1700, 900});
        DrawFrame(page, {150, 600, 903, 800});
        DrawFrame(page, {900, 600, 1500, 800});
        page.Write("Send to\nMary Hall\nOld House", 170, 650);
        page.Write("Number 12\nof the third\nof March", 920, 650);
        int x = 150;
        for (const char* const text : {"Name: Peter", "Born: 1961", "House: 12"}) {
            DrawFrame(page, {x, 200, x + 453, 290});
            page.Write(text, isForm ? x + 20 : x + 130, 260);
            x += 450;
        }
        page.Write("The children wait in the house until the morning.", 150, 450);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        const VObj::CString all = Describe(work);
        EXPECT_EQ(all.starts_with("Name: Peter|Born: 1961|House: 12; "), isForm) << all;
        EXPECT_TRUE(all.ends_with("Send to Mary Hall Old House|Number 12 of the third of March")) << all;
    }
}

/// They have grown together with these where the page is made smaller.
TEST(RecognizedPictures, ReadsTitlesRightAboveDarkBoxes) {
    const VObj::CString title = "The story of the bold old clock";
    const VObj::CString inside = "The old clock\nThe summer house\nThe church tower";
    Tests::CDrawnPage page({1700, 1100});
    page.WriteHeading(title, 350, 185, 0, 18);
    page.Fill({350, 210, 1350, 800}, 50);
    page.Write(inside, 400, 300, 255);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), title + "\n" + inside);
}

/// What is written in the window of a program are its labels, if a line beside it says that it is a figure.
TEST(RecognizedPictures, KeepsWindowsWholeThatAreFigures) {
    const VObj::CString inside = "The old clock\nThe summer house\nThe church tower";
    const std::pair<VObj::CString, bool> lines[] = {{"Figure 7. The old clock", true},
                                                    {"Figure 7 The old clock", true},
                                                    {"Afbeelding 7: The old clock", true},
                                                    {"Figure 7 shows the old clock", false},
                                                    {"Table 7. The old clock", false}};
    for (const auto& [line, isFigure] : lines) {
        SCOPED_TRACE(line);
        Tests::CDrawnPage page({1700, 1100});
        page.Fill({350, 210, 1350, 800}, 50);
        page.Write(inside, 400, 300, 255);
        page.Write(line, 350, 870);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), isFigure ? line : inside + "\n" + line);
        const auto picture = work.Find<IRasterPictureBlock>();
        EXPECT_EQ(picture && picture->region->GetBoundingRect().IncludesRect({355, 215, 1345, 795}), isFigure);
    }
}

/// Where the lower part of a window is as white as paper, only its sides tell that it goes on.
TEST(RecognizedPictures, KeepsWindowsWholeThatEndInAWhiteList) {
    Tests::CDrawnPage page({1700, 1100});
    page.Fill({350, 210, 1350, 650}, 200);
    page.Write("The old clock\nThe summer house\nThe church tower", 400, 300);
    page.Fill({350, 650, 353, 800}, 0);
    page.Fill({1347, 650, 1350, 800}, 0);
    page.Write("The harbour", 400, 730);
    page.Write("Figure 7. The old clock", 350, 870);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Figure 7. The old clock");
}

/// No caption has to say what a window is: its fields lie on a ground that shows on all their sides, as no table's do.
TEST(RecognizedPictures, KeepsWindowsWholeThatHaveFields) {
    const VObj::CString above = "Choose your clocks here:";
    for (const bool isWindow : {true, false}) {
        SCOPED_TRACE(isWindow);
        Tests::CDrawnPage page({1700, 1200});
        page.Write(above, 200, 150);
        page.Fill({200, 210, 1400, 800}, 200);
        page.Write("Clocks", 230, 250);
        const int apart = isWindow ? 30 : 0;
        page.Fill({200 + apart, 300, 800 - apart, 500 - apart}, 255);
        page.Fill({800 + apart, 300, 1400 - apart, 500 - apart}, 235);
        page.Fill({200 + apart, 500, 800 - apart, 700 - apart}, 235);
        page.Fill({800 + apart, 500, 1400 - apart, 700 - apart}, 255);
        page.Write("The old clock\nThe new clock", 250, 370);
        page.Write("The summer house", 850, 370);
        page.Write("The church tower", 250, 600);
        page.Write("The harbour", 850, 600);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText() == above, isWindow) << work.GetText();
        const auto picture = work.Find<IRasterPictureBlock>();
        EXPECT_EQ(picture && picture->region->GetBoundingRect().IncludesRect({205, 215, 1395, 795}), isWindow);
    }
}

/// A note may stand so close below a figure that they seem to be one.
TEST(RecognizedPictures, KeepsNotesRightBelowFigures) {
    constexpr const char* note = "The clocks were counted in the summer and in the winter of both years";
    Tests::CDrawnPage page({1900, 1100});
    page.Write("Figure 7", 350, 190);
    page.Fill({350, 210, 1500, 800}, 200);
    page.Fill({400, 500, 1450, 504}, 0);
    page.Write("The old clock\nThe summer house", 400, 300);
    page.Write(note, 350, 833);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith(note));
}

/// Icons on a ground before paragraphs are no letters, but a word there is one.
TEST(RecognizedPictures, KeepsIconsBesideParagraphs) {
    const VObj::CString story =
        "The old clock strikes seven in the morning and wakes the children.\n"
        "Their father is in the kitchen and makes some tea for everybody.\n"
        "The dog waits at the door.";
    Tests::CDrawnPage page({1700, 800});
    page.Fill({150, 150, 214, 214}, 90);
    page.Fill({154, 154, 210, 210}, 200);
    page.DrawRing({164, 164, 190, 190}, 4);
    page.Fill({176, 188, 204, 200}, 0);
    page.Write(story, 240, 175);
    page.Fill({150, 450, 214, 514}, 200);
    page.Write("Tip", 160, 490);
    page.Write(story, 240, 475);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    EXPECT_TRUE(picture->region->GetBoundingRect().IncludesRect({152, 152, 212, 212}));
    const VObj::CString text = work.GetText();
    EXPECT_TRUE(text.starts_with(story)) << text;
    EXPECT_NE(text.find("Tip"), text.npos) << text;
}

/// The letters in a round seal are none to read, and those beside it are.
TEST(RecognizedPictures, KeepsRoundSealsWhole) {
    Tests::CDrawnPage page({1700, 800});
    page.DrawRing({150, 100, 350, 300}, 3);
    page.DrawRing({185, 135, 315, 265}, 2);
    page.Write("CITY", 222, 195);
    page.Write("1859", 220, 230);
    page.Write("The harbour office\nHarbour street 12", 390, 190);
    page.Write(Story, 150, 450);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    const auto picture = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(picture);
    EXPECT_TRUE(picture->region->GetBoundingRect().IncludesRect({152, 102, 348, 298}));
    EXPECT_TRUE(work.GetText().starts_with("The harbour office\nHarbour street 12\n")) << work.GetText();
}

/// Their parts may look like the letters of several lines.
TEST(RecognizedPictures, KeepsEmblemsOfManyParts) {
    Tests::CDrawnPage page({1700, 900});
    for (int y = 120; y < 210; y += 12) {
        for (int x = 150; x < 250; ++x) {  // waves
            const int height = static_cast<int>(3 * std::sin(x / 4.0));
            page.Fill({x, y + height, x + 1, y + height + 4}, 0);
        }
    }
    page.Write("The harbour office", 390, 190);
    page.Write(Story, 150, 450);
    ExpectPicture(page, VObj::CString("The harbour office\n") + Story, {152, 120, 248, 205});
}

/// The last letters of lines that run up to the frame of a picture may touch it.
TEST(RecognizedPictures, LeavesLinesTheLettersThatTouchItsFrame) {
    constexpr int frame = 1150;
    const VObj::CString story = Story;
    Tests::CDrawnPage page({2000, 1100});
    int y = 250;
    for (std::size_t begin = 0; begin < story.size(); y += 60) {
        const std::size_t end = std::min(story.find('\n', begin), story.size());
        page.WriteBefore(story.substr(begin, end - begin), frame + 1, y);
        begin = end + 1;
    }
    page.Fill({frame, 200, 1850, 800}, 0);
    page.Fill({frame + 3, 203, 1847, 797}, 255);
    page.DrawRing({1250, 300, 1650, 700}, 6);
    page.DrawRing({1350, 350, 1750, 750}, 6);
    ExpectPicture(page, story, {frame + 1, 201, 1849, 799});
}

/// Scans show them black, or grey where the lid is pale. The same disc among the texts was printed, and so may be a
/// grey one that is alone.
TEST(RecognizedPictures, LeavesOutPunchedHoles) {
    constexpr int textLeft = 200;
    constexpr int apart = 945;  // 80 mm
    const struct {
        const char* name;
        int left;
        VObj::CArray<int> tops;
        int light = 0;
        bool isPicture = false;
    } cases[] = {
        {"one in the margin", 50, {800}},
        {"two", 50, {150, 150 + apart}},
        {"one that touches a letter", textLeft - 76, {220}},
        {"two grey ones", 50, {150, 150 + apart}, 180},
        {"one among the texts", 1100, {800}, 0, true},
        {"a grey one alone", 50, {800}, 180, true},
    };
    for (const auto& [name, left, tops, light, isPicture] : cases) {
        SCOPED_TRACE(name);
        Tests::CDrawnPage page({1500, 1400});
        for (const int top : tops) {
            page.DrawRing({left, top, left + 76, top + 76}, 38);
        }
        pixAddConstantGray(page.Get(), light);
        page.Write(Story, textLeft, 200);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::StartsWith(Story));
        EXPECT_EQ(work.Find<IRasterPictureBlock>() != nullptr, isPicture);
    }
}

/// It fades into the paper. What is printed up to the edge ends abruptly.
TEST(RecognizedPictures, LeavesOutTheShadowAlongAnEdge) {
    constexpr int dark = 100;
    for (const int fading : {10, 0}) {
        SCOPED_TRACE(fading);
        const int even = fading > 0 ? 15 : 20;
        Tests::CDrawnPage page({1500, 1400});
        page.Write(Story, 200, 200);
        for (int y = 0; y < even + fading; ++y) {
            const int light = y < even ? dark : dark + (255 - dark) * (y - even) / fading;
            for (int x = 0; x < 1500; ++x) {
                const int grain = (x * x * 7 + y * y * 13 + x * y) % 31 / 2;
                page.Fill({x, y, x + 1, y + 1}, static_cast<uint8_t>(std::min(light + grain, 255)));
            }
        }
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_THAT(work.GetText(), testing::HasSubstr(Story));
        EXPECT_EQ(work.Find<IRasterPictureBlock>() != nullptr, fading == 0);
    }
}

/// A few strokes with labels all around are one if a caption says so.
TEST(RecognizedPictures, KeepsDrawingsWholeThatAreFigures) {
    Tests::CDrawnPage page({1700, 1400});
    page.DrawRing({600, 250, 760, 410}, 5);
    page.Fill({755, 328, 1200, 333}, 0);
    page.Fill({1195, 328, 1200, 700}, 0);
    page.Fill({678, 695, 1200, 700}, 0);
    page.Fill({678, 405, 683, 700}, 0);
    page.Write("The clock", 380, 340);
    page.Write("drives the\nwheels", 900, 400);
    page.Write("The house", 1220, 520);
    page.Write("The tower", 850, 760);
    page.Write("Figure 4.1: The church", 700, 870);
    page.Write(Story, 150, 1000);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_TRUE(work.GetText().starts_with("Figure 4.1: The church")) << work.GetText();
}

TEST(RecognizedPictures, KeepsDrawingsTogetherAboveOneCaption) {
    Tests::CDrawnPage page({1700, 1400});
    page.Write(Story, 150, 150);
    page.DrawRing({200, 600, 300, 700}, 5);
    page.Fill({235, 635, 265, 665}, 0);
    page.Fill({520, 630, 640, 634}, 0);
    page.Fill({520, 670, 640, 674}, 0);
    page.Fill({910, 650, 990, 654}, 0);
    page.DrawRing({1160, 560, 1340, 700}, 5);
    page.Fill({1240, 600, 1260, 620}, 0);
    page.Write("Round", 210, 735);
    page.Write("Double", 530, 735);
    page.Write("Single", 910, 735);
    page.Write("Hollow", 1200, 735);
    const VObj::CString caption = "Figure 1. Several lines that are drawn in the usual way and others that are not";
    page.Write(caption, 180, 785);
    ExpectPicture(page, VObj::CString(Story) + "\n" + caption, {202, 562, 1338, 735});
}

}  // namespace
}  // namespace DocumentProcessing
