/*
 * Keeps the settings of a PDF export: plain values in a struct and five owned child objects for
 * pictures, security, paper size, metadata and the external outline. The children are created with
 * the object and handed out as raw pointers. They differ in the parent they are given: three get
 * this object, the metadata gets the parent of this object, and the outline gets none. The export
 * mode also decides whether the logical structure is needed, which is so for every mode but
 * ImageOnly.
 */
#pragma once

#include "Options/Export/DocumentMetadataWritingOptions.h"
#include "Options/Export/PaperSizeExportOptions.h"
#include "Options/Export/PdfExportPictureOptions.h"
#include "Options/Export/PdfExternalOutline.h"
#include "Options/Export/PdfSecuritySettings.h"

namespace Kavari {

struct CPdfExportOptionsValues {
    // SaveToPdfA is not in the set, so the PDF/A version below has a value although a new object
    // does not ask for PDF/A.
    VObj::CEnumSet<TPdfExportOptions> attributes{TPdfExportOptions::KeepTextAndBackgroundColor,
                                                 TPdfExportOptions::WriteTaggedPdf,
                                                 TPdfExportOptions::UseAutoPageSizeAndMargins,
                                                 TPdfExportOptions::KeepRunningTitles,
                                                 TPdfExportOptions::KeepPictures,
                                                 TPdfExportOptions::PictureInterpolation};
    TPdfExportMode exportMode = TPdfExportMode::ImageOnText;
    TPdfExportFontMode fontMode = TPdfExportFontMode::UseSystemFonts;
    CColor hyperlinksColor{0xCC6600};
    // The same profile is passed to pictureOptions below; change the two together to keep a new
    // object consistent.
    TPdfExportProfile profile = TPdfExportProfile::Balanced;
    TPdfExportOutlineCreationMode outlineCreationMode = TPdfExportOutlineCreationMode::NoOutline;
    TPdfExportPdfAVersion pdfAVersion = TPdfExportPdfAVersion::Ver3a;
    TPdfExportPdfVersion pdfVersion = TPdfExportPdfVersion::Auto;
    TPdfExportTimeZone timeZone = TPdfExportTimeZone::UTC;
    TExportPageOrientation orientation = TExportPageOrientation::Auto;
    TPdfExportMrcMode mrcMode = TPdfExportMrcMode::Always;
    TInvisibleTextMode invisibleTextMode = TInvisibleTextMode::Auto;
    // The table tests this field against the built-in 1 and not against the shared defaults, and a
    // record from before version 5 gets the same 1.
    int32_t threadCount = 1;
    VObj::CEnumSet<TImagePreprocessOperations> forbiddenPreprocessings{TImagePreprocessOperations::StraightenLines};
};

/// "Kavari.PdfExportOptions"
class CPdfExportOptions final : public TOptions<IPdfExportOptions, CPdfExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ExportMode, exportMode)
    KAVARI_OPTION_FIELD(FontMode, fontMode)
    IPdfSecuritySettings* GetSecuritySettings() const override { return securitySettings.Get(); }
    IPdfExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    KAVARI_OPTION_FIELD(HyperlinksColor, hyperlinksColor)
    KAVARI_OPTION_FIELD(OutlineCreationMode, outlineCreationMode)
    KAVARI_OPTION_FIELD(Profile, profile)
    KAVARI_OPTION_FIELD(PdfAVersion, pdfAVersion)
    KAVARI_OPTION_FIELD(PdfVersion, pdfVersion)
    KAVARI_OPTION_FIELD(TimeZone, timeZone)
    KAVARI_OPTION_FIELD(Orientation, orientation)
    KAVARI_OPTION_FIELD(MrcMode, mrcMode)
    KAVARI_OPTION_FIELD(InvisibleTextMode, invisibleTextMode)
    KAVARI_OPTION_FIELD(ThreadCount, threadCount)
    IPaperSizeExportOptions* GetPaperSizeOptions() const override { return paperSizeOptions.Get(); }
    IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const override { return metadata.Get(); }
    IPdfExternalOutlineNodes* GetExternalOutline() const override { return externalOutline.Get(); }
    KAVARI_OPTION_FIELD(ForbiddenPreprocessings, forbiddenPreprocessings)

    bool NeedsLogicalStructure() const override { return values.exportMode != TPdfExportMode::ImageOnly; }

private:
    // The profile is kept there as a constant for Reset to apply, so it stays Balanced for the
    // life of this object, even when Profile is set to another value.
    VObj::CPtr<CPdfExportPictureOptions> pictureOptions =
        VObj::Make<CPdfExportPictureOptions>(this, TPdfExportProfile::Balanced);
    VObj::CPtr<CPdfSecuritySettings> securitySettings = VObj::Make<CPdfSecuritySettings>(this);
    VObj::CPtr<CPaperSizeExportOptions> paperSizeOptions =
        VObj::Make<CPaperSizeExportOptions>(this, TDocumentExportFormat::Pdf);
    // The parent of this object is passed on, so the metadata does not have this object as its
    // parent, unlike the three children above.
    VObj::CPtr<CDocumentMetadataWritingOptions> metadata =
        VObj::Make<CDocumentMetadataWritingOptions>(GetNotifyParent(), TDocumentExportFormat::Pdf);
    VObj::CPtr<CPdfExternalOutlineNodes> externalOutline = VObj::Make<CPdfExternalOutlineNodes>();

    const COptionTable& Table() const override;
    const IPdfExportOptions* Defaults() const override;
};

}  // namespace Kavari
