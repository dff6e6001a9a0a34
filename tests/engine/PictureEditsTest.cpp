/*
 * Draws pages with a known text, damages them pixel by pixel, runs the picture edits on them and
 * judges the outcome. There are two measures: the average distance of levels from a clean page,
 * and the text that layout analysis and recognition find in the picture. A table of faults with
 * their edits serves two tests, one that the fault shrinks and one that clean pages stay readable.
 * Several checks compare document pointers, because an edit that finds nothing to do is expected
 * to hand back the very document it was given. The later tests cover geometry, colours, forms, odd
 * sizes, checkmarks, cropping and splitting.
 */
#include "engine/DrawnPages.h"
#include "engine/FakePageData.h"
#include "support/Expect.h"

#include <DocumentProcessing/IDocumentSaver.h>
#include <DocumentProcessing/IImageDocumentEditor.h>
#include <DocumentProcessing/IProcessingSession.h>
#include <Image/ColorParams.h>
#include <Image/ICrop.h>
#include <Image/IImageTransformationServices.h>
#include <ImageDocument/Params.h>
#include <Ocr/IRecognizerSession.h>

#include <cmath>
#include <functional>
#include <random>

/// Pages are drawn, spoiled as cameras, scanners and people do it, and mended. What counts is the picture in the end.
namespace ImageDocument {
namespace {

using CDocumentPtr = VObj::CPtr<IImageDocument>;
using Tests::CDrawnPage;
using Tests::GetPixel;
using Tests::Story;
using VObj::CreateObject;

constexpr uint8_t Paper = 225;

/// The level of the old page at a place; beyond its edges it goes on as it ends.
using CLight = std::function<int(double x, double y)>;

// A page of 1500 to 700 pixels with the known text on it. The faults defined here all go through
// Redraw, so they can be applied one after another, each to the result of the last.
class CSpoiledPage : public CDrawnPage {
public:
    // Another paper level gives the clean page that an edit is expected to produce when it also
    // changes the background.
    explicit CSpoiledPage(uint8_t paper = Paper, uint8_t ink = 0) : CDrawnPage({1500, 700}) {
        Fill({0, 0, 1500, 700}, paper);
        Write(Story, 150, 200, ink);
    }

    /// Each pixel becomes what the function makes of its place and of the old page.
    void Redraw(const std::function<int(int x, int y, const CLight& old)>& makeLight) {
        // The function reads from this copy while the page is overwritten. Without it, faults that
        // look at neighbouring pixels, as Move and Bend do, would read pixels already changed.
        PIX* copy = pixCopy(nullptr, Get());
        const CLight old = [copy](double x, double y) {
            l_uint32 light = 0;
            // Places are rounded and then held inside the page, so (-3.2, 700) reads the pixel (0,
            // 699).
            pixGetPixel(copy, std::clamp(static_cast<int>(std::lround(x)), 0, pixGetWidth(copy) - 1),
                        std::clamp(static_cast<int>(std::lround(y)), 0, pixGetHeight(copy) - 1), &light);
            return static_cast<int>(light);
        };
        for (int y = 0; y < pixGetHeight(copy); ++y) {
            for (int x = 0; x < pixGetWidth(copy); ++x) {
                // Results may leave the range of a byte, such as paper of 225 with noise of 40,
                // and are cut to 0..255 here.
                pixSetPixel(Get(), x, y, static_cast<l_uint32>(std::clamp(makeLight(x, y, old), 0, 255)));
            }
        }
        // The function handed to makeLight reads this copy, so it must not be kept beyond the
        // call.
        pixDestroy(&copy);
    }
    // Changes the given share of the pixels by up to the given number of levels, up or down.
    void AddNoise(int most, double share = 1) {
        uint32_t random = 1;
        // Starts from a fixed number, so each run sees the same noise. The sum wraps around in 32
        // bits, and the shift drops the lowest bits, which repeat soonest in such a generator.
        const auto next = [&random] { return (random = random * 1664525 + 1013904223) >> 8; };
        Redraw([&](int x, int y, const CLight& old) {
            // With 40 the remainder is 0..80, and the noise is thus -40..40.
            const int noise = static_cast<int>(next() % (2 * static_cast<uint32_t>(most) + 1)) - most;
            // A share of 0.04 lets remainders below 40 of 1000 through, which is 4 percent; with 1
            // every pixel gets its noise.
            return old(x, y) + (next() % 1000 < share * 1000 ? noise : 0);
        });
    }
    void Move(double length, double degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        Redraw([=](int x, int y, const CLight& old) {
            int sum = 0;
            constexpr int steps = 20;
            for (int i = 0; i < steps; ++i) {
                // Samples lie in the middle of 20 equal parts around the pixel: for a length of 13
                // they run from -6.175 to 6.175. The average smears the picture evenly to both
                // sides, so the text keeps its place.
                const double place = ((i + 0.5) / steps - 0.5) * length;
                sum += old(x + place * std::cos(angle), y + place * std::sin(angle));
            }
            return sum / steps;
        });
    }
    /// How much higher than on the straight page things stand.
    static double GetBend(double x) { return 60 * std::sin(x / 1500 * std::numbers::pi); }
    void Bend() {
        // Rows count downwards, so reading from further below lifts things: by nothing at the left
        // edge and by 60 pixels in the middle, at 750.
        Redraw([](int x, int y, const CLight& old) { return old(x, y + GetBend(x)); });
    }
};

VObj::CPtr<DocumentProcessing::IProcessingSession> Analyze(const CDocumentPtr& document) {
    return CreateObject<DocumentProcessing::IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
        ->CreateProcessingSession(document, 0, nullptr, CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"));
}

// Answers the texts of the blocks in the order of the layout, joined by line breaks. Blocks
// without recognized text add nothing.
VObj::CString ReadText(const CDocumentPtr& document) {
    const auto session = Analyze(document);
    const auto layout = CreateObject<DocumentProcessing::ILayout>(u"DocumentProcessing.Layout");
    const auto data = VObj::Make<Tests::CFakePageData>();
    DocumentProcessing::CAnalysisParams params;
    params.recognizer.languages = {{u"English", 0x0409, u"abc", {}}};
    // Has to come first, as Recognize works on the blocks that this call puts into the layout.
    session->AnalyzePageLayout(nullptr, params, *layout, nullptr);
    session->Recognize({}, {}, {}, *data, layout->root->children, nullptr);
    VObj::CString all;
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : layout->root->children) {
        if (const auto text = data->texts->GetRecognizedText(block->id)) {
            all += (all.empty() ? "" : "\n") + VObj::ToUtf8(text->text);
        }
    }
    return all;
}

CDocumentPtr MakeDocument(const VObj::CPtr<Image::IImage>& image) {
    return CreateObject<ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools")->Make(image);
}

/// The steps that are not named are left out.
VObj::CArray<CDocumentPtr> Prepare(const CDocumentPtr& source, VObj::CEnumSet<EPreprocessing> steps,
                                   const CSolitaireSplit& split = {}) {
    IDocumentCreationParams params;
    CPreprocessings wanted{steps, {}};
    for (int32_t i = 0; i < VObj::EnumInfo<EPreprocessing>::Count; ++i) {
        // Unwanted steps are disabled one by one, since some run without being asked for: the
        // perspective test gets its correction from parameters that name no step at all.
        if (const auto step = static_cast<EPreprocessing>(i); !steps.Has(step)) {
            wanted.disabled.Add(step);
        }
    }
    params.values.preprocessings.Add({}, {}, wanted);
    params.values.solitaireSplit.Add({}, {}, split);
    // Only the image is passed on, so the report and the coordinates of the new documents begin
    // with this preparation. The answer is an array because one picture may be split into several.
    return CreateObject<IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
        ->Create(source->GetImage(), &params);
}

/// How far levels are off on an average.
double MeasureDistance(const Image::IImage& a, const Image::IImage& b) {
    const VObj::CSize size = a.GetSize();
    EXPECT_EQ(size, b.GetSize());
    int64_t sum = 0;
    for (int32_t y = 0; y < size.height; ++y) {
        for (int32_t x = 0; x < size.width; ++x) {
            // Both levels become signed before the subtraction; a darker pixel minus a lighter one
            // would otherwise wrap around to a huge number.
            sum += std::abs(static_cast<int32_t>(GetPixel(a, x, y)) - static_cast<int32_t>(GetPixel(b, x, y)));
        }
    }
    return static_cast<double>(sum) / size.width / size.height;
}

const VObj::CPtr<IImageDocumentEditor>& Editor() {
    // Made at the first call and shared by the tests from then on. It is never deleted, so no
    // destructor runs for it at the end of the program.
    static const auto* const editor = new VObj::CPtr<IImageDocumentEditor>(
        CreateObject<IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor"));
    return *editor;
}

/// An edit that is known by the name of its transformer. Without anything to do it gives the same document.
template <class Params = Image::ILocalContrastParams>
auto Transformer(const char16_t* name, const Params& params = {}) {
    // Name and parameters are captured by value, because the edit is stored in the table and runs
    // long after this function has returned.
    return [=](const CDocumentPtr& document) {
        const auto image = document->GetImage();
        const auto changed = CreateObject<Image::IImageTransformer>(name)->Transform(image, &params).image;
        // Keeps the document itself when the transformer answers the same image, which the test
        // with clean pages relies on.
        return changed == image ? document : MakeDocument(changed);
    };
}

// A fault, the edit against it and the measure of success. The distance left after the edit must
// be below the distance before, times rest; with 20 before and a rest of 0.3 that is 6.
struct CMend {
    const char* fault;
    std::function<void(CSpoiledPage& page)> spoil;
    std::function<CDocumentPtr(const CDocumentPtr& document)> edit;
    /// How much of the fault may be left.
    double rest;
    /// What the paper becomes.
    uint8_t paper = Paper;
};

VObj::CArray<CMend> GetMends() {
    using Image::CDenoiseParams;
    using Image::EDenoising;
    const auto shade = [](CSpoiledPage& page) { page.Shade(0.2); };
    const auto addGrain = [](CSpoiledPage& page) { page.AddNoise(40); };
    // The same shade appears three times with different paper levels, since each edit settles the
    // background at its own one: 207, 250 or 190. The distance is taken from a page of that level,
    // so a wrong background counts as a remaining fault.
    return {
        {"a lamp at one side", shade,
         Transformer(u"Image.BrightnessEqualizationTransformer", Image::IBrightnessEqualizationParams()), 0.05, 207},
        {"dark paper", shade,
         Transformer(u"Image.BrightnessEqualizationTransformer", Image::IBrightnessEqualizationParams({true})), 0.1,
         250},
        {"a shadow", shade, [](const CDocumentPtr& document) { return Editor()->CorrectShadowsHighlights(document); },
         0.3, 190},
        {"a scanner's lid",
         [](CSpoiledPage& page) {
             // Darkens the first 100 columns towards the left edge: at 0 paper falls to 225 * 40 /
             // 140 = 64, and from 100 on the factor is 1.
             page.Redraw([](int x, int y, const CLight& old) { return old(x, y) * (x < 100 ? x + 40 : 140) / 140; });
         },
         [](const CDocumentPtr& document) { return Editor()->RemoveScannerShadow(document); }, 0.3},
        {"pale letters",
         [](CSpoiledPage& page) {
             // Leaves a quarter of the contrast: black becomes 225 - 225 / 4 = 169, while paper
             // stays at 225.
             page.Redraw([](int x, int y, const CLight& old) { return Paper - (Paper - old(x, y)) / 4; });
         },
         Transformer(u"Image.LocalContrastTransformer"), 0.5},
        {"grey paper with grain",
         [](CSpoiledPage& page) {
             // Paper drops to 225 * 2 / 3 = 150 before the noise comes on top, yet the edit has to
             // bring it to full white.
             page.Redraw([](int x, int y, const CLight& old) { return old(x, y) * 2 / 3; });
             page.AddNoise(12);
         },
         [](const CDocumentPtr& document) { return Editor()->ApplyLocalContrast(document, {}); }, 0.1, 255},
        {"grain", addGrain, [](const CDocumentPtr& document) { return Editor()->ApplySigmaFilter(document, {}); }, 0.3},
        {"a film's grain", addGrain,
         Transformer(u"Image.DenoiseTransformer", Image::IDenoiseParams({EDenoising::Noise2, false})), 0.3},
        {"specks", [](CSpoiledPage& page) { page.AddNoise(255, 0.04); },
         Transformer(u"Image.DenoiseTransformer", Image::IDenoiseParams({EDenoising::Noise1, false})), 0.4},
        {"a printed raster",
         [](CSpoiledPage& page) {
             // A chessboard of squares of two pixels, lighter and darker by 25 in turn, so paper
             // changes between 250 and 200.
             page.Redraw(
                 [](int x, int y, const CLight& old) { return old(x, y) + ((x / 2 + y / 2) % 2 * 2 - 1) * 25; });
         },
         Transformer(u"Image.TextureSmoother"), 0.3},
    };
}

TEST(PictureEdits, MendWhatTheyAreNamedAfter) {
    for (const CMend& mend : GetMends()) {
        SCOPED_TRACE(mend.fault);
        // The goal is drawn afresh instead of spoiling and restoring one page, so it carries no
        // trace of the fault.
        const auto clean = CSpoiledPage(mend.paper).MakeDocument();
        CSpoiledPage page;
        mend.spoil(page);
        const CDocumentPtr spoiled = page.MakeDocument();
        const CDocumentPtr mended = mend.edit(spoiled);
        ASSERT_NE(mended, nullptr);
        const double before = MeasureDistance(*spoiled->GetImage(), *clean->GetImage());
        // Makes sure that the fault is really there; with a distance near zero the ratio below
        // would tell nothing.
        EXPECT_GT(before, 2);
        EXPECT_LT(MeasureDistance(*mended->GetImage(), *clean->GetImage()), before * mend.rest);
    }
}

TEST(PictureEdits, MovedPagesCanBeReadAgain) {
    CSpoiledPage page;
    page.Move(13, 30);
    const CDocumentPtr moved = page.MakeDocument();
    // The blur must be strong enough to spoil the reading, or the next check would pass without
    // any mending.
    EXPECT_NE(ReadText(moved), Story);
    EXPECT_EQ(ReadText(Editor()->RemoveMotionBlur(moved, *moved->GetWholeRegion())), Story);
}

TEST(PictureEdits, LeaveCleanPagesReadable) {
    const CDocumentPtr clean = CSpoiledPage().MakeDocument();
    // Goes through a grey page and one of black and white.
    for (const CDocumentPtr& page : {clean, Editor()->ToBlackAndWhite(clean)}) {
        // These two have to recognize that there is nothing to mend and answer the same document,
        // not merely a similar one.
        EXPECT_EQ(Editor()->RemoveMotionBlur(page, *page->GetWholeRegion()), page);
        EXPECT_EQ(Editor()->StraightenLines(page, Kavari::BlackColor), page);
        for (const CMend& mend : GetMends()) {
            SCOPED_TRACE(mend.fault);
            const CDocumentPtr edited = mend.edit(page);
            // An edit from the table may change a clean page, but then the text must still be read
            // without an error. The slow reading is skipped if the document is the same.
            EXPECT_TRUE(edited == page || ReadText(edited) == Story);
        }
    }
}

TEST(PictureEdits, BentLinesBecomeStraightAndTellWhereTheyWere) {
    constexpr VObj::CPoint mark{1200, 600};
    CSpoiledPage page;
    // A black square of 24 pixels around the mark, drawn before the bending so that it moves along
    // with the text.
    page.Fill({mark.x - 12, mark.y - 12, mark.x + 12, mark.y + 12}, 0);
    page.Bend();
    const CDocumentPtr straight =
        Prepare(page.MakeDocument(), {EPreprocessing::StraightenLines, EPreprocessing::CorrectSkew}).front();
    // Skew correction was allowed too, but must not be reported, as the page has no slant left to
    // correct.
    EXPECT_EQ(straight->GetReport().steps, VObj::CEnumSet<EPreprocessing>{EPreprocessing::StraightenLines});
    EXPECT_THAT(ReadText(straight), testing::StartsWith(Story));  // the mark may be a bullet

    VObj::CMemoryFile file(u"archive");
    const auto saver = CreateObject<IDocumentSaver>(u"DocumentProcessing.DocumentSaver");
    VObj::CArchive storing(file, VObj::CArchive::EDirection::Storing);
    saver->Store(*straight, storing);
    // Closed before the file is rewound, so that everything is written when loading begins at the
    // start. The checks below use the loaded document, which shows that the way back to the source
    // is stored as well.
    storing.Close();
    file.Seek(0);
    VObj::CArchive loading(file, VObj::CArchive::EDirection::Loading);
    const CDocumentPtr loaded = saver->Load(loading);
    const auto converter = loaded->GetCoordinatesConverter();
    // Where the mark stands on the bent page: 60 * sin(0.8 pi) is about 35, so it has moved from
    // 600 up to 565.
    const VObj::CPoint bent{mark.x, mark.y - static_cast<int32_t>(std::lround(CSpoiledPage::GetBend(mark.x)))};
    const VObj::CPoint place = converter->FromSource(bent);
    EXPECT_LT(GetPixel(*loaded->GetImage(), place.x, place.y), 50U);
    // The square reaches 12 pixels from its middle, so 20 pixels above and below there must be
    // paper. A converter that is off by more than about 8 pixels in height fails one of these
    // checks.
    EXPECT_GT(GetPixel(*loaded->GetImage(), place.x, place.y - 20), 200U);
    EXPECT_GT(GetPixel(*loaded->GetImage(), place.x, place.y + 20), 200U);
    // Rounding may cost one pixel in all on the way there and back.
    const VObj::CPoint back = converter->ToSource(place);
    EXPECT_LE(std::abs(back.x - bent.x) + std::abs(back.y - bent.y), 1);
}

TEST(PictureEdits, PicturesAndMapsAreNotBent) {
    constexpr int32_t size = 1200;
    std::mt19937 random(1);
    CDrawnPage grain({2 * size, 2 * size});
    for (int32_t y = 0; y < 2 * size; ++y) {
        for (int32_t x = 0; x < 2 * size; ++x) {
            grain.Fill({x, y, x + 1, y + 1}, static_cast<uint8_t>(random() % 256));
        }
    }
    CDrawnPage map({size, size});
    for (int32_t i = 0; i < 30; ++i) {  // names that run along roads
        const int32_t x = 50 + i % 3 * 400 + static_cast<int32_t>(random() % 100);
        const int32_t y = 60 + i / 3 * 110 + static_cast<int32_t>(random() % 50);
        // The three names in a row climb, run level and fall: 3 pixels up, 0, or 3 down for every
        // 30 to the right. Side by side they resemble one arched line, which must not be taken for
        // a bent page.
        const int32_t step = i % 3 * 3 - 3;
        for (int32_t letter = 0; letter < 6; ++letter) {
            map.Write("n", x + letter * 30, y + letter * step);
        }
    }
    for (const CDrawnPage* const picture : {&grain, &map}) {
        SCOPED_TRACE(picture == &map ? "a map" : "grain");
        const CDocumentPtr document = picture->MakeDocument();
        // The same document is expected, so not even a slight correction is allowed.
        EXPECT_EQ(Editor()->StraightenLines(document, Kavari::BlackColor), document);
    }
}

TEST(PictureEdits, StampsComeOffAndTheirPrintStays) {
    // Supplies the known page as coloured rows with a red ring drawn over it, without changing the
    // page itself.
    struct CStamped final : public Image::IRGBImageFetcher {
        CSpoiledPage page;
        void Fetch(int32_t row, Image::IByteRowsSink& sink) override {
            const std::span<uint8_t> pixels = sink.GetRowBuffer(row);
            for (std::size_t i = 0; i < pixels.size(); ++i) {
                l_uint32 light = 0;
                const auto x = static_cast<int32_t>(i / 3);
                pixGetPixel(page.Get(), x, row, &light);
                // The ring lies around (600, 350) with a radius of 180 and is about 20 pixels
                // wide.
                const bool isStamped = std::abs(std::hypot(x - 600, row - 350) - 180) < 10;
                // Three bytes make a pixel, and the first one, red, keeps its level. Paper under
                // the ring becomes 225, 56, 56, while black print stays black and can be told from
                // the stamp.
                pixels[i] = static_cast<uint8_t>(isStamped && i % 3 != 0 ? light / 4 : light);
            }
        }
    } rows;
    const auto services = Tests::GetImageServices();
    const auto stamped = services->FromRows(*services->MakeInfo({1500, 700}, 300, 300), rows);
    const auto countRed = [](const Image::IImage& image) {
        int32_t count = 0;
        for (int32_t y = 0; y < 700; ++y) {
            for (int32_t x = 0; x < 1500; ++x) {
                const uint32_t pixel = GetPixel(image, x, y);
                // Red must exceed blue by more than 40: 225 against 56 counts, grey never does, as
                // its parts are equal.
                count += (pixel >> 16) > (pixel & 0xFF) + 40;
            }
        }
        return count;
    };
    // The ring covers about 2 * pi * 180 * 20 = 22,600 pixels, less the print in it. This confirms
    // that the stamp is there before its removal is judged.
    ASSERT_GT(countRed(*stamped), 10'000);

    const Image::IColorFiltrationParams red(
        {.region = nullptr, .color = Image::EFilteredColor::Red, .mode = Image::EColorFiltration::Stamp});
    const auto filtered =
        CreateObject<Image::IImageTransformer>(u"Image.ColorFiltrationTransformer")->Transform(stamped, &red).image;
    const Image::IColorityLayersSplittingParams marks(
        {.colors = {Kavari::TImagePreprocessColorName::Red}, .isEnabled = true});
    const Image::CColorLayers layers =
        CreateObject<Image::IImageTransformationServices>(u"Image.ImageTransformationServices")
            ->SplitColorLayers(stamped, marks);
    // Splitting answers three pictures: the untouched one, the red marks alone and the page
    // without them.
    EXPECT_EQ(layers.first, stamped);
    EXPECT_GT(countRed(*layers.layer), 10'000);
    // This place is some 430 pixels from the middle of the ring, far outside it, so the layer of
    // marks must be white here.
    EXPECT_EQ(GetPixel(*layers.layer, 200, 190), 0xFFFFFFU);
    // Both ways of removing the stamp have to pass the same checks.
    for (const VObj::CPtr<Image::IImage>& clean : {filtered, layers.second}) {
        EXPECT_EQ(countRed(*clean), 0);
        EXPECT_EQ(ReadText(MakeDocument(clean)), Story);
    }
}

TEST(PictureEdits, FormsComeOffTheirEntries) {
    constexpr const char* entries[] = {"Margaret Thornton", "repairs of clocks and watches",
                                       "since the autumn of 1874"};
    CSpoiledPage form;
    CSpoiledPage filled;
    for (int i = 0; i < 3; ++i) {
        const int y = 570 + i * 50;
        // The ruled lines go on both pages, the entries only on the filled one. The known text
        // from the constructor is on both as well and so counts as part of the form.
        for (CSpoiledPage* const page : {&form, &filled}) {
            page->Fill({150, y + 6, 1350, y + 9}, 0);
        }
        filled.Write(entries[i], 300, y);
    }
    filled.Skew(0.3F);
    // Moves the filled page by 10 pixels to the right and down after it was turned, so the filter
    // has to align the two before it can take the form away.
    filled.Redraw([](int x, int y, const CLight& old) { return old(x - 10, y - 10); });
    const auto filter = CreateObject<IFixedFormsTemplateFilter>(u"ImageDocument.FixedFormsTemplateFilter");
    // Compared in squares of 512 pixels, of which the last ones are a line here.
    const auto take = [](const CSpoiledPage& page) { return Editor()->Cut(page.MakeDocument(), {0, 0, 1025, 700}); };
    // The width of 1025 is 2 * 512 + 1, which leaves a last column of squares only one pixel wide.
    const CDocumentPtr rest = filter->Filter(*take(filled), {}, *take(form), {});
    ASSERT_NE(rest, nullptr);
    EXPECT_EQ(ReadText(rest), VObj::CString(entries[0]) + "\n" + entries[1] + "\n" + entries[2]);
    // An empty page does not match the form, and the filter answers null instead of a document.
    EXPECT_EQ(filter->Filter(*CDrawnPage({1500, 700}).MakeDocument(), {}, *form.MakeDocument(), {}), nullptr);
}

TEST(PictureEdits, LinesOfPixelsArePagesToo) {
    // Sizes of one pixel leave no room for neighbours or smaller copies; the edits must still
    // answer a picture of the same size.
    for (const VObj::CSize size : {VObj::CSize{1, 1}, VObj::CSize{1, 3000}, VObj::CSize{3000, 1}}) {
        const CDocumentPtr line = CDrawnPage(size).MakeDocument();
        EXPECT_EQ(Prepare(line, {EPreprocessing::StraightenLines}).front()->GetSize(), size);
        EXPECT_EQ(Transformer(u"Image.FastBinarizer")(line)->GetSize(), size);
        const auto filter = CreateObject<IFixedFormsTemplateFilter>(u"ImageDocument.FixedFormsTemplateFilter");
        EXPECT_EQ(filter->Filter(*line, {}, *line, {}), nullptr);
    }
    const CDocumentPtr strip = CDrawnPage({50, 30'000}).MakeDocument();
    EXPECT_EQ(Editor()->ApplyLocalContrast(strip, {})->GetSize(), strip->GetSize());
    EXPECT_EQ(Editor()->CorrectShadowsHighlights(strip)->GetSize(), strip->GetSize());
    const auto frame = CreateObject<DocumentProcessing::ITextBlock>(u"DocumentProcessing.TextBlock");
    // A text block only one pixel wide; analysing it may find nothing, but must not throw.
    frame->region->SetRect({200, 200, 201, 240});
    DocumentProcessing::CAnalysisParams params;
    params.recognizer.languages = {{u"English", 0x0409, u"abc", {}}};
    const auto layout = CreateObject<DocumentProcessing::ILayout>(u"DocumentProcessing.Layout");
    EXPECT_NO_THROW(Analyze(CSpoiledPage().MakeDocument())->AnalyzeRegion(*frame, params, *layout, nullptr));
}

TEST(PictureEdits, ReadCheckmarks) {
    CDrawnPage page({700, 500});
    page.Fill({200, 200, 260, 260}, 0);
    // Leaves a frame 4 pixels thick around an empty box.
    page.Fill({204, 204, 256, 256}, 255);
    // Draws a new document and block at each call, so the second reading sees the cross and keeps
    // nothing of the first state.
    const auto read = [&page] {
        const auto block = CreateObject<DocumentProcessing::ICheckmarkBlock>(u"DocumentProcessing.CheckmarkBlock");
        block->id = VObj::CGuid::Create();
        block->region->SetRect({190, 190, 270, 270});
        Analyze(page.MakeDocument())->Recognize({}, {}, {}, *VObj::Make<Tests::CFakePageData>(), {block}, nullptr);
        return block->state;
    };
    EXPECT_EQ(read(), 0);
    for (int i = 0; i < 40; ++i) {
        // Small squares along both diagonals form a cross. They stay between 207 and 253 across
        // and so do not touch the frame, whose inside runs from 204 to 256.
        page.Fill({210 + i, 210 + i, 214 + i, 214 + i}, 0);
        page.Fill({246 - i, 210 + i, 250 - i, 214 + i}, 0);
    }
    EXPECT_EQ(read(), 1);
}

TEST(PictureEdits, PagesThatACameraSawAslantAreSeenFromAbove) {
    // A telling page of two columns, as a camera sees it whose upper edge is further away, or at its left.
    CDrawnPage flat({1800, 1500});
    flat.Fill({0, 0, 1800, 1500}, Paper);
    for (const int x : {150, 1000}) {
        for (const int y : {150, 600, 1050}) {
            flat.Write(
                "The clock on the wall had\nstopped. Nobody in all the\nvillage could mend it, so\nthe children read "
                "the time",
                x, y);
        }
    }
    // Uses the parameters as they come, so the correction of perspective has to be chosen by the
    // preparation itself.
    const auto prepare = [](const CDocumentPtr& page) {
        const IDocumentCreationParams usual;
        return CreateObject<IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
            ->Create(page->GetImage(), &usual)
            .front();
    };
    const CDocumentPtr straight = flat.MakeDocument();
    EXPECT_FALSE(prepare(straight)->GetReport().steps.Has(EPreprocessing::CorrectPerspective));
    // The first shape is 2100 wide at its top and 1670 at its bottom, the second 1560 high at its
    // left and 1150 at its right. Corners may lie beyond the page, as -150 does.
    for (const Image::CQuad& seen : {Image::CQuad{{{-150, 0}, {1950, 0}, {1750, 1500}, {80, 1500}}},
                                     Image::CQuad{{{0, 0}, {1800, 150}, {1800, 1300}, {120, 1560}}}}) {
        const CDocumentPtr aslant = Editor()->Project(straight, {seen});
        const CDocumentPtr mended = prepare(aslant);
        EXPECT_TRUE(mended->GetReport().steps.Has(EPreprocessing::CorrectPerspective));
        // Compared with the reading of the flat page, so the order of the columns is whatever the
        // analysis finds there.
        EXPECT_EQ(ReadText(mended), ReadText(straight));
    }
}

TEST(PictureEdits, OnlySheetsAreCropped) {
    CSpoiledPage shaded;
    // A soft shade towards an edge is not the border of a sheet, so nothing may be cut off.
    shaded.Shade(0.1);
    const CDocumentPtr page = shaded.MakeDocument();
    EXPECT_EQ(Editor()->CropAutomatically(page, Kavari::BlackColor), page);

    CDrawnPage desk({1500, 1000});
    desk.Fill({0, 0, 1500, 1000}, 60);
    // A light sheet of 1100 to 800 pixels on a dark desk; the cut may miss each measure by 30.
    desk.Fill({200, 100, 1300, 900}, Paper);
    desk.Write(Story, 300, 300);
    const CDocumentPtr sheet = Editor()->CropAutomatically(desk.MakeDocument(), Kavari::BlackColor);
    EXPECT_NEAR(sheet->GetSize().width, 1100, 30);
    EXPECT_NEAR(sheet->GetSize().height, 800, 30);
}

TEST(PictureEdits, PreparingSplitsCardsAndEnlargesSmallLetters) {
    CDrawnPage lid({1300, 900});
    lid.Fill({0, 0, 1300, 900}, 40);
    for (const VObj::CPoint corner : {VObj::CPoint{80, 80}, VObj::CPoint{700, 80}, VObj::CPoint{80, 500}}) {
        // At 150 dots per inch, 502 to 319 pixels are about 85 to 54 millimetres, the size of a
        // bank card.
        lid.Fill({corner.x, corner.y, corner.x + 502, corner.y + 319}, 250);
        lid.Write("Margaret Thornton\nWatchmaker", corner.x + 60, corner.y + 120);
    }
    const CDocumentPtr cards = lid.MakeDocument(150);
    // Cards are separated only on request: without a split mode the picture stays one page.
    EXPECT_EQ(Prepare(cards, {}).size(), 1U);
    EXPECT_EQ(Prepare(cards, {}, {.mode = ESplitMode::Detect, .regions = {}}).size(), 3U);

    CSpoiledPage screen;
    screen.Scale(0.32F);
    const CDocumentPtr small = screen.MakeDocument(96);
    const CDocumentPtr large = Prepare(small, {EPreprocessing::StretchLowResolution}).front();
    // Size and resolution double together, from 96 to 192, so the page keeps its measure on paper.
    EXPECT_EQ(large->GetSize(), (VObj::CSize{2 * small->GetSize().width, 2 * small->GetSize().height}));
    EXPECT_EQ(large->GetResolution(), 192);
    EXPECT_TRUE(large->GetReport().IsStretchedTwice());
    // The source rectangle still counts in pixels of the small picture, not of the enlarged one.
    EXPECT_EQ(large->GetSourceRect(), (VObj::CRect{0, 0, small->GetSize().width, small->GetSize().height}));
    // The step may be asked for and still do nothing when the letters are large enough.
    EXPECT_FALSE(Prepare(CSpoiledPage().MakeDocument(), {EPreprocessing::StretchLowResolution})
                     .front()
                     ->GetReport()
                     .IsStretchedTwice());
}

}  // namespace
}  // namespace ImageDocument
