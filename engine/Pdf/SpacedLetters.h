#pragma once

#include "PdfReader/Protocol.h"

#include <VObj/Base/Values.h>

#include <qpdf/QPDFPageObjectHelper.hh>

#include <map>
#include <string>

namespace PdfService {

/// How wide the letters of a page's fonts are, by the fonts' names; in thousandths of their size.
using CLetterWidths = std::map<std::string, std::map<char32_t, double>>;

CLetterWidths ReadLetterWidths(QPDFPageObjectHelper page);

/// Makes words of letters that a designer has set apart, as in titles: otherwise each would be a word. The page reader
/// counts the room behind a letter as a part of it; here it stands between them.
void JoinSpacedLetters(const CLetterWidths& widths, const VObj::CArray<PdfReader::CFont>& fonts,
                       VObj::CArray<PdfReader::CLetter>& letters);

}  // namespace PdfService
