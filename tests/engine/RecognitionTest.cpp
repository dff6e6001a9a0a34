#include "engine/DrawnPages.h"
#include "engine/FakePageData.h"
#include "support/Expect.h"

#include <DocumentProcessing/IParamsScriptInterpreter.h>
#include <DocumentProcessing/IProcessingSession.h>
#include <Ocr/ILanguageModels.h>
#include <Ocr/IRecognizerSession.h>

#include <VObj/Errors/RecognitionErrors.h>

#include <cmath>
#include <functional>
#include <numbers>

namespace DocumentProcessing {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* Story =
    "The old clock on the wall had stopped long ago.\n"
    "Nobody in the village knew how to mend it, and\n"
    "so the children learned to read the time from\n"
    "the shadow of the church tower in the square.\n"
    "When the summer came to an end, a stranger with\n"
    "a box of small brass wheels knocked at the door.";

Recognizer::CRecognizerParams English() {
    Recognizer::CRecognizerParams params;
    params.languages = {{u"English", 0x0409, u"abc", {}}};
    return params;
}

/// A block as hosts make them.
template <class Block>
VObj::CPtr<Block> MakeBlock(const char16_t* className, const VObj::CRect& place) {
    const auto block = VObj::CreateObject<Block>(className);
    block->id = VObj::CGuid::Create();
    block->region->SetRect(place);
    return block;
}

/// Answers from a function of the number of calls.
class CCallback final : public IProcessingCallback {
public:
    explicit CCallback(std::function<bool(int)> callerAnswer) : answer(std::move(callerAnswer)) {}

    bool OnProgress(int32_t percent) override {
        if (percent >= 0) {
            EXPECT_GE(percent, last);
            EXPECT_LE(percent, 100);
            last = percent;
        }
        return answer(++calls);
    }
    bool OnTip(ETip tip, VObj::CUnicodeStringView, IBlock*) override {
        tips.push_back(tip);
        return true;
    }
    bool OnRects(int32_t, const VObj::CArray<VObj::CRect>&) override { return true; }

    std::function<bool(int)> answer;
    int calls = 0;
    int32_t last = 0;
    VObj::CArray<ETip> tips;
};

/// The work on one page, from its picture to its texts.
class CWork {
public:
    explicit CWork(const Tests::CDrawnPage& page,
                   VObj::CPtr<Ocr::IRecognizerSession> recognizer =
                       VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"),
                   int resolution = 300)
        : session(VObj::CreateObject<IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
                      ->CreateProcessingSession(page.MakeDocument(resolution), 0, nullptr, std::move(recognizer))) {
        params.recognizer = English();
        // As documents have it unless somebody asks for more.
        params.page.suppressCheckmarks = true;
        params.page.suppressTextOnPictures = true;
        params.page.suppressDoublePageModel = true;
    }

    void Analyze(IProcessingCallback* callback = nullptr) {
        session->AnalyzePageLayout(nullptr, params, *layout, callback);
    }
    void Recognize(IProcessingCallback* callback = nullptr) {
        session->Recognize({}, {}, {}, *data, layout->root->children, callback);
    }
    VObj::CString TextOf(const IBlock& block) const {
        const auto text = data->texts->GetRecognizedText(block.id);
        return text ? VObj::ToUtf8(text->text) : "";
    }
    /// Those of all text blocks.
    VObj::CString GetText() const {
        VObj::CString all;
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (block->GetKind() == EBlockKind::Text) {
                all += (all.empty() ? "" : "\n") + TextOf(*block);
            }
        }
        return all;
    }
    /// The same with a line for each row of a table.
    VObj::CString GetRows() const {
        VObj::CString all;
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (const auto table = VObj::As<ITableBlock>(block)) {
                for (const CTableCell& cell : table->GetCells()) {
                    const VObj::CString text = TextOf(*cell.content);
                    all += (all.empty() || text.empty() ? "" : cell.place.left > 0 ? " " : "\n") + text;
                }
            } else if (block->GetKind() == EBlockKind::Text) {
                all += (all.empty() ? "" : "\n") + TextOf(*block);
            }
        }
        return all;
    }
    template <class Block>
    VObj::CPtr<Block> Find() const {
        for (const VObj::CPtr<IBlock>& block : layout->root->children) {
            if (const auto found = VObj::As<Block>(block)) {
                return found;
            }
        }
        return nullptr;
    }

    CAnalysisParams params;
    VObj::CPtr<Tests::CFakePageData> data = VObj::Make<Tests::CFakePageData>();
    VObj::CPtr<ILayout> layout = data->layout;
    VObj::CPtr<IProcessingSession> session;
};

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
    for (const char* const end : {"ago.", "square.", "door."}) {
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

TEST(Recognition, KeepsSideColumnsApartFromTheTextBesideThem) {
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

TEST(Recognition, TellsFadedLettersFromThoseThatShowThrough) {
    constexpr uint8_t light = 170;
    Tests::CDrawnPage page({1500, 1000});
    page.Write("wheel clock village", 150, 800, light);
    PIX* blurred = pixBlockconv(page.Get(), 2, 2);
    pixCopy(page.Get(), blurred);
    pixDestroy(&blurred);
    page.Write(Story, 450, 250);
    page.Invert();
    page.Shade(0);
    page.Invert();
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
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

TEST(Recognition, TakesNothingThatShowsThroughForADrawing) {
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

TEST(Recognition, WritesAllLettersInTheWantedCase) {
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
        page.Fill({150, y, 754, y + 4}, 130);
        for (const int rim : {4, 0}) {
            if (y < 820) {
                page.Write("Water", 170 + rim, y + 55, rim > 0 ? 130 : 0);
            }
        }
    }
    for (const int x : {150, 500, 750}) {
        page.Fill({x, 500, x + 4, 824}, 130);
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
    for (const ETurn turn : {ETurn::Clockwise, ETurn::CounterClockwise}) {
        SCOPED_TRACE(turn == ETurn::Clockwise ? "upwards" : "downwards");
        Tests::CDrawnPage page({1900, 1500});
        page.Write(label, 400, 60);
        page.Turn(turn == ETurn::Clockwise ? 3 : 1);
        page.Write(Story, 150, 150);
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

TEST(Recognition, TellsWhatWordsLookLike) {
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

TEST(Recognition, LettersInLightInkLoseLittleOfTheirStrokes) {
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

TEST(Recognition, LettersWithSerifsStandOnWideFeet) {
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

TEST(Recognition, TellsUnderlinedWords) {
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

TEST(Recognition, TellsTheColorsOfWords) {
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

TEST(Recognition, ReadsBullets) {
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

TEST(Recognition, KnowsSmallShapesByTheirPlaces) {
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

TEST(Recognition, KeepsTheMarksOfListsInTheirLines) {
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

TEST(Recognition, KnowsItemsWhosePointStandsFarBehindTheirNumber) {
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

TEST(Recognition, ReadsListsInColumnsWhoseItemsHaveSeveralLines) {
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

TEST(Recognition, KeepsSentencesOfItemsTogetherAfterWiderBlanks) {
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

TEST(Recognition, ReadsListsBelowHeadingsInColumns) {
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

TEST(Recognition, ReadsShortArticlesInColumns) {
    const VObj::CString left =
        "Clock\nThe old clock on the wall stopped\nlong ago and nobody in the village\nmends it.\n"
        "Bread\nJohn from the mill has more of it\nthan all of us can eat in a whole\nweek.";
    const VObj::CString right =
        "River\nIt has rained for many days, and\nnow the river is as high as the\nbridge.\n"
        "Apples\nThe trees behind the church are\nfull, and the children may take\nsome.";
    Tests::CDrawnPage page({1500, 1300});
    page.Write(left, 150, 350);
    page.Write(right, 850, 350);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), left + "\n" + right);
}

/// They are closer to each other than the words of some lines.
TEST(Recognition, ReadsColumnsBetweenPaleLines) {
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

/// Headings as large as their texts, as those of tables are.
TEST(Recognition, ReadsShortTextsSideBySide) {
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

/// Items begin further in than their heading, and their lines beside those of the other text.
TEST(Recognition, ReadsListsBesideTextsWithHeadings) {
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
TEST(Recognition, ReadsColumnsThatBeginWithListsAndHeadings) {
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

TEST(Recognition, ReadsTextsBesideSmallTables) {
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

TEST(Recognition, ReadsLinesBesideLargeInitials) {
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

TEST(Recognition, LosesNoFiguresOfPrices) {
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

TEST(Recognition, ReadsReceiptsRowByRow) {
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
        page.Write(price, *price == '1' && price[2] == '.' && price[5] == '.' ? 430 : 620, y);
        text += *name != 0 ? VObj::CString(name) + " " + price + "\n" : "";
        y += 50;
    }
    page.Skew(4);
    page.Shade(0.6);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    VObj::CString found = work.GetRows() + "\n";
    std::erase(found, ' ');  // letters of this font stand close
    std::erase(text, ' ');
    EXPECT_EQ(found, text);
}

TEST(Recognition, KeepsTheHeadsOfColumnsWithFigures) {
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

TEST(Recognition, TellsFivesFromNines) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("5,585.46  5,524.58  5,542.15  5,948.94  5,989.99", 150, 700);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("5,585.46 5,524.58 5,542.15 5,948.94 5,989.99"));
}

TEST(Recognition, TellsZerosOfCodesByTheLettersBesideThem) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Account W002, B003, NW0A11, OK2003 and LO3", 150, 700);
    page.Scale(1.28f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("W002, B003, NW0A11, OK2003"));
}

TEST(Recognition, ReadsNumbersOfAccountsAndOldStyleFigures) {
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

TEST(Recognition, ReadsStrokesBetweenCapitals) {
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

TEST(Recognition, ReadsAmountsBelowZero) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall", 150, 150);
    page.Fill({408, 289, 432, 291}, 0);
    page.Write("3,7", 433, 300);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "The old clock on the wall\n\u22123,7");
}

TEST(Recognition, FindsTheRaisedFiguresOfUnits) {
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

TEST(Recognition, TakesMarksOfNotesForNoPowers) {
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

TEST(Recognition, TakesNoLettersBelowTheirLineForFigures) {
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

TEST(Recognition, TellsColonsAndPointsBetweenWords) {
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

TEST(Recognition, KeepsNarrowBlanksBesideStrokesAndCommas) {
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

TEST(Recognition, KnowsRomanNumbers) {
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

TEST(Recognition, TellsSignsAndUnitsFromLettersThatLookAlike) {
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

TEST(Recognition, JoinsAddressesWithMuchRoomAroundTheirSign) {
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

TEST(Recognition, KeepsTypewrittenWordsWhole) {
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

TEST(Recognition, KeepsNarrowBlanksBeforeSigns) {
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

TEST(Recognition, KeepsNarrowBlanksBetweenDays) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    WriteNarrowly(page, {"Days 4.", "17.", "and 21.", "30."}, 12, 700);
    page.Scale(0.8f);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("Days 4. 17. and 21. 30."));
}

TEST(Recognition, KeepsTheAccentsOfForeignNames) {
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

TEST(Recognition, ReadsTouchingLettersByOthersThatLookTheSame) {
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

TEST(Recognition, TellsTheWordIFromBars) {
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

TEST(Recognition, TellsTheUnitAndTheNameFromAnI) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("Ask lan for 20  I", 150, 700);  // such strokes look the same in many fonts
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("Ask Ian for 20 l"));
}

TEST(Recognition, KeepsArticlesThatAreLowerThanOtherLetters) {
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

TEST(Recognition, FindsTheWordIBetweenOthers) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.Write("so   filled the clock", 150, 700);
    page.Fill({206, 669, 209, 700}, 0);  // too near to the word before it for the engine
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::HasSubstr("so I filled the clock"));
}

TEST(Recognition, TellsPointsBetweenWordsFromStrokes) {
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

TEST(Recognition, ReadsWhereLeadersLead) {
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
    for (const CDots& dots : {CDots{"far apart", 5, 24, 0, false}, CDots{"more than there are letters", 3, 6, 9, false},
                              CDots{"partly too pale", 4, 9, 0, true}}) {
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

TEST(Recognition, KeepsAddressesApartFromWhatStandsBeside) {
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

TEST(Recognition, ReadsTitlesInsideDrawings) {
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

TEST(Recognition, TakesDrawingsOfAFewStrokesForNoLetters) {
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

TEST(Recognition, KeepsTheSignOfALogoApartFromItsName) {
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

TEST(Recognition, KeepsPlansOfBoxesWhole) {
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
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\n" + Story);
    const auto plan = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(plan);
    EXPECT_TRUE(plan->region->GetBoundingRect().IncludesRect({210, 610, 1290, 1090}));
}

TEST(Recognition, ReadsTitlesWithDashesBesideASignOnTheirBand) {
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

TEST(Recognition, TellsDrawingsWithCrossingLinesFromTables) {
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

TEST(Recognition, TakesBoxesThatStandApartInRowsForDrawings) {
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

TEST(Recognition, FindsTitlesAndLabelsOfChartsThatStandApart) {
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
}

TEST(Recognition, TakesSignaturesForPictures) {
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
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nYours sincerely,\nJohn Berg");
    const auto signature = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(signature);
    EXPECT_TRUE(signature->region->IncludesRect({170, 570, 560, 650}));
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

TEST(Recognition, ReadsTextsInFramesWithRoundCorners) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    constexpr int radius = 50;
    constexpr VObj::CRect frame{200, 600, 900, 800};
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
    page.Write("Invoice\nwithin a month", 260, 690);
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), VObj::CString(Story) + "\nInvoice\nwithin a month");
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

TEST(Recognition, KeepsSlantedStampsAsPictures) {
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

TEST(Recognition, ReadsLinksWhoseLineTouchesTheLetters) {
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

TEST(Recognition, ReadsColouredWordsBesideOthers) {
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

TEST(Recognition, ReadsWhatStandsAboveAllElseFirst) {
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

TEST(Recognition, FindsTheTextsOfLargeNewspapers) {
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

TEST(Recognition, FindsTheWholeOfAPictureWithALightSky) {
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

TEST(Recognition, KeepsParagraphsBesideAPictureWhole) {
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

TEST(Recognition, TellsDarkPhotosFromTheLidOfAScanner) {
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

TEST(Recognition, KeepsPicturesWithManySmallEdgesAndTextsOnTintedGround) {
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

TEST(Recognition, KeepsChartsWhole) {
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
        if (hasBars) {  // with a legend
            page.Fill({1470, 700, 1500, 730}, 110);
            page.Write("Men", 1520, 728);
            page.Fill({1470, 780, 1500, 810}, 180);
            page.Write("All", 1520, 808);
        }
        page.Write("How many people came", 150, 1380);
        CWork work(page);
        work.Analyze();
        work.Recognize();
        EXPECT_EQ(work.GetText(), Story + VObj::CString("\nHow many people came"));
        const auto isPicture = [](const auto& block) { return block->GetKind() == EBlockKind::RasterPicture; };
        EXPECT_EQ(std::ranges::count_if(work.layout->root->children, isPicture), 1);
    }
}

TEST(Recognition, TellsTreesOfBoxesFromTables) {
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

TEST(Recognition, TellsDiagramsFromFramedTexts) {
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
TEST(Recognition, KeepsNumbersOfChartsWithTintedGroundsOrThinCurves) {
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

TEST(Recognition, KeepsSolidShapesWithTheArrowsAroundThem) {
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
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), Story);
    const auto drawing = work.Find<IRasterPictureBlock>();
    ASSERT_TRUE(drawing);
    EXPECT_TRUE(drawing->region->GetBoundingRect().IncludesRect({402, 702, 998, 1098}));
}

TEST(Recognition, KeepsChartsWithThinBars) {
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

TEST(Recognition, KeepsThickBarsAndTouchingLettersOfTitles) {
    Tests::CDrawnPage page({1700, 800});
    page.Fill({150, 160, 1550, 184}, 90);
    page.Write("St Mary and her friends", 150, 300);
    page.Fill({160, 285, 195, 289}, 0);
    page.Color({140, 240, 900, 320}, Kavari::CBlockColor::FromChannels(110, 50, 140));
    page.Write(Story, 150, 450);
    CWork work(page);
    work.Analyze();
    EXPECT_TRUE(work.Find<ISeparatorBlock>());
    EXPECT_FALSE(work.Find<IRasterPictureBlock>());
}

TEST(Recognition, KeepsTablesOnTintedGround) {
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

TEST(Recognition, FindsTablesWhoseCellsOnlyHaveGrounds) {
    for (const int gap : {4, 13}) {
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
                page.Fill({x, y, x + (isWide ? 600 : 300) - gap, y + 90 - gap}, row == 0 || column == 0 ? 200 : 235);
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

TEST(Recognition, KeepsHeadsApartWhoseGroundIsAsDarkAsTheLineBelow) {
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

TEST(Recognition, ReadsNothingInPhotos) {
    for (const VObj::CString text : {"", "The old church tower"}) {
        SCOPED_TRACE(text);
        Tests::CDrawnPage page({1500, 1000});
        page.Fill({0, 300, 1500, 1000}, 130);
        uint32_t random = 7;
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

/// Each block behind a semicolon, the cells of a table between bars.
VObj::CString Describe(const CWork& work) {
    VObj::CString all;
    for (const VObj::CPtr<IBlock>& block : work.layout->root->children) {
        all += all.empty() ? "" : "; ";
        if (const auto table = VObj::As<ITableBlock>(block)) {
            for (const CTableCell& cell : table->GetCells()) {
                all += (cell.place.left > 0 ? "|" : cell.place.top > 0 ? " / " : "") + work.TextOf(*cell.content);
            }
        } else if (const auto mark = VObj::As<ICheckmarkBlock>(block)) {
            all += mark->state == 1 ? "[x]" : "[ ]";
        } else {
            all += block->GetKind() == EBlockKind::Text ? work.TextOf(*block) : "(picture)";
        }
    }
    std::ranges::replace(all, '\n', ' ');
    return all;
}

void DrawFrame(Tests::CDrawnPage& page, const VObj::CRect& rect) {
    page.Fill(rect, 0);
    page.Fill({rect.left + 3, rect.top + 3, rect.right - 3, rect.bottom - 3}, 255);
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

/// Where one is to cut, a row of dashes goes over free paper. Leaders, borders of tables and dirt are none.
TEST(Recognition, FindsDashedLinesToCutAlong) {
    Tests::CDrawnPage page({1500, 1700});
    const auto drawDashes = [&](int left, int right, int y, int width, int step) {
        for (int x = left; x < right; x += step) {
            page.Fill({x, y, x + width, y + 4}, 0);
        }
    };
    page.Write("Nobody in the village knew how to mend it, and\nso the children learned to wait for it", 150, 200);
    drawDashes(150, 1350, 400, 20, 34);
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
    EXPECT_NEAR(lines[0].left, 150, 5);
    EXPECT_NEAR(lines[0].right, 1340, 25);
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
    } cases[] = {
        {"Printed for the old library",
         [](auto& page) {
             page.Write("Printed for the old library", 300, 230);
             page.Turn(3);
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
         }},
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
    for (const auto& [text, draw, place, choose] : cases) {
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
            EXPECT_EQ(Describe(work) == text, isChosen) << Describe(work);
            const VObj::CRect last = work.data->texts->GetRecognizedText(block->id)->chars.back().rect;
            EXPECT_TRUE(place.IncludesRect(last) || !isChosen);
        }
    }
}

TEST(Recognition, FindsTablesWithFaintLinesAndADarkHead) {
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
TEST(Recognition, ReadsDarkHeadsWithFewLetters) {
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

TEST(Recognition, FindsTheCellsOfTablesWithoutLines) {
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

TEST(Recognition, ReadsCellsWithoutTheLinesThatCrossThem) {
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

TEST(Recognition, FindsTablesOfNumbersWithoutUprightLines) {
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

TEST(Recognition, KeepsRowsWholeWhereFiguresReachBelowTheirLine) {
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

/// Rows of a table stand at one height, but these drift apart.
TEST(Recognition, KeepsAddressesApartFromNumbersBesideThem) {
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

/// Where all of them do, they are as low as small letters.
TEST(Recognition, KeepsTheRowsOfTimesInOldFigures) {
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
TEST(Recognition, KeepsTheRowsOfDegrees) {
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
TEST(Recognition, KeepsTheRowsOfUnits) {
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

/// They are no head of a table that would reach over both.
TEST(Recognition, KeepsHeadingsOfAPictureAndATableBesideEachOther) {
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

/// A table's first line is often drawn below the names of its columns.
TEST(Recognition, FindsHeadsAboveTheLinesOfTables) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write("Prices from the first of April", 150, 150);
    page.Write("Ticket", 170, 290);
    page.Write("Adult", 620, 290);
    page.Write("Child", 1000, 290);
    for (int y = 310; y <= 550; y += 80) {
        page.Fill({150, y, 1302, y + 3}, 0);
    }
    for (const int x : {150, 600, 980, 1299}) {
        page.Fill({x, 310, x + 3, 550}, 0);
    }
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
    EXPECT_EQ(Describe(work), "Prices from the first of April; Ticket|Adult|Child" + row + row + row +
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
TEST(Recognition, KeepsCarriedSumsInTheirTable) {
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
TEST(Recognition, KeepsHeadingsOfRowsBelowTheHead) {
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
TEST(Recognition, KeepsADateAboveItsProgramme) {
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
TEST(Recognition, KeepsRowsTogetherWhoseCellsAllGoOn) {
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
TEST(Recognition, FindsRowsBetweenTheLinesOfTables) {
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

/// Sums below them may have lines, so that they are the smaller part of their table.
TEST(Recognition, FindsRowsBetweenTheLinesOfHeadsAndSums) {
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

/// What stands on a dark band across the whole table is no cell of it.
TEST(Recognition, ReadsTitlesOnDarkBandsAboveTheirTables) {
    Tests::CDrawnPage page({1500, 800});
    page.Fill({150, 145, 1253, 222}, 60);
    page.Write("Readings", 170, 200, 255);
    for (int y = 222; y <= 462; y += 80) {
        page.Fill({150, y, 1253, y + 3}, 0);
    }
    for (const int x : {150, 700, 1250}) {
        page.Fill({x, 222, x + 3, 465}, 0);
    }
    for (const int y : {280, 360, 440}) {
        page.Write("Water", 170, y);
        page.Write("Seven", 720, y);
    }
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(Describe(work), "Readings; Water|Seven / Water|Seven / Water|Seven");
}

/// Lines end between them, which those of one table don't.
TEST(Recognition, TellsTablesSideBySideFromOneTable) {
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

TEST(Recognition, ReadsHeadsOverSeveralColumnsOfLinedTables) {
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

TEST(Recognition, KeepsTheLinesOfCellsBesideNumbersTogether) {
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
TEST(Recognition, KeepsHeadsTogetherThatEndAtOneHeight) {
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
TEST(Recognition, KeepsHeadingsOfRowsThatHaveFewTallLetters) {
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
TEST(Recognition, KeepsRowsWhoseShorterTextsStandBesideTheMiddle) {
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
TEST(Recognition, KeepsHeadsOfTwoLinesInOneRow) {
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
TEST(Recognition, KeepsCellsThatStandALittleHigherInTheirRow) {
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

/// It isn't the curve of a chart, nor is what follows its names.
TEST(Recognition, KeepsLinedTablesThatHaveLittleInThem) {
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

TEST(Recognition, EndsTablesWhereLinesOfTextFollow) {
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
TEST(Recognition, TellsListsOfPricesBesideEachOtherApart) {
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

/// Their rows stand at the same heights, as those of one table do.
TEST(Recognition, TellsRecipesBesideEachOtherApart) {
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
TEST(Recognition, TellsAListFromTheTextBesideIt) {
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

/// With more room above it, a heading like the first one or the same head once more begins another table.
TEST(Recognition, TellsTablesBelowEachOtherApart) {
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

/// On forms they begin next to the lines, in diagrams they stand in the middle.
TEST(Recognition, TellsASingleRowOfCellsFromADiagram) {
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

TEST(Recognition, KeepsTheOnlyNameOfAColumnInItsTable) {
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
TEST(Recognition, KeepsASignAboveAColumnInItsTable) {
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

/// They look like lists beside each other, but begin together in each row.
TEST(Recognition, KeepsNumberedTextsOfOneRowTogether) {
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

/// They may seem to be the letters of one word that stand apart.
TEST(Recognition, TellsNarrowColumnsOfNumbersApart) {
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

/// A "1" alone looks like an "I" in some fonts. But the name of a column may look like one of its cells by chance.
TEST(Recognition, ReadsOnesInColumnsOfNumbers) {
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

TEST(Recognition, ReadsCodesAndUnits) {
    Tests::CDrawnPage page({1500, 1000});
    page.Write(Story, 150, 150);
    page.WriteBefore("Hill Farm, SA46 OBX, has 24 m", 700, 700);  // an "O" looks like a zero in many fonts
    page.Write("of glass", 740, 700);
    page.Write("The children saw TWO OBX cars.", 150, 800);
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
    EXPECT_THAT(work.GetText(), testing::HasSubstr("TWO OBX"));
    EXPECT_THAT(work.GetText(), testing::HasSubstr("B003 F002"));
}

TEST(Recognition, TellsLettersThatLookTheSameAndFindsLostBlanks) {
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

TEST(Recognition, ReadsUnitsThatStandAlone) {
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

TEST(Recognition, ReadsTheRingOfOrdinals) {
    Tests::CDrawnPage page({1500, 600});
    page.Write("The old clock on the wall had stopped at 10 in 2030 or 2040.", 150, 150);
    int y = 230;
    for (const char* const begin : {"The house n.", "The class 3.", "The class 12."}) {
        page.WriteBefore(begin, 700, y);
        page.DrawRing({703, y - 29, 715, y - 14}, 2.5);
        page.Write("12 is old", 731, y);
        y += 80;
    }
    page.Fill({703, 298, 715, 300}, 0);  // below that of many fonts is a line
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_THAT(work.GetText(), testing::EndsWith("The house n.\u00BA 12 is old\nThe class 3.\u00BA 12 is old\n"
                                                  "The class 12.\u00BA 12 is old"));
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

TEST(Recognition, ReadsZerosThatStandAlone) {
    const auto drawZero = [](Tests::CDrawnPage& page, int y) { page.DrawRing({510, y - 25, 528, y}, 2.6); };
    EXPECT_EQ(ReadCells("Rest", drawZero), "Work|Rest / Walls|0 / Floors|0 / Doors|0");
}

TEST(Recognition, ReadsCrossesThatStandAlone) {
    Tests::CDrawnPage cross({90, 70});
    cross.WriteHeading("X", 25, 55);
    cross.Lean(8);
    const auto drawCross = [&](Tests::CDrawnPage& page, int y) {
        pixRasterop(page.Get(), 510, y - 55, 80, 68, PIX_SRC & PIX_DST, cross.Get(), 0, 0);
    };
    EXPECT_EQ(ReadCells("Done", drawCross), "Work|Done / Walls|X / Floors|X / Doors|X");
}

TEST(Recognition, ReadsCommasWhoseTailIsThin) {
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

TEST(Recognition, TellsLitresFromFigures) {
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

TEST(Recognition, TellsPoundsFromDollars) {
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

TEST(Recognition, TellsGramsFromNines) {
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

TEST(Recognition, KeepsAddressesInFacesOfTypewriters) {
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

/// It may stand so close to a figure that they seem to be one word, and is higher in some faces than in others.
TEST(Recognition, ReadsTheSignBetweenTwoMeasures) {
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

TEST(Recognition, ReadsTicksInCells) {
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

TEST(Recognition, ReadsAccentsOfShortTextsInAnyOfTheLanguages) {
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

TEST(Recognition, NamesKeepAccentsInTextsOfAnotherLanguage) {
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

TEST(Recognition, ReadsDamagedWordsAsTheDictionaryHasThem) {
    Tests::CDrawnPage page({900, 300});
    page.Write("Carry the shoes and turned", 100, 160);
    page.Fill({350, 130, 355, 165}, 255);  // of the "o", a "c" is left
    CWork work(page);
    work.Analyze();
    work.Recognize();
    EXPECT_EQ(work.GetText(), "Carry the shoes and turned");
}

/// They look like others that it knows, but for a stroke or their place.
TEST(Recognition, ReadsLettersAndSignsThatTheModelDoesNotKnow) {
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

TEST(Recognition, ReadsFractions) {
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

    // The bytes 00, 9F and FF as a Data Matrix code.
    constexpr uint32_t rows[] = {0xAAA, 0xE29, 0xD98, 0xB01, 0x908, 0xE63, 0x9F0, 0xC3F, 0x90A, 0x98D, 0xCE2, 0xFFF};
    Tests::CDrawnPage matrix({500, 500});
    for (int y = 0; y < 12; ++y) {
        for (int x = 0; x < 12; ++x) {
            matrix.Fill({100 + 15 * x, 100 + 15 * y, 115 + 15 * x, 115 + 15 * y}, rows[y] >> (11 - x) & 1U ? 0 : 255);
        }
    }
    CWork bytes(matrix);
    params.encodeBinaryDataAsText = true;
    bytes.session->DetectBarcodes(nullptr, {}, params, *bytes.layout, bytes.data.Get(), nullptr);
    ASSERT_TRUE(bytes.Find<IBarcodeBlock>());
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
    page.Write("80158", 200, 160);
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
