#include "Synthesis/LetterClasses.h"

#include "Synthesis/BoldAmongAlike.h"
#include "Synthesis/BoldCells.h"
#include "Synthesis/EvenLines.h"
#include "Synthesis/LetterFaces.h"
#include "Synthesis/LinesAboveTexts.h"

#include <cmath>
#include <ranges>

namespace Synthesis {

/// Worn strokes lean by chance: many a little, and some as far as those of italic letters that lean least.
static int32_t FindLeastSlant(const CDocumentFacts& facts) {
    constexpr int32_t ofWornLetters = 9;
    constexpr double manyOfWorn = 0.09;
    double count = 0;
    double hardlySlanted = 0;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        count += paragraph.letters.tellingSlantCount;
        hardlySlanted += paragraph.letters.hardlySlantedCount;
    }
    return hardlySlanted > manyOfWorn * count ? ofWornLetters : TextLayout::LeastSlant;
}

CLetterClasses::CLetterClasses(const CDocumentFacts& documentFacts, VObj::CArray<CLetterClass> knownClasses)
    : facts(documentFacts),
      classes(std::move(knownClasses)),
      classOf(facts.paragraphs.size(), -1),
      leastSlant(FindLeastSlant(facts)) {
    const bool isBodyKnown = !classes.empty();
    VObj::CArray<std::size_t> order;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        if (facts.paragraphs[i].GetSize() > 0) {
            order.push_back(i);
        }
    }
    // Long ones are measured best.
    std::ranges::stable_sort(order, std::ranges::greater(),
                             [&](std::size_t i) { return facts.paragraphs[i].letters.count; });
    // Which letters are bold helps to tell their faces, and the faces tell better which are bold.
    VObj::CArray<EFace> faces(facts.paragraphs.size(), EFace::Serif);
    MeasureWeights(faces);
    std::vector<char> isBold;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        isBold.push_back(IsBold(facts.paragraphs[i], facts.paragraphs[i].GetSize(), faces[i]));
    }
    faces = FindFaces(facts, isBold, isBodyKnown ? VObj::COptional(classes.front().face) : std::nullopt);
    MeasureWeights(faces);
    const VObj::CArray<double> sizes = FindCellSizes(faces);
    // Some of the first would have joined classes that others have founded later.
    for (int32_t run = 0; run < 2; ++run) {
        for (const std::size_t i : order) {
            classOf[i] = Join(facts.paragraphs[i], faces[i], sizes[i]);
        }
    }
    std::ranges::for_each(classes, [](CLetterClass& each) { each.letterCount = 0, each.width = 0; });
    for (const std::size_t i : order) {
        classes[static_cast<std::size_t>(classOf[i])].Add(facts.paragraphs[i].letters);
        letterCount += facts.paragraphs[i].letters.count;
    }
    FindLeastOfFaces();
    AlignSizes();
    AlignCells();
    if (typedStroke == 0) {
        for (const std::size_t title : FindBoldTitles(facts, *this)) {
            SetBold(title, *Find(title), true);
        }
        for (const std::size_t paragraph : FindBoldAmongAlike(facts, *this)) {
            SetBold(paragraph, *Find(paragraph), true);
        }
    }
    AlignLinesAboveTexts(facts, *this, classOf);
    AlignShortLines(facts, *this, classOf);
    if (!isBodyKnown) {
        FindBody();
    }
    AlignShortTexts();
    AlignTypedSigns();
}

/// As high as that, letters hardly tell how thick their strokes were.
constexpr double FewPixels = 16;

/// How thick the plain strokes of a face are against those with serifs.
static double GetHeaviness(EFace face) {
    return face == EFace::Serif ? 1 : face == EFace::Sans ? 1.15 : 1.1;
}

double CLetterClasses::GetBoldness(double stroke, double size, EFace face, int32_t page) const {
    if (stroke <= 0 || size <= 0) {
        return 0;
    }
    if (typedStroke > 0) {
        return stroke / typedStroke;
    }
    const double pixels = size / facts.pages[static_cast<std::size_t>(page)].scale;
    const double certain = std::min(pixels / FewPixels, 1.0);
    // Without the ink, bold strokes would differ more from plain ones, but so would those that differ by chance.
    constexpr double leftOut = 0.2;
    const double plain = GetHeaviness(face) * usualWeight * size + addedInk;
    return 1 + certain * certain * (stroke - plain) / (plain - leftOut * addedInk);
}

double CLetterClasses::GetBoldness(const CParagraphFacts& paragraph, double size, EFace face) const {
    const double measured = GetBoldness(paragraph.letters.stroke, size, face, paragraph.page);
    const CSeenLook& seen = paragraph.letters.seen;
    return paragraph.letters.AreSeen() && seen.tellsBold ? WeighBoldness(measured, seen.bold, seen.letterCount)
                                                         : measured;
}

double CLetterClasses::GetBoldnessOf(std::size_t paragraph) const {
    const CLetterClass* const letters = Find(paragraph);
    return letters != nullptr ? GetBoldness(facts.paragraphs[paragraph], letters->GetSeenSize(), letters->face) : 0;
}

/// Whether letters on scans are wider than plain ones of their kind of face, as bold ones are, and not only because
/// each copy of a paper adds ink to them.
static bool AreWide(const CDocumentFacts& facts, const VObj::CArray<EFace>& faces) {
    constexpr double wide = 1.045;
    constexpr double leastSign = 0.4;
    double seen = 0;
    double expected = 0;
    double signs = 0;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const CLetterFacts& letters = facts.paragraphs[i].letters;
        signs += letters.signsOfBold ? (*letters.signsOfBold - leastSign) * letters.count : 0;
        if (letters.fileSize == 0 && faces[i] != EFace::Monospaced) {
            seen += letters.wordWidth;
            expected += letters.unitWidths[faces[i] == EFace::Serif ? 0 : 1] * letters.GetSize(faces[i]);
        }
    }
    return seen > wide * expected && signs >= 0;
}

/// That which half of all letters don't exceed. Where most faces have less, most letters may be bold, or a scan gives
/// all of them more ink: then the lightest are plain, unless these are as thick and as wide as only bold ones. What
/// tills and typewriters print has strokes of one thickness, however high its letters are.
void CLetterClasses::MeasureUsualWeight(const VObj::CArray<EFace>& faces) {
    if (IsTyped(facts)) {
        CMeasures strokes;
        for (const CParagraphFacts& paragraph : facts.paragraphs) {
            if (paragraph.letters.fileSize == 0 && paragraph.letters.stroke > 0) {
                strokes.emplace_back(paragraph.letters.stroke, &paragraph);
            }
        }
        typedStroke = FindUsual(std::move(strokes), 50).first;
    }
    constexpr double heaviest = 0.07;
    CMeasures weights;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        if (own.letters.stroke > 0 && own.GetSize() > 0) {
            weights.emplace_back(own.letters.stroke / own.GetSize() / GetHeaviness(faces[i]), &own);
        }
    }
    const double lightest = FindUsual(weights, 10).first;
    const bool areAllBold = lightest > 1.36 * heaviest && AreWide(facts, faces);
    const bool isMuchInk = lightest > 1.06 * heaviest;  // scans differ a little in any case
    const double plain = isMuchInk && !areAllBold ? lightest : heaviest;
    usualWeight = heaviest;
    if (const auto [weight, paragraph] = FindUsual(std::move(weights), 50); paragraph != nullptr) {
        const double scale = facts.pages[static_cast<std::size_t>(paragraph->page)].scale;
        usualWeight = paragraph->GetSize() < FewPixels * scale ? weight : std::min(weight, plain);
        const double added = areAllBold ? 0 : std::max(usualWeight - heaviest, 0.0);
        const EFace face = faces[static_cast<std::size_t>(paragraph - facts.paragraphs.data())];
        addedInk = added * GetHeaviness(face) * paragraph->GetSize();
        usualWeight -= added;
    }
}

/// Whether the ink of typed letters differs from word to word, as that of ribbons and faxes does.
static bool IsInkUneven(const CDocumentFacts& facts) {
    constexpr double ofEvenInk = 0.2;
    CMeasures spreads;
    for (const CParagraphFacts& paragraph : facts.paragraphs) {
        if (paragraph.letters.strokeSpread > 0) {
            spreads.emplace_back(paragraph.letters.strokeSpread, &paragraph);
        }
    }
    return FindUsual(std::move(spreads), 50).first > ofEvenInk;
}

/// Some faces have thicker strokes than others, but hardly a document has letters between its ordinary and its bold
/// ones. The ink of tills and typewriters differs more from line to line, and typewriters have no bold letters.
void CLetterClasses::FindLeastBoldness(const VObj::CArray<EFace>& faces) {
    if (typedStroke > 0) {
        constexpr double ofTyped = 1.55;
        constexpr double ofTypewriters = 2;
        leastBoldness = IsInkUneven(facts) ? ofTypewriters : ofTyped;
        return;
    }
    constexpr double near = 0.12;
    constexpr double usual = 1.36;
    double fewest = HUGE_VAL;
    double letterCount = 0;
    std::ranges::for_each(facts.paragraphs, [&](const CParagraphFacts& each) { letterCount += each.letters.count; });
    for (double least = 1.2; least < 1.5; least += 0.02) {
        double count = std::abs(least - usual) * 0.1 * letterCount;
        for (std::size_t i = 0; i < faces.size(); ++i) {
            const CParagraphFacts& own = facts.paragraphs[i];
            const double boldness = GetBoldness(own.letters.stroke, own.GetSize(), faces[i], own.page);
            count += std::max(1 - std::abs(boldness - least) / near, 0.0) * own.letters.count;
        }
        if (count < fewest) {
            fewest = count;
            leastBoldness = least;
        }
    }
}

void CLetterClasses::MeasureWeights(const VObj::CArray<EFace>& faces) {
    MeasureUsualWeight(faces);
    FindLeastBoldness(faces);
}

void CLetterClasses::FindLeastOfFaces() {
    constexpr double enough = 30;
    const double most = typedStroke > 0 ? 0 : 0.12;
    std::array<std::array<double, 2>, 3> sums{};
    std::array<std::array<double, 2>, 3> counts{};
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        if (const double boldness = GetBoldnessOf(i); boldness > 0) {
            const auto face = static_cast<std::size_t>(Find(i)->face);
            const std::size_t isBold = Find(i)->isBold ? 1 : 0;
            sums[face][isBold] += own.letters.count * boldness;
            counts[face][isBold] += own.letters.count;
        }
    }
    for (std::size_t i = 0; i < sums.size(); ++i) {
        const auto [plain, bold] = counts[i];
        const double middle =
            std::min(plain, bold) < enough ? leastBoldness : (sums[i][0] / plain + sums[i][1] / bold) / 2;
        leastOfFaces[i] = std::clamp(middle, leastBoldness - most, leastBoldness);
    }
}

bool CLetterClasses::IsBold(const CParagraphFacts& paragraph, double size, EFace face) const {
    const CLetterFacts& letters = paragraph.letters;
    return letters.fileSize != 0 ? letters.isBoldInFile : GetBoldness(paragraph, size, face) > leastBoldness;
}

/// That of a cell of figures in a table which also has letters of another size than the usual one: as many as make them
/// sure are as high as the figures, and none of the usual size nearly is. 0 for all other cells.
double CLetterClasses::FindOtherSize(const VObj::CArray<EFace>& faces, std::size_t begin, std::size_t end,
                                     std::size_t cell, double usual) const {
    constexpr double same = 0.05;
    constexpr double other = 0.1;
    constexpr std::size_t enough = 2;
    const double tall = facts.paragraphs[cell].letters.heights.tall;
    VObj::CArray<double> found;
    for (std::size_t i = begin; i < end; ++i) {
        const CLetterFacts& letters = facts.paragraphs[i].letters;
        if (letters.fileSize != 0 || letters.heights.small == 0 || letters.heights.tall == 0 || tall == 0) {
            continue;
        }
        const double size = letters.GetSize(faces[i]);
        const double difference = std::abs(letters.heights.tall / tall - 1);
        if (std::abs(size / usual - 1) < other) {
            if (difference < other) {
                return 0;
            }
        } else if (difference < same) {
            found.push_back(size);
        }
    }
    return found.size() >= enough ? TextLayout::MedianOf(std::move(found)) : 0;
}

/// The cells of a row are as large as each other: where only some seem to be as large as the table's letters, all are,
/// unless both the heights and the widths of the row clearly say otherwise. The names of columns are often a little
/// smaller, if most of their letters are. One or two letters say nothing.
void CLetterClasses::EvenRow(const VObj::CArray<EFace>& faces, std::size_t begin, std::size_t end, double usual,
                             double usualWidth, VObj::CArray<double>& sizes) const {
    constexpr int32_t few = 2;
    constexpr double near = 0.18;
    VObj::CArray<double> heights;
    VObj::CArray<double> widths;
    std::ptrdiff_t ownCount = 0;
    const auto lettersOf = [&](std::size_t i) -> const CLetterFacts& { return facts.paragraphs[i].letters; };
    for (std::size_t i = begin; i < end; ++i) {
        const auto count = static_cast<std::size_t>(lettersOf(i).count > few ? lettersOf(i).count : 0);
        heights.insert(heights.end(), count, lettersOf(i).GetSize(faces[i]));
        widths.insert(widths.end(), count, lettersOf(i).width);
        ownCount += sizes[i] == 0 ? lettersOf(i).count : 0;
    }
    const bool areSmallNames =
        facts.TextOf(facts.paragraphs[begin]).place == ETextPlace::FirstRow && 2 * ownCount > std::ssize(heights);
    const auto isTorn = [&](std::size_t i) { return sizes[i] != sizes[begin]; };
    const auto isKnownOtherwise = [&](std::size_t i) { return sizes[i] != 0 && sizes[i] != usual; };
    const auto cells = std::views::iota(begin, end);
    if (heights.empty() || std::ranges::none_of(cells, isTorn) || std::ranges::any_of(cells, isKnownOtherwise)) {
        return;
    }
    const double height = TextLayout::MedianOf(std::move(heights));
    const double width = TextLayout::MedianOf(std::move(widths)) / usualWidth;
    const bool isOther = (height > 1.12 * usual && width > 1.08) || (height < 0.88 * usual && width < 0.92) ||
                         (areSmallNames && height < 0.95 * usual && width < 1);
    for (const std::size_t i : cells) {
        const bool isAsHigh = std::abs(lettersOf(i).GetSize(faces[i]) / height - 1) < near;
        if (lettersOf(i).fileSize == 0 && (isAsHigh || lettersOf(i).count <= few)) {
            sizes[i] = isOther ? height : usual;
        }
    }
}

/// The size of half of a table's letters for each cell that seems to be about as large, since a few letters are
/// measured badly; 0 for all else. Against small letters, the figures of some fonts are as low as these and those of
/// others very high, so cells without small letters differ most, above all where figures seem to reach as far down as a
/// letter beside them, as in "40 g". Where words are as wide as the others, lines below or through them made them
/// higher.
VObj::CArray<double> CLetterClasses::FindCellSizes(const VObj::CArray<EFace>& faces) const {
    VObj::CArray<double> sizes(facts.paragraphs.size());
    const auto placeOf = [&](std::size_t i) { return facts.TextOf(facts.paragraphs[i]).place; };
    const auto isCell = [&](std::size_t i) { return IsInTable(placeOf(i)); };
    const auto sizeOf = [&](std::size_t i) { return facts.paragraphs[i].letters.GetSize(faces[i]); };
    for (std::size_t begin = 0, end = 0; begin < sizes.size(); begin = end) {
        VObj::CArray<double> ofLetters;
        VObj::CArray<double> widths;
        do {
            const CLetterFacts& letters = facts.paragraphs[end].letters;
            ofLetters.insert(ofLetters.end(), static_cast<std::size_t>(letters.count), sizeOf(end));
            widths.insert(widths.end(), static_cast<std::size_t>(letters.count), letters.width);
            ++end;
        } while (end < sizes.size() && isCell(end - 1) && isCell(end) &&
                 facts.paragraphs[end].page == facts.paragraphs[begin].page &&
                 (placeOf(end) == ETextPlace::Cell || placeOf(end - 1) == ETextPlace::FirstRow));
        const double usual = TextLayout::MedianOf(std::move(ofLetters));
        const double usualWidth = TextLayout::MedianOf(std::move(widths));
        for (std::size_t i = begin; i < end; ++i) {
            const CLetterFacts& letters = facts.paragraphs[i].letters;
            const bool hasSmall = letters.heights.small != 0;
            if (const double size = hasSmall || !isCell(i) ? 0 : FindOtherSize(faces, begin, end, i, usual)) {
                sizes[i] = size;
                continue;
            }
            const double width = letters.width / usualWidth;
            // Dots above an "i" are lower than the tall letters that they are taken for.
            const bool areDots = letters.heights.small > 0.82 * letters.heights.tall && width > 0.85 &&
                                 letters.heights.small / TextLayout::MeasuresOf(faces[i]).small > 0.95 * usual;
            const bool isTiny = letters.count <= 2;  // a pixel more or less says nothing
            const double least = !hasSmall ? 0.65 : areDots || isTiny ? 0.8 : 0.9;
            const bool canReachDown =
                facts.paragraphs[i].beginning.find_first_of(u"gjpqy") != VObj::CUnicodeString::npos;
            const double most = hasSmall && width > 1.12 && !isTiny     ? 1.1
                                : isTiny || (canReachDown && !hasSmall) ? 1.4
                                                                        : 1.25;
            const double height = sizeOf(i) / usual;
            const bool isOnlyHigher = width > 0.85 && width < 1.2 && (height > 1.2 * width || height < 0.8 * width);
            if (isCell(i) && letters.fileSize == 0 && ((height > least && height < most) || isOnlyHigher)) {
                sizes[i] = usual;
            }
        }
        for (std::size_t first = begin, last = begin; first < end; first = last) {
            const auto baselineOf = [&](std::size_t i) { return facts.paragraphs[i].lines.front().baseline; };
            while (last < end && std::abs(baselineOf(last) - baselineOf(first)) < 0.5 * usual) {
                ++last;
            }
            last = std::max(last, first + 1);
            if (isCell(first)) {
                EvenRow(faces, first, last, usual, usualWidth, sizes);
            }
        }
    }
    return sizes;
}

/// How much two classes differ in size. Where only the heights of letters do, these were measured badly.
static double FindDistance(const CLetterClass& one, const CLetterClass& other) {
    constexpr double same = 0.04;
    const double bySize = std::abs(one.size / other.size - 1);
    const double width = one.GetWidth();
    const double byWidth = width > 0 && other.GetWidth() > 0 ? std::abs(width / other.GetWidth() - 1) : HUGE_VAL;
    return byWidth < same ? std::min(bySize, (bySize + 2 * byWidth) / 3) : bySize;
}

/// The nearest class of such letters, if it differs by less than a share of its size; -1 for none.
int32_t CLetterClasses::FindNearest(const CLetterClass& letters, double share) const {
    int32_t nearest = -1;
    for (std::size_t i = 0; i < classes.size(); ++i) {
        const CLetterClass& known = classes[i];
        const double distance = FindDistance(letters, known);
        if (known.isBold == letters.isBold && known.isItalic == letters.isItalic && known.face == letters.face &&
            distance < share) {
            nearest = static_cast<int32_t>(i);
            share = distance;
        }
    }
    return nearest;
}

int32_t CLetterClasses::FindOrAdd(const CLetterClass& letters, double share) {
    const int32_t nearest = FindNearest(letters, share);
    if (nearest >= 0) {
        return nearest;
    }
    classes.push_back(letters);
    return static_cast<int32_t>(classes.size()) - 1;
}

/// A size that is known counts more than the measured one; 0 for none.
int32_t CLetterClasses::Join(const CParagraphFacts& paragraph, EFace face, double knownSize) {
    const CLetterFacts& letters = paragraph.letters;
    CLetterClass own;
    own.size = knownSize != 0 ? knownSize : letters.GetSize(face);
    own.face = face;
    own.highSize = letters.havePitch ? letters.GetSize(EFace::Sans) : 0;  // of a till
    own.isBold = IsBold(paragraph, own.GetSeenSize(), face);
    own.isItalic = letters.fileSize != 0 ? letters.isItalicInFile
                   : letters.AreSeen()   ? letters.seen.IsItalic()
                                         : letters.slant >= leastSlant;
    constexpr int32_t fewLetters = 12;
    const bool isUnsure = letters.count < fewLetters && knownSize == 0 && letters.fileSize == 0;
    double share = isUnsure ? 0.12 : 0.07;
    if (knownSize != 0 && (own.isBold || own.isItalic)) {
        // The sums of a table are as large as its other cells, whatever the headings of the page are.
        const int32_t plain = FindNearest({own.size, face, false, false, std::nullopt, 0, false}, share);
        own.size = plain >= 0 ? classes[static_cast<std::size_t>(plain)].size : own.size;
        share = plain >= 0 ? 0.01 : share;
    }
    constexpr int32_t fewestWithWidth = 4;
    if (knownSize == 0 && letters.count >= fewestWithWidth) {
        own.Add(letters);
    }
    const int32_t nearest = FindOrAdd(own, share);
    classes[static_cast<std::size_t>(nearest)].Add(letters);
    return nearest;
}

/// Whether two classes differ in nothing but their size, while their letters are as wide. On coarse scans a pixel makes
/// small letters a tenth higher.
static bool AreAsWide(const CLetterClass& one, const CLetterClass& other) {
    constexpr int64_t enough = 200;
    constexpr double same = 0.03;
    return one.face == other.face && one.isBold == other.isBold && one.isItalic == other.isItalic &&
           std::min(one.letterCount, other.letterCount) >= enough && std::min(one.width, other.width) > 0 &&
           std::abs(one.GetWidth() / other.GetWidth() - 1) < same;
}

/// Bold and slanted letters and those of other faces are measured a little differently, but texts seldom differ a
/// little in size, and those of receipts never. That of most letters counts.
void CLetterClasses::AlignSizes() {
    const double ofReceipts = typedStroke > 0 ? 0.22 : 0.15;
    const double same = facts.areReceipts ? ofReceipts : 0.05;
    const double most = facts.areReceipts ? ofReceipts : 0.1;
    VObj::CArray<CLetterClass*> order;
    std::ranges::transform(classes, std::back_inserter(order), [](CLetterClass& each) { return &each; });
    std::ranges::stable_sort(order, std::ranges::greater(),
                             [](const CLetterClass* each) { return std::pair(each->isKnown, each->letterCount); });
    for (auto own = order.begin(); own != order.end(); ++own) {
        const bool isMeasured = !(*own)->isKnown && (*own)->width > 0;
        const double size = (*own)->size;
        double nearest = most;
        for (auto other = order.begin(); other != own && isMeasured; ++other) {
            const double distance = std::abs(size / (*other)->size - 1);
            if (distance < nearest && (distance < same || AreAsWide(**own, **other))) {
                nearest = distance;
                (*own)->size = (*other)->size;
            }
        }
    }
}

void CLetterClasses::SetBold(std::size_t paragraph, CLetterClass letters, bool isBold) {
    letters.isBold = isBold;
    letters.letterCount = 0;
    letters.width = 0;
    classOf[paragraph] = FindOrAdd(letters, 0.01);
}

/// Signs such as "%" look like the cell before them.
void CLetterClasses::AlignCells() {
    for (const auto& [paragraph, isBold] : FindBoldCells(facts, *this)) {
        const CLetterClass* letters = Find(paragraph);
        if (letters == nullptr && paragraph > 0 && IsInTable(facts.TextOf(facts.paragraphs[paragraph - 1]).place)) {
            letters = Find(paragraph - 1);
        }
        if (letters != nullptr && (classOf[paragraph] < 0 || letters->isBold != isBold)) {
            SetBold(paragraph, *letters, isBold);
        }
    }
}

/// Lines of a program that only have signs look like those above them.
void CLetterClasses::AlignTypedSigns() {
    for (std::size_t i = 1; i < classOf.size(); ++i) {
        const CLetterClass* const above = Find(i - 1);
        if (classOf[i] < 0 && above != nullptr && above->face == EFace::Monospaced &&
            facts.paragraphs[i].page == facts.paragraphs[i - 1].page) {
            classOf[i] = classOf[i - 1];
        }
    }
}

/// A few figures, such as prices and the number of a page, tell neither their face nor their size, since some fonts
/// have figures as low as small letters; nor do the few bold letters of a running title. They look as the text that
/// they stand in one line with, or are only bolder than it, and figures as all others that were typed.
void CLetterClasses::AlignShortTexts() {
    constexpr int32_t few = 4;
    constexpr double nearly = 0.3;
    const auto isInFlow = [&](const CParagraphFacts& each) {
        return each.letters.fileSize == 0 && facts.TextOf(each).place == ETextPlace::Flow;
    };
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        const CParagraphFacts& own = facts.paragraphs[i];
        const CLetterClass* const letters = Find(i);
        const bool isNumber = std::ranges::none_of(own.beginning, TextLayout::IsLetter);
        if (letters == nullptr || own.letters.count > few || !isInFlow(own) || !(isNumber || letters->isBold)) {
            continue;
        }
        int32_t found = isNumber && GetBody().face == EFace::Monospaced ? body : classOf[i];
        bool isAsLow = false;
        const CPageFacts& page = facts.pages[static_cast<std::size_t>(own.page)];
        double nearest = HUGE_VAL;
        for (std::size_t other = page.beginParagraph; other < page.endParagraph; ++other) {
            const CParagraphFacts& beside = facts.paragraphs[other];
            const double distance = std::abs(beside.GetLeft() - own.GetLeft());
            if (isInFlow(beside) && beside.letters.count > few && classOf[other] >= 0 && distance < nearest &&
                std::abs(beside.lines.front().baseline - own.lines.front().baseline) < 0.2 * own.GetSize()) {
                nearest = distance;
                found = classOf[other];
                isAsLow = isNumber && std::abs(own.letters.heights.tall / beside.letters.heights.small - 1) < 0.1;
            }
        }
        const CLetterClass usual = classes[static_cast<std::size_t>(found)];
        if (usual.isItalic || (!isAsLow && std::abs(letters->GetSeenSize() / usual.GetSeenSize() - 1) >= nearly)) {
            continue;
        }
        // At their own size, they may only have seemed to be bold.
        const bool isBold = letters->isBold != usual.isBold && isNumber ? IsBold(own, usual.GetSeenSize(), usual.face)
                                                                        : letters->isBold;
        if (isBold == usual.isBold) {
            classOf[i] = found;
        } else if (isNumber) {
            SetBold(i, usual, isBold);
        }
    }
}

/// That of most letters. A few outside of tables say more than many inside.
void CLetterClasses::FindBody() {
    VObj::CArray<int64_t> counts(classes.size());
    for (std::size_t i = 0; i < classOf.size(); ++i) {
        if (classOf[i] >= 0) {
            const int64_t count = facts.paragraphs[i].letters.count;
            const bool isInTable = facts.TextOf(facts.paragraphs[i]).place != ETextPlace::Flow;
            counts[static_cast<std::size_t>(classOf[i])] += isInTable ? count : 10 * count;
        }
    }
    body = static_cast<int32_t>(std::ranges::max_element(counts) - counts.begin());
}

}  // namespace Synthesis
