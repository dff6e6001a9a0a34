#pragma once

#include "PdfReader/Protocol.h"

#include <VObj/Base/Values.h>

namespace PdfService {

/// Formulas that were written with the font "Symbol" have private codes for its signs and Greek letters. The euro signs
/// of TeX are the "e" of a font of their own, and its discs, boxes and ticks are letters of others. So are the hands,
/// ticks and bullets of "Dingbats" and of word processors.
void NameSymbols(const VObj::CArray<PdfReader::CFont>& fonts, VObj::CArray<PdfReader::CLetter>& letters);

}  // namespace PdfService
