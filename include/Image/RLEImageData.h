#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Errors/Exceptions.h>

#include <algorithm>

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
    CRLEImageData(int32_t imageWidth, int32_t imageHeight, CRunRows imageRows)
        : width(imageWidth), height(imageHeight), rows(std::move(imageRows)) {
        VObj::Verify(width >= 0 && width < RowEnd);
        constexpr uint16_t endPair[] = {RowEnd, 65535};
        int32_t count = 0;
        for (auto row = rows.begin(); row != rows.end(); ++count) {
            const auto end = std::search(row, rows.end(), std::begin(endPair), std::end(endPair));
            VObj::Verify(end != rows.end() && (end - row) % 2 == 0 && std::is_sorted(row, end));
            VObj::Verify(row == end || end[-1] <= width);
            row = end + std::size(endPair);
        }
        VObj::Verify(count == height);
    }

    int32_t GetWidth() const noexcept { return width; }
    int32_t GetHeight() const noexcept { return height; }
    const CRunRows& GetRows() const noexcept { return rows; }

private:
    int32_t width;
    int32_t height;
    CRunRows rows;
};

}  // namespace Kavari
