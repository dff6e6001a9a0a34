#include "Recognition/Texts/ShiftedMarks.h"

#include "Recognition/Page/Shapes.h"
#include "Text/LineLooks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

namespace {

using CShapes = VObj::CArray<VObj::CRect>;

/// The line that a small shape stands in.
struct CLineBeside {
    /// All of it, from left to right, and what reaches above and below it.
    CShapes shapes;
    CShapes around;
    int32_t baseline = 0;
    /// How high its capitals are.
    int32_t capital = 0;

    double GetRise(const VObj::CRect& shape) const { return (baseline - shape.bottom) / double(capital); }
    double GetHeight(const VObj::CRect& shape) const { return Height(shape) / double(capital); }
};

/// The shapes of the page are sorted from left to right.
CLineBeside FindLineBeside(const VObj::CRect& mark, bool isRaised, const CShapes& shapes) {
    const int32_t height = Height(mark);
    const int32_t reach = 14 * height;
    const VObj::CInterval middle{mark.top + height / (isRaised ? 2 : 4), mark.bottom + (isRaised ? height / 2 : 0)};
    CLineBeside line;
    for (auto shape = std::ranges::lower_bound(shapes, mark.left - reach, {}, &VObj::CRect::left);
         shape != shapes.end() && shape->left < mark.right + reach; ++shape) {
        if (shape->top < mark.bottom + height && shape->bottom > mark.top - height && Height(*shape) < 4 * height) {
            line.around.push_back(*shape);
            if (shape->top < middle.end && shape->bottom > middle.begin) {
                line.shapes.push_back(*shape);
            }
        }
    }
    VObj::CArray<int32_t> bottoms;
    for (const VObj::CRect& shape : line.shapes) {
        if (Height(shape) * 10 > height * 7 && Width(shape) < 6 * height) {
            bottoms.push_back(shape.bottom);
        }
    }
    if (!bottoms.empty()) {
        line.baseline = TextLayout::MedianOf(std::move(bottoms));
        VObj::CArray<int32_t> heights;
        for (const VObj::CRect& shape : line.shapes) {
            if (Height(shape) * 10 > height * 7) {
                heights.push_back(std::min(Height(shape), line.baseline - shape.top));
            }
        }
        const auto tall = heights.begin() + std::ssize(heights) * 9 / 10;
        std::ranges::nth_element(heights, tall);
        line.capital = *tall;
        // A letter that is as high and reaches below the line is a small one, as all around it are then.
        if (isRaised && std::ranges::any_of(line.shapes, [&](const VObj::CRect& shape) {
                return (shape.bottom - line.baseline) * 5 > line.capital && Width(shape) * 3 > Height(shape) &&
                       std::abs(line.baseline - shape.top - line.capital) * 8 < line.capital;
            })) {
            line.capital = line.capital * 7 / 5;
        }
    }
    return line;
}

/// As "#" and "$" may be.
bool IsTallMark(const VObj::CRect& shape, const CLineBeside& line) {
    const double height = line.GetHeight(shape);
    const double rise = line.GetRise(shape);
    return height < 1 && rise > 0.28 && height + rise > 1.2;
}

/// Whether a shape may be of a mark, or a piece of one.
bool IsAbove(const VObj::CRect& shape, const CLineBeside& line) {
    return (line.GetRise(shape) > 0.2 && line.GetHeight(shape) < 0.8) || IsTallMark(shape, line);
}
bool IsBelow(const VObj::CRect& shape, const CLineBeside& line) {
    return line.GetRise(shape) < -0.05 && line.GetHeight(shape) + line.GetRise(shape) < 0.62;
}

/// Whether nothing stands right below a raised shape or above a lowered one, as the stroke of a "%" does, or the rest
/// of a letter that fell into pieces.
bool HasColumnForItself(const VObj::CRect& shape, bool isRaised, const CLineBeside& line) {
    return std::ranges::none_of(line.around, [&](const VObj::CRect& other) {
        const int32_t common = std::min(shape.right, other.right) - std::max(shape.left, other.left);
        const bool isOfLine =
            isRaised ? other.top < line.baseline && other.bottom > shape.top && !IsAbove(other, line)
                     : other.top < shape.bottom && other.bottom > line.baseline - line.capital && !IsBelow(other, line);
        return isOfLine && common * 4 > Width(shape) && Height(other) * 9 > line.capital && !shape.IncludesRect(other);
    });
}

/// Quotation marks and apostrophes are smaller, or higher above the line.
bool IsShifted(const VObj::CRect& shape, bool isRaised, const CLineBeside& line) {
    const auto isSpeck = [&](const VObj::CRect& other) { return line.GetHeight(other) < 0.3; };
    if (line.capital < 12 || std::ranges::count_if(line.shapes, isSpeck) * 2 > std::ssize(line.shapes)) {
        return false;
    }
    const double height = line.GetHeight(shape);
    const double rise = line.GetRise(shape);
    const double top = height + rise;
    const double highest = height < 0.68 ? 0.62 : 0.45;  // of lowered ones; small letters that reach below are higher
    const bool isWide = Width(shape) * 5 > Height(shape) * 4 && height > 0.37 && rise < 0.65;
    const bool isTall = isRaised && IsTallMark(shape, line);
    return (height > 0.48 || isWide) && (height < (isRaised ? 0.8 : 0.86) || isTall) &&
           Width(shape) < 2 * Height(shape) &&
           (isRaised ? (rise > 0.33 || isTall) && rise < 0.95
                     : rise < -0.1 && rise > -0.5 && top > 0.25 && top < highest) &&
           HasColumnForItself(shape, isRaised, line);
}

/// Of the mark that a shape belongs to. Thin strokes may fall into pieces.
VObj::CRect FindMark(VObj::CRect mark, bool isRaised, const CLineBeside& line) {
    for (std::size_t before = 0, joined = 1; joined != before;) {
        before = joined;
        joined = 1;
        for (const VObj::CRect& shape : line.shapes) {
            const bool isAlike = isRaised ? IsAbove(shape, line) : IsBelow(shape, line);
            const double height = line.GetHeight(shape);
            const bool isComma = isRaised && shape.left >= mark.right && shape.bottom > mark.bottom;
            const int32_t close = !isRaised                 ? line.capital / 4  // letters may stand between two
                                  : height > 0.45           ? line.capital * 2 / 3
                                  : height > 0.3 || isComma ? line.capital * 2 / 5
                                                            : 1;
            if (isAlike && shape.left < mark.right + close && shape.right > mark.left - close &&
                HasColumnForItself(shape, isRaised, line)) {
                mark = Joined(mark, shape);
                ++joined;
            }
        }
    }
    return mark;
}

/// Whether letters beside a mark stand at another height: those of another column all seem to be shifted. Lowered ones
/// may stand around a single letter.
bool StandsApart(const VObj::CRect& mark, bool isRaised, const CLineBeside& line) {
    const int32_t near = isRaised ? line.capital : line.capital / 2;
    return std::ranges::none_of(line.shapes, [&](const VObj::CRect& shape) {
        const int32_t room = std::max(shape.left - mark.right, mark.left - shape.right);
        const bool isBracket = Width(shape) * 3 < Height(shape);
        const int32_t distance = std::abs(shape.bottom - mark.bottom);
        const bool isOnLine = !isRaised && std::abs(shape.bottom - line.baseline) < distance;
        return !isBracket && !isOnLine && line.GetHeight(shape) > 0.35 && room >= 0 && room < near &&
               distance * 5 < line.capital;
    });
}

/// What may be a mark, by where it stands.
struct CCandidate {
    VObj::CRect rect;
    /// How much paper there is beside it.
    int32_t room = 0;
    bool beginsLine = false;
    bool isInWord = false;
    int32_t baseline = 0;
};

/// It stands behind a word that it ends, or apart before the first one of its line. Lowered ones may stand in a word.
VObj::COptional<CCandidate> FindCandidate(const VObj::CRect& shape, bool isRaised, const CShapes& shapes) {
    const CLineBeside line = FindLineBeside(shape, isRaised, shapes);
    if (!IsShifted(shape, isRaised, line)) {
        return std::nullopt;
    }
    const VObj::CRect rect = FindMark(shape, isRaised, line);
    int32_t before = INT32_MAX;
    int32_t behind = INT32_MAX;
    for (const VObj::CRect& other : line.shapes) {
        const double height = line.GetHeight(other);
        // The lower ring of a "%" is as high as the upper one.
        const bool isLow = height < 0.5 && line.GetRise(other) < 0.1 && Height(other) * 10 < Height(rect) * 7;
        const bool isPunctuation = isLow || Width(other) * 3 < Height(other);
        if (height > 0.1 && other.left < rect.left) {
            before = std::min(before, rect.left - other.right);
        } else if (height > 0.1 && other.right > rect.right && !isPunctuation) {
            behind = std::min(behind, other.left - rect.right);
        }
    }
    const bool beginsLine = before > 3 * line.capital / 2 && behind < 5 * line.capital / 2;
    const bool endsWord = before >= 0 && before < line.capital && behind > line.capital / 4;
    const bool isInWord = !isRaised && before >= 0 && before < line.capital / 4 && behind <= line.capital / 4;
    const bool isSmall =
        Width(rect) < 3 * line.capital && (line.GetHeight(rect) < (isRaised ? 0.8 : 0.86) || IsTallMark(rect, line));
    return (beginsLine || endsWord || isInWord) && isSmall && StandsApart(rect, isRaised, line)
               ? VObj::COptional<CCandidate>(
                     {rect, std::min({before, behind, line.capital / 2}), beginsLine, isInWord, line.baseline})
               : std::nullopt;
}

/// Thin figures may have fallen into pieces, which hang together on the pale ink. Answers the frames of such pieces.
CShapes FindBroken(const CShapes& paleShapes, const CShapes& shapes) {
    constexpr std::size_t most = 4;
    CShapes whole;
    for (const VObj::CRect& joined : paleShapes) {
        CShapes pieces;
        for (auto piece = std::ranges::lower_bound(shapes, joined.left, {}, &VObj::CRect::left);
             piece != shapes.end() && piece->left < joined.right && pieces.size() <= most; ++piece) {
            if (joined.IncludesRect(*piece)) {
                pieces.push_back(*piece);
            }
        }
        if (pieces.size() > 1 && pieces.size() <= most) {
            whole.push_back(FrameOf(pieces));
        }
    }
    return whole;
}

/// Of a "2" in worn print, only the bow and the foot may be left. Answers the frames of such pairs. The shapes are
/// sorted from left to right.
CShapes FindBowsWithFeet(const CShapes& shapes) {
    CShapes whole;
    for (const VObj::CRect& bow : shapes) {
        const int32_t height = Height(bow);
        if (Width(bow) > 2 * height || height > 2 * Width(bow)) {
            continue;
        }
        const int32_t uneven = Width(bow) / 4;
        for (auto foot = std::ranges::lower_bound(shapes, bow.left - uneven, {}, &VObj::CRect::left);
             foot != shapes.end() && foot->left <= bow.left + uneven; ++foot) {
            if (foot->top > bow.bottom && foot->top - bow.bottom < height && 3 * Height(*foot) < 2 * height &&
                std::abs(foot->right - bow.right) <= uneven) {
                whole.push_back(Joined(bow, *foot));
            }
        }
    }
    return whole;
}

/// Whether a mark is the upper or lower part of a thin figure, as wide as the whole one, which pale ink holds together.
bool IsPart(const VObj::CRect& mark, const CShapes& paleShapes) {
    return std::ranges::any_of(paleShapes, [&](const VObj::CRect& whole) {
        return whole.IncludesRect(mark) && Width(whole) * 5 < Width(mark) * 6 && Height(whole) * 3 > Height(mark) * 4;
    });
}

/// Of its pale edges, all is taken that is closer to a sign than to others.
VObj::CRect FindWhole(const VObj::CRect& sign, int32_t room, PIX* pale) {
    return FindInked(pale, Widened(sign, std::max(room, 0) / 2, 2));
}

/// A mark with its pale figures, which would look like letters of their own without the others. It stays as high as it
/// is, by which raised ones are told.
VObj::CRect JoinPale(const CCandidate& mark, const CShapes& paleShapes, PIX* pale) {
    const VObj::CRect place = FindWhole(mark.rect, mark.room, pale);
    VObj::CRect whole = mark.rect;
    for (const VObj::CRect& shape : paleShapes) {
        if (CoversMost(place, shape)) {
            whole.left = std::min(whole.left, std::max(shape.left, place.left));
            whole.right = std::max(whole.right, std::min(shape.right, place.right));
        }
    }
    return whole;
}

/// One for each column of ink in a mark.
VObj::CArray<CCandidate> Divide(const CCandidate& mark, const CShapes& shapes) {
    VObj::CArray<CCandidate> parts;
    for (const VObj::CRect& shape : shapes) {
        if (!mark.rect.IncludesRect(shape)) {
            continue;
        }
        if (!parts.empty() && shape.left < parts.back().rect.right) {
            parts.back().rect = Joined(parts.back().rect, shape);
        } else {
            parts.push_back({shape, 0, mark.beginsLine});
        }
    }
    return parts;
}

/// The number in a mark as "[12]", whose brackets are thin and higher than all between them.
VObj::COptional<CCandidate> FindInBrackets(const VObj::CArray<CCandidate>& parts) {
    constexpr std::size_t fewest = 3;
    if (parts.size() < fewest) {
        return std::nullopt;
    }
    CCandidate number = parts[1];
    for (std::size_t i = 2; i + 1 < parts.size(); ++i) {
        number.rect = Joined(number.rect, parts[i].rect);
    }
    const auto isBracket = [&](const CCandidate& part) {
        return Width(part.rect) * 2 < Height(part.rect) && part.rect.top < number.rect.top &&
               part.rect.bottom > number.rect.bottom && Height(part.rect) * 8 > Height(number.rect) * 9;
    };
    return isBracket(parts.front()) && isBracket(parts.back()) ? VObj::COptional<CCandidate>(number) : std::nullopt;
}

/// Several signs that the network can't tell together, it may tell one by one, and "11" it may take for one figure.
VObj::CUnicodeString Read(const CCandidate& mark, const CShapes& shapes, PIX* page, PIX* pale, const CReadMark& read) {
    const VObj::CArray<CCandidate> parts = Divide(mark, shapes);
    if (const VObj::COptional<CCandidate> number = FindInBrackets(parts)) {
        const VObj::CUnicodeString inner = read(DrawAlone(number->rect, 0, page, pale).get());
        if (!inner.empty() && std::ranges::all_of(inner, TextLayout::IsDigit)) {
            return u'[' + inner + u']';
        }
    }
    VObj::CUnicodeString text = read(DrawAlone(mark.rect, mark.room, page, pale).get());
    if (text.size() >= parts.size()) {
        return text;
    }
    VObj::CUnicodeString single;
    for (const CCandidate& part : parts) {
        const VObj::CUnicodeString own = read(DrawAlone(part.rect, part.room, page, pale).get());
        const bool isSign = !own.empty() && std::ranges::none_of(own, TextLayout::IsDigit) &&
                            std::ranges::none_of(own, TextLayout::IsLetter);
        if (!isSign && (own.empty() || own != text)) {
            return text;  // a figure that fell into pieces
        }
        single += own;
    }
    return single;
}

/// Letters that fell into pieces may look like other ones.
bool IsUsual(VObj::CUnicodeStringView text, bool isRaised, bool beginsLine) {
    if (text.size() > 2 && text.front() == u'[') {
        return isRaised;
    }
    constexpr VObj::CUnicodeStringView signs = u"*+#$\u00A7\u2020\u2021";
    const auto isOfNumber = [](char16_t unit) { return TextLayout::IsDigit(unit) || unit == u','; };
    const auto isSign = [&](char16_t unit) { return signs.find(unit) != signs.npos; };
    const auto isLetter = [&](char16_t unit) {
        return isRaised ? TextLayout::IsSmallLetter(unit) : TextLayout::IsLetter(unit);
    };
    return !text.empty() && TextLayout::IsDigit(text[0])
               ? std::ranges::all_of(text, isOfNumber)
               : (isRaised && std::ranges::all_of(text, isSign)) ||
                     (!beginsLine && text.size() < 3 && std::ranges::all_of(text, isLetter));
}

/// The strokes of a \u201D may touch each other at their tops, and then look like a "9" or a "6", which have one foot.
bool IsQuotationMark(PIX* page, const VObj::CRect& mark) {
    constexpr int32_t dark = 128;
    const CPix foot = Cut(page, {mark.left, mark.bottom - std::max(Height(mark) / 3, 1), mark.right, mark.bottom});
    CShapes strokes = FindShapes(Checked(pixConvertTo1(foot.get(), dark)).get());
    std::erase_if(strokes, [](const VObj::CRect& stroke) { return Area(stroke) < 4; });
    return strokes.size() == 2 && std::ranges::all_of(strokes, [&](const VObj::CRect& stroke) {
               return Width(stroke) * 2 < Width(mark) && Height(stroke) * 6 > Height(mark);
           });
}

/// Large ones look like a lowered "y", "7" or "9", but are filled. Slanted ones have no stroke at the top, as a "7"
/// does.
bool IsComma(VObj::CUnicodeStringView text, PIX* ink, const VObj::CRect& mark) {
    const float share = GetBlackShare(Cut(ink, mark).get());
    const VObj::CRect top = FindInked(ink, {mark.left, mark.top, mark.right, mark.top + std::max(Height(mark) / 5, 1)});
    return (text == u"y" && share > 0.5f) || ((text == u"7" || text == u"9") && share > 0.7f) ||
           (text == u"7" && Width(top) * 4 < Width(mark) * 3);
}

/// Where the minus of a power begins, as in "10-6": it is as thin as a speck, but close before the figure, at half its
/// height, or touches it.
VObj::COptional<int32_t> FindMinus(const VObj::CRect& figures, std::size_t count, const CShapes& shapes, PIX* ink) {
    const int32_t height = Height(figures);
    const auto isMinus = [&](const VObj::CRect& shape) {
        return Width(shape) > 2 * Height(shape) && Width(shape) * 3 > height && Width(shape) * 3 < 4 * height &&
               std::abs(MiddleOf(shape).y - MiddleOf(figures).y) * 4 < height;
    };
    const VObj::CRect begin{figures.left, figures.top, figures.left + height / 2, figures.bottom};
    if (Width(figures) > static_cast<int32_t>(count) * height && isMinus(FindInked(ink, begin))) {
        return figures.left;
    }
    for (auto shape = std::ranges::lower_bound(shapes, figures.left - 2 * height, {}, &VObj::CRect::left);
         shape != shapes.end() && shape->left < figures.left; ++shape) {
        if (isMinus(*shape) && std::abs(figures.left - shape->right) * 3 < height) {
            return shape->left;
        }
    }
    return std::nullopt;
}

}  // namespace

CPix DrawAlone(const VObj::CRect& sign, int32_t room, PIX* page, PIX* pale) {
    constexpr int32_t height = 24;
    constexpr int32_t above = 6;
    constexpr int32_t beside = 12;
    const CPix own = Cut(page, FindWhole(sign, room, pale));
    const int32_t width = std::max(pixGetWidth(own.get()) * height / pixGetHeight(own.get()), 1);
    const CPix scaled = Checked(pixScaleGeneral(own.get(), static_cast<float>(width) / pixGetWidth(own.get()),
                                                static_cast<float>(height) / pixGetHeight(own.get()), 0, 0));
    CPix line = Checked(pixCreate(width + 2 * beside, height + 2 * above, 8));
    pixSetBlackOrWhite(line.get(), L_SET_WHITE);
    pixRasterop(line.get(), beside, above, width, height, PIX_SRC, scaled.get(), 0, 0);
    return line;
}

VObj::CArray<CShiftedMark> FindShiftedMarks(PIX* page, PIX* pale, VObj::CArray<VObj::CRect> shapes, int32_t resolution,
                                            const CReadMark& read) {
    constexpr std::size_t most = 8'000;     // more are a pattern
    const int32_t least = resolution / 40;  // smaller ones are dirt
    std::erase_if(shapes, [=](const VObj::CRect& shape) { return Area(shape) < 4 || Height(shape) > resolution; });
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    VObj::CArray<CShiftedMark> marks;
    if (shapes.size() > most) {
        return marks;
    }
    VObj::CArray<VObj::CRect> possible = shapes;
    const CShapes paleShapes = FindShapes(pale);
    std::ranges::move(FindBroken(paleShapes, shapes), std::back_inserter(possible));
    std::ranges::move(FindBowsWithFeet(shapes), std::back_inserter(possible));
    for (const VObj::CRect& shape : possible) {
        const auto isKnown = [&](const CShiftedMark& mark) { return CoversMost(mark.rect, shape); };
        for (const bool isRaised : {true, false}) {
            const VObj::COptional<CCandidate> found = Height(shape) >= least && std::ranges::none_of(marks, isKnown)
                                                          ? FindCandidate(shape, isRaised, shapes)
                                                          : std::nullopt;
            VObj::CUnicodeString text = found && !IsPart(found->rect, paleShapes)
                                            ? Read(*found, shapes, page, pale, read)
                                            : VObj::CUnicodeString();
            if (!text.empty() && IsUsual(text, isRaised, found->beginsLine) &&
                (!found->isInWord || TextLayout::IsDigit(text[0])) && (isRaised || !IsComma(text, pale, shape)) &&
                !((text == u"6" || text == u"9") && isRaised && IsQuotationMark(page, found->rect))) {
                VObj::CRect rect = JoinPale(*found, paleShapes, pale);
                const VObj::COptional<int32_t> minus = isRaised && !found->beginsLine && TextLayout::IsDigit(text[0])
                                                           ? FindMinus(rect, text.size(), shapes, pale)
                                                           : std::nullopt;
                if (minus) {
                    rect.left = *minus;
                    text.insert(0, 1, u'\u2212');
                }
                marks.push_back({rect, std::move(text), found->beginsLine, false, !isRaised, found->baseline});
            }
        }
    }
    return marks;
}

VObj::CArray<CReadLetter> ReadLoneMarks(PIX* page, VObj::CArray<VObj::CRect> shapes, const CReadMark& read) {
    constexpr std::ptrdiff_t most = 8;
    constexpr int32_t least = 6;  // smaller ones are specks and points
    constexpr int32_t pale = 192;
    if (shapes.empty() || std::ssize(shapes) > most) {
        return {};
    }
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    const VObj::CRect first = shapes.front();
    const int32_t close = Height(first) / 4;
    const CPix ink = Checked(pixConvertTo1(page, pale));
    VObj::CArray<CReadLetter> letters;
    const VObj::CRect all = FrameOf(shapes);  // thin strokes may have fallen into pieces
    const bool isOneSign = shapes.size() == 1 || FindBroken(FindShapes(ink.get()), shapes) == CShapes{all};
    if (isOneSign && Height(all) >= least) {
        const VObj::CUnicodeString text = read(DrawAlone(all, 0, page, ink.get()).get());
        if (text == u"\u2020" || text == u"\u2021") {
            return {MakeSeenLetter(text, all)};
        }
    }
    for (const VObj::CRect& shape : shapes) {
        if (!letters.empty() && shape.top >= first.bottom && Height(shape) * 2 < Height(first)) {
            letters.push_back(MakeSeenLetter(u".", shape));
            continue;
        }
        const bool isInRow = std::abs(shape.top - first.top) <= close && std::abs(shape.bottom - first.bottom) <= close;
        const bool mayBeStar = isInRow && Height(shape) >= least && Width(shape) * 4 > Height(shape) * 3;
        const VObj::CUnicodeString text =
            mayBeStar ? read(DrawAlone(shape, 0, page, ink.get()).get()) : VObj::CUnicodeString();
        if (text.empty() || text.find_first_not_of(u'*') != text.npos) {
            return {};
        }
        VObj::CRect letter = shape;
        letter.bottom += Height(shape);  // they hang from the height of capitals, and are half as high
        std::ranges::move(GetLetters({letter, text}), std::back_inserter(letters));
    }
    return letters;
}

VObj::CArray<CReadLetter> GetLetters(const CShiftedMark& mark) {
    VObj::CArray<CReadLetter> letters;
    const auto count = static_cast<int32_t>(mark.text.size());
    const int32_t width = Width(mark.rect);
    for (int32_t i = 0; i < count; ++i) {
        const VObj::CRect own{mark.rect.left + width * i / count, mark.rect.top,
                              mark.rect.left + width * (i + 1) / count, mark.rect.bottom};
        letters.push_back(MakeSeenLetter({&mark.text[static_cast<std::size_t>(i)], 1}, own));
    }
    return letters;
}

/// Whether a mark stands at the height of a line. A high one may reach down to the next line, too.
static bool IsInLine(const CShiftedMark& mark, int32_t baseline) {
    const int32_t height = Height(mark.rect);
    if (baseline - mark.baseline.value_or(baseline) > height) {
        return false;
    }
    const int32_t above = mark.isLowered ? 0 : mark.isFraction ? height / 2 : 2 * height;
    return mark.rect.top < baseline && mark.rect.bottom + above > baseline;
}

void RestoreMarks(CReadWord& word, const VObj::CArray<CShiftedMark>& marks) {
    for (const CShiftedMark& mark : marks) {
        const int32_t middle = MiddleOf(mark.rect).x;
        if (!mark.beginsLine && IsInLine(mark, word.baseline) && word.rect.left < middle &&
            middle < word.nextBegin.value_or(word.rect.right + 4 * Height(mark.rect))) {
            const auto next = std::ranges::find_if(
                word.letters, [&](const CReadLetter& letter) { return MiddleOf(letter.found.rect).x > middle; });
            const VObj::CArray<CReadLetter> own = GetLetters(mark);
            word.letters.insert(next, own.begin(), own.end());
        }
    }
}

const CShiftedMark* FindMarkBefore(const VObj::CRect& word, int32_t baseline, const VObj::CArray<CShiftedMark>& marks) {
    const auto found = std::ranges::find_if(marks, [&](const CShiftedMark& mark) {
        return mark.beginsLine && IsInLine(mark, baseline) && mark.rect.left < word.left &&
               word.left - mark.rect.right < 6 * Height(mark.rect);
    });
    return found != marks.end() ? &*found : nullptr;
}

}  // namespace Recognition
