#pragma once

#include "OcrExport/Page/PageModel.h"

#include <Export/SheetParams.h>

#include <map>

/// Pages as rows and columns of cells, for spreadsheets.
namespace OcrExport {

struct CSheetCell {
    int32_t columnCount = 1;
    int32_t rowCount = 1;
    /// Whether the cell has borders, as those of most tables.
    bool hasLines = false;
    /// Whether its text must stay within it.
    bool wraps = false;
    /// Whether it only continues one above it.
    bool isCovered = false;
    /// U+000A stands between two paragraphs.
    VObj::CArray<CRun> runs;
    /// None: by what the cell has.
    VObj::COptional<TextLayout::EAlignment> alignment;
    /// Of the first word, by its name in the language database.
    VObj::CUnicodeString language;
    /// Null where there is none.
    const CBlock* picture = nullptr;
};

struct CSheetRow {
    /// In twentieths of a point; 0 leaves it to the text.
    int32_t height = 0;
    /// By their columns.
    std::map<int32_t, CSheetCell> cells;
};

struct CSheetRows {
    VObj::CArray<CSheetRow> rows;
    /// In twentieths of a point; none say nothing of the columns.
    VObj::CArray<int32_t> columnWidths;
};

/// Texts stand one below the other, tables as they are; with `RetainLayout` all have their places in one grid. The rows
/// refer to the page.
CSheetRows MakeSheetRows(const CPage& page, VObj::CEnumSet<Kavari::TExcelExportOptions> attributes);

/// The number that a text shows, also with the sign of a currency, and the format that shows it in the same way again;
/// nothing for any other text, such as "007" or "1/2".
struct CShownNumber {
    double value = 0;
    std::string format;
};
VObj::COptional<CShownNumber> FindNumber(VObj::CUnicodeStringView text, VObj::CUnicodeStringView language);

}  // namespace OcrExport
