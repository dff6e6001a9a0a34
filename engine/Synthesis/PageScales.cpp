#include "Synthesis/PageScales.h"

#include "Synthesis/HeightsOfSisters.h"
#include "Synthesis/LetterFaces.h"

#include <cmath>
#include <map>

namespace Synthesis {

namespace {

/// The size that half of the letters don't exceed, of pages whose scale is known or of a single page; 0 without any.
double FindUsualSize(std::span<const CParagraphFacts> paragraphs, const VObj::CArray<CPageFacts>& pages,
                     bool isScaleKnown) {
    CMeasures sizes;
    for (const CParagraphFacts& paragraph : paragraphs) {
        if (pages[static_cast<std::size_t>(paragraph.page)].isScaleKnown == isScaleKnown && paragraph.GetSize() > 0) {
            sizes.emplace_back(paragraph.GetSize(), &paragraph);
        }
    }
    return FindUsual(std::move(sizes), 50).first;
}

void Stretch(CParagraphFacts& paragraph, double factor) {
    for (CLineFacts& line : paragraph.lines) {
        for (double* const length : {&line.left, &line.top, &line.right, &line.bottom, &line.baseline}) {
            *length *= factor;
        }
    }
    TextLayout::CLetterHeights& heights = paragraph.letters.heights;
    heights = {heights.small * factor, heights.tall * factor, heights.step * factor};
    paragraph.letters.stroke *= factor;
    paragraph.letters.wordWidth *= factor;
    paragraph.letters.width *= factor;
}

}  // namespace

void GuessScales(CDocumentFacts& facts, double usualSize) {
    constexpr double commonSize = 11;
    const double ofOthers = FindUsualSize(facts.paragraphs, facts.pages, true);
    const double wanted = usualSize != 0 ? usualSize : ofOthers != 0 ? ofOthers : commonSize;
    for (CPageFacts& page : facts.pages) {
        const double size = page.isScaleKnown ? 0 : FindUsualSize(facts.Of(page), facts.pages, false);
        if (size == 0) {
            continue;
        }
        const double factor = wanted / size;
        page.scale *= factor;
        page.width *= factor;
        page.height *= factor;
        for (CPlaceFacts& other : page.others) {
            other = {other.left * factor, other.top * factor, other.right * factor, other.bottom * factor};
        }
        for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
            const CParagraphFacts& paragraph = facts.paragraphs[i];
            if (i == page.beginParagraph || facts.paragraphs[i - 1].text != paragraph.text) {
                CTextFacts& text = facts.texts[static_cast<std::size_t>(paragraph.text)];
                text.left *= factor;
                text.width *= factor;
            }
            Stretch(facts.paragraphs[i], factor);
        }
    }
}

namespace {

/// How wide the words of texts are, and would be in the usual fonts.
struct CWidths {
    double seen = 0;
    double expected = 0;
    /// In letters of one point.
    double units = 0;

    void Add(const CLetterFacts& letters) {
        const double own = letters.unitWidths[*letters.face == EFace::Serif ? 0 : 1];
        seen += letters.wordWidth;
        expected += own * letters.GetSize(*letters.face);
        units += own;
    }
    bool AreEnough() const { return units > 50; }  // some lines
};

/// Whether the widths of a paragraph's letters are known in the usual fonts. Those of bold and italic ones are others.
bool TellsFont(const CDocumentFacts& facts, const CParagraphFacts& paragraph) {
    const CLetterFacts& letters = paragraph.letters;
    return letters.face && *letters.face != EFace::Monospaced && letters.slant < TextLayout::LeastSlant &&
           letters.stroke <= TextLayout::HeaviestOrdinary * letters.heights.GetTall() &&
           facts.TextOf(paragraph).place != ETextPlace::Turned;
}

/// Headings are often bold, and bold letters wider.
bool TellsWidth(const CDocumentFacts& facts, const CParagraphFacts& paragraph) {
    return paragraph.lines.size() > 1 && TellsFont(facts, paragraph);
}

/// Lines end where they did only in letters as wide as those of the page.
void FindOtherFonts(CDocumentFacts& facts, const CFontChoice& fonts) {
    for (const EFace face : {EFace::Serif, EFace::Sans}) {
        CWidths widths;
        for (const CParagraphFacts& paragraph : facts.paragraphs) {
            if (TellsFont(facts, paragraph) && *paragraph.letters.face == face && paragraph.letters.fileSize == 0) {
                widths.Add(paragraph.letters);
            }
        }
        const COtherFont* const other =
            widths.AreEnough() ? fonts.FindOtherFont(face, widths.seen / widths.expected) : nullptr;
        if (other == nullptr) {
            continue;
        }
        facts.otherFonts[static_cast<std::size_t>(face)] = other;
        for (CParagraphFacts& paragraph : facts.paragraphs) {
            if (CLetterFacts& letters = paragraph.letters; letters.face.value_or(face) == face) {
                letters.heights.small *= other->size;
                letters.heights.tall *= other->size;
                letters.unitWidths[face == EFace::Serif ? 0 : 1] *= other->width;
            }
        }
    }
}

/// From the baseline of the line above; nothing for a line that has none close by.
VObj::COptional<double> FindLineDistance(const CDocumentFacts& facts, std::size_t index) {
    const CParagraphFacts& own = facts.paragraphs[index];
    if (own.lines.size() > 1) {
        return (own.lines.back().baseline - own.lines.front().baseline) / (static_cast<double>(own.lines.size()) - 1);
    }
    if (index == 0 || facts.paragraphs[index - 1].text != own.text) {
        return std::nullopt;
    }
    const CLineFacts& line = own.lines.front();
    const CLineFacts& above = facts.paragraphs[index - 1].lines.back();
    const double distance = line.baseline - above.baseline;
    const bool isBelow = above.left < line.right && above.right > line.left && distance > 0.6 * own.GetSize();
    return isBelow && distance < 1.6 * own.GetSize() ? VObj::COptional(distance) : std::nullopt;
}

/// Printers of receipts have letters that are higher than those of any font against their widths and the distance of
/// their lines. They become no larger than that distance, and so equally large.
void FitSizesToLines(CDocumentFacts& facts, const CPageFacts& page) {
    constexpr std::size_t enough = 5;
    const auto getHeight = [](const CParagraphFacts& paragraph) {
        const double tall = paragraph.letters.heights.GetTall();
        return paragraph.letters.fileSize == 0 && tall > 0 ? static_cast<int32_t>(std::log(tall) * 12) : INT32_MIN / 2;
    };
    std::map<int32_t, VObj::CArray<double>> ofHeights;
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        if (const auto distance = FindLineDistance(facts, i)) {
            const int32_t height = getHeight(facts.paragraphs[i]);
            for (const int32_t near : {-1, 0, 1}) {
                ofHeights[height + near].push_back(*distance);
            }
        }
    }
    std::map<int32_t, double> largest;
    for (auto& [height, distances] : ofHeights) {
        largest[height] = distances.size() >= enough ? TextLayout::MedianOf(std::move(distances)) : HUGE_VAL;
    }
    for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
        CParagraphFacts& own = facts.paragraphs[i];
        const auto found = largest.find(getHeight(own));
        if (found != largest.end() && own.letters.fileSize == 0) {
            own.letters.largest = found->second;
        }
    }
}

}  // namespace

void CorrectSizes(CDocumentFacts& facts, const CFontChoice& fonts) {
    constexpr double largestExcess = 0.07;
    facts.areReceipts = AreReceipts(facts);
    WeighSeenLooks(facts);
    TakeLostSerifs(facts);
    TakeTypedFaces(facts);
    TakeHeightsOfSisters(facts);
    std::ranges::for_each(facts.pages, [&](const CPageFacts& page) { FitSizesToLines(facts, page); });
    FindOtherFonts(facts, fonts);
    for (const CPageFacts& page : facts.pages) {
        CWidths widths;
        for (const CParagraphFacts& paragraph : facts.Of(page)) {
            if (TellsWidth(facts, paragraph)) {
                widths.Add(paragraph.letters);
            }
        }
        // Letters of a wider or much narrower font say nothing.
        const double excess = widths.expected - widths.seen;
        if (widths.AreEnough() && excess > 0 && excess < largestExcess * widths.expected) {
            for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
                facts.paragraphs[i].letters.excess += excess / widths.units;
            }
        }
    }
}

}  // namespace Synthesis
