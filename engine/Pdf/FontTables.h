#pragma once

#include <qpdf/QPDFPageObjectHelper.hh>

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

/// What fonts tell of the codes of their texts.
namespace PdfService {

/// What each stands for, in UTF-16, first byte first.
using CCodeTable = std::map<int64_t, std::string>;

std::string ToUtf16(std::u16string_view letters);

constexpr std::size_t LongestTable = 1'000'000;
constexpr int64_t LastSimpleCode = 0xFF;  ///< Of fonts that aren't composite.

/// Those of a page, with those of the forms that it shows.
std::vector<QPDFObjectHandle> FindFonts(QPDFPageObjectHelper page);

bool IsComposite(QPDFObjectHandle font);

/// From a font's "/ToUnicode"; nothing for one that is damaged or written in some rare way.
std::optional<CCodeTable> ReadTable(QPDFObjectHandle stream);

/// How wide the glyphs are whose widths a font lists one by one, in thousandths of its size.
std::map<int64_t, double> ReadWidths(QPDFObjectHandle font);

}  // namespace PdfService
