/*
 * Describes the PDF picture settings to the option base class, finds their defaults inside the
 * shared PDF defaults and compares two such objects.
 */
#include "Options/Export/PdfExportPictureOptions.h"

#include "Options/Export/DefaultExportOptions.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

const COptionTable& CPdfExportPictureOptions::Table() const {
    // The attributes are left out of the binary form, which leaves the five child objects for it.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes).NotBinary(),
        KAVARI_CHILD(PictureOptions, pictureOptions),
        KAVARI_CHILD(MrcOptions, mrcOptions).Item(u"pdfMrcOptions"),
        KAVARI_CHILD(BwPictureResolutionOptions, bwResolution),
        KAVARI_CHILD(GrayPictureResolutionOptions, grayResolution),
        KAVARI_CHILD(ColorPictureResolutionOptions, colorResolution),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 2});
    return table;
}

const IPdfExportPictureOptions* CPdfExportPictureOptions::Defaults() const {
    return DefaultExportOptions().GetPdfOptions()->GetPictureOptions();
}

bool CPdfExportPictureOptions::IsEqual(const IPdfExportPictureOptions& other) const {
    // The comparison goes through the serialized forms, so the other object need not be of this
    // class.
    return VObj::IsEqualBySerialization(*this, other);
}

}  // namespace Kavari
