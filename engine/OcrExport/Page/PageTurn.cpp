#include "OcrExport/Page/PageTurn.h"

#include <TextLayout/Letters.h>
#include <TextLayout/SentenceEnds.h>

namespace OcrExport {

static bool IsItem(const CParagraph& paragraph) {
    return paragraph.format.listLevel.value_or(-1) >= 0;
}

static bool EndsSentence(const CParagraph& paragraph) {
    const VObj::CUnicodeString text = paragraph.GetText();
    return text.empty() || text.back() == u';' || TextLayout::EndsSentence(text);
}

/// Whether a paragraph stops between two words, of which the next one may be a name.
static bool IsUnfinished(const CParagraph& end, const CParagraph& next) {
    const VObj::CUnicodeString text = end.GetText();
    return next.lines.size() > 1 && TextLayout::IsSmallLetter(text.back()) &&
           TextLayout::GetBalanceOfSmallWords(text) > 0 && TextLayout::GetMarkerLength(next.GetText()) == 0;
}

/// Whether one text was cut between two paragraphs: in the middle of a sentence, where the next word had no room
/// before the text's edge.
static bool IsCut(const CParagraph& end, int32_t right, const CParagraph& next) {
    using TextLayout::EStyleRole;
    if (end.role != EStyleRole::Text || next.role != EStyleRole::Text || IsItem(next) || end.runs.empty() ||
        next.runs.empty() || next.lines.front().words.empty()) {
        return false;
    }
    const TextLayout::CCharParams& looks = end.runs.back().params;
    const TextLayout::CCharParams& nextLooks = next.runs.front().params;
    const VObj::CUnicodeString nextText = next.GetText();
    if (EndsSentence(end) || nextText.empty() ||
        !(TextLayout::IsSmallLetter(nextText.front()) || IsUnfinished(end, next)) || looks.isBold != nextLooks.isBold ||
        std::abs(looks.size - nextLooks.size) > looks.size / 15) {
        return false;
    }
    const VObj::CRect& word = next.lines.front().words.front().rect;
    const VObj::CRect& last = end.lines.back().rect;
    return last.right + word.right - word.left + (last.bottom - last.top) / 2 > right;
}

bool CPageTurn::EndsOpen() const {
    return end && end->role == TextLayout::EStyleRole::Text && !EndsSentence(*end);
}

bool CPageTurn::EndsInList() const {
    return end && IsItem(*end);
}

bool CPageTurn::EndsOpenWith(const CParagraph& paragraph) const {
    if (!EndsOpen() || paragraph.lines.empty() || paragraph.lines.front().rect != end->lines.front().rect) {
        return false;
    }
    constexpr int32_t longestWord = 5;  // in heights of a line
    const VObj::CRect& last = end->lines.back().rect;
    return endRight - last.right < longestWord * (last.bottom - last.top);
}

void CPageTurn::Mark(CPage& page) {
    CParagraph* first = nullptr;
    CParagraph* last = nullptr;
    bool hasBegun = false;
    int32_t right = 0;
    for (CBlock& block : page.blocks) {
        if (block.content == EContent::Table) {
            hasBegun = true;
            last = nullptr;
        } else if (block.IsInFlow() && !block.paragraphs.empty()) {
            first = hasBegun ? first : &block.paragraphs.front();
            hasBegun = true;
            last = &block.paragraphs.back();
            right = std::max(right, block.rect.right);
        }
    }
    if (end && first != nullptr && page.number == lastPage + 1 && IsCut(*end, endRight, *first)) {
        first->format.goesOn = true;
    }
    lastPage = page.number;
    end = std::nullopt;
    if (last != nullptr) {
        last->breaksWord = last->breaksWord || TextLayout::EndsWithHyphen(last->GetText());
        // Short paragraphs don't tell where their column ends.
        constexpr std::size_t tellingCount = 3;
        const auto getRight = [](const CLine& line) { return line.rect.right; };
        endRight = last->lines.size() < tellingCount ? right : getRight(std::ranges::max(last->lines, {}, getRight));
        end = *last;
    }
}

}  // namespace OcrExport
