#pragma once

#include "Text/Elements.h"

#include <Kavari/ListenerList.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/ITextVariantsStorage.h>

namespace TextLayout {

/// Every edit comes down to other elements under some ids. `Change` is the one place where that is recorded, done and
/// told; undoing puts back the elements that were there. Lexical tokens stand apart from all that.
class CTextStorage final : public ITextStorage {
public:
    VObj::CPtr<IPageElement> FindElement(const VObj::CGuid& id) override;
    VObj::CArray<VObj::CPtr<IPageElement>> GetElements() override;
    std::shared_ptr<const CRecognizedText> GetRecognizedText(const VObj::CGuid& id) const override;

    void SetRecognizedText(const VObj::CGuid& id, CRecognizedText text,
                           Synthesis::TParagraphExtraction extraction) override;
    void SetTable(const VObj::CGuid& id, CTextTableGrid grid) override;
    void SetBarcodeText(const VObj::CGuid& id, VObj::CUnicodeStringView text) override;
    VObj::CPtr<ITextPicture> GetPicture(const VObj::CGuid& id) override;
    void RemoveElement(const VObj::CGuid& id) override;
    void Clear() override;
    void ResetFormatting() override;

    VObj::CArray<CLexicalToken> GetLexicalTokens() const override { return tokens; }
    void SetLexicalTokens(VObj::CArray<CLexicalToken> newTokens) override { tokens = std::move(newTokens); }

    void SetPage(Kavari::CStoredPageId newPage, VObj::CPtr<IStyleCollection> newStyles) override;
    Kavari::CStoredPageId GetPage() const override { return page; }
    bool NeedsStyles() const override;
    void SetVariantsSupplier(VObj::CPtr<ITextVariantsSupplier> supplier) override {
        variantsSupplier = std::move(supplier);
    }

    void AddListener(ITextStorageListener& listener, int32_t priority) override { listeners.Add(listener, priority); }
    void RemoveListener(ITextStorageListener& listener) override { listeners.Remove(listener); }

    /// Version 1, the page, the elements (StoredTexts.cpp) and, since version 1, the lexical tokens. The version is the
    /// form of the texts.
    void Serialize(VObj::CArchive& archive) override;

    // For the elements that are handed out.

    /// Null when there is none.
    CElementPtr Find(const VObj::CGuid& id) const { return FindIn(elements, id); }
    void SetElement(const VObj::CGuid& id, CElement element);
    /// For changes that tables take part in. What would not fit together afterwards is an internal error.
    void ChangeTables(CElementChanges changes);
    /// Null when the page has none, or nobody leads there.
    VObj::CPtr<ITextVariantsStorage> GetVariants() const {
        return variantsSupplier ? variantsSupplier->GetTextVariantsStorage() : nullptr;
    }

private:
    class CUndoEvent;
    enum class EScope { Elements, Content };

    CElements elements;
    VObj::CArray<CLexicalToken> tokens;
    Kavari::CStoredPageId page;
    VObj::CPtr<IStyleCollection> styles;
    VObj::CPtr<ITextVariantsSupplier> variantsSupplier;
    Kavari::CListenerList<ITextStorageListener, Kavari::ESendMode::Snapshot> listeners;

    void Change(CElementChanges changes, EScope scope);
    void ReplaceContent(CElements newElements);
    CElementChanges WithoutContents(const VObj::CGuid& id) const;
    bool IsInCell(const VObj::CGuid& id) const;
    CTextStorageChange Describe(const VObj::CGuid& id, const CElementPtr& before, const CElementPtr& after) const;
    bool IsRunningTitle(const CTextElement& text, std::size_t from, std::size_t to) const;
};

}  // namespace TextLayout
