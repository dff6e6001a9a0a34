#pragma once

#include <DocumentProcessing/Blocks.h>

#include <set>

namespace Kavari {

/// "Kavari.OcrLanguagesStorage": the names of the languages that a page's texts were read in.
class COcrLanguagesStorage final : public VObj::IObject {
public:
    using CBlocks = VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>;

    const std::set<VObj::CUnicodeString>& GetNames() const noexcept { return names; }
    /// Takes the names from the blocks that are about to be read, which are all of the page.
    void Fill(const CBlocks& blocks);
    /// The same for some of them.
    void Add(const CBlocks& blocks);

    /// Version 0, the count as int32, the names in order.
    void Serialize(VObj::CArchive& archive) override;

private:
    std::set<VObj::CUnicodeString> names;
};

}  // namespace Kavari
