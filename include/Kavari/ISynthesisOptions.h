#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How the recognised pages are put together into a document: its structure, fonts and colours.
class ISynthesisOptions : public IOptionsBase<TSynthesisOptions> {
public:
    KAVARI_OPTION(int32_t, PagePoolSize);
    KAVARI_OPTION(TParagraphExtractionMode, ParagraphExtractionMode);
    KAVARI_OPTION(VObj::CEnumSet<TFontFormattingDetectionMode>, FontFormattingDetectionMode);
    KAVARI_OPTION(TMonospaceDetectionMode, MonospaceDetectionMode);
    KAVARI_OPTION(TThreeStatePropertyValue, DetectTextColor);
    KAVARI_OPTION(TThreeStatePropertyValue, AllowGrayTextColor);
    KAVARI_OPTION(TThreeStatePropertyValue, DetectBackgroundColor);
    KAVARI_OPTION(TThreeStatePropertyValue, DetectWordBackgroundColor);
    KAVARI_OPTION(TThreeStatePropertyValue, AllowGrayBackgroundColor);
    KAVARI_OPTION(TThreeStatePropertyValue, CorrectDynamicRange);
    /// `Auto` and `ExactPdf` leave the texts of PDF files in their fonts. The others set them in those that the fonts
    /// options allow, as scans always are.
    KAVARI_OPTION(TFontDetectionMode, FontDetectionMode);

    virtual bool IsEqual(const ISynthesisOptions& other) const = 0;
};

}  // namespace Kavari
