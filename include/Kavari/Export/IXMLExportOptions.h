#pragma once

#include <Kavari/Export/IExportFormatOptions.h>

namespace Kavari {

class IXMLExportOptions : public IExportFormatOptions<TXmlExportOptions> {
public:
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    /// What the names of the files beside the exported one begin with.
    KAVARI_OPTION(VObj::CUnicodeString, NamePrefixForAdditionalFiles);
};

}  // namespace Kavari
