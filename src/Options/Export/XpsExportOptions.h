/*
 * Declares the XPS export settings, with the flags and the file mode in a struct of values and
 * child objects for pictures, paper size and metadata. The children are made together with the
 * object and live as its members. The file mode also decides whether a logical structure is
 * needed.
 */
#pragma once

#include "Options/Export/DocumentMetadataWritingOptions.h"
#include "Options/Export/ExportPictureOptions.h"
#include "Options/Export/PaperSizeExportOptions.h"

#include <Kavari/Export/IXpsExportOptions.h>

namespace Kavari {

struct CXpsExportOptionsValues {
    VObj::CEnumSet<TXpsExportOptions> attributes;
    TXpsExportFileMode exportMode = TXpsExportFileMode::ImageOnText;
};

/// "Kavari.XpsExportOptions"
class CXpsExportOptions final : public TOptions<IXpsExportOptions, CXpsExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ExportMode, exportMode)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    IPaperSizeExportOptions* GetPaperSizeOptions() const override { return paperSizeOptions.Get(); }
    IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const override { return metadata.Get(); }

    // ImageOnly is the one mode that does without. A new object is in ImageOnText mode and so
    // answers yes.
    bool NeedsLogicalStructure() const override { return values.exportMode != TXpsExportFileMode::ImageOnly; }

private:
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Xps);
    VObj::CPtr<CPaperSizeExportOptions> paperSizeOptions =
        VObj::Make<CPaperSizeExportOptions>(this, TDocumentExportFormat::Xps);
    // Gets this object's parent for its notices, while pictures and paper size get the object
    // itself.
    VObj::CPtr<CDocumentMetadataWritingOptions> metadata =
        VObj::Make<CDocumentMetadataWritingOptions>(GetNotifyParent(), TDocumentExportFormat::Xps);

    const COptionTable& Table() const override;
    const IXpsExportOptions* Defaults() const override;
};

}  // namespace Kavari
