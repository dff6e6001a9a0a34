#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// Marks texts that go on overleaf. Documents say so only if synthesis was asked for it, and not once pages were moved.
class CPageTurn {
public:
    /// Pages come in their order.
    void Mark(CPage& page);
    /// Whether the last page ends in the middle of a sentence.
    bool EndsOpen() const;
    /// Whether its last paragraph is an item of a list, of which others may follow overleaf.
    bool EndsInList() const;
    /// Whether it does so with this paragraph, where the next word had no room: the rest may stand overleaf.
    bool EndsOpenWith(const CParagraph& paragraph) const;

private:
    int32_t lastPage = 0;
    /// The last paragraph of its text.
    VObj::COptional<CParagraph> end;
    int32_t endRight = 0;
};

}  // namespace OcrExport
