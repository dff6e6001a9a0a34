#pragma once

#include <Export/PictureParams.h>
#include <Kavari/Color.h>

/// What becomes of the pictures in a PDF file, and profiles of it.
namespace Export {

/// How a page's picture is split: its ground, a mask of the letters, and their colours. They are packed as the pictures
/// are.
struct CPdfLayers {
    VObj::CEnumSet<Kavari::TPdfMrcExportOptions> attributes{Kavari::TPdfMrcExportOptions::KeepBackground,
                                                            Kavari::TPdfMrcExportOptions::MultipleColorMask};
    Kavari::TPdfMrcApplyStrategy strategy = Kavari::TPdfMrcApplyStrategy::Strict;
    /// In place of the ground without `KeepBackground`; none stands for its most frequent colour.
    VObj::COptional<Kavari::CColor> backgroundColor;
    /// For `MonochromeText`.
    Kavari::CColor textColor;
    int32_t backgroundDownsampling = 3;
    int32_t colorDownsampling = 3;
    int32_t jpegQuality = 50;
    /// Is added to the quality.
    int32_t qualityAdjustment = 0;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"strategy", strategy)(u"backgroundColor", backgroundColor)(
            u"textColor", textColor)(u"backgroundDownsampling", backgroundDownsampling)(
            u"colorDownsampling", colorDownsampling)(u"jpegQuality", jpegQuality)(u"qualityAdjustment",
                                                                                  qualityAdjustment);
    }
    friend bool operator==(const CPdfLayers&, const CPdfLayers&) = default;
};

/// "Export.PdfPicturesParams"
struct CPdfPictures {
    static constexpr const char16_t* ClassName = u"Export.PdfPicturesParams";

    /// Splits page images into layers.
    bool useMrc = true;

    /// The resolution holds for whole pages, and for layers.
    CPictureParams pictures = DefaultPictures();
    // Of pictures that are cut out.
    CResolution colorResolution = {};
    CResolution grayResolution = {};
    CResolution blackAndWhiteResolution = {};
    CPdfLayers layers = {};

    void Serialize(auto& archive) {
        Fields(archive)(u"useMrc", useMrc)(u"pictures", pictures)(u"colorResolution", colorResolution)(
            u"grayResolution", grayResolution)(u"blackAndWhiteResolution", blackAndWhiteResolution)(u"layers", layers);
    }
    friend bool operator==(const CPdfPictures&, const CPdfPictures&) = default;

    static CPictureParams DefaultPictures() {
        using enum Kavari::TBlackAndWhitePictureFormat;
        CPictureParams pictures;
        pictures.processing.colors = Kavari::TPictureColourControlType::Auto;
        pictures.colorFormats = {Kavari::TColorPictureFormat::Jpeg, Kavari::TColorPictureFormat::Zip};
        pictures.grayFormats = {Kavari::TGrayPictureFormat::Jpeg, Kavari::TGrayPictureFormat::Zip};
        pictures.blackAndWhiteFormats = {CCITT4, JBIG2_Lossless};
        pictures.resolution = {Kavari::TResolutionType::Desired, 150};
        return pictures;
    }
};

using IPdfPicturesParams = VObj::TParams<CPdfPictures>;

/// "Export.PdfParamsStorageClass": named profiles, of which "MaxQuality", "MinSize", "Balanced" and "MaxSpeed" are
/// built in.
class IPdfParamsStorage : public virtual VObj::IObject {
public:
    /// Takes what the file says of the profiles; without a file they stay as they are.
    virtual void Load(VObj::CUnicodeStringView path) = 0;
    /// Null for an unknown profile.
    virtual VObj::CPtr<IPdfPicturesParams> FindPictures(VObj::CUnicodeStringView profile) const = 0;
};

}  // namespace Export
