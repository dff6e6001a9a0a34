#include "Document/Pages/PageArrays.h"

#include "Document/Page/BatchPage.h"
#include "Document/Pages/BatchPagesArrayImpl.h"
#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/FakePage.h"
#include "support/Files.h"

namespace {

using namespace Kavari;
using testing::ElementsAre;
using Tests::CFakePage;
using CPages = TPagesArray<CFakePage>;

/// Pages whose numbers go down while their addresses go up.
class PageArrays : public testing::Test {
protected:
    CPages pages{VObj::Make<CFakePage>(), VObj::Make<CFakePage>(), VObj::Make<CFakePage>()};
    const VObj::CPtr<CFakePage>& p = pages[0];
    const VObj::CPtr<CFakePage>& q = pages[1];
    const VObj::CPtr<CFakePage>& r = pages[2];

    void SetUp() override {
        SortPagesByIdentity(pages);
        p->number = 3;
        q->number = 2;
        r->number = 1;
    }
};

TEST_F(PageArrays, AreSetsWhenTheyAreWanted) {
    CPages list{q, p, q, q};
    EXPECT_THAT(SortAndCount(list), ElementsAre(1, 3));
    EXPECT_THAT(list, ElementsAre(p, q));
    EXPECT_TRUE(IsPageInSet(list, *q));
    EXPECT_FALSE(IsPageInSet(list, *r));

    list = {r, q, p, q};
    RemovePagesIn(list, {q});
    EXPECT_THAT(list, ElementsAre(p, r));
    SortPagesByNumber(list);
    EXPECT_THAT(list, ElementsAre(r, p));

    q->isDeleted = true;
    list = {r, q, p, q};
    EXPECT_TRUE(HasDeletedPages(list));
    RemoveDeletedPages(list);
    EXPECT_THAT(list, ElementsAre(r, p));
}

TEST_F(PageArrays, OfTheLibraryHoldItsOwnPages) {
    EXPECT_INTERNAL_ERROR(MakeBatchPagesArray({p}));
    EXPECT_INTERNAL_ERROR(MakeBatchPagesArray({nullptr}));
}

TEST_F(PageArrays, CanBeStored) {
    q->id = {7};
    CBatchPagesArrayImpl stored;
    stored.SetPages({q});
    stored.SetPages({p, q});
    EXPECT_EQ(Tests::Stored(stored), Tests::Bytes("03000000 07000000 00000000 07000000"));
    Tests::ExpectSurvivesDamage(stored);
}

TEST_F(PageArrays, FindStoredPagesAgain) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder.Path());
    const CDocumentPagesArray added{Tests::AddPage(*document), Tests::AddPage(*document)};
    CBatchPagesArrayImpl stored;
    stored.SetPages({added[1], added[0], added[1]});
    EXPECT_THAT(stored.GetPages(*document), ElementsAre(added[1], added[0], added[1]));
    document->GetPages().DeletePages({added[0]});
    EXPECT_INTERNAL_ERROR(stored.GetPages(*document));
    document->Close();
}

}  // namespace
