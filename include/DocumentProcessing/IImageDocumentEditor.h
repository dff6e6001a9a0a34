#pragma once

#include <Image/TransformationParams.h>
#include <ImageDocument/IImageDocument.h>

namespace ImageDocument {

/// "DocumentProcessing.ImageDocumentEditor": each operation gives a new document, the same one when there was nothing
/// to do, or null when this engine can't do it. `fill` is what becomes visible behind the picture.
class IImageDocumentEditor : public virtual VObj::IObject {
public:
    using CDocument = VObj::CPtr<IImageDocument>;
    using CColor = Kavari::CBlockColor;

    /// Clockwise. Quarter turns are exact; others make the picture large enough to hold all of it.
    virtual CDocument Rotate(const CDocument& document, const VObj::rational& degrees, CColor fill) = 0;
    virtual CDocument Mirror(const CDocument& document, bool leftRight) = 0;
    virtual CDocument Invert(const CDocument& document) = 0;
    /// The region's bounds, which must meet the picture. What of them lies outside the region is filled.
    virtual CDocument Cut(const CDocument& document, const Image::IRegion& region, CColor fill) = 0;
    virtual CDocument Cut(const CDocument& document, const VObj::CRect& rect) = 0;
    /// The pixels stay.
    virtual CDocument SetResolution(const CDocument& document, int32_t resolution) = 0;
    virtual CDocument Project(const CDocument& document, const Image::CProjectiveTransformationParams& params) = 0;
    virtual CDocument Paint(const CDocument& document, const Image::CPaintRegions& regions) = 0;
    virtual CDocument ToBlackAndWhite(const CDocument& document) = 0;
    virtual CDocument AdjustLevels(const CDocument& document, const Image::CLevelsAdjustmentParams& params) = 0;
    /// `parameters` are "Image.BrightnessContrastCorrectionParams".
    virtual CDocument CorrectBrightnessContrast(const CDocument& document, const VObj::IObject& parameters) = 0;

    /// Always a new document. Its report tells the angle, which is 0 when the page is straight or nothing told its
    /// skew. Black, which callers usually pass, stands for the colour of the paper.
    virtual CDocument Deskew(const CDocument& document, VObj::CEnumSet<ESkewSearch> modes, CColor fill) = 0;
    /// Always a document: without a sheet to be seen, the given one.
    virtual CDocument CropAutomatically(const CDocument& document, CColor fill) = 0;

    virtual CDocument CorrectShadowsHighlights(const CDocument& document) = 0;
    virtual CDocument ApplyLocalContrast(const CDocument& document,
                                         const Image::CMultiscaleLocalContrastParams& params) = 0;
    virtual CDocument ApplySigmaFilter(const CDocument& document, const Image::CSigmaFilterParams& params) = 0;
    virtual CDocument RemoveMotionBlur(const CDocument& document, const Image::IRegion& region) = 0;
    virtual CDocument RemoveScannerShadow(const CDocument& document) = 0;
    virtual CDocument StraightenLines(const CDocument& document, CColor fill) = 0;
    virtual CDocument RemoveGeometricalDistortions(const CDocument& document, CColor fill) = 0;
};

/// "DocumentProcessing.LegacyDocumentTools"
class ILegacyDocumentTools : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IImageDocument> Make(const VObj::CPtr<Image::IImage>& image) = 0;
    /// The picture that an edit of the document's picture gave, and how it maps.
    virtual VObj::CPtr<IImageDocument> Make(const IImageDocument& document, const VObj::CPtr<Image::IImage>& image,
                                            const Image::ICoordinatesConverter& change) = 0;
    /// Documents of old and new versions are the same in this engine.
    virtual VObj::CPtr<IImageDocument> ToOldDocument(const VObj::CPtr<IImageDocument>& document) { return document; }
    virtual VObj::CPtr<IImageDocument> ToNewDocument(const VObj::CPtr<IImageDocument>& document) { return document; }
};

}  // namespace ImageDocument
