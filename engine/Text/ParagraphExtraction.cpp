#include "Text/ParagraphExtraction.h"

#include "Text/Elements.h"

#include <TextLayout/StyleNames.h>

#include <cmath>

namespace TextLayout {

namespace {

using CText = std::shared_ptr<const CRecognizedText>;

CCharParams InDefaultStyle(bool isSuspicious) {
    CCharParams params;
    params.style = DefaultStyleId;
    params.isSuspicious = isSuspicious;
    return params;
}

void AppendRecognized(CParagraph& paragraph, const CText& text, int32_t from, int32_t to) {
    while (from < to) {
        const auto isDoubtful = [&](int32_t i) { return text->chars[static_cast<std::size_t>(i)].isDoubtful; };
        int32_t end = from + 1;
        while (end < to && isDoubtful(end) == isDoubtful(from)) {
            ++end;
        }
        paragraph.Append(VObj::CUnicodeStringView(text->text)
                             .substr(static_cast<std::size_t>(from), static_cast<std::size_t>(end - from)),
                         InDefaultStyle(isDoubtful(from)), {text, from});
        from = end;
    }
}

VObj::CRect RectOf(const CRecognizedText& text, const CRecognizedWord& word) {
    if (word.begin == word.end) {
        return {};
    }
    VObj::CRect rect = text.chars[static_cast<std::size_t>(word.begin)].rect;
    rect.right = text.chars[static_cast<std::size_t>(word.end) - 1].rect.right;
    return rect;
}

/// Sets the words of each line apart by as many blanks as fit between them, and the line from the text's left edge.
class CBlanks {
public:
    explicit CBlanks(const CText& recognized) : text(recognized) {
        int64_t width = 0;
        int64_t count = 0;
        for (const CRecognizedWord& word : text->words) {
            const VObj::CRect rect = RectOf(*text, word);
            width += rect.right - rect.left;
            count += word.end - word.begin;
        }
        charWidth = std::max(1.0, static_cast<double>(width) / static_cast<double>(std::max<int64_t>(count, 1)));
        left = std::ranges::min(text->lines, {}, [](const CRecognizedLine& line) { return line.rect.left; }).rect.left;
    }

    CParagraph Make(const CRecognizedLine& line) const {
        CParagraph paragraph;
        int32_t end = line.begin;
        int32_t edge = left;
        auto word = std::ranges::lower_bound(text->words, line.begin, {}, &CRecognizedWord::begin);
        for (; word != text->words.end() && word->begin < line.end; ++word) {
            const VObj::CRect rect = RectOf(*text, *word);
            AppendRecognized(paragraph, text, end, word->begin);
            const int32_t missing = CountBlanks(rect.left - edge) - (word->begin - end);
            if (missing > 0) {
                paragraph.Append(VObj::CUnicodeString(static_cast<std::size_t>(missing), u' '), InDefaultStyle(false));
            }
            AppendRecognized(paragraph, text, word->begin, word->end);
            end = word->end;
            edge = rect.right;
        }
        AppendRecognized(paragraph, text, end, line.end);
        return paragraph;
    }

private:
    /// Wider than any page is written.
    static constexpr double Most = 500;

    CText text;
    double charWidth = 1;
    int32_t left = 0;

    int32_t CountBlanks(int32_t width) const {
        return static_cast<int32_t>(std::clamp(std::round(width / charWidth), 0.0, Most));
    }
};

}  // namespace

CParagraphs ExtractParagraphs(CText text, const VObj::CArray<bool>& starts,
                              Synthesis::TParagraphExtraction extraction) {
    using EExtraction = Synthesis::TParagraphExtraction;
    CParagraphs paragraphs;
    if (text->lines.empty()) {
        return paragraphs;
    }
    if (extraction == EExtraction::SpaceFormatted) {
        const CBlanks blanks(text);
        std::ranges::for_each(text->lines,
                              [&](const CRecognizedLine& line) { paragraphs.push_back(Share(blanks.Make(line))); });
        return paragraphs;
    }
    std::size_t first = 0;
    for (std::size_t i = 1; i <= text->lines.size(); ++i) {
        if (i == text->lines.size() || extraction == EExtraction::SingleLines || starts[i]) {
            CParagraph paragraph;
            AppendRecognized(paragraph, text, text->lines[first].begin, text->lines[i - 1].end);
            paragraphs.push_back(Share(std::move(paragraph)));
            first = i;
        }
    }
    return paragraphs;
}

}  // namespace TextLayout
