#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How one format writes pictures. The switch `CommonJbigDictionary` has no effect. All files but PDF and DjVu have
/// JPEG, unless it is prohibited or nothing may be lost, and else PNG.
class IExportPictureOptions : public IOptionsBase<TExportPictureOptions> {
public:
    KAVARI_OPTION(TPictureColourControlType, ColourControlType);
    KAVARI_OPTION(TResolutionType, ResolutionType);
    /// -1 leaves it to the exporter.
    KAVARI_OPTION(int32_t, Resolution);
    KAVARI_OPTION(int32_t, JpegQuality);
    /// No effect: black and white loses nothing.
    KAVARI_OPTION(int32_t, BwQuality);
    KAVARI_OPTION(VObj::CEnumSet<TColorPictureFormat>, ProhibitedColorFormats);
    KAVARI_OPTION(VObj::CEnumSet<TGrayPictureFormat>, ProhibitedGrayFormats);
    KAVARI_OPTION(VObj::CEnumSet<TBlackAndWhitePictureFormat>, ProhibitedBlackAndWhiteFormats);

    virtual void CopyFrom(const IExportPictureOptions& other) = 0;
};

/// "Kavari.ExportPictureOptionsCreator"
class IExportPictureOptionsCreator : public virtual VObj::IObject {
public:
    /// Options that belong to no document's. The format and, for PDF, the profile decide their first and
    /// their default values.
    virtual VObj::CPtr<IExportPictureOptions> Create(TDocumentExportFormat format,
                                                     VObj::COptional<TPdfExportProfile> profile) = 0;
};

}  // namespace Kavari
