/*
 * Holds the paper settings of one export format and keeps the mode within what that format allows.
 * The setter asks GetAllowedModes before a change, and AfterLoad asks it about a mode that came
 * from a record, with BuiltIn giving the mode to fall back on. A format other than RTF, PDF,
 * presentations and XPS ends in an internal error in Defaults and GetAllowedModes.
 */
#include "Options/Export/PaperSizeExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/Export/IPptExportOptions.h>
#include <Kavari/Export/IRtfExportOptions.h>
#include <Kavari/Export/IXpsExportOptions.h>

namespace Kavari {

const COptionTable& CPaperSizeExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(Mode, mode),
        KAVARI_FIELD(PaperSize, paperSize),
        KAVARI_FIELD(MinPaperSize, minPaperSize),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1});
    return table;
}

const IPaperSizeExportOptions* CPaperSizeExportOptions::Defaults() const {
    const IExportOptions& defaults = DefaultExportOptions();
    switch (format) {
        case TDocumentExportFormat::Rtf_A:
            return defaults.GetRtfOptions()->GetPaperSizeOptions();
        case TDocumentExportFormat::Pdf:
            return defaults.GetPdfOptions()->GetPaperSizeOptions();
        case TDocumentExportFormat::Ppt:
            return defaults.GetPptOptions()->GetPaperSizeOptions();
        case TDocumentExportFormat::Xps:
            return defaults.GetXpsOptions()->GetPaperSizeOptions();
        default:
            VObj::GenerateInternalError();
    }
}

VObj::CEnumSet<TPaperSizeExportMode> CPaperSizeExportOptions::GetAllowedModes() const {
    switch (format) {
        case TDocumentExportFormat::Rtf_A:
        case TDocumentExportFormat::Pdf:
        case TDocumentExportFormat::Xps:
            // This takes one mode away from the full set, so a mode added to the enumeration
            // becomes allowed for these three formats without a change here; presentations list
            // theirs by name and would not get it.
            return VObj::CEnumSet<TPaperSizeExportMode>::All().Remove(TPaperSizeExportMode::MaxImageSize);
        case TDocumentExportFormat::Ppt:
            return {TPaperSizeExportMode::UserDefined, TPaperSizeExportMode::MaxImageSize};
        default:
            VObj::GenerateInternalError();
    }
}

CPaperSizeExportOptionsValues CPaperSizeExportOptions::BuiltIn() const {
    CValues builtIn;
    // The mode chosen has to be one that GetAllowedModes accepts, as AfterLoad does not check it
    // again. PDF and XPS keep ImageSize, which they allow.
    if (format == TDocumentExportFormat::Rtf_A) {
        builtIn.mode = TPaperSizeExportMode::SynthesisSize;
    } else if (format == TDocumentExportFormat::Ppt) {
        builtIn.mode = TPaperSizeExportMode::MaxImageSize;
    }
    return builtIn;
}

/// A mode that the setter would refuse could never be copied.
void CPaperSizeExportOptions::AfterLoad(int32_t, EStoredForm) {
    // A presentation record with ImageSize, for example, ends up with MaxImageSize, and an RTF
    // record with MaxImageSize ends up with SynthesisSize.
    if (!GetAllowedModes().Has(values.mode)) {
        values.mode = BuiltIn().mode;
    }
}

}  // namespace Kavari
