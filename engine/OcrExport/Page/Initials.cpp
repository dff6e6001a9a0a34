#include "OcrExport/Page/Initials.h"

#include "OcrExport/Page/Lists.h"

#include <TextLayout/Letters.h>

namespace OcrExport {

VObj::COptional<CInitial> TakeInitial(CParagraph& paragraph) {
    constexpr std::size_t longest = 2;  // with a quotation mark
    if (paragraph.lines.size() < 2 || paragraph.runs.size() < 2) {
        return std::nullopt;
    }
    const CRun& run = paragraph.runs.front();
    CLine& first = paragraph.lines.front();
    const std::size_t length = run.text.size();
    if (length > longest || run.params.size < 3 * paragraph.runs[1].params.size / 2 || first.text.size() <= length ||
        !first.text.starts_with(run.text) || !TextLayout::IsLetter(run.text.back())) {
        return std::nullopt;
    }
    CInitial initial{run, {}, 1};
    for (std::size_t i = 0; i < length; ++i) {
        Unite(initial.rect, first.chars[i].rect);
    }
    const auto isBeside = [&](const CLine& line) {
        return line.rect.left > (initial.rect.left + initial.rect.right) / 2 &&
               (line.rect.top + line.rect.bottom) / 2 < initial.rect.bottom;
    };
    for (std::size_t i = 1; i < paragraph.lines.size() && isBeside(paragraph.lines[i]); ++i) {
        ++initial.lineCount;
    }
    if (initial.lineCount == 1) {
        return std::nullopt;
    }
    const auto taken = static_cast<int32_t>(length);
    RemoveBeginning(paragraph.runs, taken);
    first.params = first.params.Part(taken, static_cast<int32_t>(first.text.size()));
    first.text.erase(0, length);
    first.chars.erase(first.chars.begin(), first.chars.begin() + taken);
    std::erase_if(first.words, [=](const CWord& word) { return word.end <= taken; });
    first.rect = {};
    for (CWord& word : first.words) {
        word.begin = std::max(word.begin - taken, 0);
        word.end -= taken;
        word.rect = {};
        for (int32_t i = word.begin; i < word.end; ++i) {
            Unite(word.rect, first.chars[static_cast<std::size_t>(i)].rect);
        }
        Unite(first.rect, word.rect);
    }
    return initial;
}

CParagraph WithSmallInitial(CParagraph paragraph) {
    paragraph.runs[0].params.size = paragraph.runs[1].params.size;
    return paragraph;
}

}  // namespace OcrExport
