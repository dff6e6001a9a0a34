#include "Document/Page/BatchPage.h"
#include "Document/Page/ImageModifications.h"

namespace Kavari {

namespace {

constexpr CPageFlags ItemFlags = PageFlagsOf(CPageDataTypes::All());

/// Whether a user would notice that the newer record is taken back.
bool IsWorthUndoing(const CBatchPageAttributes& older, const CBatchPageAttributes& newer) {
    const auto plainFields = [](const CBatchPageAttributes& record) {
        return std::tie(record.recognitionEvent.event, record.markEvent, record.synthesisEvent.event,
                        record.sourceImage);
    };
    return older.flags - ItemFlags != newer.flags - ItemFlags || plainFields(older) != plainFields(newer) ||
           !AreErrorsEqual(older.errors, newer.errors) || !AreWarningsEqual(older.warnings, newer.warnings) ||
           ImageModificationsOf(older.imageModifications) != ImageModificationsOf(newer.imageModifications);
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
    record.imageModifications = older.imageModifications;
}

}  // namespace

/// A page as it was before an edit: its record, and the items that the edit replaced or removed.
class CBatchPage::CUndoEvent final : public Undo::IUndoEvent {
public:
    /// `heldImage` keeps a source image that only this event refers to.
    CUndoEvent(CBatchPage& editedPage, CBufferedPageItems oldItems, VObj::CPtr<VObj::IObject> heldImage)
        : page(&editedPage), record(page->current), items(std::move(oldItems)), sourceImage(std::move(heldImage)) {}

    void Apply() override {
        CBatchPageAttributes restored = page->GetAttributes();
        TakeBack(restored, *record);
        if (items.contains(TDocumentPageDataType::Layout)) {
            restored.blockTypes = record->blockTypes;
        }
        if (items.contains(TDocumentPageDataType::TextStorage)) {
            restored.charCount = record->charCount;
            restored.suspiciousCharCount = record->suspiciousCharCount;
        }
        page->Commit(std::move(restored), EUndo::Recorded, items);
    }
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override {
        const auto* const other = dynamic_cast<const CUndoEvent*>(&following);
        if (!isAllowed || other == nullptr || other->page != page) {
            return false;
        }
        items.insert(other->items.begin(), other->items.end());  // keeps our own, which are older
        sourceImage = sourceImage ? sourceImage : other->sourceImage;
        merged = VObj::CPtr<IUndoEvent>(this);
        return true;
    }

private:
    const VObj::CPtr<CBatchPage> page;
    const CRecord record;
    CBufferedPageItems items;
    VObj::CPtr<VObj::IObject> sourceImage;
};

/// Records the way back from an edit that is about to be made.
void CBatchPage::AddUndoEvent(const CBatchPageAttributes& newRecord, const CBufferedPageItems& newItems) {
    CPageDataTypes replaced = PageDataTypesOf(current->flags - newRecord.flags);
    replaced.Remove(TDocumentPageDataType::Image);
    std::ranges::for_each(newItems, [&](const auto& entry) { replaced.Add(entry.first); });
    CBufferedPageItems oldItems;
    replaced.ForEach([&](auto type) { oldItems[type] = FindItem(type); });
    if (oldItems.empty() && !IsWorthUndoing(*current, newRecord)) {
        return;
    }
    const VObj::CGuid& image = current->sourceImage.id;
    const bool losesImage = !image.IsNull() && newRecord.sourceImage.id != image;
    GetUndoManager()->AddEvent(
        VObj::Make<CUndoEvent>(*this, std::move(oldItems), losesImage ? owner->HoldSourceImage(image) : nullptr));
}

}  // namespace Kavari
