#include "engine/Images.h"
#include "support/Expect.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <Image/ColorParams.h>
#include <Image/IImageTransformationServices.h>

namespace ImageDocument {
namespace {

using enum Image::EColorType;
using Kavari::BlackColor;
using Kavari::WhiteColor;
using CDocumentPtr = VObj::CPtr<IImageDocument>;
using Tests::GetPixel;

class ImageEdits : public testing::Test {
protected:
    const VObj::CPtr<IImageDocumentEditor> editor =
        VObj::CreateObject<IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor");

    static CDocumentPtr MakeDocument(const VObj::CPtr<Image::IImage>& image) {
        return VObj::CreateObject<ILegacyDocumentTools>(u"DocumentProcessing.LegacyDocumentTools")->Make(image);
    }
    static VObj::CPtr<Image::IRegion> MakeRegion(const VObj::CArray<VObj::CRect>& rects) {
        auto region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
        region->SetRects(rects);
        return region;
    }
    static CDocumentPtr MakeSample(Image::EColorType type, VObj::CSize size = {70, 40}) {
        return MakeDocument(Tests::MakeSample(type, size));
    }
    /// Every pixel of the edited picture is that of the old one at the place that the converter tells.
    static void ExpectMoved(const IImageDocument& edited, const IImageDocument& old, int32_t tolerance = 0) {
        const auto image = edited.GetImage();
        const auto oldImage = old.GetImage();
        const auto converter = edited.GetCoordinatesConverter();
        int32_t wrong = 0;
        int32_t seen = 0;
        for (int32_t y = 0; y < edited.GetSize().height; y += 3) {
            for (int32_t x = 0; x < edited.GetSize().width; x += 3) {
                const VObj::CPoint source = converter->ToSource(VObj::CPoint{x, y});
                if (source.x < 0 || source.y < 0 || source.x >= old.GetSize().width ||
                    source.y >= old.GetSize().height) {
                    continue;
                }
                ++seen;
                wrong += GetPixel(*image, x, y) != GetPixel(*oldImage, source.x, source.y);
                const VObj::CPoint back = converter->FromSource(source);
                EXPECT_LE(std::abs(back.x - x) + std::abs(back.y - y), tolerance);
            }
        }
        EXPECT_GT(seen, 20);
        EXPECT_LE(wrong, tolerance * seen / 20);
    }
};

TEST_F(ImageEdits, MovesTellWhereAllWent) {
    for (const Image::EColorType type : {BlackAndWhite, Gray, Color}) {
        const CDocumentPtr old = MakeSample(type);
        for (const int32_t degrees : {90, 180, 270, -90, 450}) {
            const CDocumentPtr turned = editor->Rotate(old, degrees, BlackColor);
            ExpectMoved(*turned, *old);
            EXPECT_EQ(turned->GetSourceRect(), (VObj::CRect{0, 0, 70, 40})) << degrees;
        }
        ExpectMoved(*editor->Mirror(old, true), *old);
        ExpectMoved(*editor->Mirror(old, false), *old);
        ExpectMoved(*editor->Cut(old, {10, 5, 60, 35}), *old);
        // A chain of edits still tells the way back to the source.
        ExpectMoved(*editor->Mirror(editor->Rotate(editor->Cut(old, {10, 5, 60, 35}), 90, BlackColor), true), *old);
    }
    const CDocumentPtr old = MakeSample(BlackAndWhite, {300, 200});
    ExpectMoved(*editor->Rotate(old, {21, 2}, WhiteColor), *old, 2);
    const CDocumentPtr quad =
        editor->Project(old, Image::CProjectiveTransformationParams{{{{20, 10}, {280, 20}, {290, 190}, {10, 180}}}});
    ExpectMoved(*quad, *old, 2);
    EXPECT_EQ(quad->GetCoordinatesConverter()->ToSource(VObj::CPoint{0, 0}), (VObj::CPoint{20, 10}));

    // Clockwise: what was at the left is at the top.
    EXPECT_EQ(GetPixel(*editor->Rotate(old, 90, BlackColor)->GetImage(), 195, 5), 1U);
    EXPECT_EQ(editor->Rotate(old, 360, BlackColor), old);
    EXPECT_EQ(editor->Cut(old, {0, 0, 300, 200}), old);
}

TEST_F(ImageEdits, ColorsChangeInPlace) {
    const CDocumentPtr gray = MakeSample(Gray);
    EXPECT_EQ(GetPixel(*editor->Invert(gray)->GetImage(), 0, 0), 255U);
    EXPECT_EQ(editor->AdjustLevels(gray, {}), gray);
    const CDocumentPtr harder = editor->AdjustLevels(gray, {.inputBlackPoint = 100, .inputWhitePoint = 101});
    EXPECT_EQ(GetPixel(*harder->GetImage(), 20, 30), 0U);
    EXPECT_EQ(GetPixel(*harder->GetImage(), 69, 0), 255U);
    const Image::IBrightnessContrastCorrectionParams lighter({.brightness = 40, .contrast = {}});
    EXPECT_GT(GetPixel(*editor->CorrectBrightnessContrast(gray, lighter)->GetImage(), 35, 5),
              GetPixel(*gray->GetImage(), 35, 5));
    EXPECT_EQ(editor->ToBlackAndWhite(gray)->GetColorType(), BlackAndWhite);

    const CDocumentPtr finer = editor->SetResolution(gray, 600);
    EXPECT_EQ(finer->GetResolution(), 600);
    EXPECT_EQ(finer->GetSize(), gray->GetSize());
    EXPECT_NE(finer->GetId(), gray->GetId());

    const auto region = MakeRegion({{0, 0, 10, 10}, {60, 0, 999, 10}});
    const CDocumentPtr painted = editor->Paint(gray, {{{region, Kavari::CBlockColor::FromGray(7)}}});
    EXPECT_EQ(GetPixel(*painted->GetImage(), 69, 9), 7U);
    EXPECT_EQ(GetPixel(*painted->GetImage(), 69, 10), GetPixel(*gray->GetImage(), 69, 10));
    EXPECT_EQ(GetPixel(*editor->Cut(gray, *region, WhiteColor)->GetImage(), 30, 5), 255U);
}

TEST_F(ImageEdits, ErasingTakesTheColorAround) {
    const auto services = Tests::GetImageServices();
    const VObj::CPtr<Image::IImage> paper = Tests::MakeSample(Gray);
    const CDocumentPtr document = MakeDocument(paper);
    const auto area = MakeRegion({{55, 32, 60, 36}});  // on the white square
    EXPECT_EQ(services->GetRegionColors(*document, {area}).front(), WhiteColor);

    Image::IImageModification modification;
    modification.values.fills = {{MakeRegion({{0, 0, 5, 5}}), WhiteColor}};
    modification.values.inkFills = {{MakeRegion({{0, 0, 70, 40}}), Kavari::CBlockColor::FromGray(100)}};
    const auto ink = document->GetImage(BlackAndWhite);
    const auto changed = services->Modify(paper, ink, modification);
    EXPECT_EQ(GetPixel(*changed.image, 10, 5), 100U);
    EXPECT_TRUE(changed.converter->KeepsCoordinates());
    EXPECT_FALSE(changed.converter->GetSourceSize() == std::nullopt);
}

TEST_F(ImageEdits, RunsAndPixelsAreTheSame) {
    const auto services = Tests::GetImageServices();
    const auto image = Tests::MakeSample(BlackAndWhite, {100, 50});
    const auto runs = services->ToRuns(*image);
    EXPECT_EQ(Tests::MeasureDifference(*services->FromRuns(*runs, 200), *image), 0);
}

TEST_F(ImageEdits, DeskewLevelsTheLines) {
    const CDocumentPtr straight = MakeDocument(Tests::MakeTextLines());
    const VObj::CEnumSet<ESkewSearch> modes{ESkewSearch::HorizontalText};
    const CDocumentPtr same = editor->Deskew(straight, modes, BlackColor);
    EXPECT_NE(same, straight);
    EXPECT_EQ(same->GetReport().skewAngle, 0);
    EXPECT_TRUE(same->GetCoordinatesConverter()->KeepsCoordinates());
    // Half a pixel is a large angle there, and turning would blur the text.
    const CDocumentPtr small = MakeDocument(Tests::MakeTextLines(1, 2));
    EXPECT_EQ(editor->Deskew(small, modes, BlackColor)->GetReport().skewAngle, 0);

    const CDocumentPtr askew = editor->Rotate(straight, {5, 2}, Kavari::CBlockColor::FromGray(245));
    const CDocumentPtr leveled = editor->Deskew(askew, modes, BlackColor);
    const VObj::rational angle = leveled->GetReport().skewAngle;
    EXPECT_NEAR(double(angle.Numerator()) / angle.Denominator(), -2.5, 0.15);
    EXPECT_GT(GetPixel(*leveled->GetImage(), 0, 0), 230U);  // the paper goes on
    EXPECT_EQ(editor->Deskew(leveled, modes, BlackColor)->GetReport().skewAngle, 0);
}

TEST_F(ImageEdits, ColorGrades) {
    const auto services = VObj::CreateObject<Image::IImageTransformationServices>(u"Image.ImageTransformationServices");
    const auto text = Tests::MakeTextLines();
    EXPECT_EQ(services->GetColorGrade(*text->ConvertTo(Color), *text->ConvertTo(BlackAndWhite)), BlackAndWhite);
    const auto photo = Tests::MakeSample(Gray, {900, 700});
    EXPECT_EQ(services->GetColorGrade(*photo->ConvertTo(Color), *photo->ConvertTo(BlackAndWhite)), Gray);
    const auto colors = Tests::MakeSample(Color, {900, 700});
    EXPECT_EQ(services->GetColorGrade(*colors, *colors->ConvertTo(BlackAndWhite)), Color);
    EXPECT_EQ(services->GetNeededColorType(*text->ConvertTo(BlackAndWhite)->ConvertTo(Color), nullptr), BlackAndWhite);

    const Image::CChangedImage small = services->Fit(colors, {90, 90});
    EXPECT_EQ(small.image->GetSize(), (VObj::CSize{90, 70}));
    EXPECT_EQ(small.converter->FromSource(VObj::CRect{0, 0, 900, 700}), (VObj::CRect{0, 0, 90, 70}));
    EXPECT_EQ(services->Fit(colors, {900, 900}).image, colors);
}

TEST_F(ImageEdits, TransformersByName) {
    const auto transform = [](VObj::CUnicodeStringView name, const VObj::CPtr<Image::IImage>& image,
                              const VObj::IObject* parameters) {
        return VObj::CreateObject<Image::IImageTransformer>(name)->Transform(image, parameters);
    };
    const auto image = Tests::MakeSample(Color);
    EXPECT_EQ(transform(u"Image.ColorityConversionToGrayTransformer", image, nullptr).image->GetColorType(), Gray);
    EXPECT_EQ(transform(u"Image.FastBinarizer", image, nullptr).image->GetColorType(), BlackAndWhite);
    const Image::ICutRectParams rect(Image::CCutRectParams{{10, 10, 30, 20}});
    EXPECT_EQ(transform(u"Image.CutRectTransformer", image, &rect).image->GetSize(), (VObj::CSize{20, 10}));
    const Image::IStretchParams size(Image::CStretchParams{{140, 80}, 400, 400});
    const Image::CChangedImage stretched = transform(u"Image.StretchTransformer", image, &size);
    EXPECT_EQ(stretched.image->GetSize(), (VObj::CSize{140, 80}));
    EXPECT_EQ(stretched.image->GetInfo()->GetVerticalResolution(), 400);
    EXPECT_EQ(transform(u"Image.TextureSmoother", image, nullptr).image->GetSize(), image->GetSize());
    EXPECT_INTERNAL_ERROR(transform(u"Image.StretchTransformer", image, &rect));
    for (const Image::EDithering method : {Image::EDithering::Bayer, Image::EDithering::ErrorDiffusion}) {
        const Image::IDitheringParams params(Image::CDitheringParams{method});
        const auto dithered =
            transform(u"Image.DitheringBinarizer", Tests::MakeSample(Gray, {400, 300}), &params).image;
        int32_t black = 0;
        for (int32_t i = 0; i < 100 * 100; ++i) {
            black += static_cast<int32_t>(GetPixel(*dithered, 150 + i % 100, 100 + i / 100));
        }
        EXPECT_NEAR(black, 100 * 100 * (255 - 120) / 255, 400);
    }
}

}  // namespace
}  // namespace ImageDocument
