#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class IDocumentMetadataWritingOptions;
class IExportPictureOptions;
class IPaperSizeExportOptions;

/// The base of the formats' options. Setters take any value unless they say otherwise; the exporter
/// refuses what it cannot write.
template <VObj::CountedEnum T>
class IExportFormatOptions : public IOptionsBase<T> {
public:
    /// Whether the export needs a document whose structure was recognised: its headings, lists and the like.
    virtual bool NeedsLogicalStructure() const = 0;
};

}  // namespace Kavari
