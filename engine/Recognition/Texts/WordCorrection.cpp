#include "Recognition/Texts/WordCorrection.h"

#include "Recognition/Texts/Figures.h"
#include "Recognition/Texts/LetterPlaces.h"
#include "Recognition/Texts/WordLetters.h"
#include "Recognition/Texts/WordSigns.h"

namespace Recognition {

/// Each step is a list of rules, which mend one thing each and leave all other words alone.
void CorrectWord(CReadWord& word, const VObj::CArray<CTickBox>& boxes) {
    PlaceLetters(word);         // first, as the others ask where the letters stand
    RestoreSigns(word, boxes);  // before somebody looks for letters in them
    RestoreLetters(word);
    RestoreFigures(word);  // last, as the letters beside them tell which they are
}

}  // namespace Recognition
