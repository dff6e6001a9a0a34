#pragma once

#include <VObj/Base/Object.h>

/// The component that reads characters.
namespace Ocr {

/// "Ocr.UserPattern": what training has taught the recogniser about the characters of a user's documents. A new one is
/// untrained.
class IUserPattern : public virtual VObj::IObject {
public:
    /// Learns from an object of the recogniser; false when it teaches nothing.
    virtual bool Update(VObj::IObject& trainer) = 0;
    virtual bool IsTrained() const = 0;
};

}  // namespace Ocr
