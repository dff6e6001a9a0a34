#pragma once

#include "Document/Pages/PageArrays.h"

namespace Kavari {

/// Locks on pages of one document, for a scope. A page may be locked more than once. Failures to release at the end are
/// warnings: the releases stay owed.
class CBatchPagesLock {
public:
    CBatchPagesLock() = default;
    explicit CBatchPagesLock(CBatchPage& page);
    explicit CBatchPagesLock(const CBatchPagesArray& pages) { AddPages(pages); }
    CBatchPagesLock(const CBatchPagesLock&) = delete;
    CBatchPagesLock& operator=(const CBatchPagesLock&) = delete;
    ~CBatchPagesLock();

    /// Locks all of them or, when it raises, none. Errors are those of `IDocumentPages`.
    void AddPages(const CBatchPagesArray& pages);
    /// Gives one lock on each page back. Pages that this scope does not hold are left alone.
    void ReleasePages(const CBatchPagesArray& pages);
    /// Gives all locks back.
    void Release();
    bool Contains(const CBatchPage& page) const;

private:
    VObj::CPtr<IDocumentPages> collection;
    /// In the order of addresses, one for each lock.
    CBatchPagesArray held;
};

/// Locks on pages as hosts see them, of any documents, for a scope. A page is locked once.
class CDocumentPageLock {
public:
    explicit CDocumentPageLock(VObj::CPtr<IDocumentPage> page) { AddPages({std::move(page)}); }
    explicit CDocumentPageLock(const CDocumentPagesArray& pages) { AddPages(pages); }
    CDocumentPageLock(const CDocumentPageLock&) = delete;
    CDocumentPageLock& operator=(const CDocumentPageLock&) = delete;
    ~CDocumentPageLock();

    /// One call for each document. Pages of this call are held only when all could be locked. A null or deleted page is
    /// an internal error.
    void AddPages(const CDocumentPagesArray& pages);

private:
    struct CHeldPages {
        VObj::CPtr<IDocumentPages> collection;
        CDocumentPagesArray pages;
    };
    VObj::CArray<CHeldPages> held;
};

}  // namespace Kavari
