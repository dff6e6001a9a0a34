#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class IHtmlExportOptions : public IExportFormatOptions<THtmlExportOptions> {
public:
    KAVARI_OPTION(TExportTextEncodingType, EncodingType);
    KAVARI_OPTION(uint32_t, CodePageId);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    KAVARI_OPTION(THtmlExportPageFormat, ExportPageFormat);
    /// Where the document is split into several files.
    KAVARI_OPTION(THtmlExportPartitionMode, ExportPartitionMode);
    KAVARI_OPTION(THtmlExportVersion, ExportVersion);
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
    KAVARI_OPTION(THtmlExportFontSizeMode, FontSizeMode);
};

}  // namespace Kavari
