#include "Recognition/Layout/Order/BlockDivision.h"

#include "Recognition/Layout/Order/Columns.h"
#include "Recognition/Layout/Order/Pairs.h"
#include "Recognition/Layout/Order/TypedTexts.h"
#include "Recognition/Layout/Order/WritingOrder.h"
#include "Recognition/Layout/Tables/RuledTables.h"
#include "Recognition/Layout/Tables/TablesInRows.h"
#include "Recognition/Layout/Tables/WrittenTables.h"
#include "Recognition/Layout/Words/LinesToFillIn.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <span>

namespace Recognition {

namespace {

/// What stands below the end of the shorter column belongs to what follows both, unless it is written before that
/// column.
void MoveRest(CPieces& left, CPieces& right, CPieces& below) {
    const auto endOf = [](const CPieces& column) { return GetFrame(column).bottom; };
    CPieces& longer = endOf(left) > endOf(right) ? left : right;
    const CPieces& shorter = &longer == &left ? right : left;
    const auto isBeforeOther = [&](const CPiece& piece) {
        return IsText(piece) && std::ranges::any_of(shorter, [&](const CPiece& other) {
                   return IsText(other) && piece.order < other.order;
               });
    };
    const int32_t end = std::min(endOf(left), endOf(right));
    std::ranges::stable_sort(longer, {}, [](const CPiece& piece) { return piece.rect.top; });
    int32_t bottom = longer.front().rect.bottom;
    for (auto piece = longer.begin() + 1; piece != longer.end(); ++piece) {
        if (piece->rect.top >= end - 1 && piece->rect.top - bottom > 0.55 * piece->size && !isBeforeOther(*piece)) {
            below.insert(below.end(), piece, longer.end());
            longer.erase(piece, longer.end());
            return;
        }
        bottom = std::max(bottom, piece->rect.bottom);
    }
}

/// Whether a text goes round a picture: nothing else stands beside its lines.
bool GoesRoundPicture(const CPieces& column, const CPieces& text) {
    const int32_t end = GetFrame(text).bottom;
    return std::ranges::any_of(column, [](const CPiece& piece) { return !IsText(piece) && !piece.isRule; }) &&
           std::ranges::none_of(column, [&](const CPiece& piece) { return IsText(piece) && piece.rect.top < end - 1; });
}

/// Whether a line in as large letters follows another one right below, as the rest of a title does.
bool GoesOnInSize(const CPiece& above, const CPiece& line) {
    return std::max(above.size, line.size) < 1.1 * std::min(above.size, line.size) &&
           line.baseline - above.baseline < 1.5 * line.size;
}

/// The last line of a text above two columns may be so short that it seems to be the first one of the left column: it
/// stands closer to what is above it than to what is below, or only looks like what is above.
void MoveLastLine(CPieces& above, CPieces& column, const CPieces& other) {
    std::ranges::stable_sort(column, {}, [](const CPiece& piece) { return piece.rect.top; });
    const CPiece line = column.front();
    const auto isBeside = [&](const CPiece& piece) { return piece.rect.top < line.rect.bottom; };
    int32_t bottom = INT32_MIN / 2;
    for (const CPiece& piece : above) {
        bottom = IsText(piece) ? std::max(bottom, piece.rect.bottom) : bottom;
    }
    const int32_t room = line.rect.top - bottom;
    const bool isOfTitle =
        column.size() > 1 && column[1].size < 0.9 * line.size &&
        std::ranges::any_of(above, [&](const CPiece& piece) { return IsText(piece) && GoesOnInSize(piece, line); });
    if (IsText(line) && room < line.size && std::ranges::none_of(other, isBeside) &&
        (column.size() == 1 || isOfTitle || column[1].rect.top - line.rect.bottom > room + 0.3 * line.size)) {
        above.push_back(line);
        column.erase(column.begin());
    }
}

/// Whether a line is drawn close below words, and no further than they go.
bool Underlines(const CPiece& rule, const CPieces& pieces) {
    if (!rule.isRule || rule.isToFillIn) {
        return false;
    }
    int32_t common = 0;
    for (const CPiece& piece : pieces) {
        const bool isClose = IsText(piece) && rule.rect.top > MiddleOf(piece.rect).y &&
                             rule.rect.top < piece.rect.bottom + 0.2 * piece.size;
        common +=
            isClose ? Width(Common({rule.rect.left, 0, rule.rect.right, 1}, {piece.rect.left, 0, piece.rect.right, 1}))
                    : 0;
    }
    return common * 10 > Width(rule.rect) * 9;
}

bool IsInRows(const CPiece& piece, const CFoundTable& table) {
    return IsText(piece) && piece.baseline >= table.cells.front().front().baseline - SameLine * piece.size &&
           piece.baseline <= table.cells.back().back().baseline + SameLine * piece.size;
}

/// Takes the texts out of the pieces whose lines stand side by side in some rows, with what goes on with them above and
/// below these, and the lines that are drawn below their words.
VObj::CArray<CPieces> TakeTextsOfRows(const CFoundTable& rows, CPieces& pieces) {
    std::erase_if(pieces, [&](const CPiece& piece) { return IsInRows(piece, rows); });
    std::ranges::stable_sort(pieces, {}, [](const CPiece& piece) { return piece.rect.top; });
    const VObj::CArray<int32_t>& edges = rows.grid.columns;
    VObj::CArray<CPieces> texts(edges.size() - 1);
    for (const CRow& row : rows.cells) {
        for (const CPiece& line : row) {
            const auto next = std::upper_bound(edges.begin() + 1, edges.end() - 1, line.rect.left);
            texts[static_cast<std::size_t>(next - edges.begin()) - 1].push_back(line);
        }
    }
    for (std::size_t i = 0; i < texts.size(); ++i) {
        CPieces& text = texts[i];
        const auto isOfText = [&](const CPiece& piece) {
            const bool isInColumn =
                piece.rect.left > edges[i] && (i + 1 == texts.size() || piece.rect.right < edges[i + 1]);
            return isInColumn && std::ranges::any_of(text, [&](const CPiece& line) {
                       const double size = std::max(line.size, piece.size);
                       return piece.isRule ? Underlines(piece, {line})
                                           : IsText(piece) && std::abs(line.size - piece.size) < 0.2 * size &&
                                                 std::abs(line.baseline - piece.baseline) < MostStep * size;
                   });
        };
        const auto take = [&](const CPiece& piece) {
            const bool isOwn = isOfText(piece);
            if (isOwn) {
                text.push_back(piece);
            }
            return isOwn;
        };
        std::erase_if(pieces, take);  // line by line downwards
        std::ranges::reverse(pieces);
        std::erase_if(pieces, take);  // and upwards
        std::ranges::reverse(pieces);
    }
    return texts;
}

class CBlockDivision {
public:
    explicit CBlockDivision(const CDivision& division) : how(division) {}

    void DividePage(CPieces pieces);
    void DivideColumn(CPieces pieces);
    VObj::CArray<CDividedBlock> Take() const;

private:
    /// A second. Maps have thousands of names anywhere.
    static constexpr std::size_t MostEffort = 100'000'000;

    const CDivision how;
    std::size_t effort = 0;
    /// Texts with their lines.
    VObj::CArray<CDividedBlock> blocks;
    /// Where no text may lie.
    VObj::CArray<VObj::CRect> things;

    void AddThings(const CPieces& pieces);
    void Divide(CPieces pieces);
    // Each answers whether it has done it. `asWritten` leaves parts together that are written by turns.
    bool DivideAtRoom(CPieces& pieces, bool asWritten);
    bool DivideAtPictures(CPieces& pieces);
    bool DivideAtTable(CPieces& pieces, bool asWritten);
    bool DivideAtTextsOfRows(const CFoundTable& rows, CPieces above, bool asWritten);
    bool DivideAtColumns(const CPieces& pieces, bool asWritten);
    void AddTexts(CPieces pieces);
};

/// Texts far below each other have nothing in common.
bool CBlockDivision::DivideAtRoom(CPieces& pieces, bool asWritten) {
    std::ranges::stable_sort(pieces, {}, [](const CPiece& piece) { return piece.rect.top; });
    int32_t bottom = pieces.front().rect.bottom;
    double size = pieces.front().size;
    for (auto piece = pieces.begin() + 1; piece != pieces.end(); ++piece) {
        const double usual = size == 0 || piece->size == 0 ? std::max(size, piece->size) : std::min(size, piece->size);
        const auto areApart = [&] {
            return AreWrittenApart(GetWrittenPart(std::span(pieces.begin(), piece)),
                                   GetWrittenPart(std::span(piece, pieces.end())));
        };
        if (usual > 0 && piece->rect.top - bottom > 2.2 * usual && (!asWritten || areApart())) {
            CPieces below(piece, pieces.end());
            pieces.erase(piece, pieces.end());
            Divide(std::move(pieces));
            Divide(std::move(below));
            return true;
        }
        size = piece->rect.bottom >= bottom ? piece->size : size;
        bottom = std::max(bottom, piece->rect.bottom);
    }
    return false;
}

/// Pictures side by side have their texts below them, and the next ones below these.
bool CBlockDivision::DivideAtPictures(CPieces& pieces) {
    std::ranges::stable_sort(pieces, {}, [](const CPiece& piece) { return piece.rect.top; });
    int32_t bottom = pieces.front().rect.bottom;
    bool isBelowText = false;
    for (auto piece = pieces.begin(); piece != pieces.end(); ++piece) {
        if (isBelowText && piece->thing && !piece->isRule && piece->rect.top >= bottom) {
            CPieces below(piece, pieces.end());
            pieces.erase(piece, pieces.end());
            Divide(std::move(pieces));
            Divide(std::move(below));
            return true;
        }
        isBelowText = isBelowText || IsText(*piece);
        bottom = std::max(bottom, piece->rect.bottom);
    }
    return false;
}

bool CBlockDivision::DivideAtTable(CPieces& pieces, bool asWritten) {
    const VObj::CArray<CRow> rows = FindRowsOfTexts(pieces);
    VObj::COptional<CFoundTable> table = FindTable(rows, 0);
    const auto isInside = [&](const CPiece& piece) { return IsInRows(piece, *table); };
    for (; table; table = FindTable(rows, table->end)) {
        const bool areApart = IsWrittenInColumns(*table);
        if (how.tellsTables && areApart) {
            continue;  // texts side by side
        }
        if (areApart && !HasColumnOfNumbers(*table)) {  // some programs write tables so, too, but these have numbers
            return DivideAtTextsOfRows(*table, pieces, asWritten);
        }
        if (!IsList(*table)) {
            break;
        }
        std::erase_if(pieces, isInside);
        std::ranges::move(GetEntries(*table), std::back_inserter(pieces));
    }
    if (!table) {
        return false;
    }
    const VObj::CRect frame = GetFrame(table->cells);
    CPieces above;
    CPieces below;
    CWrittenPart inside;
    for (const CPiece& piece : pieces) {
        if (!isInside(piece) && !(piece.isRule && !Common(piece.rect, frame).IsEmpty())) {
            (piece.rect.top + piece.rect.bottom < frame.top + frame.bottom ? above : below).push_back(piece);
        } else {
            inside.Add(piece);
        }
    }
    if (asWritten &&
        !(AreWrittenApart(inside, GetWrittenPart(above)) && AreWrittenApart(inside, GetWrittenPart(below)))) {
        return false;
    }
    Divide(std::move(above));
    blocks.push_back({{}, table->grid, std::nullopt});
    things.push_back(table->grid.GetRect());
    Divide(std::move(below));
    return true;
}

/// Addresses on bills and at the foot of letters may stand in rows, as a table does. Each is a text of its own.
bool CBlockDivision::DivideAtTextsOfRows(const CFoundTable& rows, CPieces above, bool asWritten) {
    const VObj::CRect frame = GetFrame(rows.cells);
    VObj::CArray<CPieces> texts = TakeTextsOfRows(rows, above);
    const auto next = std::ranges::stable_partition(
        above, [&](const CPiece& piece) { return piece.rect.top + piece.rect.bottom < frame.top + frame.bottom; });
    CPieces below(next.begin(), next.end());
    above.erase(next.begin(), next.end());
    CWrittenPart inside;
    for (const CPieces& text : texts) {
        std::ranges::for_each(text, [&](const CPiece& line) { inside.Add(line); });
    }
    if (asWritten &&
        !(AreWrittenApart(inside, GetWrittenPart(above)) && AreWrittenApart(inside, GetWrittenPart(below)))) {
        return false;
    }
    if (how.isRightToLeft) {
        std::ranges::reverse(texts);
    }
    Divide(std::move(above));
    std::ranges::for_each(texts, [&](CPieces& text) { Divide(std::move(text)); });
    Divide(std::move(below));
    return true;
}

/// Texts side by side are divided where most of them stand beside each other.
bool CBlockDivision::DivideAtColumns(const CPieces& pieces, bool asWritten) {
    effort += pieces.size() * pieces.size();
    VObj::COptional<CColumns> columns = effort > MostEffort ? std::nullopt : FindColumns(pieces);
    if (!columns) {
        return false;
    }
    auto& [above, left, right, below] = *columns;
    if (asWritten && !AreWrittenApart(GetWrittenPart(left), GetWrittenPart(right))) {
        return false;
    }
    MoveLastLine(above, how.isRightToLeft ? right : left, how.isRightToLeft ? left : right);
    if (!left.empty() && !right.empty() &&
        (!below.empty() || GoesRoundPicture(left, right) || GoesRoundPicture(right, left))) {
        MoveRest(left, right, below);
    }
    if (how.isRightToLeft) {
        std::swap(left, right);
    }
    Divide(std::move(above));
    Divide(std::move(left));
    Divide(std::move(right));
    Divide(std::move(below));
    return true;
}

/// Pieces below each other are one text, unless something stands between them or it would take too long to tell.
void CBlockDivision::AddTexts(CPieces pieces) {
    std::ranges::stable_sort(pieces, {}, [](const CPiece& piece) { return piece.rect.top; });
    VObj::COptional<std::size_t> open;
    for (const CPiece& piece : pieces) {
        const VObj::CRect line{piece.rect.left - piece.labelWidth, piece.rect.top, piece.rect.right, piece.rect.bottom};
        if (piece.thing) {
            open = Underlines(piece, pieces) ? open : std::nullopt;
            blocks.push_back({{piece.rect}, std::nullopt, piece.thing});
        } else if (open && effort <= MostEffort) {
            blocks[*open].rects.push_back(line);
        } else {
            open = blocks.size();
            blocks.push_back({{line}, std::nullopt, std::nullopt});
        }
    }
}

void CBlockDivision::Divide(CPieces pieces) {
    if (pieces.empty()) {
        return;
    }
    for (const bool asWritten : {true, false}) {
        if ((!asWritten && DivideAtPictures(pieces)) || DivideAtRoom(pieces, asWritten) ||
            DivideAtTable(pieces, asWritten)) {
            return;
        }
        JoinPairs(pieces);
        if (DivideAtColumns(pieces, asWritten)) {
            return;
        }
    }
    AddTexts(std::move(pieces));
}

/// Lines of columns beside each other stand at other heights by turns.
bool StandOverEachOther(const CRow& above, const CRow& row) {
    return std::ranges::any_of(above, [&](const CPiece& piece) {
        return std::ranges::any_of(row, [&](const CPiece& other) { return AreAboveEachOther(piece.rect, other.rect); });
    });
}

/// Whether several texts side by side are the running title of the page: they begin and end where its texts do, and
/// only the first one stands at the beginning of a column.
bool IsRunningTitle(const CRow& row, const CPieces& pieces) {
    CPieces texts;
    std::ranges::copy_if(pieces, std::back_inserter(texts), IsText);
    const VObj::CRect frame = GetFrame(texts);
    const auto beginsColumn = [&](const CPiece& part) {
        return std::ranges::any_of(texts, [&](const CPiece& other) {
            return other.rect != part.rect && AreFlush(other.rect.left, part.rect.left, part.size);
        });
    };
    return AreFlush(row.front().rect.left, frame.left, row.front().size) &&
           AreFlush(row.back().rect.right, frame.right, row.back().size) &&
           std::none_of(row.begin() + 1, row.end(), beginsColumn);
}

/// A page's title or number may stand closer to the text than other things that have nothing to do with it, but not as
/// close as the lines of the text do to each other.
CPieces TakeOuterLine(CPieces& pieces, bool isFirst) {
    constexpr std::size_t fewest = 4;
    constexpr double apart = 1.6;
    const VObj::CArray<CRow> rows = FindRowsOfTexts(pieces);
    if (rows.size() < fewest) {
        return {};
    }
    VObj::CArray<double> steps;
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        const auto above =
            std::find_if(row + 1, rows.rend(), [&](const CRow& other) { return StandOverEachOther(other, *row); });
        if (above != rows.rend()) {
            steps.push_back(GetStep(*above, *row));
        }
    }
    if (steps.size() + 1 < fewest) {
        return {};
    }
    const double own = isFirst ? steps.back() : steps.front();
    const CRow& row = isFirst ? rows.front() : rows.back();
    const VObj::CRect place = GetFrame(row);
    const auto isLine = [&](const CPiece& piece) {
        return IsText(piece) && std::ranges::find(row, piece.rect, &CPiece::rect) != row.end();
    };
    const auto isBeyond = [&](const CPiece& piece) {
        return isFirst ? piece.rect.top >= place.bottom : piece.rect.bottom <= place.top;
    };
    const CPiece& next = (isFirst ? rows[1] : rows[rows.size() - 2]).front();
    const bool isOfNext = isFirst ? GoesOnInSize(row.front(), next) : GoesOnInSize(next, row.front());
    if ((row.size() > 1 && !IsRunningTitle(row, pieces)) || own <= apart * TextLayout::MedianOf(std::move(steps)) ||
        isOfNext ||
        !std::ranges::all_of(pieces, [&](const CPiece& piece) { return isLine(piece) || isBeyond(piece); })) {
        return {};
    }
    std::erase_if(pieces, isLine);
    return row;
}

/// An upright line that has texts at one side only stands between none of them, however long it is.
CPieces TakeOuterRules(CPieces& pieces) {
    const auto isOuter = [&](const CPiece& rule) {
        const auto hasTexts = [&](auto isAtSide) {
            return std::ranges::any_of(pieces, [&](const CPiece& piece) {
                const int32_t middle = MiddleOf(piece.rect).y;
                return IsText(piece) && middle > rule.rect.top && middle < rule.rect.bottom && isAtSide(piece.rect);
            });
        };
        return rule.isRule && Height(rule.rect) > Width(rule.rect) &&
               !(hasTexts([&](const VObj::CRect& text) { return text.left < rule.rect.left; }) &&
                 hasTexts([&](const VObj::CRect& text) { return text.right > rule.rect.right; }));
    };
    CPieces outer;
    std::ranges::copy_if(pieces, std::back_inserter(outer), isOuter);
    std::erase_if(pieces, [&](const CPiece& piece) {
        return piece.thing && std::ranges::find(outer, piece.thing, &CPiece::thing) != outer.end();
    });
    return outer;
}

void CBlockDivision::AddThings(const CPieces& pieces) {
    for (const CPiece& piece : pieces) {
        if (piece.thing && !piece.isRule) {
            things.push_back(piece.rect);
        }
    }
}

void CBlockDivision::DivideColumn(CPieces pieces) {
    AddThings(pieces);
    AddTexts(std::move(pieces));
}

void CBlockDivision::DividePage(CPieces pieces) {
    AddThings(pieces);
    CPieces rules = TakeOuterRules(pieces);
    CPieces above = TakeOuterLine(pieces, true);
    CPieces below = TakeOuterLine(pieces, false);
    Divide(std::move(above));
    Divide(std::move(pieces));
    Divide(std::move(below));
    AddTexts(std::move(rules));
}

/// A text's region goes round what stands beside it, so that nothing is read twice.
VObj::CArray<CDividedBlock> CBlockDivision::Take() const {
    VObj::CArray<CDividedBlock> joined = blocks;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        const auto isFree = [&](const VObj::CRect& place) {
            const auto isHit = [&](const VObj::CRect& rect) { return !Common(rect, place).IsEmpty(); };
            return std::ranges::none_of(things, isHit) && std::ranges::none_of(blocks, [&](const CDividedBlock& other) {
                       return &other != &blocks[i] && !other.thing && std::ranges::any_of(other.rects, isHit);
                   });
        };
        VObj::CArray<VObj::CRect>& rects = joined[i].rects;
        rects.clear();
        for (const VObj::CRect& line : blocks[i].rects) {
            if (!rects.empty() && isFree(Joined(rects.back(), line))) {
                rects.back() = Joined(rects.back(), line);
            } else {
                rects.push_back(line);
            }
        }
    }
    return joined;
}

/// A file may write the heads of a table by themselves, or its columns. Where the tables that it tells are parts of a
/// larger one that the places of the words show, that one is right. Names and their values are less than a table: what
/// stands beside them may be another text.
VObj::CArray<CTableGrid> TakeFileTables(CPieces& pieces, bool isRightToLeft) {
    constexpr std::size_t fewestColumns = 3;
    const CPieces all = pieces;
    VObj::CArray<CTableGrid> tables = TakeWrittenTables(pieces, isRightToLeft);
    if (tables.empty()) {
        return tables;
    }
    CPieces words = all;
    const auto things = std::ranges::stable_partition(words, IsText);
    const CPieces others(things.begin(), things.end());
    words.erase(things.begin(), things.end());
    CPieces levelLines;
    std::ranges::copy_if(others, std::back_inserter(levelLines),
                         [](const CPiece& thing) { return thing.isRule && Width(thing.rect) > Height(thing.rect); });
    PutInWritingOrder(words, levelLines);
    std::ranges::copy(others, std::back_inserter(words));
    for (CTableGrid& seen : TakeWrittenTables(words, isRightToLeft)) {
        const VObj::CRect place = seen.GetRect();
        const auto isPart = [&](const CTableGrid& table) { return CoversMost(place, table.GetRect()); };
        const auto isWhole = [&](const CTableGrid& table) {  // its head may only be one row instead of several
            return table.columns.size() == seen.columns.size() && table.rows.front() < seen.rows[1] &&
                   table.rows.back() > *(seen.rows.end() - 2);
        };
        const auto isSmaller = [&](const CTableGrid& table) {
            return isPart(table) && !isWhole(table) && table.columns.size() > fewestColumns &&
                   table.rows.size() + table.columns.size() < seen.rows.size() + seen.columns.size();
        };
        const auto isBeside = [&](const CTableGrid& table) {
            return !isPart(table) && !Common(place, table.GetRect()).IsEmpty();
        };
        if (std::ranges::any_of(tables, isSmaller) && std::ranges::none_of(tables, isBeside)) {
            std::erase_if(tables, isPart);
            tables.push_back(std::move(seen));
            pieces = all;  // the parts may have had words beyond it
        }
    }
    return tables;
}

/// Tables without lines, with all that stands between those that are drawn across.
VObj::CArray<CTableGrid> TakeTables(CPieces& pieces, const CDivision& how) {
    const CPieces all = pieces;
    VObj::CArray<CTableGrid> tables =
        how.tellsTables ? TakeWrittenTables(pieces, how.isRightToLeft) : TakeFileTables(pieces, how.isRightToLeft);
    FillBetweenRules(all, tables);
    std::erase_if(pieces, [&](const CPiece& piece) {
        return std::ranges::any_of(tables,
                                   [&](const CTableGrid& table) { return CoversMost(table.GetRect(), piece.rect); });
    });
    return tables;
}

/// The rows of a table as the lines of a text.
VObj::CArray<VObj::CRect> GetRows(const CTableGrid& table) {
    VObj::CArray<VObj::CRect> rows;
    for (std::size_t i = 1; i < table.rows.size(); ++i) {
        rows.push_back({table.columns.front(), table.rows[i - 1], table.columns.back(), table.rows[i]});
    }
    return rows;
}

}  // namespace

VObj::CArray<CDividedBlock> DivideColumn(CPieces pieces) {
    CBlockDivision layout({});
    layout.DivideColumn(std::move(pieces));
    return layout.Take();
}

VObj::CArray<CDividedBlock> DivideIntoBlocks(CPieces pieces, const CDivision& how) {
    std::size_t thingCount = 0;
    for (const CPiece& piece : pieces) {
        thingCount = std::max(thingCount, piece.thing ? *piece.thing + 1 : 0);
    }
    WidenToLinesToFillIn(pieces);
    VObj::CArray<CDividedBlock> found;
    const VObj::CArray<VObj::CRect> typed = TakeTypedTexts(pieces);
    std::ranges::transform(typed, std::back_inserter(found), [](const VObj::CRect& text) {
        return CDividedBlock{{text}, std::nullopt, std::nullopt};
    });
    const CPieces ofForms = TakeLinesToFillIn(pieces);
    std::ranges::transform(TakeTables(pieces, how), std::back_inserter(found), [](CTableGrid& table) {
        return CDividedBlock{{}, std::move(table), std::nullopt};
    });
    std::ranges::copy_if(ofForms, std::back_inserter(pieces), [&](const CPiece& piece) {
        return std::ranges::none_of(
            found, [&](const CDividedBlock& table) { return table.table && CoversMost(table.GetFrame(), piece.rect); });
    });
    for (const CDividedBlock& block : found) {
        CPiece& thing = pieces.emplace_back();
        thing.rect = block.GetFrame();
        thing.thing = thingCount + static_cast<std::size_t>(&block - found.data());
    }
    CBlockDivision layout(how);
    layout.DividePage(JoinLines(pieces));
    VObj::CArray<CDividedBlock> blocks = layout.Take();
    for (CDividedBlock& block : blocks) {
        if (block.thing && *block.thing >= thingCount) {
            block = found[*block.thing - thingCount];
        }
        if (block.table && !how.hasTables) {
            block.rects = GetRows(*block.table);
            block.table.reset();
        }
    }
    return blocks;
}

}  // namespace Recognition
