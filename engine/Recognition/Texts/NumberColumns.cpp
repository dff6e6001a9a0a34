#include "Recognition/Texts/NumberColumns.h"

#include "Recognition/Texts/SmallShapes.h"
#include "Text/LineLooks.h"

#include <algorithm>

namespace Recognition {

namespace {

using TextLayout::CRecognizedText;

/// Where the cell begins with a number that has ones, or seems to have letters in their place; that may stand behind a
/// letter, as in "A1". Empty if it doesn't.
VObj::CArray<std::size_t> FindOnes(const CRecognizedText& cell) {
    constexpr VObj::CUnicodeStringView stems = u"Il\u0131";
    constexpr VObj::CUnicodeStringView lone = u"|!][";
    if (cell.words.empty()) {
        return {};
    }
    const auto begin = static_cast<std::size_t>(cell.words.front().begin);
    const auto end = static_cast<std::size_t>(cell.words.front().end);
    VObj::CArray<std::size_t> ones;
    for (std::size_t i = begin; i < end; ++i) {
        const char16_t letter = cell.text[i];
        if (stems.find(letter) != stems.npos || (begin + 1 == end && lone.find(letter) != lone.npos)) {
            ones.push_back(i);
        } else if (!IsFigure(letter) && (i > begin || letter < u'A' || letter > u'Z')) {
            return {};
        }
    }
    return ones;
}

/// How a cell is written: a "0" for each number, and an "a" for each word or part of it between them.
VObj::CUnicodeString GetForm(VObj::CUnicodeStringView text) {
    VObj::CUnicodeString form;
    bool isNew = true;
    for (const char16_t letter : text) {
        const char16_t kind = IsFigure(letter) ? u'0' : u'a';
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

void RestoreOnes(const VObj::CArray<CRecognizedText*>& column) {
    VObj::CArray<VObj::CUnicodeString> forms;
    for (std::size_t i = 1; i < column.size(); ++i) {  // the first one may be the column's name
        if (!column[i]->words.empty() && FindOnes(*column[i]).empty()) {
            forms.push_back(GetForm(column[i]->text));
        }
    }
    for (CRecognizedText* const cell : column) {
        const VObj::CArray<std::size_t> ones = FindOnes(*cell);
        VObj::CUnicodeString text = cell->text;
        std::ranges::for_each(ones, [&](std::size_t one) { text[one] = u'1'; });
        const VObj::CUnicodeString form = GetForm(text);
        const VObj::CUnicodeString read = GetForm(cell->text);
        const std::ptrdiff_t count = std::ranges::count(forms, form);
        if (form != read && count > 0 && count >= std::ranges::count(forms, read)) {
            cell->text = std::move(text);
        }
    }
}

}  // namespace Recognition
