#pragma once

#include <DocumentProcessing/Blocks.h>

namespace DocumentProcessing {

class CTableBlock final : public ITableBlock {
public:
    CTableBlock();

    int32_t GetColumnCount() const override { return columns.GetCount(); }
    int32_t GetRowCount() const override { return rows.GetCount(); }
    int32_t GetColumnLine(int32_t index) const override;
    int32_t GetRowLine(int32_t index) const override;
    int32_t GetColumnLineKind(int32_t index, int32_t row) const override;
    int32_t GetRowLineKind(int32_t index, int32_t column) const override;
    void SetColumnLineKind(int32_t index, int32_t row, int32_t kind) override;
    void SetRowLineKind(int32_t index, int32_t column, int32_t kind) override;
    void AddColumnLine(int32_t x) override;
    void AddRowLine(int32_t y) override;
    void MergeCells(const VObj::CRect& place) override;
    void SetGrid(const VObj::CArray<int32_t>& columnLines, const VObj::CArray<int32_t>& rowLines) override;
    const VObj::CArray<CTableCell>& GetCells() const override { return cells; }
    CTableCell& GetCell(int32_t column, int32_t row) override;

    void Serialize(VObj::CArchive& archive) override;

private:
    /// What divides the table in one direction.
    struct CLines {
        /// Between the outer ones.
        VObj::CArray<int32_t> inner;
        /// For each line, the first one included, its kinds from piece to piece.
        VObj::CArray<VObj::CArray<int8_t>> kinds;

        int32_t GetCount() const { return static_cast<int32_t>(inner.size()) + 1; }
        void Reset(const VObj::CArray<int32_t>& lines, int32_t pieceCount);
        /// Answers which part, counted from 0, the new line divides.
        int32_t Add(int32_t position, int32_t begin, int32_t end);
        int8_t& Kind(int32_t index, int32_t piece);
        bool IsValid(int32_t begin, int32_t end, int32_t pieceCount) const;
    };
    CLines columns;
    CLines rows;
    VObj::CArray<CTableCell> cells;

    void AddLine(CLines& lines, CLines& crossing, int32_t position, int32_t begin, int32_t end,
                 int32_t VObj::CRect::*from, int32_t VObj::CRect::*to);
    CTableCell MakeCell(const VObj::CRect& place) const;
    void FitContent(CTableCell& cell) const;
    void SortCells();
    bool AreCellsValid() const;
};

}  // namespace DocumentProcessing
