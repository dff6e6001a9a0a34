#pragma once

#include <TextLayout/ITextVariantsStorage.h>

namespace TextLayout {

/// Loads what else characters may be when somebody first asks for it.
class ITextVariantsStorageSupplier : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<ITextVariantsStorage> GetTextVariantsStorage() = 0;
};

}  // namespace TextLayout
