/*
 * Runs random sequences of edits on two layouts and gives their content as text, so that the two
 * can be compared. An edit function draws its block, rectangle or value from CChoices and reaches
 * the layout through CLayoutCopy; when no suitable block is found, it changes nothing. The plain
 * copy stays as edited, while CTravellingLayoutCopy does more in AfterStep and may put another
 * layout object in place there. Edits must therefore depend only on the copy and the choices,
 * drawn in a fixed order, or the two would drift apart.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/LayoutSupport.h"
#include "Layout/Regions.h"
#include "Layout/Tables/TableBlock.h"
#include "layout/BlockFields.h"
#include "support/Sequences.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

/// A layout that is edited, and one that is also stored and loaded, undone and done again after each edit.
namespace Kavari {
namespace {

using enum TBlockType;
using Tests::CChoices;

constexpr int32_t PageSide = 100;

// The order is left, top, right, bottom, so {0, 0, 10, 20} gives "[0 0 10 20]".
std::string TextOf(const VObj::CRect& rect) {
    return "[" + std::to_string(rect.left) + " " + std::to_string(rect.top) + " " + std::to_string(rect.right) + " " +
           std::to_string(rect.bottom) + "]";
}

// Joins the line positions along the axes, the segment kinds over the whole grid and the grid
// rectangles of the cells. Cells come in the order of GetAt, so two tables with the same cells in
// another order give different texts.
std::string GridOf(CTableBlock& table) {
    std::string text;
    for (const EAxis axis : Axes) {
        text += " lines";
        for (const int32_t position : table.GetSeparators(axis).GetPositions()) {
            text += " " + std::to_string(position);
        }
    }
    for (const auto& segments : table.GetCells().Describe(table.GetCells().GetGridRect()).segments) {
        text += " kinds";
        for (const int32_t kind : segments) {
            text += " " + std::to_string(kind);
        }
    }
    for (int32_t i = 0; i < table.GetCells().GetCount(); ++i) {
        text += " " + TextOf(table.GetCells().GetAt(i)->GetGridRect());
    }
    return text;
}

class CLayoutCopy : public Tests::CSequenceCopy {
public:
    // Not const, since CTravellingLayoutCopy puts another object here. Edits have to take it anew
    // in each step: a block pointer kept from an earlier step may belong to the layout that was
    // replaced.
    VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();

    /// Any block but the root; null when there is none.
    IBlock* SomeBlock(CChoices& choices, const CBlockPredicate& isWanted = {}) {
        // The parent is tested before isWanted runs, so the predicate in Delete can use
        // GetParentBlock() without a null test, and Convert can do so with the block it gets.
        const auto blocks = layout->GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags(), [&](IBlock& block) {
            return block.GetParentBlock() != nullptr && (!isWanted || isWanted(block));
        });
        // Below is also called with 0 when nothing was found; its result is then not used.
        const int chosen = choices.Below(blocks.size());
        return blocks.empty() ? nullptr : blocks[static_cast<std::size_t>(chosen)];
    }
    ITableBlock* SomeTable(CChoices& choices) {
        IBlock* const found = SomeBlock(choices, [](IBlock& block) { return block.GetType() == Table; });
        return found == nullptr ? nullptr : &found->AsTableBlock();
    }

    std::string GetState() override {
        return "options " + std::to_string(layout->GetLayoutOptions().GetAttributes().values.GetWords().front()) +
               "\n" + StateOf(layout->GetRootContainer(), "");
    }

private:
    // Goes down the tree depth first, one level deeper for two more spaces. Insert creates a new
    // identifier for each block, so ids would differ between two layouts edited alike; none is
    // written here.
    static std::string StateOf(CBlockImpl& block, const std::string& indent) {
        std::string state = indent + VObj::ToUtf8(VObj::EnumValueToName(block.GetType()));
        for (const VObj::CRect& rect : block.GetRegion().GetRects()) {
            state += " " + TextOf(rect);
        }
        for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
            // IsIn comes first, so get is called only for types that have the field. A value of 0
            // is left out and reads the same as a field the block doesn't have.
            if (const int value = field.IsIn(block.GetType()) ? field.get(block) : 0; value != 0) {
                state += std::string(" ") + field.name + "=" + std::to_string(value);
            }
        }
        state += (block.GetType() == Table ? GridOf(static_cast<CTableBlock&>(block)) : "") + "\n";
        for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
            state += StateOf(block.GetNested(i), indent + "  ");
        }
        return state;
    }
};

class CTravellingLayoutCopy final : public CLayoutCopy {
public:
    CTravellingLayoutCopy() { layout->SetUndoManager(history.Get()); }
    // The layout belongs to the base and outlives history, so it has to be detached while the
    // manager still exists.
    ~CTravellingLayoutCopy() override { layout->ResetUndoManager(); }

    // Undoing has to lead back to the last reload, or to the empty layout before the first one;
    // after the third step that takes back three edits. All of them are done again before
    // returning, since the next edit has to start from the same content as in the plain copy.
    void AfterStep() override {
        while (history->CanUndo()) {
            history->Undo();
        }
        if (VObj::StoredBytes(*layout) != before) {
            Tests::Fail("undo leaves something else than there was");
        }
        while (history->CanRedo()) {
            history->Redo();
        }
        // In 30 calls this is true for calls 4, 8 and so on up to 28, seven times.
        if (++steps % 4 == 0) {
            const auto loaded = VObj::Make<CLayout>();
            // The new layout gets the manager only once it is filled, so the loading itself isn't
            // recorded. The bytes are then taken again, because later undoing has to end at this
            // content.
            VObj::CopyObject(*layout, *loaded);
            layout->ResetUndoManager();
            layout = loaded;
            layout->SetUndoManager(history.Get());
            before = VObj::StoredBytes(*layout);
        }
    }

private:
    const VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
    // Initialized before the constructor's body attaches the manager, from a layout that is still
    // empty.
    VObj::CBytes before = VObj::StoredBytes(*layout);
    int steps = 0;
};

// Below(n) gives a number under n, so left is 0 to 79. For left = 79 the next argument is 100 - 79
// - 20 = 1, which gives the smallest width, 20, and right = 99; the argument never drops to 0.
// Values in braces are evaluated from left to right, so the order of the choices is fixed.
VObj::CRect SomeRect(CChoices& choices) {
    const int32_t left = choices.Below(PageSide - 20);
    const int32_t top = choices.Below(PageSide - 20);
    return {left, top, left + 20 + choices.Below(static_cast<std::size_t>(PageSide - left - 20)),
            top + 20 + choices.Below(static_cast<std::size_t>(PageSide - top - 20))};
}

void Insert(CLayoutCopy& copy, CChoices& choices) {
    static const std::vector<TBlockType> types{Text, Table, Table, RasterPicture, Barcode, Container, AutoAnalysis};
    const auto made = CreateBlockImpl(choices.Of(types), CGuidBasedIdentifier::Create());
    made->SetRegion({SomeRect(choices)});
    IBlock* const group = copy.SomeBlock(choices, [](IBlock& block) { return block.GetType() == Container; });
    IContainerBlock& parent =
        group != nullptr && choices.Maybe() ? group->AsContainerBlock() : copy.layout->GetRootContainer();
    // The + 1 lets the block go behind the last one: with 3 children the index is 0 to 3, and an
    // empty parent takes it at 0.
    parent.InsertAt(*made, choices.Below(static_cast<std::size_t>(parent.GetCount()) + 1));
}

void Delete(CLayoutCopy& copy, CChoices& choices) {
    // A block in a table's cell has a Table as its parent, so it is never picked here.
    const auto isInGroup = [](IBlock& block) { return block.GetParentBlock()->GetType() == Container; };
    if (IBlock* const block = copy.SomeBlock(choices, isInGroup)) {
        IBlockCollection& siblings = block->GetParentBlock()->AsBlockCollection();
        siblings.DeleteAt(siblings.IndexOf(block->GetId()));
    }
}

void Resize(CLayoutCopy& copy, CChoices& choices) {
    // The rectangle is drawn before a block is looked for, so its choices are used up even when
    // nothing is resized.
    const auto region = CreateRegion(SomeRect(choices));
    IBlock* const block = copy.SomeBlock(choices);
    if (block != nullptr && block->IsRegionAcceptable(*region)) {
        block->SetRegionObject(*region);
    }
}

/// As people do who change the kind of a block, also of one in a table's cell.
void Convert(CLayoutCopy& copy, CChoices& choices) {
    static const std::vector<TBlockType> types{Text, Table, RasterPicture, Barcode, AutoAnalysis};
    static const std::vector<TBlockType> ofCells{Text, RasterPicture};
    IBlock* const block = copy.SomeBlock(choices, [](IBlock& one) { return one.GetType() != Container; });
    if (block != nullptr) {
        const bool isInCell = block->GetParentBlock()->GetType() == Table;
        CLayoutSupport().ConvertBlock(*block, choices.Of(isInCell ? ofCells : types));
    }
}

void SetField(CLayoutCopy& copy, CChoices& choices) {
    const auto fields = Tests::GetBlockFields();
    // The field is drawn first, then a block whose type has it. Values run from 0 to valueCount -
    // 1, and StateOf shows them unless they are 0.
    const Tests::CBlockField& field = fields[static_cast<std::size_t>(choices.Below(fields.size()))];
    if (IBlock* const block = copy.SomeBlock(choices, [&](IBlock& one) { return field.IsIn(one.GetType()); })) {
        field.set(GetImpl(*block), choices.Below(static_cast<std::size_t>(field.valueCount)));
    }
}

void SetOptions(CLayoutCopy& copy, CChoices& choices) {
    COptionalEnumSet<TLayoutOptions> attributes;
    copy.layout->GetLayoutOptions().SetAttributes(
        attributes.Specify(TLayoutOptions::SaveUserBlocksOrder, choices.Maybe()));
}

void EditLines(CLayoutCopy& copy, CChoices& choices) {
    ITableBlock* const table = copy.SomeTable(choices);
    if (table == nullptr) {
        return;
    }
    ITableSeparators& lines = choices.Maybe() ? table->GetVerticalSeparators() : table->GetHorizontalSeparators();
    // Starts at 1 so that there is a line before it. With lines at 0, 50 and 100 the index is 1 or
    // 2: for 1 the middle is 25 and the line is inner; for 2 the middle is 75, and the outer line
    // at 100 is neither moved nor deleted, though a line can be added before it.
    const int32_t index = 1 + choices.Below(static_cast<std::size_t>(lines.GetCount()) - 1);
    const int32_t before = lines.GetAt(index - 1)->GetPosition();
    const int32_t middle = (before + lines.GetAt(index)->GetPosition()) / 2;
    const bool isInner = index < lines.GetCount() - 1;
    switch (choices.Below(4)) {
        case 0:
            if (isInner) {
                lines.Delete(index);
            }
            break;
        case 1:
            // Lines one unit apart leave no room: between 50 and 51 the middle is 101 / 2 = 50,
            // which equals before, and nothing moves.
            if (isInner && middle > before) {
                lines.GetAt(index)->SetPosition(middle);
            }
            break;
        case 2:
            if (lines.GetAt(index)->GetSegmentType(0) != SegmentType::None) {
                lines.GetAt(index)->SetSegmentType(choices.Maybe() ? SegmentType::Border : 3, {0, 1});
            }
            break;
        default:
            if (middle > before) {
                lines.Add(middle);
            }
    }
}

void EditCells(CLayoutCopy& copy, CChoices& choices) {
    ITableBlock* const table = copy.SomeTable(choices);
    if (table == nullptr) {
        return;
    }
    const int32_t columns = table->GetVerticalSeparators().GetCount() - 1;
    const int32_t rows = table->GetHorizontalSeparators().GetCount() - 1;
    const int32_t left = choices.Below(static_cast<std::size_t>(columns));
    const int32_t top = choices.Below(static_cast<std::size_t>(rows));
    // Right and bottom are exclusive. In a table of 3 columns, left = 2 leaves Below(1) = 0 and
    // right = 3, so the rectangle holds at least one cell position and stays in the grid.
    const GridRect rect{left, top, left + 1 + choices.Below(static_cast<std::size_t>(columns - left)),
                        top + 1 + choices.Below(static_cast<std::size_t>(rows - top))};
    ITableCells& cells = table->GetCells();
    if (choices.Maybe()) {
        cells.SplitCells(rect);
    } else if (cells.CanMergeCells(rect)) {
        cells.MergeCells(rect);
    }
}

TEST(LayoutSequences, AreTheSameStoredAndUndone) {
    const std::vector<Tests::COperation<CLayoutCopy>> operations{
        {"insert a block", Insert, 4},
        {"delete a block", Delete},
        {"resize a block", Resize, 2},
        {"convert a block", Convert, 2},
        {"set a field", SetField, 3},
        {"set the layout's options", SetOptions},
        {"edit lines of a table", EditLines, 5},
        {"merge or split cells", EditCells, 3},
        {"dissolve groups", [](CLayoutCopy& copy, CChoices&) { copy.layout->FlattenContainers(); }},
    };
    Tests::ExpectSameBothWays<CLayoutCopy>(operations,
                                           [](bool isSecond) -> std::unique_ptr<CLayoutCopy> {
                                               return isSecond ? std::make_unique<CTravellingLayoutCopy>()
                                                               : std::make_unique<CLayoutCopy>();
                                           },
                                           {.count = 50, .steps = 30});
}

}  // namespace
}  // namespace Kavari
