/*
 * Tells the option kernel which MRC options PDF export has, how each is loaded and where the
 * defaults come from. Table describes the fields, BuiltIn gives the values of a reset object, and
 * AfterLoad settles what a single table entry can't: a flag whose value depends on another one.
 */
#include "Options/Export/PdfMrcExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CPdfMrcExportOptions::Table() const {
    // Loading clamps the two factors to 1 to 20, so a stored 50 becomes 20 instead of being
    // refused.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(BackgroundColor, backgroundColor),
        KAVARI_FIELD(TextColor, textColor),
        KAVARI_FIELD(BackgroundDownsamplingFactor, backgroundDownsamplingFactor).OnLoad<Clamp<1, MaxFactor>>(),
        KAVARI_FIELD(ColorDownsamplingFactor, colorDownsamplingFactor).OnLoad<Clamp<1, MaxFactor>>(),
        KAVARI_FIELD(QualityAdjustment, qualityAdjustment).SinceBinary(1, EWhenAbsent::BuiltIn),
        KAVARI_FIELD(MrcApplyStrategy, mrcApplyStrategy).Item(u"strategy").Since(2, EWhenAbsent::BuiltIn),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 3});
    return table;
}

const IPdfMrcExportOptions* CPdfMrcExportOptions::Defaults() const {
    return DefaultExportOptions().GetPdfOptions()->GetPictureOptions()->GetMrcOptions();
}

CPdfMrcExportOptionsValues CPdfMrcExportOptions::BuiltIn() const {
    CValues builtIn;
    builtIn.attributes = {TPdfMrcExportOptions::KeepBackground};
    return builtIn;
}

void CPdfMrcExportOptions::AfterLoad(int32_t version, EStoredForm) {
    // With version 2 data, the upscaling flag ends up equal to the text mask flag, on or off. From
    // version 3 on, both stay as loaded.
    if (version < 3) {  // one switch stood for both
        values.attributes.Set(TPdfMrcExportOptions::UpscaleAndSmoothingForTextMask,
                              values.attributes.Has(TPdfMrcExportOptions::UseBWImageAsTextMask));
    }
}

}  // namespace Kavari
