#pragma once

#include <Kavari/IDocumentPage.h>

#include <list>
#include <unordered_map>

namespace Kavari {

/// The previews of the pages that were looked at last.
class CPreviewCache {
public:
    explicit CPreviewCache(std::size_t maximumCount) noexcept : capacity(maximumCount) {}
    CPreviewCache(const CPreviewCache&) = delete;
    CPreviewCache& operator=(const CPreviewCache&) = delete;

    /// Nothing for a page without one.
    VObj::COptional<CPagePreview> Get(CPageId page);
    /// Replaces the page's preview. When the cache is full, the one goes that was not asked for longest.
    void Put(CPageId page, CPagePreview preview);
    /// Answers whether there was one.
    bool Remove(CPageId page);

private:
    struct CEntry {
        CPageId page;
        CPagePreview preview;
    };

    const std::size_t capacity;
    /// The one used last stands in front.
    std::list<CEntry> entries;
    std::unordered_map<uint32_t, std::list<CEntry>::iterator> places;
};

}  // namespace Kavari
