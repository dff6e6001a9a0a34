#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

#include <span>

/// Black-and-white images as run-length rows.
///
/// A row lists the pixel positions where black starts and where it ends again, ascending, and then
/// RowEnd and 65535. So an empty row is that pair alone, and a position lies below RowEnd.
namespace Kavari {

using CRunRows = VObj::CArray<uint16_t>;
constexpr uint16_t RowEnd = 32767;

/// An image that never changes once it is made.
class CRLEImageData final : public virtual VObj::IObject {
public:
    /// Takes `height` rows, one after the other; anything else is an internal error.
    CRLEImageData(int32_t width, int32_t height, CRunRows rows);

    int32_t GetWidth() const noexcept { return width; }
    int32_t GetHeight() const noexcept { return height; }
    const CRunRows& GetRows() const noexcept { return rows; }

private:
    int32_t width;
    int32_t height;
    CRunRows rows;
};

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
