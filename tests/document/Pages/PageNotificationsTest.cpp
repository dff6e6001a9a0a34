#include "Document/Pages/PageNotifications.h"

#include "Document/Page/BatchPage.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/PageTexts.h"
#include "support/PagesOwner.h"
#include "support/Warnings.h"

namespace {

using namespace Kavari;
using testing::ElementsAre;
using testing::IsEmpty;
using Change = TDocumentPageChange;

class PageNotifications : public testing::Test {
protected:
    /// Writes down what it hears: "added 1 2".
    struct CListener final : IDocumentPagesNotification {
        void OnPagesRemoved(const CDocumentPagesArray& pages) override { Add("removed", pages); }
        void OnPagesAdded(const CDocumentPagesArray& pages) override { Add("added", pages); }
        void OnPagesChanged(const CDocumentPagesArray& pages) override { Add("changed", pages); }

        void Add(std::string notice, const CDocumentPagesArray& pages) {
            std::set<CPageId> ids;
            for (const auto& page : pages) {
                EXPECT_TRUE(ids.insert(page->GetId()).second);
                EXPECT_FALSE(page->GetChanges().IsEmpty());
            }
            for (const CPageId id : ids) {
                notice += " " + std::to_string(id.value);
            }
            heard.push_back(notice);
            std::exchange(reaction, [] {})();
        }

        std::vector<std::string> heard;
        /// To the next notice only.
        std::function<void()> reaction = [] {};
    };

    Tests::CPagesOwner owner;
    std::optional<CPageNotifications> notifications{std::in_place};
    CListener listener;
    VObj::CPtr<CBatchPage> first = MakePage(1);
    VObj::CPtr<CBatchPage> second = MakePage(2);

    void SetUp() override {
        owner.onChanged = [this](CBatchPage& page, CPageChanges) { notifications->OnChanged(page); };
        notifications->AddListener(listener, 0);
    }
    VObj::CPtr<CBatchPage> MakePage(uint32_t id) {
        const auto unused = VObj::Make<CBatchPageFileDataStorage>(u"", CPageId{id}, 0, nullptr);
        return VObj::Make<CBatchPage>(owner, CBatchPageAttributes(CPageId{id}), unused);
    }
    void Remove(CBatchPage& page) {
        page.Detach();
        notifications->OnRemoved(page);
    }
    std::vector<std::string> Flush() {
        notifications->Flush();
        return std::exchange(listener.heard, {});
    }
};

TEST_F(PageNotifications, TellOnceOfEachPage) {
    const auto third = MakePage(3);
    for (const auto& page : {first, second, third}) {
        notifications->OnAdded(*page);
    }
    first->NotifyChanged({Change::Attributes});
    first->NotifyChanged({Change::Attributes});
    third->NotifyChanged({Change::Lock});
    Remove(*second);
    EXPECT_THAT(Flush(), ElementsAre("removed 2", "added 1 3", "changed 1 3"));
    EXPECT_TRUE(first->GetChanges().IsEmpty());
    EXPECT_THAT(Flush(), IsEmpty());
}

TEST_F(PageNotifications, CanBeHeldBack) {
    CPageNotificationsHold hold(*notifications);
    hold.Acquire();
    first->NotifyChanged({Change::Number});
    EXPECT_THAT(Flush(), IsEmpty());
    hold.Release();
    EXPECT_THAT(Flush(), ElementsAre("changed 1"));
}

TEST_F(PageNotifications, LoseNothingWhenAListenerThrows) {
    notifications->OnAdded(*first);
    second->NotifyChanged({Change::Number});
    listener.reaction = [] { VObj::GenerateInternalError(); };
    EXPECT_INTERNAL_ERROR(Flush());
    EXPECT_THAT(Flush(), ElementsAre("added 1", "changed 2"));
}

/// What a listener throws is a warning: the edit is made all the same, and the page comes free.
TEST_F(PageNotifications, NeverSpoilAnEdit) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder.Path());
    const auto page = Tests::AddPage(*document);
    document->GetPages().AddListener(listener, 0);
    const Tests::CWarnings warnings;
    Tests::LockPages({page});
    listener.reaction = [] { throw std::runtime_error("host"); };
    page->SetLabel(u"new");
    Tests::AddBlock(*page, 1);
    listener.reaction = [] { throw std::runtime_error("host"); };
    Tests::UnlockPages({page});
    EXPECT_FALSE(page->IsLocked());
    EXPECT_EQ(page->GetLabel(), u"new");
    EXPECT_THAT(warnings.texts, ElementsAre("host", "host"));
}

TEST_F(PageNotifications, ListenersMayGivePagesBack) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder.Path());
    const auto held = Tests::AddPage(*document);
    const auto next = Tests::AddPage(*document);
    CBatchPagesLock lock(*held);
    document->GetPages().AddListener(listener, 0);
    listener.reaction = [&] { lock.ReleasePages({held}); };
    lock.AddPages({next});
    EXPECT_FALSE(lock.Contains(*held));
    lock.Release();
    EXPECT_FALSE(next->IsLocked());
}

TEST_F(PageNotifications, ListenersMayChangeThings) {
    CListener other;
    notifications->AddListener(other, -1);
    first->NotifyChanged({Change::Attributes});
    listener.reaction = [&] {
        notifications->RemoveListener(other);
        first->NotifyChanged({Change::Lock});
        Remove(*second);
    };
    EXPECT_THAT(Flush(), ElementsAre("changed 1"));
    EXPECT_THAT(other.heard, IsEmpty());
    EXPECT_TRUE(first->GetChanges().Has(Change::Lock));
    EXPECT_THAT(Flush(), ElementsAre("removed 2", "changed 1"));

    first->NotifyChanged({Change::Attributes});
    listener.reaction = [&] { notifications.reset(); };
    notifications->Flush();
    EXPECT_THAT(listener.heard, ElementsAre("changed 1"));
}

TEST_F(PageNotifications, ComeWhenTheDocumentIsInOrder) {
    const Tests::CTestFolder folder;
    const auto document = Tests::CreateDocument(folder.Path());
    document->GetPages().AddListener(listener, 0);
    const auto page = Tests::AddPage(*document);
    EXPECT_THAT(std::exchange(listener.heard, {}), ElementsAre("added 0", "changed 0"));
    {
        CBatchLock lock(*document);
        const auto shortLived = Tests::AddPage(*document);
        document->GetPages().DeletePages({shortLived});
        document->GetPages().RenumberPages({{page, 5}});
        document->GetPages().RenumberPages({{page, 7}});
        EXPECT_THAT(listener.heard, IsEmpty());
        lock.Unlock();
    }
    EXPECT_THAT(listener.heard, ElementsAre("removed 1", "changed 0"));
    listener.reaction = [&] { document->Close(); };
    document->GetPages().DeletePages({page});
    EXPECT_FALSE(document->IsOpen());
}

}  // namespace
