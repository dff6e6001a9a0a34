#include "Imaging/DocumentEditor.h"

#include "Imaging/Document.h"
#include "Imaging/Geometry.h"
#include "Imaging/Light.h"
#include "Imaging/MotionBlur.h"
#include "Imaging/Noise.h"
#include "Imaging/PageSigns.h"
#include "Imaging/Painting.h"
#include "Imaging/Skew.h"
#include "Imaging/StraightLines.h"
#include "Imaging/Tones.h"

#include <VObj/Modules/ClassRegistry.h>

#include <cmath>

namespace ImageDocument {

using CDocumentPtr = VObj::CPtr<IImageDocument>;
using Image::EColorType;

namespace {

Image::CSharedPix PixOf(const IImageDocument& document) {
    return Image::GetPix(*document.GetImage());
}

/// Null pixels: nothing was to be changed.
CDocumentPtr TakeChanged(const CDocumentPtr& document, Image::CPix pix) {
    return pix ? MakeRecolored(*document, Image::MakeImage(std::move(pix), *document->GetImage())) : document;
}

}  // namespace

CDocumentPtr CImageDocumentEditor::Rotate(const CDocumentPtr& document, const VObj::rational& degrees, CColor fill) {
    const double angle = std::remainder(double(degrees.Numerator()) / degrees.Denominator(), 360.0);
    return angle == 0 ? document : MakeMoved(*document, Image::Rotate(PixOf(*document).get(), angle, fill));
}

CDocumentPtr CImageDocumentEditor::Mirror(const CDocumentPtr& document, bool leftRight) {
    return MakeMoved(*document, Image::Turn(PixOf(*document).get(),
                                            leftRight ? EPageTurn::MirrorLeftRight : EPageTurn::MirrorTopBottom));
}

CDocumentPtr CImageDocumentEditor::Invert(const CDocumentPtr& document) {
    return TakeChanged(document, Image::Checked(pixInvert(nullptr, Image::CPixView(PixOf(*document).get()))));
}

CDocumentPtr CImageDocumentEditor::Cut(const CDocumentPtr& document, const Image::IRegion& region, CColor fill) {
    const auto inside = region.Copy();
    inside->Intersect(*document->GetWholeRegion());
    VObj::Verify(!inside->IsEmpty());
    if (inside->IsRectangle()) {
        return Cut(document, inside->GetBoundingRect());
    }
    const auto outside = document->GetWholeRegion();
    outside->Subtract(*inside);
    Image::CPix pix = Image::Copy(PixOf(*document).get());
    Image::Paint(pix.get(), {outside, fill});
    return MakeMoved(*document, Image::Cut(pix.get(), inside->GetBoundingRect(), fill));
}

CDocumentPtr CImageDocumentEditor::Cut(const CDocumentPtr& document, const VObj::CRect& rect) {
    const VObj::CSize size = document->GetSize();
    const VObj::CRect inside = Image::Clip(rect, size);
    VObj::Verify(!inside.IsEmpty());
    if (inside == VObj::CRect{0, 0, size.width, size.height}) {
        return document;
    }
    return MakeMoved(*document, Image::Cut(PixOf(*document).get(), inside, Kavari::WhiteColor));
}

CDocumentPtr CImageDocumentEditor::SetResolution(const CDocumentPtr& document, int32_t resolution) {
    VObj::Verify(resolution >= 1);
    if (resolution == document->GetResolution()) {
        return document;
    }
    const VObj::CPtr<Image::IImage> old = document->GetImage();
    const auto info = Image::MakeInfo(old->GetSize(), resolution, resolution, old->GetInfo()->GetAllMetadata());
    CDescription description = Describe(*document);
    description.id = VObj::CGuid::Create();
    description.resolution = resolution;
    return VObj::Make<ImageDocument::CDocument>(std::move(description), Image::Redescribe(old, info));
}

CDocumentPtr CImageDocumentEditor::Project(const CDocumentPtr& document,
                                           const Image::CProjectiveTransformationParams& params) {
    const auto& [first, second, third, fourth] = params.quad;
    const VObj::CRect rect{first.x, first.y, third.x, third.y};
    const bool isUpright =
        second == VObj::CPoint{rect.right, rect.top} && fourth == VObj::CPoint{rect.left, rect.bottom};
    if (isUpright && !rect.IsEmpty() && Image::Clip(rect, document->GetSize()) == rect) {
        return Cut(document, rect);  // the very pixels
    }
    return MakeMoved(*document, Image::Project(PixOf(*document).get(), params.quad));
}

CDocumentPtr CImageDocumentEditor::Paint(const CDocumentPtr& document, const Image::CPaintRegions& regions) {
    if (regions.fills.empty()) {
        return document;
    }
    Image::CPix pix = Image::Copy(PixOf(*document).get());
    for (const Image::CRegionFill& fill : regions.fills) {
        Image::Paint(pix.get(), fill);
    }
    return TakeChanged(document, std::move(pix));
}

CDocumentPtr CImageDocumentEditor::ToBlackAndWhite(const CDocumentPtr& document) {
    if (document->GetColorType() == EColorType::BlackAndWhite) {
        return document;
    }
    return MakeRecolored(*document, document->GetImage(EColorType::BlackAndWhite));
}

CDocumentPtr CImageDocumentEditor::AdjustLevels(const CDocumentPtr& document,
                                                const Image::CLevelsAdjustmentParams& params) {
    return TakeChanged(document, Image::AdjustLevels(PixOf(*document).get(), params));
}

CDocumentPtr CImageDocumentEditor::CorrectBrightnessContrast(const CDocumentPtr& document,
                                                             const VObj::IObject& parameters) {
    const auto* const known = dynamic_cast<const Image::IBrightnessContrastCorrectionParams*>(&parameters);
    VObj::Verify(known != nullptr);
    return TakeChanged(document, Image::CorrectBrightnessContrast(PixOf(*document).get(), known->values));
}

CDocumentPtr CImageDocumentEditor::Deskew(const CDocumentPtr& document, VObj::CEnumSet<ESkewSearch> modes,
                                          CColor fill) {
    const auto ink = Image::GetPix(*document->GetImage(EColorType::BlackAndWhite));
    const double angle = modes.IsEmpty() ? 0 : Image::MeasureSkew(ink.get()).value_or(0);
    return Level(document, angle, fill == Kavari::BlackColor ? std::nullopt : VObj::COptional<CColor>(fill));
}

CDocumentPtr CImageDocumentEditor::Level(const CDocumentPtr& document, double degrees, VObj::COptional<CColor> fill) {
    constexpr int32_t parts = 100;
    const auto hundredths = static_cast<int32_t>(std::lround(degrees * parts));
    VObj::CPtr<Image::IImage> image = document->GetImage();
    VObj::CPtr<Image::ICoordinatesConverter> converter;
    if (hundredths != 0) {
        const Image::CSharedPix pix = PixOf(*document);
        Image::CMoved moved =
            Image::Rotate(pix.get(), double(hundredths) / parts, fill ? *fill : Image::GetGroundColor(pix.get()));
        converter = Image::MakeConverter(document->GetSize(), moved.fromSource);
        image = Image::MakeImage(std::move(moved.pix), document->GetResolution());
    }
    CDescription description = DescribeEdited(*document, *image, converter.Get());
    description.isUnchanged = document->IsUnchanged() && hundredths == 0;
    description.report.skewAngle = VObj::rational(hundredths, parts);
    return VObj::Make<ImageDocument::CDocument>(std::move(description), image);
}

CDocumentPtr CImageDocumentEditor::StretchTwice(const CDocumentPtr& document) {
    const auto [width, height] = document->GetSize();
    const CDocumentPtr large = MakeMoved(*document, Image::Stretch(PixOf(*document).get(), {2 * width, 2 * height}));
    return SetResolution(large, 2 * document->GetResolution());
}

CDocumentPtr CImageDocumentEditor::CropAutomatically(const CDocumentPtr& document, CColor) {
    if (document->GetColorType() == EColorType::BlackAndWhite) {
        return document;
    }
    const auto sheet = Image::FindSheet(Image::GetPix(*document->GetImage(EColorType::Gray)).get());
    return sheet ? MakeMoved(*document, Image::Project(PixOf(*document).get(), *sheet)) : document;
}

CDocumentPtr CImageDocumentEditor::CorrectShadowsHighlights(const CDocumentPtr& document) {
    return TakeChanged(document, Image::CorrectShadowsHighlights(PixOf(*document).get()));
}

CDocumentPtr CImageDocumentEditor::ApplyLocalContrast(const CDocumentPtr& document,
                                                      const Image::CMultiscaleLocalContrastParams&) {
    return TakeChanged(document, Image::WhitenBackground(PixOf(*document).get()));
}

CDocumentPtr CImageDocumentEditor::ApplySigmaFilter(const CDocumentPtr& document,
                                                    const Image::CSigmaFilterParams& params) {
    return TakeChanged(document, Image::ApplySigmaFilter(PixOf(*document).get(), params));
}

CDocumentPtr CImageDocumentEditor::RemoveMotionBlur(const CDocumentPtr& document, const Image::IRegion& region) {
    return TakeChanged(document, Image::RemoveMotionBlur(PixOf(*document).get(), region));
}

CDocumentPtr CImageDocumentEditor::RemoveScannerShadow(const CDocumentPtr& document) {
    return TakeChanged(document, Image::RemoveScannerShadow(PixOf(*document).get()));
}

CDocumentPtr CImageDocumentEditor::StraightenLines(const CDocumentPtr& document, CColor) {
    const Image::CSharedPix pix = PixOf(*document);
    const auto curves = Image::FindLineCurves(pix.get());
    if (!curves) {
        return document;
    }
    const auto converter =
        VObj::CreateObject<Image::ICoordinatesConvertersCreator>(u"Image.CoordinatesConvertersCreator")
            ->CreateStraightening(*curves);
    const auto image = Image::MakeImage(Image::StraightenLines(pix.get(), *curves), document->GetResolution());
    return VObj::Make<ImageDocument::CDocument>(DescribeEdited(*document, *image, converter.Get()), image);
}

}  // namespace ImageDocument
