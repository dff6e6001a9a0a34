#pragma once

#include <DocumentProcessing/IImageDocumentEditor.h>

namespace ImageDocument {

class CImageDocumentEditor final : public IImageDocumentEditor {
public:
    CDocument Rotate(const CDocument& document, const VObj::rational& degrees, CColor fill) override;
    CDocument Mirror(const CDocument& document, bool leftRight) override;
    CDocument Invert(const CDocument& document) override;
    CDocument Cut(const CDocument& document, const Image::IRegion& region, CColor fill) override;
    CDocument Cut(const CDocument& document, const VObj::CRect& rect) override;
    CDocument SetResolution(const CDocument& document, int32_t resolution) override;
    CDocument Project(const CDocument& document, const Image::CProjectiveTransformationParams& params) override;
    CDocument Paint(const CDocument& document, const Image::CPaintRegions& regions) override;
    CDocument ToBlackAndWhite(const CDocument& document) override;
    CDocument AdjustLevels(const CDocument& document, const Image::CLevelsAdjustmentParams& params) override;
    CDocument CorrectBrightnessContrast(const CDocument& document, const VObj::IObject& parameters) override;
    CDocument Deskew(const CDocument& document, VObj::CEnumSet<ESkewSearch> modes, CColor fill) override;
    CDocument CropAutomatically(const CDocument& document, CColor fill) override;
    /// Deskews by an angle that is known, clockwise. Without a colour the paper goes on into the corners.
    static CDocument Level(const CDocument& document, double degrees, VObj::COptional<CColor> fill);
    /// Makes one pixel four. The picture is as large on paper as it was.
    CDocument StretchTwice(const CDocument& document);

    CDocument CorrectShadowsHighlights(const CDocument& document) override;
    CDocument ApplyLocalContrast(const CDocument& document, const Image::CMultiscaleLocalContrastParams&) override;
    CDocument ApplySigmaFilter(const CDocument& document, const Image::CSigmaFilterParams& params) override;
    CDocument RemoveMotionBlur(const CDocument& document, const Image::IRegion& region) override;
    CDocument RemoveScannerShadow(const CDocument& document) override;
    CDocument StraightenLines(const CDocument& document, CColor) override;
    /// Sets the sheet upright. Its lines may still be bent.
    CDocument RemoveGeometricalDistortions(const CDocument& document, CColor fill) override {
        return CropAutomatically(document, fill);
    }
};

}  // namespace ImageDocument
