#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How large the pages of an exported file are. Sizes are in twentieths of a point.
class IPaperSizeExportOptions : public IOptionsBase<TPaperSizeExportOptions> {
public:
    /// A mode that the format does not have is an internal error. Presentations have `UserDefined` and
    /// `MaxImageSize`, the others all but `MaxImageSize`.
    KAVARI_OPTION(TPaperSizeExportMode, Mode);
    KAVARI_OPTION(VObj::CSize, PaperSize);
    KAVARI_OPTION(VObj::CSize, MinPaperSize);
};

}  // namespace Kavari
