#include "OcrExport/Sheets/SheetRows.h"

#include "OcrExport/Page/Directions.h"
#include "OcrExport/Page/Measures.h"
#include "OcrExport/Page/Tables.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace OcrExport {

namespace {

using Kavari::TExcelExportOptions;
using TextLayout::EAlignment;
using VObj::CRect;

void AddParagraphTo(CSheetCell& cell, const CParagraph& paragraph) {
    if (cell.runs.empty()) {
        if (paragraph.format.alignment != EAlignment::Left) {
            cell.alignment = paragraph.format.alignment;
        }
        cell.language = paragraph.lines.front().words.front().language;
    } else if (!paragraph.runs.empty()) {
        cell.runs.back().text += u'\n';
    }
    cell.runs.insert(cell.runs.end(), paragraph.runs.begin(), paragraph.runs.end());
}

CSheetCell MakeSheetCell(const CBlock& block) {
    CSheetCell cell;
    for (const CParagraph& paragraph : block.paragraphs) {
        AddParagraphTo(cell, paragraph);
    }
    cell.picture = block.content == EContent::Picture ? &block : nullptr;
    return cell;
}

/// The lines of a paragraph as paragraphs of their own.
VObj::CArray<CParagraph> SplitLines(const CParagraph& paragraph) {
    VObj::CArray<CParagraph> lines;
    for (const CLine& line : paragraph.lines) {
        CParagraph& own = lines.emplace_back();
        own.format = paragraph.format;
        own.lines = {line};
        for (const auto& run : line.params.GetRuns()) {
            const auto begin = static_cast<std::size_t>(run.begin);
            own.runs.push_back({line.text.substr(begin, static_cast<std::size_t>(run.end) - begin), run.value, {}});
        }
    }
    return lines;
}

/// Puts a cell at its place and marks what else it covers.
void PutCell(VObj::CArray<CSheetRow>& rows, int32_t row, int32_t column, CSheetCell cell) {
    const auto end = static_cast<std::size_t>(row + cell.rowCount);
    rows.resize(std::max(rows.size(), end));
    for (auto below = static_cast<std::size_t>(row) + 1; below < end; ++below) {
        CSheetCell covered;
        covered.columnCount = cell.columnCount;
        covered.hasLines = cell.hasLines;
        covered.wraps = cell.wraps;
        covered.isCovered = true;
        rows[below].cells.try_emplace(column, std::move(covered));
    }
    rows[static_cast<std::size_t>(row)].cells.try_emplace(column, std::move(cell));
}

// One below the other

/// Of a single line; 0 for one that fits into any row. Not every program makes rows higher by itself.
int32_t GetTextHeight(const CParagraph& paragraph) {
    constexpr int32_t usualSize = 220;
    int32_t size = 0;
    std::ranges::for_each(paragraph.runs, [&](const CRun& run) { size = std::max(size, run.params.size); });
    return size > usualSize ? size * 5 / 4 : 0;
}

/// Of the lines that a cell's text has on the page, in columns that are at least as wide; 0 for a single one.
int32_t GetTextHeight(const CPage& page, const CBlock& cell) {
    int32_t height = 0;
    std::size_t lineCount = 0;
    for (const CParagraph& paragraph : cell.paragraphs) {
        height += static_cast<int32_t>(paragraph.lines.size()) * Measure(page, paragraph).lineDistance;
        lineCount += paragraph.lines.size();
    }
    return lineCount > 1 ? height : 0;
}

void AddTableRows(const CPage& page, const CBlock& table, CSheetRows& sheet) {
    const auto first = static_cast<int32_t>(sheet.rows.size());
    const CTableGrid grid(table);
    sheet.rows.resize(sheet.rows.size() + static_cast<std::size_t>(grid.GetRowCount()));
    for (const CTableCell& own : table.cells) {
        CSheetCell cell = MakeSheetCell(own.content);
        cell.columnCount = own.GetColumnCount();
        cell.rowCount = own.GetRowCount();
        cell.hasLines = table.hasLines;
        cell.wraps = true;
        const bool isInOneRow = cell.rowCount == 1;
        PutCell(sheet.rows, first + own.grid.top, own.grid.left, std::move(cell));
        int32_t& height = sheet.rows[static_cast<std::size_t>(first + own.grid.top)].height;
        height = std::max(height, isInOneRow ? GetTextHeight(page, own.content) : 0);
    }
    // Tables that stand below each other share their columns.
    sheet.columnWidths.resize(std::max(sheet.columnWidths.size() + 1, table.columns.size()) - 1);
    for (std::size_t i = 1; i < table.columns.size(); ++i) {
        int32_t& width = sheet.columnWidths[i - 1];
        width = std::max(width, page.ToTwips(table.columns[i] - table.columns[i - 1]));
    }
}

CSheetRows MakeListRows(const CPage& page, VObj::CEnumSet<TExcelExportOptions> attributes) {
    CSheetRows sheet;
    const auto add = [&](const CParagraph& paragraph) {
        CSheetCell cell;
        AddParagraphTo(cell, paragraph);
        // It runs on over the columns behind it; what runs over the sheet's edge is not seen.
        const bool beginsAtRight = attributes.Has(TExcelExportOptions::CreateRtlSheets);
        cell.alignment = std::nullopt;
        if (IsRightToLeft(paragraph) != beginsAtRight) {
            cell.alignment = beginsAtRight ? EAlignment::Right : EAlignment::Left;
        }
        PutCell(sheet.rows, static_cast<int32_t>(sheet.rows.size()), 0, std::move(cell));
        sheet.rows.back().height = GetTextHeight(paragraph);
    };
    for (const CBlock& block : page.blocks) {
        if (block.content == EContent::Table) {
            AddTableRows(page, block, sheet);
        } else if (block.content == EContent::Picture) {
            CSheetCell cell = MakeSheetCell(block);
            PutCell(sheet.rows, static_cast<int32_t>(sheet.rows.size()), 0, std::move(cell));
            sheet.rows.back().height = page.ToTwips(block.rect.bottom - block.rect.top);
        }
        for (const CParagraph& paragraph : block.paragraphs) {
            if (attributes.Has(TExcelExportOptions::CreateCellForEveryLine)) {
                std::ranges::for_each(SplitLines(paragraph), add);
            } else {
                add(paragraph);
            }
        }
    }
    return sheet;
}

// In a grid over the whole page

/// The places where something begins or ends; those that nearly touch are one.
class CEdges {
public:
    void Add(int32_t edge) { edges.push_back(edge); }
    void Settle(int32_t tolerated) {
        std::ranges::sort(edges);
        VObj::CArray<int32_t> settled;
        for (const int32_t edge : edges) {
            if (settled.empty() || edge - settled.back() > tolerated) {
                settled.push_back(edge);
            }
        }
        edges = std::move(settled);
    }
    int32_t Find(int32_t edge) const {
        const auto next = std::ranges::upper_bound(edges, edge);
        return std::max(static_cast<int32_t>(next - edges.begin()) - 1, 0);
    }
    const VObj::CArray<int32_t>& Get() const { return edges; }

private:
    VObj::CArray<int32_t> edges;
};

/// What is written into one cell, with its place on the page.
struct CPiece {
    CRect rect;
    CSheetCell cell;
};

VObj::CArray<CPiece> FindPieces(const CPage& page, bool hasCellForEveryLine) {
    VObj::CArray<CPiece> pieces;
    for (const CBlock& block : page.blocks) {
        for (const CTableCell& own : block.cells) {
            pieces.push_back({own.content.rect, MakeSheetCell(own.content)});
            pieces.back().cell.hasLines = block.hasLines;
        }
        if (block.content == EContent::Picture) {
            pieces.push_back({block.rect, MakeSheetCell(block)});
        }
        for (const CParagraph& paragraph : block.paragraphs) {
            for (const CParagraph& part :
                 hasCellForEveryLine ? SplitLines(paragraph) : VObj::CArray<CParagraph>{paragraph}) {
                // With the room that lines need in any program.
                const CMeasures measures = Measure(page, part);
                const int32_t height = measures.lineDistance * static_cast<int32_t>(part.lines.size());
                CPiece& piece = pieces.emplace_back();
                piece.rect = {block.rect.left, page.ToPixels(measures.top), block.rect.right,
                              page.ToPixels(measures.top + height)};
                AddParagraphTo(piece.cell, part);
            }
        }
    }
    return pieces;
}

CSheetRows MakeGridRows(const CPage& page, VObj::CEnumSet<TExcelExportOptions> attributes) {
    VObj::CArray<CPiece> pieces = FindPieces(page, attributes.Has(TExcelExportOptions::CreateCellForEveryLine));
    CEdges columns;
    CEdges rows;
    columns.Add(0);
    rows.Add(0);
    for (const CPiece& piece : pieces) {
        columns.Add(piece.rect.left);
        columns.Add(piece.rect.right);
        rows.Add(piece.rect.top);
        rows.Add(piece.rect.bottom);
    }
    // A character's width, and half a line.
    const int32_t tolerated =
        attributes.Has(TExcelExportOptions::ReduceGrid) ? page.resolution / 10 : page.resolution / 25;
    columns.Settle(tolerated);
    rows.Settle(page.resolution / 12);

    CSheetRows sheet;
    const auto rowCount = std::max<std::size_t>(rows.Get().size() - 1, pieces.empty() ? 0 : 1);
    sheet.rows.resize(rowCount);
    VObj::CArray<CRect> taken;
    for (CPiece& piece : pieces) {
        CRect place{columns.Find(piece.rect.left), rows.Find(piece.rect.top), columns.Find(piece.rect.right),
                    rows.Find(piece.rect.bottom)};
        place.right = std::max(place.right, place.left + 1);
        place.bottom = std::max(place.bottom, place.top + 1);
        const auto overlaps = [&](const CRect& other) { return Touches(place, other); };
        // What overlaps is written into the next free row: cells can't lie over each other.
        while (std::ranges::any_of(taken, overlaps)) {
            place = {place.left, place.top + 1, place.right, place.top + 2};
        }
        taken.push_back(place);
        piece.cell.wraps = true;
        piece.cell.columnCount = place.right - place.left;
        piece.cell.rowCount = place.bottom - place.top;
        PutCell(sheet.rows, place.top, place.left, std::move(piece.cell));
    }
    for (std::size_t i = 1; i < rows.Get().size(); ++i) {
        sheet.rows[i - 1].height = page.ToTwips(rows.Get()[i] - rows.Get()[i - 1]);
    }
    for (std::size_t i = 1; i < columns.Get().size(); ++i) {
        sheet.columnWidths.push_back(page.ToTwips(columns.Get()[i] - columns.Get()[i - 1]));
    }
    return sheet;
}

}  // namespace

CSheetRows MakeSheetRows(const CPage& page, VObj::CEnumSet<TExcelExportOptions> attributes) {
    return attributes.Has(TExcelExportOptions::RetainLayout) ? MakeGridRows(page, attributes)
                                                             : MakeListRows(page, attributes);
}

static bool IsCurrency(char16_t c) {
    return c == u'$' || c == u'\u00a3' || c == u'\u00a5' || (c >= u'\u20a0' && c <= u'\u20cf');
}

/// Takes the sign of a currency and the room beside it from one end of a text.
static VObj::CUnicodeStringView TakeCurrency(VObj::CUnicodeStringView& text, bool isAtEnd) {
    const auto isRoom = [](char16_t c) { return c == u' ' || c == u'\u00a0' || c == u'\u202f'; };
    std::size_t size = 0;
    const auto next = [&] { return isAtEnd ? text[text.size() - 1 - size] : text[size]; };
    if (text.empty() || !IsCurrency(next())) {
        return {};
    }
    for (++size; size < text.size() && isRoom(next());) {
        ++size;
    }
    const VObj::CUnicodeStringView taken = isAtEnd ? text.substr(text.size() - size) : text.substr(0, size);
    isAtEnd ? text.remove_suffix(size) : text.remove_prefix(size);
    return taken;
}

/// The decimal mark of a number that is written as prices are everywhere: with two digits behind its last mark. Bills
/// aren't always in the language that they were read in. 0 for any other.
static char16_t FindPriceMark(VObj::CUnicodeStringView number) {
    constexpr std::size_t decimals = 2;
    const std::size_t mark = number.find_last_of(u".,");
    return mark != number.npos && mark + 1 + decimals == number.size() ? number[mark] : u'\0';
}

VObj::COptional<CShownNumber> FindNumber(VObj::CUnicodeStringView text, VObj::CUnicodeStringView language) {
    constexpr VObj::CUnicodeStringView withPoints[] = {u"English", u"Chinese", u"Japanese",
                                                       u"Korean",  u"Hebrew",  u"Thai"};
    bool isNegative = false;
    const auto takeSign = [&] {
        const bool hasSign = !isNegative && (text.starts_with(u'-') || text.starts_with(u'\u2212'));
        text.remove_prefix(hasSign ? 1 : 0);
        isNegative |= hasSign;
        return hasSign;
    };
    takeSign();
    const VObj::CUnicodeStringView currency = TakeCurrency(text, false);
    const bool isSignInside = takeSign();
    const VObj::CUnicodeStringView currencyBehind = currency.empty() ? TakeCurrency(text, true) : u"";
    const std::string_view percentage = text.ends_with(u" %") ? " %" : text.ends_with(u'%') ? "%" : "";
    text.remove_suffix(percentage.size());
    const char16_t priceMark = FindPriceMark(text);
    const bool hasPoint =
        priceMark != u'\0'
            ? priceMark == u'.'
            : language.empty() || std::ranges::any_of(withPoints, [&](VObj::CUnicodeStringView name) {
                  return language.starts_with(name);
              });
    const char16_t decimalMark = hasPoint ? u'.' : u',';
    const char16_t groupMark = hasPoint ? u',' : u'.';

    const std::size_t mark = std::min(text.find(decimalMark), text.size());
    const VObj::CUnicodeStringView whole = text.substr(0, mark);
    const VObj::CUnicodeStringView decimals = text.substr(std::min(mark + 1, text.size()));
    VObj::CUnicodeString digits;
    bool isGrouped = false;
    for (std::size_t i = 0; i < whole.size(); ++i) {
        const bool isGroupPlace = (whole.size() - i) % 4 == 0 && i > 0;
        if (whole[i] == groupMark && isGroupPlace) {
            isGrouped = true;
        } else if (!TextLayout::IsDigit(whole[i]) || (isGrouped && isGroupPlace)) {
            return std::nullopt;
        } else {
            digits += whole[i];
        }
    }
    const bool hasFewGroups = isGrouped && digits.size() > 3 && whole.size() != digits.size() + (digits.size() - 1) / 3;
    constexpr std::size_t mostDigits = 15;
    if (digits.empty() || (digits.size() > 1 && digits[0] == u'0') || hasFewGroups ||
        digits.size() + decimals.size() > mostDigits || (mark < text.size() && decimals.empty()) ||
        !std::ranges::all_of(decimals, TextLayout::IsDigit)) {
        return std::nullopt;
    }
    CShownNumber number;
    number.value =
        VObj::Value<double>(digits + (decimals.empty() ? u"" : u"." + VObj::CUnicodeString(decimals))).value_or(0);
    number.value = (isNegative ? -number.value : number.value) / (percentage.empty() ? 1 : 100);
    number.format = isGrouped ? "#,##0" : "0";
    number.format += decimals.empty() ? "" : "." + std::string(decimals.size(), '0');
    number.format += percentage;
    const auto quote = [](VObj::CUnicodeStringView sign) {
        return sign.empty() ? std::string() : "\"" + VObj::ToUtf8(sign) + "\"";
    };
    const std::string positive = number.format;
    number.format = quote(currency) + positive + quote(currencyBehind);
    number.format += isSignInside && !currency.empty() ? ";" + quote(currency) + "-" + positive : "";
    return number;
}

}  // namespace OcrExport
