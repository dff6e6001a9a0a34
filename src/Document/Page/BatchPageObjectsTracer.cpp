#include "Document/Page/BatchPageObjectsTracer.h"

namespace Kavari {

using VObj::Verify;

namespace {

/// Where a boundary of a text table goes when its separator was put between two others: in the same proportion. Halves
/// go up.
int32_t FindBoundary(const ITableSeparators& separators, int32_t inserted, const VObj::CArray<int32_t>& boundaries) {
    const auto position = [&](int32_t index) { return int64_t{separators.GetAt(index)->GetPosition()}; };
    const auto boundary = [&](int32_t index) { return int64_t{boundaries.at(static_cast<std::size_t>(index))}; };
    const int64_t before = position(inserted - 1);
    const int64_t whole = position(inserted + 1) - before;
    const int64_t from = boundary(inserted - 1);
    Verify(whole > 0);
    // Neither factor is negative.
    const int64_t scaled = (position(inserted) - before) * (boundary(inserted) - from);
    return static_cast<int32_t>(from + (scaled + whole / 2) / whole);
}

VObj::CGuid IdOf(const IBlock& block) {
    return block.GetId().Guid();
}

VObj::CGuid IdOfCell(ITableBlock& table, int32_t cell) {
    return IdOf(table.GetCells().GetAt(cell)->GetBlock());
}

/// The cell of the text table at the upper left corner of a table's cell.
int32_t FindTextCell(const TextLayout::ITextTable& text, ITableBlock& table, int32_t cell) {
    const GridRect grid = table.GetCells().GetAt(cell)->GetGridRect();
    return text.FindCell({grid.left, grid.top});
}

}  // namespace

CBatchPageObjectsTracer::~CBatchPageObjectsTracer() {
    VObj::WarnAndContinue([this] { TracePageStructure(nullptr); });
    VObj::WarnAndContinue([this] { TraceTextStorage(nullptr); });
    VObj::WarnAndContinue([this] { TraceLayout(nullptr); });
}

// What is traced

void CBatchPageObjectsTracer::TraceLayout(VObj::CPtr<ILayout> tracedLayout) {
    Verify(!tracedLayout || !layout);
    if (const VObj::CPtr<ILayout> previous = std::exchange(layout, std::move(tracedLayout))) {
        previous->RemoveListener(*this);
        TraceBlocks(previous->GetRootContainer(), ETrace::Ends, EItself::Included);
        layoutChangeDepth = 0;
    }
    if (layout) {
        layout->AddListener(*this, 0);
        TraceBlocks(layout->GetRootContainer(), ETrace::Begins, EItself::Included);
    }
}

void CBatchPageObjectsTracer::TraceTextStorage(VObj::CPtr<TextLayout::ITextStorage> tracedTexts) {
    Verify(!tracedTexts || !texts);
    if (texts) {
        texts->RemoveListener(*this);
    }
    texts = std::move(tracedTexts);
    if (texts) {
        texts->AddListener(*this, 0);
    }
}

void CBatchPageObjectsTracer::TracePageStructure(VObj::CPtr<TextLayout::IPageStructure> tracedStructure) {
    Verify(!tracedStructure || !structure);
    if (structure) {
        structure->RemoveListener(*this);
    }
    structure = std::move(tracedStructure);
    if (structure) {
        structure->AddListener(*this, 0);
    }
}

void CBatchPageObjectsTracer::TraceBlocks(IBlock& top, ETrace trace, EItself itself) {
    for (IBlock* const block : top.FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        if (block != &top || itself == EItself::Included) {
            TraceBlock(*block, trace);
        }
    }
}

/// A block may come along with others that were told of already.
void CBatchPageObjectsTracer::TraceBlock(IBlock& block, ETrace trace) {
    const auto change = [&]<class Sink>(INotifySource<Sink>& source) {
        source.RemoveListener(*this);
        if (trace == ETrace::Begins) {
            source.AddListener(*this, 0);
        }
    };
    change.operator()<IBlockNotification>(block);
    if (IsGroupBlockType(block.GetType())) {
        change.operator()<IBlockCollectionNotification>(block.AsBlockCollection());
    } else if (block.GetType() == TBlockType::Table) {
        change.operator()<ITableBlockNotification>(block.AsTableBlock());
    }
}

// What the page is told

void CBatchPageObjectsTracer::TellOfText(bool stampLayoutChange, bool clearSynthesisHash) {
    if (suspensionCount == 0) {
        page.OnTextChanged(stampLayoutChange, clearSynthesisHash);
    }
}

void CBatchPageObjectsTracer::TellOfLayout(bool loadText, bool clearSynthesisHash) {
    if (suspensionCount == 0 && layoutChangeDepth == 0) {
        page.OnContentEdited(loadText, clearSynthesisHash);
    }
}

bool CBatchPageObjectsTracer::IsReplaying() const {
    const Undo::IUndoManager* const manager = layout ? layout->GetUndoManager() : nullptr;
    return manager != nullptr && (manager->IsUndoing() || manager->IsRedoing());
}

// The layout

void CBatchPageObjectsTracer::OnLayoutChanged(ILayout&) {
    TellOfLayout(false, false);
}

void CBatchPageObjectsTracer::OnBeforeFlatten(ILayout&) {
    ++layoutChangeDepth;
}

void CBatchPageObjectsTracer::OnFlattened(ILayout&) {
    EndLayoutChange();
}

void CBatchPageObjectsTracer::OnBeforeRootReplace(ILayout& changed) {
    ++layoutChangeDepth;
    TraceBlocks(changed.GetRootContainer(), ETrace::Ends, EItself::Included);
}

void CBatchPageObjectsTracer::OnRootReplaced(ILayout& changed) {
    TraceBlocks(changed.GetRootContainer(), ETrace::Begins, EItself::Included);
    EndLayoutChange();
}

void CBatchPageObjectsTracer::EndLayoutChange() {
    Verify(layoutChangeDepth > 0);
    --layoutChangeDepth;
    TellOfLayout(false, true);
}

// Blocks

void CBatchPageObjectsTracer::OnRegionChanged(IBlock& block, const Image::IRegion&) {
    TellOfLayout(false, block.GetType() == TBlockType::RasterPicture);
}

void CBatchPageObjectsTracer::OnChanged(IBlock&, CBlockChangeKinds kinds) {
    TellOfLayout(false, kinds.Has(TBlockChangeKind::FieldMarking));
}

void CBatchPageObjectsTracer::OnBeforeStructureChange(IBlock& block) {
    toldTable = nullptr;
    TraceBlocks(block, ETrace::Ends, EItself::Excluded);
}

void CBatchPageObjectsTracer::OnStructureChanged(IBlock& block) {
    TraceBlocks(block, ETrace::Begins, EItself::Excluded);
    TellOfLayout(false, false);
}

void CBatchPageObjectsTracer::OnInserted(IBlockCollection& blocks, const VObj::CArray<int32_t>& indices) {
    for (const int32_t index : indices) {
        TraceBlocks(*blocks.GetAt(index), ETrace::Begins, EItself::Included);
    }
    TellOfLayout(false, true);
}

void CBatchPageObjectsTracer::OnDeleted(IBlockCollection&, const VObj::CArray<int32_t>&,
                                        const VObj::CArray<VObj::CPtr<IBlock>>& deleted) {
    for (const auto& block : deleted) {
        TraceBlocks(*block, ETrace::Ends, EItself::Included);
    }
    TellOfLayout(true, true);
    if (suspensionCount == 0 && layoutChangeDepth == 0 && texts && !IsReplaying()) {
        RemoveTextsOf(deleted);
    }
}

void CBatchPageObjectsTracer::RemoveTextsOf(const VObj::CArray<VObj::CPtr<IBlock>>& deleted) {
    for (const auto& top : deleted) {
        for (const IBlock* const block : top->FindBlocks(GetAllBlockTypesAndSearchFlags())) {
            texts->RemoveElement(IdOf(*block));
        }
    }
}

void CBatchPageObjectsTracer::OnReordered(IBlockCollection&, const VObj::CArray<int32_t>&) {
    TellOfLayout(false, true);
}

// Tables

/// Does to the table's text, if there is one, what was done to the table. The page looks over its whole layout when it
/// is told, so it isn't at each of the steps of an edit, but at the first one, which may need the text, and at the end.
template <class Edit>
void CBatchPageObjectsTracer::FollowTable(ITableBlock& table, Edit&& edit) {
    if (IsReplaying()) {
        return;
    }
    if (std::exchange(toldTable, &table) != &table) {
        TellOfLayout(true, true);
    }
    if (suspensionCount > 0 || !texts) {
        return;
    }
    if (const VObj::CPtr<TextLayout::IPageElement> element = texts->FindElement(IdOf(table))) {
        const auto text = VObj::As<TextLayout::ITextTable>(element);
        Verify(static_cast<bool>(text));
        edit(*text);
    }
}

void CBatchPageObjectsTracer::OnCellBlockChanged(ITableBlock& table, int32_t cell, IBlock& previous) {
    FollowTable(table, [&](TextLayout::ITextTable& text) {
        const IBlock& block = table.GetCells().GetAt(cell)->GetBlock();
        if (block.GetType() == TBlockType::RasterPicture) {
            texts->GetPicture(IdOf(block))->SetRegion(previous.GetRegion());
        }
        text.SetContent(FindTextCell(text, table, cell), IdOf(block));
        if (IdOf(block) != IdOf(previous)) {
            texts->RemoveElement(IdOf(previous));
        }
    });
}

void CBatchPageObjectsTracer::OnVerticalSeparatorInserted(ITableBlock& table, int32_t separator) {
    FollowTable(table, [&](TextLayout::ITextTable& text) {
        text.InsertColumnBoundary(separator - 1,
                                  FindBoundary(table.GetVerticalSeparators(), separator, text.GetGrid().columns));
    });
}

void CBatchPageObjectsTracer::OnHorizontalSeparatorInserted(ITableBlock& table, int32_t separator) {
    FollowTable(table, [&](TextLayout::ITextTable& text) {
        text.InsertRowBoundary(separator - 1,
                               FindBoundary(table.GetHorizontalSeparators(), separator, text.GetGrid().rows));
    });
}

void CBatchPageObjectsTracer::OnVerticalSeparatorRemoved(ITableBlock& table, int32_t separator) {
    FollowTable(table, [&](TextLayout::ITextTable& text) { Verify(text.DeleteColumnBoundary(separator)); });
}

void CBatchPageObjectsTracer::OnHorizontalSeparatorRemoved(ITableBlock& table, int32_t separator) {
    FollowTable(table, [&](TextLayout::ITextTable& text) { Verify(text.DeleteRowBoundary(separator)); });
}

void CBatchPageObjectsTracer::OnCellsMerged(ITableBlock& table, int32_t cell) {
    FollowTable(table, [&](TextLayout::ITextTable& text) {
        text.MergeCells(table.GetCells().GetAt(cell)->GetGridRect(), IdOfCell(table, cell));
    });
}

void CBatchPageObjectsTracer::OnCellSplitVertically(ITableBlock& table, int32_t left, int32_t right,
                                                    int32_t separator) {
    FollowTable(table, [&](TextLayout::ITextTable& text) {
        text.SplitCellByColumn(FindTextCell(text, table, left), separator, IdOfCell(table, left),
                               IdOfCell(table, right));
    });
}

void CBatchPageObjectsTracer::OnCellSplitHorizontally(ITableBlock& table, int32_t upper, int32_t lower,
                                                      int32_t separator) {
    FollowTable(table, [&](TextLayout::ITextTable& text) {
        text.SplitCellByRow(FindTextCell(text, table, upper), separator, IdOfCell(table, upper),
                            IdOfCell(table, lower));
    });
}

// Texts

void CBatchPageObjectsTracer::OnTextStorageChanged(TextLayout::ITextStorage&,
                                                   const TextLayout::CTextStorageChange& change) {
    using EKind = TextLayout::CTextStorageChange::EKind;
    TellOfText(change.kind != EKind::Content,
               change.kind == EKind::Content || change.kind == EKind::ElementAdded || change.isRunningTitle);
}

void CBatchPageObjectsTracer::OnPageStructureChanged(TextLayout::IPageStructure&) {
    if (suspensionCount == 0) {
        page.OnDocumentDataUsed();
    }
}

}  // namespace Kavari
