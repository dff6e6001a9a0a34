#pragma once

#include "PdfReader/Protocol.h"

#include <VObj/Base/Values.h>

namespace PdfService {

/// Makes words of letters that a designer has set apart, as in titles: otherwise each would be a word.
void JoinSpacedLetters(const VObj::CArray<PdfReader::CFont>& fonts, VObj::CArray<PdfReader::CLetter>& letters);

}  // namespace PdfService
