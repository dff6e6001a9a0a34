/// Drawings in XLS files are trees of parts, cut into records. Each part begins with what it is and how long:
///
///     version and variant    16 bits: 4 and 12
///     kind                   16 bits
///     length                 32 bits, without these 8 bytes
///
/// The book has the pictures:
///
///     Book { Counts, Pictures { Picture { its file } ... } }
///
/// and a sheet their places, behind its cells. Each shape ends a record, and one that describes it as an object of the
/// sheet follows:
///
///     Sheet { Count, Shapes { Shape { Frame, Ids }, Shape { Ids, Values, Cells, End } ... } }

#include "OcrExport/Sheets/XlsPictures.h"

#include "OcrExport/Sheets/XlsRecords.h"

#include <zlib.h>

namespace OcrExport {

namespace {

enum class EDrawn : uint16_t {
    Book = 0xF000,
    Pictures = 0xF001,
    Sheet = 0xF002,
    Shapes = 0xF003,
    Shape = 0xF004,
    Counts = 0xF006,
    Picture = 0xF007,
    Count = 0xF008,
    Frame = 0xF009,
    Ids = 0xF00A,
    Values = 0xF00B,
    Cells = 0xF010,
    End = 0xF011,
    JpegFile = 0xF01D,
    PngFile = 0xF01E,
};

/// The version of parts that have others in them.
constexpr uint32_t Tree = 0xF;
/// Ids of shapes are given out to sheets in lots of so many.
constexpr uint32_t ShapesInLot = 1024;

std::string MakePartHead(EDrawn kind, std::size_t length, uint32_t version, std::size_t variant = 0) {
    return PackFields(static_cast<uint16_t>(version | variant << 4), static_cast<uint16_t>(kind),
                      static_cast<uint32_t>(length));
}
std::string MakePart(EDrawn kind, std::string_view content, uint32_t version, std::size_t variant = 0) {
    return MakePartHead(kind, content.size(), version, variant) + std::string(content);
}

/// How a sheet knows a picture.
std::string MakeObject(uint16_t number) {
    constexpr uint16_t common[] = {0x15, 18, 8};
    constexpr uint16_t options = 0x6011;
    constexpr uint16_t format[] = {7, 2, 0xFFFF};
    constexpr uint16_t flags[] = {8, 2, 1};
    return MakeRecord(Xls::Object, common[0], common[1], common[2], number, options, std::string(12, '\0'), format[0],
                      format[1], format[2], flags[0], flags[1], flags[2], uint32_t{0});
}

}  // namespace

void CXlsPictures::Add(const CPackedPicture& picture, const VObj::CRect& cells) {
    if (ofSheet.size() + 1 == ShapesInLot) {
        return;
    }
    const bool isJpeg = picture.type == "jpeg";
    const uint8_t type = isJpeg ? 5 : 6;
    const auto checksum = static_cast<uint32_t>(crc32_z(0, picture.bytes.data(), picture.bytes.size()));
    const std::string id = PackFields(uint64_t{++count}, checksum, static_cast<uint32_t>(picture.bytes.size()));
    constexpr uint8_t mark = 0xFF;
    const std::string file = MakePart(isJpeg ? EDrawn::JpegFile : EDrawn::PngFile,
                                      PackFields(id, mark, picture.GetText()), 0, isJpeg ? 0x46A : 0x6E0);
    const std::string part = MakePart(
        EDrawn::Picture,
        PackFields(type, type, id, uint16_t{mark}, static_cast<uint32_t>(file.size()), uint32_t{1}, uint64_t{0}, file),
        2, type);
    waiting.Write(part);
    waitingLength += part.size();
    ofSheet.push_back(cells);
}

std::string CXlsPictures::MakeShape(uint32_t id, uint32_t picture, const VObj::CRect& cells) const {
    constexpr uint32_t pictureFrame = 75;
    constexpr uint32_t hasPlaceAndKind = 0xA00;
    constexpr uint16_t pictureNumber = 0x4104;
    std::string place = PackFields(uint16_t{0});
    for (const int32_t edge : {cells.left, cells.top, cells.right, cells.bottom}) {
        place += PackFields(static_cast<uint16_t>(edge), uint16_t{0});
    }
    return MakePart(EDrawn::Shape,
                    MakePart(EDrawn::Ids, PackFields(id, hasPlaceAndKind), 2, pictureFrame) +
                        MakePart(EDrawn::Values, PackFields(pictureNumber, picture), 3, 1) +
                        MakePart(EDrawn::Cells, place, 0) + MakePart(EDrawn::End, "", 0),
                    Tree);
}

std::string CXlsPictures::FinishSheet() {
    if (ofSheet.empty()) {
        return {};
    }
    const auto shapeCount = static_cast<uint32_t>(ofSheet.size()) + 1;
    shapeCounts.push_back(shapeCount);
    const auto sheet = static_cast<uint32_t>(shapeCounts.size());
    const uint32_t firstId = sheet * ShapesInLot;
    VObj::CArray<std::string> shapes;
    std::size_t length = 0;
    for (uint32_t i = 1; i < shapeCount; ++i) {
        shapes.push_back(MakeShape(firstId + i, count - shapeCount + 1 + i, ofSheet[i - 1]));
        length += shapes.back().size();
    }
    constexpr uint32_t holdsAll = 5;
    const std::string frame = MakePart(
        EDrawn::Shape,
        MakePart(EDrawn::Frame, std::string(16, '\0'), 1) + MakePart(EDrawn::Ids, PackFields(firstId, holdsAll), 2),
        Tree);
    const std::string tree = MakePart(EDrawn::Count, PackFields(shapeCount, firstId + shapeCount - 1), 0, sheet) +
                             MakePartHead(EDrawn::Shapes, frame.size() + length, Tree) + frame;
    shapes.front() = MakePartHead(EDrawn::Sheet, tree.size() + length, Tree) + tree + shapes.front();
    std::string records;
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        records += MakeRecord(Xls::Drawing, shapes[i]) + MakeObject(static_cast<uint16_t>(i + 1));
    }
    ofSheet.clear();
    return records;
}

std::size_t CXlsPictures::Finish() {
    if (count == 0) {
        return 0;
    }
    const auto sheetCount = static_cast<uint32_t>(shapeCounts.size());
    std::string lots;
    for (uint32_t i = 0; i < sheetCount; ++i) {
        lots += PackFields(i + 1, shapeCounts[i]);
    }
    const std::string counts =
        MakePart(EDrawn::Counts,
                 PackFields((sheetCount + 1) * ShapesInLot, sheetCount + 1, count + sheetCount, sheetCount, lots), 0);
    const std::string pictures = MakePartHead(EDrawn::Pictures, waitingLength, Tree, count);
    head = MakePartHead(EDrawn::Book, counts.size() + pictures.size() + waitingLength, Tree) + counts + pictures;
    const std::size_t length = head.size() + waitingLength;
    return length + (length + LongestRecord - 1) / LongestRecord * MakeRecord(Xls::Drawing).size();
}

void CXlsPictures::Read(const std::function<void(std::string_view)>& take) {
    std::string record = std::move(head);
    int recordCount = 0;
    const auto write = [&](std::size_t least) {
        while (record.size() >= least && !record.empty()) {
            const std::string part = record.substr(0, LongestRecord);
            record.erase(0, part.size());
            // As programs write them: only the third one is told to continue the others.
            take(MakeRecord(++recordCount > 2 ? Xls::Continued : Xls::Drawings, part));
        }
    };
    waiting.Read([&](std::string_view bytes) {
        record += bytes;
        write(LongestRecord);
    });
    write(0);
}

}  // namespace OcrExport
