#pragma once

#include "OcrExport/Files/PackedPicture.h"
#include "OcrExport/Files/WaitingText.h"

namespace OcrExport {

/// The pictures of an XLS file, each as large as some cells. They themselves stand before the sheets, and wait on the
/// disk until then.
class CXlsPictures {
public:
    explicit CXlsPictures(const VObj::CBaseFile& target) : waiting(target) {}

    /// The cells are counted in columns and rows.
    void Add(const CPackedPicture& picture, const VObj::CRect& cells);
    /// The records that show those which were added since the last sheet.
    std::string FinishSheet();

    /// Those of the book, as records; nothing may be added afterwards.
    std::size_t Finish();
    void Read(const std::function<void(std::string_view)>& take);

private:
    CWaitingText waiting;
    std::size_t waitingLength = 0;
    uint32_t count = 0;
    VObj::CArray<VObj::CRect> ofSheet;
    /// How many shapes each sheet with pictures has.
    VObj::CArray<uint32_t> shapeCounts;
    std::string head;

    std::string MakeShape(uint32_t id, uint32_t picture, const VObj::CRect& cells) const;
};

}  // namespace OcrExport
