#pragma once

#include "Recognition/Page/Leaders.h"
#include "Recognition/Texts/LetterForms.h"
#include "Recognition/Texts/TickBoxes.h"

#include <Recognizer/Params.h>
#include <TextLayout/RecognizedText.h>

#include <tesseract/resultiterator.h>

#include <span>

namespace Recognition {

/// Changes the place of everything in a text.
template <class Function>
void MapRects(TextLayout::CRecognizedText& text, Function&& map) {
    for (TextLayout::CRecognizedChar& character : text.chars) {
        if (!character.rect.IsEmpty()) {
            character.rect = map(character.rect);
        }
    }
    for (TextLayout::CRecognizedLine& line : text.lines) {
        line.rect = map(line.rect);
    }
}

/// The languages that an engine reads, by their models.
using CModelLanguages = VObj::CMap<VObj::CString, VObj::CUnicodeString>;

/// What stands in texts and is none: an engine has the page without it, and it comes back into the text.
struct CSigns {
    VObj::CArray<CLeader> leaders;
    VObj::CArray<CTickBox> boxes;
};

/// Takes what an engine has read over into texts.
class CTextReader {
public:
    /// Of the pixels that the engine had, the black ones tell where the letters are.
    CTextReader(const Recognizer::CRecognizerParams& parameters, const CModelLanguages& languagesByModel, PIX* binary,
                const CSigns& signsOfPage);

    /// Adds the block that the iterator stands on, which is left at the next one or at the end.
    void AddBlock(tesseract::ResultIterator& place, TextLayout::CRecognizedText& text) const;
    /// To a text in which the engine found nothing.
    void AddDash(TextLayout::CRecognizedText& text) const;

private:
    struct CLetter;

    const Recognizer::CRecognizerParams& params;
    const CModelLanguages& languages;
    PIX* const ink;
    const CSigns& signs;
    /// From where on another reading of a letter makes it doubtful.
    const float doubtLevel;

    void AddWord(const tesseract::ResultIterator& place, float blank, TextLayout::CRecognizedText& text) const;
    void AddLetters(std::span<CLetter> letters, TextLayout::CRecognizedText& text) const;
    void AddLeader(const tesseract::ResultIterator& place, TextLayout::CRecognizedText& text) const;
    VObj::CArray<CLetter> ReadLetters(const tesseract::ResultIterator& place) const;
    static void DropLineInGap(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes);
    static void JoinPercentSign(const VObj::CArray<CLetter>& letters, VObj::CArray<VObj::CRect>& shapes);
    void JoinUmlauts(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes) const;
    void AddLostInitial(const CLetter& initial, const TextLayout::CRecognizedText& text,
                        VObj::CArray<VObj::CRect>& shapes) const;
    static void JoinDoubles(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes,
                            float smallLetterHeight);
    static void AddLostMarks(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes);
    static bool PlaceLetters(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes);
    static bool IsBlankLost(const VObj::CArray<CLetter>& letters, std::size_t next, float blank, bool isKnown);
    void Restore(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes,
                 const tesseract::ResultIterator& place, bool arePlaced) const;
    static void RestoreMinus(VObj::CArray<CLetter>& letters, const VObj::CArray<VObj::CRect>& shapes);
    void RestoreBoxes(VObj::CArray<CLetter>& letters) const;
    void RestoreFives(VObj::CArray<CLetter>& letters) const;
    void RestoreForms(VObj::CArray<CLetter>& letters, float smallLetterHeight, EAlone alone) const;
    static void RestoreDots(VObj::CArray<CLetter>& letters, float smallLetterHeight);
    bool IsInAlphabets(char16_t letter) const;
    void RestoreAccents(VObj::CArray<CLetter>& letters, float smallLetterHeight) const;
    static void RestoreFigures(VObj::CArray<CLetter>& letters);
    static void RestoreZeros(VObj::CArray<CLetter>& letters);
    static void RestoreDashes(VObj::CArray<CLetter>& letters);
    static bool IsInDoubt(const CLetter& letter, VObj::CUnicodeStringView reading, uint8_t leastDoubt);
    static void RestoreStems(VObj::CArray<CLetter>& letters, int32_t baseline);
    VObj::CUnicodeString InWantedCase(VObj::CUnicodeString letter) const;
};

}  // namespace Recognition
