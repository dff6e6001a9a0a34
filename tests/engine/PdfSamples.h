#pragma once

#include <cstdio>
#include <string>
#include <vector>

/// Small PDF files for tests.
namespace Tests {

/// Numbers its objects from 1 in the order they are added; the first one is the catalogue.
class CPdfWriter {
public:
    void Add(std::string object) { objects.push_back(std::move(object)); }
    void AddStream(const std::string& entries, const std::string& data) {
        Add("<< " + entries + " /Length " + std::to_string(data.size()) + " >>\nstream\n" + data + "\nendstream");
    }
    std::string Write(const std::string& trailer) const {
        std::string file = "%PDF-1.7\n";
        std::string places = "0000000000 65535 f \n";
        for (std::size_t i = 0; i < objects.size(); ++i) {
            char place[32];
            std::snprintf(place, sizeof(place), "%010zu 00000 n \n", file.size());
            places += place;
            file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
        }
        const std::string count = std::to_string(objects.size() + 1);
        return file + "xref\n0 " + count + '\n' + places + "trailer\n<< /Root 1 0 R /Size " + count + ' ' + trailer +
               " >>\nstartxref\n" + std::to_string(file.size()) + "\n%%EOF\n";
    }

private:
    std::vector<std::string> objects;
};

/// A file that packs its objects from 4 on into the object 3, which unpacks to so many bytes: an array of empty names.
/// The page's rotation lies there.
inline std::string MakePackedPdf(std::size_t size) {
    std::string packed =
        "\x05"
        "4 0 [/";  // a run of six bytes, then runs of 128 equal ones
    for (std::size_t i = 0; i < size / 128; ++i) {
        packed += "\x81/";
    }
    packed += std::string("\0]\x80", 3);
    const std::string objects[] = {
        "<< /Type /Catalog /Pages 2 0 R >>",
        "<< /Type /Pages /Count 1 /Kids [<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] /Rotate 4 0 R >>] >>",
        "<< /Type /ObjStm /N 1 /First 4 /Filter /RunLengthDecode /Length " + std::to_string(packed.size()) +
            " >>\nstream\n" + packed + "\nendstream"};
    std::string file = "%PDF-1.7\n";
    std::string places(7, '\0');
    const auto addPlace = [&](char kind, std::size_t place) {
        places += kind;
        for (int shift = 24; shift >= 0; shift -= 8) {
            places += static_cast<char>(place >> shift);
        }
        places.append(2, '\0');
    };
    for (std::size_t i = 0; i < std::size(objects); ++i) {
        addPlace(1, file.size());
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    addPlace(2, 3);
    const std::string start = std::to_string(file.size());
    addPlace(1, file.size());
    return file + "5 0 obj\n<< /Type /XRef /Size 6 /Root 1 0 R /W [1 4 2] /Length " + std::to_string(places.size()) +
           " >>\nstream\n" + places + "\nendstream\nendobj\nstartxref\n" + start + "\n%%EOF\n";
}

struct CSamplePage {
    /// Its operators. They may use the font /F, the picture /I, the state /Thick with lines of 8 points, and the object
    /// 3 as /Form or as the pattern /Tiles.
    std::string content;
    /// The page's size, and what else it has.
    std::string entries = "/MediaBox [0 0 144 72]";
    std::string font = "/Subtype /Type1 /BaseFont /ABCDEF+Helvetica";
    std::string pictureEntries = "/Width 1 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8";
    std::string pictureData = "x";
};

/// The pages are the objects 10, 13, 16...; those before them may be given (from 3 on), and the catalogue's entries.
inline std::string MakePdf(const std::vector<CSamplePage>& pages, const std::string& catalogue = {},
                           const std::vector<std::string>& others = {}, const std::string& trailer = {}) {
    constexpr std::size_t firstPage = 10;
    const auto reference = [](std::size_t number) { return std::to_string(number) + " 0 R "; };
    std::string kids;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        kids += reference(firstPage + 3 * i);
    }
    CPdfWriter file;
    file.Add("<< /Type /Catalog /Pages 2 0 R " + catalogue + " >>");
    file.Add("<< /Type /Pages /Count " + std::to_string(pages.size()) + " /Kids [" + kids + "] >>");
    for (std::size_t number = 3; number < firstPage; ++number) {
        file.Add(number - 3 < others.size() ? others[number - 3] : "null");
    }
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const std::size_t own = firstPage + 3 * i;
        file.Add("<< /Type /Page /Parent 2 0 R /Contents " + reference(own + 1) + "/Resources << /XObject << /I " +
                 reference(own + 2) +
                 "/Form 3 0 R >> /Pattern << /Tiles 3 0 R >> /ExtGState << /Thick << /LW 8 >> >> /Font << /F << /Type "
                 "/Font " +
                 pages[i].font + " >> >> >> " + pages[i].entries + " >>");
        file.AddStream({}, pages[i].content);
        file.AddStream("/Subtype /Image " + pages[i].pictureEntries, pages[i].pictureData);
    }
    return file.Write(trailer);
}

/// Two pages; one file is attached to the whole, one to the first page.
inline std::string MakePdfWithFiles() {
    return MakePdf(
        {{"BT /F 12 Tf (text) Tj ET", "/MediaBox [0 0 144 72] /Annots [3 0 R]"}, {"0 0 9 9 re f"}},
        "/Names << /EmbeddedFiles << /Names [(b.txt) 6 0 R] >> >>",
        {"<< /Subtype /FileAttachment /Rect [0 0 9 9] /FS 4 0 R >>", "<< /Type /Filespec /F (a) /EF << /F 5 0 R >> >>",
         "<< /Length 1 >>\nstream\na\nendstream", "<< /Type /Filespec /F (..\\\\b.txt) /EF << /F 7 0 R >> >>",
         "<< /Length 8 >>\nstream\n%PDF-1.7\nendstream", "<< /Title (A title) >>"},
        "/Info 8 0 R /ID [<AA01> <BB02>]");
}

/// Opens with the password "Größe", as an old program wrote it.
inline std::string MakeProtectedPdf() {
    return MakePdf({{""}}, {}, {},
                   "/ID [<30313233343536373839414243444546> <31>] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 "
                   "/O <a6e99ae954f1db67547904cc0b59d10140d4cbe52fa4feb078c0a82ca0591378> "
                   "/U <4d3a6efa82da76281120d5549643577e633db0f1734daa8ff37c189e8fff287a> >>");
}

}  // namespace Tests
