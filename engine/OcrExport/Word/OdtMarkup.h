#pragma once

#include "OcrExport/Word/WordWriter.h"

/// How ODT files say what things look like. Properties begin with a blank.
namespace OcrExport {

inline constexpr std::string_view OdfNamespaces =
    " xmlns:office='urn:oasis:names:tc:opendocument:xmlns:office:1.0' "
    "xmlns:style='urn:oasis:names:tc:opendocument:xmlns:style:1.0' "
    "xmlns:text='urn:oasis:names:tc:opendocument:xmlns:text:1.0' "
    "xmlns:table='urn:oasis:names:tc:opendocument:xmlns:table:1.0' "
    "xmlns:draw='urn:oasis:names:tc:opendocument:xmlns:drawing:1.0' "
    "xmlns:fo='urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0' "
    "xmlns:svg='urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0' "
    "xmlns:meta='urn:oasis:names:tc:opendocument:xmlns:meta:1.0' xmlns:dc='http://purl.org/dc/elements/1.1/' "
    "xmlns:xlink='http://www.w3.org/1999/xlink' "
    "xmlns:loext='urn:org:documentfoundation:names:experimental:office:xmlns:loext:1.0' office:version='1.2'";

/// Blanks that follow each other are elements, and so are line ends and tabs.
std::string MakeOdtText(VObj::CUnicodeStringView text);

std::string MakeStroke(const CStroke& stroke);
std::string MakeGround(Kavari::CBlockColor color);
/// Nothing without a frame.
std::string MakeFrameLines(const VObj::COptional<CFrame>& frame);

std::string MakeTextProperties(const TextLayout::CCharParams& params);
std::string MakeParagraphProperties(const CParagraphLooks& looks, bool isRightToLeft);

}  // namespace OcrExport
