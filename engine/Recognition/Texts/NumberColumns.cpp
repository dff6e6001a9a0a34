#include "Recognition/Texts/NumberColumns.h"

#include "Recognition/Texts/Figures.h"
#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <utility>

namespace Recognition {

namespace {

using TextLayout::CRecognizedText;

/// What the cell may be if it begins with a number in which letters were seen: as "41" for "Al". Where a letter stays
/// before the number, as in "A1", that is the other way. Empty if there is none.
VObj::CUnicodeString ToNumber(const CRecognizedText& cell, bool staysLetter) {
    constexpr VObj::CUnicodeStringView stems = u"Il\u0131|\\";
    constexpr VObj::CUnicodeStringView lone = u"!][";
    constexpr VObj::CUnicodeStringView figures = u"0123456789";
    constexpr uint8_t nearlyAsLikely = 70;  // as a "4" for an "A"
    VObj::CUnicodeString text = cell.text;
    if (cell.words.empty()) {
        return {};
    }
    const auto begin = static_cast<std::size_t>(cell.words.front().begin);
    const bool isLetterApart = cell.words.size() > 1 && cell.words.front().end - cell.words.front().begin == 1 &&
                               IsCapital(text[begin]);  // as in "A 1"
    const auto end = static_cast<std::size_t>(cell.words[isLetterApart ? 1 : 0].end);
    for (std::size_t i = begin; i < end; ++i) {
        const char16_t letter = text[i];
        if (letter == u' ') {
            continue;
        }
        const bool isInitial = staysLetter && i == begin && IsCapital(letter);
        if (stems.find(letter) != stems.npos || (begin + 1 == end && lone.find(letter) != lone.npos)) {
            text[i] = u'1';
        } else if (const char16_t figure = TextLayout::IsDigit(letter) || isInitial
                                               ? letter
                                               : FindOtherReading(cell, i, figures, nearlyAsLikely)) {
            text[i] = figure;
        } else {
            return {};
        }
    }
    return text != cell.text ? text : VObj::CUnicodeString();
}

/// How a cell is written: a "0" for each number, and an "a" for each word or part of it between them.
VObj::CUnicodeString GetForm(VObj::CUnicodeStringView text) {
    VObj::CUnicodeString form;
    bool isNew = true;
    for (const char16_t letter : text) {
        const char16_t kind = TextLayout::IsDigit(letter) ? u'0' : u'a';
        if (letter > u' ' && !TextLayout::IsMark(letter)) {
            if (form.empty() || form.back() != kind || (isNew && kind == u'a')) {
                form += kind;
            }
            isNew = false;
        } else {
            isNew = isNew || letter <= u' ';
        }
    }
    return form;
}

}  // namespace

void RestoreNumbers(const VObj::CArray<CRecognizedText*>& column) {
    VObj::CArray<VObj::CUnicodeString> forms;
    for (std::size_t i = 1; i < column.size(); ++i) {  // the first one may be the column's name
        if (!column[i]->words.empty() && ToNumber(*column[i], true).empty()) {
            forms.push_back(GetForm(column[i]->text));
        }
    }
    for (CRecognizedText* const cell : column) {
        const std::ptrdiff_t enough = cell == column.front() ? 2 : 1;  // a name may look like one cell by chance
        const VObj::CUnicodeString read = GetForm(cell->text);
        for (const bool staysLetter : {true, false}) {
            VObj::CUnicodeString text = ToNumber(*cell, staysLetter);
            const VObj::CUnicodeString form = GetForm(text);
            const std::ptrdiff_t count = std::ranges::count(forms, form);
            if (!text.empty() && form != read && count >= enough && count >= std::ranges::count(forms, read)) {
                cell->text = std::move(text);
                break;
            }
        }
    }
}

}  // namespace Recognition
