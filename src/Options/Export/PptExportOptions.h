/*
 * Declares the PPT export settings. Plain options sit in a struct of values, while pictures, paper
 * size and metadata have child objects that are created with this one and told which format they
 * serve. The getters hand out those same children, so a caller changes the settings in place.
 */
#pragma once

#include "Options/Export/DocumentMetadataWritingOptions.h"
#include "Options/Export/ExportPictureOptions.h"
#include "Options/Export/PaperSizeExportOptions.h"

#include <Kavari/Export/IPptExportOptions.h>

namespace Kavari {

struct CPptExportOptionsValues {
    VObj::CEnumSet<TPptExportOptions> attributes{TPptExportOptions::KeepRunningTitles, TPptExportOptions::KeepPictures,
                                                 TPptExportOptions::KeepTextColor};
    TBackgroundColorMode backgroundColorMode = TBackgroundColorMode::Color;
};

/// "Kavari.PptExportOptions"
class CPptExportOptions final : public TOptions<IPptExportOptions, CPptExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(BackgroundColorMode, backgroundColorMode)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    IPaperSizeExportOptions* GetPaperSizeOptions() const override { return paperSizeOptions.Get(); }
    IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const override { return metadata.Get(); }

    // Doesn't depend on the options: the answer is yes even with all attributes off.
    bool NeedsLogicalStructure() const override { return true; }

private:
    // Passing this on is possible here because the base class is built before the members.
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Ppt);
    VObj::CPtr<CPaperSizeExportOptions> paperSizeOptions =
        VObj::Make<CPaperSizeExportOptions>(this, TDocumentExportFormat::Ppt);
    // Gets the parent of this object for its notices, where the two children above get the object
    // itself.
    VObj::CPtr<CDocumentMetadataWritingOptions> metadata =
        VObj::Make<CDocumentMetadataWritingOptions>(GetNotifyParent(), TDocumentExportFormat::Ppt);

    const COptionTable& Table() const override;
    const IPptExportOptions* Defaults() const override;
};

}  // namespace Kavari
