#pragma once

#include <VObj/Errors/Exceptions.h>

#include <algorithm>
#include <vector>

namespace Kavari {

/// What a send does when its listeners add others or start another send.
enum class ESendMode {
    /// It goes over the list as it now is, so a new listener behind the current one is still called.
    /// Other sends are ignored until it ends.
    Live,
    /// It calls only those that were there when it began. Sends nest.
    Snapshot,
};

/// The listeners of an object, from the highest priority to the lowest, equal ones in the order added.
///
/// A send is safe from whatever its listeners do: one that is removed is not called any more, nobody
/// is called twice, and the send ends when the list itself is destroyed. Whoever owns the list must
/// not touch it, or itself, after a send that may have destroyed it. Listeners are not owned.
template <class Sink, ESendMode Mode>
class CListenerList {
public:
    CListenerList() = default;
    CListenerList(const CListenerList&) = delete;
    CListenerList& operator=(const CListenerList&) = delete;
    ~CListenerList() { EndSends(); }

    /// A listener that is there already is an internal error.
    void Add(Sink& sink, int32_t priority) {
        VObj::Verify(IndexOf(sink) < 0);
        const auto place = std::ranges::find_if(
            listeners, [&](int32_t present) { return present < priority; }, &CListener::priority);
        const auto index = static_cast<std::size_t>(place - listeners.begin());
        listeners.insert(place, {&sink, priority, ++lastNumber});
        ForEachSend([&](CSend& send) { send.next += index < send.next; });
    }
    /// Does nothing for a listener that is not there.
    void Remove(const Sink& sink) noexcept {
        const int32_t found = IndexOf(sink);
        if (found >= 0) {
            const auto index = static_cast<std::size_t>(found);
            listeners.erase(listeners.begin() + found);
            ForEachSend([&](CSend& send) { send.next -= index < send.next; });
        }
    }
    /// -1 for a listener that is not there.
    int32_t IndexOf(const Sink& sink) const noexcept {
        const auto found = std::ranges::find(listeners, &sink, &CListener::sink);
        return found != listeners.end() ? static_cast<int32_t>(found - listeners.begin()) : -1;
    }

    /// Calls `notice(sink)` for the listeners in order. What one throws ends the send and reaches the
    /// caller.
    template <class Notice>
    void Send(Notice&& notice) {
        if (Mode == ESendMode::Live && IsSending()) {
            return;
        }
        CSend send(*this);
        while (send.list != nullptr && send.next < listeners.size()) {
            const CListener listener = listeners[send.next++];
            if (send.IsToCall(listener)) {
                notice(*listener.sink);
            }
        }
    }
    bool IsSending() const noexcept { return innermostSend != nullptr; }
    /// Makes running sends call nobody else.
    void EndSends() noexcept {
        ForEachSend([](CSend& send) { send.list = nullptr; });
        innermostSend = nullptr;
    }

private:
    struct CListener {
        Sink* sink;
        int32_t priority;
        /// Counts up with each listener added.
        uint64_t number;
    };

    /// A running send, on the stack of whoever sends.
    struct CSend {
        explicit CSend(CListenerList& usedList)
            : list(&usedList), outer(usedList.innermostSend), lastNumber(usedList.lastNumber) {
            usedList.innermostSend = this;
        }
        CSend(const CSend&) = delete;
        CSend& operator=(const CSend&) = delete;
        ~CSend() {
            if (list != nullptr) {
                list->innermostSend = outer;
            }
        }

        /// Whether it is the listener's turn. One that has removed and added itself had it already.
        bool IsToCall(const CListener& listener) {
            const bool isNew = listener.number > lastNumber;
            if (isNew && (Mode == ESendMode::Snapshot || std::ranges::find(called, listener.sink) != called.end())) {
                return false;
            }
            if (Mode == ESendMode::Live) {
                called.push_back(listener.sink);
            }
            return true;
        }

        /// Null once the send is over, since the list may be gone.
        CListenerList* list;
        CSend* outer;
        std::size_t next = 0;
        uint64_t lastNumber;
        std::vector<const Sink*> called;
    };

    std::vector<CListener> listeners;
    uint64_t lastNumber = 0;
    CSend* innermostSend = nullptr;

    template <class Action>
    void ForEachSend(Action&& action) noexcept {
        for (CSend* send = innermostSend; send != nullptr; send = send->outer) {
            action(*send);
        }
    }
};

}  // namespace Kavari
