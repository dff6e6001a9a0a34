#pragma once

#include <Kavari/BlockColor.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/BaseFile.h>

#include <zlib.h>

#include <charconv>
#include <cmath>
#include <cstdio>

/// The objects of a PDF file. They go to the file as they come, in any order, so that memory holds their places only.
namespace OcrExport {

inline void AppendPdfText(std::string& text, std::string_view part) {
    text += part;
}
/// With two digits at most behind a point, whatever the language of the process.
inline void AppendPdfText(std::string& text, double number) {
    char digits[64];
    constexpr double most = 1e9;
    const double written = std::isfinite(number) ? std::clamp(number, -most, most) : 0;
    const char* end = std::to_chars(digits, std::end(digits), written, std::chars_format::fixed, 2).ptr;
    while (end[-1] == '0') {
        --end;
    }
    end -= end[-1] == '.' ? 1 : 0;
    const std::string_view shortest(digits, static_cast<std::size_t>(end - digits));
    text += shortest == "-0" ? "0" : shortest;
}
template <std::integral Number>
void AppendPdfText(std::string& text, Number number) {
    char digits[24];
    text.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

/// Texts and numbers, one behind the other.
template <class... Parts>
std::string PdfText(const Parts&... parts) {
    std::string text;
    (AppendPdfText(text, parts), ...);
    return text;
}

/// A number that others are multiplied by. With two digits, what lies far away would be off by points.
inline std::string PdfFactor(double factor) {
    char digits[32];
    constexpr double most = 1e9;
    const double written = std::isfinite(factor) ? std::clamp(factor, -most, most) : 0;
    return {digits, std::to_chars(digits, std::end(digits), written, std::chars_format::fixed, 6).ptr};
}

inline std::string PdfHex(std::string_view bytes) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string hex;
    for (const char byte : bytes) {
        hex += digits[static_cast<uint8_t>(byte) >> 4];
        hex += digits[static_cast<uint8_t>(byte) & 15];
    }
    return hex;
}
/// A code of a font, or a unit of a text.
inline std::string PdfHex(uint32_t code) {
    const char bytes[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
    return PdfHex(std::string_view(bytes, 2));
}

/// Any text as PDF files hold it: "<FEFF...>".
inline std::string PdfString(VObj::CUnicodeStringView text) {
    std::string string = "<FEFF";
    for (const char16_t unit : text) {
        string += PdfHex(uint32_t{unit});
    }
    return string + ">";
}

/// What begins with "/". Marks of the syntax are written as their codes.
inline std::string PdfName(std::string_view text) {
    std::string name = "/";
    for (const char character : text) {
        const bool isPlain = character > ' ' && character < 127 &&
                             std::string_view("#/()<>[]{}%").find(character) == std::string_view::npos;
        name += isPlain ? std::string(1, character) : "#" + PdfHex(std::string_view(&character, 1));
    }
    return name;
}

/// Three numbers from 0 to 1, each with a blank behind it.
inline std::string PdfColor(Kavari::CBlockColor color) {
    std::string text;
    for (const int32_t channel : {color.Red(), color.Green(), color.Blue()}) {
        // Two digits would make neighbours of the 256 levels equal.
        const std::string digits = PdfText(1000 + (channel * 1000 + 127) / 255);
        text += digits[0] == '2' ? "1 " : PdfText(".", std::string_view(digits).substr(1), " ");
    }
    return text;
}

inline std::string Deflate(std::string_view bytes) {
    std::string packed(compressBound(bytes.size()), '\0');
    uLongf size = packed.size();
    constexpr int usual = 6;
    if (compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
                  bytes.size(), usual) != Z_OK) {
        throw VObj::CMemoryException();
    }
    packed.resize(size);
    return packed;
}

class CPdfObjects {
public:
    /// The version is "1.7", say.
    CPdfObjects(VObj::CBaseFile& target, std::string_view version) : file(target) {
        Write(PdfText("%PDF-", version, "\n%\xE2\xE3\xCF\xD3\n"));  // the second line tells that the file isn't text
    }

    /// A number to refer to before the object is written.
    int32_t Reserve() {
        places.push_back(0);
        return static_cast<int32_t>(places.size());
    }
    void Put(int32_t id, std::string_view object) {
        places[static_cast<std::size_t>(id) - 1] = position;
        Write(PdfText(id, " 0 obj\n", object, "\nendobj\n"));
    }
    int32_t Put(std::string_view object) {
        const int32_t id = Reserve();
        Put(id, object);
        return id;
    }
    /// `entries` are those of the dictionary beside the length.
    void PutStream(int32_t id, std::string_view entries, std::string_view bytes) {
        Put(id, PdfText("<</Length ", bytes.size(), entries, ">>stream\n", bytes, "\nendstream"));
    }
    int32_t PutStream(std::string_view entries, std::string_view bytes) {
        const int32_t id = Reserve();
        PutStream(id, entries, bytes);
        return id;
    }
    int32_t PutPacked(std::string_view entries, std::string_view bytes) {
        return PutStream(PdfText("/Filter/FlateDecode", entries), Deflate(bytes));
    }

    /// How far the file is, to come back to when what follows fails.
    struct CMark {
        std::size_t count = 0;
        int64_t position = 0;
    };
    CMark GetMark() {
        Flush();
        return {places.size(), position};
    }
    void ReturnTo(const CMark& mark) {
        buffer.clear();
        file.SetLength(mark.position);
        file.Seek(mark.position);
        places.resize(mark.count);
        position = mark.position;
    }

    /// `identifier` are the bytes that tell the file from all others; the information may be 0 for none.
    void Finish(int32_t root, int32_t information, std::string_view identifier) {
        const int64_t start = position;
        Write(PdfText("xref\n0 ", places.size() + 1, "\n0000000000 65535 f \n"));
        for (const int64_t place : places) {  // what was reserved in vain stays free
            std::string digits = PdfText(place);
            digits.insert(0, 10 - std::min<std::size_t>(digits.size(), 10), '0');
            Write(digits + (place > 0 ? " 00000 n \n" : " 00001 f \n"));
        }
        const std::string id = PdfText("<", PdfHex(identifier), ">");
        Write(PdfText("trailer\n<</Size ", places.size() + 1, "/Root ", root, " 0 R",
                      information > 0 ? PdfText("/Info ", information, " 0 R") : "", "/ID[", id, id, "]>>\nstartxref\n",
                      start, "\n%%EOF\n"));
        Flush();
    }

private:
    VObj::CBaseFile& file;
    VObj::CArray<int64_t> places;
    int64_t position = 0;
    std::string buffer;

    void Write(std::string_view bytes) {
        constexpr std::size_t enough = 1 << 18;
        position += static_cast<int64_t>(bytes.size());
        buffer += bytes;
        if (buffer.size() >= enough) {
            Flush();
        }
    }
    void Flush() {
        file.Write(buffer.data(), buffer.size());
        buffer.clear();
    }
};

}  // namespace OcrExport
