/// The stored form, a table that keeps room for itself (FastSerializeHelper.cpp):
///
///     slots   a tree of slots as wide as the longest (ChangeTree.cpp); in each, as int32 length and so many bytes:
///         is free   bool
///         record    the page's attributes (BatchPageAttributes.cpp); only when it is not free
///
/// Before version 96 there is no length.

#include "Document/Pages/BatchPagesPersistentData.h"

#include "Document/Pages/BatchPages.h"

namespace Kavari {

using VObj::CArchive;
using VObj::Verify;

void CBatchPagesPersistentData::AddPage(CBatchPage& page) {
    if (freeSlots.empty()) {
        freeSlots.insert(slots.Append());
        pages.emplace_back();
    }
    const int slot = *freeSlots.begin();
    Verify(places.try_emplace(page.GetId().value, slot).second);
    freeSlots.erase(freeSlots.begin());
    pages[static_cast<std::size_t>(slot)] = VObj::CPtr<CBatchPage>(&page);
    slots.MarkChanged(slot);
}

void CBatchPagesPersistentData::RemovePage(const CBatchPage& page) {
    const auto place = places.find(page.GetId().value);
    Verify(place != places.end());
    const int slot = place->second;
    places.erase(place);
    pages[static_cast<std::size_t>(slot)] = nullptr;
    freeSlots.insert(slot);
    slots.MarkChanged(slot);
}

void CBatchPagesPersistentData::MarkPageChanged(const CBatchPage& page) {
    const auto place = places.find(page.GetId().value);
    Verify(place != places.end());
    slots.MarkChanged(place->second);
}

void CBatchPagesPersistentData::Restart(const CBatchPagesArray& newPages) {
    record.Reset();
    Clear();
    for (const auto& page : newPages) {
        AddPage(*page);
    }
}

void CBatchPagesPersistentData::Clear() {
    slots.Reset();
    pages.clear();
    places.clear();
    freeSlots.clear();
    isFileKnown = false;
}

void CBatchPagesPersistentData::Store(CArchive& archive) {
    if (slots.IsChanged()) {
        record.MarkChanged();
    }
    record.Serialize(archive, CFastSerializeHelper::EGrowth::Exact, [&](auto content) {
        const bool isMoved = content == CFastSerializeHelper::EContent::Moved;
        VObj::CMemoryFile file;
        slots.Serialize(archive, isMoved, [&](int slot) {
            const auto& page = pages[static_cast<std::size_t>(slot)];
            file.Seek(0);
            CArchive block(file, CArchive::EDirection::Storing);
            block.Store(!page);
            if (page) {
                block.Store(page->GetPersistedAttributes());
            }
            block.Close();
            archive.SerializeCount(static_cast<std::size_t>(file.GetPosition()));
            archive.Write(file.Bytes().data(), static_cast<std::size_t>(file.GetPosition()));
        });
    });
    isFileKnown = true;
}

/// One reading of the header.
struct CBatchPagesPersistentData::CLoading {
    CArchive& archive;
    int32_t documentVersion;
    CDifference difference;
    /// What the slots hold that were read; null for a free one.
    VObj::CArray<std::pair<int, VObj::CPtr<CBatchPage>>> read;
    /// Used for all records, which have much in common.
    CBatchPageAttributes attributes;
};

CBatchPagesPersistentData::CDifference CBatchPagesPersistentData::Load(CArchive& archive, int32_t documentVersion) {
    CLoading loading{archive, documentVersion, {}, {}, {}};
    record.Serialize(archive, CFastSerializeHelper::EGrowth::Exact, [&](auto) {
        if (!isFileKnown) {
            loading.difference.removed = pages;
            Clear();
        }
        slots.Serialize(archive, false, [&](int slot) { LoadSlot(loading, slot); });
        Occupy(loading);
    });
    isFileKnown = true;
    return std::move(loading.difference);
}

void CBatchPagesPersistentData::LoadSlot(CLoading& loading, int slot) {
    CArchive& archive = loading.archive;
    constexpr int32_t firstWithLength = 96;
    if (loading.documentVersion < firstWithLength) {
        LoadPage(loading, slot);
        return;
    }
    const auto length = archive.Load<int32_t>();
    archive.Check(length > 0);
    const int64_t end = archive.Position() + length;
    LoadPage(loading, slot);
    archive.Check(archive.Position() <= end);
    archive.Seek(end);
}

void CBatchPagesPersistentData::LoadPage(CLoading& loading, int slot) {
    auto& [archive, documentVersion, difference, read, attributes] = loading;
    const auto isFree = archive.Load<bool>();
    if (isFree) {
        read.emplace_back(slot, nullptr);
        return;
    }
    archive.Serialize(attributes);
    VObj::CPtr<CBatchPage> page(collection.GetPageById(attributes.pageId));
    if (!page) {
        page = collection.MakePage(attributes);
        difference.added.push_back(page);
    } else if (page->GetPersistedAttributes() != attributes) {
        if (page->IsLockHeld()) {
            slots.MarkChanged(slot);  // what this session makes of the page goes there next time
        } else {
            difference.changed.push_back({page, attributes});
        }
    }
    read.emplace_back(slot, std::move(page));
}

/// Puts the pages into their slots, and finds those that are in none any more.
void CBatchPagesPersistentData::Occupy(CLoading& loading) {
    CBatchPagesArray& removed = loading.difference.removed;
    pages.resize(static_cast<std::size_t>(slots.Count()));
    for (const auto& [slot, page] : loading.read) {
        VObj::CPtr<CBatchPage>& present = pages[static_cast<std::size_t>(slot)];
        if (present) {
            places.erase(present->GetId().value);
            removed.push_back(std::move(present));
        }
        present = page;
    }
    for (const auto& [slot, page] : loading.read) {
        if (page) {
            loading.archive.Check(places.try_emplace(page->GetId().value, slot).second);
            freeSlots.erase(slot);
        } else {
            freeSlots.insert(slot);
        }
    }
    std::erase_if(removed, [this](const auto& page) { return !page || places.contains(page->GetId().value); });
}

}  // namespace Kavari
