#include "Recognition/Page/LinesOnWords.h"

#include "Recognition/Page/DashedRules.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <array>

namespace Recognition {

namespace {

/// A level line, of which a scan may have left pieces.
struct CLine {
    VObj::CRect rect;
    VObj::CRect lastPiece;
    VObj::CArray<VObj::CRect> pieces;
    int32_t longest = 0;
    int32_t inked = 0;

    void Add(const VObj::CRect& piece) {
        pieces.push_back(piece);
        rect = longest > 0 ? Joined(rect, piece) : piece;
        lastPiece = piece;
        longest = std::max(longest, Width(piece));
        inked += Width(piece);
    }
};

/// For each column or row of a place, whether there is ink.
using CInked = VObj::CArray<uint8_t>;

/// How much of a row of dots and strokes has no letter above or below, in columns of pixels, and how much of that is
/// ink.
struct CRow {
    VObj::CRect rect;
    int32_t free = 0;
    int32_t inked = 0;
    int32_t gaps = 0;
    /// From the first such ink to the last.
    VObj::CInterval alone{INT32_MAX, INT32_MIN};

    bool GoesOnAlone() const { return free * 12 > Width(rect) && inked * 9 > free * 5; }
    void Add(const CRow& part) {
        free += part.free;
        inked += part.inked;
        gaps += part.gaps;
        alone = {std::min(alone.begin, part.alone.begin), std::max(alone.end, part.alone.end)};
    }
};

class CLineSeeker {
public:
    CLineSeeker(const CPagePix& page, int32_t resolution)
        : ink(page.binary.get()),
          shades(page.normalized.get()),
          inch(resolution),
          thickest(std::max(resolution / 50, 3)),
          near(std::max(resolution / 100, 2)),
          lines(FindLevelLines()) {}

    VObj::CArray<VObj::CRect> FindFrames() const;
    /// The lines through words.
    VObj::CArray<VObj::CRect> FindStrikes() const;
    /// Where such a line lies between letters: those would not be read better without it.
    VObj::CArray<VObj::CRect> FindFreeParts(const VObj::CRect& strike) const;
    /// A page that has only the broken rules between the parts of a text, which would be read as letters.
    CPix FindRules() const;
    /// The lines of a frame, which letters may touch, in the place around it.
    CPix GetLines(const VObj::CRect& frame, const VObj::CRect& around) const;

private:
    PIX* ink;
    PIX* shades;
    int32_t inch;
    int32_t thickest;
    int32_t near;
    VObj::CArray<CLine> lines;

    VObj::CArray<CLine> FindLevelLines() const;
    VObj::CArray<CLine> Join(VObj::CArray<VObj::CRect> pieces) const;
    CRow MeasureRow(const VObj::CRect& piece) const;
    VObj::CArray<VObj::CRect> FindRows() const;
    bool IsRule(const CLine& line) const;
    VObj::CInterval FindRowsAlone(int32_t x, const VObj::CRect& piece) const;
    void AddRule(const VObj::CRect& piece, PIX* rules) const;
    bool GoesOn(const CLine& line, const VObj::CRect& piece) const;
    CInked FindInked(const VObj::CRect& place, bool areRows = false) const;
    bool HasUpright(int32_t x, int32_t top, int32_t bottom, double share = 0.85) const;
    bool IsCorner(int32_t x, const VObj::CRect& line, int32_t height) const;
    VObj::COptional<VObj::CRect> FindFrame(const CLine& top, const CLine& bottom, bool mayBeInPieces) const;
    VObj::CArray<VObj::CRect> FindFrames(bool mayBeInPieces) const;
    bool IsFilled(const VObj::CRect& frame) const;
    bool HasLetterBeside(const VObj::CRect& frame) const;
    bool IsInColumn(const VObj::CRect& frame) const;
    bool IsHead(const VObj::CRect& frame) const;
    bool HangsFromLetters(const VObj::CRect& frame) const;
    bool IsFrameOfWords(const VObj::CRect& frame) const;
    CPix GetSides(PIX* part, int32_t height) const;
    bool IsInLineOfText(const VObj::CRect& line) const;
    CInked FindLetters(const VObj::CRect& line, int32_t close) const;
    bool IsStrike(const VObj::CRect& line) const;
    int32_t FollowPale(const VObj::CRect& line, int32_t end, int32_t way) const;
};

std::ptrdiff_t CountFree(const CInked& inked) {
    return std::ranges::count(inked, 0);
}

CInked CLineSeeker::FindInked(const VObj::CRect& place, bool areRows) const {
    const CPix part = Cut(ink, place);
    const CNumbers counts(part == nullptr ? nullptr
                          : areRows       ? pixCountPixelsByRow(part.get(), nullptr)
                                          : pixCountPixelsByColumn(part.get()));
    CInked inked;
    for (l_int32 i = 0; counts != nullptr && i < numaGetCount(counts.get()); ++i) {
        l_int32 black = 0;
        numaGetIValue(counts.get(), i, &black);
        inked.push_back(black > 0 ? 1 : 0);
    }
    return inked;
}

bool CLineSeeker::HasUpright(int32_t x, int32_t top, int32_t bottom, double share) const {
    const CInked rows = FindInked({x - near, top, x + near, bottom}, true);
    return !rows.empty() && static_cast<double>(CountFree(rows)) < (1 - share) * static_cast<double>(rows.size());
}

bool CLineSeeker::IsCorner(int32_t x, const VObj::CRect& line, int32_t height) const {
    return HasUpright(x, line.top - height, line.top) || HasUpright(x, line.bottom, line.bottom + height);
}

/// Where a frame ends and another one begins, there are corners.
bool CLineSeeker::GoesOn(const CLine& line, const VObj::CRect& piece) const {
    const VObj::CRect& last = line.lastPiece;
    const int32_t gap = piece.left - last.right;
    return gap < inch / 3 && piece.top < last.bottom + near && last.top < piece.bottom + near &&
           (gap < inch / 25 || !(IsCorner(last.right, last, inch / 20) && IsCorner(piece.left, piece, inch / 20)));
}

/// Those longer than the strokes of letters. They may slope a little.
VObj::CArray<CLine> CLineSeeker::FindLevelLines() const {
    const CPix thick = Checked(pixDilateBrick(nullptr, ink, 1, 3));
    const CPix pieces = FindBricks(thick.get(), inch / 12, 1);
    pixSubtract(pieces.get(), pieces.get(), FindBricks(pieces.get(), 1, 2 * thickest).get());
    VObj::CArray<CLine> level = Join(FindShapes(pieces.get()));
    std::erase_if(level, [this](const CLine& line) { return line.longest * 6 < inch; });
    std::ranges::sort(level, {}, [](const CLine& line) { return line.rect.top; });
    return level;
}

/// Pieces that follow each other.
VObj::CArray<CLine> CLineSeeker::Join(VObj::CArray<VObj::CRect> pieces) const {
    constexpr std::size_t most = 5'000;  // more are a pattern
    if (pieces.size() > most) {
        return {};
    }
    std::ranges::sort(pieces, {}, &VObj::CRect::left);
    VObj::CArray<CLine> joined;
    for (const VObj::CRect& piece : pieces) {
        const auto known = std::ranges::find_if(joined, [&](const CLine& line) { return GoesOn(line, piece); });
        (known != joined.end() ? *known : joined.emplace_back()).Add(piece);
    }
    return joined;
}

/// The box between two lines, if it has sides. They may go on beyond it, as where one frame touches the next, or end
/// before the corners where they are in pieces; then the sides may be so, too.
VObj::COptional<VObj::CRect> CLineSeeker::FindFrame(const CLine& top, const CLine& bottom, bool mayBeInPieces) const {
    VObj::CRect frame{std::max(top.rect.left, bottom.rect.left), top.rect.top,
                      std::min(top.rect.right, bottom.rect.right),
                      std::min(bottom.rect.bottom, bottom.rect.top + thickest)};
    const double leastOfSide = mayBeInPieces ? 0.65 : 0.85;  // more than a letter has
    const auto findSide = [&](int32_t nearest, int32_t furthest, int32_t way) -> VObj::COptional<int32_t> {
        for (int32_t x = nearest; std::abs(x - nearest) < inch / (mayBeInPieces ? 4 : 5); x += way * near) {
            if (HasUpright(x - way * near, frame.top, frame.bottom, leastOfSide)) {
                return x;
            }
        }
        return !mayBeInPieces && HasUpright(furthest - way * near, frame.top, frame.bottom, 0.3)
                   ? VObj::COptional<int32_t>(furthest)
                   : std::nullopt;
    };
    const auto isSide = [&](const CLine& line) {  // the tops of letters in a row are shorter
        return 2 * line.inked > Width(frame) && 10 * line.longest > 9 * Height(frame);
    };
    if (Height(frame) < inch / 10 || Width(frame) < Height(frame) || !isSide(top) || !isSide(bottom) ||
        (!mayBeInPieces && 5 * std::max(top.longest, bottom.longest) < 3 * Width(frame))) {
        return std::nullopt;
    }
    const auto left = findSide(frame.left, std::min(top.rect.left, bottom.rect.left), -1);
    if (!left) {
        return std::nullopt;
    }
    const auto right = findSide(frame.right, std::max(top.rect.right, bottom.rect.right), 1);
    if (!right) {
        return std::nullopt;
    }
    frame.left = *left;
    frame.right = *right;
    return frame;
}

/// Whether several letters fill a frame from side to side, with no more room than behind the number of a heading, and
/// few reach below their line unless that is whole: the feet of letters may look like one, too.
bool CLineSeeker::IsFilled(const VObj::CRect& frame) const {
    const CInked below = FindInked(
        {frame.left + thickest, frame.bottom - Height(frame) / 5, frame.right - thickest, frame.bottom - thickest});
    if (CountFree(below) * 2 < std::ssize(below) &&
        CountFree(FindInked({frame.left, frame.bottom - thickest, frame.right, frame.bottom})) > 0) {
        return false;
    }
    const CInked columns = FindInked(Widened(frame, -thickest, -Height(frame) / 4));
    int32_t gap = 0;
    int32_t gaps = 0;
    for (const uint8_t isInked : columns) {
        gap = isInked != 0 ? 0 : gap + 1;
        gaps += gap == 1 ? 1 : 0;
        if (gap > Height(frame)) {
            return false;
        }
    }
    const std::ptrdiff_t first = std::ranges::find(columns, 1) - columns.begin();
    return gaps > 2 && std::max<std::ptrdiff_t>(first, gap) * 3 < Height(frame);
}

/// Whether a line of text goes on right beside a frame.
bool CLineSeeker::HasLetterBeside(const VObj::CRect& frame) const {
    const int32_t room = Height(frame) * 2 / 3;
    const int32_t top = frame.top + thickest;
    const int32_t bottom = frame.bottom - thickest;
    CInked before = FindInked({frame.left - room, top, frame.left, bottom});
    std::ranges::reverse(before);
    const auto isApart = [](const CInked& columns) {  // unlike what the frame lies on
        return std::find(std::ranges::find(columns, 0), columns.end(), 1) != columns.end();
    };
    return isApart(before) || isApart(FindInked({frame.right, top, frame.right + room, bottom}));
}

/// Whether a side goes on above and below, as those of the cells in a column.
bool CLineSeeker::IsInColumn(const VObj::CRect& frame) const {
    const int32_t further = Height(frame) / 2;
    return std::ranges::any_of(std::array{frame.left + near, frame.right - near}, [&](int32_t side) {
        return HasUpright(side, frame.top - further, frame.top) &&
               HasUpright(side, frame.bottom, frame.bottom + further);
    });
}

/// Whether both sides go on far below, as those of a head do, and not around the next text. Grains of its tint may fill
/// it.
bool CLineSeeker::IsHead(const VObj::CRect& frame) const {
    const auto goesOn = [&](int32_t x) { return HasUpright(x, frame.bottom, frame.bottom + 3 * Height(frame)); };
    const CInked below = FindInked(Widened({frame.left, frame.bottom, frame.right, frame.bottom + Height(frame)},
                                           -2 * thickest, -Height(frame) / 4));
    return 2 * CountFree(below) > std::ssize(below) &&
           std::ranges::all_of(std::array{frame.left, frame.right}, [&](int32_t side) {
               return goesOn(side - 2 * near) || goesOn(side) || goesOn(side + 2 * near);
           });
}

/// Whether many letters stand on the top of a frame: it is the line below underlined words, or the feet of small
/// letters that touch each other.
bool CLineSeeker::HangsFromLetters(const VObj::CRect& frame) const {
    constexpr std::ptrdiff_t many = 8;
    const int32_t height = inch / 25;
    const CPix above = Cut(ink, {frame.left, frame.top - height, frame.right, frame.top});
    if (above == nullptr) {
        return false;
    }
    const auto isStem = [=](const VObj::CRect& stroke) { return Width(stroke) < height; };
    const VObj::CArray<VObj::CRect> strokes = FindShapes(FindBricks(above.get(), 1, height).get());
    const std::ptrdiff_t count = std::ranges::count_if(strokes, isStem);
    return count >= many && count * Height(frame) > Width(frame);
}

/// The lines of a table go on beyond its cells.
bool CLineSeeker::IsFrameOfWords(const VObj::CRect& frame) const {
    const int32_t corner = inch / 25;
    int32_t goingOn = 0;
    for (const int32_t y : {frame.top, frame.bottom - thickest}) {
        goingOn += CountFree(FindInked({frame.left - corner, y, frame.left, y + thickest})) == 0 ? 1 : 0;
        goingOn += CountFree(FindInked({frame.right, y, frame.right + corner, y + thickest})) == 0 ? 1 : 0;
    }
    return goingOn <= 1 && IsFilled(frame) && (goingOn == 0 || !IsInColumn(frame)) && !IsHead(frame) &&
           !HangsFromLetters(frame);
}

VObj::CArray<VObj::CRect> CLineSeeker::FindFrames(bool mayBeInPieces) const {
    VObj::CArray<VObj::CRect> frames;
    for (auto top = lines.begin(); top != lines.end(); ++top) {
        for (auto next = top + 1; next != lines.end() && next->rect.top - top->rect.top <= inch * 3 / 10; ++next) {
            const VObj::COptional<VObj::CRect> frame = FindFrame(*top, *next, mayBeInPieces);
            if (frame && IsFrameOfWords(*frame)) {
                frames.push_back(*frame);
            }
        }
    }
    return frames;
}

/// A text that stands alone may be framed by itself, unless there are several frames within lines. Beside these, a scan
/// may have left only pieces of others.
VObj::CArray<VObj::CRect> CLineSeeker::FindFrames() const {
    constexpr std::ptrdiff_t several = 3;
    VObj::CArray<VObj::CRect> frames = FindFrames(false);
    const auto alone =
        std::ranges::stable_partition(frames, [this](const VObj::CRect& frame) { return HasLetterBeside(frame); });
    if (alone.begin() - frames.begin() < several) {
        frames.erase(alone.begin(), alone.end());
        return frames;
    }
    for (const VObj::CRect& broken : FindFrames(true)) {
        if (std::ranges::none_of(
                frames, [&](const VObj::CRect& known) { return 2 * Height(Common(known, broken)) > Height(broken); })) {
            frames.push_back(broken);
        }
    }
    return frames;
}

/// Whether there is free paper not far above and below.
bool CLineSeeker::IsInLineOfText(const VObj::CRect& line) const {
    const int32_t furthest = inch / 8;
    const auto isFree = [&](int32_t y) {
        const CPix row = Cut(ink, {line.left, y, line.right, y + 1});
        return row == nullptr || GetBlackShare(row.get()) < 0.08f;
    };
    bool isAbove = false;
    bool isBelow = false;
    for (int32_t i = thickest; i < furthest; ++i) {
        isAbove |= isFree(line.top - i);
        isBelow |= isFree(line.bottom + i);
    }
    return isAbove && isBelow;
}

/// For each column of a line, whether there is ink so close above (1), below (2) or both.
CInked CLineSeeker::FindLetters(const VObj::CRect& line, int32_t close) const {
    CInked letters = FindInked({line.left, line.top - close, line.right, line.top});
    const CInked below = FindInked({line.left, line.bottom, line.right, line.bottom + close});
    letters.resize(std::min(letters.size(), below.size()));
    for (std::size_t i = 0; i < letters.size(); ++i) {
        letters[i] = static_cast<uint8_t>(letters[i] | below[i] << 1);
    }
    return letters;
}

/// Also those above a point and below the arm of an "r", but short lines may be bars of letters side by side, as in
/// Korean. What reaches far beyond the last letter strikes out a dash.
VObj::CArray<VObj::CRect> CLineSeeker::FindFreeParts(const VObj::CRect& strike) const {
    const CInked letters = FindLetters(strike, inch / 40);
    const CInked touching = FindLetters(strike, std::max(inch / 200, 1));
    const auto beforeDash = std::find_if(letters.rbegin(), letters.rend(), [](uint8_t letter) { return letter != 0; });
    const std::ptrdiff_t dash = beforeDash - letters.rbegin();
    const bool isSure = 2 * Width(strike) > inch;
    VObj::CArray<VObj::CRect> free;
    for (std::size_t i = 0; i < letters.size() - (dash * 25 > inch ? static_cast<std::size_t>(dash) : 0); ++i) {
        const int32_t x = strike.left + static_cast<int32_t>(i);
        if (letters[i] == 0 || (isSure && letters[i] != 3 && touching[i] == 0)) {
            if (free.empty() || free.back().right < x) {
                free.push_back({x, strike.top, x, strike.bottom});
            }
            free.back().right = x + 1;
        }
    }
    return free;
}

bool CLineSeeker::IsStrike(const VObj::CRect& line) const {
    if (Height(line) > 2 * thickest) {
        return false;
    }
    const CInked letters = FindLetters(line, inch / 40);
    const CInked own = FindInked(line);
    int32_t parts = 0;
    int32_t gaps = 0;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        parts += letters[i] == 0 && (i == 0 || letters[i - 1] != 0) ? 1 : 0;
        gaps += letters[i] == 0 && own[i] == 0 ? 1 : 0;
    }
    const bool isBarOfLetter = parts < 3;  // as of a large "H"
    const bool areSmeared = 7 * CountFree(letters) < Width(line);
    const bool isOfTable = IsCorner(line.left, line, inch / 8) || IsCorner(line.right, line, inch / 8);
    return !isBarOfLetter && !areSmeared && !isOfTable && std::ranges::count(letters, 3) * 6 > Width(line) &&
           gaps * 3 < CountFree(letters) && IsInLineOfText(line);
}

/// How far a line goes on between letters where it is too pale to be ink.
int32_t CLineSeeker::FollowPale(const VObj::CRect& line, int32_t end, int32_t way) const {
    constexpr uint32_t palest = 200;
    const int32_t widestLetter = inch / 8;
    const auto isSeen = [&](int32_t x) {
        bool isDark = false;
        for (int32_t y = std::max(line.top, 0); y < std::min(line.bottom, pixGetHeight(shades)); ++y) {
            isDark |= GET_DATA_BYTE(GetRow(shades, y), x) < palest;
        }
        return isDark;
    };
    for (int32_t x = end; x >= 0 && x < pixGetWidth(shades) && std::abs(x - end) < widestLetter; x += way) {
        const CInked letter = FindLetters({x, line.top, x + 1, line.bottom}, inch / 40);
        if (letter.empty() || (letter.front() == 0 && !isSeen(x))) {
            break;
        }
        end = letter.front() == 0 ? x : end;
    }
    return end;
}

VObj::CArray<VObj::CRect> CLineSeeker::FindStrikes() const {
    VObj::CArray<VObj::CRect> strikes;
    for (const CLine& each : lines) {
        const VObj::CRect& line = each.rect;
        if (IsStrike(line)) {
            strikes.push_back(
                {FollowPale(line, line.left, -1), line.top, FollowPale(line, line.right - 1, 1) + 1, line.bottom});
        }
    }
    return strikes;
}

/// The upright lines at the ends of a part. Where a scan has broken one, its pieces are still thinner than letters.
CPix CLineSeeker::GetSides(PIX* part, int32_t height) const {
    CPix sides = FindBricks(part, 1, height * 4 / 5);
    const VObj::CRect whole = BoundsOf(part);
    Fill(sides.get(), Widened(whole, -2 * thickest, 0), PIX_CLR);
    const CPix pieces = Checked(pixSubtract(nullptr, part, FindBricks(part, near + 1, 1).get()));
    pixCloseSafeBrick(pieces.get(), pieces.get(), 1, inch / 40);
    const CPix thin = FindBricks(pieces.get(), 1, inch / 20);
    for (const int32_t left : {0, whole.right - 2 * thickest}) {
        const VObj::CRect end{left, 0, left + 2 * thickest, whole.bottom};
        if (const CPix found = Cut(sides.get(), end); found != nullptr && GetBlackShare(found.get()) == 0) {
            pixRasterop(sides.get(), end.left, 0, Width(end), Height(end), PIX_SRC, thin.get(), end.left, 0);
        }
    }
    return sides;
}

CPix CLineSeeker::GetLines(const VObj::CRect& frame, const VObj::CRect& around) const {
    const CPix part = Cut(ink, around);
    CPix found = FindBricks(part.get(), inch / 12, 1);
    const CPix uprights = GetSides(part.get(), Height(frame));
    const VObj::CRect whole = BoundsOf(part.get());
    Fill(found.get(), Widened(whole, 0, -2 * thickest), PIX_CLR);
    Fill(found.get(), {0, 0, frame.left - around.left, Height(whole)}, PIX_CLR);
    Fill(found.get(), {frame.right - around.left, 0, Width(whole), Height(whole)}, PIX_CLR);
    pixOr(found.get(), found.get(), uprights.get());
    pixDilateBrick(found.get(), found.get(), 5, 5);
    return found;
}

/// Whether a row of dots and strokes goes on where there is no letter above or below.
CRow CLineSeeker::MeasureRow(const VObj::CRect& piece) const {
    const CInked own = FindInked(piece);
    const CInked letters = FindLetters(piece, inch / 12);
    CRow row{piece};
    for (std::size_t i = 0; i < letters.size(); ++i) {
        row.free += letters[i] == 0 ? 1 : 0;
        if (letters[i] == 0 && own[i] != 0) {
            const int32_t x = piece.left + static_cast<int32_t>(i);
            ++row.inked;
            row.alone = {std::min(row.alone.begin, x), x + 1};
        }
        row.gaps += i > 0 && own[i] == 0 && own[i - 1] != 0 ? 1 : 0;
    }
    return row;
}

/// From side to side of a text. Those of forms, to write on, begin behind a word or end before one, whose feet seem to
/// belong to them; and a clean line does no harm.
bool CLineSeeker::IsRule(const CLine& line) const {
    constexpr int32_t few = 8;
    const VObj::CRect& rect = line.rect;
    const auto isFree = [&](int32_t left, int32_t right) {
        const CInked beside = FindInked({left, rect.top - 2 * thickest, right, rect.bottom});
        return CountFree(beside) == std::ssize(beside);
    };
    CRow all{rect};
    for (const VObj::CRect& piece : line.pieces) {
        all.Add(MeasureRow(piece));
    }
    const int32_t beside = inch / 10;
    const bool reachesSides = all.alone.begin - rect.left < inch / 15 && rect.right - all.alone.end < inch / 15;
    return all.GoesOnAlone() && reachesSides && all.gaps > few && Height(rect) <= 2 * thickest + Width(rect) / 50 &&
           isFree(rect.left - beside, rect.left - near) && isFree(rect.right + near, rect.right + beside) &&
           !IsCorner(rect.left, rect, inch / 8) && !IsCorner(rect.right, rect, inch / 8);
}

/// Also the heads or feet of letters in a line seem to be a row, but for those beside a rule it is known to be none.
VObj::CArray<VObj::CRect> CLineSeeker::FindRows() const {
    constexpr int32_t smallest = 8;
    const int32_t letter = MeasureUsualLetters(FindShapes(ink), smallest);
    const CPix joined = Checked(pixSubtract(nullptr, ink, FindBricks(ink, 1, thickest + 2).get()));
    pixDilateBrick(joined.get(), joined.get(), 1, 3);
    pixCloseSafeBrick(joined.get(), joined.get(), inch / 10, 1);
    const CPix pieces = FindBricks(joined.get(), inch / 3, 1);
    pixSubtract(pieces.get(), pieces.get(),
                FindBricks(pieces.get(), 1, std::clamp(letter / 2, near, 2 * thickest)).get());
    VObj::CArray<VObj::CRect> rows = FindShapes(pieces.get());
    constexpr std::size_t most = 2'000;  // more are a pattern
    if (rows.size() > most) {
        return {};
    }
    VObj::CArray<VObj::CRect> sure;
    std::ranges::copy_if(rows, std::back_inserter(sure),
                         [&](const VObj::CRect& row) { return MeasureRow(row).GoesOnAlone(); });
    std::erase_if(rows, [&](const VObj::CRect& row) {
        return std::ranges::find(sure, row) == sure.end() && std::ranges::any_of(sure, [&](const VObj::CRect& rule) {
                   return !Common(Widened(rule, 0, inch / 12), row).IsEmpty();
               });
    });
    return rows;
}

/// The rows that a column of a rule fills, unless a letter touches it there; empty for none.
VObj::CInterval CLineSeeker::FindRowsAlone(int32_t x, const VObj::CRect& piece) const {
    constexpr int32_t free = 3;
    VObj::CInterval rows{INT32_MAX, INT32_MIN};
    for (int32_t y = std::max(piece.top - free, 0); y < std::min(piece.bottom + free, pixGetHeight(ink)); ++y) {
        if (GET_DATA_BIT(GetRow(ink, y), x) != 0) {
            rows = {std::min(rows.begin, y), y + 1};
        }
    }
    return rows.begin >= piece.top && rows.end <= piece.bottom ? rows : VObj::CInterval();
}

/// Where letters stand on a rule or hang from it, it goes on as beside them.
void CLineSeeker::AddRule(const VObj::CRect& piece, PIX* rules) const {
    VObj::CInterval last;
    int32_t done = piece.left;
    const auto add = [&](int32_t end, const VObj::CInterval& next) {
        const int32_t top = std::min(last.begin, next.begin);
        const int32_t bottom = std::max(last.end, next.end);
        const int32_t pale = end - done == 1 ? 2 : 1;  // rows at its edges
        Fill(rules, {done, top - pale, end, bottom + pale}, PIX_SET);
        done = end;
    };
    for (int32_t x = piece.left; x < piece.right; ++x) {
        if (const VObj::CInterval rows = FindRowsAlone(x, piece); rows.begin < rows.end) {
            last = last.begin < last.end ? last : rows;
            add(x + 1, rows);
            last = rows;
        }
    }
    if (last.begin < last.end) {
        add(piece.right, last);
    }
}

/// A single one may be a line to write on; those of receipts all go from side to side.
CPix CLineSeeker::FindRules() const {
    constexpr std::size_t fewest = 3;
    CPix rules = Checked(pixCreateTemplate(ink));
    VObj::CArray<CLine> found = Join(FindRows());
    if (found.size() < fewest) {
        return rules;
    }
    const int32_t shortest = std::min(2 * inch, Width(FrameOf(FindShapes(ink))) / 2);
    std::erase_if(found, [&](const CLine& line) {
        return Width(line.rect) <= shortest || line.inked * 10 <= 7 * Width(line.rect) || !IsRule(line);
    });
    for (const CLine& line : found) {
        const auto isAsLong = [&](const CLine& other) {
            return std::abs(other.rect.left - line.rect.left) < inch / 10 &&
                   std::abs(other.rect.right - line.rect.right) < inch / 10;
        };
        if (std::ranges::count_if(found, isAsLong) >= std::ptrdiff_t{fewest}) {
            std::ranges::for_each(line.pieces, [&](const VObj::CRect& piece) { AddRule(piece, rules.get()); });
        }
    }
    return rules;
}

/// The picture as it was scanned keeps them.
void Erase(PIX* lines, CPagePix& pix) {
    pix.binary = Checked(pixSubtract(nullptr, pix.binary.get(), lines));
    pix.normalized = Checked(pixCopy(nullptr, pix.normalized.get()));
    pixSetMasked(pix.normalized.get(), lines, 255);
}

/// All but the reader keeps them.
void Hide(PIX* rules, CPagePix& pix) {
    if (GetBlackShare(rules) > 0) {
        pix.normalized = Checked(pixCopy(nullptr, pix.normalized.get()));
        pixSetMasked(pix.normalized.get(), rules, 255);
    }
}

}  // namespace

void EraseLines(PIX* lines, int32_t resolution, CPagePix& pix) {
    Erase(lines, pix);
    // Nor do faint lines that stay in the grey picture make a table.
    const int32_t wider = resolution / 20;
    pix.gray = Checked(pixCopy(nullptr, pix.gray.get()));
    pixCombineMasked(pix.gray.get(), CloseGray(pix.gray.get(), wider, wider).get(), lines);
}

VObj::CArray<VObj::CRect> RemoveLinesOnWords(CPagePix& pix, int32_t resolution) {
    const CLineSeeker seeker(pix, resolution);
    const VObj::CArray<VObj::CRect> frames = seeker.FindFrames();
    VObj::CArray<VObj::CRect> strikes = seeker.FindStrikes();
    Hide(seeker.FindRules().get(), pix);
    if (frames.empty() && strikes.empty()) {
        return strikes;
    }
    const CPix lines = Checked(pixCreateTemplate(pix.binary.get()));
    for (const VObj::CRect& frame : frames) {
        const VObj::CRect around = Common(Widened(frame, 1, 4), BoundsOf(lines.get()));
        pixRasterop(lines.get(), around.left, around.top, Width(around), Height(around), PIX_SRC | PIX_DST,
                    seeker.GetLines(frame, around).get(), 0, 0);
    }
    for (const VObj::CRect& strike : strikes) {
        for (const VObj::CRect& part : seeker.FindFreeParts(strike)) {
            Fill(lines.get(), Widened(part, 0, 1), PIX_SET);
        }
    }
    EraseLines(lines.get(), resolution, pix);
    return strikes;
}

VObj::CArray<VObj::CRect> TakeDashes(CPagePix& pix, int32_t resolution) {
    const VObj::CArray<VObj::CRect> shapes = FindShapes(pix.binary.get());
    const VObj::CArray<VObj::CRect> rules = FindDashedRules(shapes, resolution).lines;
    VObj::CArray<VObj::CRect> boxes = FindDashedBoxes(shapes, rules, resolution);
    if (!boxes.empty()) {
        const CPix sides = Checked(pixCreateTemplate(pix.binary.get()));
        const int32_t thickness = resolution / 20;
        for (const VObj::CRect& box : boxes) {
            Fill(sides.get(), {box.left, box.top, box.left + thickness, box.bottom}, PIX_SET);
            Fill(sides.get(), {box.right - thickness, box.top, box.right, box.bottom}, PIX_SET);
        }
        Erase(sides.get(), pix);
    }
    if (!rules.empty()) {
        pix.normalized = Checked(pixCopy(nullptr, pix.normalized.get()));
        for (const VObj::CRect& rule : rules) {
            Fill(pix.normalized.get(), Widened(rule, 2, 2), PIX_SET);
        }
    }
    return boxes;
}

}  // namespace Recognition
