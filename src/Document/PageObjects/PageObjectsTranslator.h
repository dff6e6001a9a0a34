#pragma once

#include "Document/PageObjects/PageObjects.h"

#include <Kavari/IPageObjectsTranslator.h>
#include <Lorvane/IExtractedObjects.h>

namespace Kavari {

/// Gives a page the objects that analysis has found on it, of the wanted kinds. What lies in the excluded region, which
/// may be null, is left out. When it fails the page has no objects.
void TranslatePageObjects(const Lorvane::IExtractedObjectsSet& source, CExtractedObjectTypes kinds,
                          const Image::IRegion* excluded, IPageObjects& target);

class CDPToEnginePageObjectsTranslator final : public IDPToEnginePageObjectsTranslator {
public:
    VObj::CPtr<IPageObjects> Translate(const Lorvane::IExtractedObjectsSet& source,
                                       CExtractedObjectTypes kinds) override;
};

}  // namespace Kavari
