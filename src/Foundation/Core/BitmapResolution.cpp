/// A bitmap object of 32 bytes:
///
///      0   type int32, width int32, height int32, bytes per row int32
///     16   planes uint16, bits per pixel uint16, 4 unused bytes, address of the pixels
///
/// One of 104 bytes begins with the same fields; its packed header follows at 32.

#include "Foundation/Core/BitmapResolution.h"

#include <VObj/Errors/Exceptions.h>

#include <cstring>

namespace Ravik {

namespace {

constexpr std::size_t DeviceBitmapSize = 32;
constexpr std::size_t MemoryBitmapSize = 104;
static_assert(sizeof(CDibHeader) == 40);

template <class T>
T ReadAt(std::span<const uint8_t> bytes, std::size_t offset) {
    T value;
    std::memcpy(&value, bytes.subspan(offset, sizeof(T)).data(), sizeof(T));
    return value;
}

int32_t ToDotsPerInch(int32_t pixelsPerMetre) {
    VObj::Verify(pixelsPerMetre >= 0);
    constexpr int64_t inchesPerHundredMetres = 3937;
    return static_cast<int32_t>((int64_t{pixelsPerMetre} * 100 + inchesPerHundredMetres - 1) / inchesPerHundredMetres);
}

}  // namespace

CDibHeader GetDibHeader(std::span<const uint8_t> dib) {
    if (dib.size() < sizeof(CDibHeader)) {
        VObj::GenerateCheck(VObj::ERR_NO_GDI_RESOURCE);
    }
    return ReadAt<CDibHeader>(dib, 0);
}

CDibHeader GetBitmapHeader(std::span<const uint8_t> bitmap) {
    if (bitmap.size() != DeviceBitmapSize && bitmap.size() != MemoryBitmapSize) {
        VObj::GenerateCheck(VObj::ERR_NO_GDI_RESOURCE);
    }
    if (bitmap.size() == MemoryBitmapSize) {
        const auto header = ReadAt<CDibHeader>(bitmap, DeviceBitmapSize);
        if (header.size == sizeof(CDibHeader)) {
            return header;
        }
    }
    CDibHeader header{};
    header.size = sizeof(CDibHeader);
    header.width = ReadAt<int32_t>(bitmap, 4);
    header.height = ReadAt<int32_t>(bitmap, 8);
    header.planes = ReadAt<uint16_t>(bitmap, 16);
    header.bitCount = ReadAt<uint16_t>(bitmap, 18);
    return header;
}

int32_t GetDibHorizontalResolution(std::span<const uint8_t> dib) {
    return ToDotsPerInch(GetDibHeader(dib).horizontalPixelsPerMetre);
}

int32_t GetDibVerticalResolution(std::span<const uint8_t> dib) {
    return ToDotsPerInch(GetDibHeader(dib).verticalPixelsPerMetre);
}

int32_t GetBitmapHorizontalResolution(std::span<const uint8_t> bitmap) {
    return ToDotsPerInch(GetBitmapHeader(bitmap).horizontalPixelsPerMetre);
}

int32_t GetBitmapVerticalResolution(std::span<const uint8_t> bitmap) {
    return ToDotsPerInch(GetBitmapHeader(bitmap).verticalPixelsPerMetre);
}

}  // namespace Ravik
