/*
 * Pins down which notices a block sends for an edit, in what order, and what happens when a
 * listener throws or makes edits in reply. `CJournal` turns each notice into a short string and
 * then calls `answer`, through which a test makes the listener act. `Take` hands over the entries
 * and empties the list, so an expectation covers just what came since the last one. The scopes
 * hold back the closing notice of a change until they end, or until a notice of another sort has
 * to come first.
 */
#include "Layout/Blocks/PlainBlocks.h"
#include "Layout/Layout.h"
#include "support/Expect.h"
#include "support/Warnings.h"

#include <VObj/Undo/UndoManager.h>

namespace Kavari {
namespace {

using enum TBlockChangeKind;
using testing::ElementsAre;

/// Notes what it hears, and may answer.
class CJournal final : public IBlockNotification {
public:
    std::vector<std::string> entries;
    // Does nothing by default, since `Note` calls it without a check and an empty `std::function`
    // would throw. The tests go back to such a function for the same reason.
    std::function<void(const std::string&)> answer = [](const std::string&) {};

    std::vector<std::string> Take() { return std::exchange(entries, {}); }

    void OnRegionChanged(IBlock&, const Image::IRegion&) override { Note("region"); }
    void OnBeforeChange(IBlock&, CBlockChangeKinds kinds) override { Note("before" + Text(kinds)); }
    void OnChanged(IBlock&, CBlockChangeKinds kinds) override { Note("after" + Text(kinds)); }
    void OnBeforeStructureChange(IBlock&) override { Note("before structure"); }
    void OnStructureChanged(IBlock&) override { Note("after structure"); }

private:
    // Lists the kinds by number, each after a space, so one kind gives `before 3` and two give
    // `before 2 4`.
    static std::string Text(CBlockChangeKinds kinds) {
        std::string text;
        kinds.ForEach([&](TBlockChangeKind kind) { text += " " + std::to_string(static_cast<int>(kind)); });
        return text;
    }
    // The entry is stored before the answer runs, so notices caused by the answer follow it in the
    // list, and it stays there if the answer throws. The answer gets the parameter, not the stored
    // string, which nested notes could move.
    void Note(std::string entry) {
        entries.push_back(entry);
        answer(entry);
    }
};

class BlockNotifications : public testing::Test {
protected:
    const VObj::CPtr<CSeparatorBlock> block = VObj::Make<CSeparatorBlock>(CGuidBasedIdentifier::Create());
    CJournal journal;

    BlockNotifications() { block->AddListener(journal, 0); }
};

TEST_F(BlockNotifications, AreMergedInAGeneralScope) {
    {
        CBlockNotificationScope scope(block.Get());
        block->SetLayer(TBlockLayer::Hidden);
        {
            CBlockNotificationScope inner(block.Get());
            block->SetColor(BlackColor);
            inner.Close();
        }
        block->SetBoolAttribute(true);
        // Layer, colour and attribute are all of kind 3, so one announcement serves the three
        // edits. Closing the inner scope sends nothing, as the outer one is still open.
        EXPECT_THAT(journal.Take(), ElementsAre("before 3"));
        block->SetFlags(1);
        // Another kind ends the pending one first; a change of region does the same below, and is
        // itself told at once.
        EXPECT_THAT(journal.Take(), ElementsAre("after 3", "before 2"));
        block->SetRegion({{0, 0, 1, 1}});
        EXPECT_THAT(journal.Take(), ElementsAre("after 2", "region"));
        block->SetFlags(2);
        scope.Close();
        EXPECT_THAT(journal.Take(), ElementsAre("before 2", "after 2"));
    }
    block->SetLayer(TBlockLayer::Background);
    // The same value again sends no notice, so only one pair is expected.
    block->SetLayer(TBlockLayer::Background);
    EXPECT_THAT(journal.Take(), ElementsAre("before 3", "after 3"));
}

TEST_F(BlockNotifications, TellOfTheOutermostStructureChange) {
    {
        CBlockStructureChangeScope scope(block.Get());
        CBlockStructureChangeScope inner(block.Get());
        block->SetFlags(1);
        inner.Close();
        scope.Close();
    }
    EXPECT_THAT(journal.Take(), ElementsAre("before structure", "before 2 4", "after 2 4", "after structure"));
    {
        CBlockNotificationScope scope(block.Get());
        for (int i = 0; i < 2; ++i) {
            CBlockStructureChangeScope(block.Get()).Close();
        }
        block->SetFlags(2);
        scope.Close();
    }
    // The two structure changes in one general scope are told as a single pair, which is closed
    // before the flags are announced.
    EXPECT_THAT(journal.Take(), ElementsAre("before structure", "after structure", "before 2", "after 2"));
    {
        CBlockNotifyHelper scope(block.Get(), Data);
        // This scope has announced `Data` only. Flags are of another kind, so setting them is an
        // internal error and the old value 2 stays.
        EXPECT_INTERNAL_ERROR(block->SetFlags(3));
        scope.Close();
    }
    EXPECT_EQ(block->GetFlags(), 2u);
}

TEST_F(BlockNotifications, LetListenersChangeTheBlock) {
    for (const char* const answered : {"before 2", "after 2", "region"}) {
        for (const bool isInScope : {false, true}) {
            bool hasAnswered = false;
            journal.answer = [&](const std::string& entry) {
                // Answers once a round, since the layer change sends notices of its own. It
                // switches between two layers because setting the present one again would send
                // nothing.
                if (entry == answered && !std::exchange(hasAnswered, true)) {
                    block->SetLayer(block->GetLayer() == TBlockLayer::Hidden ? TBlockLayer::Foreground
                                                                             : TBlockLayer::Hidden);
                }
            };
            CBlockNotificationScope scope(isInScope ? block.Get() : nullptr);
            block->SetFlags(block->GetFlags() + 1);
            // The flags rise by one each round and serve as the width, so the region differs from
            // the last one every time.
            block->SetRegion({{0, 0, static_cast<int32_t>(block->GetFlags()), 1}});
            scope.Close();
            std::map<std::string, int> counts;
            for (const std::string& entry : journal.Take()) {
                ++counts[entry];
            }
            EXPECT_EQ(counts["before 2"], 1) << answered;
            EXPECT_EQ(counts["before 3"], 1) << answered;
            EXPECT_EQ(counts["region"], 1) << answered;
            // The closing notices of the two kinds may come apart or as one, depending on when the
            // answer fell; either way each kind is closed once.
            EXPECT_EQ(counts["after 2"] + counts["after 2 3"], 1) << answered;
            EXPECT_EQ(counts["after 3"] + counts["after 2 3"], 1) << answered;
        }
    }
}

TEST_F(BlockNotifications, PassOnWhatAListenerThrows) {
    const auto layout = VObj::Make<CLayout>();
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    CContainerBlock& root = layout->GetRootContainer();
    root.AddListener(journal, 0);
    // The inner lambda copies the string, because it is called long after `throwAt` has returned.
    const auto throwAt = [&](std::string thrown) {
        journal.answer = [=](const std::string& entry) {
            if (entry == thrown) {
                VObj::ThrowUserException();
            }
        };
    };
    throwAt("before 2");
    EXPECT_THROW(root.SetFlags(1), VObj::CUserException);
    // A throw before the change prevents it and leaves no undo step. A throw after it, as below,
    // leaves the change made and able to be undone.
    EXPECT_EQ(root.GetFlags(), 0u);
    EXPECT_FALSE(history->CanUndo());
    throwAt("after 2");
    EXPECT_THROW(root.SetFlags(1), VObj::CUserException);
    EXPECT_EQ(root.GetFlags(), 1u);
    // Undoing sends the same notices, so the listener has to stop throwing first.
    journal.answer = [](const std::string&) {};
    history->Undo();
    EXPECT_EQ(root.GetFlags(), 0u);

    throwAt("after 2");
    const Tests::CWarnings warnings;
    {
        // Left to its destructor on purpose: the closing notice throws there, and the error ends
        // up as one warning instead of leaving the block.
        const CBlockNotificationScope scope(&root);
        root.SetFlags(1);
    }
    EXPECT_EQ(warnings.texts.size(), 1u);
    journal.answer = [](const std::string&) {};
    layout->ResetUndoManager();
}

TEST_F(BlockNotifications, SurviveTheBlocksDeletion) {
    const auto layout = VObj::Make<CLayout>();
    const auto history = VObj::Make<Undo::CUndoManager>();
    layout->SetUndoManager(history.Get());
    CContainerBlock& root = layout->GetRootContainer();
    for (const char* const deletedAt : {"before 2", "after 2", "region"}) {
        root.Add(*block).AddListener(journal, 0);
        journal.answer = [&](const std::string& entry) {
            if (entry == deletedAt) {
                root.DeleteAll();
            }
        };
        root.GetAt(0)->SetFlags(1);
        // When the block was deleted during `SetFlags` there is nothing at index 0 any more; only
        // in the `region` round does it live to get a region.
        if (root.GetCount() != 0) {
            root.GetAt(0)->SetRegion({{0, 0, 1, 1}});
        }
        EXPECT_EQ(root.GetCount(), 0);
        journal.answer = [](const std::string&) {};
        // Undoes the edit, the deletion within it and the insertion. The root must end without
        // blocks and without the area it had grown by.
        while (history->CanUndo()) {
            history->Undo();
        }
        EXPECT_EQ(root.GetCount(), 0);
        EXPECT_TRUE(root.GetRegion().IsEmpty());
    }
    layout->ResetUndoManager();
}

}  // namespace
}  // namespace Kavari
