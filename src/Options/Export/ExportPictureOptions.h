#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IExportPictureOptions.h>

namespace Kavari {

struct CExportPictureOptionsValues {
    VObj::CEnumSet<TExportPictureOptions> attributes{TExportPictureOptions::AllowLossQuality};
    TPictureColourControlType colourControlType = TPictureColourControlType::Auto;
    TResolutionType resolutionType = TResolutionType::Desired;
    int32_t resolution = 150;
    int32_t jpegQuality = 50;
    int32_t bwQuality = 50;
    VObj::CEnumSet<TColorPictureFormat> prohibitedColorFormats;
    VObj::CEnumSet<TGrayPictureFormat> prohibitedGrayFormats;
    VObj::CEnumSet<TBlackAndWhitePictureFormat> prohibitedBlackAndWhiteFormats{TBlackAndWhitePictureFormat::JBIG2};
};

/// The pictures of one format. RTF, spreadsheets, PDF, HTML, presentations, XML, e-books, DjVu and XPS have them; for
/// any other format there are no defaults.
class CExportPictureOptions final : public TOptions<IExportPictureOptions, CExportPictureOptionsValues> {
public:
    /// PDF needs a profile, which `Reset` applies.
    CExportPictureOptions(COptionsNotify* notifyParent, TDocumentExportFormat ownerFormat,
                          VObj::COptional<TPdfExportProfile> pdfProfile = {});

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ColourControlType, colourControlType)
    KAVARI_OPTION_FIELD(ResolutionType, resolutionType)
    KAVARI_OPTION_FIELD(Resolution, resolution)
    KAVARI_OPTION_FIELD(JpegQuality, jpegQuality)
    KAVARI_OPTION_FIELD(BwQuality, bwQuality)
    KAVARI_OPTION_FIELD(ProhibitedColorFormats, prohibitedColorFormats)
    KAVARI_OPTION_FIELD(ProhibitedGrayFormats, prohibitedGrayFormats)
    KAVARI_OPTION_FIELD(ProhibitedBlackAndWhiteFormats, prohibitedBlackAndWhiteFormats)

    /// With a PDF profile, unless the engine options prohibit them, it leaves the quality of black-and-white pictures.
    void Reset() override;

private:
    const TDocumentExportFormat format;
    const VObj::COptional<TPdfExportProfile> profile;

    const COptionTable& Table() const override;
    const IExportPictureOptions* Defaults() const override;
    CValues BuiltIn() const override;
};

/// "Kavari.ExportPictureOptionsCreator"
class CExportPictureOptionsCreator final : public IExportPictureOptionsCreator {
public:
    VObj::CPtr<IExportPictureOptions> Create(TDocumentExportFormat format,
                                             VObj::COptional<TPdfExportProfile> profile) override {
        return VObj::Make<CExportPictureOptions>(nullptr, format, profile);
    }
};

}  // namespace Kavari
