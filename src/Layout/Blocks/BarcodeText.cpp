#include "Layout/Blocks/BarcodeText.h"

#include "Layout/BlockImpl.h"

namespace Kavari {

using VObj::Verify;

namespace {

class CBarcodeTextUndoEvent final : public CBlockBaseUndoEvent {
public:
    CBarcodeTextUndoEvent(const CBlockImpl& block, CBarcodeText::CValues valuesBefore)
        : CBlockBaseUndoEvent(block), values(std::move(valuesBefore)) {}

    void Apply() override { GetOwner().GetOwned<CBarcodeText>().SetValues(values); }

private:
    const CBarcodeText::CValues values;
};

}  // namespace

void CBarcodeSymbolFields::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(character, confidence, firstFlag, secondFlag, thirdFlag);
    archive.Check(confidence <= HighestConfidence);
}

template <class T>
void CBarcodeSymbol::Set(T F::*field, T value) {
    if (fields.*field == value) {
        return;
    }
    if (text != nullptr) {
        // A listener may delete the symbol.
        const VObj::CPtr<CBarcodeSymbol> self(this);
        text->Change([&] { fields.*field = value; });
    } else {
        fields.*field = value;
    }
}

CBarcodeText::~CBarcodeText() {
    Resize(0);
}

/// An edit of many symbols in one step of undo keeps them once.
template <class Action>
void CBarcodeText::Change(Action&& action) {
    CBlockNotifyHelper scope(GetBlock(), TBlockChangeKind::Data);
    if (Undo::IUndoManager* const history = GetUndoStack()) {
        const auto* const last = dynamic_cast<const CBarcodeTextUndoEvent*>(history->GetLastEventInGroup());
        if (last == nullptr || !last->IsOf(*GetBlock())) {
            history->AddEvent(VObj::Make<CBarcodeTextUndoEvent>(*GetBlock(), GetValues()));
        }
    }
    action();
    scope.Close();
}

IBarcodeSymbol* CBarcodeText::GetAt(int32_t index) const {
    Verify(index >= 0 && index < GetCount());
    return symbols[static_cast<std::size_t>(index)].Get();
}

void CBarcodeText::DeleteAt(int32_t index) {
    Verify(index >= 0 && index < GetCount());
    const VObj::CPtr<CBarcodeSymbol> deleted = symbols[static_cast<std::size_t>(index)];
    Change([&] {
        std::erase(symbols, deleted);
        deleted->text = nullptr;
    });
}

IBarcodeSymbol& CBarcodeText::AddNew() {
    const auto added = VObj::Make<CBarcodeSymbol>(this);
    Change([&] { symbols.push_back(added); });
    return *added;
}

VObj::CUnicodeString CBarcodeText::GetText() const {
    VObj::CUnicodeString text;
    for (const auto& symbol : symbols) {
        text.push_back(symbol->fields.character);
    }
    return text;
}

CBarcodeText::CValues CBarcodeText::GetValues() const {
    CValues values;
    values.reserve(symbols.size());
    for (const auto& symbol : symbols) {
        values.push_back(symbol->fields);
    }
    return values;
}

void CBarcodeText::SetValues(const CValues& values) {
    if (values != GetValues()) {
        Change([&] {
            Resize(values.size());
            for (std::size_t i = 0; i < values.size(); ++i) {
                symbols[i]->fields = values[i];
            }
        });
    }
}

void CBarcodeText::Resize(std::size_t count) {
    while (symbols.size() > count) {
        symbols.back()->text = nullptr;
        symbols.pop_back();
    }
    while (symbols.size() < count) {
        symbols.push_back(VObj::Make<CBarcodeSymbol>(this));
    }
}

void CBarcodeText::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    CValues values = GetValues();
    values.resize(archive.SerializeCount(values.size(), CBarcodeSymbolFields::Size));
    for (CBarcodeSymbolFields& symbol : values) {
        archive.Serialize(symbol);
    }
    if (archive.IsLoading()) {
        SetValues(values);
    }
}

}  // namespace Kavari
