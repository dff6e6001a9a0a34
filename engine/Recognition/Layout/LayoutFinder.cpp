#include "Recognition/Layout/LayoutFinder.h"

#include "Recognition/Layout/FilePictures.h"
#include "Recognition/Layout/Pictures.h"
#include "Recognition/Layout/SeenTables.h"
#include "Recognition/Layout/SeenWords.h"
#include "Recognition/Layout/WrittenTables.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/Turns.h"
#include "Recognition/Texts/TextComparison.h"
#include "Recognition/Texts/TickBoxes.h"

#include <algorithm>
#include <numeric>

namespace Recognition {

namespace {

using DocumentProcessing::ITextBlock;
using Ocr::CFoundBlock;

/// The lines with what is between them, for a text whose frame holds other blocks too.
VObj::CArray<VObj::CRect> JoinLines(const VObj::CArray<VObj::CRect>& lines) {
    VObj::CArray<VObj::CRect> rects = lines;
    for (std::size_t i = 1; i < rects.size(); ++i) {
        if (rects[i].top > rects[i - 1].bottom) {
            rects[i - 1].bottom = rects[i].top;
        }
    }
    return rects;
}

/// Takes the shape with this frame off the page, with the grey edges of its strokes. What else lies there is smaller.
void Erase(PIX* page, PIX* binary, const VObj::CRect& shape) {
    constexpr int32_t edge = 3;
    const CPix own = Checked(pixSelectBySize(Cut(binary, shape).get(), Width(shape), Height(shape), 8, L_SELECT_IF_BOTH,
                                             L_SELECT_IF_GTE, nullptr));
    const CPix strokes = Checked(pixAddBorder(own.get(), edge, 0));
    pixDilateBrick(strokes.get(), strokes.get(), 2 * edge + 1, 2 * edge + 1);
    pixPaintThroughMask(page, strokes.get(), shape.left - edge, shape.top - edge, 255);
}

}  // namespace

/// Whether a round spot close to the edge of the page is a hole that the sheet was filed by.
bool IsPunchHole(PIX* binary, const VObj::CRect& place, int32_t resolution) {
    const auto [smaller, larger] = std::minmax({Width(place), Height(place)});
    const VObj::CRect page = BoundsOf(binary);
    const VObj::CRect inside = Widened(page, -resolution * 3 / 4, -resolution * 3 / 4);
    if (larger > resolution * 2 / 5 || larger * 4 > smaller * 5 || !Common(inside, place).IsEmpty()) {
        return false;
    }
    const CPix spot = Cut(binary, place);
    const int32_t corner = smaller / 10;
    const CPix edge = Cut(spot.get(), {0, 0, corner, corner});
    const CPix middle = Cut(spot.get(), Widened(BoundsOf(spot.get()), -smaller / 4, -smaller / 4));
    return middle && GetBlackShare(middle.get()) > 0.95f && (!edge || GetBlackShare(edge.get()) < 0.5f);
}

namespace {

/// A long text is none of the things that look like letters.
bool IsShort(const CFoundBlock& text) {
    constexpr std::size_t few = 4;
    return text.lines.size() <= few;
}

}  // namespace

CLayoutFinder::CLayoutFinder(CPage& analyzedPage, const DocumentProcessing::CAnalysisParams& parameters)
    : page(analyzedPage),
      params(parameters),
      straight(page.GetStraight(parameters.recognizer)),
      maker(page, parameters),
      reader(maker.GetReader()) {}

CLayoutFinder::CBlocks CLayoutFinder::Find(const Image::IRegion* part, const Image::IRegion* excluded,
                                           CReport& report) {
    const VObj::CRect whole = BoundsOf(straight.pix.normalized.get());
    const VObj::CRect searched =
        part != nullptr ? Common(straight.placement.FromPicture(part->GetBoundingRect()), whole) : whole;
    if (page.GetClean().isEmpty || searched.IsEmpty() || params.page.skipMainAnalysis || !report.GoOn(30)) {
        return {};
    }
    shapes = FindShapes(straight.pix.binary.get());
    FindSolids(searched, excluded);
    if (!report.GoOn(50)) {
        return {};
    }
    const CFileText* const file = GetTellingFile(searched);
    if (file == nullptr && !filePictures && !MayBePhoto(straight) && !reader.CanRunDownwards()) {
        DivideSeen(searched, part);
        return report.GoOn(100) ? std::move(blocks) : CBlocks();
    }
    FindBlocks(searched, part, file);
    isOnPhoto = file == nullptr && MayBePhoto(straight);
    if (file != nullptr) {
        AddAllFound();
        DivideByFile(*file, searched);
        PutPicturesIntoCells(*file);
    } else if (part == nullptr && !filePictures && IsPhoto()) {
        AddPicture(whole, false);
    } else {
        if (CanHaveTables() && params.page.aggressiveTableDetection) {
            FindTablesOfTexts();
        }
        FindLostLetters(searched);
        JoinRows();
        AddAllFound();
        PutHeadsFirst();
        if (!params.page.suppressDoublePageModel && part == nullptr) {
            PutLeftPageFirst();
        }
        AddFileLines(searched);
        AddLostLines();
        AddUnreadLines(searched);
        if (!filePictures) {
            JoinBars();
        }
        AddTitles(searched);
    }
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
    const VObj::CArray<CSolid> tablesAndPictures = FindTablesAndPictures();
    if (!filePictures) {
        for (const VObj::CRect& chart : FindCharts(straight, shapes)) {  // its lines look like those of a table
            const auto isWithin = [&](const CSolid& solid) {
                return solid.kind == CSolid::EKind::Picture && CoversMost(solid.place, chart);
            };
            if (std::ranges::none_of(tablesAndPictures, isWithin)) {
                add({chart, CSolid::EKind::Picture});
            }
        }
    }
    std::ranges::for_each(tablesAndPictures, add);
    if (!filePictures) {
        for (const VObj::CRect& scribble : FindScribbles(straight, shapes)) {
            add({scribble, CSolid::EKind::Scribble});
        }
        for (const VObj::CRect& mark : FindIllegibleMarks()) {
            add({mark, CSolid::EKind::Picture});
        }
    }
    if (!params.page.suppressCheckmarks) {
        for (const VObj::CRect& frame : FindCheckmarkFrames(straight.pix.binary.get(), straight.resolution)) {
            add({frame, CSolid::EKind::Checkmark});
        }
    }
    std::ranges::sort(solids, {}, [](const CSolid& solid) { return std::pair(solid.place.top, solid.place.left); });
    std::erase_if(marks, [&](const CListMark& mark) {
        return std::ranges::any_of(solids,
                                   [&](const CSolid& solid) { return !Common(solid.place, mark.rect).IsEmpty(); });
    });
}

/// Slanted stamps, ticks and signatures on free paper, which would become some letters or other.
VObj::CArray<VObj::CRect> CLayoutFinder::FindIllegibleMarks() const {
    constexpr std::size_t most = 12;  // more are printed in several colours
    const VObj::CArray<VObj::CRect>& inked = page.GetMarks();
    if (inked.size() > most) {
        return {};
    }
    VObj::CArray<VObj::CRect> illegible;
    for (const VObj::CRect& place : inked) {
        const VObj::CRect mark = straight.placement.FromPicture(place);
        const auto isOver = [&](const CSolid& solid) { return CoversMost(solid.place, mark); };
        if (std::min(Width(mark), Height(mark)) > straight.resolution / 8 && std::ranges::none_of(solids, isOver) &&
            reader.MeasureReading(mark, 0) < LegibleConfidence) {
            illegible.push_back(mark);
        }
    }
    return illegible;
}

/// Pictures have lines that look like tables, and tables have dark cells: the larger one counts, and comes first. A
/// table that fills what looks like a picture is the larger one, as that is only its tinted ground.
VObj::CArray<CLayoutFinder::CSolid> CLayoutFinder::FindTablesAndPictures() {
    const CFileText* const file = page.GetFileText(params.recognizer);
    if (file != nullptr && !params.recognizer.flags.Has(Recognizer::TRecognizerFlag::IgnorePdfData)) {
        filePictures = FindFilePictures(*file, straight);
    }
    VObj::CArray<CSolid> candidates;
    if (CanHaveTables()) {
        for (CTableGrid& grid :
             filePictures ? FindFileTables(*file) : FindLinedTables(straight.pix, straight.resolution, params.tables)) {
            candidates.push_back({grid.GetRect(), CSolid::EKind::Table, std::move(grid)});
        }
    }
    for (const VObj::CRect& picture : filePictures ? *filePictures : FindPictures(straight)) {
        candidates.push_back({picture, CSolid::EKind::Picture});
    }
    if (!filePictures && MayBePhoto(straight)) {
        AddSeenListsAndTables(candidates);
    }
    std::ranges::stable_sort(candidates, std::greater(), [this](const CSolid& solid) {
        return solid.kind == CSolid::EKind::Table && !filePictures ? Area(solid.place) * 9 / 8 : Area(solid.place);
    });
    return candidates;
}

/// Those of a scan that the places of its words tell, beside what was found by lines and grounds.
void CLayoutFinder::AddSeenListsAndTables(VObj::CArray<CSolid>& candidates) {
    VObj::CArray<VObj::CRect> letters = shapes;
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return std::ranges::any_of(candidates, [&](const CSolid& solid) { return CoversMost(solid.place, letter); });
    });
    CPieces lines = JoinWords(FindSeenWords(letters, straight.resolution));
    marks = TakeListMarks(lines, letters);
    for (const VObj::CRect& list : FindListsBeside(marks, lines)) {
        candidates.push_back({list, CSolid::EKind::List});
    }
    if (CanHaveTables()) {
        for (CTableGrid& grid : FindSeenTables(lines, straight.resolution)) {
            candidates.push_back({grid.GetRect(), CSolid::EKind::Table, std::move(grid)});
        }
    }
}

/// The page for the recogniser: what was found is black, so it comes back as a picture at its place in the reading
/// order, and what lies outside the part is white. So are checkmarks and the strokes of signatures, which would be
/// taken for letters, and the words that a file tells.
CPix CLayoutFinder::Cover(const Image::IRegion* part, const CFileText* file) const {
    CPix covered = Checked(pixCopy(nullptr, straight.pix.normalized.get()));
    VObj::CArray<VObj::CRect> words = file != nullptr ? file->GetWordPlaces() : VObj::CArray<VObj::CRect>();
    if (!words.empty()) {
        words.erase(std::ranges::max_element(words, {}, Width));  // on a page without letters no lines are found
    }
    for (const VObj::CRect& word : words) {
        Fill(covered.get(), Widened(word, 2, 2), PIX_SET);
    }
    for (const CListMark& mark : marks) {
        Fill(covered.get(), Widened(mark.rect, 2, 2), PIX_SET);
    }
    for (const CSolid& solid : solids) {
        if (solid.kind == CSolid::EKind::Scribble) {
            Erase(covered.get(), straight.pix.binary.get(), solid.place);
        } else if (solid.kind != CSolid::EKind::Picture || !WantsTextsOnPictures() || filePictures) {
            Fill(covered.get(), solid.place, solid.kind == CSolid::EKind::Checkmark ? PIX_SET : PIX_CLR);
        }
    }
    if (part != nullptr) {
        const CPix outside = Checked(pixCreateTemplate(straight.pix.binary.get()));
        pixSetAll(outside.get());
        for (const VObj::CRect& rect : part->GetRects()) {
            Fill(outside.get(), straight.placement.FromPicture(rect), PIX_CLR);
        }
        pixSetMasked(covered.get(), outside.get(), 255);
    }
    return covered;
}

void CLayoutFinder::FindBlocks(const VObj::CRect& searched, const Image::IRegion* part, const CFileText* file) {
    Ocr::IRecognizerSession& recognizer = page.GetRecognizer();
    const CPix covered = Cover(part, file);
    Ocr::CPreparedPixels pixels{GetPixels(covered.get()), straight.resolution, page.GetScriptFor(params.recognizer)};
    // What a till prints has names on the left and prices on the right, which belong together.
    pixels.isOneColumn =
        params.page.singleColumn || IsOnly(params.recognizer, {Recognizer::TRecognizerTextType::Receipt});
    pixels.isHorizontal = params.page.mixedDirections == Lorvane::TMixedDirections::CjkHorizontal;
    found.paramsId = recognizer.GetParamsId(params.recognizer);
    found.blocks = recognizer.FindBlocks(pixels, searched, found.paramsId);
    JoinMarks();
}

/// Gives the marks of lists back to their lines.
void CLayoutFinder::JoinMarks() {
    for (const CListMark& mark : marks) {
        for (std::size_t i = 0; i < found.blocks->blocks.size(); ++i) {
            CFoundBlock& block = found.blocks->blocks[i];
            const auto line = std::ranges::find_if(block.lines, [&](const VObj::CRect& each) {
                return CoversMost(mark.text, each) || CoversMost(each, mark.text);
            });
            if (line != block.lines.end()) {
                *line = Joined(*line, mark.rect);
                block.rect = Joined(block.rect, mark.rect);
                marked.insert(i);
                break;
            }
        }
    }
}

/// In photos there seem to be letters too, but hardly any word.
bool CLayoutFinder::IsPhoto() const {
    const auto isReadTable = [&](const CSolid& solid) {
        return solid.kind == CSolid::EKind::Table && reader.HasSureWord({solid.place});
    };
    return isOnPhoto && std::ranges::find(solids, CSolid::EKind::Excluded, &CSolid::kind) == solids.end() &&
           std::ranges::none_of(found.blocks->blocks,
                                [&](const CFoundBlock& block) { return reader.HasSureWord(block.lines); }) &&
           std::ranges::none_of(solids, isReadTable);
}

/// Texts side by side whose lines stand at the same heights become the columns of a table. Columns of a page are wider.
void CLayoutFinder::FindTablesOfTexts() {
    const int32_t narrow = pixGetWidth(straight.pix.binary.get()) / 5;
    const auto standInRows = [=](const CFoundBlock& a, const CFoundBlock& b) {
        const auto isBeside = [&](const VObj::CRect& line) {
            return std::ranges::any_of(b.lines, [&](const VObj::CRect& other) {
                return std::abs(line.top + line.bottom - other.top - other.bottom) < Height(line);
            });
        };
        return a.kind == CFoundBlock::EKind::Text && b.kind == a.kind && a.lines.size() > 2 &&
               a.lines.size() == b.lines.size() && std::min(Width(a.rect), Width(b.rect)) < narrow &&
               std::ranges::all_of(a.lines, isBeside);
    };
    for (const CFoundBlock& first : found.blocks->blocks) {
        VObj::CRect place = first.rect;
        for (const CFoundBlock& other : found.blocks->blocks) {
            place = &other != &first && standInRows(first, other) ? Joined(place, other.rect) : place;
        }
        const auto isTaken = [&](const CSolid& solid) { return CoversMost(solid.place, place); };
        if (place == first.rect || std::ranges::any_of(solids, isTaken)) {
            continue;
        }
        CTableGrid grid = FindGrid(straight.pix.binary.get(), place, straight.resolution, params.tables);
        if (IsTable(straight.pix.binary.get(), grid, straight.resolution)) {
            solids.push_back({grid.GetRect(), CSolid::EKind::Table, std::move(grid)});
        }
    }
}

void CLayoutFinder::FindLostLetters(const VObj::CRect& part) {
    lostLetters = shapes;
    std::erase_if(lostLetters, [&](const VObj::CRect& letter) {
        const auto isHit = [&](const VObj::CRect& rect) { return !Common(rect, letter).IsEmpty(); };
        return Height(letter) < straight.resolution / 30 || Height(letter) > straight.resolution / 2 ||
               !part.IncludesRect(letter) || std::ranges::any_of(found.blocks->blocks, isHit, &CFoundBlock::rect) ||
               std::ranges::any_of(solids, isHit, &CSolid::place);
    });
}

void CLayoutFinder::JoinRows() {
    VObj::CArray<VObj::CRect> obstacles;
    std::ranges::transform(solids, std::back_inserter(obstacles), &CSolid::place);
    for (const CFoundBlock& block : found.blocks->blocks) {
        if (block.kind == CFoundBlock::EKind::Picture || block.kind == CFoundBlock::EKind::VerticalLine) {
            obstacles.push_back(block.rect);
        }
    }
    rows.emplace(found.blocks->blocks, lostLetters, straight.pix.binary.get());
    rows->JoinNumbers(obstacles, [this](const VObj::CArray<VObj::CRect>& lines) { return reader.Read(lines).text; });
}

/// Where prices stand below each other, analysis may lose all that is left of the points. Answers the lines with what
/// they have lost, or none when most of them are whole: then it is only dirt.
VObj::CArray<VObj::CRect> CLayoutFinder::WidenLines(const CFoundBlock& block) const {
    constexpr std::size_t fewest = 3;
    VObj::CArray<VObj::CRect> lines = block.lines;
    std::size_t widened = 0;
    for (VObj::CRect& line : lines) {
        const int32_t height = Height(line);
        const auto isNext = [&](const VObj::CRect& letter) {
            return Height(letter) * 2 > height && Height(letter) * 2 < height * 3 &&
                   Height(Common(letter, line)) * 2 > Height(letter) && Common(letter, line).IsEmpty() &&
                   std::max(line.left - letter.right, letter.left - line.right) * 2 < height * 3;
        };
        const int32_t width = Width(line);
        for (auto letter = lostLetters.begin(); letter != lostLetters.end();) {
            letter = std::ranges::find_if(lostLetters, isNext);
            line = letter != lostLetters.end() ? Joined(line, *letter) : line;
        }
        widened += Width(line) > width ? 1 : 0;
    }
    return widened >= fewest && widened * 2 > lines.size() ? lines : VObj::CArray<VObj::CRect>();
}

void CLayoutFinder::AddAllFound() {
    for (std::size_t i = 0; i < found.blocks->blocks.size(); ++i) {
        if (!rows || !rows->IsJoined(i)) {
            AddFound(i);
        }
    }
    AddSolids([](const CSolid&) { return true; });
}

void CLayoutFinder::AddFound(std::size_t index) {
    const CFoundBlock& block = found.blocks->blocks[index];
    // Solids that the recogniser has no block for come before what stands below them.
    AddSolids([&](const CSolid& solid) {
        return solid.place.bottom <= block.rect.top && solid.place.left < block.rect.right &&
               block.rect.left < solid.place.right;
    });
    // Solids that lie close to each other come back as one.
    const auto isSolid = [&](const CSolid& solid) {
        return CoversMost(solid.place, block.rect) || CoversMost(block.rect, solid.place);
    };
    const auto isInside = [&](const CSolid& solid) { return CoversMost(solid.place, block.rect); };
    const auto isInsideOf = [&](CSolid::EKind kind) {
        return std::ranges::any_of(solids, [&](const CSolid& solid) { return solid.kind == kind && isInside(solid); });
    };
    const bool isOnSolid = std::ranges::any_of(solids, isSolid);
    switch (block.kind) {
        case CFoundBlock::EKind::Text:
        case CFoundBlock::EKind::VerticalText:
            if ((WantsTextsOnPictures() && isInsideOf(CSolid::EKind::Picture)) || (isOnPhoto && IsShort(block))) {
                return AddTextOnPicture(index);
            }
            if (params.page.aggressiveTableDetection && isInsideOf(CSolid::EKind::Table)) {
                return AddSolids(isInside);  // a column of one that was made of texts
            }
            return AddText(index);
        case CFoundBlock::EKind::Table: {
            if (filePictures) {  // the words are covered, and what is left are grounds of cells
                return AddText(index);
            }
            if (!HoldsLetters(straight.pix.binary.get(), block.rect, straight.resolution)) {
                return AddPicture(block.rect, isOnSolid);
            }
            const CTableGrid grid = FindGrid(straight.pix.binary.get(), block.rect, straight.resolution, params.tables);
            if (!CanHaveTables() || !IsTable(straight.pix.binary.get(), grid, straight.resolution) ||
                HasOnlyPrices(grid)) {
                return AddText(index);
            }
            if (!AreTextsBeside(straight.pix.binary.get(), grid)) {
                blocks.push_back(maker.MakeTable(grid));
                return;
            }
            for (std::size_t i = 1; i < grid.columns.size(); ++i) {
                blocks.push_back(
                    maker.MakeText({{grid.columns[i - 1], grid.rows.front(), grid.columns[i], grid.rows.back()}}));
            }
            return;
        }
        case CFoundBlock::EKind::Picture: {
            AddSolids([&](const CSolid& solid) { return CoversMost(block.rect, solid.place); });
            return AddPicture(block.rect, isOnSolid);
        }
        case CFoundBlock::EKind::HorizontalLine:
        case CFoundBlock::EKind::VerticalLine:
            // Shadows and the edges of pages are thicker.
            if (!isOnSolid && !params.page.prohibitSeparatorDetection &&
                std::min(Width(block.rect), Height(block.rect)) < straight.resolution / 15) {
                blocks.push_back(maker.MakeSeparator(block.rect));
            }
            return;
    }
}

/// Names with a number each, as on receipts, are rows of text.
bool CLayoutFinder::HasOnlyPrices(const CTableGrid& grid) const {
    const VObj::CRect table = grid.GetRect();
    return grid.columns.size() == 3 &&
           IsMostlyOfDigits(reader.Read({{grid.columns[1], table.top, table.right, table.bottom}}).text);
}

void CLayoutFinder::AddPicture(const VObj::CRect& place, bool isOnSolid) {
    const bool isWanted = !params.page.suppressPictures && !IsForTextsOnly() &&
                          std::min(Width(place), Height(place)) > straight.resolution / 8;
    if (!isOnSolid && isWanted && !filePictures &&
        !IsPunchHole(straight.pix.binary.get(), place, straight.resolution)) {
        blocks.push_back(maker.MakePicture(place));
    }
}

/// Makes blocks of those that are next in the reading order.
void CLayoutFinder::AddSolids(const std::function<bool(const CSolid&)>& isNext) {
    for (CSolid& solid : solids) {
        if (solid.isDone || !isNext(solid)) {
            continue;
        }
        solid.isDone = true;
        if (solid.kind == CSolid::EKind::Table) {
            blocks.push_back(maker.MakeTable(solid.table));
        } else if (solid.kind == CSolid::EKind::List) {
            blocks.push_back(maker.MakeText({solid.place}));
        } else if (solid.kind == CSolid::EKind::Checkmark) {
            blocks.push_back(maker.MakeCheckmark(solid.place));
        } else if (solid.kind != CSolid::EKind::Excluded && !params.page.suppressPictures) {
            blocks.push_back(maker.MakePicture(solid.place));
        }
    }
}

void CLayoutFinder::AddText(std::size_t index) {
    const CFoundBlock& block = found.blocks->blocks[index];
    const bool isAlone = std::ranges::none_of(found.blocks->blocks, [&](const CFoundBlock& other) {
        return &other != &block && !Common(other.rect, block.rect).IsEmpty();
    });
    VObj::CArray<VObj::CRect> widened =
        block.kind == CFoundBlock::EKind::Text ? WidenLines(block) : VObj::CArray<VObj::CRect>();
    if (widened.empty() && (marked.contains(index) || (rows && rows->IsChanged(index)))) {
        widened = block.lines;
    }
    const VObj::CPtr<ITextBlock> text =
        maker.MakeText(!widened.empty()                 ? JoinLines(widened)
                       : isAlone || block.lines.empty() ? VObj::CArray<VObj::CRect>{block.rect}
                                                        : JoinLines(block.lines));
    text->graphic.turn = ToTurn(straight.placement.GetQuarters() + FindQuarters(block));
    text->direction =
        block.kind == CFoundBlock::EKind::VerticalText && block.quarters == 0 && reader.CanRunDownwards() ? 1 : 0;
    blocks.push_back(text);
    if (widened.empty()) {  // the others are read anew, with what was lost
        found.texts.push_back({text->id, text->region->GetRects(), index});
    }
}

/// Only what can be read: much in a picture looks like letters.
void CLayoutFinder::AddTextOnPicture(std::size_t index) {
    const VObj::CRect rect = found.blocks->blocks[index].rect;
    if (reader.MeasureReading(rect, 0) >= LegibleConfidence) {
        AddSolids([&](const CSolid& solid) { return CoversMost(solid.place, rect); });
        AddText(index);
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

/// A date, a page number or a heading may come back as the last column of the page, though it stands above the first
/// text and above no other column.
void CLayoutFinder::PutHeadsFirst() {
    const auto placeOf = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return straight.placement.FromPicture(block->region->GetBoundingRect());
    };
    const auto isLine = [](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return block->GetKind() == DocumentProcessing::EBlockKind::Separator;
    };
    const auto first = std::ranges::find_if_not(blocks, isLine);
    if (first == blocks.end()) {
        return;
    }
    const int32_t top = placeOf(*first).top;
    const auto isHead = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return !isLine(block) && placeOf(block).bottom <= top;
    };
    const auto isOfOtherColumn = [&](const VObj::CPtr<DocumentProcessing::IBlock>& head) {
        const VObj::CRect place = placeOf(head);
        const auto below = std::ranges::find_if(blocks, [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
            const VObj::CRect other = placeOf(block);
            return !isLine(block) && !isHead(block) && other.left < place.right && place.left < other.right;
        });
        return below != blocks.end() && below != first;
    };
    if (std::ranges::none_of(blocks, [&](const auto& block) { return isHead(block) && isOfOtherColumn(block); })) {
        std::ranges::stable_partition(blocks, isHead);
    }
}

/// The bars of a chart come back as so many pictures, which begin on one line and are as long as their values. With
/// the lines and numbers around them they are one.
void CLayoutFinder::JoinBars() {
    constexpr std::size_t fewest = 3;
    const int32_t same = straight.resolution / 30;
    VObj::CArray<VObj::CRect> pictures;
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        if (block->GetKind() == DocumentProcessing::EBlockKind::RasterPicture) {
            pictures.push_back(straight.placement.FromPicture(block->region->GetBoundingRect()));
        }
    }
    for (const VObj::CRect& first : pictures) {
        VObj::CArray<VObj::CRect> bars = pictures;
        std::erase_if(bars, [&](const VObj::CRect& bar) {
            const bool isUpright =
                std::max(std::abs(bar.bottom - first.bottom), std::abs(Width(bar) - Width(first))) < same;
            const bool isLevel =
                std::max(std::abs(bar.left - first.left), std::abs(Height(bar) - Height(first))) < same;
            return !isUpright && !isLevel;
        });
        const auto [smallest, largest] = std::ranges::minmax(bars, {}, Area);
        if (bars.size() < fewest || Area(largest) * 20 < Area(smallest) * 21) {
            continue;
        }
        AddChart(std::accumulate(bars.begin(), bars.end(), first, Joined));
        return JoinBars();  // of the next chart
    }
}

/// Takes the place of its bars, lines and numbers.
void CLayoutFinder::AddChart(VObj::CRect chart) {
    using DocumentProcessing::EBlockKind;
    const int32_t close = straight.resolution / 5;
    const int32_t farthest = straight.resolution * 3 / 4;
    const VObj::CRect room = Widened(chart, farthest, farthest);
    const auto placeOf = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return straight.placement.FromPicture(block->region->GetBoundingRect());
    };
    std::set<VObj::CGuid> others;  // were read
    const auto isPart = [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        const VObj::CRect place = placeOf(block);
        if (CoversMost(chart, place)) {
            return true;
        }
        if (!room.IncludesRect(place) || Common(Widened(chart, close, close), place).IsEmpty() ||
            others.contains(block->id)) {
            return false;
        }
        const bool isLabel = block->GetKind() == EBlockKind::Text &&
                             (Height(place) > 2 * Width(place) || IsMostlyOfDigits(reader.Read({place}).text));
        if (!isLabel) {
            others.insert(block->id);
        }
        return isLabel || block->GetKind() == EBlockKind::Separator;
    };
    auto next = blocks.end();
    for (auto part = std::ranges::find_if(blocks, isPart); part != blocks.end();
         part = std::ranges::find_if(blocks, isPart)) {
        chart = Joined(chart, placeOf(*part));
        std::erase_if(found.texts, [&](const CFoundPage::CText& text) { return text.blockId == (*part)->id; });
        next = blocks.erase(part);
    }
    blocks.insert(next, maker.MakePicture(chart));
}

/// Analysis takes a title between drawings for a part of them. No page may lose all its text so.
void CLayoutFinder::AddTitles(const VObj::CRect& part) {
    using DocumentProcessing::EBlockKind;
    const auto isTextless = [](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return block->GetKind() == EBlockKind::RasterPicture || block->GetKind() == EBlockKind::Separator;
    };
    if (!std::ranges::all_of(blocks, isTextless)) {
        return;
    }
    std::erase_if(shapes, [&](const VObj::CRect& shape) {
        return Width(shape) > 2 * Height(shape) + straight.resolution / 30 || Height(shape) > straight.resolution ||
               !part.IncludesRect(shape) ||
               std::ranges::any_of(solids, [&](const CSolid& solid) { return !Common(solid.place, shape).IsEmpty(); });
    });
    VObj::CArray<VObj::CRect> letters = shapes;
    std::erase_if(letters, [&](const VObj::CRect& shape) { return Height(shape) < straight.resolution / 30; });
    for (const CShapeRow& row : FindRows(std::move(letters))) {
        if (IsTitle(row)) {
            VObj::CRect title = row.rect;
            for (const VObj::CRect& shape : shapes) {  // points and accents
                const VObj::CRect around = Widened(row.rect, Height(row.rect) / 2, Height(row.rect) / 3);
                title = around.IncludesRect(shape) ? Joined(title, shape) : title;
            }
            AddTitle(title);
        }
    }
}

/// In photos and drawings there seem to be letters too, but not so many of them as shapes.
bool CLayoutFinder::IsTitle(const CShapeRow& row) const {
    constexpr int32_t fewest = 5;
    if (row.count < fewest || Width(row.rect) < 2 * Height(row.rect)) {
        return false;
    }
    const int32_t count = reader.CountSureLetters(row.rect);
    return count * 10 >= row.count * 9 && count * 4 <= row.count * 5;
}

/// What was taken for one picture becomes those above and below the title, unless it goes on beside it.
void CLayoutFinder::AddTitle(const VObj::CRect& title) {
    const auto picture = std::ranges::find_if(blocks, [&](const VObj::CPtr<DocumentProcessing::IBlock>& block) {
        return block->GetKind() == DocumentProcessing::EBlockKind::RasterPicture &&
               straight.placement.FromPicture(block->region->GetBoundingRect()).IncludesRect(title);
    });
    const VObj::CRect whole =
        picture != blocks.end() ? straight.placement.FromPicture((*picture)->region->GetBoundingRect()) : title;
    const CPix left = Cut(straight.pix.binary.get(), {whole.left, title.top, title.left, title.bottom});
    const CPix right = Cut(straight.pix.binary.get(), {title.right, title.top, whole.right, title.bottom});
    const auto isFree = [](const CPix& side) { return side == nullptr || GetBlackShare(side.get()) < 0.1f; };
    const bool isBetween = picture != blocks.end() && isFree(left) && isFree(right);
    const auto addPicture = [&](const VObj::CRect& rect) {
        if (isBetween && Height(rect) > straight.resolution / 8) {
            blocks.push_back(maker.MakePicture(rect));
        }
    };
    if (isBetween) {
        blocks.erase(picture);
    }
    addPicture({whole.left, whole.top, whole.right, title.top});
    blocks.push_back(maker.MakeText({title}));
    addPicture({whole.left, title.bottom, whole.right, whole.bottom});
}

/// Analysis sees that a text lies on its side, but only reading tells on which. Of a few letters it doesn't even see
/// that, nor is it known which way up their page stands.
int32_t CLayoutFinder::FindQuarters(const CFoundBlock& block) const {
    constexpr std::size_t fewLetters = 60;
    const bool mayBeSideways = block.kind == CFoundBlock::EKind::VerticalText || shapes.size() < fewLetters;
    if (block.quarters == 0 && mayBeSideways && !reader.CanRunDownwards()) {
        return reader.FindQuarters(block.rect);
    }
    const int32_t other = 4 - block.quarters;
    return block.quarters % 2 != 0 &&
                   reader.MeasureReading(block.rect, other) > reader.MeasureReading(block.rect, block.quarters)
               ? other
               : block.quarters;
}

/// All that is taken by blocks.
VObj::CArray<VObj::CRect> CLayoutFinder::GetTakenPlaces() const {
    VObj::CArray<VObj::CRect> taken;
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : blocks) {
        std::ranges::transform(block->region->GetRects(), std::back_inserter(taken),
                               [&](const VObj::CRect& rect) { return straight.placement.FromPicture(rect); });
    }
    std::ranges::transform(solids, std::back_inserter(taken), &CSolid::place);
    return taken;
}

/// It may also lose a line, above all one that is next to a table.
void CLayoutFinder::AddLostLines() {
    const VObj::CArray<VObj::CRect> taken = GetTakenPlaces();
    std::erase_if(lostLetters, [&](const VObj::CRect& letter) {
        return std::ranges::any_of(taken, [&](const VObj::CRect& place) { return !Common(place, letter).IsEmpty(); });
    });
    VObj::CArray<CShapeRow> lost = FindRows(lostLetters);
    for (const CShapeRow& row : lost) {
        if (IsTitle(row)) {
            VObj::CRect line = row.rect;
            for (const CShapeRow& other : lost) {
                line = StandBeside(row.rect, other.rect) ? Joined(line, other.rect) : line;
            }
            AddLine(line);
        }
    }
}

/// Makes a line a text of its own, or a picture, before the first block that it stands above, or else before the first
/// lower one.
void CLayoutFinder::AddLine(const VObj::CRect& line, bool isLegible) {
    const auto findNext = [&](int32_t left, int32_t right) {
        return std::ranges::find_if(blocks, [=, this](const auto& block) {
            const VObj::CRect place = straight.placement.FromPicture(block->region->GetBoundingRect());
            return place.top >= line.bottom && place.left < right && left < place.right;
        });
    };
    auto next = findNext(line.left, line.right);
    next = next != blocks.end() ? next : findNext(INT32_MIN, INT32_MAX);
    blocks.insert(next, isLegible ? CBlockMaker::CBlock(maker.MakeText({line})) : maker.MakePicture(line));
}

}  // namespace Recognition
