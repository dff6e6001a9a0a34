#include "OcrExport/Page/CutColumns.h"

#include "OcrExport/Page/Flow.h"
#include "OcrExport/Page/TextColumns.h"

#include <TextLayout/Letters.h>

namespace OcrExport {

namespace {

using VObj::CInterval;
using VObj::CRect;

CRect Grow(const CRect& rect, int32_t x, int32_t y) {
    return {rect.left - x, rect.top - y, rect.right + x, rect.bottom + y};
}

bool StandsBeside(const CLine& line, const CRect& place) {
    const int32_t middle = (line.rect.top + line.rect.bottom) / 2;
    return middle > place.top && middle < place.bottom;
}

/// What something leaves of a column to a line beside it.
CInterval FindRoom(const CLine& line, const CInterval& column, const CRect& place) {
    if (!StandsBeside(line, place) || place.left >= column.end || place.right <= column.begin) {
        return column;
    }
    const bool isBefore = place.left + place.right < line.rect.left + line.rect.right;
    return isBefore ? CInterval{std::max(column.begin, place.right), column.end}
                    : CInterval{column.begin, std::min(column.end, place.left)};
}

/// Whether a line has several words that fill its room, as most of a running text do.
bool Fills(const CLine& line, const CInterval& room) {
    constexpr std::size_t shortest = 10;
    return line.text.size() >= shortest && 10 * (line.rect.right - line.rect.left) > 6 * (room.end - room.begin);
}

/// A line and what the things beside it leave of its column.
struct CCutLine {
    CLine* line = nullptr;
    CInterval room;
};

class CCutColumns {
public:
    explicit CCutColumns(CPage& cutPage) : page(cutPage), columns(FindTextColumns(cutPage)) {}

    void Take() {
        FindPlaces();
        if (cutting.empty()) {
            return;
        }
        VObj::CArray<CBlock> taken;
        VObj::CArray<CBlock> others;
        for (const CBlock& block : page.blocks) {
            (IsTaken(block) ? taken : others).push_back(block);
        }
        const auto isOneText = [&](const CInterval& column) { return FreeLines(column, taken, others); };
        if (std::ranges::all_of(columns, isOneText)) {
            std::ranges::stable_sort(taken, {}, [](const CBlock& block) { return block.rect.top; });
            page.blocks = std::move(others);
            page.floating = std::move(taken);
            page.textColumns = columns;
            EraseEmptyTexts(page);
        }
    }

private:
    CPage& page;
    const VObj::CArray<CInterval> columns;
    /// What cuts into the columns, and where it stands with all that belongs to it.
    VObj::CArray<const CBlock*> cutting;
    VObj::CArray<CRect> places;

    void FindPlaces() {
        for (const CBlock& block : page.blocks) {
            if (CutsIn(block)) {
                cutting.push_back(&block);
                AddPlace(GetPlace(block));
            }
        }
    }

    /// Whether it reaches over the edges of columns, and their texts run on beside it.
    bool CutsIn(const CBlock& block) const {
        const CRect place = Grow(GetPlace(block), 0, block.IsLevelLine() ? GetTolerance(page) : 0);
        const auto isInside = [&](const CInterval& column) {
            return place.left < column.end && place.right > column.begin;
        };
        if (block.isRunningTitle || block.isAside || FindTextColumn(page, columns, block) != nullptr ||
            std::ranges::none_of(columns, isInside)) {
            return false;
        }
        int32_t height = 0;  // of the lines beside it
        for (const CBlock& text : page.blocks) {
            const CInterval* const column = IsRunningText(text) ? FindTextColumn(page, columns, text) : nullptr;
            if (column == nullptr) {
                continue;
            }
            ForEachLine(std::span(&text, 1), [&](const CLine& line, const CBlock&) {
                if (StandsBeside(line, place) && Fills(line, FindRoom(line, *column, place))) {
                    height += line.rect.bottom - line.rect.top;
                }
            });
        }
        return 4 * height > place.bottom - place.top;
    }

    /// What nearly touches stands in one place, as a photo and the line below it.
    void AddPlace(CRect place) {
        const int32_t near = page.resolution / 4;
        for (auto each = places.begin(); each != places.end();) {
            if (Touches(Grow(*each, 0, near), place)) {
                Unite(place, *each);
                places.erase(each);
                each = places.begin();
            } else {
                ++each;
            }
        }
        places.push_back(place);
    }

    /// Captions between a photo and a line below it belong to them, but no text that runs beside anything.
    bool IsTaken(const CBlock& block) const {
        if (std::ranges::find(cutting, &block) != cutting.end()) {
            return true;
        }
        const int32_t near = GetTolerance(page);
        const CRect own = GetPlace(block);
        const auto isBeside = [&](const CBlock* other) {
            const CRect place = GetPlace(*other);
            return own.top < place.bottom - near && own.bottom > place.top + near;
        };
        return !block.isRunningTitle && !block.isAside && std::ranges::none_of(cutting, isBeside) &&
               std::ranges::any_of(places, [&](const CRect& each) { return Grow(each, near, near).IncludesRect(own); });
    }

    /// What others leave of a column to one of its lines.
    CInterval FindRoomBeside(const CLine& line, const CInterval& column, const VObj::CArray<CBlock>& others) const {
        CInterval room = column;
        for (const CBlock& block : others) {
            if (block.IsLevelLine() && block.rect.left < line.rect.right && block.rect.right > line.rect.left) {
                continue;  // above it, or through its letters
            }
            const CRect place = GetPlace(block);
            const int32_t near = GetTolerance(page);
            const bool isClear = line.rect.right < place.left + near || line.rect.left > place.right - near;
            const CInterval own = FindRoom(line, column, Grow(place, 0, isClear ? near : 0));
            if (own.end - own.begin > page.resolution / 3) {  // or the line stands above or below it
                room = {std::max(room.begin, own.begin), std::min(room.end, own.end)};
            }
        }
        return room;
    }

    /// Gives the lines of a column the room that they would have without what is taken. Answers whether that is so
    /// plain: they neither stand at both sides of it, nor does any reach into its place.
    bool FreeLines(const CInterval& column, const VObj::CArray<CBlock>& taken, VObj::CArray<CBlock>& blocks) const {
        VObj::CArray<CCutLine> lines;
        for (CBlock& block : blocks) {
            if (!IsRunningText(block) || FindTextColumn(page, columns, block) != &column) {
                continue;
            }
            for (CParagraph& paragraph : block.paragraphs) {
                for (CLine& line : paragraph.lines) {
                    if (const CInterval room = FindRoomBeside(line, column, taken); room != column) {
                        paragraph.isCut = true;
                        lines.push_back({&line, room});
                    }
                }
            }
        }
        CInterval least{page.size.width, page.size.width};  // that is free before lines, and behind them
        for (const auto& [line, room] : lines) {
            least.begin = room.begin > column.begin ? std::min(least.begin, line->rect.left - room.begin) : least.begin;
            least.end = room.end < column.end ? std::min(least.end, room.end - line->rect.right) : least.end;
        }
        const auto isOdd = [&](const CCutLine& each) {
            const auto isBeforeIt = [&](const CCutLine& other) {
                return other.room.end < column.end && StandsBeside(*each.line, other.line->rect);
            };
            const CRect& rect = each.line->rect;
            return rect.left < each.room.begin - GetTolerance(page) ||
                   rect.right > each.room.end + GetTolerance(page) ||
                   (each.room.begin > column.begin && std::ranges::any_of(lines, isBeforeIt));
        };
        if (std::ranges::any_of(lines, isOdd)) {
            return false;
        }
        for (const auto& [line, room] : lines) {
            CRect& rect = line->rect;
            rect.left = room.begin > column.begin ? column.begin + rect.left - room.begin - least.begin : rect.left;
            rect.right = room.end < column.end ? column.end - (room.end - rect.right - least.end) : rect.right;
        }
        JoinParagraphs(column, blocks);
        std::ranges::for_each(blocks, [&](CBlock& block) {
            if (IsRunningText(block)) {
                FitToLines(block);
            }
        });
        return true;
    }

    /// Where lines become longer or shorter, a paragraph may have been taken for two.
    void JoinParagraphs(const CInterval& column, VObj::CArray<CBlock>& blocks) const {
        CParagraph* last = nullptr;
        for (CBlock& block : blocks) {
            if (!IsRunningText(block) || FindTextColumn(page, columns, block) != &column) {
                continue;
            }
            VObj::CArray<CParagraph> kept;
            kept.reserve(block.paragraphs.size());
            for (CParagraph& paragraph : block.paragraphs) {
                if (last != nullptr && (last->isCut || paragraph.isCut) && GoesOn(column, *last, paragraph)) {
                    Join(*last, paragraph);
                } else {
                    last = &kept.emplace_back(std::move(paragraph));
                }
            }
            block.paragraphs = std::move(kept);
        }
    }

    /// Whether a paragraph begins in the middle of a sentence, as far at the left as its column.
    bool GoesOn(const CInterval& column, const CParagraph& above, const CParagraph& below) const {
        constexpr VObj::CUnicodeStringView ends = u".:;!?";
        const VObj::CUnicodeString text = above.GetText();
        const VObj::CUnicodeString next = below.GetText();
        const CRect& line = above.lines.back().rect;
        const int32_t gap = below.lines.front().rect.top - line.bottom;
        return std::abs(gap) < line.bottom - line.top && !text.empty() && !next.empty() &&
               ends.find(text.back()) == ends.npos && TextLayout::IsSmallLetter(next.front()) &&
               below.format.listLevel.value_or(-1) < 0 &&
               below.lines.front().rect.left < column.begin + GetTolerance(page);
    }
};

}  // namespace

void TakeFromColumns(CPage& page) {
    CCutColumns(page).Take();
}

}  // namespace OcrExport
