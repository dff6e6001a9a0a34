#pragma once

#include "Recognition/Page/Leaders.h"
#include "Recognition/Texts/Bullets.h"
#include "Recognition/Texts/Initials.h"
#include "Recognition/Texts/MisreadWords.h"
#include "Recognition/Texts/ReadWord.h"
#include "Recognition/Texts/ShiftedMarks.h"
#include "Recognition/Texts/TickBoxes.h"
#include "Recognition/Texts/WordGaps.h"

#include <Recognizer/Params.h>
#include <tesseract/resultiterator.h>

#include <span>

namespace Recognition {

/// The languages that an engine reads, by their models.
using CModelLanguages = VObj::CMap<VObj::CString, VObj::CUnicodeString>;

/// What stands in texts and is none: an engine has the page without it, and it comes back into the text.
struct CSigns {
    VObj::CArray<CLeader> leaders;
    VObj::CArray<CTickBox> boxes;
    /// Lines to write on.
    VObj::CArray<VObj::CRect> blanks;
    VObj::CArray<CShiftedMark> marks;
    VObj::CArray<CInitial> initials;
    VObj::CArray<CSeenBullet> bullets;
    VObj::CArray<VObj::CRect> pictures;
    /// Boxes around the letters of answers, which are read with their lines.
    VObj::CArray<CTickBox> frames;
    VObj::CArray<CReadLetter> arrows;
};

/// A place in what an engine has read. Its own iterator finds out in which direction each word runs, and goes through
/// all from the start for that; where none can run to the left, words just follow each other.
class CReadPlace final : public tesseract::ResultIterator {
public:
    CReadPlace(const tesseract::ResultIterator& start, bool canRunToLeft)
        : ResultIterator(start), mayRunToLeft(canRunToLeft) {}

    bool Next(tesseract::PageIteratorLevel level) override {
        return mayRunToLeft ? ResultIterator::Next(level) : LTRResultIterator::Next(level);
    }
    bool IsAtBeginningOf(tesseract::PageIteratorLevel level) const override {
        return mayRunToLeft ? ResultIterator::IsAtBeginningOf(level) : LTRResultIterator::IsAtBeginningOf(level);
    }
    bool IsAtFinalElement(tesseract::PageIteratorLevel level, tesseract::PageIteratorLevel element) const override {
        return mayRunToLeft ? ResultIterator::IsAtFinalElement(level, element)
                            : LTRResultIterator::IsAtFinalElement(level, element);
    }
    char* GetUTF8Text(tesseract::PageIteratorLevel level) const override {
        return mayRunToLeft ? ResultIterator::GetUTF8Text(level) : LTRResultIterator::GetUTF8Text(level);
    }

private:
    bool mayRunToLeft;
};

/// Takes what an engine has read over into texts.
class CTextReader {
public:
    /// The black pixels that the engine had tell where the letters are.
    CTextReader(const Recognizer::CRecognizerParams& parameters, const CModelLanguages& languagesByModel, PIX* binary,
                const CSigns& signsOfPage, CDictionary knownWords, bool areMarksWide, bool areLinesUpright);

    /// Adds the block that the iterator stands on, which is left at the next one or at the end.
    void AddBlock(CReadPlace& place, TextLayout::CRecognizedText& text) const;
    /// To a text in which the engine found nothing.
    bool AddLoneSign(TextLayout::CRecognizedText& text) const;
    /// Pictures below each other, to a text that has nothing else.
    void AddPictures(const VObj::CArray<VObj::CRect>& pictures, TextLayout::CRecognizedText& text) const;
    /// Stars in a row of their own, as between the parts of a novel, are taken for several letters each.
    void TellStars(TextLayout::CRecognizedText& text) const;

private:
    const Recognizer::CRecognizerParams& params;
    const CModelLanguages& languages;
    PIX* const ink;
    const CSigns& signs;
    const CDictionary dictionary;
    const bool hasWideMarks;
    /// Whether letter stands below letter.
    const bool runsDownwards;
    /// From where on another reading of a letter makes it doubtful.
    const float doubtLevel;

    bool BelongsToLastWord(const CReadWord& word, const CReadPlace& place, const CSpacing& spacing,
                           const TextLayout::CRecognizedText& text) const;
    void AddWord(const CReadPlace& place, const CSpacing& spacing, TextLayout::CRecognizedText& text) const;
    void AddLetters(std::span<CReadLetter> letters, TextLayout::CRecognizedText& text) const;
    void AddSeenWord(VObj::CArray<CReadLetter> letters, const CReadPlace& place,
                     TextLayout::CRecognizedText& text) const;
    void AddMarkBefore(const CReadPlace& place, TextLayout::CRecognizedText& text) const;
    void AddBulletBetween(int32_t begin, int32_t end, const CReadPlace& place, TextLayout::CRecognizedText& text) const;
    void AddInitial(const CReadPlace& place, CReadWord& word, TextLayout::CRecognizedText& text) const;
    void AddLeader(const CReadPlace& place, TextLayout::CRecognizedText& text) const;
    void AddPicturesBetween(int32_t begin, int32_t end, const CReadPlace& place,
                            TextLayout::CRecognizedText& text) const;
    void AddBlankBetween(int32_t begin, int32_t end, const CReadPlace& place, TextLayout::CRecognizedText& text) const;
    void AddArrowsBetween(int32_t begin, int32_t end, const CReadPlace& place, TextLayout::CRecognizedText& text) const;
    void AddLostBoxes(int32_t begin, int32_t end, const CReadPlace& place, TextLayout::CRecognizedText& text) const;
    void AddBlank(const VObj::CRect& blank, const CReadPlace& place, TextLayout::CRecognizedText& text) const;
    CReadWord ReadWord(const CReadPlace& place) const;
    const VObj::CUnicodeString& GetLanguage(const CReadPlace& place) const;
    VObj::CArray<CReadLetter> ReadLetters(const CReadPlace& place) const;
    VObj::CUnicodeString InWantedCase(VObj::CUnicodeString letters) const;
};

}  // namespace Recognition
