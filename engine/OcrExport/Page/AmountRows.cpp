#include "OcrExport/Page/AmountRows.h"

#include "OcrExport/Page/Tabs.h"

#include <TextLayout/Amounts.h>

namespace OcrExport {

namespace {

using CWords = std::span<const CWord>;

/// A paragraph of one line as a row of cells; without parts for any other.
struct CRow {
    const CParagraph* paragraph = nullptr;
    VObj::CArray<CWords> parts;

    bool HasCells() const { return parts.size() > 1; }
    const CLine& GetLine() const { return paragraph->lines.front(); }
    VObj::CUnicodeStringView GetText(const CWords& words) const {
        return VObj::CUnicodeStringView(GetLine().text)
            .substr(static_cast<std::size_t>(words.front().begin),
                    static_cast<std::size_t>(words.back().end - words.front().begin));
    }
    bool HasAmountFrom(const CWord& word) const {
        return TextLayout::HasAmount(
            VObj::CUnicodeStringView(GetLine().text).substr(static_cast<std::size_t>(word.begin)));
    }
    /// Within a sentence, or a number: a point may stand apart from the digits behind it.
    bool GoesOnAt(const CWord& word) const {
        const auto begin = static_cast<std::size_t>(word.begin);
        const VObj::CUnicodeString& text = GetLine().text;
        const bool isInNumber =
            begin > 1 && (text[begin - 2] == u'.' || text[begin - 2] == u',') && TextLayout::IsDigit(text[begin]);
        return isInNumber || TextLayout::IsSmallLetter(text[begin]);
    }
    bool EndsWithAmount() const { return HasCells() && HasAmountFrom(parts[1].front()); }
};

/// Lines to write on part cells, too. Where no amount stands behind one, it is to be filled in, and stays what it is.
CRow MakeRow(const CPage& page, const CParagraph& paragraph) {
    CRow row{&paragraph, {}};
    if (!CanHaveGaps(paragraph) || !paragraph.sideBar.IsEmpty()) {
        return row;
    }
    const CWords words = paragraph.lines.front().words;
    const auto isBlank = [](const CWord& word) { return word.begin == word.end; };
    for (std::size_t begin = 0, end = 1; begin < words.size(); begin = end, ++end) {
        if (isBlank(words[begin])) {
            continue;
        }
        while (end < words.size() && !isBlank(words[end]) &&
               !AreFarApart(page, paragraph, words[end - 1], words[end])) {
            ++end;
        }
        row.parts.push_back(words.subspan(begin, end - begin));
    }
    if (std::ranges::any_of(words, isBlank) && !(row.EndsWithAmount() && !isBlank(words.back()))) {
        row.parts.clear();
    }
    return row;
}

int32_t GetHeight(const CRow& row) {
    return row.GetLine().rect.bottom - row.GetLine().rect.top;
}

/// As a price, or how many there are of something.
bool IsFigure(const CRow& row, const CWord& word) {
    const VObj::CUnicodeStringView text = row.GetLine().GetText(word);
    return !text.empty() && TextLayout::IsDigit(text.back()) &&
           text.find_first_not_of(u"0123456789.,-") == VObj::CUnicodeString::npos;
}

/// The figures of a row, but not its first word, that end where those of another row do.
VObj::CArray<const CWord*> FindFiguresBelow(const CRow& row, const CRow& other) {
    VObj::CArray<const CWord*> figures;
    const auto isBelow = [&](const CWord& word, const CWord& above) {
        return std::abs(word.rect.right - above.rect.right) * 3 < GetHeight(row) && IsFigure(other, above);
    };
    for (const CWord& word : std::span(row.GetLine().words).subspan(1)) {
        if (IsFigure(row, word) &&
            std::ranges::any_of(other.GetLine().words, [&](const CWord& above) { return isBelow(word, above); })) {
            figures.push_back(&word);
        }
    }
    return figures;
}

/// Figures of narrow columns stand no further from each other than words do. Several that end below those of another
/// row are in columns, however narrow these are.
void DivideFigures(std::span<CRow> rows) {
    constexpr std::size_t near = 4;
    constexpr std::size_t fewest = 3;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        VObj::CArray<const CWord*> figures;
        for (std::size_t other = i - std::min(i, near); other < std::min(i + near + 1, rows.size()); ++other) {
            if (other != i && !rows[i].parts.empty() && rows[other].HasCells()) {
                const VObj::CArray<const CWord*> below = FindFiguresBelow(rows[i], rows[other]);
                figures.insert(figures.end(), below.begin(), below.size() < fewest ? below.begin() : below.end());
            }
        }
        VObj::CArray<CWords> parts;
        for (CWords part : rows[i].parts) {
            for (std::size_t word = 1; word < part.size(); ++word) {
                if (std::ranges::find(figures, &part[word]) != figures.end()) {
                    parts.push_back(part.first(word));
                    part = part.subspan(word);
                    word = 0;
                }
            }
            parts.push_back(part);
        }
        rows[i].parts = std::move(parts);
    }
}

/// Whether an amount of another row ends below or above some words, and what is before it ends before them.
bool HasCellAt(const CRow& other, const CWords& words, int32_t room, int32_t height) {
    const int32_t middle = words.front().rect.left - room / 2;
    for (std::size_t i = 1; i < other.parts.size(); ++i) {
        if (std::abs(other.parts[i].back().rect.right - words.back().rect.right) * 3 < height &&
            other.parts[i - 1].back().rect.right < middle && other.parts[i].front().rect.left > middle - height &&
            TextLayout::HasAmount(other.GetText(other.parts[i]))) {
            return true;
        }
    }
    return false;
}

/// Cells that are nearly as wide as their column stand no further from the next one than words do.
void DivideAsOthers(std::span<CRow> rows) {
    constexpr std::size_t near = 4;
    const VObj::CArray<CRow> others(rows.begin(), rows.end());
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const std::size_t first = i - std::min(i, near);
        const std::span around = std::span(others).subspan(first, std::min(2 * near + 1, others.size() - first));
        VObj::CArray<CWords> parts;
        for (const CWords& part : others[i].parts) {
            std::size_t best = 0;
            int32_t widest = 0;
            for (std::size_t word = 1; word < part.size(); ++word) {
                const int32_t room = part[word].rect.left - part[word - 1].rect.right;
                const auto hasCell = [&](const CRow& other) {
                    return HasCellAt(other, part.subspan(word), room, GetHeight(rows[i]));
                };
                if (room >= widest && !rows[i].GoesOnAt(part[word]) &&
                    (rows[i].HasCells() || rows[i].HasAmountFrom(part[word])) && std::ranges::any_of(around, hasCell)) {
                    widest = room;
                    best = word;
                }
            }
            if (best > 0) {
                parts.push_back(part.first(best));
            }
            parts.push_back(part.subspan(best));
        }
        rows[i].parts = std::move(parts);
    }
}

bool AreClose(const CRow& above, const CRow& row) {
    const int32_t room = row.GetLine().rect.top - above.GetLine().rect.bottom;
    return room < 3 * std::min(GetHeight(above), GetHeight(row)) / 2;
}

/// Whether the last cell of a row ends where a word of another row's cells does: a sign of the tax may follow amounts.
bool EndsBelow(const CRow& row, const CRow& other) {
    const int32_t right = row.parts.back().back().rect.right;
    return std::ranges::any_of(std::span(other.parts).subspan(1), [&](const CWords& part) {
        return std::ranges::any_of(
            part, [&](const CWord& word) { return std::abs(word.rect.right - right) * 2 < GetHeight(row); });
    });
}

/// How many rows from the first one on belong together.
std::size_t CountRows(std::span<const CRow> rows) {
    std::size_t count = 1;
    for (std::size_t i = 1; i < rows.size() && !rows[i].parts.empty() && AreClose(rows[i - 1], rows[i]); ++i) {
        const auto isAbove = [&](const CRow& other) { return other.HasCells() && EndsBelow(rows[i], other); };
        if (rows[i].HasCells() && std::ranges::any_of(rows.first(count), isAbove)) {
            count = i + 1;
        } else if (rows[i].HasCells() || i > count) {
            break;
        }
    }
    return count;
}

/// Whether a line above the first row names its item, as others between the rows do.
bool NamesItem(const CRow& line, std::span<const CRow> rows) {
    return line.parts.size() == 1 && AreClose(line, rows.front()) && std::ranges::any_of(rows, [&](const CRow& row) {
               return !row.HasCells() &&
                      std::abs(row.GetLine().rect.left - line.GetLine().rect.left) * 2 < GetHeight(line);
           });
}

/// Whether most cells around one end where it does. Others begin where it does, as nearly all in the first column.
bool IsAtRight(const CWords& part, std::span<const CRow> rows, int32_t height) {
    int32_t endCount = 0;
    int32_t beginCount = 0;
    for (const CRow& row : rows) {
        for (const CWords& other : row.parts) {
            const auto isNear = [&](int32_t a, int32_t b) { return std::abs(a - b) * 3 < height ? 1 : 0; };
            endCount += isNear(other.back().rect.right, part.back().rect.right);
            beginCount += isNear(other.front().rect.left, part.front().rect.left);
        }
    }
    return endCount > beginCount;
}

CBlock MakePart(const CBlock& text, const CRow& row, const CWords& words, std::span<const CRow> rows) {
    using TextLayout::EAlignment;
    CBlock part = text;
    part.paragraphs = {CutOut(*row.paragraph, words)};
    TextLayout::CParagraphFormat& format = part.paragraphs.front().format;
    format.alignment = IsAtRight(words, rows, GetHeight(row)) ? EAlignment::Right : EAlignment::Left;
    format.indent = format.firstLineIndent = 0;
    FitToLines(part);
    return part;
}

}  // namespace

VObj::CArray<CAmountRows> FindAmountRows(const CPage& page, const CBlock& text) {
    VObj::CArray<CRow> all;
    std::ranges::transform(text.paragraphs, std::back_inserter(all),
                           [&](const CParagraph& paragraph) { return MakeRow(page, paragraph); });
    DivideFigures(all);
    DivideAsOthers(all);
    VObj::CArray<CAmountRows> found;
    std::size_t last = 0;
    for (std::size_t begin = 0, end = 1; begin < all.size(); begin = end, ++end) {
        if (!all[begin].HasCells()) {
            continue;
        }
        const std::span rows = std::span(all).subspan(begin, CountRows(std::span(all).subspan(begin)));
        if (std::ranges::count_if(rows, &CRow::HasCells) < 2 || std::ranges::none_of(rows, &CRow::EndsWithAmount)) {
            continue;
        }
        const std::size_t above = begin > last && NamesItem(all[begin - 1], rows) ? 1 : 0;
        end = last = begin + rows.size();
        CAmountRows& own = found.emplace_back(begin - above, end);
        for (const CRow& row : std::span(all).subspan(own.begin, end - own.begin)) {
            for (const CWords& part : row.parts) {
                own.parts.push_back(MakePart(text, row, part, rows));
            }
        }
    }
    return found;
}

}  // namespace OcrExport
