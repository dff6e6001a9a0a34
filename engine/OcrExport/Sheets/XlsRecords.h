#pragma once

#include "OcrExport/Sheets/CompoundFile.h"

/// What XLS files are made of: records, each with its kind and its length as 16 bits.
namespace OcrExport {

constexpr std::size_t LongestRecord = 8224;

namespace Xls {

enum ERecord : uint16_t {
    End = 0x0A,
    Header = 0x14,
    Footer = 0x15,
    Font = 0x31,
    Continued = 0x3C,
    Window = 0x3D,
    CodePage = 0x42,
    Object = 0x5D,
    Column = 0x7D,
    SheetOptions = 0x81,
    SheetPlace = 0x85,
    Palette = 0x92,
    PageSetup = 0xA1,
    CellFormat = 0xE0,
    Merged = 0xE5,
    Drawings = 0xEB,
    Drawing = 0xEC,
    Texts = 0xFC,
    Text = 0xFD,
    Size = 0x200,
    Blank = 0x201,
    Number = 0x203,
    Row = 0x208,
    SheetWindow = 0x23E,
    Style = 0x293,
    NumberFormat = 0x41E,
    Start = 0x809,
};

}  // namespace Xls

template <class... Fields>
std::string MakeRecord(uint16_t kind, const Fields&... fields) {
    const std::string content = PackFields(fields...);
    return PackFields(kind, static_cast<uint16_t>(content.size()), content);
}

}  // namespace OcrExport
