#pragma once

#include "Document/Pages/PageArrays.h"

#include <Kavari/ListenerList.h>

#include <memory>

namespace Kavari {

/// Gathers the changes of a document's pages until the document is in order, and then tells the listeners
/// (IDocumentPages.h).
class CPageNotifications {
public:
    void AddListener(IDocumentPagesNotification& listener, int32_t priority) { listeners.Add(listener, priority); }
    void RemoveListener(IDocumentPagesNotification& listener) { listeners.Remove(listener); }

    // A page may be reported more than once: listeners hear of it once.

    void OnAdded(CBatchPage& page) { added.emplace_back(&page); }
    void OnChanged(CBatchPage& page) { changed.emplace_back(&page); }
    /// Whatever else happened to the page is of no interest then.
    void OnRemoved(CBatchPage& page) { removed.emplace_back(&page); }

    /// Sends what there is, unless notices are held back; the pages then start their list of changes anew. What a
    /// listener throws reaches the caller: that notice is not sent again, the following ones wait for the next time.
    /// Listeners may do with the document what they like, even close it.
    void Flush();

private:
    friend class CPageNotificationsHold;

    CListenerList<IDocumentPagesNotification, ESendMode::Snapshot> listeners;
    CBatchPagesArray added;
    CBatchPagesArray changed;
    CBatchPagesArray removed;
    int32_t holds = 0;
    /// Ends with this object, which a listener may bring about.
    std::shared_ptr<const void> life = std::make_shared<char>();
};

/// Holds all notices back for a scope. They are sent with the next flush after it.
class CPageNotificationsHold {
public:
    /// Holds nothing yet.
    explicit CPageNotificationsHold(CPageNotifications& heldNotifications) noexcept
        : notifications(heldNotifications) {}
    CPageNotificationsHold(const CPageNotificationsHold&) = delete;
    CPageNotificationsHold& operator=(const CPageNotificationsHold&) = delete;
    ~CPageNotificationsHold() { Release(); }

    void Acquire() noexcept { notifications.holds += std::exchange(isActive, true) ? 0 : 1; }
    void Release() noexcept { notifications.holds -= std::exchange(isActive, false) ? 1 : 0; }

private:
    CPageNotifications& notifications;
    bool isActive = false;
};

}  // namespace Kavari
