#pragma once

#include <VObj/Base/Object.h>

namespace Kavari {

/// The other end of an executor ("Kavari.BackgroundWorker").
class IBackgroundWorker : public virtual VObj::IObject {
public:
    /// Does what comes over the socket until the host closes it.
    virtual void Run(int socket) = 0;
};

}  // namespace Kavari
