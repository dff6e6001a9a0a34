#include "Text/TextStorage.h"

#include "Text/Formatting.h"
#include "Text/ParagraphExtraction.h"
#include "Text/ParagraphStarts.h"
#include "Text/StoredTexts.h"
#include "Text/TableGrid.h"
#include "Text/TextFaces.h"

#include <VObj/Archive/Archive.h>

namespace TextLayout {

namespace {

bool IsSameElement(const CElementPtr& a, const CElementPtr& b) {
    return a == b || (a != nullptr && b != nullptr && *a == *b);
}

void Apply(CElements& elements, const CElementChanges& changes) {
    for (const auto& [id, element] : changes) {
        if (element != nullptr) {
            elements[id] = element;
        } else {
            elements.erase(id);
        }
    }
}

}  // namespace

/// Holds what the change replaced.
class CTextStorage::CUndoEvent final : public Undo::IUndoEvent {
public:
    CUndoEvent(CTextStorage& changed, CElementChanges replaced, EScope changeScope)
        : storage(&changed), before(std::move(replaced)), scope(changeScope) {}

    void Apply() override { storage->Change(before, scope); }
    /// What came later replaced nothing that is not known from here.
    bool TryMerge(const IUndoEvent& following, bool isAllowed, VObj::CPtr<IUndoEvent>& merged) override {
        const auto* const other = dynamic_cast<const CUndoEvent*>(&following);
        const auto isKnown = [this](const auto& change) { return before.contains(change.first); };
        if (!isAllowed || other == nullptr || other->storage != storage ||
            !std::ranges::all_of(other->before, isKnown)) {
            return false;
        }
        merged = VObj::CPtr<IUndoEvent>(this);
        return true;
    }

private:
    const VObj::CPtr<CTextStorage> storage;
    const CElementChanges before;
    const EScope scope;
};

void CTextStorage::Change(CElementChanges changes, EScope scope) {
    std::erase_if(changes, [this](const auto& change) { return IsSameElement(Find(change.first), change.second); });
    if (changes.empty()) {
        return;
    }
    CElementChanges before;
    VObj::CArray<CTextStorageChange> notices;
    for (const auto& [id, element] : changes) {
        const CElementPtr& replaced = before.emplace(id, Find(id)).first->second;
        if (scope == EScope::Elements) {
            notices.push_back(Describe(id, replaced, element));
        }
    }
    if (scope == EScope::Content) {
        notices.emplace_back();
    }
    const VObj::CPtr<CTextStorage> kept(this);  // a listener may let go of the last reference
    const VObj::CPtr<Undo::IUndoManager> manager(GetUndoManager());
    if (manager) {
        manager->BeginGroup();
    }
    // What listeners change because of it is taken back with it.
    const VObj::CRollback closing([&] {
        if (manager) {
            manager->EndGroup();
        }
    });
    if (manager) {
        manager->AddEvent(VObj::Make<CUndoEvent>(*this, std::move(before), scope));
    }
    Apply(elements, changes);
    for (const CTextStorageChange& notice : notices) {
        listeners.Send([&](ITextStorageListener& listener) { listener.OnTextStorageChanged(*this, notice); });
    }
}

CTextStorageChange CTextStorage::Describe(const VObj::CGuid& id, const CElementPtr& before,
                                          const CElementPtr& after) const {
    using EKind = CTextStorageChange::EKind;
    const auto* const oldText = ValueOf<CTextElement>(before);
    const auto* const newText = ValueOf<CTextElement>(after);
    CTextStorageChange change;
    change.element = id;
    std::size_t first = 0;
    std::size_t oldEnd = oldText != nullptr ? oldText->paragraphs.size() : 0;
    std::size_t newEnd = newText != nullptr ? newText->paragraphs.size() : 0;
    if (oldText != nullptr && newText != nullptr && oldText->kind == newText->kind) {
        const CParagraphs& oldParagraphs = oldText->paragraphs;
        const CParagraphs& newParagraphs = newText->paragraphs;
        while (first < std::min(oldEnd, newEnd) && IsSameParagraph(oldParagraphs[first], newParagraphs[first])) {
            ++first;
        }
        while (first < std::min(oldEnd, newEnd) &&
               IsSameParagraph(oldParagraphs[oldEnd - 1], newParagraphs[newEnd - 1])) {
            --oldEnd;
            --newEnd;
        }
        change.kind = EKind::Paragraphs;
        change.firstParagraph = static_cast<int32_t>(first);
        change.removedParagraphs = static_cast<int32_t>(oldEnd - first);
        change.insertedParagraphs = static_cast<int32_t>(newEnd - first);
    } else {
        change.kind = before == nullptr  ? EKind::ElementAdded
                      : after == nullptr ? EKind::ElementRemoved
                                         : EKind::ElementChanged;
    }
    change.isRunningTitle = (oldText != nullptr && IsRunningTitle(*oldText, first, oldEnd)) ||
                            (newText != nullptr && IsRunningTitle(*newText, first, newEnd));
    return change;
}

bool CTextStorage::IsRunningTitle(const CTextElement& text, std::size_t from, std::size_t to) const {
    const auto isStyle = [this](const auto& run) {
        const auto own = styles->FindCharacterStyle(run.value.style);
        const auto style = own ? styles->FindParagraphStyle(own->paragraphStyle) : std::nullopt;
        return style && style->role == EStyleRole::RunningTitle;
    };
    const auto isTitle = [&](const auto& paragraph) {
        return std::ranges::any_of(paragraph->params.GetRuns(), isStyle);
    };
    const std::span paragraphs = std::span(text.paragraphs).subspan(from, to - from);
    return text.kind == ETextKind::RunningTitle || (styles && std::ranges::any_of(paragraphs, isTitle));
}

VObj::CPtr<IPageElement> CTextStorage::FindElement(const VObj::CGuid& id) {
    const CElementPtr element = Find(id);
    return element != nullptr ? MakeFace(*this, id, *element) : nullptr;
}

VObj::CArray<VObj::CPtr<IPageElement>> CTextStorage::GetElements() {
    VObj::CArray<VObj::CPtr<IPageElement>> faces;
    for (const auto& [id, element] : elements) {
        faces.push_back(MakeFace(*this, id, *element));
    }
    return faces;
}

static std::shared_ptr<const CRecognizedText> FindRecognizedText(const CElementPtr& element, const VObj::CGuid& id) {
    if (const auto* const text = ValueOf<CTextElement>(element)) {
        for (const auto& paragraph : text->paragraphs) {
            for (const auto& run : paragraph->places.GetRuns()) {
                if (run.value.text != nullptr && run.value.text->id == id) {
                    return run.value.text;
                }
            }
        }
    }
    return nullptr;
}

std::shared_ptr<const CRecognizedText> CTextStorage::GetRecognizedText(const VObj::CGuid& id) const {
    if (const auto own = FindRecognizedText(Find(id), id)) {
        return own;
    }
    for (const auto& [elementId, element] : elements) {
        if (const auto found = FindRecognizedText(element, id)) {
            return found;
        }
    }
    return nullptr;
}

/// What a table's cells show goes with it.
CElementChanges CTextStorage::WithoutContents(const VObj::CGuid& id) const {
    CElementChanges changes;
    if (const auto* const table = ValueOf<CTextTableGrid>(Find(id))) {
        for (const CTextTableCell& cell : table->cells) {
            changes.emplace(cell.content, nullptr);
        }
    }
    return changes;
}

void CTextStorage::SetElement(const VObj::CGuid& id, CElement element) {
    VObj::Verify(!id.IsNull());
    CElementChanges changes = WithoutContents(id);
    changes[id] = Share(std::move(element));
    Change(std::move(changes), EScope::Elements);
}

void CTextStorage::ChangeTables(CElementChanges changes) {
    CElements changed = elements;
    Apply(changed, changes);
    VObj::Verify(!changed.contains({}) && AreTablesSound(changed));
    Change(std::move(changes), EScope::Elements);
}

void CTextStorage::SetRecognizedText(const VObj::CGuid& id, CRecognizedText text,
                                     Synthesis::TParagraphExtraction extraction) {
    VObj::Verify(IsSound(text));
    text.id = id;
    const VObj::CArray<bool> starts = FindParagraphStarts(text);
    text.readings = {};
    text.room = {};
    text.fonts = {};
    // Equal texts that are one object are compared in no time.
    std::shared_ptr<const CRecognizedText> recognized = FindRecognizedText(Find(id), id);
    if (recognized == nullptr || *recognized != text) {
        recognized = std::make_shared<const CRecognizedText>(std::move(text));
    }
    CTextElement element;
    element.paragraphs = ExtractParagraphs(std::move(recognized), starts, extraction);
    std::erase_if(tokens, [&](const CLexicalToken& token) { return token.text == id; });
    SetElement(id, std::move(element));
}

void CTextStorage::SetTable(const VObj::CGuid& id, CTextTableGrid grid) {
    SortCells(grid);
    CElementChanges changes = WithoutContents(id);
    for (const CTextTableCell& cell : grid.cells) {
        const CElementPtr content = Find(cell.content);
        changes[cell.content] = content != nullptr ? content : Share(CTextElement());
    }
    changes[id] = Share(std::move(grid));
    ChangeTables(std::move(changes));
}

void CTextStorage::SetBarcodeText(const VObj::CGuid& id, VObj::CUnicodeStringView text) {
    SetElement(id, CBarcodeElement{VObj::CUnicodeString(text)});
}

VObj::CPtr<ITextPicture> CTextStorage::GetPicture(const VObj::CGuid& id) {
    if (ValueOf<CPictureElement>(Find(id)) == nullptr) {
        SetElement(id, CPictureElement());
    }
    return VObj::As<ITextPicture>(FindElement(id));
}

bool CTextStorage::IsInCell(const VObj::CGuid& id) const {
    return std::ranges::any_of(elements, [&](const auto& entry) {
        const auto* const table = ValueOf<CTextTableGrid>(entry.second);
        return table != nullptr && std::ranges::find(table->cells, id, &CTextTableCell::content) != table->cells.end();
    });
}

void CTextStorage::RemoveElement(const VObj::CGuid& id) {
    if (Find(id) != nullptr) {
        CElementChanges changes = WithoutContents(id);
        changes[id] = IsInCell(id) ? Share(CTextElement()) : nullptr;
        Change(std::move(changes), EScope::Elements);
    }
}

void CTextStorage::ReplaceContent(CElements newElements) {
    for (const auto& [id, element] : elements) {
        newElements.emplace(id, nullptr);
    }
    Change(std::move(newElements), EScope::Content);
}

void CTextStorage::Clear() {
    tokens.clear();
    ReplaceContent({});
}

void CTextStorage::ResetFormatting() {
    CElementChanges changes;
    for (const auto& [id, element] : elements) {
        if (const auto* const text = ValueOf<CTextElement>(element)) {
            changes.emplace(id, Share(WithoutFormatting(*text)));
        }
    }
    Change(std::move(changes), EScope::Elements);
}

void CTextStorage::SetPage(Kavari::CStoredPageId newPage, VObj::CPtr<IStyleCollection> newStyles) {
    page = newPage;
    styles = std::move(newStyles);
}

bool CTextStorage::NeedsStyles() const {
    const auto isMissing = [this](const auto& run) {
        return !run.value.style.IsNull() && !styles->FindCharacterStyle(run.value.style);
    };
    return styles && std::ranges::any_of(elements, [&](const auto& entry) {
               const auto* const text = ValueOf<CTextElement>(entry.second);
               return text != nullptr && std::ranges::any_of(text->paragraphs, [&](const auto& paragraph) {
                          return std::ranges::any_of(paragraph->params.GetRuns(), isMissing);
                      });
           });
}

void CTextStorage::Serialize(VObj::CArchive& archive) {
    const bool isStoredAlone = archive.IsLoading() && archive.Position() == 0;
    const int32_t form = archive.SerializeVersion(CurrentTextForm);
    if (archive.IsStoring()) {
        archive.Store(page);
        SerializeElements(archive, elements, form);
        archive.Store(tokens);
    } else {
        const auto loadedPage = archive.Load<Kavari::CStoredPageId>();
        CElements loaded;
        SerializeElements(archive, loaded, form);
        auto loadedTokens = form >= 1 ? archive.Load<VObj::CArray<CLexicalToken>>() : VObj::CArray<CLexicalToken>();
        archive.Check(!isStoredAlone || archive.Remaining() == 0);  // zeros would pass for a page without texts
        page = loadedPage;
        tokens = std::move(loadedTokens);
        ReplaceContent(std::move(loaded));
    }
}

}  // namespace TextLayout
