#pragma once

#include "Document/Page/PageCreateData.h"
#include "Document/Pages/PageArrays.h"

namespace Kavari {

class CBatch;

/// Makes pages that follow each other in a document, also when others work on it between them. The numbers for all are
/// made free at once; those that are not used in the end are given back.
class CBatchPageCreator {
public:
    /// At the end, until something else is said.
    explicit CBatchPageCreator(CBatch& pagesDocument) : document(pagesDocument) {}
    CBatchPageCreator(const CBatchPageCreator&) = delete;
    CBatchPageCreator& operator=(const CBatchPageCreator&) = delete;
    ~CBatchPageCreator();

    /// Null, or a page that is deleted by then, for the end.
    void SetInsertBefore(const IDocumentPage* page);
    void SetInsertAt(int32_t number) noexcept { firstNumber = number; }
    /// How many pages are still to come.
    void ExpectPages(int32_t count) noexcept { expectedCount = count; }

    /// Called under the document's lock.
    VObj::CPtr<CBatchPage> CreatePage(const CPageCreateData& data);

private:
    CBatch& document;
    VObj::CPtr<const IDocumentPage> nextPage;
    VObj::COptional<int32_t> firstNumber;
    int32_t expectedCount = 1;
    /// The last ones are not deleted.
    CBatchPagesArray created;
    /// The pages that had to make room, and how much of it is left.
    CBatchPagesArray moved;
    int32_t freeNumbers = 0;

    VObj::COptional<int32_t> FindPlace();
    void Reserve(int32_t number);
    void GiveNumbersBack();
};

}  // namespace Kavari
