#pragma once

#include "PdfReader/Protocol.h"

#include <qpdf/QPDFPageObjectHelper.hh>

#include <VObj/Base/Values.h>

#include <map>
#include <set>
#include <string>

namespace PdfService {

/// Fonts of icons give each some code and, at best, a name, as "facebook" or "Telefon". The page reader takes them for
/// the letters of these codes.

/// By the names of a page's fonts, the codes whose glyphs are called otherwise than the characters of these codes.
using CIcons = std::map<std::string, std::set<char32_t>>;
CIcons FindIcons(QPDFPageObjectHelper page);

/// Gives these codes of their own, from here on, and so signs with private codes, but for fonts that write words with
/// them.
constexpr char32_t FirstIcon = 0x100000;
void MarkIcons(const CIcons& icons, const VObj::CArray<PdfReader::CFont>& fonts,
               VObj::CArray<PdfReader::CLetter>& letters);

}  // namespace PdfService
