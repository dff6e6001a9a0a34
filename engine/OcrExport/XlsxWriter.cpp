#include "OcrExport/XlsxWriter.h"

#include "OcrExport/OfficeFiles.h"
#include "OcrExport/PackedPicture.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <xlsxwriter.h>

namespace OcrExport {

namespace {

using Kavari::TExcelExportOptions;
using Kavari::TXLSXPaperSize;

constexpr uint32_t MostRows = 1048576;
constexpr int32_t MostColumns = 16384;

/// As ISO/IEC 29500 numbers them, in the order of the options.
constexpr uint8_t PaperCodes[] = {0,  1,  5,  6,  7,  8,  9,  11, 12, 13, 14, 15, 16, 17, 20, 24, 25, 26, 27,
                                  28, 34, 37, 43, 44, 45, 50, 51, 52, 53, 57, 58, 60, 63, 64, 65, 66, 0};

uint8_t GetPaperCode(TXLSXPaperSize paper, const CPage& page) {
    if (paper != TXLSXPaperSize::Autodetect) {
        return PaperCodes[static_cast<int32_t>(paper)];
    }
    constexpr std::pair<int32_t, TXLSXPaperSize> longSides[] = {{11909, TXLSXPaperSize::A5},
                                                                {15840, TXLSXPaperSize::Letter},
                                                                {16834, TXLSXPaperSize::A4},
                                                                {20160, TXLSXPaperSize::Legal},
                                                                {23811, TXLSXPaperSize::A3}};
    const int32_t length = page.ToTwips(std::max(page.size.width, page.size.height));
    const auto* const nearest =
        std::ranges::min_element(longSides, {}, [&](const auto& entry) { return std::abs(entry.first - length); });
    return PaperCodes[static_cast<int32_t>(nearest->second)];
}

/// At most as much as a cell can have.
std::string MakeCellText(VObj::CUnicodeStringView text) {
    constexpr std::size_t mostUnits = 32767;
    VObj::CUnicodeString clean = CleanText(text);
    if (clean.size() > mostUnits) {
        clean.resize(mostUnits - (clean[mostUnits - 1] >= 0xD800 && clean[mostUnits - 1] < 0xDC00 ? 1 : 0));
    }
    return VObj::ToUtf8(clean);
}

void CheckWritten(lxw_error error, const VObj::CBaseFile& file) {
    if (error == LXW_ERROR_MEMORY_MALLOC_FAILED) {
        throw VObj::CMemoryException();
    }
    if (error != LXW_NO_ERROR) {
        throw VObj::CFileException::FromErrno(errno != 0 ? errno : EIO, file.GetFileName());
    }
}

}  // namespace

CReadingRules CXlsxWriter::GetReadingRules(const Params& params) {
    CReadingRules rules;
    rules.keepsLines = params.attributes.Has(TExcelExportOptions::KeepLines);
    rules.keepsPictures = params.pictures.has_value();
    rules.keepsRunningTitles = params.runningTitles != Kavari::TExcelRunningTitleMode::None;
    rules.keepsColors = params.attributes.Has(TExcelExportOptions::KeepTextColor);
    rules.tablesOnly = params.attributes.Has(TExcelExportOptions::TablesOnly);
    rules.findsLinks = false;
    return rules;
}

CXlsxWriter::CXlsxWriter(const Params& sheetParams, const CWriterTools& writerTools)
    : params(sheetParams),
      tools(writerTools),
      folder(VObj::TempFile::NewDirInDir(
          VObj::FileSystem::GetDrivePath(VObj::FileSystem::CanonicalizePath(tools.file.GetFileName())))) {
    std::string path = VObj::ToUtf8(folder);
    lxw_workbook_options options{};
    options.constant_memory = LXW_TRUE;
    options.tmpdir = path.data();
    book = workbook_new_opt(GetPath("book").c_str(), &options);
    if (book == nullptr) {
        VObj::WarnAndContinue([&] { VObj::TempFile::DeleteDir(folder); });
        throw VObj::CMemoryException();
    }
}

CXlsxWriter::~CXlsxWriter() {
    if (book != nullptr) {
        lxw_workbook_free(book);
    }
    VObj::WarnAndContinue([&] { VObj::TempFile::DeleteDir(folder); });
}

std::string CXlsxWriter::GetPath(std::string_view name) const {
    return VObj::ToUtf8(VObj::FileSystem::MergePath(folder, VObj::FromUtf8(name)));
}

void CXlsxWriter::AddPage(const CPage& page) {
    if (sheet == nullptr || HasSheetForEachPage()) {
        BeginSheet(page);
        AddRunningTitles(page);
    }
    CPage content = page;
    if (params.runningTitles == Kavari::TExcelRunningTitleMode::AsNative) {
        std::erase_if(content.blocks, [](const CBlock& block) { return block.isRunningTitle; });
    }
    const CSheetRows rows = MakeSheetRows(content, params.attributes);
    for (const CSheetRow& row : rows.rows) {
        if (rowCount >= MostRows) {
            if (!std::exchange(wasCut, true)) {
                tools.callback.OnEvent(Export::EExportEvent::XlsxRowsCut, tools.file.GetFileName());
            }
            break;
        }
        AddRow(content, row);
        ++rowCount;
    }
    if (rows.columnWidths.size() > widestTable) {
        widestTable = rows.columnWidths.size();
        for (std::size_t i = 0; i < std::min<std::size_t>(widestTable, MostColumns); ++i) {
            constexpr double twipsOfCharacter = 105;
            const auto column = static_cast<lxw_col_t>(i);
            worksheet_set_column(sheet, column, column, std::clamp(rows.columnWidths[i] / twipsOfCharacter, 0.5, 255.0),
                                 nullptr);
        }
    }
}

// Sheets

void CXlsxWriter::BeginSheet(const CPage& page) {
    CloseSheet();
    ++sheetCount;
    const std::string name = HasSheetForEachPage() ? Markup("Page ", page.number) : Markup("Sheet", sheetCount);
    sheet = workbook_add_worksheet(book, name.c_str());
    if (sheet == nullptr) {
        throw VObj::CMemoryException();
    }
    rowCount = 0;
    widestTable = 0;
    wasCut = false;
    worksheet_set_paper(sheet, GetPaperCode(params.paperSize, page));
    const bool isWide = params.orientation == Kavari::TExcelExportPageOrientation::Auto
                            ? page.size.width > page.size.height
                            : params.orientation == Kavari::TExcelExportPageOrientation::Landscape;
    isWide ? worksheet_set_landscape(sheet) : worksheet_set_portrait(sheet);
    if (Has(TExcelExportOptions::RetainLayout)) {
        worksheet_fit_to_pages(sheet, 1, 0);
    }
    if (Has(TExcelExportOptions::CreateRtlSheets)) {
        worksheet_right_to_left(sheet);
    }
}

/// Pictures come last, when the widths of all columns are known.
void CXlsxWriter::CloseSheet() {
    for (const CSheetPicture& picture : pictures) {
        lxw_image_options options{};
        options.decorative = LXW_TRUE;
        CheckWritten(worksheet_insert_image_opt(sheet, picture.row, picture.column, picture.path.c_str(), &options),
                     tools.file);
    }
    if (!pictures.empty()) {
        // Only now it is known how large the library takes them to be.
        auto picture = pictures.begin();
        lxw_object_properties* own = nullptr;
        STAILQ_FOREACH(own, sheet->image_props, list_pointers) {
            own->x_scale = picture->width / (own->width * 96 / own->x_dpi);
            own->y_scale = picture->height / (own->height * 96 / own->y_dpi);
            ++picture;
        }
    }
    pictures.clear();
}

void CXlsxWriter::AddRunningTitles(const CPage& page) {
    if (params.runningTitles != Kavari::TExcelRunningTitleMode::AsNative) {
        return;
    }
    std::string header;
    std::string footer;
    for (const CBlock& block : page.blocks) {
        if (!block.isRunningTitle) {
            continue;
        }
        std::string& text = block.rect.top < page.size.height / 2 ? header : footer;
        for (const CParagraph& paragraph : block.paragraphs) {
            for (const CRun& run : paragraph.runs) {
                for (const char character : MakeCellText(run.text)) {
                    text.append(character == '&' ? 2 : 1, character == '\n' ? ' ' : character);
                }
            }
            text += ' ';
        }
    }
    constexpr std::size_t mostBytes = 250;
    if (!header.empty() && header.size() < mostBytes) {
        worksheet_set_header(sheet, ("&C" + header).c_str());
    }
    if (!footer.empty() && footer.size() < mostBytes) {
        worksheet_set_footer(sheet, ("&C" + footer).c_str());
    }
}

// Cells

void CXlsxWriter::AddRow(const CPage& page, const CSheetRow& row) {
    if (row.height > 0) {
        constexpr double highest = 409;
        worksheet_set_row(sheet, rowCount, std::clamp(row.height / 20.0, 1.0, highest), nullptr);
    }
    for (const auto& [column, cell] : row.cells) {
        if (column + cell.columnCount <= MostColumns) {
            AddCell(page, cell, static_cast<uint16_t>(column));
        }
    }
}

void CXlsxWriter::AddCell(const CPage& page, const CSheetCell& cell, uint16_t column) {
    if (cell.picture != nullptr) {
        AddPicture(page, cell, column);
    } else if (!cell.isCovered && !cell.runs.empty()) {
        AddText(cell, column);
    } else {
        worksheet_write_blank(sheet, rowCount, column, GetFormat(cell, nullptr, ""));
    }
    for (int32_t i = 1; i < cell.columnCount; ++i) {
        worksheet_write_blank(sheet, rowCount, static_cast<lxw_col_t>(column + i), GetFormat(cell, nullptr, ""));
    }
    if (!cell.isCovered && cell.columnCount * cell.rowCount > 1) {
        MergeRange(cell, column);
    }
}

void CXlsxWriter::AddText(const CSheetCell& cell, uint16_t column) {
    const VObj::CUnicodeString text = VObj::JoinStrings(cell.runs, u"", [](const CRun& run) { return run.text; });
    const TextLayout::CCharParams& looks = cell.runs.front().params;
    if (Has(TExcelExportOptions::ConvertStringsToNumbers)) {
        if (const auto number = FindNumber(VObj::Trim(text), cell.language)) {
            worksheet_write_number(sheet, rowCount, column, number->value, GetFormat(cell, &looks, number->format));
            return;
        }
    }
    lxw_format* const format = GetFormat(cell, &looks, "");
    VObj::CArray<std::string> texts;
    VObj::CArray<lxw_rich_string_tuple> pieces;
    const bool isPlain = params.format == Kavari::TExcelExportPageFormat::PlainText;
    for (const CRun& run : cell.runs) {
        texts.push_back(MakeCellText(run.text));
    }
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (!texts[i].empty()) {
            pieces.push_back({GetFormat({}, &cell.runs[i].params, ""), texts[i].data()});
        }
    }
    constexpr std::size_t mostBytes = 32767;
    if (isPlain || pieces.size() < 2 || text.size() > mostBytes) {
        worksheet_write_string(sheet, rowCount, column, MakeCellText(text).c_str(), format);
        return;
    }
    VObj::CArray<lxw_rich_string_tuple*> list;
    std::ranges::transform(pieces, std::back_inserter(list), [](lxw_rich_string_tuple& piece) { return &piece; });
    list.push_back(nullptr);
    worksheet_write_rich_string(sheet, rowCount, column, list.data(), format);
}

/// The library's own call would write all rows of the range at once, and what comes in order is gone then.
void CXlsxWriter::MergeRange(const CSheetCell& cell, uint16_t column) {
    auto* const range = static_cast<lxw_merged_range*>(std::calloc(1, sizeof(lxw_merged_range)));
    if (range == nullptr) {
        throw VObj::CMemoryException();
    }
    range->first_row = rowCount;
    range->last_row = std::min(rowCount + static_cast<uint32_t>(cell.rowCount), MostRows) - 1;
    range->first_col = column;
    range->last_col = static_cast<lxw_col_t>(column + cell.columnCount - 1);
    STAILQ_INSERT_TAIL(sheet->merged_ranges, range, list_pointers);
    ++sheet->merged_range_count;
}

lxw_format* CXlsxWriter::GetFormat(const CSheetCell& cell, const TextLayout::CCharParams* looks,
                                   const std::string& numberFormat) {
    const bool hasLooks = looks != nullptr && params.format == Kavari::TExcelExportPageFormat::FormattedText;
    const TextLayout::CCharParams shown = hasLooks ? *looks : TextLayout::CCharParams();
    const std::string key =
        Markup(cell.isInTable, cell.wraps, static_cast<int32_t>(cell.alignment), hasLooks, "|",
               VObj::CUnicodeStringView(shown.fontName), "|", shown.size, "|", shown.isBold, shown.isItalic,
               shown.isUnderlined, shown.isStruckOut, shown.isSubscript, shown.isSuperscript, "|",
               shown.textColor.value, "|", shown.backgroundColor.value, "|", numberFormat);
    const auto [known, isNew] = formats.try_emplace(key);
    if (!isNew) {
        return known->second;
    }
    lxw_format* const format = known->second = workbook_add_format(book);
    if (format == nullptr) {
        throw VObj::CMemoryException();
    }
    const auto toColor = [](Kavari::CBlockColor color) {
        return static_cast<lxw_color_t>(color.Red() << 16 | color.Green() << 8 | color.Blue());
    };
    if (cell.isInTable) {
        format_set_border(format, LXW_BORDER_THIN);
    }
    if (cell.wraps) {
        format_set_text_wrap(format);
        format_set_align(format, LXW_ALIGN_VERTICAL_TOP);
    }
    if (cell.alignment != TextLayout::EAlignment::Left) {
        format_set_align(format, cell.alignment == TextLayout::EAlignment::Center ? LXW_ALIGN_CENTER : LXW_ALIGN_RIGHT);
    }
    if (!numberFormat.empty()) {
        format_set_num_format(format, numberFormat.c_str());
    }
    if (hasLooks) {
        constexpr std::size_t mostUnits = 31;
        format_set_font_name(format, VObj::ToUtf8(CleanText(shown.fontName.substr(0, mostUnits))).c_str());
        format_set_font_size(format, std::max(shown.size, 20) / 20.0);
        shown.isBold ? format_set_bold(format) : void();
        shown.isItalic ? format_set_italic(format) : void();
        shown.isStruckOut ? format_set_font_strikeout(format) : void();
        shown.isUnderlined ? format_set_underline(format, LXW_UNDERLINE_SINGLE) : void();
        if (shown.isSubscript || shown.isSuperscript) {
            format_set_font_script(format, shown.isSubscript ? LXW_FONT_SUBSCRIPT : LXW_FONT_SUPERSCRIPT);
        }
        if (shown.textColor != Kavari::NoColor) {
            format_set_font_color(format, toColor(shown.textColor));
        }
        if (const auto ground = ChooseBackground(shown, params.backgroundColors); ground != Kavari::NoColor) {
            format_set_pattern(format, LXW_PATTERN_SOLID);
            format_set_fg_color(format, toColor(ground));
        }
    }
    return format;
}

void CXlsxWriter::AddPicture(const CPage& page, const CSheetCell& cell, uint16_t column) {
    if (page.picture == nullptr || !params.pictures) {
        return;
    }
    const CPackedPicture picture = PackPicture(page, cell.picture->onPicture, *params.pictures);
    const std::string path = GetPath(Markup("picture", ++pictureCount, ".", picture.type));
    VObj::CFile file(VObj::FromUtf8(path), VObj::EOpen::CreateNew);
    file.Write(picture.bytes.data(), picture.bytes.size());
    file.Close();
    // The library has forgotten how high the rows are, and takes them to be as usual. So the picture ends with its
    // rows.
    constexpr double usualRow = 20;
    constexpr double usualResolution = 96;
    const VObj::CRect& rect = cell.picture->rect;
    pictures.push_back({rowCount, column, path, (rect.right - rect.left) * usualResolution / page.resolution,
                        cell.rowCount * usualRow});
}

void CXlsxWriter::SetProperties() {
    const Export::CDocumentInformation& information = params.information;
    std::string title = MakeCellText(information.title);
    std::string subject = MakeCellText(information.subject);
    std::string author = MakeCellText(information.author);
    std::string keywords = MakeCellText(information.keywords);
    lxw_doc_properties properties{};
    properties.title = title.data();
    properties.subject = subject.data();
    properties.author = author.data();
    properties.keywords = keywords.data();
    properties.created = GetTime(information.creationDate.value_or(VObj::CUnicodeString()));
    workbook_set_properties(book, &properties);
}

void CXlsxWriter::Finish() {
    if (sheet == nullptr) {
        CPage empty;
        BeginSheet(empty);
    }
    CloseSheet();
    SetProperties();
    errno = 0;
    CheckWritten(workbook_close(std::exchange(book, nullptr)), tools.file);
    VObj::CFile written(VObj::FromUtf8(GetPath("book")), VObj::EOpen::Read);
    VObj::CopyRest(written, tools.file);
}

}  // namespace OcrExport
