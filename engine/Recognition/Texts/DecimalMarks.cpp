#include "Recognition/Texts/DecimalMarks.h"

#include <TextLayout/Letters.h>

#include <algorithm>

namespace Recognition {

/// Calls `work(mark)` for each mark between two figures behind which neither three figures stand, as behind thousands,
/// nor another mark, as in dates and lists. "1,2" may be two notes.
template <class Function>
static void ForEachDecimalMark(VObj::CUnicodeString& text, Function&& work) {
    constexpr std::ptrdiff_t fewestFigures = 3;
    const auto isMark = [](char16_t unit) { return unit == u'.' || unit == u','; };
    for (auto mark = std::ranges::find_if(text, isMark); mark != text.end();
         mark = std::find_if(mark + 1, text.end(), isMark)) {
        const auto end = std::find_if_not(mark + 1, text.end(), TextLayout::IsDigit);
        const auto begin = std::find_if_not(std::reverse_iterator(mark), text.rend(), TextLayout::IsDigit).base();
        const bool isList = (end != text.end() && isMark(*end)) || (begin != text.begin() && isMark(begin[-1]));
        if (mark != begin && end - mark > 1 && end - mark != 4 && end - begin > fewestFigures && !isList) {
            work(*mark);
        }
    }
}

void RestoreDecimalPoints(std::span<TextLayout::CRecognizedText* const> cells) {
    constexpr int32_t fewestPoints = 20;
    constexpr int32_t fewestForComma = 10;
    int32_t points = 0;
    int32_t commas = 0;
    for (TextLayout::CRecognizedText* const cell : cells) {
        ForEachDecimalMark(cell->text, [&](char16_t mark) { ++(mark == u'.' ? points : commas); });
    }
    if (points < std::max(fewestPoints, fewestForComma * commas)) {
        return;
    }
    for (TextLayout::CRecognizedText* const cell : cells) {
        ForEachDecimalMark(cell->text, [](char16_t& mark) { mark = u'.'; });
    }
}

}  // namespace Recognition
