#include "OcrExport/Page/DrawnLines.h"

#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/PageColors.h"
#include "OcrExport/Page/SideBySide.h"
#include "OcrExport/Page/Tabs.h"
#include "Text/Colors.h"

#include <cmath>

namespace OcrExport {

namespace {

using Kavari::CBlockColor;
using VObj::CRect;

int32_t Width(const CRect& rect) {
    return rect.right - rect.left;
}
int32_t Height(const CRect& rect) {
    return rect.bottom - rect.top;
}

constexpr int32_t LeastContrast = 24;

/// What one sees when one crosses a line.
struct CCrossing {
    CBlockColor ground;
    CBlockColor color;
    int32_t contrast = 0;
    /// That of all pixels.
    int32_t ink = 0;
    /// How many lines there are, one beside the other.
    int32_t lineCount = 0;
};

CCrossing Cross(const CPageColors& colors, const CRect& line, int32_t at, int32_t reach) {
    const bool isUpright = Height(line) > Width(line);
    const int32_t begin = (isUpright ? line.left : line.top) - reach;
    const int32_t end = (isUpright ? line.right : line.bottom) + reach;
    const auto get = [&](int32_t across) { return isUpright ? colors.Get(across, at) : colors.Get(at, across); };
    CCrossing crossing;
    const CBlockColor first = get(begin);
    const CBlockColor last = get(end - 1);
    crossing.ground = last.Luminance() > first.Luminance() ? last : first;
    CBlockColor other = last.Luminance() > first.Luminance() ? first : last;  // inside a filled box
    other = other.IsLight() ? other : crossing.ground;                        // or a letter
    bool isInLine = false;
    for (int32_t across = begin; across < end; ++across) {
        const CBlockColor seen = get(across);
        const int32_t contrast =
            std::min(TextLayout::GetDistance(seen, crossing.ground), TextLayout::GetDistance(seen, other));
        crossing.lineCount += !isInLine && contrast >= LeastContrast ? 1 : 0;
        isInLine = contrast >= LeastContrast;
        crossing.ink += contrast >= LeastContrast ? contrast : 0;
        if (contrast >= LeastContrast && contrast > crossing.contrast) {
            crossing.contrast = contrast;
            crossing.color = seen;
        }
    }
    return crossing;
}

/// Scans make thin lines wider and pale. So a line is as narrow as its colour can have all of its ink.
void Sharpen(CStroke& stroke, CBlockColor ground) {
    constexpr double thinnest = 10;
    double factor = stroke.width / thinnest;
    const auto channels = [](CBlockColor color) { return std::array{color.Red(), color.Green(), color.Blue()}; };
    std::array<uint8_t, 3> own = channels(stroke.color);
    const std::array<uint8_t, 3> beside = channels(ground);
    for (std::size_t i = 0; i < own.size(); ++i) {
        factor = own[i] < beside[i] ? std::min(factor, double(beside[i]) / (beside[i] - own[i])) : factor;
    }
    if (factor > 1) {
        for (std::size_t i = 0; i < own.size(); ++i) {
            own[i] = static_cast<uint8_t>(std::clamp(std::lround(beside[i] - (beside[i] - own[i]) * factor), 0L, 255L));
        }
        stroke.color = CBlockColor::FromChannels(own[0], own[1], own[2]);
        stroke.width = static_cast<int32_t>(stroke.width / factor);
    }
}

}  // namespace

/// How thick a line is that begins at an edge, goes on downwards, and has the same ground on both sides; else 0.
static int32_t FindThickness(const CPageColors& colors, int32_t x, int32_t edge, int32_t resolution) {
    const int32_t near = resolution / 30;
    const int32_t most = resolution / 8;
    const auto isSame = [&](int32_t depth, int32_t other) {
        return TextLayout::GetDistance(colors.Get(x, edge + depth), colors.Get(x, edge + other)) < LeastContrast;
    };
    if (isSame(-near, near) || !isSame(near / 3, near) || !isSame(near * 2 / 3, near)) {
        return 0;
    }
    int32_t depth = near;
    while (depth < most && isSame(depth, near)) {
        ++depth;
    }
    return isSame(-near, depth + near / 3) && isSame(-near, depth + near) ? depth : 0;
}

int32_t FindFrameThickness(const CPage& page, const CRect& frame) {
    constexpr int32_t count = 16;
    const CPageColors colors(page);
    std::array<int32_t, count> found{};
    for (int32_t i = 0; i < count; ++i) {
        const int32_t x = frame.left + Width(frame) * (2 * i + 1) / (2 * count);
        found[static_cast<std::size_t>(i)] = FindThickness(colors, x, frame.top, page.resolution);
    }
    std::ranges::nth_element(found, found.begin() + count / 2);
    return found[count / 2] * 3 < Height(frame) ? found[count / 2] : 0;
}

CStroke FindFrameStroke(const CPage& page, const CRect& frame) {
    const int32_t height = std::max(page.resolution / 20, FindFrameThickness(page, frame) + page.resolution / 100);
    return FindStroke(page, {frame.left, frame.top, frame.right, frame.top + height});
}

CStroke FindStroke(const CPage& page, const CRect& line) {
    constexpr int32_t count = 32;
    constexpr int32_t darkest = 80;  // black lines are grey on scans
    constexpr int32_t leastTint = 30;
    const CPageColors colors(page);
    const int32_t reach = std::max(page.resolution / 100, 2);
    const bool isUpright = Height(line) > Width(line);
    const int32_t begin = isUpright ? line.top : line.left;
    const int32_t length = std::max(Width(line), Height(line));
    VObj::CArray<CCrossing> crossings;
    for (int32_t i = 0; i < count; ++i) {
        // Not in equal steps, which could be those of dashes.
        const int32_t step = i * i % 23 * length / (23 * count);
        crossings.push_back(Cross(colors, line, begin + length * i / count + step, reach));
    }
    std::erase_if(crossings, [](const CCrossing& crossing) { return crossing.ink == 0; });
    CStroke stroke;
    if (crossings.size() * 4 < count) {
        return stroke;
    }
    const auto middle = crossings.begin() + std::ssize(crossings) / 2;
    std::ranges::nth_element(crossings, middle, {}, &CCrossing::ink);
    const auto isSeen = [&](const CCrossing& crossing) { return crossing.contrast * 2 > middle->contrast; };
    stroke.kind =
        std::ranges::count_if(crossings, isSeen) * 6 < count * 5 ? CStroke::EKind::Dashed : CStroke::EKind::Plain;
    stroke.color = middle->color;
    stroke.width = middle->ink * 1440 / middle->contrast / page.resolution;
    if (middle->lineCount == 2) {
        stroke.kind = CStroke::EKind::Double;
        stroke.width /= 2;
    }
    constexpr int32_t thin = 30;
    if (stroke.width < thin) {
        Sharpen(stroke, middle->ground);
    }
    if (TextLayout::GetDistance(stroke.color, Kavari::BlackColor) < darkest &&
        TextLayout::GetTint(stroke.color) < leastTint) {
        stroke.color = Kavari::BlackColor;
    }
    return stroke;
}

/// Whether the ground on one side of the line has its colour, and that on the other side has not.
static bool IsGroundEdge(const CPageColors& colors, const CRect& line, int32_t at, int32_t reach) {
    const bool isUpright = Height(line) > Width(line);
    const int32_t begin = isUpright ? line.left : line.top;
    const int32_t end = isUpright ? line.right : line.bottom;
    const auto get = [&](int32_t across) { return isUpright ? colors.Get(across, at) : colors.Get(at, across); };
    const CBlockColor own = get((begin + end) / 2);
    int32_t before = 0;
    int32_t behind = 0;
    for (int32_t i = 1; i <= reach; ++i) {  // all of it: a second line may follow the first
        before = std::max(before, TextLayout::GetDistance(own, get(begin - i)));
        behind = std::max(behind, TextLayout::GetDistance(own, get(end - 1 + i)));
    }
    return std::max(before, behind) >= LeastContrast && std::min(before, behind) * 4 < std::max(before, behind);
}

void RemoveGroundEdges(CPage& page) {
    constexpr int32_t count = 24;
    const CPageColors colors(page);
    std::erase_if(page.blocks, [&](const CBlock& block) {
        const CRect& line = block.rect;
        const int32_t begin = Height(line) > Width(line) ? line.top : line.left;
        const int32_t length = std::max(Width(line), Height(line));
        int32_t found = 0;
        for (int32_t i = 0; block.content == EContent::Separator && i < count; ++i) {
            const int32_t at = begin + length * (2 * i + 1) / (2 * count);
            found += IsGroundEdge(colors, line, at, page.resolution / 25) ? 1 : 0;
        }
        return found * 3 > count * 2;
    });
}

void Underline(const VObj::CInterval& part, CParagraph& paragraph) {
    if (paragraph.lines.size() != 1 || paragraph.GetText() != paragraph.lines.front().text) {
        return;
    }
    VObj::CArray<CRun> runs;
    int32_t begin = 0;
    for (const CRun& run : paragraph.runs) {
        const auto length = static_cast<int32_t>(run.text.size());
        const int32_t from = std::clamp(part.begin - begin, 0, length);
        const int32_t to = std::clamp(part.end - begin, from, length);
        if (run.change != EChange::None || (from < to && run.params.isUnderlined)) {
            return;
        }
        const auto add = [&](int32_t first, int32_t last, bool isUnderlined) {
            if (first < last) {
                CRun& own = runs.emplace_back(run);
                own.text = run.text.substr(static_cast<std::size_t>(first), static_cast<std::size_t>(last - first));
                own.params.isUnderlined = isUnderlined;
            }
        };
        add(0, from, run.params.isUnderlined);
        add(from, to, true);
        add(to, length, run.params.isUnderlined);
        begin += length;
    }
    paragraph.runs = std::move(runs);
}

namespace {

CWord MakeBlank(const CRect& line, std::size_t place) {
    CWord blank;
    blank.begin = blank.end = static_cast<int32_t>(place);
    blank.rect = line;
    blank.baseline = line.top;
    return blank;
}

/// Whether a drawn line is as high as the letters of a text stand.
bool IsOnLine(const CRect& drawn, const CLine& line) {
    const int32_t height = Height(line.rect);
    const int32_t depth = drawn.top - line.words.front().baseline;
    return depth >= -height / 4 && depth < height / 2;
}

/// Whether something could be filled in there: no line that underlines a word, or the names of a table's columns.
bool IsBlank(const CBlock& drawn, const CPage& page) {
    if (!drawn.IsLevelLine()) {
        return false;
    }
    bool isBelowWord = false;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        const auto isAbove = [&, height = Height(line.rect)](const CWord& word) {
            const int32_t common =
                std::min(word.rect.right, drawn.rect.right) - std::max(word.rect.left, drawn.rect.left);
            return word.begin < word.end && common > height / 2;
        };
        isBelowWord = isBelowWord || (IsOnLine(drawn.rect, line) && std::ranges::any_of(line.words, isAbove));
    });
    return !isBelowWord;
}

/// Whether the line is a text's own underscores or dots, seen on the page's picture.
bool IsTyped(const CRect& drawn, const CPage& page) {
    bool isTyped = false;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
        const auto isSame = [&](const CWord& word) {
            const VObj::CUnicodeStringView text = line.GetText(word);
            const int32_t common = std::min(word.rect.right, drawn.right) - std::max(word.rect.left, drawn.left);
            return !text.empty() && text.find_first_not_of(u"_.\u2026") == text.npos && common * 10 > Width(drawn) * 9;
        };
        isTyped = isTyped || (IsOnLine(drawn, line) && std::ranges::any_of(line.words, isSame));
    });
    return isTyped;
}

/// Whether the place to fill in stands beside the words of a text, or between them.
bool IsBesideWords(const CRect& blank, const CLine& line) {
    const int32_t near = 2 * Height(line.rect);
    return IsOnLine(blank, line) && blank.left < line.rect.right + near && blank.right > line.rect.left - near;
}

/// Whether the line became a part of a text.
bool PutIntoText(const CRect& blank, CPage& page) {
    for (CBlock& block : page.blocks) {
        for (CParagraph& paragraph : block.paragraphs) {
            if (paragraph.lines.empty() || !IsBesideWords(blank, paragraph.lines.back())) {
                continue;
            }
            CLine& line = paragraph.lines.back();
            const auto next =
                std::ranges::find_if(line.words, [&](const CWord& word) { return word.rect.left > blank.left; });
            const std::size_t place =
                next != line.words.end() ? static_cast<std::size_t>(next->begin) : line.text.size();
            if (!CanHaveBlank(paragraph, place)) {
                continue;
            }
            const int32_t baseline = line.words.front().baseline;
            line.words.insert(next, MakeBlank(blank, place))->baseline = baseline;
            Unite(line.rect, blank);
            Unite(block.rect, blank);
            return true;
        }
    }
    return false;
}

/// What somebody has written on a line, as a part of a text's words.
struct CFilledIn {
    std::size_t block = 0;
    std::size_t paragraph = 0;
    /// From the first word to the one behind the last.
    std::size_t begin = 0;
    std::size_t end = 0;
};

/// Whether a text stands in a place, but for that of one block.
bool HasOtherText(std::span<const CBlock> blocks, const CBlock& own, const CRect& place) {
    bool isTaken = false;
    ForEachLine(blocks, [&](const CLine& line, const CBlock& block) {
        isTaken = isTaken || (&block != &own && Touches(line.rect, place));
    });
    return isTaken;
}

/// The words of a line of text that stand on a drawn one which is longer, behind others that say what they are.
VObj::COptional<std::pair<std::size_t, std::size_t>> FindValue(const CRect& drawn, const CLine& line, const CBlock& own,
                                                               std::span<const CBlock> blocks) {
    const int32_t height = Height(line.rect);
    const auto isBefore = [&](const CWord& word) { return word.rect.right <= drawn.left + height / 4; };
    const auto isAbove = [&](const CWord& word) { return word.rect.left < drawn.right; };
    const auto first = std::ranges::find_if_not(line.words, isBefore);
    const auto last = std::find_if_not(first, line.words.end(), isAbove);
    if (!IsOnLine(drawn, line) || first == last || first->rect.left < drawn.left - height / 4 ||
        std::prev(last)->rect.right > drawn.right + height / 4 ||
        drawn.right - std::prev(last)->rect.right + first->rect.left - drawn.left < height) {
        return std::nullopt;
    }
    const int32_t middle = (line.rect.top + line.rect.bottom) / 2;
    const CRect before{drawn.left - 2 * height, middle, drawn.left, middle + 1};
    const CRect above{drawn.left + height / 4, middle, drawn.right, middle + 1};
    const bool hasName = first != line.words.begin() || HasOtherText(blocks, own, before);
    return hasName && !HasOtherText(blocks, own, above)
               ? VObj::COptional(std::pair(static_cast<std::size_t>(first - line.words.begin()),
                                           static_cast<std::size_t>(last - line.words.begin())))
               : std::nullopt;
}

VObj::COptional<CFilledIn> FindFilledIn(const CRect& drawn, std::span<const CBlock> blocks) {
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        for (std::size_t j = 0; j < blocks[i].paragraphs.size(); ++j) {
            const CParagraph& paragraph = blocks[i].paragraphs[j];
            const bool isChanged =
                std::ranges::any_of(paragraph.runs, [](const CRun& run) { return run.change != EChange::None; });
            const bool isHeading = paragraph.level >= 0;  // as the title of a table, close above its first line
            if (paragraph.lines.size() == 1 && !isHeading && !isChanged &&
                paragraph.GetText() == paragraph.lines.front().text) {
                if (const auto value = FindValue(drawn, paragraph.lines.front(), blocks[i], blocks)) {
                    return CFilledIn{i, j, value->first, value->second};
                }
            }
        }
    }
    return std::nullopt;
}

/// Whether somebody has written on the line, which then is a part of that text.
bool PutBelowValue(const CRect& drawn, CPage& page) {
    const VObj::COptional<CFilledIn> found = FindFilledIn(drawn, page.blocks);
    if (!found) {
        return false;
    }
    CBlock& block = page.blocks[found->block];
    CParagraph& paragraph = block.paragraphs[found->paragraph];
    CLine& line = paragraph.lines.front();
    const auto at = [&](std::size_t word) { return line.words.begin() + static_cast<std::ptrdiff_t>(word); };
    const CWord first = *at(found->begin);
    const CWord last = *at(found->end - 1);
    const auto add = [&](std::size_t word, int32_t left, int32_t right, int32_t place) {
        CWord blank = MakeBlank({left, drawn.top, right, drawn.bottom}, static_cast<std::size_t>(place));
        blank.baseline = first.baseline;
        line.words.insert(at(word), std::move(blank));
    };
    Underline({first.begin, last.end}, paragraph);
    if (last.rect.right < drawn.right) {
        add(found->end, last.rect.right, drawn.right, last.end);
    }
    if (first.rect.left - drawn.left > Height(line.rect)) {
        add(found->begin, drawn.left, first.rect.left, first.begin);
    }
    Unite(line.rect, drawn);
    Unite(block.rect, drawn);
    return true;
}

/// The lines that stand beside one, from left to right; none where texts run between them, as in columns.
VObj::CArray<std::size_t> FindRow(const CPage& page, std::size_t first) {
    const CRect& own = page.blocks[first].rect;
    const int32_t near = page.resolution / 20;
    VObj::CArray<std::size_t> row;
    CRect all;
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        const CRect& rect = page.blocks[i].rect;
        const bool isBeside = i == first || rect.left >= own.right + near || rect.right <= own.left - near;
        if (isBeside && std::abs(rect.top + rect.bottom - own.top - own.bottom) < 2 * near &&
            IsBlank(page.blocks[i], page)) {
            row.push_back(i);
            Unite(all, rect);
        }
    }
    const bool isCrossed = std::ranges::any_of(page.blocks, [&](const CBlock& block) {
        return block.content != EContent::Separator && block.rect.top < all.top - near &&
               block.rect.bottom > all.bottom + near && block.rect.left < all.right && block.rect.right > all.left;
    });
    std::ranges::sort(row, {}, [&](std::size_t i) { return page.blocks[i].rect.left; });
    return isCrossed ? VObj::CArray<std::size_t>() : row;
}

CBlock MakeRow(const CPage& page, const VObj::CArray<std::size_t>& row) {
    constexpr int32_t size = 240;  // programs draw these lines as thick as those of letters
    CBlock block = page.blocks[row.front()];
    block.content = EContent::Text;
    CParagraph& paragraph = block.paragraphs.emplace_back();
    CLine& line = paragraph.lines.emplace_back();
    line.size = size;
    for (const std::size_t i : row) {
        line.words.push_back(MakeBlank(page.blocks[i].rect, 0));
        Unite(line.rect, page.blocks[i].rect);
    }
    CRun& run = paragraph.runs.emplace_back();
    run.params.size = size;
    if (const CStroke stroke = FindStroke(page, block.rect); stroke.color != Kavari::BlackColor) {
        run.params.textColor = stroke.color;
    }
    block.rect = block.onPicture = line.rect;
    return block;
}

/// A scan may have a line in pieces, with hardly any room between them.
void JoinPieces(CPage& page) {
    const int32_t widestGap = page.resolution / 7;
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        const auto goesOn = [&](const CBlock& next) {
            const CRect& rect = page.blocks[i].rect;
            return next.IsLevelLine() && std::abs(next.rect.top - rect.top) < page.resolution / 40 &&
                   next.rect.left >= rect.right && next.rect.left - rect.right < widestGap;
        };
        while (page.blocks[i].IsLevelLine()) {
            const auto next = std::ranges::find_if(page.blocks, goesOn);
            if (next == page.blocks.end()) {
                break;
            }
            Unite(page.blocks[i].rect, next->rect);
            Unite(page.blocks[i].onPicture, next->onPicture);
            i -= next - page.blocks.begin() < static_cast<std::ptrdiff_t>(i) ? 1 : 0;
            page.blocks.erase(next);
        }
    }
}

}  // namespace

bool IsFilledIn(const CRect& line, std::span<const CBlock> blocks) {
    return Width(line) > Height(line) && FindFilledIn(line, blocks).has_value();
}

void WriteBlanks(CPage& page) {
    JoinPieces(page);
    for (std::size_t i = 0; i < page.blocks.size();) {
        const CRect line = page.blocks[i].rect;
        if (page.blocks[i].IsLevelLine() &&
            (IsTyped(line, page) || (IsBlank(page.blocks[i], page) && PutIntoText(line, page)) ||
             PutBelowValue(line, page))) {
            page.blocks.erase(page.blocks.begin() + static_cast<std::ptrdiff_t>(i));
        } else {
            ++i;
        }
    }
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        const VObj::CArray<std::size_t> row =
            IsBlank(page.blocks[i], page) ? FindRow(page, i) : VObj::CArray<std::size_t>();
        if (row.size() > 1) {
            page.blocks[i] = MakeRow(page, row);
            std::size_t place = 0;
            std::erase_if(page.blocks, [&](const CBlock&) {
                const std::size_t own = place++;
                return own != i && std::ranges::find(row, own) != row.end();
            });
        }
    }
}

namespace {

/// Whether the ends of two level lines are joined, by one that may be thick. Such lines are often too short to be
/// separators.
bool IsSide(const CPage& page, const CPageColors& colors, int32_t x, int32_t top, int32_t bottom, bool isDashed,
            int32_t thickness = 0) {
    constexpr int32_t count = 40;
    const int32_t reach = std::max(page.resolution / 40, thickness * 3 / 2);
    int32_t found = 0;
    for (int32_t i = 0; i < count; ++i) {
        const CRect place{x - reach, top, x + reach, std::max(bottom, top + 3 * reach)};
        found += Cross(colors, place, top + (bottom - top) * (2 * i + 1) / (2 * count), 0).ink > 0 ? 1 : 0;
    }
    return found * 10 >= count * (isDashed ? 4 : 9);
}

/// Where the sides stand that join two level lines: beside the ends of these, as at round corners. Nothing without
/// both.
VObj::COptional<VObj::CInterval> FindSides(const CPage& page, const CPageColors& colors, const CRect& top,
                                           const CRect& bottom) {
    const int32_t step = page.resolution / 40;
    const int32_t thickness = std::min(Height(top), Height(bottom));
    const bool isDashed = FindStroke(page, top).kind == CStroke::EKind::Dashed;
    const auto find = [&](int32_t end, int32_t outwards) -> VObj::COptional<int32_t> {
        for (int32_t beside = 0; beside * 6 <= page.resolution; beside += step) {
            const auto isSide = [&](int32_t distance) {
                return IsSide(page, colors, end + outwards * distance, top.bottom + beside, bottom.top - beside,
                              isDashed, thickness);
            };
            // Texts between dashed lines begin and end where these do.
            if (isSide(beside) && !(isDashed && isSide(beside - 2 * step))) {
                return end + outwards * beside;
            }
        }
        return std::nullopt;
    };
    const VObj::COptional<int32_t> left = find((top.left + bottom.left) / 2, -1);
    const VObj::COptional<int32_t> right = left ? find((top.right + bottom.right) / 2, 1) : std::nullopt;
    return right ? VObj::COptional(VObj::CInterval{*left, *right}) : std::nullopt;
}

}  // namespace

VObj::CArray<CRect> FindFrames(const CPage& page, const CPageColors& colors, const CRect& top) {
    const int32_t near = page.resolution / 12;
    const auto meets = [near](int32_t a, int32_t b) { return std::abs(a - b) <= near; };
    VObj::CArray<CRect> frames;
    for (const CBlock& block : page.blocks) {
        const CRect& rect = block.rect;
        if (!block.IsLevelLine() || rect.top <= top.bottom + near || !meets(rect.left, top.left) ||
            !meets(rect.right, top.right)) {
            continue;
        }
        if (const VObj::COptional<VObj::CInterval> sides = FindSides(page, colors, top, rect)) {
            frames.push_back({std::min({sides->begin, top.left, rect.left}), top.top,
                              std::max({sides->end, top.right, rect.right}), rect.bottom});
        }
    }
    std::ranges::sort(frames, {}, &CRect::bottom);
    // Close below a box there may be a line that is none of its own.
    const bool isDashed = FindStroke(page, top).kind == CStroke::EKind::Dashed;
    const auto endsThere = [&](const CRect& frame, const CRect& next) {
        const auto isSide = [&](int32_t x) { return IsSide(page, colors, x, frame.bottom, next.bottom, isDashed); };
        return !isSide(next.left) || !isSide(next.right);
    };
    if (const auto last = std::ranges::adjacent_find(frames, endsThere); last != frames.end()) {
        frames.erase(last + 1, frames.end());
    }
    std::ranges::reverse(frames);
    return frames;
}

namespace {

bool IsInside(const CRect& frame, const CRect& rect) {
    const int32_t x = (rect.left + rect.right) / 2;
    const int32_t y = (rect.top + rect.bottom) / 2;
    return x > frame.left && x < frame.right && y > frame.top && y < frame.bottom;
}

/// Whether a block is one of the lines that the frame is drawn with.
bool IsLineOf(const CPage& page, const CRect& frame, const CBlock& block) {
    const int32_t near = page.resolution / 12;
    const CRect& rect = block.rect;
    const bool isAtEdge = block.IsLevelLine()
                              ? std::min(std::abs(rect.top - frame.top), std::abs(rect.bottom - frame.bottom)) <= near
                              : std::min(std::abs(rect.left - frame.left), std::abs(rect.right - frame.right)) <= near;
    const int32_t apart = page.resolution / 40;
    // Boxes may stand that close. The outer one of double lines is longer by the room between them.
    const bool isAsLong = std::abs(rect.left - frame.left) < apart && std::abs(rect.right - frame.right) < apart;
    const bool isOfNext = block.IsLevelLine() && (rect.bottom < frame.top - apart || rect.top > frame.bottom + apart) &&
                          (isAsLong || 5 * Width(rect) < 4 * Width(frame));
    return block.content == EContent::Separator && !block.IsBox() && isAtEdge && !isOfNext &&
           rect.left >= frame.left - near && rect.right <= frame.right + near && rect.top >= frame.top - near &&
           rect.bottom <= frame.bottom + near;
}

void EraseLines(CPage& page, const CRect& frame) {
    std::erase_if(page.blocks, [&](const CBlock& block) { return IsLineOf(page, frame, block); });
}

/// Whether a line of text runs into the box from outside.
bool IsCrossed(const CPage& page, const CRect& frame) {
    bool isCrossed = false;
    ForEachLine(page.blocks, [&](const CLine& line, const CBlock& block) {
        const int32_t near = Height(line.rect);
        isCrossed = isCrossed || (!IsInside(frame, block.rect) &&
                                  IsInside({0, frame.top, page.size.width, frame.bottom}, line.rect) &&
                                  line.rect.left < frame.left - near && line.rect.right > frame.left + near);
    });
    return isCrossed;
}

/// Whether the next box above or below shares a line with this one, as the cells of a table do.
bool IsInGrid(const CPage& page, const CRect& frame) {
    const int32_t near = page.resolution / 12;
    return std::ranges::any_of(page.blocks, [&](const CBlock& block) {
        const CRect& line = block.rect;
        const int32_t distance = std::max(frame.top - line.top, line.bottom - frame.bottom);
        return block.IsLevelLine() && std::abs(line.left - frame.left) <= near &&
               std::abs(line.right - frame.right) <= near && std::abs(distance - Height(frame)) * 5 < Height(frame);
    });
}

/// A value in a box behind its name, which are one line of text, becomes a text of its own.
void PutValueApart(CPage& page, const CRect& frame) {
    if (IsInGrid(page, frame)) {
        return;
    }
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        CBlock& block = page.blocks[i];
        if (!IsPlainText(block) || block.paragraphs.size() != 1 || block.paragraphs.front().lines.size() != 1) {
            continue;
        }
        const CParagraph& whole = block.paragraphs.front();
        const CLine& line = whole.lines.front();
        const auto value =
            std::ranges::find_if(line.words, [&](const CWord& word) { return word.rect.left >= frame.left; });
        const bool isInside =
            std::all_of(value, line.words.end(), [&](const CWord& word) { return IsInside(frame, word.rect); });
        if (value == line.words.begin() || value == line.words.end() || !isInside ||
            std::prev(value)->rect.right > frame.left || whole.GetText() != line.text) {
            continue;
        }
        CBlock name = block;
        name.paragraphs = {CutOut(whole, {line.words.begin(), value})};
        CBlock boxed = block;
        boxed.paragraphs = {CutOut(whole, {value, line.words.end()})};
        FitToLines(name);
        FitToLines(boxed);
        page.blocks[i] = std::move(name);
        page.blocks.insert(page.blocks.begin() + static_cast<std::ptrdiff_t>(i) + 1, std::move(boxed));
        return;
    }
}

/// Whether the box has one text below the other, and nothing else but lines, if it may have any.
bool HasTextsOnly(const CPage& page, const CRect& frame, bool mayHaveLines) {
    const CBlock* last = nullptr;
    const auto isBelow = [&](const CBlock& block) {  // large letters reach into the line above
        const CRect& line = last->paragraphs.back().lines.back().rect;
        return block.rect.top >= std::min(last->rect.bottom - page.resolution / 20, (line.top + line.bottom) / 2);
    };
    for (const CBlock& block : page.blocks) {
        if (IsInside(frame, block.rect) && !IsLineOf(page, frame, block) && !(mayHaveLines && block.IsLevelLine())) {
            if (block.content != EContent::Text || block.paragraphs.empty() || (last != nullptr && !isBelow(block))) {
                return false;
            }
            last = &block;
        }
    }
    return true;
}

/// The single line of text that one stands right below.
void UnderlineHeading(CPage& page, const CRect& line) {
    for (CBlock& block : page.blocks) {
        for (CParagraph& paragraph : block.paragraphs) {
            const CRect text = paragraph.lines.size() == 1 ? paragraph.lines.front().rect : CRect();
            if (std::abs(line.top - text.bottom) < Height(text) / 2 && line.left < text.right &&
                line.right > text.left) {
                std::ranges::for_each(paragraph.runs, [](CRun& run) { run.params.isUnderlined = true; });
            }
        }
    }
}

}  // namespace

CBlock* PutIntoFrame(CPage& page, const CRect& frame, bool mayHaveLines) {
    if (!HasTextsOnly(page, frame, mayHaveLines)) {
        return nullptr;
    }
    const auto isOfFrame = [&](const CBlock& block) { return IsLineOf(page, frame, block); };
    const bool isAlone = std::ranges::count_if(page.blocks, isOfFrame) == 1;
    const auto staysOutside = [&](const CBlock& block) {  // above or below a ground: alone, or short, to fill in
        return mayHaveLines && !IsInside(frame, block.rect) && block.IsLevelLine() &&
               (isAlone || 8 * Width(block.rect) < Width(frame));
    };
    std::erase_if(page.blocks, [&](const CBlock& block) { return isOfFrame(block) && !staysOutside(block); });
    for (const CBlock& block : page.blocks) {
        if (block.IsLevelLine() && IsInside(frame, block.rect)) {
            UnderlineHeading(page, block.rect);
        }
    }
    const auto isInside = [&](const CBlock& block) { return IsInside(frame, block.rect); };
    CBlock boxed;
    const auto first = std::ranges::find_if(page.blocks, isInside);
    auto place = first - page.blocks.begin();
    if (first == page.blocks.end()) {
        place = std::ranges::find_if(page.blocks, [&](const CBlock& block) { return block.rect.top > frame.top; }) -
                page.blocks.begin();
    } else {
        boxed = *first;
        boxed.paragraphs.clear();
    }
    for (CBlock& block : page.blocks) {
        if (isInside(block)) {
            std::ranges::move(block.paragraphs, std::back_inserter(boxed.paragraphs));
        }
    }
    std::erase_if(page.blocks, isInside);
    boxed.outline.clear();
    boxed.rect = boxed.onPicture = boxed.frame = frame;
    return &*page.blocks.insert(page.blocks.begin() + place, std::move(boxed));
}

/// The frame's lines become the outer borders of a table, which then is as large.
static void DrawAround(const CRect& frame, CBlock& table) {
    table.columns.front() = frame.left;
    table.columns.back() = frame.right;
    table.rows.front() = frame.top;
    table.rows.back() = frame.bottom;
    table.outline.clear();
    table.rect = table.onPicture = frame;
    for (CTableCell& cell : table.cells) {
        const auto at = [](const auto& edges, int32_t place) { return edges[static_cast<std::size_t>(place)]; };
        cell.content.rect = {at(table.columns, cell.grid.left), at(table.rows, cell.grid.top),
                             at(table.columns, cell.grid.right), at(table.rows, cell.grid.bottom)};
        cell.borders[LeftSide] |= cell.grid.left == 0;
        cell.borders[TopSide] |= cell.grid.top == 0;
        cell.borders[RightSide] |= cell.grid.right + 1 == std::ssize(table.columns);
        cell.borders[BottomSide] |= cell.grid.bottom + 1 == std::ssize(table.rows);
    }
}

static VObj::CArray<const CBlock*> FindInside(const CPage& page, const CRect& frame) {
    VObj::CArray<const CBlock*> inside;
    for (const CBlock& block : page.blocks) {
        if (IsInside(frame, block.rect) && !IsLineOf(page, frame, block)) {
            inside.push_back(&block);
        }
    }
    return inside;
}

static bool AreBelowEachOther(VObj::CArray<const CBlock*> blocks, int32_t near) {
    std::ranges::sort(blocks, {}, [](const CBlock* block) { return block->rect.top; });
    const auto overlap = [&](const CBlock* first, const CBlock* next) {
        return first->rect.bottom - near > next->rect.top;
    };
    return std::ranges::adjacent_find(blocks, overlap) == blocks.end();
}

/// Texts side by side in a box, which may already be a table, are one with a line around it. Answers whether there is
/// nothing else. A place to fill in that stands below its name keeps a box of its own.
static bool PutTableIntoFrame(CPage& page, const CRect& frame, bool colorsCells, CBlockColor ofDoubts) {
    const VObj::CArray<const CBlock*> inside = FindInside(page, frame);
    const bool isTable = inside.size() == 1 && inside.front()->content == EContent::Table;
    const bool hasBox = std::ranges::any_of(inside, [](const CBlock* block) { return !block->frame.IsEmpty(); });
    if (std::ranges::any_of(inside, &CBlock::isRunningTitle) || (isTable && inside.front()->hasLines) ||
        (hasBox && AreBelowEachOther(inside, page.resolution / 20))) {
        return false;
    }
    VObj::COptional<CBlock> table = isTable ? *inside.front() : MakeTableOfTexts(inside, ofDoubts);
    if (!table) {
        return false;
    }
    DrawAround(frame, *table);
    if (!isTable) {
        ColorCells(page, colorsCells, ofDoubts, *table);
    }
    page.blocks[static_cast<std::size_t>(inside.front() - page.blocks.data())] = std::move(*table);
    std::erase_if(page.blocks, [&](const CBlock& block) {
        return IsLineOf(page, frame, block) || (block.content != EContent::Table && IsInside(frame, block.rect));
    });
    return true;
}

/// The texts above and below a table, if there are some, and nothing else stands beside it or them.
static VObj::CArray<const CBlock*> FindTextsAround(const CBlock& table, VObj::CArray<const CBlock*> inside,
                                                   int32_t near) {
    std::ranges::sort(inside, {}, [](const CBlock* block) { return block->rect.top; });
    const bool isAlone = AreBelowEachOther(inside, near);
    std::erase(inside, &table);
    const bool areTexts = std::ranges::all_of(inside, [](const CBlock* block) {
        return block->content == EContent::Text && !block->paragraphs.empty() && !block->IsSideways() &&
               block->frame.IsEmpty();
    });
    return isAlone && areTexts ? inside : VObj::CArray<const CBlock*>();
}

/// Gives a table a row of a single cell for each of the texts above and below it.
static void AddRows(const VObj::CArray<const CBlock*>& texts, CBlock& table) {
    const auto columnCount = static_cast<int32_t>(table.columns.size()) - 1;
    const auto below = std::ranges::find_if(texts, [&](const CBlock* text) { return text->rect.top > table.rect.top; });
    const auto aboveCount = static_cast<int32_t>(below - texts.begin());
    for (CTableCell& cell : table.cells) {
        cell.grid.top += aboveCount;
        cell.grid.bottom += aboveCount;
        std::ranges::for_each(cell.borders, [&](bool& border) { border |= table.hasLines; });
    }
    table.hasLines = false;
    for (int32_t row = 0; row < aboveCount; ++row) {
        const CBlock& text = *texts[static_cast<std::size_t>(row)];
        table.rows.insert(table.rows.begin() + row, text.rect.top);
        table.cells.insert(table.cells.begin() + row, {{0, row, columnCount, row + 1}, text});
    }
    std::for_each(below, texts.end(), [&](const CBlock* text) {
        table.rows.push_back(text->rect.bottom);
        const auto end = static_cast<int32_t>(table.rows.size()) - 1;
        table.cells.push_back({{0, end - 1, columnCount, end}, *text});
    });
}

/// A table in a box may have texts above and below it, as a title. Answers whether there is nothing else.
static bool PutTableWithTextsIntoFrame(CPage& page, const CRect& frame) {
    const VObj::CArray<const CBlock*> inside = FindInside(page, frame);
    const auto own = std::ranges::find(inside, EContent::Table, &CBlock::content);
    if (own == inside.end() || std::ranges::any_of(inside, &CBlock::isRunningTitle)) {
        return false;
    }
    const VObj::CArray<const CBlock*> texts = FindTextsAround(**own, inside, page.resolution / 20);
    if (texts.empty()) {
        return false;
    }
    CBlock table = **own;
    AddRows(texts, table);
    DrawAround(frame, table);
    page.blocks[static_cast<std::size_t>(inside.front() - page.blocks.data())] = std::move(table);
    std::erase_if(page.blocks, [&](const CBlock& block) {
        return IsLineOf(page, frame, block) || (block.rect != frame && IsInside(frame, block.rect));
    });
    return true;
}

/// Where lines from side to side divide a box, with its own.
static VObj::CArray<int32_t> FindRows(const CPage& page, const CRect& frame) {
    const int32_t near = page.resolution / 12;
    VObj::CArray<int32_t> rows{frame.top, frame.bottom};
    for (const CBlock& block : page.blocks) {
        const CRect& line = block.rect;
        if (block.IsLevelLine() && IsInside(frame, line) && !IsLineOf(page, frame, block) &&
            std::abs(line.left - frame.left) <= near && std::abs(line.right - frame.right) <= near) {
            rows.push_back((line.top + line.bottom) / 2);
        }
    }
    std::ranges::sort(rows);
    return rows;
}

/// Where upright lines divide a box from its top to its bottom, with its own. None run through a text.
static VObj::CArray<int32_t> FindColumns(const CPage& page, const CPageColors& colors, const CRect& frame) {
    const int32_t reach = page.resolution / 40;
    const int32_t near = page.resolution / 12;
    const int32_t middle = (frame.top + frame.bottom) / 2;
    const auto isInText = [&](int32_t x) {
        bool isFound = false;
        ForEachLine(page.blocks, [&](const CLine& line, const CBlock&) {
            isFound = isFound || (IsInside(frame, line.rect) && line.rect.left < x + reach && line.rect.right > x);
        });
        return isFound;
    };
    VObj::CArray<int32_t> columns{frame.left};
    for (int32_t x = frame.left + 2 * near; x < frame.right - 2 * near; x += reach) {
        const bool isDark = Cross(colors, {x - reach, frame.top, x + reach, frame.bottom}, middle, 0).ink > 0;
        if (isDark && IsSide(page, colors, x, frame.top + reach, frame.bottom - reach, false) && !isInText(x)) {
            columns.push_back(x);
            x += 2 * near;
        }
    }
    columns.push_back(frame.right);
    return columns;
}

/// A box that lines divide from side to side, as one with a title, is a table with a single column. One that they
/// divide from top to bottom, as that of a name and its value, has a single row. Answers whether it is one.
static bool PutCellsIntoFrame(CPage& page, const CRect& frame, bool colorsCells, CBlockColor ofDoubts) {
    const CPageColors colors(page);
    CBlock table;
    table.content = EContent::Table;
    table.rect = table.onPicture = frame;
    table.rows = FindRows(page, frame);
    table.columns =
        table.rows.size() == 2 ? FindColumns(page, colors, frame) : VObj::CArray<int32_t>{frame.left, frame.right};
    VObj::CArray<CRect> grid;
    for (int32_t row = 0; row + 1 < std::ssize(table.rows); ++row) {
        for (int32_t column = 0; column + 1 < std::ssize(table.columns); ++column) {
            grid.push_back({column, row, column + 1, row + 1});
        }
    }
    if (grid.size() == 1) {
        return false;
    }
    const auto getPlace = [&](const CRect& cell) {
        const auto at = [](const auto& edges, int32_t place) { return edges[static_cast<std::size_t>(place)]; };
        return CRect{at(table.columns, cell.left), at(table.rows, cell.top), at(table.columns, cell.right),
                     at(table.rows, cell.bottom)};
    };
    VObj::CArray<CBlock> before = page.blocks;
    EraseLines(page, frame);
    for (const CRect& cell : grid) {
        const CRect place = getPlace(cell);
        const auto isSide = [&](int32_t x) { return IsSide(page, colors, x, place.top, place.bottom, false); };
        // The last line may belong to what stands below the box.
        if (!isSide(place.left) || !isSide(place.right) || !HasTextsOnly(page, place, false)) {
            page.blocks = std::move(before);
            return false;
        }
    }
    std::ptrdiff_t place = PTRDIFF_MAX;
    for (const CRect& cell : grid) {
        CBlock* const boxed = PutIntoFrame(page, getPlace(cell));
        VObj::Verify(boxed != nullptr);
        CTableCell& own = table.cells.emplace_back(cell, std::move(*boxed));
        own.content.frame = {};
        own.borders.fill(true);
        place = std::min(place, boxed - page.blocks.data());
        page.blocks.erase(page.blocks.begin() + (boxed - page.blocks.data()));
    }
    ColorCells(page, colorsCells, ofDoubts, table);
    page.blocks.insert(page.blocks.begin() + place, std::move(table));
    return true;
}

/// The paragraphs to the right of an upright line, from its top to its bottom; none where anything else stands there.
static VObj::CArray<CParagraph*> FindTextsBeside(const CRect& line, CPage& page) {
    const int32_t near = page.resolution / 20;
    const auto isBeside = [&](const CRect& rect) { return rect.top < line.bottom && rect.bottom > line.top; };
    const CRect room{line.right, line.top - near, page.size.width, line.bottom + near};
    VObj::CArray<CParagraph*> texts;
    for (CBlock& block : page.blocks) {
        if (!isBeside(block.rect) || block.rect == line) {
            continue;
        }
        if (!IsPlainText(block)) {
            return {};
        }
        for (CParagraph& paragraph : block.paragraphs) {
            CRect text;
            std::ranges::for_each(paragraph.lines, [&](const CLine& each) { Unite(text, each.rect); });
            if (isBeside(text)) {
                if (!room.IncludesRect(text) || text.left > line.right + page.resolution / 3) {
                    return {};
                }
                texts.push_back(&paragraph);
            }
        }
    }
    return texts;
}

void TakeSideBars(CPage& page) {
    for (const CBlock& block : page.blocks) {
        if (block.IsUprightLine()) {
            for (CParagraph* const text : FindTextsBeside(block.rect, page)) {
                text->sideBar = block.rect;
            }
        }
    }
}

/// A line that runs through a table, and on above or below it, is drawn as a whole.
static void EraseBordersOn(const CRect& line, CPage& page) {
    const int32_t x = (line.left + line.right) / 2;
    for (CBlock& table : page.blocks) {
        if (table.content != EContent::Table || table.hasLines || !Touches(table.rect, line)) {
            continue;
        }
        const auto nearest =
            std::ranges::min_element(table.columns, {}, [&](int32_t column) { return std::abs(column - x); });
        const auto edge = static_cast<int32_t>(nearest - table.columns.begin());
        for (CTableCell& cell : table.cells) {
            cell.borders[LeftSide] &= cell.grid.left != edge;
            cell.borders[RightSide] &= cell.grid.right != edge;
        }
    }
}

/// Whether a table has that line as the border at its left or right, as it has those of a box around it.
static bool IsOuterBorder(const CRect& line, const CPage& page) {
    const int32_t near = page.resolution / 12;
    const auto hasBorder = [&](const CBlock& table, std::size_t side) {
        return std::ranges::all_of(table.cells, [&](const CTableCell& cell) {
            const bool isOuter =
                side == LeftSide ? cell.grid.left == 0 : cell.grid.right + 1 == std::ssize(table.columns);
            return !isOuter || table.hasLines || cell.borders[side];
        });
    };
    return std::ranges::any_of(page.blocks, [&](const CBlock& block) {
        // It may be a little longer than the table, whose last row ends with its text.
        const int32_t common = std::min(line.bottom, block.rect.bottom) - std::max(line.top, block.rect.top);
        return block.content == EContent::Table && 10 * common > 9 * Height(line) &&
               ((std::abs(line.left - block.rect.left) < near && hasBorder(block, LeftSide)) ||
                (std::abs(line.right - block.rect.right) < near && hasBorder(block, RightSide)));
    });
}

void TakeDividers(CPage& page) {
    const auto isSideBar = [&](const CRect& line) {
        return std::ranges::any_of(page.blocks, [&](const CBlock& block) {
            return std::ranges::find(block.paragraphs, line, &CParagraph::sideBar) != block.paragraphs.end();
        });
    };
    for (const CBlock& block : page.blocks) {
        const CRect line = block.rect;
        if (!block.IsUprightLine() || Height(line) < page.resolution || isSideBar(line) || IsOuterBorder(line, page)) {
            continue;
        }
        const CStroke stroke = FindStroke(page, line);
        if (stroke.kind == CStroke::EKind::Plain) {
            const int32_t width = std::max(stroke.width * page.resolution / 1440, 1);
            const int32_t left = (line.left + line.right - width) / 2;  // it may be slanted on a scan
            page.stripes.push_back({{left, line.top, left + width, line.bottom}, stroke.color});
            EraseBordersOn(line, page);
        }
    }
}

/// Whether a line runs on from one end to the other, but for the gaps between dashes and round corners.
static bool IsWhole(const CPage& page, const CPageColors& colors, int32_t x, const CRect& frame, bool isDashed) {
    const int32_t reach = page.resolution / 40;
    const int32_t widestGap = page.resolution / (isDashed ? 8 : 15);
    int32_t last = frame.top + page.resolution / 10;
    for (int32_t y = last; y < frame.bottom - page.resolution / 10; ++y) {
        if (Cross(colors, {x - reach, frame.top, x + reach, frame.bottom}, y, 0).ink > 0) {
            last = y;
        } else if (y - last > widestGap) {
            return false;
        }
    }
    return true;
}

bool HoldsWhole(const CPage& page, const CRect& box) {
    const int32_t near = page.resolution / 25;
    const CRect around{box.left - near, box.top - near, box.right + near, box.bottom + near};
    const CRect inside{box.left + near, box.top + near, box.right - near, box.bottom - near};
    const auto isPart = [&](const CBlock& block) { return !block.IsBox() && Touches(inside, block.rect); };
    return std::ranges::any_of(page.blocks, isPart) && std::ranges::all_of(page.blocks, [&](const CBlock& block) {
               return !isPart(block) || around.IncludesRect(block.rect);
           });
}

CBlock& DrawBoxBehind(CPage& page, const CRect& frame) {
    int32_t top = frame.top;
    for (const CBlock& block : page.blocks) {
        const bool isTitle = block.content == EContent::Text && IsInside(frame, block.rect);
        top = isTitle ? std::min(top, block.rect.top - 1) : top;
    }
    CBlock box;
    box.content = EContent::Separator;
    box.rect = box.onPicture = {frame.left, top, frame.right, top + 1};
    box.frame = frame;
    const auto isInside = [&](const CBlock& block) { return IsInside(frame, block.rect); };
    return *page.blocks.insert(std::ranges::find_if(page.blocks, isInside), std::move(box));
}

/// The title that stands on the upper line of a box, at its left; null without one.
static CParagraph* FindTitleOn(const CRect& line, CPage& page) {
    const int32_t near = page.resolution / 20;
    for (CBlock& block : page.blocks) {
        for (CParagraph& paragraph : block.paragraphs) {
            const CRect text = paragraph.lines.front().rect;
            if (paragraph.lines.size() == 1 && std::abs(text.top + text.bottom - line.top - line.bottom) < 2 * near &&
                text.right < line.left + near && text.right > line.left - 3 * near) {
                return &paragraph;
            }
        }
    }
    return nullptr;
}

/// The upper line of a box from one corner to the other, also where a title stands on it.
static CRect GetWholeLine(const CPage& page, const CRect& line, const CParagraph& title) {
    const int32_t near = page.resolution / 12;
    CRect whole = line;
    int32_t bottom = page.size.height;
    for (const CBlock& block : page.blocks) {
        const CRect& next = block.rect;
        if (block.IsLevelLine() && next.top > line.bottom + near && next.top < bottom &&
            std::abs(next.right - line.right) < near && next.left < title.lines.front().rect.left) {
            bottom = next.top;
            whole.left = next.left;
        }
    }
    return whole;
}

/// Frames around anything that no paragraph or table can hold.
static void KeepOtherFrames(CPage& page, const CPageColors& colors) {
    for (std::size_t i = 0; i < page.blocks.size(); ++i) {
        if (!page.blocks[i].IsLevelLine()) {
            continue;
        }
        CParagraph* const title = FindTitleOn(page.blocks[i].rect, page);
        const CRect line = title != nullptr ? GetWholeLine(page, page.blocks[i].rect, *title) : page.blocks[i].rect;
        const VObj::CArray<CRect> frames = FindFrames(page, colors, line);
        const bool isDashed = !frames.empty() && FindStroke(page, page.blocks[i].rect).kind == CStroke::EKind::Dashed;
        const auto isWhole = [&](const CRect& frame) {
            const int32_t top = title != nullptr ? title->lines.front().rect.top : frame.top;
            // Names may stand before places to fill in, halfway down a box.
            const bool goesOnAbove =
                title != nullptr && IsSide(page, colors, frame.left, frame.top - page.resolution / 8,
                                           frame.top - page.resolution / 25, isDashed);
            return !goesOnAbove && HoldsWhole(page, {frame.left, top, frame.right, frame.bottom}) &&
                   IsWhole(page, colors, frame.left, frame, isDashed) &&
                   IsWhole(page, colors, frame.right, frame, isDashed);
        };
        if (const auto frame = std::ranges::find_if(frames, isWhole); frame != frames.end()) {
            if (title != nullptr) {  // which hides the line
                std::ranges::for_each(title->runs, [](CRun& run) { run.params.backgroundColor = Kavari::WhiteColor; });
            }
            EraseLines(page, *frame);
            DrawBoxBehind(page, *frame);
            i = 0;
        }
    }
}

CRect TakeFrames(CPage& page, bool colorsCells, CBlockColor groundOfDoubts) {
    const CPageColors colors(page);
    CRect ofPage;
    const auto getInk = [&](const CRect& frame) {
        const CStroke stroke = FindFrameStroke(page, frame);
        return stroke.width * (stroke.kind == CStroke::EKind::Double ? 2 : 1);
    };
    const auto take = [&](const CRect& frame) {
        PutValueApart(page, frame);
        if (Width(frame) * 5 <= page.size.width * 4 || Height(frame) * 5 <= page.size.height * 4) {
            if (IsCrossed(page, frame)) {  // no paragraph can have a box around its end
                EraseLines(page, frame);
                return true;
            }
            return PutCellsIntoFrame(page, frame, colorsCells, groundOfDoubts) ||
                   PutIntoFrame(page, frame) != nullptr ||
                   PutTableIntoFrame(page, frame, colorsCells, groundOfDoubts) ||
                   PutTableWithTextsIntoFrame(page, frame);
        }
        if (ofPage.IsEmpty() || getInk(frame) > getInk(ofPage)) {  // of several, one within the other
            ofPage = frame;
        }
        EraseLines(page, frame);
        for (CBlock& block : page.blocks) {  // titles stand outside, and nothing else
            const bool isOutside = block.rect.top > frame.bottom || block.rect.bottom < frame.top;
            block.isRunningTitle = (block.isRunningTitle && !IsInside(frame, block.rect)) ||
                                   (block.content == EContent::Text && isOutside);
        }
        return true;
    };
    // Once a frame is taken, it may be a text inside another one. Forms have hundreds, so all are looked at in turn.
    for (bool hasTaken = true; hasTaken;) {
        hasTaken = false;
        for (std::size_t i = 0; i < page.blocks.size(); ++i) {
            if (page.blocks[i].IsLevelLine()) {
                hasTaken |= std::ranges::any_of(FindFrames(page, colors, page.blocks[i].rect), take);
            }
        }
    }
    KeepOtherFrames(page, colors);
    return ofPage;
}

}  // namespace OcrExport
