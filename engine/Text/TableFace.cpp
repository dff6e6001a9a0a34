#include "Text/TableGrid.h"
#include "Text/TextFaces.h"

namespace TextLayout {

namespace {

/// Where the part of a line that was recognised has its middle; nothing when there is none.
VObj::COptional<int32_t> MiddleOf(const CParagraph& paragraph, int32_t from, int32_t to, const CAxis& axis) {
    VObj::COptional<VObj::CInterval> extent;
    const TRuns<CRecognizedPlace> places = paragraph.places.Part(from, to);
    for (const auto& run : places.GetRuns()) {
        for (int32_t i = 0; run.value.text != nullptr && i < run.end - run.begin; ++i) {
            const VObj::CRect& rect = run.value.text->chars[static_cast<std::size_t>(run.value.position + i)].rect;
            if (!rect.IsEmpty()) {
                const VObj::CInterval own{rect.*axis.begin, rect.*axis.end};
                extent =
                    extent ? VObj::CInterval{std::min(extent->begin, own.begin), std::max(extent->end, own.end)} : own;
            }
        }
    }
    return extent ? VObj::COptional<int32_t>(extent->begin + (extent->end - extent->begin) / 2) : std::nullopt;
}

/// Divides a text at a place on the page. Lines that were not recognised stay with the one before.
std::array<CTextElement, 2> Divide(const CTextElement& text, const CAxis& axis, int32_t place) {
    std::array<CTextElement, 2> sides;
    sides[0].hasFileFonts = sides[1].hasFileFonts = text.hasFileFonts;
    std::size_t side = 0;
    for (const auto& paragraph : text.paragraphs) {
        const auto add = [&](int32_t from, int32_t to) {
            sides[side].paragraphs.push_back(Share(paragraph->Part(from, to)));
        };
        int32_t begin = 0;
        for (int32_t line = 0; line <= paragraph->GetLength();) {
            const auto rest = paragraph->text.begin() + line;
            const auto end = line + static_cast<int32_t>(std::find_if(rest, paragraph->text.end(), IsLineEnd) - rest);
            const auto middle = MiddleOf(*paragraph, line, end, axis);
            const std::size_t ownSide = middle ? (*middle >= place ? 1 : 0) : side;
            if (ownSide != side && line > begin) {
                add(begin, line - 1);  // without the end of its last line
                begin = line;
            }
            side = ownSide;
            line = end + 1;
        }
        add(begin, paragraph->GetLength());
    }
    return sides;
}

class CTableFace final : public TFace<ITextTable, CTextTableGrid, EElementKind::Table> {
public:
    using TFace::TFace;

    CTextTableGrid GetGrid() const override { return Get(); }
    int32_t FindCell(const VObj::CPoint& gridPoint) const override { return TextLayout::FindCell(Get(), gridPoint); }

    void InsertColumnBoundary(int32_t after, int32_t x) override { Insert(Columns, after, x); }
    void InsertRowBoundary(int32_t after, int32_t y) override { Insert(Rows, after, y); }
    bool DeleteColumnBoundary(int32_t index) override { return Delete(Columns, index); }
    bool DeleteRowBoundary(int32_t index) override { return Delete(Rows, index); }

    void MergeCells(const VObj::CRect& grid, const VObj::CGuid& newId) override;
    void SplitCellByColumn(int32_t cell, int32_t boundary, const VObj::CGuid& first,
                           const VObj::CGuid& second) override {
        Split(Columns, cell, boundary, {first, second});
    }
    void SplitCellByRow(int32_t cell, int32_t boundary, const VObj::CGuid& first, const VObj::CGuid& second) override {
        Split(Rows, cell, boundary, {first, second});
    }
    void SetContent(int32_t cell, const VObj::CGuid& content) override;

private:
    /// The change of the table, with the elements that go with it.
    void Change(CTextTableGrid grid, CElementChanges changes = {}) {
        SortCells(grid);
        changes[id] = Share(std::move(grid));
        storage->ChangeTables(std::move(changes));
    }
    void Insert(const CAxis& axis, int32_t after, int32_t position) {
        CTextTableGrid grid = Get();
        InsertBoundary(grid, axis, after, position);
        Change(std::move(grid));
    }
    bool Delete(const CAxis& axis, int32_t index) {
        CTextTableGrid grid = Get();
        const bool isDeleted = DeleteBoundary(grid, axis, index);
        if (isDeleted) {
            Change(std::move(grid));
        }
        return isDeleted;
    }
    void Split(const CAxis& axis, int32_t cell, int32_t boundary, const std::array<VObj::CGuid, 2>& ids);
    /// Takes the place of texts that are gone; any other element may not lose its own.
    void AddText(CElementChanges& changes, const VObj::CGuid& textId, CTextElement text) const {
        VObj::Verify(storage->Find(textId) == nullptr || (changes.contains(textId) && changes[textId] == nullptr));
        changes[textId] = Share(std::move(text));
    }
};

void CTableFace::MergeCells(const VObj::CRect& place, const VObj::CGuid& newId) {
    CTextTableGrid grid = Get();
    CElementChanges changes;
    CTextElement merged;
    std::erase_if(grid.cells, [&](const CTextTableCell& cell) {
        const bool isMerged = place.IncludesRect(cell.grid);
        if (isMerged) {
            changes.emplace(cell.content, nullptr);
            if (const auto* const text = ValueOf<CTextElement>(storage->Find(cell.content))) {
                merged.hasFileFonts = merged.hasFileFonts || text->hasFileFonts;
                merged.paragraphs.insert(merged.paragraphs.end(), text->paragraphs.begin(), text->paragraphs.end());
            }
        }
        return isMerged;
    });
    AddText(changes, newId, std::move(merged));
    grid.cells.push_back({place, newId});
    Change(std::move(grid), std::move(changes));
}

void CTableFace::Split(const CAxis& axis, int32_t index, int32_t boundary, const std::array<VObj::CGuid, 2>& ids) {
    CTextTableGrid grid = Get();
    VObj::Verify(index >= 0 && index < std::ssize(grid.cells));
    const CTextTableCell cell = grid.cells[static_cast<std::size_t>(index)];
    VObj::Verify(cell.grid.*axis.begin < boundary && boundary < cell.grid.*axis.end);
    const CElementPtr content = storage->Find(cell.content);
    const auto* const text = ValueOf<CTextElement>(content);
    const int32_t place = (grid.*axis.boundaries)[static_cast<std::size_t>(boundary)];
    std::array<CTextElement, 2> sides = Divide(text != nullptr ? *text : CTextElement(), axis, place);

    CElementChanges changes{{cell.content, nullptr}};
    CTextTableCell second = cell;
    second.grid.*axis.begin = boundary;
    second.content = ids[1];
    CTextTableCell& first = grid.cells[static_cast<std::size_t>(index)];
    first.grid.*axis.end = boundary;
    first.content = ids[0];
    grid.cells.push_back(second);
    AddText(changes, ids[0], std::move(sides[0]));
    AddText(changes, ids[1], std::move(sides[1]));
    Change(std::move(grid), std::move(changes));
}

void CTableFace::SetContent(int32_t cell, const VObj::CGuid& content) {
    CTextTableGrid grid = Get();
    VObj::Verify(cell >= 0 && cell < std::ssize(grid.cells));
    grid.cells[static_cast<std::size_t>(cell)].content = content;
    CElementChanges changes;
    if (storage->Find(content) == nullptr) {
        AddText(changes, content, {});
    }
    Change(std::move(grid), std::move(changes));
}

}  // namespace

VObj::CPtr<ITextTable> MakeTableFace(CTextStorage& storage, const VObj::CGuid& id) {
    return VObj::Make<CTableFace>(storage, id);
}

}  // namespace TextLayout
