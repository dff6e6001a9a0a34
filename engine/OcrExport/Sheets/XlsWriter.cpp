/// The stream "Workbook" of an XLS file is a chain of records, each with its kind and its length as 16 bits:
///
///     BookStart, CodePage, Window, Font..., NumberFormat..., CellFormat..., Style, Palette
///     SheetPlace...                  for each sheet: where it begins, and its name
///     Drawings...                    the pictures (XlsPictures.cpp)
///     Texts, Continued...            those of all cells
///     End
///     for each sheet:
///         SheetStart, SheetOptions, Header, Footer, PageSetup, Column..., Size
///         Row, Blank, Number, Text...    the cells of a row behind the row's height, if that is known
///         Drawing, Object...             the places of pictures
///         SheetWindow, Merged..., End
///
/// The stream "\5SummaryInformation" has title, author and the like.

#include "OcrExport/Sheets/XlsWriter.h"

#include "OcrExport/Files/Dates.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/Sheets/XlsRecords.h"

namespace OcrExport {

namespace {

constexpr int32_t MostXlsRows = 65536;
constexpr int32_t MostXlsColumns = 256;

/// The length, in a number of that type, and the units.
template <class Length>
std::string PackText(VObj::CUnicodeStringView text) {
    constexpr uint8_t hasWideUnits = 1;
    return PackFields(static_cast<Length>(text.size()), hasWideUnits, PackUnits(text));
}

std::string MakeTitleRecord(uint16_t kind, const std::string& text) {
    return text.empty() ? MakeRecord(kind) : MakeRecord(kind, PackText<uint16_t>(VObj::FromUtf8(text)));
}

std::string MakeStart(uint16_t whatBegins) {
    constexpr uint16_t version = 0x600;
    constexpr uint16_t build[] = {0xDBB, 0x7CC};
    constexpr uint32_t history[] = {0x41, 6};
    return MakeRecord(Xls::Start, version, whatBegins, build[0], build[1], history[0], history[1]);
}

/// As a format has it. The first ones belong to styles.
struct CCellFormat {
    uint16_t font = 0;
    uint16_t numberFormat = 0;
    uint16_t kind = 1;
    uint8_t alignment = 0x20;
    /// Which of its parts count.
    uint8_t used = 0;
    uint32_t borders = 0;
    uint32_t moreBordersAndPattern = 0;
    uint16_t colors = 0x20C0;
};

std::string MakeCellFormat(const CCellFormat& format) {
    return MakeRecord(Xls::CellFormat, format.font, format.numberFormat, format.kind, format.alignment, uint8_t{0},
                      uint8_t{0}, format.used, format.borders, format.moreBordersAndPattern, format.colors);
}

constexpr uint16_t StyleFormatCount = 15;
/// Programs know these four fonts, and no font has the next number.
constexpr uint16_t UsualFontCount = 4;
constexpr uint16_t FirstNumberFormat = 164;
constexpr uint16_t FirstColor = 8;
constexpr uint16_t MostColors = 56;
constexpr uint16_t UsualColor = 0x7FFF;

std::string MakeFont(const TextLayout::CCharParams& look, uint16_t color) {
    constexpr std::size_t mostUnits = 31;
    const VObj::CUnicodeString name = CleanText(look.fontName.substr(0, mostUnits));
    const auto options = static_cast<uint16_t>((look.isItalic ? 2 : 0) | (look.isStruckOut ? 8 : 0));
    const auto weight = static_cast<uint16_t>(look.isBold ? 700 : 400);
    const auto raised = static_cast<uint16_t>(look.isSuperscript ? 1 : look.isSubscript ? 2 : 0);
    return MakeRecord(Xls::Font, static_cast<uint16_t>(std::clamp(look.size, 20, 8180)), options, color, weight, raised,
                      static_cast<uint8_t>(look.isUnderlined), uint8_t{0}, uint8_t{1}, uint8_t{0},
                      PackText<uint8_t>(name));
}

}  // namespace

// Texts

std::size_t CXlsTexts::GetRoom() const {
    return LongestRecord - record.size();
}

void CXlsTexts::EndRecord() {
    if (first.empty()) {
        first = std::exchange(record, {});
        return;
    }
    const std::string whole = MakeRecord(Xls::Continued, std::exchange(record, {}));
    waiting.Write(whole);
    waitingLength += whole.size();
}

uint32_t CXlsTexts::Add(VObj::CUnicodeStringView text, const VObj::CArray<CFontChange>& changes) {
    constexpr uint8_t wideUnits = 1;
    constexpr uint8_t fonts = 8;
    const std::string head =
        changes.empty() ? PackFields(static_cast<uint16_t>(text.size()), wideUnits)
                        : PackFields(static_cast<uint16_t>(text.size()), static_cast<uint8_t>(wideUnits | fonts),
                                     static_cast<uint16_t>(changes.size()));
    if (GetRoom() < head.size() + 2) {
        EndRecord();
    }
    record += head;
    while (!text.empty()) {
        const std::size_t taken = std::min(GetRoom() / 2, text.size());
        record += PackUnits(text.substr(0, taken));
        text.remove_prefix(taken);
        if (!text.empty()) {
            EndRecord();
            record += PackFields(wideUnits);  // said anew where a text goes on
        }
    }
    for (const CFontChange& change : changes) {
        if (GetRoom() < 4) {
            EndRecord();
        }
        record += PackFields(change.position, change.font);
    }
    return count++;
}

std::size_t CXlsTexts::Finish() {
    EndRecord();
    first.replace(0, 8, PackFields(count, count));
    first = MakeRecord(Xls::Texts, first);
    return first.size() + waitingLength;
}

void CXlsTexts::Read(const std::function<void(std::string_view)>& take) {
    take(first);
    waiting.Read(take);
}

// Sheets

CReadingRules CXlsWriter::GetReadingRules(const Params& params) {
    CReadingRules rules = CSheetWriter::GetReadingRules(params);
    rules.keepsPictures = rules.keepsPictures && params.attributes.Has(Kavari::TExcelExportOptions::RetainLayout);
    return rules;
}

CXlsWriter::CXlsWriter(const Params& sheetParams, const CWriterTools& writerTools)
    : CSheetWriter(sheetParams, writerTools, {MostXlsRows, MostXlsColumns, Export::EExportEvent::XlsRowsCut}),
      cells(tools.file),
      texts(tools.file),
      pictures(tools.file) {
    TextLayout::CCharParams usual;
    usual.fontName = u"Arial";
    usual.size = 200;
    for (uint16_t i = 0; i < UsualFontCount; ++i) {
        fonts += MakeFont(usual, UsualColor);
    }
    for (uint16_t i = 0; i < StyleFormatCount; ++i) {
        constexpr uint16_t ofStyle = 0xFFF5;
        cellFormats += MakeCellFormat({.kind = ofStyle, .used = static_cast<uint8_t>(i == 0 ? 0 : 0xF4)});
    }
    cellFormats += MakeCellFormat({});
}

void CXlsWriter::SetColumnWidth(int32_t column, double width) {
    VObj::CArray<double>& widths = sheets.back().columnWidths;
    widths.resize(std::max(widths.size(), static_cast<std::size_t>(column) + 1), 8);
    widths[static_cast<std::size_t>(column)] = width;
}

void CXlsWriter::EndSheet() {
    CSheet& sheet = sheets.back();
    const CSheetSetup& setup = sheet.setup;
    constexpr uint16_t ofSheet = 0x10;
    constexpr uint16_t usualOptions = 0x4C1;
    constexpr uint16_t fitsPaper = 0x100;
    constexpr uint16_t isUpright = 2;
    constexpr double margin = 0.5;
    const auto number = [](int32_t value) { return static_cast<uint16_t>(value); };
    sheet.head = MakeStart(ofSheet) +
                 MakeRecord(Xls::SheetOptions, number(usualOptions | (setup.fitsWidth ? fitsPaper : 0))) +
                 MakeTitleRecord(Xls::Header, setup.header) + MakeTitleRecord(Xls::Footer, setup.footer) +
                 MakeRecord(Xls::PageSetup, number(setup.paper), number(100), number(1), number(1), number(0),
                            number(setup.isWide ? 0 : isUpright), number(600), number(600), margin, margin, number(1));
    for (std::size_t i = 0; i < sheet.columnWidths.size(); ++i) {
        const auto column = static_cast<uint16_t>(i);
        sheet.head += MakeRecord(Xls::Column, column, column, static_cast<uint16_t>(sheet.columnWidths[i] * 256),
                                 StyleFormatCount, number(0), number(0));
    }
    sheet.head += MakeRecord(Xls::Size, uint32_t{0}, static_cast<uint32_t>(sheet.rowCount), number(0),
                             number(sheet.columnCount), number(0));

    constexpr uint16_t usualWindow = 0xB6;
    constexpr uint16_t isRightToLeft = 0x40;
    constexpr uint16_t isShown = 0x600;
    constexpr uint16_t lineColor = 0x40;
    sheet.tail = pictures.FinishSheet() + MakeRecord(Xls::SheetWindow,
                                                     number(usualWindow | (setup.isRightToLeft ? isRightToLeft : 0) |
                                                            (sheets.size() == 1 ? isShown : 0)),
                                                     uint32_t{0}, lineColor, uint64_t{0}, number(0));
    constexpr std::size_t mostMerged = 1026;
    for (std::size_t from = 0; from < sheet.merged.size(); from += mostMerged) {
        const auto part = std::span(sheet.merged).subspan(from, std::min(mostMerged, sheet.merged.size() - from));
        std::string ranges;
        for (const VObj::CRect& range : part) {
            ranges +=
                PackFields(number(range.top), number(range.bottom - 1), number(range.left), number(range.right - 1));
        }
        sheet.tail += MakeRecord(Xls::Merged, static_cast<uint16_t>(part.size()), ranges);
    }
    sheet.tail += MakeRecord(Xls::End);
    sheet.merged.clear();
}

void CXlsWriter::BeginRow(int32_t row, double height) {
    CSheet& sheet = sheets.back();
    sheet.rowCount = row + 1;
    if (height > 0) {
        constexpr uint32_t hasOwnHeight = 0x140;
        const std::string record = MakeRecord(Xls::Row, static_cast<uint16_t>(row), uint32_t{MostXlsColumns} << 16,
                                              static_cast<uint16_t>(height * 20), uint32_t{0}, hasOwnHeight);
        cells.Write(record);
        sheet.cellsLength += record.size();
    }
}

// Cells

template <class... Fields>
void CXlsWriter::AddCell(uint16_t kind, int32_t row, int32_t column, const CCellLook& look, const Fields&... fields) {
    const std::string record =
        MakeRecord(kind, static_cast<uint16_t>(row), static_cast<uint16_t>(column), GetLook(look), fields...);
    cells.Write(record);
    CSheet& sheet = sheets.back();
    sheet.cellsLength += record.size();
    sheet.columnCount = std::max(sheet.columnCount, column + 1);
}

void CXlsWriter::AddBlank(int32_t row, int32_t column, const CCellLook& look) {
    AddCell(Xls::Blank, row, column, look);
}

void CXlsWriter::AddNumber(int32_t row, int32_t column, double number, const CCellLook& look) {
    AddCell(Xls::Number, row, column, look, number);
}

void CXlsWriter::AddText(int32_t row, int32_t column, const VObj::CArray<CRun>& runs, const CCellLook& look) {
    VObj::CUnicodeString text;
    VObj::CArray<CXlsTexts::CFontChange> changes;
    for (const CRun& run : runs) {
        if (!text.empty() && look.text) {
            changes.push_back({static_cast<uint16_t>(text.size()), GetFont(*MakeLook({}, &run.params, {}).text)});
        }
        text = CutText(text + run.text);
    }
    // What was cut off has no font.
    std::erase_if(changes, [&](const CXlsTexts::CFontChange& change) { return change.position >= text.size(); });
    AddCell(Xls::Text, row, column, look, texts.Add(text, changes));
}

void CXlsWriter::AddPicture(const CPage& page, const CSheetCell& cell, int32_t row, int32_t column) {
    if (page.picture != nullptr && params.pictures) {
        pictures.Add(PackPicture(page, cell.picture->onPicture, *params.pictures),
                     {column, row, column + cell.columnCount, std::min(row + cell.rowCount, MostXlsRows - 1)});
    }
}

/// Programs refuse files with more than some hundred fonts or some thousand formats; what comes then looks as usual.
uint16_t CXlsWriter::GetFont(const TextLayout::CCharParams& look) {
    constexpr std::size_t mostFonts = 500;
    const auto known = fontNumbers.find(look);
    if (known != fontNumbers.end() || fontNumbers.size() >= mostFonts) {
        return known != fontNumbers.end() ? known->second : 0;
    }
    fonts += MakeFont(look, look.textColor != Kavari::NoColor ? GetColor(look.textColor) : UsualColor);
    return fontNumbers[look] = static_cast<uint16_t>(UsualFontCount + 1 + fontNumbers.size());
}

uint16_t CXlsWriter::GetLook(const CCellLook& look) {
    constexpr std::size_t mostLooks = 4000;
    const auto known = lookNumbers.find(look);
    if (known != lookNumbers.end() || lookNumbers.size() >= mostLooks) {
        return known != lookNumbers.end() ? known->second : StyleFormatCount;
    }
    constexpr uint8_t all = 0xFC;
    CCellFormat format{.used = all};
    format.numberFormat = look.numberFormat.empty() ? uint16_t{0} : GetNumberFormat(look.numberFormat);
    // Left, centre and right, behind that of the program.
    const int32_t side = look.alignment ? 1 + static_cast<int32_t>(*look.alignment) : 0;
    constexpr int32_t wraps = 8;
    constexpr int32_t below = 0x20;
    format.alignment = static_cast<uint8_t>(side | (look.wraps ? wraps : below));
    if (look.hasLines) {
        constexpr uint32_t lineColor = 0x40;
        format.borders = 0x1111 | lineColor << 16 | lineColor << 23;
        format.moreBordersAndPattern = lineColor | lineColor << 7;
    }
    if (look.text) {
        format.font = GetFont(*look.text);
        if (look.text->backgroundColor != Kavari::NoColor) {
            constexpr uint32_t filled = 1U << 26;
            constexpr uint16_t usualGround = 0x41 << 7;
            format.moreBordersAndPattern |= filled;
            format.colors = static_cast<uint16_t>(GetColor(look.text->backgroundColor) | usualGround);
        }
    }
    cellFormats += MakeCellFormat(format);
    return lookNumbers[look] = static_cast<uint16_t>(StyleFormatCount + 1 + lookNumbers.size());
}

uint16_t CXlsWriter::GetNumberFormat(const std::string& format) {
    const auto number = static_cast<uint16_t>(FirstNumberFormat + numberFormatNumbers.size());
    const auto [known, isNew] = numberFormatNumbers.try_emplace(format, number);
    if (isNew) {
        numberFormats += MakeRecord(Xls::NumberFormat, number, PackText<uint16_t>(VObj::FromUtf8(format)));
    }
    return known->second;
}

/// A file has 56 colours; what comes then takes the one most like it.
uint16_t CXlsWriter::GetColor(Kavari::CBlockColor color) {
    auto known = std::ranges::find(colors, color);
    if (known == colors.end() && colors.size() < MostColors) {
        known = colors.insert(known, color);
    } else if (known == colors.end()) {
        known = std::ranges::min_element(colors, {}, [&](Kavari::CBlockColor other) {
            return std::abs(color.Red() - other.Red()) + std::abs(color.Green() - other.Green()) +
                   std::abs(color.Blue() - other.Blue());
        });
    }
    return static_cast<uint16_t>(FirstColor + (known - colors.begin()));
}

// The file

std::string CXlsWriter::MakeBookHead() const {
    constexpr uint16_t ofBook = 5;
    constexpr uint16_t utf16 = 1200;
    constexpr uint16_t window[] = {0, 0, 0x4000, 0x2000, 0x38, 0, 0, 1, 600};
    std::string place;
    for (const uint16_t value : window) {
        place += PackFields(value);
    }
    constexpr uint16_t isKnownStyle = 0x8000;
    constexpr uint16_t plainStyle = 0xFF00;
    std::string palette;
    for (std::size_t i = 0; i < MostColors; ++i) {
        palette += PackFields(i < colors.size() ? colors[i].value : 0);
    }
    return MakeStart(ofBook) + MakeRecord(Xls::CodePage, utf16) + MakeRecord(Xls::Window, place) + fonts +
           numberFormats + cellFormats + MakeRecord(Xls::Style, isKnownStyle, plainStyle) +
           MakeRecord(Xls::Palette, MostColors, palette);
}

/// A set of properties: how it is stored, its kind, and each value with its number, its type and its length.
std::string CXlsWriter::MakeProperties() const {
    constexpr char kind[] = "\xE0\x85\x9F\xF2\xF9\x4F\x68\x10\xAB\x91\x08\x00\x2B\x27\xB3\xD9";
    constexpr uint32_t ofNumber = 2;
    constexpr uint32_t ofText = 0x1E;
    constexpr uint32_t ofTime = 0x40;
    constexpr uint32_t utf8 = 65001;
    const auto makeText = [&](VObj::CUnicodeStringView text) {
        std::string bytes = VObj::ToUtf8(CutText(text)) + '\0';
        const auto size = static_cast<uint32_t>(bytes.size());
        bytes.resize((bytes.size() + 3) / 4 * 4);
        return PackFields(ofText, size, bytes);
    };
    const Export::CDocumentInformation& information = params.information;
    VObj::CArray<std::pair<uint32_t, std::string>> values{{1, PackFields(ofNumber, utf8)}};
    for (const auto& [number, text] : {std::pair(2U, &information.title), std::pair(3U, &information.subject),
                                       std::pair(4U, &information.author), std::pair(5U, &information.keywords)}) {
        if (!text->empty()) {
            values.emplace_back(number, makeText(*text));
        }
    }
    if (information.creationDate) {
        constexpr int64_t secondsSince1601 = 11644473600;
        constexpr int64_t parts = 10000000;
        values.emplace_back(12U, PackFields(ofTime, (GetTime(*information.creationDate) + secondsSince1601) * parts));
    }
    std::string places;
    std::string contents;
    for (const auto& [number, value] : values) {
        places += PackFields(number, static_cast<uint32_t>(8 + 8 * values.size() + contents.size()));
        contents += value;
    }
    constexpr uint16_t byteOrder = 0xFFFE;
    constexpr uint32_t system = 0x20005;
    constexpr uint32_t headSize = 48;
    return PackFields(byteOrder, uint16_t{0}, system, std::string(16, '\0'), uint32_t{1}, std::string_view(kind, 16),
                      headSize, static_cast<uint32_t>(8 + places.size() + contents.size()),
                      static_cast<uint32_t>(values.size()), places, contents);
}

void CXlsWriter::FinishFile() {
    const std::string head = MakeBookHead();
    const auto makePlace = [](std::size_t position, const std::string& name) {
        return MakeRecord(Xls::SheetPlace, static_cast<uint32_t>(position), uint16_t{0},
                          PackText<uint8_t>(VObj::FromUtf8(name)));
    };
    std::size_t position = head.size() + pictures.Finish() + texts.Finish() + MakeRecord(Xls::End).size();
    for (const CSheet& sheet : sheets) {
        position += makePlace(0, sheet.setup.name).size();
    }
    std::string places;
    for (const CSheet& sheet : sheets) {
        places += makePlace(position, sheet.setup.name);
        position += sheet.head.size() + sheet.cellsLength + sheet.tail.size();
    }

    CCompoundFile file(tools.file);
    const auto write = [&](std::string_view bytes) { file.Write(bytes); };
    file.BeginStream(u"Workbook");
    write(head + places);
    pictures.Read(write);
    texts.Read(write);
    write(MakeRecord(Xls::End));
    WriteSheets(file);
    file.EndStream();
    file.BeginStream(u"\5SummaryInformation");
    write(MakeProperties());
    file.EndStream();
    file.Finish();
}

/// The cells of all sheets come as one text.
void CXlsWriter::WriteSheets(CCompoundFile& file) {
    const auto write = [&](std::string_view bytes) { file.Write(bytes); };
    auto sheet = sheets.begin();
    std::size_t rest = sheet->cellsLength;
    write(sheet->head);
    const auto endSheets = [&] {
        while (rest == 0 && sheet != sheets.end()) {
            write(sheet->tail);
            if (++sheet != sheets.end()) {
                write(sheet->head);
                rest = sheet->cellsLength;
            }
        }
    };
    endSheets();
    cells.Read([&](std::string_view bytes) {
        while (!bytes.empty()) {
            const std::size_t count = std::min(bytes.size(), rest);
            write(bytes.substr(0, count));
            bytes.remove_prefix(count);
            rest -= count;
            endSheets();
        }
    });
}

}  // namespace OcrExport
