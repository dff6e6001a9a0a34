/*
 * Keeps the settings of an HTML export: plain values in a struct, plus two owned child objects for
 * pictures and document metadata. The children are created together with the object and handed out
 * as raw pointers, while the class keeps its own hold on them. Table and Defaults let the base
 * class handle the fields without knowing about HTML.
 */
#pragma once

#include "Options/Export/DocumentMetadataWritingOptions.h"
#include "Options/Export/ExportOptionsWithCodePage.h"
#include "Options/Export/ExportPictureOptions.h"

#include <Kavari/Export/IHtmlExportOptions.h>

namespace Kavari {

// Encoding type and code page come from the base struct, so that the table can store that part as
// one value.
struct CHtmlExportOptionsValues : CExportOptionsWithCodePage {
    VObj::CEnumSet<THtmlExportOptions> attributes{THtmlExportOptions::KeepRunningTitles,
                                                  THtmlExportOptions::KeepPictures, THtmlExportOptions::AllowCss};
    THtmlExportPageFormat exportPageFormat = THtmlExportPageFormat::FormattedStream;
    THtmlExportPartitionMode exportPartitionMode = THtmlExportPartitionMode::None;
    THtmlExportVersion exportVersion = THtmlExportVersion::Ver40;
    THtmlExportFontSizeMode fontSizeMode = THtmlExportFontSizeMode::Auto;
};

/// "Kavari.HtmlExportOptions"
class CHtmlExportOptions final : public TOptions<IHtmlExportOptions, CHtmlExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(EncodingType, encodingType)
    KAVARI_OPTION_FIELD(CodePageId, codePageId)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    KAVARI_OPTION_FIELD(ExportPageFormat, exportPageFormat)
    KAVARI_OPTION_FIELD(ExportPartitionMode, exportPartitionMode)
    KAVARI_OPTION_FIELD(ExportVersion, exportVersion)
    IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const override { return metadata.Get(); }
    KAVARI_OPTION_FIELD(FontSizeMode, fontSizeMode)

    bool NeedsLogicalStructure() const override { return true; }

private:
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Html);
    // The metadata gets the parent of this object, while the pictures above get this object.
    // GetNotifyParent can be called here because the base class is constructed before the members.
    VObj::CPtr<CDocumentMetadataWritingOptions> metadata =
        VObj::Make<CDocumentMetadataWritingOptions>(GetNotifyParent(), TDocumentExportFormat::Html);

    const COptionTable& Table() const override;
    const IHtmlExportOptions* Defaults() const override;
};

}  // namespace Kavari
