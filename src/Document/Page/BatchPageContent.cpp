/// What follows from edits of a page's layout and texts for all that was found on it.

#include "Document/Batch/BatchLocks.h"
#include "Document/DocumentSynthesis/BatchDocumentData.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/OutOfDateBlocksChecker.h"
#include "Document/Page/StatisticsCalculator.h"
#include "Document/Records/ImageModifications.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "Layout/LayoutSupport.h"
#include "Library/KavariOptions.h"

#include <Kavari/IDocument.h>
#include <Kavari/ISynthesisOptions.h>
#include <TextLayout/IDocumentGlobalData.h>

#include <ctime>

namespace Kavari {

using VObj::Verify;

using Change = TDocumentPageChange;
using Type = TDocumentPageDataType;

namespace {

/// A picture counts as soon as it is there: nothing in it is recognised.
bool HasResults(ILayout& layout) {
    const auto hasResult = [](const IBlock& block) {
        return block.GetType() == TBlockType::RasterPicture ||
               (IsRecognizableBlockType(block.GetType()) && block.IsRecognized());
    };
    return !layout.GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags(), hasResult).empty();
}

VObj::CUnicodeString GetTimeOfDay(const VObj::CTime& time) {
    const auto seconds = static_cast<std::time_t>(time.nanoseconds / 1'000'000'000);
    std::tm local{};
    localtime_r(&seconds, &local);
    std::array<char, 16> text{};
    return VObj::FromUtf8({text.data(), std::strftime(text.data(), text.size(), "%H:%M:%S", &local)});
}

}  // namespace

bool CBatchPage::IsReplaying() const {
    const Undo::IUndoManager* const manager = GetUndoManager();
    return manager != nullptr && (manager->IsUndoing() || manager->IsRedoing());
}

// What the objects tell

void CBatchPage::OnTextChanged(bool stampLayoutChange, bool clearSynthesisHash) {
    NotifyChanged({Change::Statistics, Change::Text});
    if (IsReplaying()) {
        MarkItemChanged(Type::TextStorage);
        return;
    }
    CommitEdited({Type::TextStorage}, [&](CBatchPageAttributes& record) {
        if (stampLayoutChange) {
            record.layoutChangeEvent = GetOwner().GetLocks().MakeEvent();
        }
        if (clearSynthesisHash) {
            record.synthesisEvent.hash = {};
        }
        record.markEvent = {};
        record.exportEvent = {};
        record.documentDataVersion = GetOwner().GetDocumentData().GetGlobalDataVersion();
    });
}

void CBatchPage::OnDocumentDataUsed() {
    NotifyChanged({Change::DocumentData});
    if (IsReplaying()) {
        MarkItemChanged(Type::PageStructure);
        return;
    }
    CommitEdited({Type::TextStorage, Type::PageStructure}, [this](CBatchPageAttributes& record) {
        record.documentDataVersion = GetOwner().GetDocumentData().GetGlobalDataVersion();
    });
}

void CBatchPage::OnContentEdited(bool loadText, bool clearSynthesisHash) {
    NotifyChanged({Change::Content});
    if (IsReplaying()) {
        MarkItemChanged(Type::Layout);
        return;
    }
    if (loadText && current->flags.Has(TPageFlag::HasTextStorage)) {
        LoadItem(Type::TextStorage);
    }
    CommitEdited({Type::Layout}, [&](CBatchPageAttributes& record) {
        record.editEvent = GetOwner().GetLocks().MakeEvent();
        if (clearSynthesisHash) {
            record.synthesisEvent.hash = {};
        }
    });
    isEditedSinceRead = true;
    UpdateRecognitionState();
}

/// Results that no block has any more go. What was edited stays: a host may be about to fill the page. One on which
/// nothing was found counts as read until it is edited.
void CBatchPage::UpdateRecognitionState() {
    const bool hasLayout = current->flags.Has(TPageFlag::HasLayout);
    auto* const layout = dynamic_cast<ILayout*>(FindLive(Type::Layout));
    if (bulkUpdateCount > 0 || IsReplaying() || (hasLayout && layout == nullptr)) {
        return;
    }
    const VObj::CEnumSet<TBlockType> significant = GetKavariOptions()->GetSignificantBlocks();
    const VObj::CEnumSet<TBlockType> types = hasLayout ? GetLayoutBlockTypes(*layout) : VObj::CEnumSet<TBlockType>();
    CBatchPageAttributes record = GetAttributes();
    const bool wasWorthKeeping = record.blockTypes.Intersects(significant);
    const bool isWorthKeeping = types.Intersects(significant);
    if (!isWorthKeeping) {
        record.layoutChangeEvent = {};
    }
    // Without a recognition, the texts were put in by somebody: the page may be stored before its blocks say so.
    const bool wasRecognized = !record.recognitionEvent.event.IsEmpty();
    const bool isEdited = std::exchange(isEditedSinceRead, false);
    if (isEdited && (isWorthKeeping ? wasRecognized && !HasResults(*layout) : wasWorthKeeping)) {
        record.ResetResults(!isWorthKeeping);
        record.flags = record.flags | (current->flags & PageFlagsOf(WithNeeded(modified)));
    }
    record.blockTypes = types;
    SetAttributes(std::move(record));
}

CBatchPageBulkUpdate::CBatchPageBulkUpdate(CBatchPage& changedPage) : page(&changedPage), group(changedPage) {
    ++page->bulkUpdateCount;
}

CBatchPageBulkUpdate::~CBatchPageBulkUpdate() {
    VObj::WarnAndContinue([this] { Close(); });
}

void CBatchPageBulkUpdate::Close() {
    if (const auto changed = std::exchange(page, nullptr)) {
        --changed->bulkUpdateCount;
        if (changed->IsLockHeld()) {
            changed->UpdateRecognitionState();
        }
        group.Close();
    }
}

// Recognition and synthesis

void CBatchPage::ApplyRecognitionResult(const CPageRecognitionResult& result, bool keepsPrevious) {
    const bool hasValues = result.firstValue != CPageHash() || result.secondValue != CPageHash();
    Verify(hasValues || !result.isRecognized);
    CBatchPageAttributes record = GetAttributes();
    if (!keepsPrevious) {
        if (result.isRecognized) {
            record.ResetFindings();
            record.synthesisEvent.hash = {};
        } else {
            record.ResetResults(false);
        }
        record.blockTypes = result.blockTypes;
    }
    CBatchPageRecognitionEvent& event = record.recognitionEvent;
    const int32_t count = current->recognitionEvent.recognitionCount;
    event = {};
    if (result.isRecognized) {
        event.event = GetOwner().GetLocks().MakeEvent();
        event.resultFlag = result.resultFlag;
        event.editEvent = record.editEvent;
        event.imageChangeEvent = record.imageChangeEvent;
        event.firstValue = result.firstValue;
        event.secondValue = result.secondValue;
        event.fontDetectionMode = GetDocument().GetOptions().GetSynthesisOptions()->GetFontDetectionMode();
    }
    event.recognitionCount = count + 1;
    const bool wasRecognized = !current->recognitionEvent.event.IsEmpty();
    const bool isNews = !keepsPrevious || result.isRecognized != wasRecognized;
    VerifyLockHeld();
    Commit(std::move(record), isNews ? EUndo::Recorded : EUndo::None);
    isEditedSinceRead = false;
    if (!keepsPrevious && !result.isRecognized) {
        ForgetRecognizedBlocks();
    }
}

void CBatchPage::ForgetRecognizedBlocks() {
    if (auto* const layout = dynamic_cast<ILayout*>(FindLive(Type::Layout))) {
        ResetLayoutRecognition(*layout);
    }
}

void CBatchPage::SetDocumentSynthesisHash(const CPageHash& hash) {
    Verify(hash != CPageHash());
    Edit([&](CBatchPageAttributes& record) { record.synthesisEvent = {GetOwner().GetLocks().MakeEvent(), hash}; });
}

bool CBatchPage::IsDocumentSynthesisRequired() const {
    const CPageHash& hash = GetAttributes().synthesisEvent.hash;
    return hash == CPageHash() || hash != ComputeSynthesisHash(GetDocument().GetOptions());
}

void CBatchPage::EnsureEntireDocumentDataVersion() {
    VerifyLockHeld();
    CBatchDocumentData& data = GetOwner().GetDocumentData();
    if (GetAttributes().documentDataVersion > data.GetGlobalDataVersion()) {
        data.Refresh();
    }
}

void CBatchPage::ApplyDocumentDataToText() {
    VerifyLockHeld();
    auto* const texts = dynamic_cast<TextLayout::ITextStorage*>(FindLive(Type::TextStorage));
    if (texts == nullptr || !texts->NeedsStyles()) {
        return;
    }
    CEntireDocumentDataLock lock(GetDocument().GetEntireDocumentData());
    if (lock.TryLock({TEntireDocumentDataPart::SynthesisData})) {
        CBatchDocumentData& data = GetOwner().GetDocumentData();
        texts->SetPage(GetAttributes().storedId, data.GetGlobalData()->GetStyles());
        Edit([&](CBatchPageAttributes& record) { record.documentDataVersion = data.GetGlobalDataVersion(); });
        lock.Unlock();
    }
}

// What is said of the page

bool CBatchPage::HasTexts() const {
    return !GetAttributes().recognitionEvent.event.IsEmpty() || GetAttributes().flags.Has(TPageFlag::HasTextStorage);
}

/// The record of a page whose layout came from elsewhere may not tell its blocks.
bool CBatchPage::HasSignificantBlocks() const {
    VObj::CEnumSet<TBlockType> types = GetAttributes().blockTypes;
    VObj::CPtr<VObj::IObject> layout(FindLive(Type::Layout));
    if (!layout && types.IsEmpty()) {
        layout = ReadItem(Type::Layout);
    }
    if (layout) {
        types = GetLayoutBlockTypes(*VObj::As<ILayout>(layout));
    }
    return types.Intersects(GetKavariOptions()->GetSignificantBlocks());
}

void CBatchPage::UpdateStatistics() {
    if (!IsLockHeld()) {
        return;
    }
    changes.Remove(Change::Statistics);
    int32_t charCount = 0;
    int32_t suspiciousCharCount = 0;
    if (GetAttributes().flags.Has(TPageFlag::HasTextStorage)) {
        CStatisticsCalculator calculator(*GetLayout(), *GetTextStorage());
        calculator.Calculate();
        charCount = calculator.GetCharCount();
        suspiciousCharCount = calculator.GetSuspiciousCharCount();
    }
    Edit([&](CBatchPageAttributes& record) {
        record.charCount = charCount;
        record.suspiciousCharCount = suspiciousCharCount;
    });
}

void CBatchPage::UpdateOutOfDateBlocks() {
    VerifyLockHeld();
    if (!GetAttributes().flags.Has(TPageFlag::HasLayout)) {
        return;
    }
    const VObj::CPtr<ILayout> layout = GetLayout();
    try {
        COutOfDateBlocksChecker(GetDocument().GetOptions(), *layout).Check();
    } catch (const VObj::CException&) {
        MarkAllBlocksOutOfDate(*layout);
        throw;
    }
}

bool CBatchPage::NeedsDeskewNotice() const {
    const auto& content = GetAttributes().picture.content;
    // These never lay on a scanner.
    const bool isStraight = content && (content->form == TImageContentForm::ScreenShot ||
                                        content->form == TImageContentForm::ImageWithText);
    const CBatchPageImageModifications& history = GetAttributes().picture.history;
    return !isStraight && !CBatchPageImageModificationsExpert(history).HasModification(TImageModificationKind::Deskew);
}

VObj::CUnicodeString CBatchPage::GetInfoText() const {
    const CBatchPageAttributes& record = GetAttributes();
    VObj::CUnicodeString text;
    const auto addLine = [&text](const VObj::CUnicodeString& line) { text += (text.empty() ? u"" : u"\r\n") + line; };
    if (const VObj::CTime& time = record.createEvent.event.Time(); time != VObj::CTime()) {
        addLine(u"Created : " + GetTimeOfDay(time));
    }
    if (!record.sourceImage.IsEmpty()) {
        addLine(u"PDF : " + record.sourceImage.id.UnicodeStr() + u", page : " +
                VObj::UnicodeStr(record.sourceImage.pageIndex));
    }
    if (IsDocumentSynthesisRequired()) {
        addLine(u"DocumentSynthesis Required");
    }
    if (record.picture.content) {
        text += text.empty() ? u"" : u"\n\n";
        text += u"ImageContent:\n  Form: " + VObj::CUnicodeString(VObj::EnumValueToName(record.picture.content->form)) +
                u"\n  Type: " + VObj::CUnicodeString(VObj::EnumValueToName(record.picture.content->type)) + u"\n";
    }
    const CBatchPageImageModifications& history = record.picture.history;
    return text + u"\n" + CBatchPageImageModificationsExpert(history).GetHistoryText();
}

}  // namespace Kavari
