#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using Type = TDocumentPageDataType;

constexpr CPageFlags ItemFlags = PageFlagsOf(CPageDataTypes::All());

/// Whether a user would notice that the newer record is taken back.
bool IsWorthUndoing(const CBatchPageAttributes& older, const CBatchPageAttributes& newer) {
    const auto plainFields = [](const CBatchPageAttributes& record) {
        return std::tie(record.recognitionEvent.event, record.markEvent, record.synthesisEvent, record.sourceImage);
    };
    return older.flags - ItemFlags != newer.flags - ItemFlags || plainFields(older) != plainFields(newer) ||
           older.errors != newer.errors || older.warnings != newer.warnings ||
           older.picture.history != newer.picture.history;
}

/// Everything else of a record comes back with its items, or, like the label, not at all.
void TakeBack(CBatchPageAttributes& record, const CBatchPageAttributes& older) {
    const int32_t recognitionCount = record.recognitionEvent.recognitionCount;
    record.flags = (older.flags - ItemFlags) | (record.flags & ItemFlags);
    record.recognitionEvent = older.recognitionEvent;
    record.recognitionEvent.recognitionCount = recognitionCount;
    record.markEvent = older.markEvent;
    record.warnings = older.warnings;
    record.synthesisEvent = older.synthesisEvent;
    record.errors = older.errors;
    record.sourceImage = older.sourceImage;
    record.picture.history = older.picture.history;
}

}  // namespace

/// A page as it was before an edit: its record, and the items that the edit replaced, removed or made. Of one that
/// records its own changes it is enough to know whether the page had it.
class CBatchPage::CUndoEvent final : public Undo::IUndoEvent {
public:
    /// `heldImage` keeps a source image that only this event refers to.
    CUndoEvent(CBatchPage& editedPage, CItemChanges oldItems, VObj::CPtr<VObj::IObject> heldImage)
        : page(&editedPage), record(page->current), items(std::move(oldItems)), sourceImage(std::move(heldImage)) {}

    void Apply() override {
        CBatchPageAttributes restored = page->GetAttributes();
        TakeBack(restored, *record);
        items.returning.ForEach([&](Type type) {
            const TPageFlag flag = *GetPageItem(type).flag;
            restored.flags.Set(flag, record->flags.Has(flag));
        });
        if (Restores(Type::Layout)) {
            restored.blockTypes = record->blockTypes;
        }
        if (Restores(Type::TextStorage)) {
            restored.charCount = record->charCount;
            restored.suspiciousCharCount = record->suspiciousCharCount;
        }
        const CErasedAreas erased = FindErased(page->GetAttributes().picture.history, restored.picture.history);
        page->Commit(std::move(restored), EUndo::Recorded, items);
        if (!erased.IsEmpty()) {
            VObj::WarnAndContinue([this] { page->ForgetTextDocument(); });
        }
    }
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override {
        const auto* const other = dynamic_cast<const CUndoEvent*>(&following);
        if (!isAllowed || other == nullptr || other->page != page) {
            return false;
        }
        // What this event has is older.
        items.replaced.insert(other->items.replaced.begin(), other->items.replaced.end());
        items.returning = items.returning | other->items.returning;
        sourceImage = sourceImage ? sourceImage : other->sourceImage;
        merged = VObj::CPtr<IUndoEvent>(this);
        return true;
    }

private:
    const VObj::CPtr<CBatchPage> page;
    const CRecord record;
    CItemChanges items;
    VObj::CPtr<VObj::IObject> sourceImage;

    bool Restores(Type type) const { return items.replaced.contains(type) || items.returning.Has(type); }
};

/// Records the way back from an edit that is about to be made.
void CBatchPage::AddUndoEvent(const CBatchPageAttributes& newRecord, const CItemChanges& itemChanges) {
    CPageDataTypes changed = itemChanges.returning | PageDataTypesOf(current->flags - newRecord.flags) |
                             PageDataTypesOf(newRecord.flags - current->flags);
    std::ranges::for_each(itemChanges.replaced, [&](const auto& entry) { changed.Add(entry.first); });
    changed.Remove(Type::Image);  // has an event of its own
    CItemChanges oldItems;
    changed.ForEach([&](Type type) {
        if (RecordsItself(type)) {
            oldItems.returning.Add(type);
        } else {
            oldItems.replaced[type] = KeepItem(type);
        }
    });
    if (changed.IsEmpty() && !IsWorthUndoing(*current, newRecord)) {
        return;
    }
    const VObj::CGuid& image = current->sourceImage.id;
    const bool losesImage = !image.IsNull() && newRecord.sourceImage.id != image;
    GetUndoManager()->AddEvent(
        VObj::Make<CUndoEvent>(*this, std::move(oldItems), losesImage ? owner->HoldSourceImage(image) : nullptr));
}

/// Null for an item that is not there. One that is lost comes back empty, since others need it to be there.
VObj::CPtr<CBufferedObject> CBatchPage::KeepItem(Type type) const {
    VObj::CPtr<CBufferedObject> item = FindItem(type);
    if (!item && current->flags.Has(*GetPageItem(type).flag)) {
        item = VObj::Make<CBufferedObject>();
        if (VObj::IsRegisteredClassName(GetPageItem(type).className)) {
            item->SetObject(MakeEmptyItem(type, *current).Get());
        } else {
            VObj::CMemoryFile nothing;
            item->AttachData(nothing, GetPageItem(type).className);
        }
    }
    return item;
}

}  // namespace Kavari
