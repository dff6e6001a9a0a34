#pragma once

#include "Foundation/Serialization/BufferedObject.h"

#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/ITextDocumentData.h>

namespace Kavari {

class CEntireDocumentData;

/// The structured text with the pages that it was built from, and their file. The lock of the document-wide data guards
/// them: the file is read when somebody first asks under a lock, and written at its end if something was set.
class CTextDocumentData final : public ITextDocumentData {
public:
    using CPageIds = VObj::CArray<CUniquePageId>;

    explicit CTextDocumentData(CEntireDocumentData& lockedData) noexcept : owner(lockedData) {}

    /// A damaged file raises.
    VObj::CPtr<Text::ITextDocument> GetTextDocument() override;
    /// To be called under the lock for writing. Null removes the text.
    void SetTextDocument(const Text::ITextDocument* document, CPageIds pages);
    /// Stores what was set. Otherwise the end of the lock does it, where a failure is a warning.
    void Flush();

    // In stored form, as portable documents carry it

    /// Needs no lock.
    bool HasTextDocument() const;
    /// Holds nothing when there is no text.
    VObj::CPtr<CBufferedObject> GetBuffered();
    const CPageIds& GetPageIds();
    void SetBuffered(VObj::CPtr<CBufferedObject> text, CPageIds pages);

    // What the lock does (EntireDocumentData.h)

    /// Others may have written since.
    void Forget() noexcept;

private:
    struct CContent {
        VObj::CPtr<CBufferedObject> text;
        CPageIds pageIds;

        void Serialize(VObj::CArchive& archive);
    };

    CEntireDocumentData& owner;
    /// Nothing until somebody asks, or sets it.
    VObj::COptional<CContent> content;
    bool isSet = false;

    VObj::CUnicodeString GetPath() const;
    const CContent& GetContent();
};

}  // namespace Kavari
