#pragma once

#include <Lorvane/IPageServicesValidationServices.h>

namespace Lorvane {

class CPageServicesValidationServices final : public IPageServicesValidationServices {
public:
    /// Any text does: the model of orientations knows all scripts.
    bool CanValidateOrientation(const DocumentProcessing::ITextBlock&) override { return true; }
};

}  // namespace Lorvane
