#include "Recognition/Texts/CoveredPage.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/SmallPictures.h"
#include "Recognition/Texts/TouchingLines.h"

#include <algorithm>

namespace Recognition {

namespace {

constexpr int32_t border = 10;
/// Lines are often lighter than letters.
constexpr int32_t pale = 192;

/// Makes white what is black on a mask.
void ClearMasked(PIX* pix, PIX* mask) {
    pixSetMasked(pix, mask, pixGetDepth(pix) == 1 ? 0 : 255);
}

/// Whether a shape is a dot or an accent right above one or more lines whose letters reach out of their frame, too:
/// files may tell lower frames than these have. What is above whole letters may be dirt.
bool IsAccentOf(const VObj::CRect& line, const VObj::CRect& shape, const VObj::CArray<VObj::CRect>& shapes,
                int32_t usualHeight) {
    const int32_t close = std::min(Height(line), usualHeight * 3 / 2) / 8;
    const auto isCut = [&](const VObj::CRect& letter) {
        return letter.top < line.top - close / 2 && CoversMost(line, letter);
    };
    return shape.top > line.top - 3 * close && shape.bottom >= line.top - close &&
           shape.bottom < line.top + 2 * close && shape.left >= line.left && shape.right <= line.right &&
           std::ranges::any_of(shapes, isCut);
}

/// Whether a shape is a point or a comma: it stands on the line of a letter close beside it.
bool IsPoint(const VObj::CRect& shape, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr int32_t uneven = 2;
    return std::ranges::any_of(shapes, [&](const VObj::CRect& letter) {
        const int32_t height = Height(letter);
        return height > 3 * Height(shape) && Width(letter) < 3 * height && Width(shape) * 3 < height &&
               std::max(letter.left - shape.right, shape.left - letter.right) * 2 < height &&
               std::abs(shape.bottom - letter.bottom) <= uneven;
    });
}

/// Takes away what reaches into the margins around the lines and is not of them.
void ClearMargins(PIX* pix, const VObj::CArray<VObj::CRect>& lines) {
    const CPix ink = Checked(pixConvertTo1(pix, pale));
    const CPix foreign = Checked(pixCreateTemplate(ink.get()));
    bool isAny = false;
    const VObj::CArray<VObj::CRect> shapes = FindShapes(ink.get());
    const int32_t usualHeight = MeasureLetters(shapes);
    for (const VObj::CRect& shape : shapes) {
        int64_t own = 0;
        for (const VObj::CRect& line : lines) {
            own += Area(Common(line, shape));
        }
        // Points at the ends of lines may lie outside their frames, and so may the one that begins ".729".
        const bool isPoint = std::ranges::any_of(lines, [&](const VObj::CRect& line) {
            return (shape.left >= line.right ||
                    (shape.left > 0 && shape.right <= line.left && IsPoint(shape, shapes))) &&
                   shape.bottom <= line.bottom && shape.top > line.top &&
                   std::max(Width(shape), Height(shape)) < border;
        });
        const bool isAccent = shape.top > 0 && std::ranges::any_of(lines, [&](const VObj::CRect& line) {
                                  return IsAccentOf(line, shape, shapes, usualHeight);
                              });
        if (own * 2 < Area(shape) && !isPoint && !isAccent) {
            Fill(foreign.get(), Widened(shape, 1, 1), PIX_SET);
            isAny = true;
        }
    }
    if (!isAny) {
        return;
    }
    for (const VObj::CRect& line : lines) {
        Fill(foreign.get(), line, PIX_CLR);
    }
    ClearMasked(pix, foreign.get());
}

/// Whether a shape is left of the edge of a tinted ground with round corners: it lies in a corner of the cell or along
/// a side, and has no letter nor dot beside it or inside, as what is left of lines around a cell has.
bool IsEdgeOfGround(const VObj::CRect& shape, const VObj::CRect& cell, const VObj::CArray<VObj::CRect>& shapes) {
    const int32_t corner = std::min(Width(cell), Height(cell)) / 8;
    const int32_t above = std::min(shape.top - cell.top, cell.bottom - shape.bottom);
    const auto isBeside = [&](const VObj::CRect& other) {
        return other != shape &&
               (shape.IncludesRect(other) ||
                (Height(other) * 2 > Height(shape) && !Common(Widened(shape, 2 * border, 0), other).IsEmpty()));
    };
    return std::min(shape.left - cell.left, cell.right - shape.right) <= border / 2 &&
           (above < corner || Height(shape) > 2 * Width(shape)) && std::ranges::none_of(shapes, isBeside);
}

/// Level lines close to the upper or lower side of a cell, of which a scan may have left pieces.
CPix FindLinesAlong(PIX* ink, const VObj::CRect& cell, int32_t reach) {
    constexpr int32_t shortest = 40;  // what is longer than a dash
    CPix pieces = FindBricks(ink, std::max(shortest, Width(cell) / 8), 1);
    const CPix joined = Checked(pixCloseSafeBrick(nullptr, pieces.get(), std::max(Width(cell) / 4, 1), 3));
    for (const VObj::CRect& line : FindShapes(joined.get())) {
        const int32_t above = std::min(line.top - cell.top, cell.bottom - line.bottom);
        if (Width(line) * 4 < Width(cell) * 3 || Height(line) * 20 > Width(line) || above >= reach) {
            Fill(pieces.get(), line, PIX_CLR);
        }
    }
    return pieces;
}

/// Letters may touch the line, which then goes alone.
void ClearLine(PIX* pix, const VObj::CRect& shape) {
    constexpr int32_t thickest = 12;
    const VObj::CRect place = Widened(shape, 2, 2);
    if (std::min(Width(shape), Height(shape)) <= thickest) {
        Clear(pix, place);
        return;
    }
    const bool isLevel = Width(shape) > Height(shape);
    const int32_t length = std::max(Width(shape), Height(shape)) / 12;
    const CPix part = Cut(pix, shape);
    const CPix ink = Checked(pixConvertTo1(part.get(), pale));
    const CPix line = FindBricks(ink.get(), isLevel ? length : 1, isLevel ? 1 : length);
    ClearMasked(part.get(), Checked(pixDilateBrick(nullptr, line.get(), 3, 3)).get());
    pixRasterop(pix, shape.left, shape.top, Width(shape), Height(shape), PIX_SRC, part.get(), 0, 0);
}

bool IsBlack(PIX* binary, int32_t x, int32_t y) {
    return y < pixGetHeight(binary) && GET_DATA_BIT(GetRow(binary, y), x) != 0;
}

/// Where the line ends in each column of a strip along the upper side of a cell. It may slope, and be broken.
VObj::CArray<int32_t> FindEndsOfLine(PIX* strip, int32_t shortest, int32_t usualEnd) {
    const CPix line = FindBricks(strip, std::min(shortest, pixGetWidth(strip) * 3 / 4), 1);
    VObj::CArray<int32_t> ends;
    for (int32_t x = 0; x < pixGetWidth(strip); ++x) {
        int32_t end = pixGetHeight(strip);
        while (end > 0 && !IsBlack(line.get(), x, end - 1)) {
            --end;
        }
        ends.push_back(end);
    }
    const auto first = std::ranges::find_if(ends, [](int32_t end) { return end > 0; });
    int32_t last = first != ends.end() ? *first : usualEnd;
    for (int32_t& end : ends) {
        last = end = end > 0 ? end : last;
    }
    return ends;
}

/// Takes away the line along the upper side of a cell, which may lie so far from it, and all above the line. Where
/// something goes on below the line, a letter touches it.
void ClearUpperSide(PIX* pix, PIX* ink, int32_t side, int32_t furthest, int32_t shortestLine) {
    const int32_t uneven = (furthest + 1) / 4;
    const int32_t top = side - furthest;
    const auto findEnds = [&](int32_t height) {
        const CPix strip = Cut(ink, {0, top, pixGetWidth(ink), top + height});
        return FindEndsOfLine(strip.get(), shortestLine, furthest * 3 / 2);
    };
    VObj::CArray<int32_t> ends = findEnds(2 * furthest);
    if (std::ranges::count(ends, 2 * furthest) * 2 > std::ssize(ends)) {
        ends = findEnds(3 * furthest);  // it is thick
    }
    for (int32_t x = 0; x < pixGetWidth(pix); ++x) {
        const int32_t end = top + ends[static_cast<std::size_t>(x)];
        int32_t next = end;
        while (next <= end + uneven && IsBlack(ink, x, next)) {
            ++next;
        }
        Clear(pix, {x, 0, x + 1, next > end + uneven ? end : next + 1});
    }
}

/// Takes away a table's lines where they reach into a cell, as on a page that was scanned askew, or cross it, as where
/// texts tell the columns. These come from its edge, unlike any letter, or lie along it in pieces.
void ClearLines(PIX* pix, const VObj::CRect& cell) {
    constexpr int32_t edge = 3;
    const int32_t reach = std::min(Width(cell), Height(cell)) / 4;
    const auto isAlong = [=](int32_t length, int32_t thickness, int32_t side, int32_t distance, int32_t room) {
        return length * 4 > side * 3 && thickness * 8 < length && (distance < reach || room <= border / 2);
    };
    const CPix lines = FindLinesAlong(Checked(pixConvertTo1(pix, pale)).get(), cell, reach);
    for (const VObj::CRect& piece : FindShapes(lines.get())) {
        Clear(pix, Widened(piece, 2, 2));
    }
    const VObj::CArray<VObj::CRect> shapes = FindShapes(Checked(pixConvertTo1(pix, pale)).get());
    for (const VObj::CRect& shape : shapes) {
        const int32_t beside = std::min(shape.left - cell.left, cell.right - shape.right);
        const int32_t above = std::min(shape.top - cell.top, cell.bottom - shape.bottom);
        const bool isPiece = above <= border / 2 && Height(shape) <= edge && !IsPoint(shape, shapes);
        if (isPiece || isAlong(Height(shape), Width(shape), Height(cell), beside, above) ||
            isAlong(Width(shape), Height(shape), Width(cell), above, beside)) {
            ClearLine(pix, shape);
        } else if (IsEdgeOfGround(shape, cell, shapes)) {
            Clear(pix, Widened(shape, border, border));  // with its grain
        }
    }
}

/// The lines to write on in a cell: they begin right behind a word that stands as low, and not at the cell's edge.
VObj::CArray<VObj::CRect> FindBlanks(PIX* ink, const VObj::CRect& cell) {
    VObj::CArray<VObj::CRect> blanks = FindShapes(ink);
    const VObj::CArray<VObj::CRect> shapes = blanks;
    std::erase_if(blanks, [&](const VObj::CRect& line) {
        const auto standsBefore = [&](const VObj::CRect& letter) {
            const int32_t height = Height(letter);
            return height > border && height * 4 > Height(cell) && letter.right <= line.left + 2 &&
                   line.left - letter.right < height && std::abs(line.top - letter.bottom) * 3 < height;
        };
        return Width(line) < 20 * Height(line) || Width(line) * 4 < Width(cell) ||
               line.top < (cell.top + cell.bottom) / 2 || std::ranges::none_of(shapes, standsBefore);
    });
    return blanks;
}

/// Takes away lines that cross, as those of a table: the engine takes them for a picture, with all that they surround.
void ClearGrid(PIX* pix) {
    const CPix ink = Checked(pixConvertTo1(pix, 128));
    VObj::CArray<VObj::CRect> shapes = FindShapes(ink.get());
    if (shapes.size() < 3) {
        return;  // perhaps one large letter
    }
    const auto middle = shapes.begin() + std::ssize(shapes) / 2;
    std::ranges::nth_element(shapes, middle, {}, Height);
    const int32_t letter = std::max(Height(*middle), 10);
    // The strokes of a headline are shorter.
    const CPix grid = FindBricks(ink.get(), std::max(letter * 4, pixGetWidth(pix) / 3), 1);
    const CPix upright = FindBricks(ink.get(), 1, std::max(letter * 3, pixGetHeight(pix) / 3));
    // A line to write on has nothing to do with the stems of the letters before it.
    const CPix crossings = Checked(pixDilateBrick(nullptr, grid.get(), 5, 5));
    pixAnd(crossings.get(), crossings.get(), upright.get());
    if (GetBlackShare(crossings.get()) > 0) {
        pixOr(grid.get(), grid.get(), upright.get());
        ClearMasked(pix, Checked(pixDilateBrick(nullptr, grid.get(), 3, 3)).get());
    }
}

/// Takes away specks on free paper, as a shade of a black-and-white scan leaves them: the engine would read them, or
/// nothing at all. Close to a letter they may be points, and in one row dots that lead to the next text.
void ClearSpecks(PIX* pix) {
    const CPix specks = Checked(pixConvertTo1(pix, pale));
    constexpr int32_t leastLetter = 8;
    const int32_t letter = MeasureUsualLetters(FindShapes(specks.get()), leastLetter);
    const int32_t largest = letter / 5;
    if (largest < 2) {
        return;
    }
    const CPix close =
        Checked(pixSelectBySize(specks.get(), largest, largest, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GT, nullptr));
    pixDilateBrick(close.get(), close.get(), 2 * letter + 1, letter + 1);
    pixSubtract(specks.get(), specks.get(), close.get());
    const VObj::CRect place = FindInked(specks.get(), BoundsOf(specks.get()));
    const bool areInRow = Width(place) > 2 * letter && Height(place) * 2 < letter;
    if (!place.IsEmpty() && !areInRow) {
        pixDilateBrick(specks.get(), specks.get(), 3, 3);
        ClearMasked(pix, specks.get());
    }
}

}  // namespace

CCoveredPage CoverAllBut(const VObj::CArray<VObj::CRect>& lines, PIX* page) {
    const auto withMargin = [&](const VObj::CRect& line) {
        return Common(Widened(line, border, std::clamp(Height(line) / 3, 6, 16)), BoundsOf(page));
    };
    VObj::COptional<VObj::CRect> part;
    for (const VObj::CRect& line : lines) {
        if (const VObj::CRect rect = withMargin(line); !rect.IsEmpty()) {
            part = part ? Joined(*part, rect) : rect;
        }
    }
    if (!part) {
        return {};
    }
    part = Widened(*part, border, border);
    CCoveredPage covered{Checked(pixCreate(Width(*part), Height(*part), pixGetDepth(page))), *part};
    pixSetBlackOrWhite(covered.pix.get(), L_SET_WHITE);
    VObj::CArray<VObj::CRect> own;
    for (const VObj::CRect& line : lines) {
        if (const VObj::CRect rect = withMargin(line); !rect.IsEmpty()) {
            pixRasterop(covered.pix.get(), rect.left - part->left, rect.top - part->top, Width(rect), Height(rect),
                        PIX_SRC, page, rect.left, rect.top);
            own.push_back(Moved(line, -part->left, -part->top));
        }
    }
    ClearMargins(covered.pix.get(), own);
    ClearGrid(covered.pix.get());
    PartTouchingLines(covered.pix.get());
    return covered;
}

CCoveredPage CutOutCell(const VObj::CRect& cell, PIX* page, int32_t resolution) {
    if (Common(cell, BoundsOf(page)).IsEmpty()) {
        return {};
    }
    const int32_t furthest = std::max(resolution / 40, 1);
    const int32_t margin = std::max(border, furthest);
    const VObj::CRect part = Widened(cell, margin, margin);
    CPix pix = Checked(pixCreate(Width(part), Height(part), pixGetDepth(page)));
    pixSetBlackOrWhite(pix.get(), L_SET_WHITE);
    pixRasterop(pix.get(), 0, 0, Width(part), Height(part), PIX_SRC, page, part.left, part.top);
    CPix ink = Checked(pixConvertTo1(pix.get(), pale));
    const VObj::CRect own = Widened(BoundsOf(pix.get()), -margin, -margin);
    VObj::CArray<VObj::CRect> blanks = FindBlanks(ink.get(), own);
    const VObj::CRect inside = Widened(own, -furthest, -furthest);
    if (const CPix free = Cut(ink.get(), inside)) {
        if (const VObj::COptional<VObj::CRect> bar = FindLoneBar(free.get(), resolution)) {
            blanks.push_back(Widened(Moved(*bar, inside.left, inside.top), 2, 2));
        }
    }
    constexpr int32_t sides = 4;
    for (int32_t i = 0; i < sides; ++i) {
        ClearUpperSide(pix.get(), ink.get(), margin, furthest, resolution / 4);
        pix = Checked(pixRotateOrth(pix.get(), 1));
        ink = Checked(pixRotateOrth(ink.get(), 1));
    }
    ClearLines(pix.get(), own);
    ClearGrid(pix.get());
    ClearSpecks(pix.get());
    for (const VObj::CRect& blank : blanks) {
        pixRasterop(pix.get(), blank.left, blank.top, Width(blank), Height(blank), PIX_SRC, page,
                    part.left + blank.left, part.top + blank.top);
    }
    return {std::move(pix), part};
}

CCoveredPage CutToInk(const CCoveredPage& page, int32_t margin) {
    const CPix ink = Checked(pixConvertTo1(page.pix.get(), 128));
    const VObj::CRect place = Common(Widened(FrameOf(FindShapes(ink.get())), margin, margin), BoundsOf(page.pix.get()));
    return {Checked(Cut(page.pix.get(), place).release()), Moved(place, page.part.left, page.part.top)};
}

}  // namespace Recognition
