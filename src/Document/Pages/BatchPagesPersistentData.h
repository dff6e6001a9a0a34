#pragma once

#include "Document/Page/BatchPage.h"
#include "Foundation/Serialization/ChangeTree.h"
#include "Foundation/Serialization/FastSerializeHelper.h"

namespace Kavari {

class CBatchPages;

/// The records of a document's pages in its header, each in a slot that can be rewritten in place, so that a change
/// costs the same however many pages there are. A part of the collection, which says what has changed and is told, on
/// reading, what others have added, changed and removed. All is done under the document's lock.
class CBatchPagesPersistentData {
public:
    explicit CBatchPagesPersistentData(CBatchPages& pageCollection) noexcept : collection(pageCollection) {}
    CBatchPagesPersistentData(const CBatchPagesPersistentData&) = delete;
    CBatchPagesPersistentData& operator=(const CBatchPagesPersistentData&) = delete;

    void AddPage(CBatchPage& page);
    void RemovePage(CBatchPage& page);
    void MarkPageChanged(const CBatchPage& page);
    /// No page must be left.
    void Reset();

    void Serialize(VObj::CArchive& archive, int32_t documentVersion);
    /// See `CBatchLocks`.
    void ForgetFile();

private:
    CBatchPages& collection;
    CFastSerializeHelper record;
    CChangeTree slots{32, 16, 16};
};

}  // namespace Kavari
