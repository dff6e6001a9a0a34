#pragma once

#include <Export/PdfParams.h>
#include <Kavari/Export/IExportPictureOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>

namespace Kavari {

/// "Kavari.PictureParamsConverter": turns what options say of pictures into parameters of the exporters. A resolution
/// that is no number of dots raises ERR_KV_EXPORT_BAD_RESOLUTION.
class IPictureParamsConverter : public virtual VObj::IObject {
public:
    /// A profile's pictures, not split into layers.
    virtual void FillFromProfile(Export::IPdfPicturesParams& params, TPdfExportProfile profile) = 0;
    /// Not split into layers either.
    virtual void FillFromPictureOptions(Export::IPdfPicturesParams& params,
                                        const IPdfExportPictureOptions& options) = 0;
    /// All that a PDF file's options say of pictures, and whether they are split into layers.
    virtual void FillFromPdfOptions(Export::IPdfPicturesParams& params, const IPdfExportOptions& options) = 0;
    /// For a format with pictures; texts and tables are an internal error.
    virtual void FillPictureExportParams(Export::IPictureExportParams& params, const IExportPictureOptions& options,
                                         TDocumentExportFormat format) = 0;
    virtual void FillImageProcessingSettings(Export::IImageProcessingSettings& settings,
                                             const IExportPictureOptions& options) = 0;
};

}  // namespace Kavari
