/*
 * Finds the glyph names that a font's embedded program gives to its codes. ReadNamesInProgram
 * unpacks the program and picks a reader by its kind: PostScript is searched word by word behind
 * its encoding, while the compact form is walked as binary tables. There, the lists at the front
 * lead to the properties, these to the places of charset and encoding, and both together link
 * code, glyph and name. Reading a compact program beyond its end gives 0 instead of failing.
 */
#include "Pdf/FontPrograms.h"

#include "Pdf/Unpacked.h"

#include <qpdf/Buffer.hh>
#include <qpdf/BufferInputSource.hh>
#include <qpdf/QPDFTokenizer.hh>

#include <vector>

namespace PdfService {

namespace {

using CNames = std::map<int64_t, std::string>;

constexpr std::size_t LongestProgram = 1'000'000;

/// PostScript looks like the text of a PDF file: "dup 72 /Mobilefone put".
CNames ReadNamesInPostScript(VObj::CBytes& program) {
    constexpr std::string_view begin = "/Encoding";
    const std::string_view text(reinterpret_cast<const char*>(program.data()), program.size());
    const std::size_t place = text.find(begin);
    CNames names;
    if (place == text.npos) {
        return names;
    }
    // The buffer only points into the program, which must outlive it.
    Buffer buffer(program.data() + place + begin.size(), program.size() - place - begin.size());
    const auto input = std::make_shared<BufferInputSource>("program", &buffer);
    QPDFTokenizer tokenizer;
    // Without this the end would come as a bad token instead of tt_eof, and a program without
    // "def" would keep the loop running for ever.
    tokenizer.allowEOF();
    int64_t code = 0;
    std::string name;
    for (;;) {
        const QPDFTokenizer::Token token = tokenizer.readToken(input, "program", true);
        const std::string& word = token.getValue();
        // "/Encoding StandardEncoding def" ends here at once, without names.
        if (token.getType() == QPDFTokenizer::tt_eof || token.isWord("def") || token.isWord("readonly")) {
            return names;
        }
        if (token.isInteger()) {
            code = std::atoll(word.c_str());
        } else if (token.getType() == QPDFTokenizer::tt_name) {
            name = word.substr(1);
        } else if (token.isWord("put") && code >= 0 && code <= 0xFF) {
            // For "dup 72 /Mobilefone put", code is 72 and name is "Mobilefone" by now. Of two
            // rows for one code, the later wins.
            names[code] = name;
        }
    }
}

/// Reads numbers from a program in compact form; what lies beyond its end is 0.
class CNumberReader {
public:
    CNumberReader(const VObj::CBytes& program, std::size_t from) : bytes(program), place(from) {}

    // The first byte is the highest: 01 2C gives 300. The place moves on beyond the end, too, so
    // loops that ask IsAtEnd do stop.
    std::size_t Take(std::size_t size) {
        std::size_t number = 0;
        for (const std::size_t end = place + size; place < end; ++place) {
            number = number << 8 | (place < bytes.size() ? bytes[place] : 0);
        }
        return number;
    }
    std::size_t GetPlace() const { return place; }
    bool IsAtEnd() const { return place >= bytes.size(); }

private:
    const VObj::CBytes& bytes;
    std::size_t place;
};

/// The parts of a list that begins at a place, which is moved behind it.
std::vector<std::string> TakeList(const VObj::CBytes& program, std::size_t& place) {
    CNumberReader reader(program, place);
    const std::size_t count = reader.Take(2);
    std::vector<std::string> parts;
    if (count == 0) {
        place = reader.GetPlace();
        return parts;
    }
    const std::size_t size = reader.Take(1);
    // Offsets count from 1, hence the byte before the data. With the list at 4, two parts and
    // offsets of one byte, these are at 7 to 9, so this is 9 and offset 1 means place 10.
    const std::size_t before = reader.GetPlace() + (count + 1) * size - 1;
    std::size_t begin = before + reader.Take(size);
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t end = before + reader.Take(size);
        // A part with impossible bounds becomes empty rather than being left out, since others are
        // found by their position.
        const bool isThere = begin <= end && end <= program.size();
        parts.emplace_back(isThere ? std::string(program.begin() + static_cast<std::ptrdiff_t>(begin),
                                                 program.begin() + static_cast<std::ptrdiff_t>(end))
                                   : std::string());
        begin = end;
    }
    place = begin;
    return parts;
}

/// Where the tables of a program are, by the numbers of its properties.
std::map<std::size_t, std::size_t> ReadProperties(const std::string& list) {
    const VObj::CBytes bytes(list.begin(), list.end());
    CNumberReader reader(bytes, 0);
    std::map<std::size_t, std::size_t> properties;
    std::size_t value = 0;
    while (!reader.IsAtEnd()) {
        const std::size_t first = reader.Take(1);
        // 12 announces a second byte, and both make the key: 12 7 is stored as 0x0C07, apart from
        // property 7.
        if (first == 12) {
            properties[first << 8 | reader.Take(1)] = value;
        } else if (first < 22) {
            properties[first] = value;
        } else if (first == 28 || first == 29) {
            value = reader.Take(first == 28 ? 2 : 4);
        } else if (first == 30) {  // digits, two in a byte, up to one that is 15
            // The closing 15 is in the lower half of the last byte, whether its upper half is a
            // digit or 15 as well.
            while (!reader.IsAtEnd() && (reader.Take(1) & 0xF) != 0xF) {
            }
        } else if (first < 247) {
            // One byte holds a small number: 139 is 0 and 239 is 100.
            value = first - 139;
        } else {
            value = (first - 247) * 256 + reader.Take(1) + 108;  // places are never negative
        }
    }
    return properties;
}

/// By glyphs; the first one has none.
std::vector<std::size_t> ReadNumbersOfNames(CNumberReader reader, std::size_t glyphCount) {
    std::vector<std::size_t> numbers(1);
    const std::size_t kind = reader.Take(1);
    while (numbers.size() < glyphCount && !reader.IsAtEnd()) {
        const std::size_t first = reader.Take(2);
        const std::size_t others = kind == 0 ? 0 : reader.Take(kind == 1 ? 1 : 2);
        for (std::size_t number = first; number <= first + others; ++number) {
            numbers.push_back(number);
        }
    }
    return numbers;
}

CNames ReadNamesInCompactProgram(const VObj::CBytes& program) {
    constexpr std::size_t charset = 15;
    constexpr std::size_t encoding = 16;
    constexpr std::size_t glyphs = 17;
    constexpr std::size_t firstOwn = 3;      // other tables are known to all readers
    constexpr std::size_t knownNames = 391;  // and so are names with lower numbers
    // The third byte is the size of the header, behind which the first list begins.
    std::size_t place = CNumberReader(program, 2).Take(1);
    // Each call moves the place to the next list, so this one is needed although its result isn't.
    TakeList(program, place);  // names of fonts
    const std::vector<std::string> lists = TakeList(program, place);
    const std::vector<std::string> texts = TakeList(program, place);
    std::map<std::size_t, std::size_t> properties =
        lists.empty() ? std::map<std::size_t, std::size_t>() : ReadProperties(lists.front());
    CNames names;
    // A property that is missing reads as 0 and so counts as a table known to all.
    if (properties[charset] < firstOwn || properties[encoding] < firstOwn) {
        return names;
    }
    // The glyphs are a list as well, which begins with its count.
    const std::size_t glyphCount = CNumberReader(program, properties[glyphs]).Take(2);
    const std::vector<std::size_t> numbers =
        ReadNumbersOfNames(CNumberReader(program, properties[charset]), glyphCount);
    CNumberReader reader(program, properties[encoding]);
    // The highest bit only tells that additional codes follow the table; these aren't read.
    const bool hasRanges = (reader.Take(1) & 0x7F) != 0;
    std::size_t glyph = 1;
    for (std::size_t rows = reader.Take(1); rows > 0; --rows) {
        const std::size_t first = reader.Take(1);
        const std::size_t others = hasRanges ? reader.Take(1) : 0;
        // Codes are given to glyphs in their order, from glyph 1 on: a first row of 65 with 2
        // others gives 65, 66 and 67 to glyphs 1, 2 and 3.
        for (std::size_t code = first; code <= first + others && glyph < numbers.size(); ++code, ++glyph) {
            // Number 391 is the first of the program's own texts.
            if (numbers[glyph] >= knownNames && numbers[glyph] - knownNames < texts.size()) {
                names[static_cast<int64_t>(code)] = texts[numbers[glyph] - knownNames];
            }
        }
    }
    return names;
}

}  // namespace

// A PostScript program is preferred; the compact one is tried if there is none or it can't be
// unpacked.
std::map<int64_t, std::string> ReadNamesInProgram(QPDFObjectHandle font) {
    QPDFObjectHandle about = font.isDictionary() ? font.getKey("/FontDescriptor") : QPDFObjectHandle::newNull();
    VObj::CBytes program;
    if (about.isDictionary() && Unpack(about.getKey("/FontFile"), LongestProgram, program)) {
        return ReadNamesInPostScript(program);
    }
    QPDFObjectHandle compact = about.isDictionary() ? about.getKey("/FontFile3") : QPDFObjectHandle::newNull();
    const bool isKnown = compact.isStream() && compact.getDict().getKey("/Subtype").isNameAndEquals("/Type1C");
    return isKnown && Unpack(compact, LongestProgram, program) ? ReadNamesInCompactProgram(program) : CNames();
}

}  // namespace PdfService
