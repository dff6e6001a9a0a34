#include "OcrExport/Pdf/PdfFonts.h"

#include "FontSupport/FontFaces.h"

#include <VObj/Errors/ExportErrors.h>

#include <unicode/ubidi.h>
#include <unicode/utf16.h>

namespace OcrExport {

namespace {

using Export::EExportEvent;
using Fonts::CFontStyle;

constexpr VObj::CUnicodeStringView Kashida = u"\u0640";

/// An Arabic word with as many strokes before its last letter as fit into the width; all others stay as they are.
VObj::CUnicodeString Stretch(Fonts::IFont& font, VObj::CUnicodeStringView word, double width) {
    const auto isArabic = [](char16_t unit) { return unit >= u'\u0620' && unit <= u'\u064A'; };
    // What comes after one of these doesn't join it.
    constexpr VObj::CUnicodeStringView ends =
        u"\u0622\u0623\u0624\u0625\u0627\u0629\u062F\u0630\u0631\u0632\u0648\u0649";
    VObj::CUnicodeString stretched(word);
    std::size_t place = word.size();
    for (std::size_t i = 1; i < word.size(); ++i) {
        if (isArabic(word[i - 1]) && isArabic(word[i]) && ends.find(word[i - 1]) == ends.npos) {
            place = i;
        }
    }
    const auto measure = [&](VObj::CUnicodeStringView text) {
        double sum = 0;
        std::ranges::for_each(font.Shape(text), [&](const Fonts::CGlyph& glyph) { sum += glyph.advance; });
        return sum;
    };
    constexpr int most = 10;
    for (int i = 0; i < most && place < word.size() && font.HasCharacter(Kashida[0]); ++i) {
        VObj::CUnicodeString longer = stretched;
        longer.insert(place, Kashida);
        if (measure(longer) > width) {
            break;
        }
        stretched = std::move(longer);
    }
    return stretched;
}

/// Parts of one direction, from left to right.
VObj::CArray<VObj::CUnicodeStringView> SplitByDirection(VObj::CUnicodeStringView text) {
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), &ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(order.get(), text.data(), static_cast<int32_t>(text.size()), UBIDI_DEFAULT_LTR, nullptr, &error);
    VObj::CArray<VObj::CUnicodeStringView> parts;
    const int32_t count = ubidi_countRuns(order.get(), &error);
    for (int32_t i = 0; U_SUCCESS(error) != 0 && i < count; ++i) {
        int32_t start = 0;
        int32_t length = 0;
        ubidi_getVisualRun(order.get(), i, &start, &length);
        parts.push_back(text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(length)));
    }
    return U_SUCCESS(error) != 0 ? parts : VObj::CArray<VObj::CUnicodeStringView>{text};
}

int64_t Round(double value) {
    return std::llround(value);
}

/// Every program that shows PDF files has it, and it may be allowed where no other is.
constexpr VObj::CUnicodeStringView GetStandardFont(TextLayout::EFace face) {
    return face == TextLayout::EFace::Serif ? u"Times" : face == TextLayout::EFace::Sans ? u"Helvetica" : u"Courier";
}

/// A font that the options don't allow by its own name may be the one that stands in for an allowed name.
bool IsFromFamily(CPdfFont* font, VObj::CUnicodeStringView name) {
    std::string family = VObj::ToUtf8(name);
    std::erase(family, ' ');
    const std::string own = font != nullptr ? font->GetFont().GetPostScriptName() : std::string();
    return !own.empty() && own.substr(0, own.find('-')) == family;
}

}  // namespace

void CheckFonts(Fonts::IFontFactory* factory) {
    if (factory == nullptr || (factory->FindFont(Fonts::GetUsualFont(TextLayout::EFace::Serif), {}) == nullptr &&
                               factory->FindFontFor(U'a', {}) == nullptr)) {
        VObj::GenerateCheck(VObj::ERR_EXPORT_NO_FONTS, u"fonts-liberation2");
    }
}

/// A section has 100 rows at most.
std::string MakeToUnicode(const VObj::CArray<std::string>& rows, const std::string& kind) {
    constexpr std::size_t most = 100;
    std::string table =
        "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
        "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
        "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
        "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    for (std::size_t i = 0; i < rows.size(); ++i) {
        table += i % most == 0 ? PdfText(std::min(most, rows.size() - i), " begin", kind, "\n") : "";
        table += rows[i] + "\n" + (i % most == most - 1 || i + 1 == rows.size() ? "end" + kind + "\n" : "");
    }
    return table + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

CPdfFont::CShown CPdfFont::Show(VObj::CUnicodeStringView text) {
    const VObj::CArray<Fonts::CGlyph> glyphs = font->Shape(text);
    std::set<int32_t> places{static_cast<int32_t>(text.size())};
    std::ranges::transform(glyphs, std::inserter(places, places.end()), &Fonts::CGlyph::place);
    CShown shown;
    shown.codes = "<";
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        const Fonts::CGlyph& glyph = glyphs[i];
        // The first glyph of a group has the group's text, the others have none.
        const bool isFirst = i == 0 || glyphs[i - 1].place != glyph.place;
        const auto begin = static_cast<std::size_t>(glyph.place);
        const auto end = static_cast<std::size_t>(*places.upper_bound(glyph.place));
        const VObj::CUnicodeStringView own = text.substr(begin, end - begin);
        // What only stretches a word must not be copied with it.
        texts.try_emplace(glyph.number, isFirst && own != Kashida ? own : VObj::CUnicodeStringView());
        const int64_t before = Round(glyph.x);  // accents stand elsewhere
        const int64_t behind = Round(font->GetWidth(glyph.number) + glyph.x - glyph.advance);
        shown.codes += before != 0 ? PdfText(">", -before, "<") : "";
        shown.codes += PdfHex(glyph.number);
        shown.codes += behind != 0 ? PdfText(">", behind, "<") : "";
        shown.width += glyph.advance;
    }
    shown.codes += ">";
    return shown;
}

void CPdfFont::Write(CPdfObjects& objects, bool listsGlyphs) const {
    VObj::CArray<std::string> rows;
    for (const auto& [glyph, text] : texts) {
        if (!text.empty()) {
            std::string units;
            std::ranges::for_each(text, [&](char16_t unit) { units += PdfHex(uint32_t{unit}); });
            rows.push_back(PdfText("<", PdfHex(glyph), "> <", units, ">"));
        }
    }
    const int32_t descendant = objects.Reserve();
    const int32_t table = objects.PutPacked("", MakeToUnicode(rows, "bfchar"));
    objects.Put(id, PdfText("<</Type/Font/Subtype/Type0/BaseFont", PdfName("KAVARI+" + font->GetPostScriptName()),
                            "/Encoding/Identity-H/DescendantFonts[", descendant, " 0 R]/ToUnicode ", table, " 0 R>>"));
    WriteDescendant(objects, descendant, listsGlyphs);
}

/// A bit for each glyph, the first one always there.
static std::string MakeGlyphList(const std::set<uint32_t>& glyphs) {
    std::string bits(glyphs.empty() ? 1 : *glyphs.rbegin() / 8 + 1, '\0');
    bits[0] = '\x80';
    for (const uint32_t glyph : glyphs) {
        bits[glyph / 8] = static_cast<char>(bits[glyph / 8] | 0x80 >> glyph % 8);
    }
    return bits;
}

void CPdfFont::WriteDescendant(CPdfObjects& objects, int32_t descendant, bool listsGlyphs) const {
    std::set<uint32_t> glyphs;
    std::string widths;
    for (const auto& [glyph, text] : texts) {
        glyphs.insert(glyph);
        widths += PdfText(glyph, "[", Round(font->GetWidth(glyph)), "]");
    }
    const Fonts::CFontPart part = font->TakePart(glyphs);
    const bool isCff = !part.outlines.empty();
    const int32_t file = isCff ? objects.PutPacked("/Subtype/CIDFontType0C", part.outlines)
                               : objects.PutPacked(PdfText("/Length1 ", part.file.size()), part.file);
    const std::string name = PdfName("KAVARI+" + font->GetPostScriptName());
    const Fonts::CFontMetrics metrics = font->GetMetrics();
    const std::string list =
        listsGlyphs ? PdfText("/CIDSet ", objects.PutPacked("", MakeGlyphList(glyphs)), " 0 R") : "";
    const int32_t descriptor = objects.Put(PdfText(
        "<</Type/FontDescriptor/FontName", name, list, "/Flags 4/FontBBox[-1000 -500 2000 1200]/ItalicAngle 0/Ascent ",
        Round(metrics.ascent), "/Descent ", Round(metrics.descent), "/CapHeight ", Round(metrics.capHeight),
        "/StemV 80", isCff ? "/FontFile3 " : "/FontFile2 ", file, " 0 R>>"));
    objects.Put(descendant,
                PdfText("<</Type/Font/Subtype", isCff ? "/CIDFontType0" : "/CIDFontType2/CIDToGIDMap/Identity",
                        "/BaseFont", name, "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/W[",
                        widths, "]/FontDescriptor ", descriptor, " 0 R>>"));
}

CPdfFont* CPdfFonts::Keep(const VObj::CPtr<Fonts::IFont>& font, Export::IExporterCallback& callback) {
    if (font == nullptr) {
        return nullptr;
    }
    const std::string name = font->GetPostScriptName();
    if (font->GetEmbedding() == Fonts::EEmbedding::Forbidden) {
        callback.OnEvent(EExportEvent::FontNotEmbeddable, VObj::FromUtf8(name));
        return nullptr;
    }
    std::unique_ptr<CPdfFont>& kept = fonts[name];
    if (kept == nullptr) {
        kept = std::make_unique<CPdfFont>(font, objects.Reserve());
    }
    return kept.get();
}

CPdfFont* CPdfFonts::Find(const CPdfPage::CText& text, Export::IExporterCallback& callback) {
    const CFontStyle style{text.isBold, text.isItalic};
    const auto [known, isNew] = byName.try_emplace({text.font, style}, nullptr);
    if (isNew) {
        known->second = Keep(factory->FindFont(text.font, style), callback);
        if (known->second == nullptr) {
            const TextLayout::EFace face = Fonts::FindFaceOf(text.font);
            known->second = Keep(factory->FindFont(Fonts::GetUsualFont(face), style), callback);
            if (known->second == nullptr) {
                known->second = Keep(factory->FindFont(GetStandardFont(face), style), callback);
            }
            if (!IsFromFamily(known->second, text.font) && missing.insert(text.font).second) {
                callback.OnEvent(EExportEvent::FontNotFound, text.font);
            }
        }
    }
    return known->second;
}

CPdfFont* CPdfFonts::FindFor(char32_t character, CFontStyle style, Export::IExporterCallback& callback) {
    const auto [known, isNew] = byCharacter.try_emplace({character, style}, nullptr);
    if (isNew) {
        known->second = Keep(factory->FindFontFor(character, style), callback);
    }
    return known->second;
}

/// Characters that the text's own font lacks come from others, letter by letter.
VObj::CArray<CPdfFonts::CPiece> CPdfFonts::MakePieces(const CPdfPage::CText& text,
                                                      Export::IExporterCallback& callback) {
    VObj::CArray<CPiece> pieces;
    CPdfFont* const usual = Find(text, callback);
    const auto add = [&](CPdfFont* font, VObj::CUnicodeStringView part) {
        if (font != nullptr && !part.empty()) {
            pieces.push_back({font, font->Show(part)});
        }
    };
    const bool isStretched = usual != nullptr && text.size > 0 && rules.Has(Kavari::TPdfExportOptions::UseKashidaAlign);
    const VObj::CUnicodeString written =
        isStretched ? Stretch(usual->GetFont(), text.text, 1000 * text.width / text.size) : text.text;
    for (const VObj::CUnicodeStringView part : SplitByDirection(written)) {
        const std::size_t first = pieces.size();
        std::size_t begin = 0;
        CPdfFont* font = nullptr;
        for (std::size_t i = 0; i < part.size();) {
            const std::size_t start = i;
            UChar32 character = 0;
            U16_NEXT(part.data(), i, part.size(), character);
            const auto code = static_cast<char32_t>(character);
            CPdfFont* const own = usual != nullptr && usual->GetFont().HasCharacter(code)
                                      ? usual
                                      : FindFor(code, {text.isBold, text.isItalic}, callback);
            if (own == nullptr && lacking.insert(text.font).second) {
                callback.OnEvent(EExportEvent::FontLacksCharacters, text.font);
            }
            if (own != font) {
                add(font, part.substr(begin, start - begin));
                font = own;
                begin = start;
            }
        }
        add(font, part.substr(begin));
        if (ubidi_getBaseDirection(part.data(), static_cast<int32_t>(part.size())) == UBIDI_RTL) {
            std::reverse(pieces.begin() + static_cast<std::ptrdiff_t>(first), pieces.end());
        }
    }
    return pieces;
}

std::string CPdfFonts::Draw(const CPdfPage::CText& text, std::map<int32_t, int32_t>& used,
                            Export::IExporterCallback& callback) {
    VObj::CArray<CPiece> pieces = MakePieces(text, callback);
    if (pieces.empty()) {
        return {};
    }
    double width = 0;
    std::ranges::for_each(pieces, [&](const CPiece& piece) { width += piece.shown.width; });
    if (pieces.back().font->GetFont().HasCharacter(U' ')) {  // so that words aren't copied as one
        pieces.push_back({pieces.back().font, pieces.back().font->Show(u" ")});
    }
    const double natural = width * text.size / 1000;
    const bool isScaled = !rules.Has(Kavari::TPdfExportOptions::ProhibitUseScaling) && natural > 0 && text.width > 0;
    // What recognition says of single letters is rough, and their ink is narrower than they are.
    constexpr std::size_t fewLetters = 2;
    const bool isShort = text.text.size() <= fewLetters;
    const double scale =
        isScaled ? std::clamp(100 * text.width / natural, isShort ? 80.0 : 40.0, isShort ? 125.0 : 250.0) : 100;
    std::string operators =
        PdfText(std::round(10 * scale) / 10, " Tz ", PdfDirection(text.turn), " ", text.x, " ", text.y, " Tm");
    int32_t last = -1;
    for (const CPiece& piece : pieces) {
        const int32_t id = piece.font->GetId();
        const int32_t number = used.try_emplace(id, static_cast<int32_t>(used.size())).first->second;
        operators += last != id ? PdfText("/T", number, " ", text.size, " Tf") : "";
        operators += PdfText("[", piece.shown.codes, "]TJ\n");
        last = id;
    }
    return operators;
}

CPdfFonts::CPageTexts CPdfFonts::Draw(const CPdfPage& page, Export::IExporterCallback& callback) {
    CPageTexts drawn;
    std::map<int32_t, int32_t> used;
    int32_t mark = -1;
    Kavari::CBlockColor color = Kavari::NoColor;
    const auto end = [&] { drawn.operators += mark >= 0 ? "EMC\n" : ""; };
    for (const CPdfPage::CText& text : page.texts) {
        if (text.mark != mark) {
            end();
            mark = text.mark;
            drawn.operators += mark >= 0 ? PdfText("/P<</MCID ", mark, ">>BDC\n") : "";
        }
        drawn.operators += text.isHidden ? "BT 3 Tr\n" : "BT 0 Tr\n";
        if (text.color != color) {
            color = text.color;
            drawn.operators += PdfColor(color) + "rg\n";
        }
        drawn.operators += Draw(text, used, callback) + "ET\n";
    }
    end();
    for (const auto& [id, number] : used) {
        drawn.resources += PdfText("/T", number, " ", id, " 0 R");
    }
    return drawn;
}

void CPdfFonts::Write(bool listsGlyphs) const {
    for (const auto& [name, font] : fonts) {
        font->Write(objects, listsGlyphs);
    }
}

void CPdfFonts::ReturnTo(std::size_t objectCount) {
    byName.clear();
    byCharacter.clear();
    std::erase_if(fonts, [&](const auto& font) { return font.second->GetId() > static_cast<int32_t>(objectCount); });
}

}  // namespace OcrExport
