/*
 * Groups the picture settings of a PDF export: one general object, one for MRC, and three for the
 * resolution of black-and-white, grey and colour pictures. Each child is created with this object
 * as its parent and handed out as a raw pointer, while the smart pointer here keeps hold of it.
 * The attributes are the one plain value the class has itself.
 */
#pragma once

#include "Options/Export/ExportPictureOptions.h"
#include "Options/Export/PdfMrcExportOptions.h"
#include "Options/Export/PdfPictureResolutionOptions.h"

namespace Kavari {

struct CPdfExportPictureOptionsValues {
    VObj::CEnumSet<TPdfExportPictureOptions> attributes;
};

class CPdfExportPictureOptions final : public TOptions<IPdfExportPictureOptions, CPdfExportPictureOptionsValues> {
public:
    // The profile is not kept here but handed on to the general picture options, whose Reset for
    // PDF needs one.
    CPdfExportPictureOptions(COptionsNotify* notifyParent, TPdfExportProfile profile)
        : TOptions(notifyParent),
          pictureOptions(VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Pdf, profile)) {}

    KAVARI_OPTION_FIELD(Attributes, attributes)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    IPdfMrcExportOptions* GetMrcOptions() const override { return mrcOptions.Get(); }
    IPdfPictureResolutionOptions* GetBwPictureResolutionOptions() const override { return bwResolution.Get(); }
    IPdfPictureResolutionOptions* GetGrayPictureResolutionOptions() const override { return grayResolution.Get(); }
    IPdfPictureResolutionOptions* GetColorPictureResolutionOptions() const override { return colorResolution.Get(); }
    bool IsEqual(const IPdfExportPictureOptions& other) const override;

private:
    using CResolution = CPdfPictureResolutionOptions;

    VObj::CPtr<CExportPictureOptions> pictureOptions;
    VObj::CPtr<CPdfMrcExportOptions> mrcOptions = VObj::Make<CPdfMrcExportOptions>(this);
    // The three resolution objects share one class, so the getter passed as a member pointer is
    // what tells them apart; it has to be the getter that returns that same member.
    VObj::CPtr<CResolution> bwResolution = VObj::Make<CResolution>(this, &IInterface::GetBwPictureResolutionOptions);
    VObj::CPtr<CResolution> grayResolution =
        VObj::Make<CResolution>(this, &IInterface::GetGrayPictureResolutionOptions);
    VObj::CPtr<CResolution> colorResolution =
        VObj::Make<CResolution>(this, &IInterface::GetColorPictureResolutionOptions);

    const COptionTable& Table() const override;
    const IPdfExportPictureOptions* Defaults() const override;
};

}  // namespace Kavari
