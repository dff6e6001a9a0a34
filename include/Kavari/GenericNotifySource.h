#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

/// Hears of an object's changes. The source is the object that changes.
class IGenericNotifySink {
public:
    virtual ~IGenericNotifySink() = default;

    virtual void OnBeforeChange(VObj::IObject& source) = 0;
    virtual void OnAfterChange(VObj::IObject& source) = 0;
    /// The source goes, or has nothing left to tell; `index` is the listener's place in its list. The
    /// source forgets its listeners by itself.
    virtual void OnSourceDestroyed(VObj::IObject& source, int32_t index) = 0;
};

/// An object that tells listeners before and after it changes. Listeners may be added and removed at
/// any time, also while they are called. They are not owned: one that goes first removes itself.
class IGenericNotifySource : public virtual VObj::IObject {
public:
    /// Listeners are called from the highest priority to the lowest, equal ones in the order added.
    /// Adding one twice is an internal error.
    virtual void AddListener(IGenericNotifySink& sink, int32_t priority) = 0;
    /// Does nothing for a listener that is not there.
    virtual void RemoveListener(IGenericNotifySink& sink) = 0;
};

}  // namespace Kavari
