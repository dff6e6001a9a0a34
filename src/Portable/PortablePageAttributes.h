#pragma once

#include "Document/Records/BatchPageAttributes.h"

#include <Kavari/PortableParts.h>

namespace Kavari {

/// A page's record on its way to another document. What only its own document can know stays behind: which data are
/// stored, and where they lie.
class CPortablePageAttributes final : public IPortablePageAttributes {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortablePageAttributes";

    /// An empty one, to be loaded.
    CPortablePageAttributes() = default;
    CPortablePageAttributes(const CBatchPageAttributes& pageRecord, bool keepsSourcePassword);

    VObj::CPtr<IRecognizePageEvent> GetRecognizeEvent() const override;
    VObj::CPtr<IDocumentPageEvent> GetLayoutChangeEvent() const override;
    VObj::CPtr<IDocumentPageEvent> GetMarkEvent() const override;
    VObj::CPtr<IDocumentPageEvent> GetExportEvent() const override;
    VObj::CPtr<ICreatePageEvent> GetCreateEvent() const override;
    VObj::CPtr<IDocumentPageEvent> GetSynthesisEvent() const override;
    VObj::CPtr<IDocumentPageEvent> GetImageChangeEvent() const override;
    VObj::CPtr<IDocumentPageEvent> GetEditEvent() const override;
    VObj::CArray<CErrorText> GetErrors() const override { return record.errors; }
    VObj::CPtr<IDocumentPageWarnings> GetWarnings() const override;
    VObj::CUnicodeString GetLabel() const override { return record.label; }
    int32_t GetCharCount() const override { return record.charCount; }
    int32_t GetSuspiciousCharCount() const override { return record.suspiciousCharCount; }
    VObj::CPtr<IDocumentPageImageInfo> GetImageInfo() const override;

    /// Changes what travels in the record of another page, and leaves the rest. The page keeps its ids; the unique one
    /// is for the caller to take over.
    void ApplyTo(CBatchPageAttributes& target) const;
    const CBatchPageAttributes& GetRecord() const noexcept { return record; }
    /// Null when none came along.
    const CUniquePageId& GetUniqueId() const noexcept { return uniqueId; }
    /// Nothing unless it was to travel.
    const VObj::COptional<VObj::CUnicodeString>& GetSourcePassword() const noexcept { return sourcePassword; }

    void Serialize(VObj::CArchive& archive) override;

private:
    CBatchPageAttributes record;
    /// False for a record that says nothing of the picture.
    bool knowsImage = true;
    VObj::COptional<VObj::CUnicodeString> sourcePassword;
    VObj::COptional<VObj::CGuid> guid;
    VObj::COptional<CStoredPageId> storedId;
    CUniquePageId uniqueId;
    VObj::COptional<VObj::CEnumSet<TBlockType>> blockTypes;

    void SerializeImage(VObj::CArchive& archive);
    void SerializePassword(VObj::CArchive& archive);
};

}  // namespace Kavari
