#include "Foundation/Interfaces/GenericNotifySourceImpl.h"

#include "Foundation/ForeignCalls.h"

namespace Kavari {

CGenericNotifySourceImpl::~CGenericNotifySourceImpl() {
    if (!isDestroyed) {
        SendDestroyed();
    }
}

void CGenericNotifySourceImpl::AddListener(IGenericNotifySink& sink, int32_t priority) {
    VObj::Verify(!isDestroyed);
    listeners.Add(sink, priority);
}

void CGenericNotifySourceImpl::RemoveListener(IGenericNotifySink& sink) {
    listeners.Remove(sink);
}

void CGenericNotifySourceImpl::Send(void (IGenericNotifySink::*notice)(VObj::IObject&),
                                    VObj::CUnicodeStringView caller) {
    if (listeners.IsSending()) {
        VObj::Trace(u"CGenericNotifySourceImpl: Ingoring nested " + VObj::CUnicodeString(caller) + u"()");
        return;
    }
    VObj::Verify(!isDestroyed);
    CallForeign([&] { listeners.Send([&](IGenericNotifySink& sink) { (sink.*notice)(*this); }); });
}

void CGenericNotifySourceImpl::SendGenericBeforeChangeNotify() {
    Send(&IGenericNotifySink::OnBeforeChange, u"SendGenericBeforeChangeNotify");
}

void CGenericNotifySourceImpl::SendGenericAfterChangeNotify() {
    Send(&IGenericNotifySink::OnAfterChange, u"SendGenericAfterChangeNotify");
}

void CGenericNotifySourceImpl::NotifyDestroyed() {
    VObj::Verify(!isDestroyed);
    SendDestroyed();
}

void CGenericNotifySourceImpl::SendDestroyed() noexcept {
    if (listeners.IsSending()) {
        VObj::Trace(u"CGenericNotifySourceImpl: Object is destroyed inside notification loop");
    }
    isDestroyed = true;
    listeners.EndSends();
    listeners.Send([this](IGenericNotifySink& sink) {
        VObj::WarnAndContinue([&] { sink.OnSourceDestroyed(*this, listeners.IndexOf(sink)); });
    });
}

}  // namespace Kavari
