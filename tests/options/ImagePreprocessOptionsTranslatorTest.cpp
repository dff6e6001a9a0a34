/*
 * Checks how the preprocessing options of a document are turned into the creation parameters of
 * the image component. The fixture's fields are the input: a test changes options, regions, flags
 * or the image, and Translate builds a new translator from their present state. ForAllKinds and
 * Specify write the same change to the operations of all kinds of content, and OnScan picks out
 * what resulted for a scanned document. A setting without an entry there is left to the component.
 */
#include "Options/Translators/ImagePreprocessOptionsTranslator.h"

#include "Options/Preprocess/ImagePreprocessOptions.h"
#include "Options/Translators/ImageValues.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

namespace Kavari {
namespace {

using EOperation = TImagePreprocessOperations;
using EStep = ImageDocument::EPreprocessing;
using ImageDocument::CContentForms;
using ImageDocument::CContentTypes;
using ImageDocument::EContentForm;
using ImageDocument::EContentType;
using ImageDocument::EPageTurn;
using ImageDocument::ESplitMode;
using testing::ElementsAre;
using testing::Pointee;

class CImageInfo final : public Image::IImageInfo {
public:
    VObj::CSize resolution{300, 300};
    VObj::CMap<VObj::CUnicodeString, int32_t> metadata;

    // Together with the default resolution of 300 dots per inch this is a sheet of about 210 by
    // 297 mm: 2480 / 300 * 25.4 is 209.97.
    VObj::CSize GetSize() const override { return {2480, 3508}; }
    int32_t GetHorizontalResolution() const override { return resolution.width; }
    int32_t GetVerticalResolution() const override { return resolution.height; }
    VObj::COptional<int32_t> GetMetadata(VObj::CUnicodeStringView name) const override {
        const auto found = metadata.find(name);
        // A missing name gives no value, which is not the same as a stored 0.
        return found != metadata.end() ? VObj::COptional<int32_t>(found->second) : std::nullopt;
    }
    const VObj::CMap<VObj::CUnicodeString, int32_t>& GetAllMetadata() const override { return metadata; }
};

class ImagePreprocessOptionsTranslator : public testing::Test {
protected:
    ImagePreprocessOptionsTranslator() { Tests::ResetDefaultDocumentOptions(); }

    const VObj::CPtr<IDocumentOptions> document = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    // Refers into the document, so it must be declared after it: members are initialized in the
    // order of declaration.
    IImagePreprocessOptions& options = *document->GetPreprocessOptions();
    const VObj::CPtr<CImageInfo> image = VObj::Make<CImageInfo>();
    VObj::CArray<CQuadrangle> regions;
    bool forbidGeometryChanges = false;
    TRotationType sourceRotation = TRotationType::Unknown;

    // Returns the parameters by value. OnScan gives a pointer into them, so a result that is used
    // beyond one statement has to be kept in a variable first.
    ImageDocument::CDocumentCreationParams Translate(const CKnownImageContent& content = {},
                                                     ETextLayerType textLayer = ETextLayerType::None) const {
        return CImagePreprocessOptionsTranslator(document, regions, forbidGeometryChanges)
            .CreateDocumentCreationParams(content, textLayer, sourceRotation, *image)
            ->values;
    }
    template <class Change>
    void ForAllKinds(Change&& change) {
        // The kind passed along is ignored, because the change is the same for each of them.
        options.ModifyOperations([&](IImagePreprocessOperations& operations, CImageContent) { change(operations); },
                                 IImagePreprocessOptions::Forms::All(), IImagePreprocessOptions::Types::All());
    }
    void Specify(EOperation operation, bool isOn) {
        ForAllKinds([&](IImagePreprocessOperations& operations) {
            // Starts from the attributes already there, so earlier calls for other operations stay
            // in effect.
            operations.SetAttributes(operations.GetAttributes().Specify(operation, isOn));
        });
    }
};

/// What holds for a scanned paper.
template <class T>
const T* OnScan(const ImageDocument::TByContent<T>& setting) {
    // Null when there is no entry for this form and type; callers that dereference the result rely
    // on the entry being there.
    return setting.Find(EContentForm::Scan, EContentType::Document);
}

TEST(ImageContentsTest, AreGroupedForTheImageComponent) {
    using enum TImageContentForm;
    const CImageContents::Types papers{TImageContentType::Document, TImageContentType::Book};
    const CImageContents contents =
        CImageContents({Photo, Scan}, papers) | CImageContents({Unknown}, {TImageContentType::Receipt});
    // Forms that share the same types are put in one group. Unknown comes first although it was
    // added second, so the order doesn't follow the way the contents were built.
    EXPECT_THAT(ConvertImageContents(contents),
                ElementsAre(CImageComponentContents{{EContentForm::Unknown}, {EContentType::Receipt}},
                            CImageComponentContents{{EContentForm::Photo, EContentForm::Scan},
                                                    {EContentType::Document, EContentType::Book}}));
    // Two forms map to Drawn and fall together into one. The way back can give only one of them,
    // Synthetic, so a screenshot doesn't survive the round trip.
    EXPECT_THAT(ConvertImageContents(CImageContents({ScreenShot, Synthetic}, {TImageContentType::Id})),
                ElementsAre(CImageComponentContents{{EContentForm::Drawn}, {EContentType::Id}}));
    EXPECT_EQ(ImageFormPairs.ToOwn(EContentForm::Drawn), Synthetic);
}

TEST_F(ImagePreprocessOptionsTranslator, TellsWhatTheImageMayBe) {
    image->metadata = {{u"isScan", 1}, {u"isCertainScan", 1}, {u"isPhoto", 0}};
    const CContentForms detected = ImageFormPairs.ToPeers(options.GetImageForms());
    // A text layer of Text or Drawing settles the form by itself. With the other layers listed,
    // the forms set in the options apply while detection is on, and the image's metadata decides
    // while it is off.
    const struct {
        ETextLayerType textLayer;
        CContentForms detected;
        CContentForms undetected;
    } cases[] = {
        {ETextLayerType::None, detected, {EContentForm::Scan}},
        {ETextLayerType::Text, {EContentForm::ImageWithText}, {EContentForm::ImageWithText}},
        {ETextLayerType::Scan, detected, {EContentForm::Scan}},
        {ETextLayerType::ScanWithText, detected, {EContentForm::Scan}},
        {ETextLayerType::Drawing, {EContentForm::Drawn}, {EContentForm::Drawn}},
    };
    for (const auto& [textLayer, whenDetected, whenUndetected] : cases) {
        options.SetAttributes({TImagePreprocessOptions::DetectImageType});
        EXPECT_EQ(Translate({}, textLayer).forms, whenDetected);
        options.SetAttributes({});
        EXPECT_EQ(Translate({}, textLayer).forms, whenUndetected);
    }
    image->metadata[u"isPhoto"] = 1;
    // Detection is still off from the last pass of the loop. The photo mark now wins, although
    // both scan marks are still set to 1.
    EXPECT_EQ(Translate().forms, CContentForms{EContentForm::Photo});
    EXPECT_EQ(Translate().types, CContentTypes{EContentType::Unknown});
    // Content that is already known goes before the text layer, which alone would give
    // ImageWithText.
    const auto known = Translate({TImageContentForm::Synthetic, TImageContentType::Id}, ETextLayerType::Text);
    EXPECT_EQ(known.forms, CContentForms{EContentForm::Drawn});
    EXPECT_EQ(known.types, CContentTypes{EContentType::Id});
    EXPECT_INTERNAL_ERROR(Translate({}, ETextLayerType::Unknown));
}

TEST_F(ImagePreprocessOptionsTranslator, LeavesUnspecifiedOperationsToTheComponent) {
    ForAllKinds([](IImagePreprocessOperations& operations) { operations.Clear(); });
    const auto params = Translate();
    // The entry exists but names no step to enable or disable, which differs from having no entry,
    // as is the case for the settings below.
    EXPECT_THAT(OnScan(params.preprocessings), Pointee(ImageDocument::CPreprocessings{}));
    EXPECT_EQ(OnScan(params.textRecognition)->recognizer.languages.size(), 1u);
    EXPECT_TRUE(params.binarization.IsEmpty() && params.documentShape.IsEmpty() && params.turn.IsEmpty() &&
                params.resolutionCorrection.IsEmpty() && params.bookPagesSplit.IsEmpty() &&
                params.solitaireSplit.IsEmpty() && params.skewSearch.IsEmpty() && params.colorMarks.IsEmpty() &&
                params.brightnessContrast.IsEmpty() && params.garbageSize.IsEmpty());
    // These three are single values for the whole image, not settings by content.
    EXPECT_FALSE(params.resolution || params.colorConversion || params.backgroundColor);
}

TEST_F(ImagePreprocessOptionsTranslator, SwitchesSteps) {
    ForAllKinds([](IImagePreprocessOperations& operations) { operations.Clear(); });
    Specify(EOperation::CorrectOrientation, false);
    Specify(EOperation::MirrorImage, true);
    Specify(EOperation::CorrectSkew, true);
    Specify(EOperation::Despeckle, false);
    Specify(EOperation::SplitDualPage, true);
    auto params = Translate();
    // Mirroring adds no step of its own name, and SplitDualPage shows up only in the page split.
    // The CorrectOrientation step is enabled here even though the operation of that name is off.
    EXPECT_THAT(
        OnScan(params.preprocessings),
        Pointee(ImageDocument::CPreprocessings{{EStep::CorrectOrientation, EStep::CorrectSkew}, {EStep::Despeckle}}));
    EXPECT_THAT(OnScan(params.bookPagesSplit), Pointee(ESplitMode::Given));

    forbidGeometryChanges = true;
    regions = {{}};
    params = Translate();
    // Forbidding changes of geometry overrides the operations specified above: CorrectSkew moves
    // from the enabled steps to the disabled ones, and the book split becomes None while
    // SplitDualPage is still on.
    EXPECT_TRUE(OnScan(params.preprocessings)->enabled.IsEmpty());
    EXPECT_TRUE(OnScan(params.preprocessings)
                    ->disabled.Includes({EStep::CorrectSkew, EStep::CorrectOrientation, EStep::CropByPageBorder}));
    EXPECT_THAT(OnScan(params.bookPagesSplit), Pointee(ESplitMode::None));
    EXPECT_THAT(OnScan(params.solitaireSplit), Pointee(ImageDocument::CSolitaireSplit{}));
    forbidGeometryChanges = false;
    // The single region is enough for a Given split, without SplitSolitaire being specified. Once
    // the regions are gone, that operation makes the component detect the parts itself.
    EXPECT_EQ(OnScan(Translate().solitaireSplit)->mode, ESplitMode::Given);
    regions.clear();
    Specify(EOperation::SplitSolitaire, true);
    EXPECT_EQ(OnScan(Translate().solitaireSplit)->mode, ESplitMode::Detect);
}

TEST_F(ImagePreprocessOptionsTranslator, MirrorsAndTurns) {
    using enum EPageTurn;
    // The mirror is applied before the turn. Take Clockwise with a vertical mirror: the top left
    // corner goes to the bottom left and the quarter turn brings it back to the top left.
    // ClockwiseThenLeftRight does the same by way of the top right. A half turn after a vertical
    // mirror leaves just a left-right mirror.
    const struct {
        VObj::COptional<TRotationType> rotation;
        EPageTurn plain;
        EPageTurn vertical;
        EPageTurn horizontal;
    } cases[] = {
        {{}, None, MirrorTopBottom, MirrorLeftRight},
        {TRotationType::NoRotation, None, MirrorTopBottom, MirrorLeftRight},
        {TRotationType::Clockwise, Clockwise, ClockwiseThenLeftRight, CounterClockwiseThenLeftRight},
        {TRotationType::CounterClockwise, CounterClockwise, CounterClockwiseThenLeftRight, ClockwiseThenLeftRight},
        {TRotationType::UpsideDown, UpsideDown, MirrorLeftRight, MirrorTopBottom},
    };
    for (const auto& [rotation, plain, vertical, horizontal] : cases) {
        const auto turn = [&, rotation = rotation](bool isMirrored, VObj::COptional<TMirrorImageType> mirror) {
            ForAllKinds([&](IImagePreprocessOperations& operations) {
                // Clearing removes what the previous case left. It also wipes the attributes, so
                // MirrorImage has to be specified after this and not before.
                operations.Clear();
                operations.SetRotationType(rotation);
                operations.SetMirrorImageType(mirror);
            });
            Specify(EOperation::MirrorImage, isMirrored);
            const auto params = Translate();
            // A missing entry and an explicit None look alike here, so the table doesn't tell them
            // apart.
            return OnScan(params.turn) != nullptr ? *OnScan(params.turn) : None;
        };
        // A mirror type has no effect while MirrorImage is off. With the operation on and no type
        // given, the mirror is vertical.
        EXPECT_EQ(turn(false, TMirrorImageType::Vertical), plain);
        EXPECT_EQ(turn(true, TMirrorImageType::Vertical), vertical);
        EXPECT_EQ(turn(true, {}), vertical);
        EXPECT_EQ(turn(true, TMirrorImageType::Horizontal), horizontal);
    }
}

TEST_F(ImagePreprocessOptionsTranslator, TurnsPdfPagesAsTheirTextSays) {
    sourceRotation = TRotationType::Clockwise;
    const auto turnOf = [](const ImageDocument::CDocumentCreationParams& params, EContentForm form) {
        return params.sourceTurn.Find(form, EContentType::Document);
    };
    auto params = Translate();
    // The rotation of the source is used for images with text but not for scans, and switching
    // CorrectOrientation off drops it altogether.
    EXPECT_THAT(turnOf(params, EContentForm::ImageWithText), Pointee(EPageTurn::Clockwise));
    EXPECT_EQ(turnOf(params, EContentForm::Scan), nullptr);
    Specify(EOperation::CorrectOrientation, false);
    EXPECT_TRUE(Translate().sourceTurn.IsEmpty());
}

TEST_F(ImagePreprocessOptionsTranslator, GivesEachKindItsOwnValues) {
    ForAllKinds([](IImagePreprocessOperations& operations) { operations.Clear(); });
    // Only scans of documents get values here. The other kinds stay cleared, which is why photos
    // have no garbage size further down.
    IImagePreprocessOperations& scans = *options.GetOperations({TImageContentType::Document, TImageContentForm::Scan});
    scans.GetBinarizationOptions()->SetBinarizationThreshold(100);
    scans.SetGarbageSize(9);
    scans.SetSkewSearchMode({{TSkewSearchMode::ByFFT, TSkewSearchMode::Precise}});
    scans.SetPageSizeInMm(VObj::CSize{210, 297});
    scans.GetResolutionOptions()->SetTrustedResolutions(VObj::CInterval{100, 600});
    scans.SetAttributes(COptionalEnumSet<EOperation>()
                            .Specify(EOperation::Despeckle, true)
                            .Specify(EOperation::SuggestPageSize, true)
                            .Specify(EOperation::OverrideResolution, true)
                            .Specify(EOperation::ConvertToGray, false));
    auto params = Translate();
    const auto* const binarization = OnScan(params.binarization);
    ASSERT_NE(binarization, nullptr);
    EXPECT_EQ(binarization->transformer, u"Image.ColorityConversionToRLETransformer");
    // The threshold doesn't stand in the setting itself but travels in the parameters of the
    // transformer.
    EXPECT_EQ(VObj::As<Image::IColorityConversionParams>(binarization->parameters)->values.threshold, 100);
    EXPECT_THAT(OnScan(params.garbageSize), Pointee(9));
    // Of the two modes set above, only Precise is passed on.
    EXPECT_THAT(OnScan(params.skewSearch), Pointee(VObj::CEnumSet{ImageDocument::ESkewSearch::Precise}));
    EXPECT_EQ(*OnScan(params.documentShape), (VObj::CSize{210, 297}));
    EXPECT_EQ(OnScan(params.resolutionCorrection)->trustedResolutions, (VObj::CInterval{100, 600}));
    // ConvertToGray was specified as off, which gives an explicit None rather than no value.
    EXPECT_EQ(params.colorConversion, ImageDocument::EColorConversion::None);
    // A resolution that is to be replaced, with nothing to replace it.
    EXPECT_FALSE(params.resolution);
    EXPECT_EQ(params.garbageSize.Find(EContentForm::Photo, EContentType::Document), nullptr);

    Specify(EOperation::UseFastBinarization, true);
    Specify(EOperation::ConvertToBlackAndWhite, true);
    ForAllKinds([](IImagePreprocessOperations& operations) { operations.SetResolution(200, 100); });
    params = Translate();
    // The fast operation selects another transformer, although the threshold of 100 is still set.
    EXPECT_EQ(OnScan(params.binarization)->transformer, u"Image.FastBinarizer");
    EXPECT_EQ(params.colorConversion, ImageDocument::EColorConversion::ToBlackAndWhite);
    // OverrideResolution has been on for document scans since the first part, and now there is a
    // resolution to put in place, with its two directions kept apart.
    EXPECT_EQ(params.resolution, (ImageDocument::CResolution{200, 100}));
}

TEST_F(ImagePreprocessOptionsTranslator, CopiesAnImageAsItIs) {
    using ImageDocument::CPreprocessings;
    const auto all = VObj::CEnumSet<EStep>::All();
    const auto stepsFor = [&](VObj::CSize resolution) {
        image->resolution = resolution;
        // The copy is needed: OnScan points into parameters that are held only until this
        // statement ends.
        return *OnScan(CreateImageCopyCreationParams(*image)->values.preprocessings);
    };
    // At 300 by 300 each step is disabled by name, so none is left for the component to decide.
    // Unequal 204 by 98 and low 20 by 20 make one exception, CorrectResolution, which moves from
    // the disabled set to the enabled one.
    EXPECT_EQ(stepsFor({300, 300}), (CPreprocessings{{}, all}));
    const CPreprocessings corrected{{EStep::CorrectResolution}, all - VObj::CEnumSet{EStep::CorrectResolution}};
    EXPECT_EQ(stepsFor({204, 98}), corrected);
    EXPECT_EQ(stepsFor({20, 20}), corrected);
}

}  // namespace
}  // namespace Kavari
