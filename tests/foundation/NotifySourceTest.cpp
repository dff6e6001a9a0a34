#include "Foundation/Interfaces/GenericNotifySourceImpl.h"
#include "Foundation/Messages.h"
#include "support/Expect.h"

#include <functional>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class CSource final : public CGenericNotifySourceImpl {
public:
    using CGenericNotifySourceImpl::NotifyDestroyed;
    using CGenericNotifySourceImpl::SendGenericAfterChangeNotify;
    using CGenericNotifySourceImpl::SendGenericBeforeChangeNotify;
};

using CLog = std::vector<std::string>;

/// Notes its calls and does what a test wants on the next one.
class CSink final : public IGenericNotifySink {
public:
    CSink(CLog& usedLog, std::string usedName) : log(usedLog), name(std::move(usedName)) {}

    void OnBeforeChange(VObj::IObject&) override { Called(name + " before"); }
    void OnAfterChange(VObj::IObject&) override { Called(name); }
    void OnSourceDestroyed(VObj::IObject&, int32_t index) override {
        Called(name + " destroyed " + std::to_string(index));
    }

    std::function<void()> action = [] {};

private:
    CLog& log;
    const std::string name;

    void Called(std::string call) {
        log.push_back(std::move(call));
        std::exchange(action, [] {})();
    }
};

class NotifySource : public testing::Test {
protected:
    CLog log;
    CSink a{log, "a"};
    CSink b{log, "b"};
    CSink c{log, "c"};
    CSink d{log, "d"};
    CSink e{log, "e"};
    VObj::CPtr<CSource> source = VObj::Make<CSource>();

    void AddAll() {
        for (CSink* const sink : {&a, &b, &c}) {
            source->AddListener(*sink, 0);
        }
    }
};

TEST_F(NotifySource, CallsByPriorityThenInTheOrderAdded) {
    source->AddListener(a, 5);
    source->AddListener(b, 10);
    source->AddListener(c, 5);
    source->AddListener(d, 0);
    source->SendGenericBeforeChangeNotify();
    source->RemoveListener(c);
    source->RemoveListener(c);
    source->SendGenericAfterChangeNotify();
    EXPECT_THAT(log, ElementsAre("b before", "a before", "c before", "d before", "b", "a", "d"));
    EXPECT_INTERNAL_ERROR(source->AddListener(a, 1));
}

TEST_F(NotifySource, GoesOnRightlyWhenListenersChangeTheList) {
    AddAll();
    b.action = [&] {
        source->AddListener(e, 1);
        source->AddListener(d, -1);
        source->RemoveListener(a);
        source->RemoveListener(b);
    };
    source->SendGenericAfterChangeNotify();
    EXPECT_THAT(log, ElementsAre("a", "b", "c", "d"));
    log.clear();
    source->SendGenericAfterChangeNotify();
    EXPECT_THAT(log, ElementsAre("e", "c", "d"));
}

TEST_F(NotifySource, CallsNobodyTwice) {
    AddAll();
    const auto moveToTheEnd = [&] {
        source->RemoveListener(a);
        source->AddListener(a, 0);
    };
    a.action = [&] {
        moveToTheEnd();
        a.action = moveToTheEnd;
    };
    source->SendGenericAfterChangeNotify();
    a.action = [] {};
    EXPECT_THAT(log, ElementsAre("a", "b", "c"));
}

TEST_F(NotifySource, PassesOnWhatListenersThrowAsTheEnginesOwn) {
    source->AddListener(a, 0);
    a.action = [] { throw std::runtime_error("no such row"); };
    try {
        source->SendGenericAfterChangeNotify();
        ADD_FAILURE();
    } catch (const VObj::CCheckException& exception) {
        EXPECT_TRUE(exception.Is(ERR_KV_GENERIC_TEXT_ERROR));
        EXPECT_STREQ(exception.what(), "no such row");
    }
    a.action = [] { throw std::bad_alloc(); };
    EXPECT_THROW(source->SendGenericAfterChangeNotify(), VObj::CMemoryException);
}

TEST_F(NotifySource, IgnoresChangesMadeByItsListeners) {
    AddAll();
    a.action = [&] { source->SendGenericBeforeChangeNotify(); };
    b.action = [] { VObj::GenerateInternalError(); };
    testing::internal::CaptureStderr();
    EXPECT_INTERNAL_ERROR(source->SendGenericAfterChangeNotify());
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("CGenericNotifySourceImpl: Ingoring nested SendGenericBeforeChangeNotify()"));
    EXPECT_THAT(log, ElementsAre("a", "b"));

    log.clear();
    source->RemoveListener(a);
    source->SendGenericAfterChangeNotify();
    EXPECT_THAT(log, ElementsAre("b", "c"));
}

TEST_F(NotifySource, TellsOfItsEndAndSendsNothingAfterwards) {
    AddAll();
    source->NotifyDestroyed();
    EXPECT_THAT(log, ElementsAre("a destroyed 0", "b destroyed 1", "c destroyed 2"));
    EXPECT_INTERNAL_ERROR(source->NotifyDestroyed());
    EXPECT_INTERNAL_ERROR(source->SendGenericAfterChangeNotify());
    EXPECT_INTERNAL_ERROR(source->AddListener(d, 0));
    source->RemoveListener(a);
    source = nullptr;
    EXPECT_EQ(log.size(), 3);
}

TEST_F(NotifySource, MayGoWhileItSends) {
    AddAll();
    b.action = [&] { source = nullptr; };
    source->SendGenericAfterChangeNotify();
    EXPECT_THAT(log, ElementsAre("a", "b", "a destroyed 0", "b destroyed 1", "c destroyed 2"));
}

/// The other mode: sends nest, and each calls those who were there when it began.
TEST(ListenerList, SnapshotsNest) {
    struct CListener {
        std::function<void()> action;
    };
    CListenerList<CListener, ESendMode::Snapshot> list;
    CLog log;
    const auto send = [&] { list.Send([](CListener& listener) { listener.action(); }); };
    CListener added{[&] { log.push_back("added"); }};
    CListener removed{[&] { log.push_back("removed"); }};
    CListener last{[&] { log.push_back("last"); }};
    CListener first;
    first.action = [&] {
        log.push_back("first");
        if (log.size() == 1) {
            list.Add(added, 0);
            list.Remove(removed);
            send();
        }
    };
    list.Add(first, 2);
    list.Add(removed, 1);
    list.Add(last, 1);
    send();
    EXPECT_THAT(log, ElementsAre("first", "first", "last", "added", "last"));
}

}  // namespace
}  // namespace Kavari
