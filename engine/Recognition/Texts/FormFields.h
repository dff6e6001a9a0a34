#pragma once

#include "Recognition/Page/Pix.h"

#include <Recognizer/Params.h>
#include <TextLayout/RecognizedText.h>

namespace Recognition {

/// The text of one field of a form, for reading: without the lines that are drawn for whoever fills it in. Letters that
/// have a cell each stand as close as in a word.
class CFormField {
public:
    /// The pixels are upright, grey letters on white. The cells are counted with those that are empty; -1 when their
    /// number is not known.
    CFormField(PIX* field, Recognizer::TRecognizerFieldMarking marking, int32_t cellsCount);

    PIX* Get() const { return text.get(); }
    /// Where a letter of the text stands in the field.
    VObj::CRect ToField(const VObj::CRect& letter) const;

private:
    /// A part of the text that was moved.
    struct CPiece {
        /// Where it begins in the text.
        int32_t begin = 0;
        /// How far to the right it stands in the field.
        int32_t shift = 0;
    };
    CPix text;
    VObj::CArray<CPiece> pieces;

    void MoveTogether(int32_t cellsCount);
};

/// Makes words of letters that have a cell each: only a free cell is a blank. Numbers or letters in their order stay
/// apart, as somebody chooses one of them. The fonts are those of a file's text, or none.
void JoinLettersInCells(int32_t cellWidth, TextLayout::CRecognizedText& text, VObj::CArray<int32_t>& fonts);

}  // namespace Recognition
