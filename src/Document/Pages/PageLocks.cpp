/*
 * Keeps pages locked for the length of a scope. The scope for one document stores an entry for
 * each lock, so that it gives back exactly what it took. The scope for pages of any documents
 * groups them by collection and makes one call for each; when one refuses, the groups locked
 * before it are unlocked. Both destructors turn failures into warnings, since a destructor must
 * not throw.
 */
#include "Document/Pages/PageLocks.h"

#include "Document/Pages/BatchPages.h"

#include <Kavari/IDocument.h>

namespace Kavari {

using VObj::Verify;

namespace {

/// Raises for a deleted page, which belongs to none.
template <class Page>
IDocumentPages& CollectionOf(const TPagesArray<Page>& pages) {
    if (HasDeletedPages(pages)) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_DELETED);
    }
    // The first page answers for all, so the list must not be empty.
    return pages.front()->GetDocument().GetPages();
}

}  // namespace

CBatchPagesLock::CBatchPagesLock(CBatchPage& page) {
    AddPages({VObj::CPtr<CBatchPage>(&page)});
}

CBatchPagesLock::~CBatchPagesLock() {
    VObj::WarnAndContinue([this] { Release(); });
}

void CBatchPagesLock::AddPages(const CBatchPagesArray& pages) {
    if (pages.empty()) {
        return;
    }
    if (held.empty()) {
        collection = VObj::CPtr<IDocumentPages>(&CollectionOf(pages));
    }
    // The room is made first: if memory ran out after the locking, the new locks would have no
    // entry and nobody would give them back.
    held.reserve(held.size() + pages.size());
    dynamic_cast<CBatchPages&>(*collection).LockAndUnlockPages(pages, CBatchPagesArray());
    held.insert(held.end(), pages.begin(), pages.end());  // a listener may have given others back
    SortPagesByIdentity(held);
}

void CBatchPagesLock::ReleasePages(const CBatchPagesArray& pages) {
    CBatchPagesArray released;
    for (const auto& page : pages) {
        const auto entry = std::ranges::find(held, page);
        if (entry != held.end()) {
            // Takes out a single entry: a page held twice and named once stays held once.
            held.erase(entry);
            released.push_back(page);
        }
    }
    if (!released.empty()) {
        dynamic_cast<CBatchPages&>(*collection).LockAndUnlockPages(CBatchPagesArray(), released);
    }
}

void CBatchPagesLock::Release() {
    if (!held.empty()) {
        // The list is emptied before the call, so a second Release after a failed one doesn't give
        // the same locks back again.
        dynamic_cast<CBatchPages&>(*collection).LockAndUnlockPages(CBatchPagesArray(), std::exchange(held, {}));
    }
}

bool CBatchPagesLock::Contains(const CBatchPage& page) const {
    return IsPageInSet(held, page);
}

CDocumentPageLock::~CDocumentPageLock() {
    for (const auto& [collection, pages] : held) {
        VObj::WarnAndContinue([&] { collection->LockAndUnlockPages({}, pages); });
    }
}

void CDocumentPageLock::AddPages(const CDocumentPagesArray& pages) {
    VObj::CArray<CHeldPages> added;
    const auto isIn = [](const VObj::CArray<CHeldPages>& some, const VObj::CPtr<IDocumentPage>& page) {
        return std::ranges::any_of(
            some, [&](const CHeldPages& group) { return std::ranges::find(group.pages, page) != group.pages.end(); });
    };
    for (const auto& page : pages) {
        Verify(!page->IsDeleted());
        if (isIn(held, page) || isIn(added, page)) {
            continue;
        }
        const VObj::CPtr<IDocumentPages> collection(&page->GetDocument().GetPages());
        auto group = std::ranges::find(added, collection, &CHeldPages::collection);
        if (group == added.end()) {
            group = added.insert(added.end(), {collection, {}});
        }
        group->pages.push_back(page);
    }
    // When one document refuses, the others get their locks back.
    std::size_t lockedCount = 0;
    VObj::CRollback unlocking([&] {
        for (std::size_t i = 0; i < lockedCount; ++i) {
            VObj::WarnAndContinue([&] { added[i].collection->LockAndUnlockPages({}, added[i].pages); });
        }
    });
    // The count grows after a call that succeeded. If the third of three documents refuses, it is
    // 2, and groups 0 and 1 are unlocked.
    for (; lockedCount < added.size(); ++lockedCount) {
        added[lockedCount].collection->LockAndUnlockPages(added[lockedCount].pages, {});
    }
    // This can still throw, so the rollback is committed after it.
    held.insert(held.end(), added.begin(), added.end());
    unlocking.Commit();
}

}  // namespace Kavari
