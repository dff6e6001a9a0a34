#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

/// An object that tells listeners of one kind what happens to it. Listeners may be added and removed at any time, also
/// while they are called, and may change the source. They are not owned: one that goes first removes itself.
template <class Sink>
class INotifySource : public virtual VObj::IObject {
public:
    /// Listeners are called from the highest priority to the lowest, equal ones in the order added. Adding one twice is
    /// an internal error.
    virtual void AddListener(Sink& sink, int32_t priority) = 0;
    /// Does nothing for a listener that is not there.
    virtual void RemoveListener(Sink& sink) = 0;
};

}  // namespace Kavari
