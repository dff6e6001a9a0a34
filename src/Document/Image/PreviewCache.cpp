#include "Document/Image/PreviewCache.h"

namespace Kavari {

VObj::COptional<CPagePreview> CPreviewCache::Get(CPageId page) {
    const auto place = places.find(page.value);
    if (place == places.end()) {
        return {};
    }
    entries.splice(entries.begin(), entries, place->second);
    return place->second->preview;
}

void CPreviewCache::Put(CPageId page, CPagePreview preview) {
    Remove(page);
    entries.push_front({page, std::move(preview)});
    places.emplace(page.value, entries.begin());
    if (entries.size() > capacity) {
        Remove(entries.back().page);
    }
}

bool CPreviewCache::Remove(CPageId page) {
    const auto place = places.find(page.value);
    if (place == places.end()) {
        return false;
    }
    entries.erase(place->second);
    places.erase(place);
    return true;
}

}  // namespace Kavari
