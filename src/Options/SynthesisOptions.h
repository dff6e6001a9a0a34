/*
 * Keeps the synthesis options as a plain struct of values with their initial settings and wraps it
 * in an options object with one accessor entry per value. The class adds no state of its own: it
 * hands the base a field table and a defaults object through two private overrides.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/ISynthesisOptions.h>

namespace Kavari {

struct CSynthesisOptionsValues {
    // The listed attributes are on in a fresh struct; a member of TSynthesisOptions that is not
    // listed starts off.
    VObj::CEnumSet<TSynthesisOptions> attributes{
        TSynthesisOptions::DetectRunningTitles,    TSynthesisOptions::DetectFootnotes,
        TSynthesisOptions::DetectTableOfContent,   TSynthesisOptions::DetectLists,
        TSynthesisOptions::DetectLogicalStructure, TSynthesisOptions::DetectHeadlines,
        TSynthesisOptions::DetectColumns,          TSynthesisOptions::DetectCaptions,
        TSynthesisOptions::DetectHyperlinks,       TSynthesisOptions::DetectDocumentLinks,
        TSynthesisOptions::UsePdfStandardFonts};
    int32_t pagePoolSize = 32;
    // Empty braces give the enumerator whose value is zero, here and in the fields below, so
    // renumbering such an enumeration would change the initial setting.
    TParagraphExtractionMode paragraphExtractionMode{};
    // All detection kinds but spacing: the full set is built first and one member is then taken
    // out.
    VObj::CEnumSet<TFontFormattingDetectionMode> fontFormattingDetectionMode =
        VObj::CEnumSet<TFontFormattingDetectionMode>::All().Remove(TFontFormattingDetectionMode::DetectSpacing);
    TMonospaceDetectionMode monospaceDetectionMode{};
    TThreeStatePropertyValue detectTextColor{};
    TThreeStatePropertyValue allowGrayTextColor{};
    TThreeStatePropertyValue detectBackgroundColor{};
    TThreeStatePropertyValue allowGrayBackgroundColor{};
    TThreeStatePropertyValue correctDynamicRange{};
    TFontDetectionMode fontDetectionMode{};
    TThreeStatePropertyValue detectWordBackgroundColor{};
};

/// "Kavari.SynthesisOptions"
class CSynthesisOptions final : public TOptions<ISynthesisOptions, CSynthesisOptionsValues> {
public:
    using TOptions::TOptions;

    // The same pairs of name and member appear in the field table, so a new option needs a member
    // in the values, an entry here and a row there.
    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(PagePoolSize, pagePoolSize)
    KAVARI_OPTION_FIELD(ParagraphExtractionMode, paragraphExtractionMode)
    KAVARI_OPTION_FIELD(FontFormattingDetectionMode, fontFormattingDetectionMode)
    KAVARI_OPTION_FIELD(MonospaceDetectionMode, monospaceDetectionMode)
    KAVARI_OPTION_FIELD(DetectTextColor, detectTextColor)
    KAVARI_OPTION_FIELD(AllowGrayTextColor, allowGrayTextColor)
    KAVARI_OPTION_FIELD(DetectBackgroundColor, detectBackgroundColor)
    KAVARI_OPTION_FIELD(AllowGrayBackgroundColor, allowGrayBackgroundColor)
    KAVARI_OPTION_FIELD(CorrectDynamicRange, correctDynamicRange)
    KAVARI_OPTION_FIELD(FontDetectionMode, fontDetectionMode)
    KAVARI_OPTION_FIELD(DetectWordBackgroundColor, detectWordBackgroundColor)

private:
    const COptionTable& Table() const override;
    const ISynthesisOptions* Defaults() const override;
};

}  // namespace Kavari
