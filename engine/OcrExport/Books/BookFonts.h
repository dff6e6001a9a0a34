#pragma once

#include "OcrExport/Books/EpubPackage.h"
#include "OcrExport/Page/PageModel.h"

#include <Export/IExporter.h>
#include <Fonts/IFontServices.h>

#include <map>
#include <set>

namespace OcrExport {

/// The fonts that a book brings along, cut down to the characters that it shows.
class CBookFonts {
public:
    /// The factory may be null: then there are none.
    explicit CBookFonts(Fonts::IFontFactory* fontFactory) : factory(fontFactory) {}

    void Add(const CParagraph& paragraph);
    /// Puts them into the book; answers the lines of its style sheet that name them.
    std::string Write(CEpubPackage& book, Export::IExporterCallback& callback) const;

private:
    Fonts::IFontFactory* const factory;
    /// By their names.
    std::map<std::pair<VObj::CUnicodeString, Fonts::CFontStyle>, std::set<char32_t>> characters;
};

}  // namespace OcrExport
