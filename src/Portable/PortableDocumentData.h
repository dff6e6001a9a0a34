#pragma once

#include "Document/DocumentSynthesis/EntireDocumentData.h"

#include <AuxInfo/IDocumentAuxData.h>
#include <Kavari/PortableParts.h>
#include <Text/ITextDocument.h>

namespace Kavari {

/// What the texts of all pages share, and the structured text, each with the pages that it is of.
class CPortableDocumentOcrData final : public IPortableDocumentOcrData {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortableDocumentOcrData";

    CPortableDocumentOcrData() = default;
    /// The data must be locked.
    explicit CPortableDocumentOcrData(CEntireDocumentData& data);

    VObj::CPtr<TextLayout::IDocumentGlobalData> GetDocumentGlobalData() override;
    VObj::CPtr<Text::ITextDocument> GetTextDocument() override;
    void SetDocumentGlobalData(VObj::CPtr<TextLayout::IDocumentGlobalData> data) override;

    /// The data must be locked for writing.
    void ApplyTo(CEntireDocumentData& data);
    /// Whether the pages of the global data are those of the new document, since nobody has noted them.
    bool NeedsPages() const noexcept { return needsPages; }

    void Serialize(VObj::CArchive& archive) override;

private:
    using CPageIds = VObj::CArray<CUniquePageId>;

    bool needsPages = false;
    CPageIds globalDataPages;
    CPageIds textDocumentPages;
    VObj::CPtr<CBufferedObject> globalData = VObj::Make<CBufferedObject>();
    VObj::CPtr<CBufferedObject> textDocument = VObj::Make<CBufferedObject>();
    // Null until somebody asks for them.
    VObj::CPtr<TextLayout::IDocumentGlobalData> liveGlobalData;
    VObj::CPtr<Text::ITextDocument> liveTextDocument;

    void LoadOldVersion(VObj::CArchive& archive, int32_t version);
};

/// What a PDF file says that several pages come from, and what the file is known by.
class CPortableDocumentAuxData final : public IPortableDocumentAuxData {
public:
    static constexpr const char16_t* ClassName = u"Kavari.PortableDocumentAuxData";

    CPortableDocumentAuxData() = default;
    CPortableDocumentAuxData(VObj::CPtr<CBufferedObject> auxData, CGuidBasedIdentifier id)
        : stored(std::move(auxData)), documentId(id) {}

    VObj::CPtr<AuxInfo::IDocumentAuxData> GetDocumentAuxData() override;
    void SetDocumentAuxData(VObj::CPtr<AuxInfo::IDocumentAuxData> data) override;

    /// Null for none.
    const VObj::CPtr<CBufferedObject>& GetStored() const noexcept { return stored; }
    const CGuidBasedIdentifier& GetDocumentId() const noexcept { return documentId; }

    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CPtr<CBufferedObject> stored;
    CGuidBasedIdentifier documentId;
    /// Null until somebody asks for it.
    VObj::CPtr<AuxInfo::IDocumentAuxData> live;
};

}  // namespace Kavari
