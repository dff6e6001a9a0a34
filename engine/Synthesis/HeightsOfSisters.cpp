#include "Synthesis/HeightsOfSisters.h"

namespace Synthesis {

namespace {

bool IsNear(double one, double other, double share) {
    return one > 0 && other > 0 && std::abs(std::log(one / other)) < share;
}

/// Whether letters are much narrower or wider against their height than those of usual faces, or small ones are hardly
/// lower than tall ones.
bool IsMisread(const CLetterFacts& letters) {
    const double tall = letters.heights.GetTall();
    return letters.fileSize == 0 && letters.width > 0 && tall > 0 &&
           (letters.width < 1.15 * tall || letters.heights.small > 0.85 * tall ||
            (letters.width > 1.7 * tall && letters.face != EFace::Monospaced));
}

/// Whether all but their heights speaks for letters of one kind. Those of a few words differ more.
bool AreSisters(const CParagraphFacts& one, const CParagraphFacts& other) {
    constexpr int32_t few = 12;
    const bool areFew = std::min(one.letters.count, other.letters.count) < few;
    const bool areTogether =
        one.text == other.text ||
        (one.page == other.page && std::abs(one.GetLeft() - other.GetLeft()) < other.letters.heights.GetTall());
    return areTogether && other.letters.fileSize == 0 &&
           IsNear(one.letters.width, other.letters.width, areFew ? 0.35 : 0.2) &&
           IsNear(one.letters.stroke, other.letters.stroke, 0.25);
}

/// The one whose letters are in the middle of all heights; null where too few others are nearly as high.
const CParagraphFacts* FindUsual(VObj::CArray<const CParagraphFacts*> sisters) {
    constexpr std::ptrdiff_t enough = 3;
    const auto heightOf = [](const CParagraphFacts* each) { return each->letters.heights.GetTall(); };
    std::ranges::sort(sisters, {}, heightOf);
    if (sisters.empty()) {
        return nullptr;
    }
    const CParagraphFacts* const middle = sisters[sisters.size() / 2];
    const auto isAsHigh = [&](const CParagraphFacts* each) { return IsNear(heightOf(each), heightOf(middle), 0.05); };
    const std::ptrdiff_t count = std::ranges::count_if(sisters, isAsHigh);
    return count >= enough && 2 * count > std::ssize(sisters) ? middle : nullptr;
}

/// Worn print makes some lines of a receipt a little higher than others. Tills have letters of twice the usual height,
/// but a few that are still higher were written by hand.
void EvenHeights(std::span<CParagraphFacts> receipt) {
    constexpr double largestDifference = 0.18;
    constexpr double highest = 2.4;
    constexpr int32_t few = 6;
    VObj::CArray<double> all;
    for (const CParagraphFacts& paragraph : receipt) {
        all.insert(all.end(), static_cast<std::size_t>(paragraph.letters.count), paragraph.letters.heights.GetTall());
    }
    const double usual = TextLayout::MedianOf(std::move(all));
    VObj::CArray<double> small;
    VObj::CArray<TextLayout::CLetterHeights*> nearlyUsual;
    for (CParagraphFacts& paragraph : receipt) {
        TextLayout::CLetterHeights& own = paragraph.letters.heights;
        const bool isByHand = paragraph.letters.count < few && own.GetTall() > highest * usual;
        const bool areAllSmall = own.small > 0 && own.tall == 0;  // no line has only such, but worn ones
        if (isByHand || areAllSmall) {
            own = {0, usual, own.step};
        }
        if (IsNear(own.GetTall(), usual, largestDifference)) {
            nearlyUsual.push_back(&own);
            small.insert(small.end(), own.small > 0 ? static_cast<std::size_t>(paragraph.letters.count) : 0, own.small);
        }
    }
    const double usualSmall = TextLayout::MedianOf(std::move(small));
    for (TextLayout::CLetterHeights* const own : nearlyUsual) {
        *own = {usualSmall, usual, own->step};
    }
}

}  // namespace

void TakeHeightsOfSisters(CDocumentFacts& facts) {
    if (facts.areReceipts) {
        for (const CPageFacts& page : facts.pages) {
            EvenHeights(
                std::span(facts.paragraphs).subspan(page.beginParagraph, page.endParagraph - page.beginParagraph));
        }
    }
    constexpr std::size_t near = 20;
    VObj::CArray<std::pair<std::size_t, TextLayout::CLetterHeights>> changes;
    for (std::size_t i = 0; i < facts.paragraphs.size(); ++i) {
        if (!IsMisread(facts.paragraphs[i].letters)) {
            continue;
        }
        VObj::CArray<const CParagraphFacts*> sisters;
        for (std::size_t other = i - std::min(i, near); other < std::min(i + near, facts.paragraphs.size()); ++other) {
            if (!IsMisread(facts.paragraphs[other].letters) &&
                AreSisters(facts.paragraphs[i], facts.paragraphs[other])) {
                sisters.push_back(&facts.paragraphs[other]);
            }
        }
        if (const CParagraphFacts* const usual = FindUsual(std::move(sisters))) {
            changes.emplace_back(i, usual->letters.heights);
        }
    }
    for (const auto& [i, heights] : changes) {
        TextLayout::CLetterHeights& own = facts.paragraphs[i].letters.heights;
        own = {heights.small, heights.tall, own.step};
    }
}

}  // namespace Synthesis
