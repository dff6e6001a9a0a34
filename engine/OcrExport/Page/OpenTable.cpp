#include "OcrExport/Page/OpenTable.h"

#include "OcrExport/Page/Paper.h"
#include "OcrExport/Page/Tables.h"

namespace OcrExport {

namespace {

VObj::CArray<VObj::CUnicodeString> GetRowTexts(const CTableGrid& grid, int32_t row) {
    VObj::CArray<VObj::CUnicodeString> texts;
    grid.ForEachCell(row, [&](const CTableCell& cell, int32_t, int32_t, bool beginsHere) {
        texts.push_back(beginsHere ? VObj::JoinStrings(cell.content.paragraphs, u" ",
                                                       [](const CParagraph& p) { return p.GetText(); })
                                   : VObj::CUnicodeString());
    });
    return texts;
}

/// A scan may read a word of a table's head in two ways. Numbers are never the same by chance.
bool IsReadAlike(const VObj::CUnicodeString& text, const VObj::CUnicodeString& other) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    if (text == other || text.find_first_of(digits) != text.npos || other.find_first_of(digits) != other.npos) {
        return text == other;
    }
    const auto begin = std::ranges::mismatch(text, other).in1 - text.begin();
    const auto end = std::mismatch(text.rbegin(), text.rend(), other.rbegin(), other.rend()).first - text.rbegin();
    return 4 * (begin + end) >= 3 * static_cast<std::ptrdiff_t>(std::max(text.size(), other.size()));
}

/// Rows that are empty in both tables prove nothing.
bool AreRepeated(const VObj::CArray<VObj::CUnicodeString>& texts, const VObj::CArray<VObj::CUnicodeString>& others) {
    const auto isEmpty = [](const VObj::CUnicodeString& text) { return text.empty(); };
    return std::ranges::equal(texts, others, IsReadAlike) && !std::ranges::all_of(texts, isEmpty);
}

}  // namespace

bool COpenTable::CanWait(const CBlock& table) {
    const auto hasGround = [](const CRun& run) { return run.params.backgroundColor != Kavari::NoColor; };
    const auto needsPicture = [&](const CTableCell& cell) {
        return cell.content.content == EContent::Picture ||
               std::ranges::any_of(cell.content.paragraphs, [&](const CParagraph& paragraph) {
                   return std::ranges::any_of(paragraph.runs, hasGround);
               });
    };
    return table.content == EContent::Table && std::ranges::none_of(table.cells, needsPicture);
}

COpenTable::COpenTable(const CPage& ownPage, CBlock ownTable) : page(ownPage), table(std::move(ownTable)) {
    page.blocks.clear();
    page.picture = nullptr;
}

VObj::COptional<int32_t> COpenTable::TakeRows(const CPage& nextPage, const CBlock& block) {
    if (!CanWait(block) || page.resolution != nextPage.resolution || table.hasLines != block.hasLines ||
        table.columns.size() != block.columns.size() || table.columns.size() < 3) {
        return std::nullopt;
    }
    const int32_t repeated = CountRepeatedRows(block);
    const bool isSamePage = repeated + 1 >= std::ssize(block.rows);
    if (isSamePage || (repeated == 0 && !HasSameColumns(block))) {
        return std::nullopt;
    }
    AddRows(block, repeated);
    return repeated;
}

int32_t COpenTable::CountRepeatedRows(const CBlock& other) const {
    const CTableGrid grid(table);
    const CTableGrid otherGrid(other);
    const int32_t most = std::min(grid.GetRowCount(), otherGrid.GetRowCount());
    int32_t count = 0;
    while (count < most && AreRepeated(GetRowTexts(grid, count), GetRowTexts(otherGrid, count))) {
        ++count;
    }
    return count;
}

bool COpenTable::HasSameColumns(const CBlock& other) const {
    const int32_t nearly = (other.columns.back() - other.columns.front()) / 25;
    return std::ranges::equal(other.columns, table.columns, [&](int32_t edge, int32_t own) {
        return std::abs(edge - other.columns.front() - own + table.columns.front()) < nearly;
    });
}

/// Its texts stand where they would in the columns of the first page: few rows tell little of where those are.
void COpenTable::AddRows(CBlock other, int32_t firstRow) {
    const auto rowCount = static_cast<int32_t>(table.rows.size()) - 1;
    MoveBlocks(std::span(&other, 1), table.columns.front() - other.columns.front(),
               table.rows.back() - other.rows[static_cast<std::size_t>(firstRow)]);
    table.rows.insert(table.rows.end(), other.rows.begin() + firstRow + 1, other.rows.end());
    table.rect.bottom = table.rows.back();
    for (CTableCell& cell : other.cells) {
        if (cell.grid.top >= firstRow) {
            cell.grid.top += rowCount - firstRow;
            cell.grid.bottom += rowCount - firstRow;
            cell.content.rect.left = table.columns[static_cast<std::size_t>(cell.grid.left)];
            cell.content.rect.right = table.columns[static_cast<std::size_t>(cell.grid.right)];
            table.cells.push_back(std::move(cell));
        }
    }
}

}  // namespace OcrExport
