#pragma once

#include <Kavari/Array.h>
#include <Kavari/IDocumentPage.h>

namespace Kavari {

using CDocumentPagesArray = VObj::CArray<VObj::CPtr<IDocumentPage>>;

/// Hears of the changes in a document's pages, also of those that others make. The notices come when the
/// document is in order: for each kind of change one, with all its pages. What a listener throws is a warning.
class IDocumentPagesNotification {
public:
    /// The pages are deleted; all one can ask them is what they say of themselves.
    virtual void OnPagesRemoved(const CDocumentPagesArray& pages) = 0;
    virtual void OnPagesAdded(const CDocumentPagesArray& pages) = 0;
    /// `IDocumentPage::GetChanges` tells what has changed.
    virtual void OnPagesChanged(const CDocumentPagesArray& pages) = 0;

protected:
    ~IDocumentPagesNotification() = default;
};

/// A page and the number it is to have.
struct CPageNewNumber {
    VObj::CPtr<IDocumentPage> page;
    int32_t number = 0;
};

/// The pages of a document, in the order in which they were made. The order that users see is that of their
/// numbers, which are unique, go from 1 to 99999999 and may have gaps.
///
/// Every operation checks all pages first: one that fails has changed nothing. Deleted pages raise
/// ERR_KV_SOME_PAGES_ARE_DELETED, pages that somebody else holds ERR_KV_SOME_PAGES_ARE_LOCKED; pages of another
/// document are internal errors.
class IDocumentPages : public IArray<IDocumentPage> {
public:
    /// Takes a lock on each page of the first list and gives one on each of the second back. Locks count: a
    /// page stays locked until each was given back, and is stored then. When that fails, this raises; the page
    /// stays locked, with its data in memory, and the next call tries again.
    virtual void LockAndUnlockPages(const CDocumentPagesArray& toLock, const CDocumentPagesArray& toUnlock) = 0;

    virtual CDocumentPagesArray GetAllPages() const = 0;
    /// Null when no page has the number.
    virtual VObj::CPtr<IDocumentPage> FindPage(int32_t number) const = 0;
    /// Locked pages are refused, also those that the caller holds; deleted ones are passed over.
    virtual void DeletePages(const CDocumentPagesArray& pages) = 0;

    /// A number outside the range raises ERR_KV_INVALID_NEW_PAGE_NUMBER. Two pages with the same number, also
    /// one that is not in the list, raise ERR_KV_CANT_RENUMBER_PAGES.
    virtual void RenumberPages(const VObj::CArray<CPageNewNumber>& numbers) = 0;
    /// Moves the pages, in their order, behind the other one, or to the front when that is null. Pages in the
    /// way get higher numbers.
    virtual void MovePages(const CDocumentPagesArray& pages, const IDocumentPage* behind) = 0;
    /// Closes all gaps: the numbers go from 1 to the count of pages.
    virtual void RenumberSequentially() = 0;
    /// Makes `count` numbers free from the first one on, by moving the pages in the way up.
    virtual void ReserveNumbers(int32_t first, int32_t count) = 0;

    // These lock the pages for themselves.

    virtual void ClearPagesErrors(const CDocumentPagesArray& pages) = 0;
    virtual void SetPagesMarkEvent(const CDocumentPagesArray& pages, bool isMarked) = 0;
    virtual void SetPagesExportEvent(const CDocumentPagesArray& pages, bool isExported) = 0;

    /// Listeners are called from the highest priority to the lowest, equal ones in the order added. They are
    /// not owned. Adding one twice is an internal error.
    virtual void AddListener(IDocumentPagesNotification& listener, int32_t priority) = 0;
    /// Does nothing for a listener that is not there.
    virtual void RemoveListener(IDocumentPagesNotification& listener) = 0;
};

}  // namespace Kavari
