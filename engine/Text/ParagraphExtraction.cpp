#include "Text/ParagraphExtraction.h"

#include "Text/DefaultStyle.h"
#include "Text/Elements.h"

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

template <class Value>
Value Median(VObj::CArray<Value> values) {
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

VObj::CRect RectOf(const CRecognizedText& text, const CRecognizedWord& word) {
    if (word.begin == word.end) {
        return {};
    }
    VObj::CRect rect = text.chars[static_cast<std::size_t>(word.begin)].rect;
    rect.right = text.chars[static_cast<std::size_t>(word.end) - 1].rect.right;
    return rect;
}

/// Tells by their places which lines begin paragraphs.
class CParagraphStarts {
public:
    explicit CParagraphStarts(const CRecognizedText& recognized) : text(recognized) {
        VObj::CArray<int32_t> heights;
        VObj::CArray<int32_t> distances;
        for (std::size_t i = 0; i < text.lines.size(); ++i) {
            const VObj::CRect& rect = text.lines[i].rect;
            left = std::min(left, rect.left);
            right = std::max(right, rect.right);
            heights.push_back(rect.bottom - rect.top);
            if (i > 0) {
                distances.push_back(rect.bottom - text.lines[i - 1].rect.bottom);
            }
        }
        height = Median(std::move(heights));
        distance = distances.empty() ? 0 : Median(std::move(distances));
    }

    bool IsStart(std::size_t line) const {
        const VObj::CRect& above = text.lines[line - 1].rect;
        const VObj::CRect& rect = text.lines[line].rect;
        const bool isFarBelow = rect.bottom - above.bottom > distance + height / 2;
        const bool isIndented = rect.left - left > height / 2 && rect.left - above.left > height / 2;
        return isFarBelow || isIndented || above.right + height / 2 + FirstWordWidth(text.lines[line]) <= right;
    }

private:
    const CRecognizedText& text;
    int32_t left = std::numeric_limits<int32_t>::max();
    int32_t right = std::numeric_limits<int32_t>::min();
    int32_t height = 0;
    int32_t distance = 0;

    /// A line that had room for the next word was not full: its paragraph has ended.
    int32_t FirstWordWidth(const CRecognizedLine& line) const {
        const CRecognizedWord* const word = text.FindWord(line.begin);
        const VObj::CRect rect = word != nullptr ? RectOf(text, *word) : line.rect;
        return rect.right - rect.left;
    }
};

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

CParagraphs ExtractParagraphs(CText text, Synthesis::TParagraphExtraction extraction) {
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
    const CParagraphStarts starts(*text);
    std::size_t first = 0;
    for (std::size_t i = 1; i <= text->lines.size(); ++i) {
        if (i == text->lines.size() || extraction == EExtraction::SingleLines || starts.IsStart(i)) {
            CParagraph paragraph;
            AppendRecognized(paragraph, text, text->lines[first].begin, text->lines[i - 1].end);
            paragraphs.push_back(Share(std::move(paragraph)));
            first = i;
        }
    }
    return paragraphs;
}

}  // namespace TextLayout
