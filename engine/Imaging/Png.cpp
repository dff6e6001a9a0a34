#include "Imaging/Encoded.h"

#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstring>

/// A writer for speed: one filter, which suits scans, and the quickest search for repetitions. And a reader that needs
/// no room beside the pixels, for the form that nearly all large pictures have.
namespace Image {

namespace {

class CPngFile {
public:
    VObj::CBytes bytes{0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};

    void BeginChunk(const char (&type)[5]) {
        start = bytes.size();
        Add(uint32_t{0});  // the length follows
        bytes.insert(bytes.end(), type, type + 4);
    }
    void Add(uint32_t value) {
        for (int32_t shift = 24; shift >= 0; shift -= 8) {
            bytes.push_back(static_cast<uint8_t>(value >> shift));
        }
    }
    void Add(std::initializer_list<uint8_t> more) { bytes.insert(bytes.end(), more); }
    void EndChunk() {
        const uint32_t length = __builtin_bswap32(static_cast<uint32_t>(bytes.size() - start - 8));
        std::memcpy(bytes.data() + start, &length, sizeof(length));
        Add(static_cast<uint32_t>(crc32_z(0, bytes.data() + start + 4, bytes.size() - start - 4)));
    }

private:
    std::size_t start = 0;
};

/// Packs into the end of a file's bytes, which grow as needed.
class CPacker {
public:
    explicit CPacker(VObj::CBytes& target) : bytes(target), used(target.size()) {
        if (deflateInit2(&stream, 1, Z_DEFLATED, MAX_WBITS, 9, Z_DEFAULT_STRATEGY) != Z_OK) {
            throw VObj::CMemoryException();
        }
    }
    CPacker(const CPacker&) = delete;
    CPacker& operator=(const CPacker&) = delete;
    ~CPacker() { deflateEnd(&stream); }

    void Add(std::span<const uint8_t> more, bool isLast) {
        stream.next_in = const_cast<uint8_t*>(more.data());
        stream.avail_in = static_cast<uInt>(more.size());
        do {
            if (used == bytes.size()) {
                bytes.resize(bytes.size() + std::max<std::size_t>(bytes.size() / 2, 1 << 16));
            }
            const std::size_t room = std::min<std::size_t>(bytes.size() - used, 1 << 30);
            stream.next_out = bytes.data() + used;
            stream.avail_out = static_cast<uInt>(room);
            deflate(&stream, isLast ? Z_FINISH : Z_NO_FLUSH);
            used += room - stream.avail_out;
        } while (stream.avail_out == 0);
        if (isLast) {
            bytes.resize(used);
        }
    }

private:
    VObj::CBytes& bytes;
    std::size_t used;
    z_stream stream{};
};

/// A row as it lies in the file.
void PackRow(const CPixels& pixels, int32_t y, std::span<uint8_t> row) {
    const uint32_t* const words = pixels.Row(y);
    if (pixels.type == EColorType::Color) {
        UnpackColors(words, pixels.size.width, row.data());
        return;
    }
    const uint32_t inverted = pixels.type == EColorType::BlackAndWhite ? ~0U : 0;  // in the file 1 is white
    for (std::size_t i = 0; 4 * i < row.size(); ++i) {
        const uint32_t word = __builtin_bswap32(words[i] ^ inverted);
        std::memcpy(row.data() + 4 * i, &word, std::min<std::size_t>(4, row.size() - 4 * i));
    }
}

void AddPixels(const CPixels& pixels, VObj::CBytes& file) {
    const auto width = static_cast<std::size_t>(pixels.size.width);
    const std::size_t rowSize = pixels.type == EColorType::Color  ? 3 * width
                                : pixels.type == EColorType::Gray ? width
                                                                  : (width + 7) / 8;
    constexpr uint8_t noFilter = 0;
    constexpr uint8_t differencesToRowAbove = 2;
    const uint8_t filter = pixels.type == EColorType::BlackAndWhite ? noFilter : differencesToRowAbove;
    VObj::CBytes row(rowSize);
    VObj::CBytes above(rowSize);
    VObj::CBytes filtered(rowSize + 1, filter);
    CPacker packer(file);
    for (int32_t y = 0; y < pixels.size.height; ++y) {
        PackRow(pixels, y, row);
        if (filter == noFilter) {
            std::ranges::copy(row, filtered.begin() + 1);
        } else {
            std::ranges::transform(row, above, filtered.begin() + 1,
                                   [](uint8_t a, uint8_t b) { return static_cast<uint8_t>(a - b); });
        }
        packer.Add(filtered, y + 1 == pixels.size.height);
        row.swap(above);
    }
}

uint32_t GetNumber(std::span<const uint8_t> bytes, std::size_t at) {
    return uint32_t{bytes[at]} << 24 | uint32_t{bytes[at + 1]} << 16 | uint32_t{bytes[at + 2]} << 8 | bytes[at + 3];
}

/// The parts of a whole file that hold its pixels; none when some colour is transparent.
VObj::CArray<std::span<const uint8_t>> FindPixelChunks(std::span<const uint8_t> png) {
    constexpr uint32_t pixels = 0x49444154;        // "IDAT"
    constexpr uint32_t transparency = 0x74524E53;  // "tRNS"
    constexpr uint32_t end = 0x49454E44;           // "IEND"; nobody has checked what lies behind it
    VObj::CArray<std::span<const uint8_t>> chunks;
    for (std::size_t at = 8; at + 12 <= png.size();) {
        const std::size_t length = GetNumber(png, at);
        const uint32_t type = GetNumber(png, at + 4);
        if (type == end) {
            break;
        }
        if (type == transparency) {
            return {};
        }
        if (type == pixels) {
            chunks.push_back(png.subspan(at + 8, length));
        }
        at += 12 + length;
    }
    return chunks;
}

class CUnpacker {
public:
    explicit CUnpacker(VObj::CArray<std::span<const uint8_t>> packedChunks) : chunks(std::move(packedChunks)) {
        if (inflateInit(&stream) != Z_OK) {
            throw VObj::CMemoryException();
        }
    }
    CUnpacker(const CUnpacker&) = delete;
    CUnpacker& operator=(const CUnpacker&) = delete;
    ~CUnpacker() { inflateEnd(&stream); }

    /// False when there are no more bytes, or damaged ones.
    bool Fill(std::span<uint8_t> bytes) {
        stream.next_out = bytes.data();
        stream.avail_out = static_cast<uInt>(bytes.size());
        while (stream.avail_out > 0) {
            if (stream.avail_in == 0) {
                if (next == chunks.size()) {
                    return false;
                }
                stream.next_in = const_cast<uint8_t*>(chunks[next].data());
                stream.avail_in = static_cast<uInt>(chunks[next].size());
                ++next;
            }
            const int result = inflate(&stream, Z_NO_FLUSH);
            if (result != Z_OK && result != Z_BUF_ERROR && !(result == Z_STREAM_END && stream.avail_out == 0)) {
                return false;
            }
        }
        return true;
    }

private:
    const VObj::CArray<std::span<const uint8_t>> chunks;
    std::size_t next = 0;
    z_stream stream{};
};

/// Whichever of three neighbours is the closest to what their slope lets expect.
uint8_t Predict(int32_t left, int32_t above, int32_t corner) {
    const int32_t toLeft = std::abs(above - corner);
    const int32_t toAbove = std::abs(left - corner);
    const int32_t toCorner = std::abs(left + above - 2 * corner);
    return static_cast<uint8_t>(toLeft <= toAbove && toLeft <= toCorner ? left : toAbove <= toCorner ? above : corner);
}

/// Takes back what a row's filter did; false for an unknown one. Both rows begin with a pixel of zeros.
bool Unfilter(uint8_t filter, std::span<uint8_t> row, std::span<const uint8_t> above, std::size_t pixelSize) {
    const auto add = [&](auto&& predict) {
        for (std::size_t i = pixelSize; i < row.size(); ++i) {
            row[i] = static_cast<uint8_t>(row[i] + predict(i));
        }
        return true;
    };
    switch (filter) {
        case 0:
            return true;
        case 1:
            return add([&](std::size_t i) { return row[i - pixelSize]; });
        case 2:
            return add([&](std::size_t i) { return above[i]; });
        case 3:
            return add([&](std::size_t i) { return (row[i - pixelSize] + above[i]) / 2; });
        case 4:
            return add([&](std::size_t i) { return Predict(row[i - pixelSize], above[i], above[i - pixelSize]); });
        default:
            return false;
    }
}

}  // namespace

CPix DecodePlainPng(std::span<const uint8_t> png, VObj::CSize size) {
    constexpr std::size_t headEnd = 29;
    constexpr uint8_t colors = 2;
    const bool isPlain =
        png.size() > headEnd && png[24] == 8 && (png[25] == 0 || png[25] == colors) && png[28] == 0;  // not interlaced
    VObj::CArray<std::span<const uint8_t>> chunks;
    if (!isPlain || (chunks = FindPixelChunks(png)).empty()) {
        return nullptr;
    }
    const bool isColor = png[25] == colors;
    const std::size_t pixelSize = isColor ? 3 : 1;
    CPix pix = CreatePix(isColor ? EColorType::Color : EColorType::Gray, size);
    CUnpacker unpacker(std::move(chunks));
    VObj::CBytes row((static_cast<std::size_t>(size.width) + 1) * pixelSize);
    VObj::CBytes above(row.size());
    for (int32_t y = 0; y < size.height; ++y) {
        // The filter's number stands before the first pixel, where zeros are wanted afterwards.
        if (!unpacker.Fill(std::span(row).subspan(pixelSize - 1))) {
            return nullptr;
        }
        const uint8_t filter = std::exchange(row[pixelSize - 1], uint8_t{0});
        if (!Unfilter(filter, row, above, pixelSize)) {
            return nullptr;
        }
        uint32_t* const target = GetRow(pix.get(), y);
        if (isColor) {
            PackColors(row.data() + pixelSize, size.width, target);
        } else {
            for (int32_t x = 0; x < size.width; ++x) {
                SET_DATA_BYTE(target, x, row[static_cast<std::size_t>(x) + 1]);
            }
        }
        row.swap(above);
    }
    return pix;
}

VObj::CBytes EncodePng(const PIX* pix) {
    const CPixels pixels = GetPixels(pix);
    const auto perMetre = [](int32_t perInch) { return static_cast<uint32_t>(std::lround(perInch / 0.0254)); };
    CPngFile file;
    file.BeginChunk("IHDR");
    file.Add(static_cast<uint32_t>(pixels.size.width));
    file.Add(static_cast<uint32_t>(pixels.size.height));
    const uint8_t depth = pixels.type == EColorType::BlackAndWhite ? 1 : 8;
    const uint8_t kind = pixels.type == EColorType::Color ? 2 : 0;
    file.Add({depth, kind, 0, 0, 0});
    file.EndChunk();
    file.BeginChunk("pHYs");
    file.Add(perMetre(pixGetXRes(const_cast<PIX*>(pix))));
    file.Add(perMetre(pixGetYRes(const_cast<PIX*>(pix))));
    file.Add({1});
    file.EndChunk();
    file.BeginChunk("IDAT");
    AddPixels(pixels, file.bytes);
    file.EndChunk();
    file.BeginChunk("IEND");
    file.EndChunk();
    return std::move(file.bytes);
}

}  // namespace Image
