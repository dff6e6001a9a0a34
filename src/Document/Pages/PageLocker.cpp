#include "Document/Pages/PageLocker.h"

#include "Document/Batch/BatchLock.h"
#include "Library/KavariOptions.h"

namespace Kavari {

using VObj::Verify;

namespace {

auto IsPage(const CBatchPage& page) {
    return [&page](const VObj::CPtr<CBatchPage>& entry) { return entry == &page; };
}

bool Has(const CBatchPagesArray& pages, const CBatchPage& page) {
    return std::ranges::any_of(pages, IsPage(page));
}

bool IsHeld(const VObj::CPtr<CBatchPage>& page) {
    return page->IsLockHeld();
}

[[noreturn]] void RaiseLocked() {
    VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_LOCKED, GetKavariOptions()->GetProgramName());
}

}  // namespace

void CPageLocker::LockAndUnlock(CBatchPagesArray toLock, const CBatchPagesArray& toUnlock) {
    if (toLock.empty() && toUnlock.empty() && (owed.empty() || isWorking)) {
        return;
    }
    const VObj::CRollback finishing([this, was = std::exchange(isWorking, true)] { isWorking = was; });
    const CBatchPagesArray owedBefore = owed;
    CReleases releases = CollectReleases(toUnlock, toLock);
    owed.clear();
    // Pages are saved before others have to wait for the document.
    std::exception_ptr failure = TryEach(releases, [](const CRelease& release) {
        if (release.isLast) {
            release.page->Save();
        }
    });

    CBatchLock lock;
    if (std::ranges::any_of(releases, &CRelease::isLast) || !std::ranges::all_of(toLock, IsHeld)) {
        VObj::CRollback owing([&] { std::ranges::for_each(releases, [this](const auto& release) { Owe(release); }); });
        lock.Lock(document);
        owing.Commit();
    }
    VObj::CRollback refusing([&] {
        owed = owedBefore;
        std::erase_if(owed, std::not_fn(IsHeld));  // lost just now
    });
    CheckCanBeLocked(toLock);
    refusing.Commit();
    std::erase_if(releases, [](const CRelease& release) { return !release.page->IsLockHeld(); });  // lost just now

    std::ranges::for_each(toLock, [this](const auto& page) { AddLock(*page); });
    VObj::CRollback unlocking(
        [&] { std::ranges::for_each(toLock, [this](const auto& page) { TakeBackLock(*page); }); });
    const std::exception_ptr laterFailure =
        TryEach(releases, [this](const CRelease& release) { ReleaseLocks(*release.page, release.count); });
    failure = failure ? failure : laterFailure;
    if (failure) {
        std::rethrow_exception(failure);  // what was released is stored at the end of the scope
    }
    if (std::ranges::any_of(toUnlock, [this](const auto& page) { return !page->IsDeleted() && Has(lost, *page); })) {
        RaiseLocked();  // and what was done to them is lost
    }
    if (lock.IsHeld()) {
        lock.Unlock();
    }
    unlocking.Commit();
}

/// Does a step of each release. One that fails stays owed. Answers the first failure that the caller has to hear of.
std::exception_ptr CPageLocker::TryEach(CReleases& releases, const std::function<void(const CRelease&)>& step) {
    std::exception_ptr failure;
    std::erase_if(releases, [&](const CRelease& release) {
        try {
            step(release);
            return false;
        } catch (...) {
            failure = release.isAskedFor && !failure ? std::current_exception() : failure;
            Owe({release.page, release.page->GetLockCount()});
            return true;
        }
    });
    return failure;
}

/// All that is owed and asked for, each page once.
CPageLocker::CReleases CPageLocker::CollectReleases(const CBatchPagesArray& toUnlock, const CBatchPagesArray& toLock) {
    CBatchPagesArray asked = toUnlock;
    std::erase_if(asked, [this](const auto& page) { return page->IsDeleted() || Has(lost, *page); });
    Verify(std::ranges::all_of(asked, [this](const auto& page) { return &page->GetDocument() == &document; }));
    CBatchPagesArray pages = owed;
    std::ranges::copy_if(asked, std::back_inserter(pages), [this](const auto& page) {
        return IsHeldOnPurpose(*page) || !Has(owed, *page);  // or the caller tries again to give back what is owed
    });
    const VObj::CArray<int32_t> counts = SortAndCount(pages);
    SortPagesByIdentity(asked);
    CBatchPagesArray staying = toLock;
    SortPagesByIdentity(staying);
    CReleases releases;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const CBatchPage& page = *pages[i];
        Verify(counts[i] <= page.GetLockCount(), u"A page is unlocked more often than it was locked.");
        const bool isLast = counts[i] == page.GetLockCount() && !IsPageInSet(staying, page);
        releases.push_back({pages[i], counts[i], IsPageInSet(asked, page), isLast});
    }
    return releases;
}

void CPageLocker::Owe(const CRelease& release) {
    if (IsHeld(release.page)) {  // and was not lost while the document was being locked
        owed.insert(owed.end(), static_cast<std::size_t>(release.count), release.page);
    }
}

void CPageLocker::AddLock(CBatchPage& page) {
    if (!page.IsLockHeld()) {
        document.ChangeLocks().AddLock(page.GetId());
        std::erase_if(lost, IsPage(page));
    }
    page.AddLock();
}

/// A lock that nobody else has seen leaves nothing behind.
void CPageLocker::TakeBackLock(CBatchPage& page) {
    page.ReleaseLock(1);
    if (!page.IsLockHeld()) {
        document.ChangeLocks().RemoveLock(page.GetId());
    }
}

void CPageLocker::ReleaseLocks(CBatchPage& page, int32_t count) {
    page.ReleaseLock(count);
    if (!page.IsLockHeld()) {
        document.ChangeLocks().RemoveLock(page.GetId());
        released.emplace_back(&page);
    }
}

void CPageLocker::OnStoreFailed() {
    for (const auto& page : std::exchange(released, {})) {
        if (!page->IsDeleted() && !page->IsLockHeld()) {
            AddLock(*page);
            Owe({page, 1});
        }
    }
}

void CPageLocker::CheckCanBeLocked(const CBatchPagesArray& pages) {
    if (HasDeletedPages(pages)) {
        VObj::GenerateCheck(ERR_KV_SOME_PAGES_ARE_DELETED);
    }
    CheckNotLockedByOthers(pages);
}

void CPageLocker::CheckNotLockedByOthers(const CBatchPagesArray& pages) {
    const auto isLockedByOther = [](const auto& page) { return page->IsLocked() && !page->IsLockHeld(); };
    for (const auto& page : pages) {
        Verify(page->IsDeleted() || &page->GetDocument() == &document);
    }
    if (std::ranges::any_of(pages, isLockedByOther)) {
        document.RemoveStaleLocks();
        if (std::ranges::any_of(pages, isLockedByOther)) {
            RaiseLocked();
        }
    }
}

bool CPageLocker::IsHeldOnPurpose(const CBatchPage& page) const {
    return page.IsLockHeld() && page.GetLockCount() > std::ranges::count_if(owed, IsPage(page));
}

void CPageLocker::ForgetOwed(CBatchPage& page) {
    if (page.IsLockHeld()) {
        document.ChangeLocks().RemoveLock(page.GetId());
        OnLockLost(page);
    }
}

void CPageLocker::OnLockLost(CBatchPage& page) {
    std::erase_if(owed, IsPage(page));
    lost.emplace_back(&page);
    page.DropLocks();
}

}  // namespace Kavari
