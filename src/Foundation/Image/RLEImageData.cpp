#include "Foundation/Image/RLEImageData.h"

#include <VObj/Errors/Exceptions.h>

#include <algorithm>
#include <bit>
#include <cstring>

namespace Kavari {

using VObj::Verify;

namespace {

constexpr uint16_t EndPair[] = {RowEnd, 65535};
constexpr std::size_t PixelsPerWord = 64;

/// Takes the first row, without its end, off the front; an empty one when there are no more.
std::span<const uint16_t> TakeRow(std::span<const uint16_t>& rows) {
    const auto length = static_cast<std::size_t>(std::ranges::find(rows, RowEnd) - rows.begin());
    const auto row = rows.first(length);
    rows = rows.subspan(std::min(length + std::size(EndPair), rows.size()));
    return row;
}

/// The next 64 pixels of a row, the first in the highest bit; zeros follow its last byte.
uint64_t TakePixels(std::span<const uint8_t>& row) {
    const std::size_t taken = std::min(row.size(), sizeof(uint64_t));
    uint64_t pixels = 0;
    std::memcpy(&pixels, row.data(), taken);
    row = row.subspan(taken);
    return __builtin_bswap64(pixels);
}

void ConvertRow(std::span<const uint8_t> row, int32_t width, uint64_t whitePixels, CRunRows& rows) {
    uint64_t previous = 0;
    for (int32_t start = 0; start < width; start += PixelsPerWord) {
        const uint64_t black = TakePixels(row) ^ whitePixels;
        uint64_t changes = black ^ (black >> 1 | previous << (PixelsPerWord - 1));
        if (const auto rest = static_cast<std::size_t>(width - start); rest < PixelsPerWord) {
            changes &= ~(~uint64_t{0} >> rest);
        }
        for (; changes != 0; changes &= ~(uint64_t{1} << 63 >> std::countl_zero(changes))) {
            rows.push_back(static_cast<uint16_t>(start + std::countl_zero(changes)));
        }
        previous = black;
    }
}

}  // namespace

void ConvertBitsToRuns(std::span<const uint8_t> bits, int32_t width, CRunRows& rows, bool onesAreBlack,
                       int32_t alignment, int32_t rowCount) {
    Verify(width >= 0 && width < RowEnd && alignment > 0 && rowCount >= 0);
    const auto used = static_cast<std::size_t>(width + 7) / 8;
    const auto unit = static_cast<std::size_t>(alignment);
    const std::size_t stride = (used + unit - 1) / unit * unit;
    Verify(rowCount == 0 || bits.size() >= stride * static_cast<std::size_t>(rowCount - 1) + used);
    for (std::size_t row = 0; row < static_cast<std::size_t>(rowCount); ++row) {
        const std::size_t start = rows.size();
        ConvertRow(bits.subspan(row * stride, used), width, onesAreBlack ? 0 : ~uint64_t{0}, rows);
        if ((rows.size() - start) % 2 != 0) {
            rows.push_back(static_cast<uint16_t>(width));
        }
        rows.insert(rows.end(), std::begin(EndPair), std::end(EndPair));
    }
}

void MergeRowsExclusive(std::span<const uint16_t> a, std::span<const uint16_t> b, CRunRows& rows) {
    // Every position changes the colour, so one that both rows have changes nothing.
    std::ranges::set_symmetric_difference(a, b, std::back_inserter(rows));
    rows.insert(rows.end(), std::begin(EndPair), std::end(EndPair));
}

VObj::CPtr<CRLEImageData> MakeExclusiveOr(const CRLEImageData* a, const CRLEImageData* b) {
    if (a == nullptr && b == nullptr) {
        return nullptr;
    }
    const CRLEImageData none(0, 0, {});
    const CRLEImageData& first = a != nullptr ? *a : none;
    const CRLEImageData& second = b != nullptr ? *b : none;
    const int32_t height = std::max(first.GetHeight(), second.GetHeight());
    Verify(height > 0);
    std::span<const uint16_t> firstRows = first.GetRows();
    std::span<const uint16_t> secondRows = second.GetRows();
    CRunRows rows;
    rows.reserve(firstRows.size() + secondRows.size());
    for (int32_t i = 0; i < height; ++i) {
        MergeRowsExclusive(TakeRow(firstRows), TakeRow(secondRows), rows);
    }
    return VObj::Make<CRLEImageData>(std::max(first.GetWidth(), second.GetWidth()), height, std::move(rows));
}

VObj::CPtr<CRLEImageData> MakeExclusiveOrOfSameSize(const CRLEImageData* a, const CRLEImageData* b) {
    Verify((a == nullptr) == (b == nullptr));
    Verify(a == nullptr || (a->GetWidth() == b->GetWidth() && a->GetHeight() == b->GetHeight()));
    return MakeExclusiveOr(a, b);
}

}  // namespace Kavari
