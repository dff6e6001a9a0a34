#pragma once

#include <Kavari/BlockColor.h>
#include <Kavari/OptionEnums.h>

#include <VObj/Archive/Params.h>

/// Parameters of the image component that options set.
namespace Image {

/// "Image.ColorityConversionParams"
struct CColorityConversionParams {
    /// What is at least as light becomes white; nothing leaves it to the component.
    VObj::COptional<uint8_t> threshold;

    /// Version 0, the field.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(threshold);
    }
    friend bool operator==(const CColorityConversionParams&, const CColorityConversionParams&) = default;
};
using IColorityConversionParams = VObj::TParams<CColorityConversionParams>;

/// "Image.ColorityLayersSplittingParams"
struct CColorityLayersSplittingParams {
    /// The colours of marks that are taken off.
    VObj::CEnumSet<Kavari::TImagePreprocessColorName> colors;
    bool isEnabled = false;
    /// More of them, each by its hue from 0 to 255.
    VObj::CArray<int32_t> hues = {};
    /// What takes their place; nothing leaves it to the component.
    VObj::COptional<Kavari::CBlockColor> background = {};

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(colors, isEnabled, hues, background);
    }
    friend bool operator==(const CColorityLayersSplittingParams&, const CColorityLayersSplittingParams&) = default;
};
using IColorityLayersSplittingParams = VObj::TParams<CColorityLayersSplittingParams>;

/// "Image.BrightnessContrastCorrectionParams": what is not given is found out.
struct CBrightnessContrastCorrectionParams {
    VObj::COptional<int32_t> brightness;
    VObj::COptional<int32_t> contrast;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(brightness, contrast);
    }
    friend bool operator==(const CBrightnessContrastCorrectionParams&,
                           const CBrightnessContrastCorrectionParams&) = default;
};
using IBrightnessContrastCorrectionParams = VObj::TParams<CBrightnessContrastCorrectionParams>;

}  // namespace Image
