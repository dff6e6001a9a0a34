#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IDocumentMetadataWritingOptions.h>

namespace Kavari {

struct CDocumentMetadataWritingOptionsValues {
    VObj::CEnumSet<TDocumentMetadataWritingOptions> attributes;
    TDocumentMetadataWriteDate writeCreationDate = TDocumentMetadataWriteDate::DocumentMetadataOrCurrent;
    TDocumentMetadataWriteDate writeModificationDate = TDocumentMetadataWriteDate::DocumentMetadataOrCurrent;
};

/// The metadata of RTF, spreadsheets, PDF, HTML, presentations, e-books or XPS.
class CDocumentMetadataWritingOptions final
    : public TOptions<IDocumentMetadataWritingOptions, CDocumentMetadataWritingOptionsValues> {
public:
    /// The parent is that of the format's options, so that changes reach the export options beside them.
    CDocumentMetadataWritingOptions(COptionsNotify* notifyParent, TDocumentExportFormat ownerFormat)
        : TOptions(notifyParent), format(ownerFormat) {}

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(WriteCreationDate, writeCreationDate)
    KAVARI_OPTION_FIELD(WriteModificationDate, writeModificationDate)

private:
    const TDocumentExportFormat format;

    const COptionTable& Table() const override;
    const IDocumentMetadataWritingOptions* Defaults() const override;
};

}  // namespace Kavari
