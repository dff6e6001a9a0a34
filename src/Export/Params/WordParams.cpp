#include "Export/Params/CommonParams.h"
#include "Export/Params/FormatParams.h"
#include "Export/Params/PictureParamsConverter.h"
#include "Export/TrackedChanges.h"

#include <Kavari/Export/IRtfExportOptions.h>

namespace Kavari {

/// Lengths are twentieths of a point.
static bool HasStandardMargins(const IRtfExportOptions& options) {
    constexpr VObj::CSize standardSizes[] = {{16838, 23811}, {11909, 16834}, {8391, 11909},
                                             {12240, 20160}, {12240, 15840}, {10440, 15120}};
    return options.GetPaperMargins() == VObj::CRect{1700, 1135, 850, 1135} &&
           std::ranges::count(standardSizes, options.GetPaperSizeOptions()->GetPaperSize()) > 0;
}

static Export::CPaper BuildWordPaper(const IRtfExportOptions& options) {
    const IPaperSizeExportOptions& paperOptions = *options.GetPaperSizeOptions();
    const bool flows = options.GetExportPageFormat() == TRtfExportPageFormat::FormattedStream ||
                       options.GetExportPageFormat() == TRtfExportPageFormat::PlainText;
    Export::CPaper paper = BuildPaper(paperOptions);
    paper.orientation = options.GetOrientation();
    if (options.GetAttributes().Has(TRtfExportOptions::ForceSetMinPaperSize) ||
        (flows && paper.mode == TPaperSizeExportMode::SynthesisSize)) {
        paper.minSize = paperOptions.GetMinPaperSize();
    }
    if (options.GetAttributes().Has(TRtfExportOptions::IncreasePaperSizeToFitContent) &&
        paper.mode == TPaperSizeExportMode::UserDefined) {
        paper.mode = TPaperSizeExportMode::SynthesisSize;
        paper.minSize = std::exchange(paper.size, {});
    }
    return paper;
}

static void SetFontModes(Export::CWordParams& params, const IRtfExportOptions& options) {
    const bool savesAll = options.GetExportPageFormat() == TRtfExportPageFormat::PlainText &&
                          options.GetAttributes().Has(TRtfExportOptions::SaveFontAttributesInPlainText);
    const auto mode = [&](TFontFlagSaveMode chosen) {
        return savesAll && chosen == TFontFlagSaveMode::Auto ? TFontFlagSaveMode::Save : chosen;
    };
    params.bold = mode(options.GetKeepBoldFont());
    params.italic = mode(options.GetKeepItalicFont());
    params.underlined = mode(options.GetKeepUnderlinedFont());
    params.strikeout = mode(options.GetKeepStrikeoutFont());
    params.smallCaps = mode(options.GetKeepSmallCapsFont());
}

static bool KeepsPageBreaks(const IRtfExportOptions& options) {
    switch (options.GetKeepPageBreaks()) {
        case TThreeStatePropertyValue::Yes:
            return true;
        case TThreeStatePropertyValue::No:
            return false;
        case TThreeStatePropertyValue::Auto:
            return options.GetExportPageFormat() != TRtfExportPageFormat::FormattedStream;
    }
    VObj::GenerateInternalError();
}

Export::CWordParams BuildWordParams(const IRtfExportOptions& options, const CExportInputs& inputs) {
    Export::CWordParams params;
    params.attributes = options.GetAttributes();
    params.layout = options.GetExportPageFormat();
    params.keepsPageBreaks = KeepsPageBreaks(options);
    SetFontModes(params, options);
    params.paper = BuildWordPaper(options);
    if (!HasStandardMargins(options)) {
        params.margins = options.GetPaperMargins();
    }
    params.errorTextColor = options.GetErrorTextColor();
    params.errorBackgroundColor = options.GetErrorBackgroundColor();
    params.writesLinks = MayWriteLinks(inputs);
    if (params.attributes.Has(TRtfExportOptions::HighlightHyperlinks) ||
        !params.attributes.Has(TRtfExportOptions::KeepTextAndBackgroundColor)) {
        params.hyperlinksColor = options.GetHyperlinksColor();
    }
    params.plainTextFont = options.GetPlainTextFont();
    params.pictures = {};
    if (params.attributes.Has(TRtfExportOptions::KeepPictures)) {
        params.pictures = BuildPictures(*options.GetPictureOptions(), TDocumentExportFormat::Rtf_A);
    }
    params.fonts = BuildDocumentFonts(inputs);
    params.information = BuildInformation(inputs, *options.GetDocumentMetadataWritingOptions());
    if (inputs.introPage != nullptr) {
        params.introPage = dynamic_cast<CTrackChangesIntroPage&>(*inputs.introPage).GetParagraphs();
    }
    return params;
}

}  // namespace Kavari
