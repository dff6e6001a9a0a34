#include "ServiceCalls.h"

#include <atomic>

namespace Kavari {

static constinit std::atomic<IServiceCallListener*> currentListener = nullptr;

void SetServiceCallListener(IServiceCallListener* listener) noexcept {
    currentListener.store(listener);
}

void NoteServiceCall(VObj::CUnicodeStringView call) {
    if (IServiceCallListener* const listener = currentListener.load()) {
        listener->OnServiceCall(call);
    }
}

}  // namespace Kavari
