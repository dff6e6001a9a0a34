/*
 * Keeps the settings of page analysis in one record and exposes them through getters and setters.
 * Most fields use the plain setter, which announces a change when the value differs. The object
 * types have a written-out setter, because an older value has to be replaced first. Loading goes
 * through the field table and ends in AfterLoad, which works on the record directly.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/IPageAnalysisOptions.h>

namespace Kavari {

struct CPageAnalysisOptionsValues {
    // Barcodes are both detected and recognised here, the same pairing that AfterLoad gives to
    // archives older than version 11.
    VObj::CEnumSet<TPageAnalysisOptions> attributes{
        TPageAnalysisOptions::DetectBarcodes,       TPageAnalysisOptions::DetectTables,
        TPageAnalysisOptions::DetectPictures,       TPageAnalysisOptions::DoublePageModel,
        TPageAnalysisOptions::DetectCellsInversion, TPageAnalysisOptions::DetectCellsOrientation,
        TPageAnalysisOptions::DetectText,           TPageAnalysisOptions::RecognizeBarcodes};
    TMixedDirectionTextMode mixedDirectionTextMode = TMixedDirectionTextMode::General;
    TAnalysisMode analysisMode = TAnalysisMode::Default;
    TPaperSizeDetectionMode paperSizeDetectionMode = TPaperSizeDetectionMode::Auto;
    // Built by subtraction: a type that is later given a name is translated by default unless it
    // is added to the excluded ones.
    VObj::CEnumSet<TExtractedObjectType> extractedObjectTypesToTranslate =
        VObj::NamedValues<TExtractedObjectType>() -
        VObj::CEnumSet<TExtractedObjectType>{TExtractedObjectType::HorzWhiteSeparators,
                                             TExtractedObjectType::VertWhiteSeparators, TExtractedObjectType::Faces};
    TSpeedQualityMode speedQualityMode = TSpeedQualityMode::Fast;
    int32_t additionalThreadsCount = 0;
    CPageDescription pageDescription;
};

/// "Kavari.PageAnalysisOptions"
class CPageAnalysisOptions final : public TOptions<IPageAnalysisOptions, CPageAnalysisOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(MixedDirectionTextMode, mixedDirectionTextMode)
    KAVARI_OPTION_FIELD(AnalysisMode, analysisMode)
    KAVARI_OPTION_FIELD(PaperSizeDetectionMode, paperSizeDetectionMode)
    KAVARI_OPTION_FIELD(SpeedQualityMode, speedQualityMode)
    KAVARI_OPTION_FIELD(AdditionalThreadsCount, additionalThreadsCount)
    KAVARI_OPTION_FIELD(PageDescription, pageDescription)

    VObj::CEnumSet<TExtractedObjectType> GetExtractedObjectTypesToTranslate() const override {
        return values.extractedObjectTypesToTranslate;
    }
    // Old archives are also loaded through this setter, so a change in its replacement of values
    // affects them too.
    void SetExtractedObjectTypesToTranslate(VObj::CEnumSet<TExtractedObjectType> types) override;

private:
    const COptionTable& Table() const override;
    const IPageAnalysisOptions* Defaults() const override;
    void AfterLoad(int32_t version, EStoredForm form) override;
};

}  // namespace Kavari
