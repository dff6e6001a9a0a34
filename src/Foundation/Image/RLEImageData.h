#pragma once

#include <Image/RLEImageData.h>

#include <span>

namespace Kavari {

/// Appends rows of packed pixels, the first in the highest bit, as run-length rows. Each packed row
/// fills a multiple of `alignment` bytes, of which the last row needs only those with pixels. A
/// width of RowEnd or more is an internal error.
void ConvertBitsToRuns(std::span<const uint8_t> bits, int32_t width, CRunRows& rows, bool onesAreBlack,
                       int32_t alignment, int32_t rowCount);

/// Appends the row that is black where exactly one of the two is. They are given without their ends.
void MergeRowsExclusive(std::span<const uint16_t> a, std::span<const uint16_t> b, CRunRows& rows);

/// The image that is black where exactly one of the two is, as large as the larger in either
/// direction. A missing image counts as an empty one; null when both are missing.
VObj::CPtr<CRLEImageData> MakeExclusiveOr(const CRLEImageData* a, const CRLEImageData* b);
/// The same of two images of one size; others, and a single missing one, are an internal error.
VObj::CPtr<CRLEImageData> MakeExclusiveOrOfSameSize(const CRLEImageData* a, const CRLEImageData* b);

}  // namespace Kavari
