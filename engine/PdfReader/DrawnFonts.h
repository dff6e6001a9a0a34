#pragma once

#include <poppler-page.h>

#include <map>
#include <string>
#include <vector>

namespace PdfReader {

/// The fonts of a page whose letters are drawings, as browsers write most of the newer ones. Nothing says how large
/// such letters are. The library takes their size to be twice the width of a blank, which is often half of what it is.
class CDrawnFonts {
public:
    explicit CDrawnFonts(const std::vector<poppler::text_box>& words);

    struct CFont {
        /// How much larger it is than the library says.
        double scale = 1;
        /// One whose letters are as wide; empty for letters of other scripts.
        std::string name;
    };
    /// Null for a word in any other font.
    const CFont* Find(const poppler::text_box& word) const;

private:
    /// By the size that the library says.
    std::map<double, CFont> fonts;
};

}  // namespace PdfReader
