/*
 * Describes the RTF export options to the option kernel and finds their defaults. Plain fields
 * live in the struct of values, and the children are objects held by the class itself.
 */
#include "Options/Export/RtfExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CRtfExportOptions::Table() const {
    // Item gives a stored name that differs from the member's, such as pageOrientation for
    // orientation. Array and table are static because the caller gets a reference to the table,
    // and the table refers to the array, so both must outlive the call.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ErrorTextColor, errorTextColor),
        KAVARI_FIELD(ErrorBackgroundColor, errorBackgroundColor),
        KAVARI_FIELD(PaperMargins, paperMargins),
        KAVARI_FIELD(ExportPageFormat, exportPageFormat),
        KAVARI_FIELD(HyperlinksColor, hyperlinksColor),
        KAVARI_FIELD(PlainTextFont, plainTextFont),
        KAVARI_FIELD(Orientation, orientation).Item(u"pageOrientation"),
        KAVARI_CHILD(PictureOptions, pictureOptions),
        KAVARI_FIELD(BackgroundColorMode, backgroundColorMode),
        KAVARI_CHILD(PaperSizeOptions, paperSizeOptions),
        KAVARI_FIELD(KeepBoldFont, keepBoldFont),
        KAVARI_FIELD(KeepItalicFont, keepItalicFont),
        KAVARI_FIELD(KeepUnderlinedFont, keepUnderlinedFont),
        KAVARI_FIELD(KeepStrikeoutFont, keepStrikeoutFont),
        KAVARI_FIELD(KeepSmallCapsFont, keepSmallCapsFont),
        KAVARI_FIELD(KeepPageBreaks, keepPageBreaks),
        KAVARI_CHILD(DocumentMetadataWritingOptions, metadata).Item(u"metadata"),
    };
    // The two numbers are equal, so binary data of version 0 falls below the reset limit and
    // version 1 doesn't.
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1, .resetBelow = 1});
    return table;
}

const IRtfExportOptions* CRtfExportOptions::Defaults() const {
    return DefaultExportOptions().GetRtfOptions();
}

}  // namespace Kavari
