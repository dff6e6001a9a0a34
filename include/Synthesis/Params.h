#pragma once

#include <Fonts/IFontServices.h>
#include <Kavari/OptionEnums.h>

#include <VObj/Archive/Params.h>

/// How recognised pages become a document with styles, paragraphs, fonts and colours.
namespace Synthesis {

/// `WithoutStructure`, `PdfEditor` and `CorrectIndents` belong to texts that are edited where they stand.
VOBJ_ENUM(TSynthesisFlag, 29, SpaceFormatted, DetectHyperlinks, DetectDocumentLinks,
          ReextractParagraphsOnDocumentLevel = 4, SaveMemory, SingleDocument, DetectLogicalStructure = 10,
          DetectRunningTitles, DetectFootnotes, DetectCaptions, DetectColumns, DetectTableOfContent,
          DetectOverflowingParagraphs, DetectLists, DetectHeadlines, ClassifySeparators, WithoutStructure,
          SaveWordVariantRects = 24, KeepBlocksOrder, PdfEditor, CorrectIndents, DetectGarbageBlocks);

VOBJ_ENUM(TParagraphExtraction, 5, Normal, Rough, SpaceFormatted, SingleLines, Nlp);

VOBJ_ENUM(TFontFormatting, 11, Bold, Italic, UnderlineStrikeout, SubscriptsSuperscripts, SmallCaps, DropCaps, Serifs,
          Scaling, Spacing, FontSize, FontFamily);

VOBJ_ENUM(TFontSearch, 4, None, Fast, Full, ExactPdf);

/// Which colours are found out.
struct CColorDetection {
    bool textColor = false;
    bool backgroundColor = false;
    bool grayTextColor = false;
    bool wordBackgroundColor = false;
    bool grayBackgroundColor = false;
    bool correctDynamicRange = false;

    /// The fields.
    void Serialize(VObj::CArchive& archive) {
        archive.Serialize(textColor, backgroundColor, grayTextColor, wordBackgroundColor, grayBackgroundColor,
                          correctDynamicRange);
    }
    friend bool operator==(const CColorDetection&, const CColorDetection&) = default;
};

/// "Synthesis.SynthesisParams"
struct CSynthesisParams {
    VObj::CEnumSet<TSynthesisFlag> flags;
    TParagraphExtraction paragraphExtraction = TParagraphExtraction::Normal;
    VObj::CEnumSet<TFontFormatting> fontFormatting = VObj::CEnumSet<TFontFormatting>::All();
    Kavari::TMonospaceDetectionMode monospaceDetection = Kavari::TMonospaceDetectionMode::Auto;
    /// With `ExactPdf` the texts of PDF files keep their fonts, with the others they get allowed ones, as scans do.
    TFontSearch fontSearch = TFontSearch::ExactPdf;
    // Finer settings of the component's own.
    int32_t settingA = 1;
    int32_t settingB = 0;
    int32_t pagePoolSize = 0;
    /// By the kind of picture, 0 to 2; one without a row is up to the component.
    VObj::CMap<int32_t, CColorDetection> colors;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(flags, paragraphExtraction, fontFormatting, monospaceDetection, fontSearch, settingA,
                          settingB, pagePoolSize, colors);
    }
    friend bool operator==(const CSynthesisParams&, const CSynthesisParams&) = default;
};
using ISynthesisParams = VObj::TParams<CSynthesisParams>;

/// "Synthesis.SynthesisFontFactories": where the fonts of a document come from. Has no stored form.
class ISynthesisFontFactories : public virtual VObj::IObject {
public:
    /// The fonts that texts are set in.
    VObj::CPtr<Fonts::IFontFactory> documentFonts;
    /// The same and, where they are allowed, the standard fonts of PDF files.
    VObj::CPtr<Fonts::IFontFactory> pdfFonts;
};

}  // namespace Synthesis
