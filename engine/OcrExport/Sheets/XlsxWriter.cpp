#include "OcrExport/Sheets/XlsxWriter.h"

#include "OcrExport/Files/Dates.h"
#include "OcrExport/Files/Markup.h"
#include "OcrExport/Files/PackedPicture.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <xlsxwriter.h>

namespace OcrExport {

namespace {

constexpr int32_t MostXlsxRows = 1048576;
constexpr int32_t MostXlsxColumns = 16384;

void CheckWritten(lxw_error error, const VObj::CBaseFile& file) {
    if (error == LXW_ERROR_MEMORY_MALLOC_FAILED) {
        throw VObj::CMemoryException();
    }
    if (error != LXW_NO_ERROR) {
        throw VObj::CFileException::FromErrno(errno != 0 ? errno : EIO, file.GetFileName());
    }
}

lxw_row_t ToRow(int32_t row) {
    return static_cast<lxw_row_t>(row);
}
lxw_col_t ToColumn(int32_t column) {
    return static_cast<lxw_col_t>(column);
}

}  // namespace

CXlsxWriter::CXlsxWriter(const Params& sheetParams, const CWriterTools& writerTools)
    : CSheetWriter(sheetParams, writerTools, {MostXlsxRows, MostXlsxColumns, Export::EExportEvent::XlsxRowsCut}),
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

// Sheets

void CXlsxWriter::BeginSheet(const CSheetSetup& setup) {
    sheet = workbook_add_worksheet(book, setup.name.c_str());
    if (sheet == nullptr) {
        throw VObj::CMemoryException();
    }
    worksheet_set_paper(sheet, setup.paper);
    setup.isWide ? worksheet_set_landscape(sheet) : worksheet_set_portrait(sheet);
    if (setup.fitsWidth) {
        worksheet_fit_to_pages(sheet, 1, 0);
    }
    if (setup.isRightToLeft) {
        worksheet_right_to_left(sheet);
    }
    if (!setup.header.empty()) {
        worksheet_set_header(sheet, setup.header.c_str());
    }
    if (!setup.footer.empty()) {
        worksheet_set_footer(sheet, setup.footer.c_str());
    }
}

/// Pictures come last, when the widths of all columns are known.
void CXlsxWriter::EndSheet() {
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

void CXlsxWriter::SetColumnWidth(int32_t column, double width) {
    worksheet_set_column(sheet, ToColumn(column), ToColumn(column), width, nullptr);
}

void CXlsxWriter::BeginRow(int32_t row, double height) {
    if (height > 0) {
        worksheet_set_row(sheet, ToRow(row), height, nullptr);
    }
}

// Cells

void CXlsxWriter::AddBlank(int32_t row, int32_t column, const CCellLook& look) {
    worksheet_write_blank(sheet, ToRow(row), ToColumn(column), GetFormat(look));
}

void CXlsxWriter::AddNumber(int32_t row, int32_t column, double number, const CCellLook& look) {
    worksheet_write_number(sheet, ToRow(row), ToColumn(column), number, GetFormat(look));
}

void CXlsxWriter::AddText(int32_t row, int32_t column, const VObj::CArray<CRun>& runs, const CCellLook& look) {
    const VObj::CUnicodeString text = VObj::JoinStrings(runs, u"", [](const CRun& run) { return run.text; });
    VObj::CArray<std::string> texts;
    VObj::CArray<lxw_rich_string_tuple> pieces;
    for (const CRun& run : runs) {
        texts.push_back(VObj::ToUtf8(CutText(run.text)));
    }
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (!texts[i].empty()) {
            pieces.push_back({GetFormat(MakeLook({}, &runs[i].params, {})), texts[i].data()});
        }
    }
    constexpr std::size_t mostBytes = 32767;
    if (!look.text || pieces.size() < 2 || text.size() > mostBytes) {
        worksheet_write_string(sheet, ToRow(row), ToColumn(column), VObj::ToUtf8(CutText(text)).c_str(),
                               GetFormat(look));
        return;
    }
    VObj::CArray<lxw_rich_string_tuple*> list;
    std::ranges::transform(pieces, std::back_inserter(list), [](lxw_rich_string_tuple& piece) { return &piece; });
    list.push_back(nullptr);
    worksheet_write_rich_string(sheet, ToRow(row), ToColumn(column), list.data(), GetFormat(look));
}

/// The library's own call would write all rows of the range at once, and what comes in order is gone then.
void CXlsxWriter::MergeCells(const VObj::CRect& cells) {
    auto* const range = static_cast<lxw_merged_range*>(std::calloc(1, sizeof(lxw_merged_range)));
    if (range == nullptr) {
        throw VObj::CMemoryException();
    }
    range->first_row = ToRow(cells.top);
    range->last_row = ToRow(cells.bottom - 1);
    range->first_col = ToColumn(cells.left);
    range->last_col = ToColumn(cells.right - 1);
    STAILQ_INSERT_TAIL(sheet->merged_ranges, range, list_pointers);
    ++sheet->merged_range_count;
}

lxw_format* CXlsxWriter::GetFormat(const CCellLook& look) {
    const auto [known, isNew] = formats.try_emplace(look);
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
    if (look.hasLines) {
        format_set_border(format, LXW_BORDER_THIN);
    }
    if (look.wraps) {
        format_set_text_wrap(format);
        format_set_align(format, LXW_ALIGN_VERTICAL_TOP);
    }
    if (look.alignment) {
        constexpr uint8_t sides[] = {LXW_ALIGN_LEFT, LXW_ALIGN_CENTER, LXW_ALIGN_RIGHT};
        format_set_align(format, sides[static_cast<int32_t>(*look.alignment)]);
    }
    if (!look.numberFormat.empty()) {
        format_set_num_format(format, look.numberFormat.c_str());
    }
    if (look.text) {
        const TextLayout::CCharParams& text = *look.text;
        constexpr std::size_t mostUnits = 31;
        format_set_font_name(format, VObj::ToUtf8(CleanText(text.fontName.substr(0, mostUnits))).c_str());
        format_set_font_size(format, std::max(text.size, 20) / 20.0);
        text.isBold ? format_set_bold(format) : void();
        text.isItalic ? format_set_italic(format) : void();
        text.isStruckOut ? format_set_font_strikeout(format) : void();
        text.isUnderlined ? format_set_underline(format, LXW_UNDERLINE_SINGLE) : void();
        if (text.isSubscript || text.isSuperscript) {
            format_set_font_script(format, text.isSubscript ? LXW_FONT_SUBSCRIPT : LXW_FONT_SUPERSCRIPT);
        }
        if (text.textColor != Kavari::NoColor) {
            format_set_font_color(format, toColor(text.textColor));
        }
        if (text.backgroundColor != Kavari::NoColor) {
            format_set_pattern(format, LXW_PATTERN_SOLID);
            format_set_fg_color(format, toColor(text.backgroundColor));
        }
    }
    return format;
}

void CXlsxWriter::AddPicture(const CPage& page, const CSheetCell& cell, int32_t row, int32_t column) {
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
    pictures.push_back({ToRow(row), ToColumn(column), path,
                        (rect.right - rect.left) * usualResolution / page.resolution, cell.rowCount * usualRow});
}

// The file

void CXlsxWriter::SetProperties() {
    const Export::CDocumentInformation& information = params.information;
    std::string title = VObj::ToUtf8(CutText(information.title));
    std::string subject = VObj::ToUtf8(CutText(information.subject));
    std::string author = VObj::ToUtf8(CutText(information.author));
    std::string keywords = VObj::ToUtf8(CutText(information.keywords));
    lxw_doc_properties properties{};
    properties.title = title.data();
    properties.subject = subject.data();
    properties.author = author.data();
    properties.keywords = keywords.data();
    properties.created = GetTime(information.creationDate.value_or(VObj::CUnicodeString()));
    workbook_set_properties(book, &properties);
}

void CXlsxWriter::FinishFile() {
    SetProperties();
    errno = 0;
    CheckWritten(workbook_close(std::exchange(book, nullptr)), tools.file);
    VObj::CFile written(VObj::FromUtf8(GetPath("book")), VObj::EOpen::Read);
    VObj::CopyRest(written, tools.file);
}

}  // namespace OcrExport
