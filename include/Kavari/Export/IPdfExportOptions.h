#pragma once

#include <Kavari/Color.h>
#include <Kavari/Export/IExportFormatOptions.h>
#include <Kavari/OptionEnums.h>

namespace Kavari {

class IPdfExternalOutlineNodes;

/// Who may do what with the file. No combination is refused here.
class IPdfSecuritySettings : public IOptionsBase<TPdfSecuritySettingsAttribute> {
public:
    // Passwords are kept in clear, also in the stored forms. An empty one is a password as well, until
    // it is cleared. Files have the user's in the place of an empty owner's: whoever opens them may do everything.
    virtual bool HasUserPassword() const = 0;
    KAVARI_OPTION(VObj::CUnicodeString, UserPassword);
    virtual void ClearUserPassword() = 0;
    virtual bool HasOwnerPassword() const = 0;
    KAVARI_OPTION(VObj::CUnicodeString, OwnerPassword);
    virtual void ClearOwnerPassword() = 0;

    KAVARI_OPTION(TPdfPrintSecurity, PrintSettings);
    KAVARI_OPTION(bool, IsModifyContentsAllowed);
    KAVARI_OPTION(bool, IsFillFormAllowed);
    KAVARI_OPTION(bool, IsModifyInteractiveContentAllowed);
    KAVARI_OPTION(bool, IsAssembleDocumentAllowed);
    KAVARI_OPTION(bool, IsAllowInformationCopy);
    /// Only files of the type `RCArbitrary` can forbid it.
    KAVARI_OPTION(bool, IsAllowDisabilityAccess);

    KAVARI_OPTION(TPdfEncryptionType, EncryptionType);
    /// In bytes, for the type `RCArbitrary`.
    KAVARI_OPTION(int32_t, Rc4KeyLength);
    KAVARI_OPTION(TPdfEncryptionScope, EncryptionScope);
};

/// How a page image is split into a background, a mask of the text and its colours. The switch
/// `UpscaleAndSmoothingForTextMask` has no effect, since letters stay as sharp as they were, nor has
/// `ColorDownsamplingFactor`, since they have one colour each.
class IPdfMrcExportOptions : public IOptionsBase<TPdfMrcExportOptions> {
public:
    KAVARI_OPTION(CColor, BackgroundColor);
    KAVARI_OPTION(CColor, TextColor);
    // From 1 to 20; any other value is an internal error.
    KAVARI_OPTION(int32_t, BackgroundDownsamplingFactor);
    KAVARI_OPTION(int32_t, ColorDownsamplingFactor);
    KAVARI_OPTION(int32_t, QualityAdjustment);
    KAVARI_OPTION(TPdfMrcApplyStrategy, MrcApplyStrategy);
};

class IPdfPictureResolutionOptions : public IOptionsBase<TPdfPictureResolutionOptions> {
public:
    KAVARI_OPTION(TResolutionType, ResolutionType);
    /// -1 leaves it to the exporter, which refuses all else below 1.
    KAVARI_OPTION(int32_t, ResolutionValue);
};

/// Colours, qualities, layers and the resolutions of each kind count only while the switch
/// `OverloadProfileByPictureOptions` of the PDF options is on; otherwise the profile decides on them. The resolutions
/// of each kind are for pictures that a page shows, not for that of the whole page. The switch `NewImageProcessor` has
/// no effect, nor has the resolution of black-and-white pictures: they keep their own. Of the stored forms only the
/// named one has the switches.
class IPdfExportPictureOptions : public IOptionsBase<TPdfExportPictureOptions> {
public:
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    virtual IPdfMrcExportOptions* GetMrcOptions() const = 0;
    virtual IPdfPictureResolutionOptions* GetBwPictureResolutionOptions() const = 0;
    virtual IPdfPictureResolutionOptions* GetGrayPictureResolutionOptions() const = 0;
    virtual IPdfPictureResolutionOptions* GetColorPictureResolutionOptions() const = 0;

    /// Compares what is stored, which the switches are not.
    virtual bool IsEqual(const IPdfExportPictureOptions& other) const = 0;
};

/// These switches have no effect: `EmbedFonts` and `ProhibitSpecialCasesForEmbedFonts`, since texts are always written
/// with their fonts, `FormatTextRendering`, `ProcessImageInExport`, `ProhibitChangePictureFormatChooseScenario`,
/// `ScalingForPreventingVirtualSpaces`, on which `ProhibitUseScaling` decides, and
/// `UseUpscaleAndSmoothingForTextMaskMRC`. Nor has the least size of the paper.
///
/// `UseDefaultQualityForPictureParams` counts only while `SaveToPdfA` is on.
/// `RecreateImageWithoutForbiddenPreprocessings` counts only for pages that still know their source, as those of PDF
/// files do and, with `TSourceImageMode::KeepPdfData`, all others; and for no step that moves what stands on the page.
class IPdfExportOptions : public IExportFormatOptions<TPdfExportOptions> {
public:
    KAVARI_OPTION(TPdfExportMode, ExportMode);
    /// Whether seen texts may have the standard fonts of PDF files, too, where the font options allow no others.
    KAVARI_OPTION(TPdfExportFontMode, FontMode);
    virtual IPdfSecuritySettings* GetSecuritySettings() const = 0;
    virtual IPdfExportPictureOptions* GetPictureOptions() const = 0;
    KAVARI_OPTION(CColor, HyperlinksColor);
    KAVARI_OPTION(TPdfExportOutlineCreationMode, OutlineCreationMode);
    KAVARI_OPTION(TPdfExportProfile, Profile);
    /// Counts only while the switch `SaveToPdfA` is on.
    KAVARI_OPTION(TPdfExportPdfAVersion, PdfAVersion);
    KAVARI_OPTION(TPdfExportPdfVersion, PdfVersion);
    KAVARI_OPTION(TPdfExportTimeZone, TimeZone);
    KAVARI_OPTION(TExportPageOrientation, Orientation);
    KAVARI_OPTION(TPdfExportMrcMode, MrcMode);
    /// No effect: the export mode says whether texts are seen.
    KAVARI_OPTION(TInvisibleTextMode, InvisibleTextMode);
    KAVARI_OPTION(int32_t, ThreadCount);
    virtual IPaperSizeExportOptions* GetPaperSizeOptions() const = 0;
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
    /// The bookmarks for the mode `WriteExternalOutline`. Their changes are not announced.
    virtual IPdfExternalOutlineNodes* GetExternalOutline() const = 0;
    /// What the export must not do to page images again.
    KAVARI_OPTION(VObj::CEnumSet<TImagePreprocessOperations>, ForbiddenPreprocessings);
};

}  // namespace Kavari
