#pragma once

#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/StraightPage.h"

#include <Ocr/IRecognizerSession.h>

namespace Recognition {

/// Tells by the lines of a text which way up its page lies, however worn its letters are: they stand close beside each
/// other, and are read more surely than upside down.
class CPageSides {
public:
    /// The page is one that may lie on its side. It and the session must outlive this object.
    CPageSides(const CStraightPage& lyingPage, Ocr::IRecognizerSession& recognizerSession);

    /// Whether more letters make words from left to right than upwards or downwards.
    bool AreLinesLevel() const { return levelLetters >= uprightLetters; }
    /// How many quarters clockwise set it upright. Nothing when no line can be read.
    VObj::COptional<int32_t> FindQuarters(const VObj::CArray<Kavari::CRecognitionLanguage>& languages) const;

private:
    const CStraightPage& page;
    Ocr::IRecognizerSession& session;
    VObj::CArray<VObj::CRect> letters;
    int32_t levelLetters = 0;
    int32_t uprightLetters = 0;

    VObj::CArray<VObj::CRect> FindLongestLines(bool areLevel) const;
    double Rate(const VObj::CArray<VObj::CRect>& lines, int32_t quarters, uint32_t paramsId) const;
};

}  // namespace Recognition
