#pragma once

#include <DocumentProcessing/Blocks.h>

#include <set>

namespace Kavari {

/// "Kavari.OcrLanguagesStorage": the names of the languages that a page's texts were read in.
class COcrLanguagesStorage final : public VObj::IObject {
public:
    const std::set<VObj::CUnicodeString>& GetNames() const noexcept { return names; }
    /// Takes the names from the blocks that are about to be read.
    void Fill(const VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>& blocks);

    /// Version 0, the count as int32, the names in order.
    void Serialize(VObj::CArchive& archive) override;

private:
    std::set<VObj::CUnicodeString> names;
};

}  // namespace Kavari
