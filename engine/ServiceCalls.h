#pragma once

#include <VObj/Base/Text.h>

/// The services that the library starts and stops tell what they are asked, so that the order can be
/// watched.
namespace Kavari {

class IServiceCallListener {
public:
    /// Called by the thread that makes the call, before anything is done. What this throws reaches
    /// the caller as the service's own failure.
    virtual void OnServiceCall(VObj::CUnicodeStringView call) = 0;

protected:
    ~IServiceCallListener() = default;
};

/// One for the process; null for none. To be set while no service is used.
VOBJ_API void SetServiceCallListener(IServiceCallListener* listener) noexcept;

/// For the services, with names such as "FontServices.CreateFactory".
void NoteServiceCall(VObj::CUnicodeStringView call);

}  // namespace Kavari
