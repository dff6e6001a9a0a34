#pragma once

#include <Kavari/IPageObjects.h>

namespace Lorvane {
class IExtractedObjectsSet;
}

namespace Kavari {

/// "Kavari.DPToEnginePageObjectsTranslatorClass"
class IDPToEnginePageObjectsTranslator : public virtual VObj::IObject {
public:
    /// What analysis has found on a page, as far as it is of these kinds, as the page keeps it. The kind without a name
    /// stands for all checkmarks.
    virtual VObj::CPtr<IPageObjects> Translate(const Lorvane::IExtractedObjectsSet& source,
                                               CExtractedObjectTypes kinds) = 0;
};

}  // namespace Kavari
