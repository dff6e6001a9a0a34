/*
 * Drives the undo manager with a small array of numbers. Set records an event holding the value
 * about to be overwritten, then writes the new one. To undo, the manager calls Apply on the events
 * of a step, which goes through Set again and so records the inverse events that redo needs. The
 * fixture attaches the numbers to the manager and detaches them before either is destroyed.
 */
#include "support/Expect.h"

#include <VObj/Undo/UndoManager.h>

namespace Undo {
namespace {

using testing::ElementsAre;

/// Numbers that are edited one by one; 99 is refused.
class CNumbers final : public CUndoableImpl {
public:
    void Set(std::size_t index, int value);

    std::vector<int> values{0, 0, 0};
    /// Whether the last change was undone or redone.
    bool undoing = false;
    bool redoing = false;
};

class CSetEvent final : public IUndoEvent {
public:
    // Reads the present value, so the event must be made before the number is overwritten.
    CSetEvent(CNumbers* changed, std::size_t changedIndex)
        : numbers(changed), index(changedIndex), value(changed->values[changedIndex]) {}

    void Apply() override { numbers->Set(index, value); }
    // Called on the earlier event: its value is the older one, so the following event can be
    // dropped. After 0, 1, 2 the merged event still brings back 0.
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override {
        if (!isAllowed || dynamic_cast<const CSetEvent&>(following).index != index) {
            return false;
        }
        merged = VObj::CPtr<IUndoEvent>(this);
        return true;
    }

private:
    const VObj::CPtr<CNumbers> numbers;
    const std::size_t index;
    const int value;
};

void CNumbers::Set(std::size_t index, int value) {
    // Comes first, so that a refused value leaves neither an event nor a changed number.
    VObj::Verify(value != 99);
    if (GetUndoManager() != nullptr) {
        GetUndoManager()->AddEvent(VObj::Make<CSetEvent>(this, index));
        undoing = GetUndoManager()->IsUndoing();
        redoing = GetUndoManager()->IsRedoing();
    }
    values[index] = value;
}

class UndoManager : public testing::Test {
protected:
    UndoManager() { numbers->SetUndoManager(manager.Get()); }
    ~UndoManager() override { numbers->ResetUndoManager(); }

    const VObj::CPtr<CUndoManager> manager = VObj::Make<CUndoManager>();
    const VObj::CPtr<CNumbers> numbers = VObj::Make<CNumbers>();
};

TEST_F(UndoManager, TakesStepsBackAndForth) {
    numbers->Set(0, 1);
    manager->BeginGroup();
    EXPECT_EQ(manager->GetLastEventInGroup(), nullptr);
    numbers->Set(0, 2);
    EXPECT_NE(manager->GetLastEventInGroup(), nullptr);
    manager->BeginGroup();
    numbers->Set(1, 3);
    manager->EndGroup();
    numbers->Set(0, 4);
    EXPECT_INTERNAL_ERROR(manager->Undo());
    manager->EndGroup();

    // An empty group leaves no step, or the first Undo below would change nothing.
    manager->BeginGroup();
    manager->EndGroup();

    // The second round works on events recorded during redo, not on those made by the calls above.
    for (int round = 0; round < 2; ++round) {
        manager->Undo();
        EXPECT_THAT(numbers->values, ElementsAre(1, 0, 0));
        manager->Undo();
        EXPECT_THAT(numbers->values, ElementsAre(0, 0, 0));
        EXPECT_FALSE(manager->CanUndo());
        EXPECT_TRUE(numbers->undoing && !numbers->redoing);
        manager->Redo();
        manager->Redo();
        EXPECT_TRUE(numbers->redoing && !numbers->undoing);
        EXPECT_THAT(numbers->values, ElementsAre(4, 3, 0));
        EXPECT_FALSE(manager->CanRedo());
    }

    manager->Undo();
    numbers->Set(2, 5);
    EXPECT_FALSE(manager->CanRedo());
}

TEST_F(UndoManager, KeepsTheEarlierOfTwoMergedEvents) {
    manager->BeginGroup();
    numbers->Set(0, 1);
    const IUndoEvent* const first = manager->GetLastEventInGroup();
    numbers->Set(0, 2);
    EXPECT_EQ(manager->GetLastEventInGroup(), first);
    manager->EndGroup();
    // Outside the group this is a step of its own, holding the 2 it replaces.
    numbers->Set(0, 3);

    manager->Undo();
    EXPECT_EQ(numbers->values[0], 2);
    manager->Undo();
    EXPECT_EQ(numbers->values[0], 0);
}

TEST_F(UndoManager, UndoesAStepWholeOrNotAtAll) {
    // Written past Set, so that Set(0, 1) records 99. Undo goes backwards: numbers 2 and 1 return
    // to 0, then number 0 is refused and the other two must become 1 again.
    numbers->values[0] = 99;
    manager->BeginGroup();
    for (std::size_t index = 0; index < 3; ++index) {
        numbers->Set(index, 1);
    }
    manager->EndGroup();

    EXPECT_INTERNAL_ERROR(manager->Undo());
    EXPECT_THAT(numbers->values, ElementsAre(1, 1, 1));
    EXPECT_TRUE(manager->CanUndo());
    EXPECT_FALSE(manager->CanRedo());
    EXPECT_FALSE(manager->IsUndoing());
}

TEST_F(UndoManager, ForgetsWhenAnObjectLeaves) {
    EXPECT_INTERNAL_ERROR(numbers->SetUndoManager(manager.Get()));
    numbers->Set(0, 1);
    numbers->Set(0, 2);
    manager->Undo();
    numbers->ResetUndoManager();
    EXPECT_FALSE(manager->CanUndo());
    EXPECT_FALSE(manager->CanRedo());

    // The events hold the last references to the object that leaves.
    CNumbers* const lost = VObj::Make<CNumbers>().Detach();
    lost->SetUndoManager(manager.Get());
    lost->Set(0, 1);
    lost->Release();
    // Clears the history and with it the last references, so lost must not be used from here on.
    lost->ResetUndoManager();
    EXPECT_FALSE(manager->CanUndo());
}

}  // namespace
}  // namespace Undo
