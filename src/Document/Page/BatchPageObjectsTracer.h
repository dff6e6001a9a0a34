#pragma once

#include "Document/Page/BatchPageContentChanges.h"

#include <Kavari/Layout/ILayout.h>
#include <Kavari/Layout/ITableBlock.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

/// Hears of every edit of a page's loaded layout, text storage and page structure, whoever makes it, and tells the
/// page. It also keeps the texts in step with the layout: the text of a deleted block goes, and what happens to the
/// grid of a table happens to that of its text. Undo brings both back by itself.
///
/// The page attaches an object while it holds it loaded, one of each kind.
class CBatchPageObjectsTracer final : private ILayoutNotification,
                                      private IBlockNotification,
                                      private IBlockCollectionNotification,
                                      private ITableBlockNotification,
                                      private TextLayout::ITextStorageListener,
                                      private TextLayout::IPageStructureListener {
public:
    explicit CBatchPageObjectsTracer(IBatchPageContentChangesNotify& tracingPage) : page(tracingPage) {}
    CBatchPageObjectsTracer(const CBatchPageObjectsTracer&) = delete;
    CBatchPageObjectsTracer& operator=(const CBatchPageObjectsTracer&) = delete;
    ~CBatchPageObjectsTracer();

    // Null detaches.

    void TraceLayout(VObj::CPtr<ILayout> tracedLayout);
    void TraceTextStorage(VObj::CPtr<TextLayout::ITextStorage> tracedTexts);
    void TracePageStructure(VObj::CPtr<TextLayout::IPageStructure> tracedStructure);

    /// While one lives, the page changes the objects itself: it is told nothing, also not later, and the texts are its
    /// own affair.
    class CSuspension {
    public:
        explicit CSuspension(CBatchPageObjectsTracer& suspendedTracer) : tracer(suspendedTracer) {
            ++tracer.suspensionCount;
        }
        CSuspension(const CSuspension&) = delete;
        CSuspension& operator=(const CSuspension&) = delete;
        ~CSuspension() { --tracer.suspensionCount; }

    private:
        CBatchPageObjectsTracer& tracer;
    };

private:
    enum class ETrace { Begins, Ends };
    enum class EItself { Included, Excluded };

    IBatchPageContentChangesNotify& page;
    VObj::CPtr<ILayout> layout;
    VObj::CPtr<TextLayout::ITextStorage> texts;
    VObj::CPtr<TextLayout::IPageStructure> structure;
    int suspensionCount = 0;
    /// Changes of the whole layout that have begun and not ended: they are told as one.
    int layoutChangeDepth = 0;
    /// The table whose grid is being edited, once the page was told.
    const ITableBlock* toldTable = nullptr;

    void TraceBlocks(IBlock& top, ETrace trace, EItself itself);
    void TraceBlock(IBlock& block, ETrace trace);
    void TellOfText(bool stampLayoutChange, bool clearSynthesisHash);
    void TellOfLayout(bool loadText, bool clearSynthesisHash);
    void EndLayoutChange();
    bool IsReplaying() const;
    void RemoveTextsOf(const VObj::CArray<VObj::CPtr<IBlock>>& deleted);

    void OnLayoutChanged(ILayout&) override;
    void OnBeforeFlatten(ILayout&) override;
    void OnFlattened(ILayout&) override;
    void OnBeforeRootReplace(ILayout&) override;
    void OnRootReplaced(ILayout&) override;

    void OnRegionChanged(IBlock& block, const Image::IRegion& previous) override;
    void OnChanged(IBlock& block, CBlockChangeKinds kinds) override;
    void OnBeforeStructureChange(IBlock& block) override;
    void OnStructureChanged(IBlock& block) override;

    void OnInserted(IBlockCollection& blocks, const VObj::CArray<int32_t>& indices) override;
    void OnDeleted(IBlockCollection& blocks, const VObj::CArray<int32_t>& indices,
                   const VObj::CArray<VObj::CPtr<IBlock>>& deleted) override;
    void OnReordered(IBlockCollection& blocks, const VObj::CArray<int32_t>& permutation) override;

    template <class Edit>
    void FollowTable(ITableBlock& table, Edit&& edit);
    void OnCellBlockChanged(ITableBlock& table, int32_t cell, IBlock& previous) override;
    void OnVerticalSeparatorInserted(ITableBlock& table, int32_t separator) override;
    void OnHorizontalSeparatorInserted(ITableBlock& table, int32_t separator) override;
    void OnVerticalSeparatorRemoved(ITableBlock& table, int32_t separator) override;
    void OnHorizontalSeparatorRemoved(ITableBlock& table, int32_t separator) override;
    void OnCellsMerged(ITableBlock& table, int32_t cell) override;
    void OnCellSplitVertically(ITableBlock& table, int32_t left, int32_t right, int32_t separator) override;
    void OnCellSplitHorizontally(ITableBlock& table, int32_t upper, int32_t lower, int32_t separator) override;

    void OnTextStorageChanged(TextLayout::ITextStorage& storage, const TextLayout::CTextStorageChange& change) override;
    void OnPageStructureChanged(TextLayout::IPageStructure& changed) override;
};

}  // namespace Kavari
