/// What edits of a table of 200 x 250 cells cost, against the same in one of 20 x 25.

#include "Bench.h"
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/Tables/TableBlock.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

namespace {

using namespace Kavari;

/// A table in a layout whose edits are recorded.
struct CSample {
    VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
    // Belongs to the layout and is valid as long as that is.
    CTableBlock* table = nullptr;

    CSample(int32_t columnCount, int32_t rowCount) {
        const auto block = CreateBlockImpl(TBlockType::Table, CGuidBasedIdentifier::Create());
        block->SetRegion({{0, 0, columnCount * 10, rowCount * 10}});
        // Gives the separators between the cells without the outer edges, which come from the
        // region. A count of 20 gives 19 positions, from 10 to 190.
        const auto divide = [](int32_t count) {
            VObj::CArray<int32_t> positions;
            for (int32_t i = 1; i < count; ++i) {
                positions.push_back(i * 10);
            }
            return positions;
        };
        block->AsTableBlock().SetGrid(divide(rowCount), divide(columnCount), nullptr);
        // Taken from what Add returns, so that the edits reach the table that is in the layout.
        table = dynamic_cast<CTableBlock*>(&layout->GetRootContainer().Add(*block));
        // Comes last, so that building the table is not in the history and an undo meets the edits
        // of the races.
        layout->SetUndoManager(history.Get());
    }
    // The history is declared after the layout and so released before it, which is why the layout
    // has to let go of it first.
    ~CSample() { layout->ResetUndoManager(); }
};

const Bench::CSubject tables("tables", [] {
    CSample large(200, 250);
    CSample small(20, 25);
    // Runs the same edit on both tables. The large one has 50,000 cells against 500, yet may take
    // 20 times as long, so an edit that goes over all cells for its work stands out.
    const auto race = [&](const char* name, int rounds, auto&& edit) {
        const auto run = [&](CSample& sample) { return [&](int round) { edit(sample, round); }; };
        Bench::Report(name, Bench::Race(rounds, 1, run(large), run(small)), 20);
    };
    race("Move a separator of a table with 100 times the cells", 100, [](CSample& sample, int round) {
        // Switches between 101 and 102, so that each round really moves the separator.
        sample.table->GetVerticalSeparators().GetAt(10)->SetPosition(101 + round % 2);
    });
    race("Merge two cells", 100, [](CSample& sample, int round) {
        // Round 37 merges columns 14 and 15 of row 6. A hundred rounds give a hundred separate
        // pairs, which end at column 20 and row 19 and so fit into the small table too.
        sample.table->GetCells().MergeCells({round % 10 * 2, round / 10 * 2, round % 10 * 2 + 2, round / 10 * 2 + 1});
    });
    race("Split them again", 100, [](CSample& sample, int round) {
        // Goes through the same rectangles as the race before, whose merged cells it needs.
        sample.table->GetCells().SplitCells({round % 10 * 2, round / 10 * 2, round % 10 * 2 + 2, round / 10 * 2 + 1});
    });
    // Needs the history that the races above have left, so it cannot be moved before them.
    race("Undo that", 100, [](CSample& sample, int) { sample.history->Undo(); });

    // The table is stored once, when the function is made, so a round pays for loading alone. One
    // large table and 100 small ones both come to 50,000 cells, so the times can be set side by
    // side.
    const auto load = [](const CSample& sample, int times) {
        return [stored = VObj::StoredBytes(*sample.table), times](int) {
            for (int i = 0; i < times; ++i) {
                const auto layout = VObj::Make<CLayout>();
                const auto block = CreateBlockImpl(TBlockType::Table, CGuidBasedIdentifier::Create());
                VObj::LoadStoredBytes(*block, stored, u"table");
            }
        };
    };
    Bench::Report("Load it, for each cell", Bench::Race(3, 50'000, load(large, 1), load(small, 100)), 2);
});

}  // namespace
