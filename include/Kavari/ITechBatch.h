#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Kavari {

class IDocument;

/// Reads the documents of an older product. A host that has some registers a class "Kavari.TechBatch".
class ITechBatch : public virtual VObj::IObject {
public:
    /// Fills an empty document, which is open, with what the folder holds.
    virtual void Convert(VObj::CUnicodeStringView folder, IDocument& document) = 0;
};

}  // namespace Kavari
