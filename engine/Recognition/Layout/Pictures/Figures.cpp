#include "Recognition/Layout/Pictures/Figures.h"

#include "Recognition/Layout/Pictures/LettersInLine.h"
#include "Recognition/Layout/Pictures/Panels.h"
#include "Recognition/Layout/Words/JoinedWords.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Page/CleanPage.h"
#include "Recognition/Page/Shapes.h"
#include "Text/Captions.h"

#include <algorithm>

namespace Recognition {

namespace {

constexpr int32_t Scale = 4;

/// All that is drawn, tinted or dark, with what lies inside. Null for too small a picture.
CPix FindCovered(const CStraightPage& page) {
    const CPix small(pixScaleAreaMap(page.pix.gray.get(), 1.0f / Scale, 1.0f / Scale));
    if (small == nullptr) {
        return nullptr;
    }
    CPix covered = Checked(pixThresholdToBinary(small.get(), MeasurePaper(page.pix.gray.get()) * 19 / 20));
    for (const VObj::CRect& zone : page.invertedZones) {
        Fill(covered.get(), Reduced(zone, Scale), PIX_SET);
    }
    const int32_t gap = page.resolution / Scale / 25 | 1;
    covered = Checked(pixCloseSafeBrick(nullptr, covered.get(), gap, gap));
    pixOr(covered.get(), covered.get(), Checked(pixHolesByFilling(covered.get(), 4)).get());
    return covered;
}

/// Whether there are lines or several grounds in a box, rather than a text alone. Dark ones are windows.
bool HoldsMoreThanText(const CStraightPage& page, const VObj::CRect& box) {
    if (std::ranges::any_of(page.invertedZones, [&](const VObj::CRect& zone) { return CoversMost(box, zone); })) {
        return true;
    }
    const int32_t edge = page.resolution / 20;
    const int32_t line = page.resolution / 3;
    const VObj::CRect inside = Widened(box, -edge, -edge);
    const CPix ink = Cut(page.pix.binary.get(), inside);
    if (ink == nullptr) {
        return false;
    }
    if (GetBlackShare(FindBricks(ink.get(), line, 1).get()) > 0 ||
        GetBlackShare(FindBricks(ink.get(), 1, line).get()) > 0) {
        return true;
    }
    const int32_t letter = std::max(page.resolution / Scale / 10, 5) | 1;
    const CPix small = Checked(pixScaleAreaMap(Cut(page.pix.gray.get(), inside).get(), 1.0f / Scale, 1.0f / Scale));
    const CPix levels = CloseGray(small.get(), letter, letter);
    l_uint32 darkest = 0;
    l_uint32 lightest = 0;
    return pixGetRankValue(levels.get(), 1, 0.05f, &darkest) == 0 &&
           pixGetRankValue(levels.get(), 1, 0.95f, &lightest) == 0 && darkest * 20 < lightest * 19;
}

/// The lines beside a box that are above it, or below it.
VObj::CArray<VObj::CRect> FindLinesBeside(const VObj::CRect& box, bool areBelow,
                                          const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const VObj::CRect beside{box.left - resolution, areBelow ? box.bottom : box.top - resolution,
                             box.right + resolution, areBelow ? box.bottom + resolution : box.top};
    VObj::CArray<VObj::CRect> letters;
    std::ranges::copy_if(shapes, std::back_inserter(letters),
                         [&](const VObj::CRect& shape) { return CoversMost(beside, shape); });
    VObj::CArray<VObj::CRect> lines;
    for (const CPiece& line : JoinRows(FindSeenWords(std::move(letters), resolution))) {
        if (line.rect.left < box.right && line.rect.right > box.left) {
            lines.push_back(line.rect);
        }
    }
    return lines;
}

/// Whether a line right beside a box calls that a figure: a name may follow its number there without a point between
/// them, but no sentence.
bool IsCaption(VObj::CUnicodeStringView line) {
    const std::size_t number = line.find(u' ');
    constexpr std::size_t longest = 4;
    if (line.starts_with(u'F') && number <= longest && line[number - 1] == u'.' && line.size() < 2 * longest) {
        return true;  // "FIG. 5" in small capitals may be read as "Fic. 5"
    }
    const std::size_t next = number != line.npos ? line.find_first_of(u" \n", number + 1) : line.npos;
    const bool isSentence = next != line.npos && next + 1 < line.size() && TextLayout::IsSmallLetter(line[next + 1]);
    const VObj::CUnicodeString begin =
        isSentence ? VObj::CUnicodeString(line) : VObj::CUnicodeString(line.substr(0, next)) + u":";
    return TextLayout::FindCaption(begin) == TextLayout::EStyleRole::PictureCaption;
}

/// Whether the line next to a box, above or below it, says that it is a figure.
bool HasCaption(const VObj::CRect& box, const VObj::CArray<VObj::CRect>& shapes, const CPlaceReader& reader,
                int32_t resolution) {
    const int32_t furthest = resolution / 2;
    const int32_t edge = resolution / 50;
    return std::ranges::any_of(std::initializer_list<bool>{true, false}, [&](bool isBelow) {
        const VObj::CArray<VObj::CRect> lines = FindLinesBeside(box, isBelow, shapes, resolution);
        if (lines.empty()) {
            return false;
        }
        const VObj::CRect next = isBelow ? std::ranges::min(lines, {}, &VObj::CRect::top)
                                         : std::ranges::max(lines, {}, &VObj::CRect::bottom);
        const int32_t room = isBelow ? next.top - box.bottom : box.top - next.bottom;
        return room < furthest && IsCaption(reader.Read({Widened(next, edge, edge)}).text);
    });
}

/// The lines of a text within a drawing: labels are shorter, and narrow.
CPieces FindLongLines(const VObj::CRect& drawing, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr int32_t longestLabel = 25;
    VObj::CArray<VObj::CRect> letters;
    std::ranges::copy_if(shapes, std::back_inserter(letters),
                         [&](const VObj::CRect& shape) { return CoversMost(drawing, shape); });
    CPieces lines = JoinWords(FindSeenWords(std::move(letters), resolution));
    std::erase_if(lines, [&](const CPiece& line) {
        return line.letterCount <= longestLabel || 2 * Width(line.rect) <= Width(drawing);
    });
    return lines;
}

/// Whether there is a text within a drawing, or all of it is one.
bool HoldsText(const VObj::CRect& drawing, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::size_t mostLong = 2;
    return FindLongLines(drawing, shapes, resolution).size() > mostLong;
}

/// Whether a box ends with a line of text: a note that stands close below it has grown together with it.
bool EndsWithNote(const VObj::CRect& box, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const int32_t height = resolution / 6;
    return !FindLongLines({box.left, box.bottom - height, box.right, box.bottom + height / 4}, shapes, resolution)
                .empty();
}

/// Whether the caption of a figure stands below a drawing, with a few labels between them at most.
bool HasCaptionBelowLabels(const VObj::CRect& drawing, const VObj::CArray<VObj::CRect>& shapes,
                           const CPlaceReader& reader, int32_t resolution) {
    constexpr std::size_t mostLabels = 3;
    const int32_t edge = resolution / 50;
    VObj::CArray<VObj::CRect> lines = FindLinesBeside(drawing, true, shapes, resolution);
    std::ranges::sort(lines, {}, &VObj::CRect::top);
    const auto isLong = [&](const VObj::CRect& line) { return 2 * Width(line) > Width(drawing); };
    const auto next = std::ranges::find_if(lines, isLong);
    const auto end = lines.begin() + std::min<std::ptrdiff_t>(next - lines.begin(), mostLabels) + 1;
    return std::any_of(lines.begin(), std::min(end, lines.end()), [&](const VObj::CRect& line) {
        return IsCaption(reader.Read({Widened(line, edge, edge)}).text);
    });
}

/// Whether a drawing is the round seal of an authority or a company, rather than a large letter or an empty ring.
bool IsSeal(const VObj::CRect& drawing, PIX* covered, PIX* ink, const VObj::CArray<VObj::CRect>& shapes) {
    constexpr float least = 0.7f;  // a circle fills 79 % of its square
    constexpr float leastInk = 0.03f;
    const VObj::CRect all = BoundsOf(covered);
    const int32_t width = all.right / 9;
    const int32_t height = all.bottom / 9;
    const auto isFree = [&](int32_t x, int32_t y) {
        return GetBlackShare(Cut(covered, {x, y, x + width, y + height}).get()) == 0;
    };
    return 5 * all.right > 4 * all.bottom && 5 * all.bottom > 4 * all.right && GetBlackShare(covered) > least &&
           isFree(0, 0) && isFree(all.right - width, 0) && isFree(0, all.bottom - height) &&
           isFree(all.right - width, all.bottom - height) &&
           GetBlackShare(Cut(ink, Widened(drawing, -Width(drawing) / 4, -Height(drawing) / 4)).get()) > leastInk &&
           !StandsInLine(ink, drawing, shapes);
}

/// Whether a small drawing may be an emblem: many parts in a square or a ring.
bool MayBeEmblem(const VObj::CRect& drawing, float share, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr float least = 0.7f;
    constexpr std::ptrdiff_t fewestParts = 5;
    const auto [shorter, longer] = std::minmax({Width(drawing), Height(drawing)});
    const auto isPart = [&](const VObj::CRect& shape) { return CoversMost(drawing, shape); };
    return 3 * shorter >= resolution && longer <= resolution && 3 * longer <= 4 * shorter && share >= least &&
           std::ranges::count_if(shapes, isPart) >= fewestParts;
}

/// Adds emblems that can't be read. Where there are many, they are the texts of cells.
void AddEmblems(const VObj::CArray<VObj::CRect>& emblems, const CPlaceReader& reader, CFigures& figures) {
    constexpr std::size_t most = 3;
    constexpr int32_t largeLetter = 2;  // may be taken for two letters, but stripes for many
    if (emblems.size() <= most) {
        std::ranges::copy_if(emblems, std::back_inserter(figures.boxes), [&](const VObj::CRect& emblem) {
            const int32_t letters = reader.CountSureLetters(emblem);
            return (letters == 0 || letters > largeLetter) && !reader.HasSureWord({emblem});
        });
    }
}

/// Whether a box has a ground between the white of paper and the black of letters.
bool IsTinted(const CStraightPage& page, const VObj::CRect& box) {
    l_uint32 ground = 0;
    const int32_t paper = MeasurePaper(page.pix.gray.get());
    return pixGetRankValue(Cut(page.pix.gray.get(), box).get(), 1, 0.5f, &ground) == 0 &&
           static_cast<int32_t>(ground) * 20 < paper * 19 && static_cast<int32_t>(ground) * 2 > paper;
}

/// Whether several lines of a text stand right behind a small box, and are smaller.
bool HasLinesBehind(const VObj::CRect& box, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    constexpr std::ptrdiff_t fewest = 2;
    const VObj::CRect behind{box.right, box.top - Height(box), box.right + 2 * resolution, box.bottom + Height(box)};
    VObj::CArray<VObj::CRect> letters;
    std::ranges::copy_if(shapes, std::back_inserter(letters),
                         [&](const VObj::CRect& shape) { return CoversMost(behind, shape); });
    const CPieces lines = JoinWords(FindSeenWords(std::move(letters), resolution));
    return std::ranges::count_if(lines, [&](const CPiece& line) {
               return line.rect.left < box.right + resolution / 3 && Width(line.rect) > resolution &&
                      line.rect.top < box.bottom && line.rect.bottom > box.top &&
                      3 * Height(line.rect) < 2 * Height(box);
           }) >= fewest;
}

/// Whether a small box is the icon of a paragraph. What stands on white may be a letter or number in a frame, and what
/// can be read a word. Some icons look like a letter.
bool IsIcon(const VObj::CRect& box, const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
            const CPlaceReader& reader) {
    constexpr float leastInk = 0.03f;
    const auto [shorter, longer] = std::minmax({Width(box), Height(box)});
    if (shorter < page.resolution / 5 || longer > page.resolution * 2 / 3 || longer * 2 > shorter * 3) {
        return false;
    }
    const int32_t edge = page.resolution / 30;
    return GetBlackShare(Cut(page.pix.binary.get(), Widened(box, -edge, -edge)).get()) > leastInk &&
           IsTinted(page, box) && HasLinesBehind(box, shapes, page.resolution) && reader.CountSureLetters(box) <= 1 &&
           !reader.HasSureWord({box});
}

/// Whether most sides of a box are darker than the paper. Those of a form or a table are often lines around paper.
bool HasTintedSides(const CStraightPage& page, const VObj::CRect& box) {
    constexpr std::ptrdiff_t fewest = 3;
    const int32_t edge = page.resolution / 30;  // a frame is thinner
    const VObj::CRect inside = Widened(box, -edge, -edge);
    const int32_t lightest = MeasurePaper(page.pix.gray.get()) * 39 / 40;
    const auto isTinted = [&](const VObj::CRect& side) {
        l_uint32 level = 255;
        return pixGetRankValue(Cut(page.pix.gray.get(), side).get(), 1, 0.5f, &level) == 0 &&
               static_cast<int32_t>(level) < lightest;
    };
    const VObj::CRect sides[] = {{inside.left, inside.top, inside.right, inside.top + edge},
                                 {inside.left, inside.bottom - edge, inside.right, inside.bottom},
                                 {inside.left, inside.top, inside.left + edge, inside.bottom},
                                 {inside.right - edge, inside.top, inside.right, inside.bottom}};
    return std::ranges::count_if(sides, isTinted) >= fewest;
}

/// Whether a box is the window of a program, or drawn like one: on its ground lie fields, lists and buttons of others.
/// Those of one column or row of a table are cells. Light letters on a dark ground have become dark ones on paper, so
/// what is still dark has none, and a single field on it holds all that is written there.
bool IsWindow(const CStraightPage& page, const VObj::CRect& box) {
    constexpr std::size_t fewest = 3;
    const int32_t edge = page.resolution / 25;
    PIX* const gray = page.pix.gray.get();
    const VObj::CRect paper = Widened(BoundsOf(gray), -edge / 4, -edge / 4);  // what reaches further was photographed
    if (3 * Area(box) > 2 * Area(paper) || !paper.IncludesRect(box)) {
        return false;
    }
    l_uint32 ground = 255;
    const bool isDark = pixGetRankValue(Cut(gray, box).get(), 1, 0.5f, &ground) == 0 &&
                        static_cast<int32_t>(ground) * 2 < MeasurePaper(gray);
    if (!isDark && !HasTintedSides(page, box)) {
        return false;
    }
    const VObj::CArray<VObj::CRect> panels = FindPanels(page, box);
    const auto isLarge = [&](const VObj::CRect& panel) {
        return std::min(Width(panel), Height(panel)) > page.resolution / 2;
    };
    if (isDark) {
        return std::ranges::any_of(panels, isLarge);
    }
    const auto differ = [&](int32_t VObj::CRect::*side) {
        const auto [first, last] = std::ranges::minmax(panels, {}, side);
        return last.*side - first.*side > edge;
    };
    return panels.size() >= fewest && differ(&VObj::CRect::left) && differ(&VObj::CRect::right);
}

/// What is too large for a letter, and no line.
VObj::CArray<VObj::CRect> FindDrawnShapes(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes) {
    VObj::CArray<VObj::CRect> drawn;
    std::ranges::copy_if(shapes, std::back_inserter(drawn), [&](const VObj::CRect& shape) {
        const auto [thickness, length] = std::minmax({Width(shape), Height(shape)});
        return 4 * length > page.resolution && 12 * thickness > page.resolution &&
               !StandsInLine(page.pix.binary.get(), shape, shapes);
    });
    return drawn;
}

/// Where the text above a caption ends, in its column. Its last line may be as short as a label.
int32_t FindEndOfText(const VObj::CRect& caption, const CPieces& lines) {
    constexpr double longestLabel = 13;  // times the size of its letters, which may touch each other
    int32_t end = 0;
    CPieces last;
    for (const CPiece& line : lines) {
        const auto follows = [&](const CPiece& above) {
            return line.baseline > above.baseline && line.baseline - above.baseline < MostStep * above.size &&
                   AreFlush(line.rect.left, above.rect.left, above.size);
        };
        if (line.rect.bottom <= caption.top && AreAboveEachOther(line.rect, caption) &&
            (Width(line.rect) > longestLabel * line.size || std::ranges::any_of(last, follows))) {
            end = std::max(end, line.rect.bottom);
            last.push_back(line);
        }
    }
    return end;
}

/// Adds captions below drawings with all that is drawn above them, as several parts that stand beside each other.
void AddCaptions(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes, const CPlaceReader& reader,
                 CFigures& figures) {
    const int32_t edge = page.resolution / 50;
    const VObj::CArray<VObj::CRect> drawn = FindDrawnShapes(page, shapes);
    if (drawn.empty()) {
        return;
    }
    CPieces lines = JoinWords(FindSeenWords(shapes, page.resolution));
    std::ranges::stable_sort(lines, {}, &CPiece::baseline);
    for (const CPiece& line : lines) {
        const VObj::CRect& caption = line.rect;
        const auto isAbove = [&](const VObj::CRect& shape) {
            return shape.bottom <= caption.top + edge && AreAboveEachOther(shape, caption);
        };
        const auto isClose = [&](const VObj::CRect& shape) {
            return isAbove(shape) && 2 * (caption.top - shape.bottom) < page.resolution;
        };
        if (std::ranges::none_of(drawn, isClose) || !IsCaption(reader.Read({Widened(caption, edge, edge)}).text)) {
            continue;
        }
        const int32_t endOfText = FindEndOfText(caption, lines);
        VObj::CRect figure;
        for (const VObj::CRect& shape : drawn) {
            if (isAbove(shape) && shape.top >= endOfText) {
                figure = figure.IsEmpty() ? shape : Joined(figure, shape);
            }
        }
        if (!figure.IsEmpty() && !HoldsText(figure, shapes, page.resolution)) {
            figures.drawings.push_back(figure);
            figures.captions.push_back(caption);
        }
    }
}

}  // namespace

CFigures FindFigures(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes, const CPlaceReader& reader) {
    constexpr float full = 0.84f;  // frames on black-and-white scans have gaps
    constexpr float drawn = 0.3f;  // with the places that strokes enclose
    constexpr float square = 0.9f;
    const CPix covered = FindCovered(page);
    CFigures figures;
    VObj::CArray<VObj::CRect> emblems;
    for (const VObj::CRect& found : covered ? FindShapes(covered.get()) : VObj::CArray<VObj::CRect>()) {
        const CPix own = Cut(covered.get(), found);
        const float share = GetBlackShare(own.get());
        const VObj::CRect drawing = Common(Enlarged(found, Scale), BoundsOf(page.pix.gray.get()));
        if ((share > square && IsIcon(drawing, page, shapes, reader)) ||
            (2 * Width(drawing) > page.resolution && IsSeal(drawing, own.get(), page.pix.binary.get(), shapes))) {
            figures.boxes.push_back(drawing);
        } else if (MayBeEmblem(drawing, share, shapes, page.resolution)) {
            emblems.push_back(drawing);
        }
        if (Width(drawing) < page.resolution || Height(drawing) < page.resolution / 4) {
            continue;
        }
        const VObj::CRect shape = WithoutText(covered.get(), found);
        const VObj::CRect box = Common(Enlarged(shape, Scale), BoundsOf(page.pix.gray.get()));
        if (Height(box) >= page.resolution / 4 && GetBlackShare(Cut(covered.get(), shape).get()) > full) {
            const bool isMost = 3 * Area(box) > 2 * Area(drawing);  // the rest of a window may be as white as paper
            if (HoldsMoreThanText(page, box)) {
                const bool isFigure = IsWindow(page, box) || HasCaption(box, shapes, reader, page.resolution);
                const VObj::CRect& whole = isFigure || !isMost ? box : drawing;
                if ((isFigure || (isMost && HasCaption(drawing, shapes, reader, page.resolution))) &&
                    !EndsWithNote(whole, shapes, page.resolution)) {
                    figures.boxes.push_back(whole);
                }
            }
        } else if (Height(drawing) > page.resolution && share > drawn && !HoldsText(drawing, shapes, page.resolution) &&
                   HasCaptionBelowLabels(drawing, shapes, reader, page.resolution)) {
            figures.drawings.push_back(drawing);
        }
    }
    AddEmblems(emblems, reader, figures);
    AddCaptions(page, shapes, reader, figures);
    return figures;
}

}  // namespace Recognition
