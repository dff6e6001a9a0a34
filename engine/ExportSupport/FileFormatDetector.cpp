/*
 * Finds a document's format from its bytes, and asks the file's extension only when they look like
 * plain text. The signs of containers come first, then RTF and HTML, and a zero byte rules out
 * text. A container whose parts are not known is Unknown, whatever its name says.
 */
#include "ExportSupport/FileFormatDetector.h"

#include <VObj/Files/FileSystem.h>

#include <string_view>

namespace ExportUtils {

namespace {

struct CSign {
    std::string_view text;
    EDocumentFormat format;
};
using enum EDocumentFormat;

// What stands somewhere in a file that is a container: the names of its parts.
constexpr std::string_view ZipMark{"PK\3\4", 4};
// A ZIP file keeps the names of its parts uncompressed, so a plain search finds them. The
// workbook's name stops at the dot to match both "xl/workbook.xml" and "xl/workbook.bin".
constexpr CSign PartsOfZip[] = {{"word/document.xml", Docx}, {"xl/workbook.", Xlsx}, {"ppt/presentation.xml", Pptx}};
constexpr std::string_view OldContainerMark{"\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", 8};
// These names are stored as UTF-16 with the low byte first, so a zero follows each Latin letter.
// Lengths are given because a conversion from a bare literal would stop at the first zero. The two
// zeros that end "Book" keep longer names such as "Bookmarks" from matching.
constexpr CSign PartsOfOldContainer[] = {{{"W\0o\0r\0d\0D\0o\0c\0u\0m\0e\0n\0t\0", 24}, Doc},
                                         {{"W\0o\0r\0k\0b\0o\0o\0k\0", 16}, Xls},
                                         {{"B\0o\0o\0k\0\0\0", 10}, Xls},
                                         {{"P\0o\0w\0e\0r\0P\0o\0i\0n\0t\0 \0D\0o\0c\0u\0m\0e\0n\0t\0", 42}, Ppt}};

struct CExtension {
    VObj::CUnicodeStringView text;
    EDocumentFormat format;
};
constexpr CExtension TextExtensions[] = {{u".csv", Csv},  {u".txt", Text}, {u".text", Text},
                                         {u".log", Text}, {u".htm", Html}, {u".html", Html}};

// The order of the table decides when several parts are present.
EDocumentFormat FindPart(const std::string& content, std::span<const CSign> parts) {
    const auto isThere = [&](const CSign& part) { return content.find(part.text) != content.npos; };
    const auto found = std::ranges::find_if(parts, isThere);
    return found != parts.end() ? found->format : Unknown;
}

/// Pages of the web may begin with blanks, and with capital letters.
bool IsHtml(const std::string& content) {
    // The three bytes of the UTF-8 byte order mark are skipped one by one, like the blanks.
    const std::size_t start = content.find_first_not_of("\xEF\xBB\xBF \t\r\n");
    // 14 is the length of "<!doctype html", the longer of the two beginnings. Content of blanks
    // alone has no start, and substr would throw for it.
    std::string head = start != content.npos ? content.substr(start, 14) : std::string();
    std::ranges::transform(head, head.begin(),
                           [](char letter) { return letter >= 'A' && letter <= 'Z' ? char(letter + 32) : letter; });
    return head.starts_with("<!doctype html") || head.starts_with("<html");
}

}  // namespace

EDocumentFormat CFileFormatDetector::Detect(VObj::CBaseFile& file, VObj::CUnicodeStringView name) {
    // The caller may have read from the file already; afterwards it stands at its end.
    file.Seek(0);
    const auto content = file.ReadToEnd<std::string>();
    if (content.starts_with(ZipMark)) {
        return FindPart(content, PartsOfZip);
    }
    if (content.starts_with(OldContainerMark)) {
        return FindPart(content, PartsOfOldContainer);
    }
    if (content.starts_with("{\\rtf")) {
        return Rtf;
    }
    if (IsHtml(content)) {
        return Html;
    }
    // Text in UTF-16 ends here too, as its Latin letters contain zero bytes.
    if (content.find('\0') != content.npos) {
        return Unknown;
    }
    // An empty file also gets this far, so an empty "a.TXT" is Text.
    const auto isExtension = [extension = VObj::FileSystem::GetExt(name)](const CExtension& known) {
        return VObj::EqualsNoCase(extension, known.text);
    };
    const auto* const known = std::ranges::find_if(TextExtensions, isExtension);
    return known != std::end(TextExtensions) ? known->format : Unknown;
}

}  // namespace ExportUtils
