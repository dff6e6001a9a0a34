#include "Imaging/Encoded.h"

#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstring>

/// A writer for speed: one filter, which suits scans, and the quickest search for repetitions.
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

}  // namespace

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
