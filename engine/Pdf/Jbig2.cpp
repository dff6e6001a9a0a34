#include "Pdf/Jbig2.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Errors/ImageErrors.h>

#include <algorithm>
#include <cmath>
#include <map>

/// Segments have a head and content. The heads stand before their contents, or all together before all contents:
///
///     number        uint32
///     flags         uint8: the type in 6 bits; 40 for a long page number
///     references    uint8, the count in the upper 3 bits; 7 stands for a count of 29 bits and as many bits for flags
///     ...           numbers of 1, 2 or 4 bytes each, as the segment's own number needs
///     page          uint8 or uint32; 0 for all pages
///     size          uint32
namespace PdfService {

namespace {

constexpr uint32_t PageInfo = 48;
constexpr uint32_t EndOfPage = 49;
constexpr uint32_t EndOfStripe = 50;
constexpr uint32_t EndOfFile = 51;

struct CSegment {
    std::size_t headBegin = 0;
    std::size_t headEnd = 0;
    std::size_t content = 0;
    std::size_t size = 0;
    uint32_t type = 0;
    uint32_t page = 0;
};

class CJbig2Reader {
public:
    CJbig2Reader(std::span<const uint8_t> fileBytes, VObj::CUnicodeStringView fileName)
        : bytes(fileBytes), name(fileName) {}

    CJbig2File Read() {
        for (const CSegment& segment : ReadSegments()) {
            Take(segment);
        }
        for (auto& [number, page] : pages) {
            if (constexpr int32_t unknown = -1; page.size.height == unknown) {
                page.size.height = heights[number];
            }
            Check(page.size.width > 0 && page.size.height > 0);
            file.pages.push_back(std::move(page));
        }
        Check(!file.pages.empty());
        return std::move(file);
    }

private:
    const std::span<const uint8_t> bytes;
    const VObj::CUnicodeStringView name;
    std::map<uint32_t, CJbig2File::CPage> pages;
    std::map<uint32_t, int32_t> heights;
    CJbig2File file;

    void Check(bool isSound) const {
        if (!isSound) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, name);
        }
    }
    uint32_t Number(std::size_t at, std::size_t size) const {
        Check(at <= bytes.size() && size <= bytes.size() - at);
        uint32_t value = 0;
        for (std::size_t i = 0; i < size; ++i) {
            value = value << 8 | bytes[at + i];
        }
        return value;
    }

    VObj::CArray<CSegment> ReadSegments() const {
        constexpr uint8_t mark[] = {0x97, 'J', 'B', '2', '\r', '\n', 0x1A, '\n'};
        Check(bytes.size() > 13 && std::equal(std::begin(mark), std::end(mark), bytes.begin()));
        const bool isSequential = (bytes[8] & 1) != 0;
        const bool hasPageCount = (bytes[8] & 2) == 0;
        VObj::CArray<CSegment> segments;
        for (std::size_t at = hasPageCount ? 13 : 9; at < bytes.size();) {
            segments.push_back(ReadHead(at));
            at = segments.back().headEnd + (isSequential ? segments.back().size : 0);
            if (segments.back().type == EndOfFile) {
                break;
            }
        }
        std::size_t content = segments.empty() ? 0 : segments.back().headEnd;
        for (CSegment& segment : segments) {
            segment.content = isSequential ? segment.headEnd : content;
            content += segment.size;
        }
        return segments;
    }
    CSegment ReadHead(std::size_t at) const {
        CSegment segment;
        segment.headBegin = at;
        const uint32_t number = Number(at, 4);
        const uint32_t flags = Number(at + 4, 1);
        std::size_t references = Number(at + 5, 1) >> 5;
        at += 6;
        if (references == 7) {
            references = Number(at - 1, 4) & 0x1FFFFFFF;
            at += 3 + (references + 8) / 8;
        }
        at += references * (number <= 256 ? 1 : number <= 65536 ? 2 : 4);
        const std::size_t pageSize = (flags & 0x40) != 0 ? 4 : 1;
        segment.type = flags & 0x3F;
        segment.page = Number(at, pageSize);
        segment.size = Number(at + pageSize, 4);
        segment.headEnd = at + pageSize + 4;
        return segment;
    }

    void Take(const CSegment& segment) {
        if (segment.type == EndOfPage || segment.type == EndOfFile) {
            return;
        }
        const auto number = [&](std::size_t at) { return static_cast<int32_t>(Number(segment.content + at, 4)); };
        if (segment.type == PageInfo) {
            pages[segment.page].size = {number(0), number(4)};
            pages[segment.page].resolution = static_cast<int32_t>(std::lround(number(8) * 0.0254));
        }
        if (segment.type == EndOfStripe) {  // says which row was its last; where the page tells no height, they do
            heights[segment.page] = number(0) + 1;
        }
        VObj::CBytes& target = segment.page == 0 ? file.common : pages[segment.page].stream;
        Append(target, segment.headBegin, segment.headEnd - segment.headBegin);
        Append(target, segment.content, segment.size);
    }
    void Append(VObj::CBytes& target, std::size_t from, std::size_t size) const {
        Check(from <= bytes.size() && size <= bytes.size() - from);
        target.insert(target.end(), bytes.begin() + static_cast<std::ptrdiff_t>(from),
                      bytes.begin() + static_cast<std::ptrdiff_t>(from + size));
    }
};

}  // namespace

CJbig2File ReadJbig2(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name) {
    return CJbig2Reader(bytes, name).Read();
}

}  // namespace PdfService
