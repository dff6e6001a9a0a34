#pragma once

#include <Kavari/GuidBasedIdentifier.h>
#include <TextLayout/IDocumentGlobalData.h>

namespace Kavari {

/// The global data of a document with the pages that they were made for, and their file "docGDS.dat".
///
/// The version goes up whenever somebody gets them to write, so equal versions mean equal data. Nothing here takes
/// locks.
class CDocumentGlobalData {
public:
    using CPageIds = VObj::CArray<CUniquePageId>;

    /// Null until they are loaded or begun.
    const VObj::CPtr<TextLayout::IDocumentGlobalData>& GetObject() const noexcept { return object; }
    int32_t GetVersion() const noexcept { return version; }
    const CPageIds& GetPageIds() const noexcept { return pageIds; }
    void SetPageIds(CPageIds ids) { pageIds = std::move(ids); }

    /// They are about to be changed.
    void RaiseVersion() noexcept {
        ++version;
        isStored = false;
    }
    /// As good as new, for no pages. An object that is in use gets the new content.
    void Reset();
    /// Takes over the data, but not their version. Without any this one has none either.
    void Assign(const CDocumentGlobalData& other);

    /// Nobody sees half a file.
    void Save(VObj::CUnicodeStringView path);
    /// Answers whether the file had other data than these. What could not be saved before stays, unless somebody has
    /// saved his since. A damaged file raises, and changes nothing.
    bool Load(VObj::CUnicodeStringView path);

private:
    VObj::CPtr<TextLayout::IDocumentGlobalData> object;
    CPageIds pageIds;
    int32_t version = 0;
    /// Whether the file of this version has these data.
    bool isStored = true;
};

}  // namespace Kavari
