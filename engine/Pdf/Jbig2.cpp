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

class CSegmentReader {
public:
    CSegmentReader(std::span<const uint8_t> fileBytes, VObj::CUnicodeStringView fileName)
        : bytes(fileBytes), name(fileName) {}

    struct CHead {
        std::size_t begin = 0;
        std::size_t end = 0;
        uint32_t type = 0;
        uint32_t page = 0;
        std::size_t size = 0;
    };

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
    CHead ReadHead(std::size_t at) const {
        CHead head;
        head.begin = at;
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
        head.type = flags & 0x3F;
        head.page = Number(at, pageSize);
        head.size = Number(at + pageSize, 4);
        head.end = at + pageSize + 4;
        return head;
    }
    void Append(VObj::CBytes& target, std::size_t from, std::size_t size) const {
        Check(from <= bytes.size() && size <= bytes.size() - from);
        target.insert(target.end(), bytes.begin() + static_cast<std::ptrdiff_t>(from),
                      bytes.begin() + static_cast<std::ptrdiff_t>(from + size));
    }

private:
    const std::span<const uint8_t> bytes;
    const VObj::CUnicodeStringView name;
};

}  // namespace

CJbig2File ReadJbig2(std::span<const uint8_t> bytes, VObj::CUnicodeStringView name) {
    constexpr uint8_t mark[] = {0x97, 'J', 'B', '2', '\r', '\n', 0x1A, '\n'};
    constexpr uint32_t pageInfo = 48;
    constexpr uint32_t endOfPage = 49;
    constexpr uint32_t endOfFile = 51;
    const CSegmentReader reader(bytes, name);
    reader.Check(bytes.size() > 13 && std::equal(std::begin(mark), std::end(mark), bytes.begin()));
    const bool isSequential = (bytes[8] & 1) != 0;
    VObj::CArray<CSegmentReader::CHead> heads;
    for (std::size_t at = (bytes[8] & 2) != 0 ? 9 : 13; at < bytes.size();) {
        heads.push_back(reader.ReadHead(at));
        at = heads.back().end + (isSequential ? heads.back().size : 0);
        if (heads.back().type == endOfFile) {
            break;
        }
    }
    reader.Check(!heads.empty());
    std::map<uint32_t, CJbig2File::CPage> pages;
    CJbig2File file;
    std::size_t content = heads.back().end;
    for (const CSegmentReader::CHead& head : heads) {
        const std::size_t from = isSequential ? head.end : content;
        content += head.size;
        if (head.type == pageInfo) {
            const auto number = [&](std::size_t place) { return static_cast<int32_t>(reader.Number(from + place, 4)); };
            pages[head.page].size = {number(0), number(4)};
            pages[head.page].resolution = static_cast<int32_t>(std::lround(number(8) * 0.0254));
        }
        if (head.type != endOfPage && head.type != endOfFile) {
            VObj::CBytes& target = head.page == 0 ? file.common : pages[head.page].stream;
            reader.Append(target, head.begin, head.end - head.begin);
            reader.Append(target, from, head.size);
        }
    }
    for (auto& [number, page] : pages) {
        reader.Check(page.size.width > 0 && page.size.height > 0);
        file.pages.push_back(std::move(page));
    }
    return file;
}

}  // namespace PdfService
