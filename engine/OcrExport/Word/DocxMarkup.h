#pragma once

#include "OcrExport/Word/WordWriter.h"

/// How DOCX files say what things look like.
namespace OcrExport {

inline constexpr std::string_view WordNamespaces =
    " xmlns:w='http://schemas.openxmlformats.org/wordprocessingml/2006/main' "
    "xmlns:r='http://schemas.openxmlformats.org/officeDocument/2006/relationships' "
    "xmlns:wp='http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing' "
    "xmlns:a='http://schemas.openxmlformats.org/drawingml/2006/main' "
    "xmlns:pic='http://schemas.openxmlformats.org/drawingml/2006/picture' "
    "xmlns:v='urn:schemas-microsoft-com:vml' "
    "xmlns:mc='http://schemas.openxmlformats.org/markup-compatibility/2006' "
    "xmlns:w15='http://schemas.microsoft.com/office/word/2012/wordml'>";
inline constexpr std::string_view WordType = "application/vnd.openxmlformats-officedocument.wordprocessingml.";

std::string MakeFrame(const VObj::CRect& place);
std::string MakeStroke(std::string_view side, const CStroke& stroke, int32_t distance = 0);
/// Nothing without a frame.
std::string MakeFrameLines(const VObj::COptional<CFrame>& frame, std::string_view element,
                           std::string_view attributes = {});
std::string MakeShade(Kavari::CBlockColor ground);

std::string MakeAlignment(const CParagraphLooks& looks);
std::string MakeTabs(const VObj::CArray<CTabStop>& tabs);
/// Above a paragraph and below it, between its lines and beside them.
std::string MakeRoom(const CParagraphLooks& looks);

/// One font for all scripts.
std::string MakeFontNames(VObj::CUnicodeStringView name);
/// What programs that lack a font are told of it.
std::string MakeFontEntry(VObj::CUnicodeStringView name);
/// Without what the paragraph's style says already. The order of the elements is fixed.
std::string MakeRunProperties(const TextLayout::CCharParams& params, bool isRightToLeft, std::string_view language = {},
                              const TextLayout::CCharParams& style = {});
/// For the programs' dictionaries.
std::string MakeLanguage(const VObj::COptional<CLocale>& locale);
/// Line ends, tabs and hyphens that are only seen at a line's end are elements.
std::string MakeRunText(VObj::CUnicodeStringView text, std::string_view element = "w:t");

/// With the widths of its columns.
std::string MakeTableProperties(const CTableLooks& looks, int32_t leftMargin);
/// A cell that spans rows is written once in each of them; all but the first say that they continue it.
struct CCellPart {
    bool isFirst = true;
    bool isLast = true;
};
std::string MakeCellProperties(const CTableCell& cell, const CTableLooks& looks, int32_t width, int32_t columnCount,
                               const CCellPart& part);

}  // namespace OcrExport
