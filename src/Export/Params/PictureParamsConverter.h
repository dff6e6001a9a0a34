#pragma once

#include <Kavari/Export/IPictureParamsConverter.h>

namespace Kavari {

/// How a format writes pictures. Without any loss of quality, only formats that keep each pixel are allowed. A
/// resolution that is no number of dots raises ERR_KV_EXPORT_BAD_RESOLUTION, here and below. Texts and tables have no
/// pictures: asking for theirs is an internal error.
Export::CPictureParams BuildPictures(const IExportPictureOptions& options, TDocumentExportFormat format);

// PDF files

/// A profile's pictures, not split into layers.
Export::CPdfPictures BuildPdfPictures(TPdfExportProfile profile);
/// What the options say of pictures, not split into layers either.
Export::CPdfPictures BuildPdfPictures(const IPdfExportPictureOptions& options);
/// All that a PDF file's options say of pictures, and whether they are split into layers.
Export::CPdfPictures BuildPdfPictures(const IPdfExportOptions& options);

class CPictureParamsConverter final : public IPictureParamsConverter {
public:
    void FillFromProfile(Export::IPdfPicturesParams& params, TPdfExportProfile profile) override {
        params.values = BuildPdfPictures(profile);
    }
    void FillFromPictureOptions(Export::IPdfPicturesParams& params, const IPdfExportPictureOptions& options) override {
        params.values = BuildPdfPictures(options);
    }
    void FillFromPdfOptions(Export::IPdfPicturesParams& params, const IPdfExportOptions& options) override {
        params.values = BuildPdfPictures(options);
    }
    void FillPictureExportParams(Export::IPictureExportParams& params, const IExportPictureOptions& options,
                                 TDocumentExportFormat format) override {
        params.values = BuildPictures(options, format);
    }
    void FillImageProcessingSettings(Export::IImageProcessingSettings& settings,
                                     const IExportPictureOptions& options) override {
        settings.values.colors = options.GetColourControlType();
    }
};

}  // namespace Kavari
