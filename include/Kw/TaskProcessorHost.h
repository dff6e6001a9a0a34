#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Kw {

/// "Kw.TaskProcessorHost", which a host that runs tasks in processes of their own registers.
class ITaskProcessorHost : public virtual VObj::IObject {
public:
    /// A module is about to create a class that the host has registered for it.
    virtual void OnHostClassNeeded(VObj::CUnicodeStringView modulePath, VObj::CUnicodeStringView className) = 0;
};

}  // namespace Kw
