#include "Imaging/Encoded.h"

#include <VObj/Errors/ImageErrors.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>

/// Device-independent bitmaps, all numbers little-endian:
///
///     header size     uint32; 12 in the oldest form, whose width and height are uint16
///     width, height   int32; a negative height means that the uppermost row comes first
///     planes, bits    uint16 each; 1, 4, 8, 16, 24 or 32 bits for a pixel
///     compression     uint32; 0 none, 1 and 2 runs, 3 and 6 masks for the colours
///     image size      uint32, not needed
///     resolutions     int32 each, pixels per metre
///     palette size    uint32, 0 for all
///     ...
///     masks           three or four, when the header ends before them
///     palette         blue, green, red and an unused byte each; without that byte in the oldest form
///     rows            from the lowest up, each a multiple of 4 bytes
namespace Image {

namespace {

enum class ECompression : uint32_t { None = 0, Runs8 = 1, Runs4 = 2, Masks = 3, MasksWithAlpha = 6 };

struct CHeader {
    uint32_t size;
    int32_t width;
    int32_t height;
    bool isTopDown;
    uint16_t bits;
    ECompression compression;
    int32_t horizontalPerMetre;
    int32_t verticalPerMetre;
    uint32_t paletteSize;
};

class CDibReader {
public:
    CDibReader(std::span<const uint8_t> dibBytes, VObj::CUnicodeStringView dibName) : bytes(dibBytes), name(dibName) {}

    CPix Read(int64_t pixelsAt) {
        ReadHeader();
        ReadPalette();
        CheckSize(ChooseType(), header.width, header.height, name);
        if (pixelsAt > 0) {
            position = static_cast<std::size_t>(pixelsAt);
        }
        Check(position <= bytes.size());
        const bool hasRuns = header.compression == ECompression::Runs8 || header.compression == ECompression::Runs4;
        // Before memory is taken for pixels that are not there: a run has two bytes for up to 255 of them.
        const std::size_t rest = bytes.size() - position;
        Check(hasRuns ? rest * 255 >= static_cast<std::size_t>(header.width) * static_cast<std::size_t>(header.height)
                      : rest >= GetRowSize() * (header.height - 1U) + GetUsedSize());
        CPix pix = CreatePix(ChooseType(), {header.width, header.height});
        const auto resolution = [](int32_t perMetre) { return static_cast<int32_t>(std::lround(perMetre * 0.0254)); };
        pixSetResolution(pix.get(), resolution(header.horizontalPerMetre), resolution(header.verticalPerMetre));
        if (hasRuns) {
            ReadRuns(pix.get());
        } else {
            ReadRows(pix.get());
        }
        return pix;
    }

private:
    std::span<const uint8_t> bytes;
    VObj::CUnicodeStringView name;
    std::size_t position = 0;
    CHeader header{};
    /// As pixels hold colours.
    std::array<uint32_t, 256> palette{};
    std::array<uint32_t, 3> masks{};

    void Check(bool condition) const {
        if (!condition) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
        }
    }

    template <class T>
    T Take() {
        Check(bytes.size() - position >= sizeof(T));
        T value;
        std::memcpy(&value, bytes.data() + position, sizeof(T));
        position += sizeof(T);
        return value;
    }

    void ReadHeader() {
        header.size = Take<uint32_t>();
        const bool isOldest = header.size == 12;
        Check(isOldest || (header.size >= 40 && header.size <= 256));
        header.width = isOldest ? Take<uint16_t>() : Take<int32_t>();
        const int64_t height = isOldest ? Take<uint16_t>() : Take<int32_t>();
        header.isTopDown = height < 0;
        CheckSize(EColorType::BlackAndWhite, header.width, std::abs(height), name);
        header.height = static_cast<int32_t>(std::abs(height));
        Take<uint16_t>();
        header.bits = Take<uint16_t>();
        if (!isOldest) {
            header.compression = static_cast<ECompression>(Take<uint32_t>());
            Take<uint32_t>();
            header.horizontalPerMetre = std::clamp(Take<int32_t>(), 0, 1'000'000);
            header.verticalPerMetre = std::clamp(Take<int32_t>(), 0, 1'000'000);
            header.paletteSize = Take<uint32_t>();
        }
        const bool hasMasks =
            header.compression == ECompression::Masks || header.compression == ECompression::MasksWithAlpha;
        constexpr uint16_t depths[] = {1, 4, 8, 16, 24, 32};
        Check(std::ranges::count(depths, header.bits) != 0 && (!hasMasks || header.bits == 16 || header.bits == 32) &&
              (header.compression != ECompression::Runs8 || header.bits == 8) &&
              (header.compression != ECompression::Runs4 || header.bits == 4) &&
              (hasMasks || header.compression <= ECompression::Runs4));
        masks = header.bits == 16 ? std::array<uint32_t, 3>{0x7C00, 0x03E0, 0x001F}
                                  : std::array<uint32_t, 3>{0xFF0000, 0x00FF00, 0x0000FF};
        if (hasMasks) {
            position = 40;
            masks = {Take<uint32_t>(), Take<uint32_t>(), Take<uint32_t>()};
        }
        const std::size_t maskSize = header.compression == ECompression::MasksWithAlpha ? 16 : 12;
        position = header.size + (hasMasks && header.size == 40 ? maskSize : 0);
        Check(position <= bytes.size());
    }

    void ReadPalette() {
        const uint32_t most = header.bits <= 8 ? 1U << header.bits : 0;
        const uint32_t count = header.paletteSize == 0 ? most : header.paletteSize;
        const std::size_t entrySize = header.size == 12 ? 3 : 4;
        Check((bytes.size() - position) / entrySize >= count);
        for (uint32_t i = 0; i < std::min(count, most); ++i) {
            const uint8_t* const entry = bytes.data() + position + i * entrySize;
            palette[i] = ToPixel(entry[2], entry[1], entry[0]);
        }
        position += count * entrySize;
    }

    static uint32_t ToPixel(uint32_t red, uint32_t green, uint32_t blue) { return red << 24 | green << 16 | blue << 8; }

    EColorType ChooseType() const {
        return header.bits > 8 ? EColorType::Color : FindType(std::span(palette).first(std::size_t{1} << header.bits));
    }

    /// The last row may lack what fills it up to a multiple of 4 bytes.
    std::size_t GetUsedSize() const { return (static_cast<std::size_t>(header.width) * header.bits + 7) / 8; }
    std::size_t GetRowSize() const { return (GetUsedSize() + 3) / 4 * 4; }

    int32_t ToRow(int32_t line) const { return header.isTopDown ? line : header.height - 1 - line; }

    uint32_t Scale(uint32_t value, uint32_t mask) const {
        if (mask == 0) {
            return 0;
        }
        const uint32_t most = mask >> std::countr_zero(mask);
        return static_cast<uint32_t>(uint64_t{(value & mask) >> std::countr_zero(mask)} * 255 / most);
    }

    uint32_t GetPixel(const uint8_t* row, std::size_t x) const {
        switch (header.bits) {
            case 1:
                return palette[row[x / 8] >> (7 - x % 8) & 1];
            case 4:
                return palette[x % 2 == 0 ? row[x / 2] >> 4 : row[x / 2] & 15];
            case 8:
                return palette[row[x]];
            case 24:
                return ToPixel(row[3 * x + 2], row[3 * x + 1], row[3 * x]);
            default:
                break;
        }
        uint32_t value = 0;
        std::memcpy(&value, row + x * header.bits / 8, header.bits / 8);
        return ToPixel(Scale(value, masks[0]), Scale(value, masks[1]), Scale(value, masks[2]));
    }

    void ReadRows(PIX* pix) {
        const std::size_t rowSize = GetRowSize();
        for (int32_t line = 0; line < header.height; ++line) {
            const uint8_t* const row = bytes.data() + position + static_cast<std::size_t>(line) * rowSize;
            for (int32_t x = 0; x < header.width; ++x) {
                PutPixel(pix, x, ToRow(line), GetPixel(row, static_cast<std::size_t>(x)));
            }
        }
    }

    /// Pairs {count, value}; a count of 0 introduces the end of a row (0) or of the image (1), a step (2), or that many
    /// pixels as they are, on an even number of bytes.
    void ReadRuns(PIX* pix) {
        int32_t x = 0;
        int32_t line = 0;
        const auto put = [&](uint32_t index) {
            if (x < header.width && line < header.height) {
                PutPixel(pix, x, ToRow(line), palette[index]);
            }
            ++x;
        };
        const auto half = [&](uint8_t value, int32_t i) -> uint32_t {
            return header.bits == 8 ? value : i % 2 == 0 ? value >> 4 : value & 15;
        };
        pixSetAll(pix);
        while (line < header.height && bytes.size() - position >= 2) {
            const auto count = Take<uint8_t>();
            const auto value = Take<uint8_t>();
            if (count > 0) {
                for (int32_t i = 0; i < count; ++i) {
                    put(half(value, i));
                }
            } else if (value == 0) {
                x = 0;
                ++line;
            } else if (value == 1) {
                return;
            } else if (value == 2) {
                x += Take<uint8_t>();
                line += Take<uint8_t>();
            } else {
                uint8_t taken = 0;
                const int32_t perByte = header.bits == 8 ? 1 : 2;
                for (int32_t i = 0; i < value; ++i) {
                    taken = i % perByte == 0 ? Take<uint8_t>() : taken;
                    put(half(taken, i));
                }
                position += static_cast<std::size_t>((value + perByte - 1) / perByte % 2);
                Check(position <= bytes.size());
            }
        }
        Check(line >= header.height);
    }
};

}  // namespace

CPix DecodeDib(std::span<const uint8_t> dib, int64_t pixelsAt, VObj::CUnicodeStringView name) {
    return CDibReader(dib, name).Read(pixelsAt);
}

}  // namespace Image
