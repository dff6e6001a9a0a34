#include "OcrExport/Files/EncodedFile.h"

#include "OcrExport/Files/Markup.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Errors/ExportErrors.h>

namespace OcrExport {

namespace {

constexpr uint32_t Utf8Page = 65001;
constexpr uint32_t Utf16Page = 1200;
constexpr std::string_view Utf8Mark = "\xEF\xBB\xBF";
constexpr std::string_view Utf16Mark = "\xFF\xFE";

}  // namespace

CEncodedFile::CEncodedFile(VObj::CBaseFile& target, Kavari::TExportTextEncodingType type, uint32_t simpleCodePage,
                           bool hasMark, VObj::CBaseFile* oldText, EMissing whatIsMissing)
    : file(target),
      codePage(type == Kavari::TExportTextEncodingType::Simple && simpleCodePage != 0 ? simpleCodePage
               : type == Kavari::TExportTextEncodingType::Utf16                       ? Utf16Page
                                                                                      : Utf8Page),
      missing(whatIsMissing) {
    if (!VObj::ToCodePage(u"", codePage)) {
        VObj::GenerateCheck(VObj::ERR_EXPORT_NOT_POSSIBLE, u"Code page " + VObj::UnicodeStr(codePage),
                            u"it is not known here.");
    }
    if (oldText != nullptr && oldText->GetLength() > 0) {
        GoOnBehind(*oldText);
    } else if (hasMark) {
        const std::string_view mark = codePage == Utf8Page ? Utf8Mark : codePage == Utf16Page ? Utf16Mark : "";
        file.Write(mark.data(), mark.size());
    }
}

void CEncodedFile::GoOnBehind(VObj::CBaseFile& oldText) {
    char start[3] = {};
    oldText.Seek(0);
    const std::string_view mark(start, oldText.Read(start, sizeof(start)));
    codePage = mark.starts_with(Utf16Mark) ? Utf16Page : mark == Utf8Mark ? Utf8Page : codePage;
    oldText.Seek(0);
    VObj::CopyRest(oldText, file);
    const VObj::CString lineEnd = VObj::ToCodePage(u"\n", codePage).value_or("\n");
    VObj::CString end(lineEnd.size(), '\0');
    if (oldText.GetLength() >= static_cast<int64_t>(end.size())) {
        oldText.Seek(oldText.GetLength() - static_cast<int64_t>(end.size()));
        oldText.ReadExactly(end.data(), end.size());
    }
    if (end != lineEnd) {
        Write(u"\n");
    }
}

void CEncodedFile::Write(VObj::CUnicodeStringView text) {
    std::optional<VObj::CString> bytes = VObj::ToCodePage(text, codePage);
    if (!bytes) {
        bytes.emplace();
        for (std::size_t i = 0; i < text.size();) {
            const bool isPair = text[i] >= 0xD800 && text[i] < 0xDC00 && i + 1 < text.size();
            const VObj::CUnicodeStringView character = text.substr(i, isPair ? 2 : 1);
            *bytes += Encode(character);
            i += character.size();
        }
    }
    file.Write(bytes->data(), bytes->size());
}

VObj::CString CEncodedFile::Encode(VObj::CUnicodeStringView character) {
    if (auto bytes = VObj::ToCodePage(character, codePage)) {
        return std::move(*bytes);
    }
    if (missing == EMissing::Reference) {
        const char32_t code = character.size() < 2 ? character[0]
                                                   : 0x10000 + ((character[0] - char32_t{0xD800}) << 10) +
                                                         (character[1] - char32_t{0xDC00});
        return Markup("&#", static_cast<uint32_t>(code), ";");
    }
    if (!std::exchange(hasWarned, true)) {
        VObj::WarnAndContinue([&] {
            VObj::GenerateCheck(VObj::ERR_EXPORT_NOT_POSSIBLE, u"A part of the text",
                                u"code page " + VObj::UnicodeStr(codePage) + u" lacks some of its characters.");
        });
    }
    return "?";
}

}  // namespace OcrExport
