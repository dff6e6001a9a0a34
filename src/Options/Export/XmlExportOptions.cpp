/*
 * Describes the XML export options to the option kernel and finds their defaults.
 */
#include "Options/Export/XmlExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CXmlExportOptions::Table() const {
    // Data of version 0 has no prefix for additional files, so its entry names the version it came
    // with and takes the default for anything older.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_CHILD(PictureOptions, pictureOptions),
        KAVARI_FIELD(NamePrefixForAdditionalFiles, namePrefixForAdditionalFiles)
            .Item(u"additionalFilesPrefix")
            .Since(1, EWhenAbsent::Default)
            .Test(EDefaultTest::Nothing),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1});
    return table;
}

const IXMLExportOptions* CXmlExportOptions::Defaults() const {
    return DefaultExportOptions().GetXmlOptions();
}

}  // namespace Kavari
