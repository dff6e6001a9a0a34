/*
 * Declares the XML export settings: a set of flags, a name prefix for additional files and a child
 * object for pictures. Whether a logical structure is needed follows from the flags.
 */
#pragma once

#include "Options/Export/ExportPictureOptions.h"

#include <Kavari/Export/IXMLExportOptions.h>

namespace Kavari {

struct CXmlExportOptionsValues {
    VObj::CEnumSet<TXmlExportOptions> attributes;
    VObj::CUnicodeString namePrefixForAdditionalFiles;
};

/// "Kavari.XmlExportOptions"
class CXmlExportOptions final : public TOptions<IXMLExportOptions, CXmlExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    KAVARI_OPTION_FIELD(NamePrefixForAdditionalFiles, namePrefixForAdditionalFiles)

    bool NeedsLogicalStructure() const override {
        // A new object has no flags set, so it answers no until WriteLogicalStructure is switched
        // on.
        return values.attributes.Has(TXmlExportOptions::WriteLogicalStructure);
    }

private:
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Xml);

    const COptionTable& Table() const override;
    const IXMLExportOptions* Defaults() const override;
};

}  // namespace Kavari
