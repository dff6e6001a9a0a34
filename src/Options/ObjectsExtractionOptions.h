/*
 * Keeps the object extraction options as a plain struct of values, which a class puts behind the
 * interface's getters and setters.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/IObjectsExtractionOptions.h>

namespace Kavari {

struct CObjectsExtractionOptionsValues {
    // Initial values only; `Defaults` takes its values from the default document options instead.
    VObj::CEnumSet<TObjectsExtractionOptions> attributes{TObjectsExtractionOptions::ExtractPorousText,
                                                         TObjectsExtractionOptions::DetectMatrixPrinter,
                                                         TObjectsExtractionOptions::RemoveTexture};
    TTextGraphicsType textGraphicsType = TTextGraphicsType::Unknown;
    TObjectsExtractionXInfoMode xInfoMode = TObjectsExtractionXInfoMode::RasterAndXInfo;
};

/// "Kavari.ObjectsExtractionOptions"
class CObjectsExtractionOptions final : public TOptions<IObjectsExtractionOptions, CObjectsExtractionOptionsValues> {
public:
    using TOptions::TOptions;

    VObj::CEnumSet<TObjectsExtractionOptions> GetAttributes() const override { return values.attributes; }
    // Written out by hand because `DetectTextOnPictures` is passed on and not kept, so
    // `GetAttributes` may return fewer switches than were set.
    void SetAttributes(VObj::CEnumSet<TObjectsExtractionOptions> attributes) override;
    KAVARI_OPTION_FIELD(TextGraphicsType, textGraphicsType)
    KAVARI_OPTION_FIELD(XInfoMode, xInfoMode)

private:
    const COptionTable& Table() const override;
    const IObjectsExtractionOptions* Defaults() const override;
};

}  // namespace Kavari
