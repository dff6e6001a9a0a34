#include "Document/Pdf/PdfFontNames.h"

#include <algorithm>

namespace Kavari {

VObj::CArray<VObj::CUnicodeString> CPdfFontNamesHolder::GetNames() const {
    VObj::CArray<VObj::CUnicodeString> all;
    std::ranges::transform(names, std::back_inserter(all), [](const auto& font) { return font.first; });
    return all;
}

void CPdfFontNamesHolder::AddPageFontNames(CPageId page, const VObj::CArray<VObj::CUnicodeString>& fonts) {
    for (const VObj::CUnicodeString& font : fonts) {
        VObj::CArray<CPageId>& pages = names[font];
        if (pages.empty() || pages.back() != page) {
            pages.push_back(page);
        }
    }
}

void CPdfFontNamesHolder::RemovePages(const std::set<CPageId>& removedPages) {
    for (auto& [name, pages] : names) {
        std::erase_if(pages, [&](CPageId page) { return removedPages.contains(page); });
    }
    std::erase_if(names, [](const auto& font) { return font.second.empty(); });
}

void CPdfFontNamesHolder::ChangeIds(const std::map<CPageId, CPageId>& newIds) {
    for (auto& [name, pages] : names) {
        for (CPageId& page : pages) {
            const auto newId = newIds.find(page);
            page = newId != newIds.end() ? newId->second : page;
        }
    }
}

}  // namespace Kavari
