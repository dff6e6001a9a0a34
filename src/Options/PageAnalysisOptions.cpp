/*
 * Maps the page analysis fields to their stored forms and brings values from older archives up to
 * date. The table drives loading and storing, and its converters pass old attributes and object
 * types through the public setters. AfterLoad then corrects what depends on the version of the
 * whole object.
 */
#include "Options/PageAnalysisOptions.h"

#include "Library/DefaultOptions.h"
#include "Options/OldVersions/OldVersions.h"

#include <Kavari/SharedSets.h>

namespace Kavari {

namespace {

void TakeOldAnalysisAttributes(IPageAnalysisOptions& options, VObj::CEnumSet<OldVersions::TPageAnalysisOptionsV0> old) {
    options.SetAttributes(Convert(old));
    // Speed was once one of the attributes and is now a mode of its own. Without the old flag the
    // mode is left as it is.
    if (old.Has(OldVersions::TPageAnalysisOptionsV0::Fast)) {
        options.SetSpeedQualityMode(TSpeedQualityMode::Fast);
    }
}

void TakeOldObjectTypes(IPageAnalysisOptions& options, VObj::CEnumSet<OldVersions::TExtractedObjectTypeV1> old) {
    options.SetExtractedObjectTypesToTranslate(Convert(old));
}

}  // namespace

const COptionTable& CPageAnalysisOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes).OldBinary<TakeOldAnalysisAttributes>(1),
        KAVARI_FIELD(MixedDirectionTextMode, mixedDirectionTextMode),
        KAVARI_FIELD(AnalysisMode, analysisMode),
        KAVARI_FIELD(PaperSizeDetectionMode, paperSizeDetectionMode),
        KAVARI_FIELD(SpeedQualityMode, speedQualityMode).SinceBinary(1),
        KAVARI_FIELD(ExtractedObjectTypesToTranslate, extractedObjectTypesToTranslate).Old<TakeOldObjectTypes>(2),
        KAVARI_FIELD(AdditionalThreadsCount, additionalThreadsCount).Since(5, EWhenAbsent::Default),
        CFields::Dropped<int32_t>(6, 12),
        KAVARI_FIELD(PageDescription, pageDescription).Since(8, EWhenAbsent::Default).NoKey(),
    };
    // These are indexes into the fields above: the object types (5) come before the speed mode
    // (4), unlike in the table. Inserting or moving a field there shifts the indexes here.
    static constexpr uint8_t binaryOrder[] = {0, 1, 2, 3, 5, 4, 6, 7, 8};
    static constexpr COptionTable table(
        {.fields = fields, .binaryVersion = 16, .signedVersion = 16, .resetBelow = 16, .binaryOrder = binaryOrder});
    return table;
}

const IPageAnalysisOptions* CPageAnalysisOptions::Defaults() const {
    return DefaultDocumentOptions().GetPageAnalysisOptions();
}

void CPageAnalysisOptions::AfterLoad(int32_t version, EStoredForm) {
    if (version < 11) {  // barcodes that were found were also read
        // An archive of version 10 with DetectBarcodes also gets RecognizeBarcodes, and one
        // without it loses the flag. From version 11 on the stored flag stands.
        const bool areDetected = values.attributes.Has(TPageAnalysisOptions::DetectBarcodes);
        values.attributes.Set(TPageAnalysisOptions::RecognizeBarcodes, areDetected);
    }
}

void CPageAnalysisOptions::SetExtractedObjectTypesToTranslate(VObj::CEnumSet<TExtractedObjectType> types) {
    constexpr auto checkmarks = static_cast<TExtractedObjectType>(9);  // both kinds, in older versions
    if (types.Has(checkmarks)) {
        // The old value is swapped for the present checkmark types before Assign compares, so
        // setting it again when they are already there announces nothing.
        types = types.Remove(checkmarks) | GetCheckmarkExtractedObjectTypes();
    }
    Assign(values.extractedObjectTypesToTranslate, types);
}

}  // namespace Kavari
