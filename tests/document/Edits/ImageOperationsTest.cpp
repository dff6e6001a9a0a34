/*
 * Runs image operations on small made-up pictures and on drawn text pages, and judges them by the
 * history they note, the size of the result and the corner that is darkest. `Run` hands back
 * prepared results and leaves the page as it was, while `ModifyImage` and `ApplyImageChange`
 * change the page itself. The fixture keeps its pages locked until it is destroyed, and its
 * `CHost` counts stages, collects messages and can cancel. Further tests cover refused parameters,
 * cancelling, failures while storing and the way back to source coordinates.
 */
#include "Document/Edits/AreaEdits.h"
#include "Document/Edits/GeometryEdits.h"
#include "Document/Edits/ImageOperationQueue.h"
#include "Document/Edits/ImageQueries.h"
#include "Document/Image/PageProcessingData.h"
#include "engine/DrawnPages.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/FailingFiles.h"
#include "support/PageTexts.h"
#include "support/PicturePages.h"

#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImagePreprocessOptions.h>

namespace {

using namespace Kavari;
using Image::EColorType;
using Operation = TImageOperation;
using testing::ElementsAre;

constexpr VObj::CSize Wide{70, 40};
// `Wide` with its sides exchanged, which is what a quarter turn must give.
constexpr VObj::CSize Tall{40, 70};

/// "+Rotate -Deskew": what was done, and what was tried in vain.
std::string HistoryOf(const CBatchPageImageModifications& history) {
    std::string text;
    for (const CBatchPageImageModification& step : history.GetEntries()) {
        // A blank goes in front of each entry but the first, so an empty history gives an empty
        // string and the tests can compare the whole text.
        text += (text.empty() ? "" : " ") + std::string(step.isActive ? "+" : "-") +
                VObj::ToUtf8(GetImageModificationKindName(step.kind));
    }
    return text;
}

/// Where the sample's black square is.
std::string FindBlackCorner(const Image::IImage& image) {
    // In gray a pixel is one number, so the corners compare alike whatever the type of the
    // picture.
    const auto gray = image.ConvertTo(EColorType::Gray);
    const auto [width, height] = gray->GetSize();
    std::string darkest;
    // One more than an 8-bit gray value can be, so the first corner looked at is taken in any
    // case.
    uint32_t least = 256;
    for (const bool isRight : {false, true}) {
        for (const bool isLower : {false, true}) {
            const uint32_t light = Tests::GetPixel(*gray, isRight ? width - 3 : 3, isLower ? height - 3 : 3);
            // On equal light the earlier corner stays, in the order upper left, lower left, upper
            // right, lower right. An evenly coloured picture therefore answers "upper left", and a
            // different answer means that the corner named is really darker than the upper left
            // one.
            if (light < least) {
                least = light;
                darkest = std::string(isLower ? "lower " : "upper ") + (isRight ? "right" : "left");
            }
        }
    }
    return darkest;
}

/// Hears what is reported and cancels after that many questions.
class CHost final : public IProcessingCallback {
public:
    int32_t patience = 1000;
    VObj::CArray<VObj::CUnicodeString> messages;
    VObj::CArray<int32_t> progress;
    // Stages begun less stages ended. It must be back at 0 after a call, also after one that
    // failed or was cancelled.
    int32_t stages = 0;

    void ProcessMessages() override {}
    // The count goes on falling below zero. With a patience of 1 the first question gets no and
    // leaves 0, the second gets yes and leaves -1. So a negative patience afterwards tells that
    // the work was in fact asked to stop.
    bool IsCancelled() override { return patience-- <= 0; }
    void SetProgress(int32_t percent) override { progress.push_back(percent); }
    void ReportMessage(const CProcessingMessage& message) override { messages.push_back(message.text); }
    void BeginStage() override { ++stages; }
    void EndStage() override { --stages; }
};

VObj::CPtr<Image::IRegion> MakeRegion(const VObj::CRect& rect) {
    auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    region->SetRect(rect);
    return region;
}

// Makes a record, lets `fill` change its defaults and returns it as constant, so that a row of a
// table can own its parameters. Without `fill` the record keeps the defaults of its type.
template <class Record>
std::shared_ptr<const IImageOperationData> Told(const std::function<void(Record&)>& fill = [](Record&) {}) {
    auto record = std::make_shared<Record>();
    fill(*record);
    return record;
}

class CImageOperations : public testing::Test {
protected:
    // Declared before the document and so destroyed after it: the folder is still there while the
    // document closes.
    Tests::CTestFolder folder;
    VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    VObj::CPtr<CHost> host = VObj::Make<CHost>();

    // The pages are unlocked before the document is closed; the members go only after that.
    ~CImageOperations() override {
        Tests::UnlockPages(held);
        document->Close();
    }

    VObj::CPtr<CBatchPage> AddSample(EColorType type, VObj::CSize size = Wide) {
        return AddHeld(nullptr, Tests::MakePicture(size, type));
    }
    VObj::CPtr<CBatchPage> AddDrawn(const Tests::CDrawnPage& drawn) {
        return AddHeld(nullptr, VObj::Make<CImageDocument>(drawn.MakeDocument()));
    }
    // Works on processing data made afresh from the page and doesn't store the result in it.
    // Several calls on one page therefore all start from the same picture, unless the test applies
    // a result in between.
    VObj::CArray<CPreparedImageInfo> Run(CBatchPage& page, Operation operation,
                                         const IImageOperationData* parameters = nullptr) {
        return RunImageOperation(*VObj::Make<CPageBasedProcessingData>(page), operation, parameters, host.Get());
    }

    /// As `AddPicturePage`. The page is held until the test ends.
    VObj::CPtr<CBatchPage> AddHeld(const Image::IImage* source, VObj::CPtr<CImageDocument> picture) {
        auto page = Tests::AddPicturePage(*document, source, std::move(picture));
        Tests::LockPages({page});
        held.push_back(page);
        // Asked for here for its effect alone: the tests later compare results with
        // `FindLoadedImage`, which needs a picture that is loaded.
        page->GetImageDocument();
        return page;
    }

private:
    CBatchPagesArray held;
};

/// Each on a page with a layout, and undone again.
TEST_F(CImageOperations, ChangePictureHistoryAndLayout) {
    // Leaves out the first 10 columns of the 70 by 40 sample, hence the size of 60 by 40 in the
    // rows that use it.
    const CQuadrangle inner{{10, 0}, {70, 0}, {70, 40}, {10, 40}};
    // Large enough to cover the point (3, 3), where `FindBlackCorner` looks for the square.
    const VObj::CRect upperLeft{0, 0, 17, 10};
    // `list` is a pointer to a member, so one helper serves all three kinds of fills. Each call
    // makes a modification of its own, and the rows don't share any state. With the square painted
    // white the darkest corner is no longer the upper left one.
    const auto painted = [&](auto list) {
        return Told<CModifyRegionsImageOperationData>([=](auto& record) {
            record.modification = VObj::CreateObject<Image::IImageModification>(u"Image.ImageModification");
            (record.modification->values.*list).push_back({MakeRegion(upperLeft), WhiteColor});
        });
    };
    const struct {
        Operation operation;
        std::shared_ptr<const IImageOperationData> parameters;
        // A plus or minus tells whether the picture was changed. Asking for a resolution of 200
        // gives "+CorrectResolution", while asking for 300 gives the minus, as the sample already
        // has it.
        const char* history;
        const char* blackCorner;
        VObj::CSize size = Wide;
        // The layout is expected to go where the operation moves the picture's content about, as
        // turning, flipping and cropping do. A turn by an angle of 0 is noted as done and yet
        // keeps it, as do the operations that only change colours.
        bool keepsLayout = true;
    } cases[] = {
        {Operation::RotateClockwise, nullptr, "+Rotate", "upper right", Tall, false},
        {Operation::RotateUpsideDown, nullptr, "+Rotate", "lower right", Wide, false},
        {Operation::RotateCounterClockwise, nullptr, "+Rotate", "lower left", Tall, false},
        {Operation::Rotate, Told<CRotateImageOperationData>([](auto& record) { record.angle = 0; }), "+Rotate",
         "upper left"},
        {Operation::FlipHorizontalAxis, nullptr, "+FlipHorizontalAxis", "upper right", Wide, false},
        {Operation::FlipVerticalAxis, nullptr, "+FlipVerticalAxis", "lower left", Wide, false},
        {Operation::Crop,
         Told<CCropImageOperationData>([&](auto& record) { record.quad = inner; }),
         "+Crop",
         "upper left",
         {60, 40},
         false},
        {Operation::CorrectPerspective,
         Told<CPerspectiveImageOperationData>([&](auto& record) {
             // The quad counts because `isAutomatic` is switched off below; its 60 by 40 becomes
             // the size of the page. The next row for the same operation leaves the record at its
             // defaults, and there the size and the layout stay.
             record = {};
             record.quad = inner;
             record.isAutomatic = false;
         }),
         "+CorrectPerspective",
         "upper left",
         {60, 40},
         false},
        {Operation::CorrectPerspective, Told<CPerspectiveImageOperationData>(), "+CorrectPerspective", "upper left"},
        {Operation::CropAutomatically, nullptr, "-Crop", "upper left"},
        {Operation::CorrectResolution,
         Told<CResolutionImageOperationData>([](auto& record) { record.minResolution = record.maxResolution = 200; }),
         "+CorrectResolution", "upper left"},
        {Operation::CorrectResolution,
         Told<CResolutionImageOperationData>([](auto& record) { record.minResolution = record.maxResolution = 300; }),
         "-CorrectResolution", "upper left"},
        {Operation::Invert, nullptr, "+Invert", "lower right"},
        {Operation::DiscardToBlackAndWhite, nullptr, "+DiscardToBlackAndWhite", "upper left"},
        {Operation::BinarizeWithDithering, Told<CBinarizeWithDitheringImageOperationData>([](auto& record) {
             record.ditheringMethod = TDitheringMethod::SierraLite;
         }),
         "+BinarizeWithDithering", "upper left"},
        {Operation::CorrectBrightnessContrast,
         Told<CBrightnessContrastImageOperationData>([](auto& record) { record.brightness = 20; }),
         "+CorrectBrightnessContrast", "upper left"},
        {Operation::AdjustLevels,
         Told<CAdjustLevelsImageOperationData>([](auto& record) { record.outputWhitePoint = 100; }), "+AdjustLevels",
         "upper left"},
        {Operation::Erase, Told<CEraseImageOperationData>([&](auto& record) { record.rect = upperLeft; }), "+Erase",
         "upper left"},
        {Operation::Erase, Told<CEraseImageOperationData>([](auto& record) {
             // Begins at column 90 of a picture that is 70 wide, so there is nothing to erase and
             // the step is noted as inactive.
             record.rect = {90, 0, 99, 9};
         }),
         "-Erase", "upper left"},
        {Operation::ModifyRegions, painted(&Image::CImageModification::fills), "+ModifyRegions", "lower left"},
        {Operation::ModifyRegions, painted(&Image::CImageModification::inkFills), "+ModifyRegions", "lower left"},
        {Operation::ModifyRegions, painted(&Image::CImageModification::blackAndWhiteFills), "+ModifyRegions",
         "lower left"},
    };
    for (const auto& [operation, parameters, history, blackCorner, size, keepsLayout] : cases) {
        SCOPED_TRACE(history);
        const auto page = AddSample(EColorType::Color);
        const auto undo = VObj::Make<Undo::CUndoManager>();
        Tests::AddBlock(*page, 1);
        // Attached only after the block has been added. The single `Undo` below then takes back
        // the edit alone, and the layout must still be there.
        page->SetUndoManager(undo.Get());
        // The id shows that undoing brings back the very same picture and not merely one that
        // looks like it.
        const VObj::CGuid before = page->GetImageDocument()->GetImageDocument()->GetId();

        page->ModifyImage(operation, parameters.get());
        const auto edited = page->GetImageDocument()->GetImageDocument();
        EXPECT_EQ(HistoryOf(page->GetAttributes().picture.history), history);
        EXPECT_EQ(FindBlackCorner(*edited->GetImage()), blackCorner);
        EXPECT_EQ(edited->GetSize(), size);
        EXPECT_EQ(page->GetAttributes().flags.Has(TPageFlag::HasLayout), keepsLayout);

        undo->Undo();
        EXPECT_EQ(page->GetImageDocument()->GetImageDocument()->GetId(), before);
        EXPECT_EQ(HistoryOf(page->GetAttributes().picture.history), "");
        EXPECT_TRUE(page->GetAttributes().flags.Has(TPageFlag::HasLayout));
        // The page stays in `held` until the test ends, but `undo` goes with this round, so the
        // two are parted here.
        page->SetUndoManager(nullptr);
    }
}

TEST_F(CImageOperations, WhatCannotBeDoneIsToldAndNotedAsInactive) {
    const struct {
        Operation operation;
        std::shared_ptr<const IImageOperationData> parameters;
        const char* history;
        EColorType type = EColorType::Color;
        // The rows differ in whether the user hears of it. An operation that can't work on such a
        // picture reports one message; one that looked and found nothing to do reports none. Both
        // leave an inactive entry in the history.
        std::size_t messages = 1;
    } cases[] = {
        // The engine hasn't got it.
        {Operation::VariableFilterFixedForms, Told<CVariableFilterFixedFormsOperationData>(),
         "-VariableFilterFixedForms"},
        // The picture has too few colours.
        {Operation::AdjustLevels, Told<CAdjustLevelsImageOperationData>(), "-AdjustLevels", EColorType::BlackAndWhite},
        {Operation::CorrectBrightnessContrast, Told<CBrightnessContrastImageOperationData>(),
         "-CorrectBrightnessContrast", EColorType::BlackAndWhite},
        {Operation::Despeckle, Told<CDespeckleImageOperationData>(), "-Despeckle", EColorType::Gray},
        {Operation::EqualizeBrightness, Told<CEqualizeBrightnessImageOperationData>(), "-EqualizeBrightness",
         EColorType::BlackAndWhite},
        {Operation::SmoothImage, Told<CSmoothImageImageOperationData>([](auto& record) { record.areaSize = 3; }),
         "-SmoothImage", EColorType::BlackAndWhite},
        {Operation::RemoveColorObjects, Told<CRemoveColorObjectsImageOperationData>(), "-RemoveColorObjects",
         EColorType::Gray},
        // There is nothing to do.
        {Operation::SplitBusinessCards, nullptr, "-Split", EColorType::Color, 0},
        {Operation::CorrectResolutionAutomatically, Told<CResolutionImageOperationData>(), "-CorrectResolution",
         EColorType::Color, 0},
        {Operation::TemplateFilterFixedForms, Told<CTemplateFilterFixedFormsOperationData>([](auto& record) {
             record.templateDocument = Tests::CDrawnPage({100, 100}).MakeDocument();
         }),
         "-TemplateFilterFixedForms", EColorType::Color, 0},
        {Operation::RemoveMotionBlur, Told<CMotionBlurImageOperationData>(), "-RemoveMotionBlur", EColorType::Color, 0},
        {Operation::RemoveScannerShadow, nullptr, "-RemoveScannerShadow", EColorType::Color, 0},
        {Operation::RemoveColorObjects, Told<CRemoveColorObjectsImageOperationData>(), "-RemoveColorObjects",
         EColorType::Color, 0},
        {Operation::RemoveColorMarks, Told<CRemoveColorMarksImageOperationData>(), "-RemoveColorMarks",
         EColorType::Color, 0},
        {Operation::StraightenTextLines, nullptr, "-StraightenTextLines", EColorType::Color, 0},
        {Operation::RemoveGeometricalDistortions, nullptr, "-RemoveGeometricalDistortions", EColorType::Color, 0},
        {Operation::DiscardToBlackAndWhite, nullptr, "-DiscardToBlackAndWhite", EColorType::BlackAndWhite, 0},
        {Operation::CorrectInversion, nullptr, "-CorrectInversion", EColorType::Gray, 0},
        {Operation::CorrectOrientation, nullptr, "-CorrectOrientation", EColorType::Gray, 0},
        {Operation::CorrectOrientationAndSplitDualPage, nullptr, "-CorrectOrientation -Split", EColorType::Gray, 0},
    };
    for (const auto& [operation, parameters, history, type, messages] : cases) {
        SCOPED_TRACE(history);
        const auto page = AddSample(type);
        // All rows share one host, so what the row before reported has to go first.
        host->messages.clear();
        const auto results = Run(*page, operation, parameters.get());
        // This has to be an assertion that ends the test, as `front` on an empty array is
        // undefined.
        ASSERT_EQ(results.size(), 1u);
        // An operation in vain hands back the loaded picture itself and no copy of it. Callers can
        // tell by the pointer that nothing has changed.
        EXPECT_EQ(results.front().imageDocument, page->FindLoadedImage());
        EXPECT_EQ(HistoryOf(results.front().facts.history), history);
        EXPECT_EQ(host->messages.size(), messages);
        EXPECT_EQ(host->stages, 0);
    }
}

TEST_F(CImageOperations, BrokenCallsAreRefused) {
    const auto page = AddSample(EColorType::BlackAndWhite);
    const CRotateImageOperationData rotation;
    // Left at its defaults, this is refused for `CorrectResolution`, although the automatic
    // variant takes the same record in the test above.
    CResolutionImageOperationData anyResolution;
    CReduceIsoNoiseImageOperationData strong;
    strong.radius = 31;
    CSmoothImageImageOperationData even;
    // The side of the area must be odd: 4 is refused as a broken call, whereas the 3 used in the
    // test above gets as far as the check of the colours.
    even.areaSize = 4;
    CDeskewImageOperationData unknownSearch;
    unknownSearch.searchModes.Add(TSkewSearchMode::ByFFT);
    // Besides bad values there are operations that can't be run by number at all, one that lacks
    // the record it needs, and `Crop` with the record of a rotation. The pointers lead to the
    // locals above, which outlive the table.
    const struct {
        Operation operation;
        const IImageOperationData* parameters;
    } cases[] = {
        {Operation::Reserved34, nullptr},
        {Operation::OverrideImageSize, nullptr},
        {Operation::Rotate, nullptr},
        {Operation::Crop, &rotation},
        {Operation::CorrectResolution, &anyResolution},
        {Operation::ReduceIsoNoise, &strong},
        {Operation::SmoothImage, &even},
        {Operation::Deskew, &unknownSearch},
    };
    for (const auto& [operation, parameters] : cases) {
        EXPECT_INTERNAL_ERROR(Run(*page, operation, parameters)) << static_cast<int>(operation);
    }
    // The errors were thrown out of `Run`, and still no stage may be left open.
    EXPECT_EQ(host->stages, 0);
}

TEST_F(CImageOperations, PagesAreSetUprightSplitAndStraightened) {
    constexpr const char* story =
        "The harbour was quiet when the last boat came\n"
        "in, and the old baker had already lit the fire\n"
        "that would warm the bread for the whole town.\n"
        "His daughter took the lantern from the hook to\n"
        "look for the cat, which had followed the boys\n"
        "behind the lighthouse and not been seen since.";
    // Two pages side by side: the text stands at 150 and again at 1550, to either side of the
    // middle at 1400. `Turn` then lays the sheet on its side, which makes it 1100 wide and 2800
    // high.
    Tests::CDrawnPage drawn({2800, 1100});
    drawn.Write(story, 150, 250);
    drawn.Write(story, 1550, 250);
    drawn.Turn(3);
    const auto page = AddDrawn(drawn);

    const auto turned = Run(*page, Operation::CorrectOrientation);
    ASSERT_EQ(turned.size(), 1u);
    EXPECT_EQ(HistoryOf(turned.front().facts.history), "+CorrectOrientation");
    EXPECT_EQ(turned.front().facts.format->size, (VObj::CSize{2800, 1100}));

    // Starts again from the turned sheet, since the run before didn't change the page. That is why
    // the orientation is noted once for each half and not twice.
    const auto split = Run(*page, Operation::CorrectOrientationAndSplitDualPage);
    ASSERT_EQ(split.size(), 2u);
    for (const CPreparedImageInfo& half : split) {
        EXPECT_EQ(HistoryOf(half.facts.history), "+CorrectOrientation +Split");
        EXPECT_EQ(half.facts.format->size.height, 1100);
    }
    // Together the halves are as wide as the whole, so no column is lost or counted twice.
    EXPECT_EQ(split[0].facts.format->size.width + split[1].facts.format->size.width, 2800);
    // On its side the left page lies below the right one.
    EXPECT_GT(split[0].imageDocument->GetImageDocument()->GetSourceRect().top, 1000);

    // The processor is asked directly as well. It names the turn that sets the page upright, here
    // a single one clockwise.
    const auto asked = document->GetProcessor().CorrectOrientation({page}, nullptr, nullptr);
    ASSERT_EQ(asked.answer.size(), 1u);
    EXPECT_EQ(asked.answer.front().turn, DocumentProcessing::ETurn::Clockwise);

    // Without the orientation the sheet is cut as it lies, across its height of 2800, and a half
    // keeps the full width of 1100.
    const auto onlySplit = Run(*page, Operation::SplitDualPage);
    ASSERT_EQ(onlySplit.size(), 2u);
    EXPECT_EQ(onlySplit[0].facts.format->size.width, 1100);

    Tests::CDrawnPage skewed({1500, 1000});
    skewed.Write(story, 150, 250);
    skewed.Skew(2.5f);
    skewed.Invert();
    const auto other = AddDrawn(skewed);
    // The history names what was done to the picture, so a corrected inversion appears as
    // "+Invert".
    other->ModifyImage(Operation::CorrectInversion, nullptr);
    const CDeskewImageOperationData byText;
    other->ModifyImage(Operation::Deskew, &byText);
    // `ModifyImage` changes the page, so this second call meets text that is already straight and
    // is noted as "-Deskew".
    other->ModifyImage(Operation::Deskew, &byText);
    EXPECT_EQ(HistoryOf(other->GetAttributes().picture.history), "+Invert +Deskew -Deskew");
}

TEST_F(CImageOperations, PartsBecomePagesInTheirOrder) {
    const auto page = AddSample(EColorType::Gray);
    CSplitImageOperationData split;
    // The parts are 20, 25 and 25 wide, all 40 high. After the turn that height is the width of
    // each, while the source rectangles still speak of the picture before it.
    split.rects = {{0, 0, 20, 40}, {20, 0, 45, 40}, {45, 0, 70, 40}};
    // The second operation is applied to every part the first one made, and the parts keep the
    // order of the rectangles.
    const auto parts = RunImageOperations(*VObj::Make<CPageBasedProcessingData>(*page),
                                          {{Operation::Split, &split}, {Operation::RotateClockwise, nullptr}}, host);
    ASSERT_EQ(parts.size(), 3u);
    for (std::size_t i = 0; i < parts.size(); ++i) {
        EXPECT_EQ(parts[i].imageDocument->GetImageDocument()->GetSourceRect(), split.rects[i]);
        EXPECT_EQ(HistoryOf(parts[i].facts.history), "+Split +Rotate");
        EXPECT_EQ(parts[i].facts.format->size.width, 40);
    }
    // Progress counts over the whole chain: it must not start again with the next operation or the
    // next part, and it ends at 100.
    EXPECT_TRUE(std::ranges::is_sorted(host->progress));
    EXPECT_EQ(host->progress.back(), 100);

    // A page can hold one picture, so a split into three is refused here. With a single rectangle
    // the same call is allowed, as the last test shows.
    EXPECT_THROW(page->ModifyImage(Operation::Split, &split), VObj::CInternalError);
}

TEST_F(CImageOperations, CancelledWorkLeavesNothing) {
    const auto page = AddSample(EColorType::Gray);
    CSplitImageOperationData split;
    split.rects = {{0, 0, 20, 40}, {20, 0, 45, 40}};
    for (const auto operation : {Operation::Invert, Operation::Split, Operation::BackgroundWhiten,
                                 Operation::CorrectInversion, Operation::CorrectOrientation,
                                 Operation::CorrectOrientationAndSplitDualPage, Operation::SplitBusinessCards}) {
        // With 0 the first question already cancels; with 1 the work gets past one question and is
        // stopped at the second, if it comes to that.
        for (const int32_t patience : {0, 1}) {
            // Set anew for each run, because the host counts it down.
            host->patience = patience;
            const auto results = Run(*page, operation, operation == Operation::Split ? &split : nullptr);
            // Either nothing came back, or the host never said yes. An operation that asks too few
            // questions to be stopped may finish and return its result.
            EXPECT_TRUE(results.empty() || host->patience >= 0) << static_cast<int>(operation);
            EXPECT_EQ(host->stages, 0);
        }
    }
}

TEST_F(CImageOperations, PreprocessingDoesWhatTheOptionsWantOnce) {
    IImagePreprocessOptions& options = *document->GetOptions().GetPreprocessOptions();
    Tests::PreprocessOnly(options, TImagePreprocessOperations::Invert);
    // Adds to the attributes that are already set; setting the flag alone would drop the others.
    options.SetAttributes(options.GetAttributes().Add(TImagePreprocessOptions::CreatePreview));
    options.SetPreviewSize({35, 35});

    const auto page = AddHeld(Tests::MakeSample(EColorType::Gray, Wide, 300).Get(), nullptr);
    const CPreprocessImageOperationData whole;
    // The page must be changed by hand afterwards, as this only prepares the result.
    const auto results = Run(*page, Operation::Preprocess, &whole);
    ASSERT_EQ(results.size(), 1u);
    EXPECT_EQ(HistoryOf(results.front().facts.history), "+Invert +ImageDocumentPreprocess +Preprocess");
    EXPECT_TRUE(results.front().facts.content);
    // The preview fits into 35 by 35 and keeps its proportions: 70 by 40 is halved to 35 by 20.
    EXPECT_EQ(VObj::As<Image::IImage>(results.front().preview.image)->GetSize(), (VObj::CSize{35, 20}));
    // Without this step the second run would start from the untouched picture and invert it once
    // more.
    page->ApplyImageChange(results.front(), false);
    EXPECT_EQ(FindBlackCorner(*page->GetImageDocument()->GetImageDocument()->GetImage()), "lower right");

    const auto again = Run(*page, Operation::Preprocess, &whole);
    ASSERT_EQ(again.size(), 1u);
    // The history already tells of the preprocessing, so the second run returns the loaded picture
    // and adds no entry, not even an inactive one.
    EXPECT_EQ(again.front().imageDocument, page->FindLoadedImage());
    EXPECT_EQ(again.front().facts.history, page->GetAttributes().picture.history);
}

TEST_F(CImageOperations, CallersWithoutAnOperationPaintStretchAndTakeParts) {
    const auto page = AddSample(EColorType::Gray);
    const auto data = VObj::Make<CPageBasedProcessingData>(*page);
    // The editor is given a reference and a plain pointer, so `data` and the host are kept in
    // variables that live longer than it does.
    const CImageEditor editor(*data, host.Get());
    // No rectangle is set, so the region is empty and painting it counts as done in vain.
    const auto nowhere = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    const auto corner = MakeRegion({0, 0, 17, 10});

    // Copies the first result out of the returned array, which is gone at the end of the
    // statement.
    const auto painted = editor.Run(ImageEdits::PaintRegion(*corner, WhiteColor)).front();
    EXPECT_EQ(HistoryOf(painted.facts.history), "+PaintRegion");
    EXPECT_EQ(FindBlackCorner(*painted.imageDocument->GetImageDocument()->GetImage()), "lower left");
    EXPECT_EQ(HistoryOf(editor.Run(ImageEdits::PaintRegion(*nowhere, WhiteColor)).front().facts.history),
              "-PaintRegion");

    const auto paper = editor.Run(ImageEdits::OverrideImageSize({210, 297})).front();
    EXPECT_EQ(HistoryOf(paper.facts.history), "+OverrideImageSize");
    // 210 by 297 millimetres at 300 dots per inch: 210 / 25.4 * 300 is about 2480, and 297 gives
    // 3508 in the same way.
    EXPECT_EQ(paper.facts.format->size, (VObj::CSize{2480, 3508}));

    const VObj::CUnicodeString saved = folder / u"part";
    // The folder is made first, and the part is then saved into it.
    VObj::FileSystem::MakeDir(saved);
    SaveRegionAsDocument(editor.GetDocument(), *corner, saved, 0);
    EXPECT_EQ(CImageDocument(saved, nullptr).GetImageDocument()->GetSize(), (VObj::CSize{17, 10}));
    // Nothing in the sample is distorted, so the answer is the outline of the whole picture.
    EXPECT_EQ(DetectPerspectiveQuad(*editor.GetDocument()), (CQuadrangle{{0, 0}, {70, 0}, {70, 40}, {0, 40}}));
    // The square is still found although it was painted over above: the editor returned that as a
    // result and kept its own document.
    const auto squares = FindBlackSquares(*editor.GetDocument());
    ASSERT_EQ(squares.size(), 1u);
    EXPECT_TRUE(squares.front()->IncludesRect({4, 3, 12, 7}));
}

/// Whoever gets the marks can rely on the page without them.
TEST(SplitColorLayers, StoresThePage) {
    const Tests::CTestFolder folder;
    const VObj::CUnicodeString path = folder / u"marked";
    // Both live outside the functions, because the first one fills them and the second one works
    // on them.
    VObj::CPtr<CBatch> marked;
    VObj::CPtr<CBatchPage> page;
    Tests::ForEveryFailure(
        [&] {
            // The page and then the document are let go before the folder is deleted, so that a
            // new round doesn't remove files from under an open document.
            page = nullptr;
            marked = nullptr;
            VObj::FileSystem::DelTree(path);
            marked = Tests::CreateDocument(path);
            page = Tests::AddPicturePage(*marked, nullptr, Tests::MakePicture(Wide, EColorType::Color));
        },
        [&] { marked->GetProcessor().SplitColorLayers(*page, {}, nullptr); },
        [&](bool succeeded) {
            // Opened anew from the folder, so the check sees what was really stored and not what
            // `marked` has in memory.
            const auto opened = Tests::OpenDocument(path);
            const std::string history = HistoryOf(opened->Pages().GetPages().front()->GetAttributes().picture.history);
            // After a failure the history may be either state, but the document must still open
            // and have its page. After success the entry has to be in the stored file.
            EXPECT_TRUE(!succeeded || history == "-RemoveColorMarks") << history;
            opened->Close();
        });
}

/// The way back to the source image holds over edits, also of a picture that began as a part of another one.
TEST_F(CImageOperations, EditsKeepTheWayToTheSource) {
    const auto page = AddSample(EColorType::Gray);
    CSplitImageOperationData split;
    // A part of 40 by 30 that doesn't begin at the origin, so a lost offset would show. One
    // rectangle gives one picture, which the page can take.
    split.rects = {{20, 10, 60, 40}};
    page->ModifyImage(Operation::Split, &split);
    page->ModifyImage(Operation::RotateClockwise, nullptr);
    page->ModifyImage(Operation::FlipHorizontalAxis, nullptr);
    const auto converter = page->FindLoadedImage()->GetCoordinatesConverter();
    // Turned clockwise the part is 30 by 40, so this rectangle is all of it and must lead back to
    // the one it was cut from.
    EXPECT_EQ(converter->ToSource(VObj::CRect{0, 0, 30, 40}), split.rects.front());
    // The turn brings the part's upper left corner to the upper right, and the flip brings it back
    // to the left. The origin therefore stands for (20, 10) again.
    EXPECT_EQ(converter->ToSource(VObj::CPoint{0, 0}), (VObj::CPoint{20, 10}));
}

}  // namespace
