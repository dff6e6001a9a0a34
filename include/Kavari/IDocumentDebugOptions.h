#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// Switches for finding faults, one record for each document. A plain record: its changes are not
/// announced, any value is taken, and the template of the debug options (IDebugOptions.h) stands in
/// for the default object. These have no effect: `CreateImagesOnAdd`, `DontOrientationSplitStraightenOnPDF` and
/// `ShowSupplierReleaseFailsResults`.
class IDocumentDebugOptions : public IOptionsBase<TDocumentDebugOptions> {
public:
    KAVARI_OPTION(VObj::CUnicodeString, XmlExportOptionsPath);

    /// Kept for callers written for older versions: always 0, and setting it does nothing.
    KAVARI_OPTION(int32_t, ObsoleteValue);
};

}  // namespace Kavari
