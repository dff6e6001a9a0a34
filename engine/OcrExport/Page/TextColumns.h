#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// What scans and recognition leave between a text and its neighbour, or take from it.
inline int32_t GetTolerance(const CPage& page) {
    return page.resolution / 12;
}

/// Whether a block is a text that may run on in columns.
inline bool IsRunningText(const CBlock& block) {
    return IsPlainText(block) && block.IsInFlow();
}

/// Those of a text as papers and magazines have them, from left to right: equally wide, and full of lines. Empty for
/// any other page.
VObj::CArray<VObj::CInterval> FindTextColumns(const CPage& page);

/// The only one of such columns that a block stands in; null for one that reaches over several, or out of one beside
/// its text. Texts may reach out into a margin.
const VObj::CInterval* FindTextColumn(const CPage& page, std::span<const VObj::CInterval> columns, const CBlock& block);

}  // namespace OcrExport
