#pragma once

#include <Kavari/IBackgroundWorker.h>

#include <VObj/Base/Values.h>

namespace Kavari {

struct CFrame;

class CWorker final : public IBackgroundWorker {
public:
    void Run(int socket) override;

private:
    struct CContext {
        VObj::CPtr<VObj::IObject> object;
        /// Why the session could not be opened, as bytes; its tasks all fail with it.
        VObj::COptional<VObj::CArray<uint8_t>> error;
    };

    int host = -1;
    VObj::CMap<int32_t, CContext> sessions;

    void Answer(CFrame frame);
    void Start(const CFrame& frame);
    void OpenSession(const CFrame& frame);
    void RunTask(CFrame frame);
};

}  // namespace Kavari
