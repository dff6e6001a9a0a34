#include "OcrExport/Sheets/SheetWriter.h"

#include "OcrExport/Files/Markup.h"
#include "OcrExport/ValueTable.h"
#include "PointInNumbers.h"

namespace OcrExport {

namespace {

using Kavari::TExcelExportOptions;
using Kavari::TXLSXPaperSize;

/// As ISO/IEC 29500 numbers them, in the order of the options.
constexpr uint8_t PaperCodes[] = {0,  1,  5,  6,  7,  8,  9,  11, 12, 13, 14, 15, 16, 17, 20, 24, 25, 26, 27,
                                  28, 34, 37, 43, 44, 45, 50, 51, 52, 53, 57, 58, 60, 63, 64, 65, 66, 0};

uint8_t GetPaperCode(TXLSXPaperSize paper, const CPage& page) {
    if (paper != TXLSXPaperSize::Autodetect) {
        return GetEntry(PaperCodes, paper);
    }
    constexpr std::pair<int32_t, TXLSXPaperSize> longSides[] = {{11909, TXLSXPaperSize::A5},
                                                                {15840, TXLSXPaperSize::Letter},
                                                                {16834, TXLSXPaperSize::A4},
                                                                {20160, TXLSXPaperSize::Legal},
                                                                {23811, TXLSXPaperSize::A3}};
    const int32_t length = page.ToTwips(std::max(page.size.width, page.size.height));
    const auto* const nearest =
        std::ranges::min_element(longSides, {}, [&](const auto& entry) { return std::abs(entry.first - length); });
    return GetEntry(PaperCodes, nearest->second);
}

}  // namespace

CReadingRules CSheetWriter::GetReadingRules(const Params& params) {
    CReadingRules rules;
    rules.keepsLines = params.attributes.Has(TExcelExportOptions::KeepLines);
    rules.keepsPictures = params.pictures.has_value();
    rules.keepsRunningTitles = params.runningTitles != Kavari::TExcelRunningTitleMode::None;
    rules.keepsColors = params.attributes.Has(TExcelExportOptions::KeepTextColor);
    rules.backgroundColors = params.backgroundColors;
    rules.tablesOnly = params.attributes.Has(TExcelExportOptions::TablesOnly);
    rules.findsLinks = false;
    rules.allowedFonts = Fonts::GetAllowedFonts(params.fonts);
    return rules;
}

void CSheetWriter::AddPage(const CPage& page) {
    const Kavari::CPointInNumbers points;
    if (sheetCount == 0 || HasSheetForEachPage()) {
        BeginSheetFor(page);
    }
    CPage content = page;
    if (params.runningTitles == Kavari::TExcelRunningTitleMode::AsNative) {
        std::erase_if(content.blocks, [](const CBlock& block) { return block.isRunningTitle; });
    }
    const CSheetRows rows = MakeSheetRows(content, params.attributes);
    for (const CSheetRow& row : rows.rows) {
        if (rowCount >= limits.rows) {
            if (!std::exchange(wasCut, true)) {
                tools.callback.OnEvent(limits.whenCut, tools.file.GetFileName());
            }
            break;
        }
        AddRow(content, row);
        ++rowCount;
    }
    columnWidths.resize(std::max(columnWidths.size(), rows.columnWidths.size()));
    for (std::size_t i = 0; i < std::min(rows.columnWidths.size(), static_cast<std::size_t>(limits.columns)); ++i) {
        if (rows.columnWidths[i] > columnWidths[i]) {
            constexpr double twipsOfCharacter = 105;
            columnWidths[i] = rows.columnWidths[i];
            SetColumnWidth(static_cast<int32_t>(i), std::clamp(columnWidths[i] / twipsOfCharacter, 0.5, 255.0));
        }
    }
}

void CSheetWriter::Finish() {
    const Kavari::CPointInNumbers points;
    if (sheetCount == 0) {
        BeginSheetFor(CPage());
    }
    EndSheet();
    FinishFile();
}

// Sheets

void CSheetWriter::BeginSheetFor(const CPage& page) {
    if (sheetCount++ > 0) {
        EndSheet();
    }
    rowCount = 0;
    columnWidths.clear();
    wasCut = false;
    CSheetSetup setup;
    setup.name = HasSheetForEachPage() ? Markup("Page ", page.number) : Markup("Sheet", sheetCount);
    setup.paper = GetPaperCode(params.paperSize, page);
    setup.isWide = params.orientation == Kavari::TExcelExportPageOrientation::Auto
                       ? page.size.width > page.size.height
                       : params.orientation == Kavari::TExcelExportPageOrientation::Landscape;
    setup.fitsWidth = Has(TExcelExportOptions::RetainLayout);
    setup.isRightToLeft = Has(TExcelExportOptions::CreateRtlSheets);
    if (params.runningTitles == Kavari::TExcelRunningTitleMode::AsNative) {
        SetRunningTitles(page, setup);
    }
    BeginSheet(setup);
}

void CSheetWriter::SetRunningTitles(const CPage& page, CSheetSetup& setup) const {
    for (const CBlock& block : page.blocks) {
        if (!block.isRunningTitle) {
            continue;
        }
        std::string& text = block.rect.top < page.size.height / 2 ? setup.header : setup.footer;
        for (const CParagraph& paragraph : block.paragraphs) {
            text += text.empty() ? "&C" : " ";
            for (const CRun& run : paragraph.runs) {
                for (const char character : VObj::ToUtf8(CutText(run.text))) {
                    text.append(character == '&' ? 2 : 1, character == '\n' ? ' ' : character);
                }
            }
        }
    }
    constexpr std::size_t mostBytes = 250;
    for (std::string* const text : {&setup.header, &setup.footer}) {
        if (text->size() > mostBytes) {
            text->clear();
        }
    }
}

// Cells

void CSheetWriter::AddRow(const CPage& page, const CSheetRow& row) {
    constexpr double highest = 409;
    BeginRow(rowCount, row.height > 0 ? std::clamp(row.height / 20.0, 1.0, highest) : 0);
    for (const auto& [column, cell] : row.cells) {
        if (column + cell.columnCount <= limits.columns) {
            AddCell(page, cell, column);
        }
    }
}

void CSheetWriter::AddCell(const CPage& page, const CSheetCell& cell, int32_t column) {
    if (cell.picture != nullptr) {
        AddPicture(page, cell, rowCount, column);
    } else if (!cell.isCovered && !cell.runs.empty()) {
        AddCellText(cell, column);
    } else {
        AddBlank(rowCount, column, MakeLook(cell, nullptr, {}));
    }
    for (int32_t i = 1; i < cell.columnCount; ++i) {
        AddBlank(rowCount, column + i, MakeLook(cell, nullptr, {}));
    }
    if (!cell.isCovered && cell.columnCount * cell.rowCount > 1) {
        MergeCells({column, rowCount, column + cell.columnCount, std::min(rowCount + cell.rowCount, limits.rows)});
    }
}

void CSheetWriter::AddCellText(const CSheetCell& cell, int32_t column) {
    const TextLayout::CCharParams& looks = cell.runs.front().params;
    if (Has(TExcelExportOptions::ConvertStringsToNumbers)) {
        const VObj::CUnicodeString text = VObj::JoinStrings(cell.runs, u"", [](const CRun& run) { return run.text; });
        if (const auto number = FindNumber(VObj::Trim(text), cell.language)) {
            AddNumber(rowCount, column, number->value, MakeLook(cell, &looks, number->format));
            return;
        }
    }
    AddText(rowCount, column, cell.runs, MakeLook(cell, &looks, {}));
}

VObj::CUnicodeString CSheetWriter::CutText(VObj::CUnicodeStringView text) {
    constexpr std::size_t mostUnits = 32767;
    VObj::CUnicodeString clean = CleanText(text);
    if (clean.size() > mostUnits) {
        clean.resize(mostUnits - (clean[mostUnits - 1] >= 0xD800 && clean[mostUnits - 1] < 0xDC00 ? 1 : 0));
    }
    return clean;
}

CCellLook CSheetWriter::MakeLook(const CSheetCell& cell, const TextLayout::CCharParams* looks,
                                 std::string numberFormat) const {
    CCellLook look{cell.hasLines, cell.wraps, cell.alignment, {}, std::move(numberFormat)};
    if (looks != nullptr && params.format == Kavari::TExcelExportPageFormat::FormattedText) {
        using enum TextLayout::ECharParam;
        look.text.emplace().Take(*looks, {FontName, Size, Bold, Italic, Underlined, StruckOut, Subscript, Superscript,
                                          TextColor, BackgroundColor});
    }
    return look;
}

}  // namespace OcrExport
