/*
 * Works out which compressions, qualities, resolutions and layers the pictures of an export get.
 * The formats start from a table, chosen by document format and by whether quality may be lost,
 * and the user's prohibitions are taken out of it. For PDF the other values come from a profile
 * or, with OverloadProfileByPictureOptions, from the picture options; the limits for archives and
 * then the decision on layers are applied to that result. The three BuildPdfPictures overloads
 * build on each other, the one for the full export options being the outermost.
 */
#include "Export/Params/PictureParamsConverter.h"

#include "Foundation/Messages.h"
#include "Library/KavariOptions.h"
#include "Library/PdfExportProfileLoader.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

// The compressions an exporter may choose from, kept apart by kind of picture.
struct CPictureFormats {
    VObj::CEnumSet<TColorPictureFormat> color;
    VObj::CEnumSet<TGrayPictureFormat> gray;
    VObj::CEnumSet<TBlackAndWhitePictureFormat> blackAndWhite;

    // May leave a set empty when everything in it is prohibited. For PDF/A, KeepArchiveFormats
    // fills such a set again.
    void Remove(const IExportPictureOptions& options) {
        color = color - options.GetProhibitedColorFormats();
        gray = gray - options.GetProhibitedGrayFormats();
        const auto prohibited = options.GetProhibitedBlackAndWhiteFormats();
        // Starting from PdfFormats, prohibiting JBIG2_Lossless leaves CCITT4 alone, because JBIG2
        // goes with it. Prohibiting only JBIG2 leaves CCITT4 and JBIG2_Lossless.
        blackAndWhite = blackAndWhite - prohibited;
        // Whoever doesn't want it without losses wants it even less with them.
        blackAndWhite.Set(TBlackAndWhitePictureFormat::JBIG2,
                          blackAndWhite.Has(TBlackAndWhitePictureFormat::JBIG2) &&
                              !prohibited.Has(TBlackAndWhitePictureFormat::JBIG2_Lossless));
    }
};

using EColorFormat = TColorPictureFormat;
using EGrayFormat = TGrayPictureFormat;
using EBlackAndWhiteFormat = TBlackAndWhitePictureFormat;

// The black-and-white set is also what KeepArchiveFormats allows for PDF/A, so a change here
// reaches archives too.
constexpr CPictureFormats PdfFormats{
    {EColorFormat::Jpeg, EColorFormat::Zip, EColorFormat::LZW, EColorFormat::J2K},
    {EGrayFormat::Jpeg, EGrayFormat::Zip, EGrayFormat::LZW, EGrayFormat::J2K},
    {EBlackAndWhiteFormat::CCITT4, EBlackAndWhiteFormat::JBIG2, EBlackAndWhiteFormat::JBIG2_Lossless}};
// Used without AllowLossQuality: compared with PdfFormats, Jpeg, J2K and JBIG2 are gone.
constexpr CPictureFormats ExactPdfFormats{{EColorFormat::Zip, EColorFormat::LZW},
                                          {EGrayFormat::Zip, EGrayFormat::LZW},
                                          {EBlackAndWhiteFormat::CCITT4, EBlackAndWhiteFormat::JBIG2_Lossless}};
constexpr CPictureFormats DjVuFormats{
    {EColorFormat::Jpeg, EColorFormat::J2K, EColorFormat::IW44, EColorFormat::JB2},
    {EGrayFormat::Jpeg, EGrayFormat::J2K, EGrayFormat::IW44, EGrayFormat::JB2},
    {EBlackAndWhiteFormat::CCITT4, EBlackAndWhiteFormat::JBIG2, EBlackAndWhiteFormat::JB2}};
constexpr CPictureFormats ExactDjVuFormats{
    {EColorFormat::IW44, EColorFormat::JB2}, {EGrayFormat::IW44, EGrayFormat::JB2}, {EBlackAndWhiteFormat::CCITT4}};
constexpr CPictureFormats OtherFormats{
    {EColorFormat::Jpeg, EColorFormat::Png}, {EGrayFormat::Jpeg, EGrayFormat::Png}, {EBlackAndWhiteFormat::Png}};
constexpr CPictureFormats ExactOtherFormats{{EColorFormat::Png}, {EGrayFormat::Png}, {EBlackAndWhiteFormat::Png}};

// Alto and Json get empty sets, while Text and Csv must not come here at all. A format without a
// case of its own falls to the default and gets Jpeg and Png, or only Png where quality has to
// stay.
CPictureFormats GetFormats(TDocumentExportFormat format, bool mayLoseQuality) {
    switch (format) {
        case TDocumentExportFormat::Pdf:
            return mayLoseQuality ? PdfFormats : ExactPdfFormats;
        case TDocumentExportFormat::Djvu:
            return mayLoseQuality ? DjVuFormats : ExactDjVuFormats;
        case TDocumentExportFormat::Alto:
        case TDocumentExportFormat::Json:
            return {};
        case TDocumentExportFormat::Text:
        case TDocumentExportFormat::Csv:
            VObj::GenerateInternalError();
        default:
            return mayLoseQuality ? OtherFormats : ExactOtherFormats;
    }
}

void SetFormats(Export::CPictureParams& pictures, const CPictureFormats& formats) {
    pictures.colorFormats = formats.color;
    pictures.grayFormats = formats.gray;
    pictures.blackAndWhiteFormats = formats.blackAndWhite;
}

bool MayLoseQuality(const IExportPictureOptions& options) {
    return options.GetAttributes().Has(TExportPictureOptions::AllowLossQuality);
}

// An empty result means the picture's own resolution. It comes from -1 with any type and from
// Source with any value, so Source with 0 passes, while another type with 0 or -2 raises the
// error.
Export::CResolution BuildResolution(TResolutionType type, int32_t value) {
    if (value == -1 || type == TResolutionType::Source) {
        return {};
    }
    if (value < 1) {
        VObj::GenerateCheck(ERR_KV_EXPORT_BAD_RESOLUTION);
    }
    return {type, value};
}
Export::CResolution BuildResolution(const IExportPictureOptions& options) {
    return BuildResolution(options.GetResolutionType(), options.GetResolution());
}
Export::CResolution BuildResolution(const IPdfPictureResolutionOptions& options) {
    return BuildResolution(options.GetResolutionType(), options.GetResolutionValue());
}

Export::CPdfLayers BuildLayers(const IPdfExportPictureOptions& options) {
    const IPdfMrcExportOptions& mrc = *options.GetMrcOptions();
    Export::CPdfLayers layers;
    layers.attributes = mrc.GetAttributes();
    // Includes asks for both attributes at once; either of them alone is accepted.
    if (layers.attributes.Includes({TPdfMrcExportOptions::MultipleColorMask, TPdfMrcExportOptions::MonochromeText})) {
        VObj::GenerateCheck(ERR_KV_EXPORT_TEXT_COLORS_CONTRADICT);
    }
    layers.strategy = mrc.GetMrcApplyStrategy();
    // NoColor leaves the default background in place. The text colour below is copied without such
    // a test.
    if (mrc.GetBackgroundColor().value != NoColor.value) {
        layers.backgroundColor = mrc.GetBackgroundColor();
    }
    layers.textColor = mrc.GetTextColor();
    layers.backgroundDownsampling = mrc.GetBackgroundDownsamplingFactor();
    layers.colorDownsampling = mrc.GetColorDownsamplingFactor();
    layers.jpegQuality = options.GetPictureOptions()->GetJpegQuality();
    layers.qualityAdjustment = mrc.GetQualityAdjustment();
    return layers;
}

bool AreProfilesProhibited() {
    return GetKavariOptions()->GetAttributes().Has(TKavariOptions::PdfProfileProhibited);
}

/// As the profile has it, layers included.
Export::CPdfPictures ReadProfile(TPdfExportProfile profile) {
    Export::IPdfPicturesParams params;
    // Where profiles are prohibited, callers get the default values and no error.
    if (!AreProfilesProhibited()) {
        LoadPdfExportProfile(profile, params);
    }
    return params.values;
}

bool WantsLayers(const IPdfExportOptions& options) {
    switch (options.GetMrcMode()) {
        case TPdfExportMrcMode::Always:
            return true;
        case TPdfExportMrcMode::Disable:
            return false;
        case TPdfExportMrcMode::Auto:
            // Auto leaves the decision to the profile. With profiles prohibited there is none to
            // ask, and the answer is yes, whatever the default of useMrc may be.
            return AreProfilesProhibited() || ReadProfile(options.GetProfile()).useMrc;
    }
    VObj::GenerateInternalError();
}

// Black-and-white colour control rules layers out only when the picture options overrule the
// profile, since otherwise that setting isn't used. The mode is a condition too: TextOnImage gets
// no layers even if the MRC mode is Always.
bool CanHaveLayers(const IPdfExportOptions& options) {
    const TPictureColourControlType colors = options.GetPictureOptions()->GetPictureOptions()->GetColourControlType();
    const bool isBlackAndWhite =
        options.GetAttributes().Has(TPdfExportOptions::OverloadProfileByPictureOptions) &&
        (colors == TPictureColourControlType::ColorToBwDither || colors == TPictureColourControlType::ColorToBwBinary);
    return !isBlackAndWhite && (options.GetExportMode() == TPdfExportMode::ImageOnText ||
                                options.GetExportMode() == TPdfExportMode::ImageOnly);
}

/// Long-term archives have fewer formats. At least one of each kind stays.
void KeepArchiveFormats(Export::CPictureParams& pictures) {
    // Zip and LZW, held against Jpeg and Zip, leave Zip. LZW and J2K leave nothing, so both Jpeg
    // and Zip are put in.
    const auto keep = [](auto& formats, const auto& allowed) {
        const auto kept = formats & allowed;
        formats = kept.IsEmpty() ? allowed : kept;
    };
    keep(pictures.colorFormats, VObj::CEnumSet{EColorFormat::Jpeg, EColorFormat::Zip});
    keep(pictures.grayFormats, VObj::CEnumSet{EGrayFormat::Jpeg, EGrayFormat::Zip});
    keep(pictures.blackAndWhiteFormats, PdfFormats.blackAndWhite);
}

/// Where only the lossy one of the two is prohibited, the other takes its place.
void ReplaceProhibitedJbig2(Export::CPictureParams& pictures, const IExportPictureOptions& options) {
    const auto prohibited = options.GetProhibitedBlackAndWhiteFormats();
    if (prohibited.Has(EBlackAndWhiteFormat::JBIG2) && pictures.blackAndWhiteFormats.Has(EBlackAndWhiteFormat::JBIG2)) {
        pictures.blackAndWhiteFormats.Remove(EBlackAndWhiteFormat::JBIG2);
        if (!prohibited.Has(EBlackAndWhiteFormat::JBIG2_Lossless)) {
            pictures.blackAndWhiteFormats.Add(EBlackAndWhiteFormat::JBIG2_Lossless);
        }
    }
}

// Does nothing to a set without JBIG2, so the lossless kind isn't added where black-and-white
// pictures had neither.
void UseLosslessJbig2(Export::CPictureParams& pictures) {
    if (pictures.blackAndWhiteFormats.Has(EBlackAndWhiteFormat::JBIG2)) {
        pictures.blackAndWhiteFormats.Remove(EBlackAndWhiteFormat::JBIG2).Add(EBlackAndWhiteFormat::JBIG2_Lossless);
    }
}

}  // namespace

Export::CPictureParams BuildPictures(const IExportPictureOptions& options, TDocumentExportFormat format) {
    const bool mayLoseQuality = MayLoseQuality(options);
    CPictureFormats formats = GetFormats(format, mayLoseQuality);
    formats.Remove(options);
    Export::CPictureParams pictures;
    SetFormats(pictures, formats);
    pictures.attributes = options.GetAttributes();
    pictures.processing.colors = options.GetColourControlType();
    // Without AllowLossQuality the qualities in the options are passed over: 60 there still gives
    // 100.
    pictures.jpegQuality = mayLoseQuality ? options.GetJpegQuality() : 100;
    pictures.blackAndWhiteQuality = mayLoseQuality ? options.GetBwQuality() : 100;
    pictures.resolution = BuildResolution(options);
    return pictures;
}

Export::CPdfPictures BuildPdfPictures(TPdfExportProfile profile) {
    Export::CPdfPictures pictures = ReadProfile(profile);
    // Layers stay off at this level; the overload for the full export options decides on them at
    // its end.
    pictures.useMrc = false;
    UseLosslessJbig2(pictures.pictures);
    return pictures;
}

Export::CPdfPictures BuildPdfPictures(const IPdfExportPictureOptions& options) {
    // Fields that aren't assigned below keep the values of the Balanced profile.
    Export::CPdfPictures pictures = BuildPdfPictures(TPdfExportProfile::Balanced);
    pictures.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Pdf);
    // Needed a second time, because the line above replaced the pictures that the profile's
    // overload had already converted.
    UseLosslessJbig2(pictures.pictures);
    pictures.blackAndWhiteResolution = BuildResolution(*options.GetBwPictureResolutionOptions());
    pictures.grayResolution = BuildResolution(*options.GetGrayPictureResolutionOptions());
    pictures.colorResolution = BuildResolution(*options.GetColorPictureResolutionOptions());
    pictures.layers = BuildLayers(options);
    return pictures;
}

Export::CPdfPictures BuildPdfPictures(const IPdfExportOptions& options) {
    const auto attributes = options.GetAttributes();
    const IExportPictureOptions& pictureOptions = *options.GetPictureOptions()->GetPictureOptions();
    Export::CPdfPictures result;
    if (attributes.Has(TPdfExportOptions::OverloadProfileByPictureOptions)) {
        result = BuildPdfPictures(*options.GetPictureOptions());
    } else {
        // Here the profile keeps its qualities and colours, while formats and attributes come from
        // the options. JBIG2 may stay in this branch; the other one turns it into the lossless
        // kind.
        result = ReadProfile(options.GetProfile());
        CPictureFormats formats = GetFormats(TDocumentExportFormat::Pdf, MayLoseQuality(pictureOptions));
        formats.Remove(pictureOptions);
        SetFormats(result.pictures, formats);
        result.pictures.attributes = pictureOptions.GetAttributes();
    }
    // In the profile's branch this puts the user's resolution in place of the profile's.
    result.pictures.resolution = BuildResolution(pictureOptions);
    result.pictures.processing.attributes = options.GetPictureOptions()->GetAttributes();
    if (attributes.Has(TPdfExportOptions::SaveToPdfA)) {
        KeepArchiveFormats(result.pictures);
        // Applies to both branches and overwrites their values, but leaves the JPEG quality of the
        // pictures outside the layers as it was.
        if (!attributes.Has(TPdfExportOptions::UseDefaultQualityForPictureParams)) {
            result.pictures.blackAndWhiteQuality = 50;
            result.layers.jpegQuality = 50;
        }
    }
    // Has to follow KeepArchiveFormats, which can bring JBIG2 back. If all three black-and-white
    // formats are prohibited, it refills the set with all three, and this step takes JBIG2 out
    // again.
    ReplaceProhibitedJbig2(result.pictures, pictureOptions);
    // Overwrites what either branch has left in useMrc, so a profile's own value counts only
    // through WantsLayers in Auto mode.
    result.useMrc = CanHaveLayers(options) && WantsLayers(options);
    return result;
}

}  // namespace Kavari
