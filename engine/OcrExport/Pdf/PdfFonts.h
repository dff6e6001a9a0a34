#pragma once

#include "OcrExport/Pdf/PdfObjects.h"
#include "OcrExport/Pdf/PdfPage.h"

#include <Export/IExporter.h>

#include <map>
#include <set>

namespace OcrExport {

/// The part of a font that a file needs. The codes of a text are the numbers of its glyphs, so pages can be written
/// before all of them are known.
class CPdfFont {
public:
    CPdfFont(VObj::CPtr<Fonts::IFont> source, int32_t objectId) : font(std::move(source)), id(objectId) {}

    int32_t GetId() const { return id; }
    Fonts::IFont& GetFont() const { return *font; }

    struct CShown {
        /// An array for the operator "TJ".
        std::string codes;
        /// In thousandths of the size.
        double width = 0;
    };
    /// Text of one direction. The font must have all characters: what it lacks would look alike and be read alike.
    CShown Show(VObj::CUnicodeStringView text);
    /// To be called once, after all texts. The first part of PDF/A wants a list of the glyphs.
    void Write(CPdfObjects& objects, bool listsGlyphs) const;

private:
    const VObj::CPtr<Fonts::IFont> font;
    const int32_t id;
    /// What each glyph is read as.
    std::map<uint32_t, VObj::CUnicodeString> texts;

    void WriteDescendant(CPdfObjects& objects, int32_t descendant, bool listsGlyphs) const;
};

/// The fonts of a file.
class CPdfFonts {
public:
    /// All of them outlive the fonts.
    CPdfFonts(CPdfObjects& fileObjects, Fonts::IFontFactory* fontFactory, const CPdfPageRules& pageRules)
        : objects(fileObjects), factory(fontFactory), rules(pageRules) {}

    /// Operators that draw the texts of a page, and the fonts for its resources.
    struct CPageTexts {
        std::string operators;
        std::string resources;
    };
    CPageTexts Draw(const CPdfPage& page, Export::IExporterCallback& callback);
    void Write(bool listsGlyphs) const;
    /// Forgets the fonts whose objects came after so many others.
    void ReturnTo(std::size_t objectCount);

private:
    CPdfObjects& objects;
    Fonts::IFontFactory* const factory;
    const CPdfPageRules& rules;
    /// By what was asked for; several may lead to one font. Null for what no font has.
    std::map<std::tuple<VObj::CUnicodeString, Fonts::CFontStyle>, CPdfFont*> byName;
    /// Those that were told to be missing, and to lack characters that no other font has, either.
    std::set<VObj::CUnicodeString> missing;
    std::set<VObj::CUnicodeString> lacking;
    std::map<std::tuple<char32_t, Fonts::CFontStyle>, CPdfFont*> byCharacter;
    std::map<std::string, std::unique_ptr<CPdfFont>> fonts;

    /// From left to right.
    struct CPiece {
        CPdfFont* font;
        CPdfFont::CShown shown;
    };
    CPdfFont* Find(const CPdfPage::CText& text, Export::IExporterCallback& callback);
    CPdfFont* FindFor(char32_t character, Fonts::CFontStyle style, Export::IExporterCallback& callback);
    CPdfFont* Keep(const VObj::CPtr<Fonts::IFont>& font, Export::IExporterCallback& callback);
    VObj::CArray<CPiece> MakePieces(const CPdfPage::CText& text, Export::IExporterCallback& callback);
    std::string Draw(const CPdfPage::CText& text, std::map<int32_t, int32_t>& used,
                     Export::IExporterCallback& callback);
};

/// Raises ERR_EXPORT_NO_FONTS when texts could not be drawn. The factory may be null.
void CheckFonts(Fonts::IFontFactory* factory);

/// What the codes of a font stand for: rows such as "<0001> <0041>" of a kind, "bfchar" or "bfrange".
std::string MakeToUnicode(const VObj::CArray<std::string>& rows, const std::string& kind);

}  // namespace OcrExport
