/*
 * Declares the RTF export settings, the plain ones in a struct of values and those for pictures,
 * paper size and metadata in child objects. The children belong to classes that the other formats
 * use as well, so each is told at creation that it works for RTF. Loading, copying and defaults
 * are left to the shared base, which learns about the members through Table.
 */
#pragma once

#include "Options/Export/DocumentMetadataWritingOptions.h"
#include "Options/Export/ExportPictureOptions.h"
#include "Options/Export/PaperSizeExportOptions.h"

#include <Kavari/Export/IRtfExportOptions.h>

namespace Kavari {

// The initialisers are what a new object starts with.
struct CRtfExportOptionsValues {
    // A flag that isn't named here starts off. Setting Attributes later replaces the whole set, so
    // a caller who wants one more flag has to pass these along with it.
    VObj::CEnumSet<TRtfExportOptions> attributes{TRtfExportOptions::KeepTextAndBackgroundColor,
                                                 TRtfExportOptions::KeepRunningTitles,
                                                 TRtfExportOptions::KeepPictures,
                                                 TRtfExportOptions::KeepLineNumbersEditableCopy,
                                                 TRtfExportOptions::FilterSeparators,
                                                 TRtfExportOptions::UseDocumentStructure,
                                                 TRtfExportOptions::KeepCharacterSpacing,
                                                 TRtfExportOptions::WriteStyles};
    CColor errorTextColor{0x008000};
    CColor errorBackgroundColor{0xFFFF80};
    // The margins aren't all alike: the first is twice the third, 1700 against 850, while the
    // second and fourth are equal.
    VObj::CRect paperMargins{1700, 1135, 850, 1135};
    TRtfExportPageFormat exportPageFormat = TRtfExportPageFormat::Columns;
    CColor hyperlinksColor{0xCC6600};
    VObj::CUnicodeString plainTextFont = u"Courier New";
    TExportPageOrientation orientation = TExportPageOrientation::Auto;
    TBackgroundColorMode backgroundColorMode = TBackgroundColorMode::Color;
    // Each font style has a mode of its own, apart from the attributes, so bold can be changed
    // while italic stays on Auto.
    TFontFlagSaveMode keepBoldFont = TFontFlagSaveMode::Auto;
    TFontFlagSaveMode keepItalicFont = TFontFlagSaveMode::Auto;
    TFontFlagSaveMode keepUnderlinedFont = TFontFlagSaveMode::Auto;
    TFontFlagSaveMode keepStrikeoutFont = TFontFlagSaveMode::Auto;
    TFontFlagSaveMode keepSmallCapsFont = TFontFlagSaveMode::Auto;
    // Has three states, so compare it with the value you mean instead of treating it as yes or no.
    TThreeStatePropertyValue keepPageBreaks = TThreeStatePropertyValue::No;
};

/// "Kavari.RtfExportOptions"
class CRtfExportOptions final : public TOptions<IRtfExportOptions, CRtfExportOptionsValues> {
public:
    using TOptions::TOptions;

    // A new option needs a member in the struct of values, an accessor here and an entry in Table.
    // Without the entry, the kernel knows nothing of the field.
    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ErrorTextColor, errorTextColor)
    KAVARI_OPTION_FIELD(ErrorBackgroundColor, errorBackgroundColor)
    KAVARI_OPTION_FIELD(KeepBoldFont, keepBoldFont)
    KAVARI_OPTION_FIELD(KeepItalicFont, keepItalicFont)
    KAVARI_OPTION_FIELD(KeepUnderlinedFont, keepUnderlinedFont)
    KAVARI_OPTION_FIELD(KeepStrikeoutFont, keepStrikeoutFont)
    KAVARI_OPTION_FIELD(KeepSmallCapsFont, keepSmallCapsFont)
    KAVARI_OPTION_FIELD(PaperMargins, paperMargins)
    IExportPictureOptions* GetPictureOptions() const override { return pictureOptions.Get(); }
    KAVARI_OPTION_FIELD(ExportPageFormat, exportPageFormat)
    KAVARI_OPTION_FIELD(HyperlinksColor, hyperlinksColor)
    KAVARI_OPTION_FIELD(PlainTextFont, plainTextFont)
    KAVARI_OPTION_FIELD(Orientation, orientation)
    KAVARI_OPTION_FIELD(BackgroundColorMode, backgroundColorMode)
    KAVARI_OPTION_FIELD(KeepPageBreaks, keepPageBreaks)
    IPaperSizeExportOptions* GetPaperSizeOptions() const override { return paperSizeOptions.Get(); }
    // The method is const, but the child it gives out can be changed through the pointer.
    IDocumentMetadataWritingOptions* GetDocumentMetadataWritingOptions() const override { return metadata.Get(); }

    // The same for every choice of options, even without UseDocumentStructure.
    bool NeedsLogicalStructure() const override { return true; }

private:
    // The children get this while the object is still being built; its base class is complete by
    // then, but members further down aren't.
    VObj::CPtr<CExportPictureOptions> pictureOptions =
        VObj::Make<CExportPictureOptions>(this, TDocumentExportFormat::Rtf_A);
    VObj::CPtr<CPaperSizeExportOptions> paperSizeOptions =
        VObj::Make<CPaperSizeExportOptions>(this, TDocumentExportFormat::Rtf_A);
    // Reports to the parent of this object, not to the object itself as the two above do.
    VObj::CPtr<CDocumentMetadataWritingOptions> metadata =
        VObj::Make<CDocumentMetadataWritingOptions>(GetNotifyParent(), TDocumentExportFormat::Rtf_A);

    const COptionTable& Table() const override;
    const IRtfExportOptions* Defaults() const override;
};

}  // namespace Kavari
