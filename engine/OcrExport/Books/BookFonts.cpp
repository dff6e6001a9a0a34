#include "OcrExport/Books/BookFonts.h"

#include "OcrExport/Books/HtmlMarkup.h"
#include "OcrExport/Files/Markup.h"

#include <unicode/utf16.h>

namespace OcrExport {

void CBookFonts::Add(const CParagraph& paragraph) {
    if (factory == nullptr) {
        return;
    }
    for (const CRun& run : paragraph.runs) {
        std::set<char32_t>& known = characters[{run.params.fontName, {run.params.isBold, run.params.isItalic}}];
        for (std::size_t i = 0; i < run.text.size();) {
            char32_t character = 0;
            U16_NEXT(run.text.data(), i, run.text.size(), character);
            known.insert(character);
        }
        if (run.note != nullptr) {
            std::ranges::for_each(run.note->paragraphs, [&](const CParagraph& own) { Add(own); });
        }
    }
}

std::string CBookFonts::Write(CEpubPackage& book, Export::IExporterCallback& callback) const {
    using Export::EExportEvent;
    std::string sheet;
    int32_t count = 0;
    for (const auto& [key, shown] : characters) {
        const auto& [name, style] = key;
        const auto font = factory->FindFont(name, style);
        if (font == nullptr || font->GetEmbedding() == Fonts::EEmbedding::Forbidden) {
            callback.OnEvent(font == nullptr ? EExportEvent::FontNotFound : EExportEvent::FontNotEmbeddable, name);
            continue;
        }
        const std::string bytes = font->TakeTextPart(shown);
        const bool hasCurves = bytes.starts_with("OTTO");
        const std::string file = Markup("font", ++count, hasCurves ? ".otf" : ".ttf");
        book.AddFile(file, "application/vnd.ms-opentype", bytes);
        sheet += Markup("@font-face {font-family:", MakeCssText(name), ";src:url(", file, ")",
                        style.isBold ? ";font-weight:bold" : "", style.isItalic ? ";font-style:italic" : "", "}\n");
    }
    return sheet;
}

}  // namespace OcrExport
