#include "Recognition/Layout/LayoutFinder.h"

#include "Recognition/Layout/Marks/BarPatterns.h"
#include "Recognition/Layout/Marks/DotPatterns.h"
#include "Recognition/Layout/Marks/EdgeShadows.h"
#include "Recognition/Layout/Marks/RuleParts.h"
#include "Recognition/Layout/Marks/Scribbles.h"
#include "Recognition/Layout/Marks/SideBars.h"
#include "Recognition/Layout/Pictures/BoxedSigns.h"
#include "Recognition/Layout/Pictures/DottedLines.h"
#include "Recognition/Layout/Pictures/Figures.h"
#include "Recognition/Layout/Pictures/FilePictures.h"
#include "Recognition/Layout/Pictures/Formulas.h"
#include "Recognition/Layout/Pictures/LettersInLine.h"
#include "Recognition/Layout/Pictures/Pictures.h"
#include "Recognition/Layout/Pictures/WholePictures.h"
#include "Recognition/Layout/Tables/DrawnGrids.h"
#include "Recognition/Layout/Tables/TableEdges.h"
#include "Recognition/Layout/Tables/TableHeads.h"
#include "Recognition/Layout/Tables/TableLines.h"
#include "Recognition/Layout/Tables/TextRows.h"
#include "Recognition/Layout/Words/JoinedWords.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Layout/Words/TurnedLines.h"
#include "Recognition/Page/DashedRules.h"
#include "Recognition/Page/LongLines.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/Turns.h"
#include "Recognition/Texts/Initials.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/TickBoxes.h"

#include <algorithm>
#include <functional>
#include <numeric>

namespace Recognition {

CLayoutFinder::CLayoutFinder(CPage& analyzedPage, const DocumentProcessing::CAnalysisParams& parameters,
                             CReport& callReport)
    : page(analyzedPage),
      params(parameters),
      report(callReport),
      straight(page.GetStraight(parameters.recognizer)),
      maker(page, parameters, report),
      reader(maker.GetReader()) {}

CLayoutFinder::CBlocks CLayoutFinder::Find(const Image::IRegion* part, const Image::IRegion* excluded) {
    const VObj::CRect whole = BoundsOf(straight.pix.normalized.get());
    const VObj::CRect searched =
        part != nullptr ? Common(straight.placement.FromPicture(part->GetBoundingRect()), whole) : whole;
    if (page.GetClean().isEmpty || searched.IsEmpty() || params.page.skipMainAnalysis || !report.GoOn(30)) {
        return {};
    }
    shapes = FindShapes(straight.pix.binary.get());
    smallFrames = FindCheckmarkFrames(straight.pix.binary.get(), straight.resolution);
    FindSolids(searched, excluded);
    if (!report.GoOn(50)) {
        return {};
    }
    if (const CFileText* const file = GetTellingFile(searched)) {
        DivideByFile(*file, searched);
        if (filePictures) {
            PutPicturesIntoCells(*filePictures, file->GetWordPlaces());
        }
    } else {
        DivideSeen(searched, part);
        PutSeenPicturesIntoCells(searched);
        KeepIllegibleHeads();
        if (!params.page.suppressDoublePageModel && part == nullptr) {
            PutLeftPageFirst();
        }
    }
    AddFramesOfFields();
    return report.GoOn(100) ? std::move(blocks) : CBlocks();
}

void CLayoutFinder::FindSolids(const VObj::CRect& part, const Image::IRegion* excluded) {
    for (const VObj::CRect& rect : excluded != nullptr ? excluded->GetRects() : VObj::CArray<VObj::CRect>()) {
        solids.push_back({straight.placement.FromPicture(rect), CSolid::EKind::Excluded});
    }
    if (IsForTextsOnly()) {
        return;
    }
    const auto add = [&](CSolid solid) {
        const auto isOver = [&](const CSolid& other) { return CoversMost(other.place, solid.place); };
        if (CoversMost(part, solid.place) && std::ranges::none_of(solids, isOver)) {
            solids.push_back(std::move(solid));
        }
    };
    std::ranges::for_each(FindTablesAndPictures(), add);
    for (const CLetterBoxes& letters : straight.letterBoxes) {
        if (!letters.areEmpty || params.page.suppressPictures) {
            add({letters.rect, CSolid::EKind::LetterBoxes});
            continue;
        }
        const int32_t near = Height(letters.rect);
        const auto row = std::ranges::find_if(solids, [&](const CSolid& solid) {
            return solid.kind == CSolid::EKind::EmptyLetterBoxes && letters.rect.left - solid.place.right < near &&
                   4 * std::abs(solid.place.top - letters.rect.top) < near;
        });
        if (row != solids.end()) {
            row->place = Joined(row->place, letters.rect);
        } else {
            add({letters.rect, CSolid::EKind::EmptyLetterBoxes});
        }
    }
    if (!filePictures) {
        for (const VObj::CRect& scribble : scribbles) {
            add({scribble, CSolid::EKind::Scribble});
        }
        for (const VObj::CRect& mark : FindIllegibleMarks()) {
            std::erase_if(solids, [&](const CSolid& solid) {  // a stroke of the same stamp
                return solid.kind == CSolid::EKind::Scribble && CoversMost(mark, solid.place);
            });
            add({mark, CSolid::EKind::Picture});
        }
        for (const VObj::CRect& drawing : penDrawings) {
            const auto isKnown = [&](const CSolid& solid) {
                return solid.kind != CSolid::EKind::Scribble && CoversMost(solid.place, drawing);
            };
            if (std::ranges::none_of(solids, isKnown)) {
                std::erase_if(solids, [&](const CSolid& solid) {  // a part of it
                    return solid.kind != CSolid::EKind::Excluded && CoversMost(drawing, solid.place);
                });
                add({drawing, CSolid::EKind::Picture});
            }
        }
    }
    if (!params.page.suppressCheckmarks) {
        for (const VObj::CRect& frame : smallFrames) {
            add({frame, CSolid::EKind::Checkmark});
        }
    }
    for (const VObj::CRect& formula : FindPicturedFormulas(part)) {
        std::erase_if(solids, [&](const CSolid& solid) {  // a part of it
            return solid.kind != CSolid::EKind::Excluded && CoversMost(formula, solid.place);
        });
        solids.push_back({formula, CSolid::EKind::Picture});
    }
    std::ranges::sort(solids, {}, [](const CSolid& solid) { return std::pair(solid.place.top, solid.place.left); });
}

/// Formulas that no text shows right stay as they look: whoever changes the text around them sends on right ones. On a
/// scan, those with a number may have any letters and signs, raised or lowered, which can't be read.
VObj::CArray<VObj::CRect> CLayoutFinder::FindPicturedFormulas(const VObj::CRect& part) const {
    VObj::CArray<VObj::CRect> formulas;
    if (params.page.suppressPictures || !reader.CanSeeWords()) {
        return formulas;
    }
    const bool areWordsKnown = GetTellingFile(part) != nullptr;
    for (const CSeenFormula& formula : FindFormulas(shapes, straight.resolution)) {
        const auto isOver = [&](const CSolid& solid) { return CoversMost(solid.place, formula.rect); };
        if (CoversMost(part, formula.rect) && std::ranges::none_of(solids, isOver) &&
            (formula.isHigh || (formula.hasNumber && !areWordsKnown))) {
            formulas.push_back(formula.rect);
        }
    }
    if (!formulas.empty() && !areWordsKnown && IsOneColumn(FindSeenWords(shapes, straight.resolution))) {
        formulas.clear();  // the sums of a receipt stand between lines, too
    }
    return formulas;
}

VObj::CArray<VObj::CRect> CLayoutFinder::GetShapesIn(const VObj::CRect& place) const {
    VObj::CArray<VObj::CRect> inside;
    std::ranges::copy_if(shapes, std::back_inserter(inside),
                         [&](const VObj::CRect& shape) { return CoversMost(place, shape); });
    return inside;
}

/// Whether a mark, or a letter of it, stands in a line with others beside it, as only print does.
static bool IsPrintedInLine(PIX* binary, const VObj::CRect& mark, const VObj::CArray<VObj::CRect>& shapes) {
    VObj::CArray<VObj::CRect> beside = shapes;
    std::erase_if(beside, [&](const VObj::CRect& shape) { return CoversMost(mark, shape); });
    return StandsInLine(binary, mark, beside) || std::ranges::any_of(shapes, [&](const VObj::CRect& shape) {
               return Height(shape) * 5 > Height(mark) * 2 && CoversMost(mark, shape) &&
                      StandsInLine(binary, shape, beside);
           });
}

/// Whether there are numbers below each other, which have no word: those of pages in a table of contents.
bool CLayoutFinder::HasRowsOfNumbers(const VObj::CRect& mark) const {
    const CPieces rows = JoinRows(FindSeenWords(GetShapesIn(mark), straight.resolution));
    const auto isNumber = [this](const CPiece& row) {
        const VObj::CUnicodeString text = reader.Read({row.rect}).text;
        return std::ranges::any_of(text, TextLayout::IsDigit) && std::ranges::none_of(text, TextLayout::IsLetter);
    };
    return rows.size() > 1 && std::ranges::count_if(rows, isNumber) * 3 >= std::ssize(rows) * 2;
}

/// What pens and stamps have left in colour.
VObj::CArray<VObj::CRect> CLayoutFinder::GetMarks() const {
    constexpr std::size_t most = 12;  // more are printed in several colours
    VObj::CArray<VObj::CRect> marks;
    if (page.GetMarks().size() <= most) {
        std::ranges::transform(page.GetMarks(), std::back_inserter(marks),
                               [this](const VObj::CRect& mark) { return straight.placement.FromPicture(mark); });
    }
    std::erase_if(marks, [this](const VObj::CRect& mark) {
        return std::ranges::any_of(straight.scraps, [&](const VObj::CRect& scrap) {
            return Widened(scrap, straight.resolution / 10, straight.resolution / 10).IncludesRect(mark);
        });
    });
    return marks;
}

/// Slanted stamps, ticks and signatures on free paper, which would become some letters or other.
VObj::CArray<VObj::CRect> CLayoutFinder::FindIllegibleMarks() const {
    VObj::CArray<VObj::CRect> illegible;
    for (const VObj::CRect& mark : GetMarks()) {
        const auto isOver = [&](const CSolid& solid) { return CoversMost(solid.place, mark); };
        const auto isGround = [&](const VObj::CRect& zone) {  // a filled stamp is its own
            return CoversMost(zone, mark) && Area(zone) > 2 * Area(mark);
        };
        if (std::min(Width(mark), Height(mark)) > straight.resolution / 8 && std::ranges::none_of(solids, isOver) &&
            std::ranges::none_of(grounds, isGround) &&  // that is what shows between the letters there
            !IsPrintedInLine(straight.pix.binary.get(), mark, shapes) &&
            reader.MeasureReading(mark, 0) < LegibleConfidence && !reader.HasSureWord({mark}) &&
            !HasRowsOfNumbers(mark)) {
            illegible.push_back(mark);
        }
    }
    return illegible;
}

/// Where a stamp or a signature begins beside the sums below a table, which are none of its rows then. They stand an
/// inch below it at most.
int32_t CLayoutFinder::FindStampBelow(const VObj::CRect& table) const {
    const int32_t inch = straight.resolution;
    const VObj::CRect beside{table.left, table.bottom + inch / 50, MiddleOf(table).x, table.bottom + inch};
    int32_t begin = beside.bottom;
    for (const VObj::CRect& shape : shapes) {
        const bool isLarge = std::min(Width(shape), Height(shape)) > inch / 4;
        if (isLarge && beside.left <= shape.left && shape.right < beside.right && beside.top <= shape.top) {
            begin = std::min(begin, shape.top);
        }
    }
    return begin;
}

/// The tables of a scan that are drawn with lines.
CLinedTables CLayoutFinder::FindDrawnTables() const {
    CLinedTables found = FindLinedTables(straight, photos, params.tables);
    for (CTableGrid& grid : found.tables) {
        LeaveOutTitle(straight.invertedZones, grid);
        const VObj::CRect table = grid.GetRect();
        const auto findWords = [&](const VObj::CRect& place) {
            VObj::CArray<VObj::CRect> letters = GetShapesIn(place);
            std::erase_if(letters, [&](const VObj::CRect& letter) {
                return IsInPhoto(letter) || std::ranges::any_of(found.tables, [&](const CTableGrid& other) {
                           return &other != &grid && CoversMost(other.GetRect(), letter);
                       });
            });
            RemovePiecesOfLines(grid, straight.resolution, letters);
            TakeTurnedLines(letters, straight.resolution);  // they tell no rows
            return FindSeenWords(std::move(letters), straight.resolution);
        };
        const int32_t inch = straight.resolution;
        AddHeadAbove(findWords({table.left, table.top - inch / 2, table.right, table.top}), grid);
        const CPieces inside = findWords(table);
        AddRowsBetweenLines(inside, grid);
        DivideAsTexts(inside, grid);
        AddSumsBelow(findWords({table.left, table.bottom, table.right, FindStampBelow(table)}), grid);
        AddNamesBeside(findWords({0, table.top, table.left, table.bottom}), grid);
    }
    std::erase_if(found.tables, [](const CTableGrid& grid) { return grid.columns.size() < 3; });
    return found;
}

/// A bar that fades away is dark where its text begins, and a picture behind that.
static void AddDarkEnds(const CStraightPage& page, VObj::CArray<VObj::CRect>& pictures) {
    const int32_t close = page.resolution / 20;
    for (VObj::CRect& picture : pictures) {
        for (const VObj::CRect& end : page.invertedZones) {
            if (std::max(std::abs(end.top - picture.top), std::abs(end.bottom - picture.bottom)) < close &&
                !Common(Widened(end, close, 0), picture).IsEmpty()) {
                picture = Joined(picture, end);
            }
        }
    }
}

/// A sign whose left side is too pale for a shape begins where the picture did that it was seen as with its title.
static VObj::CRect WithPaleBegin(VObj::CRect sign, const VObj::CArray<VObj::CRect>& titled,
                                 const VObj::CArray<VObj::CRect>& shapes) {
    for (const VObj::CRect& seen : titled) {
        const VObj::CRect before{seen.left, sign.top, sign.left, sign.bottom};
        const auto isBefore = [&](const VObj::CRect& shape) { return !Common(before, shape).IsEmpty(); };
        if (CoversMost(seen, sign) && Width(before) < 4 * Height(sign) && std::ranges::none_of(shapes, isBefore)) {
            sign.left = std::min(sign.left, seen.left);
        }
    }
    return sign;
}

/// What is drawn on the bar of a title, and runs over the edge of the paper with it, as no letter does.
static void AddEndsOfBars(const CStraightPage& page, const VObj::CArray<VObj::CRect>& shapes,
                          const VObj::CArray<VObj::CRect>& grounds, VObj::CArray<VObj::CRect>& pictures) {
    const int32_t edge = page.resolution / 15;
    const VObj::CRect printed = Widened(BoundsOf(page.pix.binary.get()), -edge, 0);
    const auto isOverEdge = [&](const VObj::CRect& rect) {
        return rect.left < printed.left || rect.right > printed.right;
    };
    for (const VObj::CRect& ground : grounds) {
        if (Height(ground) < page.resolution / 2 && Width(ground) > 2 * page.resolution && isOverEdge(ground)) {
            std::ranges::copy_if(shapes, std::back_inserter(pictures), [&](const VObj::CRect& shape) {
                return isOverEdge(shape) && CoversMost(ground, shape) && 2 * Height(shape) > Height(ground) &&
                       Width(shape) > 2 * Height(shape);
            });
        }
    }
}

/// The codes that are no parts of larger pictures, each with the box around it if that was seen. They have no names of
/// their own: all beside them is a text.
static VObj::CArray<VObj::CRect> TakeCodes(const VObj::CArray<VObj::CRect>& codes,
                                           VObj::CArray<VObj::CRect>& pictures) {
    VObj::CArray<VObj::CRect> whole;
    for (const VObj::CRect& code : codes) {
        VObj::CRect framed = code;
        std::erase_if(pictures, [&](const VObj::CRect& picture) {
            const bool isOwn = CoversMost(Widened(code, Width(code) / 4, Height(code) / 4), picture);
            framed = isOwn ? Joined(framed, picture) : framed;
            return isOwn;
        });
        if (std::ranges::none_of(pictures, [&](const VObj::CRect& other) { return CoversMost(other, code); })) {
            whole.push_back(framed);
        }
    }
    return whole;
}

/// In place of pieces that looked like small pictures.
static void AddCodes(const VObj::CArray<VObj::CRect>& codes, VObj::CArray<VObj::CRect>& pictures) {
    std::erase_if(pictures, [&](const VObj::CRect& picture) {
        return std::ranges::any_of(codes, [&](const VObj::CRect& code) { return CoversMost(code, picture); });
    });
    std::ranges::copy(codes, std::back_inserter(pictures));
}

bool CLayoutFinder::IsInPhoto(const VObj::CRect& shape) const {
    return std::ranges::any_of(photos, [&](const VObj::CRect& photo) { return CoversMost(photo, shape); });
}

VObj::CArray<VObj::CRect> CLayoutFinder::FindWordsBesidePhotos(const VObj::CRect& place) const {
    VObj::CArray<VObj::CRect> letters = GetShapesIn(place);
    std::erase_if(letters, [this](const VObj::CRect& letter) { return IsInPhoto(letter); });
    const CPieces words = FindSeenWords(std::move(letters), straight.resolution);
    VObj::CArray<VObj::CRect> places;
    std::ranges::transform(words, std::back_inserter(places), &CPiece::rect);
    return places;
}

/// Whether photos stand beside texts between the lines of a table, as in advertisements. A table has each in a cell.
bool CLayoutFinder::FramesPhotos(const CTableGrid& table) const {
    return std::ranges::any_of(photos, [&](const VObj::CRect& photo) {
        return CoversMost(table.GetRect(), photo) &&
               std::ranges::none_of(table.GetCells(), [&](const VObj::CRect& cell) {
                   return CoversMost(table.GetPlace(cell), photo) &&
                          FindWordsBesidePhotos(table.GetPlace(cell)).empty();
               });
    });
}

/// The pictures of a scan. What looked like a table and belongs to one of them is none. One that is a text may still be
/// a letter of a logo. Pale lines of which only dots are left can be seen, but not read.
VObj::CArray<VObj::CRect> CLayoutFinder::FindSeenPictures(CKnownPlaces known, CLinedTables& lined) {
    known.drawn.insert(known.drawn.begin(), lined.withoutLetters.begin(), lined.withoutLetters.end());
    known.tables = lined.tables;
    known.scribbles = scribbles;
    std::ranges::copy(penDrawings, std::back_inserter(known.scribbles));
    std::erase_if(known.tables, [&](const CTableGrid& table) {
        if (IsGraphPaper(table, straight.resolution)) {
            known.AddWordless({table.GetRect()});
            photos.push_back(table.GetRect());
            return true;
        }
        const bool isDrawn =
            table.hasLines && !table.hasGrounds && IsDrawnGrid(table, straight.pix.binary.get(), straight.resolution);
        if (isDrawn) {
            known.drawn.push_back(table.GetRect());
        }
        return isDrawn;
    });
    VObj::CArray<VObj::CRect> pictures = FindPictures(straight, shapes, known);
    grounds = std::move(known.boxes);
    sides = std::move(known.sides);
    std::erase_if(lined.tables, [&](const CTableGrid& table) {
        const VObj::CRect place = table.GetRect();
        const auto add = [&](int64_t sum, const VObj::CRect& picture) { return sum + Area(Common(place, picture)); };
        return std::ranges::find(known.tables, place, &CTableGrid::GetRect) == known.tables.end() &&
               std::accumulate(pictures.begin(), pictures.end(), int64_t{0}, add) * 2 > Area(place);
    });
    std::erase_if(lined.tables, [&](const CTableGrid& table) { return FramesPhotos(table); });
    const auto texts = std::ranges::stable_partition(pictures, [&](const VObj::CRect& picture) {
        return !(reader.IsReadDownwards(picture) || IsText(picture, known));
    });
    std::ranges::copy_if(texts, std::back_inserter(known.titles), [this](const VObj::CRect& text) {
        return std::ranges::any_of(shapes, [&](const VObj::CRect& letter) {  // in one line
            return CoversMost(text, letter) && 3 * Height(letter) > 2 * Height(text);
        });
    });
    const VObj::CArray<VObj::CRect> titled(texts.begin(), texts.end());
    pictures.erase(texts.begin(), texts.end());
    const VObj::CArray<VObj::CRect> codes = TakeCodes(straight.codes, pictures);
    std::ranges::copy_if(straight.invertedZones, std::back_inserter(pictures),
                         [this](const VObj::CRect& zone) { return IsBadge(zone); });
    std::ranges::copy_if(FindPlates(straight.pix.binary.get(), shapes), std::back_inserter(pictures),
                         [this](const VObj::CRect& plate) { return !reader.HasSureWord({plate}); });
    std::ranges::copy(FindBoxedSigns(straight, grounds), std::back_inserter(pictures));
    std::ranges::copy(FindBarPatterns(straight.pix.binary.get(), straight.resolution), std::back_inserter(pictures));
    std::ranges::copy(FindDotPatterns(straight.pix.binary.get(), shapes, straight.resolution),
                      std::back_inserter(pictures));
    std::ranges::copy(drawnInk, std::back_inserter(pictures));
    AddDarkEnds(straight, pictures);
    VObj::CArray<VObj::CRect> signs;
    AddSigns(known.titles, signs);
    std::ranges::transform(signs, std::back_inserter(pictures),
                           [&](const VObj::CRect& sign) { return WithPaleBegin(sign, titled, shapes); });
    AddEndsOfBars(straight, shapes, grounds, pictures);
    if (reader.CanSeeWords()) {
        std::ranges::copy(FindCloseNames(pictures, shapes, straight.resolution), std::back_inserter(known.titles));
    }
    AddNames(pictures, known.titles);
    JoinEndsOfNames(pictures);
    AddSmallPrint(pictures, shapes, straight.resolution);
    AddInkOfLogos(pictures);
    if (straight.isBlackAndWhite) {
        std::ranges::copy_if(FindDottedLines(straight.pix.gray.get(), straight.resolution),
                             std::back_inserter(pictures),
                             [this](const VObj::CRect& line) { return !reader.HasSureWord({line}); });
    }
    JoinCrossing(pictures, shapes, straight.resolution);
    for (VObj::CRect& picture : pictures) {
        if (reader.CanSeeWords() && !IsInPhoto(picture)) {  // else it may be a text without the points of its letters
            picture = WithCutShapes(straight.pix.binary.get(), picture, shapes, straight.resolution);
        }
    }
    if (!pictures.empty()) {
        AddPalePoints(straight, FindSeenWords(shapes, straight.resolution), pictures);
    }
    AddCodes(codes, pictures);
    for (VObj::CRect& picture : pictures) {
        std::ranges::copy(TakeLettersAtFrame(straight.pix.binary.get(), shapes, straight.resolution, picture),
                          std::back_inserter(lettersAtFrames));
    }
    return pictures;
}

/// Whether two pictures on one line are as high as each other, and what stands between them can't be read, as the
/// hatched letters of a name.
bool CLayoutFinder::AreEndsOfName(const VObj::CRect& one, const VObj::CRect& other) const {
    constexpr int32_t longest = 6;  // times its height
    constexpr float leastInk = 0.1f;
    const int32_t height = std::min(Height(one), Height(other));
    const VObj::CRect between{std::min(one.right, other.right), std::max(one.top, other.top),
                              std::max(one.left, other.left), std::min(one.bottom, other.bottom)};
    if (height > straight.resolution || 8 * std::abs(one.top - other.top) > height ||
        8 * std::abs(one.bottom - other.bottom) > height || Width(between) <= 0 || Width(between) > longest * height ||
        GetBlackShare(Cut(straight.pix.binary.get(), between).get()) < leastInk) {
        return false;
    }
    VObj::CArray<VObj::CRect> lines;
    std::ranges::transform(JoinRows(FindSeenWords(GetShapesIn(between), straight.resolution)),
                           std::back_inserter(lines), &CPiece::rect);
    return !reader.HasSureWord(lines);
}

void CLayoutFinder::JoinEndsOfNames(VObj::CArray<VObj::CRect>& pictures) const {
    for (auto picture = pictures.begin(); picture != pictures.end();) {
        const auto other = std::find_if(picture + 1, pictures.end(),
                                        [&](const VObj::CRect& each) { return AreEndsOfName(*picture, each); });
        if (other == pictures.end()) {
            ++picture;
        } else {
            const VObj::CRect found = Joined(*picture, *other);
            for (const VObj::CRect& part : shapes) {  // the letters may be higher than what was seen of them
                const bool isPart = !Common(found, part).IsEmpty() && Height(part) <= Height(found) &&
                                    part.left >= found.left && part.right <= found.right;
                *picture = Joined(*picture, isPart ? part : found);
            }
            pictures.erase(other);
        }
    }
}

/// What is printed in colour around a sign, or so close beside it that they touch, is one logo with it. The coloured
/// parts of some seemed to be a stamp over the black ones.
void CLayoutFinder::AddInkOfLogos(VObj::CArray<VObj::CRect>& pictures) const {
    VObj::CArray<VObj::CRect> inks = page.GetStamps();
    std::ranges::copy(page.GetMarks(), std::back_inserter(inks));
    for (const VObj::CRect& ink : inks) {
        const VObj::CRect place = straight.placement.FromPicture(ink);
        const auto isOfInk = [&](const VObj::CRect& picture) {
            const VObj::CRect common = Common(place, picture);
            return CoversMost(place, picture) || (!common.IsEmpty() && 2 * Height(common) > Height(place));
        };
        if (std::ranges::none_of(pictures, isOfInk)) {
            continue;
        }
        VObj::CRect whole = place;
        for (const VObj::CRect& shape : shapes) {  // what is a little paler, as the small print below a name
            const bool isLetter = std::max(Width(shape), Height(shape)) * 4 < straight.resolution;
            whole = isLetter && !Common(place, shape).IsEmpty() ? Joined(whole, shape) : whole;
        }
        for (VObj::CRect& picture : pictures) {
            picture = isOfInk(picture) ? Joined(picture, whole) : picture;
        }
    }
}

/// What stands beside the words of a title, as large as they are, and can't be read at all is the sign of a logo. Some
/// look like a letter, but not enough.
void CLayoutFinder::AddSigns(const VObj::CArray<VObj::CRect>& titles, VObj::CArray<VObj::CRect>& pictures) const {
    constexpr int32_t mostParts = 3;
    const int32_t smallest = straight.resolution / 12;
    for (const VObj::CRect& title : titles) {
        CPieces words = FindSeenWords(GetShapesIn(title), straight.resolution);
        const auto isIllegible = [&](const CPiece& word) {
            const auto isLargePart = [&](const VObj::CRect& part) {
                return std::min(Width(part), Height(part)) > smallest && CoversMost(word.rect, part);
            };
            const bool isNumberOfPage = 2 * Height(word.rect) > 3 * word.size;  // beside the lines of a footer
            return word.letterCount <= mostParts && !isNumberOfPage && std::ranges::any_of(shapes, isLargePart) &&
                   reader.MeasureReading(word.rect, 0) == 0 &&
                   (reader.CountSureLetters(word.rect) == 0 || reader.IsNoLetter(word.rect));
        };
        const auto signs = std::ranges::stable_partition(words, std::not_fn(isIllegible));
        if (!signs.empty() && reader.HasSureWord({title})) {
            std::ranges::transform(signs, std::back_inserter(pictures), &CPiece::rect);
        }
    }
}

/// Whether a small dark place is a sign by itself, as that of a licence: its light letters can't be read, or are
/// smaller than those of any text. In a square that is no cell, two or three are the sign of a name.
bool CLayoutFinder::IsBadge(const VObj::CRect& zone) const {
    const auto isLarge = [this](const VObj::CRect& letter) {
        return Height(letter) * 18 >= straight.resolution && Width(letter) * 4 >= Height(letter);
    };
    const VObj::CArray<VObj::CRect> letters = GetShapesIn(zone);
    const auto isBeside = [&, near = straight.resolution / 15](const VObj::CRect& other) {
        return other != zone && !Common(Widened(zone, near, near), other).IsEmpty();
    };
    const bool isSquare = 5 * std::abs(Width(zone) - Height(zone)) < Height(zone) && letters.size() > 1 &&
                          std::ranges::none_of(straight.invertedZones, isBeside) && !reader.AreNumbers({zone});
    return Width(zone) < 2 * straight.resolution && Width(zone) < 10 * Height(zone) &&
           (std::ranges::none_of(letters, isLarge) ||
            ((isSquare || reader.MeasureReading(zone, 0) < LegibleConfidence) && !reader.HasSureWord({zone})));
}

/// Whether what looks like a picture is a text: words that can be read cover as much of it as they do of receipts, and
/// little else in it is black, but for lines across between rows of texts. What is too solid for letters is none of
/// them. Stains, folds, dashes or what shows through made it look so; labels leave most of a drawing free, or stand
/// beside one that is uneven. The large first letter of a chapter is a text, too. Reading is the last question, as it
/// takes longest.
bool CLayoutFinder::IsText(const VObj::CRect& picture, const CKnownPlaces& known) const {
    const auto isMostOfIt = [&](const VObj::CRect& part) {
        return CoversMost(picture, part) && Area(part) * 3 > Area(picture);
    };
    if (std::ranges::any_of(known.uneven, isMostOfIt)) {
        return false;
    }
    if (FindLetterBehind(picture, shapes) && reader.CountSureLetters(picture) == 1 && !reader.IsNoLetter(picture)) {
        return true;
    }
    VObj::CArray<VObj::CRect> letters = GetShapesIn(picture);
    const auto isSlab = [this](const VObj::CRect& shape) {  // with light letters, perhaps
        return std::min(Width(shape), Height(shape)) > straight.resolution / 4 &&
               GetBlackShare(Cut(straight.pix.binary.get(), shape).get()) > 0.6f;
    };
    VObj::CArray<VObj::CRect> bands = straight.invertedZones;  // with the names on a seal, unless they are all of it
    std::erase_if(bands, [&](const VObj::CRect& band) {  // dense letters look like a picture below their heading, too
        return !reader.CanSeeWords() || !CoversMost(picture, band);
    });
    const int64_t areaOfBands = std::accumulate(bands.begin(), bands.end(), int64_t{0},
                                                [](int64_t sum, const VObj::CRect& band) { return sum + Area(band); });
    const auto isOnBand = [&](const VObj::CRect& letter) {
        return 3 * areaOfBands < 2 * Area(picture) &&
               std::ranges::any_of(bands, [&](const VObj::CRect& band) { return CoversMost(band, letter); });
    };
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return std::ranges::find(known.solid, letter) != known.solid.end() || isSlab(letter) || isOnBand(letter);
    });
    const auto isLetter = [this](const VObj::CRect& shape) {
        return Height(shape) >= LeastLetterHeight(straight.resolution);
    };
    const bool isSign = Width(picture) < 2 * Height(picture) && std::ranges::count_if(letters, isLetter) == 1;
    const CPieces words = FindSeenWords(std::move(letters), straight.resolution);
    const CPix ink = Cut(straight.pix.binary.get(), picture);
    const float all = GetBlackShare(ink.get());
    int64_t covered = 0;
    for (const CPiece& word : words) {
        covered += Area(word.rect);
        Fill(ink.get(), Moved(word.rect, -picture.left, -picture.top), PIX_CLR);
    }
    VObj::CArray<VObj::CRect> lines;
    std::ranges::transform(JoinRows(words), std::back_inserter(lines), &CPiece::rect);
    const float others = GetBlackShare(ink.get());
    const auto areOthersRules = [&] {
        const CPix rules = FindBricks(ink.get(), straight.resolution / 3, 1);
        return lines.size() > 1 && (others - GetBlackShare(rules.get())) * 8 < all;
    };
    return !isSign && covered * 8 >= Area(picture) && (others * 3 <= all || areOthersRules()) &&
           reader.HasSureWord(lines);
}

/// Scribbles in coloured ink that seemed to lie over black letters, where there are none that can be read: the ink was
/// drawn together with them, as the name of a logo with its sign, and is one picture.
void CLayoutFinder::TakeDrawnInk() {
    for (const VObj::CRect& stamp : page.GetStamps()) {
        const VObj::CRect place = straight.placement.FromPicture(stamp);
        const auto isPart = [&](const VObj::CRect& scribble) { return CoversMost(place, scribble); };
        if (std::ranges::any_of(scribbles, isPart) && !reader.HasSureWord({place})) {
            std::erase_if(scribbles, isPart);
            drawnInk.push_back(place);
        }
    }
}

/// Pictures have lines that look like tables, and tables have dark cells: the larger one counts, and comes first. A
/// table that fills what looks like a picture is the larger one, as that is only its tinted ground.
VObj::CArray<CLayoutFinder::CSolid> CLayoutFinder::FindTablesAndPictures() {
    const CFileText* const file = page.GetFileText(params.recognizer);
    if (file != nullptr && !params.recognizer.flags.Has(Recognizer::TRecognizerFlag::IgnorePdfData)) {
        filePictures = FindFilePictures(*file, straight);
    }
    if (!filePictures) {
        scribbles = FindScribbles(straight, shapes);
        TakeDrawnInk();
        penDrawings = FindLargerDrawings(scribbles, straight, shapes, GetMarks());
    }
    CKnownPlaces known = filePictures ? CKnownPlaces() : FindPhotos(straight);
    if (!filePictures && !params.page.suppressPictures && reader.CanSeeWords()) {
        const CFigures figures = FindFigures(straight, shapes, reader);
        known.AddWordless(figures.boxes);
        known.captions = figures.captions;
        for (VObj::CArray<VObj::CRect>* const drawn : {&known.drawn, &known.uneven}) {
            drawn->insert(drawn->end(), figures.drawings.begin(), figures.drawings.end());
        }
    }
    photos = known.wordless;
    CLinedTables lined;
    if (CanHaveTables()) {
        lined = filePictures ? CLinedTables{FindFileTables(*file), {}} : FindDrawnTables();
    }
    const VObj::CArray<VObj::CRect> pictures = filePictures ? *filePictures : FindSeenPictures(std::move(known), lined);
    boxes = std::move(lined.boxes);
    if (!filePictures) {
        drawings = pictures;
    }
    VObj::CArray<CSolid> candidates;
    for (CTableGrid& grid : lined.tables) {
        candidates.push_back({grid.GetRect(), CSolid::EKind::Table, std::move(grid)});
    }
    for (const VObj::CRect& picture : pictures) {
        const bool isShadow = !filePictures && IsEdgeShadow(picture, straight);
        candidates.push_back({picture, isShadow ? CSolid::EKind::Excluded : CSolid::EKind::Picture});
    }
    std::ranges::stable_sort(candidates, std::greater(), [](const CSolid& solid) { return Area(solid.place); });
    return candidates;
}

/// Whether a line strikes words out: these reach from the highest to the lowest place of their font.
static bool RunsThrough(const VObj::CArray<VObj::CRect>& words, const VObj::CRect& line) {
    int32_t covered = 0;
    for (const VObj::CRect& word : words) {
        const int32_t depth = (MiddleOf(line).y - word.top) * 100 / std::max(Height(word), 1);
        covered += depth > 30 && depth < 72 ? std::max(Width(Common(word, line)), 0) : 0;
    }
    return covered * 2 > Width(line);
}

/// Whether a line belongs to a letter of a huge title.
bool CLayoutFinder::IsStroke(const VObj::CRect& line) const {
    const int32_t edge = straight.resolution / 100;
    return std::ranges::any_of(shapes, [&](const VObj::CRect& shape) {
        return std::max(Width(shape), Height(shape)) < straight.resolution &&
               Widened(shape, edge, edge).IncludesRect(line) && StandsInLine(straight.pix.binary.get(), shape, shapes);
    });
}

/// Whether something is drawn from one height to another, at about some place.
static bool HasSide(PIX* gray, int32_t x, int32_t top, int32_t bottom) {
    constexpr int32_t near = 3;
    constexpr int32_t lightest = 240;
    const VObj::CRect side = Common({x - near, top, x + near + 1, bottom}, BoundsOf(gray));
    int32_t found = 0;
    for (int32_t y = side.top; y < side.bottom; ++y) {
        bool isDrawn = false;
        for (int32_t at = side.left; at < side.right; ++at) {
            isDrawn = isDrawn || GET_DATA_BYTE(GetRow(gray, y), at) < lightest;
        }
        found += isDrawn ? 1 : 0;
    }
    return found * 10 > (bottom - top) * 9;
}

/// Removes the frames that viewers draw around links, and printers don't: hardly any room is between them and a text.
static void DropFramesOfLinks(const CStraightPage& page, const VObj::CArray<VObj::CRect>& words,
                              VObj::CArray<VObj::CRect>& lines) {
    const int32_t close = page.resolution / 40;
    const auto isLink = [&](const VObj::CRect& top, const VObj::CRect& bottom) {
        const VObj::CRect frame = Joined(top, bottom);
        const int32_t shorter = std::min(Width(top), Width(bottom));  // a "p" may touch the lower one
        if (bottom.top <= top.bottom || Width(frame) - shorter > 2 * close || Height(frame) > page.resolution / 3) {
            return false;
        }
        VObj::CRect text;
        for (const VObj::CRect& word : words) {
            if (CoversMost(frame, word)) {
                text = text.IsEmpty() ? word : Joined(text, word);
            }
        }
        const auto hasSide = [&](int32_t x) { return HasSide(page.pix.gray.get(), x, frame.top, frame.bottom); };
        return !text.IsEmpty() && std::abs(text.left - frame.left) < close &&
               std::abs(text.right - frame.right) < close && hasSide(frame.left) && hasSide(frame.right);
    };
    std::erase_if(lines, [&, all = lines](const VObj::CRect& line) {
        return std::ranges::any_of(
            all, [&](const VObj::CRect& other) { return isLink(line, other) || isLink(other, line); });
    });
}

/// Whether a line is only what the light edge of a dark bar has left.
bool CLayoutFinder::IsEdgeOfBar(const VObj::CRect& line) const {
    const int32_t edge = straight.resolution / 40;
    return std::ranges::any_of(straight.invertedZones, [&](const VObj::CRect& bar) {
        return Widened(bar, edge, edge).IncludesRect(line) && !Widened(bar, -edge, -edge).IncludesRect(line);
    });
}

/// The lines that are drawn between texts.
void CLayoutFinder::FindRules(CThings& things, const VObj::CRect& part) const {
    if (params.page.prohibitSeparatorDetection) {
        return;
    }
    const int32_t shortest = straight.resolution / 2;
    const int32_t thick = straight.resolution / 15;
    const auto isEdge = [&](const VObj::CRect& line) {
        const auto isOfSolid = [&](const CSolid& solid) {
            const VObj::CRect around = Widened(solid.place, thick, thick);
            const bool isPenned = solid.kind == CSolid::EKind::Scribble ||
                                  std::ranges::find(penDrawings, solid.place) != penDrawings.end();
            return isPenned ? around.IncludesRect(line) : CoversMost(around, line);  // names stand on longer lines
        };
        const auto isOnBar = [&](const VObj::CRect& bar) {
            return std::min(Width(bar), Height(bar)) > thick && CoversMost(bar, line);
        };
        return std::ranges::any_of(solids, isOfSolid) || std::ranges::any_of(sides, isOnBar) ||
               std::ranges::any_of(bareGrounds, isOnBar);
    };
    // Printers leave the edges of the paper free: what looks like a line there is a shadow of the paper.
    const int32_t margin = straight.resolution / 6;
    const VObj::CRect printed = Widened(BoundsOf(straight.pix.binary.get()), -margin, -margin);
    // Shadows, the strokes of large letters and dark grounds are thick too, but no long bar on free paper.
    const auto isLine = [&](const VObj::CRect& line) {
        const auto [thickness, length] = std::minmax({Width(line), Height(line)});
        return thickness < thick ||
               (thickness * 6 < straight.resolution && thickness * 20 < length && printed.IncludesRect(line));
    };
    const VObj::CArray<VObj::CRect> words =
        filePictures ? page.GetFileText(params.recognizer)->GetWordPlaces() : VObj::CArray<VObj::CRect>();
    const CDashedRules dashed = FindDashedRules(shapes, straight.resolution);
    const CDashedRules upright = FindUprightDashedRules(shapes, straight.resolution);
    const auto add = [&](const VObj::CRect& line) {
        const auto isOn = [&](const VObj::CRect& scissors) { return !Common(scissors, line).IsEmpty(); };
        const bool isToCut = std::ranges::any_of(dashed.signs, isOn);  // no line of a table
        things.Add({line, isToCut ? CPageItem::EKind::Thing : CPageItem::EKind::Rule}, maker.MakeSeparator(line));
    };
    VObj::CArray<VObj::CRect> bars = FindSideBars(straight, shapes);
    std::erase_if(bars, [&](const VObj::CRect& bar) { return !part.IncludesRect(bar) || isEdge(bar); });
    std::ranges::for_each(bars, add);
    const auto addLine = [&](const VObj::CRect& line) {
        const auto isBar = [&](const VObj::CRect& bar) { return CoversMost(bar, line); };
        if (part.IncludesRect(line) && !Common(printed, line).IsEmpty() && !isEdge(line) && isLine(line) &&
            std::ranges::none_of(bars, isBar) && std::ranges::none_of(barsInLines, isBar)) {
            add(line);
        }
    };
    for (const VObj::CArray<VObj::CRect>& signs : {dashed.signs, upright.signs}) {
        for (const VObj::CRect& sign : signs) {
            things.Add({sign, CPageItem::EKind::Rule}, nullptr);
        }
    }
    for (const bool isLevel : {true, false}) {
        VObj::CArray<VObj::CRect> lines = FindShapes(
            FindLongLines(straight.pix, straight.resolution, isLevel, shortest, filePictures.has_value()).get());
        for (VObj::CRect& line : lines) {
            const VObj::CRect own = isLevel ? Widened(line, 0, -1) : Widened(line, -1, 0);
            line = own.IsEmpty() ? line : own;
        }
        std::erase_if(lines, [&](const VObj::CRect& line) {
            return RunsThrough(words, line) || IsStroke(line) || (filePictures && IsEdgeOfBar(line));
        });
        if (isLevel) {
            DropFramesOfLinks(straight, words, lines);
            AddDashedRules(lines, dashed.lines, thick);
            JoinAcrossLetters(lines, straight.pix.binary.get());
        } else {
            AddDashedRules(lines, upright.lines, thick);
            std::ranges::copy_if(sides, std::back_inserter(lines), [&, found = lines](const VObj::CRect& side) {
                return std::ranges::none_of(
                    found, [&](const VObj::CRect& line) { return !Common(Widened(side, thick, 0), line).IsEmpty(); });
            });
        }
        std::erase_if(lines, [found = lines](const VObj::CRect& line) {
            return std::ranges::any_of(
                found, [&](const VObj::CRect& other) { return other != line && other.IncludesRect(line); });
        });
        std::ranges::for_each(lines, addLine);
    }
}

/// A short line of text that stands alone there; empty for none.
VObj::CRect CLayoutFinder::FindNameBefore(const VObj::CRect& field) const {
    const int32_t more = Height(field) / 4;
    VObj::CRect before{field.left - 3 * straight.resolution, field.top - more, field.left, field.bottom + more};
    for (const CSolid& solid : solids) {
        if (solid.place.left < field.left && !Common(solid.place, before).IsEmpty()) {
            before.left = solid.place.right;
        }
    }
    VObj::CArray<VObj::CRect> letters = GetShapesIn(before);
    std::erase_if(letters, [this](const VObj::CRect& letter) {
        return Height(letter) < LeastLetterHeight(straight.resolution) / 2;
    });
    std::ranges::sort(letters, std::greater(), &VObj::CRect::right);
    VObj::CRect name = letters.empty() ? VObj::CRect() : letters.front();
    for (const VObj::CRect& letter : letters) {
        name = 2 * (name.left - letter.right) < Height(field) ? Joined(name, letter) : name;
    }
    return Height(name) <= Height(field) ? name : VObj::CRect();
}

/// With its name, so that it stays beside that.
void CLayoutFinder::AddField(const VObj::CRect& field, CBlockMaker::CBlock block, CThings& things) const {
    const VObj::CRect name = FindNameBefore(field);
    const int32_t edge = straight.resolution / 50;
    things.Add({name.IsEmpty() ? field : Joined(name, field), CPageItem::EKind::Thing}, std::move(block),
               name.IsEmpty() ? nullptr : CBlockMaker::CBlock(maker.MakeText({Widened(name, edge, edge)})));
}

/// The blocks of what was found before the texts.
CLayoutFinder::CThings CLayoutFinder::MakeThings(const VObj::CRect& part) const {
    CThings things;
    for (const CSolid& solid : solids) {
        if (solid.kind == CSolid::EKind::LetterBoxes) {
            AddField(solid.place, maker.MakeText({solid.place}), things);
            continue;
        }
        if (solid.kind == CSolid::EKind::EmptyLetterBoxes) {
            AddField(solid.place, maker.MakePicture(solid.place), things);
            continue;
        }
        CBlockMaker::CBlock block;
        if (solid.kind == CSolid::EKind::Table) {
            block = maker.MakeTable(solid.table);
        } else if (solid.kind == CSolid::EKind::Checkmark) {
            block = maker.MakeCheckmark(solid.place);
        } else if (solid.kind == CSolid::EKind::Picture && !params.page.suppressPictures) {
            block = maker.MakePicture(solid.place);
        }
        if (solid.kind != CSolid::EKind::Scribble) {  // it may lie on a text
            things.Add({solid.place, CPageItem::EKind::Thing}, std::move(block));
            things.items.back().isPicture = solid.kind == CSolid::EKind::Picture;
        }
    }
    FindRules(things, part);
    return things;
}

/// Makes the cells of some places pictures.
void CLayoutFinder::MakePictures(const std::function<bool(const VObj::CRect&)>& isPicture) {
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        const auto table = VObj::As<DocumentProcessing::ITableBlock>(block);
        if (table == nullptr) {
            continue;
        }
        for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
            const VObj::CRect place = straight.placement.FromPicture(table->GetCellRect(cell));
            if (isPicture(place)) {
                const CBlockMaker::CBlock picture = maker.MakePicture(place);
                picture->region->SetRects(cell.content->region->GetRects());
                table->GetCell(cell.place.left, cell.place.top).content = picture;
            }
        }
    }
}

/// Cells that hold pictures and no text beside them.
void CLayoutFinder::PutPicturesIntoCells(const VObj::CArray<VObj::CRect>& pictures, VObj::CArray<VObj::CRect> words) {
    if (params.page.suppressPictures) {
        return;
    }
    std::erase_if(words, [&](const VObj::CRect& word) {  // the labels of charts
        return std::ranges::any_of(pictures, [&](const VObj::CRect& picture) { return CoversMost(picture, word); });
    });
    MakePictures([&](const VObj::CRect& cell) {
        const auto isInside = [&](const VObj::CRect& rect) { return CoversMost(cell, rect); };
        return std::ranges::any_of(pictures, isInside) && std::ranges::none_of(words, isInside);
    });
}

/// What seems to be drawn in a cell may be a text, too.
void CLayoutFinder::PutSeenPicturesIntoCells(const VObj::CRect& searched) {
    VObj::CArray<VObj::CRect> pictures = photos;
    std::ranges::copy_if(drawings, std::back_inserter(pictures), [&](const VObj::CRect& drawing) {
        const auto isTableAround = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
            return block->GetKind() == DocumentProcessing::EBlockKind::Table &&
                   CoversMost(straight.placement.FromPicture(block->region->GetBoundingRect()), drawing);
        };
        return !IsInPhoto(drawing) && std::ranges::any_of(blocks, isTableAround) && !reader.HasSureWord({drawing}) &&
               reader.CountSureLetters(drawing) == 0;
    });
    if (!pictures.empty()) {
        PutPicturesIntoCells(pictures, FindWordsBesidePhotos(searched));
    }
}

/// Rows of a table's head whose letters are half eaten by grains stay as they look, unless all of a row can be read.
void CLayoutFinder::KeepIllegibleHeads() {
    constexpr double sure = 85;  // what is left of a letter may look like another
    if (params.page.suppressPictures) {
        return;
    }
    const int32_t near = straight.resolution / 30;
    VObj::CArray<VObj::CRect> illegible;
    const auto isOnGrains = [&](const VObj::CRect& cell) {
        const auto add = [&](int64_t sum, const VObj::CRect& ground) { return sum + Area(Common(ground, cell)); };
        return std::accumulate(straight.grainyGrounds.begin(), straight.grainyGrounds.end(), int64_t{0}, add) * 3 >
               Area(cell) * 2;
    };
    MakePictures([&](const VObj::CRect& cell) {
        if (isOnGrains(cell) && !GetShapesIn(cell).empty() && reader.MeasureReading(cell, 0) < sure) {
            illegible.push_back(cell);
        }
        return false;
    });
    MakePictures([&](const VObj::CRect& cell) {
        return isOnGrains(cell) && std::ranges::any_of(illegible, [&](const VObj::CRect& other) {
                   return std::abs(cell.top - other.top) < near;
               });
    });
}

/// Whose letters are one text stay in one box.
void CLayoutFinder::AddFramesOfFields() {
    const int32_t thickness = std::max(straight.resolution / 100, 1);
    for (const CSolid& solid : solids) {
        const VObj::CRect& box = solid.place;
        if (solid.kind == CSolid::EKind::LetterBoxes && !params.page.prohibitSeparatorDetection) {
            for (const VObj::CRect& line : {VObj::CRect{box.left, box.top, box.right, box.top + thickness},
                                            VObj::CRect{box.left, box.bottom - thickness, box.right, box.bottom},
                                            VObj::CRect{box.left, box.top, box.left + thickness, box.bottom},
                                            VObj::CRect{box.right - thickness, box.top, box.right, box.bottom}}) {
                blocks.push_back(maker.MakeSeparator(line));
            }
        }
    }
}

/// Where the picture shows two pages.
void CLayoutFinder::PutLeftPageFirst() {
    const VObj::CInterval gutter = FindGutter(straight.pix.binary.get());
    if (gutter.begin != gutter.end) {
        std::ranges::stable_partition(blocks, [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
            const VObj::CRect place = straight.placement.FromPicture(block->region->GetBoundingRect());
            return place.left + place.right < gutter.begin + gutter.end;
        });
    }
}

/// Of a text or a table.
CBlockMaker::CBlock CLayoutFinder::MakeBlock(const CDividedBlock& block) const {
    return block.table ? CBlockMaker::CBlock(maker.MakeTable(*block.table)) : maker.MakeText(block.rects);
}

/// Short lines above names that stand as in a table are there to be signed.
static bool IsToSign(const CTableGrid& names, const VObj::CRect& line, int32_t resolution) {
    const VObj::CRect place = names.GetRect();
    return !names.hasLines && Width(line) * 4 < Width(place) * 3 && Width(line) > Height(line) &&
           std::abs(line.top - place.top) < resolution / 15;
}

/// The line to write on that begins close behind a text's last word, or in its place, belongs to the text, which may be
/// the last column of a table.
static void WidenToBlanks(CDividedBlock& text, const VObj::CArray<CPageItem>& items,
                          const VObj::CArray<CDividedBlock>& divided, int32_t resolution) {
    VObj::CArray<VObj::CRect> rects = text.rects;
    if (text.table) {
        rects = {text.table->GetRect()};
        rects.front().left = *(text.table->columns.end() - 2);
    }
    const int32_t close = resolution / 8;
    for (const CPageItem& item : items) {
        const VObj::CRect& line = item.rect;
        const auto isBehind = [&](const VObj::CRect& rect) {
            return line.left > rect.left && line.left < rect.right + close && line.right > rect.right &&
                   line.top > rect.top && line.top < rect.bottom + close / 4;
        };
        const auto rect = std::ranges::find_if(rects, isBehind);
        if (item.kind != CPageItem::EKind::Rule || Width(line) <= Height(line) || rect == rects.end()) {
            continue;
        }
        const VObj::CRect rest{rect->right, text.table ? rect->top : line.top - close, line.right,
                               text.table ? rect->bottom : line.bottom};
        if (std::ranges::none_of(divided, [&](const CDividedBlock& other) {
                return &other != &text && !other.thing && !Common(other.GetFrame(), rest).IsEmpty();
            })) {
            rect->right = line.right + (text.table ? resolution / 30 : 0);  // a cell's edge is not read
        }
    }
    if (text.table) {
        text.table->columns.back() = rects.front().right;
    } else {
        text.rects = std::move(rects);
    }
}

/// The margin below a table's texts may reach into the first line of another text, which would be read twice.
static void LeaveOutTextBelow(const VObj::CArray<CDividedBlock>& divided, int32_t resolution, CTableGrid& grid) {
    const int32_t unread = resolution / 80;  // along a cell's edge
    const int32_t lastRow = (grid.rows.back() + *(grid.rows.end() - 2)) / 2;
    for (const CDividedBlock& other : divided) {
        for (const VObj::CRect& text : other.rects) {
            if (text.top > lastRow && !Common(text, grid.GetRect()).IsEmpty()) {
                grid.rows.back() = std::min(grid.rows.back(), text.top + unread);
            }
        }
    }
}

/// A line that reaches across a picture, as one with the names of two who sign beside a seal, is two places: what is
/// written in the picture is no part of it.
static void LeaveOutPictures(const VObj::CArray<CPageItem>& items, int32_t resolution, CDividedBlock& text) {
    const int32_t letter = LeastLetterHeight(resolution);
    for (const CPageItem& item : items) {
        VObj::CArray<VObj::CRect> rects;
        for (const VObj::CRect& line : text.rects) {
            const bool isAcross = item.isPicture && line.left + letter < item.rect.left &&
                                  line.right - letter > item.rect.right && line.top > item.rect.top &&
                                  line.bottom < item.rect.bottom;
            if (isAcross) {
                rects.push_back({line.left, line.top, item.rect.left, line.bottom});
                rects.push_back({item.rect.right, line.top, line.right, line.bottom});
            } else {
                rects.push_back(line);
            }
        }
        text.rects = std::move(rects);
    }
}

void CLayoutFinder::AddDivided(VObj::CArray<CDividedBlock> divided, const CThings& things) {
    for (const CPageItem& item : things.items) {
        for (CDividedBlock& block : divided) {
            if (item.kind == CPageItem::EKind::Rule && block.table &&
                IsToSign(*block.table, item.rect, straight.resolution)) {
                VObj::CArray<int32_t>& rows = block.table->rows;
                rows.front() = std::max(rows.front(), std::min(item.rect.bottom + 1, rows[1] - 1));
                block.table->isToSign = true;
            }
        }
    }
    for (CDividedBlock& block : divided) {
        if (block.table && !block.table->isToSign) {
            VObj::CArray<VObj::CRect> others;
            for (const CDividedBlock& other : divided) {
                if (&other != &block && !(other.thing && things.items[*other.thing].kind == CPageItem::EKind::Rule)) {
                    others.push_back(other.thing ? things.items[*other.thing].rect : other.GetFrame());
                }
            }
            FitToDrawnEdges(straight, others, *block.table);
            LeaveOutTextBelow(divided, straight.resolution, *block.table);
        }
        if (!block.thing && !(block.table && block.table->isToSign)) {
            WidenToBlanks(block, things.items, divided, straight.resolution);
        }
        if (!block.thing && !block.table) {
            LeaveOutPictures(things.items, straight.resolution, block);
        }
    }
    // Or the line around it: others above and below reach further than the table does, or are too thick for borders.
    const auto isInTable = [&](const VObj::CRect& line) {
        const int32_t edge = straight.resolution / 25;
        const int32_t further = straight.resolution / 4;
        return std::ranges::any_of(divided, [&](const CDividedBlock& block) {
            const VObj::CRect table = block.table ? block.table->GetRect() : VObj::CRect();
            const bool isOther = (line.bottom <= table.top || line.top >= table.bottom) &&
                                 (line.left < table.left - further || line.right > table.right + further ||
                                  std::min(Width(line), Height(line)) > edge);
            return block.table && CoversMost(Widened(table, edge, edge), line) && !isOther &&
                   !IsToSign(*block.table, line, straight.resolution);
        });
    };
    for (const CDividedBlock& block : divided) {
        if (block.thing) {
            const CPageItem& item = things.items[*block.thing];
            if (things.names[*block.thing]) {
                blocks.push_back(things.names[*block.thing]);
            }
            if (things.blocks[*block.thing] && !(item.kind == CPageItem::EKind::Rule && isInTable(item.rect))) {
                blocks.push_back(things.blocks[*block.thing]);
            }
        } else {
            blocks.push_back(MakeBlock(block));
        }
    }
}

void CLayoutFinder::AddTurnedText(const VObj::CRect& place, int32_t quarters) {
    const VObj::CPtr<DocumentProcessing::ITextBlock> block = maker.MakeText({place});
    block->graphic.turn = ToTurn(straight.placement.GetQuarters() + quarters);
    blocks.push_back(block);
}

/// What the tables take, as far as some lines through them reach: their texts may end before these.
VObj::CArray<VObj::CRect> CLayoutFinder::FindTablesWith(const VObj::CArray<VObj::CRect>& lines,
                                                        const VObj::CArray<CDividedBlock>& divided) const {
    VObj::CArray<VObj::CRect> tables;
    for (const CDividedBlock& block : divided) {
        if (block.table) {
            tables.push_back(block.table->GetRect());
        }
    }
    for (const CSolid& solid : solids) {
        if (solid.kind == CSolid::EKind::Table) {
            tables.push_back(solid.place);
        }
    }
    for (VObj::CRect& table : tables) {
        for (const VObj::CRect& line : lines) {
            if (!Common(table, line).IsEmpty()) {
                table = {std::min(table.left, line.left), table.top, std::max(table.right, line.right), table.bottom};
            }
        }
    }
    return tables;
}

/// Long level lines that are too pale to be ink, as below a letterhead or around texts. Rows of dots have more of it,
/// and those as wide as a table that they lie in divide its rows.
VObj::CArray<VObj::CRect> CLayoutFinder::FindFaintRules(const VObj::CArray<CDividedBlock>& divided) const {
    if (params.page.prohibitSeparatorDetection || IsForTextsOnly()) {  // or photos would have some
        return {};
    }
    const CPix drawn = AddFaintLines(straight.pix, straight.resolution);
    VObj::CArray<VObj::CRect> lines = FindLongRules(drawn.get(), straight.resolution);
    const int32_t edge = straight.resolution / 25;
    std::erase_if(lines, [&](const VObj::CRect& line) {
        const auto isAt = [&](const VObj::CRect& place) { return !Common(Widened(place, edge, edge), line).IsEmpty(); };
        return CountBlack(straight.pix.binary.get(), line) * 10 > Width(line) || std::ranges::any_of(photos, isAt) ||
               std::ranges::any_of(straight.invertedZones, isAt);
    });
    const VObj::CArray<VObj::CRect> tables = FindTablesWith(lines, divided);
    std::erase_if(lines, [&, near = straight.resolution / 10](const VObj::CRect& line) {
        return std::ranges::any_of(tables, [&](const VObj::CRect& table) {
            return !Common(Widened(table, 0, edge), line).IsEmpty() && std::abs(table.left - line.left) < near &&
                   std::abs(table.right - line.right) < near;
        });
    });
    std::erase_if(lines, [&, found = lines](const VObj::CRect& line) {
        return std::ranges::any_of(found, [&](const VObj::CRect& other) {  // that between rows is often in pieces
            return other != line && std::abs(other.top - line.top) < edge;
        });
    });
    return lines;
}

/// They are added last, as folds may look like them: no column or table is told by one.
void CLayoutFinder::AddFaintRules(const VObj::CArray<VObj::CRect>& lines) {
    const int32_t edge = straight.resolution / 25;
    VObj::CArray<VObj::CRect> taken;
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        const VObj::CRect place = straight.placement.FromPicture(block->region->GetBoundingRect());
        const bool isText = block->GetKind() == DocumentProcessing::EBlockKind::Text;
        taken.push_back(isText ? Widened(place, 0, -edge / 4) : Widened(place, edge, edge));
    }
    for (const VObj::CRect& line : lines) {
        const auto isOver = [&](const VObj::CRect& place) { return !Common(place, line).IsEmpty(); };
        if (std::ranges::none_of(taken, isOver)) {
            Insert(line, maker.MakeSeparator(line));
        }
    }
}

/// Makes a line a text of its own, or a picture.
void CLayoutFinder::AddLine(const VObj::CRect& line, bool isLegible) {
    Insert(line, isLegible ? CBlockMaker::CBlock(maker.MakeText({line})) : maker.MakePicture(line));
}

/// Puts a block before the first one that it stands above, or else before the first lower one.
void CLayoutFinder::Insert(const VObj::CRect& line, CBlockMaker::CBlock added) {
    const auto findNext = [&](int32_t left, int32_t right) {
        return std::ranges::find_if(blocks, [=, this](const auto& block) {
            const VObj::CRect place = straight.placement.FromPicture(block->region->GetBoundingRect());
            return place.top >= line.bottom && place.left < right && left < place.right;
        });
    };
    auto next = findNext(line.left, line.right);
    next = next != blocks.end() ? next : findNext(INT32_MIN, INT32_MAX);
    blocks.insert(next, std::move(added));
}

}  // namespace Recognition
