/*
 * Sends the gathered pages as up to three notices, removals first and changes last. Listeners may
 * call back into the document meanwhile, so each list is read when its turn comes.
 */
#include "Document/Pages/PageNotifications.h"

#include "Document/Page/BatchPage.h"
#include "Foundation/ForeignCalls.h"

namespace Kavari {

void CPageNotifications::Flush() {
    using CNotice = std::pair<CBatchPagesArray CPageNotifications::*,
                              void (IDocumentPagesNotification::*)(const CDocumentPagesArray&)>;
    constexpr CNotice notices[] = {{&CPageNotifications::removed, &IDocumentPagesNotification::OnPagesRemoved},
                                   {&CPageNotifications::added, &IDocumentPagesNotification::OnPagesAdded},
                                   {&CPageNotifications::changed, &IDocumentPagesNotification::OnPagesChanged}};
    if (holds > 0) {
        return;
    }
    const std::weak_ptr<const void> ownLife = life;
    for (const auto& [list, notice] : notices) {
        // The list is emptied before anybody is called, so that a nested flush doesn't send the
        // same pages again.
        CBatchPagesArray pages = std::exchange(this->*list, {});
        if (list != &CPageNotifications::removed) {
            RemoveDeletedPages(pages);
        }
        RemoveDuplicatePages(pages);
        if (pages.empty()) {
            continue;
        }
        const CDocumentPagesArray sentPages = MakeDocumentPagesArray(pages);
        CallForeign([&] { listeners.Send([&](auto& listener) { (listener.*notice)(sentPages); }); });
        if (ownLife.expired()) {
            return;  // a listener has closed the document
        }
        // A page that was both added and changed is still in this list after the notice of
        // additions, so it keeps its changes for the notice that follows.
        RemoveDuplicatePages(changed);
        for (const auto& page : pages) {
            // What listeners have yet to hear stays in the page's list.
            if (!IsPageInSet(changed, *page)) {
                page->ResetChanges();
            }
        }
    }
}

}  // namespace Kavari
