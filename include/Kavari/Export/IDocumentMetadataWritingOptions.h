#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// What an exported file tells of the document's metadata. Only PDF and XPS files tell the creator and the chosen
/// dates; others say when they were written. Only PDF files have the custom dictionary. Office files never name the
/// producer.
class IDocumentMetadataWritingOptions : public IOptionsBase<TDocumentMetadataWritingOptions> {
public:
    KAVARI_OPTION(TDocumentMetadataWriteDate, WriteCreationDate);
    KAVARI_OPTION(TDocumentMetadataWriteDate, WriteModificationDate);
};

}  // namespace Kavari
