/*
 * Reads what a font tells of its codes: the text that each stands for, and how wide its glyph is.
 * ReadTable goes through the tokens of a "/ToUnicode" stream, gathers strings and turns them into
 * rows when the word that ends a block arrives. ReadWidths handles simple and composite fonts,
 * which IsComposite tells apart, and FindFonts collects the fonts to ask.
 */
#include "Pdf/FontTables.h"

#include "Pdf/Unpacked.h"

#include <qpdf/Buffer.hh>
#include <qpdf/BufferInputSource.hh>

#include <algorithm>

namespace PdfService {

// Only the last two bytes are kept. <41> and <0041> both give 65, so the length of a code is lost.
static int64_t ToNumber(const std::string& bytes) {
    int64_t number = 0;
    for (const char byte : bytes) {
        number = (number << 8 | static_cast<uint8_t>(byte)) & 0xFFFF;
    }
    return number;
}

std::string ToUtf16(std::u16string_view letters) {
    std::string bytes;
    for (const char16_t letter : letters) {
        bytes += {static_cast<char>(letter >> 8), static_cast<char>(letter & 0xFF)};
    }
    return bytes;
}

// A stream without any rows gives an empty table, not nullopt.
std::optional<CCodeTable> ReadTable(QPDFObjectHandle stream) {
    VObj::CBytes text;
    if (!stream.isStream() || !Unpack(stream, LongestTable, text)) {
        return std::nullopt;
    }
    Buffer buffer(text.data(), text.size());
    const auto input = std::make_shared<BufferInputSource>("table", &buffer);
    QPDFTokenizer tokenizer;
    tokenizer.allowEOF();
    CCodeTable table;
    std::vector<std::string> values;
    for (;;) {
        const QPDFTokenizer::Token token = tokenizer.readToken(input, "table", true);
        const std::string& word = token.getValue();
        if (token.getType() == QPDFTokenizer::tt_eof) {
            return table;
        }
        if (token.getType() == QPDFTokenizer::tt_string) {
            values.push_back(word);
        } else if (token.getType() == QPDFTokenizer::tt_word && word == "endbfchar") {
            // Strings come in pairs of code and text; a last one without a partner is ignored.
            for (std::size_t i = 1; i < values.size(); i += 2) {
                table[ToNumber(values[i - 1])] = values[i];
            }
        } else if (token.getType() == QPDFTokenizer::tt_word && word == "endbfrange") {
            for (std::size_t i = 2; i < values.size(); i += 3) {
                const int64_t first = ToNumber(values[i - 2]);
                // <01F0> to <0210> ends at 01FF, which also keeps a range to 256 codes at most.
                const int64_t last = std::min(ToNumber(values[i - 1]), first | 0xFF);  // only the last byte counts
                for (int64_t code = first; code <= last && !values[i].empty(); ++code) {
                    table[code] = values[i];
                    // <0041> <0043> <0061> gives 0061, 0062 and 0063 to the codes 41 to 43.
                    table[code].back() = static_cast<char>(values[i].back() + (code - first));
                }
            }
        } else if (token.getType() == QPDFTokenizer::tt_array_open) {
            // Ranges may list their texts in brackets. Such a table is refused as a whole, not
            // read in part.
            return std::nullopt;
        }
        // Any word ends a group, so that strings of a codespace range or a "def" don't get into
        // the next rows.
        if (token.getType() == QPDFTokenizer::tt_word) {
            values.clear();
        }
    }
}

bool IsComposite(QPDFObjectHandle font) {
    return font.isDictionary() && font.hasKey("/DescendantFonts");
}

std::map<int64_t, double> ReadWidths(QPDFObjectHandle font) {
    std::map<int64_t, double> widths;
    if (!font.isDictionary()) {
        return widths;
    }
    if (!IsComposite(font)) {
        QPDFObjectHandle list = font.getKey("/Widths");
        QPDFObjectHandle first = font.getKey("/FirstChar");
        int64_t code = first.isInteger() ? first.getIntValue() : 0;
        for (QPDFObjectHandle width : list.isArray() ? list.getArrayAsVector() : std::vector<QPDFObjectHandle>()) {
            // What isn't a number counts as 0, so that later widths keep their codes.
            widths[code++] = width.isNumber() ? width.getNumericValue() : 0;
        }
        return widths;
    }
    QPDFObjectHandle parts = font.getKey("/DescendantFonts");
    QPDFObjectHandle part = parts.isArray() && parts.getArrayNItems() == 1 ? parts.getArrayItem(0) : parts;
    QPDFObjectHandle list = part.isDictionary() ? part.getKey("/W") : QPDFObjectHandle::newNull();
    int64_t code = 0;
    // In "10 20 500 30 [600 700]", the first three only set the code, so that range is left out;
    // 30 gets 600 and 31 gets 700.
    for (QPDFObjectHandle each : list.isArray() ? list.getArrayAsVector() : std::vector<QPDFObjectHandle>()) {
        if (each.isInteger()) {
            code = each.getIntValue();
        }
        for (QPDFObjectHandle width : each.isArray() ? each.getArrayAsVector() : std::vector<QPDFObjectHandle>()) {
            widths[code++] = width.isNumber() ? width.getNumericValue() : 0;
        }
    }
    return widths;
}

// A font that both the page and a form name is in the result twice.
std::vector<QPDFObjectHandle> FindFonts(QPDFPageObjectHelper page) {
    std::vector<QPDFObjectHandle> fonts;
    const auto add = [&](QPDFObjectHandle resources) {
        QPDFObjectHandle own = resources.isDictionary() ? resources.getKey("/Font") : QPDFObjectHandle::newNull();
        if (own.isDictionary()) {
            for (const auto& [name, font] : own.getDictAsMap()) {
                fonts.push_back(font);
            }
        }
    };
    add(page.getAttribute("/Resources", false));
    // "true" includes forms within forms.
    page.forEachFormXObject(true, [&](QPDFObjectHandle& form, QPDFObjectHandle&, const std::string&) {
        add(form.getDict().getKey("/Resources"));
    });
    return fonts;
}

}  // namespace PdfService
