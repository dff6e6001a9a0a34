#pragma once

#include "Pdf/FontTables.h"
#include "Pdf/PageContent.h"

namespace PdfService {

/// TeX's programs may store each letter as a small picture, named after its place in the font: "a101" is an "e". The
/// places of ligatures, quotation marks and letters with accents are those of one of TeX's two encodings.
class CNumberedGlyphs {
public:
    /// Of all fonts that a page uses.
    explicit CNumberedGlyphs(const std::vector<QPDFObjectHandle>& fonts);

    /// What its codes stand for that aren't those of plain text; nothing for other fonts.
    CCodeTable Name(QPDFObjectHandle font) const;

private:
    bool isEuropean = false;  ///< The newer encoding, with letters of its own for those with accents.
};

bool HasNumberedGlyphs(QPDFObjectHandle font);

/// These fonts have no names that tell their style, but TeX's own letters are as wide in no other one.
CTextLook FindNumberedLook(QPDFObjectHandle font);

}  // namespace PdfService
