#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How the recognised pages are put together into a document: its structure, fonts and colours. These have no effect:
/// the size of the page pool, and the switches `DetectPreciseTextAndBackgroundColor`, `SingleDocumentMode`,
/// `DetectGarbageBlocks`, `ClassifySeparators`, `DetectColumns`, `DetectDocumentLinks`, `SaveMemory`,
/// `SaveWordRecognitionVariantRects`, `ReextractParagraphsOnDocumentLevel` and `KeepBlocksOrder`: blocks keep their
/// order in any case.
class ISynthesisOptions : public IOptionsBase<TSynthesisOptions> {
public:
    KAVARI_OPTION(int32_t, PagePoolSize);
    /// `RoughExtraction` and `NlpNormalExtraction` are the same as `NormalExtraction`.
    KAVARI_OPTION(TParagraphExtractionMode, ParagraphExtractionMode);
    /// `DetectUnderlineStrikeout` finds underlined words. Struck-out letters, small capitals, initials, and stretched
    /// or spaced letters are never found, so what is chosen for them has no effect.
    KAVARI_OPTION(VObj::CEnumSet<TFontFormattingDetectionMode>, FontFormattingDetectionMode);
    KAVARI_OPTION(TMonospaceDetectionMode, MonospaceDetectionMode);
    /// What the following ones leave open depends on the page's picture: in black and white, texts get no colours; in
    /// grey, light ones on dark ground stay so; in colour, all stay but grey grounds.
    KAVARI_OPTION(TThreeStatePropertyValue, DetectTextColor);
    KAVARI_OPTION(TThreeStatePropertyValue, AllowGrayTextColor);
    KAVARI_OPTION(TThreeStatePropertyValue, DetectBackgroundColor);
    /// Of single words. That of a whole paragraph goes with `DetectBackgroundColor`.
    KAVARI_OPTION(TThreeStatePropertyValue, DetectWordBackgroundColor);
    KAVARI_OPTION(TThreeStatePropertyValue, AllowGrayBackgroundColor);
    /// Gives colours as they would be on white paper with black ink. Those of PDF files stay as they are.
    KAVARI_OPTION(TThreeStatePropertyValue, CorrectDynamicRange);
    /// `Auto` and `ExactPdf` leave the texts of PDF files in their fonts. The others set them in those that the fonts
    /// options allow, as scans always are.
    KAVARI_OPTION(TFontDetectionMode, FontDetectionMode);

    virtual bool IsEqual(const ISynthesisOptions& other) const = 0;
};

}  // namespace Kavari
