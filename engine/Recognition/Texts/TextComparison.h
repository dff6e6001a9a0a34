#pragma once

#include <Recognizer/Params.h>
#include <TextLayout/RecognizedText.h>

/// What tells whether two readings are of the same text.
namespace Recognition {

/// Whether most letters are those of one of the languages.
bool IsWrittenIn(VObj::CUnicodeStringView text, const VObj::CArray<Kavari::CRecognitionLanguage>& languages);

/// How sure the recogniser is of the letters, from 0 to 100.
double GetConfidence(const TextLayout::CRecognizedText& text);
/// Of what is no text, or stands otherwise, it is less sure.
constexpr double LegibleConfidence = 75;

inline bool IsLetterOrDigit(char16_t unit) {
    return unit >= 0x80 || ((unit | 0x20) >= u'a' && (unit | 0x20) <= u'z') || (unit >= u'0' && unit <= u'9');
}

/// How many letters and digits those words have whose letters are all sure.
VObj::CArray<int32_t> GetSureWords(const TextLayout::CRecognizedText& text);

/// How many letters two texts have in common, of those of the longer one. Blanks don't count, nor do points, of
/// which those that lead to page numbers come and go.
double GetCommonShare(VObj::CUnicodeString first, VObj::CUnicodeString second);

}  // namespace Recognition
