#pragma once

#include "Options/PageForOptions.h"

#include <VObj/Errors/Exceptions.h>

namespace Tests {

/// A page without a document, for whoever only asks pages who they are. All else is an internal error.
class CFakePage final : public Kavari::IDocumentPage, public Kavari::IPageForOptions {
    template <class T>
    using CPtr = VObj::CPtr<T>;
    using CText = VObj::CUnicodeString;
    using IEvent = Kavari::IDocumentPageEvent;

public:
    Kavari::CPageId id;
    int32_t number = 0;
    bool isDeleted = false;
    bool isLockHeld = false;
    Kavari::CUniquePageId uniqueId = Kavari::CUniquePageId::Create();
    VObj::CArray<CText> ocrLanguageNames;

    Kavari::CPageId GetId() const override { return id; }
    int32_t GetIndex() const override { return number; }
    bool IsDeleted() const override { return isDeleted; }
    bool IsLocked() const override { return isLockHeld; }
    bool IsLockHeld() const override { return isLockHeld; }
    Kavari::CUniquePageId GetUniquePageId() const override { return uniqueId; }
    VObj::CArray<CText> GetOcrLanguageNames() const override { return ocrLanguageNames; }

    Kavari::IDocument& GetDocument() const override { No(); }
    VObj::CGuid GetGuid() const override { No(); }
    Kavari::CPageChanges GetChanges() const override { No(); }
    CPtr<IEvent> GetLockInfo() override { No(); }
    CPtr<Kavari::ICreatePageEvent> GetCreateEvent() override { No(); }
    CPtr<IEvent> GetImageChangeEvent() override { No(); }
    CPtr<IEvent> GetEditEvent() override { No(); }
    CPtr<Kavari::IRecognizePageEvent> GetRecognizeEvent() override { No(); }
    CPtr<IEvent> GetLayoutChangeEvent() override { No(); }
    CPtr<IEvent> GetSynthesisEvent() override { No(); }
    CPtr<IEvent> GetExportEvent() override { No(); }
    CPtr<IEvent> GetMarkEvent() override { No(); }
    VObj::CArray<Kavari::CErrorText> GetErrors() const override { No(); }
    void RemoveError(int32_t) override { No(); }
    CPtr<Kavari::IDocumentPageWarnings> GetWarnings() override { No(); }
    CText GetLabel() const override { No(); }
    void SetLabel(VObj::CUnicodeStringView) override { No(); }
    int32_t GetCharCount() const override { No(); }
    int32_t GetSuspiciousCharCount() const override { No(); }
    void UpdateStatistics() override { No(); }
    bool HasSignificantBlocks() const override { No(); }
    bool IsDocumentSynthesisRequired() const override { No(); }
    VObj::COptional<bool> IsEmptyPage() const override { No(); }
    VObj::COptional<bool> GetImageContentFlag() const override { No(); }
    int32_t GetTextLayerType() const override { No(); }
    bool HasSourceImage() const override { No(); }
    CPtr<Kavari::IDocumentPageImageInfo> GetImageInfo() override { No(); }
    CPtr<Kavari::ILayout> GetLayout() override { No(); }
    CPtr<TextLayout::ITextStorage> GetTextStorage() override { No(); }
    CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() override { No(); }
    CPtr<TextLayout::IPageStructure> GetPageStructure() override { No(); }
    CPtr<Kavari::IPageObjects> GetPageObjects() override { No(); }
    CPtr<Kavari::IPropertySet> GetShellData() override { No(); }
    void UpdateOutOfDateBlocks() override { No(); }
    void ApplyDocumentDataToText() override { No(); }
    CPtr<Kavari::IImageDocumentContainer> GetImageDocument() override { No(); }
    void ModifyImage(Kavari::TImageOperation, const Kavari::IImageOperationData*) override { No(); }
    void ResetImageDocumentToPlaceholder() override { No(); }
    Undo::IUndoManager* GetImageUndoManager() override { No(); }
    VObj::COptional<Kavari::CPagePreview> GetPreview(const VObj::CSize&, bool) override { No(); }
    bool HasAuxData() const override { No(); }
    int32_t GetAuxDataPageIndex() const override { No(); }
    CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() override { No(); }
    CPtr<AuxInfo::IDocumentAuxData> GetStorageAuxData() override { No(); }

private:
    [[noreturn]] static void No() { VObj::GenerateInternalError(); }
};

}  // namespace Tests
