#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// What an exported file tells of the document's metadata.
class IDocumentMetadataWritingOptions : public IOptionsBase<TDocumentMetadataWritingOptions> {
public:
    KAVARI_OPTION(TDocumentMetadataWriteDate, WriteCreationDate);
    KAVARI_OPTION(TDocumentMetadataWriteDate, WriteModificationDate);
};

}  // namespace Kavari
