#pragma once

#include <Kavari/GenericNotifySource.h>
#include <Kavari/ListenerList.h>

namespace Kavari {

/// The base of objects that tell of their changes: every option object, the engine options and others.
/// While one notice is sent, the changes that listeners make are not announced.
class CGenericNotifySourceImpl : public IGenericNotifySource {
public:
    CGenericNotifySourceImpl() = default;
    ~CGenericNotifySourceImpl() override;

    void AddListener(IGenericNotifySink& sink, int32_t priority) override;
    void RemoveListener(IGenericNotifySink& sink) override;

protected:
    // What a listener throws reaches the caller, and the listeners after it are not called.
    void SendGenericBeforeChangeNotify();
    void SendGenericAfterChangeNotify();
    /// Says good-bye before the object itself goes. Afterwards it has no listeners and sends nothing:
    /// adding one, sending, and a second call are internal errors.
    void NotifyDestroyed();

private:
    CListenerList<IGenericNotifySink, ESendMode::Live> listeners;
    bool isDestroyed = false;

    void Send(void (IGenericNotifySink::*notice)(VObj::IObject&), VObj::CUnicodeStringView caller);
    void SendDestroyed() noexcept;
};

}  // namespace Kavari
