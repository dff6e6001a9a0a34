#pragma once

#include "Document/Page/BatchPage.h"
#include "Document/Storage/BatchPageStorageAuxData.h"

#include <VObj/Files/MemoryFile.h>

#include <string>

namespace Tests {

/// An item of any class, whether that is there or not.
inline VObj::CPtr<Kavari::CBufferedObject> MakeItem(Kavari::TDocumentPageDataType type, std::string_view content) {
    auto item = VObj::Make<Kavari::CBufferedObject>();
    VObj::CMemoryFile file(VObj::CBytes(content.begin(), content.end()));
    item->AttachData(file, Kavari::GetPageItem(type).className);
    return item;
}

inline std::string ContentOf(const VObj::CPtr<Kavari::CBufferedObject>& item) {
    return item ? std::string(item->GetData()->begin(), item->GetData()->end()) : "none";
}

// Data of a page that can be restored, whatever classes there are.

/// The page must be held.
inline void SetPageContent(Kavari::CBatchPage& page, std::string_view content) {
    page.SetAuxData(nullptr, MakeItem(Kavari::TDocumentPageDataType::PageObjects, content));
}
inline std::string GetPageContent(Kavari::CBatchPage& page) {
    const auto item = page.GetItemBuffered(Kavari::TDocumentPageDataType::AuxData);
    return item ? ContentOf(VObj::As<Kavari::CBatchPageStorageAuxData>(item->CreateObject())->GetPageAuxData())
                : "none";
}

}  // namespace Tests
