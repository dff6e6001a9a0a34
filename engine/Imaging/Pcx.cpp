#include "Imaging/Pcx.h"

#include <VObj/Errors/ImageErrors.h>

#include <algorithm>
#include <array>

namespace Image {

namespace {

constexpr std::size_t HeaderSize = 128;
constexpr std::size_t PaletteSize = 256 * 3;
constexpr uint32_t DcxMark = 0x3ADE68B1;

uint32_t ReadNumber(std::span<const uint8_t> bytes, std::size_t at, std::size_t size) {
    uint32_t value = 0;
    for (std::size_t i = 0; i < size; ++i) {
        value |= uint32_t{bytes[at + i]} << 8 * i;
    }
    return value;
}

void WriteNumber(VObj::CBytes& bytes, std::size_t at, std::size_t size, uint32_t value) {
    for (std::size_t i = 0; i < size; ++i) {
        bytes[at + i] = static_cast<uint8_t>(value >> 8 * i);
    }
}

class CPcxReader {
public:
    CPcxReader(std::span<const uint8_t> pcxBytes, VObj::CUnicodeStringView pcxName) : bytes(pcxBytes), name(pcxName) {}

    CPcxHeader ReadHeader() {
        Check(IsPcx(bytes));
        bits = bytes[3];
        planes = bytes[65];
        rowSize = ReadNumber(bytes, 66, 2);
        const auto edge = [this](std::size_t at) { return static_cast<int32_t>(ReadNumber(bytes, at, 2)); };
        const VObj::CSize size{edge(8) - edge(4) + 1, edge(10) - edge(6) + 1};
        Check((bits == 1 || bits == 2 || bits == 4 || bits == 8) && planes >= 1 && planes <= 4);
        Check(rowSize * 8 >= static_cast<std::size_t>(size.width) * bits && (bits * planes <= 8 || IsTrueColor()));
        ReadPalette();
        const EColorType type =
            IsTrueColor() ? EColorType::Color : FindType(std::span(palette).first(std::size_t{1} << bits * planes));
        CheckSize(type, size.width, size.height, name);
        return {type, size, edge(12), edge(14)};
    }

    CPix Read() {
        const CPcxHeader header = ReadHeader();
        // Before memory is taken for rows that are not there: a run has two bytes for up to 63.
        Check((bytes.size() - HeaderSize) * 32 >= rowSize * planes * static_cast<std::size_t>(header.size.height));
        CPix pix = CreatePix(header.type, header.size);
        pixSetResolution(pix.get(), header.horizontalResolution, header.verticalResolution);
        VObj::CArray<uint8_t> row(rowSize * planes);
        for (int32_t y = 0; y < header.size.height; ++y) {
            std::ranges::generate(row, [this] { return TakeByte(); });
            for (int32_t x = 0; x < header.size.width; ++x) {
                PutPixel(pix.get(), x, y, GetPixel(row, static_cast<std::size_t>(x)));
            }
        }
        return pix;
    }

private:
    const std::span<const uint8_t> bytes;
    const VObj::CUnicodeStringView name;
    std::size_t position = HeaderSize;
    std::size_t bits = 0;
    std::size_t planes = 0;
    std::size_t rowSize = 0;
    std::array<uint32_t, 256> palette{};
    int32_t runLength = 0;
    uint8_t runByte = 0;

    void Check(bool isSound) const {
        if (!isSound) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
        }
    }
    /// Red, green and blue in planes of their own.
    bool IsTrueColor() const { return bits == 8 && planes >= 3; }
    void ReadPalette() {
        const bool isLarge =
            bits == 8 && bytes.size() > HeaderSize + PaletteSize && bytes[bytes.size() - PaletteSize - 1] == 12;
        const std::span<const uint8_t> colors = isLarge ? bytes.last(PaletteSize) : bytes.subspan(16, 48);
        for (std::size_t i = 0; i < colors.size() / 3; ++i) {
            palette[i] =
                uint32_t{colors[i * 3]} << 24 | uint32_t{colors[i * 3 + 1]} << 16 | uint32_t{colors[i * 3 + 2]} << 8;
        }
        if (bits * planes == 1 && palette[0] == palette[1]) {
            palette[0] = 0;
            palette[1] = 0xFFFFFF00;
        }
        for (std::size_t i = 0; bits == 8 && !isLarge && i < palette.size(); ++i) {
            palette[i] = static_cast<uint32_t>(i) * 0x01010100;
        }
    }
    uint8_t TakeByte() {
        constexpr uint8_t runMark = 0xC0;
        if (runLength == 0) {
            Check(position < bytes.size());
            runByte = bytes[position++];
            runLength = 1;
            if (bytes[2] == 1 && runByte >= runMark) {
                Check(position < bytes.size());
                runLength = std::max(runByte - runMark, 1);
                runByte = bytes[position++];
            }
        }
        --runLength;
        return runByte;
    }
    uint32_t GetPixel(const VObj::CArray<uint8_t>& row, std::size_t x) const {
        if (IsTrueColor()) {
            return uint32_t{row[x]} << 24 | uint32_t{row[rowSize + x]} << 16 | uint32_t{row[2 * rowSize + x]} << 8;
        }
        std::size_t index = 0;
        for (std::size_t plane = 0; plane < planes; ++plane) {
            const std::size_t at = x * bits;
            const std::size_t part = row[plane * rowSize + at / 8] >> (8 - bits - at % 8) & ((1U << bits) - 1);
            index |= part << plane * bits;
        }
        return palette[index];
    }
};

void AddPacked(VObj::CBytes& packed, std::span<const uint8_t> row) {
    constexpr uint8_t runMark = 0xC0;
    constexpr std::ptrdiff_t longestRun = 63;
    for (auto at = row.begin(); at != row.end();) {
        const auto end = std::find_if(at, row.end(), [=](uint8_t byte) { return byte != *at; });
        const auto count = std::min(end - at, longestRun);
        if (count > 1 || *at >= runMark) {
            packed.push_back(static_cast<uint8_t>(runMark + count));
        }
        packed.push_back(*at);
        at += count;
    }
}

}  // namespace

bool IsPcx(std::span<const uint8_t> bytes) {
    return bytes.size() > HeaderSize && bytes[0] == 10 && bytes[1] <= 5 && bytes[2] <= 1 && bytes[3] >= 1 &&
           bytes[3] <= 8;
}

CPcxHeader ReadPcxHeader(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name) {
    return CPcxReader(bytes, name).ReadHeader();
}

CPix DecodePcx(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name) {
    return CPcxReader(bytes, name).Read();
}

VObj::CBytes EncodePcx(const PIX* pix) {
    const CPixels pixels = GetPixels(pix);
    const auto [width, height] = pixels.size;
    VObj::Verify(width <= UINT16_MAX && height <= UINT16_MAX);
    const bool isBinary = pixels.type == EColorType::BlackAndWhite;
    const std::size_t planes = pixels.type == EColorType::Color ? 3 : 1;
    const auto rowSize = static_cast<std::size_t>(isBinary ? (width + 15) / 16 * 2 : (width + 1) / 2 * 2);
    VObj::CBytes bytes(HeaderSize);
    bytes[0] = 10;
    bytes[1] = 5;
    bytes[2] = 1;
    bytes[3] = isBinary ? 1 : 8;
    WriteNumber(bytes, 8, 2, static_cast<uint32_t>(width - 1));
    WriteNumber(bytes, 10, 2, static_cast<uint32_t>(height - 1));
    WriteNumber(bytes, 12, 2, static_cast<uint32_t>(pixGetXRes(const_cast<PIX*>(pix))));
    WriteNumber(bytes, 14, 2, static_cast<uint32_t>(pixGetYRes(const_cast<PIX*>(pix))));
    std::fill_n(bytes.begin() + 19, 3, uint8_t{255});  // black and white
    bytes[65] = static_cast<uint8_t>(planes);
    WriteNumber(bytes, 66, 2, static_cast<uint32_t>(rowSize));
    bytes[68] = 1;
    VObj::CArray<uint8_t> row(rowSize);
    for (int32_t y = 0; y < height; ++y) {
        for (std::size_t plane = 0; plane < planes; ++plane) {
            for (int32_t x = 0; x < (isBinary ? (width + 7) / 8 : width); ++x) {
                row[static_cast<std::size_t>(x)] =
                    planes == 3 ? static_cast<uint8_t>(pixels.Row(y)[x] >> (24 - 8 * plane))
                                : static_cast<uint8_t>(GET_DATA_BYTE(pixels.Row(y), x) ^ (isBinary ? 0xFF : 0));
            }
            AddPacked(bytes, row);
        }
    }
    if (pixels.type == EColorType::Gray) {
        bytes.push_back(12);
        for (int32_t level = 0; level < 256; ++level) {
            bytes.insert(bytes.end(), 3, static_cast<uint8_t>(level));
        }
    }
    return bytes;
}

VObj::CArray<CFilePart> FindDcxPages(std::span<const uint8_t> head, int64_t fileSize) {
    VObj::CArray<CFilePart> pages;
    if (head.size() < 8 || ReadNumber(head, 0, 4) != DcxMark) {
        return pages;
    }
    for (std::size_t at = 4; at + 4 <= std::min(head.size(), DcxHeadSize) && ReadNumber(head, at, 4) != 0; at += 4) {
        pages.push_back({std::min<int64_t>(ReadNumber(head, at, 4), fileSize), 0});
    }
    for (CFilePart& page : pages) {
        int64_t end = fileSize;  // the pages may stand in any order
        for (const CFilePart& other : pages) {
            end = other.begin > page.begin ? std::min(end, other.begin) : end;
        }
        page.size = end - page.begin;
    }
    return pages;
}

VObj::CBytes JoinDcxPages(std::span<const VObj::CBytes> pages) {
    VObj::CBytes joined((pages.size() + 2) * 4);
    WriteNumber(joined, 0, 4, DcxMark);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        WriteNumber(joined, (i + 1) * 4, 4, static_cast<uint32_t>(joined.size()));
        joined.insert(joined.end(), pages[i].begin(), pages[i].end());
    }
    return joined;
}

}  // namespace Image
