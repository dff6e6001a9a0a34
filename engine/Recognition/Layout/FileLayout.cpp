#include "Recognition/Layout/FileLayout.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace Recognition {

namespace {

/// A part of a line whose words stand close together, or a thing.
struct CPiece {
    /// From the tops of capitals to below the line.
    VObj::CRect rect;
    /// Its words, from left to right.
    VObj::CArray<CPiece> words = {};
    double size = 0;
    double baseline = 0;
    int32_t letterCount = 0;
    bool beginsItem = false;
    bool hasDigit = false;
    bool isLabel = false;
    /// None for a text.
    VObj::COptional<std::size_t> thing;
    bool isRule = false;
};
bool IsText(const CPiece& piece) {
    return !piece.thing;
}
using CPieces = VObj::CArray<CPiece>;

/// A frame is higher than its font's size, and the line lies a third of that below its middle.
CPiece MakePiece(const CFileItem& item) {
    constexpr double frame = 1.117;
    CPiece piece;
    piece.size = Height(item.rect) / frame;
    piece.baseline = (item.rect.top + item.rect.bottom) / 2.0 + 0.35 * piece.size;
    piece.rect = {item.rect.left, static_cast<int32_t>(piece.baseline - 0.75 * piece.size), item.rect.right,
                  static_cast<int32_t>(piece.baseline + 0.25 * piece.size)};
    piece.letterCount = item.letterCount;
    piece.beginsItem = item.isMarker;
    piece.hasDigit = item.hasDigit;
    piece.isLabel = item.isLabel;
    return piece;
}

void Join(CPiece& piece, const CPiece& next) {
    const auto wordsOf = [](const CPiece& own) { return own.words.empty() ? CPieces{own} : own.words; };
    CPieces words = wordsOf(piece);
    std::ranges::copy(wordsOf(next), std::back_inserter(words));
    if (next.size * Width(next.rect) > piece.size * Width(piece.rect)) {
        piece.size = next.size;
        piece.baseline = next.baseline;
    }
    piece.words = std::move(words);
    piece.rect = Joined(piece.rect, next.rect);
    piece.letterCount += next.letterCount;
    piece.hasDigit = piece.hasDigit || next.hasDigit;
    piece.isLabel = piece.isLabel || next.isLabel;
}

/// Letters may be raised or lowered beside larger ones.
bool AreInLine(const CPiece& one, const CPiece& other, double gap) {
    const auto& [small, large] =
        std::minmax(one, other, [](const CPiece& a, const CPiece& b) { return a.size < b.size; });
    const double raised = large.baseline - small.baseline;
    return std::abs(raised) < 0.12 * large.size || (large.size > 1.2 * small.size && gap < 0.4 * large.size &&
                                                    raised > -0.4 * large.size && raised < 0.65 * large.size);
}

/// The words of a line that stand close together. In the head of a table there may be hardly more room between the
/// cells than between words, but still much more of it.
void AddPieces(const CPieces& words, CPieces& pieces) {
    const auto gapBefore = [&](std::size_t i) {
        return (words[i].rect.left - words[i - 1].rect.right) / std::max(words[i - 1].size, words[i].size);
    };
    constexpr double wide = 0.9;
    int32_t wideCount = 0;
    double widest = 0;
    double narrowest = 100;
    for (std::size_t i = 1; i < words.size(); ++i) {
        const double gap = gapBefore(i);
        if (gap < wide) {
            widest = std::max(widest, gap);
        } else {
            ++wideCount;
            narrowest = std::min(narrowest, gap);
        }
    }
    const bool isHead = wideCount > 1 && narrowest > (widest > 0 ? 2.2 * widest : 1.2);
    pieces.push_back(words.front());
    for (std::size_t i = 1; i < words.size(); ++i) {
        if (isHead && gapBefore(i) >= wide) {
            pieces.push_back(words[i]);
        } else {
            Join(pieces.back(), words[i]);
        }
    }
}

CPieces FindPieces(const VObj::CArray<CFileItem>& items) {
    VObj::CArray<std::size_t> order;
    CPieces pieces;
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (items[i].kind == CFileItem::EKind::Word) {
            order.push_back(i);
        } else {
            CPiece& thing = pieces.emplace_back();
            thing.rect = items[i].rect;
            thing.thing = i;
            thing.isRule = items[i].kind == CFileItem::EKind::Rule;
        }
    }
    std::ranges::stable_sort(order, {}, [&](std::size_t i) { return items[i].rect.left; });
    VObj::CArray<CPieces> lines;
    for (const std::size_t index : order) {
        const CPiece word = MakePiece(items[index]);
        CPieces* best = nullptr;
        for (CPieces& line : lines) {
            const CPiece& last = line.back();
            const double gap = word.rect.left - last.rect.right;
            const double size = std::max(last.size, word.size);
            const double most = line.size() == 1 && last.beginsItem ? 3 : 1.5;
            if (gap > -0.5 * size && gap < most * size && AreInLine(last, word, gap) &&
                (best == nullptr || last.rect.right > best->back().rect.right)) {
                best = &line;
            }
        }
        if (best != nullptr) {
            best->push_back(word);
        } else {
            lines.push_back({word});
        }
    }
    std::ranges::for_each(lines, [&](const CPieces& line) { AddPieces(line, pieces); });
    return pieces;
}

/// Pieces on one line, from left to right.
using CRow = VObj::CArray<CPiece>;

VObj::CArray<CRow> FindRowsOfTexts(const CPieces& pieces) {
    CPieces texts;
    std::ranges::copy_if(pieces, std::back_inserter(texts), IsText);
    std::ranges::stable_sort(texts, {}, &CPiece::baseline);
    VObj::CArray<CRow> rows;
    for (const CPiece& piece : texts) {
        if (rows.empty() ||
            piece.baseline - rows.back().front().baseline > 0.12 * std::max(piece.size, rows.back().front().size)) {
            rows.emplace_back();
        }
        rows.back().push_back(piece);
    }
    for (CRow& row : rows) {
        std::ranges::stable_sort(row, {}, [](const CPiece& piece) { return piece.rect.left; });
    }
    return rows;
}

double GetStep(const CRow& above, const CRow& row) {
    return row.front().baseline - above.front().baseline;
}

VObj::CRect GetFrame(std::span<const CRow> rows) {
    VObj::CRect frame = rows.front().front().rect;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            frame = Joined(frame, piece.rect);
        }
    }
    return frame;
}

/// The blank between two words of these lines, in parts of their size.
double FindUsualBlank(std::span<const CRow> rows) {
    VObj::CArray<double> blanks;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            for (std::size_t i = 1; i < piece.words.size(); ++i) {
                blanks.push_back((piece.words[i].rect.left - piece.words[i - 1].rect.right) / piece.size);
            }
        }
    }
    constexpr double usual = 0.28;
    std::ranges::sort(blanks);
    return blanks.size() < 3 ? usual : std::clamp(blanks[blanks.size() / 4], usual, 0.7);
}

/// The strips between columns, which are wider than the blanks between words. A heading over several columns may cross
/// some.
VObj::CArray<VObj::CInterval> FindStrips(std::span<const CRow> rows) {
    const VObj::CRect frame = GetFrame(rows);
    VObj::CArray<std::size_t> covered(static_cast<std::size_t>(Width(frame)) + 1);
    int32_t next = 0;
    const double halfBlank = 0.54 * FindUsualBlank(rows);
    const auto cover = [&](const CPiece& word) {
        const auto blank = static_cast<int32_t>(halfBlank * word.size);
        const int32_t end = std::min(word.rect.right + blank, frame.right);
        for (next = std::max(next, word.rect.left - blank); next < end; ++next) {
            ++covered[static_cast<std::size_t>(next - frame.left)];
        }
    };
    for (const CRow& row : rows) {
        next = frame.left;
        for (const CPiece& piece : row) {
            if (piece.words.empty()) {
                cover(piece);
            } else {
                std::ranges::for_each(piece.words, cover);
            }
        }
    }
    const std::size_t mostCrossing = rows.size() / 5;
    // Many lines prove even narrow ones.
    const auto least = static_cast<int32_t>((rows.size() < 5 ? 0.3 : 0.1) * rows.front().front().size);
    // As far as possible a strip is where nothing crosses it.
    const auto narrow = [&](int32_t begin, int32_t end) {
        VObj::CInterval best{begin, end};
        for (int32_t from = begin, x = begin; x <= end; ++x) {
            if (x == end || covered[static_cast<std::size_t>(x)] > 0) {
                const bool isWider = best == VObj::CInterval{begin, end} || x - from > best.end - best.begin;
                best = x > from && isWider ? VObj::CInterval{from, x} : best;
                from = x + 1;
            }
        }
        return VObj::CInterval{frame.left + best.begin, frame.left + best.end};
    };
    VObj::CArray<VObj::CInterval> strips;
    int32_t begin = 0;
    for (int32_t x = 0; x < Width(frame); ++x) {
        if (covered[static_cast<std::size_t>(x)] > mostCrossing) {
            if (x - begin >= least && begin > 0) {
                strips.push_back(narrow(begin, x));
            }
            begin = x + 1;
        }
    }
    return strips;
}

/// Texts of neighbouring cells may stand as close as words do, but not quite.
CRow DivideAtStrips(const CRow& row, const VObj::CArray<VObj::CInterval>& strips) {
    CRow cells;
    for (const CPiece& piece : row) {
        cells.push_back(piece.words.empty() ? piece : piece.words.front());
        for (std::size_t i = 1; i < piece.words.size(); ++i) {
            const VObj::CRect& before = piece.words[i - 1].rect;
            const VObj::CRect& word = piece.words[i].rect;
            const bool isNewCell = word.left - before.right > 0.35 * piece.size &&
                                   std::ranges::any_of(strips, [&](const VObj::CInterval& strip) {
                                       return strip.begin < word.left && before.right < strip.end;
                                   });
            if (isNewCell) {
                cells.push_back(piece.words[i]);
            } else {
                Join(cells.back(), piece.words[i]);
            }
        }
    }
    return cells;
}

int32_t MiddleOf(const CPiece& piece) {
    return (piece.rect.top + piece.rect.bottom) / 2;
}

/// Free room between two columns.
struct CGap {
    int32_t x = 0;
    /// The middles of what crosses it next.
    int32_t top = INT32_MIN;
    int32_t bottom = INT32_MAX;
    int32_t width = 0;
    /// The more stands at both sides, the greater.
    std::size_t count = 0;
};

CGap MeasureGap(const CPieces& pieces, int32_t x, int32_t y) {
    CGap gap{x};
    for (const CPiece& piece : pieces) {
        if (piece.rect.left < x && piece.rect.right > x) {
            int32_t& edge = MiddleOf(piece) < y ? gap.top : gap.bottom;
            edge = MiddleOf(piece) < y ? std::max(edge, MiddleOf(piece)) : std::min(edge, MiddleOf(piece));
        }
    }
    int32_t leftEnd = INT32_MIN / 2;
    int32_t rightBegin = INT32_MAX / 2;
    std::size_t leftCount = 0;
    std::size_t rightCount = 0;
    for (const CPiece& piece : pieces) {
        if (MiddleOf(piece) <= gap.top || MiddleOf(piece) >= gap.bottom) {
            continue;
        }
        if (piece.rect.right <= x) {
            leftEnd = std::max(leftEnd, piece.rect.right);
            leftCount += piece.isRule ? 0 : 1;
        } else {
            rightBegin = std::min(rightBegin, piece.rect.left);
            rightCount += piece.isRule ? 0 : 1;
        }
    }
    const std::size_t both = std::min(leftCount, rightCount);
    gap.width = rightBegin - leftEnd;
    gap.count = both > 0 ? both * pieces.size() + leftCount + rightCount : 0;
    return gap;
}

/// What stands below the end of the shorter column belongs to what follows both.
void MoveRest(CPieces& left, CPieces& right, CPieces& below) {
    const auto endOf = [](const CPieces& column) {
        return std::ranges::max_element(column, {}, [](const CPiece& piece) { return piece.rect.bottom; })->rect.bottom;
    };
    CPieces& longer = endOf(left) > endOf(right) ? left : right;
    const int32_t end = std::min(endOf(left), endOf(right));
    std::ranges::stable_sort(longer, {}, [](const CPiece& piece) { return piece.rect.top; });
    int32_t bottom = longer.front().rect.bottom;
    for (auto piece = longer.begin() + 1; piece != longer.end(); ++piece) {
        if (piece->rect.top >= end - 1 && piece->rect.top - bottom > 0.55 * piece->size) {
            below.insert(below.end(), piece, longer.end());
            longer.erase(piece, longer.end());
            return;
        }
        bottom = std::max(bottom, piece->rect.bottom);
    }
}

class CFileLayout {
public:
    explicit CFileLayout(bool runsToLeft) : isRightToLeft(runsToLeft) {}

    void Divide(CPieces pieces);
    VObj::CArray<CFileBlock> Take() { return std::move(blocks); }

private:
    const bool isRightToLeft;
    std::size_t effort = 0;
    VObj::CArray<CFileBlock> blocks;

    bool DivideAtRoom(CPieces& pieces);
    bool DivideAtTable(const CPieces& pieces);
    bool DivideAtColumns(const CPieces& pieces);
    void AddTexts(CPieces pieces);
};

/// Texts far below each other have nothing in common.
bool CFileLayout::DivideAtRoom(CPieces& pieces) {
    std::ranges::stable_sort(pieces, {}, [](const CPiece& piece) { return piece.rect.top; });
    int32_t bottom = pieces.front().rect.bottom;
    double size = pieces.front().size;
    for (auto piece = pieces.begin() + 1; piece != pieces.end(); ++piece) {
        const double usual = size == 0 || piece->size == 0 ? std::max(size, piece->size) : std::min(size, piece->size);
        if (usual > 0 && piece->rect.top - bottom > 2.2 * usual) {
            CPieces below(piece, pieces.end());
            pieces.erase(piece, pieces.end());
            Divide(std::move(pieces));
            Divide(std::move(below));
            return true;
        }
        bottom = std::max(bottom, piece->rect.bottom);
        size = std::max(size, piece->size);
    }
    return false;
}

/// Whether short texts stand in rows and columns: at least three of these, as two are rather what belongs together.
struct CFoundTable {
    std::size_t begin = 0;
    std::size_t end = 0;
    VObj::CArray<VObj::CInterval> strips;
};

VObj::COptional<CFoundTable> FindTable(const VObj::CArray<CRow>& rows) {
    constexpr int32_t longText = 24;
    for (std::size_t begin = 0; begin < rows.size(); ++begin) {
        // Where columns stand close together, only several rows show them.
        const std::size_t proving = rows[begin].size() < 3 ? 3 : 1;
        if (rows[begin].size() < 2 || begin + proving > rows.size()) {
            continue;
        }
        CFoundTable table{begin, begin + 1, FindStrips(std::span(rows).subspan(begin, proving))};
        if (DivideAtStrips(rows[begin], table.strips).size() < 3) {
            continue;
        }
        std::size_t fullRows = 1;
        for (std::size_t end = begin + 1; end < rows.size(); ++end) {
            const double step = GetStep(rows[end - 1], rows[end]);
            const double size = rows[end].front().size;
            auto strips = FindStrips(std::span(rows).subspan(begin, end + 1 - begin));
            // A line alone goes on in a cell.
            const bool isFull = DivideAtStrips(rows[end], strips).size() >= 3;
            if (step > 3.2 * size || strips.size() < 2 || (!isFull && strips.size() < table.strips.size()) ||
                (rows[end].size() < 2 && step > 1.45 * size)) {
                break;
            }
            fullRows += isFull ? 1 : 0;
            if (rows[end].size() > 1) {
                table.end = end + 1;
                table.strips = std::move(strips);
            }
        }
        int32_t count = 0;
        int32_t longOnes = 0;
        for (std::size_t i = table.begin; i < table.end; ++i) {
            count += static_cast<int32_t>(rows[i].size());
            longOnes += static_cast<int32_t>(
                std::ranges::count_if(rows[i], [](const CPiece& piece) { return piece.letterCount > longText; }));
        }
        if (fullRows > 1 && longOnes * 2 < count) {
            return table;
        }
        begin = table.end - 1;
    }
    return std::nullopt;
}

bool AreAlike(VObj::CArray<int32_t> edges, double size) {
    std::ranges::sort(edges);
    const auto isUsual = [&](int32_t edge) { return std::abs(edge - edges[edges.size() / 2]) < 0.3 * size; };
    return edges.size() > 1 && std::ranges::count_if(edges, isUsual) * 10 > 7 * std::ssize(edges);
}

/// The line between two columns. Where texts begin or end together it has the same distance from all of them.
int32_t ChooseLine(std::span<const CRow> rows, const VObj::CInterval& column, const VObj::CInterval& strip,
                   const VObj::CInterval& next) {
    VObj::CArray<int32_t> ends;
    VObj::CArray<int32_t> begins;
    for (const CRow& row : rows) {
        for (const CPiece& piece : row) {
            if (piece.rect.right > column.begin && piece.rect.right <= strip.end) {
                ends.push_back(piece.rect.right);
            }
            if (piece.rect.left >= strip.begin && piece.rect.left < next.end) {
                begins.push_back(piece.rect.left);
            }
        }
    }
    const double size = rows.front().front().size;
    const bool endTogether = AreAlike(std::move(ends), size);
    const bool beginTogether = AreAlike(std::move(begins), size);
    const auto margin = std::min(static_cast<int32_t>(0.3 * size), (strip.end - strip.begin) / 2);
    return endTogether == beginTogether ? (strip.begin + strip.end) / 2
           : endTogether                ? strip.begin + margin
                                        : strip.end - margin;
}

/// Where the rows of cells begin. The lines of a cell stand closer together than whole rows do, and those of its
/// neighbours may stand between them.
VObj::CArray<bool> FindRowBegins(std::span<const CRow> rows,
                                 const VObj::CArray<VObj::CArray<std::size_t>>& linesOfColumns) {
    double least = 0;
    const CRow* whole = nullptr;
    std::ptrdiff_t wholeCount = 0;
    VObj::CArray<bool> begins(rows.size(), true);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].size() == linesOfColumns.size()) {
            const double step = whole != nullptr ? GetStep(*whole, rows[i]) : 0;
            least = least == 0 ? step : std::min(least, step);
            whole = &rows[i];
            ++wholeCount;
        }
        begins[i] = i == 0 || GetStep(rows[i - 1], rows[i]) > 0.9 * rows[i].front().size;
    }
    least = wholeCount * 2 >= std::ssize(rows) ? least : 0;  // few of them may stand far apart
    for (const VObj::CArray<std::size_t>& lines : linesOfColumns) {
        for (std::size_t i = 1; i < lines.size(); ++i) {
            if (GetStep(rows[lines[i - 1]], rows[lines[i]]) < 0.9 * least) {
                std::fill(begins.begin() + static_cast<std::ptrdiff_t>(lines[i - 1]) + 1,
                          begins.begin() + static_cast<std::ptrdiff_t>(lines[i]) + 1, false);
            }
        }
    }
    return begins;
}

CTableGrid MakeGrid(std::span<const CRow> rows, const VObj::CArray<VObj::CInterval>& strips) {
    const VObj::CRect frame = GetFrame(rows);
    CTableGrid grid;
    grid.hasLines = false;
    grid.columns.push_back(frame.left - 2);
    for (std::size_t i = 0; i < strips.size(); ++i) {
        const int32_t begin = i > 0 ? strips[i - 1].end : frame.left;
        const int32_t end = i + 1 < strips.size() ? strips[i + 1].begin : frame.right;
        grid.columns.push_back(ChooseLine(rows, {begin, strips[i].begin}, strips[i], {strips[i].end, end}));
    }
    grid.columns.push_back(frame.right + 2);
    const auto columnOf = [&](int32_t x) {
        return static_cast<int32_t>(std::ranges::upper_bound(grid.columns, x) - grid.columns.begin()) - 1;
    };
    VObj::CArray<VObj::CArray<std::size_t>> linesOfColumns(grid.columns.size() - 1);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        for (const CPiece& piece : rows[i]) {
            linesOfColumns[static_cast<std::size_t>(columnOf(piece.rect.left))].push_back(i);
        }
    }
    const VObj::CArray<bool> beginsRow = FindRowBegins(rows, linesOfColumns);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (beginsRow[i]) {
            const int32_t top = GetFrame(rows.subspan(i, 1)).top;
            grid.rows.push_back(i == 0 ? frame.top - 2 : (GetFrame(rows.subspan(i - 1, 1)).bottom + top) / 2);
        }
        const auto index = static_cast<int32_t>(grid.rows.size()) - 1;
        for (const CPiece& piece : rows[i]) {
            const int32_t first = columnOf(piece.rect.left);
            const int32_t last = columnOf(piece.rect.right - 1);
            const bool isFree = grid.spans.empty() || grid.spans.back().top < index || grid.spans.back().right <= first;
            if (last > first && isFree) {
                grid.spans.push_back({first, index, last + 1, index + 1});
            }
        }
    }
    grid.rows.push_back(frame.bottom + 2);
    return grid;
}

bool CFileLayout::DivideAtTable(const CPieces& pieces) {
    const VObj::CArray<CRow> rows = FindRowsOfTexts(pieces);
    const VObj::COptional<CFoundTable> table = FindTable(rows);
    if (!table) {
        return false;
    }
    VObj::CArray<CRow> own;
    for (std::size_t i = table->begin; i < table->end; ++i) {
        own.push_back(DivideAtStrips(rows[i], table->strips));
    }
    const VObj::CRect frame = GetFrame(own);
    const auto isInside = [&](const CPiece& piece) {
        return IsText(piece) && piece.baseline >= own.front().front().baseline - 0.12 * piece.size &&
               piece.baseline <= own.back().front().baseline + 0.12 * piece.size;
    };
    CPieces above;
    CPieces below;
    for (const CPiece& piece : pieces) {
        if (!isInside(piece) && !(piece.isRule && !Common(piece.rect, frame).IsEmpty())) {
            (piece.rect.top + piece.rect.bottom < frame.top + frame.bottom ? above : below).push_back(piece);
        }
    }
    const CTableGrid grid = MakeGrid(own, table->strips);
    Divide(std::move(above));
    blocks.push_back({grid.GetRect(), grid, std::nullopt});
    Divide(std::move(below));
    return true;
}

/// What belongs together stands in two columns, line by line: a name and its value. Each becomes one piece.
bool JoinPairs(CPieces& pieces) {
    const VObj::CArray<CRow> rows = FindRowsOfTexts(pieces);
    bool isChanged = false;
    for (std::size_t begin = 0, end = 0; begin < rows.size(); begin = end) {
        end = begin + 1;
        if (rows[begin].size() != 2) {
            continue;
        }
        double step = 0;
        while (end < rows.size() && rows[end].size() == 2 &&
               GetStep(rows[end - 1], rows[end]) < 2.5 * rows[end][0].size &&
               !FindStrips(std::span(rows).subspan(begin, end + 1 - begin)).empty()) {
            step = std::max(step, GetStep(rows[end - 1], rows[end]));
            ++end;
        }
        const std::span run = std::span(rows).subspan(begin, end - begin);
        // Otherwise they are only the lines that two texts have beside each other.
        const auto goesOn = [&](const CRow& other, double distance) {
            return distance <= 1.2 * step && std::ranges::any_of(other, [&](const CPiece& piece) {
                       return std::ranges::any_of(run.front(), [&](const CPiece& each) {
                           return std::abs(piece.rect.left - each.rect.left) < 0.3 * each.size;
                       });
                   });
        };
        // Both sides of two addresses have numbers.
        const auto isPair = [](const CRow& row) {
            return (row[0].isLabel && !row[1].isLabel) || (row[1].hasDigit && !row[0].hasDigit);
        };
        if (run.size() < 2 || (begin > 0 && goesOn(rows[begin - 1], GetStep(rows[begin - 1], rows[begin]))) ||
            (end < rows.size() && goesOn(rows[end], GetStep(rows[end - 1], rows[end]))) ||
            std::ranges::any_of(run, [](const CRow& row) { return row[1].beginsItem; }) ||
            std::ranges::count_if(run, isPair) * 2 < std::ssize(run)) {
            continue;
        }
        for (const CRow& row : run) {
            const auto find = [&](const CPiece& piece) {
                return std::ranges::find_if(
                    pieces, [&](const CPiece& each) { return IsText(each) && each.rect == piece.rect; });
            };
            Join(*find(row[0]), row[1]);
            pieces.erase(find(row[1]));
        }
        isChanged = true;
    }
    return isChanged;
}

/// Texts side by side are divided where most of them stand beside each other.
bool CFileLayout::DivideAtColumns(const CPieces& pieces) {
    constexpr std::size_t mostEffort = 100'000'000;  // a second; maps have thousands of names anywhere
    effort += pieces.size() * pieces.size();
    if (effort > mostEffort) {
        return false;
    }
    CGap best;
    for (const CPiece& one : pieces) {
        const CPiece* next = nullptr;
        for (const CPiece& other : pieces) {
            if (!other.isRule && other.rect.left >= one.rect.right && other.rect.top < one.rect.bottom &&
                one.rect.top < other.rect.bottom && (next == nullptr || other.rect.left < next->rect.left)) {
                next = &other;
            }
        }
        const double least = next != nullptr ? 0.8 * std::max(one.size, next->size) : 0;
        if (one.isRule || next == nullptr || next->rect.left - one.rect.right < least) {
            continue;
        }
        const int32_t y = (std::max(one.rect.top, next->rect.top) + std::min(one.rect.bottom, next->rect.bottom)) / 2;
        for (const int32_t x : {(one.rect.right + next->rect.left) / 2, one.rect.right + 1, next->rect.left - 1}) {
            const CGap gap = MeasureGap(pieces, x, y);
            best = gap.width >= least && gap.count > best.count ? gap : best;
        }
    }
    if (best.count == 0) {
        return false;
    }
    CPieces above;
    CPieces left;
    CPieces right;
    CPieces below;
    for (const CPiece& piece : pieces) {
        const int32_t middle = MiddleOf(piece);
        (middle <= best.top           ? above
         : middle >= best.bottom      ? below
         : piece.rect.right <= best.x ? left
                                      : right)
            .push_back(piece);
    }
    if (!below.empty()) {
        MoveRest(left, right, below);
    }
    if (isRightToLeft) {
        std::swap(left, right);
    }
    Divide(std::move(above));
    Divide(std::move(left));
    Divide(std::move(right));
    Divide(std::move(below));
    return true;
}

/// Pieces below each other are one text, unless something stands between them.
void CFileLayout::AddTexts(CPieces pieces) {
    std::ranges::stable_sort(pieces, {}, [](const CPiece& piece) { return piece.rect.top; });
    bool isNew = true;
    for (const CPiece& piece : pieces) {
        if (isNew || piece.thing) {
            blocks.push_back({piece.rect, std::nullopt, piece.thing});
        } else {
            blocks.back().rect = Joined(blocks.back().rect, piece.rect);
        }
        isNew = piece.thing.has_value();
    }
}

void CFileLayout::Divide(CPieces pieces) {
    if (pieces.empty() || DivideAtRoom(pieces) || DivideAtTable(pieces)) {
        return;
    }
    JoinPairs(pieces);
    if (!DivideAtColumns(pieces)) {
        AddTexts(std::move(pieces));
    }
}

}  // namespace

VObj::CArray<CFileBlock> DivideIntoBlocks(const VObj::CArray<CFileItem>& items, bool isRightToLeft) {
    CFileLayout layout(isRightToLeft);
    layout.Divide(FindPieces(items));
    return layout.Take();
}

}  // namespace Recognition
