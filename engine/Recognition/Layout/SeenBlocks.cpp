#include "Recognition/Layout/LayoutFinder.h"
#include "Recognition/Layout/Order/TextGrounds.h"
#include "Recognition/Layout/Order/WritingOrder.h"
#include "Recognition/Layout/Pictures/Pictures.h"
#include "Recognition/Layout/Words/HangingLabels.h"
#include "Recognition/Layout/Words/JoinedWords.h"
#include "Recognition/Layout/Words/LineNumbers.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Layout/Words/TurnedLines.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/Bullets.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/SmallPictures.h"

#include <algorithm>
#include <iterator>

/// What the layout finder does with scans: it looks for words by their shapes, and divides them as those of a file.
namespace Recognition {

/// The corners of a frame, its sides with them, and what is left of the edge of a tinted place, are next to no ink.
static bool IsThinDrawing(PIX* binary, const VObj::CRect& shape, int32_t resolution) {
    return (std::min(Width(shape), Height(shape)) > resolution / 8 || Height(shape) > resolution / 2) &&
           GetBlackShare(CutShape(binary, shape).get()) < 0.125f;
}

/// Bars that run over the edge of the paper mark the chapters of a book.
static bool IsBarOverEdge(PIX* binary, const VObj::CRect& shape, int32_t resolution) {
    const int32_t edge = resolution / 15;
    return std::min(Width(shape), Height(shape)) > resolution / 8 &&
           !Widened(BoundsOf(binary), -edge, -edge).IncludesRect(shape) &&
           GetBlackShare(Cut(binary, shape).get()) > 0.9f;
}

/// Where a band that reaches the edge of the paper ends on a scan, its rim leaves scraps, and no text is.
static bool IsOnRim(const VObj::CRect& band, const VObj::CRect& shape, const VObj::CRect& page, int32_t rim) {
    const VObj::CRect inside = Widened(band, -rim, -rim);
    const VObj::CRect printed = Widened(page, -2 * rim, -2 * rim);
    return CoversMost(band, shape) && ((band.left < printed.left && shape.right < inside.left) ||
                                       (band.top < printed.top && shape.bottom < inside.top) ||
                                       (band.right > printed.right && shape.left > inside.right) ||
                                       (band.bottom > printed.bottom && shape.top > inside.bottom));
}

/// Whether what looks like a letter is the grain of a coloured bar or box, and hardly darker than that.
static bool IsGrain(const CPagePix& pix, const VObj::CRect& letter, const VObj::CRect& ground) {
    constexpr float least = 25;
    const VObj::CRect around = Common(Widened(letter, Height(letter) / 2 + 2, Height(letter) / 2 + 2), ground);
    const CPix ink = Cut(pix.binary.get(), around);
    const CPix gray = Cut(pix.gray.get(), around);
    if (ink == nullptr || !CoversMost(ground, letter)) {
        return false;
    }
    l_float32 dark = 0;
    l_float32 light = 0;
    const CPix rest = Checked(pixInvert(nullptr, ink.get()));
    return pixGetRankValueMasked(gray.get(), ink.get(), 0, 0, 1, 0.5f, &dark, nullptr) == 0 &&
           pixGetRankValueMasked(gray.get(), rest.get(), 0, 0, 1, 0.5f, &light, nullptr) == 0 && light - dark < least;
}

/// Whether a letter at the edge of a picture, which may cut it, goes on with a line. What lies around the paper, and
/// shadows at its edges, leave scraps there, too.
static bool GoesOnWithLine(const VObj::CRect& letter, const VObj::CArray<VObj::CRect>& inside) {
    return std::ranges::any_of(inside, [&](const VObj::CRect& other) {
        const int32_t larger = std::max(Height(letter), Height(other));
        const int32_t common = std::min(letter.bottom, other.bottom) - std::max(letter.top, other.top);
        const int32_t room = std::max(other.left - letter.right, letter.left - other.right);
        return other != letter && common * 2 > larger && room < larger;
    });
}

/// Leaves those letters at the edge of a picture that don't go on with a line. A picture may cut the last line so that
/// only its tall letters reach into the page: the others go on with these, one after the other.
static void RemoveThoseOfLines(VObj::CArray<VObj::CRect>& letters, VObj::CArray<VObj::CRect> found) {
    while (!found.empty()) {
        const auto next =
            std::ranges::partition(letters, [&](const VObj::CRect& letter) { return !GoesOnWithLine(letter, found); });
        found.assign(next.begin(), next.end());
        letters.erase(next.begin(), next.end());
    }
}

/// The shapes on a page apart from its lines, which letters may touch. Those with them are given.
static VObj::CArray<VObj::CRect> FindShapesBetweenLines(PIX* binary, const VObj::CArray<VObj::CRect>& joined,
                                                        int32_t resolution) {
    const int32_t shortest = resolution / 2;
    const int32_t thickest = resolution / 40;
    if (std::ranges::none_of(joined, [=](const VObj::CRect& shape) { return Width(shape) >= shortest; })) {
        return joined;
    }
    const CPix thick = Checked(pixDilateBrick(nullptr, binary, 1, 3));  // they may slope a little
    const CPix lines = FindBricks(thick.get(), shortest, 1);
    const CPix sure = FindBricks(lines.get(), 2 * shortest, 1);  // no stroke of a letter is as long
    pixSubtract(sure.get(), sure.get(), FindBricks(sure.get(), 1, std::max(thickest, 7)).get());
    pixSubtract(lines.get(), lines.get(), FindBricks(lines.get(), 1, thickest).get());
    pixOr(lines.get(), lines.get(), sure.get());
    const int32_t margin = resolution / 6;  // nothing is printed there, but shadows end
    pixSetOrClearBorder(lines.get(), margin, margin, margin, margin, PIX_CLR);
    for (const VObj::CRect& line : FindShapes(lines.get())) {
        const VObj::CRect* whole = nullptr;  // the edge of a sheet lies around all
        for (const VObj::CRect& shape : joined) {
            if (CoversMost(shape, line) && (whole == nullptr || Area(shape) < Area(*whole))) {
                whole = &shape;
            }
        }
        if (whole != nullptr && Width(line) * 10 < Width(*whole) * 9) {  // a flat part of a curve
            Fill(lines.get(), line, PIX_CLR);
        }
    }
    return FindShapes(Checked(pixSubtract(nullptr, binary, lines.get())).get());
}

/// Whether a stroke leads from the end of a level line to that of another one, as at the sides of a field to fill in. A
/// tick at the corner may make it longer.
static bool IsSideOfBox(const VObj::CRect& stroke, const VObj::CArray<CPageItem>& things, int32_t resolution) {
    const int32_t near = resolution / 40;
    const auto isAtStroke = [&](int32_t end) { return end > stroke.left - near && end < stroke.right + near; };
    const auto endsIn = [&](const CPageItem& line, int32_t top, int32_t bottom) {
        return line.kind == CPageItem::EKind::Rule && Width(line.rect) > Height(line.rect) &&
               line.rect.top <= bottom + near && line.rect.bottom >= top - near &&
               (isAtStroke(line.rect.left) || isAtStroke(line.rect.right));
    };
    const int32_t longer = Height(stroke) > resolution / 2 ? Height(stroke) / 5 : 0;
    return Width(stroke) * 6 < Height(stroke) &&
           std::ranges::any_of(things,
                               [&](const CPageItem& line) { return endsIn(line, stroke.top, stroke.top + longer); }) &&
           std::ranges::any_of(
               things, [&](const CPageItem& line) { return endsIn(line, stroke.bottom - longer, stroke.bottom); });
}

/// Coloured bars and boxes where hardly more than their grain looks like letters. Pictures may lie on a part of them.
VObj::CArray<VObj::CRect> CLayoutFinder::FindBareGrounds() const {
    VObj::CArray<VObj::CRect> bare = grounds;
    std::erase_if(bare, [&](const VObj::CRect& ground) {
        VObj::CArray<VObj::CRect> letters = GetShapesIn(ground);
        std::erase_if(letters, [&](const VObj::CRect& letter) {
            return std::ranges::any_of(solids, [&](const CSolid& solid) { return CoversMost(solid.place, letter); });
        });
        int64_t grain = 0;
        int64_t all = 0;
        for (const VObj::CRect& letter : letters) {
            all += Area(letter);
            grain += IsGrain(straight.pix, letter, ground) ? Area(letter) : 0;
        }
        return grain * 2 <= all;
    });
    return bare;
}

/// Those of the texts.
VObj::CArray<VObj::CRect> CLayoutFinder::FindLetters(const CThings& things, const Image::IRegion* part) const {
    VObj::CArray<VObj::CRect> wanted = {BoundsOf(straight.pix.binary.get())};
    if (part != nullptr) {
        wanted = part->GetRects();
        std::ranges::transform(wanted, wanted.begin(),
                               [&](const VObj::CRect& rect) { return straight.placement.FromPicture(rect); });
    }
    const int32_t edge = straight.resolution / 15;
    VObj::CArray<VObj::CRect> letters = FindShapesBetweenLines(straight.pix.binary.get(), shapes, straight.resolution);
    letters.insert(letters.end(), lettersAtFrames.begin(), lettersAtFrames.end());
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        const auto isWanted = [&](const VObj::CRect& rect) { return CoversMost(rect, letter); };
        const auto isScribble = [&](const CSolid& solid) {
            return solid.kind == CSolid::EKind::Scribble && solid.place == letter;
        };
        const auto isOnRim = [&](const VObj::CRect& ground) {
            return IsOnRim(ground, letter, BoundsOf(straight.pix.binary.get()), edge);
        };
        const auto isOnSide = [&](const VObj::CRect& side) { return CoversMost(Widened(side, 2, 0), letter); };
        const auto isOfBar = [&](const VObj::CRect& bar) { return CoversMost(bar, letter); };
        return std::ranges::none_of(wanted, isWanted) || things.Hold(letter) || std::ranges::any_of(sides, isOnSide) ||
               std::ranges::any_of(barsInLines, isOfBar) || std::ranges::any_of(solids, isScribble) ||
               std::ranges::any_of(grounds, isOnRim) ||
               std::ranges::any_of(bareGrounds,
                                   [&](const VObj::CRect& ground) { return CoversMost(ground, letter); }) ||
               IsSideOfBox(letter, things.items, straight.resolution) ||
               IsThinDrawing(straight.pix.binary.get(), letter, straight.resolution) ||
               IsBarOverEdge(straight.pix.binary.get(), letter, straight.resolution);
    });
    const auto isAtEdge = [&](const VObj::CRect& letter) { return straight.placement.IsAtEdge(letter, edge); };
    VObj::CArray<VObj::CRect> inside = letters;
    std::erase_if(inside, isAtEdge);
    VObj::CArray<VObj::CRect> unsure = letters;
    std::erase_if(unsure, [&](const VObj::CRect& letter) {
        return !isAtEdge(letter) &&
               (Height(letter) <= straight.resolution / 3 || !straight.placement.ReachesEdge(letter));
    });
    RemoveThoseOfLines(unsure, std::move(inside));
    std::erase_if(letters,
                  [&](const VObj::CRect& letter) { return std::ranges::find(unsure, letter) != unsure.end(); });
    return letters;
}

/// Takes the letters of tabs at the side of the paper that run upwards or downwards, and may touch each other there.
VObj::CArray<VObj::CRect> CLayoutFinder::TakeTextsOfTabs(VObj::CArray<VObj::CRect>& letters) const {
    constexpr std::ptrdiff_t fewest = 2;
    VObj::CArray<VObj::CRect> texts;
    for (const VObj::CRect& tab : straight.invertedZones) {
        const auto isOn = [&](const VObj::CRect& letter) { return CoversMost(tab, letter); };
        if (Height(tab) < Width(tab) || std::ranges::count_if(letters, isOn) < fewest) {
            continue;
        }
        VObj::CArray<VObj::CRect> own;
        std::ranges::copy_if(letters, std::back_inserter(own), isOn);
        const VObj::CRect text = FrameOf(own);
        if (2 * Height(text) > 5 * Width(text) && !reader.HasSureWord({text}) &&
            reader.FindQuartersOfLying(Widened(text, Width(text) / 4, Width(text) / 4)) != 0) {
            texts.push_back(text);
            std::erase_if(letters, isOn);
        }
    }
    return texts;
}

/// Puts places together that stand side by side with no more room between them than two of them would take.
static void JoinBeside(VObj::CArray<VObj::CRect>& places) {
    std::ranges::sort(places, {}, &VObj::CRect::left);
    VObj::CArray<VObj::CRect> joined;
    for (const VObj::CRect& place : places) {
        const auto isBeside = [&](const VObj::CRect& other) {
            return place.left - other.right < 2 * Width(place) && place.top < other.bottom && other.top < place.bottom;
        };
        const auto beside = std::ranges::find_if(joined, isBeside);
        if (beside != joined.end()) {
            *beside = Joined(*beside, place);
        } else {
            joined.push_back(place);
        }
    }
    places = std::move(joined);
}

/// As in files, they come last. Those that can hardly be read are pictures, as the strips with a number that one tears
/// off a notice. What can't be read at all in either direction is the edge of something.
void CLayoutFinder::AddSeenTurnedTexts(const VObj::CArray<VObj::CRect>& lines) {
    VObj::CArray<VObj::CRect> unsure;
    for (const VObj::CRect& line : lines) {
        const VObj::CRect place = Widened(line, Width(line) / 4, Width(line) / 4);
        if (const int32_t quarters = reader.FindQuartersOfLying(place); quarters != 0) {
            AddTurnedText(place, quarters);
        } else if (std::max(reader.MeasureReading(place, 1), reader.MeasureReading(place, 3)) > LegibleConfidence / 2 &&
                   !params.page.suppressPictures) {
            unsure.push_back(place);
        }
    }
    JoinBeside(unsure);
    std::ranges::for_each(unsure, [this](const VObj::CRect& place) { AddLine(place, false); });
}

/// What a till prints has names on the left and prices on the right, which belong together.
bool CLayoutFinder::IsOneColumn(const CPieces& words) const {
    return reader.CanSeeWords() &&
           (params.page.singleColumn || IsOnly(params.recognizer, {Recognizer::TRecognizerTextType::Receipt}) ||
            AreNarrow(words));
}

/// Bars before headings, as words of these.
void CLayoutFinder::AddBars(const CThings& things, CPieces& words) const {
    for (const VObj::CRect& bar : barsInLines) {
        const CPiece* behind = nullptr;
        for (const CPiece& word : words) {
            if (word.rect.left >= bar.right && word.rect.top < bar.top && word.rect.bottom > bar.bottom &&
                (behind == nullptr || word.rect.left < behind->rect.left)) {
                behind = &word;
            }
        }
        if (behind != nullptr && !things.Hold(bar)) {
            CPiece word;
            word.size = behind->size;
            word.baseline = behind->baseline;
            word.rect = {bar.left, behind->rect.top, bar.right, behind->rect.bottom};
            word.letterCount = 1;
            words.push_back(std::move(word));
        }
    }
}

/// Small pictures as lines of text in letters of some size: they stand in a column as those do.
CPieces CLayoutFinder::GetLogos(const CThings& things, double size) const {
    CPieces logos;
    for (const CSolid& solid : solids) {
        if (solid.kind == CSolid::EKind::Picture && Height(solid.place) < straight.resolution &&
            things.Hold(solid.place)) {
            CPiece& logo = logos.emplace_back();
            logo.rect = solid.place;
            logo.size = size;
            logo.baseline = solid.place.bottom;
            logo.letterCount = 5;
        }
    }
    return logos;
}

/// No line of text goes on beside a dark ground.
static VObj::CArray<VObj::CRect> GetUprightEdges(const VObj::CArray<VObj::CRect>& darkGrounds) {
    VObj::CArray<VObj::CRect> edges;
    for (const VObj::CRect& ground : darkGrounds) {
        edges.push_back({ground.left, ground.top, ground.left, ground.bottom});
        edges.push_back({ground.right, ground.top, ground.right, ground.bottom});
    }
    return edges;
}

/// In the order in which a file would write them. Where lines go from one edge to the other, these are put together.
CPieces CLayoutFinder::FindWords(const VObj::CArray<VObj::CRect>& letters, const CThings& things) const {
    VObj::CArray<VObj::CRect> uprightLines = GetUprightEdges(straight.invertedZones);
    CPieces levelLines = MakePieces(things.items);
    std::erase_if(levelLines, [&](const CPiece& thing) {
        const bool isUpright = thing.isRule && Height(thing.rect) > Width(thing.rect);
        if (isUpright) {
            uprightLines.push_back(thing.rect);
        }
        return isUpright || !thing.isRule;
    });
    CPieces words = FindSeenWords(letters, straight.resolution, uprightLines);
    AddBars(things, words);
    if (params.page.aggressiveTableDetection) {  // also where dots lead from cell to cell
        std::erase_if(words, [](const CPiece& word) { return word.isLeader; });
    }
    if (IsOneColumn(words) || words.empty()) {
        return words;
    }
    HangLabels(words, letters);
    const CPieces logos = GetLogos(things, words[words.size() / 2].size);
    words.insert(words.end(), logos.begin(), logos.end());
    CPieces inOrder;
    const auto put = [&](CPieces own) {
        PutInWritingOrder(own, levelLines);
        std::ranges::move(own, std::back_inserter(inOrder));
    };
    std::ranges::for_each(grounds, [&](const VObj::CRect& ground) { put(TakeFrom(words, ground)); });
    put(std::move(words));
    std::erase_if(
        inOrder, [&](const CPiece& word) { return std::ranges::find(logos, word.rect, &CPiece::rect) != logos.end(); });
    return inOrder;
}

/// Paper that is torn or dark at its edges leaves what looks like a line there, but can't be read.
bool CLayoutFinder::IsScrapAtEdge(const VObj::CRect& line) const {
    return straight.placement.IsAtEdge(line, straight.resolution / 4) && !reader.HasSureWord({line});
}

VObj::CArray<CDividedBlock> CLayoutFinder::Divide(const CThings& things, const CPieces& words) const {
    CPieces pieces = MakePieces(things.items);
    if (IsOneColumn(words)) {
        std::ranges::copy_if(JoinRows(words), std::back_inserter(pieces),
                             [this](const CPiece& line) { return !IsScrapAtEdge(line.rect); });
        return DivideColumn(std::move(pieces));
    }
    std::ranges::copy(words, std::back_inserter(pieces));
    VObj::CArray<CDividedBlock> divided =
        DivideOnGrounds(std::move(pieces), grounds, {reader.MayRunToLeft(), CanHaveTables(), reader.CanSeeWords()});
    const int32_t margin = straight.resolution / 30;  // letters that touch the edge of a cell are misread
    for (CDividedBlock& block : divided) {
        if (block.table) {
            block.table->columns.front() -= margin;
            block.table->columns.back() += margin;
            block.table->rows.front() -= margin;
            block.table->rows.back() += margin;
        }
    }
    return divided;
}

/// Much in a picture looks like letters, but can't be read.
void CLayoutFinder::RemoveIllegible(VObj::CArray<CDividedBlock>& texts) const {
    std::erase_if(texts, [&](const CDividedBlock& text) {
        return !text.thing && !reader.HasSureWord(text.table ? VObj::CArray<VObj::CRect>{text.GetFrame()} : text.rects);
    });
}

void CLayoutFinder::AddTextsOnPictures() {
    for (const CSolid& solid : solids) {
        if (solid.kind != CSolid::EKind::Picture || (params.page.suppressTextOnPictures && IsInPhoto(solid.place))) {
            continue;
        }
        VObj::CArray<CDividedBlock> texts = Divide({}, FindWords(GetShapesIn(solid.place), {}));
        RemoveIllegible(texts);
        if (params.page.suppressTextOnPictures) {  // the page would be empty, but scraps of a drawing are no text
            std::erase_if(texts, [this](const CDividedBlock& text) {
                return !text.table && GetConfidence(reader.Read(text.rects)) < LegibleConfidence;
            });
        }
        for (const CDividedBlock& text : texts) {
            blocks.push_back(MakeBlock(text));
        }
    }
}

/// In photos there seem to be letters too, but hardly any word. Whoever excludes places knows that there are texts.
bool CLayoutFinder::IsPhoto(const VObj::CArray<CDividedBlock>& legible) const {
    const auto isThing = [](const CDividedBlock& block) { return block.thing.has_value(); };
    return std::ranges::all_of(legible, isThing) && std::ranges::none_of(solids, [&](const CSolid& solid) {
               return solid.kind == CSolid::EKind::Excluded ||
                      (solid.kind == CSolid::EKind::Table && reader.HasSureWord({solid.place}));
           });
}

/// A few letters that stand alone may be dirt.
void CLayoutFinder::RemoveScraps(VObj::CArray<CDividedBlock>& texts) const {
    std::erase_if(texts, [&](const CDividedBlock& text) {
        return !text.thing && !text.table && text.rects.size() == 1 &&
               Width(text.rects.front()) < 2 * Height(text.rects.front()) &&
               Height(text.rects.front()) < straight.resolution / 4 && reader.CountSureLetters(text.rects.front()) == 0;
    });
}

/// The texts with what stands among them, where they could be read if that is in doubt.
VObj::CArray<CDividedBlock> CLayoutFinder::DivideWords(const CThings& things, const CPieces& words,
                                                       bool mayBePhoto) const {
    VObj::CArray<CDividedBlock> divided = Divide(things, words);
    if (IsForTextsOnly() || mayBePhoto) {
        RemoveIllegible(divided);
    } else if (!filePictures) {
        RemoveScraps(divided);
    }
    return divided;
}

/// What stands beside a bar is a text of its own, and begins behind the bar.
static VObj::CArray<CDividedBlock> DivideAtBars(const VObj::CArray<CPageItem>& items, int32_t resolution,
                                                VObj::CArray<CDividedBlock> divided) {
    for (const CPageItem& item : items) {
        const VObj::CRect& bar = item.rect;
        if (item.kind != CPageItem::EKind::Rule || Height(bar) < 2 * Width(bar)) {
            continue;
        }
        const auto isBefore = [&](const VObj::CRect& text) {
            return CoversMost(text, bar) && bar.left < text.left + resolution / 25;
        };
        for (std::size_t i = 0; i < divided.size(); ++i) {
            const auto text = std::ranges::find_if(divided[i].rects, isBefore);
            if (divided[i].thing || text == divided[i].rects.end()) {
                continue;
            }
            const auto index = text - divided[i].rects.begin();
            const VObj::CRect whole = *text;
            CDividedBlock above = divided[i];
            CDividedBlock below = divided[i];
            above.rects.erase(above.rects.begin() + index, above.rects.end());
            below.rects.erase(below.rects.begin(), below.rects.begin() + index + 1);
            const int32_t least = LeastLetterHeight(resolution);
            if (bar.top - whole.top >= least) {
                above.rects.push_back({whole.left, whole.top, whole.right, bar.top});
            }
            if (whole.bottom - bar.bottom >= least) {
                below.rects.insert(below.rects.begin(), {whole.left, bar.bottom, whole.right, whole.bottom});
            }
            divided[i].rects = {
                {bar.right, std::max(whole.top, bar.top), whole.right, std::min(whole.bottom, bar.bottom)}};
            if (!below.rects.empty()) {
                divided.insert(divided.begin() + static_cast<std::ptrdiff_t>(i) + 1, std::move(below));
            }
            if (!above.rects.empty()) {
                divided.insert(divided.begin() + static_cast<std::ptrdiff_t>(i), std::move(above));
                ++i;
            }
        }
    }
    return divided;
}

/// Where a pale line runs between the lines of a text, there are two.
static void DivideAtRules(const VObj::CArray<VObj::CRect>& rules, int32_t resolution,
                          VObj::CArray<CDividedBlock>& divided) {
    const int32_t least = LeastLetterHeight(resolution);
    for (const VObj::CRect& rule : rules) {
        for (std::size_t i = 0; i < divided.size(); ++i) {
            const bool isText = !divided[i].table && !divided[i].thing;
            const VObj::CRect whole = isText ? divided[i].GetFrame() : VObj::CRect();
            if (!isText || rule.top < whole.top + least || rule.bottom > whole.bottom - least ||
                2 * Width(Common(rule, whole)) < Width(whole)) {
                continue;
            }
            CDividedBlock above;
            CDividedBlock below;
            for (const VObj::CRect& rect : divided[i].rects) {
                if (rect.top < rule.top) {
                    above.rects.push_back({rect.left, rect.top, rect.right, std::min(rect.bottom, rule.top)});
                }
                if (rect.bottom > rule.bottom) {
                    below.rects.push_back({rect.left, std::max(rect.top, rule.bottom), rect.right, rect.bottom});
                }
            }
            divided[i] = std::move(above);
            divided.insert(divided.begin() + static_cast<std::ptrdiff_t>(i) + 1, std::move(below));
        }
    }
}

void CLayoutFinder::DivideSeen(const VObj::CRect& searched, const Image::IRegion* part) {
    bareGrounds = FindBareGrounds();
    CPix pale;
    if (reader.CanSeeWords()) {
        constexpr int32_t palest = 192;
        pale = Checked(pixConvertTo1(straight.pix.normalized.get(), palest));
        barsInLines = FindBarsInLines(pale.get(), shapes, straight.resolution);
    }
    CThings things = MakeThings(searched);
    VObj::CArray<VObj::CRect> lineNumbers;
    VObj::CArray<VObj::CRect> turnedLines;
    CPieces words;
    if (reader.CanSeeWords()) {
        VObj::CArray<VObj::CRect> letters = FindLetters(things, part);
        for (const auto& [bullet, isRing] :
             FindPaleBullets(straight.pix.binary.get(), pale.get(), straight.resolution)) {
            if (!things.Hold(bullet)) {
                std::erase_if(letters, [&](const VObj::CRect& piece) { return CoversMost(bullet, piece); });
                letters.push_back(bullet);
            }
        }
        lineNumbers = TakeLineNumbers(letters, straight.resolution,
                                      [this](const auto& places) { return reader.AreNumbers(places); });
        turnedLines = TakeTurnedLines(letters, straight.resolution);
        std::ranges::copy(TakeTextsOfTabs(letters), std::back_inserter(turnedLines));
        std::erase_if(grounds, [&](const VObj::CRect& ground) { return things.Hold(ground); });
        if (!grounds.empty()) {
            grounds = FindTextGrounds(std::move(grounds), FindSeenWords(letters, straight.resolution,
                                                                        GetUprightEdges(straight.invertedZones)));
        }
        grounds.insert(grounds.begin(), straight.dashedBoxes.begin(), straight.dashedBoxes.end());
        grounds.insert(grounds.begin(), boxes.begin(), boxes.end());
        words = FindWords(letters, things);
    } else {
        words = FindRecognizerLines(things, searched, part);
    }
    const bool mayBePhoto = MayBePhoto(straight);
    VObj::CArray<CDividedBlock> divided = DivideWords(things, words, mayBePhoto);
    if (part == nullptr && !IsForTextsOnly() && mayBePhoto && IsPhoto(divided)) {
        if (!params.page.suppressPictures) {
            blocks.push_back(maker.MakePicture(BoundsOf(straight.pix.binary.get())));
        }
        return;
    }
    divided = DivideAtBars(things.items, straight.resolution, std::move(divided));
    const VObj::CArray<VObj::CRect> faintRules = FindFaintRules(divided);
    DivideAtRules(faintRules, straight.resolution, divided);
    AddDivided(std::move(divided), things);
    AddFaintRules(faintRules);
    std::ranges::for_each(lineNumbers, [this](const VObj::CRect& number) { AddLine(number); });
    AddSeenTurnedTexts(turnedLines);
    AddScribbles();
    // A page that would else be empty has those, too.
    const auto isText = [](const auto& block) {
        return block->GetKind() == DocumentProcessing::EBlockKind::Text ||
               block->GetKind() == DocumentProcessing::EBlockKind::Table;
    };
    if (!params.page.suppressTextOnPictures || std::ranges::none_of(blocks, isText)) {
        AddTextsOnPictures();
    }
}

/// Signatures, which may lie on a text.
void CLayoutFinder::AddScribbles() {
    for (const CSolid& solid : solids) {
        if (solid.kind == CSolid::EKind::Scribble && !params.page.suppressPictures) {
            AddLine(solid.place, false);
        }
    }
}

}  // namespace Recognition
