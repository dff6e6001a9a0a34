#include "Recognition/Texts/FormFields.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/ReadText.h"

#include <algorithm>

namespace Recognition {

namespace {

using Recognizer::TRecognizerFieldMarking;

/// The lines under a field and around it, and those between its cells.
CPix FindLines(PIX* ink, TRecognizerFieldMarking marking) {
    using enum TRecognizerFieldMarking;
    const bool isFramed = marking != UnderlinedText && marking != SimpleComb;
    const bool hasCells = marking >= GrayBoxes;
    // A frame is the tallest shape of its field. Letters are less wide, and don't reach from its top to its bottom.
    int32_t tallest = 0;
    for (const VObj::CRect& shape : FindShapes(ink)) {
        tallest = std::max(tallest, Height(shape));
    }
    const int32_t across = isFramed ? tallest * 3 / 4 : pixGetWidth(ink) / 4;
    const CPix lines = FindBricks(ink, std::max(across, 3), 1);
    if (isFramed) {
        const CPix down = FindBricks(ink, 1, std::max(tallest * 3 / 4, 3));
        pixOr(lines.get(), lines.get(), down.get());
    }
    CPix wider = Checked(pixDilateBrick(nullptr, lines.get(), 3, 3));
    if (hasCells) {
        const CPix marks = Checked(pixSeedfillBinary(nullptr, lines.get(), ink, 8));
        pixSubtract(marks.get(), marks.get(), wider.get());
        for (const VObj::CRect& mark : FindShapes(marks.get())) {
            if (Width(mark) * 12 <= pixGetHeight(ink) && Height(mark) * 5 < pixGetHeight(ink) * 2) {
                Fill(wider.get(), Widened(mark, 1, 1), PIX_SET);
            }
        }
    }
    return wider;
}

}  // namespace

CFormField::CFormField(PIX* field, TRecognizerFieldMarking marking, int32_t cellsCount)
    : text(Checked(pixCopy(nullptr, field))), pieces(1) {
    const CPix ink = Checked(pixConvertTo1(field, 128));
    pixSetMasked(text.get(), FindLines(ink.get(), marking).get(), 255);
    if (marking >= TRecognizerFieldMarking::GrayBoxes) {
        MoveTogether(cellsCount);
    }
}

void CFormField::MoveTogether(int32_t cellsCount) {
    const int32_t width = pixGetWidth(text.get());
    const int32_t height = pixGetHeight(text.get());
    const CPix ink = Checked(pixConvertTo1(text.get(), 128));
    const CPix columns = Checked(pixCloseSafeBrick(nullptr, ink.get(), 1, 2 * height + 1));
    VObj::CArray<VObj::CRect> letters = FindShapes(columns.get());
    std::erase_if(letters, [=](const VObj::CRect& letter) { return Height(letter) * 8 < height; });
    std::ranges::sort(letters);
    if (letters.empty()) {
        return;
    }
    const auto middle = [](const VObj::CRect& letter) { return (letter.left + letter.right) / 2; };
    VObj::CArray<int32_t> steps;
    for (std::size_t i = 1; i < letters.size(); ++i) {
        steps.push_back(middle(letters[i]) - middle(letters[i - 1]));
    }
    std::ranges::sort(steps);
    const int32_t cell = cellsCount > 0 ? width / cellsCount : steps.empty() ? width : steps[steps.size() / 2];
    const int32_t gap = std::max(height / 12, 3);

    CPix together = Checked(pixCreateTemplate(text.get()));
    pixSetAllArbitrary(together.get(), 255);
    pieces.clear();
    int32_t end = gap;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const bool isAfterBlank = i > 0 && (middle(letters[i]) - middle(letters[i - 1])) * 2 > 3 * cell;
        end += isAfterBlank ? height / 3 : 0;
        pieces.push_back({end, letters[i].left - end});
        pixRasterop(together.get(), end, 0, Width(letters[i]), height, PIX_SRC, text.get(), letters[i].left, 0);
        end += Width(letters[i]) + gap;
    }
    text = std::move(together);
}

VObj::CRect CFormField::ToField(const VObj::CRect& letter) const {
    const auto next = std::ranges::upper_bound(pieces, (letter.left + letter.right) / 2, {}, &CPiece::begin);
    return Moved(letter, (next == pieces.begin() ? *next : *std::prev(next)).shift, 0);
}

/// Whether these are numbers or letters in their order.
static bool IsChoice(VObj::CUnicodeString text) {
    std::erase_if(text, [](char16_t unit) { return !IsLetterOrDigit(unit); });
    const auto isPartOf = [&](VObj::CUnicodeStringView order) { return order.find(text) != order.npos; };
    return text.size() > 1 && (isPartOf(u"012345678910") || isPartOf(u"ABCDEFGHIJ"));
}

/// A word for what stands in each cell.
static TextLayout::CRecognizedText DivideIntoCells(const TextLayout::CRecognizedText& text, int32_t cellWidth) {
    TextLayout::CRecognizedText divided;
    divided.id = text.id;
    divided.room = text.room;
    divided.AddLine(text.lines.front().rect);
    int32_t last = 0;
    for (int32_t i = 0; i < text.GetLength(); ++i) {
        const auto at = static_cast<std::size_t>(i);
        const TextLayout::CRecognizedWord* const word = text.FindWord(i);
        if (word != nullptr && IsLetterOrDigit(text.text[at])) {
            const int32_t middle = MiddleOf(text.chars[at].rect).x;
            if (divided.words.empty() || 2 * (middle - last) > cellWidth) {
                divided.AddWord(text.languages[static_cast<std::size_t>(word->language)]);
                divided.words.back().look = word->look;
            }
            divided.AddChar({&text.text[at], 1}, text.chars[at]);
            last = middle;
        }
    }
    return divided;
}

void JoinLettersInCells(int32_t cellWidth, TextLayout::CRecognizedText& text, VObj::CArray<int32_t>& fonts) {
    if (IsChoice(text.text)) {
        if (fonts.empty()) {  // files tell them apart
            text = DivideIntoCells(text, cellWidth);
        }
        return;
    }
    for (int32_t i = text.GetLength() - 2; i > 0; --i) {
        const auto at = static_cast<std::size_t>(i);
        const int32_t distance = MiddleOf(text.chars[at + 1].rect).x - MiddleOf(text.chars[at - 1].rect).x;
        if (text.text[at] == u' ' && distance * 2 <= 3 * cellWidth) {
            EraseLetter(i, text);
            if (!fonts.empty()) {
                fonts.erase(fonts.begin() + i);
            }
        }
    }
}

}  // namespace Recognition
