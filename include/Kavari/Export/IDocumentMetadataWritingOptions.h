#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// What an exported file tells of the document's metadata. Only PDF files tell the creator and have the custom
/// dictionary. Only they and XPS files have the chosen dates; others say when they were written. Office files never
/// name the producer.
class IDocumentMetadataWritingOptions : public IOptionsBase<TDocumentMetadataWritingOptions> {
public:
    KAVARI_OPTION(TDocumentMetadataWriteDate, WriteCreationDate);
    KAVARI_OPTION(TDocumentMetadataWriteDate, WriteModificationDate);
};

}  // namespace Kavari
