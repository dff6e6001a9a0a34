#include "Pdf/GlyphNames.h"

#include "Pdf/FontPrograms.h"
#include "Pdf/NumberedGlyphs.h"
#include "Pdf/SignNames.h"
#include "Pdf/Unpacked.h"

#include <qpdf/QPDF.hh>

#include <algorithm>
#include <map>
#include <optional>
#include <vector>

namespace PdfService {

namespace {

/// The letters of a ligature, as "T_h" or "ffi"; empty for any other glyph.
std::string ReadLigature(const std::string& name) {
    std::u16string letters;
    if (name == "fi" || name == "fl" || name == "ff" || name == "ffi" || name == "ffl") {
        letters.assign(name.begin(), name.end());
    } else if (name.size() > 2 && name.size() % 2 == 1) {
        for (std::size_t i = 0; i < name.size(); ++i) {
            const bool isLetter = (name[i] | 0x20) >= 'a' && (name[i] | 0x20) <= 'z';
            if (i % 2 == 0 ? !isLetter : name[i] != '_') {
                return {};
            }
            letters.append(i % 2 == 0 ? 1 : 0, static_cast<char16_t>(name[i]));
        }
    }
    return ToUtf16(letters);
}

/// Whether a glyph is the capital of the letter that stands for it.
bool IsCapitalOf(const std::string& name, const std::string& letter) {
    return name.size() == 1 && name[0] >= 'A' && name[0] <= 'Z' && letter.size() == 2 && letter[0] == 0 &&
           letter[1] == (name[0] | 0x20);
}

/// Whether letters that end no ligature have several glyphs, too.
bool HasSmallCapitals(const CCodeTable& table) {
    constexpr std::string_view telling = "acdegmnoprsu";
    constexpr std::ptrdiff_t fewest = 3;
    std::map<char, int32_t> counts;
    for (const auto& [code, letter] : table) {
        if (letter.size() == 2 && letter[0] == 0 && telling.find(letter[1]) != telling.npos) {
            ++counts[letter[1]];
        }
    }
    return std::ranges::count_if(counts, [](const auto& each) { return each.second > 1; }) >= fewest;
}

/// Composite fonts have no names. Of two glyphs that stand for one letter, one that is about twice as wide is a
/// ligature that ends in it, unless it is a small capital.
CCodeTable FindWideLigatures(QPDFObjectHandle font) {
    struct CLigature {
        char letter;
        /// From how many letters' width on it is this one.
        double least;
        VObj::CUnicodeStringView letters;
    };
    constexpr CLigature ligatures[] = {{'i', 2.7, u"ffi"}, {'i', 1.6, u"fi"}, {'l', 2.7, u"ffl"},
                                       {'l', 1.6, u"fl"},  {'f', 1.6, u"ff"}, {'h', 1.6, u"Th"}};
    CCodeTable missing;
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    if (!encoding.isName() || !encoding.getName().starts_with("/Identity-")) {  // others number glyphs in two ways
        return missing;
    }
    const std::map<int64_t, double> widths = ReadWidths(font);
    const std::optional<CCodeTable> table = !widths.empty() ? ReadTable(font.getKey("/ToUnicode")) : std::nullopt;
    if (!table || HasSmallCapitals(*table)) {
        return missing;
    }
    std::map<std::string, double> narrowest;
    for (const auto& [code, letter] : *table) {
        const auto width = widths.find(code);
        if (width != widths.end() && width->second > 0) {
            double& least = narrowest.try_emplace(letter, width->second).first->second;
            least = std::min(least, width->second);
        }
    }
    for (const auto& [code, letter] : *table) {
        const auto width = widths.find(code);
        const auto* const ligature = std::ranges::find_if(ligatures, [&](const CLigature& each) {
            return width != widths.end() && letter == std::string{0, each.letter} &&
                   width->second >= each.least * narrowest[letter];
        });
        if (ligature != std::end(ligatures)) {
            missing[code] = ToUtf16(ligature->letters);
        }
    }
    return missing;
}

constexpr int64_t FirstSeen = 33;

/// Whether a table's codes were given to signs in the order of a text that has blanks, but none stands for a blank.
bool LacksBlanks(const CCodeTable& table) {
    constexpr int64_t fewest = 20;  // no text has so many signs, but no blank
    const auto standsForItself = [](const auto& each) {
        return each.second == std::string{0, static_cast<char>(each.first)};
    };
    const auto isBlank = [](const auto& each) {
        return each.second == ToUtf16(u" ") || each.second == ToUtf16(u"\u00A0");
    };
    return std::ssize(table) >= fewest && table.begin()->first == FirstSeen &&
           table.rbegin()->first == FirstSeen + std::ssize(table) - 1 && std::ranges::none_of(table, isBlank) &&
           5 * std::ranges::count_if(table, standsForItself) < std::ssize(table);
}

/// Some programs number the signs of a font in the order of its text. Of glyphs that stand for two characters, as those
/// of blanks and hyphens may, they only say that they are what has this number, as "#".
CCodeTable FindNumberedBlanks(QPDFObjectHandle font) {
    constexpr double widest = 360;  // of blanks and hyphens, in thousandths of their size
    constexpr std::string_view narrow = "!\"'(),-./:;IJ[\\]`fijlrt{|}";
    CCodeTable missing;
    QPDFObjectHandle firstCode = font.isDictionary() ? font.getKey("/FirstChar") : QPDFObjectHandle::newNull();
    const bool isNumbered = firstCode.isInteger() && firstCode.getIntValue() == FirstSeen;
    const std::optional<CCodeTable> table = isNumbered ? ReadTable(font.getKey("/ToUnicode")) : std::nullopt;
    if (!table || !LacksBlanks(*table)) {
        return missing;
    }
    std::map<int64_t, double> widths = ReadWidths(font);
    std::vector<int64_t> unknown;
    for (const auto& [code, letter] : *table) {
        if (letter == std::string{0, static_cast<char>(code)} && widths[code] > 0 && widths[code] < widest) {
            unknown.push_back(code);
        }
    }
    const auto blank = std::ranges::min_element(unknown, {}, [&](int64_t code) { return widths[code]; });
    for (const int64_t code : unknown) {
        if (code == *blank) {
            missing[code] = ToUtf16(u" ");
        } else if (narrow.find(static_cast<char>(code)) == narrow.npos) {
            missing[code] = ToUtf16(u"-");
        }
    }
    return missing;
}

/// What the names of a font's glyphs tell and its table doesn't.
CCodeTable FindMissing(QPDFObjectHandle font, const CNumberedGlyphs& numbered) {
    if (IsComposite(font)) {
        return FindWideLigatures(font);
    }
    CCodeTable missing = numbered.Name(font);
    missing.merge(FindNumberedBlanks(font));
    const auto names = font.isDictionary() ? ReadGlyphNames(font) : std::map<int64_t, std::string>();
    const std::optional<CCodeTable> table = !names.empty() ? ReadTable(font.getKey("/ToUnicode")) : std::nullopt;
    for (const auto& [code, name] : names) {
        const std::string mistaken = ReadMistakenSign(name);
        const auto known = table ? table->find(code) : CCodeTable::const_iterator();
        if (!mistaken.empty() &&
            (table ? known == table->end() || known->second != mistaken : !font.hasKey("/ToUnicode"))) {
            missing[code] = mistaken;
        }
        if (!table) {
            continue;
        }
        const std::string letters = ReadLigature(name);
        const std::string sign = ReadNumberedSign(name);
        if (known == table->end() && !sign.empty()) {
            missing[code] = sign;
        } else if (known != table->end() && known->second.size() == 2 && letters.ends_with(known->second)) {
            missing[code] = letters;
        } else if (known != table->end() && IsCapitalOf(name, known->second)) {
            missing[code] = {0, name[0]};
        }
    }
    return missing;
}

std::string ToHex(const std::string& bytes) {
    return QPDFObjectHandle::newString(bytes).unparseBinary();
}

}  // namespace

std::map<int64_t, std::string> ReadGlyphNames(QPDFObjectHandle font) {
    QPDFObjectHandle encoding = font.getKey("/Encoding");
    QPDFObjectHandle usual = encoding.isDictionary() ? encoding.getKey("/BaseEncoding") : encoding;
    std::map<int64_t, std::string> names = usual.isName() ? std::map<int64_t, std::string>() : ReadNamesInProgram(font);
    if (usual.isName()) {
        for (char letter = 'A'; letter <= 'Z'; ++letter) {
            names[letter] = letter;
        }
    }
    QPDFObjectHandle own = encoding.isDictionary() ? encoding.getKey("/Differences") : QPDFObjectHandle::newNull();
    int64_t code = 0;
    for (QPDFObjectHandle each : own.isArray() ? own.getArrayAsVector() : std::vector<QPDFObjectHandle>()) {
        if (each.isInteger()) {
            code = each.getIntValue();
        } else if (each.isName() && code >= 0 && code <= LastSimpleCode) {
            names[code++] = each.getName().substr(1);
        }
    }
    return names;
}

bool NameMoreThanTables(QPDFPageObjectHelper page) {
    const std::vector<QPDFObjectHandle> fonts = FindFonts(page);
    const CNumberedGlyphs numbered(fonts);
    return std::ranges::any_of(fonts,
                               [&](const QPDFObjectHandle& font) { return !FindMissing(font, numbered).empty(); });
}

void CompleteTables(QPDFPageObjectHelper page) {
    const std::vector<QPDFObjectHandle> fonts = FindFonts(page);
    const CNumberedGlyphs numbered(fonts);
    for (QPDFObjectHandle font : fonts) {
        const CCodeTable missing = FindMissing(font, numbered);
        if (missing.empty()) {
            continue;
        }
        VObj::CBytes text;
        QPDFObjectHandle own = font.getKey("/ToUnicode");
        const bool hasTable = Unpack(own, LongestTable, text);
        std::string table =
            hasTable ? std::string(text.begin(), text.end()) : "1 begincodespacerange <00> <ff> endcodespacerange";
        std::string rows = "\n" + std::to_string(missing.size()) + " beginbfchar\n";
        for (const auto& [code, letters] : missing) {
            const std::string last(1, static_cast<char>(code));
            const std::string bytes = IsComposite(font) ? static_cast<char>(code >> 8) + last : last;
            rows += ToHex(bytes) + ' ' + ToHex(letters) + '\n';
        }
        const std::size_t end = table.rfind("endcmap");
        table.insert(end == std::string::npos ? table.size() : end, rows + "endbfchar\n");
        font.replaceKey("/ToUnicode", page.getObjectHandle().getOwningQPDF()->newStream(table));
    }
}

}  // namespace PdfService
