#pragma once

#include <Kavari/PageIds.h>

#include <set>

namespace TextLayout {

class IDocumentGlobalData;
class IPageData;

/// A document whose pages are worked on one after the other: they are supplied, read, written back and released, so
/// that only those in work are loaded. A page may be supplied again after its release, but never twice at once.
class IDocumentSupplier : public virtual VObj::IObject {
public:
    virtual bool IsReadOnly() const = 0;
    /// An internal error when it is read only.
    virtual VObj::CPtr<IDocumentGlobalData> GetGlobalDataForWrite() = 0;
    virtual VObj::CPtr<IDocumentGlobalData> GetGlobalData() = 0;

    /// Every page of the document, in the order of their numbers.
    virtual VObj::CArray<Kavari::CPageId> GetAllPageIds() = 0;
    /// Those that can be supplied.
    virtual std::set<Kavari::CPageId> GetPageIds() = 0;

    virtual void SupplyPage(Kavari::CPageId id) = 0;
    /// The page must be supplied.
    virtual VObj::CPtr<IPageData> GetSuppliedPageData(Kavari::CPageId id) = 0;
    /// For any page of the document.
    virtual VObj::CPtr<IPageData> GetPageData(Kavari::CPageId id) = 0;
    /// Stores in the document what was changed on the supplied page.
    virtual void WriteBackPage(Kavari::CPageId id) = 0;
    /// Names the styles that have no name and stores them. New ones are committed before the first page that uses them
    /// is written back, and changes come last once more, also in a cancelled run.
    virtual void CommitGlobalData() = 0;
    virtual void ReleasePage(Kavari::CPageId id) = 0;
};

}  // namespace TextLayout
