#include "Synthesis/PageScales.h"

namespace Synthesis {

namespace {

/// The size that half of the letters don't exceed, of pages whose scale is known or of a single page; 0 without any.
double FindUsualSize(std::span<const CParagraphFacts> paragraphs, const VObj::CArray<CPageFacts>& pages,
                     bool isScaleKnown) {
    VObj::CArray<std::pair<double, int32_t>> sizes;
    int64_t left = 0;
    for (const CParagraphFacts& paragraph : paragraphs) {
        if (pages[static_cast<std::size_t>(paragraph.page)].isScaleKnown == isScaleKnown && paragraph.GetSize() > 0) {
            sizes.emplace_back(paragraph.GetSize(), paragraph.letters.count);
            left += paragraph.letters.count;
        }
    }
    std::ranges::sort(sizes);
    for (const auto& [size, count] : sizes) {
        left -= 2 * count;
        if (left <= 0) {
            return size;
        }
    }
    return 0;
}

void Stretch(CParagraphFacts& paragraph, double factor) {
    for (CLineFacts& line : paragraph.lines) {
        for (double* const length : {&line.left, &line.top, &line.right, &line.bottom, &line.baseline}) {
            *length *= factor;
        }
    }
    TextLayout::CLetterHeights& heights = paragraph.letters.heights;
    heights = {heights.small * factor, heights.tall * factor, heights.step * factor};
    paragraph.letters.wordWidth *= factor;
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
        page.lowestOther *= factor;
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

void CorrectSizes(CDocumentFacts& facts) {
    constexpr double enough = 50;  // some lines
    constexpr double largestExcess = 0.07;
    for (const CPageFacts& page : facts.pages) {
        double widths = 0;
        double expected = 0;
        double units = 0;
        for (const CParagraphFacts& paragraph : facts.Of(page)) {
            const CLetterFacts& letters = paragraph.letters;
            if (paragraph.lines.size() > 1 && letters.face && *letters.face != EFace::Monospaced &&
                facts.TextOf(paragraph).place != ETextPlace::Turned) {
                const double own = letters.unitWidths[*letters.face == EFace::Serif ? 0 : 1];
                widths += letters.wordWidth;
                expected += own * letters.GetSize(*letters.face);
                units += own;
            }
        }
        // Letters of a wider or much narrower font say nothing.
        if (units > enough && widths < expected && expected - widths < largestExcess * expected) {
            for (std::size_t i = page.beginParagraph; i < page.endParagraph; ++i) {
                facts.paragraphs[i].letters.excess = (expected - widths) / units;
            }
        }
    }
}

}  // namespace Synthesis
