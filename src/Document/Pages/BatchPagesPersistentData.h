#pragma once

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageArrays.h"
#include "Foundation/Serialization/ChangeTree.h"
#include "Foundation/Serialization/FastSerializeHelper.h"

#include <set>
#include <unordered_map>

namespace Kavari {

class CBatchPages;

/// The records of a document's pages in its header, each in a slot that can be rewritten in place, so that a change
/// costs the same however many pages there are. A part of the collection, which says what has changed and is told, on
/// reading, what others have added, changed and removed.
class CBatchPagesPersistentData {
public:
    explicit CBatchPagesPersistentData(CBatchPages& pageCollection) noexcept : collection(pageCollection) {}
    CBatchPagesPersistentData(const CBatchPagesPersistentData&) = delete;
    CBatchPagesPersistentData& operator=(const CBatchPagesPersistentData&) = delete;

    void AddPage(CBatchPage& page);
    void RemovePage(const CBatchPage& page);
    void MarkPageChanged(const CBatchPage& page);
    /// Starts anew with these pages: the header is read or written as a whole next time.
    void Restart(const CBatchPagesArray& pages);

    void Store(VObj::CArchive& archive);

    /// What the header has that the collection has not.
    struct CDifference {
        struct CRecord {
            VObj::CPtr<CBatchPage> page;
            CBatchPageAttributes attributes;
        };
        CBatchPagesArray added;
        CBatchPagesArray removed;
        /// None of these is held.
        VObj::CArray<CRecord> changed;
    };
    /// The collection has to make the difference good.
    CDifference Load(VObj::CArchive& archive, int32_t documentVersion);
    int32_t GetPageCount() const noexcept { return static_cast<int32_t>(places.size()); }

private:
    struct CLoading;

    CBatchPages& collection;
    CFastSerializeHelper record;
    CChangeTree slots{32, 16, 16};
    /// By slot; null in a free one.
    CBatchPagesArray pages;
    std::unordered_map<uint32_t, int> places;
    std::set<int> freeSlots;
    bool isFileKnown = false;

    void Clear();
    void LoadSlot(CLoading& loading, int slot);
    void LoadPage(CLoading& loading, int slot);
    void Occupy(CLoading& loading);
};

}  // namespace Kavari
