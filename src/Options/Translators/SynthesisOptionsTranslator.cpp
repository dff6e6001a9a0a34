#include "Options/Translators/SynthesisOptionsTranslator.h"

#include "Foundation/Tools/PairTable.h"

#include <Kavari/ISynthesisOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using ESynthesisOption = TSynthesisOptions;
using ESynthesisFlag = Synthesis::TSynthesisFlag;
using Synthesis::CSynthesisParams;
using Synthesis::TFontSearch;
using Synthesis::TParagraphExtraction;

constexpr auto SynthesisAttributePairs = [] {
    using enum TSynthesisOptions;
    return PairTable<TSynthesisOptions, ESynthesisFlag>({
        {DetectRunningTitles, ESynthesisFlag::DetectRunningTitles},
        {DetectFootnotes, ESynthesisFlag::DetectFootnotes},
        {DetectTableOfContent, ESynthesisFlag::DetectTableOfContent},
        {DetectLists, ESynthesisFlag::DetectLists},
        {SingleDocumentMode, ESynthesisFlag::SingleDocument},
        {DetectGarbageBlocks, ESynthesisFlag::DetectGarbageBlocks},
        {DetectLogicalStructure, ESynthesisFlag::DetectLogicalStructure},
        {ClassifySeparators, ESynthesisFlag::ClassifySeparators},
        {DetectHeadlines, ESynthesisFlag::DetectHeadlines},
        {DetectOverflowingParagraphs, ESynthesisFlag::DetectOverflowingParagraphs},
        {DetectColumns, ESynthesisFlag::DetectColumns},
        {DetectCaptions, ESynthesisFlag::DetectCaptions},
        {DetectHyperlinks, ESynthesisFlag::DetectHyperlinks},
        {DetectDocumentLinks, ESynthesisFlag::DetectDocumentLinks},
        {SaveMemory, ESynthesisFlag::SaveMemory},
        {SaveWordRecognitionVariantRects, ESynthesisFlag::SaveWordVariantRects},
        {ReextractParagraphsOnDocumentLevel, ESynthesisFlag::ReextractParagraphsOnDocumentLevel},
        {KeepBlocksOrder, ESynthesisFlag::KeepBlocksOrder},
    });
}();

constexpr auto FontFormattingPairs = [] {
    using enum TFontFormattingDetectionMode;
    using EFormatting = Synthesis::TFontFormatting;
    return PairTable<TFontFormattingDetectionMode, EFormatting>({
        {DetectBold, EFormatting::Bold},
        {DetectItalic, EFormatting::Italic},
        {DetectUnderlineStrikeout, EFormatting::UnderlineStrikeout},
        {DetectSubscriptsSuperscripts, EFormatting::SubscriptsSuperscripts},
        {DetectSmallCaps, EFormatting::SmallCaps},
        {DetectDropCaps, EFormatting::DropCaps},
        {DetectSerifs, EFormatting::Serifs},
        {DetectScaling, EFormatting::Scaling},
        {DetectSpacing, EFormatting::Spacing},
        {DetectFontSize, EFormatting::FontSize},
        {DetectFontFamily, EFormatting::FontFamily},
    });
}();

constexpr auto ParagraphExtractionPairs = PairTable<TParagraphExtractionMode, TParagraphExtraction>({
    {TParagraphExtractionMode::NormalExtraction, TParagraphExtraction::Normal},
    {TParagraphExtractionMode::RoughExtraction, TParagraphExtraction::Rough},
    {TParagraphExtractionMode::SingleLineParagraphsWithWordSeparationOnly, TParagraphExtraction::SingleLines},
    {TParagraphExtractionMode::NlpNormalExtraction, TParagraphExtraction::Nlp},
});

/// All but `Auto`, which stands for what other options decide.
constexpr auto FontSearchPairs = PairTable<TFontDetectionMode, TFontSearch>({
    {TFontDetectionMode::None, TFontSearch::None},
    {TFontDetectionMode::Fast, TFontSearch::Fast},
    {TFontDetectionMode::Full, TFontSearch::Full},
    {TFontDetectionMode::ExactPdf, TFontSearch::ExactPdf},
});

/// What is detected for each kind of picture where an option leaves it open.
struct CAutomaticColors {
    int32_t kind;
    Synthesis::CColorDetection detection;
};
constexpr CAutomaticColors AutomaticColors[] = {
    {0, {}},
    {1, {.textColor = true, .backgroundColor = true, .wordBackgroundColor = true, .correctDynamicRange = true}},
    {2,
     {.textColor = true,
      .backgroundColor = true,
      .grayTextColor = true,
      .wordBackgroundColor = true,
      .correctDynamicRange = true}},
};

bool Decide(TThreeStatePropertyValue option, bool automatic) {
    return option == TThreeStatePropertyValue::Auto ? automatic : option == TThreeStatePropertyValue::Yes;
}

VObj::CMap<int32_t, Synthesis::CColorDetection> GetColors(const ISynthesisOptions& options) {
    VObj::CMap<int32_t, Synthesis::CColorDetection> colors;
    for (const auto& [kind, automatic] : AutomaticColors) {
        colors[kind] = {
            .textColor = Decide(options.GetDetectTextColor(), automatic.textColor),
            .backgroundColor = Decide(options.GetDetectBackgroundColor(), automatic.backgroundColor),
            .grayTextColor = Decide(options.GetAllowGrayTextColor(), automatic.grayTextColor),
            .wordBackgroundColor = Decide(options.GetDetectWordBackgroundColor(), automatic.wordBackgroundColor),
            .grayBackgroundColor = Decide(options.GetAllowGrayBackgroundColor(), automatic.grayBackgroundColor),
            .correctDynamicRange = Decide(options.GetCorrectDynamicRange(), automatic.correctDynamicRange),
        };
    }
    return colors;
}

VObj::CPtr<Fonts::ICachedFontServices> GetCachedFontServices() {
    return VObj::CreateObject<Fonts::ICachedFontServices>(u"FontSupport.CacheFontServices");
}

using CFactories = VObj::CArray<VObj::CPtr<Fonts::IFontFactory>>;

/// Without any factory the composite one is empty: texts then have no fonts to be set in.
VObj::CPtr<Fonts::IFontFactory> Combine(const CFactories& factories) {
    if (factories.size() == 1) {
        return factories.front();
    }
    const auto composite = VObj::CreateObject<Fonts::ICompositFontFactory>(u"FontSupport.CompositeFontFactory");
    for (const auto& factory : factories) {
        composite->AddFactory(factory);
    }
    return composite;
}

}  // namespace

CSynthesisOptionsTranslator::CSynthesisOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions,
                                                         VObj::CPtr<const IDocumentDebugOptions> debugOptionsValue)
    : options(documentOptions->GetSynthesisOptions()), debugOptions(std::move(debugOptionsValue)) {}

CSynthesisParams CSynthesisOptionsTranslator::CreateSynthesisParams() const {
    const auto attributes = options->GetAttributes();
    CSynthesisParams params;
    for (const auto& [attribute, flag] : SynthesisAttributePairs.pairs) {
        params.flags.Set(flag, attributes.Has(attribute));
    }
    params.paragraphExtraction = ParagraphExtractionPairs.ToPeer(options->GetParagraphExtractionMode());
    params.fontFormatting = FontFormattingPairs.ToPeers(options->GetFontFormattingDetectionMode());
    params.monospaceDetection = options->GetMonospaceDetectionMode();

    // Where several of these are on, the later one wins.
    if (attributes.Has(ESynthesisOption::SpaceFormatted)) {
        ApplySpaceFormatting(params);
    }
    if (attributes.Has(ESynthesisOption::PdfEditorMode)) {
        ApplyPdfEditorMode(params);
    }
    if (attributes.Has(ESynthesisOption::FastMode)) {
        ApplyFastMode(params);
    }
    if (!IsFontDetectionAuto()) {
        params.fontSearch = FontSearchPairs.ToPeer(options->GetFontDetectionMode());
    }
    params.pagePoolSize = options->GetPagePoolSize();
    if (!attributes.Has(ESynthesisOption::UseDefaultColorDetectionPolicy)) {
        params.colors = GetColors(*options);
    }
    return params;
}

void CSynthesisOptionsTranslator::ApplySpaceFormatting(CSynthesisParams& params) const {
    params.flags.Add(ESynthesisFlag::SpaceFormatted);
    params.paragraphExtraction = TParagraphExtraction::SpaceFormatted;
    params.monospaceDetection = TMonospaceDetectionMode::Monospace;
    if (IsFontDetectionAuto()) {
        params.fontSearch = TFontSearch::None;
    }
}

void CSynthesisOptionsTranslator::ApplyPdfEditorMode(CSynthesisParams& params) const {
    params.flags.Remove(ESynthesisFlag::DetectLogicalStructure)
        .Add(ESynthesisFlag::WithoutStructure)
        .Add(ESynthesisFlag::PdfEditor);
    params.flags.Set(
        ESynthesisFlag::CorrectIndents,
        !debugOptions->GetAttributes().Has(TDocumentDebugOptions::DontUseCanSafelyCorrectIndentsInPdfEditMode));
    params.paragraphExtraction = TParagraphExtraction::Normal;
    params.settingA = 0;
    params.settingB = 4;
    if (IsFontDetectionAuto()) {
        params.fontSearch = TFontSearch::ExactPdf;
    }
}

void CSynthesisOptionsTranslator::ApplyFastMode(CSynthesisParams& params) {
    params.flags.Remove(ESynthesisFlag::DetectLogicalStructure).Add(ESynthesisFlag::WithoutStructure);
    params.fontFormatting.Remove(Synthesis::TFontFormatting::Bold);
    params.fontSearch = TFontSearch::Fast;
    params.settingA = 0;
}

bool CSynthesisOptionsTranslator::IsFontDetectionAuto() const {
    return options->GetFontDetectionMode() == TFontDetectionMode::Auto;
}

CFontFactoryCreator::CFontFactoryCreator(VObj::CPtr<IFontsOptions> optionsValue,
                                         VObj::CArray<VObj::CPtr<IDocumentPage>> pagesValue,
                                         VObj::CArray<VObj::CUnicodeString> pdfFontNamesValue)
    : options(std::move(optionsValue)), pages(std::move(pagesValue)), pdfFontNames(std::move(pdfFontNamesValue)) {}

VObj::CPtr<Synthesis::ISynthesisFontFactories> CFontFactoryCreator::CreateSynthesisFontFactories(
    bool addPdfStandardFonts) const {
    const auto attributes = options->GetAttributes();
    const auto services = GetCachedFontServices();
    CFactories factories;
    if (attributes.Has(TFontsOptions::UseSystemFonts)) {
        factories.push_back(Filter(services->GetFactory(Fonts::EBuiltInFonts::OfSystem), *options->GetSystemFilter()));
    }
    if (attributes.Has(TFontsOptions::UseUserFolder)) {
        factories.push_back(
            Filter(services->CreateFactory(options->GetUserFolderPath(), nullptr), *options->GetUserFolderFilter()));
    }
    if (attributes.Has(TFontsOptions::UseUserCacheOnlyFolder)) {
        factories.push_back(Filter(services->CreateCacheOnlyFactory(options->GetUserCacheOnlyFolderPath()),
                                   *options->GetUserCacheOnlyFolderFilter()));
    }
    const auto result = VObj::CreateObject<Synthesis::ISynthesisFontFactories>(u"Synthesis.SynthesisFontFactories");
    result->documentFonts = Combine(factories);
    if (addPdfStandardFonts) {
        factories.push_back(services->GetFactory(Fonts::EBuiltInFonts::PdfStandard));
    }
    result->pdfFonts = Combine(factories);
    return result;
}

VObj::CPtr<Fonts::IFontFactory> CFontFactoryCreator::Filter(VObj::CPtr<Fonts::IFontFactory> factory,
                                                            const IFontsOptionsFilter& filter) const {
    if (!filter.GetAttributes().Has(TFontsOptionsFilter::Enabled)) {
        return factory;
    }
    const auto filtered = VObj::CreateObject<Fonts::IFilteredFontFactory>(u"FontSupport.FilteredFontFactory");
    filtered->SetSource(std::move(factory));
    VObj::CArray<VObj::CUnicodeString> names = filter.CollectFontNames(pdfFontNames, pages);
    for (VObj::CUnicodeString& name : names) {
        name = name.empty() ? name : filtered->GetComparedName(name);
    }
    if (names.empty()) {
        // No names at all would let every font through.
        names.emplace_back();
    }
    filtered->SetFontNames(std::move(names));
    return filtered;
}

void ReleaseCachedFonts() {
    GetCachedFontServices()->ReleaseCache();
}

}  // namespace Kavari
