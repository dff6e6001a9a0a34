#include "TextDocument/FlowingText.h"

#include "Wendeq/Letters.h"

#include <TextLayout/Letters.h>
#include <TextLayout/Paragraph.h>

namespace Kavari {

namespace {

constexpr char16_t CutHyphen = u'\u00AC';
constexpr char16_t LineSeparator = u'\u2028';
constexpr char16_t Picture = u'\uFFFC';

bool IsHyphen(char16_t letter) {
    return letter == u'-' || letter == CutHyphen || (letter >= u'\u2010' && letter <= u'\u2015') || letter == u'\u2212';
}

bool IsBlank(char16_t letter) {
    return Wendeq::LettersSets::SpaceSeparators.Has(letter);
}

/// Whether a line that ends there ends with a word and its hyphen.
bool EndsWithHyphen(VObj::CUnicodeStringView text, std::size_t end) {
    constexpr std::size_t most = 2;
    std::size_t first = end;
    while (first > 1 && end - first < most && IsHyphen(text[first - 1])) {
        --first;
    }
    return first < end && (first == 1 || (!IsHyphen(text[first - 1]) && !IsBlank(text[first - 1])));
}

}  // namespace

void CFlowingText::Take(VObj::CUnicodeStringView paragraph, int32_t index, VObj::CArray<CFlowingChar>& made) {
    const auto place = static_cast<std::size_t>(index);
    const char16_t letter = paragraph[place];
    switch (letter) {
        case u'\n':
            return;
        case CutHyphen:
            isCut = true;
            return;
        case u'\t':
            made.insert(made.end(), 4, {u' ', index});
            return;
        case Picture:
            made.push_back({u' ', index});
            return;
        case LineSeparator:
            isCut = EndsWithHyphen(paragraph, place);
            if (!isCut) {
                made.push_back({letter, index});
            }
            return;
        default:
            const bool endsCutWord = isCut && IsBlank(letter);
            isCut = isCut && !endsCutWord;
            made.push_back({endsCutWord ? LineSeparator : letter, index});
    }
}

VObj::CArray<CFlowingChar> CFlowingText::Join(VObj::CUnicodeStringView paragraph) {
    VObj::CArray<CFlowingChar> made;
    for (std::size_t i = 0; i < paragraph.size(); ++i) {
        Take(paragraph, static_cast<int32_t>(i), made);
        if (!TextLayout::IsLineEnd(paragraph[i])) {
            continue;
        }
        if (!made.empty()) {
            made.back().endsLine = true;
        }
        const bool isWordEnd = i > 0 && paragraph[i - 1] != CutHyphen && !EndsWithHyphen(paragraph, i);
        const auto needsNoBlank = [&](std::size_t place) { return TextLayout::IsWithoutBlanks(paragraph[place]); };
        if (paragraph[i] == u'\n' && i + 1 < paragraph.size() && isWordEnd &&
            !(needsNoBlank(i - 1) && needsNoBlank(i + 1))) {
            made.push_back({u' ', static_cast<int32_t>(i)});
        }
    }
    return made;
}

}  // namespace Kavari
