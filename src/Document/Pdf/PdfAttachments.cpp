/// The stored form:
///
///     version            3
///     added by user      the count, then each as an object
///     examined pages     page ids; before version 2 a count of 32-bit words in which page n is bit n
///     examined sources   ids; from version 1 on

#include "Document/Pdf/PdfAttachments.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Pages/BatchPages.h"

#include <bit>

namespace Kavari {

using VObj::Verify;

namespace {

void LoadPageBits(VObj::CArchive& archive, std::set<CPageId>& pages) {
    uint32_t firstPage = 0;
    for (uint32_t word : archive.Load<VObj::CArray<uint32_t>>()) {
        for (; word != 0; word &= word - 1) {
            pages.insert({firstPage + static_cast<uint32_t>(std::countr_zero(word))});
        }
        firstPage += 32;
    }
}

template <class T>
void SerializeSet(VObj::CArchive& archive, std::set<T>& values) {
    VObj::CArray<T> list(values.begin(), values.end());
    archive.Serialize(list);
    if (archive.IsLoading()) {
        values = std::set<T>(list.begin(), list.end());
    }
}

}  // namespace

// What hosts see

template <class Self, class Visit>
bool CPdfAttachments::VisitLists(Self& self, Visit&& visit) {
    return std::ranges::any_of(self.sourceOrder, [&](const VObj::CGuid& id) {
        const auto source = self.sources.find(id);
        return source != self.sources.end() &&
               (visit(source->second.attachments) ||
                std::ranges::any_of(source->second.pages, [&](auto& page) { return visit(page.second); }));
    });
}

int32_t CPdfAttachments::GetExtractedCount() const {
    std::size_t count = 0;
    VisitLists(*this, [&](const CPdfAttachmentsList& list) {
        count += list.size();
        return false;
    });
    return static_cast<int32_t>(count);
}

int32_t CPdfAttachments::GetCount() const {
    return GetExtractedCount() + static_cast<int32_t>(addedByUser.size());
}

const IPdfAttachment* CPdfAttachments::GetAt(int32_t index) const {
    Verify(index >= 0 && index < GetCount());
    auto rest = static_cast<std::size_t>(index);
    const IPdfAttachment* found = nullptr;
    VisitLists(*this, [&](const CPdfAttachmentsList& list) {
        found = rest < list.size() ? list[rest].Get() : nullptr;
        rest -= found == nullptr ? list.size() : 0;
        return found != nullptr;
    });
    return found != nullptr ? found : addedByUser[rest].Get();
}

void CPdfAttachments::AddUserAttachment(VObj::CUnicodeStringView path, VObj::CUnicodeStringView name,
                                        VObj::CUnicodeStringView description) {
    auto attachment = VObj::Make<CPdfAttachmentAddedByUser>(path, name, description);
    CBatchLock lock(document);
    addedByUser.push_back(std::move(attachment));
    lock.Unlock();
}

void CPdfAttachments::RemoveAll() {
    CBatchLock lock(document);
    addedByUser.clear();
    examinedPages.clear();
    examinedSources.clear();
    sources.clear();
    lock.Unlock();
}

void CPdfAttachments::RemoveAt(int32_t index) {
    const VObj::CPtr<const IPdfAttachment> removed(GetAt(index));
    CBatchLock lock(document);
    const bool isExtracted =
        VisitLists(*this, [&](CPdfAttachmentsList& list) { return std::erase(list, removed) > 0; });
    if (!isExtracted) {
        std::erase_if(addedByUser, [&](const auto& attachment) { return attachment.Get() == removed.Get(); });
    }
    lock.Unlock();
}

CPdfAttachmentsList CPdfAttachments::GetUserAttachments() const {
    return {addedByUser.begin(), addedByUser.end()};
}

const CPdfAttachments::CSource* CPdfAttachments::FindSource(const IDocumentPage& page) const {
    document.Pages().CheckOwnPage(page);
    const auto source = sources.find(dynamic_cast<const CBatchPage&>(page).GetAttributes().sourceImage.id);
    return source != sources.end() ? &source->second : nullptr;
}

CPdfAttachmentsList CPdfAttachments::GetSourceAttachments(const IDocumentPage& page) const {
    const CSource* const source = FindSource(page);
    return source != nullptr ? source->attachments : CPdfAttachmentsList();
}

CPdfAttachmentsList CPdfAttachments::GetPageAttachments(const IDocumentPage& page) const {
    const CSource* const source = FindSource(page);
    const auto list = source != nullptr ? source->pages.find(page.GetId()) : decltype(source->pages.end())();
    return source != nullptr && list != source->pages.end() ? list->second : CPdfAttachmentsList();
}

// What is read from the PDF files

void CPdfAttachments::Synchronize(const VObj::CPtr<IProcessingCallback>& callback) {
    if (examinedPages.empty() && examinedSources.empty()) {
        sources.clear();
        return;
    }
    const auto holder = VObj::Make<CPdfDocumentHolder>();
    std::set<VObj::CGuid> wanted;
    VObj::CArray<VObj::CGuid> order;
    CBatchPagesArray pages = document.Pages().GetPages();
    SortPagesByNumber(pages);
    for (const auto& page : pages) {
        const CBatchPageSourceImageRef& reference = page->GetAttributes().sourceImage;
        const bool isPageWanted = examinedPages.contains(page->GetId());
        const bool isWanted = isPageWanted || examinedSources.contains(reference.id);
        if (!isWanted || reference.IsEmpty()) {
            continue;
        }
        if (wanted.insert(reference.id).second) {
            order.push_back(reference.id);
        }
        const CPdfAttachmentPlace place{.path = page->GetSourceImagePath(), .password = reference.password};
        auto known = sources.find(reference.id);
        if (known != sources.end() && known->second.path != place.path) {
            sources.erase(known);
            known = sources.end();
        }
        if (known != sources.end() && (!isPageWanted || known->second.pages.contains(page->GetId()))) {
            continue;
        }
        const bool isOpen = holder->OpenWithPassword(place.path, place.password, callback, page->GetErrorTranslator());
        const auto extract = [&](int32_t index) {
            CPdfAttachmentPlace from = place;
            from.page = index;
            const bool isThere = isOpen && index < holder->GetDocument()->GetPageCount();
            return isThere ? ExtractPdfAttachments(*holder->GetDocument(), from) : CPdfAttachmentsList();
        };
        if (known == sources.end()) {
            sources[reference.id] = {.path = place.path, .attachments = extract(-1), .pages = {}};
        }
        if (isPageWanted) {
            sources[reference.id].pages[page->GetId()] = extract(reference.pageIndex);
        }
    }
    sourceOrder = std::move(order);
    std::erase_if(sources, [&](const auto& source) { return !wanted.contains(source.first); });
    for (auto& [id, source] : sources) {  // another session may have deleted pages
        std::erase_if(source.pages, [&](const auto& page) { return !examinedPages.contains(page.first); });
    }
}

void CPdfAttachments::ExtractPageAttachments(const CBatchPage& page) {
    examinedPages.insert(page.GetId());
    examinedSources.insert(page.GetAttributes().sourceImage.id);
}

void CPdfAttachments::OnPagesRemoved(const std::set<CPageId>& pages) {
    std::erase_if(examinedPages, [&](CPageId page) { return pages.contains(page); });
    for (auto& [id, source] : sources) {
        std::erase_if(source.pages, [&](const auto& page) { return pages.contains(page.first); });
    }
    if (!examinedSources.empty()) {
        std::set<VObj::CGuid> used;
        for (const auto& page : document.Pages().GetPages()) {
            if (!pages.contains(page->GetId())) {
                used.insert(page->GetAttributes().sourceImage.id);
            }
        }
        std::erase_if(examinedSources, [&](const VObj::CGuid& id) { return !used.contains(id); });
        std::erase_if(sources, [&](const auto& source) { return !used.contains(source.first); });
    }
}

void CPdfAttachments::ChangeIds(const std::map<CPageId, CPageId>& newIds) {
    std::set<CPageId> changed;
    for (const CPageId page : examinedPages) {
        const auto newId = newIds.find(page);
        changed.insert(newId != newIds.end() ? newId->second : page);
    }
    examinedPages = std::move(changed);
    sources.clear();
}

void CPdfAttachments::CopyFrom(const CPdfAttachments& other) {
    addedByUser = other.addedByUser;
    examinedPages = other.examinedPages;
    examinedSources = other.examinedSources;
    sources.clear();  // this document has files of its own
}

void CPdfAttachments::Serialize(VObj::CArchive& archive) {
    const int32_t version = archive.SerializeVersion(3);
    CUserAttachments attachments = addedByUser;
    archive.Serialize(attachments);
    // No attachment is missing from the list.
    archive.Check(std::ranges::all_of(attachments, [](const auto& attachment) { return attachment != nullptr; }));
    std::set<CPageId> pages = examinedPages;
    std::set<VObj::CGuid> ids = examinedSources;
    if (version >= 2) {
        SerializeSet(archive, pages);
    } else {
        pages.clear();
        LoadPageBits(archive, pages);
    }
    if (version >= 1) {
        SerializeSet(archive, ids);
    } else {
        ids.clear();
    }
    if (archive.IsLoading()) {
        // Hosts may hold what is there already, wherever it stands by now.
        for (auto& attachment : attachments) {
            const auto isSame = [&](const auto& known) { return known && known->IsEqual(*attachment); };
            if (const auto known = std::ranges::find_if(addedByUser, isSame); known != addedByUser.end()) {
                attachment = std::move(*known);
            }
        }
        addedByUser = std::move(attachments);
        examinedPages = std::move(pages);
        examinedSources = std::move(ids);
    }
}

}  // namespace Kavari
