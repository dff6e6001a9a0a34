#pragma once

#include "Recognition/Report.h"
#include "Recognition/SessionPage.h"

namespace Recognition {

/// Reads places of the straight page, where layout analysis cannot tell what stands there or how.
class CPlaceReader {
public:
    CPlaceReader(CPage& readPage, const Recognizer::CRecognizerParams& parameters, CReport& callReport)
        : page(readPage),
          params(parameters),
          report(callReport),
          straight(page.GetStraight(parameters)),
          paramsId(page.GetRecognizer().GetParamsId(parameters)) {}

    TextLayout::CRecognizedText Read(const VObj::CArray<VObj::CRect>& lines) const;
    /// Whether there is a word whose letters are all sure.
    bool HasSureWord(const VObj::CArray<VObj::CRect>& lines) const;
    /// How many letters and digits can be read in a line; 0 when that is not sure.
    int32_t CountSureLetters(const VObj::CRect& line) const;
    /// Whether most of what is read at some places are digits.
    bool AreNumbers(const VObj::CArray<VObj::CRect>& places) const;
    /// How sure reading is of the letters of a place, after some quarters clockwise.
    double MeasureReading(const VObj::CRect& place, int32_t quarters) const;
    /// Whether a sign that stands alone is surely none.
    bool IsNoLetter(const VObj::CRect& sign) const;
    /// Whether it is a column of square letters.
    bool IsReadDownwards(const VObj::CRect& place) const;
    /// How many quarters clockwise set a text upright that may lie on one of its sides.
    int32_t FindQuarters(const VObj::CRect& place) const;
    /// The same for one that doesn't stand upright; 0 when it can't be read from either side.
    int32_t FindQuartersOfLying(const VObj::CRect& place) const;
    /// Whether the shapes of all languages' letters tell the words, from left to right.
    bool CanSeeWords() const;
    bool MayRunToLeft() const;

private:
    CPage& page;
    const Recognizer::CRecognizerParams& params;
    CReport& report;
    const CStraightPage& straight;
    const uint32_t paramsId;

    TextLayout::CRecognizedText ReadPixels(PIX* pixels, const VObj::CArray<VObj::CRect>& lines) const;
    /// What stands at a place after some quarters clockwise.
    TextLayout::CRecognizedText ReadTurned(const VObj::CRect& place, int32_t quarters) const;
    VObj::CArray<int32_t> GetScripts() const;
};

}  // namespace Recognition
