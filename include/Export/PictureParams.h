#pragma once

#include <Export/Fields.h>
#include <Kavari/ExportEnums.h>

namespace Export {

/// "Export.ResolutionParams"
struct CResolution {
    static constexpr const char16_t* ClassName = u"Export.ResolutionParams";

    /// `Desired` never enlarges a picture.
    Kavari::TResolutionType type = Kavari::TResolutionType::Source;
    /// Dots per inch or, with `Proportional`, per cent of the picture's own. -1 leaves the picture as it is.
    int32_t value = -1;

    void Serialize(auto& archive) { Fields(archive)(u"type", type)(u"value", value); }
    friend bool operator==(const CResolution&, const CResolution&) = default;
};
using IResolutionParams = VObj::TParams<CResolution>;

/// "ExportSupport.IImageProcessingSettings": what is done to a picture before it is packed.
struct CImageProcessing {
    static constexpr const char16_t* ClassName = u"ExportSupport.IImageProcessingSettings";

    Kavari::TPictureColourControlType colors = Kavari::TPictureColourControlType::SaveColoration;
    VObj::CEnumSet<Kavari::TPdfExportPictureOptions> attributes;

    void Serialize(auto& archive) { Fields(archive)(u"colors", colors)(u"attributes", attributes); }
    friend bool operator==(const CImageProcessing&, const CImageProcessing&) = default;
};
using IImageProcessingSettings = VObj::TParams<CImageProcessing>;

/// "ExportSupport.IPictureExportParams": how pictures are written. Of the formats that are allowed the writer takes the
/// one that suits a picture best.
struct CPictureParams {
    static constexpr const char16_t* ClassName = u"ExportSupport.IPictureExportParams";

    VObj::CEnumSet<Kavari::TExportPictureOptions> attributes{Kavari::TExportPictureOptions::AllowLossQuality};
    CImageProcessing processing;
    VObj::CEnumSet<Kavari::TColorPictureFormat> colorFormats{Kavari::TColorPictureFormat::Jpeg,
                                                             Kavari::TColorPictureFormat::Png};
    VObj::CEnumSet<Kavari::TGrayPictureFormat> grayFormats{Kavari::TGrayPictureFormat::Jpeg,
                                                           Kavari::TGrayPictureFormat::Png};
    VObj::CEnumSet<Kavari::TBlackAndWhitePictureFormat> blackAndWhiteFormats{Kavari::TBlackAndWhitePictureFormat::Png};
    CResolution resolution;
    int32_t jpegQuality = 50;
    int32_t blackAndWhiteQuality = 100;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"processing", processing)(u"colorFormats", colorFormats)(
            u"grayFormats", grayFormats)(u"blackAndWhiteFormats", blackAndWhiteFormats)(u"resolution", resolution)(
            u"jpegQuality", jpegQuality)(u"blackAndWhiteQuality", blackAndWhiteQuality);
    }
    friend bool operator==(const CPictureParams&, const CPictureParams&) = default;
};
using IPictureExportParams = VObj::TParams<CPictureParams>;

}  // namespace Export
