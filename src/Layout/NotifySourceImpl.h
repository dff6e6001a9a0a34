#pragma once

#include <Kavari/ListenerList.h>
#include "Foundation/ForeignCalls.h"

#include <Kavari/Layout/NotifySource.h>

namespace Kavari {

/// The listeners of a layout, of a block's children or of a table. Sends nest, and a listener that is added while
/// others are told of a change hears of the next one.
template <class Sink>
class CNotifySourceImpl : public virtual INotifySource<Sink> {
public:
    void AddListener(Sink& sink, int32_t priority) override { listeners.Add(sink, priority); }
    void RemoveListener(Sink& sink) override { listeners.Remove(sink); }

protected:
    /// Calls `sink.notice(source, arguments)` for each. A listener may let go of the source: the caller holds it.
    template <class Source, class... Parameters, class... Arguments>
    void Notify(void (Sink::*notice)(Source&, Parameters...), std::type_identity_t<Source>& source,
                Arguments&&... arguments) {
        CallForeign([&] { listeners.Send([&](Sink& sink) { (sink.*notice)(source, arguments...); }); });
    }

private:
    CListenerList<Sink, ESendMode::Snapshot> listeners;
};

}  // namespace Kavari
