#pragma once

#include "Foundation/Serialization/MultiFileFile.h"
#include "Library/CreatablePropertySet.h"

#include <Kavari/PageIds.h>

namespace Kavari {

/// What synthesis has kept of some pages that belong together.
struct CDocumentSynthesisPageGroupCache {
    /// Known to whoever made the group.
    int32_t key = -1;
    VObj::CArray<CPageId> pages;
    /// Where its properties lie in the cache's container.
    uint32_t stream = 0;
    /// Null until somebody asks for them.
    VObj::CPtr<CCreatablePropertySet> properties;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(key, pages, stream); }
};

/// Property sets for groups of pages. Synthesis makes none here, but documents bring some along that were synthesised
/// elsewhere: they stay until the document's synthesis is begun anew.
class CDocumentSynthesisCache {
public:
    bool IsOpen() const noexcept { return container.IsOpen(); }
    /// Makes the files in the folder if they are missing. A damaged index is a warning; there are no groups then.
    void Open(VObj::CUnicodeStringView folder);
    /// Without `isSaved` the files stay as they were.
    void Close(bool isSaved);

    const VObj::CArray<CDocumentSynthesisPageGroupCache>& GetGroups() const noexcept { return groups; }
    /// What is changed in them is stored by `Close`.
    IPropertySet& GetProperties(std::size_t group);
    /// Removes all groups.
    void Clear();

private:
    CMultiFileFile container;
    uint32_t nextStream = 1;
    VObj::CArray<CDocumentSynthesisPageGroupCache> groups;

    void SerializeIndex(VObj::CArchive& archive);
    void LoadIndex();
    void Store();
};

}  // namespace Kavari
