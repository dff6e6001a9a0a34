#pragma once

#include <VObj/Base/Object.h>

namespace DocumentProcessing {
class ITextBlock;
}

namespace Lorvane {

/// "Lorvane.PageServicesValidationServices"
class IPageServicesValidationServices : public virtual VObj::IObject {
public:
    /// Whether the picture of a block can tell which way up its text stands.
    virtual bool CanValidateOrientation(const DocumentProcessing::ITextBlock& block) = 0;
};

}  // namespace Lorvane
