#pragma once

#include <TextLayout/RecognizedText.h>

#include <VObj/Base/Object.h>

namespace TextLayout {

/// "Text.TextVariantsStorageClass": what else the recognised texts of a page may be. Whoever recognises a page with
/// variants wanted fills it beside the text storage.
class ITextVariantsStorage : public virtual VObj::IObject {
public:
    /// By the id of the recognised text. None remove the old ones.
    virtual void SetReadings(const VObj::CGuid& id, CReadings readings) = 0;
    /// None for a text that has no others. Valid until the next change.
    virtual const CReadings& GetReadings(const VObj::CGuid& id) const = 0;
};

}  // namespace TextLayout
