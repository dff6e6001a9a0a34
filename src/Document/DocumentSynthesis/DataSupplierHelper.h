#pragma once

#include "Document/Pages/PageLocks.h"
#include "Document/Read/PageDataImpl.h"

#include <map>
#include <set>

namespace Kavari {

class CBatch;

/// Keeps account of the pages that somebody works on one after the other, so that only those in work are loaded. The
/// pages are held as long as this exists. One thread at a time uses it.
class CDataSupplierHelper {
public:
    /// Raises ERR_KV_SOME_PAGES_ARE_DELETED. Pages that are kept in memory are not unloaded when they are released.
    CDataSupplierHelper(CBatch& suppliedDocument, CBatchPagesArray suppliedPages, bool keepsPagesInMemory);
    CDataSupplierHelper(const CDataSupplierHelper&) = delete;
    CDataSupplierHelper& operator=(const CDataSupplierHelper&) = delete;

    /// Every page of the document, in the order of their numbers.
    VObj::CArray<CPageId> GetAllPageIds() const;
    /// Those that can be supplied.
    const std::set<CPageId>& GetPageIds() const noexcept { return ids; }
    bool KeepsPagesInMemory() const noexcept { return isKept; }

    /// Any page of the document; another id is an internal error. The same object each time.
    VObj::CPtr<CPageDataImpl> GetPageData(CPageId id);
    /// From now on the page's data are those of the page, as far as they are taken, and otherwise new. A page that is
    /// supplied already is an internal error, and so is one of the others in these three.
    void SupplyPage(CPageId id, CPageDataTypes taken, VObj::CPtr<TextLayout::IDocumentGlobalData> documentData);
    VObj::CPtr<CPageDataImpl> GetSuppliedPageData(CPageId id);
    CBatchPageDataTranslator& GetTranslator(CPageId id);
    /// Stores the page and lets go of its data, unless somebody still uses them.
    void ReleasePage(CPageId id);

    CBatchPage& GetPage(CPageId id) const;

private:
    struct CEntry {
        VObj::CPtr<CPageDataImpl> data;
        /// Null unless the page is supplied.
        std::unique_ptr<CBatchPageDataTranslator> translator;
    };

    CBatch& document;
    const bool isKept;
    std::set<CPageId> ids;
    CBatchPagesLock lock;
    std::map<CPageId, CEntry> entries;

    CEntry& FindEntry(CPageId id);
    CEntry& FindSupplied(CPageId id);
};

}  // namespace Kavari
