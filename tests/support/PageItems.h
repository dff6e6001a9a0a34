#pragma once

#include "Document/Page/BatchPage.h"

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

}  // namespace Tests
