#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IPdfExportOptions.h>

namespace Kavari {

struct CPdfPictureResolutionOptionsValues {
    VObj::CEnumSet<TPdfPictureResolutionOptions> attributes;
    TResolutionType resolutionType = TResolutionType::Desired;
    int32_t resolutionValue = 300;
};

/// The resolution of black-and-white, of gray or of colour pictures.
class CPdfPictureResolutionOptions final
    : public TOptions<IPdfPictureResolutionOptions, CPdfPictureResolutionOptionsValues> {
public:
    using Getter = IPdfPictureResolutionOptions* (IPdfExportPictureOptions::*)() const;

    /// The getter gives out this object, and its defaults.
    CPdfPictureResolutionOptions(COptionsNotify* notifyParent, Getter ownGetter)
        : TOptions(notifyParent), getter(ownGetter) {}

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ResolutionType, resolutionType)
    KAVARI_OPTION_FIELD(ResolutionValue, resolutionValue)

private:
    const Getter getter;

    const COptionTable& Table() const override;
    const IPdfPictureResolutionOptions* Defaults() const override;
};

}  // namespace Kavari
