#include "Options/Translators/PageAnalysisOptionsTranslator.h"

#include "Foundation/Tools/PairTable.h"

namespace Kavari {

namespace {

using EAnalysisOption = TPageAnalysisOptions;

constexpr auto AnalysisModePairs = PairTable<TAnalysisMode, Lorvane::TPageAnalysisMode>({
    {TAnalysisMode::Default, Lorvane::TPageAnalysisMode::Default},
    {TAnalysisMode::TextOnly, Lorvane::TPageAnalysisMode::TextOnly},
    {TAnalysisMode::TextExtraction, Lorvane::TPageAnalysisMode::TextExtraction},
});

constexpr auto MixedDirectionPairs = PairTable<TMixedDirectionTextMode, Lorvane::TMixedDirections>({
    {TMixedDirectionTextMode::General, Lorvane::TMixedDirections::General},
    {TMixedDirectionTextMode::CJKHorizontal, Lorvane::TMixedDirections::CjkHorizontal},
    {TMixedDirectionTextMode::EuropeanBroadcastVerticalTexts,
     Lorvane::TMixedDirections::EuropeanBroadcastVerticalTexts},
});

}  // namespace

CPageAnalysisOptionsTranslator::CPageAnalysisOptionsTranslator(VObj::CPtr<IDocumentOptions> documentOptions)
    : options(documentOptions->GetPageAnalysisOptions()) {}

Lorvane::CPageAnalysisParams CPageAnalysisOptionsTranslator::CreatePageAnalysisParams(VObj::CSize pageSize) const {
    const auto attributes = options->GetAttributes();
    const bool isAccurate = options->GetSpeedQualityMode() == TSpeedQualityMode::Accurate;
    return {
        .suppressTextOnPictures = !attributes.Has(EAnalysisOption::DetectTextOnPictures),
        .prohibitShadowModel = attributes.Has(EAnalysisOption::ProhibitShadowModel),
        .mode = AnalysisModePairs.ToPeer(options->GetAnalysisMode()),
        .suppressPictures = !attributes.Has(EAnalysisOption::DetectPictures),
        .suppressCheckmarks = !attributes.Has(EAnalysisOption::DetectCheckmarks),
        .suppressTables = !attributes.Has(EAnalysisOption::DetectTables),
        .suppressDoublePageModel = !(isAccurate && attributes.Has(EAnalysisOption::DoublePageModel)),
        .mixedDirections = MixedDirectionPairs.ToPeer(options->GetMixedDirectionTextMode()),
        .aggressiveTableDetection = attributes.Has(EAnalysisOption::AggressiveTableDetection),
        .prohibitSolidLayerDetection = attributes.Has(EAnalysisOption::ProhibitSolidLayerDetection),
        .prohibitSeparatorDetection = attributes.Has(EAnalysisOption::ProhibitSeparatorDetection),
        .skipMainAnalysis = attributes.Has(EAnalysisOption::ShouldSkipAnalysisMainProcess),
        .extractUncoveredText = attributes.Has(EAnalysisOption::ExtractUncoveredXText),
        .pageSize = pageSize,
        .speedQualityMode = options->GetSpeedQualityMode(),
        .findHandwrittenTexts = isAccurate && attributes.Has(EAnalysisOption::FindHandwrittenTexts),
        .detectSeals = isAccurate && attributes.Has(EAnalysisOption::DetectSeals),
        .additionalThreadsCount = options->GetAdditionalThreadsCount(),
        .singleColumn = attributes.Has(EAnalysisOption::SingleColumn),
    };
}

Lorvane::CTableAnalysisParams CPageAnalysisOptionsTranslator::CreateTableAnalysisParams() const {
    using enum Lorvane::TTableStructure;
    const auto attributes = options->GetAttributes();
    Lorvane::CTableAnalysisParams params{
        .singleLineTables = attributes.Has(EAnalysisOption::SingleLineTables),
        .splitBySeparators = attributes.Has(EAnalysisOption::SplitTablesBySeparators),
        .detectCellsInversion = attributes.Has(EAnalysisOption::DetectCellsInversion),
        .detectCellsOrientation = attributes.Has(EAnalysisOption::DetectCellsOrientation),
        .favoredStructures = {},
    };
    if (attributes.Has(EAnalysisOption::FavorFinancialReportsTableStructure)) {
        params.favoredStructures = {FinancialReport, FinancialReportWithoutLines};
    }
    return params;
}

}  // namespace Kavari
