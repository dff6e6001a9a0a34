#pragma once

#include <Kavari/Color.h>
#include <Kavari/Export/IExportFormatOptions.h>
#include <Kavari/OptionEnums.h>

#include <VObj/Base/Values.h>

namespace Kavari {

/// For all word-processing formats. `KeepLineNumbersEditableCopy` has no effect, since numbers beside lines stay text
/// in any case; nor has `UseCustomMargins`, since `PaperMargins` always count where text flows; nor has
/// `BackgroundColorMode`.
class IRtfExportOptions : public IExportFormatOptions<TRtfExportOptions> {
public:
    // How characters that were recognised with doubt are marked.
    KAVARI_OPTION(CColor, ErrorTextColor);
    KAVARI_OPTION(CColor, ErrorBackgroundColor);
    KAVARI_OPTION(TFontFlagSaveMode, KeepBoldFont);
    KAVARI_OPTION(TFontFlagSaveMode, KeepItalicFont);
    KAVARI_OPTION(TFontFlagSaveMode, KeepUnderlinedFont);
    KAVARI_OPTION(TFontFlagSaveMode, KeepStrikeoutFont);
    KAVARI_OPTION(TFontFlagSaveMode, KeepSmallCapsFont);
    /// In twentieths of a point.
    KAVARI_OPTION(VObj::CRect, PaperMargins);
    virtual IExportPictureOptions* GetPictureOptions() const = 0;
    KAVARI_OPTION(TRtfExportPageFormat, ExportPageFormat);
    KAVARI_OPTION(CColor, HyperlinksColor);
    KAVARI_OPTION(VObj::CUnicodeString, PlainTextFont);
    KAVARI_OPTION(TExportPageOrientation, Orientation);
    KAVARI_OPTION(TBackgroundColorMode, BackgroundColorMode);
    KAVARI_OPTION(TThreeStatePropertyValue, KeepPageBreaks);
    virtual IPaperSizeExportOptions* GetPaperSizeOptions() const = 0;
    virtual IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const = 0;
};

}  // namespace Kavari
