/*
 * Checks that undo groups end exactly once, on the manager they began on, and in reverse order
 * when there are several. A logging manager writes each call into a list owned by the test, and
 * the order of its entries is what the tests compare. Groups are ended both by Close and by
 * leaving their scope.
 */
#include "Foundation/Interfaces/UndoGroup.h"
#include "support/Expect.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

namespace Kavari {
namespace {

using testing::ElementsAre;

using CLog = std::vector<std::string>;

/// Notes the groups that are begun and ended, under its name.
class CLoggingManager final : public Undo::IUndoManager {
public:
    CLoggingManager(CLog& usedLog, std::string usedName) : log(usedLog), name(std::move(usedName)) {}

    void OnUndoableDetached() override { log.push_back("detached " + name); }
    void AddEvent(VObj::CPtr<Undo::IUndoEvent>) override {}
    Undo::IUndoEvent* GetLastEventInGroup() const override { return nullptr; }
    void BeginGroup() override { log.push_back("begin " + name); }
    void EndGroup() override {
        log.push_back("end " + name);
        // Fails only after the entry is written, so the log shows the attempt as well.
        VObj::Verify(!endFails);
    }
    bool IsUndoing() const override { return false; }
    bool IsRedoing() const override { return false; }

    bool endFails = false;

private:
    CLog& log;
    const std::string name;
};

TEST(UndoGroup, EndsOnceOnTheManagerOfItsObject) {
    CLog log;
    const auto manager = VObj::Make<CLoggingManager>(log, "a");
    const auto object = VObj::Make<Undo::CUndoableImpl>();
    { const CUndoStackGroup withoutManager(*object); }
    object->SetUndoManager(manager.Get());
    {
        CUndoStackGroup group(*object);
        // The group keeps the manager it began on, although the object has let go of it. Close
        // ends it, and the destructor that follows must not end it again.
        object->ResetUndoManager();
        group.Close();
    }
    EXPECT_THAT(log, ElementsAre("begin a", "detached a", "end a"));
    // Only undoable objects can have a group, and a stored number is not one.
    EXPECT_INTERNAL_ERROR(CUndoStackGroup(*VObj::Make<Tests::CStoredNumber>()));
}

TEST(UndoGroup, SeveralEndInReverseOrderEvenWhenOneFails) {
    CLog log;
    const auto a = VObj::Make<CLoggingManager>(log, "a");
    const auto b = VObj::Make<CLoggingManager>(log, "b");
    const auto c = VObj::Make<CLoggingManager>(log, "c");
    const auto openAll = [&](CMultiUndoStackGroup& groups) {
        groups.Add(a.Get());
        // A null manager is accepted and skipped. Clearing the log afterwards leaves only the ends
        // to be compared.
        groups.Add(nullptr);
        groups.Add(b.Get());
        groups.Add(c.Get());
        log.clear();
    };
    {
        CMultiUndoStackGroup groups;
        openAll(groups);
        groups.Close();
    }
    EXPECT_THAT(log, ElementsAre("end c", "end b", "end a"));

    const Tests::CWarnings warnings;
    b->endFails = true;
    {
        CMultiUndoStackGroup groups;
        // Nobody calls Close, so the destructor ends the groups. The failure of b is reported as a
        // warning instead of an exception, and a still gets its turn.
        openAll(groups);
    }
    EXPECT_THAT(log, ElementsAre("end c", "end b", "end a"));
    EXPECT_EQ(warnings.texts.size(), 1);
}

}  // namespace
}  // namespace Kavari
