#pragma once

#include "Document/Batch/BatchLock.h"
#include "Document/Page/PageCreateData.h"
#include "Document/Pages/BatchPages.h"
#include "support/DocumentOptions.h"

#include <VObj/Files/FileSystem.h>

namespace Tests {

/// A closed document, which asks nobody. One that is to be in memory is for one user.
inline VObj::CPtr<Kavari::CBatch> MakeDocument(VObj::CUnicodeStringView folder = {}) {
    using Flag = Kavari::TDocumentSettingsFlag;
    ResetDefaultDocumentOptions();
    auto document = VObj::Make<Kavari::CBatch>();
    VObj::CEnumSet<Flag> flags{Flag::NoUserInteraction};
    document->SetSettingsFlags(flags.Set(Flag::SingleUser, VObj::FileSystem::IsVirtualObject(folder)));
    return document;
}

inline VObj::CPtr<Kavari::CBatch> CreateDocument(VObj::CUnicodeStringView folder) {
    auto document = MakeDocument(folder);
    document->Create(folder);
    return document;
}

inline VObj::CPtr<Kavari::CBatch> OpenDocument(VObj::CUnicodeStringView folder) {
    auto document = MakeDocument(folder);
    document->Open(folder);
    return document;
}

/// Adds a page at the end. It has no picture, but is known to be of 1000 x 800 points.
inline VObj::CPtr<Kavari::CBatchPage> AddPage(Kavari::CBatch& document, VObj::CUnicodeStringView name = u"scan.tif") {
    Kavari::CPageCreateData data;
    data.creationKind = Kavari::TPageCreationKind::File;
    data.sourceName = name;
    data.preparedImage.facts.format = Kavari::CBatchPageImageFormat{.size = {1000, 800}, .resolution = 300};
    Kavari::CBatchLock lock(document);
    auto page = document.Pages().CreatePage({}, data);
    lock.Unlock();
    return page;
}

// Page locks, one call at a time.

inline void LockPages(const Kavari::CBatchPagesArray& pages) {
    pages.front()->GetDocument().GetPages().LockAndUnlockPages(Kavari::MakeDocumentPagesArray(pages), {});
}
inline void UnlockPages(const Kavari::CBatchPagesArray& pages) {
    pages.front()->GetDocument().GetPages().LockAndUnlockPages({}, Kavari::MakeDocumentPagesArray(pages));
}

/// Edits a page under its lock.
inline void SetLabel(VObj::CPtr<Kavari::CBatchPage> page, VObj::CUnicodeStringView label) {
    LockPages({page});
    page->SetLabel(label);
    UnlockPages({page});
}

/// The labels of all pages by their numbers, "1:first 3:third".
inline std::string LabelsOf(Kavari::CBatch& document) {
    auto pages = document.Pages().GetPages();
    Kavari::SortPagesByNumber(pages);
    std::string text;
    for (const auto& page : pages) {
        text += (text.empty() ? "" : " ") + std::to_string(page->GetIndex()) + ":" + VObj::ToUtf8(page->GetLabel());
    }
    return text;
}

}  // namespace Tests
