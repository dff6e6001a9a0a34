#pragma once

#include <Recognizer/Params.h>

/// What tells whether two readings are of the same text.
namespace Recognition {

/// Whether most letters are those of one of the languages.
bool IsWrittenIn(VObj::CUnicodeStringView text, const VObj::CArray<Kavari::CRecognitionLanguage>& languages);

/// How many letters two texts have in common, of those of the longer one. Blanks don't count, nor do points, of
/// which those that lead to page numbers come and go.
double GetCommonShare(VObj::CUnicodeString first, VObj::CUnicodeString second);

}  // namespace Recognition
